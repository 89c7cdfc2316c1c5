#include "ZavRiloShapeChamferImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleChamferOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeChamferImpl;

HRESULT Impl::AppendRibbon(ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  if (!ribbon || ribbon->GetEdge().IsEmpty() || ribbon->GetEdge().Contains(nullptr)) return E_FAIL;
  if (!RequireRibbonContext().AppendRibbon(ribbon, owner ? owner : this)) return E_FAIL;
  AddInputEdgesToModify(ribbon->GetEdge().Difference(GetInputEdgesToModify()));
  _Supports.AppendIfAbsent(ribbon->GetSupport());
  return S_OK;
}

int Impl::GetNbInput() const {
  return GetRibbonContext() ? GetRibbonContext()->GetNbRibbons() : 0;
}

bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  if (_RedoFeatureMode && navigator.IsOffsetNavigator()) return false;  // both sides of a wall come back by themselves
  ZavListPtrZavDynChamferRibbon ribbons;
  RequireRibbonContext().GetChamferRibbons(ribbons);
  auto image = navigator.ReplicateChamferRibbon(*ribbons[i]);
  if (!image || AppendRibbon(image.get(), this) != S_OK) return false;
  StoreImagesOnOtherBodies(ZavListPtrZavCell(image->GetEdge()));
  RequireRibbonContext().SetInternal(true, image.release());
  return true;
}

void Impl::RepeatFirstInputOn(ZavPersistentBody*, const ZavListPtrZavCell& cells) {
  ZavListPtrZavDynChamferRibbon ribbons;
  if (GetRibbonContext()) GetRibbonContext()->GetChamferRibbons(ribbons);
  if (ribbons.IsEmpty()) return;
  const ZavDynChamferRibbon& first = *ribbons[1];
  const ZavListPtrZavEdge edges = GetEdgesWithoutRibbon(cells);
  if (edges.IsEmpty()) return;
  ZavListPtrZavFace supports;
  ZavRiloShapeUtilities::GetFaces(cells, supports);
  RepeatRibbon(std::make_unique<ZavDynChamferRibbon>(edges, supports, first.GetTypeChamfer(), first.GetLeftValue(),
                                                     first.GetRightValue(), first.GetPropagationType()),
               edges);
}

void Impl::SetValues(ZavDynTypeChamfer type, double left, double right, int propagation) {
  _Type = type, _Left = left, _Right = right, _Propagation = propagation;
}

// --- One son for each part that is concerned --------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(int i, const ZavListPtrZavEdge& edges) {
  const ZavTopData data = CreateTopDataForSon();
  auto son = ZavCreateRiloShapeSingleChamferOpe(GetFactory(), &data, GetSingleInputPBodyWithLiveCheck(i), edges,
                                                &GetLiveInfra());
  if (GetDirectEditingMode()) son->SetDirectEditingMode();
  if (_RedoFeatureMode) son->SetRedoFeatureMode();
  if (_ApproxChamferMode) son->SetApproxChamferMode();
  return son;
}

void Impl::HandOver(int i, ZavRiloShapeOperator& op) {
  ZavRiloShapeSingleChamferOpe& son = *op.CastToSingleChamferOpe();
  ZavListPtrZavDynChamferRibbon ribbons;
  if (GetRibbonContext()) GetRibbonContext()->GetChamferRibbons(ribbons);
  for (ZavDynChamferRibbon* ribbon : ribbons) {
    ZavListPtrZavEdge edges;
    GetLocalListOfEdgesToModify(GetSingleInputPBodyWithoutLiveCheck(i), edges, &ribbon->GetEdge());
    if (edges.IsEmpty()) continue;
    HRESULT status = S_OK;
    if (edges.IsSameSet(ribbon->GetEdge())) {
      status = son.AppendRibbon(ribbon, GetRibbonContext()->GetRibbonOwner(ribbon));
    } else {
      ZavListPtrZavFace supports;  // of this part
      GetLocalListOfFacesToModify(GetSingleInputPBodyWithoutLiveCheck(i), supports, &ribbon->GetSupport());
      auto piece =
          std::make_unique<ZavDynChamferRibbon>(edges, supports, ribbon->GetTypeChamfer(), ribbon->GetLeftValue(),
                                                ribbon->GetRightValue(), ribbon->GetPropagationType());
      status = son.AppendRibbon(piece.get());
      if (status == S_OK) piece.release();
    }
    // Better no result than one without a chamfer that was asked for; the last error says why.
    if (status == E_INVALIDARG) ZAV_THROW(InternalOperator);
  }
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeChamfer;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  for (ZavEdge* edge : GetInputEdgesToModify()) AddInputObject(edge, 33);
  for (ZavFace* face : _Supports) AddInputObject(face, 33);
  ZavRiloShapeRibbonsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.CountedObjects(edges, "NbEdgesToChamfer");
  record.CountedObjects(supports, "NbSuportFaces");
  record.Kind(type, "TypeChamfer");
  ZavDynChamferRibbon::IsLeftLength(type) ? record.Length(left, "LeftValue") : record.Double(left, "LeftValue");
  ZavDynChamferRibbon::IsRightLength(type) ? record.Length(right, "RightValue") : record.Double(right, "RightValue");
  record.Short(propagation, "TypePropag");
  if (record.Since(3)) ribbons.Exchange(record);
  others.Exchange(record);
  record.Option(approximates, "ApproxChamferMode");
  record.Option(redoFeatureMode, "RedoFeatureMode");
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeRibbonsImpl::WriteInput(stream);
  Inputs inputs{_InputEdgesForReplay,      _Supports,          _Type,           _Left, _Right, _Propagation, {},
                ZavRiloShapeInputs(*this), _ApproxChamferMode, _RedoFeatureMode};
  if (GetRibbonContext()) inputs.ribbons.given = GetRibbonContext()->GetRibbonsToRecord(ZavDynFilletRibbon::Chamfer);
  ZavWriteInputs(stream, std::move(inputs));
}

template <class Cell>
static void DumpTags(ZavHoxOutput& output, const char* name, const ZavListPtr<Cell>& cells) {
  output << cells.Size() << "\n# -----------------------------\n";
  for (int i = 1; i <= cells.Size(); ++i)
    if (cells[i]) output << "  " << name << "[" << i << "] = " << cells[i]->GetTag() << "\n";
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeRibbonsImpl::Dump(output);
  DumpOperatorName(output, "LiveShapeChamfer");
  output << "  InputBody = tag " << (GetInputBody() ? GetInputBody()->GetTag() : 0)
         << "\n  Number of edges to Chamfer = ";
  DumpTags(output, "_Edges", GetInputEdgesToModify());
  output << "  Number of support faces= ";
  DumpTags(output, "_Support", _Supports);
  output << "  Chamfer Type = " << _Type << "\n  Left Value = " << _Left << "\n  Right Value = " << _Right
         << "\n  Propoagation type = " << _Propagation << "\n";
  if (GetRibbonContext()) GetRibbonContext()->Dump(output);
}
