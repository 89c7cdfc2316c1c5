#pragma once
#include <vector>

#include "ZavBodyOperator.h"

// Gives fillets and chamfers another size where they are: what crosses them or lies across them stays as it is. For
// those that stand alone between two sides; others have to come off and be built again.
class ZavTopResizeRibbons : public ZavBodyOperator {
 public:
  ZavTopResizeRibbons(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

  void AppendFillet(const ZavListPtrZavFace& faces, double radius) { _Fillets.push_back({faces, radius, 0}); }
  void AppendCone(const ZavListPtrZavFace& faces, double growth) { _Fillets.push_back({faces, 0, growth}); }
  // One that the body's features know; how many times as wide it gets on its first and second side.
  void AppendChamfer(const ZavListPtrZavFace& faces, double first, double second) {
    _Chamfers.push_back({faces, {first, second}});
  }

 protected:
  ZavBody* Compute() override;

 private:
  struct Fillet {
    ZavListPtrZavFace faces;
    double radius, growth;
  };
  struct Chamfer {
    ZavListPtrZavFace faces;
    double growth[2];
  };
  ZavBody* _Body;
  std::vector<Fillet> _Fillets;
  std::vector<Chamfer> _Chamfers;
};
