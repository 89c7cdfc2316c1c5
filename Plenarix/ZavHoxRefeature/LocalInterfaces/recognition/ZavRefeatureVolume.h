#pragma once
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "QelFeatureSequence.h"
#include "QelMesh.h"

// Compares what candidates make, built one after the other, with the solid itself: at points spread evenly through the
// space around it. The search judges by faces; where features cannot explain all of them, this tells how far off they
// are.
class ZavRefeatureVolume {
  using Bits = std::vector<std::uint64_t>;  // one for each point

 public:
  using Sequence = std::vector<unsigned>;  // places among the candidates
  // What is known of a mesh, for all who ask about it: each candidate is looked at once.
  class Known {
   public:
    explicit Known(const QelMesh& mesh);

   private:
    friend class ZavRefeatureVolume;
    const Bits& InsideOf(const std::shared_ptr<QelDigitizationProfileShape>& candidate);

    QelOctree::AxisAlignedBoundingBox _Space;
    std::vector<Eigen::Vector3d> _Points;
    Bits _Solid;
    int _SolidPoints = 0;
    std::map<std::shared_ptr<const QelDigitizationProfileShape>, Bits> _Inside;
  };

  ZavRefeatureVolume(std::shared_ptr<Known> known, const QelCandidateList& candidates);

  // Whether a candidate takes nothing off the solid, or puts nothing beside it: it fits into every tree.
  bool LeavesSolid(unsigned candidate) const;
  // Whether both put on or take away the same, but for a few points.
  bool AreAlike(unsigned one, unsigned other) const;
  // What is missing and what is too much, as a part of the solid's volume.
  double GetError(const Sequence& sequence) const;
  // From which a tree ends nearest to the solid when all that `fits` into any tree comes after it: a known sequence, a
  // single pad or shaft, or the best one by volume.
  Sequence FindStart(const Sequence& known, const Sequence& fits) const;
  // Some sequences of so many features that make the solid, without some of the candidates. Those with the largest
  // features are looked at: none may mean that it would take too long to find out.
  std::vector<Sequence> FindOfLength(std::size_t length, const Sequence& without) const;
  // Puts in, leaves out and exchanges one candidate after the other, as long as each brings the result visibly nearer.
  Sequence Improve(Sequence sequence) const;

 private:
  // What a candidate, or several, do to whatever was there before: some of it stays, some points are in the end.
  struct Effect {
    Bits stays, isIn;
    std::uint64_t On(std::uint64_t before, std::size_t word) const { return (before & stays[word]) | isIn[word]; }
  };
  Effect EffectOf(unsigned candidate) const;
  template <class Made>
  double GetErrorOf(const Made& made, double most) const;  // counts no further than what is more than `most`
  class Backwards;
  // Makes the one change that brings the sequence nearest; false where none is worth it.
  bool ChangeOne(Sequence& sequence, double& error, const std::vector<Effect>& effects) const;

  const std::shared_ptr<Known> _Known;
  const Bits& _Solid;
  const int _SolidPoints;
  std::vector<const Bits*> _Inside;  // of each candidate
  std::vector<bool> _Adds, _Turns;
};
