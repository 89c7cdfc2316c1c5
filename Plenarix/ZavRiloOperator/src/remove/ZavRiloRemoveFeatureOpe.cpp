// The front of the removal of features: creation and records.

#include "ZavRiloRemoveFeatureOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavDeclOpFactory.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

ZavHoxVirtualMetaClass& ZavRiloRemoveFeatureOpe::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloRemoveFeatureOpe", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}

const ZavString* ZavRiloRemoveFeatureOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloRemoveFeature;
}
const ZavString* ZavRiloRemoveFeature::GetOperatorId() const {
  return &OperatorIdentifiers::RiloRemoveFeature;
}

ZavExtHoxReplay* ZavRiloRemoveFeatureOpe::IsRecordable(short& first, short& second) {
  first = 1, second = 2;
  return new ZavDeclOpFactory;
}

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
  constexpr int TraceNumber = 11;
  FYNTraceLevel1or2(TraceNumber, 0);
  auto op = std::make_unique<ZavRiloRemoveFeatureOpe>(
      factory, data, std::make_unique<ZavRiloRemoveFeature>(std::forward<Arguments>(arguments)...));
  FYNTraceLevel1or2(TraceNumber, 1);
  return op;
}

std::unique_ptr<ZavRiloRemoveFeatureOpe> ZavCreateRiloRemoveFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavBody* body, const ZavListPtrZavFace& faces,
                                                                       const ZavfynRemoveFeatureSettings& settings) {
  if (!factory || !data || !body || !body->GetLiveBody()) return ZavHoxnull(), nullptr;
  return Create(factory, *data, factory, body, faces, data->GetSoftwareConfiguration(), settings);
}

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

ZavListPtrZavBody ZavRiloRemoveFeature::GetLimitingBodies() const {
  ZavListPtrZavBody bodies;
  for (const ZavPersistentBody* each : limitingBodies)
    if (each && each->GetBody()) bodies.Append(each->GetBody());
  return bodies;
}

void ZavRiloRemoveFeature::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
  for (ZavFace* face : _SelectedFaces) AddInputObject(face);
  for (ZavBody* body : GetLimitingBodies()) AddInputBody(body);
  ZavRiloRemoveRedoOperator::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRiloRemoveFeature::WriteInput(ZavMathStream& stream) {
  ZavRiloRemoveRedoOperator::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(RecordVersion, "iVersion");
  stream.WriteObjects(_SelectedFaces, "NbFacesToRemove");
  stream.WriteObjects(sensitiveManifolds, "NbSensitiveDM");
  stream.WriteObjects(GetLimitingBodies(), "NBPersistentLimitingBodies");
  settings.Stream(stream);
  stream.CloseWriteStreamHeader();
}

// Options stood beside the selection before they had a block of their own.
static ZavfynRemoveFeatureSettings ReadOldOptions(ZavMathStream& stream, short version, bool& stoppedOnJoint) {
  bool fillets = true, patterns = true, minimum = false, keep = false, unused = false;
  if (version >= 4) stream.ReadBoolean(fillets, "AllowFilletChamferRemoveRedo");
  stream.ReadBoolean(patterns, "AllowPatternRemoveRedo");
  stream.ReadBoolean(minimum, "MinPropagation");
  stream.ReadBoolean(keep, "KeepAllSelectedFeatures");
  stream.ReadBoolean(stoppedOnJoint, "HasRemoveFilletStoppedOnJoint");
  stream.ReadBoolean(unused, "ParentOperatorWithDuplicationMode");
  if (version >= 7) stream.ReadBoolean(unused, "FollowersCreation");
  ZavfynRemoveFeatureSettings settings;
  settings.SetMainOptions(minimum, keep, fillets, patterns);
  return settings;
}

static int ReadOldOperatorNumber(ZavMathStream& stream, short version, const ZavGeoFactory& factory) {
  bool unused = false;
  if (version >= 2) stream.ReadBoolean(unused, "");
  if (version >= 3 && version <= 7) stream.ReadBoolean(unused, "");
  ZavListPtrZavManifold notMandatory;
  if (version >= 7) stream.ReadObjects(factory, notMandatory, "NbNotMandatoryManifolds");
  std::int32_t number = 0;
  if (version >= 5) stream.ReadLong(number, "NumOperatorIDForFollower");
  return number;
}

ZavTopOperator* ZavLoadRiloRemoveFeature(ZavMathStream& stream) {
  ZavTopOperator::Recorded recorded;
  if (!ZavTopOperator::LoadInOutput(stream, recorded) || !recorded.GetBody()) return nullptr;
  stream.OpenReadStreamHeader(1, "");
  short version = -1;
  stream.ReadShort(version, "iVersion");
  if (version < 1 || version > RecordVersion) return ZavHoxnull(), nullptr;
  const bool isOld = version < RecordVersion;
  ZavListPtrZavFace faces;
  ZavListPtrZavDeclarativeManifold least, sensitive;
  ZavListPtrZavBody limits;
  ZavfynRemoveFeatureSettings settings;
  bool stoppedOnJoint = false;
  stream.ReadObjects(*recorded.factory, faces, "NbFacesToRemove");
  if (isOld) settings = ReadOldOptions(stream, version, stoppedOnJoint);
  if (version <= 5) stream.ReadObjects(*recorded.factory, least, "NbLeastDMToRemove");
  stream.ReadObjects(*recorded.factory, sensitive, "NbSensitiveDM");
  stream.ReadObjects(*recorded.factory, limits, "NBPersistentLimitingBodies");
  if (isOld)
    settings.SetParameters(ReadOldOperatorNumber(stream, version, *recorded.factory), nullptr);
  else
    settings.Unstream(stream, *recorded.factory);
  stream.CloseReadStreamHeader();

  sensitive.RemoveNulls();
  ZavfynUtilDebug::PutNameOnBody(recorded.GetBody(), "RF_input");
  auto op = ZavCreateRiloRemoveFeatureOpe(recorded.factory, &recorded.data, recorded.GetBody(), faces, settings);
  if (!op) return nullptr;
  op->SetSensitiveDM(sensitive);
  op->SetLimitingBodies(limits);
  op->SetRemoveFilletStoppedOnJoint(stoppedOnJoint);
  return op.release();
}
ZAV_REPLAY_LOADER(RiloRemoveFeature)
