#pragma once
#include <memory>
#include <optional>
#include <string>

#include "QelDigitizationProfile.h"
#include "ZavMathPlane.h"
#include "ZavTopData.h"

// Makes the sketches of candidates from flat profile wires. What adds material runs counter-clockwise about the normal
// of its plane, what removes it clockwise. A wire that is not one closed and flat profile gives null, and a line in the
// trace.
class ZavRefeatureProfiles {
 public:
  // `sag` is how far a sketch may lie from the wire.
  ZavRefeatureProfiles(ZavGeoFactory* factory, const ZavTopData& data, double sag)
      : _Factory(factory), _TopData(data.GetSoftwareConfiguration()), _Sag(sag) {}

  // The trace begins with the feature.
  std::shared_ptr<QelDigitizationProfile> CreateForExtrude(ZavBody* wire, const ZavMathVector& direction, bool removes,
                                                           const std::string& feature = "");
  // The wire lies in a half-plane that ends at the axis; the first coordinate is the distance from it.
  std::shared_ptr<QelDigitizationProfile> CreateForRevolve(ZavBody* wire, const ZavMathLine& axis, bool removes);

  // An open wire that lies across the direction; the sketch runs as the wire does.
  std::shared_ptr<QelDigitizationProfile> CreateForSplit(ZavBody* wire, const ZavMathVector& direction);

  // A wire that winds about the axis, which is the normal of the sketch.
  std::shared_ptr<QelDigitizationProfile> CreateGuide(ZavBody* wire, const ZavMathLine& axis) {
    return Create(wire, ZavMathPlane(axis.GetOrigin(), axis.GetDirection()), {}, false);
  }

  double GetSag() const { return _Sag; }
  ZavTopData& GetTopData() { return _TopData; }  // without journal

 private:
  // Or with the origin of the plane inside the profile.
  std::shared_ptr<QelDigitizationProfile> Create(ZavBody* wire, const ZavMathPlane& plane, std::optional<bool> removes,
                                                 bool movesInside);

  ZavGeoFactory* _Factory;
  ZavTopData _TopData;
  double _Sag;
};
