#include "SweepPlanKernel.h"

#include <algorithm>
#include <deque>
#include <map>
#include <numeric>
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
  Agreement(const VolumeNet& net, const std::vector<int>& ownerOf, size_t count) : _FaceOf(count), _Shared(count) {
    for (int face = 0; face < static_cast<int>(net.faces.size()); ++face) {
      const auto& [first, second] = net.faces[face].cells;
      if (second < 0 || ownerOf[first] == ownerOf[second]) continue;
      _Shared[ownerOf[first]][ownerOf[second]].push_back(face);
      _Shared[ownerOf[second]][ownerOf[first]].push_back(face);
    }
  }
  void Add(const VolumeOutline& volume, std::vector<SweepWay> ways) {
    for (const VolumeOutline::Face& face : volume.faces)
      for (const int piece : face.pieces) _FaceOf[_Ways.size()][piece] = static_cast<int>(&face - volume.faces.data());
    _Ways.push_back(std::move(ways));
  }

  // Which volumes keep a way. The others have no say.
  std::vector<bool> FindSwept() {
    for (bool changes = true; changes;) {
      changes = false;
      for (int volume = 0; volume < static_cast<int>(_Ways.size()); ++volume) changes = TakeMisfits(volume) || changes;
    }
    std::vector<bool> isSwept;
    for (const std::vector<SweepWay>& ways : _Ways) isSwept.push_back(!ways.empty());
    return isSwept;
  }

  // The volumes that are left without a way, and the grade when there are none.
  std::vector<int> FindMisfits(double& grade) {
    std::vector<int> misfits;
    for (bool changes = true; changes && misfits.empty();) {
      changes = false;
      for (int volume = 0; volume < static_cast<int>(_Ways.size()); ++volume) {
        changes = TakeMisfits(volume) || changes;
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
  bool TakeMisfits(int volume) {
    return std::erase_if(_Ways[volume], [&](const SweepWay& way) { return !FitsAll(volume, way); }) > 0;
  }
  bool FitsAll(int volume, const SweepWay& way) const {
    return std::all_of(_Shared[volume].begin(), _Shared[volume].end(), [&](const auto& each) {
      const auto& [other, faces] = each;
      return _Ways[other].empty() || std::any_of(_Ways[other].begin(), _Ways[other].end(), [&](const SweepWay& their) {
               return std::all_of(faces.begin(), faces.end(), [&](int face) {
                 const SweepEnd end = way.ends[_FaceOf[volume].at(face)], there = their.ends[_FaceOf[other].at(face)];
                 return (end != SweepEnd::Target || there == SweepEnd::Start) &&
                        (there != SweepEnd::Target || end == SweepEnd::Start);
               });
             });
    });
  }

  std::vector<std::vector<SweepWay>> _Ways;              // by volume
  std::vector<std::map<int, int>> _FaceOf;               // of the outline, by volume and face
  std::vector<std::map<int, std::vector<int>>> _Shared;  // faces, by volume and neighbour
};

// --- The search -------------------------------------------------------------------------------------------------

// Volumes are cut one by one until all can be swept. What was found out about a volume holds for all searches.
class PlanSearch {
 public:
  explicit PlanSearch(const SweepCells& cells) : _Cells(cells) {}
  double Work() const { return _Work; }                                  // outlines that were looked at
  double TimeTaken() const { return 0.03 * _Work + 0.001 * _NbPieces; }  // about how many thousandths of a second

  struct Found {
    Volumes volumes;
    double worth = 0;  // the share of the material that is swept, less a little for each volume; of a whole far more
  };
  const Found& GetWhole() const { return _Whole; }  // all can be swept; none when that was not found
  const Found& GetPart() const { return _Part; }    // as much as was found
  bool IsPoor() const { return _Grade < Poor; }     // no whole, or one with very sharp corners or narrow places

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
      if (WorthOfWhole(1, state.cost) <= _Whole.worth) break;
      std::vector<int> bad = FindWorst(state.volumes);
      if (bad.empty() && state.misfits.empty()) {
        double own = 0;
        const std::vector<int> misfits = FindMisfits(state.volumes, own);
        if (!misfits.empty())
          _Open.push({state.volumes, state.cost + _Haste * static_cast<double>(misfits.size()), misfits});
        else if (const double worth = WorthOfWhole(own, static_cast<double>(state.volumes.size()));
                 worth > _Whole.worth)
          _Whole = {CellsOf(state.volumes), worth}, _Grade = own,
          end = std::min(end, _Work + (IsPoor() ? EnoughForPoorGrades : EnoughForBetterGrades));
        continue;
      }
      if (bad.empty()) bad = WithNeighbours(state.volumes, state.misfits);
      for (const int volume : bad) CutOne(state.volumes, volume);
    }
  }

 private:
  static constexpr double EnoughForBetterGrades = 200, EnoughForPoorGrades = 1000, Poor = 0.3;
  static double WorthOfWhole(double grade, double nbVolumes) {
    constexpr double Most = 1000, OfPoor = 20;  // volumes
    return Most + 0.9 * grade + OfPoor * std::min(grade, Poor) - nbVolumes;
  }
  struct Cut {
    std::vector<int> parts;  // volumes
    bool isRound;
  };
  struct Volume {
    Cells cells;
    double trouble;  // about how many cuts it needs, whatever lies beside it
    bool isFlawed;   // by a cut: further ones would not help
    bool isPoor;     // it can be swept, but with a poor mesh
    std::optional<std::vector<Cut>> cuts;
  };
  struct State {
    std::vector<int> volumes;  // by number, in order
    double cost;
    std::vector<int> misfits = {};  // of volumes that all can be swept by themselves, once it is known
    bool operator<(const State& other) const { return cost > other.cost; }
  };

  int NumberOf(const Cells& cells) {
    const auto [known, isNew] = _Numbers.emplace(cells, static_cast<int>(_Volumes.size()));
    if (isNew) _Volumes.push_back(Judge(cells));
    return known->second;
  }

  static constexpr int Own = 0, Other = 1;  // owners, where a volume is looked at alone

  Volume Judge(const Cells& cells) {
    std::vector<int> ownerOf(_Cells.Count(), Other);
    for (const int cell : cells) ownerOf[cell] = Own;
    const VolumeOutline outline(_Cells.Net(), cells, ownerOf);
    ++_Work;
    for (const VolumeOutline::Face& face : outline.faces) _NbPieces += static_cast<double>(face.pieces.size());
    const std::vector<SweepWay> ways = FindSweepWays(_Cells.Net(), outline);
    const bool isPoor = std::all_of(ways.begin(), ways.end(), [](const SweepWay& way) { return way.grade < Poor; });
    return {cells, ways.empty() ? FindTrouble(outline) : 0, IsFlawed(outline), isPoor, {}};
  }

  // Walls that graze the skin of the solid leave wedges; those that just miss its corners leave edges without length.
  // Across what was as narrow before they do no harm.
  bool IsFlawed(const VolumeOutline& outline) const {
    constexpr double Sharpest = 2 * ZavDegreeToRadian;
    std::map<std::array<int, 2>, double> lengths;                        // by faces that meet there
    const auto isAtPinch = [&](int face, const VolumeNet::Edge& edge) {  // what closes up has such edges anyhow
      double atStart = 0, atEnd = 0;
      for (const int piece : outline.faces[face].pieces)
        for (const VolumeNet::Corner& corner : _Cells.Net().faces[piece].corners) {
          if (corner.vertex == edge.start) atStart += corner.angle;
          if (corner.vertex == edge.end) atEnd += corner.angle;
        }
      return std::min(atStart, atEnd) < Sharpest;
    };
    const std::vector<double> lengthOf = MeasureEdges(outline);
    for (size_t i = 0; i < outline.links.size(); ++i) {
      const VolumeOutline::Link& link = outline.links[i];
      const auto isNew = [&](int face) { return outline.faces[face].behind == Other; };
      const auto isOfSliver = [&](int face) { return _Cells.IsPieceOfSliver(outline.faces[face].pieces.front()); };
      const VolumeNet::Edge& edge = _Cells.Net().edges[link.edge];
      const bool isOnSliver = isOfSliver(link.faces[0]) || isOfSliver(link.faces[1]);
      if (!edge.isGiven && lengthOf[i] < ShortestEdge && !isOnSliver && !isAtPinch(link.faces[0], edge) &&
          !isAtPinch(link.faces[1], edge))
        return true;  // a wall just misses a corner
      if (!isNew(link.faces[0]) && !isNew(link.faces[1])) continue;
      if (link.least < Sharpest) return true;
      if (!isOnSliver) lengths[link.faces] += edge.length;
    }
    return std::any_of(lengths.begin(), lengths.end(), [](const auto& each) { return each.second < ShortestEdge; });
  }

  // By link: of the whole edge between two faces, which surfaces that do not cut here have left in pieces.
  std::vector<double> MeasureEdges(const VolumeOutline& outline) const {
    Clusters joined(outline.links.size());
    std::map<std::array<int, 4>, int> linkAt;  // by faces, edge of the solid and vertex
    for (int i = 0; i < static_cast<int>(outline.links.size()); ++i) {
      const auto [low, high] = std::minmax(outline.links[i].faces[0], outline.links[i].faces[1]);
      const VolumeNet::Edge& edge = _Cells.Net().edges[outline.links[i].edge];
      for (const int vertex : {edge.start, edge.end})
        joined.Join(linkAt.emplace(std::array{low, high, edge.whole, vertex}, i).first->second, i);
    }
    std::vector<double> sums(outline.links.size()), lengths;
    for (size_t i = 0; i < sums.size(); ++i)
      sums[joined.Of(static_cast<int>(i))] += _Cells.Net().edges[outline.links[i].edge].length;
    for (size_t i = 0; i < sums.size(); ++i) lengths.push_back(sums[joined.Of(static_cast<int>(i))]);
    return lengths;
  }

  static double FindTrouble(const VolumeOutline& outline) {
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

  double WorthOf(const std::vector<int>& volumes, const std::vector<bool>& isSwept) const {
    constexpr double OfVolume = 0.01, OfPoor = 0.03;
    double swept = 0, price = 0;
    for (size_t i = 0; i < volumes.size(); ++i) {
      const Volume& volume = _Volumes[volumes[i]];
      if (isSwept[i]) swept += _Cells.SizeOf(volume.cells);
      price += isSwept[i] && volume.isPoor ? OfPoor : OfVolume;
    }
    return swept / _Cells.SizeOfAll() - price;
  }
  void NotePart(const std::vector<int>& volumes) {
    constexpr int MostTried = 200;
    std::vector<bool> mayBeSwept;
    for (const int volume : volumes) mayBeSwept.push_back(_Volumes[volume].trouble == 0);
    if (_NbPartsTried == MostTried || WorthOf(volumes, mayBeSwept) <= _Part.worth) return;
    ++_NbPartsTried;
    const double worth = WorthOf(volumes, LetAgree(volumes).FindSwept());
    if (worth > _Part.worth) _Part = {CellsOf(volumes), worth};
  }

  std::vector<int> OwnersIn(const std::vector<int>& volumes) const {
    std::vector<int> ownerOf(_Cells.Count());
    for (size_t i = 0; i < volumes.size(); ++i)
      for (const int cell : _Volumes[volumes[i]].cells) ownerOf[cell] = static_cast<int>(i);
    return ownerOf;
  }

  Agreement LetAgree(const std::vector<int>& volumes) {
    const std::vector<int> ownerOf = OwnersIn(volumes);
    Agreement agreement(_Cells.Net(), ownerOf, volumes.size());
    for (const int volume : volumes) {
      const VolumeOutline outline(_Cells.Net(), _Volumes[volume].cells, ownerOf);
      ++_Work;
      agreement.Add(outline, FindSweepWays(_Cells.Net(), outline));
    }
    return agreement;
  }
  std::vector<int> FindMisfits(const std::vector<int>& volumes, double& grade) {
    std::vector<int> misfits = LetAgree(volumes).FindMisfits(grade);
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

  double TroubleOf(const std::vector<int>& volumes) const {
    return std::accumulate(volumes.begin(), volumes.end(), 0.,
                           [&](double sum, int each) { return sum + _Volumes[each].trouble; });
  }

  void CutOne(const std::vector<int>& volumes, int volume) {
    if (!_Volumes[volume].cuts) {
      std::vector<Cut> cuts;
      for (const auto& [parts, isRound] : _Cells.WaysToCut(Cells(_Volumes[volume].cells))) {
        std::vector<int> numbers;
        for (const Cells& part : parts) numbers.push_back(NumberOf(part));
        if (std::none_of(numbers.begin(), numbers.end(), [&](int part) { return _Volumes[part].isFlawed; }))
          cuts.push_back({numbers, isRound});
      }
      _Volumes[volume].cuts = std::move(cuts);
    }
    const std::vector<Cut>& cuts = *_Volumes[volume].cuts;
    const bool onlyRound = _RoundFirst && std::any_of(cuts.begin(), cuts.end(), [&](const Cut& cut) {
                             return cut.isRound && TroubleOf(cut.parts) < _Volumes[volume].trouble;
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

  const SweepCells& _Cells;
  double _Work = 0, _NbPieces = 0, _Haste = 1;
  bool _RoundFirst = false;
  std::map<Cells, int> _Numbers;
  std::deque<Volume> _Volumes;  // by number
  std::set<std::vector<int>> _Known;
  std::priority_queue<State> _Open;
  double _Grade = 0;  // of the whole
  Found _Whole, _Part;
  int _NbPartsTried = 0;
};

}  // namespace

// What it takes to cut the solid by all of them, in thousandths of a second: most where round walls cross each other.
static double WorkOfCuts(const TopoDS_Shape& solid, const std::vector<CutSurface>& surfaces) {
  std::vector<gp_Dir> axes;  // of round walls; a cylinder is cut with in two halves
  double planes = 0, crossings = 0, faces = 0, others = 0;
  for (const TopoDS_Face& face : FacesIn(solid)) {
    const SurfaceForm form = FormOf(face);
    ++faces;
    if (form.kind == SurfaceKind::Cylinder)
      axes.push_back(form.frame.Direction());
    else if (form.kind != SurfaceKind::Plane)
      ++others;
  }
  for (const CutSurface& surface : surfaces)
    if (surface.kind == SurfaceKind::Cylinder)
      axes.insert(axes.end(), 2, surface.frame.Direction());
    else
      ++planes;  // or a column, whose sides leave each other alone
  for (const CutSurface& surface : surfaces)
    for (const gp_Dir& axis : axes)
      crossings += surface.kind == SurfaceKind::Cylinder && !axis.IsParallel(surface.frame.Direction(), SmoothAngle);
  return planes * (1.2 * planes + 0.15 * faces + 0.4 * static_cast<double>(axes.size())) + 16 * crossings +
         1.5 * others * static_cast<double>(surfaces.size());
}

// One surface too difficult for the kernel can leave the solid whole: then it is cut by the others.
static std::unique_ptr<SweepCells> CutByMost(const std::vector<CutSurface>& surfaces, const TopoDS_Shape& solid,
                                             const SweepNeighbourAt& neighbourAt, double enough, SweepPlan& plan) {
  std::unique_ptr<SweepCells> best;
  std::vector<CutSurface> kept;
  for (std::vector<std::vector<CutSurface>> open(1, surfaces); !open.empty();) {
    const std::vector<CutSurface> group = open.back();
    open.pop_back();
    std::vector<CutSurface> all = kept;
    all.insert(all.end(), group.begin(), group.end());
    const double work = WorkOfCuts(solid, all);
    if (all.size() < surfaces.size() && plan.work + 2 * work > enough) break;
    plan.work += work;
    try {
      auto cells = std::make_unique<SweepCells>(solid, all, neighbourAt);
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

static void PlanWith(const std::vector<CutSurface>& surfaces, const TopoDS_Shape& solid,
                     const SweepNeighbourAt& neighbourAt, double enough, SweepPlan& plan) {
  const std::unique_ptr<SweepCells> made = CutByMost(surfaces, solid, neighbourAt, enough, plan);
  if (!made) return;
  const SweepCells& cells = *made;
  constexpr double OfOutline = 0.06;  // at most, where volumes are ordinary
  const double most = std::max(0., enough - plan.work) / OfOutline;
  PlanSearch search(cells);
  search.Find(1.5, std::min(1000., most));
  if (search.IsPoor()) search.Find(1.5, std::min(1000., most - search.Work()), true);
  if (search.IsPoor()) search.Find(3, std::min(3000., most - search.Work()));
  plan.work += search.TimeTaken();
  const bool isWhole = !search.GetWhole().volumes.empty();
  const auto& [volumes, worth] = isWhole ? search.GetWhole() : search.GetPart();
  if (worth <= plan.worth) return;
  plan.worth = worth, plan.isWhole = isWhole, plan.isPoor = isWhole && search.IsPoor();
  plan.skin = volumes.size() > 1 ? cells.SkinBetween(volumes) : TopoDS_Shape();
}

// Halves are cut and checked one by one, and that takes long with free forms.
static double WorkOfChecks(const TopoDS_Shape& solid) {
  constexpr double OfFreeForm = 100;
  const std::vector<TopoDS_Face> faces = FacesIn(solid);
  return OfFreeForm * static_cast<double>(std::count_if(faces.begin(), faces.end(), [](const TopoDS_Face& face) {
           return FormOf(face).kind == SurfaceKind::Free;
         }));
}

// A plane on which nothing of the solid stands leaves two halves that are easier to cut.
static void PlanHalves(const TopoDS_Shape& solid, const SweepNeighbourAt& neighbourAt, SweepPlan& plan) {
  const std::optional<CutSurface> plane = FindHalvingPlane(solid);
  if (!plane) return;
  plan.work += WorkOfCuts(solid, {*plane});
  const SweepCells cells(solid, {*plane}, neighbourAt);
  Volumes halves;
  for (int cell = 0; cell < cells.Count(); ++cell) halves.push_back({cell});
  if (halves.size() > 1) plan.skin = cells.SkinBetween(halves);
}

SweepPlan PlanSweeps(const TopoDS_Shape& solid, const SweepNeighbourAt& neighbourAt, double enough) {
  constexpr size_t Few = 20, Many = 40, MostOfMany = 12, FacesOfSmall = 50;
  SweepPlan plan;
  const auto tryTo = [&](auto find) {
    try {
      Guarded("the solid cannot be cut so often", {solid}, find);
    } catch (const KernelFailure&) {  // others may do
    }
  };
  const auto isTooMuch = [&](const std::vector<CutSurface>& surfaces) {  // half of the work is for the search
    return plan.work + 2 * WorkOfCuts(solid, surfaces) > enough;
  };
  size_t nbTried = 0;
  const auto planWith = [&](const std::vector<CutSurface>& surfaces) {
    nbTried = surfaces.size();
    tryTo([&] { PlanWith(surfaces, solid, neighbourAt, enough, plan); });
  };
  const auto planWithAll = [&](size_t most) {
    for (const CutSurfaces which :
         {CutSurfaces::Plain, CutSurfaces::Pockets, CutSurfaces::All, CutSurfaces::Openings}) {
      if (plan.isWhole && !plan.isPoor) return;
      const std::vector<CutSurface> surfaces = FindCutSurfaces(solid, which);
      if (surfaces.size() > nbTried && surfaces.size() <= most && !isTooMuch(surfaces)) planWith(surfaces);
    }
  };
  planWithAll(Few);
  if (nbTried == 0) {  // some that help in many places leave less to cut
    std::vector<CutSurface> surfaces = FindCutSurfaces(solid, CutSurfaces::Main);
    surfaces.resize(std::min(surfaces.size(), MostOfMany));
    while (!surfaces.empty() && isTooMuch(surfaces)) surfaces.pop_back();
    if (!surfaces.empty()) planWith(surfaces);
  }
  if (FacesIn(solid).size() <= FacesOfSmall) planWithAll(Many);
  if (plan.isWhole || !plan.skin.IsNull()) return plan;
  plan.work += WorkOfChecks(solid);
  if (plan.work < enough) tryTo([&] { PlanHalves(solid, neighbourAt, plan); });
  return plan;
}

}  // namespace kernel
