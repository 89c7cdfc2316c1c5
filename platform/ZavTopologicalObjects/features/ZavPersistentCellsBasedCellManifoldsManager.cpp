/*
 * Lets the base manager follow cells between persistent bodies: it gets the plain bodies of the
 * inputs and a callback that asks the infra for the images of a cell.
 */
#include "ZavPersistentCellsBasedCellManifoldsManager.h"

#include "ZavPersistentCellInfra.h"

static ZavListPtrZavPersistentBody Origins(const ZavListPtrZavPersistentBody& inputs, const ZavPersistentBody* output) {
  // Null inputs, those without a body and those that share the output's body drop out, so BodiesOf
  // needs no checks of its own.
  ZavListPtrZavPersistentBody origins;
  for (ZavPersistentBody* input : inputs)
    if (input && input->GetBody() && input->GetBody() != output->GetBody()) origins.AppendIfAbsent(input);
  return origins;
}

static ZavListPtrZavBody BodiesOf(const ZavListPtrZavPersistentBody& persistentBodies) {
  ZavListPtrZavBody bodies;
  for (const ZavPersistentBody* each : persistentBodies) bodies.Append(each->GetBody());
  return bodies;
}

// The base is built before the members, so the callback keeps its own copy of the origins instead
// of reading _Inputs. The first input that contains the cell answers.
ZavPersistentCellsBasedCellManifoldsManager::ZavPersistentCellsBasedCellManifoldsManager(
    ZavPersistentCellInfra* infra, const ZavListPtrZavPersistentBody& inputs, ZavPersistentBody* output)
    : ZavCellManifoldsManager(
          output->GetBody(), BodiesOf(Origins(inputs, output)),
          [infra, from = Origins(inputs, output), output](ZavCell* cell, ZavListPtrZavCell& images) {
            for (ZavPersistentBody* input : from)
              if (input->Contains(cell)) return infra->GetCellImages(cell, input, output, images);
          }),
      _Infra(infra),
      _Inputs(Origins(inputs, output)),
      _Output(output) {}
