#include "ZavRiloShapeChamferImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "TopologicalBasic.h"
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
  _Bevels.Give({{std::shared_ptr<void>(), ribbon}});
  return S_OK;
}

std::unique_ptr<ZavDynChamferRibbon> ZavRibbonOn(const ZavDynChamferRibbon& ribbon, const ZavListPtrZavEdge& edges,
                                                 const ZavListPtrZavFace& supports) {
  return std::make_unique<ZavDynChamferRibbon>(edges, supports, ribbon.GetTypeChamfer(), ribbon.GetLeftValue(),
                                               ribbon.GetRightValue(), ribbon.GetPropagationType());
}

std::unique_ptr<ZavDynChamferRibbon> ZavRibbonAt(const ZavRiloShapeHyperNavigator& there,
                                                 const ZavDynChamferRibbon& ribbon) {
  return there.ReplicateChamferRibbon(ribbon);
}

void Impl::SetValues(ZavDynTypeChamfer type, double left, double right, int propagation) {
  _Type = type, _Left = left, _Right = right, _Propagation = propagation;
}

// Among several chamfers that would only come out as a round that is in their way.
void Impl::CheckGivenValues() {
  ZavRiloShapeRibbonsImpl::CheckGivenValues();
  if (_RedoFeatureMode || !GetRibbonContext()) return;
  const auto isSmooth = [&](const ZavEdge* edge) {
    return TopologicalBasic::GetGlobalSharpness(edge, GetInputBody()).IsSmooth();
  };
  ZavListPtrZavDynChamferRibbon ribbons;
  GetRibbonContext()->GetChamferRibbons(ribbons);
  for (const ZavDynChamferRibbon* ribbon : ribbons)
    if (const ZavListPtrZavEdge& edges = ribbon->GetEdge(); std::all_of(edges.begin(), edges.end(), isSmooth))
      ZavRefuseInput("The faces beside the edge run on smoothly.", ZavListPtrZavCell(edges));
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

// Better no result than one without a chamfer that was asked for; the last error says why.
void Impl::HandOver(int i, ZavRiloShapeOperator& son) {
  if (HandOverRibbons(_Bevels, i, *son.CastToSingleChamferOpe()) == E_INVALIDARG) ZAV_THROW(InternalOperator);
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
