#pragma once
#include "ZavRibObj.h"

class ZavVertex;

// A vertex of the body with the edges and faces around it. Complete once these are collected; most questions wait for
// that.
class ZavTopRibVtx : public ZavRibObj {
 public:
  ZavTopRibVtx(ZavRibContainer* container, ZavVertex* vertex);
  ZavTopRibVtx* CastToVtx() override { return this; }
  ZavVertex* GetCell() const { return _Cell; }

  void AddEdge(ZavTopRibEdg* edge);  // one that ends here, once
  void ComputeNeighbourhood();
  bool IsComplete() const { return _IsComplete; }

  int GetNbEdges() const;
  int GetNbFaces() const;
  const ZavListPtrZavTopRibEdg& GetEdges() const;
  const ZavListPtrZavTopRibFac& GetFaces() const;

  bool HasEdge(const ZavTopRibEdg* edge) const;
  bool HasFace(const ZavTopRibFac* face) const;
  void GetEdgesOnFace(const ZavTopRibFac* face, ZavListPtrZavTopRibEdg& edges) const;  // replaces the list
  void CountEdges(int& smooth, int& sharp, int& free) const;
  void GetKind2Edges(ZavListPtrZavTopRibEdg& edges) const;  // smooth, without free borders; replaces the list
  bool IsFreeLinked() const;                                // some edge is a free border

  virtual void Dump();
  void PrintShort() const;

 private:
  void RequireComplete() const;
  ZavTopRibEdg* CollectEdge(class ZavEdge* cell);

  ZavVertex* _Cell;
  ZavListPtrZavTopRibEdg _Edges;
  ZavListPtrZavTopRibFac _Faces;
  bool _IsComplete = false;
  int _DumpLevel = 0;
};
