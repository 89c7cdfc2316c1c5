#pragma once
// Borders and surfaces of a solid as they are seen along a direction.

#include <TopoDS_Vertex.hxx>
#include <gp_Circ.hxx>
#include <span>

#include "SweptFeaturesKernel.h"

inline namespace kernel {

constexpr double SameCorner = 1e-4;  // mm: corners so near to each other are one

// Draws edges in a plane across the direction, at a height from the origin.
class FlatBorder {
 public:
  // Edges that run on one of the arcs, as those of round walls are seen, are drawn there, so that neighbours lie side
  // by side: files keep them up to a thousandth beside it.
  FlatBorder(const gp_Dir& direction, double height, std::span<const gp_Circ> arcs = {})
      : _Direction(direction), _Height(height), _Arcs(arcs) {}

  bool Add(const TopoDS_Edge& edge);  // false where it cannot be drawn; one that is seen as a point needs no line
  TopoDS_Face Face() const;           // within them; null unless they are one closed border
  const std::vector<TopoDS_Edge>& Lines() const { return _Lines; }

 private:
  gp_Pnt Flat(const gp_Pnt& place) const;
  TopoDS_Vertex CornerAt(const gp_Pnt& place);
  TopoDS_Edge Flattened(const TopoDS_Edge& edge, const TopoDS_Vertex& start, const TopoDS_Vertex& end) const;
  TopoDS_Edge OnArc(const TopoDS_Edge& edge, const TopoDS_Vertex& start, const TopoDS_Vertex& end) const;
  TopoDS_Edge Redrawn(const TopoDS_Edge& edge, const TopoDS_Vertex& start, const TopoDS_Vertex& end) const;

  const gp_Dir _Direction;
  const double _Height;
  const std::span<const gp_Circ> _Arcs;
  std::vector<TopoDS_Vertex> _Corners;
  std::vector<TopoDS_Edge> _Lines;
};

// Within some edges as they are seen along a direction, at a height: the widest border, with the others as windows.
// Null where they do not close.
TopoDS_Face FlatFaceWithin(const std::vector<TopoDS_Edge>& edges, const gp_Dir& direction, double height);

// Whether an edge is seen as a line, an arc or a point.
bool IsSeenPlain(const TopoDS_Edge& edge, const gp_Dir& direction);

// Whether some of a face looks along the direction, and some against it; what leans by less than `least` does neither.
struct Rise {
  bool isUp = false, isDown = false;
};
Rise RiseOf(const TopoDS_Face& face, const gp_Dir& direction, double least);

// The surface of a face and a little around it, but not beyond where it runs along the direction: there it comes back.
SweptSheet SheetThrough(const TopoDS_Face& face, const gp_Dir& along, double beyond);

// Lines on which a round face runs along the direction, from border to border of its range.
std::vector<TopoDS_Edge> TurnsOf(const TopoDS_Face& face, const gp_Dir& direction);

}  // namespace kernel
