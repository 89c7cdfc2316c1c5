/*
 * Sets the common contract of operators: a caller prepares one with factory, modes and inputs,
 * calls Run, and reads the body, journal, status and warnings afterwards. Lists and flags are
 * returned through references to the caller's own variables. Ownership shows in the types:
 * CreateCellTracker and GetWarning hand their object over in a unique_ptr, and
 * AppendDeclarativeManifoldAgent takes one away from the caller, which is why its table row
 * forwards the agent with std::move. Interfaces for particular operators extend this one and add
 * their own rows.
 */
#pragma once
#include <memory>
#include <utility>

#include "ZavDeclarativeManifoldAgent.h"
#include "ZavHoxCellTracker.h"
#include "ZavHoxJournalList.h"
#include "ZavIPJexVirtual.h"
#include "ZavTopOpInError.h"

// Names are enough for these types, since they appear here as pointers and references. The types
// held by unique_ptr have their headers included above instead, because destroying such a pointer
// needs the complete type.
class ZavContextForFastRun;
class ZavDRepBehavior;
class ZavExtTopOperator;
class ZavGeoFactory;
class ZavHoxOutput;
class ZavHoxVoBTool;
class ZavString;
class ZavTopData;
class ZavechAttribute;
class ZavechSet;

// What every operator answers; ZavTopOperator.h tells more of each method. Run answers 0 on success, and GetResult then
// has a body of the caller's factory.
// clang-format off
#define ZavIPJexTopOperatorMethods(METHOD)                                                                          \
  METHOD(int, Run, ())                                                                                              \
  METHOD(void, EnableInterrupt, (unsigned char (*check)(int checkpoint, int percent)), check)                       \
  METHOD(void, SetFailsafeMode, (bool failsafe), failsafe)                                                          \
  METHOD(bool, GetFailsafeMode, ())                                                                                 \
  METHOD(void, GetFailsafeDiagnosis, (ZavListPtrZavHoxDiagnosis& diagnoses), diagnoses)                             \
  METHOD(void, SetDRepBehavior, (ZavDRepBehavior* behavior), behavior)                                              \
  /* Who it is, and what it was made with */                                                                        \
  METHOD(const ZavString*, GetOperatorId, ())                                                                       \
  METHOD(void, SetOperatorId, (const ZavString& identifier), identifier)                                            \
  METHOD(unsigned int, GetSessionIdentifier, ())                                                                    \
  METHOD(short, GetNumberOfReplay, ())                                                                              \
  METHOD(ZavGeoFactory*, GetFactory, () const)                                                                      \
  METHOD(void, DefineFactory, (ZavGeoFactory* factory), factory)                                                    \
  METHOD(ZavSoftwareConfiguration*, GetSoftwareConfiguration, () const)                                             \
  METHOD(void, SetSoftwareConfiguration, (ZavSoftwareConfiguration* configuration), configuration)                  \
  METHOD(void, GetTopData, (ZavTopData& data) const, data)                                                          \
  METHOD(ZavExtTopOperator*, GetExtensible, (bool require) const, require)                                          \
  /* Inputs */                                                                                                      \
  METHOD(void, ReadInputBodies, (ZavListPtrZavBody& toCopy, ZavListPtrZavBody& notToCopy), toCopy, notToCopy)       \
  METHOD(void, GetInputObjectsForJournal, (bool& defined, ZavListPtrZavGeometry& objects, int checkJournalType),    \
         defined, objects, checkJournalType)                                                                        \
  /* Results; a journal that is passed receives what became of the cells */                                         \
  METHOD(ZavBody*, GetResult, ())                                                                                   \
  METHOD(ZavBody*, GetResult, (ZavHoxJournalList* journal), journal)                                                \
  METHOD(ZavBody*, GetLiveResult, ())                                                                               \
  METHOD(ZavBody*, GetLiveResult, (ZavHoxJournalList* journal), journal)                                            \
  METHOD(ZavHoxJournalList*, GetJournal, ())                                                                        \
  METHOD(void, SetFreezeMode, (int mode), mode)                                                                     \
  METHOD(int, GetFreezeMode, ())                                                                                    \
  METHOD(bool, GivesBodyAsResult, () const)                                                                         \
  METHOD(bool, GivesValidJournalAsResult, (ZavHoxJournalList** journal) const, journal)                             \
  METHOD(bool, HasConsistentResult, (const ZavError*& reason) const, reason)                                        \
  METHOD(int, BasicCheckJournal, (ZavHoxOutput* output), output)                                                    \
  METHOD(void, SetResultStatus, (short status, short detail), status, detail)                                       \
  METHOD(void, GetResultStatus, (short& status, short& detail) const, status, detail)                               \
  METHOD(void, EnableCellTracker, (bool enable), enable)                                                            \
  METHOD(bool, IsCellTrackerEnable, ())                                                                             \
  METHOD(std::unique_ptr<ZavHoxCellTracker>, CreateCellTracker, ())                                                 \
  /* Warnings */                                                                                                    \
  METHOD(void, SetWarningMode, (int mode), mode)                                                                    \
  METHOD(int, GetWarningMode, ())                                                                                   \
  METHOD(std::unique_ptr<ZavTopOpInError>, GetWarning, ())                                                          \
  METHOD(void, AppendWarning, (ZavHoxDiagnosis* warning), warning)                                                  \
  METHOD(void, RemoveAllWarning, ())                                                                                \
  /* What faces mean */                                                                                             \
  METHOD(void, CreateManifolds,                                                                                     \
         (const ZavListPtrZavBody& origins, ZavBody* body, ZavHoxJournalList* cells, ZavHoxJournalList* manifolds), \
         origins, body, cells, manifolds)                                                                           \
  METHOD(HRESULT, AppendDeclarativeManifoldAgent, (std::unique_ptr<ZavDeclarativeManifoldAgent> agent),             \
         std::move(agent))
// clang-format on
class ZavIPJexTopOperator : public ZavIPJexVirtual {
 public:
  using Base = ZavIPJexVirtual;
  // Declared here and defined once in a source file. It hides the member of the same name in the
  // parent, so each interface in the chain has its own. This class writes out by hand what
  // ZAV_INTERFACE would generate, because it has methods outside its table.
  static const ZavHoxItfMetaClass ItfMetaClass;

  // The caller must not Release this pointer, as no count was added for it; doing so would take
  // away somebody else's hold. It stays usable only while some interface object of the operator is
  // held. A pointer from QueryInterface, by contrast, is counted and has to be released.
  virtual ZavIPJexTopOperator* IsTopological() = 0;                     // this object, without another count, or null
  // Can be called through a pointer to const, which IsTopological cannot. An implementation has to
  // keep this and GetExtensible in step, for the same value of require.
  virtual ZavExtTopOperator* GetTopExtensible(bool require) const = 0;  // the same as GetExtensible

  // For programs that were written for other systems too. Nothing here works with those: calls have no effect, and the
  // answers are E_NOTIMPL, null and none.
  virtual HRESULT DumpObjects(unsigned int kind, ZavechAttribute* attribute, ZavechSet* set) = 0;
  // The answer is null even when create is true, so a caller has to test it before use and be
  // ready to go on without a context.
  virtual ZavContextForFastRun* GetContextForFastRun(bool create) = 0;
  virtual void SetVoBTool(ZavHoxVoBTool* tool) = 0;
  virtual void GetVoBResults(ZavListPtrZavHoxVoBResult& results, bool all, bool& complete) = 0;

  // Expands each row into a pure virtual method and ignores the arguments after the parameter
  // list. A trailing const belongs to the parameter entry, as in GetFactory. Rows are joined into
  // one line before comments are removed, so headings inside the table must use the slash-star
  // form; a double slash would swallow all rows below it. The order of rows fixes the order of
  // virtual methods, so callers and implementers must be rebuilt together when a row is added or
  // moved. A derived interface that reuses a name such as GetResult hides both forms declared
  // here.
  ZavIPJexTopOperatorMethods(ZAV_INTERFACE_METHOD)
};
// Computed at compile time from the text, which has to stay equal to the class name, as
// ZAV_INTERFACE ensures for the others. Programs pass it to QueryInterface, so both sides must be
// built with the same text. Being inline, it is one object across all sources that include it.
inline constexpr GUID IID_ZavIPJexTopOperator = ZavInterfaceIdentifier("ZavIPJexTopOperator");
