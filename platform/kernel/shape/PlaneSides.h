#pragma once
#include <NCollection_DataMap.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <gp_Pln.hxx>
#include <optional>
#include <vector>

inline namespace kernel {

// Tells quickly that two faces meet nowhere but in the edges and corners that they share, as most neighbours do: one of
// them lies on one side of the other's plane. The kernel would intersect their planes and then find out, border by
// border, that nothing of the line counts.
class PlaneSides {
 public:
  // False also for other cells than faces, and when borders and planes alone do not tell.
  bool MeetInSharedCells(const TopoDS_Shape& a, const TopoDS_Shape& b);

 private:
  struct Border {
    TopoDS_Edge edge;
    TopoDS_Vertex corners[2];
    gp_Pnt ends[2];
    std::vector<gp_Pnt> poles;  // it runs within these and its ends
    double slack = 0;
  };
  struct Outline {
    std::vector<Border> borders;
    bool holdsFace = false;  // no part of the face reaches farther than its borders
    std::optional<gp_Pln> plane;
    TopTools_MapOfShape parts;
    double slack = 0;
  };
  static std::optional<Border> BorderOf(const TopoDS_Edge& edge);
  static Outline OutlineOf(const TopoDS_Face& face);
  static bool LiesAside(const Outline& outline, const Outline& flat);
  const Outline& Known(const TopoDS_Shape& face);

  NCollection_DataMap<TopoDS_Shape, Outline, TopTools_ShapeMapHasher> _Outlines;
};

}  // namespace kernel
