#pragma once
// Free-form bevels between sides that are too rough to tell where they would meet.

#include "ChangeKernel.h"
#include "KernelBasics.h"

inline namespace kernel {

// Where a bevel touches one of its two sides, or what cuts it off before it gets there.
struct BevelBorder {
  int link, side, face;
};

// Each section of the bevel shifts as it is until both its ends lie on the sides again, as far beside them as before.
// At its corners it goes along the borders between the sides there: bevels that run on into each other stay together.
// So does one that runs on into `leaders`, which know their places already.
class SlidingBevel {
 public:
  SlidingBevel(FaceChanges& changes, int face, const std::vector<BevelBorder>& borders, std::set<int> leaders = {});
  // Of the point with these parameters on the old surface. Throws KernelFailure where the sides leave no place.
  gp_Vec ShiftAt(const gp_Pnt2d& at);

 private:
  struct Track {
    BevelBorder border;
    std::array<double, 2> range{}, slides{};  // at its start and end: the parameter along the bevel, the way along it
    std::vector<std::pair<gp_Pnt, gp_Vec>> balls =
        {};  // of a round beside it that has gone along: places and their shifts
  };
  struct End {  // of a section, on one side
    const Track* track;
    double fraction;
  };
  double Along(const gp_Pnt2d& at) const { return _RunsAlongU ? at.X() : at.Y(); }
  End EndAt(int side, double along);
  gp_Vec ShiftOfSection(const gp_Pnt2d& at);
  gp_Vec Shift(const End (&ends)[2], const gp_Vec* way, double slide);
  double SlideAt(const Track& track, int end);
  bool HasGone(int side);
  gp_Vec ShiftOnSeam(int seam, int end, int round, int otherSide);
  void FindBalls(Track& track);
  std::optional<double> SlideWithBall(int side, const End (&ends)[2]);
  double SlideOf(const gp_Vec& shift, const End (&ends)[2]);

  FaceChanges& _Changes;
  const int _Face;
  const std::set<int> _Leaders;
  bool _RunsAlongU = false;
  std::vector<Track> _Tracks[2];
  std::map<double, gp_Vec> _Shifts;  // by the place along the bevel
};

}  // namespace kernel
