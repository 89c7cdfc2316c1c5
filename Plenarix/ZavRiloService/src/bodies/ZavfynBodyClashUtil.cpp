/*
 * Tells whether and where bodies clash, and sorts out what a change did to their domains. The
 * clash, difference and relimit methods run an operator under a guard and turn a failed run into a
 * return value. Domains can then be split into unchanged and modified ones, grouped by the pattern
 * they belong to, and made into bodies of their own, plain or persistent. A missing factory or
 * cell infrastructure throws in the small helpers at the top, so the methods use what these return
 * without checking it.
 */
#include "ZavfynBodyClashUtil.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_set>

#include "HoxTkCompatCtx.h"
#include "ZavDRepNavigator.h"
#include "ZavDynBoolean.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRelimitByVolume.h"
#include "ZavTopClashOperator.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynJournalUtil.h"

namespace {

ZavGeoFactory* FactoryOf(const ZavfynContext* context) {
  ZavGeoFactory* factory = context ? context->GetFactory(1) : nullptr;
  if (!factory) ZAV_THROW(InvalidInternalData);
  return factory;
}

ZavPersistentCellInfra* InfraOf(const ZavfynPersistentContext* context) {
  ZavPersistentCellInfra* infra = context ? context->GetPersistentCellInfra() : nullptr;
  if (!infra) ZAV_THROW(InvalidInternalData);
  return infra;
}

// The one cell of the inputs that a cell of the clash lies on: itself, one that it came from, or the border that its
// origins share. Null when it lies inside a larger cell.
ZavCell* InputCellOf(ZavCell* cell, const ZavHoxJournalList& journal) {
  ZavListPtrZavGeometry origins;
  journal.FindFirsts(cell, origins);
  if (origins.IsEmpty()) return cell;
  ZavListPtrZavCell shared;
  bool isFirst = true;
  for (ZavGeometry* origin : origins) {
    ZavCell* from = ZavCast<ZavCell>(origin);
    if (!from) continue;
    if (from->GetDimension() == cell->GetDimension()) return from;
    ZavListPtrZavCell borders;
    from->GetCells(cell->GetDimension(), borders);
    // The first origin sets the candidates and each further one narrows them. The flag is needed
    // because an empty list may also be the outcome of an intersection, and must then stay empty.
    shared = isFirst ? borders : shared.Intersection(borders);
    isFirst = false;
  }
  // An edge that comes from two faces is the one edge they share. If they share two, or none,
  // there is no single answer and the result is null.
  return shared.Size() == 1 ? shared[1] : nullptr;
}

// Patterns and offsets that an edit reaches: the manifolds that lie in them, and what they were found in, each once.
template <class Navigators, class Find>
int CollectMembers(const Navigators& navigators, const ZavListPtrZavCellManifold& modified, Find find,
                   ZavListPtrZavCellManifold& members) {
  std::set<short> found;
  for (const auto& navigator : navigators)
    for (ZavCellManifold* manifold : modified) {
      // A negative number means that the manifold does not lie in what this navigator describes.
      const short number = find(*navigator, manifold);
      if (number >= 0 && members.AppendIfAbsent(manifold)) found.insert(number);
    }
  return static_cast<int>(found.size());
}

ZavListPtrZavFace FacesOf(const ZavGeometry* object) {
  ZavListPtrZavFace faces;
  if (const auto* manifold = ZavCast<ZavCellManifold>(object)) manifold->GetFaces(faces);
  if (auto* face = ZavCast<ZavFace>(const_cast<ZavGeometry*>(object))) faces.Append(face);
  return faces;
}

// Ribbons that an edit merely describes again are no change.
bool IsRibbonAsBefore(const ZavCellManifold& manifold, const ZavHoxJournalItem& item, int place) {
  ZavDeclarativeManifold* feature = manifold.GetDeclarativeManifold();
  if (!feature || !(feature->GetAsBoneFillet() || feature->GetAsJointFillet() || feature->GetAsBoneChamfer()))
    return false;
  // First and last objects are matched by their place, counted from 1, so the sizes have to agree
  // before the last object at that place is read.
  const ZavListPtrZavGeometry& lasts = item.GetLastObjs();
  return lasts.Size() == item.GetFirstObjs().Size() && FacesOf(&manifold).IsSameSet(FacesOf(lasts[place]));
}

}  // namespace

int ZavfynBodyClashUtil::ComputeClash(ZavBody* a, ZavBody* b, const ZavfynContext* context, ZavBody** common,
                                      ZavHoxJournalList* journal) {
  ZavGeoFactory* factory = FactoryOf(context);
  return ComputeClash(a, b, factory, context->GetSoftwareConfiguration(), common, journal);
}

// Returns 1 for a clash, but also when the operator cannot be created or its run fails; only 0
// says that the bodies were compared and found apart. The common body goes to the caller only if
// both common and journal are given, and is otherwise removed from the factory. After a failure
// neither of them is written, so the caller should set common to null beforehand.
int ZavfynBodyClashUtil::ComputeClash(ZavBody* a, ZavBody* b, ZavGeoFactory* factory,
                                      ZavSoftwareConfiguration* configuration, ZavBody** common,
                                      ZavHoxJournalList* journal) {
  ZavHoxJournalList ownJournal(configuration);
  const ZavTopData data(configuration, &ownJournal);
  const auto op = ZavCreateTopClashOperator(factory, &data, a, b);
  HoxTkCompatCtx guard;
  if (!op || !guard.Run([&] { op->Run(); })) return 1;
  ZavBody* result = op->GetResult();
  if (common && journal) {
    *common = result;
    if (result) result->SetName("ComputeClash_ClashResult");
    ownJournal.Duplicate(journal);
  } else if (result) {
    factory->Remove(result);
  }
  return op->IsClashing() ? 1 : 0;
}

void ZavfynBodyClashUtil::GetInputCellsAtClash(const ZavBody* common, const ZavHoxJournalList* journal,
                                               ZavListPtrZavCell& cells) {
  // Only contacts in points or along edges are traced back. Where the common body has faces or
  // volumes, the list is left as it was.
  if (!common || !journal || common->GetHighestDimension() < 0 || common->GetHighestDimension() >= 2) return;
  ZavListPtrZavCell thin, found;
  common->GetAllCells(common->GetHighestDimension(), thin);
  for (ZavCell* cell : thin)
    if (ZavCell* input = InputCellOf(cell, *journal)) found.AppendIfAbsent(input);
  // All or nothing: the cells are handed over only if each cell of the contact leads to an input
  // cell of its own. Two pieces of one input edge make 2 thin cells but 1 found, and nothing is
  // appended.
  if (found.Size() == thin.Size()) cells.Append(found);
}

// Returns 0 when a difference was computed and 1 when either body is not a surface or the run gave
// no result. The resulting body is not passed back, only named.
int ZavfynBodyClashUtil::ComputeDifference(const ZavfynContext* context, ZavBody* a, ZavBody* b) {
  if (!a || !b) ZAV_THROW(InvalidInternalData);
  ZavGeoFactory* factory = FactoryOf(context);
  if (!a->IsSurfacic() || !b->IsSurfacic()) return 1;
  const ZavTopData data(context->GetSoftwareConfiguration());
  const auto op = ZavCreateDynBoolean(factory, &data, ZavDynBooleanType::Difference, a, b);
  HoxTkCompatCtx guard;
  if (!guard.Run([&] { op->Run(); }) || !op->GetResult()) return 1;
  op->GetResult()->SetName("Clash_Diff");
  return 0;
}

bool ZavfynBodyClashUtil::RelimitByVolume(ZavBody* body, ZavBody* volume, ZavfynContext* context) {
  // A null context gets past this line but not past FactoryOf on the next one, which throws; that
  // is why the context can be used unchecked further down.
  const ZavTopData data(context ? context->GetSoftwareConfiguration() : nullptr);
  const auto op = ZavCreateRelimitByVolume(FactoryOf(context), &data, body, volume);
  if (!op) ZAV_THROW(InvalidInternalData);
  HoxTkCompatCtx guard;
  guard.Run([&] { op->Run(); });
  ZavBody* outside = op->GetResult();
  if (!outside) return !guard.GetError();  // what cannot be compared is not known to lie inside
  // A result without domains means that nothing of the body is left outside the volume. It was
  // needed only for this count.
  const bool isInside = outside->GetNbDomains() == 0;
  context->Remove(outside);
  return isInside;
}

void ZavfynBodyClashUtil::SortDomainsByCells(const ZavBody* before, const ZavBody* after,
                                             const ZavHoxJournalList* journal, ZavListPtrZavDomain& unchanged,
                                             ZavListPtrZavDomain& modified) {
  if (!before || !after) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavDomain oldDomains, newDomains;
  before->GetDomains(0, 3, oldDomains);
  after->GetDomains(0, 3, newDomains);
  std::unordered_set<const ZavCell*> oldCells;
  for (const ZavDomain* domain : oldDomains)
    for (int i = 1; i <= domain->GetNbCells(); ++i) oldCells.insert(domain->GetCell(i));
  // If the journal holds nothing but creations and there are more domains than before, all old
  // domains count as unchanged. Take D1 and D2 before, and D1, D2 and D3 after: D3 is modified if
  // it has a new cell, and is listed nowhere if it consists of old cells only. D1 and D2 come in
  // twice, from the loop and from the old list, hence the removal of duplicates at the end.
  const bool onlyAdded = newDomains.Size() > oldDomains.Size() &&
                         ZavfynJournalUtil::OnlyCreationOrder(journal, after->GetHighestDimension());

  for (ZavDomain* domain : newDomains) {
    bool isOld = true;
    for (int i = 1; i <= domain->GetNbCells(); ++i) isOld = isOld && oldCells.count(domain->GetCell(i));
    if (!isOld)
      modified.Append(domain);
    else if (!onlyAdded || oldDomains.Contains(domain))
      unchanged.Append(domain);
  }
  if (!onlyAdded) return;
  unchanged.Append(oldDomains);
  unchanged.RemoveDuplicates();
}

// True when b has more domains than a. A missing a counts as 0 domains, so any b with at least one
// is larger; a missing b gives false.
bool ZavfynBodyClashUtil::CompareSizes(const ZavBody* a, const ZavBody* b) {
  return b && (a ? a->GetNbDomains() : 0) < b->GetNbDomains();
}

// Domains of one pattern share a group, and each domain outside the patterns gets its own. Of 5
// domains with 3 in the same pattern, 3 groups result, in the order in which their first domains
// appear. Without a live body there are no patterns, and each domain stands alone.
std::vector<ZavListPtrZavDomain> ZavfynBodyClashUtil::GroupDomainsByPattern(const ZavBody* body,
                                                                            const ZavListPtrZavDomain& domains) {
  if (domains.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
  ZavDRepNavigator::Patterns patterns;
  if (body && body->GetLiveBody()) patterns = ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators();
  std::vector<ZavListPtrZavDomain> groups;
  std::map<const ZavCellManifoldPatternNavigator*, std::size_t> groupOf;
  for (ZavDomain* domain : domains) {
    ZavListPtrZavCell faces;
    if (!patterns.empty()) domain->GetCells(faces, 2);
    // The first face decides for the whole domain, and the first pattern that knows this face
    // wins. A domain without faces belongs to none.
    const auto pattern = std::find_if(patterns.begin(), patterns.end(), [&](const auto& each) {
      return !faces.IsEmpty() && each->GetInstanceOf(faces[1]) >= 0;
    });
    const auto place = pattern == patterns.end() ? groupOf.end() : groupOf.find(pattern->get());
    if (place != groupOf.end()) {
      groups[place->second].Append(domain);
      continue;
    }
    // The size before the push is the index of the group about to be added. Indices are kept
    // rather than pointers because the vector may move its groups as it grows.
    if (pattern != patterns.end()) groupOf[pattern->get()] = groups.size();
    groups.push_back({domain});
  }
  return groups;
}

int ZavfynBodyClashUtil::CountDomainsByPattern(const ZavBody* body, const ZavListPtrZavDomain& domains) {
  return static_cast<int>(GroupDomainsByPattern(body, domains).size());
}

int ZavfynBodyClashUtil::CollectDRepNavigators(const ZavHoxJournalList* journal, ZavLiveBody* liveBody,
                                               ZavListPtrZavCellManifold& inPatterns,
                                               ZavListPtrZavCellManifold& inOffsets) {
  if (!journal || !liveBody) ZAV_THROW(InvalidInternalData);
  const ZavDRepNavigator navigator(liveBody);
  const auto patterns = navigator.GetCellManifoldPatternNavigators();
  const auto offsets = navigator.GetCellManifoldOffsetNavigators();
  if (patterns.empty() && offsets.empty()) return 0;

  ZavListPtrZavCellManifold modified;
  // Gathers the manifolds that the journal names as first objects, either directly or through one
  // of their cells. Each is kept once, however many items mention it.
  for (const ZavHoxJournalItem* item = journal->Next(nullptr); item; item = journal->Next(item))
    for (int i = 1; i <= item->GetFirstObjs().Size(); ++i) {
      ZavGeometry* first = item->GetFirstObjs()[i];
      const ZavCell* cell = ZavCast<ZavCell>(first);
      ZavCellManifold* manifold = cell ? liveBody->GetCellManifold(cell) : ZavCast<ZavCellManifold>(first);
      if (manifold && !IsRibbonAsBefore(*manifold, *item, i)) modified.AppendIfAbsent(manifold);
    }
  const int instances = CollectMembers(
      patterns, modified, [](const auto& pattern, const ZavCellManifold* each) { return pattern.GetInstanceOf(each); },
      inPatterns);
  // An offset group answers yes or no and gives the skin separately; this folds both into the one
  // number that CollectMembers expects, with -1 for no.
  const auto skinOf = [](const auto& offset, const ZavCellManifold* each) {
    short skin = -1;
    return offset.BelongsToOffsetGroup(each, &skin) ? skin : short{-1};
  };
  // Patterns and offsets are counted apart, so a manifold that lies in both adds to both lists and
  // can raise both counts.
  return instances + CollectMembers(offsets, modified, skinOf, inOffsets);
}

ZavBody* ZavfynBodyClashUtil::CreateBodyFromDomains(const ZavListPtrZavDomain& domains, const ZavfynContext* context) {
  // Fetched before the list is looked at, so a missing context throws even when there are no
  // domains and the answer would be null.
  ZavGeoFactory* factory = FactoryOf(context);
  return domains.IsEmpty() ? nullptr : ZavfynBodyUtil::CreateBodyWithDomains(domains, factory);
}

void ZavfynBodyClashUtil::CreateBodyPerDomain(const ZavListPtrZavDomain& domains, ZavListPtrZavBody& bodies,
                                              const ZavfynContext* context) {
  for (ZavDomain* domain : domains) {
    ZavBody* body = CreateBodyFromDomains({domain}, context);
    if (body) body->SetName("ComputeClash_Modif");
    // Appended even when null, so that the bodies added here match the domains one by one.
    bodies.Append(body);
  }
}

ZavPersistentBody* ZavfynBodyClashUtil::CreatePersistentBodyFromDomains(const ZavListPtrZavDomain& domains,
                                                                        const ZavfynPersistentContext* context,
                                                                        const ZavListPtrZavPersistentBody& from) {
  ZavPersistentCellInfra* infra = InfraOf(context);
  return domains.IsEmpty() ? nullptr : infra->CreateNewPersistentBodyWithDomainList(domains, from);
}

void ZavfynBodyClashUtil::ExtractDomains(const ZavListPtrZavDomain& domains, ZavListPtrZavPersistentBody& bodies,
                                         const ZavfynPersistentContext* context,
                                         const ZavListPtrZavPersistentBody& from) {
  for (ZavDomain* domain : domains) {
    // Thrown in the middle of the loop: bodies made for the domains before the null one are
    // already in the list.
    if (!domain) ZAV_THROW(InvalidInternalData);
    bodies.Append(CreatePersistentBodyFromDomains({domain}, context, from));
  }
}
