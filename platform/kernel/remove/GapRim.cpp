/*
 * Walks along the border between removed faces and the faces that stay, and then answers questions
 * about the surfaces there. The constructor gathers the edges where the two sides meet, cuts the
 * wires they lie in into halves, and follows these from face to face until each walk is back where
 * it began. Loops and halves refer to each other by index, as both lists grow during the walk. The
 * geometric answers are worked out when first asked for and kept in maps, partly also beyond this
 * object through WorkTask, since a search repeats its questions.
 */
#include "GapRim.h"

#include <Geom_ConicalSurface.hxx>
#include <Precision.hxx>

#include "CrossingKernel.h"
#include "EditEffort.h"
#include "FaceBorderKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double SAME_SURFACE = 1e-7;
constexpr size_t LONGEST_CYCLE = 1000;

}  // namespace

// Where one walk fails, the cycles found before it go too, so a caller sees either the whole rim
// or an empty list.
GapRim::GapRim(const FaceNet& net, const std::vector<int>& removed)
    : _Net(net), _Removed(removed.begin(), removed.end()) {
  if (!Read()) _Cycles.clear();
}

int GapRim::LoopOf(int face, const TopoDS_Shape& edge) {
  // Loops known already come first: to add a wire twice would give its edges two sets of halves,
  // and a walk might not find back to its start.
  for (size_t i = 0; i < _Loops.size(); i++)
    if (_Loops[i].face == face && FindHalf(int(i), edge) != NONE) return int(i);
  for (const TopoDS_Wire& wire : EachPart<TopoDS_Wire>(_Net.Face(face).Oriented(TopAbs_FORWARD)))
    for (const TopoDS_Shape& each : EachPart(wire))
      if (each.IsSame(edge)) return AddLoop(face, wire);
  return NONE;
}

// The halves of a loop lie side by side, and the last one leads back to the first: with first 10
// and count 3 they run 10, 11, 12, 10. The loop itself is added after them, because they take the
// size of the list before that as its index.
int GapRim::AddLoop(int face, const TopoDS_Wire& wire) {
  const RunningEdges edges = RunningEdgesOf(_Net.Face(face), wire);
  if (edges.empty()) return NONE;
  const Loop loop{face, wire, int(_Halves.size()), int(edges.size())};
  for (int i = 0; i < loop.count; i++) {
    const bool gone = _Removed.contains(_Net.Across(edges[i], face));
    _Halves.push_back({edges[i], int(_Loops.size()), loop.first + (i + 1) % loop.count, gone});
  }
  _Loops.push_back(loop);
  return int(_Loops.size()) - 1;
}

int GapRim::FindHalf(int loop, const TopoDS_Shape& edge) const {
  // IsSame ignores the orientation, so an edge is found whichever way it runs in this loop. If it
  // occurs twice, the first half is the answer.
  for (int i = _Loops[loop].first; i < _Loops[loop].first + _Loops[loop].count; i++)
    if (_Halves[i].edge.IsSame(edge)) return i;
  return NONE;
}

int GapRim::Before(int half) const {
  const Loop& loop = _Loops[_Halves[half].loop];
  // Adding count - 1 instead of taking off 1 keeps the remainder from getting negative: with first
  // 10 and count 3, half 10 gives 2 % 3, which is half 12.
  return loop.first + (half - loop.first + loop.count - 1) % loop.count;
}

bool GapRim::Read() {
  std::vector<int> starts;
  for (int removed : _Removed)
    for (const TopoDS_Edge& edge : EachEdge(_Net.Face(removed))) {
      const int face = _Net.Across(edge, removed);
      if (face == NONE || _Removed.contains(face)) continue;
      const int loop = LoopOf(face, edge);
      if (loop == NONE) return false;
      starts.push_back(FindHalf(loop, edge));
    }
  std::set<int> seen;
  // A walk marks the halves of all its runs. For a strip with four different faces around it, the
  // first start yields one cycle of four stretches, and the other three starts are skipped.
  for (int start : starts)
    if (!seen.contains(start) && !Follow(start, seen)) return false;
  return !_Cycles.empty();
}

bool GapRim::Follow(int start, std::set<int>& seen) {
  Cycle cycle;
  const int face = _Loops[_Halves[start].loop].face;
  int first = start;  // back to the first half of the run
  // The count bounds the way back, as a loop that goes as a whole has no half that stays to stop
  // at.
  for (int i = 0; i < _Loops[_Halves[start].loop].count; i++) {
    const int before = Before(first);
    if (!_Halves[before].gone) break;
    first = before;
  }
  if (_Halves[Before(first)].gone) {  // the whole loop goes
    Stretch stretch{face};
    // The empty run lets the first turn through, where half still equals start. Arrive and leave
    // remain NONE, by which GapSearch knows that there are no side edges to make fronts of.
    for (int half = start; stretch.run.empty() || half != start; half = _Halves[half].next) stretch.run.push_back(half);
    seen.insert(stretch.run.begin(), stretch.run.end());
    cycle.push_back(stretch);
    _Cycles.push_back(cycle);
    return true;
  }
  int arrive = Before(first);
  const int begin = arrive;
  do {
    // The run stays empty where a face touches the gap in a corner only: then the half after the
    // arriving one stays and is at once the leaving one.
    Stretch stretch{_Loops[_Halves[arrive].loop].face, arrive};
    int half = _Halves[arrive].next;
    for (; _Halves[half].gone; half = _Halves[half].next) stretch.run.push_back(half);
    seen.insert(stretch.run.begin(), stretch.run.end());
    stretch.leave = half;
    cycle.push_back(stretch);
    const TopoDS_Edge edge = _Halves[half].edge;  // further loops move the halves
    const int other = _Net.Across(edge, stretch.face);
    if (other == NONE || other == stretch.face) return false;
    const int loop = LoopOf(other, edge);
    if (loop == NONE) return false;
    // The edge by which one face leaves the gap is the one by which the next face arrives at it.
    arrive = FindHalf(loop, edge);
    // Ends a walk that does not come back to its beginning, which would otherwise go on for good.
    if (cycle.size() > LONGEST_CYCLE) return false;
  } while (arrive != begin);
  _Cycles.push_back(cycle);
  return true;
}

// Those of free forms take long, and an edit tries to close the same gap again and again.
template <class Answer, class Find>
static Answer RememberedUnless(bool isQuick, const WorkTask& task, const Find& find) {
  constexpr size_t Most = 1000;
  if (isQuick) return find();
  if (const auto known = std::static_pointer_cast<Answer>(task.Kept())) return *known;
  const auto answer = std::make_shared<Answer>(find());
  // What was found while the effort ran out is still returned, but not kept for later edits.
  if (!EditEffort::IsSpent()) task.Keep(answer, Most);
  return *answer;
}

static bool IsSimple(const Handle(Geom_Surface) & surface) {
  return surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface));
}

// Beyond its tip a cone goes on as another one, which the face never reaches.
bool GapRim::IsBeyondTip(int face, const gp_Pnt& point) const {
  const auto cone = Handle(Geom_ConicalSurface)::DownCast(SurfaceOf(face));
  if (cone.IsNull()) return false;
  const gp_Pnt tip = cone->Apex();
  const gp_Vec axis(cone->Axis().Direction());
  // Multiplies the heights of both points over the tip: 2 and 3 give 6, the same side, 2 and -3
  // give -6, beyond it. The tip itself gives 0 and counts as within reach.
  return gp_Vec(tip, point) * axis * (gp_Vec(tip, InnerPoint(_Net.Face(face))) * axis) < -SAME_SURFACE;
}

// Closed curves do not run through the tip; endless ones may.
bool GapRim::IsBeyondTip(int face, const Handle(Geom_Curve) & curve) const {
  const double first = curve->FirstParameter(), last = curve->LastParameter();
  return !Precision::IsInfinite(first) && !Precision::IsInfinite(last) &&
         IsBeyondTip(face, curve->Value((first + last) / 2));
}

const std::vector<Handle(Geom_Curve)>& GapRim::Crossings(int a, int b) const {
  const auto key = std::minmax(a, b);
  auto found = _Crossings.find(key);
  if (found == _Crossings.end()) {
    const Handle(Geom_Surface)& one = SurfaceOf(a), &other = SurfaceOf(b);
    WorkTask task("Crossings");
    task << Handle(Standard_Transient)(one) << Handle(Standard_Transient)(other);
    if (IsSimple(one) || IsSimple(other))  // else they end by themselves
      for (const gp_Pnt& corner : {Region().CornerMin(), Region().CornerMax()})
        task << corner.X() << corner.Y() << corner.Z();
    const auto find = [&] {
      std::vector<Handle(Geom_Curve)> curves = CrossingsOf(one, other, Region());
      for (Handle(Geom_Curve) & curve : curves) curve = GoingRound(curve);
      return curves;
    };
    const bool isQuick = IsSimple(one) && IsSimple(other);
    auto curves = RememberedUnless<std::vector<Handle(Geom_Curve)>>(isQuick, task, find);
    // Sorted out only after remembering: the task knows just the surfaces and the region, while
    // the side of the tip depends on the face. The remembered list stays whole, as this is a copy.
    std::erase_if(curves, [&](const auto& curve) { return IsBeyondTip(a, curve) || IsBeyondTip(b, curve); });
    found = _Crossings.emplace(key, curves).first;
  }
  return found->second;
}

// The search asks for the same few again and again, and free-form ones take long.
const std::vector<double>& GapRim::Crossings(const Handle(Geom_Curve) & curve, int face) const {
  auto [found, isNew] = _Piercings.try_emplace(std::pair(curve, face));
  if (!isNew) return found->second;
  const Handle(Geom_Surface)& surface = SurfaceOf(face);
  const WorkTask task = WorkTask("Piercings")
                        << Handle(Standard_Transient)(curve) << Handle(Standard_Transient)(surface);
  const auto find = [&] { return CrossingsOf(curve, surface); };
  // Only the surface decides here: crossings of a free-form curve with a plane count as quick and
  // are not remembered beyond this object.
  found->second = RememberedUnless<std::vector<double>>(IsSimple(surface), task, find);
  std::erase_if(found->second, [&](double at) { return IsBeyondTip(face, curve->Value(at)); });
  return found->second;
}

const Handle(Geom_Surface) & GapRim::SurfaceOf(int face) const {
  // Entries of a map stay in place when others are added, so a reference handed out before remains
  // good.
  Handle(Geom_Surface)& surface = _Surfaces[face];
  if (surface.IsNull()) surface = WholeSurfaceOf(_Net.Face(face));
  return surface;
}

bool GapRim::SameSurfaces(int a, int b) const {
  if (a == b) return true;
  const auto key = std::minmax(a, b);
  const auto found = _Same.find(key);
  if (found != _Same.end()) return found->second;
  return _Same[key] = OnSameSurface(_Net.Face(a), _Net.Face(b), SAME_SURFACE);
}

// Wide enough around the gap for whatever closes it.
const Bnd_Box& GapRim::Region() const {
  if (!_Region.IsVoid()) return _Region;
  for (int removed : _Removed)
    for (const TopoDS_Vertex& vertex : EachVertex(_Net.Face(removed))) _Region.Add(BRep_Tool::Pnt(vertex));
  // Vertices that span 3 by 4 by 0 have a diagonal of 5, so the box grows by 15 on each side, to
  // 33 by 34 by 30.
  _Region.Enlarge(3 * std::sqrt(_Region.SquareExtent()));
  return _Region;
}

// Seen as a strip. An edit tries to take the same faces off again and again.
static double WidthOf(const TopoDS_Face& face) {
  constexpr size_t Most = 500;
  const WorkTask task = WorkTask("WidthOf") << face;
  if (const auto known = std::static_pointer_cast<double>(task.Kept())) return *known;
  double around = 0;
  for (const TopoDS_Edge& edge : EachEdge(face)) around += MeasureLength(edge).amount;
  // For a long strip this comes close to its shorter side: 100 by 2 gives 2 * 200 / 204, about
  // 1.96. A square of 10 gives only 5.
  const double width = around > 0 ? 2 * RoughAreaOf(face) / around : 0;
  task.Keep(std::make_shared<double>(width), Most);
  return width;
}

double GapRim::Width() const {
  if (_Width >= 0) return _Width;
  _Width = 0;
  for (int removed : _Removed) _Width = std::max(_Width, WidthOf(_Net.Face(removed)));
  return _Width;
}

// A round between low walls is a strip that runs around their corner: it is as broad as it reaches around.
double GapRim::Breadth() const {
  double breadth = Width();
  for (const int removed : _Removed) {
    const TopoDS_Face& face = _Net.Face(removed);
    if (const BRepAdaptor_Surface surface(face, false); surface.GetType() == GeomAbs_Cylinder) {
      const FaceRange range(face);
      // A quarter round of radius 4 is about 6.28 broad, even if it is only 1 long and its width
      // therefore small.
      breadth = std::max(breadth, surface.Cylinder().Radius() * (range.u2 - range.u1));
      continue;
    }
    std::vector<double> sides, ends;
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      const int beside = _Net.Across(edge, removed);
      if (beside == NONE || BRep_Tool::Degenerated(edge)) continue;
      const bool isSide = KindOfEdge(edge, face, _Net.Face(beside)) == EdgeKind::Smooth;
      (isSide ? sides : ends).push_back(MeasureLength(edge).amount);
    }
    // Two smooth sides of length 1 between sharp ends of 5 and 6 give a breadth of at least 6.
    // Where the ends are not both longer than the sides, the width stands.
    if (sides.size() == 2 && ends.size() == 2 && std::ranges::min(ends) > std::ranges::max(sides))
      breadth = std::max(breadth, std::ranges::max(ends));
  }
  return breadth;
}

bool GapRim::AreNeighbours(int a, int b) const {
  for (const TopoDS_Edge& edge : EachEdge(_Net.Face(a)))
    if (_Net.Across(edge, a) == b) return true;
  return false;
}

// Points on the old border of a face, beside the gap.
const std::vector<gp_Pnt>& GapRim::SamplesOf(int face) const {
  std::vector<gp_Pnt>& samples = _Samples[face];
  if (!samples.empty()) return samples;
  for (const Half& half : _Halves) {
    // Faces without a half that goes get no samples; the measures in GapSearch leave such a face
    // out.
    if (!half.gone || _Loops[half.loop].face != face) continue;
    const BRepAdaptor_Curve curve(half.edge);
    for (double share : {0., 0.2, 0.4, 0.6, 0.8, 1.})
      samples.push_back(curve.Value(curve.FirstParameter() + (curve.LastParameter() - curve.FirstParameter()) * share));
  }
  return samples;
}

}  // namespace kernel
