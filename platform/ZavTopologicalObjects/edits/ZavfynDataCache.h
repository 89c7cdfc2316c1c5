#pragma once
#include "ZavBody.h"

// Answers adjacency over a list of bodies that an edit looks at again and again.
class ZavfynDataCache {
 public:
  // Bodies that left the list are forgotten.
  void UpdateBodyList(const ZavListPtrZavBody& bodies) { _Bodies = bodies; }
  ZavBody* GetBody(const ZavCell* cell) const;  // the first that holds the cell; null when none does
  void GetFaceList(const ZavEdge* edge, ZavListPtrZavFace& faces) const;

 private:
  ZavListPtrZavBody _Bodies;
};
