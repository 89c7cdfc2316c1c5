/*
 * Parts the solid's skin along a closed chain of edges, shrinks both halves by the length and
 * closes the gap with ruled faces. BevelBetween leads: it sorts the faces into two shells, has
 * ExtendSkin draw each back, and asks each Side for the rail an edge has become. FaceBetween spans
 * one face between two rails, and a Lines object shared by the whole chain lets neighbouring
 * bevels use the same cross edge. The joined skin is checked against the solid before its history
 * is written. Whatever fails on the way ends in an empty result.
 */
#include "BevelBetweenKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomFill.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Shell.hxx>
#include <algorithm>

#include "ExtendKernel.h"
#include "FaceBorderKernel.h"
#include "OutcomeKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

std::vector<TopoDS_Shape> FacesOf(const TopoDS_Shape& shape) {
  std::vector<TopoDS_Shape> faces;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) faces.push_back(face.Current());
  return faces;
}

// One side of the edges, shorter by the length.
struct Side {
  KernelResult shorter;
  // What an edge has become, as it runs around the face beside the bevel; null when that is not one edge.
  TopoDS_Edge RailOf(const TopoDS_Edge& edge) const {
    const std::vector<TopoDS_Edge> now = ImagesOf(std::vector<TopoDS_Edge>{edge}, *shorter.history);
    // The edge is looked up again in the shape because the history need not give the direction in
    // which it runs around its face; IsSame ignores orientation, and the explorer returns the edge
    // as the face holds it.
    for (TopExp_Explorer rail(shorter.shape, TopAbs_EDGE); now.size() == 1 && rail.More(); rail.Next())
      if (rail.Current().IsSame(now[0])) return TopoDS::Edge(rail.Current());
    return {};
  }
};

Handle(Geom_Curve) CurveAlong(const TopoDS_Edge& edge) {
  double first = 0, last = 0;
  const Handle(Geom_Curve) whole = BRep_Tool::Curve(edge, first, last);
  // A trimmed curve holds a copy of its basis, so reversing it leaves the edge's own curve alone.
  Handle(Geom_Curve) curve = new Geom_TrimmedCurve(whole, first, last);
  if (edge.Orientation() == TopAbs_REVERSED) curve->Reverse();
  return curve;
}

// The lines across the bevel, each between two of its faces.
class Lines {
 public:
  TopoDS_Edge Between(const TopoDS_Vertex& from, const TopoDS_Vertex& to) {
    // The neighbour runs the shared line the other way. If one bevel asked for P to Q, the line is
    // kept under P; the next asks for Q to P, finds P as its `to` and gets the same edge reversed.
    // A single closed edge gets its seam likewise. Just one end is looked up, so no vertex may
    // belong to two different lines.
    if (const TopoDS_Shape* back = _Known.Seek(to)) return TopoDS::Edge(back->Reversed());
    if (const TopoDS_Shape* known = _Known.Seek(from)) return TopoDS::Edge(*known);
    const TopoDS_Edge line = BRepBuilderAPI_MakeEdge(from, to);
    _Known.Bind(from, line);
    return line;
  }

 private:
  TopTools_DataMapOfShapeShape _Known;  // by the vertex where it starts
};

TopoDS_Face FaceBetween(const TopoDS_Edge& one, const TopoDS_Edge& other, const gp_Vec& outwards, Lines& lines) {
  // The side faces already use both rails, so the bevel must run them the opposite way. `there`
  // and `other` then go in the same direction along the chain, which keeps the ruled surface from
  // twisting.
  const TopoDS_Edge there = TopoDS::Edge(one.Reversed()), back = TopoDS::Edge(other.Reversed());
  TopoDS_Face like;
  BRep_Builder().MakeFace(like, GeomFill::Surface(CurveAlong(there), CurveAlong(other)), LengthTolerance);
  if (OutwardNormal(like, MiddlePoint(one)).Dot(outwards) < 0) like.Reverse();
  // The order closes the loop: along one rail, across, back along the other, and across to the
  // start.
  const RunningEdges border{there, lines.Between(TopExp::LastVertex(there, true), TopExp::FirstVertex(back, true)),
                            back, lines.Between(TopExp::LastVertex(back, true), TopExp::FirstVertex(there, true))};
  const TopoDS_Face face =
      FaceWithBorders(like, {}, {border}, [&](const gp_Pnt& point) { return ProjectOnSurface(like, point).parameter; });
  return !face.IsNull() && IsSound(face, [](auto&) { return false; }) ? face : TopoDS_Face();
}

}  // namespace

std::optional<KernelResult> BevelBetween(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                         double length) {
  const std::vector<TopoDS_Edge> chain = SmoothChain(graph, edge);
  TopTools_MapOfShape cut;
  for (const TopoDS_Edge& each : chain) cut.Add(each);
  // The edge must be one the graph links, since its index is used directly.
  const FaceGraph::Link& link = graph.Links()[graph.FindLink(edge)];
  std::vector<TopoDS_Shape> faces;
  std::vector<TopoDS_Shell> skins;
  for (const std::vector<int>& piece : PiecesOf(graph, cut)) {
    const auto holds = [&](int face) { return std::ranges::find(piece, face) != piece.end(); };
    // One piece with both sides means that the chain does not part the skin, so there are no two
    // halves to draw back.
    if (holds(link.first) && holds(link.second)) return {};
    if (holds(link.first) || holds(link.second)) BRep_Builder().MakeShell(skins.emplace_back());
    for (const int face : piece)
      holds(link.first) || holds(link.second) ? BRep_Builder().Add(skins.back(), graph.Face(face))
                                              : faces.push_back(graph.Face(face));
  }
  // Faces in a piece on neither side, such as those of a separate cavity, also end the attempt.
  // From here on `faces` starts empty and collects the new skin.
  if (skins.size() != 2 || !faces.empty()) return {};
  try {
    OCC_CATCH_SIGNALS
    SkinGrowth growth{-length};
    growth.propagates = false;
    // The sides come in the order of the pieces, so the first need not hold `link.first`. The sum
    // of normals below does not depend on that order.
    const Side sides[] = {{ExtendSkin(skins[0], chain, growth)}, {ExtendSkin(skins[1], chain, growth)}};
    for (const Side& side : sides)
      for (const TopoDS_Shape& face : FacesOf(side.shorter.shape)) faces.push_back(face);
    Lines lines;
    std::vector<TopoDS_Face> bevels;
    for (const TopoDS_Edge& each : chain) {
      const FaceGraph::Link& at = graph.Links()[graph.FindLink(each)];
      const gp_Pnt middle = MiddlePoint(each);
      // For faces with normals (1,0,0) and (0,0,1) this gives (1,0,1), which points out of the
      // solid across the bevel.
      const gp_Vec outwards =
          gp_Vec(OutwardNormal(graph.Face(at.first), middle)) + gp_Vec(OutwardNormal(graph.Face(at.second), middle));
      const TopoDS_Edge one = sides[0].RailOf(each), other = sides[1].RailOf(each);
      if (one.IsNull() || other.IsNull()) return {};
      bevels.push_back(FaceBetween(one, other, outwards, lines));
      if (bevels.back().IsNull()) return {};
      faces.push_back(bevels.back());
    }
    const TopoDS_Shape whole = JoinNeighbours({faces}, true).shape;
    if (!ChangeIsSound(solid, whole)) return {};
    const auto modified = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape images;
      // The edges of the chain are left out, or they would seem to live on as their rails; they
      // count as removed, with a bevel generated from each.
      for (const Side& side : sides)
        for (const TopoDS_Shape& image : side.shorter.history->Modified(cell))
          if (!cut.Contains(cell)) images.Append(image);
      return images;
    };
    const auto generated = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape images;
      // Relies on the loop above having added exactly one bevel per edge, in the order of the
      // chain.
      for (size_t i = 0; i < chain.size(); i++)
        if (cell.IsSame(chain[i])) images.Append(bevels[i]);
      return images;
    };
    const KernelResult result = OutcomeOf({solid}, whole, {modified, generated});
    for (const TopoDS_Edge& each : chain) result.history->Remove(each);
    return result;
  } catch (const Standard_Failure&) {
  } catch (const KernelFailure&) {
  }
  return {};
}

}  // namespace kernel
