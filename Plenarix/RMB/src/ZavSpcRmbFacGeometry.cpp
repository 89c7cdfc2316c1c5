// What the pieces of a face measure, and how it moves to where it was meant to be.
#include <algorithm>
#include <cmath>
#include <utility>

#include "ZavCell.h"
#include "ZavHoxOutput.h"
#include "ZavMathConstants.h"
#include "ZavRmbContainer.h"
#include "ZavSpcRmbFac.h"
#include "ZavTopRmbFac.h"

namespace {

constexpr double WorthATurn = 0.01 * ZavDegreeToRadian;

ZavMathVector Along(const ZavMathVector& direction, const ZavMathVector& reference) {
  return direction.Dot(reference) < 0 ? -direction : direction;
}

// Where three planes meet, given by their normals and distances from the origin; the normals span space.
ZavMathVector Meeting(const ZavMathVector (&n)[3], const double (&d)[3]) {
  return (n[1].Cross(n[2]) * d[0] + n[2].Cross(n[0]) * d[1] + n[0].Cross(n[1]) * d[2]) / n[0].Dot(n[1].Cross(n[2]));
}

}  // namespace

// --- Measured geometry: means over the pieces, by area ----------------------------------------------------------

ZavSpcRmbFac::Geometry ZavSpcRmbFac::Measure() const {
  const ZavListPtrZavTopRmbFac faces = GetMeasuredFaces();
  const auto originOf = [](ZavTopRmbFac* face) {
    return face->HasAxis() ? face->GetAxisLine().GetOrigin() : face->GetCentre();
  };
  double area = 0;
  for (ZavTopRmbFac* face : faces) area += face->GetArea();
  ZavMathVector direction, origin;
  Geometry mean;
  for (ZavTopRmbFac* face : faces) {
    const double share = face->GetArea() / area;
    if (!IsSphere()) direction += Along(face->GetDirection(), _Seed->GetDirection()) * share;
    origin += (originOf(face) - ZavMathPoint()) * share;
    if (IsCylinder() || IsSphere()) mean.radius += face->GetRadius() * share;
    if (IsTorus()) mean.radius += face->GetMajorRadius() * share, mean.minorRadius += face->GetMinorRadius() * share;
  }
  mean.direction = direction;
  mean.origin = ZavMathPoint() + origin;
  return mean;
}

ZavSpcRmbFac::Geometry& ZavSpcRmbFac::Measured() {
  if (!_Geometry) _Geometry = Measure();
  return *_Geometry;
}
ZavMathPlane ZavSpcRmbFac::GetPlane() const {
  return {_Seed->GetCentre(), _Seed->GetPlaneNormal()};
}
const ZavMathDirection& ZavSpcRmbFac::GetAxisDirection() {
  return Measured().direction;
}
const ZavMathPoint& ZavSpcRmbFac::GetOrigin() {
  return Measured().origin;
}
double ZavSpcRmbFac::GetRadius() {
  if (!IsCylinder() && !IsSphere()) ThrowInvalidInput();
  return Measured().radius;
}
double ZavSpcRmbFac::GetMajorRadius() {
  if (!IsTorus()) ThrowInvalidInput();
  return Measured().radius;
}
double ZavSpcRmbFac::GetMinorRadius() {
  if (!IsTorus()) ThrowInvalidInput();
  return Measured().minorRadius;
}

// --- Proposals --------------------------------------------------------------------------------------------------

void ZavSpcRmbFac::AddDirectionCandidate(double weight, const ZavMathDirection& direction) {
  if (IsSphere()) ThrowInvalidInput();
  _Directions.push_back({weight, direction});
}
void ZavSpcRmbFac::AddDimensionCandidate(double weight, double radius, bool binds) {
  if (IsPlane() || IsCone()) ThrowInvalidInput();
  _Dimensions.push_back({weight, {radius, 0, 0}});
  _RadiusBinds = _RadiusBinds || binds;
}

ZavMathVector ZavSpcRmbFac::Mean(const std::vector<Candidate>& candidates, const ZavMathVector* along) {
  ZavMathVector sum;
  double weight = 0;
  for (const Candidate& candidate : candidates) {
    sum += (along ? Along(candidate.value, *along) : candidate.value) * candidate.weight;
    weight += candidate.weight;
  }
  return sum / weight;
}

double ZavSpcRmbFac::GetProposedRadius() {
  if (!_Dimensions.empty()) return Mean(_Dimensions).GetX();
  return IsTorus() ? GetMinorRadius() : GetRadius();
}

// --- Switches ---------------------------------------------------------------------------------------------------

// Small differences do not matter, unless the face has to go along with others.
bool ZavSpcRmbFac::Matters(double difference) const {
  return difference >= GetResolution() || (_RadiusBinds && difference > 0);
}

bool ZavSpcRmbFac::SwitchDirection(const ZavMathDirection& direction) {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  const unsigned long tag = _Seed->GetCell()->GetTag();
  out << "\nSwitchVDir pour SFac_" << tag;
  const ZavMathDirection next = Along(direction, GetAxisDirection());
  const double angle = next.GetAngleTo(GetAxisDirection());
  if (angle <= WorthATurn) return false;
  Measured().direction = next;
  out << "\nSwitchVDir pour SFac_" << tag << " avec diff angle = " << angle * ZavRadianToDegree << " deg";
  return _Switched = true;
}

bool ZavSpcRmbFac::SwitchRadius(double& radius, double next, const char* name) {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  const unsigned long tag = _Seed->GetCell()->GetTag();
  const double difference = std::abs(radius - next);
  out << "\nSwitchDim pour SFac_" << tag;
  if (!Matters(difference)) return false;
  radius = next;
  out << "\nSwitchDim pour SFac_" << tag << " avec diff " << name << " = " << difference / GetResolution() << "xTol";
  return _Switched = true;
}

bool ZavSpcRmbFac::SwitchOrigin(const ZavMathPoint& origin) {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  const unsigned long tag = _Seed->GetCell()->GetTag();
  out << "\nSwitchOrig pour SFac_" << tag;
  const double distance = origin.DistanceTo(GetOrigin());
  Measured().origin = origin;
  if (!Matters(distance)) return false;
  out << "\nSwitchOrig pour SFac_" << tag << " avec dist = " << distance / GetResolution() << "xTol";
  return _Switched = true;
}

bool ZavSpcRmbFac::Switch() {
  if (IsExcluded() || IsPlane() || IsCone() || !_Seed->IsCanonical()) return false;
  const auto* container = static_cast<const ZavRmbContainer*>(GetContainer());
  const bool isAlone = container->GetSettings().adjustMode == ZavRmbAdjustMode_AtOnce || _Level == 0;
  if (isAlone) return !_Directions.empty() && SwitchToCandidates();
  if (_Switched || _Supports.IsEmpty()) ThrowInvalidInput();
  if (IsSphere()) return SwitchAlongAxes();
  const auto nbPlanes =
      std::count_if(_Supports.begin(), _Supports.end(), [](const auto* each) { return each->IsPlane(); });
  // What rests on anything else, or on more, stays: nobody can tell where it was meant to be.
  if (_Supports.Size() != 2 || nbPlanes != (IsCylinder() ? 2 : 1)) return false;
  return IsCylinder() ? SwitchBetweenPlanes() : SwitchOnCylinder();
}

bool ZavSpcRmbFac::SwitchToCandidates() {
  const ZavMathVector axis = GetAxisDirection();
  const bool turned = !_Directions.empty() && SwitchDirection(Mean(_Directions, &axis));
  if (_Dimensions.empty()) return turned;
  Geometry& geometry = Measured();
  return SwitchRadius(IsTorus() ? geometry.minorRadius : geometry.radius, GetProposedRadius(),
                      IsTorus() ? "MinRad" : "Rad") ||
         turned;
}

// A cylinder of that radius that touches two planes, on the sides of them on which its axis lies.
ZavSpcRmbFac::Geometry ZavSpcRmbFac::BetweenPlanes(double radius) {
  Geometry next = Measured();
  ZavMathPlane planes[2];
  for (const int i : {0, 1}) {
    planes[i] = _Supports[i + 1]->GetPlane();
    const double side = planes[i].SignedDistanceTo(next.origin) < 0 ? -1 : 1;
    planes[i].Translate(planes[i].GetNormal() * (side * radius));
  }
  ZavMathLine axis;
  if (planes[0].Intersect(planes[1], axis) != 1) ThrowBadTopology();
  next.direction = Along(axis.GetDirection(), next.direction);
  next.origin = axis.Project(next.origin);
  next.radius = radius;
  return next;
}

// Faces are a little off at most: one that would have to go farther than pieces may lie apart rests on something else.
bool ZavSpcRmbFac::IsFarFrom(const Geometry& next) {
  const double most = 200 * GetResolution();
  return next.origin.DistanceTo(GetOrigin()) > most || std::abs(next.radius - Measured().radius) > most;
}

bool ZavSpcRmbFac::SwitchBetweenPlanes() {
  constexpr double Parallel = 1 * ZavDegreeToRadian;
  if (_Supports[1]->GetPlane().GetNormal().IsParallel(_Supports[2]->GetPlane().GetNormal(), Parallel))
    return SwitchToCandidates();
  const Geometry next = BetweenPlanes(GetProposedRadius());
  if (IsFarFrom(next)) return false;
  const bool resized = SwitchRadius(Measured().radius, next.radius, "Rad");
  const bool turned = SwitchDirection(next.direction);
  const Geometry touching = BetweenPlanes(Measured().radius);
  if (resized || turned) Measured().direction = touching.direction;
  return SwitchOrigin(touching.origin) || resized || turned;
}

// A torus with that tube that runs around a cylinder on a plane.
ZavSpcRmbFac::Geometry ZavSpcRmbFac::OnCylinder(double tube) {
  ZavSpcRmbFac *flat = _Supports[1], *round = _Supports[2];
  if (!flat->IsPlane()) std::swap(flat, round);
  const ZavMathPlane plane = flat->GetPlane();
  const ZavMathDirection axis = round->GetAxisDirection();
  Geometry next = Measured();
  next.direction = Along(Along(plane.GetNormal(), axis) + axis, next.direction);
  const double outer = round->GetRadius() + tube, inner = round->GetRadius() - tube;
  next.radius = std::abs(outer - next.radius) <= std::abs(inner - next.radius) ? outer : inner;
  next.minorRadius = tube;
  // Its centre lies on the cylinder's axis, as high above the plane as the tube is thick.
  ZavMathPlane middle = plane;
  middle.Translate(plane.GetNormal() * (plane.SignedDistanceTo(next.origin) < 0 ? -tube : tube));
  if (!middle.Intersect(ZavMathLine(round->GetOrigin(), axis), next.origin)) ThrowBadTopology();
  return next;
}

bool ZavSpcRmbFac::SwitchOnCylinder() {
  // Around a cylinder that leans, a round only looks like a torus, as none touches both: it stays.
  if (!_Supports[1]->GetAxisDirection().IsParallel(_Supports[2]->GetAxisDirection(), ZavSmoothAngle)) return false;
  if (IsFarFrom(OnCylinder(GetProposedRadius()))) return false;
  Geometry& geometry = Measured();
  bool moved = SwitchRadius(geometry.minorRadius, GetProposedRadius(), "MinRad");
  const Geometry next = OnCylinder(geometry.minorRadius);
  moved = SwitchRadius(geometry.radius, next.radius, "MajRad") || moved;
  moved = SwitchDirection(next.direction) || moved;
  if (moved) geometry.direction = next.direction;
  return SwitchOrigin(next.origin) || moved;
}

// A ball sits where the axes of its fillets meet; along a single one it stays beside its place.
ZavMathPoint ZavSpcRmbFac::MeetingOfAxes() {
  constexpr double Hold = 1e-6;  // keeps the centre where the axes leave it free
  const ZavMathPoint old = Measured().origin;
  // The point with the least sum of squared distances to all axes.
  ZavMathVector rows[3] = {{Hold, 0, 0}, {0, Hold, 0}, {0, 0, Hold}};
  double values[3] = {0, 0, 0};
  for (ZavSpcRmbFac* fillet : _Supports) {
    const ZavMathDirection& axis = fillet->GetAxisDirection();
    const ZavMathVector offset = fillet->GetOrigin() - old, across = offset - axis * axis.Dot(offset);
    for (int i = 0; i < 3; ++i) {
      rows[i] += ZavMathVector(i == 0, i == 1, i == 2) - axis * axis[i];
      values[i] += across[i];
    }
  }
  return old + Meeting(rows, values);
}

bool ZavSpcRmbFac::SwitchAlongAxes() {
  const bool resized = SwitchRadius(Measured().radius, GetProposedRadius(), "Rad");
  return SwitchOrigin(MeetingOfAxes()) || resized;
}
