#include "ZavfynAPUtilities.h"

#include <numbers>

#include "TopologicalBasic.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathBox.h"
#include "ZavMathTransformation.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTolerance.h"
#include "ZavfynProjectPilot.h"

using Utilities = ZavfynAPUtilities;
using std::numbers::pi;

// --- Corners ----------------------------------------------------------------------------------------------------

static ZavMathVector TangentAwayFrom(const ZavVertex* vertex, const ZavEdge* edge) {
  ZavMathVector tangent;
  if (!vertex || !edge || !edge->GetTangentAtVertex(vertex, tangent)) ZAV_THROW(InvalidInternalData);
  return vertex == edge->GetEndVertex() ? -tangent : tangent;
}

double Utilities::ComputeAngleBetweenEdges(const ZavVertex* vertex, const ZavEdge* first, const ZavEdge* second) {
  return TangentAwayFrom(vertex, first).GetAngleTo(TangentAwayFrom(vertex, second));
}

double Utilities::ComputeOrientedAngleInLoop(const ZavVertex* vertex, const ZavEdge* first, const ZavEdge* second,
                                             const ZavFace* face) {
  // A loop has the face on its left, seen against the face's own normal.
  ZavSurParam at;
  ZavMathVector normal;
  if (!first || !face || !first->GetParamOnFace(face, first->GetParamOfVertex(vertex), at))
    ZAV_THROW(InvalidInternalData);
  if (!face->EvalNormal(at, normal)) {  // at a tip there is none, but there is beside it
    constexpr double Beside = 1e-3;
    const ZavSurParam inner = face->GetInnerParam();
    const ZavSurParam near(at.GetParamU() + Beside * (inner.GetParamU() - at.GetParamU()),
                           at.GetParamV() + Beside * (inner.GetParamV() - at.GetParamV()));
    if (!face->EvalNormal(near, normal)) ZAV_THROW(InvalidInternalData);
  }
  return (-TangentAwayFrom(vertex, first)).GetAngleTo(TangentAwayFrom(vertex, second), -normal);
}

double Utilities::ComputeCornerAngleInFace(const ZavVertex* vertex, const ZavEdge* first, const ZavEdge* second,
                                           const ZavFace* face) {
  const int loop = face ? face->GetLoopOf(first) : 0;
  if (!loop) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavEdge edges;
  face->GetLoopEdges(loop, edges);
  const bool inOrder = edges[edges.Locate(first) % edges.Size() + 1] == second;
  const double turn = inOrder ? ComputeOrientedAngleInLoop(vertex, first, second, face)
                              : ComputeOrientedAngleInLoop(vertex, second, first, face);
  const double between = ComputeAngleBetweenEdges(vertex, first, second);
  return turn > 0 && turn < pi ? 2 * pi - between : between;
}

std::vector<ZavListPtrZavEdge> Utilities::GetSidesOfFace(const ZavFace* face) {
  ZavListPtrZavEdge loop;
  face->GetLoopEdges(1, loop);
  std::vector<ZavListPtrZavEdge> sides(1);
  bool hasCorner = false;
  for (int i = 1; i <= loop.Size(); ++i) {
    const ZavEdge *edge = loop[i], *next = loop[i % loop.Size() + 1];
    const ZavVertex* corner = edge->GetOrientationOn(face) == -1 ? edge->GetStartVertex() : edge->GetEndVertex();
    const double turn = ComputeOrientedAngleInLoop(corner, edge, next, face);
    sides.back().Append(loop[i]);
    if (turn <= Flat || turn >= 2 * pi - Flat) continue;
    hasCorner = true;
    sides.emplace_back();
  }
  if (!hasCorner) return {};
  sides.back().Append(sides.front());  // the walk began somewhere on a side
  sides.front() = sides.back();
  sides.pop_back();
  return sides;
}

// --- Faces ------------------------------------------------------------------------------------------------------

ZavMathVector Utilities::ComputeAverageNormalAlongEdges(const ZavFace* face, const ZavListPtrZavEdge& edges) {
  ZavMathVector sum;
  for (const ZavEdge* edge : edges)
    for (const double end : {edge->GetLimits().GetLow(), edge->GetLimits().GetHigh()}) {
      ZavSurParam at;
      ZavMathVector normal;
      if (edge->GetParamOnFace(face, end, at) && face->EvalNormal(at, normal)) sum += normal;
    }
  return sum.Normalized();
}

bool Utilities::AreSlightlyConvex(const ZavListPtrZavEdge& edges, const ZavBody* body) {
  const double limit = pi / 4 + ZavGetDefaultTolerance().GetEpsilonAngle();
  return std::all_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
    return TopologicalBasic::GetGlobalSharpness(edge, body).GetConvexity() == 1 &&
           TopologicalBasic::GetGlobalSharpness(edge, body, limit).IsSmooth();
  });
}

void Utilities::RemoveOrthogonalEdges(ZavListPtrZavEdge& edges, const ZavBody* body) {
  ZavListPtrZavEdge orthogonal;
  for (ZavEdge* edge : edges) {
    ZavListPtrZavFace faces;
    body->GetBnddFaces(edge, faces);
    double bend = 0;
    if (faces.Size() == 2 &&
        TopologicalBasic::GetAngle(edge, faces[1], faces[2], edge->GetLimits().GetMiddle(), bend,
                                   body->GetShell(faces[1])) &&
        std::abs(bend - pi / 2) <= ZavGetDefaultTolerance().GetEpsilonAngle())
      orthogonal.Append(edge);
  }
  edges.Remove(orthogonal);
}

ZavfynFaceImages Utilities::GetFaceImagesOnSameSurface(const ZavListPtrZavFace& faces, ZavPersistentBody* from,
                                                       ZavPersistentBody* to) {
  ZavfynFaceImages images;
  for (ZavFace* face : faces) {
    ZavListPtrZavPersistentFace identity;
    ZavListPtrZavFace now, onSurface;
    from->GetInfra()->GetListOfPersistentFacesInContainer({face}, from, identity);
    to->GetInfra()->GetListOfPersistentFacesRepresentation(identity, to, now);
    for (ZavFace* image : now)
      if (image->GetSurface() == face->GetSurface()) onSurface.Append(image);
    if (!onSurface.IsEmpty()) images.Insert(face, onSurface);
  }
  return images;
}

ZavListPtrZavFace Utilities::GetCurrentFacesOfPersistentBody(ZavPersistentBody* body, ZavPersistentBody* now) {
  ZavListPtrZavPersistentFace all;
  ZavListPtrZavFace faces;
  body->GetAllFaces(all);
  now->GetInfra()->GetListOfPersistentFacesRepresentationByModificationAndCreation(all, now, faces);
  return faces;
}

double Utilities::ComputeBoundingBoxesVolume(const ZavListPtrZavPersistentBody& bodies) {
  double volume = 0;
  for (const ZavPersistentBody* body : bodies) {
    if (!body || !body->GetBody()) ZAV_THROW(InvalidInternalData);
    volume += body->GetBody()->GetBoundingBox().Volume();
  }
  return volume;
}

// --- Stability check --------------------------------------------------------------------------------------------

static int StabilitySetting(const char* name) {
  return ZavMathDebug::integerGetEnv((std::string("ZavAlgoStabilityCheck_") + name).c_str());
}

bool Utilities::IsAlgoStabilityCheckActive() {
  return StabilitySetting("active") == 1;
}

static ZavMathTransformation StabilityTransformation() {
  const ZavMathPoint origin;
  const ZavMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const auto turn = [&](const char* name, const ZavMathVector& axis) {
    return ZavMathTransformation(ZavMathLine(origin, axis), StabilitySetting(name) * ZavDegreeToRadian);
  };
  const auto mirror = [&](const char* name, const ZavMathVector& normal) {
    return StabilitySetting(name) == 1 ? ZavMathTransformation(ZavMathPlane(origin, normal)) : ZavMathTransformation();
  };
  const ZavMathVector translation(StabilitySetting("translation_x"), StabilitySetting("translation_y"),
                                  StabilitySetting("translation_z"));
  const int scale = StabilitySetting("scale");
  return turn("rotation_x", x) * turn("rotation_y", y) * turn("rotation_z", z) * ZavMathTransformation(translation) *
         mirror("mirror_xy", z) * mirror("mirror_yz", x) * mirror("mirror_zx", y) *
         (scale ? ZavMathTransformation(origin, scale) : ZavMathTransformation());
}

static ZavPersistentBody* Move(ZavPersistentBody* body, const ZavMathTransformation& by, ZavHoxJournalList* journal) {
  if (!body || !Utilities::IsAlgoStabilityCheckActive()) return nullptr;
  return body->GetInfra()->CreatePersistentBodyFromTransfo(body, by, journal);
}

ZavPersistentBody* Utilities::ApplyAlgoStabilityTransformation(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  return Move(body, StabilityTransformation(), journal);
}

ZavPersistentBody* Utilities::ApplyInverseAlgoStabilityTransformation(ZavPersistentBody* body,
                                                                      ZavHoxJournalList* journal) {
  ZavMathTransformation inverse;
  StabilityTransformation().GetInverse(inverse);
  return Move(body, inverse, journal);
}

void Utilities::DumpAlgoStabilityTransformation(ZavHoxOutput& output) {
  output << "=====================================\n|      Algo Stability Checker       |\n"
         << "=====================================\n--------- Is Active ? --------\n"
         << (IsAlgoStabilityCheckActive() ? "yes" : "no") << "\n---   Transformation   ---\n";
  StabilityTransformation().Dump(output);
}
