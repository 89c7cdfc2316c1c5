/*
 * Front of the cell move: it passes inputs to the implementation, reads results from the last run,
 * and creates, reloads and updates operators. Setters look up the implementation first; without
 * one the void setters do nothing and the others return a failure code. The queries go to the last
 * run instead, so there must have been one before they have anything to tell. Creation comes in
 * two kinds, with cells to move or with cells to keep fixed, and the loader picks between them by
 * whether moved cells were recorded.
 */
#include "ZavRiloShapeVariationalTransformCellOpe.h"

#include <cmath>

#include "TraceNumbers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeVariationalTransformCellImpl.h"
#include "ZavfynVariationalTransformCellContext.h"

using Front = ZavRiloShapeVariationalTransformCellOpe;
using Impl = ZavRiloShapeVariationalTransformCellImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeVariationalTransformCell;
}

void Front::SetMathTransformation(const ZavMathTransformation& transformation) {
  // A limit body that was set earlier is dropped here, so a move up to a body has to go through
  // SetUpToBody.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetMathTransformation(transformation);
}
void Front::SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetUpToBody(transformation, body);
}
void Front::AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                      const ZavfynRevolPrismData& data, ZavPersistentBody* upToBody) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->AppendOtherTransformation({ZavListPtrZavCell(faces), transformation, data, upToBody});
}
void Front::AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                      ZavRiloShapeRevolPrismMode mode, double angle) {
  // Just mode and angle are filled in, the rest keeps its defaults and no limit body is passed. An
  // axis or a plane for both sides needs the overload that takes the full data.
  ZavfynRevolPrismData data;
  data.mode = mode, data.angle = angle;
  AppendOtherTransformation(faces, transformation, data);
}
void Front::AppendOtherTransformation(const ZavListPtrZavEdge& edges, const ZavMathTransformation& transformation) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this))
    implementation->AppendOtherTransformation({ZavListPtrZavCell(edges), transformation, {}, nullptr});
}

void Front::SetRevolPrismMode(ZavRiloShapeRevolPrismMode mode, double angle, const ZavMathAxis* axis) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return;
  constexpr double NoAngle = 1e-9;
  // Checked before anything is written, so a refused call leaves the filling as it was. With a
  // mode on, an angle of 0.1 needs an axis, while one below 1e-9 in size passes without.
  if (mode != ZavRiloShapeRevolPrismMode_None && std::abs(angle) >= NoAngle && !axis) ZAV_THROW(InternalOperator);
  implementation->filling.mode = mode;
  // Without a mode the angle is stored as 0, whatever was passed. An axis from an earlier call is
  // kept when none is given now.
  implementation->filling.angle = mode == ZavRiloShapeRevolPrismMode_None ? 0 : angle;
  if (axis) implementation->filling.axis = *axis;
}
void Front::SetRevolPrismData(const ZavfynRevolPrismData& data) {
  // Replaces mode, angle, axis and plane together, so a call to SetBothSideParam has to come after
  // this one to last.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->filling = data;
}
HRESULT Front::SetBothSideParam(bool bothSides, const ZavMathPlane& plane) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  // The filling must be on already, so SetRevolPrismMode or SetRevolPrismData has to come first.
  if (!implementation || !implementation->filling.IsOn()) return E_FAIL;
  // With bothSides false the plane of an earlier call is cleared and the given one is ignored.
  implementation->filling.bothSides = bothSides ? std::optional(plane) : std::nullopt;
  return S_OK;
}

void Front::SetNoTopologicalBuild() {
  // The run then still solves the moves and records them for the queries below, but makes no
  // operators for the domains, and GetImpactDetected gives false.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->noTopologicalBuild = true;
}
void Front::SetIsoTopologicalBuildOnly(bool only) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->isoTopologicalBuildOnly = only;
}
void Front::AppendWorkBody(ZavBody* body, const ZavHoxJournalList* journal) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->AppendWorkBody(body, journal);
}
void Front::AppendPersistentWorkBody(ZavPersistentBody* body) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->AppendPersistentWorkBody(body);
}
void Front::SetAssociatedPersistentBodyListForCellTracker(const ZavListPtr<ZavPersistentBody>& inputs,
                                                          const ZavListPtr<ZavPersistentBody>& outputs) {
  // The lists run in parallel: they need equal sizes and no null entries, otherwise the
  // implementation throws.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetTrackedBodies(inputs, outputs);
}
void Front::SetAllBodySystemsInSession(const ZavListPtrZavRiloShapeBodySystem& systems) {
  // Replaces the session of an earlier call together with the runners that were found in it.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetSession(systems);
}
HRESULT Front::AppendDRepLabelRequest(const ZavListPtrZavDRepLabelRequest& requests) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  // An empty list fails as well, while null entries within a list are skipped.
  return implementation ? implementation->AppendLabels(requests, false) : E_FAIL;
}
HRESULT Front::RemoveDRepLabelRequest(const ZavListPtrZavDRepLabelRequest& requests) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->AppendLabels(requests, true) : E_FAIL;
}
int Front::AppendManifoldModification(const ZavListPtrZavManifoldModification& changes) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  // Here 0 is success, and 1 means that the list was empty or that there is no implementation.
  return implementation ? implementation->AppendChanges(changes) : 1;
}

// --- What moved -------------------------------------------------------------------------------------------------

static const ZavfynVariationalTransformCellContext& ContextOf(const Front& front) {
  // Looks at the last run, not at the implementation that the setters address. Without a run there
  // is no context to show, and it throws.
  const Impl* run = ZavLastRunOf<Impl>(front);
  if (!run) ZAV_THROW(InvalidInternalData);
  return run->GetCellContext();
}
template <class Lists>
static auto& ListAt(const Lists& lists, int i) {
  // Callers count from 0 and the lists from 1: index 0 reads At(1) and index 2 reads At(3). Where
  // that gives null, the index is refused as invalid input.
  auto* list = lists.At(i + 1);
  if (!list) ZAV_THROW(InvalidInputData);
  return *list;
}

int Front::GetNbMovingAreas() const {
  return ContextOf(*this).GetFaceLists().Size();
}
int Front::GetNbMovingEdges() const {
  return ContextOf(*this).GetEdgeLists().Size();
}
int Front::GetNbMovingVertices() const {
  return ContextOf(*this).GetVertexLists().Size();
}
void Front::GetDataFromMovingArea(int i, ZavListPtrZavFace& faces, ZavMathTransformation& transformation) const {
  const auto& list = ListAt(ContextOf(*this).GetFaceLists(), i);
  // The faces are added to what the caller's list already holds, while the transformation is
  // overwritten.
  faces.Append(list.faces), transformation = list.transformation;
}
void Front::GetDataFromMovingEdges(int i, ZavListPtrZavEdge& edges, ZavMathTransformation& transformation) const {
  const auto& list = ListAt(ContextOf(*this).GetEdgeLists(), i);
  for (ZavCell* cell : list.cells) edges.Append(cell->GetAsEdge());
  transformation = list.transformation;
}
void Front::GetDataFromMovingVertices(int i, ZavListPtrZavVertex& vertices,
                                      ZavMathTransformation& transformation) const {
  const auto& list = ListAt(ContextOf(*this).GetVertexLists(), i);
  for (ZavCell* cell : list.cells) vertices.Append(cell->GetAsVertex());
  transformation = list.transformation;
}
bool Front::GetImpactDetected() const {
  const Impl* run = ZavLastRunOf<Impl>(*this);
  // Unlike the queries above, this one does not throw without a run but answers false.
  return run && run->impactDetected;
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::VariationalTransformCell;

static std::unique_ptr<Front> ThatMoves(std::unique_ptr<Front> front, const ZavListPtrZavCell& cells,
                                        const ZavMathTransformation& transformation, ZavRiloShapeRevolPrismMode mode) {
  // A creation that gave no front is passed on as null, so callers have to test the result.
  if (!front) return nullptr;
  ZavImplementationOf<Impl>(*front)->SetCellsToTransform(cells, transformation);
  front->SetRevolPrismMode(mode);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeVariationalTransformCellOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body, const ZavListPtrZavCell& cells,
                                                                     const ZavMathTransformation& transformation,
                                                                     ZavRiloShapeRevolPrismMode mode) {
  return ThatMoves(ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body), cells, transformation, mode);
}

std::unique_ptr<Front> ZavCreateRiloShapeVariationalTransformCellOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavCell& cells,
    const ZavMathTransformation& transformation, ZavRiloInfra& infra, ZavRiloShapeRevolPrismMode mode) {
  return ThatMoves(ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra), cells, transformation,
                   mode);
}

std::unique_ptr<Front> ZavCreateRiloShapeVariationalTransformCellOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body, const ZavListPtrZavCell& cells,
                                                                     bool ifPossible, ZavRiloShapeRevolPrismMode mode) {
  auto front = ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
  if (!front) return nullptr;
  // With ifPossible true, the check for lost fixed cells after the run is skipped. With false, a
  // fixed cell that had to follow ends the run with an error.
  ZavImplementationOf<Impl>(*front)->SetCellsToFix(cells, ifPossible, Impl::Inputs::ConstraintUpdate);
  front->SetRevolPrismMode(mode);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeVariationalTransformCellOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavPersistentBody* body,
                                                                     const ZavListPtrZavCell& cells,
                                                                     ZavRiloInfra& infra) {
  auto front = ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra);
  // The cells have to stay without exception here, since ifPossible is false. The calling mode
  // marks the run as an internal update, and no filling mode is set.
  if (front) ZavImplementationOf<Impl>(*front)->SetCellsToFix(cells, false, Impl::Inputs::InternalUpdate);
  return front;
}

std::unique_ptr<Front> ZavLoadRiloShapeVariationalTransformCell(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, Impl::Inputs& in) {
    auto front = ZavCreateRiloShape<Front, Impl>(TraceNumber, recorded.factory, &recorded.data, recorded.GetBody());
    if (!front) return front;
    Impl& implementation = *ZavImplementationOf<Impl>(*front);
    // The recorded moved cells decide the kind of operator. With none, an internal update keeps
    // its mode, and any other recorded mode is set as a constraint update.
    if (in.moved.IsEmpty())
      implementation.SetCellsToFix(in.fixed, in.fixOnlyIfPossible,
                                   in.callingMode == Impl::Inputs::InternalUpdate ? Impl::Inputs::InternalUpdate
                                                                                  : Impl::Inputs::ConstraintUpdate);
    else
      implementation.SetCellsToTransform(in.moved, in.transformation);
    // The flag is true for an operator that was just made; CreateOrUpdate passes false for one
    // that exists already.
    implementation.GiveInputs(in, true);
    in.driver.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeVariationalTransformCell)

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](Impl::Inputs& in) {
    // The operator is changed in place, so the loader's choice between moving and fixing is not
    // made again here.
    ZavImplementationOf<Impl>(*this)->GiveInputs(in, false);
    in.driver.GiveTo(*this);
    return true;
  });
}
