/*
 * Computes the common part of two bodies and derives the clash flag from whether a body came out.
 */
#include "ZavTopClashOperator.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"
#include "ZavfynJournalUtil.h"

ZavBody* ZavTopClashOperator::Compute() {
  // Cleared first, so that a run that throws does not leave the answer of the one before.
  _Clashing = false;
  ZavBody* common = ZavRunAlgorithm(*this, {_First, _Second}, "Clash", "TopOpIntBadTopology",
                                    [&] { return CommonPart(ZavShapeOf(*_First), ZavShapeOf(*_Second)); });
  ZavfynJournalUtil::RemoveDeletionOrder(GetJournal());  // cells outside the common part are not gone
  _Clashing = common != nullptr;
  return common;
}
