/*
 * Lets the base class recognise chamfers by measuring, then uses the followers gathered in
 * _Followers to restore sides and angles as they were built, and to declare strips that
 * recognition left without a meaning.
 */
#pragma once
#include "ZavFilletManifoldCreatorInfraContext.h"

// The same for chamfers.
class ZavChamferManifoldCreatorInfraContext : public ZavChamferRecognizer {
 public:
  HRESULT CreateImageManifolds() override;
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  ZavChamferManifoldCreatorInfraContext* GetAsChamferManifoldCreatorInfraContext() override { return this; }

  // Those that are there already stay.
  void SetChamferBoneFollowers(const ZavListPtr<ZavRiloContextualFeatureFollower>& followers, int numOperatorId = 0) {
    _Followers.Append(followers, numOperatorId);
  }

 private:
  ZavRibbonFollowers _Followers;
};
