#pragma once
#include "ZavManifold.h"
#include "ZavTopOperator.h"

// What a caller can choose about an erase. Edits of whole bodies hand it to those of single domains.
struct ZavRiloShapeEraseOptions {
  enum Closure : short {
    NoClosure = 0,    // the faces leave a hole in their shell
    TryClosure = 1,   // the faces around them are extended; where these do not meet, a hole remains
    OnlyClosure = 2,  // no holes
  };
  explicit ZavRiloShapeEraseOptions(const ZavGeoFactory& factory);

  short closureMode = TryClosure;
  bool allowDimensionChange = false;  // a volume may become a skin; without it a hole in a volume is refused
  bool allowPartialErase = false;     // what cannot go stays, instead of the erase being refused
  bool straightRemoval = false;       // exactly the selected ribbons go, whatever rests on them
  bool keepBoundaries = false;        // wires mark where erased faces of a skin were
  // A step between faces that nearly continue each other goes as well: the smaller one moves onto the surface of the
  // larger one, but by no more than the deviation. 0: gaps are closed exactly.
  short allowLocalRegularization = 1;
  double maxDeviationAllowed;              // mm; a hundred times the factory's resolution
  ZavListPtrZavFace allowedDanglingFaces;  // without effect: any face may stay without neighbours

  ZavListPtrZavManifold manifolds;  // features that are to go as such; their faces are selected with them

  void Dump(ZavHoxOutput& output) const;
  void DumpOutcome(bool closureSuccess, bool dimensionChanged, const ZavListPtrZavFace& notErased,
                   ZavHoxOutput& output) const;
  // Records of single domains count their versions two ahead of those of whole bodies; `version` counts like the
  // former. Old records list the faces among the inputs, after the body.
  static ZavListPtrZavFace ReadFaces(ZavMathStream& stream, const ZavTopOperator::Recorded& inputs, short version);
  void WriteFirstPart(ZavMathStream& stream) const;
  void WriteLastPart(ZavMathStream& stream) const;
  void ReadFirstPart(ZavMathStream& stream, bool isFlag, bool isNumber);  // how the closure mode was written
  void ReadLastPart(ZavMathStream& stream, const ZavGeoFactory& factory, short version, double scale);
};
