#pragma once

class ZavJexAdvancedStampFollower;
class ZavRiloShapeExtTopOperator;

class ZavJexAdvancedStampUtilities {
 public:
  // The edit of the operator also changed the shape that the stamp is made of: a companion does the same on the top of
  // the stamp. Without one the shape stays.
  static void UpdateFollowerInputShape(ZavJexAdvancedStampFollower& follower, ZavRiloShapeExtTopOperator& op);
};
