/*
 * Keeps levels by tag and turns them into bytes and back. Stream writes the number of entries and
 * then tag and level of each, and the constructor reads in that same order, so both have to change
 * together.
 */
#include "ZavSoftwareConfiguration.h"

#include "ZavMathStream.h"

ZavSoftwareConfiguration::ZavSoftwareConfiguration(const char* bytes, std::size_t length) {
  ZavMathStream stream(std::string(bytes ? bytes : "", bytes ? length : 0));
  for (int left = stream.ReadCount("Levels"); left > 0; --left) {
    std::string tag;
    std::int32_t level = 0;
    stream.ReadString(tag, "Tag");
    stream.ReadLong(level, "Level");
    _Levels[tag] = level;
  }
}

std::string ZavSoftwareConfiguration::Stream() const {
  ZavMathStream stream;
  stream.WriteLong(GetModificationNb(), "Levels");
  for (const auto& [tag, level] : _Levels) {
    stream.WriteString(tag, "Tag");
    stream.WriteLong(level, "Level");
  }
  return stream.GetBytes();
}

int ZavSoftwareConfiguration::GetHoxLevel(const std::string& tag) const {
  // Looks up with find, because [] would add an entry and so change GetModificationNb and the
  // bytes of Stream.
  auto found = _Levels.find(tag);
  if (found == _Levels.end()) found = _Levels.find("");
  return found == _Levels.end() ? ZavHoxVersionLevel_Current : found->second;
}

int GetHoxLevel(const ZavSoftwareConfiguration* configuration, const std::string& tag) {
  return configuration ? configuration->GetHoxLevel(tag) : ZavHoxVersionLevel_Current;
}
