/*
 * Turns changed plane offsets and cylinder radii into signed offsets of faces and applies them to
 * the body in a single thick run. Before a value is applied, its faces are widened to the whole
 * wall they belong to: the round ends and flat sides of a slot, then the pieces of a bore that
 * other bores cut apart. Faces that one value has moved are left out for the values after it. If
 * the thick run fails, the same radii are tried as resized fillets, and if that fails too the
 * error of the first run is put back.
 */
#include "ZavCanonicUpdater.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ZavError.h"
#include "ZavMathConstants.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavThick.h"
#include "ZavTopResizeRibbons.h"

std::unique_ptr<ZavCanonicUpdater> ZavCreateCanonicUpdater(ZavPersistentBody* body,
                                                           const ZavListPtrZavDeclarativeManifold& features) {
  return ZavManifoldUpdater::Create<ZavCanonicUpdater>(body, features);
}

// The ends of a slot and its flat sides are one wall: it gets wider as a whole. Other walls that run on smoothly have
// radii of their own, and only the round face changes.
static ZavListPtrZavFace GetWallOfSlot(const ZavListPtrZavFace& ends, const ZavBody& body) {
  constexpr double Same = ZavResolution;
  const ZavSurface* first = ends[1]->GetSurface();
  // Decides for all the ends by the first of them; a wall that is not a cylinder is left as it was
  // given.
  if (first->GetCanonicalType() != ZavTypeId_Cylinder) return ends;
  const auto radiusOf = [](const ZavFace* face) {
    double radius = 0;
    return face->GetSurface()->GetRadius(radius) ? radius : 0;
  };
  ZavListPtrZavFace wall = ends;
  // The list grows while it is walked, so the search goes on from the neighbours it finds. It ends
  // because a face that is in the list already is not appended again.
  for (int i = 1; i <= wall.Size(); ++i) {
    ZavListPtrZavFace beside;
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces({wall[i]}, &body, beside);
    wall.AppendIfAbsent(beside);
  }
  std::vector<ZavMathPlane> sides;
  // A single face that is neither a plane nor a cylinder of the slot's radius shows that this is
  // no slot, and the ends are returned alone.
  for (const ZavFace* face : wall) {
    ZavMathPlane side;
    if (face->GetSurface()->GetPlane(side))
      sides.push_back(side);
    else if (face->GetSurface()->GetCanonicalType() != ZavTypeId_Cylinder ||
             std::abs(radiusOf(face) - radiusOf(ends[1])) > Same)
      return ends;
  }
  const bool isSlot =
      sides.size() > 1 && std::all_of(sides.begin(), sides.end(), [&](const ZavMathPlane& side) {
        // Sides may face the same way or each other, hence the inner absolute value: products of 1
        // and -1 both count as parallel. Two flat faces at right angles give 0 and make it no
        // slot.
        return std::abs(std::abs(ZavMathVector(side.GetNormal()).Dot(ZavMathVector(sides[0].GetNormal()))) - 1) < 1e-9;
      });
  return isSlot ? wall : ends;
}

// The pieces of a bore that a round one crosses are one wall, too.
static ZavListPtrZavFace GetWallAcrossBores(const ZavListPtrZavFace& faces, const ZavBody& body) {
  const auto isRound = [](const ZavFace* face) { return face->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder; };
  if (!std::all_of(faces.begin(), faces.end(), isRound)) return faces;
  ZavListPtrZavFace wall = faces, around;  // the faces of the bores across
  const auto isOfWall = [&](const ZavFace* face) { return face->GetSurface()->IsSameAs(faces[1]->GetSurface()); };
  const auto visit = [&](const ZavFace* from) {
    ZavListPtrZavFace beside;
    ZavRiloShapeUtilities::GetAdjacentFaces(from, &body, beside);
    // A pair of neighbours counts if one of them lies on the wall's cylinder or both lie on one
    // other cylinder. So the walk may go from the wall into a crossing bore, along the pieces of
    // that bore and back to the wall, but not from there into a third bore.
    for (ZavFace* face : beside)
      if (isRound(face) && (isOfWall(from) || isOfWall(face) || face->GetSurface()->IsSameAs(from->GetSurface())))
        (isOfWall(face) ? wall : around).AppendIfAbsent(face);
  };
  // Two growing lists share this loop. Faces of the wall go first; one found from a crossing bore
  // takes the walk back to the wall, and the loop ends when both lists are used up.
  for (int i = 1, k = 1; i <= wall.Size() || k <= around.Size();) visit(i <= wall.Size() ? wall[i++] : around[k++]);
  return wall;
}

ZavPersistentBody* ZavCanonicUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &journal);
  ZavThick thick(infra.GetFactory(), &data, body->GetBody());
  thick.SetBevelsFollow(true);
  ZavListPtrZavFace offset;
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    const ZavManifoldValue* value = parameter->GetAsValue();
    if (!value || value->GetValue() == value->GetInitialValue()) continue;
    ZavListPtrZavFace faces;
    parameter->GetDeclaration()->GetFaces(faces);
    faces = GetFacesNow(faces, body);
    if (faces.IsEmpty()) ZAV_THROW(InvalidInternalData);
    // A larger hole leaves less material.
    const short side = parameter->GetKey() == ZavManifoldParameter::PlaneOffset
                           ? 1
                           : ZavRiloFilletUtilities::GetFilletFaceConvexity(faces[1], body->GetBody());
    // The first value to reach a wall moves all of it. When both ends of a slot have changed, the
    // second finds no face left and is skipped, so that the wall is not moved twice.
    faces = GetWallAcrossBores(GetWallOfSlot(faces, *body->GetBody()), *body->GetBody())
                .Difference(offset);  // its other end may have changed, too
    if (faces.IsEmpty()) continue;
    thick.Append(faces, side * (value->GetValue() - value->GetInitialValue()));
    offset.Append(faces);
  }
  // Without a face to move, the body itself is the result; null stands for failure.
  if (offset.IsEmpty()) return body;
  if (ZavPersistentBody* result = infra.RunTopOperator(&thick, {body}, context)) return result;
  // The error is copied before the second try, since that run may replace the one the infra holds.
  const std::unique_ptr<ZavError> reason = infra.GetLastError() ? infra.GetLastError()->Clone() : nullptr;
  const ZavListPtrZavCell cells = infra.GetLastErrorCells();
  if (ZavPersistentBody* result = RollCornersAnew(body, context)) return infra.CleanLastError(), result;
  if (reason) infra.SetLastError(reason->Clone(), cells);
  return nullptr;
}

// Corners that their file has rounded only roughly are no fillets, and still touch both sides like these.
ZavPersistentBody* ZavCanonicUpdater::RollCornersAnew(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &journal);
  ZavTopResizeRibbons resize(infra.GetFactory(), &data, body->GetBody());
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    // One changed value of another kind gives up the whole attempt, as a resize could carry out
    // just part of what was asked.
    if (parameter->GetKey() != ZavManifoldParameter::CylinderRadius) return nullptr;
    ZavListPtrZavFace faces;
    parameter->GetDeclaration()->GetFaces(faces);
    // A resize takes the new radius itself, not the difference that the thick operator takes.
    resize.AppendFillet(GetFacesNow(faces, body), parameter->GetAsValue()->GetValue());
  }
  return infra.RunTopOperator(&resize, {body}, context);
}
