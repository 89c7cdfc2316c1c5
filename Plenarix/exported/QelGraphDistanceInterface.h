#pragma once
#include "QelGeometricEdgeInterface.h"
#include "QelGeometricNodeInterface.h"

// How far two neighbours in a clustering graph are from being one. Users define it.
class QelGraphDistanceInterface {
 public:
  virtual ~QelGraphDistanceInterface() = default;

  virtual double computeDistance(const QelGeometricNodeInterface& first, const QelGeometricNodeInterface& second,
                                 const QelGeometricEdgeInterface& edge) const = 0;
  // The same, and the largest double as soon as one of them is locked. Throws std::invalid_argument for a distance that
  // is no number.
  double computeGraphDistance(const QelGeometricNodeInterface& first, const QelGeometricNodeInterface& second,
                              const QelGeometricEdgeInterface& edge) const;
};
