#include "ZavWholeShape.h"

#include "FaceGraph.h"
#include "GainKernel.h"
#include "OwnErrors.h"
#include "WholeFacesKernel.h"
#include "ZavGeoFactoryKernel.h"

static KernelResult WholeFacesOf(const ZavBody& body) {
  const TopTools_DataMapOfShapeShape& known = body.GetFactory()->GetKernel().given;
  std::vector<GivenFace> given;
  for (const TopoDS_Face& face : FacesIn(ZavShapeOf(body)))
    if (IsFlat(face)) given.push_back({face, known.IsBound(face) ? TopoDS::Face(known.Find(face)) : face});
  return WithOwnErrors([&] { return WholeFaces(ZavShapeOf(body), given); });
}

ZavWholeShape::ZavWholeShape(const ZavBody& body) : _Body(body), _Whole(WholeFacesOf(body)) {}

std::vector<TopoDS_Face> ZavWholeShape::Modified(const ZavListPtrZavGeometry& cells) const {
  std::vector<TopoDS_Face> faces;
  for (const ZavGeometry* cell : cells)
    if (const auto* face = dynamic_cast<const ZavFace*>(cell); face && _Body.Contains(face))
      faces.push_back(ZavFaceOf(*face));
  return ImagesOf(faces, *_Whole.history);
}

std::vector<TopoDS_Face> ZavWholeShape::Modified(const TopoDS_Face& given, const ZavHoxJournalList* edits) const {
  ZavListPtrZavGeometry cells;
  for (ZavCell* cell : _Body.GetFactory()->GetKernel().FindCells(given)) {
    cells.Append(cell);  // unless the journal names it, it is the same one
    if (edits) edits->FindLasts(cell, cells);
  }
  return Modified(cells);
}
