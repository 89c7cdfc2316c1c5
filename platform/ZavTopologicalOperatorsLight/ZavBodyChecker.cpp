/*
 * Judges a body by OpenCASCADE's cell check, HasVoidOutside on solids and a search for crossing
 * faces, and stops at the first that fails. A previous body lets ChangeIsSound compare the two
 * shapes instead of analysing the whole, which relies on that body having been sound.
 */
#include "ZavBodyChecker.h"

#include <BRepCheck_Analyzer.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <vector>

#include "OutcomeKernel.h"
#include "SelfIntersectionKernel.h"
#include "ZavBodyKernel.h"

bool ZavBodyChecker::HasSoundCells(const ZavBody* body) {
  return body && body->GetNbDomains() > 0 && BRepCheck_Analyzer(ZavShapeOf(*body)).IsValid();
}

bool ZavBodyChecker::HasSoundCells(const ZavBody& body, const ZavBody& previous) {
  return ChangeIsSound(ZavShapeOf(previous), ZavShapeOf(body));
}

bool ZavBodyChecker::IsValid(const ZavBody* body, const ZavBody* previous) {
  if (!body || body->GetNbDomains() == 0) return false;
  const TopoDS_Shape& shape = ZavShapeOf(*body);
  // Stays a null shape when there is no previous body.
  const TopoDS_Shape before = previous ? ZavShapeOf(*previous) : TopoDS_Shape();
  // A skin gets the full analysis even when a previous body is given.
  const bool cellsAreSound =
      previous && body->IsVolumic() ? ChangeIsSound(before, shape) : BRepCheck_Analyzer(shape).IsValid();
  return cellsAreSound && !HasVoidOutside(OnlySolidOf(shape)) && !IntersectsItself(shape, before);
}

bool ZavBodyChecker::IsValidCut(const ZavBody* body, const ZavBody* previous, const ZavListPtrZavFace& cut) {
  if (!body || !previous || !ChangeIsSound(ZavShapeOf(*previous), ZavShapeOf(*body))) return false;
  // The map finds shapes by IsSame, so a solid taken over unchanged is skipped whatever its
  // orientation, and HasVoidOutside runs on new ones alone.
  TopTools_IndexedMapOfShape old;
  TopExp::MapShapes(ZavShapeOf(*previous), TopAbs_SOLID, old);
  for (TopExp_Explorer solid(ZavShapeOf(*body), TopAbs_SOLID); solid.More(); solid.Next())
    if (!old.Contains(solid.Current()) && HasVoidOutside(solid.Current())) return false;
  std::vector<TopoDS_Face> faces;
  for (const ZavFace* face : cut) faces.push_back(ZavFaceOf(*face));
  return !CrossOthers(faces, ZavShapeOf(*body));
}
