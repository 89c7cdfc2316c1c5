#pragma once
#include "ZavCell.h"
#include "ZavfynSweepableElementCriteria.h"

// Whether the band of ribbon faces closes on itself, and else the edges along which it is open.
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
