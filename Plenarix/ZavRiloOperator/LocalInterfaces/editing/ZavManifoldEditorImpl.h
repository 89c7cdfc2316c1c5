#pragma once
#include <string>

#include "RepeatedOnImages.h"
#include "ZavDRepBehavior.h"
#include "ZavManifoldUpdater.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavSingleManifoldEditor.h"

// Changes the values of features of whole bodies: an editor of one domain does each domain that holds some of them.
// Before that, changed values go to what is repeated beyond a mirror and on other instances of patterns. Callers change
// values that this finds for them; a run works with copies, and just tells them whether it took them.
class ZavManifoldEditorImpl : public ZavRiloShapeModifyFaceImpl, public RepeatedOnImages {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;

  HRESULT RetrieveManifoldUpdaters(const ZavListPtrZavFace& faces);
  HRESULT RetrieveManifoldUpdaters(const ZavListPtrZavCellManifold& selected, bool create);
  void SetInputListOfCellManifold(const ZavListPtrZavCellManifold& selected);
  void SetRecordedValues(ZavManifoldUpdater::Parameters values) { _Recorded = std::move(values); }
  void GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters);
  HRESULT UpdateParameters(const ZavManifoldParameter& parameter);
  void UpdateParameters();
  void AppendParameter(ZavManifoldParameter& parameter);
  HRESULT IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected, bool& covered) const;
  void SetNoTopologicalBuild() { SetAllowRemoveRedoFeature(false); }
  HRESULT SetLocationCell(ZavCell* cell, const ZavManifold* manifold);
  HRESULT CreateUXDRep(ZavManifoldEditorImpl& lastRun, ZavBody*& main, ZavListPtrZavBody& shown,
                       ZavListPtrZavManifoldParameter& parameters) const;

  struct Inputs {
    static constexpr short Newest = 3;
    ZavListPtrZavFace faces;  // in the first record of a stream
    ZavManifoldUpdater::Parameters changed;
    bool noTopologicalBuild = false;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };

  void Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore) override;
  std::unique_ptr<ZavRiloShapeOperator> RepeatOn(const Images& images) override;
  void JustBeforeRunPersistentOperator() override;
  int RunPersistentOperator() override;
  int GetNbInput() const override { return _Selected.Size(); }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;
  bool NeedPatternReplicator() const override { return true; }
  void GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) override;
  // Callers hold the features that the body has now, however they were recognised.
  bool IsOutdatedBody(const ZavBody* body) const override { return body && !body->GetLiveBody(); }

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  void CreateSingleOperators() override;
  bool TakesWallsAlong() const override { return true; }

 private:
  using Parameters = ZavManifoldUpdater::Parameters;
  // What callers change.
  void FindValues();
  void Share(ZavManifoldParameter& value);
  Parameters GetValues() const;
  bool IsOfSelection(const ZavManifoldParameter& value) const;

  // What a run works with.
  void DescribeBodiesInSession();
  std::unique_ptr<ZavSingleManifoldEditor> CreateSon(ZavPersistentBody* part, const ZavListPtrZavFace& faces);
  std::vector<ZavSingleManifoldEditor*> GetSons() const;
  void GiveValues();
  void SpreadValues();
  void GiveValuesOfWalls();

  ZavListPtrZavBody GetOtherDescribedBodies() const;

  ZavListPtrZavCellManifold _Given;                                // by the caller
  std::vector<std::unique_ptr<ZavSingleManifoldEditor>> _Finders;  // of their values, one for each body; never run
  Parameters _Recorded;                                            // changed values, before anybody asked for all
  Parameters _HandedOut;  // callers may still hold those of an earlier selection
  ZavDRepBehavior _OwnBehavior{nullptr, ZavDRepBehavior::DirectEditing};  // for callers that name none
  ZavCell* _Location = nullptr;
  ZavListPtrZavManifoldParameter _LocationParameters;

  ZavListPtrZavCellManifold _Selected;      // with what goes along elsewhere
  ZavListPtrZavManifoldParameter _OfParts;  // values
  ZavListPtrZavManifoldParameter _Behind;   // those of walls, on the volume that they are not counted for
};
