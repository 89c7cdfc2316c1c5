#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavRiloInfra;

// Bulges faces with a round border: they become a part of a sphere over that circle. Of a list with faces over several
// circles, as the ends of two studs, each gets such a cap. Caps can be edited again, and made flat with height 0.
// Fillets along the border come off and return.
//
// A cap is given by its height above the circle, or by the radius of its sphere; with a negative value it dents the
// body. A face between two volumes adds to the one that its normal leaves what the other one loses. A cap as high as
// the circle's radius is refused, and so are faces without a circle in their border: Run answers non-zero then, and
// there is no result. Caps on flat discs grow into what they meet, and dents go through it.
//
//   auto op = ZavCreateRiloShapeCircularShapeOpe(factory, topData, *rod, {top}, 5, true);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeCircularShapeOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeCircularShapeOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeCircularShapeOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // Faces that come again get the new value. A height for what has a radius, or the other way, is refused at once.
  void AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, bool height);
  // Of the faces given at creation; after a run, of all that the caller has given.
  void SetRadiusValue(double radius);
  void SetHeightValue(double height);
  double GetRadiusValue() const;
  double GetHeightValue() const;
  void SetButtonEditionMode(unsigned char) {}  // without effect: caps are known as such and get the new value
};

std::unique_ptr<ZavRiloShapeCircularShapeOpe> ZavCreateRiloShapeCircularShapeOpe(ZavGeoFactory& factory,
                                                                                 const ZavTopData& data, ZavBody& body);
std::unique_ptr<ZavRiloShapeCircularShapeOpe> ZavCreateRiloShapeCircularShapeOpe(ZavGeoFactory& factory,
                                                                                 const ZavTopData& data, ZavBody& body,
                                                                                 const ZavListPtrZavFace& faces,
                                                                                 double value, bool height = false);
// Within a larger edit.
std::unique_ptr<ZavRiloShapeCircularShapeOpe> ZavCreateRiloShapeCircularShapeOpe(
    ZavGeoFactory& factory, const ZavTopData& data, ZavPersistentBody& body, ZavRiloInfra& infra,
    const ZavListPtrZavFace& faces, double value, bool height);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeCircularShapeOpe> ZavLoadRiloShapeCircularShape(ZavMathStream& stream, double scale = 1);
