#pragma once
// Why the kernel refuses an edit that no other way can mend: operators look for these among a message's parameters.

inline constexpr char ZavNothingIsLeft[] = "Nothing of the solid is left.";
inline constexpr char ZavNoRoomAhead[] = "The walls beside the moved face meet before it gets there.";
inline constexpr char ZavCrossingHasNoEnd[] = "The faces around the change take too long to intersect.";
inline constexpr char ZavOnTheWrongSide[] =
    "The faces around the change would end up on the wrong side of the material.";
inline constexpr char ZavFallsIntoPieces[] = "The solid would fall into pieces.";
