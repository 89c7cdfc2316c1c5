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

void ZavSpcRmbEdg::BuildVertexSpecs() {
  if (_HasEnds) ThrowInvalidInput();
  ZavHashTable<ZavTopRibVtx> met, inner;
  for (const ZavTopRmbEdg* edge : _Edges)
    for (ZavTopRibVtx* vertex : {edge->GetStVertex(), edge->GetEnVertex()})
      if (!met.Insert(vertex)) inner.Insert(vertex);
  const ZavListPtr<ZavTopRibVtx> ends = met.GetList().Difference(inner.GetList());
  if (ends.IsEmpty()) ThrowNotImplemented();
  if (ends.Size() != 2) ThrowBadTopology();
  auto* container = static_cast<ZavRmbContainer*>(GetContainer());
  for (ZavTopRibVtx* end : ends) container->GetOrCreateSpcVtx(static_cast<ZavTopRmbVtx*>(end))->AddEdgeSpec(this);
  _HasEnds = true;
}
