#include "ZavRiloShapeDraftFaceImpl.h"

#include <algorithm>
#include <cmath>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavMathBox.h"
#include "ZavMathTransformation.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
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

void Impl::SetSingleInputDomain(const ZavMathDirection& direction, double angle) {
  if (_Drafts.GetNbDraftInputData() != 1) ZAV_THROW(InvalidInternalData);
  _Drafts.GetFirstDraftInputData()->SetPullingDirectionAndAngle(direction, angle, nullptr, nullptr);
}

// Across what is neutral, towards the faces.
static ZavMathDirection LikelyDirection(const Impl::Draft& draft) {
  ZavMathPlane plane;
  if (draft.neutralPlane)
    plane = *draft.neutralPlane;
  else if (draft.neutralFaces.IsEmpty() || !draft.neutralFaces[1]->GetSurface()->GetPlane(plane))
    ZAV_THROW(InvalidInputData);
  ZavMathBox box;
  for (const ZavFace* face : draft.faces) box.AddInside(face->GetBoundingBox());
  return box.IsEmpty() || plane.SignedDistanceTo(box.GetBoxCenter()) >= 0 ? plane.GetNormal() : -plane.GetNormal();
}

bool Impl::JustBeforeRunPersistentOperator() {
  if (request.draft.HasNeutral()) {
    Draft draft = request.draft;
    draft.pullingDirection = request.pullingDirection ? *request.pullingDirection : LikelyDirection(draft);
    AppendInputDomain(draft);
  } else if (!request.draft.faces.IsEmpty() && GetNbInput() == 0) {
    ZAV_THROW(InvalidInputData);  // nothing to turn the faces about
  }
  return ZavRiloShapeInputsImpl::JustBeforeRunPersistentOperator();
}

namespace {

// The plane in which everything neutral lies.
std::optional<ZavMathPlane> NeutralPlaneOf(const Impl::Draft& draft) {
  if (draft.neutralPlane) return draft.neutralPlane;
  constexpr double Close = 1e-6;
  std::optional<ZavMathPlane> common;
  for (const ZavFace* face : draft.neutralFaces) {
    ZavMathPlane plane;
    if (!face->GetSurface()->GetPlane(plane)) return {};
    if (common && (common->DistanceTo(plane.GetOrigin()) > Close ||
                   std::abs(common->GetNormal() * plane.GetNormal()) < 1 - Close))
      return {};
    common = plane;
  }
  for (const ZavEdge* edge : draft.neutralWire)
    for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (!common) common = ZavMathPlane(end->GetPoint(), draft.pullingDirection);
      if (common->DistanceTo(end->GetPoint()) > Close) return {};
    }
  return common;
}

// Sides of a wall stay parallel when each leans about a line of its own: the opposite one about the line where it is
// now crosses where it will be. Both are as far behind the face as the wall is thick.
std::optional<ZavMathPlane> NeutralPlaneAcross(const ZavMathPlane& neutral, const ZavMathVector& normal,
                                               const Impl::Draft& draft, double wall) {
  const ZavMathVector hinge = neutral.GetNormal() ^ normal;
  if (hinge.Norm() < 1e-3) return {};
  const ZavMathVector up = (hinge ^ normal) * (1 / hinge.Norm()), pulling = draft.pullingDirection;
  const double along = normal * pulling, across = up * pulling, reach = std::hypot(along, across);
  if (reach <= std::abs(std::sin(draft.angle))) return {};
  const double towards = std::atan2(across, along), beside = std::acos(std::sin(draft.angle) / reach);
  const double turn = std::abs(towards - beside) < std::abs(towards + beside) ? towards - beside : towards + beside;
  const ZavMathVector leaning = normal * std::cos(turn) + up * std::sin(turn);
  ZavMathPlane there = neutral;
  there.Translate((normal + leaning) * (-wall / (1 + normal * leaning)));
  return there;
}

}  // namespace

bool Impl::LeanOtherSideOfWall(const ZavRiloShapeHyperNavigator& navigator, int i) {
  const Draft& given = _Drafts.GetDraftInputData(i)->GetData();
  const std::optional<ZavMathPlane> neutral = NeutralPlaneOf(given);
  ZavListPtrZavFace faces;
  _Drafts.GetDraftInputData(i)->GetFacesToDraft(faces);
  std::vector<Draft> drafts;
  for (ZavFace* face : neutral ? faces : ZavListPtrZavFace()) {
    ZavListPtrZavCell cells;
    ZavListPtrZavBody bodies;
    ZavListPtrZavFace opposite;
    ZavMathVector normal;
    navigator.ReplicateCells_MultiBody({face}, cells, bodies);
    ZavRiloShapeUtilities::GetFaces(cells, opposite);
    opposite.Remove(GetInputFacesToModify());
    opposite.Remove(faces);
    if (opposite.IsEmpty()) continue;
    const ZavBody& body = *bodies[1];
    const double wall = ZavRiloOffsetUtilities::GetThickness(body, *face, *opposite[1]);
    if (wall <= 0 || !body.GetOutwardNormal(face, face->GetInnerParam(), normal)) continue;
    const std::optional<ZavMathPlane> there = NeutralPlaneAcross(*neutral, normal, given, wall);
    if (!there) continue;
    auto same = std::find_if(drafts.begin(), drafts.end(), [&](const Draft& each) {
      return each.neutralPlane->DistanceTo(there->GetOrigin()) < 1e-6;
    });
    if (same == drafts.end()) {
      Draft draft = given;
      draft.faces.RemoveAll(), draft.neutralFaces.RemoveAll(), draft.neutralWire.RemoveAll();
      draft.angle = -given.angle, draft.neutralPlane = there;
      same = drafts.insert(same, draft);
    }
    same->faces.AppendIfAbsent(opposite);
  }
  bool isNew = false;
  for (const Draft& draft : drafts) {
    _FacesToModify.AppendIfAbsent(draft.faces);
    isNew |= _Drafts.AppendDraftInputData(draft, false) == 1;
  }
  return isNew;
}

// Beyond a mirror or in a pattern, a draft about a plane has no image.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  if (navigator.IsOffsetNavigator()) return LeanOtherSideOfWall(navigator, i);
  Draft draft = _Drafts.GetDraftInputData(i)->GetData();
  if (draft.neutralPlane) return false;
  const ZavListPtrZavCell cells(draft.faces);
  ZavListPtrZavFace faces, neutralFaces;
  navigator.ReplicateCells(draft.faces, faces);
  faces.Remove(GetFacesToModify());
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
  Draft draft = _Drafts.GetDraftInputData(i)->GetData();
  // What is neutral may belong to another part, such as the volume behind a common wall: its plane does as well.
  const ZavBody* part = son.GetLiveImplementation()->GetInputBody();
  ZavMathPlane plane;
  if (!draft.neutralFaces.IsEmpty() && !part->Contains(draft.neutralFaces[1]) &&
      draft.neutralFaces[1]->GetSurface()->GetPlane(plane))
    draft.neutralFaces.RemoveAll(), draft.neutralPlane = plane;
  // A common wall leans as its first volume sees it: what that one loses, the other one gains.
  ZavListPtrZavFace all, behind;
  ZavRiloShapeUtilities::GetFaces(cells, all);
  for (int k = 1; GetSingleOperator(k) != &son; ++k)
    for (ZavFace* face : all)
      if (GetSingleInputPBodyWithoutLiveCheck(k)->GetBody()->Contains(face)) behind.AppendIfAbsent(face);
  draft.faces = all.Difference(behind);
  if (!draft.faces.IsEmpty()) son.CastToSingleDraftFaceOpe()->AppendInputDomain(draft);
  draft.faces = behind, draft.angle = -draft.angle;
  if (!draft.faces.IsEmpty()) son.CastToSingleDraftFaceOpe()->AppendInputDomain(draft);
}

void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  son.CastToSingleDraftFaceOpe()->SetOptions(options);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeDraftFace;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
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
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{request, _Drafts.GetInitialInputs(), ZavRiloShapeModifyFaceInputs(*this)}, isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "Live DraftFace Operator");
  _Drafts.Dump(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
