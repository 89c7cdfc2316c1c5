#pragma once
#include "EndConesKernel.h"
#include "FoldsKernel.h"
#include "ReintersectKernel.h"
#include "ReshapeKernel.h"
#include "SweepCheckKernel.h"
#include "SweptPrismsKernel.h"
#include "UntangleKernel.h"

inline namespace kernel {

// A change after which no solid is left that could be meant. Other ways would just learn the same, at more cost.
struct Hopeless : KernelFailure {
  using KernelFailure::KernelFailure;
};

// One attempt to give faces of a solid their new surfaces: `changes` tells which, its methods are the means to get a
// solid from them.
class Reintersection {
 public:
  Reintersection(const TopoDS_Shape& solid, const FollowRules& rules)
      : _Solid(solid), _Work(solid, rules), changes(_Work.changes), rules(changes.rules) {}

  int FaceOf(const TopoDS_Face& face) const {
    const int found = changes.graph.FindFace(face);
    if (found < 0) throw KernelFailure("The face does not belong to the solid.", {face});
    return found;
  }
  bool IsInNormalForm() const {
    const auto closes = [](const FaceGraph::Link& link) { return link.first == link.second || link.start == link.end; };
    return std::none_of(changes.graph.Links().begin(), changes.graph.Links().end(), closes);
  }
  // Faces of open pieces of which nothing stays behind.
  std::set<int> WhollyMoved(const std::vector<TopoDS_Face>& moving) const;
  // Lets the neighbours of the changed faces find their places: comes before all else.
  void PlaceNeighbours();
  // The changed solid, when faces keep their neighbours or swap them at most.
  std::optional<KernelResult> Orderly();
  bool ReachesFreeForms() const;  // among the changed faces, or beside them
  // Where free-form neighbours of changed faces run on almost smoothly: there they are to touch these afterwards.
  std::set<int> NearlySmoothPatches();
  std::set<int> RoughCornersBetween(const std::set<int>& rounds);
  // The same for free forms that bend a little more against their neighbours: where all is in order, but not sound.
  bool HoldRoughPatches();
  // Rounds that begin at the border of a changed flat face and lead back below it go along with it.
  bool HoldRoundsBehind();
  // Shallow rounds are shaped anew only beside these.
  bool MovesFlatFacesOnly() const;
  // After Orderly has found none: with what lies between the old and the new faces, as long as these hang together.
  std::optional<KernelResult> Swept();
  // What flat faces sweep over on their way along straight walls is plain, whatever corners they pass.
  std::optional<KernelResult> SweptInPrisms();
  // Where a face and its bevels sink into those of the other side: these meet, and the walls between them are gone.
  std::optional<KernelResult> WithWallsUsedUp();
  // Where the walls beside what moves are lower than its way: bevels end on the floor then, tops on the bevels of a
  // pad.
  std::optional<KernelResult> WithLowWallsPassed(bool onlyByBevels);
  // Where all is in order but for borders that cross each other beyond a neck of their face: their other sides meet
  // there.
  std::optional<KernelResult> WithNecksClosed();
  // After all others have found none: with faces and edges gone, split or joined.
  KernelResult Rearranged();
  // The same where all faces are still there, though some run into others or leave a step behind: as bevels that get
  // under a boss. Costs what changes.
  std::optional<KernelResult> RearrangedOrderly();
  bool EdgesVanish() const { return !_Gone.empty(); }
  // Whether one of them is the foot of a step between two tops which have changed places in height: see
  // `letsTopsRunOn`.
  bool PassesLowStep() {
    return std::ranges::any_of(_Gone, [&](int link) { return IsLowStep(link); });
  }
  bool IsOpen() const {
    return std::any_of(changes.graph.Links().begin(), changes.graph.Links().end(),
                       [](const FaceGraph::Link& link) { return link.second < 0; });
  }

 private:
  bool Open(const std::vector<TopoDS_Vertex>& vertices, const std::set<int>& gone, std::set<int>& touched);
  bool Open(const std::set<int>& gone, std::set<int>& touched);
  bool IsNarrow(int face);
  bool TurnsOver(const KernelResult& result) const;
  bool LeavesBehind(const KernelResult& result) const;
  std::vector<TopoDS_Face> FacesThatTakeIn(int splinter, const BRepTools_History& steps) const;
  bool Swallow(int face, std::set<int>& touched);
  bool SwallowFaceAt(const TopoDS_Vertex& vertex, std::set<int>& touched);
  bool CloseCutAt(const TopoDS_Vertex& vertex, std::set<int>& touched);
  std::set<int> StripsAlong(int wall);
  std::set<int> EdgesBesideWall(int wall, const TopoDS_Vertex& end);

  bool BringWallsBack(const std::vector<TopoDS_Vertex>& lost, std::set<int>& touched);
  bool IsLowStep(int link);
  bool LetTopRunOn(int link, std::set<int>& touched);
  bool OpenNeighboursTogether(std::set<int>& touched);
  bool OpenCorners();
  bool OpenAll();
  bool Settles() { return OpenAll() && !RunsThroughItself(); }
  bool SettlesWith(const std::function<bool()>& open);  // some corners first
  bool SettlesWithoutSpecks(const std::vector<TopoDS_Vertex>& lost);
  bool SettlesWithoutSlivers(const std::vector<TopoDS_Vertex>& lost);
  bool FindsPlace();
  bool TearCorners(const std::vector<TopoDS_Vertex>& lost);
  bool HoldNearlySmooth();
  bool HoldBevelsTogether();
  bool IsCarriedWhole(int face);
  bool LosesCrossing();
  bool RunsThroughItself();
  bool TakeBordersAlong();
  std::optional<KernelResult> WithSpace(const TopoDS_Shape& solid, const SweptSpace& space) const;
  void NoteWhereTheyWent(KernelResult& result, const TopTools_DataMapOfShapeShape& next) const;
  std::optional<KernelResult> WithoutFarSpace(const KernelResult& result, const TopoDS_Shape& swept) const;
  bool LeavesFacesBehind(const KernelResult& result) const;
  std::optional<KernelResult> Judged(const KernelResult& result, const TopoDS_Shape& swept) const;

  std::optional<KernelResult> ChangedAlike(KernelResult made, const std::function<bool(Reintersection&)>& prepare);
  void ChangeAs(Reintersection& other, const BRepTools_History& steps);
  bool IsPassed(int face);
  bool LeavesMouths() const;
  std::optional<KernelResult> WithCells();
  void Rearrange(KernelResult& result);
  void SortOut(KernelResult& result, const std::vector<CrossedFace>& crossed, bool allGiveWay) const;
  bool KeepToItsSide(KernelResult& result) const;
  void RefuseWhenWrong(const KernelResult& result) const;
  void RefuseWhenGone(const KernelResult& result) const;
  bool FallsApart(const KernelResult& result) const;
  bool ReachesAside(const KernelResult& result) const;
  bool TurnsOverAside(const KernelResult& result) const;
  bool IsPlausible(const KernelResult& result) const {
    const SolidChange change(_Solid, result.shape);
    return SweepIsPlausible(_Solid, change.exchanged, *result.history, changes, true) && !FoldsBack(change) &&
           !RunsBeyondEnds(_Solid, result.shape);
  }

  TopoDS_Shape _Solid;
  Reshaping _Work;
  std::vector<int> _Gone;  // edges that have shrunk to nothing or beyond

 public:
  FaceChanges& changes;
  std::vector<BevelToKeep> bevels;
  const FollowRules& rules;
};

}  // namespace kernel
