#pragma once
#include <cstdint>
#include <vector>

#include "ZavOperatorRecord.h"

// Bodies that a program made after the first record of a stream, and that a later one names: a blade, a target, a skin
// to end at. The first record holds the model as it was then; these stand before the fields of the later one, without
// what is known of their features. `named`: the objects of these fields. Nothing is written when the first record has
// them all.
void ZavWriteLaterBodies(ZavMathStream& stream, const std::vector<std::int64_t>& named);
// Puts them into the factory. It may have given their tags to what the replay has made since.
ZavOperatorRecord::ObjectsByTag ZavReadLaterBodies(ZavMathStream& stream, ZavGeoFactory& factory, double scale);
