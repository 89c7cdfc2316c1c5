/*
 * Grows a group of faces outwards from a seed and hands it to the derived classes. Propagate runs
 * once: it offers neighbours to Accept, adds those taken and lets Finish draw the conclusions. The
 * other methods give the faces that are not micro, their targets and a trace.
 */
#include "ZavRmbPpg.h"

#include <algorithm>
#include <cmath>

#include "ZavCell.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavRmbContainer.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"

ZavRmbPpg::ZavRmbPpg(ZavRmbContainer* container, unsigned type, ZavTopRmbFac* seed)
    : ZavRmbObj(container, type), _Seed(seed), _Group{seed} {}

const ZavRmbSettings& ZavRmbPpg::GetSettings() const {
  return static_cast<const ZavRmbContainer*>(GetContainer())->GetSettings();
}

void ZavRmbPpg::RemoveFace(ZavTopRmbFac* face) {
  if (!_Group.Remove(face)) ThrowInvalidInput();
}

void ZavRmbPpg::Propagate() {
  if (_Done || IsEmpty() || _Seed->IsIgnored()) ThrowInvalidInput();
  // Refused faces are remembered too, so Accept sees a face once at most, whichever members touch
  // it.
  ZavHashTable<ZavTopRmbFac> seen(_Group);
  const int loop = GetLoopMode();
  for (int i = 1; i <= _Group.Size(); ++i) {  // the group grows on the way
    ZavTopRmbFac* current = _Group[i];
    ZavListPtrZavTopRmbEdg over;
    const ZavListPtrZavTopRmbFac neighbours = current->GetNeighbours(loop, &over);
    for (int k = 1; k <= neighbours.Size(); ++k) {
      ZavTopRmbFac* neighbour = neighbours[k];
      // This stands before the face is marked as seen, so it may still be reached over an edge of
      // its first loop.
      if (loop == 1 && neighbour->GetLoopOfEdge(over[k]) > 1) continue;
      if (seen.Insert(neighbour) && !neighbour->IsIgnored() && Accept(current, neighbour)) _Group.Append(neighbour);
    }
  }
  Finish();
  _Done = true;
}

ZavListPtrZavTopRmbFac ZavRmbPpg::GetSolidFaces() const {
  return ZavTopRmbFac::SolidOnes(_Group);
}

ZavListPtrZavSpcRmbFac ZavRmbPpg::GetTargets() const {
  ZavListPtrZavSpcRmbFac targets;
  // Pieces with a common target yield it once, and faces without a target are passed over.
  for (const ZavTopRmbFac* face : GetSolidFaces())
    if (face->GetTarget()) targets.AppendIfAbsent(face->GetTarget());
  return targets;
}

void ZavRmbPpg::TraceFaces(const char* name) const {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  double area = 0;
  for (ZavTopRmbFac* face : _Group) area += face->GetArea();
  out << "\n\n----------------- " << name << _Seed->GetCell()->GetTag() << " Analyse (" << _Group.Size()
      << " faces dont " << _Group.Size() - GetSolidFaces().Size() << " micro)     -----------------\n     ";
  for (ZavTopRmbFac* face : _Group)
    out << " " << face->GetCell()->GetTag() << " (" << std::trunc(1000 * face->GetArea() / area) / 10 << "%"
        << (face->IsMicro() ? " - microface)" : ")");
}
