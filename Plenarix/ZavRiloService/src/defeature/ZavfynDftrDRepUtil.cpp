#include "ZavfynDftrDRepUtil.h"

#include "ZavBRepToDRepOperator.h"
#include "ZavDefeatureRunOptions.h"
#include "ZavError.h"
#include "ZavFormRecognizers.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRecognizers.h"
#include "ZavfynDefeatureContext.h"

using Settings = ZavfynDefeatureSettings;

ZavPersistentBody* ZavfynDftrDRepUtil::CreateDRep(ZavfynDefeatureContext& context, ZavPersistentBody* input) {
  context.CheckInterruption(22301001);
  const ZavDefeatureRunOptions& options = context.GetRunOptions();
  ZavDRepBehavior* behaviour = context.GetBehaviourManager().GetEditingBehaviour();
  if (behaviour->GetDeclarativeContext())
    context.GetBehaviourManager().SetChosenIndustry(behaviour->GetDeclarativeContext()->GetIndustry());

  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  const std::unique_ptr<ZavBRepToDRepOperator> op(
      ZavCreateBRepToDRepOperator(context.GetFactory(), &data, input->GetBody()));
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetDRepBehavior(behaviour);
  // Ribbons are always told apart: whatever goes, those around it come off and return.
  for (auto& agent : ZavCreateBaseAgents()) op->AddDeclarativeManifoldAgent(std::move(agent));
  if (options.RecognizeDraft) {
    auto drafts = std::make_unique<ZavDraftAdvancedRecognizer>();
    drafts->SetAllowRemoteNeutral(context.GetSettings()[Settings::DraftFiltering] >= 2);
    op->AddDeclarativeManifoldAgent(std::move(drafts));
  }
  const auto recognition = std::make_shared<ZavFormRecognition>(*input->GetBody());
  const auto add = [&](std::unique_ptr<ZavFormManifoldCreator> creator) {
    creator->SetRecognition(recognition);
    op->AddDeclarativeManifoldAgent(std::move(creator));
  };
  if (options.RecognizeHoles) add(std::make_unique<ZavHoleManifoldCreator>());
  if (options.RecognizeLogos) add(std::make_unique<ZavLogoRecognizer>());
  if (options.RecognizeSlots) add(std::make_unique<ZavSlotManifoldCreator>());
  ZavPersistentBody* live =
      context.GetPersistentCellInfra()->RunTopOperatorRethrowingError(op.get(), {input}, &context);
  if (!live) ZAV_THROW(InvalidInternalData);
  return live;
}
