/*
 * Declares a wall on the result of an edit: it sorts face manifolds of the output by the skin on
 * which they lie and groups them with what they stand for in the source body. CreateImageManifolds
 * walks the face manifolds of the first input body, ImagesOnSkins follows their cells into the
 * output, and SkinOf picks the skin of a face. The references come from a duplicate of the source
 * body, which has to exist before the walk. In Shell mode a wall that fails the final check is
 * removed again, and the edit still succeeds.
 */
#include "ZavCellManifoldOffsetCreator.h"

#include <algorithm>
#include <cmath>

#include "ZavCellManifoldGroupUtilities.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavOffsetDeclaration.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentCellsBasedCellManifoldsManager.h"
#include "ZavRiloOffsetChecker.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeUtilities.h"

// The skin that a face belongs to, -1 for none: by its distance where distances are known, else by the number that the
// history gives it.
int ZavCellManifoldOffsetCreator::SkinOf(const ZavBody& before, const ZavFace& origin, const ZavFace& image,
                                         int type) const {
  const int count = static_cast<int>(_Values.size());
  // Outside Shell mode the number from the history is itself the index of the skin: with two
  // values, 0 and 1 pass and 2 gives -1. A negative number passes unchanged and counts as no skin
  // for the caller.
  if (mode != Shell) return type < count ? type : -1;
  ZavSurParam at;
  ZavMathVector outwards;
  const ZavMathPoint point = image.GetInnerPoint();
  if (!origin.GetSurface()->GetParamOfPoint(point, at) || !before.GetOutwardNormal(&origin, at, outwards)) return -1;
  // Positive where the image went into the material. With an outward normal of +z, the origin at z
  // = 0 and the image at z = -2 this gives 2, so that values of 0 and 2 select skin 1.
  const double inwards = (origin.GetSurface()->EvalPoint(at) - point).Dot(outwards);
  const auto isNearer = [&](double a, double b) { return std::abs(a - inwards) < std::abs(b - inwards); };
  const auto nearest = std::min_element(_Values.begin(), _Values.end(), isNearer);
  const double thickness = std::abs(_Values.back() - _Values.front());
  // Being nearest is not enough, since some value is nearest to any face; the distance must also
  // match that value within a play that depends on the thickness.
  const bool lies = std::abs(*nearest - inwards) < ZavRiloOffsetUtilities::GetPlay(thickness);
  return lies ? static_cast<int>(nearest - _Values.begin()) : -1;
}

// What became of a manifold on each skin, but for what is on one already.
std::vector<ZavListPtrZavCellManifold> ZavCellManifoldOffsetCreator::ImagesOnSkins(
    const ZavCellManifold& manifold, const ZavBody& before, const ZavLiveBody& after,
    const ZavPersistentCellCellFollower& follower, const ZavListPtrZavCellManifold& onSkins) const {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  std::vector<ZavListPtrZavCellManifold> images(_Values.size());
  for (ZavCell* origin : manifold.GetCells()) {
    ZavListPtrZavCell cells;
    std::vector<int> types;
    follower.GetCellsRepresentationsInOutputBodyWithTypes({origin}, cells, types);
    for (int i = 1; i <= cells.Size(); ++i) {
      out << cells[i]->GetTag() << ' ' << types[i - 1] << '\n';
      const ZavFace* face = cells[i]->GetAsFace();
      const int skin = face ? SkinOf(before, *origin->GetAsFace(), *face, types[i - 1]) : -1;
      ZavCellManifold* image = skin < 0 ? nullptr : after.GetCellManifold(face);
      // Several cells may lead to the same manifold, and one that an earlier input manifold placed
      // on a skin stays there.
      if (image && !onSkins.Contains(image)) images[skin].AppendIfAbsent(image);
    }
  }
  return images;
}

HRESULT ZavCellManifoldOffsetCreator::CreateImageManifolds() {
  auto* manager = dynamic_cast<ZavPersistentCellsBasedCellManifoldsManager*>(GetManager());
  if (!manager || !manager->GetOutputLiveBody() || manager->GetInputPersistentBodies().IsEmpty()) return E_FAIL;
  ZavPersistentCellInfra& infra = _Infra ? *_Infra : *manager->GetPersistentCellInfra();
  ZavPersistentBody *input = manager->GetInputPersistentBody(1), *output = manager->GetOutputPersistentBody();
  const ZavLiveBody* before = ZavLiveBody::GetLiveBody(input->GetBody());
  if (!before) return E_FAIL;
  const ZavLiveBody* source = ZavLiveBody::GetLiveBody(infra.GetBodyFromPersistentBody(_Source));
  if (!source) ZAV_THROW(InvalidInternalData);

  ZavLiveBody& live = *manager->GetOutputLiveBody();
  ZavGeoFactory* factory = live.GetBody()->GetFactory();
  ZavBody* copy = nullptr;
  ZavHoxJournalList toCopy;
  if (source->Duplicate(factory, nullptr, copy, &toCopy) != S_OK) ZAV_THROW(InvalidInternalData);
  const auto referencesOf = [&](const ZavCellManifold& manifold) {
    // Goes from the input cells to those of the source body, then to their manifolds, and through
    // the journal to the duplicate, as the wall refers to the duplicate and not to the source.
    ZavListPtrZavCell cells;
    ZavListPtrZavCellManifold own, references;
    for (ZavCell* cell : manifold.GetCells()) infra.GetCellImages(cell, input, _Source, cells);
    source->GetCellManifolds(cells, own);
    for (ZavCellManifold* each : own)
      if (ZavCellManifold* image = ZavRiloShapeUtilities::GetImageCellManifold(each, &toCopy)) references.Append(image);
    return references;
  };

  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "Dump of result cells and type : \n";
  ZavOffsetDeclaration wall(static_cast<int>(_Values.size()), mode == Thickness ? 10 : 0);
  ZavListPtrZavCellManifold onSkins, manifolds;
  before->GetCellManifolds(2, manifolds);
  const ZavPersistentCellCellFollower follower(&infra, {input}, output);
  for (const ZavCellManifold* manifold : manifolds) {
    const auto images = ImagesOnSkins(*manifold, *input->GetBody(), live, follower, onSkins);
    // The rim of an opening has no counterpart: it leads from one skin to the other.
    const auto isThere = [](const ZavListPtrZavCellManifold& skin) { return !skin.IsEmpty(); };
    // With two skins, images on one of them are not enough, so the manifold is left out and its
    // images stay free for a later one. With a single skin no counterpart is asked for.
    if (images.size() > 1 && std::count_if(images.begin(), images.end(), isThere) < 2) continue;
    for (size_t skin = 0; skin < images.size(); ++skin) {
      if (images[skin].IsEmpty()) continue;
      onSkins.Append(images[skin]);
      wall.Append(static_cast<int>(skin), {images[skin], referencesOf(*manifold), mode == Shell ? _Values[skin] : 0});
    }
  }
  out << '\n';
  const auto reference = SharedPtr<ZavOffsetReference>::Take(new ZavOffsetReference(copy));
  ZavCellManifoldGroup* declared = onSkins.IsEmpty() ? nullptr : wall.AddTo(live, reference);
  // Where a side ran into others or vanished, later edits could not rely on the wall.
  if (declared && (mode != Shell || ZavRiloOffsetChecker(live).Run() == 0)) return S_OK;
  // The declaration alone is taken back; the result of the edit stays and counts as a success.
  if (declared) ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(live, declared);
  return S_OK;
}
