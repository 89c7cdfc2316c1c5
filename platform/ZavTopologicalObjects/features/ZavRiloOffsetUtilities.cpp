/*
 * Relates the skins of an offset body to the faces they were offset from, and carries edits from
 * one to the other. The lookups share one route: a manifold is taken to its references and from
 * there to their images on a numbered skin. Edges, declarations and finally parameters are matched
 * on top of that. Other functions recover an offset value from geometry or from marks on a skin,
 * and gather one follower per skin that a set of faces touches.
 */
#include "ZavRiloOffsetUtilities.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "ZavDRepNavigator.h"
#include "ZavManifoldParameter.h"
#include "ZavOffsetManifoldAttribute.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloShapeUtilities.h"

// Appends to the followers already there. A body without a live body is no error: it adds none and
// returns S_OK.
HRESULT ZavRiloOffsetUtilities::ComputeOffsetFollowersForRemoveFeature(
    ZavPersistentBody* body, const ZavListPtrZavPersistentFace& faces,
    std::vector<std::unique_ptr<ZavRiloOffsetFollower>>& followers) {
  if (!body || !body->GetBody()) return E_FAIL;
  ZavLiveBody* live = body->GetBody()->GetLiveBody();
  if (!live) return S_OK;
  ZavListPtrZavFace touched;
  body->GetInfra()->GetListOfPersistentFacesRepresentation(faces, body, touched);
  for (auto& each : ZavDRepNavigator(live).GetCellManifoldOffsetNavigators()) {
    // Shared, because every follower made for this navigator below keeps it.
    const std::shared_ptr<ZavCellManifoldOffsetNavigator> offset = std::move(each);
    std::set<short> skins;
    // The set gives one follower per skin however many faces lie on it; a face whose skin stays
    // negative is not counted.
    for (const ZavFace* face : touched)
      if (short skin = -1; offset->BelongsToOffsetGroup(face, &skin) && skin >= 0) skins.insert(skin);
    for (const short skin : skins) {
      followers.push_back(std::make_unique<ZavRiloOffsetFollower>(offset->GetNetworkGroup(), offset->GetSkin(skin),
                                                                  skin, body, body->GetInfra()));
      followers.back()->SetOffsetNavigator(offset);
    }
  }
  return S_OK;
}

// Measures how far a face has moved from its origin in the input body and returns the listed value
// of that size with its own sign. With values -2 and 5, a distance of 2.004 gives -2. The first
// match wins, and 0 means that none was found.
double ZavRiloOffsetUtilities::GetOffsetValueForShellOperator(const ZavCellManifoldGroup* group,
                                                              const std::vector<double>& values,
                                                              ZavPersistentBody* input, ZavPersistentBody* output,
                                                              const ZavPersistentCellInfra& infra) {
  ZavListPtrZavFace faces;
  if (group) group->GetFaces(faces);
  constexpr double Close = 0.01;
  for (ZavFace* face : faces) {
    ZavListPtrZavCell origins;
    infra.GetCellImages(face, output, input, origins);
    // These lists count from 1.
    const ZavFace* origin = origins.IsEmpty() ? nullptr : origins[1]->GetAsFace();
    ZavSurParam at;
    const ZavMathPoint point = face->GetInnerPoint();
    if (!origin || !origin->GetSurface()->GetParamOfPoint(point, at)) continue;
    const double distance = origin->GetSurface()->EvalPoint(at).DistanceTo(point);
    for (const double value : values)
      if (std::abs(std::abs(value) - distance) < Close) return value;
  }
  return 0;
}

// The first child that carries the mark decides. 0 stands for a null offset as well as for no
// mark.
double ZavRiloOffsetUtilities::GetSkinOffsetValue(const ZavCellManifoldGroup* skin) {
  if (skin)
    for (const ZavCellManifoldGroup* part : skin->GetChildren())
      if (const auto* mark = part->GetManifoldAttribute<ZavOffsetReferenceManifoldAttribute>())
        return mark->IsNullOffset() ? 0 : mark->GetOffsetValue();
  return 0;
}

static void GetImages(const ZavCellManifoldOffsetNavigator& offset, const ZavCellManifold* manifold, short skin,
                      ZavListPtrZavCellManifold& images) {
  ZavListPtrZavCellManifold references;
  offset.GetReferenceCellManifold(manifold, references);
  for (const ZavCellManifold* reference : references) offset.GetReferenceCellManifoldImages(reference, skin, images);
}

// The edge is found as what the images of its two faces have in common, so one that does not bound
// exactly two faces adds nothing.
void ZavRiloOffsetUtilities::GetImageEdgesFromEdge(const ZavCellManifoldOffsetNavigator& offset, const ZavEdge* edge,
                                                   short skin, ZavListPtrZavEdge& images) {
  const ZavLiveBody& live = *offset.GetLiveBody();
  ZavListPtrZavFace around;
  if (edge) live.GetBody()->GetBnddFaces(edge, around);
  if (around.Size() != 2) return;
  ZavListPtrZavFace sides[2];
  for (int side : {0, 1}) {
    ZavListPtrZavCellManifold manifolds;
    GetImages(offset, live.GetCellManifold(around[side + 1]), skin, manifolds);
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(sides[side]);
  }
  ZavRiloShapeUtilities::GetCommonEdges(sides[0], sides[1], images);
}

bool ZavRiloOffsetUtilities::AreSimilar(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                        const ZavDeclarativeManifold* a, const ZavDeclarativeManifold* b) {
  if (!a || !b || a->GetType() != b->GetType()) return false;
  ZavListPtrZavCellManifold images;
  for (const ZavCellManifold* own : a->GetCellManifolds()) GetImages(offset, own, skin, images);
  // One shared manifold is enough, since a declaration may have only some of its images on this
  // skin.
  return !images.Intersection(b->GetCellManifolds()).IsEmpty();
}

bool ZavRiloOffsetUtilities::UpdateManifoldParameter(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                                     const ZavManifoldParameter* source, ZavManifoldParameter* target) {
  if (!source || !target || source->GetKey() != target->GetKey() || !source->GetHasChanged()) return false;
  // This also ensures that the source declaration exists and has a first manifold, which the
  // radius conversion below relies on.
  if (!AreSimilar(offset, skin, source->GetDeclaration(), target->GetDeclaration())) return false;
  if (source->GetKey() != ZavManifoldParameter::FilletRadius) return target->ReplicateValue(*source);
  const auto* radius = source->GetAs<ZavManifoldValue>();
  ZavManifoldValue* other = target->GetAsValue();
  if (!radius || !other) return false;
  const double adapted =
      offset.GetFilletParameterImage(radius->GetValue(), source->GetDeclaration()->GetCellManifolds()[1], skin);
  // A radius that shrinks to nothing is refused, and an equal one is not written, so true means
  // that the target really changed.
  return adapted > 0 && adapted != other->GetValue() &&
         other->SetValue(adapted, ZavManifoldParameter::ByReplication) == S_OK;
}

// The bevel stays at its distance from the one below it, as the sides do.
double ZavRiloOffsetUtilities::ReplicateChamferLeftValue(double left, double right, double outwards) {
  // Holds for sides at a right angle and keeps the slope of the bevel. Left 3, right 4 and 1
  // outwards give 3 + (7 - 5) / 4 = 3.5. A negative distance shortens it; right must not be 0.
  return left + outwards * (left + right - std::hypot(left, right)) / right;
}
