#pragma once
#include "HRESULT.h"
#include "ZavPersistentCell.h"

class ZavPersistentCellInfra;

// How far a selection of faces spreads. Other numbers are known to callers but not yet to the selection, which refuses
// them.
enum class ZavRiloShapeSelectFacePropagateMode {
  SameSurface = 0,    // neighbours that continue a face on its surface: the other half of a hole
  Tangent = 1,        // neighbours over smooth edges
  Protrusion = 2,     // the boss that holds the faces: up to its concave foot
  Depression = 3,     // the hole or pocket that holds the faces: up to its convex rim
  Dependent = 12,     // faces that lie between selected ones only, so that they go when those go
  Joints = 18,        // the same of fillets: their corner patches
  LocalBuild = 27,    // what a move of the faces changes: smooth neighbours follow, the ones around these are trimmed
  TangentAmong = 28,  // over smooth edges, but here the limits are the only faces that may be entered
};

// Spreads the faces over a body, from neighbour to neighbour, without entering the limits. The answer, which replaces
// the output, begins with the given faces; when it holds no more than those, they were a whole feature of that kind.
// E_FAIL without body.
HRESULT ZavRiloShapeSelectFaces(const ZavBody* body, const ZavListPtrZavFace& faces,
                                ZavRiloShapeSelectFacePropagateMode mode, ZavListPtrZavFace& selected,
                                const ZavListPtrZavFace* limits = nullptr);
// On the body that a persistent body stands for.
HRESULT ZavRiloShapeSelectFaces(const ZavPersistentBody* body, const ZavPersistentCellInfra* infra,
                                const ZavListPtrZavFace& faces, ZavRiloShapeSelectFacePropagateMode mode,
                                ZavListPtrZavFace& selected, const ZavListPtrZavFace* limits = nullptr);

// Spreads over every edge along which the faces bend by less than these angles, on convex and on concave edges.
HRESULT ZavRiloShapeSelectFacesWithAngleByConvexityPropagation(const ZavBody* body, const ZavListPtrZavFace& faces,
                                                               double convexAngle, double concaveAngle,
                                                               ZavListPtrZavFace& selected,
                                                               const ZavListPtrZavFace* limits = nullptr);
