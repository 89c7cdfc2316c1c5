/*
 * Turns a body into one whose features are recognised, and settles which industry it belongs to.
 * CreateDRep first adapts the fillet limits of the declared context, then equips an operator with
 * recognisers according to the run options and runs it. Only on the resulting live body can
 * ChooseIndustry count how many holes and ribbons fit the limits of each candidate. The result
 * goes to the behaviour manager, for its limits, and to the live body.
 */
#include "ZavfynDftrDRepUtil.h"

#include <algorithm>
#include <limits>
#include <memory>

#include "TraceNumbers.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavDefeatureRunOptions.h"
#include "ZavDefeatureSelectionFilter.h"
#include "ZavError.h"
#include "ZavFormRecognizers.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRecognizers.h"
#include "ZavfynDefeatureContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

using Context = ZavfynDefeatureContext;
using Settings = ZavfynDefeatureSettings;

// Which radii a fillet may have, as far as test switches let the run tell: those that the filters ask for, or those of
// about the size of what was picked.
static void AdjustLimits(const ZavfynDefeatureContext& context, ZavDeclarativeContext& declared) {
  const Settings& settings = context.GetSettings();
  if (settings[Settings::AdaptContextToSelection] && declared.GetIndustry() == ZavIndustry_Default) {
    // A factor of 0 stands for 10: if the largest picked radius is 4, fillets up to 40 are
    // allowed, and with a factor of 3 up to 12.
    const int factor = ZavMathDebug::integerGetEnv("ZavfynDftrDRepUtil_MaxRadiusScaleFactor");
    double greatest = 0;
    for (const ZavFace* face : context.GetRequest().faces)
      if (double radius = 0, minor = 0;
          face->GetSurface()->GetRadius(radius) || face->GetSurface()->GetTorus(minor, radius))
        greatest = std::max(greatest, radius);
    // Picked faces without a radius leave 0 here, which would otherwise forbid every fillet.
    if (greatest > Context::LengthTolerance) declared.SetFilletRadiusMax((factor ? factor : 10) * greatest);
  }
  // Comes second, so that ranges from filters replace the maximum set from the picked faces.
  if (!settings[Settings::CustomContextThresholds]) return;
  // Starts as an inverted range, so that without any filter range the test at the end fails and
  // the limits stay as they were. Several ranges are joined into one that spans them: 1 to 2 and 6
  // to 8 give 1 to 8, including the gap.
  double least = std::numeric_limits<double>::infinity(), greatest = 0;
  for (ZavPJexDefeatureSelectionFilter* filter : context.GetRequest().GetFilters(ZavDefeatureFilterForms::Fillet))
    if (double low = 0, high = 0; static_cast<ZavDefeatureFilletSelectionFilter*>(filter)->radius.Get(low, high))
      least = std::min(least, low), greatest = std::max(greatest, high);
  if (greatest >= least) declared.SetFilletRadiusMin(least), declared.SetFilletRadiusMax(greatest);
}

// First along the likeliest direction, as those that filters name need only be near it. What is left may have been
// pulled along them.
static void AddDraftAgents(const ZavfynDefeatureContext& context, ZavBRepToDRepOperator& op) {
  // Null leaves the pulling direction to the recogniser. Otherwise the tolerance is taken in
  // degrees and converted, so 180 becomes pi.
  const auto add = [&](const ZavMathDirection* pulling, double degrees) {
    auto agent = std::make_unique<ZavDraftAdvancedRecognizer>();
    agent->SetAllowRemoteNeutral(context.GetSettings()[Settings::DraftFiltering] >= 2);
    if (pulling) agent->SetPullingDirection(*pulling, degrees * ZavDegreeToRadian);
    op.AddDeclarativeManifoldAgent(std::move(agent));
  };
  add(nullptr, 0);
  ZavMathDirection pulling;
  double tolerance = 0;
  // A filter that gives no pulling direction adds no recogniser.
  for (ZavPJexDefeatureSelectionFilter* filter : context.GetRequest().GetFilters(ZavDefeatureFilterForms::Draft))
    if (static_cast<ZavDefeatureDraftSelectionFilter*>(filter)->pulling.Get(pulling, tolerance))
      add(&pulling, tolerance);
}

ZavPersistentBody* ZavfynDftrDRepUtil::CreateDRep(ZavfynDefeatureContext& context, ZavPersistentBody* input) {
  context.CheckInterruption(22301001);
  // Has to happen before the operator runs, as recognition works with this behaviour.
  if (ZavDeclarativeContext* declared = context.GetBehaviourManager().GetEditingBehaviour()->GetDeclarativeContext())
    AdjustLimits(context, *declared);
  const ZavDefeatureRunOptions& options = context.GetRunOptions();
  ZavDRepBehavior* behaviour = context.GetBehaviourManager().GetEditingBehaviour();

  // The journal and data are handed to the operator by pointer. Being declared before it, they are
  // destroyed after it.
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  const std::unique_ptr<ZavBRepToDRepOperator> op(
      ZavCreateBRepToDRepOperator(context.GetFactory(), &data, input->GetBody()));
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetDRepBehavior(behaviour);
  // Ribbons are always told apart: whatever goes, those around it come off and return.
  for (auto& agent : ZavCreateBaseAgents()) op->AddDeclarativeManifoldAgent(std::move(agent));
  if (options.RecognizeDraft) AddDraftAgents(context, *op);
  // One recognition of the input body, shared by the hole, logo and slot recognisers below.
  const auto recognition = std::make_shared<ZavFormRecognition>(*input->GetBody());
  const auto add = [&](std::unique_ptr<ZavFormManifoldCreator> creator) {
    creator->SetRecognition(recognition);
    op->AddDeclarativeManifoldAgent(std::move(creator));
  };
  if (options.RecognizeHoles) {
    auto holes = std::make_unique<ZavHoleManifoldCreator>();
    holes->SetFindCrossingHoles(true);
    add(std::move(holes));
  }
  if (options.RecognizeLogos) add(std::make_unique<ZavLogoRecognizer>());
  if (options.RecognizeSlots) add(std::make_unique<ZavSlotManifoldCreator>());
  // The operator stays owned here; only the body it makes is passed on.
  ZavPersistentBody* live =
      context.GetPersistentCellInfra()->RunTopOperatorRethrowingError(op.get(), {input}, &context);
  if (!live) ZAV_THROW(InvalidInternalData);
  context.CheckInterruption(22301002);
  // Needs the live body, as the features to be counted do not exist before.
  const int industry = ChooseIndustry(context, *live->GetBody());
  // The manager ignores ZavIndustry_None and keeps its earlier limits, whereas the live body gets
  // the value in either case.
  context.GetBehaviourManager().SetChosenIndustry(industry);
  ZavLiveBody::GetLiveBody(live->GetBody())->SetIndustry(industry);
  return live;
}

// --- Kinds of parts ---------------------------------------------------------------------------------------------

// How many of the features lie within the limits of an industry.
static int CountFitting(const ZavDRepNavigatorInterface& features,
                        const ZavfynDftrDRepBehaviourManager::Limits& limits) {
  // Each comparison adds 1 or 0. A hole must pass with both ends: its first diameter is held
  // against the least radius, its second against the greatest. With a greatest radius of 10, a
  // second diameter of 30 gives 15 and does not count. Ribbons that report no radius are left out.
  int fitting = 0;
  for (const auto& group : features.GetGroupNavigators())
    if (const ZavHoleNavigator* hole = group->GetAsHoleNavigatorInterface())
      fitting += hole->GetDiameter() / 2 >= limits.leastHoleRadius &&
                 hole->GetSecondDiameter() / 2 <= limits.greatestHoleRadius;
  for (const auto& ribbon : features.GetManifoldRibbonNavigatorsItf())
    if (double radius = 0; ribbon->GetRadius(radius))
      fitting += radius >= limits.values[0] && radius <= limits.values[1];
  return fitting;
}

static std::string NameOf(int industry) {
  // The name may be null, which std::string must not be built from.
  const char* name = ZavDeclarativeContext::GetContextIndustryName(industry);
  return name ? name : "";
}

static void TraceDetection(int best, int previous) {
  const std::string found = best == ZavIndustry_None ? "FAILED\n" : "SUCCESS\nBestIndustry[1] = " + NameOf(best) + "\n";
  FYNTraceLevelN(TraceNumbers::Defeature, 4,
                 "ZavfynDftrDRepUtil::AutoDetectIndustrialContext(), Auto-detection : " + found +
                     "PreviousIndustry = " + NameOf(previous));
}

// What the environment forces, or what fits the features best, or what the operator's behaviour says.
int ZavfynDftrDRepUtil::ChooseIndustry(ZavfynDefeatureContext& context, const ZavBody& live) {
  const ZavDeclarativeContext* declared = context.GetBehaviourManager().GetEditingBehaviour()->GetDeclarativeContext();
  int industry = declared ? declared->GetIndustry() : ZavIndustry_None;
  // An exact industry name in this variable returns at once, before anything is counted. The word
  // "AutoDetection" forces no industry but switches detection on below.
  const char* variable = ZavGetEnv("ZavDefeature_ForceIndustrialContext");
  const std::string forced = variable ? variable : "";
  for (const int each :
       {ZavIndustry_Default, ZavIndustry_PowerTrain, ZavIndustry_Casted, ZavIndustry_HighTech, ZavIndustry_Plastic})
    if (forced == ZavDeclarativeContext::GetContextIndustryName(each)) return each;
  // Any one of the three is enough to start detection; with none, the declared industry stands.
  if (!context.GetRunOptions().AutoDetectIndustrialContext && forced != "AutoDetection" &&
      !context.GetSettings()[Settings::AutoDetectIndustrialContext])
    return industry;
  const auto features = ZavPJexCreateDRepNavigatorInterface(context.GetSoftwareConfiguration(), &live);
  // Starting at -1 lets the first candidate win even if nothing fits. As only a greater count
  // replaces it, the earlier one wins a tie: counts of 3, 5 and 5 choose the second.
  int most = -1, best = ZavIndustry_None;
  for (const int candidate : context.GetBehaviourManager().GetCandidateIndustries()) {
    const int fitting = CountFitting(*features, context.GetBehaviourManager().GetLimitsOf(candidate));
    if (fitting > most) most = fitting, best = candidate;
  }
  // Traced before plastic is mapped below, so the trace can name plastic where casted is returned.
  TraceDetection(best, industry);
  if (best != ZavIndustry_None) industry = best;
  // With the pilot set, plastic competes with limits of its own but is passed on as casted. This
  // also holds for a declared plastic that detection did not replace.
  const bool isPlastic = industry == ZavIndustry_Plastic && context.GetSettings()[Settings::PlasticContext];
  return isPlastic ? ZavIndustry_Casted : industry;
}
