/*
 * Reads and writes a shell, a 3D feature with a thickness and lists of points near faces, as JSON
 * on top of what its base class stores.
 */
#include "QelCADShell.h"

#include "QelJsonReading.h"

QelCADShell::QelCADShell(const ZavJexJsonParser& json) {
  QelCADShell::importFromJson(json);
}

ZavJexJsonObject QelCADShell::exportToJson() const {
  ZavJexJsonObject json = QelCADFeature_3D::exportToJson();
  QelAddPointLists(json, "points near faces", _PointsNearFace);
  json.Add("thickness", _Thickness);
  json.Add("type", "shell");
  return json;
}

void QelCADShell::importFromJson(const ZavJexJsonParser& json) {
  PointLists points;
  double thickness = 0;
  if (!QelReadPointLists(json, "points near faces", points)) QEL_UNREADABLE("QelCADShell : points near faces");
  if (FAILED(json.ReadDouble("thickness", thickness))) QEL_UNREADABLE("QelCADShell : thickness");
  QelCADFeature_3D::importFromJson(json);
  // Both members are set last, so an exception from the base class leaves them as they were.
  _PointsNearFace = std::move(points);
  _Thickness = thickness;
}
