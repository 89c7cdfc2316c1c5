/*
 * Puts removed advanced stamps back on a body, one follower after another, each working on the
 * result of the last. A stamp whose top was not replaced gets its old faces restored. One with a
 * new top is measured from its old walls and top, shaped anew on the new top and pasted as a
 * protrusion or a depression. The first failure ends the run with status 1 and no result is set.
 */
#include "ZavRiloRedoAdvancedStamp.h"

#include <algorithm>
#include <cmath>

#include "ZavError.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveGroup.h"
#include "ZavRiloShapeAdvancedStampOpe.h"
#include "ZavTopPaste.h"

// How the stamp was made, seen from its old top; the new one stands on the same foot.
static ZavfynAdvancedStampInputSpecificData GetTargetData(const ZavAdvancedStampNavigator& stamp,
                                                          const ZavPersistentBody& newTop) {
  const ZavListPtrZavCellManifold &top = stamp.GetTopCellManifoldList(), &walls = stamp.GetDraftedCellManifoldList();
  if (top.IsEmpty() || walls.IsEmpty()) ZAV_THROW(InvalidInternalData);
  const ZavDraftManifold& draft = *walls[1]->GetDeclarativeManifold()->GetAsDraftManifold();
  ZavListPtrZavFace before, now;
  for (const ZavCellManifold* manifold : top) manifold->GetFaces(before);
  newTop.GetBody()->GetAllFaces(now);
  ZavfynAdvancedStampInputSpecificData data;
  data.direction = draft.GetPullingDirection();
  // Starts as an inverted range, so the first wall cell with an extent sets both ends.
  double low = ZavMathInfinite, high = -ZavMathInfinite;
  for (const ZavCellManifold* manifold : walls)
    for (ZavCell* cell : manifold->GetCells()) {
      double from = 0, to = 0;
      if (cell->GetExtentAlong(data.direction, from, to)) low = std::min(low, from), high = std::max(high, to);
    }
  const auto heightOf = [&](const ZavFace* face) {
    return (face->GetInnerPoint() - ZavMathPoint()).Dot(data.direction);
  };
  const bool isAbove = heightOf(before[1]) > (low + high) / 2;
  // The foot is the end of the walls away from the old top. With walls from 0 to 10 and the old
  // top at 10, the middle is 5 and the foot is 0, so a new top at 14 gives height 14.
  const double foot = isAbove ? low : high;
  data.height = std::abs(heightOf(now[1]) - foot);
  // Makes the direction run from the foot to the top. With the old top at 0 instead, the foot is
  // 10 and the pulling direction is reversed.
  if (!isAbove) data.direction = -data.direction;
  data.draftAngle = std::abs(draft.GetDraftAngle());
  // Rims that are not bone fillets are passed over. If several are, the radius of the last one
  // stands.
  for (const ZavCellManifold* rim : stamp.GetFilletedCellManifoldList())
    if (const ZavBoneFillet* fillet = rim->GetDeclarativeManifold()->GetAsBoneFillet())
      data.filletRadius = fillet->GetRadius();
  return data;
}

// The edit gave the stamp another top: it is built anew from that.
ZavPersistentBody* ZavRiloRedoAdvancedStamp::PasteNewStamp(ZavPersistentBody* body,
                                                           const ZavJexAdvancedStampFollower& follower) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  // The builder runs on data without a journal, and only the paste logs, into the local one.
  const ZavTopData data(GetSoftwareConfiguration(), &journal), silent(GetSoftwareConfiguration());
  ZavPersistentBody& top = *follower.GetNewInputShapePBody();
  const ZavfynAdvancedStampInputSpecificData target = GetTargetData(*follower.GetAdvancedStampNavigator(), top);
  const auto builder = ZavCreateRiloShapeAdvancedStampOpe(infra.GetFactory(), &silent, top.GetBody(), target);
  if (builder->Run() != 0 || !builder->GetResult()) return nullptr;
  // In a dimple, the material lies behind the top.
  ZavFace* face = follower.GetAdvancedStampNavigator()->GetTopCellManifoldList()[1]->GetCells()[1]->GetAsFace();
  ZavMathVector outward;
  follower.GetInitialBodyWithContextualFeature()->GetOutwardNormal(face, face->GetInnerParam(), outward);
  // The direction runs from foot to top. An outward normal along it means material below the top,
  // hence a protrusion; one against it means a dimple.
  const ZavTopPasteType type =
      outward.Dot(target.direction) > 0 ? ZavTopPasteType::Protrusion : ZavTopPasteType::Depression;
  const auto paste = ZavCreateTopPaste(infra.GetFactory(), &data, body->GetBody(), builder->GetResult(), type);
  ZavPersistentBody* result = infra.RunTopOperatorRethrowingError(paste.get(), {body}, GetPersistentContext());
  return result && infra.CreateManifolds(result, nullptr, GetPersistentContext(), ZavRiloInfra::Bodies{body}) == S_OK
             ? result
             : nullptr;
}

int ZavRiloRedoAdvancedStamp::RunPersistentOperator() {
  ZavPersistentBody* current = GetInputPersistentBodyWithCheck();
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers()) {
    const ZavJexAdvancedStampFollower* follower = each->GetAsAdvancedStampFollower();
    if (!follower) ZAV_THROW(InvalidInternalData);
    ZavPersistentBody* before = each->GetInitialPersistentBodyWithContextualFeature();
    if (!each->GetInitialPersistentBodyWithoutContextualFeature()) continue;  // never came off
    const ZavLiveBody& live = *before->GetBody()->GetLiveBody();
    if (follower->GetNewInputShapePBody())
      current = PasteNewStamp(current, *follower);
    else
      current = RestoreFaces(current, before, ZavRiloRemoveGroup::GetFacesOfGroups(live, {follower->GetGroup()}), true);
    if (!current) return 1;
  }
  SetPersistentResultBody(current);
  return 0;
}
