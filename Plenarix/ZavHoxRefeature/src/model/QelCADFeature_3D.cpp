/*
 * Holds the solid flag of a 3D feature and converts it to and from JSON, where it is written as 0
 * or 1.
 */
#include "QelCADFeature_3D.h"

#include "QelJsonReading.h"

QelCADFeature_3D::QelCADFeature_3D(const ZavJexJsonParser& json) : _Solid(false) {
  QelCADFeature_3D::importFromJson(json);
}

ZavJexJsonObject QelCADFeature_3D::exportToJson() const {
  ZavJexJsonObject json;
  json.Add("solid", int{_Solid});
  return json;
}

void QelCADFeature_3D::importFromJson(const ZavJexJsonParser& json) {
  const std::optional<bool> solid = QelReadFlag(json, "solid");
  if (!solid) QEL_UNREADABLE("QelCADFeature_3D : solid");
  _Solid = *solid;
}
