#pragma once
#include "ZavCell.h"
#include "ZavfynSweepableElementCriteria.h"

// Ribbon faces may lead all the way round; where they do not, the edges at which they end.
class ZavfynSweepableElementClosureType : public ZavfynSweepableElementCriteria {
 public:
  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  bool IsClosed() const { return Require(), _IsClosed; }
  const ZavListPtrZavEdge& GetClosingEdges() const { return Require(), _ClosingEdges; }

 private:
  void Compute() override;
  bool _IsClosed = false;
  ZavListPtrZavEdge _ClosingEdges;
};
