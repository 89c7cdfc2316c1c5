/*
 * Makes and keeps the geometry of a model, with a registry sorted by tag through which objects are
 * found again. Shapes of the geometry kernel become cells through CellOf, and the surfaces and
 * curves below them are shared through SurfaceOf and CurveOf, whereas the Create functions for
 * surfaces and curves make new objects. Use and Release count the uses of a cell; one that is
 * released for good loses its shape and tag, but the object stays owned. Between BeginReading and
 * EndReading the registry is unsorted, so searches by tag have to wait until it is sorted again.
 */
#include "ZavGeoFactory.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeFix_Edge.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <atomic>
#include <bit>

#include "OwnErrors.h"
#include "WellFormedKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellKernel.h"
#include "ZavEdgeChain.h"
#include "ZavError.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

ZavGeoFactory::Kernel::Kernel(ZavGeoFactory& owner, double smallest) : factory(owner), tolerance(smallest) {}

ZavGeoFactory::Kernel::~Kernel() {
  alive.reset();
  // The objects are cut off from the factory before the first of them is destroyed. Both lists are
  // needed: a removed object has no entry in the registry any more but is still owned.
  for (const Entry& entry : registry)
    if (entry.object) entry.object->_Factory = nullptr;
  for (const auto& object : owned) object->_Factory = nullptr;
  // Bodies came after their cells, and their representations name them.
  while (!owned.empty()) owned.pop_back();
}

static bool TagBefore(const ZavGeoFactory::Kernel::Entry& entry, unsigned long tag) {
  return entry.tag < tag;
}

// Tag 0 asks for the next number. Tags above the last one are appended, which keeps the order
// without a search; a lower one is put in its place, or takes over the entry that already has it.
// After a last tag of 7, tag 0 gives 8, while 5 is looked up and leaves the last tag alone. While
// reading, an object with tag 0 stays out of the registry until SetTag gives it one.
unsigned long ZavGeoFactory::Kernel::Register(ZavGeometry* object, unsigned long tag) {
  if (reading) {
    if (tag) registry.push_back({tag, object});
    return tag;
  }
  if (!tag) tag = lastTag + 1;
  if (tag > lastTag) {
    registry.push_back({tag, object});
    lastTag = tag;
    return tag;
  }
  const auto place = std::lower_bound(registry.begin(), registry.end(), tag, TagBefore);
  if (place != registry.end() && place->tag == tag)
    place->object = object;
  else
    registry.insert(place, {tag, object});
  return tag;
}

// The entry stays, with a null object, until ZavForgetRemoved drops it. The last tag is not
// lowered, so a new object without a tag of its own does not get a freed one.
void ZavGeoFactory::Kernel::Unregister(unsigned long tag) {
  const auto place = std::lower_bound(registry.begin(), registry.end(), tag, TagBefore);
  if (place != registry.end() && place->tag == tag) place->object = nullptr;
}

// The binary search relies on the registry being sorted.
ZavGeometry* ZavGeoFactory::Kernel::Find(unsigned long tag) const {
  const auto place = std::lower_bound(registry.begin(), registry.end(), tag, TagBefore);
  return place != registry.end() && place->tag == tag ? place->object : nullptr;
}

void ZavGeoFactory::Kernel::BeginReading() {
  reading = true;
}

// Appends without a look at order or duplicates, both of which EndReading deals with. An object
// that Register has already entered would get a second entry.
void ZavGeoFactory::Kernel::SetTag(ZavGeometry* object, unsigned long tag) {
  object->_Tag = tag;
  registry.push_back({tag, object});
}

// Restores the order that searches need and tells whether the tags are sound: no two alike, none
// above the given last one, and no owned object without one. Tags read as 3, 1, 2 with a last tag
// of 5 are accepted, and the next new object gets 6; with a last tag of 2 the answer is false.
bool ZavGeoFactory::Kernel::EndReading(unsigned long last) {
  reading = false;
  std::sort(registry.begin(), registry.end(), [](const Entry& a, const Entry& b) { return a.tag < b.tag; });
  lastTag = last;
  const auto twice = [](const Entry& a, const Entry& b) { return a.tag == b.tag; };
  const auto hasTag = [](const auto& object) { return object->GetTag() != 0; };
  return std::adjacent_find(registry.begin(), registry.end(), twice) == registry.end() &&
         (registry.empty() || registry.back().tag <= last) && std::all_of(owned.begin(), owned.end(), hasTag);
}

unsigned long ZavGeoFactory::Kernel::NextMark() {
  // One counter serves all factories of the process, and being atomic it gives no two threads the
  // same mark.
  static std::atomic<unsigned long> last = 0;
  return ++last;
}

// An unmoved shape is known by its TShape. For the others the table of settled shapes comes first,
// since the same TShape in another place may have images of its own. If none of those has a cell
// yet, one is sought or made for the first image. The result is null for a null shape and for
// kinds that MakeCell passes over.
ZavCell* ZavGeoFactory::Kernel::CellOf(const TopoDS_Shape& shape) {
  if (shape.IsNull()) return nullptr;
  const auto known = cells.find(shape.TShape().get());
  if (known != cells.end() && shape.Location().IsIdentity()) return known->second;
  if (const TopTools_ListOfShape* here = settled.Seek(shape)) {
    const std::vector<ZavCell*> found = FindCells(shape);
    return found.empty() ? CellOf(here->First()) : found.front();
  }
  return known != cells.end() ? known->second : MakeCell(shape, 0);
}

// Makes no cells, unlike CellOf: images without one are left out, and the result may be empty.
// Sorting by tag makes the order independent of memory addresses, so CellOf picks the lowest tag.
std::vector<ZavCell*> ZavGeoFactory::Kernel::FindCells(const TopoDS_Shape& part) const {
  const auto known = cells.find(part.TShape().get());
  if (known != cells.end() && part.Location().IsIdentity()) return {known->second};
  std::vector<ZavCell*> found;
  if (const TopTools_ListOfShape* here = settled.Seek(part))
    for (const TopoDS_Shape& image : *here)
      if (const auto cell = cells.find(image.TShape().get()); cell != cells.end()) found.push_back(cell->second);
  // The kernel lists them in the order of addresses.
  std::ranges::sort(found, {}, [](const ZavCell* cell) { return cell->GetTag(); });
  return found;
}

ZavCell* ZavGeoFactory::Kernel::MakeCell(const TopoDS_Shape& shape, unsigned long tag) {
  // A cell stands for the shape without place and direction, so that all uses of one TShape can
  // share it.
  auto kernel = std::make_unique<ZavCell::Kernel>(shape.Located(TopLoc_Location()).Oriented(TopAbs_FORWARD));
  ZavCell* cell = nullptr;
  switch (shape.ShapeType()) {
    case TopAbs_VERTEX:
      cell = CreateWithTag<ZavVertex>(tag, std::move(kernel));
      break;
    case TopAbs_EDGE:
      // A degenerated edge, such as the one at the pole of a sphere, has no curve in space, so it
      // gets no cell and the caller gets null.
      if (BRep_Tool::Degenerated(TopoDS::Edge(shape))) return nullptr;
      cell = CreateWithTag<ZavEdge>(tag, std::move(kernel));
      break;
    case TopAbs_FACE:
      cell = CreateWithTag<ZavFace>(tag, std::move(kernel));
      break;
    case TopAbs_SOLID:
      cell = CreateWithTag<ZavVolume>(tag, std::move(kernel));
      break;
    default:
      return nullptr;
  }
  // The key is a bare address. It stays unique because the cell holds the shape, and with it the
  // TShape, until Release has taken the entry out.
  cells.emplace(shape.TShape().get(), cell);
  return cell;
}

// Elementary surfaces are known by their values, so that equal ones made apart share an object;
// others are known by their address. The leading number is 0 for addresses and the type plus 1
// otherwise, which keeps the two kinds apart. A cylinder of radius 5 around the Z axis at the
// origin gives 2, then 0 0 0, 0 0 1 and 1 0 0 for its frame, 1 for a right-handed one, and 5.
ZavGeoFactory::Kernel::SurfaceKey ZavGeoFactory::Kernel::KeyOf(const Handle(Geom_Surface) & surface) {
  const auto simple = Handle(Geom_ElementarySurface)::DownCast(surface);
  if (simple.IsNull()) return {0, std::bit_cast<double>(surface.get())};
  SurfaceKey key{static_cast<double>(GeomAdaptor_Surface(surface).GetType()) + 1};
  const gp_Ax3& frame = simple->Position();
  size_t i = 1;
  for (const gp_XYZ& part : {frame.Location().XYZ(), frame.Direction().XYZ(), frame.XDirection().XYZ()})
    for (int axis = 1; axis <= 3; ++axis) key[i++] = part.Coord(axis);
  key[i++] = frame.Direct();
  if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface); !cylinder.IsNull())
    key[i] = cylinder->Radius();
  if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface); !cone.IsNull())
    key[i] = cone->RefRadius(), key[i + 1] = cone->SemiAngle();
  if (const auto sphere = Handle(Geom_SphericalSurface)::DownCast(surface); !sphere.IsNull()) key[i] = sphere->Radius();
  if (const auto torus = Handle(Geom_ToroidalSurface)::DownCast(surface); !torus.IsNull())
    key[i] = torus->MajorRadius(), key[i + 1] = torus->MinorRadius();
  return key;
}

ZavSurface* ZavGeoFactory::Kernel::SurfaceOf(Handle(Geom_Surface) surface) {
  if (surface.IsNull()) return nullptr;
  // A face has its own limits; the kernel's trimming only tells one half of a hole from the other.
  if (const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface); !trimmed.IsNull())
    surface = trimmed->BasisSurface();
  // A new key starts with a null entry, which the next line fills through the reference.
  ZavSurface*& known = surfaces[KeyOf(surface)];
  return known ? known : known = NewSurface(surface);
}

ZavSurface* ZavGeoFactory::Kernel::NewSurface(const Handle(Geom_Surface) & surface) {
  return Create<ZavSurface>(std::make_unique<ZavSurface::Kernel>(surface));
}

// Curves are shared by address only. Two equal circles made apart get two objects, which IsSameAs
// still recognises as the same.
ZavCurve* ZavGeoFactory::Kernel::CurveOf(const Handle(Geom_Curve) & curve) {
  if (curve.IsNull()) return nullptr;
  ZavCurve*& known = curves[curve.get()];
  return known ? known : known = NewCurve(curve);
}

ZavCurve* ZavGeoFactory::Kernel::NewCurve(const Handle(Geom_Curve) & curve) {
  return Create<ZavCurve>(std::make_unique<ZavCurve::Kernel>(curve));
}

void ZavGeoFactory::Kernel::Use(ZavCell& cell) {
  ++cell.GetKernel().uses;
}

// The last release empties the cell but does not destroy it, as histories may still point to it.
// The entry in the table of cells has to go before the shape is cleared, because its key comes
// from the shape. A cell that has been emptied already is left alone.
void ZavGeoFactory::Kernel::Release(ZavCell& cell) {
  ZavCell::Kernel& kernel = cell.GetKernel();
  if (--kernel.uses > 0 || kernel.shape.IsNull()) return;
  cells.erase(kernel.shape.TShape().get());
  kernel.shape.Nullify();
  kernel.border = {};
  kernel.loops.reset();
  kernel.geometry = nullptr;
  Unregister(cell.GetTag());
}

ZavGeoFactory::ZavGeoFactory(double resolution) : _Kernel(std::make_unique<Kernel>(*this, resolution)) {}
ZavGeoFactory::~ZavGeoFactory() = default;

ZavBody* ZavGeoFactory::CreateBody(const std::string& name) {
  return _Kernel->Create<ZavBody>(name);
}

// Whatever values it is given: a surface or curve that lies somewhere, or our error.
template <class Geometry, class... Values>
static Handle(Geometry) Made(const Values&... values) {
  // The kernel's constructors refuse some values themselves, such as a negative radius, and
  // WithOwnErrors translates what they raise. What they let through is tested afterwards.
  return WithOwnErrors([&] {
    const Handle(Geometry) made = new Geometry(values...);
    if (!LiesSomewhere(made)) ThrowOwnError("a value is no finite number");
    return made;
  });
}

// This and the next functions go to NewSurface, not SurfaceOf: the caller gets an object outside
// the shared table, which Remove can therefore take out.
ZavSurface* ZavGeoFactory::CreatePlane(const ZavMathPlane& plane) {
  return _Kernel->NewSurface(Made<Geom_Plane>(KernelAxes(plane)));
}

ZavSurface* ZavGeoFactory::CreateCylinder(const ZavMathAxis& axis, double radius) {
  return _Kernel->NewSurface(Made<Geom_CylindricalSurface>(KernelAxes(axis), radius));
}

ZavSurface* ZavGeoFactory::CreateCone(const ZavMathAxis& axisAtApex, double halfAngle) {
  // With a reference radius of 0, the origin of the axis is the apex.
  return _Kernel->NewSurface(Made<Geom_ConicalSurface>(KernelAxes(axisAtApex), halfAngle, 0.));
}

ZavSurface* ZavGeoFactory::CreateSphere(const ZavMathAxis& axis, double radius) {
  return _Kernel->NewSurface(Made<Geom_SphericalSurface>(KernelAxes(axis), radius));
}

ZavSurface* ZavGeoFactory::CreateTorus(const ZavMathAxis& axis, double majorRadius, double minorRadius) {
  return _Kernel->NewSurface(Made<Geom_ToroidalSurface>(KernelAxes(axis), majorRadius, minorRadius));
}

ZavCurve* ZavGeoFactory::CreateLine(const ZavMathPoint& from, const ZavMathPoint& to) try {
  const gp_Pnt start = KernelPoint(from), end = KernelPoint(to);
  const double length = start.Distance(end);
  // Tested before the direction is made, since gp_Dir raises an error for a vector without length.
  // The parameter of the line is the distance from its start: from (0, 0, 0) to (3, 4, 0) the
  // limits are 0 and 5.
  if (length < GetResolution()) return nullptr;
  return _Kernel->NewCurve(new Geom_TrimmedCurve(Made<Geom_Line>(start, gp_Dir(gp_Vec(start, end))), 0, length));
} catch (const Standard_Failure& failure) {
  ThrowOwnErrorOf(failure);
}

ZavCurve* ZavGeoFactory::CreateCircle(const ZavMathPlane& plane, double radius) {
  return _Kernel->NewCurve(Made<Geom_Circle>(KernelAxes(plane).Ax2(), radius));
}

// Takes an object out of the registry without destroying it. Cells in use stay, and so do the
// surfaces and curves of the shared tables. Removing null does nothing.
void ZavGeoFactory::Remove(ZavGeometry* object, int mode) {
  if (!object) return;
  if (ZavCell* cell = ZavCast<ZavCell>(object)) {
    if (cell->GetKernel().uses == 0) _Kernel->Release(*cell);
    return;
  }
  // What faces and edges lie on goes with the factory.
  if (ZavSurface* surface = ZavCast<ZavSurface>(object)) {
    const auto known = _Kernel->surfaces.find(Kernel::KeyOf(surface->GetKernel().surface));
    // An equal key is not enough: a surface from CreatePlane may have the same values as a shared
    // one. Only the shared object itself is held back.
    if (known != _Kernel->surfaces.end() && known->second == surface) return;
  }
  if (ZavCurve* curve = ZavCast<ZavCurve>(object)) {
    const auto known = _Kernel->curves.find(curve->GetKernel().curve.get());
    if (known != _Kernel->curves.end() && known->second == curve) return;
  }
  if (ZavBody* body = ZavCast<ZavBody>(object)) body->Discard(mode != 0);
  _Kernel->Unregister(object->GetTag());
}

ZavGeometry* ZavGeoFactory::FindByTag(unsigned long tag) const {
  return tag ? _Kernel->Find(tag) : nullptr;
}

// Appends in the order of tags and does not empty the list first.
void ZavGeoFactory::GetBodies(ZavListPtrZavBody& bodies) const {
  for (const Kernel::Entry& entry : _Kernel->registry)
    if (ZavBody* body = ZavCast<ZavBody>(entry.object)) bodies.Append(body);
}

const ZavTolerance* ZavGeoFactory::GetTolerance() const {
  return &_Kernel->tolerance;
}
double ZavGeoFactory::GetResolution(int) const {
  return _Kernel->tolerance.GetResolution();
}
double ZavGeoFactory::GetLength(int) const {
  return _Kernel->tolerance.GetScale();
}

// The caller owns the factory and ends it with ZavCloseHoxContainer, which destroys all objects
// that the factory still owns.
ZavGeoFactory* ZavCreateHoxContainer(double resolution) {
  return new ZavGeoFactory(resolution);
}
void ZavCloseHoxContainer(ZavGeoFactory* factory) {
  delete factory;
}

// --- Cells made by hand -----------------------------------------------------------------------------------------

ZavVertex* ZavGeoFactory::CreateVertex(const ZavMathPoint& point) {
  const TopoDS_Shape vertex = BRepBuilderAPI_MakeVertex(KernelPoint(point)).Vertex();
  if (!IsWellFormed(vertex)) ThrowOwnError("the point lies nowhere");
  // Each call builds a new TShape and so a new cell, even for a point used before. Edges meet only
  // where they are given the same vertex object.
  return static_cast<ZavVertex*>(_Kernel->CellOf(vertex));
}

ZavEdge* ZavGeoFactory::CreateEdge(const ZavCurve* curve, const ZavVertex* start, const ZavVertex* end) try {
  // Two different vertices are required, so a full circle cannot become a single edge here.
  if (!curve || !start || !end || start == end) ZAV_THROW(InvalidInputData);
  // In the geometry kernel, the vertex at the end of an edge is a reversed one, while cells keep
  // their shapes forward.
  BRepBuilderAPI_MakeEdge maker(curve->GetKernel().curve, TopoDS::Vertex(ZavShapeOf(*start)),
                                TopoDS::Vertex(ZavShapeOf(*end).Reversed()));
  if (!maker.IsDone()) ZAV_THROW(InvalidInputData);  // an end off the curve
  return static_cast<ZavEdge*>(_Kernel->CellOf(maker.Edge()));
} catch (const Standard_Failure& failure) {
  ThrowOwnErrorOf(failure);
}

// The first loop is the outer border and the others are holes. Each must be a chain without a
// start, but which way round it runs does not matter, as it is turned where needed. The finished
// face has to pass the kernel's own check, which refuses loops that cross, for example.
ZavFace* ZavGeoFactory::CreateFace(const ZavSurface* surface, const std::vector<ZavListPtrZavEdge>& loops) try {
  if (!surface || loops.empty()) ZAV_THROW(InvalidInputData);
  const Handle(Geom_Surface)& geometry = surface->GetKernel().surface;
  std::vector<TopoDS_Wire> wires;
  for (const ZavListPtrZavEdge& loop : loops) {
    const ZavEdgeChain chain(loop);
    if (!chain.IsChain() || chain.GetStart()) ZAV_THROW(InvalidInputData);
    TopoDS_Wire wire;
    BRep_Builder().MakeWire(wire);
    for (int i = 1; i <= loop.Size(); ++i) {
      const TopoDS_Edge edge = ZavEdgeOf(*chain.GetEdges()[i]);
      // To bound a face, an edge also needs its curve in the parameters of the surface. The kernel
      // keeps one for each surface, so faces on other surfaces that share the edge are not
      // disturbed.
      ShapeFix_Edge().FixAddPCurve(edge, geometry, TopLoc_Location(), false);
      BRep_Builder().Add(wire, edge.Oriented(chain.GetOrientation(i) == 1 ? TopAbs_FORWARD : TopAbs_REVERSED));
    }
    // The builder does not find out by itself that the wire is closed.
    wire.Closed(true);
    wires.push_back(wire);
  }
  // Each loop alone tells which way round it holds the face.
  const auto holdsInside = [&](const TopoDS_Wire& wire) {
    // With true as its last argument, the maker turns a wire that would hold the outside. An
    // unchanged orientation therefore means that the loop held the inside as it came.
    BRepBuilderAPI_MakeFace alone(geometry, wire, true);
    return alone.IsDone() && TopoDS_Iterator(alone.Face()).Value().Orientation() == wire.Orientation();
  };
  TopoDS_Face face;
  BRep_Builder().MakeFace(face, geometry, Precision::Confusion());
  // The first loop must hold the inside, and a hole must not. So a first loop that does is kept
  // and otherwise reversed, while a hole that does is reversed and otherwise kept.
  for (size_t i = 0; i < wires.size(); ++i)
    BRep_Builder().Add(face, holdsInside(wires[i]) == (i == 0) ? wires[i] : TopoDS::Wire(wires[i].Reversed()));
  if (!BRepCheck_Analyzer(face).IsValid()) ZAV_THROW(InvalidInputData);
  return static_cast<ZavFace*>(_Kernel->CellOf(face));
} catch (const Standard_Failure& failure) {
  ThrowOwnErrorOf(failure);
}

// The first shell bounds the material from outside, and the others bound cavities, which the
// caller has to place inside the first. Open shells and null ones are refused, as is an empty
// list.
ZavVolume* ZavGeoFactory::CreateVolume(const ZavListPtrZavDomain& shells) try {
  if (shells.IsEmpty()) ZAV_THROW(InvalidInputData);
  TopoDS_Solid solid;
  BRep_Builder().MakeSolid(solid);
  for (const ZavDomain* shell : shells) {
    if (!shell || !shell->IsShell() || !shell->IsClosed()) ZAV_THROW(InvalidInputData);
    const TopoDS_Shape shape = ZavShapeOf(*shell);
    // Whatever side the shell was built on: the first one bounds the material from outside.
    TopoDS_Solid alone;
    BRep_Builder().MakeSolid(alone);
    BRep_Builder().Add(alone, shape);
    // Each shell is tried as a solid of its own. If a point at infinity is outside, the shell
    // encloses a finite piece; if not, it is built the other way round.
    BRepClass3d_SolidClassifier far(alone);
    far.PerformInfinitePoint(Precision::Confusion());
    const bool outer = far.State() == TopAbs_OUT;
    // An enclosing shell stays as it is in first place and is reversed as a cavity. One built the
    // other way round is reversed in first place and stays as a cavity.
    BRep_Builder().Add(solid, outer == (shell == shells[1]) ? shape : shape.Reversed());
  }
  return static_cast<ZavVolume*>(_Kernel->CellOf(solid));
} catch (const Standard_Failure& failure) {
  ThrowOwnErrorOf(failure);
}
