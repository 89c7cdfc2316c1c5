#pragma once
#include <memory>
#include <vector>

#include "ZavCellManifoldPatternNavigator.h"
#include "ZavPersistentCell.h"

class ZavPersistentCellInfra;
class ZavRiloPatternFollower;

// How the instances of a pattern stand on their body: 1 when they are whole protrusions, 2 whole depressions, 3 both or
// a part of its own, 0 neither.
class ZavRiloShapeDeclarativePatternUtilities {
 public:
  // Of these faces; when they are neither, what most active instances are, and 2 when there is no majority.
  static int ClassifyPatternFaces(const ZavListPtrZavFace& faces, const ZavCellManifoldPatternNavigator& pattern,
                                  const ZavLiveBody* reference, const ZavPersistentCellInfra* infra,
                                  const ZavPersistentBody* body);
  // A reference that is closed by itself makes protrusions and depressions parts of their own.
  static int ClassifyFaces(const ZavListPtrZavFace& faces, const ZavLiveBody* reference,
                           const ZavPersistentCellInfra* infra, const ZavPersistentBody* body);
  static int ClassifyPatternInstances(const ZavCellManifoldPatternNavigator& pattern, const ZavLiveBody* reference,
                                      const ZavPersistentCellInfra* infra, const ZavPersistentBody* body);

  // One follower for each instance that is there, so that the redo can repeat the reference in its place.
  static std::vector<std::unique_ptr<ZavRiloPatternFollower>> CreatePatternFollowers(
      const std::shared_ptr<ZavCellManifoldPatternNavigator>& pattern, ZavPersistentBody* body, int numOperatorId);
};
