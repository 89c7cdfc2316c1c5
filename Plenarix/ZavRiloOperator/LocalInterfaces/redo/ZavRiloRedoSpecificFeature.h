#pragma once
#include "HRESULT.h"
#include "ZavBoneFollowerPersistentFaceStructure.h"
#include "ZavRiloRemoveRedoOperator.h"

class ZavfynAgentInputDataCarrier;

// One stage of a redo, which puts the features of one family back on the edited body: those whose followers wait in the
// family's structure under the number of the operator that took them off. A stage is made, told what to respect, run
// and read once. Its result is the body for the next stage.
class ZavRiloRedoSpecificFeature : public ZavRiloRemoveRedoOperator {
 public:
  using Structure = ZavBoneFollowerPersistentFaceStructure;
  using Followers = ZavListPtrZavRiloContextualFeatureFollower;

  // The structure and the carrier stay the caller's; the latter may be null.
  ZavRiloRedoSpecificFeature(const ZavTopData& data, ZavPersistentBody* body, Structure* structure, ZavRiloInfra& infra,
                             int numOperatorId, ZavfynAgentInputDataCarrier* carrier);

  // Each null when it is of another kind.
  virtual class ZavRiloRedoSpecificRibbons* GetAsRedoSpecificRibbons() { return nullptr; }
  virtual class ZavRiloRedoPattern* GetAsRedoPattern() { return nullptr; }
  virtual class ZavRiloRedoAdvancedStamp* GetAsRedoAdvancedStamp() { return nullptr; }
  virtual class ZavRiloRedoDraft* GetAsRedoDraft() { return nullptr; }
  virtual class ZavRiloUpdateKeepTopBehavior* GetAsUpdateKeepTopBehavior() { return nullptr; }

  // Nothing is rebuilt on these. Default: none.
  void SetPersistentFacesToKeep(const ZavListPtrZavPersistentFace& faces) { _FacesToKeep = faces; }
  // What the user picked for the edit. Default: none.
  void SetSelectedPersistentFaces(const ZavListPtrZavPersistentFace& faces) { _SelectedFaces = faces; }

  // The body as the stage rebuilt it, whatever came of carrying names and groups over to it.
  ZavPersistentBody* GetRedoResult() const { return _RedoResult; }

 protected:
  Structure* GetStructure() const { return _Structure; }
  ZavfynAgentInputDataCarrier* GetAgentInputDataCarrier() const { return _Carrier; }
  const ZavListPtrZavPersistentFace& GetPersistentFacesToKeep() const { return _FacesToKeep; }
  const ZavListPtrZavPersistentFace& GetSelectedPersistentFaces() const { return _SelectedFaces; }
  const Followers& GetContextualFollowers() const { return _Followers; }  // those that this stage redoes
  void SetContextualFollowers(const Followers& followers) { _Followers = followers; }
  void SetRedoResult(ZavPersistentBody* result) { _RedoResult = result; }
  // The body before the edit, all features included. Throws when the operator left no follower.
  ZavPersistentBody& GetInitialBodyWithAllFeatures() const;

  // Puts faces of an earlier body back onto this one, where what they stood on is now, with what they meant there.
  // Those that stand on one face move along with it when `alongWithSupport`, else they grow or shrink.
  ZavPersistentBody* RestoreFaces(ZavPersistentBody* body, ZavPersistentBody* before, const ZavListPtrZavFace& faces,
                                  bool alongWithSupport);

  // --- Carrying names and groups over to the rebuilt body -------------------------------------------------------
  // The body to hand on, or null when its groups cannot be made. `journal` tells what the rebuilding did to the cells.
  ZavPersistentBody* RematchPersistentResult(ZavPersistentBody* result, const ZavHoxJournalList& journal);
  HRESULT CreateManifoldGroupsAndLabelsOnResult(ZavPersistentBody* body);
  // Cells of the result take over the identity of those that they replace in the initial body.
  void RematchInInitialBody(ZavPersistentBody* body, const ZavHoxJournalList& journal);
  // Calls the above for what the stage rebuilt.
  virtual void RematchFollowedManifolds(const ZavHoxJournalList& journal) {}
  virtual void UpdateFollowersAfterSubdivision(ZavPersistentBody* result) {}

 private:
  Structure* _Structure;
  ZavfynAgentInputDataCarrier* _Carrier;
  ZavListPtrZavPersistentFace _FacesToKeep, _SelectedFaces;
  Followers _Followers;
  ZavPersistentBody* _RedoResult = nullptr;
};
