#pragma once
// How the faces of a shape meet, and what hangs together.

#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <gp_Pnt.hxx>
#include <memory>
#include <ranges>
#include <set>

#include "ResultKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

// Faces and edges of a shape with their neighbours, gathered once in linear time; indices count from 0. Copies share
// them, and during an edit (see `WorkOnce`) so do all graphs of one solid.
class FaceGraph {
 public:
  // An edge between two faces. Its vertices are numbered along its curve; both are one on a closed edge. On a free
  // border `second` is -1, on the seam of a closed face both are the same. Degenerate edges stand apart. Where more
  // than two faces meet, `crowded` is set and the first two are named.
  struct Link {
    TopoDS_Edge edge;  // as it runs around the first face
    int first = -1, second = -1;
    int start = -1, end = -1;  // numbers of its vertices
    bool crowded = false;
  };

  explicit FaceGraph(const TopoDS_Shape& shape);

  int NbFaces() const { return static_cast<int>(_Cells->around.size()); }
  const TopoDS_Face& Face(int face) const;
  int FindFace(const TopoDS_Shape& face) const { return _Cells->faces.FindIndex(face) - 1; }  // -1 when it is not there
  int FindLink(const TopoDS_Shape& edge) const { return _Cells->edges.FindIndex(edge) - 1; }
  const std::vector<Link>& Links() const { return _Cells->links; }
  const TopoDS_Edge& Edge(int link) const { return _Cells->links[link].edge; }
  const std::vector<int>& LinksOf(int face) const { return _Cells->around[face]; }
  int Across(int link, int face) const;  // the face on the other side, -1 on a free border
  auto Around(int face) const {          // each of its links, with that neighbour
    return LinksOf(face) |
           std::views::transform([this, face](int link) { return std::pair(link, Across(link, face)); });
  }
  auto NeighboursOf(int face) const { return Around(face) | std::views::values; }
  TopoDS_Edge EdgeOn(int link, int face) const;  // as it runs around that face, with the material on its left
  std::vector<int> LinksAt(const TopoDS_Vertex& vertex) const;
  std::set<int> FacesAt(const TopoDS_Vertex& vertex) const;
  const TopTools_IndexedMapOfShape& Vertices() const { return _Cells->vertices; }
  const std::vector<TopoDS_Edge>& DegenerateEdges() const { return _Cells->degenerate; }
  const std::vector<gp_Pnt>& Points() const { return _Cells->points; }        // of all vertices
  const gp_Pnt& PointOf(int vertex) const { return _Cells->points[vertex]; }  // by its number

 private:
  struct Cells {
    explicit Cells(const TopoDS_Shape& shape);

    TopTools_IndexedMapOfShape faces, edges, vertices;
    std::vector<gp_Pnt> points;  // of the vertices
    std::vector<Link> links;
    std::vector<TopoDS_Edge> degenerate;
    std::vector<std::vector<int>> around, atVertex;
  };
  std::shared_ptr<const Cells> _Cells;
};

// The turn of the outward normal from one face to the other at a parameter of their common edge, in radians: positive
// on a convex edge, negative on a concave one. The material fills pi minus this angle.
double BendAt(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double parameter);
double BendAt(const FaceGraph& graph, int link, double fraction = 0.5);  // 0 and 1 are the edge's ends

enum class EdgeKind { Smooth, Convex, Concave, Mixed };  // over the whole edge; mixed: convex here, concave there
EdgeKind KindOfEdge(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second,
                    double smoothAngle = SmoothAngle);
EdgeKind KindOfEdge(const FaceGraph& graph, int link, double smoothAngle = SmoothAngle);

// Faces that hang together without crossing one of the edges.
std::vector<std::vector<int>> PiecesOf(const FaceGraph& graph, const TopTools_MapOfShape& edges = {});
// Those of some faces, marked by their numbers, that hang together without the others.
std::vector<std::vector<int>> PiecesAmong(const FaceGraph& graph, const std::vector<bool>& some);
std::vector<TopoDS_Face> FacesOf(const FaceGraph& graph, const std::vector<int>& numbers);
// Sharp edges that run on from the given one without a bend: what a fillet of it takes along. In running order.
std::vector<TopoDS_Edge> SmoothChain(const FaceGraph& graph, const TopoDS_Edge& from);
// Neighbours that continue a face on its own surface, itself first: both halves of a hole.
std::vector<TopoDS_Face> ContinuedFace(const FaceGraph& graph, const TopoDS_Face& face);

std::vector<TopoDS_Face> FacesIn(const TopoDS_Shape& shape);
std::vector<TopoDS_Edge> FreeEdges(const TopoDS_Shape& shape);  // those that bound one face only
std::vector<TopoDS_Shape> Lumps(const TopoDS_Shape& shape);     // its solids, or else its shells, faces, wires or edges

}  // namespace kernel
