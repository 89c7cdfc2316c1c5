#pragma once
#include <memory>
#include <vector>

#include "ZavBody.h"
#include "ZavError.h"
#include "ZavMathTransformation.h"
#include "ZavTopData.h"

// What would need constraints to be solved; names the cells at which it would.
class ZavVariationalError : public ZavHoxInputError {
 public:
  ZavVariationalError(const std::string& reason, const ZavListPtrZavCell& cells)
      : ZavHoxInputError("TopOpIntNotImplemented"), _Cells(cells) {
    AddParameter(reason);
  }
  ZAV_ERROR_KIND(ZavVariationalError, ZavHoxInputError)
  const ZavListPtrZavCell& GetCells() const { return _Cells; }

 private:
  ZavListPtrZavCell _Cells;
};

// Tells what moves along when some cells of a body move. It answers the moves that it was given, and the round faces
// that continue a moved face smoothly and would be torn off it. It solves no constraints: where a flat face would have
// to turn or to follow from afar, or a cell that is to stay would have to move, it refuses.
//
//   const auto manager = ZavCreateVariationalManager(&factory, &data);
//   manager->SetFirstGeometriesToMove({face}, body, up);
//   if (manager->Run() == 0) for (const auto& group : manager->GetFinalGeometriesToMove()) ...
class ZavVariationalManager {
 public:
  struct Group {
    ZavListPtrZavCell cells;
    ZavBody* body;
    ZavMathTransformation move;
  };

  // Each call adds a group, which goes its own way.
  void SetFirstGeometriesToMove(const ZavListPtrZavCell& cells, ZavBody* body, const ZavMathTransformation& move);
  // With `ifPossible` they may follow all the same.
  void SetGeometriesToFix(const ZavListPtrZavCell& cells, bool ifPossible);

  int Run();                                                            // 0 on success
  const ZavVariationalError* GetError() const { return _Error.get(); }  // null then
  // The groups as they were given, with what follows them.
  const std::vector<Group>& GetFinalGeometriesToMove() const { return _Final; }

 private:
  void Follow(Group& group) const;
  bool IsGiven(const ZavCell* cell) const;

  std::vector<Group> _First, _Final;
  ZavListPtrZavCell _Fixed;
  bool _FixOnlyIfPossible = false;
  std::unique_ptr<ZavVariationalError> _Error;
};

// Null without factory or data.
std::unique_ptr<ZavVariationalManager> ZavCreateVariationalManager(ZavGeoFactory* factory, const ZavTopData* data);
