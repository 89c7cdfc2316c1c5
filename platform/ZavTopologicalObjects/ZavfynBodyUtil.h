#pragma once
#include "ZavBody.h"

class ZavHoxJournalList;
class ZavMathTransformation;

// What live operators do with whole bodies. Journals may be null.
class ZavfynBodyUtil {
 public:
  // Independent copies, in the given factory.
  static ZavBody* DuplicateBody(const ZavBody* body, ZavGeoFactory* factory, ZavHoxJournalList* journal = nullptr);
  static ZavBody* TransformBody(const ZavBody* body, const ZavMathTransformation& transformation, ZavGeoFactory* factory,
                                ZavHoxJournalList* journal = nullptr);
  // A body of some cells of another one, which it shares with it. Null without cells.
  static ZavBody* CreateBodyByExtract(const ZavListPtrZavCell& cells, const ZavBody* from, ZavHoxJournalList* journal = nullptr);
  // A body of existing domains, with the same cells.
  static ZavBody* CreateBodyWithDomains(const ZavListPtrZavDomain& domains, ZavGeoFactory* factory);
};
