/*
 * Gathers faces from manifolds, by adjacency or by common surface, and spreads sample parameters
 * over a face.
 */
#include "ZavfynFaceUtil.h"

#include <cmath>

#include "ZavRiloShapeUtilities.h"
#include "ZavSurfaceKernel.h"

ZavListPtrZavFace ZavfynFaceUtil::FacesOf(const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  return faces;
}

bool ZavfynFaceUtil::IsConfused2Surfaces(const ZavSurface* a, const ZavSurface* b) {
  return a && a->IsSameAs(b);
}

void ZavfynFaceUtil::AppendOtherHalves(const ZavBody& body, ZavListPtrZavFace& faces) {
  constexpr double Apart = 0.01;
  // The list grows during the loop and its size is read anew, so a half that was just added has
  // its own neighbours searched too. No face enters twice, which ends the loop.
  for (int i = 1; i <= faces.Size(); ++i) {
    const SurfaceForm& form = faces[i]->GetSurface()->GetKernel().GetForm();
    if (form.kind == SurfaceKind::Plane || form.kind == SurfaceKind::Free) continue;
    ZavListPtrZavFace around;
    GetAllAdjacentFaces(faces[i], &body, around);
    for (ZavFace* next : around)
      if (SameSurface(form, next->GetSurface()->GetKernel().GetForm(), Apart)) faces.AppendIfAbsent(next);
  }
}

void ZavfynFaceUtil::GetAllAdjacentFaces(const ZavFace* face, const ZavBody* body, ZavListPtrZavFace& faces) {
  ZavRiloShapeUtilities::GetAdjacentFaces(face, body, faces);
}

void ZavfynFaceUtil::ComputeSamples(const ZavFace* face, int count, std::vector<ZavSurParam>& samples) {
  if (!face || count < 1) return;
  double uMin, vMin, uMax, vMax;
  face->GetSurLimits().GetExtremities(uMin, vMin, uMax, vMax);
  // The inner parameter goes in before the grid, so a count of 1 still gets its place.
  samples.push_back(face->GetInnerParam());
  // The grid is the smallest square that holds the count: 5 gives 3 by 3 cells, tried at their
  // centres until the list has 5 entries.
  const int steps = static_cast<int>(std::ceil(std::sqrt(count)));
  for (int i = 0; i < steps; ++i)
    for (int j = 0; j < steps && static_cast<int>(samples.size()) < count; ++j) {
      const ZavSurParam at(uMin + (uMax - uMin) * (i + 0.5) / steps, vMin + (vMax - vMin) * (j + 0.5) / steps);
      if (face->Locate(at) == -1) samples.push_back(at);
    }
}
