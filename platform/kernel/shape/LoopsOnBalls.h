#pragma once
#include <BOPDS_DS.hxx>

inline namespace kernel {

// A ball and a cylinder that cut into each other meet in one loop. The kernel's search parts it where it turns back,
// and loses pieces that end near a border or a pole. Puts the whole loop in their place.
void UseLoopsOnBalls(BOPDS_DS& found);

}  // namespace kernel
