#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "ZavRiloRedoSpecificFeature.h"

class ZavJexSpecInfra;
class ZavRiloShapeOperator;

// Puts ribbons back, fillets or chamfers. Finds the edges of the edited body where each of them belongs, has them built
// by the derived class, and tells every follower which faces stand for its ribbon now. Ribbons that are lost leave a
// warning.
class ZavRiloRedoSpecificRibbons : public ZavRiloRedoSpecificFeature {
 public:
  using ZavRiloRedoSpecificFeature::ZavRiloRedoSpecificFeature;
  ZavRiloRedoSpecificRibbons* GetAsRedoSpecificRibbons() override { return this; }
  virtual class ZavRiloRedoFillet* GetAsRedoFillet() { return nullptr; }
  virtual class ZavRiloRedoChamfer* GetAsRedoChamfer() { return nullptr; }

  // Redoes these alone. Default: all that the operator left in the structure.
  using ZavRiloRedoSpecificFeature::SetContextualFollowers;
  // Whatever values the edit wants, ribbons return with their old ones. Default: off.
  void SetAsTheyWere(bool asTheyWere) { _AsTheyWere = asTheyWere; }
  // Asked of a ribbon that is refused, by itself or among others: whether these need not be tried any more. Default:
  // never.
  using EndsAll = std::function<bool(const ZavRiloBoneFollower&, bool byItself)>;
  void SetEndsAll(EndsAll endsAll) { _EndsAll = std::move(endsAll); }

  // 1, and no result, for followers of something else; 0 otherwise. Without result everything was lost.
  int RunPersistentOperator() override;

  // Edges of the input body whose ribbons could not be built again.
  const ZavListPtrZavCell& GetLostCells() const { return _LostCells; }
  // Those that the builder complained of when it last refused; the others may only have been lost with them.
  const ZavListPtrZavCell& GetRefusedCells() const { return _RefusedCells; }

 protected:
  // Edges of the edited body where the ribbon of a follower belongs.
  struct RibbonPlace {
    ZavRiloBoneFollower* follower;
    ZavListPtrZavEdge edges;
  };
  using RibbonPlaces = std::vector<RibbonPlace>;

  const ZavJexSpecInfra* GetWantedValues() const;  // null when there are none

  // In which order and in which pieces ribbons are built. By default as they are; places without edges are never passed
  // on.
  virtual void OrderEdgesToFillet(ZavPersistentBody& body, const RibbonPlaces& places, RibbonPlaces& ordered) {
    ordered = places;
  }
  // Builds them in one go; null, or an error, when that cannot be done. Into the journal goes what became of the cells
  // of the body.
  virtual ZavPersistentBody* CreateSpecificRibbon(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                                  ZavHoxJournalList& journal) = 0;

  // Gives a live operator ribbons of its own. False when it refuses one.
  template <class Ribbon, class Operator>
  static bool AppendCopies(const std::vector<Ribbon>& ribbons, Operator& op) {
    for (const Ribbon& ribbon : ribbons) {
      auto copy = std::make_unique<Ribbon>(ribbon);
      if (op.AppendRibbon(copy.get()) != S_OK) return false;
      copy.release();  // the operator has it now
    }
    return true;
  }
  // Runs an operator that was given the ribbons, in redo mode. Null when it cannot build them.
  ZavPersistentBody* RunLiveOperator(ZavRiloShapeOperator& op, ZavPersistentBody& body, ZavHoxJournalList& journal);

  // Whether the edit wants two ribbons to have the same values; true when one of them is of another kind.
  virtual bool HaveSameTargetValues(const ZavDeclarativeManifold* one, const ZavDeclarativeManifold* other) const {
    return true;
  }
  using Joints = ZavListPtr<ZavJointFillet>;
  // The corners of the initial body that a corner of the result stands for. Only fillets have corners.
  virtual void GetJointsOfResultJoint(const ZavDeclarativeManifold& feature, Joints& joints) const {}
  // The corners of the initial body where exactly these fillets meet.
  virtual void GetCommonJointsOfManifolds(const ZavListPtrZavDeclarativeManifold& features, Joints& joints) const {
    joints.RemoveAll();
  }

 private:
  using BoneFollowers = std::vector<ZavRiloBoneFollower*>;
  ZavPersistentBody* ComputeRibbons(ZavPersistentBody& body, const BoneFollowers& followers);
  ZavPersistentBody* BuildRibbons(const RibbonPlaces& places, ZavPersistentBody& body, ZavHoxJournalList& journal);
  ZavPersistentBody* TryRibbons(const RibbonPlaces& places, ZavPersistentBody& body, ZavHoxJournalList& journal);
  bool IsInterruptedAt(int checkpoint) const;

  // --- Where ribbons belong -------------------------------------------------------------------------------------
  ZavListPtrZavEdge GetEdgesOfOthers(ZavPersistentBody& body) const;
  bool IsEdgeOfCompatibleFollower(ZavEdge* edge, ZavPersistentBody& container,
                                  const ZavDeclarativeManifold* ribbon) const;
  RibbonPlaces GetEdgesToFillet(ZavPersistentBody& body, const BoneFollowers& followers) const;
  ZavListPtrZavEdge GetEdgesToFillet(ZavRiloBoneFollower& follower, ZavPersistentBody& body,
                                     const ZavListPtrZavEdge& ofOthers) const;
  static void ShareBorders(RibbonPlaces& places);
  ZavListPtrZavEdge GetEdgesToFilletFromSingleSupport(ZavRiloBoneFollower& follower, ZavPersistentBody& bared,
                                                      ZavPersistentBody& body, bool foundFromBothSupports) const;

  ZavListPtrZavEdge GetErasedEdges(ZavPersistentBody& body) const;
  void RemoveCorners(const ZavRiloBoneFollower& follower, ZavListPtrZavFace& faces) const;
  bool WasSharp(ZavEdge* edge, ZavPersistentBody& body) const;
  bool IsNewAndSharp(const ZavEdge* edge, ZavPersistentBody& body) const;
  bool WouldRunOverSharpEdges(const RibbonPlaces& places, ZavPersistentBody& body) const;

  // --- After the building ---------------------------------------------------------------------------------------
  void ComputeFilletedPFacesForFollower(const ZavHoxJournalList& journal, ZavPersistentBody& result,
                                        ZavPersistentBody& body, const RibbonPlaces& ordered) const;
  ZavListPtrZavFace GetLostCorners(const ZavListPtrZavFace& ribbons) const;
  void RematchFollowedManifolds(const ZavHoxJournalList& journal) override;

  ZavListPtrZavCell _LostCells, _RefusedCells;
  EndsAll _EndsAll;
  bool _AsTheyWere = false;
};
