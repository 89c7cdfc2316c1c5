/*
 * Splits a thin-walled body into a skin, the faces behind it, and the borders that join both. The
 * skin grows from a reference face over smooth edges, and what remains must form groups that touch
 * either side. Run returns 0 when this works out and 1 otherwise; it has to come before
 * GetFacesOnOtherSide, which reads the map that it fills.
 */
#include "ZavOffsetAnalyzerOpe.h"

#include <algorithm>
#include <cmath>

#include "ZavRiloShapeUtilities.h"
#include "ZavSurface.h"
#include "ZavWallAnalyzer.h"

using Utilities = ZavRiloShapeUtilities;

// The largest flat one, if any.
static ZavFace* LargestFaceOf(const ZavListPtrZavFace& faces) {
  const auto size = [](const ZavFace* face) {
    // Pairs compare the flag first: a flat face of area 1 beats a curved one of area 100.
    return std::pair(face->GetSurface()->GetCanonicalType() == ZavTypeId_Plane, face->GetArea());
  };
  const auto largest = std::max_element(faces.begin(), faces.end(),
                                        [&](const ZavFace* a, const ZavFace* b) { return size(a) < size(b); });
  return largest == faces.end() ? nullptr : *largest;
}

// From the reference face over smooth edges, as long as the other skin lies behind. Rounds of borders have none behind
// them, and do not lead to more of the skin either.
bool ZavOffsetAnalyzerOpe::GrowSkins() {
  constexpr double Same = 0.01;
  ZavWallAnalyzer walls(_Body);
  if (!walls.IsThinWalled()) return false;
  _Thickness = walls.GetGlobalThickness();
  const auto getBehind = [&](const ZavFace* face) {
    ZavListPtrZavFace behind;
    for (const ZavWallAnalyzer::Opposite& wall : walls.GetOppositeFaces(face))
      if (wall.pairing == ZavFacePairing::Offset && std::abs(wall.thickness - _Thickness) < Same)
        behind.AppendIfAbsent(wall.face);
    return behind;
  };
  ZavListPtrZavFace reached = {_Reference}, beyondRounds, known;
  // The list starts at 1 and grows while it is walked. No face is added twice, so the walk ends.
  for (int i = 1; i <= reached.Size(); ++i) {
    const ZavListPtrZavFace behind = getBehind(reached[i]);
    ZavListPtrZavFace beside;
    Utilities::GetSmoothAdjacentFaces({reached[i]}, &_Body, beside);
    (behind.IsEmpty() ? beyondRounds : reached).AppendIfAbsent(beside);
    // A face with nothing behind it stays out of the skin, and its neighbours are only noted for
    // the check at the end.
    if (behind.IsEmpty()) continue;
    _Skin.Append(reached[i]);
    _Behind[reached[i]] = behind;
    known.AppendIfAbsent(behind);
  }
  known.AppendIfAbsent(_Skin);
  // What lies past a round and is not yet known must have nothing behind it. Otherwise the wall
  // goes on there, the skin is incomplete, and the result is a failure.
  beyondRounds.Remove(known);
  return _Skin.Contains(_Reference) && std::all_of(beyondRounds.begin(), beyondRounds.end(),
                                                   [&](const ZavFace* face) { return getBehind(face).IsEmpty(); });
}

int ZavOffsetAnalyzerOpe::Run() {
  _Skin.RemoveAll();
  _Behind.clear();
  ZavListPtrZavFace rest, other;
  _Body.GetAllFaces(rest);
  // The choice is kept, so a later run starts from the same face.
  if (!_Reference) _Reference = LargestFaceOf(rest);
  if (!_Body.IsVolumic() || !rest.Contains(_Reference) || !GrowSkins()) return 1;
  for (const auto& [face, behind] : _Behind) other.AppendIfAbsent(behind);
  // No face can be on both sides, as when smooth edges lead the skin around to its own back.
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
  // Without any borders, as in a closed hollow body, this holds as well.
  return std::all_of(borders.begin(), borders.end(), isBetween) ? 0 : 1;
}

void ZavOffsetAnalyzerOpe::GetFacesOnOtherSide(const ZavFace* face, ZavListPtrZavFace& faces) const {
  // Adds to the list without clearing it; a face outside the skin adds nothing.
  if (const auto found = _Behind.find(face); found != _Behind.end()) faces.AppendIfAbsent(found->second);
}
