#include "JoinVolumesKernel.h"

#include <BRepTools_ReShape.hxx>
#include <TopTools_MapOfShape.hxx>

#include "BallPolesKernel.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "GuardedKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

using Parents = TopTools_IndexedDataMapOfShapeListOfShape;

// The faces around several solids, as these use them; what lies between two of them is left out.
std::vector<TopoDS_Shape> SkinOf(const std::vector<TopoDS_Shape>& solids) {
  TopTools_IndexedMapOfShape faces;
  TopTools_MapOfShape twice;
  for (const TopoDS_Shape& solid : solids)
    for (const TopoDS_Face& face : EachFace(solid))
      if (faces.Contains(face))
        twice.Add(face);
      else
        faces.Add(face);
  std::vector<TopoDS_Shape> skin;
  for (int i = 1; i <= faces.Extent(); i++)
    if (!twice.Contains(faces(i))) skin.push_back(faces(i));
  return skin;
}

std::vector<std::vector<TopoDS_Shape>> ShellsOf(const std::vector<TopoDS_Shape>& faces) {
  const FaceGraph graph(CompoundOf(faces));
  std::vector<std::vector<TopoDS_Shape>> shells;
  for (const std::vector<int>& piece : PiecesOf(graph)) {
    shells.emplace_back();
    for (const int face : piece) shells.back().push_back(graph.Face(face));
  }
  return shells;
}

// What the solids around edges and vertices are, to tell the cells that only some of them use.
struct Surroundings {
  Parents ofFace, ofEdge, ofVertex;

  bool AreOnlyOf(const std::vector<TopoDS_Shape>& parts, const TopoDS_Shape& cell) const {
    const Parents& parents = cell.ShapeType() == TopAbs_FACE   ? ofFace
                             : cell.ShapeType() == TopAbs_EDGE ? ofEdge
                                                               : ofVertex;
    const TopTools_ListOfShape* around = parents.Seek(cell);
    const auto isPart = [&](const TopoDS_Shape& parent) { return HasCell(parts, parent); };
    return !around || std::all_of(around->begin(), around->end(), isPart);
  }
};

// Straight seams part round faces as bodies have them anyway. All around, the kernel's merger may look for the border
// of the whole without end.
bool PartsRoundFace(const FaceGraph& graph, const FaceGraph::Link& link) {
  const SurfaceKind kind = FormOf(graph.Face(link.first)).kind;
  return (kind == SurfaceKind::Cylinder || kind == SurfaceKind::Cone) && FormOf(link.edge).kind == CurveKind::Line;
}

bool IsSeam(const FaceGraph& graph, const FaceGraph::Link& link) {
  return PartsOneSurface(graph, link) && !PartsRoundFace(graph, link);
}

// Edges where a wall stood and two faces now continue each other. Those that a further solid needs stay.
std::vector<TopoDS_Shape> SeamsOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& parts,
                                  const Surroundings& surroundings) {
  std::vector<TopoDS_Shape> seams;
  const FaceGraph graph(solid);
  for (const FaceGraph::Link& link : graph.Links()) {
    if (surroundings.ofEdge.FindFromKey(link.edge).Extent() < 2) continue;  // no border of a wall
    if (!IsSeam(graph, link)) continue;
    bool isFree = surroundings.AreOnlyOf(parts, link.edge);
    for (const TopoDS_Vertex& end : EachVertex(link.edge)) isFree = isFree && surroundings.AreOnlyOf(parts, end);
    if (isFree) seams.push_back(link.edge);
  }
  return seams;
}

// All edges between faces of one surface, where some of them lie on it. The kernel cannot merge round faces that are
// divided both along and across if the straight seams are to stay.
std::vector<TopoDS_Shape> WithSeamsBeside(const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& some) {
  const FaceGraph graph(solid);
  std::vector<TopoDS_Face> faces;
  for (const TopoDS_Shape& seam : some) faces.push_back(graph.Face(graph.Links()[graph.FindLink(seam)].first));
  std::vector<TopoDS_Shape> seams;
  for (const FaceGraph::Link& link : graph.Links())
    if (PartsOneSurface(graph, link) && HasSurfaceOf(faces, graph.Face(link.first))) seams.push_back(link.edge);
  return seams;
}

// All edges between faces of one surface of which some edge bounds a wall no more.
std::vector<TopoDS_Shape> SeamsAround(const TopoDS_Shape& solid, const TopTools_MapOfShape& formerBorders) {
  const FaceGraph graph(solid);
  std::set<std::pair<int, int>> parted;
  for (const FaceGraph::Link& link : graph.Links())
    if (formerBorders.Contains(link.edge) && IsSeam(graph, link)) parted.insert(std::minmax(link.first, link.second));
  std::vector<TopoDS_Shape> seams;
  for (const FaceGraph::Link& link : graph.Links())
    if (parted.contains(std::minmax(link.first, link.second)) && IsSeam(graph, link)) seams.push_back(link.edge);
  return seams;
}

// Whether an edge can take the place of its copy: on all faces around that its image lies where the copy's does.
bool CanReplace(const TopoDS_Edge& copy, const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  double first, last, copyFirst, copyLast;
  if (BRep_Tool::Curve(edge, first, last) != BRep_Tool::Curve(copy, copyFirst, copyLast)) return false;
  if (first != copyFirst || last != copyLast) return false;
  return std::all_of(faces.begin(), faces.end(), [&](const TopoDS_Shape& each) {
    const TopoDS_Face& face = TopoDS::Face(each);
    if (FormOf(face).kind == SurfaceKind::Plane) return true;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last),
                               ofCopy = BRep_Tool::CurveOnSurface(copy, face, copyFirst, copyLast);
    return !image.IsNull() && !ofCopy.IsNull() &&
           image->Value(first).IsEqual(ofCopy->Value(copyFirst), LengthTolerance) &&
           image->Value(last).IsEqual(ofCopy->Value(copyLast), LengthTolerance);
  });
}

// Merged faces get copies of the edges around them. These would part the solid from its neighbours, so the edges and
// faces that these use come back: all of them, unless the solids are yet to be glued.
KernelResult Reglued(const KernelResult& merged, const TopoDS_Shape& before,
                     const std::function<bool(const TopoDS_Shape&)>& isShared, bool isGlued) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopTools_IndexedMapOfShape old, now;
  TopExp::MapShapes(before, old), TopExp::MapShapes(merged.shape, now);
  TopExp::MapShapesAndUniqueAncestors(merged.shape, TopAbs_EDGE, TopAbs_FACE, around);
  const Handle(BRepTools_ReShape) changes = new BRepTools_ReShape;
  for (int i = 1; i <= old.Extent(); i++) {
    const TopoDS_Shape& cell = old(i);
    if (cell.ShapeType() < TopAbs_FACE || cell.ShapeType() == TopAbs_WIRE || now.Contains(cell) || !isShared(cell))
      continue;
    const std::vector<TopoDS_Shape> images = ImagesOf({cell}, *merged.history);
    const bool isEdge = cell.ShapeType() == TopAbs_EDGE;
    if (images.size() != 1 ||
        (isEdge && !CanReplace(TopoDS::Edge(images.front()), TopoDS::Edge(cell), around.FindFromKey(images.front())))) {
      if (isGlued) throw KernelFailure("the solid would come off its neighbours", {cell});
      continue;
    }
    changes->Replace(images.front().Oriented(TopAbs_FORWARD), cell.Oriented(TopAbs_FORWARD));
  }
  KernelResult glued = merged;
  glued.Then({changes->Apply(merged.shape), changes->History()});
  return StepOf({before}, glued.shape,
                {[&](const TopoDS_Shape& cell) { return glued.history->Modified(cell); },
                 [&](const TopoDS_Shape& cell) { return glued.history->Generated(cell); }});
}

// Tells whether they are gone.
bool MergeAcross(const std::vector<TopoDS_Shape>& seams, KernelResult& solid, const std::vector<TopoDS_Shape>& parts,
                 const Surroundings& surroundings, bool isGlued) {
  return seams.empty() || OrNone([&] {
           const auto isShared = [&](const TopoDS_Shape& cell) { return !surroundings.AreOnlyOf(parts, cell); };
           const KernelResult simple = Simplify(solid.shape, SameSurfaceGap, seams);
           const KernelResult tidy = Reglued(simple, solid.shape, isShared, isGlued);
           const bool isSound = ChangeIsSound(solid.shape, tidy.shape);
           if (isSound) solid.Then(tidy);
           return isSound;
         });
}

Parents ParentsOf(const TopoDS_Shape& solids, TopAbs_ShapeEnum type) {
  Parents parents;
  TopExp::MapShapesAndUniqueAncestors(solids, type, TopAbs_SOLID, parents);
  return parents;
}

Surroundings SurroundingsIn(const TopoDS_Shape& solids) {
  return {ParentsOf(solids, TopAbs_FACE), ParentsOf(solids, TopAbs_EDGE), ParentsOf(solids, TopAbs_VERTEX)};
}

double SpaceIn(const std::vector<TopoDS_Shape>& solids) {
  double space = 0;
  for (const TopoDS_Shape& solid : solids) space += MeasureVolume(solid).amount;
  return space;
}

// Whether solids that were cut by each other had some space in common.
bool Overlapped(const std::vector<TopoDS_Shape>& solids, const TopoDS_Shape& cells) {
  constexpr double Least = 1e-6;  // of the whole
  const double space = SpaceIn(solids);
  return space - MeasureVolume(cells).amount > Least * space;
}

// Whether they had none. Where the kernel has lost the curve around a ball, the space alone does not tell.
bool AreApart(const std::vector<TopoDS_Shape>& solids, const TopoDS_Shape& cells) {
  return !Overlapped(solids, cells) && BallsPartCells(solids, cells);
}

// What is left of a solid beside others; itself when these only touch it.
KernelResult WithoutSpaceOf(const std::vector<TopoDS_Shape>& others, const TopoDS_Shape& solid) {
  KernelResult rest{solid};
  for (const TopoDS_Shape& other : others) {
    if (BoxOf(other).IsOut(BoxOf(rest.shape))) continue;
    const KernelResult cut = Boolean(BooleanKind::Difference, rest.shape, other);
    if (!TopExp_Explorer(cut.shape, TopAbs_SOLID).More())
      throw KernelFailure("nothing would be left of a volume", {solid});
    if (Overlapped({rest.shape}, cut.shape)) rest.Then(cut);
  }
  return rest;
}

std::vector<TopoDS_Shape> Both(std::vector<TopoDS_Shape> some, const std::vector<TopoDS_Shape>& others) {
  some.insert(some.end(), others.begin(), others.end());
  return some;
}

// Solids that share what lies between them. Edges of `formerBorders` go before that where they part one surface.
KernelResult Glued(const std::vector<TopoDS_Shape>& solids, const TopTools_MapOfShape& formerBorders) {
  const TopoDS_Shape all = CompoundOf(solids);
  const Surroundings surroundings = SurroundingsIn(all);
  KernelResult steps;
  std::vector<TopoDS_Shape> tidy;
  for (const TopoDS_Shape& solid : EachSolid(all)) {
    KernelResult one{solid};
    MergeAcross(SeamsAround(one.shape, formerBorders), one, {one.shape}, surroundings, false);
    steps.history->Merge(one.history);
    tidy.push_back(one.shape);
  }
  steps.Then(GeneralFuse(tidy, true));
  return steps;
}

}  // namespace

KernelResult GlueVolumes(const std::vector<TopoDS_Shape>& changed, const std::vector<TopoDS_Shape>& others,
                         const std::vector<TopoDS_Shape>& formerBorders) {
  TopTools_MapOfShape borders;
  for (const TopoDS_Shape& border : formerBorders) borders.Add(border);
  const KernelResult glued = Glued(Both(changed, others), borders);
  if (AreApart(Both(changed, others), glued.shape)) return glued;
  KernelResult steps;
  std::vector<TopoDS_Shape> left;
  for (const TopoDS_Shape& other : others) {
    const KernelResult rest = WithoutSpaceOf(changed, other);
    if (!rest.shape.IsSame(other)) TopExp::MapShapes(other, borders);
    steps.history->Merge(rest.history);
    left.push_back(rest.shape);
  }
  steps.Then(Glued(Both(changed, left), borders));
  if (!AreApart(Both(changed, left), steps.shape))
    throw KernelFailure("two volumes would run into each other", changed);
  return steps;
}

KernelResult JoinAcross(const TopoDS_Shape& solids, const std::vector<TopoDS_Face>& walls) {
  const TopTools_IndexedMapOfShape all = CellsIn(solids, TopAbs_SOLID);
  Groups groups(all.Extent());
  const Surroundings surroundings = SurroundingsIn(solids);
  const Parents& ofFace = surroundings.ofFace;
  for (const TopoDS_Face& wall : walls) {
    if (!ofFace.Contains(wall) || ofFace.FindFromKey(wall).Extent() != 2)
      throw KernelFailure("a face does not lie between two volumes", {wall});
    const TopTools_ListOfShape& beside = ofFace.FindFromKey(wall);
    groups.Join(all.FindIndex(beside.First()) - 1, all.FindIndex(beside.Last()) - 1);
  }
  return Guarded("the volumes cannot be joined", {walls.begin(), walls.end()}, [&] {
    KernelResult result;
    std::vector<TopoDS_Shape> joined;
    for (const std::vector<int>& members : groups.Members()) {
      std::vector<TopoDS_Shape> parts;
      for (const int member : members) parts.push_back(all(member + 1));
      joined.push_back(parts.front());
      if (parts.size() == 1) continue;
      KernelResult one = JoinNeighbours(ShellsOf(SkinOf(parts)), true);
      const std::vector<TopoDS_Shape> seams = SeamsOf(one.shape, parts, surroundings);
      if (!MergeAcross(seams, one, parts, surroundings, true))
        MergeAcross(WithSeamsBeside(one.shape, seams), one, parts, surroundings, true);
      result.history->Merge(one.history);
      joined.back() = one.shape;
    }
    for (const TopoDS_Face& wall : walls) result.history->Remove(wall);
    result.shape = CompoundOf(joined);
    return result;
  });
}

}  // namespace kernel
