#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <IntAna_QuadQuadGeo.hxx>
#include <gp_Lin.hxx>
#include <numbers>

#include "ContactKernel.h"
#include "CrossingKernel.h"
#include "EditEffort.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "ReshapeKernel.h"
#include "ShapeBasics.h"

inline namespace kernel {

namespace {

// The border of a face that comes to a tip in a corner, where any direction leads; else null.
TopoDS_Edge PoleAt(const TopoDS_Face& face, const TopoDS_Vertex& corner) {
  for (const TopoDS_Edge& edge : EachEdge(face))
    if (BRep_Tool::Degenerated(edge) && TopExp::FirstVertex(edge).IsSame(corner)) return edge;
  return {};
}

// The parameter of the surface that is any number at a pole: 1 or 2.
int FreeParameterAt(const TopoDS_Edge& pole, const TopoDS_Face& face) {
  const auto [image, first, last] = ImageOn(face, pole);
  const gp_Vec2d along(image->Value(first), image->Value(last));
  return std::abs(along.X()) > std::abs(along.Y()) ? 1 : 2;
}

// Solids of other systems have edges beside their faces and say so. Who takes their place may stray as far.
double ToleranceOf(const TopoDS_Edge& edge) {
  double tolerance = BRep_Tool::Tolerance(edge);
  for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge))
    tolerance = std::max(tolerance, BRep_Tool::Tolerance(end));
  return tolerance;
}

double OffCorners(const CurvePiece& piece, const gp_Pnt& from, const gp_Pnt& to) {
  return std::max(piece.curve->Value(piece.first).Distance(from), piece.curve->Value(piece.last).Distance(to));
}

// How far an edge lies beside its faces, and its ends beside the corners.
void Admit(const TopoDS_Edge& edge, double off, double offCorners, double allowed) {
  const double most = std::max(off, offCorners);
  if (most < Precision::Confusion() / 2) return;
  if (most > AllowedOff(allowed)) throw KernelFailure("An edge strays from its face.", {edge});
  BRep_Builder().UpdateEdge(edge, 1.01 * off);
  const BRepAdaptor_Curve curve(edge);
  for (const TopoDS_Vertex& corner : EachPart<TopoDS_Vertex>(edge)) {
    const double beside = curve.Value(BRep_Tool::Parameter(corner, edge)).Distance(BRep_Tool::Pnt(corner));
    const double own = std::max(off, std::min(beside, offCorners));
    // Rough edges cross just beyond it, unless it is as wide as it was in the file: near ones would touch then.
    const bool isWide = BRep_Tool::Tolerance(corner) > own;
    BRep_Builder().UpdateVertex(corner, own > RoughEdge && !isWide ? 2 * own : 1.01 * own);
  }
}

// Some files let straight edges begin on lines from far away. There the kernel's check loses more digits than it
// allows.
CurvePiece FromNearby(const CurvePiece& piece) {
  constexpr double FAR = 1e5;
  const auto line = Handle(Geom_Line)::DownCast(piece.curve);
  if (line.IsNull() || std::abs(piece.first) < FAR) return piece;
  return {new Geom_Line(line->Value(piece.first), line->Lin().Direction()), 0, piece.last - piece.first};
}

// Corners of rough solids lie a little beside the line in which their flat sides meet. The edge stays on it all the
// same.
CurvePiece StraightPieceOn(const std::array<gp_Pln, 2>& sides, const gp_Pnt& from, const gp_Pnt& to, double within) {
  const gp_Vec first(sides[0].Axis().Direction()), second(sides[1].Axis().Direction());
  const double across = first.Dot(second), bend = 1 - across * across;
  const auto beside = [&](const gp_Pnt& corner) {
    const double offFirst = gp_Vec(sides[0].Location(), corner).Dot(first);
    const double offSecond = gp_Vec(sides[1].Location(), corner).Dot(second);
    return (first * (offFirst - across * offSecond) + second * (offSecond - across * offFirst)) / bend;
  };
  if (bend < SmoothAngle * SmoothAngle) return StraightPiece(from, to);
  const gp_Vec start = beside(from), end = beside(to);
  const double off = std::max(start.Magnitude(), end.Magnitude());
  if (off < Precision::Confusion() || off > within) return StraightPiece(from, to);
  return StraightPiece(from.Translated(-start), to.Translated(-end));
}

// The middle of a piece whose ends have moved along its curve. Of an arc up to half round they alone can tell: what is
// left of it may lie far from its old middle. A longer one that keeps much of its length may have gone all around.
gp_Pnt MiddleBetween(const CurvePiece& old, const gp_Pnt& from, const gp_Pnt& to) {
  const Handle(Geom_Curve)& curve = old.curve;
  const gp_Pnt start = curve->Value(old.first), end = curve->Value(old.last);
  const double period = curve->IsPeriodic() ? curve->Period() : 0;
  const double length = old.last - old.first;
  if (length > period / 2 + Precision::PConfusion()) {
    const double first = NearestParameter(old, from), last = NearestParameter(old, to);
    const double now = period > 0 ? last - first - period * std::floor((last - first) / period) : 0;
    if (period > 0 && std::abs(now - length) < period / 4) return curve->Value(first + now / 2);
    const gp_Pnt middle = curve->Value((old.first + old.last) / 2);
    return curve->Value(NearestParameter(old, middle.Translated((gp_Vec(start, from) + gp_Vec(end, to)) / 2)));
  }
  const auto placeOf = [&](const gp_Pnt& point, double before) {
    const double place = NearestParameter(old, point);
    return place + period * std::round((before - place) / period);
  };
  return curve->Value((placeOf(from, old.first) + placeOf(to, old.last)) / 2);
}

// Splines get more points until they fit. Those with so many have not settled: most have lost their way between some
// of them.
constexpr int MANY_POLES = 300;
int PolesOf(const CurvePiece& piece) {
  const auto spline = Handle(Geom_BSplineCurve)::DownCast(piece.curve);
  return spline.IsNull() ? 0 : spline->NbPoles();
}

// A curve that goes from one new corner to another: what these have moved along it makes it longer or shorter, and only
// the rest shifts it. So the corners of an outline stay on it, however far its ends move.
std::function<gp_Pnt(double)> Slid(const std::function<gp_Pnt(double)>& old, const gp_Pnt& from, const gp_Pnt& to) {
  const auto alongAt = [&](double place) {
    constexpr double STEP = 1e-3;
    const double start = std::min(place, 1 - STEP);
    return gp_Vec(old(start), old(start + STEP)) / STEP;
  };
  const gp_Vec alongStart = alongAt(0), alongEnd = alongAt(1);
  const auto pointAt = [=](double place) {  // beyond its ends it goes on straight
    const double inside = std::clamp(place, 0., 1.);
    return old(inside).Translated((place < 0 ? alongStart : alongEnd) * (place - inside));
  };
  const auto placeOf = [&](const gp_Pnt& corner, double place) {  // the nearest, seen from where the corner was
    constexpr int STEPS = 8;
    for (int i = 0; i < STEPS; i++) {
      const double inside = std::clamp(place, 0., 1.);
      const gp_Vec along = alongAt(inside);
      place = inside + gp_Vec(old(inside), corner).Dot(along) / along.SquareMagnitude();
    }
    return place;
  };
  const double first = placeOf(from, 0), last = placeOf(to, 1);
  const gp_Vec besideStart(pointAt(first), from), besideEnd(pointAt(last), to);
  return [=](double fraction) {
    return pointAt(std::lerp(first, last, fraction)).Translated(besideStart * (1 - fraction) + besideEnd * fraction);
  };
}

// The places that an edge takes between its new corners.
class EdgeCourse {
 public:
  // The guide is the curve on which a smooth edge will lie; others have none.
  EdgeCourse(FaceChanges& changes, int link, const CurvePiece* guide, const gp_Pnt& from, const gp_Pnt& to)
      : _Changes(changes), _Link(link), _Guide(guide), _From(from), _To(to) {
    const auto [first, second] = changes.SidesOf(link);
    const bool isFirstRound = changes.Of(first) && changes.SheetOf(first).Type() != GeomAbs_Plane;
    _Leader = !changes.KeepsBorders(second) && (isFirstRound || !changes.Of(second)) ? first : second;
    _AtStart = gp_Vec(Carried(0), from), _AtEnd = gp_Vec(Carried(1), to);
  }

  gp_Pnt Carried(double fraction) const { return _Changes.CarriedPoint(_Link, _Leader, fraction); }
  gp_Pnt Guess(double fraction) const {
    return Carried(fraction).Translated(_AtStart * (1 - fraction) + _AtEnd * fraction);
  }
  gp_Pnt At(double fraction) { return Meet(Guess(fraction), fraction); }

  gp_Pnt Meet(const gp_Pnt& guess, double fraction) {
    const auto met = _Guide ? MeetingPoint(guess, {}, {_Guide}) : MeetingPoint(guess, FacesNear(fraction), {});
    if (met) return *met;
    std::vector<TopoDS_Shape> parted;
    for (int face : _Changes.SidesOf(_Link))
      if (!FaceChanges::IsWall(face)) parted.push_back(_Changes.graph.Face(face));
    throw KernelFailure("Two neighbours no longer meet.", parted);
  }

 private:
  // Rough faces may miss each other at the corners, where they can be nearly parallel: the edge leads evenly from one
  // to the other instead of looking for the place where they cross.
  std::vector<SheetNear> FacesNear(double fraction) {
    std::vector<SheetNear> faces;
    for (int face : _Changes.SidesOf(_Link)) {
      if (_Beside.size() == faces.size()) _Beside.push_back({OffCorner(face, _From, 0), OffCorner(face, _To, 1)});
      const auto [atFrom, atTo] = _Beside[faces.size()];
      faces.push_back(
          {&_Changes.SheetOf(face), _Changes.HintFor(_Link, face, fraction), std::lerp(atFrom, atTo, fraction)});
    }
    return faces;
  }
  double OffCorner(int face, const gp_Pnt& corner, double end) const {
    constexpr double ROUGH = 1e-6;  // what is less is none: exact edges stay exact
    const double distance = _Changes.SheetOf(face).FootOf(corner, _Changes.HintFor(_Link, face, end)).distance;
    return std::abs(distance) < ROUGH ? 0 : distance;
  }

  FaceChanges& _Changes;
  const int _Link;
  const CurvePiece* const _Guide;
  const gp_Pnt _From, _To;
  int _Leader;  // the face that tells roughly where the edge goes
  gp_Vec _AtStart, _AtEnd;
  std::vector<std::array<double, 2>> _Beside;  // how far the corners lie from each face
};

}  // namespace

// The edge as it was or as its faces take it along, as far as that leads from one new corner to the other.
std::optional<CurvePiece> Reshaping::CarriedBetween(int link, const gp_Pnt& from, const gp_Pnt& to) {
  const std::optional<CurvePiece> carried = changes.CarriedCurve(link);
  if (!carried) return {};
  const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
  const auto leadsTo = [&](const gp_Pnt& corner, int end) {  // rough edges end a little beside their corners
    const gp_Vec off(carried->curve->Value(end ? carried->last : carried->first), corner);
    const gp_Vec before(changes.OldPoint(link, end), BRep_Tool::Pnt(ends[end]));
    return off.Magnitude() < SAME_PLACE || (off - before).Magnitude() < SAME_PLACE;
  };
  if (leadsTo(from, 0) && leadsTo(to, 1)) return carried;
  return PieceThrough(link, carried->curve, from, MiddleBetween(*carried, from, to), to);
}

// A speck of an edge may have had no direction to speak of: then its curve leads elsewhere.
std::optional<CurvePiece> Reshaping::PieceThrough(int link, const Handle(Geom_Curve) & curve, const gp_Pnt& from,
                                                  const gp_Pnt& over, const gp_Pnt& to) const {
  const std::optional<CurvePiece> piece = PieceOf(curve, from, over, to);
  const bool leadsThere = piece && OffCorners(*piece, from, to) <= AllowedOff(ToleranceOf(Link(link).edge));
  return leadsThere ? piece : std::nullopt;
}

// The edge as it was, where both its corners have gone the same way and its faces still meet there. So it stays exact,
// also where they touch at its end and say little about where they cross.
std::optional<CurvePiece> Reshaping::ShiftedBetween(int link, const gp_Pnt& from, const gp_Pnt& to) {
  CurvePiece piece = changes.OldCurve(link);
  const gp_Vec shift(piece.curve->Value(piece.first), from);
  if (piece.curve->Value(piece.last).Translated(shift).Distance(to) > Precision::Confusion()) return {};
  piece.curve = Handle(Geom_Curve)::DownCast(piece.curve->Translated(shift));
  const double asBefore = std::min(2 * BRep_Tool::Tolerance(Link(link).edge), RoughEdge);
  return OffOf(link, piece) < asBefore ? std::optional(piece) : std::nullopt;
}

// The image that an edge had, when it is a straight piece.
static std::optional<std::array<gp_Pnt2d, 2>> StraightImageOf(const FaceChanges& changes, int link, int face) {
  constexpr double Straight = 1e-6;  // of its length
  const gp_Pnt2d start = changes.OldParameter(link, face, 0), end = changes.OldParameter(link, face, 1);
  const gp_Vec2d way(start, end);
  const auto isThere = [&](double share) {
    return changes.OldParameter(link, face, share).Distance(start.Translated(way * share)) < Straight * way.Magnitude();
  };
  if (!std::ranges::all_of(std::array{0.25, 0.5, 0.75}, isThere)) return {};
  return std::array{start, end};
}

// Where a curve comes to a point, as seen from a place on it: the next of its feet that lies there.
static std::optional<double> PlaceNextTo(double old, const Geom_Curve& curve, double reach, const gp_Pnt& point,
                                         double within) {
  constexpr int Steps = 200, Refined = 8;
  const auto footNear = [&](double at) -> std::optional<double> {
    for (int i = 0; i < Refined; i++) {
      if (at < curve.FirstParameter() || at > curve.LastParameter()) return {};
      gp_Pnt on;
      gp_Vec along;
      curve.D1(at, on, along);
      const double further = gp_Vec(on, point).Dot(along) / along.SquareMagnitude();
      if (std::abs(further) > reach / Steps) return {};
      at += further;
    }
    return curve.Value(at).Distance(point) < within ? std::optional(at) : std::nullopt;
  };
  for (int step = 0; step <= Steps; step++)
    for (const int way : {1, -1})
      if (const auto foot = footNear(old + way * reach * step / Steps)) return foot;
  return {};
}

// The borders of threads wind on between sides that stay, farther than a guess from their corners would lead. They are
// lines of these sides, which go on as well.
std::optional<CurvePiece> Reshaping::WoundOn(int link, const gp_Pnt& from, const gp_Pnt& to) {
  constexpr double Winding = 0.9;               // others hardly bend between their ends, so that a guess is good
  const bool isLedOn = _Guides.contains(link);  // a guess beyond a line of contact is not
  const CurvePiece& before = changes.OldCurve(link);
  const double straight = before.curve->Value(before.first).Distance(before.curve->Value(before.last));
  if (!before.curve->IsKind(STANDARD_TYPE(Geom_BSplineCurve)) ||
      (!isLedOn && straight > Winding * MeasureLength(Link(link).edge).amount))
    return {};
  const double within = AllowedOff(ToleranceOf(Link(link).edge));
  for (const int face : changes.SidesOf(link)) {
    if (FaceChanges::IsWall(face) || changes.OldSheetOf(face).Type() != GeomAbs_BSplineSurface) continue;
    const auto image = StraightImageOf(changes, link, face);
    if (!image) continue;
    const gp_Vec2d way((*image)[0], (*image)[1]);
    const int along = std::abs(way.X()) > std::abs(way.Y()) ? 1 : 2;
    if (std::abs(way.Coord(3 - along)) > 1e-6 * way.Magnitude()) continue;
    const Handle(Geom_Surface)& surface = changes.OldSheetOf(face).Surface();
    CurvePiece piece;
    piece.curve = along == 1 ? surface->VIso((*image)[0].Y()) : surface->UIso((*image)[0].X());
    const bool isReversed = way.Coord(along) < 0;
    const auto placeOf = [&](int end) {
      const double at = (*image)[end].Coord(along);
      return isReversed ? piece.curve->ReversedParameter(at) : at;
    };
    const double old[2] = {placeOf(0), placeOf(1)}, length = old[1] - old[0];
    if (isReversed) piece.curve = piece.curve->Reversed();
    const auto start = PlaceNextTo(old[0], *piece.curve, length, from, within);
    const auto end = PlaceNextTo(old[1], *piece.curve, length, to, within);
    if (!start || !end || *end - *start < Precision::PConfusion()) continue;
    piece.first = *start, piece.last = *end;
    _WoundOn[link] = {(*start - old[0]) / length, (*end - old[0]) / length};
    if (OffOf(link, piece, 32) < RoughEdge)
      return piece;  // those of rough threads fit their corners better as they were
    _WoundOn.erase(link);
  }
  return {};
}

// Parameters on a face as it will be, near a share of the new edge.
gp_Pnt2d Reshaping::HintOn(int link, int face, double share) {
  const auto found = _WoundOn.find(link);
  if (found == _WoundOn.end()) return changes.HintFor(link, face, share);
  const double old = std::lerp(found->second[0], found->second[1], share);
  const auto image = StraightImageOf(changes, link, face);
  if (!image) return changes.HintFor(link, face, std::clamp(old, 0., 1.));
  return (*image)[0].Translated(gp_Vec2d((*image)[0], (*image)[1]) * old);
}

// A straight image with the parameters of its edge.
static Handle(Geom2d_Curve) StraightBetween(const std::array<gp_Pnt2d, 2>& ends, const CurvePiece& piece) {
  TColgp_Array1OfPnt2d poles(1, 2);
  TColStd_Array1OfReal knots(1, 2);
  TColStd_Array1OfInteger multiplicities(1, 2);
  poles(1) = ends[0], poles(2) = ends[1];
  knots(1) = piece.first, knots(2) = piece.last;
  multiplicities.Init(2);
  return new Geom2d_BSplineCurve(poles, knots, multiplicities, 1);
}

// How far an image leads beside its edge.
static double Misses(const Geom2d_Curve& image, const Sheet& sheet, const CurvePiece& piece) {
  double most = 0;
  for (const double share : {0., 0.1, 0.25, 0.5, 0.75, 0.9, 1.}) {
    const double at = std::lerp(piece.first, piece.last, share);
    const gp_Pnt2d place = image.Value(at);
    most = std::max(most, sheet.Surface()->Value(place.X(), place.Y()).Distance(piece.curve->Value(at)));
  }
  return most;
}

// Of an edge that has wound on: it goes on straight, too. Null elsewhere.
Handle(Geom2d_Curve) Reshaping::StraightImage(int link, int face, const CurvePiece& piece) {
  if (!_WoundOn.contains(link) || !StraightImageOf(changes, link, face)) return {};
  return StraightBetween({HintOn(link, face, 0), HintOn(link, face, 1)}, piece);
}

// The seam goes along with both its corners. Beside each it does so as a whole: a border that it touches there, or
// nearly so, would cross it otherwise.
CurvePiece Reshaping::BentSeam(int link, const gp_Pnt& from, const gp_Pnt& to) {
  const CurvePiece seam = changes.CarriedCurve(link).value_or(changes.OldCurve(link));
  if (seam.curve->IsKind(STANDARD_TYPE(Geom_Line))) return StraightPiece(from, to);
  const gp_Vec atStart(seam.curve->Value(seam.first), from), atEnd(seam.curve->Value(seam.last), to);
  return CurveThrough([&](double share) {
    const double nearStart = (1 - share) * (1 - share), nearEnd = share * share;
    const gp_Pnt before = seam.curve->Value(std::lerp(seam.first, seam.last, share));
    return before.Translated((atStart * nearStart + atEnd * nearEnd) / (nearStart + nearEnd));
  });
}

// Places beside the tip of a flat, as on the end of a spring, may lead past the tip and back. Then the whole crossing
// tells the way.
static bool TurnsBack(const CurvePiece& piece) {
  const auto spline = Handle(Geom_BSplineCurve)::DownCast(piece.curve);
  if (spline.IsNull()) return false;
  for (int pole = 3; pole <= spline->NbPoles(); pole++)
    if (gp_Vec(spline->Pole(pole - 2), spline->Pole(pole - 1)) * gp_Vec(spline->Pole(pole - 1), spline->Pole(pole)) < 0)
      return true;
  return false;
}

static std::optional<CurvePiece> PieceOfCrossing(const Sheet& plane, const Sheet& other, const gp_Pnt& from,
                                                 const gp_Pnt& over, const gp_Pnt& to) {
  for (const Handle(Geom_Curve) & crossing : CrossingsOf(plane.Surface(), other.Surface(), {}))
    if (const auto piece = PieceOf(crossing, from, over, to)) return piece;
  return {};
}

// Where a plane all but runs along a cylinder, they meet in a piece of an ellipse as long as a continent: stored, it
// would lose the digits that tell its ends.
static bool IsStraight(const CurvePiece& piece) {
  const gp_Pnt start = piece.curve->Value(piece.first), end = piece.curve->Value(piece.last);
  if (start.Distance(end) < Precision::Confusion()) return false;
  const gp_Lin line(start, gp_Dir(gp_Vec(start, end)));
  return std::ranges::all_of(std::array{0.25, 0.5, 0.75}, [&](double share) {
    return line.Distance(piece.curve->Value(piece.first + share * (piece.last - piece.first))) < Precision::Confusion();
  });
}

CurvePiece Reshaping::NewCurve(int link, const gp_Pnt& from, const gp_Pnt& to) {
  _WoundOn.erase(link);
  if (const auto carried = CarriedBetween(link, from, to)) return *carried;
  if (IsHook(link)) return ShiftedBetween(link, from, to).value_or(StraightPiece(from, to));
  const auto [first, second] = changes.SidesOf(link);
  const bool loose = IsFreeSeam(link), smooth = IsLineOfContact(link);
  const Sheet *plane = &changes.SheetOf(first), *round = &changes.SheetOf(second);
  if (_BentSeams.contains(link)) return BentSeam(link, from, to);
  if ((loose && plane->Type() == GeomAbs_Plane) || IsShallow(link)) return StraightPiece(from, to);
  if (plane->Type() != GeomAbs_Plane) std::swap(plane, round);
  if (plane->Type() == GeomAbs_Plane && round->Type() == GeomAbs_Plane && !smooth && RunsOnAsArc(link))
    return StraightPiece(from, to);
  if (plane->Type() == GeomAbs_Plane && round->Type() == GeomAbs_Plane && !smooth)
    return StraightPieceOn({plane->Adaptor().Plane(), round->Adaptor().Plane()}, from, to,
                           ToleranceOf(Link(link).edge));

  EdgeCourse course(changes, link, smooth ? &GuideOf(link) : nullptr, from, to);
  // What stays gets longer or shorter; rough faces that nearly touch there need not meet again.
  if (!changes.Of(first) && !changes.Of(second)) {
    const CurvePiece& old = changes.OldCurve(link);
    const auto piece = smooth ? std::nullopt : PieceThrough(link, old.curve, from, MiddleBetween(old, from, to), to);
    if (piece) return *piece;
    if (const auto wound = WoundOn(link, from, to)) return *wound;
  }
  const gp_Pnt over = course.At(0.5);
  if (smooth)
    if (auto piece = PieceOf(GuideOf(link).curve, from, over, to)) return *piece;
  if (plane->Type() == GeomAbs_Plane && round->Type() == GeomAbs_Cylinder) {
    IntAna_QuadQuadGeo both(plane->Adaptor().Plane(), round->Adaptor().Cylinder(), 1e-9, 1e-9);
    if (both.IsDone() && both.TypeInter() == IntAna_Circle)
      if (auto piece = PieceOf(new Geom_Circle(both.Circle(1)), from, over, to)) return *piece;
    if (both.IsDone() && both.TypeInter() == IntAna_Ellipse)
      if (auto piece = PieceOf(new Geom_Ellipse(both.Ellipse(1)), from, over, to))
        return IsStraight(*piece) ? StraightPiece(from, to) : *piece;
  }
  if (const auto shifted = ShiftedBetween(link, from, to)) return *shifted;
  const CurvePiece piece = CurveThrough([&](double fraction) { return course.At(fraction); });
  const bool turnsBack = TurnsBack(piece);
  if (plane->Type() == GeomAbs_Plane && turnsBack)
    if (const auto crossing = PieceOfCrossing(*plane, *round, from, over, to)) return *crossing;
  // As where a corner has gone half round a bore: the old edge led the other way from there. Rough ones do so, too.
  if (turnsBack && std::max(plane->Type(), round->Type()) < GeomAbs_BezierSurface) {
    const auto direct = OrNone([&] {
      const auto onChord = [&](double share) { return from.Translated(gp_Vec(from, to) * share); };
      return std::optional(CurveThrough([&](double share) { return course.Meet(onChord(share), share); }));
    });
    if (direct && !TurnsBack(*direct)) return *direct;
  }
  if (!turnsBack && PolesOf(piece) < MANY_POLES) return piece;
  const double off = OffOf(link, piece, 2 * PolesOf(piece));
  if (!turnsBack && off < LengthTolerance / 50) return piece;
  const auto guess = Slid([&](double fraction) { return course.Carried(fraction); }, from, to);
  const auto slid = OrNone([&] {
    return std::optional(CurveThrough([&](double fraction) { return course.Meet(guess(fraction), fraction); }));
  });
  const double slidOff = slid ? OffOf(link, *slid, 2 * PolesOf(*slid)) : RealLast();
  const bool isBetter = slidOff < off || (turnsBack && slid && !TurnsBack(*slid) && slidOff < LengthTolerance / 50);
  return isBetter ? *slid : piece;
}

// How far a new edge lies beside its faces.
double Reshaping::OffOf(int link, const CurvePiece& piece, int most) {
  double off = 0;
  const std::array sides = changes.SidesOf(link);
  const bool isFitted = std::ranges::any_of(sides, [&](int face) {
    return changes.KeepsBorders(face) || changes.SheetOf(face).Type() >= GeomAbs_BezierSurface;
  });
  const int steps = std::max(most, isFitted ? 32 : 4);
  for (int face : sides) {
    if (FaceChanges::IsWall(face)) continue;
    for (int i = 0; i <= steps; i++) {
      const double share = double(i) / steps;
      const gp_Pnt point = piece.curve->Value(piece.first + share * (piece.last - piece.first));
      const double away = changes.SheetOf(face).FootOf(point, HintOn(link, face, share)).distance;
      off = std::max(off, std::abs(away));
    }
  }
  return isFitted ? 1.5 * off : off;  // it waves along such a face
}

constexpr double RoughImage = LengthTolerance / 20;  // edges that are less exact have borders beside them

// An image that ends some last digits before its edge does, led on to the edge's ends.
static Handle(Geom2d_Curve) Spanning(const Handle(Geom2d_Curve) & image, const CurvePiece& piece) {
  if (image->IsPeriodic() || (image->FirstParameter() <= piece.first && image->LastParameter() >= piece.last))
    return image;
  const auto spline = Handle(Geom2d_BSplineCurve)::DownCast(image->Copy());
  if (spline.IsNull()) return {};
  spline->SetKnot(1, std::min(spline->Knot(1), piece.first));
  spline->SetKnot(spline->NbKnots(), std::max(spline->Knot(spline->NbKnots()), piece.last));
  return Handle(Geom2d_Curve)(spline);
}

// Whether an edge goes along as it was.
bool Reshaping::IsCarriedAsItWas(int link, const CurvePiece& piece) {
  constexpr double SAME = 1e-6;
  const CurvePiece& old = changes.OldCurve(link);
  const std::optional<CurvePiece> carried = changes.CarriedCurve(link);
  return carried && std::abs(piece.first - old.first) < SAME && std::abs(piece.last - old.last) < SAME &&
         OffCorners(piece, carried->curve->Value(piece.first), carried->curve->Value(piece.last)) < SAME;
}

// The image that it had then: a new one may cross the next border beside a rough corner.
Handle(Geom2d_Curve) Reshaping::ImageCarried(int link, int face, const CurvePiece& piece) {
  if (!IsCarriedAsItWas(link, piece)) return {};
  double first = 0, last = 0;
  Handle(Geom2d_Curve) image =
      BRep_Tool::CurveOnSurface(changes.graph.EdgeOn(link, face), changes.graph.Face(face), first, last);
  if (!image.IsNull()) image = Spanning(image, piece);
  if (image.IsNull()) return image;
  // A cylinder that has come along stays where it was along its axis, unlike the edge.
  const gp_Pnt2d near = changes.OldParameter(link, face, 0.5);
  const gp_Pnt now = piece.curve->Value((piece.first + piece.last) / 2);
  const gp_Vec2d shift(changes.OldSheetOf(face).FootNear(changes.OldPoint(link, 0.5), near).parameter,
                       changes.SheetOf(face).FootNear(now, near).parameter);
  if (changes.Of(face) && shift.Magnitude() < Precision::PConfusion()) return image;
  return Handle(Geom2d_Curve)::DownCast(image->Translated(shift));
}

// Where an exact border of the face ended beside a corner that its new end will meet: a rough border is led from there,
// or the two would cross.
std::optional<gp_Pnt2d> Reshaping::ExactEndAt(int link, int face, const TopoDS_Vertex& corner) {
  if (CornerOf(link, corner).next.IsSame(corner)) return {};
  for (const int other : changes.graph.LinksOf(face)) {
    if (other == link || BRep_Tool::Tolerance(Link(other).edge) >= RoughImage) continue;
    const std::vector<TopoDS_Vertex> ends = changes.EndsOf(other);
    const int end = ends[0].IsSame(corner) ? 0 : 1;
    if (!ends[end].IsSame(corner) || changes.OldPoint(other, end).Distance(BRep_Tool::Pnt(corner)) < RoughImage)
      continue;
    const gp_Pnt from = CornerOf(other, ends[0]).point, to = CornerOf(other, ends[1]).point;
    const auto carried = CarriedBetween(other, from, to);  // it may end as far beside the corner as before
    if (!carried || OffCorners(*carried, from, to) < RoughImage) return changes.OldParameter(other, face, end);
  }
  return {};
}

// Rough files lead the border of a face a little beside its edge. It goes on to do so: else the face would get wider or
// narrower there with the first edit.
Handle(Geom2d_Curve) Reshaping::AsFarBeside(int link, int face, const CurvePiece& piece,
                                            const Handle(Geom2d_Curve) & image) {
  const FaceChange* change = changes.Of(face);
  const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
  const auto poleAt = [&](int end) { return PoleAt(changes.graph.Face(face), ends[end]); };
  const bool isFitted = change && change->keepsBorders;  // then only a tip needs care
  if (BRep_Tool::Tolerance(Link(link).edge) < RoughImage || (change && !change->sameParameters) ||
      (isFitted && poleAt(0).IsNull() && poleAt(1).IsNull()))
    return image;
  if (const auto carried = ImageCarried(link, face, piece); !carried.IsNull()) return carried;
  // As seen from the corner, which it shares with the next edge: their images have to end in one point.
  const auto placeOf = [&](int end) { return end == 0 ? piece.first : piece.last; };
  int free = 0;
  const auto beside = [&](int end) {
    const gp_Pnt2d at = changes.OldParameter(link, face, end);
    const gp_Pnt corner = BRep_Tool::Pnt(ends[end]), own = changes.OldPoint(link, end);
    const auto staysAt = [&](const gp_Pnt& before) {
      return StaysAt(face, at, before, piece.curve->Value(placeOf(end)));
    };
    if (const TopoDS_Edge pole = poleAt(end); !pole.IsNull() && (isFitted || staysAt(corner) || staysAt(own))) {
      free = FreeParameterAt(pole, changes.graph.Face(face));
      return gp_Vec2d(image->Value(placeOf(end)), at);
    }
    if (isFitted) return gp_Vec2d();
    const bool isThere = corner.Distance(own) < Precision::Confusion();  // at the pole of a ball, any digit turns it
    const gp_Vec2d off(changes.OldSheetOf(face).FootNear(isThere ? own : corner, at).parameter, at);
    if (const auto exact = ExactEndAt(link, face, ends[end]))
      if (const gp_Vec2d offExact(*exact, at); offExact * off < 0) return offExact;
    return off;
  };
  const gp_Vec2d first = beside(0), last = beside(1);
  if (std::max(first.Magnitude(), last.Magnitude()) < Precision::PConfusion()) return image;
  const Handle(Geom2d_BSplineCurve) next =
      Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(image, piece.first, piece.last), Convert_QuasiAngular);
  const auto grown = [&](int end) {
    return gp_Vec2d(changes.OldParameter(link, face, end),
                    image->Value(placeOf(end)).Translated(end == 0 ? first : last));
  };
  for (int pole = 1; pole <= next->NbPoles(); pole++) {
    const double share = double(pole - 1) / (next->NbPoles() - 1);
    gp_Pnt2d point = next->Pole(pole).Translated(first * (1 - share) + last * share);
    if (free > 0) {  // an edge that misses the pole a little turns away from it there, but not its image
      const gp_Pnt2d old = changes.OldParameter(link, face, share);
      point.SetCoord(free, old.Translated(grown(0) * (1 - share) + grown(1) * share).Coord(free));
    }
    next->SetPole(pole, point);
  }
  // Where the face touches the next one, its new border may part from the edge more at one end than at the other, and
  // between them from the old border. That was straight, and goes along with the face.
  const double allowed = AllowedOff(ToleranceOf(Link(link).edge));
  if (change && Misses(*next, changes.SheetOf(face), piece) > allowed)
    if (const auto ends = StraightImageOf(changes, link, face))
      if (const auto old = StraightBetween(*ends, piece); Misses(*old, changes.SheetOf(face), piece) < allowed)
        return old;
  return Handle(Geom2d_Curve)(next);
}

// Turned edges of a face that turns are in order.
bool Reshaping::KeepsDirection(int link, const CurvePiece& piece) {
  const int moved = changes.Of(Link(link).first) ? Link(link).first : Link(link).second;
  const double reach = 0.01 * (piece.last - piece.first);
  const CurvePiece& old = changes.OldCurve(link);
  if (!changes.Of(moved) && old.curve->IsPeriodic()) {  // it may have gone around between faces that stay
    const double middle = (piece.first + piece.last) / 2;
    gp_Pnt place;
    gp_Vec before, now;
    piece.curve->D1(middle, place, now);
    old.curve->D1(NearestParameter(old, place), place, before);
    return before.Dot(now) > 0;
  }
  const auto goesAlong = [&](double fraction, double at) {
    const gp_Vec before(changes.CarriedPoint(link, moved, fraction - 0.01),
                        changes.CarriedPoint(link, moved, fraction + 0.01));
    return before.Dot(gp_Vec(piece.curve->Value(at - reach), piece.curve->Value(at + reach))) > 0;
  };
  if (goesAlong(0.5, (piece.first + piece.last) / 2)) return true;
  // The middle of a curve that turns back may have got to the other side of the turn.
  const auto goesAlongBeside = [&](double fraction) {
    const double nearest = NearestParameter(piece, changes.CarriedPoint(link, moved, fraction));
    return goesAlong(fraction, std::clamp(nearest, piece.first + reach, piece.last - reach));
  };
  return piece.curve->IsKind(STANDARD_TYPE(Geom_BSplineCurve)) && goesAlongBeside(0.2) && goesAlongBeside(0.8);
}

// False when the edge has shrunk to nothing or beyond.
bool Reshaping::MakeEdge(int link) {
  const FaceGraph::Link& old = Link(link);
  const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
  const Corner start = CornerOf(link, ends[0]), end = CornerOf(link, ends[1]);
  if (start.lost || end.lost) return !start.lost || !end.lost;
  const double shortest =
      std::min(LengthTolerance / 50, changes.OldPoint(link, 0).Distance(changes.OldPoint(link, 1)) / 2);
  if (start.point.Distance(end.point) < std::max(shortest, Precision::Confusion())) {
    _Next.Bind(old.edge, {});
    return false;
  }
  const CurvePiece piece = FromNearby(NewCurve(link, start.point, end.point));
  const TopoDS_Edge edge = EdgeBetween(piece, start, end);
  // Beside a corner where edges of files touch, they run through each other by as much as they were off before.
  const double before = BRep_Tool::Tolerance(old.edge);
  const bool isAsRough = before > RoughImage && IsCarriedAsItWas(link, piece);
  BRep_Builder().UpdateEdge(edge, isAsRough ? before : std::min(before, RoughEdge));
  const double off = OffOf(link, piece);
  double allowed = ToleranceOf(old.edge);
  // Files may know less about their edges than is true: what gets longer or shorter strays as it did.
  if (off > AllowedOff(allowed) && !changes.Of(old.first) && !changes.Of(old.second))
    allowed = std::max(allowed, OffOf(link, changes.OldCurve(link)));
  Admit(edge, off, OffCorners(piece, start.point, end.point), allowed);
  if (const int poles = PolesOf(piece); poles > MANY_POLES) {
    if (const double off = OffOf(link, piece, 2 * poles); off > AllowedOff(allowed))
      InsertFaces(link, crossed);  // it has lost its way where other faces may cut it off
    else
      Admit(edge, off, 0, allowed);
  }
  bool exact = !piece.curve->IsKind(STANDARD_TYPE(Geom_BSplineCurve));  // it may stray from a straight image, too
  for (int face : changes.SidesOf(link)) {
    if (FaceChanges::IsWall(face) || changes.SheetOf(face).Type() == GeomAbs_Plane) continue;
    Handle(Geom2d_Curve) onEdge = StraightImage(link, face, piece);
    if (onEdge.IsNull()) onEdge = ImageOn(changes.SheetOf(face), piece, HintOn(link, face, 0.5));
    const Handle(Geom2d_Curve) image = AsFarBeside(link, face, piece, onEdge);
    const Support& support = changes.SupportOf(face);
    AddImage(TopoDS::Edge(edge.Oriented(changes.DirectionIn(link, face))), image, support.surface, support.location);
    exact = exact && image == onEdge && image->IsKind(STANDARD_TYPE(Geom2d_Line));
  }
  if (!exact) AdmitDeviation(edge, 2 * ToleranceOf(old.edge));
  _Next.Bind(old.edge, edge);
  return KeepsDirection(link, piece);
}

}  // namespace kernel
