#pragma once
#include "ZavfynContext.h"

class ZavRiloInfra;
class ZavPersistentExtTopOperator;
class ZavWumBaseServices;

// The context of the live operators: reaches their infrastructure and data-model services, and keeps a best result only
// when the run is to leave one. Operators without inputs of their own use it as it is.
class ZavfynLiveContext : public ZavfynPersistentContext {
 public:
  ZavfynLiveContext(ZavBody& body, ZavPersistentExtTopOperator* op, ZavSoftwareConfiguration* configuration = nullptr);
  ZavfynLiveContext(ZavGeoFactory& factory, ZavPersistentExtTopOperator& op, ZavSoftwareConfiguration* configuration);
  ZavfynLiveContext* CastToLiveContext() override { return this; }

  ZavWumBaseServices* GetWumBaseServices() const;  // null without operator
  ZavRiloInfra& GetLiveInfra() const;              // throws in an infrastructure that is not a live one
  void SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) override;
  // Between checkpoints (-1) a search goes on when the caller wants the best result: it may come from that.
  bool IsInterrupted(bool report, int checkpoint, const char* file = "") override;

  // Whether an operator wants the best result of an interrupted run kept; `otherwise` is for one without run options.
  static bool IsBestResultWanted(const ZavfynPersistentContext& context, bool otherwise);
};
