/*
 * Collects the flat faces that SilhouetteOf finds for the body and the plane in one compound, and
 * makes a body of the factory from it; without faces the result is null.
 */
#include "ZavTopSilhouette.h"

#include <BRep_Builder.hxx>
#include <TopoDS_Compound.hxx>

#include "SilhouetteKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopSilhouette::Compute() {
  const std::vector<TopoDS_Face> shadow = SilhouetteOf(ZavShapeOf(*_Body), KernelAxes(_Plane));
  if (shadow.empty()) return nullptr;
  TopoDS_Compound faces;
  BRep_Builder().MakeCompound(faces);
  for (const TopoDS_Face& face : shadow) BRep_Builder().Add(faces, face);
  return ZavBodyOf(*GetFactory(), faces, "Silhouette");
}
