#pragma once
#include <BRepAdaptor_Surface.hxx>
#include <Bnd_Box.hxx>
#include <Bnd_Box2d.hxx>
#include <deque>
#include <vector>

inline namespace kernel {

// Part of a curve or of a surface.
struct PatchPoints {
  Bnd_Box box;
  std::vector<gp_XYZ> points;  // all over it, unless it has knots
  double bulge = 0;            // how far it reaches out between them
  gp_XYZ normal;               // of a surface, in its middle
};

// A face in ever smaller pieces, each in a box, to tell quickly that it lies apart from another one: the kernel's
// search for the distance between two rounds takes a thousand times as long. Pieces are made when they are first asked
// for.
class FacePatches {
 public:
  explicit FacePatches(const TopoDS_Face& face);

  // False when that cannot be told in so many comparisons; they need not touch then. Rounds that run side by side need
  // some hundreds.
  bool IsApartFrom(FacePatches& other, int tests = 2000);
  bool IsApartWithin(const Bnd_Box& region, FacePatches& other, int tests = 2000);  // elsewhere they may touch

  // Of some patches, at first the whole face {0}, those that part of a curve may touch, in pieces no larger than it.
  std::vector<int> Near(const PatchPoints& part, std::vector<int> patches, int& tests);

 private:
  struct Patch : PatchPoints {
    double from[2] = {}, to[2] = {};                             // in the surface's parameters
    int halves = 0;                                              // the place of the first one, once it is divided
    int whole = -1;                                              // what it is a half of
    enum { Unknown, Crossed, Inside, Outside } place = Unknown;  // within the borders of the face
    std::vector<int> crossing;                                   // pieces of these
  };
  // A piece of a border and the rectangle around it, in the surface's parameters.
  struct BorderPiece {
    gp_Pnt2d first, last;
    Bnd_Box2d box;
    bool isStraight = false;
  };
  int Add(const double (&from)[2], const double (&to)[2]);
  double KnotIn(const Patch& patch, int side) const;
  void Sample(Patch& patch) const;
  static bool LieOnTwoSides(const PatchPoints& one, const PatchPoints& other);
  int HalvesOf(int patch);
  bool IsApart(int patch, FacePatches& other, int otherPatch, int& tests, bool heedsBorders,
               const Bnd_Box* region = nullptr);
  void FindBorders();
  bool IsOutside(int patch);
  bool IsWithin(const gp_Pnt2d& place, int side) const;

  TopoDS_Face _Face;
  BRepAdaptor_Surface _Surface;
  std::vector<double> _Knots[2];
  std::deque<Patch> _Patches;
  std::vector<BorderPiece> _Borders;  // once they are needed
};

}  // namespace kernel
