/*
 * Erases picked faces, edges and vertices from a body and decides what happens when the hole does
 * not close. Both passes lead to RunErase, which resets the state, takes off features and ribbons
 * and hands the body to Erase, where the dimension picks the way. Edges and vertices go before
 * faces, since those that cannot merge add their neighbours to _FacesToErase. EraseFaces then
 * closes the gap, or DecideAboutOpenGaps opens the body, keeps a partial result or fails. _OpenGap
 * carries a failed closure over to later iterations of the run.
 */
#include "ZavRiloShapeSingleEraseFaceImpl.h"

#include <algorithm>
#include <utility>

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavCellManifoldGroup.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynSingleModifyFaceContext.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

// The factory is dereferenced to build the options, so it must not be null.
ZavRiloShapeSingleEraseFaceImpl::ZavRiloShapeSingleEraseFaceImpl(ZavGeoFactory* factory,
                                                                 const ZavListPtrZavBody& bodies,
                                                                 ZavSoftwareConfiguration* configuration,
                                                                 const ZavListPtrZavFace& faces)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration), options(*factory) {
  SetInputFacesToModify(faces);
}

ZavRiloShapeSingleEraseFaceImpl::ZavRiloShapeSingleEraseFaceImpl(ZavGeoFactory* factory,
                                                                 const ZavListPtrZavPersistentBody& bodies,
                                                                 ZavSoftwareConfiguration* configuration,
                                                                 ZavRiloInfra& infra, const ZavListPtrZavFace& faces)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra), options(*factory) {
  SetInputFacesToModify(faces);
}

const ZavString* ZavRiloShapeSingleEraseFaceImpl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleEraseFace;
}

void ZavRiloShapeSingleEraseFaceImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

// The order of these calls is the layout of the record, so it must not change. A record of version
// 3, for instance, holds the lump and feature flags, but neither edges (since 4) nor vertices
// (since 7); those lists keep what they had.
void ZavRiloShapeSingleEraseFaceImpl::Inputs::Exchange(ZavOperatorRecord& record) {
  ExchangeFaces(record, record.Before(8));
  ExchangeClosure(record, record.GetVersion() == 5, record.Since(6));
  if (record.Since(2)) record.Flag(fromNonManifoldLump, "FromNonManifoldLump");
  if (record.Since(3)) record.Flag(hasRemovedNoFeature, "NoRemoveFeature");
  if (record.Since(4)) record.CountedObjects(edges, "NbEdges", "EdgeTag");
  if (record.Since(7)) record.Objects(vertices);
  ExchangeOptions(record, 0);
  others.ExchangeAsOptions(record);
}

void ZavRiloShapeSingleEraseFaceImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  // Takes the lists kept for replay, not the lists to modify that Dump shows.
  Inputs inputs(options);
  inputs.faces = _InputFacesForReplay, inputs.edges = _InputEdgesForReplay, inputs.vertices = _InputVerticesForReplay;
  inputs.fromNonManifoldLump = fromNonManifoldLump, inputs.hasRemovedNoFeature = HasRemovedNoFeature();
  inputs.others = ZavRiloShapeInputs(*this);
  ZavWriteInputs(stream, std::move(inputs));
}

void ZavRiloShapeSingleEraseFaceImpl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  output << "# -----------------------------\n#     SingleEraseFace          \n# -----------------------------\n\n";
  options.DumpClosure(output, false);
  output << "  _FromNonManifoldLump  = " << (fromNonManifoldLump ? "TRUE\n" : "FALSE\n");
  options.DumpRegularization(output);
  if (HasRemovedNoFeature()) output << "  _NoRemoveFeature = TRUE\n";
  if (!GetInputFacesToModify().IsEmpty())
    ZavfynUtilDebug::DumpList(GetInputFacesToModify(), "_InputFacesToModify", output);
  ZavfynUtilDebug::DumpList(GetInputEdgesToModify(), "EdgeToEraseList", output);
  ZavfynUtilDebug::DumpList(GetInputVerticesToModify(), "VertexToEraseList", output);
  ZavfynUtilDebug::DumpList(options.manifolds, "_InputManifoldList", output);
  output << "\n";
}

void ZavRiloShapeSingleEraseFaceImpl::DumpOutput(ZavHoxOutput& output) {
  options.DumpOutcome(GetClosureSuccess(), GetDimensionChanged(), GetNotErasedFaces(), output);
  ZavRiloShapeSingleModifyFaceImpl::DumpOutput(output);
}

// --- Run --------------------------------------------------------------------------------------------------------

static constexpr const char* CannotClose = "TopOpInDirectEditEraseOpe_ERR_8805";
static constexpr int TraceNumber = TraceNumbers::EraseFace;

// Gives 0, as for success, when the erase does not belong in this pass; the flag then leaves the
// work to RunAllPassZavRiloShapeOperator.
int ZavRiloShapeSingleEraseFaceImpl::RunFirstPassSpecificPart() {
  _ErasedInFirstPass = ErasesInFirstPass();
  return _ErasedInFirstPass ? RunErase() : 0;
}

int ZavRiloShapeSingleEraseFaceImpl::RunAllPassZavRiloShapeOperator() {
  // Reading the flag also clears it, so the result of the first pass is reused once at most. If
  // that pass failed, its result is null and the erase is tried again.
  const bool isDone = std::exchange(_ErasedInFirstPass, false) && GetResultBeforeRedoFeature();
  return isDone ? 0 : RunErase();
}

int ZavRiloShapeSingleEraseFaceImpl::RunErase() {
  FYNTraceLevel1or2(TraceNumber, ErasesInFirstPass() ? 4 : 6);
  GetErasure() = {};
  _OnlyRibbons = false;
  _RibbonFaces.RemoveAll();
  // Unlike the state above, this outlives an iteration: EraseFaces need not repeat a closure that
  // already failed on the same body.
  if (GetNumOfIterationInThisRun() == 1) _OpenGap = {};
  _FacesToErase = GetPersistentFacesToModify();

  ZavRiloInfra& infra = GetLiveInfra();
  // Only an error from before the first iteration counts as foreign and is kept. In later
  // iterations it may stem from an earlier try, so success wipes it.
  const bool hadError = infra.GetLastError() && GetNumOfIterationInThisRun() == 1;
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  // Has to be asked before the removals below, as they replace body.
  const bool haveComeOff = !_FacesToErase.IsEmpty() && Represent(_FacesToErase, body).IsEmpty();
  if (options.closureMode != ZavRiloShapeEraseOptions::NoClosure) {
    body = RemoveNamedFeatures(body);
    if (!body) return infra.SetLastError(CannotErase, ZavListPtrZavCell(GetFacesToModify())), 1;
    body = RemoveSelectedRibbons(body);
  }
  ZavPersistentBody* result = Erase(body);
  // Ribbons come off as if they were to return: without the round in it, the corner of a thin wall may stick out.
  if (result && (IsStraight() || _OnlyRibbons || haveComeOff) &&
      ChangeReport(*GetInputBody(), *result->GetBody()).IsSpoilt()) {
    // With a null result the error stays and the run returns 1.
    infra.SetLastError(CannotErase, ZavListPtrZavCell(GetFacesToModify()));
    result = nullptr;
  }
  if (result) ForgetErasedRibbons();
  // Steps that failed on the way, and were not needed after all, are not the caller's business.
  if (result && !hadError) infra.CleanLastError();
  // Set even when null, as RunAllPassZavRiloShapeOperator tests it to see whether the first pass
  // succeeded.
  SetResultBeforeRedoFeature(result);
  FYNTraceLevel1or2(TraceNumber, ErasesInFirstPass() ? 5 : 7);
  return result ? 0 : 1;
}

ZavRiloShapeSingleEraseFaceImpl::Faces ZavRiloShapeSingleEraseFaceImpl::Represent(
    const ZavListPtrZavPersistentFace& faces, ZavPersistentBody* body) const {
  // Stays empty when none of the faces is left in that body, which is how RunErase sees that they
  // have come off.
  Faces here;
  GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(faces, body, here);
  return here;
}

ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::Erase(ZavPersistentBody* body) {
  // Must come first, as the steps below read _Dimension. EraseEdgesAndVertices may also replace
  // body through its reference, so the faces are erased from the updated one.
  _Dimension = body->GetBody()->GetHighestDimension();
  if (_Dimension < 2) return EraseInWires(body);
  if (!EraseEdgesAndVertices(body)) return nullptr;
  return options.keepBoundaries ? EraseWithBoundaries(body) : EraseFaces(body);
}

// A vertex takes the edges along that it cannot merge.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::EraseInWires(ZavPersistentBody* body) {
  ZavPersistentBody* merged = MergeAcross(body, {}, GetVerticesHere(body));
  if (merged) body = merged;
  // Asked after the merge, on the new body. Vertices that merely part the halves of a closed curve
  // are left out; if no others remain, hasNoCorner makes an unchanged body a success.
  const ZavListPtrZavVertex vertices = GetCornersHere(body);
  const bool hasNoCorner = vertices.IsEmpty() && !GetVerticesHere(body).IsEmpty();
  ZavListPtrZavCell gone = GetEdgesHere(body), cells;
  gone.Append(vertices);
  ZavListPtrZavEdge around;
  ZavRiloShapeUtilities::GetAdjacentEdges(ZavListPtrZavCell(vertices), body->GetBody(), around);
  gone.Append(around);
  // Only cells of the highest dimension are weighed. In a wire of edges A, B and C, an unmerged
  // corner between A and B puts both into gone, and C alone is extracted. With just A and B
  // nothing is kept, and the body becomes empty.
  body->GetBody()->GetAllCells(_Dimension, cells);
  const ZavListPtrZavCell kept = cells.Difference(gone);
  if (kept.Size() == cells.Size()) {
    if (!merged && !hasNoCorner) ZAV_THROW(InvalidInternalData);
    return body;
  }
  return kept.IsEmpty() ? CreateEmptyBody() : GetPersistentCellInfra()->CreateExtractPersistentBody(body, kept);
}

// The rest of a skin, with a wire around each area that went. Volumes have no such boundaries.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::EraseWithBoundaries(ZavPersistentBody* body) {
  if (_Dimension != 2) return nullptr;
  ZavfynPersistentContext* context = &GetSingleModifyContext();
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  const Faces faces = Represent(_FacesToErase, body);
  ZavListPtrZavPersistentBody parts;
  // Skipped when all faces go, as no skin would remain. A skin of 5 faces that loses 2 which do
  // not touch gives 3 parts: the other 3 faces, and the wires of each area.
  if (body->GetBody()->GetNbCells(2) > faces.Size())
    parts.Append(ZavfynModifyFaceUtil::CallRemoveFacesInShell(body, faces, context));
  std::vector<Faces> areas;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(faces, areas);
  for (const Faces& area : areas) {
    ZavPersistentBody* taken = infra.CreateExtractPersistentBody(body, ZavListPtrZavCell(area));
    parts.Append(ZavfynModifyFaceUtil::ComputeBoundingWires(taken, context));
  }
  parts.RemoveNulls();
  // Lists count from 1. No part at all is a failure, and a single one needs no merge.
  return parts.Size() < 2 ? (parts.IsEmpty() ? nullptr : parts[1])
                          : infra.CreateNewPersistentBodyByMergingPersistentBodyList(parts);
}

bool ZavRiloShapeSingleEraseFaceImpl::TouchesThread() const {
  const ZavLiveBody* live = GetLiveBodyHox();
  if (!live) return false;
  // One face in a thread group is enough. Faces that were only added to _FacesToErase on behalf of
  // edges or vertices are not looked at.
  for (const ZavFace* face : GetFacesToModify()) {
    const ZavCellManifold* manifold = live->GetCellManifold(face);
    ZavListPtrZavCellManifoldGroup threads;
    if (manifold)
      live->GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetDRepGroupThreadLayer(), manifold, threads);
    if (!threads.IsEmpty()) return true;
  }
  return false;
}

ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::EraseFaces(ZavPersistentBody* body) {
  ZavPersistentBody* result = body;
  Faces open;
  if (options.closureMode == ZavRiloShapeEraseOptions::NoClosure ||
      (fromNonManifoldLump && !nonManifoldFaces.IsEmpty())) {
    // Nothing is to be closed here, so all faces count as open and the decision below deals with
    // them.
    open = Represent(_FacesToErase, body);
  } else {
    if (ZavPersistentBody* closed = GetStayingBevels().IsEmpty() ? nullptr : CloseGapOfInput()) {
      result = closed;
    } else if (body != _OpenGap.body) {
      Closure closure = Closure::Done;
      result = CloseGap(body, open, closure);
      // Kept with the body it belongs to, as comparing that body later tells whether the failure
      // still applies.
      if (closure != Closure::Done) _OpenGap = {body, result, open, closure == Closure::Crossing};
    }
    if (body == _OpenGap.body) result = _OpenGap.result, open = _OpenGap.faces;
    // Last resort for a gap that is still open: the same closure on the input, with its ribbons
    // on.
    if (ZavPersistentBody* closed = open.IsEmpty() ? nullptr : CloseGapOfInput()) result = closed, open.RemoveAll();
  }

  if (open.IsEmpty()) {
    // Losing a domain does not count as closing: 2 before and 1 after gives false.
    GetErasure().isClosed = result->GetBody()->GetNbDomains() >= body->GetBody()->GetNbDomains();
  } else {
    // The order matters: AskForRibbonsBeside comes last, so the request is made only when all the
    // other conditions hold.
    const bool startsOver = body == _OpenGap.body && !_OnlyRibbons && !IsStraight() &&
                            GetNumOfIterationInThisRun() == 1 &&
                            Reaches("EraseLateral", ZavRiloEraseLevel_RibbonsBeside) && AskForRibbonsBeside();
    result = DecideAboutOpenGaps(body, result, open, startsOver);
  }
  if (result && TouchesThread()) GetLiveInfra().SetLastWarning("TopOpInWarningThreadGroupImpactEraseOpe_WNG_8443");
  return result;
}

// Whether flat neighbours run on past the gap for ever, however far they grow: then none of them is in the way of
// others.
static bool NeverClose(const ZavBody& body, const ZavListPtrZavFace& gap) {
  const auto normalOf = [&](const ZavFace* face) {
    ZavMathVector normal;
    body.GetOutwardNormal(face, face->GetInnerParam(), normal);
    return normal;
  };
  // A plain sum, not a unit vector. Opposite faces cancel out, and then any flat neighbour passes
  // the test below.
  ZavMathVector out;
  for (const ZavFace* face : gap) out += normalOf(face);
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(gap), &body, around);
  // With the top of a box as gap, out is (0, 0, 1) and a side with normal (1, 0, 0) gives 0: the
  // sides never meet. A side leaning inwards, with normal (0.8, 0, 0.6), gives 0.6 and may close
  // the gap above.
  return std::ranges::all_of(around.Difference(gap), [&](const ZavFace* face) {
    return face->GetSurface()->IsPlane() && normalOf(face).Dot(out) < 1e-9;
  });
}

// `open` are faces of the body before the closure that are still there.
ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::DecideAboutOpenGaps(ZavPersistentBody* before,
                                                                        ZavPersistentBody* closed, const Faces& open,
                                                                        bool startsOver) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  // A volume whose flat neighbours never meet may turn into a skin, even where the closure failed
  // on a crossing.
  const bool mayBecomeSkin = _Dimension == 3 && MayChangeDimension() && NeverClose(*before->GetBody(), open);
  const bool isCrossing = before == _OpenGap.body && _OpenGap.isCrossing && !mayBecomeSkin;
  if (isCrossing && !options.allowPartialErase) {
    infra.SetLastError(CannotClose, ZavListPtrZavCell(open));
    return nullptr;
  }
  ZavListPtrZavPersistentFace identities;
  // The open faces belong to the body before the closure. Their identities are needed to find them
  // again in the closed body and in the input.
  infra.GetListOfPersistentFacesInContainer(open, before, identities);
  const bool mayOpen = !isCrossing && (!startsOver || Reaches("EraseFace", ZavRiloEraseLevel_HolesBesideRibbons));
  if (mayOpen && options.closureMode != ZavRiloShapeEraseOptions::OnlyClosure &&
      (_Dimension != 3 || MayChangeDimension())) {
    ZavPersistentBody* rest = TakeOutOfShell(closed, Represent(identities, closed));
    // TakeOutOfShell may return the body untouched; then it is still a volume.
    GetErasure().hasOtherDimension = _Dimension == 3 && rest != closed;
    return rest;
  }
  // While a new start is pending, no partial result is given and the erase fails instead.
  // Otherwise a closure that got nowhere returns the body unchanged, with all its faces listed as
  // left.
  if (options.allowPartialErase && !startsOver) {
    GetErasure().left = Represent(identities, GetInputPersistentBody());
    GetErasure().isClosed = true;
    return closed;
  }
  infra.SetLastError(CannotErase, ZavListPtrZavCell(open));
  return nullptr;
}

ZavPersistentBody* ZavRiloShapeSingleEraseFaceImpl::TakeOutOfShell(ZavPersistentBody* body, const Faces& faces) {
  const Faces walls = Represent(nonManifoldFaces, body);
  // With 2 walls of which only 1 is to go, the difference is not empty and the removal goes ahead.
  if (!walls.IsEmpty() && walls.Difference(faces).IsEmpty()) return body;  // the volume on the other side keeps them
  ZavPersistentBody* rest = ZavfynModifyFaceUtil::CallRemoveFacesInShell(body, faces, &GetSingleModifyContext());
  // Null is taken to mean that no face is left.
  return rest ? rest : CreateEmptyBody();
}
