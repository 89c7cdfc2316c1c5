#pragma once
#include "ZavCell.h"
#include "ZavHoxFeatSpec.h"

// A fillet of one radius on sharp edges.
class ZavHoxFeatSpecFilletCst : public ZavHoxFeatSpec {
 public:
  explicit ZavHoxFeatSpecFilletCst(ZavBody* body) : ZavHoxFeatSpec(ZavRftFeatType_FilletCst, body) {}

  void GetSuperEdge(ZavListPtrZavEdge& edges) const { edges = _SuperEdges; }  // replaces the list
  void SetSuperEdge(const ZavListPtrZavEdge& edges);  // adds to those before; none throws "TopOpIntInvalidInput"
  double GetRadius() const { return _Radius; }
  void SetRadius(double radius) { _Radius = radius; }

 private:
  ZavListPtrZavEdge _SuperEdges;
  double _Radius = 0;
};
