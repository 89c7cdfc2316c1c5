/*
 * Prepares the declarative behaviour that a run works with, and puts the operator back afterwards.
 * Apply takes the operator's behaviour or makes one, and must precede Restore, which relies on
 * what it stored. In between, the run asks for candidate industries and their limits, and reports
 * the industry it chose. The dump methods write the same settings as script lines.
 */
#include "ZavfynDftrDRepBehaviourManager.h"

#include "ZavDefeatureRunOptions.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavfynDefeatureContext.h"

using Settings = ZavfynDefeatureSettings;

void ZavfynDftrDRepBehaviourManager::Apply() {
  ZavPersistentExtTopOperator& op = _Context.GetOwner();
  ZavSoftwareConfiguration* configuration = _Context.GetSoftwareConfiguration();
  _Behaviour = op.GetDRepBehavior();
  // Without a context at first, and it stays so when the early return below finds no behaviour.
  _Editing = ZavDRepBehavior(nullptr, ZavDRepBehavior::DirectEditing);
  // A behaviour is made only where the operator brings none and the pilot is at least 2; at 0 or 1
  // the run goes on without.
  if (!_Behaviour && _Context.GetSettings()[Settings::DefaultDRepBehaviour] >= 2) {
    _OwnContext = SharedPtr<ZavDeclarativeContext>::Take(
        ZavDeclarativeContext::ZavCreateDeclarativeContext(ZavIndustry_Default, configuration, _Context.GetFactory()));
    _Own = ZavPJexCreateDRepBehavior(_OwnContext.get(), ZavDRepBehavior::Defeaturing);
    _Behaviour = _Own.get();
    op.SetDRepBehavior(_Behaviour);
  }
  if (!_Behaviour) return;
  op.GetPersistentCellInfra()->SetDRepBehavior(_Behaviour);
  _Application = _Behaviour->GetDeclarativeApplication();
  _OriginModeler = _Behaviour->GetDeclarativeOriginModeler();
  ZavDeclarativeContext* context = _Behaviour->GetDeclarativeContext();
  _Editing = ZavDRepBehavior(context, ZavDRepBehavior::DirectEditing, _OriginModeler);
  // Noted before Init can change the industry below, since Restore compares with it.
  _IndustryBefore = context ? context->GetIndustry() : ZavIndustry_None;
  constexpr int Sheets = 2;  // an industry whose rules are not made for this
  if (context && _Application == ZavDRepBehavior::Defeaturing && _IndustryBefore == Sheets)
    context->Init(ZavIndustry_Default, configuration);
}

// Reads the context through _Behaviour before that is cleared. The behaviour goes before
// _OwnContext, because it was built on a raw pointer to that context.
void ZavfynDftrDRepBehaviourManager::Restore() {
  ZavDeclarativeContext* context = _Behaviour ? _Behaviour->GetDeclarativeContext() : nullptr;
  if (context && context->GetIndustry() != _IndustryBefore)
    context->Init(_IndustryBefore, _Context.GetSoftwareConfiguration());
  // Only a behaviour made by Apply is detached from the operator; one that came with the operator
  // stays there.
  if (_Own) _Context.GetOwner().SetDRepBehavior(nullptr);
  _Context.GetPersistentCellInfra()->SetDRepBehavior(nullptr);
  _Behaviour = nullptr;
  _Own.reset();
  _OwnContext = {};
}

// The order counts: ChooseIndustry keeps the earlier of two candidates that fit equally well. A
// list from the run options replaces the built-in ones. With DefaultDRepBehaviour at 3 the
// built-in list is 9, 1, 13, 5, and the test switch at 2 extends it by 2, 7, 8.
ZavRawCollint ZavfynDftrDRepBehaviourManager::GetCandidateIndustries() const {
  ZavRawCollint industries = _Context.GetRunOptions().ListOfAvailableIndustries;
  const Settings& settings = _Context.GetSettings();
  if (industries.Size() == 0) {
    const bool isLater = settings[Settings::DefaultDRepBehaviour] >= 3;
    industries = isLater ? ZavRawCollint{9, 1, 13, 5} : ZavRawCollint{9, 1, 2, 5, 7, 8};
    if (isLater && settings[Settings::AutoDetectIndustrialContext] == 2) industries.Append({2, 7, 8});
  }
  // Applies to a list from the run options as well.
  if (settings[Settings::PlasticContext] && industries.Contains(ZavIndustry_Casted))
    industries.Append(ZavIndustry_Plastic);
  return industries;
}

void ZavfynDftrDRepBehaviourManager::SetChosenIndustry(int industry) {
  // Keeps the industry and limits chosen before.
  if (industry == ZavIndustry_None) return;
  _ChosenIndustry = industry;
  _Limits = GetLimitsOf(industry);
}

ZavfynDftrDRepBehaviourManager::Limits ZavfynDftrDRepBehaviourManager::GetLimitsOf(int industry) const {
  Limits limits;
  ZavSoftwareConfiguration* configuration = _Context.GetSoftwareConfiguration();
  ZavDeclarativeContext::GetContextIndustryValues(industry, configuration, _Context.GetFactory(), limits.values);
  // Where the scale does not match, the greatest hole radius keeps the default of Limits, as the
  // fixed numbers below would not suit it.
  if (!ZavDeclarativeContext::IsScaleCompatible(industry, configuration, _Context.GetFactory())) return limits;
  // These are radii, while hole navigators give diameters: 75 here admits a second diameter of up
  // to 150.
  if (industry == ZavIndustry_PowerTrain) limits.greatestHoleRadius = 75;
  if (industry == ZavIndustry_HighTech) limits.greatestHoleRadius = 10;
  if (industry == ZavIndustry_Casted || industry == ZavIndustry_Plastic) limits.greatestHoleRadius = 50;
  return limits;
}

// --- Scripts ----------------------------------------------------------------------------------------------------

static void DumpBehaviour(ZavHoxOutput& output, int application, int industry) {
  if (const char* name = ZavDRepBehavior::GetApplicationName(application))
    output << "  SET DECLARATIVE_APPLICATION  " << name << "\n";
  if (const char* name = ZavDeclarativeContext::GetContextIndustryName(industry))
    output << "  SET DECLARATIVE_CONTEXT  " << name << "\n";
}

void ZavfynDftrDRepBehaviourManager::Dump(ZavHoxOutput& output) const {
  // Asks the operator instead of _Behaviour, so it does not depend on Apply having run.
  const ZavDRepBehavior* behaviour = _Context.GetOwner().GetDRepBehavior();
  if (!behaviour) return;
  const ZavDeclarativeContext* context = behaviour->GetDeclarativeContext();
  DumpBehaviour(output, behaviour->GetDeclarativeApplication(), context ? context->GetIndustry() : 0);
}

void ZavfynDftrDRepBehaviourManager::DumpChosen(ZavHoxOutput& output) const {
  if (const char* name = ZavDeclarativeContext::GetContextIndustryName(_ChosenIndustry))
    output << "  SET CHOSEN_INDUSTRY  " << name << "\n\n";
  // _Application and _ChosenIndustry are not cleared by Restore, so this can still be written
  // after it.
  DumpBehaviour(output, _Application, _ChosenIndustry);
}
