#include "BevelAlongKernel.h"

#include <BRepBuilderAPI_GTransform.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepCheck_Shell.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <GeomFill.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <gp_Cone.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "FaceBorderKernel.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimpleFormsKernel.h"
#include "SimplifyKernel.h"
#include "SkinsKernel.h"
#include "SurfaceFormKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

// Between two arcs around one axis a plane, a cylinder or a cone, which the kernel intersects sooner than a free form.
// `middle` is a point over the middle of the arcs.
Handle(Geom_Surface) RuledBetween(const CurvePiece& one, const CurvePiece& other, const gp_Pnt& middle) {
  const auto first = Handle(Geom_Circle)::DownCast(one.curve), second = Handle(Geom_Circle)::DownCast(other.curve);
  if (!first.IsNull() && !second.IsNull() && first->Circ().Axis().IsCoaxial(second->Circ().Axis(), 1e-7, 1e-7)) {
    const gp_Dir axis = first->Circ().Axis().Direction();
    const gp_Pnt centre = first->Circ().Location();
    const double height = gp_Vec(centre, second->Circ().Location()).Dot(axis),
                 wider = second->Circ().Radius() - first->Circ().Radius();
    const gp_Vec out(centre, middle);
    const gp_Ax3 frame(centre, axis, gp_Dir(axis.XYZ() * out.Dot(axis) - out.XYZ()));  // the seam lies on the far side
    if (std::abs(height) < 1e-7) return new Geom_Plane(frame);
    if (std::abs(wider) < 1e-7) return new Geom_CylindricalSurface(frame, first->Circ().Radius());
    return new Geom_ConicalSurface(frame, std::atan(wider / height), first->Circ().Radius());
  }
  const auto pieceOf = [](const CurvePiece& piece) {
    return new Geom_TrimmedCurve(piece.curve, piece.first, piece.last);
  };
  return GeomFill::Surface(pieceOf(one), pieceOf(other));
}

// A wedge along stretches that run on smoothly. Its faces share their edges.
class WedgeMaker {
 public:
  WedgeMaker(const std::vector<Stretch>& stretches, bool isRing, double length)
      : _Length(length), _IsRing(isRing), _Stretches(stretches), _Spans(stretches.size(), {0, 1}) {}

  void GrowAt(bool end, double widths) {
    end ? _Spans.back().second += MoreAt(_Stretches.back(), widths)
        : _Spans.front().first -= MoreAt(_Stretches.front(), widths);
  }

  TopoDS_Shape Build() {
    const int count = int(_Stretches.size());
    for (int i = 0; i < count; i++) AddCorner(_Stretches[i].SectionAt(_Spans[i].first));
    if (!_IsRing) AddCorner(_Stretches.back().SectionAt(_Spans.back().second));
    std::vector<TopoDS_Shape> faces;
    for (int i = 0; i < count; i++)
      for (int side = 0; side < 3; side++) {
        const TopoDS_Face face = SideOf(i, side);
        if (face.IsNull()) throw KernelFailure("the bevel has no surface there", {_Stretches[i].Edge()});
        faces.push_back(face);
        if (side == 0) _Bevels.push_back(face);
      }
    if (!_IsRing)
      for (const bool atEnd : {false, true}) faces.push_back(LidAt(atEnd));
    return JoinNeighbours({faces}, true).shape;
  }

  const std::vector<TopoDS_Face>& Bevels() const { return _Bevels; }  // one for each stretch

 private:
  struct Corner {
    Section section;
    std::array<TopoDS_Vertex, 3> vertices;
    std::array<TopoDS_Edge, 3> across;  // from each vertex to the next one
  };

  // How far a wedge runs on beyond an open end, as a share of the stretch there.
  double MoreAt(const Stretch& last, double widths) const {
    constexpr double MostOfArc = 0.25;
    if (!last.IsEndless()) return 0;
    const double share = widths * _Length / last.Size();
    return FormOf(last.Edge()).kind == CurveKind::Line ? share : std::min(share, MostOfArc);
  }

  void AddCorner(const Section& section) {
    Corner corner{section, {}, {}};
    for (int i = 0; i < 3; i++) BRep_Builder().MakeVertex(corner.vertices[i], section[i], Precise);
    for (int i = 0; i < 3; i++)
      corner.across[i] =
          EdgeAlong(StraightPiece(section[i], section[(i + 1) % 3]), corner.vertices[i], corner.vertices[(i + 1) % 3]);
    _Corners.push_back(corner);
  }

  const Corner& CornerAt(int index) const { return _Corners[index % _Corners.size()]; }

  // The three rails of a stretch ask for the same ones.
  const Section& SectionOf(int stretch, double at) {
    const auto [found, isNew] = _Sections.try_emplace({stretch, at});
    if (isNew) found->second = _Stretches[stretch].SectionAt(at);
    return found->second;
  }

  // The way of a corner along a stretch. Where the next one begins a little off, it is led there.
  const CurvePiece& RailOf(int stretch, int corner) {
    const auto [found, isNew] = _Rails.try_emplace({stretch, corner});
    if (!isNew) return found->second.piece;
    const Stretch& along = _Stretches[stretch];
    const auto [from, to] = _Spans[stretch];
    const gp_Vec off(along.SectionAt(to)[corner], CornerAt(stretch + 1).section[corner]);
    const bool isOff = off.Magnitude() > Precise / 2;
    const auto at = [&, from = from, to = to](double share) {
      const gp_Pnt point = SectionOf(stretch, from + (to - from) * share)[corner];
      return isOff ? point.Translated(off * share) : point;
    };
    const auto tangent = [&, from = from, to = to](double share) { return along.Along(from + (to - from) * share); };
    found->second.piece = CurveThrough(Unfolded(at, tangent, along), Fine * _Length);
    found->second.edge =
        EdgeAlong(found->second.piece, CornerAt(stretch).vertices[corner], CornerAt(stretch + 1).vertices[corner]);
    return found->second.piece;
  }

  // Where an edge is bent tighter than the bevel is wide, the border on its inner side turns back for a while. It takes
  // a short cut there.
  static std::function<gp_Pnt(double)> Unfolded(const std::function<gp_Pnt(double)>& at,
                                                const std::function<gp_Vec(double)>& tangent, const Stretch& stretch) {
    constexpr int Steps = 32;
    constexpr double Least = 0.01, Again = 0.1;  // of the way that the edge takes meanwhile
    const double step = stretch.Size() / Steps;
    const auto runsOn = [&](int a, int b, double least) {
      const double from = double(a) / Steps, to = double(b) / Steps;
      return gp_Vec(at(from), at(to)).Dot(tangent((from + to) / 2)) > least * (b - a) * step;
    };
    int from = Steps, to = 0;
    for (int i = 0; i < Steps; i++)
      if (!runsOn(i, i + 1, Least)) from = std::min(from, i), to = i + 1;
    if (from == Steps) return at;
    while (!runsOn(from, to, Again)) {
      if (from == 0 && to == Steps)
        throw KernelFailure("the edge is bent tighter than the bevel is wide", {stretch.Edge()});
      from = std::max(from - 1, 0), to = std::min(to + 1, Steps);
    }
    const double first = double(from) / Steps, last = double(to) / Steps;
    const gp_Pnt start = at(first), end = at(last);
    // As the border runs beside the short cut; at an end of the stretch nothing is beside it.
    const auto slope = [&](double place, double beside) {
      return beside < 0 || beside > 1 ? tangent(place) * start.Distance(end)
                                      : gp_Vec(at(place), at(beside)) * ((last - first) / (beside - place));
    };
    constexpr double Beside = 1e-4;
    const gp_Vec out = slope(first, first - Beside), in = slope(last, last + Beside);
    return [=](double share) {
      if (share <= first || share >= last) return at(share);
      const double t = (share - first) / (last - first), u = 1 - t;
      return gp_Pnt(start.XYZ() * (u * u * (1 + 2 * t)) + out.XYZ() * (u * u * t) - in.XYZ() * (t * t * u) +
                    end.XYZ() * (t * t * (1 + 2 * u)));
    };
  }

  // The face between two corners all along a stretch.
  TopoDS_Face SideOf(int stretch, int corner) {
    const int next = (corner + 1) % 3;
    const double middle = (_Spans[stretch].first + _Spans[stretch].second) / 2;
    const Section section = _Stretches[stretch].SectionAt(middle);
    const gp_Pnt centre((section[0].XYZ() + section[1].XYZ() + section[2].XYZ()) / 3),
        on((section[corner].XYZ() + section[next].XYZ()) / 2);
    TopoDS_Face like;
    BRep_Builder().MakeFace(like, RuledBetween(RailOf(stretch, corner), RailOf(stretch, next), on), Precise);
    const gp_Vec outwards(centre, on);
    if (OutwardNormal(like, on).Dot(outwards) < 0) like.Reverse();
    const Corner &start = CornerAt(stretch), &end = CornerAt(stretch + 1);
    RunningEdges border{_Rails[{stretch, corner}].edge, end.across[corner],
                        TopoDS::Edge(_Rails[{stretch, next}].edge.Reversed()),
                        TopoDS::Edge(start.across[corner].Reversed())};
    if (_Stretches[stretch].Along(middle).Crossed(gp_Vec(section[corner], section[next])).Dot(outwards) < 0) {
      std::reverse(border.begin(), border.end());
      for (TopoDS_Edge& edge : border) edge.Reverse();
    }
    return FaceWithBorders(like, {}, {border},
                           [&](const gp_Pnt& point) { return ProjectOnSurface(like, point).parameter; });
  }

  TopoDS_Face LidAt(bool atEnd) const {
    const Corner& corner = atEnd ? _Corners.back() : _Corners.front();
    const gp_Vec along =
        atEnd ? _Stretches.back().Along(_Spans.back().second) : -_Stretches.front().Along(_Spans.front().first);
    const Section& at = corner.section;
    const gp_Vec normal = gp_Vec(at[0], at[1]).Crossed(gp_Vec(at[0], at[2]));
    RunningEdges border(corner.across.begin(), corner.across.end());
    if (normal.Dot(along) < 0) {
      std::reverse(border.begin(), border.end());
      for (TopoDS_Edge& edge : border) edge.Reverse();
    }
    TopoDS_Face like;
    BRep_Builder().MakeFace(like, new Geom_Plane(at[0], normal.Dot(along) < 0 ? -normal : normal), Precise);
    return FaceWithBorders(like, {}, {border});
  }

  static constexpr double Precise = 1e-7, Fine = 1e-4;  // the latter of the width

  struct Rail {
    CurvePiece piece;
    TopoDS_Edge edge;
  };

  double _Length;
  bool _IsRing;
  std::vector<Stretch> _Stretches;
  std::vector<std::pair<double, double>> _Spans;  // of each stretch, beyond 0 and 1 at open ends
  std::vector<Corner> _Corners;
  std::map<std::pair<int, int>, Rail> _Rails;           // by stretch and corner
  std::map<std::pair<int, double>, Section> _Sections;  // by stretch and place
  std::vector<TopoDS_Face> _Bevels;
};

// The wedge around an arc that is bent tighter than the bevel is wide, up to its axis. The bevel is a cone with its tip
// there.
TopoDS_Shape TurnedWedge(const Stretch& arc, const gp_Ax1& axis, double angle) {
  const Section section = arc.SectionAt(0);
  const gp_Vec out = gp_Vec(axis.Location(), arc.PointAt(0)).Normalized();
  const auto outOf = [&](const gp_Pnt& point) { return gp_Vec(axis.Location(), point).Dot(out); };
  BRepBuilderAPI_MakePolygon profile;
  for (int i = 0; i < 3; i++) {
    const gp_Pnt &from = section[i], &to = section[(i + 1) % 3];
    const double a = outOf(from), b = outOf(to);
    if (a > 0) profile.Add(from);
    if ((a > 0) != (b > 0)) profile.Add(from.Translated(gp_Vec(from, to) * (a / (a - b))));
  }
  profile.Close();
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(profile.Wire()).Face(), axis, angle).Shape();
}

// Halfway between the outer border of such a bevel and its inner one, or its tip.
TopoDS_Face BevelOf(const TopoDS_Shape& wedge, const Stretch& arc, const gp_Ax1& axis) {
  const Section section = arc.SectionAt(0.5);
  const gp_Vec out(axis.Location(), arc.PointAt(0.5));
  double from = gp_Vec(axis.Location(), section[0]).Dot(out), to = gp_Vec(axis.Location(), section[1]).Dot(out);
  const bool isFirst = from > to;
  const double share = std::min(isFirst ? from / (from - to) : to / (to - from), 1.);
  const gp_Pnt &outer = section[isFirst ? 0 : 1], &inner = section[isFirst ? 1 : 0];
  const gp_Pnt middle = outer.Translated(gp_Vec(outer, inner) * (share / 2));
  for (const TopoDS_Face& face : EachFace(wedge))
    if (LocateInFace(face, middle) == -1) return face;
  throw KernelFailure("the bevel has no surface there", {arc.Edge()});
}

double AngleOf(const Stretch& arc, const gp_Ax1& axis) {
  const gp_Vec start(axis.Location(), arc.PointAt(0)), middle(axis.Location(), arc.PointAt(0.5));
  return 2 * start.AngleWithRef(middle, axis.Direction());
}

// All around a pin the bevel can end in its tip, but not beyond.
SweptWedge RoundWedge(const std::vector<Stretch>& ring, const gp_Ax1& axis) {
  const gp_Vec out = gp_Vec(axis.Location(), ring[0].PointAt(0)).Normalized();
  for (const int side : {0, 1})
    if (gp_Vec(axis.Location(), ring[0].RailAt(side, 0)).Dot(out) < -LengthTolerance)
      throw KernelFailure("the face is smaller than the bevel", {ring[0].Edge()});
  SweptWedge wedge;
  wedge.whole.shape = ToNormalForm(TurnedWedge(ring[0], axis, 2 * std::numbers::pi)).shape;
  for (const Stretch& arc : ring) wedge.bevels.push_back(BevelOf(wedge.whole.shape, arc, axis));
  return wedge;
}

}  // namespace

SweptWedge WedgeAlong(const std::vector<Stretch>& stretches, bool isRing, const Widths& widths, double beyond) {
  const std::optional<gp_Ax1> whole = stretches[0].Axis();
  const auto turnsToo = [&](const Stretch& other) {
    const std::optional<gp_Ax1> axis = other.Axis();
    return axis && axis->IsCoaxial(*whole, 1e-6, LengthTolerance);
  };
  if (isRing && whole && std::ranges::all_of(stretches, turnsToo)) return RoundWedge(stretches, *whole);
  std::vector<std::optional<gp_Ax1>> axes;
  for (const Stretch& stretch : stretches) axes.push_back(stretch.AxisWithin());
  // Both ends of one solid would run into each other.
  const bool endsAtItsStart = !isRing && stretches.size() > 1 &&
                              stretches.back().PointAt(1).Distance(stretches[0].PointAt(0)) < LengthTolerance;
  SweptWedge wedge;
  if (!endsAtItsStart && std::ranges::none_of(axes, [](const auto& axis) { return axis.has_value(); })) {
    WedgeMaker all(stretches, isRing, widths.Most());
    if (!isRing) all.GrowAt(false, beyond), all.GrowAt(true, beyond);
    wedge.whole.shape = all.Build();
    wedge.bevels = all.Bevels();
    return wedge;
  }
  std::vector<TopoDS_Shape> parts;
  for (size_t i = 0; i < stretches.size(); i++) {
    if (axes[i]) {
      parts.push_back(TurnedWedge(stretches[i], *axes[i], AngleOf(stretches[i], *axes[i])));
      wedge.bevels.push_back(BevelOf(parts.back(), stretches[i], *axes[i]));
      continue;
    }
    WedgeMaker part({stretches[i]}, false, widths.Most());
    if (!isRing && i == 0) part.GrowAt(false, beyond);
    if (!isRing && i + 1 == stretches.size()) part.GrowAt(true, beyond);
    parts.push_back(part.Build());
    wedge.bevels.push_back(part.Bevels()[0]);
  }
  wedge.whole = Join(parts, LengthTolerance / 10);  // the edges of other systems run on into each other no better
  return wedge;
}

SweptWedge WedgeAlong(const Slope& slope, bool isRing, const Widths& widths, double beyond) {
  SweptWedge wedge = WedgeAlong(slope.upright, isRing, widths, beyond);
  BRepBuilderAPI_GTransform lean(wedge.whole.shape, slope.lean, true);
  wedge.whole.Then(StepOf({wedge.whole.shape}, lean.Shape(), ImagesOf(lean)));
  wedge.whole.Then(WithoutFlatSplines(wedge.whole.shape));
  return wedge;
}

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
    gp_Pnt inside;  // the bevel's section there
  };

 public:
  BevelCut(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain,
           const Widths& widths, bool upToGround)
      : _Solid(solid),
        _Graph(graph),
        _Chain(chain),
        _Widths(widths),
        _UpToGround(upToGround),
        _IsOuter(KindOfEdge(graph, graph.FindLink(chain[0])) == EdgeKind::Convex),
        _Stretches(StretchesOf(graph, chain, widths)),
        _Rails(FindRails()) {
    const auto needsSlope = [](const Stretch& each) { return each.IsPinched() && !each.AxisWithin(); };
    if (std::ranges::any_of(_Stretches, needsSlope)) _Slope = SlopeUnder(graph, chain, widths);
  }

  // Whether the sides reach as far as the bevel, or end at a wall that can end it, too. To find that out afterwards
  // takes a hundred times as long.
  bool HasRoom() {
    std::vector<Rails> within;
    for (const Rails& rails : _Rails)
      if (!IsOff(rails, 0) && !IsOff(rails, 1))
        within.push_back(rails);
      else if (!FindWallsBeyond(rails))
        return false;
    if (within.empty()) return _Rails.empty();  // a cone up to its tip has none
    _Rails = std::move(within);
    if (!_IsOuter) FindWallsBeside();
    return true;
  }

  // The wedge runs on beyond open ends, far enough for faces that lean away, but no further than to these ones.
  std::optional<KernelResult> Run(Ends ends) {
    constexpr double Beyond = 3;  // widths
    SweptWedge wedge = _Slope ? WedgeAlong(*_Slope, IsRing(_Chain), _Widths, Beyond)
                              : WedgeAlong(_Stretches, IsRing(_Chain), _Widths, Beyond);
    if (!IsRing(_Chain) && !(EndAt(false, wedge.whole, ends) && EndAt(true, wedge.whole, ends))) return {};
    for (const TopoDS_Face& wall : _Walls) {
      const KernelResult within = CutAt(wall, wedge.whole.shape, _Rails[0].inside);
      if (within.shape.IsNull()) return {};
      wedge.whole.Then(within);
    }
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

  bool IsOff(const Rails& rails, int side) const {
    return LocateInFace(rails.sides[side], rails.at[side], MostOff * _Widths.On(side)) > 0;
  }

  // Where the ground of an inner edge ends before the bevel does, this would hang over; on the side of an outer one it
  // may run into what that stands on.
  bool FindWallsBeyond(const Rails& rails) {
    if (_IsOuter && !_UpToGround) return false;
    const EdgeKind wanted = _IsOuter ? EdgeKind::Concave : EdgeKind::Convex;
    for (const int side : {0, 1}) {
      if (!IsOff(rails, side)) continue;
      const int ground = _Graph.FindFace(rails.sides[side]);
      const auto distanceTo = [&](int link) { return ProjectOnEdge(_Graph.Edge(link), rails.at[side]).distance; };
      const int border = ground < 0 ? -1 : *std::ranges::min_element(_Graph.LinksOf(ground), {}, distanceTo);
      if (border < 0 || KindOfEdge(_Graph, border) != wanted) return false;
      const TopoDS_Face& wall = _Graph.Face(_Graph.Across(border, ground));
      if (!HasCell(_Walls, wall)) _Walls.push_back(wall);
    }
    return true;
  }

  // The same where the bevel only just passes one. Those that the edge ends at are no such.
  void FindWallsBeside() {
    for (const Stretch& stretch : _Stretches)
      for (const TopoDS_Face& side : stretch.Beside())
        for (const auto [border, wall] : _Graph.Around(_Graph.FindFace(side))) {
          if (KindOfEdge(_Graph, border) != EdgeKind::Convex || HasCell(_Walls, _Graph.Face(wall))) continue;
          const double gap = NearestPoints(_Graph.Edge(border), stretch.Edge()).distance;
          if (gap > LengthTolerance && gap < _Widths.Most()) _Walls.push_back(_Graph.Face(wall));
        }
  }

  static gp_Pnt InsideOf(const Section& section) {
    return (section[0].XYZ() + section[1].XYZ() + section[2].XYZ()) / 3;
  }

  bool EndAt(bool end, KernelResult& wedge, Ends ends) const {
    const Stretch& last = end ? _Stretches.back() : _Stretches.front();
    const gp_Pnt inside = _Walls.empty() ? InsideOf(last.SectionAt(0.5)) : _Rails[0].inside;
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
    return HasSurfaceOf(_Walls, face);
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
        const Rails rails{
            stretch->Beside(), {stretch->RailAt(0, at), stretch->RailAt(1, at)}, InsideOf(stretch->SectionAt(at))};
        const auto isNear = [&](const gp_Pnt& end) { return end.Distance(rails.at[0]) < 3 * _Widths.Most(); };
        if (at == 0.5 || std::ranges::none_of(ends, isNear)) all.push_back(rails);
      }
    return all;
  }

  bool IsAsWide(const std::vector<TopoDS_Face>& bevel) const {
    const auto isOn = [&](const gp_Pnt& point) {
      return std::ranges::any_of(bevel, [&](const TopoDS_Face& face) {
        return ProjectOnSurface(face, point).distance < MostOff * _Widths.Least() &&
               LocateInFace(face, point, MostOff * _Widths.Least()) <= 0;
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
  Widths _Widths;
  bool _UpToGround, _IsOuter;
  std::vector<Stretch> _Stretches;
  std::vector<Rails> _Rails;
  std::vector<TopoDS_Face> _Walls;  // beyond which the sides don't reach as far as the bevel
  std::optional<Slope> _Slope;      // where only that lets the bevel end in a tip
};

}  // namespace

std::optional<KernelResult> BevelAlong(const TopoDS_Shape& solid, const FaceGraph& graph, const ChamferRibbon& ribbon,
                                       bool upToGround) {
  const TopoDS_Edge& edge = ribbon.edges[0];
  const std::vector<TopoDS_Edge> chain = SmoothChain(graph, edge);
  const EdgeKind kind = KindOfEdge(graph, graph.FindLink(edge));
  const auto isAlike = [&](const TopoDS_Edge& each) { return KindOfEdge(graph, graph.FindLink(each)) == kind; };
  if ((kind != EdgeKind::Convex && kind != EdgeKind::Concave) || !std::ranges::all_of(chain, isAlike)) return {};
  const std::optional<Widths> widths = WidthsAlong(graph, ribbon, chain);
  if (!widths || FadesOut(graph, chain)) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    BevelCut cut(solid, graph, chain, *widths, upToGround);
    if (!cut.HasRoom()) return {};
    const auto bevel = OrNone([&] { return cut.Run(Ends::All); });
    return bevel || IsRing(chain) ? bevel : cut.Run(Ends::InTheWay);
  });
}

}  // namespace kernel
