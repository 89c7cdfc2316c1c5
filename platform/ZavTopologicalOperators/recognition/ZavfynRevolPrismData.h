#pragma once
#include <optional>

#include "ZavMathAxis.h"
#include "ZavMathPlane.h"
#include "ZavMathTransformation.h"
#include "ZavOperatorRecord.h"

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
  // Of a revolution, around the third direction of the axis; what is not given comes from the move itself.
  double angle = 0;  // radians
  std::optional<ZavMathAxis> axis;

  // Of a drafted extrude: the new sides lean inwards by the angle, or outwards. The face keeps its size where it
  // starts, or where it gets to. They lean against the way, or against the pulling direction.
  double draftAngle = 0;  // radians
  bool draftOutwards = false, draftFromEnd = false;
  std::optional<ZavMathDirection> draftDirection;

  std::optional<ZavMathPlane> bothSides;  // the same again on the other side of the plane
  bool keepInitialFaces = false;          // old and new faces stay apart where they continue each other

  // Faces of a skin become a solid, alone or with the rest of the skin beside it.
  bool requireVolumicResult = false, keepDanglingFaces = false;

  void SetRevolPrismOFF() { *this = {}; }
  ZavfynRevolPrismData MovedBy(const ZavMathTransformation& way) const;  // as it looks from there
  bool IsOn() const { return mode != ZavRiloShapeRevolPrismMode_None; }
  bool AllowsUpToBody() const {
    return mode == ZavRiloShapeRevolPrismMode_Prism || mode == ZavRiloShapeRevolPrismMode_DraftedExtrude;
  }
  void Exchange(ZavOperatorRecord& record);      // throws for a mode that there is none of
  void ExchangeMode(ZavOperatorRecord& record);  // the mode alone, as older records hold it
  void Dump(ZavHoxOutput& output) const;         // nothing for a plain move
};
