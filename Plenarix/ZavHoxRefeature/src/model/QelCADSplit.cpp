/*
 * Keeps a split as a profile surface and the side of it to keep, and converts both to JSON and
 * back.
 */
#include "QelCADSplit.h"

#include "QelJsonReading.h"

QelCADSplit::QelCADSplit(std::shared_ptr<QelCADProfileSurface> splitSurface, bool sideToKeep)
    : _SplitSurface(std::move(splitSurface)), _SideToKeep(sideToKeep) {
  ZavListPtrZavFace faces;
  // The split answers for the faces of its surface. The surface must not be null, and the
  // parameter has been moved from by now, so the member is asked.
  _SplitSurface->GetFeatureBrepFaces(faces);
  SetFeatureBrepFaces(faces);
}

QelCADSplit::QelCADSplit(const ZavJexJsonParser& json) {
  QelCADSplit::importFromJson(json);
}

ZavJexJsonObject QelCADSplit::exportToJson() const {
  ZavJexJsonObject json;
  json.Add("split surface", _SplitSurface->exportToJson());
  // A number, 0 or 1, because import reads an integer and takes anything but 0 as true.
  json.Add("sideToKeep", int{_SideToKeep});
  json.Add("type", "split");
  return json;
}

void QelCADSplit::importFromJson(const ZavJexJsonParser& json) {
  ZavJexJsonParser surface;
  if (FAILED(json.ReadObject("split surface", surface))) QEL_UNREADABLE("QelCADSplit : split surface");
  _SplitSurface = QelCADProfileSurface::getCADProfileSurfaceFromJson(surface);
  // Documents of other writers spell the key with a capital.
  int sideToKeep = 0;
  if (FAILED(json.ReadInt("SideToKeep", sideToKeep))) json.ReadInt("sideToKeep", sideToKeep);
  _SideToKeep = sideToKeep != 0;
}
