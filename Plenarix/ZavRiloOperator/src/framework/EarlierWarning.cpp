/*
 * Sets the last warning aside, so that later work starts without one; Join restores it unless a
 * warning with another key has come.
 */
#include "EarlierWarning.h"

#include "ZavRiloInfra.h"

EarlierWarning::EarlierWarning(ZavRiloInfra& infra)
    : _Message(infra.GetLastWarning() ? infra.GetLastWarning()->Clone() : nullptr),
      _Cells(infra.GetLastWarningCells()) {
  infra.SetLastWarning(std::unique_ptr<ZavError>());
}

void EarlierWarning::Join(ZavRiloInfra& infra) const {
  const ZavError* now = infra.GetLastWarning();
  if (!_Message || (now && now->GetKey() != _Message->GetKey())) return;
  ZavListPtrZavCell cells = _Cells;
  // With the same key, the cells of both warnings are named.
  if (now) cells.AppendIfAbsent(infra.GetLastWarningCells());
  infra.SetLastWarning(_Message->Clone(), cells);
}
