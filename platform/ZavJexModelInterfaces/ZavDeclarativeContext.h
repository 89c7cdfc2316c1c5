#pragma once
#include <limits>
#include <numbers>

#include "SharedPtr.h"

class ZavBody;
class ZavGeoFactory;
class ZavSoftwareConfiguration;

// Kinds of parts, by the way they are made. The gaps are kinds without rules of their own.
enum ZavDeclarativeContextIndustry : int {
  ZavIndustry_None = 0,
  ZavIndustry_PowerTrain = 1,
  ZavIndustry_HighTech = 5,
  ZavIndustry_Default = 9,
  ZavIndustry_Casted = 13,
  ZavIndustry_Plastic = 14,
};

// What kind of part a body is, and within which limits its features are recognised and may be edited. Without limits at
// first; callers narrow them. Counted.
class ZavDeclarativeContext : public ZavCounted {
 public:
  struct Range {
    double low, high;
    bool Contains(double value, double tolerance = 0) const {
      return value >= low - tolerance && value <= high + tolerance;
    }
  };

  // Null without configuration. The maker holds one count.
  static ZavDeclarativeContext* ZavCreateDeclarativeContext(int industry, ZavSoftwareConfiguration* configuration,
                                                            ZavGeoFactory* factory);
  // Starts again for another industry, without limits.
  void Init(int industry, ZavSoftwareConfiguration* configuration, ZavGeoFactory* factory = nullptr);
  int GetIndustry() const { return _Industry; }
  static const char* GetContextIndustryName(int industry);  // null for none

  const Range& GetFilletRadius() const { return _FilletRadius; }
  const Range& GetChamferDist() const { return _ChamferDist; }
  const Range& GetChamferAngle() const { return _ChamferAngle; }  // radians
  double GetFilletRadiusMin() const { return _FilletRadius.low; }
  double GetFilletRadiusMax() const { return _FilletRadius.high; }
  void SetFilletRadiusMin(double radius) { _FilletRadius.low = radius; }
  void SetFilletRadiusMax(double radius) { _FilletRadius.high = radius; }
  void SetChamferDistMin(double length) { _ChamferDist.low = length; }
  void SetChamferDistMax(double length) { _ChamferDist.high = length; }
  void SetChamferAngleMin(double angle) { _ChamferAngle.low = angle; }
  void SetChamferAngleMax(double angle) { _ChamferAngle.high = angle; }
  double GetChamferDistMin() const { return _ChamferDist.low; }
  double GetChamferDistMax() const { return _ChamferDist.high; }
  double GetChamferAngleMin() const { return _ChamferAngle.low; }
  double GetChamferAngleMax() const { return _ChamferAngle.high; }

  // Low and high of fillet radius, chamfer distance, chamfer angle, draft angle, wall thickness and logo height.
  static void GetContextIndustryValues(int industry, ZavSoftwareConfiguration* configuration, ZavGeoFactory* factory,
                                       double (&values)[12]);
  // Limits are in millimetres: false for a model of another scale.
  static bool IsScaleCompatible(int industry, ZavSoftwareConfiguration* configuration, const ZavGeoFactory* factory);
  bool IsScaleCompatible(ZavSoftwareConfiguration* configuration) const {
    return IsScaleCompatible(_Industry, configuration, nullptr);
  }
  int IsCompatibleWith(const ZavGeoFactory* factory) const;  // 0 when it is

  // A copied body tells where it is pasted what it was made for.
  static bool HasCopyPasteAttribut(const ZavBody* body);
  int AttachContextForCopy(ZavBody* body, ZavSoftwareConfiguration* configuration) const;  // negative: not done
  // 0 the same kind of part, 1 another one, 2 unknown.
  static int CompareContextBeforePaste(const ZavBody* body, const ZavDeclarativeContext* context);

 private:
  static constexpr Range Lengths{0, std::numeric_limits<double>::infinity()};
  static constexpr Range Angles{0, std::numbers::pi / 2};
  int _Industry = ZavIndustry_None;
  Range _FilletRadius = Lengths, _ChamferDist = Lengths, _ChamferAngle = Angles;
};
