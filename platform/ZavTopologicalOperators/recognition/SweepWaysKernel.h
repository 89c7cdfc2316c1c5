#pragma once
// Whether a volume can be meshed by sweeping, judged by nothing but its faces, edges and angles.

#include "VolumeOutline.h"

inline namespace kernel {

// From a start to a target, which takes its mesh; all other faces are walls. Each wall has four sides, and opposite
// sides run the same way: along the sweep or across it. Each ring of walls joins one border of the start to one of the
// target. Angles are never so sharp that no element fits in.
enum class SweepEnd : char { None, Start, Target };
// By the worst angle: 1 for right ones, 0 when the volume cannot be swept so. `ends` tells what each face is.
double GradeSweep(const VolumeNet& net, const VolumeOutline& volume, const std::vector<SweepEnd>& ends);

// A target is smooth, and has one neighbour behind all of it, or none: ridges and what several print on it would need a
// mesh of their own. A start may have both.
constexpr double MostTurnOfEnd = 56 * ZavDegreeToRadian;  // of its ridges: where three bevels meet it is 55
struct SweepWay {
  std::vector<SweepEnd> ends;  // by face of the outline
  double grade;
};
// Ridges are looked at where nothing else would do, and for volumes with neighbours, which may forbid the others.
std::vector<SweepWay> FindSweepWays(const VolumeNet& net, const VolumeOutline& volume);
// A settled volume that touches a face from outside the net may only be swept along it: then all pieces of it need four
// sides. Or he ends there, where nothing may be printed.
bool LeavesNeighboursTheirWays(const VolumeNet& net, const VolumeOutline& volume);
// Those that would do if targets could have ridges and prints, too. Where a single face can only be an end, there are
// none unless `betweenAll` asks for them: volumes of a partition need these, but plans for a solid do better without.
std::vector<SweepWay> FindRoughWays(const VolumeNet& net, const VolumeOutline& volume, bool betweenAll);

}  // namespace kernel
