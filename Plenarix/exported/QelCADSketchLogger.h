#pragma once
#include <Eigen/Core>
#include <atomic>
#include <map>
#include <utility>
#include <vector>

#include "QelCADObjLogger.h"

class QelCADSketch;

// Writes sketches as OBJ files: green points are the model's own, the others only sample an arc (magenta), a circle
// (red) or a spline (blue). By default "sketch_<name>.obj" in the folder "sketch_logging" for temporary files.
//
//   QelCADSketchLogger::exportToObj(*profile, "profile", 1);
class QelCADSketchLogger : public QelCADObjLogger<QelCADSketchLogger> {
 public:
  static void exportToObj(const QelCADSketch& sketch, const std::string& name, int verbosity);
  static void exportToObj(const QelCADSketch& sketch, int id,
                          int verbosity);  // a negative id takes the next free number

  // Appends to a file that holds `index` vertices, and answers how many it holds then.
  static std::size_t exportSketchSegmentsToObj(const QelCADSketch& sketch, std::ofstream& file, std::size_t index,
                                               int verbosity, bool colors);

  // A polyline through points in the order of their parameters, from blue to red. `parameters` holds, by number of the
  // point, its parameter and its place in a plane; at least two parameters must differ.
  static void exportParamPointsSequenceToObj(const std::map<unsigned, std::pair<double, Eigen::Vector2d>>& parameters,
                                             const std::vector<Eigen::Vector3d>& points, const std::string& name,
                                             int verbosity);

 private:
  friend QelCADObjLogger<QelCADSketchLogger>;
  static QelCADObjOutput& Output();
  static std::atomic<unsigned> unnamedSketchCounter;
};
