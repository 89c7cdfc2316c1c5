#include "ZavRiloShapeDraftFaceImpl.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "OperatorIdentifiers.h"
#include "OppositeDrafts.h"
#include "ZavGivenValues.h"
#include "ZavHoxOutput.h"
#include "ZavMathTransformation.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleDraftFaceOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeDraftFaceImpl;

Impl::ZavRiloShapeDraftFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces, double angle)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration), _Drafts(*GetInputBodyWithCheck(), this, configuration) {
  SetInputFacesToModify(faces);
  request.draft.faces = faces;
  request.draft.angle = angle;
}

Impl::ZavRiloShapeDraftFaceImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                                ZavRiloInfra& infra)
    : ZavRiloShapeInputsImpl(factory, bodies, configuration, infra),
      _Drafts(*GetInputBodyWithCheck(), this, configuration) {}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::AppendInputDomain(const Draft& draft) {
  if (_Drafts.AppendDraftInputData(draft, true) != 1) return;
  ZavListPtrZavFace faces;
  _Drafts.GetDraftInputData(_Drafts.GetNbDraftInputData())->GetFacesToDraft(faces);
  AddInputFacesToModify(faces.Difference(GetInputFacesToModify()));
  _FacesToModify.AppendIfAbsent(faces);
}

bool Impl::IsRequested(const Draft& draft) const {
  return !draft.faces.IsEmpty() && draft.faces.IsSameSet(request.draft.faces);
}

void Impl::SetDraft(const Draft& draft) {
  IsRequested(draft) ? void(request = {draft, draft.pullingDirection}) : AppendInputDomain(draft);
}

void Impl::SetSingleInputDomain(const ZavMathDirection& direction, double angle) {
  std::vector<Draft> drafts = _Drafts.GetInitialInputs();
  if (drafts.empty() && !request.draft.faces.IsEmpty()) drafts.push_back(request.draft);
  if (drafts.size() != 1) ZAV_THROW(InvalidInternalData);
  if (IsRequested(drafts[0])) request.pullingDirection = direction, request.draft.angle = angle;
  if (ZavfynDraftInputData* first = _Drafts.GetFirstDraftInputData())
    first->SetPullingDirectionAndAngle(direction, angle, nullptr, nullptr);
}

// Across what is neutral, towards the faces.
static ZavMathDirection LikelyDirection(const Impl::Draft& draft, const ZavBody& body) {
  ZavMathPlane plane;
  if (draft.neutralPlane)
    plane = *draft.neutralPlane;
  else if (draft.neutralFaces.IsEmpty() || !draft.neutralFaces[1]->GetSurface()->GetPlane(plane))
    ZAV_THROW(InvalidInputData);
  ZavListPtrZavFace faces = draft.faces;
  if (faces.IsEmpty()) body.GetAllFaces(faces);
  const ZavMathDirection normal = plane.GetNormal();
  const double ground = -plane.SignedDistanceTo(ZavMathPoint(0, 0, 0));
  double above = 0, below = 0;
  for (const ZavFace* face : faces)
    if (double from = 0, to = 0; face->GetExtentAlong(normal, from, to))
      above = std::max(above, to - ground), below = std::max(below, ground - from);
  return above >= below ? normal : -normal;
}

void Impl::CheckGivenValues() {
  ZavRiloShapeInputsImpl::CheckGivenValues();
  std::vector<Draft> drafts = _Drafts.GetInitialInputs();
  drafts.push_back(request.draft);
  for (const Draft& draft : drafts)
    if (std::abs(draft.angle) >= std::numbers::pi / 2)
      ZavRefuseInput("The angle must be less than a right one.", ZavListPtrZavCell(draft.faces));
}

void Impl::JustBeforeRunPersistentOperator() {
  if (request.draft.HasNeutral()) {
    Draft draft = request.draft;
    draft.pullingDirection =
        request.pullingDirection ? *request.pullingDirection : LikelyDirection(draft, *GetInputBodyWithCheck());
    AppendInputDomain(draft);
  } else if (!request.draft.faces.IsEmpty() && GetNbInput() == 0) {
    ZavRefuseInput("There is no neutral element that the faces could lean about.",
                   ZavListPtrZavCell(request.draft.faces));
  }
  ZavRiloShapeInputsImpl::JustBeforeRunPersistentOperator();
}

void Impl::RepeatFirstInputOn(ZavPersistentBody*, const ZavListPtrZavCell& cells) {
  Draft draft = _Drafts.GetFirstDraftInputData()->GetData();
  draft.faces.RemoveAll();
  ZavRiloShapeUtilities::GetFaces(cells, draft.faces);
  _Drafts.AppendDraftInputData(draft, false);
}

bool Impl::LeanOtherSideOfWall(const ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavListPtrZavFace faces;
  _Drafts.GetDraftInputData(i)->GetFacesToDraft(faces);
  FacesAcrossWall across;
  const ZavBody* body = nullptr;
  for (ZavFace* face : faces) {
    ZavListPtrZavCell cells;
    ZavListPtrZavBody bodies;
    ZavListPtrZavFace opposite;
    navigator.ReplicateCells_MultiBody({face}, cells, bodies);
    ZavRiloShapeUtilities::GetFaces(cells, opposite);
    opposite.Remove(GetInputFacesToModify());
    opposite.Remove(faces);
    if (opposite.IsEmpty()) continue;
    across.emplace_back(face, opposite);
    body = bodies[1];
  }
  bool isNew = false;
  if (!body) return false;
  for (const Draft& draft : GetOppositeDrafts(_Drafts.GetDraftInputData(i)->GetData(), across, *body)) {
    _FacesToModify.AppendIfAbsent(draft.faces);
    isNew |= _Drafts.AppendDraftInputData(draft, false) == 1;
  }
  return isNew;
}

// Beyond a mirror or in a pattern, a draft about a plane has no image. Later runs give the images the newest values.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  if (navigator.IsOffsetNavigator()) return LeanOtherSideOfWall(navigator, i);
  Draft draft = _Drafts.GetDraftInputData(i)->GetData();
  if (draft.neutralPlane) return false;
  const ZavListPtrZavCell cells(draft.faces);
  ZavListPtrZavFace faces, neutralFaces;
  navigator.ReplicateCells(draft.faces, faces);
  faces.Remove(GetFacesToModify().Difference(GetReplicatedFaces()));
  if (faces.IsEmpty()) return false;
  const ZavMathTransformation way = navigator.GetTransformation(cells);
  draft.faces = faces;
  draft.pullingDirection = way * draft.pullingDirection;
  navigator.ReplicateCells(draft.neutralFaces, neutralFaces);
  draft.neutralFaces = neutralFaces;
  ZavListPtrZavCell edges;
  navigator.ReplicateCells(ZavListPtrZavCell(draft.neutralWire), edges);
  draft.neutralWire.RemoveAll();
  for (ZavCell* edge : edges) draft.neutralWire.Append(edge->GetAsEdge());
  if (!draft.HasNeutral() || _Drafts.AppendDraftInputData(draft, false) != 1) return false;
  _FacesToModify.Append(faces);
  StoreImagesOnOtherBodies(ZavListPtrZavCell(faces));
  return true;
}

// --- One draft for each domain ----------------------------------------------------------------------------------

void Impl::GetInputCells(int i, ZavListPtrZavCell& cells) const {
  ZavListPtrZavFace faces;
  _Drafts.GetDraftInputData(i)->GetFacesToDraft(faces);
  cells = ZavListPtrZavCell(faces);
}

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleDraftFaceOpe(GetFactory(), &data, part, &GetLiveInfra());
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  Lean(_Drafts.GetDraftInputData(i)->GetData(), cells, son);
}

// What a wall between two volumes adds to one of them, the other one loses.
void Impl::HandOverFromBehind(int i, const ZavListPtrZavCell& walls, ZavRiloShapeOperator& son) {
  Draft draft = _Drafts.GetDraftInputData(i)->GetData();
  draft.angle = -draft.angle;
  Lean(draft, walls, son);
}

void Impl::Lean(Draft draft, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  // What is neutral may belong to another part, such as the volume behind a common wall: its plane does as well.
  const ZavBody* part = son.GetLiveImplementation()->GetInputBody();
  ZavMathPlane plane;
  if (!draft.neutralFaces.IsEmpty() && !part->Contains(draft.neutralFaces[1]) &&
      draft.neutralFaces[1]->GetSurface()->GetPlane(plane))
    draft.neutralFaces.RemoveAll(), draft.neutralPlane = plane;
  draft.faces.RemoveAll();
  ZavRiloShapeUtilities::GetFaces(cells, draft.faces);
  son.CastToSingleDraftFaceOpe()->AppendInputDomain(draft);
}

void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  son.CastToSingleDraftFaceOpe()->SetOptions(options);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeDraftFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavListPtrZavFace neutral = request.draft.neutralFaces;
  _Drafts.GetInitialNeutralFaces(neutral);
  neutral.RemoveDuplicates();
  for (ZavFace* face : neutral) AddInputObject(face);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeInputsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  Draft& draft = request.draft;
  if (record.IsFirst()) record.CountedObjects(draft.faces, "NbFacesToDraft");
  record.Double(draft.angle, "Angle");
  int isGiven = request.pullingDirection.has_value(), unused = 0;
  record.Short(isGiven, "");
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
  ZavWriteInputs(stream, Inputs{request, _Drafts.GetInitialInputs(), ZavRiloShapeModifyFaceInputs(*this), options},
                 isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "Live DraftFace Operator");
  _Drafts.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
