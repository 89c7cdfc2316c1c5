/*
 * Converts a sweep, a profile surface that follows a guide sketch, to JSON and back, and takes its
 * corner point and normal from the profile.
 */
#include "QelCADSimpleSweep.h"

#include "QelCADSketch.h"
#include "QelJsonReading.h"

QelCADSimpleSweep::QelCADSimpleSweep(const ZavJexJsonParser& json) {
  QelCADSimpleSweep::importFromJson(json);
}

std::pair<Eigen::Vector3d, Eigen::Vector3d> QelCADSimpleSweep::pickCornerPointAndNormal() const {
  return getProfile()->pickStartingPointAndNormal();
}

ZavJexJsonObject QelCADSimpleSweep::exportToJson() const {
  ZavJexJsonObject json = QelCADProfileSurface::exportToJson();
  if (_Guide) json.Add("guide", _Guide->exportToJson());
  json.Add("type", "sweep");
  return json;
}

void QelCADSimpleSweep::importFromJson(const ZavJexJsonParser& json) {
  ZavJexJsonParser guideJson;
  if (FAILED(json.ReadObject("guide", guideJson))) QEL_UNREADABLE("QelCADSimpleSweep : guide");
  // The sketch is held in a local until the base class has read its part; an exception before that
  // leaves _Guide unchanged.
  auto guide = std::make_shared<QelCADSketch>(guideJson);
  QelCADProfileSurface::importFromJson(json);
  _Guide = std::move(guide);
}
