#pragma once
#include <memory>

#include "QelCADEdgeFillet.h"

// A fillet that the body may have been built with, and the mesh faces that it covers and touches.
class QelDigitizationFillet : public QelCADEdgeFillet {
 public:
  QelDigitizationFillet() : QelCADEdgeFillet({}, 0) {}
  // Covers what both cover, and knows nothing else of them.
  QelDigitizationFillet(const QelDigitizationFillet& first, const QelDigitizationFillet& second)
      : QelDigitizationFillet() {
    _FilletElements = first._FilletElements;
    _FilletElements.insert(_FilletElements.end(), second._FilletElements.begin(), second._FilletElements.end());
  }

  const std::vector<unsigned>& getFilletElements() const { return _FilletElements; }
  const std::vector<unsigned>& getFilletTangentElements() const { return _FilletTangentElements; }
  void setFilletElements(std::vector<unsigned> faces) { _FilletElements = std::move(faces); }
  void setFilletTangentElements(std::vector<unsigned> faces) { _FilletTangentElements = std::move(faces); }

 private:
  std::vector<unsigned> _FilletElements, _FilletTangentElements;
};

using QelFilletList = std::vector<std::shared_ptr<QelDigitizationFillet>>;
