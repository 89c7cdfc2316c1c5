#pragma once
#include "ZavMathLine.h"
#include "ZavMathStream.h"

class ZavHoxOutput;

enum ZavRiloShapeRevolPrismMode : int {
  ZavRiloShapeRevolPrismMode_None = 0,
  ZavRiloShapeRevolPrismMode_Prism = 1,
  ZavRiloShapeRevolPrismMode_Revolution = 2,
  ZavRiloShapeRevolPrismMode_DraftedExtrude = 3,
};

// How the gap between a face and its moved place is filled. Without mode the neighbours follow: a plain move.
struct ZavfynRevolPrismData {
  ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None;
  double angle = 0;  // of a revolution, radians
  ZavMathLine axis;
  double draftAngle = 0;  // of a drafted extrude, radians
  bool bothSides = false;

  void SetRevolPrismOFF() { *this = {}; }
  bool AllowsUpToBody() const {
    return mode == ZavRiloShapeRevolPrismMode_Prism || mode == ZavRiloShapeRevolPrismMode_DraftedExtrude;
  }
  void Write(ZavMathStream& stream) const;
  void Read(ZavMathStream& stream, double scale = 1);
  void Dump(ZavHoxOutput& output) const;  // nothing for a plain move
};
