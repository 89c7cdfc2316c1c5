/*
 * Works out which further cells have to go along when given cells move. The setters collect groups
 * and fixed cells; a run then copies the groups and lets each one grow across smooth neighbours
 * until nothing new follows. A conflict is thrown from inside that growth and turned by the run
 * into a stored error and a return code. The given groups are left untouched, so a run can be
 * repeated.
 */
#include "ZavVariationalManager.h"

#include <algorithm>

#include "ZavLiveBody.h"
#include "ZavManifold.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSurface.h"

std::unique_ptr<ZavVariationalManager> ZavCreateVariationalManager(ZavGeoFactory* factory, const ZavTopData* data) {
  return factory && data ? std::make_unique<ZavVariationalManager>() : nullptr;
}

void ZavVariationalManager::SetFirstGeometriesToMove(const ZavListPtrZavCell& cells, ZavBody* body,
                                                     const ZavMathTransformation& move) {
  _First.push_back({cells, body, move});
}

// Replaces what an earlier call set, unlike the groups to move, which add up.
void ZavVariationalManager::SetGeometriesToFix(const ZavListPtrZavCell& cells, bool ifPossible) {
  _Fixed = cells, _FixOnlyIfPossible = ifPossible;
}

int ZavVariationalManager::Run() {
  _Error.reset();
  _Final = _First;
  try {
    for (Group& group : _Final) Follow(group);
  } catch (const ZavVariationalError& error) {
    _Error = std::make_unique<ZavVariationalError>(error);
    // Groups followed before the failure are dropped too, so no half-finished answer can be read.
    _Final.clear();
    return 1;
  }
  return 0;
}

bool ZavVariationalManager::IsGiven(const ZavCell* cell) const {
  return std::any_of(_First.begin(), _First.end(), [&](const Group& group) { return group.cells.Contains(cell); });
}

// Fillets and chamfers are built again after a move; they need not follow.
static bool IsRibbon(const ZavFace* face, const ZavBody& body) {
  // Without a live body no feature is known, and the face is treated as one that has to follow.
  ZavDeclarativeManifold* feature = body.GetLiveBody() ? body.GetLiveBody()->GetDeclarativeManifold(face) : nullptr;
  return feature && (feature->GetAsBoneFillet() || feature->GetAsJointFillet() || feature->GetAsBoneChamfer());
}

void ZavVariationalManager::Follow(Group& group) const {
  for (const ZavCell* cell : group.cells)
    if (_Fixed.Contains(cell) && !_FixOnlyIfPossible)
      throw ZavVariationalError("a cell is to move and to stay", {const_cast<ZavCell*>(cell)});
  const int given = group.cells.Size();
  // The index loop also visits cells appended below, so following spreads from neighbour to
  // neighbour. It ends because a cell already in the group is not added again.
  for (int i = 1; i <= group.cells.Size(); ++i) {  // grows on the way
    ZavFace* face = group.cells[i]->GetAsFace();
    ZavListPtrZavFace smooth;
    if (face && group.body) ZavRiloShapeUtilities::GetSmoothAdjacentFaces({face}, group.body, smooth);
    for (ZavFace* next : smooth) {
      const ZavSurface* surface = next->GetSurface();
      // A cylinder moved along its axis, for example, maps onto itself and stays joined without
      // moving.
      const bool slides = surface->IsSameAs(surface, group.move);  // on itself: it need not follow
      if (slides || IsGiven(next) || group.cells.Contains(next) || IsRibbon(next, *group.body)) continue;
      // Cells beyond the given count are followers. With one given face, a round neighbour becomes
      // number 2; a flat face reached from number 2 is refused, while one directly beside the
      // given face may follow.
      if (surface->IsPlane() && i > given)
        throw ZavVariationalError("a face that continues its neighbours smoothly would have to follow", {next});
      if (_Fixed.Contains(next) && !_FixOnlyIfPossible)
        throw ZavVariationalError("a face that is to stay would have to follow", {next});
      group.cells.Append(next);
    }
  }
}
