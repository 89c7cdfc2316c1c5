/*
 * Gathers faces that turn about the axis of a seed and finds one direction for them all. While the
 * group grows, Accept also sorts the planes next to it into end planes and side planes. Analyse
 * then averages the axes by area, may replace the result by the normal of an end plane, and traces
 * the deviations. ApplyToSpecs offers the direction to the targets and therefore comes last.
 */
#include "ZavRmbPpgA.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ZavCell.h"
#include "ZavHoxOutput.h"
#include "ZavMathConstants.h"
#include "ZavRmbContainer.h"
#include "ZavSpcRmbFac.h"
#include "ZavTopRmbFac.h"

namespace {

// Two axes may be the same line with opposite senses; without the turn they would cancel each
// other in a sum.
ZavMathVector Along(const ZavMathVector& direction, const ZavMathVector& reference) {
  return direction.Dot(reference) < 0 ? -direction : direction;
}

// Directions 179.8 degrees apart thus count as 0.2 apart.
double DegreesBetween(const ZavMathVector& axis, const ZavMathVector& other) {  // 0 to 90: an axis has no sense
  const double angle = axis.GetAngleTo(other) * ZavRadianToDegree;
  return std::min(angle, 180 - angle);
}

// Cuts towards zero instead of rounding: 2.57 gives 2.5.
double Tenths(double value) {
  return std::trunc(10 * value) / 10;
}

unsigned long TagOf(const ZavTopRmbFac* face) {
  return face->GetCell()->GetTag();
}

// Between the radii that cylinders and tori have about their axis.
double LeastDifference(ZavTopRmbFac* face, ZavTopRmbFac* other) {
  // A torus meets a coaxial cylinder at its outer or inner equator: radii of 20 and 5 give 25 and
  // 15, so a cylinder of radius 15 differs by 0. Anything but a cylinder is treated as a torus, so
  // callers must keep cones out.
  const auto radiiOf = [](ZavTopRmbFac* face) -> std::vector<double> {
    if (face->IsCylinder()) return {face->GetRadius()};
    return {face->GetMajorRadius() + face->GetMinorRadius(), face->GetMajorRadius() - face->GetMinorRadius()};
  };
  double least = 1e9;
  for (const double a : radiiOf(face))
    for (const double b : radiiOf(other)) least = std::min(least, std::abs(a - b));
  return least;
}

}  // namespace

ZavRmbPpgA::ZavRmbPpgA(ZavRmbContainer* container, ZavTopRmbFac* seed)
    : ZavRmbPpg(container, ZavRmbContainer::AxisPropagation, seed) {
  // The other faces are measured against the axis of the seed.
  if (!seed->HasAxis()) ThrowInvalidInput();
  seed->SetAxisPropagation(this);
}

// Besides judging faces, this fills the two lists of planes. The propagation offers a face only
// once, so a plane is not listed twice.
bool ZavRmbPpgA::Accept(ZavTopRmbFac* current, ZavTopRmbFac* neighbour) {
  ZavTopRmbFac* seed = GetSeed();
  const double angle = GetSettings().angularTolerance;
  if (neighbour->IsPlane()) {
    // The tolerance is in degrees. A plane whose normal runs along the axis closes an end; the
    // others count as side planes.
    const bool isEnd = DegreesBetween(neighbour->GetPlaneNormal(), seed->GetAxisDirection()) < angle;
    (isEnd ? _EndPlanes : _SidePlanes).Append(neighbour);
    return false;
  }
  if (!neighbour->HasAxis()) return false;
  // Faces on one surface have the same axis, so the tolerances need no test.
  if (neighbour->GetSurface() == current->GetSurface()) return true;
  const ZavMathLine axis = seed->GetAxisLine(), other = neighbour->GetAxisLine();
  // The smaller distance counts, since an origin far along a slightly tilted axis lies well off
  // the other. If the axes cross at the seed's origin at 0.1 degrees and the other origin is 1000
  // away, the distances are about 1.75 and 0, and 0 is taken.
  const double apart = std::min(axis.DistanceTo(other.GetOrigin()), other.DistanceTo(axis.GetOrigin()));
  if (DegreesBetween(axis.GetDirection(), other.GetDirection()) > angle || apart > GetSettings().linearTolerance)
    return false;
  // A difference in radius is only reported; the face joins all the same.
  if ((current->IsCylinder() && neighbour->IsTorus()) || (current->IsTorus() && neighbour->IsCylinder()))
    ReportMismatch(current, neighbour);
  return true;
}

// A torus that runs on from a cylinder, inside or outside, has its radius there.
void ZavRmbPpgA::ReportMismatch(ZavTopRmbFac* current, ZavTopRmbFac* neighbour) const {
  const double difference = LeastDifference(current, neighbour);
  if (difference > GetResolution())
    ZavHoxOutput::GetOut() << "\nDiff de rayons entre F_" << TagOf(current) << " et F_" << TagOf(neighbour) << " = "
                           << difference / GetResolution() << "*Res\n";
}

// Faces that joined leave the groups that they led themselves.
void ZavRmbPpgA::Finish() {
  for (ZavTopRmbFac* face : GetFaces()) {
    ZavRmbPpgA* own = face->GetAxisPropagation();
    // The other group may be left empty by this, and Propagate throws for an empty group, so its
    // caller has to check first.
    if (own && own != this) own->RemoveFace(face);
    face->SetAxisPropagation(this);
  }
  // A single face beside micro faces has no other axis to agree with.
  SetValid(GetSolidFaces().Size() > 1);
}

// --- Analysis ---------------------------------------------------------------------------------------------------

void ZavRmbPpgA::Analyse() {
  RequireValid();
  if (_Analysed) ThrowInvalidInput();
  _Analysed = true;
  const bool isTraced = GetSettings().traceLevel != 0;
  if (isTraced) TraceFaces("PpgA_");
  // The axes come first: the end planes are weighed against the area and direction found here, and
  // the side planes are traced against the final direction.
  AnalyseAxes();
  AnalyseEndPlanes();
  if (!isTraced) return;
  TraceSidePlanes();
  TraceDimensions();
  ZavHoxOutput::GetOut() << "\n ------------------------------------------------------------------------------";
}

// Changes the direction in place; the trace tells by how much it turned. False means that it was
// left alone.
bool ZavRmbPpgA::Snap(ZavMathDirection& direction, const char* trace) const {
  const auto* container = static_cast<const ZavRmbContainer*>(GetContainer());
  const ZavMathDirection before = direction;
  if (!container->SnapToCanonicalDirection(direction)) return false;
  if (GetSettings().traceLevel != 0)
    ZavHoxOutput::GetOut() << "\n     " << trace << before.GetAngleTo(direction) * ZavRadianToDegree << " deg";
  return true;
}

void ZavRmbPpgA::AnalyseAxes() {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  const bool isTraced = GetSettings().traceLevel != 0;
  if (isTraced) out << "\n  -----   Etude axiale/faces ppg ------------------- ";
  const ZavMathLine axis = GetSeed()->GetAxisLine();
  ZavMathVector sum;
  // The area covers micro faces as well, while the direction below is drawn from the others only.
  for (ZavTopRmbFac* face : GetFaces()) _Area += face->GetArea();
  for (ZavTopRmbFac* face : GetSolidFaces()) {
    const ZavMathLine other = face->GetAxisLine();
    // Large faces count for more: with areas of 30 and 10 and axes 0.4 degrees apart, the result
    // lies about 0.1 degrees from the larger face's axis.
    sum += Along(other.GetDirection(), axis.GetDirection()) * face->GetArea();
    if (!isTraced || face == GetSeed()) continue;
    const double angle = DegreesBetween(other.GetDirection(), axis.GetDirection());
    if (angle > 0.01) out << "\n     " << TagOf(face) << " deviation avec VDirRef = " << angle << " deg";
    const auto tell = [&](const char* name, double distance) {
      if (distance > GetResolution())
        out << "\n     " << TagOf(face) << name << Tenths(distance / GetResolution()) << " *Res";
    };
    tell(" dProjCur = ", axis.DistanceTo(other.GetOrigin()));
    tell(" dProjRef = ", other.DistanceTo(axis.GetOrigin()));
  }
  _Direction = sum;
  Snap(_Direction, "Applic des CanDirs - Angle fait entre les 2 directions = ");
}

void ZavRmbPpgA::AnalyseEndPlanes() {
  const ZavRmbSettings& settings = GetSettings();
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  if (settings.traceLevel != 0) {
    out << "\n  -----   Etude axiale/faces planes adj colineaires ------------------- ";
    for (ZavTopRmbFac* plane : _EndPlanes)
      out << "\n     PlanAdjColineaire_" << TagOf(plane) << " d'aire = " << plane->GetArea() << " representant "
          << Tenths(100 * plane->GetArea() / _Area) << "% de l'aire du ppg\n     PlanAdjColineaire_" << TagOf(plane)
          << " deviation avec VDirRef = " << DegreesBetween(plane->GetPlaneNormal(), GetSeed()->GetAxisDirection())
          << " deg";
  }
  if (_EndPlanes.Size() == 2) {
    const double angle = DegreesBetween(_EndPlanes[1]->GetPlaneNormal(), _EndPlanes[2]->GetPlaneNormal());
    if (settings.traceLevel != 0) out << "\n     deviation entre les 2 plans extremites = " << angle << " deg";
    // Both planes are within the angular tolerance of the seed's axis, so they can differ by twice
    // that at most.
    if (angle > 1) AddAnomaly();
  }
  if (!settings.StandsAxesOnPlanes()) return;
  if (ZavTopRmbFac* reference = ChooseReferencePlane()) {
    // The normal may point either way, so it is turned to the sense of the axis before it replaces
    // it; otherwise the direction could flip.
    ZavMathDirection normal = Along(reference->GetPlaneNormal(), _Direction);
    Snap(normal, "Application des CanDirs pour NbPlnA : ");
    _Direction = normal;
  }
}

// The plane at one end that the axis is to stand on: the one with holes, else the larger one, or, for planes smaller
// than the faces between them, the one to which the axis is nearly square already.
ZavTopRmbFac* ZavRmbPpgA::ChooseReferencePlane() const {
  if (_EndPlanes.Size() == 1) return _EndPlanes[1];
  // With no end plane, or more than two, the direction from the axes stands.
  if (_EndPlanes.Size() != 2) return nullptr;
  ZavTopRmbFac *first = _EndPlanes[1], *second = _EndPlanes[2];
  const bool isSimple1 = first->GetNbLoops() == 1, isSimple2 = second->GetNbLoops() == 1;
  if (isSimple1 != isSimple2) return isSimple1 ? second : first;
  // If both have holes, neither is preferred and the direction stays.
  if (!isSimple1) return nullptr;
  // Planes of 50 and 40 with 30 between them make 90 against 60, so the larger is taken. With 60
  // between them, 90 is less than 120 and the angle decides.
  if (first->GetArea() + second->GetArea() > 2 * _Area) return first->GetArea() > second->GetArea() ? first : second;
  return DegreesBetween(first->GetPlaneNormal(), _Direction) < DegreesBetween(second->GetPlaneNormal(), _Direction)
             ? first
             : second;
}

void ZavRmbPpgA::TraceSidePlanes() const {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n  -----   Etude axiale/faces planes adj perpendiculaires ------------------- ";
  for (ZavTopRmbFac* plane : _SidePlanes) {
    // The sense does not matter here, as 89 and 91 degrees are both 1 away from square.
    const double angle = plane->GetPlaneNormal().GetAngleTo(_Direction) * ZavRadianToDegree;
    out << "\n     PlanAdjPerp_" << TagOf(plane) << " d'aire = " << plane->GetArea() << " representant "
        << Tenths(100 * plane->GetArea() / _Area) << "% de l'aire du ppg\n     PlanAdjPerp_" << TagOf(plane)
        << " Angle fait avec l'axe = " << angle << " deg   soit une difference de " << std::abs(angle - 90)
        << " avec 90deg";
  }
}

// Neighbours in the group should have a radius in common.
void ZavRmbPpgA::TraceDimensions() const {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n  -----   Etude dimensionnelle/faces ppg ------------------- ";
  const ZavListPtrZavTopRmbFac faces = GetSolidFaces();
  for (ZavTopRmbFac* face : faces)
    for (ZavTopRmbFac* other : face->GetNeighbours(1)) {
      // Cones have no single radius to compare, and faces on one surface cannot differ. The
      // remaining pairs are met from both sides and can be traced twice.
      if (!faces.Contains(other) || face->IsCone() || other->IsCone() || face->GetSurface() == other->GetSurface())
        continue;
      const double least = LeastDifference(face, other);
      if (least >= GetResolution())
        out << "\n     " << TagOf(face) << " deviation dim avec " << TagOf(other) << " = "
            << Tenths(least / GetResolution()) << " *Res";
    }
}

// Each target receives the area of the whole group as the weight of its candidate, not its own
// area.
void ZavRmbPpgA::ApplyToSpecs() {
  RequireValid();
  if (!_Analysed) ThrowInvalidInput();
  for (ZavSpcRmbFac* target : GetTargets()) target->AddDirectionCandidate(_Area, _Direction);
}
