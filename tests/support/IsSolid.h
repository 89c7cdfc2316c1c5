#pragma once
#include <gtest/gtest.h>

#include <cmath>

// Compares what was measured of a solid; the message shows all three.
inline testing::AssertionResult IsSolid(double volume, int faces, bool sound, double expectedVolume, int expectedFaces,
                                        double within) {
  if (sound && faces == expectedFaces && std::abs(volume - expectedVolume) <= within)
    return testing::AssertionSuccess();
  return testing::AssertionFailure() << std::fixed << "volume " << volume << ", faces " << faces
                                     << (sound ? ", sound" : ", NOT SOUND") << "; expected volume " << expectedVolume
                                     << ", faces " << expectedFaces;
}

// What nearly every edit is asked: is its result sound, and has it this volume and this number of faces?
//
//   EXPECT_TRUE(IsSolid(op->GetResult(), 300000, 6));
//
// A template, so that tests of kernel shapes need not see the solids of the other tests.
template <class Body>
testing::AssertionResult IsSolid(const Body* body, double volume, int faces, double within = 0.01) {
  if (!body) return testing::AssertionFailure() << "there is no body";
  return IsSolid(Volume(body), FaceCount(body), IsValid(body), volume, faces, within);
}
