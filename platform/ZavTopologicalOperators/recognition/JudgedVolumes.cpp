/*
 * Judges how well volumes made of cells can be swept, first each alone and then together, and
 * keeps the best whole and the best part so far. NumberOf judges a set of cells and hands out a
 * number, which the later methods take in place of the cells. LetAgree finds the ways of each
 * listed volume beside the others, and Agreement strikes those that some neighbour cannot match.
 * What remains gives the misfits and the grade, or the swept volumes for NotePart. Agreement
 * counts volumes by their position in the list, not by their number.
 */
#include "JudgedVolumes.h"

#include <algorithm>
#include <set>

inline namespace kernel {

// Target with Start fits in either order, Target with Target does not, and two ends of which
// neither is Target always fit.
bool DoFit(SweepEnd one, SweepEnd other) {
  return (one != SweepEnd::Target || other == SweepEnd::Start) && (other != SweepEnd::Target || one == SweepEnd::Start);
}

// Which ways volumes keep beside each other.
class JudgedVolumes::Agreement {
 public:
  // Faces without a second cell and those inside one volume need no agreement. The others are
  // noted from both sides, as either volume may be the one that is asked.
  Agreement(const VolumeNet& net, const std::vector<int>& ownerOf, size_t count) : _FaceOf(count), _Shared(count) {
    for (int face = 0; face < static_cast<int>(net.faces.size()); ++face) {
      const auto& [first, second] = net.faces[face].cells;
      if (second < 0 || ownerOf[first] == ownerOf[second]) continue;
      _Shared[ownerOf[first]][ownerOf[second]].push_back(face);
      _Shared[ownerOf[second]][ownerOf[first]].push_back(face);
    }
  }
  // Must be called in the order in which ownerOf counts the volumes, since the number of entries
  // in _Ways serves as the position. The ends of a way go by face of the outline, while shared
  // faces are pieces in the net, so _FaceOf leads from one to the other.
  void Add(const VolumeOutline& volume, std::vector<SweepWay> ways) {
    for (const VolumeOutline::Face& face : volume.faces)
      for (const int piece : face.pieces) _FaceOf[_Ways.size()][piece] = static_cast<int>(&face - volume.faces.data());
    _Ways.push_back(std::move(ways));
  }

  // Which volumes keep a way. The others have no say.
  std::vector<bool> FindSwept() {
    // A way struck from one volume can leave a neighbour's way without a match, so rounds go on
    // until one changes nothing. Ways are only taken away, so this comes to an end.
    for (bool changes = true; changes;) {
      changes = false;
      // TakeMisfits stands first, as it would be skipped after the first change otherwise.
      for (int volume = 0; volume < static_cast<int>(_Ways.size()); ++volume) changes = TakeMisfits(volume) || changes;
    }
    std::vector<bool> isSwept;
    for (const std::vector<SweepWay>& ways : _Ways) isSwept.push_back(!ways.empty());
    return isSwept;
  }

  // The volumes that are left without a way, and the grade when there are none.
  std::vector<int> FindMisfits(double& grade) {
    std::vector<int> misfits;
    // Stops after the round in which a volume runs out of ways: FitsAll passes over such a volume,
    // so that further rounds would judge the others as if it made no demands.
    for (bool changes = true; changes && misfits.empty();) {
      changes = false;
      for (int volume = 0; volume < static_cast<int>(_Ways.size()); ++volume) {
        changes = TakeMisfits(volume) || changes;
        if (_Ways[volume].empty()) misfits.push_back(volume);
      }
    }
    // The worst volume decides, each taken by its best way: bests of 0.8 and 0.4 give 0.4. A
    // volume without ways makes it 0.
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
  // One and the same way of a neighbour must fit on all faces shared with it; two ways that fit on
  // one face each are not enough.
  bool FitsAll(int volume, const SweepWay& way) const {
    return std::all_of(_Shared[volume].begin(), _Shared[volume].end(), [&](const auto& each) {
      const auto& [other, faces] = each;
      return _Ways[other].empty() || std::any_of(_Ways[other].begin(), _Ways[other].end(), [&](const SweepWay& their) {
               return std::all_of(faces.begin(), faces.end(), [&](int face) {
                 return DoFit(way.ends[_FaceOf[volume].at(face)], their.ends[_FaceOf[other].at(face)]);
               });
             });
    });
  }

  std::vector<std::vector<SweepWay>> _Ways;              // by volume
  std::vector<std::map<int, int>> _FaceOf;               // of the outline, by volume and face
  std::vector<std::map<int, std::vector<int>>> _Shared;  // faces, by volume and neighbour
};

// --- Each for itself --------------------------------------------------------------------------------------------

int JudgedVolumes::NumberOf(const Cells& cells) {
  // The number is the position that the new volume takes in _Volumes, so nothing may be added
  // there by another path. As that is a deque, references from Get stay valid while it grows.
  const auto [known, isNew] = _Numbers.emplace(cells, static_cast<int>(_Volumes.size()));
  if (isNew) _Volumes.push_back(Judge(cells));
  return known->second;
}

static constexpr int Own = 0, Other = 1;  // owners, where a volume is looked at alone

// Faces that are not four-sided count once for each patch, and two of them are free, as a sweep
// has two ends: five patches give 3. It is at least 1, because 0 means that there is a way.
static double FindTrouble(const VolumeOutline& outline) {
  std::set<int> onlyEnds;
  for (const VolumeOutline::Face& face : outline.faces)
    if (!face.isFourSided) onlyEnds.insert(face.patch);
  return std::max(1., static_cast<double>(onlyEnds.size()) - 2);
}

JudgedVolumes::Volume JudgedVolumes::Judge(const Cells& cells) {
  std::vector<int> ownerOf(_Cells.Count(), Other);
  for (const int cell : cells) ownerOf[cell] = Own;
  const VolumeOutline outline(_Cells.Net(), cells, ownerOf);
  ++_Work;
  for (const VolumeOutline::Face& face : outline.faces) _NbPieces += static_cast<double>(face.pieces.size());
  const std::vector<SweepWay> ways = _AreLayers ? FindSweepWays(_Cells.Net(), outline) : FindWaysBesideOthers(outline);
  const bool isPoor = std::all_of(ways.begin(), ways.end(), [](const SweepWay& way) { return way.grade < Poor; });
  // Without ways isPoor is true as well, so it says something only of a volume that is swept.
  return {cells, ways.empty() ? FindTrouble(outline) : 0, !_Cells.IsGiven(cells) && IsFlawed(outline), isPoor};
}

std::vector<SweepWay> JudgedVolumes::FindWaysBesideOthers(const VolumeOutline& outline) const {
  return LeavesNeighboursTheirWays(_Cells.Net(), outline) ? FindSweepWays(_Cells.Net(), outline)
                                                          : std::vector<SweepWay>();
}

// Walls that graze the skin of the solid leave wedges; those that just miss its corners leave edges without length.
// Across what was as narrow before they do no harm.
bool JudgedVolumes::IsFlawed(const VolumeOutline& outline) const {
  constexpr double Sharpest = 2 * ZavDegreeToRadian;
  std::map<std::array<int, 2>, double> lengths;                        // by faces that meet there
  // The pieces of a face share its corner, so their angles are added up before they are compared.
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
    // Goes by the whole edge, as a harmless cut elsewhere may have left a short piece of a long
    // one.
    if (!edge.isGiven && lengthOf[i] < ShortestEdge && !isOnSliver && !isAtPinch(link.faces[0], edge) &&
        !isAtPinch(link.faces[1], edge))
      return true;  // a wall just misses a corner
    // From here on only links with a face towards other cells count; the rest was there before the
    // cuts.
    if (!isNew(link.faces[0]) && !isNew(link.faces[1])) continue;
    if (link.least < Sharpest) return true;
    // Two faces may meet in several links, so the length is judged once all are added.
    if (!isOnSliver) lengths[link.faces] += edge.length;
  }
  return std::any_of(lengths.begin(), lengths.end(), [](const auto& each) { return each.second < ShortestEdge; });
}

// By link: of the whole edge between two faces, which surfaces that do not cut here have left in pieces.
std::vector<double> JudgedVolumes::MeasureEdges(const VolumeOutline& outline) const {
  // Links are joined when they have the same two faces, the same whole edge and a common vertex.
  // Pieces of 2 and 3 in a row both get 5, while pieces apart from each other keep their own
  // lengths.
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

// --- Together ---------------------------------------------------------------------------------------------------

JudgedVolumes::Volumes JudgedVolumes::CellsOf(const std::vector<int>& volumes) const {
  Volumes cells;
  for (const int volume : volumes) cells.push_back(_Volumes[volume].cells);
  return cells;
}

double JudgedVolumes::WorthOfWhole(double grade, double nbVolumes) {
  // From Poor upwards one volume fewer outweighs any grade: going from 0.3 to 1 gains 0.63. Below
  // it the grade counts more: going from 0.1 to 0.3 gains 4.18, which is worth four more volumes.
  constexpr double Most = 1000, OfPoor = 20;  // volumes
  return Most + 0.9 * grade + OfPoor * std::min(grade, Poor) - nbVolumes;
}
bool JudgedVolumes::NoteWhole(const std::vector<int>& volumes, double grade) {
  const double worth = WorthOfWhole(grade, static_cast<double>(volumes.size()));
  if (worth <= _Whole.worth) return false;
  _Whole = {CellsOf(volumes), worth}, _Grade = grade;
  return true;
}

// With two volumes, of which one is swept and holds 60% of the material, this is 0.6 - 0.006 =
// 0.594, or 0.577 if that one is poor.
double JudgedVolumes::WorthOf(const std::vector<int>& volumes, const std::vector<bool>& isSwept) const {
  constexpr double OfVolume = 0.003, OfPoor = 0.02;
  double swept = 0, price = 0;
  for (size_t i = 0; i < volumes.size(); ++i) {
    const Volume& volume = _Volumes[volumes[i]];
    if (isSwept[i]) swept += _Cells.SizeOf(volume.cells);
    price += isSwept[i] && volume.isPoor ? OfPoor : OfVolume;
  }
  return swept / _Cells.SizeOfAll() - price;
}
void JudgedVolumes::NotePart(const std::vector<int>& volumes) {
  constexpr int MostTried = 200;
  std::vector<bool> mayBeSwept;
  for (const int volume : volumes) mayBeSwept.push_back(_Volumes[volume].trouble == 0);
  // The estimate takes every volume that has a way alone as swept. It is cheap, while LetAgree
  // builds all outlines anew, so that is done only for promising lists and a limited number of
  // times.
  if (_NbPartsTried == MostTried || WorthOf(volumes, mayBeSwept) <= _Part.worth) return;
  ++_NbPartsTried;
  const double worth = WorthOf(volumes, LetAgree(volumes).FindSwept());
  if (worth > _Part.worth) _Part = {CellsOf(volumes), worth};
}

std::vector<int> JudgedVolumes::OwnersIn(const std::vector<int>& volumes) const {
  // The volumes should cover all cells: one that is in none of them keeps 0 and counts with the
  // first.
  std::vector<int> ownerOf(_Cells.Count());
  for (size_t i = 0; i < volumes.size(); ++i)
    for (const int cell : _Volumes[volumes[i]].cells) ownerOf[cell] = static_cast<int>(i);
  return ownerOf;
}

JudgedVolumes::Agreement JudgedVolumes::LetAgree(const std::vector<int>& volumes) {
  const std::vector<int> ownerOf = OwnersIn(volumes);
  Agreement agreement(_Cells.Net(), ownerOf, volumes.size());
  for (const int volume : volumes) {
    const VolumeOutline outline(_Cells.Net(), _Volumes[volume].cells, ownerOf);
    ++_Work;
    agreement.Add(outline, FindWaysBesideOthers(outline));
  }
  return agreement;
}
std::vector<int> JudgedVolumes::FindMisfits(const std::vector<int>& volumes, double& grade) {
  std::vector<int> misfits = LetAgree(volumes).FindMisfits(grade);
  // From positions in the list back to the numbers that callers use.
  for (int& each : misfits) each = volumes[each];
  return misfits;
}

}  // namespace kernel
