/*
 * Gathers all faces in one draft builder before building once, and lets the outcome through only
 * when ChangeIsSound accepts it.
 */
#include "DraftKernel.h"

#include <BRepOffsetAPI_DraftAngle.hxx>
#include <Standard_ErrorHandler.hxx>

#include "OutcomeKernel.h"

KernelResult Draft(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Pln& neutral,
                   const gp_Dir& direction, double angle) {
  const std::vector<TopoDS_Shape> all(faces.begin(), faces.end());
  if (faces.empty()) throw KernelFailure("no face to draft");
  try {
    OCC_CATCH_SIGNALS
    BRepOffsetAPI_DraftAngle maker(solid);
    for (const TopoDS_Face& face : faces) {
      // Adding a face also takes its smooth neighbours along, so a listed face may be in already.
      if (!maker.ModifiedFaces().IsEmpty() && maker.ModifiedFaces().Contains(face)) continue;
      maker.Add(face, direction, angle, neutral);
      if (!maker.AddDone()) throw KernelFailure("the face cannot be drafted about this plane", {face});
    }
    maker.Build();
    if (maker.IsDone() && ChangeIsSound(solid, maker.Shape())) return OutcomeOf({solid}, maker);
  } catch (const Standard_Failure&) {
  }
  // A build that is unfinished or unsound ends here, just like an exception of the kernel.
  throw KernelFailure("the neighbours of the drafted faces do not meet them any more", all);
}
