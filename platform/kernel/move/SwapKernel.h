#pragma once
// Where an edge would shrink beyond nothing, the two faces along it part and those at its ends meet instead.

#include <TopoDS_Vertex.hxx>

#include "ChangeKernel.h"

constexpr double SAME_PLACE = 1e-9;  // what moves less has not moved

// A vertex after the changes.
struct Corner {
  gp_Pnt point;
  TopoDS_Vertex next;
  bool lost = false;  // its faces no longer meet
};
Corner NewCorner(const gp_Pnt& point);
TopoDS_Edge EdgeBetween(const CurvePiece& piece, const Corner& start, const Corner& end);

struct Swap {
  int link;               // -1 where four faces met in one corner
  TopoDS_Vertex ends[2];  // of the old edge
  int parted[2], met[2];  // faces; met[0] at the start of the old edge
  Corner corners[2];      // where the new edge ends on each parted face
  TopoDS_Edge edge;       // from corners[0] to corners[1]

  // How the new edge runs around a forward face where it follows the given old one.
  TopAbs_Orientation DirectionAfter(const FaceChanges& changes, const TopoDS_Edge& before) const;
};

// The faces along an edge part, those at its ends meet. Empty when that leaves no simple faces.
std::optional<Swap> SwapAcross(FaceChanges& changes, int link);

// Of four faces that met in a corner and no longer do, two get a common edge.
std::optional<Swap> OpenCorner(FaceChanges& changes, const TopoDS_Vertex& vertex);
