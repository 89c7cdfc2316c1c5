#pragma once
#include "HRESULT.h"
#include "ZavDeclarativeManifoldAgent.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloFollowerStructures.h"

class ZavCellManifoldOffsetNavigator;
class ZavDeclarativeContext;
class ZavPersistentCellsBasedCellManifoldsManager;
class ZavPlenarixBridge;
class ZavRemoveFeatureResultData;
class ZavRiloBorderFacesFollower;
class ZavRiloShapeExtTopOperator;
class ZavRiloShapeRunOptions;
class ZavSubdivMesh;
class ZavfynRemoveFeatureSettings;

// The infrastructure of one live edit, shared by every operator that takes part in it. Besides persistent bodies and
// cells it keeps what must survive between the steps of the edit: the features that were taken off until they are back,
// and the agents that describe the results.
//
//   ZavPersistentBody* bare = infra.RemoveFeature(body, facesToMove, settings);
//   ... edit the bare body ...
//   ZavPersistentBody* result = infra.RedoFeature(edited, settings.GetNumOperatorID(), {body});
class ZavRiloInfra : public ZavPersistentCellInfra {
 public:
  using Faces = ZavListPtrZavPersistentFace;
  using Followers = ZavListPtrZavRiloContextualFeatureFollower;

  ZavRiloInfra(ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration);
  ~ZavRiloInfra() override;
  ZavRiloInfra* GetAsRiloInfra() override { return this; }
  // Knows the same cells, but no agents, features or settings.
  std::unique_ptr<ZavPersistentCellInfra> CloneWithSamePersistentCellFactory() override;

  // --- Bodies ---------------------------------------------------------------------------------------------------
  // Null for a body that is not exact.
  ZavPersistentBody* AppendInputBody(ZavBody* body, ZavRiloPersistentCellInformer* informer = nullptr,
                                     bool checkLiveBody = true) override;
  bool AppendInputPersistentBody(ZavPersistentBody* body) override;  // only with a declarative representation
  void RemoveBody(ZavPersistentBody*& body, bool alsoInputs = false) override;  // results of RemoveFeature stay
  bool IsPersistentBodyAlreadyLive(const ZavPersistentBody* body) const;
  // 0 when a result's representation is sound, and when the edit is not to blame: the inputs had faults of their own.
  int CheckLiveBodyIfRequested(const ZavLiveBody* live) const;
  ZavDeclarativeContext* GetDeclarativeContext() const;  // null without behaviour

  // --- Features off and on again --------------------------------------------------------------------------------
  // Takes off the features that the faces belong to or carry. The body itself when there is nothing to take off; null
  // when something cannot go, or the body itself under minimum propagation. What went is remembered under the settings'
  // operator number.
  ZavPersistentBody* RemoveFeature(ZavPersistentBody* body, const Faces& faces,
                                   const ZavfynRemoveFeatureSettings& settings, ZavHoxJournalList* journal = nullptr,
                                   ZavRemoveFeatureResultData* resultData = nullptr);
  // Puts them back. The body itself when there is nothing to put back, null when a feature that must come back cannot.
  ZavPersistentBody* RedoFeature(ZavPersistentBody* body, int numOperatorId, const Bodies& initialBodies,
                                 const Faces& facesToKeep = {}, ZavRiloShapeRunOptions* options = nullptr,
                                 ZavHoxJournalList* journal = nullptr, ZavfynPersistentContext* context = nullptr,
                                 ZavfynAgentInputDataCarrier* carrier = nullptr);
  // Adds faces around some faces of a skin so that these can be edited as on a solid, see ZavRiloCreateBorderFacesOpe;
  // takes them off again. Null where that fails.
  ZavPersistentBody* CreateBorderFaces(ZavPersistentBody* body, int numOperatorId, const Faces& faces,
                                       const Faces& otherFaces, ZavBody* bodyForThickDirection,
                                       ZavfynPersistentContext* context);
  ZavPersistentBody* RemoveBorderFaces(ZavPersistentBody* body, const Bodies& inputs, int numOperatorId,
                                       ZavfynPersistentContext* context);

  // --- Declarative representation of results --------------------------------------------------------------------
  struct ManifoldCreation {
    Bodies references;                                        // default: the inputs of the edit
    const ZavListPtr<ZavLiveBody>* livifications = nullptr;   // given when the journal leads to the references already
    const ZavMathTransformation* transformation = nullptr;    // the whole body was moved
    ZavListPtr<ZavDeclarativeManifoldAgent> extraAgents;      // copies of them take part
    ZavListPtrZavDeclarativeManifold* notUpToDate = nullptr;  // receives features that no longer fit
  };
  int CreateManifolds(ZavPersistentBody*& body, ZavHoxJournalList* journal, ZavfynPersistentContext* context,
                      const ManifoldCreation& how);
  int CreateManifolds(ZavPersistentBody*& body, ZavHoxJournalList* journal, ZavfynPersistentContext* context,
                      const Bodies& references = {}, const ZavListPtr<ZavLiveBody>* livifications = nullptr,
                      const ZavMathTransformation* transformation = nullptr, bool isLastRun = false) override;
  // Patterns, offsets and published names alone.
  HRESULT CreateManifoldGroupsAndLabels(ZavPersistentBody* body, int numOperatorId, const Bodies& inputs,
                                        ZavfynAgentInputDataCarrier* carrier = nullptr);
  // Remembers how an edit changed the skins of an offset, so that the redo can bring them in line.
  void UpdateDRepOffsetFollowers(std::shared_ptr<ZavCellManifoldOffsetNavigator> navigator, ZavPersistentBody* initial,
                                 ZavPersistentBody* current, ZavPersistentBody* result,
                                 const ZavHoxJournalList* editJournal, const ZavHoxJournalList* referenceJournal,
                                 int numOperatorId);
  // A body of its own that shares all cells, so far without representation.
  ZavPersistentBody* CreatePersistentBodyWithSameCells(ZavPersistentBody* body);
  // The same with one; null on failure.
  ZavPersistentBody* DuplicateLivePersistentBody(ZavPersistentBody* body, ZavfynPersistentContext* context);
  // These features get objects of their own in the copy, whatever is done to them there.
  ZavPersistentBody* DuplicateLivePersistentBody(ZavPersistentBody* body,
                                                 const ZavListPtrZavDeclarativeManifold& notShared,
                                                 ZavListPtrZavDeclarativeManifold& notSharedImages,
                                                 ZavHoxJournalList* journal = nullptr);
  ZavPersistentBody* CreatePersistentLiveBodyFromTransfo(ZavPersistentBody* body,
                                                         const ZavMathTransformation& transformation,
                                                         ZavfynPersistentContext* context,
                                                         ZavHoxJournalList* journal = nullptr);
  std::unique_ptr<ZavPlenarixBridge> CreatePlenarixBridge() const;

  // --- Agents that take part in the next creations, one for each priority ---------------------------------------
  // E_FAIL when the priority is taken; the agent then stays the caller's.
  HRESULT AddAgent(std::unique_ptr<ZavDeclarativeManifoldAgent>&& agent);
  HRESULT ReplaceAgent(const ZavDeclarativeManifoldAgent* held,
                       std::unique_ptr<ZavDeclarativeManifoldAgent>&& replacement);
  // Handed out for good; a plain one when none is held, for drafts null.
  std::unique_ptr<ZavDeclarativeManifoldAgent> GetCellManifoldFilletCreator();
  std::unique_ptr<ZavDeclarativeManifoldAgent> GetCellManifoldChamferCreator();
  std::unique_ptr<ZavDeclarativeManifoldAgent> GetCellManifoldDraftCreator();
  // These stay here; null when none is held.
  ZavCellManifoldOffsetCreator* GetCellManifoldOffsetCreator() const;
  ZavCellManifoldPatternCreator* GetCellManifoldPatternCreator() const;
  void SetImageSubdivMesh(ZavSubdivMesh* mesh, ZavBody* body);
  void UpdateSimplePatternCreatorCellFollower(const Bodies& inputs, ZavPersistentBody* output);

  // --- Followers of features, by the number of the operator that took them off ----------------------------------
  // Each goes to the structure of its family. Others are of no use here and are dropped.
  void AddContextualFeatureFollowers(std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers);
  void GetContextualFeatureFollowers(Followers& followers) const { followers = _ContextualFeatureFollowers; }
  void GetAllFollowerList(int numOperatorId, Followers& followers) const;  // appends; without tops that are kept
  void GetOffsetFollowerList(int numOperatorId, Followers& followers) const;
  void GetListPatternFollowers(int numOperatorId, Followers& followers) const;  // -1: all of them, in place of the list
  void CleanFollowersForOperator(int numOperatorId);                            // all but advanced stamps
  void CleanPatternFollowersForOperator(int numOperatorId);
  void CleanOffsetFollowersForOperator(int numOperatorId);
  void CleanKeepTopFollowersForOperator(int numOperatorId);
  void CleanPatternFollowers(const Followers& followers);
  void CleanRibbonFollowers(const Followers& followers);
  void EraseRibbons(const Followers& followers);  // they came off for good
  void GetErasedRibbons(int numOperatorId, Followers& followers) const;
  ZavBoneFollowerPersistentFaceStructure* GetRibbonStructure(ZavRiloContextualFeatureFollower& ribbon);
  // All that an operator took off, and back again: while another way of its edit is tried.
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> TakeFollowers(int numOperatorId);
  void PutFollowersBack(std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers);
  void CleanStructures();  // forgets what must not reach the next run
  // Bodies that the followers of an operator need in its next run.
  void GetPersistentBodiesFromFollowersForOperator(int numOperatorId, Bodies& bodies) const;
  void InputShapeUpdateInAdvancedStampFollowers(ZavRiloShapeExtTopOperator* op, int numOperatorId);
  void AppendBorderFacesFollowerList(std::unique_ptr<ZavRiloBorderFacesFollower> follower);
  void GetBorderFacesFollowerList(ZavListPtr<ZavRiloBorderFacesFollower>& followers) const;
  ZavRiloFollowerStructures& GetFollowerStructures() { return _Structures; }
  ZavBoneFollowerPersistentFaceStructure* GetFilletStructure() { return &_Structures.fillet; }
  ZavBoneFollowerPersistentFaceStructure* GetChamferStructure() { return &_Structures.chamfer; }
  ZavBoneFollowerPersistentFaceStructure* GetDraftStructure() { return &_Structures.draft; }

  // --- Settings -------------------------------------------------------------------------------------------------
  // Features that lose their meaning in the next creations: plain faces remain.
  void SetTypeChangeAllowedDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& features) {
    _TypeChangeAllowed = features;
  }
  void CleanTypeChangeAllowedDeclarativeManifolds() { _TypeChangeAllowed.RemoveAll(); }
  bool GetCellManifoldsCuttingMode() const { return _CellManifoldsCuttingMode; }
  void SetCellManifoldsCuttingMode(bool cutting) { _CellManifoldsCuttingMode = cutting; }
  // Whatever the settings of single removals say: patterns stay; and the next removal takes exactly what is selected.
  bool GetAllowRemovePatternForRemoveFeature() const { return _AllowRemovePattern; }
  void SetAllowRemovePatternForRemoveFeature(bool allow) { _AllowRemovePattern = allow; }
  bool GetStraightRibbonRemovalForNextRemoveFeature() const { return _StraightRibbonRemoval; }
  void SetStraightRibbonRemovalForNextRemoveFeature(bool straight) { _StraightRibbonRemoval = straight; }
  // Kept for callers; gaps are closed exactly.
  double GetMaxDeviationAllowedForRemoveFeature() const { return _MaxDeviation; }
  void SetMaxDeviationAllowedForRemoveFeature(double deviation) { _MaxDeviation = deviation; }
  // Every follower stays at hand after the removal, for who takes features off for good.
  bool IsMorvanexMode() const { return _MorvanexMode; }
  void SetMorvanexMode(bool on) { _MorvanexMode = on; }
  bool GetMultiRunContext() const { return _MultiRunContext; }
  void SetMultiRunContext() { _MultiRunContext = true; }
  bool GetMovePatternWithConstraint() const { return _MovePatternWithConstraint; }
  void SetMovePatternWithConstraint() { _MovePatternWithConstraint = true; }
  bool UseRematchProcess() const;

 protected:
  void RemovePCellOfInternalDatas(ZavPersistentCell* cell) override;

 private:
  explicit ZavRiloInfra(const ZavRiloInfra& sharingCells);
  using Agents = std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>>;
  template <class Belongs>
  Agents TakeAgents(Belongs belongs);
  void AddTypesForDRepOffset(ZavPersistentBody* body);
  void ForgetCleanedFollowers();
  std::unique_ptr<ZavPersistentCellsBasedCellManifoldsManager> CreateCellManifoldManager(const Bodies& references,
                                                                                         ZavPersistentBody* body);
  Agents PrepareAgents(const Bodies& references, ZavPersistentBody* body, int numOperatorId,
                       const ZavListPtr<ZavDeclarativeManifoldAgent>& extraAgents);

  ZavRiloFollowerStructures _Structures;
  std::vector<std::unique_ptr<ZavRiloBorderFacesFollower>> _BorderFacesFollowers;
  Agents _Agents;
  Followers _ContextualFeatureFollowers;  // in Morvanex mode
  Bodies _BodiesNotToRemove;
  Faces _SelectedFaces;  // of the last removal
  ZavListPtrZavDeclarativeManifold _TypeChangeAllowed;
  double _MaxDeviation = 0;
  bool _AllowRemovePattern = true, _CellManifoldsCuttingMode = false, _StraightRibbonRemoval = false,
       _MorvanexMode = false;
  bool _MultiRunContext = false, _MovePatternWithConstraint = false;
};
