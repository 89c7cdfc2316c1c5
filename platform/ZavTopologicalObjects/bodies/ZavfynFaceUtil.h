#pragma once
#include <vector>

#include "ZavBody.h"
#include "ZavListPtrTypes.h"

// Faces and their surfaces.
class ZavfynFaceUtil {
 public:
  static ZavListPtrZavFace FacesOf(const ZavListPtrZavCellManifold& manifolds);
  static bool IsConfused2Surfaces(const ZavSurface* a, const ZavSurface* b);  // the same points, whatever objects
  // Adds what goes on round ones, on the same surface or one that lies up to 0.01 mm off: files may hold a hole in two
  // halves like that, which are one for who picks it.
  static void AppendOtherHalves(const ZavBody& body, ZavListPtrZavFace& faces);
  static void GetAllAdjacentFaces(const ZavFace* face, const ZavBody* body, ZavListPtrZavFace& faces);
  // Places in the material, spread over the face; fewer than asked where it is thin.
  static void ComputeSamples(const ZavFace* face, int count, std::vector<ZavSurParam>& samples);
};
