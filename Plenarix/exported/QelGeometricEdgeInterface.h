#pragma once
#include "QelGeometricElement.h"

// An edge of a clustering graph. Users say what merging edges means.
class QelGeometricEdgeInterface : public QelGeometricElement<QelGeometricEdgeInterface> {
 public:
  using QelGeometricElement::QelGeometricElement;
};
