/*
 * Spreads the cells of numbered inputs over the persistent bodies of a run, with an operator of
 * its own, a son, for each body concerned. HandOverAll drives this: it collects the local cells of
 * each input, has sons created where they are needed and passes options and cells to them through
 * hooks such as CreateSon and HandOver. The other methods prepare for it by selecting cells,
 * registering and declaring bodies, and widening or filtering lists of cells.
 */
#include "ZavRiloShapeInputsImpl.h"

#include "ZavCarriedInputs.h"
#include "ZavGivenValues.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeUtilities.h"

void ZavRiloShapeInputsImpl::JustBeforeRunPersistentOperator() {
  const ZavCarriedList* inputs = GetCarriedInputs();
  // Without a carried list the number of inputs decides whether anything was asked for.
  const bool isAsked = inputs ? inputs->IsGiven() : GetNbInput() > 0;
  // Missing inputs are refused only where this operator owns its infra and GetReasonWithoutInputs
  // names a reason.
  const char* const reason = OwnsInfra() && !isAsked ? GetReasonWithoutInputs() : nullptr;
  if (reason) ZavRefuseInput(reason, {});
  ZavRiloShapeModifyFaceImpl::JustBeforeRunPersistentOperator();
}

// Needs a carried list: an operator whose GetCarriedInputs gives null has to bring its own
// version.
void ZavRiloShapeInputsImpl::GetInputCells(int i, ZavListPtrZavCell& cells) const {
  cells = GetCarriedInputs()->GetCells(i);
}

void ZavRiloShapeInputsImpl::Select(const ZavListPtrZavCell& cells) {
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  ZavRiloShapeUtilities::GetEdges(cells, edges);
  ZavRiloShapeUtilities::GetVertices(cells, vertices);
  // Only what isn't selected yet is added, so a cell that two inputs name is not added a second
  // time.
  AddInputFacesToModify(faces.Difference(GetInputFacesToModify()));
  AddInputEdgesToModify(edges.Difference(GetInputEdgesToModify()));
  AddInputVerticesToModify(vertices.Difference(GetInputVerticesToModify()));
}

ZavListPtrZavCell ZavRiloShapeInputsImpl::GetLocalCells(int i, ZavPersistentBody* part) const {
  ZavListPtrZavCell cells;
  GetInputCells(i, cells);
  ZavListPtrZavFace faces, localFaces;
  ZavListPtrZavEdge edges, localEdges;
  ZavListPtrZavVertex vertices, localVertices;
  for (ZavCell* cell : cells) {
    if (ZavFace* face = cell->GetAsFace()) faces.Append(face);
    if (ZavEdge* edge = cell->GetAsEdge()) edges.Append(edge);
    if (ZavVertex* vertex = cell->GetAsVertex()) vertices.Append(vertex);
  }
  if (!faces.IsEmpty()) GetLocalListOfFacesToModify(part, localFaces, &faces);
  if (!edges.IsEmpty()) GetLocalListOfEdgesToModify(part, localEdges, &edges);
  if (!vertices.IsEmpty()) GetLocalListOfVerticesToModify(part, localVertices, &vertices);
  // The result has faces first, then edges, then vertices, whatever their order in the input.
  ZavListPtrZavCell local(localFaces);
  local.Append(localEdges);
  local.Append(localVertices);
  return local;
}

ZavListPtrZavCell ZavRiloShapeInputsImpl::GetCellsFromBehind(int i, ZavPersistentBody* part) const {
  if (!HasTwoSides()) return {};
  ZavListPtrZavCell cells;
  GetInputCells(i, cells);
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(cells, faces);
  return ZavListPtrZavCell(GetChangeOn(part, faces).behind);
}

void ZavRiloShapeInputsImpl::AppendBodyOfInput(ZavBody* body) {
  ZavListPtrZavBody known;
  GetBodyInputs(known);
  if (known.Contains(body)) return;
  AppendInputBody(body);
  AddOneVectorialBodyInput(body);
  // Reached for a new body only, which makes the earlier definition of inputs and outputs
  // incomplete.
  SetFullyDefinedForInputAndOutputObjects(false);
}

void ZavRiloShapeInputsImpl::RequireDefinitionOfInputAndOutputObjects() {
  ZavListPtrZavBody bodies, tools;
  GetBodyInputs(bodies);
  GetToolBodies(tools);
  // The first declaration of a body counts, so one that is both edited and a tool keeps the 33 of
  // this loop.
  for (ZavBody* body : bodies) AddInputBody(body, 33);
  for (ZavBody* tool : tools) AddInputBody(tool, 32);
  RequireDefinitionOfOtherInputBodies();
  ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

ZavListPtrZavFace ZavRiloShapeInputsImpl::GetWholeFaces(const ZavListPtrZavFace& faces) const {
  // Starts with the given faces, so they stay in front and remain even if none of the bodies
  // contains them.
  ZavListPtrZavFace whole = faces;
  ZavListPtrZavBody bodies, edited;
  GetBodyInputs(bodies);
  GetRefInputBodies(edited);
  bodies.AppendIfAbsent(edited);
  for (const ZavBody* body : bodies) {
    ZavListPtrZavFace own, all;
    for (ZavFace* face : faces)
      if (body->Contains(face)) own.Append(face);
    ZavRiloShapeSelectFaces(body, own, ZavRiloShapeSelectFacePropagateMode::SameSurface, all);
    whole.AppendIfAbsent(all);
  }
  return whole;
}

ZavListPtrZavCell ZavRiloShapeInputsImpl::GetImages(const ZavRiloShapeHyperNavigator& navigator,
                                                    const ZavListPtrZavCell& cells) const {
  ZavListPtrZavCell images, selected;
  // All or nothing: if the cells can't be replicated, there are no images at all.
  if (!navigator.ReplicateCells(cells, images)) return {};
  GetSelectedCells(selected);
  return images.Difference(selected);
}

void ZavRiloShapeInputsImpl::HandOverAll() {
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
    std::vector<ZavListPtrZavCell> inputs;
    bool isConcerned = EditsPartsWithoutCells();
    for (int k = 1; k <= GetNbInput(); ++k) {
      inputs.push_back(GetLocalCells(k, part));
      isConcerned |= !inputs.back().IsEmpty();
    }
    // A son is appended even when it is null, so that operator i still belongs to part i. A son
    // that is already there is used again.
    if (!GetSingleOperator(i)) {
      auto son = isConcerned ? CreateSon(GetSingleInputPBodyWithLiveCheck(i)) : nullptr;
      AppendInteface(std::move(son), part);
    }
    ZavRiloShapeOperator* son = GetSingleOperator(i);
    if (!son) continue;
    HandOverOptions(*son);
    for (int k = 1; k <= GetNbInput(); ++k) {
      // Splits the input in two: with local cells A, B, C and B, D from behind, walls is B and own
      // is A, C. Inputs count from 1, the vector from 0.
      const ZavListPtrZavCell &cells = inputs[k - 1], walls = cells.Intersection(GetCellsFromBehind(k, part));
      if (const ZavListPtrZavCell own = cells.Difference(walls); !own.IsEmpty()) HandOver(k, own, *son);
      if (!walls.IsEmpty()) HandOverFromBehind(k, walls, *son);
    }
  }
}
