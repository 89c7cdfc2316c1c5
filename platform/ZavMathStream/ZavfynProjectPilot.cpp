#include "ZavfynProjectPilot.h"

#include <cstdlib>
#include <map>
#include <mutex>
#include <unordered_map>

namespace {

using Table = std::unordered_map<std::string, int>;

const std::unordered_map<int, int> Levels = {
    {17, 1},  // all modes of the ribbon order
    {18, 2},  // an edit can take off every kind of feature; 1: ribbons and patterns alone
    {48, 3},  // records every cell that the solver answers
    {50, 1},  // tracks cells at the highest level
    {55, 1},  // rules of patterns
    {61, 2},  // union, difference and intersection of a clash in one operation
    {75, 1},  // border faces around free skins
    {76, 1},  // a preview takes absorbed bodies out, as the final run does
    {84, 1},  // a moved face keeps its draft
    {86, 1},  // a ribbon side on an interface has four-cornered faces
    {87, 1},  // start and end of a sweep are judged; without it nothing is ever swept
    {89, 1},  // editors of fillets and drafts look for stamps
};

const std::unordered_map<int, int> Statuses = {
    {53, 1},  // the sides of a hollowed body stay at their distance in later edits
    {84, 1},  // manifolds that a removal shall ignore are ignored
};

// Dated switches that are off, and functions that do not answer 0. All other dated ones are on.
const Table& NamedSwitches() {
  static const Table table = {{"GetWQXDRepDraft", 2},
                              {"GetJexCellManifoldPattern", 1},
                              {"GetUseDeclarativeAgentCreator", 1},
                              {"GetJexDeclarativeManifoldButton", 1},
                              {"GetChangeIndustryStatus", 1},
                              {"GetRibbonStreamVersion", 1},
                              {"ComplementaryDraftShell", 1},
                              {"AP_AutoMerger_Quality", 0},
                              {"AP_CurvatureBasedSeparation", 0},
                              {"AP_IR1230016_1", 0},
                              {"AP_IR1230016_2", 0},
                              {"AP_IR1230016_3", 0},
                              {"AP_Limited", 0},
                              {"AP_MaxDiagUsingOBB", 0},
                              {"AP_NeighbourImpact", 0},
                              {"AP_RevolutionConstraints", 0},
                              {"AP_SmoothModel", 0},
                              {"IR620926_2", 0},
                              {"IR806844", 0},
                              {"IR_719460_VarTC_MoveCone", 0},
                              {"IsoPatternEditor", 0},
                              {"ManifoldEditorReacrhi", 0},
                              {"NoEdgeSwapDetection", 0},
                              {"POC1_Close", 0},
                              {"Test_Step3PCell", 0},
                              {"TestRematchPattern", 0}};
  return table;
}

// What counts while the variable is unset, where that is not 0.
const Table& UnsetVariables() {
  static const Table table = {{"K3R_Drop2_CONTEXT_DEFEATURING", 1},
                              {"K3R_Fix_IR_1322098", 1},
                              {"K3R_MergePlanarSplits", 1},
                              {"K3R_NOTCH", 1},
                              {"K3R_PartialRevolves", 1},
                              {"K3R_PlanarFaceSplit_LargeExtrusionLimits", 1},
                              {"K3R_REVOLVE", 1},
                              {"K3R_RecogMoreBasePads", 2},
                              {"K3R_RecogMorePads", 1},
                              {"K3R_SPLIT", 1},
                              {"WQX_DFTRDRAFT_ADDREMOVE", 1},
                              {"ZavDefeature_EnableWorkArea", 1},
                              {"ZavMinimalRibbonFinder_CompleteMinimalRibbons", 1},
                              {"ZavMinimalRibbonFinder_Robustness", 1}};
  return table;
}

// Answers of scoped switches, innermost first. They are texts, because environment variables are.
std::mutex OverridesLock;
std::map<std::string, const std::string*>& Overrides() {
  static std::map<std::string, const std::string*> overrides;
  return overrides;
}

const std::string* FindOverride(const std::string& key) {
  const std::lock_guard lock(OverridesLock);
  const auto found = Overrides().find(key);
  return found == Overrides().end() ? nullptr : found->second;
}

template <class Map>
int Answer(const std::string& key, const Map& table, const typename Map::key_type& name, int byDefault) {
  if (const std::string* value = FindOverride(key)) return std::atoi(value->c_str());
  const auto found = table.find(name);
  return found == table.end() ? byDefault : found->second;
}

int Named(const std::string& name, int byDefault) {
  return Answer("named " + name, NamedSwitches(), name, byDefault);
}

}  // namespace

int GetFYNProjectLevel(int number) {
  return Answer("level " + std::to_string(number), Levels, number, 0);
}
int GetFYNProjectStatus(int number) {
  return Answer("status " + std::to_string(number), Statuses, number, 0);
}
bool GetWeekVersioning(const std::string& name, int, bool byDefault) {
  return Named(name, byDefault) != 0;
}
bool ZavHoxDebugAvailable() {
  return Named("ZavHoxDebugAvailable", 1) != 0;
}

const char* ZavGetEnv(const char* name) {
  if (!name) return nullptr;
  const std::string* value = FindOverride(std::string("environment ") + name);
  return value ? value->c_str() : std::getenv(name);
}

int ZavGetEnvInteger(const char* name) {
  if (const char* value = ZavGetEnv(name)) return std::atoi(value);
  const auto found = UnsetVariables().find(name ? name : "");
  return found == UnsetVariables().end() ? 0 : found->second;
}

#define ZAV_SWITCH(Name)    \
  int Name() {              \
    return Named(#Name, 0); \
  }
ZAV_SWITCH(GetWQXDRepDraft)
ZAV_SWITCH(GetJexCellManifoldPattern)
ZAV_SWITCH(GetUseDeclarativeAgentCreator)
ZAV_SWITCH(GetAdvancedStampLevel)
ZAV_SWITCH(GetJexDeclarativeManifoldButton)
ZAV_SWITCH(GetNTS)
ZAV_SWITCH(GetLiveShapeDisableDrawClosure)
ZAV_SWITCH(GetRemoveUserConstraintSpec)
ZAV_SWITCH(GetChangeIndustryStatus)
ZAV_SWITCH(GetRibbonStreamVersion)
ZAV_SWITCH(IsFilterAddRemove)
ZAV_SWITCH(IsForcedSkipRemoveDraft)
ZAV_SWITCH(IsDraftGroupingStopped)
ZAV_SWITCH(DisableAddRemoveDraftEditPCSFix)
ZAV_SWITCH(ComplementaryDraftShell)
#undef ZAV_SWITCH

ZavScopedSwitch::ZavScopedSwitch(std::string key, std::string value) : _Key(std::move(key)), _Value(std::move(value)) {
  const std::lock_guard lock(OverridesLock);
  const std::string*& current = Overrides()[_Key];
  _Before = current;
  current = &_Value;
}

ZavScopedSwitch::~ZavScopedSwitch() {
  const std::lock_guard lock(OverridesLock);
  if (_Before) {
    Overrides()[_Key] = _Before;
  } else {
    Overrides().erase(_Key);
  }
}

ZavScopedSwitch ZavScopedSwitch::Level(int number, int value) {
  return ZavScopedSwitch("level " + std::to_string(number), std::to_string(value));
}
ZavScopedSwitch ZavScopedSwitch::Status(int number, int value) {
  return ZavScopedSwitch("status " + std::to_string(number), std::to_string(value));
}
ZavScopedSwitch ZavScopedSwitch::Named(const std::string& name, int value) {
  return ZavScopedSwitch("named " + name, std::to_string(value));
}
ZavScopedSwitch ZavScopedSwitch::Environment(const std::string& name, const std::string& value) {
  return ZavScopedSwitch("environment " + name, value);
}
