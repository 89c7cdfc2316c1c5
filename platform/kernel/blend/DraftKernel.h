#pragma once
// Leans faces against a pulling direction.

#include <TopoDS_Face.hxx>
#include <gp_Dir.hxx>
#include <gp_Pln.hxx>

#include "ReintersectKernel.h"

inline namespace kernel {

// Faces that lean by `angle` (radians) against `direction`. Each turns about its line in the neutral plane. A positive
// angle takes material away on the side of the plane that the direction points to.
struct FaceDraft {
  std::vector<TopoDS_Face> faces;
  gp_Pln neutral;
  gp_Dir direction;
  double angle = 0;
  std::vector<TopoDS_Face> still = {};  // stay where they are, also where they continue one of the faces
  // Stay although they run on smoothly from the faces, and would lean with them. Where one continues a flat face on its
  // own plane, a step leads from there to where the face is then.
  std::vector<TopoDS_Face> limits = {};
  // Edges on the faces, which stay in place of the line in the neutral plane: where a wall stands on a round ground.
  std::vector<TopoDS_Edge> hinge = {};
  bool alone = false;  // walls that run on smoothly from the faces do not lean along: the draft may be refused then
};

// All at once. Smooth neighbours follow.
KernelResult Draft(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts);
// A straight prism whose walls lean about a plane across its direction. Null where they lean so much that one of them
// goes, or the far end.
TopoDS_Shape WithLeaningSides(const TopoDS_Shape& prism, const gp_Pln& neutral, const gp_Dir& direction, double draft);
// Whole faces, with the bevels beside them, which keep their widths. Refused where others would have to lean along.
KernelResult DraftWithBevels(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts,
                             const std::vector<BevelToKeep>& bevels);

}  // namespace kernel
