#pragma once

// The library lives in somebody else's process: it installs no signal handler and starts no timer there, and different
// factories may be used in different threads at once.
//
// A program that prefers to go on after a crash of the geometry kernel may allow more, once, at its start:
//
//   int main() {
//     ZavSurviveKernelCrashes();
//
// Then a kernel builder that follows a bad pointer, or searches without end, is left by a jump out of a signal handler,
// and the edit is refused. What it had allocated is lost, and destructors on the way are skipped. SIGSEGV, SIGBUS,
// SIGFPE and a real-time signal belong to the library while such a builder runs, so that this is for programs with one
// thread and without handlers of their own, like tools for the command line.
void ZavSurviveKernelCrashes(bool allowed = true);
bool ZavMaySurviveKernelCrashes();
