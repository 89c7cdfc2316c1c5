#pragma once
#include <memory>
#include <vector>

#include "HRESULT.h"
#include "ZavCellManifoldOffsetNavigator.h"
#include "ZavListPtrTypes.h"
#include "ZavPersistentCell.h"

class ZavDynChamferRibbon;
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
  // What lies on the other sides of walls.
  static ZavListPtrZavFace GetOppositeFaces(ZavLiveBody& live, const ZavListPtrZavFace& faces);
  // What stands on a skin of a wall for some that are on another one.
  static ZavListPtrZavFace GetFacesOnSkin(const ZavCellManifoldOffsetNavigator& offset,
                                          const ZavListPtrZavCellManifold& elements, short skin);
  // Those of the faces that lie on a wall whose other side is not among them.
  static ZavListPtrZavFace GetSingleSides(ZavLiveBody& live, const ZavListPtrZavFace& faces);
  // How far a face lies from the surface on the other side of its wall; negative when there is none. A narrow torus,
  // whose tube crosses its axis, is met more than once: there the place next to what is expected counts.
  static double GetThickness(const ZavBody& body, const ZavFace& face, const ZavFace& opposite, double expected = 0);
  // How far a wall may be from its thickness: sides that were approximated only come near it.
  static double GetPlay(double thickness);
  // Whether a side is a free form between rounds that meet in a corner. Each side of a wall gets its own there: as far
  // from each other as the rounds are, they are so only roughly.
  static bool IsFittedIn(const ZavCellManifold& side);
  static double GetSkinOffsetValue(const ZavCellManifoldGroup* skin);  // 0 when it is the reference itself

  static void GetImageEdgesFromEdge(const ZavCellManifoldOffsetNavigator& offset, const ZavEdge* edge, short skin,
                                    ZavListPtrZavEdge& images);
  // Whether the second feature stands on the skin for the first one.
  static bool AreSimilar(const ZavCellManifoldOffsetNavigator& offset, short skin, const ZavDeclarativeManifold* a,
                         const ZavDeclarativeManifold* b);
  // Gives the changed value of a feature to its counterpart, adapted to the skin; true when that changed. Chamfers have
  // two values that depend on each other: both are looked for among all.
  static bool UpdateManifoldParameter(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                      const ZavManifoldParameter* source, ZavManifoldParameter* target,
                                      const ZavListPtrZavManifoldParameter& all = {});
  // Faces that stand on all skins opposite each other, which the offset does not know yet: fillets that were added to
  // both sides of a wall, or came back after an edit. For each such place one manifold a skin.
  static std::vector<ZavListPtrZavCellManifold> FindNewCounterparts(const ZavCellManifoldOffsetNavigator& offset);
  // The lengths of a chamfer on the other side of a wall, by those that it has here; the second one may be its angle.
  // False when nothing is left of it there.
  static bool GetLengthsAcross(const ZavBody& body, const ZavBoneChamfer& chamfer, double distance, double& length,
                               double& otherLength);
  // Whether a fillet or chamfer is too narrow to leave anything of its own at a distance.
  static bool EndsWithin(const ZavBody& body, ZavDeclarativeManifold* ribbon, double distance);
  // The values of a chamfer on another skin: it stays as far from the one here as the sides do, and so keeps its shape.
  // False when nothing is left of it there.
  static bool ReplicateChamferValues(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                     const ZavDynChamferRibbon& chamfer, double& left, double& right);
  // The rounds on the other side of a wall, around the same axis.
  static ZavListPtrZavFace GetRoundsAcross(const ZavDeclarativeManifold& round, const ZavBody& body);
  // Where the opening of a hollow solid cuts off a round all along: the end of the wall there, and the round on its
  // other side. They go and change with it. Else nothing.
  static ZavListPtrZavFace GetRestAtOpening(const ZavDeclarativeManifold& round, const ZavBody& body);
};
