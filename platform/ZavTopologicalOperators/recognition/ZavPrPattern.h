#pragma once
#include <vector>

#include "ZavBody.h"
#include "ZavMathTransformation.h"

inline namespace kernel {
struct FormFeature;
struct Pattern;
}  // namespace kernel

// Equal holes, pockets, bosses and pads of a plain body that stand in steps: in a row, in several rows, or around an
// axis. Notches, grooves, ribs and teeth, too, where there are three or more.
//
//   for (const ZavPrPattern& pattern : ZavPrPattern::Recognize(*body)) pattern.GetInstances().size();
class ZavPrPattern {
 public:
  enum Kind { Linear, Grid, Circular };
  static std::vector<ZavPrPattern> Recognize(const ZavBody& body);

  Kind GetKind() const { return _Kind; }
  const std::vector<ZavListPtrZavFace>& GetInstances() const { return _Instances; }
  // From the first instance to another one, from 0.
  const ZavMathTransformation& GetPlace(short instance) const { return _Places[instance]; }
  const ZavMathLine& GetAxis() const { return _Axis; }  // of a circular one
  double GetAngle() const { return _Angle; }            // between neighbours there

 private:
  ZavPrPattern(const ZavBody& body, const Pattern& found, const std::vector<FormFeature>& features);

  Kind _Kind = Linear;
  std::vector<ZavListPtrZavFace> _Instances;
  std::vector<ZavMathTransformation> _Places;
  ZavMathLine _Axis;
  double _Angle = 0;
};
