/*
 * Works out which cells move along with the chosen ones, then splits the outcome over one operator
 * for each part. Callers first give the cells to move or fix, transformations, work bodies, the
 * session and manifold changes. MoveComputation finds the moves, FindMovesIn picks those of one
 * part, and CreateSon builds the operator for it. The Refuse methods stop a run whose result would
 * not match the request, for example when fixed cells are lost or moves are missed.
 */
#pragma once
#include "LinkedRunnerImpl.h"
#include "SharedPtr.h"
#include "VariationalInputs.h"
#include "ZavManifoldModification.h"
#include "ZavRiloShapeModifyFaceImpl.h"

// A declaration is enough, as the class appears here only as a reference; callers that use the
// context need its header.
class ZavfynVariationalTransformCellContext;

// Finds out with the variational manager what moves, and lets a mover of faces in one domain do each domain that holds
// some of it.
class ZavRiloShapeVariationalTransformCellImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  using Move = CellMove;
  using Label = FeatureLabel;
  using Inputs = VariationalInputs;
  using CallingMode = Inputs::CallingMode;

  ZavRiloShapeVariationalTransformCellImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                           ZavSoftwareConfiguration* configuration);
  ZavRiloShapeVariationalTransformCellImpl(ZavGeoFactory* factory, const Bodies& bodies,
                                           ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);
  ZavfynVariationalTransformCellContext& GetCellContext() const;

  void SetCellsToTransform(const ZavListPtrZavCell& cells, const ZavMathTransformation& transformation);
  void SetCellsToFix(const ZavListPtrZavCell& cells, bool ifPossible, CallingMode mode);
  void SetMathTransformation(const ZavMathTransformation& transformation);
  void SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body);
  void AppendOtherTransformation(const Move& move);
  void AppendWorkBody(ZavBody* body, const ZavHoxJournalList* journal);
  void AppendPersistentWorkBody(ZavPersistentBody* body);
  void SetTrackedBodies(const Bodies& inputs, const Bodies& outputs);
  void SetSession(const ZavListPtrZavRiloShapeBodySystem& session);
  // The flag separates requests to remove labels from requests to publish them, which are kept in
  // two lists.
  HRESULT AppendLabels(const ZavListPtrZavDRepLabelRequest& requests, bool remove);
  int AppendChanges(const ZavListPtrZavManifoldModification& changes);
  void GiveInputs(Inputs& inputs, bool isNew);

  // These are plain public members without a setter, so nothing checks them when they are
  // assigned; set them before the run.
  ZavfynRevolPrismData filling;
  bool noTopologicalBuild = false, isoTopologicalBuildOnly = false;
  OwnedBodySystems systems;
  bool impactDetected = false;

  void Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore) override;
  void JustBeforeRunPersistentOperator() override;
  int RunPersistentOperator() override;
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) override;
  void GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) override;

 protected:
  void FillSpecificInputDataWithCellManifoldData() override;
  void CreateSingleOperators() override;
  void AddSelectedCellsInInputList(const ZavListPtrZavCell& cells) override;
  void GetSelectedCells(ZavListPtrZavCell& cells) const override;
  ZavPersistentBody* GetInputPersistentBodyForFirstBodyFollower() override;
  void AddInputBodyFromVariationalImpactList(ZavListPtrZavBody& bodies) const override;
  // Returns 0 without doing anything, because the variational work is already the run of this
  // operator and must not be done twice.
  int RunVariationalBRepUpdate() override { return 0; }  // this is it
  int ApplyDRepLabelRequest() override;

 private:
  void CheckLimits() const;
  void Start();
  void AddSession(int industry);
  LinkedRunner FindRunner(const ZavListPtrZavCell& cells) const;
  void RefuseMixedChanges();
  void MoveComputation();
  void RepeatMoves(std::vector<Move>& moves);
  ZavListPtrZavCell FollowCells(const ZavListPtrZavCell& cells) const;
  void RefuseLostFixedCells();
  void RefuseMissedMoves();

  using Changes = std::vector<SharedPtr<ZavManifoldModification>>;
  // The moves come by value and for one part only, so a son can be given them without touching
  // _Others.
  std::vector<Move> FindMovesIn(int part) const;
  // Returns a new vector that shares its entries with _Changes. Taking entries out of it leaves
  // _Changes complete, but altering an entry alters it in both.
  Changes GetChanges() const;
  // The list is passed by reference and can shrink from one part to the next, so hand the same one
  // to each call.
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(int part, Changes& left);
  std::unique_ptr<ZavRiloShapeOperator> CreateMover(ZavPersistentBody* body, const std::vector<Move>& moves,
                                                    bool isFromNonManifold);

  // SetCellsToFix is the one setter that takes a mode; without it the mode stays MoveCell.
  CallingMode _CallingMode = Inputs::MoveCell;
  ZavListPtrZavCell _CellsToTransform, _CellsToFix;
  bool _FixOnlyIfPossible = false;
  // Belongs to _CellsToTransform alone; each entry of _Others brings its own.
  ZavMathTransformation _Transformation;
  std::vector<Move> _Others;
  ZavPersistentBody *_WorkBody = nullptr, *_WorkSource = nullptr;  // the source: the input, not yet described anew
  // Stays empty for a work body given through AppendPersistentWorkBody, which takes no journal.
  std::shared_ptr<ZavHoxJournalList> _WorkJournal;
  // Pairs hold the earlier body first. With inputs A, B and outputs C, D they are (A, C) and (B,
  // D), so the order of both lists matters.
  std::vector<std::pair<ZavPersistentBody*, ZavPersistentBody*>> _Tracked;  // earlier bodies, and what they became
  // A vector does not keep a body from standing here twice, and finding one means going through
  // the entries.
  std::vector<std::pair<ZavBody*, LinkedRunner>> _Runners;                  // that callers have linked to bodies
  // Shared pointers keep the requests alive after the caller's list is gone.
  std::vector<SharedPtr<ZavDRepLabelRequest>> _Publish, _Remove;
  Changes _Changes;
};
