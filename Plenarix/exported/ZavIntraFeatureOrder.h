#pragma once
#include "ZavManifold.h"
#include "ZavTopOperator.h"

// Tells which fillets of a body were built last, so that they can be taken off first. Asked again for the rest after
// each step.
//
//   std::unique_ptr<ZavIntraFeatureOrder> order(ZavCreateIntraFeatureOrder(&factory, &data, body));
//   order->SetContext(ZavIntraFeatureOrder::RemoveFeature);
//   order->AddInputDeclarativeManifolds(fillets);
//   if (order->RunAndCatch() == 0) order->GetResultDeclarativeManifolds(fillets);
class ZavIntraFeatureOrder : public ZavTopOperator {
 public:
  enum IFOContext : short { NoContext = 0, RemoveFeature = 1 };

  ZavIntraFeatureOrder(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body);

  void SetContext(IFOContext context);  // only the removal of features has an order yet; others are refused
  void AddInputDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& fillets);
  void SetGblReK();   // all fillets of the body instead
  void SetCreRes();   // the run gives a body of the faces found
  int RunAndCatch();  // 0, or E_FAIL for a run that threw a platform error

  // Replaces the caller's list. Never empty after a run that succeeded: when the solid does not tell, all fillets come
  // at once.
  void GetResultDeclarativeManifolds(ZavListPtrZavDeclarativeManifold& next) const;
  bool GetCascadeFlag() const;  // the set closes a cascade of fillets
  bool GetBossFlag() const;     // the set surrounds a boss

  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;

 private:
  class ZavIntraFeatureOrderImp& Implementation() const;
};

// Null without factory, data or body.
ZavIntraFeatureOrder* ZavCreateIntraFeatureOrder(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body);
// The operator as it was recorded; null for a record that is none of it.
std::unique_ptr<ZavIntraFeatureOrder> ZavLoadIntraFeatureOrder(ZavMathStream& stream);
