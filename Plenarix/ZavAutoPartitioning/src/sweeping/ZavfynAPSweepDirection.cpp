/*
 * Describes one way to sweep a body by its ribbon, start and target sides, each side being a list
 * of faces. Quality data is optional and owned by the direction: CreateQualityData must run before
 * there is a grade, and until then the getters answer with zero, false or a notice.
 */
#include "ZavfynAPSweepDirection.h"

#include "ZavGeoFactory.h"
#include "ZavOperatorRecord.h"
#include "ZavfynAPSweepDirectionQualityData.h"
#include "ZavfynSweepableElementSide.h"

using Direction = ZavfynAPSweepDirection;

Direction::ZavfynAPSweepDirection(Sides ribbon, Sides start, Sides target)
    : _Ribbon(std::move(ribbon)), _Start(std::move(start)), _Target(std::move(target)) {}
Direction::ZavfynAPSweepDirection(const Direction& other)
    : _Ribbon(other._Ribbon), _Start(other._Start), _Target(other._Target) {
  // The quality data has a single owner, so a copy gets its own and later changes to one do not
  // reach the other.
  if (other._Quality) _Quality = std::make_unique<ZavfynAPSweepDirectionQualityData>(*other._Quality);
}
Direction::~ZavfynAPSweepDirection() = default;

ZavListPtrZavFace Direction::FacesOf(const Sides& sides) {
  ZavListPtrZavFace faces;
  for (const ZavListPtrZavFace& side : sides) faces.Append(side);
  // A face that belongs to several sides is given once.
  faces.RemoveDuplicates();
  return faces;
}

Direction::Sides Direction::GetAllSides() const {
  Sides all = _Ribbon;
  all.insert(all.end(), _Start.begin(), _Start.end());
  all.insert(all.end(), _Target.begin(), _Target.end());
  return all;
}

bool Direction::GetQualityGrade(double& grade) const {
  // The grade is set to 0 even when the answer is false, so callers must check the result to tell
  // a missing grade from a bad one.
  grade = _Quality ? _Quality->qualityGrade : 0;
  return _Quality != nullptr;
}

double Direction::GetSmallestConstraintSuperEdgeLength() const {
  return _Quality ? _Quality->smallestConstraintSuperEdgeLength : 0;
}

int Direction::GetQualityReport(ZavListValZavUnicodeString& lines) const {
  if (_Quality) return _Quality->GetQualityReport(lines), 0;
  lines.Append("Quality data not computed");
  return 1;
}

ZavfynAPSweepDirectionQualityData& Direction::CreateQualityData() {
  // Replaces earlier data, so references from a former call no longer hold.
  _Quality = std::make_unique<ZavfynAPSweepDirectionQualityData>();
  return *_Quality;
}

void Direction::Exchange(ZavOperatorRecord& record) {
  for (Sides* sides : {&_Ribbon, &_Start, &_Target}) {
    // When reading, the count comes from the record, and the resized list offers a slot for each
    // side that follows.
    sides->resize(record.Count(static_cast<int>(sides->size()), ""));
    for (ZavListPtrZavFace& side : *sides) ZavfynSweepableElementSide::Exchange(record, side);
  }
  bool isGraded = _Quality != nullptr;
  record.Flag(isGraded, "");
  // A direction that is being read has no quality data yet, so it is made before its values are
  // filled in.
  if (isGraded && !_Quality) CreateQualityData();
  if (isGraded) _Quality->Exchange(record);
}
