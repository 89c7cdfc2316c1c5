#pragma once
#include "ZavRibObj.h"
#include "ZavRmbLists.h"

// Tells whether a target corner can be built: how many smooth and sharp edges meet in it.
class ZavBldRmbVtx : public ZavRmbObj {
 public:
  ZavBldRmbVtx(ZavRmbContainer* container, const ZavSpcRmbVtx* target);

  // Three sharp edges, one smooth and two sharp ones, three smooth ones, or four smooth ones between a plane, two
  // cylinders and a ball or torus.
  bool IsSupported() const;

 private:
  const ZavSpcRmbVtx* _Target;
};
