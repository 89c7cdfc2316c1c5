#pragma once
#include "ZavMathPoint.h"
#include "ZavRibObj.h"
#include "ZavRmbLists.h"

// An edge that the solid is to have: those of its edges that run between the same two target faces.
class ZavSpcRmbEdg : public ZavRmbObj {
 public:
  // `second` is null on a free border.
  ZavSpcRmbEdg(ZavRmbContainer* container, ZavTopRmbEdg* edge, ZavSpcRmbFac* first, ZavSpcRmbFac* second);

  void AddEdge(ZavTopRmbEdg* edge);
  const ZavListPtrZavTopRmbEdg& GetEdges() const { return _Edges; }
  ZavSpcRmbFac* GetFaceSpec(int side) const;  // 1 or 2
  ZavSpcRmbFac* GetOtherFaceSpec(const ZavSpcRmbFac* face) const;
  bool IsOneSided() const { return !_Second; }
  bool IsSmooth() const;  // its shortest edge tells

  // Finds its ends, and tells them. A closed chain of edges has none and is not supported.
  void BuildVertexSpecs();

 private:
  ZavListPtrZavTopRmbEdg _Edges;
  ZavSpcRmbFac *_First, *_Second;
  bool _HasEnds = false;
};
