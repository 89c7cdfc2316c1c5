#pragma once
#include <unordered_map>
#include <vector>

#include "ZavCell.h"

using ZavListPtrZavDomain = ZavListPtr<class ZavDomain>;

// A connected part of a body: a lump of volumes that share faces, a shell, a wire or a single vertex. Keeps the cells
// of its own dimension in order, each with the side on which it is used.
class ZavDomain : public ZavGeometry {
 public:
  static constexpr int TypeId = ZavTypeId_Domain;

  ZavDomain(ZavGeoFactory* factory, unsigned long tag, int type);
  int GetType() const override { return _Type; }
  int GetDimension() const;  // 0 vertex, 1 wire, 2 shell, 3 lump
  bool IsLump() const { return GetDimension() == 3; }
  bool IsShell() const { return GetDimension() == 2; }
  bool IsWire() const { return GetDimension() == 1; }

  int GetNbCells() const { return _Cells.Size(); }
  ZavCell* GetCell(int i) const { return _Cells[i]; }  // from 1
  // Cells of one dimension, each once; without dimension all of them.
  void GetCells(ZavListPtrZavCell& cells, int dimension = -1) const;
  bool Contains(const ZavCell* cell) const;
  // 1 or -1; 2 when the cell is used on both sides; 0 when it is not in the domain. A face used with 1 has its own
  // normal towards the material.
  short GetOrientation(const ZavCell* cell) const;

  // A shell without free edge, a wire without free end.
  bool IsClosed() const;
  // Ends of an open wire, in its sense; null for a closed one.
  void GetExtremities(ZavVertex*& start, ZavVertex*& end) const;
  // Shells that bound the volumes of a lump: outer ones first, then voids; with 1 for outer and -1 for void.
  void GetShells(ZavListPtrZavDomain& shells, std::vector<int>* sides = nullptr) const;
  ZavMathBox GetBoundingBox() const;

  // Building by hand; only while no completed body holds the domain.
  void AddCell(ZavCell* cell, short orientation = 1);

 private:
  friend class ZavBody;
  int Find(const ZavCell* cell) const;  // its place from 0, -1 when absent

  int _Type;
  int _Uses = 0;  // bodies that hold the domain
  ZavListPtrZavCell _Cells;
  std::vector<short> _Orientations;
  mutable std::unordered_map<const ZavCell*, int> _Places;  // filled by the first search in a large domain
  mutable ZavListPtrZavDomain _Shells;
  mutable std::vector<int> _ShellSides;
};

using ZavLump = ZavDomain;
using ZavShell = ZavDomain;
using ZavWire = ZavDomain;
