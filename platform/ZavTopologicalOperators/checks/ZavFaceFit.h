#pragma once
#include <memory>

#include "ZavBody.h"

// How well the faces of a body meet at its edges.
//
//   double gap = 0, bend = 0;
//   if (ZavFaceFit(body).Measure(*edge, gap, bend)) isSmooth = bend <= ZavSmoothAngle;
class ZavFaceFit {
 public:
  explicit ZavFaceFit(const ZavBody& body);
  ~ZavFaceFit();

  // How far apart both faces of an edge lie there, and by which angle they turn at most. False for edges of one face.
  bool Measure(const ZavEdge& edge, double& gap, double& bend) const;

 private:
  struct Graph;
  std::unique_ptr<const Graph> _Graph;
};
