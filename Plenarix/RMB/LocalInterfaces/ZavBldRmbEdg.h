#pragma once
#include "ZavRibObj.h"
#include "ZavRmbLists.h"

// Tells whether a target edge can be built: which kinds of faces meet in it, and how.
class ZavBldRmbEdg : public ZavRmbObj {
 public:
  ZavBldRmbEdg(ZavRmbContainer* container, const ZavSpcRmbEdg* target);

  // Two planes at an angle; a plane and a cylinder or torus; a cylinder and a ball or torus.
  bool IsSupported() const;

 private:
  const ZavSpcRmbEdg* _Target;
};
