#pragma once
#include <memory>

#include "ZavBody.h"

// Finds where edges and faces of one body lie on another one, for bodies that know nothing of each other.
//
//   const auto mapping = ZavCreateBodiesMapping(from, to);
//   mapping->GetImages(face, images);
class ZavBodiesMapping {
 public:
  ZavBodiesMapping(const ZavBody* from, const ZavBody* to) : _From(from), _To(to) {}

  void SetTolerance(double tolerance) { _Tolerance = tolerance; }  // default 0.0015
  // Only these cells of the second body are looked at. Default: all.
  void SetTargets(const ZavListPtrZavCell& targets) { _Targets = targets; }

  // Cells on which a point inside the cell lies. None for a cell that the first body does not hold.
  void GetImages(ZavCell* cell, ZavListPtrZavCell& images) const;
  // The same, or the nearest ones when there are none; of straight edges and flat faces only parallel ones, and of
  // these rather those that have the solid on the same side.
  void GetNearestImages(ZavCell* cell, ZavListPtrZavCell& images) const;

 private:
  void Find(ZavCell* cell, ZavListPtrZavCell& there, ZavListPtrZavCell& nearest) const;

  const ZavBody *_From, *_To;
  ZavListPtrZavCell _Targets;
  double _Tolerance = 0.0015;
};

// Null when a body is missing.
std::unique_ptr<ZavBodiesMapping> ZavCreateBodiesMapping(const ZavBody* from, const ZavBody* to);
