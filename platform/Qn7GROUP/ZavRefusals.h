#pragma once
// Why an edit is refused, where several places say so or look for it among a message's parameters. Most of these no
// other way can mend.

inline constexpr char ZavNothingIsLeft[] = "Nothing of the solid is left.";
inline constexpr char ZavNoRoomAhead[] = "The walls beside the moved face meet before it gets there.";
inline constexpr char ZavCrossingHasNoEnd[] = "The faces around the change take too long to intersect.";
inline constexpr char ZavOnTheWrongSide[] =
    "The faces around the change would end up on the wrong side of the material.";
inline constexpr char ZavFallsIntoPieces[] = "The solid would fall into pieces.";
inline constexpr char ZavDoesNotArrive[] = "The moved face does not get where it should.";
inline constexpr char ZavNoWallIsLeft[] = "The face would go through the whole wall behind it.";
