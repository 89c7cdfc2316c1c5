#include "ZavfynAPSweepDirection.h"

#include "ModelRecord.h"
#include "ZavfynAPSweepDirectionQualityData.h"

using Direction = ZavfynAPSweepDirection;

Direction::ZavfynAPSweepDirection(Sides ribbon, Sides start, Sides target)
    : _Ribbon(std::move(ribbon)), _Start(std::move(start)), _Target(std::move(target)) {}
Direction::ZavfynAPSweepDirection(const Direction& other)
    : _Ribbon(other._Ribbon), _Start(other._Start), _Target(other._Target) {
  if (other._Quality) _Quality = std::make_unique<ZavfynAPSweepDirectionQualityData>(*other._Quality);
}
Direction::~ZavfynAPSweepDirection() = default;

ZavListPtrZavFace Direction::FacesOf(const Sides& sides) {
  ZavListPtrZavFace faces;
  for (const ZavListPtrZavFace& side : sides) faces.Append(side);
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
  _Quality = std::make_unique<ZavfynAPSweepDirectionQualityData>();
  return *_Quality;
}

void Direction::Stream(ZavMathStream& stream) const {
  for (const Sides* sides : {&_Ribbon, &_Start, &_Target}) {
    stream.WriteLong(static_cast<std::int32_t>(sides->size()));
    for (const ZavListPtrZavFace& side : *sides) stream.WriteObjects(side);
  }
  stream.WriteBoolean(_Quality != nullptr);
  if (_Quality) _Quality->Stream(stream);
}

std::unique_ptr<Direction> Direction::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory) {
  Sides sides[3];
  for (Sides& each : sides)
    for (int left = stream.ReadCount(); left > 0; --left) each.push_back(ReadCells<ZavFace>(stream, factory));
  auto direction = std::make_unique<Direction>(sides[0], sides[1], sides[2]);
  bool isGraded = false;
  stream.ReadBoolean(isGraded);
  if (isGraded) direction->CreateQualityData().UnStream(stream, factory);
  return direction;
}
