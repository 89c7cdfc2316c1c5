#pragma once

inline namespace kernel {

// The limits by which the outcome of a change is judged, whatever made it.

namespace CheckLimits {

// What a solid gained or lost is compared with the room that the change had. That is measured roughly: faces may be
// larger on their way than at both ends, and neighbours meet a little beyond a gap.
constexpr double Generous = 3;
constexpr double GenerousToPrisms = 1.02;  // where the room is known exactly
constexpr double LittleOfBox = 1e-3;       // of the room that a solid takes up; thin sheets have more

// Algorithms hide gaps behind vertices that reach far around. As much is let pass, or twice what was there before.
constexpr double Gap = 0.05;
constexpr double SwallowingEnd = 0.01;  // a shorter reach does no harm, even when it covers a whole edge

// The kernel's check of a face is quadratic in its borders, so that beyond so many the old ones are left out; and so
// many new faces take too long to be checked one by one, or compared with all around them.
constexpr int ManyBorders = 30;
constexpr int ManyFaces = 300;

}  // namespace CheckLimits

}  // namespace kernel
