#pragma once
#include <gtest/gtest.h>

#include "Solids.h"
#include "SweepRules.h"
#include "ZavfynPartitionQualityCheckerOpe.h"

// Judges every volume of a body, and makes sure that the rules find the same sweeps.
class SweptVolumes {
 public:
  SweptVolumes(Scene& scene, ZavBody* body)
      : checker(ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *body)) {
    EXPECT_EQ(checker->Run(), 0);
    ZavListPtrZavBody volumes;
    for (int i = 1; i <= checker->GetSweepableBodyNumber(); ++i)
      volumes.Append(checker->GetSweepableBody(i)->GetBody());
    for (int i = 1; i <= volumes.Size(); ++i) ExpectSameSweeps(i, SweepsByTheRules(volumes[i], volumes));
  }

  std::vector<int> GetDirections() const {  // how many each volume has
    std::vector<int> directions;
    for (int i = 1; i <= checker->GetSweepableBodyNumber(); ++i)
      directions.push_back(checker->GetSweepDirectionsNumber(i));
    return directions;
  }
  std::vector<double> GetGrades(int volume = 1) const {  // the best first
    std::vector<double> grades;
    for (const ZavfynAPSweepDirection* direction : checker->GetSweepableBody(volume)->GetSweepDirections())
      direction->GetQualityGrade(grades.emplace_back());
    std::sort(grades.rbegin(), grades.rend());
    return grades;
  }

  std::unique_ptr<ZavfynPartitionQualityCheckerOpe> checker;

 private:
  void ExpectSameSweeps(int volume, const std::vector<Sweep>& sweeps) const {
    const ZavListPtrZavfynAPSweepDirection directions = checker->GetSweepableBody(volume)->GetSweepDirections();
    EXPECT_EQ(directions.Size(), sweeps.size()) << "volume " << volume;
    for (const ZavfynAPSweepDirection* direction : directions)
      EXPECT_TRUE(std::any_of(sweeps.begin(), sweeps.end(), [&](const Sweep& sweep) {
        return sweep.start.IsSameSet(direction->GetStartFaces()) && sweep.target.IsSameSet(direction->GetTargetFaces());
      }));
  }
};
