#pragma once
#include <memory>
#include <vector>

#include "ZavBody.h"
#include "ZavFormRecognition.h"
#include "ZavMathPlane.h"

class ZavSoftwareConfiguration;

// Tells along which directions a body was built, and what mirrors it onto itself.
class ZavBodyAnalyzer {
 public:
  explicit ZavBodyAnalyzer(const ZavListPtrZavBody& bodies) : _Bodies(bodies) {}
  void SetRecognition(std::shared_ptr<ZavFormRecognition> recognition) { _Recognition = std::move(recognition); }

  // Directions with two faces or more that run along them, the largest area of such faces first; each with its faces.
  // Last, the direction of the block that the body was cut from, if it is none of them.
  struct PilotDirection {
    ZavMathDirection direction;
    ZavListPtrZavFace faces;
  };
  std::vector<PilotDirection> GetPilotDirections() const;
  // Of the first body. Of one that looks the same in many directions around an axis only some are named.
  std::vector<ZavMathPlane> GetSymmetryPlanes() const;

 private:
  ZavListPtrZavBody _Bodies;
  std::shared_ptr<ZavFormRecognition> _Recognition;  // of the only body; found anew without it
};

// Null without factory or bodies.
std::unique_ptr<ZavBodyAnalyzer> ZavCreateBodyAnalyzer(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration,
                                                       const ZavListPtrZavBody& bodies);
