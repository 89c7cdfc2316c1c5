#pragma once
#include <memory>

#include "ZavTopDeformation.h"

class ZavOperatorRecord;
class ZavRiloShapeExtTopOperator;

// What a deformation was asked for; the operator for whole bodies hands it to those of its domains.
struct DeformationSettings {
  static constexpr short Newest = 1;
  std::shared_ptr<const ZavSpaceDeformationTopoMap> map;  // that of a caller stays his
  ZavFDFGeoApplyType geometricalApply = ZavFDFGeoApply_Plain;
  ZavApproxStrategy strategy;
  bool showsProgress = false, warnsOfGaps = false, rigidTogether = false;
  ZavBody* rigidZone = nullptr;

  std::vector<ZavListPtrZavFace> GetRigidZones() const;  // the faces of each domain
  // A map is recorded only when it is one for records.
  void Exchange(ZavOperatorRecord& record);
};

// What the fronts find in both implementations.
struct DeformationSettingsOwner {
  virtual ~DeformationSettingsOwner() = default;
  DeformationSettings settings;
};

// Edges at which faces came apart in the last run of a deformation.
ZavListPtrZavEdge FindOpenEdges(const ZavRiloShapeExtTopOperator& op);
