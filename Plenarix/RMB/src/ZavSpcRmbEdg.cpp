#include "ZavSpcRmbEdg.h"

#include <algorithm>

#include "ZavRmbContainer.h"
#include "ZavSpcRmbFac.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"

ZavSpcRmbEdg::ZavSpcRmbEdg(ZavRmbContainer* container, ZavTopRmbEdg* edge, ZavSpcRmbFac* first, ZavSpcRmbFac* second)
    : ZavRmbObj(container, ZavRmbContainer::EdgeTarget), _First(first), _Second(second) {
  AddEdge(edge);
}

void ZavSpcRmbEdg::AddEdge(ZavTopRmbEdg* edge) {
  if (!_Edges.AppendIfAbsent(edge)) ThrowInvalidInput();
  edge->SetTargetEdge(this);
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

bool ZavSpcRmbEdg::IsStep() const {
  const auto isApart = [&](ZavTopRmbEdg* edge) { return edge->GetMaxGap() > 100 * GetResolution(); };
  return _Second && _First->IsPlane() && _Second->IsPlane() && IsSmooth() &&
         std::any_of(_Edges.begin(), _Edges.end(), isApart);
}

ZavListPtrZavCell ZavSpcRmbEdg::GetFaceCells() const {
  ZavListPtrZavCell cells;
  for (const ZavTopRmbEdg* edge : _Edges)
    for (int i = 1; i <= edge->GetNbFaces(); ++i) cells.AppendIfAbsent(edge->GetFace(i)->GetCell());
  return cells;
}
