/*
 * Wraps one topological edge with links to its end vertices and its faces in the shell, and
 * answers how the faces meet, where the edge points at its ends and how it runs along an axis.
 * Vertices and faces can be set from outside or built from the cell. _Complete turns true once
 * they are known, and several queries throw until then. Sharpness, face angle and tangents are
 * worked out on demand and kept, so the links should be final before these are asked.
 */
#include "ZavTopRfoEdg.h"

#include <vector>

#include "TopologicalBasic.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavRfoContainer.h"
#include "ZavRfoCtxt.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoVtx.h"
#include "ZavTopTools.h"

bool ZavTopRfoEdg::PCurve::Eval(double curveParameter, ZavSurParam& at) const {
  return edge->GetParamOnFace(face, curveParameter, at);
}
int ZavTopRfoEdg::PCurve::GetIsoDirection() const {
  return edge->GetIsoDirection(face);
}

ZavTopRfoEdg::ZavTopRfoEdg(ZavRfoContainer* container, ZavEdge* edge) : ZavRfoObj(container, Edge), _Cell(edge) {}

// --- Neighbours -------------------------------------------------------------------------------------------------

ZavTopRfoVtx* ZavTopRfoEdg::GetStVertex() const {
  // A missing vertex is reported, yet null is still returned, so callers have to test it.
  if (!_StVertex) ZavHoxnull();
  return _StVertex;
}
ZavTopRfoVtx* ZavTopRfoEdg::GetEnVertex() const {
  if (!_EnVertex) ZavHoxnull();
  return _EnVertex;
}
void ZavTopRfoEdg::SetStVertex(ZavTopRfoVtx* vertex) {
  _StVertex = vertex;
  UpdateComplete();
}
void ZavTopRfoEdg::SetEnVertex(ZavTopRfoVtx* vertex) {
  _EnVertex = vertex;
  UpdateComplete();
}

bool ZavTopRfoEdg::AreFacesKnown() const {
  // A free border has one face, so a null _Face2 is accepted there. IsFreeBorder is asked last
  // because its first call searches the shell.
  return _Face1 && (_Face2 || IsFreeBorder());
}

void ZavTopRfoEdg::UpdateComplete() {
  // The flag is stored and not worked out on demand, so each change of a vertex or face has to end
  // here.
  _Complete = _StVertex && _EnVertex && AreFacesKnown();
}

void ZavTopRfoEdg::SetFaces(ZavTopRfoFac* face1, ZavTopRfoFac* face2) {
  // Known faces stay, and a later call has no effect; an unfinished pair can still be replaced.
  if (AreFacesKnown()) return;
  _Face1 = face1, _Face2 = face2;
  UpdateComplete();
}

void ZavTopRfoEdg::BuildVertices() {
  const auto build = [&](ZavTopRfoVtx*& field, ZavVertex* cell) {
    // A vertex set earlier is kept, and AddEdge is not called for it here.
    if (field) return;
    ZavTopRfoVtx* vertex = GetContainer()->GetOrCreateVtx(cell);
    if (vertex) vertex->AddEdge(this);
    field = vertex;
  };
  build(_StVertex, _Cell->GetStartVertex());
  build(_EnVertex, _Cell->GetEndVertex());
  UpdateComplete();
}

void ZavTopRfoEdg::BuildFaces() {
  if (_Complete || AreFacesKnown()) return;
  ZavListPtrZavFace faces;
  // When no face is found the fields stay as they were, and the edge stays incomplete.
  if (!ZavTopTools::GetBnddFacesOnShell(_Cell, GetShell(), GetInputBody(), 2, faces)) return ZavHoxnull();
  ZavTopRfoFac* face1 = GetContainer()->GetOrCreateFac(faces[1]);
  // A single face gives a null second one, which AreFacesKnown accepts for a free border.
  SetFaces(face1, faces.Size() > 1 ? GetContainer()->GetOrCreateFac(faces[2]) : nullptr);
}

ZavTopRfoFac* ZavTopRfoEdg::GetFace(int i) const {
  if (i != 1 && i != 2) ThrowInvalidInput();
  ZavTopRfoFac* face = i == 1 ? _Face1 : _Face2;
  if (!face) ZavHoxnull();
  return face;
}

bool ZavTopRfoEdg::HasFace(const ZavTopRfoFac* face) const {
  if (!face) return ZavHoxnull(), false;
  return face == _Face1 || face == _Face2;
}

ZavTopRfoFac* ZavTopRfoEdg::GetOtherFace(const ZavTopRfoFac* face) const {
  // On a free border the other face of _Face1 is null, which is a valid answer and not an error.
  if (!AreFacesKnown() || !face || (face != _Face1 && face != _Face2)) ThrowBadTopology();
  return face == _Face1 ? _Face2 : _Face1;
}

ZavTopRfoVtx* ZavTopRfoEdg::GetOtherVertex(const ZavTopRfoVtx* vertex) const {
  if (!_Complete || (vertex != _StVertex && vertex != _EnVertex)) ThrowBadTopology();
  // On a closed edge, where both ends are one vertex, that vertex is its own other.
  return vertex == _StVertex ? _EnVertex : _StVertex;
}

ZavTopRfoVtx* ZavTopRfoEdg::GetCommonVertex(const ZavTopRfoEdg* other) const {
  if (!other || !other->_StVertex || !other->_EnVertex) return ZavHoxnull(), nullptr;
  if (!_Complete || !other->_Complete) ThrowBadTopology();
  const auto isMine = [&](const ZavTopRfoVtx* vertex) { return vertex == _StVertex || vertex == _EnVertex; };
  // Two shared ends leave no single answer and throw, which also catches an edge compared with
  // itself. With no shared end the result is null.
  if (isMine(other->_StVertex) && isMine(other->_EnVertex)) ThrowBadTopology();
  return isMine(other->_StVertex) ? other->_StVertex : isMine(other->_EnVertex) ? other->_EnVertex : nullptr;
}

// --- How its faces meet -----------------------------------------------------------------------------------------

bool ZavTopRfoEdg::IsFreeBorder() const {
  if (!_IsFreeBorder) {
    ZavListPtrZavFace faces;
    const int count = ZavTopTools::GetBnddFacesOnShell(_Cell, GetShell(), GetInputBody(), 2, faces);
    // Nothing is stored when no face is found, so the next call searches again. A count of 1
    // stores true and 2 stores false.
    if (count == 0) return ZavHoxnull(), false;
    _IsFreeBorder = count == 1;
  }
  return *_IsFreeBorder;
}

const ZavTopSharpness& ZavTopRfoEdg::GetSharpness() const {
  if (!_Sharpness) {
    // Without both faces a default is returned but not stored, so the real value can still be
    // found once the faces are set.
    if (!_Face1 || !_Face2) {
      ZavHoxnull();
      static const ZavTopSharpness unknown;
      return unknown;
    }
    // Asked of the whole body first; if that stays Unknown, the question is put again for these
    // two faces in the shell.
    _Sharpness = TopologicalBasic::GetGlobalSharpness(_Cell, GetInputBody());
    if (_Sharpness->GetKind() == ZavTopSharpness::Unknown)  // more than two faces
      _Sharpness = TopologicalBasic::GetGlobalSharpness(_Cell, _Face1->GetCell(), _Face2->GetCell(), GetShell());
  }
  return *_Sharpness;
}

bool ZavTopRfoEdg::HasSharpnessKind2() const {
  // A free border is counted with the smooth edges here. The test comes first because GetSharpness
  // needs two faces.
  return IsFreeBorder() || GetSharpness().IsSmooth();
}
bool ZavTopRfoEdg::IsConvex() const {
  return !IsFreeBorder() && GetSharpness().GetConvexity() == 1;
}
bool ZavTopRfoEdg::IsConcave() const {
  return !IsFreeBorder() && GetSharpness().GetConvexity() == -1;
}
bool ZavTopRfoEdg::HasNoConvexity() const {
  // True for what remains: two faces that meet neither smoothly nor with a convex or concave sign.
  return !IsFreeBorder() && !GetSharpness().IsSmooth() && GetSharpness().GetConvexity() == 0;
}

double ZavTopRfoEdg::GetFacesAngle() const {
  if (_FacesAngle) return *_FacesAngle;
  if (!_Face1) return ZavHoxnull(), 0;
  // The 0 is not stored, so the angle can still be worked out if a second face is set later.
  if (!_Face2) return 0;
  // Both normals are taken at this one parameter, so the angle holds for the middle of the edge
  // and not for its whole length.
  const double middle = _Cell->GetLimits().GetMiddle();
  const auto normalOn = [&](int i) {
    const ZavFace* face = GetFace(i)->GetCell();
    const short side = GetShell()->GetOrientation(face);
    ZavSurParam at;
    ZavMathVector normal;
    // Orientation 0 gives no side to turn the normal to, so it throws like a failed evaluation.
    if (side == 0 || !GetPCurve(i).Eval(middle, at) || !face->EvalNormal(at, normal)) ThrowBadTopology();
    return normal * (side < 0 ? -1 : 1);
  };
  const double angle = normalOn(1).GetAngleTo(normalOn(2));
  // In radians, and negative where concave: normals that stand square give about 1.57 on a convex
  // edge and -1.57 on a concave one.
  _FacesAngle = IsConcave() ? -angle : angle;
  return *_FacesAngle;
}

// --- Geometry ---------------------------------------------------------------------------------------------------

// Along the edge times `sign`.
ZavMathVector ZavTopRfoEdg::TangentAwayFrom(const ZavTopRfoVtx* vertex, double sign) const {
  if (!_Complete) ThrowBadTopology();
  ZavMathVector along;
  _Cell->GetTangentAtVertex(vertex->GetCell(), along);
  return (along * sign).Normalized();
}

ZavMathVector ZavTopRfoEdg::GetStTangent() const {
  // With -1 the start tangent points back out of the edge, while the end tangent points on past
  // it. A straight edge from x = 0 to x = 10 gives (-1, 0, 0) here and (1, 0, 0) at its end.
  if (!_StTangent) _StTangent = TangentAwayFrom(_StVertex, -1);
  return *_StTangent;
}
ZavMathVector ZavTopRfoEdg::GetEnTangent() const {
  if (!_EnTangent) _EnTangent = TangentAwayFrom(_EnVertex, 1);
  return *_EnTangent;
}
ZavMathVector ZavTopRfoEdg::GetTangent(const ZavTopRfoVtx* vertex) const {
  if (!_Complete || (vertex != _StVertex && vertex != _EnVertex)) ThrowBadTopology();
  // On a closed edge the vertex matches both ends, and the start tangent is given.
  return vertex == _StVertex ? GetStTangent() : GetEnTangent();
}

ZavTopRfoEdg::PCurve ZavTopRfoEdg::GetPCurve(int face) const {
  if (face != 1 && face != 2) ThrowBadTopology();
  const ZavTopRfoFac* on = GetFace(face);
  if (!on) ThrowBadTopology();
  return {_Cell, on->GetCell()};
}

double ZavTopRfoEdg::GetLength() const {
  return _Cell->GetLength();
}

int ZavTopRfoEdg::GetAxialBehaviour(const ZavMathLine* line, double& low, double& high, const double* tolerance) {
  if (!line) return ZavHoxnull(), 0;
  // An edge serves one line, compared by address, because the stored code, low and high describe
  // that line. A stored code beyond 3 either way also refuses another call.
  if (_AxisLine && (_AxisLine != line || std::abs(_AxialCode) > 3)) ThrowInvalidInput();
  _AxisLine = line;
  // A given tolerance counts only above the resolution, so 0 falls back to it. Without one, ten
  // times the resolution is used.
  _AxialCode = AnalyseAlong(*line, tolerance ? std::max(GetResolution(), *tolerance) : 10 * GetResolution());
  low = _AxialLow, high = _AxialHigh;
  return _AxialCode;
}

int ZavTopRfoEdg::AnalyseAlong(const ZavMathLine& line, double tolerance) {
  constexpr int NbSteps = 20;
  const ZavCrvLimits limits = _Cell->GetLimits();
  const double length = limits.GetHigh() - limits.GetLow();
  std::vector<double> steps;
  // Low and high start at the first point and widen with the samples, so they bound the sampled
  // points and not the exact curve.
  double before = _AxialLow = _AxialHigh = line.GetParam(_Cell->GetPointAt(limits.GetLow()));
  for (int i = 1; i <= NbSteps; ++i) {
    const double at = line.GetParam(_Cell->GetPointAt(limits.GetLow() + length * i / NbSteps));
    // Steps keep their sign: positive ones go with the line, negative ones against it.
    steps.push_back(at - before);
    _AxialLow = std::min(_AxialLow, at), _AxialHigh = std::max(_AxialHigh, at);
    before = at;
  }

  // Runs in one direction, and how the size of the steps changes while there is only one.
  int nbRuns = 0, firstRun = 0, run = 0, nbAccelerated = 0, nbConstant = 0;
  std::optional<int> firstChange;
  bool bothWays = false;
  double reference = std::abs(steps.front());
  for (std::size_t i = 0; i < steps.size(); ++i) {
    const double size = std::abs(steps[i]);
    // Steps under the tolerance neither start nor end a run, so small jitter does not count as a
    // turn.
    if (const int direction = steps[i] > 0 ? 1 : -1; size >= tolerance && direction != run) {
      if (nbRuns++ == 0) firstRun = direction;
      bothWays = nbRuns > 1;
      run = direction;
    }
    // The first step has nothing to be compared with, and sizes no longer matter once the edge has
    // turned back.
    if (i == 0 || run == 0 || bothWays) continue;
    // Gives 1 for growing, -1 for shrinking and 0 within the resolution: a step of 2 after one of
    // 2 gives 0, and 1.5 after that gives -1.
    const int change = std::abs(size - reference) < GetResolution() ? 0 : size >= reference ? 1 : -1;
    nbAccelerated += change == 1, nbConstant += change == 0;
    if (!firstChange) firstChange = change;
    reference = size;
  }
  // No step reached the tolerance, so the edge does not advance along the line.
  if (nbRuns == 0) return 0;
  // The size is the number of runs and the sign is the first direction: forward and back gives 2;
  // back, forward and back gives -3.
  if (nbRuns > 1) return nbRuns * firstRun;

  // An edge that starts along the line and ends square to it turns away from it.
  constexpr double AlongAngle = 5, SquareAngle = 15;
  const auto angleTo = [&](const ZavMathVector& tangent) {
    return line.GetDirection().GetAngleTo(tangent) * ZavRadianToDegree;
  };
  // Steps that are equal at first, with none growing and no more than ten equal ones, suggest a
  // straight part that then bends off. The costlier angles are looked at only in that case.
  const bool mayTurn =
      GetContext().GetBossMode() != 0 && nbAccelerated == 0 && nbConstant >= 1 && nbConstant <= 10 && firstChange == 0;
  if (mayTurn) {
    const double start = angleTo(GetStTangent());
    // The start may point either way along the line, so 177 degrees counts as 3 and passes. An end
    // at 80 degrees is 10 off square and passes too. The result shares its code with three runs.
    if (std::min(start, 180 - start) <= AlongAngle && std::abs(angleTo(GetEnTangent()) - 90) <= SquareAngle)
      return 3 * firstRun;
  }
  return firstRun;
}

// --- Labels -----------------------------------------------------------------------------------------------------

int ZavTopRfoEdg::FaceIndex(const ZavTopRfoFac* face) const {
  if (!face) ZavHoxnull();
  // A label belongs to a face position, so the edge must be complete. On a free border slot 1
  // cannot be reached, as a null face is refused.
  if (!_Complete || !face || (face != _Face1 && face != _Face2)) ThrowInvalidInput();
  return face == _Face1 ? 0 : 1;
}
int ZavTopRfoEdg::GetFaceLabel(const ZavTopRfoFac* face) const {
  return _Labels[FaceIndex(face)];
}
void ZavTopRfoEdg::SetFaceLabel(const ZavTopRfoFac* face, int label) {
  _Labels[FaceIndex(face)] = label;
}
bool ZavTopRfoEdg::IsFaceLabelOne(const ZavTopRfoFac* face) const {
  const int label = GetFaceLabel(face);
  // Label 0 is refused here, while GetFaceLabel returns it as it is.
  if (label == 0) ThrowInvalidInput();
  return label == 1;
}

// --- Dump -------------------------------------------------------------------------------------------------------

void ZavTopRfoEdg::Dump() {
  // PrintShort tests this member too, so the assignment also switches the short print on or off.
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n\n---------------------- Dump ZavTopRfoEdg ----------------------"
      << "\n  tag objet   : " << GetObjectTag() << "\n  tag ZavEdge : " << _Cell->GetTag();
  const auto print = [&](const auto* object, const char* missing) {
    object ? object->PrintShort() : void(out << missing);
  };
  print(_StVertex, "\n  _StVertex = NULL");
  print(_EnVertex, "\n  _EnVertex = NULL");
  print(_Face1, "\n  _Face1 = NULL");
  print(_Face2, "\n  _Face2 = NULL");
  // -1 means that no answer is stored; the dump does not start the search itself.
  out << "\n  _IsFreeBorder            : " << (_IsFreeBorder ? static_cast<int>(*_IsFreeBorder) : -1);
}

void ZavTopRfoEdg::PrintShort() const {
  if (_DumpLevel != 0) ZavHoxOutput::GetOut() << "\n Edge[" << _Cell->GetTag() << "]";
}
