#include "BevelAlongKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepCheck_Shell.hxx>
#include <TopoDS_Iterator.hxx>
#include <gp_Cone.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SkinsKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptWedgeKernel.h"

inline namespace kernel {

namespace {

// Faces beyond an end of the chain that the wedge goes up to. `InTheWay` are walls at the end of an outer edge and open
// sides at the end of an inner one; `All` are also those that it leaves behind, as the side of a groove.
enum class Ends { All, InTheWay };

std::vector<TopoDS_Face> EndsOf(const FaceGraph& graph, const TopoDS_Vertex& end, const Stretch& last, bool isOuter,
                                Ends which) {
  std::set<int> ends;
  for (const int link : graph.LinksAt(end)) {
    const FaceGraph::Link& at = graph.Links()[link];
    const bool isLeftBehind = KindOfEdge(graph, link) == (isOuter ? EdgeKind::Convex : EdgeKind::Concave);
    if (at.second < 0 || (isLeftBehind && which == Ends::InTheWay)) continue;
    for (const TopoDS_Face& side : last.Beside())
      if (const int face = graph.FindFace(side); at.first == face || at.second == face)
        ends.insert(graph.Across(link, face));
  }
  for (const TopoDS_Face& side : last.Beside()) ends.erase(graph.FindFace(side));
  return FacesOf(graph, {ends.begin(), ends.end()});
}

// Whether the edge runs out in a smooth face. There a bevel has no end of its own.
bool FadesOut(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain) {
  const auto bendAt = [&](const TopoDS_Edge& edge, bool end) {
    return std::abs(BendAt(graph, graph.FindLink(edge), end != (edge.Orientation() == TopAbs_REVERSED) ? 1 : 0));
  };
  return !IsRing(chain) && std::min(bendAt(chain.front(), false), bendAt(chain.back(), true)) < SmoothAngle;
}

// The cone up to its tip, beyond the box.
TopoDS_Shape ConeThrough(const SurfaceForm& form, const Bnd_Box& box) {
  const gp_Pnt middle((box.CornerMin().XYZ() + box.CornerMax().XYZ()) / 2);
  const double reach = 2 * (form.frame.Location().Distance(middle) + std::sqrt(box.SquareExtent())),
               tip = -form.radius / std::sin(form.halfAngle), beside = tip < 0 ? LengthTolerance : -LengthTolerance;
  const double from = tip < 0 ? std::max(tip + beside, -reach) : -reach,
               to = tip < 0 ? reach : std::min(tip + beside, reach);
  const gp_Cone cone(form.frame, form.halfAngle, form.radius);
  return ToNormalForm(BRepBuilderAPI_MakeFace(cone, 0, 2 * std::numbers::pi, from, to).Face()).shape;
}

// The part of a wedge on this side of a face's surface. Null where the surface does not cut it.
KernelResult CutAt(const TopoDS_Face& end, const TopoDS_Shape& wedge, const gp_Pnt& inside) {
  const SurfaceForm form = FormOf(end);
  Bnd_Box box = BoxOf(wedge);
  TopoDS_Shape skin;
  if (form.kind == SurfaceKind::Plane) skin = PlaneThrough(form.frame, box);
  if (form.kind == SurfaceKind::Cylinder) skin = CylinderThrough(form.frame, form.radius, box);
  if (form.kind == SurfaceKind::Cone) skin = ConeThrough(form, box);
  if (skin.IsNull()) return {};
  const SplitPieces pieces = SplitBySkin(wedge, skin);
  for (const std::vector<TopoDS_Shape>* side : {&pieces.above, &pieces.below})
    for (const TopoDS_Shape& piece : *side)
      if (LocateInSolid(piece, inside) < 0) return {piece, pieces.result.history};
  return {};
}

// Slivers that stay behind beside a bevel may hang on the solid by an edge.
bool ShellsAreSound(const TopoDS_Shape& solid) {
  for (const TopoDS_Shell& shell : EachPart<TopoDS_Shell>(solid))
    if (BRepCheck_Shell(shell).Orientation() != BRepCheck_NoError) return false;
  return true;
}

class BevelCut {
  static constexpr double MostOff = 0.02;  // of the width
  // Where the bevel should meet its two sides.
  struct Rails {
    Stretch::Sides sides;
    std::array<gp_Pnt, 2> at;
  };

 public:
  BevelCut(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain, double length)
      : _Solid(solid),
        _Graph(graph),
        _Chain(chain),
        _Length(length),
        _IsOuter(KindOfEdge(graph, graph.FindLink(chain[0])) == EdgeKind::Convex),
        _Stretches(StretchesOf(graph, chain, length)),
        _Rails(FindRails()) {
    const auto needsSlope = [](const Stretch& each) { return each.IsPinched() && !each.AxisWithin(); };
    if (std::ranges::any_of(_Stretches, needsSlope)) _Slope = SlopeUnder(graph, chain, length);
  }

  // Whether the sides reach as far as the bevel. To find that out afterwards takes a hundred times as long.
  bool HasRoom() const {
    return std::ranges::all_of(_Rails, [&](const Rails& rails) {
      return LocateInFace(rails.sides[0], rails.at[0], MostOff * _Length) <= 0 &&
             LocateInFace(rails.sides[1], rails.at[1], MostOff * _Length) <= 0;
    });
  }

  // The wedge runs on beyond open ends, far enough for faces that lean away, but no further than to these ones.
  std::optional<KernelResult> Run(Ends ends) {
    constexpr double Beyond = 3;  // widths
    SweptWedge wedge = _Slope ? WedgeAlong(*_Slope, IsRing(_Chain), _Length, Beyond)
                              : WedgeAlong(_Stretches, IsRing(_Chain), _Length, Beyond);
    if (!IsRing(_Chain) && !(EndAt(false, wedge.whole, ends) && EndAt(true, wedge.whole, ends))) return {};
    const KernelResult cut = CombinedWith(wedge.whole.shape);
    const TopoDS_Shape& shape = cut.shape;
    if (shape.IsNull() || !ChangeIsSound(_Solid, shape) || !ShellsAreSound(shape)) return {};
    TopTools_IndexedMapOfShape left = CellsIn(shape, TopAbs_FACE);
    const auto imagesOf = [&](const TopoDS_Shape& face, const KernelResult& steps) {
      std::vector<TopoDS_Face> now = ImagesOf(std::vector<TopoDS_Face>{TopoDS::Face(face)}, *steps.history);
      std::erase_if(now, [&](const TopoDS_Face& image) { return !left.Contains(image); });
      return now;
    };
    TopTools_MapOfShape known;  // what the outcome may consist of
    for (const TopoDS_Face& face : EachFace(_Solid))
      for (const TopoDS_Face& image : imagesOf(face, cut)) known.Add(image);
    KernelResult all = wedge.whole;
    all.Then(cut);
    std::vector<std::vector<TopoDS_Face>> bevels;  // by stretch
    for (const TopoDS_Face& bevel : wedge.bevels)
      for (const TopoDS_Face& image : bevels.emplace_back(imagesOf(bevel, all))) known.Add(image);
    for (const TopoDS_Face& face : EachFace(wedge.whole.shape))
      for (const TopoDS_Face& image : imagesOf(face, cut))
        if (!known.Contains(image) && !ContinuesAnEnd(image)) return {};
    std::vector<TopoDS_Face> whole;
    for (const std::vector<TopoDS_Face>& faces : bevels) whole.insert(whole.end(), faces.begin(), faces.end());
    if (!IsAsWide(whole)) return {};
    const auto generated = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape faces;
      for (size_t i = 0; i < bevels.size(); i++)
        for (const TopoDS_Face& face : bevels[i])
          if (cell.IsSame(_Slope ? _Chain[i] : _Stretches[i].Edge())) faces.Append(face);
      return faces;
    };
    const auto modified = [&](const TopoDS_Shape& cell) { return cut.history->Modified(cell); };
    return OutcomeOf({_Solid}, shape, {modified, generated});
  }

 private:
  TopoDS_Vertex VertexAt(bool end) const {
    return end ? TopExp::LastVertex(_Chain.back(), true) : TopExp::FirstVertex(_Chain.front(), true);
  }

  bool EndAt(bool end, KernelResult& wedge, Ends ends) const {
    const Stretch& last = end ? _Stretches.back() : _Stretches.front();
    const Section section = last.SectionAt(0.5);
    const gp_Pnt inside((section[0].XYZ() + section[1].XYZ() + section[2].XYZ()) / 3);
    for (const TopoDS_Face& face : EndsOf(_Graph, VertexAt(end), last, _IsOuter, ends)) {
      const KernelResult cut = CutAt(face, wedge.shape, inside);
      if (cut.shape.IsNull()) return false;
      wedge.Then(cut);
    }
    return true;
  }

  // What the wedge opens of a face at its end becomes one with that. Nothing else merges: a bevel that it runs on into
  // stays a face of its own. Null when no single solid is left.
  KernelResult CombinedWith(const TopoDS_Shape& wedge) const {
    KernelResult cut = Boolean(_IsOuter ? BooleanKind::Difference : BooleanKind::Union, _Solid, wedge, false);
    cut.shape = OnlySolidOf(cut.shape);
    if (cut.shape.IsNull()) return cut;
    const TopTools_IndexedMapOfShape left = CellsIn(cut.shape, TopAbs_FACE);
    std::vector<TopoDS_Shape> borders;
    for (const TopoDS_Face& face : EachFace(wedge))
      for (const TopoDS_Shape& opened : ImagesOf({face}, *cut.history))
        if (left.Contains(opened) && ContinuesAnEnd(TopoDS::Face(opened)))
          for (const TopoDS_Edge& edge : EachEdge(opened)) borders.push_back(edge);
    if (!borders.empty()) cut.Then(Simplify(cut.shape, SameSurfaceGap, borders));
    return cut;
  }

  // Where the wedge was cut, the face there goes on.
  bool ContinuesAnEnd(const TopoDS_Face& face) const {
    for (const bool end : {false, true})
      for (const TopoDS_Face& each :
           EndsOf(_Graph, VertexAt(end), end ? _Stretches.back() : _Stretches.front(), _IsOuter, Ends::InTheWay))
        if (OnSameSurface(face, each)) return true;
    return false;
  }

  // At ends and mitres the bevel is not told by its sides.
  std::vector<Rails> FindRails() const {
    std::vector<gp_Pnt> ends;
    if (!IsRing(_Chain)) ends = {BRep_Tool::Pnt(VertexAt(false)), BRep_Tool::Pnt(VertexAt(true))};
    std::vector<const Stretch*> plain;
    for (const Stretch& stretch : _Stretches)
      if (stretch.AxisWithin())
        ends.push_back(stretch.PointAt(0)), ends.push_back(stretch.PointAt(1));
      else
        plain.push_back(&stretch);
    std::vector<Rails> all;
    for (const Stretch* stretch : plain)
      for (const double at : {0.5, 0.1, 0.3, 0.7, 0.9}) {
        const Rails rails{stretch->Beside(), {stretch->RailAt(0, at), stretch->RailAt(1, at)}};
        const auto isNear = [&](const gp_Pnt& end) { return end.Distance(rails.at[0]) < 3 * _Length; };
        if (at == 0.5 || std::ranges::none_of(ends, isNear)) all.push_back(rails);
      }
    return all;
  }

  bool IsAsWide(const std::vector<TopoDS_Face>& bevel) const {
    const auto isOn = [&](const gp_Pnt& point) {
      return std::ranges::any_of(bevel, [&](const TopoDS_Face& face) {
        return ProjectOnSurface(face, point).distance < MostOff * _Length &&
               LocateInFace(face, point, MostOff * _Length) <= 0;
      });
    };
    return std::ranges::all_of(_Rails, [&](const Rails& rails) {
      const auto& [one, other] = rails.at;
      return isOn(one) && isOn(other) && isOn(one.Translated(gp_Vec(one, other) / 2));
    });
  }

  const TopoDS_Shape& _Solid;
  const FaceGraph& _Graph;
  const std::vector<TopoDS_Edge>& _Chain;
  double _Length;
  bool _IsOuter;
  std::vector<Stretch> _Stretches;
  std::vector<Rails> _Rails;
  std::optional<Slope> _Slope;  // where only that lets the bevel end in a tip
};

}  // namespace

std::optional<KernelResult> BevelAlong(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                       double length) {
  const std::vector<TopoDS_Edge> chain = SmoothChain(graph, edge);
  const EdgeKind kind = KindOfEdge(graph, graph.FindLink(edge));
  const auto isAlike = [&](const TopoDS_Edge& each) { return KindOfEdge(graph, graph.FindLink(each)) == kind; };
  if ((kind != EdgeKind::Convex && kind != EdgeKind::Concave) || !std::ranges::all_of(chain, isAlike)) return {};
  if (FadesOut(graph, chain)) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    BevelCut cut(solid, graph, chain, length);
    if (!cut.HasRoom()) return {};
    const auto bevel = OrNone([&] { return cut.Run(Ends::All); });
    return bevel || IsRing(chain) ? bevel : cut.Run(Ends::InTheWay);
  });
}

}  // namespace kernel
