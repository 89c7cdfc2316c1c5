#pragma once
#include "ZavBoneFollowerPersistentFaceStructure.h"

// The features that an edit has taken off and not yet put back, one structure for each family.
struct ZavRiloFollowerStructures {
  ZavBoneFollowerPersistentFaceStructure fillet, chamfer, pattern, offset, draft, advancedStamp, keepTop;
  ZavBoneFollowerPersistentFaceStructure erased;  // ribbons that do not return; the order of the others depends on them
};
