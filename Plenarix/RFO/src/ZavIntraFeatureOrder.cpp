/*
 * Runs one ordering analysis after another on the fillets of a body until one of them names some.
 * Callers hold a ZavIntraFeatureOrder, which forwards to ZavIntraFeatureOrderImp, where inputs,
 * flags and result are kept. They set the context, add fillets or ask for all, run, and only then
 * read the result and its flags. SelectOrderMode chooses the stages and RunStage carries out one;
 * the record functions store the inputs of a run and build an equal operator from them later.
 */
#include "ZavIntraFeatureOrder.h"

#include <algorithm>
#include <limits>

#include "HoxTkCompatCtx.h"
#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRfoLevel.h"
#include "ZavRfoOrderImp.h"
#include "ZavRfoSpecData_CascadingProto.h"
#include "ZavRibFilOrder.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpIntError.h"
#include "ZavfynProjectPilot.h"

using Fillets = ZavListPtrZavDeclarativeManifold;

// Which analyses are asked, one after the other, until one finds something.
struct OrderMode {
  std::vector<ZavRibFilOrder::Spec> stages;
  bool allAtLast = true;  // all fillets come at once when none does
};

static const OrderMode& SelectOrderMode(int level) {
  using Order = ZavRibFilOrder;
  // Static, because the function returns a reference into this table. "Unordered" has no stages,
  // so its run goes straight to handing back the inputs, while "Old" and "JointsOnly_proto" may
  // end with an empty result.
  static const std::pair<std::string, OrderMode> named[] = {
      {"Old", {{Order::SpecExtended}, false}},
      {"JointsOnly_proto", {{Order::SpecJoints}, false}},
      {"Unordered", {{}}},
      {"BossThenJoints_proto", {{Order::SpecBosses, Order::SpecBifurcations}}},
      {"CaStiBosJoints_proto",
       {{Order::SpecCascades, Order::SpecBosses, Order::SpecStiffeners, Order::SpecBifurcations}}},
      {"CascBossJoints_proto", {{Order::SpecCascades, Order::SpecBosses, Order::SpecBifurcations}}},
      {"CascThenJoints_proto", {{Order::SpecCascades, Order::SpecStepRsco}}},
      {"CascThenJoints_level_01", {{Order::SpecCascades, Order::SpecJoints}}},
      {"CascThenJoints_level_02", {{Order::SpecCascades, Order::SpecStepRsco}}},
      {"CascThenJoints_level_03", {{Order::SpecCascades, Order::SpecStepRscoPpln}}},
      {"CascThenJoints_level_04", {{Order::SpecCascades, Order::SpecStepRscoPplnTrtg}}},
      {"CascThenJoints_level_04s", {{Order::SpecCascades, Order::SpecBifurcations}}},
      {"CascThenJoints_level_05", {{Order::SpecCascades, Order::SpecStepRscoSRad}}},
      {"CascThenJoints_level_06", {{Order::SpecCascades, Order::SpecStepRscoNtch}}},
  };
  // The first row whose level is reached wins, so levels must fall from top to bottom. A level
  // equal to ZavRfoLevel_OrderByBosses misses the first row and takes the second: cascades, then
  // bosses, then bifurcations. The last row fits every int, so the search cannot come out empty.
  static constexpr std::pair<int, const char*> since[] = {
      {ZavRfoLevel_OrderByStiffeners, "CaStiBosJoints_proto"},
      {ZavRfoLevel_OrderByBosses, "CascBossJoints_proto"},
      {ZavRfoLevel_OrderByBifurcations, "CascThenJoints_level_04s"},
      {ZavRfoLevel_OrderByTrtg, "CascThenJoints_level_04"},
      {ZavRfoLevel_OrderByPpln, "CascThenJoints_level_03"},
      {ZavRfoLevel_OrderByCascades, "CascThenJoints_level_02"},
      {std::numeric_limits<int>::min(), "Unordered"},
  };
  const auto find = [](const char* name) {
    // A null name matches no entry; comparing a string with a null pointer would be undefined.
    return std::find_if(std::begin(named), std::end(named),
                        [&](const auto& each) { return name && each.first == name; });
  };
  // The variable goes before the level, and it alone reaches modes that have no row above, such as
  // "CascThenJoints_level_05". A name that is not in the table is passed over and the level
  // decides.
  const auto asked = find(ZavMathDebug::stringGetEnv("RFO_Mode"));
  if (asked != std::end(named)) return asked->second;
  const auto own =
      std::find_if(std::begin(since), std::end(since), [&](const auto& each) { return level >= each.first; });
  // Dereferenced without a test: every name in the rows by level must also stand in the named
  // table.
  return find(own->second)->second;
}

class ZavIntraFeatureOrderImp : public ZavRfoOrderImp {
 public:
  ZavIntraFeatureOrderImp(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body);

  // Calls add up, and a fillet given twice counts once.
  void AddInputs(const Fillets& fillets) { _Inputs.AppendIfAbsent(fillets); }
  int RunOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::IntraFeatureOrder; }

  ZavIntraFeatureOrder::IFOContext context = ZavIntraFeatureOrder::NoContext;
  bool allFillets = false, cascade = false, boss = false;
  Fillets next;

 private:
  void RunStage(ZavRibFilOrder::Spec spec);

  bool _Traced;
};

ZavIntraFeatureOrderImp::ZavIntraFeatureOrderImp(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                                                 ZavBody* body)
    : ZavRfoOrderImp(factory, configuration, body), _Traced(ZavMathDebug::IsEnv("IFO_DbgMode", "Yes")) {
  _CreateResult = ZavMathDebug::IsEnv("ZavHoxReplay", "2");
  if (_Traced) TellStart("ZavIntraFeatureOrder");
}

int ZavIntraFeatureOrderImp::RunOperator() {
  // Must come first: the loop below stops as soon as this list holds something, so leftovers of an
  // earlier run would keep every stage from running.
  next.RemoveAll();
  cascade = boss = false;
  // RemoveFeature is the one context that is handled. A run also throws when it has neither
  // fillets nor the wish for all of them.
  if (context != ZavIntraFeatureOrder::RemoveFeature || (_Inputs.IsEmpty() && !allFillets))
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  const OrderMode& mode = SelectOrderMode(GetHoxLevel(GetSoftwareConfiguration()));
  // If cascades find nothing and bosses find two fillets, these two are the result and
  // bifurcations are not asked.
  for (auto stage = mode.stages.begin(); stage != mode.stages.end() && next.IsEmpty(); ++stage) RunStage(*stage);
  if (next.IsEmpty() && mode.allAtLast) next = _Inputs;
  if (_Traced) TellEnd("ZavIntraFeatureOrderImp");
  if (_CreateResult) CreateResult(next);
  return 0;
}

// What fails finds nothing: the next stage decides.
void ZavIntraFeatureOrderImp::RunStage(ZavRibFilOrder::Spec spec) {
  HoxTkCompatCtx().Run([&] {
    const ZavTopData data(GetSoftwareConfiguration());
    const std::unique_ptr<ZavRibFilOrder> order(ZavCreateRibFilOrder(GetFactory(), &data, GetBody()));
    const bool isPrototype = spec == ZavRibFilOrder::SpecExtended;
    // Both live to the end of the block, since the order gets only a pointer to one of them and
    // runs after that.
    const ZavRfoSpecData plain(spec);
    const ZavRfoSpecData_CascadingProto prototype(spec);
    order->SetSpec(spec);
    order->SetSpecData(isPrototype ? &prototype : &plain);
    // With all fillets asked for, those that were added are not handed to the order.
    if (allFillets)
      order->SetGblReK();
    else
      order->SetInputs(_Inputs);
    order->Run();
    // The borders between groups are lost here: groups (A, B) and (B, C) give A, B, C.
    for (const Fillets& group : order->GetOrder()) next.AppendIfAbsent(group);
    // A stage starts only while the result is empty, so fillets in it now come from this stage.
    // That is why the flags can tell which kind of analysis found them.
    cascade = isPrototype ? prototype.IsCascadeFound() : spec == ZavRibFilOrder::SpecCascades && !next.IsEmpty();
    boss = spec == ZavRibFilOrder::SpecBosses && !next.IsEmpty();
  });
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
// Exchange names the fields for both writing and loading. WriteInput fills this struct by
// position, so a new field has to be added there in the same place.
struct Inputs {
  static constexpr short Newest = 1;
  short context = ZavIntraFeatureOrder::NoContext;
  int nbFillets = -1;  // they stand after the body
  bool allFillets = false;
  void Exchange(ZavOperatorRecord& record) {
    record.Short(context, "Context");
    record.Long(nbFillets, "LInputDMF");
    record.Option(allFillets, "GblReK");
  }
};
}  // namespace

void ZavIntraFeatureOrderImp::WriteInput(ZavMathStream& stream) {
  ZavRfoOrderImp::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{context, _Inputs.Size(), allFillets});
}

void ZavIntraFeatureOrderImp::Dump(ZavHoxOutput& output) {
  output << "Operator ZavIntraFeatureOrder\n";
  ZavRfoOrderImp::Dump(output);
  output << "- Part    : " << GetBody()->GetTag() << "\n- Context : " << static_cast<int>(context) << "\n";
  DumpInputs(output, "DeclarativeManifolds");
}

std::unique_ptr<ZavIntraFeatureOrder> ZavLoadIntraFeatureOrder(ZavMathStream& stream) {
  using Order = std::unique_ptr<ZavIntraFeatureOrder>;
  return ZavLoadOperator<ZavIntraFeatureOrder, Inputs>(stream, 1, [](auto& recorded, Inputs& inputs) -> Order {
    ZavBody* body = nullptr;
    Fillets fillets;
    // The recorded count must be met; otherwise there is no operator at all, rather than one with
    // part of its fillets.
    if (!ZavRfoOrderImp::GetRecordedInputs(recorded.inputs, inputs.nbFillets, body, fillets))
      return ZavHoxnull(), nullptr;
    Order order(ZavCreateIntraFeatureOrder(recorded.factory, &recorded.data, body));
    // The number is not checked here; a context other than RemoveFeature makes the run throw.
    order->SetContext(static_cast<ZavIntraFeatureOrder::IFOContext>(inputs.context));
    order->AddInputDeclarativeManifolds(fillets);
    if (inputs.allFillets) order->SetGblReK();
    // Set whatever the recorded run did, as the record has no field for it.
    order->SetCreRes();
    return order;
  });
}
ZAV_REPLAY_LOADER(IntraFeatureOrder)

// --- The front --------------------------------------------------------------------------------------------------

ZavIntraFeatureOrder::ZavIntraFeatureOrder(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavTopOperator(factory, data,
                     std::make_unique<ZavIntraFeatureOrderImp>(factory, data.GetSoftwareConfiguration(), body)) {}

// The cast holds because the constructor hands exactly this class to the base. The reference is
// writable even from const methods.
ZavIntraFeatureOrderImp& ZavIntraFeatureOrder::Implementation() const {
  return static_cast<ZavIntraFeatureOrderImp&>(*RequireExtensible());
}

void ZavIntraFeatureOrder::SetContext(IFOContext context) {
  Implementation().context = context;
}
void ZavIntraFeatureOrder::AddInputDeclarativeManifolds(const Fillets& fillets) {
  Implementation().AddInputs(fillets);
}
void ZavIntraFeatureOrder::SetGblReK() {
  Implementation().allFillets = true;
}
void ZavIntraFeatureOrder::SetCreRes() {
  Implementation().SetCreRes();
}
int ZavIntraFeatureOrder::RunAndCatch() {
  // Stays the answer when Run throws before it gives a code.
  int code = E_FAIL;
  HoxTkCompatCtx().Run([&] { code = Run(); });
  return code;
}
void ZavIntraFeatureOrder::GetResultDeclarativeManifolds(Fillets& next) const {
  // Replaces what the caller's list held.
  next = Implementation().next;
}
bool ZavIntraFeatureOrder::GetCascadeFlag() const {
  return Implementation().cascade;
}
bool ZavIntraFeatureOrder::GetBossFlag() const {
  return Implementation().boss;
}
ZavExtHoxReplay* ZavIntraFeatureOrder::IsRecordable(short& first, short& second) {
  // Null means that this run is not recorded, and both numbers are then left as they were.
  if (!Implementation().IsRecordable("IFO_RibTag", "IFO_FacTag")) return nullptr;
  first = second = 1;
  return ZavCreateExtHoxReplay();
}

// The caller owns the new operator. If one of the three pointers is null, none is made and null
// comes back.
ZavIntraFeatureOrder* ZavCreateIntraFeatureOrder(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new ZavIntraFeatureOrder(factory, *data, body);
}
