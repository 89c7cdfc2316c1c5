#pragma once
#include <functional>
#include <optional>

#include "Expectation.h"
#include "ZavRiloShapeExtVectorialOperator.h"
#include "ZavfynBodyFollower.h"

class ZavCarriedList;
class ZavRiloMirrorUtilities;
class ZavRiloReplicatorOpe;
class ZavRiloShapeHyperNavigator;
class ZavRiloShapeModifyFaceOperator;
class ZavRiloShapeSingleModifyFaceImpl;

// Implementation base of the direct edits that callers use. It cuts every input body into parts of one domain, lets the
// derived operator make a son for each part, runs the sons one after the other in its own infrastructure and puts their
// results together again: one body for each input body, or one for all when it runs inside a larger edit itself.
//
//   void SomeImpl::CreateSingleOperators() {
//     for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
//       ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
//       ZavListPtrZavFace faces;
//       GetLocalListOfFacesToModify(part, faces);
//       std::unique_ptr<ZavRiloShapeOperator> son;
//       if (!faces.IsEmpty()) son = MakeSon(CreateTopDataForSon(), GetSingleInputPBodyWithLiveCheck(i), faces);
//       AppendInteface(std::move(son), part);
//     }
//   }
class ZavRiloShapeModifyFaceImpl : public ZavRiloShapeExtVectorialOperator {
 public:
  using Bodies = ZavListPtrZavPersistentBody;

  // On plain bodies, in an infrastructure of its own; or on bodies of a larger edit. The selection is given afterwards.
  ZavRiloShapeModifyFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                             ZavSoftwareConfiguration* configuration);
  ZavRiloShapeModifyFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                             ZavRiloInfra& infra);
  ~ZavRiloShapeModifyFaceImpl() override;

  // --- Other bodies with selected cells -------------------------------------------------------------------------
  // Throws once the first run has made its parts: then only a replication adds bodies, and says so.
  void AddSelectedCellsFromBody(const ZavListPtrZavCell& cells, ZavBody* body, bool replicated = false);
  void StoreOtherBodyForMirror(ZavBody* body, const ZavListPtrZavCell& cells);
  void StoreOtherBodyListForMirror(const ZavListPtrZavBody& bodies, const ZavListPtrZavCell& cells);  // in parallel
  // Bodies of the session that hold images of what is edited are edited, too.
  void StoreImagesOnOtherBodies(const ZavListPtrZavCell& images);
  void SetSelectedCellsFromBodyToOtherOperator(ZavRiloShapeModifyFaceOperator& other) const;
  // Null when the body is an input already.
  ZavPersistentBody* AppendInputBodyInPersistentCellInfra(ZavBody* body) {
    return body ? AppendInputBody(body) : nullptr;
  }
  void AppendInputBodyListInPersistentCellInfra(const ZavListPtrZavBody& bodies, Bodies& persistentBodies);
  ZavBody* GetInputBodyFromInputCell(const ZavCell* cell) const;  // the first input when no other body has it
  ZavBody* GetGivenBody(ZavBody* body) const;  // what the caller gave, for the described copy that is edited
  bool IsOnlyOneSelectedInputBody() const { return _OtherBodies.empty(); }
  bool IsOnlyOneInputBody() const;
  bool IsSeveralDomains() const;
  bool IsNonManifold() const;

  // --- Options --------------------------------------------------------------------------------------------------
  // The body is edited as a whole, however many domains it has: where the edit needs it, or because the caller asks.
  // Then domains that share cells are still edited one by one, as these would be lost.
  void SetNoSplitInDomains(bool whole = true) { _SplitInDomains = !whole; }
  void AskForWholeBodies() { _AskedForWholeBodies = true; }
  bool IsAskedForWholeBodies() const { return _AskedForWholeBodies; }
  // Off: features around the edit stay as they are. Default: on.
  void SetAllowRemoveRedoFeature(bool allow) { _AllowRemoveRedoFeature = allow; }
  bool GetAllowRemoveRedoFeature() const { return _AllowRemoveRedoFeature; }
  // Fillets among the selected faces are edited instead of being taken off. Default: off.
  void SetKeepAllSelectedRibbons(bool keep) { _KeepAllSelectedRibbons = keep; }
  void SetWumBaseServices(ZavWumBaseServices* services) override;

  // --- Run ------------------------------------------------------------------------------------------------------
  int RunPersistentOperator() override;
  // Whether any part was edited in a zone only; see the edit of one domain for the declarations.
  bool ThisRunIsLocal() const override;
  void DeclareRunAsLocal(const ZavListPtrZavPersistentFace* faces = nullptr);
  void UnDeclareRunAsLocal();
  void Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore) override;
  void ResetUnifyBodies();
  bool IsOutdatedBody(const ZavBody* body) const override;
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>&) override {}
  void GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const override;
  void CleanResultForMultiRun() override;

  // --- Parts, counted from 1, and their sons --------------------------------------------------------------------
  int GetNbSingleInputPBodies() const { return static_cast<int>(_Parts.size()); }
  ZavPersistentBody* GetSingleInputPBodyWithoutLiveCheck(int i) const { return GetPart(i).input; }
  // The same for who edits it: it gets its declarative representation first.
  ZavPersistentBody* GetSingleInputPBodyWithLiveCheck(int i);
  bool IsFromNonManifoldLump(int i) const { return GetPart(i).touchGroup != 0; }
  ZavRiloShapeOperator* GetSingleOperator(int i) const { return GetPart(i).op.get(); }
  // The faces to modify, or the given ones, that lie on a part; with the numbers that belong to them. Faces of an
  // earlier body are followed from there. A face between two volumes goes along with the side that it is a part of,
  // where edits do that; else it counts only when nothing else is selected.
  void GetLocalListOfFacesToModify(ZavPersistentBody* part, ZavListPtrZavFace& local,
                                   const ZavListPtrZavFace* faces = nullptr, ZavPersistentBody* earlier = nullptr,
                                   const std::vector<int>* numbers = nullptr,
                                   std::vector<int>* localNumbers = nullptr) const;
  // The same, apart for faces that are named on the other side of a wall.
  CommonWalls::Change GetChangeOn(ZavPersistentBody* part, const ZavListPtrZavFace& faces) const;

  // --- What the edit is asked for, and where else that holds ----------------------------------------------------
  // Plain values, which every run completes and takes wherever they hold. Null for edits that repeat something else:
  // these say how many inputs they have, and make the image of one. True when it was new.
  virtual const ZavCarriedList* GetCarriedInputs() const { return nullptr; }
  virtual int GetNbInput() const;
  virtual bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i);
  // Whether the edit changes each instance of a pattern by itself; else the others follow the one that it edits.
  virtual bool NeedPatternReplicator() const { return GetCarriedInputs() != nullptr; }
  // Knows what lies where in the input, the bodies of the session and the body that the edit goes up to.
  const std::shared_ptr<const ZavRiloMirrorUtilities>& GetMirrorUtil();

  // --- Records --------------------------------------------------------------------------------------------------
  void RequireDefinitionOfOtherInputBodies();
  void AddInputBody(ZavBody* body, int type = 32) {  // as it was given: a replay makes its own described copy
    ZavRiloShapeExtVectorialOperator::AddInputBody(GetGivenBody(body), type);
  }
  // How large the body is before and after the edit.
  int CheckInput(ZavHoxOutput& output) override;
  int CheckOutput(ZavHoxOutput& output) override;
  void Dump(ZavHoxOutput& output) override;
  // What the caller selected on further bodies: the cells of body i are list i.
  void GetSelectionOnOtherBodies(ZavListPtrZavBody& bodies, std::vector<ZavListPtrZavCell>& cells) const;

 protected:
  // --- What a derived operator does -----------------------------------------------------------------------------
  // Calls AppendInteface for every part. Each run has an operator of its own: see HasWorkers of the fronts.
  virtual void CreateSingleOperators() = 0;

  // One operator that moves the cells of all domains at once, where the edit can be told as such a move, else null.
  // Asked for models that were edited so at first.
  virtual std::unique_ptr<ZavRiloShapeOperator> CreateTheAllDomainsOperatorSpecificPart(const ZavTopData& data) {
    return nullptr;
  }

  // --- Hooks, in the order of a run; they do nothing unless said otherwise --------------------------------------
  virtual void AddSelectedCellsInInputList(const ZavListPtrZavCell& cells);  // faces join the faces to modify
  virtual void FillSpecificInputDataWithCellManifoldData() {}
  // Takes what the edit is asked for to wherever it holds as well.
  void RunReplicator();
  // The same for what was found there since: beyond mirrors, on patterns, across walls, until nothing new comes of it.
  void RepeatWhileNew(const std::function<bool(ZavRiloReplicatorOpe&)>& repeat);
  // With what users take for one with them: the other half of a round face, the rest of a form.
  virtual ZavListPtrZavCell GetWholeCells(const ZavListPtrZavCell& cells) const;
  void DescribeInputBodies();  // finds the features of those that have none
  ZavPersistentBody* GetEditedBody(ZavBody* given);
  virtual ZavPersistentBody* GetInputPersistentBodyForFirstBodyFollower() { return GetInputPersistentBody(); }
  virtual void AddInputBodyFromVariationalImpactList(ZavListPtrZavBody& bodies) const {}  // that the edit changes too
  virtual int RunAllPassSpecificPart() { return 0; }
  // Whether sides get other surfaces, so that walls between volumes go along.
  virtual bool TakesWallsAlong() const { return false; }
  // Whether volumes that share walls are edited each by itself, and glued afterwards.
  virtual bool EditsVolumesOneByOne() const { return true; }
  // What the edit may do to the volumes of a body.
  virtual Expectation GetExpectation() const { return {}; }
  // Outputs that are missing in the result.
  virtual void GetPersistentBodiesToRemove(const Bodies& inputs, const Bodies& outputs, Bodies& removed) const {}
  // Bodies beside the edited ones that went into the result.
  virtual void GetFurtherSourcesOfResult(Bodies& sources) const {}
  virtual void ReportFurtherBodies(ZavHoxJournalList& bodies) const {}  // what became of them
  // Lets what the edit did not name follow it as constraints ask, in runs of variational level 1.
  virtual int RunVariationalBRepUpdate();
  int GetVariationalLevel() const;
  virtual int ApplyDRepLabelRequest() { return 0; }

  // --- For derived operators
  // ----------------------------------------------------------------------------------------------------- With a
  // journal that lives as long as this operator.
  ZavTopData CreateTopDataForSon();
  // Null for a part that has nothing to edit.
  void AppendInteface(std::unique_ptr<ZavRiloShapeOperator> son, ZavPersistentBody* part);
  ZavfynModifyFaceContext& GetModifyFaceContext() const;

 private:
  using Part = ZavfynBodyFollower::Part;
  struct OtherBody {
    ZavBody* body;
    ZavListPtrZavCell cells;
    ZavListPtrZavCell images = {};  // that a replication found there
  };
  Part& GetPart(int i) const;
  std::vector<ZavfynBodyFollower*> GetFollowers() const;
  std::vector<ZavRiloShapeSingleModifyFaceImpl*> GetSons() const;
  OtherBody* FindOtherBody(const ZavBody* body);
  ZavListPtrZavBody GetSelectedBodies() const;

  std::string GetWayToDescribe() const;
  void DeclareZoneOf(ZavRiloShapeSingleModifyFaceImpl& son) const;
  void PrepareAndConfigureAllPass();
  ZavCarriedList* GetInputs();
  void StartInputs();
  void CarryInputs();
  void UpdateRunOptions();
  using CreateReplicator = std::unique_ptr<ZavRiloReplicatorOpe>(ZavGeoFactory*, ZavPersistentBody*, const ZavTopData&,
                                                                 ZavRiloInfra&, ZavRiloShapeModifyFaceImpl&);
  void AddReplicator(CreateReplicator create);
  void CreateSons();
  void SearchSingleBodies();
  std::unique_ptr<ZavRiloShapeOperator> CreateTheAllDomainsOperator();
  void CreateAllBodyFollowers();
  void CheckListsAreParallel() const;
  void TransfertProgessBar();
  int RunAllPassCommunPart();
  ZavPersistentBody* RunOneSingleOpe(ZavRiloShapeOperator& son);
  ZavPersistentBody* RunOneLiveRunnerOpe(const Part& part);
  int UnifyBodies();
  int JudgeBodies();
  int MergeUnifyResults();
  void SetResultWithJournal(ZavPersistentBody* result);
  void CreateVectorialBodyJournal();

  bool _SplitInDomains = true, _AskedForWholeBodies = false;
  bool _EditsAllDomainsAtOnce = false;  // by one son
  bool _AllowRemoveRedoFeature = true, _KeepAllSelectedRibbons = false;
  std::optional<ZavListPtrZavFace> _DeclaredZone;  // that the next runs keep to; empty: each son finds its own
  std::vector<OtherBody> _OtherBodies;
  std::vector<std::pair<ZavBody*, ZavBody*>> _GivenBodies;  // described copies, with what the caller gave
  std::vector<std::pair<ZavBody*, ZavBody*>> _KnownBodies;  // the same, of the run before
  std::string _WayDescribed;                                // callers may change it meanwhile
  std::vector<Part*> _Parts;                                // of all followers
  std::vector<std::unique_ptr<ZavHoxJournalList>> _SonJournals;
  std::shared_ptr<const ZavRiloMirrorUtilities> _MirrorUtil;
  std::vector<std::shared_ptr<ZavRiloReplicatorOpe>> _Replicators;
};
