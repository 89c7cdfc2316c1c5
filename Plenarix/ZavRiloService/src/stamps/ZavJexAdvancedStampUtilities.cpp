#include "ZavJexAdvancedStampUtilities.h"

#include "ZavError.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavRiloShapeOperator.h"

void ZavJexAdvancedStampUtilities::UpdateFollowerInputShape(ZavJexAdvancedStampFollower& follower,
                                                            ZavRiloShapeOperator& op) {
  const ZavAdvancedStampNavigator* stamp = follower.GetAdvancedStampNavigator();
  if (!stamp) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavFace top;
  for (const ZavCellManifold* manifold : stamp->GetTopCellManifoldList()) manifold->GetFaces(top);
  if (ZavPersistentBody* shape = op.ComputeAndRunBrotherOperator(top)) follower.SetNewInputShapePBody(shape);
}
