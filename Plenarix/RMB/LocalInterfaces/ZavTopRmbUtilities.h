#pragma once
#include <memory>

#include "ZavCell.h"
#include "ZavHoxDebug.h"
#include "ZavRawColl.h"
#include "ZavUnicodeString.h"

class ZavHoxJournalList;
class ZavSoftwareConfiguration;

// Shows faces and edges of a solid as bodies of their own, named and coloured.
class ZavTopRmbUtilities {
 public:
  // One of 17 colours, from 1. Null for another number.
  static const ZavHoxDebug::Color* GetColor(int index);

  // A body of these faces, each in the colour of its group. Groups are numbered from 1; the three lists hold their
  // colours. The journal tells which cells the body shares with the reference, and which faces its free edges came
  // from.
  static void CreateResult_c(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, const ZavBody* reference,
                             const ZavUnicodeString& name, const ZavListPtrZavFace& faces, const ZavRawCollint& groups,
                             const ZavRawCollint& red, const ZavRawCollint& green, const ZavRawCollint& blue,
                             ZavBody*& body, std::unique_ptr<ZavHoxJournalList>& journal);
  static ZavBody* CreateEdgeBody(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                                 const ZavUnicodeString& name, const ZavListPtrZavEdge& edges, int color);
};
