/*
 * Finds bevels on faces with free-form surfaces by checking that the strip keeps its width,
 * measured from the edge that was cut away. FindFreeBevel groups the sharp borders of a face into
 * sides, tries these in pairs, and describes the first pair between which the widths hold. For
 * that, Strip cuts sections across the face and extends the surfaces of both supports to where
 * they meet. FindSideOverLedge answers a separate question: which side lies behind a tiny step
 * along a border of a bevel. Throughout, a positive bend is an outer edge and a negative one an
 * inner corner.
 */
#include "FreeBevelsKernel.h"

#include "BevelSurfaceKernel.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

std::optional<SideOverLedge> FindSideOverLedge(const FaceGraph& graph, int bevel, int border) {
  constexpr double Narrow = 0.03;  // a share of the bevel's width
  const int ledge = graph.Across(border, bevel);
  // The border has to be an inner corner for the bevel to lie sunk behind a ledge.
  if (ledge < 0 || graph.Links()[border].crowded || BendAt(graph, border) > -SmoothAngle) return {};
  const gp_Pnt middle = MiddlePoint(graph.Edge(border));
  const gp_Vec own(OutwardNormal(graph.Face(bevel), middle));
  const gp_Vec along(TangentAt(graph.EdgeOn(border, bevel), ParameterAt(graph.Edge(border), 0.5)));
  double width = 0;
  // Own cross reversed tangent points out of the bevel over the border, so this is how far the
  // middle of the farthest other border lies behind it.
  for (const int link : graph.LinksOf(bevel))
    width = std::max(width, gp_Vec(MiddlePoint(graph.Edge(link)), middle) * own.Crossed(-along));
  // A hole may come as near to the border in a wide face.
  const double most = Narrow * width, length = MeasureLength(graph.Edge(border)).amount;
  // The area limit is twice that of a ledge of the greatest height: for a bevel 10 wide and a
  // border 20 long, the height may reach 0.3 and the area 12.
  if (MeasureArea(graph.Face(ledge)).amount > 2 * most * length) return {};
  for (const auto [link, side] : graph.Around(ledge)) {
    // From the ledge it has to turn outwards again, onto a face other than the bevel.
    if (link == border || side < 0 || side == bevel || BendAt(graph, link) < SmoothAngle) continue;
    const EdgeFoot foot = ProjectOnEdge(graph.Edge(link), middle);
    const gp_Vec normal(OutwardNormal(graph.Face(side), foot.point));
    // The bend that bevel and side would have if they met directly; positive where the side's
    // normal leans outwards over the border.
    const double bend = own.Angle(normal) * (normal * own.Crossed(-along) > 0 ? 1 : -1);
    const double height = foot.point.Distance(middle);
    if (height < most && bend > 0 && IsBendOfBevel(bend)) return SideOverLedge{ledge, side, bend, height};
  }
  return {};
}

namespace {

constexpr double Degree = ZavDegreeToRadian;
// What the kernel's builder makes of one width where an arc begins: a share of it.
constexpr double Unsteady = 0.015;
// And beside a side that waves, as long as the width on the other one is steady.
constexpr double Wavering = 0.04;
constexpr std::array Places{0.5, 0.1, 0.3, 0.7, 0.9};  // along a border; the middle tells most

// The borders towards one surface, which may be split into several faces; the support stands for
// all of them when surfaces are compared.
struct Side {
  int support;  // one face of it
  std::vector<int> links;
  double length = 0;
};

// Sharp borders by the surfaces that lie behind them, the longest first. Those that bend the other way end the strip,
// as a post does; when they are the longer ones, the others do.
std::vector<Side> SidesOf(const FaceGraph& graph, int face) {
  // Index 0 collects inner corners, index 1 outer edges.
  std::vector<Side> sides[2];
  double lengths[2] = {0, 0};
  for (const auto [link, support] : graph.Around(face)) {
    // An open border, a seam of the face with itself or a crowded link rules out the whole face.
    if (support < 0 || support == face || graph.Links()[link].crowded) return {};
    const double bend = BendAt(graph, link);
    if (std::abs(bend) < SmoothAngle) continue;  // it goes on there
    // Too flat or too steep for a side, such as a square end face; Describe counts it among the
    // ends.
    if (!IsBendOfBevel(bend)) continue;
    std::vector<Side>& alike = sides[bend > 0];
    const auto same = std::ranges::find_if(
        alike, [&](const Side& side) { return OnSameSurface(graph.Face(side.support), graph.Face(support)); });
    Side& side = same == alike.end() ? alike.emplace_back(Side{support, {}}) : *same;
    const double length = MeasureLength(graph.Edge(link)).amount;
    side.links.push_back(link);
    side.length += length, lengths[bend > 0] += length;
  }
  std::vector<Side>& most = sides[lengths[1] > lengths[0]];
  // Stable, so sides of equal length stay in the order in which they were met.
  std::ranges::stable_sort(most, std::ranges::greater(), &Side::length);
  return most;
}

// Keeps references and pointers to the graph and both sides, so these have to outlive it.
class Strip {
 public:
  Strip(const FaceGraph& graph, int face, const Side& one, const Side& other)
      : _Graph(graph),
        _Face(graph.Face(face)),
        _Sheet(SheetOf(face)),
        _Sides{&one, &other},
        _Sheets{SheetOf(one.support), SheetOf(other.support)} {}

  // From the lost edge to the strip, on each side. Nothing when that differs.
  std::optional<std::array<double, 2>> Widths() const {
    std::vector<double> widths[2];
    double spreads[2] = {0, 0};
    for (double place : Places)
      for (const Side* side : _Sides)
        for (int link : side->links) {
          // Each section gives the widths on both sides, whichever side its link belongs to. One
          // failed section rejects the pair.
          const auto here = WidthsAt(link, place);
          if (!here) return {};
          for (int i : {0, 1}) {
            widths[i].push_back((*here)[i]);
            const auto [least, most] = std::ranges::minmax(widths[i]);
            spreads[i] = most - least;
            if (spreads[i] > std::max(LengthTolerance, Wavering * most)) return {};
          }
        }
    // One width may vary beyond 1.5 percent only while the other keeps within the length
    // tolerance. From 2.00 to 2.06 the spread of 0.06 is over the limit of 0.031 but under the
    // 0.082 for waving, so the other side decides.
    for (int i : {0, 1})
      if (spreads[i] > std::max(LengthTolerance, Unsteady * std::ranges::max(widths[i])) &&
          spreads[1 - i] > LengthTolerance)
        return {};
    // The medians, so that a few places off the rest do not shift the result.
    for (std::vector<double>& each : widths) std::ranges::nth_element(each, each.begin() + each.size() / 2);
    const double middles[2] = {widths[0][widths[0].size() / 2], widths[1][widths[1].size() / 2]};
    if (std::abs(middles[0] - middles[1]) > std::max(LengthTolerance, Unsteady * middles[0]))
      return std::array{middles[0], middles[1]};
    // Widths this close count as equal and the side with the smaller spread gives the value for
    // both, the first on a tie: 2.00 and 2.02 differ by less than 0.03.
    const double steadier = middles[spreads[1] < spreads[0]];
    return std::array{steadier, steadier};
  }

 private:
  Sheet SheetOf(int face) const { return Sheet(BRep_Tool::Surface(_Graph.Face(face))); }

  std::optional<std::array<double, 2>> WidthsAt(int link, double place) const {
    const TopoDS_Edge& edge = _Graph.Edge(link);
    const double t = ParameterAt(edge, place);
    const gp_Pnt2d at = ParameterOn(_Face, edge, t);
    const SheetNear strip{&_Sheet, at}, sides[2] = {{&_Sheets[0], {}}, {&_Sheets[1], {}}};
    const auto section = SectionOf(strip, sides, PointAt(_Face, at));
    if (!section) return {};
    // The middle of the straight line between both ends has to lie on the strip, which turns down
    // a section that bulges or is hollow.
    const gp_Vec across(section->ends[0], section->ends[1]);
    const gp_Pnt middle = section->ends[0].Translated(across / 2);
    if (std::abs(_Sheet.FootOf(middle, at).distance) > LengthTolerance) return {};
    return std::array{section->ridge.Distance(section->ends[0]), section->ridge.Distance(section->ends[1])};
  }

  // SheetOf reads the graph while the sheets are being built, so this member has to stay declared
  // before them.
  const FaceGraph& _Graph;
  const TopoDS_Face& _Face;
  const Sheet _Sheet;
  const Side* const _Sides[2];
  const Sheet _Sheets[2];
};

Bevel Describe(const FaceGraph& graph, int face, const Side (&sides)[2], const std::array<double, 2>& widths) {
  Bevel bevel;
  bevel.faces.push_back(graph.Face(face));
  // One link is enough, as SidesOf returns only borders that bend the same way.
  bevel.convex = BendAt(graph, sides[0].links[0]) > 0;
  for (int i : {0, 1}) {
    bevel.lengths[i] = widths[i];
    bevel.angles[i] = std::abs(BendAt(graph, sides[i].links[0]));
    for (int link : sides[i].links) {
      bevel.tracks[i].push_back(graph.Edge(link));
      AddOnce(bevel.supports[i], graph.Face(graph.Across(link, face)));
    }
  }
  // Whatever belongs to neither side, smooth borders included.
  for (int link : graph.LinksOf(face))
    if (std::none_of(std::begin(sides), std::end(sides),
                     [&](const Side& side) { return std::ranges::find(side.links, link) != side.links.end(); }))
      bevel.ends.push_back(graph.Edge(link));
  return bevel;
}

}  // namespace

// Takes either sign. The slack lets bends of exactly 10 and 75 degrees pass despite rounding.
bool IsBendOfBevel(double bend) {
  constexpr double Rounded = 0.01 * Degree;
  return std::abs(bend) > 10 * Degree - Rounded && std::abs(bend) < 75 * Degree + Rounded;
}

std::optional<Bevel> FindFreeBevel(const FaceGraph& graph, int face) {
  const auto surface = GeomAdaptor_Surface(BRep_Tool::Surface(graph.Face(face))).GetType();
  // Relies on the order of the GeomAbs enumeration, where plane, cylinder, cone, sphere and torus
  // come first. The second test drops free-form surfaces that are flat in fact.
  if (surface <= GeomAbs_Torus || FormOf(graph.Face(face)).kind == SurfaceKind::Plane) return {};
  const std::vector<Side> sides = SidesOf(graph, face);
  // The sides come longest first, so long pairs are tried before short ones; with fewer than two
  // sides there is no pair and no bevel.
  for (size_t i = 0; i < sides.size(); ++i)
    for (size_t k = i + 1; k < sides.size(); ++k)
      if (const auto widths = Strip(graph, face, sides[i], sides[k]).Widths())
        return Describe(graph, face, {sides[i], sides[k]}, *widths);
  return {};
}

}  // namespace kernel
