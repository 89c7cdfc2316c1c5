#pragma once
#include <vector>

#include "ZavBody.h"

class ZavMathBox;
class ZavMathCircle;
class ZavMathLine;

// Where faces lie, on which surfaces, and where they look.
class ZavFaceSetGeometry {
 public:
  static ZavSurface* RetrieveUnderlyingSurface(const ZavFace* face);
  static void GetFacesFromSurface(const ZavSurface* surface, const ZavBody* body, ZavListPtrZavFace& faces);
  static void GroupFacesBySurface(const ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>& groups);
  static bool OnlyOnOnePlaneBody(const ZavBody* body);
  static bool GetCircle(const ZavEdge* edge, ZavMathCircle& circle);
  // Out of the material, weighted by area. False when the normals cancel out.
  static bool EvalAverageNormal(const ZavListPtrZavFace& faces, const ZavBody* body, ZavMathVector& normal,
                                ZavMathPoint& point);
  static ZavMathPoint EstimateBodyCenterThroughFaceCenter(const ZavBody* body);
  static void GetImpactedByBBFaceList(const ZavBody* body, const ZavMathBox& box, ZavListPtrZavFace& faces);
  // Extent of the faces along the line; `low` is its lower end, on the line.
  static double CalculateLengthOfFeatureAlongAnAxis(const ZavListPtrZavFace& faces, const ZavMathLine& line,
                                                    ZavMathPoint& low);
};
