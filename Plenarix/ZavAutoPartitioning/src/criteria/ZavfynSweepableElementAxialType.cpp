/*
 * Finds the axis that the band of a sweepable element turns around, the least and greatest
 * distance of the band from it, and whether the band is a cylinder, sphere or torus. When the
 * faces share no axis, a mean direction taken from the crossing edges stands in. The axis has to
 * be set before ComputeRadii runs, because the distances are measured from it. The neighbour
 * variant asks only whether the start faces and the target faces are each of revolution.
 */
#include "ZavfynSweepableElementAxialType.h"

#include "RevolutionAxis.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynSweepableElement.h"

using Axial = ZavfynSweepableElementAxialType;

void Axial::Compute() {
  const ZavListPtrZavFace faces = GetSweepableElement().GetRibbonFaces();
  const std::optional<ZavMathAxis> common = FindCommonAxis(faces, GetTolerance(), _IsRevolution);
  // Revolution without an axis contradicts itself, and everything below would rest on it.
  if (_IsRevolution && !common) ZAV_THROW(InvalidInternalData);
  _Kind = None;
  if (!common) {
    ComputeMeanAxis();
    ComputeRadii();
    return;
  }
  _Axis = *common;
  const auto areAll = [&](int kind) {
    return std::all_of(faces.begin(), faces.end(),
                       [&](const ZavFace* face) { return face->GetSurface()->GetCanonicalType() == kind; });
  };
  const auto sphere = std::find_if(faces.begin(), faces.end(), [](const ZavFace* face) {
    return face->GetSurface()->GetCanonicalType() == ZavTypeId_Sphere;
  });
  double major, minor;
  if (sphere != faces.end()) {
    (*sphere)->GetSurface()->GetRadius(_MinRadius);
    _MaxRadius = _MinRadius;
    // Changes only the direction and keeps the centre as origin, so the radii just taken stay
    // valid.
    TurnAxisOfSphere();
  } else if (areAll(ZavTypeId_Torus) && faces[faces.Size()]->GetSurface()->GetTorus(major, minor)) {
    // A tube thicker than its ring would give a negative radius: major 10 and minor 3 give 7 and
    // 13, but major 2 and minor 3 give 0 and 5.
    _MinRadius = std::max(major - minor, 0.0);
    _MaxRadius = major + minor;
  } else {
    ComputeRadii();
  }
  // Coaxial cylinders of radius 5 and 8 keep their axis and radii but stay None, as do mixed
  // faces.
  if (areAll(ZavTypeId_Cylinder) && GetTolerance().IsEqual(_MinRadius, _MaxRadius))
    _Kind = Cylinder;
  else if (areAll(ZavTypeId_Sphere))
    _Kind = Sphere;
  else if (areAll(ZavTypeId_Torus))
    _Kind = Tore;
}

// A sphere turns around any line through its centre: what lies at the ends of the band tells which one is meant.
void Axial::TurnAxisOfSphere() {
  const ZavfynSweepableElement& element = GetSweepableElement();
  ZavMathVector start, target;
  ZavMathPoint unused;
  const auto normalOf = [&](const ZavListPtrZavFace& faces, ZavMathVector& normal) {
    return ZavRiloShapeUtilities::EvalAverageNormal(faces, element.GetBody(), normal, unused);
  };
  // Without a start normal the axis stays as found, and so it does when both normals are parallel,
  // since their cross product has no direction. Start along x and target along y give z.
  if (!normalOf(element.GetStartFaces(), start)) return;
  if (!normalOf(element.GetTargetFaces(), target))
    _Axis = ZavMathAxis(_Axis.GetOrigin(), start);
  else if (!start.IsParallel(target, GetTolerance().GetEpsilonAngle()))
    _Axis = ZavMathAxis(_Axis.GetOrigin(), start.Cross(target));
}

// Along the edges that the band crosses on its way from start to target.
void Axial::ComputeMeanAxis() {
  ZavMathVector sum, reference;
  for (const ZavEdge* edge : GetSweepableElement().GetCrossingEdges()) {
    ZavMathVector chord = edge->GetEndVertex()->GetPoint() - edge->GetStartVertex()->GetPoint();
    // Closed edges have a chord of no length, so the first real chord sets the reference. Chords
    // against it are turned round, or they would cancel: (0,0,2) and (0,0,-3) add up to (0,0,5).
    if (reference.Norm() == 0) reference = chord;
    sum += chord.Dot(reference) < -GetTolerance().GetEpsilonAngle() ? -chord : chord;
  }
  _Axis = ZavMathAxis(GetSweepableElement().GetCenter(), sum);
}

void Axial::ComputeRadii() {
  const ZavMathLine line(_Axis.GetOrigin(), _Axis.GetThirdDirection());
  const ZavListPtrZavVertex vertices = GetSweepableElement().GetRibbonVertices();
  // Starting from a real vertex keeps the minimum from sticking at 0; without vertices both radii
  // are 0.
  _MinRadius = _MaxRadius = vertices.IsEmpty() ? 0 : line.DistanceTo(vertices[1]->GetPoint());
  for (const ZavVertex* vertex : vertices) {
    const double distance = line.DistanceTo(vertex->GetPoint());
    _MinRadius = std::min(_MinRadius, distance);
    _MaxRadius = std::max(_MaxRadius, distance);
  }
}

bool Axial::HasSameAxis(const Axial& other) const {
  constexpr double TenDegrees = 10 * ZavDegreeToRadian;
  // The distance runs from this element's line to the other's origin, so with slightly tilted axes
  // the answer can depend on which one is asked.
  const ZavMathLine line(GetAxis().GetOrigin(), GetAxis().GetThirdDirection());
  return GetAxis().GetThirdDirection().IsParallel(other.GetAxis().GetThirdDirection(), TenDegrees) &&
         line.DistanceTo(other.GetAxis().GetOrigin()) <= GetTolerance().GetResolution();
}

void Axial::Dump(ZavHoxOutput& output) const {
  output << "  #Axial Type\n  - " << (IsRevolution() ? "Revol" : "Not Revol") << "\n  - Axis\n"
         << GetAxis().GetOrigin() << " " << GetAxis().GetThirdDirection() << "\n";
}

void ZavfynSweepableElementNeighbourAxialType::Compute() {
  const auto areOfRevolution = [&](const ZavListPtrZavFace& faces) {
    bool answer;
    FindCommonAxis(faces, GetTolerance(), answer);
    return answer;
  };
  _IsRevolution =
      areOfRevolution(GetSweepableElement().GetStartFaces()) && areOfRevolution(GetSweepableElement().GetTargetFaces());
}
