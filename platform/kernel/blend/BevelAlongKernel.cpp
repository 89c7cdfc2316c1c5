#include "BevelAlongKernel.h"

#include <BRepCheck_Shell.hxx>
#include <BRep_Tool.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cmath>
#include <set>

#include "CombineKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptWedgeKernel.h"

inline namespace kernel {

namespace {

// Faces that stand in the way of the wedge beyond an end of the chain: walls at the end of an outer edge, open sides at
// the end of an inner one.
std::vector<TopoDS_Face> EndsOf(const FaceGraph& graph, const TopoDS_Vertex& end, const Stretch& last, bool isOuter) {
  std::set<int> ends;
  for (const int link : graph.LinksAt(end)) {
    const FaceGraph::Link& at = graph.Links()[link];
    if (at.second < 0 || KindOfEdge(graph, link) == (isOuter ? EdgeKind::Convex : EdgeKind::Concave)) continue;
    for (const TopoDS_Face& side : last.Beside())
      if (const int face = graph.FindFace(side); at.first == face || at.second == face)
        ends.insert(graph.Across(link, face));
  }
  for (const TopoDS_Face& side : last.Beside()) ends.erase(graph.FindFace(side));
  std::vector<TopoDS_Face> faces;
  for (const int face : ends) faces.push_back(graph.Face(face));
  return faces;
}

// Whether the edge runs out in a smooth face. There a bevel has no end of its own.
bool FadesOut(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain) {
  const auto bendAt = [&](const TopoDS_Edge& edge, bool end) {
    return std::abs(BendAt(graph, graph.FindLink(edge), end != (edge.Orientation() == TopAbs_REVERSED) ? 1 : 0));
  };
  return !IsRing(chain) && std::min(bendAt(chain.front(), false), bendAt(chain.back(), true)) < SmoothAngle;
}

// The part of a wedge on this side of a face's surface. Null where the surface does not cut it.
KernelResult CutAt(const TopoDS_Face& end, const TopoDS_Shape& wedge, const gp_Pnt& inside) {
  const SurfaceForm form = FormOf(end);
  Bnd_Box box = BoxOf(wedge);
  TopoDS_Shape skin;
  if (form.kind == SurfaceKind::Plane) skin = PlaneThrough(form.frame, box);
  if (form.kind == SurfaceKind::Cylinder) skin = CylinderThrough(form.frame, form.radius, box);
  if (skin.IsNull()) return {};
  const SplitPieces pieces = SplitBySkin(wedge, skin);
  for (const std::vector<TopoDS_Shape>* side : {&pieces.above, &pieces.below})
    for (const TopoDS_Shape& piece : *side)
      if (LocateInSolid(piece, inside) < 0) return {piece, pieces.result.history};
  return {};
}

// Whether the bevel is as wide as asked wherever nothing else is near.
bool IsAsWide(const std::vector<Stretch>& stretches, const std::vector<gp_Pnt>& ends, double length,
              const std::vector<TopoDS_Face>& bevels) {
  constexpr double MostOff = 0.02;
  const double tolerance = MostOff * length;
  const auto isOn = [&](const gp_Pnt& point) {
    return std::ranges::any_of(bevels, [&](const TopoDS_Face& bevel) {
      return ProjectOnSurface(bevel, point).distance < tolerance && LocateInFace(bevel, point, tolerance) <= 0;
    });
  };
  for (const Stretch& stretch : stretches)
    for (const double at : {0.5, 0.1, 0.3, 0.7, 0.9}) {
      const std::array<gp_Pnt, 2> rails{stretch.RailAt(0, at), stretch.RailAt(1, at)};
      const auto isNear = [&](const gp_Pnt& end) { return end.Distance(rails[0]) < 3 * length; };
      if (at != 0.5 && std::ranges::any_of(ends, isNear)) continue;
      for (const int side : {0, 1})
        if (!isOn(rails[side]) || LocateInFace(stretch.Beside()[side], rails[side], tolerance) > 0) return false;
      if (!isOn(rails[0].Translated(gp_Vec(rails[0], rails[1]) / 2))) return false;
    }
  return true;
}

// Slivers that stay behind beside a bevel may hang on the solid by an edge.
bool ShellsAreSound(const TopoDS_Shape& solid) {
  for (TopoDS_Iterator shell(solid); shell.More(); shell.Next())
    if (BRepCheck_Shell(TopoDS::Shell(shell.Value())).Orientation() != BRepCheck_NoError) return false;
  return true;
}

}  // namespace

std::optional<KernelResult> BevelAlong(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                       double length) {
  const std::vector<TopoDS_Edge> chain = SmoothChain(graph, edge);
  const EdgeKind kind = KindOfEdge(graph, graph.FindLink(edge));
  const auto isAlike = [&](const TopoDS_Edge& each) { return KindOfEdge(graph, graph.FindLink(each)) == kind; };
  if ((kind != EdgeKind::Convex && kind != EdgeKind::Concave) || !std::ranges::all_of(chain, isAlike)) return {};
  if (FadesOut(graph, chain)) return {};
  try {
    OCC_CATCH_SIGNALS
    const bool isRing = IsRing(chain);
    const std::vector<Stretch> stretches = StretchesOf(graph, chain, length);
    auto [wedge, bevels] = WedgeAlong(stretches, isRing, length);
    std::vector<gp_Pnt> ends;  // and mitres, where the bevel is not told by its sides
    for (const bool atEnd : {false, true}) {
      if (isRing) break;
      const TopoDS_Vertex end = atEnd ? TopExp::LastVertex(chain.back(), true) : TopExp::FirstVertex(chain[0], true);
      const Stretch& last = atEnd ? stretches.back() : stretches.front();
      const Section section = last.SectionAt(0.5);
      const gp_Pnt inside((section[0].XYZ() + section[1].XYZ() + section[2].XYZ()) / 3);
      ends.push_back(BRep_Tool::Pnt(end));
      for (const TopoDS_Face& face : EndsOf(graph, end, last, kind == EdgeKind::Convex)) {
        const KernelResult cut = CutAt(face, wedge.shape, inside);
        if (cut.shape.IsNull()) return {};
        wedge.Then(cut);
      }
    }
    const KernelResult result =
        Boolean(kind == EdgeKind::Convex ? BooleanKind::Difference : BooleanKind::Union, solid, wedge.shape);
    const TopoDS_Shape shape = OnlySolidOf(result.shape);
    if (shape.IsNull() || !ChangeIsSound(solid, shape)) return {};
    if (!ShellsAreSound(shape)) return {};
    wedge.Then(result);
    TopTools_IndexedMapOfShape left;
    TopExp::MapShapes(shape, TopAbs_FACE, left);
    const auto made = [&, &bevels = bevels, &wedge = wedge](size_t stretch) {
      std::vector<TopoDS_Face> now = ImagesOf(std::vector<TopoDS_Face>{bevels[stretch]}, *wedge.history);
      std::erase_if(now, [&](const TopoDS_Face& face) { return !left.Contains(face); });
      return now;
    };
    std::vector<TopoDS_Face> all;
    std::vector<Stretch> plain;
    for (size_t i = 0; i < stretches.size(); i++) {
      for (const TopoDS_Face& face : made(i)) all.push_back(face);
      if (stretches[i].AxisWithin())
        ends.push_back(stretches[i].PointAt(0)), ends.push_back(stretches[i].PointAt(1));
      else
        plain.push_back(stretches[i]);
    }
    if (!IsAsWide(plain, ends, length, all)) return {};
    const auto generated = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape faces;
      for (size_t i = 0; i < stretches.size(); i++)
        if (cell.IsSame(stretches[i].Edge()))
          for (const TopoDS_Face& face : made(i)) faces.Append(face);
      return faces;
    };
    return OutcomeOf({solid}, shape,
                     {[&](const TopoDS_Shape& cell) { return result.history->Modified(cell); }, generated});
  } catch (const Standard_Failure&) {
  } catch (const KernelFailure&) {
  }
  return {};
}

}  // namespace kernel
