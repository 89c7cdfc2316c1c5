#pragma once
#include "EditTry.h"
#include "ZavMathVector.h"

class ZavRiloShapeSingleModifyFaceImpl;

// Tells why an edit can come to no right result, where that shows before anything is tried: else all ways would search
// for one.
class EditForesight {
 public:
  explicit EditForesight(ZavRiloShapeSingleModifyFaceImpl& op) : _Op(op) {}
  EditFaults FindFaults() const;

 private:
  bool GoesThroughItsWall(const ZavFace* moved, const ZavMathVector& shift) const;

  ZavRiloShapeSingleModifyFaceImpl& _Op;
};
