/*
 * Creates and hands out the objects the container holds. Bosses and stiffeners pile up in lists
 * that count from 1, so the new entry sits at Size(); the other kinds go through MakeOnce on a
 * single member.
 */
#include "ZavRfoContainer.h"

#include "ZavRfoBari.h"
#include "ZavRfoBoss.h"
#include "ZavRfoCasc.h"
#include "ZavRfoRaid.h"
#include "ZavRfoStif.h"

std::unique_ptr<ZavRibBFil> ZavRfoContainer::MakeBFil() {
  return std::make_unique<ZavRfoBFil>(this);
}
ZavRfoBoss* ZavRfoContainer::CreateBoss() {
  _Bosses.Append(Make<ZavRfoBoss>());
  return _Bosses[_Bosses.Size()];
}
ZavRfoStif* ZavRfoContainer::CreateStif() {
  _Stifs.Append(Make<ZavRfoStif>());
  return _Stifs[_Stifs.Size()];
}
ZavRfoCasc* ZavRfoContainer::CreateCasc() {
  SetCascades(MakeOnce(_Casc));
  return _Casc;
}
ZavRfoBari* ZavRfoContainer::CreateBari() {
  return MakeOnce(_Bari);
}
ZavRfoRaid* ZavRfoContainer::CreateRaid() {
  return MakeOnce(_Raid);
}
