#pragma once

// What is planned: a whole volume, in one way or the other, all volumes of a partition so that they agree, or just one
// surface to begin with, by its number from 0.
struct ZavSweepPlanScope {
  enum Kind {
    Volume,
    VolumeWithFewWalls,  // fewer than usual to begin with
    VolumeInLayers,      // feature by feature, with several directions compared
    Partition,
    HelpfulSurface,  // first those that would help in most places
    HalvingSurface,  // first those that leave the fewest faces together
  };
  Kind kind = Volume;
  int number = 0;
};
