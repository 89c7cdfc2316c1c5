#include "ZavRfoBari.h"

#include "ZavRfoBFil.h"
#include "ZavRfoBoss.h"
#include "ZavRfoContainer.h"
#include "ZavTopRfoFac.h"

bool ZavRfoBari::Check() {
  for (int i = 1; i <= GetContainer()->GetNbBFils(); ++i) {
    ZavListPtrZavTopRfoFac cones, others;
    GetContainer()->GetBFil(i)->GetConeSupportPairs(cones, others);
    if (cones.Size() != 1 || !(others[1]->IsPlane() || others[1]->IsCylinder())) continue;
    _BFils.Append(GetContainer()->GetBFil(i));
    _Cones.Append(cones[1]);
  }
  if (_BFils.IsEmpty())
    for (int i = 1; i <= GetContainer()->GetNbBFils(); ++i) GetContainer()->GetBFil(i)->Invalidate();
  return !_BFils.IsEmpty();
}

void ZavRfoBari::Propagate() {
  for (int i = 1; i <= _BFils.Size(); ++i) {
    ZavRfoBoss* boss = _Cones[i]->GetBoss();
    if (!boss) {
      boss = GetContainer()->CreateBoss();
      boss->Grow(_Cones[i]);
    }
    _BFils[i]->SetBoss(boss);
    boss->AddBundle(_BFils[i]);
  }
  for (int i = 1; i <= GetContainer()->GetNbBosses(); ++i) GetContainer()->GetBoss(i)->Propagate();
}

void ZavRfoBari::March() {
  for (ZavRfoBFil* bundle : _BFils) {
    if (bundle->IsEmpty() || !bundle->IsValid()) continue;
    if (bundle->GetNbJoins() > 0)
      bundle->MarchBoss();
    else
      bundle->Invalidate();  // a ring without corners comes off like any other ribbon
  }
}
