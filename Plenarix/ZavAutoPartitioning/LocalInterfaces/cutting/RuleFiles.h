#pragma once
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "ZavError.h"
#include "ZavfynAutoPartition_Configuration.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

// Those that are built in; none for any other configuration.
template <class Choice>
const Choice& GetRulesOf(ZavfynAutoPartition_Configuration configuration, const Choice& normal,
                         const Choice& finalCheck, const Choice& inconsistent) {
  static const Choice none({});
  using Configuration = ZavfynAutoPartition_Configuration;
  return configuration == Configuration::Normal                       ? normal
         : configuration == Configuration::FinalCheck                 ? finalCheck
         : configuration == Configuration::InconsistentSweepDirection ? inconsistent
                                                                      : none;
}

// The cutting rules that count. For developers, project level 88 takes them from the folder that the debug variable
// "AUTO_PARTITIONING_RULES" names, so that others can be tried without building anew: "RibbonChoice.fynap" and
// "CuttingMethodChoice.fynap", with "_FinalCheck" or "_InconsistentSweepDirection" before the dot for these
// configurations. A file with a line that is no rule has no rules at all, and the trace names the line. Nor has any
// other configuration.
template <class Choice>
Choice GetCuttingRules(const std::string& kind, ZavfynAutoPartition_Configuration configuration) {
  const char* folder = GetFYNProjectLevel(88) ? ZavMathDebug::stringGetEnv("AUTO_PARTITIONING_RULES") : nullptr;
  if (!folder) return Choice::GetBuiltIn(configuration);
  constexpr const char* Endings[] = {"", "_FinalCheck", "_InconsistentSweepDirection"};
  const auto place = static_cast<std::size_t>(configuration) - 1;
  if (place >= std::size(Endings)) return Choice({});
  std::ifstream file(folder + ("/" + kind) + Endings[place] + ".fynap");
  std::vector<std::string> lines;
  for (std::string line; std::getline(file, line);) {
    if (line.empty()) continue;
    lines.push_back(line);
    try {
      static_cast<void>(Choice(std::vector<std::string>{line}));
    } catch (const ZavError&) {
      FYNTraceMessage1Run("ERROR: Unrecognized rule: " + line);
      return Choice({});
    }
  }
  return Choice(lines);
}
