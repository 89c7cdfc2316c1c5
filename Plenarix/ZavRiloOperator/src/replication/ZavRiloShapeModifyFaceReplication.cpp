// What an edit of whole bodies is repeated on before it runs.

#include <algorithm>

#include "ZavCarriedInputs.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloReplicatorOpe.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeSelectFacesThroughOperator.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopOpIntError.h"

// Widens a selection to the faces that have to change with it. The given cells come first and are
// all kept; the additions follow body by body, without duplicates. A selection without faces is
// returned as it is.
ZavListPtrZavCell ZavRiloShapeModifyFaceImpl::GetWholeCells(const ZavListPtrZavCell& cells) const {
  ZavListPtrZavCell whole = cells;
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  if (faces.IsEmpty()) return whole;
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  for (const ZavBody* body : bodies) {
    // Sorted by body, since the propagation below works within one body; bodies that hold none of
    // the faces are skipped.
    ZavListPtrZavFace own, all;
    for (ZavFace* face : faces)
      if (body->Contains(face)) own.Append(face);
    if (own.IsEmpty()) continue;
    ZavRiloShapeSelectFaces(body, own, ZavRiloShapeSelectFacePropagateMode::SameSurface, all);
    if (body->IsVolumic() && body->IsNonManifold())  // walls of several rooms lie in one plane
      for (ZavFace* face : ZavListPtrZavFace(all))
        if (face->GetSurface()->IsPlane()) all.Remove(face);
    // Comes after the planes were dropped, so faces of the same manifold are added even when they
    // are planar.
    if (const ZavLiveBody* live = body->GetLiveBody())
      for (const ZavFace* face : own)
        if (const ZavCellManifold* manifold = live->GetCellManifold(face)) manifold->GetFaces(all);
    all.Append(ZavFurtherFacesOfForms(GetSoftwareConfiguration(), body, own));
    whole.AppendIfAbsent(ZavListPtrZavCell(all));
  }
  return whole;
}

// Inputs are counted from 1 to Size() inclusive, unlike a standard container.
static ZavListPtrZavFace FacesOf(const ZavCarriedList& inputs) {
  ZavListPtrZavFace faces;
  for (int i = 1; i <= inputs.Size(); ++i) ZavRiloShapeUtilities::GetFaces(inputs.GetCells(i), faces);
  return faces;
}

// Null when the edit carries no inputs, which the callers test for.
ZavCarriedList* ZavRiloShapeModifyFaceImpl::GetInputs() {
  return const_cast<ZavCarriedList*>(GetCarriedInputs());
}

// What was selected on further bodies and has no input of its own gets the one that the edit was made with.
void ZavRiloShapeModifyFaceImpl::StartInputs() {
  ZavCarriedList* inputs = GetInputs();
  if (!inputs) return;
  // Start has to precede RepeatFirst, which needs a first input to repeat. Both get cells widened
  // by GetWholeCells.
  inputs->Start([&](const ZavListPtrZavCell& cells) { return GetWholeCells(cells); });
  for (const OtherBody& other : _OtherBodies)
    if (!other.cells.IsEmpty()) inputs->RepeatFirst(GetWholeCells(other.cells));
  _FacesToModify = FacesOf(*inputs);
}

// The order matters: the check sees the inputs before any image is added, and the faces are
// collected again at the end because the replicators may have added images to the list.
void ZavRiloShapeModifyFaceImpl::CarryInputs() {
  StartInputs();
  if (!IsSonRun()) CheckOnlyOneInstanceIsTouched();
  RunReplicator();
  if (const ZavCarriedList* inputs = GetInputs()) _FacesToModify = FacesOf(*inputs);
}

void ZavRiloShapeModifyFaceImpl::RunReplicator() {
  // Replicators of an earlier run are dropped, even if there is no persistent body to make new
  // ones for.
  _Replicators.clear();
  if (!GetInputPersistentBody()) return;
  if (HasWumMirror()) AddReplicator(ZavCreateRiloMirrorReplicatorOpe);
  AddReplicator(ZavCreateRiloPatternReplicatorOpe);
  AddReplicator(ZavCreateRiloOffsetReplicatorOpe);
  // A replicator whose run fails counts as having found nothing new, so it can't keep the passes
  // going.
  RepeatWhileNew([](ZavRiloReplicatorOpe& each) { return each.Run() == 0 && each.HasReplicated(); });
}

void ZavRiloShapeModifyFaceImpl::AddReplicator(CreateReplicator create) {
  _Replicators.push_back(create(GetFactory(), GetInputPersistentBody(), CreateTopDataForSon(), GetLiveInfra(), *this));
  TransfertDataToSonOperator(_Replicators.back().get());
  if (GetBodiesInSession()) _Replicators.back()->SetBodiesInSession(*GetBodiesInSession());
}

void ZavRiloShapeModifyFaceImpl::RepeatWhileNew(const std::function<bool(ZavRiloReplicatorOpe&)>& repeat) {
  // An image may have images of another kind, but where there is only one kind all are found at once.
  const bool again = HasDRepOffset() + HasDRepPattern() + HasWumMirror() > 1;
  // Bounds the search in case images keep giving new images. When it is reached, the loop ends
  // quietly with what has been found so far.
  constexpr int MostPasses = 100;
  for (int pass = 1; pass <= MostPasses; ++pass) {
    bool isNew = false;
    // `|=` evaluates its right side every time, so each replicator gets its turn in a pass even
    // after another has found something. With a pattern and a mirror, a first pass that finds
    // images is followed by a second; if that finds none, the search ends there.
    for (const auto& each : _Replicators) isNew |= repeat(*each);
    if (!isNew || !again) return;
  }
}

// Built at the first call and shared afterwards, so the selected, session and up-to bodies must be
// known by then.
const std::shared_ptr<const ZavRiloMirrorUtilities>& ZavRiloShapeModifyFaceImpl::GetMirrorUtil() {
  if (_MirrorUtil) return _MirrorUtil;
  ZavListPtrZavBody bodies{GetInputBodyWithCheck()}, open = GetSelectedBodies();
  if (GetBodiesInSession()) open.Append(*GetBodiesInSession());
  for (ZavBody* body : open) {
    // A body that is the second of a pair in _GivenBodies is replaced by the first of that pair;
    // others are taken as they are.
    const auto described = std::ranges::find(_GivenBodies, body, [](const auto& each) { return each.second; });
    bodies.AppendIfAbsent(described == _GivenBodies.end() ? body : described->first);
  }
  if (GetUpToBody()) bodies.AppendIfAbsent(GetUpToBody());
  return _MirrorUtil = std::make_shared<ZavRiloMirrorUtilities>(bodies);
}

int ZavRiloShapeModifyFaceImpl::GetNbInput() const {
  return GetCarriedInputs() ? GetCarriedInputs()->Size() : 0;
}

// Carries input `i` along one navigator and hands the images to the other bodies as well. True
// means that at least one image came out.
bool ZavRiloShapeModifyFaceImpl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavCarriedList* inputs = GetInputs();
  if (!inputs) throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
  const ZavListPtrZavCell images = inputs->Carry(i, navigator, GetLiveInfra());
  StoreImagesOnOtherBodies(images);
  return !images.IsEmpty();
}
