#include "RibbonOrder.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "ChangeReport.h"
#include "EditEffort.h"
#include "Same.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"

namespace {

const ZavBoneChamfer* ChamferOf(ZavRiloContextualFeatureFollower* follower) {
  return follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer();
}

double SizeOf(ZavRiloContextualFeatureFollower* follower) {
  const ZavBoneChamfer* chamfer = ChamferOf(follower);
  return chamfer ? chamfer->GetDefinition().firstValue
                 : follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneFillet()->GetRadius();
}

bool WereBuiltTogether(ZavRiloContextualFeatureFollower* a, ZavRiloContextualFeatureFollower* b) {
  if (!IsSameSize(SizeOf(a), SizeOf(b))) return false;
  const ZavBoneChamfer *one = ChamferOf(a), *other = ChamferOf(b);
  if (!one || !other) return !one && !other;
  const ZavBoneChamfer::Definition &first = one->GetDefinition(), &second = other->GetDefinition();
  return first.type == second.type && first.convexity == second.convexity &&
         IsSameSize(first.secondValue, second.secondValue);
}

using Follower = ZavRiloContextualFeatureFollower;

// Which ribbons touched each other before they came off.
class Neighbours {
 public:
  Neighbours(const RibbonPasses& passes, ZavPersistentBody& initial) {
    std::unordered_map<const ZavFace*, Follower*> ribbonOn;
    std::vector<std::pair<Follower*, ZavListPtrZavFace>> ribbons;
    for (const auto& pass : passes)
      for (Follower* follower : pass.followers) {
        ZavListPtrZavDeclarativeManifold features;
        ZavListPtrZavFace own, images;
        follower->GetAsBoneFollower()->GetDeclarativeManifoldsInInputBody(features);
        for (const ZavDeclarativeManifold* feature : features) feature->GetFaces(own);
        ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(own, pass.withRibbons, &initial, images);
        for (const ZavFace* face : images) ribbonOn[face] = follower;
        ZavListPtrZavCell corners;
        for (const ZavFace* face : images) face->GetCells(0, corners);
        for (ZavCell* corner : corners) _Corners.emplace_back(corner->GetAsVertex()->GetPoint(), follower);
        ribbons.emplace_back(follower, images);
      }
    for (const auto& [follower, faces] : ribbons) {
      ZavListPtrZavFace around;
      ZavRiloShapeUtilities::GetConnectedFaces(faces, initial.GetBody(), around);
      for (const ZavFace* face : around)
        if (const auto found = ribbonOn.find(face); found != ribbonOn.end()) {
          _Of[follower].push_back(found->second);
          _Pairs.emplace_back(follower, found->second);
        }
    }
  }
  const std::vector<Follower*>& Of(const Follower* follower) const {
    static const std::vector<Follower*> none;
    const auto found = _Of.find(follower);
    return found == _Of.end() ? none : found->second;
  }
  bool Touch(const RibbonPass& group, const RibbonPass& other) const {
    return std::any_of(group.followers.begin(), group.followers.end(), [&](const Follower* each) {
      const std::vector<Follower*>& around = Of(each);
      return std::any_of(around.begin(), around.end(), [&](Follower* next) { return other.followers.Contains(next); });
    });
  }
  // Ribbons that meet next to one of these places.
  std::unordered_set<const Follower*> At(const std::vector<ZavMathPoint>& places, double tolerance) const {
    std::unordered_set<const Follower*> meeting;
    for (const ZavMathPoint& place : places) {
      double nearest = std::numeric_limits<double>::max();
      for (const auto& [corner, follower] : _Corners) nearest = std::min(nearest, (corner - place).Norm());
      for (const auto& [corner, follower] : _Corners)
        if ((corner - place).Norm() < nearest + tolerance) meeting.insert(follower);
    }
    return meeting;
  }
  // Whether only ribbons that touch no other end there: then it is no matter of order.
  bool IsAlone(const ZavMathPoint& place, double tolerance) const {
    const auto ending = At({place}, tolerance);
    return std::all_of(ending.begin(), ending.end(), [&](const Follower* each) { return Of(each).empty(); });
  }
  // With all that touch them, directly or through others.
  std::unordered_set<const Follower*> HangingTogether(const std::unordered_set<const Follower*>& some) const {
    std::unordered_set<const Follower*> all;
    std::vector<const Follower*> waiting(some.begin(), some.end());
    while (!waiting.empty()) {
      const Follower* next = waiting.back();
      waiting.pop_back();
      if (all.insert(next).second) waiting.insert(waiting.end(), Of(next).begin(), Of(next).end());
    }
    return all;
  }
  // Who comes before whom among those that touch. Orders that agree in it give the same solid.
  std::vector<int> Compare(const RibbonPasses& order) const {
    std::unordered_map<const Follower*, int> at;
    for (size_t i = 0; i < order.size(); ++i)
      for (const Follower* follower : order[i].followers) at[follower] = static_cast<int>(i);
    std::vector<int> compared;
    for (const auto& [one, other] : _Pairs) compared.push_back((at[one] > at[other]) - (at[one] < at[other]));
    return compared;
  }

 private:
  std::unordered_map<const Follower*, std::vector<Follower*>> _Of;
  std::vector<std::pair<ZavMathPoint, const Follower*>> _Corners;
  std::vector<std::pair<const Follower*, const Follower*>> _Pairs;
};

// What was built in one go: ribbons of one size that touch. Large ones first.
RibbonPasses Split(const RibbonPasses& passes, const Neighbours& neighbours) {
  RibbonPasses groups;
  for (const auto& pass : passes) {
    const auto start = static_cast<std::ptrdiff_t>(groups.size());
    std::unordered_set<const Follower*> left(pass.followers.begin(), pass.followers.end());
    for (Follower* first : pass.followers) {
      if (left.erase(first) == 0) continue;
      auto& group = groups.emplace_back(RibbonPass{pass.withRibbons, pass.structure, {first}, {}});
      for (int i = 1; i <= group.followers.Size(); ++i)
        for (Follower* next : neighbours.Of(group.followers[i]))
          if (left.contains(next) && WereBuiltTogether(first, next)) left.erase(next), group.followers.Append(next);
    }
    std::stable_sort(groups.begin() + start, groups.end(), [](const auto& a, const auto& b) {
      return SizeOf(a.followers[1]) > SizeOf(b.followers[1]) + 1e-3;
    });
  }
  return groups;
}

// Groups that touch no group between them go in one stage: it costs less than several.
RibbonPasses InStages(const RibbonPasses& groups, const Neighbours& neighbours) {
  RibbonPasses stages;
  for (const RibbonPass& group : groups) {
    size_t to = stages.size();
    for (size_t i = stages.size(); i-- > 0 && !neighbours.Touch(group, stages[i]);)
      if (stages[i].structure == group.structure && stages[i].withRibbons == group.withRibbons) to = i;
    if (to == stages.size())
      stages.push_back(group);
    else
      stages[to].followers.Append(group.followers);
  }
  return stages;
}

// Ribbons of one size may have come off in several passes although they were built in one go.
RibbonPasses Join(const RibbonPasses& passes, const Neighbours& neighbours) {
  RibbonPasses joined;
  for (const auto& pass : passes) {
    const auto belongs = [&](Follower* follower) {
      const std::vector<Follower*>& around = neighbours.Of(follower);
      return std::any_of(around.begin(), around.end(), [&](Follower* next) {
        return joined.back().followers.Contains(next) && WereBuiltTogether(next, follower);
      });
    };
    if (!joined.empty() && joined.back().structure == pass.structure &&
        std::any_of(pass.followers.begin(), pass.followers.end(), belongs))
      joined.back().followers.Append(pass.followers);
    else
      joined.push_back(pass);
  }
  return joined;
}

// All of a kind in one go: so most solids were made, and corners where sizes change stay as they are.
RibbonPasses Together(const RibbonPasses& passes) {
  RibbonPasses together;
  for (const RibbonPass& pass : passes) {
    const auto known = std::find_if(together.begin(), together.end(),
                                    [&](const RibbonPass& each) { return each.structure == pass.structure; });
    if (known == together.end())
      together.push_back({pass.withRibbons, pass.structure, pass.followers, {}});
    else
      known->followers.Append(pass.followers);
  }
  std::stable_partition(together.begin(), together.end(),
                        [](const RibbonPass& pass) { return !ChamferOf(pass.followers[1]); });
  return together;
}

// Three chamfers of one size meet at a corner, which has a face of its own only when they were built in one go.
bool IsCornerOfChamfers(Follower* chamfer, const Neighbours& neighbours) {
  if (!ChamferOf(chamfer)) return false;
  const std::vector<Follower*>& around = neighbours.Of(chamfer);
  return std::any_of(around.begin(), around.end(), [&](Follower* second) {
    const std::vector<Follower*>& next = neighbours.Of(second);
    return second != chamfer && WereBuiltTogether(chamfer, second) &&
           std::any_of(next.begin(), next.end(), [&](Follower* third) {
             return third != chamfer && third != second && WereBuiltTogether(chamfer, third) &&
                    std::find(around.begin(), around.end(), third) != around.end();
           });
  });
}

// Whether groups touch whose order the removal did not tell.
bool IsOrderOpen(const RibbonPasses& groups, const Neighbours& neighbours) {
  std::unordered_map<const Follower*, size_t> groupOf;
  for (size_t i = 0; i < groups.size(); ++i)
    for (const Follower* follower : groups[i].followers) groupOf[follower] = i;
  for (const auto& group : groups)
    for (Follower* follower : group.followers)
      if (IsCornerOfChamfers(follower, neighbours)) return true;
  for (const auto& [follower, group] : groupOf)
    for (Follower* next : neighbours.Of(follower))
      if (const size_t other = groupOf.at(next);
          other != group && (ChamferOf(next) || groups[group].withRibbons == groups[other].withRibbons ||
                             WereBuiltTogether(groups[group].followers[1], next)))
        return true;
  return false;
}

// Orders in which a group comes right before, right after or together with what another one is built with.
std::vector<RibbonPasses> OrdersBeside(const RibbonPasses& passes, const RibbonPass& group, const RibbonPass& other) {
  RibbonPasses rest = passes;
  for (RibbonPass& pass : rest) pass.followers.Remove(group.followers);
  std::erase_if(rest, [](const RibbonPass& pass) { return pass.followers.IsEmpty(); });
  const auto beside = std::find_if(rest.begin(), rest.end(),
                                   [&](const RibbonPass& pass) { return pass.followers.Contains(other.followers[1]); });
  if (beside == rest.end()) return {};
  const auto at = beside - rest.begin();
  std::vector<RibbonPasses> orders(2, rest);
  orders[0].insert(orders[0].begin() + at, group);
  orders[1].insert(orders[1].begin() + at + 1, group);
  if (beside->structure == group.structure) {
    beside->followers.Append(group.followers);
    orders.push_back(rest);
  }
  return orders;
}

// The groups of an order that were refused.
RibbonPass RefusedOf(const RibbonPasses& order, const ZavListPtrZavPersistentCell& refused,
                     const Neighbours& neighbours) {
  RibbonPass troubled;
  for (const RibbonPass& group : Split(order, neighbours))
    if (std::any_of(group.followers.begin(), group.followers.end(), [&](Follower* each) {
          return !ZavListPtrZavPersistentCell(each->GetAsBoneFollower()->GetEdgesToFillet())
                      .Intersection(refused)
                      .IsEmpty();
        }))
      troubled.followers.Append(group.followers);
  return troubled;
}

// Those of some ribbons, and the others.
std::pair<RibbonPasses, RibbonPasses> PartBy(const RibbonPasses& passes,
                                             const std::unordered_set<const Follower*>& some) {
  std::pair<RibbonPasses, RibbonPasses> parts;
  for (const RibbonPass& pass : passes)
    for (const bool isIn : {true, false}) {
      RibbonPass part{pass.withRibbons, pass.structure, {}, {}, {}};
      for (Follower* each : pass.followers)
        if (some.contains(each) == isIn) part.followers.Append(each);
      if (!part.followers.IsEmpty()) (isIn ? parts.first : parts.second).push_back(part);
    }
  return parts;
}

// Of an order, the groups that were refused and what they touch.
RibbonPasses AroundRefused(const RibbonPasses& order, const ZavListPtrZavPersistentCell& refused,
                           const Neighbours& neighbours) {
  const RibbonPass troubled = RefusedOf(order, refused, neighbours);
  RibbonPasses few;
  for (const RibbonPass& pass : order) {
    RibbonPass part{pass.withRibbons, pass.structure, {}, {}, {}};
    for (Follower* each : pass.followers)
      if (troubled.followers.Contains(each) || neighbours.Touch({nullptr, nullptr, {each}, {}, {}}, troubled))
        part.followers.Append(each);
    if (!part.followers.IsEmpty()) few.push_back(part);
  }
  return few;
}

// How far two bodies are apart, by what they hold and by their skins, times a length.
double DistanceBetween(const ZavPersistentBody& one, const ZavPersistentBody& other, double length) {
  const ChangeReport change(*one.GetBody(), *other.GetBody());
  const double volume = one.GetBody()->IsVolumic() ? change.GetVolumeGained() : 0;
  return std::abs(volume) + length * std::abs(change.GetAreaGained());
}

// Where only one of two bodies has a corner.
std::vector<ZavMathPoint> CornersThatDiffer(const ZavBody& one, const ZavBody& other, double tolerance) {
  ZavListPtrZavVertex ofOne, ofOther;
  one.GetAllVertices(ofOne);
  other.GetAllVertices(ofOther);
  const ZavListPtrZavVertex changed[2] = {ofOne.Difference(ofOther), ofOther.Difference(ofOne)};
  std::vector<ZavMathPoint> differ;
  for (const int side : {0, 1})
    for (const ZavVertex* corner : changed[side])
      if (const ZavMathPoint at = corner->GetPoint();
          std::none_of(changed[1 - side].begin(), changed[1 - side].end(), [&](const ZavVertex* each) {
            return each->GetPoint().SquareDistanceTo(at) < tolerance * tolerance;
          }))
        differ.push_back(at);
  return differ;
}

// The body that the ribbons came off, and what was left of it. Nothing when the edit lies between two removals.
std::optional<std::pair<ZavPersistentBody*, ZavPersistentBody*>> GetBodiesOf(
    const ZavListPtrZavRiloContextualFeatureFollower& followers) {
  ZavListPtrZavPersistentBody with, without;
  for (const Follower* follower : followers) {
    with.AppendIfAbsent(follower->GetInitialPersistentBodyWithContextualFeature());
    without.AppendIfAbsent(follower->GetInitialPersistentBodyWithoutContextualFeature());
  }
  const ZavListPtrZavPersistentBody initial = with.Difference(without), bared = without.Difference(with);
  if (initial.Size() != 1 || bared.Size() != 1) return {};
  return std::pair{initial[1], bared[1]};
}

ZavListPtrZavRiloContextualFeatureFollower FollowersIn(const RibbonPasses& passes) {
  ZavListPtrZavRiloContextualFeatureFollower all;
  for (const RibbonPass& pass : passes) all.Append(pass.followers);
  return all;
}

// Of all ribbons that touch, whoever came first comes last now.
bool IsOtherWayRound(const std::vector<int>& before, const std::vector<int>& after) {
  return before != after &&
         std::equal(before.begin(), before.end(), after.begin(), [](int one, int other) { return one == -other; });
}

// Where a run before this one has found the order.
bool ArrangeAsKnown(RibbonPasses& passes) {
  std::map<int, RibbonPass> known;
  for (const RibbonPass& pass : passes)
    for (Follower* follower : pass.followers) {
      if (follower->GetBuildRank() < 0) return false;
      known.try_emplace(follower->GetBuildRank(), RibbonPass{pass.withRibbons, pass.structure, {}, {}})
          .first->second.followers.Append(follower);
    }
  passes.clear();
  for (auto& [rank, pass] : known) passes.push_back(std::move(pass));
  return true;
}

// Tries orders for ribbons that came off, the likeliest first, and keeps the one that loses least and comes nearest to
// the solid that they came from.
class OrderSearch {
 public:
  OrderSearch(const RibbonOrder::Build& build, const std::function<bool()>& isStopped, ZavRiloInfra& infra,
              const Neighbours& neighbours, const RibbonPasses& passes, const ZavPersistentBody& initial,
              ZavPersistentBody* bared)
      : _Build(build),
        _IsStopped(isStopped),
        _Infra(infra),
        _Initial(initial),
        _Bared(bared),
        _Start(bared),
        _Neighbours(neighbours),
        _Best(passes),
        _Groups(Split(passes, _Neighbours)) {
    for (Follower* follower : FollowersIn(passes)) _Smallest = std::min(_Smallest, SizeOf(follower));
    _Enough = std::max(1e-6 * DistanceBetween(*bared, initial, 0), 1e-3 * std::pow(_Smallest, 3));
  }

  void Run(bool doubtsRemoval) {
    RibbonPasses asTheyCameOff = _Best;
    SettleLoners(asTheyCameOff);
    Improves(Together(_Best));
    if (!IsFound()) SettleOthers(asTheyCameOff);
    if (doubtsRemoval) _Tried.insert(_Neighbours.Compare(asTheyCameOff));  // it loses some, which is why
    if (!IsFound()) Improves(asTheyCameOff);
    const RibbonPasses joined = Join(asTheyCameOff, _Neighbours);
    if (_Miss > _Enough && joined.size() < _Best.size()) Improves(joined);
    if (_Miss > _Enough && _Groups.size() > _Best.size()) Improves(_Groups);
    while (_NbLost == 0 && _Miss > _Enough && (MendCorner() || MoveGroup() || PartChamfer())) {
    }
    for (; !_Steps.empty(); _Steps.pop_back()) Discard(_Steps.back(), _Bared);
  }

  bool IsFound() const { return _NbLost == 0 && _Miss <= _Enough; }
  // After the edit, those that touched no other may do so: they go with the last ones of their kind. Those that come
  // after them would run on around them, and take sharp edges along.
  RibbonPasses GetBest() const {
    RibbonPasses best = _Settled;
    best.insert(best.end(), _Best.begin(), _Best.end());
    for (const RibbonPass& loners : _Loners) {
      const auto others = std::find_if(best.rbegin(), best.rend(),
                                       [&](const RibbonPass& pass) { return pass.structure == loners.structure; });
      if (others == best.rend())
        best.push_back(loners);
      else
        others->followers.Append(loners.followers);
    }
    return best;
  }

 private:
  void Discard(ZavPersistentBody* body, const ZavPersistentBody* start) const {
    if (body != start) _Infra.RemoveBody(body);
  }

  // Tries those alone that were refused before, with what they touch.
  bool LosesAgain(const RibbonPasses& order) const {
    if (_Refused.IsEmpty()) return false;
    RibbonPasses few = AroundRefused(order, _Refused, _Neighbours);
    if (few.empty() || 2 * FollowersIn(few).Size() > FollowersIn(order).Size()) return false;
    Discard(_Build(few, _Start), _Start);
    return std::any_of(few.begin(), few.end(), [](const RibbonPass& pass) { return !pass.lost.IsEmpty(); });
  }

  // Rounds with a free form that the builder has rolled roughly: where they end tells nothing about the order.
  std::unordered_set<const Follower*> FindRough(const RibbonPasses& order, ZavPersistentBody* result) const {
    constexpr double Rough = 5e-3;
    std::unordered_set<const Follower*> rough;
    for (Follower* each : FollowersIn(order)) {
      ZavListPtrZavFace faces;
      _Infra.GetListOfPersistentFacesRepresentation(each->GetAsBoneFollower()->GetFilletedPFaces(), result, faces);
      const auto isRough = [radius = SizeOf(each)](const ZavFace* face) {
        return face->GetSurface()->GetCanonicalType() == 0 && ZavRiloFilletUtilities::IsRolled(*face, radius) &&
               !ZavRiloFilletUtilities::IsRolled(*face, radius, Rough);
      };
      if (!ChamferOf(each) && std::any_of(faces.begin(), faces.end(), isRough)) rough.insert(each);
    }
    return rough;
  }

  // With an order that loses nothing, all that others may still mend are corners where ribbons meet. Large solids
  // take long to build, and leave nothing of the effort to what comes after.
  bool HasWorkedEnough() const {
    constexpr double MostForCorners = 1;
    return _NbLost == 0 && EditEffort::Worked() - _Began > MostForCorners;
  }

  // Keeps the order when it loses less or comes nearer.
  bool Improves(RibbonPasses order) {
    constexpr size_t MostTrials = 12;
    if (_IsStopped() || _Tried.size() == MostTrials || HasWorkedEnough()) return false;
    if (!_Tried.insert(_Neighbours.Compare(order)).second) return false;
    order = InStages(order, _Neighbours);
    if (LosesAgain(order)) return false;
    ZavPersistentBody* result = _Build(order, _Start);
    int lost = 0;
    for (const RibbonPass& pass : order) lost += pass.lost.Size(), _Refused.AppendIfAbsent(pass.refused);
    if (lost > _NbLost) return Discard(result, _Start), false;
    double miss = DistanceBetween(*result, _Initial, 0.1 * _Smallest);
    auto otherCorners = CornersThatDiffer(*result->GetBody(), *_Initial.GetBody(), 1e-2 * _Smallest);
    std::erase_if(otherCorners, [&](const auto& corner) { return _Neighbours.IsAlone(corner, 1e-2 * _Smallest); });
    const auto rough = FindRough(order, result);
    std::erase_if(otherCorners, [&](const auto& corner) {
      const auto ending = _Neighbours.At({corner}, 1e-2 * _Smallest);
      return std::any_of(ending.begin(), ending.end(), [&](const Follower* each) { return rough.contains(each); });
    });
    // Of a rough solid, or a large one, little can be measured; but its corners tell, too.
    if (otherCorners.empty() && miss > _Enough && (!rough.empty() || miss <= 1e-6 * _Initial.GetBody()->GetVolume()))
      miss = _Enough;
    Discard(result, _Start);
    if (lost == _NbLost && miss >= 0.99 * _Miss) return false;
    _Miss = miss, _NbLost = lost;
    if (lost == 0) _AtWrongCorners = _Neighbours.At(otherCorners, 1e-2 * _Smallest);
    _Best = std::move(order);
    return true;
  }

  // Builds once what touches no other ribbon.
  void SettleLoners(RibbonPasses& asTheyCameOff) {
    std::unordered_set<const Follower*> touching;
    for (const Follower* each : FollowersIn(_Best))
      if (!_Neighbours.Of(each).empty()) touching.insert(each);
    _Loners = Settle(touching, asTheyCameOff);
  }

  // Builds once what hangs together with no ribbon that was refused or came back otherwise.
  void SettleOthers(RibbonPasses& asTheyCameOff) {
    const RibbonPass lost = RefusedOf(_Best, _Refused, _Neighbours);
    const auto troubled = _Neighbours.HangingTogether(
        _NbLost > 0 ? std::unordered_set<const Follower*>(lost.followers.begin(), lost.followers.end())
                    : _AtWrongCorners);
    if (2 * FollowersIn(PartBy(_Best, troubled).first).Size() > FollowersIn(_Best).Size()) return;
    _Settled = Settle(troubled, asTheyCameOff);
    if (!_Settled.empty()) _Tried.insert(_Neighbours.Compare(_Best));
  }

  // The trials go on with the ribbons that are left open, and with the others built, which it gives back. None when
  // there is nothing to build, or one of them is lost.
  RibbonPasses Settle(const std::unordered_set<const Follower*>& open, RibbonPasses& asTheyCameOff) {
    auto [few, others] = PartBy(_Best, open);
    if (few.empty() || others.empty()) return {};
    others = InStages(others, _Neighbours);
    ZavPersistentBody* body = _Build(others, _Start);
    if (std::any_of(others.begin(), others.end(), [](const RibbonPass& pass) { return !pass.lost.IsEmpty(); })) {
      Discard(body, _Start);
      return {};
    }
    _Steps.push_back(_Start = body);
    _Best = std::move(few);
    asTheyCameOff = PartBy(asTheyCameOff, open).first, _Groups = Split(_Best, _Neighbours);
    return others;
  }

  // Lets groups change places that meet at a corner which is another one than it was.
  bool MendCorner() {
    RibbonPasses wrong = Split(_Best, _Neighbours);
    std::erase_if(wrong, [&](const RibbonPass& group) {
      return std::none_of(group.followers.begin(), group.followers.end(),
                          [&](const Follower* each) { return _AtWrongCorners.contains(each); });
    });
    for (const RibbonPass& group : wrong)
      for (const RibbonPass& other : wrong) {
        if (&group == &other || !_Neighbours.Touch(group, other)) continue;
        for (const RibbonPasses& order : OrdersBeside(_Best, group, other))
          if (Improves(order)) return true;
      }
    return false;
  }

  // One group before or behind the others.
  bool MoveGroup() {
    _Groups = Split(_Best, _Neighbours);
    for (size_t from = 0; from < _Groups.size(); ++from)
      for (size_t to = 0; to < _Groups.size(); ++to) {
        if (to == from || to + 1 == from) continue;  // neighbours change places once
        RibbonPasses order = _Groups;
        order.erase(order.begin() + static_cast<std::ptrdiff_t>(from));
        order.insert(order.begin() + static_cast<std::ptrdiff_t>(to), _Groups[from]);
        if (Improves(order)) return true;
      }
    return false;
  }

  // One chamfer of a corner out of its group.
  bool PartChamfer() {
    for (size_t from = 0; from < _Groups.size(); ++from)
      for (Follower* follower : _Groups[from].followers) {
        if (_Groups[from].followers.Size() < 2 || !IsCornerOfChamfers(follower, _Neighbours)) continue;
        RibbonPasses order = _Groups;
        order[from].followers.Remove(follower);
        const auto at = order.begin() + static_cast<std::ptrdiff_t>(from);
        order.insert(at, {_Groups[from].withRibbons, _Groups[from].structure, {follower}, {}});
        if (Improves(order)) return true;
        std::swap(order[from], order[from + 1]);
        if (Improves(order)) return true;
      }
    return false;
  }

  const RibbonOrder::Build& _Build;
  const std::function<bool()>& _IsStopped;
  ZavRiloInfra& _Infra;
  const ZavPersistentBody& _Initial;
  ZavPersistentBody* const _Bared;
  ZavPersistentBody* _Start;               // the bared body with the ribbons that are no matter of order
  std::vector<ZavPersistentBody*> _Steps;  // to there
  const Neighbours& _Neighbours;

  RibbonPasses _Best, _Loners, _Settled, _Groups;
  std::unordered_set<const Follower*> _AtWrongCorners;  // of the best order
  int _NbLost = std::numeric_limits<int>::max();
  double _Miss = 0;
  const double _Began = EditEffort::Worked();

  double _Smallest = std::numeric_limits<double>::max();
  double _Enough;  // ribbons that are built in another order differ in the corner between them alone
  std::set<std::vector<int>> _Tried;
  ZavListPtrZavPersistentCell _Refused;  // in any order
};

}  // namespace

bool RibbonOrder::Find(RibbonPasses& passes) const {
  if (ArrangeAsKnown(passes)) return false;
  const bool wereTried = Search(passes, false).has_value();
  if (_IsStopped()) return false;
  Note(passes);
  return wereTried;
}

bool RibbonOrder::FindOther(RibbonPasses& passes) const {
  if (!Search(passes, true).value_or(false) || _IsStopped()) return false;
  Note(passes);
  return true;
}

void RibbonOrder::Note(const RibbonPasses& passes) {
  for (size_t i = 0; i < passes.size(); ++i)
    for (Follower* follower : passes[i].followers) follower->SetBuildRank(static_cast<int>(i));
}

ZavListPtrZavPersistentCell RibbonOrder::FindLost(RibbonPasses passes) const {
  ZavListPtrZavPersistentCell lost;
  const auto bodies = GetBodiesOf(FollowersIn(passes));
  if (!bodies) return lost;
  Find(passes);
  ZavPersistentBody* result = _Build(passes, bodies->second);
  if (result != bodies->second) _Infra.RemoveBody(result);
  for (const RibbonPass& pass : passes) lost.AppendIfAbsent(pass.lost);
  return lost;
}

std::optional<bool> RibbonOrder::Search(RibbonPasses& passes, bool doubtsRemoval) const {
  const auto bodies = GetBodiesOf(FollowersIn(passes));
  if (!bodies || FollowersIn(passes).Size() < 2) return {};
  const Neighbours neighbours(passes, *bodies->first);
  if (!doubtsRemoval && !IsOrderOpen(Split(passes, neighbours), neighbours)) return {};

  std::unique_ptr<ZavError> warning = _Infra.GetLastWarning() ? _Infra.GetLastWarning()->Clone() : nullptr;
  const ZavListPtrZavCell cells = _Infra.GetLastWarningCells();
  OrderSearch search(_Build, _IsStopped, _Infra, neighbours, passes, *bodies->first, bodies->second);
  search.Run(doubtsRemoval);
  const std::vector<int> before = neighbours.Compare(passes);
  passes = search.GetBest();
  if (IsOtherWayRound(before, neighbours.Compare(passes)))
    ZavHoxOutput::GetOut() << "PIV_ZoningIR_835601: RedoFilletOrder reversed\n";
  _Infra.SetLastWarning(std::move(warning), cells);
  return search.IsFound();
}
