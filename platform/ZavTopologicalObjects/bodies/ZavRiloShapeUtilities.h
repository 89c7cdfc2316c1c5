#pragma once
#include "ZavCellJournals.h"
#include "ZavCellLists.h"
#include "ZavCellsAround.h"
#include "ZavConnectedCells.h"
#include "ZavFaceSetBorders.h"
#include "ZavFaceSetGeometry.h"
#include "ZavFeaturesOfFaces.h"

// What operators ask about sets of faces, edges and vertices, all under one name; each subject has a class and a header
// of its own. Results are appended, each object once and in a stable order; null objects in the input are passed over.
//
//   ZavListPtrZavEdge rim;
//   ZavRiloShapeUtilities::GetBorders(holeFaces, rim);
//   ZavRiloShapeUtilities::GetAdjacentFaces(rim, body, around);
class ZavRiloShapeUtilities : public ZavCellLists,
                              public ZavCellsAround,
                              public ZavFaceSetBorders,
                              public ZavConnectedCells,
                              public ZavFaceSetGeometry,
                              public ZavFeaturesOfFaces,
                              public ZavCellJournals {
 public:
  static ZavDomain* GetLumpDomainFromVolume(const ZavVolume* volume, const ZavBody* body);
  // Bodies of existing domains, with what their faces mean; no boolean. Null without domains.
  static ZavBody* CreateNewBodyByMergingBodyList(const ZavListPtrZavBody& bodies);
  static ZavBody* CreateNewBodyWithDomainList(const ZavListPtrZavDomain& domains, const ZavListPtrZavBody& from);
  static void GetLyingOnFacesFromWire(const ZavWire* wire, const ZavBody* body, ZavListPtrZavFace& faces);
};
