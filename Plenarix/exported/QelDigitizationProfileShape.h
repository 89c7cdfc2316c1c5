#pragma once
#include <tuple>

#include "QelCADProfileSurface.h"
#include "QelDigitizationProfile.h"
#include "QelOctree.h"

// A feature that a body may have been built with: what the extrusions and revolutions among the candidates have in
// common. Answers where points of the body's mesh lie with respect to it. Distances and tolerances are lengths; the
// profile shall be a QelDigitizationProfile.
class QelDigitizationProfileShape {
 public:
  enum ActionType { Add = 0, Remove = 1, Surface = 2 };  // adds or removes material, or only cuts

  virtual ~QelDigitizationProfileShape() = default;

  ActionType getActionType() const;
  void setActionType(ActionType type);
  virtual QelCADProfileSurface& getCADProfileSurface() = 0;  // the same object as a feature
  virtual const QelCADProfileSurface& getCADProfileSurface() const = 0;
  static std::shared_ptr<QelCADProfileSurface> getCADProfileSurface(
      const std::shared_ptr<QelDigitizationProfileShape>& shape);
  std::shared_ptr<QelDigitizationProfile> getDigitizationProfile() const;  // null when the profile is of another kind
  void setDigitizationProfile(std::shared_ptr<QelDigitizationProfile> profile);

  // Lower and upper limit: heights along the direction, or angles in radians about the axis.
  virtual std::pair<double, double> getLimitValues() const = 0;
  virtual void setLimitValues(double lower, double upper) = 0;

  // Mesh faces that the lower (inf) and upper (sup) limits run up to, and those that support the sketch there.
  const std::vector<unsigned>& getInfUpToFaces() const { return _InfUpToFaces; }
  const std::vector<unsigned>& getSupUpToFaces() const { return _SupUpToFaces; }
  const std::vector<unsigned>& getInfSketchSupportFaces() const { return _InfSketchSupportFaces; }
  const std::vector<unsigned>& getSupSketchSupportFaces() const { return _SupSketchSupportFaces; }
  void setInfUpToFaces(std::vector<unsigned> faces) { _InfUpToFaces = std::move(faces); }
  void setSupUpToFaces(std::vector<unsigned> faces) { _SupUpToFaces = std::move(faces); }
  void setInfSketchSupportFaces(std::vector<unsigned> faces) { _InfSketchSupportFaces = std::move(faces); }
  void setSupSketchSupportFaces(std::vector<unsigned> faces) { _SupSketchSupportFaces = std::move(faces); }

  bool containsPoint(const Eigen::Vector3d& point, double tolerance) const;  // in its solid
  bool coversPoint(const Eigen::Vector3d& point, double tolerance) const;    // on its lateral surface
  // And the normal agrees with that of the surface.
  bool coversPoint(const Eigen::Vector3d& point, const Eigen::Vector3d& normal, double tolerance) const;
  // On the cap out of which the normal points.
  bool isLimitFace(const Eigen::Vector3d& point, const Eigen::Vector3d& normal, double tolerance) const;
  // Covers and contains with the strict tolerance, then with the tolerances of their own, at the cost of one question.
  std::tuple<bool, bool, bool, bool> coversOrContainsPoint(const Eigen::Vector3d& point, double strictTolerance,
                                                           double coverTolerance, double containTolerance) const;

  // Around the solid, a revolution taken as a full turn. A candidate that only cuts reaches as far as the mesh.
  virtual QelOctree::OrientedBoundingBox computeBoundingBox(double margin) const = 0;
  QelOctree::OrientedBoundingBox computeBoundingBox(const QelOctree::AxisAlignedBoundingBox& meshBox,
                                                    double margin) const;

  void addProfileShapeAttributesToJson(ZavJexJsonObject& json) const;
  // Appends the face lists. Bad input throws std::runtime_error and changes nothing.
  void importFromJson(const ZavJexJsonParser& json);

 protected:
  static constexpr double _minNormalOrientationCos = 0.4;  // from here on a normal points along a direction

  QelDigitizationProfileShape() = default;
  QelDigitizationProfileShape(const QelDigitizationProfileShape&) = default;
  QelDigitizationProfileShape& operator=(const QelDigitizationProfileShape&) = default;

  virtual bool admitsPointBetweenLimits(const Eigen::Vector3d& point, double tolerance) const = 0;
  // To the limit that the normal faces; the largest double when it faces none.
  virtual double distanceToLimits(const Eigen::Vector3d& point, const Eigen::Vector3d& normal) const = 0;
  virtual Eigen::Vector2d projectPointToProfilePlane(const Eigen::Vector3d& point) const = 0;
  // The profile that counts at the height or angle of the point: the same everywhere, unless a kind of candidate says
  // else.
  virtual std::shared_ptr<QelDigitizationProfile> projectProfileToPointGuideParameter(
      std::shared_ptr<QelDigitizationProfile> profile, const Eigen::Vector3d& point) const {
    return profile;
  }
  // The profile again as a QelDigitizationProfile, from a document in which it was read as a plain sketch.
  void readDigitizationProfile(const ZavJexJsonParser& json);

 private:
  std::shared_ptr<QelDigitizationProfile> profileAt(const Eigen::Vector3d& point) const {
    return projectProfileToPointGuideParameter(getDigitizationProfile(), point);
  }
  bool isReversed() const { return getActionType() != Add; }

  std::vector<unsigned> _InfUpToFaces, _SupUpToFaces, _InfSketchSupportFaces, _SupSketchSupportFaces;
};

using QelCandidateList = std::vector<std::shared_ptr<QelDigitizationProfileShape>>;
