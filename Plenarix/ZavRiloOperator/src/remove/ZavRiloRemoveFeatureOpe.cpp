// The front of the removal of features: creation, records and dumps.

#include "ZavRiloRemoveFeatureOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavDeclOpFactory.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloDraftFollower.h"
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

static ZavListPtrZavBody BodiesOf(const ZavListPtrZavPersistentBody& persistent) {
  ZavListPtrZavBody bodies;
  for (const ZavPersistentBody* each : persistent)
    if (each && each->GetBody()) bodies.Append(each->GetBody());
  return bodies;
}

void ZavRiloRemoveFeature::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
  for (ZavFace* face : _SelectedFaces) AddInputObject(face);
  for (ZavBody* body : BodiesOf(limitingBodies)) AddInputBody(body);
  ZavRiloRemoveRedoOperator::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRiloRemoveFeature::WriteInput(ZavMathStream& stream) {
  ZavRiloRemoveRedoOperator::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(RecordVersion, "iVersion");
  stream.WriteObjects(_SelectedFaces, "NbFacesToRemove");
  stream.WriteObjects(sensitiveManifolds, "NbSensitiveDM");
  stream.WriteObjects(BodiesOf(limitingBodies), "NBPersistentLimitingBodies");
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
  auto op = ZavCreateRiloRemoveFeatureOpe(recorded.factory, &recorded.data, recorded.GetBody(), faces, settings);
  if (!op) return nullptr;
  op->SetSensitiveDM(sensitive);
  op->SetLimitingBodies(limits);
  op->SetRemoveFilletStoppedOnJoint(stoppedOnJoint);
  return op.release();
}
ZAV_REPLAY_LOADER(RiloRemoveFeature)

// --- Dumps ------------------------------------------------------------------------------------------------------

void ZavRiloRemoveFeature::Dump(ZavHoxOutput& output) {
  ZavRiloRemoveRedoOperator::Dump(output);
  output << "\n";
  settings.Dump(output);
  output << " _HasRemoveFilletStoppedOnJoint= " << filletStoppedOnJoint << "\n";
  ZavfynUtilDebug::DumpList(_SelectedFaces, "FacesToRemove", output);
  ZavfynUtilDebug::DumpList(sensitiveManifolds, "_SensitiveDM", output);
  output << "\n#     _PersistentLimitingBodies            \n";
  for (const ZavBody* body : BodiesOf(limitingBodies)) output << body->GetTag() << "\n";
  output << "\n";
}

void ZavRiloRemoveFeature::DumpOutput(ZavHoxOutput& output) {
  ZavRiloRemoveRedoOperator::DumpOutput(output);
  if (settings.GetMorvanexMode()) DumpFollowers(output);
  if (resultData) resultData->Dump(output);
}

// What came off, in the order in which it did, and after it the sums.
void ZavRiloRemoveFeature::DumpFollowers(ZavHoxOutput& output) const {
  int toFillet = 0, toChamfer = 0, toDraft = 0, bodies = 0, number = 0;
  const ZavBody* current = nullptr;
  output << "----------------------Morvanex----------------------------------------------------------------------------"
            "---------\n"
         << "Nb Followers = " << static_cast<int>(_Followers.size()) << "\n";
  for (const auto& follower : _Followers) {
    const ZavBody* body = follower->GetInitialBodyWithoutContextualFeature();
    output << "Follower[" << ++number << "] : ";
    if (const ZavRiloBoneFollower* bone = follower->GetAsBoneFollower()) {
      const bool fillet = bone->GetContextualManifold() && bone->GetContextualManifold()->GetAsBoneFillet();
      const int edges = bone->GetEdgesToFillet().Size();
      (fillet ? toFillet : toChamfer) += edges;
      output << "Nb Edges = " << edges << " to " << (fillet ? "Fillet" : "Chamfer");
    } else if (const ZavRiloDraftFollower* draft = follower->GetAsDraftFollower()) {
      ZavListPtrZavFace faces;
      if (draft->GetDraftManifold()) draft->GetDraftManifold()->GetFaces(faces);
      toDraft += faces.Size();
      output << "Nb Faces = " << faces.Size() << " to Draft";
    }
    if (body) output << ", from Body" << body->GetTag();
    if (body && body != current) current = body, ++bodies;
    output << "\n";
  }
  output << "\n--- Follower Synthesis ---\n"
         << "Nb Followers = " << number << "\nNb Bodies    = " << bodies << "\nNb Edges to Fillet  = " << toFillet
         << "\nNb Edges to Chamfer = " << toChamfer << "\nNb Faces to Draft   = " << toDraft << "\n";
}
