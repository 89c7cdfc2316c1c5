/*
 * Keeps, for solids that went through some ordering, the form that came out, and puts it in place
 * of the same solid when that comes in again. `Remember` files the resulting solid under the given
 * one, with its share of the history and a print of the given state. `Recall` finds it by that key
 * and uses it only if the print still agrees. Both split their input by `PartsOf`, so shapes whose
 * parts share corners are neither filed nor replaced.
 */
#include "KnownForms.h"

#include <BRep_Tool.hxx>
#include <BinTools_CurveSet.hxx>
#include <BinTools_OStream.hxx>
#include <BinTools_SurfaceSet.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <sstream>

#include "Cells.h"
#include "CompoundKernel.h"
#include "EachCell.h"
#include "FaceGraph.h"

inline namespace kernel {

namespace {

void TakeApart(const TopoDS_Shape& shape, std::vector<TopoDS_Shape>& parts) {
  // Shape types count from compounds down to vertices, so compounds and groups of joined solids
  // are opened, while a solid or a loose shell, face or edge is kept whole.
  if (shape.ShapeType() >= TopAbs_SOLID)
    parts.push_back(shape);
  else
    for (const TopoDS_Shape& part : EachPart(shape)) TakeApart(part, parts);
}

// Solids and what else lies beside them; nothing where two of them share a corner.
std::vector<TopoDS_Shape> PartsOf(const TopoDS_Shape& shape) {
  std::vector<TopoDS_Shape> parts;
  TakeApart(shape, parts);
  TopTools_MapOfShape corners;
  for (const TopoDS_Shape& part : parts) {
    const TopTools_IndexedMapOfShape own = CellsIn(part, TopAbs_VERTEX);
    // Corners are unique within a part, so a second one must come from another part. A single
    // shared corner empties the list for the whole shape.
    for (int i = 1; i <= own.Extent(); i++)
      if (!corners.Add(own(i))) return {};
  }
  return parts;
}

// Changes whenever somebody changes the solid itself or turns it inside out. Tolerances and the images of edges on
// faces don't count: the kernel adapts them also where it only reads.
size_t PrintOf(const TopoDS_Shape& solid) {
  std::ostringstream bytes;
  BinTools_OStream out(bytes);
  const TopTools_IndexedMapOfShape cells = CellsIn(solid);
  for (int i = 1; i <= cells.Extent(); i++) {
    const TopoDS_Shape& cell = cells(i);
    // Addresses go into the print, so it means something only while the program runs.
    bytes << cell.TShape().get() << cell.Orientation();
    double first, last;
    if (cell.ShapeType() == TopAbs_VERTEX) {
      out << BRep_Tool::Pnt(TopoDS::Vertex(cell));
    } else if (cell.ShapeType() == TopAbs_FACE) {
      BinTools_SurfaceSet::WriteSurface(BRep_Tool::Surface(TopoDS::Face(cell)), out);
    } else if (cell.ShapeType() == TopAbs_EDGE) {
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(cell), first, last);
      if (!curve.IsNull()) BinTools_CurveSet::WriteCurve(curve, out << first << last);
    }
  }
  return std::hash<std::string>()(bytes.str());
}

void TakeOver(const TopoDS_Shape& solid, const BRepTools_History& from, BRepTools_History& to) {
  const TopTools_IndexedMapOfShape cells = CellsIn(solid);
  for (int i = 1; i <= cells.Extent(); i++) {
    // The history takes no wires or shells. Generated cells are not carried over, just changed and
    // removed ones.
    if (!BRepTools_History::IsSupportedType(cells(i))) continue;
    for (const TopoDS_Shape& image : from.Modified(cells(i))) to.AddModified(cells(i), image);
    if (from.IsRemoved(cells(i))) to.Remove(cells(i));
  }
}

}  // namespace

KernelResult KnownForms::Recall(const TopoDS_Shape& given) const {
  KernelResult result{given};
  if (given.IsNull() || _Forms.IsEmpty()) return result;
  std::vector<TopoDS_Shape> parts = PartsOf(given);
  bool isAny = false;
  for (TopoDS_Shape& part : parts) {
    const Form* const known = _Forms.Seek(part);
    // The map finds a solid whichever way it is oriented; the print tells a reversed one apart.
    if (!known || known->print != PrintOf(part)) continue;
    TakeOver(part, *known->ordered.history, *result.history);
    part = known->ordered.shape;
    isAny = true;
  }
  // A lone solid comes back as a solid. Anything else becomes one flat compound, even if the given
  // one was nested.
  if (isAny) result.shape = given.ShapeType() == TopAbs_SOLID ? parts.front() : CompoundOf(parts);
  return result;
}

void KnownForms::Remember(const TopoDS_Shape& given, const KernelResult& ordered) {
  if (given.IsNull() || ordered.shape.IsSame(given)) return;
  TopTools_IndexedDataMapOfShapeListOfShape solidsOf;
  TopExp::MapShapesAndUniqueAncestors(ordered.shape, TopAbs_FACE, TopAbs_SOLID, solidsOf);
  for (const TopoDS_Shape& part : PartsOf(given)) {
    if (part.ShapeType() != TopAbs_SOLID) continue;
    // The form of a solid is found through its faces: the first image leads to the solid that
    // holds it.
    const std::vector<TopoDS_Face> faces = ImagesOf(FacesIn(part), *ordered.history);
    const TopTools_ListOfShape* const solids = faces.empty() ? nullptr : solidsOf.Seek(faces.front());
    // A face between two solids does not tell which of them is meant, so nothing is filed then.
    if (!solids || solids->Extent() != 1 || solids->First().IsSame(part)) continue;
    const Form* const known = _Forms.Seek(part);
    if (known && known->ordered.shape.IsSame(solids->First())) continue;
    KernelResult own{solids->First()};
    TakeOver(part, *ordered.history, *own.history);
    _Forms.Bind(part, {own, PrintOf(part)});
  }
}

void KnownForms::Forget(const std::function<bool(const TopoDS_Shape&)>& isInUse) {
  // A form without faces goes, too, as none of them is in use.
  ForgetIdle(_Forms,
             [&](const auto& each) { return std::ranges::none_of(FacesIn(each.Value().ordered.shape), isInUse); });
}

}  // namespace kernel
