// What an edit of whole bodies is repeated on before it runs.

#include <algorithm>

#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloReplicatorOpe.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavTopOpIntError.h"

void ZavRiloShapeModifyFaceImpl::RunReplicator() {
  CleanInputParams();
  // An image may have images of another kind, but where there is only one kind all are found at once.
  const bool again = HasDRepOffset() + HasDRepPattern() + HasWumMirror() > 1;
  constexpr int MostPasses = 100;
  for (int pass = 1; pass <= MostPasses; ++pass) {
    bool replicated = RunMirrorReplicator();
    replicated |= RunPatternReplicator();
    replicated |= RunOffsetReplicator();
    if (!replicated || !again) return;
  }
}

bool ZavRiloShapeModifyFaceImpl::RunReplicator(std::shared_ptr<ZavRiloReplicatorOpe>& replicator,
                                               CreateReplicator create) {
  if (!GetInputPersistentBody()) return false;
  if (!replicator) {
    replicator = create(GetFactory(), GetInputPersistentBody(), CreateTopDataForSon(), GetLiveInfra(), *this);
    TransfertDataToSonOperator(replicator.get());
    if (GetBodiesInSession()) replicator->SetBodiesInSession(*GetBodiesInSession());
  }
  return replicator->Run() == 0 && replicator->HasReplicated();
}

const std::shared_ptr<const ZavRiloMirrorUtilities>& ZavRiloShapeModifyFaceImpl::GetMirrorUtil() {
  if (_MirrorUtil) return _MirrorUtil;
  ZavListPtrZavBody bodies{GetInputBodyWithCheck()};
  if (GetBodiesInSession())
    for (ZavBody* body : *GetBodiesInSession()) {
      const auto described = std::ranges::find(_GivenBodies, body, [](const auto& each) { return each.second; });
      bodies.AppendIfAbsent(described == _GivenBodies.end() ? body : described->first);
    }
  if (GetUpToBody()) bodies.AppendIfAbsent(GetUpToBody());
  return _MirrorUtil = std::make_shared<ZavRiloMirrorUtilities>(bodies);
}

bool ZavRiloShapeModifyFaceImpl::ReplicateParam(ZavRiloShapeHyperNavigator&, int) {
  throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
}

bool ZavRiloShapeModifyFaceImpl::RunMirrorReplicator() {
  return HasWumMirror() && RunReplicator(_MirrorReplicator, ZavCreateRiloMirrorReplicatorOpe);
}
bool ZavRiloShapeModifyFaceImpl::RunPatternReplicator() {
  return RunReplicator(_PatternReplicator, ZavCreateRiloPatternReplicatorOpe);
}
bool ZavRiloShapeModifyFaceImpl::RunOffsetReplicator() {
  return RunReplicator(_OffsetReplicator, ZavCreateRiloOffsetReplicatorOpe);
}
