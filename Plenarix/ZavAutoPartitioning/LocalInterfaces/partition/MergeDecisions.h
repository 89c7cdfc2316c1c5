#pragma once
#include <vector>

#include "ZavfynAPSweepableBodiesInterface.h"
#include "ZavfynAPSweepableBody.h"
#include "ZavfynSweepDirectionCheckerOpe.h"

// Decides, interface by interface, which neighbours of a partition are joined. What was decided binds later decisions:
// volumes keep only the directions in which they can be swept with those that they are joined to.
class MergeDecisions {
 public:
  using Body = ZavfynAPSweepableBody;
  using Interface = ZavfynAPSweepableBodiesInterface;
  using Directions = ZavListPtrZavfynAPSweepDirection;
  using Faces = ZavListPtrZavFace;

  explicit MergeDecisions(const ZavListPtr<Interface>& interfaces) : _Interfaces(interfaces) {}

  static bool IsUnsweepable(const Interface& interface);   // neither neighbour can be swept
  static bool IsOfLowQuality(const Interface& interface);  // or one of them, and the other one badly, or both badly
  // Side by side: both sweep along the wall between them, from one end that continues to another.
  bool IsRibbonCompatible(const Interface& interface);
  // One after the other: the wall between them is the target of one and the start of the other.
  bool IsStartTargetCompatible(const Interface& interface, const Faces& inconsistent);

 private:
  using Table = ZavfynSweepDirectionCheckerOpe::DirectionTable;
  using Group = ZavListPtr<Body>;

  Group* GetGroup(const Body* body);
  bool HaveMixedTargets(const ZavfynAPSweepDirection& a, const ZavfynAPSweepDirection& b, const Group& pair) const;
  void PropagateInGroup(Body* body, Table& table);
  bool AgreeOn(Table& table, Body* first, Body* second, const Faces& between);
  void Accept(const Table& table, Body* first, Body* second, const Faces& between);

  ZavListPtr<Interface> _Interfaces;
  std::vector<Group> _Groups;
  ZavFaceHashTable _Processed;
};
