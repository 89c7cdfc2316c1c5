/*
 * Keeps a list of drafts, each made of faces, an angle, a pulling direction and something neutral,
 * and leans the faces of each domain through an operator of its own. The request collects what is
 * set piece by piece and becomes the creation draft once it has a neutral element, while
 * AppendInputDomain puts further drafts beside it. Just before the run a missing direction is
 * searched and the limits are copied into the given drafts. HandOver and HandOverFromBehind then
 * pass a localized copy of a draft to a son, and the record functions at the end store request,
 * drafts and options for a replay.
 */
#include "ZavRiloShapeDraftFaceImpl.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "OperatorIdentifiers.h"
#include "OppositeDrafts.h"
#include "ZavGivenValues.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavMathTransformation.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleDraftFaceOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeDraftFaceImpl;

Impl::ZavRiloShapeDraftFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces, double angle)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration) {
  SetInputFacesToModify(faces);
  // Faces and angle wait in the request. No draft arises from them until a neutral element is set,
  // and a run before that is refused.
  _Request.draft.faces = faces;
  _Request.draft.angle = angle;
}

Impl::ZavRiloShapeDraftFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                                ZavRiloInfra& infra)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration, infra) {}

// --- Inputs -----------------------------------------------------------------------------------------------------

// A draft about a plane has no image beyond a mirror.
void Impl::Draft::Carry(ZavCarried& way) {
  way.Edited(faces);
  way.Direction(pullingDirection);
  way.Reference(neutralFaces);
  way.Reference(neutralWire);
  for (ZavBody*& limit : limits) way.Tool(limit);
  if (!neutralPlane) return;
  // Only a draft with a neutral plane gets this far, so one that leans about faces or a wire is
  // not refused here.
  if (way.GetPlace() && way.GetPlace()->IsMirror()) way.Refuse();
  way.Plane(*neutralPlane);
}

// Who names a neutral face alone means the sides that stand around it.
void Impl::AppendInputDomain(const Draft& draft) {
  Draft given = draft;
  if (given.faces.IsEmpty()) given.faces = given.neutralFaces;
  // With neither faces nor neutral faces there is nothing to lean, and the call ends without an
  // error.
  if (given.faces.IsEmpty()) return;
  // Naming the faces of the request again replaces the request instead of adding a second draft
  // for them. The direction is passed along explicitly, so none is searched before the run.
  if (given.faces.IsSameSet(_Request.draft.faces)) return SetRequest({draft, draft.pullingDirection});
  _Drafts.Give(given);
  Select(ZavListPtrZavCell(given.faces));
}

// Changes direction and angle of the one draft there is. Where none has been given yet, a request
// that has faces stands in for it, as after a creation with faces and an angle. No draft at all or
// more than one throws, since it would not be clear which one is meant.
void Impl::SetSingleInputDomain(const ZavMathDirection& direction, double angle) {
  std::vector<Draft> drafts = _Drafts.GetGiven();
  if (drafts.empty() && !_Request.draft.faces.IsEmpty()) drafts.push_back(_Request.draft);
  if (drafts.size() != 1) ZAV_THROW(InvalidInternalData);
  drafts[0].pullingDirection = direction, drafts[0].angle = angle;
  AppendInputDomain(drafts[0]);
}

// Across what is neutral, towards the faces.
static ZavMathDirection FindDirection(const Impl::Draft& draft, const ZavBody& body) {
  ZavMathPlane plane;
  if (draft.neutralPlane)
    plane = *draft.neutralPlane;
  else if (draft.neutralFaces.IsEmpty() || !draft.neutralFaces[1]->GetSurface()->GetPlane(plane))
    ZavRefuseInput("What is neutral is not flat and tells no pulling direction: that has to be given.",
                   ZavListPtrZavCell(draft.faces));
  // Neutral faces do not tell a side, so they are left out. If no other face is named, the whole
  // body decides.
  ZavListPtrZavFace faces = draft.faces.Difference(draft.neutralFaces);
  if (faces.IsEmpty()) body.GetAllFaces(faces);
  const ZavMathDirection normal = plane.GetNormal();
  // The height of the plane along its own normal. If the origin lies at -5 from the plane, ground
  // is 5; faces that reach from 2 to 25 then give above 20 and below 3, and the normal is kept. A
  // tie keeps it as well.
  const double ground = -plane.SignedDistanceTo(ZavMathPoint(0, 0, 0));
  double above = 0, below = 0;
  for (const ZavFace* face : faces)
    if (double from = 0, to = 0; face->GetExtentAlong(normal, from, to))
      above = std::max(above, to - ground), below = std::max(below, ground - from);
  return above >= below ? normal : -normal;
}

// The request is stored even while it has no neutral element, so the setters may come in any
// order: a direction set first waits here and enters the draft when the neutral element follows.
// Each later change gives the creation draft anew.
void Impl::SetRequest(const Request& request) {
  _Request = request;
  Draft draft = request.draft;
  if (!draft.HasNeutral()) return;
  if (request.pullingDirection) draft.pullingDirection = *request.pullingDirection;
  if (draft.faces.IsEmpty()) draft.faces = draft.neutralFaces;
  // Marks the draft for WriteInput, which has to find the one that stands for the request.
  draft.isOfRequest = true;
  if (!draft.faces.IsEmpty()) _Drafts.GiveAtCreation(draft), Select(ZavListPtrZavCell(draft.faces));
}

// Angles are in radians and may have either sign: 1.57 and -1.57 pass, pi / 2 does not.
void Impl::CheckGivenValues() {
  ZavRiloShapeInputsImpl::CheckGivenValues();
  for (const Draft& draft : _Drafts.GetGiven())
    if (std::abs(draft.angle) >= std::numbers::pi / 2)
      ZavRefuseInput("The angle must be less than a right one.", ZavListPtrZavCell(draft.faces));
}

void Impl::JustBeforeRunPersistentOperator() {
  if (!_Request.draft.faces.IsEmpty() && !_Drafts.IsGiven())
    ZavRefuseInput("There is no neutral element that the faces could lean about.",
                   ZavListPtrZavCell(_Request.draft.faces));
  // A direction that was set is kept. The search waits until now because later setters may still
  // change the faces or the neutral element it depends on. It needs a plane or a flat first
  // neutral face, so a wire alone without a direction is refused.
  if (Draft* creation = _Request.pullingDirection ? nullptr : _Drafts.GetCreation())
    creation->pullingDirection = FindDirection(*creation, *GetInputBodyWithCheck());
  // Each draft gets its own pointers to the limits, in the order of the options, so that Carry can
  // treat them along with the draft. HandOverOptions relies on this order when it pairs both by
  // index.
  std::vector<ZavBody*> limits;
  for (const ZavEditLimit& limit : options.limits) limits.push_back(limit.body);
  _Drafts.ChangeGiven([&](Draft& draft) { draft.limits = limits; });
  ZavRiloShapeInputsImpl::JustBeforeRunPersistentOperator();
}

// The sides around neutral faces, without what rounds or bevels their feet.
static ZavListPtrZavFace GetSidesAround(const ZavListPtrZavFace& neutral, const ZavBody& body) {
  ZavListPtrZavFace around, sides;
  ZavRiloShapeUtilities::GetConnectedFaces(neutral, &body, around);
  const ZavLiveBody* live = body.GetLiveBody();
  for (ZavFace* face : around) {
    // Without a live body no feature is known, and all connected faces count as sides.
    const ZavDeclarativeManifold* feature = live ? live->GetDeclarativeManifold(face) : nullptr;
    if (!feature || !feature->IsContextual()) sides.AppendIfAbsent(face);
  }
  return sides.Difference(neutral);
}

// Where all belongs to one part, the sides that a neutral face alone stands for are known now, so that those of them
// that have got another draft since keep that one.
void Impl::FillSpecificInputDataWithCellManifoldData() {
  const ZavBody& body = *GetInputBodyWithCheck();
  // With several volumes the sides depend on the part, so Lean looks for them later.
  if (IsNonManifold()) return;
  _Drafts.ChangeGiven([&](Draft& draft) {
    // Drafts that name a face besides the neutral ones are left as they are, and so are those on
    // another body. The first face can be read because neither way of giving a draft lets one
    // without faces in.
    if (!draft.faces.Difference(draft.neutralFaces).IsEmpty() || !body.Contains(draft.faces[1])) return;
    if (const ZavListPtrZavFace sides = GetSidesAround(draft.neutralFaces, body); !sides.IsEmpty()) draft.faces = sides;
  });
}

// Both sides of a wall stay parallel: each leans about a hinge of its own.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  if (!navigator.IsOffsetNavigator()) return ZavRiloShapeInputsImpl::ReplicateParam(navigator, i);
  FacesAcrossWall across;
  const ZavBody* body = nullptr;
  for (ZavFace* face : ZavListPtrZavFace(_Drafts[i].faces)) {
    ZavListPtrZavCell cells;
    ZavListPtrZavBody bodies;
    ZavListPtrZavFace opposite;
    // Each face is asked for by itself, so that it stays paired with what lies across the wall
    // from it. Faces with nothing opposite are skipped, and if that holds for all of them, body
    // stays null and nothing is new.
    navigator.ReplicateCells_MultiBody({face}, cells, bodies);
    ZavRiloShapeUtilities::GetFaces(cells, opposite);
    if (opposite.IsEmpty()) continue;
    across.emplace_back(face, opposite);
    body = bodies[1];
  }
  bool isNew = false;
  if (!body) return false;
  // One draft may turn into several here. The result is true as soon as one of them was really
  // added, and the others are still tried after that.
  for (const ZavfynDraftInputData::Data& draft : GetOppositeDrafts(_Drafts[i], across, *body))
    isNew |= !_Drafts.Add({draft}).IsEmpty();
  return isNew;
}

// --- One draft for each domain ----------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleDraftFaceOpe(GetFactory(), &data, part, &GetLiveInfra());
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  Lean(_Drafts[i], cells, son);
}

// What a wall between two volumes adds to one of them, the other one loses.
void Impl::HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) {
  // Works on a copy, so the shared draft keeps its sign for the other parts: 0.05 here becomes
  // -0.05 for the volume behind.
  Draft draft = _Drafts[i];
  draft.angle = -draft.angle;
  Lean(draft, walls, son);
}

void Impl::Lean(Draft draft, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  // What is neutral may belong to another part, such as the volume behind a common wall: its plane does as well.
  const ZavBody* part = son.GetLiveImplementation()->GetInputBody();
  ZavMathPlane plane;
  // The first neutral face decides for all. If it is flat and not on this part, its plane replaces
  // the whole list; if it is curved, the faces stay.
  if (!draft.neutralFaces.IsEmpty() && !part->Contains(draft.neutralFaces[1]) &&
      draft.neutralFaces[1]->GetSurface()->GetPlane(plane))
    draft.neutralFaces.RemoveAll(), draft.neutralPlane = plane;
  draft.faces.RemoveAll();
  ZavRiloShapeUtilities::GetFaces(cells, draft.faces);
  // The cells brought nothing but neutral faces, so the sides were not settled earlier and are
  // taken from this part.
  if (draft.faces.Difference(draft.neutralFaces).IsEmpty()) draft.faces = GetSidesAround(draft.neutralFaces, *part);
  son.CastToSingleDraftFaceOpe()->AppendInputDomain(draft);
}

// The box spans the corners of the faces, not what their surfaces reach beyond them.
static ZavMathBox BoxOf(const ZavListPtrZavFace& faces) {
  ZavMathBox box;
  ZavListPtrZavVertex corners;
  for (const ZavFace* face : faces) ZavRiloShapeUtilities::GetVerticesFromFace(face, corners);
  for (const ZavVertex* corner : corners) box.AddInside(corner->GetPoint());
  return box;
}

// Where a limit does not reach the images of the faces, its own images bound them.
void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  ZavRiloShapeDraftOptions local = options;
  const ZavMathBox part = son.GetLiveImplementation()->GetInputBody()->GetBoundingBox();
  for (size_t k = 0; k < local.limits.size(); ++k) {
    // A reference into the local copy: what is assigned below changes the options of this son
    // alone.
    ZavBody*& limit = local.limits[k].body;
    Bodies there;
    const auto add = [&](ZavBody* skin) {
      if (skin->GetBoundingBox().IsIntersecting(part))
        there.AppendIfAbsent(GetPersistentCellInfra()->AppendInputBody(skin));
    };
    const ZavMathBox given = limit->GetBoundingBox();
    add(limit);
    // The limit carried by a draft is added only where the given one misses the faces of that
    // draft. The index is checked because a draft may hold fewer limits than the options.
    for (int i = 1; i <= _Drafts.Size(); ++i)
      if (k < _Drafts[i].limits.size() && !given.IsIntersecting(BoxOf(_Drafts[i].faces))) add(_Drafts[i].limits[k]);
    // An option holds one body. With no hit the given limit stays, a single hit replaces it, and
    // two or more, such as a limit and an image that both reach this part, are merged first.
    if (there.Size() == 1) limit = there[1]->GetBody();
    if (there.Size() > 1)
      limit = GetPersistentCellInfra()->CreateNewPersistentBodyByMergingPersistentBodyList(there)->GetBody();
  }
  son.CastToSingleDraftFaceOpe()->SetOptions(local);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeDraftFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavListPtrZavFace neutral = _Request.draft.neutralFaces;
  // The creation draft repeats the neutral faces of the request, hence the removal of duplicates
  // below.
  for (const Draft& draft : _Drafts.GetGiven()) neutral.Append(draft.neutralFaces);
  neutral.RemoveDuplicates();
  for (ZavFace* face : neutral) AddInputObject(face);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeInputsImpl::RequireDefinitionOfInputAndOutputObjects();
}

// Reads and writes with the same calls, so their order and the version tests are the format. A
// record of version 2 has no wire and no drafts, version 3 adds the wire, version 4 the drafts as
// a counted section, and from version 5 on they go through the common run inputs. The faces stand
// in the first record only.
void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  Draft& draft = request.draft;
  if (record.IsFirst()) record.CountedObjects(draft.faces, "NbFacesToDraft");
  record.Double(draft.angle, "Angle");
  int isGiven = request.pullingDirection.has_value(), unused = 0;
  record.Short(isGiven, "");
  // When reading, the flag may announce a direction that the request does not hold yet, and
  // emplace makes room for it.
  if (isGiven) record.Any(request.pullingDirection ? *request.pullingDirection : request.pullingDirection.emplace());
  record.Long(unused, "");
  record.CountedObjects(draft.neutralFaces, "");
  isGiven = draft.neutralPlane.has_value();
  record.Short(isGiven, "");
  if (isGiven) record.Plane(draft.neutralPlane ? *draft.neutralPlane : draft.neutralPlane.emplace());
  if (record.Since(3)) record.Objects(draft.neutralWire);
  if (record.Since(5))
    ZavExchangeRunInputs(record, drafts);
  else if (record.Since(4))
    record.Section(1, [&] { record.Items(drafts, "nbDraftInputData"); });
  if (record.Since(2)) others.Exchange(record);
  options.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  // Built from copies, so the faces changed below for the record do not touch the drafts of the
  // operator.
  Inputs inputs{_Request, _Drafts.GetGiven(), ZavRiloShapeModifyFaceInputs(*this), options};
  for (Draft& draft : inputs.drafts)  // known by its faces, also when some of them have got another one since
    if (draft.isOfRequest && !_Request.draft.faces.IsEmpty()) draft.faces = _Request.draft.faces;
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "Live DraftFace Operator");
  ZavfynDraftContext drafts(*GetInputBodyWithCheck(), this, GetSoftwareConfiguration());
  for (const Draft& draft : _Drafts.GetGiven()) drafts.AppendDraftInputData(draft, true);
  drafts.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
