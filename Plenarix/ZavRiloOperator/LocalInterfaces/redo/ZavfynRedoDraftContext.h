#pragma once
#include "ZavfynLiveContext.h"
#include "ZavfynRemoveRedoDraftGroup.h"

// Leans its faces again after an edit.
class ZavfynRedoDraftGroup : public ZavfynRemoveRedoDraftGroup {
 public:
  ZavfynRedoDraftGroup(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& data)
      : ZavfynRemoveRedoDraftGroup(context, chain, data) {}

  // Null when that cannot be done; a warning then tells why, with the faces.
  ZavPersistentBody* ComputeDraft(ZavRiloInfra& infra, ZavPersistentBody* body);
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
};

// The drafts that one redo puts back.
class ZavfynRedoDraftContext : public ZavfynLiveContext {
 public:
  using Group = ZavfynRedoDraftGroup;
  ZavfynRedoDraftContext(ZavBody& body, ZavPersistentExtTopOperator* op, ZavSoftwareConfiguration* configuration);
  ZavfynRedoDraftContext* CastToRedoDraftContext() override { return this; }

  Group& AppendRedoDraftGroup(const Group::Data& data);
  ZavfynInputs<Group> GetGroups() const { return ZavfynInputs<Group>(GetAdmin(0)); }
  void Dump(ZavHoxOutput& output) const override;
};
