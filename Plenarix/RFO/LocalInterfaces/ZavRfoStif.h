#pragma once
#include "ZavRfoFeature.h"

// A thin rib: its top is one tritangent fillet between two flat sides.
class ZavRfoStif : public ZavRfoFeature {
 public:
  explicit ZavRfoStif(ZavRibContainer* container) : ZavRfoFeature(container, Stiffener) {}
  ZavRfoStif* CastToStif() override { return this; }

  void SetFaces(const ZavListPtrZavTopRfoFac& faces);                               // once
  const ZavListPtrZavTopRfoFac& GetPlanarFaces() const { return _Planar; }          // its sides
  const ZavListPtrZavTopRfoFac& GetTritangentFaces() const { return _Tritangent; }  // its top
  void SplitTritangentFaces(ZavListPtrZavTopRfoFac& cylinders, ZavListPtrZavTopRfoFac& cones) const;
  // The cylinder of the top, or else its cone. Null when there is none; several throw "TopOpIntNotImplemented".
  ZavTopRfoFac* GetTop() const;
  // The only face of the sides, or of the top, that lies beside a ribbon; null for none and for several.
  ZavTopRfoFac* FindPlanarEdgeNeighbour(const ZavRfoRibbon* ribbon) const;  // over an edge
  ZavTopRfoFac* FindPlanarNeighbour(const ZavRfoRibbon* ribbon) const;      // over an edge or a vertex
  ZavTopRfoFac* FindTritangentEdgeNeighbour(const ZavRfoRibbon* ribbon) const;

 protected:
  void Close() override;

 private:
  ZavListPtrZavTopRfoFac _Tritangent, _Planar;
};
