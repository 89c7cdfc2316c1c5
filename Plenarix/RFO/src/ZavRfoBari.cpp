/*
 * Picks the fillet bundles that run between one cone and a plane or cylinder, gives each a boss
 * grown from its cone, and has the ring around that boss opened. Check must run first: it fills
 * _BFils and _Cones, two lists that share an index. Propagate then ties bundles to bosses, which
 * March relies on.
 */
#include "ZavRfoBari.h"

#include "ZavHoxOutput.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBoss.h"
#include "ZavRfoContainer.h"
#include "ZavRfoLists.h"
#include "ZavRibCtxt.h"
#include "ZavTopRibFac.h"

ZavRfoBari::ZavRfoBari(ZavRfoContainer* container) : ZavRfoObj(container, Bari), _Container(*container) {}

bool ZavRfoBari::Check() {
  for (int i = 1; i <= _Container.GetNbBFils(); ++i) {
    ZavListPtrZavTopRfoFac cones, others;
    if (GetContext().GetBariSupports())
      _Container.GetBFil(i)->GetConeSupportPairs(cones, others);
    else
      _Container.GetBFil(i)->GetConePlaneSupportPairs(cones, others);
    if (cones.Size() != 1 || !(others[1]->IsPlane() || others[1]->IsCylinder())) continue;
    _BFils.Append(_Container.GetBFil(i));
    _Cones.Append(cones[1]);
  }
  // If no bundle qualifies, all those of the container are given up.
  if (_BFils.IsEmpty())
    for (int i = 1; i <= _Container.GetNbBFils(); ++i) _Container.GetBFil(i)->Invalidate();
  return !_BFils.IsEmpty();
}

void ZavRfoBari::Propagate() {
  const bool areShared = Reaches(ZavRfoLevel_SharedBosses);
  for (int i = 1; i <= _BFils.Size(); ++i) {
    ZavRfoBoss* boss = _Cones[i]->GetBoss() ? _Cones[i]->GetBoss()->CastToBoss() : nullptr;
    // Below this level a cone that already has a boss costs the bundle its place; from it on, the
    // bundle joins that boss.
    if (boss && !areShared) {
      _BFils[i]->Invalidate();
      continue;
    }
    if (!boss) {
      boss = _Container.CreateBoss();
      boss->SetFirstFace(_Cones[i]);
      boss->Grow();
    }
    _BFils[i]->SetBoss(boss);
    boss->AddBundle(_BFils[i]);
  }
  // A separate loop, so that a shared boss has all its bundles before it propagates.
  for (int i = 1; i <= _Container.GetNbBosses(); ++i) {
    ZavRfoBoss* boss = _Container.GetBoss(i);
    boss->Propagate();
    if (!boss->IsRecognised() || !GetContext().GetMultiStifMode()) continue;
    if (const int count = boss->ComputeCrossCount())
      ZavHoxOutput::GetOut() << "\n " << count << " Stiffener(s) vu(s)\n";
  }
}

void ZavRfoBari::March() {
  for (ZavRfoBFil* bundle : _BFils) {
    if (bundle->IsEmpty() || !bundle->IsValid()) continue;
    if (bundle->GetNbJoins() > 0 || !Reaches(ZavRfoLevel_SpecialJoints))
      bundle->MarchBoss();
    else
      bundle->Invalidate();  // a ring without corners comes off like any other ribbon
  }
}
