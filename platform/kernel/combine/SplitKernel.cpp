/*
 * Divides a body along blades and sorts the pieces by the side of each blade that they touch.
 * Solids and skins are cut in different ways but end in the same list of pieces, which later steps
 * share and change: blades without effect are struck out, untouched volumes take over the sides of
 * their neighbours, unwanted pieces go, seams on the blades are merged and parted groups get cells
 * of their own. The order matters, since each step reads the touches or shapes that the one before
 * has left. A separate function cuts one solid among several with whichever skins manage it, and
 * fits the pieces back between its neighbours.
 */
#include "SplitKernel.h"

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepTools_ReShape.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SkinsKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Faces, edges and vertices, each once.
std::vector<TopoDS_Shape> CellsOf(const TopoDS_Shape& shape) {
  TopTools_IndexedMapOfShape cells;
  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) TopExp::MapShapes(shape, type, cells);
  return {cells.cbegin(), cells.cend()};
}

// Gives the pieces copies of the corners that they have in common with others; the edges and faces there follow. The
// history names the old cells, too, where the others still hold them.
KernelResult WithOwnCells(const std::vector<TopoDS_Shape>& pieces, const std::vector<TopoDS_Shape>& others) {
  // Only corners are replaced by hand. Applying the changes to the compound rebuilds the edges and
  // faces that hold them, so pieces given together still share their copies.
  const TopoDS_Compound together = CompoundOf(pieces);
  const std::vector<TopoDS_Shape> own = CellsOf(together);
  const TopTools_IndexedMapOfShape common = CellsIn(CompoundOf(others));
  BRepTools_ReShape copies;
  for (const TopoDS_Shape& cell : own) {
    if (cell.ShapeType() != TopAbs_VERTEX || !common.Contains(cell)) continue;
    const TopoDS_Vertex& corner = TopoDS::Vertex(cell);
    TopoDS_Vertex copy;
    BRep_Builder().MakeVertex(copy, BRep_Tool::Pnt(corner), BRep_Tool::Tolerance(corner));
    // The copy is a forward vertex, so the old one is entered as forward too; otherwise the
    // replacement could turn the corner round.
    copies.Replace(corner.Oriented(TopAbs_FORWARD), copy);
  }
  KernelResult result{copies.Apply(together)};
  for (const TopoDS_Shape& cell : own) {
    const TopoDS_Shape copy = copies.Apply(cell);
    if (copy.IsSame(cell)) continue;
    // A corner V that another piece still holds leads to V and to its copy V2, so a later lookup
    // finds both pieces. Without this entry it would find the copy alone.
    if (common.Contains(cell)) result.history->AddModified(cell, cell);
    result.history->AddModified(cell, copy);
  }
  return result;
}

// A piece, and for each blade the sides of it that the piece touches.
struct Piece {
  // The first side is the one that the blade's normals point to, the second the one behind. Both
  // are set for a piece that reaches round the end of a blade and touches it from either side.
  struct Touch {
    bool first = false, second = false;
  };
  TopoDS_Shape shape;
  std::vector<Touch> touches;
  bool TouchesNone() const {
    return std::ranges::none_of(touches, [](const Touch& touch) { return touch.first || touch.second; });
  }
};

// The history in `result` grows as later steps change the pieces. `onBlades` is filled for solids
// only and stays empty for skins.
struct Pieces {
  KernelResult result;
  std::vector<Piece> all;
  TopTools_DataMapOfShapeShape onBlades;  // faces of pieces that lie on a blade, with its face
};

// Where a piece of a solid has a face on a blade, its normal, which points out of it, tells the side.
Pieces CutSolids(const TopoDS_Shape& solids, const std::vector<Blade>& blades) {
  std::vector<TopoDS_Shape> skins;
  for (const Blade& blade : blades) skins.push_back(blade.skin);
  Pieces pieces;
  pieces.result = CutBySkin(solids, skins.size() == 1 ? skins.front() : CompoundOf(skins));
  for (const TopoDS_Shape& solid : EachSolid(pieces.result.shape))
    pieces.all.push_back({solid, std::vector<Piece::Touch>(blades.size())});
  for (size_t i = 0; i < blades.size(); i++) {
    // A map for each blade tells which blade a face belongs to; the common one in `pieces` only
    // tells that it lies on some blade, and from which face it came.
    TopTools_DataMapOfShapeShape onBlade;
    for (const TopoDS_Face& face : EachFace(blades[i].skin))
      for (const TopoDS_Shape& image : ImagesOf(std::vector{face}, *pieces.result.history))
        onBlade.Bind(image, face), pieces.onBlades.Bind(image, face);
    for (Piece& piece : pieces.all)
      for (const TopoDS_Face& face : EachFace(piece.shape)) {
        const TopoDS_Shape* origin = onBlade.Seek(face);
        if (!origin) continue;
        const gp_Pnt2d at = InnerParameter(face);
        // With a blade whose normal points up, the piece below has that face as its ceiling. Its
        // outward normal points up as well, the product is positive, and the second side is
        // touched.
        const bool isBelow = OutwardNormal(face, at).Dot(OutwardNormal(TopoDS::Face(*origin), PointAt(face, at))) > 0;
        (isBelow ? piece.touches[i].second : piece.touches[i].first) = true;
      }
  }
  return pieces;
}

Pieces CutSkinBy(const TopoDS_Shape& skin, const std::vector<Blade>& blades) {
  std::vector<TopoDS_Shape> skins;
  for (const Blade& blade : blades) skins.push_back(blade.skin);
  const SkinPieces cut = CutSkinInPieces(skin, skins);
  Pieces pieces;
  pieces.result = cut.result;
  for (size_t i = 0; i < cut.pieces.size(); i++) {
    pieces.all.push_back({cut.pieces[i], {}});
    // The sides come as 1, -1 and 0 and turn into first, second and neither.
    for (const int side : cut.sides[i]) pieces.all.back().touches.push_back({side > 0, side < 0});
  }
  return pieces;
}

// Blades that have all that they touch on one side part nothing.
std::vector<bool> FindEffect(std::vector<Piece>& pieces, size_t nbBlades) {
  std::vector<bool> haveEffect;
  for (size_t i = 0; i < nbBlades; i++) {
    const auto touches = [&](auto side) {
      return std::ranges::any_of(pieces, [&](const Piece& piece) { return piece.touches[i].*side; });
    };
    haveEffect.push_back(touches(&Piece::Touch::first) && touches(&Piece::Touch::second));
    // A blade at the very end of a body may touch pieces on its first side only. Its touches are
    // wiped, so that it neither drops these pieces nor makes them count as parted.
    for (Piece& piece : pieces)
      if (!haveEffect.back()) piece.touches[i] = {};
  }
  return haveEffect;
}

// Pieces that hang together where no blade has parted them.
std::vector<std::vector<size_t>> GroupsOf(const std::vector<Piece>& pieces, const Pieces& all) {
  std::vector<size_t> groupOf(pieces.size());
  TopTools_DataMapOfShapeInteger known;
  for (size_t i = 0; i < pieces.size(); i++) {
    groupOf[i] = i;
    for (const TopoDS_Face& face : EachFace(pieces[i].shape)) {
      // A wall on a blade is where pieces are parted, so sharing it does not join them.
      if (all.onBlades.IsBound(face)) continue;
      if (const int* other = known.Seek(face)) {
        // Given a list in braces, `minmax` returns copies. References into `groupOf` would change
        // while the next line overwrites the labels.
        const auto [to, from] = std::minmax({groupOf[i], groupOf[static_cast<size_t>(*other)]});
        // The lower label wins, and entries after the current one have no label yet. If piece 2
        // shares walls with pieces 0 and 1, it first takes label 0, and then piece 1 is drawn to 0
        // as well.
        std::replace(groupOf.begin(), groupOf.begin() + static_cast<long>(i) + 1, from, to);
      }
      known.Bind(face, static_cast<int>(i));
    }
  }
  std::vector<std::vector<size_t>> groups(pieces.size());
  for (size_t i = 0; i < pieces.size(); i++) groups[groupOf[i]].push_back(i);
  std::erase_if(groups, [](const auto& group) { return group.empty(); });
  return groups;
}

// A volume that no blade reaches lies where those lie that it shares walls with; on no side of a blade that ends at it.
void FollowNeighbours(Pieces& pieces) {
  // The touches of a group are joined, and a blade touched from both sides is left out, because
  // the group reaches around its end. What remains is handed only to those pieces that touch
  // nothing themselves.
  for (const std::vector<size_t>& group : GroupsOf(pieces.all, pieces)) {
    std::vector<Piece::Touch> touches(pieces.all[group[0]].touches.size());
    for (const size_t i : group)
      for (size_t blade = 0; blade < touches.size(); blade++) {
        touches[blade].first |= pieces.all[i].touches[blade].first;
        touches[blade].second |= pieces.all[i].touches[blade].second;
      }
    for (Piece::Touch& touch : touches)
      if (touch.first && touch.second) touch = {};
    for (const size_t i : group)
      if (pieces.all[i].TouchesNone()) pieces.all[i].touches = touches;
  }
}

std::vector<Piece> KeptAmong(const std::vector<Piece>& pieces, const std::vector<Blade>& blades) {
  std::vector<Piece> sure, doubtful;
  for (const Piece& piece : pieces) {
    // A piece that no blade concerns is kept whatever the blades ask for.
    bool isKept = piece.TouchesNone(), isDropped = false;
    for (size_t i = 0; i < blades.size(); i++) {
      const auto& [first, second] = piece.touches[i];
      isKept |= (first && blades[i].keep != KeptSide::Second) || (second && blades[i].keep != KeptSide::First);
      isDropped |= (first && blades[i].keep == KeptSide::Second) || (second && blades[i].keep == KeptSide::First);
    }
    // Two blades may disagree. If both keep their first side, a piece on the first side of one and
    // the second side of the other is doubtful. Such pieces return only if there is no sure one;
    // pieces that are only dropped never do.
    if (isKept) (isDropped ? doubtful : sure).push_back(piece);
  }
  if (sure.empty()) sure = doubtful;
  // What lies on a first side keeps its cells.
  const auto isFirst = [](const Piece& piece) {
    return piece.TouchesNone() || std::ranges::any_of(piece.touches, &Piece::Touch::first);
  };
  // Where parted pieces share cells, the earlier ones in this list hold on to them and later ones
  // get copies. The first sides therefore go to the front, with their order otherwise unchanged.
  std::ranges::stable_partition(sure, isFirst);
  return sure;
}

// Seams that other blades have left in a face on a blade.
void MergeCuts(Pieces& pieces, std::vector<Piece>& kept) {
  for (Piece& piece : kept) {
    const FaceGraph graph(piece.shape);
    std::vector<TopoDS_Shape> seams;
    for (const FaceGraph::Link& link : graph.Links()) {
      if (link.second < 0) continue;
      const TopoDS_Shape* one = pieces.onBlades.Seek(graph.Face(link.first));
      const TopoDS_Shape* other = pieces.onBlades.Seek(graph.Face(link.second));
      // Both faces must come from the very same face of a blade. An edge between two faces of a
      // blade belongs to the blade's own form and stays.
      if (one && other && one->IsSame(*other)) seams.push_back(link.edge);
    }
    if (seams.empty()) continue;
    const KernelResult merged = Simplify(piece.shape, SameSurfaceGap, seams);
    pieces.result.Then(merged);
    piece.shape = Unpacked(merged.shape);
  }
}

// Each group of pieces with cells of its own. What no blade concerns keeps its cells.
void GiveOwnCells(Pieces& pieces, std::vector<Piece>& kept) {
  // Pieces that no blade concerns are entered before the loop, so a parted group that comes
  // earlier in the list still gives way to them.
  std::vector<TopoDS_Shape> others;
  for (const Piece& piece : kept)
    if (piece.TouchesNone()) others.push_back(piece.shape);
  for (const std::vector<size_t>& group : GroupsOf(kept, pieces)) {
    std::vector<TopoDS_Shape> shapes;
    for (const size_t i : group) shapes.push_back(kept[i].shape);
    // One untouched member is enough for the whole group to keep its cells, as copies would tear
    // it from the walls that it shares.
    const bool isConcerned = std::ranges::none_of(group, [&](size_t i) { return kept[i].TouchesNone(); });
    if (isConcerned && !others.empty()) {
      const KernelResult own = WithOwnCells(shapes, others);
      pieces.result.Then(own);
      shapes.clear();
      for (const TopoDS_Shape& piece : EachPart(own.shape)) {
        // `shapes` has just been emptied, so its size counts the parts seen so far. This relies on
        // the parts coming back in the order in which they were handed over.
        kept[group[shapes.size()]].shape = piece;
        shapes.push_back(piece);
      }
    }
    // Each group joins those that hold their cells, so a third group is also parted from the
    // second and not only from the first.
    others.insert(others.end(), shapes.begin(), shapes.end());
  }
}

}  // namespace

SplitOutcome SplitByBlades(const TopoDS_Shape& body, const std::vector<Blade>& blades) {
  const bool isSolid = TopExp_Explorer(body, TopAbs_SOLID).More();
  Pieces pieces = isSolid ? CutSolids(body, blades) : CutSkinBy(body, blades);
  SplitOutcome outcome;
  outcome.sides.resize(blades.size());
  const std::vector<bool> haveEffect = FindEffect(pieces.all, blades.size());
  // If no blade has pieces on both of its sides, the body is returned itself, uncut, and the sides
  // stay empty, even if the cut left marks on it.
  if (std::ranges::find(haveEffect, true) == haveEffect.end()) return outcome.result.shape = body, outcome;

  if (isSolid) FollowNeighbours(pieces);
  std::vector<Piece> kept = KeptAmong(pieces.all, blades);
  MergeCuts(pieces, kept);
  GiveOwnCells(pieces, kept);
  std::vector<TopoDS_Shape> shapes;
  // The sides are listed last because merging and copying replace the shapes of the pieces. A
  // piece can appear under several blades, and under both sides of one.
  for (const Piece& piece : kept) {
    shapes.push_back(piece.shape);
    for (size_t i = 0; i < blades.size(); i++) {
      if (piece.touches[i].first) outcome.sides[i].first.push_back(piece.shape);
      if (piece.touches[i].second) outcome.sides[i].second.push_back(piece.shape);
    }
  }
  outcome.result.shape = shapes.size() == 1 ? shapes.front() : TopoDS_Shape(CompoundOf(shapes));
  outcome.result.history = pieces.result.history;
  return outcome;
}

namespace {

constexpr double SameVolume = 1e-4;  // relative; the measure of free-form walls ends there

// Whether the pieces are several, sound, and all that there was.
bool AreAllOf(const std::vector<TopoDS_Shape>& pieces, const TopoDS_Shape& solid) {
  const double whole = MeasureVolume(solid).amount;
  double sum = 0;
  for (const TopoDS_Shape& piece : pieces) {
    const double volume = MeasureVolume(piece).amount;
    if (volume < SameVolume * whole || !ChangeIsSound(solid, piece)) return false;
    sum += volume;
  }
  return pieces.size() > 1 && std::abs(sum - whole) < SameVolume * whole;
}

// The solids with the pieces in the place of one of them, and what became of its walls on those beside it.
KernelResult PutBack(const TopoDS_Shape& solids, const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& pieces,
                     BRepAlgoAPI_Splitter& cut) {
  BRepTools_ReShape changes;
  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX})
    for (const TopoDS_Shape& cell : CellListOf(solid, type)) {  // turned as the solid uses them, like their images
      const TopTools_ListOfShape images = cut.Modified(cell);
      if (!images.IsEmpty())
        changes.Replace(cell, images.Size() == 1 ? images.First() : TopoDS_Shape(CompoundOf(images)));
    }
  changes.Replace(solid, CompoundOf(pieces));
  const auto modified = [&](const TopoDS_Shape& cell) {
    TopTools_ListOfShape images = cut.Modified(cell);
    // A cell that the cut left alone may still be rebuilt, such as a neighbour's face whose edge
    // was divided. For such cells the replacements are asked, not the splitter.
    const TopoDS_Shape copy = images.IsEmpty() ? changes.Apply(cell) : cell;
    if (!copy.IsSame(cell)) images.Append(copy);
    return images;
  };
  // The pieces stand in a compound within the old one. Collecting the solids lays them flat again
  // beside the others.
  const std::vector<TopoDS_Shape> all = CellListOf(changes.Apply(solids), TopAbs_SOLID);
  return StepOf({solids}, CompoundOf(all), {modified, {}});
}

}  // namespace

// Each skin is tried on every piece that there is by then, so two skins that cross can make two
// pieces and then four. A try that fails, or whose pieces do not add up, leaves the piece whole
// for the next skin.
KernelResult CutOneSolid(const TopoDS_Shape& solids, const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& skins,
                         double slack) {
  KernelResult result{solids};
  std::vector<TopoDS_Shape> left = {solid};  // pieces so far
  for (const TopoDS_Shape& skin : skins)
    for (const TopoDS_Shape& piece : std::vector(left)) try {
        // Lets signals raised within the kernel arrive as exceptions, so that the handler below
        // can pass on to the next skin.
        OCC_CATCH_SIGNALS
        BRepAlgoAPI_Splitter cut;
        cut.SetArguments(ListOf({piece})), cut.SetTools(ListOf({skin}));
        cut.SetNonDestructive(true);
        cut.SetFuzzyValue(slack);
        BuildInTime(cut);
        if (cut.HasErrors()) continue;
        const std::vector<TopoDS_Shape> pieces = CellListOf(cut.Shape(), TopAbs_SOLID);
        if (!AreAllOf(pieces, piece)) continue;
        // The history is extended with every successful cut, so it always leads from the solids as
        // given to `result.shape` as it stands.
        result.Then(PutBack(result.shape, piece, pieces, cut));
        std::erase_if(left, [&](const TopoDS_Shape& each) { return each.IsSame(piece); });
        left.insert(left.end(), pieces.begin(), pieces.end());
      } catch (const Standard_Failure& failure) {  // the next skin may do
        Heed(failure);
      }
  // The list starts with the solid alone, so fewer than two pieces mean that not one skin has cut
  // it.
  if (left.size() < 2) throw KernelFailure("no skin cuts the solid", {solid});
  result.Then(ToNormalForm(result.shape));
  return result;
}

}  // namespace kernel
