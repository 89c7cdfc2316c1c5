/*
 * Takes faces off a solid with Open CASCADE's defeaturing, which extends the neighbouring faces
 * over the gap.
 */
#include "RemoveFacesKernel.h"

#include <BRepAlgoAPI_Defeaturing.hxx>
#include <Standard_ErrorHandler.hxx>

#include "OutcomeKernel.h"

KernelResult RemoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, std::vector<TopoDS_Face>* left) {
  if (left) left->clear();
  BRepAlgoAPI_Defeaturing remover;
  remover.SetShape(solid);
  for (const TopoDS_Face& face : faces) remover.AddFaceToRemove(face);
  remover.SetRunParallel(Standard_False);
  remover.Build();
  // A warning counts as failure too, since the algorithm only warns when it had to leave a face in
  // place.
  if (remover.HasErrors() || remover.HasWarnings()) throw KernelFailure("the faces cannot be removed", {faces.begin(), faces.end()});
  return OutcomeOf({solid}, remover);
}
