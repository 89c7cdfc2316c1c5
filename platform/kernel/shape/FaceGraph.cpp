/*
 * Numbers the faces, edges and vertices of a shape once, and answers from those tables how its
 * parts meet. A walk over the faces gives each edge that is not degenerate a link with the first
 * two faces that use it, and each face and vertex a list of its links. Whether an edge is convex
 * follows from the outward normals on both sides, compared along the edge as it runs around the
 * first face, so the orientation kept in a link matters. Searches for pieces, chains and continued
 * faces then spread from link to link. The tables may be shared between graphs and stay unchanged
 * once built.
 */
#include "FaceGraph.h"

#include <Geom_Plane.hxx>
#include <NCollection_IncAllocator.hxx>

#include "Cells.h"
#include "HalfDegree.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"
#include "ZavMathConstants.h"

inline namespace kernel {

namespace {

gp_Dir NormalOnEdge(const TopoDS_Face& face, const TopoDS_Edge& edge, double parameter) {
  TopLoc_Location location;
  const Handle(Geom_Surface)& surface = BRep_Tool::Surface(face, location);
  // A plane has the same normal everywhere, so any parameters do and the edge need not be located
  // on the face.
  if (surface->DynamicType() == STANDARD_TYPE(Geom_Plane)) return OutwardNormal(face, gp_Pnt2d(0, 0));
  return OutwardNormal(face, ParameterOn(face, edge, parameter));
}

// `edge` runs around the first face with the material on its left.
double Bend(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double parameter) {
  const gp_Dir n1 = NormalOnEdge(first, edge, parameter);
  // The second face runs along the same edge the other way. On a seam both faces are one, and only
  // the orientation tells the two sides apart.
  const gp_Dir n2 = NormalOnEdge(second, TopoDS::Edge(edge.Reversed()), parameter);
  const double cosine = n1.Dot(n2), sine = gp_Vec(n1).Crossed(gp_Vec(n2)).Magnitude();
  // With parallel normals the test below has no sign to find: equal ones mean no bend, opposite
  // ones a full fold, which counts as convex.
  if (sine < 1e-9) return cosine > 0 ? 0 : ZavMathPI;
  // This points from the edge into the first face. Where the second normal leans the same way, the
  // second face rises and the edge is concave. On top of a box, with normal (0,0,1) and an edge
  // along (1,0,0), it is (0,1,0); the wall's normal (0,-1,0) gives -1, so the bend is plus pi/2.
  const gp_Vec inwards = gp_Vec(n1).Crossed(gp_Vec(TangentAt(edge, parameter)));
  return inwards.Dot(gp_Vec(n2)) > 0 ? -std::atan2(sine, cosine) : std::atan2(sine, cosine);
}

// Goes through the edges of a face as they run around it. An explorer would take several times as long to begin.
class EdgesAround {
 public:
  explicit EdgesAround(const TopoDS_Face& face) : _Wire(face) { GoOn(); }
  bool More() const { return _Edge.More(); }
  void Next() {
    _Edge.Next();
    GoOn();
  }
  const TopoDS_Shape& Current() const { return _Edge.Value(); }

 private:
  void GoOn() {
    // `_Wire` already stands on the wire after the one that `_Edge` goes through. The loop passes
    // over wires without edges, so `More` is false only at the very end.
    for (; !_Edge.More() && _Wire.More(); _Wire.Next()) _Edge.Initialize(_Wire.Value());
  }
  TopoDS_Iterator _Wire, _Edge;
};

// The edge as it runs around the first face. Both faces are searched in step: the smaller one answers soon.
TopoDS_Edge RunningAround(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second) {
  EdgesAround one(first), other(second);
  for (; one.More() || other.More(); one.More() ? one.Next() : void(), other.More() ? other.Next() : void()) {
    if (one.More() && one.Current().IsSame(edge)) return TopoDS::Edge(one.Current());
    // What the second face holds is turned around, so that the result has the material of the
    // first face on its left, as `Bend` needs.
    if (other.More() && other.Current().IsSame(edge)) return TopoDS::Edge(other.Current().Reversed());
  }
  throw KernelFailure("the edge does not bound the faces", {edge, first, second});
}

// Takes the bend at five places, the middle first, and stops as soon as two of them contradict
// each other. An edge is smooth only if no place bends by more than the angle; one convex place
// among flat ones makes it convex.
EdgeKind KindOf(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double smoothAngle) {
  bool convex = false, concave = false;
  // Callers that leave the angle out arrive with `SmoothAngle` and are measured by `JustSmooth`;
  // so are those that pass this very value.
  if (smoothAngle == SmoothAngle) smoothAngle = JustSmooth;
  for (double fraction : {0.5, 0.04, 0.27, 0.73, 0.96}) {
    const double bend = Bend(edge, first, second, ParameterAt(edge, fraction));
    convex |= bend > smoothAngle;
    concave |= bend < -smoothAngle;
    if (convex && concave) return EdgeKind::Mixed;
  }
  return convex ? EdgeKind::Convex : concave ? EdgeKind::Concave : EdgeKind::Smooth;
}

}  // namespace

// An explorer would take several times as long.
template <class Visit>
static void VisitEdges(const TopoDS_Shape& shape, const Visit& visit) {
  // Larger kinds of shape have smaller numbers in the enumeration, so the recursion goes down from
  // compounds to wires and leaves vertices alone. An edge is visited at each use, a seam therefore
  // twice.
  for (const TopoDS_Shape& child : EachPart(shape))
    if (child.ShapeType() == TopAbs_EDGE)
      visit(TopoDS::Edge(child));
    else if (child.ShapeType() < TopAbs_EDGE)
      VisitEdges(child, visit);
}

// Edges between two faces count twice.
static size_t NbSidesOf(const TopoDS_Shape& shape) {
  // The count only sizes memory, so a guess will do: a shell of 10 faces counts as 60 sides
  // without a look at its wires.
  if (shape.IsNull() || shape.ShapeType() == TopAbs_WIRE) return shape.IsNull() ? 0 : size_t(shape.NbChildren());
  constexpr size_t UsualForFace = 6;  // to count those of a whole solid takes as long as a seventh of all else
  if (shape.ShapeType() == TopAbs_SHELL) return UsualForFace * size_t(shape.NbChildren());
  size_t sides = 0;
  for (TopoDS_Iterator child(shape, false, false); child.More(); child.Next()) sides += NbSidesOf(child.Value());
  return sides;
}

// Numbers are given in the order of first meeting. `around` grows in step with the faces, `links`
// with the edges, `atVertex` and `points` with the vertices; the maps count from 1, so an index
// less one is the place in the list.
FaceGraph::Cells::Cells(const TopoDS_Shape& shape) {
  constexpr size_t UsualEdgesAtVertex = 3;
  const size_t sides = NbSidesOf(shape);
  links.reserve(sides / 2 + 1);  // to copy them again and again takes long
  constexpr size_t SizeOfNode = 48;
  const Handle(NCollection_BaseAllocator) memory = new NCollection_IncAllocator(SizeOfNode * (sides + 10));
  // A box with its six faces counts 36 sides and gets room for 6 faces, 18 edges and 12 vertices;
  // it has 6, 12 and 8. Maps that need more still grow.
  for (const auto& [map, extent] : {std::pair(&faces, sides / 6), {&edges, sides / 2}, {&vertices, sides / 3}})
    map->Clear(memory), map->ReSize(static_cast<int>(extent));
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    const int index = faces.Add(face.Current()) - 1, known = static_cast<int>(around.size());
    if (index < known) continue;  // inside a body of several cells a face is met from both sides
    std::vector<int>& own = around.emplace_back();
    own.reserve(NbSidesOf(face.Current()));
    VisitEdges(face.Current(), [&](const TopoDS_Edge& current) {
      // Degenerate edges get no number, so no search over links ever crosses one.
      if (BRep_Tool::Degenerated(current)) return degenerate.push_back(current);
      const int link = edges.Add(current) - 1;
      if (link == static_cast<int>(links.size())) {
        Link& added = links.emplace_back();
        // The edge keeps the orientation of this use, which is why it runs around `first`.
        added.edge = current;
        added.first = index;
        // Without the edge's own orientation the vertices come as they lie on the curve, so
        // `start` and `end` do not depend on which face was met first.
        for (TopoDS_Iterator vertex(current, false); vertex.More(); vertex.Next()) {
          const int at = vertices.Add(vertex.Value()) - 1;
          if (at == static_cast<int>(atVertex.size())) {
            atVertex.emplace_back().reserve(UsualEdgesAtVertex);
            points.push_back(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Value())));
          }
          // A closed edge names its vertex twice. As links are added in order, a repeated one can
          // only be the last in the list.
          if (atVertex[at].empty() || atVertex[at].back() != link) atVertex[at].push_back(link);
          if (vertex.Value().Orientation() == TopAbs_FORWARD) added.start = at;
          if (vertex.Value().Orientation() == TopAbs_REVERSED) added.end = at;
        }
      } else if (links[link].second < 0) {
        links[link].second = index;
        if (links[link].first == index) return;  // a seam is listed once
      } else {
        // From the third use on, the link no longer names the face, but the face still lists the
        // link.
        links[link].crowded = true;
      }
      own.push_back(link);
    });
  }
}

// The ways of an edit, and the checks after it, ask again and again how the same solids hang together. Other shapes may
// still be under construction.
FaceGraph::FaceGraph(const TopoDS_Shape& shape) {
  if (shape.IsNull() || shape.ShapeType() != TopAbs_SOLID) {
    _Cells = std::make_shared<Cells>(shape);
    return;
  }
  const WorkTask task = WorkTask("FaceGraph") << shape;
  // The cast checks nothing: whatever is kept under this name must be `Cells`. Null means that
  // this solid has not been gathered yet.
  auto cells = std::static_pointer_cast<Cells>(task.Kept());
  if (!cells) task.Keep(cells = std::make_shared<Cells>(shape));
  _Cells = cells;
}

const TopoDS_Face& FaceGraph::Face(int face) const {
  return TopoDS::Face(_Cells->faces(face + 1));
}

int FaceGraph::Across(int link, int face) const {
  const Link& at = Links()[link];
  // On a seam a face is its own neighbour, so searches must remember where they have been. A third
  // face at a crowded link gets the first one.
  return at.first == face ? at.second : at.first;
}

std::set<int> FaceGraph::FacesAt(const TopoDS_Vertex& vertex) const {
  std::set<int> faces;
  for (const int link : LinksAt(vertex)) faces.insert({Links()[link].first, Links()[link].second});
  // Free borders put -1 among the faces.
  faces.erase(-1);
  return faces;
}

TopoDS_Edge FaceGraph::EdgeOn(int link, int face) const {
  const Link& at = Links()[link];
  // On a seam the first case holds, so only the way that was met first comes back.
  return at.first == face ? at.edge : TopoDS::Edge(at.edge.Reversed());
}

std::vector<int> FaceGraph::LinksAt(const TopoDS_Vertex& vertex) const {
  const int index = _Cells->vertices.FindIndex(vertex);
  // The map finds a vertex whatever its orientation, and gives 0 for one that is not in the shape;
  // that one has no links.
  return index ? _Cells->atVertex[index - 1] : std::vector<int>();
}

double BendAt(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double parameter) {
  // The given edge may have either orientation, but the sign of the bend depends on it, so the way
  // around the first face is looked up first.
  return Bend(RunningAround(edge, first, second), first, second, parameter);
}

double BendAt(const FaceGraph& graph, int link, double fraction) {
  const FaceGraph::Link& at = graph.Links()[link];
  // A free border has no second normal to compare with. Links know their running direction, so no
  // search is needed here.
  if (at.second < 0) throw KernelFailure("the edge bounds one face only", {at.edge});
  return Bend(at.edge, graph.Face(at.first), graph.Face(at.second), ParameterAt(at.edge, fraction));
}

EdgeKind KindOfEdge(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double smoothAngle) {
  return KindOf(RunningAround(edge, first, second), first, second, smoothAngle);
}

EdgeKind KindOfEdge(const FaceGraph& graph, int link, double smoothAngle) {
  const FaceGraph::Link& at = graph.Links()[link];
  if (at.second < 0) throw KernelFailure("the edge bounds one face only", {at.edge});
  return KindOf(at.edge, graph.Face(at.first), graph.Face(at.second), smoothAngle);
}

// Spreads from each face not yet seen, with `piece` as both queue and result. Each face lands in
// exactly one piece, and pieces are ordered by their lowest face number.
std::vector<std::vector<int>> PiecesOf(const FaceGraph& graph, const TopTools_MapOfShape& edges) {
  std::vector<std::vector<int>> pieces;
  std::vector<bool> seen(graph.NbFaces());
  for (int first = 0; first < graph.NbFaces(); first++) {
    if (seen[first]) continue;
    std::vector<int> piece = {first};
    seen[first] = true;
    // Goes by index, because the vector grows, and may move, while it is read.
    for (size_t i = 0; i < piece.size(); i++)
      for (const int link : graph.LinksOf(piece[i])) {
        // An edge that must not be crossed is treated like a free border.
        const int next = edges.Contains(graph.Edge(link)) ? -1 : graph.Across(link, piece[i]);
        if (next < 0 || seen[next]) continue;
        seen[next] = true;
        piece.push_back(next);
      }
    pieces.push_back(piece);
  }
  return pieces;
}

std::vector<std::vector<int>> PiecesAmong(const FaceGraph& graph, const std::vector<bool>& some) {
  TopTools_MapOfShape borders;
  // Every edge between a marked and an unmarked face becomes a barrier. Where at most two faces
  // share an edge, a piece is then marked as a whole or not at all, and its first face speaks for
  // the rest. `some` needs an entry for each face.
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && some[link.first] != some[link.second]) borders.Add(link.edge);
  std::vector<std::vector<int>> pieces = PiecesOf(graph, borders);
  std::erase_if(pieces, [&](const std::vector<int>& piece) { return !some[piece.front()]; });
  return pieces;
}

std::vector<TopoDS_Face> FacesOf(const FaceGraph& graph, const std::vector<int>& numbers) {
  std::vector<TopoDS_Face> faces;
  for (const int face : numbers) faces.push_back(graph.Face(face));
  return faces;
}

// Walks on from the end of the edge, then from its beginning with the edge reversed, and joins
// both walks in the direction of `from`.
std::vector<TopoDS_Edge> SmoothChain(const FaceGraph& graph, const TopoDS_Edge& from) {
  const int start = graph.FindLink(from);
  if (start < 0) throw KernelFailure("the edge is not part of the shape", {from});
  const auto directionAt = [](const TopoDS_Edge& edge, bool end) {  // `edge` taken forward
    // A reversed edge ends where its curve begins: with both conditions true the fraction is 0,
    // while a forward edge ends at 1.
    return TangentAt(edge, ParameterAt(edge, (edge.Orientation() == TopAbs_REVERSED) != end ? 1 : 0));
  };
  const EdgeKind kind = KindOfEdge(graph, start);
  const auto runsOn = [&](EdgeKind next) {  // an inner edge ends where an outer one begins
    return next != EdgeKind::Smooth && (next == kind || kind == EdgeKind::Smooth);
  };
  std::vector<TopoDS_Edge> chain{from};
  std::vector<bool> used(graph.Links().size(), false);
  // Both walks share these marks. On a closed chain the first walk takes everything and the second
  // finds nothing left, so no edge appears twice.
  used[start] = true;
  // Walks from the end of the last edge, and returns what follows it.
  const auto next = [&](const TopoDS_Edge& edge) -> TopoDS_Edge {
    const TopoDS_Vertex corner = TopExp::LastVertex(edge, true);
    const gp_Dir direction = directionAt(edge, true);
    for (int link : graph.LinksAt(corner)) {
      // Free borders have no kind, and asking for it would throw.
      if (used[link] || graph.Links()[link].second < 0) continue;
      // The stored orientation belongs to a face and says nothing about the walk, so both are
      // tried. The costly test of the kind comes last.
      for (TopAbs_Orientation way : {TopAbs_FORWARD, TopAbs_REVERSED}) {
        const TopoDS_Edge candidate = TopoDS::Edge(graph.Edge(link).Oriented(way));
        if (!TopExp::FirstVertex(candidate, true).IsSame(corner) ||
            !direction.IsEqual(directionAt(candidate, false), SmoothAngle) || !runsOn(KindOfEdge(graph, link)))
          continue;
        used[link] = true;
        return candidate;
      }
    }
    return {};
  };
  for (TopoDS_Edge edge = next(chain.back()); !edge.IsNull(); edge = next(chain.back())) chain.push_back(edge);
  std::vector<TopoDS_Edge> before{TopoDS::Edge(from.Reversed())};
  for (TopoDS_Edge edge = next(before.back()); !edge.IsNull(); edge = next(before.back())) before.push_back(edge);
  std::vector<TopoDS_Edge> result;
  // The second walk ran backwards, so it is read from its far end with each edge turned. Index 0
  // is `from` itself, which the chain already holds.
  for (size_t i = before.size() - 1; i > 0; --i) result.push_back(TopoDS::Edge(before[i].Reversed()));
  result.insert(result.end(), chain.begin(), chain.end());
  return result;
}

std::vector<TopoDS_Face> ContinuedFace(const FaceGraph& graph, const TopoDS_Face& face) {
  const int start = graph.FindFace(face);
  if (start < 0) throw KernelFailure("the face is not part of the shape", {face});
  std::vector<int> found{start};
  // Each candidate is compared with the given face, not with the neighbour it was reached from, so
  // small deviations do not add up. Faces on the same surface that are cut off by others are not
  // found.
  for (size_t i = 0; i < found.size(); ++i)
    for (const int next : graph.NeighboursOf(found[i]))
      if (next >= 0 && std::ranges::find(found, next) == found.end() && OnSameSurface(face, graph.Face(next)))
        found.push_back(next);
  return FacesOf(graph, found);
}

std::vector<TopoDS_Face> FacesIn(const TopoDS_Shape& shape) {
  const TopTools_IndexedMapOfShape map = CellsIn(shape, TopAbs_FACE);
  std::vector<TopoDS_Face> faces;
  for (int i = 1; i <= map.Extent(); ++i) faces.push_back(TopoDS::Face(map(i)));
  return faces;
}

std::vector<TopoDS_Edge> FreeEdges(const TopoDS_Shape& shape) {
  const FaceGraph graph(shape);
  std::vector<TopoDS_Edge> edges;
  // Seams name their face twice and so do not count as free.
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second < 0) edges.push_back(link.edge);
  return edges;
}

std::vector<TopoDS_Shape> Lumps(const TopoDS_Shape& shape) {
  std::vector<TopoDS_Shape> lumps;
  // The first kind that occurs wins: of a compound with a solid and a loose face, only the solid
  // is returned.
  for (TopAbs_ShapeEnum kind : {TopAbs_SOLID, TopAbs_SHELL, TopAbs_FACE, TopAbs_WIRE, TopAbs_EDGE}) {
    for (TopExp_Explorer part(shape, kind); part.More(); part.Next()) lumps.push_back(part.Current());
    if (!lumps.empty()) break;
  }
  return lumps;
}

}  // namespace kernel
