#pragma once
#include "ZavCell.h"
#include "ZavError.h"

// Single vertices.
class ZavfynVertexUtil {
 public:
  // Throws the internal-data error for a missing vertex, whose point a caller could not do without.
  static ZavMathPoint GetMathPoint(const ZavVertex* vertex) {
    if (!vertex || !vertex->IsAlive()) ZAV_THROW(InvalidInternalData);
    return vertex->GetPoint();
  }
};
