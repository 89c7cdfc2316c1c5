#pragma once
#include <vector>

#include "ZavDeclarativeManifoldAgent.h"
#include "ZavManifold.h"
#include "ZavMathDirection.h"

class ZavHoxJournalList;
class ZavRiloContextualFeatureFollower;

// Faces that were drafted by one angle, in degrees.
struct FYNDraftRibbon {
  double angle = 0;
  ZavListPtrZavFace faces;
};

// What one run of the draft operator drafted, as the faces were before it.
struct FYNDraftDomain {
  ZavMathDirection pulling;
  std::vector<FYNDraftRibbon> ribbons;
  ZavListPtrZavFace neutralFaces;
  std::optional<ZavMathPlane> neutralPlane = {};
};

// Declares faces to be drafts: those that a draft operator has just leaned, and those that an edit leaned again.
class ZavDraftManifoldCreatorInfraContext : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 13; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  ZavDraftManifoldCreatorInfraContext* GetAsDraftManifoldCreatorInfraContext() override { return this; }

  // Of drafts that were taken off and put back.
  void SetDraftManifoldFollowers(const ZavListPtr<ZavRiloContextualFeatureFollower>& followers) {
    _Followers = followers;
  }
  // What became of the faces that the domains name; copied. Without it they are looked for as they are.
  void SetCreationJournal(const ZavHoxJournalList* journal, const std::vector<FYNDraftDomain>& domains);

 private:
  ZavListPtr<ZavRiloContextualFeatureFollower> _Followers;
  std::vector<FYNDraftDomain> _Domains;  // on the faces as they are now
};
