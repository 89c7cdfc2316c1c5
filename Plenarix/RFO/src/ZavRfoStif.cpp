/*
 * Sorts the faces of one stiffener into planar and tritangent ones, then answers which face is its
 * top and which face lies beside a ribbon. SetFaces fills the lists once and closes the stiffener,
 * and the queries read those lists.
 */
#include "ZavRfoStif.h"

#include "ZavRfoLists.h"
#include "ZavRibBone.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRibFac.h"

void ZavRfoStif::SetFaces(const ZavListPtrZavTopRfoFac& faces) {
  if (faces.IsEmpty() || !_Faces.IsEmpty()) ThrowInvalidInput();
  // A plane goes to _Planar, a tritangent bone to _Tritangent, and another bone just to _Faces.
  // Faces of ribbons that are not bones are skipped, and a curved face without a ribbon is
  // refused.
  for (ZavTopRfoFac* face : faces) {
    ZavRfoRibbon* ribbon = face->GetRibbon();
    if (face->IsPlane())
      _Planar.Append(face);
    else if (!ribbon)
      ThrowInvalidInput();
    else if (!ribbon->CastToBone())
      continue;
    else if (ribbon->CastToBone()->IsTritangent())
      _Tritangent.Append(face);
    _Faces.Append(face);
  }
  Close();
}

void ZavRfoStif::Close() {
  ZavRfoFeature::Close();
  // The faces kept in _Faces now point back at this stiffener; skipped faces do not.
  for (ZavTopRfoFac* face : _Faces) face->SetStiffener(this);
}

void ZavRfoStif::SplitTritangentFaces(ZavListPtrZavTopRfoFac& cylinders, ZavListPtrZavTopRfoFac& cones) const {
  cylinders.RemoveAll(), cones.RemoveAll();
  for (ZavTopRfoFac* face : _Tritangent) {
    if (face->IsCylinder()) cylinders.Append(face);
    if (face->IsCone()) cones.Append(face);
  }
}

ZavTopRfoFac* ZavRfoStif::GetTop() const {
  ZavListPtrZavTopRfoFac cylinders, cones;
  SplitTritangentFaces(cylinders, cones);
  // One cylinder wins over any number of cones; two cylinders, or two cones without a cylinder,
  // throw.
  const ZavListPtrZavTopRfoFac& top = cylinders.IsEmpty() ? cones : cylinders;
  if (top.Size() > 1) throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
  return top.IsEmpty() ? nullptr : top[1];
}

static ZavTopRfoFac* FindOnly(const ZavListPtrZavTopRfoFac& faces, const ZavRfoRibbon* ribbon,
                              bool (ZavRfoRibbon::*isBeside)(const ZavTopRfoFac*) const) {
  ZavTopRfoFac* only = nullptr;
  for (ZavTopRfoFac* face : faces) {
    if (!(ribbon->*isBeside)(face)) continue;
    // A second match makes the answer null, so null means none or several.
    if (only) return nullptr;
    only = face;
  }
  return only;
}
ZavTopRfoFac* ZavRfoStif::FindPlanarEdgeNeighbour(const ZavRfoRibbon* ribbon) const {
  return FindOnly(_Planar, ribbon, &ZavRfoRibbon::IsEdgeNeighbourFace);
}
ZavTopRfoFac* ZavRfoStif::FindPlanarNeighbour(const ZavRfoRibbon* ribbon) const {
  return FindOnly(_Planar, ribbon, &ZavRfoRibbon::IsNeighbourFace);
}
ZavTopRfoFac* ZavRfoStif::FindTritangentEdgeNeighbour(const ZavRfoRibbon* ribbon) const {
  return FindOnly(_Tritangent, ribbon, &ZavRfoRibbon::IsEdgeNeighbourFace);
}
