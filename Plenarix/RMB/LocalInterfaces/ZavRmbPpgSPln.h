#pragma once
#include "ZavMathDirection.h"
#include "ZavRibObj.h"
#include "ZavRmbLists.h"

// What a plane and the round faces that run into it tell about its direction. The plane stays; tori around it are to
// stand square on it.
class ZavRmbPpgSPln : public ZavRmbObj {
 public:
  ZavRmbPpgSPln(ZavRmbContainer* container, ZavSpcRmbFac* plane);

  void Run();  // once
  void ApplyToSpecs();

 private:
  ZavSpcRmbFac* _Plane;
  ZavListPtrZavSpcRmbFac _Cylinders, _Tori;
  ZavMathDirection _Direction;
  double _Area = 0;
  bool _Done = false;
};
