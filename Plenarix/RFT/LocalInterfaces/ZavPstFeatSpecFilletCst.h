#pragma once
#include "ZavPstFeatSpec.h"
#include "ZavRftRibbon.h"

// Fillets of one radius that come off together.
class ZavPstFeatSpecFilletCst : public ZavPstFeatSpec {
 public:
  explicit ZavPstFeatSpecFilletCst(ZavTopRftContainer& container) : ZavPstFeatSpec(container, FilletSpec) {}
  void AddRibbon(const ZavRftRibbon& ribbon) { _Ribbons.push_back(ribbon); }
  void SetRadius(double radius) { _Radius = radius; }

  // Makes a specification of each set of ribbons that hang together, and answers how many sets there are; of one set,
  // nothing is made.
  int SplitByConnectivity() const;

  ZavRftFeatType GetSpecType() const override { return ZavRftFeatType_FilletCst; }
  void GetFeatureFaces(ZavListPtrZavPersistentFace& faces) const override;
  bool Owns(const ZavListPtrZavPersistentFace& faces) const override;
  bool TakeOff(ZavPersistentBody* body, const ComesOff& comesOff, bool maySomeStay) override;
  void TryAgain() override;

 private:
  std::unique_ptr<ZavHoxFeatSpec> MakeSpec(ZavPersistentBody* body) override;
  ZavPersistentBody* ApplySpec(const ZavHoxFeatSpec& spec, ZavPersistentBody* body) override;
  using Ribbons = std::vector<ZavRftRibbon>;
  std::vector<Ribbons> GetConnectedSets(
      ZavPersistentBody* body = nullptr) const;  // where they were found, or on a body
  ZavListPtrZavEdge GetSuperEdges(ZavRftRibbon& ribbon, ZavPersistentBody* body) const;

  Ribbons _Ribbons;
  double _Radius = 0;
};
