/*
 * Changes the distances between the skins of a wall and then writes the declaration of the wall
 * anew. ModifyBRep collects the faces to move into one operator and runs it once for all changed
 * parameters. UpdateDeclaration comes after it, since it needs the resulting body and the
 * remembered answer whether the solid was hollowed anew. Faces are looked up in the declaration of
 * the input and followed to the body at hand.
 */
#include "ZavOffsetUpdater.h"

#include <cmath>
#include <vector>

#include "ZavCellManifoldGroupUtilities.h"
#include "ZavDRepNavigator.h"
#include "ZavGeoFactory.h"
#include "ZavOffsetDeclaration.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetChecker.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavThick.h"

void ZavOffsetUpdater::ComputeParameters() {
  for (ZavCellManifoldGroup* offset : _Offsets)
    for (const auto& parameter :
         ZavfynManifoldEditorUtilities::CreateParameters(GetBody()->GetBody()->GetLiveBody(), offset))
      _Parameters.push_back(parameter);
}

ZavCellManifoldOffsetNavigator ZavOffsetUpdater::Navigate(const ZavManifoldParameter& parameter) const {
  return {GetBody()->GetBody()->GetLiveBody(), parameter.GetDeclarationCMG()};
}

// Ids count from 1 and skins from 0, so the parameter with id 1 belongs to skin 0.
static short SkinOf(const ZavManifoldParameter& parameter) {
  return static_cast<short>(parameter.GetId() - 1);
}

// What the distance of another skin will be.
static double NewDistance(const ZavListPtrZavManifoldParameter& changed, const ZavCellManifoldOffsetNavigator& offset,
                          short skin) {
  for (ZavManifoldParameter* each : changed)
    if (each->GetDeclarationCMG() == offset.GetNetworkGroup() && SkinOf(*each) == skin)
      return each->GetAsValue()->GetValue();
  return offset.GetOffsetValue(skin);
}

// All that lies inside, what the wall does not know of included: rims touch the outside.
static ZavListPtrZavFace GetInside(const ZavListPtrZavFace& known, const ZavListPtrZavFace& outside,
                                   const ZavBody& body) {
  // The list grows while it is walked, so the search spreads from face to face until it meets the
  // border. AppendIfAbsent makes it end, as no face is entered twice. Indices start at 1.
  ZavListPtrZavFace inside = known, border = outside;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(outside), &body, border);
  for (int i = 1; i <= inside.Size(); ++i) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(inside[i], &body, around);
    inside.AppendIfAbsent(around.Difference(border));
  }
  return inside;
}

ZavPersistentBody* ZavOffsetUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &journal);
  ZavThick thick(infra.GetFactory(), &data, body->GetBody());
  // With nothing changed the loop is skipped and the body is handed back as it came, without
  // running the operator.
  const ZavListPtrZavManifoldParameter changed = GetChangedParameters();
  for (ZavManifoldParameter* parameter : changed) {
    const ZavCellManifoldOffsetNavigator offset = Navigate(*parameter);
    const short skin = SkinOf(*parameter);
    const double before = offset.GetOffsetValue(skin), now = parameter->GetAsValue()->GetValue();
    for (short other = 0; other < offset.GetNumberOfSkins(); ++other) {
      if (other == skin) continue;
      const double side = before > offset.GetOffsetValue(other) ? 1 : -1;  // an inner side moves inwards
      constexpr double Thinnest = 100;
      // Measured against where the other skin will be, not where it is. With skins at 0 and 2
      // going to 3 and 5, skin 0 has side -1 and gets -1 * (3 - 5) = 2, which is enough; against
      // the old 2 it would get -1 and be refused.
      if (side * (now - NewDistance(changed, offset, other)) >= Thinnest * infra.GetFactory()->GetResolution()) {
        ZavListPtrZavFace faces, others;
        offset.GetSkinFaces(skin, faces);
        offset.GetSkinFaces(other, others);
        faces = GetFacesNow(faces, body);
        // A single change to a wall of two skins, measured from an outside at 0, takes the whole
        // inside along and not just the declared faces. The operator also gets the old thickness.
        if (changed.Size() == 1 && offset.GetNumberOfSkins() == 2 && offset.GetOffsetValue(other) == 0 && before > 0) {
          faces = GetInside(faces, GetFacesNow(others, body), *body->GetBody());
          thick.SetWall(before);
        }
        // The sign turns a change of distance into a move of the skin: from 2 to 3 against 0 gives
        // +1, while from 0 to 0.5 against 2 gives -0.5.
        thick.Append(faces, side * (now - before));
        break;
      }
      infra.SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8430");
      return nullptr;
    }
  }
  if (changed.IsEmpty()) return body;
  ZavPersistentBody* result = infra.RunTopOperator(&thick, {body}, context);
  // Known only after the run. UpdateDeclaration reads it to decide which members stay in the wall.
  _HasHollowedAnew = thick.HasHollowedAnew();
  return result;
}

// Whether something has nothing across the wall because it is too narrow for one as thick as that: rounds and bevels,
// and whatever had no room when the solid was hollowed anew.
static bool IsTooNarrow(const ZavCellManifoldOffsetNavigator& wall, const ZavCellManifold& member, short skin,
                        const std::vector<double>& distances, bool isHollowedAnew) {
  ZavListPtrZavCellManifold references;
  wall.GetReferenceCellManifold(&member, references);
  for (short other = 0; other < wall.GetNumberOfSkins(); ++other) {
    ZavListPtrZavCellManifold opposite;
    // The way across goes through the references: those of the member first, then their images on
    // the other skin.
    for (const ZavCellManifold* each : references) wall.GetReferenceCellManifoldImages(each, other, opposite);
    if (opposite.IsEmpty() && (isHollowedAnew || ZavRiloOffsetUtilities::EndsWithin(
                                                     *wall.GetLiveBody()->GetBody(), member.GetDeclarativeManifold(),
                                                     std::abs(distances[skin] - distances[other]))))
      return true;
  }
  return false;
}

// What came along from the input tells of the old distances.
void ZavOffsetUpdater::UpdateDeclaration(ZavPersistentBody* result) {
  const ZavListPtrZavManifoldParameter changed = GetChangedParameters();
  if (changed.IsEmpty()) return;
  ZavLiveBody& live = *result->GetBody()->GetLiveBody();
  for (const auto& offset : ZavDRepNavigator(&live).GetCellManifoldOffsetNavigators()) {
    // All distances are gathered before any member is judged, because IsTooNarrow compares a skin
    // with every other one, later ones included.
    std::vector<double> distances;
    for (short skin = 0; skin < offset->GetNumberOfSkins(); ++skin) {
      distances.push_back(offset->GetOffsetValue(skin));
      ZavListPtrZavFace now;
      offset->GetSkinFaces(skin, now);
      for (ZavManifoldParameter* parameter : changed) {
        ZavListPtrZavFace before;
        Navigate(*parameter).GetSkinFaces(skin, before);
        // The same skin number is not enough, as a body can have several walls. The new distance
        // counts where the faces of the changed skin, followed into the result, meet those of this
        // wall.
        if (SkinOf(*parameter) == skin && !GetFacesNow(before, result).Intersection(now).IsEmpty())
          distances.back() = parameter->GetAsValue()->GetValue();
      }
    }
    ZavOffsetDeclaration wall(offset->GetNumberOfSkins());
    for (short skin = 0; skin < offset->GetNumberOfSkins(); ++skin) {
      ZavListPtrZavCellManifold members;
      offset->GetSkinCellManifolds(skin, members);
      for (ZavCellManifold* member : members) {
        // Members left out here lose their place in the new declaration, but their faces stay in
        // the solid.
        if (IsTooNarrow(*offset, *member, skin, distances, _HasHollowedAnew)) continue;
        ZavListPtrZavCellManifold references;
        offset->GetReferenceCellManifold(member, references);
        wall.Append(skin, {{member}, references, distances[skin]});
      }
    }
    // Everything needed from the old group, this reference included, is read before the group is
    // removed; the new wall is added after that.
    const SharedPtr<ZavOffsetReference> reference = offset->GetReferenceOffset();
    ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(live, offset->GetNetworkGroup());
    wall.AddTo(live, reference);
  }
  if (_HasHollowedAnew) ZavRiloOffsetChecker(live).ForgetBroken();  // the solid is right, whatever lies across now
}
