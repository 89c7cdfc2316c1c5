/*
 * Erases selected faces, edges, vertices and manifolds by giving each domain that holds some of
 * them a son with its local share. When volumes are to be joined, a single son works on the whole
 * body instead. FillSpecificInputDataWithCellManifoldData first settles the selection,
 * ReplicateParam extends it by images, and CreateSingleOperators distributes the result. Closure,
 * change of dimension and faces left over are gathered from the sons afterwards, while the record
 * is written from the lists kept for replay.
 */
#include "ZavRiloShapeEraseFaceImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavGivenValues.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSelectFacesThroughOperator.h"
#include "ZavRiloShapeSingleEraseFaceOpe.h"
#include "ZavRiloShapeSingleJoinVolumesOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynInputs.h"
#include "ZavfynUtilDebug.h"

ZavRiloShapeEraseFaceImpl::ZavRiloShapeEraseFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                                     ZavSoftwareConfiguration* configuration,
                                                     const ZavListPtrZavFace& faces)
    : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration), options(*factory) {
  SetInputFacesToModify(faces);
}

ZavRiloShapeEraseFaceImpl::ZavRiloShapeEraseFaceImpl(ZavGeoFactory* factory, const Bodies& bodies,
                                                     ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                                                     const ZavListPtrZavFace& faces)
    : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration, infra), options(*factory) {
  SetInputFacesToModify(faces);
}

void ZavRiloShapeEraseFaceImpl::CheckGivenValues() {
  ZavRiloShapeModifyFaceImpl::CheckGivenValues();
  ZavListPtrZavCell selected;
  GetSelectedCells(selected);
  if (selected.IsEmpty()) ZavRefuseInput("There is nothing to erase.", {});
  // Either option lifts this refusal. It does not concern a wall that is selected together with an
  // ordinary face, an edge, a vertex or a manifold.
  if (!options.allowDimensionChange && !options.allowPartialErase && ErasesWallsAlone())
    ZavRefuseInput("Volumes would become one, which has to be allowed.", selected);
}

// What is erased is settled in the first run.
void ZavRiloShapeEraseFaceImpl::FillSpecificInputDataWithCellManifoldData() {
  // Round ends have to join the faces before the list below is filled, or they would not be
  // replicated with them.
  if (!_FacesToModify.IsEmpty()) _FacesToModify.Append(ZavRoundEndsOf(GetInputBodyWithCheck(), _FacesToModify, false));
  // ReplicateParam addresses this list by index, counted from 1: faces come first, then edges,
  // then vertices. With three faces and two edges, index 4 is the first edge.
  _Replicable = GetFacesToModify();
  _Replicable.Append(GetInputEdgesToModify());
  _Replicable.Append(GetInputVerticesToModify());
  _JoinsVolumes = MayJoinVolumes();
  // Joining works on the whole body, so the domains must not be split; CreateSingleOperators then
  // takes the first one as the whole.
  SetNoSplitInDomains(_JoinsVolumes);
}

// Whether only walls between volumes are to go.
bool ZavRiloShapeEraseFaceImpl::ErasesWallsAlone() const {
  if (GetFacesToModify().IsEmpty() || !GetInputEdgesToModify().IsEmpty() || !GetInputVerticesToModify().IsEmpty() ||
      !options.manifolds.IsEmpty() || !IsOnlyOneInputBody())
    return false;
  ZavListPtrZavFace walls;
  // For a manifold body the list of walls stays empty, so the selected faces remain in the
  // difference and the answer is no.
  if (IsNonManifold()) ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(GetInputBody(), walls);
  return GetFacesToModify().Difference(walls).IsEmpty();
}

// Whether all faces of a volume are to go that touches no other one.
bool ZavRiloShapeEraseFaceImpl::ErasesVolumes() const {
  if (IsNonManifold()) return false;
  ZavListPtrZavCell volumes;
  GetInputBody()->GetAllCells(3, volumes);
  // One complete volume is enough. A box counts only when all six faces are selected, with five it
  // does not.
  return std::any_of(volumes.begin(), volumes.end(), [&](ZavCell* volume) {
    ZavListPtrZavCell faces;
    volume->GetCells(2, faces);
    return faces.Difference(ZavListPtrZavCell(GetFacesToModify())).IsEmpty();
  });
}

// Rounds and bevels go from all instances, on both sides of a wall. A whole instance goes alone.
bool ZavRiloShapeEraseFaceImpl::NeedPatternReplicator() const {
  // Each selected face has to be a ribbon: if two of three are, the counts differ and nothing is
  // replicated.
  const ZavListPtrZavFace faces = GetFacesToModify();
  const ZavBody* body = GetInputBody();
  return !faces.IsEmpty() && body &&
         ZavRiloBoneUtilities::GetRibbons(body->GetLiveBody(), faces).Size() == faces.Size();
}

bool ZavRiloShapeEraseFaceImpl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  if (navigator.IsOffsetNavigator() && navigator.HasWholeSkin(GetInputFacesToModify())) return false;  // fills a hollow
  ZavListPtrZavCell images;
  navigator.ReplicateCells(ZavListPtrZavCell{_Replicable[i]}, images);
  // Only images that are not listed yet count. A pattern that leads back to its start therefore
  // ends with false instead of reporting the same cells again.
  images.Remove(_Replicable);
  for (ZavCell* image : images) {
    // Each image goes into the list of its own kind, because the sons are supplied from these
    // lists and not from _Replicable.
    if (ZavFace* face = image->GetAsFace()) _FacesToModify.AppendIfAbsent(face);
    if (ZavEdge* edge = image->GetAsEdge()) AddInputEdgesToModify({edge});
    if (ZavVertex* vertex = image->GetAsVertex()) AddInputVerticesToModify({vertex});
  }
  StoreImagesOnOtherBodies(images);
  _Replicable.Append(images);
  return !images.IsEmpty();
}

// --- One erase for each domain ----------------------------------------------------------------------------------

ZavListPtr<ZavRiloShapeSingleEraseFaceOpe> ZavRiloShapeEraseFaceImpl::GetSons() const {
  ZavListPtr<ZavRiloShapeSingleEraseFaceOpe> sons;
  // Skips domains that have no operator because nothing on them is selected, and also the son that
  // joins volumes, which is of another type.
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (ZavRiloShapeOperator* op = GetSingleOperator(i); op && op->CastToSingleEraseFaceOpe())
      sons.Append(op->CastToSingleEraseFaceOpe());
  return sons;
}

void ZavRiloShapeEraseFaceImpl::CreateSingleOperators() {
  if (_JoinsVolumes) {
    // One son gets all faces to erase, and no other is created.
    ZavPersistentBody* whole = GetSingleInputPBodyWithLiveCheck(1);
    const ZavTopData data = CreateTopDataForSon();
    return AppendInteface(
        ZavCreateRiloShapeSingleJoinVolumesOpe(GetFactory(), &data, whole, GetFacesToModify(), GetLiveInfra()), whole);
  }
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    // A statement of its own, since the arguments of one call are evaluated in no fixed order and
    // CreateSon fetches the same part with the live check.
    auto son = CreateSon(i);
    AppendInteface(std::move(son), GetSingleInputPBodyWithoutLiveCheck(i));
  }
}

// Null when nothing on the domain is selected.
std::unique_ptr<ZavRiloShapeSingleEraseFaceOpe> ZavRiloShapeEraseFaceImpl::CreateSon(int i) {
  // Fetched without the live check for now, as it is not yet known whether this domain needs a son
  // at all.
  ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;
  GetLocalListOfFacesToModify(part, faces);
  GetLocalListOfEdgesToModify(part, edges);
  GetLocalListOfVerticesToModify(part, vertices);
  ZavRiloShapeEraseOptions local = options;
  local.manifolds.RemoveAll();
  for (ZavManifold* manifold : options.manifolds) {
    ZavListPtrZavFace held;
    ZavRiloShapeUtilities::GetFaces({manifold}, held);
    // A manifold belongs to this domain only if its faces lie inside the part. These faces are
    // then erased with the others, so a manifold alone is enough to get a son.
    if (held.IsEmpty() || !ZavRiloShapeUtilities::IsInside(held, part->GetBody())) continue;
    local.manifolds.Append(manifold);
    faces.AppendIfAbsent(held);
  }
  if (faces.IsEmpty() && edges.IsEmpty() && vertices.IsEmpty()) return nullptr;

  // From here on a son is certain, so the part is fetched again, this time with the live check.
  part = GetSingleInputPBodyWithLiveCheck(i);
  const ZavTopData data = CreateTopDataForSon();
  auto son = ZavCreateRiloShapeSingleEraseFaceOpe(GetFactory(), &data, part, faces, &GetLiveInfra());
  if (!son) ZAV_THROW(InvalidInternalData);
  son->SetOptions(local);
  son->SetEdgeToEraseList(edges);
  son->SetVertexToEraseList(vertices);
  if (!IsFromNonManifoldLump(i)) return son;
  // A wall that two volumes share does not close like other faces.
  son->SetFromNonManifoldLump(true);
  ZavListPtrZavFace walls;
  ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(GetInputBody(), walls);
  ZavListPtrZavPersistentFace identities;
  // Identities are looked up only if a shared wall is among the faces of this domain; otherwise
  // the son gets an empty list.
  if (!walls.Intersection(faces).IsEmpty()) GetLiveInfra().GetListOfPersistentFacesInContainer(walls, part, identities);
  son->AppendNonManifoldFaces(identities);
  return son;
}

// All sons have to succeed. Without erasing sons, as after joining volumes, the answer is true.
bool ZavRiloShapeEraseFaceImpl::GetClosureSuccess() const {
  const auto sons = GetSons();
  return std::all_of(sons.begin(), sons.end(), [](const auto* son) { return son->GetClosureSuccess(); });
}

// One son is enough here, and without erasing sons the answer is false.
bool ZavRiloShapeEraseFaceImpl::GetDimensionChanged() const {
  const auto sons = GetSons();
  return std::any_of(sons.begin(), sons.end(), [](const auto* son) { return son->GetDimensionChanged(); });
}

ZavListPtrZavFace ZavRiloShapeEraseFaceImpl::GetNotErasedFaces() const {
  ZavListPtrZavFace faces;
  for (const ZavRiloShapeSingleEraseFaceOpe* son : GetSons()) son->GetNotErasedFaces(faces);
  return faces;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* ZavRiloShapeEraseFaceImpl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeEraseFace;
}

void ZavRiloShapeEraseFaceImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

// Reading and writing share these calls, so their order and the version tests are the format.
// Version 2 has neither edges and vertices nor the other inputs; version 3 adds the other inputs
// and version 5 the edges and vertices.
void ZavRiloShapeEraseFaceImpl::Inputs::Exchange(ZavOperatorRecord& record) {
  ExchangeFaces(record, record.Before(6));
  ExchangeClosure(record, record.GetVersion() == 2 || record.GetVersion() == 3, record.Since(4));
  if (record.Since(5)) record.Objects(edges), record.Objects(vertices);
  ExchangeOptions(record, 2);
  if (record.Since(3)) others.Exchange(record);
}

void ZavRiloShapeEraseFaceImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  Inputs inputs(options);
  // Taken from the lists kept for replay and not from _FacesToModify, which a run extends by round
  // ends and images. A replay adds those by itself.
  inputs.faces = _InputFacesForReplay, inputs.edges = _InputEdgesForReplay, inputs.vertices = _InputVerticesForReplay;
  inputs.others = ZavRiloShapeModifyFaceInputs(*this);
  ZavWriteInputs(stream, std::move(inputs));
}

void ZavRiloShapeEraseFaceImpl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "EraseFace");
  options.DumpClosure(output, true);
  options.DumpRegularization(output);
  output << "\n";
  ZavDumpSelectedFaces(output, GetInputFacesToModify());
  output << "\n";
  ZavfynUtilDebug::DumpList(GetInputEdgesToModify(), "EdgeToEraseList", output);
  ZavfynUtilDebug::DumpList(GetInputVerticesToModify(), "VertexToEraseList", output);
  ZavfynUtilDebug::DumpList(options.manifolds, "_InputManifoldList", output);
  ZavRiloShapeModifyFaceImpl::Dump(output);
}

void ZavRiloShapeEraseFaceImpl::DumpOutput(ZavHoxOutput& output) {
  // The outcome is asked from the sons, so it tells something only once they have been created and
  // run.
  options.DumpOutcome(GetClosureSuccess(), GetDimensionChanged(), GetNotErasedFaces(), output);
  ZavRiloShapeModifyFaceImpl::DumpOutput(output);
}
