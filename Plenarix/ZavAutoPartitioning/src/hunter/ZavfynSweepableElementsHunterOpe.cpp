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
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynAnalysisImpl.h"

using Mode = ZavfynAutoPartitioningDefeaturingMode;

class ZavfynSweepableElementsHunterImpl : public ZavfynAnalysisImpl {
 public:
  using ZavfynAnalysisImpl::ZavfynAnalysisImpl;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynSweepableElementsHunter; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

  Mode mode = Mode::None;
  std::unique_ptr<ZavfynSweepableElementContext> context;

 private:
  const char* GetTitle() const override { return "|     Sweepable Elements Hunter Operator    |"; }
  int GetTraceNumber() const override { return 71; }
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
  }
  if (recognised) GetPersistentCellInfra()->RemoveBody(recognised);
  return status;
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

namespace {

// By how much a fillet turns from one wall to the other, at least and at most. False when it has no two walls.
bool MeasureTurn(const ZavBoneFillet& fillet, double& least, double& most) {
  ZavListPtrZavCellManifold supports[2];
  fillet.GetSupports(supports[0], supports[1]);
  ZavListPtrZavFace faces;
  fillet.GetFaces(faces);
  least = std::numbers::pi, most = 0;
  for (ZavFace* face : faces) {
    ZavMathVector normals[2];
    for (int side = 0; side < 2; ++side) {
      ZavListPtrZavFace walls;
      for (const ZavCellManifold* support : supports[side]) support->GetFaces(walls);
      ZavListPtrZavEdge edges;
      ZavRiloShapeUtilities::GetCommonEdges({face}, walls, edges);
      if (edges.IsEmpty()) return false;
      normals[side] = ZavfynAPUtilities::ComputeAverageNormalAlongEdges(face, edges);
    }
    const double turn = normals[0].GetAngleTo(normals[1]);
    least = std::min(least, turn), most = std::max(most, turn);
  }
  return true;
}

bool IsFilletOfASweep(const ZavBoneFillet& fillet) {
  constexpr double LeastTurn = std::numbers::pi / 5, MostTurn = 4 * std::numbers::pi / 5;
  double least, most;
  if (MeasureTurn(fillet, least, most)) return least > LeastTurn && most < MostTurn;
  ZavListPtrZavCellManifold first, second;
  fillet.GetSupports(first, second);
  return !first.IsEmpty() && !second.IsEmpty() && !first.IsSameSet(second);
}

}  // namespace

// Those that turn neither too little nor too much, and the corners between them.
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
  void Exchange(ZavOperatorRecord& record) { record.Kind(mode, "DefeaturingMode"); }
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

void ZavfynSweepableElementsHunterImpl::DumpOutput(ZavHoxOutput& output) {
  if (context) context->Dump(output);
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
