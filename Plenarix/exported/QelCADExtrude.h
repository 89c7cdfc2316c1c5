#pragma once
#include <vector>

#include "QelCADProfileSurface.h"

class ZavCellManifoldHoleNavigatorInterface;

// What lies between two planes beside that of a profile: the first length ahead of it, and the second one behind.
//
//   QelCADExtrude pad(profile, true, {0, 0, 1}, 40, false, 0);
//   pad.setExtrudeLengths(40, 10);  // and 10 the other way
class QelCADExtrude : public QelCADProfileSurface {
 public:
  QelCADExtrude(std::shared_ptr<QelCADSketch> profile, bool solid, bool drafted);  // by 1 along z
  QelCADExtrude(std::shared_ptr<QelCADSketch> profile, bool solid, const Eigen::Vector3d& direction, double firstLength,
                bool drafted, double secondLength);
  QelCADExtrude(std::vector<Eigen::Vector3d> pointsNearDraftedFaces, std::shared_ptr<QelCADSketch> profile, bool solid,
                const Eigen::Vector3d& direction, double firstLength, bool drafted, double secondLength,
                double draftAngleInDegrees);
  explicit QelCADExtrude(const ZavJexJsonParser& json);

  const Eigen::Vector3d& getExtrudeDirection() const { return _Direction; }
  void setExtrudeDirection(const Eigen::Vector3d& direction) { _Direction = direction; }
  std::pair<double, double> getExtrudeLengths() const { return _Lengths; }
  void setExtrudeLengths(double first, double second) { _Lengths = {first, second}; }

  bool getIsDrafted() const { return _Drafted; }
  void setIsDrafted(bool drafted) { _Drafted = drafted; }
  std::vector<Eigen::Vector3d> getPointsNearDraftedFaces() const { return _PointsNearDraftedFaces; }
  void setPointsNearDraftedFaces(std::vector<Eigen::Vector3d> points) { _PointsNearDraftedFaces = std::move(points); }
  double getDraftAngle() const;  // radians
  void setDraftAngle(double radians);
  const Eigen::Vector3d& getNeutralFacePoint() const { return _NeutralFacePoint; }
  void setNeutralFacePoint(const Eigen::Vector3d& point) { _NeutralFacePoint = point; }

  bool isExternalPad() const { return _ExternalPad; }
  void setIsExternalPad(bool externalPad) { _ExternalPad = externalPad; }
  ZavCellManifoldHoleNavigatorInterface* GetHoleNavigatorItf() const { return _HoleNavigator; }  // null unless a hole
  void SetHoleNavigatorItf(ZavCellManifoldHoleNavigatorInterface* navigator) { _HoleNavigator = navigator; }

  // Puts the profile's plane through the point, square to the direction. Every holder of that plane sees the change.
  void buildOrthogonalProjectionPlane(const Eigen::Vector3d& point);

  std::pair<Eigen::Vector3d, Eigen::Vector3d> pickCornerPointAndNormal() const override;
  ZavJexJsonObject exportToJson() const override;
  void importFromJson(const ZavJexJsonParser& json) override;

 private:
  Eigen::Vector3d _Direction{0, 0, 1};
  std::pair<double, double> _Lengths{1, 0};
  bool _Drafted = false;
  std::vector<Eigen::Vector3d> _PointsNearDraftedFaces;
  double _DraftAngle = 0;  // degrees
  Eigen::Vector3d _NeutralFacePoint{0, 0, 0};
  bool _ExternalPad = false;
  ZavCellManifoldHoleNavigatorInterface* _HoleNavigator = nullptr;
};
