#pragma once
#include "ZavRiloShapeModifyFaceImpl.h"

// Edits of whole bodies that are asked for several inputs, each about cells of its own: faces, edges or vertices. Every
// part that holds some of them gets one son, and from each input what lies there. Later runs hand everything over
// again, with changed values and further inputs; sons know the cells that they have.
//
//   std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override {
//     const ZavTopData data = CreateTopDataForSon();
//     return ZavCreateRiloShapeSingleSplitOpe(GetFactory(), &data, part, &GetLiveInfra());
//   }
//   void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override {
//     son.CastToSingleSplitOpe()->AppendSplitInputData(cells, _Splits.GetBlade(i));
//   }
class ZavRiloShapeInputsImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;
  void RequireDefinitionOfInputAndOutputObjects() override;

 protected:
  void JustBeforeRunPersistentOperator() override;
  // What a run without inputs is refused with; null where it has something to do all the same.
  virtual const char* GetReasonWithoutInputs() const = 0;
  // Inputs count from 1 to GetNbInput().
  virtual void GetInputCells(int i, ZavListPtrZavCell& cells) const;
  void Select(const ZavListPtrZavCell& cells);  // what the caller has named in an input
  virtual std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) = 0;
  virtual void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) = 0;
  // Whether an edit of a wall between two volumes is something else for either of them.
  virtual bool HasTwoSides() const { return TakesWallsAlong(); }
  // Walls between two volumes of which the input names the side of the other volume.
  virtual void HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) {
    HandOver(i, walls, son);
  }
  virtual void HandOverOptions(ZavRiloShapeOperator& son) {}     // before the inputs
  virtual bool EditsPartsWithoutCells() const { return false; }  // each part gets a son
  // For operators that are made without a body and get theirs with the inputs.
  void AppendBodyOfInput(ZavBody* body);
  virtual void GetToolBodies(ZavListPtrZavBody& bodies) const {}  // targets, supports and the like, for records
  // With the neighbours that continue them on their surface: who picks half of a round face means all of it.
  ZavListPtrZavFace GetWholeFaces(const ZavListPtrZavFace& faces) const;
  // What an input's cells are elsewhere: none when one has no image there. Cells that the caller has selected himself
  // are left out, for they keep what he asked for there.
  ZavListPtrZavCell GetImages(const ZavRiloShapeHyperNavigator& navigator, const ZavListPtrZavCell& cells) const;

  void CreateSingleOperators() override { HandOverAll(); }

 private:
  void HandOverAll();
  ZavListPtrZavCell GetLocalCells(int i, ZavPersistentBody* part) const;
  ZavListPtrZavCell GetCellsFromBehind(int i, ZavPersistentBody* part) const;
};
