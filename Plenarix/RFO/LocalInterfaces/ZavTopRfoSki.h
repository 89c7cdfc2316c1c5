#pragma once
#include <optional>
#include <vector>

#include "ZavRfoObj.h"

// Connected faces, of one ribbon or of a bundle, with the wires around them.
class ZavTopRfoSki : public ZavRfoObj {
 public:
  // Wires of a ribbon's skin know the wire of the same edges on the other side of the border; those of a skin apart do
  // not.
  enum Mode : int { Neighbour = 0, Apart = 2 };
  ZavTopRfoSki(ZavRfoContainer* container, const ZavListPtrZavTopRfoFac& faces, int mode);

  bool ContainsFace(const ZavTopRfoFac* face) const { return _FacList.Contains(face); }
  int GetNbFaces() const { return _FacList.Size(); }
  const ZavListPtrZavTopRfoFac& GetFaces() const { return _FacList; }
  bool HasSameFaces(const ZavListPtrZavTopRfoFac& faces) const;
  void SetRibbon(ZavRfoRibbon* ribbon);  // once
  ZavRfoRibbon* GetRibbon() const { return _Ribbon; }
  void SetBundle(ZavRfoBFil* bundle, bool force = false);  // once, unless forced
  ZavRfoBFil* GetBundle() const { return _BFil; }

  // --- Wires ----------------------------------------------------------------------------------------------------
  void BuildWires(bool& irregular);  // irregular: one of them branches
  int GetNbWires() const { return _Wires.Size(); }
  ZavTopRfoWir* GetWire(int i) const;          // from 1
  bool IsInnerWire(const ZavTopRfoWir* wire);  // runs along an inner loop of its faces
  bool HasSeveralOuterWires();
  // Makes two wires of one that passes twice through the point in which two faces touch: one along the feature, one on
  // the far side.
  void SplitWire(const ZavTopRfoFac* face1, const ZavTopRfoFac* face2, const ZavRfoFeature* feature);

  // --- Faces and edges along them -------------------------------------------------------------------------------
  void OrderFaces();  // as a wire meets them
  ZavTopRfoFac* GetFaceInSkin(const ZavTopRfoEdg* edge) const;
  // The next edge of the border at a vertex; ambiguous where the border touches itself.
  ZavTopRfoEdg* GetNextBorderEdge(const ZavTopRfoEdg* edge, ZavTopRfoVtx* vertex, bool* ambiguous = nullptr);
  void GetNeighbourFacesAlong(const ZavTopRfoWir* wire, ZavListPtrZavTopRfoFac& faces) const;
  bool GetCommonEdges(const ZavTopRfoSki* other, ZavListPtrZavTopRfoEdg& edges) const;
  // Faces with fewer than two neighbours in the skin; the others are interior.
  void GetEndFaces(ZavTopRfoFac*& first, ZavTopRfoFac*& second, ZavListPtrZavTopRfoFac* interior = nullptr) const;
  void GetEndFacesList(ZavListPtrZavTopRfoFac& ends, ZavListPtrZavTopRfoFac* interior = nullptr) const;

  // --- Priority links between the skin's bundle and those across a wire -----------------------------------------
  void CheckCascLinks(const ZavTopRfoWir* wire);
  void CheckNtchLinks(const ZavTopRfoWir* wire);
  void CheckPplnLinks(const ZavTopRfoWir* wire);
  void CheckRSCOLinks(const ZavTopRfoWir* wire);
  void CheckSRadLinks(const ZavTopRfoWir* wire);
  void CheckStepLinks(const ZavTopRfoWir* wire);
  void CheckTrtgLinks(const ZavTopRfoWir* wire);

  void Dump();

 private:
  void CollectBorder();
  void AddWire(const ZavListPtrZavTopRfoEdg& edges);
  template <class Judge>
  void CheckLinks(const ZavTopRfoWir* wire, Judge* judge, bool (Judge::*link)(ZavRfoBFil*, ZavRfoBFil*, ZavTopRfoEdg*),
                  bool (*concerns)(const ZavTopRfoEdg&));

  ZavListPtrZavTopRfoFac _FacList;
  int _Mode;
  ZavRfoRibbon* _Ribbon = nullptr;
  ZavRfoBFil* _BFil = nullptr;
  ZavListPtrZavTopRfoWir _Wires;
  std::vector<std::optional<bool>> _InnerWires;  // parallel
  ZavListPtrZavTopRfoEdg _InternalEdges, _BorderEdges;
  bool _FacesOrdered = false, _IrregularWires = false;
  std::optional<bool> _SeveralOuterWires;
  int _DumpLevel = 0;
};
