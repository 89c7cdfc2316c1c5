#pragma once
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;
class ZavRiloShapeModifyFaceImpl;

// Repeats the parameters of an edit, its owner, where the body says that things go together: on the other side of a
// mirror, on the other instances of a pattern, on the other side of a wall.
class ZavRiloReplicatorOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  bool HasReplicated() const;  // in the last run
  // Gives the changed values of features to what goes with them elsewhere. What a caller has changed among the given
  // ones stays. True when that changed anything; nothing before the first run.
  bool UpdateManifoldParameterList(const ZavListPtrZavManifoldParameter& parameters,
                                   const ZavListPtrZavManifoldParameter& given);
  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;
};

std::unique_ptr<ZavRiloReplicatorOpe> ZavCreateRiloMirrorReplicatorOpe(ZavGeoFactory* factory, ZavPersistentBody* body,
                                                                       const ZavTopData& data, ZavRiloInfra& infra,
                                                                       ZavRiloShapeModifyFaceImpl& owner);
std::unique_ptr<ZavRiloReplicatorOpe> ZavCreateRiloPatternReplicatorOpe(ZavGeoFactory* factory, ZavPersistentBody* body,
                                                                        const ZavTopData& data, ZavRiloInfra& infra,
                                                                        ZavRiloShapeModifyFaceImpl& owner);
std::unique_ptr<ZavRiloReplicatorOpe> ZavCreateRiloOffsetReplicatorOpe(ZavGeoFactory* factory, ZavPersistentBody* body,
                                                                       const ZavTopData& data, ZavRiloInfra& infra,
                                                                       ZavRiloShapeModifyFaceImpl& owner);
