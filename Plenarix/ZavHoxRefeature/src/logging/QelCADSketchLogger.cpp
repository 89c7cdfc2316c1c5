/*
 * Writes sketches and point sequences as OBJ text: vertices with a colour, joined by line
 * elements. Each segment is sampled into 2D points with their colours, lifted into space through
 * the sketch's plane and chained by WriteLines. One static QelCADObjOutput serves the exports that
 * create a file, which goes from its Open to its Close.
 */
#include "QelCADSketchLogger.h"

#include <algorithm>

#include "QelCADSketch.h"
#include "QelCADSketchArc.h"
#include "QelCADSketchCircle.h"
#include "QelCADSketchSpline.h"
#include "QelSketchGeometry.h"
#include "VopLoggerInterface.h"

namespace {

constexpr int ArcSamples = 20, CircleSamples = 50;
constexpr const char *RealPoint = "  0 255   0", *ArcPoint = "255   0 255", *CirclePoint = "255   0   0",
                     *SplinePoint = "  0   0 255";

// The points of a segment, and the colour of those between the first and the last one.
struct Samples {
  std::vector<Eigen::Vector2d> points;
  const char *endColor = RealPoint, *innerColor = RealPoint;
};

Samples SampleArc(const QelCADSketchArc& arc) {
  const Eigen::Vector2d center = arc.getCenterAndRadius().first, start = arc.getStartPoint();
  const double sweep = arc.isClockWise() ? -arc.getAbsoluteAngleRange() : arc.getAbsoluteAngleRange();
  Samples samples{{start}, RealPoint, ArcPoint};
  // Steps of sweep / 21 between the exact start and end: an arc of 21 degrees gets inner points at
  // 1 to 20 degrees, 22 points in all.
  for (int i = 1; i <= ArcSamples; ++i)
    samples.points.push_back(center + QelRotate(start - center, i * sweep / (ArcSamples + 1)));
  samples.points.push_back(arc.getEndPoint());
  return samples;
}

Samples SampleCircle(const QelCADSketchCircle& circle) {
  Samples samples{{}, CirclePoint, CirclePoint};
  for (int i = 0; i < CircleSamples; ++i)
    samples.points.push_back(circle.getOrigin() +
                             QelRotate({circle.getRadius(), 0}, 2 * std::numbers::pi * i / CircleSamples));
  // Repeats the first point, so 50 samples become 51 and the polyline closes.
  samples.points.push_back(samples.points.front());
  return samples;
}

Samples Sample(const QelCADSketchSegment& segment) {
  if (const auto* arc = dynamic_cast<const QelCADSketchArc*>(&segment)) return SampleArc(*arc);
  if (const auto* circle = dynamic_cast<const QelCADSketchCircle*>(&segment)) return SampleCircle(*circle);
  if (dynamic_cast<const QelCADSketchSpline*>(&segment)) return {segment.getPoints(), RealPoint, SplinePoint};
  return {segment.getPoints()};
}

// OBJ counts vertices from 1 over the whole file, and index is how many came before: index 5 with
// 3 points gives "l 6 7" and "l 7 8". Fewer than two points give no line.
void WriteLines(std::ofstream& file, std::size_t index, std::size_t points) {
  for (std::size_t i = 1; i < points; ++i) file << "l " << index + i << " " << index + i + 1 << "\n";
}

}  // namespace

std::atomic<unsigned> QelCADSketchLogger::unnamedSketchCounter = 0;

QelCADObjOutput& QelCADSketchLogger::Output() {
  static QelCADObjOutput output("sketch_logging", "sketch_");
  return output;
}

void QelCADSketchLogger::exportToObj(const QelCADSketch& sketch, const std::string& name, int verbosity) {
  if (!VopLoggerInterface::checkVerbosity(verbosity)) return;
  const std::filesystem::path path = getFullPath(name);
  std::ofstream file = Output().Open(path);
  exportSketchSegmentsToObj(sketch, file, 0, verbosity, true);
  Output().Close(file, path, "sketch", verbosity);
}

void QelCADSketchLogger::exportToObj(const QelCADSketch& sketch, int id, int verbosity) {
  // A negative id takes the next value of the atomic counter, so threads exporting at the same
  // time do not draw the same number.
  const std::string number = std::to_string(id < 0 ? ++unnamedSketchCounter : id);
  // An empty directory is replaced for this one export and set back to empty afterwards.
  const bool hasDirectory = !Output().directory.empty();
  if (!hasDirectory) resetOutputDirectory();
  exportToObj(sketch, (getPrefix().empty() ? "sketch_" : "") + number, verbosity);
  if (!hasDirectory) setOutputDirectory({});
}

// Returns the index raised by the number of vertices written, which a caller can pass on to append
// another sketch to the same file.
std::size_t QelCADSketchLogger::exportSketchSegmentsToObj(const QelCADSketch& sketch, std::ofstream& file,
                                                          std::size_t index, int, bool colors) {
  for (const auto& segment : sketch.getSegments()) {
    const Samples samples = Sample(*segment);
    const std::size_t size = samples.points.size();
    for (std::size_t i = 0; i < size; ++i) {
      const Eigen::Vector3d point = sketch.getPlane()->unprojectPoint(samples.points[i]);
      const char* color = i == 0 || i + 1 == size ? samples.endColor : samples.innerColor;
      file << "v " << point.x() << " " << point.y() << " " << point.z() << " " << (colors ? color : "") << "\n";
    }
    WriteLines(file, index, size);
    file << "\n";
    index += size;
  }
  return index;
}

void QelCADSketchLogger::exportParamPointsSequenceToObj(
    const std::map<unsigned, std::pair<double, Eigen::Vector2d>>& parameters,
    const std::vector<Eigen::Vector3d>& points, const std::string& name, int verbosity) {
  if (!VopLoggerInterface::checkVerbosity(verbosity)) return;
  std::vector<std::pair<double, unsigned>> ordered;
  for (const auto& [i, parameter] : parameters) ordered.emplace_back(parameter.first, i);
  // Sorts by parameter, and by point index where parameters are equal.
  std::sort(ordered.begin(), ordered.end());

  const std::filesystem::path path = getFullPath(name);
  std::ofstream file = Output().Open(path);
  for (const auto& [parameter, i] : ordered) {
    // The map's key is the position in points; at() throws when it lies outside.
    const Eigen::Vector3d& point = points.at(i);
    // Runs from 0 at the smallest parameter to 1 at the largest and shades the points from blue to
    // red: parameters 2, 3 and 6 give 0, 0.25 and 1.
    const double share = (parameter - ordered.front().first) / (ordered.back().first - ordered.front().first);
    file << "v " << point.x() << " " << point.y() << " " << point.z() << " " << share << " 0 " << 1 - share << "\n";
  }
  WriteLines(file, 0, ordered.size());
  Output().Close(file, path, "Parameterization points sequence", verbosity);
}
