#pragma once
#include <cstdint>
#include <vector>

#include "ZavManifold.h"
#include "ZavTopOperator.h"

class ZavRfoSpecData;

// Tells which of some fillets of a body were built last, by one kind of analysis. Fillets that do not touch are told
// apart: each connected set gives a group of its own, or none when the analysis finds nothing there. Runs once; answers
// 0, or 1 when a set could not be analysed or the mode is unknown.
//
//   std::unique_ptr<ZavRibFilOrder> order(ZavCreateRibFilOrder(&factory, &data, body));
//   order->SetInputs(fillets);
//   order->SetSpec(ZavRibFilOrder::SpecBifurcations);
//   if (order->Run() == 0)
//     for (const auto& group : order->GetOrder()) ...
class ZavRibFilOrder : public ZavTopOperator {
 public:
  enum Spec : std::int32_t {
    SpecCascades = 1,  // fillets that run down onto others
    SpecBosses = 2,
    SpecJoints = 3,  // from here on: all that no other one rests on, for more and more reasons
    SpecStepRsco = 4,
    SpecStepRscoPpln = 5,
    SpecStepRscoPplnTrtg = 6,
    SpecBifurcations = 7,
    SpecStepRscoSRad = 8,
    SpecStepRscoNtch = 9,
    SpecStiffeners = 10,
    SpecExtended = 99,  // finds nothing yet
  };

  ZavRibFilOrder(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body);

  void SetInputs(const ZavListPtrZavDeclarativeManifold& fillets);  // each once; anything else makes the run fail
  void SetGblReK();                                                 // all fillets of the body instead
  void SetSpec(std::int32_t spec);
  void SetSpecData(const ZavRfoSpecData* data);  // for the record; stays the caller's
  void SetShell(ZavDomain* shell);               // only fillets of this shell; once
  void SetCreRes();             // the run gives a body of the faces found; only then the data may have a journal
  void SetCnxCertified();       // the fillets hang together: they are not told apart again
  void SetLevOpe(short level);  // 2 for a run within another one; else 1, or it throws
  void SetRibTag(int tag);      // a run is recorded only when this fillet is among its inputs

  // After a run: the fillets built last.
  const std::vector<ZavListPtrZavDeclarativeManifold>& GetOrder() const;
  bool HasTritangentOrder() const;  // one of them lies between two sides as their whole top; at level 2 only
  // What the analysis of bosses and that of stiffeners recognised. Each replaces the list.
  void GetBossFaces(ZavListPtrZavFace& faces) const;
  void GetStifPlanarFaces(ZavListPtrZavFace& faces) const;
  void GetStifTritangentFaces(ZavListPtrZavFace& faces) const;

  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;

 private:
  class ZavRibFilOrderImp& Implementation() const;
};

// Null without factory, data or body.
ZavRibFilOrder* ZavCreateRibFilOrder(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body);
// The operator as it was recorded; null for a record that is none of it.
std::unique_ptr<ZavRibFilOrder> ZavLoadRibFilOrder(ZavMathStream& stream);
