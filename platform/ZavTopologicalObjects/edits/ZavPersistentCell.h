#pragma once
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "ZavBody.h"
#include "ZavHoxJournalList.h"

class ZavPersistentCellInfra;

using ZavListPtrZavPersistentBody = ZavListPtr<class ZavPersistentBody>;
using ZavListPtrZavPersistentCell = ZavListPtr<class ZavPersistentCell>;
using ZavListPtrZavPersistentFace = ZavListPtr<class ZavPersistentFace>;
using ZavListPtrZavPersistentEdge = ZavListPtr<class ZavPersistentEdge>;
using ZavListPtrZavPersistentVertex = ZavListPtr<class ZavPersistentVertex>;

// The identity of a face, edge or vertex over a sequence of bodies. In each body it is represented by no cell (it is
// gone or not there yet), by one, or by several (it was split). Compared by address; owned by the infrastructure, which
// is also the one to ask for representations and relations.
class ZavPersistentCell {
 public:
  virtual ~ZavPersistentCell() = default;
  ZavPersistentCell(const ZavPersistentCell&) = delete;
  ZavPersistentCell& operator=(const ZavPersistentCell&) = delete;

  int GetDimension() const { return _Dimension; }
  unsigned long GetTag() const { return _Tag; }
  // Made by merging several cells into one.
  bool IsAUnionPersistentCell() const;
  bool HasOnlyRepresentationInTheBody(const ZavPersistentBody* body) const { return _Body == body; }

 protected:
  ZavPersistentCell(int dimension, unsigned long tag, ZavPersistentBody* body, ZavCell* cell)
      : _Dimension(dimension), _Tag(tag), _Body(body), _Cell(cell) {}

 private:
  friend class ZavPersistentCellInfra;
  int _Dimension;
  unsigned long _Tag;
  // Where it was born: the oldest body that knows it, and the cell that it was there. All else follows from the
  // journals.
  ZavPersistentBody* _Body;
  ZavCell* _Cell;
};

#define ZAV_PERSISTENT_CELL(Name, Dimension)                                       \
  class ZavPersistent##Name : public ZavPersistentCell {                           \
   public:                                                                         \
    ZavPersistent##Name(unsigned long tag, ZavPersistentBody* body, ZavCell* cell) \
        : ZavPersistentCell(Dimension, tag, body, cell) {}                         \
  }
ZAV_PERSISTENT_CELL(Vertex, 0);
ZAV_PERSISTENT_CELL(Edge, 1);
ZAV_PERSISTENT_CELL(Face, 2);
ZAV_PERSISTENT_CELL(Volume, 3);
#undef ZAV_PERSISTENT_CELL

// The identity of a body in an infrastructure. Two persistent bodies never share one, also when they stand for one
// body.
class ZavPersistentBody {
 public:
  ZavPersistentBody(ZavPersistentCellInfra* infra, ZavBody* body, unsigned long tag)
      : _Infra(infra), _Body(body), _Tag(tag) {}

  ZavBody* GetBody() const { return _Body; }  // null once it was removed
  ZavPersistentCellInfra* GetInfra() const { return _Infra; }
  unsigned long GetTag() const { return _Tag; }
  // Also of a removed body.
  bool Contains(const ZavCell* cell) const;
  // Persistent cells of its cells; dimension -1 gives all.
  void GetAllCells(int dimension, ZavListPtrZavPersistentCell& cells) const;
  void GetAllFaces(ZavListPtrZavPersistentFace& faces) const;
  // Those of the list that have a representation here.
  void ComputeIntersectionListWithAllCells(const ZavListPtrZavPersistentCell& cells,
                                           ZavListPtrZavPersistentCell& common) const;

 private:
  friend class ZavPersistentCell;
  friend class ZavPersistentCellInfra;
  // One entry of the journal that led to this body, seen from one cell.
  struct Step {
    ZavCell* cell;
    int type, info;
  };
  using Steps = std::unordered_map<const ZavCell*, std::vector<Step>>;

  ZavPersistentCellInfra* _Infra;
  ZavBody* _Body;
  unsigned long _Tag;
  std::vector<ZavPersistentBody*> _Sources;  // the bodies that it was made from
  Steps _Became;                             // by cell of a source: what it is here; an entry without cell: gone
  Steps _CameFrom;                           // by cell of this body
  std::unordered_set<const ZavCell*> _CellsOfRemovedBody;
  std::unordered_map<const ZavCell*, std::vector<int>> _Types;  // given by hand, see GetAllChildrenWithTypes
};
