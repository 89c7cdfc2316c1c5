#pragma once
#include <optional>

#include "ZavCellManifoldGroup.h"
#include "ZavMathPlane.h"
#include "ZavRecognizerOperator.h"

// The drafts on the two sides of thin walls, with the planes between flat ones.
struct ZavThinWallDraftGroups {
  struct Wall {
    ZavListPtrZavDeclarativeManifold sides[2];
    std::optional<ZavMathPlane> mirrorPlane;
    ZavMathDirection pullingDirection;  // of all drafts, and their angle; not recorded
    double angle = 0;
    const ZavBody* neutralSurface = nullptr;  // where it was computed; not recorded
    void Exchange(ZavOperatorRecord& record);
    bool operator==(const Wall& other) const;  // whichever side comes first
  };
  static constexpr short Newest = 1;
  std::vector<Wall> walls;
  void Exchange(ZavOperatorRecord& record) { record.Items(walls, ""); }
  void Dump(ZavHoxOutput& output) const;
  void DumpRecorded(ZavHoxOutput& output) const;
  bool Matches(const ZavThinWallDraftGroups& recorded, ZavHoxOutput& output) const;

 private:
  template <class Values>
  void Dump(ZavHoxOutput& output, const Values& dumpValues) const;
};

// Pairs up the sides of ribs that lean towards each other equally. They have to be taken off together: hinged on their
// own feet, the two sides of a rib would not be parallel to what the designer drew. Each find becomes a group of the
// volatile layer, whose two children are the sides.
//
//   auto op = ZavCreateDraftGroupRecognizerOpe(&factory, &data, body, drafts);
//   op->Run();
//   ... take the drafts off ...
//   ZavDraftGroupRecognizerOpe::ClearDraftGroups(&factory, configuration, body, drafts);
class ZavDraftGroupRecognizerOpe : public ZavRecognizerOperator<ZavThinWallDraftGroups> {
 public:
  ZavDraftGroupRecognizerOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                             const ZavListPtrZavDeclarativeManifold& drafts)
      : ZavRecognizerOperator(factory, data, body), _Drafts(drafts) {}
  ZAV_META_CLASS(ZavDraftGroupRecognizerOpe, ZavTopOperator)
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  int RunOperator() override;  // 1 for a body that nobody has described, and when there is nothing to do

  // What a run does, in this order; the values add up. Neutral surfaces are those of the groups on the body that hold
  // one of the drafts. They are the result only when nothing else is asked; its dump names them all the same.
  enum OperationType { DraftsGrouping = 1, NeutralSurfaceComputation = 2, DraftGroupsCleanup = 4 };
  void SetOperationType(int types) { _Operations = types; }  // default: DraftsGrouping

  // Off: the result is another body that shares all its cells. Default: the body itself gets the groups.
  void SetInputLiveBodyIsEditable(bool editable) { _InPlace = editable; }

  // Drops the groups that hold one of the drafts; without drafts, all. The body itself loses them.
  static void ClearDraftGroups(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body,
                               const ZavListPtrZavDeclarativeManifold& drafts, ZavHoxJournalList* journal = nullptr);
  // Where the sides of a wall stay as they are when they stand upright. E_FAIL for another group, and where that is no
  // plane as the wall bends freely.
  static HRESULT ComputeNeutralSurface(const ZavCellManifoldGroup* group, ZavMathPlane& neutral);
  // The same as a skin across the wall, which follows it.
  static HRESULT ComputeNeutralSurface(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body,
                                       const ZavCellManifoldGroup* group, ZavBody*& neutral);
  static void GetDraftGroups(const ZavLiveBody& live, ZavListPtrZavCellManifoldGroup& groups);

 protected:
  ZavBody* Compute() override;  // null when there are no such drafts
  ZavThinWallDraftGroups GetFindings() const override { return _Found; }

 private:
  ZavBody* CreateGroups();
  ZavListPtrZavCell CreateNeutralSurfaces(const ZavBody& on);
  ZavBody* RemoveGroups(ZavBody* from) const;
  ZavListPtrZavCellManifoldGroup GetGroupsOfDrafts(const ZavBody* body) const;
  std::unique_ptr<class ZavCellManifoldGroupOperator> CreateGroupOperator(ZavBody* on) const;

  ZavListPtrZavDeclarativeManifold _Drafts;
  int _Operations = DraftsGrouping;
  bool _InPlace = true;
  ZavThinWallDraftGroups _Found;
};

// Null, and noted, when something is missing.
std::unique_ptr<ZavDraftGroupRecognizerOpe> ZavCreateDraftGroupRecognizerOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavDeclarativeManifold& drafts);
std::unique_ptr<ZavDraftGroupRecognizerOpe> ZavLoadZavDraftGroupRecognizerOpe(ZavMathStream& stream, double scale = 1);
