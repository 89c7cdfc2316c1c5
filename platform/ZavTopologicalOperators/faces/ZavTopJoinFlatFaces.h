#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathConstants.h"

// Makes one face of neighbours on one plane: triangles of a mesh, however exact it is, and pieces that lie a little
// apart. Flat faces that run side by side farther apart are refused.
//
//   auto op = ZavCreateJoinFlatFacesOperator(&factory, &topData, body, faces);
//   op->SetTolerances(0.1, ZavSmoothAngle);
class ZavTopJoinFlatFaces : public ZavBodyOperator {
 public:
  ZavTopJoinFlatFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& among)
      : ZavBodyOperator(factory, data), _Body(body), _Among(among) {}

  // How far pieces may lie apart, and lean against each other, in radians. Defaults: 0.1 mm and the smooth angle.
  void SetTolerances(double distance, double angle) { _Distance = distance, _Angle = angle; }
  // Faces of the body that stay in pieces, as they would make no sound face together.
  const ZavListPtrZavFace& GetLeftInPieces() const { return _Left; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavFace _Among, _Left;
  double _Distance = 0.1, _Angle = ZavSmoothAngle;
};

inline std::unique_ptr<ZavTopJoinFlatFaces> ZavCreateJoinFlatFacesOperator(ZavGeoFactory* factory,
                                                                           const ZavTopData* data, ZavBody* body,
                                                                           const ZavListPtrZavFace& among) {
  return ZavCreateBodyOperator<ZavTopJoinFlatFaces>(factory, data, body, among);
}
