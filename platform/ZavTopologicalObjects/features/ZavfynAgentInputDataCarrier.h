#pragma once
#include <vector>

#include "ZavListPtr.h"
#include "ZavMathTransformation.h"
#include "ZavPersistentCell.h"

// What an edit hands through to the agents that build the declarative representation of its result. Kept by the
// infrastructure under the operator that left it.
class ZavfynAgentInputDataCarrier {
 public:
  explicit ZavfynAgentInputDataCarrier(const void* op) : _Operator(op) {}
  virtual ~ZavfynAgentInputDataCarrier() = default;
  const void* GetOperator() const { return _Operator; }

  ZavListPtrZavPersistentFace inputFaces;
  std::vector<double> offsetValues, secondOffsetValues;        // parallel to the input faces, of an offset
  std::vector<ZavMathTransformation> instanceTransformations;  // of a duplicate
  std::vector<int> instanceNumbers;
  bool noStructures = false;  // keeps patterns, offsets and agents out of the creation
  bool duplicate = false;
  bool local = false;
  bool updated = false;

  // Offsets of faces: a value for each, and a second one where an offset has two sides.
  void SetPersistentFaceToOffsetValue(const ZavListPtrZavPersistentFace& faces, const std::vector<double>& values,
                                      const std::vector<double>& secondValues = {}) {
    inputFaces = faces, offsetValues = values, secondOffsetValues = secondValues;
  }

 private:
  const void* _Operator;
};
