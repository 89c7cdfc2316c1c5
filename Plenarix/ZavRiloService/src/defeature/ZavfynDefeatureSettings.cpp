/*
 * Fills three arrays of integer switches: pilots from a software level, tests and debug switches
 * from environment variables. Load first clears the arrays, then walks a rule table that raises
 * pilots according to the level, and at the end lets the environment overrule single values if one
 * master variable permits it. The name tables tie array positions to variable names, so their
 * order has to agree with the enumerations by which the rest of the code reads the switches.
 */
#include "ZavfynDefeatureSettings.h"

#include <cstdlib>
#include <string>

#include "ZavHoxVersionLevel.h"
#include "ZavfynProjectPilot.h"

namespace {

using Settings = ZavfynDefeatureSettings;

// From which level on a switch has which value; the last rule that holds counts.
struct Rule {
  // The lowest level at which the rule holds; the comparison includes this level itself.
  int level;
  // Serves directly as the index into _Pilots.
  Settings::Pilot pilot;
  int value;
};
// Pastes the name onto the common prefix, so a misspelt level stops the build instead of silently
// giving a rule that does not hold.
#define ZAV_SINCE(name) ZavHoxVersionLevel_##name
// Each rule is tested on its own, so the table need not be sorted by level. What matters is the
// order among rules for the same pilot: their values rise down the table, and a lower one placed
// after a higher one would overwrite it. For example, a level that reaches the first two
// RibbonFiltering rules but not the third sets 1, then 2, and ends with 2.
constexpr Rule Rules[] = {
    {ZAV_SINCE(RiloShape), Settings::PerfosLevel, 1},
    {ZAV_SINCE(Defeature), Settings::RibbonFiltering, 1},
    {ZAV_SINCE(Defeature), Settings::JournalCorrectionLevel, 1},
    {ZAV_SINCE(Defeature_DefaultDRepBehaviour), Settings::DefaultDRepBehaviour, 1},
    {ZAV_SINCE(Defeature_RibbonFilteringLvl2), Settings::RibbonFiltering, 2},
    {ZAV_SINCE(Defeature_RibbonPropagationLvl1), Settings::RibbonPropagation, 1},
    {ZAV_SINCE(Defeature_WallFilletsFiltering), Settings::RibbonFiltering, 3},
    {ZAV_SINCE(Defeature_QuasiOffsetPostFiltering), Settings::QuasiOffsetPostFiltering, 1},
    {ZAV_SINCE(Defeature_NRFLvl1), Settings::NRF, 1},
    {ZAV_SINCE(Defeature_DefaultDRepBehaviourLvl2), Settings::DefaultDRepBehaviour, 2},
    {ZAV_SINCE(Defeature_FilterTolerancesLvl1), Settings::FilterTolerances, 1},
    {ZAV_SINCE(Defeature_PairingManifoldsLvl1), Settings::PairingManifolds, 1},
    {ZAV_SINCE(Defeature_NRFLvl2), Settings::NRF, 2},
    {ZAV_SINCE(Defeature_HealingLvl1), Settings::Healing, 1},
    {ZAV_SINCE(Defeature_HoleFilteringLvl1), Settings::HoleFiltering, 1},
    {ZAV_SINCE(Defeature_FuzzyExtrapol_WarningsLvl1), Settings::Warnings, 1},
    {ZAV_SINCE(Defeature_WarningsLvl1), Settings::Warnings, 2},
    {ZAV_SINCE(RemoveFace_BeforeRibbonSharpEdgeLevel2), Settings::PairingManifolds, 2},
    {ZAV_SINCE(Defeature_FacePairingAnalyzerLv1), Settings::UseFacePairingAnalyzerOpe, 1},
    {ZAV_SINCE(FilletRecog_EnablePairingDetection), Settings::PairingGroups, 1},
    {ZAV_SINCE(Defeature_DraftFilteringLvl1), Settings::DraftFiltering, 1},
    {ZAV_SINCE(Defeature_DraftRemoteNeutral), Settings::DraftFiltering, 2},
    {ZAV_SINCE(Defeature_ThicknessAnalysisLvl1), Settings::ThicknessAnalysis, 1},
    {ZAV_SINCE(ExtrusionRecognition), Settings::HoleFiltering, 2},
    {ZAV_SINCE(Defeature_HollowShapeDetection), Settings::RemoveBubbles, 1},
    {ZAV_SINCE(Defeature_DraftFilteringLvl3), Settings::DraftFiltering, 3},
    {ZAV_SINCE(Defeature_DraftFilteringLvl4), Settings::DraftFiltering, 4},
    {ZAV_SINCE(Defeature_DraftFilteringLvl4), Settings::HoleFiltering, 3},
    {ZAV_SINCE(Defeature_LogoFilteringLvl1), Settings::LogoFiltering, 1},
    {ZAV_SINCE(Defeature_HealingLvl2), Settings::Healing, 2},
    {ZAV_SINCE(Defeature_HoleFilteringLvl4), Settings::HoleFiltering, 4},
    {ZAV_SINCE(Defeature_HoleFilteringLvl4), Settings::DefaultDRepBehaviour, 3},
    {ZAV_SINCE(Defeature_CustomLimitValuesLvl1), Settings::CustomLimitValues, 1},
    {ZAV_SINCE(Defeature_PerfosLevel2), Settings::PerfosLevel, 2},
    {ZAV_SINCE(Defeature_PairingManifoldsLvl3), Settings::PairingManifolds, 3},
    {ZAV_SINCE(Defeature_PlasticContextLvl1), Settings::PlasticContext, 1},
    {ZAV_SINCE(Defeature_PairingManifoldsLvl4), Settings::PairingManifolds, 4},
    {ZAV_SINCE(AllHox_DeploySoftwareConfigurationV15), Settings::JournalCorrectionLevel, 2},
};
#undef ZAV_SINCE

// Position i names _Pilots[i]. The order must therefore follow the Pilot enumeration: swapping two
// names still compiles, but makes each variable set the other switch.
constexpr const char* PilotNames[] = {"PerfosLevel",
                                      "RibbonFiltering",
                                      "JournalCorrectionLevel",
                                      "DefaultDRepBehaviour",
                                      "RibbonPropagation",
                                      "QuasiOffsetPostFiltering",
                                      "NRF",
                                      "FilterTolerances",
                                      "PairingManifolds",
                                      "Healing",
                                      "HoleFiltering",
                                      "Warnings",
                                      "UseFacePairingAnalyzerOpe",
                                      "PairingGroups",
                                      "DraftFiltering",
                                      "ThicknessAnalysis",
                                      "RemoveBubbles",
                                      "LogoFiltering",
                                      "CustomLimitValues",
                                      "PlasticContext"};
// These switches have no rules by level: Load leaves them at 0 unless the environment sets them.
constexpr const char* TestNames[] = {"ProjectLevel",
                                     "CustomContextThresholds",
                                     "AdaptContextToSelection",
                                     "AutoDetectIndustrialContext",
                                     "FilterThinWallDrafts",
                                     "RibbonPropagator",
                                     "RemoveLogosSeparately",
                                     "DisableRemoveRedoForDrafts",
                                     "SpecializedFiltersForCastedParts",
                                     "CanonicDetectionAndReplacement",
                                     "DisableRemoveRedo",
                                     "ForceSplitBody",
                                     "MultiProc",
                                     "ForcePairingsDetection"};
constexpr const char* DebugNames[] = {"CreateDebugBodies", "ForceRecognitionOnly", "DebugPairingManifolds",
                                      "HtmlReport"};

// Count is deduced from both arrays, so a name table whose length differs from its value array
// does not compile. This catches a switch added on one side only, but not a wrong order.
template <int Count>
void FollowEnvironment(const char* const (&names)[Count], int (&values)[Count]) {
  // A variable that is not found leaves the value from the rules alone. One that is found replaces
  // it, also downwards: "0" switches a pilot off, and so does text that does not start with a
  // number, as atoi gives 0 for it.
  for (int i = 0; i < Count; ++i)
    if (const char* value = ZavMathDebug::stringGetEnv((std::string("ZavfynDefeature_") + names[i]).c_str()))
      values[i] = std::atoi(value);
}

}  // namespace

// Clearing comes first because the rules only write where they hold: without it, loading a lower
// level after a higher one would keep values of the higher.
void Settings::Load(int level) {
  for (int& pilot : _Pilots) pilot = 0;
  for (int& test : _Tests) test = 0;
  for (int& debug : _Debugs) debug = 0;
  for (const Rule& rule : Rules)
    if (level >= rule.level) _Pilots[rule.pilot] = rule.value;
  // The master variable only has to contain "GetEnv" somewhere, in exactly this case. Otherwise
  // the single variables are not even read, and pilots depend on the level alone.
  const char* allowed = ZavMathDebug::stringGetEnv("ZavfynDefeaturePilot");
  if (!allowed || std::string(allowed).find("GetEnv") == std::string::npos) return;
  // Comes after the rules, so that a value from the environment beats that of the level.
  FollowEnvironment(PilotNames, _Pilots);
  FollowEnvironment(TestNames, _Tests);
  FollowEnvironment(DebugNames, _Debugs);
}
