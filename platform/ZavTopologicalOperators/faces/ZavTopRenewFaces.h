#pragma once
#include <vector>

#include "ZavBodyOperator.h"

// Makes one face of pieces that lie a little off each other, and gives it a surface. What is not named stays as it is.
// Round faces that miss touching a neighbour by a little keep the edge there, with a tolerance that reaches both.
//
//   auto op = ZavCreateRenewFacesOperator(&factory, &topData, body);
//   op->SetTolerances(0.1, 0.2 * ZavDegreeToRadian);
//   op->Append(pieces, surface);
class ZavTopRenewFaces : public ZavBodyOperator {
 public:
  ZavTopRenewFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

  // How far pieces may lie apart, and lean against each other, in radians. Defaults: 0.1 mm and 0.2 degrees.
  void SetTolerances(double distance, double angle) { _Distance = distance, _Angle = angle; }
  // How far a round face may miss neighbours that it touched before. It refuses more. Default: 0.1 mm.
  void SetGap(double gap) { _Gap = gap; }
  // Edges that are too short to be meant; their ends become one corner.
  void TakeOut(const ZavListPtrZavEdge& edges) { _ShortEdges = edges; }
  // One or several faces; the direction of the surface does not matter.
  void Append(const ZavListPtrZavFace& pieces, ZavSurface* surface) { _Renewals.push_back({pieces, surface}); }
  // Faces of the result that stay in pieces, as they would make no sound face together.
  const ZavListPtrZavFace& GetLeftInPieces() const { return _Left; }

 protected:
  ZavBody* Compute() override;

 private:
  struct Renewal {
    ZavListPtrZavFace pieces;
    ZavSurface* surface;
  };
  ZavBody* _Body;
  std::vector<Renewal> _Renewals;
  ZavListPtrZavEdge _ShortEdges;
  ZavListPtrZavFace _Left;
  double _Distance = 0.1, _Angle = 0.0035, _Gap = 0.1;
};

inline std::unique_ptr<ZavTopRenewFaces> ZavCreateRenewFacesOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopRenewFaces>(factory, data, body);
}
