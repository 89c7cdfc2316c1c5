#include "SweepAgreement.h"

#include <TopTools_MapOfShape.hxx>
#include <set>

#include "CompoundKernel.h"
#include "CornerWallsKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "VolumeMerge.h"

inline namespace kernel {

namespace {

// What cannot be swept is cut, and then whatever this takes its ways from, until all of that can be swept: first all
// volumes at once, then what is left one by one, the largest first. When it comes to nothing, the cuts are taken back.
class Improvement {
 public:
  Improvement(const std::vector<TopoDS_Shape>& volumes, double enough)
      : _All(CompoundOf(volumes)), _Enough(enough), _Best{std::make_shared<SweepCells>(volumes), {}} {}

  SweepPlan Find() {
    constexpr double Worthwhile = 0.8;  // of what was left
    const double before = _Least = VolumeMerge(*_Best.cells).SizeOfUnswept();
    constexpr int MostRounds = 16, MostRoundsForOne = 6;
    constexpr double ShareForAll = 0.4;  // of the effort: what has not come to an end by then rarely does
    GoOn({}, Beginning::BesideOthers, MostRounds, ShareForAll * _Enough);
    for (int volume = FindNext(); volume >= 0 && !IsOver(); volume = FindNext()) {
      TopTools_MapOfShape waiting;
      for (const int other : VolumeMerge(*_Best.cells).FindUnswept())
        if (other != volume) waiting.Add(_Best.cells->ShapeOf(other));
      for (const Beginning beginning : {Beginning::BesideOthers, Beginning::Corners, Beginning::Alone})
        if (!IsOver() && GoOn(waiting, beginning, MostRoundsForOne, _Enough)) break;
    }
    _Plan.isWhole = _Least == 0;
    if (_Least < Worthwhile * before) _Plan.skin = CompoundOf(_Best.walls);
    return _Plan;
  }

 private:
  // How the first ones are cut: so that it fits its neighbours, into blocks, or whatever becomes of the neighbours.
  enum class Beginning { BesideOthers, Corners, Alone };
  struct State {
    std::shared_ptr<const SweepCells> cells;
    std::vector<TopoDS_Face> walls;  // that were added

    std::vector<int> FindBad(VolumeMerge& volumes, const TopTools_MapOfShape& waiting) const {
      std::vector<int> bad = volumes.FindUnswept();
      std::erase_if(bad, [&](int each) { return waiting.Contains(cells->ShapeOf(each)); });
      return bad;
    }
  };
  bool IsOver() const { return _Least == 0 || _Plan.work > _Enough || EditEffort::IsStopped(); }

  int FindNext() {  // -1 when all had their turn
    VolumeMerge volumes(*_Best.cells);
    int next = -1;
    for (const int volume : _Best.FindBad(volumes, _Tried))
      if (!volumes.IsFlawed(volume) && (next < 0 || volumes.SizeOf(volume) > volumes.SizeOf(next))) next = volume;
    if (next >= 0) _Tried.Add(_Best.cells->ShapeOf(next));
    return next;
  }

  // Those that wait stay as they are. Says whether more is swept now.
  bool GoOn(const TopTools_MapOfShape& waiting, Beginning beginning, int mostRounds, double enough) {
    constexpr size_t TooMany = 20;  // volumes that cannot be swept: these rarely come to an end
    State state = _Best;
    bool isBetter = false;
    for (int round = 0; round < mostRounds && _Plan.work < enough && !IsOver(); ++round) {
      if (!CutOnce(state, waiting, round == 0 ? beginning : Beginning::BesideOthers)) break;
      VolumeMerge volumes(*state.cells);
      if (const double left = volumes.SizeOfUnswept(); left < _Least) _Least = left, _Best = state, isBetter = true;
      const size_t nbBad = state.FindBad(volumes, waiting).size();
      if (nbBad == 0 || nbBad > TooMany) break;
    }
    return isBetter;
  }

  bool CutOnce(State& state, const TopTools_MapOfShape& waiting, Beginning beginning) {
    VolumeMerge volumes(*state.cells);
    _Cut.clear(), _Walls.clear();
    for (const int volume : state.FindBad(volumes, waiting)) {
      if (volumes.IsFlawed(volume)) continue;
      if (beginning == Beginning::Corners)
        Take(volume, [&] { return FindCornerWalls(volumes.AsOne({volume}).solid); });
      else if (beginning == Beginning::Alone)
        Take(volume, [&] { return Plan(volumes, volume, false); });
      else
        CutBesideOthers(volumes, volume);
    }
    return !_Walls.empty() && AddWalls(state);
  }

  void CutBesideOthers(const VolumeMerge& volumes, int volume) {
    if (Take(volume, [&] { return volumes.CarryPrintsThrough(volume); })) return;
    bool turns = false;  // those that end on it could start there but for what is printed on their own start
    for (const int other : volumes.FindBlocking(volume))
      turns = Take(other, [&] { return volumes.CarryPrintsThrough(other); }) || turns;
    if (!turns) Take(volume, [&] { return Plan(volumes, volume, true); });
  }

  bool AddWalls(State& state) {
    constexpr double Most = 5000;  // the kernel reckons with all volumes, though few are cut
    std::vector<CutSurface> surfaces;
    for (const TopoDS_Face& wall : _Walls) surfaces.push_back(WallAlong(wall));
    const EditEffort limit(0.001 * Most);
    const double before = EditEffort::Worked();
    const bool isCut = TryTo([&] { state.cells = std::make_shared<SweepCells>(*state.cells, surfaces); });
    if (isCut) state.walls.insert(state.walls.end(), _Walls.begin(), _Walls.end());
    _Plan.work += std::max(static_cast<double>(surfaces.size()), 1000 * (EditEffort::Worked() - before) / 2);
    return isCut;
  }

  template <class Find>
  bool Take(int volume, Find find) {
    if (_Cut.contains(volume)) return false;
    std::vector<TopoDS_Face> walls;
    if (!TryTo([&] { walls = find(); }) || walls.empty()) return false;
    _Cut.insert(volume), _Walls.insert(_Walls.end(), walls.begin(), walls.end());
    return true;
  }

  std::vector<TopoDS_Face> Plan(const VolumeMerge& volumes, int volume, bool heedsOthers) {
    constexpr double Enough = 400;
    auto [cells, solid, neighbours] = volumes.AsOne({volume});
    if (!heedsOthers)
      for (SweepNeighbour& neighbour : neighbours) neighbour.roles = VolumeNet::AnyRole;
    const SweepPlan plan = PlanSweeps(solid, neighbours, Enough);
    _Plan.work += plan.work;
    return plan.skin.IsNull() ? std::vector<TopoDS_Face>() : FacesIn(plan.skin);
  }

  template <class Work>
  bool TryTo(Work work) const {
    try {
      Guarded("the volumes cannot be cut so often", {_All}, work);
      return true;
    } catch (const KernelFailure&) {  // others may do
      return false;
    }
  }

  const TopoDS_Shape _All;
  const double _Enough;
  SweepPlan _Plan;
  State _Best;
  double _Least = 0;                // that it leaves
  TopTools_MapOfShape _Tried;       // volumes that all began with
  std::set<int> _Cut;               // those of this round that get walls
  std::vector<TopoDS_Face> _Walls;  // these
};

}  // namespace

SweepPlan ImproveSweeps(const std::vector<TopoDS_Shape>& volumes, double enough) {
  return Improvement(volumes, enough).Find();
}

}  // namespace kernel
