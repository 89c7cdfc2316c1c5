#include "ZavTopRepeatFaces.h"

#include <algorithm>
#include <limits>

#include "OperatorKernel.h"
#include "SweepFacesKernel.h"
#include "ZavMathKernel.h"

// The journal names all copies of a face together, and several faces where a copy grew out of pieces of them. Each copy
// gets an item of its own, with the face that it looks like and the number of its place, from 1.
static void NumberCopies(ZavHoxJournalList& journal, const ZavListPtrZavFace& faces,
                         const std::vector<ZavMathTransformation>& places) {
  std::vector<ZavHoxJournalItem*> items;
  for (ZavHoxJournalItem* item = journal.Next(nullptr); item; item = journal.Next(item)) items.push_back(item);
  std::vector<std::pair<ZavFace*, ZavListPtrZavFace>> copies;  // with what they may be copies of
  for (ZavHoxJournalItem* item : items) {
    if (item->GetType() != ZavJournal_Creation) continue;
    ZavListPtrZavFace origins;
    for (ZavGeometry* first : item->GetFirstObjs()) origins.Append(ZavCast<ZavFace>(first));
    if (origins.IsEmpty() || !origins.Difference(faces).IsEmpty()) continue;
    for (ZavGeometry* last : item->GetLastObjs()) {
      ZavFace* copy = ZavCast<ZavFace>(last);
      if (!copy) continue;
      const auto known = std::find_if(copies.begin(), copies.end(), [&](auto& each) { return each.first == copy; });
      (known == copies.end() ? copies.emplace_back(copy, ZavListPtrZavFace()) : *known).second.AppendIfAbsent(origins);
    }
    journal.RemoveReport(item);
  }
  for (const auto& [copy, origins] : copies) {
    const ZavMathPoint there = copy->GetInnerPoint();
    double least = std::numeric_limits<double>::max();
    ZavFace* origin = nullptr;
    int number = 0;
    for (ZavFace* face : origins)
      for (size_t i = 0; i < places.size(); ++i)
        if (const double off = (places[i] * face->GetInnerPoint()).DistanceTo(there); off < least)
          least = off, origin = face, number = static_cast<int>(i) + 1;
    journal.Report(ZavJournal_Creation, {origin}, {copy}, number);
  }
}

ZavBody* ZavTopRepeatFaces::Compute() {
  ZavBody* result = ZavRunAlgorithm(*this, {_Body}, "RepeatFaces", "TopOpIntBadTopology", [&] {
    std::vector<gp_Trsf> places;
    for (const ZavMathTransformation& place : _Places) places.push_back(KernelTransformation(place));
    return RepeatFaces(ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Faces), places, _Leave);
  });
  if (result && GetJournal()) NumberCopies(*GetJournal(), _Faces, _Places);
  return result;
}
