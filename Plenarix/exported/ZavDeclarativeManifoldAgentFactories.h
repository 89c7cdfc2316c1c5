#pragma once
#include <memory>

#include "ZavDeclarativeManifoldAgent.h"
#include "ZavListPtrTypes.h"

class ZavDRepCreator;
class ZavDRepSoil;
class ZavIPJexTrimByThick;

// Agents for callers that hand them to a recognition without knowing their classes.
//
//   op->AppendDeclarativeManifoldAgent(ZavCreatePatternAdvancedRecognizer());

std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreatePatternAdvancedRecognizer();
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateStampRecognizer();  // needs declared drafts
// The creator and the soil stay the caller's.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateDRepSeedAgent(ZavDRepCreator* creator, ZavDRepSoil* soil);
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateCutoutAdvancedRecognizer();  // groups of the extrusion layer
// Groups of the sheet layer, each with a ZavSheetManifoldAttribute. Needs declared fillets; finds nothing on a body
// that is no sheet.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateWallAndBendRecognizer();
// The faces stay without meaning, whatever other agents see in them.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateBRepCopyAdvancedRecognizer(const ZavListPtrZavFace& faces);
// Can be handed on, but a run with it is refused.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavCreateCellManifoldGroupSplitter(ZavIPJexTrimByThick* trim);
