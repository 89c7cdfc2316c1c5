/*
 * Splits a sheet body into walls and the bends that join them. One skin of the sheet is sorted
 * into _Walls and _Bends, both rebuilt on each run, and the other skin is reached through the
 * offset analyzer. CreateDRepSeeds then walks from the wall of the first skin face over the bends
 * to the next walls and makes a seed for each wall and bend it meets. The result is all or
 * nothing: if a wall cannot be reached, the seeds are deleted and the call fails.
 */
#include "ZavWallBendDRepSeedCreator.h"

#include <algorithm>
#include <cmath>

#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavOffsetAnalyzerOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSheetSeeds.h"

using Creator = ZavWallBendDRepSeedCreator;

// A hem turns by half a circle or more, which no fillet does: a cylinder between two flat sides that it runs into
// smoothly. Several pieces of one side lie in one plane.
static bool GetSupportsOfHem(const ZavLiveBody& live, const ZavCellManifold& manifold, const ZavCanonicManifold& round,
                             ZavListPtrZavCellManifold (&supports)[2]) {
  if (!round.IsAxial() || round.GetRadius() <= 0 || round.GetSecondValue() != 0) return false;
  ZavListPtrZavFace own, beside;
  manifold.GetFaces(own);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(own, live.GetBody(), beside);
  beside.Remove(own);
  constexpr double Same = 0.01;
  ZavMathVector ways[2];  // from the axis to the sides
  for (const ZavFace* face : beside) {
    const auto* flat = ZavCast<ZavCanonicManifold>(live.GetDeclarativeManifold(face));
    if (!flat || !flat->IsPlane()) return false;
    const ZavMathVector normal(flat->GetAxis().GetThirdDirection());
    // The normal enters twice, so its sign cancels out. For an axis through the origin and a plane
    // at z = 2, the normals (0, 0, 1) and (0, 0, -1) both give (0, 0, 2), whatever point of the
    // plane is its origin.
    const ZavMathVector way = normal * (flat->GetAxis().GetOrigin() - round.GetAxis().GetOrigin()).Dot(normal);
    // Stops at a side in the same plane or at the first free one. Planes at z = 2 and z = -2 fill
    // the two sides; another one at z = 2 joins the first, and any third plane ends with side 2,
    // which means no hem.
    int side = 0;
    while (side < 2 && !supports[side].IsEmpty() && (ways[side] - way).Norm() > Same) ++side;
    if (side == 2) return false;
    ways[side] = way;
    supports[side].AppendIfAbsent(live.GetCellManifold(face));
  }
  // The sides fill in order, so a filled second one implies the first.
  return !supports[1].IsEmpty();
}

bool Creator::GetBend(ZavCellManifold* manifold, Bend& bend) const {
  ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
  bend = {{manifold}, {}, {}, 0};
  // A bone fillet knows its supports and radius; other shapes have to pass the hem test. On false
  // the bend may be partly filled and is not to be used.
  if (const ZavBoneFillet* fillet = feature ? feature->GetAsBoneFillet() : nullptr) {
    fillet->GetSupports(bend.supports[0], bend.supports[1]);
    bend.radius = fillet->GetRadius();
    return true;
  }
  const auto* round = ZavCast<ZavCanonicManifold>(feature);
  if (!round || !GetSupportsOfHem(*GetOutputLiveBody(), *manifold, *round, bend.supports)) return false;
  bend.radius = round->GetRadius();
  return true;
}

// The wall that holds a side of a bend. Pieces between which a notch runs up to the bend are one wall. -1 for none.
int Creator::FindWall(const Manifolds& support) {
  int found = -1;
  for (int i = 0; i < static_cast<int>(_Walls.size()); ++i) {
    if (_Walls[i].Intersection(support).IsEmpty()) continue;
    // A merged wall is emptied, not erased, so that the indices kept in bends and in reached stay
    // valid. From {A}, {B}, {C}, the support {A, C} makes {A, C}, {B}, {} and returns 0.
    if (found >= 0) _Walls[found].Append(_Walls[i]), _Walls[i].RemoveAll();
    if (found < 0) found = i;
  }
  return found;
}

HRESULT Creator::SortFacesOfSkinsByFutureGroups(const Manifolds& skin) {
  _Walls.clear(), _Bends.clear();
  std::vector<Bend> bends;
  for (ZavCellManifold* manifold : skin)
    if (Bend bend; GetBend(manifold, bend))
      bends.push_back(bend);
    else
      _Walls.push_back({manifold});
  for (const bool joinsWalls : {true, false})  // all pieces of walls are together before bends are compared
    for (Bend& bend : bends) {
      // Asked again in the second pass, since a merge for a later bend may have emptied the wall
      // noted in the first.
      for (const int side : {0, 1}) bend.walls[side] = FindWall(bend.supports[side]);
      // A bend needs two different walls; one that ends nowhere or returns to its own wall makes
      // the whole sort fail.
      if (bend.walls[0] < 0 || bend.walls[1] < 0 || bend.walls[0] == bend.walls[1]) return E_FAIL;
      if (joinsWalls) continue;
      // The lower index goes first, so bends stored as 3-1 and 1-3 compare as equal. The supports
      // have to be swapped along, as they belong to the walls by position.
      if (bend.walls[0] > bend.walls[1])
        std::swap(bend.walls[0], bend.walls[1]), std::swap(bend.supports[0], bend.supports[1]);
      const auto same = std::find_if(_Bends.begin(), _Bends.end(), [&](const Bend& other) {
        return std::equal(bend.walls, bend.walls + 2, other.walls) && std::abs(bend.radius - other.radius) < 0.01;
      });
      if (same == _Bends.end()) {
        _Bends.push_back(bend);
        continue;
      }
      // Pieces of one bend, with the same walls and a radius that differs by less than 0.01, are
      // joined into one entry.
      same->faces.Append(bend.faces);
      for (const int side : {0, 1}) same->supports[side].AppendIfAbsent(bend.supports[side]);
    }
  return S_OK;
}

Creator::Manifolds Creator::GetOtherSide(const ZavOffsetAnalyzerOpe& sheet, const Manifolds& manifolds) const {
  ZavListPtrZavFace faces, behind;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  for (const ZavFace* face : faces) sheet.GetFacesOnOtherSide(face, behind);
  Manifolds others;
  GetOutputLiveBody()->GetCellManifolds(behind, others);
  return others;
}

void Creator::AppendBendSeed(const ZavOffsetAnalyzerOpe& sheet, const Bend& bend, int near) {
  // The side of the near wall comes first in the seed, on both skins, whichever way round the bend
  // is stored.
  const int side = bend.walls[0] == near ? 0 : 1;
  const Manifolds behind = GetOtherSide(sheet, bend.faces);
  Manifolds beside;
  GetOutputLiveBody()->GetCellManifoldsNeighbourhood(behind, beside);
  // A whole wall may have far more behind it than what touches the bend, so its other side is cut
  // down to the neighbours of the bend's back.
  const auto limitsBehind = [&](int wall) { return beside.Intersection(GetOtherSide(sheet, _Walls[wall])); };
  AppendSeed(std::make_unique<ZavBendDRepSeed>(
      ZavBendDRepSeed::Side{bend.faces, bend.supports[side], bend.supports[1 - side]},
      ZavBendDRepSeed::Side{behind, limitsBehind(near), limitsBehind(bend.walls[1 - side])}, sheet.GetThickness()));
}

HRESULT Creator::CreateDRepSeeds() {
  // Old seeds go first, so none are left over when one of the early returns is taken.
  DeleteSeeds();
  if (!GetDRepSoil()) ZAV_THROW(InvalidInternalData);
  const ZavLiveBody* live = GetOutputLiveBody();
  if (!live) return E_FAIL;
  ZavOffsetAnalyzerOpe sheet(*GetOutputBody(), GetDRepSoil()->GetReferenceFace());
  if (sheet.Run() != 0) return E_FAIL;
  Manifolds skin;
  live->GetCellManifolds(sheet.GetFirstSkin(), skin);
  if (SortFacesOfSkinsByFutureGroups(skin) != S_OK) return E_FAIL;

  std::vector<int> reached{FindWall({live->GetCellManifold(sheet.GetFirstSkin()[1])})};
  if (reached[0] < 0) return E_FAIL;  // a bend
  // The list grows inside the loop, so it is walked by index and the wall number is copied out.
  for (size_t i = 0; i < reached.size(); ++i) {
    const int wall = reached[i];
    AppendSeed(
        std::make_unique<ZavWallDRepSeed>(_Walls[wall], GetOtherSide(sheet, _Walls[wall]), sheet.GetThickness()));
    for (const Bend& bend : _Bends) {
      if (bend.walls[0] != wall && bend.walls[1] != wall) continue;
      const int far = bend.walls[0] == wall ? bend.walls[1] : bend.walls[0];
      const auto known = std::find(reached.begin(), reached.end(), far);
      // Each bend is seen from both its walls but told once. With reached {0, 1}, the bend between
      // them is told at wall 0; at wall 1, wall 0 stands at an earlier position and the bend is
      // skipped. A wall reached but not yet handled does not stop it, so bends that close a ring
      // are told too.
      if (known < reached.begin() + i) continue;  // told from there
      AppendBendSeed(sheet, bend, wall);
      if (known == reached.end()) reached.push_back(far);
    }
  }
  const auto isLeft = [](const Manifolds& wall) { return !wall.IsEmpty(); };
  // Walls emptied by a merge do not count. Any other wall that was not reached means that the
  // bends do not connect the whole skin.
  if (std::count_if(_Walls.begin(), _Walls.end(), isLeft) == static_cast<int>(reached.size())) return S_OK;
  DeleteSeeds();
  return E_FAIL;
}
