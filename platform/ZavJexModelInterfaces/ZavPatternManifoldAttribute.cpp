/*
 * Computes where the instances of a pattern lie, recognises full circles and grids among them, and
 * records the pattern. A place stored for an instance wins over the one that follows from the
 * step; GetRowLength finds the first instance that leaves the repeated step, and GetGrid builds on
 * that to test for regular rows. Read follows the order of Write and scales lengths on the way.
 */
#include "ZavPatternManifoldAttribute.h"

#include <cmath>
#include <numbers>

#include "ZavBody.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavLiveBody.h"
#include "ZavOperatorRecord.h"

using Specification = ZavPatternManifoldSpecificationAttribute;

Specification::ZavPatternManifoldSpecificationAttribute(short count, const ZavMathVector& step, int buildingType)
    : _Type(Translation), _BuildingType(buildingType), _Count(count), _Step(step) {}
Specification::ZavPatternManifoldSpecificationAttribute(short count, double angle, const ZavMathLine& axis,
                                                        int buildingType)
    : _Type(Rotation), _BuildingType(buildingType), _Count(count), _Step(axis, angle), _Angle(angle), _Axis(axis) {}
Specification::ZavPatternManifoldSpecificationAttribute(short count, const ZavMathTransformation& step,
                                                        int buildingType)
    : _Type(General), _BuildingType(buildingType), _Count(count), _Step(step) {}

// Translations and rotations are multiplied out directly, so rounding does not build up; a general
// step is applied again and again. Instance 0 is the identity unless it has a stored place, and
// instance 3 of a general pattern is the step applied three times.
ZavMathTransformation Specification::GetInstanceTransformation(short instance) const {
  if (const auto found = _Places.find(instance); found != _Places.end()) return found->second;
  if (_Type == Translation) return ZavMathTransformation(_Step.GetTranslation() * instance);
  if (_Type == Rotation) return ZavMathTransformation(_Axis, _Angle * instance);
  ZavMathTransformation place;
  for (short i = 0; i < instance; ++i) place = _Step * place;
  return place;
}

bool Specification::IsFullCircle() const {
  constexpr double FullTurn = 2 * std::numbers::pi;
  // The count is multiplied by the angle from one instance to the next, so the last one stops a
  // step short of the first: 6 instances at 60 degrees make a full circle, 5 do not. The outer abs
  // allows for rounding, the inner one for turning backwards.
  return _Type == Rotation && std::abs(std::abs(_Angle) * _Count - FullTurn) < 1e-6;
}

// inRow is the step applied i times. If 6 instances have stored places that leave this path from
// instance 3 on, the result is 3; if none leaves it, the result is the whole count.
short Specification::GetRowLength() const {
  ZavMathTransformation inRow;
  for (short i = 0; i < _Count; ++i, inRow = _Step * inRow)
    if (!GetInstanceTransformation(i).IsSameAs(inRow)) return i;
  return _Count;
}

std::optional<Specification::Grid> Specification::GetGrid() const {
  const short length = GetRowLength();
  // One instance gives no direction in the row, and a row as long as the pattern leaves no second
  // row to measure.
  if (_Type != General || length < 2 || length >= _Count) return {};
  const Grid grid{length, _Step.GetTranslation(), GetInstanceTransformation(length).GetTranslation()};
  constexpr double Aside = 1e-6;  // else it would be one row with a gap
  // The length of the vector product is the product of both lengths times the sine of the angle
  // between them, so the bound is on the angle and does not depend on the size of the grid.
  if ((grid.inRow ^ grid.toNextRow).Norm() < Aside * grid.inRow.Norm() * grid.toNextRow.Norm()) return {};
  for (short i = 0; i < _Count; ++i) {
    const ZavMathVector way = grid.inRow * (i % length) + grid.toNextRow * (i / length);
    // With rows of 3, instance 4 must lie at one step in the row plus one to the next row. Turned
    // instances fail too, as the comparison is with a pure translation. The last row may be
    // incomplete.
    if (!GetInstanceTransformation(i).IsSameAs(ZavMathTransformation(way))) return {};
  }
  return grid;
}

int Specification::GetInstanceActivationStatus(short instance) const {
  const auto found = _Activation.find(instance);
  return found == _Activation.end() ? Active : found->second;
}

void Specification::Write(ZavMathStream& stream) const {
  stream.WriteLong(_Type, "Type");
  stream.WriteLong(_BuildingType, "BuildingType");
  stream.WriteLong(_ExplicitType, "ExplicitType");
  stream.WriteShort(_Count, "Instances");
  stream.Write(_Step, "Step");
  stream.WriteDouble(_Angle, "Angle");
  stream.Write(_Axis, "Axis");
  stream.WriteLong(static_cast<int>(_Activation.size()), "Inactive");
  for (const auto& [instance, status] : _Activation) stream.WriteShort(instance), stream.WriteLong(status);
  stream.WriteLong(static_cast<int>(_Places.size()), "Places");
  for (const auto& [instance, place] : _Places) stream.WriteShort(instance), stream.Write(place);
  stream.WriteObject(_Reference ? _Reference->GetBody() : nullptr, "Reference");
}

void Specification::Read(ZavMathStream& stream, const ZavGeoFactory& factory) {
  ZavOperatorRecord scaled(stream, factory, factory.GetKernel().readScale);
  stream.ReadLong(_Type, "Type");
  stream.ReadLong(_BuildingType, "BuildingType");
  stream.ReadLong(_ExplicitType, "ExplicitType");
  stream.ReadShort(_Count, "Instances");
  scaled.Move(_Step, "Step");
  stream.ReadDouble(_Angle, "Angle");
  stream.Read(_Axis, "Axis");
  // Only the origin of the axis is scaled, since the direction has no length: with scale 0.001 an
  // origin at x = 10 moves to x = 0.01. The angle above stays as read.
  _Axis.SetOrigin(ZavMathTransformation(ZavMathPoint(), scaled.GetScale()) * _Axis.GetOrigin());
  for (int left = stream.ReadCount("Inactive"); left > 0; --left) {
    short instance = 0;
    std::int32_t status = Active;
    stream.ReadShort(instance), stream.ReadLong(status);
    _Activation[instance] = status;
  }
  for (int left = stream.ReadCount("Places"); left > 0; --left) {
    short instance = 0;
    // The comma makes sure that the number is read before it selects the entry.
    stream.ReadShort(instance), scaled.Move(_Places[instance]);
  }
  _Reference = ZavLiveBody::GetLiveBody(stream.ReadObject<ZavBody>(factory, "Reference"));
}

void ZavPatternManifoldAttribute::Write(ZavMathStream& stream) const {
  stream.WriteShort(_Instance, "Instance");
}
void ZavPatternManifoldAttribute::Read(ZavMathStream& stream, const ZavGeoFactory&) {
  stream.ReadShort(_Instance, "Instance");
}

void ZavPatternReferenceManifoldAttribute::Write(ZavMathStream& stream) const {
  stream.WriteObject(_Reference, "Reference");
}
void ZavPatternReferenceManifoldAttribute::Read(ZavMathStream& stream, const ZavGeoFactory& factory) {
  _Reference = stream.ReadObject<ZavCellManifold>(factory, "Reference");
}
