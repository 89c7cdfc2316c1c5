// What an edit remembers of offsets: skins at constant distances from a reference.

#include <algorithm>
#include <map>

#include "ZavDRepNavigator.h"
#include "ZavHoxJournalList.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"

// The cells of each skin carry its number, counted from 1, so that it is known what their images belong to.
void ZavRiloInfra::AddTypesForDRepOffset(ZavPersistentBody* body) {
  // The offsets are read from the live body below, so a body that is not live yet gets no numbers.
  if (!IsPersistentBodyAlreadyLive(body)) return;
  for (const auto& offset : ZavDRepNavigator(body->GetBody()->GetLiveBody()).GetCellManifoldOffsetNavigators())
    for (short skin = 0; skin < offset->GetNumberOfSkins(); ++skin) {
      ZavListPtrZavCellManifold manifolds;
      offset->GetSkinCellManifolds(skin, manifolds);
      for (const ZavCellManifold* manifold : manifolds)
        for (ZavCell* cell : manifold->GetCells()) {
          ZavListPtrZavPersistentCell identity;
          GetListOfPersistentCellsInContainer({cell}, body, identity);
          // The list counts from 1, so identity[1] stands for the single cell asked about. Skins 0
          // and 1 give their cells the numbers 1 and 2.
          SetRepresentationOfPersistentCellInContainerFromList(identity[1], body, {cell}, {skin + 1});
        }
    }
}

// The one manifold of the new reference that all of these manifolds of an offset repeat; null when there is none, or
// several.
static ZavCellManifold* CommonReference(const ZavCellManifoldOffsetNavigator& offset,
                                        const ZavListPtrZavGeometry& manifolds,
                                        const ZavHoxJournalList& referenceJournal) {
  // The first manifold seeds the set, since an intersection with an empty one would leave nothing.
  // References with the images {A, B} and {B, C} leave B; {A, B} twice leaves two, hence null. One
  // manifold whose reference has no image empties the set, and an empty list never fills it.
  ZavListPtrZavGeometry common;
  for (int i = 1; i <= manifolds.Size(); ++i) {
    ZavListPtrZavCellManifold references;
    offset.GetReferenceCellManifold(ZavCast<ZavCellManifold>(manifolds[i]), references);
    ZavListPtrZavGeometry images;
    for (ZavCellManifold* reference : references) referenceJournal.FindLasts(reference, images);
    common = i == 1 ? images : common.Intersection(images);
  }
  return common.Size() == 1 ? ZavCast<ZavCellManifold>(common[1]) : nullptr;
}

// Gives each skin one follower, taken from those known for the operator number or newly made, and
// then uses the edit journal to tell it which created cells go with which manifold of the new
// reference. Followers of skins without such an entry keep working on the current body.
void ZavRiloInfra::UpdateDRepOffsetFollowers(std::shared_ptr<ZavCellManifoldOffsetNavigator> offset,
                                             ZavPersistentBody* initial, ZavPersistentBody* current,
                                             ZavPersistentBody* result, const ZavHoxJournalList* editJournal,
                                             const ZavHoxJournalList* referenceJournal, int numOperatorId) {
  if (!offset || !initial || !current || !editJournal || !referenceJournal) return;
  Followers known;
  GetOffsetFollowerList(numOperatorId, known);
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> made;
  std::map<short, ZavRiloOffsetFollower*> followerOf;
  ZavListPtrZavCellManifoldGroup skins;
  std::vector<short> numbers;
  offset->GetAllSkins(skins, numbers);
  for (int i = 1; i <= skins.Size(); ++i) {
    const short number = numbers[i - 1];
    // A reference into the map: what is found or made below is stored under this number for the
    // pass over the journal.
    ZavRiloOffsetFollower*& follower = followerOf[number];
    for (ZavRiloContextualFeatureFollower* each : known)
      if (each->GetAsOffsetFollower()->GetSkin() == skins[i]) follower = each->GetAsOffsetFollower();
    // The vector owns a new follower and the map only points to it. It is handed over at the very
    // end, when both passes are done with it.
    if (!follower) {
      follower = new ZavRiloOffsetFollower(offset->GetNetworkGroup(), skins[i], number, initial, this);
      made.emplace_back(follower);
      follower->SetOffsetNavigator(offset);
    }
    follower->SetWorkingBody(current);
    follower->SetOldRefNewRefJournal(referenceJournal);
    follower->SetNumOperatorIdForFollowers(numOperatorId);
    follower->SetInitialBodyWithoutContextualFeature(initial);
  }

  for (const ZavHoxJournalItem* item = editJournal->Next(nullptr); item; item = editJournal->Next(item)) {
    const ZavListPtrZavGeometry& firsts = item->GetFirstObjs();
    // An item without first objects passes all_of with skin still -1; CommonReference then finds
    // nothing and the item is skipped.
    short skin = -1;
    const bool inOffset = std::all_of(firsts.begin(), firsts.end(), [&](const ZavGeometry* first) {
      return offset->BelongsToOffsetGroup(ZavCast<ZavCellManifold>(first), &skin);
    });
    const ZavCellManifold* created =
        item->GetLastObjs().Size() == 1 ? ZavCast<ZavCellManifold>(item->GetLastObjs()[1]) : nullptr;
    ZavCellManifold* reference = inOffset && created ? CommonReference(*offset, firsts, *referenceJournal) : nullptr;
    if (!reference || !followerOf.contains(skin)) continue;
    ZavRiloOffsetFollower& follower = *followerOf[skin];
    follower.SetWorkingBody(result);
    follower.AppendOffsetValue(offset->GetOffsetValue(skin));
    follower.SetCMReferenceLinkedWithCreatedCells(reference, created->GetCells());
  }
  AddContextualFeatureFollowers(std::move(made));
}
