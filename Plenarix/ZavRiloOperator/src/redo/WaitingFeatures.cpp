/*
 * Writes the contextual feature followers of one operator to a math stream and rebuilds them from
 * it, together with erased ribbons, rounds across walls and edited parameter values. A table of
 * kinds drives both directions: each entry names a block, points at the follower family it comes
 * from, and pairs a write function with its read function. Blocks with nothing in them are left
 * out, and the reader asks whether a block's key is next before reading it, so both sides must
 * keep the same keys in the same order. Followers refer to persistent faces and edges, which go
 * through the stream as plain faces and edges of a body and are turned back into identities on
 * that same body.
 */
#include "WaitingFeatures.h"

#include <algorithm>

#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldOffsetNavigator.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloKeepTopFollower.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloPatternFollower.h"
#include "ZavfynManifoldEditorUtilities.h"

namespace {

using Follower = ZavRiloContextualFeatureFollower;
using Family = ZavBoneFollowerPersistentFaceStructure;

// Bundles what the read functions share. It holds references, so it must not outlive the stream,
// factory and infra it was built from.
struct Reader {
  ZavMathStream& stream;
  const ZavGeoFactory& factory;
  ZavRiloInfra& infra;

  template <class T>
  T* Object(const char* key) const {
    // For objects a record cannot do without: null ends the read with an exception. Optional ones,
    // such as "Without" or "NewTop", are read from the stream directly, where null is an accepted
    // answer.
    T* object = stream.ReadObject<T>(factory, key);
    return object ? object : throw ZavHoxInputError("DamagedRecord");
  }
  ZavListPtrZavPersistentFace Faces(const char* key, ZavPersistentBody* on) const {
    ZavListPtrZavFace faces;
    ZavListPtrZavPersistentFace identities;
    stream.ReadObjects(factory, faces, key);
    // Null entries are dropped before the lookup, so they shorten the list instead of failing the
    // record.
    faces.RemoveNulls();
    infra.GetListOfPersistentFacesInContainer(faces, on, identities);
    return identities;
  }
};

// The way back from Reader::Faces: persistent identities become the faces that stand for them on
// the given body, which is the form the stream takes.
ZavListPtrZavFace FacesOn(ZavPersistentBody* body, const ZavListPtrZavPersistentFace& identities) {
  ZavListPtrZavFace faces;
  body->GetInfra()->GetListOfPersistentFacesRepresentation(identities, body, faces);
  return faces;
}

// A kind of feature, and what only its followers know.
struct Kind {
  const char* name;
  // Pointer to member, so that one loop can reach each family in whichever follower structures the
  // infra holds.
  Family ZavRiloFollowerStructures::*family;
  // Writes just the part special to the kind. The caller has already written "With" and "Without",
  // and adds "SelectedFaces" afterwards.
  void (*write)(ZavMathStream& stream, Follower& follower);
  // Must consume exactly the keys its write partner produced, in the same order. The body passed
  // in has been checked to have a live body.
  std::unique_ptr<Follower> (*read)(const Reader& from, ZavPersistentBody* with);
};

void WriteInstance(ZavMathStream& stream, Follower& follower) {
  const ZavRiloPatternFollower& instance = *follower.GetAsPatternFollower();
  stream.WriteObject(instance.GetPatternGroup(), "Pattern");
  stream.WriteObject(instance.GetInstanceGroup(), "InstanceGroup");
  stream.WriteShort(instance.GetInstance(), "Instance");
  stream.WriteLong(instance.mode, "Mode");
}

std::unique_ptr<Follower> ReadInstance(const Reader& from, ZavPersistentBody* with) {
  auto* pattern = from.Object<ZavCellManifoldGroup>("Pattern");
  auto* group = from.Object<ZavCellManifoldGroup>("InstanceGroup");
  short number = 0;
  std::int32_t mode = 0;
  from.stream.ReadShort(number, "Instance");
  from.stream.ReadLong(mode, "Mode");
  return std::make_unique<ZavRiloPatternFollower>(pattern, group, number, with, &from.infra, mode);
}

void WriteDraft(ZavMathStream& stream, Follower& follower) {
  stream.WriteObject(follower.GetAsDraftFollower()->GetDraftManifold(), "Draft");
}

std::unique_ptr<Follower> ReadDraft(const Reader& from, ZavPersistentBody* with) {
  return std::make_unique<ZavRiloDraftFollower>(from.Object<ZavDraftManifold>("Draft"), with, &from.infra);
}

void WriteStamp(ZavMathStream& stream, Follower& follower) {
  const ZavJexAdvancedStampFollower& stamp = *follower.GetAsAdvancedStampFollower();
  const ZavAdvancedStampNavigator& parts = *stamp.GetAdvancedStampNavigator();
  const ZavPersistentBody* top = stamp.GetNewInputShapePBody();
  stream.WriteObject(stamp.GetGroup(), "Stamp");
  stream.WriteObjects(parts.GetTopCellManifoldList(), "Top");
  stream.WriteObjects(parts.GetFilletedCellManifoldList(), "Fillets");
  stream.WriteObjects(parts.GetDraftedCellManifoldList(), "Drafts");
  // Written even when there is no new top, as a null object, so the key is present in each stamp
  // record.
  stream.WriteObject(top ? top->GetBody() : nullptr, "NewTop");
}

std::unique_ptr<Follower> ReadStamp(const Reader& from, ZavPersistentBody* with) {
  auto* group = from.Object<ZavCellManifoldGroup>("Stamp");
  ZavListPtrZavCellManifold top, fillets, drafts;
  from.stream.ReadObjects(from.factory, top, "Top");
  from.stream.ReadObjects(from.factory, fillets, "Fillets");
  from.stream.ReadObjects(from.factory, drafts, "Drafts");
  // Unlike the face lists, a null here refuses the record: the three lists go into the navigator
  // as they are, with no cleaning in between.
  if (top.Contains(nullptr) || fillets.Contains(nullptr) || drafts.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  auto stamp = std::make_unique<ZavJexAdvancedStampFollower>(group, with, &from.infra);
  stamp->SetAdvancedStampNavigator(std::make_shared<ZavAdvancedStampNavigator>(top, fillets, drafts));
  // The stream carries a plain body while the follower wants a persistent one, so the new top is
  // first registered with the infra as an input body.
  if (auto* newTop = from.stream.ReadObject<ZavBody>(from.factory, "NewTop"))
    stamp->SetNewInputShapePBody(from.infra.AppendInputBody(newTop));
  return stamp;
}

// The kept faces are persistent identities. They are written as faces of the body with the
// feature, and ReadKeptTop resolves them against that same body.
void WriteKeptTop(ZavMathStream& stream, Follower& follower) {
  stream.WriteObjects(FacesOn(follower.GetInitialPersistentBodyWithContextualFeature(),
                              follower.GetAsKeepTopFollower()->GetPersistentFaces()),
                      "Faces");
}

std::unique_ptr<Follower> ReadKeptTop(const Reader& from, ZavPersistentBody* with) {
  return std::make_unique<ZavRiloKeepTopFollower>(nullptr, with, &from.infra, from.Faces("Faces", with));
}

void WriteSkin(ZavMathStream& stream, Follower& follower) {
  const ZavRiloOffsetFollower& wall = *follower.GetAsOffsetFollower();
  stream.WriteObject(wall.GetGroup(), "Offset");
  stream.WriteShort(wall.GetSkinNumber(), "Skin");
}

// The offset navigator itself is not streamed. It is found again by navigating the live body, with
// the group and the skin number as the key.
std::unique_ptr<Follower> ReadSkin(const Reader& from, ZavPersistentBody* with) {
  auto* group = from.Object<ZavCellManifoldGroup>("Offset");
  short skin = 0;
  from.stream.ReadShort(skin, "Skin");
  for (auto& each : ZavDRepNavigator(with->GetBody()->GetLiveBody()).GetCellManifoldOffsetNavigators()) {
    const std::shared_ptr<ZavCellManifoldOffsetNavigator> offset = std::move(each);
    // The skin number comes from the stream, so it is checked before GetSkin uses it: with two
    // skins, 0 and 1 pass while -1 and 2 do not.
    if (offset->GetNetworkGroup() != group || skin < 0 || skin >= offset->GetNumberOfSkins()) continue;
    auto follower = std::make_unique<ZavRiloOffsetFollower>(group, offset->GetSkin(skin), skin, with, &from.infra);
    follower->SetOffsetNavigator(offset);
    return follower;
  }
  // Reached when no navigator of the body has both the group and that skin; the follower cannot be
  // built without one.
  ZAV_THROW(InvalidInputData);
}

using Structures = ZavRiloFollowerStructures;
// The order here is the order of the blocks in the stream. Read tests each name once, going down
// the table, so moving or renaming an entry makes it pass over blocks in streams already written.
constexpr Kind Kinds[] = {
    {"RemovedInstances", &Structures::pattern, WriteInstance, ReadInstance},
    {"RemovedDrafts", &Structures::draft, WriteDraft, ReadDraft},
    {"RemovedStamps", &Structures::advancedStamp, WriteStamp, ReadStamp},
    {"KeptTops", &Structures::keepTop, WriteKeptTop, ReadKeptTop},
    {"EditedWalls", &Structures::offset, WriteSkin, ReadSkin},
};
constexpr char ErasedRibbons[] = "ErasedRibbons", Values[] = "WantedValues", RoundsAcross[] = "RoundsAcross";

WaitingFeatures::Followers FollowersOf(const Family& family, int numOperatorId) {
  WaitingFeatures::Followers followers;
  family.GetListOfContextualFollower(numOperatorId, followers);
  return followers;
}

}  // namespace

// A follower counts as off once it has an initial body without the feature. Offset followers are
// left out even then, since they stand for edited walls rather than removed features.
WaitingFeatures::Followers WaitingFeatures::GetThoseOff() const {
  Followers off;
  for (const Kind& kind : Kinds)
    for (Follower* each : FollowersOf(_Infra.GetFollowerStructures().*kind.family, _NumOperatorId))
      if (!each->GetAsOffsetFollower() && each->GetInitialPersistentBodyWithoutContextualFeature()) off.Append(each);
  return off;
}

// Collects the bodies with the feature and the new tops of stamps. Followers often share a body,
// so two drafts removed from the same one add a single entry.
ZavListPtrZavBody WaitingFeatures::GetBodies() const {
  ZavListPtrZavBody bodies;
  for (const Kind& kind : Kinds)
    for (Follower* each : FollowersOf(_Infra.GetFollowerStructures().*kind.family, _NumOperatorId)) {
      bodies.AppendIfAbsent(each->GetInitialBodyWithContextualFeature());
      const ZavJexAdvancedStampFollower* stamp = each->GetAsAdvancedStampFollower();
      if (stamp && stamp->GetNewInputShapePBody()) bodies.AppendIfAbsent(stamp->GetNewInputShapePBody()->GetBody());
    }
  return bodies;
}

// Writes the kinds in table order, then erased ribbons, rounds across and parameter values. Read
// depends on that sequence.
void WaitingFeatures::Write(ZavMathStream& stream, ZavPersistentBody* input) const {
  const ZavRiloFollowerStructures& structures = _Infra.GetFollowerStructures();
  for (const Kind& kind : Kinds) {
    Followers followers = FollowersOf(structures.*kind.family, _NumOperatorId);
    // Pattern followers are written just for instances that are off: of five followers with two
    // off, the count is 2. The other kinds are written whether or not their feature came off.
    if (kind.family == &Structures::pattern) followers = followers.Intersection(GetThoseOff());
    if (followers.IsEmpty()) continue;
    // The kind's name doubles as the key of the count, which is how Read both recognises the block
    // and knows how many records follow.
    stream.WriteLong(followers.Size(), kind.name);
    for (Follower* each : followers) {
      ZavPersistentBody* with = each->GetInitialPersistentBodyWithContextualFeature();
      ZavListPtrZavPersistentFace selected;
      each->GetSelectedPersistentFaces(selected);
      stream.WriteObject(with->GetBody(), "With");
      stream.WriteObject(each->GetInitialBodyWithoutContextualFeature(), "Without");
      kind.write(stream, *each);
      // Left out when nothing was selected; Read looks for the key before it reads the list.
      if (!selected.IsEmpty()) stream.WriteObjects(FacesOn(with, selected), "SelectedFaces");
    }
  }
  if (!FollowersOf(structures.erased, _NumOperatorId).IsEmpty()) {
    stream.WriteBoolean(true, ErasedRibbons);
    structures.erased.Stream(stream, _NumOperatorId);
  }
  WriteRoundsAcross(stream, input);
  ZavListPtrZavManifoldParameter values;
  if (_Infra.GetSpecInfra()) _Infra.GetSpecInfra()->GetParameterList(_NumOperatorId, values);
  // The values come last, so returning here simply ends the record, and Read stops likewise when
  // their key is not next.
  if (values.IsEmpty()) return;
  stream.WriteLong(values.Size(), Values);
  for (const ZavManifoldParameter* value : values) {
    value->WriteParameter(stream);
    stream.WriteObject(_Infra.GetSpecInfra()->GetParameterSecondaryDM(value->GetDeclaration()), "Now");
  }
}

// Followers are gathered in a local list and handed over in one call, so an exception before that
// point destroys those gathered so far. Rounds and values are applied entry by entry afterwards.
void WaitingFeatures::Read(ZavMathStream& stream, const ZavGeoFactory& factory, ZavPersistentBody* input) const {
  const Reader from{stream, factory, _Infra};
  std::vector<std::unique_ptr<Follower>> followers;
  for (const Kind& kind : Kinds)
    for (int left = stream.IsNext(kind.name) ? stream.ReadCount(kind.name) : 0; left > 0; --left) {
      ZavPersistentBody* with = _Infra.GetPersistentBodyFromBody(from.Object<ZavBody>("With"));
      const ZavBody* without = stream.ReadObject<ZavBody>(factory, "Without");
      // The body with the feature must be known to the infra and have a live body, which ReadSkin
      // navigates. The body without it may be absent, but one that is present must be known too.
      if (!with || !with->GetBody()->GetLiveBody() || (without && !_Infra.GetPersistentBodyFromBody(without)))
        ZAV_THROW(InvalidInputData);
      followers.push_back(kind.read(from, with));
      if (without) followers.back()->SetInitialBodyWithoutContextualFeature(_Infra.GetPersistentBodyFromBody(without));
      if (stream.IsNext("SelectedFaces"))
        followers.back()->SetSelectedPersistentFaces(from.Faces("SelectedFaces", with));
    }
  if (bool has = false; stream.IsNext(ErasedRibbons) && stream.ReadBoolean(has, ErasedRibbons))
    for (auto& ribbon : Family::ReadFollowers(stream, factory, _Infra)) {
      ribbon->SetErased();
      followers.push_back(std::move(ribbon));
    }
  // The operator number is what FollowersOf filters by, so it is set before the followers go back;
  // otherwise later queries for this operator would not find them.
  for (const auto& follower : followers) follower->SetNumOperatorIdForFollowers(_NumOperatorId);
  _Infra.PutFollowersBack(std::move(followers));
  ReadRoundsAcross(stream, factory, input);
  if (!stream.IsNext(Values)) return;
  // An infra without parameters may have no spec infra yet, and the values below need one to live
  // in.
  if (!_Infra.GetSpecInfra()) _Infra.SetSpecInfra(std::make_unique<ZavJexSpecInfra>());
  for (int left = stream.ReadCount(Values); left > 0; --left) {
    const auto value = ZavfynManifoldEditorUtilities::ReadParameter(stream, factory);
    auto* now = stream.ReadObject<ZavDeclarativeManifold>(factory, "Now");
    if (!value) ZAV_THROW(InvalidInputData);
    _Infra.GetSpecInfra()->AppendParameter(_NumOperatorId, value.get());
    // "Now" may be null, in which case the parameter is restored without a secondary manifold.
    if (now) _Infra.GetSpecInfra()->SetParameterSecondaryDM(value->GetDeclaration(), now);
  }
}

// Ribbons that returning ones take along on the other side of a wall: one entry for each.
void WaitingFeatures::WriteRoundsAcross(ZavMathStream& stream, ZavPersistentBody* input) const {
  const ZavRiloFollowerStructures& structures = _Infra.GetFollowerStructures();
  // Flattened first because the count goes ahead of the entries. A ribbon with two rounds and
  // another with one give a count of 3, and the first ribbon is written twice.
  std::vector<std::pair<const ZavRiloBoneFollower*, ZavRiloBoneFollower::RoundAcross>> rounds;
  for (Follower* each : FollowersOf(structures.fillet, _NumOperatorId))
    for (const auto& round : each->GetAsBoneFollower()->GetRoundsAcross())
      rounds.emplace_back(each->GetAsBoneFollower(), round);
  if (rounds.empty()) return;
  stream.WriteLong(static_cast<std::int32_t>(rounds.size()), RoundsAcross);
  for (const auto& [follower, round] : rounds) {
    ZavListPtrZavEdge edges;
    // The edges are expressed on the input body, so ReadRoundsAcross has to be given the matching
    // body to get the identities back.
    _Infra.GetListOfPersistentEdgesRepresentation(round.edges, input, edges);
    stream.WriteObject(follower->GetBoneManifold(), "Ribbon");
    stream.WriteObjects(edges, "Edges");
    stream.WriteDouble(round.radius, "Radius");
  }
}

void WaitingFeatures::ReadRoundsAcross(ZavMathStream& stream, const ZavGeoFactory& factory,
                                       ZavPersistentBody* input) const {
  // Rounds do not create followers; they are attached to fillet followers this operator already
  // has in the structures.
  const Followers fillets = FollowersOf(_Infra.GetFollowerStructures().fillet, _NumOperatorId);
  for (int left = stream.IsNext(RoundsAcross) ? stream.ReadCount(RoundsAcross) : 0; left > 0; --left) {
    const auto* ribbon = stream.ReadObject<ZavDeclarativeManifold>(factory, "Ribbon");
    ZavListPtrZavEdge edges;
    ZavListPtrZavPersistentEdge identities;
    double radius = 0;
    stream.ReadObjects(factory, edges, "Edges");
    stream.ReadDouble(radius, "Radius");
    edges.RemoveNulls();
    _Infra.GetListOfPersistentEdgesInContainer(edges, input, identities);
    // The ribbon's bone manifold identifies the follower. When none matches, the read fails rather
    // than dropping the round.
    const auto follower = std::find_if(fillets.begin(), fillets.end(), [&](Follower* each) {
      return each->GetAsBoneFollower()->GetBoneManifold() == ribbon;
    });
    if (follower == fillets.end()) ZAV_THROW(InvalidInputData);
    (*follower)->GetAsBoneFollower()->AppendRoundAcross({identities, radius});
  }
}
