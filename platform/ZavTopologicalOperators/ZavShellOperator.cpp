/*
 * Hollows a body between two distances, or, once SetTorn has named an earlier body, gives it back
 * the walls which that body had.
 */
#include "ZavShellOperator.h"

#include <algorithm>

#include "HollowKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavShellOperator::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Shell", "TopOpInShellRemoveFaceCannotBeDone_ERR_6573", [&] {
    const std::vector<TopoDS_Face> openings = ZavFacesOf(*_Body, _Openings);
    // The distances may come in either order: 2 and -1 give the range -1 to 2.
    if (!_Before) return HollowBetween(ZavShapeOf(*_Body), openings, std::min(_From, _To), std::max(_From, _To));
    const TornHollow torn{ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Inside), ZavFacesOf(*_Body, _Outside), openings};
    const auto again = HollowAgain(ZavShapeOf(*_Before), ZavFacesOf(*_Before, _InsideBefore), _To - _From, torn);
    if (!again) throw KernelFailure("The walls are not what hollowing leaves.");
    return *again;
  });
}
