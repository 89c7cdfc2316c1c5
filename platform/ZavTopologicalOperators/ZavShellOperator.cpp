#include "ZavShellOperator.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavShellOperator::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Shell", "TopOpInShellRemoveFaceCannotBeDone_ERR_6573",
                         [&] { return Hollow(ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Openings), _Thickness); });
}
