/*
 * Checks that all faces belong to the body, then asks the kernel for the one direction they share.
 * Run must come before the direction is read, and GetExtrusionDirection needs IsExtrusion to hold.
 */
#include "ExtrusionRecogniser.h"

#include <TopoDS.hxx>

#include "ExtrudedFacesKernel.h"
#include "ZavCellKernel.h"
#include "ZavMathKernel.h"

std::unique_ptr<ExtrusionRecogniser> ExtrusionRecogniser::CreateExtrusionRecogniser(const ZavBody* body,
                                                                                    const ZavShell*,
                                                                                    const ZavListPtrZavFace& faces,
                                                                                    const ZavSoftwareConfiguration*) {
  if (!body || faces.IsEmpty()) return nullptr;
  for (const ZavFace* face : faces)
    if (!face || !body->Contains(face)) return nullptr;
  return std::unique_ptr<ExtrusionRecogniser>(new ExtrusionRecogniser(faces));
}

int ExtrusionRecogniser::Run() {
  std::vector<TopoDS_Face> faces;
  for (const ZavFace* face : _Faces) faces.push_back(TopoDS::Face(face->GetKernel().shape));
  // A second run that finds nothing must not leave the direction of the first.
  _Direction.reset();
  if (const std::optional<gp_Dir> direction = ExtrusionOfFaces(faces)) _Direction = FromKernel(gp_Vec(*direction));
  // Also 0 when there is no direction: only IsExtrusion tells that.
  return 0;
}
