// The front of the redo of features: creation and records.

#include "ZavRiloRedoFeatureOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavDeclOpFactory.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavMathStream.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynTrace.h"

ZavHoxVirtualMetaClass& ZavRiloRedoFeatureOpe::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloRedoFeatureOpe", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}

const ZavString* ZavRiloRedoFeatureOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloRedoFeature;
}

std::unique_ptr<ZavRiloRedoFeatureOpe> ZavCreateRiloRedoFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavPersistentBody* body, ZavRiloInfra* infra,
                                                                   const ZavListPtrZavPersistentBody& initialBodies,
                                                                   int numOperatorId,
                                                                   ZavfynAgentInputDataCarrier* carrier) {
  if (!factory || !data || !infra || !infra->GetBodyFromPersistentBody(body)) return ZavHoxnull(), nullptr;
  constexpr int TraceNumber = 15;
  FYNTraceLevel1or2(TraceNumber, 0);
  auto op = std::make_unique<ZavRiloRedoFeatureOpe>(
      factory, *data, std::make_unique<ZavRiloRedoFeature>(*data, body, *infra, initialBodies, numOperatorId, carrier));
  FYNTraceLevel1or2(TraceNumber, 1);
  return op;
}

ZavExtHoxReplay* ZavRiloRedoFeatureOpe::IsRecordable(short& first, short& second) {
  first = 1, second = 2;
  return new ZavDeclOpFactory;
}

// --- Records ----------------------------------------------------------------------------------------------------
// The bodies from the first removal to the input of the redo, each with what became of the cells of the one before;
// then the features that wait, on those bodies.

static constexpr short RecordVersion = 8;

using Followers = ZavListPtrZavRiloContextualFeatureFollower;
using Bodies = ZavListPtrZavPersistentBody;

Bodies ZavRiloRedoFeature::GetBodiesOnTheWay() const {
  Bodies bodies = _InitialBodies;
  for (const Pass& pass : GetPasses()) {
    bodies.AppendIfAbsent(pass.withRibbons);
    for (const ZavRiloContextualFeatureFollower* follower : pass.followers)
      bodies.AppendIfAbsent(follower->GetInitialPersistentBodyWithoutContextualFeature());
  }
  bodies.RemoveNulls();
  bodies.Remove(GetInputPersistentBody());
  std::vector<ZavPersistentBody*> inOrder(bodies.begin(), bodies.end());
  std::sort(inOrder.begin(), inOrder.end(), [](auto* a, auto* b) { return a->GetTag() < b->GetTag(); });
  bodies.RemoveAll();
  for (ZavPersistentBody* body : inOrder) bodies.Append(body);
  bodies.Append(GetInputPersistentBody());
  return bodies;
}

void ZavRiloRedoFeature::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
  for (const ZavPersistentBody* body : GetBodiesOnTheWay()) AddInputBody(body->GetBody());
  ZavRiloRemoveRedoOperator::RequireDefinitionOfInputAndOutputObjects();
}

static void WriteFollower(ZavMathStream& stream, ZavRiloBoneFollower& follower, const Bodies& bodies) {
  const ZavPersistentCellInfra& infra = *follower.GetPersistentInfra();
  ZavPersistentBody *with = follower.GetInitialPersistentBodyWithContextualFeature(),
                    *without = follower.GetInitialPersistentBodyWithoutContextualFeature();
  const auto write = [&](const ZavListPtrZavPersistentEdge& persistentEdges, const char* name) {
    ZavListPtrZavEdge edges;
    infra.GetListOfPersistentEdgesRepresentation(persistentEdges, without, edges);
    stream.WriteObjects(edges, name);
  };
  ZavListPtrZavPersistentFace selected;
  ZavListPtrZavFace faces;
  follower.GetSelectedPersistentFaces(selected);
  infra.GetListOfPersistentFacesRepresentation(selected, with, faces);
  stream.WriteLong(bodies.Locate(with), "With");
  stream.WriteLong(bodies.Locate(without), "Without");
  stream.WriteObject(follower.GetBoneManifold(), "Bone");
  write(follower.GetEdgesToFillet(), "Edges");
  write(follower.GetSuperEdgesToFillet(), "SuperEdges");
  stream.WriteObjects(faces, "SelectedFaces");
  stream.WriteBoolean(follower.IsPropagationManual(), "ManualPropagation");
  stream.WriteBoolean(follower.HasFullScar(), "FullScar");
}

static std::unique_ptr<ZavRiloBoneFollower> ReadFollower(ZavMathStream& stream, const ZavGeoFactory& factory,
                                                         ZavRiloInfra& infra, const Bodies& bodies) {
  std::int32_t with = 0, without = 0;
  stream.ReadLong(with, "With");
  stream.ReadLong(without, "Without");
  auto* bone = stream.ReadObject<ZavDeclarativeManifold>(factory, "Bone");
  if (with < 1 || without < 1 || std::max(with, without) > bodies.Size() || !bone) ZAV_THROW(InvalidInputData);
  const auto read = [&](const char* name) {
    ZavListPtrZavEdge edges;
    ZavListPtrZavPersistentEdge persistentEdges;
    stream.ReadObjects(factory, edges, name);
    edges.RemoveNulls();
    infra.GetListOfPersistentEdgesInContainer(edges, bodies[without], persistentEdges);
    return persistentEdges;
  };
  auto follower = std::make_unique<ZavRiloBoneFollower>(bone, bodies[with], &infra, read("Edges"), bodies[without]);
  follower->SetSuperEdgesToFillet(read("SuperEdges"));
  ZavListPtrZavFace faces;
  ZavListPtrZavPersistentFace selected;
  stream.ReadObjects(factory, faces, "SelectedFaces");
  faces.RemoveNulls();
  infra.GetListOfPersistentFacesInContainer(faces, bodies[with], selected);
  follower->SetSelectedPersistentFaces(selected);
  bool manual = false, full = false;
  stream.ReadBoolean(manual, "ManualPropagation");
  stream.ReadBoolean(full, "FullScar");
  follower->SetManualPropagation(manual);
  follower->SetFullScar(full);
  return follower;
}

void ZavRiloRedoFeature::WriteInput(ZavMathStream& stream) {
  ZavRiloRemoveRedoOperator::WriteInput(stream);
  ZavRiloInfra& infra = GetLiveInfra();
  const auto write = [&](const ZavListPtrZavPersistentFace& persistentFaces, const char* name) {
    ZavListPtrZavFace faces;
    infra.GetListOfPersistentFacesRepresentation(persistentFaces, GetInputPersistentBody(), faces);
    stream.WriteObjects(faces, name);
  };
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(RecordVersion, "iVersion");
  write(facesToKeep, "FacesToKeep");
  write(selectedFaces, "SelectedFaces");
  stream.WriteLong(GetNumOperatorId(), "NumOperatorIDForFollower");

  const Bodies bodies = GetBodiesOnTheWay();
  stream.WriteLong(bodies.Size(), "NbBodies");
  for (int i = 1; i <= bodies.Size(); ++i) {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    stream.WriteObject(bodies[i]->GetBody(), "Body");
    stream.WriteBoolean(_InitialBodies.Contains(bodies[i]), "IsInitial");
    if (i > 1) infra.FillHoxJournal(bodies[i], &journal, {bodies[i - 1]});
    ZavfynBodyUtil::StreamJournal(stream, &journal);
  }
  Followers followers;
  for (const Pass& pass : GetPasses()) followers.Append(pass.followers);
  stream.WriteLong(followers.Size(), "NbFollowers");
  for (ZavRiloContextualFeatureFollower* follower : followers)
    WriteFollower(stream, *follower->GetAsBoneFollower(), bodies);
  stream.CloseWriteStreamHeader();
}

ZavTopOperator* ZavLoadRiloRedoFeature(ZavMathStream& stream) {
  ZavTopOperator::Recorded recorded;
  if (!ZavTopOperator::LoadInOutput(stream, recorded) || !recorded.GetBody()) return nullptr;
  stream.OpenReadStreamHeader(1, "");
  short version = -1;
  stream.ReadShort(version, "iVersion");
  if (version != RecordVersion) return ZavHoxnull(), nullptr;
  ZavListPtrZavFace toKeep, selected;
  std::int32_t number = 0;
  stream.ReadObjects(*recorded.factory, toKeep, "FacesToKeep");
  stream.ReadObjects(*recorded.factory, selected, "SelectedFaces");
  stream.ReadLong(number, "NumOperatorIDForFollower");

  ZavSoftwareConfiguration* configuration = recorded.data.GetSoftwareConfiguration();
  auto owned = std::make_unique<ZavRiloInfra>(*recorded.factory, configuration);
  ZavRiloInfra& infra = *owned;
  stream.GetReplay()->AddToolsToDelete(std::move(owned));
  Bodies bodies, initial;
  for (int left = stream.ReadCount("NbBodies"); left > 0; --left) {
    auto* body = stream.ReadObject<ZavBody>(*recorded.factory, "Body");
    bool isInitial = false;
    stream.ReadBoolean(isInitial, "IsInitial");
    const auto journal = ZavfynBodyUtil::UnStreamJournal(stream, recorded.factory, configuration);
    if (!body) ZAV_THROW(InvalidInputData);
    bodies.Append(bodies.IsEmpty() || isInitial
                      ? infra.AppendInputBody(body)
                      : infra.CreatePersistentBodyFromJournal(body, {bodies[bodies.Size()]}, journal.get()));
    if (isInitial) initial.Append(bodies[bodies.Size()]);
  }
  if (bodies.IsEmpty() || bodies.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
  for (int left = stream.ReadCount("NbFollowers"); left > 0; --left) {
    followers.push_back(ReadFollower(stream, *recorded.factory, infra, bodies));
    followers.back()->SetNumOperatorIdForFollowers(number);
  }
  infra.AddContextualFeatureFollowers(std::move(followers));
  stream.CloseReadStreamHeader();

  ZavPersistentBody* input = bodies[bodies.Size()];
  auto op = ZavCreateRiloRedoFeatureOpe(recorded.factory, &recorded.data, input, &infra, initial, number);
  if (!op) return nullptr;
  const auto follow = [&](ZavListPtrZavFace& faces) {
    ZavListPtrZavPersistentFace persistentFaces;
    faces.RemoveNulls();
    infra.GetListOfPersistentFacesInContainer(faces, input, persistentFaces);
    return persistentFaces;
  };
  op->SetPersistentFacesToKeep(follow(toKeep));
  op->SetSelectedPersistentFaces(follow(selected));
  return op.release();
}
ZAV_REPLAY_LOADER(RiloRedoFeature)
