/*
 * Fills the edges of a wire body with a face, in the infrastructure of the given context. A
 * missing infrastructure or body throws, whereas a filling that fails gives null, so that callers
 * can try another wire.
 */
#include "ClosedWireFilling.h"

#include "ZavError.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopologicalAutomaticFill.h"
#include "ZavfynContext.h"

ZavPersistentBody* FillClosedWire(ZavPersistentBody* wire, ZavfynPersistentContext& context) {
  ZavPersistentCellInfra* infra = context.GetPersistentCellInfra();
  ZavBody* body = infra ? infra->GetBodyFromPersistentBody(wire) : nullptr;
  if (!body) ZAV_THROW(InvalidInternalData);
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  ZavListPtrZavEdge edges;
  body->GetAllEdges(edges);  // they need not lie one after the other
  const auto fill = ZavCreateTopologicalAutomaticFill(context.GetFactory(), &data, body, edges);
  try {
    ZavPersistentBody* face = infra->RunTopOperatorRethrowingError(fill.get(), {wire}, &context);
    if (face) face->GetBody()->SetName("Clash_Fill");
    return face;
  } catch (const ZavError& error) {
    // An interruption must reach the caller instead of passing for a wire that cannot be filled.
    if (error.IsInterruption()) throw;
    return nullptr;
  }
}
