// Where all faces are in order but for borders that cross, as beside engraved letters that a side gets over: their
// necks close.

#include <BRepTools_ReShape.hxx>
#include <Geom2d_Curve.hxx>
#include <TopoDS_Iterator.hxx>
#include <numbers>

#include "BordersKernel.h"
#include "CompoundKernel.h"
#include "KernelBasics.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "Reintersection.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// From one border of a face to another. The places are on the curves of these.
struct NeckEnd {
  TopoDS_Face face;
  TopoDS_Edge borders[2];
  double at[2];
};

// Each neck as a face of its own, between two of its ends: what is there afterwards can do without.
struct NecksApart {
  KernelResult result;
  std::vector<TopoDS_Face> necks;  // none where the ends don't belong together in pairs
};

class Division {
 public:
  Division(const TopoDS_Shape& solid, const std::vector<NeckEnd>& ends);
  NecksApart Apply();

 private:
  struct Seam {
    TopoDS_Edge edge;
    TopoDS_Vertex ends[2];
  };
  struct Loop {
    TopoDS_Wire wire;
    std::set<int> seams;
    double area = 0;  // negative for a hole
  };

  Corner CornerOn(const NeckEnd& end, int side);
  void AddSeam(const NeckEnd& end);
  void DivideBorders();
  std::vector<TopoDS_Edge> BorderOf(const TopoDS_Shape& wire) const;
  std::vector<Loop> LoopsOf(const TopoDS_Face& face) const;
  void DivideFace(const TopoDS_Face& face);

  const TopoDS_Shape _Solid;
  const FaceGraph _Graph;
  std::map<int, std::map<double, TopoDS_Vertex>> _Cuts;  // of edges
  std::map<int, std::vector<TopoDS_Edge>> _Pieces;       // along its curve
  std::map<int, std::vector<Seam>> _Seams;               // of faces
  BRepTools_ReShape _Exchanged;
  std::vector<TopoDS_Face> _Necks;
  size_t _Expected = 0;
};

Division::Division(const TopoDS_Shape& solid, const std::vector<NeckEnd>& ends)
    : _Solid(solid), _Graph(solid), _Expected(ends.size() / 2) {
  for (const NeckEnd& end : ends) AddSeam(end);
  DivideBorders();
}

Corner Division::CornerOn(const NeckEnd& end, int side) {
  double first = 0, last = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(end.borders[side], first, last);
  const Corner corner = NewCorner(curve->Value(end.at[side]));
  BRep_Builder().UpdateVertex(corner.next, BRep_Tool::Tolerance(end.borders[side]));
  _Cuts[_Graph.FindLink(end.borders[side])][end.at[side]] = corner.next;
  return corner;
}

void Division::AddSeam(const NeckEnd& end) {
  const int face = _Graph.FindFace(end.face);
  const auto placeOf = [&](int side) {
    double first = 0, last = 0;
    return BRep_Tool::CurveOnSurface(end.borders[side], end.face, first, last)->Value(end.at[side]);
  };
  const gp_Pnt2d from = placeOf(0), to = placeOf(1);
  TopLoc_Location location;
  const Handle(Geom_Surface) own = BRep_Tool::Surface(end.face, location), surface = BRep_Tool::Surface(end.face);
  const CurvePiece piece = CurveThrough([&](double share) {
    const gp_Pnt2d at = from.Translated(gp_Vec2d(from, to) * share);
    return surface->Value(at.X(), at.Y());
  });
  const Corner corners[2] = {CornerOn(end, 0), CornerOn(end, 1)};
  const TopoDS_Edge edge = EdgeBetween(piece, corners[0], corners[1]);
  const Sheet sheet(surface);
  if (sheet.Type() != GeomAbs_Plane)
    AddImage(edge, ImageOn(sheet, piece, from.Translated(gp_Vec2d(from, to) / 2)), own, location);
  AdmitDeviation(edge);
  _Seams[face].push_back({edge, {corners[0].next, corners[1].next}});
}

void Division::DivideBorders() {
  const BRep_Builder builder;
  for (const auto& [link, cuts] : _Cuts) {
    const TopoDS_Edge edge = TopoDS::Edge(_Graph.Links()[link].edge.Oriented(TopAbs_FORWARD));
    double first = 0, last = 0;
    BRep_Tool::Range(edge, first, last);
    TopoDS_Vertex from = TopExp::FirstVertex(edge);
    const auto add = [&](double end, const TopoDS_Vertex& to) {
      TopoDS_Edge piece = TopoDS::Edge(edge.EmptyCopied());
      builder.Add(piece, from.Oriented(TopAbs_FORWARD));
      builder.Add(piece, to.Oriented(TopAbs_REVERSED));
      builder.Range(piece, first, end);
      _Pieces[link].push_back(piece);
      first = end, from = to;
    };
    for (const auto& [at, corner] : cuts) add(at, corner);
    add(last, TopExp::LastVertex(edge));
    TopoDS_Wire all;
    builder.MakeWire(all);
    for (const TopoDS_Edge& piece : _Pieces[link]) builder.Add(all, piece);
    _Exchanged.Replace(edge, all);
  }
}

// One edge after the other, with the pieces of those that are divided.
std::vector<TopoDS_Edge> Division::BorderOf(const TopoDS_Shape& wire) const {
  std::vector<TopoDS_Edge> border;
  for (TopoDS_Iterator it(wire); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Value());
    const auto pieces = _Pieces.find(_Graph.FindLink(edge));
    if (pieces == _Pieces.end()) {
      border.push_back(edge);
      continue;
    }
    std::vector<TopoDS_Edge> along = pieces->second;
    if (edge.Orientation() == TopAbs_REVERSED) std::ranges::reverse(along);
    for (const TopoDS_Edge& piece : along) border.push_back(TopoDS::Edge(piece.Oriented(edge.Orientation())));
  }
  return border;
}

// What the seams make of the borders of a face: whoever comes to one turns off along it.
std::vector<Division::Loop> Division::LoopsOf(const TopoDS_Face& face) const {
  struct Step {
    TopoDS_Edge edge;
    int seam = -1;
    size_t next = 0;  // unless a seam leads away
    bool isDone = false;
  };
  std::vector<Step> steps;
  for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) {
    const std::vector<TopoDS_Edge> border = BorderOf(wire.Value());
    const size_t start = steps.size();
    for (size_t i = 0; i < border.size(); i++) steps.push_back({border[i], -1, start + (i + 1) % border.size()});
  }
  const size_t borders = steps.size();
  const auto found = _Seams.find(_Graph.FindFace(face));
  for (size_t seam = 0; found != _Seams.end() && seam < found->second.size(); seam++)
    for (const TopAbs_Orientation way : {TopAbs_FORWARD, TopAbs_REVERSED})
      steps.push_back({TopoDS::Edge(found->second[seam].edge.Oriented(way)), int(seam)});
  const auto startingAt = [&](const TopoDS_Vertex& corner, size_t from, size_t to) {
    while (from < to && !TopExp::FirstVertex(steps[from].edge, true).IsSame(corner)) from++;
    return from;
  };
  const auto after = [&](const Step& step) {
    const TopoDS_Vertex end = TopExp::LastVertex(step.edge, true);
    if (step.seam >= 0) return startingAt(end, 0, borders);
    const size_t seam = startingAt(end, borders, steps.size());
    return seam < steps.size() ? seam : step.next;
  };
  std::vector<Loop> loops;
  const BRep_Builder builder;
  for (size_t first = 0; first < steps.size(); first++) {
    if (steps[first].isDone) continue;
    Loop loop;
    builder.MakeWire(loop.wire);
    for (size_t i = first; !steps[i].isDone; i = after(steps[i])) {
      steps[i].isDone = true;
      builder.Add(loop.wire, steps[i].edge);
      if (steps[i].seam >= 0) loop.seams.insert(steps[i].seam);
    }
    loop.wire.Closed(true);
    loop.area = Border(face, loop.wire).Area();
    loops.push_back(std::move(loop));
  }
  return loops;
}

void Division::DivideFace(const TopoDS_Face& given) {
  const TopoDS_Face face = TopoDS::Face(given.Oriented(TopAbs_FORWARD));
  std::vector<Loop> loops = LoopsOf(face);
  std::ranges::stable_sort(loops, {}, &Loop::area);  // holes first
  const auto outline = std::ranges::find_if(loops, [](const Loop& loop) { return loop.area > 0; });
  std::vector<TopoDS_Face> pieces;
  std::vector<Border> outlines;
  const BRep_Builder builder;
  std::set<int> parted;
  for (auto loop = outline; loop != loops.end(); ++loop) {
    TopoDS_Face piece = TopoDS::Face(face.EmptyCopied());
    builder.Add(piece, loop->wire);
    pieces.push_back(piece);
    outlines.emplace_back(face, loop->wire);
    const bool isNeck =
        loop->seams.size() == 2 && std::ranges::none_of(loop->seams, [&](int seam) { return parted.contains(seam); });
    if (!isNeck) continue;
    parted.insert(loop->seams.begin(), loop->seams.end());
    _Necks.push_back(piece);
  }
  for (auto hole = loops.begin(); hole != outline; ++hole) {
    const gp_Pnt2d start = Border(face, hole->wire).Start();
    const auto around =
        std::ranges::find_if(outlines, [&](const Border& border) { return border.TurnsAround(start) > 0; });
    if (around == outlines.end()) throw KernelFailure("A hole lies outside of its face.", {face});
    builder.Add(pieces[around - outlines.begin()], hole->wire);
  }
  _Exchanged.Replace(face, pieces.size() == 1 ? TopoDS_Shape(pieces[0]) : CompoundOf(pieces));
}

NecksApart Division::Apply() {
  std::set<int> faces;
  for (const auto& [link, cuts] : _Cuts) faces.insert({_Graph.Links()[link].first, _Graph.Links()[link].second});
  for (const int face : faces) DivideFace(_Graph.Face(face));
  if (_Necks.size() != _Expected) return {};
  return {StepOf(_Solid, _Exchanged), _Necks};
}

// The ends of the necks that close, on the borders as they were. Nothing where others than these have changed there.
std::vector<NeckEnd> NecksThatClose(const FaceChanges& changes, const Reshaping& work) {
  std::vector<NeckEnd> ends;
  for (const int face : work.crossed) {
    const TopoDS_Face& old = changes.graph.Face(face);
    const auto before = [&](const TopoDS_Edge& edge) {
      for (const int link : changes.graph.LinksOf(face)) {
        const TopoDS_Edge& known = changes.Link(link).edge;
        const TopoDS_Shape* next = work.Next().Seek(known);
        if (next ? next->IsSame(edge) : known.IsSame(edge)) return changes.graph.EdgeOn(link, face);
      }
      return TopoDS_Edge();
    };
    for (const BorderCrossing& crossing : BorderCrossingsOf(TopoDS::Face(work.Next().Find(old)))) {
      NeckEnd end{old, {}, {}};
      for (const int side : {0, 1}) {
        end.borders[side] = before(crossing.edges[side]);
        if (end.borders[side].IsNull()) return {};
        double first = 0, last = 0, from = 0, to = 0;
        BRep_Tool::Range(crossing.edges[side], first, last);
        BRep_Tool::Range(end.borders[side], from, to);
        end.at[side] = std::lerp(from, to, (crossing.at[side] - first) / (last - first));
      }
      ends.push_back(end);
    }
  }
  return ends;
}

// The edges between the halves of a ring.
std::vector<TopoDS_Edge> SeamsOf(const FaceGraph& graph, const std::set<int>& faces) {
  std::vector<TopoDS_Edge> seams;
  for (const int face : faces)
    for (const int link : graph.LinksOf(face))
      if (!IsFlat(graph.Face(face)) && OnSameSurface(graph.Face(face), graph.Face(graph.Across(link, face))))
        seams.push_back(graph.Links()[link].edge);
  return seams;
}

}  // namespace

std::optional<KernelResult> Reintersection::WithNecksClosed() {
  constexpr size_t MostEnds = 16;
  constexpr double NearlyRound = 1.99 * std::numbers::pi;  // as a ring that is open now was before
  if (IsOpen() || !_Gone.empty() || !_Work.LostCorners().empty() || _Work.crossed.empty()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    const std::vector<NeckEnd> ends = NecksThatClose(changes, _Work);
    if (ends.empty() || ends.size() > MostEnds || ends.size() % 2 == 1) return {};
    const NecksApart divided = Division(_Solid, ends).Apply();
    if (divided.necks.empty()) return {};
    std::optional<KernelResult> closed = ChangedAlike(divided.result, [&](Reintersection& closing) {
      std::set<int> touched;
      return std::ranges::all_of(
          divided.necks, [&](const TopoDS_Face& neck) { return closing.Swallow(closing.FaceOf(neck), touched); });
    });
    if (!closed) return {};
    const std::vector<TopoDS_Edge> seams = ImagesOf(SeamsOf(changes.graph, _Work.crossed), *closed->history);
    if (!seams.empty()) closed->Then(WithoutSeams(closed->shape, seams, NearlyRound));
    return closed;
  });
}

}  // namespace kernel
