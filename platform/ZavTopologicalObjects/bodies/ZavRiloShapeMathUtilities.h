#pragma once
#include "ZavBody.h"
#include "ZavMathBox.h"
#include "ZavMathTransformation.h"

// Comparisons with tolerance, and measures of faces. A missing factory means the default tolerance.
class ZavRiloShapeMathUtilities {
 public:
  // --- Points, lines and planes ---------------------------------------------------------------------------------
  static bool AreSamePoint(const ZavMathPoint& a, const ZavMathPoint& b, double tolerance);
  static bool AreSameVector(const ZavMathVector& a, const ZavMathVector& b, double tolerance);  // each coordinate
  static bool AreParallel(const ZavMathVector& a, const ZavMathVector& b, double angle);        // opposite ones are
  // The same points, whatever origin and sense.
  static bool AreSamePlane(const ZavMathPlane& a, const ZavMathPlane& b, double tolerance);
  static bool AreSamePlane(const ZavMathPlane& a, const ZavMathPlane& b, const ZavGeoFactory* factory = nullptr);
  static bool AreSameMathPlaneList(const ZavListVal<ZavMathPlane>& a, const ZavListVal<ZavMathPlane>& b,
                                   const ZavGeoFactory* factory = nullptr);  // in whatever order
  static bool AreOrthogonalMathPlanes(const ZavMathPlane& a, const ZavMathPlane& b);
  static bool AreCoplanarMathLine(const ZavMathLine& a, const ZavMathLine& b, const ZavGeoFactory* factory = nullptr);
  static double GetAngle(const ZavMathPlane& plane, const ZavMathLine& line);  // 0 in the plane, pi/2 across it

  // --- Transformations ------------------------------------------------------------------------------------------
  static bool AreSameTransfo(const ZavMathTransformation& a, const ZavMathTransformation& b, double tolerance = 1e-6);
  static bool IsTransfoNull(const ZavMathTransformation& transformation, const ZavGeoFactory* factory = nullptr);
  static int GetTransformationType(
      const ZavMathTransformation& transformation);  // 1 translation, 2 rotation, 3 other moves

  // --- Faces ----------------------------------------------------------------------------------------------------
  static ZavMathBox ComputeMathBox(const ZavListPtrZavFace& faces);
  static ZavMathPoint GetCenter(const ZavListPtrZavFace& faces);  // of their area: in the plane of flat ones
  // The plane, cylinder, cone, sphere or torus that a face lies on, also where it is stored as a free form; then one is
  // created, for the caller to remove. Null for other faces.
  static ZavSurface* GetElementarySurface(const ZavFace* face, bool& created);
};
