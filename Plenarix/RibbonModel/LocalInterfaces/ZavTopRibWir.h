#pragma once
#include <optional>

#include "ZavRibObj.h"

// One boundary of a skin: edges in running order. The neighbouring skin may have a wire of the same edges, its twin.
class ZavTopRibWir : public ZavRibObj {
 public:
  ZavTopRibWir(ZavRibContainer* container, const ZavListPtrZavTopRibEdg& edges);

  void SetSkin(ZavTopRibSki* skin);  // once
  bool HasSkin() const { return _Skin != nullptr; }
  void SetTwin(ZavTopRibWir* twin);  // once
  bool IsTwinOf(const ZavTopRibWir* other) const;

  int GetNbEdges() const { return _EdgList.Size(); }
  ZavTopRibEdg* GetEdge(int i) const;  // from 1
  const ZavListPtrZavTopRibEdg& GetEdges() const { return _EdgList; }
  bool ContainsEdge(const ZavTopRibEdg* edge) const { return _EdgList.Contains(edge); }
  bool HasSameEdges(const ZavListPtrZavTopRibEdg& edges) const;
  bool HasFace(const ZavTopRibFac* face) const;
  void ComputeVertices();
  bool HasFaceAtVertex(const ZavTopRibFac* face);  // around one of its vertices
  // The edge's face on the far side of the skin's border, and the one in the skin.
  ZavTopRibFac* GetOutsideFace(const ZavTopRibEdg* edge) const;
  ZavTopRibFac* GetInsideFace(const ZavTopRibEdg* edge) const;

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
  bool Chain(ZavListPtrZavTopRibEdg& chain);  // false where it branches
  void StartAtChange();
  void FollowSkinBorder();

  ZavTopRibSki* _Skin = nullptr;
  ZavTopRibWir* _Twin = nullptr;
  ZavListPtrZavTopRibEdg _EdgList;
  int _NbEdg;
  ZavListPtrZavTopRibVtx _Vertices;
  bool _Ordered = false, _NonManifold = false;
  int _OrderingLevel = -1;
  std::optional<bool> _Closed;
  int _GlobalCvxy = Unset;
  int _DumpLevel = 0;
};
