#pragma once
#include <utility>
#include <vector>

#include "ZavManifold.h"
#include "ZavPersistentCell.h"

class ZavJexAdvancedStampFollower;
class ZavRiloBoneFollower;
class ZavRiloDraftFollower;
class ZavRiloHierarchicalGroupFollower;
class ZavRiloKeepTopFollower;
class ZavRiloOffsetFollower;
class ZavRiloPatternFollower;

// Remembers one feature that was taken off a body until it is put back: the bodies with and without it, who took it
// off, and afterwards what stands for it. The infrastructure of the edit keeps followers under the number of the
// operator that made them.
class ZavRiloContextualFeatureFollower : public ZavHoxVirtual {
 public:
  ZavRiloContextualFeatureFollower(ZavPersistentBody* withFeature, ZavPersistentCellInfra* infra,
                                   ZavPersistentBody* withoutFeature = nullptr)
      : _Infra(infra), _WithFeature(withFeature), _WithoutFeature(withoutFeature) {}

  // One feature will stand for both: what the other one remembers is added here.
  virtual void Merge(ZavRiloContextualFeatureFollower& other);
  virtual void RemovePersistentCell(const ZavPersistentCell* cell);  // the cell is about to be deleted

  // Each null when it is of another kind.
  virtual ZavRiloBoneFollower* GetAsBoneFollower() { return nullptr; }
  virtual ZavRiloPatternFollower* GetAsPatternFollower() { return nullptr; }
  virtual ZavRiloOffsetFollower* GetAsOffsetFollower() { return nullptr; }
  virtual ZavRiloHierarchicalGroupFollower* GetAsGroupFollower() { return nullptr; }
  virtual ZavRiloHierarchicalGroupFollower* GetAsHierarchicalGroupFollower() { return nullptr; }
  virtual ZavRiloDraftFollower* GetAsDraftFollower() { return nullptr; }
  virtual ZavJexAdvancedStampFollower* GetAsAdvancedStampFollower() { return nullptr; }
  virtual ZavRiloKeepTopFollower* GetAsKeepTopFollower() { return nullptr; }

  ZavPersistentCellInfra* GetPersistentInfra() const { return _Infra; }
  int GetNumOperatorIdForFollowers() const { return _NumOperatorId; }
  void SetNumOperatorIdForFollowers(int number) { _NumOperatorId = number; }

  ZavPersistentBody* GetInitialPersistentBodyWithContextualFeature() const { return _WithFeature; }
  ZavPersistentBody* GetInitialPersistentBodyWithoutContextualFeature() const { return _WithoutFeature; }
  ZavBody* GetInitialBodyWithContextualFeature() const { return _WithFeature ? _WithFeature->GetBody() : nullptr; }
  ZavBody* GetInitialBodyWithoutContextualFeature() const {
    return _WithoutFeature ? _WithoutFeature->GetBody() : nullptr;
  }
  void SetInitialBodyWithoutContextualFeature(ZavPersistentBody* body) { _WithoutFeature = body; }

  // The faces that asked for the removal.
  void SetSelectedPersistentFaces(const ZavListPtrZavPersistentFace& faces) { _SelectedFaces = faces; }
  void GetSelectedPersistentFaces(ZavListPtrZavPersistentFace& faces) const { faces = _SelectedFaces; }

  // Features that stand for it since the redo; in a later body those on the images of their faces.
  void AppendCreatedDeclarativeManifold(ZavDeclarativeManifold* feature, ZavPersistentBody* body);
  void GetCreatedDeclarativeManifoldsInContainer(ZavPersistentBody* body,
                                                 ZavListPtrZavDeclarativeManifold& features) const;

  // Whoever must know whether the feature came back marks its follower before the redo.
  bool IsMarked() const { return _Marked; }
  void SetMarked(bool marked) { _Marked = marked; }
  bool GetRedoStatus() const { return _Redone; }
  void SetRedoStatus(bool redone) { _Redone = redone; }

  // It came off for good; who puts others back still needs to know of it.
  bool IsErased() const { return _Erased; }
  void SetErased() { _Erased = true; }

  // Which of the features that came off together was built first; those of one rank in one go. -1: nobody knows yet.
  int GetBuildRank() const { return _BuildRank; }
  void SetBuildRank(int rank) { _BuildRank = rank; }

 private:
  ZavPersistentCellInfra* _Infra;
  ZavPersistentBody* _WithFeature;
  ZavPersistentBody* _WithoutFeature;
  ZavListPtrZavPersistentFace _SelectedFaces;
  std::vector<std::pair<ZavPersistentBody*, ZavListPtrZavPersistentFace>> _Created;  // one entry a feature
  int _NumOperatorId = 0, _BuildRank = -1;
  bool _Marked = false, _Redone = false, _Erased = false;
};
