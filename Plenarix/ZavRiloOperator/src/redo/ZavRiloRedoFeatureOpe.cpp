// The front of the redo of features: creation and records.

#include "ZavRiloRedoFeatureOpe.h"

#include <algorithm>
#include <array>

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "WaitingFeatures.h"
#include "ZavDeclOpFactory.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavMathStream.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynTrace.h"

// Built on the first call and not at program start, so the meta class that it names as its parent
// is there by then, whatever order the static objects are initialised in.
ZavHoxVirtualMetaClass& ZavRiloRedoFeatureOpe::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloRedoFeatureOpe", &ZavPersistentOperator::StaticMetaClass());
  return metaClass;
}

const ZavString* ZavRiloRedoFeatureOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloRedoFeature;
}

std::unique_ptr<ZavRiloRedoFeatureOpe> ZavCreateRiloRedoFeatureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavPersistentBody* body, ZavRiloInfra* infra,
                                                                   const ZavListPtrZavPersistentBody& initialBodies,
                                                                   int numOperatorId,
                                                                   ZavfynAgentInputDataCarrier* carrier) {
  // The tests run from left to right, because the last one already goes through infra. The body is
  // judged by what infra finds for it. A caller must expect null here; the loader below turns it
  // into an exception.
  if (!factory || !data || !infra || !infra->GetBodyFromPersistentBody(body)) return ZavHoxnull(), nullptr;
  constexpr int TraceNumber = TraceNumbers::RedoFeature;
  FYNTraceLevel1or2(TraceNumber, 0);
  // The operator takes over the ZavRiloRedoFeature that does the work. If a constructor throws,
  // the second trace call is skipped.
  auto op = std::make_unique<ZavRiloRedoFeatureOpe>(
      factory, *data, std::make_unique<ZavRiloRedoFeature>(*data, body, *infra, initialBodies, numOperatorId, carrier));
  FYNTraceLevel1or2(TraceNumber, 1);
  return op;
}

ZavExtHoxReplay* ZavRiloRedoFeatureOpe::IsRecordable(short& first, short& second) {
  first = 1, second = 2;
  return new ZavDeclOpFactory;
}

// --- Records ----------------------------------------------------------------------------------------------------
// The ribbons that wait, family by family. Before each family come the bodies that its ribbons refer to, as pairs: the
// body with and without them, and what became of the cells in between. Then the bodies that the edit started from, and
// how it came from the last bared one to the input of the redo.

static constexpr short RecordVersion = 8;

using Bodies = ZavListPtrZavPersistentBody;

// Older versions knew fewer families, from the start of the list.
static std::array<ZavBoneFollowerPersistentFaceStructure*, 6> GetFamilies(ZavRiloInfra& infra) {
  ZavRiloFollowerStructures& all = infra.GetFollowerStructures();
  // The record holds the families in this order and CountFamilies cuts the list from the front. So
  // a new family belongs at the end, together with a higher RecordVersion and a larger array;
  // anywhere else, older records would be read into the wrong places.
  return {&all.chamfer, &all.fillet, &all.pattern, &all.advancedStamp, &all.draft, &all.keepTop};
}

// Versions 1 to 5 give 3 families, 6 gives 4, 7 gives 5 and 8 gives 6. For RecordVersion the
// result must equal the size of the array in GetFamilies, since the writer loops over that array
// and the loader over this count.
static int CountFamilies(short version) {
  return version <= 5 ? 3 : version - 2;
}

// Collects the pairs of bodies from the followers in the passes and from those that GetThoseOff
// gives. Several followers can share a pair; it is kept once. WriteInput relies on the order of
// the result and takes its last element for the last bared body.
std::vector<ZavRiloRedoFeature::Removal> ZavRiloRedoFeature::GetRemovals() const {
  std::vector<Removal> removals;
  const auto add = [&](const ZavRiloContextualFeatureFollower& follower) {
    const Removal removal{follower.GetInitialPersistentBodyWithContextualFeature(),
                          follower.GetInitialPersistentBodyWithoutContextualFeature()};
    // The sort below dereferences this body. The one with the feature is not looked at here; it is
    // tested in RequireDefinitionOfInputAndOutputObjects.
    if (!removal.without) ZAV_THROW(InvalidInternalData);
    if (std::find(removals.begin(), removals.end(), removal) == removals.end()) removals.push_back(removal);
  };
  for (const RibbonPass& pass : GetPasses())
    for (const ZavRiloContextualFeatureFollower* follower : pass.followers) add(*follower);
  for (const ZavRiloContextualFeatureFollower* other :
       WaitingFeatures(GetLiveInfra(), GetNumOperatorId()).GetThoseOff())
    add(*other);
  std::sort(removals.begin(), removals.end(),
            [](const Removal& a, const Removal& b) { return a.without->GetTag() < b.without->GetTag(); });
  return removals;
}

// Declares the bodies that WriteInput later refers to: the input, both bodies of each removal, the
// initial ones and those of the waiting features. Keep the two methods in step when the record
// gets another body.
void ZavRiloRedoFeature::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody());
  const auto add = [&](const ZavPersistentBody* body) {
    if (!body || !body->GetBody()) ZAV_THROW(InvalidInternalData);
    AddInputBody(body->GetBody());
  };
  for (const Removal& removal : GetRemovals()) add(removal.with), add(removal.without);
  for (const ZavPersistentBody* body : _InitialBodies) add(body);
  for (ZavBody* body : WaitingFeatures(GetLiveInfra(), GetNumOperatorId()).GetBodies()) AddInputBody(body);
  ZavRiloRemoveRedoOperator::RequireDefinitionOfInputAndOutputObjects();
}

void ZavRiloRedoFeature::WriteInput(ZavMathStream& stream) {
  if (!GetInputPersistentBody()) return ZavHoxnull();
  ZavRiloRemoveRedoOperator::WriteInput(stream);
  ZavRiloInfra& infra = GetLiveInfra();
  // Persistent faces go into the record as the faces that stand for them on the input body. The
  // loader looks them up on that same body again, once it has been read.
  const auto writeFaces = [&](const ZavListPtrZavPersistentFace& persistentFaces, const char* name) {
    ZavListPtrZavFace faces;
    infra.GetListOfPersistentFacesRepresentation(persistentFaces, GetInputPersistentBody(), faces);
    stream.WriteObjects(faces, name);
  };
  // Writes how the body came from the others, as a journal. BodyReader::ReadFrom expects a body
  // and its journal next to each other, so a call must directly follow the WriteObject of the same
  // body.
  const auto writeWay = [&](const Bodies& from, ZavPersistentBody* to) {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    infra.FillHoxJournal(to, &journal, from);
    ZavfynBodyUtil::StreamJournal(stream, &journal);
  };
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(RecordVersion, "iVersion");
  writeFaces(facesToKeep, "NbFacesToKeep");
  writeFaces(selectedFaces, "NbSelectedFaces");
  stream.WriteBoolean(GetRunOptions() != nullptr, "IsThereRunOptions");
  if (GetRunOptions()) GetRunOptions()->Stream(stream);

  // Each body after the one that it came of, whatever family asks for it first.
  const std::vector<Removal> removals = GetRemovals();
  // Counts the pairs written so far, over the families together, so that none is written twice.
  // With three pairs, a first family that refers to the second one writes two. A next family that
  // refers to the first pair writes none, and the last family writes the third.
  size_t written = 0;
  const auto families = GetFamilies(infra);
  for (const ZavBoneFollowerPersistentFaceStructure* family : families) {
    Followers followers;
    family->GetListOfContextualFollower(GetNumOperatorId(), followers);
    // The last family takes whatever is left, also pairs that no waiting ribbon of a family refers
    // to, such as those of followers found only through GetThoseOff.
    size_t needed = family == families.back() ? removals.size() : written;
    for (size_t i = written; i < removals.size(); ++i)
      for (const ZavRiloContextualFeatureFollower* follower : followers)
        if (follower->GetInitialPersistentBodyWithoutContextualFeature() == removals[i].without) needed = i + 1;
    for (; written < needed; ++written) {
      // A true stands before each pair and a false after the last one. The loader has no count and
      // reads on until it meets the false.
      stream.WriteBoolean(true);
      stream.WriteObject(removals[written].with->GetBody());
      stream.WriteObject(removals[written].without->GetBody());
      writeWay({removals[written].with}, removals[written].without);
    }
    stream.WriteBoolean(false);
    family->Stream(stream, GetNumOperatorId());
  }
  ZavListPtrZavBody initial;
  for (const ZavPersistentBody* body : _InitialBodies) initial.Append(body->GetBody());
  stream.WriteObjects(initial, "NbInitialPersistentBodies");
  // The last bared body is referred to once more, because the way of the input starts there.
  // Without removals the flag is false and the way starts at the initial bodies; the loader makes
  // the same choice from the flag.
  stream.WriteBoolean(!removals.empty());
  if (!removals.empty()) stream.WriteObject(removals.back().without->GetBody());
  stream.WriteObject(GetInputBody());
  writeWay(removals.empty() ? _InitialBodies : Bodies{removals.back().without}, GetInputPersistentBody());
  stream.WriteLong(GetNumOperatorId(), "NumOperatorIDForFollower");
  WaitingFeatures(infra, GetNumOperatorId()).Write(stream, GetInputPersistentBody());
  stream.CloseWriteStreamHeader();
}

namespace {

// Makes the bodies of a record known again, each with its way from others.
class BodyReader {
 public:
  BodyReader(ZavMathStream& stream, const ZavGeoFactory& factory, ZavRiloInfra& infra)
      : _Stream(stream), _Factory(factory), _Infra(infra) {}

  ZavPersistentBody* Read() { return Know(_Stream.ReadObject<ZavBody>(_Factory)); }
  // The journal is read before asking whether the body is known. Otherwise a known body would
  // leave its journal in the stream and everything after it would be read from the wrong place.
  ZavPersistentBody* ReadFrom(const Bodies& from) {
    auto* body = _Stream.ReadObject<ZavBody>(_Factory);
    const auto journal = ZavfynBodyUtil::UnStreamJournal(_Stream, &_Factory, _Infra.GetSoftwareConfiguration());
    if (!body || !journal) ZAV_THROW(InvalidInputData);
    ZavPersistentBody* known = _Infra.GetPersistentBodyFromBody(body);
    return known ? known : _Infra.CreatePersistentBodyFromJournal(body, from, journal.get());
  }
  Bodies ReadInitial() {
    ZavListPtrZavBody bodies;
    Bodies initial;
    _Stream.ReadObjects(_Factory, bodies, "NbInitialPersistentBodies");
    for (ZavBody* body : bodies) initial.Append(Know(body));
    return initial;
  }

 private:
  // A body that infra knows keeps its persistent body, so that a second mention in the record
  // leads to the same one. Another is added as an input, without a way from elsewhere.
  ZavPersistentBody* Know(ZavBody* body) {
    if (!body) ZAV_THROW(InvalidInputData);
    ZavPersistentBody* known = _Infra.GetPersistentBodyFromBody(body);
    return known ? known : _Infra.AppendInputBody(body);
  }

  ZavMathStream& _Stream;
  const ZavGeoFactory& _Factory;
  ZavRiloInfra& _Infra;
};

}  // namespace

// Reads in exactly the order in which WriteInput writes, with branches for what older versions had
// elsewhere or not at all. A missing body or an unknown version gives null; a contradiction
// further on throws.
ZavTopOperator* ZavLoadRiloRedoFeature(ZavMathStream& stream) {
  ZavTopOperator::Recorded recorded;
  if (!ZavTopOperator::LoadInOutput(stream, recorded) || !recorded.GetBody()) return nullptr;
  stream.OpenReadStreamHeader(1, "");
  short version = -1;
  stream.ReadShort(version, "iVersion");
  // The start value of -1 makes a version that was not read fail here as well.
  if (version < 1 || version > RecordVersion) return ZavHoxnull(), nullptr;
  ZavListPtrZavFace toKeep, selected;
  stream.ReadObjects(*recorded.factory, toKeep, "NbFacesToKeep");
  stream.ReadObjects(*recorded.factory, selected, "NbSelectedFaces");
  bool hasOptions = false;
  stream.ReadBoolean(hasOptions, "IsThereRunOptions");
  // Read into a temporary all the same, to bring the stream behind them.
  if (hasOptions) ZavRiloShapeRunOptions().UnStream(stream);  // those of a preview mean nothing here

  auto owned = std::make_unique<ZavRiloInfra>(*recorded.factory, recorded.data.GetSoftwareConfiguration());
  ZavRiloInfra& infra = *owned;
  // The operator goes on using infra after this function has returned, so the replay takes over
  // its ownership. The reference above is taken before the pointer is moved away.
  stream.GetReplay()->AddToolsToDelete(std::move(owned));
  BodyReader bodies(stream, *recorded.factory, infra);
  ZavPersistentBody* last = nullptr;
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
  for (int left = CountFamilies(version); left > 0; --left) {
    for (bool isPair = false; stream.ReadBoolean(isPair) && isPair;) {
      ZavPersistentBody* with = bodies.Read();
      last = bodies.ReadFrom({with});
      // No further flag follows the pair in this version, so another ReadBoolean would take the
      // first bytes of the followers for one.
      if (version == 1) break;  // had one pair at the most
    }
    for (auto& follower : ZavBoneFollowerPersistentFaceStructure::ReadFollowers(stream, *recorded.factory, infra))
      followers.push_back(std::move(follower));
  }

  Bodies initial;
  // The initial bodies stand here since version 5 and behind the number in version 4; before that
  // there were none. So up to version 4 the list is still empty when the input is read, and a last
  // bared body is required for it to come from.
  if (version >= 5) initial = bodies.ReadInitial();
  bool hasLast = false;
  stream.ReadBoolean(hasLast);
  if (hasLast) last = bodies.Read();
  if (version < 5 && !hasLast) ZAV_THROW(InvalidInputData);
  ZavPersistentBody* input = bodies.ReadFrom(hasLast ? Bodies{last} : initial);
  std::int32_t number = 0;
  if (version >= 3) stream.ReadLong(number, "NumOperatorIDForFollower");
  if (version == 4) initial = bodies.ReadInitial();
  if (!input) ZAV_THROW(InvalidInputData);
  // The followers, the waiting features and the operator must carry the same number, as the redo
  // asks for its followers by it. Records before version 3 have none and get 0.
  for (const auto& follower : followers) follower->SetNumOperatorIdForFollowers(number);
  infra.AddContextualFeatureFollowers(std::move(followers));
  WaitingFeatures(infra, number).Read(stream, *recorded.factory, input);
  stream.CloseReadStreamHeader();
  auto op = ZavCreateRiloRedoFeatureOpe(recorded.factory, &recorded.data, input, &infra, initial, number);
  if (!op) ZAV_THROW(InvalidInternalData);
  // The faces were read at the start, but their persistent faces can be found only now that the
  // input body is known. Nulls are taken out before the lookup.
  const auto follow = [&](ZavListPtrZavFace& faces) {
    ZavListPtrZavPersistentFace persistentFaces;
    faces.RemoveNulls();
    infra.GetListOfPersistentFacesInContainer(faces, input, persistentFaces);
    return persistentFaces;
  };
  op->SetPersistentFacesToKeep(follow(toKeep));
  op->SetSelectedPersistentFaces(follow(selected));
  // From here on the caller owns the operator.
  return op.release();
}
ZAV_REPLAY_LOADER(RiloRedoFeature)
