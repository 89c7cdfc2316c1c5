/*
 * Measures how well sequences of features rebuild a solid by sampling both at the same points. The
 * solid and each candidate become one bit per point, so putting on and taking away are plain word
 * operations. The points and the bits of candidates live in Known, which several volumes can
 * share. A sequence holds candidate numbers in building order. One search improves a sequence by
 * single changes, the other starts at the finished solid and peels features off from the last to
 * the first.
 */
#include "ZavRefeatureVolume.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>
#include <utility>

#include "EditEffort.h"
#include "QelDigitizationRevolve.h"

namespace {

// At most 1200 * 32 = 38400 points, which take 600 words of 64 bits.
constexpr int Columns = 1200, Heights = 32;
constexpr double Worth = 0.005;  // of the solid's volume: what a change has to bring
constexpr int MostChanges = 60;
// Large enough that GetErrorOf counts to the end instead of giving up early.
constexpr double NoLimit = 1e9;

// Evenly spread without lying in rows, so that no flat face runs through many points at once.
double Spread(int i, double step) {
  // Keeps only the fraction: with a step of 0.7549 the values go 0.5, 0.2549, 0.0098 and so on,
  // within 0 and 1.
  const double at = 0.5 + i * step;
  return at - std::floor(at);
}

void Set(std::vector<std::uint64_t>& bits, std::size_t i) {
  // The remainder is taken before the shift: bit 70 is bit 6 of word 1.
  bits[i / 64] |= std::uint64_t(1) << i % 64;
}

// How many bits of some words are set: without a call for each of them, and so that the compiler takes several at once.
template <class Word>
int CountBits(std::size_t from, std::size_t to, const Word& word) {
  // A byte of one word has at most 8 bits set, so 16 words give at most 128, and 32 of them could
  // overflow a byte at 256.
  constexpr std::size_t Most = 16;  // words whose sums fit into a byte
  int count = 0;
  while (from < to) {
    std::uint64_t bytes = 0;
    for (const std::size_t end = std::min(to, from + Most); from < end; ++from) {
      std::uint64_t bits = word(from);
      bits -= bits >> 1 & 0x5555555555555555;
      bits = (bits & 0x3333333333333333) + (bits >> 2 & 0x3333333333333333);
      bytes += (bits + (bits >> 4)) & 0x0f0f0f0f0f0f0f0f;
    }
    // Neighbouring bytes are added into 16-bit fields, and the product gathers all four fields in
    // the top one. That is at most 16 * 64 = 1024, so nothing spills over.
    const std::uint64_t pairs = (bytes & 0x00ff00ff00ff00ff) + (bytes >> 8 & 0x00ff00ff00ff00ff);
    count += static_cast<int>(pairs * 0x0001000100010001 >> 48);
  }
  return count;
}

// Where lines along z run through the triangles.
std::vector<std::vector<double>> CrossingsOf(const QelMesh& mesh, const std::vector<Eigen::Vector2d>& lines) {
  // Sorting numbers instead of the lines keeps crossings[i] with lines[i], while each triangle
  // visits only the lines within its range of x.
  std::vector<int> byX(lines.size());
  for (std::size_t i = 0; i < lines.size(); ++i) byX[i] = static_cast<int>(i);
  std::sort(byX.begin(), byX.end(), [&](int a, int b) { return lines[a].x() < lines[b].x(); });
  std::vector<std::vector<double>> crossings(lines.size());
  for (const QelMesh::Face& face : mesh.getFaces()) {
    const Eigen::Vector3d &a = mesh.getVertices()[face[0]], &b = mesh.getVertices()[face[1]],
                          &c = mesh.getVertices()[face[2]];
    const auto turn = [](const auto& p, const auto& q, const auto& r) {
      return (q.x() - p.x()) * (r.y() - p.y()) - (q.y() - p.y()) * (r.x() - p.x());
    };
    const double area = turn(a, b, c), end = std::max({a.x(), b.x(), c.x()});
    // Seen along z such a triangle is just a line, and the weights below would divide by zero.
    if (area == 0) continue;
    for (auto at = std::lower_bound(byX.begin(), byX.end(), std::min({a.x(), b.x(), c.x()}),
                                    [&](int line, double x) { return lines[line].x() < x; });
         at != byX.end() && lines[*at].x() <= end; ++at) {
      const Eigen::Vector2d& line = lines[*at];
      // Weights of the corners. Dividing by the signed area makes them positive inside whichever
      // way the triangle turns. For (0,0), (4,0), (0,4) and a line at (1,1) the area is 16, u =
      // 8/16, v = 4/16 and w = 0.25.
      const double u = turn(line, b, c) / area, v = turn(line, c, a) / area, w = 1 - u - v;
      // The border counts as inside, so a line through a shared edge can be counted for both
      // triangles.
      if (u >= 0 && v >= 0 && w >= 0) crossings[*at].push_back(u * a.z() + v * b.z() + w * c.z());
    }
  }
  for (std::vector<double>& line : crossings) std::sort(line.begin(), line.end());
  return crossings;
}

}  // namespace

ZavRefeatureVolume::Known::Known(const QelMesh& mesh) {
  const auto [low, high] = mesh.computeBoundingBox();
  // The box grows by 5% on each side, so there are also points outside the solid to show what a
  // feature adds too much. A length of 100 becomes 110, starting 5 earlier.
  const Eigen::Vector3d more = 0.05 * (high - low), start = low - more, size = high - low + 2 * more;
  std::vector<Eigen::Vector2d> lines;
  for (int i = 0; i < Columns; ++i)
    lines.emplace_back(start.x() + size.x() * Spread(i, 0.7548776662466927),
                       start.y() + size.y() * Spread(i, 0.5698402909980532));
  _Space = {start, start + size};
  const std::vector<std::vector<double>> crossings = CrossingsOf(mesh, lines);
  _Solid.resize((lines.size() * Heights + 63) / 64);
  for (std::size_t i = 0; i < lines.size(); ++i) {
    // A line that enters a closed solid also leaves it, so an odd count cannot be trusted. The
    // whole column is left out, and the spare bits at the end stay zero.
    if (crossings[i].size() % 2 != 0) continue;  // it runs along an edge
    for (int k = 0; k < Heights; ++k) {
      const double z = start.z() + size.z() * (k + Spread(static_cast<int>(i), 0.6180339887498949)) / Heights;
      // An odd number of crossings below means inside. With crossings at 2, 5, 9 and 12, z = 3 has
      // one below and is in, z = 7 has two and is out.
      const auto below = std::lower_bound(crossings[i].begin(), crossings[i].end(), z) - crossings[i].begin();
      if (below % 2 == 1) Set(_Solid, _Points.size());
      _Points.emplace_back(lines[i].x(), lines[i].y(), z);
    }
  }
  // This count is the unit in which errors are measured.
  for (const std::uint64_t word : _Solid) _SolidPoints += std::popcount(word);
}

const ZavRefeatureVolume::Bits& ZavRefeatureVolume::Known::InsideOf(
    const std::shared_ptr<QelDigitizationProfileShape>& candidate) {
  // A candidate seen before gets its old bits back, so its shape must not change in between.
  // Volumes keep pointers to these bits, so they must not move when further candidates come in.
  const auto [place, isNew] = _Inside.try_emplace(candidate, _Solid.size());
  if (!isNew) return place->second;
  constexpr double Work = 2e-4;
  EditEffort::Spend(Work);
  const QelOctree::OrientedBoundingBox box = candidate->computeBoundingBox(_Space, 0);
  for (std::size_t i = 0; i < _Points.size(); ++i)
    if (QelOctree::isPointInsideBox(_Points[i], box) && candidate->containsPoint(_Points[i], 0)) Set(place->second, i);
  return place->second;
}

// The members read through _Known because the argument has been moved from, so _Known has to be
// declared before them.
ZavRefeatureVolume::ZavRefeatureVolume(std::shared_ptr<Known> known, const QelCandidateList& candidates)
    : _Known(std::move(known)), _Solid(_Known->_Solid), _SolidPoints(_Known->_SolidPoints) {
  for (const auto& candidate : candidates) {
    // The three lists run in step: the number of a candidate is its place in each of them.
    _Inside.push_back(&_Known->InsideOf(candidate));
    _Adds.push_back(candidate->getActionType() == QelDigitizationProfileShape::Add);
    _Turns.push_back(dynamic_cast<const QelDigitizationRevolve*>(candidate.get()) != nullptr);
  }
}

template <class Made>
double ZavRefeatureVolume::GetErrorOf(const Made& made, double most) const {
  // Counting stops once the error is past most. The result is then too small but still above most,
  // which is enough for a caller that looks for something better. With most = 0.1 and 10000 solid
  // points, it stops after the block that passes 1000.
  const double enough = most * _SolidPoints;
  int wrong = 0;
  constexpr std::size_t Some = 64;
  for (std::size_t i = 0; i < _Solid.size() && wrong <= enough; i += Some)
    wrong += CountBits(i, std::min(i + Some, _Solid.size()), [&](std::size_t at) { return made(at) ^ _Solid[at]; });
  // Relative to the solid, so too much material can push it above 1.
  return _SolidPoints > 0 ? double(wrong) / _SolidPoints : 0;
}

// Turns a feature into two masks: stays has the bits outside it, which it leaves alone, and isIn
// has those it fills. For a feature that takes away, isIn stays empty.
ZavRefeatureVolume::Effect ZavRefeatureVolume::EffectOf(unsigned candidate) const {
  Effect effect{*_Inside.at(candidate), Bits(_Solid.size())};
  for (std::uint64_t& word : effect.stays) word = ~word;
  if (_Adds[candidate]) effect.isIn = *_Inside[candidate];
  return effect;
}

bool ZavRefeatureVolume::LeavesSolid(unsigned candidate) const {
  // Triangles lie a little beside round faces. What is put on last must not fill a hole, however small.
  constexpr int Some = 3;
  constexpr double Rough = 0.03;
  int all = 0, wrong = 0;
  for (std::size_t i = 0; i < _Solid.size(); ++i) {
    const std::uint64_t inside = (*_Inside.at(candidate))[i];
    // Wrong for a feature that adds is what lies outside the solid, for one that takes away what
    // lies in it.
    all += std::popcount(inside), wrong += std::popcount(inside & (_Adds[candidate] ? ~_Solid[i] : _Solid[i]));
  }
  // With 1000 points inside, taking away may be wrong at 30 of them, adding at 3 only.
  return wrong <= Some || (!_Adds[candidate] && wrong <= Rough * all);
}

bool ZavRefeatureVolume::AreAlike(unsigned one, unsigned other) const {
  constexpr int Some = 3;
  constexpr double Rough = 0.03;
  if (_Adds.at(one) != _Adds.at(other)) return false;
  int all = 0, apart = 0;
  for (std::size_t i = 0; i < _Solid.size(); ++i) {
    const std::uint64_t a = (*_Inside[one])[i], b = (*_Inside[other])[i];
    all += std::popcount(a | b), apart += std::popcount(a ^ b);
  }
  // Two candidates that hold no point at all tell nothing and are not alike. With 200 points in
  // either of them, up to 3 + 6 = 9 may differ.
  return all > 0 && apart <= Some + Rough * all;
}

double ZavRefeatureVolume::GetError(const Sequence& sequence) const {
  // Begins with nothing, so what takes away before the first feature that adds has no effect.
  Bits made(_Solid.size());
  for (const unsigned candidate : sequence) {
    const Effect effect = EffectOf(candidate);
    for (std::size_t i = 0; i < made.size(); ++i) made[i] = effect.On(made[i], i);
  }
  return GetErrorOf([&](std::size_t i) { return made[i]; }, NoLimit);
}

ZavRefeatureVolume::Sequence ZavRefeatureVolume::FindStart(const Sequence& known, const Sequence& fits) const {
  constexpr double Visible = 1e-4;
  Sequence best;
  double least = 1e100, leastLeft = 1e100;
  const auto look = [&](Sequence start) {
    Sequence all = start;
    std::ranges::copy(fits, std::back_inserter(all));
    const double error = GetError(all), left = GetError(start);  // for others to do
    // A clearly smaller error wins. Within Visible, a later start wins only if it leaves at least
    // Worth less to the others: 0.300 against 0.303 is not enough, and the earlier one stays.
    if (error > least + Visible || (error > least - Visible && left > leastLeft - Worth)) return;
    least = error, leastLeft = left, best = std::move(start);
  };
  look(known);
  for (unsigned candidate = 0; candidate < _Adds.size(); ++candidate)
    if (_Adds[candidate]) look({candidate});
  look(Improve({}));
  return best;
}

// Tries leaving out, inserting and replacing at each place and makes the single best change. The
// sequence and its error are touched only if there is one.
bool ZavRefeatureVolume::ChangeOne(Sequence& sequence, double& error, const std::vector<Effect>& effects) const {
  const std::size_t words = _Solid.size();
  // What there is before each place of the sequence, and what all from there on do to it.
  std::vector<Bits> before{Bits(words)};
  for (const unsigned candidate : sequence) {
    Bits next = before.back();
    for (std::size_t i = 0; i < words; ++i) next[i] = effects[candidate].On(next[i], i);
    before.push_back(std::move(next));
  }
  // The last entry does nothing: all bits stay and none is put in. The loop runs backwards because
  // each entry is built from the one behind it.
  std::vector<Effect> after(sequence.size() + 1, {Bits(words, ~std::uint64_t(0)), Bits(words)});
  for (std::size_t place = sequence.size(); place-- > 0;) {
    const Effect &own = effects[sequence[place]], &later = after[place + 1];
    for (std::size_t i = 0; i < words; ++i) {
      // A bit stays only if this feature and all later ones leave it alone; what this one puts in
      // still goes through the later ones.
      after[place].stays[i] = own.stays[i] & later.stays[i];
      after[place].isIn[i] = later.On(own.isIn[i], i);
    }
  }
  // A change has to gain more than Worth, which keeps out features that bring little. Once the
  // error is at or below Worth this limit is not positive, and no change can pass.
  double best = error - Worth;
  std::optional<Sequence> better;
  for (std::size_t place = 0; place < sequence.size(); ++place) {
    const auto made = [&](std::size_t i) { return after[place + 1].On(before[place][i], i); };
    if (const double now = GetErrorOf(made, best); now < best) {
      best = now, better = sequence;
      better->erase(better->begin() + static_cast<std::ptrdiff_t>(place));
    }
  }
  for (unsigned candidate = 0; candidate < effects.size(); ++candidate) {
    // Keeps a candidate from being used twice.
    if (std::find(sequence.begin(), sequence.end(), candidate) != sequence.end()) continue;
    // Counts as 0 or 1 below. A sequence of three has four places to insert at and three to
    // replace, where the state after skips the replaced one.
    for (const bool replaces : {false, true})
      for (std::size_t place = 0; place + replaces <= sequence.size(); ++place) {
        const auto made = [&](std::size_t i) {
          return after[place + replaces].On(effects[candidate].On(before[place][i], i), i);
        };
        if (const double now = GetErrorOf(made, best); now < best) {
          best = now, better = sequence;
          if (replaces)
            better->at(place) = candidate;
          else
            better->insert(better->begin() + static_cast<std::ptrdiff_t>(place), candidate);
        }
      }
  }
  if (better) sequence = std::move(*better), error = best;
  return better.has_value();
}

// The effects do not depend on the sequence, so they are made once for all rounds. It stops at the
// first round without a gain, at the latest after MostChanges.
ZavRefeatureVolume::Sequence ZavRefeatureVolume::Improve(Sequence sequence) const {
  std::vector<Effect> effects;
  for (unsigned candidate = 0; candidate < _Inside.size(); ++candidate) effects.push_back(EffectOf(candidate));
  double error = GetError(sequence);
  for (int change = 0; change < MostChanges && ChangeOne(sequence, error, effects); ++change) {
  }
  // There is nothing yet from which the first ones could take.
  const auto first =
      std::find_if(sequence.begin(), sequence.end(), [&](unsigned candidate) { return _Adds[candidate]; });
  // If nothing in the sequence adds, all of it goes and the result is empty.
  sequence.erase(sequence.begin(), first);
  return sequence;
}

// Goes backwards from the solid. The last feature has to leave it as it is; what there was before in its place does not
// count any more, and so the one before it has to fit into less.
class ZavRefeatureVolume::Backwards {
 public:
  // Both arguments are kept by reference and must outlive the search.
  Backwards(const ZavRefeatureVolume& volume, const Sequence& without) : _Volume(volume), _Without(without) {
    for (const Bits* inside : volume._Inside) _Sizes.push_back(Count(*inside, [](std::size_t) { return All; }));
  }

  // Whether any sequence makes the solid: to take off whatever can come last never stands in the way of others.
  bool IsPossible() {
    // Uses the looser of the two tolerances that Find works with.
    _Rough = 2;
    // Marks the points that still have to be explained.
    Bits counts(_Volume._Solid.size(), All);
    const auto isLeft = [&] {
      return Count(_Volume._Solid, [&](std::size_t i) { return counts[i]; }) >
             Some + _Rough * Round * _Volume._SolidPoints;
    };
    // This ends because whatever LastOnes returns does right at more than Some marked points, so
    // each round clears some of them.
    for (std::vector<unsigned> last = LastOnes(counts, false); isLeft(); last = LastOnes(counts, false)) {
      if (last.empty()) return false;
      for (const unsigned candidate : last)
        for (std::size_t i = 0; i < counts.size(); ++i) counts[i] &= ~(*_Volume._Inside[candidate])[i];
    }
    return true;
  }
  std::vector<Sequence> Find(std::size_t length) {
    // The tolerance is doubled only if the strict round finds nothing, and the looks start again
    // from zero.
    for (_Rough = 1; _Rough <= 2 && _Found.empty(); ++_Rough, _Looks = 0) {
      GoBack(Bits(_Volume._Solid.size(), All), length);
      constexpr double WorkOfOne = 6e-7;
      EditEffort::Spend(WorkOfOne * _Looks);
    }
    return std::move(_Found);
  }

 private:
  static constexpr std::uint64_t All = ~std::uint64_t(0);
  static constexpr int MostLooks = 30000;  // at one candidate each
  static constexpr std::size_t MostFound = 3, MostWays = 6, MostCompared = 50;
  // Triangles lie a little beside round faces: parts of a feature.
  static constexpr int Some = 4;
  // The share of its points at which a feature may be off; revolved ones get more, as triangles
  // follow them less closely.
  static constexpr double Round = 0.002, Straight = 0.0007;

  template <class Mask>
  static int Count(const Bits& bits, const Mask& mask) {
    return CountBits(0, bits.size(), [&](std::size_t i) { return bits[i] & mask(i); });
  }

  // Neighbours that do the same come in one order only.
  bool ComesBefore(unsigned one, unsigned other) const {
    // The smaller one is built first, so adding features of 100 and 300 points are tried only in
    // that order. Equal sizes go by number. An adding and a removing one may come in either order,
    // as that can change the result.
    return _Volume._Adds[one] != _Volume._Adds[other] || _Sizes[one] < _Sizes[other] ||
           (_Sizes[one] == _Sizes[other] && one > other);
  }
  // Goes depth first, with length the number of places still to fill.
  void GoBack(const Bits& counts, std::size_t length) {
    std::vector<unsigned> all = LastOnes(counts, length == 1);
    std::erase_if(all, [&](unsigned last) { return !_Reversed.empty() && !ComesBefore(last, _Reversed.back()); });
    // The list comes largest first, so the smallest ones are cut off.
    if (all.size() > MostWays) all.resize(MostWays);
    for (const unsigned last : all) {
      // Asked before each branch, so all levels above stop as well once a limit is reached.
      if (_Found.size() == MostFound || _Looks > MostLooks) return;
      _Reversed.push_back(last);
      if (length == 1) {
        // The path holds the last feature first; reading it backwards gives the building order.
        _Found.emplace_back(_Reversed.rbegin(), _Reversed.rend());
      } else {
        Bits others = counts;
        // Whatever earlier features do inside this one is overwritten by it, so those points no
        // longer count.
        for (std::size_t i = 0; i < others.size(); ++i) others[i] &= ~(*_Volume._Inside[last])[i];
        GoBack(others, length - 1);
      }
      _Reversed.pop_back();
    }
  }
  // The first feature has to make all that is left.
  std::vector<unsigned> LastOnes(const Bits& counts, bool isFirst) {
    const Bits& solid = _Volume._Solid;
    const int left = Count(solid, [&](std::size_t i) { return counts[i]; });
    std::vector<unsigned> all, best;
    for (unsigned candidate = 0; candidate < _Sizes.size(); ++candidate) {
      const bool adds = _Volume._Adds[candidate];
      if ((isFirst && !adds) || std::ranges::find(_Without, candidate) != _Without.end()) continue;
      ++_Looks;
      const Bits& inside = *_Volume._Inside[candidate];
      const int own = Count(inside, [&](std::size_t i) { return counts[i]; }),
                made = Count(inside, [&](std::size_t i) { return counts[i] & solid[i]; }),
                wrong = adds ? own - made : made;
      // The allowance grows with the full size, not with what still counts. With 1000 points and
      // _Rough at 1 it is 4.7, or 6 for a revolved feature.
      const double off = Some + _Rough * (_Volume._Turns[candidate] ? Round : Straight) * _Sizes[candidate];
      // It must do right at more than Some points, or peeling it off would bring nothing. A first
      // feature must also cover what is left of the solid within the same allowance.
      if (own - wrong > Some && wrong <= off && (!isFirst || left - made <= off)) all.push_back(candidate);
    }
    std::ranges::stable_sort(all, std::greater(), [&](unsigned last) { return _Sizes[last]; });
    if (isFirst) return all;
    // One that does no more than another one is not needed.
    if (all.size() > MostCompared) all.resize(MostCompared);
    for (std::size_t i = 0; i < all.size(); ++i) {
      bool isNeeded = true;
      // Drops a candidate that another of its kind covers. When two cover each other, this
      // comparison drops only the later one, so they do not both vanish.
      for (std::size_t k = 0; k < all.size() && isNeeded; ++k)
        isNeeded = k == i || !DoesMore(all[k], all[i], counts) || (i < k && DoesMore(all[i], all[k], counts));
      if (isNeeded) best.push_back(all[i]);
    }
    return best;
  }
  // True if what still counts of the other lies within this one, except for at most Some points.
  bool DoesMore(unsigned one, unsigned other, const Bits& counts) const {
    if (one == other || _Volume._Adds[one] != _Volume._Adds[other]) return false;
    const auto isWithin = [&](const Bits& a, const Bits& b) {
      constexpr std::size_t Words = 32;
      int beside = 0;
      for (std::size_t i = 0; i < counts.size() && beside <= Some; i += Words)
        beside += CountBits(i, std::min(i + Words, counts.size()),
                            [&](std::size_t at) { return a[at] & ~b[at] & counts[at]; });
      return beside <= Some;
    };
    const Bits &more = *_Volume._Inside[one], &less = *_Volume._Inside[other];
    return isWithin(less, more);
  }

  const ZavRefeatureVolume& _Volume;
  const Sequence& _Without;
  // Full point counts by candidate, whatever is masked at the moment.
  std::vector<int> _Sizes;
  Sequence _Reversed;
  std::vector<Sequence> _Found;
  // _Rough scales the tolerances, and _Looks counts tested candidates for the limit and for the
  // effort spent.
  int _Rough = 1, _Looks = 0;
};

// The length has to be at least 1, as GoBack counts down to 1. The quick check comes first and
// spares the search when no sequence of any length can fit.
std::vector<ZavRefeatureVolume::Sequence> ZavRefeatureVolume::FindOfLength(std::size_t length,
                                                                           const Sequence& without) const {
  Backwards search(*this, without);
  return search.IsPossible() ? search.Find(length) : std::vector<Sequence>();
}
