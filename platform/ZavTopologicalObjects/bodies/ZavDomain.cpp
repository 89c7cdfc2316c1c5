/*
 * Keeps the cells of one connected part of a body and the side on which each is used, in two
 * parallel lists: _Cells counts from 1, _Orientations from 0. AddCell fills both, and Find gives
 * the place from 0 that links them. Cells of lower dimension are gathered from the boundaries on
 * request, while the shells of a lump are built from its solids once and then kept.
 */
#include "ZavDomain.h"

#include <BRepClass3d.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <algorithm>
#include <map>
#include <utility>

#include "ZavBodyKernel.h"
#include "ZavCellKernel.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavMathBox.h"

ZavDomain::ZavDomain(ZavGeoFactory* factory, unsigned long tag, int type) : ZavGeometry(factory, tag), _Type(type) {}

int ZavDomain::GetDimension() const {
  switch (_Type) {
    case ZavTypeId_Lump:
      return 3;
    case ZavTypeId_Shell:
      return 2;
    case ZavTypeId_Wire:
    case ZavTypeId_Loop:
      return 1;
    default:
      return 0;
  }
}

int ZavDomain::Find(const ZavCell* cell) const {
  constexpr int small = 16;
  // Locate counts from 1 and gives 0 for an absent cell, so taking off 1 yields the place from 0,
  // or -1. Up to 16 cells are searched this way, more through the table.
  if (_Cells.Size() <= small) return _Cells.Locate(const_cast<ZavCell*>(cell)) - 1;
  if (_Places.empty())
    for (int i = 1; i <= _Cells.Size(); ++i) _Places.emplace(_Cells[i], i - 1);
  const auto found = _Places.find(cell);
  return found == _Places.end() ? -1 : found->second;
}

void ZavDomain::GetCells(ZavListPtrZavCell& cells, int dimension) const {
  const int own = GetDimension();
  if (dimension == own || dimension == -1) cells.Append(_Cells);
  for (int lower = own - 1; lower >= 0; --lower) {
    if (dimension != lower && dimension != -1) continue;
    ZavListPtrZavCell all;
    for (const ZavCell* cell : _Cells) cell->GetCells(lower, all);
    // A cell whose old mark differs from the new one is met for the first time and kept. In a
    // cube's shell, six faces bring 24 edges and 12 remain. The mark is drawn after the gathering,
    // so marks set by that cannot disturb it.
    const unsigned long mark = ZavGeoFactory::Kernel::NextMark();
    for (ZavCell* cell : all)
      if (std::exchange(cell->GetKernel().mark, mark) != mark) cells.Append(cell);
  }
}

bool ZavDomain::Contains(const ZavCell* cell) const {
  if (!cell) return false;
  if (cell->GetDimension() == GetDimension()) return Find(cell) >= 0;
  ZavListPtrZavCell cells;
  GetCells(cells, cell->GetDimension());
  // A cell of higher dimension than the domain is not found, as only lower ones are gathered here.
  return cells.Locate(const_cast<ZavCell*>(cell)) != 0;
}

short ZavDomain::GetOrientation(const ZavCell* cell) const {
  const int place = Find(cell);
  return place < 0 ? 0 : _Orientations[place];
}

bool ZavDomain::IsClosed() const {
  if (GetDimension() == 3) return true;
  if (GetDimension() == 0) return false;
  std::map<const ZavCell*, int> uses;
  for (const ZavCell* cell : _Cells) {
    ZavListPtrZavCell border;
    cell->GetCells(GetDimension() - 1, border);
    // Counts the cells that meet at each border cell. In a wire a-b, b-c the ends a and c count 1,
    // so it is open; with c-a added each vertex counts 2.
    for (const ZavCell* each : border) ++uses[each];
  }
  return !uses.empty() && std::all_of(uses.begin(), uses.end(), [](const auto& use) { return use.second > 1; });
}

static ZavVertex* EndOf(const ZavCell* cell, short orientation, bool first) {
  const ZavEdge* edge = ZavCast<ZavEdge>(cell);
  // A reversed edge is walked from its end vertex to its start vertex. Orientation 2 is treated
  // like 1.
  return first == (orientation != -1) ? edge->GetStartVertex() : edge->GetEndVertex();
}

void ZavDomain::GetExtremities(ZavVertex*& start, ZavVertex*& end) const {
  start = end = nullptr;
  if (!IsWire() || _Cells.Size() == 0) return;
  // Relies on the cells being in walking order, as only the first and the last are looked at.
  start = EndOf(_Cells[1], _Orientations.front(), true);
  end = EndOf(_Cells[_Cells.Size()], _Orientations.back(), false);
  if (start == end) start = end = nullptr;
}

void ZavDomain::GetShells(ZavListPtrZavDomain& shells, std::vector<int>* sides) const {
  // Built at the first call from the volumes present then, so a lump has to be complete before its
  // shells are asked for.
  if (_Shells.Size() == 0 && IsLump()) {
    auto& factory = GetFactory()->GetKernel();
    ZavListPtrZavDomain voids;
    for (const ZavCell* volume : _Cells) {
      if (!volume->IsAlive()) continue;
      const TopoDS_Solid& solid = TopoDS::Solid(volume->GetKernel().shape);
      TopoDS_Shape outer;
      for (TopoDS_Iterator each(solid); each.More(); each.Next()) {
        if (each.Value().ShapeType() != TopAbs_SHELL) continue;
        if (outer.IsNull())
          outer = each.Value();
        else {
          // A single shell is the outer one without asking; the classifier is needed only once a
          // second appears.
          outer = BRepClass3d::OuterShell(solid);
          break;
        }
      }
      for (TopoDS_Iterator each(solid); each.More(); each.Next()) {
        if (each.Value().ShapeType() != TopAbs_SHELL) continue;
        ZavDomain* shell = factory.Create<ZavDomain>(ZavTypeId_Shell);
        // The iterators combine orientations on the way down, so the side of a face includes that
        // of its shell.
        for (TopoDS_Iterator face(each.Value()); face.More(); face.Next())
          shell->AddCell(factory.CellOf(face.Value()), ZavSideOf(face.Value().Orientation()));
        (each.Value().IsSame(outer) ? _Shells : voids).Append(shell);
      }
    }
    // Must run before the voids are appended, while _Shells holds outer shells only. Two outer
    // shells and one void give 1, 1, -1.
    _ShellSides.assign(_Shells.Size(), 1);
    _ShellSides.resize(_Shells.Size() + voids.Size(), -1);
    _Shells.Append(voids);
  }
  shells.Append(_Shells);
  if (sides) sides->insert(sides->end(), _ShellSides.begin(), _ShellSides.end());
}

ZavMathBox ZavDomain::GetBoundingBox() const {
  ZavMathBox box;
  for (const ZavCell* cell : _Cells) box.AddInside(cell->GetBoundingBox());
  return box;
}

void ZavDomain::AddCell(ZavCell* cell, short orientation) {
  if (!cell) return;
  if (const int place = Find(cell); place >= 0) {
    if (_Orientations[place] != orientation) _Orientations[place] = 2;
    return;
  }
  // The size before the append is the new cell's place from 0, so this has to come first: the 18th
  // cell gets place 17.
  if (!_Places.empty()) _Places.emplace(cell, _Cells.Size());
  _Cells.Append(cell);
  _Orientations.push_back(orientation);
}
