#include "ZavfynFaceUtil.h"

#include <cmath>

#include "ZavRiloShapeUtilities.h"

ZavListPtrZavFace ZavfynFaceUtil::FacesOf(const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  return faces;
}

bool ZavfynFaceUtil::IsConfused2Surfaces(const ZavSurface* a, const ZavSurface* b) {
  return a && a->IsSameAs(b);
}

void ZavfynFaceUtil::GetAllAdjacentFaces(const ZavFace* face, const ZavBody* body, ZavListPtrZavFace& faces) {
  ZavRiloShapeUtilities::GetAdjacentFaces(face, body, faces);
}

void ZavfynFaceUtil::ComputeSamples(const ZavFace* face, int count, std::vector<ZavSurParam>& samples) {
  if (!face || count < 1) return;
  double uMin, vMin, uMax, vMax;
  face->GetSurLimits().GetExtremities(uMin, vMin, uMax, vMax);
  samples.push_back(face->GetInnerParam());
  const int steps = static_cast<int>(std::ceil(std::sqrt(count)));
  for (int i = 0; i < steps; ++i)
    for (int j = 0; j < steps && static_cast<int>(samples.size()) < count; ++j) {
      const ZavSurParam at(uMin + (uMax - uMin) * (i + 0.5) / steps, vMin + (vMax - vMin) * (j + 0.5) / steps);
      if (face->Locate(at) == -1) samples.push_back(at);
    }
}
