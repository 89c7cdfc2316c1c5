#pragma once
#include <memory>
#include <vector>

#include "ZavBody.h"
#include "ZavMathPlane.h"
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

// Finds the planes that mirror a body, or some of its faces, onto itself. Makes no body.
//
//   auto op = ZavCreateRiloShapeAutoMirrorOpe(&factory, &topData, body);
//   if (op->Run() == 0)
//     for (const ZavMathPlane& plane : op->GetPlaneOfSymmetryList()) services.AppendMirrorPlane(plane);
class ZavRiloShapeAutoMirrorOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  // Up to three planes that are square to each other, those square to the main axes first.
  std::vector<ZavMathPlane> GetPlaneOfSymmetryList() const;
  bool GetPlaneOfSymmetry(ZavMathPlane& plane) const;  // false, and the plane as it was, unless there is just one

  // Records the planes that a run found, and compares another run with that. Differences are written to the output.
  void WriteOutput(ZavMathStream& stream) const;
  using ZavRiloShapeOperator::ValidateOutput;
  bool ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output) const;
};

std::unique_ptr<ZavRiloShapeAutoMirrorOpe> ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory,
                                                                           const ZavTopData* data, ZavBody* body,
                                                                           const ZavListPtrZavFace& faces = {});
// On a body of a larger edit.
std::unique_ptr<ZavRiloShapeAutoMirrorOpe> ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory,
                                                                           const ZavTopData* data,
                                                                           ZavPersistentBody* body, ZavRiloInfra& infra,
                                                                           const ZavListPtrZavFace& faces = {});

// Makes the operator again from its record, `scale` times as large; null for a record of an unknown version.
std::unique_ptr<ZavRiloShapeAutoMirrorOpe> ZavLoadRiloShapeAutoMirror(ZavMathStream& stream, double scale = 1);
