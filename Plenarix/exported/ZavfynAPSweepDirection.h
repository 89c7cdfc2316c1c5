#pragma once
#include <memory>
#include <vector>

#include "ZavCell.h"
#include "ZavListVal.h"
#include "ZavfynAPSweepDirectionQualityData.h"

class ZavOperatorRecord;

// One way to mesh a volume: the start faces are meshed first, and their mesh is swept along the ribbon faces to the
// target. Every side is a set of faces that continue each other.
class ZavfynAPSweepDirection {
 public:
  using Sides = std::vector<ZavListPtrZavFace>;

  explicit ZavfynAPSweepDirection(Sides ribbon = {}, Sides start = {}, Sides target = {});
  ZavfynAPSweepDirection(const ZavfynAPSweepDirection& other);
  ~ZavfynAPSweepDirection();

  const Sides& GetRibbonSides() const { return _Ribbon; }
  const Sides& GetStartSides() const { return _Start; }
  const Sides& GetTargetSides() const { return _Target; }
  Sides GetAllSides() const;
  ZavListPtrZavFace GetRibbonFaces() const { return FacesOf(_Ribbon); }
  ZavListPtrZavFace GetStartFaces() const { return FacesOf(_Start); }
  ZavListPtrZavFace GetTargetFaces() const { return FacesOf(_Target); }

  // --- Quality; known once a checker has graded the direction ---------------------------------------------------
  bool GetQualityGrade(double& grade) const;                      // 0 to 1, the best; false when it is not known
  double GetSmallestConstraintSuperEdgeLength() const;            // mm; 0 when it is not known
  int GetQualityReport(ZavListValZavUnicodeString& lines) const;  // 0, or 1 when there is nothing to tell
  const ZavfynAPSweepDirectionQualityData* GetQualityData() const { return _Quality.get(); }
  ZavfynAPSweepDirectionQualityData& CreateQualityData();  // begins anew

  void Exchange(ZavOperatorRecord& record);

 private:
  static ZavListPtrZavFace FacesOf(const Sides& sides);
  Sides _Ribbon, _Start, _Target;
  std::unique_ptr<ZavfynAPSweepDirectionQualityData> _Quality;
};
