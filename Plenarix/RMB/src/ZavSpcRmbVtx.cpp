/*
 * Ties a vertex to the border groups that meet there and gathers the face targets around it from
 * them; AddEdgeSpec has to run for all groups before CollectFromEdgeSpecs.
 */
#include "ZavSpcRmbVtx.h"

#include <algorithm>

#include "ZavRmbContainer.h"
#include "ZavSpcRmbEdg.h"
#include "ZavTopRmbVtx.h"

ZavSpcRmbVtx::ZavSpcRmbVtx(ZavRmbContainer* container, ZavTopRmbVtx* vertex)
    : ZavRmbObj(container, ZavRmbContainer::VertexTarget) {
  vertex->SetTarget(this);
}

void ZavSpcRmbVtx::AddEdgeSpec(ZavSpcRmbEdg* edge) {
  if (!_Edges.AppendIfAbsent(edge)) ThrowBadTopology();
}

bool ZavSpcRmbVtx::IsOnBorder() const {
  return std::any_of(_Edges.begin(), _Edges.end(), [](const ZavSpcRmbEdg* edge) { return edge->IsOneSided(); });
}

void ZavSpcRmbVtx::CollectFromEdgeSpecs() {
  if (!_Faces.IsEmpty() || _Edges.IsEmpty()) ThrowInvalidInput();
  for (const ZavSpcRmbEdg* edge : _Edges)
    for (const int side : {1, 2})
      if (ZavSpcRmbFac* face = edge->GetFaceSpec(side)) _Faces.AppendIfAbsent(face);
  // Around an inner vertex there are as many borders as faces, say 3 and 3; on a free border there
  // is one more, as with 3 borders around 2 faces.
  if (_Edges.Size() != _Faces.Size() + IsOnBorder()) ThrowBadTopology();
}
