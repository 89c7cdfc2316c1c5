#pragma once
#include "HRESULT.h"
#include "ZavManifold.h"
#include "ZavManifoldNavigator.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavCellManifoldGroup;
class ZavDeclarativeExtTopOperator;
class ZavRiloInfra;
using ZavListPtrZavCellManifoldGroup = ZavListPtr<ZavCellManifoldGroup>;

// What a request asks of a feature. Only its context can be changed so far.
enum ZavJexDeclarativeRequestType : short {
  ZavJexDeclarativeRequest_DowngradeDRep = 1,
  ZavJexDeclarativeRequest_RedeclareDRep = 2,
  ZavJexDeclarativeRequest_ChangeContext = 3,
};

// Corrects what the features of a body are taken for, without touching its shape. The result shares all cells of the
// body; features that were named wrongly are plain faces there. The journal names cell manifolds. Only elements of the
// right kind are taken up, each once. A run is refused for a fillet that a corner needs.
//
//   auto op = ZavCreateDeclarativeOperator(&factory, &topData, body);
//   op->IsNotAFillet(fillets);
//   if (op->Run() == 0) result = op->GetResult();
class ZavDeclarativeOperator : public ZavRiloShapeModifyFaceOperator {
 public:
  ZavDeclarativeOperator(ZavGeoFactory* factory, const ZavTopData& data,
                         std::unique_ptr<ZavDeclarativeExtTopOperator> implementation);
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

  void IsNotAFillet(const ZavListPtrZavDeclarativeManifold& features);
  void IsNotAChamfer(const ZavListPtrZavDeclarativeManifold& features);
  void IsNotAButton(const ZavListPtrZavDeclarativeManifold& features);
  void IsNotADraft(const ZavListPtrZavDeclarativeManifold& features);
  void IsNotAPattern(const ZavListPtrZavCellManifoldGroup& groups);      // of any kind; goes with the groups inside it
  void RedeclareDRep(const ZavListPtrZavManifoldNavigator& navigators);  // recorded only; stay the caller's
  // The same for one.
  void IsNotAFillet(ZavDeclarativeManifold* feature) { IsNotAFillet(ZavListPtrZavDeclarativeManifold{feature}); }
  void IsNotAChamfer(ZavDeclarativeManifold* feature) { IsNotAChamfer(ZavListPtrZavDeclarativeManifold{feature}); }
  void IsNotAButton(ZavDeclarativeManifold* feature) { IsNotAButton(ZavListPtrZavDeclarativeManifold{feature}); }
  void IsNotADraft(ZavDeclarativeManifold* feature) { IsNotADraft(ZavListPtrZavDeclarativeManifold{feature}); }
  void IsNotAPattern(ZavCellManifoldGroup* group) { IsNotAPattern(ZavListPtrZavCellManifoldGroup{group}); }
  void RedeclareDRep(ZavManifoldNavigator* navigator) { RedeclareDRep(ZavListPtrZavManifoldNavigator{navigator}); }
  // E_FAIL unless the type is ChangeContext and a context is given.
  HRESULT AppendRequest(const ZavManifold* manifold, short type, const ZavListPtrZavCellManifold& context);
  HRESULT AppendRequest(const ZavManifold* manifold, ZavJexDeclarativeRequestType type,
                        const ZavListPtrZavCellManifold* context) {
    return context ? AppendRequest(manifold, short(type), *context) : E_FAIL;
  }

  // Faces that a draft could be hinged on. E_FAIL for anything but a draft of the body.
  static HRESULT GetContextCandidates(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                      const ZavDeclarativeManifold* draft, ZavListPtrZavCellManifold& candidates);
  static bool IsContextCandidate(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                 const ZavDeclarativeManifold* draft, const ZavCellManifold* manifold);

 protected:
  short GetRecordingKind() const override { return 3; }

 private:
  ZavDeclarativeExtTopOperator* Implementation() const;
};

// Null when anything is missing. The last form runs inside a larger edit.
std::unique_ptr<ZavDeclarativeOperator> ZavCreateDeclarativeOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body);
inline std::unique_ptr<ZavDeclarativeOperator> ZavCreateDeclarativeOperator(ZavGeoFactory* factory,
                                                                            const ZavTopData& data, ZavBody* body) {
  return ZavCreateDeclarativeOperator(factory, &data, body);
}
std::unique_ptr<ZavDeclarativeOperator> ZavCreateDeclarativeOperator(ZavGeoFactory* factory, const ZavTopData& data,
                                                                     ZavPersistentBody* body, ZavRiloInfra* infra);

// Makes the operator again from its record; null for a record of an unknown version. The stream's replay keeps what it
// needs.
extern "C" ZavTopOperator* ZavLoadDeclarativeOperator(ZavMathStream& stream);
