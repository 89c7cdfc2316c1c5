#include "ZavRelimitByVolume.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavRelimitByVolume::Compute() {
  return ZavRunAlgorithm(*this, {_Body, _Volume}, "Relimit", "TopOpIntBadTopology", [&] {
    return Boolean(_Mode == ZavRelimitMode::Inside ? BooleanKind::Intersection : BooleanKind::Difference,
                   ZavShapeOf(*_Body), ZavShapeOf(*_Volume));
  });
}
