#include "SweepPlanKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <algorithm>
#include <deque>
#include <functional>
#include <limits>
#include <map>
#include <numbers>
#include <numeric>
#include <optional>
#include <queue>
#include <set>

#include "CompoundKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "PartingSurfacesKernel.h"
#include "PrismsKernel.h"
#include "SolidLayers.h"
#include "VolumeMerge.h"

inline namespace kernel {

namespace {

using Cells = SweepCells::Cells;
using Volumes = std::vector<Cells>;

// Volumes are cut one by one until all can be swept. What was found out about a volume holds for all searches.
class PlanSearch : public JudgedVolumes {
 public:
  using JudgedVolumes::JudgedVolumes;

  // Few volumes that all can be swept, and among as many those with the best grade; some more where the mesh would be
  // poor. With a haste of 1 these are the fewest, but they are rarely found in time. Planes often slice many pins at
  // once, and then leave them at odds with each other: `roundFirst` cuts these out as wholes.
  void Find(double haste, double enough, bool roundFirst = false) {
    _Haste = haste, _RoundFirst = roundFirst;
    _Open = {}, _Known.clear();
    double end = _Work + enough;
    Cells all(_Cells.Count());
    for (int cell = 0; cell < _Cells.Count(); ++cell) all[cell] = cell;
    for (Open({NumberOf(all)}); !_Open.empty() && _Work < end && !EditEffort::IsStopped();) {
      const State state = _Open.top();
      _Open.pop();
      _Work += 0.1;
      NotePart(state.volumes);
      if (WorthOfWhole(1, state.cost) <= GetWhole().worth) break;
      std::vector<int> bad = FindWorst(state.volumes);
      if (bad.empty() && state.misfits.empty()) {
        double own = 0;
        const std::vector<int> misfits = FindMisfits(state.volumes, own);
        if (!misfits.empty())
          _Open.push({state.volumes, state.cost + _Haste * static_cast<double>(misfits.size()), misfits});
        else if (NoteWhole(state.volumes, own))
          end = std::min(end, _Work + (IsPoor() ? EnoughForPoorGrades : EnoughForBetterGrades));
        continue;
      }
      if (bad.empty()) bad = WithNeighbours(state.volumes, state.misfits);
      for (const int volume : bad) CutOne(state.volumes, volume);
    }
  }

 private:
  static constexpr double EnoughForBetterGrades = 200, EnoughForPoorGrades = 1000;
  struct Cut {
    std::vector<int> parts;  // volumes
    bool isRound;
  };
  struct State {
    std::vector<int> volumes;  // by number, in order
    double cost;
    std::vector<int> misfits = {};  // of volumes that all can be swept by themselves, once it is known
    bool operator<(const State& other) const { return cost > other.cost; }
  };

  void Open(const std::vector<int>& volumes) {
    if (!_Known.insert(volumes).second) return;
    State state{volumes, static_cast<double>(volumes.size())};
    for (const int volume : volumes) state.cost += _Haste * Get(volume).trouble;
    _Open.push(state);
  }

  std::vector<int> FindWorst(const std::vector<int>& volumes) const {
    const auto worst =
        std::max_element(volumes.begin(), volumes.end(), [&](int a, int b) { return Get(a).trouble < Get(b).trouble; });
    return Get(*worst).trouble > 0 ? std::vector{*worst} : std::vector<int>();
  }

  // What they print on a volume can be what is wrong with it.
  std::vector<int> WithNeighbours(const std::vector<int>& volumes, const std::vector<int>& some) const {
    const std::vector<int> ownerOf = OwnersIn(volumes);
    std::set<int> all(some.begin(), some.end());
    for (const int volume : some)
      for (const int cell : Get(volume).cells)
        for (const int face : _Cells.Net().facesOf[cell])
          if (const int other = _Cells.Net().Across(face, cell); other >= 0) all.insert(volumes[ownerOf[other]]);
    return {all.begin(), all.end()};
  }

  double TroubleOf(const std::vector<int>& volumes) const {
    return std::accumulate(volumes.begin(), volumes.end(), 0.,
                           [&](double sum, int each) { return sum + Get(each).trouble; });
  }

  void CutOne(const std::vector<int>& volumes, int volume) {
    const auto [known, isNew] = _Cuts.try_emplace(volume);
    std::vector<Cut>& cuts = known->second;
    if (isNew)
      for (const auto& [parts, isRound] : _Cells.WaysToCut(Get(volume).cells)) {
        std::vector<int> numbers;
        for (const Cells& part : parts) numbers.push_back(NumberOf(part));
        if (std::none_of(numbers.begin(), numbers.end(), [&](int part) { return Get(part).isFlawed; }))
          cuts.push_back({numbers, isRound});
      }
    const bool onlyRound = _RoundFirst && std::any_of(cuts.begin(), cuts.end(), [&](const Cut& cut) {
                             return cut.isRound && TroubleOf(cut.parts) < Get(volume).trouble;
                           });
    for (const auto& [parts, isRound] : cuts) {
      if (onlyRound && !isRound) continue;
      std::vector<int> next = volumes;
      std::erase(next, volume);
      next.insert(next.end(), parts.begin(), parts.end());
      std::sort(next.begin(), next.end());
      Open(next);
    }
  }

  double _Haste = 1;
  bool _RoundFirst = false;
  std::map<int, std::vector<Cut>> _Cuts;  // by volume
  std::set<std::vector<int>> _Known;
  std::priority_queue<State> _Open;
};

}  // namespace

// What it takes to cut the solid by all of them, in thousandths of a second: most where round walls cross each other.
static double WorkOfCuts(const TopoDS_Shape& solid, const std::vector<CutSurface>& surfaces) {
  std::vector<gp_Dir> axes;  // of round walls; a cylinder is cut with in two halves
  double planes = 0, columns = 0, crossings = 0, faces = 0, others = 0;
  for (const TopoDS_Face& face : FacesIn(solid)) {
    const SurfaceForm form = FormOf(face);
    ++faces;
    if (form.kind == SurfaceKind::Cylinder)
      axes.push_back(form.frame.Direction());
    else if (form.kind != SurfaceKind::Plane)
      ++others;
  }
  for (const CutSurface& surface : surfaces)
    if (surface.depth > 0 || !surface.part.IsNull())
      ++columns;  // it leaves the others alone
    else if (surface.kind == SurfaceKind::Cylinder)
      axes.insert(axes.end(), 2, surface.frame.Direction());
    else
      ++planes;  // or a column, whose sides leave each other alone
  for (const CutSurface& surface : surfaces)
    for (const gp_Dir& axis : axes)
      crossings += surface.kind == SurfaceKind::Cylinder && surface.part.IsNull() &&
                   !axis.IsParallel(surface.frame.Direction(), SmoothAngle);
  const double through = static_cast<double>(surfaces.size()) - columns;
  return planes * (1.2 * planes + 0.15 * faces + 0.4 * static_cast<double>(axes.size())) +
         (columns > 0 ? 0.5 * faces + 3 * columns + 3 * others : 0) + 16 * crossings + 1.5 * others * through;
}

// Round walls that nearly touch can take the kernel many times what was foreseen: then it stops. What it did counts.
class CountedCut {
 public:
  CountedCut(double foreseen, SweepPlan& plan) : CountedCut(foreseen, MostOf(foreseen), plan) {}
  CountedCut(double foreseen, double most, SweepPlan& plan)
      : _Foreseen(foreseen), _Plan(plan), _Limit(0.001 * most), _Before(EditEffort::Worked()) {}
  ~CountedCut() { _Plan.work += std::max(_Foreseen, 1000 * (EditEffort::Worked() - _Before) / 2); }

  static double MostOf(double foreseen) { return 500 + 6 * foreseen; }

 private:
  const double _Foreseen;
  SweepPlan& _Plan;
  const EditEffort _Limit;
  const double _Before;
};

static void CountSearch(const JudgedVolumes& search, SweepPlan& plan) {
  plan.work += search.TimeTaken();
  EditEffort::Spend(0.001 * search.TimeTaken());
}

// One surface too difficult for the kernel can leave the solid whole: then it is cut by the others.
static std::unique_ptr<SweepCells> CutByMost(const std::vector<CutSurface>& surfaces, const TopoDS_Shape& solid,
                                             const SweepNeighbours& neighbours, double enough, SweepPlan& plan) {
  std::unique_ptr<SweepCells> best;
  std::vector<CutSurface> kept;
  for (std::vector<std::vector<CutSurface>> open(1, surfaces); !open.empty();) {
    const std::vector<CutSurface> group = open.back();
    open.pop_back();
    std::vector<CutSurface> all = kept;
    all.insert(all.end(), group.begin(), group.end());
    const double work = WorkOfCuts(solid, all);
    if (all.size() < surfaces.size() && plan.work + 2 * work > enough) break;
    const CountedCut cut(work, std::min(CountedCut::MostOf(work), 2 * std::max(work, enough - plan.work)), plan);
    try {
      auto cells = std::make_unique<SweepCells>(solid, all, neighbours);
      if (cells->Count() > (best ? best->Count() : 1)) {
        best = std::move(cells), kept = all;
        continue;
      }
    } catch (const KernelFailure&) {  // fewer may do
    }
    const auto middle = group.begin() + static_cast<std::ptrdiff_t>(group.size() / 2);
    if (group.size() > 1) open.emplace_back(middle, group.end()), open.emplace_back(group.begin(), middle);
  }
  return best;
}

static constexpr double OfOutline = 0.06;  // work, at most, where volumes are ordinary

static void Keep(const JudgedVolumes& search, const SweepCells& cells, SweepPlan& plan) {
  const bool isWhole = !search.GetWhole().volumes.empty();
  const auto& [volumes, worth] = isWhole ? search.GetWhole() : search.GetPart();
  if (worth <= plan.worth) return;
  plan.worth = worth, plan.isWhole = isWhole, plan.isPoor = isWhole && search.IsPoor();
  plan.skin = volumes.size() > 1 ? cells.SkinBetween(volumes) : TopoDS_Shape();
}

static void PlanWith(const std::vector<CutSurface>& surfaces, const TopoDS_Shape& solid,
                     const SweepNeighbours& neighbours, double enough, SweepPlan& plan) {
  const std::unique_ptr<SweepCells> made = CutByMost(surfaces, solid, neighbours, enough, plan);
  if (!made) return;
  const SweepCells& cells = *made;
  const double most = std::max(0., enough - plan.work) / OfOutline;
  PlanSearch search(cells);
  search.Find(1.5, std::min(1000., most));
  if (search.IsPoor()) search.Find(1.5, std::min(1000., most - search.Work()), true);
  if (search.IsPoor()) search.Find(3, std::min(3000., most - search.Work()));
  CountSearch(search, plan);
  Keep(search, cells, plan);
}

// Halves are cut and checked one by one, and that takes long with free forms.
static double WorkOfChecks(const TopoDS_Shape& solid) {
  constexpr double OfFreeForm = 100;
  const std::vector<TopoDS_Face> faces = FacesIn(solid);
  return OfFreeForm * static_cast<double>(std::count_if(faces.begin(), faces.end(), [](const TopoDS_Face& face) {
           return FormOf(face).kind == SurfaceKind::Free;
         }));
}

static void PlanParts(const CutSurface& surface, const TopoDS_Shape& solid, const SweepNeighbours& neighbours,
                      double least, SweepPlan& plan) {
  const CountedCut cut(WorkOfCuts(solid, {surface}), plan);
  const SweepCells cells(solid, {surface}, neighbours);
  Volumes parts;
  double largest = 0;
  for (int cell = 0; cell < cells.Count(); ++cell) {
    parts.push_back({cell});
    largest = std::max(largest, cells.SizeOf(parts.back()));
  }
  if (parts.size() > 1 && largest <= (1 - least) * cells.SizeOfAll()) plan.skin = cells.SkinBetween(parts);
}

// A plane on which nothing of the solid stands leaves two halves that are easier to cut.
static void PlanHalves(const TopoDS_Shape& solid, const SweepNeighbours& neighbours, SweepPlan& plan) {
  if (const std::optional<CutSurface> plane = FindHalvingPlane(solid)) PlanParts(*plane, solid, neighbours, 0, plan);
}

template <class Find>
static void TryTo(const TopoDS_Shape& solid, Find find) {
  try {
    Guarded("the solid cannot be cut so often", {solid}, find);
  } catch (const KernelFailure&) {  // others may do
  }
}

// A thread goes on after a whole turn. The bevel of a hole in a round wall can have as many patches, and ends there.
static bool GoesOnAfterTurn(const Handle(Geom_BSplineSurface) & wall) {
  constexpr int Steps = 60;
  constexpr double MostOfBevel = 3 * std::numbers::pi;
  double left = 0, right = 0, below = 0, above = 0;
  wall->Bounds(left, right, below, above);
  const bool isAlongU = wall->NbUKnots() > wall->NbVKnots();
  const Handle(Geom_Curve) middle = isAlongU ? wall->VIso((below + above) / 2) : wall->UIso((left + right) / 2);
  const double first = middle->FirstParameter(), step = (middle->LastParameter() - first) / Steps;
  double turn = 0;
  for (int i = 0; i < Steps; ++i) {
    const gp_Vec before = middle->DN(first + i * step, 1), after = middle->DN(first + (i + 1) * step, 1);
    if (std::min(before.Magnitude(), after.Magnitude()) > gp::Resolution()) turn += before.Angle(after);
  }
  return turn > MostOfBevel;
}

// Walls that wind around, as those of screws, take far longer to cut than others. Those of letters are straight in one
// direction.
static double WorkOfThreads(const TopoDS_Shape& solid) {
  constexpr int Ordinary = 4;  // patches
  constexpr double OfPatch = 15;
  int patches = 0;
  for (const TopoDS_Face& face : FacesIn(solid))
    if (const BRepAdaptor_Surface surface(face, false); surface.GetType() == GeomAbs_BSplineSurface &&
                                                        !PrismOf(surface.BSpline()) &&
                                                        GoesOnAfterTurn(surface.BSpline()))
      patches += std::max(0, (surface.NbUKnots() - 1) * (surface.NbVKnots() - 1) - Ordinary);
  return OfPatch * patches;
}

// With surfaces that go through all of it: better the fewer there are.
class PlanByCuts {
 public:
  PlanByCuts(const TopoDS_Shape& solid, const SweepNeighbours& neighbours)
      : _Solid(solid), _Neighbours(neighbours), _WorkOfThreads(WorkOfThreads(solid)) {}

  // Tries those sets of surfaces that take no more than `most` to cut with, and works no more than `enough`.
  void GoOn(double most, double enough) {
    const double end = plan.work + enough;
    if (_WorkOfThreads > most) return;
    for (; _Next < std::size(Sets) && (!plan.isWhole || plan.isPoor); ++_Next) {
      const CutSurfaces which = Sets[_Next];
      const std::vector<CutSurface> surfaces = FindCutSurfaces(_Solid, which);
      if (surfaces.size() <= _NbTried) continue;
      const double work = 2 * WorkOfCuts(_Solid, surfaces);  // half of it is for the search
      if (work > most || plan.work + work > end) return;
      PlanSoundly(surfaces, std::min(end, plan.work + 2 * most), which == CutSurfaces::Rings);
    }
  }
  // Some that help in many places leave less to cut.
  void TryMain(double enough) {
    constexpr size_t Most = 12;
    if (_NbTried > 0 || _WorkOfThreads > enough) return;
    std::vector<CutSurface> surfaces = FindCutSurfaces(_Solid, CutSurfaces::Main);
    surfaces.resize(std::min(surfaces.size(), Most));
    while (!surfaces.empty() && 2 * WorkOfCuts(_Solid, surfaces) > enough) surfaces.pop_back();
    if (!surfaces.empty()) PlanSoundly(surfaces, plan.work + enough, false);
  }

  // Where that leaves far too many cells to search among, they are joined one after the other: most of a large solid
  // can be swept then, and what is left gets plans of its own.
  void MergeMain(double enough) {
    constexpr size_t Most = 24;
    if (_WorkOfThreads > enough) return;
    std::vector<CutSurface> surfaces = FindCutSurfaces(_Solid, CutSurfaces::Main);
    surfaces.resize(std::min(surfaces.size(), Most));
    while (!surfaces.empty() && WorkOfCuts(_Solid, surfaces) > enough) surfaces.pop_back();
    if (!surfaces.empty())
      TryTo(_Solid, [&] {
        const auto cells = CutByMost(surfaces, _Solid, _Neighbours, plan.work + 2 * enough, plan);
        if (!cells) return;
        VolumeMerge volumes(*cells);
        volumes.Merge(enough / OfOutline, true);
        CountSearch(volumes, plan);
        Keep(volumes, *cells, plan);
      });
  }

  SweepPlan plan;

 private:
  static constexpr CutSurfaces Sets[] = {CutSurfaces::Rings, CutSurfaces::Plain, CutSurfaces::Pockets, CutSurfaces::All,
                                         CutSurfaces::Openings};

  void PlanSoundly(const std::vector<CutSurface>& surfaces, double end, bool onlyWhole) {
    SweepPlan made = plan;
    if (onlyWhole) made.worth = 0;  // a part is better found by all surfaces
    TryTo(_Solid, [&] { PlanWith(surfaces, _Solid, _Neighbours, end, made); });
    if (onlyWhole && !made.isWhole)
      plan.work = made.work;
    else
      plan = made, _NbTried = surfaces.size();
  }

  const TopoDS_Shape& _Solid;
  const SweepNeighbours& _Neighbours;
  const double _WorkOfThreads;
  size_t _Next = 0, _NbTried = 0;
};

// By features, each for itself. What cannot be swept then is planned as solids of their own; at last together with one
// of their neighbours.
class PlanByLayers {
 public:
  enum class FirstCut { Cheap, WithFewWalls, Best };
  PlanByLayers(const TopoDS_Shape& solid, const SweepNeighbours& neighbours, FirstCut cut = FirstCut::Cheap)
      : _Solid(solid), _Neighbours(neighbours), _FirstCut(cut) {}

  // Goes on as long as the next round takes no more than `most` to cut, and works no more than `enough`: the dearer the
  // rounds, the more there may be.
  void GoOn(double most, double enough) {
    constexpr int MostRounds = 16;
    if (!_HasBegun && !Begin(most, enough / 2)) return;  // then all of that is cut once more
    _End = plan.work + std::min(2 * most, enough);
    _EnoughForCell = _IsInParts ? EnoughForPart : std::min(MostForCell, most / 2);
    for (bool goesOn = true; goesOn && !_IsOver && _Round < MostRounds; ++_Round) {
      _WorkOfCuts = WorkOfCuts(_Solid, _Surfaces);
      if (_WorkOfCuts > most || plan.work + _WorkOfCuts > _End) return;
      _IsOver = true;  // unless it comes to an end
      TryTo(_Solid, [&] { goesOn = DoRound(); });
    }
  }
  // Each box that the solid is parted into is planned for itself, plain and large ones first. False where nothing parts
  // it.
  bool PlanInParts(double enough) {
    constexpr size_t Few = 25;  // faces
    TryTo(_Solid, [&] {
      const CountedCut cut(0, enough, plan);
      _Surfaces = FindHalves(_Solid, Few);
      Cut();
    });
    _Surfaces.clear();
    if (!_Made || _Made->Count() == 1) return false;
    _HasBegun = _IsInParts = true;
    plan.worth = -1;  // many volumes are better than none
    GoOn(enough, enough - plan.work);
    End();
    return true;
  }
  // Keeps what can be swept so far, with the cuts that are planned already.
  void End() {
    constexpr double Enough = 200;
    if (!_Made || (_IsMerged && _Surfaces.empty())) return;
    _WorkOfCuts = WorkOfCuts(_Solid, _Surfaces);
    TryTo(_Solid, [&] {
      const CountedCut cut(_WorkOfCuts, plan);
      Cut();
    });
    TryTo(_Solid, [&] {
      VolumeMerge volumes = FindVolumes();
      MergeAndKeep(volumes, *_Made, Enough);
    });
  }

  SweepPlan plan;

 private:
  static constexpr double MostForCell = 400;  // less has to cut it into volumes that all can be swept
  static constexpr double EnoughForPart = 200;

  struct Part {
    explicit Part(const VolumeMerge::Solid& solid) : solid(solid) {}
    Part(const Part&) = delete;
    Part& operator=(const Part&) = delete;
    const VolumeMerge::Solid solid;
    PlanByCuts byCuts{solid.solid, solid.neighbours};
  };

  bool Begin(double most, double enough) {
    const double workOfThreads = WorkOfThreads(_Solid);
    if (workOfThreads > most) return false;
    _HasBegun = true;
    plan.work += workOfThreads;
    CutFirst(enough);
    return true;
  }

  template <class Form>
  static bool HasFree(const std::vector<Form>& forms) {
    return std::any_of(forms.begin(), forms.end(), [](const Form& form) { return form.kind == SurfaceKind::Free; });
  }
  static std::vector<SurfaceForm> FormsOf(const TopoDS_Shape& solid) {
    std::vector<SurfaceForm> forms;
    for (const TopoDS_Face& face : FacesIn(solid)) forms.push_back(FormOf(face));
    return forms;
  }

  // By what leaves least that cannot be swept: columns between skins do best for plates and moulded parts, the floors
  // of features for blocks.
  void CutFirst(double enough) {
    constexpr double Little = 0.01, NearlyAll = 0.95;
    const double enoughForSkins = 600 + 5 * static_cast<double>(FacesIn(_Solid).size());
    std::unique_ptr<SweepCells> best;
    double least = 1, flawed = 0;
    const auto tryWith = [&](double most, const auto& find) {
      _Made = nullptr, _Flawed = 0;
      TryTo(_Solid, [&] {
        const CountedCut cut(0, most, plan);
        _Surfaces = find();
        Cut();
      });
      const double unswept = _Made ? VolumeMerge(*_Made).SizeOfUnswept() / _Made->SizeOfAll() : 1;
      const bool isMade = _Made != nullptr;
      if (unswept < least) least = unswept, flawed = _Flawed, best = std::move(_Made);
      return isMade;
    };
    if (_FirstCut == FirstCut::Best) {
      tryWith(2 * enough, [&] { return FindBestLayers(_Solid); });
      _Made = least < NearlyAll ? std::move(best) : nullptr;  // else the rest would be planned like the whole before
      _Flawed = flawed;
      return;
    }
    const ColumnWalls which = _FirstCut == FirstCut::WithFewWalls ? ColumnWalls::Few : ColumnWalls::All;
    tryWith(enoughForSkins, [&] {
      std::vector<CutSurface> columns = FindSkinColumns(_Solid, which);
      if (HasFree(columns) && HasFree(FormsOf(_Solid))) columns.clear();  // to cross them can take a minute
      return columns;
    });
    bool isTooMuch = false;
    for (const Floors floors : {Floors::Flat, Floors::AllSkins})
      if (least > Little && !isTooMuch)
        isTooMuch = !tryWith(2 * enough, [&] { return FindLayers(_Solid, floors, which); });
    _Made = std::move(best), _Flawed = flawed;
    _Surfaces.clear();
  }

  // Cuts that just miss corners leave cells that no mesh can follow. Where what is so near counts as one, they do not.
  void Cut() {
    constexpr double Gap = LengthTolerance;  // a larger one would lose material beside the walls
    if (_Made && _Surfaces.empty()) return;
    const auto cutWith = [this](double gap) {
      return _Made ? std::make_unique<SweepCells>(*_Made, _Surfaces, gap)
                   : std::make_unique<SweepCells>(_Solid, _Surfaces, _Neighbours, gap);
    };
    std::unique_ptr<SweepCells> made = cutWith(0);
    double flawed = VolumeMerge(*made).SizeOfFlawed();
    if (flawed > _Flawed && !HasFree(FormsOf(_Solid)))  // beside free forms that can take a minute
      TryTo(_Solid, [&] {
        std::unique_ptr<SweepCells> joined = cutWith(Gap);
        if (const double left = VolumeMerge(*joined).SizeOfFlawed(); left < flawed)
          made = std::move(joined), flawed = left;
      });
    _Made = std::move(made), _Flawed = flawed;
    _Surfaces.clear();
  }
  VolumeMerge FindVolumes() const {
    return _IsMerged ? VolumeMerge(*_Made, _Made->FindVolumes(_VolumeOf)) : VolumeMerge(*_Made);
  }

  // False when nothing is left to cut with so little effort.
  bool DoRound() {
    {
      const CountedCut cut(_WorkOfCuts, plan);
      Cut();
    }
    const SweepCells& cells = *_Made;
    VolumeMerge volumes = FindVolumes();
    _Planned.clear(), _Walls.clear();
    std::vector<int> unswept = volumes.FindUnswept();
    if (_IsInParts)
      std::ranges::stable_sort(unswept, std::greater(), [&](int cell) {
        return volumes.SizeOf(cell) / static_cast<double>(cells.Net().facesOf[cell].size());
      });
    for (const int cell : unswept)
      if (!volumes.IsFlawed(cell) && !CarryPrintsThrough(volumes, cell) && !_IsMerged && cells.Count() > 1)
        PlanAgain(volumes, {cell}, _EnoughForCell);
    if (_Planned.empty() && !_IsMerged && !_IsInParts && !unswept.empty() && _EnoughForCell < MostForCell) {
      _IsOver = false;
      return false;
    }
    if (_Planned.empty()) {
      MergeAndKeep(volumes, cells, std::max(0., _End - plan.work));
      for (const int volume : volumes.FindUnswept())
        if (!CarryPrintsThrough(volumes, volume)) PlanWithNeighbour(volumes, volume);
    }
    if (_Planned.empty()) return false;
    if (_IsMerged) _VolumeOf = volumes.VolumesWith(_Planned);
    for (const TopoDS_Face& wall : _Walls) _Surfaces.push_back(WallAlong(wall));
    _IsOver = false;
    return true;
  }

  void MergeAndKeep(VolumeMerge& volumes, const SweepCells& cells, double enough) {
    volumes.Merge(enough / OfOutline, _IsInParts);
    CountSearch(volumes, plan);
    Keep(volumes, cells, plan);
    _IsMerged = true;
  }

  bool CarryPrintsThrough(const VolumeMerge& volumes, int volume) {
    std::vector<TopoDS_Face> walls;
    TryTo(_Solid, [&] { walls = volumes.CarryPrintsThrough(volume); });
    if (walls.empty()) return false;
    _Planned.push_back({volume});
    _Walls.insert(_Walls.end(), walls.begin(), walls.end());
    return true;
  }

  void PlanWithNeighbour(const VolumeMerge& volumes, int volume) {
    constexpr double EnoughForPair = 300, EnoughForAll = 600;
    const double end = plan.work + EnoughForAll;
    constexpr size_t Most = 3;  // the smallest ones
    const std::set<int> around = volumes.NeighboursOf(volume);
    std::vector<int> others(around.begin(), around.end());
    std::sort(others.begin(), others.end(), [&](int a, int b) { return volumes.SizeOf(a) < volumes.SizeOf(b); });
    for (size_t i = 0; i < std::min(others.size(), Most); ++i)
      if (PlanAgain(volumes, {volume, others[i]}, std::min(EnoughForPair, end - plan.work))) return;
  }

  // The same ones go on where they stopped for want of effort.
  Part& PartFor(const VolumeMerge::Solid& solid) {
    const auto known =
        std::find_if(_Parts.begin(), _Parts.end(), [&](const Part& part) { return part.solid.IsSameAs(solid); });
    return known == _Parts.end() ? _Parts.emplace_back(solid) : *known;
  }

  // Leaves time to cut the whole once more.
  bool PlanAgain(const VolumeMerge& volumes, const std::set<int>& some, double enough) {
    const double left = std::min(enough, _End - plan.work - 1.3 * _WorkOfCuts);
    const auto overlaps = [&](const std::set<int>& other) {
      return std::any_of(other.begin(), other.end(), [&](int volume) { return some.contains(volume); });
    };
    if (left <= 0 || std::any_of(_Planned.begin(), _Planned.end(), overlaps)) return false;
    SweepPlan part;
    double before = 0;
    TryTo(_Solid, [&] {
      PlanByCuts& byCuts = PartFor(volumes.AsOne(some)).byCuts;
      before = part.work = byCuts.plan.work;
      byCuts.GoOn(left, left), byCuts.TryMain(left);
      part = byCuts.plan;
    });
    plan.work += part.work - before;
    constexpr double Promising = 0.2;
    const bool mayBePart = !_IsMerged && (_IsInParts ? part.worth > Promising : enough >= MostForCell);
    if (part.skin.IsNull() ? !part.isWhole || some.size() == 1 : !part.isWhole && !mayBePart) return false;
    _Planned.push_back(some);
    if (!part.skin.IsNull())
      for (const TopoDS_Face& wall : FacesIn(part.skin)) _Walls.push_back(wall);
    return true;
  }

  const TopoDS_Shape& _Solid;
  const SweepNeighbours& _Neighbours;
  const FirstCut _FirstCut;
  double _End = 0, _WorkOfCuts = 0, _EnoughForCell = 0;
  int _Round = 0;
  bool _HasBegun = false, _IsInParts = false, _IsOver = false, _IsMerged = false;
  std::vector<CutSurface> _Surfaces;  // of the next round
  std::unique_ptr<SweepCells> _Made;
  double _Flawed = 0;                   // of these
  std::vector<int> _VolumeOf;           // by cell, once they are merged
  std::deque<Part> _Parts;              // that were planned for themselves
  std::vector<std::set<int>> _Planned;  // volumes of this round that get other walls
  std::vector<TopoDS_Face> _Walls;      // these
};

// Free forms take the kernel so long to cross that large solids are rarely cut well by all that might do.
static bool TakesParts(const TopoDS_Shape& solid) {
  constexpr size_t Many = 1000;  // pairs of faces
  const std::vector<TopoDS_Face> faces = FacesIn(solid);
  size_t nbFree = 0;
  for (const TopoDS_Face& face : faces) {
    if (FormOf(face).kind != SurfaceKind::Free) continue;
    if (BRepAdaptor_Surface(face, false).IsUPeriodic()) return false;  // the kernel could join pieces of it without end
    ++nbFree;
  }
  return nbFree * faces.size() > Many;
}

bool IsPlannedInParts(const TopoDS_Shape& solid) {
  if (!TakesParts(solid)) return false;
  const std::vector<CutSurface> halves = FindHalves(solid, FacesIn(solid).size() / 2);
  bool isCut = false;
  if (!halves.empty()) TryTo(solid, [&] { isCut = SweepCells(solid, {halves.front()}).Count() > 1; });
  return isCut;
}

// Cheap steps of all ways come first. Surfaces that go through all of it make better volumes than layers do, so these
// may take more.
SweepPlan PlanSweeps(const TopoDS_Shape& solid, const SweepNeighbours& neighbours, double enough, ColumnWalls which) {
  constexpr double Least = 300, Share = 0.85;                   // the rest is for halves
  constexpr double EnoughForParts = 1000, MostForParts = 2000;  // a shorter plan may still do all of it
  constexpr double EnoughToMerge = 500;
  constexpr size_t Many = 40;  // faces
  PlanByCuts byCuts(solid, neighbours);
  using FirstCut = PlanByLayers::FirstCut;
  PlanByLayers byLayers(solid, neighbours, which == ColumnWalls::All ? FirstCut::Cheap : FirstCut::WithFewWalls);
  if (enough > EnoughForParts && TakesParts(solid) && byLayers.PlanInParts(MostForParts)) return byLayers.plan;
  const auto left = [&] { return Share * enough - byCuts.plan.work - byLayers.plan.work; };
  for (double most = Least; most < enough && !byCuts.plan.isWhole && !byLayers.plan.isWhole; most *= 2) {
    byCuts.GoOn(2 * most, left());
    if (!byCuts.plan.isWhole) byLayers.GoOn(most, left());
  }
  if (!byCuts.plan.isWhole) byLayers.End();
  if (byLayers.plan.skin.IsNull()) byCuts.TryMain(left());
  if (byLayers.plan.skin.IsNull() && byCuts.plan.skin.IsNull() && !byCuts.plan.isWhole && !byLayers.plan.isWhole &&
      enough >= EnoughToMerge && FacesIn(solid).size() > Many)
    byCuts.MergeMain(enough);
  SweepPlan plan = byLayers.plan.worth > byCuts.plan.worth ? byLayers.plan : byCuts.plan;
  plan.work = byCuts.plan.work + byLayers.plan.work;
  if (plan.isWhole || !plan.skin.IsNull()) return plan;
  if (enough < 2 * Least && left() <= 0) {  // the others have used up what a few surfaces would have taken
    constexpr double ShareForMain = 0.3;
    PlanByCuts byMain(solid, neighbours);
    byMain.TryMain(ShareForMain * enough);
    byMain.plan.work = plan.work += byMain.plan.work;
    if (byMain.plan.isWhole) return byMain.plan;
  }
  plan.work += WorkOfChecks(solid);
  if (plan.work < enough) TryTo(solid, [&] { PlanHalves(solid, neighbours, plan); });
  return plan;
}

SweepPlan PlanInLayers(const TopoDS_Shape& solid, const SweepNeighbours& neighbours, double enough) {
  constexpr double MostForCuts = 1500;
  PlanByLayers layers(solid, neighbours, PlanByLayers::FirstCut::Best);
  layers.GoOn(MostForCuts, enough);
  layers.End();
  return layers.plan;
}

SweepPlan PlanBeginning(const TopoDS_Shape& solid, const SweepNeighbours& neighbours, int number, FirstCut cut) {
  constexpr double Least = 0.02;          // of the material
  constexpr double MostOfThreads = 8000;  // a single cut through a longer spring takes a minute
  SweepPlan plan;
  if (WorkOfThreads(solid) > MostOfThreads) return plan;
  const bool halves = cut == FirstCut::Halving;
  if (!halves && TakesParts(solid)) return plan;  // a single cut would hardly help
  std::vector<CutSurface> surfaces = FindCutSurfaces(solid, CutSurfaces::Main);
  if (halves) surfaces = SortByParting(surfaces, solid);
  if (number < static_cast<int>(surfaces.size()))
    TryTo(solid, [&] { PlanParts(surfaces[number], solid, neighbours, Least, plan); });
  return plan;
}

}  // namespace kernel
