/*
 * Cuts several bodies by giving the parts concerned a single cut of their own. Blades are held by
 * the context _Blades, which also says how many inputs there are; the base class asks
 * GetInputCells what each one concerns and passes it to the sons through HandOver. The domains on
 * either side of the cut are a result, so GetSideDomains and GetOutputs are for the time after a
 * run.
 */
#pragma once
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynSplitContext.h"

// Cuts whole bodies with blades: a cut of one domain does each domain that a blade reaches.
class ZavRiloShapeSplitImpl : public ZavRiloShapeInputsImpl, public ZavfynSplitContext::Receiver {
 public:
  using Modes = ZavfynSplitInputData::Modes;
  ZavRiloShapeSplitImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                        ZavSoftwareConfiguration* configuration);

  // With faces, only domains that have some of them are cut.
  bool AppendSplitInputData(ZavPersistentBody* blade, const Modes& modes, const ZavListPtrZavFace& faces = {});
  // The form that is called through ZavfynSplitContext::Receiver. It has the faces first and
  // returns nothing, where the other one returns a bool.
  void AppendSplitInputData(const ZavListPtrZavFace& faces, ZavBody* blade, const Modes& modes) override;
  // No blade is named here, whereas the modes in AppendSplitInputData come together with their
  // blade.
  void SetModes(const Modes& modes) { _Blades.SetModes(GetInputPersistentBody(), modes); }
  void GetSideDomains(bool first, ZavListPtrZavDomain& domains) const;

  // Sets the range of i in GetInputCells and HandOver: when the context counts two inputs, i is 1
  // and then 2.
  int GetNbInput() const override { return _Blades.GetNbInputs(); }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;
  bool NeedPatternReplicator() const override { return true; }
  // The flag is not written, so the caller finds in it what he put there before the call.
  void CheckOnlyOneInstanceIsTouched(bool*) override {}  // a blade may meet any number of them
  void GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const override;
  void GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) override;

  struct Inputs {
    static constexpr short Newest = 3;
    std::vector<ZavfynSplitInputData::Data> blades;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  struct Outputs {
    static constexpr short Newest = 3;
    ZavListPtrZavDomain positive, negative;
    void Exchange(ZavOperatorRecord& record);
  };
  Outputs GetOutputs() const;
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  // Not null, so a run without blades is refused.
  const char* GetReasonWithoutInputs() const override { return "There is no blade to cut with."; }
  void FillSpecificInputDataWithCellManifoldData() override;
  void GetInputCells(int i, ZavListPtrZavCell& cells) const override;
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;
  int RunAllPassSpecificPart() override;
  bool EditsVolumesOneByOne() const override { return false; }  // what a blade parts must not be glued again
  // Separate pieces are an ordinary outcome of a cut, hence mayCut besides the other two. Fields
  // that are not named keep their defaults.
  Expectation GetExpectation() const override { return {.mayEmpty = true, .mayCut = true, .mayPart = true}; }
  void GetPersistentBodiesToRemove(const Bodies& inputs, const Bodies& outputs, Bodies& removed) const override;

 private:
  ZavfynSplitContext _Blades;
};
