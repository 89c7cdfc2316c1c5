#include "ZavSpcRmbEdg.h"

#include <algorithm>

#include "ZavHashTable.h"
#include "ZavRmbContainer.h"
#include "ZavSpcRmbVtx.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbVtx.h"

ZavSpcRmbEdg::ZavSpcRmbEdg(ZavRmbContainer* container, ZavTopRmbEdg* edge, ZavSpcRmbFac* first, ZavSpcRmbFac* second)
    : ZavRmbObj(container, ZavRmbContainer::EdgeTarget), _First(first), _Second(second) {
  AddEdge(edge);
}

void ZavSpcRmbEdg::AddEdge(ZavTopRmbEdg* edge) {
  if (!_Edges.AppendIfAbsent(edge)) ThrowInvalidInput();
  edge->SetTargetEdge(this);
}

ZavSpcRmbFac* ZavSpcRmbEdg::GetFaceSpec(int side) const {
  if (side != 1 && side != 2) ThrowInvalidInput();
  return side == 1 ? _First : _Second;
}
ZavSpcRmbFac* ZavSpcRmbEdg::GetOtherFaceSpec(const ZavSpcRmbFac* face) const {
  if (face != _First && face != _Second) ThrowBadTopology();
  return face == _First ? _Second : _First;
}

bool ZavSpcRmbEdg::IsSmooth() const {
  const auto shortest =
      std::min_element(_Edges.begin(), _Edges.end(),
                       [](const ZavTopRmbEdg* a, const ZavTopRmbEdg* b) { return a->GetLength() < b->GetLength(); });
  return (*shortest)->IsSmooth();
}

double ZavSpcRmbEdg::GetMaximumGap() const {
  double gap = 0;
  for (ZavTopRmbEdg* edge : _Edges) gap = std::max(gap, edge->GetMaxGap());
  return gap;
}

void ZavSpcRmbEdg::BuildVertexSpecs() {
  if (_Start) ThrowInvalidInput();
  ZavHashTable<ZavTopRibVtx> met, inner;
  for (const ZavTopRmbEdg* edge : _Edges)
    for (ZavTopRibVtx* vertex : {edge->GetStVertex(), edge->GetEnVertex()})
      if (!met.Insert(vertex)) inner.Insert(vertex);
  const ZavListPtr<ZavTopRibVtx> ends = met.GetList().Difference(inner.GetList());
  if (ends.IsEmpty()) ThrowNotImplemented();
  if (ends.Size() != 2) ThrowBadTopology();
  auto* container = static_cast<ZavRmbContainer*>(GetContainer());
  _Start = container->GetOrCreateSpcVtx(static_cast<ZavTopRmbVtx*>(ends[1]));
  _End = container->GetOrCreateSpcVtx(static_cast<ZavTopRmbVtx*>(ends[2]));
  _Start->AddEdgeSpec(this), _End->AddEdgeSpec(this);
}
