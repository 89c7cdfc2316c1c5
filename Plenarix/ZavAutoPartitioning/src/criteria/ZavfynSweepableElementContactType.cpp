/*
 * Classifies how the band of a sweepable element meets its start and target, as convex, concave,
 * both or neither, from the edges and fillet faces in between. The kinds are bits: those of edges
 * and faces are joined into one value per end, while the cells are gathered by kind over both
 * ends. The angles come last because they are measured on these gathered cells. The neighbour
 * variant looks at the surroundings of the end faces instead: fillets, connection and border
 * loops.
 */
#include "ZavfynSweepableElementContactType.h"

#include <numbers>

#include "TopologicalBasic.h"
#include "ZavHoxOutput.h"
#include "ZavJexTopoUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynSweepableElement.h"

using Contact = ZavfynSweepableElementContactType;
using Utilities = ZavRiloShapeUtilities;

static int KindOf(short convexity) {
  return convexity == 1 ? Contact::Convex : convexity == -1 ? Contact::Concave : Contact::NoContact;
}

void Contact::Compute() {
  ZavListPtrZavEdge edges[2];
  ZavListPtrZavFace faces[2];
  GetSweepableElement().GetStartTargetMeetingEdges(edges[0], edges[1]);
  GetSweepableElement().GetContactFacesByEnd(faces[0], faces[1]);
  // The classification appends to these lists, so a repeated run would gather the cells twice.
  for (ZavListPtrZavCell* cells : {&_Cells[Convex], &_Cells[Concave], &_PseudoSharp}) cells->RemoveAll();
  for (int end = 0; end < 2; ++end)
    _Ends[end] = static_cast<Kind>(ClassifyContactEdges(edges[end]) | ClassifyContactFaces(faces[end]));
  // An empty list would leave the inverted starting range of ComputeAngles as its result, so only
  // kinds that have cells are measured.
  for (const Kind kind : {Convex, Concave})
    if (!_Cells[kind].IsEmpty()) _Angles[kind] = ComputeAngles(_Cells[kind]);
}

int Contact::ClassifyContactEdges(const ZavListPtrZavEdge& edges) {
  const ZavBody* body = GetSweepableElement().GetBody();
  int kinds = NoContact;
  for (ZavEdge* edge : edges) {
    ZavListPtrZavFace faces;
    body->GetBnddFaces(edge, faces);
    // Sharpness needs exactly two faces; an edge with one or with more of them adds no kind.
    if (faces.Size() != 2) continue;
    const ZavShell* shell = body->GetShell(faces[1]);
    const ZavTopSharpness sharpness = TopologicalBasic::GetGlobalSharpness(edge, faces[1], faces[2], shell);
    double bend;
    const bool isTangentInTheMiddle =
        TopologicalBasic::GetAngle(edge, faces[1], faces[2], edge->GetLimits().GetMiddle(), bend, shell) &&
        bend < ZavSmoothAngle;
    // Flat at its middle but not smooth as a whole. Such an edge is noted here and still
    // classified by its convexity below.
    if (isTangentInTheMiddle && !sharpness.IsSmooth()) _PseudoSharp.Append(edge);
    const int kind = KindOf(sharpness.GetConvexity());
    if (kind != NoContact) _Cells[kind].Append(edge);
    kinds |= kind;
  }
  return kinds;
}

// Fillets between the band and an end: as they were recognised, or else as they bend.
int Contact::ClassifyContactFaces(const ZavListPtrZavFace& faces) {
  int kinds = NoContact;
  for (ZavFace* face : faces) {
    ZavfynSweepableElementSideStoppingZone::Fillet fillet;
    // The first side that knows a convexity wins; the answers of later ones are not looked at.
    for (const ZavfynSweepableElementSide* side : GetSweepableElement().GetRibbonSides())
      if (fillet.convexity == 0) fillet = side->GetStoppingFillet(face);
    if (fillet.convexity == 0)
      fillet.convexity = ZavRiloFilletUtilities::GetFilletFaceConvexity(face, GetSweepableElement().GetBody());
    _LargestFilletRadius = std::max(_LargestFilletRadius, fillet.radius);
    const int kind = KindOf(fillet.convexity);
    if (kind != NoContact) _Cells[kind].Append(face);
    kinds |= kind;
  }
  return kinds;
}

// Measures the angle between band and ends at each cell: for a fillet between the average normals
// along its two borders, for an edge from the bend at both its ends.
Contact::AngleRange Contact::ComputeAngles(const ZavListPtrZavCell& cells) const {
  using std::numbers::pi;
  const ZavfynSweepableElement& element = GetSweepableElement();
  const ZavListPtrZavFace band = element.GetRibbonFaces();
  ZavListPtrZavFace ends = element.GetStartFaces();
  ends.AppendIfAbsent(element.GetTargetFaces());
  // These tables lead from a border edge to its face, so one lookup in each gives the wall and the
  // end face that meet at an edge.
  ZavHoxHashTableWithAssoc<ZavEdge, ZavFace*> onBand, onEnds;
  ZavListPtrZavEdge unused;
  ZavJexTopoUtilities::GetBorderEdges(band, unused, &onBand);
  ZavJexTopoUtilities::GetBorderEdges(ends, unused, &onEnds);

  // Inverted on purpose: the first angle included sets both bounds.
  AngleRange range{pi, 0};
  const auto include = [&](double angle) {
    range.least = std::min(range.least, angle);
    range.greatest = std::max(range.greatest, angle);
  };
  for (ZavCell* cell : cells) {
    if (ZavFace* fillet = cell->GetAsFace()) {
      ZavListPtrZavEdge alongBand, alongEnds;
      Utilities::GetCommonEdges({fillet}, band, alongBand);
      Utilities::GetCommonEdges({fillet}, ends, alongEnds);
      include(ZavfynAPUtilities::ComputeAverageNormalAlongEdges(fillet, alongBand)
                  .GetAngleTo(ZavfynAPUtilities::ComputeAverageNormalAlongEdges(fillet, alongEnds)));
      continue;
    }
    const ZavEdge* edge = cell->GetAsEdge();
    const ZavFace *wall = onBand.Locate(edge), *end = onEnds.Locate(edge);
    double bend;
    // The bend can vary along an edge, so both ends count. An edge missing from either table, or
    // an angle that cannot be had, leaves the range as it is.
    for (const double at : {edge->GetLimits().GetLow(), edge->GetLimits().GetHigh()})
      if (wall && end && TopologicalBasic::GetAngle(edge, wall, end, at, bend, element.GetBody()->GetShell(wall)))
        include(bend);
  }
  // The bound further from a right angle decides: 80 to 95 degrees give 10 degrees, kept in
  // radians.
  range.divergenceTo90 = std::max(std::abs(range.greatest - pi / 2), std::abs(range.least - pi / 2));
  return range;
}

void Contact::Dump(ZavHoxOutput& output) const {
  // Indexed by the joined bits, so the order must follow their values: convex 1, concave 2, both
  // 3.
  static constexpr const char* Names[] = {"", "  - Convex\n", "  - Concave\n", "  - Mixed\n"};
  output << "  #Contact Type\n" << Names[GetContactType()];
}

void ZavfynSweepableElementNeighbourContactType::Compute() {
  const ZavfynSweepableElement& element = GetSweepableElement();
  const ZavListPtrZavFace start = element.GetStartFaces(), target = element.GetTargetFaces();
  ZavListPtrZavCell borders = element.GetStartBorderCells();
  borders.Append(element.GetTargetBorderCells());
  ZavListPtrZavFace fillets;
  // Contact cells between band and ends are taken out first, so a fillet counts only if it leads
  // elsewhere.
  Utilities::GetFaces(borders.Difference(element.GetContactCells()), fillets);
  _IsBordedByFillet = !fillets.IsEmpty();
  // Exactly one end without faces counts as connected, too.
  _AreConnected = ZavJexTopoUtilities::AreConnected(start, target) || start.IsEmpty() != target.IsEmpty();
  _HasNeighbours = !start.IsEmpty() || !target.IsEmpty();
  // Faces around a hole have an outer and an inner group of border edges, hence two loops, and
  // fail.
  const auto hasOneLoop = [](const ZavListPtrZavFace& faces) {
    ZavListPtrZavEdge edges;
    std::vector<ZavListPtrZavEdge> loops;
    Utilities::GetBorders(faces, edges);
    Utilities::GetGroupsOfConnexEdges(edges, loops);
    return loops.size() == 1;
  };
  _HasOnlyOneLoop = hasOneLoop(start) && hasOneLoop(target);
}
