/*
 * Works out radii, convexity and surroundings of fillets and of the corners between them, and
 * finds places along them. Facts come from the recorded definition where it has them, and
 * otherwise from curvatures and points measured on the faces. A place is only a description: a
 * ratio, a distance or a meeting of cell manifolds, which becomes a vertex or a spot on an edge
 * when SolveHVertexOnEdges lays it on a Chain of ordered edges. Project rewrites such a
 * description for another body by following the persistent identities of its cells. The Zav lists
 * count from 1, std::vector from 0.
 */
#include "ZavRiloFilletUtilities.h"

#include <BRepTools.hxx>
#include <algorithm>
#include <array>
#include <cmath>

#include "FeaturesKernel.h"
#include "Same.h"
#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavHVertex.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavManifoldLocalRadius.h"
#include "ZavMathConstants.h"
#include "ZavMathLine.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloShapeUtilities.h"

// --- Ribbons ----------------------------------------------------------------------------------------------------

void ZavRiloFilletUtilities::GetBoneFillets(const ZavListPtrZavDeclarativeManifold& features,
                                            ZavListPtrZavBoneFillet& bones) {
  for (ZavDeclarativeManifold* feature : features)
    if (ZavBoneFillet* bone = feature ? feature->GetAsBoneFillet() : nullptr) bones.AppendIfAbsent(bone);
}

bool ZavRiloFilletUtilities::IsBackOfWall(const ZavBoneFillet* bone) {
  constexpr int Tritangent = 2;
  return bone && bone->GetKind() == Tritangent;
}

bool ZavRiloFilletUtilities::IsBackOfTaperedWall(const ZavBoneFillet* bone) {
  if (!IsBackOfWall(bone)) return false;
  ZavListPtrZavCellManifold sides, others;
  bone->GetSupports(sides, others);
  sides.Append(others);
  std::vector<ZavMathDirection> normals;
  for (const ZavCellManifold* side : sides) {
    ZavListPtrZavFace faces;
    side->GetFaces(faces);
    ZavMathAxis axis;
    // The first face speaks for its whole cell manifold. Sides that are not planar add no normal
    // and so have no say in the result.
    if (!faces.IsEmpty() && faces[1]->GetSurface()->IsPlane() && faces[1]->GetSurface()->GetAxisSystem(axis))
      normals.push_back(axis.GetThirdDirection());
  }
  // The tolerance is one degree: walls that lean half a degree towards each other still count as
  // parallel. With no normals at all the predicate never runs, so front() is not reached on an
  // empty vector.
  return std::any_of(normals.begin(), normals.end(),
                     [&](const auto& normal) { return !normal.IsParallel(normals.front(), ZavDegreeToRadian); });
}

void ZavRiloFilletUtilities::GetJointFillets(const ZavListPtrZavDeclarativeManifold& features,
                                             ZavListPtrZavJointFillet& joints) {
  for (ZavDeclarativeManifold* feature : features)
    if (ZavJointFillet* joint = feature ? feature->GetAsJointFillet() : nullptr) joints.AppendIfAbsent(joint);
}

int ZavRiloFilletUtilities::GetRadius(const ZavBoneFillet* bone, double& least, double& greatest, int& radiusType,
                                      int& sectionType, double& sectionValue) {
  if (!bone) return 1;
  const ZavBoneFillet::Definition& fillet = bone->GetDefinition();
  // The nominal radius starts both bounds and therefore always lies within them: a nominal 3 with
  // local radii 4 and 5 gives 3 to 5, not 4 to 5.
  least = greatest = fillet.radius;
  for (const ZavBoneFillet::LocalRadius& local : fillet.localRadii)
    least = std::min(least, local.radius), greatest = std::max(greatest, local.radius);
  radiusType = fillet.radiusType, sectionType = fillet.sectionType, sectionValue = fillet.sectionParameter;
  // The result is 0 for a constant radius and 1 for a varying one. A missing bone gives 1 as well,
  // but with the outputs left untouched.
  return bone->IsConstant() ? 0 : 1;
}

double ZavRiloFilletUtilities::GetTargetRadius(const ZavBoneFillet* bone, int numOperatorId,
                                               const ZavJexSpecInfra* specInfra) {
  if (!bone) return 0;
  const ZavManifoldParameter* edited =
      specInfra ? specInfra->FindParameter(bone, ZavManifoldParameter::FilletRadius, numOperatorId) : nullptr;
  // An edit that carries no ZavManifoldValue falls back to the present radius, just as if there
  // were no edit.
  const auto* value = edited ? edited->GetAs<ZavManifoldValue>() : nullptr;
  return value ? value->GetValue() : bone->GetRadius();
}

bool ZavRiloFilletUtilities::HasArcsOf(const ZavFace& of, double radius) {
  constexpr std::array places{0.1, 0.5, 0.9};
  constexpr double Roughly = 0.05;
  const TopoDS_Face face = ZavFaceOf(of);
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  // Takes three points across the face in one parameter direction, at 0.1, 0.5 and 0.9 of its
  // range, while the other parameter stays at `along`. Keeping off the borders avoids the places
  // where a patch may be degenerate.
  const auto isArc = [&](double along, bool inU) {
    gp_Pnt points[3];
    for (int i : {0, 1, 2}) {
      const double u = inU ? places[i] : along, v = inU ? along : places[i];
      points[i] = PointAt(face, {std::lerp(u1, u2, u), std::lerp(v1, v2, v)});
    }
    const gp_Vec one(points[0], points[1]), other(points[1], points[2]), whole(points[0], points[2]);
    // The circle through three points has the radius abc / 4K, with a, b, c the sides of their
    // triangle and K its area. The cross product is 2K, so `bend` is 4K. Comparing 4K * radius
    // with abc needs no division, and three points in a row, where K is 0, fail instead of
    // dividing by zero. The points (1,0), (0,1), (-1,0) give bend 4 and sides 1.41, 1.41 and 2,
    // whose product is 4: an arc of radius 1.
    const double bend = 2 * one.Crossed(other).Magnitude();
    return std::abs(bend * radius - one.Magnitude() * other.Magnitude() * whole.Magnitude()) <= Roughly * bend * radius;
  };
  // Either parameter may run across the ribbon, so both are tried, but one and the same direction
  // has to show the arc at each of the three places.
  return std::ranges::any_of(std::array{true, false}, [&](bool inU) {
    return std::ranges::all_of(places, [&](double along) { return isArc(along, inU); });
  });
}

bool ZavRiloFilletUtilities::IsRolled(const ZavFace& face, double radius, double off) {
  const TopoDS_Face shape = ZavFaceOf(face);
  double u1, u2, v1, v2;
  BRepTools::UVBounds(shape, u1, u2, v1, v2);
  for (double u : {0.1, 0.5, 0.9})
    for (double v : {0.1, 0.5, 0.9}) {
      const SurfacePoint place = EvaluateFace(shape, {u1 + u * (u2 - u1), v1 + v * (v2 - v1)});
      // Around the mouth of a hole that is narrower than its round, the other way bends more.
      const auto isSection = [&](double curvature) { return std::abs(std::abs(curvature) * radius - 1) <= off; };
      // One of the two principal curvatures has to match at each of the nine places; it need not
      // be the same one throughout. With radius 2 and off 0.1, a curvature between 0.45 and 0.55
      // in size passes, whatever its sign.
      if (!isSection(place.curvature[0]) && !isSection(place.curvature[1])) return false;
    }
  return true;
}

bool ZavRiloFilletUtilities::HasRadiiOf(const ZavListPtrZavFace& faces, const ZavBody& body,
                                        const ZavBoneFillet& other) {
  const auto isOne = [&](const TopoDS_Face& part) {
    return std::ranges::any_of(faces, [&](const ZavFace* face) { return ZavFaceOf(*face).IsSame(part); });
  };
  const std::vector<ZavBoneFillet::LocalRadius>& wanted = other.GetDefinition().localRadii;
  const auto isSame = [&](const auto& measured, const ZavBoneFillet::LocalRadius& radius) {
    // The tolerance is relative to the wanted radius, so a small round has to match more closely
    // in length than a large one.
    return std::abs(measured.second - radius.radius) < SameMeasuredSize * radius.radius;
  };
  const Fillets fillets = RecogniseFillets(ZavShapeOf(body));
  // A ribbon qualifies when its faces all lie among the given ones, which may include more than
  // that. Its radii are then compared in both orders, since it may have been recognised from its
  // other end: 2, 3, 5 matches a wanted 5, 3, 2. Lists of different size never match.
  return std::ranges::any_of(fillets.ribbons, [&](const Ribbon& ribbon) {
    return std::ranges::all_of(ribbon.bones,
                               [&](int bone) { return std::ranges::all_of(fillets.bones[bone].faces, isOne); }) &&
           (std::ranges::equal(ribbon.radii, wanted, isSame) ||
            std::equal(ribbon.radii.rbegin(), ribbon.radii.rend(), wanted.begin(), wanted.end(), isSame));
  });
}

// By the curvature of the section, which is the larger one where its radius is not known.
static short ConvexityOf(const ZavFace& face, const ZavBody* body, double radius) {
  short side = -1;
  if (body) body->GetShell(&face, &side);
  TopoDS_Face shape = ZavFaceOf(face);
  // The sign of a curvature depends on which way the normal points, so the face is turned round
  // when the body lies on its side 1. Without a body it is taken as it stands.
  if (side == 1) shape.Reverse();
  const SurfacePoint middle = EvaluateFace(shape, InnerParameter(shape));
  const double one = middle.curvature[0], other = middle.curvature[1];
  const auto misses = [&](double curvature) { return std::abs(std::abs(curvature) * radius - 1); };
  // With a known radius the curvature nearest to its reciprocal is the section. For radius 2 and
  // curvatures 0.5 and 1 the misses are 0 and 1, so 0.5 is chosen although 1 is the larger one.
  const bool isFirst = radius > 0 ? misses(one) < misses(other) : std::abs(one) > std::abs(other);
  const double section = isFirst ? one : other;
  constexpr double Flat = 1e-9;
  // A section that is practically straight has no side and gives 0. Otherwise a negative curvature
  // gives 1 and a positive one -1.
  return std::abs(section) < Flat ? 0 : section < 0 ? 1 : -1;
}

short ZavRiloFilletUtilities::GetFilletBoneConvexity(const ZavBoneFillet* bone, const ZavBody* body) {
  if (!bone) return 0;
  if (bone->GetDefinition().convexity != 0) return bone->GetDefinition().convexity;
  ZavListPtrZavFace faces;
  bone->GetFaces(faces);
  // Without a recorded convexity the first face is measured on behalf of the whole bone; a bone
  // without faces stays undecided at 0.
  return faces.IsEmpty() ? 0 : ConvexityOf(*faces[1], body, bone->GetRadius());
}

short ZavRiloFilletUtilities::GetFilletFaceConvexity(const ZavFace* face, const ZavBody* body) {
  double major = 0, minor = 0;
  // Only a torus tells the radius of its section here. For other surfaces 0 is passed, which makes
  // ConvexityOf go by the stronger curvature.
  return face ? ConvexityOf(*face, body, face->GetSurface()->GetTorus(major, minor) ? minor : 0) : 0;
}

bool ZavRiloFilletUtilities::TurnAroundOneAxis(const ZavSurface& one, const ZavSurface& other) {
  constexpr double Same = 1e-3;  // radians, and a length
  const int kind = one.GetCanonicalType();
  ZavMathAxis first, second;
  // Parallel axes are not enough: the origin of the second must also lie on the line of the first.
  // Radii and the position along the axis are not compared, so two tori at different heights on
  // one axis pass.
  return kind == other.GetCanonicalType() && (kind == ZavTypeId_Cylinder || kind == ZavTypeId_Torus) &&
         one.GetAxisSystem(first) && other.GetAxisSystem(second) &&
         first.GetThirdDirection().IsParallel(second.GetThirdDirection(), Same) &&
         ZavMathLine(first.GetOrigin(), first.GetThirdDirection()).DistanceTo(second.GetOrigin()) < Same;
}

double ZavRiloFilletUtilities::ComputeLength(const ZavBoneFillet* bone) {
  return ZavRiloBoneUtilities::ComputeLength(bone);
}

// --- Corners ----------------------------------------------------------------------------------------------------

void ZavRiloFilletUtilities::GetJoints(const ZavBoneFillet* bone, const ZavLiveBody* liveBody,
                                       ZavListPtrZavJointFillet& atFirstEnd, ZavListPtrZavJointFillet& atSecondEnd) {
  if (!bone || !liveBody) return;
  std::vector<ZavListPtrZavEdge> ends;
  ZavRiloBoneUtilities::GetBoneEnds(bone, ends);
  // The first list of border edges fills atFirstEnd and whatever follows goes to atSecondEnd. A
  // closed ribbon has no end lists and so yields no joints.
  for (size_t end = 0; end < ends.size(); ++end)
    for (const ZavEdge* edge : ends[end]) {
      ZavListPtrZavFace faces;
      liveBody->GetBody()->GetBnddFaces(edge, faces);
      for (const ZavFace* face : faces) {
        ZavDeclarativeManifold* feature = liveBody->GetDeclarativeManifold(face);
        if (ZavJointFillet* joint = feature ? feature->GetAsJointFillet() : nullptr)
          (end == 0 ? atFirstEnd : atSecondEnd).AppendIfAbsent(joint);
      }
    }
}

void ZavRiloFilletUtilities::GetBones(const ZavJointFillet* joint, const ZavLiveBody*, ZavListPtrZavBoneFillet& bones) {
  if (!joint) return;
  ZavListPtrZavCellManifold manifolds;
  std::vector<int> types;
  joint->GetAdjacentBones(manifolds, types);
  for (const ZavCellManifold* manifold : manifolds) {
    ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
    if (ZavBoneFillet* bone = feature ? feature->GetAsBoneFillet() : nullptr) bones.AppendIfAbsent(bone);
  }
}

void ZavRiloFilletUtilities::GetCommonJoints(const ZavListPtrZavBoneFillet& bones, const ZavLiveBody* liveBody,
                                             ZavListPtrZavJointFillet& joints) {
  ZavListPtrZavJointFillet common;
  for (int i = 1; i <= bones.Size(); ++i) {
    ZavListPtrZavJointFillet own;
    // The same list takes both ends, since it does not matter here at which end of a bone the
    // joint lies.
    GetJoints(bones[i], liveBody, own, own);
    // The first bone has to fill the list; intersecting its joints with the still empty `common`
    // would leave nothing for the rest. Without bones the result adds nothing.
    common = i == 1 ? own : common.Intersection(own);
  }
  joints.AppendIfAbsent(common);
}

void ZavRiloFilletUtilities::GetGroupsOfBones(const ZavJointFillet* joint, const ZavLiveBody* liveBody,
                                              std::vector<ZavListPtrZavBoneFillet>& groups) {
  ZavListPtrZavBoneFillet bones;
  GetBones(joint, liveBody, bones);
  for (ZavBoneFillet* bone : bones) {
    // A bone is compared with the first one of a group and not with its latest, so small
    // differences in radius cannot add up within a group. Groups handed in by the caller must
    // therefore not be empty.
    const auto fits = [&](const ZavListPtrZavBoneFillet& group) {
      return std::abs(group[1]->GetRadius() - bone->GetRadius()) < LengthTolerance &&
             group[1]->GetDefinition().convexity == bone->GetDefinition().convexity;
    };
    const auto found = std::find_if(groups.begin(), groups.end(), fits);
    (found == groups.end() ? groups.emplace_back() : *found).Append(bone);
  }
}

// --- Surroundings -----------------------------------------------------------------------------------------------

void ZavRiloFilletUtilities::GetFilletBoneAdjacentCellManifolds(const ZavBoneFillet* bone, const ZavLiveBody* liveBody,
                                                                ZavListPtrZavCellManifold& adjacent) {
  if (bone && liveBody) liveBody->GetCellManifoldsNeighbourhood(bone->GetCellManifolds(), adjacent);
}

void ZavRiloFilletUtilities::GetAllHGeometryContexts(const ZavDeclarativeManifold* ribbon,
                                                     ZavListPtrZavCellManifold& context) {
  if (ribbon) ribbon->GetContextCellManifolds(context);
}

HRESULT ZavRiloFilletUtilities::GetFilletBoneRelimitingCellManifolds(const ZavLiveBody* liveBody,
                                                                     const ZavBoneFillet* bone,
                                                                     ZavListPtrZavCellManifold& relimiting) {
  if (!liveBody || !bone) return E_FAIL;
  ZavRiloBoneUtilities::GetRelimitingCellManifolds(liveBody, bone, relimiting);
  return S_OK;
}

HRESULT ZavRiloFilletUtilities::GetFilletJointRelimitingCellManifolds(const ZavLiveBody* liveBody,
                                                                      const ZavJointFillet* joint,
                                                                      ZavListPtrZavCellManifold& relimiting) {
  if (!liveBody || !joint) return E_FAIL;
  ZavListPtrZavCellManifold bones, around;
  std::vector<int> types;
  joint->GetAdjacentBones(bones, types);
  liveBody->GetCellManifoldsNeighbourhood(joint->GetCellManifolds(), around);
  // What surrounds the corner, less the bones that run into it, is what cuts it off.
  relimiting.AppendIfAbsent(around.Difference(bones));
  return S_OK;
}

HRESULT ZavRiloFilletUtilities::GetJointParentSupports(const ZavJointFillet* joint, const ZavLiveBody* liveBody,
                                                       ZavListPtrZavCellManifold& supports) {
  if (!joint || !liveBody) return E_FAIL;
  ZavListPtrZavBoneFillet bones;
  GetBones(joint, liveBody, bones);
  // A support that several bones share is listed once, so a corner of three bones between three
  // walls gives three supports and not six.
  for (const ZavBoneFillet* bone : bones) {
    ZavListPtrZavCellManifold first, second;
    bone->GetSupports(first, second);
    supports.AppendIfAbsent(first);
    supports.AppendIfAbsent(second);
  }
  return S_OK;
}

HRESULT ZavRiloFilletUtilities::GetElementsToRemoveInRibbonDM(const ZavLiveBody* liveBody,
                                                              const ZavDeclarativeManifold* ribbon,
                                                              ZavListPtrZavFace& facesToRemove,
                                                              ZavListPtrZavFace& shellFaces) {
  if (!liveBody || !ribbon) return E_FAIL;
  ZavListPtrZavFace own;
  ribbon->GetFaces(own);
  facesToRemove.AppendIfAbsent(own);
  ZavListPtrZavCellManifold first, second;
  ZavRiloBoneUtilities::GetSupports(ribbon, first, second);
  // The ribbon also counts as part of the shell when exactly one of its sides still has supports
  // and its own faces end at a free border. With supports on both sides, or on neither, the second
  // list gets nothing.
  if (first.IsEmpty() != second.IsEmpty() && ZavRiloShapeUtilities::IsFreeBorderFaces(own, liveBody->GetBody()))
    shellFaces.AppendIfAbsent(own);
  return S_OK;
}

// --- Places along a ribbon --------------------------------------------------------------------------------------

SharedPtr<ZavHEdge> ZavRiloFilletUtilities::CreateHEdge(const ZavLiveBody* liveBody,
                                                        const ZavListPtrZavCellManifold& firstSide,
                                                        const ZavListPtrZavCellManifold& secondSide,
                                                        const ZavListPtrZavCellManifold& relimiting) {
  // Both sides are required to name an edge that need not exist any more; `relimiting` may be
  // empty.
  if (!liveBody || firstSide.IsEmpty() || secondSide.IsEmpty()) return {};
  return SharedPtr<ZavHEdge>::Take(new ZavHEdge(firstSide, secondSide, relimiting));
}

SharedPtr<ZavRatioHVertex> ZavRiloFilletUtilities::CreateRatioHVertex(const ZavLiveBody* liveBody, ZavHEdge* along,
                                                                      double ratio, int direction,
                                                                      ZavHVertex* reference) {
  // Written as a negated range so that NaN is refused too: comparisons with NaN are false, and
  // `ratio < 0 || ratio > 1` would let it through.
  if (!liveBody || !along || !(ratio >= 0 && ratio <= 1)) return {};
  return SharedPtr<ZavRatioHVertex>::Take(new ZavRatioHVertex(along, ratio, direction, reference));
}

SharedPtr<ZavDistanceHVertex> ZavRiloFilletUtilities::CreateDistanceHVertex(const ZavLiveBody* liveBody,
                                                                            ZavHEdge* along, double distance,
                                                                            int direction, ZavHVertex* reference) {
  // A distance has no upper bound here, as the edges on which it is measured are known only when
  // the place is solved; just infinities and NaN are refused.
  if (!liveBody || !along || !std::isfinite(distance)) return {};
  return SharedPtr<ZavDistanceHVertex>::Take(new ZavDistanceHVertex(along, distance, direction, reference));
}

SharedPtr<ZavHVertex> ZavRiloFilletUtilities::CreateIntersectionHVertex(
    const ZavLiveBody* liveBody, const std::vector<ZavListPtrZavCellManifold>& meeting) {
  // Over an empty vector none_of is true, hence the separate test for that below. One empty list
  // among the others spoils the whole meeting.
  const bool complete = std::none_of(meeting.begin(), meeting.end(), [](const auto& each) { return each.IsEmpty(); });
  if (!liveBody || meeting.empty() || !complete) return {};
  return SharedPtr<ZavHVertex>::Take(new ZavIntersectionHVertex(meeting));
}

namespace {

// Edges in a row, measured from one end to the other.
struct Chain {
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;  // one more than edges
  // lengths[i - 1] belongs to vertices[i]. Edges of 3 and 5 give 0, 3 and 8.
  std::vector<double> lengths;   // up to each vertex

  explicit Chain(const ZavListPtrZavEdge& given) {
    ZavVertex *at = nullptr, *last = nullptr;
    // Edges that cannot be put in a row leave the chain empty, without vertices and lengths.
    // Length, CellAt and PointAt rely on these, so whoever builds a chain has to check `edges`
    // first.
    if (!ZavRiloShapeUtilities::OrderPseudoWireEdges(given, edges, &at, &last)) edges.RemoveAll();
    if (edges.IsEmpty()) return;
    if (!at) at = edges[1]->GetStartVertex();  // a loop
    vertices.Append(at);
    lengths.push_back(0);
    for (const ZavEdge* edge : edges) {
      // Steps to the end of the edge that has not been reached yet, as an edge may point against
      // the direction of the chain.
      at = edge->GetStartVertex() == at ? edge->GetEndVertex() : edge->GetStartVertex();
      vertices.Append(at);
      lengths.push_back(lengths.back() + edge->GetLength());
    }
  }

  double Length() const { return lengths.back(); }
  // A single closed edge does not count: it has one vertex and can begin nowhere else, so only its
  // direction is open.
  bool IsLoop() const { return edges.Size() > 1 && vertices[1] == vertices[vertices.Size()]; }
  // Gives the vertex at this length or else the edge that covers it. For a vertex `ratio` is the
  // share of the whole chain, for an edge the share of that edge, counted from its own start. The
  // length must not be below 0 by more than LengthTolerance, since the search looks back one entry
  // from the vertex it stops at.
  ZavCell* CellAt(double length, double& ratio) const {
    ratio = std::clamp(length / Length(), 0.0, 1.0);
    for (int i = 1; i <= vertices.Size(); ++i) {
      if (std::abs(lengths[i - 1] - length) < LengthTolerance) return vertices[i];
      if (lengths[i - 1] < length) continue;
      // With edges of 3 and 5, a length of 4 stops at the third vertex and gives (4 - 3) / (8 - 3)
      // = 0.2 on the second edge, or 0.8 if that edge points backwards.
      const double share = (length - lengths[i - 2]) / (lengths[i - 1] - lengths[i - 2]);
      ratio = edges[i - 1]->GetStartVertex() == vertices[i - 1] ? share : 1 - share;
      return edges[i - 1];
    }
    return vertices[vertices.Size()];
  }
  ZavMathPoint PointAt(double length) const {
    // Finds the edge whose far end is the first to reach the length; beyond the end of the chain
    // it stays on the last edge, where the clamp below holds the point.
    int i = 1;
    while (i < edges.Size() && lengths[i] < length) ++i;
    const ZavEdge* edge = edges[i];
    // The lower bound on the divisor keeps an edge of no length from dividing by zero.
    const double share = (length - lengths[i - 1]) / std::max(edge->GetLength(), LengthTolerance);
    const ZavCrvLimits limits = edge->GetLimits();
    const double from = edge->GetParamOfVertex(vertices[i]);
    // The chain enters the edge at `from` and leaves it at whichever limit lies farther off.
    // Limits 0 and 10, entered at 10, run from 10 to 0, so a share of 0.2 lands at 8. The
    // parameter is interpolated evenly, which matches the length exactly only where the curve is
    // evenly parametrised.
    const double to =
        std::abs(from - limits.GetLow()) < std::abs(from - limits.GetHigh()) ? limits.GetHigh() : limits.GetLow();
    return edge->GetPointAt(from + (to - from) * std::clamp(share, 0.0, 1.0));
  }
};

// Where a chain comes nearest to a point.
double LengthNear(const Chain& chain, const ZavMathPoint& point) {
  // The coarse pass is there to land near the right minimum. The halving steps after it only walk
  // downhill, and on their own could settle in a farther dip of the chain.
  constexpr int Samples = 64;
  double at = 0, step = chain.Length() / Samples;
  const auto isNearer = [&](double a, double b) {
    return point.DistanceTo(chain.PointAt(a)) < point.DistanceTo(chain.PointAt(b));
  };
  for (int i = 1; i < Samples; ++i)
    if (isNearer(i * step, at)) at = i * step;
  // The steps start at the full spacing of the samples, so the end of the chain, which is not
  // sampled, can still be reached. They stop once they are no longer than half the tolerance.
  for (; step > LengthTolerance / 2; step /= 2)
    for (const double next : {at - step, at + step})
      if (next >= 0 && next <= chain.Length() && isNearer(next, at)) at = next;
  return at;
}

bool Touches(const ZavBody& body, const ZavVertex* vertex, const ZavListPtrZavCellManifold& manifolds) {
  const ZavLiveBody* live = body.GetLiveBody();
  // A vertex touches a manifold when the vertex itself, an edge at it or a face along such an edge
  // belongs to it.
  ZavListPtrZavCell around{const_cast<ZavVertex*>(vertex)};
  ZavListPtrZavEdge edges;
  body.GetEdgesAround(vertex, edges);
  around.Append(edges);
  for (const ZavEdge* edge : edges) {
    ZavListPtrZavFace faces;
    body.GetBnddFaces(edge, faces);
    around.Append(faces);
  }
  return live && std::any_of(around.begin(), around.end(), [&](const ZavCell* cell) {
           const ZavCellManifold* manifold = live->GetCellManifold(cell);
           return manifold && manifolds.Contains(manifold);
         });
}

// Length along the chain, or below 0 when the place is not on it.
double Solve(const ZavHVertex& place, const ZavBody& body, const Chain& chain) {
  if (const auto* meeting = dynamic_cast<const ZavIntersectionHVertex*>(&place)) {
    // A meeting is looked for at the vertices alone, never inside an edge, and the first vertex
    // that touches something from each of the lists wins.
    for (int i = 1; i <= chain.vertices.Size(); ++i)
      if (std::all_of(meeting->GetMeeting().begin(), meeting->GetMeeting().end(),
                      [&](const auto& manifolds) { return Touches(body, chain.vertices[i], manifolds); }))
        return chain.lengths[i - 1];
    return -1;
  }
  // Casting to a reference throws for a kind of place that is neither a meeting nor a measured
  // one.
  const auto& measured = dynamic_cast<const ZavMeasuredHVertex&>(place);
  // A ratio becomes a length here, so the rest treats both kinds alike: 0.25 on a chain of 8 is 2.
  const double length = measured.GetValue() * (place.GetKind() == ZavHVertex::Ratio ? chain.Length() : 1);
  // Measured from another place, the length is added or taken away according to the direction. A
  // failed reference passes its negative value on, and a sum that leaves the chain is turned down
  // by SolveHVertexOnEdges.
  if (const ZavHVertex* reference = measured.GetReference()) {
    const double from = Solve(*reference, body, chain);
    return from < 0 ? from : from + measured.GetDirection() * length;
  }
  // Without a reference the direction tells from which end to count: 3 on a chain of 10 is 3 when
  // it is positive and otherwise 7.
  const double ahead = measured.GetDirection() > 0 ? length : chain.Length() - length;
  ZavMathPoint known;
  // With no remembered position, or with a length that is off the chain, there is nothing to
  // compare, and the plain result goes back for the caller to judge.
  if (!place.GetPosition(known) || ahead < 0 || ahead > chain.Length()) return ahead;
  if (chain.IsLoop()) return LengthNear(chain, known);  // it may begin anywhere
  // A chain may be named from either end; where the place was tells.
  const double back = chain.Length() - ahead;
  // The other end is taken only when it fits better by more than the tolerance, so a place near
  // the middle, where both readings nearly agree, keeps the direction it was given.
  return known.DistanceTo(chain.PointAt(back)) < known.DistanceTo(chain.PointAt(ahead)) - LengthTolerance ? back
                                                                                                          : ahead;
}

}  // namespace

HRESULT ZavRiloFilletUtilities::SolveHVertexOnEdges(const ZavHVertex* place, const ZavBody* body,
                                                    const ZavListPtrZavEdge& edges, ZavCell*& cell, double& ratio) {
  if (!place || !body) return E_FAIL;
  const Chain chain(edges);
  if (chain.edges.IsEmpty()) return E_FAIL;
  const double length = Solve(*place, *body, chain);
  // The margin lets a place at the very end survive rounding, while the -1 of an unsolved place
  // falls outside. On failure `cell` and `ratio` are not written.
  if (length < -LengthTolerance || length > chain.Length() + LengthTolerance) return E_FAIL;
  cell = chain.CellAt(length, ratio);
  return S_OK;
}

HRESULT ZavRiloFilletUtilities::CheckBoundingStatus(const ZavLiveBody* liveBody, const ZavHVertex* place,
                                                    const ZavBoneFillet* bone, int& situation) {
  if (!liveBody || !place || !bone) return E_FAIL;
  ZavListPtrZavEdge tracks[2];
  ZavRiloBoneUtilities::GetBoneTracks(bone, tracks[0], tracks[1]);
  // The second track is asked only if the place cannot be solved on the first, as when a track is
  // empty or a meeting touches just one of them.
  for (const ZavListPtrZavEdge& track : tracks) {
    ZavCell* cell = nullptr;
    double ratio = 0;
    if (SolveHVertexOnEdges(place, liveBody->GetBody(), track, cell, ratio) != S_OK) continue;
    // Situation 1 means the place is an end of the track. The dimension has to be tested as well,
    // because the ratio of an edge is its own share and says nothing about the whole track; a
    // vertex between two edges has a ratio inside 0 to 1 and gives 0.
    situation = cell->GetDimension() == 0 && (ratio == 0 || ratio == 1) ? 1 : 0;
    return S_OK;
  }
  return E_FAIL;
}

ZavMathPoint ZavRiloFilletUtilities::GetPointAlong(const ZavListPtrZavEdge& edges, const ZavMathPoint& from,
                                                   double share) {
  const Chain chain(edges);
  if (chain.edges.IsEmpty()) return from;
  // `from` only picks the end to count from: on a chain of 10 a share of 0.25 lies at 2.5 when
  // `from` is nearer to the start and at 7.5 otherwise.
  const bool forwards = from.DistanceTo(chain.PointAt(0)) <= from.DistanceTo(chain.PointAt(chain.Length()));
  return chain.PointAt(chain.Length() * (forwards ? share : 1 - share));
}

std::vector<SharedPtr<ZavManifoldLocalRadius>> ZavRiloFilletUtilities::GetLocalRadii(const ZavBoneFillet* bone) {
  std::vector<SharedPtr<ZavManifoldLocalRadius>> radii;
  if (!bone || bone->IsConstant()) return radii;
  const ZavBoneFillet::Definition& fillet = bone->GetDefinition();
  const auto along = SharedPtr<ZavHEdge>::Take(new ZavHEdge(fillet.firstSupports, fillet.secondSupports, {}));
  for (const ZavBoneFillet::LocalRadius& local : fillet.localRadii) {
    const auto place = SharedPtr<ZavHVertex>::Take(new ZavRatioHVertex(along.get(), local.position, 1, nullptr));
    // The position lets Solve tell from which end the ratio counts when the track is later put in
    // order the other way round.
    place->SetPosition(local.at);
    // The radii are numbered from 1, in the order of the definition.
    radii.push_back(SharedPtr<ZavManifoldLocalRadius>::Take(
        new ZavManifoldLocalRadius(static_cast<unsigned>(radii.size()) + 1, place.get(), local.radius)));
  }
  return radii;
}

// Replaces the manifolds by those that their cells have become in the other body. The cells are
// collected before the list is cleared; one manifold may turn into several and several into one.
// False when nothing is left of them or the other body has no live body.
static bool FollowManifolds(ZavPersistentCellInfra& infra, ZavPersistentBody* from, ZavPersistentBody* to,
                            ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavCell cells, images;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetCells(cells);
  ZavListPtrZavPersistentCell identities;
  infra.GetListOfPersistentCellsInContainer(cells, from, identities);
  infra.GetListOfPersistentCellsRepresentation(identities, to, images);
  manifolds.RemoveAll();
  if (ZavLiveBody* live = to->GetBody() ? to->GetBody()->GetLiveBody() : nullptr)
    for (ZavCell* image : images) manifolds.AppendIfAbsent(live->RequireCellManifold(image));
  return !manifolds.IsEmpty();
}

SharedPtr<ZavHVertex> ZavRiloFilletUtilities::Project(ZavPersistentCellInfra* infra, ZavPersistentBody* from,
                                                      ZavPersistentBody* to, const ZavHVertex* place) {
  if (!infra || !from || !to || !place) return {};
  SharedPtr<ZavHVertex> image;
  if (const auto* meeting = dynamic_cast<const ZavIntersectionHVertex*>(place)) {
    // A copy is rewritten, so the given place stays as it was. A single list without an image
    // makes the whole meeting impossible to find and ends the projection.
    std::vector<ZavListPtrZavCellManifold> images = meeting->GetMeeting();
    for (ZavListPtrZavCellManifold& manifolds : images)
      if (!FollowManifolds(*infra, from, to, manifolds)) return {};
    image = SharedPtr<ZavHVertex>::Take(new ZavIntersectionHVertex(std::move(images)));
  } else {
    const auto& measured = dynamic_cast<const ZavMeasuredHVertex&>(*place);
    SharedPtr<ZavHEdge> along;
    if (const ZavHEdge* old = measured.GetHEdge()) {
      ZavListPtrZavCellManifold first = old->GetFirstSide(), second = old->GetSecondSide(),
                                relimiting = old->GetRelimiting();
      if (!FollowManifolds(*infra, from, to, first) || !FollowManifolds(*infra, from, to, second)) return {};
      // The result is left aside on purpose of the rule that both sides must survive but the
      // relimiting manifolds need not; the new edge then simply has none.
      FollowManifolds(*infra, from, to, relimiting);
      along = SharedPtr<ZavHEdge>::Take(new ZavHEdge(first, second, relimiting));
    }
    const SharedPtr<ZavHVertex> reference = Project(infra, from, to, measured.GetReference());
    // Project also returns null for a null reference, so this tells a place that never had one
    // from a place whose reference was lost.
    if (measured.GetReference() && !reference) return {};
    if (place->GetKind() == ZavHVertex::Ratio)
      image = SharedPtr<ZavHVertex>::Take(
          new ZavRatioHVertex(along.get(), measured.GetValue(), measured.GetDirection(), reference.get()));
    else
      image = SharedPtr<ZavHVertex>::Take(
          new ZavDistanceHVertex(along.get(), measured.GetValue(), measured.GetDirection(), reference.get()));
  }
  // The position is carried over unchanged, in the coordinates of the old place, and serves Solve
  // as a hint in the new body.
  ZavMathPoint position;
  if (place->GetPosition(position)) image->SetPosition(position);
  return image;
}
