#pragma once
#include <vector>

#include "ZavCellManifoldGroup.h"

class ZavOffsetManifoldSpecificationAttribute;
class ZavOffsetReference;

// Reads one offset of a live body: skins at constant distances from a reference, as the two sides of a thin wall. Skins
// count from 0. The reference is a body of its own.
class ZavCellManifoldOffsetNavigator {
 public:
  // Throws an internal error for a group that is no offset.
  ZavCellManifoldOffsetNavigator(ZavLiveBody* liveBody, ZavCellManifoldGroup* offset);
  static bool IsOffset(const ZavCellManifoldGroup* group);

  ZavLiveBody* GetLiveBody() const { return _Live; }
  ZavCellManifoldGroup* GetNetworkGroup() const { return _Offset; }  // the key of the offset

  short GetNumberOfSkins() const;
  void GetAllSkins(ZavListPtrZavCellManifoldGroup& skins, std::vector<short>& numbers) const;
  ZavCellManifoldGroup* GetSkin(short skin) const;  // null when it is missing
  void GetSkinCellManifolds(short skin, ZavListPtrZavCellManifold& cellManifolds) const;
  void GetSkinFaces(short skin, ZavListPtrZavFace& faces) const;
  bool HasWholeSkin(const ZavListPtrZavFace& faces) const;                       // whether a skin lies within them
  void GetLateralCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const;  // between the skins
  double GetOffsetValue(short skin) const;                                       // from the reference, measured inwards
  bool IsNullOffset(short skin) const;
  short GetLeadingSkin() const;  // the one that lies on the reference; without one the first
  bool BelongsToOffsetGroup(const ZavCellManifold* manifold,
                            short* skin = nullptr) const;  // the skin is -1 between them
  bool BelongsToOffsetGroup(const ZavCell* cell, short* skin = nullptr) const;

  const SharedPtr<ZavOffsetReference>& GetReferenceOffset() const;
  ZavLiveBody* GetReferenceLiveBody() const;  // null without one
  void GetReferenceCellManifold(const ZavCellManifold* manifold, ZavListPtrZavCellManifold& references) const;
  void GetReferenceCellManifoldImages(const ZavCellManifold* reference, short skin,
                                      ZavListPtrZavCellManifold& images) const;

  // How far apart two skins are.
  double GetDistance(short skin, short other) const;
  // What the radius of a fillet on an edge is on another skin: smaller by the distance on a convex edge, larger on a
  // concave one. 0 or less when it vanishes there.
  double GetFilletParameterImage(double radius, const ZavEdge* edge, short skin) const;
  // The skin on both sides of an edge; -1 when there is none.
  short GetSkinAround(const ZavEdge* edge) const;

 private:
  ZavLiveBody* _Live;
  ZavCellManifoldGroup* _Offset;
  ZavOffsetManifoldSpecificationAttribute* _Specification;
};
