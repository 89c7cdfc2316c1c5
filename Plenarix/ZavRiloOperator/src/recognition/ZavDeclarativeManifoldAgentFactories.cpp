/*
 * Builds the concrete recognizers and agents and returns them as ZavDeclarativeManifoldAgent, so
 * calling code can work with the base type alone. The caller owns the returned object through the
 * unique_ptr. Arguments go to the constructors as they come, with no null check here, so whatever
 * a constructor requires is up to the caller.
 */
#include "ZavDeclarativeManifoldAgentFactories.h"

#include "ZavCopyRecognizers.h"
#include "ZavDRepSeedAgent.h"
#include "ZavFormRecognizers.h"
#include "ZavPatternAdvancedRecognizer.h"
#include "ZavStampRecognizer.h"
#include "ZavWallAndBendRecognizer.h"

using Agent = std::unique_ptr<ZavDeclarativeManifoldAgent>;

Agent ZavCreatePatternAdvancedRecognizer() {
  return std::make_unique<ZavPatternAdvancedRecognizer>();
}
Agent ZavCreateDRepSeedAgent(ZavDRepCreator* creator, ZavDRepSoil* soil) {
  return std::make_unique<ZavDRepSeedAgent>(creator, soil);
}
Agent ZavCreateBRepCopyAdvancedRecognizer(const ZavListPtrZavFace& faces) {
  return std::make_unique<ZavBRepCopyAdvancedRecognizer>(faces);
}
Agent ZavCreateCellManifoldGroupSplitter(ZavIPJexTrimByThick* trim) {
  return std::make_unique<ZavCellManifoldGroupSplitter>(trim);
}
Agent ZavCreateCutoutAdvancedRecognizer() {
  return std::make_unique<ZavCutoutAdvancedRecognizer>();
}
Agent ZavCreateStampRecognizer() {
  return std::make_unique<ZavStampRecognizer>();
}
Agent ZavCreateWallAndBendRecognizer() {
  return std::make_unique<ZavWallAndBendRecognizer>();
}
