#include "ZavfynSweepableElementsHunterOpe.h"

#include <numbers>

#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "SideSearch.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloAdvancedFilletUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynTrace.h"

using Mode = ZavfynAutoPartitioningDefeaturingMode;

namespace {
struct Elements {
  static constexpr short Newest = 2;
  std::shared_ptr<ZavfynSweepableElementContext> context;  // none before a run, and once it was handed out

  void Exchange(ZavOperatorRecord& record) {
    if (!context) ZAV_THROW(InvalidInternalData);
    context->Exchange(record);
  }
  bool IsSameAs(const Elements& before, ZavHoxOutput&, int) const {
    return context && before.context && context->IsSameAs(*before.context);
  }
  void Dump(ZavHoxOutput& output) const {
    if (context) context->Dump(output);
  }
};
}  // namespace

class ZavfynSweepableElementsHunterImpl : public ZavfynRecordedAnalysis<Elements> {
 public:
  using ZavfynRecordedAnalysis::ZavfynRecordedAnalysis;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynSweepableElementsHunter; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  Elements GetFindings() const override { return {Lent(context.get())}; }
  Elements CreateFindings() const override {
    return {std::make_shared<ZavfynSweepableElementContext>(*GetInputBody(), nullptr, GetSoftwareConfiguration())};
  }

  Mode mode = Mode::None;
  std::unique_ptr<ZavfynSweepableElementContext> context;

 private:
  const char* GetTitle() const override { return "|     Sweepable Elements Hunter Operator    |"; }
  int GetTraceNumber() const override { return 71; }
  void TellElements() const;
  ZavPersistentBody* RecogniseFeatures();
  static SideSearch::Fillets AnalyseFillets(const ZavLiveBody& features);
};

int ZavfynSweepableElementsHunterImpl::RunPersistentOperator() {
  ZavBody& body = *GetInputBodyWithCheck();
  context = std::make_unique<ZavfynSweepableElementContext>(body, this, GetSoftwareConfiguration());
  ZavPersistentBody* recognised = mode == Mode::None ? nullptr : RecogniseFeatures();
  const ZavLiveBody* features = recognised ? recognised->GetBody()->GetLiveBody() : nullptr;
  const SideSearch::Fillets fillets = features ? AnalyseFillets(*features) : SideSearch::Fillets();
  int status = mode == Mode::OnlyFillets && !features ? 1 : 0;
  if (mode != Mode::OnlyFillets || fillets.Size() > 0) {
    SideSearch(body, features, fillets).HuntSides(*context);
    status = context->ComputeSweepableElements();
    if (status == 0) TellElements();
  }
  if (recognised) GetPersistentCellInfra()->RemoveBody(recognised);
  return status;
}

// Only to somebody who listens.
void ZavfynSweepableElementsHunterImpl::TellElements() const {
  ZavHoxOutput* trace = GetFYNTraceOuput(1, GetTraceNumber());
  if (!trace) return;
  context->ShowSidesAndElements();
  context->Dump(*trace);
}

// A body of the same cells that knows its fillets; null when that failed.
ZavPersistentBody* ZavfynSweepableElementsHunterImpl::RecogniseFeatures() {
  constexpr int Recognition = 6;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavTopData data(GetSoftwareConfiguration(), &journal);
  const std::unique_ptr<ZavBRepToDRepOperator> op(
      ZavCreateBRepToDRepOperator(GetFactory(), &data, GetInputBody(), Recognition, nullptr));
  return GetPersistentCellInfra()->RunTopOperator(op.get(), {GetInputPersistentBody()}, GetPersistentContext());
}

// It turns neither too little nor too much. Where that cannot be measured it has two different walls, or it is not much
// shorter than its radius.
static bool IsFilletOfASweep(const ZavBoneFillet& fillet) {
  constexpr double LeastTurn = std::numbers::pi / 5, MostTurn = 4 * std::numbers::pi / 5;
  ZavRiloAdvancedFilletUtilities::Dimensions size;
  if (SUCCEEDED(ZavRiloAdvancedFilletUtilities::EvaluateDimensions(fillet, size)))
    return size.leastAngle > LeastTurn && size.greatestAngle < MostTurn;
  const ZavBoneFillet::Definition& walls = fillet.GetDefinition();
  if (walls.firstSupports.IsEmpty() || walls.secondSupports.IsEmpty()) return size.leastRadius < 3 * size.length;
  return !walls.firstSupports.IsSameSet(walls.secondSupports);
}

// Those of sweeps, and the corners between them.
SideSearch::Fillets ZavfynSweepableElementsHunterImpl::AnalyseFillets(const ZavLiveBody& features) {
  ZavListPtrZavDeclarativeManifold all;
  ZavListPtrZavBoneFillet fillets, kept;
  ZavListPtrZavJointFillet corners;
  features.GetDeclarativeManifolds(all);
  ZavRiloFilletUtilities::GetBoneFillets(all, fillets);
  ZavRiloFilletUtilities::GetJointFillets(all, corners);

  SideSearch::Fillets faces;
  const auto add = [&](const ZavDeclarativeManifold& feature, const SideSearch::Fillet& fillet) {
    ZavListPtrZavFace ofFeature;
    feature.GetFaces(ofFeature);
    for (ZavFace* face : ofFeature) faces.Insert(face, fillet);
  };
  for (ZavBoneFillet* fillet : fillets) {
    if (!IsFilletOfASweep(*fillet)) continue;
    kept.Append(fillet);
    const short convexity = ZavRiloFilletUtilities::GetFilletBoneConvexity(fillet);
    const ZavBoneFillet::Definition& definition = fillet->GetDefinition();
    const bool replacesAWall = definition.firstSupports.IsEmpty() || definition.secondSupports.IsEmpty();
    add(*fillet, {{convexity, fillet->GetRadius()}, convexity == 1 && replacesAWall});
  }
  for (const ZavJointFillet* corner : corners) {
    ZavListPtrZavBoneFillet meeting;
    ZavRiloFilletUtilities::GetBones(corner, &features, meeting);
    if (meeting.Size() > 1 && ZavRiloShapeUtilities::HaveCommonElements(meeting, kept)) add(*corner, {});
  }
  return faces;
}

// --- Records and dumps ------------------------------------------------------------------------------------------

namespace {
struct HunterInputs {
  static constexpr short Newest = 2;
  Mode mode = Mode::None;
  void Exchange(ZavOperatorRecord& record) {
    int number = static_cast<int>(mode);
    record.Long(number, "DefeaturingMode");
    mode = static_cast<Mode>(number);
  }
};
}  // namespace

void ZavfynSweepableElementsHunterImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  ZavWriteInputs(stream, HunterInputs{mode});
}

void ZavfynSweepableElementsHunterImpl::Dump(ZavHoxOutput& output) {
  ZavfynAnalysisImpl::Dump(output);
  if (mode == Mode::Fillets) output << "## Fillets taken into account\n";
}

std::unique_ptr<ZavfynSweepableElementsHunterOpe> ZavLoadfynSweepableElementsHunter(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynSweepableElementsHunterOpe, HunterInputs>(
      stream, 1, [](auto& recorded, HunterInputs& inputs) {
        auto hunter = ZavCreatefynSweepableElementsHunterOpe(recorded.factory, recorded.data, *recorded.GetBody());
        hunter->SetDefeaturingMode(inputs.mode);
        return hunter;
      });
}
ZAV_REPLAY_LOADER(fynSweepableElementsHunter)

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynSweepableElementsHunterOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynSweepableElementsHunter;
}
void Front::SetDefeaturingMode(Mode mode) {
  Implementation().mode = mode;
}
std::unique_ptr<ZavfynSweepableElementContext> Front::GetOutputContext() {
  if (Implementation().context) Implementation().context->SetOperator(nullptr);  // which may die first
  return std::move(Implementation().context);
}

std::unique_ptr<Front> ZavCreatefynSweepableElementsHunterOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                              ZavBody& body) {
  return CreateAnalysis<Front, ZavfynSweepableElementsHunterImpl>(factory, data, body);
}
std::unique_ptr<Front> ZavCreatefynSweepableElementsHunterOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                              ZavPersistentBody& body, ZavPersistentCellInfra& infra) {
  return CreateAnalysis<Front, ZavfynSweepableElementsHunterImpl>(factory, data, body, infra);
}
