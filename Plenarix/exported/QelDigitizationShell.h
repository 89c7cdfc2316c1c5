#pragma once
#include "QelCADShell.h"

// A shell that the body may have been built with.
class QelDigitizationShell : public QelCADShell {
 public:
  QelDigitizationShell(double thickness, const PointLists& pointsNearFaces) : QelCADShell(pointsNearFaces, thickness) {}
};
