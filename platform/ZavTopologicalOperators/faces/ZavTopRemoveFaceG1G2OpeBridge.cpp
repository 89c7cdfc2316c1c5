/*
 * Takes faces off a body and closes the gap, trying special cases before the general one. Compute
 * calls Remove, which asks for walls, used up sides, several solids and special rounds in that
 * order and takes the first result it gets; RemoveFromOne does the rest. RemoveFromSolids and
 * RemoveOthers call Remove again, for one solid or for the faces still there. Every step makes a
 * new shape, so faces must go through its history before the next step can use them. What stays is
 * listed in `left` as faces of the shape that was passed in.
 */
#include "ZavTopRemoveFaceG1G2OpeBridge.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <set>

#include "CrossedHolesKernel.h"
#include "DentsKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "LevelKernel.h"
#include "OperatorKernel.h"
#include "OrNoneKernel.h"
#include "RemovalCheck.h"
#include "RemoveFacesKernel.h"
#include "SimpleFormsKernel.h"
#include "SkinAsSolidKernel.h"
#include "SwallowedWallKernel.h"
#include "ZavBevelsToKeep.h"
#include "ZavUsedUpSides.h"

// Whether any face that touches these is on another surface after some steps.
static bool NeighboursGetOtherSurfaces(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                                       const BRepTools_History& steps) {
  const FaceGraph graph(body);
  std::set<int> removed, around;
  for (const TopoDS_Face& face : faces) removed.insert(graph.FindFace(face));
  // A face that the graph does not know leaves the question open, so the answer is the cautious
  // one.
  if (removed.contains(-1)) return true;
  // Going by corners also finds faces that meet the removed ones in a single point and share no
  // edge with them.
  for (const TopoDS_Face& face : faces)
    for (TopExp_Explorer corner(face, TopAbs_VERTEX); corner.More(); corner.Next())
      for (const int link : graph.LinksAt(TopoDS::Vertex(corner.Current())))
        around.insert({graph.Links()[link].first, graph.Links()[link].second});
  return std::ranges::any_of(around, [&](int index) {
    if (index < 0 || removed.contains(index)) return false;
    // A neighbour that is gone counts as changed. Surfaces are compared as objects, not by their
    // form.
    const TopoDS_Shape image = ImageOf(graph.Face(index), steps);
    return image.IsNull() || BRep_Tool::Surface(TopoDS::Face(image)) != BRep_Tool::Surface(graph.Face(index));
  });
}

// Free forms end where their faces do. What closes the gap has to reach further. `remove` takes a body and faces of it,
// and lists those that stay.
template <class Remove>
static KernelResult RemoveAmongSimpleForms(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                                           std::vector<TopoDS_Face>& left, Remove remove) {
  KernelResult removed = WithSimpleForms(body, faces);
  // Simpler forms elsewhere on the body do not help to close this gap, so the body is then taken
  // as it is.
  if (removed.shape.IsSame(body) || !NeighboursGetOtherSurfaces(body, faces, *removed.history))
    return remove(body, faces, left);
  const std::vector<TopoDS_Face> simple = ImagesOf(faces, *removed.history);
  std::vector<TopoDS_Face> stuck;
  try {
    removed.Then(remove(removed.shape, simple, stuck));
    // Nothing is stuck, so the result holds both steps, the simpler forms and the removal, in one
    // history.
    if (stuck.empty()) return left.clear(), removed;
  } catch (const KernelFailure&) {  // it may work as it is
    stuck = simple;
  }
  // With simpler forms not one face went, or the kernel refused; the untouched body gets its own
  // try.
  if (stuck.size() == faces.size()) return remove(body, faces, left);
  left.clear();  // some have gone: those that stay are not worth another try with all
  // The two lists go together by index: simple[i] has to be what faces[i] became. If simple[2] is
  // stuck, faces[2] is reported, as the caller knows only the faces of its own body.
  for (size_t i = 0; i < faces.size(); i++)
    if (std::ranges::any_of(stuck, [&](const TopoDS_Face& face) { return face.IsSame(simple[i]); }))
      left.push_back(faces[i]);
  return removed;
}

// The solids of a body that has several and nothing else; else none. `walls` are the faces that two of them share.
static std::vector<TopoDS_Shape> SolidsOf(const TopoDS_Shape& body, TopTools_MapOfShape& walls) {
  std::vector<TopoDS_Shape> solids;
  TopTools_MapOfShape known;
  // Looks for faces, edges and vertices that are in no solid. They would be lost when the body is
  // put together again from its solids, so one of them is enough to refuse this way.
  for (const TopAbs_ShapeEnum rest : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX})
    if (TopExp_Explorer(body, rest, TopAbs_SOLID).More()) return {};
  for (TopExp_Explorer solid(body, TopAbs_SOLID); solid.More(); solid.Next()) {
    solids.push_back(solid.Current());
    // The map takes a face once, whichever way round it is used. The second solid that brings the
    // same face shows it to be a wall between the two.
    for (TopExp_Explorer face(solid.Current(), TopAbs_FACE); face.More(); face.Next())
      if (!known.Add(face.Current())) walls.Add(face.Current());
  }
  if (solids.size() < 2) return {};
  return solids;
}

// Each solid with its own faces; `remove` lists those that stay. Solids without such faces stay the same.
template <class Remove>
static KernelResult RemoveSolidBySolid(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& solids,
                                       const std::vector<TopoDS_Face>& faces, std::vector<TopoDS_Face>& left,
                                       const Remove& remove) {
  KernelResult parts, result;
  TopoDS_Compound whole;
  BRep_Builder().MakeCompound(whole);
  for (TopoDS_Shape solid : solids) {
    TopTools_IndexedMapOfShape known;
    TopExp::MapShapes(solid, TopAbs_FACE, known);
    std::vector<TopoDS_Face> own, stuck;
    // A wall that is to be removed belongs to both of its solids, and so is tried in each.
    std::ranges::copy_if(faces, std::back_inserter(own), [&](const TopoDS_Face& face) { return known.Contains(face); });
    if (!own.empty()) {
      const KernelResult removed = remove(solid, own, stuck);
      parts.history->Merge(removed.history);
      solid = removed.shape;
    }
    left.insert(left.end(), stuck.begin(), stuck.end());
    // Removal may give back a compound or several solids. Only the solids are taken out of it, so
    // that the new body is one flat compound.
    for (TopExp_Explorer each(solid, TopAbs_SOLID); each.More(); each.Next()) BRep_Builder().Add(whole, each.Current());
  }
  // The result starts as the old body and takes the parts as one step, so that its history leads
  // from the body to the new compound.
  result.shape = body, parts.shape = whole;
  result.Then(parts);
  return result;
}

// The solid on the other side of a wall has it as it was.
static void RefuseOtherWalls(const TopTools_MapOfShape& walls, const TopoDS_Shape& before, const TopoDS_Shape& after,
                             const std::vector<TopoDS_Face>& removed) {
  TopTools_IndexedMapOfShape left;
  TopExp::MapShapes(after, TopAbs_FACE, left);
  // It is the very same face that has to be there still. A wall that was rebuilt counts as lost
  // just like one that was removed, since the neighbouring solid would no longer share it.
  for (TopExp_Explorer face(before, TopAbs_FACE); face.More(); face.Next())
    if (walls.Contains(face.Current()) && !left.Contains(face.Current()))
      throw KernelFailure("the faces around cannot close the gap", {removed.begin(), removed.end()});
}

static KernelResult CloseByRunningOn(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces) {
  // A skin is worked on as a solid, whose faces are others; `way` leads from the skin's faces to
  // them.
  if (!IsSkin(body)) return RemoveUpToOthers(body, faces);
  return WorkAsSolid(body, [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
    return RemoveUpToOthers(solid, ImagesOf(faces, way));
  });
}

KernelResult ZavTopRemoveFaceG1G2OpeBridge::Remove(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                                                   std::vector<TopoDS_Face>& left) const {
  const auto removeBelowWalls = [&](const KernelResult& bare) {
    return RemoveFaces(bare.shape, ImagesOf(faces, *bare.history));
  };
  if (const auto removed = ChangeWithWalls(body, faces, removeBelowWalls)) return *removed;
  if (const std::vector<UsedUpSide> usedUp = ZavUsedUpSides(*_Body); !usedUp.empty())
    if (const auto removed = ChangeWithSidesBack(body, faces, ZavBevelsToKeep(*_Body), usedUp, removeBelowWalls))
      return *removed;
  if (const auto removed = RemoveFromSolids(body, faces, left)) return *removed;
  // A copy, because RemoveSpecialRounds cuts the list down to what is still to be done, while
  // `faces` is needed whole to name what stays.
  std::vector<TopoDS_Face> others = faces;
  if (auto removed = RemoveSpecialRounds(body, others)) return RemoveOthers(*removed, faces, others, left);
  return RemoveFromOne(body, faces, left);
}

// After some of the faces: `others` are what is left of them, as they are now.
KernelResult ZavTopRemoveFaceG1G2OpeBridge::RemoveOthers(KernelResult removed, const std::vector<TopoDS_Face>& faces,
                                                         const std::vector<TopoDS_Face>& others,
                                                         std::vector<TopoDS_Face>& left) const {
  // Copied before the next removal adds to it. The stuck faces are those of the shape after the
  // first step, so only the history up to there can lead back from them to `faces`.
  const BRepTools_History first = *removed.history;
  std::vector<TopoDS_Face> stuck;
  if (!others.empty()) removed.Then(Remove(removed.shape, others, stuck));
  left = FacesThatBecame(stuck, faces, first);
  return removed;
}

// Instead of letting what opened into a pocket run on through the solid.
std::optional<KernelResult> ZavTopRemoveFaceG1G2OpeBridge::RemoveAtOwnWalls(const TopoDS_Shape& body,
                                                                            const std::vector<TopoDS_Face>& faces,
                                                                            std::vector<TopoDS_Face>& left,
                                                                            bool neighboursClose) const {
  if (!_RunsOn) return {};
  std::vector<TopoDS_Face> others = faces, stuck;
  const auto removed = OrNone([&]() -> std::optional<KernelResult> {
    const auto filled = RemoveCrossedForms(body, others, neighboursClose);
    return filled ? std::optional(RemoveOthers(*filled, faces, others, stuck)) : std::nullopt;
  });
  // `left` is touched only on success; after a failed try the caller goes on with its own list.
  if (removed) left = stuck;
  return removed;
}

// Nothing where there is only one.
std::optional<KernelResult> ZavTopRemoveFaceG1G2OpeBridge::RemoveFromSolids(const TopoDS_Shape& body,
                                                                            const std::vector<TopoDS_Face>& faces,
                                                                            std::vector<TopoDS_Face>& left) const {
  TopTools_MapOfShape walls;
  const std::vector<TopoDS_Shape> solids = SolidsOf(body, walls);
  if (solids.empty()) return {};
  // Remove meets a single solid here, for which SolidsOf gives none, so it does not come back to
  // this method.
  const auto removeFrom = [&](const TopoDS_Shape& solid, const auto& own, auto& stuck) {
    try {
      const KernelResult removed = Remove(solid, own, stuck);
      if (!walls.IsEmpty()) RefuseOtherWalls(walls, solid, removed.shape, own);
      return removed;
    } catch (const std::exception&) {
      // When partial results are allowed, a solid that fails stays as it was and the others go on.
      // If it holds all the faces, there is nothing else to gain and the failure is passed on.
      if (!_Partial || own.size() == faces.size()) throw;
      EditEffort::RefuseWhenSpent();  // what stays shall not depend on the machine
      stuck = own;
      return KernelResult{solid};
    }
  };
  const KernelResult removed = RemoveSolidBySolid(body, solids, faces, left, removeFrom);
  if (left.size() == faces.size())
    throw KernelFailure("the faces around cannot close the gap", {left.begin(), left.end()});
  return removed;
}

// A hole that others cross, or rounds that have left nothing of a wall: it comes back. `faces` keeps those that are
// still to be removed.
std::optional<KernelResult> ZavTopRemoveFaceG1G2OpeBridge::RemoveSpecialRounds(const TopoDS_Shape& body,
                                                                               std::vector<TopoDS_Face>& faces) const {
  // Taken once, before both tries, so that their shares come from the same amount. In partial mode
  // 100 would give 10 to the crossed hole and 25 to the rounds; otherwise each may use it all.
  const double left = EditEffort::Left(EditEffort::Enough);
  {
    const EditEffort effort(left * (_Partial ? 0.1 : 1));  // others wait
    if (auto removed = RemoveCrossedHole(body, faces)) return removed;
  }
  const EditEffort effort(left * (_Partial ? 0.25 : 1));
  auto removed = RemoveRoundsBeforeWall(body, faces, !_ForNow);
  // The search for dents comes last, and is left out when the result is only for now.
  return removed || _ForNow ? removed : RemoveRoundsOfDents(body, faces);
}

KernelResult ZavTopRemoveFaceG1G2OpeBridge::RemoveFromOne(const TopoDS_Shape& body,
                                                          const std::vector<TopoDS_Face>& faces,
                                                          std::vector<TopoDS_Face>& left) const {
  const bool isForNow = _ForNow && !_Partial;
  const auto remove = [&](const TopoDS_Shape& from, const std::vector<TopoDS_Face>& those,
                          std::vector<TopoDS_Face>& stuck) {
    // Only a partial removal passes on a list for stuck faces; without one, RemoveFaces gets null.
    // Quick removal is for partial mode alone.
    if (_Partial && _Quick) return RemoveQuickly(from, those, stuck);
    return isForNow ? RemoveFacesForNow(from, those, _NamesAll)
                    : RemoveFaces(from, those, _Partial ? &stuck : nullptr, _ForNow);
  };
  // A result for now has no second way: a failure goes straight to the caller.
  if (isForNow) return RemoveAmongSimpleForms(body, faces, left, remove);
  const auto removeOtherwise = [&](const TopoDS_Shape& from, const std::vector<TopoDS_Face>& those) {
    std::optional<KernelResult> removed;
    // A step within the deviation comes before letting the faces run on. Both may come to nothing,
    // and then the caller keeps what it has.
    if (_Deviation) removed = RemoveStep(from, those, _Deviation);
    if (!removed && _RunsOn) removed = OrNone([&] { return std::optional(CloseByRunningOn(from, those)); });
    return removed;
  };
  try {
    KernelResult removed = RemoveAmongSimpleForms(body, faces, left, remove);
    // Finished when no face stays, unless faces may run on and the removal strays; then filling up
    // to the own walls gets a chance first.
    if (left.empty() && !(_RunsOn && RemovalStrays(body, faces, removed))) return removed;
    if (const auto filled = RemoveAtOwnWalls(body, faces, left, left.empty())) return *filled;
    // It strayed, but the walls gave nothing better: the removal is still complete and is kept.
    if (left.empty()) return removed;
    // The faces left are those of the old body; the next try works on the new shape and needs them
    // as they are there. If none has an image, they have gone after all.
    const std::vector<TopoDS_Face> now = ImagesOf(left, *removed.history);
    if (now.empty()) return left.clear(), removed;
    // If this fails too, the partial result is returned and `left` goes on naming what stayed.
    if (const auto rest = removeOtherwise(removed.shape, now)) removed.Then(*rest), left.clear();
    return removed;
  } catch (const KernelFailure& failure) {
    // After a failure there is no partial result to build on, so both ways start again from the
    // whole body with all the faces.
    if (const auto filled = RemoveAtOwnWalls(body, faces, left, false)) return *filled;
    if (const auto all = removeOtherwise(body, faces)) return left.clear(), *all;
    // Faces that cross each other get an error code of their own; other failures go on as they are
    // and get the general one that Compute names.
    if (dynamic_cast<const CrossingFailure*>(&failure))
      throw ZavErrorOf(failure, GetFactory(), "TopOpInShellTwistInsideExtrapolatedFace_ERR_8451");
    throw;
  }
}

ZavBody* ZavTopRemoveFaceG1G2OpeBridge::Compute() {
  // Until the kernel has succeeded, all faces count as not removed. The list is emptied only after
  // Remove has returned, so an exception leaves it full.
  _NotRemoved = _Faces;
  try {
    ZavBody* result =
        ZavRunAlgorithm(*this, {_Body}, "RemoveFaces", "TopOpInShellRemoveFaceCannotBeDone_ERR_6573", [&] {
          std::vector<TopoDS_Face> left;
          KernelResult removed = Remove(ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Faces), left);
          _NotRemoved.RemoveAll();
          for (const TopoDS_Face& face : left)
            if (ZavCell* cell = ZavCellOf(*GetFactory(), face)) _NotRemoved.AppendIfAbsent(cell->GetAsFace());
          return removed;
        });
    return result;
  } catch (const ZavTopOpInError& error) {
    ZavListPtrZavFace named;
    for (ZavCell* cell : error.GetCells())
      if (ZavFace* face = cell->GetAsFace(); _Faces.Contains(face)) named.Append(face);
    // A refusal that names some of the chosen faces narrows the list down to them. If it names
    // none, or only other cells, all the chosen faces stay listed.
    if (!named.IsEmpty()) _NotRemoved = named;
    throw;
  }
}
