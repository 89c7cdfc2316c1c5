#pragma once
#include "ZavDeclarativeManifoldAgent.h"

// Agents that declare patterns. An infrastructure holds one of them at most.
class ZavCellManifoldPatternCreator : public ZavDeclarativeManifoldAgent {
 public:
  ZavCellManifoldPatternCreator* GetAsCellManifoldPatternCreator() override { return this; }
  bool IsAllowedToWorkOnCellManifoldWithoutAdvancedParentDeclarativeManifold() const override { return false; }
  virtual void AppendNoPatternFaces(const ZavListPtrZavFace& faces) {}  // they take part in no pattern
};
