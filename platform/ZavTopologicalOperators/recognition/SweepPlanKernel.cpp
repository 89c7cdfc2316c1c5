#include "SweepPlanKernel.h"

#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <queue>
#include <set>

#include "EditEffort.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "SweepCells.h"
#include "SweepWaysKernel.h"

inline namespace kernel {

namespace {

using Cells = SweepCells::Cells;
using Volumes = std::vector<Cells>;

// --- Volumes together -------------------------------------------------------------------------------------------

// A volume cannot end on a face whose mesh comes from its neighbour, which is swept along it or ends there, too.
class Agreement {
 public:
  Agreement(const VolumeNet& net, const std::vector<int>& ownerOf, size_t count) : _PatchOf(count), _Shared(count) {
    for (int face = 0; face < static_cast<int>(net.faces.size()); ++face) {
      const auto& [first, second] = net.faces[face].cells;
      if (second < 0 || ownerOf[first] == ownerOf[second]) continue;
      _Shared[ownerOf[first]][ownerOf[second]].push_back(face);
      _Shared[ownerOf[second]][ownerOf[first]].push_back(face);
    }
  }
  void Add(const VolumeOutline& volume, std::vector<SweepWay> ways) {
    for (const VolumeOutline::Face& face : volume.faces)
      for (const int piece : face.pieces) _PatchOf[_Ways.size()][piece] = face.patch;
    _Ways.push_back(std::move(ways));
  }

  // The volumes that are left without a way, and the grade when there are none.
  std::vector<int> FindMisfits(double& grade) {
    std::vector<int> misfits;
    for (bool changes = true; changes && misfits.empty();) {
      changes = false;
      for (int volume = 0; volume < static_cast<int>(_Ways.size()); ++volume) {
        const auto fitsNone = [&](const SweepWay& way) { return !FitsAll(volume, way); };
        changes = std::erase_if(_Ways[volume], fitsNone) > 0 || changes;
        if (_Ways[volume].empty()) misfits.push_back(volume);
      }
    }
    grade = 1;
    for (const std::vector<SweepWay>& ways : _Ways) {
      double best = 0;
      for (const SweepWay& way : ways) best = std::max(best, way.grade);
      grade = std::min(grade, best);
    }
    return misfits;
  }

 private:
  bool FitsAll(int volume, const SweepWay& way) const {
    return std::all_of(_Shared[volume].begin(), _Shared[volume].end(), [&](const auto& each) {
      const auto& [other, faces] = each;
      return _Ways[other].empty() || std::any_of(_Ways[other].begin(), _Ways[other].end(), [&](const SweepWay& their) {
               return std::all_of(faces.begin(), faces.end(), [&](int face) {
                 const SweepEnd end = way.EndOf(_PatchOf[volume].at(face)),
                                there = their.EndOf(_PatchOf[other].at(face));
                 return (end != SweepEnd::Target || there == SweepEnd::Start) &&
                        (there != SweepEnd::Target || end == SweepEnd::Start);
               });
             });
    });
  }

  std::vector<std::vector<SweepWay>> _Ways;              // by volume
  std::vector<std::map<int, int>> _PatchOf;              // by volume and face
  std::vector<std::map<int, std::vector<int>>> _Shared;  // faces, by volume and neighbour
};

// --- The search -------------------------------------------------------------------------------------------------

// Volumes are cut one by one until all can be swept. What was found out about a volume holds for all searches.
class PlanSearch {
 public:
  explicit PlanSearch(const SweepCells& cells) : _Cells(cells) {}
  double Work() const { return _Work; }  // outlines that were looked at

  // Few volumes that all can be swept, and among as many those with the best grade. With a haste of 1 these are the
  // fewest, but they are rarely found in time.
  Volumes Find(double haste, double enough, double& grade) {
    _Haste = haste;
    _Open = {}, _Known.clear();
    double end = _Work + enough;
    Cells all(_Cells.Count());
    for (int cell = 0; cell < _Cells.Count(); ++cell) all[cell] = cell;
    Volumes best;
    for (Open({NumberOf(all)}); !_Open.empty() && _Work < end && !EditEffort::IsStopped();) {
      const State state = _Open.top();
      _Open.pop();
      _Work += 0.1;
      if (!best.empty() && state.cost > static_cast<double>(best.size())) break;
      std::vector<int> bad = FindWorst(state.volumes);
      if (bad.empty() && state.misfits.empty()) {
        double own = 0;
        const std::vector<int> misfits = FindMisfits(state.volumes, own);
        if (!misfits.empty())
          _Open.push({state.volumes, state.cost + _Haste * static_cast<double>(misfits.size()), misfits});
        else if (own > grade)
          best = CellsOf(state.volumes), grade = own, end = std::min(end, _Work + EnoughForBetterGrades);
        continue;
      }
      if (bad.empty()) bad = WithNeighbours(state.volumes, state.misfits);
      for (const int volume : bad) CutOne(state.volumes, volume);
    }
    return best;
  }

 private:
  static constexpr double EnoughForBetterGrades = 200;

  struct Volume {
    Cells cells;
    double trouble;  // about how many cuts it needs, whatever lies beside it
    std::optional<std::vector<std::vector<int>>> cuts;
  };
  struct State {
    std::vector<int> volumes;  // by number, in order
    double cost;
    std::vector<int> misfits = {};  // of volumes that all can be swept by themselves, once it is known
    bool operator<(const State& other) const { return cost > other.cost; }
  };

  int NumberOf(const Cells& cells) {
    const auto [known, isNew] = _Numbers.emplace(cells, static_cast<int>(_Volumes.size()));
    if (isNew) _Volumes.push_back({cells, FindTrouble(cells), {}});
    return known->second;
  }

  double FindTrouble(const Cells& cells) {
    std::vector<int> ownerOf(_Cells.Count(), 1);
    for (const int cell : cells) ownerOf[cell] = 0;
    const VolumeOutline outline(_Cells.Net(), cells, ownerOf);
    ++_Work;
    if (!FindSweepWays(_Cells.Net(), outline).empty()) return 0;
    std::set<int> onlyEnds;
    for (const VolumeOutline::Face& face : outline.faces)
      if (!face.isFourSided) onlyEnds.insert(face.patch);
    return std::max(1., static_cast<double>(onlyEnds.size()) - 2);
  }

  Volumes CellsOf(const std::vector<int>& volumes) const {
    Volumes cells;
    for (const int volume : volumes) cells.push_back(_Volumes[volume].cells);
    return cells;
  }

  void Open(const std::vector<int>& volumes) {
    if (!_Known.insert(volumes).second) return;
    State state{volumes, static_cast<double>(volumes.size())};
    for (const int volume : volumes) state.cost += _Haste * _Volumes[volume].trouble;
    _Open.push(state);
  }

  std::vector<int> FindWorst(const std::vector<int>& volumes) const {
    const auto worst = std::max_element(volumes.begin(), volumes.end(),
                                        [&](int a, int b) { return _Volumes[a].trouble < _Volumes[b].trouble; });
    return _Volumes[*worst].trouble > 0 ? std::vector{*worst} : std::vector<int>();
  }

  std::vector<int> OwnersIn(const std::vector<int>& volumes) const {
    std::vector<int> ownerOf(_Cells.Count());
    for (size_t i = 0; i < volumes.size(); ++i)
      for (const int cell : _Volumes[volumes[i]].cells) ownerOf[cell] = static_cast<int>(i);
    return ownerOf;
  }

  std::vector<int> FindMisfits(const std::vector<int>& volumes, double& grade) {
    const std::vector<int> ownerOf = OwnersIn(volumes);
    Agreement agreement(_Cells.Net(), ownerOf, volumes.size());
    for (const int volume : volumes) {
      const VolumeOutline outline(_Cells.Net(), _Volumes[volume].cells, ownerOf);
      ++_Work;
      agreement.Add(outline, FindSweepWays(_Cells.Net(), outline));
    }
    std::vector<int> misfits = agreement.FindMisfits(grade);
    for (int& each : misfits) each = volumes[each];
    return misfits;
  }

  // What they print on a volume can be what is wrong with it.
  std::vector<int> WithNeighbours(const std::vector<int>& volumes, const std::vector<int>& some) const {
    const std::vector<int> ownerOf = OwnersIn(volumes);
    std::set<int> all(some.begin(), some.end());
    for (const int volume : some)
      for (const int cell : _Volumes[volume].cells)
        for (const int face : _Cells.Net().facesOf[cell])
          if (const int other = _Cells.Net().Across(face, cell); other >= 0) all.insert(volumes[ownerOf[other]]);
    return {all.begin(), all.end()};
  }

  void CutOne(const std::vector<int>& volumes, int volume) {
    if (!_Volumes[volume].cuts) {
      std::vector<std::vector<int>> cuts;
      for (const Volumes& parts : _Cells.WaysToCut(Cells(_Volumes[volume].cells))) {
        cuts.emplace_back();
        for (const Cells& part : parts) cuts.back().push_back(NumberOf(part));
      }
      _Volumes[volume].cuts = std::move(cuts);
    }
    for (const std::vector<int>& parts : *_Volumes[volume].cuts) {
      std::vector<int> next = volumes;
      std::erase(next, volume);
      next.insert(next.end(), parts.begin(), parts.end());
      std::sort(next.begin(), next.end());
      Open(next);
    }
  }

  const SweepCells& _Cells;
  double _Work = 0, _Haste = 1;
  std::map<Cells, int> _Numbers;
  std::deque<Volume> _Volumes;  // by number
  std::set<std::vector<int>> _Known;
  std::priority_queue<State> _Open;
};

}  // namespace

// What it takes to cut the solid by all of them, in thousandths of a second: most where cylinders meet round faces.
static double WorkOfCuts(const TopoDS_Shape& solid, const std::vector<SurfaceForm>& surfaces) {
  const auto isCylinder = [](const SurfaceForm& surface) { return surface.kind == SurfaceKind::Cylinder; };
  const double count = static_cast<double>(surfaces.size()),
               cylinders = static_cast<double>(std::count_if(surfaces.begin(), surfaces.end(), isCylinder));
  double work = 0.3 * count * count;
  for (const TopoDS_Face& face : FacesIn(solid)) {
    const SurfaceForm form = FormOf(face);
    if (isCylinder(form))
      work += 3 * cylinders;
    else if (form.kind != SurfaceKind::Plane)
      work += 3 * cylinders + 2 * count;
  }
  return work;
}

static void PlanWith(const std::vector<SurfaceForm>& surfaces, const TopoDS_Shape& solid,
                     const std::function<int(const TopoDS_Face&)>& neighbourAt, double enough, SweepPlan& plan) {
  constexpr double OfOutline = 0.06;
  const double most = std::max(0., enough - plan.work) / OfOutline;
  const SweepCells cells(solid, surfaces, neighbourAt);
  PlanSearch search(cells);
  Volumes volumes = search.Find(1.5, std::min(1000., most), plan.grade);
  if (volumes.empty()) volumes = search.Find(3, std::min(8000., most - search.Work()), plan.grade);
  plan.work += OfOutline * search.Work();
  if (volumes.size() > 1) plan.skin = cells.SkinBetween(volumes);
  plan.nbVolumes = static_cast<int>(volumes.size());
}

SweepPlan PlanSweeps(const TopoDS_Shape& solid, const std::function<int(const TopoDS_Face&)>& neighbourAt,
                     double enough) {
  constexpr size_t MostSurfaces = 40;
  SweepPlan plan;
  for (const CutSurfaces which : {CutSurfaces::Plain, CutSurfaces::All}) {
    const std::vector<SurfaceForm> surfaces = FindCutSurfaces(solid, which);
    const double work = WorkOfCuts(solid, surfaces);
    if (plan.nbVolumes > 0 || surfaces.empty() || surfaces.size() > MostSurfaces || plan.work + work > enough) continue;
    plan.work += work;
    try {
      Guarded("the solid cannot be cut so often", {solid},
              [&] { PlanWith(surfaces, solid, neighbourAt, enough, plan); });
    } catch (const KernelFailure&) {  // others may do
    }
  }
  return plan;
}

}  // namespace kernel
