#pragma once
#include <functional>
#include <vector>

#include "ZavHoxVersionLevel.h"
#include "ZavSoftwareConfiguration.h"

// Old models keep the configuration that they were made with. Each of these lets edits take another road than today's.
struct Road {
  const char* name;
  std::function<void(ZavSoftwareConfiguration&)> choose;
};

inline const std::vector<Road>& AllRoads() {
  static const std::vector<Road> roads = {
      {"the newest", [](auto&) {}},
      {"features come off in one go",
       [](auto& configuration) {
         configuration.SetHoxLevel("RemoveFeature_Cleaning", ZavHoxVersionLevel_RiloShapeLevelI);
       }},
      {"fillets come off by the first rule",
       [](auto& configuration) { configuration.SetHoxLevel("", ZavHoxVersionLevel_RemoveFeature_001 - 1); }},
  };
  return roads;
}
