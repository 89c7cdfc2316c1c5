#include "ZavfynAugmentedBody.h"

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavMassProperties.h"
#include "ZavMathBox.h"
#include "ZavTopData.h"

ZavfynAugmentedBody::ZavfynAugmentedBody(ZavBody& body, const ZavSoftwareConfiguration* configuration) : _Body(body) {
  const ZavTopData data(const_cast<ZavSoftwareConfiguration*>(configuration));
  const std::unique_ptr<ZavMassProperties3D> mass = ZavDynCreateMassProperties3D(&data, &body);
  if (!mass) ZAV_THROW(InvalidInternalData);
  ZavMathVector directions[3];
  int isDetermined[3];
  mass->GetInertia().EigenVectors(directions, isDetermined);
  _InertiaAxis = ZavMathAxis(mass->GetCenter(), directions[0], directions[1], directions[2]);
  _Size = body.GetBoundingBox().GetDiagonal();
  _OrientedSize = MeasureAlongInertiaAxes();
  _BodyAxisSystem.origin = mass->GetCenter();
  if (!isDetermined[0] || !isDetermined[1] || !isDetermined[2]) return;
  for (int i = 0; i < 3; ++i) _BodyAxisSystem.directions[i] = OrientedByVertices(directions[i]);
}

double ZavfynAugmentedBody::MeasureAlongInertiaAxes() const {
  ZavMathBox box;
  ZavListPtrZavVertex vertices;
  _Body.GetAllVertices(vertices);
  for (const ZavVertex* vertex : vertices) {
    const ZavMathVector at = vertex->GetPoint() - _InertiaAxis.GetOrigin();
    box.AddInside({at.Dot(_InertiaAxis.GetFirstDirection()), at.Dot(_InertiaAxis.GetSecondDirection()),
                   at.Dot(_InertiaAxis.GetThirdDirection())});
  }
  return box.GetDiagonal();
}

ZavMathVector ZavfynAugmentedBody::OrientedByVertices(const ZavMathVector& direction) const {
  const ZavTolerance& tolerance = *_Body.GetFactory()->GetTolerance();
  struct {
    int count = 0;
    double distance = 0;
    double Mean() const { return count ? distance / count : 0; }
  } ahead, behind;
  ZavListPtrZavVertex vertices;
  _Body.GetAllVertices(vertices);
  for (const ZavVertex* vertex : vertices) {
    const double distance = (vertex->GetPoint() - _InertiaAxis.GetOrigin()).Dot(direction);
    if (tolerance.IsZero(distance)) continue;
    auto& side = distance > 0 ? ahead : behind;
    ++side.count, side.distance += std::abs(distance);
  }
  if (ahead.count != behind.count) return ahead.count > behind.count ? direction : -direction;
  if (tolerance.IsEqual(ahead.Mean(), behind.Mean())) return {};
  return ahead.Mean() > behind.Mean() ? direction : -direction;
}
