#include "ZavRibFilOrder.h"

#include <algorithm>
#include <memory>

#include "HoxTkCompatCtx.h"
#include "OperatorIdentifiers.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDRepBehavior.h"
#include "ZavDeclOpFactory.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRfoLevel.h"
#include "ZavRfoOrderImp.h"
#include "ZavRfoSpecData.h"
#include "ZavRibFilOrderLoc.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpIntError.h"

using Fillets = ZavListPtrZavDeclarativeManifold;

class ZavRibFilOrderImp : public ZavRfoOrderImp {
 public:
  using ZavRfoOrderImp::ZavRfoOrderImp;

  void SetInputs(const Fillets& fillets);
  int RunOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RibFilOrder; }

  std::int32_t spec = 0;
  const ZavRfoSpecData* specData = nullptr;
  ZavDomain* shell = nullptr;
  bool invalidInput = false, allFillets = false;
  std::vector<Fillets> order;

 private:
  void RecogniseAllFillets();
  std::vector<Fillets> SplitIntoConnectedSets() const;

  ZavLiveBody* _LiveBody = nullptr;
  bool _Ran = false;
};

void ZavRibFilOrderImp::SetInputs(const Fillets& fillets) {
  for (ZavDeclarativeManifold* fillet : fillets)
    if (!fillet || !(fillet->GetAsBoneFillet() || fillet->GetAsJointFillet()) || !_Inputs.AppendIfAbsent(fillet))
      invalidInput = true;
}

int ZavRibFilOrderImp::RunOperator() {
  if (_Ran) throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, __FILE__, __LINE__);
  const bool isMode = (spec >= ZavRibFilOrder::SpecCascades && spec <= ZavRibFilOrder::SpecStiffeners) ||
                      spec == ZavRibFilOrder::SpecExtended;
  if (invalidInput || !isMode || (!_CreateResult && GetTopData().GetJournal()))
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  _Ran = true;
  if (spec == ZavRibFilOrder::SpecExtended) return 0;
  _LiveBody = GetBody()->GetLiveBody();
  if (allFillets) RecogniseAllFillets();
  if (!_LiveBody) return ZavHoxnull(), 0;

  const ZavTopData data(GetSoftwareConfiguration());
  const bool aloneTellsNothing = spec == ZavRibFilOrder::SpecCascades || spec == ZavRibFilOrder::SpecBosses;
  std::vector<Fillets> tritangent;
  int nbFailed = 0;
  for (const Fillets& fillets : SplitIntoConnectedSets()) {
    if (aloneTellsNothing && fillets.Size() == 1) continue;
    const bool done = HoxTkCompatCtx().Run([&] {
      ZavListPtrZavFace faces;
      fillets[1]->GetFaces(faces);
      ZavDomain* around = shell ? shell : _LiveBody->GetBody()->GetShell(faces[1]);
      ZavRibFilOrderLoc run(GetFactory(), &data, _LiveBody, around, fillets);
      run.Run(spec);
      if (!run.GetOrder().IsEmpty()) (run.HasTritangentOrder() ? tritangent : order).push_back(run.GetOrder());
    });
    nbFailed += !done;
  }
  // Tritangent fillets wait as long as there are others.
  if (order.empty() || GetHoxLevel(GetSoftwareConfiguration()) < ZavRfoLevel_SkipTritangents)
    order.insert(order.end(), tritangent.begin(), tritangent.end());

  if (_CreateResult) {
    Fillets found;
    for (const Fillets& group : order) found.Append(group);
    CreateResult(found);
  }
  return nbFailed;
}

void ZavRibFilOrderImp::RecogniseAllFillets() {
  if (!_Inputs.IsEmpty()) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  if (!_LiveBody) {
    ZavTopData data(GetSoftwareConfiguration());
    const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(GetFactory(), &data, GetBody()));
    ZavDRepBehavior behavior(nullptr, ZavDRepBehavior::Defeaturing);
    op->SetDRepBehavior(&behavior);
    if (op->Run() == 0 && op->GetResult()) _LiveBody = op->GetResult()->GetLiveBody();
  }
  if (!_LiveBody) return;
  Fillets features;
  _LiveBody->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features)
    if (feature->GetAsBoneFillet() || feature->GetAsJointFillet()) _Inputs.Append(feature);
}

std::vector<Fillets> ZavRibFilOrderImp::SplitIntoConnectedSets() const {
  ZavListPtrZavCell cells;
  for (const ZavDeclarativeManifold* fillet : _Inputs) {
    ZavListPtrZavFace faces;
    fillet->GetFaces(faces);
    cells.Append(faces);
  }
  std::vector<Fillets> sets;
  for (const std::vector<int>& places : ZavBody::ConnectedSets(cells)) {
    Fillets& set = sets.emplace_back();
    for (const int place : places) set.Append(_LiveBody->GetDeclarativeManifold(cells[place + 1]));
    set.RemoveDuplicates();
  }
  return sets;
}

// --- Records ----------------------------------------------------------------------------------------------------

static constexpr short RecordVersion = 4;

void ZavRibFilOrderImp::WriteInput(ZavMathStream& stream) {
  ZavRfoOrderImp::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(RecordVersion, "iVersion");
  stream.WriteShort(static_cast<short>(spec), "Spec");
  stream.WriteBoolean(allFillets, "GblRecog");
  stream.WriteBoolean(false, "CnxCertified");
  stream.WriteLong(_Inputs.Size(), "LInputCtxMFSize");
  stream.WriteBoolean(shell != nullptr, "ShellSpecified");
  if (shell) stream.WriteLong(static_cast<std::int32_t>(shell->GetTag()), "ShellTag");
  stream.WriteShort(1, "LevelOp");
  if (specData) specData->Write(stream);
  stream.CloseWriteStreamHeader();
}

void ZavRibFilOrderImp::Dump(ZavHoxOutput& output) {
  output << "Operator ZavRibFilOrder\n";
  ZavRfoOrderImp::Dump(output);
  output << "- Shell  : " << (shell ? shell->GetTag() : 0ul) << "\n- Spec : " << spec << "\n";
}

std::unique_ptr<ZavRibFilOrder> ZavLoadRibFilOrder(ZavMathStream& stream) {
  ZavTopOperator::Recorded recorded;
  if (!ZavTopOperator::LoadInOutput(stream, recorded)) return nullptr;
  stream.OpenReadStreamHeader(1, "");
  short version = -1, spec = 0, level = 1;
  bool allFillets = false, connected = false, hasShell = false;
  std::int32_t nbFillets = 0, shellTag = 0;
  stream.ReadShort(version, "iVersion");
  stream.ReadShort(spec, "Spec");
  stream.ReadBoolean(allFillets, "GblRecog");
  stream.ReadBoolean(connected, "CnxCertified");
  stream.ReadLong(nbFillets, "LInputCtxMFSize");
  stream.ReadBoolean(hasShell, "ShellSpecified");
  if (hasShell) stream.ReadLong(shellTag, "ShellTag");
  stream.ReadShort(level, "LevelOp");
  stream.CloseReadStreamHeader();

  ZavBody* body = nullptr;
  Fillets fillets;
  if (version != RecordVersion || !ZavRfoOrderImp::GetRecordedInputs(recorded.inputs, nbFillets, body, fillets))
    return ZavHoxnull(), nullptr;
  auto order = std::unique_ptr<ZavRibFilOrder>(ZavCreateRibFilOrder(recorded.factory, &recorded.data, body));
  order->SetSpec(spec);
  if (allFillets)
    order->SetGblReK();
  else
    order->SetInputs(fillets);
  if (auto* shell = recorded.factory->FindByTag<ZavDomain>(static_cast<unsigned long>(shellTag)))
    order->SetShell(shell);
  order->SetCreRes();
  return order;
}

// --- The front --------------------------------------------------------------------------------------------------

ZavRibFilOrder::ZavRibFilOrder(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavTopOperator(factory, data,
                     std::make_unique<ZavRibFilOrderImp>(factory, data.GetSoftwareConfiguration(), body)) {}

ZavRibFilOrderImp& ZavRibFilOrder::Implementation() const {
  return static_cast<ZavRibFilOrderImp&>(*RequireExtensible());
}
void ZavRibFilOrder::SetInputs(const Fillets& fillets) {
  Implementation().SetInputs(fillets);
}
void ZavRibFilOrder::SetGblReK() {
  Implementation().allFillets = true;
}
void ZavRibFilOrder::SetSpec(std::int32_t spec) {
  Implementation().spec = spec;
}
void ZavRibFilOrder::SetSpecData(const ZavRfoSpecData* data) {
  Implementation().specData = data;
}
void ZavRibFilOrder::SetShell(ZavDomain* shell) {
  if (Implementation().shell) Implementation().invalidInput = true;
  Implementation().shell = shell;
}
void ZavRibFilOrder::SetCreRes() {
  Implementation().SetCreRes();
}
const std::vector<Fillets>& ZavRibFilOrder::GetOrder() const {
  return Implementation().order;
}
ZavExtHoxReplay* ZavRibFilOrder::IsRecordable(short& first, short& second) {
  if (!Implementation().IsRecordable("RFO_RibTag", "RFO_FacTag")) return nullptr;
  first = second = 1;
  return new ZavDeclOpFactory;
}

ZavRibFilOrder* ZavCreateRibFilOrder(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new ZavRibFilOrder(factory, *data, body);
}
