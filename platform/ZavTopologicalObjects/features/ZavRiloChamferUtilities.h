#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "HRESULT.h"
#include "ZavManifold.h"

class ZavJexSpecInfra;

// What operators ask of the chamfers of a live body.
class ZavRiloChamferUtilities {
 public:
  // The values that an edit asks for, else those it has. `swapped`: the first value belongs to the second support.
  static void GetTargetChamferValues(const ZavBoneChamfer* bone, double& first, double& second, int& type,
                                     bool& swapped, int numOperatorId, const ZavJexSpecInfra* specInfra);
  // The greatest set-back from the lost edge. E_FAIL for a chamfer without lengths.
  static HRESULT GetChamferMaxDistance(const ZavBoneChamfer* bone, int numOperatorId, const ZavJexSpecInfra* specInfra,
                                       double& distance);
  // How far a bevel reaches from where its two sides would meet, on each of them, in the middle of the face.
  using Widths = std::pair<double, double>;
  static std::optional<Widths> GetWidths(const ZavFace& bevel, const ZavFace& side, const ZavFace& other);
  // 1 a broken outer edge, -1 a filled inner corner, 0 undecided.
  static short GetChamferBoneConvexity(const ZavBoneChamfer* bone, const ZavBody* = nullptr);
  // All that may be a chamfer, also what is not told as such, since it takes more of a side than it leaves, or lies
  // beside others.
  struct Likely {
    ZavFace* face;
    double length, width;  // along its sides, and from one to the other
  };
  static std::vector<Likely> FindLikely(const ZavBody& body);
  // The sides between which a flat face breaks a square edge evenly, whatever else they pass for; empty for others.
  static ZavListPtrZavFace GetSidesOfEvenBevel(const ZavBody& body, const ZavFace& face);
  // The cones that take the corners off at the ends of nuts and bolts' heads: no chamfer of a single edge.
  struct TurnedCorners {
    ZavListPtrZavFace faces;  // around one end
    double length, width;     // where the corner stood farthest out
  };
  static std::vector<TurnedCorners> FindTurnedCorners(const ZavBody& body);
  static HRESULT GetChamferBoneRelimitingCellManifolds(const ZavLiveBody* liveBody, const ZavBoneChamfer* bone,
                                                       ZavListPtrZavCellManifold& relimiting);
};
