/*
 * Stores cell inputs, each with a value, a type and possibly a target body, in two chains: 0 for
 * edges and 1 for vertices. Update is the common way in: it looks for a record with the same cells
 * and changes it, or creates one. The chains own the records, while _Order keeps plain pointers to
 * them in order of creation across both chains, which gives the 1-based index used by callers.
 */
#include "ZavfynLiveCellsContext.h"

#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"

using Context = ZavfynLiveCellsContext;
using Input = ZavfynLiveCellsInputData;

// A version below 1 is returned with nothing exchanged, so the caller has to look at the result.
// The target is exchanged from version 2 on, and not at all if withTarget is false.
short Input::Data::Exchange(ZavOperatorRecord& record, const char* valueKey, bool withTarget) {
  const short version = record.Version(2);
  if (version < 1) return version;
  record.Objects(cells);
  record.Length(value, valueKey);
  record.Short(type, "InputDataType");
  if (withTarget && version >= 2) record.Object(target);
  return version;
}

Input::ZavfynLiveCellsInputData(const char* name, ZavfynPersistentContext* context, ZavfynChainMaster* chain,
                                const Data& given)
    : ZavfynStreamableAlgoElt(context, chain, false), data(given), _Name(name) {
  // The persistent cells are looked up once, here. Without an input persistent body the list is
  // not filled.
  if (ZavPersistentBody* body = context->GetInputPersistentBody())
    context->GetPersistentCellInfra()->GetListOfPersistentCellsInContainer(data.cells, body, _PersistentCells);
}

void Input::WriteInputData(ZavMathStream& stream) const {
  ZavOperatorRecord record(stream);
  Data(data).Exchange(record, GetValueKey().c_str());
}

void Input::ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) {
  ZavOperatorRecord record(stream, factory, scale);
  data.Exchange(record, GetValueKey().c_str());
}

void Input::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynStreamableAlgoElt::DumpObj(output, level, mode);
  const bool isVertices = data.type == Vertices, isEdges = data.type == Edges || data.type == EdgesUpToTarget;
  const std::string label = std::string("  ") + _Name + "Input" +
                            (isVertices ? "Vertices"
                             : isEdges  ? "Edges"
                                        : "") +
                            "[";
  ZavDumpTags(output, data.cells, label.c_str(), isVertices ? "] = V_" : isEdges ? "] = E_" : "] = ");
  // Up-to-target records show their target body in place of the value.
  if (data.type != EdgesUpToTarget)
    output << "  " << GetValueKey() << " : " << data.value;
  else if (data.target)
    output << " - TargetBody = tag" << data.target->GetTag();
  else
    output << " - TargetBody = NULL : Corrupted Input !";
  output << "\n\n";
}

// --- Context ----------------------------------------------------------------------------------------------------

Context::ZavfynLiveCellsContext(ZavBody& body, ZavPersistentExtTopOperator* op, ZavSoftwareConfiguration* configuration)
    : ZavfynLiveContext(body, op, configuration) {
  // Update and GetNbInputData address the chains by number, so edges must be attached before
  // vertices.
  AttachChainMaster("InputEdgeList");
  AttachChainMaster("InputVertexList");
}

ZavBody& Context::RequireSkinOrWire(ZavBody* body) {
  if (!body || body->IsVolumic()) ZAV_THROW(InvalidInputData);
  return *body;
}

int Context::AppendInputData(const ZavListPtrZavCell& cells, double value, int type, int* index, bool streamed) {
  // Up-to-target input is refused here because this signature has no way to pass its target.
  if (type != Input::Vertices && type != Input::Edges) ZAV_THROW(InvalidInternalData);
  return Update({cells, value, type}, index, streamed);
}

// Returns 2 for a new record, 1 for a changed one and 0 if nothing differs. For example, cells
// given with value 5 yield 2, the same cells with 5 again yield 0, and with 7 they yield 1. On 0
// the index is not written.
int Context::Update(const Input::Data& given, int* index, bool streamed) {
  const int chain = given.type == Input::Vertices ? 1 : 0;
  Input* input = GetInputs(chain).Find(
      [&](const Input& each) { return ZavRiloShapeUtilities::AreSameLists(each.data.cells, given.cells); });
  const bool isNew = !input;
  if (input) {
    // A null target in the given data means that targets are not compared.
    if (input->data.value == given.value && (!given.target || input->data.target == given.target)) return 0;
    input->data.value = given.value, input->data.type = given.type, input->data.target = given.target;
  } else {
    input = CreateInput(given, GetAdmin(chain)).release();  // the chain owns it
    input->SetStreamed(streamed);
    _Order.Append(input);
  }
  if (index) *index = _Order.Locate(input);
  return isNew ? 2 : 1;
}

Input* Context::GetInputData(int index) const {
  // Indexes start at 1; one out of range gives null.
  return index < 1 || index > _Order.Size() ? nullptr : _Order[index];
}

int Context::GetNbInputData(int* edges, int* vertices) const {
  if (edges) *edges = GetInputs(0).Size();
  if (vertices) *vertices = GetInputs(1).Size();
  return _Order.Size();
}

std::unique_ptr<ZavfynStreamableAlgoElt> Context::GetInputDataObject(int) {
  // The record belongs to no chain, so the caller owns it.
  return CreateInput({}, nullptr);
}
