/*
 * Offsets faces of a body, each group by its own distance, or a whole skin. Compute gathers the
 * offsets and hands them to OffsetTogether, which makes a plain move where it can and otherwise
 * goes from special forms to the general OffsetFaces. Each KernelResult carries a history, and
 * steps are chained with Then; faces and bevels have to be taken through that history with
 * ImagesOf before they are used on a later shape. When offsetting all at once fails,
 * OffsetOneByOne gets a try.
 */
#include "ZavThick.h"

#include <BRepBndLib.hxx>
#include <TopExp.hxx>
#include <algorithm>

#include "CrossedHolesKernel.h"
#include "FaceGraph.h"
#include "GroovesKernel.h"
#include "HollowKernel.h"
#include "OffsetSkinKernel.h"
#include "OperatorKernel.h"
#include "OrNoneKernel.h"
#include "ReintersectKernel.h"
#include "RoundFormsKernel.h"
#include "ShapeQueriesKernel.h"
#include "SimpleFormsKernel.h"
#include "SkinAsSolidKernel.h"
#include "SweepFacesKernel.h"
#include "ZavBevelsToKeep.h"
#include "ZavTopMoveFaces.h"

// Where bores run into others, sorting out the faces takes much longer than cutting, if it ever ends.
static KernelResult RemakeBoresThatReachOthers(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets) {
  // Works on a copy, so that `offsets` still holds the bores when they cannot be remade and the
  // general way has to do them.
  std::vector<FacesToOffset> others = offsets;
  const std::vector<FacesToOffset> bores = TakeBoresThatReachOthers(solid, others);
  const auto remade = bores.empty() ? std::nullopt : RemakeRoundForms(solid, bores);
  if (!remade) return {solid};
  for (FacesToOffset& other : others) other.faces = ImagesOf(other.faces, *remade->history);
  offsets = others;
  return *remade;
}

// Whether all of them are still there, and where they were: opposite holes in a tube lie on one cylinder, and change
// together.
static bool StayInPlace(const std::vector<TopoDS_Face>& faces, const BRepTools_History& history) {
  return std::ranges::all_of(faces, [&](const TopoDS_Face& face) {
    const std::vector<TopoDS_Face> images = ImagesOf(std::vector{face}, history);
    // A face without images is gone. One that was split passes if all its pieces lie on the old
    // surface.
    return !images.empty() &&
           std::ranges::all_of(images, [&](const TopoDS_Face& image) { return OnSameSurface(face, image); });
  });
}

// One after the other; takes out those that it has done. A hole that takes faces of another offset along is not its
// business.
static KernelResult OffsetCrossedHoles(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets) {
  KernelResult result{solid};
  // Only a failed try moves `i` on: after a success the entry is erased and the next one has taken
  // its place.
  for (size_t i = 0; i < offsets.size();) {
    const auto& [faces, distance] = offsets[i];
    const auto changed = OrNone([&] {
      return ChangeCrossedHoles(
          result.shape, faces, [&, distance = distance](const TopoDS_Shape& drill, const auto& own) {
            return OffsetFaces(drill, own, -distance);  // out of the drill is into the hole's wall
          });
    });
    std::vector<FacesToOffset> others = offsets;
    others.erase(others.begin() + static_cast<std::ptrdiff_t>(i));
    const auto stays = [&](const FacesToOffset& other) { return StayInPlace(other.faces, *changed->history); };
    // `changed` is tested first because `stays` reads its history. A change that moves or removes
    // faces of another offset is dropped, as that offset would then start from the wrong place.
    if (!changed || !std::ranges::all_of(others, stays)) {
      ++i;
      continue;
    }
    for (FacesToOffset& other : others) other.faces = ImagesOf(other.faces, *changed->history);
    result.Then(*changed);
    // `faces` and `distance` refer into the old `offsets` and must not be used after this.
    offsets = others;
  }
  return result;
}

static KernelResult OffsetOrRemake(const TopoDS_Shape& solid, std::vector<FacesToOffset> offsets,
                                   std::vector<BevelToKeep> bevels, bool onlyOrderly) {
  KernelResult result = OffsetCrossedHoles(solid, offsets);
  if (!offsets.empty()) result.Then(RemakeBoresThatReachOthers(result.shape, offsets));
  if (offsets.empty()) return result;
  // The bevels were found on `solid`, but the shape may have changed twice by now.
  bevels = ImagesOf(bevels, *result.history);
  // The fallbacks start again from here. A failing OffsetFaces throws before Then is reached, so
  // `result` still ends at this shape.
  const TopoDS_Shape from = result.shape;
  try {
    result.Then(OffsetFaces(from, offsets, false, onlyOrderly, bevels));
  } catch (const KernelFailure&) {
    // With `onlyOrderly` the failure goes up to Compute, which has other ways to try before these.
    if (onlyOrderly) throw;
    if (const auto remade = RemakeRoundForms(from, offsets)) return result.Then(*remade), result;
    const std::optional<KernelResult> bare = WithoutLostRounds(from, offsets);
    if (!bare) throw;
    result.Then(*bare);
    result.Then(OffsetFaces(bare->shape, offsets, false, false, ImagesOf(bevels, *bare->history)));
  }
  return result;
}

// What gets onto other ground opens there or reaches down to it. Where that comes to the same, the plain way tells more
// of what became of the faces.
static KernelResult OffsetOverGround(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets,
                                     const std::vector<BevelToKeep>& bevels, bool onlyOrderly) {
  const auto plainly = [&] { return OffsetOrRemake(solid, offsets, bevels, onlyOrderly); };
  const auto& [faces, distance] = offsets.front();
  // Stretching is for a solid with a single offset whose faces outgrow their ground; the rest goes
  // the plain way.
  if (IsSkin(solid) || offsets.size() != 1 || !OutgrowTheirGround(solid, faces, distance)) return plainly();
  // The walls of a cut-out form face the other way: for a distance of 2 they are offset by -2,
  // those of an added form by 2.
  const auto growWalls = [&, distance = distance](const auto& form, const auto& walls, bool isCutOut, const auto& own) {
    return OffsetFaces(form, {{walls, isCutOut ? -distance : distance}}, false, true, own);
  };
  const auto stretched = OrNone([&] { return std::optional(StretchForm(solid, faces, bevels, growWalls)); });
  if (!stretched) return plainly();
  const auto plain = OrNone([&] { return std::optional(plainly()); });
  const double volume = MeasureVolume(stretched->shape).amount;
  // The same means within a ten millionth of the volume: for 1000, a difference below 0.0001. If
  // the plain way fails, the stretched result stands.
  return plain && std::abs(MeasureVolume(plain->shape).amount - volume) < 1e-7 * volume ? *plain : *stretched;
}

// The same outcome, made beside the skin instead of changing it.
static KernelResult AsNew(const TopoDS_Shape& skin, const KernelResult& offset) {
  KernelResult made{offset.shape};
  TopTools_IndexedMapOfShape cells;
  TopExp::MapShapes(skin, cells);
  // Images are entered as generated, not modified, so the skin's own cells do not count as
  // changed. Wires and shells are skipped, since BRepTools_History does not keep them.
  for (int i = 1; i <= cells.Extent(); i++)
    if (BRepTools_History::IsSupportedType(cells(i)))
      for (const TopoDS_Shape& image : offset.history->Modified(cells(i))) made.history->AddGenerated(cells(i), image);
  return made;
}

// Where flat faces go that look the same way: an offset of these is a move.
std::optional<ZavMathVector> ZavThick::FindMove(const std::vector<Offset>& offsets) const {
  if (!_Body->IsVolumic() || offsets.size() != 1 || offsets[0].distance == 0) return {};
  std::optional<ZavMathVector> out;
  for (const ZavFace* face : offsets[0].faces) {
    ZavMathVector own;
    // One face that is not flat, or has no outward normal to be found, rules out a move for the
    // whole offset.
    if (!face->GetSurface()->IsPlane() || !_Body->GetOutwardNormal(face, face->GetInnerParam(), own)) return {};
    // Unit normals that look opposite ways differ by 2, so both sides of a plate are not taken for
    // one move. Faces looking along (0, 0, 1) with distance 5 give the move (0, 0, 5).
    if (out && (*out - own).Norm() > 1e-9) return {};
    out = own;
  }
  return out ? std::optional(*out * offsets[0].distance) : std::nullopt;
}

// On what the body has become; `from` leads there from its cells.
KernelResult ZavThick::OffsetTogether(const std::vector<Offset>& offsets, const KernelResult& from,
                                      bool onlyOrderly) const {
  // The direction is read from the original body, but the move is carried out on `from.shape`,
  // with the history telling what became of the faces.
  if (const std::optional<ZavMathVector> way = FindMove(offsets)) {
    ZavTopMoveFaces move(GetFactory(), nullptr, _Body);
    move.Append(offsets[0].faces, ZavMathTransformation(*way));
    move.SetBevelsFollow(_BevelsFollow);
    return move.Move(from.shape, *from.history);
  }
  std::vector<FacesToOffset> together;
  std::vector<TopoDS_Face> all;
  for (const Offset& offset : offsets) {
    if (offset.distance == 0) continue;
    together.push_back({ImagesOf(ZavFacesOf(*_Body, offset.faces), *from.history), offset.distance});
    all.insert(all.end(), together.back().faces.begin(), together.back().faces.end());
  }
  KernelResult result = WithSimpleForms(from.shape, all);
  // WithSimpleForms may have replaced the faces, so they are looked up again before the next step.
  for (FacesToOffset& offset : together) offset.faces = ImagesOf(offset.faces, *result.history);
  if (const auto past = WidenPastPockets(result.shape, together)) {
    result.Then(*past);
    if (together.empty()) return result;
  }
  // These are bevels of `from.shape`, and stay so, because WithGroovesFilled compares against that
  // shape. Only the copy for OffsetOverGround is taken further, through `result.history`.
  const auto bevels = ImagesOf(ZavBevelsToKeep(*_Body, _BevelsFollow), *from.history);
  result.Then(OffsetOverGround(result.shape, together, ImagesOf(bevels, *result.history), onlyOrderly));
  return WithGroovesFilled(from.shape, result,
                           _BevelsFollow ? bevels : ImagesOf(ZavBevelsToKeep(*_Body), *from.history));
}

// Faces that run on smoothly from each other go along with each other.
bool ZavThick::RunOnSmoothly(const std::vector<Offset>& offsets) const {
  const FaceGraph graph(ZavShapeOf(*_Body));
  // -1 marks faces that are not offset; the others hold the place of their offset in `offsets`.
  std::vector<int> offsetOf(graph.NbFaces(), -1);
  for (size_t i = 0; i < offsets.size(); ++i)
    for (const TopoDS_Face& face : ZavFacesOf(*_Body, offsets[i].faces))
      offsetOf[graph.FindFace(face)] = static_cast<int>(i);
  for (int link = 0; link < static_cast<int>(graph.Links().size()); ++link) {
    const auto& [edge, first, second, start, end, crowded] = graph.Links()[link];
    // Leaves out edges with one face only, and those where both faces go the same distance in one
    // offset or one of them stays.
    if (second < 0 || offsetOf[first] < 0 || offsetOf[second] < 0 || offsetOf[first] == offsetOf[second]) continue;
    if (KindOfEdge(graph, link) == EdgeKind::Smooth) return true;
  }
  return false;
}

// Whether none can touch what another one sweeps over: then each has to come out as it does alone.
bool ZavThick::AreApart(const std::vector<Offset>& offsets) const {
  std::vector<Bnd_Box> boxes;
  for (const Offset& offset : offsets) {
    Bnd_Box& box = boxes.emplace_back();
    for (const TopoDS_Face& face : ZavFacesOf(*_Body, offset.faces)) BRepBndLib::Add(face, box);
    // Each box takes in all that its faces can sweep. Faces 10 apart that move by 3 and 4 stay
    // clear of each other, by 6 and 5 they may meet.
    box.Enlarge(std::abs(offset.distance));
    const auto meets = [&](const Bnd_Box& other) { return !other.IsOut(box); };
    // Comparing with the earlier boxes is enough: each pair is seen when its later box is added.
    if (std::any_of(boxes.begin(), boxes.end() - 1, meets)) return false;
  }
  // A single offset does not count as apart, so Compute does not hold it to `onlyOrderly`.
  return offsets.size() > 1;
}

// Some ways to offset faces know one distance only.
std::optional<KernelResult> ZavThick::OffsetOneByOne(const std::vector<Offset>& offsets) const {
  // Smooth neighbours with different offsets would pull on each other, so they are not done in
  // turn; nor is anything with a default distance.
  if (offsets.size() < 2 || _Default != 0 || RunOnSmoothly(offsets)) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result{ZavShapeOf(*_Body)};
    for (const Offset& offset : offsets) {
      // An earlier offset may have moved or removed these faces. Then the distance would be
      // measured from the wrong place, and the whole attempt is given up.
      if (!StayInPlace(ZavFacesOf(*_Body, offset.faces), *result.history)) return {};
      result.Then(OffsetTogether({offset}, result));
    }
    return result;
  });
}

ZavBody* ZavThick::Compute() {
  if (_Body->IsSurfacic() && _Offsets.empty())
    return ZavRunAlgorithm(*this, {_Body}, "Thick", "TopOpIntBadTopology", [&] {
      const KernelResult offset = OffsetSkin(ZavShapeOf(*_Body), _Default);
      // For a creation journal, the cells of the new skin are told as generated from the old ones.
      return _JournalType == ZavJournal_Creation ? AsNew(ZavShapeOf(*_Body), offset) : offset;
    });
  std::vector<Offset> offsets = _Offsets;
  // The default becomes one more offset, for the faces that no other one names: in a box with one
  // face offset by 2 and a default of 1, the other five go by 1.
  if (_Default != 0) {
    ZavListPtrZavFace others;
    _Body->GetAllFaces(others);
    for (const Offset& offset : _Offsets) others.Remove(offset.faces);
    offsets.push_back({others, _Default});
  }
  return ZavRunAlgorithm(*this, {_Body}, "Thick", "TopOpIntBadTopology", [&] {
    // Hollowing anew takes one distance for all inner faces, so it needs a single offset, the
    // default's included. A wall of 3 and a distance of 1 pass on 3 and 4. Without a result, the
    // usual way follows.
    if (_Wall && offsets.size() == 1) {
      const std::vector<TopoDS_Face> inside = ZavFacesOf(*_Body, offsets[0].faces);
      if (const auto anew = HollowAnew(ZavShapeOf(*_Body), inside, *_Wall, *_Wall + offsets[0].distance))
        return _HasHollowedAnew = true, *anew;
    }
    // Offsets that cannot touch are first held to the orderly way, since a failure still leaves
    // two more tries; others get all fallbacks at once.
    const bool areApart = AreApart(offsets);
    try {
      return OffsetTogether(offsets, {ZavShapeOf(*_Body)}, areApart);
    } catch (const KernelFailure&) {
      if (const auto result = OffsetOneByOne(offsets)) return *result;
      // Offsets that are not apart have had their full try already, so the failure is final.
      if (!areApart) throw;
    }
    // Reached only by offsets that are apart, after both the orderly try and the one in turn gave
    // nothing.
    return OffsetTogether(offsets, {ZavShapeOf(*_Body)});
  });
}
