/*
 * Prepares a body for the removal of faces and tidies it afterwards. CleanInputBody takes small
 * closed voids out and notes them in the context, from where RestoreBubbles puts them back into
 * the result. The remaining steps examine gaps, edges in pieces, coplanar neighbours and cones
 * stored as free-form surfaces, and pass what they find to the work body, which makes the change.
 * Steps that give back a body can return null, so a caller has to keep the one it had.
 */
#include "ZavfynDftrHealingUtil.h"

#include <algorithm>
#include <vector>

#include "TopologicalBasic.h"
#include "ZavEdgeCurveQuality.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavPersistentUtilities.h"
#include "ZavTolerance.h"
#include "ZavfynDftrSecondaryDomain.h"
#include "ZavfynXTrimUtil.h"

using Util = ZavfynDftrHealingUtil;
using WorkBody = ZavfynDftrWorkBody;
using Domain = ZavfynDftrSecondaryDomain;

// Takes in all edges of the faces, also those between two of them. Such an edge is met twice,
// hence the removal of duplicates.
static ZavListPtrZavEdge GetBorder(const ZavListPtrZavFace& faces) {
  ZavListPtrZavEdge edges;
  for (const ZavFace* face : faces) {
    ZavListPtrZavCell border;
    face->GetCells(1, border);
    for (ZavCell* edge : border) edges.Append(edge->GetAsEdge());
  }
  edges.RemoveDuplicates();
  return edges;
}

static ZavListPtrZavVertex GetEnds(const ZavListPtrZavEdge& edges) {
  ZavListPtrZavVertex vertices;
  for (const ZavEdge* edge : edges) vertices.Append({edge->GetStartVertex(), edge->GetEndVertex()});
  // An edge may lack end vertices, and neighbouring edges share theirs.
  vertices.RemoveNulls();
  vertices.RemoveDuplicates();
  return vertices;
}

// --- Voids ------------------------------------------------------------------------------------------------------

static ZavPersistentBody* CreateSolid(ZavfynDefeatureContext& context, const ZavListPtrZavDomain& shells,
                                      const ZavListPtrZavPersistentBody& origins) {
  ZavBody* body = context.GetFactory()->CreateBody();
  // All shells go into a single volume, so this suits only a body with one solid. Both callers see
  // to that: bubbles are set aside only from such a body.
  body->CreateDomain(3)->AddCell(context.GetFactory()->CreateVolume(shells));
  body->Completed();
  return context.GetPersistentCellInfra()->CreatePersistentBodyFromJournal(body, origins, nullptr);
}

// Null means that no new body was made. Untouched voids are noted in the context even then, though
// not as bubbles if they stay in place.
ZavPersistentBody* Util::CleanInputBody(ZavfynDefeatureContext& context, ZavPersistentBody* input,
                                        const ZavListPtrZavFace& picked, bool putsAside) {
  constexpr double GreatestBubble = 0.5;  // as a share of the faces outside
  const ZavBody& body = *input->GetBody();
  if (!body.IsVolumic() || body.GetNbCells(3) != body.GetNbDomains()) return nullptr;
  const bool isAlone = putsAside && body.GetNbDomains() == 1;  // several solids keep their voids in place
  ZavListPtrZavDomain shells, kept;
  for (int domain = 1; domain <= body.GetNbDomains(); ++domain) {
    std::vector<int> sides;
    shells.RemoveAll();
    body.GetDomain(domain)->GetShells(shells, &sides);
    for (int i = 1; i <= shells.Size(); ++i) {
      // A negative side marks the shell of a void. Mind the indices: shells counts from 1, sides
      // from 0. A void with a picked face has to stay, or that face could not be removed.
      const bool isUntouched = sides[i - 1] < 0 && std::none_of(picked.begin(), picked.end(), [&](const ZavFace* face) {
                                 return shells[i]->Contains(face);
                               });
      // Measured against the first shell: if that has 100 faces, a void with 49 is a bubble and
      // one with 50 is not.
      const bool isBubble =
          isAlone && isUntouched && shells[i]->GetNbCells() < GreatestBubble * shells[1]->GetNbCells();
      if (isUntouched) new Domain(context, shells[i], isBubble);  // the chain owns it
      if (!isBubble) kept.Append(shells[i]);
    }
  }
  // Comparing the sizes works because isAlone implies one domain, so shells still holds all its
  // shells.
  return !isAlone || kept.Size() == shells.Size() ? nullptr : CreateSolid(context, kept, {input});
}

// On failure result stays as it was. Without bubbles there is nothing to do, which counts as
// success.
bool Util::RestoreBubbles(WorkBody*& result, const WorkBody& before) {
  ZavfynDefeatureContext& context = result->GetDefeatureContext();
  std::vector<Domain*> bubbles = context.GetAll<Domain>();
  std::erase_if(bubbles, [](const Domain* domain) { return !domain->IsBubble(); });
  if (bubbles.empty()) return true;
  ZavListPtrZavFace old, now;
  before.GetBody()->GetAllFaces(old), result->GetBody()->GetAllFaces(now);
  // Only faces that are new in the result can run into a bubble; the old ones were there along
  // with it.
  const ZavPersistentBody* changed = ZavfynXTrimUtil::CreatePersistentBodyFromCellPack(
      result->GetPersistentBody(), ZavListPtrZavCell(now.Difference(old)));

  ZavListPtrZavDomain shells;
  result->GetBody()->GetDomain(1)->GetShells(shells);
  for (const Domain* bubble : bubbles) {
    context.CheckInterruption(22302001);
    ZavListPtrZavCell faces, corners;
    bubble->GetShell()->GetCells(faces, 2), bubble->GetShell()->GetCells(corners, 0);
    const ZavPersistentBody* skin = context.GetPersistentCellInfra()->CreatePersistentBodyWithNoInfo(
        ZavPersistentUtilities(context.GetFactory()).CreateBodyFromCellPack(faces));
    if (changed && ZavfynXTrimUtil::AreBodiesIntersecting(changed, skin)) return false;
    // A bubble that crosses no changed face lies wholly on one side of the skin, so one corner
    // tells where. If it is no longer within the solid it is dropped, which is no failure.
    if (result->GetBody()->Locate(corners[1]->GetAsVertex()->GetPoint()) < 0) shells.Append(bubble->GetShell());
  }
  // The shells come from two bodies: the outer ones from the result, the bubbles from the input.
  const ZavListPtrZavPersistentBody origins{result->GetPersistentBody(), context.GetOwner().GetInputPersistentBody()};
  WorkBody* restored = result->Accept({}, CreateSolid(context, shells, origins));
  if (restored) result = restored;
  return restored != nullptr;
}

// --- Gaps -------------------------------------------------------------------------------------------------------

Util::Gaps Util::AnalyseBorderGaps(const ZavBody& body, const ZavListPtrZavFace& faces) {
  using Quality = ZavEdgeCurveQuality;
  constexpr double Tolerance = ZavfynDefeatureContext::LengthTolerance;
  Gaps gaps;
  ZavListPtrZavEdge smooth;
  for (ZavEdge* edge : GetBorder(faces)) {
    // Sharp edges are left out, and so are vertices at which no smooth edge ends.
    if (!TopologicalBasic::GetGlobalSharpness(edge, &body).IsSmooth()) continue;
    smooth.Append(edge);
    const double gap = Quality::GetMaximumGap(*edge, body);
    if (gap > Tolerance) gaps.edges.Append(edge);
    gaps.largestAtEdge = std::max(gaps.largestAtEdge, gap);
  }
  for (ZavVertex* vertex : GetEnds(smooth)) {
    const double gap = Quality::GetMaximumGap(*vertex, body);
    // Vertices are held to half the tolerance: if that were 0.01, a gap of 0.006 would be listed
    // at a vertex but not at an edge. The largest values also include gaps too small to be listed.
    if (gap > Tolerance / 2) gaps.vertices.Append(vertex);
    gaps.largestAtVertex = std::max(gaps.largestAtVertex, gap);
  }
  return gaps;
}

// Where faces only nearly touch each other, no edge between them is exact.
WorkBody* Util::HealWorkBody(WorkBody& body, const Gaps& gaps) {
  WorkBody* healed = gaps.IsEmpty() ? nullptr : body.Heal(gaps.edges, gaps.vertices);
  if (!healed) return nullptr;
  ZavListPtrZavEdge before, now;
  body.GetBody()->GetAllEdges(before), healed->GetBody()->GetAllEdges(now);
  double left = 0;
  // Only edges that healing made are measured. The healed body is kept if their worst gap is less
  // than half the largest one before: from 0.04 it has to get below 0.02.
  for (const ZavEdge* edge : now.Difference(before))
    left = std::max(left, ZavEdgeCurveQuality::GetMaximumGap(*edge, *healed->GetBody()));
  return left < std::max(gaps.largestAtEdge, gaps.largestAtVertex) / 2 ? healed : nullptr;
}

// --- Edges in pieces --------------------------------------------------------------------------------------------

static bool IsOneEdge(const ZavBody& body, const ZavEdge* a, const ZavEdge* b, const ZavVertex* between) {
  ZavListPtrZavCell common;
  TopologicalBasic::GetCommonBorderCells(a, b, common);
  // Two edges that close a ring share both ends, so they have two common vertices and stay apart.
  if (common.Size() != 1 || TopologicalBasic::CheckTangencyContinuity(a, b, between) != 2) return false;
  ZavListPtrZavFace besideA, besideB;
  body.GetBnddFaces(a, besideA);
  body.GetBnddFaces(b, besideB);
  if (!besideA.IsSameSet(besideB)) return false;
  // The sharpness between faces can be compared only where there are exactly two. With two, a
  // convexity of 0 keeps the vertex even if both edges agree.
  if (besideA.Size() != 2) return true;
  const ZavTopSharpness sharpness = TopologicalBasic::GetGlobalSharpness(a, &body);
  return sharpness.GetConvexity() != 0 && sharpness == TopologicalBasic::GetGlobalSharpness(b, &body);
}

ZavListPtrZavVertex Util::FindRemovableVertices(const ZavBody& body, const ZavListPtrZavEdge& edges) {
  ZavListPtrZavVertex removable;
  for (ZavVertex* vertex : GetEnds(edges)) {
    ZavListPtrZavEdge around;
    body.GetEdgesAround(vertex, around);
    // A third edge at the vertex keeps it, and so does an edge outside the given ones, so the
    // merge does not reach beyond them.
    if (around.Size() == 2 && around.Difference(edges).IsEmpty() && IsOneEdge(body, around[1], around[2], vertex))
      removable.Append(vertex);
  }
  return removable;
}

WorkBody* Util::SimplifyVertices(WorkBody& body, const ZavListPtrZavFace& faces) {
  return body.MergeAcross(FindRemovableVertices(*body.GetBody(), GetBorder(faces)));
}

WorkBody* Util::MergeFlatFaces(WorkBody& body, const ZavListPtrZavFace& faces) {
  const auto isSeam = [&](const ZavEdge* edge) {
    // One plane test is enough, as the other surface has to be the same. The neighbour may lie
    // outside the given faces and is then merged with them.
    ZavListPtrZavFace beside;
    body.GetBody()->GetBnddFaces(edge, beside);
    return beside.Size() == 2 && beside[1]->GetSurface()->IsPlane() &&
           beside[1]->GetSurface()->IsSameAs(beside[2]->GetSurface());
  };
  ZavListPtrZavCell seams;
  for (ZavEdge* edge : GetBorder(faces))
    if (isSeam(edge)) seams.Append(edge);
  return body.MergeAcross(seams);
}

// --- Cones ------------------------------------------------------------------------------------------------------

namespace {

struct Cone {
  ZavMathPoint apex;
  ZavMathAxis axis;
  double halfAngle = 0;

  // The members are complete only if this returns true: for a surface that is no cone, the axis is
  // not read.
  bool Read(const ZavSurface& surface) { return surface.GetCone(apex, halfAngle) && surface.GetAxisSystem(axis); }
  bool IsSameAs(const Cone& other) const {
    using Context = ZavfynDefeatureContext;
    // Directions are compared with their sign, so cones that open opposite ways differ even with
    // the same apex and angle.
    return std::abs(halfAngle - other.halfAngle) <= Context::AngleTolerance &&
           (apex - other.apex).Norm() <= Context::LengthTolerance &&
           axis.GetThirdDirection().GetAngleTo(other.axis.GetThirdDirection()) <= Context::AngleTolerance;
  }
};

bool IsFreeForm(const ZavSurface& surface) {
  // The surface is stored as another type than the shape it really has.
  return surface.GetType() != surface.GetCanonicalType();
}

}  // namespace

WorkBody* Util::RunCanonicDetectionAndReplacement(WorkBody& body, const ZavListPtrZavDeclarativeManifold& features) {
  std::vector<std::pair<ZavFace*, ZavSurface*>> changes;
  for (const ZavDeclarativeManifold* feature : features) {
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    std::vector<Cone> cones;
    for (const ZavFace* face : faces)
      if (Cone cone; IsFreeForm(*face->GetSurface()) && cone.Read(*face->GetSurface())) cones.push_back(cone);
    // All faces have to be free-form cones that match the first: with three faces of which two can
    // be read, the feature is left alone. The empty test keeps cones[0] below valid for a feature
    // without faces.
    if (cones.empty() || int(cones.size()) < faces.Size() ||
        !std::all_of(cones.begin(), cones.end(), [&](const Cone& cone) { return cone.IsSameAs(cones[0]); }))
      continue;
    // All faces of the feature get this one surface, so they lie on exactly the same cone
    // afterwards.
    ZavSurface* surface = body.GetDefeatureContext().GetFactory()->CreateCone(
        ZavMathAxis(cones[0].apex, cones[0].axis.GetThirdDirection()), cones[0].halfAngle);
    ZavHoxOutput::GetOut() << "ZavfynDftrHealingUtil::RunCanonicDetectionAndReplacementOnDM(), New cone : tag"
                           << surface->GetTag() << "\n";
    for (ZavFace* face : faces) changes.push_back({face, surface});
  }
  return body.ReplaceSurfaces(changes);
}
