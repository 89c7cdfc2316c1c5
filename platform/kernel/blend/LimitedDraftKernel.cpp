/*
 * Drafts a solid on one side of a skin. DraftUpTo leans the faces of the whole solid first; then,
 * for each limit, it takes the leaning side of the latest result and the other side of the upright
 * solid, joins their pieces and merges the two histories, which lead from the input solid. Each
 * limit works on the outcome of the one before, so the lean is narrowed step by step.
 */
#include "LimitedDraftKernel.h"

#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <algorithm>

#include "CombineKernel.h"
#include "OutcomeKernel.h"

inline namespace kernel {

namespace {

// A side of a solid, with the history from an earlier one.
KernelResult SideOf(const KernelResult& now, const DraftLimit& limit, KeptSide side) {
  const SplitSides sides = SplitSolids(now.shape, limit.skin, side);
  // Both lists are empty where the skin has not parted the solid.
  if (sides.first.empty() && sides.second.empty())
    throw KernelFailure("the skin that limits the draft does not go right through the solid", {limit.skin});
  KernelResult result;
  result.Then(now);
  result.Then(sides.result);
  return result;
}

// Where cells of the input are after both ways have led to the same outcome.
KernelResult Together(const TopoDS_Shape& input, const KernelResult& one, const KernelResult& other) {
  KernelResult result;
  result.shape = one.shape;
  TopTools_IndexedMapOfShape there;
  TopExp::MapShapes(result.shape, there);
  for (const TopAbs_ShapeEnum kind : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) {
    TopTools_IndexedMapOfShape cells;
    // The map holds a cell once, though an edge belongs to several faces, so that no cell is
    // entered twice. Its indices begin at 1.
    TopExp::MapShapes(input, kind, cells);
    for (int i = 1; i <= cells.Extent(); i++) {
      const TopoDS_Shape& cell = cells(i);
      std::vector<TopoDS_Shape> images;
      for (const KernelResult* way : {&one, &other})
        for (const TopoDS_Shape& image : ImagesOf(std::vector{cell}, *way->history))
          if (there.Contains(image) && std::ranges::none_of(images, [&](auto& known) { return known.IsSame(image); }))
            images.push_back(image);
      // Removed means gone on both ways; a cell that lives on at one side keeps its images there.
      if (images.empty()) result.history->Remove(cell);
      if (images.size() == 1 && images[0].IsSame(cell)) continue;
      for (const TopoDS_Shape& image : images) result.history->AddModified(cell, image);
    }
  }
  return result;
}

}  // namespace

KernelResult DraftUpTo(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts,
                       const std::vector<DraftLimit>& limits) {
  // `upright` begins with an empty history and the input as its shape: the way of what does not
  // lean.
  KernelResult upright, result = Draft(solid, drafts);
  upright.shape = solid;
  for (const DraftLimit& limit : limits) {
    const KeptSide still = limit.leaning == KeptSide::First ? KeptSide::Second : KeptSide::First;
    KernelResult leaning = SideOf(result, limit, limit.leaning), rest = SideOf(upright, limit, still);
    std::vector<TopoDS_Shape> pieces;
    for (const TopoDS_Shape& side : {leaning.shape, rest.shape})
      for (TopExp_Explorer piece(side, TopAbs_SOLID); piece.More(); piece.Next()) pieces.push_back(piece.Current());
    const KernelResult joined = Join(pieces);
    // Both histories take up the same join and so end at cells of one shape, as Together expects.
    leaning.Then(joined), rest.Then(joined);
    result = Together(solid, leaning, rest);
    // Null where the pieces have not become a single solid.
    if (OnlySolidOf(result.shape).IsNull()) throw KernelFailure("the draft does not end at the skin", {limit.skin});
  }
  return result;
}

}  // namespace kernel
