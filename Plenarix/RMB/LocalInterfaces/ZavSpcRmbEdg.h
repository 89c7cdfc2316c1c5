#pragma once
#include "ZavListPtrTypes.h"
#include "ZavRibObj.h"
#include "ZavRmbLists.h"

// Where two faces that the solid is to have meet: all of its edges between them.
class ZavSpcRmbEdg : public ZavRmbObj {
 public:
  // `second` is null on a free border.
  ZavSpcRmbEdg(ZavRmbContainer* container, ZavTopRmbEdg* edge, ZavSpcRmbFac* first, ZavSpcRmbFac* second);

  void AddEdge(ZavTopRmbEdg* edge);
  ZavSpcRmbFac* GetOtherFaceSpec(const ZavSpcRmbFac* face) const;
  bool IsSmooth() const;  // its shortest edge tells

 private:
  ZavListPtrZavTopRmbEdg _Edges;
  ZavSpcRmbFac *_First, *_Second;
};
