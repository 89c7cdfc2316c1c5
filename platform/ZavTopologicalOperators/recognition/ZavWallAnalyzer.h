#pragma once
#include <memory>
#include <vector>

#include "ZavBody.h"

// How two faces run on both sides of a wall.
enum class ZavFacePairing {
  None,
  Offset,       // everywhere at one distance: parallel planes, cylinders about one axis
  Draft,        // two planes that lean against each other
  QuasiOffset,  // round ones that bend the same way, but not about the same axis
};

// The walls of a solid: what lies behind its faces, through the material. Remembers what it found.
//
//   ZavWallAnalyzer walls(body);
//   for (const ZavWallAnalyzer::Opposite& wall : walls.GetOppositeFaces(face))
//     if (wall.pairing == ZavFacePairing::Offset) ...
class ZavWallAnalyzer {
 public:
  explicit ZavWallAnalyzer(const ZavBody& body);
  ~ZavWallAnalyzer();

  struct Opposite {
    ZavFace* face;
    double thickness;  // of the wall between them, where it was measured first
    ZavFacePairing pairing;
  };
  const std::vector<Opposite>& GetOppositeFaces(const ZavFace* face);

  // The thickness that most of the surface has, and whether that is little for a body of this size.
  double GetGlobalThickness();
  bool IsThinWalled();

 private:
  struct Kernel;
  std::unique_ptr<Kernel> _Kernel;
};
