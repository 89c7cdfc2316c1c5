#pragma once
#include <functional>

// The library lives in somebody else's process: it installs no signal handler and starts no timer there, and different
// factories may be used in different threads at once.
//
// The geometry kernel crashes in about one of a thousand fillets on real parts, and the process with it; a few others
// it builds without end. A program that prefers to go on may allow more, once, at its start:
//
//   int main() {
//     ZavSurviveKernelCrashes(); ... }
//
// Then whatever is known to fail like that is tried in a copy of the process first (`fork`), and the edit is refused
// when the copy does not come back in time. Threads and signal handlers of the program may be as they like; it sees a
// child process end now and then: mostly one for each operation that rounds or bevels edges, however many ways it
// tries. What went well in the copy is done again in the program and takes twice the time; what failed is not. Copies
// of a program that holds gigabytes take a little longer.
void ZavSurviveKernelCrashes(bool allowed = true);
bool ZavMaySurviveKernelCrashes();

// The same for calls that a program makes to the kernel itself: damaged files crash its readers, or keep them for ever.
// False when the work would crash, or take more processor time than that.
bool ZavSurvives(const std::function<void()>& work, double seconds);
