#pragma once
#include "ZavBody.h"
#include "ZavMathAxis.h"
#include "ZavfynAPAxisSystem.h"

class ZavSoftwareConfiguration;

// A solid with a frame of its own, which turns with it.
class ZavfynAugmentedBody {
 public:
  ZavfynAugmentedBody(ZavBody& body, const ZavSoftwareConfiguration* configuration);

  ZavBody& GetBody() const { return _Body; }
  // Through the centre of gravity, along the principal directions.
  const ZavMathAxis& GetInertiaAxis() const { return _InertiaAxis; }
  // The same directions, each towards the side with more vertices, or else with farther ones. Null where the vertices
  // are symmetrical, and all of them null when equal moments leave one open.
  const ZavfynAPAxisSystem& GetBodyAxisSystem() const { return _BodyAxisSystem; }
  double GetSize() const { return _Size; }                  // diagonal of the box along the main axes
  double GetOrientedSize() const { return _OrientedSize; }  // of its vertices along the inertia axes

 private:
  ZavMathVector OrientedByVertices(const ZavMathVector& direction) const;
  double MeasureAlongInertiaAxes() const;

  ZavBody& _Body;
  ZavMathAxis _InertiaAxis;
  ZavfynAPAxisSystem _BodyAxisSystem;
  double _Size = 0, _OrientedSize = 0;
};
