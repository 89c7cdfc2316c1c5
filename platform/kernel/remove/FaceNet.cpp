#include "FaceNet.h"

#include <TopoDS_Shell.hxx>
#include <numeric>

#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

FaceNet::FaceNet(const TopoDS_Shape& solid) : _Solid(solid) {
  for (TopExp_Explorer shell(solid, TopAbs_SHELL); shell.More(); shell.Next()) {
    for (TopExp_Explorer face(shell.Current(), TopAbs_FACE); face.More(); face.Next()) {
      const int index = NbFaces();
      _Faces.push_back(TopoDS::Face(face.Current()));
      _Shells.push_back(int(_OldShells.size()));
      _Index.Bind(face.Current(), index);
      Register(index, -1, index);
    }
    _OldShells.push_back(shell.Current());
    _Changed.push_back(false);
  }
}

// Puts `now` in the place of `old` beside every edge of the face.
void FaceNet::Register(int face, int old, int now) {
  for (TopExp_Explorer edge(_Faces[face], TopAbs_EDGE); edge.More(); edge.Next()) {
    std::array<int, 2>* beside = _Beside.ChangeSeek(edge.Current());
    if (!beside) beside = &_Beside(_Beside.Add(edge.Current(), {-1, -1}));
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
  if (!_Boxes.empty()) _Boxes[face].SetVoid();
  if (!_Faces[face].IsNull()) {
    Register(face, face, -1);
    _Index.UnBind(_Faces[face]);
  }
  _Changed[_Shells[face]] = true;
  _Faces[face] = by;
  if (by.IsNull()) return;
  _Index.Bind(by, face);
  Register(face, -1, face);
}

// For each face one that it is connected with, the same for all of them.
std::vector<int> FaceNet::Leaders() const {
  std::vector<int> leaders(NbFaces());
  std::iota(leaders.begin(), leaders.end(), 0);
  const auto leaderOf = [&](int face) {
    while (leaders[face] != face) face = leaders[face] = leaders[leaders[face]];
    return face;
  };
  for (decltype(_Beside)::Iterator it(_Beside); it.More(); it.Next())
    if (const auto [first, second] = it.Value(); first >= 0 && second >= 0) leaders[leaderOf(second)] = leaderOf(first);
  for (int face = 0; face < NbFaces(); face++) leaders[face] = leaderOf(face);
  return leaders;
}

TopoDS_Shape FaceNet::Solid() const {
  BRep_Builder builder;
  const std::vector<int> leaders = Leaders();
  TopoDS_Shape solid = _Solid.EmptyCopied();
  solid.Orientation(TopAbs_FORWARD);
  for (size_t i = 0; i < _OldShells.size(); i++) {
    if (!_Changed[i]) {
      builder.Add(solid, _OldShells[i]);
      continue;
    }
    // Who closes the neck of a bottle parts its inside from its outside.
    std::map<int, TopoDS_Shell> shells;
    for (int face = 0; face < NbFaces(); face++) {
      if (_Shells[face] != int(i) || _Faces[face].IsNull()) continue;
      TopoDS_Shell& shell = shells[leaders[face]];
      if (shell.IsNull()) builder.MakeShell(shell);
      builder.Add(shell, _Faces[face]);
    }
    for (auto& [leader, shell] : shells) {
      shell.Closed(Standard_True);
      builder.Add(solid, shell);
    }
  }
  return solid;
}

}  // namespace kernel
