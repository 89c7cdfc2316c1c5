#pragma once

class ZavBody;

// What is planned: a whole volume, all volumes of a partition so that they agree, just one surface to begin with, by
// its number from 0, or the same walls that another partition has.
struct ZavSweepPlanScope {
  enum Kind {
    Volume,
    Partition,
    HelpfulSurface,  // first those that would help in most places
    HalvingSurface,  // first those that leave the fewest faces together
    LikeAnother,
  };
  Kind kind = Volume;
  int number = 0;
  const ZavBody* other = nullptr;  // whose walls it takes
};
