/*
 * Keeps the faces of a solid under fixed numbers while they are exchanged one by one, and builds a
 * solid from them again at the end. A table from edges to the two faces beside them is updated
 * with each exchange, and it also tells which faces still hang together. Shells without an
 * exchange are handed back as they were.
 */
#include "FaceNet.h"

#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

FaceNet::FaceNet(const TopoDS_Shape& solid) : _Solid(solid) {
  for (const TopoDS_Shape& shell : EachShell(solid)) {
    for (const TopoDS_Face& face : EachFace(shell)) {
      const int index = NbFaces();
      _Faces.push_back(face);
      _Shells.push_back(int(_OldShells.size()));
      _Index.Bind(face, index);
      // -1 stands for a free side, so this takes the first free place beside each edge.
      Register(index, -1, index);
    }
    _OldShells.push_back(shell);
    _Changed.push_back(false);
  }
}

// Puts `now` in the place of `old` beside every edge of the face.
void FaceNet::Register(int face, int old, int now) {
  for (const TopoDS_Edge& edge : EachEdge(_Faces[face])) {
    std::array<int, 2>* beside = _Beside.ChangeSeek(edge);
    if (!beside) beside = &_Beside(_Beside.Add(edge, {-1, -1}));
    if ((*beside)[0] == old) {
      (*beside)[0] = now;
    } else if ((*beside)[1] == old) {
      (*beside)[1] = now;
    }
  }
}

int FaceNet::FindFace(const TopoDS_Shape& face) const {
  const int* index = _Index.Seek(face);
  return index ? *index : -1;
}

// The face has to be one of the two beside the edge: for any other number the first of them comes
// back.
int FaceNet::Across(const TopoDS_Shape& edge, int face) const {
  const std::array<int, 2>* beside = _Beside.Seek(edge);
  return !beside ? -1 : (*beside)[0] == face ? (*beside)[1] : (*beside)[0];
}

const Bnd_Box& FaceNet::BoxOf(int face) const {
  _Boxes.resize(_Faces.size());
  if (_Boxes[face].IsVoid()) _Boxes[face] = WideBoxOf(_Faces[face]);
  return _Boxes[face];
}

void FaceNet::Exchange(int face, const TopoDS_Face& by) {
  // The list of boxes is empty until BoxOf is first called, and has one for each face from then
  // on.
  if (!_Boxes.empty()) _Boxes[face].SetVoid();
  if (!_Faces[face].IsNull()) {
    // This walks the edges of the old face, so it has to come before that face is overwritten.
    Register(face, face, -1);
    _Index.UnBind(_Faces[face]);
  }
  _Changed[_Shells[face]] = true;
  _Faces[face] = by;
  if (by.IsNull()) return;
  _Index.Bind(by, face);
  Register(face, -1, face);
}

TopoDS_Shape FaceNet::Solid() const {
  BRep_Builder builder;
  Groups connected(_Faces.size());
  for (decltype(_Beside)::Iterator it(_Beside); it.More(); it.Next())
    if (const auto [first, second] = it.Value(); first >= 0 && second >= 0) connected.Join(first, second);
  TopoDS_Shape solid = _Solid.EmptyCopied();
  // Adding to a reversed shape would turn the added shells round.
  solid.Orientation(TopAbs_FORWARD);
  for (size_t i = 0; i < _OldShells.size(); i++) {
    if (!_Changed[i]) {
      builder.Add(solid, _OldShells[i]);
      continue;
    }
    // Who closes the neck of a bottle parts its inside from its outside.
    std::map<int, TopoDS_Shell> shells;
    // A shell that has lost all its faces gets no entry here and vanishes from the solid.
    for (int face = 0; face < NbFaces(); face++) {
      if (_Shells[face] != int(i) || _Faces[face].IsNull()) continue;
      TopoDS_Shell& shell = shells[connected.Find(face)];
      if (shell.IsNull()) builder.MakeShell(shell);
      builder.Add(shell, _Faces[face]);
    }
    for (auto& [leader, shell] : shells) {
      // This sets a flag without looking at the borders, so gaps have to be filled before Solid is
      // called.
      shell.Closed(Standard_True);
      builder.Add(solid, shell);
    }
  }
  return solid;
}

std::vector<TopoDS_Face> FacesOf(const FaceNet& net, const std::vector<int>& numbers) {
  std::vector<TopoDS_Face> faces;
  for (const int face : numbers) faces.push_back(net.Face(face));
  return faces;
}

}  // namespace kernel
