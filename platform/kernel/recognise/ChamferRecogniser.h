#pragma once
// How chamfers are found: flat and conical strips that break an edge, one by one, and then the chains that they form.

#include "Cells.h"
#include "ChamferFeaturesKernel.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

struct StripBorder {
  int link, support;  // -1: free, which an end may be
  gp_Pnt middle;
  gp_Vec along;  // as the edge runs around the strip
  double bend = 0;
  double rounded = 0;  // how much a round took of the strip; the middle is where the edge was before
};

// How a flat or conical face would run across between its supports.
struct StripDirection {
  const SurfaceForm& form;
  gp_Vec across;  // of a plane

  // A cone is straight along its rulings.
  gp_Vec At(const gp_Pnt& point) const {
    if (form.kind == SurfaceKind::Plane) return across;
    const gp_Vec axis(form.frame.Direction()), from(form.frame.Location(), point);
    const gp_Vec radial = from - (from * axis) * axis;
    if (radial.Magnitude() < 1e-9) return axis;
    return std::cos(form.halfAngle) * axis + std::sin(form.halfAngle) * radial.Normalized();
  }
  double HeightOf(const gp_Pnt& point) const { return gp_Vec(form.frame.Location(), point) * At(point); }
};

struct StripSides;
struct LaidStrip;

double TrackLengthOf(const Bevel& strip);  // on both sides together

// Single strips are told in ChamferFeaturesKernel.cpp, what they are to each other in ChamferChains.cpp.
class ChamferRecogniser {
 public:
  // Those that are known to be chamfers may also be flatter or steeper than anybody would take for one.
  explicit ChamferRecogniser(const FaceGraph& graph, bool areKnown = false)
      : _Graph(graph),
        _AreKnown(areKnown),
        _PieceOf(graph.NbFaces()),
        _ChamferOf(graph.NbFaces(), -1),
        _Areas(graph.NbFaces()) {
    for (int face = 0; face < graph.NbFaces(); ++face) _Forms.push_back(FormOf(graph.Face(face)));
    const std::vector<std::vector<int>> pieces = PiecesOf(graph);
    for (size_t piece = 0; piece < pieces.size(); ++piece)
      for (const int face : pieces[piece]) _PieceOf[face] = static_cast<int>(piece);
  }

  Chamfers Run();
  std::vector<Bevel> FindLikely();
  // A small rest is what little a strip leaves of its supports.
  std::vector<Bevel> FindStrips(int face, bool allowsSmallRest = false) const;

 private:
  std::vector<int> OuterLinksOf(int face) const;
  StripBorder BorderAt(int face, int link) const;
  std::vector<Bevel> FindStripsBetween(int face, const std::vector<StripBorder>& borders, bool allowsSmallRest) const;
  void LookBehindRound(int face, StripBorder& border) const;
  void LookBehindBevel(int face, StripBorder& border) const;
  void LookOverLedge(int face, StripBorder& border) const;
  bool LookBehindPosts(int face, std::vector<StripBorder>& borders) const;
  std::optional<Bevel> MakeStrip(int face, const std::vector<StripBorder>& borders, const StripDirection& direction,
                                 bool allowsSmallRest) const;
  bool FindSides(int face, const std::vector<StripBorder>& borders, const StripDirection& direction, StripSides& sides,
                 Bevel& strip) const;
  const StripBorder& LeadingBorder(int face, int side, const std::vector<const StripBorder*>& borders,
                                   const StripBorder& longest, const StripDirection& direction) const;
  void LayTrack(int side, const StripBorder& leading, bool isConvex, const StripDirection& direction, StripSides& sides,
                Bevel& strip) const;
  bool IsSlopeWithNotch(int face, const std::vector<StripBorder>& borders, const Bevel& strip,
                        const StripDirection& direction, double width) const;
  bool Leaves(const LaidStrip& strip, int side, double times) const;  // so often its length, of a support
  bool LeavesEnough(const LaidStrip& strip, double width) const;
  bool FitsBeside(const LaidStrip& strip, int side) const;
  bool IsSink(const LaidStrip& strip) const;
  bool LeavesAsMuchBeside(const LaidStrip& strip, int side) const;
  bool IsAroundMouth(const StripBorder& border) const;
  static bool AreLevel(const StripBorder& one, const StripBorder& other, const StripDirection& direction) {
    return std::abs(direction.HeightOf(one.middle) - direction.HeightOf(other.middle)) < LengthTolerance;
  }
  static bool AreInLine(const StripBorder& one, const StripBorder& other, const StripDirection& direction);
  double LengthOf(const StripBorder& border) const { return MeasureLength(_Graph.Links()[border.link].edge).amount; }
  double AreaOf(int face) const {
    std::optional<double>& area = _Areas[face];
    if (!area) area = MeasureArea(_Graph.Face(face)).amount;
    return *area;
  }
  const StripBorder& MostOf(const std::vector<const StripBorder*>& borders, const StripDirection& direction) const;
  const StripBorder& SideBehind(int face, const StripBorder& longest, const std::vector<const StripBorder*>& borders,
                                const StripDirection& direction, int side) const;
  bool IsMostlyFree(const std::vector<const StripBorder*>& hidden, const std::vector<TopoDS_Edge>& tracks) const;
  bool IsFloorOrTop(int face, const Bevel& strip) const;
  bool IsTipOfPin(int face, const LaidStrip& laid) const;
  bool IsSideOfWeb(int face, const Bevel& strip) const;
  void DropPiecesOfSides(std::vector<std::vector<Bevel>>& strips) const;
  void DropEdgesOfCorners(std::vector<std::vector<Bevel>>& strips,
                          const std::function<bool(const Bevel&)>& liesBetween) const;
  bool IsSideOfBar(const Bevel& strip, const std::vector<std::vector<Bevel>>& strips) const;
  bool RestsOnBevels(const Bevel& strip) const;
  bool GoesOnAround(const Bevel& strip) const;
  void AddTipsOfArrows(const std::vector<Bevel>& lands);
  void Add(int face, Bevel strip) {
    _ChamferOf[face] = static_cast<int>(_Found.chamfers.size());
    _Found.chamfers.push_back(std::move(strip));
  }
  void AddBevelsOfBevels();
  void CompleteRims();
  bool IsStoredAsFreeForm(int face) const;
  bool IsRoundAcross(int face) const;
  void ContinueStrips();
  void AddThirdsAtCorners();
  void AddFreeStrips();
  void Drop(const std::function<bool(const Bevel&)>& isNone);
  void DropWallsBetweenRims();
  void DropConesBetweenSlopes();
  void AddTwins();
  std::optional<Bevel> FindContinuation(int face, int entry, const Bevel& before) const;
  void RunOnTo(int face, Bevel& strip, const std::function<bool(int)>& isTrack) const;
  void MeasureOnRoundSupports(const StripBorder* const (&borders)[2], Bevel& chamfer) const;
  bool StopsInside(const StripBorder& end, const Bevel& strip) const;
  bool ReachesFurther(int support, const StripBorder& from, double distance) const;
  double LengthBehind(int support, const StripBorder& from, const gp_Vec& away) const;
  double RoundedOff(int support, const StripBorder& from, const gp_Vec& away, double length) const;
  void AddTips();
  bool HandSidesOn();
  std::optional<Bevel> FindBevelAbove(int face, const Bevel& below) const;
  void AddBevelsAbove();
  bool TakeSideOf(const Bevel& before, const TopoDS_Edge& end, Bevel& strip) const;
  void JoinChains();
  bool IsOnStrip(int face, int strip, const gp_Vec& along) const;
  std::optional<std::pair<int, int>> FindChamferAhead(int face, int border) const;
  void AddPiecesBehind();
  void FindCorners();

  // Each face is compared with all others: looking at it anew takes hundreds of times as long. What lies on another
  // solid tells nothing.
  bool OnSameSurface(int a, int b) const {
    return _PieceOf[a] == _PieceOf[b] &&
           (SameSurface(_Forms[a], _Forms[b]) ||
            (_Forms[a].kind == SurfaceKind::Free && kernel::OnSameSurface(_Graph.Face(a), _Graph.Face(b))));
  }

  const FaceGraph& _Graph;
  const bool _AreKnown;
  std::vector<SurfaceForm> _Forms;                    // of the faces
  std::vector<int> _PieceOf;                          // of the faces: what hangs together
  std::vector<int> _ChamferOf;                        // of each face, or -1
  mutable std::vector<std::optional<double>> _Areas;  // a side may have hundreds of borders and strips
  Chamfers _Found;
};

}  // namespace kernel
