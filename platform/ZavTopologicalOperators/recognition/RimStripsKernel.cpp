#include "RimStripsKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <gp_Lin.hxx>
#include <map>

#include "CompoundKernel.h"
#include "EditEffort.h"
#include "RaysKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SweepCells.h"
#include "SweepWaysKernel.h"

inline namespace kernel {

static double Upright() {
  return std::sin(VolumeOutline::Corner);
}
static double Level() {
  return std::cos(VolumeOutline::Corner);
}

RimStrips::RimStrips(const FaceGraph& graph, const gp_Dir& up, bool areWanted)
    : _Graph(graph), _Up(up), _HasMiddle(graph.NbFaces()), _IsDome(graph.NbFaces()) {
  for (int face = 0; face < _Graph.NbFaces(); ++face) _IsRound.push_back(areWanted && IsRoundToSide(face));
  for (int link = 0; link < static_cast<int>(_Graph.Links().size()); ++link)
    _IsInnerBorder.push_back(LeadsInwards(link));
  MarkDomes();
  _IsLeading = _IsInnerBorder;
  LeaveNarrowOnes();
  for (const std::vector<int>& border : FindBorders()) {
    const std::set<int> corners = CornersOf(border);
    if (std::ranges::none_of(corners, [this](int corner) { return FindCrossings(corner).size() > 1; })) continue;
    for (const int link : border) _HasMiddle[RoundBeside(link)] = true;
    for (const int corner : corners)
      for (const int crossing : FindCrossings(corner))
        _HasMiddle[_Graph.Links()[crossing].first] = _HasMiddle[_Graph.Links()[crossing].second] = true;
  }
}

bool RimStrips::IsBetweenRounds(int link) const {
  const FaceGraph::Link& between = _Graph.Links()[link];
  return between.second >= 0 && between.first != between.second && IsRound(between.first) && IsRound(between.second);
}

// --- Rounds and their borders -----------------------------------------------------------------------------------

// How level it is: 1 on the top, 0 on upright sides, -1 on the bottom.
double RimStrips::SlopeAt(int face, const gp_Pnt& point) const {
  return OutwardNormal(_Graph.Face(face), point).Dot(_Up);
}

bool RimStrips::IsRoundToSide(int face) const {
  double least = 1, most = 0;
  for (const int link : _Graph.LinksOf(face))
    for (const double part : {0., 0.5, 1.}) {  // balls are level in a corner only
      const double slope = std::abs(SlopeAt(face, PointAt(_Graph.Edge(link), part)));
      least = std::min(least, slope), most = std::max(most, slope);
    }
  if (least > Upright() || most < Upright()) return false;
  const SurfacePoint at = EvaluateFace(_Graph.Face(face), InnerParameter(_Graph.Face(face)));
  const gp_Vec down = at.normal.Dot(_Up) * gp_Vec(at.normal) - gp_Vec(_Up);
  return down.Magnitude() > SmoothAngle && at.CurvatureAlong(down) < -Precision::Confusion();
}

// Whether the top or the bottom goes on there.
bool RimStrips::LeadsInwards(int link) const {
  const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
  if (second < 0 || crowded || IsRound(first) == IsRound(second)) return false;
  const gp_Pnt middle = MiddlePoint(edge);
  const double slope = std::min(std::abs(SlopeAt(first, middle)), std::abs(SlopeAt(second, middle)));
  return slope > (KindOfEdge(_Graph, link) == EdgeKind::Smooth ? Upright() : Level());
}

int RimStrips::RoundBeside(int border) const {
  const FaceGraph::Link& link = _Graph.Links()[border];
  return IsRound(link.first) ? link.first : link.second;
}

// Balls and rings about the way up without an inner border, as around the recess in a screw's head. All that lies on
// one of them is looked at together.
void RimStrips::MarkDomes() {
  Clusters domes(_Graph.NbFaces());
  std::set<int> others;
  for (int link = 0; link < static_cast<int>(_Graph.Links().size()); ++link) {
    if (!IsBetweenRounds(link)) continue;
    const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
    if (SameSurface(FormOf(_Graph.Face(first)), FormOf(_Graph.Face(second))))
      domes.Join(first, second);
    else
      others.insert({first, second});
  }
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    const SurfaceForm form = FormOf(_Graph.Face(face));
    const bool isAround = form.kind == SurfaceKind::Sphere ||
                          (form.kind == SurfaceKind::Torus && form.frame.Direction().IsParallel(_Up, SmoothAngle));
    if (!IsRound(face) || !isAround ||
        std::ranges::any_of(_Graph.LinksOf(face), [&](int link) { return IsInnerBorder(link); }))
      others.insert(face);
  }
  std::set<int> open, cut;
  for (const int face : others) open.insert(domes.Of(face));
  for (int face = 0; face < _Graph.NbFaces(); ++face)
    if (std::ranges::any_of(_Graph.LinksOf(face), [&](int link) { return IsCutInto(face, link); }))
      cut.insert(domes.Of(face));
  for (int face = 0; face < _Graph.NbFaces(); ++face)
    _IsDome[face] = _HasMiddle[face] = cut.contains(domes.Of(face)) && !open.contains(domes.Of(face));
}

// By a recess or a flat, which leaves it another way than along its rim: neither all around nor from the top down.
bool RimStrips::IsCutInto(int dome, int link) const {
  if (!IsRound(dome) || _Graph.Links()[link].second < 0 || IsBetweenRounds(link)) return false;
  const auto at = [&](double part) { return PointAt(_Graph.Edge(link), part); };
  const auto slope = [&](double part) { return std::abs(SlopeAt(dome, at(part))); };
  const auto [least, most] = std::minmax({slope(0), slope(1)});
  const bool isAround = std::abs(gp_Vec(at(0), at(0.5)).Dot(gp_Vec(_Up))) < LengthTolerance;
  return !isAround && slope(0.5) > Upright() && (least > Upright() || most < Level());
}

// Where the top and the bottom are rounded, one wall does for both: that of the wider round.
void RimStrips::LeaveNarrowOnes() {
  constexpr double Hair = 10 * LengthTolerance, Endless = 1e6;
  std::vector<TopoDS_Face> rounds[2];  // of the top and of the bottom
  for (int face = 0; face < _Graph.NbFaces(); ++face)
    if (IsRound(face)) rounds[SlopeAt(face, InnerPoint(_Graph.Face(face))) > 0 ? 0 : 1].push_back(_Graph.Face(face));
  if (rounds[0].empty() || rounds[1].empty()) return;
  std::vector<TopoDS_Face> faces;
  for (int face = 0; face < _Graph.NbFaces(); ++face) faces.push_back(_Graph.Face(face));
  Rays skin(CompoundOf(faces)), opposite[] = {Rays(CompoundOf(rounds[1])), Rays(CompoundOf(rounds[0]))};
  for (const std::vector<int>& border : FindBorders()) {
    const auto isCovered = [&](int link) {
      const TopoDS_Edge edge = _Graph.EdgeOn(link, RoundBeside(link));
      const gp_Pnt middle = MiddlePoint(edge);
      const gp_Vec normal = OutwardNormal(_Graph.Face(RoundBeside(link)), middle);
      const gp_Vec outwards = normal.Crossed(gp_Vec(TangentAt(edge, ParameterAt(edge, 0.5))));
      const bool isOnTop = normal.Dot(gp_Vec(_Up)) > 0;  // which counts where both are as wide
      const gp_Lin line(middle.Translated((isOnTop ? -Hair : Hair) * outwards), isOnTop ? _Up.Reversed() : _Up);
      const std::vector<double> ends = skin.Cross(line, ShortestEdge, Endless),
                                rounded = opposite[isOnTop ? 0 : 1].Cross(line, ShortestEdge, Endless);
      return !ends.empty() && !rounded.empty() && rounded[0] < ends[0] + ShortestEdge;
    };
    if (std::ranges::all_of(border, isCovered))
      for (const int link : border) _IsLeading[link] = false;
  }
}

// Inner ones that need walls, each with all of its links.
std::vector<std::vector<int>> RimStrips::FindBorders() const {
  Clusters joined(_Graph.Links().size());
  std::map<int, int> linkAt;  // by corner
  for (int link = 0; link < static_cast<int>(_IsLeading.size()); ++link)
    if (_IsLeading[link])
      for (const int corner : {_Graph.Links()[link].start, _Graph.Links()[link].end})
        joined.Join(linkAt.emplace(corner, link).first->second, link);
  std::map<int, std::vector<int>> borders;
  for (int link = 0; link < static_cast<int>(_IsLeading.size()); ++link)
    if (_IsLeading[link]) borders[joined.Of(link)].push_back(link);
  std::vector<std::vector<int>> all;
  for (const auto& [first, border] : borders) all.push_back(border);
  return all;
}

std::set<int> RimStrips::CornersOf(const std::vector<int>& border) const {
  std::set<int> corners;
  for (const int link : border) corners.insert({_Graph.Links()[link].start, _Graph.Links()[link].end});
  return corners;
}

// The edges that lead down from a corner between two rounds, or on both sides of a ball.
std::vector<int> RimStrips::FindCrossings(int corner) const {
  std::vector<int> crossings;
  for (const int link : _Graph.LinksAt(TopoDS::Vertex(_Graph.Vertices()(corner + 1))))
    if (IsBetweenRounds(link)) crossings.push_back(link);
  return crossings;
}

// --- Where strips end -------------------------------------------------------------------------------------------

// At all corners; and at two places at least where the rim is closed: in the middle of rounds, as a wall that just
// misses one of their edges would leave slivers.
std::vector<RimStrips::End> RimStrips::FindEnds() const {
  std::vector<End> ends;
  for (const std::vector<int>& border : FindBorders()) {
    std::vector<End> own;
    for (const int corner : CornersOf(border))
      if (IsSharp(corner, border))
        for (const int crossing : FindCrossings(corner)) own.push_back(EndAtCorner(corner, crossing));
    const bool isClosed = CornersOf(border).size() == border.size();
    while (isClosed && own.size() < 2)
      own.push_back(EndBeside(*std::ranges::max_element(border, {}, [&](int link) {
        const TopoDS_Edge& edge = _Graph.Edge(link);
        return MeasureLength(edge).amount * (own.empty() ? 1 : MiddlePoint(edge).Distance(own[0].from));
      })));
    ends.insert(ends.end(), own.begin(), own.end());
  }
  for (int face = 0; face < _Graph.NbFaces(); ++face)
    if (_IsDome[face]) ends.push_back(EndOnDome(face));
  return ends;
}

RimStrips::End RimStrips::EndAtCorner(int corner, int crossing) const {
  const FaceGraph::Link& link = _Graph.Links()[crossing];
  const gp_Pnt from = _Graph.PointOf(corner), outside = PointAt(link.edge, corner == link.start ? 0.75 : 0.25);
  const gp_Vec across(from, outside), down = across.Dot(gp_Vec(_Up)) * gp_Vec(_Up);
  return {from, outside.Translated(0.1 * down), across - down};
}

RimStrips::End RimStrips::EndBeside(int border) const {
  constexpr double Inside = 0.85;  // beyond the middle of the round
  const int round = RoundBeside(border);
  const TopoDS_Edge edge = _Graph.EdgeOn(border, round);
  const double middle = ParameterAt(edge, 0.5);
  const SurfacePoint at = EvaluateFace(_Graph.Face(round), ParameterOn(_Graph.Face(round), edge, middle));
  const gp_Vec across = gp_Vec(at.normal).Crossed(gp_Vec(TangentAt(edge, middle)));
  const gp_Dir out = across - across.Dot(gp_Vec(_Up)) * gp_Vec(_Up);
  const double radius = -1 / at.CurvatureAlong(across);
  return {at.point, at.point.Translated(radius * (Inside * gp_Vec(out) - gp_Vec(at.normal))), out};
}

// Above the middle of its longest upright border.
RimStrips::End RimStrips::EndOnDome(int dome) const {
  const int border = *std::ranges::max_element(_Graph.LinksOf(dome), {}, [&](int link) {
    const bool isUpright = std::abs(SlopeAt(dome, MiddlePoint(_Graph.Edge(link)))) < Upright();
    return isUpright ? MeasureLength(_Graph.Edge(link)).amount : 0;
  });
  const TopoDS_Edge edge = _Graph.EdgeOn(border, dome);
  const SurfacePoint at = EvaluateFace(_Graph.Face(dome), ParameterOn(_Graph.Face(dome), edge, ParameterAt(edge, 0.5)));
  const gp_Vec out = gp_Vec(at.normal) - at.normal.Dot(_Up) * gp_Vec(_Up);
  const gp_Vec in = -1 / at.CurvatureAlong(_Up) * -out;
  const double height = SlopeAt(dome, InnerPoint(_Graph.Face(dome))) > 0 ? in.Magnitude() : -in.Magnitude();
  return {at.point.Translated((1 - std::sqrt(0.5)) * in + std::sqrt(0.5) * height * gp_Vec(_Up)),
          at.point.Translated(0.15 * in + 0.2 * height * gp_Vec(_Up)), out};
}

// Whether the inner border has a corner there, and no ball, around which the strip goes on.
bool RimStrips::IsSharp(int corner, const std::vector<int>& border) const {
  if (FindCrossings(corner).size() > 1) return false;
  std::vector<gp_Dir> ways;
  for (const int link : border) {
    const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
    if (start == corner || end == corner)
      ways.emplace_back(gp_Vec(_Graph.PointOf(corner), PointAt(edge, start == corner ? 0.01 : 0.99)));
  }
  return ways.size() == 2 && ways[0].Angle(ways[1].Reversed()) > VolumeOutline::Corner;
}

// --- Walls between strips ---------------------------------------------------------------------------------------

static bool SweepsAlone(const TopoDS_Shape& piece) {
  int whole = 0;
  const VolumeNet net({piece}, [&](const TopoDS_Face&) { return VolumeNet::Origin{whole++}; });
  return !FindSweepWays(net, VolumeOutline(net, {0}, {0})).empty();
}

// All of it is cut once more afterwards. What leaves no effort for that has used up the rest, too.
static CutSolid CutInPartOfEffort(const TopoDS_Shape& solid, const std::vector<CutSurface>& walls) {
  constexpr double Most = 0.75;
  const double left = EditEffort::Left(EditEffort::Enough);
  try {
    const EditEffort enough(Most * left);
    return CutApart(solid, walls);
  } catch (const KernelFailure&) {
    EditEffort::Spend((1 - Most) * left);
    throw;
  }
}

// Each end cuts its own strip only, when the columns are parted from it: it knows nothing of what lies beside that.
std::vector<CutSurface> RimStrips::WithEnds(const TopoDS_Shape& solid, const std::vector<CutSurface>& walls) const {
  const std::vector<End> ends = FindEnds();
  if (ends.empty()) return walls;
  const CutSolid columns = CutInPartOfEffort(solid, walls);
  std::vector<CutSurface> all;
  const auto add = [&](const CutSolid& cut) {
    for (const TopoDS_Face& wall : cut.walls) all.push_back(WallAlong(wall));
  };
  add(columns);
  for (const TopoDS_Shape& piece : columns.pieces) {
    std::vector<CutSurface> across;
    for (const End& end : ends)
      if (LocateInSolid(piece, end.inside) < 0) across.push_back(WallAlong(WallAt(end, piece)));
    if (!across.empty() && !SweepsAlone(piece)) add(CutApart(piece, across));
  }
  return all;
}

// Half way to where the strip comes back, if it does.
TopoDS_Face RimStrips::WallAt(const End& end, const TopoDS_Shape& piece) const {
  const Bnd_Box box = BoxOf(piece);
  const double size = std::sqrt(box.SquareExtent());
  const std::vector<double> crossings = Rays(piece).Cross(gp_Lin(end.inside, end.out), ShortestEdge, 2 * size);
  const double room = crossings.size() > 1 ? (crossings[0] + crossings[1]) / 2 : size;
  const gp_Pnt to = end.inside.Translated(room * gp_Vec(end.out));
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [side, height] : {std::pair(end.from, -size), {end.from, size}, {to, size}, {to, -size}})
    outline.Add(side.Translated((height + gp_Vec(side, end.from).Dot(gp_Vec(_Up))) * gp_Vec(_Up)));
  outline.Close();
  return BRepBuilderAPI_MakeFace(outline.Wire(), true).Face();
}

}  // namespace kernel
