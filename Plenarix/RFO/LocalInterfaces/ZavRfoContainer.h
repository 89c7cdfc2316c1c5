#pragma once
#include "ZavRfoBFil.h"
#include "ZavRibContainer.h"

// The ribbon model of one order, with the features of the solid that change it. Owns all of them.
class ZavRfoContainer : public ZavRibContainer {
 public:
  using ZavRibContainer::ZavRibContainer;

  ZavRfoBFil* CreateBFil() { return ZavRfoBFil::Of(ZavRibContainer::CreateBFil()); }
  ZavRfoBFil* GetBFil(int i) const { return ZavRfoBFil::Of(ZavRibContainer::GetBFil(i)); }

  ZavRfoBoss* CreateBoss();
  ZavRfoStif* CreateStif();
  ZavRfoBoss* GetBoss(int i) const { return At(_Bosses, i); }  // from 1
  int GetNbBosses() const { return _Bosses.Size(); }
  const ZavListPtrZavRfoStif& GetStifs() const { return _Stifs; }

  // One of each; a second call throws.
  ZavRfoCasc* CreateCasc();
  ZavRfoBari* CreateBari();
  ZavRfoRaid* CreateRaid();

 protected:
  std::unique_ptr<ZavRibBFil> MakeBFil() override;

 private:
  template <class T>
  T* Make() {
    return Keep(std::make_unique<T>(this));
  }
  template <class T>
  T* MakeOnce(T*& field) {
    if (field) ThrowInvalidInput();
    return field = Make<T>();
  }

  ZavListPtrZavRfoBoss _Bosses;
  ZavListPtrZavRfoStif _Stifs;
  ZavRfoCasc* _Casc = nullptr;
  ZavRfoBari* _Bari = nullptr;
  ZavRfoRaid* _Raid = nullptr;
};
