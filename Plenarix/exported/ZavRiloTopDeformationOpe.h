#pragma once
#include <memory>

#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavTopDeformation.h"

class ZavRiloInfra;

// Deforms whole bodies: every point goes where a map says. Faces and edges stay the same ones, features that the map
// leaves what they are keep their meaning. Without a map the run is refused, and so are maps that fold the body. A map
// is a function of the program, so runs are never recorded.
//
//   struct Widening : ZavSpaceDeformationTopoMap { ZavMathPoint Map(const ZavMathPoint& point) const override; } map;
//   auto deform = ZavCreateRiloTopDeformationOpe(&factory, &data, body, &map);
//   if (deform->Run() == 0) wider = deform->GetResult();
class ZavRiloTopDeformationOpe : public ZavRiloShapeModifyFaceFront<ZavRiloTopDeformationOpe> {
 public:
  static constexpr const char* Name = "ZavRiloTopDeformationOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  ZavExtHoxReplay* IsRecordable(short&, short&) override { return nullptr; }
};

// The map stays the caller's and must outlive the runs.
std::unique_ptr<ZavRiloTopDeformationOpe> ZavCreateRiloTopDeformationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavBody* body,
                                                                         const ZavSpaceDeformationTopoMap* map);

// The same for one domain; callers with whole bodies use the operator above.
class ZavRiloSingleTopDeformationOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  ZavExtHoxReplay* IsRecordable(short&, short&) override { return nullptr; }
};

std::unique_ptr<ZavRiloSingleTopDeformationOpe> ZavCreateRiloSingleTopDeformationOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavSpaceDeformationTopoMap* map);
std::unique_ptr<ZavRiloSingleTopDeformationOpe> ZavCreateRiloSingleTopDeformationOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavSpaceDeformationTopoMap* map,
    ZavRiloInfra* infra);
