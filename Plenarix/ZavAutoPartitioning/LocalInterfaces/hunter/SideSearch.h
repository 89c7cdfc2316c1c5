#pragma once
#include "ZavfynSweepableElementContext.h"

class ZavLiveBody;

// Sorts the faces of a solid into sides. A side begins with all faces that can be reached from one of them over bends
// of less than 30 degrees. Where such a set bends sharply in itself it is split at the sharpest edge, and each part
// again. Fillets that were recognised are no sides; they border the sides that they run out into.
class SideSearch {
 public:
  struct Fillet {
    ZavfynSweepableElementSideStoppingZone::Fillet shape;
    bool maySeed = false;  // a round that replaces a whole wall is a side after all
  };
  using Fillets = ZavHoxHashTableWithAssoc<ZavFace, Fillet>;

  // The features may be null when there are no fillets.
  SideSearch(const ZavBody& body, const ZavLiveBody* features, const Fillets& fillets)
      : _Body(body), _Features(features), _Fillets(fillets) {}
  void HuntSides(ZavfynSweepableElementContext& context) const;

 private:
  using Groups = std::vector<ZavListPtrZavFace>;
  ZavListPtrZavFace Select(ZavFace* seed) const;
  Groups SplitByCurvature(const ZavListPtrZavFace& faces) const;
  Groups SeparateByCurvature(const ZavListPtrZavFace& faces) const;
  ZavListPtrZavEdge GetSharpInternalEdges(const ZavListPtrZavFace& faces) const;
  ZavEdge* ChooseSplittingEdge(const ZavListPtrZavEdge& edges) const;
  ZavfynSweepableElementSideStoppingZone FindFilletsAround(const ZavListPtrZavFace& side) const;

  const ZavBody& _Body;
  const ZavLiveBody* _Features;
  const Fillets& _Fillets;
};
