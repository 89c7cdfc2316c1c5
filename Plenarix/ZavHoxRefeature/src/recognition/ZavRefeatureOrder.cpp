/*
 * Computes an order in which features can be built: the largest adding feature goes to the front
 * as the body, and the adding ones right behind it are sorted so that each touches what is already
 * there, where possible. The features themselves stay in place, as only the indices in places are
 * moved.
 */
#include "ZavRefeatureOrder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "QelDigitizationExtrude.h"
#include "QelDigitizationRevolve.h"
#include "QelWireProfile.h"
#include "ZavMathConstants.h"

namespace {

bool Adds(const std::shared_ptr<QelDigitizationProfileShape>& feature) {
  return feature && feature->getActionType() == QelDigitizationProfileShape::Add;
}

Eigen::AlignedBox3d BoxOf(const QelDigitizationProfileShape& feature) {
  const auto box = QelOctree::getAxisAlignedBoundingBox(feature.computeBoundingBox(ZavResolution));
  return {box.minimum, box.maximum};
}

}  // namespace

// Only the first segment counts, and its sign is dropped, so the result does not depend on which
// way the outline runs.
double ZavVolumeOf(const QelDigitizationProfileShape& feature) {
  const std::vector<Eigen::Vector2d> points = feature.getDigitizationProfile()->getSegments().at(0)->getPoints();
  const auto [lower, upper] = feature.getLimitValues();
  if (dynamic_cast<const QelDigitizationExtrude*>(&feature)) return std::abs(QelTurnOf(points) / 2 * (upper - lower));
  double moment = 0;  // of the area about the axis
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Eigen::Vector2d &a = points[i], &b = points[(i + 1) % points.size()];
    moment += (a.x() * a.x() + a.x() * b.x() + b.x() * b.x()) * (b.y() - a.y()) / 6;
  }
  // Area moment times angle gives the volume. For a rectangle with x from 1 to 2 and height 3 the
  // sides give 6 - 1.5 = 4.5, and a whole turn makes that 9 pi.
  return std::abs(moment * (upper - lower));
}

ZavRefeatureOrder::ZavRefeatureOrder(const QelCandidateList& features) : places(features.size()) {
  std::iota(places.begin(), places.end(), 0);
  std::size_t body = features.size();
  double most = 0;
  // The relative margin keeps the earlier of two equally large features, whatever the rounding.
  for (const std::size_t place : places)
    if (Adds(features[place]))
      if (const double volume = ZavVolumeOf(*features[place]); volume > most * (1 + 1e-6)) most = volume, body = place;
  if (body == features.size()) return;
  // The move is sure if no cut stood before the body, since a cut that came first would now also
  // cut the body.
  isSure = std::all_of(features.begin(), features.begin() + static_cast<std::ptrdiff_t>(body), Adds);
  std::rotate(places.begin(), places.begin() + static_cast<std::ptrdiff_t>(body),
              places.begin() + static_cast<std::ptrdiff_t>(body) + 1);
  // Of several that are added one after the other, next comes one that touches what is there.
  std::vector<Eigen::AlignedBox3d> built;
  // A feature that does not add ends the loop, so none is moved across a cut. With the body 2 in
  // front of 0 and 1, where only 1 touches 2, the order becomes 2, 1, 0.
  for (std::size_t i = 0; i < places.size() && Adds(features[places[i]]); ++i) {
    const auto touches = [&](std::size_t place) {
      const Eigen::AlignedBox3d box = BoxOf(*features[place]);
      return std::any_of(built.begin(), built.end(), [&](const auto& other) { return other.intersects(box); });
    };
    const auto here = places.begin() + static_cast<std::ptrdiff_t>(i);
    const auto end = std::find_if_not(here, places.end(), [&](std::size_t place) { return Adds(features[place]); });
    const auto next = std::find_if(here, end, touches);
    // If none touches, the order stays. That is also so in the first round, when nothing is built
    // yet.
    if (next != end) std::rotate(here, next, next + 1);
    built.push_back(BoxOf(*features[places[i]]));
  }
}
