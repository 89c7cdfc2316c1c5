#pragma once
#include "ZavPersistentCell.h"

// Follows cells of input persistent bodies into one output persistent body, for agents.
class ZavPersistentCellCellFollower {
 public:
  ZavPersistentCellCellFollower(ZavPersistentCellInfra* infra, const ZavListPtrZavPersistentBody& inputs,
                                ZavPersistentBody* output)
      : _Infra(infra), _Inputs(inputs), _Output(output) {}

  const ZavListPtrZavPersistentBody& GetInputPersistentBodies() const { return _Inputs; }
  ZavPersistentBody* GetOutputPersistentBody() const { return _Output; }
  // Cells of the output that stand for cells of the inputs, with a type each: instance or offset number, 0 without.
  void GetCellsRepresentationsInOutputBodyWithTypes(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images,
                                                    std::vector<int>& types) const;
  // Cells that the edit created, as its operators recorded them.
  void SetCreatedCells(const ZavListPtrZavPersistentCell& cells) { _Created = cells; }
  const ZavListPtrZavPersistentCell& GetCreatedCells() const { return _Created; }

 private:
  ZavPersistentCellInfra* _Infra;
  ZavListPtrZavPersistentBody _Inputs;
  ZavPersistentBody* _Output;
  ZavListPtrZavPersistentCell _Created;
};
