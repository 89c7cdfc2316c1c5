#pragma once
#include "ZavRmbLists.h"
#include "ZavTopRibVtx.h"

// A vertex of the solid with the corner that it becomes.
class ZavTopRmbVtx : public ZavTopRibVtx {
 public:
  using ZavTopRibVtx::ZavTopRibVtx;

  ZavSpcRmbVtx* GetTarget() const { return _Target; }  // null between pieces of one face
  void SetTarget(ZavSpcRmbVtx* target);                // once

 private:
  ZavSpcRmbVtx* _Target = nullptr;
};
