/*
 * Moves a shape by a map of space that is given as a function. Deform keeps the rigid zones stiff
 * within the map and samples the shape to see whether the map is linear on it. A linear one goes
 * to Stretch. Any other, or a linear one without a valid result, goes to BendRightSideOut, where
 * Deformation gives the faces, edges and vertices new geometry. The samples from PointsOn also
 * decide about plain moves, folds and parts that come together. Before a result is returned it
 * must be valid and, unless the map is linear, must not run through itself.
 */
#include "DeformKernel.h"

#include <BRepBuilderAPI_GTransform.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepTools_Modification.hxx>
#include <BRepTools_Modifier.hxx>
#include <Eigen/Dense>
#include <Eigen/Geometry>
#include <Standard_ErrorHandler.hxx>

#include "Cells.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "MappedFormsKernel.h"
#include "OutcomeKernel.h"
#include "SelfIntersectionKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"

inline namespace kernel {

std::vector<gp_Pnt> PointsOn(const TopoDS_Edge& edge) {
  constexpr int Steps = 16;
  // A degenerated edge has no curve in space to take points from.
  if (BRep_Tool::Degenerated(edge)) return {};
  const BRepAdaptor_Curve curve(edge);
  const double from = curve.FirstParameter(), step = (curve.LastParameter() - from) / Steps;
  std::vector<gp_Pnt> points;
  for (int i = 0; i <= Steps; i++) points.push_back(curve.Value(from + i * step));
  return points;
}

std::vector<gp_Pnt> PointsOn(const TopoDS_Face& face) {
  // This gives 13 by 13 points over the parameter box of the face, so some can lie outside its
  // border. The points of the edges are added because the grid need not touch the border.
  constexpr int Steps = 12;
  double box[4];
  BRepTools::UVBounds(face, box[0], box[1], box[2], box[3]);
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  std::vector<gp_Pnt> points;
  for (int i = 0; i <= Steps; i++)
    for (int j = 0; j <= Steps; j++)
      points.push_back(surface->Value(box[0] + (box[1] - box[0]) * i / Steps, box[2] + (box[3] - box[2]) * j / Steps));
  for (const TopoDS_Edge& edge : EachEdge(face)) std::ranges::copy(PointsOn(edge), std::back_inserter(points));
  return points;
}

static Eigen::Vector3d VectorOf(const gp_Pnt& point) {
  return {point.X(), point.Y(), point.Z()};
}

// The nearest move, by least squares.
static gp_Trsf FitMove(const std::vector<gp_Pnt>& points, const SpaceMap& map) {
  Eigen::Matrix3Xd from(3, points.size()), to(3, points.size());
  for (std::size_t i = 0; i < points.size(); i++)
    from.col(i) = VectorOf(points[i]), to.col(i) = VectorOf(map(points[i]));
  // The default transformation has the form of an identity, which Deformation checks to leave a
  // face untouched. A fitted one would hardly ever carry that form.
  if ((from - to).cwiseAbs().maxCoeff() < 1e-9) return gp_Trsf();
  // The last argument rules out scaling, so the fit is a turn and a shift.
  const Eigen::Matrix4d m = Eigen::umeyama(from, to, false);
  gp_Trsf move;
  move.SetValues(m(0, 0), m(0, 1), m(0, 2), m(0, 3), m(1, 0), m(1, 1), m(1, 2), m(1, 3), m(2, 0), m(2, 1), m(2, 2),
                 m(2, 3));
  return move;
}

std::optional<gp_Trsf> MoveOf(const std::vector<gp_Pnt>& points, const SpaceMap& map) {
  constexpr double Close = 1e-7;
  if (points.empty()) return std::nullopt;
  const gp_Trsf move = FitMove(points, map);
  // The fit always gives some move. It counts only if it brings every point within 1e-7 of where
  // the map sends it.
  const auto follows = [&](const gp_Pnt& point) { return point.Transformed(move).Distance(map(point)) < Close; };
  return std::ranges::all_of(points, follows) ? std::optional(move) : std::nullopt;
}

// --- Zones ------------------------------------------------------------------------------------------------------

// How far apart along the axis on which they are farthest; boxes that overlap give a negative number.
static double GapBetween(const Bnd_Box& a, const Bnd_Box& b) {
  const gp_Pnt low[] = {a.CornerMin(), b.CornerMin()}, high[] = {a.CornerMax(), b.CornerMax()};
  // Boxes from 0 to 2 and from 5 to 6 along x that overlap along y and z give 5 - 2 = 3.
  double gap = -Precision::Infinite();
  for (int axis = 1; axis <= 3; axis++)
    gap = std::max({gap, low[0].Coord(axis) - high[1].Coord(axis), low[1].Coord(axis) - high[0].Coord(axis)});
  return gap;
}

// Zones whose boxes touch are merged, so the ones kept lie apart. Each then gets the move that
// fits its own points best, or with together the one that fits the points of all zones. Moves and
// reaches can only be set once all merging is done.
RigidZones::RigidZones(const SpaceMap& map, const std::vector<std::vector<TopoDS_Face>>& zones, bool together)
    : _Map(map) {
  std::vector<gp_Pnt> all;
  for (const std::vector<TopoDS_Face>& faces : zones) {
    Zone zone;
    for (const TopoDS_Face& face : faces) {
      zone.box.Add(BoxOf(face));
      for (const TopoDS_Edge& edge : EachEdge(face)) std::ranges::copy(PointsOn(edge), std::back_inserter(zone.points));
    }
    if (zone.points.empty()) continue;
    all.insert(all.end(), zone.points.begin(), zone.points.end());
    // What grows over a neighbour may reach the next one.
    for (auto other = _Zones.begin(); other != _Zones.end();) {
      if (GapBetween(zone.box, other->box) > LengthTolerance) {
        ++other;
        continue;
      }
      zone.box.Add(other->box);
      zone.points.insert(zone.points.end(), other->points.begin(), other->points.end());
      _Zones.erase(other);
      other = _Zones.begin();
    }
    _Zones.push_back(zone);
  }
  for (Zone& zone : _Zones) {
    zone.move = FitMove(together ? all : zone.points, map);
    // Half the gap to the nearest zone is the most that is allowed, so that the surroundings of
    // two zones never overlap. A box with a diagonal of 13 and a gap of 10 gets a reach of 5;
    // alone it would get 13.
    zone.reach = std::sqrt(zone.box.SquareExtent());
    for (const Zone& other : _Zones)
      if (&other != &zone) zone.reach = std::min(zone.reach, GapBetween(zone.box, other.box) / 2);
  }
}

// 1 in the box, 0 out of reach, smooth up to the third derivative in between: splines follow that closely.
double RigidZones::Zone::ShareAt(const gp_Pnt& point) const {
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  double share = 1;
  for (int axis = 1; axis <= 3; axis++) {
    const double away = std::max({0., low.Coord(axis) - point.Coord(axis), point.Coord(axis) - high.Coord(axis)});
    const double t = away / reach;
    // Being out of reach along one axis is enough. GapBetween measures along single axes too,
    // which is why half of its result keeps the zones apart.
    if (t >= 1) return 0;
    // Halfway out, t is 0.5 and the polynomial gives 0.0625 * 8 = 0.5. The axes multiply, so
    // halfway out along two of them leaves 0.25.
    share *= 1 - t * t * t * t * (35 - t * (84 - t * (70 - t * 20)));
  }
  return share;
}

gp_Pnt RigidZones::operator()(const gp_Pnt& point) const {
  for (const Zone& zone : _Zones) {
    const double share = zone.ShareAt(point);
    if (share == 0) continue;  // zones do not reach into one another
    const gp_XYZ stiff = point.Transformed(zone.move).XYZ();
    // Between the zone and its reach the stiff move fades into the given map, weighted by the
    // share.
    return share == 1 ? gp_Pnt(stiff) : gp_Pnt(stiff * share + _Map(point).XYZ() * (1 - share));
  }
  return _Map(point);
}

double RigidZones::GetFinestDetail(const Bnd_Box& box) const {
  // The share of a zone goes from 1 to 0 within its reach, so the smallest reach near the box
  // tells how fine a fit has to look. It stays 0 where no zone has influence.
  double finest = 0;
  for (const Zone& zone : _Zones)
    if (GapBetween(zone.box, box) < zone.reach) finest = finest == 0 ? zone.reach : std::min(finest, zone.reach);
  return finest;
}

namespace {

constexpr char Folds[] = "the map folds the body";

// The size of the smallest thing that the map does to a part of space, as far as that is known; 0 when it is not.
using DetailIn = std::function<double(const Bnd_Box&)>;

// Tells BRepTools_Modifier what each face, edge and vertex becomes; an answer of false leaves the
// old geometry in place. An edge or vertex may stay only if all faces around it stay, or it would
// come away from those that move.
class Deformation : public BRepTools_Modification {
 public:
  // A tolerance of 0.01 gives 0.0005 for fitting a surface or curve and at least 0.002 for the new
  // cells, which leaves room for the errors of two neighbours.
  Deformation(const TopoDS_Shape& shape, const SpaceMap& map, const Deforming& how, const DetailIn& detailIn)
      : _Map(map), _Fit(how.tolerance / 20), _Tolerance(how.tolerance / 5), _DetailIn(detailIn), _Tell(how.progress) {
    for (const TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
      TopExp::MapShapesAndAncestors(shape, type, TopAbs_FACE, _FacesAround);
    // Counted in full here, before the modifier starts, because the progress is divided by this
    // number. Without plain no moves are noted, and every face is mapped anew.
    for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next(), ++_NbFaces)
      if (how.plain && !_Moves.Contains(face.Current()))
        if (const auto move = MoveOf(PointsOn(TopoDS::Face(face.Current())), map)) _Moves.Add(face.Current(), *move);
  }

  bool NewSurface(const TopoDS_Face& face, Handle(Geom_Surface) & surface, TopLoc_Location& location, double& tolerance,
                  bool& turnsWires, bool& turnsFace) override {
    if (_Tell) _Tell(100.0 * ++_Done / _NbFaces);
    if (Stays(face)) return false;
    surface = BRep_Tool::Surface(face);
    // A face that is only moved keeps its kind of surface: a plane stays a plane instead of
    // becoming a spline.
    if (const gp_Trsf* move = _Moves.Seek(face)) {
      surface = Handle(Geom_Surface)::DownCast(surface->Transformed(*move));
    } else {
      double box[4];
      BRepTools::UVBounds(face, box[0], box[1], box[2], box[3]);
      surface = MappedSurface(surface, _Map, _Fit, box, LongestStep(face));
      if (surface.IsNull()) throw KernelFailure("a face cannot follow the map closely enough", {face});
    }
    // BRep_Tool::Surface has already applied the old location, so keeping it would move the face
    // twice.
    location = TopLoc_Location(), tolerance = std::max(BRep_Tool::Tolerance(face), _Tolerance);
    turnsWires = turnsFace = false;
    return true;
  }
  bool NewCurve(const TopoDS_Edge& edge, Handle(Geom_Curve) & curve, TopLoc_Location& location,
                double& tolerance) override {
    if (AllStayAround(edge)) return false;
    double from = 0, to = 0;
    const Handle(Geom_Curve) old = BRep_Tool::Curve(edge, from, to);
    if (old.IsNull()) return false;  // at a pole
    // An edge that is only moved keeps its kind of curve as well. Where no face is merely moved,
    // the test is skipped.
    if (const auto move = _Moves.IsEmpty() ? std::nullopt : MoveOf(PointsOn(edge), _Map))
      curve = Handle(Geom_Curve)::DownCast(old->Transformed(*move));
    else
      curve = MappedCurve(old, _Map, _Fit, from, to, LongestStep(edge));
    if (curve.IsNull()) throw KernelFailure("an edge cannot follow the map closely enough", {edge});
    location = TopLoc_Location(), tolerance = std::max(BRep_Tool::Tolerance(edge), _Tolerance);
    return true;
  }
  bool NewPoint(const TopoDS_Vertex& vertex, gp_Pnt& point, double& tolerance) override {
    if (AllStayAround(vertex)) return false;
    point = _Map(BRep_Tool::Pnt(vertex)), tolerance = std::max(BRep_Tool::Tolerance(vertex), _Tolerance);
    return true;
  }
  bool NewCurve2d(const TopoDS_Edge& edge, const TopoDS_Face& face, const TopoDS_Edge&, const TopoDS_Face&,
                  Handle(Geom2d_Curve) & curve, double& tolerance) override {
    double from = 0, to = 0;
    const Handle(Geom2d_Curve) old = BRep_Tool::CurveOnSurface(edge, face, from, to);
    if (old.IsNull()) return false;
    // The curve in the parameters of the face is merely copied. This holds only as long as the new
    // surface has the same parameters as the old one.
    curve = Handle(Geom2d_Curve)::DownCast(old->Copy()), tolerance = std::max(BRep_Tool::Tolerance(edge), _Tolerance);
    return true;
  }
  // A vertex keeps its parameter on the edge, so new curves have to run over the same range as the
  // old ones.
  bool NewParameter(const TopoDS_Vertex&, const TopoDS_Edge&, double&, double&) override { return false; }
  GeomAbs_Shape Continuity(const TopoDS_Edge& edge, const TopoDS_Face& a, const TopoDS_Face& b, const TopoDS_Edge&,
                           const TopoDS_Face&, const TopoDS_Face&) override {
    return BRep_Tool::Continuity(edge, a, b);
  }

 private:
  bool Stays(const TopoDS_Shape& face) const {
    const gp_Trsf* move = _Moves.Seek(face);
    return move && move->Form() == gp_Identity;
  }
  bool AllStayAround(const TopoDS_Shape& cell) const {
    const TopTools_ListOfShape* faces = _FacesAround.Seek(cell);
    return faces && std::all_of(faces->begin(), faces->end(), [&](const auto& face) { return Stays(face); });
  }
  double LongestStep(const TopoDS_Shape& part) const {  // as a part of the whole
    const Bnd_Box box = BoxOf(part);
    const double detail = _DetailIn(box);
    // Half of the finest detail, as a share of the part's diagonal: a detail of 2 in a part of 10
    // gives 0.1. The inner maximum keeps the share at a half or less, and 0 stands for no known
    // limit.
    return detail > 0 ? detail / 2 / std::max(std::sqrt(box.SquareExtent()), detail) : 0;
  }

  // Held by reference, so the map must outlive the run of the modifier.
  const SpaceMap& _Map;
  // Each surface and curve keeps well within the tolerance, so that they still meet within it.
  const double _Fit, _Tolerance;
  const DetailIn _DetailIn;
  const std::function<void(double)> _Tell;
  int _NbFaces = 0, _Done = 0;
  NCollection_IndexedDataMap<TopoDS_Shape, gp_Trsf, TopTools_ShapeMapHasher> _Moves;  // of faces that are not deformed
  TopTools_IndexedDataMapOfShapeListOfShape _FacesAround;
};

// The linear map that agrees with this one all over a shape; false when there is none.
bool IsAffine(const SpaceMap& map, const TopoDS_Shape& shape, gp_GTrsf& linear) {
  std::vector<gp_Pnt> points;
  for (const TopoDS_Face& face : EachFace(shape)) std::ranges::copy(PointsOn(face), std::back_inserter(points));
  if (points.empty()) return false;
  const int count = int(points.size());
  // Each row of from is a point with a 1 for the shift, so that from * fit = to is solved for all
  // points at once.
  Eigen::MatrixXd from(count, 4), to(count, 3);
  for (int i = 0; i < count; i++) {
    const gp_Pnt& point = points[i];
    const gp_Pnt image = map(point);
    from.row(i) << point.X(), point.Y(), point.Z(), 1;
    to.row(i) << image.X(), image.Y(), image.Z();
  }
  const Eigen::ColPivHouseholderQR<Eigen::MatrixXd> solver(from);
  if (solver.rank() < 4) return false;  // of a flat skin nothing is known beside it
  const Eigen::Matrix<double, 4, 3> fit = solver.solve(to);
  // The allowed error grows with the coordinates: images that reach out to 1000 may be off by
  // about 1e-6.
  if ((from * fit - to).cwiseAbs().maxCoeff() > 1e-9 * (1 + to.cwiseAbs().maxCoeff())) return false;
  // The fit has the coordinates of the image in its columns, so it goes in transposed: fit(3, 0),
  // the shift along x, becomes the value in row 1, column 4.
  for (int row = 1; row <= 3; row++)
    for (int column = 1; column <= 4; column++) linear.SetValue(row, column, fit(column - 1, row - 1));
  return true;
}

// Where faces met loosely before, they may have come a little further apart.
void FitTolerances(const TopoDS_Shape& moved, const TopoDS_Shape& before, double tolerance) {
  const TopTools_IndexedMapOfShape old = CellsIn(before, TopAbs_EDGE);
  BRep_Builder builder;
  for (const TopoDS_Shape& each : CellListOf(moved, TopAbs_EDGE)) {
    const TopoDS_Edge& edge = TopoDS::Edge(each);
    // Edges that were in the shape before are shared with the input and must keep their tolerance.
    if (old.Contains(edge) || BRep_Tool::Degenerated(edge)) continue;
    // BRepLib passes over edges that carry this flag, so it has to be taken off before they are
    // measured again.
    builder.SameParameter(edge, false);
    BRepLib::SameParameter(edge, tolerance);
    // A vertex must not be tighter than its edges, or the shape is not valid. The update only ever
    // raises the tolerance.
    for (const TopoDS_Vertex& end : {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)})
      if (!end.IsNull()) builder.UpdateVertex(end, BRep_Tool::Tolerance(edge));
  }
}

KernelResult Bend(const TopoDS_Shape& shape, const SpaceMap& map, const Deforming& how, const DetailIn& detailIn) {
  BRepTools_Modifier modifier(shape);
  modifier.SetMutableInput(true);  // nothing that stays gets anything new, so it need not be copied
  modifier.Perform(new Deformation(shape, map, how, detailIn));
  if (!modifier.IsDone()) throw KernelFailure("the body cannot follow the map");
  const TopoDS_Shape moved = modifier.ModifiedShape(shape);
  if (how.plain) MakeFormsPlain(moved, shape);
  FitTolerances(moved, shape, how.tolerance);
  const auto imageOf = [&](const TopoDS_Shape& cell) {
    TopTools_ListOfShape images;
    images.Append(modifier.ModifiedShape(cell));
    return images;
  };
  return OutcomeOf({shape}, moved, {imageOf, {}});
}

bool IsIdentity(const gp_GTrsf& linear) {
  for (int row = 1; row <= 3; row++)
    for (int column = 1; column <= 4; column++)
      if (std::abs(linear.Value(row, column) - (row == column)) > 1e-9) return false;
  return true;
}

// Moves, scalings and mirror images, which all surfaces know how to follow.
std::optional<gp_Trsf> SimilarityOf(const gp_GTrsf& linear) {
  const gp_Mat part = linear.VectorialPart();
  // The cube root keeps the sign, so mirror images get a negative scale: stretching by 2 in all
  // directions has the determinant 8 and the scale 2, a mirror image -1 and -1.
  const double scale = std::cbrt(part.Determinant());
  // In a similarity the columns are perpendicular and equally long. Factors of 2, 2 and 3 give a
  // squared scale of about 5.24, which the first column with 4 misses.
  for (int i = 1; i <= 3; i++)
    for (int j = i; j <= 3; j++)
      if (std::abs(part.Column(i).Dot(part.Column(j)) - (i == j ? scale * scale : 0)) > 1e-9 * scale * scale)
        return std::nullopt;
  gp_Trsf similar;
  const auto at = [&](int row, int column) { return linear.Value(row, column); };
  similar.SetValues(at(1, 1), at(1, 2), at(1, 3), at(1, 4), at(2, 1), at(2, 2), at(2, 3), at(2, 4), at(3, 1), at(3, 2),
                    at(3, 3), at(3, 4));
  return similar;
}

KernelResult Stretch(const TopoDS_Shape& shape, const gp_GTrsf& linear, const Deforming& how) {
  if (std::abs(linear.VectorialPart().Determinant()) < 1e-12) throw KernelFailure("the map flattens the body");
  // A similarity keeps planes, cylinders and other plain surfaces what they are, so it goes before
  // the general way.
  if (const auto similar = how.plain ? SimilarityOf(linear) : std::nullopt) {
    BRepBuilderAPI_Transform transform(shape, *similar, true);
    return OutcomeOf({shape}, transform);
  }
  // This turns the geometry into splines even where a plain form would do, hence the step that
  // follows.
  BRepBuilderAPI_GTransform transform(shape, linear, true);
  if (how.plain) MakeFormsPlain(transform.Shape(), shape);
  FitTolerances(transform.Shape(), shape, how.tolerance);
  return OutcomeOf({shape}, transform);
}

// Whether the map keeps what lies around a point right side out (1) or mirrors it (-1); 0 where it does neither, as on
// a kink.
int SideAt(const SpaceMap& map, const gp_Pnt& point) {
  const gp_Pnt image = map(point);
  const auto sideAlong = [&](double step) {
    const gp_Vec x(image, map(point.Translated({step, 0, 0}))), y(image, map(point.Translated({0, step, 0}))),
        z(image, map(point.Translated({0, 0, step})));
    constexpr double Flat = 1e-6;
    // The volume that the three mapped steps span, relative to the one before: 8 for a scaling by
    // 2, -1 for a mirror image, about 0 where space is flattened.
    const double stretched = x.Crossed(y).Dot(z) / (step * step * step);
    return stretched > Flat ? 1 : stretched < -Flat ? -1 : 0;
  };
  const int side = sideAlong(LengthTolerance);
  // A map that takes x to its absolute value gives 1 for the step forwards from x = 0 and -1 for
  // the step backwards, so such a point has no side.
  return sideAlong(-LengthTolerance) == side ? side : 0;
}

// The same for all of a shape. Refuses maps that do both: they fold it.
int SideOf(const SpaceMap& map, const TopoDS_Shape& shape) {
  int side = 0;
  const auto turns = [&](const gp_Pnt& point) {
    const int own = SideAt(map, point);
    // The first point with a clear side sets it for the whole shape, and a later one with the
    // opposite side is a fold. Points with 0 neither set it nor break it.
    if (side == 0) side = own;
    return own == -side && own != 0;
  };
  for (const TopoDS_Shape& each : CellListOf(shape, TopAbs_EDGE))
    if (std::ranges::any_of(PointsOn(TopoDS::Edge(each)), turns)) throw KernelFailure(Folds, {each});
  for (const TopoDS_Face& face : EachFace(shape))
    if (std::ranges::any_of(PointsOn(face), [&](const gp_Pnt& point) {
          // Locating a point in the face is only needed for one that turns.
          return turns(point) && LocateInFace(face, point) <= 0;  // some lie beyond its border
        }))
      throw KernelFailure(Folds, {face});
  return side;
}

// Maps that mirror would turn a solid inside out. It is mirrored beforehand then.
KernelResult BendRightSideOut(const TopoDS_Shape& shape, const SpaceMap& map, const Deforming& how,
                              const DetailIn& detailIn) {
  const bool isMirrored = SideOf(map, shape) < 0, isSolid = TopExp_Explorer(shape, TopAbs_SOLID).More();
  const auto bend = [&](const TopoDS_Shape& from, const SpaceMap& by, const DetailIn& detail) {
    KernelResult bent = Bend(from, by, how, detail);
    if (isSolid && MeasureVolume(bent.shape).amount < 0) throw KernelFailure(Folds);  // one side got through another
    return bent;
  };
  // A skin has no inside that could be turned out, so it is bent directly even if the map mirrors.
  if (!isSolid || !isMirrored) return bend(shape, map, detailIn);
  gp_Trsf mirror;
  mirror.SetMirror(gp_Ax2(gp::Origin(), gp::DX()));
  BRepBuilderAPI_Transform transform(shape, mirror, true);
  KernelResult mirrored = OutcomeOf({shape}, transform);
  // The mirror takes x to -x. A place at (3, 1, 0) lies at (-3, 1, 0) in the mirrored solid and is
  // put back before the map is asked, so each place ends up where the map sends it, while the two
  // mirrorings cancel out.
  const auto back = [&](const gp_Pnt& point) { return map(point.Transformed(mirror)); };
  // The mirrored solid is asked about in its own place, while the zones lie where the given one
  // is.
  const auto detailBack = [&](const Bnd_Box& box) { return detailIn(box.Transformed(mirror)); };
  mirrored.Then(bend(mirrored.shape, back, detailBack));
  return mirrored;
}

// Two places of a shape that lie far apart, and near each other once the map has moved them: the rod is bent into a
// ring.
struct Meeting {
  gp_Pnt one, other;
};

// For each place the one that gets nearest.
std::vector<Meeting> FindMeetings(const SpaceMap& map, const TopoDS_Shape& shape) {
  constexpr double Near = 0.3, Far = 0.3;  // of the way before, of the whole
  constexpr size_t Enough = 2000;
  const double size = std::sqrt(BoxOf(shape).SquareExtent());
  std::vector<gp_Pnt> points;
  for (const TopoDS_Face& face : EachFace(shape)) std::ranges::copy(PointsOn(face), std::back_inserter(points));
  std::vector<std::pair<gp_Pnt, gp_Pnt>> moved;
  // All points are compared with one another below, so they are thinned out to 2000 at most: 5000
  // points are taken in steps of 3, which leaves 1667.
  for (size_t i = 0; i < points.size(); i += 1 + points.size() / Enough) moved.emplace_back(points[i], map(points[i]));
  std::vector<Meeting> meetings;
  for (const auto& [point, image] : moved) {
    double least = HUGE_VAL;
    const gp_Pnt* nearest = nullptr;
    for (const auto& [other, otherImage] : moved) {
      const double before = point.Distance(other), now = image.Distance(otherImage);
      // In a shape with a diagonal of 100, two places must have been more than 30 apart. If they
      // were 50 apart, the map has to bring them within 15.
      if (before > Far * size && now < std::min(Near * before, least)) least = now, nearest = &other;
    }
    if (nearest) meetings.push_back({point, *nearest});
  }
  return meetings;
}

// The place that the map sends to another one, sought from nearby.
std::optional<gp_Pnt> OriginOf(const gp_Pnt& image, gp_Pnt from, const SpaceMap& map) {
  constexpr int Most = 20;
  constexpr double Step = 1e-4;
  // Newton's method: the slopes at the current place tell which way to go for what is still
  // missing. An empty result means that nothing was found from this start within 20 steps, not
  // that there is no such place.
  for (int i = 0; i < Most; i++) {
    const gp_Pnt there = map(from);
    if (there.Distance(image) < LengthTolerance / 10) return from;
    const auto wayTo = [&](const gp_Pnt& point) {
      return Eigen::Vector3d(point.X() - there.X(), point.Y() - there.Y(), point.Z() - there.Z());
    };
    // Each column is the change of the image along one axis, taken from a small step since the map
    // has no derivatives to ask for.
    Eigen::Matrix3d slopes;
    for (const int axis : {0, 1, 2})
      slopes.col(axis) =
          wayTo(map(from.Translated({Step * (axis == 0), Step * (axis == 1), Step * (axis == 2)}))) / Step;
    const Eigen::Vector3d way = slopes.fullPivLu().solve(wayTo(image));
    // Where the map is flat or undefined the step can become infinite, and the search cannot go
    // on.
    if (!way.allFinite()) return std::nullopt;
    from.Translate({way.x(), way.y(), way.z()});
  }
  return std::nullopt;
}

// Whether two places of a solid come to lie in one, as where a rod is bent more than once around: its sides then lie on
// themselves and cross nowhere.
bool LaysIntoItself(const std::vector<Meeting>& meetings, const SpaceMap& map, const TopoDS_Shape& solid) {
  SolidLocator locator(solid);
  return std::ranges::any_of(meetings, [&](const Meeting& each) {
    // The search starts at the far place, so that it tends to find an origin other than the place
    // itself.
    const std::optional<gp_Pnt> origin = OriginOf(map(each.one), each.other, map);
    // Only an origin strictly inside the solid counts. The ends of a rod that just touch when it
    // becomes a ring lie on the surface and are allowed.
    return origin && origin->Distance(each.one) > LengthTolerance && locator.Locate(*origin) < 0 &&
           locator.Locate(each.one) <= 0;  // some lie beyond the border of their face
  });
}

// Only where a map brings parts together that lie far apart, faces can run through each other elsewhere: that takes
// long to find out.
bool RunsThroughItself(const TopoDS_Shape& bent, const SpaceMap& map, const TopoDS_Shape& shape) {
  const std::vector<Meeting> meetings = FindMeetings(map, shape);
  // The comparison of faces is the slowest test and comes last, when the others have not settled
  // the question.
  return !meetings.empty() && ((TopExp_Explorer(shape, TopAbs_SOLID).More() && LaysIntoItself(meetings, map, shape)) ||
                               IntersectsItself(bent, shape));
}

// With the other half of each round face.
std::vector<std::vector<TopoDS_Face>> Continued(const TopoDS_Shape& shape,
                                                const std::vector<std::vector<TopoDS_Face>>& zones) {
  // Without zones there is no need to build the graph.
  if (zones.empty()) return {};
  const FaceGraph graph(shape);
  std::vector<std::vector<TopoDS_Face>> whole(zones.size());
  for (std::size_t i = 0; i < zones.size(); i++)
    for (const TopoDS_Face& face : zones[i]) {
      const std::vector<TopoDS_Face> faces = ContinuedFace(graph, face);
      whole[i].insert(whole[i].end(), faces.begin(), faces.end());
    }
  return whole;
}

}  // namespace

KernelResult Deform(const TopoDS_Shape& shape, const SpaceMap& given, const Deforming& how) {
  try {
    // Makes signals raised within the kernel, such as a bad memory access, arrive as exceptions in
    // the handler below; it has to stand inside the try block.
    OCC_CATCH_SIGNALS
    const RigidZones zones(given, Continued(shape, how.rigid), how.rigidTogether);
    // The map only refers to the zones, which must therefore live as long as it does. They hold
    // the given map themselves and use it away from the zones.
    const SpaceMap map = how.rigid.empty() ? given : SpaceMap(std::cref(zones));
    const auto detailIn = [&](const Bnd_Box& box) { return zones.GetFinestDetail(box); };
    gp_GTrsf linear;
    const bool isAffine = IsAffine(map, shape, linear);
    // Nothing would change, so the shape itself is returned, without a rebuild.
    if (isAffine && how.plain && IsIdentity(linear)) return {shape};
    KernelResult result;
    const auto isSound = [&] { return !result.shape.IsNull() && BRepCheck_Analyzer(result.shape).IsValid(); };
    if (isAffine) result = Stretch(shape, linear, how);
    // Some exact surfaces are more than the kernel's own forms can take.
    if (!isSound()) result = BendRightSideOut(shape, map, how, detailIn);
    // A linear map that is not flat never brings two places into one, so only bent results are
    // searched for parts that meet.
    if (!isSound() || (!isAffine && RunsThroughItself(result.shape, map, shape))) throw KernelFailure(Folds);
    return result;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw KernelFailure("the body cannot follow the map");
  }
}

}  // namespace kernel
