/*
 * Finds where a line crosses the faces of a shape, trying cheap ways first. Cross skips faces
 * whose box the line misses and prepares the others on first use. CrossFlat and CrossBent
 * intersect the unbounded surface and ask a region whether the hit lies inside the face; if that
 * is undecided they answer false, and CrossAny intersects the bounded face itself. A false answer
 * leaves the list of places as it was, so the next method can start over without duplicates.
 */
#include "RaysKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <ElCLib.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <Geom_Line.hxx>
#include <IntCurveSurface_HInter.hxx>

#include "EditEffort.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

static constexpr double Exactly = 1e-7;

Rays::Face::Face(const TopoDS_Face& its) : face(its), box(WideBoxOf(its)) {}

void Rays::Face::Prepare() {
  // The flag is set before the work, so later calls return at once.
  if (std::exchange(isPrepared, true)) return;
  const Handle(BRepAdaptor_Surface) surface = new BRepAdaptor_Surface(face);
  const GeomAbs_SurfaceType type = surface->GetType();
  if (type == GeomAbs_Cylinder) straight = surface->Cylinder().Axis().Direction();
  if (type == GeomAbs_SurfaceOfExtrusion) straight = surface->Direction();
  cost = type <= GeomAbs_Torus ? 5e-6 : 5e-4;
  // The recognised form decides here, not `type`; a flat face gets no `bent`.
  if (const SurfaceForm form = FormOf(face); form.kind == SurfaceKind::Plane) {
    flat = std::make_unique<Flat>(Flat{form.frame, FlatRegion(face)});
    return;
  }
  bent = std::make_unique<Bent>(Bent{surface, BentRegion(face, *surface)});
  // Surfaces up to the torus are searched directly in CrossBent. Others get an intersector over
  // the face's parameter rectangle, which knows nothing of its borders; if that rectangle cannot
  // be built, `bent` goes and CrossAny takes over.
  if (type <= GeomAbs_Torus) return;
  const BRepBuilderAPI_MakeFace whole(BRep_Tool::Surface(face), surface->FirstUParameter(), surface->LastUParameter(),
                                      surface->FirstVParameter(), surface->LastVParameter(), Precision::Confusion());
  if (whole.IsDone())
    bent->whole = std::make_unique<IntCurvesFace_Intersector>(whole.Face(), Exactly);
  else
    bent.reset();
}

bool Rays::Face::CrossFlat(const gp_Lin& line, double from, double to, std::vector<double>& places) const {
  constexpr double Work = 5e-7;
  EditEffort::Spend(Work);
  const gp_Vec normal(flat->frame.Direction());
  const double turn = normal * gp_Vec(line.Direction());
  const double place = normal * gp_Vec(line.Location(), flat->frame.Location()) / turn;
  // A side below 0 is inside, above 0 outside, and 0 undecided. A line nearly parallel to the
  // plane also gets 0, so the place divided by a tiny turn is never used.
  const int side = std::abs(turn) > SmoothAngle ? flat->region.Locate(ElCLib::Value(place, line)) : 0;
  if (side < 0 && place >= from && place <= to) places.push_back(place);
  return side != 0;
}

bool Rays::Face::CrossBent(const gp_Lin& line, double from, double to, std::vector<double>& places) const {
  const std::size_t before = places.size();
  const auto add = [&](const gp_Pnt2d& parameters, double place) {
    const int side = bent->region.Locate(parameters);
    if (side < 0 && place >= from && place <= to) places.push_back(place);
    // Takes back the crossings already added for this face, as CrossAny will find them again.
    if (side == 0) places.resize(before);
    return side != 0;
  };
  if (bent->whole) {
    IntCurvesFace_Intersector& whole = *bent->whole;
    whole.Perform(line, from, to);
    for (int i = 1; whole.IsDone() && i <= whole.NbPnt(); ++i)
      if (!add({whole.UParameter(i), whole.VParameter(i)}, whole.WParameter(i))) return false;
    return whole.IsDone();
  }
  IntCurveSurface_HInter search;
  search.Perform(new GeomAdaptor_Curve(new Geom_Line(line)), bent->surface);
  for (int i = 1; search.IsDone() && i <= search.NbPoints(); ++i)
    if (!add({search.Point(i).U(), search.Point(i).V()}, search.Point(i).W())) return false;
  return search.IsDone();
}

void Rays::Face::CrossAny(const gp_Lin& line, double from, double to, std::vector<double>& places) {
  if (!crossings) crossings = std::make_unique<IntCurvesFace_Intersector>(face, Exactly);
  crossings->Perform(line, from, to);
  for (int i = 1; crossings->IsDone() && i <= crossings->NbPnt(); ++i) places.push_back(crossings->WParameter(i));
}

Rays::Rays(const TopoDS_Shape& shape) {
  for (const TopoDS_Face& face : EachFace(shape)) _Faces.emplace_back(face);
}

std::vector<double> Rays::Cross(const gp_Lin& line, double from, double to) {
  constexpr double Parallel = 1e-9;
  constexpr double Same = 1e-6;  // both faces answer for a place on their edge
  std::vector<double> places;
  // Written this way round, it also turns away limits that are not numbers.
  if (!(from < to)) return places;
  for (Face& face : _Faces) {
    if (face.box.IsOut(line)) continue;
    face.Prepare();
    if (face.flat && face.CrossFlat(line, from, to, places)) continue;
    // This has to follow Prepare, which sets the direction.
    if (face.straight && face.straight->IsParallel(line.Direction(), Parallel)) continue;
    EditEffort::Spend(face.cost);
    if (!face.bent || !face.CrossBent(line, from, to, places)) face.CrossAny(line, from, to, places);
  }
  std::ranges::sort(places);
  // Needs the sorted order, as it only compares neighbours: 1, 1.0000005 and 2 become 1 and 2.
  places.erase(std::unique(places.begin(), places.end(), [](double a, double b) { return b - a <= Same; }),
               places.end());
  return places;
}

std::shared_ptr<Rays> RaysThrough(const TopoDS_Shape& solid) {
  const WorkTask task = WorkTask("RaysThrough") << solid;
  // The cast is unchecked, so tasks of this name must keep nothing but Rays.
  auto rays = std::static_pointer_cast<Rays>(task.Kept());
  if (!rays) task.Keep(rays = std::make_shared<Rays>(solid));
  return rays;
}

}  // namespace kernel
