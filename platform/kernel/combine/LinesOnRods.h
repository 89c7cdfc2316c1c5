#pragma once
#include <BOPDS_DS.hxx>

inline namespace kernel {

// Cylinders whose axes differ in the last digits only, as those of files do, meet in straight lines. The kernel's
// search takes them for crossing ones: its curves end too soon, or run somewhere else. Puts the lines in their place.
void UseLinesOnRods(BOPDS_DS& found);

}  // namespace kernel
