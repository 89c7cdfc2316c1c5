/*
 * Looks for rounds that the live body does not know as ribbons, and for likely chamfers. Find
 * judges each face by itself, from its smooth border and a radius estimated from area, length and
 * turn. FindBeyondEnds starts at the ends of given ribbons and follows them from strip to strip.
 * FindChamfers takes candidates from ZavRiloChamferUtilities and filters them by chord length. All
 * three leave out the stopping faces of the context.
 */
#include "ZavfynDftrUnknownRounds.h"

#include <algorithm>

#include "TopologicalBasic.h"
#include "ZavMathConstants.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloShapeUtilities.h"

namespace {

// Where a face runs on smoothly into others.
struct SmoothBorder {
  ZavListPtrZavFace sides;  // one for each surface
  double length = 0, share = 0;
  double turn = 0;  // by how much the face bends from one side to the other
  bool hasRibbon = false;
};

SmoothBorder GetSmoothBorder(const ZavFace& face, const ZavfynDftrWorkBody& on) {
  const ZavBody& body = *on.GetBody();
  SmoothBorder border;
  double all = 0;
  std::vector<ZavMathVector> normals;
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  for (ZavCell* cell : edges) {
    const ZavEdge* edge = cell->GetAsEdge();
    const double length = edge->GetLength();
    all += length;
    ZavFace* side = body.GetAdjacentFace(&face, edge);
    // Only edges where the face runs smoothly into another surface count. The length of the others
    // stays in the total, so they lower the share.
    if (!side || side->GetSurface()->IsSameAs(face.GetSurface()) ||
        !TopologicalBasic::GetGlobalSharpness(edge, &body).IsSmooth())
      continue;
    border.hasRibbon |= ZavRiloBoneUtilities::IsRibbon(on.GetLiveBody()->GetDeclarativeManifold(side));
    border.length += length;
    // Faces on the same surface make one side, so that a side cut into pieces does not pass for
    // two.
    if (std::ranges::none_of(border.sides,
                             [&](const ZavFace* known) { return known->GetSurface()->IsSameAs(side->GetSurface()); }))
      border.sides.Append(side);
    ZavSurParam at;
    ZavMathVector normal;
    if (edge->GetParamOnFace(&face, edge->GetLimits().GetMiddle(), at) && face.EvalNormal(at, normal))
      normals.push_back(normal);
  }
  border.share = all > 0 ? border.length / all : 0;
  // The turn is the largest angle between any two normals, each taken at the middle of a smooth
  // edge. With fewer than two it stays 0, which Find rejects.
  for (const ZavMathVector& one : normals)
    for (const ZavMathVector& other : normals) border.turn = std::max(border.turn, one.GetAngleTo(other));
  return border;
}

// The radius is an estimate, so the limits are widened by a tenth: with a FilletMaxRadius of 5, up
// to 5.5 passes. Without fillet filters that is the only limit; with several, one that holds is
// enough.
bool IsWanted(const ZavfynDefeatureContext& context, double radius) {
  constexpr double Roughly = 0.1;  // of the radius, which may change on the way
  const ZavDefeatureRunOptions& options = context.GetRunOptions();
  if (options.HasMaxRadius && radius > (1 + Roughly) * options.FilletMaxRadius) return false;
  const ZavListPtrZavPJexDefeatureSelectionFilter filters =
      context.GetRequest().GetFilters(ZavDefeatureFilterForms::Fillet);
  return filters.IsEmpty() || std::ranges::any_of(filters, [&](ZavPJexDefeatureSelectionFilter* filter) {
           // The cast relies on GetFilters returning only filters of the form asked for.
           return static_cast<const ZavDefeatureFilletSelectionFilter&>(*filter).radius.Holds(radius, radius,
                                                                                              Roughly * radius);
         });
}

// Compares the chord with the length along the edge. A closed edge has the chord 0 and so does not
// count as straight.
bool IsStraight(const ZavEdge& edge) {
  return edge.GetStartVertex()->GetPoint().DistanceTo(edge.GetEndVertex()->GetPoint()) > (1 - 1e-6) * edge.GetLength();
}

// The angle between the normals of a face at two places of its border.
double TurnBetween(const ZavFace& face, const ZavEdge& one, double at, const ZavEdge& other, double otherAt) {
  ZavSurParam places[2];
  ZavMathVector normals[2];
  return one.GetParamOnFace(&face, at, places[0]) && other.GetParamOnFace(&face, otherAt, places[1]) &&
                 face.EvalNormal(places[0], normals[0]) && face.EvalNormal(places[1], normals[1])
             ? normals[0].GetAngleTo(normals[1])
             : 0;
}

// Whether the face is a strip that begins at this edge, and not a wall that a strip ends in. `far` are its edges at the
// other end. Where the walls beside a round begin to lean, it goes on at a slight angle, between both of them.
bool IsStripFrom(const ZavEdge& edge, const ZavFace& face, const ZavBody& body, ZavListPtrZavEdge& far) {
  const bool isSmooth = TopologicalBasic::GetGlobalSharpness(&edge, &body).IsSmooth();
  const double widening = isSmooth ? 1.5 : 5;
  constexpr double Rough = 4 * ZavDegreeToRadian;  // free forms fit their sides less well
  constexpr double Tightest = 3;                   // the end of a slot turns back at once
  ZavListPtrZavCell edges, ends;
  face.GetCells(1, edges);
  edge.GetCells(0, ends);
  double length = 0;
  int blended = 0;
  for (ZavCell* cell : edges) {
    ZavEdge* other = cell->GetAsEdge();
    if (other == &edge) continue;
    ZavListPtrZavCell corners;
    other->GetCells(0, corners);
    // Edges that share no vertex with the first one make up the far end. Those that touch it are
    // the long sides, of which the longest gives the length of the strip.
    if (corners.Intersection(ends).IsEmpty()) {
      far.Append(other);
      continue;
    }
    length = std::max(length, other->GetLength());
    blended += TopologicalBasic::GetGlobalSharpness(other, &body, Rough).IsSmooth();
  }
  const ZavCrvLimits limits = edge.GetLimits();
  // Turn per unit of length across the strip. TurnBetween gives 0 where a normal cannot be found,
  // and with a bend of 0 no far edge passes the test below.
  const double bend = TurnBetween(face, edge, limits.GetLow(), edge, limits.GetHigh()) / edge.GetLength();
  // A wall is much larger than its edge and side suggest: with an edge of 2 and a side of 10, the
  // area has to stay below 30 after a smooth edge and below 100 after a sharp one. The sharp one
  // also needs two blended sides instead of one.
  return blended >= (isSmooth ? 1 : 2) && face.GetArea() < widening * edge.GetLength() * length &&
         std::ranges::all_of(far, [&](const ZavEdge* end) {
           return TurnBetween(face, edge, limits.GetMiddle(), *end, end->GetLimits().GetMiddle()) <
                  Tightest * bend * length;
         });
}

}  // namespace

ZavListPtrZavFace ZavfynDftrUnknownRounds::FindBeyondEnds(const ZavfynDftrWorkBody& on,
                                                          const ZavListPtrZavFace& ribbons) {
  constexpr double LeastLean = ZavDegreeToRadian, MostLean = 15 * LeastLean;  // of walls
  const ZavBody& body = *on.GetBody();
  const ZavLiveBody& live = *on.GetLiveBody();
  ZavListPtrZavFace known = ribbons, found;
  // Stopping faces count as known from the start, so the walk neither takes them nor goes on
  // through them.
  known.Append(on.GetDefeatureContext().GetStoppingFacesIn(on.GetPersistentBody()));
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDeclManifolds(ribbons, &live, features);
  std::vector<ZavListPtrZavEdge> ends;
  for (const ZavDeclarativeManifold* feature : features) ZavRiloBoneUtilities::GetBoneEnds(feature, ends);
  // The list of ends grows during the walk, hence the index, and the copy of each entry, since
  // push_back may move them. A face is taken only while it is not yet known, so the walk comes to
  // an end.
  for (std::size_t i = 0; i < ends.size(); i++)
    for (const ZavEdge* edge : ZavListPtrZavEdge(ends[i])) {
      const auto isWithin = [&](double angle) {
        return TopologicalBasic::GetGlobalSharpness(edge, &body, angle).IsSmooth();
      };
      const bool isSmooth = TopologicalBasic::GetGlobalSharpness(edge, &body).IsSmooth();
      // The end of a round is curved, so straight edges are passed over. A curved one is followed
      // if it is smooth or if its angle lies between the two bounds.
      if (IsStraight(*edge) || (!isSmooth && (isWithin(LeastLean) || !isWithin(MostLean)))) continue;
      ZavListPtrZavFace beside;
      body.GetBnddFaces(edge, beside);
      for (ZavFace* face : beside.Difference(known)) {
        ZavListPtrZavEdge far;
        if (face->GetSurface()->IsPlane() || ZavRiloBoneUtilities::IsRibbon(live.GetDeclarativeManifold(face)) ||
            !IsStripFrom(*edge, *face, body, far))
          continue;
        known.Append(face), found.Append(face);
        ends.push_back(far);
      }
    }
  return found;
}

ZavListPtrZavFace ZavfynDftrUnknownRounds::Find(const ZavfynDftrWorkBody& body) {
  constexpr double LeastShare = 0.4;                  // of the border: both long sides of a strip
  constexpr double LeastTurn = 0.1, MostTurn = 3.04;  // else it is a bent wall, or the end of a slot
  ZavListPtrZavFace all, rounds;
  body.GetBody()->GetAllFaces(all);
  all.Remove(body.GetDefeatureContext().GetStoppingFacesIn(body.GetPersistentBody()));
  for (ZavFace* face : all) {
    if (face->GetSurface()->GetCanonicalType() == ZavTypeId_Plane ||
        ZavRiloBoneUtilities::IsRibbon(body.GetLiveBody()->GetDeclarativeManifold(face)))
      continue;
    const SmoothBorder border = GetSmoothBorder(*face, body);
    // A round needs two different surfaces to lie between, and a face that runs smoothly into a
    // known ribbon is left out.
    if (border.hasRibbon || border.sides.Size() < 2 || border.share < LeastShare || border.turn < LeastTurn ||
        border.turn > MostTurn)
      continue;
    // The smooth border holds both long sides, hence the factor 2. A quarter round of radius 2 and
    // length 10 has an area of 31.4 and a border of 20, so the width is 3.14; divided by the turn
    // of 1.57 this gives 2 again.
    const double width = 2 * face->GetArea() / border.length;
    if (IsWanted(body.GetDefeatureContext(), width / border.turn)) rounds.Append(face);
  }
  return rounds;
}

ZavListPtrZavFace ZavfynDftrUnknownRounds::FindChamfers(const ZavfynDftrWorkBody& body) {
  constexpr double Roughly = 1e-3;
  const ZavfynDefeatureContext& context = body.GetDefeatureContext();
  const auto filters = context.GetRequest().GetFilters(ZavDefeatureFilterForms::Chamfer);
  ZavListPtrZavFace found;
  for (const auto& [face, length, width] : ZavRiloChamferUtilities::FindLikely(*body.GetBody()))
    if (filters.IsEmpty() || std::ranges::any_of(filters, [&, width = width](ZavPJexDefeatureSelectionFilter* filter) {
          const auto& chord = static_cast<const ZavDefeatureChamferSelectionFilter&>(*filter).chordLength;
          // A filter whose chord length is off lets any width pass. The tolerance is used as it is
          // here, not scaled by the size as in IsWanted.
          return !chord.IsOn() || chord.Holds(width, width, Roughly);
        }))
      found.Append(face);
  return found.Difference(context.GetStoppingFacesIn(body.GetPersistentBody()));
}
