#include "ZavRfoBari.h"

#include "ZavHoxOutput.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBoss.h"
#include "ZavRfoContainer.h"
#include "ZavRfoCtxt.h"
#include "ZavTopRfoFac.h"

bool ZavRfoBari::Check() {
  for (int i = 1; i <= GetContainer()->GetNbBFils(); ++i) {
    ZavListPtrZavTopRfoFac cones, others;
    if (GetContext().GetBariSupports())
      GetContainer()->GetBFil(i)->GetConeSupportPairs(cones, others);
    else
      GetContainer()->GetBFil(i)->GetConePlaneSupportPairs(cones, others);
    if (cones.Size() != 1 || !(others[1]->IsPlane() || others[1]->IsCylinder())) continue;
    _BFils.Append(GetContainer()->GetBFil(i));
    _Cones.Append(cones[1]);
  }
  if (_BFils.IsEmpty())
    for (int i = 1; i <= GetContainer()->GetNbBFils(); ++i) GetContainer()->GetBFil(i)->Invalidate();
  return !_BFils.IsEmpty();
}

void ZavRfoBari::Propagate() {
  const bool areShared = Reaches(ZavRfoLevel_SharedBosses);
  for (int i = 1; i <= _BFils.Size(); ++i) {
    ZavRfoBoss* boss = _Cones[i]->GetBoss();
    if (boss && !areShared) {
      _BFils[i]->Invalidate();
      continue;
    }
    if (!boss) {
      boss = GetContainer()->CreateBoss();
      boss->SetFirstFace(_Cones[i]);
      boss->Grow();
    }
    _BFils[i]->SetBoss(boss);
    boss->AddBundle(_BFils[i]);
  }
  for (int i = 1; i <= GetContainer()->GetNbBosses(); ++i) {
    ZavRfoBoss* boss = GetContainer()->GetBoss(i);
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
