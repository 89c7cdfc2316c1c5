#include "ZavTopRepeatFaces.h"

#include <algorithm>

#include "OperatorKernel.h"
#include "SweepFacesKernel.h"
#include "ZavMathKernel.h"

// The journal names all copies of a face together. Each gets an item of its own, with the number of its place, from 1.
static void NumberCopies(ZavHoxJournalList& journal, const ZavListPtrZavFace& faces,
                         const std::vector<ZavMathTransformation>& places) {
  std::vector<ZavHoxJournalItem*> items;
  for (ZavHoxJournalItem* item = journal.Next(nullptr); item; item = journal.Next(item)) items.push_back(item);
  for (ZavHoxJournalItem* item : items) {
    ZavFace* face = item->GetFirstObjs().Size() == 1 ? ZavCast<ZavFace>(item->GetFirstObjs()[1]) : nullptr;
    if (item->GetType() != ZavJournal_Creation || !faces.Contains(face)) continue;
    const ZavMathPoint start = face->GetInnerPoint();
    for (ZavGeometry* last : item->GetLastObjs()) {
      const auto* copy = ZavCast<ZavFace>(last);
      if (!copy) continue;
      const ZavMathPoint there = copy->GetInnerPoint();
      const auto nearest = std::min_element(places.begin(), places.end(), [&](const auto& a, const auto& b) {
        return (a * start).DistanceTo(there) < (b * start).DistanceTo(there);
      });
      journal.Report(ZavJournal_Creation, {face}, {last}, static_cast<int>(nearest - places.begin()) + 1);
    }
    journal.RemoveReport(item);
  }
}

ZavBody* ZavTopRepeatFaces::Compute() {
  ZavBody* result = ZavRunAlgorithm(*this, {_Body}, "RepeatFaces", "TopOpIntBadTopology", [&] {
    std::vector<gp_Trsf> places;
    for (const ZavMathTransformation& place : _Places) places.push_back(KernelTransformation(place));
    return RepeatFaces(ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Faces), places);
  });
  if (result && GetJournal()) NumberCopies(*GetJournal(), _Faces, _Places);
  return result;
}
