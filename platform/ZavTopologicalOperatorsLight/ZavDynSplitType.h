#pragma once

// Which side of a cut is kept: both, the one that the blade's normals point to, or the other one.
enum ZavDynSplitType : int { ZavDynSplit_BothSides = 0, ZavDynSplit_FirstSide = 1, ZavDynSplit_SecondSide = 2 };

// What becomes of domains that the blade does not cut: they go, or those stay that lie on the kept side. Beside a blade
// that is not flat, all stay then.
enum ZavDynSelectionMode : int { ZavDynSelection_CutDomains = 1, ZavDynSelection_KeptSide = 2 };

// Whether a blade grows until it leaves the body before it cuts. The last two do the same.
enum ZavDynExtrapolationMode : int {
  ZavDynExtrapolation_None = 0,
  ZavDynExtrapolation_Skin = 1,
  ZavDynExtrapolation_Fuzzy = 2,
};
