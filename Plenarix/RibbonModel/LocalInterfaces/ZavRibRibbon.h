#pragma once
#include "ZavManifold.h"
#include "ZavRibObj.h"

// A fillet of the body in the model, one ribbon (bone) or corner patch (joint): its faces, the skin that they form, and
// the bundle that it was built with. First all ribbons are initialised, then all are built.
class ZavRibRibbon : public ZavRibObj {
 public:
  using ZavRibObj::ZavRibObj;
  ZavRibRibbon* CastToRibbon() override { return this; }

  virtual void Init();
  virtual void Build();
  virtual void Dump() {}

  void SetManifold(ZavDeclarativeManifold* manifold);  // once
  ZavDeclarativeManifold* GetManifold() const { return _Manifold; }
  unsigned long GetTag() const { return _Tag; }  // of the manifold
  void SetInput(bool input) { _Input = input; }
  bool IsInput() const { return _Input; }  // the caller asked for it

  // Replace the list.
  void GetFaces(ZavListPtrZavFace& faces) const;
  void GetRfoFacs(ZavListPtrZavTopRibFac& faces) const;
  const ZavListPtrZavTopRibFac& GetRfoFacs() const { return _RfoFacs; }
  int GetNbFaces() const;
  ZavTopRibSki* GetSkin() const { return _Skin; }
  bool ContainsFace(const ZavTopRibFac* face) const;
  bool IsEdgeNeighbourFace(const ZavTopRibFac* face) const;  // over an edge
  bool IsNeighbourFace(const ZavTopRibFac* face) const;      // over an edge or a vertex
  bool GetCommonEdges(const ZavRibRibbon* other, ZavListPtrZavTopRibEdg& edges) const;

  void SetBundle(ZavRibBFil* bundle);  // leave the one before first
  ZavRibBFil* GetBundle() const { return _BFil; }
  void LeaveBundle();
  // True without bundle.
  bool IsPropagationPending(int step) const;
  bool IsBundleValid() const;

 protected:
  void RequireInitialised() const {
    if (!_Initialised) ThrowInvalidInput();
  }
  void SetInitialised() { _Initialised = true; }

 private:
  unsigned long _Tag = 0;
  ZavDeclarativeManifold* _Manifold = nullptr;
  bool _Input = false, _Initialised = false;
  ZavListPtrZavCellManifold _CellManifolds;
  ZavListPtrZavFace _Faces;
  ZavListPtrZavTopRibFac _RfoFacs;
  ZavTopRibSki* _Skin = nullptr;
  ZavRibBFil* _BFil = nullptr;
};
