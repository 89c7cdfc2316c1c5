#include "ReshapeKernel.h"

#include <BRepCheck_Wire.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <GeomLib.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <IntAna_QuadQuadGeo.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <gp_Lin.hxx>
#include <gp_Quaternion.hxx>
#include <numbers>

#include "ContactKernel.h"
#include "CrossingKernel.h"
#include "EditEffort.h"
#include "NormalFormKernel.h"

inline namespace kernel {

namespace {

constexpr double TOUCHING = 1e-6;  // borders that touch in a corner seem to cross a little beside it

// The border of a face that comes to a tip in a corner, where any direction leads; else null.
TopoDS_Edge PoleAt(const TopoDS_Face& face, const TopoDS_Vertex& corner) {
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next())
    if (const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
        BRep_Tool::Degenerated(edge) && TopExp::FirstVertex(edge).IsSame(corner))
      return edge;
  return {};
}

// The parameter of the surface that is any number at a pole: 1 or 2.
int FreeParameterAt(const TopoDS_Edge& pole, const TopoDS_Face& face) {
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(pole, face, first, last);
  const gp_Vec2d along(image->Value(first), image->Value(last));
  return std::abs(along.X()) > std::abs(along.Y()) ? 1 : 2;
}

// Whether a place on a face still is where a point lies, or as near to it as before in a rough file.
bool StaysAt(FaceChanges& changes, int face, const gp_Pnt2d& at, const gp_Pnt& before, const gp_Pnt& now) {
  const auto off = [&](const Sheet& sheet, const gp_Pnt& point) {
    return point.Distance(sheet.Surface()->Value(at.X(), at.Y()));
  };
  return off(changes.SheetOf(face), now) <= LengthTolerance + off(changes.OldSheetOf(face), before);
}

// Solids of other systems have edges beside their faces and say so. Who takes their place may stray as far.
double ToleranceOf(const TopoDS_Edge& edge) {
  double tolerance = BRep_Tool::Tolerance(edge);
  for (TopoDS_Iterator end(edge); end.More(); end.Next())
    tolerance = std::max(tolerance, BRep_Tool::Tolerance(TopoDS::Vertex(end.Value())));
  return tolerance;
}

double AllowedOff(double before) {
  return std::max(LengthTolerance, 2 * before);
}

double OffCorners(const CurvePiece& piece, const gp_Pnt& from, const gp_Pnt& to) {
  return std::max(piece.curve->Value(piece.first).Distance(from), piece.curve->Value(piece.last).Distance(to));
}

constexpr double Rough = LengthTolerance / 100;

// How far an edge lies beside its faces, and its ends beside the corners.
void Admit(const TopoDS_Edge& edge, double off, double offCorners, double allowed) {
  const double most = std::max(off, offCorners);
  if (most < Precision::Confusion() / 2) return;
  if (most > AllowedOff(allowed)) throw KernelFailure("An edge strays from its face.", {edge});
  BRep_Builder().UpdateEdge(edge, 1.01 * off);
  const BRepAdaptor_Curve curve(edge);
  for (TopoDS_Iterator end(edge); end.More(); end.Next()) {
    const TopoDS_Vertex& corner = TopoDS::Vertex(end.Value());
    const double beside = curve.Value(BRep_Tool::Parameter(corner, edge)).Distance(BRep_Tool::Pnt(corner));
    const double own = std::max(off, std::min(beside, offCorners));
    BRep_Builder().UpdateVertex(corner, own > Rough ? 2 * own : 1.01 * own);  // rough edges cross just beyond it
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
// left of it may lie far from its old middle.
gp_Pnt MiddleBetween(const CurvePiece& old, const gp_Pnt& from, const gp_Pnt& to) {
  const Handle(Geom_Curve)& curve = old.curve;
  const gp_Pnt start = curve->Value(old.first), end = curve->Value(old.last);
  const double period = curve->IsPeriodic() ? curve->Period() : 0;
  if (old.last - old.first > period / 2 + Precision::PConfusion()) {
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
  constexpr double STEP = 1e-3;
  const gp_Vec alongStart = gp_Vec(old(0), old(STEP)) / STEP, alongEnd = gp_Vec(old(1 - STEP), old(1)) / STEP;
  const gp_Vec atStart(old(0), from), atEnd(old(1), to);
  const auto partOf = [](const gp_Vec& way, const gp_Vec& along) { return way.Dot(along) / along.SquareMagnitude(); };
  const double first = partOf(atStart, alongStart), last = 1 + partOf(atEnd, alongEnd);
  const gp_Vec besideStart = atStart - alongStart * first, besideEnd = atEnd - alongEnd * (last - 1);
  return [=](double fraction) {
    const double place = first + fraction * (last - first), inside = std::clamp(place, 0., 1.);
    const gp_Vec beyond = (place < 0 ? alongStart : alongEnd) * (place - inside);
    return old(inside).Translated(beyond + besideStart * (1 - fraction) + besideEnd * fraction);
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

// Otherwise the vertex only divides the border between two faces.
bool Reshaping::IsCorner(const TopoDS_Vertex& vertex) const {
  const std::vector<int> links = changes.graph.LinksAt(vertex);
  return links.size() > 2 || Link(links.front()).second < 0;
}

void Reshaping::InsertFaces(int link, std::set<int>& faces) const {
  for (int face : changes.SidesOf(link))
    if (!FaceChanges::IsWall(face)) faces.insert(face);
}

// The curve on which a smooth edge lies afterwards.
const CurvePiece& Reshaping::GuideOf(int link) {
  const auto found = _Guides.find(link);
  if (found == _Guides.end() && !changes.Of(Link(link).first) && !changes.Of(Link(link).second))
    return changes.OldCurve(link);
  return found != _Guides.end() ? found->second : _Guides.emplace(link, TouchingCurve(changes, link)).first->second;
}

// Whether an edge only divides a surface, so that nothing holds it in its place.
bool Reshaping::IsFreeSeam(int link) {
  if (changes.IsLoose(link) || _BentSeams.contains(link)) return true;
  const FaceGraph::Link& edge = Link(link);
  const FaceChange *first = changes.Of(edge.first), *second = changes.Of(edge.second);
  const auto isFlat = [&](int face) { return changes.OldSheetOf(face).Type() == GeomAbs_Plane; };
  // Shifted, it goes along. Turned, it would leave the corners of the walls beside it.
  return changes.IsSmooth(link) && first && second && first->motion && first->motion == second->motion &&
         first->motion->Form() != gp_Translation && isFlat(edge.first) && isFlat(edge.second) &&
         changes.OldCurve(link).curve->IsKind(STANDARD_TYPE(Geom_Line));
}

// Where a plane touches a round face up to a corner, files let the line of contact end in a hook: a speck that runs
// across, as if both crossed there. It goes along with the corner.
bool Reshaping::IsHook(int link) {
  constexpr double Longest = 5 * LengthTolerance;
  const auto lengthOf = [&](int edge) { return changes.OldPoint(edge, 0).Distance(changes.OldPoint(edge, 1)); };
  const FaceGraph::Link& own = Link(link);
  if (own.second < 0 || lengthOf(link) > Longest) return false;
  return std::ranges::any_of(changes.EndsOf(link), [&](const TopoDS_Vertex& end) {
    const std::vector<int> both = changes.graph.LinksAt(end);
    if (both.size() != 2) return false;
    const int line = both[0] == link ? both[1] : both[0];
    return changes.Bounds(line, own.first) && changes.Bounds(line, own.second) && changes.IsSmooth(line) &&
           lengthOf(line) > 10 * Longest;
  });
}

// An edge along which its faces touch, on a curve that no intersection finds.
bool Reshaping::IsLineOfContact(int link) {
  return changes.IsSmooth(link) ? !IsFreeSeam(link) && !IsHook(link) : NearlyTouchesAsBefore(link);
}

// Where a free form runs on into its neighbour no better than its file needed, they cross anywhere along their border.
bool Reshaping::NearlyTouchesAsBefore(int link) {
  const auto isFree = [&](int face) { return changes.OldSheetOf(face).Type() >= GeomAbs_BezierSurface; };
  const FaceGraph::Link& edge = Link(link);
  return !changes.Of(edge.first) && !changes.Of(edge.second) && changes.IsNearlySmooth(link) &&
         (isFree(edge.first) || isFree(edge.second));
}

// A curved seam of a plane holds its ends only as long as the other faces meet on it.
bool Reshaping::FreeBentSeams(const std::vector<int>& links) {
  const auto isFlat = [&](int face) { return changes.OldSheetOf(face).Type() == GeomAbs_Plane; };
  bool freed = false;
  for (int link : links)
    if (changes.IsSmooth(link) && !IsFreeSeam(link) && isFlat(Link(link).first) && isFlat(Link(link).second))
      freed = _BentSeams.insert(link).second || freed;
  return freed;
}

// Whether two borders of one face have a corner in common, as where a hole touches the outline.
bool Reshaping::BordersTouchAt(const TopoDS_Vertex& corner) const {
  std::map<int, int> borders;
  for (int link : changes.graph.LinksAt(corner))
    for (int face : changes.SidesOf(link))
      if (++borders[face] > 2) return true;
  return false;
}

// How far a corner lay beside its faces before, and beside the edges along which these touch.
double Reshaping::OffOf(const TopoDS_Vertex& corner) {
  double off = 0;
  for (int link : changes.graph.LinksAt(corner)) {
    const double end = changes.EndsOf(link)[0].IsSame(corner) ? 0 : 1;
    if (IsLineOfContact(link)) off = std::max(off, changes.OldPoint(link, end).Distance(BRep_Tool::Pnt(corner)));
    for (int face : changes.SidesOf(link)) {
      if (FaceChanges::IsWall(face)) continue;
      const gp_Pnt2d hint = changes.OldParameter(link, face, end);
      off = std::max(off, std::abs(changes.OldSheetOf(face).FootOf(BRep_Tool::Pnt(corner), hint).distance));
    }
  }
  return off;
}

// A straight edge between two walls that hardly bend there, and that stay or move along each other. Their surfaces say
// little about where they cross.
bool Reshaping::IsShallow(int link) {
  constexpr double SHALLOW = 10 * std::numbers::pi / 180;
  const FaceGraph::Link& edge = Link(link);
  if (edge.second < 0 || changes.IsSmooth(link) || !changes.OldCurve(link).curve->IsKind(STANDARD_TYPE(Geom_Line)) ||
      std::abs(BendAt(changes.graph, link)) > SHALLOW)
    return false;
  return (!changes.Of(edge.first) && !changes.Of(edge.second)) || changes.CarriedCurve(link);
}

// Whether a side runs on into an arc at an end of its border: beside their corner the two would cross.
bool Reshaping::RunsOnAsArc(int link) {
  const auto directionAt = [&](int other, const TopoDS_Vertex& corner) {
    const CurvePiece& curve = changes.OldCurve(other);
    return curve.curve->DN(changes.EndsOf(other)[0].IsSame(corner) ? curve.first : curve.last, 1);
  };
  return std::ranges::any_of(changes.EndsOf(link), [&](const TopoDS_Vertex& corner) {
    return std::ranges::any_of(changes.graph.LinksAt(corner), [&](int other) {
      return other != link && !changes.OldCurve(other).curve->IsKind(STANDARD_TYPE(Geom_Line)) &&
             (changes.Bounds(other, Link(link).first) || changes.Bounds(other, Link(link).second)) &&
             directionAt(link, corner).IsParallel(directionAt(other, corner), SmoothAngle);
    });
  });
}

// Where faces touch, a little beside the line of contact they still do: corners of smooth edges of fitted patches may
// lie there, as long as they lie on all faces. Elsewhere that would hide that a round has to come along.
std::optional<gp_Pnt> Reshaping::PointBesideGuides(const TopoDS_Vertex& vertex, const gp_Pnt& start,
                                                   const std::vector<SheetNear>& faces,
                                                   const std::vector<const CurvePiece*>& guides, double within) {
  constexpr double BESIDE = 5 * LengthTolerance;
  const std::optional<gp_Pnt> met = guides.empty() ? std::nullopt : MeetingPoint(start, faces, guides, BESIDE);
  if (!met) return {};
  for (int link : changes.graph.LinksAt(vertex))
    for (int face : changes.SidesOf(link)) {
      if (FaceChanges::IsWall(face)) continue;
      const double fraction = changes.EndsOf(link)[0].IsSame(vertex) ? 0 : 1;
      if (std::abs(changes.SheetOf(face).FootNear(*met, changes.HintFor(link, face, fraction)).distance) > within)
        return {};
    }
  return met;
}

// Beyond their border, free forms that touch go on in their own ways, and seldom touch on a straight line: there the
// corner lies where all its faces meet, and the line of contact leads on to it.
gp_Pnt Reshaping::PlaceBeyondContact(const TopoDS_Vertex& vertex, const std::vector<int>& links,
                                     const gp_Pnt& straight) {
  std::vector<int> longer;
  std::map<int, SheetNear> faces;
  double allowed = LengthTolerance;
  for (const int link : links) {
    const double end = changes.EndsOf(link)[0].IsSame(vertex) ? 0 : 1;
    const auto [first, second] = changes.SidesOf(link);
    if (FaceChanges::IsWall(first) || FaceChanges::IsWall(second)) return straight;
    for (const int face : {first, second})
      faces.try_emplace(face, &changes.SheetOf(face), changes.HintFor(link, face, end));
    const gp_Pnt old = changes.OldPoint(link, end);
    const gp_Vec out(changes.OldPoint(link, end == 0 ? 0.02 : 0.98), old);
    const auto isFree = [&](int face) { return changes.OldSheetOf(face).Type() >= GeomAbs_BezierSurface; };
    if (!IsLineOfContact(link) || changes.Of(first) || changes.Of(second) || !isFree(first) || !isFree(second) ||
        gp_Vec(old, straight).Dot(out) <= 0)
      continue;
    longer.push_back(link);
    allowed = std::max(allowed, AllowedOff(BRep_Tool::Tolerance(Link(link).edge)));
  }
  if (longer.empty()) return straight;
  const auto offAt = [&](const gp_Pnt& place) {
    double off = 0;
    for (const auto& [index, face] : faces)
      off = std::max(off, std::abs(face.sheet->FootNear(place, face.hint).distance));
    return off;
  };
  if (offAt(straight) <= allowed) return straight;
  std::vector<SheetNear> all;
  for (const auto& [index, face] : faces) all.push_back(face);
  const std::optional<gp_Pnt> met = MeetingPoint(straight, all, {}, allowed);
  if (!met || offAt(*met) > allowed || met->Distance(straight) > straight.Distance(BRep_Tool::Pnt(vertex)))
    return straight;
  for (const int link : longer) {
    const CurvePiece guide = GuideOf(link);
    Handle(Geom_BoundedCurve) curve = new Geom_TrimmedCurve(guide.curve, guide.first, guide.last);
    GeomLib::ExtendCurveToPoint(curve, *met, 1, !changes.EndsOf(link)[0].IsSame(vertex));
    _Guides[link] = {curve, curve->FirstParameter(), curve->LastParameter()};
  }
  return *met;
}

// The shift of all changed faces around a corner, when the others run along it.
std::shared_ptr<const gp_Trsf> Reshaping::MotionAt(const std::vector<int>& links) {
  std::shared_ptr<const gp_Trsf> motion;
  std::set<int> others;
  for (const int link : links)
    for (const int face : changes.SidesOf(link)) {
      const FaceChange* change = changes.Of(face);
      if (change && (!change->motion || (motion && motion != change->motion))) return {};
      if (change)
        motion = change->motion;
      else
        others.insert(face);
    }
  const auto staysOnIt = [&](int face) {
    return !FaceChanges::IsWall(face) && RunsAlong(changes.OldSheetOf(face), *motion);
  };
  return motion && std::ranges::all_of(others, staysOnIt) ? motion : nullptr;
}

// Whether a corner moves as one piece with all faces around it, or along a straight edge between others that stay,
// whose surfaces may say little about where they cross. Elsewhere the faces tell.
bool Reshaping::IsCarried(const std::vector<int>& links, const gp_Trsf& motion) {
  const auto changesAt = [&](int link, int side) { return changes.Of(changes.SidesOf(link)[side]) != nullptr; };
  if (std::ranges::all_of(links, [&](int link) { return changesAt(link, 0) && changesAt(link, 1); })) return true;
  return std::ranges::none_of(links, [&](int link) { return changes.IsSmooth(link); }) &&
         std::ranges::any_of(links, [&](int link) {
           const gp_Vec along(changes.OldPoint(link, 0), changes.OldPoint(link, 1));
           return !changesAt(link, 0) && !changesAt(link, 1) && along.IsParallel(motion.TranslationPart(), SmoothAngle);
         });
}

// The faces and guides that fix a corner, each surface once. What runs on a guide lies on the guide's faces.
Reshaping::Meeting Reshaping::MeetingAt(const TopoDS_Vertex& vertex, const std::vector<int>& links) {
  Meeting meeting;
  std::vector<int> seen;
  const auto isNew = [&](int face) {
    const auto same = [&](int other) { return other == face || changes.SupportOf(other) == changes.SupportOf(face); };
    if (std::ranges::any_of(seen, same)) return false;
    seen.push_back(face);
    return true;
  };
  const auto addGuide = [&](int link) {
    meeting.guides.push_back(&GuideOf(link));
    isNew(Link(link).first), isNew(Link(link).second);
  };
  for (int link : links)
    if (IsLineOfContact(link)) addGuide(link);
  if (meeting.guides.empty())
    if (const auto shallow = std::ranges::find_if(links, [&](int link) { return IsShallow(link); });
        shallow != links.end())
      addGuide(*shallow);
  for (int link : links)
    for (int face : changes.SidesOf(link))
      if (isNew(face))
        meeting.faces.push_back(
            {&changes.SheetOf(face), changes.HintFor(link, face, changes.EndsOf(link)[0].IsSame(vertex) ? 0 : 1)});
  return meeting;
}

// Where the faces around a corner meet now; nothing where they don't.
std::optional<gp_Pnt> Reshaping::NewPlaceOf(const TopoDS_Vertex& vertex, const std::vector<int>& links) {
  const auto [faces, guides] = MeetingAt(vertex, links);
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  // Round faces take their corners along; from the old place the other side might be nearer.
  gp_Pnt start = old;
  gp_Vec past;
  const bool isHeld = std::ranges::any_of(links, [&](int link) {  // as by a seam of the next wall
    return std::ranges::none_of(changes.SidesOf(link), [&](int face) { return changes.Of(face) != nullptr; });
  });
  for (int link : links) {
    const FaceChange *first = changes.Of(Link(link).first), *second = changes.Of(Link(link).second);
    if (!isHeld && first && second && first->motion && first->motion == second->motion && IsFreeSeam(link))
      start = first->carry(old);
  }
  for (int link : links)
    for (int face : changes.SidesOf(link))
      if (changes.Of(face)) {
        if (changes.SheetOf(face).Type() != GeomAbs_Plane) start = changes.Carry(face, old);
        past += changes.PastContact(link, face, changes.EndsOf(link)[0].IsSame(vertex) ? 0 : 1);
      }
  start.Translate(past);
  const bool isFitted = std::ranges::any_of(links, [&](int link) {
    return changes.KeepsBorders(Link(link).first) || changes.KeepsBorders(Link(link).second);
  });
  // Rather a rough corner than a speck of an edge.
  const double within = LengthTolerance / (isFitted ? 1.5 : 50) + (changes.closesGaps ? 0 : 2 * OffOf(vertex));
  std::optional<gp_Pnt> met = MeetingPoint(start, faces, guides, within);
  if (!met) met = MeetingPoint(old, faces, guides, within);
  if (!met && isFitted) met = PointBesideGuides(vertex, start, faces, guides, within);
  if (!met && FreeBentSeams(links)) return NewPlaceOf(vertex, links);
  return met && !guides.empty() ? PlaceBeyondContact(vertex, links, *met) : met;
}

void Reshaping::PlaceCorner(const TopoDS_Vertex& vertex) {
  if (_Corners.Contains(vertex)) return;
  const std::vector<int> links = changes.graph.LinksAt(vertex);
  for (int link : links)
    if (Link(link).crowded) throw KernelFailure("More than two faces meet here.", {Link(link).edge});
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  const std::shared_ptr<const gp_Trsf> motion = MotionAt(links);
  std::optional<gp_Pnt> place;
  if (!motion || !IsCarried(links, *motion)) place = NewPlaceOf(vertex, links);
  if (!place && motion) place = old.Transformed(*motion);  // rough faces may miss each other there
  if (!place) {
    _Corners.Add(vertex, {old, vertex, true});
    return;
  }
  Corner corner = place->Distance(old) > SAME_PLACE ? NewCorner(*place) : Corner{old, vertex};
  // Rough edges that cross just beside their corner do so wherever that is.
  if (!corner.next.IsSame(vertex)) {
    BRep_Builder().UpdateVertex(corner.next, BRep_Tool::Tolerance(vertex));
    if (BordersTouchAt(vertex)) BRep_Builder().UpdateVertex(corner.next, TOUCHING);
  }
  _Corners.Add(vertex, corner);
}

// A vertex that only divides the border between two faces could lie anywhere on it: it keeps its place between the next
// ones.
void Reshaping::PlaceBetween(const TopoDS_Vertex& vertex) {
  const std::vector<int> links = changes.graph.LinksAt(vertex);
  if (_Corners.Contains(vertex) || links.size() != 2) return;
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  if (const auto motion = MotionAt(links); motion && IsCarried(links, *motion)) {
    _Corners.Add(vertex, NewCorner(old.Transformed(*motion)));
    return;
  }
  double distances[2];
  gp_Vec shifts[2], ways[2];
  for (int side : {0, 1}) {
    const std::vector<TopoDS_Vertex> ends = changes.EndsOf(links[side]);
    const TopoDS_Vertex& next = ends[ends[0].IsSame(vertex) ? 1 : 0];
    const Corner* corner = _Corners.Seek(next);
    distances[side] = old.Distance(BRep_Tool::Pnt(next));
    if (corner) shifts[side] = gp_Vec(BRep_Tool::Pnt(next), corner->point);
    ways[side] = gp_Vec(old, BRep_Tool::Pnt(next)) + shifts[side];
  }
  // On an edge that only gets longer or shorter it stays, as something may touch that there.
  const auto isMoved = [&](int link) { return changes.Of(Link(link).first) || changes.Of(Link(link).second); };
  if (std::ranges::none_of(links, isMoved) && ways[0].Dot(ways[1]) < -LengthTolerance * LengthTolerance) {
    _Corners.Add(vertex, {old, vertex});
    return;
  }
  for (int side : {0, 1})
    if (IsHook(links[side])) distances[side] = 0;
  const gp_Pnt guess =
      old.Translated((shifts[0] * distances[1] + shifts[1] * distances[0]) / (distances[0] + distances[1]));
  std::vector<SheetNear> faces;
  std::vector<const CurvePiece*> guides;  // a seam of two curves has its corner where they meet
  const double fraction = changes.EndsOf(links[0])[0].IsSame(vertex) ? 0 : 1;
  if (std::ranges::any_of(links, [&](int link) { return changes.IsSmooth(link) && !IsFreeSeam(link); }))
    for (int link : links)
      if (changes.IsSmooth(link) && !IsHook(link)) guides.push_back(&GuideOf(link));
  if (guides.empty())
    for (int face : changes.SidesOf(links[0]))
      faces.push_back({&changes.SheetOf(face), changes.HintFor(links[0], face, fraction)});
  const std::optional<gp_Pnt> met = MeetingPoint(guess, faces, guides);
  if (!met)
    _Corners.Add(vertex, {old, vertex, true});
  else
    _Corners.Add(vertex, met->Distance(old) > SAME_PLACE ? NewCorner(*met) : Corner{old, vertex});
}

const Corner& Reshaping::CornerOf(int link, const TopoDS_Shape& vertex) {
  if (const Opening* opening = OpeningAt(vertex)) return opening->CornerOf(link);
  if (!_Corners.Contains(vertex))
    _Corners.Add(vertex, {BRep_Tool::Pnt(TopoDS::Vertex(vertex)), TopoDS::Vertex(vertex)});
  return _Corners.FindFromKey(vertex);
}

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
  const double asBefore = std::min(2 * BRep_Tool::Tolerance(Link(link).edge), Rough);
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
    if (OffOf(link, piece, 32) < Rough) return piece;  // those of rough threads fit their corners better as they were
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

// Of an edge that has wound on: it goes on straight, too. Null elsewhere.
Handle(Geom2d_Curve) Reshaping::StraightImage(int link, int face, const CurvePiece& piece) {
  if (!_WoundOn.contains(link) || !StraightImageOf(changes, link, face)) return {};
  TColgp_Array1OfPnt2d poles(1, 2);
  TColStd_Array1OfReal knots(1, 2);
  TColStd_Array1OfInteger multiplicities(1, 2);
  poles(1) = HintOn(link, face, 0), poles(2) = HintOn(link, face, 1);
  knots(1) = piece.first, knots(2) = piece.last;
  multiplicities.Init(2);
  return new Geom2d_BSplineCurve(poles, knots, multiplicities, 1);
}

// The seam turned and made longer or shorter, so that it leads from one new corner to the other.
CurvePiece Reshaping::SimilarSeam(int link, const gp_Pnt& from, const gp_Pnt& to) {
  CurvePiece seam = changes.CarriedCurve(link).value_or(changes.OldCurve(link));
  const gp_Pnt start = seam.curve->Value(seam.first);
  const gp_Vec before(start, seam.curve->Value(seam.last)), now(from, to);
  gp_Trsf shift, turn, stretch;
  shift.SetTranslation(start, from);
  turn.SetRotation(gp_Quaternion(before, now));
  turn.SetTranslationPart(from.XYZ() - from.Transformed(turn).XYZ());
  stretch.SetScale(from, now.Magnitude() / before.Magnitude());
  const gp_Trsf way = stretch * turn * shift;
  seam.first = seam.curve->TransformedParameter(seam.first, way);
  seam.last = seam.curve->TransformedParameter(seam.last, way);
  seam.curve = Handle(Geom_Curve)::DownCast(seam.curve->Transformed(way));
  return seam;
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
  if (_BentSeams.contains(link)) return SimilarSeam(link, from, to);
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
  if (plane->Type() == GeomAbs_Plane && TurnsBack(piece))
    if (const auto crossing = PieceOfCrossing(*plane, *round, from, over, to)) return *crossing;
  if (PolesOf(piece) < MANY_POLES) return piece;
  const double off = OffOf(link, piece, 2 * PolesOf(piece));
  if (off < LengthTolerance / 50) return piece;
  const auto guess = Slid([&](double fraction) { return course.Carried(fraction); }, from, to);
  const CurvePiece slid = CurveThrough([&](double fraction) { return course.Meet(guess(fraction), fraction); });
  return OffOf(link, slid, 2 * PolesOf(slid)) < off ? slid : piece;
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

// The image that an edge had, where it goes along as it was: a new one may cross the next border beside a rough corner.
Handle(Geom2d_Curve) Reshaping::ImageCarried(int link, int face, const CurvePiece& piece) {
  constexpr double SAME = 1e-6;
  const CurvePiece& old = changes.OldCurve(link);
  if (!changes.CarriedCurve(link) || std::abs(piece.first - old.first) > SAME || std::abs(piece.last - old.last) > SAME)
    return {};
  double first = 0, last = 0;
  Handle(Geom2d_Curve) image =
      BRep_Tool::CurveOnSurface(changes.graph.EdgeOn(link, face), changes.graph.Face(face), first, last);
  if (!image.IsNull()) image = Spanning(image, piece);
  if (image.IsNull() || changes.Of(face)) return image;
  const gp_Pnt2d near = changes.OldParameter(link, face, 0.5);
  const Sheet& sheet = changes.SheetOf(face);
  const gp_Pnt now = piece.curve->Value((piece.first + piece.last) / 2);
  const gp_Vec2d shift(sheet.FootNear(changes.OldPoint(link, 0.5), near).parameter,
                       sheet.FootNear(now, near).parameter);
  return Handle(Geom2d_Curve)::DownCast(image->Translated(shift));
}

// Rough files lead the border of a face a little beside its edge. It goes on to do so: else the face would get wider or
// narrower there with the first edit.
Handle(Geom2d_Curve) Reshaping::AsFarBeside(int link, int face, const CurvePiece& piece,
                                            const Handle(Geom2d_Curve) & image) {
  constexpr double ROUGH = LengthTolerance / 20;
  const FaceChange* change = changes.Of(face);
  if (BRep_Tool::Tolerance(Link(link).edge) < ROUGH || (change && (!change->sameParameters || change->keepsBorders)))
    return image;
  if (const auto carried = ImageCarried(link, face, piece); !carried.IsNull()) return carried;
  // As seen from the corner, which it shares with the next edge: their images have to end in one point.
  const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
  const auto placeOf = [&](int end) { return end == 0 ? piece.first : piece.last; };
  int free = 0;
  const auto beside = [&](int end) {
    const gp_Pnt2d at = changes.OldParameter(link, face, end);
    const gp_Pnt corner = BRep_Tool::Pnt(ends[end]), own = changes.OldPoint(link, end);
    const auto staysAt = [&](const gp_Pnt& before) {
      return StaysAt(changes, face, at, before, piece.curve->Value(placeOf(end)));
    };
    if (const TopoDS_Edge pole = PoleAt(changes.graph.Face(face), ends[end]);
        !pole.IsNull() && (staysAt(corner) || staysAt(own))) {
      free = FreeParameterAt(pole, changes.graph.Face(face));
      return gp_Vec2d(image->Value(placeOf(end)), at);
    }
    const bool isThere = corner.Distance(own) < Precision::Confusion();  // at the pole of a ball, any digit turns it
    return gp_Vec2d(changes.OldSheetOf(face).FootNear(isThere ? own : corner, at).parameter, at);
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
  return Handle(Geom2d_Curve)(next);
}

// Turned edges of a face that turns are in order.
bool Reshaping::KeepsDirection(int link, const CurvePiece& piece) {
  const int moved = changes.Of(Link(link).first) ? Link(link).first : Link(link).second;
  const double reach = 0.01 * (piece.last - piece.first);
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
  BRep_Builder().UpdateEdge(edge, std::min(BRep_Tool::Tolerance(old.edge), 10 * Rough));
  const double allowed = ToleranceOf(old.edge);
  Admit(edge, OffOf(link, piece), OffCorners(piece, start.point, end.point), allowed);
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

// The surface parameters at which the new edges of a face end in a vertex.
std::vector<gp_Pnt2d> Reshaping::ArrivalsAt(const TopoDS_Vertex& vertex, int face) {
  std::vector<gp_Pnt2d> arrivals;
  const Support& support = changes.SupportOf(face);
  for (int link : changes.graph.LinksAt(vertex)) {
    if (Link(link).first != face && Link(link).second != face) continue;
    const TopoDS_Shape* next = _Next.Seek(Link(link).edge);
    if (next && next->IsNull()) continue;
    const TopoDS_Edge edge = TopoDS::Edge(next ? *next : Link(link).edge);
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, support.surface, support.location, first, last);
    if (!image.IsNull())
      arrivals.push_back(image->Value(TopExp::FirstVertex(Link(link).edge).IsSame(vertex) ? first : last));
  }
  return arrivals;
}

void Reshaping::MakeDegenerateEdge(const TopoDS_Edge& old, int face) {
  const TopoDS_Vertex vertex = TopExp::FirstVertex(old);
  const Corner* corner = _Corners.Seek(vertex);
  const Opening* const opening = OpeningAt(vertex);
  if (_Next.IsBound(old) || (!corner && !opening && !changes.Of(face))) return;
  BRep_Builder builder;
  TopoDS_Edge edge;
  double first = 0, last = 0;
  Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(old, changes.graph.Face(face), first, last);
  if (opening)
    for (int link : changes.graph.LinksAt(vertex))
      if (changes.Bounds(link, face)) corner = &opening->CornerOf(link);
  if (corner) {  // the face may have lost its pole
    const gp_Pnt2d at = image->Value(first);
    if (!StaysAt(changes, face, at, BRep_Tool::Pnt(vertex), corner->point)) {
      _Next.Bind(old, {});
      return;
    }
  }
  // Spans the directions from which its neighbours reach the pole.
  gp_Pnt2d from = image->Value(first), to = image->Value(last);
  for (gp_Pnt2d* end : {&from, &to}) {
    gp_Pnt2d nearest = *end;
    double least = RealLast();
    for (const gp_Pnt2d& arrival : ArrivalsAt(vertex, face))
      if (arrival.Distance(*end) < least) least = arrival.Distance(*end), nearest = arrival;
    *end = nearest;
  }
  if (from.Distance(to) > 1e-9) {
    image = new Geom2d_Line(from, gp_Dir2d(gp_Vec2d(from, to)));
    first = 0, last = from.Distance(to);
  }
  builder.MakeEdge(edge);
  builder.Degenerated(edge, true);
  builder.UpdateEdge(edge, image, changes.SupportOf(face).surface, changes.SupportOf(face).location,
                     Precision::Confusion());
  const TopoDS_Vertex at = corner ? corner->next : vertex;
  builder.Add(edge, at.Oriented(TopAbs_FORWARD));
  builder.Add(edge, at.Oriented(TopAbs_REVERSED));
  builder.Range(edge, first, last);
  _Next.Bind(old, edge);
}

// As much of an edge as lies within some distance of its corner. Whole free forms take a hundred times as long.
static TopoDS_Edge PartNear(const TopoDS_Vertex& corner, const TopoDS_Edge& edge, double distance) {
  const BRep_Builder builder;
  const gp_Pnt at = BRep_Tool::Pnt(corner);
  const BRepAdaptor_Curve curve(edge);
  const double from = curve.FirstParameter(), to = curve.LastParameter();
  const TopoDS_Vertex first = TopExp::FirstVertex(edge), last = TopExp::LastVertex(edge);
  const bool startsThere = first.IsSame(corner);
  if (first.IsSame(last) || BRep_Tool::Degenerated(edge)) return edge;
  double share = 1e-3;
  const auto parameter = [&] { return startsThere ? from + share * (to - from) : to - share * (to - from); };
  while (share < 1 && curve.Value(parameter()).Distance(at) < distance) share *= 2;
  if (share >= 1) return edge;
  TopoDS_Vertex end;
  builder.MakeVertex(end, curve.Value(parameter()), Precision::Confusion());
  TopoDS_Edge part = edge;
  part.EmptyCopy();
  builder.Range(part, startsThere ? from : parameter(), startsThere ? parameter() : to);
  const TopAbs_Orientation orientation = part.Orientation();
  part.Orientation(TopAbs_FORWARD);
  builder.Add(part, (startsThere ? first : end).Oriented(TopAbs_FORWARD));
  builder.Add(part, (startsThere ? end : last).Oriented(TopAbs_REVERSED));
  part.Orientation(orientation);
  return part;
}

// Whether an edge does not get out of its corner, as a short one at a rough corner.
static bool IsCovered(const TopoDS_Edge& edge, const TopoDS_Vertex& corner) {
  const BRepAdaptor_Curve curve(edge);
  const gp_Pnt at = BRep_Tool::Pnt(corner);
  return std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75, 1.}, [&](double share) {
    const double place = std::lerp(curve.FirstParameter(), curve.LastParameter(), share);
    return curve.Value(place).Distance(at) < BRep_Tool::Tolerance(corner);
  });
}

// Whether two edges that follow each other around a face cross beside their corner, no farther off than given.
static bool CrossBesideCorner(const TopoDS_Face& face, const TopoDS_Vertex& corner, const TopoDS_Edge& one,
                              const TopoDS_Edge& other, double distance) {
  if (IsCovered(one, corner) || IsCovered(other, corner)) return false;  // the kernel would take long to say so
  const BRep_Builder builder;
  TopoDS_Wire both;
  builder.MakeWire(both);
  for (const TopoDS_Edge& edge : {one, other}) builder.Add(both, PartNear(corner, edge, distance));
  TopoDS_Edge first, second;
  return BRepCheck_Wire(both).SelfIntersect(face, first, second) != BRepCheck_NoError && !second.IsNull();
}

// Borders that lie beside their face may cross a little beyond the corner in which they should meet.
static void WidenRoughCorners(const TopoDS_Face& face) {
  constexpr int Most = 4;
  constexpr double Wider = 1.3;
  const auto isRough = [](const TopoDS_Edge& edge) { return BRep_Tool::Tolerance(TopExp::FirstVertex(edge)) > Rough; };
  for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) {
    bool hasRough = false;
    for (TopoDS_Iterator edge(wire.Value()); edge.More() && !hasRough; edge.Next())
      hasRough = isRough(TopoDS::Edge(edge.Value().Oriented(TopAbs_FORWARD))) ||
                 isRough(TopoDS::Edge(edge.Value().Oriented(TopAbs_REVERSED)));
    if (!hasRough) continue;
    TopTools_IndexedDataMapOfShapeListOfShape corners;
    TopExp::MapShapesAndAncestors(wire.Value(), TopAbs_VERTEX, TopAbs_EDGE, corners);
    for (int i = 1; i <= corners.Extent(); i++) {
      const TopoDS_Vertex& corner = TopoDS::Vertex(corners.FindKey(i));
      if (BRep_Tool::Tolerance(corner) <= Rough || corners(i).Extent() != 2) continue;
      const TopoDS_Edge &one = TopoDS::Edge(corners(i).First()), &other = TopoDS::Edge(corners(i).Last());
      const double farthest = std::pow(Wider, Most) * BRep_Tool::Tolerance(corner);
      for (int k = 0; k < Most && CrossBesideCorner(face, corner, one, other, farthest); k++)
        BRep_Builder().UpdateVertex(corner, Wider * BRep_Tool::Tolerance(corner));
    }
  }
}

TopoDS_Face Reshaping::MakeFace(int index) {
  const TopoDS_Face& old = changes.graph.Face(index);
  const Support& support = changes.SupportOf(index);
  const BRep_Builder builder;
  TopoDS_Face face;
  builder.MakeFace(face, support.surface, support.location, Precision::Confusion());
  const auto hasChanged = [&](const TopoDS_Shape& border) {
    for (TopoDS_Iterator edge(border); edge.More(); edge.Next())
      if (_Next.IsBound(edge.Value())) return true;
    return false;
  };
  for (TopoDS_Iterator wires(old.Oriented(TopAbs_FORWARD)); wires.More(); wires.Next()) {
    if (wires.Value().ShapeType() != TopAbs_WIRE) continue;
    if (!hasChanged(wires.Value())) {
      builder.Add(face, wires.Value());
      continue;
    }
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (TopoDS_Iterator it(wires.Value().Oriented(TopAbs_FORWARD)); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Value());
      const TopoDS_Shape* next = _Next.Seek(edge);
      if (next && next->IsNull()) continue;
      builder.Add(wire, next ? next->Oriented(edge.Orientation()) : it.Value());
      // New edges go in where this one used to meet its successor.
      if (const Opening* opening = OpeningAt(TopExp::LastVertex(edge, true)))
        for (const TopoDS_Edge& between : opening->BordersAfter(changes, edge, index)) builder.Add(wire, between);
    }
    wire.Closed(true);
    builder.Add(face, wire.Oriented(wires.Value().Orientation()));
  }
  face.Orientation(old.Orientation());
  WidenRoughCorners(face);
  return face;
}

std::vector<int> Reshaping::Reshape() {
  _Corners.Clear();
  _Next.Clear();
  _Rebuilt.clear();
  crossed.clear();
  std::set<int> links;
  std::vector<TopoDS_Vertex> between;
  for (const Opening& opening : openings) {
    for (int link : opening.gone) _Next.Bind(Link(link).edge, {});
    for (const Opening::Spoke& spoke : opening.spokes) links.insert(spoke.link);
    links.insert(opening.gone.begin(), opening.gone.end());
  }
  for (const auto& [face, change] : changes.All())
    for (int link : changes.graph.LinksOf(face)) {
      links.insert(link);
      for (const TopoDS_Vertex& vertex : changes.EndsOf(link))
        if (IsCorner(vertex))
          PlaceCorner(vertex);
        else
          between.push_back(vertex);
    }
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (corner.Value().lost || !corner.Value().next.IsSame(corner.Key()))
      for (int link : changes.graph.LinksAt(TopoDS::Vertex(corner.Key()))) {
        links.insert(link);
        for (const TopoDS_Vertex& vertex : changes.EndsOf(link))
          if (!IsCorner(vertex)) between.push_back(vertex);
      }
  for (const TopoDS_Vertex& vertex : between) {
    PlaceBetween(vertex);
    for (int link : changes.graph.LinksAt(vertex)) links.insert(link);
  }

  std::vector<int> gone;
  for (int link : links) {
    InsertFaces(link, _Rebuilt);
    EditEffort::RefuseWhenSpent();  // edges of rough free forms take a second each
    if (_Next.IsBound(Link(link).edge) || MakeEdge(link)) continue;
    gone.push_back(link);
    InsertFaces(link, crossed);
  }
  for (int face : _Rebuilt)
    for (TopExp_Explorer edge(changes.graph.Face(face), TopAbs_EDGE); edge.More(); edge.Next())
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) MakeDegenerateEdge(TopoDS::Edge(edge.Current()), face);
  for (int face : _Rebuilt) {
    const std::vector<int>& around = changes.graph.LinksOf(face);
    const bool isSwallowed = !around.empty() && std::all_of(around.begin(), around.end(), [&](int link) {
      return std::any_of(openings.begin(), openings.end(), [&](const Opening& o) { return o.gone.contains(link); });
    });
    _Next.Bind(changes.graph.Face(face), isSwallowed ? TopoDS_Shape() : MakeFace(face));
  }
  return gone;
}

const Opening* Reshaping::OpeningAt(const TopoDS_Shape& vertex) const {
  for (const Opening& opening : openings)
    if (opening.Holds(vertex)) return &opening;
  return nullptr;
}

// The shape with its new faces; whatever holds none of them is shared.
TopoDS_Shape Reshaping::Substitute(const TopoDS_Shape& shape) const {
  if (shape.ShapeType() == TopAbs_FACE) {
    const TopoDS_Shape* next = _Next.Seek(shape);
    return !next ? shape : next->IsNull() ? *next : next->Oriented(shape.Orientation());
  }
  BRep_Builder builder;
  TopoDS_Shape copy = shape.EmptyCopied();
  copy.Orientation(TopAbs_FORWARD);
  copy.Location(TopLoc_Location());
  bool changed = false;
  for (TopoDS_Iterator child(shape.Oriented(TopAbs_FORWARD)); child.More(); child.Next()) {
    const TopoDS_Shape next = Substitute(child.Value());
    changed = changed || !next.IsSame(child.Value());
    if (next.IsNull()) continue;
    builder.Add(copy, next);
  }
  if (!changed) return shape;
  copy.Closed(shape.Closed());
  return copy.Oriented(shape.Orientation());
}

FacesOfTwo Reshaping::Exchanged() const {
  FacesOfTwo exchanged;
  for (int face : _Rebuilt) {
    exchanged.gone.push_back(changes.graph.Face(face));
    const TopoDS_Shape& next = _Next.Find(exchanged.gone.back());
    if (!next.IsNull()) exchanged.come.push_back(TopoDS::Face(next.Oriented(exchanged.gone.back().Orientation())));
  }
  return exchanged;
}

KernelResult Reshaping::Result() const {
  KernelResult result;
  result.shape = Substitute(_Solid);
  for (TopTools_DataMapOfShapeShape::Iterator next(_Next); next.More(); next.Next())
    if (next.Value().IsNull())
      result.history->Remove(next.Key());
    else
      result.history->AddModified(next.Key(), next.Value());
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (!corner.Value().next.IsSame(corner.Key())) result.history->AddModified(corner.Key(), corner.Value().next);
  for (const Opening& opening : openings) {
    const TopoDS_Shape origin =
        opening.gone.empty() ? TopoDS_Shape(opening.vertices.front()) : TopoDS_Shape(Link(*opening.gone.begin()).edge);
    for (const Opening::Bridge& bridge : opening.bridges) result.history->AddGenerated(origin, bridge.edge);
    for (const Opening::Spoke& spoke : opening.spokes)
      result.history->AddModified(spoke.at, opening.corners[spoke.corner].next);
  }
  return result;
}

std::vector<TopoDS_Vertex> Reshaping::LostCorners() const {
  std::vector<TopoDS_Vertex> lost;
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (corner.Value().lost && !OpeningAt(corner.Key())) lost.push_back(TopoDS::Vertex(corner.Key()));
  return lost;
}

}  // namespace kernel
