#pragma once
#include <BRepAdaptor_Surface.hxx>
#include <Bnd_Box.hxx>
#include <deque>
#include <vector>

inline namespace kernel {

// A face in ever smaller pieces, each in a box, to tell quickly that it lies apart from another one: the kernel's
// search for the distance between two rounds takes a thousand times as long. Pieces are made when they are first asked
// for.
class FacePatches {
 public:
  explicit FacePatches(const TopoDS_Face& face);

  // False when that cannot be told in so many comparisons; they need not touch then. Rounds that run side by side need
  // some hundreds.
  bool IsApartFrom(FacePatches& other, int tests = 2000);

 private:
  struct Patch {
    double from[2], to[2];  // in the surface's parameters
    Bnd_Box box;
    int halves = 0;  // the place of the first one, once it is divided
  };
  int Add(const double (&from)[2], const double (&to)[2]);
  double KnotIn(const Patch& patch, int side) const;
  int HalvesOf(int patch);
  bool IsApart(int patch, FacePatches& other, int otherPatch, int& tests);

  BRepAdaptor_Surface _Surface;
  std::vector<double> _Knots[2];
  std::deque<Patch> _Patches;
};

}  // namespace kernel
