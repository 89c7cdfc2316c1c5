#include "ZavIntraFeatureOrder.h"

#include <algorithm>

#include "HRESULT.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavTopOpIntError.h"

// Knows which of two fillets that touch runs over the other one, and that ribbons with a common corner were built in
// one go.
class ZavIntraFeatureOrderImp : public ZavExtTopOperator {
 public:
  ZavIntraFeatureOrderImp(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body)
      : ZavExtTopOperator(factory, configuration), _Body(body) {}

  int RunOperator() override {
    next.RemoveAll();
    if (context != ZavIntraFeatureOrder::RemoveFeature)
      throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
    const std::vector<ZavListPtrZavDeclarativeManifold> groups = GroupByCorners();
    for (const auto& group : groups)
      if (std::none_of(groups.begin(), groups.end(),
                       [&](const auto& other) { return &other != &group && RunsOver(other, group); }))
        next.Append(group);
    if (next.IsEmpty()) next = fillets;  // each runs over another one: nobody was last
    return 0;
  }

  ZavIntraFeatureOrder::IFOContext context = ZavIntraFeatureOrder::NoContext;
  ZavListPtrZavDeclarativeManifold fillets, next;

 private:
  std::vector<ZavListPtrZavDeclarativeManifold> GroupByCorners() const {
    std::vector<ZavListPtrZavDeclarativeManifold> groups;
    for (ZavDeclarativeManifold* fillet : fillets) {
      ZavListPtrZavDeclarativeManifold group{fillet};
      if (const ZavJointFillet* joint = fillet->GetAsJointFillet()) {
        ZavListPtrZavBoneFillet bones;
        ZavRiloFilletUtilities::GetBones(joint, _Body->GetLiveBody(), bones);
        group.Append(ZavListPtrZavDeclarativeManifold(bones).Intersection(fillets));
      }
      // Whatever it shares a member with belongs to it.
      std::erase_if(groups, [&](const auto& other) {
        const bool common = !other.Intersection(group).IsEmpty();
        if (common) group.AppendIfAbsent(other);
        return common;
      });
      groups.push_back(group);
    }
    return groups;
  }

  static bool RunsOver(const ZavListPtrZavDeclarativeManifold& later, const ZavListPtrZavDeclarativeManifold& earlier) {
    for (ZavDeclarativeManifold* a : later)
      for (ZavDeclarativeManifold* b : earlier)
        if (a->GetAsBoneFillet() && a->GetAsBoneFillet()->WasBuiltAfter(b->GetAsBoneFillet())) return true;
    return false;
  }

  ZavBody* _Body;
};

ZavIntraFeatureOrder::ZavIntraFeatureOrder(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavTopOperator(factory, data,
                     std::make_unique<ZavIntraFeatureOrderImp>(factory, data.GetSoftwareConfiguration(), body)) {}

ZavIntraFeatureOrderImp& ZavIntraFeatureOrder::Implementation() const {
  return static_cast<ZavIntraFeatureOrderImp&>(*RequireExtensible());
}

void ZavIntraFeatureOrder::SetContext(IFOContext context) {
  Implementation().context = context;
}
void ZavIntraFeatureOrder::AddInputDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& fillets) {
  Implementation().fillets.AppendIfAbsent(fillets);
}
int ZavIntraFeatureOrder::RunAndCatch() {
  try {
    Run();
    return 0;
  } catch (const ZavError&) {
    return E_FAIL;
  }
}
void ZavIntraFeatureOrder::GetResultDeclarativeManifolds(ZavListPtrZavDeclarativeManifold& next) const {
  next = Implementation().next;
}

ZavIntraFeatureOrder* ZavCreateIntraFeatureOrder(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new ZavIntraFeatureOrder(factory, *data, body);
}
