/*
 * Stores an edge fillet as a radius and lists of points near its edges, and converts it to and
 * from JSON on top of the fields of QelCADFeature_3D.
 */
#include "QelCADEdgeFillet.h"

#include "QelJsonReading.h"

QelCADEdgeFillet::QelCADEdgeFillet(const ZavJexJsonParser& json) {
  QelCADEdgeFillet::importFromJson(json);
}

ZavJexJsonObject QelCADEdgeFillet::exportToJson() const {
  ZavJexJsonObject json = QelCADFeature_3D::exportToJson();
  QelAddPointLists(json, "points near edges", _PointsNearEdge);
  json.Add("radius", _Radius);
  json.Add("type", "edge fillet");
  return json;
}

void QelCADEdgeFillet::importFromJson(const ZavJexJsonParser& json) {
  PointLists points;
  double radius = 0;
  if (!QelReadPointLists(json, "points near edges", points)) QEL_UNREADABLE("QelCADEdgeFillet : points near edges");
  if (FAILED(json.ReadDouble("radius", radius))) QEL_UNREADABLE("QelCADEdgeFillet : radius");
  // The fillet's own members are set after the base import, so an exception there leaves them as
  // they were.
  QelCADFeature_3D::importFromJson(json);
  _PointsNearEdge = std::move(points);
  _Radius = radius;
}
