/*
 * Fills holes in bodies, each hole given by its rim edges, its inner edges and a tangency mode for
 * each edge. AppendEdgeSet puts holes into the chain _Holes, Update changes their modes, and
 * ReplicateParam adds the image of a hole at another place. PlaceOf picks the body that takes a
 * hole's new faces; the list of impacted bodies and HandOver both rely on it, so that a hole goes
 * to the operator working at its place.
 */
#include "ZavRiloShapeFillImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleFillOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeFillImpl;

// A rim may run along several domains.
Impl::ZavRiloShapeFillImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeInputsImpl(factory, ZavListPtrZavBody(), configuration),
      _Holes(GetPersistentContext()->AttachChainMaster("FillInputData")) {
  SetNoSplitInDomains();
  SetAllowRemoveRedoFeature(false);
}

// --- Holes ------------------------------------------------------------------------------------------------------

bool Impl::AppendEdgeSet(const Hole::Data& hole, bool streamed) {
  // Edges and modes go in pairs, so their lists must have the same length, for the rim as for the
  // inner edges. The result is true for a new hole, and false for an empty rim or a known hole.
  if (hole.edges.Size() != hole.modes.Size() || hole.innerEdges.Size() != hole.innerModes.Size())
    ZAV_THROW(InternalOperator);
  if (hole.edges.IsEmpty()) return false;
  // One body stands for all of a hole, so that the others cannot have holes elsewhere.
  for (const Hole& each : _Holes)
    if (ZavRiloShapeUtilities::HaveCommonElements(each.GetData().bodies, hole.bodies) &&
        !each.GetData().bodies.IsSameSet(hole.bodies))
      ZAV_THROW(InternalOperator);
  // A hole is known by its set of rim edges, whatever their order: {a, b} and {b, a} are the same
  // hole. It gets the new modes and no second hole is made.
  if (Hole* known = _Holes.Find([&](const Hole& each) { return each.GetData().edges.IsSameSet(hole.edges); }))
    return known->UpdateTangencyModes(hole.edges, hole.modes, &hole.innerEdges, &hole.innerModes), false;
  if (streamed)  // bodies of images come with their cells
    for (ZavBody* body : hole.bodies) AppendBodyOfInput(body);
  AddInputEdgesToModify(hole.edges.Difference(GetInputEdgesToModify()));
  auto* added = new Hole(GetPersistentContext(), _Holes.GetChain(), hole);  // the chain owns it
  // Decides whether WriteInput records this hole; images made by ReplicateParam come with false
  // and are left out.
  added->SetStreamed(streamed);
  return true;
}

HRESULT Impl::Update(const ZavListPtrZavEdge& edges, const ZavRawCollint& modes, bool inner) {
  if (edges.Size() != modes.Size()) return E_FAIL;
  // The holes of all edges are found before a mode is changed. If the third of four edges is
  // unknown, the call fails and the first two keep their modes.
  std::vector<Hole*> holes;
  for (const ZavEdge* edge : edges)
    holes.push_back(_Holes.Find(
        [&](const Hole& each) { return (inner ? each.GetData().innerEdges : each.GetData().edges).Contains(edge); }));
  if (std::find(holes.begin(), holes.end(), nullptr) != holes.end()) return E_FAIL;
  // The lists count from 1 and the vector from 0, so edges[1] and modes[1] belong to holes[0].
  for (int i = 1; i <= edges.Size(); ++i)
    inner ? holes[i - 1]->SetInnerEdgeTangencyMode(edges[i], modes[i])
          : holes[i - 1]->SetTangencyMode(edges[i], modes[i]);
  return S_OK;
}

void Impl::GetInputCells(int i, ZavListPtrZavCell& cells) const {
  cells = ZavListPtrZavCell(_Holes.At(i)->GetData().edges);
  cells.Append(_Holes.At(i)->GetData().innerEdges);
}

bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  const Hole::Data source = _Holes.At(i)->GetData();
  ZavListPtrZavCell images, innerImages;
  ZavListPtrZavBody bodies, innerBodies;
  if (!navigator.ReplicateCells_MultiBody(ZavListPtrZavCell(source.edges), images, bodies)) return false;
  Hole::Data image;
  for (ZavBody* body : bodies) image.bodies.AppendIfAbsent(GetGivenBody(body));
  image.modes = source.modes;
  ZavRiloShapeUtilities::GetEdges(images, image.edges);
  // The rim must have an image, but the inner edges need not: without theirs, the image hole has
  // none.
  if (navigator.ReplicateCells_MultiBody(ZavListPtrZavCell(source.innerEdges), innerImages, innerBodies)) {
    ZavRiloShapeUtilities::GetEdges(innerImages, image.innerEdges);
    image.innerModes = source.innerModes;
  }
  // With four rim edges and only three images, edges and modes no longer pair up, and this returns
  // false where AppendEdgeSet would throw. A hole that is already known gives false as well, and
  // its images are not stored.
  if (image.edges.Size() != image.modes.Size() || !AppendEdgeSet(image, false)) return false;
  StoreImagesOnOtherBodies(images);
  return true;
}

// --- One edit for each hole's bodies ----------------------------------------------------------------------------

// The body where a hole's new faces take their place: of those that it has a border on, the one of the lowest
// dimension.
static ZavBody* PlaceOf(const Impl::Hole& hole) {
  // The strict comparison keeps the first among equals: of bodies with dimensions 3, 2 and 2 that
  // all have a rim edge, the second is taken. Bodies without a rim edge are passed over, and null
  // means that none has one.
  ZavBody* place = nullptr;
  for (ZavBody* body : hole.GetData().bodies)
    if (std::ranges::any_of(hole.GetData().edges, [&](const ZavEdge* edge) { return body->Contains(edge); }) &&
        (!place || body->GetHighestDimension() < place->GetHighestDimension()))
      place = body;
  return place;
}

void Impl::AddInputBodyFromVariationalImpactList(ZavListPtrZavBody& bodies) const {
  bodies.RemoveAll();
  for (const Hole& hole : _Holes)
    if (ZavBody* place = PlaceOf(hole)) bodies.AppendIfAbsent(place);
}

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleFillOpe(GetFactory(), &data, part, GetLiveInfra());
}

void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  static_cast<ZavRiloShapeSingleFillOpe&>(son).GetImpl()->options = options;
}

void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  const Hole& hole = *_Holes.At(i);
  if (!PlaceOf(hole)->Contains(cells[1])) return;  // another hole's place, which has a border on this one, too
  Bodies bodies;
  for (ZavBody* body : hole.GetData().bodies) bodies.AppendIfAbsent(GetEditedBody(body));
  static_cast<ZavRiloShapeSingleFillOpe&>(son).GetImpl()->AppendInputData(hole.GetData(), bodies);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeFill;
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  if (record.Since(2)) record.Long(options.flatFaceMode, "FlatFaceMode");
  if (record.Since(2)) record.Flag(options.canonicalDetection, "CanonicalDetection");
  // The enum goes through an int for the record. It starts from the current value, which stays in
  // force for records before version 3.
  int type = options.type;
  if (record.Since(3)) record.Long(type, "FillType");
  options.type = static_cast<ZavTopologicalFillType>(type);
  ZavExchangeRunInputs(record, holes);
  others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  std::vector<Hole::Data> holes;
  for (const Hole& hole : _Holes)
    if (hole.IsStreamed()) holes.push_back(hole.GetData());
  ZavWriteInputs(stream, Inputs{options, std::move(holes), ZavRiloShapeModifyFaceInputs(*this)}, isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "");
  output << "\x95 Options \n - FlatFaceMode : " << options.flatFaceMode
         << "\n - CanonicalDetection : " << (options.canonicalDetection ? "TRUE" : "FALSE")
         << "\n - FillType : " << ZavGetNameOf(options.type) << "\n\n";
  _Holes.GetChain()->DumpChain(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
