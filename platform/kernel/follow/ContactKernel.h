#pragma once
// Where faces touch that run on smoothly, before and after a change.

#include "ChangeKernel.h"
#include "DriftKernel.h"

inline namespace kernel {

constexpr double TOUCHES = 1e-7;                           // mm
constexpr double NEARLY = 1e-5;                            // faces of other systems touch no better
double ToleranceAt(const FaceChanges& changes, int link);  // of an edge; more in rough solids

// What two faces do at a place of their smooth edge.
struct Contact {
  int tube = 0, other = 0;  // faces; the ball of `tube` touches `other`
  bool joint = false;       // one ball rolls on into the other tube
  double side = 0;          // of its surface on which `other` has the ball: -1 or 1; 0: the ball is no help
};
Contact ContactOf(FaceChanges& changes, int link, double fraction);

// Where a ball touches a face near a place. On a free-form round of its own size that may be anywhere around it: there
// the place itself counts.
Sheet::Foot FootOfBall(const Sheet& face, const Tube& ball, const gp_Pnt& place, const gp_Pnt2d& hint);

// Where the faces of a contact touch after the changes, as one of them was carried.
gp_Pnt PlaceOf(FaceChanges& changes, const Contact& contact, int link, double fraction);
// The ball of the contact after the changes; without one, the touching point itself.
Tube BallAt(FaceChanges& changes, const Contact& contact, int link, double fraction);

// Whether both are pieces of a cone, or of two, with one tip.
bool ShareTip(const Sheet& one, const Sheet& other);

// The curve on which two faces touch after the changes, near the smooth edge where they touched before. Intersection
// cannot find it. Throws KernelFailure when they do not touch.
CurvePiece TouchingCurve(FaceChanges& changes, int link);

}  // namespace kernel
