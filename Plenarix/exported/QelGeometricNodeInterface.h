#pragma once
#include "QelGeometricElement.h"

// A node of a clustering graph. Users say what merging nodes means.
class QelGeometricNodeInterface : public QelGeometricElement<QelGeometricNodeInterface> {
 public:
  using QelGeometricElement::QelGeometricElement;
};
