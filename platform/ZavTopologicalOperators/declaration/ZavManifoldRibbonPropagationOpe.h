#pragma once
#include "ZavManifold.h"
#include "ZavPersistentCell.h"
#include "ZavTopOperator.h"

class ZavExtManifoldRibbonPropagationOpe;

// Finds which fillets and chamfers must come off before some faces can be edited: those that rest on them, those that
// run over these, and whatever meets them in a corner, because a corner comes off and goes on again as a whole. Makes
// no body.
//
//   std::unique_ptr<ZavManifoldRibbonPropagationOpe> op(ZavCreateManifoldRibbonPropagationOpe(&factory, &data, body,
//   faces)); if (op->Run() == 0) op->GetManifoldsToRemove(ribbons);
class ZavManifoldRibbonPropagationOpe : public ZavTopOperator {
 public:
  ZavManifoldRibbonPropagationOpe(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body,
                                  const ZavListPtrZavFace& faces);

  // Each off by default.
  void SetKeepAllSelectedRibbons(
      bool keep = true);                         // ribbons among the faces stay, unless something else takes them along
  void SetDefeatureMode(bool on = true);         // the faces are ribbons to take off; what rests on other faces stays
  void SetEraseMode(bool on = true);             // the faces will vanish
  void SetLimitingsUse(bool use);                // stop at the restriction faces and say so, instead of passing them
  void SetPropagateThroughWall(bool on = true);  // with fillets around the same axis on the other side of a thin wall
  // Ribbons that are left out of the answer.
  void SetNotMandatoryDeclarativeManifoldsToRemove(const ZavListPtrZavDeclarativeManifold& features);
  void SetUserRestrictionFaces(const ZavListPtrZavFace& faces);  // ribbons on them are never taken along

  // After a run that gave 0. Features of the body, in the order in which they were reached.
  void GetManifoldsToRemove(ZavListPtrZavDeclarativeManifold& features) const;
  void GetManifoldsNotToRemove(
      ZavListPtrZavDeclarativeManifold& features) const;  // reached, but left out or restricted
  void GetHeavyManifoldsToRemove(
      ZavListPtrZavDeclarativeManifold& features) const;  // to be taken off alone, after the others
  void GetPropagatedFacesToRemove(ZavListPtrZavFace& faces) const;
  bool GetPropagationStoppedOnJoint() const;  // a corner lies on a restriction face

 private:
  ZavExtManifoldRibbonPropagationOpe& Implementation() const;
};

// Null without factory, data or body. The operator's number is not needed: which ribbons are in the way does not depend
// on the values that an edit gives them.
ZavManifoldRibbonPropagationOpe* ZavCreateManifoldRibbonPropagationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavBody* body, const ZavListPtrZavFace& faces,
                                                                       int numOperatorId = 0);
ZavManifoldRibbonPropagationOpe* ZavCreateManifoldRibbonPropagationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body,
                                                                       const ZavListPtrZavPersistentFace& faces,
                                                                       ZavPersistentCellInfra* infra,
                                                                       int numOperatorId = 0);
