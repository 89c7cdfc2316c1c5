#pragma once
#include <source_location>
#include <string>

// Notes that an object is missing where one is needed, and returns: the caller goes on with a neutral answer. Never
// throws.
//
//   if (!body) return ZavHoxnull(), nullptr;
void ZavHoxnull(const std::source_location& place = std::source_location::current()) noexcept;

// How often that happened so far in this thread, and where last ("ZavBody.cpp:12"); for tests and traces.
int ZavHoxnullCount();
std::string ZavHoxnullPlace();
