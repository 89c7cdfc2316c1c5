/*
 * Walks around a wire and turns its edges into strides, which hold the variation along an axis,
 * the faces on both sides and the ribbon of the inside face. Accept hands a stride to Follow and
 * remembers its bone, which FindCornerBefore compares with the next one.
 */
#include "ZavRfoMarch.h"

#include "ZavCell.h"
#include "ZavHoxOutput.h"
#include "ZavRfoBoss.h"
#include "ZavRfoLists.h"
#include "ZavRibBone.h"
#include "ZavRibJoin.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibWir.h"

// Edges count from 1, and nbMore strides repeat the beginning after a full turn. With 5 edges,
// first = 4 and nbMore = 2, the walk visits 4, 5, 1, 2, 3, 4, 5.
std::vector<ZavRfoStride> ZavRfoMarch::Walk(const ZavTopRfoWir& wire, int first, const ZavMathLine& axis,
                                            const double* tolerance, int nbMore, bool finely) {
  std::vector<ZavRfoStride> steps;
  const int size = wire.GetNbEdges();
  const ZavTopRfoEdg *start = wire.GetEdge(first), *second = wire.GetEdge(first % size + 1);
  const auto endsAt = [&](const ZavTopRfoVtx* vertex) {
    return second->GetStVertex() == vertex || second->GetEnVertex() == vertex;
  };
  // The entry is the end that leads the walk towards the second edge. If both ends are shared, as
  // on a wire of two edges, the start vertex is taken.
  const ZavTopRfoVtx* entry = endsAt(start->GetEnVertex()) ? start->GetStVertex() : start->GetEnVertex();
  for (int k = 0; k < size + nbMore; ++k) {
    ZavTopRfoEdg* edge = wire.GetEdge((first - 1 + k) % size + 1);
    double low, high;
    int variation = edge->GetAxialBehaviour(&axis, low, high, tolerance);
    // An edge judged flat although it spans more than ten resolutions is measured again with its
    // own resolution as tolerance.
    if (const double fine = edge->GetResolution(); finely && variation == 0 && high - low > 10 * fine)
      variation = edge->GetAxialBehaviour(&axis, low, high, &fine);
    const bool forwards = entry == edge->GetStVertex();
    entry = edge->GetOtherVertex(entry);
    const ZavTopRfoFac* inside = wire.GetInsideFace(edge);
    ZavRfoRibbon* ribbon = inside->GetRibbon();
    // The variation follows the edge's own direction, so it changes sign when the edge is walked
    // backwards: +1 becomes -1.
    steps.push_back({edge, forwards ? variation : -variation, wire.GetOutsideFace(edge), ribbon->CastToBone(),
                     ribbon->CastToJoin(), inside, low, high});
  }
  return steps;
}

void ZavRfoMarch::Trace(const std::vector<ZavRfoStride>& strides, ZavHoxOutput& output) {
  output << "\n\n---------------------- Nouveau bossage\n";
  const ZavTopRfoFac* before = nullptr;
  for (const ZavRfoStride& step : strides) {
    const ZavRfoRibbon* ribbon = step.joint;
    if (step.bone) ribbon = step.bone;
    output << "\nREdg_" << step.edge->GetCell()->GetTag() << " Variation = " << step.variation
           << " : PMin = " << step.low << " PMax = " << step.high << " PLen = " << step.high - step.low
           << " PMoy = " << (step.high + step.low) * 0.5 << " ___ Fac_" << step.inside->GetCell()->GetTag()
           << (step.bone ? "  Bne_" : "  Jnt_") << ribbon->GetTag();
    if (step.inside == before) output << "\n+";
    before = step.inside;
  }
  output << "\nFin parcours pas a pas";
}

bool ZavRfoMarch::IsBossSide(const ZavTopRfoFac* face) const {
  return _CapTouches ? face == _Boss.GetCap() : _Boss.IsFilletFace(face);
}

bool ZavRfoMarch::Accept(const ZavRfoStride& step) {
  const bool accepted = Follow(step);
  // Stored after Follow, so that FindCornerBefore, when called from there, still sees the bone of
  // the preceding stride. A stride without a bone resets it to null.
  _BoneBefore = step.bone;
  return accepted;
}

ZavRfoJoin* ZavRfoMarch::FindCornerBefore(const ZavRfoStride& step) const {
  // Two different bones must share exactly one joint, otherwise the corner would be ambiguous.
  if (!step.bone || !_BoneBefore || step.bone == _BoneBefore || step.bone->CountCommonJoins(_BoneBefore) != 1)
    return nullptr;
  ZavRfoJoin* corner = step.bone->GetCommonJoin(_BoneBefore);
  if (_Boss.Reaches(ZavRfoLevel_BossCorners)) return _Boss.TouchesRibbon(corner) ? corner : nullptr;
  ZavListPtrZavTopRfoEdg edges;
  if (corner->GetNbFaces() == 1) corner->GetRfoFacs()[1]->GetEdges(edges, 0);
  return edges.Size() == 3 ? corner : nullptr;
}
