#pragma once
#include "QelCADObjLogger.h"

class QelCADExtrude;
class QelCADFeature_3D;
class QelCADRevolve;

// Writes extrusions and revolutions as OBJ files: copies of the profile joined by quadrilaterals. Of a split, its
// surface; other features are refused with an error in the log. By default "feature_<name>.obj" in the folder
// "feature_logging" for temporary files.
//
//   QelCADFeatureLogger::exportToObj(*pad, "pad", 1);
class QelCADFeatureLogger : public QelCADObjLogger<QelCADFeatureLogger> {
 public:
  static void exportToObj(const QelCADFeature_3D& feature, const std::string& name, int verbosity);

 private:
  friend QelCADObjLogger<QelCADFeatureLogger>;
  static QelCADObjOutput& Output();
  static void exportExtrudeToObj(const QelCADExtrude& extrude, std::ofstream& file, int verbosity);
  static void exportRevolveToObj(const QelCADRevolve& revolve, std::ofstream& file, int verbosity);
};
