#pragma once
#include <vector>

#include "ZavBody.h"
#include "ZavListPtrTypes.h"
#include "ZavPersistentCell.h"

class ZavfynContext;
class ZavfynPersistentContext;
class ZavHoxJournalList;
class ZavLiveBody;
class ZavSoftwareConfiguration;

// What operators on several bodies ask about clashes, and about the domains that an edit changed. Where a context is
// asked for, one without geometry factory is refused as broken internal data.
class ZavfynBodyClashUtil {
 public:
  // --- Clashes --------------------------------------------------------------------------------------------------
  // 1 when the bodies meet, contact included, and also when they cannot be compared; else 0. With `common` and
  // `journal` also gives the body of what they have in common, which stays in the factory, and what it came from.
  static int ComputeClash(ZavBody* a, ZavBody* b, const ZavfynContext* context, ZavBody** common = nullptr,
                          ZavHoxJournalList* journal = nullptr);
  static int ComputeClash(ZavBody* a, ZavBody* b, ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                          ZavBody** common = nullptr, ZavHoxJournalList* journal = nullptr);
  // The cells of the inputs at which a clash lies that is no more than edges or points.
  static void GetInputCellsAtClash(const ZavBody* common, const ZavHoxJournalList* journal, ZavListPtrZavCell& cells);
  // 0 when something of the first skin lies outside the second one; that part stays in the factory. 1 otherwise, also
  // for bodies that are no skins.
  static int ComputeDifference(const ZavfynContext* context, ZavBody* a, ZavBody* b);
  // True when the whole body lies inside the volume.
  static bool RelimitByVolume(ZavBody* body, ZavBody* volume, ZavfynContext* context);

  // --- Domains --------------------------------------------------------------------------------------------------
  // Sorts the domains of an edited body by whether the edit changed them.
  static void SortDomainsByCells(const ZavBody* before, const ZavBody* after, const ZavHoxJournalList* journal,
                                 ZavListPtrZavDomain& unchanged, ZavListPtrZavDomain& modified);
  static bool CompareSizes(const ZavBody* a, const ZavBody* b);  // true when the first has fewer domains
  // Domains of one pattern together, every other one by itself; in the order of their first domains.
  static std::vector<ZavListPtrZavDomain> GroupDomainsByPattern(const ZavBody* body,
                                                                const ZavListPtrZavDomain& domains);
  // Domains, where those of one pattern count once.
  static int CountDomainsByPattern(const ZavBody* body, const ZavListPtrZavDomain& domains);
  // Cell manifolds of patterns and of offsets that the journal changed; gives the number of instances and offset groups
  // hit.
  static int CollectDRepNavigators(const ZavHoxJournalList* journal, ZavLiveBody* liveBody,
                                   ZavListPtrZavCellManifold& inPatterns, ZavListPtrZavCellManifold& inOffsets);

  // --- Bodies of domains, which share their cells ---------------------------------------------------------------
  static ZavBody* CreateBodyFromDomains(const ZavListPtrZavDomain& domains,
                                        const ZavfynContext* context);  // null without domains
  static void CreateBodyPerDomain(const ZavListPtrZavDomain& domains, ZavListPtrZavBody& bodies,
                                  const ZavfynContext* context);
  static ZavPersistentBody* CreatePersistentBodyFromDomains(const ZavListPtrZavDomain& domains,
                                                            const ZavfynPersistentContext* context,
                                                            const ZavListPtrZavPersistentBody& from);
  static void ExtractDomains(const ZavListPtrZavDomain& domains, ZavListPtrZavPersistentBody& bodies,
                             const ZavfynPersistentContext* context, const ZavListPtrZavPersistentBody& from = {});
};
