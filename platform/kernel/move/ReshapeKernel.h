#pragma once
// Puts new corners and edges into the old arrangement of faces.

#include <NCollection_IndexedDataMap.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <algorithm>
#include <set>

#include "GainKernel.h"
#include "OpeningKernel.h"

inline namespace kernel {

// Edges and corners of some files lie farther beside their faces: these are rough.
constexpr double RoughEdge = LengthTolerance / 100;

// New edges of rough solids may lie twice as far beside their faces as the old ones did.
inline double AllowedOff(double before) {
  return std::max(LengthTolerance, 2 * before);
}

// Its new corners and what is made of them stand in ReshapeKernel.cpp, the new edges in ReshapeEdges.cpp.
class Reshaping {
 public:
  explicit Reshaping(const TopoDS_Shape& solid, const FollowRules& rules = {}) : changes(solid, rules), _Solid(solid) {}

  FaceChanges changes;
  std::vector<Opening> openings;  // to be taken into account

  // Makes corners, edges and faces anew; answers with the edges that have shrunk to nothing or beyond.
  std::vector<int> Reshape();

  // What came of it.
  KernelResult Result() const;
  const Corner& CornerOf(int link, const TopoDS_Shape& vertex);  // the link matters at an opening
  std::vector<TopoDS_Vertex> LostCorners() const;
  const Opening* OpeningAt(const TopoDS_Shape& vertex) const;
  const TopTools_DataMapOfShapeShape& Next() const { return _Next; }  // faces and edges; null: gone
  FacesOfTwo Exchanged() const;                                       // what the result has in place of old faces
  const std::set<int>& Rebuilt() const { return _Rebuilt; }           // faces
  std::set<int> crossed;                                              // faces whose borders run wrong

 private:
  const FaceGraph::Link& Link(int link) const { return changes.Link(link); }
  const CurvePiece& GuideOf(int link);
  bool IsCorner(const TopoDS_Vertex& vertex) const;
  void InsertFaces(int link, std::set<int>& faces) const;
  bool StaysAt(int face, const gp_Pnt2d& at, const gp_Pnt& before, const gp_Pnt& now);
  bool BordersTouchAt(const TopoDS_Vertex& corner) const;
  double OffOf(const TopoDS_Vertex& corner);
  bool IsFreeSeam(int link);
  bool IsHook(int link);
  bool IsLineOfContact(int link);
  bool NearlyTouchesAsBefore(int link);
  bool FreeBentSeams(const std::vector<int>& links);
  bool IsShallow(int link);
  bool IsCarriedSurely(int link);
  bool RunsOnAsArc(int link);
  std::optional<gp_Pnt> PointBesideGuides(const TopoDS_Vertex& vertex, const gp_Pnt& start,
                                          const std::vector<SheetNear>& faces,
                                          const std::vector<const CurvePiece*>& guides, double within);
  gp_Pnt PlaceBeyondContact(const TopoDS_Vertex& vertex, const std::vector<int>& links, const gp_Pnt& straight);
  struct Meeting {
    std::vector<SheetNear> faces;
    std::vector<const CurvePiece*> guides;
  };
  std::shared_ptr<const gp_Trsf> MotionAt(const std::vector<int>& links);
  bool IsCarried(const std::vector<int>& links, const gp_Trsf& motion);
  bool PassNewPlace(const TopoDS_Vertex& vertex, const std::vector<int>& links, const gp_Trsf& motion);
  Meeting MeetingAt(const TopoDS_Vertex& vertex, const std::vector<int>& links);
  gp_Vec PastTouch(const TopoDS_Vertex& vertex, const std::vector<int>& links);
  std::optional<gp_Pnt> TipAt(const TopoDS_Vertex& vertex, const std::vector<int>& links);
  std::optional<gp_Pnt> NewPlaceOf(const TopoDS_Vertex& vertex, const std::vector<int>& links);
  void PlaceCorner(const TopoDS_Vertex& vertex);
  void PlaceBetween(const TopoDS_Vertex& vertex);
  std::optional<CurvePiece> CarriedBetween(int link, const gp_Pnt& from, const gp_Pnt& to);
  std::optional<CurvePiece> ShiftedBetween(int link, const gp_Pnt& from, const gp_Pnt& to);
  std::optional<CurvePiece> PieceThrough(int link, const Handle(Geom_Curve) & curve, const gp_Pnt& from,
                                         const gp_Pnt& over, const gp_Pnt& to) const;
  std::optional<CurvePiece> WoundOn(int link, const gp_Pnt& from, const gp_Pnt& to);
  gp_Pnt2d HintOn(int link, int face, double share);
  Handle(Geom2d_Curve) StraightImage(int link, int face, const CurvePiece& piece);
  CurvePiece BentSeam(int link, const gp_Pnt& from, const gp_Pnt& to);
  CurvePiece NewCurve(int link, const gp_Pnt& from, const gp_Pnt& to);
  double OffOf(int link, const CurvePiece& piece, int most = 0);  // measured in so many places at least
  bool IsCarriedAsItWas(int link, const CurvePiece& piece);
  Handle(Geom2d_Curve) ImageCarried(int link, int face, const CurvePiece& piece);
  std::optional<gp_Pnt2d> ExactEndAt(int link, int face, const TopoDS_Vertex& corner);
  Handle(Geom2d_Curve) AsFarBeside(int link, int face, const CurvePiece& piece, const Handle(Geom2d_Curve) & image);
  bool KeepsDirection(int link, const CurvePiece& piece);
  bool MakeEdge(int link);
  std::vector<gp_Pnt2d> ArrivalsAt(const TopoDS_Vertex& vertex, int face);
  void MakeDegenerateEdge(const TopoDS_Edge& edge, int face);
  TopoDS_Face MakeFace(int face);
  TopoDS_Shape Substitute(const TopoDS_Shape& shape) const;

  TopoDS_Shape _Solid;
  std::map<int, CurvePiece> _Guides;
  std::map<int, std::array<double, 2>> _WoundOn;  // edges: where they start and end now, as shares of their old length
  NCollection_IndexedDataMap<TopoDS_Shape, Corner, TopTools_ShapeMapHasher>
      _Corners;  // in a lasting order: see Reshape
  TopTools_DataMapOfShapeShape _Next;
  std::set<int> _Rebuilt, _BentSeams;
};

}  // namespace kernel
