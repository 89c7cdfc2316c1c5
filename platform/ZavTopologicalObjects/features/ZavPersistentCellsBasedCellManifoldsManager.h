#pragma once
#include "ZavCellManifoldsManager.h"
#include "ZavPersistentCell.h"

// Follows cells through the whole sequence of bodies of one edit.
class ZavPersistentCellsBasedCellManifoldsManager : public ZavCellManifoldsManager {
 public:
  // The output itself among the inputs counts for nothing.
  ZavPersistentCellsBasedCellManifoldsManager(ZavPersistentCellInfra* infra, const ZavListPtrZavPersistentBody& inputs,
                                              ZavPersistentBody* output);

  ZavPersistentCellInfra* GetPersistentCellInfra() const { return _Infra; }
  ZavPersistentBody* GetOutputPersistentBody() const override { return _Output; }
  const ZavListPtrZavPersistentBody& GetInputPersistentBodies() const { return _Inputs; }
  ZavPersistentBody* GetInputPersistentBody(int i) const { return _Inputs[i]; }  // from 1

 private:
  ZavPersistentCellInfra* _Infra;
  ZavListPtrZavPersistentBody _Inputs;
  ZavPersistentBody* _Output;
};
