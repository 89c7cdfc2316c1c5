/*
 * Records which faces, edges and vertices of a modelling step's inputs live on in its result, and
 * passes that result on in normal form. StepOf asks the algorithm about each old cell, then lets
 * SilentCells work out from neighbouring cells what became of edges and vertices that got no
 * answer. The order counts: faces must be in the history before edges are followed, and edges
 * before vertices, because each stage reads what the earlier one wrote. The functions at the end
 * read such a history to tell new cells from old.
 */
#include "OutcomeKernel.h"

#include <BRepBuilderAPI_MakeShape.hxx>
#include <BRepTools_ReShape.hxx>
#include <TopTools_MapOfShape.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "NormalFormKernel.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

// The middle of an edge is taken by parameter, not by length: a range from 2 to 6 is evaluated at
// 4. An edge without a curve counts as lying at the origin.
gp_Pnt MiddleOf(const TopoDS_Shape& shape) {
  if (shape.ShapeType() == TopAbs_VERTEX) return BRep_Tool::Pnt(TopoDS::Vertex(shape));
  const auto [curve, first, last] = PieceOf(TopoDS::Edge(shape));
  return curve.IsNull() ? gp_Pnt() : curve->Value((first + last) / 2);
}

// Follows edges and vertices that an algorithm forgot to mention.
class SilentCells {
 public:
  SilentCells(const TopoDS_Shape& before, const TopoDS_Shape& after, const TopTools_IndexedMapOfShape& cells,
              const Handle(BRepTools_History) & history)
      : _History(history), _Cells(cells) {
    TopExp::MapShapesAndAncestors(before, TopAbs_EDGE, TopAbs_FACE, _FacesBefore);
    TopExp::MapShapesAndAncestors(before, TopAbs_VERTEX, TopAbs_EDGE, _EdgesBefore);
    TopTools_IndexedDataMapOfShapeListOfShape facesAfter;
    TopExp::MapShapesAndAncestors(after, TopAbs_EDGE, TopAbs_FACE, facesAfter);
    for (int i = 1; i <= facesAfter.Extent(); i++) {
      const TopoDS_Shape& edge = facesAfter.FindKey(i);
      // Only edges that the step brought in can be candidates, and only those with exactly two
      // face entries fit a key made of two faces.
      if (_FacesBefore.Contains(edge) || facesAfter(i).Extent() != 2) continue;
      _NewEdges[KeyOf(facesAfter(i).First(), facesAfter(i).Last())].push_back(edge);
    }
  }

  // An edge is known by the two faces it separates. If A became A1 and B became B1 and B2, the new
  // edges between A1 and B1 and between A1 and B2 are the candidates.
  void FollowEdge(const TopoDS_Shape& edge) {
    const TopTools_ListOfShape* faces = _FacesBefore.Seek(edge);
    if (!faces || faces->Extent() != 2) return;
    std::vector<TopoDS_Shape> candidates;
    for (const TopoDS_Shape& a : ImagesOf(faces->First()))
      for (const TopoDS_Shape& b : ImagesOf(faces->Last()))
        if (auto found = _NewEdges.find(KeyOf(a, b)); found != _NewEdges.end())
          candidates.insert(candidates.end(), found->second.begin(), found->second.end());
    AddNearest(edge, candidates);
  }

  // A new vertex qualifies where images of the old vertex's edges meet. If three edges have images
  // ending in the same new vertex, it counts 3, while a new vertex at the far end of just one
  // counts 1 and drops out.
  void FollowVertex(const TopoDS_Shape& vertex) {
    std::vector<std::pair<TopoDS_Shape, int>> counts;
    const TopTools_ListOfShape* edges = _EdgesBefore.Seek(vertex);
    if (!edges) return;
    TopTools_MapOfShape seen;  // a vertex between two edges that became one is gone
    for (const TopoDS_Shape& edge : *edges)
      for (const TopoDS_Shape& image : ImagesOf(edge)) {
        // Were an image shared by two merged edges visited twice, both its ends would reach a
        // count of 2 and pass for meeting points.
        if (!seen.Add(image)) continue;
        for (const TopoDS_Vertex& end : EachVertex(image)) {
          if (_EdgesBefore.Contains(end)) continue;
          auto same = [&](const auto& known) { return known.first.IsSame(end); };
          auto known = std::ranges::find_if(counts, same);
          if (known == counts.end()) known = counts.insert(known, {end, 0});
          known->second++;
        }
      }
    std::vector<TopoDS_Shape> candidates;
    for (const auto& [candidate, count] : counts)
      if (count > 1) candidates.push_back(candidate);
    AddNearest(vertex, candidates);
  }

 private:
  std::pair<int, int> KeyOf(const TopoDS_Shape& a, const TopoDS_Shape& b) const {
    // Sorting makes the key independent of face order: 7 and 3 give (3, 7), as do 3 and 7. The
    // explicit return type matters, since std::minmax returns references to temporaries that end
    // with this statement.
    return std::minmax(_Cells.FindIndex(a), _Cells.FindIndex(b));
  }

  // A cell without recorded images stands for itself while it is still in the result; an empty
  // list means that nothing of it is known to remain.
  TopTools_ListOfShape ImagesOf(const TopoDS_Shape& cell) const {
    TopTools_ListOfShape images = _History->Modified(cell);
    if (images.IsEmpty() && _Cells.Contains(cell)) images.Append(cell);
    return images;
  }

  // Records one image at most, the candidate whose middle is closest; without candidates the
  // history stays untouched.
  void AddNearest(const TopoDS_Shape& cell, const std::vector<TopoDS_Shape>& candidates) {
    if (candidates.empty()) return;
    const gp_Pnt middle = MiddleOf(cell);
    auto nearer = [&](const auto& a, const auto& b) {
      return middle.SquareDistance(MiddleOf(a)) < middle.SquareDistance(MiddleOf(b));
    };
    _History->AddModified(cell, *std::ranges::min_element(candidates, nearer));
  }

  // Shared with the result that StepOf builds, so an edge added here is at once visible to the
  // vertices followed after it.
  Handle(BRepTools_History) _History;
  // Held by reference: the map must outlive this object.
  const TopTools_IndexedMapOfShape& _Cells;
  TopTools_IndexedDataMapOfShapeListOfShape _FacesBefore, _EdgesBefore;
  std::map<std::pair<int, int>, std::vector<TopoDS_Shape>> _NewEdges;
};

}  // namespace

KernelResult StepOf(const std::vector<TopoDS_Shape>& inputs, const TopoDS_Shape& shape, const KernelImages& images) {
  KernelResult result{shape};
  const TopoDS_Shape before = inputs.size() == 1 ? inputs[0] : CompoundOf(inputs);
  const TopTools_IndexedMapOfShape cells = CellsIn(shape), old = CellsIn(before);

  std::vector<TopoDS_Shape> silent;
  for (int i = 1; i <= old.Extent(); i++) {
    const TopoDS_Shape& cell = old(i);
    // BRepTools_History takes vertices, edges, faces and solids only, so wires, shells and
    // compounds are passed over.
    if (!BRepTools_History::IsSupportedType(cell)) continue;
    const bool kept = cells.Contains(cell);
    bool known = false;
    // A cell that is still in the result is not asked for modified images. Reported images count
    // only if they occur in the result and are of the cell's own kind.
    for (const TopoDS_Shape& image : kept || !images.modified ? TopTools_ListOfShape() : images.modified(cell))
      if (cells.Contains(image) && image.ShapeType() == cell.ShapeType()) {
        result.history->AddModified(cell, image);
        known = true;
      }
    for (const TopoDS_Shape& child : images.generated ? images.generated(cell) : TopTools_ListOfShape()) {
      if (!cells.Contains(child) || !BRepTools_History::IsSupportedType(child)) continue;
      if (!kept && !known && child.ShapeType() == cell.ShapeType()) {  // some algorithms call a replaced face generated
        result.history->AddModified(cell, child);
        known = true;
      } else {
        result.history->AddGenerated(cell, child);
      }
    }
    if (kept) continue;
    if (!known) silent.push_back(cell);
  }

  if (!silent.empty()) {
    SilentCells follower(before, shape, cells, result.history);
    // All edges come before the first vertex, because FollowVertex looks at the images of the
    // edges around it.
    for (const TopoDS_Shape& cell : silent)
      if (cell.ShapeType() == TopAbs_EDGE) follower.FollowEdge(cell);
    for (const TopoDS_Shape& cell : silent) {
      if (cell.ShapeType() == TopAbs_VERTEX) follower.FollowVertex(cell);
      // Whatever still has no image is recorded as removed, including silent faces and solids,
      // which neither follower handles.
      if (result.history->Modified(cell).IsEmpty()) result.history->Remove(cell);
    }
  }
  return result;
}

// Here the images come from applying the same replacements to each cell alone. A shape that
// nothing touched returns with an empty history.
KernelResult StepOf(const TopoDS_Shape& shape, BRepTools_ReShape& exchanged) {
  const TopoDS_Shape next = exchanged.Apply(shape);
  if (next.IsSame(shape)) return {shape};
  const auto modified = [&](const TopoDS_Shape& cell) {
    const TopoDS_Shape now = exchanged.Apply(cell);
    return now.IsSame(cell) ? TopTools_ListOfShape() : ListOf(CellListOf(now, cell.ShapeType()));
  };
  return StepOf({shape}, next, {modified, {}});
}

KernelResult OutcomeOf(const std::vector<TopoDS_Shape>& inputs, const TopoDS_Shape& shape, const KernelImages& images) {
  KernelResult result = StepOf(inputs, shape, images);
  result.Then(ToNormalForm(shape));
  return result;
}

// The functions hold the algorithm by reference and query it only when called, so it must stay
// alive as long as they are used.
KernelImages ImagesOf(BRepBuilderAPI_MakeShape& algorithm) {
  return {[&](const TopoDS_Shape& cell) { return algorithm.Modified(cell); },
          [&](const TopoDS_Shape& cell) { return algorithm.Generated(cell); }};
}

KernelResult OutcomeOf(const std::vector<TopoDS_Shape>& inputs, BRepBuilderAPI_MakeShape& algorithm) {
  return OutcomeOf(inputs, algorithm.Shape(), ImagesOf(algorithm));
}

// Modified images count as old too, generated ones do not. Only direct images are looked up, so
// the history must lead from `before` right to the shape being compared.
TopTools_MapOfShape OldCells(const TopoDS_Shape& before, TopAbs_ShapeEnum kind, const BRepTools_History& history) {
  TopTools_MapOfShape old;
  for (TopExp_Explorer cell(before, kind); cell.More(); cell.Next()) {
    old.Add(cell.Current());
    for (const TopoDS_Shape& image : history.Modified(cell.Current())) old.Add(image);
  }
  return old;
}

// A face that was merely trimmed is not new. After rounding one edge of a box, the face recorded
// as generated from that edge is new, the trimmed neighbours are not.
std::vector<TopoDS_Face> NewFacesOf(const TopoDS_Shape& before, const KernelResult& result) {
  const TopTools_MapOfShape old = OldCells(before, TopAbs_FACE, *result.history);
  std::vector<TopoDS_Face> faces;
  for (const TopoDS_Face& face : EachFace(result.shape))
    if (!old.Contains(face)) faces.push_back(face);
  return faces;
}

// Gives a null shape both for no solid and for more than one, so callers must check for null.
TopoDS_Shape OnlySolidOf(const TopoDS_Shape& shape) {
  TopExp_Explorer solid(shape, TopAbs_SOLID);
  if (!solid.More()) return {};
  const TopoDS_Shape found = solid.Current();
  solid.Next();
  return solid.More() ? TopoDS_Shape() : found;
}

}  // namespace kernel
