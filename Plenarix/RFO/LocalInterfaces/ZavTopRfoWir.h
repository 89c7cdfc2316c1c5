#pragma once
#include <optional>

#include "ZavRfoObj.h"

// One boundary of a skin: edges in running order. The neighbouring skin may have a wire of the same edges, its twin.
class ZavTopRfoWir : public ZavRfoObj {
 public:
  ZavTopRfoWir(ZavRfoContainer* container, const ZavListPtrZavTopRfoEdg& edges);

  void SetSkin(ZavTopRfoSki* skin);  // once
  bool HasSkin() const { return _Skin != nullptr; }
  void SetTwin(ZavTopRfoWir* twin);  // once
  bool IsTwinOf(const ZavTopRfoWir* other) const;

  int GetNbEdges() const { return _EdgList.Size(); }
  ZavTopRfoEdg* GetEdge(int i) const;  // from 1
  const ZavListPtrZavTopRfoEdg& GetEdges() const { return _EdgList; }
  bool ContainsEdge(const ZavTopRfoEdg* edge) const { return _EdgList.Contains(edge); }
  bool HasSameEdges(const ZavListPtrZavTopRfoEdg& edges) const;
  bool HasFace(const ZavTopRfoFac* face) const;
  void ComputeVertices();
  bool HasFaceAtVertex(const ZavTopRfoFac* face);  // around one of its vertices
  // The edge's face on the far side of the skin's border, and the one in the skin.
  ZavTopRfoFac* GetOutsideFace(const ZavTopRfoEdg* edge) const;
  ZavTopRfoFac* GetInsideFace(const ZavTopRfoEdg* edge) const;

  // Puts the edges in running order, beginning where their class changes. Where the chain branches it follows the
  // border of the skin and says so.
  void ComputeOrder(bool& nonManifold, int level);
  void ComputeOrderSafely(bool& failed, bool& nonManifold, int level);
  bool IsClosed() const;  // known once ordered

  void ComputeGlobalConvexity();
  void ComputeGlobalConvexityChecked();  // throws before the order is known
  bool IsGloballyConcave() { return GetGlobalCvxy() == Concave; }
  bool IsGloballyConvex() { return GetGlobalCvxy() == Convex; }
  bool IsGloballyKind2() { return GetGlobalCvxy() == Smooth; }
  bool HasGlobalSign() { return GetGlobalCvxy() == Concave || GetGlobalCvxy() == Convex || GetGlobalCvxy() == Signed; }
  int GetGlobalCvxy() { return ComputeGlobalConvexity(), _GlobalCvxy; }

  void Dump();

 private:
  // What all its edges have in common.
  enum Convexity {
    Concave = -1,
    Unset = 0,
    Convex = 1,
    Smooth = 2,
    Signed = 3,
    Free = 4,
    Mixed = 5,
    WithConcave = 6,
    WithBoth = 7,
    Undecided = 66
  };
  bool Chain(ZavListPtrZavTopRfoEdg& chain);  // false where it branches
  void StartAtChange();
  void FollowSkinBorder();

  ZavTopRfoSki* _Skin = nullptr;
  ZavTopRfoWir* _Twin = nullptr;
  ZavListPtrZavTopRfoEdg _EdgList;
  int _NbEdg;
  ZavListPtrZavTopRfoVtx _Vertices;
  bool _Ordered = false, _NonManifold = false;
  int _OrderingLevel = -1;
  std::optional<bool> _Closed;
  int _GlobalCvxy = Unset;
  int _DumpLevel = 0;
};
