/*
 * Answers questions about a body from lists of its cells, one per dimension, that are read from
 * its kernel shape. TakeCells walks the shape, gathers the cells and numbers them through all
 * dimensions; PlaceOf finds such a number again, and GetNeighbourhood builds on it, at the first
 * question, a table of what lies around each cell. Bodies share cells and domains, so both carry
 * counts of their uses, which Discard gives back. After domains were added or removed, Completed
 * has to run before the shape and the lists follow.
 */
#include "ZavBody.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <BinTools.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <numeric>
#include <ostream>
#include <streambuf>

#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellKernel.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavLiveBody.h"
#include "ZavMathKernel.h"
#include "ZavMathOBB.h"

namespace {

// The cells that bound a cell directly, as often as the kernel names them. A body that has the cell has these, too:
// they are known as long as one does.
const std::vector<ZavCell*>& BorderOf(ZavCell& cell) {
  ZavCell::Kernel& own = cell.GetKernel();
  // A cell that is in no use builds its list anew at each call, as nothing vouches for the old
  // one.
  if (own.uses > 0 && !own.border.empty()) return own.border;
  own.border.clear();
  auto& factory = cell.GetFactory()->GetKernel();
  const auto append = [&](const TopoDS_Shape& shape) {
    for (TopoDS_Iterator each(shape, false, false); each.More(); each.Next())
      if (ZavCell* border = factory.CellOf(each.Value())) own.border.push_back(border);
  };
  if (!cell.IsAlive()) return own.border;
  if (cell.GetDimension() < 2) append(own.shape);
  // Faces hold wires and solids hold shells, neither of which is a cell, so this goes one level
  // deeper. An edge that a wire runs through twice is listed twice.
  if (cell.GetDimension() >= 2)
    for (TopoDS_Iterator each(own.shape, false, false); each.More(); each.Next()) append(each.Value());
  return own.border;
}

// Gathers cells in the order in which a walk meets them.
void CollectCells(ZavCell& cell, unsigned long mark, std::vector<ZavCell*> (&cells)[4]) {
  if (cell.GetKernel().mark == mark) return;
  // The Reporter in ZavBodyKernel.cpp overwrites mark later on; taken is kept apart because
  // PlaceOf needs it to tell which body numbered the cell last.
  cell.GetKernel().mark = cell.GetKernel().taken = mark;
  cells[cell.GetDimension()].push_back(&cell);
  // The faces of a volume are left to the walk over its shape, which knows how the solid orients
  // them.
  if (cell.GetDimension() == 3) return;
  for (ZavCell* border : BorderOf(cell)) CollectCells(*border, mark, cells);
}

// Walks the containers of a shape down to its cells. Orientation is passed on from level to level,
// so a forward face in a reversed shell is noted with the side of a reversed one.
void CollectCells(ZavGeoFactory::Kernel& factory, const TopoDS_Shape& shape, unsigned long mark, bool inSolid,
                  std::vector<ZavCell*> (&cells)[4]) {
  const bool isCell = shape.ShapeType() != TopAbs_WIRE && shape.ShapeType() != TopAbs_SHELL;
  if (ZavCell* cell = isCell ? factory.CellOf(shape) : nullptr) {
    if (inSolid && shape.ShapeType() == TopAbs_FACE) cell->GetKernel().side = ZavSideOf(shape.Orientation());
    CollectCells(*cell, mark, cells);
  }
  // A solid is a cell, too, but has to be gone through for its faces; below a face the overload
  // above has done the rest.
  if (isCell && shape.ShapeType() >= TopAbs_FACE) return;
  for (TopoDS_Iterator each(shape, true, false); each.More(); each.Next())
    CollectCells(factory, each.Value(), mark, inSolid || shape.ShapeType() == TopAbs_SOLID, cells);
}

}  // namespace

static void AddWithOrientation(BRep_Builder& builder, TopoDS_Shape& parent, const ZavCell* cell,
                               TopAbs_Orientation orientation) {
  builder.Add(parent, cell->GetKernel().shape.Oriented(orientation));
}

// Builds the kernel shape of one domain. Shells and wires are asked for first, so a shell of one
// face still comes as a shell; otherwise a single cell gives its own shape.
TopoDS_Shape ZavShapeOf(const ZavDomain& domain) {
  BRep_Builder builder;
  // Shells and wires count opposite ways: a face used with -1 is forward in its shell, an edge
  // used with 1 is forward in its wire. The caller passes the value that means forward; 2 becomes
  // internal in both.
  const auto orientationOf = [&](int i, short forward) {
    const short used = domain.GetOrientation(domain.GetCell(i));
    return used == 2 ? TopAbs_INTERNAL : used == forward ? TopAbs_FORWARD : TopAbs_REVERSED;
  };
  if (domain.IsShell()) {
    TopoDS_Shell shell;
    builder.MakeShell(shell);
    for (int i = 1; i <= domain.GetNbCells(); ++i)
      AddWithOrientation(builder, shell, domain.GetCell(i), orientationOf(i, ZavSideOf(TopAbs_FORWARD)));
    shell.Closed(BRep_Tool::IsClosed(shell));
    return shell;
  }
  if (domain.IsWire()) {
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (int i = 1; i <= domain.GetNbCells(); ++i)
      AddWithOrientation(builder, wire, domain.GetCell(i), orientationOf(i, 1));
    wire.Closed(BRep_Tool::IsClosed(wire));
    return wire;
  }
  if (domain.GetNbCells() == 1) return domain.GetCell(1)->GetKernel().shape;
  TopoDS_Compound compound;
  builder.MakeCompound(compound);
  for (int i = 1; i <= domain.GetNbCells(); ++i)
    AddWithOrientation(builder, compound, domain.GetCell(i), TopAbs_FORWARD);
  return compound;
}

ZavBody::ZavBody(ZavGeoFactory* factory, unsigned long tag, const std::string& name)
    : ZavGeometry(factory, tag), _Name(name), _Kernel(std::make_unique<Kernel>()) {}
ZavBody::~ZavBody() = default;

void ZavBody::SetLiveBody(std::unique_ptr<ZavLiveBody> liveBody) {
  _LiveBody = std::move(liveBody);
}

// Gives the body up; a second call does nothing. With cells, each cell is released and each domain
// loses one use, and a domain is unregistered and emptied when that was its last. Without cells,
// the counts stay as they are.
void ZavBody::Discard(bool withCells) {
  if (_Kernel->discarded) return;
  _LiveBody.reset();
  if (withCells) {
    auto& factory = GetFactory()->GetKernel();
    for (auto& cells : _Kernel->cells)
      for (ZavCell* cell : cells) factory.Release(*cell);
    for (ZavDomain* domain : _Domains) {
      if (--domain->_Uses > 0) continue;
      factory.Unregister(domain->GetTag());
      // A shell may be a domain of a body in its own right; its own count then keeps it
      // registered.
      for (const ZavDomain* shell : domain->_Shells)
        if (shell->_Uses == 0) factory.Unregister(shell->GetTag());
      domain->_Shells.RemoveAll();
      domain->_Cells.RemoveAll();
      domain->_Orientations.clear();
      domain->_Places.clear();
    }
  }
  _Domains.RemoveAll();
  *_Kernel = Kernel();
  // Set after the reset, which would wipe it.
  _Kernel->discarded = true;
}

// Needs the kernel shape to be set. It takes up uses of the new cells but leaves releasing the old
// ones to the caller. Places run from vertices to volumes: a block has its 8 vertices at 0 to 7,
// its 12 edges at 8 to 19, its 6 faces at 20 to 25 and its volume at 26.
void ZavBody::TakeCells() {
  auto& factory = GetFactory()->GetKernel();
  for (auto& cells : _Kernel->cells) cells.clear();
  _Kernel->neighbourhood.reset(), _Kernel->places.clear();
  _Kernel->taken = factory.NextMark();
  if (!_Kernel->shape.IsNull()) CollectCells(factory, _Kernel->shape, _Kernel->taken, false, _Kernel->cells);
  int place = 0;
  for (const auto& cells : _Kernel->cells)
    for (ZavCell* cell : cells) factory.Use(*cell), cell->GetKernel().place = place++;
}

void ZavBody::GetAllCells(int dimension, ZavListPtrZavCell& cells) const {
  for (int i = 3; i >= 0; --i)
    if (dimension == i || dimension == -1)
      for (ZavCell* cell : _Kernel->cells[i]) cells.Append(cell);
}

void ZavBody::GetAllFaces(ZavListPtrZavFace& faces) const {
  for (ZavCell* cell : _Kernel->cells[2]) faces.Append(static_cast<ZavFace*>(cell));
}

void ZavBody::GetAllEdges(ZavListPtrZavEdge& edges) const {
  for (ZavCell* cell : _Kernel->cells[1]) edges.Append(static_cast<ZavEdge*>(cell));
}

void ZavBody::GetAllVertices(ZavListPtrZavVertex& vertices) const {
  for (ZavCell* cell : _Kernel->cells[0]) vertices.Append(static_cast<ZavVertex*>(cell));
}

int ZavBody::GetNbCells(int dimension) const {
  int count = 0;
  for (int i = 0; i < 4; ++i)
    if (dimension == i || dimension == -1) count += static_cast<int>(_Kernel->cells[i].size());
  return count;
}

// Most questions are about the newest body that has the cell.
int ZavBody::Kernel::PlaceOf(const ZavCell& cell) {
  // This relies on marks that grow. A cell last taken before this body was is not in it, and one
  // taken last by this body has its place at hand; only a cell that was taken again since needs
  // the map. The test for 0 keeps a body that never took cells from claiming cells that were never
  // taken.
  const ZavCell::Kernel& own = cell.GetKernel();
  if (own.taken <= taken) return own.taken == taken && taken != 0 ? own.place : -1;
  // Runs in the same order as TakeCells, so both give the same numbers.
  if (places.empty())
    for (const auto& ofDimension : cells)
      for (const ZavCell* each : ofDimension) places.emplace(each, static_cast<int>(places.size()));
  const auto place = places.find(&cell);
  return place == places.end() ? -1 : place->second;
}

// The cells around place p stand in around from begin[p] up to, but not including, begin[p + 1].
// Three places with 2, 0 and 3 cells around them give begin 0, 2, 2, 5.
const ZavBody::Neighbourhood& ZavBody::GetNeighbourhood() const {
  auto& known = _Kernel->neighbourhood;
  if (known) return *known;
  known = std::make_unique<Neighbourhood>();
  const auto& cells = _Kernel->cells;
  const size_t count = cells[0].size() + cells[1].size() + cells[2].size() + cells[3].size();
  std::vector<std::pair<int, ZavCell*>> pairs;
  std::vector<const ZavCell*> last(count);
  for (int dimension = 1; dimension <= 3; ++dimension)
    for (ZavCell* cell : cells[dimension])
      for (const ZavCell* border : BorderOf(*cell)) {
        // A border that one cell names twice, like the edge of a seam, comes up again before the
        // next cell does, so remembering the last cell is enough to enter it once.
        const int place = _Kernel->PlaceOf(*border);
        if (last[place] != cell) pairs.emplace_back(place, cell);
        last[place] = cell;
      }
  known->begin.resize(count + 1);
  for (const auto& pair : pairs) ++known->begin[pair.first + 1];
  std::partial_sum(known->begin.begin(), known->begin.end(), known->begin.begin());
  known->around.resize(pairs.size());
  std::vector<int> next(known->begin.begin(), known->begin.end() - 1);
  for (const auto& pair : pairs) known->around[next[pair.first]++] = pair.second;
  return *known;
}

// Appends nothing for null or for a cell that the body does not have. The cast holds because the
// table gives cells of the next dimension: faces for an edge, edges for a vertex.
template <class T>
void ZavBody::AppendAround(const ZavCell* cell, ZavListPtr<T>& cells) const {
  const Neighbourhood& neighbourhood = GetNeighbourhood();
  const int place = cell ? _Kernel->PlaceOf(*cell) : -1;
  if (place < 0) return;
  for (int i = neighbourhood.begin[place]; i < neighbourhood.begin[place + 1]; ++i)
    cells.Append(static_cast<T*>(neighbourhood.around[i]));
}

bool ZavBody::Contains(const ZavCell* cell) const {
  return cell && _Kernel->PlaceOf(*cell) >= 0;
}
void ZavBody::GetBoundedCells(const ZavCell* cell, ZavListPtrZavCell& cells) const {
  AppendAround(cell, cells);
}
void ZavBody::GetBnddFaces(const ZavEdge* edge, ZavListPtrZavFace& faces) const {
  AppendAround(edge, faces);
}
void ZavBody::GetEdgesAround(const ZavVertex* vertex, ZavListPtrZavEdge& edges) const {
  AppendAround(vertex, edges);
}

// Where more than two faces meet, the first other one in the order of the body is taken. A seam
// lists its face once and so gives null if no other face is there.
ZavFace* ZavBody::GetAdjacentFace(const ZavFace* face, const ZavEdge* edge) const {
  ZavListPtrZavFace faces;
  GetBnddFaces(edge, faces);
  for (ZavFace* each : faces)
    if (each != face) return each;
  return nullptr;
}

void ZavBody::SplitIntoConnectedSets(const ZavListPtrZavCell& cells, ZavListPtrZavCell& grouped,
                                     std::vector<int>& sizes) {
  for (const std::vector<int>& set : ConnectedSets(cells)) {
    for (const int i : set) grouped.Append(cells[i + 1]);
    sizes.push_back(static_cast<int>(set.size()));
  }
}

// Joins each cell with the first one that was met at the same border. If of four faces 0 and 2
// share an edge, and 1 and 3 another, the roots become 0, 1, 0, 1 and the sets {0, 2} and {1, 3}.
// Vertices have no borders and stay alone.
std::vector<std::vector<int>> ZavBody::ConnectedSets(const ZavListPtrZavCell& cells) {
  std::vector<int> parent(cells.Size());
  std::iota(parent.begin(), parent.end(), 0);
  const auto root = [&](int i) {
    while (parent[i] != i) i = parent[i] = parent[parent[i]];
    return i;
  };
  std::unordered_map<const ZavCell*, int> firstAt;
  for (int i = 0; i < cells.Size(); ++i)
    for (const ZavCell* border : BorderOf(*cells[i + 1])) {
      const int other = root(firstAt.emplace(border, i).first->second), own = root(i);
      parent[std::max(other, own)] = std::min(other, own);
    }
  std::vector<std::vector<int>> sets;
  std::vector<int> setOf(cells.Size(), -1);
  for (int i = 0; i < cells.Size(); ++i) {
    int& set = setOf[root(i)];
    if (set < 0) {
      set = static_cast<int>(sets.size());
      sets.emplace_back();
    }
    sets[set].push_back(i);
  }
  return sets;
}

void ZavBody::GetDomains(int lowDimension, int highDimension, ZavListPtrZavDomain& domains) const {
  for (ZavDomain* domain : _Domains)
    if (domain->GetDimension() >= lowDimension && domain->GetDimension() <= highDimension) domains.Append(domain);
}

int ZavBody::GetHighestDimension() const {
  int highest = -1;
  for (const ZavDomain* domain : _Domains) highest = std::max(highest, domain->GetDimension());
  return highest;
}

int ZavBody::GetLowestDimension() const {
  int lowest = 4;
  for (const ZavDomain* domain : _Domains) lowest = std::min(lowest, domain->GetDimension());
  return lowest == 4 ? -1 : lowest;
}

// The limit of 3 - dimension allows an edge 2 faces and a face 1 volume, so an edge with 3 faces
// or a face between two volumes gives true. The places start behind the vertices and run on from
// edges into faces.
bool ZavBody::IsNonManifold() const {
  const std::vector<int>& begin = GetNeighbourhood().begin;
  size_t place = _Kernel->cells[0].size();
  for (const int dimension : {1, 2})
    for (const size_t end = place + _Kernel->cells[dimension].size(); place < end; ++place)
      if (begin[place + 1] - begin[place] > 3 - dimension) return true;
  return false;
}

// Asks each domain, first as a shell itself and then through the shells it holds; the first that
// contains the cell wins. Without one the orientation stays 0.
ZavShell* ZavBody::GetShell(const ZavCell* cell, short* orientation) const {
  if (orientation) *orientation = 0;
  for (ZavDomain* domain : _Domains) {
    ZavListPtrZavDomain shells;
    if (domain->IsShell()) shells.Append(domain);
    domain->GetShells(shells);
    for (ZavDomain* shell : shells) {
      if (!shell->Contains(cell)) continue;
      if (orientation) *orientation = shell->GetOrientation(cell);
      return shell;
    }
  }
  return nullptr;
}

bool ZavBody::GetOutwardNormal(const ZavFace* face, const ZavSurParam& at, ZavMathVector& normal) const {
  if (!face || !face->EvalNormal(at, normal)) return false;
  short orientation;
  GetShell(face, &orientation);
  // A face in no shell, or with material on both sides, keeps its own normal.
  if (orientation == 1) normal = normal * -1.0;
  return true;
}

double ZavBody::GetVolume() const {
  double volume = 0;
  for (const ZavCell* cell : _Kernel->cells[3]) volume += static_cast<const ZavVolume*>(cell)->GetVolume();
  return volume;
}

long ZavBody::GetStreamSize() const {
  // Counts bytes without storing them. It has no buffer, so what is written arrives in overflow or
  // xsputn, and seekoff answers with the count so far when the writer asks for its position.
  class Counter : public std::streambuf {
   public:
    long size = 0;
    int overflow(int character) override { return ++size, character; }
    std::streamsize xsputn(const char*, std::streamsize count) override { return size += count, count; }
    std::streampos seekoff(std::streamoff, std::ios::seekdir, std::ios::openmode) override { return size; }
  } counter;
  std::ostream stream(&counter);
  BinTools::Write(_Kernel->shape, stream);
  return counter.size;
}

double ZavBody::GetArea() const {
  double area = 0;
  for (const ZavCell* cell : _Kernel->cells[2]) area += static_cast<const ZavFace*>(cell)->GetArea();
  return area;
}

ZavMathBox ZavBody::GetBoundingBox() const {
  if (_Kernel->shape.IsNull()) return ZavMathBox();
  // Free edges and points lie in no face, so a single such domain sends the whole shape to the
  // kernel.
  const auto hasFaces = [](const ZavDomain* domain) { return domain->GetDimension() >= 2; };
  if (!std::all_of(_Domains.begin(), _Domains.end(), hasFaces)) return FromKernel(BoxOf(_Kernel->shape));
  ZavMathBox box;  // the boxes of most faces are known from other bodies
  for (const ZavCell* face : _Kernel->cells[2]) box.AddInside(face->GetBoundingBox());
  return box;
}

ZavMathOBB ZavBody::GetOrientedBox() const {
  ZavMathOBB box;
  gp_Pnt corners[8];
  if (_Kernel->shape.IsNull() || !OrientedBoxOf(_Kernel->shape).GetVertex(corners)) return box;
  ZavListValZavMathPoint points;
  for (const gp_Pnt& corner : corners) points.Append(FromKernel(corner));
  box.DefineElements(points);
  return box;
}

int ZavBody::Locate(const ZavMathPoint& point) const {
  // The smallest answer wins: inside one volume (-1) beats the border of another (0), and 1
  // remains for a body without volumes.
  int where = 1;
  for (const ZavCell* volume : _Kernel->cells[3])
    where = std::min(where, LocateInSolid(volume->GetKernel().shape, KernelPoint(point)));
  return where;
}

void ZavBody::AddDomain(ZavDomain* domain) {
  if (!domain || _Domains.Locate(domain)) return;
  ++domain->_Uses;
  _Domains.Append(domain);
  _Kernel->completed = false;
}

void ZavBody::RemoveDomain(ZavDomain* domain) {
  if (!_Domains.Locate(domain)) return;
  --domain->_Uses;
  _Domains.Remove(domain);
  _Kernel->completed = false;
}

ZavDomain* ZavBody::CreateDomain(int dimension) {
  static constexpr int types[] = {ZavTypeId_VertexDomain, ZavTypeId_Wire, ZavTypeId_Shell, ZavTypeId_Lump};
  ZavDomain* domain = GetFactory()->GetKernel().Create<ZavDomain>(types[std::clamp(dimension, 0, 3)]);
  AddDomain(domain);
  return domain;
}

void ZavBody::Completed(int, const std::string&) {
  if (_Kernel->completed) return;
  std::vector<ZavCell*> before;
  for (const auto& cells : _Kernel->cells) before.insert(before.end(), cells.begin(), cells.end());
  if (_Domains.Size() == 1) {
    _Kernel->shape = ZavShapeOf(*_Domains[1]);
  } else {
    BRep_Builder builder;
    TopoDS_Compound compound;
    builder.MakeCompound(compound);
    for (const ZavDomain* domain : _Domains) builder.Add(compound, ZavShapeOf(*domain));
    _Kernel->shape = compound;
  }
  TakeCells();
  // Released only after TakeCells has taken up its uses, so a cell that is in both the old and the
  // new shape never falls to no use in between.
  for (ZavCell* cell : before) GetFactory()->GetKernel().Release(*cell);
  _Kernel->completed = true;
}

bool ZavBody::IsCompleted() const {
  return _Kernel->completed;
}
