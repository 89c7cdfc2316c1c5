#pragma once
// Solids that share the walls between them, as numbers: which faces, edges and corners they have, and the angles there.
// Angles add up, so that solids that touch can be judged as one volume without being joined.

#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS_Face.hxx>
#include <array>
#include <functional>
#include <gp_XYZ.hxx>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// What is numbered counts from 0.
struct VolumeNet {
  static constexpr int Places = 5;
  using Angles = std::array<double, Places>;  // within the material, from one end of an edge to the other
  struct Corner {
    int vertex;
    double angle;  // within the face
  };
  struct Origin {
    int whole;                 // pieces with one number go on as one face where nothing parts them
    int beyond = Outside;      // who touches the face that is not in the net: -1 nobody, others below
    unsigned roles = AnyRole;  // that this one leaves for it, as bits by SweepEnd
  };
  static constexpr unsigned AnyRole = 7;
  static constexpr unsigned Settled = 8;  // who leaves them is not cut or joined any more
  static constexpr int Outside = -1;
  struct Face {
    std::array<int, 2> cells{-1, -1};
    Origin origin;
    bool hasPole = false;         // a place without a normal at its border
    gp_XYZ area{};                // along the mean normal, which points out of the first cell
    std::vector<gp_XYZ> normals;  // likewise, of length 1: one for each edge
    std::vector<int> edges;
    std::vector<Corner> corners;
  };
  struct Edge {
    int start, end;  // vertices
    double length;
    std::vector<std::pair<int, Angles>> around;  // by cell
    int whole = 0;                               // the edge of the solid that it is a piece of; 0 when a cut made it
    bool isGiven = false;                        // all of one
  };

  VolumeNet(const std::vector<TopoDS_Shape>& cells, const std::function<Origin(const TopoDS_Face&)>& originOf);
  int Across(int face, int cell) const { return faces[face].cells[faces[face].cells[0] == cell ? 1 : 0]; }  // or -1

  std::vector<std::vector<int>> facesOf;  // by cell
  std::vector<int> nbPieces;              // of what goes on as one face, by its number
  std::vector<Face> faces;
  std::vector<Edge> edges;
  TopTools_IndexedMapOfShape faceShapes, edgeShapes;  // here numbers count from 1

 private:
  void MeasureFace(const TopoDS_Face& face, const TopTools_IndexedMapOfShape& vertices);
  void MeasureCell(const TopoDS_Shape& cell);
};

}  // namespace kernel
