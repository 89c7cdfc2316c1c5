/*
 * Sorts out which walls between the pieces of a cut solid may stay when the cut came out unsound.
 * Faces that two pieces share are grouped by that pair, and a group stays or goes as a whole.
 * First the groups with faces known to be unsound go, or failing these the groups that touch such
 * faces at an edge; what is left is then tested for crossings. Dropped groups also leave the
 * shared list of remaining faces, so later tests no longer see them, and the order of the steps
 * matters.
 */
#include "SoundWallsKernel.h"

#include <TopExp.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <map>

#include "CompoundKernel.h"
#include "CutSurfacesKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "SelfIntersectionKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"

inline namespace kernel {

namespace {

using Faces = std::vector<TopoDS_Face>;

class WallSearch {
 public:
  WallSearch(const TopoDS_Shape& before, const TopoDS_Shape& cut, const std::vector<TopoDS_Shape>& pieces)
      : _Exchanged(FacesExchanged(before, cut)) {
    for (const TopoDS_Face& face : FacesIn(cut)) _All.push_back(face);
    TopTools_DataMapOfShapeInteger firstAt;
    std::map<std::pair<int, int>, Faces> between;
    // The first piece that has a face is noted, and the second one files it under the pair of
    // both. Outer faces turn up once and so get into no group.
    for (int i = 0; i < static_cast<int>(pieces.size()); ++i)
      for (const TopoDS_Face& face : FacesIn(pieces[i]))
        if (const int* first = firstAt.Seek(face))
          between[{*first, i}].push_back(face);
        else
          firstAt.Bind(face, i);
    for (const auto& [volumes, walls] : between) _Groups.push_back(walls);
    for (const TopoDS_Face& face : _Exchanged.come)
      if (!IsSound(face)) _Unsound.push_back(face);
    // Has to follow the grouping, since the largest face is sought among grouped walls.
    for (const TopoDS_Shape& piece : pieces)
      if (IsThin(piece)) AddLargestWall(piece);
  }

  Faces Find() {
    const size_t before = _Groups.size(), all = _All.size();
    std::erase_if(_Groups, [&](const Faces& walls) { return IsUnsound(walls) && Drop(walls); });
    // Runs when no group had an unsound face of its own, as when a new outer face is the unsound
    // one.
    if (_Groups.size() == before)
      std::erase_if(_Groups, [&](const Faces& walls) { return EndsOnUnsound(walls) && Drop(walls); });
    Faces sound;
    KeepApart(_Groups, sound);
    // Without a dropped face nothing was found to blame, and the empty answer says so.
    return _All.size() < all ? sound : Faces();
  }

 private:
  // Without an inside: it goes with the neighbour that touches most of it.
  static bool IsThin(const TopoDS_Shape& piece) {
    double area = 0;
    for (const TopoDS_Face& face : FacesIn(piece)) area += AreaOf(face);
    // For a plate of 10 by 10 and thickness t this compares 200 t with about 200 times
    // `ShortestEdge`, so it is thin when t is below that length.
    return 2 * MeasureVolume(piece).amount < ShortestEdge * area;
  }
  void AddLargestWall(const TopoDS_Shape& piece) {
    double most = 0;
    TopoDS_Face largest;
    for (const TopoDS_Face& face : FacesIn(piece))
      if (const double area = AreaOf(face);
          area > most && std::ranges::any_of(_Groups, [&](const Faces& walls) { return Contains(walls, face); }))
        most = area, largest = face;
    if (!largest.IsNull()) _Unsound.push_back(largest);
  }
  bool IsSound(const TopoDS_Face& face) const { return NewFacesAreSound(FacesOfTwo{_Exchanged.gone, {face}}); }
  bool IsUnsound(const Faces& walls) const {
    return std::ranges::any_of(_Unsound, [&](const TopoDS_Face& face) { return Contains(walls, face); });
  }
  static bool Contains(const Faces& faces, const TopoDS_Shape& face) {
    return std::ranges::any_of(faces, [&](const TopoDS_Face& each) { return each.IsSame(face); });
  }
  bool Drop(const Faces& walls) {
    return std::erase_if(_All, [&](const TopoDS_Shape& face) { return Contains(walls, face); }) > 0;
  }
  bool EndsOnUnsound(const Faces& walls) const {
    TopTools_IndexedMapOfShape edges;
    for (const TopoDS_Face& wall : walls) TopExp::MapShapes(wall, TopAbs_EDGE, edges);
    return std::any_of(_Unsound.begin(), _Unsound.end(), [&](const TopoDS_Face& face) {
      return std::ranges::any_of(EachEdge(face), [&](const TopoDS_Edge& edge) { return edges.Contains(edge); });
    });
  }

  // Halves them until those are left that cross others.
  void KeepApart(const std::vector<Faces>& groups, Faces& sound) {
    Faces walls;
    for (const Faces& group : groups) walls.insert(walls.end(), group.begin(), group.end());
    if (walls.empty()) return;
    if (!CrossOthers(walls, CompoundOf(_All))) {
      sound.insert(sound.end(), walls.begin(), walls.end());
    } else if (groups.size() == 1) {
      Drop(walls);
    } else {
      const auto middle = groups.begin() + static_cast<std::ptrdiff_t>(groups.size() / 2);
      // The first half is settled before the second, which then no longer meets the walls that the
      // first one lost.
      KeepApart({groups.begin(), middle}, sound), KeepApart({middle, groups.end()}, sound);
    }
  }

  const FacesOfTwo _Exchanged;
  std::vector<TopoDS_Shape> _All;  // faces that are left
  std::vector<Faces> _Groups;      // of walls, each between two pieces
  Faces _Unsound;
};

}  // namespace

std::vector<TopoDS_Face> FindSoundWalls(const TopoDS_Shape& before, const TopoDS_Shape& cut,
                                        const std::vector<TopoDS_Shape>& pieces) {
  return WallSearch(before, cut, pieces).Find();
}

}  // namespace kernel
