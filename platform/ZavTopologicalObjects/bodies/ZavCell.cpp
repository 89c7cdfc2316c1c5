/*
 * Answers questions about vertices, edges, faces and volumes from the kernel shape that each cell
 * holds. Sub-shapes found on the way go back through the factory, which gives the cells that stand
 * for them, so callers can compare pointers. Loops, boxes, curves, surfaces and amounts are worked
 * out at the first question and stay in the cell's kernel record, which rests on the shape not
 * changing. A cell whose shape is null is no longer alive; many queries test for that first and
 * give a neutral answer.
 */
#include "ZavCell.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Wire.hxx>
#include <cmath>

#include "BoxKernel.h"
#include "InsideKernel.h"
#include "OwnErrors.h"
#include "ShapeQueriesKernel.h"
#include "ZavBody.h"
#include "ZavBodyKernel.h"
#include "ZavCellKernel.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

namespace {

// Asks the factory of the cell at hand, so both belong to the same one. Callers must expect null:
// a degenerate edge has no cell.
template <class T>
T* CellOf(const ZavCell& cell, const TopoDS_Shape& shape) {
  return ZavCast<T>(cell.GetFactory()->GetKernel().CellOf(shape));
}

// Every sub-shape of one kind, each once, outer parts first.
void AppendSubCells(const ZavCell& of, TopAbs_ShapeEnum kind, ZavListPtrZavCell& cells) {
  auto& factory = of.GetFactory()->GetKernel();
  // A fresh mark for each walk tells the cells met in this walk from those of earlier ones, with
  // no set to fill and nothing to reset. It is needed because the explorer comes to a shared
  // sub-shape once per parent: an edge between two faces of a solid turns up twice.
  const unsigned long mark = factory.NextMark();
  for (TopExp_Explorer each(of.GetKernel().shape, kind); each.More(); each.Next()) {
    ZavCell* cell = factory.CellOf(each.Current());
    if (!cell || cell->GetKernel().mark == mark) continue;
    cell->GetKernel().mark = mark;
    cells.Append(cell);
  }
}

// Adds one wire to the flat edge list and closes it with an end index. An outer loop of four edges
// and a hole of two give six edges and the ends 4 and 6.
void AppendLoop(const ZavFace& face, const TopoDS_Wire& wire, ZavCell::Kernel::Loops& loops) {
  const size_t before = loops.edges.size();
  const auto append = [&](const TopoDS_Shape& edge) {
    if (ZavEdge* cell = CellOf<ZavEdge>(face, edge)) loops.edges.push_back(cell);
  };
  const int all = wire.NbChildren();
  int inOrder = 0;
  if (all > 2)  // the two arcs around a hole are in order as they are
    for (BRepTools_WireExplorer each(wire, ZavFaceOf(face)); each.More(); each.Next(), ++inOrder)
      append(each.Current());
  // The explorer stops where edges do not connect: if it reaches 3 of 5, those 3 are dropped again
  // and all 5 are taken in stored order. Wires of one or two edges come here too, as `inOrder` is
  // still 0. It counts edges visited, not cells appended, so a degenerate edge does not make a run
  // look broken.
  if (inOrder != all) {  // not one closed run: take the edges as they come
    loops.edges.resize(before);
    for (TopoDS_Iterator each(wire); each.More(); each.Next()) append(each.Value());
  }
  // Written even when the wire gave no edges, so that each wire handed in keeps a loop number of
  // its own.
  loops.ends.push_back(static_cast<int>(loops.edges.size()));
}

// Builds the loops once and hands out a reference into the cell's kernel record. The outer wire
// goes first, which makes it loop 1, and is skipped when the other wires follow. A face without a
// shape keeps an empty list.
const ZavCell::Kernel::Loops& LoopsOf(const ZavFace& face) {
  auto& loops = const_cast<ZavFace&>(face).ZavCell::GetKernel().loops;
  if (loops) return *loops;
  loops = std::make_unique<ZavCell::Kernel::Loops>();
  const TopoDS_Face shape = ZavFaceOf(face);
  if (shape.IsNull()) return *loops;
  const TopoDS_Wire outer = OuterWireOf(shape);
  if (!outer.IsNull()) AppendLoop(face, outer, *loops);
  for (TopoDS_Iterator each(shape); each.More(); each.Next())
    if (each.Value().ShapeType() == TopAbs_WIRE && !each.Value().IsSame(outer))
      AppendLoop(face, TopoDS::Wire(each.Value()), *loops);
  return *loops;
}

}  // namespace

ZavCell::ZavCell(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel)
    : ZavGeometry(factory, tag), _Kernel(std::move(kernel)) {}
ZavCell::~ZavCell() = default;

void ZavCell::GetCells(int dimension, ZavListPtrZavCell& cells) const {
  if (!IsAlive() || dimension >= GetDimension()) return;
  if (GetDimension() != 2)
    return AppendSubCells(*this, dimension == 2 ? TopAbs_FACE : dimension == 1 ? TopAbs_EDGE : TopAbs_VERTEX, cells);
  // Faces answer from their loops instead of the explorer, since callers count on running order
  // with the outer loop first.
  const Kernel::Loops& loops = LoopsOf(static_cast<const ZavFace&>(*this));
  if (dimension == 1) {
    for (ZavEdge* edge : loops.edges) cells.Append(edge);
    return;
  }
  ZavListPtrZavCell vertices;
  int begin = 0;
  for (const int end : loops.ends) {
    for (int i = begin; i < end; ++i) {
      const ZavEdge* edge = loops.edges[i];
      // Takes the vertex at which the loop enters each edge: the end vertex when the edge is used
      // backwards. Edges A to B, C to B (backwards) and C to A give A, B, C.
      vertices.Append(edge->GetOrientationOn(static_cast<const ZavFace*>(this)) == -1 ? edge->GetEndVertex()
                                                                                      : edge->GetStartVertex());
    }
    begin = end;
  }
  // Cleaned in a list of its own, so that what the caller's list held before stays as it was. A
  // vertex where two loops touch is left once.
  vertices.RemoveNulls();
  vertices.RemoveDuplicates();
  cells.Append(vertices);
}

// Returns how many cells this call added, not the size of the list, which may hold others already.
int ZavCell::GetBoundedCells(const ZavBody* body, ZavListPtrZavCell& cells) const {
  const int before = cells.Size();
  if (body) body->GetBoundedCells(this, cells);
  return cells.Size() - before;
}

// Gathers the cells of every domain anew for each question, so the cost grows with the whole body.
// Domains are numbered from 1.
void ZavCell::GetBoundedDomains(const ZavBody* body, ZavListPtrZavDomain& domains) const {
  if (!body) return;
  for (int i = 1; i <= body->GetNbDomains(); ++i) {
    ZavListPtrZavCell cells;
    body->GetDomain(i)->GetCells(cells, GetDimension());
    if (cells.Locate(const_cast<ZavCell*>(this))) domains.Append(body->GetDomain(i));
  }
}

ZavMathBox ZavCell::GetBoundingBox() const {
  if (!IsAlive()) return ZavMathBox();
  if (!_Kernel->box) _Kernel->box = BoxOf(_Kernel->shape);
  return FromKernel(*_Kernel->box);
}
bool ZavCell::GetExtentAlong(const ZavMathDirection& direction, double& from, double& to) const {
  if (!IsAlive()) return false;
  // In the turned copy the extent is simply the z range of an ordinary box: a block from x = 2 to
  // x = 5, asked along x, lies between z = 2 and z = 5. The cell's own shape stays where it is.
  gp_Trsf upright;  // turns the direction into the z axis
  upright.SetTransformation(gp_Ax3(gp::Origin(), KernelVector(direction)));
  const Bnd_Box box = BoxOf(_Kernel->shape.Moved(upright));
  from = box.CornerMin().Z(), to = box.CornerMax().Z();
  return true;
}

bool ZavCell::IsAlive() const {
  return !_Kernel->shape.IsNull();
}

ZavVertex* ZavCell::GetAsVertex() {
  return ZavCast<ZavVertex>(this);
}
ZavEdge* ZavCell::GetAsEdge() {
  return ZavCast<ZavEdge>(this);
}
ZavFace* ZavCell::GetAsFace() {
  return ZavCast<ZavFace>(this);
}

ZavVertex::ZavVertex(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel)
    : ZavCell(factory, tag, std::move(kernel)) {}

ZavMathPoint ZavVertex::GetPoint() const {
  return IsAlive() ? FromKernel(BRep_Tool::Pnt(TopoDS::Vertex(GetKernel().shape))) : ZavMathPoint();
}

ZavEdge::ZavEdge(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel)
    : ZavCell(factory, tag, std::move(kernel)) {}

ZavVertex* ZavEdge::GetStartVertex() const {
  return IsAlive() ? CellOf<ZavVertex>(*this, TopExp::FirstVertex(ZavEdgeOf(*this))) : nullptr;
}

ZavVertex* ZavEdge::GetEndVertex() const {
  return IsAlive() ? CellOf<ZavVertex>(*this, TopExp::LastVertex(ZavEdgeOf(*this))) : nullptr;
}

ZavCurve* ZavEdge::GetCurve(short* orientation) const {
  // Set before the test for life, so the caller never reads an unset value. Edges report only 1
  // here.
  if (orientation) *orientation = 1;
  if (!IsAlive()) return nullptr;
  // A reference to the slot in the kernel record, so the assignment below is what keeps the curve
  // for the next call. Faces keep their surface in the slot of the same name; the static cast
  // rests on edges storing nothing but curves.
  ZavGeometry*& known = const_cast<ZavEdge*>(this)->GetKernel().geometry;
  if (!known) {
    double low, high;
    known = GetFactory()->GetKernel().CurveOf(BRep_Tool::Curve(ZavEdgeOf(*this), low, high));
  }
  return static_cast<ZavCurve*>(known);
}

ZavCrvLimits ZavEdge::GetLimits() const {
  double low = 0, high = 0;
  if (IsAlive()) BRep_Tool::Range(ZavEdgeOf(*this), low, high);
  return {low, high};
}

double ZavEdge::GetLength() const {
  return IsAlive() ? MeasureLength(GetKernel().shape).amount : 0;
}

ZavMathPoint ZavEdge::GetPointAt(double curveParameter) const {
  return IsAlive() ? FromKernel(BRepAdaptor_Curve(ZavEdgeOf(*this)).Value(curveParameter)) : ZavMathPoint();
}

ZavMathPoint ZavEdge::GetMiddlePoint() const {
  return GetPointAt(GetLimits().GetMiddle());
}

// Whatever is not the end vertex counts as the start, null and vertices of other edges included.
// With limits 2 and 7 the end vertex gives 7, all else 2. Callers must know that the vertex
// belongs to the edge.
double ZavEdge::GetParamOfVertex(const ZavVertex* vertex) const {
  const ZavCrvLimits limits = GetLimits();
  return vertex && vertex == GetEndVertex() ? limits.GetHigh() : limits.GetLow();
}

bool ZavEdge::GetTangentAt(double curveParameter, ZavMathVector& tangent) const {
  if (!IsAlive()) return false;
  gp_Pnt point;
  gp_Vec first, second;
  BRepAdaptor_Curve(ZavEdgeOf(*this)).D2(curveParameter, point, first, second);
  if (first.Magnitude() < gp::Resolution()) {
    // Where a curve starts with zero speed it leaves along its second derivative.
    if (second.Magnitude() < gp::Resolution()) return false;
    // Near the high end the curve arrives against its second derivative, hence the sign. For x =
    // (1 - t)² on 0 to 1 the second derivative at t = 1 is +2, yet the curve runs towards smaller
    // x.
    first = curveParameter < GetLimits().GetMiddle() ? second : -second;
  }
  tangent = FromKernel(first.Normalized());
  return true;
}

bool ZavEdge::GetTangentAtVertex(const ZavVertex* vertex, ZavMathVector& tangent) const {
  return GetTangentAt(GetParamOfVertex(vertex), tangent);
}

// The iterators combine orientations on the way down, so a forward edge in a reversed wire gives
// -1. Shapes are matched without their orientation, and the first match decides, which is enough
// as long as no edge lies twice on a face.
short ZavEdge::GetOrientationOn(const ZavFace* face) const {
  if (!face || !face->IsAlive() || !IsAlive()) return 2;
  for (TopoDS_Iterator wire(face->GetKernel().shape); wire.More(); wire.Next())
    for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next())
      if (edge.Value().TShape() == GetKernel().shape.TShape())
        return edge.Value().Orientation() == TopAbs_REVERSED ? -1 : 1;
  return 2;
}

// The parameter is used unchanged on the edge's curve in the surface's parameter plane, so both
// curves must run with the same parameter.
bool ZavEdge::GetParamOnFace(const ZavFace* face, double curveParameter, ZavSurParam& at) const {
  if (!face || !face->IsAlive() || !IsAlive()) return false;
  double low, high;
  const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(ZavEdgeOf(*this), ZavFaceOf(*face), low, high);
  if (curve.IsNull()) return false;
  const gp_Pnt2d point = curve->Value(curveParameter);
  at = {point.X(), point.Y()};
  return true;
}

int ZavEdge::GetIsoDirection(const ZavFace* face) const {
  if (!face || !face->IsAlive() || !IsAlive()) return 0;
  double low, high;
  Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(ZavEdgeOf(*this), ZavFaceOf(*face), low, high);
  // A trimmed line is not itself a line to the kernel, so the trim has to come off before the
  // cast.
  if (const auto trimmed = Handle(Geom2d_TrimmedCurve)::DownCast(curve); !trimmed.IsNull())
    curve = trimmed->BasisCurve();
  const auto line = Handle(Geom2d_Line)::DownCast(curve);
  if (line.IsNull()) return 0;
  // A direction of (0, 1) keeps u constant and gives 1, (1, 0) keeps v constant and gives 2, a
  // slanted line gives 0. Other kinds of curve have left with 0 already, even when they happen to
  // be straight.
  if (std::abs(line->Direction().X()) < Precision::Angular()) return 1;
  return std::abs(line->Direction().Y()) < Precision::Angular() ? 2 : 0;
}

ZavFace::ZavFace(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel)
    : ZavCell(factory, tag, std::move(kernel)) {}

ZavSurface* ZavFace::GetSurface(short* orientation) const {
  if (orientation) *orientation = 1;
  if (!IsAlive()) return nullptr;
  ZavGeometry*& known = const_cast<ZavFace*>(this)->GetKernel().geometry;
  if (!known) known = GetFactory()->GetKernel().SurfaceOf(BRep_Tool::Surface(ZavFaceOf(*this)));
  return static_cast<ZavSurface*>(known);
}

ZavSurLimits ZavFace::GetSurLimits() const {
  double uMin = 0, uMax = 0, vMin = 0, vMax = 0;
  if (IsAlive()) BRepTools::UVBounds(ZavFaceOf(*this), uMin, uMax, vMin, vMax);
  // The kernel gives the u range and then the v range; the limits take both lows first, then both
  // highs.
  return {uMin, vMin, uMax, vMax};
}

ZavSurParam ZavFace::GetInnerParam() const {
  if (!IsAlive()) return {};
  const gp_Pnt2d at = InnerParameter(ZavFaceOf(*this));
  return {at.X(), at.Y()};
}

ZavMathPoint ZavFace::GetInnerPoint() const {
  const ZavSurface* surface = GetSurface();
  return surface ? surface->EvalPoint(GetInnerParam()) : ZavMathPoint();
}

bool ZavFace::EvalNormal(const ZavSurParam& at, ZavMathVector& normal) const {
  const ZavSurface* surface = GetSurface();
  return surface && surface->EvalNormal(at, normal);
}

ZavMathAxis ZavFace::GetAxes() const {
  return FromKernel(AxesOf(ZavFaceOf(*this)));
}

// The shape of a cell never changes, and free-form faces take long to measure.
template <class Measure>
static double AmountOf(const ZavCell& cell, const Measure& measure) {
  // One slot serves areas and volumes alike, so a cell must always come with the same measure.
  // When measuring throws, nothing is stored and the next call tries again.
  auto& amount = const_cast<ZavCell&>(cell).GetKernel().amount;
  if (!amount) amount = WithOwnErrors([&] { return measure(cell.GetKernel().shape).amount; });
  return *amount;
}

double ZavFace::GetArea() const {
  return IsAlive() ? AmountOf(*this, MeasureArea) : 0;
}

int ZavFace::GetNbLoops() const {
  const TopoDS_Face shape = ZavFaceOf(*this);
  return shape.IsNull() ? 0 : shape.NbChildren();  // asked for large faces, too, whose edges nobody needs
}

void ZavFace::GetLoopEdges(int loop, ZavListPtrZavEdge& edges) const {
  const Kernel::Loops& loops = LoopsOf(*this);
  if (loop < 1 || loop > static_cast<int>(loops.ends.size())) return;
  // Ends are exclusive and loops count from 1: with ends 4 and 6, loop 1 takes the places 0 to 3
  // and loop 2 the places 4 and 5.
  for (int i = loop > 1 ? loops.ends[loop - 2] : 0; i < loops.ends[loop - 1]; ++i) edges.Append(loops.edges[i]);
}

int ZavFace::GetLoopOf(const ZavEdge* edge) const {
  const Kernel::Loops& loops = LoopsOf(*this);
  // `i` runs on from loop to loop, so each edge is looked at once at most. With ends 4 and 6, an
  // edge at place 5 is in loop 2.
  for (int loop = 1, i = 0; loop <= static_cast<int>(loops.ends.size()); ++loop)
    for (; i < loops.ends[loop - 1]; ++i)
      if (loops.edges[i] == edge) return loop;
  return 0;
}

int ZavFace::Locate(const ZavSurParam& at) const {
  // A face that is gone contains nothing, so everything is outside.
  return IsAlive() ? LocateInFace(ZavFaceOf(*this), gp_Pnt2d(at.GetParamU(), at.GetParamV())) : 1;
}

int ZavFace::Locate(const ZavMathPoint& point) const {
  return IsAlive() ? LocateInFace(ZavFaceOf(*this), KernelPoint(point)) : 1;
}

ZavVolume::ZavVolume(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel)
    : ZavCell(factory, tag, std::move(kernel)) {}

double ZavVolume::GetVolume() const {
  return IsAlive() ? AmountOf(*this, MeasureVolume) : 0;
}
