/*
 * Keeps the blades that split a body, and for each of them the faces it cuts, its modes and the
 * cells on either side. To find the faces, a blade is first grown beyond its border if its mode
 * asks for it, and the grown body is kept for later calls. Blades given from outside and internal
 * ones, made as images, share one chain, but changes of modes and faces reach only the former. An
 * input counts as processed once it is set, and takes new modes for the same blade only after the
 * flags are reset.
 */
#include "ZavfynSplitContext.h"

#include <algorithm>

#include "ZavFuzzyExtrapolOpe.h"
#include "ZavGeoFactory.h"
#include "ZavMathBox.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavRiloSplitUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynFaceUtil.h"

using Context = ZavfynSplitContext;
using Input = ZavfynSplitInputData;

// --- One input --------------------------------------------------------------------------------------------------

Input::~ZavfynSplitInputData() {
  ForgetExtrapolatedBlade();
}

void Input::ForgetExtrapolatedBlade() {
  // Without growth it is the blade, which the operator still uses.
  ZavPersistentCellInfra* infra = _Context->GetPersistentCellInfra();
  if (_Extrapolated && _Extrapolated != blade && infra) infra->RemoveBody(_Extrapolated);
  // An empty pointer makes the next request grow the blade afresh.
  _Extrapolated = nullptr;
}

ZavPersistentBody* Input::GetExtrapolatedBlade(ZavPersistentBody* bodyToSplit) {
  if (!blade || !bodyToSplit) ZAV_THROW(InvalidInternalData);
  // The first body asked for decides how far the blade grows. Further bodies get the same grown
  // blade until it is forgotten.
  if (_Extrapolated) return _Extrapolated;
  // Stored ahead of the work, so that each early return below leaves the blade itself as the
  // answer for later calls.
  _Extrapolated = blade;
  if (modes.extrapolationMode != ZavDynExtrapolation_Skin && modes.extrapolationMode != ZavDynExtrapolation_Fuzzy)
    return blade;

  ZavPersistentCellInfra& infra = *_Context->GetPersistentCellInfra();
  ZavBody* skin = infra.GetBodyFromPersistentBody(blade);
  ZavBody* body = infra.GetBodyFromPersistentBody(bodyToSplit);
  if (!skin || !body) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavEdge border;
  ZavRiloShapeUtilities::GetBorderEdgeList(skin, border);
  // A closed skin has no border to grow from.
  if (border.IsEmpty()) return blade;

  ZavHoxJournalList journal(_Context->GetSoftwareConfiguration());
  const ZavTopData data(_Context->GetSoftwareConfiguration(), &journal);
  const auto extrapolation = ZavCreateFuzzyExtrapolOpe(_Context->GetFactory(), &data, skin);
  extrapolation->Append(border, body);
  extrapolation->SetRemoveHoles(true);  // a round one goes all around
  // A grown body is a new one beside the blade and belongs to this input, which removes it when it
  // is forgotten.
  if (ZavPersistentBody* grown = infra.RunTopOperator(extrapolation.get(), {blade})) {
    _Context->RunCreateManifolds(grown, nullptr, {blade});
    _Extrapolated = grown;
  } else {
    infra.CleanLastError();  // the blade may be large enough as it is
  }
  return _Extrapolated;
}

// Returns all faces of each domain that has at least one of the given faces, so a single picked
// face stands for its whole domain.
static ZavListPtrZavFace FacesOfDomainsWith(const ZavListPtrZavFace& some, const ZavBody& body) {
  ZavListPtrZavFace found;
  ZavListPtrZavDomain domains;
  body.GetDomains(2, 3, domains);
  for (const ZavDomain* domain : domains) {
    ZavListPtrZavCell cells;
    domain->GetCells(cells, 2);
    ZavListPtrZavFace faces;
    ZavRiloShapeUtilities::GetFaces(cells, faces);
    if (!faces.Intersection(some).IsEmpty()) found.Append(faces);
  }
  return found;
}

// A closed skin inside a domain crosses none of its faces, and parts it all the same. Appends those of such domains.
static void AppendFacesAround(const ZavBody& blade, ZavBody& body, ZavListPtrZavFace& cut) {
  ZavListPtrZavEdge border;
  ZavRiloShapeUtilities::GetBorderEdgeList(&blade, border);
  ZavListPtrZavFace faces;
  blade.GetAllFaces(faces);
  // A negative answer from Locate is taken as inside, and one face with its inner point there is
  // enough.
  const auto holdsBlade = [&](const ZavBody& whole) {
    return std::ranges::any_of(faces, [&](const ZavFace* face) { return whole.Locate(face->GetInnerPoint()) < 0; });
  };
  // An open blade is left to the search for crossings. Asking the whole body first avoids building
  // a body for each domain when the blade lies in none of them.
  if (!border.IsEmpty() || !holdsBlade(body)) return;
  ZavListPtrZavDomain domains;
  body.GetDomains(3, 3, domains);
  for (ZavDomain* domain : domains) {
    ZavListPtrZavFace own;
    // Locate needs a body, so each domain gets one for a moment. It has the same faces as the
    // whole body, which is why they can be compared with those already cut and kept after it is
    // removed.
    ZavBody* alone = ZavfynBodyUtil::CreateBodyWithDomains({domain}, body.GetFactory());
    alone->GetAllFaces(own);
    // A domain with a face already cut is crossed by the blade and needs nothing more.
    if (own.Intersection(cut).IsEmpty() && holdsBlade(*alone)) cut.Append(own);
    body.GetFactory()->Remove(alone);
  }
}

ZavListPtrZavFace Input::FindFacesCutIn(ZavPersistentBody* body) {
  ZavPersistentBody* cutter = GetExtrapolatedBlade(body);
  ZavListPtrZavFace cut;
  // The crossings must be found first, as the next step skips the domains they touch.
  ZavRiloSplitUtilities::ComputeFacesCutByBlade(cutter, body, _Context, cut);
  AppendFacesAround(*cutter->GetBody(), *body->GetBody(), cut);
  return cut;
}

void Input::UpdateFaces(ZavPersistentBody* bodyToSplit) {
  const ZavListPtrZavFace cut = FindFacesCutIn(bodyToSplit);
  // Replaces the faces, including those appended for further bodies. If a blade cuts four faces in
  // each of two domains and one face of the first was picked, the four of the first remain.
  faces = picked.IsEmpty() ? cut : cut.Intersection(FacesOfDomainsWith(picked, *bodyToSplit->GetBody()));
}

void Input::AppendFacesCutIn(ZavPersistentBody* furtherBody) {
  // Adds to the faces found so far and does not heed the picked ones, so it belongs after
  // UpdateFaces.
  faces.AppendIfAbsent(FindFacesCutIn(furtherBody));
}

void Input::SetModes(const Modes& given, ZavPersistentBody* bodyToSplit) {
  // Compared before the modes are overwritten. Only another way of growing changes which faces are
  // cut; a new split type or selection mode leaves them alone.
  const bool growsOtherwise = given.extrapolationMode != modes.extrapolationMode;
  modes = given;
  // The old blade must be forgotten first, or the faces would be sought with it again.
  if (growsOtherwise) ForgetExtrapolatedBlade(), UpdateFaces(bodyToSplit);
  isProcessed = true;
}

Input::Data Input::GetData() const {
  // The record refers to the plain body of the blade, so a blade without one cannot be recorded.
  ZavBody* body = _Context->GetPersistentCellInfra()->GetBodyFromPersistentBody(blade);
  if (!body) ZAV_THROW(InvalidInternalData);
  return {faces, body, modes};
}

void Input::Data::Exchange(ZavOperatorRecord& record) {
  // Picked faces and the side cells are not part of the record. The modes are written as plain
  // numbers.
  record.Version(1);
  record.Objects(faces);
  record.Object(blade, "BladeBody");
  record.Long(modes.splitType, "SplitType");
  record.Long(modes.selectionMode, "SelectionMode");
  record.Long(modes.extrapolationMode, "ExtrapolationMode");
}

void Input::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynAlgoElt::DumpObj(output, level, mode);
  ZavDumpBanner(output, 24, "#     SplitInputData      ");
  output << "  InputFaceList.Size = " << faces.Size() << "\n# -----------------------------\n";
  ZavDumpTags(output, faces, "  SplitDataInputFace[");
  if (blade) output << "  BladeBody : \n" << GetData().blade->GetTag();
  output << "  SplitType : " << modes.splitType << "\n  SelectionMode : " << modes.selectionMode
         << "\n  ExtrapolationMode : " << modes.extrapolationMode << "\n";
}

// --- Context ----------------------------------------------------------------------------------------------------

Context::ZavfynSplitContext(ZavBody& body, ZavPersistentExtTopOperator* op) : ZavfynLiveContext(body, op) {
  AttachChainMaster("SplitI");
}

Context::~ZavfynSplitContext() {
  // The inputs ask their context for the infrastructure when they go, so they must be deleted
  // while this object is still whole. The destructor of the base would be too late.
  ZavfynAlgoElt::DeleteAllObjects(GetAdmin(0));
}

bool Context::AppendSplitInputData(ZavPersistentBody* blade, ZavPersistentBody* bodyToSplit, const Input::Modes& modes,
                                   const ZavListPtrZavFace& picked) {
  // The same blade is known by its pointer. A known one takes the new modes once in a round, and a
  // second call before the reset is refused.
  if (Input* input = GetInputs().Find([&](const Input& each) { return each.blade == blade; })) {
    if (input->isProcessed) return false;
    input->SetModes(modes, bodyToSplit);
    return true;
  }
  // Held by a local owner because the search for faces may throw. It is let go only once the input
  // is complete.
  auto input = std::make_unique<Input>(blade, modes, this, GetAdmin(0));
  // Has to be set before the faces are updated, as it narrows them.
  input->picked = picked;
  input->UpdateFaces(bodyToSplit);
  input->isProcessed = true;
  input.release();  // the chain owns it
  return true;
}

// Whether two blades are one and the same, whichever way they look.
static bool Coincide(const ZavBody& blade, const ZavBody& other) {
  const ZavMathBox box = blade.GetBoundingBox(), otherBox = other.GetBoundingBox();
  const double resolution = blade.GetFactory()->GetResolution();
  // Boxes whose corners differ by more than the resolution settle the matter before any surface is
  // compared.
  if (box.GetLowLimit().DistanceTo(otherBox.GetLowLimit()) > resolution ||
      box.GetHighLimit().DistanceTo(otherBox.GetHighLimit()) > resolution)
    return false;
  ZavListPtrZavFace faces, others;
  blade.GetAllFaces(faces), other.GetAllFaces(others);
  // Each face of the blade needs a face on the same surface in the other. The direction of the
  // faces plays no part.
  return std::ranges::all_of(faces, [&](const ZavFace* face) {
    return std::ranges::any_of(others, [&](const ZavFace* each) {
      return ZavfynFaceUtil::IsConfused2Surfaces(face->GetSurface(), each->GetSurface());
    });
  });
}

bool Context::AppendImage(ZavPersistentBody* blade, const ZavListPtrZavPersistentBody& bodies,
                          const Input::Modes& modes) {
  // Takes charge of the blade: it either becomes that of a new internal input or is removed. A
  // blade that coincides with a known one adds no second input, as the same cut would be made
  // twice.
  Input* known =
      GetInputs().Find([&](const Input& each) { return Coincide(*blade->GetBody(), *each.blade->GetBody()); });
  // Lists count from 1, so this is the first body. The list must not be empty if the blade is
  // known.
  if (known && known->isInternal && !known->isProcessed) known->SetModes(modes, bodies[1]);  // of an earlier run
  auto input = known ? nullptr : std::make_unique<Input>(blade, modes, this, GetAdmin(0));
  for (int i = 1; input && i <= bodies.Size(); ++i) input->AppendFacesCutIn(bodies[i]);
  // A blade that cuts none of the bodies is of no use and falls through to the removal below.
  if (input && !input->faces.IsEmpty()) {
    input->isProcessed = input->isInternal = true;
    input.release();  // the chain owns it
    return true;
  }
  // The input goes before the blade it points to.
  input.reset();
  GetPersistentCellInfra()->RemoveBody(blade);
  // Also the answer if a known input took the modes, since nothing was appended.
  return false;
}

void Context::SetModes(ZavPersistentBody* bodyToSplit, const Input::Modes& modes) {
  if (!bodyToSplit) ZAV_THROW(InvalidInternalData);
  // Internal inputs get their modes when their image is appended again. Those changed here count
  // as processed afterwards.
  for (Input& input : GetInputs())
    if (!input.isInternal) input.SetModes(modes, bodyToSplit);
}

void Context::UpdateInputFacesFromBlades(ZavPersistentBody* bodyToSplit) {
  // Drops what was found in further bodies, so AppendFacesCutIn has to be called for them again.
  for (Input& input : GetInputs())
    if (!input.isInternal) input.UpdateFaces(bodyToSplit);
}

void Context::AppendFacesCutIn(ZavPersistentBody* furtherBody) {
  for (Input& input : GetInputs())
    if (!input.isInternal) input.AppendFacesCutIn(furtherBody);
}

void Context::ResetProcessedFlags() {
  // Until this is called, a known blade is refused when it is given again.
  for (Input& input : GetInputs()) input.isProcessed = false;
}

ZavPersistentBody* Context::GetExtrapolatedBlade(int index, ZavPersistentBody* bodyToSplit) {
  Input* input = GetInputs().At(index);
  // May grow the blade, and throws if the input exists but no body is given. The next method only
  // looks at what is stored and may return null before the first request.
  return input ? input->GetExtrapolatedBlade(bodyToSplit) : nullptr;
}

ZavPersistentBody* Context::GetStoredExtrapolatedBlade(int index) const {
  const Input* input = GetInputs().At(index);
  return input ? input->GetStoredExtrapolatedBlade() : nullptr;
}

ZavPersistentBody* Context::GetBladeBody(int index) const {
  const Input* input = GetInputs().At(index);
  return input ? input->blade : nullptr;
}

void Context::GetAllBladeBodies(ZavListPtrZavBody& bodies) const {
  // Counts internal blades too, unlike the method below, and passes over those without a body.
  for (const Input& input : GetInputs())
    if (ZavBody* body = GetPersistentCellInfra()->GetBodyFromPersistentBody(input.blade)) bodies.AppendIfAbsent(body);
}

void Context::GetAllBladePersistentBodies(ZavListPtrZavPersistentBody& bodies) const {
  for (const Input& input : GetInputs()) {
    if (input.isInternal) continue;
    if (!input.blade) ZAV_THROW(InvalidInternalData);
    bodies.AppendIfAbsent(input.blade);
  }
}

HRESULT Context::GetAllInputFaces(ZavListPtrZavFace& faces) const {
  faces.RemoveAll();
  for (const Input& input : GetInputs()) faces.Append(input.faces);
  // Fails also if there are inputs but none of them cuts a face.
  return faces.IsEmpty() ? E_FAIL : S_OK;
}

HRESULT Context::GetInputFaces(int index, ZavListPtrZavFace& faces) const {
  const Input* input = GetInputs().At(index);
  // The list is emptied if there is no such input, so no old faces remain in it.
  faces = input ? input->faces : ZavListPtrZavFace();
  return input ? S_OK : E_FAIL;
}

HRESULT Context::GetInputFacesOfBlade(const ZavPersistentBody* blade, ZavListPtrZavFace& faces) const {
  const Input* input = GetInputs().Find([&](const Input& each) { return each.blade == blade; });
  faces = input ? input->faces : ZavListPtrZavFace();
  return input ? S_OK : E_FAIL;
}

void Context::SetFirstSideCells(int index, const ZavListPtrZavPersistentCell& cells) {
  // Persistent cells are kept rather than faces, so that the sides can still be found in a body
  // made later.
  if (Input* input = GetInputs().At(index)) input->firstSideCells = cells;
}

void Context::SetSecondSideCells(int index, const ZavListPtrZavPersistentCell& cells) {
  if (Input* input = GetInputs().At(index)) input->secondSideCells = cells;
}

void Context::GetFirstSideFaces(int index, ZavPersistentBody* body, ZavListPtrZavFace& faces) const {
  if (const Input* input = GetInputs().At(index)) GetSideFaces(input->firstSideCells, body, faces);
}

void Context::GetSecondSideFaces(int index, ZavPersistentBody* body, ZavListPtrZavFace& faces) const {
  if (const Input* input = GetInputs().At(index)) GetSideFaces(input->secondSideCells, body, faces);
}

void Context::GetSideFaces(const ZavListPtrZavPersistentCell& cells, ZavPersistentBody* body,
                           ZavListPtrZavFace& faces) const {
  ZavListPtrZavCell images;
  // Follows the cells into the given body through changes and through what was created from them.
  // Only the faces among the images are of interest.
  GetPersistentCellInfra()->GetListOfPersistentCellsRepresentationByModificationAndCreation(cells, body, images);
  ZavRiloShapeUtilities::GetFaces(images, faces);
}

Input::Modes Context::GetModes(int index) const {
  const Input* input = GetInputs().At(index);
  // A position without an input gets fixed modes instead of an error.
  return input ? input->modes : Input::Modes{0, 2, 0};
}

bool Context::IsInternal(int index) const {
  const Input* input = GetInputs().At(index);
  return input && input->isInternal;
}

int Context::GetCommonSplitType() const {
  // The first input sets the measure, and internal ones are compared as well. Split types 0, 0 and
  // 1 throw, since there is no single answer.
  const int common = GetSplitType(1);
  const auto differs = [&](const Input& input) { return input.modes.splitType != common; };
  if (GetInputs().Find(differs)) ZAV_THROW(InvalidInternalData);
  return common;
}

void Context::WriteInput(ZavMathStream& stream) const {
  ZavWriteContext(stream, 1, "NbSplitInputData", GetInputs());
}

void Context::ReadInput(const ZavGeoFactory& factory, ZavMathStream& stream, Receiver& op) {
  // The recorded faces are handed over as they are, so this loop does no search with the blade.
  for (const Input::Data& input : ZavReadContext<Input::Data>({stream, factory}, "NbSplitInputData"))
    op.AppendSplitInputData(input.faces, input.blade, input.modes);
}

void Context::Dump(ZavHoxOutput& output) const {
  ZavDumpInputs(output, *this, 22, "#     SplitContext      ");
}
