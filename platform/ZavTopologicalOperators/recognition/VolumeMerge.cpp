/*
 * Puts cells together to larger volumes by taking away groups of walls, one group after the other,
 * as long as what arises can still be swept beside its neighbours. A trial changes the members and
 * the owners of cells in place and keeps a copy of what it touched, from which everything is put
 * back when the trial fails. Sweeps are first found for each volume by itself, then thinned out
 * until neighbours agree on the faces they share. Owners have to be right before sweeps are looked
 * for, since outlines depend on who is behind a face. What cannot be swept in the end is reported,
 * or explained by the queries about blocking neighbours and prints.
 */
#include "VolumeMerge.h"

#include <BRepPrimAPI_MakePrism.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <limits>
#include <numeric>

#include "EditEffort.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

static std::vector<int> NumbersUpTo(int count) {
  std::vector<int> numbers(count);
  std::iota(numbers.begin(), numbers.end(), 0);
  return numbers;
}

VolumeMerge::VolumeMerge(const SweepCells& cells) : VolumeMerge(cells, NumbersUpTo(cells.Count())) {}
// There is one slot per cell, because volumes are numbered by cells. Owners {0, 0, 2} give cells 0
// and 1 to slot 0 and cell 2 to slot 2, while slot 1 stays empty and is no volume. Cells arrive in
// rising order, and later joins sort them again to keep it so.
VolumeMerge::VolumeMerge(const SweepCells& cells, const std::vector<int>& volumeOf)
    : JudgedVolumes(cells, true), _Members(volumeOf.size()), _OwnerOf(volumeOf) {
  for (int cell = 0; cell < _Cells.Count(); ++cell) _Members[_OwnerOf[cell]].cells.push_back(cell);
  FindAllWays();
}

void VolumeMerge::Merge(double enough, bool alsoRest) {
  // The budget counts from the work already done, so each call gets its full share.
  const double end = _Work + enough;
  // Another round is worthwhile after any success: walls that had to stay before may go once the
  // volumes beside them have grown.
  for (bool changes = true; changes && _Work < end;) {
    changes = false;
    for (const std::vector<int>& walls : _Cells.GroupsOfWalls(_OwnerOf)) {
      if (_Work >= end || EditEffort::IsStopped()) break;
      changes = TryWithout(walls) || changes;
    }
    // Trials only recompute the volumes they touch, and others may have lost ways to neighbours
    // that are gone now. So all start afresh before the next round.
    if (changes) FindAllWays();
  }
  JoinFlawed();
  if (alsoRest) JoinRest();
  std::vector<int> volumes;
  for (const Member& member : _Members)
    if (!member.cells.empty()) volumes.push_back(NumberOf(member.cells));
  double grade = 0;
  // The order matters: the misfits are only looked for when each volume has a way, and the grade
  // is handed on after that call had the chance to fill it.
  if (FindUnswept().empty() && FindMisfits(volumes, grade).empty())
    NoteWhole(volumes, grade);
  else
    NotePart(volumes);
}

// --- What came of it --------------------------------------------------------------------------------------------

std::vector<int> VolumeMerge::FindUnswept() const {
  std::vector<int> volumes;
  for (int i = 0; i < static_cast<int>(_Members.size()); ++i)
    if (!_Members[i].cells.empty() && _Members[i].ways.empty()) volumes.push_back(i);
  return volumes;
}

double VolumeMerge::SizeOfUnswept() const {
  double sum = 0;
  // Sizes are summed over volumes without a way, so the result is 0 as soon as each has one.
  for (const int volume : FindUnswept()) sum += SizeOf(volume);
  return sum;
}
double VolumeMerge::SizeOfFlawed() {
  double sum = 0;
  for (const int volume : FindUnswept())
    if (IsFlawed(volume)) sum += SizeOf(volume);
  return sum;
}

// Goes through the faces of all its cells. Walls between two of its own cells are passed over by
// the comparison of owners, and a negative cell means that nothing of the net is there.
std::set<int> VolumeMerge::NeighboursOf(int volume) const {
  std::set<int> around;
  for (const int cell : _Members[volume].cells)
    for (const int face : _Cells.Net().facesOf[cell])
      if (const int other = _Cells.Net().Across(face, cell); other >= 0 && _OwnerOf[other] != volume)
        around.insert(_OwnerOf[other]);
  return around;
}

VolumeMerge::Solid VolumeMerge::AsOne(const std::set<int>& volumes) const {
  const VolumeNet& net = _Cells.Net();
  Cells cells;
  for (const int volume : volumes)
    cells.insert(cells.end(), _Members[volume].cells.begin(), _Members[volume].cells.end());
  std::sort(cells.begin(), cells.end());
  // Looks for a cell on either side that belongs to none of the joined volumes. Where there is
  // none, the face lies on the outside of the net, and its origin tells what is beyond.
  const auto behind = [this, &net, volumes](int face) {  // those outside are negative
    for (const int cell : net.faces[face].cells)
      if (cell >= 0 && !volumes.contains(_OwnerOf[cell])) return _OwnerOf[cell];
    return net.faces[face].origin.beyond;
  };
  const auto [solid, numberOf] = _Cells.Join(cells, behind);
  Solid made{{}, solid, {}};
  for (const int cell : cells) made.cells.push_back(_Cells.ShapeOf(cell));
  std::map<int, int> numbers;  // of neighbours, counted as they come: cells have others after each cut
  for (const TopoDS_Face& shape : FacesIn(solid)) {
    const int face = numberOf(shape), other = behind(face);
    // Numbers are given in the order in which faces come, so owners 7, 3, 7 become 0, 1, 0. That
    // makes two solids comparable although their volumes have other numbers.
    const int number =
        other == VolumeNet::Outside ? -1 : numbers.emplace(other, static_cast<int>(numbers.size())).first->second;
    made.neighbours.push_back({number, other >= 0 ? RolesLeftBy(other, face) : net.faces[face].origin.roles});
  }
  return made;
}

// Both the order of the cells and that of the neighbours count. The lengths are compared as well,
// since both ends of each range are given.
bool VolumeMerge::Solid::IsSameAs(const Solid& other) const {
  return neighbours == other.neighbours &&
         std::equal(cells.begin(), cells.end(), other.cells.begin(), other.cells.end(),
                    [](const TopoDS_Shape& one, const TopoDS_Shape& its) { return one.IsSame(its); });
}

// Gives a mask with one bit for each value of SweepEnd: 1 for None, 2 for Start, 4 for Target. A
// bit is set when at least one way left to the volume fits that role on the other side of the
// face. A volume without ways forbids nothing.
unsigned VolumeMerge::RolesLeftBy(int volume, int face) const {
  const Member& member = _Members[volume];
  if (member.ways.empty()) return VolumeNet::AnyRole;
  // Faces are sorted pairs, and -1 comes before any number of an outline face, so this finds the
  // first entry for the face. The face must be one of the volume's, as the entry is read without
  // another look.
  const auto own = std::lower_bound(member.faces.begin(), member.faces.end(), std::pair(face, -1));
  unsigned roles = 0;
  for (const SweepEnd end : {SweepEnd::None, SweepEnd::Start, SweepEnd::Target})
    if (std::any_of(member.ways.begin(), member.ways.end(),
                    [&](const SweepWay& way) { return DoFit(end, way.ends[own->second]); }))
      roles |= 1U << static_cast<int>(end);
  return roles;
}

// Takes the rough way that costs least, collects the edges between its target faces, and draws
// each of them through the whole solid as a wall. Without such edges on a flat target there is
// nothing to carry, and the result is empty.
std::vector<TopoDS_Face> VolumeMerge::CarryPrintsThrough(int volume) const {
  const VolumeNet& net = _Cells.Net();
  const VolumeOutline outline(net, _Members[volume].cells, _OwnerOf);
  std::vector<int> prints;
  std::pair<size_t, size_t> least;  // neighbours that get them, too, and edges
  gp_XYZ out;
  for (const SweepWay& way : FindRoughWays(net, outline, _Cells.AreVolumes())) {
    const auto isTarget = [&](int face) { return way.ends[face] == SweepEnd::Target; };
    std::vector<int> edges;
    for (const VolumeOutline::Link& link : outline.links)
      if (isTarget(link.faces[0]) && isTarget(link.faces[1])) edges.push_back(link.edge);
    std::set<int> behindStart;
    const VolumeOutline::Face* largest = nullptr;
    for (size_t i = 0; i < outline.faces.size(); ++i) {
      const VolumeOutline::Face& face = outline.faces[i];
      if (way.ends[i] == SweepEnd::Start && face.behind != VolumeNet::Outside) behindStart.insert(face.behind);
      if (way.ends[i] == SweepEnd::Target && (!largest || face.area.Modulus() > largest->area.Modulus()))
        largest = &face;
    }
    // Pairs are compared by their first number and only then by the second: one neighbour behind
    // the start with five edges beats two neighbours with one edge.
    const std::pair cost(behindStart.size(), edges.size());
    if (edges.empty() || (!prints.empty() && cost >= least)) continue;
    // There is a largest target here, since an edge was found between two of them. It has to be
    // flat because the edges are drawn along one straight direction, against its normal.
    if (IsFlat(TopoDS::Face(net.faceShapes(largest->pieces[0] + 1)))) prints = edges, least = cost, out = largest->area;
  }
  if (prints.empty()) return {};
  const TopoDS_Shape solid = AsOne({volume}).solid;
  // The diagonal of the box is at least as long as any straight way through the solid, so the
  // walls reach the far side. The minus turns the outward area vector into the material.
  const gp_Vec through = -std::sqrt(BoxOf(solid).SquareExtent()) * gp_Vec(gp_Dir(out));
  std::vector<CutSurface> surfaces;
  for (const int edge : prints) {
    const TopoDS_Face wall = TopoDS::Face(BRepPrimAPI_MakePrism(net.edgeShapes(edge + 1), through).Shape());
    surfaces.push_back({FormOf(wall), {}, 0, wall});
  }
  return CutApart(solid, surfaces).walls;
}

// Checks each rough way against the roles that neighbours leave, and keeps the smallest set of
// those that object. Ways to which nobody objects are passed over, so an empty result does not
// tell that there was no way.
std::set<int> VolumeMerge::FindBlocking(int volume) const {
  const VolumeOutline outline(_Cells.Net(), _Members[volume].cells, _OwnerOf);
  std::set<int> fewest;
  for (const SweepWay& way : FindRoughWays(_Cells.Net(), outline, _Cells.AreVolumes())) {
    std::set<int> blocking;
    for (size_t face = 0; face < outline.faces.size(); ++face) {
      const int other = outline.faces[face].behind;
      if (other < 0) continue;
      const unsigned roles = RolesLeftBy(other, outline.faces[face].pieces[0]);
      // With roles 3, which are None and Start, a way that wants Target here shifts by 2 and gets
      // 0, so this neighbour blocks it.
      if ((roles >> static_cast<int>(way.ends[face]) & 1) == 0) blocking.insert(other);
    }
    if (!blocking.empty() && (fewest.empty() || blocking.size() < fewest.size())) fewest = blocking;
  }
  return fewest;
}

std::vector<int> VolumeMerge::VolumesWith(const std::vector<std::set<int>>& joined) const {
  std::vector<int> volumes = _OwnerOf;
  // Each set is named by its least number: with {4, 7}, cells of 7 get 4 and those of 4 keep it.
  // Nothing is joined in the members themselves.
  for (int& volume : volumes)
    for (const std::set<int>& all : joined)
      if (all.contains(volume)) volume = *all.begin();
  return volumes;
}

// --- Ways that go together --------------------------------------------------------------------------------------

void VolumeMerge::FindWays(Member& member) {
  // The outline reads the owners, so these must already name this member's number for its cells.
  // Ways found here ignore what neighbours can do; fitting them comes later.
  const VolumeOutline outline(_Cells.Net(), member.cells, _OwnerOf);
  ++_Work;
  member.ways = FindSweepWays(_Cells.Net(), outline);
  member.faces.clear();
  for (size_t face = 0; face < outline.faces.size(); ++face)
    for (const int piece : outline.faces[face].pieces) member.faces.emplace_back(piece, static_cast<int>(face));
  // The order is needed by the search in RolesLeftBy and by the walk through two lists in LetFit.
  std::sort(member.faces.begin(), member.faces.end());
}

// All volumes get their own ways before any are compared, because fitting against ways left from
// before could remove too many.
void VolumeMerge::FindAllWays() {
  std::set<int> all;
  for (int i = 0; i < static_cast<int>(_Members.size()); ++i) {
    if (_Members[i].cells.empty()) continue;
    FindWays(_Members[i]);
    // Without ways, a flawed volume counts as unswept and puts no demands on its neighbours.
    if (IsFlawed(i)) _Members[i].ways.clear();
    all.insert(i);
  }
  LetFitFrom(all, nullptr);
}

// Takes the ways of one that fit none of the other's, and says whether there were any.
bool VolumeMerge::LetFit(int own, int other) {
  std::vector<SweepWay>& ways = _Members[own].ways;
  const std::vector<SweepWay>& theirs = _Members[other].ways;
  // One that cannot be swept takes nothing away from the others.
  if (ways.empty() || theirs.empty()) return false;
  std::set<std::pair<int, int>> shared;  // faces of both outlines
  const auto &faces = _Members[own].faces, &others = _Members[other].faces;
  // Both lists are sorted by face of the net, so one walk finds the common ones: (3,0), (5,1) and
  // (4,0), (5,2) share face 5 and give the pair (1,2). The set drops repeats where several pieces
  // belong to the same two outline faces.
  for (auto a = faces.begin(), b = others.begin(); a != faces.end() && b != others.end();)
    if (a->first == b->first)
      shared.emplace((a++)->second, (b++)->second);
    else
      ++(a->first < b->first ? a : b);
  const auto doFit = [&](const SweepWay& way, const SweepWay& their) {
    return std::all_of(shared.begin(), shared.end(),
                       [&](const auto& face) { return DoFit(way.ends[face.first], their.ends[face.second]); });
  };
  // A way stays when a single way of the other fits it on all shared faces at once. This is
  // agreement between two volumes, not yet a choice for all of them together.
  return std::erase_if(ways, [&](const SweepWay& way) {
           return std::none_of(theirs.begin(), theirs.end(), [&](const SweepWay& their) { return doFit(way, their); });
         }) > 0;
}

// Goes on from some volumes until all agree. Where two cannot, the smaller one is given up; or all is, and what was
// changed is kept for that.
bool VolumeMerge::LetFitFrom(std::set<int> open, Kept* before) {
  // Each volume whose ways changed is looked at again with all its neighbours, in both directions.
  // Ways are only lost for good on each such step, so this comes to an end.
  while (!open.empty()) {
    const int one = *open.begin();
    open.erase(open.begin());
    for (const int other : NeighboursOf(one))
      for (const auto& [own, their] : {std::pair(one, other), std::pair(other, one)}) {
        // Does nothing for a volume already kept, so the state from before the whole trial
        // survives later changes.
        if (before) before->emplace(own, _Members[own]);
        std::vector<SweepWay> ways = _Members[own].ways;
        if (!LetFit(own, their)) continue;
        const bool isLost = _Members[own].ways.empty();
        // Within a trial one lost volume is enough to fail, and the caller puts everything back.
        if (isLost && before) return false;
        // If one of size 5 loses its last way to one of size 2, it gets its ways back and the
        // smaller one is cleared instead. At equal sizes the one just emptied stays so.
        const bool isLarger = isLost && SizeOf(own) > SizeOf(their);
        if (isLarger) _Members[own].ways = std::move(ways), _Members[their].ways.clear();
        open.insert(isLarger ? their : own);
      }
  }
  return true;
}

// --- Fewer walls ------------------------------------------------------------------------------------------------

// The new volumes, by the least number among those that each is made of.
std::map<int, VolumeMerge::Cells> VolumeMerge::JoinAcross(const std::vector<int>& walls, Kept& before) const {
  // Changes nothing but the copies in `before`, which afterwards holds just the volumes to be
  // joined. Walls must have a cell on both sides, since both are used as indices. If all walls lie
  // within volumes already, the result is empty.
  Clusters joined(_Members.size());
  for (const int wall : walls) {
    const auto& [first, second] = _Cells.Net().faces[wall].cells;
    if (_OwnerOf[first] == _OwnerOf[second]) continue;  // by now
    joined.Join(_OwnerOf[first], _OwnerOf[second]);
    for (const int cell : {first, second}) before.emplace(_OwnerOf[cell], _Members[_OwnerOf[cell]]);
  }
  std::map<int, Cells> made;
  for (const auto& [volume, member] : before) {
    Cells& cells = made[joined.Of(volume)];
    cells.insert(cells.end(), member.cells.begin(), member.cells.end());
  }
  for (auto& [volume, cells] : made) std::sort(cells.begin(), cells.end());
  return made;
}

// First asks whether the new volumes could be swept alone, which touches no state, and only then
// puts them in and lets them fit their neighbours.
bool VolumeMerge::TryWithout(const std::vector<int>& walls) {
  Kept before;
  const std::map<int, Cells> made = JoinAcross(walls, before);
  const auto canBeSwept = [&](const auto& each) {  // by itself, which is soon known
    const Volume& volume = Get(NumberOf(each.second));
    return volume.trouble == 0 && !volume.isFlawed;
  };
  if (made.empty() || !std::all_of(made.begin(), made.end(), canBeSwept)) return false;
  // All old slots are emptied before new ones are filled, since a new volume reuses the number of
  // one of its parts.
  for (const auto& [volume, member] : before) _Members[volume] = {};
  for (const auto& [volume, cells] : made) {
    _Members[volume].cells = cells;
    for (const int cell : cells) _OwnerOf[cell] = volume;
  }
  if (CanTake(made, before)) return true;
  // By now this also holds neighbours whose ways were changed on the way. Each restored member
  // names its own cells, which sets the owners right again.
  for (const auto& [volume, member] : before) {
    _Members[volume] = member;
    for (const int cell : member.cells) _OwnerOf[cell] = volume;
  }
  return false;
}

// No mesh can follow what is narrower than an element, and nobody could cut it off. It goes with one of its neighbours,
// best where these can be swept together, else where nothing is lost.
void VolumeMerge::JoinFlawed() {
  bool changes = false;
  for (int volume = 0; volume < static_cast<int>(_Members.size()); ++volume) {
    if (_Members[volume].cells.empty() || !IsFlawed(volume)) continue;
    double least = std::numeric_limits<double>::infinity();  // of what is lost
    int best = -1;
    for (const int other : NeighboursOf(volume)) {
      Cells both = _Members[volume].cells;
      both.insert(both.end(), _Members[other].cells.begin(), _Members[other].cells.end());
      std::sort(both.begin(), both.end());
      const Volume& joined = Get(NumberOf(both));
      const bool isSwept = joined.trouble == 0 && !joined.isFlawed;
      // Nothing is lost when both can be swept as one, or when the neighbour could not be swept
      // anyway. Otherwise the neighbour's whole size is lost.
      const double loss = isSwept || _Members[other].ways.empty() ? 0 : SizeOf(other);
      if (loss < least) least = loss, best = other;
    }
    // For a flawed volume of size 2, a neighbour of size 1.5 may be given up, but one of size 5
    // may not, and then the flawed one stays by itself.
    if (best < 0 || least > SizeOf(volume)) continue;
    Cells& cells = _Members[best].cells;
    cells.insert(cells.end(), _Members[volume].cells.begin(), _Members[volume].cells.end());
    std::sort(cells.begin(), cells.end());
    for (const int cell : _Members[volume].cells) _OwnerOf[cell] = best;
    _Members[volume] = {};
    changes = true;
  }
  // Ways of the enlarged volumes still describe their old outlines until this is done.
  if (changes) FindAllWays();
}

// What nobody can sweep yet is one volume, unless that would touch itself.
void VolumeMerge::JoinRest() {
  const auto joinOne = [this] {
    for (const int volume : FindUnswept())
      for (const int other : NeighboursOf(volume)) {
        if (!_Members[other].ways.empty()) continue;
        Cells both = _Members[volume].cells;
        both.insert(both.end(), _Members[other].cells.begin(), _Members[other].cells.end());
        std::sort(both.begin(), both.end());
        // Tried on a copy of the owners, so that nothing has to be undone when the joined outline
        // is not sound.
        std::vector<int> owners = _OwnerOf;
        for (const int cell : both) owners[cell] = volume;
        if (!VolumeOutline(_Cells.Net(), both, owners).isSound) continue;
        ++_Work;
        _Members[volume].cells = both, _Members[other] = {}, _OwnerOf = owners;
        // Leaves after one join, as the lists being walked no longer match the members. Each
        // success makes one volume fewer, so the repetition ends.
        return true;
      }
    return false;
  };
  while (joinOne()) {
  }
  FindAllWays();
}

// Expects the new cells and owners to be in place. On failure it leaves the members half changed,
// and the caller restores them from `before`.
bool VolumeMerge::CanTake(const std::map<int, Cells>& made, Kept& before) {
  std::set<int> changed;
  for (const auto& [volume, cells] : made) {
    FindWays(_Members[volume]);
    if (_Members[volume].ways.empty()) return false;
    changed.insert(volume);
  }
  for (const auto& [volume, cells] : made)
    for (const int other : NeighboursOf(volume)) {
      // Neighbours without ways have nothing to lose. The others are computed anew, once each,
      // because what is behind their faces has changed and ways given up for the old volumes may
      // be possible again.
      if (_Members[other].ways.empty() || !changed.insert(other).second) continue;
      before.emplace(other, _Members[other]);
      FindWays(_Members[other]);
      if (_Members[other].ways.empty()) return false;
    }
  return LetFitFrom(changed, &before);
}

}  // namespace kernel
