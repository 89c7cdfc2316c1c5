#include "ZavfynDispatchBodyInputData.h"

#include <algorithm>

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynJournalUtil.h"

namespace {

using Counts = std::array<int, 4>;

Counts CountDomains(const ZavListPtrZavBody& bodies) {
  Counts counts{};
  for (int dimension = 0; dimension <= 3; ++dimension) {
    ZavListPtrZavDomain domains;
    for (const ZavBody* body : bodies)
      if (body) body->GetDomains(dimension, dimension, domains);
    counts[dimension] = domains.Size();
  }
  return counts;
}

void GetHighest(const Counts& counts, int* dimension) {
  for (int i = 0; dimension && i <= 3; ++i)
    if (counts[i]) *dimension = i;
}

const char Rule[] = "  ---------------------  ---------------------\n";

void DumpBodies(ZavHoxOutput& output, const char* title, const ZavListPtrZavBody& bodies) {
  output << Rule << "  " << title << "\n";
  for (const ZavBody* body : bodies) output << "    tag " << (body ? body->GetTag() : 0) << "\n";
}

}  // namespace

ZavBody* ZavfynDispatchBodyInputData::GetBodyForOperatorConstructor() const {
  ZavListPtrZavBody candidates{_Result};
  candidates.Append(_Copied);
  candidates.Append(_NotCopied);
  candidates.RemoveNulls();
  return candidates.IsEmpty() ? nullptr : candidates[1];
}

ZavListPtrZavBody ZavfynDispatchBodyInputData::GetInputs() const {
  ZavListPtrZavBody inputs = _Copied;
  inputs.Append(_NotCopied);
  inputs.RemoveNulls();
  return inputs;
}

// Of several inputs, those of the dimension in which the journal deleted cells count only when they held one of them,
// and those of other dimensions not at all.
ZavListPtrZavBody ZavfynDispatchBodyInputData::GetConcernedInputs() const {
  const ZavListPtrZavBody inputs = GetInputs();
  ZavListPtrZavCell deleted;
  if (inputs.Size() > 1) ZavfynJournalUtil::OriginalCellListFromDeletion(_Journal.get(), deleted);
  if (deleted.IsEmpty()) return inputs;

  const auto byDimension = [](const ZavCell* a, const ZavCell* b) { return a->GetDimension() < b->GetDimension(); };
  const auto [low, high] = std::minmax_element(deleted.begin(), deleted.end(), byDimension);
  const int highest = (*high)->GetDimension();
  const bool onlyFaces = (*low)->GetDimension() == 2 && highest == 2;
  ZavListPtrZavBody concerned;
  for (ZavBody* body : inputs) {
    const int dimension = body->GetHighestDimension();
    const auto isHeld = [&](const ZavCell* cell) { return body->Contains(cell); };
    if (dimension != highest && !(onlyFaces && dimension == 3)) continue;
    if (dimension == 0 || std::any_of(deleted.begin(), deleted.end(), isHeld)) concerned.Append(body);
  }
  return concerned;
}

bool ZavfynDispatchBodyInputData::CompareNbDomainsByDimension(int* highestInput, int* highestResult) const {
  const Counts before = CountDomains(GetConcernedInputs()), after = CountDomains({_Result});
  GetHighest(before, highestInput);
  GetHighest(after, highestResult);
  for (int i = 0; i < 3; ++i)
    if ((after[i] - before[i]) * (after[i + 1] - before[i + 1]) < 0) return true;
  return false;
}

void ZavfynDispatchBodyInputData::Dump(ZavHoxOutput& output, int index) const {
  output << "\n" << Rule << "  LiveShapeDispatchBodyInputData";
  if (index) output << "[" << index << "]";
  output << "\n";
  DumpBodies(output, "CopyInpyBodies", _Copied);
  DumpBodies(output, "NoCopyInpyBodies", _NotCopied);
  output << Rule << "  ResultBody = tag" << (_Result ? _Result->GetTag() : 0) << "\n" << Rule << "  _CMJournal\n";
  if (_Journal) _Journal->Dump(output);
}

void ZavfynDispatchBodyInputData::Stream(ZavMathStream& stream) const {
  stream.WriteShort(1, "version");
  stream.WriteObjects(_Copied);
  stream.WriteObjects(_NotCopied);
  stream.WriteObject(_RecordedResult);
  ZavfynBodyUtil::StreamJournal(stream, _Journal.get());
}

void ZavfynDispatchBodyInputData::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory,
                                           ZavSoftwareConfiguration* configuration) {
  short version = -1;
  stream.ReadShort(version, "version");
  if (version != 0 && version != 1) ZAV_THROW(InvalidInternalData);
  _Copied.RemoveAll(), _NotCopied.RemoveAll();
  stream.ReadObjects(factory, _Copied);
  stream.ReadObjects(factory, _NotCopied);
  _Result = _RecordedResult = stream.ReadObject<ZavBody>(factory);
  _Journal = ZavfynBodyUtil::UnStreamJournal(stream, &factory, configuration);
}
