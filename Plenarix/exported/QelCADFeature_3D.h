#pragma once
#include "QelCADFeature.h"

// A feature that makes or changes a solid or a surface.
class QelCADFeature_3D : public QelCADFeature {
 public:
  explicit QelCADFeature_3D(bool solid = false) : _Solid(solid) {}
  explicit QelCADFeature_3D(const ZavJexJsonParser& json);

  bool isSolid() const { return _Solid; }
  void isSolid(bool solid) { _Solid = solid; }

  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 private:
  bool _Solid;
};
