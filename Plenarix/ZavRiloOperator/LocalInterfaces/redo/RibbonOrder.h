#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "ZavBoneFollowerPersistentFaceStructure.h"

class ZavRiloInfra;

// Ribbons of one kind that are built in one go.
struct RibbonPass {
  ZavPersistentBody* withRibbons;  // that they came off together
  ZavBoneFollowerPersistentFaceStructure* structure;
  ZavListPtrZavRiloContextualFeatureFollower followers;
  ZavListPtrZavPersistentCell lost;          // edges whose ribbons could not come back
  ZavListPtrZavPersistentCell refused = {};  // those among them that the builder complained of
};
using RibbonPasses = std::vector<RibbonPass>;

// Nothing on a solid tells whether a chamfer was there before the ribbons that it touches, or a small fillet before a
// large one that it shares a corner with. But put back in the right order, as they were and without the edit, they all
// give the solid that they came from: that is how the order is found. It is noted in the followers, so that further
// runs know it.
class RibbonOrder {
 public:
  // Builds ribbons on a body, with the values that they had, and tells what was lost. The result is thrown away.
  using Build = std::function<ZavPersistentBody*(RibbonPasses&, ZavPersistentBody*)>;
  RibbonOrder(ZavRiloInfra& infra, Build build, std::function<bool()> isStopped)
      : _Infra(infra), _Build(std::move(build)), _IsStopped(std::move(isStopped)) {}

  // The passes in the order in which they came off, and all ribbons in it, also those that will not return. True where
  // they had to be tried: then they tell what is lost even without the edit.
  bool Find(RibbonPasses& passes) const;
  // Edges whose ribbons cannot return in this order even without the edit: then it is no lack of room.
  ZavListPtrZavPersistentCell FindLost(RibbonPasses passes) const;
  // For these: ribbons that came off one after the other may have been built at once. False when no order gives the
  // solid that they came from.
  bool FindOther(RibbonPasses& passes) const;

 private:
  // Whether an order gives the solid that they came from. Nothing when there is none to look for.
  std::optional<bool> Search(RibbonPasses& passes, bool doubtsRemoval) const;
  static void Note(const RibbonPasses& passes);

  ZavRiloInfra& _Infra;
  Build _Build;
  std::function<bool()> _IsStopped;
};
