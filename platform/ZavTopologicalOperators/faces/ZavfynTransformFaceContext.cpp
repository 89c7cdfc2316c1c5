/*
 * Holds what an edit of faces is asked to do, as chains of input lists for faces, edges and
 * vertices, next to a chain of result domains. Recording takes the cells out of the lists that had
 * them, so the newest input wins. The lists can then grow, over one surface or over the ribbons
 * around them. A list that repeats another one stores only the link and the place at first;
 * UpdateRepeatedFaces must run after the original has its values, and again when they change.
 */
#include "ZavfynTransformFaceContext.h"

#include <unordered_set>

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynTransformFaceResultDomain.h"

ZavfynTransformFaceContext::ZavfynTransformFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op)
    : ZavfynPersistentContext(&body, op) {
  AttachChains();
}

ZavfynTransformFaceContext::ZavfynTransformFaceContext(ZavPersistentExtTopOperator& op)
    : ZavfynPersistentContext(op.GetFactory(), &op, op.GetSoftwareConfiguration()) {
  AttachChains();
}

// The order is fixed: the getters ask for the chains by number, 0 for faces, 1 for edges, 2 for
// vertices and 3 for result domains.
void ZavfynTransformFaceContext::AttachChains() {
  AttachChainMaster("TransformFaces");
  AttachChainMaster("TransformEdges");
  AttachChainMaster("TransformVertices");
  AttachChainMaster("TransformResults");
}

ZavfynTransformFaceResultDomain& ZavfynTransformFaceContext::CreateOneTranformFaceResultDomain(
    ZavfynTransformFaceInputFaceList* input, int number) {
  return *new ZavfynTransformFaceResultDomain(input, number, this);
}

ZavfynTransformFaceInputFaceList& ZavfynTransformFaceContext::RecordFaces(const ZavListPtrZavFace& faces,
                                                                          ZavfynTransformFaceInputFaceList::Kind kind) {
  // The search goes by the faces as first given, so a list that has grown or lost faces since is
  // found again and keeps its other settings.
  ZavfynTransformFaceInputFaceList* list =
      GetFaceLists().Find([&](const auto& each) { return each.HasSameList(faces); });
  // With a list of A and B, recording B and C leaves A in the old list and puts B and C into a new
  // one. A list that loses its last face stays in the chain, empty; the engine passes over lists
  // without faces.
  for (ZavfynTransformFaceInputFaceList& each : GetFaceLists()) each.faces.Remove(faces);
  if (!list) list = new ZavfynTransformFaceInputFaceList(this, GetFaceLists().GetChain());
  list->faces = list->given = faces;
  list->kind = kind;
  return *list;
}

ZavfynTransformFaceInputCellList& ZavfynTransformFaceContext::RecordCells(const ZavListPtrZavCell& cells,
                                                                          int dimension) {
  const CellLists lists = dimension == 1 ? GetEdgeLists() : GetVertexLists();
  // These lists keep no copy of what was first given. One that has lost a cell to a later input is
  // therefore no longer found by its old set.
  ZavfynTransformFaceInputCellList* list = lists.Find([&](const auto& each) { return each.cells.IsSameSet(cells); });
  for (ZavfynTransformFaceInputCellList& each : lists) each.cells.Remove(cells);
  if (!list) list = new ZavfynTransformFaceInputCellList(this, lists.GetChain());
  list->cells = cells;
  return *list;
}

// Compares with the cells that the lists hold now, so after an extension it is the longer set that
// matches. Data given earlier is replaced.
bool ZavfynTransformFaceContext::RecordAdditionalData(const ZavListPtrZavCell& cells, const std::vector<int>& data) {
  for (ZavfynTransformFaceInputFaceList& list : GetFaceLists())
    if (ZavListPtrZavCell(list.faces).IsSameSet(cells)) return list.additionalData = data, true;
  for (const CellLists& lists : {GetEdgeLists(), GetVertexLists()})
    for (ZavfynTransformFaceInputCellList& list : lists)
      if (list.cells.IsSameSet(cells)) return list.additionalData = data, true;
  return false;
}

void ZavfynTransformFaceContext::GetAllInputFacesList(ZavListPtrZavFace& faces) const {
  for (ZavfynTransformFaceInputFaceList& list : GetFaceLists()) faces.AppendIfAbsent(list.faces);
}

void ZavfynTransformFaceContext::ExtendInputFaceListToInvariant(const ZavBody* body) {
  ZavListPtrZavFace taken;
  GetAllInputFacesList(taken);
  // Holds the faces of all lists together, so that a face joins one list at most and none that
  // another list already moves.
  std::unordered_set<const ZavFace*> known(taken.begin(), taken.end());
  for (ZavfynTransformFaceInputFaceList& list : GetFaceLists()) {
    if (list.kind != ZavfynTransformFaceInputFaceList::Transformation) continue;
    // The size is read anew on each turn, because the list grows under the loop. If A, B and C lie
    // side by side on one surface, A brings in B, and B then brings in C.
    for (int i = 1; i <= list.faces.Size(); ++i) {
      ZavListPtrZavCell edges;
      list.faces[i]->GetCells(1, edges);
      for (ZavCell* edge : edges) {
        ZavFace* next = body->GetAdjacentFace(list.faces[i], edge->GetAsEdge());
        // This compares surface objects, not shapes: two equal planes that are separate objects do
        // not count as one.
        if (next && next->GetSurface() == list.faces[i]->GetSurface() && known.insert(next).second)
          list.faces.Append(next);
      }
    }
  }
}

void ZavfynTransformFaceContext::ExtendInputFaceListToRibbons(const ZavLiveBody* live) {
  if (!live) return;
  for (ZavfynTransformFaceInputFaceList& list : GetFaceLists()) {
    ZavListPtrZavFace neighbours, ribbons, corners;
    ZavRiloShapeUtilities::GetNeighboorFaceListThrowRibbons(list.faces, live, neighbours, &ribbons);
    list.faces.AppendIfAbsent(ribbons);
    // The second search starts from the ribbons just found and reaches the faces where they meet.
    // Only joint fillets are taken from it, since other ribbons found there lead away from the
    // form.
    ZavRiloShapeUtilities::GetNeighboorFaceListThrowRibbons(ribbons, live, neighbours, &corners);
    for (ZavFace* face : corners)
      if (live->GetDeclarativeManifold(face)->IsATypeOf(ZavTypeId_JointFillet)) list.faces.AppendIfAbsent(face);
  }
}

void ZavfynTransformFaceContext::RepeatFaces(const ZavListPtrZavFace& faces,
                                             const ZavfynTransformFaceInputFaceList& like,
                                             const ZavMathTransformation& place) {
  ZavfynTransformFaceInputFaceList& list = RecordFaces(faces, like.kind);
  // Only the address is kept, so the list that is repeated has to outlive this one.
  list.repeats = &like;
  list.place = place;
}

void ZavfynTransformFaceContext::UpdateRepeatedFaces() {
  for (ZavfynTransformFaceInputFaceList& list : GetFaceLists()) {
    if (!list.repeats) continue;
    ZavMathTransformation back;
    if (list.place.GetInverse(back) != S_OK) ZAV_THROW(InvalidInternalData);
    list.kind = list.repeats->kind;
    if (ZavBody* const skin = list.repeats->skin) {
      ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
      list.skin = infra.CreatePersistentBodyFromTransfo(infra.AppendInputBody(skin), list.place)->GetBody();
    }
    // Read from right to left: back to the original's place, its move there, and forth again. If
    // the place is a half turn about z, a move of 5 along x becomes one of -5 along x.
    list.transformation = list.place * list.repeats->transformation * back;
    ZavPersistentBody* limit = list.repeats->upToBody;
    list.upToBody = limit ? GetPersistentCellInfra()->CreatePersistentBodyFromTransfo(limit, list.place) : nullptr;
    list.revolPrism = list.repeats->revolPrism.MovedBy(list.place);
  }
}

bool ZavfynTransformFaceContext::HasRevolPrism() const {
  for (ZavfynTransformFaceInputFaceList& list : GetFaceLists())
    if (list.revolPrism.mode != ZavRiloShapeRevolPrismMode_None) return true;
  return false;
}

bool ZavfynTransformFaceContext::HasScaling() const {
  for (ZavfynTransformFaceInputFaceList& list : GetFaceLists())
    if (list.transformation.IsScaling()) return true;
  return false;
}

// Serves both sorts of list. The kind is printed as a number that depends on the sort: 2 is a move
// for faces, but a given result for edges and vertices.
template <class List>
static void DumpCells(ZavHoxOutput& output, int kind, const char* name, const List& cells,
                      const std::vector<int>& additionalData) {
  output << "  Kind = " << kind << "\n  " << name << " (" << cells.Size() << ")";
  for (const auto* cell : cells) output << " " << cell->GetTag();
  if (!additionalData.empty()) output << "\n  AdditionalData =";
  for (const int each : additionalData) output << " " << each;
  output << "\n";
}

void ZavfynTransformFaceInputCellList::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynAlgoElt::DumpObj(output, level, mode);
  DumpCells(output, kind, "Cells", cells, additionalData);
}

void ZavfynTransformFaceInputFaceList::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynAlgoElt::DumpObj(output, level, mode);
  DumpCells(output, kind, "Faces", faces, additionalData);
  // The other two kinds make no use of the transformation, so a dump of it would mislead.
  if (kind == Transformation || kind == SurfaceAndTransformation) {
    output << "  _Transformation = ";
    transformation.Dump(output);
    output << "\n";
  }
  revolPrism.Dump(output);
}

void ZavfynTransformFaceContext::Dump(ZavHoxOutput& output) const {
  output << "  FaceTransformation = ";
  options.faceTransformation.Dump(output);
  output << "\n  DuplicateMode = " << options.duplicateMode << "\n  PasteMode = " << options.pasteMode
         << "\n  FromNonManifoldLump = " << options.fromNonManifoldLump << "\n";
  ZavfynPersistentContext::Dump(output);
}
