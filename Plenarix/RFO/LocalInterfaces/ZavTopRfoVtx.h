#pragma once
#include "ZavRfoObj.h"

class ZavVertex;

// A vertex of the body with the edges and faces around it. Complete once these are collected; most questions wait for
// that.
class ZavTopRfoVtx : public ZavRfoObj {
 public:
  ZavTopRfoVtx(ZavRfoContainer* container, ZavVertex* vertex);
  ZavTopRfoVtx* CastToVtx() override { return this; }
  ZavVertex* GetCell() const { return _Cell; }

  void AddEdge(ZavTopRfoEdg* edge);  // one that ends here, once
  void ComputeNeighbourhood();
  bool IsComplete() const { return _IsComplete; }

  int GetNbEdges() const;
  int GetNbFaces() const;
  const ZavListPtrZavTopRfoEdg& GetEdges() const;
  const ZavListPtrZavTopRfoFac& GetFaces() const;

  bool HasEdge(const ZavTopRfoEdg* edge) const;
  bool HasFace(const ZavTopRfoFac* face) const;
  void GetEdgesOnFace(const ZavTopRfoFac* face, ZavListPtrZavTopRfoEdg& edges) const;  // replaces the list
  void CountEdges(int& smooth, int& sharp, int& free) const;
  void GetKind2Edges(ZavListPtrZavTopRfoEdg& edges) const;  // smooth, without free borders; replaces the list
  bool IsFreeLinked() const;                                // some edge is a free border

  virtual void Dump();
  void PrintShort() const;

 private:
  void RequireComplete() const;
  ZavTopRfoEdg* CollectEdge(class ZavEdge* cell);

  ZavVertex* _Cell;
  ZavListPtrZavTopRfoEdg _Edges;
  ZavListPtrZavTopRfoFac _Faces;
  bool _IsComplete = false;
  int _DumpLevel = 0;
};
