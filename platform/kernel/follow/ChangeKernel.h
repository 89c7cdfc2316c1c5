#pragma once
// Which faces of a solid get other surfaces, and where points of the solid lie before and after.

#include <TopLoc_Location.hxx>
#include <gp_Quaternion.hxx>
#include <list>

#include "FaceGraph.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SolidLocator.h"

inline namespace kernel {

// A surface with its place, as the kernel stores it in a face.
struct Support {
  Handle(Geom_Surface) surface;
  TopLoc_Location location;
  bool operator==(const Support& other) const { return surface == other.surface && location == other.location; }
};

// What takes the place of old surfaces: made once for all faces on the same one, such as the halves of a hole. The two
// ends of a swept solid also share theirs, but at different locations.
class NewSurfaces {
 public:
  // Null the first time: then the caller makes it. Faces that change by other amounts get others.
  Handle(Geom_Surface) & For(const Support& old, double amount = 0) {
    std::list<Known>& known = _Known[old.surface.get()];
    for (Known& each : known)
      if (each.location == old.location && each.amount == amount) return each.next;
    return known.emplace_back(Known{old.location, amount, {}}).next;
  }

 private:
  struct Known {
    TopLoc_Location location;
    double amount;
    Handle(Geom_Surface) next;
  };
  std::map<const Geom_Surface*, std::list<Known>> _Known;
};

// Whether a motion turns nothing.
inline bool IsShift(const gp_Trsf& motion) {
  return motion.GetRotation().IsEqual(gp_Quaternion());
}

struct FaceChange {
  Support support;                             // the new one
  std::function<gp_Pnt(const gp_Pnt&)> carry;  // where a point of the old face goes, roughly
  bool sameParameters = true;                  // a point keeps its surface parameters
  std::shared_ptr<const gp_Trsf> motion;       // shared by faces that move as one rigid piece
  bool keepsBorders = false;                   // in its parameters; smooth neighbours meet it there
  bool isRolled = false;                       // a ball has made it along them, so that it knows best where that is

  bool IsShift() const { return motion && kernel::IsShift(*motion); }
};

// How neighbours follow the faces that change, and how faces meet again: settled before an attempt begins.
struct FollowRules {
  bool isComplete = false;  // no neighbour has to follow the changed faces any more
  // Faces that lay a little apart at an edge or corner may stay so, unless the new surfaces are to meet exactly.
  bool closesGaps = false;
  // Rounds among the patches are rolled along their new sides, for an exact radius; else they fit the next ones better.
  bool rollsRounds = true;
  // Shallow rounds between two sides become free forms that lead from one to the other, instead of sliding along them;
  // free-form patches take the next ones along, which may have to get longer.
  bool shapesBends = false;
  bool leadsLoftsOn = false;  // between the outlines that have changed and the others
  // Smooth neighbours find their places in one of several tries. Where only the patches are treated differently, those
  // before it need not be made again.
  int triesToSkip = 0;
  bool mayCross = true;  // others, in order: false where a simpler change does the same
  bool mayFallApart = false;
  bool hasSeamsAside = false;  // round surfaces are divided elsewhere already
  bool letsTopsRunOn = false;  // past low steps, where the wall between two tops cannot go on: as a last resort
};

class FaceChanges {
 public:
  explicit FaceChanges(const TopoDS_Shape& solid, const FollowRules& rules = {}) : graph(solid), rules(rules) {}

  const FaceGraph graph;
  const FollowRules rules;
  bool hasShapedCones = false;    // bevels that lean around round walls, whose corners may lie a little beside them
  bool hasShiftedRounds = false;  // uneven ones, which may leave less for the patches beside them
  std::optional<int> foundIn;     // the try in which smooth neighbours have found their places at first
  // Faces that go by the widths of their bevels: no smooth neighbour pulls them along. Rounds heed those that stay, and
  // those that have gone, but not the ones whose sides are still on the move.
  std::set<int> bevels, bevelsToCome;

  void Set(int face, FaceChange change);
  void Drop(int face);
  const FaceChange* Of(int face) const;
  const std::map<int, FaceChange>& All() const { return _Changes; }
  bool KeepsBorders(int face) const { return Of(face) && Of(face)->keepsBorders; }
  gp_Pnt Carry(int face, const gp_Pnt& point) const { return Of(face) ? Of(face)->carry(point) : point; }

  // The surfaces as they will be.
  const Support& SupportOf(int face);
  const Sheet& SheetOf(int face);
  const Sheet& OldSheetOf(int face);
  SheetNear Near(int link, int face, double fraction) { return {&SheetOf(face), HintFor(link, face, fraction)}; }
  bool IsFlat(int face) { return OldSheetOf(face).Type() == GeomAbs_Plane; }  // as it was
  bool IsFreeForm(int face) { return face >= 0 && OldSheetOf(face).Type() >= GeomAbs_BezierSurface; }

  const FaceGraph::Link& Link(int link) const { return graph.Links()[link]; }
  auto Around(int face) const { return graph.Around(face); }
  // The faces along an edge. On a free border a wall that stands on the face takes the place of the second one, so that
  // the border knows where to run when the face changes: it has a surface, but is no face of the graph.
  std::array<int, 2> SidesOf(int link) const;
  static bool IsWall(int face) { return face < -1; }
  void TakeBorderAlong(int link);  // with its changed face, instead of cutting that off where it was
  bool Bounds(int link, int face) const { return Link(link).first == face || Link(link).second == face; }
  std::vector<TopoDS_Vertex> EndsOf(int link) const;      // along its curve
  int EndAt(int link, const TopoDS_Shape& vertex) const;  // at which of them it has a corner

  TopAbs_Orientation DirectionIn(int link, int face) const;  // how it runs around the face when that is forward
  gp_Pnt2d HintAt(int face, const TopoDS_Vertex& vertex);    // parameters on the new surface, near a corner

  // Edges as they were. A fraction runs from 0 to 1 along the curve.
  const CurvePiece& OldCurve(int link);
  gp_Pnt OldPoint(int link, double fraction);
  gp_Pnt CarriedPoint(int link, int face, double fraction);  // where it goes with one of its faces
  // Where a round touched the next face, and one of them has got past the other, they cross on both sides of that
  // place: this leads to the side that is the round's own. Elsewhere it is nothing.
  gp_Vec PastContact(int link, int face, double fraction);
  gp_Pnt2d OldParameter(int link, int face, double fraction) const;
  bool IsSmooth(int link);
  bool IsFolded(int link);              // its faces touch, but lead back to the same side
  bool IsNearlySmooth(int link) const;  // faces of other systems may run on into each other no better
  void TakeAsSmooth(int link) { _Smooth.insert_or_assign(link, true); }
  void TakeAsSharp(int link) { _Smooth.insert_or_assign(link, false); }
  // A straight edge that only divides a plane, or a free-form one that divides another surface and cannot be made
  // longer: nothing holds it in its place.
  bool IsLoose(int link);
  // Where the whole edge goes when both its faces move as one piece, or one moves along the other.
  std::optional<CurvePiece> CarriedCurve(int link);
  gp_Pnt2d HintFor(int link, int face, double fraction);  // parameters on the new surface, near the edge

 private:
  std::map<int, FaceChange> _Changes;
  std::map<int, Support> _Supports;
  std::map<int, Sheet> _Sheets, _OldSheets;
  std::map<int, bool> _Smooth, _Loose, _Folded;
  std::map<int, CurvePiece> _OldCurves;
  std::map<int, gp_Pnt2d> _Hints;  // of changed faces whose points get other parameters
};

// The directions in which a free-form wall has the same section everywhere, as extrusions have, and splines that store
// them or straight rounds. A flat one has two.
std::vector<gp_Dir> StraightWaysOf(const Sheet& wall);
// The one that leads away from a plane; of a cylinder its axis.
std::optional<gp_Dir> StraightAlong(const Sheet& wall, const gp_Dir& normal);

// Whether a wall runs in the direction of a move, so that whatever crosses it does so in the same way afterwards.
bool RunsAlong(const Sheet& wall, const gp_Trsf& motion);

// Whether a face leads through the material and out of it as a whole: what it bounded opens there, and nothing of the
// face has to be left.
bool LeadsOutside(SolidLocator& solid, const TopoDS_Face& face, const std::function<gp_Pnt(const gp_Pnt&)>& carry);

// Places on the border of a face, from which others on it are found.
class BorderPlaces {
 public:
  BorderPlaces(FaceChanges& changes, int face);
  const gp_Pnt2d& Nearest(const gp_Pnt& point) const;

 private:
  std::vector<std::pair<gp_Pnt, gp_Pnt2d>> _Known;
};

// A face that moves as one piece with others.
FaceChange Moved(const Sheet& old, const std::shared_ptr<const gp_Trsf>& motion);

// Another surface with the parameters of the old one, where the face keeps its borders.
FaceChange WithParametersKept(FaceChanges& changes, int face, const Handle(Geom_Surface) & next);

}  // namespace kernel
