#pragma once
#include <Geom2d_Curve.hxx>
#include <Geom_Plane.hxx>
#include <map>
#include <optional>
#include <vector>

#include "FaceGraph.h"
#include "JoinPiecesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

// Edges as they run around faces, with the material on their left: each has a side on every face that it bounds. Leads
// around single faces and around groups of them.
class BorderSides {
 public:
  explicit BorderSides(const FaceGraph& graph);

  const std::vector<int>& Of(int link) const { return _OfLinks[link]; }  // two, as a rule
  int Of(int link, int face) const;
  int LinkOf(int side) const { return _Sides[side].link; }
  int FaceOf(int side) const { return _Sides[side].face; }
  int Across(int side) const;  // -1 on a free border, and where more than two faces meet
  int StartOf(int side) const { return EndsOf(side).first; }
  int EndOf(int side) const { return EndsOf(side).second; }
  bool IsForward(int side) const { return _Sides[side].isForward; }  // along its curve
  // The next border of a group of faces; `groups` has a number for each face.
  int Next(int side, const std::vector<int>& groups) const;

 private:
  struct Side {
    int link, face;
    bool isForward;
    int next = -1;  // around the face
  };
  std::pair<int, int> EndsOf(int side) const;
  void Follow(const std::vector<int>& border);

  const FaceGraph _Graph;
  std::vector<Side> _Sides;
  std::vector<std::vector<int>> _OfLinks;
};

// Where the faces, edges and corners of a solid go when pieces of it are joined. Makes none of them: that is up to
// JoinPiecesKernel. Faces are known by the numbers of the graph, edges by their sides.
class PieceLayout {
 public:
  // No corner moves farther than `within`. With `before`, corners in the middle of edges that it does not have go, too.
  PieceLayout(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within,
              const TopoDS_Shape& before);

  // What becomes a face: one of the solid's or several.
  struct Skin {
    std::vector<int> faces;
    Handle(Geom_Surface) surface;
    bool isRenewed = false;  // asked for, also where it is a single face
    bool goesRound = false;  // its axis

    bool IsJoined() const { return isRenewed; }
    Handle(Geom_Plane) Plane() const { return Handle(Geom_Plane)::DownCast(surface); }  // null for others
  };
  struct Corner {
    std::vector<int> links;     // that remain
    TopoDS_Vertex vertex = {};  // the old one; null for one in a new place
    gp_Pnt point = {};
    double reach = 0;       // the tolerance that it needs
    bool isTouched = true;  // by a change
    bool isPassed = false;  // an edge runs through it: it goes

    bool IsMoved() const;
  };
  // An edge, with the sides that it takes the place of. Where they are a ring without corners, it gets two: each takes
  // a share, and they follow each other in the list.
  struct Line {
    std::vector<int> sides;
    bool isRing = false;
    bool runsAlong = true;                                          // its curve; else the other way
    int start = -1, end = -1;                                       // corners of the curve
    double from = 0, to = 1;                                        // its share
    CurvePiece piece = {};                                          // a new curve; null where the old one stays
    std::vector<std::pair<int, Handle(Geom2d_Curve)>> images = {};  // by skins
    double reach = 0;
  };

  const FaceGraph graph;
  const BorderSides sides;
  std::vector<Skin> skins;  // one for each face, whether it is joined or not, and then those that are
  std::vector<int> skinOf;  // of the faces
  std::vector<Corner> corners;
  std::vector<Line> lines;
  std::vector<int> lineOf;  // of the links; -1 between pieces

  int SkinOf(int side) const { return skinOf[sides.FaceOf(side)]; }
  bool IsBetweenPieces(int link) const;  // then it goes
  std::vector<int> SkinsOf(const Line& line) const;
  const TopoDS_Edge& EdgeOf(int side) const { return graph.Edge(sides.LinkOf(side)); }

 private:
  void FindCorners(const TopoDS_Shape& solid, const TopoDS_Shape& before);
  bool RunsOn(int corner) const;
  void Place(Corner& corner) const;

  void FindLines();
  int Beside(int side, int corner) const;
  Line LineThrough(int side) const;

  void BeginSurfaces();
  std::optional<double> GapBeside(const Skin& skin) const;
  void DivideRing(Line& first, Line& second);
  std::optional<double> PlaceAt(const Line& ring, const Handle(Geom_Surface) & round, double turn) const;

  void Place(Line& line);
  gp_Pnt PointOn(const std::vector<int>& way, double place) const;
  double LengthOf(int link) const;
  CurvePiece JoinedCurve(const Line& line) const;
  CurvePiece CurveOf(const Line& line) const;
  Handle(Geom2d_Curve) ImageOf(const Line& line, int skin) const;

  const double _Within;
  mutable std::map<int, double> _Lengths;  // of links
};

}  // namespace kernel
