#pragma once
#include "ZavRibObj.h"
#include "ZavRmbLists.h"

// A corner that the solid is to have, with the target edges and faces around it.
class ZavSpcRmbVtx : public ZavRmbObj {
 public:
  ZavSpcRmbVtx(ZavRmbContainer* container, ZavTopRmbVtx* vertex);

  void AddEdgeSpec(ZavSpcRmbEdg* edge);
  // From the edges, once these are all there. Throws where they do not close around the corner.
  void CollectFromEdgeSpecs();
  const ZavListPtrZavSpcRmbEdg& GetEdgeSpecs() const { return _Edges; }
  const ZavListPtrZavSpcRmbFac& GetFaceSpecs() const { return _Faces; }
  bool IsOnBorder() const;

 private:
  ZavListPtrZavSpcRmbEdg _Edges;
  ZavListPtrZavSpcRmbFac _Faces;
};
