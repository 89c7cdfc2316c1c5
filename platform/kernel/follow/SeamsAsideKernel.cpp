/*
 * Moves the seams of round surfaces and the poles of balls out of the way of changes to the faces
 * around them. PiecesInTheWay gathers the faces of one round surface, finds what stands on it and
 * asks FreePlace for an angle, which DividedAnew then uses to cut the surface anew and to take the
 * old seams out. The cut comes before the join, so that the surface does not close on itself in
 * between. Faces and edges are looked up by their numbers in a FaceGraph of the solid as it came
 * in, and after each step by their images in the history of the result. WithPolesAside goes
 * another way: it keeps the edges and puts a sphere with a turned frame below them.
 */
#include "SeamsAsideKernel.h"

#include <BRepTools_ReShape.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_SphericalSurface.hxx>
#include <ShapeUpgrade_FaceDivide.hxx>
#include <ShapeUpgrade_ShapeDivide.hxx>
#include <ShapeUpgrade_SplitSurface.hxx>
#include <TColStd_HSequenceOfReal.hxx>
#include <TopoDS_Wire.hxx>
#include <numbers>

#include "Cells.h"
#include "CrossingKernel.h"
#include "DivideClosedKernel.h"
#include "FaceBorderKernel.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "GroupsKernel.h"
#include "InputGuard.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Half a turn in radians. A surface is cut at one angle and again this much further, so places for
// seams are compared modulo this and not modulo a whole turn.
constexpr double HALF = std::numbers::pi;

// The pieces of one round surface that hang together, with the seams between them.
struct RoundPieces {
  // Numbers in the FaceGraph that the pieces were found with. They mean nothing in the graph of
  // another solid.
  std::set<int> faces;
  // The first list has the seams of constant u, the second those of constant v.
  std::vector<int> seams[2];    // links, by the parameter that changes across them
  // Empty where no seam has to move in that parameter, or where no free place was found.
  // DividedAnew skips such a parameter.
  std::optional<double> at[2];  // where to divide them instead, and half a turn further
};

bool IsRound(const TopoDS_Face& face) {
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
  return type == GeomAbs_Cylinder || type == GeomAbs_Cone || type == GeomAbs_Sphere || type == GeomAbs_Torus;
}

bool IsBall(const TopoDS_Face& face) {
  return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Sphere;
}

// Rings are told apart from other round surfaces because both of their parameters are angles that
// come round again.
bool IsRing(const TopoDS_Face& face) {
  return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Torus;
}

// The place belongs to the parameters of the given face, as its neighbour may have others for the
// same edge. The fraction does not heed the direction in which the face uses the edge, which is
// why IslandsOn adds a sign of its own.
gp_Pnt2d At(const FaceGraph& graph, int link, int face, double fraction) {
  const TopoDS_Edge edge = graph.EdgeOn(link, face);
  return ParameterOn(graph.Face(face), edge, ParameterAt(edge, fraction));
}

// Pieces whose surfaces begin at different places are left alone.
bool HaveOneFrame(const TopoDS_Face& a, const TopoDS_Face& b) {
  // One pair of parameters tells frames apart if it lies off the special places. At a pole, for
  // instance, spheres turned about their axis would still give the same point.
  const gp_Pnt2d somewhere(0.3, 0.4);
  return PointAt(a, somewhere).Distance(PointAt(b, somewhere)) < LengthTolerance;
}

// Others have an outer border, which their seams may well end at.
bool GoOnceRound(const FaceGraph& graph, const RoundPieces& pieces, int parameter) {
  const TopoDS_Face& any = graph.Face(*pieces.faces.begin());
  if (parameter == 1 && !IsRing(any) && !IsBall(any)) return false;  // a length along the axis is no angle
  // Ranges are added up without regard to where they lie. Two halves of a pipe give 3.14 + 3.14
  // and pass, while two quarters give 3.14 and do not. The small allowance takes up rounding in
  // the ranges.
  double together = 0;
  for (const int face : pieces.faces) {
    const FaceRange range(graph.Face(face));
    together += parameter == 0 ? range.u2 - range.u1 : range.v2 - range.v1;
  }
  return together > 2 * HALF - 1e-6;
}

RoundPieces PiecesAround(const FaceGraph& graph, int start) {
  RoundPieces pieces;
  // An angle found for one piece is used to cut the others too, so it has to mean the same place
  // on each of them.
  for (const TopoDS_Face& face : ContinuedFace(graph, graph.Face(start)))
    if (HaveOneFrame(face, graph.Face(start))) pieces.faces.insert(graph.FindFace(face));
  for (const int face : pieces.faces)
    for (const auto [link, next] : graph.Around(face)) {
      // Each pair is seen from both sides, so the one with the lower number takes the link. This
      // also passes over open borders, whose neighbour is negative, and edges where a face meets
      // itself.
      if (next <= face || !pieces.faces.contains(next)) continue;
      const gp_Pnt2d first = At(graph, link, face, 0), last = At(graph, link, face, 1);
      // Along a seam one parameter stands still. An edge from (0, 0) to (0, 10) has du = 0 and
      // goes to the first list, as u is what parts the two faces. An edge that changes in both
      // parameters is no seam that could be moved, and is left out.
      const double du = std::abs(first.X() - last.X()), dv = std::abs(first.Y() - last.Y());
      if (std::min(du, dv) < 1e-6) pieces.seams[du < dv ? 0 : 1].push_back(link);
    }
  return pieces;
}

// Borders of the pieces that enclose something on them, instead of leading round the surface.
std::vector<std::vector<int>> IslandsOn(const FaceGraph& graph, const RoundPieces& pieces) {
  // Borders that share a vertex are joined into one group, and the way around each group is added
  // up in parameters. A hole that touches an outer border falls into the group of that border, and
  // so counts as no island.
  std::vector<std::pair<int, int>> borders;  // link and piece
  for (const int face : pieces.faces)
    for (const int link : graph.LinksOf(face))
      if (!pieces.faces.contains(graph.Across(link, face))) borders.emplace_back(link, face);
  Groups groups(borders.size());
  // The first border seen at each vertex. Later ones that end there join its group, so the order
  // of the borders does not matter.
  std::map<int, int> atVertex;
  for (int i = 0; i < int(borders.size()); i++)
    for (const int end : {graph.Links()[borders[i].first].start, graph.Links()[borders[i].first].end})
      if (const auto [known, isNew] = atVertex.try_emplace(end, i); !isNew) groups.Join(i, known->second);
  std::vector<std::vector<int>> islands;
  for (const std::vector<int>& members : groups.Members()) {
    double around[2] = {};
    std::vector<int> links;
    for (const int i : members) {
      const auto [link, face] = borders[i];
      const gp_Pnt2d first = At(graph, link, face, 0), last = At(graph, link, face, 1);
      // Differences can be added up when they follow the way in which the face runs along its
      // border. Without the sign, two arcs of one hole could add up instead of cancelling out.
      const double sign = graph.EdgeOn(link, face).Orientation() == TopAbs_REVERSED ? -1 : 1;
      around[0] += sign * (last.X() - first.X()), around[1] += sign * (last.Y() - first.Y());
      links.push_back(link);
    }
    // The sum is near 0 for something enclosed and near 6.28 for a border that leads round, so
    // half a turn parts the two with room for rounding. On a ring a border may also lead round the
    // pipe, which the second parameter tells.
    if (std::abs(around[0]) < HALF && (!IsRing(graph.Face(borders[members[0]].second)) || std::abs(around[1]) < HALF))
      islands.push_back(links);
  }
  return islands;
}

// Where a place on the border of a round face goes on its surface, as that or the neighbour changes.
gp_Pnt PlaceAfter(const FaceChanges& changes, int own, int beside, const gp_Pnt& before) {
  // What counts is how the place moves against the round surface. If the neighbour changes, the
  // place goes with it. If the round face does, the place goes the opposite way: a face carried up
  // by 2 has its holes 2 lower on the old surface. If both change or neither does, the place is
  // taken to stay.
  const FaceChange *const round = changes.Of(own), *const next = beside < 0 ? nullptr : changes.Of(beside);
  if (!round == !next) return before;
  return next ? next->carry(before) : before.Translated(gp_Vec(round->carry(before), before));
}

// Borders that leave their place and end in a corner with another face, as where a boss stands across an edge.
std::vector<std::vector<int>> BordersThatTurnOff(const FaceChanges& changes, const RoundPieces& pieces) {
  std::vector<std::vector<int>> borders;
  for (const int face : pieces.faces)
    for (const auto [link, beside] : changes.Around(face)) {
      if (beside < 0 || pieces.faces.contains(beside)) continue;
      // A corner counts when a third face meets there, which is neither the neighbour across the
      // border nor one of the pieces.
      const auto isOther = [&](int next) { return next != beside && !pieces.faces.contains(next); };
      const auto turnsOff = [&](const TopoDS_Vertex& end) {
        return std::ranges::any_of(changes.graph.FacesAt(end), isOther);
      };
      const gp_Pnt middle = PointAt(changes.graph.Edge(link), 0.5);
      const gp_Vec way(middle, PlaceAfter(changes, face, beside, middle));
      // A way within the surface of the neighbour leaves the border in that surface, so only the
      // part along the normal is measured.
      if (std::abs(way * gp_Vec(OutwardNormal(changes.graph.Face(beside), middle))) > LengthTolerance &&
          std::ranges::any_of(EachVertex(changes.graph.Edge(link)), turnsOff))
        borders.push_back({link});
    }
  return borders;
}

// Places on a surface that no seam may run through, as turns, for both halves at once.
class TakenPlaces {
 public:
  // The parameter is 0 for u and 1 for v. Points count their coordinates from 1, hence the 1 added
  // to it below.
  explicit TakenPlaces(int parameter) : _Parameter(parameter) {}
  // A line along a border.
  void Add(const std::vector<gp_Pnt2d>& line) {
    // The first point is paired with itself, which marks a place without width. So a line of a
    // single point works too, as WithSeamsAwayFrom passes it.
    for (size_t i = 0; i < line.size(); i++) {
      const double start = line[i == 0 ? 0 : i - 1].Coord(_Parameter + 1);
      // The shorter way round is taken, so a step from 6.2 to 0.1 is one of about 0.18 forwards
      // and not one of 6.1 back. Points of a line therefore have to lie less than half a turn
      // apart.
      const double way = std::remainder(line[i].Coord(_Parameter + 1) - start, 2 * HALF);
      // The start is brought to between 0 and half a turn, while the end may lie beyond that. A
      // stretch from 4 to 4.5 becomes one from 0.86 to 1.36, where it also stands for its
      // counterpart on the other half.
      const double first = std::min(start, start + way), turn = first - HALF * std::floor(first / HALF);
      _Turns.emplace_back(turn, turn + std::abs(way));
    }
  }
  // The middle of the widest way between them.
  std::optional<double> FreePlace() {
    constexpr double Least = 0.1;  // radians
    std::ranges::sort(_Turns);
    double widest = 0, middle = 0, last = -HALF;
    // The stretch that reaches furthest is carried half a turn back, so that the gap across the
    // start is measured like the others. With 0.5 to 1 and 2 to 2.5 taken, this gives -0.64: the
    // gap up to 0.5 is 1.14 wide and beats the one of 1 between them, and the answer is -0.07.
    for (const auto& [first, end] : _Turns) last = std::max(last, end - HALF);
    for (const auto& [first, end] : _Turns) {
      if (first - last > widest) widest = first - last, middle = (first + last) / 2;
      // Stretches may overlap or lie within one another, so the furthest end so far counts and not
      // that of the latest one.
      last = std::max(last, end);
    }
    // Also nothing when no place was taken at all, as the widest gap then stays 0.
    return widest > Least ? std::optional(middle) : std::nullopt;
  }

 private:
  const int _Parameter;
  std::vector<std::pair<double, double>> _Turns;
};

// Between the islands, and the places where they go.
std::optional<double> FreePlace(const FaceChanges& changes, const RoundPieces& pieces,
                                const std::vector<std::vector<int>>& islands, int parameter) {
  constexpr int Samples = 16;
  const FaceGraph& graph = changes.graph;
  TakenPlaces taken(parameter);
  for (const std::vector<int>& island : islands)
    for (const int link : island) {
      const int first = graph.Links()[link].first;
      // The link is looked at from the side of the round surface, since the parameters must be
      // those of one of its pieces.
      const int own = pieces.faces.contains(first) ? first : graph.Links()[link].second;
      const int beside = graph.Across(link, own);
      // The whole surface is needed because the new place may lie beyond the borders of this
      // piece.
      const Sheet sheet(WholeSurfaceOf(graph.Face(own)));
      std::vector<gp_Pnt2d> before, after;
      for (int i = 0; i <= Samples; i++) {
        before.push_back(At(graph, link, own, double(i) / Samples));
        const gp_Pnt place = PlaceAfter(changes, own, beside, PointAt(graph.Edge(link), double(i) / Samples));
        // The search starts from the place before the change, which keeps the foot near it on a
        // surface that comes round again.
        after.push_back(sheet.FootOf(place, before.back()).parameter);
      }
      // Both lines are marked: the seam must miss the islands where they stand now, when the
      // surface is cut, and where they stand after the change.
      taken.Add(before);
      taken.Add(after);
    }
  return taken.FreePlace();
}

// Those with a seam in the way of a change.
std::vector<RoundPieces> PiecesInTheWay(const FaceChanges& changes, bool atCorners, bool onlyBalls) {
  const FaceGraph& graph = changes.graph;
  std::set<int> known;
  std::vector<RoundPieces> found;
  const auto look = [&](int face) {
    // Pieces of a surface that was looked at before are passed over, so that one surface is not
    // found again through another of its faces.
    if (face < 0 || known.contains(face) || !(onlyBalls ? IsBall(graph.Face(face)) : IsRound(graph.Face(face)))) return;
    RoundPieces pieces = PiecesAround(graph, face);
    known.insert(face);
    known.insert(pieces.faces.begin(), pieces.faces.end());
    if (pieces.seams[0].empty() && pieces.seams[1].empty()) return;
    std::vector<std::vector<int>> islands = IslandsOn(graph, pieces);
    if (atCorners) std::ranges::move(BordersThatTurnOff(changes, pieces), std::back_inserter(islands));
    std::set<int> corners;
    for (const std::vector<int>& island : islands) {
      // A change on either side of a border is enough, as the border moves when the round surface
      // does or when what stands on it does.
      const auto changesThere = [&](int link) {
        return changes.Of(graph.Links()[link].first) || changes.Of(graph.Links()[link].second);
      };
      if (std::ranges::any_of(island, changesThere))
        for (const int link : island) corners.insert({graph.Links()[link].start, graph.Links()[link].end});
    }
    // A seam is in the way when it ends at a corner of something that changes. One that passes
    // beside it can stay.
    const auto isHeld = [&](int seam) {
      return corners.contains(graph.Links()[seam].start) || corners.contains(graph.Links()[seam].end);
    };
    // Both parameters are looked at on their own, as a ring can have seams of both kinds. An angle
    // is sought where a held seam exists and the pieces go once round.
    for (const int parameter : {0, 1})
      if (std::ranges::any_of(pieces.seams[parameter], isHeld) && GoOnceRound(graph, pieces, parameter))
        pieces.at[parameter] = FreePlace(changes, pieces, islands, parameter);
    if (pieces.at[0] || pieces.at[1]) found.push_back(pieces);
  };
  // The round surface may be what changes, or it may lie beside that, so the changed faces and
  // their neighbours are both looked at.
  for (const auto& [face, change] : changes.All()) {
    look(face);
    for (const int link : graph.LinksOf(face)) look(graph.Across(link, face));
  }
  return found;
}

// Edges between flat neighbours on one plane that end at changed faces, which would drag them over what stands there.
std::vector<TopoDS_Edge> FlatSeamsInTheWay(const FaceChanges& changes) {
  const FaceGraph& graph = changes.graph;
  // Corners of the changed faces, and the unchanged flat faces beside them.
  std::set<int> corners, sides;
  for (const auto& [face, change] : changes.All())
    for (const int link : graph.LinksOf(face)) {
      corners.insert({graph.Links()[link].start, graph.Links()[link].end});
      if (const int side = graph.Across(link, face); side >= 0 && !changes.Of(side) && IsFlat(graph.Face(side)))
        sides.insert(side);
    }
  std::set<std::pair<int, int>> parted;
  for (const int side : sides)
    for (const auto [link, next] : graph.Around(side)) {
      const FaceGraph::Link& edge = graph.Links()[link];
      if (next >= 0 && !changes.Of(next) && !edge.crowded &&
          (corners.contains(edge.start) || corners.contains(edge.end)) &&
          OnSameSurface(graph.Face(side), graph.Face(next)))
        parted.insert(std::minmax(side, next));
    }
  std::vector<TopoDS_Edge> seams;
  // Two faces can share several edges. All of these are taken, not just those that end at a
  // corner, because the faces become one only when none is left between them.
  for (const auto& [one, other] : parted)
    for (const int link : graph.LinksOf(one))
      if (graph.Across(link, one) == other) seams.push_back(graph.Edge(link));
  return seams;
}

class SplitAt : public ShapeUpgrade_SplitSurface {
 public:
  SplitAt(int parameter, double at) : _Parameter(parameter), _At(at) {}
  void Compute(const Standard_Boolean) override {
    const Handle(TColStd_HSequenceOfReal)& values = _Parameter == 0 ? myUSplitValues : myVSplitValues;
    // The list begins with the two ends of the range of the face. New values go between them in
    // rising order.
    const double first = values->First(), last = values->Last();
    // Starts at the first cut that is not below the range. With a cut at 1 and a range from 0 to
    // 6.28 these are 1 and 4.14; with a range from 3.14 to 6.28 it is 4.14 alone.
    for (double at = _At + HALF * std::ceil((first - _At) / HALF); at < last - NARROW; at += HALF)
      if (at > first + NARROW) values->InsertBefore(values->Length(), at);
  }

 private:
  static constexpr double NARROW = 1e-3;
  const int _Parameter;
  const double _At;
};

class DivideOne : public ShapeUpgrade_FaceDivide {
 public:
  explicit DivideOne(const TopoDS_Face& face) : _Face(face) {}
  // The divider goes through the faces of the whole shape. Answering false for the others leaves
  // them undivided.
  Standard_Boolean Perform() override { return myFace.IsSame(_Face) && ShapeUpgrade_FaceDivide::Perform(); }

 private:
  const TopoDS_Face _Face;
};

// One after the other: each gets other edges when its neighbour is divided.
void Divide(KernelResult& result, const std::vector<TopoDS_Face>& faces, int parameter, double at) {
  for (const TopoDS_Face& face : faces)
    for (const TopoDS_Face& piece : ImagesOf(std::vector{face}, *result.history)) {
      ShapeUpgrade_ShapeDivide divider(result.shape);
      const Handle(ShapeUpgrade_FaceDivide) tool = new DivideOne(piece);
      tool->SetSplitSurfaceTool(new SplitAt(parameter, at));
      divider.SetSplitFaceTool(tool);
      result.Then(DivideBy(divider, result.shape));
    }
}

// An edge of a piece as it runs around that when it is forward, with its image.
struct BorderEdge {
  TopoDS_Edge edge;
  Handle(Geom2d_Curve) image;
  double first = 0, last = 0;

  gp_Pnt2d End(bool atEnd) const {
    // A reversed edge begins where its image ends. With an image from 0 to 2, its start is then
    // the value at 2.
    return image->Value(atEnd == (edge.Orientation() != TopAbs_REVERSED) ? last : first);
  }
};

// Two edges that stand for one pole, one after the other.
BorderEdge OnePole(const BorderEdge& first, const BorderEdge& second) {
  // A pole has no curve in space, just a line in the parameters. That runs from the start of the
  // first edge to the end of the second, which must lie apart to give it a direction, and both its
  // ends are the same vertex.
  const BRep_Builder builder;
  const gp_Pnt2d from = first.End(false), to = second.End(true);
  const TopoDS_Vertex pole = TopExp::FirstVertex(first.edge);
  BorderEdge whole{{}, new Geom2d_Line(from, gp_Dir2d(gp_Vec2d(from, to))), 0, from.Distance(to)};
  builder.MakeEdge(whole.edge);
  builder.Add(whole.edge, pole.Oriented(TopAbs_FORWARD));
  builder.Add(whole.edge, pole.Oriented(TopAbs_REVERSED));
  builder.Degenerated(whole.edge, true);
  return whole;
}

// Into closed borders, each in its order: the next one begins where the last one ends.
std::vector<std::vector<BorderEdge>> Chained(std::vector<BorderEdge> edges) {
  // Begins with some edge and goes on with the one that starts nearest to where the last one
  // ended. Places are compared in parameters, so the images must have been shifted next to each
  // other before, as OneOf does.
  std::vector<std::vector<BorderEdge>> borders;
  while (!edges.empty()) {
    std::vector<BorderEdge>& border = borders.emplace_back(1, edges.back());
    edges.pop_back();
    while (true) {
      const gp_Pnt2d end = border.back().End(true);
      const auto apart = [&](const BorderEdge& edge) { return edge.End(false).Distance(end); };
      const auto next = std::ranges::min_element(edges, {}, apart);
      // The border is closed when its own start is at least as near as that of any edge left over.
      // The others then make up further borders.
      if (next == edges.end() || apart(border.front()) <= apart(*next)) break;
      border.push_back(*next);
      edges.erase(next);
    }
    const auto isPole = [](const BorderEdge& edge) { return BRep_Tool::Degenerated(edge.edge); };
    // A border that began in the middle of a pole would have its two parts at opposite ends of the
    // list, where the loop below would not see them as neighbours.
    if (isPole(border.front())) std::ranges::rotate(border, std::ranges::find_if_not(border, isPole));
    for (size_t i = 1; i < border.size(); i++)
      if (isPole(border[i - 1]) && isPole(border[i])) {
        border[i - 1] = OnePole(border[i - 1], border[i]);
        // Going back by one compares the joined edge with the next one too, so three parts of a
        // pole in a row also become one.
        border.erase(border.begin() + i--);
      }
  }
  return borders;
}

// One face of pieces on one surface that lie within half a turn from `from`.
TopoDS_Face OneOf(const std::vector<TopoDS_Face>& pieces, const TopTools_MapOfShape& seams, int parameter,
                  double from) {
  const BRep_Builder builder;
  const FaceRange range(pieces.front());
  // A point that surely lies in the stretch meant, from which the turns for each image are
  // counted: its middle in the divided parameter, and that of the first piece in the other.
  gp_Pnt2d middle = range.At(0.5, 0.5);
  middle.SetCoord(parameter + 1, from + HALF / 2);
  std::vector<BorderEdge> edges;
  for (const TopoDS_Face& piece : pieces)
    for (TopExp_Explorer it(piece.Oriented(TopAbs_FORWARD), TopAbs_EDGE); it.More(); it.Next()) {
      if (seams.Contains(it.Current())) continue;
      BorderEdge edge{TopoDS::Edge(it.Current()), {}, 0, 0};
      edge.image = BRep_Tool::CurveOnSurface(edge.edge, piece, edge.first, edge.last);
      if (edge.image.IsNull()) throw KernelFailure("An edge has no image on its face.", {piece});
      const gp_Pnt2d at = edge.image->Value((edge.first + edge.last) / 2);
      // Pieces on both sides of an old seam may have images a whole turn apart. With the middle at
      // 6 and an edge at 0.2, 5.8 / 6.28 rounds to 1, and the edge goes to 6.48, beside the
      // others. The second parameter is shifted on rings alone, where it is an angle that comes
      // round.
      const auto turns = [&](int i) { return 2 * HALF * std::round((middle.Coord(i) - at.Coord(i)) / (2 * HALF)); };
      const gp_Vec2d shift(turns(1), IsRing(piece) ? turns(2) : 0);
      edge.image = Handle(Geom2d_Curve)::DownCast(edge.image->Translated(shift));
      edges.push_back(edge);
    }
  TopLoc_Location place;
  // Edges keep their images by surface and place. A copy of the surface keeps the new images apart
  // from those that the old pieces use.
  const auto surface = Handle(Geom_Surface)::DownCast(BRep_Tool::Surface(pieces.front(), place)->Copy());
  TopoDS_Face face;
  builder.MakeFace(face, surface, place, BRep_Tool::Tolerance(pieces.front()));
  for (const std::vector<BorderEdge>& border : Chained(edges)) {
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (const BorderEdge& each : border) {
      AddImage(each.edge, each.image, surface, place);
      // Without a curve in space the edge has no other range, so that of the image is set here.
      if (BRep_Tool::Degenerated(each.edge)) builder.Range(each.edge, surface, place, each.first, each.last);
      builder.Add(wire, each.edge);
    }
    wire.Closed(true);
    builder.Add(face, wire);
  }
  return TopoDS::Face(face.Oriented(pieces.front().Orientation()));
}

// The kernel's merger does not join pieces with poles, nor around the pipe of a ring, and refuses some others.
KernelResult Joined(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& pieces,
                    const std::vector<TopoDS_Edge>& needless, int parameter, double at) {
  // Pieces that share a needless seam are put into groups, and each group of two or more becomes
  // one face.
  InputGuard guard(solid);
  TopTools_MapOfShape seams;
  for (const TopoDS_Edge& seam : needless) seams.Add(seam);
  const FaceGraph graph(solid);
  Groups groups(pieces.size());
  std::map<int, int> numbers;
  for (int i = 0; i < int(pieces.size()); i++) numbers[graph.FindFace(pieces[i])] = i;
  for (const TopoDS_Edge& seam : needless) {
    const FaceGraph::Link& link = graph.Links()[graph.FindLink(seam)];
    // Both sides of a seam have to be among the given pieces, otherwise the lookup throws.
    groups.Join(numbers.at(link.first), numbers.at(link.second));
  }
  BRepTools_ReShape exchanged;
  std::map<int, TopoDS_Face> wholes;  // by piece
  for (const std::vector<int>& members : groups.Members()) {
    if (members.size() < 2) continue;
    std::vector<TopoDS_Face> together;
    for (const int member : members) together.push_back(graph.Face(graph.FindFace(pieces[member])));
    // A place inside the first piece tells which half the group fills. With a cut at 1 and a place
    // at 5, floor(4 / 3.14) is 1, so the half runs from 4.14 to 7.28.
    const double inside = InnerParameter(together.front()).Coord(parameter + 1);
    const TopoDS_Face whole = OneOf(together, seams, parameter, at + HALF * std::floor((inside - at) / HALF));
    // The whole takes the place of one piece and the others go, so that it stands in the solid
    // once.
    exchanged.Replace(together.front(), whole);
    for (size_t i = 1; i < together.size(); i++) exchanged.Remove(together[i]);
    // Each piece names the whole as its image, so that later steps find it from whichever piece
    // they start.
    for (const int member : members) wholes[graph.FindFace(pieces[member])] = whole;
  }
  const auto modified = [&](const TopoDS_Shape& cell) {
    TopTools_ListOfShape images;
    const int face = cell.ShapeType() == TopAbs_FACE ? graph.FindFace(cell) : -1;
    if (const auto whole = wholes.find(face); whole != wholes.end()) images.Append(whole->second);
    return images;
  };
  return guard.Separated(
      StepOf({solid}, exchanged.Apply(solid), {modified, [](auto&) { return TopTools_ListOfShape(); }}));
}

// ---- The poles of balls

constexpr double Widest = 0.75 * ZavMathPI;  // of a piece that leaves room for poles beside it

// Whether the border of a changing face ends in a pole of its neighbour, which has to grow beyond it.
bool LeavesPole(const FaceChanges& changes, int changing, int sphere, const TopoDS_Edge& border) {
  const TopoDS_Face &face = changes.graph.Face(changing), &next = changes.graph.Face(sphere);
  const gp_Pnt inside = InnerPoint(next);
  for (const TopoDS_Edge& edge : EachEdge(next)) {
    if (!BRep_Tool::Degenerated(edge)) continue;
    const TopoDS_Vertex pole = TopExp::FirstVertex(edge);
    // The pole has to be an end of this border. One elsewhere on the ball is not touched by the
    // change.
    if (!pole.IsSame(TopExp::FirstVertex(border)) && !pole.IsSame(TopExp::LastVertex(border))) continue;
    const gp_Pnt at = BRep_Tool::Pnt(pole);
    const gp_Vec normal = OutwardNormal(face, at), way(at, changes.Of(changing)->carry(at));
    // The signs tell whether the face moves away from the ball. If the ball lies 5 behind the face
    // along its normal and the face moves 2 forwards, the product is -10 and the ball has to grow.
    // A face that moves into the ball gives a positive one, and sliding within its own plane gives
    // nothing.
    if (std::abs(way.Dot(normal)) > Precision::Confusion() && way.Dot(normal) * gp_Vec(at, inside).Dot(normal) < 0)
      return true;
  }
  return false;
}

std::set<int> SpheresToTurn(const FaceChanges& changes) {
  const FaceGraph& graph = changes.graph;
  std::set<int> spheres;
  for (const auto& [face, change] : changes.All())
    for (const auto [link, next] : changes.Around(face))
      if (next >= 0 && !changes.Of(next) && FormOf(graph.Face(next)).kind == SurfaceKind::Sphere &&
          KindOfEdge(graph, link) != EdgeKind::Smooth && LeavesPole(changes, face, next, graph.Edge(link)))
        spheres.insert(next);
  return spheres;
}

using RunningBorder = std::vector<TopoDS_Edge>;  // as it runs around the face in the solid

// A piece of a ball that has its poles beside it. `isOutwards`: the material lies within the ball.
TopoDS_Face PieceWith(const std::vector<RunningBorder>& borders, const gp_Sphere& ball, double middle,
                      bool isOutwards) {
  const BRep_Builder builder;
  const gp_Ax3& old = ball.Position();
  const auto towards = [&](double u) {
    return gp_Dir(gp_Vec(old.XDirection()) * std::cos(u) + gp_Vec(old.YDirection()) * std::sin(u));
  };
  // The new axis lies in the plane of the old equator, a quarter turn from the middle of the
  // piece. The start of u is opposite that middle, so the piece lies around u = half a turn and v
  // = 0, away from the new seam and the poles.
  const gp_Ax3 frame(ball.Location(), towards(middle + ZavMathPI / 2), towards(middle + ZavMathPI));
  const Handle(Geom_SphericalSurface) surface = new Geom_SphericalSurface(frame, ball.Radius());
  const Sheet sheet(surface);
  TopoDS_Face piece;
  builder.MakeFace(piece, surface, Precision::Confusion());
  for (const RunningBorder& border : borders) {
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (const TopoDS_Edge& edge : border) {
      CurvePiece curve;
      curve.curve = BRep_Tool::Curve(edge, curve.first, curve.last);
      const gp_Pnt half = curve.curve->Value((curve.first + curve.last) / 2);
      // The edges stay the same ones that the neighbours use, and get just one more image. The
      // search starts at the middle of the piece, so that the image does not land a whole turn
      // away.
      AddImage(edge, ImageOn(sheet, curve, sheet.FootOf(half, {ZavMathPI, 0}).parameter), surface, {});
      // The edges come as they run around the face in the solid. The normal of the sphere points
      // outwards, so a hollow face is reversed, and its edges are turned here to make up for that.
      builder.Add(wire, edge.Oriented(isOutwards ? edge.Orientation() : TopAbs::Reverse(edge.Orientation())));
    }
    wire.Closed(true);
    builder.Add(piece, wire);
  }
  return TopoDS::Face(piece.Oriented(isOutwards ? TopAbs_FORWARD : TopAbs_REVERSED));
}

// Two pieces of a face that reaches from pole to pole, between two meridians: another one divides it. Null for others.
TopoDS_Shape DividedBetweenPoles(const TopoDS_Face& face, const RunningBorder& border, const gp_Sphere& ball,
                                 const TopoDS_Vertex (&poles)[2], bool isOutwards) {
  const FaceRange range(face);
  const double left = range.u1, right = range.u2, middle = (left + right) / 2;
  RunningBorder sides[2];
  for (const TopoDS_Edge& edge : border) {
    const double u = ImageOn(face, edge).Middle().X();
    // An edge that lies on neither of the two meridians means another kind of face, which is left
    // as it was.
    if (std::min(std::abs(u - left), std::abs(u - right)) > 1e-6) return {};
    sides[std::abs(u - left) < std::abs(u - right) ? 0 : 1].push_back(edge);
  }
  const Handle(Geom_Curve) meridian = Handle(Geom_SphericalSurface)(new Geom_SphericalSurface(ball))->UIso(middle);
  const TopoDS_Edge seam =
      EdgeAlong({meridian, -ZavMathPI / 2, ZavMathPI / 2}, poles[0], poles[1], Precision::Confusion());
  // Seen along the surface normal a forward face lies to the left of its border, so the new edge,
  // on the right of the left piece, runs up from the lower pole to the upper one. A reversed face
  // has it the other way round.
  const bool upwards = face.Orientation() != TopAbs_REVERSED;  // around the piece on the left
  std::vector<TopoDS_Face> pieces;
  for (int side : {0, 1}) {
    // The two pieces use the new edge in opposite directions, as neighbours in a shell must.
    sides[side].push_back(TopoDS::Edge(seam.Oriented(upwards == (side == 0) ? TopAbs_FORWARD : TopAbs_REVERSED)));
    // Each piece gets a sphere turned to its own middle. A face from 0 to 180 degrees is divided
    // at 90, and its pieces are centred at 45 and 135.
    const double place = side == 0 ? (left + middle) / 2 : (middle + right) / 2;
    pieces.push_back(PieceWith({sides[side]}, ball, place, isOutwards));
  }
  return ShellOf(pieces);
}

// The face on other spheres; null when its borders are not what is expected.
TopoDS_Shape Turned(const TopoDS_Face& face) {
  const gp_Sphere ball = BRepAdaptor_Surface(face, false).Sphere();
  const gp_Pnt inside = InnerPoint(face);
  // True when the normal of the face points away from the centre, so for a solid ball and not for
  // a hollow.
  const bool isOutwards = gp_Vec(ball.Location(), inside).Dot(OutwardNormal(face, inside)) > 0;
  std::vector<RunningBorder> borders;
  TopoDS_Vertex poles[2];
  for (TopExp_Explorer wire(face, TopAbs_WIRE); wire.More(); wire.Next()) {
    RunningBorder& border = borders.emplace_back();
    for (const TopoDS_Edge& edge : EachEdge(wire.Current())) {
      // Edges that stand for poles are dropped, as the pole is an ordinary point on the turned
      // sphere. The border still closes at its vertex.
      if (!BRep_Tool::Degenerated(edge)) {
        border.push_back(edge);
        continue;
      }
      const TopoDS_Vertex pole = TopExp::FirstVertex(edge);
      const gp_Vec up(ball.Location(), BRep_Tool::Pnt(pole));
      // The lower pole comes first, by the axis of the ball. DividedBetweenPoles needs this order
      // for its meridian, which runs upwards.
      poles[up.Dot(ball.Position().Direction()) > 0 ? 1 : 0] = pole;
    }
  }
  const FaceRange range(face);
  // Narrow faces may have holes, as each border goes into the one piece. Wider ones need a single
  // border and both poles.
  if (range.Turn() <= Widest)
    return ShellOf(std::vector{PieceWith(borders, ball, (range.u1 + range.u2) / 2, isOutwards)});
  if (borders.size() != 1 || poles[0].IsNull() || poles[1].IsNull()) return {};
  return DividedBetweenPoles(face, borders[0], ball, poles, isOutwards);
}

}  // namespace

bool StandsOnSeamOfBall(const FaceChanges& changes) {
  // Seams with no free place to go to do not count here, as PiecesInTheWay drops them.
  return !PiecesInTheWay(changes, false, true).empty();
}

void DivideRound(KernelResult& result, const TopoDS_Face& face, int parameter, double at) {
  // Cuts only; the seams that the surface already has stay.
  Divide(result, {face}, parameter, at);
}

// Divides the surfaces at their new places. Nothing where an old seam stays.
static std::optional<KernelResult> DividedAnew(const TopoDS_Shape& solid, const FaceGraph& graph,
                                               const std::vector<RoundPieces>& all) {
  // The graph must be that of this solid. With no pieces the answer is the solid as it is, which
  // WithSeamsAside relies on when it has just flat seams to remove.
  KernelResult result{solid};
  for (const RoundPieces& pieces : all)
    for (const int parameter : {0, 1}) {
      if (!pieces.at[parameter]) continue;
      std::vector<TopoDS_Face> faces;
      std::vector<TopoDS_Edge> seams;
      for (const int face : pieces.faces) faces.push_back(graph.Face(face));
      for (const int seam : pieces.seams[parameter]) seams.push_back(graph.Edge(seam));
      Divide(result, faces, parameter, *pieces.at[parameter]);
      const std::vector<TopoDS_Edge> needless = ImagesOf(seams, *result.history);
      // Pipes and cones go to the general merger first. What it leaves, and the seams of balls and
      // rings, go to Joined.
      if (!IsBall(faces.front()) && !IsRing(faces.front())) result.Then(JoinedAcross(result.shape, needless));
      if (const std::vector<TopoDS_Edge> left = ImagesOf(seams, *result.history); !left.empty())
        result.Then(Joined(result.shape, ImagesOf(faces, *result.history), left, parameter, *pieces.at[parameter]));
      // A single seam that stays gives up the whole result, including surfaces that were divided
      // well before.
      if (!ImagesOf(seams, *result.history).empty()) return {};
    }
  return result;
}

std::optional<KernelResult> WithSeamsAside(const FaceChanges& changes, const TopoDS_Shape& solid, bool atCorners) {
  // Keeps the change from being prepared like this again once its rules say that the seams are
  // aside.
  if (changes.rules.hasSeamsAside) return {};
  const std::vector<RoundPieces> all = PiecesInTheWay(changes, atCorners, false);
  const std::vector<TopoDS_Edge> flat = FlatSeamsInTheWay(changes);
  if (all.empty() && flat.empty()) return {};
  std::optional<KernelResult> result = DividedAnew(solid, changes.graph, all);
  // The edges are looked up in the history, as dividing the round surfaces may have replaced them.
  if (result && !flat.empty()) result->Then(JoinedAcross(result->shape, ImagesOf(flat, *result->history)));
  return result;
}

std::optional<KernelResult> WithSeamsAwayFrom(const TopoDS_Shape& solid, const FaceGraph& graph,
                                              const std::vector<TopoDS_Vertex>& corners) {
  // The faces that meet at the corners, and the links that end there. A seam is moved if it is one
  // of these links.
  std::set<int> faces, ending;
  for (const TopoDS_Vertex& corner : corners) {
    for (const int face : graph.FacesAt(corner)) faces.insert(face);
    for (const int link : graph.LinksAt(corner)) ending.insert(link);
  }
  std::set<int> known;
  std::vector<RoundPieces> all;
  for (const int face : faces) {
    if (known.contains(face) || !IsRound(graph.Face(face))) continue;
    RoundPieces pieces = PiecesAround(graph, face);
    known.insert(pieces.faces.begin(), pieces.faces.end());
    for (const int parameter : {0, 1}) {
      const auto endsHere = [&](int seam) { return ending.contains(seam); };
      if (std::ranges::none_of(pieces.seams[parameter], endsHere) || !GoOnceRound(graph, pieces, parameter)) continue;
      TakenPlaces taken(parameter);
      for (const int piece : pieces.faces)
        for (const int link : graph.LinksOf(piece))
          for (const double end : {0., 1.}) taken.Add({At(graph, link, piece, end)});
      pieces.at[parameter] = taken.FreePlace();
    }
    if (pieces.at[0] || pieces.at[1]) all.push_back(pieces);
  }
  return all.empty() ? std::nullopt : DividedAnew(solid, graph, all);
}

std::optional<KernelResult> WithPolesAside(const FaceChanges& changes, const TopoDS_Shape& solid) {
  BRepTools_ReShape exchanged;
  bool isTurned = false;
  for (int sphere : SpheresToTurn(changes)) {
    const TopoDS_Face& face = changes.graph.Face(sphere);
    const TopoDS_Shape pieces = Turned(face);
    // A ball that cannot be turned is left as it was, and the others are still exchanged.
    if (pieces.IsNull()) continue;
    exchanged.Replace(face, pieces);
    isTurned = true;
  }
  // The exchanges are gathered first and applied together, so the faces from the graph stay valid
  // throughout the loop.
  return isTurned ? std::optional(StepOf(solid, exchanged)) : std::nullopt;
}

}  // namespace kernel
