#pragma once
#include <memory>

#include "ZavOperatorRecord.h"
#include "ZavfynBodySystemUtil.h"

// Body systems that go with their last holder: copies of what an operator was given, or what it read from a record.
class OwnedBodySystems {
 public:
  using Systems = ZavListPtrZavRiloShapeBodySystem;

  OwnedBodySystems() = default;
  explicit OwnedBodySystems(const Systems& originals) { ZavfynBodySystemUtil::CopyList(originals, _Holder->systems); }

  const Systems& Get() const { return _Holder->systems; }
  void Append(std::unique_ptr<ZavRiloShapeBodySystem> system) { _Holder->systems.Append(system.release()); }

  // Gives the originals back the bodies that they had.
  void RestoreTo(const Systems& originals) const {
    for (int i = 1; i <= originals.Size(); ++i)
      for (int slot = 1; originals[i] && slot <= originals[i]->GetNbBodies(); ++slot)
        if (ZavBody* body = Get()[i]->GetBody(slot); originals[i]->GetBody(slot) != body)
          originals[i]->SetBodyAtSlot(slot, body);
  }

  void Exchange(ZavOperatorRecord& record) {
    if (record.IsReading())
      ZavfynBodySystemUtil::UnStreamList(_Holder->systems, record.GetStream(), *record.GetFactory());
    else
      ZavfynBodySystemUtil::StreamList(_Holder->systems, record.GetStream());
  }

 private:
  struct Holder {
    Systems systems;
    ~Holder() { ZavfynBodySystemUtil::CleanCopyList(systems); }
  };
  std::shared_ptr<Holder> _Holder = std::make_shared<Holder>();
};
