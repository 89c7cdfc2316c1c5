#pragma once
#include <map>
#include <string>

#include "SharedPtr.h"
#include "ZavHoxVersionLevel.h"

// Which behaviour a caller wants, so that old models are edited again as they were at first. A new configuration has
// every current behaviour; an older one names the level that single behaviours, or all of them, stay at.
//
//   ZavSoftwareConfiguration configuration;
//   configuration.SetHoxLevel("", ZavHoxVersionLevel_RiloShapeLevelJ);
//   if (configuration.GetHoxLevel("RemoveFeature") >= ZavHoxVersionLevel_RemoveFeature_001) ...
class ZavSoftwareConfiguration : public ZavCounted {
 public:
  ZavSoftwareConfiguration() = default;
  // From the bytes of Stream. Throws for bytes that are none.
  ZavSoftwareConfiguration(const char* bytes, std::size_t length);
  std::string Stream() const;

  // The level of a behaviour; that of the empty tag holds for every tag without a level of its own.
  int GetHoxLevel(const std::string& tag = "") const;
  void SetHoxLevel(const std::string& tag, int level) { _Levels[tag] = level; }
  bool IsActive(int level) const { return GetHoxLevel() >= level; }
  bool IsActive(const char* tag) const { return GetHoxLevel(tag ? tag : "") > 0; }

  int GetModificationNb() const { return static_cast<int>(_Levels.size()); }  // 0 for a new configuration

 private:
  std::map<std::string, int> _Levels;
};

// Of a configuration that may be missing: then everything is current.
int GetHoxLevel(const ZavSoftwareConfiguration* configuration, const std::string& tag = "");
