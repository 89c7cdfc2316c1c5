#include "EditForesight.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "VanishedForms.h"
#include "ZavCellLists.h"
#include "ZavMathConstants.h"
#include "ZavMathPlane.h"
#include "ZavRefusals.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynFaceUtil.h"

EditFaults EditForesight::FindFaults() const {
  EditFaults faults;
  const ZavListPtrZavFace& meant = _Op.GetFacesToModify();
  // With both of its sides a wall just moves.
  const auto isPieceOfOne = [&](const ZavFace* face) { return face->GetSurface()->IsSameAs(meant[1]->GetSurface()); };
  if (!std::all_of(meant.begin(), meant.end(), isPieceOfOne)) return faults;
  const Expectation expected = _Op.GetExpectation();
  for (ZavFace* moved : meant)
    if (const std::optional<ZavMathVector> shift = expected.ShiftOf(moved);
        shift && GoesThroughItsWall(moved, *shift)) {
      faults.wrong = ZavRefusal::NoWallIsLeft;
      faults.culprits.Append(moved);
    }
  return faults;
}

// Places all over a flat face, and just within its borders: walls that go on behind it begin there.
static std::vector<ZavMathPoint> GetPlacesOn(const ZavFace* face, const ZavMathVector& normal) {
  constexpr int Spread = 16, Borders = 24;  // of many: each asks the face where its material is
  std::vector<ZavSurParam> samples;
  ZavfynFaceUtil::ComputeSamples(face, Spread, samples);
  std::vector<ZavMathPoint> places;
  for (const ZavSurParam& at : samples) places.push_back(face->GetSurface()->EvalPoint(at));
  ZavListPtrZavEdge borders;
  ZavCellLists::GetEdgesFromFaces({const_cast<ZavFace*>(face)}, borders);
  const int step = 1 + borders.Size() / Borders;
  for (int i = 1; i <= borders.Size(); i += step) {
    const ZavEdge* edge = borders[i];
    ZavMathVector along;
    const double middle = edge->GetLimits().GetMiddle();
    if (!edge->GetTangentAt(middle, along)) continue;
    const ZavMathVector aside = (normal ^ along) * (2 * ZavResolution);
    for (const ZavMathPoint& place : {edge->GetPointAt(middle) + aside, edge->GetPointAt(middle) - aside})
      if (face->Locate(place) < 0) places.push_back(place);
  }
  return places;
}

// Whether a flat face would come out of the solid behind it everywhere, or get level with what is there, and take a
// side of its wall away. The floor of a pocket has no sides there and leaves an opening; the wall between two pockets
// has none that end with it.
bool EditForesight::GoesThroughItsWall(const ZavFace* moved, const ZavMathVector& shift) const {
  const ZavBody& body = *_Op.GetInputBody();
  ZavMathPlane plane;
  ZavMathVector normal;
  if (!moved->GetSurface()->GetPlane(plane) ||
      !body.GetOutwardNormal(moved, moved->GetSurface()->GetLimits().GetMiddle(), normal) ||
      normal.Dot(shift) > -ZavResolution)
    return false;
  const ZavMathPoint from = moved->GetSurface()->EvalPoint({0, 0});
  const auto isPassed = [&](const ZavVertex* corner) {
    const double height = normal.Dot(corner->GetPoint() - from);
    return height < ZavResolution && height > normal.Dot(shift) - ZavResolution;
  };
  const auto areAllPassed = [&](const ZavListPtrZavVertex& corners) {
    return std::all_of(corners.begin(), corners.end(), isPassed);
  };
  ZavListPtrZavVertex all;
  body.GetAllVertices(all);
  const auto isBehind = [&](const ZavVertex* corner) {
    return moved->Locate(corner->GetPoint() - normal * normal.Dot(corner->GetPoint() - from)) <= 0;
  };
  // The move itself tells then that nothing is left.
  if (areAllPassed(all) && std::all_of(all.begin(), all.end(), isBehind)) return false;
  const ZavListPtrZavFace sides = VanishedForms::GetSidesAround(moved, body).Difference(_Op.GetFacesToModify());
  const auto vanishes = [&](const ZavFace* side) {
    ZavListPtrZavVertex corners;
    ZavCellLists::GetVerticesFromFace(side, corners);
    return areAllPassed(corners);
  };
  if (std::none_of(sides.begin(), sides.end(), vanishes)) return false;
  if (VanishedForms::MayOpenGroove(const_cast<ZavFace*>(moved), body)) return false;
  const std::vector<ZavMathPoint> places = GetPlacesOn(moved, normal);
  return std::all_of(places.begin(), places.end(),
                     [&](const ZavMathPoint& place) { return body.Locate(place + shift) >= 0; });
}
