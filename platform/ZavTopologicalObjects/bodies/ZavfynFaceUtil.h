#pragma once
#include <vector>

#include "ZavBody.h"

// Single faces and their surfaces.
class ZavfynFaceUtil {
 public:
  static bool IsConfused2Surfaces(const ZavSurface* a, const ZavSurface* b);  // the same points, whatever objects
  static void GetAllAdjacentFaces(const ZavFace* face, const ZavBody* body, ZavListPtrZavFace& faces);
  // Places in the material, spread over the face; fewer than asked where it is thin.
  static void ComputeSamples(const ZavFace* face, int count, std::vector<ZavSurParam>& samples);
};
