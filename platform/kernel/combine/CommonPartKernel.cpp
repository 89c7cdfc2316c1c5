/*
 * Finds where two shapes meet, trying the highest dimension first. Shapes whose boxes lie apart
 * are dismissed at once. Two solids are intersected; when that leaves no volume, or one of the
 * shapes is no solid, Contact cuts both against each other and looks for cells that the two then
 * share.
 */
#include "CommonPartKernel.h"

#include <BRepAlgoAPI_BuilderAlgo.hxx>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "OutcomeKernel.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

// Everything that a shape consists of once the other one has cut it.
TopTools_IndexedMapOfShape PartsOf(const TopoDS_Shape& shape, const KernelImages& images) {
  TopTools_IndexedMapOfShape cells, parts;
  TopExp::MapShapes(shape, cells);
  for (int i = 1; i <= cells.Extent(); i++) {
    if (!BRepTools_History::IsSupportedType(cells(i))) continue;
    const TopTools_ListOfShape modified = images.modified(cells(i));
    for (const TopoDS_Shape& image : modified) TopExp::MapShapes(image, parts);
    // A cell without images was not cut and stands for itself; without this line an untouched face
    // or edge would be missing from the comparison.
    if (modified.IsEmpty()) TopExp::MapShapes(cells(i), parts);
  }
  return parts;
}

KernelResult Contact(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  const TopTools_ListOfShape sheets = a.ShapeType() == TopAbs_SOLID ? SheetsOf(b) : TopTools_ListOfShape();
  // Crossings are prepared beforehand only for a solid against a single sheet; otherwise, or when
  // none come back, the builder finds them itself.
  const bool isCut = sheets.Extent() == 1 && !TopExp_Explorer(b, TopAbs_SOLID).More();
  const auto crossings = isCut ? CrossingsOf(a, sheets.First()) : nullptr;
  const auto maker =
      crossings ? std::make_unique<BRepAlgoAPI_BuilderAlgo>(*crossings) : std::make_unique<BRepAlgoAPI_BuilderAlgo>();
  BRepAlgoAPI_BuilderAlgo& fuse = *maker;
  fuse.SetArguments(ListOf({a, isCut ? sheets.First() : b}));
  fuse.SetNonDestructive(Standard_True);
  BuildInTime(fuse);
  if (fuse.HasErrors()) throw KernelFailure("the bodies cannot be compared", {a, b});
  const KernelImages images = ImagesOf(fuse);
  const TopTools_IndexedMapOfShape partsOfA = PartsOf(a, images), partsOfB = PartsOf(b, images);

  // Stopping at the first type with a match keeps lower cells out: two boxes that share a square
  // give one face, not its four edges as well. Contains ignores orientation, so a face used from
  // opposite sides still matches.
  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) {
    std::vector<TopoDS_Shape> common;
    for (int i = 1; i <= partsOfA.Extent(); i++)
      if (partsOfA(i).ShapeType() == type && partsOfB.Contains(partsOfA(i))) common.push_back(partsOfA(i));
    if (!common.empty()) return OutcomeOf({a, b}, CompoundOf(common), images);
  }
  return {};
}

}  // namespace

KernelResult CommonPart(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  CheckGiven({a, b});
  Bnd_Box boxOfA = BoxOf(a), boxOfB = BoxOf(b);
  // Enlarging one box is enough to let shapes through that only touch.
  boxOfA.Enlarge(LengthTolerance);
  if (boxOfA.IsOut(boxOfB)) return {};
  const auto compare = [&]() -> KernelResult {
    if (!Lumps(a).empty() && !Lumps(b).empty() && Lumps(a).front().ShapeType() == TopAbs_SOLID &&
        Lumps(b).front().ShapeType() == TopAbs_SOLID) {
      KernelResult volumes = Boolean(BooleanKind::Intersection, a, b);
      if (volumes.shape.NbChildren() > 0) return volumes;
    }
    return Contact(a, b);
  };
  return (WorkTask("CommonPart") << a << b).Answer([&] {
    return Guarded("the bodies cannot be compared", {a, b}, compare);
  });
}

}  // namespace kernel
