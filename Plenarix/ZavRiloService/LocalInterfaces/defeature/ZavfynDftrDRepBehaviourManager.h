#pragma once
#include <limits>
#include <memory>

#include "SharedPtr.h"
#include "ZavDRepBehavior.h"
#include "ZavDeclarativeContext.h"
#include "ZavRawColl.h"

class ZavfynDefeatureContext;
class ZavHoxOutput;

// As what kind of part a body is defeatured. Gives a run the behaviour that it needs, and the caller's back afterwards.
class ZavfynDftrDRepBehaviourManager {
 public:
  explicit ZavfynDftrDRepBehaviourManager(ZavfynDefeatureContext& context) : _Context(context) {}

  void Apply();
  void Restore();
  // For everything that works on bodies during a run: as defeaturing proper, an edit would also take fillets off for
  // good that nobody asked for.
  ZavDRepBehavior* GetEditingBehaviour() { return &_Editing; }

  // Those among which the part's own may be detected.
  ZavRawCollint GetCandidateIndustries() const;

  struct Limits {
    double values[12];  // see ZavDeclarativeContext::GetContextIndustryValues
    double leastHoleRadius = 0, greatestHoleRadius = std::numeric_limits<double>::infinity();
  };
  Limits GetLimitsOf(int industry) const;
  void SetChosenIndustry(int industry);
  int GetChosenIndustry() const { return _ChosenIndustry; }  // of the last run; 0 before
  const Limits* GetIndustryLimits() const { return _ChosenIndustry ? &_Limits : nullptr; }

  // Lines of a test script: what the operator has, and what the last run took.
  void Dump(ZavHoxOutput& output) const;
  void DumpChosen(ZavHoxOutput& output) const;

 private:
  ZavfynDefeatureContext& _Context;
  ZavDRepBehavior* _Behaviour = nullptr;  // the operator's; null outside a run
  ZavDRepBehavior _Editing;
  std::unique_ptr<ZavDRepBehavior> _Own;
  SharedPtr<ZavDeclarativeContext> _OwnContext;
  int _Application = ZavDRepBehavior::None, _OriginModeler = 0;
  int _IndustryBefore = ZavIndustry_None, _ChosenIndustry = ZavIndustry_None;
  Limits _Limits;
};
