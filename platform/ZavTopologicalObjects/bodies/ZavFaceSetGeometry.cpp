/*
 * Answers where faces lie: which share a surface, whether a body is a single plane, where faces
 * look on average and how far they reach along a line. The methods keep no state between calls,
 * and those that fill lists append to them. Averages of points are taken over vectors from the
 * default ZavMathPoint, since points themselves are not summed.
 */
#include "ZavFaceSetGeometry.h"

#include <algorithm>
#include <limits>

#include "CellSets.h"
#include "ZavMathBox.h"

using namespace CellSets;

ZavSurface* ZavFaceSetGeometry::RetrieveUnderlyingSurface(const ZavFace* face) {
  ZavSurface* surface = face ? face->GetSurface() : nullptr;
  return surface ? surface->GetBasicSurface() : nullptr;
}

// Compares the surface that the face itself holds, whereas GroupFacesBySurface compares the basic
// surfaces beneath.
void ZavFaceSetGeometry::GetFacesFromSurface(const ZavSurface* surface, const ZavBody* body, ZavListPtrZavFace& faces) {
  if (!surface || !body) return;
  ZavListPtrZavFace all;
  body->GetAllFaces(all);
  Appender<ZavFace> append(faces);
  for (ZavFace* face : all)
    if (face->GetSurface() && face->GetSurface()->IsSameAs(surface)) append(face);
}

void ZavFaceSetGeometry::GroupFacesBySurface(const ZavListPtrZavFace& faces, std::vector<ZavListPtrZavFace>& groups) {
  // Groups are gathered apart and each starts with a face, so each[1] exists. Groups already in
  // the caller's list are not extended: a second call can add another group for the same surface.
  std::vector<ZavListPtrZavFace> found;
  for (ZavFace* face : faces) {
    const ZavSurface* surface = RetrieveUnderlyingSurface(face);
    // A face without a basic surface ends up in no group.
    if (!surface) continue;
    const auto group = std::find_if(found.begin(), found.end(), [&](const ZavListPtrZavFace& each) {
      return RetrieveUnderlyingSurface(each[1])->IsSameAs(surface);
    });
    if (group == found.end())
      found.push_back({face});
    else
      group->AppendIfAbsent(face);
  }
  groups.insert(groups.end(), found.begin(), found.end());
}

bool ZavFaceSetGeometry::OnlyOnOnePlaneBody(const ZavBody* body) {
  if (!body) return false;
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);
  // The first face sets the plane for all the others; a body without faces gives false.
  const ZavSurface* plane = faces.IsEmpty() ? nullptr : faces[1]->GetSurface();
  ZavMathPlane unused;
  return plane && plane->GetPlane(unused) && std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
           return face->GetSurface() && face->GetSurface()->IsSameAs(plane);
         });
}

bool ZavFaceSetGeometry::GetCircle(const ZavEdge* edge, ZavMathCircle& circle) {
  const ZavCurve* curve = edge ? edge->GetCurve() : nullptr;
  return curve && curve->GetCircle(circle);
}

// Each face counts with its normal at one inner point, times its area, so a curved face is judged
// by a single direction.
bool ZavFaceSetGeometry::EvalAverageNormal(const ZavListPtrZavFace& faces, const ZavBody* body, ZavMathVector& normal,
                                           ZavMathPoint& point) {
  ZavMathVector sum, centre;
  double area = 0;
  for (const ZavFace* face : faces) {
    if (!face || !body) continue;
    const ZavSurParam at = face->GetInnerParam();
    ZavMathVector outward;
    // Skipped before any sum is touched, so that such a face shifts neither the normal nor the
    // point.
    if (!body->GetOutwardNormal(face, at, outward)) continue;
    const double weight = face->GetArea();
    sum += outward * weight;
    centre += (face->GetSurface()->EvalPoint(at) - ZavMathPoint()) * weight;
    area += weight;
  }
  // Keeps the division below from a zero area, as with an empty list or without a body.
  if (area <= 0) return false;
  point = ZavMathPoint() + centre / area;
  // The limit grows with the area, so the scale of the model does not matter. Two opposite faces
  // of area 10 sum to about 0 against 2e-8 and give false, though `point` is already set.
  if (sum.Norm() < 1e-9 * area) return false;
  normal = sum.Normalized();
  return true;
}

// A plain mean of one inner point per face: a tiny face pulls as much as a large one. Without
// faces the result is the default point.
ZavMathPoint ZavFaceSetGeometry::EstimateBodyCenterThroughFaceCenter(const ZavBody* body) {
  ZavListPtrZavFace faces;
  if (body) body->GetAllFaces(faces);
  ZavMathVector sum;
  for (const ZavFace* face : faces) sum += face->GetInnerPoint() - ZavMathPoint();
  return faces.IsEmpty() ? ZavMathPoint() : ZavMathPoint() + sum / faces.Size();
}

// Tests the boxes of the faces, not the faces, so one can be listed that does not itself reach
// into the box.
void ZavFaceSetGeometry::GetImpactedByBBFaceList(const ZavBody* body, const ZavMathBox& box, ZavListPtrZavFace& faces) {
  if (!body) return;
  ZavListPtrZavFace all;
  body->GetAllFaces(all);
  Appender<ZavFace> append(faces);
  for (ZavFace* face : all)
    if (face->GetBoundingBox().IsIntersecting(box)) append(face);
}

double ZavFaceSetGeometry::CalculateLengthOfFeatureAlongAnAxis(const ZavListPtrZavFace& faces, const ZavMathLine& line,
                                                               ZavMathPoint& low) {
  // Starts as an inverted range. If no face has an extent it stays so, and the method returns 0
  // with `low` untouched.
  double from = std::numeric_limits<double>::max(), to = -from;
  for (const ZavFace* face : faces) {
    double faceFrom, faceTo;
    if (!face || !face->GetExtentAlong(line.GetDirection(), faceFrom, faceTo)) continue;
    from = std::min(from, faceFrom);
    to = std::max(to, faceTo);
  }
  if (from > to) return 0;
  // The extents do not start at the origin of the line, so its own position along the direction is
  // taken off. Extents 2 to 7 with the origin at 3 put `low` at parameter -1, and the length is 5.
  const double origin = (line.GetOrigin() - ZavMathPoint()).Dot(line.GetDirection());
  low = line.EvalPoint(from - origin);
  return to - from;
}
