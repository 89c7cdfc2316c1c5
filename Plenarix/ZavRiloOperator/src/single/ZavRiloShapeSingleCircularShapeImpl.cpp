/*
 * Replaces faces bounded by a circle with spherical caps. Each input gives faces and a value,
 * either a height or the radius of the sphere; the run finds the circle around the faces, turns
 * the value into a height and gathers the bulges of all inputs. It then tries to build them all in
 * one operation, and if that fails it builds the caps one by one and leaves them to be sewn to the
 * body. Helpers that fail set the last error themselves, and the run just returns 1.
 */
#include "ZavRiloShapeSingleCircularShapeImpl.h"

#include <algorithm>
#include <cmath>

#include "OperatorIdentifiers.h"
#include "ZavConnectedCells.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavMathCircle.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSphericalCap.h"
#include "ZavfynModifyFaceUtil.h"

using Impl = ZavRiloShapeSingleCircularShapeImpl;

// The base is initialised before _Shapes, so the input body can already be asked for here. It is
// dereferenced at once and therefore has to exist.
Impl::ZavRiloShapeSingleCircularShapeImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                          ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration),
      _Shapes(*GetInputBodyWithCheck(), configuration) {}

Impl::ZavRiloShapeSingleCircularShapeImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                          ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra),
      _Shapes(*GetInputBodyWithCheck(), configuration) {}

void Impl::AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode) {
  _Shapes.ResetValueSetFlags();  // the last one wins
  _Shapes.AppendCircularShapeInputData(faces, value, false, mode);
  // Only faces that are not yet among the inputs are added, so giving the same faces again changes
  // their value without listing them twice.
  AddInputFacesToModify(faces.Difference(GetInputFacesToModify()));
  _FacesToModify.AppendIfAbsent(faces);
}

// --- The run ----------------------------------------------------------------------------------------------------

// Whether all of a border lies over a circle: its own edges, and those that cut pieces off.
static bool Surrounds(const ZavMathCircle& circle, const ZavListPtrZavEdge& border, double resolution) {
  // The distance is measured in the plane of the circle, so height above it does not count. With
  // radius 10 and resolution 0.001, a point at 10.0005 is within and one at 10.002 is not.
  const auto isWithin = [&](const ZavMathPoint& point) {
    return circle.GetPlane().Project(point).DistanceTo(circle.GetCenter()) < circle.GetRadius() + resolution;
  };
  // Three points stand for each edge. The middle one catches an arc whose ends lie within the
  // circle but which swings out beyond it.
  return std::all_of(border.begin(), border.end(), [&](const ZavEdge* edge) {
    return isWithin(edge->GetMiddlePoint()) && isWithin(edge->GetStartVertex()->GetPoint()) &&
           isWithin(edge->GetEndVertex()->GetPoint());
  });
}

// The circle around the faces, with its normal out of the material.
bool Impl::ComputeCircleOfBorders(const ZavListPtrZavFace& faces, const ZavBody* body, ZavMathCircle& circle) const {
  ZavListPtrZavEdge border;
  ZavRiloShapeUtilities::GetBorders(faces, border);
  // circle also serves as scratch space while the edges are tried, so callers may use it only when
  // the result is true.
  for (const ZavEdge* edge : border) {
    if (!edge->GetCurve()->GetCircle(circle) || !Surrounds(circle, border, GetFactory()->GetResolution())) continue;
    ZavMathPlane plane = circle.GetPlane();
    // The plane normal is set against the shell normal of the first face, which makes their
    // product negative. The two ends of a rod have opposite shell normals, so the second would
    // give a positive product and the pair is refused.
    if (ZavfynModifyFaceUtil::ComputeNormalVsShell(faces[1], body) * plane.GetNormal() > 0) plane.ReverseNormal();
    circle = ZavMathCircle(plane, circle.GetRadius());
    return std::ranges::all_of(faces, [&](ZavFace* face) {  // and not both ends of a rod
      return ZavfynModifyFaceUtil::ComputeNormalVsShell(face, body) * plane.GetNormal() < 0;
    });
  }
  return false;
}

double Impl::GetHeightOver(const ZavMathCircle& circle, int input) const {
  const double value = _Shapes.GetInputValue(input), ball = std::abs(value), radius = circle.GetRadius();
  // In the other modes the value already is the height.
  if (_Shapes.GetInputValueMode(input) != ZavfynCircularShapeInputData::Radius) return value;
  // This also keeps the root below from a negative argument: a ball of 2 over a circle of radius 3
  // would give 4 - 9.
  if (ball < radius) return radius;  // no such sphere reaches the border
  // A ball of 5 over a circle of radius 3 rises by 5 - sqrt(25 - 9) = 1. The sign of the value is
  // carried over, so -5 gives -1.
  return std::copysign(ball - std::sqrt(ball * ball - radius * radius), value);
}

// What an input makes of its faces: one cap over the circle around them all, or else one over each of their circles.
// False, with the reason as the last error, when some have none.
bool Impl::AddBulges(int input, ZavPersistentBody* body, std::vector<ZavBulge>& bulges) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavFace given;
  _Shapes.GetInputFaces(input, given);
  // The inputs name faces of the input body; the caps are built on the current one, so the faces
  // are followed there first.
  const ZavListPtrZavFace faces = ZavPersistentUtilities::FollowFaces(given, GetInputPersistentBody(), body);

  std::vector<ZavListPtrZavFace> pieces;
  ZavMathCircle circle;
  // One circle around all the faces is tried first. Only failing that are they split into
  // connected groups, and then every group needs a circle of its own.
  if (!faces.IsEmpty() && ComputeCircleOfBorders(faces, body->GetBody(), circle))
    pieces = {faces};
  else
    ZavConnectedCells::GetGroupsOfConnexFaces(faces, pieces);
  if (pieces.empty()) return infra.SetLastError("TopOpIntInvalidInput", given), false;
  for (const ZavListPtrZavFace& piece : pieces) {
    if (!ComputeCircleOfBorders(piece, body->GetBody(), circle))
      return infra.SetLastError("TopOpIntInvalidInput", given), false;
    const auto isOver = [&](const ZavBulge& bulge) {  // as halves that a groove has parted
      return bulge.circle.GetCenter().DistanceTo(circle.GetCenter()) < GetFactory()->GetResolution();
    };
    // bulges carries over from one input to the next, so a piece can also join a bulge of an
    // earlier input. Circle and height stay those of the first piece.
    if (const auto known = std::ranges::find_if(bulges, isOver); known != bulges.end())
      known->faces.Append(piece);
    else
      bulges.push_back({piece, circle, GetHeightOver(circle, input)});
  }
  return true;
}

// Null, with the reason as the last error, when there is no such cap.
ZavPersistentBody* Impl::BuildCap(const ZavBulge& bulge, ZavPersistentBody* body) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto cap = ZavCreateSphericalCap(GetFactory(), &data, body->GetBody(), bulge.faces, bulge.circle, bulge.height);
  ZavPersistentBody* skin = infra.RunTopOperator(cap.get(), {body}, GetPersistentContext());
  // The error of the operator is set once more together with the faces, so that the failure points
  // at them.
  if (!skin) infra.SetLastError(infra.GetLastError()->Clone(), ZavListPtrZavCell(bulge.faces));
  return skin;
}

// All at once. Null where faces are only a part of their circle, and when none of this would do.
ZavPersistentBody* Impl::BulgeWholeCircles(const std::vector<ZavBulge>& bulges, ZavPersistentBody* body) {
  if (!body->GetBody()->IsVolumic()) return nullptr;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateBulges(GetFactory(), &data, body->GetBody(), bulges);
  ZavPersistentBody* bulged = GetLiveInfra().RunTopOperator(op.get(), {body}, GetPersistentContext());
  // This failure is not final, since the run goes on with single caps. The error would otherwise
  // remain after they succeed.
  if (!bulged) GetLiveInfra().CleanLastError();
  return bulged;
}

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  if (!body || !body->GetBody()) return ZavHoxnull(), 1;
  std::vector<ZavBulge> bulges;
  for (int i = 1; i <= _Shapes.GetNbInputs(); ++i)
    if (!AddBulges(i, body, bulges)) return 1;
  ZavPersistentBody* bulged = BulgeWholeCircles(bulges, body);
  // The caps are built only when there is no bulged body; the first one that cannot be added ends
  // the run.
  for (const ZavBulge& bulge : bulges)
    if (!bulged && AppendPersistentBodyToSewOnResult(BuildCap(bulge, body)) != 0) return 1;
  _Shapes.ResetValueSetFlags();
  SetResultBeforeRedoFeature(bulged ? bulged : body);  // else the caps are joined to it
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleCircularShape;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavRiloShapeSingleModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
  // The shape inputs follow what the base class writes, so reading has to keep the same order.
  ZavWriteLiveInputs(stream, Inputs{_Shapes.GetInputsToRecord()}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleModifyFaceImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     CircularShape            ");
  output << "\n";
  _Shapes.Dump(output);
  output << "\n";
}
