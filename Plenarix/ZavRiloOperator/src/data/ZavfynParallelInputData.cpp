/*
 * Holds one request for offsets, either faces to thicken or edges to draw parallel curves from,
 * and builds its result. Append updates the input that has the same cells or adds a new one. The
 * input persistent body must be set before CreateInvertedExtract or CreateExtractedCurveBody, and
 * one of these must succeed before ComputeParallelResult can make the instances and merge them.
 * The same data also goes to and from a stream, and on to an operator that can receive it.
 */
#include "ZavfynParallelInputData.h"

#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavThick.h"
#include "ZavTopParallel.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynUtilDebug.h"

using Input = ZavfynParallelInputData;

Input::ZavfynParallelInputData(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given)
    : ZavfynStreamableAlgoElt(context, chain, true), _Data(given) {
  // The face list is derived from the support body and is not part of the data, so it has to be
  // filled here.
  if (_Data.support) _Data.support->GetAllFaces(_SupportFaces);
}

bool Input::Append(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& given,
                   const ZavListPtrZavFace& support, bool streamed) {
  // Type and cells alone decide the match. Asking again for the same faces with offset 5 instead
  // of 3 changes the existing input and adds none; its streamed flag stays as it was.
  Input* input = ZavfynInputs<Input>(chain).Find([&](const Input& each) { return each.HasSameCells(given); });
  const bool isNew = !input;
  if (isNew) {
    input = new Input(context, chain, given);  // the chain owns it
    input->SetStreamed(streamed);
  }
  input->SetOffsetValue(given.offset);
  input->SetNbInstances(given.instances);
  // A support body takes precedence over the list of faces, which is used only without one. The
  // cast to void gives both branches the same type.
  given.support ? void(input->SetSupportBody(given.support)) : input->SetSupportCells(support);
  if (isNew && given.type == Faces) PutEdgesLast(context, chain);
  return isNew;
}

// The results of faces stand before those of edges.
void Input::PutEdgesLast(ZavfynPersistentContext* context, ZavfynChainMaster* chain) {
  // Collected first, because the second loop adds to and removes from the chain that is being
  // walked here. The edge inputs keep their order among themselves.
  std::vector<Input*> ofEdges;
  for (Input& input : ZavfynInputs<Input>(chain))
    if (input._Data.type == Edges) ofEdges.push_back(&input);
  for (Input* input : ofEdges) {
    // A new object replaces the old one, so no pointer to an edge input may be kept across an
    // Append that adds faces.
    auto* last = new Input(context, chain, input->_Data);  // the chain owns it
    last->SetStreamed(input->IsStreamed());
    last->SetSupportCells(input->_SupportFaces);
    input->RemoveEltFromChain();
  }
}

bool Input::HasSameCells(const Data& other) const {
  return _Data.type == other.type && _Data.faces.IsSameSet(other.faces) && _Data.edges.IsSameSet(other.edges);
}

void Input::GetInputCells(ZavListPtrZavCell& cells) const {
  if (_Data.type == Faces) cells.Append(_Data.faces);
  if (_Data.type == Edges) cells.Append(_Data.edges);
}

// Both fields change together: the instances are made from the persistent body, while records and
// dumps use the plain one. Null clears both.
void Input::SetInputPersistentBody(ZavPersistentBody* body) {
  _InputBody = body;
  _Data.body = body ? body->GetBody() : nullptr;
}

// Returns 1 when the support changes and 0 when it is the same already, in which case its faces
// are not collected again.
int Input::SetSupportBody(ZavBody* support) {
  if (support == _Data.support) return 0;
  _Data.support = support;
  if (!support) return 1;
  _SupportFaces.RemoveAll();
  support->GetAllFaces(_SupportFaces);
  ZavfynUtilDebug::PutNameOnBody(support, "Support#" + std::to_string(GetNumber()));
  return 1;
}

// --- What the instances are made from ---------------------------------------------------------------------------

HRESULT Input::CreateInvertedExtract() {
  // An extract is made once per input; S_FALSE tells that the earlier one stays in use.
  if (_Extract) return S_FALSE;
  if (_Data.type != Faces || !_InputBody || !_InputBody->GetBody()) return E_FAIL;
  // A body without volume serves as its own extract, so _Extract can be the input body itself and
  // must not be treated as a temporary.
  if (!_InputBody->GetBody()->IsVolumic()) {
    _Extract = _InputBody;
    return S_OK;
  }
  _Extract = GetPersistentCellInfra()->CreateExtractPersistentBody(_InputBody, ZavListPtrZavCell(_Data.faces));
  if (!_Extract) return E_FAIL;
  ZavfynUtilDebug::PutNameOnBody(_Extract->GetBody(), "InvertedExtract");
  return S_OK;
}

HRESULT Input::CreateExtractedCurveBody() {
  if (_Extract) return S_FALSE;
  ZavBody* body = _InputBody ? _InputBody->GetBody() : nullptr;
  if (_Data.type != Edges || !body) return E_FAIL;
  ZavPersistentBody* extract = _InputBody;
  // The input can stand in for the extract only if it is made of lines and has no edges beyond the
  // wanted ones. A wire of 5 edges with 3 selected needs an extract.
  if (!ZavfynBodyUtil::IsLineic(body) || body->GetNbCells(1) != _Data.edges.Size()) {
    extract = GetPersistentCellInfra()->CreateExtractPersistentBody(_InputBody, ZavListPtrZavCell(_Data.edges));
    if (!extract) return E_FAIL;
    ZavfynUtilDebug::PutNameOnBody(extract->GetBody(), "ExtractCrv");
  }
  // The curves must form a single domain, which ComputeParallelSide relies on when it takes domain
  // 1. Only an extract made here is removed on failure, never the input body.
  if (extract->GetBody()->GetNbDomains() != 1) {
    if (extract != _InputBody) GetPersistentContext()->MyRemoveBodyWithCheck(extract);
    return E_FAIL;
  }
  _Extract = extract;
  return S_OK;
}

// --- The instances ----------------------------------------------------------------------------------------------

ZavPersistentBody* Input::ComputeParallelResult(bool bothSides) {
  if (!_Extract || _Data.type == Nothing) return nullptr;
  ZavListPtrZavPersistentBody pieces;
  // With offset 2 and 3 instances the distances are 2, 4, 6, then -2, -4, -6 when both sides are
  // wanted.
  for (const int side : {1, -1})
    for (int i = 1; i <= _Data.instances && (side == 1 || bothSides); ++i) {
      ZavPersistentBody* piece = ComputeInstance(side * i * _Data.offset);
      if (!piece) {
        // All or nothing: one failed instance discards those already made, so that no partial
        // result stays behind.
        for (ZavPersistentBody* made : pieces) GetPersistentContext()->MyRemoveBodyWithCheck(made);
        return nullptr;
      }
      pieces.Append(piece);
    }
  if (pieces.IsEmpty()) return nullptr;
  ZavPersistentBody* result = GetPersistentCellInfra()->CreateNewPersistentBodyByMergingPersistentBodyList(pieces);
  if (result)
    ZavfynUtilDebug::PutNameOnBody(result->GetBody(),
                                   _Data.type == Faces ? "ThickBody#" + std::to_string(GetNumber()) : "ParaCrvBody");
  return result;
}

// The operator is declared after the journal it writes to and is thus destroyed before it.
ZavPersistentBody* Input::ComputeInstance(double distance) {
  ZavfynPersistentContext* context = GetPersistentContext();
  ZavHoxJournalList journal(context->GetSoftwareConfiguration());
  const ZavTopData data(context->GetSoftwareConfiguration(), &journal);
  std::unique_ptr<ZavTopOperator> op;
  if (_Data.type == Faces) {
    auto thick = std::make_unique<ZavThick>(context->GetFactory(), &data, _Extract->GetBody());
    thick->SetDefaultOffsetValue(distance);
    thick->SetJournalTypeForFaceOffset(ZavJournal_Creation);
    op = std::move(thick);
  } else {
    // The factor ties the sign to the face beside the curves instead of the direction of the wire:
    // distance 2 with side -1 runs at -2.
    op = ZavCreateTopParallel(context->GetFactory(), &data, _Extract->GetBody(), _SupportFaces,
                              distance * ComputeParallelSide());
  }
  return GetPersistentCellInfra()->RunTopOperator(op.get(), {_Extract}, context);
}

// 1 when the face beside the curves lies to their left, seen from where the support's normal points to.
int Input::ComputeParallelSide() const {
  // The first edge of the wire decides for all of them. Without a wire, a carrying support face or
  // a neighbour on the same surface, the answer is 1.
  const ZavDomain* wire = _Extract->GetBody()->GetDomain(1);
  ZavCell* first = wire->IsWire() && wire->GetNbCells() ? wire->GetCell(1) : nullptr;
  const ZavEdge* edge = first ? first->GetAsEdge() : nullptr;
  const ZavFace* carrier = edge ? ZavTopParallel::GetSupportOf(edge, _SupportFaces) : nullptr;
  if (!carrier) return 1;
  const ZavSurface* support = carrier->GetSurface();
  const auto normalOf = [&](const ZavSurface* surface) {
    ZavSurParam at;
    ZavMathVector normal;
    if (surface->GetParamOfPoint(edge->GetMiddlePoint(), at)) surface->EvalNormal(at, normal);
    return normal;
  };
  ZavListPtrZavFace around;
  _InputBody->GetBody()->GetBnddFaces(edge, around);
  // Three signs are multiplied: the edge on the face, the edge in the wire, and -1 when face and
  // support have opposite normals at the middle of the edge. So 1, -1 and -1 give 1.
  for (const ZavFace* face : around)
    if (face->GetSurface()->IsSameAs(support))
      return edge->GetOrientationOn(face) * wire->GetOrientation(edge) *
             (normalOf(face->GetSurface()) * normalOf(support) < 0 ? -1 : 1);
  return 1;
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void Input::Data::Exchange(ZavOperatorRecord& record) {
  // Reading and writing share this one sequence, which is the layout of the record; moving a line
  // would make existing records unreadable.
  if (record.Version(1) != 1) ZAV_THROW(InvalidInternalData);
  record.Object(body);
  record.Objects(faces);
  record.Objects(edges);
  record.Length(offset, "OffsetValue");
  record.Long(instances, "NbInstances");
  record.Object(support);
  record.Short(type, "DataType");
}

void Input::WriteInputData(ZavMathStream& stream) const {
  ZavOperatorRecord record(stream);
  // Exchange can also fill the fields and is therefore not const, so this const method passes a
  // copy.
  Data(_Data).Exchange(record);
}

void Input::ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) {
  ZavOperatorRecord record(stream, factory, scale);
  _Data.Exchange(record);
  // Zero instances are accepted and later give a null result; a negative count is refused as
  // corrupt data.
  if (_Data.instances < 0) ZAV_THROW(InvalidInternalData);
}

void Input::AppendTo(ZavPersistentOperator& op) const {
  // The operator has to implement Receiver. Data of type Nothing adds nothing to it, and the
  // support is passed on for edges only.
  auto* receiver = ZavGetReceiver<Receiver>(op);
  if (!receiver) ZAV_THROW(InvalidInternalData);
  if (_Data.type == Faces) receiver->AppendFaces(_Data.body, _Data.faces, _Data.offset, _Data.instances);
  if (_Data.type == Edges) receiver->AppendEdges(_Data.body, _Data.edges, _Data.offset, _Data.instances, _Data.support);
}

void Input::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  if (!IsStreamed()) return;
  ZavfynStreamableAlgoElt::DumpObj(output, level, mode);
  if (_Data.body)
    output << " \x95 InputBody = tag" << _Data.body->GetTag() << "\n";
  else
    output << "\x95 InputBody = NULL [INPUT_ERROR] \n";
  if (_Data.type == Faces) ZavfynUtilDebug::DumpList(_Data.faces, "FaceList", output);
  if (_Data.type == Edges) ZavfynUtilDebug::DumpList(_Data.edges, "EdgeList", output);
  output << " \x95 OffsetValue = " << _Data.offset << "\n \x95 NbInstances = " << _Data.instances
         << "\n \x95 SupportBody = ";
  if (_Data.support)
    output << "tag" << _Data.support->GetTag();
  else
    output << "NULL";
  output << "\n\n";
}
