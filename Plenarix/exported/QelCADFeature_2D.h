#pragma once
#include "QelCADFeature.h"
#include "QelCADPlane.h"

// A feature that lies in a plane. Copies share the plane.
class QelCADFeature_2D : public QelCADFeature {
 public:
  QelCADFeature_2D() : _Plane(std::make_shared<QelCADPlane>()) {}
  explicit QelCADFeature_2D(std::shared_ptr<QelCADPlane> plane) : _Plane(std::move(plane)) {}
  explicit QelCADFeature_2D(const ZavJexJsonParser& json);

  const std::shared_ptr<QelCADPlane>& getPlane() const { return _Plane; }
  void setPlane(std::shared_ptr<QelCADPlane> plane) { _Plane = std::move(plane); }

  ZavJexJsonObject exportToJson() const override;
  void importFromJson(
      const ZavJexJsonParser& json) override;  // without a plane in it, the feature keeps the one it has

 private:
  std::shared_ptr<QelCADPlane> _Plane;
};
