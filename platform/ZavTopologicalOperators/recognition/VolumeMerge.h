#pragma once
// Puts the cells of a solid together to volumes that can be swept.

#include <set>

#include "JudgedVolumes.h"

inline namespace kernel {

// Starts from all cells, or from volumes made of them. Its time grows with the number of cuts, not with that of their
// combinations. Volumes have the number of one of their cells.
class VolumeMerge : public JudgedVolumes {
 public:
  explicit VolumeMerge(const SweepCells& cells);
  VolumeMerge(const SweepCells& cells, const std::vector<int>& volumeOf);  // named by their first cells

  // As long as the new volumes can be swept, and their neighbours, too.
  void Merge(double enough, bool alsoRest = false);

  std::vector<int> FindUnswept() const;
  // No mesh can follow it, or its neighbours beside it. It goes with one of these at last.
  bool IsFlawed(int volume) { return Get(NumberOf(_Members[volume].cells)).isFlawed; }
  double SizeOfUnswept() const;
  double SizeOfFlawed();
  std::set<int> NeighboursOf(int volume) const;
  double SizeOf(int volume) const { return _Cells.SizeOf(_Members[volume].cells); }
  struct Solid {
    std::vector<TopoDS_Shape> cells;
    TopoDS_Shape solid;
    SweepNeighbours neighbours;  // with what the other volumes leave for it
    bool IsSameAs(const Solid& other) const;
  };
  Solid AsOne(const std::set<int>& volumes) const;
  // Where only ridges of its ends, or what neighbours print on them, keep a volume from being swept: walls that carry
  // those of one end on to the other.
  std::vector<TopoDS_Face> CarryPrintsThrough(int volume) const;
  // The neighbours whose own ways keep a volume from being swept: as few as forbid one of its ways.
  std::set<int> FindBlocking(int volume) const;
  // By cell, where those of each set are one.
  std::vector<int> VolumesWith(const std::vector<std::set<int>>& joined) const;

 private:
  struct Member {  // none has no cells
    Cells cells;
    std::vector<SweepWay> ways = {};              // that fit those of its neighbours; none when it cannot be swept
    std::vector<std::pair<int, int>> faces = {};  // of the net, in order, each with that of the outline
  };
  using Kept = std::map<int, Member>;

  void FindWays(Member& member);
  void FindAllWays();
  bool LetFit(int own, int other);
  bool LetFitFrom(std::set<int> open, Kept* before);
  std::map<int, Cells> JoinAcross(const std::vector<int>& walls, Kept& before) const;
  bool TryWithout(const std::vector<int>& walls);
  void JoinFlawed();
  void JoinRest();
  bool CanTake(const std::map<int, Cells>& made, Kept& before);
  unsigned RolesLeftBy(int volume, int face) const;

  std::vector<Member> _Members;
  std::vector<int> _OwnerOf;  // by cell
};

}  // namespace kernel
