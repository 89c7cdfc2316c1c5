/*
 * Compares a computed body with an expected one loosely, by counts and mass properties rather than
 * cell by cell, and reads from the environment which of these checks are wanted.
 * GetLooseCheckOptions fills the options and says whether to check at all; CheckLooseBodies then
 * takes them and writes its verdict to the trace. A difference in a property whose check is off is
 * still traced, as a warning, but does not make the comparison fail.
 */
#include "ZavfynDefeatureDebug.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <string>
#include <vector>

#include "ZavHoxIsUnderXJW.h"
#include "ZavHoxOutput.h"
#include "ZavMassProperties.h"
#include "ZavfynDefeatureContext.h"
#include "ZavfynProjectPilot.h"

using Options = ZavfynDefeatureDebug::LooseCheckOptions;

namespace {

constexpr const char* Title = "LooseBodiesMapping : ";

struct Findings {
  ZavHoxOutput& trace;
  bool isSame = true;

  template <class T>
  void Compare(const char* what, const T& computed, const T& expected, bool isError) {
    if (computed == expected) return;
    Tell(isError) << what << " = " << computed << " / Expected = " << expected << "\n";
  }
  ZavHoxOutput& Tell(bool isError) {
    // Once an error has been told, later warnings cannot set this back to true.
    isSame &= !isError;
    return trace << Title << (isError ? "ERROR. " : "WARNING. ");
  }
};

void CompareMass(const ZavBody& computed, const ZavBody& expected, const Options& check, Findings& findings) {
  constexpr double Length = ZavfynDefeatureContext::LengthTolerance, Relative = 1e-6;  // of integrals over free forms
  const ZavMassProperties3D now(computed), before(expected);
  if ((now.GetCenter() - before.GetCenter()).Norm() > Length)
    findings.Tell(check.CoG) << "Distance between centers of gravity exceeds tolerance.\n"
                             << Title << "ComputedCoG = " << now.GetCenter()
                             << " / ExpectedCoG = " << before.GetCenter() << "\n";
  // Sizes are compared only while no error has been found; a shifted center that was merely a
  // warning does not stop this.
  if (!findings.isSame) return;
  const bool isVolume = computed.IsVolumic();
  const double size = isVolume ? now.GetVolume() : now.GetArea();
  const double reference = isVolume ? before.GetVolume() : before.GetArea();
  // The larger of two tolerances applies. For an expected volume of 2,000,000 the relative part
  // allows 2, so a difference of 1.5 passes; for very small bodies the power of the length
  // tolerance takes over, as the relative part shrinks towards 0.
  if (std::abs(size - reference) <= std::max(std::pow(Length, isVolume ? 3 : 2), Relative * reference)) return;
  const char* name = isVolume ? "Vol" : "Area";
  findings.Tell(check.Mas) << "Difference between computed and expected " << (isVolume ? "volumes" : "areas")
                           << " exceeds tolerance.\n"
                           << Title << "Computed" << name << " = " << size << " / Expected" << name << " = "
                           << reference << "\n";
}

}  // namespace

bool ZavfynDefeatureDebug::CheckLooseBodies(const ZavBody* computed, const ZavBody* expected, const Options& options,
                                            ZavHoxOutput& trace) {
  // Two missing bodies count as the same and succeed. If just one is missing, the comparison fails
  // without any further check.
  Findings findings{trace, !computed == !expected};
  if (computed && expected) {
    findings.Compare("NbDomains", computed->GetNbDomains(), expected->GetNbDomains(), true);
    findings.Compare("MaxDimension", computed->GetHighestDimension(), expected->GetHighestDimension(), options.Dim);
    findings.Compare("IsHomogeneous", !computed->IsMixedDimension(), !expected->IsMixedDimension(), options.Dim);
    // Cells are counted only if the domains, and the dimensions where asked for, agree. The four
    // counts are then all compared, even after one of them fails, so that the trace shows each
    // difference.
    if (findings.isSame) {
      findings.Compare("NbVolumes", computed->GetNbCells(3), expected->GetNbCells(3), options.Vol);
      findings.Compare("NbFaces", computed->GetNbCells(2), expected->GetNbCells(2), options.Fac);
      findings.Compare("NbEdges", computed->GetNbCells(1), expected->GetNbCells(1), options.Edg);
      findings.Compare("NbVertices", computed->GetNbCells(0), expected->GetNbCells(0), options.Vtx);
    }
    if (findings.isSame) CompareMass(*computed, *expected, options, findings);
  }
  trace << Title << (findings.isSame ? "SUCCEEDED" : "FAILED") << "\n";
  return findings.isSame;
}

// --- What the environment asks for ------------------------------------------------------------------------------

namespace {

constexpr struct {
  const char* name;
  bool Options::*flag;
} Checks[] = {{"Dim", &Options::Dim}, {"Vtx", &Options::Vtx}, {"Edg", &Options::Edg}, {"Fac", &Options::Fac},
              {"Vol", &Options::Vol}, {"CoG", &Options::CoG}, {"Mas", &Options::Mas}};

std::vector<std::string> Split(const char* text, char at) {
  std::vector<std::string> parts;
  std::istringstream stream(text ? text : "");
  // A null text gives no parts. Two separators in a row give an empty part, which matches no
  // option, while one at the end adds nothing: "Dim,,Fac" makes three parts and "Dim," makes one.
  for (std::string part; std::getline(stream, part, at);) parts.push_back(part);
  return parts;
}

// Results differ in their last digits where the processor rounds only once.
bool UsesFMA3() {
#if defined(__x86_64__)
  return __builtin_cpu_supports("fma");
#else
  return false;
#endif
}

struct Conditions {
  std::vector<std::string> systems;
  std::string fma3;  // "enabled", "disabled", or empty

  // A condition that was not stated holds. Several systems are alternatives, of which one has to
  // match, and if the variable for the own system is not set, any list is accepted.
  bool Hold() const {
    const char* system = ZavGetEnv("QTRB");
    const bool isOwnSystem =
        systems.empty() || !system || std::find(systems.begin(), systems.end(), system) != systems.end();
    return isOwnSystem && (fma3.empty() || UsesFMA3() == (fma3 == "enabled"));
  }
  // Systems add up over several tokens, whereas the last FMA3 token wins. The prefix is cut off,
  // so "FMA3=enabled" leaves "enabled", the word that Hold compares with.
  void Read(const std::string& token) {
    if (token.rfind("OS=", 0) == 0) systems.push_back(token.substr(3));
    if (token == "FMA3=enabled" || token == "FMA3=disabled") fma3 = token.substr(5);
  }
  void Dump(ZavHoxOutput& trace) const {
    trace << Title << "Environment options\n";
    if (!fma3.empty()) trace << "FMA3 = " << fma3 << "\n";
    trace << "OS   =";
    for (const std::string& system : systems) trace << " " << system;
    trace << "\n" << Title << "FMA3_enable() = " << (UsesFMA3() ? "TRUE " : "FALSE ") << "\n";
  }
};

// Without a list, or outside a scenario, there is no restriction. Otherwise the name has to equal
// one entry of the list, which is separated by blanks; a partial match is not enough.
bool IsForThisScenario(ZavHoxOutput& trace) {
  const char *list = ZavGetEnv("ZavDefeatureOpe_LooseBodiesMappingList"), *scenario = ZavMathXJW::GetCurrentScenario();
  if (!list || !scenario) return true;
  trace << Title << "currentScenario = " << scenario << "\n";
  const std::vector<std::string> names = Split(list, ' ');
  return std::find(names.begin(), names.end(), scenario) != names.end();
}

}  // namespace

bool ZavfynDefeatureDebug::GetLooseCheckOptions(Options& options, ZavHoxOutput& trace) {
  options = {};
  const std::string line = std::string(41, '*') + "\n";
  trace << "\n" << line;
  const char* wish = ZavGetEnv("ZavDefeatureOpe_LooseBodiesMappingForHoxReplay");
  if (!wish) return false;
  Conditions conditions;
  for (const std::string& token : Split(wish, ',')) {
    // FullCheck sets each flag of the table. Stat is not in the table and follows only its own
    // token.
    for (const auto& [name, flag] : Checks)
      if (token == name || token == "FullCheck") options.*flag = true;
    if (token == "Stat=on" || token == "Stat=off") options.Stat = token == "Stat=on";
    conditions.Read(token);
  }
  trace << Title << "Check options\n";
  for (const auto& [name, flag] : Checks) trace << "_" << name << "Check  = " << (options.*flag ? 1 : 0) << "\n";
  trace << "_StatCheck = " << (options.Stat ? 1 : 0) << "\n";
  conditions.Dump(trace);
  // At least one check of the table must be on; Stat alone does not ask for a comparison. The
  // scenario comes last, so it is traced only if the other conditions hold. The options stay
  // filled in even when the answer is no.
  const bool isAsked =
      std::any_of(std::begin(Checks), std::end(Checks), [&](const auto& c) { return options.*c.flag; }) &&
      conditions.Hold() && IsForThisScenario(trace);
  trace << Title << "doLooseCheck = " << (isAsked ? 1 : 0) << "\n" << line << "\n";
  return isAsked;
}
