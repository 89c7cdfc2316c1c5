/*
 * Copies a recognised fillet of one radius into a ribbon. Faces of the recognised body are looked
 * up on the persistent body, which gives the ribbon names for its strip, corners and supports
 * beside the live faces.
 */
#include "ZavBldFeatSpecFilletCst.h"

#include "ZavDRepNavigatorInterface.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavTopRftContainer.h"

// A manifold that is no bone fillet is refused before its definition is read. The section has to
// be a circle, as one radius describes no other.
bool ZavBldFeatSpecFilletCst::IsConstantFillet(const ZavManifoldRibbonNavigatorInterface& ribbon) {
  const ZavBoneFillet* fillet = ribbon.GetDeclarativeManifold()->GetAsBoneFillet();
  return fillet && fillet->IsConstant() && fillet->GetDefinition().sectionType == ZavFilletSectionType_Circle;
}

void ZavBldFeatSpecFilletCst::Build(const ZavManifoldNavigator& navigator, const ZavLiveBody& recognised,
                                    ZavPersistentBody* body) {
  const ZavManifoldRibbonNavigatorInterface* view = navigator.GetAsRibbonNavigatorInterface();
  if (!view || !IsConstantFillet(*view)) ThrowInvalidInput();
  const ZavBoneFillet& fillet = *view->GetDeclarativeManifold()->GetAsBoneFillet();
  _Ribbon.kind = fillet.GetKind();
  _Ribbon.radius = fillet.GetRadius();

  const auto identify = [&](const ZavListPtrZavFace& faces, ZavListPtrZavPersistentFace& identities) {
    GetContainer().GetPersistentCellInfra().GetListOfPersistentFacesInContainer(faces, body, identities);
  };
  ZavListPtrZavCellManifold first, second;
  fillet.GetSupports(first, second);
  identify(FacesOf(first), _Ribbon.firstSupports);
  identify(FacesOf(second), _Ribbon.secondSupports);
  // The order counts: the strip is named while this list holds only the fillet's own faces. The
  // corners join it further down, so they stay out of the strip.
  _Ribbon.faces = FacesOf(fillet.GetCellManifolds());
  identify(_Ribbon.faces, _Ribbon.strip);

  ZavListPtr<ZavJointFillet> joints;
  fillet.GetJoints(&recognised, joints);
  ZavListPtrZavFace corners;
  // Corners come from patches and from joints, which may share faces; each face is taken once.
  ZavRiloBoneUtilities::GetPatches(recognised, {view->GetDeclarativeManifold()}, corners);
  for (const ZavJointFillet* joint : joints) corners.AppendIfAbsent(FacesOf(joint->GetCellManifolds()));
  identify(corners, _Ribbon.corners);
  _Ribbon.faces.AppendIfAbsent(corners);
  // Corners alone do not make a fillet: without a named face of its own it is refused.
  if (_Ribbon.strip.IsEmpty()) ThrowInvalidInput();
}
