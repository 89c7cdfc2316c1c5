#pragma once
// Corners whose faces no longer meet in one point, and edges that shrank to nothing: other neighbours meet there.

#include <TopoDS_Vertex.hxx>
#include <set>

#include "ChangeKernel.h"

inline namespace kernel {

constexpr double SAME_PLACE = 1e-9;  // what moves less has not moved

// A vertex after the changes.
struct Corner {
  gp_Pnt point;
  TopoDS_Vertex next;
  bool lost = false;  // its faces no longer meet
};
Corner NewCorner(const gp_Pnt& point);
TopoDS_Edge EdgeBetween(const CurvePiece& piece, const Corner& start, const Corner& end);

// What takes the place of some vertices and of the edges that joined them: new corners in which the faces around meet,
// and the new edges between these.
struct Opening {
  std::vector<TopoDS_Vertex> vertices;
  std::set<int> gone;  // the edges between them

  struct Spoke {  // an edge that leads away
    int link;
    TopoDS_Vertex at;
    int corner = -1;  // where it starts now
  };
  std::vector<Spoke> spokes;  // in the order around
  std::vector<int> faces;     // each between the spoke of its number and the next one
  std::vector<Corner> corners;
  struct Bridge {
    TopoDS_Edge edge;
    int from, to;        // corners
    int sides[2];        // of `faces`
    bool onOne = false;  // both lie on one surface
  };
  std::vector<Bridge> bridges;

  bool Holds(const TopoDS_Shape& vertex) const;
  const Corner& CornerOf(int link) const;
  // The new edges that follow an old one in the border of a face; it is oriented as it runs there.
  std::vector<TopoDS_Edge> BordersAfter(const FaceChanges& changes, const TopoDS_Edge& before, int face) const;
};

// How faces part that no longer meet.
enum class Parting {
  InOrder,        // no face crosses its own border
  WhereverTheyGo  // any face may cross its own border
};
// The simplest arrangement; empty when there is none. The gone edges join the vertices. What crosses must be sorted out
// then.
std::optional<Opening> Reopen(FaceChanges& changes, const std::vector<TopoDS_Vertex>& vertices,
                              const std::set<int>& gone, Parting parting = Parting::InOrder);

}  // namespace kernel
