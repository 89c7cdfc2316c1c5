/*
 * Runs the partition quality checker on a body and expects it to agree with the sweeps that
 * SweepsByTheRules derives for the same volumes. The constructor does both and fills the two
 * public members, which the other methods only read. CanFlow searches the derived sweeps for a
 * choice that suits all volumes together, while GetDirections and GetGrades return what the
 * checker found. The checker counts volumes from 1 but sweeps counts from 0, so volume i has its
 * sweeps at i - 1.
 */
#pragma once
#include <gtest/gtest.h>

#include "Solids.h"
#include "SweepRules.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynPartitionQualityCheckerOpe.h"

// Along y instead of z.
inline ZavBody* Lying(Scene& scene, ZavBody* standing, const ZavMathPoint& at) {
  const ZavMathTransformation turn(ZavMathLine({0, 0, 0}, {1, 0, 0}), ZavMathPI / 2);
  const ZavMathTransformation move(at - ZavMathPoint());
  return ZavfynBodyUtil::TransformBody(standing, move * turn, &scene.factory);
}

// Judges every volume of a body, and makes sure that the rules find the same sweeps.
class SweptVolumes {
 public:
  SweptVolumes(Scene& scene, ZavBody* body)
      : checker(ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *body)) {
    EXPECT_EQ(checker->Run(), 0);
    ZavListPtrZavBody volumes;
    for (int i = 1; i <= checker->GetSweepableBodyNumber(); ++i)
      volumes.Append(checker->GetSweepableBody(i)->GetBody());
    // The rules look at a volume among all the others, so the list has to be complete before the
    // first one is judged.
    for (int i = 1; i <= volumes.Size(); ++i) {
      sweeps.push_back(SweepsByTheRules(volumes[i], volumes));
      ExpectSameSweeps(i, sweeps.back());
    }
  }

  // One sweep can be chosen for each volume so that none ends on a face that a neighbour sweeps along or ends on.
  bool CanFlow() const {
    std::vector<const Sweep*> chosen;
    return CanFlow(chosen);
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
  std::vector<std::vector<Sweep>> sweeps;  // by the rules, for each volume

 private:
  // Backtracks: chosen[i] is the sweep taken for volume i + 1, so the length of chosen tells which
  // volume is next. A volume without sweeps leaves nothing to try and fails the search.
  bool CanFlow(std::vector<const Sweep*>& chosen) const {
    const std::size_t next = chosen.size();
    if (next == sweeps.size()) return true;
    // A shared face may be a target only if the neighbour starts on it: of two stacked blocks, the
    // lower may sweep up to the common face if the upper sweeps on from there.
    const auto endsWell = [&](std::size_t at, const Sweep& sweep, std::size_t beside, const Sweep& other) {
      ZavListPtrZavFace ofNeighbour = checker->GetSweepableBody(static_cast<int>(beside) + 1)->GetFaces();
      ofNeighbour.Remove(other.start);
      return at == beside || sweep.target.Intersection(ofNeighbour).IsEmpty();
    };
    for (const Sweep& sweep : sweeps[next]) {
      bool fits = true;
      // Asked both ways, because the earlier sweep may just as well end on a face of the new
      // volume.
      for (std::size_t i = 0; i < next && fits; ++i)
        fits = endsWell(next, sweep, i, *chosen[i]) && endsWell(i, *chosen[i], next, sweep);
      if (!fits) continue;
      chosen.push_back(&sweep);
      if (CanFlow(chosen)) return true;
      chosen.pop_back();
    }
    return false;
  }

  void ExpectSameSweeps(int volume, const std::vector<Sweep>& sweeps) const {
    const ZavListPtrZavfynAPSweepDirection directions = checker->GetSweepableBody(volume)->GetSweepDirections();
    if (checker->GetSweepableBodyNumber() == 1) {
      EXPECT_EQ(directions.Size(), sweeps.size());
    } else {  // neighbours may forbid some
      EXPECT_EQ(directions.IsEmpty(), sweeps.empty()) << "volume " << volume;
    }
    for (const ZavfynAPSweepDirection* direction : directions)
      EXPECT_TRUE(std::any_of(sweeps.begin(), sweeps.end(), [&](const Sweep& sweep) {
        return sweep.start.IsSameSet(direction->GetStartFaces()) && sweep.target.IsSameSet(direction->GetTargetFaces());
      }));
  }
};
