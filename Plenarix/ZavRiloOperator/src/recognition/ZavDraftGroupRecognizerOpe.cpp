/*
 * Finds thin walls whose two sides are drafted alike, stores them as groups on the body and
 * derives a neutral surface for them. Compute does the requested steps in a fixed order: grouping,
 * neutral surfaces, cleanup, the later ones working on the grouped body if there is one. A wall
 * becomes a parent group with one child per side, and the attribute on the parent carries the
 * geometry that later steps read, so they also work on groups made in an earlier run. _Found
 * collects the walls for dumps and for comparison with recorded results.
 */
#include "ZavDraftGroupRecognizerOpe.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <unordered_map>

#include "OperatorIdentifiers.h"
#include "ZavCellManifoldGroupOperator.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavMathConstants.h"
#include "ZavNeutralSkin.h"
#include "ZavOperatorInputs.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavThinWallDraftGroupManifoldAttribute.h"
#include "ZavTopSkin.h"
#include "ZavWallAnalyzer.h"
#include "ZavfynProjectPilot.h"

using Attribute = ZavThinWallDraftGroupManifoldAttribute;

namespace {

// About 0.057 degrees. It bounds the comparison of directions as well as that of draft angles.
constexpr double SameAngle = 1e-3;  // radians

// Else only drafts of one face each are compared.
bool ComparesSeveralFaces(const ZavSoftwareConfiguration* configuration) {
  constexpr int LevelWithSeveralFaces = 2;
  // The environment variable, when set, overrides the version level. Text that is not a number
  // gives 0 through atoi and so selects single faces.
  if (const char* level = ZavMathDebug::stringGetEnv("ZavDraftGroupRecognizer_DraftGroupingLevel"))
    return std::atoi(level) >= LevelWithSeveralFaces;
  return GetHoxLevel(configuration, "ZavDGRContext::GetDraftGroupingLevel") >=
         ZavHoxVersionLevel_Defeature_DraftGroupingDrop2;
}

// The sign of the angle is dropped, so 0.0520 and -0.0524 radians count as the same: they differ
// by 0.0004.
bool HaveSameValues(const ZavDraftManifold& a, const ZavDraftManifold& b) {
  return a.GetPullingDirection().IsParallel(b.GetPullingDirection(), SameAngle) &&
         std::abs(std::abs(a.GetDraftAngle()) - std::abs(b.GetDraftAngle())) <= SameAngle;
}

// The plane that each of two flat faces is the mirror image of the other one at.
std::optional<ZavMathPlane> MirrorPlaneOf(const ZavBody& body, const ZavFace& a, const ZavFace& b) {
  ZavMathVector outA, outB;
  if (!a.GetSurface()->IsPlane() || !b.GetSurface()->IsPlane() || !body.GetOutwardNormal(&a, a.GetInnerParam(), outA) ||
      !body.GetOutwardNormal(&b, b.GetInnerParam(), outB))
    return {};
  // The resulting plane passes through a point equally far from both faces. With a at x = 0 facing
  // -x and b at x = 2 facing +x, across is (-2, 0, 0), distance is -2 and the factor is -2 / 4 =
  // -0.5, which moves onA to x = 1, halfway.
  const ZavMathVector across = outA - outB;
  const ZavMathPoint onA = a.GetInnerPoint();
  const double distance = (onA - b.GetInnerPoint()).Dot(outB);
  return ZavMathPlane(onA + across * (distance / across.Dot(across)), across);
}

// One thin wall: what leans on its two sides.
struct Wall {
  ZavListPtrZavFace sides[2];
  // The draft of the face the search started from; its direction and angle stand for the whole
  // wall. Not owned.
  const ZavDraftManifold* draft;
};

// Sorts drafted faces into walls by a breadth-first walk: an opposite face goes to the other side,
// a continuation of the same face to the same side. Side marks outlive a call of Run, so a second
// call on the same object finds no walls. The body is held by reference and must outlive the
// search.
class WallSearch {
 public:
  WallSearch(const ZavBody& body, const ZavListPtrZavDeclarativeManifold& drafts, bool ofSeveralFaces)
      : _Body(body), _Walls(body) {
    for (ZavDeclarativeManifold* feature : drafts)
      if (const ZavDraftManifold* draft = feature ? feature->GetAsDraftManifold() : nullptr) {
        ZavListPtrZavFace faces;
        draft->GetFaces(faces);
        if (faces.Size() > 1 && !ofSeveralFaces) continue;
        // The first draft that claims a face keeps it, and the face is listed once even if a later
        // draft has it too.
        for (ZavFace* face : faces)
          if (_DraftOf.emplace(face, draft).second) _Faces.Append(face);
      }
  }

  std::vector<Wall> Run() {
    std::vector<Wall> walls;
    for (ZavFace* seed : _Faces) {
      // A face with a side already belongs to a wall. One without partners is left unmarked, so a
      // later wall can still take it in as the continuation of another face.
      if (_SideOf.contains(seed) || GetPartners(seed).IsEmpty()) continue;
      Wall wall{{}, _DraftOf.at(seed)};
      _SideOf[seed] = 0;
      ZavListPtrZavFace reached{seed};
      // The list counts from 1 and grows while it is walked, so its size must be read anew each
      // time. If A faces B and continues in A2, the list becomes A, B, A2 with sides 0, 1, 0.
      for (int i = 1; i <= reached.Size(); ++i) {
        const int side = _SideOf.at(reached[i]);
        wall.sides[side].Append(reached[i]);
        // The emplace fails for a face that has a side already, which keeps its first side and
        // ends the walk.
        for (ZavFace* partner : GetPartners(reached[i]))
          if (_SideOf.emplace(partner, 1 - side).second) reached.Append(partner);
        for (ZavFace* half : GetWholeFace(reached[i]))
          if (_SideOf.emplace(half, side).second) reached.Append(half);
      }
      walls.push_back(wall);
    }
    return walls;
  }

 private:
  // The drafted faces that continue it on its surface, such as the other half of a round wall.
  ZavListPtrZavFace GetWholeFace(const ZavFace* face) const {
    ZavListPtrZavFace whole;
    const ZavCellManifold* manifold = _Body.GetLiveBody()->GetCellManifold(face);
    if (manifold) manifold->GetFaces(whole);
    // The intersection keeps out faces without a draft, which have no entry in _DraftOf and would
    // make its at() throw later.
    return whole.Intersection(_Faces);
  }

  // Drafted alike, behind the face, and nearer than the wall is high. A pin is no wall, though its halves face each
  // other.
  ZavListPtrZavFace GetPartners(ZavFace* face) {
    const ZavDraftManifold& draft = *_DraftOf.at(face);
    ZavListPtrZavFace partners;
    double from = 0, to = 0;
    // The extent along the pulling direction is the wall's height. For a face reaching from 0 to
    // 20, an opposite face at thickness 3 qualifies and one at 25 does not. Without an extent
    // there is nothing to compare with, so there are no partners.
    if (!face->GetExtentAlong(draft.GetPullingDirection(), from, to)) return partners;
    const ZavListPtrZavFace whole = GetWholeFace(face);
    for (const ZavWallAnalyzer::Opposite& opposite : _Walls.GetOppositeFaces(face)) {
      const auto other = _DraftOf.find(opposite.face);
      if (other != _DraftOf.end() && !whole.Contains(opposite.face) && opposite.thickness < to - from &&
          HaveSameValues(draft, *other->second))
        partners.AppendIfAbsent(opposite.face);
    }
    return partners;
  }

  const ZavBody& _Body;
  ZavWallAnalyzer _Walls;
  std::unordered_map<const ZavFace*, const ZavDraftManifold*> _DraftOf;
  // Keeps the order of the input, so the order of the walls does not depend on hashing.
  ZavListPtrZavFace _Faces;
  // Side 0 or 1 of the faces reached so far; an entry also marks the face as visited.
  std::unordered_map<const ZavFace*, int> _SideOf;
};

Attribute::Wall Describe(const ZavBody& body, const Wall& wall) {
  Attribute::Wall description;
  const ZavMathDirection& pull = description.pullingDirection = wall.draft->GetPullingDirection();
  description.angle = std::abs(wall.draft->GetDraftAngle());
  // The bounds start inverted so that the first extent sets both. At least one face has an extent,
  // because the seed needed one to get partners.
  double low = ZavMathInfinite, high = -ZavMathInfinite;
  for (const ZavListPtrZavFace& side : wall.sides)
    for (const ZavFace* face : side) {
      double from = 0, to = 0;
      if (face->GetExtentAlong(pull, from, to)) low = std::min(low, from), high = std::max(high, to);
    }
  const auto isFree = [](const ZavFace* face) { return face->GetSurface()->GetCanonicalType() != ZavTypeId_Plane; };
  // A flat neutral surface is set when both sides consist of planes alone. It lies at half height
  // across the pulling direction: extents from 0 to 20 put it at 10. Without it, CreateNeutralSkin
  // works from the two sides instead.
  if (std::none_of(wall.sides[0].begin(), wall.sides[0].end(), isFree) &&
      std::none_of(wall.sides[1].begin(), wall.sides[1].end(), isFree))
    description.neutralPlane = ZavMathPlane(ZavMathPoint() + pull * ((low + high) / 2), pull);
  // A mirror plane is sought for a single face on each side, and MirrorPlaneOf still leaves it
  // empty unless both are flat.
  if (wall.sides[0].Size() == 1 && wall.sides[1].Size() == 1)
    description.mirrorPlane = MirrorPlaneOf(body, *wall.sides[0][1], *wall.sides[1][1]);
  return description;
}

// Turns the faces back into the declarative manifolds they belong to, which is the form that gets
// dumped and recorded. The neutral surface is added later by CreateNeutralSurfaces.
ZavThinWallDraftGroups::Wall Tell(const ZavBody& body, const ZavListPtrZavFace (&sides)[2],
                                  const Attribute::Wall& wall) {
  ZavThinWallDraftGroups::Wall told{{}, wall.mirrorPlane, wall.pullingDirection, wall.angle};
  for (const int side : {0, 1})
    ZavRiloShapeUtilities::GetDeclManifolds(sides[side], body.GetLiveBody(), told.sides[side]);
  return told;
}

}  // namespace

const ZavString* ZavDraftGroupRecognizerOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::ZavDraftGroupRecognizerOpe;
}

int ZavDraftGroupRecognizerOpe::RunOperator() {
  _Found.walls.clear();
  const bool hasTask = _Operations & (DraftsGrouping | NeutralSurfaceComputation | DraftGroupsCleanup);
  if (!_Body->GetLiveBody() || !hasTask) return 1;
  const int status = ZavRecognizerOperator::RunOperator();
  // When neutral surfaces are the sole task, having no result is a failure. Grouping that finds no
  // wall also gives no result but keeps the status of the base class.
  return _Operations == NeutralSurfaceComputation && !GetResult() ? 1 : status;
}

ZavBody* ZavDraftGroupRecognizerOpe::Compute() {
  ZavBody* const grouped = _Operations & DraftsGrouping ? CreateGroups() : nullptr;
  ZavListPtrZavCell neutral;
  // Grouping comes first so that groups made in this run are seen here.
  if (_Operations & NeutralSurfaceComputation) neutral = CreateNeutralSurfaces(*(grouped ? grouped : _Body));
  // The surfaces become the resulting body when nothing else was asked for. With operations 3,
  // grouping plus surfaces, the result is the grouped body and the surfaces are reachable through
  // _Found.
  if (_Operations == NeutralSurfaceComputation)
    return neutral.IsEmpty()
               ? nullptr
               : ZavPersistentUtilities(GetFactory(), GetSoftwareConfiguration()).CreateBodyFromCellPack(neutral);
  return _Operations & DraftGroupsCleanup ? RemoveGroups(grouped ? grouped : _Body) : grouped;
}

std::unique_ptr<ZavCellManifoldGroupOperator> ZavDraftGroupRecognizerOpe::CreateGroupOperator(ZavBody* on) const {
  auto op = ZavCreateCellManifoldGroupOperator(
      GetFactory(), &GetTopData(), on, ZavCellManifoldGroupLayerCatalog::GetCellManifoldVolatileDraftGroupLayer());
  // A body other than _Body is an intermediate result of this operator, so it may be modified even
  // when the caller's body may not.
  if (_InPlace || on != _Body) op->InputLiveBodyIsModifiable();
  return op;
}

ZavBody* ZavDraftGroupRecognizerOpe::CreateGroups() {
  if (!_Body->IsVolumic()) return nullptr;
  ZavBody* current = _Body;
  const bool ofSeveralFaces = ComparesSeveralFaces(GetSoftwareConfiguration());
  for (const Wall& wall : WallSearch(*_Body, _Drafts, ofSeveralFaces).Run()) {
    // Captured by reference and empty while the two side groups are added. It is filled before the
    // last call of add, which thereby makes them children of the parent group.
    ZavListPtrZavCellManifoldGroup sides;
    const auto add = [&](const ZavListPtrZavCellManifold& manifolds, ZavManifoldAttribute* attribute) {
      const auto op = CreateGroupOperator(current);
      op->AddGroup(manifolds, sides, {}, {}, attribute);
      // The cast gives both returns the same type, which the deduced return type of the lambda
      // requires.
      if (op->Run() != 0 || !op->GetResult()) return static_cast<ZavCellManifoldGroup*>(nullptr);
      // The next group has to build on this result, or the groups added before would be lost.
      current = op->GetResult();
      return op->GetAddedGroup();
    };
    ZavListPtrZavCellManifoldGroup made;
    for (const ZavListPtrZavFace& side : wall.sides) {
      ZavListPtrZavCellManifold manifolds;
      _Body->GetLiveBody()->GetCellManifolds(side, manifolds);
      made.Append(add(manifolds, nullptr));
    }
    // A wall lacking one of its side groups gets no parent and is not counted as found.
    if (made.Contains(nullptr)) continue;
    sides = made;
    // The shared pointer holds the attribute while the group is added and until Tell has read it.
    const auto attribute = SharedPtr<Attribute>::Take(new Attribute(Describe(*_Body, wall)));
    if (add({}, attribute.get())) _Found.walls.push_back(Tell(*_Body, wall.sides, attribute->GetWall()));
  }
  return _Found.walls.empty() ? nullptr : current;
}

void ZavDraftGroupRecognizerOpe::GetDraftGroups(const ZavLiveBody& live, ZavListPtrZavCellManifoldGroup& groups) {
  ZavListPtrZavCellManifoldGroup all;
  live.GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetCellManifoldVolatileDraftGroupLayer(), nullptr, all);
  // The side groups are added without an attribute, so this test picks the parents. Matches are
  // appended to what the list already holds.
  for (ZavCellManifoldGroup* group : all)
    if (group->GetManifoldAttribute<Attribute>()) groups.Append(group);
}

// All, without drafts.
ZavListPtrZavCellManifoldGroup ZavDraftGroupRecognizerOpe::GetGroupsOfDrafts(const ZavBody* body) const {
  ZavListPtrZavCellManifold drafted;
  for (const ZavDeclarativeManifold* draft : _Drafts) drafted.Append(draft->GetCellManifolds());
  ZavListPtrZavCellManifoldGroup groups, own;
  GetDraftGroups(*body->GetLiveBody(), groups);
  for (ZavCellManifoldGroup* group : groups) {
    ZavListPtrZavCellManifold held;
    group->GetAllCellManifolds(held);
    // One shared manifold is enough. The parent was added without manifolds of its own, so those
    // held come from its children.
    if (_Drafts.IsEmpty() || !held.Intersection(drafted).IsEmpty()) own.Append(group);
  }
  return own;
}

// Null when there is none.
static ZavBody* CreateNeutralSkin(ZavGeoFactory* factory, const ZavTopData* data, const ZavCellManifoldGroup& group,
                                  const ZavListPtrZavFace (&sides)[2]) {
  // The attribute needs no test because GetDraftGroups let through just the groups that have one.
  const Attribute::Wall& wall = group.GetManifoldAttribute<Attribute>()->GetWall();
  std::unique_ptr<ZavBodyOperator> op;
  if (wall.neutralPlane) {
    ZavListPtrZavCellManifold manifolds;
    ZavMathBox box;
    group.GetAllCellManifolds(manifolds);
    for (const ZavCellManifold* manifold : manifolds) box.AddInside(manifold->GetBoundingBox());
    // The stored plane has its origin far from the wall in general. Projecting the box centre onto
    // it moves the origin to the wall, and the diagonal as size lets the sheet span it.
    const ZavMathPlane plane(wall.neutralPlane->Project(box.GetBoxCenter()), wall.neutralPlane->GetNormal());
    op = ZavCreateTopSkin(factory, data, plane, box.GetDiagonal());
  } else {
    op = ZavCreateNeutralSkin(factory, data, sides[0], sides[1], wall.pullingDirection);
  }
  ZavBody* skin = op && op->Run() == 0 ? op->GetResult() : nullptr;
  if (!wall.neutralPlane)
    ZavHoxOutput::GetOut() << "ZavDGRGroupOfThinWallDrafts::ComputeDraftOrientedNeutralSurface() : "
                           << (skin ? "SUCCESS" : "FAILURE") << "\n";
  return skin;
}

// Their faces.
ZavListPtrZavCell ZavDraftGroupRecognizerOpe::CreateNeutralSurfaces(const ZavBody& on) {
  ZavListPtrZavCell faces;
  // Drops the walls noted by CreateGroups, which would otherwise be listed twice, since their
  // groups are visited again below.
  _Found.walls.clear();
  for (const ZavCellManifoldGroup* group : GetGroupsOfDrafts(&on)) {
    ZavListPtrZavFace sides[2];
    if (group->GetChildren().Size() != 2) continue;
    // Children count from 1, so side 0 is child 1 and side 1 is child 2.
    for (const int side : {0, 1}) group->GetChildren()[side + 1]->GetFaces(sides[side]);
    // The reference is valid until the next emplace_back, so it must not be kept beyond this pass.
    // A wall stays listed even if its surface cannot be made.
    ZavThinWallDraftGroups::Wall& told =
        _Found.walls.emplace_back(Tell(on, sides, group->GetManifoldAttribute<Attribute>()->GetWall()));
    told.neutralSurface = CreateNeutralSkin(GetFactory(), &GetTopData(), *group, sides);
    if (told.neutralSurface) told.neutralSurface->GetAllCells(2, faces);
  }
  return faces;
}

ZavBody* ZavDraftGroupRecognizerOpe::RemoveGroups(ZavBody* from) const {
  const ZavListPtrZavCellManifoldGroup gone = GetGroupsOfDrafts(from);
  // Nothing to remove is a success and gives back the same body; null is kept for a failed run.
  if (gone.IsEmpty()) return from;
  const auto op = CreateGroupOperator(from);
  // The children must go along with the parent: they carry no attribute, so GetDraftGroups would
  // not find them afterwards.
  for (ZavCellManifoldGroup* group : gone) op->RemoveGroupWithAllChildren(group);
  return op->Run() == 0 ? op->GetResult() : nullptr;
}

// An empty list of drafts clears every thin wall group on the body, because GetGroupsOfDrafts then
// filters nothing.
void ZavDraftGroupRecognizerOpe::ClearDraftGroups(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                                                  ZavBody* body, const ZavListPtrZavDeclarativeManifold& drafts,
                                                  ZavHoxJournalList* journal) {
  const ZavTopData data(configuration, journal);
  const auto op = ZavCreateDraftGroupRecognizerOpe(factory, &data, body, drafts);
  if (!op) return;
  op->SetOperationType(DraftGroupsCleanup);
  op->Run();
}

// Reads the plane stored at grouping time and computes nothing new. Walls with a side that is not
// flat have none and give E_FAIL.
HRESULT ZavDraftGroupRecognizerOpe::ComputeNeutralSurface(const ZavCellManifoldGroup* group, ZavMathPlane& neutral) {
  const Attribute* attribute = group ? group->GetManifoldAttribute<Attribute>() : nullptr;
  if (!attribute || !attribute->GetWall().neutralPlane) return E_FAIL;
  neutral = *attribute->GetWall().neutralPlane;
  return S_OK;
}

// Runs a separate operator on the drafts found under the group's faces. Groups are selected by
// shared drafts, so another group holding one of these drafts contributes its surface to the same
// body.
HRESULT ZavDraftGroupRecognizerOpe::ComputeNeutralSurface(ZavGeoFactory* factory,
                                                          ZavSoftwareConfiguration* configuration, ZavBody* body,
                                                          const ZavCellManifoldGroup* group, ZavBody*& neutral) {
  neutral = nullptr;
  if (!group || !group->GetManifoldAttribute<Attribute>()) return E_FAIL;
  ZavListPtrZavFace faces;
  ZavListPtrZavDeclarativeManifold drafts;
  group->GetFaces(faces);
  // A null body is let through here and is caught below, where the creation function returns null
  // for it.
  ZavRiloShapeUtilities::GetDeclManifolds(faces, body ? body->GetLiveBody() : nullptr, drafts);
  const ZavTopData data(configuration);
  const auto op = ZavCreateDraftGroupRecognizerOpe(factory, &data, body, drafts);
  if (!op) return E_FAIL;
  op->SetOperationType(NeutralSurfaceComputation);
  if (op->Run() == 0) neutral = op->GetResult();
  return neutral ? S_OK : E_FAIL;
}

std::unique_ptr<ZavDraftGroupRecognizerOpe> ZavCreateDraftGroupRecognizerOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavDeclarativeManifold& drafts) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavDraftGroupRecognizerOpe>(factory, data, body, drafts);
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {

// Exchange serves both reading and writing, so the order of its calls is the record layout and
// must stay as it is for existing records. WriteInput fills the struct by position and so depends
// on the order of the members.
struct Inputs {
  static constexpr short Newest = 1;
  int operations = ZavDraftGroupRecognizerOpe::DraftsGrouping;
  bool inPlace = true;
  ZavListPtrZavDeclarativeManifold drafts;
  void Exchange(ZavOperatorRecord& record) {
    record.Short(operations, "");
    record.Flag(inPlace, "");
    record.Objects(drafts);
  }
};

}  // namespace

void ZavDraftGroupRecognizerOpe::WriteInput(ZavMathStream& stream) {
  ZavRecordedBodyOperator::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Operations, _InPlace, _Drafts});
}

void ZavDraftGroupRecognizerOpe::Dump(ZavHoxOutput& output) {
  ZavRecordedBodyOperator::Dump(output);
  output << "\n-----------------------------------------------\n"
         << "              DraftGroupRecognizer             \n"
         << "-----------------------------------------------\n"
         << "SET MyBody   tag" << _Body->GetTag() << "\n\nBEGIN DRAFT_GROUP_RECOGNIZER\n  INITBODY     MyBody\n\n";
  output << "  # Operation types : 1 - DraftsGrouping, 2 - NeutralSurfaceComputation, 4 - DraftGroupsCleanup \n"
         << "  SET OPERATION_TYPE  " << _Operations << "\n\n";
  if (_InPlace) output << "  SET LIVEBODY_EDITABLE  1\n\n";
  if (!_Drafts.IsEmpty()) {
    output << "  # _ListOfDraftManifolds.Size() = " << _Drafts.Size() << "\n";
    ZavDumpTags(output, "  SET INPUT_DM  tag", _Drafts);
    output << "\n";
  }
  // Written under the same condition that lets the search take drafts of several faces.
  if (ComparesSeveralFaces(GetSoftwareConfiguration())) output << "  SET LIVEBODY_ALLOWED 1\n";
  output << "  COMPUTE      0\nEND DRAFT_GROUP_RECOGNIZER\n\n";
}

// Records the two sides and the mirror plane. Direction, angle and neutral surface are not stored,
// so comparing and dumping recorded walls must do without them.
void ZavThinWallDraftGroups::Wall::Exchange(ZavOperatorRecord& record) {
  for (auto& side : sides) record.Objects(side);
  bool hasPlane = mirrorPlane.has_value();
  record.Flag(hasPlane, "");
  // When reading, the wall has no plane yet, so an empty one is created for the record to fill.
  if (hasPlane) record.Plane(mirrorPlane ? *mirrorPlane : mirrorPlane.emplace());
}

// Which side is 0 depends on the face the search began with, so the sides may match straight,
// holds(0), or crosswise, holds(1).
bool ZavThinWallDraftGroups::Wall::operator==(const Wall& other) const {
  const auto holds = [&](int first) {
    return sides[0].IsSameSet(other.sides[first]) && sides[1].IsSameSet(other.sides[1 - first]);
  };
  if (mirrorPlane.has_value() != other.mirrorPlane.has_value() || (!holds(0) && !holds(1))) return false;
  // The origins may differ within the plane; what counts is that the other origin lies on this
  // plane and the normals are parallel.
  return !mirrorPlane || (mirrorPlane->GetNormal().IsParallel(other.mirrorPlane->GetNormal(), SameAngle) &&
                          std::abs(mirrorPlane->SignedDistanceTo(other.mirrorPlane->GetOrigin())) < ZavResolution);
}

void ZavThinWallDraftGroups::Dump(ZavHoxOutput& output) const {
  Dump(output, [&](const Wall& wall) {
    if (wall.mirrorPlane)
      output << "  _MirrorPlane\t= " << wall.mirrorPlane->GetOrigin() << " " << wall.mirrorPlane->GetNormal() << "\n";
    output << "  _PullingDir\t= " << wall.pullingDirection << "\n  _DraftAngle\t= " << wall.angle << " ("
           << wall.angle / ZavDegreeToRadian << "deg)\n";
    if (wall.neutralSurface) output << "  _NeutralSurfaceBody = tag" << wall.neutralSurface->GetTag() << "\n";
  });
}

// Leaves out the values that Exchange does not store, which would be meaningless for a wall read
// from a record.
void ZavThinWallDraftGroups::DumpRecorded(ZavHoxOutput& output) const {
  Dump(output, [&](const Wall& wall) {
    if (wall.mirrorPlane)
      output << "  _MirrorPlane = " << wall.mirrorPlane->GetOrigin() << " " << wall.mirrorPlane->GetNormal() << "\n";
  });
}

template <class Values>
void ZavThinWallDraftGroups::Dump(ZavHoxOutput& output, const Values& dumpValues) const {
  output << "\n";
  for (size_t i = 0; i < walls.size(); ++i) {
    output << "DraftGroup#" << static_cast<int>(i + 1) << "\n";
    for (const int side : {0, 1}) {
      output << "  Side[" << side << "] =";
      for (const ZavDeclarativeManifold* draft : walls[i].sides[side])
        for (const ZavCellManifold* manifold : draft->GetCellManifolds()) output << " tag" << manifold->GetTag();
      output << "\n";
    }
    dumpValues(walls[i]);
    output << "\n";
  }
}

// Called on the walls found, with the recorded ones as reference; their order does not matter.
// With 3 found and 2 expected the count alone makes it fail, even if both expected walls are
// present.
bool ZavThinWallDraftGroups::Matches(const ZavThinWallDraftGroups& recorded, ZavHoxOutput& output) const {
  const int found = static_cast<int>(walls.size()), expected = static_cast<int>(recorded.walls.size());
  if (found != expected)
    output << "ZavDraftGroupRecognizerImpl::ValidateOutput(), ERROR, nbThinWallDraftGroups = " << found
           << " != REF = " << expected << "\n";
  bool matches = found == expected;
  for (int i = 0; i < expected; ++i) {
    if (std::find(walls.begin(), walls.end(), recorded.walls[i]) != walls.end()) continue;
    output << "ZavDraftGroupRecognizerImpl::ValidateOutput(), ERROR, REFERENCE Group#" << i + 1
           << ", cannot find equivalent group in result\n";
    matches = false;
  }
  return matches;
}

std::unique_ptr<ZavDraftGroupRecognizerOpe> ZavLoadZavDraftGroupRecognizerOpe(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<ZavDraftGroupRecognizerOpe, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    // Null when the record yields no factory or body; the loader then gets the null operator back
    // before any setting is applied.
    auto op = ZavCreateDraftGroupRecognizerOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.drafts);
    if (!op) return op;
    op->SetInputLiveBodyIsEditable(inputs.inPlace);
    op->SetOperationType(inputs.operations);
    return op;
  });
}
ZAV_REPLAY_LOADER(ZavDraftGroupRecognizerOpe)
