#include "ZavfynEdgePath.h"

#include <algorithm>
#include <atomic>
#include <numbers>

#include "TopologicalBasic.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGeometricTools.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopTools.h"
#include "ZavfynUtilDebug.h"

using Path = ZavfynEdgePath;

static unsigned GetNextId() {
  static std::atomic<unsigned> last = 0;
  return ++last;
}

static ZavVertex* OtherVertex(const ZavEdge* edge, const ZavVertex* vertex) {
  if (vertex == edge->GetStartVertex()) return edge->GetEndVertex();
  return vertex == edge->GetEndVertex() ? edge->GetStartVertex() : nullptr;
}

static int CountBoundedCells(const ZavCell* cell, const ZavBody& body) {
  ZavListPtrZavCell cells;
  return cell->GetBoundedCells(&body, cells), cells.Size();
}

Path::ZavfynEdgePath(ZavPersistentBody* body, ZavPersistentCellInfra* infra, ZavVertex* start, ZavVertex* end,
                     const ZavMathPlane* plane)
    : _Id(GetNextId()), _Body(body), _Infra(infra), _Start(start), _End(end), _Current(start) {
  if (!body || !infra || !infra->GetFactory()) ZAV_THROW(InvalidInternalData);
  if (plane) _Plane = *plane;
}

Path::ZavfynEdgePath(const Path& other)
    : _Id(GetNextId()),
      _Body(other._Body),
      _Infra(other._Infra),
      _Start(other._Start),
      _End(other._End),
      _Current(other._Current),
      _Plane(other._Plane),
      _Steps(other._Steps),
      _NotTaken(other._NotTaken),
      _Closure(other._Closure),
      _State(other._State),
      _Marked(other._Marked),
      _MatterSideInDoubt(other._MatterSideInDoubt) {}

const ZavBody& Path::GetBody() const {
  const ZavBody* body = _Infra->GetBodyFromPersistentBody(_Body);
  if (!body) ZAV_THROW(InvalidInternalData);
  return *body;
}

// One value for lengths and, in radians, for angles.
double Path::GetTolerance() const {
  return _Infra->GetFactory()->GetResolution();
}

bool Path::Contains(const ZavEdge* edge) const {
  return std::any_of(_Steps.begin(), _Steps.end(), [&](const Step& step) { return step.edge == edge; });
}

// --- In one plane -----------------------------------------------------------------------------------------------

bool Path::AreCoplanar(const ZavMathPlane& a, const ZavMathPlane& b) const {
  return a.GetNormal().IsParallel(b.GetNormal(), GetTolerance()) && a.DistanceTo(b.GetOrigin()) < GetTolerance();
}

bool Path::IsInPlane(const ZavFace* face) const {
  ZavMathPlane plane;
  return _Plane && face->GetSurface()->GetPlane(plane) && AreCoplanar(plane, *_Plane);
}

bool Path::HasCommonPlaneWith(const ZavEdge* edge, std::optional<ZavMathPlane>* found) const {
  if (_Plane && !found && _Current && edge) {
    constexpr double AlmostInPlane = 1 / (8 * std::numbers::pi);
    ZavMathVector tangent;
    if (!edge->GetTangentAtVertex(_Current, tangent) || !tangent.IsOrthogonal(_Plane->GetNormal(), AlmostInPlane))
      return false;
  }
  ZavListPtrZavCurve curves;
  for (const Step& step : _Steps) curves.Append(step.edge->GetCurve());
  if (edge) curves.Append(edge->GetCurve());
  curves.RemoveNulls();
  ZavMathPlane plane;
  const int dimension = ZavCreateCurveAffineSupport(curves, plane);
  if (dimension == 2 && found) *found = plane;
  return dimension == 1 || dimension == 2;
}

// The one face in the plane; none where the plane goes on across the edge.
ZavFace* Path::GetFaceInPlane(const ZavEdge* edge) const {
  if (!_Plane) return nullptr;
  ZavListPtrZavFace faces, inPlane;
  GetBody().GetBnddFaces(edge, faces);
  for (ZavFace* face : faces) {
    if (std::any_of(_Steps.begin(), _Steps.end(), [&](const Step& step) { return step.face == face; })) return face;
    if (IsInPlane(face)) inPlane.Append(face);
  }
  return inPlane.Size() % 2 ? inPlane[inPlane.Size()] : nullptr;
}

// The body rises out of the plane there, so that a closure along the edge would run into it; or the plane goes on.
bool Path::IsSharpInPlane(const ZavEdge* edge) const {
  if (!_Plane) return false;
  ZavListPtrZavFace faces;
  GetBody().GetBnddFaces(edge, faces);
  const auto inPlane = std::ranges::count_if(faces, [&](const ZavFace* face) { return IsInPlane(face); });
  if (inPlane > 1) return true;
  if (faces.Size() != 2 || inPlane == 0) return false;
  const ZavShell* shell = ZavTopTools::GetShell(&GetBody(), faces[1]);
  const ZavTopSharpness sharpness = TopologicalBasic::GetGlobalSharpness(edge, faces[1], faces[2], shell);
  return sharpness.GetKind() == ZavTopSharpness::Sharp && sharpness.GetConvexity() == -1;
}

// --- Growth -----------------------------------------------------------------------------------------------------

bool Path::InitFromWire(const ZavDomain* wire) {
  if (!wire || !wire->IsWire()) return false;
  _State = Dead;  // until the whole wire is taken in
  wire->GetExtremities(_Start, _End);
  ZavListPtrZavCell cells;
  wire->GetCells(cells, 1);
  if (!_Start || !_End || cells.IsEmpty()) return false;
  ZavListPtrZavCurve curves;
  for (ZavCell* cell : cells) curves.Append(cell->GetAsEdge()->GetCurve());
  ZavMathPlane plane;
  const int dimension = ZavCreateCurveAffineSupport(curves, plane);
  if (dimension != 1 && dimension != 2) return false;
  if (dimension == 2) _Plane = plane;

  _Current = _Start;
  for (ZavCell* cell : cells) {
    ZavVertex* next = OtherVertex(cell->GetAsEdge(), _Current);
    if (!next) return false;
    AppendEdge(cell->GetAsEdge());
    _Current = next;
  }
  if (_Current != _End) return false;
  std::swap(_Start, _End);
  _State = Open;
  return true;
}

bool Path::CanContinueWith(const ZavEdge* edge) const {
  if (!edge || !_Start || !_End || _Start == _End || Contains(edge)) return false;
  if (!edge->GetStartVertex() || !edge->GetEndVertex()) return false;
  if (_Steps.empty()) return OtherVertex(edge, _Start) != nullptr;
  const ZavVertex* next = OtherVertex(edge, _Current);
  if (!next || next == _Start || CountBoundedCells(next, GetBody()) < 2) return false;
  return !_Plane || HasCommonPlaneWith(edge, nullptr);
}

void Path::GetCandidateNextEdges(const ZavListPtrZavEdge& around, ZavListPtrZavEdge& candidates) const {
  candidates.RemoveAll();
  if (!IsAlive()) return;
  for (ZavEdge* edge : around) {
    if (edge && Contains(edge) && edge != _Steps.back().edge) return candidates.RemoveAll();  // it would run in a loop
    if (CanContinueWith(edge) && (CountBoundedCells(edge, GetBody()) < 2 || !IsSharpInPlane(edge)))
      candidates.Append(edge);
  }
}

void Path::AppendEdge(ZavEdge* edge) {
  ZavFace* face = GetFaceInPlane(edge);
  // Along a hole the closure may lie in it or beside it.
  if (face && face->GetLoopOf(edge) != 1) _MatterSideInDoubt = true;
  _Steps.push_back({edge, face, face ? edge->GetOrientationOn(face) : short{-2}});
}

HRESULT Path::AddEdge(ZavEdge* edge) {
  if (!edge || !IsAlive()) return E_FAIL;
  ZavVertex* next = OtherVertex(edge, _Current);
  if (!next) ZAV_THROW(InvalidInternalData);
  const bool fits = _Plane || HasCommonPlaneWith(edge, &_Plane);
  AppendEdge(edge);
  _Current = next;
  if (!fits && _Steps.size() > 1)
    _State = Dead;
  else if (_State == Open && _Current == _End)
    _State = Closed;
  return S_OK;
}

// --- Edges not taken --------------------------------------------------------------------------------------------

bool Path::UpdateLineMode(const ZavEdge* edge, const ZavListPtrZavEdge& candidates) {
  if (!edge || _State != Open) return false;
  if (candidates.Contains(edge))
    for (ZavEdge* other : candidates)
      if (other != edge) _NotTaken.Append(other);
  return HasHalfLines();
}

// Edges only meet at their ends: one that has its middle inside lies there as a whole. So do faces of the body in that
// plane, unless the closure is one of them.
bool Path::CloseWithHalfLines(const ZavPersistentBody* closure) const {
  const ZavBody* body = closure ? _Infra->GetBodyFromPersistentBody(closure) : nullptr;
  ZavListPtrZavFace faces, others;
  if (!_Plane || !body) return true;
  body->GetAllFaces(faces);
  GetBody().GetAllFaces(others);
  return std::ranges::none_of(faces, [&](const ZavFace* face) {
    const auto runsThrough = [&](const ZavEdge* edge) {
      const ZavMathPoint middle = edge->GetMiddlePoint();
      return !Contains(edge) && _Plane->DistanceTo(middle) < GetTolerance() && face->Locate(middle) < 0;
    };
    const auto isCovered = [&](const ZavFace* other) {
      constexpr double Less = 1 - 1e-6;
      return IsInPlane(other) && face->Locate(other->GetInnerPoint()) < 0 && other->GetArea() < Less * face->GetArea();
    };
    return std::ranges::any_of(_NotTaken, runsThrough) || std::ranges::any_of(others, isCovered);
  });
}

// --- The face over the closed path ------------------------------------------------------------------------------

bool Path::IsSameAs(const Path* other) const {
  return other && _Steps.size() == other->_Steps.size() &&
         std::all_of(_Steps.begin(), _Steps.end(), [&](const Step& step) { return other->Contains(step.edge); });
}

bool Path::IsCoplanarWith(const Path* other) const {
  return other && _Plane && other->_Plane && AreCoplanar(*_Plane, *other->_Plane);
}

void Path::GetEdgesAsCells(ZavListPtrZavCell& cells) const {
  cells.RemoveAll();
  for (const Step& step : _Steps) cells.Append(step.edge);
}

HRESULT Path::SetClosureBody(ZavPersistentBody* face) {
  if (!face || _Closure) return E_FAIL;
  _Closure = face;
  _State = _MatterSideInDoubt ? ClosureToCheck : ClosedOnMatterSide;
  return S_OK;
}

HRESULT Path::CheckMatterSide(ZavPersistentBody* input) {
  if (!_MatterSideInDoubt) return _State = ClosedOnMatterSide, S_OK;
  if (!_Closure) ZAV_THROW(InvalidInternalData);
  const ZavBody* closure = _Infra->GetBodyFromPersistentBody(_Closure);
  if (!closure || !input) return S_OK;
  ZavListPtrZavFace faces;
  closure->GetAllFaces(faces);
  if (faces.Size() != 1) return E_FAIL;
  ZavListPtrZavEdge edges;
  closure->GetAllEdges(edges);
  if (edges.Size() != static_cast<int>(_Steps.size())) return E_FAIL;

  bool fits = true, isMatched = false;
  for (ZavEdge* edge : edges) {
    ZavListPtrZavPersistentEdge persistent;
    ZavListPtrZavEdge inInput;
    if (input->Contains(edge))
      inInput.Append(edge);  // the closure was built on it
    else
      _Infra->GetListOfPersistentEdgesInContainer({edge}, _Closure, persistent);
    _Infra->GetListOfPersistentEdgesRepresentation(persistent, input, inInput);
    if (inInput.IsEmpty()) continue;
    isMatched = true;
    fits = fits && !UsesEdgeInSameSense(inInput[1], edge, faces[1]);
  }
  _State = fits ? ClosedOnMatterSide : Dead;
  return isMatched ? S_OK : E_FAIL;
}

// A face on the same side of the edge as the body's own would cover that one.
bool Path::UsesEdgeInSameSense(const ZavEdge* pathEdge, const ZavEdge* closureEdge, const ZavFace* closure) const {
  const auto step = std::find_if(_Steps.begin(), _Steps.end(), [&](const Step& each) { return each.edge == pathEdge; });
  if (step == _Steps.end() || !step->face) return false;
  const auto chord = [](const ZavEdge* edge) {
    return edge->GetEndVertex()->GetPoint() - edge->GetStartVertex()->GetPoint();
  };
  const auto normal = [](const ZavFace* face) {
    ZavMathVector vector;
    face->EvalNormal(face->GetInnerParam(), vector);
    return vector;
  };
  const bool isReversed = chord(pathEdge).Dot(chord(closureEdge)) < 0;
  const bool isTurned = normal(step->face).Dot(normal(closure)) < 0;
  const short orientation = closureEdge->GetOrientationOn(closure);
  return step->orientation == (isReversed != isTurned ? -orientation : orientation);
}

void Path::Dump(ZavHoxOutput& output) const {
  output << "---------------------------\nEdgePath_ID : #" << _Id << "\n\n";
  ZavListPtrZavCell edges;
  GetEdgesAsCells(edges);
  ZavfynUtilDebug::DumpList(edges, "EdgePath", output);
  if (_Start && _End) output << "Start : V_" << _Start->GetTag() << "\nEnd   : V_" << _End->GetTag() << "\n\n";
}
