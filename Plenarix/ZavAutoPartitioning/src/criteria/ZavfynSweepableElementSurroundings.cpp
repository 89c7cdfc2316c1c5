// Flatness of sweepable elements, how their ends face each other, and what lies in the way of longer ones.

#include <numbers>

#include "ZavGeometricTools.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSweepableElement.h"

// Compares the normals at both ends of each edge, face by face, each with each other, so the work
// grows with the square of their number. A flat band gives 0 for both deviations.
void ZavfynSweepableElementShapeType::Compute() {
  std::vector<ZavMathVector> normals;
  const ZavBody* body = GetSweepableElement().GetBody();
  for (ZavFace* face : GetSweepableElement().GetRibbonFaces()) {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* cell : edges) {
      const ZavCrvLimits limits = cell->GetAsEdge()->GetLimits();
      for (const double end : {limits.GetLow(), limits.GetHigh()}) {
        // The normal is taken on the face at hand, so an edge shared by two faces gives one from
        // each, and a crease between them shows up as a deviation.
        ZavSurParam at;
        if (!cell->GetAsEdge()->GetParamOnFace(face, end, at)) ZAV_THROW(InvalidInternalData);
        normals.push_back(ZavfynModifyFaceUtil::ComputeNormalVsShell(face, body, &at));
      }
    }
  }
  _MaxDeviation = _AverageDeviation = 0;
  ZavMathVector sum;
  for (const ZavMathVector& normal : normals) {
    sum += normal;
    for (const ZavMathVector& other : normals) _MaxDeviation = std::max(_MaxDeviation, normal.GetAngleTo(other));
  }
  // All around a closed band nothing is left of the sum but noise, and no direction is the mean one.
  const bool hasMean = sum.Norm() > 1e-9 * normals.size();
  // Dividing each term makes the sum a mean. Normals at 0 and 90 degrees have their mean direction
  // at 45, so the average is 45 degrees and the greatest deviation 90. Without normals the loop
  // never divides.
  for (const ZavMathVector& normal : normals)
    _AverageDeviation += (hasMean ? normal.GetAngleTo(sum) : std::numbers::pi / 2) / normals.size();
}

// --- Ends -------------------------------------------------------------------------------------------------------

// On both sides of each face.
static bool CanBeOffset(const ZavListPtrZavFace& faces, double distance, const ZavTolerance& tolerance) {
  // Looks as far as twice the distance, capped by the scale: with a scale of 1000000, a distance
  // of 30 is probed to 60 and one of 800 to 1000.
  const double probe = std::min(tolerance.GetScale() / 1000, 2 * distance);
  return std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
    const auto limit = [&](double to) {
      return std::abs(ZavLocalMaxOffset(face->GetSurface(), face->GetInnerParam(), to));
    };
    // The tighter of both sides decides. Only the surroundings of the inner point are probed, not
    // the whole face.
    return !tolerance.IsGreater(distance, std::min(limit(probe), limit(-probe)));
  });
}

void ZavfynSweepableElementNeighbourSimilarity::Compute() {
  const ZavfynSweepableElement& element = GetSweepableElement();
  const ZavListPtrZavFace start = element.GetStartFaces(), target = element.GetTargetFaces();
  const auto meanNormal = [&](const ZavListPtrZavFace& faces) {
    ZavMathVector sum;
    for (ZavFace* face : faces) sum += ZavfynModifyFaceUtil::ComputeNormalVsShell(face, element.GetBody());
    return sum;
  };
  // Both ends must allow an offset by the element's whole oriented diagonal, and their summed
  // normals must be more than 135 degrees apart: 170 passes, 120 does not.
  _AreOpposed = CanBeOffset(start, element.GetOrientedSize(), GetTolerance()) &&
                CanBeOffset(target, element.GetOrientedSize(), GetTolerance()) &&
                meanNormal(start).GetAngleTo(meanNormal(target)) > 3 * std::numbers::pi / 4;
}

// --- The rest of the body ---------------------------------------------------------------------------------------

static double DistanceToNearest(const ZavListPtrZavFace& faces, const ZavMathPoint& from, const ZavMathVector& along,
                                bool onlyAhead = false) {
  // With a direction of length 1 the hits are distances, negative behind the start. Hits at -3 and
  // 5 give 3, or 5 when only those ahead count; no hit gives 0.
  std::vector<double> hits = ZavFindHits({from, along.Normalized()}, faces);
  if (onlyAhead) std::erase_if(hits, [](double hit) { return hit <= ZavGetDefaultTolerance().GetResolution(); });
  const auto isNearer = [](double a, double b) { return std::abs(a) < std::abs(b); };
  return hits.empty() ? 0 : std::abs(*std::min_element(hits.begin(), hits.end(), isNearer));
}

void ZavfynSweepableElementExtrapolationImpact::Compute() {
  const ZavfynSweepableElement& element = GetSweepableElement();
  ZavListPtrZavFace others;
  element.GetBody()->GetAllFaces(others);
  // The element's own faces and its contacts would otherwise be the nearest hits.
  others.Remove(element.GetAllFaces());
  others.Remove(element.GetContactFaces());
  const ZavListPtrZavFace band = element.GetRibbonFaces();
  _Ribbon = DistanceToNearest(others, element.GetCenter(), element.GetAxis().GetThirdDirection());
  _Neighbour = 0;
  const bool isGreatest = GetWeekVersioning("AP_NeighbourImpact", 21, false);  // outwards; else the mean of both ways
  for (ZavFace* face : band) {
    ZavMathVector normal;
    if (isGreatest)
      normal = ZavfynModifyFaceUtil::ComputeNormalVsShell(face, element.GetBody());
    else
      face->EvalNormal(face->GetInnerParam(), normal);
    const double distance = DistanceToNearest(others, face->GetInnerPoint(), normal, isGreatest);
    // Distances 2 and 4 give 4 as the greatest or 3 as the mean. A face whose line hits nothing
    // adds 0 but still counts in the mean.
    _Neighbour = isGreatest ? std::max(_Neighbour, distance) : _Neighbour + distance / band.Size();
  }
}
