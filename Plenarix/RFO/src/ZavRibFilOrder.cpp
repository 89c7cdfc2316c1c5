/*
 * Finds an order for the fillets of a body by splitting them into connected sets and running one
 * local analysis on each set. The front class forwards its setters to the implementation, which
 * holds back several input errors until RunOperator starts, and an operator runs once. Orders from
 * the local runs are gathered in one list, with tritangent ones put behind the others or left out,
 * and can then be turned into a result. The inputs can also be written to a stream, from which a
 * loader rebuilds the operator.
 */
#include "ZavRibFilOrder.h"

#include <algorithm>
#include <memory>

#include "HoxTkCompatCtx.h"
#include "OperatorIdentifiers.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDRepBehavior.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRfoLevel.h"
#include "ZavRfoOrderImp.h"
#include "ZavRfoSpecData.h"
#include "ZavRibFilOrderLoc.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpIntError.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

using Fillets = ZavListPtrZavDeclarativeManifold;

// Setters fill the fields, RunOperator reads them, and _Runs keeps the local analyses alive
// afterwards, because the face getters and HasTritangentOrder ask them.
class ZavRibFilOrderImp : public ZavRfoOrderImp {
 public:
  ZavRibFilOrderImp(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body);
  ~ZavRibFilOrderImp() override;

  void SetInputs(const Fillets& fillets);
  void SetLevOpe(short value);
  int RunOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RibFilOrder; }

  std::int32_t spec = 0;
  const ZavRfoSpecData* specData = nullptr;
  ZavDomain* shell = nullptr;
  // invalidInput collects mistakes that the setters do not throw for themselves; RunOperator
  // throws InvalidInput for them.
  bool invalidInput = false, allFillets = false, connected = false;
  // One entry for each connected set that gave a non-empty order; the sets are not merged.
  std::vector<Fillets> order;

  bool HasTritangentOrder() const;
  using Runs = std::vector<std::unique_ptr<ZavRibFilOrderLoc>>;
  const Runs& GetRuns() const { return _Runs; }  // one for each connected set
  bool IsWorthARecord() const;

 private:
  int OrderAll();
  void RecogniseAllFillets();
  std::vector<Fillets> GetConnectedSets() const;
  ZavListPtrZavFace GetFacesToShow() const;

  ZavLiveBody* _LiveBody = nullptr;
  const ZavTopData _RunData{GetSoftwareConfiguration()};  // without journal
  Runs _Runs;
  std::unique_ptr<ZavRfoPerfs> _Perfs;
  // Is 1 or 2. HasTritangentOrder demands 2, and at 1 the end of the run is reported even without
  // debug mode.
  short _Level = 1;
  int _RecordMode = 2;
  bool _Ran = false;
};

ZavRibFilOrderImp::ZavRibFilOrderImp(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body)
    : ZavRfoOrderImp(factory, configuration, body), allFillets(ZavMathDebug::IsEnv("RFO_GblReK", "Yes")) {
  // Without this variable _Perfs stays null, and the timers further down get a null target.
  if (ZavMathDebug::IsEnv("RFO_DbgPerf", "Yes")) {
    _Perfs = std::make_unique<ZavRfoPerfs>();
    _Perfs->total.Start();
  }
  if (const char* replay = ZavMathDebug::stringGetEnv("ZavHoxReplay")) {
    // When the variable is set, "2" asks for a result and another value turns it off.
    _CreateResult = std::string(replay) == "2";
    if (const int mode = ZavMathDebug::integerGetEnv("RFO_RecordAll")) _RecordMode = mode;
  }
  if (ZavMathDebug::IsEnv("RFO_DbgMode", "Yes")) TellStart("   RibFilOrd");
}

ZavRibFilOrderImp::~ZavRibFilOrderImp() {
  // The total runs from constructor to destructor, so it also counts the time between calls.
  if (!_Perfs) return;
  _Perfs->total.Stop();
  _Perfs->Print(ZavHoxOutput::GetOut());
}

void ZavRibFilOrderImp::SetLevOpe(short value) {
  if (value != 1 && value != 2) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  _Level = value;
}

void ZavRibFilOrderImp::SetInputs(const Fillets& fillets) {
  // Bad entries are marked and not thrown. Repeats are dropped, and the size test below then
  // notices them: a, a, b keeps two inputs against a list of three, so the run is refused.
  for (ZavDeclarativeManifold* fillet : fillets)
    if (fillet && (fillet->GetAsBoneFillet() || fillet->GetAsJointFillet()))
      _Inputs.AppendIfAbsent(fillet);
    else
      invalidInput = true;
  if (fillets.Size() != _Inputs.Size()) invalidInput = true;  // a second list may only repeat the first one
}

// A group that does not hang together gives more than one part of the result.
static void TellParts(const Fillets& group, const char* kind) {
  ZavListPtrZavFace faces;
  for (const ZavDeclarativeManifold* fillet : group) fillet->GetFaces(faces);
  // A count other than one is told in the output but does not stop the run.
  const int count = static_cast<int>(ZavBody::ConnectedSets(faces).size());
  if (count != 1) ZavHoxOutput::GetOut() << "\nCreateResult avec " << count << " " << kind << "\n";
}

int ZavRibFilOrderImp::RunOperator() {
  // A second run would append to order and _Runs once more.
  if (_Ran) throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, __FILE__, __LINE__);
  // A journal is accepted only together with a result.
  if (invalidInput || (!_CreateResult && GetTopData().GetJournal()))
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  // Set before the work starts, so a run that fails cannot be repeated either.
  _Ran = true;
  int nbFailed = 0;
  {
    // The braces end this timer before the end message and before the result is made, which has a
    // timer of its own.
    const ZavTopHealPerf::Run timed(_Perfs ? &_Perfs->run : nullptr);
    // An analysis that breaks off as a whole counts as one failure; otherwise the count comes from
    // OrderAll.
    if (!HoxTkCompatCtx().Run([&] { nbFailed = OrderAll(); })) nbFailed = 1;
  }
  if (const bool isDebugged = ZavMathDebug::IsEnv("RFO_DbgMode", "Yes"); isDebugged || _Level == 1)
    TellEnd("RibFilOrd", isDebugged);
  if (_CreateResult) {
    const ZavTopHealPerf::Run timed(_Perfs ? &_Perfs->steps[ZavRfoPerfs::CreateR] : nullptr);
    Fillets found;
    // Groups in order are not empty, so found is empty for the first group alone. That one is
    // called "domaines" and later ones "shells".
    for (const Fillets& group : order) {
      TellParts(group, found.IsEmpty() ? "domaines" : "shells");
      found.Append(group);
    }
    CreateResult(found, GetFacesToShow());
  }
  // One failed set and three failed sets both give 1.
  return nbFailed == 0 ? 0 : 1;
}

// Gives the number of connected sets that could not be analysed.
int ZavRibFilOrderImp::OrderAll() {
  // This kind counts as a success without analysis and leaves order empty.
  if (spec == ZavRibFilOrder::SpecExtended) return 0;
  if (spec < ZavRibFilOrder::SpecCascades || spec > ZavRibFilOrder::SpecStiffeners)
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  // Has to be set before recognition, which converts the body only when this is null.
  _LiveBody = GetBody()->GetLiveBody();
  if (allFillets) RecogniseAllFillets();
  if (!_LiveBody) return ZavHoxnull(), 1;

  // For cascades and bosses a set needs at least two fillets; a lone one is skipped and does not
  // count as failed.
  const bool aloneTellsNothing = spec == ZavRibFilOrder::SpecCascades || spec == ZavRibFilOrder::SpecBosses;
  std::vector<Fillets> tritangent;
  int nbFailed = 0;
  for (const Fillets& fillets : GetConnectedSets()) {
    if (aloneTellsNothing && fillets.Size() == 1) continue;
    // Each set runs in a context of its own, so one that fails is counted and the loop goes on
    // with the next.
    const bool done = HoxTkCompatCtx().Run([&] {
      ZavListPtrZavFace faces;
      fillets[1]->GetFaces(faces);
      // Without a given shell, the first face of the first fillet decides for the whole set, which
      // relies on the set being connected.
      ZavDomain* around = shell ? shell : _LiveBody->GetBody()->GetShell(faces[1]);
      // Stored before it runs, so a set that fails stays in _Runs and is still asked by the face
      // getters.
      _Runs.push_back(
          std::make_unique<ZavRibFilOrderLoc>(GetFactory(), &_RunData, _LiveBody, around, fillets, _Perfs.get()));
      ZavRibFilOrderLoc& run = *_Runs.back();
      run.Run(spec);
      // The answer of the run covers its whole order, so an order is held back or kept in one
      // piece.
      if (!run.GetOrder().IsEmpty()) (run.HasTritangentOrder() ? tritangent : order).push_back(run.GetOrder());
    });
    // Adds 1 for a set that broke off: two broken sets out of five give 2.
    nbFailed += !done;
  }
  // Tritangent fillets wait as long as there are others.
  if (order.empty() || GetHoxLevel(GetSoftwareConfiguration()) < ZavRfoLevel_SkipTritangents)
    order.insert(order.end(), tritangent.begin(), tritangent.end());
  return nbFailed;
}

bool ZavRibFilOrderImp::HasTritangentOrder() const {
  // The default level 1 throws even after a good run, so SetLevOpe(2) has to come first.
  if (_Level != 2) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  return std::any_of(_Runs.begin(), _Runs.end(), [](const auto& run) { return run->HasTritangentOrder(); });
}

// Debug variables ask for the faces of bosses and stiffeners beside the fillets.
ZavListPtrZavFace ZavRibFilOrderImp::GetFacesToShow() const {
  // Odd values ask for the faces: 1 and 3 do, 0 and 2 do not.
  const auto isAskedFor = [](const char* variable) { return ZavMathDebug::integerGetEnv(variable) % 2 != 0; };
  ZavListPtrZavFace bosses, sides, tops;
  for (const auto& run : _Runs) {
    if (isAskedFor("ZavRFO_DbgBari")) run->GetBossFaces(bosses);
    if (!isAskedFor("ZavRFO_DbgRaid")) continue;
    run->GetStifPlanarFaces(sides);
    run->GetStifTritangentFaces(tops);
  }
  ZavfynUtilDebug::PutColorOnList(bosses, 10, 10, 15);
  ZavfynUtilDebug::PutColorOnList(tops, 7, 2, 12);
  ZavfynUtilDebug::PutColorOnList(sides, 2, 7, 7);
  // Joined after the colouring, because the three lists get different colours. A face already
  // present is not added again.
  bosses.AppendIfAbsent(tops);
  bosses.AppendIfAbsent(sides);
  return bosses;
}

bool ZavRibFilOrderImp::IsWorthARecord() const {
  // Record mode 1 passes over a level 2 operator whose rib tag is 0.
  if (_RecordMode == 1 && _Level > 1 && _RibTag == 0) return false;
  return IsRecordable("RFO_RibTag", "RFO_FacTag", _RecordMode == 2);
}

void ZavRibFilOrderImp::RecogniseAllFillets() {
  const ZavTopHealPerf::Run timed(_Perfs ? &_Perfs->steps[ZavRfoPerfs::Recog] : nullptr);
  // Recognition and given fillets exclude each other, as recognition fills _Inputs itself.
  if (!_Inputs.IsEmpty()) throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  if (!_LiveBody) {
    ZavTopData data(GetSoftwareConfiguration());
    const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(GetFactory(), &data, GetBody()));
    ZavDRepBehavior behavior(nullptr, ZavDRepBehavior::Defeaturing);
    op->SetDRepBehavior(&behavior);
    // A failed conversion leaves _LiveBody null, which OrderAll then returns as one failure.
    if (op->Run() == 0 && op->GetResult()) _LiveBody = op->GetResult()->GetLiveBody();
  }
  if (!_LiveBody) return;
  Fillets features;
  _LiveBody->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features)
    if (feature->GetAsBoneFillet() || feature->GetAsJointFillet()) _Inputs.Append(feature);
}

std::vector<Fillets> ZavRibFilOrderImp::GetConnectedSets() const {
  // The caller vouches that the inputs hang together, so they form one set without a search.
  if (connected) return {_Inputs};
  ZavListPtrZavCell cells;
  for (const ZavDeclarativeManifold* fillet : _Inputs) {
    ZavListPtrZavFace faces;
    fillet->GetFaces(faces);
    cells.Append(faces);
  }
  std::vector<Fillets> sets;
  for (const std::vector<int>& places : ZavBody::ConnectedSets(cells)) {
    Fillets& set = sets.emplace_back();
    // ConnectedSets counts places from 0 and the list counts from 1, so place 0 is cells[1]. The
    // face found there leads back to its fillet.
    for (const int place : places) set.Append(_LiveBody->GetDeclarativeManifold(cells[place + 1]));
    // A fillet with three faces in the set was added three times.
    set.RemoveDuplicates();
  }
  return sets;
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
// The layout of a record, shared by writing and reading through Exchange. The defaults stand for
// what older records lack: version 1 yields hasShell true, shellTag 0 and level -1.
struct Inputs {
  static constexpr short Newest = 4;
  int spec = 0;
  bool allFillets = false, connected = false;
  int nbFillets = 0;  // they stand after the body
  bool hasShell = true;
  int shellTag = 0;  // older shells stand between the body and the fillets
  short level = -1;
  const ZavRfoSpecData* specData = nullptr;  // is written only

  // The order of the calls is the stored format. A new field needs a higher Newest and its own
  // Since test, or older records would be read wrongly.
  void Exchange(ZavOperatorRecord& record) {
    record.Short(spec, "Spec");
    record.Flag(allFillets, "GblRecog");
    record.Flag(connected, "CnxCertified");
    record.Long(nbFillets, "LInputCtxMFSize");
    if (record.Since(2)) record.Flag(hasShell, "ShellSpecified");
    if (record.Since(4) && hasShell) record.Long(shellTag, "ShellTag");
    if (record.Since(3)) record.Short(level, "LevelOp");
    // Must stay last: the loader leaves the pointer null and reads none of this, so a field behind
    // it would be read from the wrong place.
    if (specData) specData->Write(record.GetStream());
  }
};
}  // namespace

void ZavRibFilOrderImp::WriteInput(ZavMathStream& stream) {
  ZavRfoOrderImp::WriteInput(stream);
  const int shellTag = shell ? static_cast<int>(shell->GetTag()) : 0;
  // The values follow the declaration order of the members of Inputs, so both must change
  // together. Tag 0 stands for no shell.
  ZavWriteInputs(stream,
                 Inputs{spec, allFillets, connected, _Inputs.Size(), shell != nullptr, shellTag, _Level, specData});
}

void ZavRibFilOrderImp::Dump(ZavHoxOutput& output) {
  output << "Operator ZavRibFilOrder\n";
  ZavRfoOrderImp::Dump(output);
  output << "- Part   : " << GetBody()->GetTag() << "\n- Shell  : " << (shell ? shell->GetTag() : 0ul)
         << "\n- Spec : " << spec << "\n- LevelOp : " << static_cast<int>(_Level) << "\n";
  DumpInputs(output, "ContextualManifolds");
}

std::unique_ptr<ZavRibFilOrder> ZavLoadRibFilOrder(ZavMathStream& stream) {
  using Order = std::unique_ptr<ZavRibFilOrder>;
  return ZavLoadOperator<ZavRibFilOrder, Inputs>(stream, 1, [](auto& recorded, Inputs& inputs) -> Order {
    ZavDomain* shell = recorded.factory->template FindByTag<ZavDomain>(static_cast<unsigned long>(inputs.shellTag));
    // Records without a tag may hold the shell itself at place 2. With 3 fillets, a body and a
    // shell make 5 inputs, more than 3 + 1, so the shell is taken out and the body and fillets
    // remain.
    if (!inputs.shellTag && inputs.hasShell && recorded.inputs.Size() > inputs.nbFillets + 1) {
      shell = ZavCast<ZavDomain>(recorded.inputs[2]);
      recorded.inputs.RemoveAt(2);
    }
    ZavBody* body = nullptr;
    Fillets fillets;
    if (!ZavRfoOrderImp::GetRecordedInputs(recorded.inputs, inputs.nbFillets, body, fillets))
      return ZavHoxnull(), nullptr;
    Order order(ZavCreateRibFilOrder(recorded.factory, &recorded.data, body));
    if (shell) order->SetShell(shell);
    order->SetSpec(inputs.spec);
    // Recognition refuses given fillets, so SetInputs is left out in that case.
    if (inputs.allFillets)
      order->SetGblReK();
    else
      order->SetInputs(fillets);
    if (inputs.connected) order->SetCnxCertified();
    // The -1 of an older record keeps the default level, as SetLevOpe would throw on it.
    if (inputs.level > 0) order->SetLevOpe(inputs.level);
    order->SetCreRes();
    return order;
  });
}
ZAV_REPLAY_LOADER(RibFilOrder)

// --- The front --------------------------------------------------------------------------------------------------

ZavRibFilOrder::ZavRibFilOrder(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavTopOperator(factory, data,
                     std::make_unique<ZavRibFilOrderImp>(factory, data.GetSoftwareConfiguration(), body)) {}

ZavRibFilOrderImp& ZavRibFilOrder::Implementation() const {
  // The cast is unchecked and relies on the constructor having passed in a ZavRibFilOrderImp.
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
  // A shell can be given once; a second call, even with the same shell, makes RunOperator throw.
  if (Implementation().shell) Implementation().invalidInput = true;
  Implementation().shell = shell;
}
void ZavRibFilOrder::SetCreRes() {
  Implementation().SetCreRes();
}
void ZavRibFilOrder::SetCnxCertified() {
  Implementation().connected = true;
}
void ZavRibFilOrder::SetLevOpe(short level) {
  Implementation().SetLevOpe(level);
}
void ZavRibFilOrder::SetRibTag(int tag) {
  Implementation().SetRibTag(tag);
}
bool ZavRibFilOrder::HasTritangentOrder() const {
  return Implementation().HasTritangentOrder();
}

static void CollectFaces(const ZavRibFilOrderImp::Runs& runs, ZavListPtrZavFace& faces,
                         void (ZavRibFilOrderLoc::*get)(ZavListPtrZavFace&) const) {
  // Cleared once here, after which the runs share the list, so the getters must append and not
  // clear.
  faces.RemoveAll();
  for (const auto& run : runs) ((*run).*get)(faces);
}
void ZavRibFilOrder::GetBossFaces(ZavListPtrZavFace& faces) const {
  CollectFaces(Implementation().GetRuns(), faces, &ZavRibFilOrderLoc::GetBossFaces);
}
void ZavRibFilOrder::GetStifPlanarFaces(ZavListPtrZavFace& faces) const {
  CollectFaces(Implementation().GetRuns(), faces, &ZavRibFilOrderLoc::GetStifPlanarFaces);
}
void ZavRibFilOrder::GetStifTritangentFaces(ZavListPtrZavFace& faces) const {
  CollectFaces(Implementation().GetRuns(), faces, &ZavRibFilOrderLoc::GetStifTritangentFaces);
}
const std::vector<Fillets>& ZavRibFilOrder::GetOrder() const {
  // A reference into the implementation: empty before the run, and gone with the operator.
  return Implementation().order;
}
ZavExtHoxReplay* ZavRibFilOrder::IsRecordable(short& first, short& second) {
  // Without a record the two numbers keep the values of the caller.
  if (!Implementation().IsWorthARecord()) return nullptr;
  first = second = 1;
  return ZavCreateExtHoxReplay();
}

ZavRibFilOrder* ZavCreateRibFilOrder(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  // A missing argument gives null. On success the caller owns the new operator, as the loader does
  // through its unique_ptr.
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new ZavRibFilOrder(factory, *data, body);
}
