#pragma once
// Finds out how the faces around a gap close it when they grow.
//
// Around the gap runs a cycle of regions: the faces beside it, each from one side edge to the next. Side edges stand
// between two regions and end at the gap; they are the first fronts. Every front grows into the gap along the curve
// where its two regions meet. Where the fronts on both sides of a region arrive at one point, that region is closed,
// and its neighbours go on with a new front between them, until two regions are left and their fronts join.
//
// Along a strip, the faces on its long sides are sure to meet: long chains are parted there, and closed corner by
// corner.
//
// A ring of removed faces has a cycle on either side. It is cut across one of its faces into a single cycle; the cut
// lies on the curve where the regions on its two sides meet, and its vertex disappears again in the end.

#include <tuple>

#include "GapPlan.h"
#include "GapRim.h"
#include "KernelBasics.h"

inline namespace kernel {

class GapSearch {
 public:
  explicit GapSearch(const GapRim& rim);

  // Offers plans, the likeliest first, until one is accepted. With `cornersAlone`, a chain of strips is closed corner
  // by corner, or not at all.
  bool Run(const std::function<bool(const GapPlan&)>& accept, bool cornersAlone = false);

 private:
  static constexpr int NONE = GapPlan::NONE;
  static constexpr double MostWidthsOff = 20;  // of its strip, for a new edge

  struct Region : GapRim::Stretch {
    std::vector<GapPlan::Piece> head = {}, tail = {};  // new border so far: after `arrive`, before `leave`
    int sides[2] = {NONE, NONE};                       // the side edges that it had there, in `_SideFronts`
  };

  struct Front {
    int id = 0;
    Handle(Geom_Curve) curve;
    double t = 0;
    int sense = 0;      // 0: not known yet
    double behind = 0;  // parameters that a side edge can give up: a round that ends at a wall made the wall longer
    int node = 0;
    int side = NONE;  // the bow of a side edge
    int faces[2] = {NONE, NONE};
  };

  struct Cycle {
    std::vector<Region> regions;
    std::vector<Front> fronts;  // fronts[i] stands between regions i and i + 1
  };
  struct State : Cycle {
    GapPlan plan;
    int doubts = 0;     // how often another choice than the likeliest may still be made
    size_t closed = 0;  // what has been closed, and where, in whichever order
  };

  struct Meeting {  // where a region could be closed
    gp_Pnt point;
    bool joins = false;  // its neighbours are one surface: the fronts run into each other
    double cost = 0;
  };

  int NodeOf(const TopoDS_Vertex& vertex);
  int SideBow(const TopoDS_Edge& edge, int left, int right);
  bool TouchSmoothly(const GapPlan::Bow& bow, const gp_Pnt& at) const;
  void FindLonger(GapPlan::Bow& bow) const;
  Front SideFront(int half, int left, int right);
  std::vector<Front> FrontsNear(int left, int right, const gp_Pnt& point, double distance);

  std::vector<Cycle> Joined();
  bool Bridge(std::vector<Cycle>& cycles);
  std::optional<std::pair<int, int>> Place(const Cycle& cycle, int removed) const;
  std::optional<std::pair<Front, Front>> FrontsAcross(const Region& a, int atA, const Region& b, int atB);
  std::pair<Region, Region> Parted(const Region& region, int at);
  bool Cut(Cycle& a, std::pair<int, int> atA, Cycle& b, std::pair<int, int> atB);
  void Open(Cycle& cycle, std::pair<int, int> at);
  struct Sides {                    // of a strip
    std::pair<int, int> places[2];  // regions, and places in their runs
    double length = 0;
  };
  std::vector<Cycle> Divided(std::vector<Cycle> cycles);
  std::optional<Sides> SidesOf(const Cycle& cycle, int removed) const;
  bool Divide(std::vector<Cycle>& cycles, size_t at, std::pair<int, int> first, std::pair<int, int> second);

  double DistanceToBorder(const Front& front, const gp_Pnt& point) const;
  double DistanceToMiddle(const Front& front) const;
  std::optional<gp_Vec> InwardsFrom(const Front& front, double t, int side) const;
  bool StartsSmoothly(const Front& front);
  bool IsBeyondTangent(const Cycle& cycle, int i, const gp_Pnt& point);
  int SenseOf(const Front& front, const gp_Pnt& from) const;
  std::optional<double> PlaceOn(const Handle(Geom_Curve) & curve, const gp_Pnt& point, double distance) const;
  double LengthOf(const Handle(Geom_Curve) & curve, double from, double to) const;
  std::optional<double> Reach(const Front& front, double t) const;
  std::optional<double> Reach(const Front& front, const gp_Pnt& point) const;
  bool AreOneLine(const Front& one, const Front& other) const;
  static bool GoTheSameWay(const Front& one, const Front& other);
  void AddJoin(const Front& left, const Front& right, std::vector<Meeting>& meetings) const;
  void AddCorner(const Front& left, const Front& right, const gp_Pnt& point, double near,
                 std::vector<Meeting>& meetings) const;
  const std::vector<Meeting>& MeetingsOf(const Cycle& cycle, int i);
  std::vector<Front> Meet(State& state, int i, const gp_Pnt& point);
  bool Join(State& state, int i) const;

  std::optional<bool> CloseCorners(const std::vector<Cycle>& joined, const std::function<bool(const GapPlan&)>& accept);
  bool Closes(const Cycle& corner);
  bool Search(const std::vector<Cycle>& cycles);
  bool TakeUp(State& state, const std::vector<Cycle>& cycles, size_t next);
  bool Offer(const GapPlan& plan);
  bool Advance(const State& state, const std::vector<Cycle>& cycles, size_t current);
  std::optional<bool> Close(const State& state, int i, const Meeting& meeting, const std::vector<Cycle>& cycles,
                            size_t current);

  const GapRim& _Rim;
  double _Farthest;  // no new corner lies farther from the old borders of its faces
  int _MostSteps;
  GapPlan _Start;
  std::vector<Cycle> _Cycles;
  std::vector<Front> _SideFronts;
  std::function<bool(const GapPlan&)> _Accept;
  std::map<std::pair<int, int>, std::vector<Meeting>> _Meetings;  // by the fronts on both sides
  std::map<int, bool> _Touching;                                  // by front
  // Many plans lead through the same corners. By curve, point and distance.
  mutable std::map<std::pair<Handle(Geom_Curve), std::array<double, 4>>, std::optional<double>> _Places;
  mutable std::map<std::tuple<Handle(Geom_Curve), double, double>, double> _Lengths;
  mutable std::map<std::tuple<int, int, double, double, double>, bool> _Beyond;  // by front, side and point
  std::set<std::vector<std::array<long, 5>>> _Offered;                           // bows by their faces and middles
  std::map<size_t, int> _Explored;  // what was closed when nothing followed, and the doubts that were left
  bool _FacesGrow = true;
  int _FrontIds = 0, _CutEnds = 0, _Cuts = 0, _Steps = 0, _Offers = 0;
};

}  // namespace kernel
