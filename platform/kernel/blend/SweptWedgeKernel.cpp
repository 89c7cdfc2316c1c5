#include "SweptWedgeKernel.h"

#include <BRepBuilderAPI_GTransform.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <GeomFill.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>

#include "CombineKernel.h"
#include "FaceBorderKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "SimpleFormsKernel.h"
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

SweptWedge WedgeAlong(const std::vector<Stretch>& stretches, bool isRing, double length, double beyond) {
  const std::optional<gp_Ax1> whole = stretches[0].Axis();
  const auto turnsToo = [&](const Stretch& other) {
    const std::optional<gp_Ax1> axis = other.Axis();
    return axis && axis->IsCoaxial(*whole, 1e-6, LengthTolerance);
  };
  if (isRing && whole && std::ranges::all_of(stretches, turnsToo)) return RoundWedge(stretches, *whole);
  std::vector<std::optional<gp_Ax1>> axes;
  for (const Stretch& stretch : stretches) axes.push_back(stretch.AxisWithin());
  SweptWedge wedge;
  if (std::ranges::none_of(axes, [](const auto& axis) { return axis.has_value(); })) {
    WedgeMaker all(stretches, isRing, length);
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
    WedgeMaker part({stretches[i]}, false, length);
    if (!isRing && i == 0) part.GrowAt(false, beyond);
    if (!isRing && i + 1 == stretches.size()) part.GrowAt(true, beyond);
    parts.push_back(part.Build());
    wedge.bevels.push_back(part.Bevels()[0]);
  }
  wedge.whole = Join(parts, LengthTolerance / 10);  // the edges of other systems run on into each other no better
  return wedge;
}

SweptWedge WedgeAlong(const Slope& slope, bool isRing, double length, double beyond) {
  SweptWedge wedge = WedgeAlong(slope.upright, isRing, length, beyond);
  BRepBuilderAPI_GTransform lean(wedge.whole.shape, slope.lean, true);
  wedge.whole.Then(StepOf({wedge.whole.shape}, lean.Shape(), ImagesOf(lean)));
  wedge.whole.Then(WithoutFlatSplines(wedge.whole.shape));
  return wedge;
}

}  // namespace kernel
