#pragma once
// Bevels on their way after changed faces, as BevelsKernel looks for their places. Where their sections lie stands in
// BevelSections.cpp, the surfaces through these in BevelShapes.cpp, and what is left between bevels in
// BevelCorners.cpp.

#include "BevelSurfaceKernel.h"
#include "ChangeKernel.h"
#include "KernelBasics.h"
#include "ReintersectKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// Where a bevel touches one of its two sides, or what cuts it off before it gets there.
struct BevelBorder {
  int link, side, face;
};

// For free-form bevels between sides that are too rough to tell where they would meet.
//
// Each section of the bevel shifts as it is until both its ends lie on the sides again, as far beside them as before.
// At its corners it goes along the borders between the sides there: bevels that run on into each other stay together.
// So does one that runs on into `leaders`, which know their places already.
class SlidingBevel {
 public:
  SlidingBevel(FaceChanges& changes, int face, const std::vector<BevelBorder>& borders, std::set<int> leaders = {});
  // Of the point with these parameters on the old surface. Throws KernelFailure where the sides leave no place.
  gp_Vec ShiftAt(const gp_Pnt2d& at);

 private:
  struct Track {
    BevelBorder border;
    std::array<double, 2> range{}, slides{};  // at its start and end: the parameter along the bevel, the way along it
    std::vector<std::pair<gp_Pnt, gp_Vec>> balls =
        {};  // of a round beside it that has gone along: places and their shifts
  };
  struct End {  // of a section, on one side
    const Track* track;
    double fraction;
  };
  double Along(const gp_Pnt2d& at) const { return _RunsAlongU ? at.X() : at.Y(); }
  End EndAt(int side, double along);
  gp_Vec ShiftOfSection(const gp_Pnt2d& at);
  gp_Vec Shift(const End (&ends)[2], const gp_Vec* way, double slide);
  double SlideAt(const Track& track, int end);
  bool HasGone(int side);
  gp_Vec ShiftOnSeam(int seam, int end, int round, int otherSide);
  void FindBalls(Track& track);
  std::optional<double> SlideWithBall(int side, const End (&ends)[2]);
  double SlideOf(const gp_Vec& shift, const End (&ends)[2]);

  FaceChanges& _Changes;
  const int _Face;
  const std::set<int> _Leaders;
  bool _RunsAlongU = false;
  std::vector<Track> _Tracks[2];
  std::map<double, gp_Vec> _Shifts;  // by the place along the bevel
};

class Bevels {
 public:
  static constexpr double SETTLED = 1e-10, FITS = LengthTolerance / 100;

  Bevels(FaceChanges& changes, const std::vector<BevelToKeep>& bevels);
  std::set<int> ThoseToCome() const;  // as their sides change, or rest on others that come
  bool Settle();
  bool HaveRoundsBeside();
  bool HasCrumb(int face) const { return _Crumbs.contains(face); }  // one that goes along with a side

 private:
  // Where a bevel runs between its sides.
  struct Place {
    int link;  // one of its borders
    int sides[2];
    double fraction = 0.5;
    int across = -1;  // the border on the other side
    double fractionAcross = 0.5;
  };
  struct Strip {  // one face of a bevel
    int face, bevel;
    std::set<int> sides[2];
    const BevelToKeep& as;
    int leader = -1;           // the strip that it continues on the same plane
    bool hasFollowed = false;  // what is found once, then
    std::vector<Place> places = {};
  };

  bool IsFreeForm(int face) { return _Changes.IsFreeForm(face); }
  bool IsRough(int face);
  bool IsFlat(int face) const { return FormOf(_Changes.graph.Face(face)).kind == SurfaceKind::Plane; }
  void Add(Strip strip);
  bool IsGiven(int face) const;
  bool GoesWithEnd(const BevelToKeep& bevel) const;
  SheetNear Near(int face, const Place& place, bool isBefore);
  SheetNear Before(int face, const Place& place) { return Near(face, place, true); }
  SheetNear After(int face, const Place& place) { return Near(face, place, false); }
  static bool IsResized(const Strip& strip) { return strip.as.growth[0] != 1 || strip.as.growth[1] != 1; }
  bool HasToChange(const Strip& strip) const;
  bool Stays(int face);
  std::vector<BevelBorder> BordersOf(const Strip& strip);
  bool EndsAt(const BevelBorder& border, const std::vector<BevelBorder>& all);
  std::vector<BevelBorder> WholeBordersOf(const Strip& strip);
  bool LookAcross(const std::vector<BevelBorder>& borders, int side, Place& place);
  void FindPlaces(Strip& strip);
  FaceChange AlongWithEnd(const Strip& strip);
  struct Sections {
    BevelSection before, now;
  };
  Sections SectionsAt(const Strip& strip, const Place& place, const gp_Pnt& near);
  gp_Pnt PointOf(const Place& place) { return _Changes.OldPoint(place.link, place.fraction); }
  Sections SectionsAt(const Strip& strip, const Place& place) { return SectionsAt(strip, place, PointOf(place)); }
  gp_Pnt Carried(const Strip& strip, const Place& place, const gp_Pnt& point);
  gp_Pnt CarriedAlongWall(const Strip& strip, const Place& place, const gp_Pnt& point);
  bool Slides(const Strip& strip);
  FaceChange WithItsSide(const Strip& strip);
  std::optional<gp_Vec> ShiftOf(int face);
  bool SlidesTo(const Strip& strip, const gp_Vec& shift);
  std::vector<int> ChainOf(const Strip& strip);
  std::optional<FaceChange> AlongItsWalls(const Strip& strip);
  FaceChange AsOnePiece(const Strip& strip, const gp_Vec& shift);
  FaceChange OfItsForm(const Strip& strip);
  FaceChange AsItWas(const Strip& strip);
  Handle(Geom_Surface) SurfaceBetweenSides(const Strip& strip);
  FaceChange Shaped(const Strip& strip);
  bool IsBesideChange(const Strip& strip) const;
  bool HasOtherSides(const Strip& strip) const;
  std::set<int> LeadersOf(const Strip& strip);
  std::optional<FaceChange> Slid(const Strip& strip, const std::set<int>& leaders = {});
  std::optional<FaceChange> SlidPlane(const Strip& strip);
  std::optional<FaceChange> WithNextPiece(const Strip& strip, const FaceChange& alone);
  using Form = FaceChange (Bevels::*)(const Strip&);
  double ExactnessOf(const Strip& strip) const;
  std::optional<FaceChange> Find(const Strip& strip, std::initializer_list<Form> forms, double within = FITS);
  bool Fits(const Strip& strip, const Sheet& next, double within = FITS);
  bool IsContinued(int link, int face, int next);
  void FindContinuations(int leader);
  bool TakeCrumbsAlong(const Strip& strip);
  bool Follow(int strip);
  bool AreHalves(const Strip& one, const Strip& other) const;
  FaceChange OnSurfaceOf(int other, int face);
  bool IsCorner(int face);
  std::set<int> CornersBesideChanges();
  bool BreaksEdgeBetween(int face, const std::vector<int>& neighbours);
  std::vector<std::set<int>> FacetsBesideChanges(const std::set<int>& corners);
  std::optional<gp_Vec> ShiftOfAllAround(const std::set<int>& faces);
  std::optional<gp_Vec> ShiftWith(const std::vector<std::pair<int, int>>& links);
  FaceChange Shifted(int face, const gp_Vec& by);
  void Shift(int face, const gp_Vec& by);
  std::vector<gp_Pnt> VerticesOf(int face);
  void PlaceCorner(int face);
  void PlaceWhatLiesBetween();
  bool Set(int face, FaceChange change);

  FaceChanges& _Changes;
  std::vector<Strip> _Strips;
  std::map<int, int> _StripOf;                // a face
  std::set<int> _Rough;                       // bevels whose free-form sides are too rough to tell their widths
  std::map<int, std::array<int, 2>> _Ledges;  // between a side and a strip, hardly as wide as anybody sees
  std::set<int> _Crumbs;
  std::set<int> _Tips;                                // cones between two strips above a round as wide as they are
  std::vector<std::shared_ptr<const gp_Trsf>> _Ways;  // along walls, shared by the strips that go there together
};

}  // namespace kernel
