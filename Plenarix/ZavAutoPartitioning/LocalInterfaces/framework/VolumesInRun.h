#pragma once
// What operators do with single volumes of a partition as a part of their own run.

#include "ZavfynAPSweepableBody.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynSweepableElementsHunterOpe.h"

// While it lives, the elements ask this run whether the caller wants to stop.
class BorrowedElements {
 public:
  BorrowedElements(ZavfynSweepableElementContext& elements, ZavPersistentExtTopOperator* by) : _Elements(elements) {
    _Elements.SetOperator(by);
  }
  ~BorrowedElements() { _Elements.SetOperator(nullptr); }
  BorrowedElements(const BorrowedElements&) = delete;
  ZavfynSweepableElementContext& Get() const { return _Elements; }

 private:
  ZavfynSweepableElementContext& _Elements;
};

// Null when the caller stopped it, or when a volume without fillets was asked for them.
std::unique_ptr<ZavfynSweepableElementContext> HuntElements(
    ZavfynAnalysisImpl& run, ZavPersistentBody& volume,
    ZavfynAutoPartitioningDefeaturingMode mode = ZavfynAutoPartitioningDefeaturingMode::None);

// What an operator records of its volume: the elements, or empty ones while it has none.
std::shared_ptr<ZavfynSweepableElementContext> GetElementsToRecord(const ZavfynAnalysisImpl& run,
                                                                   ZavfynSweepableElementContext* elements);

using SweepableBodies = std::vector<std::unique_ptr<ZavfynAPSweepableBody>>;
ZavListPtrZavfynAPSweepableBody PointersTo(const SweepableBodies& volumes);

// The volume of a partition that was taken out as a body of its own, which may have made another object of it. Null
// when there is none.
ZavCell* FindVolume(const ZavBody& partition, const ZavBody& alone);

// What each of the volumes that a cut replaced became, among those that it made.
std::vector<ZavListPtrZavCell> FindPieces(const ZavListPtrZavCell& replaced, const ZavListPtrZavCell& made);

// Finds all directions of a volume, with what the others of its partition print on it. Null when the caller stopped it.
std::unique_ptr<ZavfynAPSweepableBody> JudgeVolume(ZavfynAnalysisImpl& run, ZavPersistentBody& partition,
                                                   ZavPersistentBody& volume, ZavListPtrZavPersistentBody others,
                                                   ZavfynSweepableElementContext* elements = nullptr);

// Lets the volumes agree on their directions. Where not all can be swept together, the larger ones keep theirs;
// `inconsistent` are faces across which one lost its last direction.
SweepableBodies AgreeOnDirections(ZavfynAnalysisImpl& run, ZavPersistentBody& partition,
                                  const ZavListPtrZavfynAPSweepableBody& volumes, ZavListPtrZavFace& inconsistent);

// A copy with a grade for every direction. A short border made of the ignored edges alone does no harm. Null when it
// failed.
std::unique_ptr<ZavfynAPSweepableBody> GradeVolume(ZavfynAnalysisImpl& run, const ZavfynAPSweepableBody& volume,
                                                   const ZavEdgeHashTable& ignored = {});
