#pragma once
#include <vector>

#include "ZavManifold.h"

// The borders of a ribbon, of a fillet or a chamfer.
class ZavRiloBoneUtilities {
 public:
  // The cell manifolds on its two sides; none for what is no ribbon.
  static void GetSupports(const ZavDeclarativeManifold* bone, ZavListPtrZavCellManifold& first,
                          ZavListPtrZavCellManifold& second);
  // The two chains of edges along which it meets its supports; both empty for a ribbon that lost them.
  static void GetBoneTracks(const ZavDeclarativeManifold* bone, ZavListPtrZavEdge& first, ZavListPtrZavEdge& second);
  // The other borders, one list for each end: none for a closed ribbon, two for an open one.
  static void GetBoneEnds(const ZavDeclarativeManifold* bone, std::vector<ZavListPtrZavEdge>& ends);
  // What cuts it off at its ends: the cell manifolds beyond these.
  static void GetRelimitingCellManifolds(const ZavLiveBody* liveBody, const ZavDeclarativeManifold* bone,
                                         ZavListPtrZavCellManifold& relimiting);
  // Small walls that only close off the end of a ribbon which stops midway: concave against a round of an outer edge,
  // or the other way round, and surrounded by nothing but the ribbon, what it leans on and the given faces.
  static void GetCapFaces(const ZavLiveBody& live, const ZavDeclarativeManifold* bone, const ZavListPtrZavFace& others,
                          ZavListPtrZavFace& caps);
  static bool IsRibbon(const ZavDeclarativeManifold* feature);  // a fillet, a chamfer, or the joint of fillets
  // Those of the faces that are ribbons; none of a body without features.
  static ZavListPtrZavFace GetRibbons(const ZavLiveBody* live, const ZavListPtrZavFace& faces);
  // Those that rest on some of the faces, also where a post or a narrow ledge keeps them from touching these.
  static ZavListPtrZavFace GetRibbonsOn(const ZavLiveBody& live, const ZavListPtrZavFace& sides);
  // Whether a face fills the corner between ribbons without being known as a feature: it touches nothing else, blends
  // into all that it touches, or is a free form that touches one other face.
  static bool IsPatch(const ZavLiveBody& live, ZavFace* face);
  // Whether a free form is only there to lead long ribbons on into each other, as round the foot of a sharp edge: it
  // goes where they go, and may fold back at its tip, against one of the walls there.
  static bool LeadsRibbonsOn(const ZavLiveBody& live, ZavFace* face);
  // Those beside ribbons. What the ribbons lean on is none, even where they surround it, unless it is all that later
  // ones left of a patch.
  static void GetPatches(const ZavLiveBody& live, const ZavListPtrZavDeclarativeManifold& ribbons,
                         ZavListPtrZavFace& patches);
  // The ribbons that meet this one in such a corner: they come off together.
  static void GetRibbonsAtPatches(const ZavLiveBody& live, const ZavDeclarativeManifold* bone,
                                  ZavListPtrZavDeclarativeManifold& ribbons);
  // Gives a draft another hinge. False for features whose context cannot be chosen.
  static bool ChangeDRepContext(ZavDeclarativeManifold* feature, const ZavListPtrZavCellManifold& context);
  static double ComputeLength(const ZavDeclarativeManifold* bone);  // of its longer track
};
