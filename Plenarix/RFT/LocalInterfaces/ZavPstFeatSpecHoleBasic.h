/*
 * Holds its own copy of the recognised hole, so it outlasts the builder that read it. Taking off
 * is inherited unchanged: the hole comes off in one piece or not at all.
 */
#pragma once
#include "ZavPstFeatSpec.h"
#include "ZavRftHole.h"

// One plain hole.
class ZavPstFeatSpecHoleBasic : public ZavPstFeatSpec {
 public:
  ZavPstFeatSpecHoleBasic(ZavTopRftContainer& container, const ZavRftHole& hole)
      : ZavPstFeatSpec(container, HoleSpec), _Hole(hole) {}

  ZavRftFeatType GetSpecType() const override { return ZavRftFeatType_HoleBasic; }
  void GetFeatureFaces(ZavListPtrZavPersistentFace& faces) const override;
  bool Owns(const ZavListPtrZavPersistentFace& faces) const override;

 private:
  std::unique_ptr<ZavHoxFeatSpec> MakeSpec(ZavPersistentBody* body) override;
  ZavPersistentBody* ApplySpec(const ZavHoxFeatSpec& spec, ZavPersistentBody* body) override;

  ZavRftHole _Hole;
};
