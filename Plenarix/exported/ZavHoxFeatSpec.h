#pragma once
#include "ZavHoxVirtual.h"

class ZavBody;

enum ZavRftFeatType : int { ZavRftFeatType_HoleBasic = 1, ZavRftFeatType_FilletCst = 2 };

// What it takes to put a feature on a body that lacks it: a fillet (ZavHoxFeatSpecFilletCst) or a hole
// (ZavHoxFeatSpecHoleBasic). Names cells of that body and owns none.
class ZavHoxFeatSpec : public ZavHoxVirtual {
 public:
  // Another type throws "TopOpIntInvalidInput".
  ZavHoxFeatSpec(ZavRftFeatType type, ZavBody* body);

  ZavRftFeatType GetType() const { return _Type; }
  bool IsATypeOf(ZavRftFeatType type) const { return _Type == type; }
  ZavBody* GetInputBody() const { return _Body; }

 private:
  ZavRftFeatType _Type;
  ZavBody* _Body;
};
