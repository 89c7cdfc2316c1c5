#pragma once
#include <memory>
#include <vector>

#include "ZavHoxJournalList.h"
#include "ZavJexBaseInfra.h"
#include "ZavPersistentCell.h"

class ZavfynAgentInputDataCarrier;
class ZavfynDataCache;
class ZavfynPersistentContext;
class ZavMathTransformation;
class ZavPersistentOperator;
class ZavRiloInfra;
class ZavRiloPersistentCellInformer;
class ZavTopJournalSpy;
class ZavTopOperator;

// The infrastructure of one edit: takes bodies in as persistent bodies, runs operators on them and keeps the results as
// new persistent bodies, so that every cell can be followed both ways through the whole sequence. Owns its persistent
// bodies and cells; the plain bodies stay the factory's.
//
//   ZavPersistentCellInfra infra(&factory, configuration);
//   ZavPersistentBody* input = infra.AppendInputBody(body);
//   ZavPersistentBody* output = infra.RunTopOperator(op, {input}, nullptr);
//   infra.GetListOfPersistentFacesInContainer(faces, input, persistentFaces);
//   infra.GetListOfPersistentFacesRepresentation(persistentFaces, output, facesNow);
class ZavPersistentCellInfra : public ZavJexBaseInfra {
 public:
  using Bodies = ZavListPtrZavPersistentBody;

  ZavPersistentCellInfra(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, const char* name = nullptr);
  ~ZavPersistentCellInfra() override;

  virtual ZavPersistentCellInfra* GetAsPersistentInfra() { return this; }
  virtual ZavRiloInfra* GetAsRiloInfra() { return nullptr; }
  // Another infrastructure that knows the same persistent cells and bodies.
  virtual std::unique_ptr<ZavPersistentCellInfra> CloneWithSamePersistentCellFactory();

  // --- Bodies ---------------------------------------------------------------------------------------------------
  virtual ZavPersistentBody* AppendInputBody(ZavBody* body, ZavRiloPersistentCellInformer* informer = nullptr,
                                             bool checkLiveBody = true);
  virtual bool AppendInputPersistentBody(ZavPersistentBody* body);
  const Bodies& GetInputPersistentBodies() const;
  virtual bool IsAnInputBody(const ZavBody* body) const;
  virtual bool IsAnInputBody(const ZavPersistentBody* body) const;

  ZavBody* GetBodyFromPersistentBody(const ZavPersistentBody* body) const;  // null when unknown or removed
  ZavPersistentBody* GetPersistentBodyFromBody(const ZavBody* body) const;  // the newest; null when unknown
  void GetPersistentBodiesFromBody(const ZavBody* body, Bodies& persistentBodies) const;

  // Drops an intermediate body with the geometry that only it uses. Its persistent cells stay known. Input bodies stay
  // unless `alsoInputs`.
  virtual void RemoveBody(ZavPersistentBody*& body, bool alsoInputs = false);
  // Drops all bodies that were made on the way, but those that somebody still needs or got.
  void RemoveIntermediateBodies(const Bodies& needed, const ZavListPtrZavBody& handedOut);

  // Takes a finished body in. With a journal its cells follow from those of the inputs; cells that no item names keep
  // their identity when an input holds the same object.
  ZavPersistentBody* CreatePersistentBodyFromJournal(ZavBody* body, const Bodies& inputs,
                                                     const ZavHoxJournalList* journal);
  ZavPersistentBody* CreatePersistentBodyWithNoInfo(ZavBody* body);
  ZavPersistentBody* DuplicatePersistentBody(ZavPersistentBody* body);
  ZavPersistentBody* CreatePersistentBodyFromTransfo(ZavPersistentBody* body,
                                                     const ZavMathTransformation& transformation,
                                                     ZavHoxJournalList* journal = nullptr);
  ZavPersistentBody* CreateExtractPersistentBody(ZavPersistentBody* from, const ZavListPtrZavCell& cells);
  ZavPersistentBody* CreateExtractPersistentBody(ZavPersistentBody* from, const ZavListPtrZavPersistentCell& cells);
  ZavPersistentBody* CreateNewPersistentBodyByMergingPersistentBodyList(
      const Bodies& bodies);  // all domains, no boolean
  ZavPersistentBody* CreateNewPersistentBodyWithDomainList(const ZavListPtrZavDomain& domains, const Bodies& from);

  // --- Operators ------------------------------------------------------------------------------------------------
  // Runs a plain operator and tracks its result through its journal. Null when it gives no body; a platform error is
  // kept as the last error, or thrown again by the second form.
  ZavPersistentBody* RunTopOperator(ZavTopOperator* op, const Bodies& inputs,
                                    ZavfynPersistentContext* context = nullptr);
  ZavPersistentBody* RunTopOperatorRethrowingError(ZavTopOperator* op, const Bodies& inputs,
                                                   ZavfynPersistentContext* context = nullptr);
  ZavBody* RunTopOperatorWithoutCreatePersistentBody(ZavTopOperator* op, ZavfynPersistentContext* context = nullptr);
  int RunTopOperatorWithoutResult(ZavTopOperator* op, ZavfynPersistentContext* context = nullptr);
  // Runs a persistent operator that was made in this infrastructure; errors pass. 0 on success.
  int RunSameInfraOperator(ZavPersistentOperator* op, ZavPersistentBody*& result,
                           ZavfynPersistentContext* context = nullptr);

  // --- From cells of a body to persistent cells -----------------------------------------------------------------
  // Made when missing; cells that the body does not hold give none.
  void GetListOfPersistentFacesInContainer(const ZavListPtrZavFace& faces, ZavPersistentBody* body,
                                           ZavListPtrZavPersistentFace& persistentFaces);
  void GetListOfPersistentEdgesInContainer(const ZavListPtrZavEdge& edges, ZavPersistentBody* body,
                                           ZavListPtrZavPersistentEdge& persistentEdges);
  void GetListOfPersistentCellsInContainer(const ZavListPtrZavCell& cells, ZavPersistentBody* body,
                                           ZavListPtrZavPersistentCell& persistentCells);
  ZavPersistentFace* CreatePersistentFace(ZavFace* face, ZavPersistentBody* body);
  ZavPersistentEdge* CreatePersistentEdge(ZavEdge* edge, ZavPersistentBody* body);
  ZavPersistentVertex* CreatePersistentVertex(ZavVertex* vertex, ZavPersistentBody* body);

  // --- From persistent cells to the cells that stand for them in a body, earlier or later -----------------------
  // None when it is gone, several when it was split; in the order of the input, each once.
  void GetPersistentFaceRepresentation(ZavPersistentFace* face, ZavPersistentBody* body,
                                       ZavListPtrZavFace& faces) const;
  void GetListOfPersistentFacesRepresentation(const ZavListPtrZavPersistentFace& persistentFaces,
                                              ZavPersistentBody* body, ZavListPtrZavFace& faces) const;
  void GetListOfPersistentEdgesRepresentation(const ZavListPtrZavPersistentEdge& persistentEdges,
                                              ZavPersistentBody* body, ZavListPtrZavEdge& edges) const;
  void GetListOfPersistentCellsRepresentation(const ZavListPtrZavPersistentCell& persistentCells,
                                              ZavPersistentBody* body, ZavListPtrZavCell& cells) const;
  // With what grew out of them too; the last form also climbs to ancestors when the body is older than the cell.
  void GetListOfPersistentCellsRepresentationByModificationAndCreation(
      const ZavListPtrZavPersistentCell& persistentCells, ZavPersistentBody* body, ZavListPtrZavCell& cells) const;
  void GetListOfPersistentFacesRepresentationByModificationAndCreation(
      const ZavListPtrZavPersistentFace& persistentFaces, ZavPersistentBody* body, ZavListPtrZavFace& faces) const;
  void GetListOfPersistentEdgesRepresentationByModificationAndCreation(
      const ZavListPtrZavPersistentEdge& persistentEdges, ZavPersistentBody* body, ZavListPtrZavEdge& edges) const;
  void GetListOfPersistentFacesRepresentationByModificationAndCreationAncestors(
      const ZavListPtrZavPersistentFace& persistentFaces, ZavPersistentBody* body, ZavListPtrZavFace& faces) const;

  // --- Relations between persistent cells -----------------------------------------------------------------------
  // Cells that operations created from these: a new edge where a face vanished, a copy. Direct ones, and with their own
  // creations and modifications.
  void GetCreatedPersistentCells(const ZavListPtrZavPersistentCell& from, ZavListPtrZavPersistentCell& created) const;
  void GetPersistentCellsCreatedFrom(const ZavListPtrZavPersistentCell& from,
                                     ZavListPtrZavPersistentCell& descendants) const;
  // Direct children whose only parents are in the list; the second form leaves creations out.
  void GetExclusiveChildrenPersistentCells(const ZavListPtrZavPersistentCell& from,
                                           ZavListPtrZavPersistentCell& children) const;
  void GetExclusiveModifiedChildrenPersistentCells(const ZavListPtrZavPersistentCell& from,
                                                   ZavListPtrZavPersistentCell& children) const;
  // The cells that it was made from, however far back, in one of the containers; with the number of each creation.
  void GetParentPersistentCellsInContainers(const ZavPersistentCell* cell, const Bodies& containers,
                                            ZavListPtrZavPersistentCell& parents, std::vector<int>& infos) const;
  void GetAllCreatedCells(ZavListPtrZavPersistentCell& cells) const;
  void GetAllModifiedCells(ZavListPtrZavPersistentCell& cells) const;  // by the newest body
  void GetModifiedPersistentFaces(const ZavListPtrZavPersistentFace& from, ZavListPtrZavPersistentFace& modified) const;
  // What a cell of one body became in a later one, with an integer for each: offset index or instance number, 0
  // without.
  void GetAllChildrenWithTypes(const ZavPersistentCell* cell, ZavPersistentBody* from, ZavPersistentBody* to,
                               ZavListPtrZavCell& cells, std::vector<int>& types) const;

  // The same for one cell of a body, without giving it an identity: what it became in another one, earlier or later.
  void GetCellImages(ZavCell* cell, ZavPersistentBody* from, ZavPersistentBody* to, ZavListPtrZavCell& images) const;

  // Histories written by hand: these cells of the body stand for the persistent cell, whatever the journals say.
  void SetRepresentationOfPersistentCellInContainerFromList(ZavPersistentCell* cell, ZavPersistentBody* body,
                                                            const ZavListPtrZavCell& cells,
                                                            const std::vector<int>& types = {});
  // Cells of the body take over the identity that the journal gives them from the reference bodies. Cells that the
  // journal does not name keep theirs.
  void RematchPersistentCellsInPersistentBody(ZavPersistentBody* body, const ZavHoxJournalList* journal,
                                              const Bodies& references);

  // Gives a body of this infrastructure its declarative representation from the bodies that it came from. The journal,
  // when given, holds the edit's cells before and its cell manifolds afterwards. Replaces the body where the result was
  // simplified.
  virtual int CreateManifolds(ZavPersistentBody*& body, ZavHoxJournalList* journal, ZavfynPersistentContext* context,
                              const Bodies& references = {}, const ZavListPtr<ZavLiveBody>* livifications = nullptr,
                              const ZavMathTransformation* transformation = nullptr, bool isLastRun = false);

  // --- Journals -------------------------------------------------------------------------------------------------
  // The net journal of cells from the inputs to a later body.
  void FillHoxJournal(ZavPersistentBody* result, ZavHoxJournalList* journal, const Bodies& inputs) const;
  // Translations through the declarative representations.
  int CreateJournalOfCellsFromJournalOfCellManifolds(const ZavHoxJournalList* manifoldJournal,
                                                     ZavHoxJournalList* cellJournal) const;
  int CreateJournalOfCellManifoldsFromJournalOfCells(const ZavHoxJournalList* cellJournal, const Bodies& inputs,
                                                     ZavPersistentBody* result,
                                                     ZavHoxJournalList* manifoldJournal) const;

  // --- State of the edit ----------------------------------------------------------------------------------------
  void SetInvalidBodyDetected(int status) { _InvalidBodyStatus = status, _InvalidBodyDetected = true; }
  bool GetInvalidBodyDetected() const { return _InvalidBodyDetected; }
  int GetInvalidBodyStatus() const { return _InvalidBodyStatus; }
  void ResetInvalidBodyDetected() { _InvalidBodyDetected = false, _InvalidBodyStatus = 0; }
  void SetExpectedCellsReportingMode(int mode) { _ExpectedCellsReportingMode = mode; }
  int GetExpectedCellsReportingMode() const { return _ExpectedCellsReportingMode; }
  void ActiveNewPCellLevel(int level) { _PCellLevel = level; }  // kept only: there is one level of tracking
  int GetNewNumOperatorId();                                    // 1, 2, 3 ... key of an operator's followers

  void AddToCreatedPersistentBodiesList(ZavPersistentBody* body);
  ZavfynDataCache* GetDataCache();
  // The data that an operator hands through to the agents of its results; null when it left none.
  ZavfynAgentInputDataCarrier* GetAgentInputDataCarrier(const void* op) const;
  void AppendAgentInputDataCarrier(std::unique_ptr<ZavfynAgentInputDataCarrier> carrier);
  void CleanInputDataCarrier(const void* op);

 protected:
  explicit ZavPersistentCellInfra(const ZavPersistentCellInfra& sharingCells);
  virtual void RemovePCellOfInternalDatas(ZavPersistentCell* cell) {}

 private:
  friend class ZavPersistentBody;
  struct Pool;  // persistent cells and bodies; clones share it
  struct Walk;
  static void AppendInOrder(ZavListPtrZavPersistentCell found, ZavListPtrZavPersistentCell& cells);
  ZavPersistentCell* Identify(ZavPersistentBody* body, ZavCell* cell) const;
  void Follow(const ZavPersistentCell* cell, const ZavPersistentBody* body, bool withCreations, bool withAncestors,
              ZavListPtrZavCell& cells) const;
  void FollowAll(const ZavListPtrZavPersistentCell& persistentCells, const ZavPersistentBody* body, bool withCreations,
                 bool withAncestors, ZavListPtrZavCell& cells) const;
  ZavPersistentBody* Register(ZavBody* body, const Bodies& sources, const ZavHoxJournalList* journal);

  std::shared_ptr<Pool> _Pool;
  struct Data;
  std::unique_ptr<Data> _Data;
  bool _InvalidBodyDetected = false;
  int _InvalidBodyStatus = 0;
  int _ExpectedCellsReportingMode = 0;
  int _PCellLevel = 2;
};
