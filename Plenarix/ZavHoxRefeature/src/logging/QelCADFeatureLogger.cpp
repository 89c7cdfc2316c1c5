/*
 * Writes extrudes and revolves as OBJ files. A clone of the profile is moved or turned to
 * successive places and written at each, and faces then join pairs of these copies by their number
 * in the file. This relies on each copy having as many vertices as the first, written one after
 * another. A split is exported through its surface.
 */
#include "QelCADFeatureLogger.h"

#include <Eigen/Geometry>
#include <numbers>

#include "QelCADExtrude.h"
#include "QelCADRevolve.h"
#include "QelCADSketch.h"
#include "QelCADSketchLogger.h"
#include "QelCADSplit.h"
#include "VopLoggerInterface.h"

namespace {

// A profile that is written again and again, each time in another plane.
class Copies {
 public:
  Copies(const QelCADSketch& profile, std::ofstream& file, int verbosity)
      : _Sketch(profile.clone()), _File(file), _Verbosity(verbosity) {
    // The profile in its own plane becomes copy 0 and gives the vertex count per copy.
    _PerCopy = Write(true);
  }

  std::size_t Write(bool colors = false) {
    const std::size_t before = _Vertices;
    _Vertices = QelCADSketchLogger::exportSketchSegmentsToObj(*_Sketch, _File, _Vertices, _Verbosity, colors);
    return _Vertices - before;
  }
  void MoveBy(const Eigen::Vector3d& shift) {
    const auto [center, first, second] = _Sketch->getPlane()->getPlaneParameters();
    _Sketch->getPlane()->setPlaneParameters(center + shift, first, second);
  }
  void TurnBy(double angle, const Eigen::Vector3d& axis) {
    const auto [center, first, second] = _Sketch->getPlane()->getPlaneParameters();
    _Sketch->getPlane()->setPlaneParameters(center, Eigen::AngleAxisd(angle, axis) * first, second);
  }
  // Quadrilaterals between two copies, numbered from 0 in the order of writing.
  void Join(std::size_t copy, std::size_t other) {
    // OBJ counts vertices from 1. With 4 per copy, the first face between copies 0 and 1 is 1 2 6
    // 5.
    copy *= _PerCopy, other *= _PerCopy;
    for (std::size_t i = 1; i < _PerCopy; ++i)
      _File << "f " << copy + i << " " << copy + i + 1 << " " << other + i + 1 << " " << other + i << "\n";
  }

 private:
  std::shared_ptr<QelCADSketch> _Sketch;
  std::ofstream& _File;
  int _Verbosity;
  std::size_t _Vertices = 0, _PerCopy = 0;
};

}  // namespace

QelCADObjOutput& QelCADFeatureLogger::Output() {
  static QelCADObjOutput output("feature_logging", "feature_");
  return output;
}

void QelCADFeatureLogger::exportToObj(const QelCADFeature_3D& feature, const std::string& name, int verbosity) {
  // Comes before the file is opened, so a muted call leaves none behind.
  if (!VopLoggerInterface::checkVerbosity(verbosity)) return;
  if (const auto* split = dynamic_cast<const QelCADSplit*>(&feature))
    return exportToObj(*split->getSplitSurface(), name, verbosity);
  const auto* extrude = dynamic_cast<const QelCADExtrude*>(&feature);
  const auto* revolve = dynamic_cast<const QelCADRevolve*>(&feature);
  if (!extrude && !revolve) {
    VopLoggerInterface::log_error(verbosity) << "exportToObj cannot export feature: not implemented" << std::endl;
    return;
  }
  const std::filesystem::path path = getFullPath(name);
  std::ofstream file = Output().Open(path);
  extrude ? exportExtrudeToObj(*extrude, file, verbosity) : exportRevolveToObj(*revolve, file, verbosity);
  Output().Close(file, path, "feature", verbosity);
}

void QelCADFeatureLogger::exportExtrudeToObj(const QelCADExtrude& extrude, std::ofstream& file, int verbosity) {
  if (!extrude.getProfile()) return;
  const auto [up, down] = extrude.getExtrudeLengths();
  const Eigen::Vector3d& direction = extrude.getExtrudeDirection();
  Copies copies(*extrude.getProfile(), file, verbosity);
  std::size_t bottom = 0, top = 0, last = 0;
  if (down != 0) {
    copies.MoveBy(-down * direction);
    copies.Write();
    copies.MoveBy(down * direction);
    bottom = ++last;
  }
  if (up != 0) {
    copies.MoveBy(up * direction);
    copies.Write();
    top = ++last;
  }
  // A length of 0 leaves its end at copy 0, the profile itself: 5 up and 0 down join copies 0 and
  // 1, while 5 up and 2 down join copies 1 and 2.
  copies.Join(bottom, top);
}

void QelCADFeatureLogger::exportRevolveToObj(const QelCADRevolve& revolve, std::ofstream& file, int verbosity) {
  using std::numbers::pi;
  constexpr int StepsOfFullTurn = 50;
  if (!revolve.getProfile()) return;
  const auto [forwards, backwards] = revolve.getRevolveAngles();
  const Eigen::Vector3d& axis = revolve.getAxis().second;
  const double total = (forwards + backwards) * pi / 180;
  const double step = std::copysign(2 * pi / StepsOfFullTurn, total);
  // Cuts off the fraction: 90 degrees at 7.2 per step give 12.5, hence 12 steps, and 3.6 degrees
  // remain for the last copy. Step and total share their sign, so the count is not negative.
  const int steps = static_cast<int>(total / step);

  Copies copies(*revolve.getProfile(), file, verbosity);
  // Starts at the backward end; turning by the total from there leads to the forward one.
  copies.TurnBy(-backwards * pi / 180, axis);
  copies.Write();
  for (int i = 0; i < steps; ++i) {
    copies.TurnBy(step, axis);
    copies.Write();
  }
  copies.TurnBy(total - steps * step, axis);
  copies.Write();
  // Copy 0 is not part of the surface. With 12 steps, copies 1 to 14 are joined by 13 bands.
  for (int band = 1; band <= steps + 1; ++band) copies.Join(band, band + 1);
}
