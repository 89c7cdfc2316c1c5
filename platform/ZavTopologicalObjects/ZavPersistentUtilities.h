#pragma once
#include "ZavPersistentCell.h"

class ZavHoxJournalList;
class ZavSoftwareConfiguration;

// Bodies and journals made by hand for operators that track their results.
class ZavPersistentUtilities {
 public:
  explicit ZavPersistentUtilities(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration = nullptr)
      : _Factory(factory), _Configuration(configuration) {}

  // A body that shares these cells; connected ones make one domain. Empty for an empty list.
  ZavBody* CreateBodyFromCellPack(const ZavListPtrZavCell& cells) const;
  // Accounts for every cell of the inputs that the body lacks, and for every one that is new in it.
  void CreateMinimalValidJournal(const ZavListPtrZavPersistentBody& inputs, const ZavBody* body,
                                 ZavHoxJournalList* journal) const;

  // Faces at the two ends of a chain of edges: those around its end vertices that none of its edges bounds.
  static void GetLimitingFaces(const ZavListPtrZavEdge& edges, const ZavBody* body, ZavListPtrZavFace& atStart,
                               ZavListPtrZavFace& atEnd);
  // What stands for faces of one persistent body in another one, earlier or later.
  static void GetImageFacesThroughPersistentFaces(const ZavListPtrZavFace& faces, ZavPersistentBody* from, ZavPersistentBody* to,
                                                  ZavListPtrZavFace& images);

 private:
  ZavGeoFactory* _Factory;
  ZavSoftwareConfiguration* _Configuration;
};
