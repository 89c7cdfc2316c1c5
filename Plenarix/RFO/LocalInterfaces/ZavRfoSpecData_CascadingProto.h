#pragma once
#include "ZavRfoSpecData.h"

// For runs of the extended mode, which may tell something about cascades here. They find nothing yet.
class ZavRfoSpecData_CascadingProto : public ZavRfoSpecData {
 public:
  using ZavRfoSpecData::ZavRfoSpecData;

  bool IsCascadeFound() const { return _CascadeFound; }
  void SetCascadeFound(bool found) { _CascadeFound = found; }

  // An empty record: the mode is always the same.
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream) override;

 private:
  bool _CascadeFound = false;
};
