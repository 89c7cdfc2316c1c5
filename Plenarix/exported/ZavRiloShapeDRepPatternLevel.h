#pragma once

// How far copies became a pattern that later edits know.
enum ZavRiloShapeDRepPatternLevel : int {
  ZavRiloShapeDRepPatternLevel_Unknown = -1,
  ZavRiloShapeDRepPatternLevel_None = 0,  // not wanted, or not possible
  ZavRiloShapeDRepPatternLevel_Possible = 1,
  ZavRiloShapeDRepPatternLevel_Partial = 3,  // in some domains
  ZavRiloShapeDRepPatternLevel_Complete = 4,
};
