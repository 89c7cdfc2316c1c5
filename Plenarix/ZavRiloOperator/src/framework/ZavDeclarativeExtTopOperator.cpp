#include "ZavDeclarativeExtTopOperator.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavCellManifoldGroupOperator.h"
#include "ZavDeclarativeOperator.h"
#include "ZavError.h"
#include "ZavExtHoxReplay.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavfynAgentInputDataCarrier.h"
#include "ZavfynLiveContext.h"

ZavDeclarativeExtTopOperator::~ZavDeclarativeExtTopOperator() = default;

const ZavString* ZavDeclarativeExtTopOperator::GetOperatorId() const {
  return &OperatorIdentifiers::DeclarativeOperator;
}

// --- Run --------------------------------------------------------------------------------------------------------

ZavListPtrZavDeclarativeManifold ZavDeclarativeExtTopOperator::GetWronglyDeclared() const {
  ZavListPtrZavDeclarativeManifold wrong;
  for (const auto* features : {&notFillets, &notChamfers, &notButtons, &notDrafts}) wrong.Append(*features);
  wrong.AppendIfAbsent(_Images);
  return wrong;
}

bool ZavDeclarativeExtTopOperator::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  const ZavListPtrZavDeclarativeManifold wrong = GetWronglyDeclared();
  ZavDeclarativeManifold* image = navigator.ReplicateDeclarativeManifold(wrong[i]);
  if (!image || wrong.Contains(image)) return false;
  _Images.Append(image);
  return true;
}

int ZavDeclarativeExtTopOperator::RunPersistentOperator() {
  _FacesToModify.RemoveAll();
  _Images.RemoveAll();
  for (const ZavDeclarativeManifold* feature : GetWronglyDeclared()) feature->GetFaces(_FacesToModify);
  RunMirrorReplicator();
  RunPatternReplicator();
  RunOffsetReplicator();
  return RunAllPassSpecificPart();
}

int ZavDeclarativeExtTopOperator::RunAllPassSpecificPart() {
  ZavPersistentBody* body = GetInputPersistentBody();
  if (!GetLiveInfra().IsPersistentBodyAlreadyLive(body) || !CheckFillets(*body->GetBody()->GetLiveBody())) return 1;
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  ZavPersistentBody* changed = RunChangeContext(body, *journal);
  ZavPersistentBody* result = RunDeclaration(changed ? changed : body, *journal);
  journal->Tass();
  SetPersistentBodyResultAndLastJournalResult(result, journal.release());
  if (changed && changed != result) GetLiveInfra().RemoveBody(changed, true);
  ActiveJournalForLastResult();
  return 0;
}

// Corners have no meaning without their ribbons: neither goes alone.
bool ZavDeclarativeExtTopOperator::CheckFillets(const ZavLiveBody& live) const {
  const auto refuse = [&](const char* key, const ZavListPtrZavFace& faces) {
    GetPersistentCellInfra()->SetLastError(key, faces);
    return false;
  };
  for (ZavDeclarativeManifold* feature : notFillets) {
    const ZavBoneFillet* bone = feature->GetAsBoneFillet();
    ZavListPtrZavFace faces;
    if (!bone) {
      feature->GetFaces(faces);
      return refuse("TopOpInDirectEditDeclOpe_ERR_8422", faces);
    }
    ZavListPtr<ZavJointFillet> joints;
    bone->GetJoints(&live, joints);
    for (const ZavJointFillet* joint : joints) joint->GetFaces(faces);
    if (!faces.IsEmpty()) return refuse("TopOpInDirectEditDeclOpe_ERR_8423", faces);
  }
  return true;
}

ZavPersistentBody* ZavDeclarativeExtTopOperator::RunChangeContext(ZavPersistentBody* body, ZavHoxJournalList& journal) {
  if (requests.empty()) return nullptr;
  ZavListPtrZavDeclarativeManifold features, images;
  for (const Request& request : requests) {
    auto* feature = ZavCast<ZavDeclarativeManifold>(request.manifold);
    ZavListPtrZavCellManifold candidates;
    const bool isDraft = feature && ZavRiloDraftUtilities::GetNeutralCandidates(
                                        body->GetBody(), feature->GetAsDraftManifold(), candidates) == S_OK;
    if (!isDraft || !request.context.Difference(candidates).IsEmpty()) ZAV_THROW(InternalOperator);
    features.Append(feature);
  }
  ZavHoxJournalList made(GetSoftwareConfiguration());
  ZavPersistentBody* copy = GetLiveInfra().DuplicateLivePersistentBody(body, features, images, &made);
  if (!copy || images.Size() != features.Size()) ZAV_THROW(InternalOperator);
  for (int i = 1; i <= images.Size(); ++i) {
    ZavListPtrZavCellManifold context;
    for (ZavCellManifold* manifold : requests[i - 1].context) {
      ZavListPtrZavGeometry lasts;
      made.FindLasts(manifold, lasts);
      if (lasts.IsEmpty()) context.Append(manifold);
      for (ZavGeometry* last : lasts) context.AppendIfAbsent(ZavCast<ZavCellManifold>(last));
    }
    ZavRiloBoneUtilities::ChangeDRepContext(images[i], context);
  }
  made.Duplicate(&journal);
  return copy;
}

ZavPersistentBody* ZavDeclarativeExtTopOperator::RunDeclaration(ZavPersistentBody* body, ZavHoxJournalList& journal) {
  // A feature of another kind, or one that the body does not hold any more, leaves everything as it is.
  const ZavLiveBody& live = *body->GetBody()->GetLiveBody();
  const ZavListPtrZavDeclarativeManifold wrong = GetWronglyDeclared();
  if (!std::all_of(wrong.begin(), wrong.end(), [&](const auto* feature) { return live.Contains(feature); }))
    return body;

  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentExtTopOperator* self = this;
  auto carrier = std::make_unique<ZavfynAgentInputDataCarrier>(self);
  carrier->noStructures = true;
  infra.AppendAgentInputDataCarrier(std::move(carrier));
  infra.SetTypeChangeAllowedDeclarativeManifolds(wrong);
  ZavHoxJournalList made(GetSoftwareConfiguration());
  ZavPersistentBody* result = infra.CreatePersistentBodyWithSameCells(body);
  const int status = infra.CreateManifolds(result, &made, GetPersistentContext(), {body});
  infra.CleanTypeChangeAllowedDeclarativeManifolds();
  infra.CleanInputDataCarrier(self);
  if (status != S_OK) ZAV_THROW(InvalidInternalData);
  if (!RemovePatterns(result->GetBody())) {
    infra.RemoveBody(result);
    return body;
  }
  made.Duplicate(&journal);
  return result;
}

bool ZavDeclarativeExtTopOperator::RemovePatterns(ZavBody* body) const {
  const ZavTopData data(GetSoftwareConfiguration());
  const auto op = ZavCreateCellManifoldGroupOperator(GetFactory(), &data, body,
                                                     ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer());
  op->InputLiveBodyIsModifiable();
  for (ZavCellManifoldGroup* group : notPatterns) op->RemoveGroupWithAllChildren(group);
  return op->Run() == 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

void ZavDeclarativeExtTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  for (const auto* features : {&notFillets, &notChamfers})
    for (ZavDeclarativeManifold* each : *features) AddInputObject(each);
  for (ZavCellManifoldGroup* each : notPatterns) AddInputObject(each);
  for (const auto* features : {&notButtons, &notDrafts})
    for (ZavDeclarativeManifold* each : *features) AddInputObject(each);
  ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

static constexpr short CurrentRecord = 8;

void ZavDeclarativeExtTopOperator::WriteInput(ZavMathStream& stream) {
  SetFullyDefinedForInputAndOutputObjects(false);  // more may have been declared since the last record
  ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(CurrentRecord, "iVersion");
  stream.WriteLong(notFillets.Size(), "NotAFilletDM");
  stream.WriteLong(notChamfers.Size(), "NotAChamferDM");
  stream.WriteLong(notPatterns.Size(), "NotAPatternCMG");
  stream.WriteLong(notButtons.Size(), "NotAButtonDM");
  stream.WriteLong(notDrafts.Size(), "NotADraftDM");
  stream.WriteLong(navigators.Size(), "DRepToDeclareNav");
  for (const ZavManifoldNavigator* navigator : navigators) ZavManifoldNavigator::StreamNavigator(*navigator, stream);
  ZavListPtrZavManifold manifolds;
  ZavListVal<short> types;
  for (const Request& request : requests) manifolds.Append(request.manifold), types.Append(request.type);
  stream.WriteObjects(manifolds);
  stream.Write(types);
  stream.WriteLong(static_cast<int>(requests.size()), "");
  for (const Request& request : requests) {
    stream.WriteBoolean(true, "");
    stream.WriteObjects(request.context);
  }
  WriteLiveShapeExtTopInput(stream);
  stream.CloseWriteStreamHeader();
}

// Takes the next objects of a list that was recorded in this order.
template <class T>
static void TakeObjects(const ZavListPtrZavGeometry& objects, int& next, int count, ZavListPtr<T>& taken) {
  if (count > objects.Size() - next + 1) ZAV_THROW(InvalidInputData);
  for (; count > 0; --count)
    if (T* object = ZavCast<T>(objects[next++])) taken.Append(object);
}

ZavTopOperator* ZavLoadDeclarativeOperator(ZavMathStream& stream) {
  ZavTopOperator::Recorded recorded;
  if (!ZavTopOperator::LoadInOutput(stream, recorded)) return nullptr;
  stream.OpenReadStreamHeader(1, "");
  short version = -1;
  stream.ReadShort(version, "iVersion");
  auto op = ZavCreateDeclarativeOperator(recorded.factory, recorded.data, recorded.GetBody());
  if (version < 1 || version > CurrentRecord || !op) return nullptr;

  const auto count = [&](const char* key, short since) {
    std::int32_t number = 0;
    if (version >= since) stream.ReadLong(number, key);
    if (number < 0) ZAV_THROW(InvalidInputData);
    return number;
  };
  const int fillets = count("NotAFilletDM", 1), chamfers = count("NotAChamferDM", 2);
  const int patterns = count("NotAPatternCMG", 5), buttons = count("NotAButtonDM", 6), drafts = count("NotADraftDM", 7);
  ZavListPtrZavManifoldNavigator navigators;
  for (int left = version >= 3 ? stream.ReadCount("DRepToDeclareNav") : 0; left > 0; --left) {
    auto navigator = ZavManifoldNavigator::CreateNavigatorFromStream(*recorded.factory, stream);
    navigators.Append(navigator.get());
    stream.GetReplay()->AddToolsToDelete(std::move(navigator));
  }
  ZavListPtrZavManifold manifolds;
  ZavListVal<short> types;
  if (version >= 8) {
    stream.ReadObjects(*recorded.factory, manifolds);
    stream.Read(types);
    if (stream.ReadCount() != manifolds.Size() || types.Size() != manifolds.Size()) ZAV_THROW(InvalidInternalData);
    for (int i = 1; i <= manifolds.Size(); ++i) {
      bool given = false;
      ZavListPtrZavCellManifold context;
      if (stream.ReadBoolean(given) && given) stream.ReadObjects(*recorded.factory, context);
      op->AppendRequest(manifolds[i], types[i], context);
    }
  }
  if (version >= 4) ZavRiloShapeExtTopOperator::ReadLiveShapeExtTopInput(*op, stream);
  stream.CloseReadStreamHeader();

  int next = 2;  // after the body
  ZavListPtrZavDeclarativeManifold features[4];
  ZavListPtrZavCellManifoldGroup groups;
  TakeObjects(recorded.inputs, next, fillets, features[0]);
  TakeObjects(recorded.inputs, next, chamfers, features[1]);
  TakeObjects(recorded.inputs, next, patterns, groups);
  TakeObjects(recorded.inputs, next, buttons, features[2]);
  TakeObjects(recorded.inputs, next, drafts, features[3]);
  op->IsNotAFillet(features[0]);
  op->IsNotAChamfer(features[1]);
  op->IsNotAPattern(groups);
  op->IsNotAButton(features[2]);
  op->IsNotADraft(features[3]);
  op->RedeclareDRep(navigators);
  return op.release();
}
ZAV_REPLAY_LOADER(DeclarativeOperator)

void ZavDeclarativeExtTopOperator::Dump(ZavHoxOutput& output) {
  output << "# ----------------------------------------\n"
            "#             DeclarativeOperator         \n"
            "# ----------------------------------------\n\n";
  if (const ZavBody* body = GetInputBody()) output << "  Input Body : Body#" << body->GetTag() << "\n";
  const auto dump = [&](const char* title, const char* name, const auto& elements) {
    if (elements.IsEmpty()) return;
    output << title;
    for (int i = 1; i <= elements.Size(); ++i) output << (i > 1 ? ", " : "") << name << elements[i]->GetTag();
    output << "\n";
  };
  for (size_t i = 0; i < requests.size(); ++i) {
    static const char* const names[] = {"Request_ERROR !", "DowngradeDRep", "RedeclareDRep", "ChangeContext"};
    const short type = requests[i].type;
    output << "  ManifoldToModify : Manifold#" << requests[i].manifold->GetTag() << "\n  RequestType["
           << static_cast<int>(i + 1) << "] = " << names[type >= 1 && type <= 3 ? type : 0] << "\n";
  }
  dump("  NotAFillet DM : ", "Manifold#", notFillets);
  dump("  NotAChamfer DM : ", "Manifold#", notChamfers);
  dump("  NotAPattern CMG : ", "Group#", notPatterns);
  dump("  NotAButton DM : ", "Manifold#", notButtons);
  dump("  NotADraft DM : ", "Manifold#", notDrafts);
  if (!navigators.IsEmpty()) output << "  Navigators for Redeclaration : ";
  for (int i = 1; i <= navigators.Size(); ++i) {
    output << (i > 1 ? ", " : "");
    navigators[i]->Dump(output);
  }
  if (!navigators.IsEmpty()) output << "\n";
  ZavRiloShapeModifyFaceImpl::Dump(output);
}
