#include "ZavJexAdvancedStampUtilities.h"

#include "ZavError.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavRiloShapeExtTopOperator.h"

void ZavJexAdvancedStampUtilities::UpdateFollowerInputShape(ZavJexAdvancedStampFollower& follower,
                                                            ZavRiloShapeExtTopOperator& op) {
  const ZavAdvancedStampNavigator* stamp = follower.GetAdvancedStampNavigator();
  if (!stamp) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavFace top;
  for (const ZavCellManifold* manifold : stamp->GetTopCellManifoldList()) manifold->GetFaces(top);
  if (ZavPersistentBody* shape = op.ComputeAndRunBrotherOperator(top)) follower.SetNewInputShapePBody(shape);
}
