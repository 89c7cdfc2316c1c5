#pragma once
#include <array>
#include <memory>

#include "ZavBody.h"
#include "ZavHoxJournalList.h"

class ZavMathStream;
class ZavSoftwareConfiguration;

// What an edit of several bodies made of one group of them: its input bodies, copied for the edit or used as they are,
// the result and the journal of cell manifolds between them. Bodies stay their factory's.
class ZavfynDispatchBodyInputData : public ZavHoxVirtual {
 public:
  ZavfynDispatchBodyInputData() = default;  // to be read
  ZavfynDispatchBodyInputData(const ZavListPtrZavBody& copied, const ZavListPtrZavBody& notCopied, ZavBody* result,
                              std::unique_ptr<ZavHoxJournalList> journal)
      : _Copied(copied),
        _NotCopied(notCopied),
        _Result(result),
        _RecordedResult(result),
        _Journal(std::move(journal)) {}

  const ZavListPtrZavBody& GetCopiedBodies() const { return _Copied; }
  const ZavListPtrZavBody& GetNotCopiedBodies() const { return _NotCopied; }
  ZavBody* GetResultBody() const { return _Result; }
  void SetResultBody(ZavBody* body) { _Result = body; }
  ZavHoxJournalList* GetJournal() const { return _Journal.get(); }
  ZavBody* GetBodyForOperatorConstructor() const;  // the result, else the first input; null without any

  // True when domains passed from one dimension to the next: a closed skin became a volume. Of inputs that a deletion
  // could concern, and of the result, gives the highest dimension; an output that is null, or a side without domains,
  // stays out.
  bool CompareNbDomainsByDimension(int* highestInput, int* highestResult) const;
  bool IsResultMixedDimension() const { return _Result && _Result->IsMixedDimension(); }

  void Dump(ZavHoxOutput& output, int index = 0) const;
  // A record keeps the result as it was first given.
  void Stream(ZavMathStream& stream) const;
  void UnStream(ZavMathStream& stream, const ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration);

 private:
  ZavListPtrZavBody GetConcernedInputs() const;

  ZavListPtrZavBody _Copied, _NotCopied;
  ZavBody *_Result = nullptr, *_RecordedResult = nullptr;
  std::unique_ptr<ZavHoxJournalList> _Journal;
};
