#pragma once
#include <BRepOffset_Offset.hxx>
#include <NCollection_DataMap.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <map>

#include "FaceGraph.h"

inline namespace kernel {

// What lies behind each wall of a solid at a depth, and what closes the space between at the openings. No parallel
// knows what becomes of the others: each is so wide that it meets or crosses what it may end at. Rounds smaller than
// the depth have none, as their neighbours meet.
class ParallelFaces {
 public:
  ParallelFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                const std::vector<TopoDS_Face>& swallowed = {});

  const FaceGraph& Solid() const { return _Graph; }
  std::vector<TopoDS_Face> Walls() const;
  bool IsOpen(int face) const { return face >= 0 && _Openings.Contains(_Graph.Face(face)); }
  bool IsBehindWall(const TopoDS_Shape& parallel) const;
  std::vector<TopoDS_Shape> Of(int face) const;  // an opening stays at its place
  std::vector<TopoDS_Shape> All() const;
  // Whether two of their faces, or an edge or vertex and a face, meet along a common smooth border alone.
  bool RunOn(const TopoDS_Shape& a, const TopoDS_Shape& b) const;

 private:
  // A border that ends too early, and how much is missing.
  struct Lack {
    TopoDS_Edge edge;
    double length;
  };

  bool IsSmooth(int link) const { return _Kinds[link] == EdgeKind::Smooth; }
  double MostBend(int link) const;
  bool LeadsToOpening(int round) const;
  bool IsAtCrowdedEnd(int link) const;
  double Lacking(int link, int face) const;
  bool RunsOn(int face) const;  // smoothly, into some neighbour
  static std::vector<TopoDS_Shape> Widened(const TopoDS_Face& face, std::vector<Lack> lacks, bool runsOn);

  void Draw(int wall);
  void Loosen(const TopoDS_Edge& edge, int link) const;
  void Place(int wall);
  void Close(int opening);
  void Note(const TopoDS_Shape& parallel, int wall);

  const FaceGraph _Graph;
  const double _Depth;
  const bool _IsSkin;            // beyond its borders there is nothing that parallels could end at
  std::vector<EdgeKind> _Kinds;  // by link
  TopTools_MapOfShape _Openings;
  std::map<int, BRepOffset_Offset> _Drawn;           // as wide as their walls
  std::map<int, std::vector<TopoDS_Shape>> _Placed;  // as wide as they have to be
  std::vector<TopoDS_Shape> _Ends;                   // between walls and openings that run on into each other
  NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher> _Origins;  // the walls behind which parts lie
};

}  // namespace kernel
