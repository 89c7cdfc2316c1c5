#pragma once
#include "ZavManifoldParameter.h"
#include "ZavPersistentCell.h"

class ZavBody;
class ZavfynPersistentContext;

// Fillets and chamfers that get another size where they are, without coming off: quicker, and grooves or holes across
// them stay as they are.
class RibbonsInPlace {
 public:
  // Whether no other ribbon runs on from it, or into it; narrow rims may run around its ends.
  static bool StandsAlone(const ZavDeclarativeManifold* ribbon, const ZavBody& body);
  // Whether one of all changed values can be had in this way: the ribbon keeps its kind. Bevels have to stand alone.
  static bool CanTake(const ZavManifoldParameter& changed, const ZavListPtrZavManifoldParameter& all,
                      const ZavBody& body);
  // All changed sizes at once; other values are passed over. The body itself when there are none, null when it fails.
  static ZavPersistentBody* Resize(ZavPersistentBody* body, const ZavListPtrZavManifoldParameter& changed,
                                   ZavfynPersistentContext* context);
  // They stay what they were declared to be, also where their new size alone would not tell: writes that down for the
  // result.
  static void Declare(const ZavListPtrZavManifoldParameter& changed, ZavPersistentBody* before,
                      ZavPersistentBody* result);
};
