#include "ReliefKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepTools.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopTools_HSequenceOfShape.hxx>
#include <gp_Lin.hxx>
#include <map>
#include <set>

#include "CompoundKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GroupsKernel.h"
#include "InsideKernel.h"
#include "OrNoneKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "RaysKernel.h"
#include "SeenAlongKernel.h"
#include "SeenPartsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr std::size_t Many = 110;  // features
constexpr double Apart = 1e-4;     // mm: heights that differ by less are one

class Relief {
 public:
  Relief(const FaceGraph& graph, const gp_Dir& direction) : _Graph(graph), _Direction(direction) {
    for (int face = 0; face < graph.NbFaces(); ++face)
      if (const SurfaceForm form = FormOf(graph.Face(face));
          form.kind == SurfaceKind::Cylinder && form.frame.Direction().IsParallel(direction, SmoothAngle))
        _RoundWalls.emplace_back(gp_Ax2(form.frame.Location(), direction), form.radius);
  }

  std::vector<Extrusion> Tell() {
    if (!FindEnds()) return {};
    std::vector<double> levels;
    for (const End& end : _Ends)
      for (const double height : {end.low, end.high}) levels.push_back(height);
    std::ranges::sort(levels);
    const auto same = [](double a, double b) { return b - a <= Apart; };
    levels.erase(std::unique(levels.begin(), levels.end(), same), levels.end());
    for (std::size_t i = levels.size() - 1; i > 0; --i) levels.push_back((levels[i] + levels[i - 1]) / 2);
    const auto isFew = [&](double level) {  // steps
      std::size_t count = 0;
      for (const End& end : _Ends) count += (end.high - level > Apart) + (level - end.low > Apart);
      return count <= Many;
    };
    if (std::ranges::none_of(levels, isFew)) return {};
    AddSharedPlaces();
    LookAlongLines();
    std::optional<Plan> best;
    for (const double level : levels)
      if (std::optional<Plan> plan = PlanFrom(level); plan && (!best || plan->cost < best->cost)) best = plan;
    if (!best || best->steps.size() > Many) return {};
    std::vector<Extrusion> features;
    for (const Step& step : best->steps) features.push_back(Swept(step, best->level));
    return features;
  }

 private:
  using Part = SeenPart;
  struct End {
    std::vector<Part> parts;  // that hang together
    bool isUp = false;
    double low = 0, high = 0;
    TopoDS_Wire border = {};
    std::vector<TopoDS_Wire> windows = {};          // that its profile has
    TopoDS_Face profile = {};                       // of a window that is taken out again
    std::shared_ptr<const FlatRegion> region = {};  // the same
    bool isFilled = false;                          // has such windows
  };
  struct Step {  // from the level up to an end, or down to it
    int end;
    bool isAbove, adds;
    int turn = 0;
  };
  struct Plan {
    double level, cost;
    std::vector<Step> steps;
  };
  struct Crossing {
    double height;
    int end;
  };
  using Line = std::vector<Crossing>;  // from below

  // Parts that hang together are one end: fewer have to be built, and nothing has to be cut where free forms run on
  // into each other. Unless one stands above another one, as those of a step do.
  bool FindEnds() {
    const std::vector<Part> parts = PartsSeenAlong(_Graph, _Direction);
    if (parts.empty()) return false;
    const SeenEnds ends = EndsOf(parts, _Direction);
    const auto addEach = [&](Groups groups, const std::vector<int>& among) {
      std::map<int, std::vector<Part>> own;
      for (const int part : among) own[groups.Find(part)].push_back(parts[part]);
      return std::ranges::all_of(own, [&](const auto& end) { return OrNone([&] { return AddEnd(end.second); }); });
    };
    return std::ranges::all_of(Groups(ends.most).Members(), [&](const std::vector<int>& members) {
      return addEach(ends.most, members) || addEach(ends.least, members);
    });
  }

  // The outer border of some faces first.
  std::vector<TopoDS_Wire> BordersOf(const std::vector<Part>& parts) const {
    if (parts.size() == 1) {
      std::vector<TopoDS_Wire> borders{OuterWireOf(parts[0].face)};
      for (TopoDS_Iterator wire(parts[0].face); wire.More(); wire.Next())
        if (wire.Value().ShapeType() == TopAbs_WIRE && !wire.Value().IsSame(borders[0]))
          borders.push_back(TopoDS::Wire(wire.Value()));
      return borders;
    }
    std::vector<TopoDS_Face> faces;
    for (const Part& part : parts) faces.push_back(part.face);
    Handle(TopTools_HSequenceOfShape) edges = new TopTools_HSequenceOfShape, wires;
    for (const TopoDS_Edge& edge : FreeEdges(CompoundOf(faces))) edges->Append(edge);
    ShapeAnalysis_FreeBounds::ConnectEdgesToWires(edges, 0, true, wires);
    std::vector<std::pair<double, TopoDS_Wire>> sized;
    for (const TopoDS_Shape& wire : *wires)
      sized.emplace_back(MeasureArea(Flat(TopoDS::Wire(wire), 0)).amount, TopoDS::Wire(wire));
    std::ranges::sort(sized, std::greater(), [](const auto& one) { return one.first; });
    std::vector<TopoDS_Wire> borders;
    for (const auto& [area, wire] : sized) borders.push_back(wire);
    return borders;
  }

  bool AddEnd(const std::vector<Part>& parts) {
    std::vector<TopoDS_Face> faces;
    for (const Part& part : parts) faces.push_back(part.face);
    const bool isUp = parts[0].isUp;
    const auto [low, high] = ExtentOf(faces, gp::Origin(), _Direction);
    const std::vector<TopoDS_Wire> borders = BordersOf(parts);
    End end{parts, isUp, low, high, borders.at(0)};
    // A profile has no window that touches another border: such ones are filled and taken out again.
    std::vector<gp_Pnt> corners;
    const auto touches = [&](const TopoDS_Shape& border) {
      bool does = false;
      const std::size_t before = corners.size();
      for (const TopoDS_Edge& edge : EachEdge(border)) {
        const gp_Pnt corner = PointAt(edge, 0.);
        does = does || std::any_of(corners.begin(), corners.begin() + static_cast<std::ptrdiff_t>(before),
                                   [&](const gp_Pnt& other) { return other.Distance(corner) <= SameCorner; });
        corners.push_back(corner);
      }
      return does;
    };
    touches(borders[0]);
    std::vector<TopoDS_Wire> apart;
    for (std::size_t i = 1; i < borders.size(); ++i) (touches(borders[i]) ? apart : end.windows).push_back(borders[i]);
    if (!apart.empty() && IsFree(parts)) return false;
    end.isFilled = !apart.empty();
    if (parts.size() > 1 && !OrNone([&] { return BRepCheck_Analyzer(ProfileOf(end, 0)).IsValid(); })) return false;
    std::vector<End> ends{end};
    for (const TopoDS_Wire& window : apart) {
      std::vector<TopoDS_Edge> border;
      for (const TopoDS_Edge& edge : EachEdge(window)) border.push_back(edge);
      const auto [from, to] = HeightsAround(border, _Direction, 0);
      ends.push_back({parts, !isUp, from, to, {}, {}, Flat(window, 0)});
      ends.back().region = std::make_shared<FlatRegion>(ends.back().profile);
    }
    constexpr int Many = 60;  // faces: fewer places on each have to do
    const int spread = _Graph.NbFaces() > Many ? 2 : 3;
    for (const TopoDS_Face& face : faces) {
      for (const gp_Pnt2d& at : FaceRange(face).Spread(spread)) _Places.push_back(PointAt(face, at));
      _Places.push_back(InnerPoint(face));
    }
    for (const End& one : ends)
      if (_Ends.push_back(one); one.region) _Places.push_back(InnerPoint(one.profile));
    return true;
  }
  static bool IsFree(const std::vector<Part>& parts) {
    return parts.size() > 1 || FormOf(parts[0].face).kind == SurfaceKind::Free;
  }
  static std::vector<TopoDS_Face> FacesOf(const End& end) {
    std::vector<TopoDS_Face> faces;
    for (const Part& part : end.parts) faces.push_back(part.face);
    return faces;
  }

  // Where two ends may lie above each other: their order counts.
  void AddSharedPlaces() {
    constexpr std::size_t Some = 30;  // ends: for more, one place each has to do
    const gp_Ax3 frame(gp::Origin(), _Direction);
    std::vector<std::array<std::pair<double, double>, 2>> extents;
    for (const End& end : _Ends) {
      const std::vector<TopoDS_Face> faces = FacesOf(end);
      extents.push_back(
          {ExtentOf(faces, gp::Origin(), frame.XDirection()), ExtentOf(faces, gp::Origin(), frame.YDirection())});
    }
    for (std::size_t i = 0; i < extents.size(); ++i)
      for (std::size_t k = 0; k < i; ++k) {
        std::array<double, 2> low{}, high{};
        for (const int way : {0, 1})
          low[way] = std::max(extents[i][way].first, extents[k][way].first),
          high[way] = std::min(extents[i][way].second, extents[k][way].second);
        if (std::min(high[0] - low[0], high[1] - low[1]) <= LengthTolerance) continue;
        for (const double share : extents.size() <= Some ? std::vector{0.47, 0.11, 0.87} : std::vector{0.47})
          _Places.push_back(gp_Pnt(frame.XDirection().XYZ() * (low[0] + share * (high[0] - low[0])) +
                                   frame.YDirection().XYZ() * (low[1] + share * (high[1] - low[1]))));
      }
  }

  void LookAlongLines() {
    constexpr double Far = 1e5;
    std::vector<std::pair<int, Rays>> skins;
    for (int end = 0; end < static_cast<int>(_Ends.size()); ++end)
      if (!_Ends[end].region) skins.emplace_back(end, Rays(CompoundOf(FacesOf(_Ends[end]))));
    for (const gp_Pnt& place : _Places) {
      const gp_Pnt foot = place.Translated(gp_Vec(_Direction) * -Along(place, _Direction));
      Line line;
      for (auto& [end, skin] : skins)
        for (const double height : skin.Cross(gp_Lin(foot, _Direction), -Far, Far)) line.push_back({height, end});
      std::ranges::sort(line, {}, &Crossing::height);
      for (int end = 0; end < static_cast<int>(_Ends.size()); ++end)
        if (_Ends[end].region && _Ends[end].region->Locate(foot) < 0) MeetWindow(line, end, foot);
      bool isClear = line.size() % 2 == 0;  // not on an edge
      for (std::size_t i = 0; i < line.size(); ++i)
        isClear = isClear && _Ends[line[i].end].isUp == (i % 2 == 1) &&
                  (i == 0 || IsSameFace(_Ends[line[i].end], _Ends[line[i - 1].end]) ||
                   line[i].height - line[i - 1].height > Apart);
      if (!isClear) continue;
      for (const Crossing& one : line)
        _Ends[one.end].low = std::min(_Ends[one.end].low, one.height),
        _Ends[one.end].high = std::max(_Ends[one.end].high, one.height);
      _Lines.push_back(std::move(line));
    }
  }

  static bool IsSameFace(const End& one, const End& other) { return one.parts[0].face.IsSame(other.parts[0].face); }

  // There the line meets its face, too, before or behind it, so that what is there stays.
  void MeetWindow(Line& line, int window, const gp_Pnt& foot) const {
    const auto isWhole = [&](const End& end) { return !end.region && IsSameFace(end, _Ends[window]); };
    const int whole = static_cast<int>(std::ranges::find_if(_Ends, isWhole) - _Ends.begin());
    const SurfaceForm form = FormOf(_Ends[window].parts[0].face);
    const gp_Ax3& plane = form.frame;
    const double height = form.kind != SurfaceKind::Plane ? (_Ends[window].low + _Ends[window].high) / 2  // about there
                                                          : gp_Vec(foot, plane.Location()) * gp_Vec(plane.Direction()) /
                                                                plane.Direction().Dot(_Direction);
    const auto at = std::ranges::find_if(line, [&](const Crossing& one) { return one.height > height - Apart; });
    const bool isIn = (at - line.begin()) % 2 == 1;
    const auto [first, second] = _Ends[window].isUp == isIn ? std::pair(window, whole) : std::pair(whole, window);
    line.insert(at, {{height, first}, {height, second}});
  }

  std::optional<Plan> PlanFrom(double level) const {
    Plan plan{level, 0, {}};
    std::array<std::vector<int>, 2> steps;  // below and above
    for (std::vector<int>& side : steps) side.assign(_Ends.size(), -1);
    for (int end = 0; end < static_cast<int>(_Ends.size()); ++end)
      for (const bool isAbove : {true, false}) {
        if ((isAbove ? _Ends[end].high - level : level - _Ends[end].low) <= Apart) continue;
        steps[isAbove][end] = static_cast<int>(plan.steps.size());
        const bool adds = _Ends[end].isUp == isAbove;
        plan.steps.push_back({end, isAbove, adds, adds ? 0 : 1});
      }
    std::set<std::pair<int, int>> order;  // what lies farther comes first
    for (const Line& line : _Lines)
      for (std::size_t i = 0; i < line.size(); ++i)
        for (std::size_t k = i + 1; k < line.size(); k += 2) {
          if (line[i].height > level + Apart) order.emplace(steps[1][line[k].end], steps[1][line[i].end]);
          if (line[k].height < level - Apart) order.emplace(steps[0][line[i].end], steps[0][line[k].end]);
        }
    const int most = static_cast<int>(plan.steps.size());
    for (bool isDone = false; !isDone;) {
      isDone = true;
      for (const auto& [first, second] : order) {
        if (plan.steps[second].turn > plan.steps[first].turn) continue;
        plan.steps[second].turn = plan.steps[first].turn + 1, isDone = false;
        if (plan.steps[second].turn > most) return {};  // they go round in a ring
      }
    }
    std::ranges::stable_sort(plan.steps, {}, &Step::turn);
    constexpr double OfTurn = 2, OfCutSkin = 3;
    plan.cost = double(plan.steps.size()) + (plan.steps.empty() ? 0 : OfTurn * plan.steps.back().turn);
    for (const End& end : _Ends)
      if (IsFree(end.parts) && end.low < level - Apart && end.high > level + Apart) plan.cost += OfCutSkin;
    return plan;
  }

  // A border in a plane at a height.
  TopoDS_Face Flat(const TopoDS_Wire& border, double height) const {
    FlatBorder drawn(_Direction, height, _RoundWalls);
    for (const TopoDS_Edge& edge : EachEdge(border))
      if (!drawn.Add(edge)) throw KernelFailure("a border cannot be drawn");
    const TopoDS_Face within = drawn.Face();
    if (within.IsNull()) throw KernelFailure("a border does not close");
    return within;
  }
  TopoDS_Face ProfileOf(const End& end, double height) const {
    if (end.region) return TopoDS::Face(end.profile.Moved(ShiftBy(gp_Vec(_Direction) * height)));
    const TopoDS_Face whole = Flat(end.border, height);
    BRepBuilderAPI_MakeFace profile(whole);
    for (const TopoDS_Wire& border : end.windows) {
      const TopoDS_Face window = Flat(border, height);
      const TopoDS_Wire drawn = BRepTools::OuterWire(window);
      const bool runsAlike = OutwardNormal(whole, gp_Pnt2d()).Dot(OutwardNormal(window, gp_Pnt2d())) > 0;
      profile.Add(runsAlike ? TopoDS::Wire(drawn.Reversed()) : drawn);
    }
    return profile;
  }

  Extrusion Swept(const Step& step, double level) const {
    const End& end = _Ends[step.end];
    const gp_Dir along = step.isAbove ? _Direction : _Direction.Reversed();
    const double depth = step.isAbove ? end.high - level : level - end.low;
    Extrusion swept = ExtrusionOf(Prism{ProfileOf(end, level), along, depth}, step.adds, _Graph);
    constexpr double Around = 0.3;  // mm
    if (!end.region && !end.isFilled && (IsFree(end.parts) || FormOf(end.parts[0].face).kind != SurfaceKind::Plane))
      swept.between[1] = SweptSheet{CompoundOf(FacesOf(end)), gp_Ax1(gp::Origin(), along)};
    else if (end.high - end.low > Apart)
      swept.between[1] = SheetThrough(end.parts[0].face, along, Around);
    for (const Part& part : end.parts)
      if (std::ranges::find(swept.ends, part.whole) == swept.ends.end()) AddOnce(swept.blends, part.whole);
    return swept;
  }

  const FaceGraph& _Graph;
  const gp_Dir _Direction;
  std::vector<gp_Circ> _RoundWalls;  // as they are seen
  std::vector<End> _Ends;
  std::vector<gp_Pnt> _Places;
  std::vector<Line> _Lines;
};

}  // namespace

std::vector<Extrusion> ReliefOf(const FaceGraph& graph) {
  constexpr std::size_t MostWays = 2, MostDirections = 6;
  std::vector<std::pair<std::size_t, gp_Dir>> ways;
  const std::vector<WallDirection> directions = WallDirections(graph);
  for (std::size_t i = 0; i < std::min(directions.size(), MostDirections); ++i)
    if (const SeenCount count = OrNone([&] { return CountSeen(graph, directions[i].direction); }); count.ends <= Many)
      ways.emplace_back(count.parts, directions[i].direction);
  std::ranges::stable_sort(ways, {}, [](const auto& way) { return way.first; });
  for (std::size_t i = 0; i < std::min(ways.size(), MostWays); ++i)
    if (const std::vector<Extrusion> features = OrNone([&] { return Relief(graph, ways[i].second).Tell(); });
        !features.empty())
      return features;
  return {};
}

}  // namespace kernel
