#pragma once
#include <vector>

#include "ZavCell.h"

class ZavBody;
class ZavHoxOutput;
class ZavOperatorRecord;

// What the offset of faces can be asked for besides moving them. Edits of whole bodies hand it to those of single
// domains. Hollowing goes before thickening when both are asked for.
struct ZavRiloShapeThicknessOptions {
  bool shell = false;               // the domain is hollowed out, and the faces become openings
  bool thickSurface = false;        // a skin becomes a volume
  double offset1 = 0, offset2 = 0;  // of both: the wall fills what lies between
  bool smoothRibbon = false;        // without effect: rims of a thickened skin are as smooth as its border
  ZavBody* upToSurface = nullptr;   // a skin that takes the place of the faces after the offset

  // Faces beyond a plane of symmetry, in other instances of a pattern or behind a wall go up to images of the skin. A
  // run finds them; records leave them out.
  struct ImageOfSkin {
    ZavListPtrZavFace faces;
    ZavBody* skin;
  };
  std::vector<ImageOfSkin> imagesOfSkin = {};

  bool ChangesWholeDomain() const { return shell || thickSurface; }
  void Dump(ZavHoxOutput& output) const;
  void Exchange(ZavOperatorRecord& record, short shellCameWith);  // without the skin
  static void ExchangeFaces(ZavOperatorRecord& record, ZavListPtrZavFace& faces);
};
