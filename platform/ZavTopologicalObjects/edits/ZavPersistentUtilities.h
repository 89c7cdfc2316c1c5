#pragma once
#include "ZavManifold.h"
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
  static void GetImageFacesThroughPersistentFaces(const ZavListPtrZavFace& faces, ZavPersistentBody* from,
                                                  ZavPersistentBody* to, ZavListPtrZavFace& images);
  // The same by the identities of the faces: also what was set for these by hand.
  static ZavListPtrZavFace FollowFaces(const ZavListPtrZavFace& faces, ZavPersistentBody* from, ZavPersistentBody* to);
  // And all that grew out of them.
  static ZavListPtrZavFace FollowFacesWithDescendants(const ZavListPtrZavFace& faces, ZavPersistentBody* from,
                                                      ZavPersistentBody* to);
  // The features and groups that stand for these in another body of the same edit, each once. What is gone there, or no
  // feature any more, has none.
  static ZavListPtrZavManifold FollowManifoldList(const ZavListPtrZavManifold& manifolds, ZavPersistentBody* from,
                                                  ZavPersistentBody* to);
  static ZavListPtrZavDeclarativeManifold FollowDeclarativeManifoldsList(
      const ZavListPtrZavDeclarativeManifold& features, ZavPersistentBody* from, ZavPersistentBody* to);

 private:
  ZavGeoFactory* _Factory;
  ZavSoftwareConfiguration* _Configuration;
};
