#pragma once
#include "ZavManifold.h"
#include "ZavOperatorRecord.h"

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

  void DumpClosure(ZavHoxOutput& output, bool ofWholeBodies) const;  // each kind lines its values up in its own way
  void DumpRegularization(ZavHoxOutput& output) const;
  void DumpOutcome(bool closureSuccess, bool dimensionChanged, const ZavListPtrZavFace& notErased,
                   ZavHoxOutput& output) const;
};

// What an erase records. Whole bodies and single domains share all but a few fields.
struct ZavRiloShapeEraseInputs : ZavRiloShapeEraseOptions {
  explicit ZavRiloShapeEraseInputs(const ZavGeoFactory& factory) : ZavRiloShapeEraseOptions(factory) {}
  explicit ZavRiloShapeEraseInputs(const ZavRiloShapeEraseOptions& options) : ZavRiloShapeEraseOptions(options) {}
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;

 protected:
  void ExchangeFaces(ZavOperatorRecord& record, bool amongObjects);
  void ExchangeClosure(ZavOperatorRecord& record, bool isFlag, bool isNumber);  // how its mode was written
  // Records of single domains count their versions two ahead of those of whole bodies; `ahead` is 0 for the former.
  void ExchangeOptions(ZavOperatorRecord& record, short ahead);
};
