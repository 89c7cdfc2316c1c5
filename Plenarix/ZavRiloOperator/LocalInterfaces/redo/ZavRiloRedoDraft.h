#pragma once
#include "ZavRiloRedoSpecificFeature.h"
#include "ZavfynRedoDraftContext.h"

// Leans the faces again whose drafts came off: about what their neutral faces are now, by the old values or by those
// that the edit asks for. Drafts of equal values about the same faces return in one step. One that cannot return is
// left out, with a warning; its follower says so.
class ZavRiloRedoDraft : public ZavRiloRedoSpecificFeature {
 public:
  ZavRiloRedoDraft(const ZavTopData& data, ZavPersistentBody* body, Structure* structure, ZavRiloInfra& infra,
                   int numOperatorId, ZavfynAgentInputDataCarrier* carrier);
  ZavRiloRedoDraft* GetAsRedoDraft() override { return this; }
  int RunPersistentOperator() override;

  // What returns in one step.
  struct Draft {
    ZavfynRedoDraftGroup::Data data;
    Followers followers;
  };

 private:
  ZavfynRedoDraftGroup::Data GetDraftGroupData(const ZavRiloContextualFeatureFollower& follower) const;
  std::vector<Draft> MergeEquivalentDraftFollowers() const;

  ZavfynRedoDraftContext _Context;
};
