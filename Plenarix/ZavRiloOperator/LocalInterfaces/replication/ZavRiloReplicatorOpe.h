#pragma once
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;
class ZavRiloShapeModifyFaceImpl;

// Repeats the parameters of an edit, its owner, where the body says that things go together: on the other side of a
// mirror, on the other instances of a pattern, on the other skins of an offset. Not possible yet: an edit that touches
// such things is refused, all others have nothing to repeat.
class ZavRiloReplicatorOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  bool HasReplicated() const { return false; }  // in the last run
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
