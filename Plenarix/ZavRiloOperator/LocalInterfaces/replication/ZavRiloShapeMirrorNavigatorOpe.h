#pragma once
#include <memory>

#include "ZavListPtrTypes.h"
#include "ZavMathPlane.h"
#include "ZavRecognizerOperator.h"
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

struct ZavMirrorImage {
  static constexpr short Newest = 1;
  ZavGeometry* image = nullptr;  // a cell or a cell manifold
  void Exchange(ZavOperatorRecord& record);
  void Dump(ZavHoxOutput& output) const;
  void DumpRecorded(ZavHoxOutput& output) const;
  bool Matches(const ZavMirrorImage& recorded, ZavHoxOutput& output) const;
};

// Finds what lies beyond a mirror for one cell or cell manifold after the other, in a way that can be recorded; else
// ZavRiloMirrorUtilities is less work. Looks through the body, through the one that holds what is mirrored, and through
// the bodies in session.
//
//   auto op = ZavCreateRiloShapeMirrorNavigatorOpe(&factory, &topData, body, mirror);
//   op->SetCellToMirror(face);
//   if (op->Run() == 0) image = op->GetSymmetricCell();
class ZavRiloShapeMirrorNavigatorOpe : public ZavRecognizerOperator<ZavMirrorImage, ZavRiloShapeOperator> {
 public:
  using ZavRecognizerOperator::ZavRecognizerOperator;
  ZAV_META_CLASS(ZavRiloShapeMirrorNavigatorOpe, ZavRiloShapeOperator)
  static const ZavString& GetDefaultOperatorId();

  // With the body that holds it, unless that is the operator's. The last one that was given counts.
  void SetCellToMirror(ZavCell* cell, ZavBody* body = nullptr);
  void SetCellManifoldToMirror(ZavCellManifold* manifold, ZavBody* body = nullptr);
  void SetMirror(int identifier);       // one of the services that were given
  ZavMathPlane GetMirrorPlane() const;  // throws without one

  // Of the last run; null when there is none.
  ZavCell* GetSymmetricCell() const;
  ZavCellManifold* GetSymmetricCellManifold() const;

 protected:
  ZavMirrorImage GetFindings() const override;
};

std::unique_ptr<ZavRiloShapeMirrorNavigatorOpe> ZavCreateRiloShapeMirrorNavigatorOpe(ZavGeoFactory* factory,
                                                                                     const ZavTopData* data,
                                                                                     ZavBody* body,
                                                                                     const ZavMathPlane& mirror);
// On a body of a larger edit.
std::unique_ptr<ZavRiloShapeMirrorNavigatorOpe> ZavCreateRiloShapeMirrorNavigatorOpe(ZavGeoFactory* factory,
                                                                                     const ZavTopData* data,
                                                                                     ZavPersistentBody* body,
                                                                                     ZavRiloInfra* infra,
                                                                                     const ZavMathPlane& mirror);
// Needs services and one of their mirrors before it runs.
std::unique_ptr<ZavRiloShapeMirrorNavigatorOpe> ZavCreateRiloShapeMirrorNavigatorOpe(ZavGeoFactory* factory,
                                                                                     const ZavTopData* data,
                                                                                     ZavBody* body);

// Makes the operator again from its record, `scale` times as large; null for a record of an unknown version.
std::unique_ptr<ZavRiloShapeMirrorNavigatorOpe> ZavLoadRiloShapeMirrorNavigator(ZavMathStream& stream,
                                                                                double scale = 1);
