#pragma once
// Walls that others have left nothing of: a ledge is just as high as the rounds at its foot and its head, or a bevel
// reaches down into the round, or rounds fill the thickness of a plate.

#include <gp_Vec.hxx>
#include <optional>

#include "ReintersectKernel.h"

inline namespace kernel {

// Takes rounds off that end so. The wall comes back, and reaches as far as the removed one did; otherwise what stays
// would run on in its place, another round until it turns back. `faces` keeps those that are still to go, as they
// are then. Nothing, and the same faces, where there is no such round. With `endAtGround`, also those that are as high
// as a step between two parallel faces, as all around the floor of a dent: without its wall, that would be filled.
std::optional<KernelResult> RemoveRoundsBeforeWall(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces,
                                                   bool endAtGround = false);

// Changes a solid with the walls standing that bevels have swallowed above the rounds beside some faces, as below a
// floor that goes deeper, or where the bevel is taken off. `change` gets the solid without these rounds; they return
// afterwards. Nothing where there are none, or no room for them.
std::optional<KernelResult> ChangeWithWalls(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                            const std::function<KernelResult(const KernelResult&)>& change);

// Where two rounds or bevels meet because they have used up the side between them. Only callers know of it: the round
// end of a slot and a roof look the same.
struct UsedUpSide {
  TopoDS_Shape place;  // the edge between them, or the face that two equal rounds make together
  gp_Dir normal;       // of the side
};
std::vector<UsedUpSide> ImagesOf(const std::vector<UsedUpSide>& sides, const BRepTools_History& steps);

// Rounds along both edges of a plate may fill its thickness, so that nothing is left of the wall between them, while it
// still stands beside them: where the plate is thicker, or in its corners. When the plate gets thicker, the rounds keep
// their radii, and the wall runs on between them. Nothing when no such rounds run along the faces.
std::optional<KernelResult> MoveWithWallsBetweenRounds(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                       const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                                       const std::vector<UsedUpSide>& usedUp = {});

// Changes rounds or bevels that have used up the side between them and the next ones while that is there: the wall
// beside them stands farther out meanwhile. `change` gets the solid as it is then. Nothing where no such side lies
// beside the faces, or there is no room for it.
std::optional<KernelResult> ChangeWithSidesBack(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                const std::vector<BevelToKeep>& bevels,
                                                const std::vector<UsedUpSide>& usedUp,
                                                const std::function<KernelResult(const KernelResult&)>& change);

}  // namespace kernel
