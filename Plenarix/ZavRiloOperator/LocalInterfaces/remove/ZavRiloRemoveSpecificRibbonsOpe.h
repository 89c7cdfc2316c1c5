/*
 * Gives callers typed fronts for the removers of fillets and chamfers. The shared base accepts
 * only implementations that remove ribbons, so besides the inherited options and results it can
 * offer the faces that a run chose. The two leaf classes add just an identity. Options have to be
 * set before the run, and results mean something only after it.
 */
#pragma once
#include "ZavRiloRemoveSpecificFeatureOpe.h"

class ZavRiloRemoveSpecificRibbons;

// Front of the removers of ribbons.
class ZavRiloRemoveSpecificRibbonsOpe : public ZavRiloRemoveSpecificFeatureOpe {
 public:
  // Cannot be defined inline here: handing the pointer on to the base front needs the complete
  // implementation class, which is only declared above.
  ZavRiloRemoveSpecificRibbonsOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                  std::unique_ptr<ZavRiloRemoveSpecificRibbons> implementation);
  ZAV_META_CLASS(ZavRiloRemoveSpecificRibbonsOpe, ZavRiloShapeOperator)

  // The faces that the last run chose to take, without those that it cut out of a skin.
  void OLDMETHODGetListOfPropagatedFacesToRemove(ZavListPtrZavFace& faces) const;
};

// Fronts of the two kinds. Null when something is missing.
class ZavRiloRemoveFilletOpe : public ZavRiloRemoveSpecificRibbonsOpe {
 public:
  using ZavRiloRemoveSpecificRibbonsOpe::ZavRiloRemoveSpecificRibbonsOpe;
  ZAV_META_CLASS(ZavRiloRemoveFilletOpe, ZavRiloShapeOperator)
  static const ZavString* GetDefaultOperatorId();
  // Callers that hold only a base front get the same identifier as those that ask the class
  // itself.
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
};
std::unique_ptr<ZavRiloRemoveFilletOpe> ZavCreateRiloRemoveFilletOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavPersistentBody* body,
                                                                     const ZavListPtrZavDeclarativeManifold& fillets,
                                                                     ZavRiloInfra* infra, int numOperatorId);

// The inherited constructor takes any remover of ribbons, so the compiler would not object to one
// for fillets here.
class ZavRiloRemoveChamferOpe : public ZavRiloRemoveSpecificRibbonsOpe {
 public:
  using ZavRiloRemoveSpecificRibbonsOpe::ZavRiloRemoveSpecificRibbonsOpe;
  ZAV_META_CLASS(ZavRiloRemoveChamferOpe, ZavRiloShapeOperator)
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
};
std::unique_ptr<ZavRiloRemoveChamferOpe> ZavCreateRiloRemoveChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body,
                                                                       const ZavListPtrZavDeclarativeManifold& chamfers,
                                                                       ZavRiloInfra* infra, int numOperatorId);
