/*
 * Takes back declarations on a body: features said not to be fillets, chamfers, buttons or drafts,
 * patterns said to be none, and requests that give a draft another context. A run first finds
 * replicated images of these inputs, then changes contexts on a duplicate, then has the manifolds
 * created anew on a body with the same cells and removes the patterns there. Both steps report
 * into one journal, and a step may return its body as it is. The second half writes, reads and
 * dumps the inputs, so that a replay can rebuild the operator.
 */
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
#include "ZavOperatorInputs.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeInputs.h"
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

ZavListPtrZavCellManifoldGroup ZavDeclarativeExtTopOperator::GetWrongPatterns() const {
  ZavListPtrZavCellManifoldGroup wrong = notPatterns;
  wrong.AppendIfAbsent(_PatternImages);
  return wrong;
}

std::vector<ZavDeclarativeExtTopOperator::Request> ZavDeclarativeExtTopOperator::GetAllRequests() const {
  std::vector<Request> all = requests;
  all.insert(all.end(), _RequestImages.begin(), _RequestImages.end());
  return all;
}

int ZavDeclarativeExtTopOperator::GetNbInput() const {
  // Counts the images found so far as well, so the number grows during replication.
  return GetWronglyDeclared().Size() + GetWrongPatterns().Size() + static_cast<int>(GetAllRequests().size());
}

bool ZavDeclarativeExtTopOperator::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  const ZavListPtrZavDeclarativeManifold wrong = GetWronglyDeclared();
  // i counts from 1 through features, patterns and requests in turn. With 3 features, 2 patterns
  // and 4 requests, i = 4 is the first pattern, while i = 6 becomes 3 and then the request at
  // index 0.
  if (i <= wrong.Size()) {
    ZavDeclarativeManifold* image = navigator.ReplicateDeclarativeManifold(wrong[i]);
    // True means that a new image was stored. An image already listed gives false, so nothing is
    // stored twice.
    return image && !wrong.Contains(image) && (_Images.Append(image), true);
  }
  i -= wrong.Size();
  const ZavListPtrZavCellManifoldGroup patterns = GetWrongPatterns();
  if (i <= patterns.Size()) {
    ZavCellManifoldGroup* image = navigator.ReplicateCellManifoldGroup(patterns[i]);
    return image && !patterns.Contains(image) && (_PatternImages.Append(image), true);
  }
  // The request lies in a temporary vector that lives until the call ends, so it stays valid while
  // _RequestImages grows in there.
  return ReplicateRequest(navigator, GetAllRequests()[i - patterns.Size() - 1]);
}

// The image of a feature gets the image of its context.
bool ZavDeclarativeExtTopOperator::ReplicateRequest(ZavRiloShapeHyperNavigator& navigator, const Request& request) {
  const auto* feature = ZavCast<ZavDeclarativeManifold>(request.manifold);
  ZavDeclarativeManifold* image = feature ? navigator.ReplicateDeclarativeManifold(feature) : nullptr;
  const std::vector<Request> all = GetAllRequests();
  ZavListPtrZavCellManifold context;
  // An image that has a request already is refused, as is one whose context could not be
  // replicated or came out empty: such a request would have nothing to change to.
  if (!image || std::any_of(all.begin(), all.end(), [&](const Request& each) { return each.manifold == image; }) ||
      !navigator.ReplicateCellManifolds(request.context, context) || context.IsEmpty())
    return false;
  _RequestImages.push_back({image, request.type, context});
  return true;
}

int ZavDeclarativeExtTopOperator::RunPersistentOperator() {
  // What an earlier run left is cleared first, as GetWronglyDeclared below would return the old
  // images too.
  _FacesToModify.RemoveAll();
  _Images.RemoveAll(), _PatternImages.RemoveAll(), _RequestImages.clear();
  for (const ZavDeclarativeManifold* feature : GetWronglyDeclared()) feature->GetFaces(_FacesToModify);
  RunReplicator();
  return RunAllPassSpecificPart();
}

int ZavDeclarativeExtTopOperator::RunAllPassSpecificPart() {
  ZavPersistentBody* body = GetInputPersistentBody();
  // Both tests come before anything is made, so a refusal leaves no body and no journal to tidy
  // up.
  if (!GetLiveInfra().IsPersistentBodyAlreadyLive(body) || !CheckFillets(*body->GetBody()->GetLiveBody())) return 1;
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  ZavPersistentBody* changed = RunChangeContext(body, *journal);
  // The declaration works on the changed copy where there is one. It may return that copy as it
  // is, hence the comparison before the copy is removed.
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
    // A ribbon that still has corners with faces is refused, and the faces reported are those of
    // the corners.
    if (!faces.IsEmpty()) return refuse("TopOpInDirectEditDeclOpe_ERR_8423", faces);
  }
  return true;
}

ZavPersistentBody* ZavDeclarativeExtTopOperator::RunChangeContext(ZavPersistentBody* body, ZavHoxJournalList& journal) {
  const std::vector<Request> all = GetAllRequests();
  if (all.empty()) return nullptr;
  ZavListPtrZavDeclarativeManifold features, images;
  for (const Request& request : all) {
    auto* feature = ZavCast<ZavDeclarativeManifold>(request.manifold);
    ZavListPtrZavCellManifold candidates;
    const bool isDraft = feature && ZavRiloDraftUtilities::GetNeutralCandidates(
                                        body->GetBody(), feature->GetAsDraftManifold(), candidates) == S_OK;
    // The new context must lie within the neutral candidates of the draft. The requests are
    // checked before the body is duplicated, so a bad one leaves no copy behind.
    if (!isDraft || !request.context.Difference(candidates).IsEmpty()) ZAV_THROW(InternalOperator);
    features.Append(feature);
  }
  ZavHoxJournalList made(GetSoftwareConfiguration());
  ZavPersistentBody* copy = GetLiveInfra().DuplicateLivePersistentBody(body, features, images, &made);
  // Images and features are matched by position below, so a missing image would shift the others.
  if (!copy || images.Size() != features.Size()) ZAV_THROW(InternalOperator);
  for (int i = 1; i <= images.Size(); ++i) {
    ZavListPtrZavCellManifold context;
    for (ZavCellManifold* manifold : all[i - 1].context) {
      ZavListPtrZavGeometry lasts;
      made.FindLasts(manifold, lasts);
      // Where the journal names no successor, the manifold itself is used for the copy too;
      // otherwise its successors take its place.
      if (lasts.IsEmpty()) context.Append(manifold);
      for (ZavGeometry* last : lasts) context.AppendIfAbsent(ZavCast<ZavCellManifold>(last));
    }
    ZavRiloBoneUtilities::ChangeDRepContext(images[i], context);
  }
  // The local journal limited the search for successors to this one step; its reports now go on to
  // the journal of the run.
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
  // Both settings act on the infrastructure beyond this one call. They are taken back before the
  // status is tested, so that the exception below does not leave them in force.
  infra.CleanTypeChangeAllowedDeclarativeManifolds();
  infra.CleanInputDataCarrier(self);
  if (status != S_OK) ZAV_THROW(InvalidInternalData);
  RememberNoButtons(*result->GetBody()->GetLiveBody());
  if (!RemovePatterns(result->GetBody())) {
    // The new body is dropped and its reports stay out of the journal, so the result is the
    // unchanged input.
    infra.RemoveBody(result);
    return body;
  }
  made.Duplicate(&journal);
  return result;
}

// Buttons are looked for among spheres whenever somebody asks.
void ZavDeclarativeExtTopOperator::RememberNoButtons(const ZavLiveBody& live) const {
  ZavListPtrZavFace faces;
  for (const ZavDeclarativeManifold* feature : notButtons) feature->GetFaces(faces);
  for (const ZavDeclarativeManifold* image : _Images)
    if (image->IsATypeOf(ZavTypeId_SphereManifold)) image->GetFaces(faces);
  // Goes by faces, since the manifolds were made anew while the cells stayed the same. A face
  // whose manifold is not a canonic one is passed over.
  for (const ZavFace* face : faces)
    if (auto* sphere = ZavCast<ZavCanonicManifold>(live.GetDeclarativeManifold(face))) sphere->SetMayBeButton(false);
}

bool ZavDeclarativeExtTopOperator::RemovePatterns(ZavBody* body) const {
  const ZavTopData data(GetSoftwareConfiguration());
  const auto op = ZavCreateCellManifoldGroupOperator(GetFactory(), &data, body,
                                                     ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer());
  // The groups are to go from the body given and not from a copy, as the caller continues with
  // that body.
  op->InputLiveBodyIsModifiable();
  for (ZavCellManifoldGroup* group : GetWrongPatterns()) op->RemoveGroupWithAllChildren(group);
  return op->Run() == 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

void ZavDeclarativeExtTopOperator::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
  for (const auto* features : {&notFillets, &notChamfers})
    for (ZavDeclarativeManifold* each : *features) AddInputObject(each);
  // Patterns come between chamfers and buttons, the same order as in Inputs::Exchange.
  for (ZavCellManifoldGroup* each : notPatterns) AddInputObject(each);
  for (const auto* features : {&notButtons, &notDrafts})
    for (ZavDeclarativeManifold* each : *features) AddInputObject(each);
  ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

namespace {

using Request = ZavDeclarativeExtTopOperator::Request;

// What a record holds. WriteInput fills it by position, so the order of the members has to match
// there; two lists of the same type that changed places would compile unnoticed.
struct Inputs {
  static constexpr short Newest = 8;
  ZavListPtrZavDeclarativeManifold notFillets, notChamfers, notButtons, notDrafts;
  ZavListPtrZavCellManifoldGroup notPatterns;
  ZavListPtrZavManifoldNavigator navigators;
  std::vector<Request> requests;
  ZavRiloShapeInputs others;

  void Exchange(ZavOperatorRecord& record) {
    // The same lines read and write, so their order is the layout of the stream, and it does not
    // follow the version numbers. A version 5 record holds fillets, chamfers, patterns, navigators
    // and the others, but no buttons, drafts or requests. A new entry needs a version of its own,
    // or older records would be read out of step.
    record.RecordedObjects(notFillets, "NotAFilletDM");
    if (record.Since(2)) record.RecordedObjects(notChamfers, "NotAChamferDM");
    if (record.Since(5)) record.RecordedObjects(notPatterns, "NotAPatternCMG");
    if (record.Since(6)) record.RecordedObjects(notButtons, "NotAButtonDM");
    if (record.Since(7)) record.RecordedObjects(notDrafts, "NotADraftDM");
    if (record.Since(3)) ExchangeNavigators(record);
    if (record.Since(8)) ExchangeRequests(record);
    if (record.Since(4)) others.Exchange(record);
  }

 private:
  void ExchangeNavigators(ZavOperatorRecord& record) {
    const int count = record.Count(navigators.Size(), "DRepToDeclareNav");
    for (int i = 1; i <= count; ++i) {
      ZavMathStream& stream = record.GetStream();
      if (!record.IsReading()) {
        ZavManifoldNavigator::StreamNavigator(*navigators[i], stream);
        continue;
      }
      auto navigator = ZavManifoldNavigator::CreateNavigatorFromStream(*record.GetFactory(), stream);
      // The list keeps plain pointers, so the replay takes the navigators over and deletes them
      // later. The pointer has to be fetched before the move, which empties the navigator.
      navigators.Append(navigator.get());
      stream.GetReplay()->AddToolsToDelete(std::move(navigator));
    }
  }

  void ExchangeRequests(ZavOperatorRecord& record) {
    ZavListPtrZavManifold manifolds;
    ZavListVal<short> types;
    // On reading, requests is still empty, so both lists start empty and are filled from the
    // record.
    for (const Request& request : requests) manifolds.Append(request.manifold), types.Append(request.type);
    record.Objects(manifolds);
    record.Any(types);
    const int count = record.Count(manifolds.Size(), "");
    // The entries are joined by position, so lists of unequal length cannot be matched.
    if (count != manifolds.Size() || count != types.Size()) ZAV_THROW(InvalidInternalData);
    requests.resize(count);
    for (int i = 0; i < count; ++i) {
      Request& request = requests[i];
      request.manifold = manifolds[i + 1], request.type = types[i + 1];
      // Writing puts true for each request; on reading, false means that no context follows and
      // that it stays empty.
      bool given = true;
      record.Flag(given, "");
      if (given) record.Objects(request.context);
    }
  }
};

}  // namespace

void ZavDeclarativeExtTopOperator::WriteInput(ZavMathStream& stream) {
  SetFullyDefinedForInputAndOutputObjects(false);  // more may have been declared since the last record
  ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{notFillets, notChamfers, notButtons, notDrafts, notPatterns, navigators, requests,
                                ZavRiloShapeInputs(*this)});
}

ZavTopOperator* ZavLoadDeclarativeOperator(ZavMathStream& stream) {
  return ZavLoadOperator<ZavDeclarativeOperator, Inputs>(
             stream, 1,
             [](auto& recorded, Inputs& inputs) {
               auto op = ZavCreateDeclarativeOperator(recorded.factory, recorded.data, recorded.GetBody());
               if (!op) return op;
               for (const Request& request : inputs.requests)
                 op->AppendRequest(request.manifold, request.type, request.context);
               op->IsNotAFillet(inputs.notFillets);
               op->IsNotAChamfer(inputs.notChamfers);
               op->IsNotAPattern(inputs.notPatterns);
               op->IsNotAButton(inputs.notButtons);
               op->IsNotADraft(inputs.notDrafts);
               op->RedeclareDRep(inputs.navigators);
               inputs.others.GiveTo(*op);
               return op;
             })
      .release();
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
    // The number shown counts from 1. Type 2 prints RedeclareDRep, while 0 or 7 falls back to the
    // error text.
    output << "  ManifoldToModify : Manifold#" << requests[i].manifold->GetTag() << "\n  RequestType["
           << static_cast<int>(i + 1) << "] = " << names[type >= 1 && type <= 3 ? type : 0] << "\n";
  }
  dump("  NotAFillet DM : ", "Manifold#", notFillets);
  dump("  NotAChamfer DM : ", "Manifold#", notChamfers);
  dump("  NotAPattern CMG : ", "Group#", notPatterns);
  dump("  NotAButton DM : ", "Manifold#", notButtons);
  dump("  NotADraft DM : ", "Manifold#", notDrafts);
  // Navigators print themselves instead of a tag, so they do not go through the helper above.
  if (!navigators.IsEmpty()) output << "  Navigators for Redeclaration : ";
  for (int i = 1; i <= navigators.Size(); ++i) {
    output << (i > 1 ? ", " : "");
    navigators[i]->Dump(output);
  }
  if (!navigators.IsEmpty()) output << "\n";
  ZavRiloShapeModifyFaceImpl::Dump(output);
}
