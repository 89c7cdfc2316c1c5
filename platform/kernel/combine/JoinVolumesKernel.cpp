#include "JoinVolumesKernel.h"

#include <BRep_Builder.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <functional>
#include <numeric>

#include "CombineKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"

namespace {

using Parents = TopTools_IndexedDataMapOfShapeListOfShape;

// The faces around several solids, as these use them; what lies between two of them is left out.
std::vector<TopoDS_Shape> SkinOf(const std::vector<TopoDS_Shape>& solids) {
  TopTools_IndexedMapOfShape faces;
  TopTools_MapOfShape twice;
  for (const TopoDS_Shape& solid : solids)
    for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
      if (faces.Contains(face.Current()))
        twice.Add(face.Current());
      else
        faces.Add(face.Current());
  std::vector<TopoDS_Shape> skin;
  for (int i = 1; i <= faces.Extent(); i++)
    if (!twice.Contains(faces(i))) skin.push_back(faces(i));
  return skin;
}

std::vector<std::vector<TopoDS_Shape>> ShellsOf(const std::vector<TopoDS_Shape>& faces) {
  TopoDS_Compound together;
  BRep_Builder().MakeCompound(together);
  for (const TopoDS_Shape& face : faces) BRep_Builder().Add(together, face);
  const FaceGraph graph(together);
  std::vector<std::vector<TopoDS_Shape>> shells;
  for (const std::vector<int>& piece : PiecesOf(graph)) {
    shells.emplace_back();
    for (const int face : piece) shells.back().push_back(graph.Face(face));
  }
  return shells;
}

// Edges where a wall stood and two faces now continue each other. Those that a further solid needs stay.
std::vector<TopoDS_Shape> SeamsOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& parts,
                                  const Parents& solidsOfEdge, const Parents& solidsOfVertex) {
  const auto isOwn = [&](const TopoDS_Shape& cell, const Parents& parents) {
    const auto isPart = [&](const TopoDS_Shape& parent) {
      return std::any_of(parts.begin(), parts.end(), [&](const TopoDS_Shape& part) { return part.IsSame(parent); });
    };
    const TopTools_ListOfShape& around = parents.FindFromKey(cell);
    return std::all_of(around.begin(), around.end(), isPart);
  };
  std::vector<TopoDS_Shape> seams;
  const FaceGraph graph(solid);
  for (const FaceGraph::Link& link : graph.Links()) {
    if (link.second < 0 || solidsOfEdge.FindFromKey(link.edge).Extent() < 2) continue;  // it was no border of a wall
    if (!OnSameSurface(graph.Face(link.first), graph.Face(link.second))) continue;
    bool isFree = isOwn(link.edge, solidsOfEdge);
    for (TopExp_Explorer end(link.edge, TopAbs_VERTEX); end.More(); end.Next())
      isFree = isFree && isOwn(end.Current(), solidsOfVertex);
    if (isFree) seams.push_back(link.edge);
  }
  return seams;
}

Parents ParentsOf(const TopoDS_Shape& solids, TopAbs_ShapeEnum type) {
  Parents parents;
  TopExp::MapShapesAndUniqueAncestors(solids, type, TopAbs_SOLID, parents);
  return parents;
}

}  // namespace

KernelResult JoinAcross(const TopoDS_Shape& solids, const std::vector<TopoDS_Face>& walls) {
  TopTools_IndexedMapOfShape all;
  TopExp::MapShapes(solids, TopAbs_SOLID, all);
  std::vector<int> groups(all.Extent() + 1);
  std::iota(groups.begin(), groups.end(), 0);
  const std::function<int(int)> groupOf = [&](int solid) {
    return groups[solid] == solid ? solid : groups[solid] = groupOf(groups[solid]);
  };
  const Parents ofFace = ParentsOf(solids, TopAbs_FACE), ofEdge = ParentsOf(solids, TopAbs_EDGE),
                ofVertex = ParentsOf(solids, TopAbs_VERTEX);
  for (const TopoDS_Face& wall : walls) {
    if (!ofFace.Contains(wall) || ofFace.FindFromKey(wall).Extent() != 2)
      throw KernelFailure("a face does not lie between two volumes", {wall});
    const int first = groupOf(all.FindIndex(ofFace.FindFromKey(wall).First())),
              second = groupOf(all.FindIndex(ofFace.FindFromKey(wall).Last()));
    groups[std::max(first, second)] = std::min(first, second);
  }
  try {
    OCC_CATCH_SIGNALS
    KernelResult result;
    TopoDS_Compound joined;
    BRep_Builder().MakeCompound(joined);
    for (int i = 1; i <= all.Extent(); i++) {
      if (groupOf(i) != i) continue;
      std::vector<TopoDS_Shape> parts;
      for (int j = i; j <= all.Extent(); j++)
        if (groupOf(j) == i) parts.push_back(all(j));
      if (parts.size() == 1) {
        BRep_Builder().Add(joined, all(i));
        continue;
      }
      KernelResult one = JoinNeighbours(ShellsOf(SkinOf(parts)), true);
      if (const std::vector<TopoDS_Shape> seams = SeamsOf(one.shape, parts, ofEdge, ofVertex); !seams.empty()) try {
          const KernelResult tidy = Simplify(one.shape, 1e-5, seams);
          if (ChangeIsSound(one.shape, tidy.shape)) one.Then(tidy);
        } catch (const KernelFailure&) {  // the seams stay
        }
      result.history->Merge(one.history);
      BRep_Builder().Add(joined, one.shape);
    }
    for (const TopoDS_Face& wall : walls) result.history->Remove(wall);
    result.shape = joined;
    return result;
  } catch (const Standard_Failure&) {
    throw KernelFailure("the volumes cannot be joined", {walls.begin(), walls.end()});
  }
}
