#pragma once
// How a gap is going to be closed: the edges to make and the borders they belong to.

#include <TopoDS_Vertex.hxx>
#include <gp_Pnt.hxx>
#include <optional>

#include "GapKernel.h"
#include "GapRim.h"
#include "KernelBasics.h"
#include "TolerancesKernel.h"

inline namespace kernel {

struct GapPlan {
  static constexpr int NONE = -1;

  struct Node {  // a vertex to be
    gp_Pnt point;
    TopoDS_Vertex old = {};
    bool passing = false;  // only there until the bows on its sides are one
    int same = NONE;       // stands for this other node
  };
  struct Bow {  // an edge to be
    Handle(Geom_Curve) curve;
    double t[2] = {0, 0};
    int node[2] = {0, 0};
    TopoDS_Edge old;  // the side edge that it extends
    int faces[2] = {0, 0};
  };
  struct Piece {  // a bow as it runs around a face
    int bow = 0;
    bool forward = true;
  };
  // A closed stretch of border: it leads from a half of the rim to another one. Numbers below NONE are ends where a
  // ring was cut open; the border goes on with the link that starts there.
  struct Link {
    int face = 0;
    int from = NONE;
    std::vector<Piece> pieces;
    int to = NONE;
  };

  std::vector<Node> nodes;
  std::vector<Bow> bows;  // side edges first
  std::vector<Link> links;
  std::vector<std::pair<int, int>> merged;  // faces that become one

  int Resolved(int node) const {
    while (nodes[node].same != NONE) node = nodes[node].same;
    return node;
  }
};

// Where two points count as one, here and in the search.
constexpr double GapTolerance = LengthTolerance;

// Makes the faces that close a gap as planned. Nothing when the plan does not give sound faces; `twists` becomes true
// when their borders run across each other.
std::optional<ClosedGap> MakeGapFaces(const GapRim& rim, const GapPlan& plan, bool& twists);

}  // namespace kernel
