/*
 * Fills the front side of an operator that moves, replaces, copies or pastes faces, edges and
 * vertices of a body. Its methods check their arguments and write them into the transform context
 * or the options held by the implementation; the geometry is not computed here. Requests for cells
 * become records in that context, while the setters change the options shared by the whole
 * operator. The creation functions at the end build front and implementation together and, for a
 * paste, set the fixed body before the instances, because the instance count is taken over only
 * once paste mode is on.
 */
#include "ZavRiloShapeSingleTransformFaceOpe.h"

#include <algorithm>
#include <array>

#include "MoveTraces.h"
#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"

using Front = ZavRiloShapeSingleTransformFaceOpe;
using Impl = ZavRiloShapeSingleTransformFaceImpl;
using FaceList = ZavfynTransformFaceInputFaceList;
using CellList = ZavfynTransformFaceInputCellList;

static constexpr int TraceNumber = TraceNumbers::TransformFace;

// The metaclass is built on the first call and lives until the program ends. Its second argument
// links it to the metaclass of ZavRiloShapeOperator, so the two must stay in step with the base
// class.
ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeSingleTransformFaceOpe",
                                          &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleTransformFace;
}

// The static_cast is not checked at run time; it holds because the creation functions below
// instantiate ZavCreateRiloShape with Front and Impl as a pair. Callers in this file still test
// the result for null before they use it.
Impl* Front::GetImpl() const {
  auto* implementation = static_cast<Impl*>(RequireExtensible());
  if (!implementation) ZavHoxnull();
  return implementation;
}

// The options of the operator; those of nobody without implementation.
static ZavfynTransformFaceContext::Options& OptionsOf(const Front& front) {
  // Gives setters and getters something to write to and read from, so they need no null test of
  // their own. It is one object per thread, not one per call: a value written through it stays
  // there for later calls on the same thread.
  static thread_local ZavfynTransformFaceContext::Options nobody;
  Impl* implementation = front.GetImpl();
  return implementation ? implementation->GetTransformContext().options : nobody;
}

// Without an implementation the call does nothing.
void Front::SetMathTransformation(const ZavMathTransformation& transformation, const ZavfynRevolPrismData& data) {
  if (Impl* implementation = GetImpl()) implementation->SetMathTransformation(transformation, data);
}

// --- What changes -----------------------------------------------------------------------------------------------

void Front::AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                      const ZavfynRevolPrismData& data, ZavPersistentBody* upToBody) {
  Impl* implementation = GetImpl();
  if (!implementation) return;
  // The record comes back by reference and is filled in place. A transformation also registers the
  // faces as input to modify, which the surface and skin results further down do not do.
  FaceList& list = implementation->GetTransformContext().RecordFaces(faces, FaceList::Transformation);
  list.transformation = transformation;
  list.revolPrism = data;
  list.upToBody = upToBody;
  implementation->AddInputFacesToModify(faces);
}

// Common start of the edge and vertex requests: dimension is 1 for edges and 0 for vertices. Curve
// and point are cleared here so that afterwards a record holds at most the one its caller sets: a
// transformation leaves both empty, an edge result sets the curve, a vertex result the point.
// Returns null without implementation, and callers must then stop.
static CellList* RecordCells(const Front& front, const ZavListPtrZavCell& cells, int dimension, CellList::Kind kind) {
  Impl* implementation = front.GetImpl();
  if (!implementation) return nullptr;
  CellList& list = implementation->GetTransformContext().RecordCells(cells, dimension);
  list.kind = kind;
  list.curve = nullptr;
  list.point.reset();
  return &list;
}

void Front::AppendOtherTransformation(const ZavListPtrZavEdge& edges, const ZavMathTransformation& transformation,
                                      const ZavfynRevolPrismData& data, ZavPersistentBody* upToBody) {
  CellList* list = RecordCells(*this, ZavListPtrZavCell(edges), 1, CellList::Transformation);
  if (!list) return;
  list->transformation = transformation, list->revolPrism = data, list->upToBody = upToBody;
  // GetImpl needs no test here, since RecordCells returns a record only if there is an
  // implementation.
  GetImpl()->AddInputEdgesToModify(edges);
}

void Front::AppendOtherTransformation(const ZavListPtrZavVertex& vertices, const ZavMathTransformation& transformation,
                                      const ZavfynRevolPrismData& data, ZavPersistentBody* upToBody) {
  // An up-to body is accepted for faces and edges but refused for vertices. The test comes first,
  // so nothing has been recorded when it throws.
  if (upToBody) ZAV_THROW(InvalidInputData);
  CellList* list = RecordCells(*this, ZavListPtrZavCell(vertices), 0, CellList::Transformation);
  if (!list) return;
  list->transformation = transformation, list->revolPrism = data;
  GetImpl()->AddInputVerticesToModify(vertices);
}

void Front::AppendEdgeCurveResult(const ZavListPtrZavEdge& edges, ZavCurve* curve, const ZavCrvLimits* limits,
                                  short orientation) {
  // Both pointers are mandatory, and limits is dereferenced below. A missing curve is thus an
  // error, whereas a missing surface or skin makes the matching face methods return without a
  // record.
  if (!curve || !limits) ZAV_THROW(InternalOperator);
  CellList* list = RecordCells(*this, ZavListPtrZavCell(edges), 1, CellList::Result);
  if (list) list->curve = curve, list->limits = *limits, list->orientation = orientation;
}

void Front::AppendPointResult(ZavVertex* vertex, const ZavMathPoint& point) {
  if (!vertex) ZAV_THROW(InternalOperator);
  // The braces make a list of one cell out of the vertex.
  if (CellList* list = RecordCells(*this, {vertex}, 0, CellList::Result)) list->point = point;
}

// Those of a plane lie infinitely far away.
static ZavSurLimits WithinModel(const ZavSurLimits& limits, const ZavGeoFactory& factory) {
  std::array<double, 4> ends{};
  limits.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  for (double& end : ends) end = std::clamp(end, -factory.GetLength(), factory.GetLength());
  return {ends[0], ends[1], ends[2], ends[3]};
}

void Front::AppendSurfaceResult(const ZavListPtrZavFace& faces, ZavSurface* surface, const ZavSurLimits& limits,
                                short orientation) {
  Impl* implementation = GetImpl();
  if (!implementation || !surface) return;
  FaceList& list = implementation->GetTransformContext().RecordFaces(faces, FaceList::Surface);
  list.surface = surface, list.limits = WithinModel(limits, *GetFactory()), list.orientation = orientation;
}

void Front::AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin, const ZavListPtrZavFace& skinFaces,
                             const ZavHoxJournalList* journal) {
  Impl* implementation = GetImpl();
  if (!implementation || !skin) return;
  FaceList& list = implementation->GetTransformContext().RecordFaces(faces, FaceList::Skin);
  list.skin = skin;
  list.skinFaces = skinFaces;
  // The record owns its own journal, filled by Duplicate, so it does not hold on to the caller's
  // pointer. Without a journal, the assignment drops one that the record may have held.
  list.journal = journal ? std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration()) : nullptr;
  if (journal) journal->Duplicate(list.journal.get());
}

void Front::AppendSkinResult(const ZavListPtrZavFace& faces, ZavPersistentBody* skin,
                             const ZavListPtrZavFace& skinFaces, const ZavHoxJournalList* journal) {
  // A null persistent body is passed on as a null skin, which the other overload ignores.
  AppendSkinResult(faces, skin ? skin->GetBody() : nullptr, skinFaces, journal);
}

// Returns 0 if the data was recorded, and 1 if there is no implementation or the context refused
// it.
int Front::AppendAdditionalData(const ZavListPtrZavCell& cells, const std::vector<int>& data) {
  Impl* implementation = GetImpl();
  return implementation && implementation->GetTransformContext().RecordAdditionalData(cells, data) ? 0 : 1;
}

// --- Copies and pastes ------------------------------------------------------------------------------------------

void Front::SetNbDuplicatedInstances(int count, bool drepPattern) {
  auto& options = OptionsOf(*this);
  options.duplicateMode = true, options.nbInstances = count, options.drepPattern = drepPattern;
  MoveTraces::Copies(count);
}
void Front::SetCloningMode(bool cloning) {
  OptionsOf(*this).cloningMode = cloning;
  MoveTraces::Cloning(cloning);
}

void Front::SetFixedBodyForPasteMode(ZavBody* body) {
  Impl* implementation = GetImpl();
  if (!implementation) return;
  // A fixed body from an earlier call gives up its place among the inputs before the new one is
  // appended. Its slot is overwritten with the operator's own input body: a former body at
  // position 3 leaves that body in slot 3. Position 1 is never overwritten.
  if (const int former = implementation->GetInputPersistentBodies().Locate(OptionsOf(*this).fixedBody); former > 1)
    implementation->ReplaceInputPersistentBody(former, implementation->GetInputPersistentBody());  // it is none now
  // Onto itself would be onto nothing else.
  ZavPersistentBody* fixed = body ? implementation->AppendInputBody(body) : nullptr;
  // Null is a valid argument and leads to paste mode without a fixed body. Only a given body for
  // which AppendInputBody returns nothing is an error.
  if (body && !fixed) ZAV_THROW(InvalidInputData);
  SetFixedPersistentBodyForPasteMode(fixed);
}
// Paste mode goes on even if body is null; the trace then says NULL. Unlike
// SetFixedBodyForPasteMode, this stores the pointer without adding the body to the inputs.
void Front::SetFixedPersistentBodyForPasteMode(ZavPersistentBody* body) {
  auto& options = OptionsOf(*this);
  options.pasteMode = true, options.fixedBody = body;
  const std::string name = body && body->GetBody() ? "tag " + std::to_string(body->GetBody()->GetTag()) : "NULL";
  FYNTraceLevelN(TraceNumber, 3, "Paste Mode : Fixed Body " + name);
}
void Front::SetExplicitPasteType(int type) {
  OptionsOf(*this).pasteType = type;
  MoveTraces::PasteType(type);
}
void Front::SetTryToCloseForPasteMode(bool close) {
  OptionsOf(*this).tryToCloseForPasteMode = close;
  MoveTraces::TryToClose(close);
}
void Front::SetInputForInstances(const std::vector<ZavMathTransformation>& transformations,
                                 const std::vector<int>& numbers) {
  // The two lists run in parallel, one number for each transformation, so differing sizes are
  // refused before anything is stored.
  if (transformations.size() != numbers.size()) ZAV_THROW(InvalidInputData);
  auto& options = OptionsOf(*this);
  options.instanceTransformations = transformations, options.instanceNumbers = numbers;
  // The count follows from the list only if paste mode is already on, so the fixed body has to be
  // set first: three numbers then give nbInstances 3. Outside paste mode, or with empty lists, the
  // lists are stored but count and duplicate mode stay as they were. The current drepPattern is
  // handed back so that it survives the call.
  if (options.pasteMode && !numbers.empty())
    SetNbDuplicatedInstances(static_cast<int>(numbers.size()), options.drepPattern);
}

// --- Options ----------------------------------------------------------------------------------------------------

void Front::SetIsoTopologicalBuildOnly(bool only) {
  OptionsOf(*this).isoTopologicalBuildOnly = only;
}
void Front::SetPowerClosedMode(bool closed) {
  OptionsOf(*this).powerClosedMode = closed;
}
void Front::SetPatternPowerClosedMode(bool closed) {
  auto& options = OptionsOf(*this);
  options.patternPowerClosedMode = closed;
  // Switching the pattern mode on switches the general mode on too, but switching it off leaves
  // the general mode alone: after true and then false, powerClosedMode is still true.
  options.powerClosedMode |= closed;
}
void Front::SetIntersectionSolving(bool solve) {
  OptionsOf(*this).intersectionSolving = solve;
}
void Front::SetTrustMatterSideMode(bool trust) {
  OptionsOf(*this).trustMatterSideMode = trust;
}
void Front::SetAlwaysWallForSmoothContact(bool wall) {
  OptionsOf(*this).alwaysWallForSmoothContact = wall;
}
void Front::SetNeedLaydownInitMode(bool need) {
  OptionsOf(*this).needLaydownInitMode = need;
}
void Front::SetFromNonManifoldLump(bool from) {
  OptionsOf(*this).fromNonManifoldLump = from;
}
// Works one way only: there is no argument to turn the option off with.
void Front::SetHasToReplicate() {
  OptionsOf(*this).hasToReplicate = true;
}
void Front::SetPBodyToExtrapolateForRefPattern(ZavPersistentBody* body) {
  OptionsOf(*this).bodyToExtrapolateForReference = body;
}
// Each call replaces the previous list instead of adding to it.
void Front::SetToKeepPCellList(const ZavListPtrZavPersistentCell& cells) {
  OptionsOf(*this).cellsToKeep = cells;
}

// --- After a run ------------------------------------------------------------------------------------------------

void Front::ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const {
  if (const Impl* implementation = GetImpl()) implementation->ComputeTransformedDomainList(domains);
}

// copiesArePattern wins over noDRepPattern, so Complete is returned even if both are set. The
// drepPattern asked for in SetNbDuplicatedInstances is not looked at.
ZavRiloShapeDRepPatternLevel Front::GetSingleDRepPatternLevel() const {
  if (OptionsOf(*this).copiesArePattern) return ZavRiloShapeDRepPatternLevel_Complete;
  return OptionsOf(*this).noDRepPattern ? ZavRiloShapeDRepPatternLevel_None : ZavRiloShapeDRepPatternLevel_Possible;
}

void Front::GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas, ZavListPtrZavCell& cells) const {
  Impl* implementation = GetImpl();
  if (!implementation) return;
  implementation->GetListOfMovingCellAreaOnInput(areas);
  // Flattens the areas into one list without duplicates: areas {a, b} and {b, c} add a, b and c
  // once each. Cells already in the caller's list stay.
  for (const ZavListPtrZavCell& area : areas) cells.AppendIfAbsent(area);
}

void Front::GetExtrapolatedPersistentBodies(ZavListPtrZavPersistentBody& bodies) const {
  // Appends to the caller's list, which is not emptied first.
  if (const Impl* implementation = GetImpl()) bodies.Append(implementation->GetTransformContext().extrapolatedBodies);
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavCreateRiloShapeSingleTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                                const ZavMathTransformation& transformation,
                                                                ZavRiloInfra* infra,
                                                                const ZavfynRevolPrismData& revolPrism) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra, faces, transformation, revolPrism);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body, const ZavListPtrZavFace& faces,
                                                                const ZavMathTransformation& transformation,
                                                                const ZavfynRevolPrismData& revolPrism) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, faces, transformation, revolPrism);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavPersistentBody* body, ZavPersistentBody* fixedBody,
                                                                const ZavMathTransformation& transformation,
                                                                ZavRiloInfra* infra, int pasteType) {
  // A paste moves the body as a whole, so the face list is empty and the revolution data is
  // default. The fixed body can only be set on an existing front, hence the null test before the
  // setters.
  auto front = ZavCreateRiloShape<Front, Impl>(0, factory, data, body, infra, ZavListPtrZavFace(), transformation,
                                               ZavfynRevolPrismData());
  if (!front) return nullptr;
  front->SetFixedPersistentBodyForPasteMode(fixedBody);
  front->SetExplicitPasteType(pasteType);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body, ZavBody* fixedBody,
                                                                const ZavMathTransformation& transformation,
                                                                int pasteType) {
  auto front = ZavCreateRiloShape<Front, Impl>(0, factory, data, body, ZavListPtrZavFace(), transformation,
                                               ZavfynRevolPrismData());
  if (!front) return nullptr;
  // Goes through the ZavBody setter, which also appends the fixed body to the operator's inputs;
  // the variant for persistent bodies above only stores its pointer.
  front->SetFixedBodyForPasteMode(fixedBody);
  front->SetExplicitPasteType(pasteType);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body, ZavBody* fixedBody,
                                                                const std::vector<ZavMathTransformation>& instances,
                                                                const std::vector<int>& numbers, int pasteType) {
  // Starts from a default transformation, as the places come from instances. The paste creation
  // must run first: it turns paste mode on, and only then does SetInputForInstances derive the
  // number of copies. Lists of unequal size throw there, and the unique_ptr then releases the new
  // front.
  auto front =
      ZavCreateRiloShapeSingleTransformFaceOpe(factory, data, body, fixedBody, ZavMathTransformation(), pasteType);
  if (front) front->SetInputForInstances(instances, numbers);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleTransformFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body, ZavBody* fixedBody,
                                                                const ZavListPtrZavMathTransformation& instances,
                                                                const ZavListValShort& numbers, int pasteType) {
  std::vector<ZavMathTransformation> places;
  for (const ZavMathTransformation* place : instances) {
    // The list holds pointers, and a null one is refused before any operator is created. The
    // places are copied by value, and the short numbers widened to int, to suit the vector
    // overload, which does the rest.
    if (!place) ZAV_THROW(InvalidInputData);
    places.push_back(*place);
  }
  return ZavCreateRiloShapeSingleTransformFaceOpe(factory, data, body, fixedBody, places,
                                                  std::vector<int>(numbers.begin(), numbers.end()), pasteType);
}
