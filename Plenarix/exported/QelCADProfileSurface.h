#pragma once
#include <Eigen/Core>
#include <memory>
#include <utility>

#include "QelCADFeature_3D.h"

class QelCADSketch;
class ZavBody;

// What extrusions, revolutions and sweeps have in common: a profile that is moved, and two limits where the movement
// ends. Copies share the profile and the limiting features.
class QelCADProfileSurface : public QelCADFeature_3D {
 public:
  enum LimitingMode {
    Dimension = 0,
    UpToSurface = 1,
    ProfileSupport = 2
  };  // a length or angle; a surface; the profile's own

  struct ProfileSurfaceLimitType {
    ProfileSurfaceLimitType() {}
    LimitingMode mode = Dimension;
    Eigen::Vector3d limitSurfacePoint{0, 0, 0};
    double offset = 0;  // from the limiting surface
    std::shared_ptr<QelCADFeature_3D> limitingFeature;
  };

  QelCADProfileSurface(std::shared_ptr<QelCADSketch> profile, bool solid);

  const std::shared_ptr<QelCADSketch>& getProfile() const { return _Profile; }
  void setProfile(std::shared_ptr<QelCADSketch> profile) { _Profile = std::move(profile); }
  ZavBody* getProfileBody() const;  // of the profile, which must be set
  bool getRemoveVolume() const { return _RemoveVolume; }
  void setRemoveVolume(bool removeVolume) { _RemoveVolume = removeVolume; }  // default: false, adds material

  // Pairs hold the first and the second limit; `first` chooses one of them.
  const std::pair<ProfileSurfaceLimitType, ProfileSurfaceLimitType>& getLimits() const { return _Limits; }
  std::pair<bool, bool> getUpToSurfaceModes() const { return HaveMode(UpToSurface); }
  std::pair<bool, bool> getProfileSupportModes() const { return HaveMode(ProfileSupport); }
  std::pair<std::shared_ptr<QelCADFeature_3D>, std::shared_ptr<QelCADFeature_3D>> getLimitingFeatures() const;
  void setLimitingFeatures(std::shared_ptr<QelCADFeature_3D> firstFeature,
                           std::shared_ptr<QelCADFeature_3D> secondFeature);
  void setLimitingFeature(std::shared_ptr<QelCADFeature_3D> feature, LimitingMode mode, bool first, double offset);
  void setLimitingFeaturePoint(const Eigen::Vector3d& point, bool first) { Limit(first).limitSurfacePoint = point; }
  void setLimitingModeAndOffset(LimitingMode mode, bool first, double offset);

  // A point on the moved end of the profile's first segment, and the direction out of the material there: out of the
  // profile of what adds some, into that of a cut.
  virtual std::pair<Eigen::Vector3d, Eigen::Vector3d> pickCornerPointAndNormal() const = 0;

  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;
  // The extrusion, revolution or sweep that a document describes. Throws std::runtime_error for any other "type".
  static std::shared_ptr<QelCADProfileSurface> getCADProfileSurfaceFromJson(const ZavJexJsonParser& json);

 protected:
  QelCADProfileSurface() = default;  // for constructors that read a document

 private:
  ProfileSurfaceLimitType& Limit(bool first) { return first ? _Limits.first : _Limits.second; }
  std::pair<bool, bool> HaveMode(LimitingMode mode) const {
    return {_Limits.first.mode == mode, _Limits.second.mode == mode};
  }

  std::shared_ptr<QelCADSketch> _Profile;
  bool _RemoveVolume = false;
  std::pair<ProfileSurfaceLimitType, ProfileSurfaceLimitType> _Limits;
};
