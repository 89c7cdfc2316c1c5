#pragma once
#include <memory>

#include "HRESULT.h"
#include "ZavCellManifoldGroup.h"
#include "ZavReferenceOutput.h"
#include "ZavRiloShapeModifyFaceOperator.h"

// Lets users put parts of a body together under one head, or take such groups apart. What is dissolved on one instance
// of a pattern or on one side of a mirror is dissolved on the others, too. The result shares all cells with the input.
//
//   auto op = ZavCreateRiloShapeDRepGroupOpe(&factory, &topData, body);
//   op->AppendGroup(manifolds);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeDRepGroupOpe : public ZavRiloShapeModifyFaceOperator {
 public:
  using ZavRiloShapeModifyFaceOperator::ZavRiloShapeModifyFaceOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  // Contextual manifolds are what the group depends on without holding it, each with a number of the caller's. E_FAIL
  // without manifolds.
  HRESULT AppendGroup(const ZavListPtrZavCellManifold& manifolds, const ZavListPtrZavCellManifold& contextual = {},
                      const std::vector<short>& contextualFlags = {}, ZavManifoldAttribute* attribute = nullptr);
  HRESULT RemoveGroup(ZavCellManifoldGroup* group);  // E_FAIL for none, and for one that is named already
  HRESULT RemoveGroup(const ZavListPtrZavCellManifoldGroup& groups);  // up to the first one that is refused

  // Records what became of the groups. Another run can be compared with that once it was compared with the recorded
  // result: groups that hold other faces, and more or fewer of them, are told to the output.
  void WriteOutput(ZavMathStream& stream) const;
  using ZavRiloShapeModifyFaceOperator::DumpOutput;
  void DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level = 1) const;  // nothing at level 0
  bool ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) override;
  bool ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level = 1);  // whatever the level
  // Keeps a record, with which all runs are compared from then on, whatever else is given. False for an empty one.
  bool ReadReferenceOutput(const ZavMathStream& recorded) { return _Reference.Keep(recorded); }

 private:
  ZavReferenceOutput _Reference;
  ZavBody* _Recorded = nullptr;  // result of the run that is compared with
};

std::unique_ptr<ZavRiloShapeDRepGroupOpe> ZavCreateRiloShapeDRepGroupOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavBody* body);

// Makes the operator again from its record, `scale` times as large; null for a record of an unknown version.
std::unique_ptr<ZavRiloShapeDRepGroupOpe> ZavLoadRiloShapeDRepGroupOpe(ZavMathStream& stream, double scale = 1);
