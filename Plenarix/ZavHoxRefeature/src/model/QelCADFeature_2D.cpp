/*
 * Holds the plane a 2D feature may have and converts it to and from JSON.
 */
#include "QelCADFeature_2D.h"

#include "QelJsonReading.h"

QelCADFeature_2D::QelCADFeature_2D(const ZavJexJsonParser& json) : QelCADFeature_2D() {
  QelCADFeature_2D::importFromJson(json);
}

ZavJexJsonObject QelCADFeature_2D::exportToJson() const {
  ZavJexJsonObject json;
  if (_Plane) json.Add("plane", _Plane->exportToJson());
  return json;
}

void QelCADFeature_2D::importFromJson(const ZavJexJsonParser& json) {
  // The plane is optional; without the key the present one stays.
  if (!json.Exist("plane")) return;
  ZavJexJsonParser plane;
  if (FAILED(json.ReadObject("plane", plane))) QEL_UNREADABLE("QelCADFeature_2D : plane");
  _Plane = std::make_shared<QelCADPlane>(plane);
}
