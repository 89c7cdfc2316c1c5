#pragma once
// Deforms shapes with the space around them, and moves parts of them as they are meanwhile.

#include <Bnd_Box.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pnt.hxx>
#include <gp_Trsf.hxx>
#include <optional>
#include <vector>

#include "MappedFormsKernel.h"
#include "ResultKernel.h"

inline namespace kernel {

// The move that the map amounts to at these points; none when it bends or stretches what they belong to.
std::optional<gp_Trsf> MoveOf(const std::vector<gp_Pnt>& points, const SpaceMap& map);

std::vector<gp_Pnt> PointsOn(const TopoDS_Edge& edge);
std::vector<gp_Pnt> PointsOn(const TopoDS_Face& face);  // with those of its edges

// A map with stiff places. The box around each zone moves as the map moves it on the whole; from there outwards the map
// takes over little by little, within the size of the box. Zones whose boxes overlap are one.
class RigidZones {
 public:
  // They keep their places to one another when they go together.
  RigidZones(const SpaceMap& map, const std::vector<std::vector<TopoDS_Face>>& zones, bool together);

  gp_Pnt operator()(const gp_Pnt& point) const;
  // No smaller thing than this happens to space in a box on account of the zones; 0 when they do not reach there.
  double GetFinestDetail(const Bnd_Box& box) const;

 private:
  struct Zone {
    Bnd_Box box;
    std::vector<gp_Pnt> points;
    gp_Trsf move;
    double reach = 0;  // in which the map takes over
    double ShareAt(const gp_Pnt& point) const;
  };
  SpaceMap _Map;
  std::vector<Zone> _Zones;
};

struct Deforming {
  double tolerance = 1e-3;                      // how closely free forms follow the map
  std::vector<std::vector<TopoDS_Face>> rigid;  // zones that move as they are
  bool rigidTogether = false;                   // as one, instead of each its own way
  bool plain = true;                            // planes, round faces, lines and circles remain so wherever they can
  std::function<void(double)> progress = {};    // hears how far it has got, in percent
};

// Sends every point of a shape where the map says; faces, edges and corners stay the same ones, and faces that
// neither move nor border on one that does stay the same objects. Affine maps give exact surfaces, others free forms.
// Refuses maps that are too wild for that, and those that fold the shape.
KernelResult Deform(const TopoDS_Shape& shape, const SpaceMap& map, const Deforming& how);

}  // namespace kernel
