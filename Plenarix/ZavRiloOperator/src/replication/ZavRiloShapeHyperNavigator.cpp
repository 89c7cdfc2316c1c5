/*
 * Finds the counterpart of cells, features, groups, parameters and ribbons across one mirror
 * plane, on one pattern instance or on one skin of a wall. The constructor used settles which of
 * the three applies, and the methods branch on the member that it has set. Nearly all searches
 * come down to ReplicateCells, whose images are then gathered into manifolds, features or groups,
 * while GetTransformation supplies the matching motion for geometry. For parameters,
 * ReplicateParameter first finds the counterpart, and UpdateManifoldParameter then writes the
 * converted value into it.
 */
#include "ZavRiloShapeHyperNavigator.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "ZavDRepNavigator.h"
#include "ZavGeoFactory.h"
#include "ZavHVertex.h"
#include "ZavLiveBody.h"
#include "ZavManifoldParameter.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloRibbonUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavThick.h"
#include "ZavTopOpIntError.h"

using Specification = ZavPatternManifoldSpecificationAttribute;

// The plane is filled only here, so it may be read just where _Mirrors is set.
ZavRiloShapeHyperNavigator::ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavRiloMirrorUtilities> utilities,
                                                       const ZavMathPlane& mirror)
    : _Mirrors(std::move(utilities)), _Mirror(mirror) {}

ZavRiloShapeHyperNavigator::ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavCellManifoldPatternNavigator> pattern,
                                                       short instance)
    : _Pattern(std::move(pattern)), _Instance(instance) {}

// For a wall _Instance holds the number of the target skin.
ZavRiloShapeHyperNavigator::ZavRiloShapeHyperNavigator(std::shared_ptr<const ZavCellManifoldOffsetNavigator> offset,
                                                       short skin)
    : _Offset(std::move(offset)), _Instance(skin) {}

bool ZavRiloShapeHyperNavigator::HasWholeSkin(const ZavListPtrZavFace& faces) const {
  return _Offset && _Offset->HasWholeSkin(faces);
}

// --- Cells and features -----------------------------------------------------------------------------------------

ZavVertex* ZavRiloShapeHyperNavigator::ReplicateCorner(ZavVertex* corner) const {
  const ZavCellManifoldGroup* there = _Pattern->GetInstanceGroup(_Instance);
  const ZavBody& body = *_Pattern->GetLiveBody()->GetBody();
  ZavListPtrZavFace around, faces;
  ZavRiloShapeUtilities::GetAdjacentFaces({corner}, &body, around);
  // A corner with no face of the pattern around it belongs to no instance, so it cannot be carried
  // along.
  if (std::none_of(around.begin(), around.end(), [&](ZavFace* face) { return _Pattern->GetInstanceOf(face) >= 0; }))
    return nullptr;
  // Corners are matched by position: the point is moved to the target instance and compared,
  // within the resolution of the factory, with the vertices of the faces there. Without a group
  // for that instance there are no candidates and the result is null.
  const ZavMathPoint place = GetTransformation({corner}) * corner->GetPoint();
  if (there) there->GetFaces(faces);
  ZavListPtrZavVertex corners;
  for (const ZavFace* face : faces) ZavRiloShapeUtilities::GetVerticesFromFace(face, corners);
  const auto image = std::find_if(corners.begin(), corners.end(), [&](const ZavVertex* each) {
    return each->GetPoint().DistanceTo(place) <= body.GetFactory()->GetResolution();
  });
  return image == corners.end() ? nullptr : *image;
}

bool ZavRiloShapeHyperNavigator::ReplicateCells(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images) const {
  if (_Mirrors) return _Mirrors->MirrorCells(cells, *_Mirror, images);
  // Tells whether each cell found an image. On false the images found so far are still in the
  // list, so callers that need all of them must test the result.
  bool hasAll = true;
  for (ZavCell* cell : cells) {
    ZavListPtrZavFace faces;
    ZavListPtrZavEdge edges;
    ZavFace* face = cell->GetAsFace();
    const ZavEdge* edge = cell->GetAsEdge();
    if (ZavVertex* corner = _Pattern ? cell->GetAsVertex() : nullptr) {
      ZavVertex* image = ReplicateCorner(corner);
      hasAll &= image != nullptr;
      if (image) images.AppendIfAbsent(image);
      continue;
    }
    if (face && _Pattern) ZavRiloPatternUtilities::GetImageFacesFromFaces(*_Pattern, {face}, _Instance, faces);
    if (edge && _Pattern) ZavRiloPatternUtilities::GetImageEdgesFromEdge(*_Pattern, edge, _Instance, edges);
    // Looks for the whole manifold of the face, so one face may bring in several on the other
    // skin.
    if (face && _Offset)
      faces.Append(
          ZavRiloOffsetUtilities::GetFacesOnSkin(*_Offset, {_Offset->GetLiveBody()->GetCellManifold(face)}, _Instance));
    if (edge && _Offset) ZavRiloOffsetUtilities::GetImageEdgesFromEdge(*_Offset, edge, _Instance, edges);
    // For a wall the result therefore stays true even if nothing was found, which is why callers
    // also test the images for being empty.
    hasAll &= _Offset || !faces.IsEmpty() || !edges.IsEmpty();  // what lies between the skins has no counterpart
    images.AppendIfAbsent(ZavListPtrZavCell(faces));
    images.AppendIfAbsent(ZavListPtrZavCell(edges));
  }
  return hasAll;
}

bool ZavRiloShapeHyperNavigator::ReplicateCells(const ZavListPtrZavFace& faces, ZavListPtrZavFace& images) const {
  ZavListPtrZavCell cells;
  const bool hasAll = ReplicateCells(ZavListPtrZavCell(faces), cells);
  for (ZavCell* cell : cells) images.AppendIfAbsent(cell->GetAsFace());
  return hasAll;
}

ZavLiveBody* ZavRiloShapeHyperNavigator::GetLiveBody(const ZavCell* image) const {
  // A mirror image may lie in another body than its source, so the body is looked up by cell.
  // Images in patterns and walls stay in the live body they came from.
  if (_Mirrors) return ZavLiveBody::GetLiveBody(_Mirrors->GetBody(image));
  return _Pattern ? _Pattern->GetLiveBody() : _Offset->GetLiveBody();
}

bool ZavRiloShapeHyperNavigator::ReplicateCells_MultiBody(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images,
                                                          ZavListPtrZavBody& bodies) const {
  // The list may hold entries from earlier calls. Only new images get a body, one each and with
  // repeats, so that both lists grow in step.
  const int before = images.Size();
  const bool hasAll = ReplicateCells(cells, images);
  for (int i = before + 1; i <= images.Size(); ++i)
    bodies.Append(_Mirrors ? _Mirrors->GetBody(images[i]) : GetLiveBody(images[i])->GetBody());
  return hasAll;
}

bool ZavRiloShapeHyperNavigator::ReplicateCellManifolds(const ZavListPtrZavCellManifold& manifolds,
                                                        ZavListPtrZavCellManifold& images) const {
  bool hasAll = true;
  for (const ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavCell cells;
    hasAll &= ReplicateCells(manifold->GetCells(), cells);
    for (ZavCell* cell : cells)
      if (ZavLiveBody* live = GetLiveBody(cell)) images.AppendIfAbsent(live->RequireCellManifold(cell));
  }
  return hasAll;
}

ZavDeclarativeManifold* ZavRiloShapeHyperNavigator::ReplicateDeclarativeManifold(
    const ZavDeclarativeManifold* feature) const {
  ZavListPtrZavCellManifold images;
  // A feature has a counterpart only if all its manifolds have images and these belong to one and
  // the same feature; images scattered over several give null.
  if (!feature || !ReplicateCellManifolds(feature->GetCellManifolds(), images) || images.IsEmpty()) return nullptr;
  ZavDeclarativeManifold* image = images[1]->GetDeclarativeManifold();
  for (const ZavCellManifold* each : images)
    if (each->GetDeclarativeManifold() != image) return nullptr;
  return image;
}

// Returns the network group of the first wall that the manifold belongs to, or null if there is
// none.
static ZavCellManifoldGroup* GetWall(ZavLiveBody& live, const ZavCellManifold* manifold) {
  for (const auto& wall : ZavDRepNavigator(&live).GetCellManifoldOffsetNavigators())
    if (wall->BelongsToOffsetGroup(manifold)) return wall->GetNetworkGroup();
  return nullptr;
}

ZavCellManifoldGroup* ZavRiloShapeHyperNavigator::ReplicateCellManifoldGroup(
    const ZavCellManifoldGroup* pattern) const {
  ZavListPtrZavCellManifold members, images;
  if (pattern) pattern->GetAllCellManifolds(members);
  // Follows the same rule as for features: all members need images, and these must share one
  // group.
  if (members.IsEmpty() || !ReplicateCellManifolds(members, images) || images.IsEmpty()) return nullptr;
  ZavCellManifoldGroup* image = nullptr;
  for (const ZavCellManifold* each : images) {
    ZavLiveBody& live = *GetLiveBody(each->GetCells()[1]);
    // The kind of the source decides where to look: for a wall among the offsets, otherwise among
    // the patterns.
    ZavCellManifoldGroup* holding = ZavCellManifoldOffsetNavigator::IsOffset(pattern)
                                        ? GetWall(live, each)
                                        : ZavRiloPatternUtilities::GetPatternGroup(live, each);
    if (!holding || (image && holding != image)) return nullptr;
    image = holding;
  }
  return image;
}

// --- Geometry and values ----------------------------------------------------------------------------------------

ZavMathTransformation ZavRiloShapeHyperNavigator::GetTransformation(const ZavListPtrZavCell& cells) const {
  // A reflection is the same for all cells, so they are not consulted.
  if (_Mirrors) return ZavMathTransformation(*_Mirror);
  // Skins differ by thickness and not by a motion, so nothing is moved.
  if (_Offset) return {};
  ZavListPtrZavFace from, images;
  // The pattern finds its motion by faces, so edges and vertices are represented by the faces next
  // to them.
  for (ZavCell* cell : cells)
    if (ZavFace* face = cell->GetAsFace())
      from.Append(face);
    else
      ZavRiloShapeUtilities::GetAdjacentFaces({cell}, _Pattern->GetLiveBody()->GetBody(), from);
  // Only the return value of the inner call counts here; the images it collects are not used.
  return _Pattern->GetTransformation(
      ZavRiloPatternUtilities::GetImageFacesFromFaces(*_Pattern, from, _Instance, images), _Instance);
}

bool ZavRiloShapeHyperNavigator::ReplicateTransformation(const ZavMathTransformation& move, const ZavListPtrZavCell& of,
                                                         ZavMathTransformation& image) const {
  const ZavMathTransformation way = GetTransformation(of);
  ZavMathTransformation back;
  // Scaling is accepted for mirrors only. The way must also have an inverse for the product below.
  if ((!_Mirrors && move.IsScaling()) || way.GetInverse(back) != S_OK) return false;
  // Read from the right: go back to the source, move there, and return. Across the plane x=0 a
  // shift by (3,0,0) takes (-5,0,0) to (5,0,0), on to (8,0,0) and back to (-8,0,0), so the image
  // is a shift by (-3,0,0).
  image = way * move * back;
  return true;
}

double ZavRiloShapeHyperNavigator::ReplicateThicknessValue(ZavFace* face, double value) const {
  ZavListPtrZavFace images;
  // Only walls can change the sign; a face without an image keeps its value as well.
  if (!_Offset || !ReplicateCells(ZavListPtrZavFace{face}, images) || images.IsEmpty()) return value;
  const ZavBody* body = _Offset->GetLiveBody()->GetBody();
  ZavMathVector own, across;
  ZavSurParam beside;  // the halves of a hole and of the tube around it may lie on other sides
  // Compares the outward normals of both faces at nearly the same place. If they oppose each
  // other, as (0,0,1) and (0,0,-1) do, a value of 2 becomes -2. If one of them cannot be found,
  // the value stays.
  const bool isKnown = body->GetOutwardNormal(face, face->GetInnerParam(), own) &&
                       images[1]->GetSurface()->GetParamOfPoint(face->GetInnerPoint(), beside) &&
                       body->GetOutwardNormal(images[1], beside, across);
  return isKnown && own.Dot(across) < 0 ? -value : value;
}

ZavPersistentBody* ZavRiloShapeHyperNavigator::ReplicatePersistentBody(ZavPersistentBody* body,
                                                                       const ZavListPtrZavCell& of,
                                                                       ZavHoxJournalList* journal) const {
  // For walls the very same body is returned and not a copy, so the caller must not assume a new
  // one.
  if (!body || _Offset) return body;
  return body->GetInfra()->CreatePersistentBodyFromTransfo(body, GetTransformation(of), journal);
}

// Both sides of a wall keep their distance, so that the other side needs another skin.
ZavPersistentBody* ZavRiloShapeHyperNavigator::ReplicateSkin(ZavPersistentBody* skin, const ZavListPtrZavFace& replaced,
                                                             ZavHoxJournalList* journal) const {
  // Mirrors and patterns just move the skin; the rest is for walls only.
  if (!skin || !_Offset) return ReplicatePersistentBody(skin, ZavListPtrZavCell(replaced), journal);
  const ZavBody& body = *_Offset->GetLiveBody()->GetBody();
  short own = -1;
  // The first replaced face that can be matched settles the offset for the whole skin; later ones
  // are not compared.
  for (const ZavFace* face : replaced) {
    ZavSurParam at;
    ZavMathVector outwards, along;
    const ZavMathPoint point = face->GetInnerPoint();
    // Fills own with the number of the skin that the face lies on, which the distance below is
    // measured from.
    if (!_Offset->BelongsToOffsetGroup(face, &own) || own < 0 || !face->GetSurface()->GetParamOfPoint(point, at) ||
        !body.GetOutwardNormal(face, at, outwards))
      continue;
    ZavListPtrZavFace faces;
    skin->GetBody()->GetAllFaces(faces);
    // Seeks a face of the new skin that has the same point, to learn which way the new skin is
    // oriented there.
    for (const ZavFace* each : faces) {
      if (!each->GetSurface()->GetParamOfPoint(point, at) || !skin->GetBody()->GetOutwardNormal(each, at, along))
        continue;
      ZavPersistentCellInfra& infra = *skin->GetInfra();
      const ZavTopData data(infra.GetSoftwareConfiguration(), journal);
      ZavThick beside(infra.GetFactory(), &data, skin->GetBody());
      const double distance = _Offset->GetDistance(own, _Instance);
      // The sign makes up for the orientation of the new skin. At a distance of 3, a skin whose
      // normal agrees with that of the wall is offset by -3, and an opposed one by 3.
      beside.SetDefaultOffsetValue(along.Dot(outwards) > 0 ? -distance : distance);
      return infra.RunTopOperator(&beside, {skin});
    }
  }
  // Reached if no face of the wall could be matched with the new skin, so callers must expect
  // null.
  return nullptr;
}

// --- Values of features -----------------------------------------------------------------------------------------

static ZavListPtrZavCell FacesOf(const ZavDeclarativeManifold* feature) {
  ZavListPtrZavFace faces;
  if (feature) feature->GetFaces(faces);
  return ZavListPtrZavCell(faces);
}

// Where along a fillet a value counts. False for those of a whole feature.
static bool GetPlace(const ZavManifoldParameter& parameter, ZavMathPoint& place) {
  const auto* radius = parameter.GetAs<ZavManifoldHValue>();
  if (radius) return radius->GetHVertex() && radius->GetHVertex()->GetPosition(place);
  const auto* fillet = ZavCast<ZavBoneFillet>(parameter.GetDeclaration());
  // Ids of local ratios count from 1 and the radii from 0, so id 1 reads radii[0]. An id beyond
  // the list has no place.
  if (parameter.GetKey() != ZavManifoldParameter::FilletLocalRatio || !fillet) return false;
  const auto& radii = fillet->GetDefinition().localRadii;
  if (parameter.GetId() < 1 || parameter.GetId() > radii.size()) return false;
  place = radii[parameter.GetId() - 1].at;
  return true;
}

// Fillets may be counted from either end.
bool ZavRiloShapeHyperNavigator::RunsBackwards(const ZavBoneFillet& fillet, const ZavBoneFillet& image) const {
  const auto &radii = fillet.GetDefinition().localRadii, &others = image.GetDefinition().localRadii;
  if (radii.empty() || others.empty()) return false;
  // Carries the first place of the source over and sees which end of the image is nearer. Across
  // x=5 a start at (0,0,0) lands on (10,0,0); if the image ends there, it runs backwards. A tie
  // counts as forwards.
  const ZavMathPoint start = ReplicateMathPoint(radii.front().at, FacesOf(&fillet));
  return start.DistanceTo(others.back().at) < start.DistanceTo(others.front().at);
}

ZavManifoldParameter* ZavRiloShapeHyperNavigator::ReplicateParameter(
    const ZavManifoldParameter& source, const ZavListPtrZavManifoldParameter& others) const {
  if (source.GetKey() == ZavManifoldParameter::FilletLocalDistance) return nullptr;  // goes with the share there, too
  const ZavDeclarativeManifold* feature = ReplicateDeclarativeManifold(source.GetDeclaration());
  // Instances of a pattern and skins of an offset are no patterns of their own.
  ZavCellManifoldGroup* group = _Mirrors ? ReplicateCellManifoldGroup(source.GetDeclarationCMG()) : nullptr;
  // Without a feature there must be a group other than its own, as a pattern that is its own
  // mirror image has no second parameter to update.
  if (!feature && (!group || group == source.GetDeclarationCMG())) return nullptr;
  ZavMathPoint place;
  // Local values are matched by place and not by id, since the image may be counted from the other
  // end.
  const bool isLocal = GetPlace(source, place);
  if (isLocal) place = ReplicateMathPoint(place, FacesOf(source.GetDeclaration()));
  unsigned id = source.GetId();
  // Activation ids are the instance number plus one. In a row of 5 counted the other way round, id
  // 2 is instance 1, its counterpart is instance 3, and the result is id 4.
  if (source.GetKey() == ZavManifoldParameter::PatternActivation)
    id = GetInstanceThere(static_cast<short>(id - 1), source.GetDeclarationCMG(), group) + 1;
  ZavManifoldParameter* image = nullptr;
  double nearest = std::numeric_limits<double>::max();
  for (ZavManifoldParameter* other : others) {
    if (other == &source || other->GetDeclaration() != feature || other->GetDeclarationCMG() != group ||
        other->GetKey() != source.GetKey())
      continue;
    ZavMathPoint there;
    if (!isLocal && other->GetId() == id) return other;
    // The nearest candidate wins, with no limit on its distance.
    if (isLocal && GetPlace(*other, there) && there.DistanceTo(place) < nearest)
      nearest = there.DistanceTo(place), image = other;
  }
  return image;
}

// The number that an instance has in the pattern's image. That may count the other way round, and rings may begin
// anywhere. Any other order is refused: the wrong instance would stay in place.
short ZavRiloShapeHyperNavigator::GetInstanceThere(short instance, ZavCellManifoldGroup* pattern,
                                                   ZavCellManifoldGroup* image, bool* backwards) const {
  ZavListPtrZavFace faces;
  pattern->GetFaces(faces);
  // Reads _Mirrors directly, so the whole method is for mirrors only.
  const ZavCellManifoldPatternNavigator own(ZavLiveBody::GetLiveBody(_Mirrors->GetBody(faces[1])), pattern);
  const short count = own.GetNumberOfInstances();
  std::vector<std::pair<short, short>> numbers;  // here and there
  for (ZavFace* face : faces) {
    ZavListPtrZavFace there;
    // Faces without an image are left out; the remaining pairs still have to agree on one order.
    if (!ReplicateCells(ZavListPtrZavFace{face}, there)) continue;
    const ZavCellManifoldPatternNavigator other(GetLiveBody(there[1]), image);
    numbers.push_back({own.GetInstanceOf(face), other.GetInstanceOf(there[1])});
  }
  const bool isRing = own.GetSpecification().IsFullCircle();
  // Tries the same direction first and then the opposite one, except for patterns of type General,
  // whose order cannot be reversed.
  for (const int way : {1, -1}) {
    if (numbers.empty() || (way < 0 && own.GetSpecification().GetPatternType() == Specification::General)) break;
    // Wraps a number into the range from 0 to count - 1: with a count of 6, -1 becomes 5.
    const auto around = [&](int number) { return static_cast<short>((number % count + count) % count); };
    // The number there that instance 0 here would have. In a ring of 6 with the pairs (0,2) and
    // (1,1), forwards expects 3 for instance 1 and fails; backwards gives 2 - 1 = 1 and fits, so
    // instance 4 maps to 2 - 4 = -2, that is 4.
    const short first = around(numbers[0].second - way * numbers[0].first);
    const auto fits = [&](const auto& each) { return each.second == around(first + way * each.first); };
    // Anything but a full ring must begin exactly at one end, at 0 or at count - 1, because a
    // shifted row would run past its end.
    if ((!isRing && first != (way > 0 ? 0 : count - 1)) || !std::all_of(numbers.begin(), numbers.end(), fits)) continue;
    if (backwards) *backwards = way < 0;
    return around(first + way * instance);
  }
  // Also thrown if no face had an image, since then no order can be proven.
  throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
}

std::optional<ZavRiloShapeHyperNavigator::OwnImage> ZavRiloShapeHyperNavigator::GetOwnImage(
    ZavCellManifoldGroup* pattern) const {
  const auto* specification = pattern->GetManifoldAttribute<Specification>();
  // Answers only for a pattern that the mirror maps onto itself; all other cases give an empty
  // result.
  if (!_Mirrors || !specification || ReplicateCellManifoldGroup(pattern) != pattern) return {};
  // Only a rotation can begin at another instance after mirroring; for the other types the shift
  // is taken as 0.
  const bool isRing = specification->GetPatternType() == Specification::Rotation;
  return OwnImage{_Mirror->GetNormal(), isRing ? GetInstanceThere(0, pattern, pattern) : short(0)};
}

bool ZavRiloShapeHyperNavigator::UpdatePatternParameter(const ZavManifoldParameter& source,
                                                        ZavManifoldParameter& image) const {
  bool backwards = false;
  // Comes first, because it also finds out whether the image counts backwards, which the step
  // below needs. The result of the method does not reflect a change of the kept instance.
  image.SetKeptInstance(
      GetInstanceThere(source.GetKeptInstance(), source.GetDeclarationCMG(), image.GetDeclarationCMG(), &backwards));
  // Writes only a value that differs and tells whether it was accepted, so an unchanged parameter
  // is not reported as updated.
  const auto set = [&](auto& own, const auto& value) {
    return !(own.GetValue() == value) && own.SetValue(value, ZavManifoldParameter::ByReplication) == S_OK;
  };
  if (const auto* step = source.GetAs<ZavManifoldVector>()) {
    const ZavMathVector there = ReplicateMathVector(step->GetValue(), {});
    // Counting backwards reverses the step once more: across x=0 a step of (10,0,0) becomes
    // (-10,0,0), and (10,0,0) again if the image begins at its other end.
    return set(*image.GetAs<ZavManifoldVector>(), backwards ? there * -1 : there);
  }
  if (const auto* presence = source.GetAs<ZavManifoldPatternActivationInstanceValue>()) {
    auto& own = *image.GetAs<ZavManifoldPatternActivationInstanceValue>();
    // Only the mode is copied. The instance number stays that of the image, since the two may be
    // numbered differently.
    return set(own, ZavPatternActivationInstanceStructure(own.GetValue().GetInstance(),
                                                          presence->GetValue().GetActivationMode()));
  }
  // The axes of both may point the same way or not.
  const auto* turn = source.GetAs<ZavManifoldValue>();
  // Initial values of opposite sign reveal opposed axes: if these were 30 and -30, a new value of
  // 45 is written as -45.
  if (auto* own = turn ? image.GetAs<ZavManifoldValue>() : nullptr)
    return set(*own, own->GetInitialValue() * turn->GetInitialValue() < 0 ? -turn->GetValue() : turn->GetValue());
  return image.ReplicateValue(source);
}

bool ZavRiloShapeHyperNavigator::UpdateManifoldParameter(const ZavManifoldParameter& source,
                                                         ZavManifoldParameter& image,
                                                         const ZavListPtrZavManifoldParameter& all) const {
  if (_Offset) return ZavRiloOffsetUtilities::UpdateManifoldParameter(*_Offset, _Instance, &source, &image, all);
  if (source.GetKey() == ZavManifoldParameter::OffsetThickness) return image.ReplicateValue(source);
  // Parameters of a group go to the pattern rules, which renumber instances and may reverse steps.
  if (source.GetDeclarationCMG()) return UpdatePatternParameter(source, image);
  if (source.GetActive() != image.GetActive()) {
    // When the activity differs, the value goes along with it, and this counts as a change
    // whatever becomes of the value.
    image.SetActive(source.GetActive(), ZavManifoldParameter::ByReplication);
    image.ReplicateValue(source);
    return true;
  }
  const bool isDistance = source.GetKey() == ZavManifoldParameter::FilletLocalDistance;
  if (isDistance || source.GetKey() == ZavManifoldParameter::FilletLocalRatio) {
    const auto *fillet = ZavCast<ZavBoneFillet>(source.GetDeclaration()),
               *other = ZavCast<ZavBoneFillet>(image.GetDeclaration());
    // What a place and its counterpart from the other end add up to: the length for distances, 1
    // for ratios. On a backwards image a ratio of 0.25 becomes 0.75, and a distance of 10 on a
    // length of 40 becomes 30.
    const double whole = isDistance && fillet ? ZavRiloFilletUtilities::ComputeLength(fillet) : 1;
    const double place = source.GetAs<ZavManifoldValue>()->GetValue();
    const double there = fillet && other && RunsBackwards(*fillet, *other) ? whole - place : place;
    auto* own = image.GetAs<ZavManifoldValue>();
    return own->GetValue() != there && own->SetValue(there, ZavManifoldParameter::ByReplication) == S_OK;
  }
  const auto* direction = source.GetAs<ZavManifoldVector>();
  auto* own = image.GetAs<ZavManifoldVector>();
  // Only vectors need turning; other values are copied as they are.
  if (!direction || !own) return image.ReplicateValue(source);
  const ZavMathVector there = ReplicateMathVector(direction->GetValue(), FacesOf(source.GetDeclaration()));
  return !(there == own->GetValue()) && own->SetValue(there, ZavManifoldParameter::ByReplication) == S_OK;
}

// --- Ribbons ----------------------------------------------------------------------------------------------------

static ZavListPtrZavEdge ImagesOf(const ZavRiloShapeHyperNavigator& navigator, const ZavListPtrZavEdge& edges) {
  ZavListPtrZavCell cells;
  ZavListPtrZavEdge images;
  // All or nothing: if one edge has no image, the list stays empty and the ribbon is not
  // replicated.
  if (navigator.ReplicateCells(ZavListPtrZavCell(edges), cells))
    for (ZavCell* cell : cells) images.Append(cell->GetAsEdge());
  return images;
}

double ZavRiloShapeHyperNavigator::ReplicateRadius(double radius, const ZavListPtrZavEdge& at) const {
  if (!_Offset) return radius;
  // The first edge with a skin around it decides the radius for the whole list. If there is none
  // the result is 0, which the fillet treats as a sharp edge.
  for (const ZavEdge* edge : at)
    if (_Offset->GetSkinAround(edge) >= 0) return _Offset->GetFilletParameterImage(radius, edge, _Instance);
  return 0;
}

std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRiloShapeHyperNavigator::ReplicateEdgeFilletRibbon(
    const ZavDynEdgeFilletRibbon& ribbon) const {
  const ZavListPtrZavEdge edges = ImagesOf(*this, ribbon.GetSupport());
  // Edges that map onto themselves are refused too, otherwise the same fillet would be made twice.
  if (edges.IsEmpty() || edges.IsSameSet(ribbon.GetSupport())) return nullptr;
  auto image = std::make_unique<ZavDynEdgeFilletRibbon>(ribbon);
  image->MoveTo(edges, GetTransformation(ZavListPtrZavCell(ribbon.GetSupport())));
  if (!_Offset) return image;
  const ZavGeoFactory& factory = *_Offset->GetLiveBody()->GetBody()->GetFactory();
  for (ZavDynFilletRadius* radius : image->GetRadii()) {
    if (!radius) continue;
    const double there = ReplicateRadius(radius->GetRadius(), ribbon.GetSupport());
    // Radii within the resolution are set to exactly 0. A negative one, where the wall leaves no
    // room for the rounding, marks the whole ribbon as vanished, even if its other radii are
    // positive.
    const bool isSharp = std::abs(there) <= factory.GetResolution();  // a fillet may run out at one end
    radius->SetRadius(isSharp ? 0 : there);
    if (!isSharp && there < 0) image->SetIsVanished(true);
  }
  // Single zero radii are allowed, but a ribbon with nothing else has no fillet left.
  if (ZavRiloRibbonUtilities::AllRadiiNull(image.get(), factory)) image->SetIsVanished(true);
  return image;
}

std::unique_ptr<ZavDynChamferRibbon> ZavRiloShapeHyperNavigator::ReplicateChamferRibbon(
    const ZavDynChamferRibbon& ribbon) const {
  const ZavListPtrZavEdge edges = ImagesOf(*this, ribbon.GetEdge());
  if (edges.IsEmpty() || edges.IsSameSet(ribbon.GetEdge())) return nullptr;
  ZavListPtrZavFace supports;
  for (ZavFace* face : ribbon.GetSupport())
    if (!ReplicateCells(ZavListPtrZavFace{face}, supports)) supports.Append(face);  // what all instances stand on
  double left = ribbon.GetLeftValue(), right = ribbon.GetRightValue();
  // Only walls alter the two values. If they cannot be converted, there is no ribbon at all rather
  // than one of the wrong size.
  if (_Offset && !ZavRiloOffsetUtilities::ReplicateChamferValues(*_Offset, _Instance, ribbon, left, right))
    return nullptr;
  return std::make_unique<ZavDynChamferRibbon>(edges, supports, ribbon.GetTypeChamfer(), left, right,
                                               ribbon.GetPropagationType());
}
