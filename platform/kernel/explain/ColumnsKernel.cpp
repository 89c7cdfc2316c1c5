/*
 * Splits a solid piece into columns along one direction, each closed by one surface at either end
 * and by walls in between. Candidate directions come from the walls and surface frames of the
 * piece. For each, Sides sorts the faces into walls, upper and lower ones and finds the edges at
 * which the piece has to be cut. ColumnsOf tries directions with the fewest such edges first,
 * sweeps these into curtains, and reads every cell that counts through a Sides of its own. The
 * first direction that explains the whole piece wins; one cell that is no column discards it.
 */
#include "ColumnsKernel.h"

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Bnd_Box.hxx>

#include "BordersOnPlanes.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "Same.h"
#include "SeenAlongKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr std::size_t Many = 12;  // columns
constexpr double Least = 1e-6;    // part of the piece that does not count

// How the faces of a piece lie to a direction.
class Sides {
 public:
  enum Side { Wall, Up, Down, Mixed };

  // All sides have to be known before the links are looked at, as NeedsCurtain compares those of
  // both faces.
  Sides(const FaceGraph& graph, const gp_Dir& direction) : _Graph(graph), _Direction(direction) {
    for (int face = 0; face < graph.NbFaces(); ++face) _Sides.push_back(SideOf(graph.Face(face)));
    for (int link = 0; link < static_cast<int>(graph.Links().size()); ++link)
      if (NeedsCurtain(link)) _Open.push_back(link);
  }

  const gp_Dir& Direction() const { return _Direction; }
  bool AreClear() const { return std::ranges::find(_Sides, Mixed) == _Sides.end(); }
  // Edges with material straight above or below them: from there a wall has to go on through the piece, so that each
  // part has one surface above it and one below.
  const std::vector<int>& Open() const { return _Open; }

  // The whole piece, when one surface bounds it above and one below.
  std::optional<Column> AsColumn() const {
    // A null face stands for two cases, no surface on that side or several different ones; neither
    // makes a column.
    const TopoDS_Face low = OnlyFace(Down), high = OnlyFace(Up);
    if (low.IsNull() || high.IsNull()) return {};
    // Faces that reach from 3 to 8 along the direction give a foot at 3 and a length of 5. This
    // holds for curved ends too: the prism spans the full height, and the sheets tell where the
    // piece really ends.
    const auto [from, to] = Heights();
    FlatBorder border(_Direction, from);
    for (const FaceGraph::Link& link : _Graph.Links()) {
      if (link.second < 0) return {};
      // The outline is made of the edges where the upper surface meets a wall or the lower
      // surface. Edges between two upper faces, or between two others, do not count.
      if ((_Sides[link.first] == Up) != (_Sides[link.second] == Up) && !border.Add(link.edge)) return {};
    }
    const TopoDS_Face profile = border.Face();
    if (profile.IsNull()) return {};
    const auto endAt = [&, height = to - from](const TopoDS_Face& face) {
      return IsAcross(FormOf(face), _Direction) ? std::nullopt : std::optional(SheetThrough(face, _Direction, height));
    };
    return Column{{profile, _Direction, to - from}, {endAt(low), endAt(high)}};
  }

 private:
  Side SideOf(const TopoDS_Face& face) const {
    // Walls have to be told first, since the later tests know only up and down.
    if (RunsAlong(face, _Direction)) return Wall;
    if (FormOf(face).kind == SurfaceKind::Plane)
      return OutwardNormal(face, InnerParameter(face)).Dot(_Direction) > 0 ? Up : Down;
    if (FormOf(face).kind == SurfaceKind::Free) return Mixed;
    const auto [isUp, isDown] = RiseOf(face, _Direction, SmoothAngle);
    return isUp && isDown ? Mixed : isUp ? Up : Down;
  }
  // Two faces on the same side need a cut unless one surface carries both, else OnlyFace would
  // find two surfaces. Between different sides just a concave edge needs one, as material goes on
  // beyond it.
  bool NeedsCurtain(int link) const {
    const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
    if (second < 0) return false;
    const Side one = _Sides[first], other = _Sides[second];
    if (one == Wall && other == Wall) return false;
    if (one == other) return !OnSameSurface(_Graph.Face(first), _Graph.Face(second));
    return BendAt(_Graph, link) < -SmoothAngle;
  }
  TopoDS_Face OnlyFace(Side side) const {
    TopoDS_Face only;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (_Sides[face] != side) continue;
      if (only.IsNull())
        only = _Graph.Face(face);
      else if (!OnSameSurface(only, _Graph.Face(face)))
        return {};
    }
    return only;
  }
  std::pair<double, double> Heights() const {
    std::vector<TopoDS_Face> faces;
    for (int face = 0; face < _Graph.NbFaces(); ++face) faces.push_back(_Graph.Face(face));
    return ExtentOf(faces, gp::Origin(), _Direction);
  }

  // Held by value: a reference would forbid the assignments by which ColumnsOf sorts and shortens
  // its list of ways.
  FaceGraph _Graph;
  gp_Dir _Direction;
  std::vector<Side> _Sides;
  std::vector<int> _Open;
};

// Opposite directions count as one, since IsParallel accepts both. Directions of walls come first
// and so keep their places when the limit is reached.
std::vector<gp_Dir> DirectionsOf(const FaceGraph& graph) {
  constexpr std::size_t Enough = 12;
  std::vector<gp_Dir> found, normals;
  const auto add = [&](const gp_Dir& direction) {
    const auto isSame = [&](const gp_Dir& other) { return other.IsParallel(direction, NearlySameDirection); };
    if (found.size() < Enough && std::ranges::none_of(found, isSame)) found.push_back(direction);
  };
  for (const WallDirection& one : WallDirections(graph)) add(one.direction);
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (const SurfaceForm form = FormOf(graph.Face(face)); form.kind != SurfaceKind::Free) add(form.frame.Direction());
  return found;
}

std::vector<TopoDS_Shape> CutAlong(const TopoDS_Shape& piece, const FaceGraph& graph, const std::vector<int>& edges,
                                   const gp_Dir& direction) {
  // With a diagonal of 10, the reach is 20 and each edge starts 10 further back, so its curtain
  // covers 10 to both sides and passes right through the piece.
  const gp_Vec reach = gp_Vec(direction) * (2 * std::sqrt(BoxOf(piece).SquareExtent()));
  TopTools_ListOfShape curtains;
  for (const int link : edges) {
    const TopoDS_Shape edge = BRepBuilderAPI_Copy(graph.Edge(link).Moved(ShiftBy(reach * -0.5))).Shape();
    curtains.Append(BRepPrimAPI_MakePrism(edge, reach).Shape());
  }
  BRepAlgoAPI_Splitter splitter;
  TopTools_ListOfShape pieces;
  pieces.Append(piece);
  splitter.SetArguments(pieces);
  splitter.SetTools(curtains);
  // ColumnsOf may cut the same piece again along another direction, so it must stay as it is.
  splitter.SetNonDestructive(true);
  const BordersOnPlanes stored({piece});
  BuildInTime(splitter);
  std::vector<TopoDS_Shape> cells;
  if (splitter.IsDone())
    for (const TopoDS_Shape& cell : EachSolid(splitter.Shape())) cells.push_back(cell);
  return cells;
}

}  // namespace

Extrusion ExtrusionOf(const Column& column, bool adds, const FaceGraph& graph) {
  Extrusion swept = SmallExtrusionOf(column.prism, adds, graph);
  swept.between = column.between;
  return swept;
}

std::vector<Column> ColumnsOf(const TopoDS_Shape& piece) {
  const FaceGraph graph(piece);
  std::vector<Sides> ways;
  for (const gp_Dir& direction : DirectionsOf(graph))
    if (Sides sides(graph, direction); sides.AreClear() && sides.Open().size() <= Many)
      ways.push_back(std::move(sides));
  // Stable, so that among ways with equally many cuts the order of DirectionsOf decides.
  std::ranges::stable_sort(ways, {}, [](const Sides& way) { return way.Open().size(); });
  constexpr std::size_t MostWays = 6;
  if (ways.size() > MostWays) ways.erase(ways.begin() + MostWays, ways.end());
  const double whole = MeasureVolume(piece).amount;
  for (const Sides& sides : ways) {
    // Without a cut the piece is one column or, along this direction, none.
    if (sides.Open().empty()) {
      if (const std::optional<Column> column = OrNone([&] { return sides.AsColumn(); })) return {*column};
      continue;
    }
    std::vector<Column> columns;
    const bool areAll = OrNone([&] {
      const std::vector<TopoDS_Shape> cells = CutAlong(piece, graph, sides.Open(), sides.Direction());
      if (cells.size() > Many) return false;
      for (const TopoDS_Shape& cell : cells) {
        // Slivers are dropped before they are examined, as one that is no column would spoil the
        // direction. Of a volume of 1000, cells up to 0.001 go.
        if (MeasureVolume(cell).amount <= Least * whole) continue;
        const FaceGraph own(cell);
        const std::optional<Column> column = Sides(own, sides.Direction()).AsColumn();
        if (!column) return false;
        columns.push_back(*column);
      }
      // No cells at all, as after a splitter that was not done, count as a failure.
      return !columns.empty();
    });
    if (areAll) return columns;
  }
  return {};
}

}  // namespace kernel
