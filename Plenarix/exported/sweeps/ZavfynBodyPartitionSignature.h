#pragma once
#include "ZavfynSweepableElementContext.h"

// One way to cut: along which element, and how.
struct ZavfynBodyPartitionSignature {
  const ZavfynSweepableElement* element = nullptr;
  int method = 0;

  int GetCuttingMethod() const { return method; }
  int GetSweepableElementTag() const { return element ? element->GetNumber() : 0; }
  bool IsOnSweepableElement(const ZavfynSweepableElement* other) const { return element == other; }

  bool operator==(const ZavfynBodyPartitionSignature&) const = default;
  void Dump(ZavHoxOutput& output) const;  // nothing without element
  // The element is found again by its place among all of them.
  void Exchange(ZavOperatorRecord& record, const ZavfynSweepableElementContext& elements);
};
