/*
 * Keeps a chain of inputs, each with faces or edges of one body, an offset, a number of instances
 * and perhaps a support, and has them carried out by one single parallel operator for each
 * persistent body. Append stores an input, the fill step widens its cells and drops repetitions,
 * and ReplicateParam adds images on other bodies. HandOver then gives a son the part of an input
 * that lies on its body. The record is read and written through the same Exchange methods.
 */
#include "ZavRiloShapeParallelImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavCarried.h"
#include "ZavMathCircle.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleParallelOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeParallelImpl;

// Starts without bodies, since each input brings its own through Append. The inputs hang in a
// chain of the persistent context, so Input::Append gets both.
Impl::ZavRiloShapeParallelImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeInputsImpl(factory, ZavListPtrZavBody(), configuration),
      _Inputs(GetPersistentContext()->AttachChainMaster("ParallelInput")) {
  SetAllowRemoveRedoFeature(false);
}

// --- Inputs -----------------------------------------------------------------------------------------------------

bool Impl::Append(const Input::Data& data, const ZavListPtrZavFace& support) {
  // Refuses an input without body or cells before anything is registered, so this answer leaves
  // the operator unchanged.
  if (!data.body || (data.faces.IsEmpty() && data.edges.IsEmpty())) return false;
  AppendBodyOfInput(data.body);
  AddInputFacesToModify(data.faces.Difference(GetInputFacesToModify()));
  AddInputEdgesToModify(data.edges.Difference(GetInputEdgesToModify()));
  return Input::Append(GetPersistentContext(), _Inputs.GetChain(), data, support);
}

// With the other half of each circle.
static ZavListPtrZavEdge WholeCircles(const ZavBody& body, ZavListPtrZavEdge edges) {
  ZavMathCircle circle;
  // Appended edges are visited too, so a circle cut into four arcs is found whole: the first arc
  // brings its two neighbours, and one of these brings the fourth. AppendIfAbsent lets the loop
  // come to an end.
  for (int i = 1; i <= edges.Size(); ++i) {  // it grows on the way
    if (!edges[i]->GetCurve() || !edges[i]->GetCurve()->GetCircle(circle)) continue;
    for (const ZavVertex* end : {edges[i]->GetStartVertex(), edges[i]->GetEndVertex()}) {
      ZavListPtrZavEdge around;
      body.GetEdgesAround(end, around);
      for (ZavEdge* edge : around)
        if (edge->GetCurve() && edge->GetCurve()->IsSameAs(edges[i]->GetCurve())) edges.AppendIfAbsent(edge);
    }
  }
  return edges;
}

void Impl::FillSpecificInputDataWithCellManifoldData() {
  for (Input& input : _Inputs)
    input.SetCells(GetWholeFaces(input.GetData().faces), WholeCircles(*input.GetData().body, input.GetData().edges));
  // Has to follow the widening: two inputs that name different halves of one circle can only be
  // found equal once both hold the whole circle.
  ZavDropRepeatedInputs(_Inputs, [](const Input& a, const Input& b) { return a.HasSameCells(b.GetData()); });
}

void Impl::GetToolBodies(ZavListPtrZavBody& bodies) const {
  for (const Input& input : _Inputs)
    if (input.GetData().support) bodies.AppendIfAbsent(input.GetData().support);
}

void Impl::AddInputBodyFromVariationalImpactList(ZavListPtrZavBody& bodies) const {
  for (const Input& input : _Inputs) bodies.AppendIfAbsent(input.GetData().body);
}

// Beside what the caller has selected himself stands what he has asked for there.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  const Input& source = *_Inputs.At(i);
  ZavListPtrZavCell cells, images, selected;
  ZavListPtrZavBody bodies;
  source.GetInputCells(cells);
  if (!navigator.ReplicateCells_MultiBody(cells, images, bodies)) return false;
  GetSelectedCells(selected);
  // One new image is enough to go on; the input built below then takes all images, not just the
  // new ones.
  if (images.Difference(selected).IsEmpty()) return false;
  // Copied so that offset, number of instances and type carry over; body, support and cells are
  // replaced below.
  Input::Data image = source.GetData();
  ZavListPtrZavFace support = source.GetSupportCells();  // which both sides may share
  ZavCarried(navigator, GetLiveInfra(), {}).Reference(support);
  // The support goes along as a list of faces, so the support body of the source is cleared.
  image.body = bodies[1], image.support = nullptr;
  image.faces.RemoveAll(), image.edges.RemoveAll();
  ZavRiloShapeUtilities::GetFaces(images, image.faces);
  ZavRiloShapeUtilities::GetEdges(images, image.edges);
  if (!Input::Append(GetPersistentContext(), _Inputs.GetChain(), image, support, false)) return false;
  StoreImagesOnOtherBodies(images);
  return true;
}

// --- One edit for each domain -----------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(ZavPersistentBody* part) {
  const ZavTopData data = CreateTopDataForSon();
  return ZavCreateRiloShapeSingleParallelOpe(GetFactory(), &data, part, GetLiveInfra());
}

// The cast relies on CreateSon, which builds nothing but single parallel operators.
void Impl::HandOverOptions(ZavRiloShapeOperator& son) {
  static_cast<ZavRiloShapeSingleParallelOpe&>(son).GetImpl()->SetBothSide(_BothSides);
}

// An input spread over two parts reaches two sons, each with the same offset and number of
// instances but only its own cells. The support cells are passed on whole.
void Impl::HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) {
  Input::Data local = _Inputs.At(i)->GetData();
  local.faces.RemoveAll(), local.edges.RemoveAll();
  ZavRiloShapeUtilities::GetFaces(cells, local.faces);
  ZavRiloShapeUtilities::GetEdges(cells, local.edges);
  static_cast<ZavRiloShapeSingleParallelOpe&>(son).GetImpl()->Append(local, _Inputs.At(i)->GetSupportCells());
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeParallel;
}

// What is only read is no input to edit. The first declaration of a body counts.
void Impl::RequireDefinitionOfInputAndOutputObjects() {
  // By that rule the 32 and 34 given here stand against the 33 and 32 that the base class gives to
  // edited bodies and tools afterwards.
  for (const Input& input : _Inputs) AddInputBody(input.GetData().body, 32);
  for (const Input& input : _Inputs) AddInputBody(input.GetData().support, 34);
  ZavRiloShapeInputsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Recorded::Exchange(ZavOperatorRecord& record) {
  data.Exchange(record);
  record.Option(support, "SupportCells");
}

// The order of these calls is the layout of the record, so changing it makes existing records
// unreadable.
void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Flag(bothSides, "BothSide");
  ZavExchangeRunInputs(record, inputs);
  others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeInputsImpl::WriteInput(stream);
  // Takes streamed inputs only, and leaves out the support cells where a support body is recorded
  // anyway.
  std::vector<Recorded> inputs;
  for (const Input& input : _Inputs)
    if (input.IsStreamed())
      inputs.push_back({input.GetData(), input.GetData().support ? ZavListPtrZavFace() : input.GetSupportCells()});
  ZavWriteInputs(stream, Inputs{_BothSides, std::move(inputs), ZavRiloShapeModifyFaceInputs(*this)}, isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "");
  _Inputs.GetChain()->DumpChain(output);
  ZavRiloShapeInputsImpl::Dump(output);
}
