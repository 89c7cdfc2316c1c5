#include "ZavRiloReplicatorOpe.h"

#include <algorithm>

#include "ZavDRepNavigator.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavTopOpIntError.h"

namespace {

using Owner = ZavRiloShapeModifyFaceImpl;

class Replicator : public ZavRiloShapeExtTopOperator {
 public:
  using Touches = bool(const Owner&);
  Replicator(ZavGeoFactory* factory, ZavPersistentBody* body, const ZavTopData& data, ZavRiloInfra& infra,
             const Owner& owner, Touches* touches)
      : ZavRiloShapeExtTopOperator(factory, ZavListPtrZavPersistentBody{body}, data.GetSoftwareConfiguration(), infra),
        _Owner(owner),
        _Touches(touches) {}

  int RunPersistentOperator() override {
    if (_Owner.GetNbInput() > 0 && _Touches(_Owner))
      throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
    return 0;
  }

 private:
  const Owner& _Owner;
  Touches* _Touches;
};

// The faces that an edit is about, and those beside its edges.
ZavListPtrZavFace GetTouchedFaces(const Owner& owner) {
  ZavListPtrZavFace faces = owner.GetFacesToModify();
  ZavListPtrZavBody bodies;
  owner.GetRefInputBodies(bodies);
  for (const ZavEdge* edge : owner.GetInputEdgesToModify())
    for (const ZavBody* body : bodies) body->GetBnddFaces(edge, faces);
  return faces;
}

template <class Question>
bool AnyBody(const Owner& owner, Question question) {
  ZavListPtrZavBody bodies;
  owner.GetRefInputBodies(bodies);
  return std::any_of(bodies.begin(), bodies.end(), [&](const ZavBody* body) {
    return body->GetLiveBody() && question(ZavDRepNavigator(body->GetLiveBody()));
  });
}

bool TouchesMirror(const Owner& owner) {
  return owner.HasWumMirror();
}

// Most patterns are edited on their reference, which the instances follow by themselves.
bool TouchesPattern(const Owner& owner) {
  const ZavListPtrZavFace faces = GetTouchedFaces(owner);
  return AnyBody(owner, [&](const ZavDRepNavigator& navigator) {
    const auto patterns = navigator.GetCellManifoldPatternNavigators();
    return std::any_of(patterns.begin(), patterns.end(), [&](const auto& pattern) {
      if (pattern->GetPatternBuildingType() != ZavPatternBuilding_Iso && !owner.NeedPatternReplicator()) return false;
      return std::any_of(faces.begin(), faces.end(),
                         [&](const ZavFace* face) { return pattern->GetInstanceOf(face) >= 0; });
    });
  });
}

bool TouchesOffset(const Owner& owner) {
  const ZavListPtrZavFace faces = GetTouchedFaces(owner);
  return AnyBody(owner, [&](ZavDRepNavigator navigator) {
    return navigator.LiveBodyHasOffsets() && std::any_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
             navigator.SetCell(face);
             return navigator.BelongsToOffsetGroup();
           });
  });
}

}  // namespace

ZavExtHoxReplay* ZavRiloReplicatorOpe::IsRecordable(short& first, short& second) {
  first = 1;
  second = 2;
  return nullptr;
}

#define ZAV_REPLICATOR(Kind)                                                                                        \
  std::unique_ptr<ZavRiloReplicatorOpe> ZavCreateRilo##Kind##ReplicatorOpe(                                         \
      ZavGeoFactory* factory, ZavPersistentBody* body, const ZavTopData& data, ZavRiloInfra& infra, Owner& owner) { \
    return std::make_unique<ZavRiloReplicatorOpe>(                                                                  \
        factory, data, std::make_unique<Replicator>(factory, body, data, infra, owner, &Touches##Kind));            \
  }
ZAV_REPLICATOR(Mirror)
ZAV_REPLICATOR(Pattern)
ZAV_REPLICATOR(Offset)
#undef ZAV_REPLICATOR
