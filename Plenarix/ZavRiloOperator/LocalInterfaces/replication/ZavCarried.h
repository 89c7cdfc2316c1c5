#pragma once
#include <functional>
#include <type_traits>

#include "ZavMathDirection.h"
#include "ZavRiloShapeHyperNavigator.h"

class ZavPersistentCellInfra;

// Takes what an edit is asked for to another place where it holds as well: beyond a plane of symmetry, on another
// instance of a pattern, across a wall, or just to other cells. An input names its fields once, each by its kind and
// the edited cells first; what it does not name stays as it is.
//
//   void Carry(ZavCarried& way) {
//     way.Edited(faces);
//     way.Direction(pullingDirection);
//     way.Reference(neutralFaces);
//   }
class ZavCarried {
 public:
  using Cells = ZavListPtrZavCell;
  using Choice = std::function<Cells(const Cells&)>;  // the cells that an input is to have in place of its own

  explicit ZavCarried(Choice choice) : _Choice(std::move(choice)) {}
  // `choice` is asked about the images.
  ZavCarried(const ZavRiloShapeHyperNavigator& there, ZavPersistentCellInfra& infra, Choice choice)
      : _Choice(std::move(choice)), _There(&there), _Infra(&infra) {}

  // --- Kinds of fields ------------------------------------------------------------------------------------------
  template <class Cell>
  void Edited(ZavListPtr<Cell>& cells) {
    cells = Of<Cell>(Edit(Cells(cells)));
  }
  // What the edit only looks at: its image, or itself where it has none, for both places share it then.
  template <class Cell>
  void Reference(ZavListPtr<Cell>& cells) const {
    if (_There) cells = Of<Cell>(Refer(Cells(cells)));
  }
  void Direction(ZavMathDirection& direction) const;
  void Plane(ZavMathPlane& plane) const;
  void Move(ZavMathTransformation& move);
  void Offset(double& value) const;  // of faces, out of the material
  void Tool(ZavBody*& body);         // a copy that is moved along
  void Tool(ZavPersistentBody*& body);
  // The same for one that takes the place of faces: beside it across a wall. With some of its faces, if they are given.
  void Skin(ZavBody*& skin, ZavListPtrZavFace* faces = nullptr);

  // --- For fields that know more --------------------------------------------------------------------------------
  const ZavRiloShapeHyperNavigator* GetPlace() const { return _There; }  // null for other cells in the same place
  ZavMathTransformation GetWay() const { return _There ? _There->GetTransformation(_Source) : ZavMathTransformation(); }
  const Cells& GetSource() const { return _Source; }  // the edited cells as they were
  const Cells& GetEdited() const { return _Edited; }  // and those that took their place
  void Refuse() { _IsRefused = true; }                // the input does not hold there
  bool Holds() const { return !_IsRefused && !_Edited.IsEmpty(); }

 private:
  Cells Edit(const Cells& cells);
  Cells Refer(const Cells& cells) const;
  template <class Cell>
  static ZavListPtr<Cell> Of(const Cells& cells) {
    if constexpr (std::is_same_v<Cell, ZavCell>) {
      return cells;
    } else {
      ZavListPtr<Cell> those;
      for (ZavCell* cell : cells)
        if (Cell* each = ZavCast<Cell>(cell)) those.Append(each);
      return those;
    }
  }

  Choice _Choice;
  const ZavRiloShapeHyperNavigator* _There = nullptr;
  ZavPersistentCellInfra* _Infra = nullptr;
  Cells _Source, _Edited;
  bool _IsRefused = false;
};
