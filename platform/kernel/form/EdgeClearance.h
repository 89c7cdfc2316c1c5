#pragma once
#include <NCollection_DataMap.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopTools_ShapeMapHasher.hxx>

#include "FacePatches.h"
#include "KernelBasics.h"

inline namespace kernel {

// Tells quickly that an edge meets a face nowhere but in the corners that they share, as most edges around it do. The
// kernel would search for the nearest points of both, and beside round faces takes a hundred times as long.
class EdgeClearance {
 public:
  // False also where that cannot be told soon, and for other cells than an edge and a face.
  bool MeetInCorners(const TopoDS_Shape& one, const TopoDS_Shape& other);
  // The same of a flat face and one that stands on it, as walls do: they meet in the edges that they share. The kernel
  // would look in the whole border of the flat one for each wall. And of free forms with a common edge, which it would
  // follow for a second. And of free forms that lie apart.
  bool MeetInEdges(const TopoDS_Shape& one, const TopoDS_Shape& other);

 private:
  bool IsClear(const TopoDS_Edge& edge, const TopoDS_Face& face);
  bool AreFreeNeighbours(const TopoDS_Face& one, const TopoDS_Face& other);
  bool AreApart(const TopoDS_Face& one, const TopoDS_Face& other);
  bool StandsOn(const TopoDS_Face& wall, const TopoDS_Face& flat);
  struct Side {
    BRepAdaptor_Surface surface;
    std::shared_ptr<FacePatches> patches;  // once they are needed
    TopTools_MapOfShape corners, edges;
    double tolerance = 0;
  };
  Side& Known(const TopoDS_Face& face);

  NCollection_DataMap<TopoDS_Shape, Side, TopTools_ShapeMapHasher> _Sides;
};

}  // namespace kernel
