/*
 * Joins the edges between the same two face targets into one border: an edge is taken only once,
 * points back at its group, and either face can ask for the one opposite.
 */
#include "ZavSpcRmbEdg.h"

#include <algorithm>

#include "ZavRmbContainer.h"
#include "ZavSpcRmbFac.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"

ZavSpcRmbEdg::ZavSpcRmbEdg(ZavRmbContainer* container, ZavTopRmbEdg* edge, ZavSpcRmbFac* first, ZavSpcRmbFac* second)
    : ZavRmbObj(container, ZavRmbContainer::EdgeTarget), _First(first), _Second(second) {
  // A group is born with one edge, so _Edges is not empty when IsSmooth searches it.
  AddEdge(edge);
}

void ZavSpcRmbEdg::AddEdge(ZavTopRmbEdg* edge) {
  if (!_Edges.AppendIfAbsent(edge)) ThrowInvalidInput();
  edge->SetTargetEdge(this);
}

ZavSpcRmbFac* ZavSpcRmbEdg::GetOtherFaceSpec(const ZavSpcRmbFac* face) const {
  // The answer may still be null, where the border has no face on its far side.
  if (face != _First && face != _Second) ThrowBadTopology();
  return face == _First ? _Second : _First;
}

bool ZavSpcRmbEdg::IsSmooth() const {
  const auto shortest =
      std::min_element(_Edges.begin(), _Edges.end(),
                       [](const ZavTopRmbEdg* a, const ZavTopRmbEdg* b) { return a->GetLength() < b->GetLength(); });
  return (*shortest)->IsSmooth();
}
