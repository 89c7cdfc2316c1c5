#include "ZavRiloShapeBodySystem.h"

#include <algorithm>

#include "ZavCellManifoldsManager.h"
#include "ZavCompatibleForHox.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynDispatchBodyInputData.h"

namespace {

const short RecordVersion = 2;

ZavListPtrZavDomain DomainsOf(const ZavBody* body, int dimension) {
  ZavListPtrZavDomain domains;
  if (body) body->GetDomains(dimension, dimension, domains);
  return domains;
}

ZavBody* PartOf(ZavBody* body, int dimension, ZavGeoFactory& factory) {
  return body->IsMixedDimension() ? ZavfynBodyUtil::CreateBodyWithDomains(DomainsOf(body, dimension), &factory) : body;
}

// Domains of one volume each that are that same volume.
bool AreSameVolume(const ZavDomain* a, const ZavDomain* b) {
  return a->IsLump() && b->IsLump() && a->GetNbCells() == 1 && b->GetNbCells() == 1 && a->GetCell(1) == b->GetCell(1);
}

}  // namespace

// --- Records ----------------------------------------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeBodySystem> ZavRiloShapeBodySystem::Clone() const {
  auto clone = std::make_unique<ZavRiloShapeBodySystem>(*this);
  for (Entry& slot : clone->_Slots) slot.linked = nullptr;
  clone->_Modified = false;
  return clone;
}

void ZavRiloShapeBodySystem::Stream(ZavMathStream& stream) const {
  stream.WriteShort(RecordVersion, "LiveShapeBodySystemVersion");
  stream.WriteLong(GetNbBodies(), "nbBodies");
  ZavListValShort allowed;
  for (const Entry& slot : _Slots) {
    stream.WriteBoolean(slot.body != nullptr);
    if (slot.body) stream.WriteObject(slot.body, "tagBody");
    allowed.Append(slot.clashAllowed);
  }
  stream.Write(allowed);
  stream.WriteBoolean(_ClashSolved);
}

std::unique_ptr<ZavRiloShapeBodySystem> ZavRiloShapeBodySystem::UnStream(ZavMathStream& stream,
                                                                         const ZavGeoFactory& factory) {
  short version = -1;
  stream.ReadShort(version, "LiveShapeBodySystemVersion");
  if (version < 0 || version > RecordVersion) ZAV_THROW(InvalidInternalData);
  const int count = stream.ReadCount("nbBodies");
  if (count != 1 && count != 4) ZAV_THROW(InvalidInternalData);

  std::unique_ptr<ZavRiloShapeBodySystem> system(new ZavRiloShapeBodySystem);
  system->_Slots.resize(count);
  for (Entry& slot : system->_Slots) {
    bool present = true;
    stream.ReadBoolean(present);
    if (present) slot.body = stream.ReadObject<ZavBody>(factory, "tagBody");
  }
  ZavListValShort allowed;
  if (version >= 1) stream.Read(allowed);
  for (int i = 1; i <= std::min(allowed.Size(), count); ++i) system->_Slots[i - 1].clashAllowed = allowed[i] != 0;
  if (version >= 2) stream.ReadBoolean(system->_ClashSolved);
  return system;
}

void ZavRiloShapeBodySystem::Dump(ZavHoxOutput& output, int index) const {
  output << "  ---------------------  ---------------------\n  LiveShapeBodySystem";
  if (index) output << "[" << index << "]";
  output << "\n  The System " << (_Modified ? "has" : "hasn't") << " been modified.\n";
  for (int i = 1; i <= GetNbBodies(); ++i) {
    const Entry& slot = Slot(i);
    output << "  BodyList[" << i << "] = ";
    slot.body ? output << "tag" << slot.body->GetTag() : output << "NULL";
    if (!slot.clashAllowed) output << " _ClashStatusAllowed[" << i << "] = FALSE";
    output << "\n";
  }
}

// --- Bodies -----------------------------------------------------------------------------------------------------

const ZavRiloShapeBodySystem::Entry& ZavRiloShapeBodySystem::Slot(int slot) const {
  if (slot < 1 || slot > GetNbBodies()) ZAV_THROW(InvalidInputData);
  return _Slots[slot - 1];
}

ZavRiloShapeBodySystem::Entry& ZavRiloShapeBodySystem::Find(const ZavBody* body) {
  const auto found = std::find_if(_Slots.begin(), _Slots.end(), [&](const Entry& slot) { return slot.body == body; });
  if (found == _Slots.end()) ZAV_THROW(InvalidInternalData);
  return *found;
}

void ZavRiloShapeBodySystem::GetSingleBody(ZavBody*& body) const {
  if (GetNbBodies() != 1) ZAV_THROW(InvalidInputData);
  body = GetBody(1);
}

void ZavRiloShapeBodySystem::GetBodiesByDimension(ZavBody*& points, ZavBody*& wires, ZavBody*& skins,
                                                  ZavBody*& volumes) const {
  if (GetNbBodies() != 4) ZAV_THROW(InvalidInputData);
  points = GetBody(1), wires = GetBody(2), skins = GetBody(3), volumes = GetBody(4);
}

ZavBody* ZavRiloShapeBodySystem::GetLastBody() const {
  const auto last = std::find_if(_Slots.rbegin(), _Slots.rend(), [](const Entry& slot) { return slot.body; });
  return last == _Slots.rend() ? nullptr : last->body;
}

void ZavRiloShapeBodySystem::AppendBodies(ZavListPtrZavBody& bodies) const {
  for (const Entry& slot : _Slots)
    if (slot.body) bodies.AppendIfAbsent(slot.body);
}

void ZavRiloShapeBodySystem::GetBodyList(ZavListPtrZavBody& bodies) const {
  bodies.RemoveAll();
  for (const Entry& slot : _Slots) bodies.Append(slot.body);
}

bool ZavRiloShapeBodySystem::HoldsExactlyOneOf(const ZavListPtrZavBody& bodies) const {
  ZavListPtrZavBody own;
  AppendBodies(own);
  return own.Intersection(bodies).Size() == 1;
}

// --- Changes ----------------------------------------------------------------------------------------------------

void ZavRiloShapeBodySystem::SetBodyAtSlot(int slot, ZavBody* body) {
  if (slot == 0 && GetNbBodies() == 1) slot = 1;
  if (_Frozen || slot < 1 || slot > GetNbBodies()) ZAV_THROW(InvalidInternalData);
  _Slots[slot - 1].body = body;
  _Modified = true;
}

void ZavRiloShapeBodySystem::RemoveBody(const ZavBody* body) {
  for (int i = 1; body && i <= GetNbBodies(); ++i)
    if (GetBody(i) == body) SetBodyAtSlot(i, nullptr);
}

void ZavRiloShapeBodySystem::RemoveConsumedBodies(const ZavListPtrZavBody& consumed) {
  ZavListPtrZavDomain gone;
  for (const ZavBody* body : consumed)
    if (body) body->GetDomains(0, 3, gone);
  for (int i = 1; i <= GetNbBodies(); ++i) {
    ZavBody* body = GetBody(i);
    if (!body) continue;
    ZavListPtrZavDomain domains;
    body->GetDomains(0, 3, domains);
    const bool allGone = !domains.IsEmpty() && domains.Difference(gone).IsEmpty();
    if (allGone || consumed.Contains(body)) SetBodyAtSlot(i, nullptr);
  }
}

void ZavRiloShapeBodySystem::DispatchResultBody(ZavBody* result, ZavSoftwareConfiguration* configuration,
                                                ZavGeoFactory& factory, bool makeCompatible,
                                                ZavHoxJournalList* journal) {
  if (!result || result->GetHighestDimension() < 0) return;
  const int dimension = result->GetHighestDimension();
  if (!result->IsMixedDimension() && !GetBody(dimension + 1)) return SetBodyOfDimension(result, dimension);
  for (int i = 0; i <= 3; ++i)
    if (!DomainsOf(result, i).IsEmpty())
      SetBodyOfDimension(MergeIntoSlot(i, result, configuration, factory, makeCompatible, journal), i);
}

ZavBody* ZavRiloShapeBodySystem::MergeIntoSlot(int dimension, ZavBody* result, ZavSoftwareConfiguration* configuration,
                                               ZavGeoFactory& factory, bool makeCompatible,
                                               ZavHoxJournalList* journal) const {
  ZavListPtrZavDomain domains = DomainsOf(result, dimension);
  ZavListPtrZavBody sources{result};
  if (ZavBody* old = GetBody(dimension + 1)) {
    const ZavListPtrZavDomain present = DomainsOf(old, dimension);
    for (ZavDomain* domain : present)
      if (std::none_of(domains.begin(), domains.end(),
                       [&](const ZavDomain* other) { return AreSameVolume(domain, other); }))
        domains.AppendIfAbsent(domain);
    if (!makeCompatible || !domains.IsSameSet(present)) sources.Append(old);
  }

  if (makeCompatible && dimension >= 2 && sources.Size() == 2) {
    const ZavTopData data(configuration, journal);
    // What they hold of other dimensions goes to other slots; here it would come in, or drive out what is there.
    const auto compatible = ZavCreateCompatibleForHox(&factory, &data, PartOf(sources[1], dimension, factory),
                                                      PartOf(sources[2], dimension, factory));
    // Bodies that cannot be cut by each other stay side by side, rather than nothing.
    try {
      if (compatible->Run() == 0 && compatible->GetResult()) return compatible->GetResult();
    } catch (const ZavError& error) {
      if (error.IsInterruption()) throw;
    }
  }
  ZavBody* merged = ZavfynBodyUtil::CreateBodyWithDomains(domains, &factory);
  if (merged &&
      std::any_of(sources.begin(), sources.end(), [](const ZavBody* source) { return source->GetLiveBody(); }))
    ZavCellManifoldsManager(merged, sources).CreateImageManifolds();
  return merged;
}

// --- Attachments ------------------------------------------------------------------------------------------------

void ZavRiloShapeBodySystem::SetLinkedObject(ZavBaseUnknown* object, const ZavBody* body) {
  Find(body).linked = object;
}

ZavBaseUnknown* ZavRiloShapeBodySystem::GetLinkedObject(const ZavBody* body) const {
  for (const Entry& slot : _Slots)
    if (body && slot.body == body) return slot.linked;
  return nullptr;
}

void ZavRiloShapeBodySystem::SetClashStatusAllowed(bool allowed, const ZavBody* body) {
  Find(body).clashAllowed = allowed;
}

std::unique_ptr<ZavHoxJournalList> ZavRiloShapeBodySystem::CreateSystemJournal(
    const ZavRiloShapeBodySystem& other, const ZavfynDispatchBodyInputData& entry,
    ZavSoftwareConfiguration* configuration) const {
  // A body that passed into another dimension, like a skin that was closed, stands in another slot now.
  int inputDimension = 0, resultDimension = 0;
  entry.CompareNbDomainsByDimension(&inputDimension, &resultDimension);
  const bool hasLeft = inputDimension != resultDimension && inputDimension < GetNbBodies() &&
                       inputDimension < other.GetNbBodies() && !other.GetBody(inputDimension + 1);
  ZavBody* moved = hasLeft ? GetBody(inputDimension + 1) : nullptr;
  const auto isTarget = [&](int slot) { return moved && !GetBody(slot) && other.GetBody(slot); };
  bool hasMoved = false;
  for (int i = 1; i <= GetNbBodies(); ++i) hasMoved = hasMoved || isTarget(i);

  std::unique_ptr<ZavHoxJournalList> journal;
  for (int i = 1; i <= GetNbBodies(); ++i) {
    ZavBody *from = isTarget(i) ? moved : GetBody(i), *to = other.GetBody(i);
    if ((!from && !to) || (hasMoved && from == moved && !to)) continue;
    if (!journal) journal = std::make_unique<ZavHoxJournalList>(configuration);
    const int type = !from ? ZavJournal_Creation : to ? ZavJournal_Modification : ZavJournal_Absorption;
    journal->Report(type, from ? ZavListPtrZavGeometry{from} : ZavListPtrZavGeometry(),
                    to ? ZavListPtrZavGeometry{to} : ZavListPtrZavGeometry());
  }
  return journal;
}

std::unique_ptr<ZavRiloShapeBodySystem> ZavCreateRiloShapeBodySystem(ZavBody* body) {
  return std::make_unique<ZavRiloShapeBodySystem>(body);
}
std::unique_ptr<ZavRiloShapeBodySystem> ZavCreateRiloShapeBodySystem(ZavBody* points, ZavBody* wires, ZavBody* skins,
                                                                     ZavBody* volumes) {
  return std::make_unique<ZavRiloShapeBodySystem>(points, wires, skins, volumes);
}
