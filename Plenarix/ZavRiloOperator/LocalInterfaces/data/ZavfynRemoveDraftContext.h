#pragma once
#include <optional>

#include "ZavMathPlane.h"
#include "ZavfynLiveContext.h"
#include "ZavfynRemoveRedoDraftGroup.h"

// Half way up a thin wall: a plane, or a skin that follows the wall.
struct ZavMiddleOfWall {
  std::optional<ZavMathPlane> plane;
  ZavBody* skin = nullptr;
  explicit operator bool() const { return plane || skin; }
};

// Stands its faces upright again, hinged where they were drafted.
class ZavfynRemoveDraftGroup : public ZavfynRemoveRedoDraftGroup {
 public:
  // Drafts on both sides of a thin wall are hinged on what lies between them in place of neutral faces.
  ZavfynRemoveDraftGroup(ZavfynPersistentContext* context, ZavfynChainMaster* chain, const Data& data,
                         bool partialRemovalAllowed, const ZavMiddleOfWall& middle = {})
      : ZavfynRemoveRedoDraftGroup(context, chain, data), _Partial(partialRemovalAllowed), _Middle(middle) {}

  // The body without the drafts. Null when they cannot go; why, stands in the infrastructure unless a removal in part
  // is allowed. Where not all faces can go at once, they go one connected piece after the other. Drafts that are to
  // return stay where they would become one face with a wall beside them.
  ZavPersistentBody* Run(ZavPersistentBody* body, bool isToReturn = false);
  // Appends what went, as it is on a body of the edit.
  void GetRemovedFaces(ZavPersistentBody* body, ZavListPtrZavFace& faces) const;

 private:
  ZavPersistentBody* Straighten(ZavPersistentBody* body, const ZavListPtrZavFace& faces);
  ZavPersistentBody* StraightenPieces(ZavPersistentBody* body, const ZavListPtrZavFace& faces);

  bool _Partial, _IsToReturn = false;
  ZavMiddleOfWall _Middle;
  ZavListPtrZavFace _Removed;  // of the group's body
};

// The drafts that one removal takes off.
class ZavfynRemoveDraftContext : public ZavfynLiveContext {
 public:
  using Group = ZavfynRemoveDraftGroup;
  ZavfynRemoveDraftContext(ZavBody& body, ZavPersistentExtTopOperator* op, ZavSoftwareConfiguration* configuration);
  ZavfynRemoveDraftContext* CastToRemoveDraftContext() override { return this; }

  Group& AppendRemoveDraftGroup(const Group::Data& data, bool partialRemovalAllowed,
                                const ZavMiddleOfWall& middle = {});
  ZavfynInputs<Group> GetGroups() const { return ZavfynInputs<Group>(GetAdmin(0)); }
  void GetRemovedFaces(ZavPersistentBody* body, ZavListPtrZavFace& faces) const;
  void DumpStatistics(ZavHoxOutput& output) const;
};
