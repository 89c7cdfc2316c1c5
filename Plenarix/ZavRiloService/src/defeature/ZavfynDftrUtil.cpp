/*
 * Cuts a body into pieces along planes through its box, and joins pieces again.
 * CreateSplittingBodies makes the tools, SplitByTools applies them one after the other, and
 * MergeBodies unites a list of bodies. Bodies made on the way are taken out of the cell
 * infrastructure once they are replaced, while the body passed in to be split stays with the
 * caller.
 */
#include "ZavfynDftrUtil.h"

#include <algorithm>

#include "ZavMathBox.h"
#include "ZavMathOBB.h"
#include "ZavPersistentCellInfra.h"
#include "ZavSplitBySkin.h"
#include "ZavfynDefeatureContext.h"
#include "ZavfynModifyFaceUtil.h"

using Bodies = ZavfynDftrUtil::Bodies;

static std::vector<ZavMathPlane> GetMiddlePlanes(const ZavBody& body, ZavfynDftrUtil::Box kind) {
  if (kind == ZavfynDftrUtil::Box::Oriented) {
    const ZavMathAxis axes = body.GetOrientedBox().GetAxes();
    return {{axes.GetOrigin(), axes.GetFirstDirection()}, {axes.GetOrigin(), axes.GetSecondDirection()}};
  }
  const ZavMathBox box = body.GetBoundingBox();
  const ZavMathVector extents = box.GetExtents();
  int axes[] = {0, 1, 2};
  // Puts the longest directions first; extents that differ by no more than 1e-6 keep the order x,
  // y, z. Extents of 10, 40 and 25 give the axes 1, 2, 0, so the planes stand across y and z.
  std::stable_sort(std::begin(axes), std::end(axes), [&](int a, int b) { return extents[a] > extents[b] + 1e-6; });
  const ZavMathVector units[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  return {{box.GetBoxCenter(), units[axes[0]]}, {box.GetBoxCenter(), units[axes[1]]}};
}

Bodies ZavfynDftrUtil::CreateSplittingBodies(ZavfynDefeatureContext& context, const ZavPersistentBody& body, Box box) {
  Bodies tools;
  for (const ZavMathPlane& plane : GetMiddlePlanes(*body.GetBody(), box)) {
    ZavBody* skin = ZavfynModifyFaceUtil::CreateBodyFromMathPlane(plane, context.GetFactory(), body.GetBody());
    tools.Append(context.GetPersistentCellInfra()->CreatePersistentBodyWithNoInfo(skin));
    // The list counts from 1, so this is the tool just appended.
    context.PutName(tools[tools.Size()], "DFTR::SplittingBody");
  }
  return tools;
}

// Null when the tool does not cut the body.
static ZavPersistentBody* TrimByTool(ZavfynDefeatureContext& context, ZavPersistentBody* body, ZavPersistentBody* tool,
                                     ZavSplitSide side) {
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  const auto split = ZavCreateSplitBySkin(context.GetFactory(), &data, body->GetBody(), tool->GetBody());
  split->SetSide(side);
  ZavPersistentBody* half = context.GetPersistentCellInfra()->RunTopOperator(split.get(), {body, tool}, &context);
  // The operator may return a body without having cut anything, so the chosen side tells whether
  // there was a cut.
  const bool isCut = !(side == ZavSplitSide::First ? split->GetFirstSide() : split->GetSecondSide()).IsEmpty();
  if (half && !isCut) context.GetPersistentCellInfra()->RemoveBody(half);
  return isCut ? half : nullptr;
}

Bodies ZavfynDftrUtil::SplitByTools(ZavfynDefeatureContext& context, ZavPersistentBody* body, const Bodies& tools) {
  Bodies pieces{body};
  for (ZavPersistentBody* tool : tools) {
    Bodies next;
    for (ZavPersistentBody* piece : pieces) {
      ZavPersistentBody* first = TrimByTool(context, piece, tool, ZavSplitSide::First);
      ZavPersistentBody* second = first ? TrimByTool(context, piece, tool, ZavSplitSide::Second) : nullptr;
      // A piece is replaced only by both halves; one that the tool misses goes on whole to the
      // next tool. Two tools thus give at most four pieces.
      next.Append(second ? Bodies{first, second} : Bodies{piece});
    }
    // What is no longer among the pieces was cut and can go, except for the input body.
    Bodies cut = pieces.Difference(next);
    cut.Remove(body);
    RemoveBodies(context, cut);
    pieces = next;
  }
  for (const ZavPersistentBody* piece : pieces) context.PutName(piece, "DFTR::SplitBody");
  return pieces;
}

ZavPersistentBody* ZavfynDftrUtil::MergeBodies(ZavfynDefeatureContext& context, const Bodies& bodies) {
  ZavPersistentBody* merged = nullptr;
  for (ZavPersistentBody* body : bodies) {
    ZavPersistentBody* before = merged;
    merged = before ? ZavfynModifyFaceUtil::CallNewBooleanUnion(before, body, &context) : body;
    // Unions made on the way are dropped once the next one is tried, even if it fails. The first
    // input is not such a union: with a, b and c, only that of a and b goes. A single body is
    // returned as it is.
    if (before && before != bodies[1]) context.GetPersistentCellInfra()->RemoveBody(before);
    if (!merged) return nullptr;
  }
  if (merged) context.PutName(merged, "DFTR::MergedBody");
  return merged;
}

void ZavfynDftrUtil::RemoveBodies(ZavfynDefeatureContext& context, const Bodies& bodies) {
  // With debug names the bodies stay, so that they can be looked at.
  if (context.HasDebugNames()) return;
  for (ZavPersistentBody* body : bodies) context.GetPersistentCellInfra()->RemoveBody(body);
}
