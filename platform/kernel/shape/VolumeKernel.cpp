#include "VolumeKernel.h"

#include <Geom2dAdaptor_Curve.hxx>
#include <Geom2d_Line.hxx>
#include <NCollection_DataMap.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopTools_ShapeMapHasher.hxx>

#include "MeasuredOnce.h"
#include "Quadrature.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

// A volume or an area, its moments (x, y, z) and its squares (xx, yy, zz, xy, xz, yz).
using Moments = std::array<double, 10>;

// Of the cone between a small piece of surface and the origin; `section` is its normal, as long as the piece is large.
Moments ConeOf(const gp_Vec& place, const gp_Vec& section) {
  const double x = place.X(), y = place.Y(), z = place.Z(), cone = place.Dot(section);
  const double third = cone / 3, fourth = cone / 4, fifth = cone / 5;
  return {third,         x * fourth,    y * fourth,    z * fourth,    x * x * fifth,
          y * y * fifth, z * z * fifth, x * y * fifth, x * z * fifth, y * z * fifth};
}

// Of the piece itself.
Moments SkinOf(const gp_Vec& place, const gp_Vec& section) {
  const double x = place.X(), y = place.Y(), z = place.Z(), area = section.Magnitude();
  return {area,         x * area,     y * area,     z * area,     x * x * area,
          y * y * area, z * z * area, x * y * area, x * z * area, y * z * area};
}

struct Quantity {
  Moments (*ofPiece)(const gp_Vec& place, const gp_Vec& section);
  double exact;  // of what the whole border encloses
  bool hasGaps;  // where faces end a little beside their common edge: what they hide grows with the way to the origin
};
constexpr Quantity ROOM = {ConeOf, 1e-8, true}, SKIN = {SkinOf, 1e-7, false};

void Add(Moments& to, const Moments& what, double weight) {
  for (size_t i = 0; i < to.size(); i++) to[i] += weight * what[i];
}

double Largest(const Moments& of) {
  return std::abs(*std::ranges::max_element(of, [](double a, double b) { return std::abs(a) < std::abs(b); }));
}

// Where the surface has knots along one of its directions, within the part that the face uses.
std::vector<double> KnotsOf(const BRepAdaptor_Surface& surface, bool alongU, double from, double to) {
  const int pieces = alongU ? surface.NbUIntervals(GeomAbs_CN) : surface.NbVIntervals(GeomAbs_CN);
  TColStd_Array1OfReal all(1, pieces + 1);
  alongU ? surface.UIntervals(all, GeomAbs_CN) : surface.VIntervals(all, GeomAbs_CN);
  std::vector<double> knots;
  for (const double knot : all)
    if (knot > from && knot < to) knots.push_back(knot);
  const GeomAbs_SurfaceType type = surface.GetType();
  const bool turns = alongU ? type != GeomAbs_Plane && (type <= GeomAbs_Torus || type == GeomAbs_SurfaceOfRevolution)
                            : type == GeomAbs_Sphere || type == GeomAbs_Torus;
  if (turns)  // smooth, but long
    for (double turn = from + 0.8; turn < to; turn += 0.8) knots.push_back(turn);
  if (!alongU && type == GeomAbs_SurfaceOfRevolution) {  // the fourth power of its outline counts
    constexpr int PARTS = 4;
    std::vector<double> ends = std::exchange(knots, {});
    ends.push_back(to);
    double last = from;
    for (const double end : ends) {
      for (int i = 1; i <= PARTS; i++) knots.push_back(last + i * (end - last) / PARTS);
      last = end;
    }
    knots.pop_back();
  }
  return knots;
}

// Walks along the borders of one face and adds up, at each of their points, what lies between it and a line across.
class FaceMoments {
 public:
  FaceMoments(const TopoDS_Face& face, const gp_Pnt& origin, const Quantity& quantity)
      : _Face(TopoDS::Face(face.Oriented(TopAbs_FORWARD))),
        _Surface(_Face, false),
        _Origin(origin),
        _Quantity(quantity) {
    double u[2], v[2];
    BRepTools::UVBounds(_Face, u[0], u[1], v[0], v[1]);
    const std::vector<double> knotsU = KnotsOf(_Surface, true, u[0], u[1]),
                              knotsV = KnotsOf(_Surface, false, v[0], v[1]);
    _AcrossU = knotsU.size() <= knotsV.size();
    _Knots = _AcrossU ? knotsU : knotsV;
    _Start = _AcrossU ? (u[0] + u[1]) / 2 : (v[0] + v[1]) / 2;
    _IsFlat = _Surface.GetType() == GeomAbs_Plane;
  }

  Moments Sum() const {
    std::vector<Stretch> border;
    std::vector<Corner> corners;
    Moments beside{};
    for (TopExp_Explorer it(_Face, TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      if (edge.Orientation() != TopAbs_FORWARD && edge.Orientation() != TopAbs_REVERSED) continue;
      const auto [image, first, last] = ImageOn(_Face, edge);
      if (image.IsNull()) continue;
      const double sign = edge.Orientation() == TopAbs_REVERSED ? -1 : 1;
      AddStretches(border, image, first, last, sign);
      CloseAt(corners, border, TopExp::LastVertex(edge), image->Value(last), sign);
      CloseAt(corners, border, TopExp::FirstVertex(edge), image->Value(first), -sign);
      if (_Quantity.hasGaps && BRep_Tool::Tolerance(edge) > 2 * Precision::Confusion() && !BRep_Tool::Degenerated(edge))
        Add(beside, UpTo(edge, image, first, last), sign);
    }
    double largest = 1e-12;
    for (const Stretch& each : border) largest = std::max(largest, Largest(each.roughly));
    const double tolerance = _Quantity.exact * largest;
    Moments sum{};
    for (const Stretch& each : border)
      Add(sum, each.isExact ? each.roughly : Refined(each.curve, each.first, each.last, each.roughly, tolerance, DEPTH),
          each.sign);
    if (_IsFlat && _Quantity.ofPiece == ConeOf) sum = ConesOn(sum);
    Add(sum, beside, 1);
    return sum;
  }

 private:
  static constexpr int DEPTH = 7;

  // Of the border, between its kinks.
  struct Stretch {
    Geom2dAdaptor_Curve curve;
    double first, last, sign;
    Moments roughly;
    bool isExact;
  };

  void AddStretches(std::vector<Stretch>& border, const Handle(Geom2d_Curve) & image, double first, double last,
                    double sign) const {
    const Geom2dAdaptor_Curve curve(image, first, last);
    const bool isExact = _IsFlat && curve.GetType() == GeomAbs_Line;
    TColStd_Array1OfReal ends(1, curve.NbIntervals(GeomAbs_C2) + 1);
    curve.Intervals(ends, GeomAbs_C2);
    for (int i = ends.Lower(); i < ends.Upper(); i++)
      border.push_back({curve, ends(i), ends(i + 1), sign, Between(curve, ends(i), ends(i + 1)), isExact});
  }

  // Where the images of edges miss each other, the border would be open, which counts as much as the face is wide. So
  // they all run on to one place in each corner.
  struct Corner {
    TopoDS_Vertex vertex;
    gp_Pnt2d place;
  };
  void CloseAt(std::vector<Corner>& corners, std::vector<Stretch>& border, const TopoDS_Vertex& vertex,
               const gp_Pnt2d& end, double sign) const {
    constexpr double Widest = 100 * LengthTolerance;  // the kernel's builders leave corners that cover whole faces
    if (vertex.IsNull() || BRep_Tool::Tolerance(vertex) <= 2 * Precision::Confusion()) return;
    const auto known = std::ranges::find_if(corners, [&](const Corner& each) { return each.vertex.IsSame(vertex); });
    if (known == corners.end()) return corners.push_back({vertex, end});
    const gp_Vec2d way(end, known->place);
    const gp_Pnt2d middle = end.Translated(way / 2);
    if (way.Magnitude() > Precision::PConfusion() &&  // and no turn around the surface
        _Surface.Value(middle.X(), middle.Y()).Distance(BRep_Tool::Pnt(vertex)) < Widest)
      AddStretches(border, new Geom2d_Line(end, gp_Dir2d(way)), 0, way.Magnitude(), sign);
  }

  // All cones over a flat face are equally high.
  Moments ConesOn(const Moments& skin) const {
    const gp_Pln plane = _Surface.Plane();
    const double height =
        gp_Vec(_Origin, plane.Location()).Dot(plane.XAxis().Direction().Crossed(plane.YAxis().Direction()));
    Moments cones = skin;
    for (size_t i = 0; i < cones.size(); i++) cones[i] *= height / (i == 0 ? 3 : i < 4 ? 4 : 5);
    return cones;
  }

  Moments UpTo(const TopoDS_Edge& edge, const Handle(Geom2d_Curve) & image, double first, double last) const {
    const BRepAdaptor_Curve border(edge);
    Moments sum{};
    Integrate(first, last, std::max(4, border.NbIntervals(GeomAbs_C2)), [&](double t, double width) {
      gp_Pnt2d at;
      gp_Vec2d onwards;
      image->D1(t, at, onwards);
      gp_Pnt point;
      gp_Vec alongU, alongV;
      _Surface.D1(at.X(), at.Y(), point, alongU, alongV);
      const gp_Vec tangent = alongU * onwards.X() + alongV * onwards.Y();
      Add(sum, ConeOf(gp_Vec(_Origin, point), gp_Vec(point, border.Value(t)).Crossed(tangent)), width);
    });
    return sum;
  }

  Moments Refined(const Geom2dAdaptor_Curve& curve, double first, double last, const Moments& whole, double tolerance,
                  int depth) const {
    const double middle = (first + last) / 2;
    const Moments left = Between(curve, first, middle), right = Between(curve, middle, last);
    Moments halves = left, off = whole;
    Add(halves, right, 1);
    Add(off, halves, -1);
    if (depth == 0 || Largest(off) <= tolerance) return halves;
    Moments finer = Refined(curve, first, middle, left, tolerance, depth - 1);
    Add(finer, Refined(curve, middle, last, right, tolerance, depth - 1), 1);
    return finer;
  }

  Moments Between(const Geom2dAdaptor_Curve& curve, double first, double last) const {
    Moments sum{};
    Integrate(first, last, 1, [&](double t, double width) {
      gp_Pnt2d at;
      gp_Vec2d tangent;
      curve.D1(t, at, tangent);
      const double onwards = _AcrossU ? tangent.Y() : -tangent.X();
      if (std::abs(onwards) > 1e-15 * tangent.Magnitude()) Add(sum, Across(at), onwards * width);
    });
    return sum;
  }

  // From the start to a point of the border, piece by piece between the knots.
  Moments Across(const gp_Pnt2d& end) const {
    const double to = _AcrossU ? end.X() : end.Y(), along = _AcrossU ? end.Y() : end.X();
    if (_IsFlat) return AcrossPlane(to, along);
    Moments sum{};
    double from = std::min(_Start, to);
    const double until = std::max(_Start, to), sign = to < _Start ? -1 : 1;
    const auto addUpTo = [&](double next) {
      Integrate(from, next, 1, [&](double across, double width) {
        Add(sum, _AcrossU ? At(across, along) : At(along, across), sign * width);
      });
      from = next;
    };
    for (const double knot : _Knots)
      if (knot > from && knot < until) addUpTo(knot);
    addUpTo(until);
    return sum;
  }

  // A line's squares are those of its middle, and a twelfth of its own.
  Moments AcrossPlane(double to, double along) const {
    const gp_Pln plane = _Surface.Plane();
    const double width = to - _Start, middle = _Start + width / 2;
    const gp_Pnt at = _AcrossU ? _Surface.Value(middle, along) : _Surface.Value(along, middle);
    const gp_Vec place(_Origin, at), line = width * gp_Vec((_AcrossU ? plane.XAxis() : plane.YAxis()).Direction());
    const double x = place.X(), y = place.Y(), z = place.Z(), dx = line.X(), dy = line.Y(), dz = line.Z();
    Moments sum = {1,
                   x,
                   y,
                   z,
                   x * x + dx * dx / 12,
                   y * y + dy * dy / 12,
                   z * z + dz * dz / 12,
                   x * y + dx * dy / 12,
                   x * z + dx * dz / 12,
                   y * z + dy * dz / 12};
    for (double& each : sum) each *= width;
    return sum;
  }

  Moments At(double u, double v) const {
    gp_Pnt point;
    gp_Vec alongU, alongV;
    _Surface.D1(u, v, point, alongU, alongV);
    return _Quantity.ofPiece(gp_Vec(_Origin, point), alongU.Crossed(alongV));
  }

  TopoDS_Face _Face;
  BRepAdaptor_Surface _Surface;
  gp_Pnt _Origin;
  const Quantity& _Quantity;
  bool _AcrossU = true;
  std::vector<double> _Knots;
  double _Start = 0;
  bool _IsFlat = false;
};

class Properties : public GProp_GProps {
 public:
  Properties(const gp_Pnt& origin, const Moments& m) : GProp_GProps(origin) {
    dim = m[0];
    if (dim != 0) g = gp_Pnt(m[1] / dim, m[2] / dim, m[3] / dim);
    inertia = gp_Mat(m[5] + m[6], -m[7], -m[8], -m[7], m[4] + m[6], -m[9], -m[8], -m[9], m[4] + m[5]);
  }
};

// What faces measure, as seen from some point. Holds them, so that no other face can take their address.
struct Known {
  struct Measured {
    gp_Pnt origin;
    Moments moments;
  };
  NCollection_DataMap<TopoDS_Shape, std::vector<Measured>, TopTools_ShapeMapHasher> faces;  // solids may share them
  TopTools_MapOfShape origins;                                                              // corners
};
struct KnownMeasures {
  Known room, skin, exchanged;
};
thread_local KnownMeasures* Measures = nullptr;

// A corner of the shape, so that small gaps count little; one from which others were measured, if it has such a one.
gp_Pnt OriginOn(const TopoDS_Shape& shape, Known* known) {
  for (TopExp_Explorer corner(shape, TopAbs_VERTEX); known && corner.More(); corner.Next())
    if (known->origins.Contains(corner.Current())) return BRep_Tool::Pnt(TopoDS::Vertex(corner.Current()));
  const TopExp_Explorer first(shape, TopAbs_VERTEX);
  if (!first.More()) return {};
  if (known) known->origins.Add(first.Current());
  return BRep_Tool::Pnt(TopoDS::Vertex(first.Current()));
}

Moments MomentsOf(const TopoDS_Face& face, const gp_Pnt& origin, const Quantity& quantity, Known* known) {
  if (!known) return FaceMoments(face, origin, quantity).Sum();
  if (!known->faces.IsBound(face)) known->faces.Bind(face, {});
  std::vector<Known::Measured>& measured = known->faces.ChangeFind(face);
  for (const auto& [from, moments] : measured)
    if (from.IsEqual(origin, 0)) return moments;
  return measured.emplace_back(origin, FaceMoments(face, origin, quantity).Sum()).moments;
}

}  // namespace

MeasuredOnce::MeasuredOnce() : _IsFirst(!Measures) {
  if (_IsFirst) Measures = new KnownMeasures, RememberForms(true), RememberInsides(true);
}
MeasuredOnce::~MeasuredOnce() {
  if (_IsFirst) delete std::exchange(Measures, nullptr), RememberForms(false), RememberInsides(false);
}

GProp_GProps EnclosedBy(const TopoDS_Shape& shape) {
  Known* const known = Measures ? &Measures->room : nullptr;
  const gp_Pnt origin = OriginOn(shape, known);
  Moments sum{};
  for (const TopoDS_Face& face : EachFace(shape)) {
    const TopAbs_Orientation side = face.Orientation();
    if (side != TopAbs_FORWARD && side != TopAbs_REVERSED) continue;
    Add(sum, MomentsOf(face, origin, ROOM, known), side == TopAbs_REVERSED ? -1 : 1);
  }
  return Properties(origin, sum);
}

double VolumeGained(const FacesOfTwo& exchanged) {
  Known* const known = Measures ? &Measures->exchanged : nullptr;
  std::optional<gp_Pnt> origin;  // one for all, as faces that return are known then
  if (known && !known->origins.IsEmpty()) origin = BRep_Tool::Pnt(TopoDS::Vertex(*known->origins.cbegin()));
  double gained = 0;
  const auto add = [&](const std::vector<TopoDS_Face>& faces, int sign) {
    for (const TopoDS_Face& face : faces) {
      if (!origin) origin = OriginOn(face, known);
      const double side = face.Orientation() == TopAbs_REVERSED ? -sign : sign;
      gained += side * MomentsOf(face, *origin, ROOM, known)[0];
    }
  };
  add(exchanged.gone, -1), add(exchanged.come, 1);
  return gained;
}

GProp_GProps MeasuredSkin(const TopoDS_Shape& shape) {
  Known* const known = Measures ? &Measures->skin : nullptr;
  const gp_Pnt origin = OriginOn(shape, known);
  Moments sum{};
  TopTools_IndexedMapOfShape faces;  // one that two solids share counts once
  TopExp::MapShapes(shape, TopAbs_FACE, faces);
  for (int i = 1; i <= faces.Extent(); i++) Add(sum, MomentsOf(TopoDS::Face(faces(i)), origin, SKIN, known), 1);
  return Properties(origin, sum);
}

}  // namespace kernel
