#pragma once
#include "ZavBody.h"

#include <unordered_map>
#include <vector>

class ZavPersistentCellInfra;

using ZavListPtrZavPersistentBody = ZavListPtr<class ZavPersistentBody>;
using ZavListPtrZavPersistentCell = ZavListPtr<class ZavPersistentCell>;
using ZavListPtrZavPersistentFace = ZavListPtr<class ZavPersistentFace>;
using ZavListPtrZavPersistentEdge = ZavListPtr<class ZavPersistentEdge>;
using ZavListPtrZavPersistentVertex = ZavListPtr<class ZavPersistentVertex>;

// How a persistent cell came out of another: as what replaces it, or as something new that grew out of it.
enum class ZavPersistentLink { Modification, Creation };

// The identity of a face, edge or vertex over a sequence of bodies. In each body it is represented by no cell (it is gone or not
// there yet), by one, or by several (it was split). Owned by the infrastructure; compared by address.
class ZavPersistentCell {
 public:
  struct Relation {
    ZavPersistentCell* cell;
    ZavPersistentLink link;
    int info;  // number of the creation: instance of a pattern, rank; INT32_MIN when none
  };

  explicit ZavPersistentCell(int dimension, unsigned long tag) : _Dimension(dimension), _Tag(tag) {}
  virtual ~ZavPersistentCell() = default;

  int GetDimension() const { return _Dimension; }
  unsigned long GetTag() const { return _Tag; }
  const std::vector<Relation>& GetParents() const { return _Parents; }
  const std::vector<Relation>& GetChildren() const { return _Children; }
  // Made by merging several cells into one.
  bool IsAUnionPersistentCell() const;
  const ZavListPtrZavCell& GetRepresentation(const ZavPersistentBody* body) const;
  bool HasOnlyRepresentationInTheBody(const ZavPersistentBody* body) const;

 private:
  friend class ZavPersistentCellInfra;
  int _Dimension;
  unsigned long _Tag;
  std::vector<Relation> _Parents, _Children;
  std::unordered_map<const ZavPersistentBody*, ZavListPtrZavCell> _Representations;
  std::unordered_map<const ZavPersistentBody*, std::vector<int>> _Types;  // one for each representation
};

class ZavPersistentFace : public ZavPersistentCell {
 public:
  explicit ZavPersistentFace(unsigned long tag) : ZavPersistentCell(2, tag) {}
};
class ZavPersistentEdge : public ZavPersistentCell {
 public:
  explicit ZavPersistentEdge(unsigned long tag) : ZavPersistentCell(1, tag) {}
};
class ZavPersistentVertex : public ZavPersistentCell {
 public:
  explicit ZavPersistentVertex(unsigned long tag) : ZavPersistentCell(0, tag) {}
};

// The identity of a body in an infrastructure. Two persistent bodies never share one, also when they stand for one body.
class ZavPersistentBody {
 public:
  ZavPersistentBody(ZavPersistentCellInfra* infra, ZavBody* body, unsigned long tag)
      : _Infra(infra), _Body(body), _Tag(tag) {}

  ZavBody* GetBody() const { return _Body; }  // null once it was removed
  unsigned long GetTag() const { return _Tag; }
  // Persistent cells with a representation here; dimension -1 gives all. Faces have one always, edges and vertices once
  // somebody asked for it.
  void GetAllCells(int dimension, ZavListPtrZavPersistentCell& cells) const;
  void GetAllFaces(ZavListPtrZavPersistentFace& faces) const;
  void ComputeIntersectionListWithAllCells(const ZavListPtrZavPersistentCell& cells,
                                           ZavListPtrZavPersistentCell& common) const;

 private:
  friend class ZavPersistentCellInfra;
  ZavPersistentCellInfra* _Infra;
  ZavBody* _Body;
  unsigned long _Tag;
  std::unordered_map<const ZavCell*, ZavListPtrZavPersistentCell> _PersistentCells;
};
