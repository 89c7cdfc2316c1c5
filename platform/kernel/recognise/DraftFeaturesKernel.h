#pragma once
// Recognises the drafts of a plain solid: walls that lean against the direction in which a mould opens.

#include <optional>

#include "FaceGraph.h"

inline namespace kernel {

// The angle by which a face leans all over, in radians: positive where its normal turns towards `pull`, so that the
// body gets narrower that way. Nothing when it leans unevenly.
std::optional<double> LeanOf(const TopoDS_Face& face, const gp_Dir& pull);

// Neighbouring walls that lean alike.
struct DraftedWalls {
  std::vector<TopoDS_Face> faces;
  double angle = 0;  // as above
  // Where the body is widest: flat faces across `pull`, or walls that these bend away from, upright or leaning the
  // other way. Both sides of a thin wall have the same.
  std::vector<TopoDS_Face> neutral;
};

// Walls that lean by more than the smooth angle and at most by `most`.
std::vector<DraftedWalls> RecogniseDrafts(const FaceGraph& graph, const gp_Dir& pull,
                                          double most = std::numbers::pi / 9);

// The direction across a flat face against which most of the walls lean alike; nothing when hardly any do.
std::optional<gp_Dir> LikelyPull(const FaceGraph& graph);

// Whoever gives a direction by eye means one that the solid has, no farther off than `within`: that along which, or
// square to which, most of its flat and round faces stand. Against the given one, upright walls would lean.
gp_Dir PullMeant(const FaceGraph& graph, const gp_Dir& given, double within);

// Those of pads and pockets at the sides, whose cores were pulled square to the faces where they are: all their walls
// lean alike against that.
struct SideDraft {
  gp_Dir pull;
  DraftedWalls walls;
};
std::vector<SideDraft> DraftsOfSideCores(const FaceGraph& graph, const gp_Dir& pull);

}  // namespace kernel
