/*
 * Counts the calls per thread and remembers the place of the last one, which is told as file name
 * without folders and line number.
 */
#include "ZavHoxnull.h"

#include <cstring>

namespace {
thread_local int Count = 0;
thread_local std::source_location Last;
}  // namespace

void ZavHoxnull(const std::source_location& place) noexcept {
  ++Count;
  Last = place;
}

int ZavHoxnullCount() {
  return Count;
}

std::string ZavHoxnullPlace() {
  if (Count == 0) return "";
  const char* folder = std::strrchr(Last.file_name(), '/');
  return std::string(folder ? folder + 1 : Last.file_name()) + ":" + std::to_string(Last.line());
}
