#pragma once
#include <memory>

#include "ZavRiloContextualFeatureFollower.h"

class ZavCellManifoldGroup;

// Reads one stamp of a live body.
class ZavAdvancedStampNavigator {
 public:
  ZavAdvancedStampNavigator(const ZavListPtrZavCellManifold& top, const ZavListPtrZavCellManifold& fillets,
                            const ZavListPtrZavCellManifold& drafts)
      : _Top(top), _Fillets(fillets), _Drafts(drafts) {}
  const ZavListPtrZavCellManifold& GetTopCellManifoldList() const { return _Top; }
  const ZavListPtrZavCellManifold& GetFilletedCellManifoldList() const { return _Fillets; }
  const ZavListPtrZavCellManifold& GetDraftedCellManifoldList() const { return _Drafts; }

 private:
  ZavListPtrZavCellManifold _Top, _Fillets, _Drafts;
};

// Follows a stamp that was taken off.
class ZavJexAdvancedStampFollower : public ZavRiloContextualFeatureFollower {
 public:
  ZavJexAdvancedStampFollower(ZavCellManifoldGroup* group, ZavPersistentBody* withFeature,
                              ZavPersistentCellInfra* infra)
      : ZavRiloContextualFeatureFollower(withFeature, infra), _Group(group) {}

  ZavJexAdvancedStampFollower* GetAsAdvancedStampFollower() override { return this; }
  ZavCellManifoldGroup* GetGroup() const { return _Group; }
  void SetAdvancedStampNavigator(std::shared_ptr<ZavAdvancedStampNavigator> navigator) {
    _Navigator = std::move(navigator);
  }
  ZavAdvancedStampNavigator* GetAdvancedStampNavigator() const { return _Navigator.get(); }

  // The shape that the stamp is made of when it returns; null as long as no edit changed it.
  void SetNewInputShapePBody(ZavPersistentBody* body) { _NewInputShape = body; }
  ZavPersistentBody* GetNewInputShapePBody() const { return _NewInputShape; }

 private:
  ZavCellManifoldGroup* _Group;
  std::shared_ptr<ZavAdvancedStampNavigator> _Navigator;
  ZavPersistentBody* _NewInputShape = nullptr;
};
