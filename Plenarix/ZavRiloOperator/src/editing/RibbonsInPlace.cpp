/*
 * Changes the size of fillets and chamfers directly on a body and then brings their declarations
 * up to date. CanTake decides whether a changed parameter can be handled this way, Resize collects
 * the changes in one ZavTopResizeRibbons and runs it, and Declare replaces the ribbons'
 * declarative manifolds in the live body of the result. CanTake belongs before Resize, which does
 * not repeat its tests, and Declare after it, as it follows faces from the old body into the new
 * one.
 */
#include "RibbonsInPlace.h"

#include <algorithm>
#include <limits>
#include <map>
#include <optional>
#include <vector>

#include "ZavBody.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopResizeRibbons.h"

using Key = ZavManifoldParameter::Key;

// Whether a ribbon runs right around the end of another one, as a rim around a rounded corner does: as a part of a ring
// there, which can get wider or narrower.
static bool RunsAround(const ZavFace* face, const ZavDeclarativeManifold* ribbon) {
  // The surface of the touching face is tested and not the whole ribbon: a constant fillet counts
  // where it is a torus, but not where the same fillet is a cylinder.
  const auto* fillet = ZavCast<const ZavBoneFillet>(ribbon);
  return fillet && fillet->IsConstant() && face->GetSurface()->GetCanonicalType() == ZavTypeId_Torus;
}

// A larger or smaller one would leave a piece of the side between them, or take it away. So would the small face in
// which three chamfers meet.
bool RibbonsInPlace::StandsAlone(const ZavDeclarativeManifold* ribbon, const ZavBody& body) {
  ZavListPtrZavFace corners;
  // Only chamfers are asked for corner patches; for a fillet the list stays empty and the next
  // test passes.
  if (ZavCast<const ZavBoneChamfer>(ribbon))
    ZavRiloBoneUtilities::GetPatches(*body.GetLiveBody(), {const_cast<ZavDeclarativeManifold*>(ribbon)}, corners);
  if (!corners.IsEmpty()) return false;
  ZavListPtrZavFace own, beside;
  ribbon->GetFaces(own);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(own, &body, beside);
  // A ribbon without smooth neighbours stands alone, as none_of is true for an empty list. A
  // neighbouring ribbon rules it out, unless this one is a fillet and the neighbour runs around
  // its end.
  return std::none_of(beside.begin(), beside.end(), [&](const ZavFace* face) {
    const ZavDeclarativeManifold* other = body.GetLiveBody()->GetDeclarativeManifold(face);
    return ZavRiloBoneUtilities::IsRibbon(other) && !(ZavCast<const ZavBoneFillet>(ribbon) && RunsAround(face, other));
  });
}

static ZavListPtr<ZavSurface> SurfacesOf(const ZavListPtrZavFace& faces) {
  ZavListPtr<ZavSurface> surfaces;
  // Faces often share a surface; keeping each surface once spares RunsAlongRound from testing the
  // same pair again.
  for (const ZavFace* face : faces) surfaces.AppendIfAbsent(face->GetSurface());
  return surfaces;
}

// Whether two cylinders are parallel, or two tori turn around one axis.
static bool RunAlongEachOther(const ZavSurface& one, const ZavSurface& other) {
  // About 0.06 degrees. For cylinders only the directions count, not how far apart the axes are.
  constexpr double Same = 1e-3;  // radians
  ZavMathAxis first, second;
  return ZavRiloFilletUtilities::TurnAroundOneAxis(one, other) ||
         (one.GetCanonicalType() == ZavTypeId_Cylinder && other.GetCanonicalType() == ZavTypeId_Cylinder &&
          one.GetAxisSystem(first) && other.GetAxisSystem(second) &&
          first.GetThirdDirection().IsParallel(second.GetThirdDirection(), Same));
}

// As the round at the foot of a step that is as high as its two rounds. A side would come up between them, or go.
// Others only cross the round that they lean on.
static bool RunsAlongRound(const ZavDeclarativeManifold* ribbon) {
  ZavListPtrZavCellManifold sides[2];
  ZavListPtrZavFace own, beside;
  ZavRiloBoneUtilities::GetSupports(ribbon, sides[0], sides[1]);
  // Only supports that are fillets themselves are collected. If neither side has one, beside stays
  // empty and the answer is false.
  for (const auto& side : sides)
    for (const ZavCellManifold* manifold : side)
      if (ZavCast<const ZavBoneFillet>(manifold->GetDeclarativeManifold())) manifold->GetFaces(beside);
  ribbon->GetFaces(own);
  for (const ZavSurface* one : SurfacesOf(own))
    for (const ZavSurface* other : SurfacesOf(beside))
      if (RunAlongEachOther(*one, *other)) return true;
  return false;
}

// By how much a cone between two sides that lean gets wider, where all of its radii change alike.
static std::optional<double> GrowthOfCone(const ZavManifoldParameter& radius,
                                          const ZavListPtrZavManifoldParameter& changed) {
  constexpr double Same = 1e-6;
  const ZavBoneFillet* fillet = radius.GetDeclaration()->GetAsBoneFillet();
  ZavListPtrZavFace faces;
  fillet->GetFaces(faces);
  std::vector<double> growths;
  double least = std::numeric_limits<double>::max();
  // Only active local radii of this very fillet count; changes to other ribbons in the same list
  // are passed over.
  for (ZavManifoldParameter* each : changed)
    if (const auto* value = each->GetAsHValue(); value && value->GetActive() && each->GetDeclaration() == fillet) {
      growths.push_back(value->GetValue() - value->GetInitialValue());
      least = std::min(least, value->GetValue());
    }
  const auto isCone = [](const ZavFace* face) { return face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone; };
  // Every local radius in the definition must be among the changed ones. If one were left out, it
  // would keep its value while the others grow, and the cone would not grow evenly.
  const bool isWhole = !growths.empty() && growths.size() == fillet->GetDefinition().localRadii.size();
  if (!isWhole || least <= 0 || !std::all_of(faces.begin(), faces.end(), isCone)) return {};
  // The exit above has ruled out an empty list, for which minmax would be undefined.
  const auto [low, high] = std::ranges::minmax(growths);
  // Radii 2 and 5 that become 3 and 6 both grow by 1, so the result is 1. If they become 3 and 7,
  // the growths 1 and 2 differ by more than Same and there is no result.
  return high - low < Same ? std::optional(growths.front()) : std::nullopt;
}

bool RibbonsInPlace::CanTake(const ZavManifoldParameter& changed, const ZavListPtrZavManifoldParameter& all,
                             const ZavBody& body) {
  // A local radius can't be judged alone: whether it fits depends on the other radii of its
  // fillet, hence the look at the whole list.
  if (changed.GetKey() == Key::FilletLocalRadius) return GrowthOfCone(changed, all).has_value();
  const ZavManifoldValue* size = changed.GetAs<ZavManifoldValue>();
  const int key = changed.GetKey();
  // From here on there is an active length above zero; an angle or a size of zero is turned down.
  if (!size || !size->IsLength() || !changed.GetActive() || size->GetValue() <= 0) return false;
  // Chamfers of any other definition type are refused.
  constexpr int TwoLengths = 0, LengthAndAngle = 2;
  const ZavBoneChamfer* chamfer =
      key == Key::ChamferFirst || key == Key::ChamferSecond ? changed.GetDeclaration()->GetAsBoneChamfer() : nullptr;
  const bool isKnown =
      chamfer && (chamfer->GetDefinition().type == TwoLengths || chamfer->GetDefinition().type == LengthAndAngle);
  const ZavBoneFillet* fillet = key == Key::FilletRadius ? changed.GetDeclaration()->GetAsBoneFillet() : nullptr;
  const bool isWidth = fillet && fillet->GetDefinition().radiusType != 0;  // across the fillet: no radius
  // The two kinds face different tests: a fillet must not run along a round that it leans on, a
  // chamfer must have no ribbon or corner patch next to it.
  return (key == Key::FilletRadius && !isWidth && !RunsAlongRound(changed.GetDeclaration())) ||
         (isKnown && StandsAlone(changed.GetDeclaration(), body));
}

ZavPersistentBody* RibbonsInPlace::Resize(ZavPersistentBody* body, const ZavListPtrZavManifoldParameter& changed,
                                          ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = *body->GetInfra()->GetAsRiloInfra();
  // The data below keeps a pointer to this journal, so the journal has to be declared first and
  // outlive the operator.
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &journal);
  ZavTopResizeRibbons resize(infra.GetFactory(), &data, body->GetBody());
  // Growth factors for the first and second length of each chamfer, where 1 means unchanged.
  std::map<const ZavBoneChamfer*, std::pair<double, double>> widths;
  // The map is sorted by address, which can differ from run to run; this list gives the operator
  // the chamfers in a stable order.
  std::vector<const ZavBoneChamfer*> chamfers;  // as they came
  bool isNeeded = false;
  ZavListPtrZavDeclarativeManifold cones;
  for (ZavManifoldParameter* parameter : changed) {
    // Each local radius arrives as a parameter of its own, but GrowthOfCone already covers them
    // all, so a cone is appended only for the first one.
    if (parameter->GetKey() == Key::FilletLocalRadius && !cones.Contains(parameter->GetDeclaration())) {
      ZavListPtrZavFace faces;
      parameter->GetDeclaration()->GetFaces(faces);
      // The three kinds are measured differently: a cone gets the length to add, a fillet its new
      // radius and a chamfer factors. Radii that don't change alike give 0 here, which is why
      // CanTake has to come first.
      resize.AppendCone(faces, GrowthOfCone(*parameter, changed).value_or(0));
      cones.Append(parameter->GetDeclaration());
      isNeeded = true;
    }
    const ZavManifoldValue* size = parameter->GetAsValue();
    // An unchanged value adds nothing, so a list of such values alone leaves isNeeded false.
    if (!size || size->GetValue() == size->GetInitialValue()) continue;
    const double growth = size->GetValue() / size->GetInitialValue();
    if (parameter->GetKey() == Key::FilletRadius) {
      ZavListPtrZavFace faces;
      parameter->GetDeclaration()->GetFaces(faces);
      resize.AppendFillet(faces, size->GetValue());
      // Rounds across the fillet change by the same difference, not in the same proportion: if the
      // fillet goes from 3 to 5, a round of 4 there becomes 6. Surfaces that give no radius are
      // left out.
      for (ZavFace* there : ZavRiloOffsetUtilities::GetRoundsAcross(*parameter->GetDeclaration(), *body->GetBody()))
        if (double radius = 0; there->GetSurface()->GetRadius(radius))
          resize.AppendFillet({there}, radius + size->GetValue() - size->GetInitialValue());
      isNeeded = true;
    } else if (parameter->GetKey() == Key::ChamferFirst || parameter->GetKey() == Key::ChamferSecond) {
      const ZavBoneChamfer* chamfer = parameter->GetDeclaration()->GetAsBoneChamfer();
      // Both lengths of a chamfer meet in one entry, whichever comes first. With two lengths, a
      // first one that goes from 2 to 3 while the second stays gives the factors 1.5 and 1.
      const auto [known, isNew] = widths.try_emplace(chamfer, 1, 1);
      if (isNew) chamfers.push_back(chamfer);
      auto& [first, second] = known->second;
      constexpr int TwoLengths = 0;
      // For the other accepted type both factors are set to 1.5 in that case, since scaling both
      // sides alike is what keeps the angle.
      if (chamfer->GetDefinition().type != TwoLengths)
        first = second = growth;  // the angle stays
      else
        (parameter->GetKey() == Key::ChamferFirst ? first : second) = growth;
    }
  }
  // Only after the loop are both factors of a chamfer known; appending earlier could miss the
  // second one.
  for (const ZavBoneChamfer* chamfer : chamfers) {
    ZavListPtrZavFace faces;
    chamfer->GetFaces(faces);
    resize.AppendChamfer(faces, widths.at(chamfer).first, widths.at(chamfer).second);
    isNeeded = true;
  }
  // Without a real change the caller gets back the very body it passed in, so an equal pointer
  // means that nothing ran.
  return isNeeded ? infra.RunTopOperator(&resize, {body}, context) : body;
}

namespace {

// Follows a ribbon into the result of an edit.
class Declaration {
 public:
  // Nothing is owned here: both bodies must outlive this object, and the result must already have
  // a live body, which is dereferenced at once.
  Declaration(ZavPersistentBody* before, ZavPersistentBody* result)
      : _Before(before), _Result(result), _Live(*result->GetBody()->GetLiveBody()) {}

  void Write(ZavDeclarativeManifold& ribbon, const std::map<int, double>& values) {
    // The ribbon belongs to the old body; its faces are followed to see which declarations hold
    // their images in the result.
    const ZavListPtrZavCellManifold own = ImagesOf(ribbon.GetCellManifolds());
    ZavListPtrZavDeclarativeManifold former;
    for (const ZavCellManifold* manifold : own) former.AppendIfAbsent(manifold->GetDeclarativeManifold());
    former.RemoveNulls();
    if (former.Contains(&ribbon)) return;  // it got the value that it had: both bodies share it
    for (const ZavDeclarativeManifold* each : former)
      if (!each->GetCellManifolds().Difference(own).IsEmpty()) return;  // part of something larger now
    const auto now = ribbon.GetAsBoneChamfer() ? CreateChamfer(*ribbon.GetAsBoneChamfer(), own, values)
                                               : CreateFillet(*ribbon.GetAsBoneFillet(), own, values);
    for (ZavDeclarativeManifold* each : former) {
      // Labels are moved to the new manifold before the former one is removed, so that none is
      // left pointing to it.
      for (ZavLiveBody::Label& label : _Live.GetLabels())
        if (label.manifold == each) label.manifold = now.get();
      _Live.RemoveDeclarativeManifold(each);
    }
    // Added once, even where several former declarations are replaced or there was none.
    _Live.AddDeclarativeManifold(now);
  }

 private:
  ZavListPtrZavCellManifold ImagesOf(const ZavListPtrZavCellManifold& manifolds) const {
    ZavListPtrZavFace faces, now;
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
    // The way leads from cell manifolds to faces, through the persistent faces to their images,
    // and from there to the cell manifolds of the result.
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, _Before, _Result, now);
    ZavListPtrZavCellManifold images;
    _Live.GetCellManifolds(ZavListPtrZavCell(now), images);
    return images;
  }
  template <class Definition>
  void MoveSides(Definition& definition) const {
    // The supports in a copied definition still belong to the old body and have to be replaced by
    // their images, or the new ribbon would refer to cells outside the result.
    definition.firstSupports = ImagesOf(definition.firstSupports);
    definition.secondSupports = ImagesOf(definition.secondSupports);
  }
  std::shared_ptr<ZavDeclarativeManifold> CreateChamfer(const ZavBoneChamfer& chamfer,
                                                        const ZavListPtrZavCellManifold& own,
                                                        const std::map<int, double>& values) const {
    // Works on a copy, so the ribbon of the old body keeps its values.
    ZavBoneChamfer::Definition definition = chamfer.GetDefinition();
    MoveSides(definition);
    // A length that is not among the changed values keeps what the old definition says.
    if (const auto first = values.find(Key::ChamferFirst); first != values.end()) definition.firstValue = first->second;
    if (const auto other = values.find(Key::ChamferSecond); other != values.end())
      definition.secondValue = other->second;
    return std::make_shared<ZavBoneChamfer>(_Result->GetBody()->GetFactory(), 0, own, std::move(definition));
  }
  std::shared_ptr<ZavDeclarativeManifold> CreateFillet(const ZavBoneFillet& fillet,
                                                       const ZavListPtrZavCellManifold& own,
                                                       const std::map<int, double>& values) const {
    ZavBoneFillet::Definition definition = fillet.GetDefinition();
    MoveSides(definition);
    definition.over = ImagesOf(definition.over);
    // A fillet needs a FilletRadius entry in values; at throws std::out_of_range without one.
    definition.radius = values.at(Key::FilletRadius);
    return std::make_shared<ZavBoneFillet>(_Result->GetBody()->GetFactory(), 0, own, std::move(definition));
  }

  ZavPersistentBody *_Before, *_Result;
  ZavLiveBody& _Live;
};

}  // namespace

void RibbonsInPlace::Declare(const ZavListPtrZavManifoldParameter& changed, ZavPersistentBody* before,
                             ZavPersistentBody* result) {
  // Grouped by ribbon, so that two changed lengths of one chamfer end up in a single new
  // declaration.
  std::map<ZavDeclarativeManifold*, std::map<int, double>> values;
  for (ZavManifoldParameter* parameter : changed)
    if (ZavRiloBoneUtilities::IsRibbon(parameter->GetDeclaration()) && parameter->GetAsValue())
      values[parameter->GetDeclaration()][parameter->GetKey()] = parameter->GetAsValue()->GetValue();
  Declaration declaration(before, result);
  // Extracting removes the entry, so a second parameter of the same ribbon finds nothing and is
  // skipped.
  for (ZavManifoldParameter* parameter : changed)  // each ribbon once, in their order
    if (const auto own = values.extract(parameter->GetDeclaration())) declaration.Write(*own.key(), own.mapped());
}
