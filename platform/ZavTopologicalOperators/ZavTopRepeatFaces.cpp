/*
 * Repeats faces of a body at a list of places, which are turned into kernel transformations in the
 * order they were given.
 */
#include "ZavTopRepeatFaces.h"

#include "OperatorKernel.h"
#include "SweepFacesKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopRepeatFaces::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "RepeatFaces", "TopOpIntBadTopology", [&] {
    std::vector<gp_Trsf> places;
    for (const ZavMathTransformation& place : _Places) places.push_back(KernelTransformation(place));
    return RepeatFaces(ZavShapeOf(*_Body), ZavFacesOf(_Faces), places);
  });
}
