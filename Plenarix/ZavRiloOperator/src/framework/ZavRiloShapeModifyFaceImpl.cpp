/*
 * Drives an edit of faces on one or several bodies by sharing it out among son operators. Selected
 * cells are gathered by body in _OtherBodies and as faces in one common list, which has to happen
 * before the parts exist. The run then fills _Parts with pointers to the parts that the body
 * followers of the persistent context hold, and AppendInteface hangs a son on each. Questions
 * about the whole edit are answered from these lists, and the front operator at the end checks its
 * arguments and forwards them to this driver.
 */
#include "ZavRiloShapeModifyFaceImpl.h"

#include <algorithm>

#include "LibrarySwitches.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavVariationalUtilities.h"
#include "ZavfynTrace.h"

ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                                       ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeExtVectorialOperator(factory, bodies, configuration) {
  // GetModifyFaceContext throws unless the context is of this type, so both constructors install
  // it before anything asks for it.
  ReplacePersistentContext(std::make_unique<ZavfynModifyFaceContext>(*this));
}

ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl(ZavGeoFactory* factory, const Bodies& bodies,
                                                       ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeExtVectorialOperator(factory, bodies, configuration, infra) {
  ReplacePersistentContext(std::make_unique<ZavfynModifyFaceContext>(*this));
}

ZavRiloShapeModifyFaceImpl::~ZavRiloShapeModifyFaceImpl() {
  // Members such as _SonJournals are destroyed after this body has run, so they still exist while
  // the context is torn down here.
  ReplacePersistentContext(nullptr);  // the sons go before their journals
}

ZavfynModifyFaceContext& ZavRiloShapeModifyFaceImpl::GetModifyFaceContext() const {
  ZavfynPersistentContext* context = GetPersistentContext();
  ZavfynModifyFaceContext* own = context ? context->CastToModifyFaceContext() : nullptr;
  if (!own) ZAV_THROW(InvalidInternalData);
  return *own;
}

// The pointers lead into the chain of the context. They hold until followers are dropped, which
// CreateAllBodyFollowers may do, so fetch the list anew after it.
std::vector<ZavfynBodyFollower*> ZavRiloShapeModifyFaceImpl::GetFollowers() const {
  std::vector<ZavfynBodyFollower*> followers;
  for (ZavfynBodyFollower& each : ZavfynInputs<ZavfynBodyFollower>(GetModifyFaceContext().GetBodyFollowers()))
    followers.push_back(&each);
  return followers;
}

// --- Other bodies with selected cells ---------------------------------------------------------------------------

ZavRiloShapeModifyFaceImpl::OtherBody* ZavRiloShapeModifyFaceImpl::FindOtherBody(const ZavBody* body) {
  // Selections are appended without a search for an earlier entry, so a body can stand here twice;
  // the first entry is the one found.
  const auto found =
      std::find_if(_OtherBodies.begin(), _OtherBodies.end(), [&](const OtherBody& each) { return each.body == body; });
  return found == _OtherBodies.end() ? nullptr : &*found;
}

// Works in two ways. A selection of the caller enters the input bodies, the vectorial inputs and
// the faces to modify. A replicated one, found by mirroring, is only noted under images and leaves
// those lists alone. A null body ends in ZavHoxnull and adds nothing.
void ZavRiloShapeModifyFaceImpl::AddSelectedCellsFromBody(const ZavListPtrZavCell& cells, ZavBody* body,
                                                          bool replicated) {
  if (!body) return ZavHoxnull();
  if (replicated) {
    if (!FindOtherBody(body)) _OtherBodies.push_back({body, {}});
    // A body known from images alone keeps its cells empty, and GetSelectionOnOtherBodies goes by
    // that to leave it out.
    return void(FindOtherBody(body)->images.AppendIfAbsent(cells));
  }
  if (!_Parts.empty()) ZAV_THROW(InvalidInputData);  // nobody would look at them any more
  _OtherBodies.push_back({body, cells});
  AppendInputBody(body);
  AddOneVectorialBodyInput(body);
  AddSelectedCellsInInputList(cells);
}

void ZavRiloShapeModifyFaceImpl::AddSelectedCellsInInputList(const ZavListPtrZavCell& cells) {
  // The edit works on faces, so the cells are turned into faces first. A face that is selected
  // twice enters the common list once.
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  _FacesToModify.AppendIfAbsent(faces);
}

void ZavRiloShapeModifyFaceImpl::StoreOtherBodyForMirror(ZavBody* body, const ZavListPtrZavCell& cells) {
  // The input body does not count as another body: cells on it, like those of a null body, are
  // passed over without an error.
  if (body && body != GetInputBody()) AddSelectedCellsFromBody(cells, body, true);
}

void ZavRiloShapeModifyFaceImpl::StoreOtherBodyListForMirror(const ZavListPtrZavBody& bodies,
                                                             const ZavListPtrZavCell& cells) {
  // The lists run in parallel: cells[i] lies on bodies[i]. Different lengths or a null entry would
  // break that pairing.
  if (bodies.Size() != cells.Size() || bodies.Contains(nullptr) || cells.Contains(nullptr))
    ZAV_THROW(InvalidInternalData);
  // Groups the cells by body: bodies {A, B, A} with cells {c1, c2, c3} store c1 and c3 for A, then
  // c2 for B.
  ZavListPtrZavBody distinct;
  distinct.AppendIfAbsent(bodies);
  for (ZavBody* body : distinct) {
    ZavListPtrZavCell own;
    for (int i = 1; i <= cells.Size(); ++i)
      if (bodies[i] == body) own.Append(cells[i]);
    StoreOtherBodyForMirror(body, own);
  }
}

void ZavRiloShapeModifyFaceImpl::StoreImagesOnOtherBodies(const ZavListPtrZavCell& images) {
  // Selected bodies are searched before those of the session, and the first one that contains the
  // image wins. An image on none of them is dropped.
  ZavListPtrZavBody bodies, open = GetSelectedBodies();
  if (GetBodiesInSession()) open.Append(*GetBodiesInSession());
  ZavListPtrZavCell cells;
  for (ZavCell* image : images) {
    if (GetInputBodyWithCheck()->Contains(image)) continue;
    for (ZavBody* body : open) {
      if (!body->Contains(image)) continue;
      if (!FindOtherBody(body)) AppendInputPersistentBody(GetEditedBody(body));  // described already, maybe
      // Both lists grow together, as StoreOtherBodyListForMirror needs; the break keeps an image
      // from being entered for a second body.
      bodies.Append(body);
      cells.Append(image);
      break;
    }
  }
  StoreOtherBodyListForMirror(bodies, cells);
}

void ZavRiloShapeModifyFaceImpl::SetSelectedCellsFromBodyToOtherOperator(ZavRiloShapeModifyFaceOperator& other) const {
  // Images are not handed on: a body known from images alone reaches the other operator with an
  // empty list. The other operator must not have run yet, or it throws.
  for (const OtherBody& each : _OtherBodies) other.AddSelectedCellsFromBody(each.cells, each.body);
}

void ZavRiloShapeModifyFaceImpl::AppendInputBodyListInPersistentCellInfra(const ZavListPtrZavBody& bodies,
                                                                          Bodies& persistentBodies) {
  // The persistent bodies come in the order of the given ones. A null body throws, but those
  // before it have been appended by then.
  for (ZavBody* body : bodies) {
    if (!body) ZAV_THROW(InvalidInternalData);
    persistentBodies.Append(AppendInputBodyInPersistentCellInfra(body));
  }
}

ZavBody* ZavRiloShapeModifyFaceImpl::GetInputBodyFromInputCell(const ZavCell* cell) const {
  // The input body is also the answer for a cell that no entry knows, so the result does not prove
  // that the cell lies on it.
  for (const OtherBody& each : _OtherBodies)
    if (each.cells.Contains(cell) || each.images.Contains(cell)) return each.body;
  return GetInputBody();
}

ZavListPtrZavBody ZavRiloShapeModifyFaceImpl::GetSelectedBodies() const {
  // The input body comes first if there is one, and a body that was added several times counts
  // once. The list can be empty.
  ZavListPtrZavBody bodies;
  if (ZavBody* input = GetInputBody()) bodies.Append(input);
  for (const OtherBody& each : _OtherBodies) bodies.AppendIfAbsent(each.body);
  return bodies;
}

bool ZavRiloShapeModifyFaceImpl::IsOnlyOneInputBody() const {
  // True without a body too, and when the other entries repeat the input body.
  return GetSelectedBodies().Size() <= 1;
}

bool ZavRiloShapeModifyFaceImpl::IsSeveralDomains() const {
  // Domains are counted body by body: two bodies of one domain each give false, a single body of
  // two domains gives true.
  const ZavListPtrZavBody bodies = GetSelectedBodies();
  return std::any_of(bodies.begin(), bodies.end(), [](const ZavBody* body) { return body->GetNbDomains() > 1; });
}

bool ZavRiloShapeModifyFaceImpl::IsNonManifold() const {
  const ZavListPtrZavBody bodies = GetSelectedBodies();
  // Bodies that are not volumic are passed over, whatever IsNonManifold would say of them.
  return std::any_of(bodies.begin(), bodies.end(),
                     [](const ZavBody* body) { return body->IsVolumic() && body->IsNonManifold(); });
}

void ZavRiloShapeModifyFaceImpl::SetWumBaseServices(ZavWumBaseServices* services) {
  ZavRiloShapeExtVectorialOperator::SetWumBaseServices(services);
  // Sons that exist already would otherwise keep working with the former services.
  for (const Part* part : _Parts)
    if (part->op) part->op->SetWumBaseServices(services);
}

// --- Parts and sons ---------------------------------------------------------------------------------------------

ZavRiloShapeModifyFaceImpl::Part& ZavRiloShapeModifyFaceImpl::GetPart(int i) const {
  // i counts from 1 while _Parts counts from 0: i = 3 reads _Parts[2].
  if (i < 1 || i > GetNbSingleInputPBodies()) ZAV_THROW(InvalidInternalData);
  return *_Parts[i - 1];
}

ZavPersistentBody* ZavRiloShapeModifyFaceImpl::GetSingleInputPBodyWithLiveCheck(int i) {
  Part& part = GetPart(i);
  // The part has to be described from its origin before it is handed out as the input of a son; a
  // failure throws here rather than in the son.
  if (!GetModifyFaceContext().Describe(part.input, {part.origin})) ZAV_THROW(InvalidInternalData);
  return part.input;
}

// Collects in local the faces of the part that are to be modified: those of faces, or of the whole
// selection when faces is null. An asked face that is not on the part is followed from earlier, if
// given. numbers runs parallel to the asked faces, and localNumbers grows with local.
void ZavRiloShapeModifyFaceImpl::GetLocalListOfFacesToModify(ZavPersistentBody* part, ZavListPtrZavFace& local,
                                                             const ZavListPtrZavFace* faces, ZavPersistentBody* earlier,
                                                             const std::vector<int>* numbers,
                                                             std::vector<int>* localNumbers) const {
  const ZavBody* body = GetPersistentCellInfra()->GetBodyFromPersistentBody(part);
  if (!body) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavFace walls;
  for (const ZavfynBodyFollower* follower : GetFollowers()) walls.Append(follower->GetInternalFaces());
  // When walls go along, the follower works out the faces together with those behind them. earlier
  // and the numbers are not used on this path, and localNumbers stays as it was.
  if (!walls.IsEmpty() && TakesWallsAlong()) {
    const CommonWalls::Change change = GetChangeOn(part, faces ? *faces : GetFacesToModify());
    local.AppendIfAbsent(change.faces);
    local.AppendIfAbsent(change.behind);
    return;
  }
  // Internal faces are skipped further down. If the selection holds nothing else, the list of
  // walls is emptied, as the edit would otherwise lose all of its faces.
  if (GetFacesToModify().Difference(walls).IsEmpty()) walls.RemoveAll();

  const ZavListPtrZavFace& asked = faces ? *faces : GetFacesToModify();
  for (int i = 1; i <= asked.Size(); ++i) {
    if (!asked[i]) ZAV_THROW(InvalidInternalData);
    // A face on the body stands for itself. Otherwise its images are looked up, and there may be
    // several; without earlier the face adds nothing.
    ZavListPtrZavCell here;
    if (body->Contains(asked[i]))
      here.Append(asked[i]);
    else if (earlier)
      GetPersistentCellInfra()->GetCellImages(asked[i], earlier, part, here);
    for (ZavCell* cell : here) {
      ZavFace* face = cell->GetAsFace();
      // The number is added only when the face was new, which keeps both lists in step. With
      // numbers {7, 9}, two images of the first face and one of the second give {7, 7, 9}; a
      // repeated image adds neither face nor number.
      if (walls.Contains(face) || !local.AppendIfAbsent(face)) continue;
      if (numbers && localNumbers) localNumbers->push_back(numbers->at(i - 1));
    }
  }
}

CommonWalls::Change ZavRiloShapeModifyFaceImpl::GetChangeOn(ZavPersistentBody* part,
                                                            const ZavListPtrZavFace& faces) const {
  // The part is recognised by its input pointer. One that no follower holds gets an empty change,
  // not an error.
  for (const ZavfynBodyFollower* follower : GetFollowers())
    if (const auto& parts = follower->GetParts(); std::ranges::find(parts, part, &Part::input) != parts.end())
      return follower->FindChangeOn(part, faces, GetFacesToModify(), TakesWallsAlong());
  return {};
}

ZavTopData ZavRiloShapeModifyFaceImpl::CreateTopDataForSon() {
  // The top data takes a plain pointer, so _SonJournals keeps the journal alive. Each is allocated
  // by itself, so its address holds when the list grows.
  _SonJournals.push_back(std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration()));
  return ZavTopData(GetSoftwareConfiguration(), _SonJournals.back().get());
}

void ZavRiloShapeModifyFaceImpl::AppendInteface(std::unique_ptr<ZavRiloShapeOperator> son, ZavPersistentBody* body) {
  // The part must have been cut before. A null son is allowed: the part is then marked as
  // registered without an operator, and the run passes its input on as its output.
  const auto part = std::find_if(_Parts.begin(), _Parts.end(), [&](const Part* each) { return each->input == body; });
  if (part == _Parts.end()) ZAV_THROW(InvalidInternalData);
  if (son) {
    TransfertDataToSonOperator(son.get());
    ZavRiloShapeExtTopOperator* implementation = son->GetLiveImplementation();
    if (auto* single = implementation ? implementation->CastToZavRiloShapeSingleModifyFaceImpl() : nullptr) {
      // These settings are passed on only where they differ from what a son does unasked, so its
      // own defaults stay otherwise.
      if (!_AllowRemoveRedoFeature) single->SetAllowRemoveRedoFeature(false);
      if (_KeepAllSelectedRibbons) single->SetKeepAllSelectedFeatures(true);
      DeclareZoneOf(*single);
    }
  }
  (*part)->op = std::move(son);
  (*part)->isRegistered = true;
}

bool ZavRiloShapeModifyFaceImpl::IsOutdatedBody(const ZavBody* body) const {
  // Without a body, or within the run of a larger edit, the answer is false and no message is
  // written.
  if (!body || IsSonRun()) return false;
  ZavLiveBody* live = body->GetLiveBody();
  int reason = 0;
  // Below this level a live body does not count as outdated; a missing one does at any level.
  const bool canAge = GetHoxLevel(GetSoftwareConfiguration(), "IsOudatedBody") >= ZavHoxVersionLevel_RiloShapeLevelA;
  const bool outdated =
      !live || (canAge && ZavDRepNavigator(live).IsOutdated(GetSoftwareConfiguration(), GetDRepBehavior(), reason));
  // The reason that IsOutdated reports is the index here. A value above 4 falls back to the entry
  // at 0, as the table ends at 4.
  static const char* const Reasons[] = {" ??? ", " ??? ", "It's a new Application.", "It's a new Insdustry.",
                                        "It's a new OriginModeler."};
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "FYN INFO - The input body tag" << body->GetTag();
  if (!live)
    out << " has no DRep.";
  else if (outdated)
    out << " has an outdated DRep. " << Reasons[reason > 4 ? 0 : reason];
  else
    out << " has a right DRep.";
  out << "\n";
  return outdated;
}

void ZavRiloShapeModifyFaceImpl::GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const {
  for (const ZavfynBodyFollower* follower : GetFollowers()) follower->GetPersistentBodiesNecessaryForNextRun(bodies);
  ZavRiloShapeExtVectorialOperator::GetPersistentBodiesNecessaryForNextRun(bodies);
}

void ZavRiloShapeModifyFaceImpl::CleanResultForMultiRun() {
  // Results are forgotten from the context down to the parts, before the base class cleans its
  // own. Sons and inputs of the parts stay, so that they can run again.
  GetModifyFaceContext().CleanBestResultPersistentBody();
  ResetUnifyBodies();
  for (Part* part : _Parts) part->output = nullptr;
  ZavRiloShapeExtVectorialOperator::CleanResultForMultiRun();
}

// --- Records ----------------------------------------------------------------------------------------------------

void ZavRiloShapeModifyFaceImpl::RequireDefinitionOfOtherInputBodies() {
  constexpr int Modified = 33, Neutral = 34;
  ZavListPtrZavBody session, modified;
  if (GetBodiesInSession()) session = *GetBodiesInSession();
  if (!LibrarySwitches::ZavLiveForceNeutralBodyInSession) modified = session;
  for (const OtherBody& other : _OtherBodies) modified.AppendIfAbsent(other.body);
  // Taking the modified bodies out gives each body one kind. With session {A, B} and B selected,
  // the switch on makes B Modified and A Neutral; with the switch off both are Modified. The input
  // and the up-to body are left out of both.
  session.Remove(modified);
  for (const auto& [bodies, kind] : {std::pair(modified, Modified), std::pair(session, Neutral)})
    for (ZavBody* body : bodies)
      if (body != GetInputBody() && body != GetUpToBody()) AddInputBody(body, kind);
  ZavPersistentExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

static void WriteSize(ZavHoxOutput& output, const char* label, const char* shortLabel, const ZavBody* body) {
  // A missing body is written as size 0, so a failed run still leaves its line.
  const long size = body ? body->GetStreamSize() : 0;
  output << label << size << "\n";
  if (ZavHoxOutput* statistics = GetFYNTraceOuput()) *statistics << shortLabel << size << "\n";
}

int ZavRiloShapeModifyFaceImpl::CheckInput(ZavHoxOutput& output) {
  // The size is only reported: this check refuses no input.
  WriteSize(output, "Input's data size = ", "Initial Data Size  : ", GetInputBody());
  return 0;
}

int ZavRiloShapeModifyFaceImpl::CheckOutput(ZavHoxOutput& output) {
  // The diagnosis of the base class is passed on unchanged; the size written after it has no say
  // in it.
  const int diagnosis = ZavRiloShapeExtVectorialOperator::CheckOutput(output);
  WriteSize(output, "Result's data size = ", "Final Data Size : ", GetResult());
  return diagnosis;
}

void ZavRiloShapeModifyFaceImpl::Dump(ZavHoxOutput& output) {
  output << "_BodyInSessionList";
  if (GetBodiesInSession())
    for (const ZavBody* body : *GetBodiesInSession()) output << " " << body->GetTag();
  output << "\n";
  int i = 0;
  for (const OtherBody& other : _OtherBodies) {
    output << "  OtherInputBody[" << ++i << "] = tag" << other.body->GetTag() << "\nCellList";
    for (const ZavCell* cell : other.cells) output << " " << cell->GetTag();
    output << "\n";
  }
  ZavRiloShapeExtVectorialOperator::Dump(output);
}

// A replay finds images by itself.
void ZavRiloShapeModifyFaceImpl::GetSelectionOnOtherBodies(ZavListPtrZavBody& bodies,
                                                           std::vector<ZavListPtrZavCell>& cells) const {
  // Left out are bodies that have images but no selected cells. A body with neither is kept, since
  // the caller named it. Both lists grow together, so that an index means the same body in each.
  for (const OtherBody& other : _OtherBodies)
    if (!other.cells.IsEmpty() || other.images.IsEmpty()) bodies.Append(other.body), cells.push_back(other.cells);
}

// --- Front ------------------------------------------------------------------------------------------------------

ZavHoxVirtualMetaClass& ZavRiloShapeModifyFaceOperator::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeModifyFaceOperator", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

static ZavRiloShapeModifyFaceImpl* DriverOf(const ZavRiloShapeOperator& op) {
  // Null when the implementation is missing or of another class; the callers below then do
  // nothing.
  return dynamic_cast<ZavRiloShapeModifyFaceImpl*>(op.GetLiveImplementation());
}

void ZavRiloShapeModifyFaceOperator::AddSelectedCellsFromBody(const ZavListPtrZavCell& cells, ZavBody* body) {
  const bool hasRun = GetLastRun() && GetLastRun()->GetNumberOfRun() > 0;
  const auto isElsewhere = [&](const ZavCell* cell) { return !body->Contains(cell); };
  // Cells can be added before the first run only, and each has to lie on the body. A null body
  // skips that test, which would dereference it, and is left to the driver.
  if (hasRun || (body && std::any_of(cells.begin(), cells.end(), isElsewhere))) ZAV_THROW(InvalidInputData);
  if (auto* driver = DriverOf(*this)) driver->AddSelectedCellsFromBody(cells, body);
}

void ZavRiloShapeModifyFaceOperator::SetNoSplitInDomains() {
  if (auto* driver = DriverOf(*this)) driver->AskForWholeBodies();
}
