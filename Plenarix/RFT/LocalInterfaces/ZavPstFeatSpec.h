#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "ZavHoxFeatSpec.h"
#include "ZavPersistentCell.h"
#include "ZavRftObj.h"

class ZavHoxJournalList;

// A feature that was recognised, in terms that outlast edits: it can be named on any body of the run and put back
// there.
class ZavPstFeatSpec : public ZavRftObj {
 public:
  using ZavRftObj::ZavRftObj;

  virtual ZavRftFeatType GetSpecType() const = 0;
  virtual void GetFeatureFaces(ZavListPtrZavPersistentFace& faces) const = 0;  // what has to go
  virtual bool Owns(const ZavListPtrZavPersistentFace& faces) const = 0;       // any of them, corners apart
  // Takes the feature off a body piece by piece: a failure is dear, and shall not spoil the others. Where some may
  // stay, those become a specification of their own, that stays on the body. False, and nothing has changed, where none
  // came off or one would have to stay.
  using ComesOff = std::function<bool(ZavPstFeatSpec&)>;
  virtual bool TakeOff(ZavPersistentBody* body, const ComesOff& comesOff, bool maySomeStay) { return comesOff(*this); }
  // Of one that stays: makes a specification of it that has its turn at the end, as what was in its way is gone.
  virtual void TryAgain() {}

  // How to put it back on a body without it; made once for each body. Throws when that cannot be told.
  ZavHoxFeatSpec* GetSpec(ZavPersistentBody* body);
  // The body with the feature put back, made once. Throws when it cannot be.
  ZavPersistentBody* GetResult(ZavPersistentBody* body);

  void MarkProcessed() { _IsProcessed = true; }  // it stays on the body
  bool IsProcessed() const { return _IsProcessed; }

 protected:
  virtual std::unique_ptr<ZavHoxFeatSpec> MakeSpec(ZavPersistentBody* body) = 0;
  virtual ZavPersistentBody* ApplySpec(const ZavHoxFeatSpec& spec, ZavPersistentBody* body) = 0;

 private:
  struct OnBody {
    ZavPersistentBody* body;
    std::unique_ptr<ZavHoxFeatSpec> spec;
    ZavPersistentBody* result = nullptr;
  };
  OnBody& On(ZavPersistentBody* body);

  std::vector<OnBody> _Bodies;
  bool _IsProcessed = false;
};
