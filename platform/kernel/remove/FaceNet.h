#pragma once
// The faces of a solid and who lies beside whom, kept up while faces are exchanged.

#include <Bnd_Box.hxx>
#include <NCollection_DataMap.hxx>
#include <NCollection_IndexedDataMap.hxx>
#include <TopTools_ShapeMapHasher.hxx>

#include "KernelBasics.h"

inline namespace kernel {

class FaceNet {
 public:
  explicit FaceNet(const TopoDS_Shape& solid);

  int NbFaces() const { return int(_Faces.size()); }
  const TopoDS_Face& Face(int face) const { return _Faces[face]; }  // as its shell uses it; null once it is gone
  int FindFace(const TopoDS_Shape& face) const;                     // -1 when it is not there
  int Across(const TopoDS_Shape& edge, int face) const;             // -1 on a free border

  const Bnd_Box& BoxOf(int face) const;  // with some room around it

  void Exchange(int face, const TopoDS_Face& by);  // null takes it out
  TopoDS_Shape Solid() const;

 private:
  void Register(int face, int old, int now);

  std::vector<TopoDS_Face> _Faces;
  mutable std::vector<Bnd_Box> _Boxes;  // void until somebody asks
  std::vector<int> _Shells;
  std::vector<bool> _Changed;  // for each shell
  std::vector<TopoDS_Shape> _OldShells;
  TopoDS_Shape _Solid;
  NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher> _Index;
  NCollection_IndexedDataMap<TopoDS_Shape, std::array<int, 2>, TopTools_ShapeMapHasher> _Beside;
};

std::vector<TopoDS_Face> FacesOf(const FaceNet& net, const std::vector<int>& numbers);

}  // namespace kernel
