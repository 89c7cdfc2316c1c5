// The front of the removal of features: creation and records.

#include "ZavRiloRemoveFeatureOpe.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavDeclOpFactory.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

// Makes the operator that removes features, and writes and reads the records from which it can be
// made again. Each of the creation functions checks its arguments and answers null when they do
// not fit; otherwise Create builds the inner ZavRiloRemoveFeature and gives it to the
// ZavRiloRemoveFeatureOpe that owns it. For a record, WriteInput fills an Inputs and
// ZavLoadRiloRemoveFeature gets one back, with Inputs::Exchange describing the layout for both
// directions. The loader then goes through the creation function for live bodies and sets the
// remaining options on the new operator.
ZavHoxVirtualMetaClass& ZavRiloRemoveFeatureOpe::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloRemoveFeatureOpe", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}

const ZavString* ZavRiloRemoveFeatureOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloRemoveFeature;
}
// Hands out the same address as GetDefaultOperatorId; change both together.
const ZavString* ZavRiloRemoveFeature::GetOperatorId() const {
  return &OperatorIdentifiers::RiloRemoveFeature;
}

ZavExtHoxReplay* ZavRiloRemoveFeatureOpe::IsRecordable(short& first, short& second) {
  first = 1, second = 2;
  return new ZavDeclOpFactory;
}

// Replaces the earlier limits instead of adding to them. Each body is first made an input of the
// persistent infrastructure, and the persistent body that comes back is what is kept. Null bodies,
// and those for which nothing comes back, are passed over.
void ZavRiloRemoveFeatureOpe::SetLimitingBodies(const ZavListPtrZavBody& bodies) {
  ZavListPtrZavPersistentBody& limits = Get().limitingBodies;
  limits.RemoveAll();
  for (ZavBody* body : bodies)
    if (ZavPersistentBody* limit = body ? Get().GetPersistentCellInfra()->AppendInputBody(body) : nullptr)
      limits.AppendIfAbsent(limit);
}

// --- Creation ---------------------------------------------------------------------------------------------------

template <class... Arguments>
static std::unique_ptr<ZavRiloRemoveFeatureOpe> Create(ZavGeoFactory* factory, const ZavTopData& data,
                                                       Arguments&&... arguments) {
  constexpr int TraceNumber = TraceNumbers::RemoveFeature;
  FYNTraceLevel1or2(TraceNumber, 0);
  // The remaining arguments go on unchanged, and their types choose the constructor of
  // ZavRiloRemoveFeature. The outer operator takes ownership of the inner one through the
  // unique_ptr.
  auto op = std::make_unique<ZavRiloRemoveFeatureOpe>(
      factory, data, std::make_unique<ZavRiloRemoveFeature>(std::forward<Arguments>(arguments)...));
  FYNTraceLevel1or2(TraceNumber, 1);
  return op;
}

std::unique_ptr<ZavRiloRemoveFeatureOpe> ZavCreateRiloRemoveFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavBody* body, const ZavListPtrZavFace& faces,
                                                                       const ZavfynRemoveFeatureSettings& settings) {
  // The live body is required because the selection reads manifolds and groups from it. The comma
  // calls ZavHoxnull first and then returns the null pointer.
  if (!factory || !data || !body || !body->GetLiveBody()) return ZavHoxnull(), nullptr;
  return Create(factory, *data, factory, body, faces, data->GetSoftwareConfiguration(), settings);
}

// Tests the infrastructure before it is called. Callers rely on this when they dereference infra
// after a positive answer.
static bool IsLive(const ZavPersistentBody* body, const ZavRiloInfra* infra) {
  return infra && infra->IsPersistentBodyAlreadyLive(body);
}

std::unique_ptr<ZavRiloRemoveFeatureOpe> ZavCreateRiloRemoveFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body,
                                                                       const ZavListPtrZavPersistentFace& faces,
                                                                       ZavRiloInfra* infra,
                                                                       const ZavfynRemoveFeatureSettings& settings) {
  if (!factory || !data || !IsLive(body, infra)) return ZavHoxnull(), nullptr;
  return Create(factory, *data, *data, body, faces, *infra, settings);
}

std::unique_ptr<ZavRiloRemoveFeatureOpe> ZavCreateRiloRemoveFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body,
                                                                       const ZavListPtrZavManifold& features,
                                                                       ZavRiloInfra* infra,
                                                                       const ZavfynRemoveFeatureSettings& settings) {
  if (!factory || !data || !IsLive(body, infra)) return ZavHoxnull(), nullptr;
  return Create(factory, *data, *data, body, features, *infra, settings);
}

// --- Records ----------------------------------------------------------------------------------------------------

static constexpr short RecordVersion = 9;

// Built anew from the persistent bodies at each call, in their order. Entries that are null or
// have no body are left out, so users of the list need no test.
ZavListPtrZavBody ZavRiloRemoveFeature::GetLimitingBodies() const {
  ZavListPtrZavBody bodies;
  for (const ZavPersistentBody* each : limitingBodies)
    if (each && each->GetBody()) bodies.Append(each->GetBody());
  return bodies;
}

// Names the input body, the selected faces and the limits before the base class adds its own, as
// WriteInput refers to these same objects.
void ZavRiloRemoveFeature::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
  for (ZavFace* face : _SelectedFaces) AddInputObject(face);
  for (ZavBody* body : GetLimitingBodies()) AddInputBody(body);
  ZavRiloRemoveRedoOperator::RequireDefinitionOfInputAndOutputObjects();
}

namespace {

// WriteInput fills this by position, so the order of the members matters. It leaves out
// stoppedOnJoint, which has a place in records before version 9 only.
struct Inputs {
  static constexpr short Newest = RecordVersion;
  ZavListPtrZavFace faces;
  ZavListPtrZavDeclarativeManifold sensitive;
  ZavListPtrZavBody limits;
  ZavfynRemoveFeatureSettings settings;
  bool stoppedOnJoint = false;

  // The order of the calls is the layout of the record, for writing and reading alike. A record of
  // version 5 holds faces, old options, the least manifolds, sensitive ones, limits and the old
  // operator number; one of version 9 holds faces, sensitive ones, limits and the settings block.
  void Exchange(ZavOperatorRecord& record) {
    ZavListPtrZavDeclarativeManifold least;
    record.Objects(faces, "NbFacesToRemove");
    if (record.Before(Newest)) ExchangeOldOptions(record);
    // Read to get past it in the stream, then dropped.
    if (record.Before(6)) record.Objects(least, "NbLeastDMToRemove");
    record.Objects(sensitive, "NbSensitiveDM");
    record.Objects(limits, "NBPersistentLimitingBodies");
    if (record.Before(Newest))
      ExchangeOldOperatorNumber(record);
    else if (record.IsReading())
      settings.Unstream(record.GetStream(), *record.GetFactory());
    else
      settings.Stream(record.GetStream());
  }

 private:
  // Options stood beside the selection before they had a block of their own.
  void ExchangeOldOptions(ZavOperatorRecord& record) {
    // These values hold for what a record lacks: before version 4 fillets has no flag and stays
    // true. What lands in unused is read for its place alone.
    bool fillets = true, patterns = true, minimum = false, keep = false, unused = false;
    if (record.Since(4)) record.Flag(fillets, "AllowFilletChamferRemoveRedo");
    record.Flag(patterns, "AllowPatternRemoveRedo");
    record.Flag(minimum, "MinPropagation");
    record.Flag(keep, "KeepAllSelectedFeatures");
    record.Flag(stoppedOnJoint, "HasRemoveFilletStoppedOnJoint");
    record.Flag(unused, "ParentOperatorWithDuplicationMode");
    if (record.Since(7)) record.Flag(unused, "FollowersCreation");
    // The order differs from that in the stream, where fillets and patterns come first.
    settings.SetMainOptions(minimum, keep, fillets, patterns);
  }

  // Each condition mirrors what a version wrote. Version 7 has two flags, the list and the number;
  // version 8 has one flag, the list and the number; version 1 has nothing, and the number stays
  // 0.
  void ExchangeOldOperatorNumber(ZavOperatorRecord& record) {
    bool unused = false;
    if (record.Since(2)) record.Flag(unused, "");
    if (record.Since(3) && record.Before(8)) record.Flag(unused, "");
    ZavListPtrZavManifold notMandatory;
    if (record.Since(7)) record.Objects(notMandatory, "NbNotMandatoryManifolds");
    int number = 0;
    if (record.Since(5)) record.Long(number, "NumOperatorIDForFollower");
    settings.SetParameters(number, nullptr);
  }
};

}  // namespace

void ZavRiloRemoveFeature::WriteInput(ZavMathStream& stream) {
  ZavRiloRemoveRedoOperator::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_SelectedFaces, sensitiveManifolds, GetLimitingBodies(), settings});
}

// Gives the operator to the caller as a raw pointer, who then owns it. Whichever function made the
// recorded operator, the replay starts from a live body and faces.
ZavTopOperator* ZavLoadRiloRemoveFeature(ZavMathStream& stream) {
  return ZavLoadOperator<ZavRiloRemoveFeatureOpe, Inputs>(
             stream, 1,
             [](auto& recorded, Inputs& inputs) {
               ZavfynUtilDebug::PutNameOnBody(recorded.GetBody(), "RF_input");
               auto op = ZavCreateRiloRemoveFeatureOpe(recorded.factory, &recorded.data, recorded.GetBody(),
                                                       inputs.faces, inputs.settings);
               // The setters below need an operator, so a refused creation goes back as null from
               // here.
               if (!op) return op;
               inputs.sensitive.RemoveNulls();
               op->SetSensitiveDM(inputs.sensitive);
               op->SetLimitingBodies(inputs.limits);
               op->SetRemoveFilletStoppedOnJoint(inputs.stoppedOnJoint);
               return op;
             })
      .release();
}
ZAV_REPLAY_LOADER(RiloRemoveFeature)
