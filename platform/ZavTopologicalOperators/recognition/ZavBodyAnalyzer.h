#pragma once
#include <memory>
#include <vector>

#include "ZavBody.h"
#include "ZavFormRecognition.h"
#include "ZavMathPlane.h"

class ZavSoftwareConfiguration;

// Tells along which directions the first of some bodies was built, and what mirrors it onto itself.
class ZavBodyAnalyzer {
 public:
  explicit ZavBodyAnalyzer(const ZavListPtrZavBody& bodies) : _Bodies(bodies) {}
  // What is known of the first body already. Default: found anew.
  void SetRecognition(std::shared_ptr<ZavFormRecognition> recognition) { _Recognition = std::move(recognition); }

  // Directions with two faces or more that run along them, the largest area of such faces first; last, that of the
  // block from which the body was cut, if it is none of them: to find that takes long for large bodies. Opposite ones
  // count as one.
  std::vector<ZavMathDirection> GetPilotDirections(bool findsBlock = true) const;
  // Of one that looks the same in many directions around an axis only some are named.
  std::vector<ZavMathPlane> GetSymmetryPlanes() const;

 private:
  ZavListPtrZavBody _Bodies;
  std::shared_ptr<ZavFormRecognition> _Recognition;
};

// Null without factory or bodies.
std::unique_ptr<ZavBodyAnalyzer> ZavCreateBodyAnalyzer(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                                                       const ZavListPtrZavBody& bodies);
