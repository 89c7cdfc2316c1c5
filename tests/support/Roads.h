/*
 * Lists named settings of a configuration and applies one of them for the lifetime of an object.
 * Taking a road sets its levels on the configuration and then makes its switches; on leaving, the
 * levels are reset and the switches released. The list is shared and constant, so the same roads
 * can be taken one after another.
 */
#pragma once
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "ZavHoxVersionLevel.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynProjectPilot.h"

// Old models keep the configuration that they were made with. Each of these lets edits take another road than today's.
struct Road {
  const char* name;
  std::vector<std::pair<std::string, int>> levels;  // of single behaviours; the empty name is for all others
  // Functions and not switches, since a scoped switch works from when it is made; the list can
  // then exist without any being on.
  std::vector<ZavScopedSwitch (*)()> switches = {};
};

// For as long as it lives, and for whatever uses the configuration.
class RoadTaken {
 public:
  RoadTaken(const Road& road, ZavSoftwareConfiguration& configuration) : _Road(road), _Configuration(configuration) {
    for (const auto& [behaviour, level] : road.levels) configuration.SetHoxLevel(behaviour, level);
    // Each switch is built in place from what the function returns, so its class needs neither
    // copy nor move.
    for (const auto make : road.switches)
      _Switches.push_back(std::unique_ptr<ZavScopedSwitch>(new ZavScopedSwitch(make())));
  }
  // Levels go back to the current one, not to what was set before, so a road belongs on a
  // configuration that stands at the current levels. The switches go after this body, with the
  // members.
  ~RoadTaken() {
    for (const auto& [behaviour, level] : _Road.levels)
      _Configuration.SetHoxLevel(behaviour, ZavHoxVersionLevel_Current);
  }

 private:
  // A copy, because the destructor needs the levels again and the caller's road may be gone by
  // then.
  const Road _Road;
  ZavSoftwareConfiguration& _Configuration;
  std::vector<std::unique_ptr<ZavScopedSwitch>> _Switches;
};

inline const std::vector<Road>& AllRoads() {
  // The first entry has neither levels nor switches and changes nothing. A level written as a name
  // minus 1 is the last one below that name.
  static const std::vector<Road> roads = {
      {"the newest", {}},
      {"features come off in one go", {{"RemoveFeature_Cleaning", ZavHoxVersionLevel_RiloShapeLevelI}}},
      {"features come off in one go, with whatever hangs together with them",
       {{"RemoveFeature_Cleaning", ZavHoxVersionLevel_RiloShapeLevelI}, {"MANIFOLD_PROPAGATION", 1}}},
      {"fillets come off all at once", {{"", ZavHoxVersionLevel_LiveFillet_SequentialRemoval - 1}}},
      {"fillets come off by the first rule", {{"", ZavHoxVersionLevel_RemoveFeature_001 - 1}}},
      {"ribbons return without their live operators",
       {{"LiveFillet_In_RedoFeature", ZavHoxVersionLevel_RiloShape},
        {"LiveChamfer_In_RedoFeature", ZavHoxVersionLevel_RiloShapeLevelB}}},
      {"ribbons return on the edges that they left behind", {{"MatchFollowersAndBones", 1}}, {[] {
         return ZavScopedSwitch::Level(77, 1);
       }}},
      {"drafts come off by their geometry alone, and one by one",
       {{"RemoveDeclarativeManifold", ZavHoxVersionLevel_RiloShape},
        {"DowngradeDM", ZavHoxVersionLevel_RiloShape},
        {"CreateAllRemoveDraftGroups", ZavHoxVersionLevel_Defeature}},
       {[] { return ZavScopedSwitch::Named("GetWQXDRepDraft", 1); },
        [] { return ZavScopedSwitch::Named("IsDraftGroupingStopped", 1); }}},
      {"drafts need not touch to come off together", {}, {[] {
         return ZavScopedSwitch::Named("IsDraftGroupingStopped", 3);
       }}},
      {"drafts with new values only lose their meaning", {}, {[] {
         return ZavScopedSwitch::Named("IsForcedSkipRemoveDraft", 1);
       }}},
      {"faces go before their ribbons are looked at", {{"EraseFaceNotInFirstPass", ZavHoxVersionLevel_RiloShape}}},
      {"no trial tells which ribbons come off with erased faces",
       {{"EraseFace", ZavHoxVersionLevel_RiloShape}, {"EraseLateral", 1}}},
      {"drafts only stay on faces that move by themselves", {{"LSSingleTransformFace", ZavHoxVersionLevel_RiloShape}}},
      {"features are found for whatever a solid is edited for", {}, {[] { return ZavScopedSwitch::Level(22, 1); }}},
      {"everything as it was at first", {{"", 1}}},
      {"all domains move at once", {}, {[] { return ZavScopedSwitch::Level(56, 1); }}},
  };
  return roads;
}
