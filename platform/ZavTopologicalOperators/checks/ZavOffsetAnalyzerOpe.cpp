#include "ZavOffsetAnalyzerOpe.h"

#include <algorithm>
#include <cmath>

#include "ZavRiloShapeUtilities.h"
#include "ZavWallAnalyzer.h"

using Utilities = ZavRiloShapeUtilities;

static ZavFace* LargestFaceOf(const ZavListPtrZavFace& faces) {
  const auto largest = std::max_element(faces.begin(), faces.end(),
                                        [](const ZavFace* a, const ZavFace* b) { return a->GetArea() < b->GetArea(); });
  return largest == faces.end() ? nullptr : *largest;
}

// From the reference face over smooth edges, as long as the other skin lies behind.
bool ZavOffsetAnalyzerOpe::GrowSkins() {
  constexpr double Same = 0.01;
  ZavWallAnalyzer walls(_Body);
  if (!walls.IsThinWalled()) return false;
  _Thickness = walls.GetGlobalThickness();
  _Skin = {_Reference};
  for (int i = 1; i <= _Skin.Size(); ++i) {
    ZavListPtrZavFace& behind = _Behind[_Skin[i]];
    for (const ZavWallAnalyzer::Opposite& wall : walls.GetOppositeFaces(_Skin[i]))
      if (wall.pairing == ZavFacePairing::Offset && std::abs(wall.thickness - _Thickness) < Same)
        behind.AppendIfAbsent(wall.face);
    if (behind.IsEmpty()) return false;
    ZavListPtrZavFace beside;
    Utilities::GetSmoothAdjacentFaces({_Skin[i]}, &_Body, beside);
    _Skin.AppendIfAbsent(beside);
  }
  return true;
}

int ZavOffsetAnalyzerOpe::Run() {
  _Skin.RemoveAll();
  _Behind.clear();
  ZavListPtrZavFace rest, other;
  _Body.GetAllFaces(rest);
  if (!_Reference) _Reference = LargestFaceOf(rest);
  if (!_Body.IsVolumic() || !rest.Contains(_Reference) || !GrowSkins()) return 1;
  for (const auto& [face, behind] : _Behind) other.AppendIfAbsent(behind);
  if (!_Skin.Intersection(other).IsEmpty()) return 1;

  // All others lead from border to border.
  rest.Remove(_Skin);
  rest.Remove(other);
  std::vector<ZavListPtrZavFace> borders;
  Utilities::GetGroupsOfConnexFaces(rest, borders);
  const auto isBetween = [&](const ZavListPtrZavFace& border) {
    ZavListPtrZavFace beside;
    Utilities::GetConnectedFaces(border, &_Body, beside);
    return !beside.Intersection(_Skin).IsEmpty() && !beside.Intersection(other).IsEmpty();
  };
  return std::all_of(borders.begin(), borders.end(), isBetween) ? 0 : 1;
}

void ZavOffsetAnalyzerOpe::GetFacesOnOtherSide(const ZavFace* face, ZavListPtrZavFace& faces) const {
  if (const auto found = _Behind.find(face); found != _Behind.end()) faces.AppendIfAbsent(found->second);
}
