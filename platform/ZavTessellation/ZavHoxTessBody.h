#pragma once
#include <map>
#include <vector>

#include "SharedPtr.h"
#include "ZavMathPoint.h"

class ZavBody;
class ZavEdge;
class ZavSoftwareConfiguration;

// How fine a tessellation is.
class ZavHoxTessellateParam {
 public:
  explicit ZavHoxTessellateParam(double sag = 0.5) : _Sag(sag) {}
  double GetSag() const { return _Sag; }  // largest distance between a chord and the curve
  double GetStep() const { return _Step; }
  void SetStep(double step) {
    _Step = step;
  }  // largest distance between neighbouring points; unless set, the sag decides alone

 private:
  double _Sag, _Step = 1e6;
};

// What a tessellation tells of a body, as profiles see it.
class ZavPJexTessBody : public ZavCounted {
 public:
  // Points from the start to the end of an edge, both included. Null for an edge that is not in the body.
  const std::vector<ZavMathPoint>* GetEdgePoints(const ZavEdge* edge) const;

 protected:
  std::map<const ZavEdge*, std::vector<ZavMathPoint>> _Edges;
};

// The tessellation of a body. Its maker holds it and calls Release in the end.
class ZavHoxTessBody : public ZavPJexTessBody {
 public:
  ZavHoxTessBody(const ZavBody& body, const ZavHoxTessellateParam& parameters);
};

// Null without a body. A body that cannot be tessellated throws.
ZavHoxTessBody* ZavHoxCreateTessBody(const ZavBody* body, ZavSoftwareConfiguration* configuration,
                                     const ZavHoxTessellateParam& parameters);
