#pragma once
#include "ZavManifold.h"
#include "ZavRfoObj.h"

// A fillet of the body in the model, one ribbon (bone) or corner patch (joint): its faces, the skin that they form, and
// the bundle that it was built with. First all ribbons are initialised, then all are built.
class ZavRfoRibbon : public ZavRfoObj {
 public:
  using ZavRfoObj::ZavRfoObj;
  ZavRfoRibbon* CastToRibbon() override { return this; }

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
  void GetRfoFacs(ZavListPtrZavTopRfoFac& faces) const;
  const ZavListPtrZavTopRfoFac& GetRfoFacs() const { return _RfoFacs; }
  int GetNbFaces() const;
  ZavTopRfoSki* GetSkin() const { return _Skin; }
  bool ContainsFace(const ZavTopRfoFac* face) const;
  bool IsEdgeNeighbourFace(const ZavTopRfoFac* face) const;  // over an edge
  bool IsNeighbourFace(const ZavTopRfoFac* face) const;      // over an edge or a vertex
  bool GetCommonEdges(const ZavRfoRibbon* other, ZavListPtrZavTopRfoEdg& edges) const;

  void SetBundle(ZavRfoBFil* bundle);  // leave the one before first
  ZavRfoBFil* GetBundle() const { return _BFil; }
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
  ZavListPtrZavTopRfoFac _RfoFacs;
  ZavTopRfoSki* _Skin = nullptr;
  ZavRfoBFil* _BFil = nullptr;
};
