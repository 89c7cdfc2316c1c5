#pragma once
#include <memory>

#include "HRESULT.h"
#include "ZavBody.h"
#include "ZavRiloShapeOperator.h"

class ZavMathStream;

enum ZavCleanGeomType : int { ZavCleanGeom_Default = 0, ZavCleanGeom_Planes = 1, ZavCleanGeom_Cylinders = 2 };

// Finds faces that are planes, cylinders, cones, tori or spheres but are stored as free forms, as converters leave
// them, and puts exact planes or cylinders under them. Faces that are too rough for that stay, and a warning names them.
//
//   auto op = ZavCreateRiloCleanGeomOpe(&factory, &topData, body);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeCleanGeomOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  void SetCleanGeomType(ZavCleanGeomType type);              // what is cleaned. Default: planes
  void SetDetectionOnly(bool only);                          // the result is the input itself. Default: off
  void GetDetectedCellList(ZavListPtrZavCell& cells) const;  // after a run, in place of the list: planes first
  void DumpDetection();                                      // a table of kinds, on the platform's output
};

std::unique_ptr<ZavRiloShapeCleanGeomOpe> ZavCreateRiloCleanGeomOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                    ZavBody* body);

// All of it in one call. E_FAIL, and nothing changed, when that fails.
HRESULT ZavRiloShapeCleanGeom(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body,
                              ZavBody*& result, ZavListPtrZavCell& detected, bool detectionOnly = false);

// Makes the operator again from its record, `scale` times as large; null for a record of an unknown version.
std::unique_ptr<ZavRiloShapeCleanGeomOpe> ZavLoadRiloShapeCleanGeom(ZavMathStream& stream, double scale = 1);
