/*
 * Gives the distance by which a shape graph sorts its edges, with the largest double for an edge
 * that is locked or touches a locked node.
 */
#include "QelGraphDistanceInterface.h"

#include <cmath>
#include <limits>
#include <stdexcept>

#include "QelErrorMessage.h"

double QelGraphDistanceInterface::computeGraphDistance(const QelGeometricNodeInterface& first,
                                                       const QelGeometricNodeInterface& second,
                                                       const QelGeometricEdgeInterface& edge) const {
  if (first.isLocked() || second.isLocked() || edge.isLocked()) return std::numeric_limits<double>::max();
  const double distance = computeDistance(first, second, edge);
  // NaN has no place in an ordering and would upset the sorted edges.
  if (std::isnan(distance))
    throw std::invalid_argument(formatErrorMessage("The distance is NaN.", __func__, __FILE__, __LINE__));
  return distance;
}
