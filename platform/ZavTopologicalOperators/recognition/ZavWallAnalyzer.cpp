/*
 * Finds the faces opposite each face of a solid by sending rays from places on it into the
 * material, and derives a typical wall thickness from the hits. The kernel collects the faces and
 * their boxes once; ray intersectors, surface forms, walls and the thickness are worked out when
 * first asked for and then kept. So even plain queries change the kernel, and the results describe
 * the body as it was at construction.
 */
#include "ZavWallAnalyzer.h"

#include <BOPTools_BoxTree.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Tools.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "FaceGraph.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "ZavBodyKernel.h"

namespace {

constexpr double GreatestLean = 10 * std::numbers::pi / 180;  // between two sides that were drafted

// Expects two surfaces of the same kind, as only the kind of the first is looked at. Radii of
// cylinders and spheres may differ, because that difference is the wall; a torus needs equal radii
// in addition to the common axis and centre.
bool AreConcentric(const SurfaceForm& a, const SurfaceForm& b) {
  switch (a.kind) {
    case SurfaceKind::Cylinder:
      return AreOneAxis(a.frame.Axis(), b.frame.Axis());
    case SurfaceKind::Cone:
      return AreOneAxis(a.frame.Axis(), b.frame.Axis()) &&
             std::abs(std::abs(a.halfAngle) - std::abs(b.halfAngle)) < SmoothAngle;
    case SurfaceKind::Torus:
      return AreOneAxis(a.frame.Axis(), b.frame.Axis()) &&
             a.frame.Location().Distance(b.frame.Location()) < LengthTolerance &&
             std::abs(a.radius - b.radius) < LengthTolerance;
    case SurfaceKind::Sphere:
      return a.frame.Location().Distance(b.frame.Location()) < LengthTolerance;
    default:
      return false;
  }
}

ZavFacePairing PairingOf(const SurfaceForm& a, const SurfaceForm& b) {
  if (a.kind != b.kind || a.kind == SurfaceKind::Free) return ZavFacePairing::None;
  if (a.kind == SurfaceKind::Plane) {
    // Which way the two directions point does not matter: an angle of 175 degrees gives a lean of
    // 5, which is below 10 and therefore a draft.
    const double angle = a.frame.Direction().Angle(b.frame.Direction()),
                 lean = std::min(angle, std::numbers::pi - angle);
    return lean < 1e-6 ? ZavFacePairing::Offset : lean < GreatestLean ? ZavFacePairing::Draft : ZavFacePairing::None;
  }
  if (AreConcentric(a, b)) return ZavFacePairing::Offset;
  // Spheres need no common direction, so two that are not concentric still count as a quasi
  // offset.
  const bool isParallel =
      a.kind == SurfaceKind::Sphere || a.frame.Direction().IsParallel(b.frame.Direction(), SmoothAngle);
  return isParallel ? ZavFacePairing::QuasiOffset : ZavFacePairing::None;
}

}  // namespace

struct ZavWallAnalyzer::Kernel {
  struct Side {
    ZavFace* face;
    TopoDS_Face shape;
    Bnd_Box box;
    std::unique_ptr<IntCurvesFace_Intersector> ray;  // once something may hit it
    std::optional<SurfaceForm> form;
    std::optional<std::vector<Opposite>> walls;
  };
  std::vector<Side> sides;
  // Index into sides, which is also the number of the box in the tree.
  std::unordered_map<const ZavFace*, size_t> places;
  double size = 0;  // as far as a ray may have to go
  std::optional<double> thickness;
  TopoDS_Shape solid;
  BOPTools_BoxTree boxes;  // of the sides

  explicit Kernel(const ZavBody& body) : solid(ZavShapeOf(body)) {
    ZavListPtrZavFace faces;
    body.GetAllFaces(faces);
    const FaceGraph graph(solid);  // knows how the body uses its faces
    for (ZavFace* face : faces) {
      const int at = graph.FindFace(ZavShapeOf(*face));
      // A face the graph does not find gets no side, so it is never hit and has no opposite faces.
      if (at < 0) continue;
      places[face] = sides.size();
      sides.push_back({face, graph.Face(at), BoxOf(graph.Face(at)), {}, {}, {}});
      boxes.Add(static_cast<int>(places[face]), Bnd_Tools::Bnd2BVH(sides.back().box));
    }
    // The tree has to be built after the last box was added and before the first selection.
    boxes.Build();
    size = std::sqrt(BoxOf(solid).SquareExtent());
  }

  const SurfaceForm& FormOfSide(Side& side) {
    if (!side.form) side.form = FormOf(side.shape);
    return *side.form;
  }

  std::vector<int> SidesNear(const gp_Pnt& from, const gp_Pnt& to) {
    Bnd_Box way;
    way.Add(from), way.Add(to);
    // A ray along an axis would otherwise have a box without any width.
    way.Enlarge(LengthTolerance);
    BOPTools_BoxTreeSelector selector;
    selector.SetBox(Bnd_Tools::Bnd2BVH(way));
    selector.SetBVHSet(&boxes);
    selector.Select();
    std::vector<int> near(selector.Indices().begin(), selector.Indices().end());
    // The order in which the tree finds boxes must not decide: of two equally near hits the one on
    // the lower place wins, since only a strictly nearer one replaces it.
    std::ranges::sort(near);
    return near;
  }

  // Where a line into the material comes out of it again, at most so far away.
  std::optional<std::pair<size_t, double>> Across(const gp_Lin& line, double reach) {
    std::optional<std::pair<size_t, double>> nearest;
    for (const int place : SidesNear(line.Location(), line.Location().Translated(reach * gp_Vec(line.Direction())))) {
      Side& side = sides[place];
      if (side.box.IsOut(line)) continue;
      if (!side.ray) side.ray = std::make_unique<IntCurvesFace_Intersector>(side.shape, LengthTolerance);
      // The ray starts a little off its origin so as not to hit the face it leaves from, and ends
      // at the nearest hit so far, as anything beyond it is of no use.
      side.ray->Perform(line, 2 * LengthTolerance, nearest ? nearest->second : reach);
      for (int hit = 1; side.ray->IsDone() && hit <= side.ray->NbPnt(); hit++)
        if (!nearest || side.ray->WParameter(hit) < nearest->second) nearest = {place, side.ray->WParameter(hit)};
    }
    return nearest;
  }

  // Most walls are thin, so that few faces are asked.
  std::optional<std::pair<size_t, double>> Across(const gp_Pnt& from, const gp_Dir& inwards) {
    // With a size of 256 the reaches are 1, 4, 16 and 64, then the full 256. The first hit is
    // final, because each try looks at all sides within its reach and a longer one could only add
    // hits farther away.
    for (const double share : {1. / 256, 1. / 64, 1. / 16, 1. / 4})
      if (const auto hit = Across(gp_Lin(from, inwards), share * size)) return hit;
    return Across(gp_Lin(from, inwards), size);
  }

  // The middle of the face, and places halfway from there to its borders.
  static std::vector<gp_Pnt2d> PlacesOn(const TopoDS_Face& face) {
    const gp_Pnt2d middle = InnerParameter(face);
    std::vector<gp_Pnt2d> places{middle};
    // At most eight places are added to the middle, however many edges the face has.
    for (TopExp_Explorer it(face, TopAbs_EDGE); it.More() && places.size() < 9; it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      if (BRep_Tool::Degenerated(edge)) continue;
      const gp_Pnt2d border = ParameterOn(face, edge, ParameterAt(edge, 0.5));
      const gp_Pnt2d at((middle.X() + border.X()) / 2, (middle.Y() + border.Y()) / 2);
      // Halfway points can fall into a hole or outside a concave border.
      if (LocateInFace(face, at) < 0) places.push_back(at);
    }
    return places;
  }

  // The middle is asked first, so the front entry is what lies opposite it, unless that ray found
  // nothing or the face itself. A face hit from several places is listed once, with the thickness
  // of its first hit. The reference stays valid as long as the kernel, since sides does not grow
  // after construction.
  const std::vector<Opposite>& WallsOf(size_t place) {
    if (sides[place].walls) return *sides[place].walls;
    std::vector<Opposite> walls;
    for (const gp_Pnt2d& at : PlacesOn(sides[place].shape)) {
      const auto hit = Across(PointAt(sides[place].shape, at), OutwardNormal(sides[place].shape, at).Reversed());
      if (!hit || hit->first == place) continue;
      Side& other = sides[hit->first];
      if (std::none_of(walls.begin(), walls.end(), [&](const Opposite& wall) { return wall.face == other.face; }))
        walls.push_back({other.face, hit->second, PairingOf(FormOfSide(sides[place]), FormOfSide(other))});
    }
    sides[place].walls = std::move(walls);
    return *sides[place].walls;
  }
};

ZavWallAnalyzer::ZavWallAnalyzer(const ZavBody& body) : _Kernel(std::make_unique<Kernel>(body)) {}
ZavWallAnalyzer::~ZavWallAnalyzer() = default;

const std::vector<ZavWallAnalyzer::Opposite>& ZavWallAnalyzer::GetOppositeFaces(const ZavFace* face) {
  static const std::vector<Opposite> none;
  const auto found = _Kernel->places.find(face);
  return found == _Kernel->places.end() ? none : _Kernel->WallsOf(found->second);
}

// Takes the median of the thicknesses weighted by area, so that many small faces do not outweigh a
// few large ones. Thicknesses 1, 2 and 9 with areas 30, 50 and 20 add up to 100; the running sum
// is 30, then 80, which reaches 50, so the result is 2. Faces without an opposite do not count,
// and it is 0 if none has one.
double ZavWallAnalyzer::GetGlobalThickness() {
  if (_Kernel->thickness) return *_Kernel->thickness;
  std::vector<std::pair<double, double>> shares;  // thickness and area
  double all = 0;
  for (size_t i = 0; i < _Kernel->sides.size(); i++) {
    const std::vector<Opposite>& walls = _Kernel->WallsOf(i);
    if (walls.empty()) continue;
    shares.push_back({walls.front().thickness, MeasureArea(_Kernel->sides[i].shape).amount});
    all += shares.back().second;
  }
  std::sort(shares.begin(), shares.end());
  double below = 0;
  _Kernel->thickness = 0;
  for (const auto& [thickness, area] : shares)
    if ((below += area) >= all / 2) return *(_Kernel->thickness = thickness);
  return 0;
}

// Measured along the solid's own axes, so that it does not matter how it lies.
bool ZavWallAnalyzer::IsThinWalled() {
  constexpr double Little = 0.1;
  // Tried first because it needs only values already at hand and often spares the oriented box.
  if (GetGlobalThickness() <= 0 || GetGlobalThickness() >= Little * _Kernel->size) return false;
  // With a thickness of 8 and a size of 100 the first test passes, but an oriented diagonal of 70
  // allows less than 7, so the solid is not thin.
  return GetGlobalThickness() < Little * std::sqrt(OrientedBoxOf(_Kernel->solid).SquareExtent());
}
