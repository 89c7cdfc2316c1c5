#pragma once
#include <optional>
#include <vector>

#include "ZavRibObj.h"

// Connected faces, of one ribbon or of a bundle, with the wires around them.
class ZavTopRibSki : public ZavRibObj {
 public:
  // Wires of a ribbon's skin know the wire of the same edges on the other side of the border; those of a skin apart do
  // not.
  enum Mode : int { Neighbour = 0, Apart = 2 };
  ZavTopRibSki(ZavRibContainer* container, const ZavListPtrZavTopRibFac& faces, int mode);

  bool ContainsFace(const ZavTopRibFac* face) const { return _FacList.Contains(face); }
  int GetNbFaces() const { return _FacList.Size(); }
  const ZavListPtrZavTopRibFac& GetFaces() const { return _FacList; }
  bool HasSameFaces(const ZavListPtrZavTopRibFac& faces) const;
  void SetRibbon(ZavRibRibbon* ribbon);  // once
  ZavRibRibbon* GetRibbon() const { return _Ribbon; }
  void SetBundle(ZavRibBFil* bundle, bool force = false);  // once, unless forced
  ZavRibBFil* GetBundle() const { return _BFil; }

  // --- Wires ----------------------------------------------------------------------------------------------------
  void BuildWires(bool& irregular);  // irregular: one of them branches
  int GetNbWires() const { return _Wires.Size(); }
  ZavTopRibWir* GetWire(int i) const;          // from 1
  bool IsInnerWire(const ZavTopRibWir* wire);  // runs along an inner loop of its faces
  bool HasSeveralOuterWires();
  // Makes two wires of one that passes twice through the point in which two faces touch: one along the feature, one on
  // the far side.
  void SplitWire(const ZavTopRibFac* face1, const ZavTopRibFac* face2, const ZavRibFeature* feature);

  // --- Faces and edges along them -------------------------------------------------------------------------------
  void OrderFaces();  // as a wire meets them
  ZavTopRibFac* GetFaceInSkin(const ZavTopRibEdg* edge) const;
  // The next edge of the border at a vertex; ambiguous where the border touches itself.
  ZavTopRibEdg* GetNextBorderEdge(const ZavTopRibEdg* edge, ZavTopRibVtx* vertex, bool* ambiguous = nullptr);
  void GetNeighbourFacesAlong(const ZavTopRibWir* wire, ZavListPtrZavTopRibFac& faces) const;
  bool GetCommonEdges(const ZavTopRibSki* other, ZavListPtrZavTopRibEdg& edges) const;
  // Faces with fewer than two neighbours in the skin; the others are interior.
  void GetEndFaces(ZavTopRibFac*& first, ZavTopRibFac*& second, ZavListPtrZavTopRibFac* interior = nullptr) const;
  void GetEndFacesList(ZavListPtrZavTopRibFac& ends, ZavListPtrZavTopRibFac* interior = nullptr) const;

  // --- Priority links between the skin's bundle and those across a wire -----------------------------------------
  void CheckCascLinks(const ZavTopRibWir* wire);
  void CheckNtchLinks(const ZavTopRibWir* wire);
  void CheckPplnLinks(const ZavTopRibWir* wire);
  void CheckRSCOLinks(const ZavTopRibWir* wire);
  void CheckSRadLinks(const ZavTopRibWir* wire);
  void CheckStepLinks(const ZavTopRibWir* wire);
  void CheckTrtgLinks(const ZavTopRibWir* wire);

  void Dump();

 private:
  void CollectBorder();
  void AddWire(const ZavListPtrZavTopRibEdg& edges);
  template <class Judge>
  void CheckLinks(const ZavTopRibWir* wire, Judge* judge, bool (Judge::*link)(ZavRibBFil*, ZavRibBFil*, ZavTopRibEdg*),
                  bool (*concerns)(const ZavTopRibEdg&));

  ZavListPtrZavTopRibFac _FacList;
  int _Mode;
  ZavRibRibbon* _Ribbon = nullptr;
  ZavRibBFil* _BFil = nullptr;
  ZavListPtrZavTopRibWir _Wires;
  std::vector<std::optional<bool>> _InnerWires;  // parallel
  ZavListPtrZavTopRibEdg _InternalEdges, _BorderEdges;
  bool _FacesOrdered = false, _IrregularWires = false;
  std::optional<bool> _SeveralOuterWires;
  int _DumpLevel = 0;
};
