#pragma once
#include <functional>

#include "ZavListPtrTypes.h"

class ZavLiveBody;

// How ribbons, which are fillets and chamfers, lie on each other, and what that means when some of them go.
class RibbonCorners {
 public:
  // Calls with each piece of another ribbon that lies on one of the faces, and with that face.
  using Visit = std::function<void(ZavFace* piece, ZavFace* carrier)>;
  static void VisitRibbonsOn(const ZavListPtrZavFace& faces, const ZavLiveBody& live, const Visit& visit);
  // A ribbon goes as a whole, by whichever part of it was picked.
  static ZavListPtrZavFace WithWholeRibbons(const ZavLiveBody& live, ZavListPtrZavFace faces);
  // A ribbon that turned a corner over an erased one like it meets itself there: without the piece in between, its
  // other two grow. `corners` receives these pieces. False when a ribbon has to run elsewhere.
  static bool Find(const ZavLiveBody& live, const ZavListPtrZavFace& erased, ZavListPtrZavFace& corners);
  // Whether a face is what three bevels leave between them at a blunt corner: it goes with any of them.
  static bool IsBluntFacet(const ZavLiveBody& live, ZavFace* face);
  // Those that lie on others of the list, as the ring around the mouth of a pocket does on its rounded corners, and
  // carry none.
  static ZavListPtrZavFace GetUppermost(const ZavLiveBody& live, const ZavListPtrZavFace& erased);
  // Whether a ribbon that lies on another one could only turn on the spot without it, as the round at the foot of a
  // boss does around a sharp corner.
  static bool TurnsOnTheSpot(const ZavLiveBody& live, const ZavFace& piece, const ZavFace& carrier);
};
