#pragma once
#include <memory>
#include <vector>

#include "HRESULT.h"
#include "ZavCellManifoldOffsetNavigator.h"
#include "ZavPersistentCell.h"

class ZavManifoldParameter;
class ZavRiloOffsetFollower;

// From an element of one skin of an offset to its counterparts on the others.
class ZavRiloOffsetUtilities {
 public:
  // One follower for each skin of an offset that the faces touch. E_FAIL without body.
  static HRESULT ComputeOffsetFollowersForRemoveFeature(ZavPersistentBody* body,
                                                        const ZavListPtrZavPersistentFace& faces,
                                                        std::vector<std::unique_ptr<ZavRiloOffsetFollower>>& followers);
  // Which of the values separates the faces of a group from the face that they were offset from; 0 when none does.
  static double GetOffsetValueForShellOperator(const ZavCellManifoldGroup* group, const std::vector<double>& values,
                                               ZavPersistentBody* input, ZavPersistentBody* output,
                                               const ZavPersistentCellInfra& infra);
  static double GetSkinOffsetValue(const ZavCellManifoldGroup* skin);  // 0 when it is the reference itself

  static void GetImageEdgesFromEdge(const ZavCellManifoldOffsetNavigator& offset, const ZavEdge* edge, short skin,
                                    ZavListPtrZavEdge& images);
  // Whether the second feature stands on the skin for the first one.
  static bool AreSimilar(const ZavCellManifoldOffsetNavigator& offset, short skin, const ZavDeclarativeManifold* a,
                         const ZavDeclarativeManifold* b);
  // Gives the changed value of a feature to its counterpart, adapted to the skin; true when that changed.
  static bool UpdateManifoldParameter(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                      const ZavManifoldParameter* source, ZavManifoldParameter* target);
  // The lengths of a chamfer of a right-angled edge on a surface further out by a distance; negative when it vanishes.
  static double ReplicateChamferLeftValue(double left, double right, double outwards);
  static double ReplicateChamferRightValue(double left, double right, double outwards) {
    return ReplicateChamferLeftValue(right, left, outwards);
  }
};
