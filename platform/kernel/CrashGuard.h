#pragma once
#include <functional>

// Runs a builder of the kernel that may follow a null pointer on a sound but awkward solid, as the one for fillets does
// where an edge lies closer to an opening than the radius. False when that happened: the caller refuses, and the
// process lives on. What the builder had allocated is lost then, so `work` holds nothing but the call.
bool SurvivesCrash(const std::function<void()>& work);
