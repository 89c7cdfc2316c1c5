#pragma once
#include "ZavBody.h"

class ZavMathCircle;
class ZavMathTransformation;

// Single edges.
class ZavfynEdgeUtil {
 public:
  static ZavMathPoint ComputeMiddlePoint(const ZavEdge* edge) { return edge ? edge->GetMiddlePoint() : ZavMathPoint(); }
  // The edges before and after it in the face's loop. False when it does not bound the face.
  static bool GetAdjacentEdgesOnFace(const ZavEdge* edge, const ZavFace* face, ZavEdge*& before, ZavEdge*& after);
  // The second circle is the image of the first one.
  static bool SameCircle(const ZavMathCircle& a, const ZavMathCircle& b, const ZavMathTransformation& transformation,
                         const ZavGeoFactory* factory);
};
