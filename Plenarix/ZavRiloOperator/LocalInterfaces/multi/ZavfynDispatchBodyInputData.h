#pragma once
#include <array>
#include <memory>

#include "ZavBody.h"
#include "ZavHoxJournalList.h"

class ZavfynPersistentContext;
class ZavMathPlane;
class ZavMathStream;
class ZavRiloShapeBodySystem;
class ZavSoftwareConfiguration;
class ZavWumBaseServices;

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

  // --- What the journal says of the result ----------------------------------------------------------------------
  bool IsOnlyCreation() const;                              // nothing of the inputs is in it
  bool IsCreationVsModifyOrder() const;                     // more was created than modified
  bool IsModifyVsCreationOrder() const;                     // the other way
  int CopyCMJournalInto(ZavHoxJournalList* journal) const;  // 1 when there was nothing to copy, else 0
  // Tells of the inputs that were used as they are and went into domains of another dimension. Null without any.
  std::unique_ptr<ZavHoxJournalList> CreateNoCopyBodiesJournal(ZavSoftwareConfiguration* configuration) const;

  // --- Cells that an absorption or a loss of dimension left behind ----------------------------------------------
  void ComputeNoCopyAbsorption(ZavListPtrZavCell& cells) const;  // leaves them when domains changed their dimension
  bool FindDimensionDecrease(ZavListPtrZavCell& cells) const;    // false when the result is as high as the inputs
  // Looks at inputs as high as the result only when the caller says so: it knows whether copies were erased.
  bool FindLogicalAbsorption(ZavfynPersistentContext& context, ZavListPtrZavCell& cells,
                             bool alsoSameDimension = true) const;

  // The body of a system that such cells are to be erased from; null without cells.
  ZavBody* ChooseRemovalDimension(const ZavListPtrZavCell& cells, const ZavRiloShapeBodySystem& system) const;
  // Erases them there, and after a mirroring also what lies opposite to them; the rest takes the body's place in the
  // system, which stays as it is when they cannot go.
  void RunRemoveCells(ZavfynPersistentContext& context, const ZavListPtrZavCell& cells, ZavRiloShapeBodySystem& system,
                      bool forgetDeletions);
  // The shells that became volumes. False without any.
  bool RemoveAbsorbedDomains(ZavfynPersistentContext& context, ZavRiloShapeBodySystem& system);
  const ZavHoxJournalList* GetRemovalJournal() const {
    return _RemovalJournal.get();
  }  // of the last removal; may be null

  // Closed shells of the result, and shells that close together, become volumes; a warning tells so. The result stays
  // when there are none, and when they cannot be closed.
  void CreateVolumeWithClosedShell(ZavfynPersistentContext& context);

  // A result that is new on one side of a mirror comes to the other side, too, where the inputs have both sides of what
  // it was made of. Results with patterns stay as they are.
  void RunMirror(ZavfynPersistentContext& context, const ZavWumBaseServices* services);

  void Dump(ZavHoxOutput& output, int index = 0) const;
  // A record keeps the result as it was first given.
  void Stream(ZavMathStream& stream) const;
  void UnStream(ZavMathStream& stream, const ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration);

 private:
  ZavListPtrZavBody GetInputs() const;
  ZavListPtrZavBody GetConcernedInputs() const;
  void AddMirroredCopy(ZavfynPersistentContext& context, const ZavMathPlane& mirror);
  void FilterCellsAgainstResult(ZavfynPersistentContext& context, ZavListPtrZavCell& cells) const;

  ZavListPtrZavBody _Copied, _NotCopied;
  ZavBody *_Result = nullptr, *_RecordedResult = nullptr;
  std::unique_ptr<ZavHoxJournalList> _Journal, _RemovalJournal;
  ZavListPtrZavDomain _ClosedShells;             // that became volumes
  const ZavWumBaseServices* _Mirrors = nullptr;  // of the last mirroring; the caller's
};
