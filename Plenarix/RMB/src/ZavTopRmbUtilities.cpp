/*
 * Paints faces or edges in debug colours, then packs them into a new named body. Faces find their
 * colour through a group number that points into parallel red, green and blue tables, while edges
 * share one colour from a fixed palette. For faces, a journal is also filled from the new body and
 * a reference body.
 */
#include "ZavTopRmbUtilities.h"

#include <iterator>

#include "ZavBody.h"
#include "ZavCXTools.h"
#include "ZavHoxJournalList.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopOpIntError.h"

const ZavHoxDebug::Color* ZavTopRmbUtilities::GetColor(int index) {
  static constexpr ZavHoxDebug::Color colors[] = {{0, 0, 0},   {15, 15, 15}, {12, 12, 12}, {9, 9, 9},   {0, 0, 15},
                                                  {0, 10, 15}, {0, 15, 15},  {10, 15, 15}, {0, 10, 0},  {0, 15, 0},
                                                  {15, 15, 7}, {15, 15, 0},  {15, 13, 4},  {15, 10, 0}, {15, 0, 0},
                                                  {15, 5, 15}, {15, 0, 12}};
  // Numbers start at 1: 15 gives {15, 0, 0}, while 0 or 18 gives null, which CreateEdgeBody takes
  // as no colouring. The table is static, so the pointer stays valid after the return.
  return index >= 1 && index <= static_cast<int>(std::size(colors)) ? &colors[index - 1] : nullptr;
}

void ZavTopRmbUtilities::CreateResult_c(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                                        const ZavBody* reference, const ZavUnicodeString& name,
                                        const ZavListPtrZavFace& faces, const ZavRawCollint& groups,
                                        const ZavRawCollint& red, const ZavRawCollint& green, const ZavRawCollint& blue,
                                        ZavBody*& body, std::unique_ptr<ZavHoxJournalList>& journal) {
  const auto require = [](bool fits) {
    if (!fits) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  };
  // Checked before the outputs are cleared, so bad input throws with body and journal untouched.
  require(groups.Size() == faces.Size() && green.Size() == red.Size() && blue.Size() == red.Size());
  // Each group number serves below as an index from 1 into the colour tables.
  for (const int group : groups) require(group >= 1 && group <= red.Size());
  body = nullptr, journal.reset();
  // Group 2 takes the second entry of each table; a negative red leaves the face uncoloured.
  for (int i = 1; i <= faces.Size(); ++i)
    if (red[groups[i]] >= 0) ZavHoxDebug::PutColor(faces[i], red[groups[i]], green[groups[i]], blue[groups[i]]);
  body = ZavPersistentUtilities(factory, configuration).CreateBodyFromCellPack(faces);
  body->SetName(name.ToStdString());
  ZavHoxOutput::GetOut() << "\nZavTopRmbUtilities::CreateResult_c - avec " << body->GetNbDomains() << " domaines\n";

  journal = std::make_unique<ZavHoxJournalList>(configuration);
  ZavRiloShapeUtilities::ReportExtract(body, reference, *journal);
}

ZavBody* ZavTopRmbUtilities::CreateEdgeBody(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                                            const ZavUnicodeString& name, const ZavListPtrZavEdge& edges, int color) {
  if (const ZavHoxDebug::Color* put = GetColor(color))
    for (ZavEdge* edge : edges) ZavHoxDebug::PutColor(edge, put->red, put->green, put->blue);
  ZavBody* body = ZavPersistentUtilities(factory, configuration).CreateBodyFromCellPack(edges);
  body->SetName(name.ToStdString());
  return body;
}
