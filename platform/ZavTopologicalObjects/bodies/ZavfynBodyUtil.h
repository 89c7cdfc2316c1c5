#pragma once
#include <memory>

#include "ZavPersistentCell.h"

class ZavHoxJournalList;
class ZavMathStream;
class ZavMathTransformation;
class ZavSoftwareConfiguration;

// What live operators do with whole bodies. Journals may be null; a null body is empty.
class ZavfynBodyUtil {
 public:
  // --- Making bodies of others ----------------------------------------------------------------------------------
  // Independent copies, in the given factory.
  static ZavBody* DuplicateBody(const ZavBody* body, ZavGeoFactory* factory, ZavHoxJournalList* journal = nullptr);
  static ZavBody* TransformBody(const ZavBody* body, const ZavMathTransformation& transformation,
                                ZavGeoFactory* factory, ZavHoxJournalList* journal = nullptr);
  // A body of some cells, which it shares with the bodies that hold them; connected cells make one domain. Faces keep
  // the side on which `from`, or else their solid, uses them. Null without cells.
  static ZavBody* CreateBodyByExtract(const ZavListPtrZavCell& cells, const ZavBody* from = nullptr,
                                      ZavHoxJournalList* journal = nullptr);
  // A body of existing domains, with the same cells.
  static ZavBody* CreateBodyWithDomains(const ZavListPtrZavDomain& domains, ZavGeoFactory* factory);

  // --- What a body is made of -----------------------------------------------------------------------------------
  static void GetBodyDimensions(const ZavBody* body, int& lowest, int& highest);  // both -1 for an empty body
  static bool IsVolumic(const ZavBody* body);                   // holds a volume, perhaps beside other things
  static bool IsSurfacic(const ZavBody* body);                  // skins only
  static bool IsLineic(const ZavBody* body);                    // wires only
  static bool IsMixedDimensionWithLineic(const ZavBody* body);  // wires beside something else
  static void GetAllDomains(const ZavBody* body, ZavListPtrZavDomain& domains);
  static void GetInterfacesFromNonManifoldBody(const ZavBody* body, ZavListPtrZavFace& faces);  // between two volumes

  // --- Persistent bodies of parts; null when there is nothing of the kind ---------------------------------------
  static ZavPersistentBody* CreatePersistentBodyExtractFromDimension(ZavPersistentBody* body, int dimension);
  static ZavPersistentBody* CreatePersistentBodyExtractFromOtherDimensions(ZavPersistentBody* body, int dimension);
  static void ExplodePersistentBodyPerDomain(ZavPersistentBody* body, ZavListPtrZavPersistentBody& parts);
  static void GetMonoVolumePBodyList(ZavPersistentBody* body,
                                     ZavListPtrZavPersistentBody& volumes);  // one for each volume

  // --- In records, by tag ---------------------------------------------------------------------------------------
  // The objects of the journal must still be there when it is read; items keep their types and numbers. Null is
  // allowed.
  static void StreamJournal(ZavMathStream& stream, const ZavHoxJournalList* journal);
  static std::unique_ptr<ZavHoxJournalList> UnStreamJournal(ZavMathStream& stream, const ZavGeoFactory* factory,
                                                            ZavSoftwareConfiguration* configuration);
};
