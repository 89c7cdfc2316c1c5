#pragma once
#include <memory>

#include "ZavListPtrTypes.h"

class ZavDRepCreator;
class ZavDRepSoil;
class ZavDeclarativeManifoldAgent;
class ZavIPJexTrimByThick;

// Agents for callers that hand them to a recognition without knowing their classes.
//
//   op->AddDeclarativeManifoldAgent(ZavCreatePatternAdvancedRecognizer());

std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreatePatternAdvancedRecognizer();
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateStampRecognizer();  // needs declared drafts
// The creator and the soil stay the caller's.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateDRepSeedAgent(ZavDRepCreator* creator, ZavDRepSoil* soil);

// These can be handed on, but a run with them is refused so far.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateBRepCopyAdvancedRecognizer(const ZavListPtrZavFace& faces);
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateCellManifoldGroupSplitter(ZavIPJexTrimByThick* trim);
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateCutoutAdvancedRecognizer();
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateWallAndBendRecognizer();
