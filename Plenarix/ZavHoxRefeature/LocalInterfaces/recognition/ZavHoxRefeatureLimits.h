#pragma once
// What all parts of a search for a feature tree keep to.

namespace ZavHoxRefeatureLimits {

// Of work.
constexpr double MostSecondsForMore = 0.4;  // to look for rougher features
constexpr double MostSecondsToBuild = 2.2;  // a tree again, to compare it with the solid

constexpr double SketchSag = 0.0005;  // of the mesh's size: a quarter of how far a feature may lie from the mesh

constexpr double NearEnough = 0.01;  // part of the volume by which rounded edges, which no feature makes, may be off
constexpr double FewPieces = 0.05;   // part of the volume by which a tree may be off that pieces complete
constexpr int MostDifferences = 5;   // times that what a tree leaves is looked at

}  // namespace ZavHoxRefeatureLimits
