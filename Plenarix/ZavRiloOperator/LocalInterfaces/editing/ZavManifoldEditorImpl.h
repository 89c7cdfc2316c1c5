#pragma once
#include <string>

#include "ZavDRepBehavior.h"
#include "ZavManifoldUpdater.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeModifyFaceImpl.h"

class ZavSingleManifoldEditor;

// Changes the values of features of whole bodies: an editor of one domain does each domain that holds some of them.
// Before that, changed values go to what is repeated beyond a mirror and on other instances of patterns.
class ZavManifoldEditorImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;

  HRESULT RetrieveManifoldUpdaters(const ZavListPtrZavFace& faces);
  HRESULT RetrieveManifoldUpdaters(const ZavListPtrZavCellManifold& selected, bool create);
  void SetInputListOfCellManifold(const ZavListPtrZavCellManifold& selected) { _Selected = _Given = selected; }
  void GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters) const;
  HRESULT UpdateParameters(const ZavManifoldParameter& parameter);
  void UpdateParameters();
  void AppendParameter(ZavManifoldParameter& parameter);
  HRESULT IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected, bool& covered) const;
  void SetNoTopologicalBuild();
  HRESULT SetLocationCell(ZavCell* cell, const ZavManifold* manifold);
  HRESULT CreateUXDRep(ZavBody*& main, ZavListPtrZavBody& shown, ZavListPtrZavManifoldParameter& parameters);

  struct Inputs {
    static constexpr short Newest = 3;
    ZavListPtrZavFace faces;  // in the first record of a stream
    ZavManifoldUpdater::Parameters changed;
    bool noTopologicalBuild = false;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };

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
  void TransfertInputToSingleOperators() override;
  bool KeepsSons() const override { return true; }  // they hold the values that were asked for
  bool RunMirrorReplicator() override;
  bool RunPatternReplicator() override;
  bool RunOffsetReplicator() override;

 private:
  std::string GetSurroundings() const;
  void FindValuesAgain();
  void DescribeBodiesInSession();
  ZavListPtrZavBody GetOtherDescribedBodies() const;
  std::vector<ZavSingleManifoldEditor*> GetSons() const;
  ZavListPtrZavManifoldParameter GetAllParameters() const;
  bool Spread(ZavRiloReplicatorOpe* replicator) const;

  ZavListPtrZavCellManifold _Selected, _Given;  // with what goes along elsewhere; by the caller
  ZavListPtrZavBody _Described;                 // in session, without features of their own
  ZavListPtrZavManifoldParameter _Behind;       // values of walls on the volume that they are not counted for
  bool _IsRetrieving = false;
  std::string _Surroundings;                // when the values were found
  ZavListPtrZavManifoldParameter _Earlier;  // in other ones; callers may still change them
  ZavDRepBehavior _OwnBehavior{nullptr, ZavDRepBehavior::DirectEditing};  // for callers that name none
  ZavCell* _Location = nullptr;
  ZavListPtrZavManifoldParameter _LocationParameters;
  ZavManifoldUpdater::Parameters _HandedOut;  // callers may still hold those of an earlier selection
};
