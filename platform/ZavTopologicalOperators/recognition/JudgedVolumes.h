#pragma once
// Volumes made of the cells of a solid, each looked at once, and what they are worth together.

#include <array>
#include <deque>
#include <map>

#include "SweepCells.h"
#include "SweepWaysKernel.h"

inline namespace kernel {

// Whether the ends of two sweeps go together on both sides of a face: a volume cannot end on one whose mesh comes from
// its neighbour, which is swept along it or ends there, too.
bool DoFit(SweepEnd one, SweepEnd other);

class JudgedVolumes {
 public:
  using Cells = SweepCells::Cells;
  using Volumes = std::vector<Cells>;

  // Cells of layers get other borders when they are joined, so that it is too early then to heed what these leave for
  // solids outside.
  explicit JudgedVolumes(const SweepCells& cells, bool areLayers = false) : _Cells(cells), _AreLayers(areLayers) {}
  double Work() const { return _Work; }                                  // outlines that were looked at
  double TimeTaken() const { return 0.03 * _Work + 0.001 * _NbPieces; }  // about how many thousandths of a second

  struct Found {
    Volumes volumes;
    double worth = 0;  // the share of the material that is swept, less a little for each volume; of a whole far more
  };
  const Found& GetWhole() const { return _Whole; }  // all can be swept; none when that was not found
  const Found& GetPart() const { return _Part; }    // as much as was found
  bool IsPoor() const { return _Grade < Poor; }     // no whole, or one with very sharp corners or narrow places

 protected:
  static constexpr double Poor = 0.3;
  struct Volume {
    Cells cells;
    double trouble;  // about how many cuts it needs, whatever lies beside it
    bool isFlawed;   // by a cut: further ones would not help
    bool isPoor;     // it can be swept, but with a poor mesh
  };
  int NumberOf(const Cells& cells);
  const Volume& Get(int number) const { return _Volumes[number]; }
  std::vector<int> OwnersIn(const std::vector<int>& volumes) const;  // by cell, counted as they are listed

  // The volumes that are left without a way beside the others, and the grade when there are none.
  std::vector<int> FindMisfits(const std::vector<int>& volumes, double& grade);
  static double WorthOfWhole(double grade, double nbVolumes);
  bool NoteWhole(const std::vector<int>& volumes, double grade);  // when it is the best so far
  void NotePart(const std::vector<int>& volumes);                 // likewise

  const SweepCells& _Cells;
  double _Work = 0;

 private:
  Volume Judge(const Cells& cells);
  std::vector<SweepWay> FindWaysBesideOthers(const VolumeOutline& outline) const;
  bool IsFlawed(const VolumeOutline& outline) const;
  std::vector<double> MeasureEdges(const VolumeOutline& outline) const;
  Volumes CellsOf(const std::vector<int>& volumes) const;
  double WorthOf(const std::vector<int>& volumes, const std::vector<bool>& isSwept) const;
  class Agreement;
  Agreement LetAgree(const std::vector<int>& volumes);

  const bool _AreLayers;
  double _NbPieces = 0;
  std::map<Cells, int> _Numbers;
  std::deque<Volume> _Volumes;  // by number
  double _Grade = 0;            // of the whole
  Found _Whole, _Part{{}, -1};
  int _NbPartsTried = 0;
};

}  // namespace kernel
