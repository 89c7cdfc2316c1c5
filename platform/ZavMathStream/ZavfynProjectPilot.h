#pragma once
#include <string>

// The switches of the system, all answered from one table: behaviour that is still being worked on, and what the
// environment of the process asks for. Tests override single answers with ZavScopedSwitch.

int GetFYNProjectLevel(int number);   // numbered levels; 0 is off
int GetFYNProjectStatus(int number);  // numbered switches: 1 or 0
// Switches with a date, by name. The week no longer counts; `byDefault` answers for names that the table does not know.
bool GetWeekVersioning(const std::string& name, int week = 0, bool byDefault = true);

// Environment variables. Null when unset. As a number, an unset one answers what counts then: mostly 0.
const char* ZavGetEnv(const char* name);
int ZavGetEnvInteger(const char* name);
// Whether debug variables are read at all, and their values.
bool ZavHoxDebugAvailable();
struct ZavMathDebug {
  static const char* stringGetEnv(const char* name) { return ZavHoxDebugAvailable() ? ZavGetEnv(name) : nullptr; }
  static int integerGetEnv(const char* name) { return ZavHoxDebugAvailable() ? ZavGetEnvInteger(name) : 0; }
  static bool IsEnv(const char* name, const std::string& value) {  // set to exactly this
    const char* set = stringGetEnv(name);
    return set && set == value;
  }
  static int _integerGetEnv(const char* name) { return integerGetEnv(name); }
};

// Switches that are functions of their own.
int GetWQXDRepDraft();            // 2: drafts are part of the declarative representation
int GetJexCellManifoldPattern();  // 1: patterns; 2 would make patterns of patterns
int GetUseDeclarativeAgentCreator();
int GetAdvancedStampLevel();
int GetJexDeclarativeManifoldButton();  // 1: caps can be edited as buttons
int GetNTS();                           // non-zero skips unification and journal
int GetLiveShapeDisableDrawClosure();
int GetRemoveUserConstraintSpec();
int GetChangeIndustryStatus();
int GetRibbonStreamVersion();
int IsFilterAddRemove();
int IsForcedSkipRemoveDraft();
int IsDraftGroupingStopped();
int DisableAddRemoveDraftEditPCSFix();
int ComplementaryDraftShell();

// Gives one switch another answer for as long as it lives. Answers that a caller keeps for the whole process do not
// change.
//
//   ZavScopedSwitch local = ZavScopedSwitch::Level(29, 12);
class ZavScopedSwitch {
 public:
  static ZavScopedSwitch Level(int number, int value);
  static ZavScopedSwitch Status(int number, int value);
  static ZavScopedSwitch Named(const std::string& name, int value);  // dated ones, and functions by their name
  static ZavScopedSwitch Environment(const std::string& name, const std::string& value);
  ~ZavScopedSwitch();
  ZavScopedSwitch(const ZavScopedSwitch&) = delete;
  ZavScopedSwitch& operator=(const ZavScopedSwitch&) = delete;

 private:
  ZavScopedSwitch(std::string key, std::string value);
  std::string _Key;
  const std::string* _Before;
  std::string _Value;
};
