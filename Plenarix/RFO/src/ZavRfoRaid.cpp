/*
 * Turns bundles that have two usable ends into stiffeners. Check gathers them in _BFils, _Ends1
 * and _Ends2, where one index describes one bundle; Propagate throws if that left nothing, creates
 * the stiffeners and then lets the bundles propagate them.
 */
#include "ZavRfoRaid.h"

#include "ZavMathPlane.h"
#include "ZavRfoBFil.h"
#include "ZavRfoContainer.h"
#include "ZavRfoLists.h"
#include "ZavRfoStif.h"
#include "ZavTopRibFac.h"

ZavRfoRaid::ZavRfoRaid(ZavRfoContainer* container) : ZavRfoObj(container, Raid), _Container(*container) {}

bool ZavRfoRaid::Check() {
  for (int i = 1; i <= _Container.GetNbBFils(); ++i) {
    ZavRfoBFil* bundle = _Container.GetBFil(i);
    ZavTopRfoFac *end1, *end2;
    ZavMathPlane middle;
    if (bundle->IsEmpty() || !bundle->IsValid() || !bundle->GetLoneBoneEnds(end1, end2, middle)) continue;
    _BFils.Append(bundle);
    _Ends1.Append(end1), _Ends2.Append(end2);
  }
  // Bundles are invalidated here only if none qualified; otherwise the unfit ones are merely left
  // out.
  if (_BFils.IsEmpty())
    for (int i = 1; i <= _Container.GetNbBFils(); ++i) _Container.GetBFil(i)->Invalidate();
  return !_BFils.IsEmpty();
}

void ZavRfoRaid::Propagate() {
  if (_BFils.IsEmpty()) ThrowInvalidInput();
  ZavListPtrZavTopRfoFac told;
  for (int i = 1; i <= _BFils.Size(); ++i) {
    // A fin that is round at both ends is one stiffener, told by the first of them.
    if (told.Contains(_Ends1[i]) || told.Contains(_Ends2[i])) {
      // With ends A, B on the first bundle and B, C on the second, the second is dropped and C is
      // not marked as told.
      _BFils[i]->Invalidate();
      continue;
    }
    told.Append(_Ends1[i]), told.Append(_Ends2[i]);
    ZavListPtrZavTopRfoFac faces;
    _BFils[i]->GetFaceWrappers(faces);
    // From this level on a stiffener gets its own two ends; below it, those of every gathered
    // bundle.
    if (Reaches(ZavRfoLevel_Stiffeners))
      faces.Append(_Ends1[i]), faces.Append(_Ends2[i]);
    else
      faces.AppendIfAbsent(_Ends1), faces.AppendIfAbsent(_Ends2);
    ZavRfoStif* stiffener = _Container.CreateStif();
    stiffener->SetFaces(faces);
    _BFils[i]->SetStiffener(stiffener);
  }
  for (ZavRfoBFil* bundle : _BFils)
    if (!bundle->IsEmpty() && bundle->IsValid() && bundle->PropagateStiffener() != 0) bundle->Invalidate();
}
