/*
 * Builds the whole-face form of a solid once, on construction, and then translates faces into it.
 * A face from outside is first mapped to cells of the factory and followed through the journal;
 * the cells still in the body are then looked up in the history of the result.
 */
#include "ZavWholeShape.h"

#include <unordered_set>

#include "FaceGraph.h"
#include "GainKernel.h"
#include "OwnErrors.h"
#include "WholeFacesKernel.h"
#include "ZavGeoFactoryKernel.h"

static KernelResult WholeFacesOf(const ZavBody& body) {
  const TopTools_DataMapOfShapeShape& known = body.GetFactory()->GetKernel().given;
  std::vector<GivenFace> given;
  // Each flat face is paired with the face it was given as, or with itself if none is recorded.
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

// What a cell became, step by step, and its copies in patterns: of all that grew out of others, these have a number.
static void Follow(ZavGeometry* cell, const ZavHoxJournalList& edits, std::unordered_set<const ZavGeometry*>& seen,
                   ZavListPtrZavGeometry& found) {
  // The set is shared by all starting cells, so a cell reached twice is listed once and a circle
  // in the journal ends.
  if (!seen.insert(cell).second) return;
  found.Append(cell);
  ZavListPtr<ZavHoxJournalItem> reports;
  edits.SearchReportsAbout(cell, reports);
  for (const ZavHoxJournalItem* report : reports) {
    if (!report->GetFirstObjs().Contains(cell)) continue;
    // A creation without a number says only that something grew out of the cell, so it is not
    // followed as the cell itself.
    if (report->GetType() == ZavJournal_Creation && !report->HasInfo()) continue;
    for (ZavGeometry* last : report->GetLastObjs()) Follow(last, edits, seen, found);
  }
}

std::vector<TopoDS_Face> ZavWholeShape::Modified(const TopoDS_Face& given, const ZavHoxJournalList* edits) const {
  ZavListPtrZavGeometry cells;
  std::unordered_set<const ZavGeometry*> seen;
  for (ZavCell* cell : _Body.GetFactory()->GetKernel().FindCells(given))
    edits ? Follow(cell, *edits, seen, cells) : cells.Append(cell);  // which is the same one unless the journal names it
  return Modified(cells);
}
