#include "ZavShellOperator.h"

#include <algorithm>

#include "HollowKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavShellOperator::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Shell", "TopOpInShellRemoveFaceCannotBeDone_ERR_6573", [&] {
    return HollowBetween(ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Openings), std::min(_From, _To), std::max(_From, _To));
  });
}
