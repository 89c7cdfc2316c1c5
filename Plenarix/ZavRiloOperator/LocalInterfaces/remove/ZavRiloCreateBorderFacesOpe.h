#pragma once
#include "ZavPersistentOperator.h"

class ZavRiloInfra;

// Thickens the faces around some faces of a skin by a thin wall, so that they have neighbours on every side and can be
// edited like those of a solid. What the wall has beyond the skin itself is filed in the infrastructure as border
// faces, under the operator number. The result is the wall; the rest of the skin waits beside it.
class ZavRiloCreateBorderFacesOpe : public ZavPersistentOperator {
 public:
  using ZavPersistentOperator::ZavPersistentOperator;
  static const ZavString* GetDefaultOperatorId();
  // The wall lies on the side that turns away from this body. Default: where the normals point.
  void SetBodyForThickDirection(ZavBody* body);
  void SetNumOperatorIdForFollowerFromUnstream(int number);
};

// The other faces extend the region that is thickened, and an edge between them and the given ones decides the side
// where it is sharp. Null, and noted, when something is missing.
std::unique_ptr<ZavRiloCreateBorderFacesOpe> ZavCreateRiloCreateBorderFacesOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavPersistentFace& faces,
    const ZavListPtrZavPersistentFace& otherFaces, ZavRiloInfra* infra, int numOperatorId);
// The same for a plain skin, in an infrastructure of its own.
std::unique_ptr<ZavRiloCreateBorderFacesOpe> ZavCreateRiloCreateBorderFacesOpe(ZavGeoFactory& factory,
                                                                               const ZavTopData& data, ZavBody& body,
                                                                               const ZavListPtrZavFace& faces,
                                                                               const ZavListPtrZavFace& otherFaces);
// From a record; null when it cannot be read.
std::unique_ptr<ZavRiloCreateBorderFacesOpe> ZavLoadRiloCreateBorderFaces(ZavMathStream& stream, double scale = 1);
