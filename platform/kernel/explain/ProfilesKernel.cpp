#include "ProfilesKernel.h"

#include <BRepAlgoAPI_Section.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepOffsetAPI_MakeOffset.hxx>
#include <GCE2d_MakeCircle.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <Geom_Plane.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_HSequenceOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <gp_Circ.hxx>
#include <gp_Lin.hxx>

#include "AxialPlaces.h"
#include "CompoundKernel.h"
#include "FaceRange.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "RevolutionsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WallSectionKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double NearlyThere = 0.01 * LengthTolerance;  // ends of arcs, but for those of free forms
constexpr double Fractions[] = {0, 0.25, 0.5, 0.75, 1};

template <class Visit>
void ForPointsOf(const TopoDS_Shape& shape, const Visit& visit) {
  for (const TopoDS_Edge& edge : EachEdge(shape))
    if (!BRep_Tool::Degenerated(edge))
      for (double fraction : Fractions) visit(PointAt(edge, fraction));
}

struct Range {
  double low = 1e100, high = -1e100;
  void Add(double value) { low = std::min(low, value), high = std::max(high, value); }
  double Middle() const { return (low + high) / 2; }
};

// A piece of a half-section: x is the distance from the axis, y the height along it. An arc when it has a radius.
struct Piece {
  gp_Pnt2d from, to;
  gp_Pnt2d centre = {}, middle = {};
  double radius = 0;
  bool endsBeside = false;       // between it and the axis there is none of what is turned
  double before = 0, after = 0;  // how much longer it has to be at its ends, where nothing goes on there
  Handle(Geom_Curve) line = {};  // a free one, in space
  double first = 0, last = 0;
};

class HalfSection {
 public:
  explicit HalfSection(const Revolution& revolution)
      : _Frame(revolution.axis.Location(), revolution.axis.Direction(), revolution.start), _Adds(revolution.adds) {
    for (const auto* flat : {&revolution.caps, &revolution.seats})
      for (const TopoDS_Face& face : *flat) _Levels.push_back(HeightOf(FormOf(face).frame.Location()));
    for (const LostWall& wall : revolution.lost) Add(Piece{wall.from, wall.to});
    for (const TopoDS_Face& face : revolution.faces) Add(face);
    for (const TopoDS_Face& cap : revolution.caps) AddCap(cap);
  }

  // Of its pieces; 0 unless they are closed, or stand on one flat face beside the axis.
  double LengthAround() const {
    const std::vector<Piece> chain = Chain();
    if (chain.size() < 2) return 0;
    const gp_Pnt2d first = chain.front().from, last = chain.back().to;
    if (!Meet(first, last) && !(_Adds && std::abs(first.Y() - last.Y()) <= LengthTolerance)) return 0;
    double length = 0;
    for (const Piece& piece : chain) length += LengthOf(piece);
    return length;
  }
  TopoDS_Wire Close() const {
    std::vector<Piece> chain = Chain();
    if (chain.empty()) return {};
    if (!Meet(chain.front().from, chain.back().to)) Lengthen(chain);
    const gp_Pnt2d first = chain.front().from, last = chain.back().to;
    const auto add = [&](const gp_Pnt2d& from, const gp_Pnt2d& to) {
      if (!Meet(from, to)) chain.push_back({from, to});
    };
    if (!chain.front().endsBeside && !chain.back().endsBeside && ReachesAxis(chain, first) &&
        ReachesAxis(chain, last)) {
      const gp_Pnt2d foot(0, first.Y()), head(0, last.Y());
      if (Meet(head, foot))
        add(last, first);  // a groove in a flat face
      else
        add(last, head), add(head, foot), add(foot, first);
    } else if (const bool isFirst = first.X() <= LengthTolerance; isFirst != (last.X() <= LengthTolerance)) {
      // A bore that ends in something else: below it there is material up to the axis.
      const gp_Pnt2d foot(0, (isFirst ? last : first).Y());
      add(last, foot), add(foot, first);
    } else {
      add(last, first);
    }
    return WireOf(chain);
  }
  TopoDS_Wire CloseAt(double radius) const {
    std::vector<Piece> chain = Chain();
    if (chain.empty() || Meet(chain.front().from, chain.back().to)) return {};
    const auto lead = [&](const gp_Pnt2d& from, gp_Pnt2d& to, bool isCutOff) {
      constexpr double Beyond = 0.05;  // of a wall along the axis: its border may bulge between its places
      const double way = to.X() - from.X(), left = (radius - to.X()) / way;
      if (isCutOff && std::abs(way) <= LengthTolerance) to.Translate(Beyond * gp_Vec2d(from, to));
      if (isCutOff && std::abs(way) > LengthTolerance && left > 0) to.Translate(left * gp_Vec2d(from, to));
      return gp_Pnt2d(radius, to.Y());
    };
    Piece &front = chain.front(), &back = chain.back();
    const gp_Pnt2d first = lead(front.to, front.from, front.before > 0),
                   last = lead(back.from, back.to, back.after > 0);
    const gp_Pnt2d start = front.from, end = back.to;
    for (const Piece& piece : {Piece{end, last}, Piece{last, first}, Piece{first, start}})
      if (!Meet(piece.from, piece.to)) chain.push_back(piece);
    return WireOf(chain);
  }

 private:
  static bool Meet(const gp_Pnt2d& a, const gp_Pnt2d& b) { return a.Distance(b) <= 2 * LengthTolerance; }
  static double LengthOf(const Piece& piece) {
    if (!piece.line.IsNull())
      return GCPnts_AbscissaPoint::Length(GeomAdaptor_Curve(piece.line, piece.first, piece.last));
    if (piece.radius == 0) return piece.from.Distance(piece.to);
    return 2 * piece.radius * std::abs(gp_Vec2d(piece.centre, piece.from).Angle(gp_Vec2d(piece.centre, piece.middle)));
  }
  double HeightOf(const gp_Pnt& point) const { return HeightOver(_Frame, point); }
  // Free borders run a little beside the flat faces on which they end: there it ends in their very planes, or nothing
  // that is built on them would meet it cleanly.
  gp_Pnt2d Flat(const gp_Pnt& point) const {
    const double height = HeightOf(point);
    const auto level =
        std::ranges::find_if(_Levels, [&](double one) { return std::abs(one - height) <= LengthTolerance; });
    return {gp_Lin(_Frame.Axis()).Distance(point), level == _Levels.end() ? height : *level};
  }
  gp_Pnt Lifted(const gp_Pnt2d& point) const {
    return _Frame.Location().Translated(gp_Vec(_Frame.XDirection()) * point.X() +
                                        gp_Vec(_Frame.Direction()) * point.Y());
  }

  // Nothing of a closed or hollow section lies between a point and the axis.
  static bool ReachesAxis(const std::vector<Piece>& chain, const gp_Pnt2d& point) {
    if (Meet(chain.front().from, chain.back().to)) return false;
    return std::ranges::none_of(chain, [&](const Piece& piece) {
      const double low = std::min(piece.from.Y(), piece.to.Y()), high = std::max(piece.from.Y(), piece.to.Y());
      return point.Y() > low + LengthTolerance && point.Y() < high - LengthTolerance &&
             std::min(piece.from.X(), piece.to.X()) < point.X() - LengthTolerance;
    });
  }

  // Where a bore comes out of something bent or of an edge, there was more in its middle than its border tells.
  void ReachThroughBorders(const TopoDS_Face& face, Piece& piece) const {
    constexpr double Beyond = 0.25;  // of its radius
    const double start = Along(_Frame.Location(), _Frame.Direction());
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      if (BRep_Tool::Degenerated(edge) || FormOf(edge).kind == CurveKind::Line) continue;
      const auto [from, to] = HeightsAround({edge}, _Frame.Direction());
      if (to - from <= LengthTolerance) continue;
      if (from - start <= piece.from.Y()) piece.before = Beyond * piece.from.X();
      if (to - start >= piece.to.Y()) piece.after = Beyond * piece.to.X();
    }
  }
  static void Lengthen(std::vector<Piece>& chain) {
    Piece &first = chain.front(), &last = chain.back();
    const auto beyond = [](const gp_Pnt2d& from, const gp_Pnt2d& to, double by) {
      const gp_Pnt2d place = to.Translated(gp_Vec2d(from, to).Normalized() * by);
      return gp_Pnt2d(std::max(0., place.X()), place.Y());
    };
    if (first.before > 0) first.from = beyond(first.to, first.from, first.before);
    if (last.after > 0) last.to = beyond(last.from, last.to, last.after);
  }
  bool EndsBeside(const TopoDS_Face& face) const {
    const gp_Pnt2d inner = InnerParameter(face);
    const gp_Pnt place = PointAt(face, inner);
    const gp_Vec outwards(_Frame.Location().Translated(gp_Vec(_Frame.Direction()) * Flat(place).Y()), place);
    return (gp_Vec(OutwardNormal(face, inner)).Dot(outwards) < 0) == _Adds;
  }
  void Add(const FreeTurn& turn, const TopoDS_Face& face) {
    const auto at = [&](double part) { return turn.line->Value(turn.first + part * (turn.last - turn.first)); };
    Piece piece{Flat(at(0)), Flat(at(1)), {}, Flat(at(0.5))};
    gp_Vec arm;  // to a place that is not on the axis
    for (const double part : {0.0, 0.5, 1.0})
      if (Flat(at(part)).X() > LengthTolerance) arm = gp_Vec(_Frame.Location(), at(part));
    gp_Trsf back;
    back.SetRotation(_Frame.Axis(), -AngleAbout(_Frame, arm));
    piece.line = Handle(Geom_Curve)::DownCast(turn.line->Transformed(back));
    piece.first = turn.first, piece.last = turn.last;
    piece.endsBeside = EndsBeside(face);
    Add(piece);
  }

  void Add(const TopoDS_Face& face) {
    const SurfaceForm form = FormOf(face);
    if (form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone) {
      gp_Pnt2d low(0, 1e100), high(0, -1e100);
      ForPointsOf(face, [&](const gp_Pnt& point) {
        const gp_Pnt2d at = Flat(point);
        if (at.Y() < low.Y()) low = at;
        if (at.Y() > high.Y()) high = at;
      });
      Piece piece{low, high};
      if (!_Adds) ReachThroughBorders(face, piece);
      piece.endsBeside = EndsBeside(face);
      return Add(piece);
    }
    // A smooth line may be an arc but for a hair, which shows in the volume.
    if (const std::optional<FreeTurn> turn = FreeTurnOf(face, NearlyThere)) return Add(*turn, face);
    if (form.kind != SurfaceKind::Sphere && form.kind != SurfaceKind::Torus) return;
    const bool isSphere = form.kind == SurfaceKind::Sphere;
    const double radius = isSphere ? form.radius : form.minorRadius;
    const FaceRange range(face);
    const gp_Pnt2d inner = Flat(InnerPoint(face));
    gp_Pnt2d centre(isSphere ? 0 : form.radius, Flat(form.frame.Location()).Y());
    // The inner part of a torus that runs through itself turns about the far side.
    if (std::abs(centre.Distance(inner) - radius) > LengthTolerance) centre.SetX(-centre.X());
    const gp_Vec2d middle(centre, inner);
    // Where the border is, and not where the arc would end: neighbours go on from there.
    struct End {
      double turn;  // from the middle
      gp_Pnt2d place;
    } low{1e100, {}}, high{-1e100, {}};
    const auto reach = [&](const gp_Pnt& point) {
      const End end{middle.Angle(gp_Vec2d(centre, Flat(point))), Flat(point)};
      if (end.turn < low.turn) low = end;
      if (end.turn > high.turn) high = end;
    };
    ForPointsOf(face, reach);
    if (!isSphere && range.v2 - range.v1 > 2 * ZavMathPI - SmoothAngle &&
        high.turn - low.turn > ZavMathPI + SmoothAngle) {  // the whole rod, where it is bent about its own side
      const auto around = [&](double part) { return Flat(PointAt(face, range.At(0.5, part))); };
      Add(Piece{around(0), around(0.5), centre, around(0.25), radius});
      return Add(Piece{around(0.5), around(0), centre, around(0.75), radius});
    }
    if (isSphere) {
      for (const TopoDS_Edge& edge : EachEdge(face))  // where sides cut it off, it reaches farthest between the corners
        for (const double way : {-radius, radius})
          if (!BRep_Tool::Degenerated(edge))
            reach(ProjectOnEdge(edge, form.frame.Location().Translated(gp_Vec(_Frame.Direction()) * way)).point);
      // No edge tells that it goes on to a pole.
      for (const gp_Pnt& pole : PolesIn(face, form, _Frame.Direction())) reach(pole);
    }
    const gp_Vec2d arm = middle.Normalized().Rotated((low.turn + high.turn) / 2) * radius;
    Add(Piece{low.place, high.place, centre, centre.Translated(arm), radius});
  }
  // Its round edges tell from where to where: the others are those of slots and flats.
  void AddCap(const TopoDS_Face& cap) {
    Range reach, all;
    double height = 0;
    for (const TopoDS_Edge& edge : EachEdge(cap)) {
      const bool isRound = FormOf(edge).kind != CurveKind::Line;
      ForPointsOf(edge, [&](const gp_Pnt& point) {
        const gp_Pnt2d at = Flat(point);
        all.Add(at.X()), height = at.Y();
        if (isRound) reach.Add(at.X());
      });
    }
    if (!_Adds && reach.high - reach.low <= LengthTolerance) reach = all;  // what a slot has left of a floor
    if (LocateInFace(cap, Lifted({0, height})) <= 0) reach.low = 0;
    Add(Piece{{reach.low, height}, {reach.high, height}});
  }
  // Of one circle, where they overlap: something may have cut off more of one half of a ball.
  static std::optional<Piece> ArcOfBoth(const Piece& one, const Piece& other) {
    const gp_Vec2d arm(one.centre, one.middle);
    struct End {
      double turn;  // from the middle of the first one
      gp_Pnt2d place;
    };
    const auto endsOf = [&](const Piece& arc) {
      const auto endAt = [&](const gp_Pnt2d& place) { return End{arm.Angle(gp_Vec2d(one.centre, place)), place}; };
      const End from = endAt(arc.from), to = endAt(arc.to);
      return from.turn < to.turn ? std::pair(from, to) : std::pair(to, from);
    };
    const auto own = endsOf(one), its = endsOf(other);
    const double middle = arm.Angle(gp_Vec2d(one.centre, other.middle));
    if (middle < its.first.turn || middle > its.second.turn) return {};  // it goes the other way round
    if (its.first.turn > own.second.turn || its.second.turn < own.first.turn) return {};
    const End &low = own.first.turn < its.first.turn ? own.first : its.first,
              &high = own.second.turn > its.second.turn ? own.second : its.second;
    Piece both = one;
    both.from = low.place, both.to = high.place;
    both.middle = one.centre.Translated(arm.Rotated((low.turn + high.turn) / 2));
    both.before = std::max(one.before, other.before), both.after = std::max(one.after, other.after);
    return both;
  }
  // Both halves of a surface give the same piece, parts of one that overlap a longer one.
  void Add(const Piece& piece) {
    if (Meet(piece.from, piece.to)) return;
    for (Piece& other : _Pieces) {
      if (std::abs(other.radius - piece.radius) > LengthTolerance || !Meet(other.centre, piece.centre)) continue;
      const bool sameEnds = (Meet(other.from, piece.from) && Meet(other.to, piece.to)) ||
                            (Meet(other.from, piece.to) && Meet(other.to, piece.from));
      if (sameEnds && Meet(other.middle, piece.middle)) {
        other.before = std::max(other.before, piece.before), other.after = std::max(other.after, piece.after);
        return;
      }
      if (piece.radius > 0) {
        const std::optional<Piece> both = ArcOfBoth(other, piece);
        if (!both) continue;
        _Pieces.erase(_Pieces.begin() + (&other - _Pieces.data()));
        return Add(*both);
      }
      if (!piece.line.IsNull() || !other.line.IsNull()) continue;
      const gp_Vec2d along = gp_Vec2d(other.from, other.to).Normalized();
      const auto place = [&](const gp_Pnt2d& point) { return gp_Vec2d(other.from, point) * along; };
      const auto beside = [&](const gp_Pnt2d& point) { return std::abs(gp_Vec2d(other.from, point).Crossed(along)); };
      if (beside(piece.from) > LengthTolerance || beside(piece.to) > LengthTolerance) continue;
      Range own, both;
      own.Add(place(piece.from)), own.Add(place(piece.to));
      const double length = place(other.to);
      if (own.low > length + LengthTolerance || own.high < -LengthTolerance) continue;
      both.Add(0), both.Add(length), both.Add(own.low), both.Add(own.high);
      Piece whole = other;
      whole.from = other.from.Translated(along * both.low), whole.to = other.from.Translated(along * both.high);
      _Pieces.erase(_Pieces.begin() + (&other - _Pieces.data()));
      return Add(whole);  // which may reach others now
    }
    _Pieces.push_back(piece);
  }

  // The longest run of pieces end to end.
  std::vector<Piece> Chain() const {
    std::vector<Piece> left = _Pieces, longest;
    double most = 0;
    while (!left.empty()) {
      std::vector<Piece> chain{left.back()};
      left.pop_back();
      while (GrowBy(chain, left)) continue;
      double length = 0;
      for (const Piece& piece : chain) length += piece.from.Distance(piece.to);
      if (length > most) most = length, longest = std::move(chain);
    }
    return longest;
  }
  static bool GrowBy(std::vector<Piece>& chain, std::vector<Piece>& left) {
    for (std::size_t i = 0; i < left.size(); ++i) {
      Piece piece = left[i];
      const bool atEnd = Meet(chain.back().to, piece.from) || Meet(chain.back().to, piece.to);
      const gp_Pnt2d& joint = atEnd ? chain.back().to : chain.front().from;
      if (!Meet(joint, piece.from) && !Meet(joint, piece.to)) continue;
      if (Meet(joint, piece.from) != atEnd) std::swap(piece.from, piece.to), std::swap(piece.before, piece.after);
      chain.insert(atEnd ? chain.end() : chain.begin(), piece);
      left.erase(left.begin() + static_cast<long>(i));
      return true;
    }
    return false;
  }

  // Whether an arc from one place to the other that runs through the middle turns about the frame's second direction.
  static bool IsBetween(const gp_Pnt2d& middle, const gp_Pnt2d& from, const gp_Pnt2d& to) {
    return gp_Vec2d(from, middle).Crossed(gp_Vec2d(middle, to)) < 0;
  }
  TopoDS_Wire WireOf(const std::vector<Piece>& chain) const {
    std::vector<TopoDS_Vertex> corners;
    for (const Piece& piece : chain) {
      corners.push_back(BRepBuilderAPI_MakeVertex(Lifted(piece.from)));
      BRep_Builder().UpdateVertex(corners.back(), 2 * LengthTolerance);
    }
    std::vector<TopoDS_Edge> edges;
    for (std::size_t i = 0; i < chain.size(); ++i) {
      const TopoDS_Vertex &from = corners[i], &to = corners[(i + 1) % corners.size()];
      if (const Handle(Geom_Curve)& line = chain[i].line; !line.IsNull()) {
        const bool runsOn = Meet(Flat(line->Value(chain[i].first)), chain[i].from);
        edges.push_back(
            BRepBuilderAPI_MakeEdge(line, runsOn ? from : to, runsOn ? to : from, chain[i].first, chain[i].last));
        continue;
      }
      if (chain[i].radius == 0) {
        edges.push_back(BRepBuilderAPI_MakeEdge(from, to));
        continue;
      }
      const gp_Pnt2d start = Flat(BRep_Tool::Pnt(from)), end = Flat(BRep_Tool::Pnt(to));
      gp_Circ2d round(gp_Ax2d(chain[i].centre, gp::DX2d()), chain[i].radius);
      if (std::max(round.Distance(start), round.Distance(end)) > NearlyThere) {  // of a free form that is nearly round
        const GCE2d_MakeCircle through(start, chain[i].middle, end);
        if (!through.IsDone()) return {};
        round = through.Value()->Circ2d();
      }
      // In the very plane of the axis: only then does a ring or a ball come out when it turns.
      const gp_Circ circle(gp_Ax2(Lifted(round.Location()), _Frame.YDirection(), _Frame.XDirection()), round.Radius());
      const bool runsOn = IsBetween(chain[i].middle, start, end);
      edges.push_back(BRepBuilderAPI_MakeEdge(circle, runsOn ? from : to, runsOn ? to : from));
    }
    return ClosedWireOf(edges);
  }

  gp_Ax3 _Frame;
  bool _Adds;
  std::vector<double> _Levels;  // heights of flat faces across the axis
  std::vector<Piece> _Pieces;
};

}  // namespace

std::vector<gp_Pnt> PolesIn(const TopoDS_Face& face, const SurfaceForm& ball, const gp_Dir& direction) {
  std::vector<gp_Pnt> poles;
  const FaceRange range(face);
  const gp_Dir& own = ball.frame.Direction();
  for (const double way : {-1., 1.}) {
    const gp_Pnt pole = ball.frame.Location().Translated(gp_Vec(direction) * way * ball.radius);
    const double end = direction.Dot(own) * way > 0 ? range.v2 : -range.v1;  // of its own poles, its parameters tell
    if (own.IsParallel(direction, SmoothAngle) ? end >= ZavMathPI / 2 - SmoothAngle : LocateInFace(face, pole) <= 0)
      poles.push_back(pole);
  }
  return poles;
}

TopoDS_Face FlatFaceIn(const TopoDS_Wire& border) {
  if (border.IsNull()) return {};
  return OrNone([&] {
    // It widens tolerances of the border, which may be edges of a solid.
    BRepBuilderAPI_MakeFace face(TopoDS::Wire(BRepBuilderAPI_Copy(border).Shape()), true);
    if (!face.IsDone()) return TopoDS_Face();
    bool isFlat = true;  // the kernel finds a plane for borders that lie anywhere
    const gp_Pln plane(FormOf(face.Face()).frame);
    ForPointsOf(border, [&](const gp_Pnt& point) { isFlat = isFlat && plane.Distance(point) <= FlatWithin; });
    return isFlat ? face.Face() : TopoDS_Face();
  });
}

TopoDS_Face SoundFaceIn(const TopoDS_Wire& border) {
  const TopoDS_Face face = FlatFaceIn(border);
  return !face.IsNull() && BRepCheck_Analyzer(face).IsValid() ? face : TopoDS_Face();
}

// Whether a border comes back to one of its corners: what is swept from it hangs together in an edge only.
static bool TouchesItself(const TopoDS_Wire& border) {
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  TopExp::MapShapesAndAncestors(border, TopAbs_VERTEX, TopAbs_EDGE, edges);
  return std::any_of(edges.begin(), edges.end(),
                     [](const TopTools_ListOfShape& ending) { return ending.Extent() > 2; });
}

TopoDS_Wire ClosedWireOf(const std::vector<TopoDS_Edge>& edges) {
  TopTools_ListOfShape list;
  for (const TopoDS_Edge& edge : edges)
    if (!edge.IsNull()) list.Append(edge);
  if (list.IsEmpty()) return {};
  BRepBuilderAPI_MakeWire wire;
  wire.Add(list);
  const bool isWhole = wire.IsDone() && BRep_Tool::IsClosed(wire.Wire()) && wire.Wire().NbChildren() == list.Extent();
  return isWhole && !TouchesItself(wire.Wire()) ? wire.Wire() : TopoDS_Wire();
}

bool HasFlatContour(const Extrusion& extrusion) {
  const auto [low, high] = HeightsAround(extrusion.contour, extrusion.direction, 0);
  return high - low <= LengthTolerance;
}

// Whether the walls begin at the contour; where its edges are rounded or bevelled they begin further on.
static bool WallsMeetContour(const Extrusion& extrusion) {
  TopTools_MapOfShape borders;
  for (const TopoDS_Face& wall : extrusion.walls) TopExp::MapShapes(wall, borders);
  return std::ranges::all_of(extrusion.contour, [&](const TopoDS_Edge& edge) { return borders.Contains(edge); });
}

std::pair<double, double> HeightsAround(const std::vector<TopoDS_Edge>& border, const gp_Dir& direction,
                                        double beyond) {
  constexpr int Steps = 16;  // finds the highest place of a round edge to a hundredth of its height
  Range extent;
  for (const TopoDS_Edge& edge : border)
    for (int i = 0; i <= Steps; ++i) extent.Add(Along(PointAt(edge, double(i) / Steps), direction));
  const double height = extent.high - extent.low, more = height > LengthTolerance ? beyond * height : 0;
  return {extent.low - more, extent.high + more};
}

double BeginOf(const std::vector<TopoDS_Edge>& contour, const std::vector<TopoDS_Face>& supports,
               const gp_Dir& direction) {
  const double begin = HeightsAround(contour, direction).first;
  double first = 1e100;
  for (const TopoDS_Face& face : supports) {
    const SurfaceForm form = FormOf(face);
    const bool isAcross = form.frame.Direction().IsNormal(direction, SmoothAngle);
    const double height = Along(form.frame.Location(), direction);
    if (IsAcross(form, direction))
      first = std::min(first, height);
    else if (form.kind == SurfaceKind::Cylinder && isAcross)
      first = std::min(first, height - form.radius);
    else if (form.kind != SurfaceKind::Plane || !isAcross)
      return begin;
  }
  return first < 1e100 ? std::max(begin, first) : begin;
}

// The circle in which a round wall meets a plane across it; null for any other walls.
static TopoDS_Wire CircleOf(const std::vector<TopoDS_Face>& walls, const gp_Dir& direction, double height) {
  const SurfaceForm form = walls.empty() ? SurfaceForm() : FormOf(walls[0]);
  if (form.kind != SurfaceKind::Cylinder || !form.frame.Direction().IsParallel(direction, SmoothAngle)) return {};
  double turn = 0;
  for (const TopoDS_Face& wall : walls) {
    if (!SameSurface(form, FormOf(wall))) return {};
    turn += FaceRange(wall).Turn();
  }
  return turn < 2 * ZavMathPI - SmoothAngle ? TopoDS_Wire() : CircleAt(form, direction, height);
}

TopoDS_Wire CircleAt(const SurfaceForm& form, const gp_Dir& direction, double height) {
  const gp_Vec along(form.frame.Direction());
  const double way = (height - Along(form.frame.Location(), direction)) / (along * gp_Vec(direction));
  const gp_Circ circle(gp_Ax2(form.frame.Location().Translated(along * way), direction), form.radius);
  return BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(circle, 0, ZavMathPI),
                                 BRepBuilderAPI_MakeEdge(circle, ZavMathPI, 2 * ZavMathPI));
}

TopoDS_Wire ProfileOf(const Extrusion& extrusion) {
  if (!extrusion.profile.IsNull()) return extrusion.profile;
  if (HasFlatContour(extrusion) && WallsMeetContour(extrusion)) return ClosedWireOf(extrusion.contour);
  const double start = BeginOf(extrusion.contour, extrusion.supports, extrusion.direction);
  const TopoDS_Wire circle = OrNone([&] { return CircleOf(extrusion.walls, extrusion.direction, start); });
  if (!circle.IsNull()) return circle;
  return SectionOf(extrusion.walls, extrusion.direction, start + extrusion.depth / 2, start);
}

static std::vector<TopoDS_Edge> CutAt(const std::vector<TopoDS_Face>& walls, const gp_Pln& plane) {
  if (auto plain = OrNone([&] { return WallSection(walls, plane); })) return *plain;
  TopoDS_Compound all = CompoundOf({});
  for (const TopoDS_Face& wall : walls)
    if (!WideBoxOf(wall).IsOut(plane)) BRep_Builder().Add(all, wall);
  return OrNone([&] {
    BRepAlgoAPI_Section section(all, plane, false);
    section.SetNonDestructive(true);
    section.Approximation(true);     // else free forms give hundreds of short lines, which take the kernel very long
    section.ComputePCurveOn1(true);  // tell how exact the lines are: else the kernel searches the whole surface for it
    BuildInTime(section);
    std::vector<TopoDS_Edge> found;
    if (!section.IsDone()) return found;
    for (const TopoDS_Edge& edge : EachEdge(section.Shape())) found.push_back(edge);
    return found;
  });
}

// Whether a plane meets walls in several borders for sure: those that it cuts hang together only beyond it. That is
// soon told, while the kernel may take seconds for the borders of free forms.
static bool MeetsInSeveral(const std::vector<TopoDS_Face>& walls, const gp_Dir& up, double height) {
  constexpr int Steps = 16;
  enum Cut { No, Maybe, Surely };
  const auto cutOf = [&](const TopoDS_Edge& edge) {
    const BRepAdaptor_Curve curve(edge);
    const auto at = [&](int step) { return curve.Value(ParameterAt(edge, double(step) / Steps)); };
    const auto over = [&](const gp_Pnt& place) { return Along(place, up) - height; };
    Cut cut = No;
    gp_Pnt last = at(0);
    for (int i = 1; i <= Steps; ++i) {
      const gp_Pnt next = at(i);
      const double from = over(last), to = over(next), least = std::min(std::abs(from), std::abs(to));
      if (from * to < 0 && least > LengthTolerance) return Surely;
      const double bend = curve.GetType() == GeomAbs_Line ? 0 : last.Distance(next) / 2;
      if (from * to <= 0 || least <= bend + LengthTolerance) cut = Maybe;
      last = next;
    }
    return cut;
  };
  std::vector<int> groups;  // of the walls: each leads to another one of its group, or to itself
  std::vector<char> areCut;
  const auto groupOf = [&](int wall) {
    while (groups[wall] != wall) wall = groups[wall];
    return wall;
  };
  TopTools_DataMapOfShapeInteger wallOf;  // edges that are cut
  for (const TopoDS_Face& wall : walls) {
    const int own = static_cast<int>(groups.size());
    groups.push_back(own), areCut.push_back(false);
    for (const TopoDS_Edge& edge : EachEdge(wall)) {
      if (BRep_Tool::Degenerated(edge)) continue;
      const Cut cut = cutOf(edge);
      if (cut == Surely) areCut[own] = true;
      if (cut == No) continue;
      if (const int* other = wallOf.Seek(edge))
        groups[groupOf(own)] = groupOf(*other);
      else
        wallOf.Bind(edge, own);
    }
  }
  std::set<int> borders;
  for (int wall = 0; wall < static_cast<int>(walls.size()); ++wall)
    if (areCut[wall]) borders.insert(groupOf(wall));
  return borders.size() > 1;
}

std::vector<TopoDS_Wire> BordersAcross(const FaceGraph& solid, const gp_Pln& plane) {
  const Handle(Geom_Plane) across = new Geom_Plane(plane);
  std::vector<TopoDS_Face> cut;
  for (int face = 0; face < solid.NbFaces(); ++face) {
    if (WideBoxOf(solid.Face(face)).IsOut(plane)) continue;
    cut.push_back(solid.Face(face));
    if (FormOf(cut.back()).kind != SurfaceKind::Plane)
      EditEffort::Spend(CostOfCrossing(across, BRep_Tool::Surface(cut.back())));
  }
  Handle(TopTools_HSequenceOfShape) edges = new TopTools_HSequenceOfShape;
  for (const TopoDS_Edge& edge : CutAt(cut, plane)) edges->Append(edge);
  Handle(TopTools_HSequenceOfShape) wires;
  ShapeAnalysis_FreeBounds::ConnectEdgesToWires(edges, LengthTolerance, false, wires);
  std::vector<TopoDS_Wire> borders;
  if (wires.IsNull()) return borders;
  for (const TopoDS_Shape& wire : *wires)
    if (BRep_Tool::IsClosed(wire)) borders.push_back(TopoDS::Wire(wire));
  return borders;
}

// Some free forms are facets in truth: the kernel takes long to find out how they run on at each of their kinks.
static double CostOfKinks(const TopoDS_Face& wall) {
  constexpr double PerPole = 6e-4;
  const BRepAdaptor_Surface surface(wall, false);
  const bool hasKinks = surface.GetType() == GeomAbs_BSplineSurface &&
                        std::min(surface.UContinuity(), surface.VContinuity()) == GeomAbs_C0;
  return hasKinks ? PerPole * surface.NbUPoles() * surface.NbVPoles() : 0;
}

TopoDS_Wire SectionOf(const std::vector<TopoDS_Face>& walls, const gp_Dir& direction, double height, double place) {
  constexpr std::size_t Most = 200;  // several recognisers ask for the same ones
  const WorkTask task = WorkTask("SectionOf") << walls << direction.X() << direction.Y() << direction.Z() << height;
  auto known = std::static_pointer_cast<TopoDS_Wire>(task.Kept());
  if (!known) {
    known = std::make_shared<TopoDS_Wire>();
    if (!MeetsInSeveral(walls, direction, height)) {
      for (const TopoDS_Face& wall : walls) EditEffort::Spend(CostOfKinks(wall));
      *known = ClosedWireOf(CutAt(walls, gp_Pln(gp_Pnt(direction.XYZ() * height), direction)));
    }
    task.Keep(known, Most);
  }
  const TopoDS_Wire& border = *known;
  if (border.IsNull()) return {};
  const gp_Trsf toPlace = ShiftBy(gp_Vec(direction) * (place - height));
  return TopoDS::Wire(BRepBuilderAPI_Transform(border, toPlace, true).Shape());
}

TopoDS_Wire MovedInwards(const TopoDS_Wire& border, double distance) {
  return OrNone([&] {
    BRepOffsetAPI_MakeOffset moved(FlatFaceIn(border), GeomAbs_Intersection);
    moved.Perform(-distance);
    const bool isOne = moved.IsDone() && !moved.Shape().IsNull() && moved.Shape().ShapeType() == TopAbs_WIRE;
    return isOne ? TopoDS::Wire(moved.Shape()) : TopoDS_Wire();
  });
}

TopoDS_Wire ProfileOf(const Revolution& revolution) {
  if (!revolution.profile.IsNull()) return revolution.profile;
  return OrNone([&] { return HalfSection(revolution).Close(); });
}

TopoDS_Wire ProfileUpTo(const Revolution& revolution, double radius) {
  return OrNone([&] { return HalfSection(revolution).CloseAt(radius); });
}

double LengthAroundSection(const Revolution& revolution) {
  return OrNone([&] { return HalfSection(revolution).LengthAround(); });
}

}  // namespace kernel
