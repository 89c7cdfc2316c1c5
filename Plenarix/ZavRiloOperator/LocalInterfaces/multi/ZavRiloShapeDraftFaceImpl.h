#pragma once
#include <optional>

#include "ZavRiloShapeDraftOptions.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynDraftContext.h"

// Leans faces of whole bodies: a draft of one domain does each domain that holds some of them.
class ZavRiloShapeDraftFaceImpl : public ZavRiloShapeInputsImpl, public ZavfynDraftContext::Receiver {
 public:
  using Draft = ZavfynDraftInputData::Data;
  ZavRiloShapeDraftFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                            ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces = {},
                            double angle = 0);
  ZavRiloShapeDraftFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                            ZavRiloInfra& infra);

  // The draft of the faces given at creation: its values count when the run starts.
  struct Request {
    Draft draft;
    std::optional<ZavMathDirection> pullingDirection;
  };
  Request request;
  void AppendInputDomain(const Draft& draft) override;
  void SetDraft(const Draft& draft);  // the request, if it is for the same faces; else a further one
  void SetSingleInputDomain(const ZavMathDirection& direction, double angle);
  std::vector<Draft> GetDrafts() const { return _Drafts.GetInitialInputs(); }
  ZavRiloShapeDraftOptions options;

  void CheckGivenValues() override;
  void JustBeforeRunPersistentOperator() override;
  int GetNbInput() const override { return _Drafts.GetNbDraftInputData(); }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;
  void ForgetImages() override { _Drafts.ForgetImages(); }

  struct Inputs {
    static constexpr short Newest = 5;
    Request request;
    std::vector<Draft> drafts;
    ZavRiloShapeModifyFaceInputs others;
    ZavRiloShapeDraftOptions options;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  void RepeatFirstInputOn(ZavPersistentBody* furtherBody, const ZavListPtrZavCell& cells) override;
  const char* GetReasonWithoutInputs() const override { return "There is no face to lean."; }
  void GetInputCells(int i, ZavListPtrZavCell& cells) const override;
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;
  void HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) override;
  void HandOverOptions(ZavRiloShapeOperator& son) override;
  bool TakesWallsAlong() const override { return true; }

 private:
  bool IsRequested(const Draft& draft) const;
  static void Lean(Draft draft, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son);
  bool LeanOtherSideOfWall(const ZavRiloShapeHyperNavigator& navigator, int i);

  ZavfynDraftContext _Drafts;
};
