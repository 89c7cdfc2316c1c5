/*
 * Gathers drafts from two sources, the request for the faces given at creation and the calls of
 * AppendInputDomain, and hands them to operators made for parts of the bodies. The request stays
 * apart so that it can be read and replaced as a whole; isOfRequest marks its draft among the
 * others. HandOver and HandOverFromBehind pass on what belongs to draft i, HandOverOptions what
 * holds for them all.
 */
#pragma once
#include <optional>

#include "ZavCarriedInputs.h"
#include "ZavRiloShapeDraftOptions.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynDraftContext.h"

// Leans faces of whole bodies: a draft of one domain does each domain that holds some of them.
class ZavRiloShapeDraftFaceImpl : public ZavRiloShapeInputsImpl {
 public:
  struct Draft : ZavfynDraftInputData::Data {
    std::vector<ZavBody*> limits = {};  // where it ends, as they lie there
    bool isOfRequest = false;           // that of the faces given at creation
    void Carry(ZavCarried& way);
  };
  ZavRiloShapeDraftFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                            ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces = {},
                            double angle = 0);
  // Takes neither faces nor an angle, so the work has to come through the setters.
  ZavRiloShapeDraftFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                            ZavRiloInfra& infra);

  // The draft of the faces given at creation. It counts as soon as it has something neutral.
  struct Request {
    Draft draft;
    // Empty means that no direction was given, which no direction could express by its value.
    std::optional<ZavMathDirection> pullingDirection;
  };
  const Request& GetRequest() const { return _Request; }
  void SetRequest(const Request& request);
  void AppendInputDomain(const Draft& draft);
  void SetSingleInputDomain(const ZavMathDirection& direction, double angle);
  // Returns a new list: adding to it or changing an angle there leaves the stored drafts as they
  // are.
  std::vector<Draft> GetDrafts() const { return _Drafts.GetGiven(); }
  ZavRiloShapeDraftOptions options;

  void CheckGivenValues() override;
  void JustBeforeRunPersistentOperator() override;
  const ZavCarriedList* GetCarriedInputs() const override { return &_Drafts; }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;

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
  void FillSpecificInputDataWithCellManifoldData() override;
  const char* GetReasonWithoutInputs() const override { return "There is no face to lean."; }
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;
  void HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) override;
  void HandOverOptions(ZavRiloShapeOperator& son) override;
  bool TakesWallsAlong() const override { return true; }

 private:
  // Takes the draft by value, so that it can be fitted to one son while the stored draft stays as
  // it was for the next. The limits are copied as pointers, so their bodies remain shared.
  static void Lean(Draft draft, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son);
  bool LeanOtherSideOfWall(const ZavRiloShapeHyperNavigator& navigator, int i);

  Request _Request;
  ZavCarriedInputs<Draft> _Drafts;
};
