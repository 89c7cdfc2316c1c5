/*
 * Grows a set of faces outward from one seed face, asking AcceptNeighbour about the faces met on
 * the way. The seed must be set first, then Grow runs once and closes the feature; IsRecognised
 * throws before that point.
 */
#include "ZavRfoFeature.h"

#include <algorithm>

#include "ZavHashTable.h"
#include "ZavHoxnull.h"
#include "ZavRfoLists.h"
#include "ZavRibBone.h"
#include "ZavTopRibFac.h"

void ZavRfoFeature::SetFirstFace(ZavTopRfoFac* face) {
  if (!face) return ZavHoxnull();
  if (!_Faces.IsEmpty()) ThrowInvalidInput();
  _Faces.Append(face);
}

void ZavRfoFeature::Start() {
  if (_Faces.Size() != 1 || _Started) ThrowInvalidInput();
  _Started = true;
}

void ZavRfoFeature::Grow() {
  if (_Closed) ThrowInvalidInput();
  Start();
  ZavHashTable<ZavTopRfoFac> accepted(_Faces), rejected;
  // Size() is read again on every pass, so a face accepted inside the loop gets its own turn
  // later. Growth stops once the accepted faces bring in nothing new.
  for (int i = 1; i <= accepted.Size(); ++i) {
    ZavTopRfoFac* face = accepted[i];
    if (!face->AreEdgesBuilt()) face->BuildEdges();
    ZavListPtrZavTopRfoFac neighbours;
    ZavListPtrZavTopRfoEdg over;
    face->GetNeighbourFaces(neighbours, 1, &over);
    for (int k = 1; k <= neighbours.Size(); ++k) {
      ZavTopRfoFac* neighbour = neighbours[k];
      if (accepted.Contains(neighbour) || rejected.Contains(neighbour)) continue;
      if (!neighbour->AreEdgesBuilt()) neighbour->BuildEdges();
      // Edge over[k] is where neighbours[k] was met. A face skipped here goes into neither table,
      // so it can still be judged when reached across another edge.
      if (neighbour->GetLoopOfEdge(over[k]) > 1) continue;  // it stands on that face
      (AcceptNeighbour(face, neighbour) ? accepted : rejected).Insert(neighbour);
    }
  }
  _Faces = accepted.GetList();
  _RejectedFaces = rejected.GetList();
  Close();
}

bool ZavRfoFeature::IsRecognised() const {
  if (!_Closed) ThrowInvalidInput();
  // Computed at the first query and then kept.
  if (!_Recognised) _Recognised = ComputeStatus();
  return *_Recognised;
}

bool ZavRfoFeature::TouchesRibbon(const ZavRfoRibbon* ribbon) const {
  return std::any_of(_Faces.begin(), _Faces.end(),
                     [&](const ZavTopRfoFac* face) { return ribbon->IsNeighbourFace(face); });
}
bool ZavRfoFeature::TouchesBoneSupports(const ZavRfoBone* bone) const {
  return std::any_of(_Faces.begin(), _Faces.end(),
                     [&](const ZavTopRfoFac* face) { return bone->IsSupportRfoFac(face); });
}
