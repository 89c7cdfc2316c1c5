#pragma once
// Flat faces that end at a round wall across their way. They may get past it, as the side of a lever does at its eye:
// up to where they touch it last they run on along it, and straight from there.

#include <gp_Pln.hxx>

#include "ChangeKernel.h"

inline namespace kernel {

struct RoundEnd {
  gp_Pnt from, to;  // the edge between them
  gp_Vec toAxis;
  gp_Vec aside;  // how far the face may get wider there on its way
  enum class Wall {
    Passed,  // what the face gets past is there already
    Closes,  // the wall of a hole, which stays free
    Limits,  // the face stays within it, as the flat of a shaft does
    Flat     // a leaning wall at the other end of such a face
  } wall;
  std::optional<gp_Pln> limit;  // of a flat one: the face stays below
};

// Whether a face that moves outwards gets farther than the round wall beside it reaches.
bool LeavesRound(FaceChanges& changes, int link, int face);

// Those of a face that moves, by its edges; none where it has no round one.
std::map<int, RoundEnd> RoundEndsOf(FaceChanges& changes, int face, const TopoDS_Shape& solid);

// Fits the region that the face alone sweeps over to these walls.
void FitRegion(KernelResult& region, const std::map<int, RoundEnd>& ends, const gp_Vec& way);

}  // namespace kernel
