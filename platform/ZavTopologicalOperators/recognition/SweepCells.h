#pragma once
// A solid cut by many surfaces at once, and what any of its parts would be cut into by one of them.

#include <TopTools_MapOfShape.hxx>
#include <memory>

#include "CutSurfacesKernel.h"
#include "VolumeNet.h"

inline namespace kernel {

// Who touches a face from outside the solid: a number from 0, or -1 for nobody; and what he leaves for the face.
struct SweepNeighbour {
  int number = -1;
  unsigned roles = VolumeNet::AnyRole;
  bool operator==(const SweepNeighbour&) const = default;
};
using SweepNeighbours = std::vector<SweepNeighbour>;  // by face of a solid; none where nothing touches it

struct CutSolid {
  std::vector<TopoDS_Shape> pieces;
  std::vector<TopoDS_Face> walls;  // between them
};
CutSolid CutApart(const TopoDS_Shape& solid, const std::vector<CutSurface>& surfaces);

struct CutPieces;

class SweepCells {
 public:
  using Cells = std::vector<int>;  // of the net, in order
  // What is nearer to each other than `gap` is one.
  SweepCells(const TopoDS_Shape& solid, const std::vector<CutSurface>& surfaces, const SweepNeighbours& neighbours = {},
             double gap = 0);
  // The same, cut by some more: that takes less than to begin anew.
  SweepCells(const SweepCells& before, const std::vector<CutSurface>& surfaces, double gap = 0);
  // Volumes that share their walls, as they are.
  explicit SweepCells(const std::vector<TopoDS_Shape>& volumes);

  // What the walls that came last left of volumes made of the cells before: the first cell of each, by cell.
  std::vector<int> FindVolumes(const std::vector<int>& volumeBefore) const;

  const VolumeNet& Net() const { return *_Net; }
  int Count() const { return static_cast<int>(_Net->facesOf.size()); }
  // Cells as one solid, without the borders that nobody behind them needs. `numberOf` tells the face of the net that
  // one of its faces comes from.
  struct Joined {
    TopoDS_Shape solid;
    std::function<int(const TopoDS_Shape&)> numberOf;
  };
  Joined Join(const Cells& cells, const std::function<int(int)>& behind) const;
  double SizeOf(const Cells& volume) const;
  double SizeOfAll() const;
  const TopoDS_Shape& ShapeOf(int cell) const { return _Shapes[cell]; }
  bool AreVolumes() const { return !_Given.IsEmpty(); }  // of a partition, perhaps cut further
  // One of the volumes that all began with, whose borders are as good as they are.
  bool IsGiven(const Cells& volume) const { return volume.size() == 1 && _Given.Contains(_Shapes[volume[0]]); }
  bool IsPieceOfSliver(int face) const { return _IsSliver[_Net->faces[face].origin.whole]; }
  // By one surface, or by a single part of it where that is enough.
  struct Way {
    std::vector<Cells> parts;
    bool isRound;  // along a cylinder
  };
  std::vector<Way> WaysToCut(const Cells& volume) const;
  // Walls between volumes that can go together, first those of whole surfaces. `volumeOf` names that of each cell.
  std::vector<std::vector<int>> GroupsOfWalls(const std::vector<int>& volumeOf) const;
  // The walls between volumes, as faces that end where they end.
  TopoDS_Shape SkinBetween(const std::vector<Cells>& volumes) const;

 private:
  void Cut(CutPieces pieces, const std::vector<CutSurface>& surfaces);
  int SurfaceOf(int face) const;  // that cuts there; -1 on the skin of the solid
  std::vector<Cells> Part(const Cells& volume, const std::vector<int>& walls) const;
  std::vector<std::vector<int>> FindSections(const std::vector<int>& faces) const;

  std::unique_ptr<VolumeNet> _Net;
  std::vector<int> _SurfaceOf;  // by what the faces are pieces of
  std::vector<bool> _IsSliver;  // likewise
  std::vector<bool> _IsRound;   // by surface
  TopTools_MapOfShape _Given;
  std::vector<TopoDS_Shape> _Shapes;  // by cell
  std::vector<double> _Sizes;         // their volumes
  std::vector<int> _CellBefore;       // by cell: what it is a part of, as it was before the last cut; or -1
  std::vector<bool> _IsNew;           // by face: whether that one cut there
};

}  // namespace kernel
