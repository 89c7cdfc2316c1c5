/*
 * Makes new geometry beside the cells of its inputs and leaves the bodies that hold them
 * unchanged. Each input names its own cells through GetInputCells; the base class sorts them by
 * part, and HandOver passes each part's share to the son that CreateSon made for it. The side
 * setting belongs to the operator as a whole and not to a single input.
 */
#pragma once
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynParallelInputData.h"

// Makes curves beside edges and skins beside faces of whole bodies. It gets the bodies with its inputs.
class ZavRiloShapeParallelImpl : public ZavRiloShapeInputsImpl {
 public:
  using Input = ZavfynParallelInputData;
  ZavRiloShapeParallelImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration);

  // There is one flag for all inputs, so the call is not tied to the Append before or after it.
  void SetBothSide(bool both) { _BothSides = both; }
  // True for a new input.
  bool Append(const Input::Data& data, const ZavListPtrZavFace& support = {});

  int GetNbInput() const override { return _Inputs.Size(); }
  bool NeedPatternReplicator() const override { return true; }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;

  // Holds the two arguments of one Append call together, so that each support stays with its own
  // data.
  struct Recorded {
    Input::Data data;
    ZavListPtrZavFace support;  // without a body
    void Exchange(ZavOperatorRecord& record);
  };
  struct Inputs {
    static constexpr short Newest = 1;
    bool bothSides = false;
    std::vector<Recorded> inputs;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  // Not null, so a run without inputs is refused, even though EditsPartsWithoutCells gives a son
  // to parts that no input touches.
  const char* GetReasonWithoutInputs() const override { return "There is nothing to run beside."; }
  // New faces are all there is in the result.
  Expectation GetExpectation() const override { return {.mayEmpty = true, .mayPart = true}; }
  void FillSpecificInputDataWithCellManifoldData() override;
  void GetToolBodies(ZavListPtrZavBody& bodies) const override;
  void AddInputBodyFromVariationalImpactList(ZavListPtrZavBody& bodies) const override;
  bool OnlyReads(const ZavBody*) const override { return true; }
  bool EditsPartsWithoutCells() const override { return true; }  // else they would be in the result
  // The base class counts i from 1 to GetNbInput(), which is the size of this same list: with two
  // inputs, i is 1 and then 2.
  void GetInputCells(int i, ZavListPtrZavCell& cells) const override { _Inputs.At(i)->GetInputCells(cells); }
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOverOptions(ZavRiloShapeOperator& son) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;

 private:
  ZavfynInputs<Input> _Inputs;
  bool _BothSides = false;
};
