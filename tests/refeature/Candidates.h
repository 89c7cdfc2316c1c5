#pragma once
#include "QelCADSketchLine.h"
#include "QelDigitizationExtrude.h"

// A polygon in the plane of x and y, as profile of a candidate.
inline std::shared_ptr<QelDigitizationProfile> Polygon(const std::vector<Eigen::Vector2d>& corners,
                                                       bool closed = true) {
  auto profile = std::make_shared<QelDigitizationProfile>(closed, 0);
  for (std::size_t i = 1; i < corners.size() + closed; ++i)
    profile->addSegment(std::make_shared<QelCADSketchLine>(corners[i - 1], corners[i % corners.size()]));
  return profile;
}

// A rectangle from the plane of x and y up, or down from a height. What removes material runs around it the other way.
inline std::shared_ptr<QelDigitizationExtrude> Extrusion(QelDigitizationProfileShape::ActionType action,
                                                         const Eigen::Vector2d& low, const Eigen::Vector2d& high,
                                                         double bottom, double top) {
  std::vector<Eigen::Vector2d> corners{low, {high.x(), low.y()}, high, {low.x(), high.y()}};
  if (action != QelDigitizationProfileShape::Add) std::reverse(corners.begin(), corners.end());
  auto candidate = std::make_shared<QelDigitizationExtrude>(Polygon(corners), false);
  candidate->setActionType(action);
  candidate->setLimitValues(bottom, top);
  return candidate;
}
