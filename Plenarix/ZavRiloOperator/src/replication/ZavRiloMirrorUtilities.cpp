/*
 * Finds, for cells of a set of bodies, the cells that lie opposite them across a plane. Each body
 * added has its cells filed by dimension and sorted by a single number taken from their position,
 * so FindAlike compares only a few candidates closely. Where no single cell matches, GetImages
 * turns to MirroredWholes, which is built on first need and dropped whenever the bodies change.
 * The public queries differ mainly in which of these two they accept and in what they do with
 * cells that have no image.
 */
#include "ZavRiloMirrorUtilities.h"

#include <algorithm>

#include "MirroredWholes.h"
#include "ZavGeoFactory.h"
#include "ZavHashTable.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathTransformation.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavSurface.h"
#include "ZavWumBaseServices.h"

namespace {

// Vertices first: they tell most cells apart and cost little.
bool IsImage(const ZavCell* cell, const ZavCell* candidate, const ZavMathTransformation& mirror, double tolerance) {
  const auto isAt = [&](const ZavMathPoint& from, const ZavMathPoint& to) {
    return (mirror * from).DistanceTo(to) <= tolerance;
  };
  const auto verticesOf = [](const ZavCell* of) {
    ZavListPtrZavCell vertices;
    of->GetCells(0, vertices);
    return vertices;
  };
  if (cell->GetDimension() == 0)
    return isAt(static_cast<const ZavVertex*>(cell)->GetPoint(), static_cast<const ZavVertex*>(candidate)->GetPoint());
  // For edges, faces and volumes the vertices are compared by calling this function again with
  // dimension 0. The counts must agree and each vertex needs a partner, in whatever order they are
  // listed.
  const ZavListPtrZavCell ends = verticesOf(cell), others = verticesOf(candidate);
  const auto hasImage = [&](const ZavCell* end) {
    return std::any_of(others.begin(), others.end(),
                       [&](const ZavCell* other) { return IsImage(end, other, mirror, tolerance); });
  };
  if (ends.Size() != others.Size() || !std::all_of(ends.begin(), ends.end(), hasImage)) return false;
  // An arc and its chord share both ends; the middle point tells them apart.
  if (cell->GetDimension() == 1)
    return isAt(static_cast<const ZavEdge*>(cell)->GetMiddlePoint(),
                static_cast<const ZavEdge*>(candidate)->GetMiddlePoint());
  if (cell->GetDimension() != 2) return true;
  const auto *face = static_cast<const ZavFace*>(cell), *other = static_cast<const ZavFace*>(candidate);
  // The allowed difference in area grows with the face: at a tolerance of 0.001 an area of 100 may
  // differ by 0.101. The inner point then rules out a face with the same vertices and area that
  // lies elsewhere.
  return std::abs(face->GetArea() - other->GetArea()) <= tolerance * (1 + face->GetArea()) &&
         other->Locate(mirror * face->GetInnerPoint()) != 1;
}

// Mirroring the mean of the vertices gives the mean of the mirrored vertices, so a cell and its
// image can be compared by this point. With no vertices the divisor is 1 and the result is the
// origin.
ZavMathPoint MiddleOf(const ZavCell* cell) {
  if (cell->GetDimension() == 0) return static_cast<const ZavVertex*>(cell)->GetPoint();
  ZavListPtrZavCell vertices;
  cell->GetCells(0, vertices);
  ZavMathVector sum;
  for (const ZavCell* vertex : vertices) sum += static_cast<const ZavVertex*>(vertex)->GetPoint() - ZavMathPoint();
  return ZavMathPoint() + sum / std::max(vertices.Size(), 1);
}

// The distance along a direction that is none of any part, so that few places share it.
double KeyOf(const ZavMathPoint& point) {
  // The direction has a length of about 1, so moving a point by some distance changes its key by
  // no more than about that distance. FindAlike relies on this for its search window. Points
  // (1,0,0) and (0,1,0) get 0.5377 and 0.2911.
  return (point - ZavMathPoint()).Dot({0.5377, 0.2911, 0.7913});
}

}  // namespace

ZavRiloMirrorUtilities::ZavRiloMirrorUtilities(const ZavListPtrZavBody& bodies) {
  for (ZavBody* body : bodies) AppendBody(body);
}

void ZavRiloMirrorUtilities::AppendBody(ZavBody* body) {
  // The first body appended becomes _Main and stays so; SetBodiesInSession keeps it while
  // replacing the others.
  if (!_Main && !_Bodies.Contains(body)) _Main = body;
  LookThrough(body);
}

void ZavRiloMirrorUtilities::LookThrough(ZavBody* body) {
  // A body already known is not filed again, which would double its entries in _Places.
  if (!body || !_Bodies.AppendIfAbsent(body)) return;
  _Tolerance = body->GetFactory()->GetResolution();
  // The wholes were joined from the earlier set of bodies and would miss the cells of this one.
  _Wholes.reset();
  ZavListPtrZavCell cells;
  body->GetAllCells(-1, cells);
  cells.RemoveDuplicates();
  for (ZavCell* cell : cells) _Places[cell->GetDimension()].push_back({KeyOf(MiddleOf(cell)), cell});
  // Entries were added at the end, so the order is restored before the next binary search. The
  // sort is stable: among equal keys, cells of bodies added earlier are tried first.
  for (auto& places : _Places)
    std::stable_sort(places.begin(), places.end(), [](const Place& a, const Place& b) { return a.key < b.key; });
}

void ZavRiloMirrorUtilities::SetBodiesInSession(const ZavListPtrZavBody& bodies) {
  // Both the bodies and the places must be cleared before _Main is looked through again; otherwise
  // it would count as known and be skipped, or its cells would be filed twice.
  _Bodies.RemoveAll();
  _Places = {};
  _Wholes.reset();
  LookThrough(_Main);
  for (ZavBody* body : bodies) LookThrough(body);
}

// --- The other side ---------------------------------------------------------------------------------------------

ZavCell* ZavRiloMirrorUtilities::GetSymmetricCell(const ZavCell* cell, const ZavMathPlane& mirror) const {
  // Faces go through the more tolerant search, which accepts a border divided differently; edges
  // and vertices need an exact counterpart.
  if (cell && cell->GetDimension() == 2) return GetSymmetricFace(static_cast<const ZavFace*>(cell), mirror);
  return FindAlike(cell, mirror);
}

ZavCell* ZavRiloMirrorUtilities::FindAlike(const ZavCell* cell, const ZavMathPlane& plane) const {
  if (!cell) return nullptr;
  const ZavMathTransformation mirror(plane);
  const std::vector<Place>& places = _Places[cell->GetDimension()];
  const double key = KeyOf(mirror * MiddleOf(cell));
  // If the vertices agree within the tolerance, so does their mean, and the key can be off by only
  // about as much; twice the tolerance leaves room for rounding. A key of 10 and a tolerance of
  // 0.001 give the window 9.998 to 10.002. A cell lying symmetrically across the plane can be
  // found as its own image.
  auto place = std::lower_bound(places.begin(), places.end(), key - 2 * _Tolerance,
                                [](const Place& each, double least) { return each.key < least; });
  for (; place != places.end() && place->key <= key + 2 * _Tolerance; ++place)
    if (IsImage(cell, place->cell, mirror, _Tolerance)) return place->cell;
  return nullptr;
}

// The border may be divided at other places on the other side, and so may a face that closes on itself: then the image
// is the piece in which the middle of this one comes to lie.
ZavFace* ZavRiloMirrorUtilities::GetSymmetricFace(const ZavFace* face, const ZavMathPlane& plane) const {
  const ZavMathTransformation mirror(plane);
  const auto centerOf = [](const ZavFace* of) {
    return ZavRiloShapeMathUtilities::GetCenter({const_cast<ZavFace*>(of)});
  };
  const ZavListPtrZavCell images = GetImages(face, plane);
  // A single image must have its centre at the mirrored centre. Among several pieces, the one that
  // takes in the mirrored inner point is chosen, and pieces of a plane are turned down. In both
  // cases the areas must agree as well, so a face whose counterpart is cut into smaller pieces
  // gets null.
  for (ZavCell* each : images) {
    auto* image = static_cast<ZavFace*>(each);
    const bool isThere = images.Size() == 1
                             ? (mirror * centerOf(face)).DistanceTo(centerOf(image)) <= _Tolerance
                             : !face->GetSurface()->IsPlane() && image->Locate(mirror * face->GetInnerPoint()) != 1;
    if (isThere && std::abs(face->GetArea() - image->GetArea()) <= _Tolerance * (1 + face->GetArea())) return image;
  }
  return nullptr;
}

void ZavRiloMirrorUtilities::GetSymmetricFaces(const ZavListPtrZavFace& faces, ZavListPtrZavFace& images) const {
  // Without services there are no mirror planes to go through, and images stays as it was.
  if (!_Services) return;
  for (const ZavMathPlane* mirror : _Services->GetMirrorPlanes())
    for (const ZavFace* face : faces)
      if (ZavFace* image = GetSymmetricFace(face, *mirror)) images.AppendIfAbsent(image);
}

void ZavRiloMirrorUtilities::GetSymmetricCellList(const ZavListPtrZavCell& cells, const ZavMathPlane& mirror,
                                                  ZavListPtrZavCell& images) const {
  for (const ZavCell* cell : cells) images.Append(GetSymmetricCell(cell, mirror));
}

// Images are collected even when some cells have none, so on false the list may be partly filled.
// An empty input gives true, which is why GetSymmetricCellManifold also checks for an empty
// result.
bool ZavRiloMirrorUtilities::MirrorCells(const ZavListPtrZavCell& cells, const ZavMathPlane& mirror,
                                         ZavListPtrZavCell& images) const {
  bool hasAll = true;
  for (const ZavCell* cell : cells) {
    const ZavListPtrZavCell found = GetImages(cell, mirror);
    images.AppendIfAbsent(found);
    hasAll &= !found.IsEmpty();
  }
  return hasAll;
}

ZavListPtrZavCell ZavRiloMirrorUtilities::GetImages(const ZavCell* cell, const ZavMathPlane& mirror) const {
  if (ZavCell* image = FindAlike(cell, mirror)) return {image};
  // The wholes hold only edges and faces, so vertices and volumes have no second way to an image.
  if (!cell || cell->GetDimension() == 0 || cell->GetDimension() == 3) return {};
  // Building the wholes goes through all bodies, so it is put off until a direct match has failed,
  // and the result is kept for later calls.
  if (!_Wholes) _Wholes = std::make_shared<MirroredWholes>(_Bodies, _Tolerance);
  return _Wholes->GetImages(cell, ZavMathTransformation(mirror));
}

ZavCellManifold* ZavRiloMirrorUtilities::GetSymmetricCellManifold(const ZavCellManifold* manifold,
                                                                  const ZavMathPlane& mirror) const {
  ZavListPtrZavCell images;
  if (!manifold || !MirrorCells(manifold->GetCells(), mirror, images) || images.IsEmpty()) return nullptr;
  ZavCellManifold* found = nullptr;
  for (const ZavCell* image : images) {
    const ZavLiveBody* live = ZavLiveBody::GetLiveBody(GetBody(image));
    ZavCellManifold* holding = live ? live->GetCellManifold(image) : nullptr;
    // All images must belong to one manifold; an image without one, or with a different one, makes
    // the whole answer null.
    if (!holding || (found && holding != found)) return nullptr;
    found = holding;
  }
  return found;
}

template <class T>
void ZavRiloMirrorUtilities::GetAllSymmetric(const ZavMathPlane& mirror, ZavListPtr<T>& cells) const {
  // The dimension follows from T, so GetAllCells delivers only cells of that type and the casts
  // below hold.
  const int dimension = std::is_same_v<T, ZavFace> ? 2 : std::is_same_v<T, ZavEdge> ? 1 : 0;
  ZavHashTable<T> found;
  for (const ZavBody* body : _Bodies) {
    ZavListPtrZavCell all;
    body->GetAllCells(dimension, all);
    for (ZavCell* cell : all) {
      // A cell already entered as the image of an earlier one is skipped, so a pair is not
      // reported again from its other side.
      if (found.Contains(static_cast<T*>(cell))) continue;
      auto* image = static_cast<T*>(GetSymmetricCell(cell, mirror));
      if (!image) continue;
      for (T* each : {image, static_cast<T*>(cell)}) found.Insert(each), cells.Append(each);
    }
  }
}
void ZavRiloMirrorUtilities::GetAllSymmetricFaces(const ZavMathPlane& mirror, ZavListPtrZavFace& faces) const {
  GetAllSymmetric(mirror, faces);
}
void ZavRiloMirrorUtilities::GetAllSymmetricEdges(const ZavMathPlane& mirror, ZavListPtrZavEdge& edges) const {
  GetAllSymmetric(mirror, edges);
}
void ZavRiloMirrorUtilities::GetAllSymmetricVertices(const ZavMathPlane& mirror, ZavListPtrZavVertex& vertices) const {
  GetAllSymmetric(mirror, vertices);
}

void ZavRiloMirrorUtilities::GetSymmetricCells(const ZavMathPlane& mirror, ZavListPtrZavCell& cells,
                                               ZavListPtrZavCell* without) const {
  // Looks up the image and, if there is one, records both sides; the result tells whether that
  // happened.
  const auto take = [&](ZavCell* cell) {
    ZavCell* image = GetSymmetricCell(cell, mirror);
    if (image) cells.AppendIfAbsent(image), cells.AppendIfAbsent(cell);
    return image != nullptr;
  };
  for (const ZavBody* body : _Bodies) {
    // The cap at 2 makes a solid body be searched by its faces; a wire is searched by its edges
    // and a body of points by its vertices.
    const int dimension = std::min(body->GetHighestDimension(), 2);
    ZavListPtrZavCell own;
    body->GetAllCells(dimension, own);
    for (ZavCell* cell : own) {
      if (take(cell) || dimension == 0) continue;
      ZavListPtrZavCell borders, alone;
      cell->GetCells(dimension - 1, borders);
      for (ZavCell* border : borders)
        if (!take(border)) alone.Append(border);
      // Borders are reported only for a cell that matches in part. If 1 of 4 borders has an image,
      // the other 3 go to without; if none has, the cell is left out altogether.
      if (without && alone.Size() < borders.Size()) without->AppendIfAbsent(alone);
    }
  }
}

ZavBody* ZavRiloMirrorUtilities::GetBody(const ZavCell* cell) const {
  const auto found =
      std::find_if(_Bodies.begin(), _Bodies.end(), [&](const ZavBody* body) { return body->Contains(cell); });
  return found == _Bodies.end() ? nullptr : *found;
}

bool ZavRiloMirrorUtilities::IsSymmetric(ZavBody* body, const ZavMathPlane& mirror) {
  ZavListPtrZavCell cells;
  body->GetAllCells(std::min(body->GetHighestDimension(), 2), cells);
  // The search gets a set of its own holding just this body, so cells of other bodies cannot pass
  // for images. GetImages is used rather than GetSymmetricCell, so sides that are divided
  // differently still count as symmetric.
  const ZavRiloMirrorUtilities sides({body});
  return std::all_of(cells.begin(), cells.end(),
                     [&](const ZavCell* cell) { return !sides.GetImages(cell, mirror).IsEmpty(); });
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities(ZavBody* body,
                                                                     const ZavListPtrZavBody& bodiesInSession) {
  if (!body) return ZavHoxnull(), nullptr;
  // The body goes first and thereby becomes _Main; if the session list names it again, it is not
  // added twice.
  ZavListPtrZavBody bodies{body};
  bodies.AppendIfAbsent(bodiesInSession);
  return std::make_unique<ZavRiloMirrorUtilities>(bodies);
}
std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities(ZavPersistentBody* body, ZavRiloInfra& infra) {
  // A missing persistent body is passed on as null, so both overloads treat it the same way.
  return ZavCreateRiloMirrorUtilities(body ? infra.GetBodyFromPersistentBody(body) : nullptr);
}
// Starts with no bodies, so the first one appended later becomes _Main.
std::unique_ptr<ZavRiloMirrorUtilities> ZavCreateRiloMirrorUtilities() {
  return std::make_unique<ZavRiloMirrorUtilities>(ZavListPtrZavBody{});
}
