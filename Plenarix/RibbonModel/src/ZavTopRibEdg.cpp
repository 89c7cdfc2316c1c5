/*
 * Wraps one edge of the body with its two end vertices and up to two faces on the shell, and works
 * out how those faces meet. BuildVertices and BuildFaces fill in the neighbours, or the setters
 * do, and the edge is complete once both vertices are set and its faces are known. Sharpness, the
 * angle between the faces and the end tangents are computed on first request and then kept, so the
 * neighbours have to be in place by then. The rest measures how the edge runs along a line and
 * keeps one label for each face.
 */
#include "ZavTopRibEdg.h"

#include <vector>

#include "TopologicalBasic.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavRibContainer.h"
#include "ZavRibCtxt.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibVtx.h"
#include "ZavTopTools.h"

bool ZavTopRibEdg::PCurve::Eval(double curveParameter, ZavSurParam& at) const {
  return edge->GetParamOnFace(face, curveParameter, at);
}
int ZavTopRibEdg::PCurve::GetIsoDirection() const {
  return edge->GetIsoDirection(face);
}

ZavTopRibEdg::ZavTopRibEdg(ZavRibContainer* container, ZavEdge* edge) : ZavRibObj(container, Edge), _Cell(edge) {}

// --- Neighbours -------------------------------------------------------------------------------------------------

ZavTopRibVtx* ZavTopRibEdg::GetStVertex() const {
  if (!_StVertex) ZavHoxnull();
  return _StVertex;
}
ZavTopRibVtx* ZavTopRibEdg::GetEnVertex() const {
  if (!_EnVertex) ZavHoxnull();
  return _EnVertex;
}
void ZavTopRibEdg::SetStVertex(ZavTopRibVtx* vertex) {
  _StVertex = vertex;
  UpdateComplete();
}
void ZavTopRibEdg::SetEnVertex(ZavTopRibVtx* vertex) {
  _EnVertex = vertex;
  UpdateComplete();
}

// A null second face is final only on a free border; on another edge it means that the faces have
// yet to be set.
bool ZavTopRibEdg::AreFacesKnown() const {
  return _Face1 && (_Face2 || IsFreeBorder());
}

void ZavTopRibEdg::UpdateComplete() {
  _Complete = _StVertex && _EnVertex && AreFacesKnown();
}

void ZavTopRibEdg::SetFaces(ZavTopRibFac* face1, ZavTopRibFac* face2) {
  // Known faces are kept and the new ones ignored. If just one face is set and the edge is no free
  // border, a later call can still put in the pair.
  if (AreFacesKnown()) return;
  _Face1 = face1, _Face2 = face2;
  UpdateComplete();
}

void ZavTopRibEdg::BuildVertices() {
  const auto build = [&](ZavTopRibVtx*& field, ZavVertex* cell) {
    // An end that is already set is left alone, so a repeated call does not add this edge to its
    // vertex again.
    if (field) return;
    ZavTopRibVtx* vertex = GetContainer()->GetOrCreateVtx(cell);
    if (vertex) vertex->AddEdge(this);
    field = vertex;
  };
  build(_StVertex, _Cell->GetStartVertex());
  build(_EnVertex, _Cell->GetEndVertex());
  UpdateComplete();
}

void ZavTopRibEdg::BuildFaces() {
  if (_Complete || AreFacesKnown()) return;
  ZavListPtrZavFace faces;
  if (!ZavTopTools::GetBnddFacesOnShell(_Cell, GetShell(), GetInputBody(), 2, faces)) return ZavHoxnull();
  ZavTopRibFac* face1 = GetContainer()->GetOrCreateFac(faces[1]);
  SetFaces(face1, faces.Size() > 1 ? GetContainer()->GetOrCreateFac(faces[2]) : nullptr);
}

ZavTopRibFac* ZavTopRibEdg::GetFace(int i) const {
  if (i != 1 && i != 2) ThrowInvalidInput();
  ZavTopRibFac* face = i == 1 ? _Face1 : _Face2;
  if (!face) ZavHoxnull();
  return face;
}

bool ZavTopRibEdg::HasFace(const ZavTopRibFac* face) const {
  if (!face) return ZavHoxnull(), false;
  return face == _Face1 || face == _Face2;
}

// On a free border the answer for its one face is null, which ZavTopRibFac::GetNeighbourFaces
// counts on to skip such edges. A face that is not one of the two throws.
ZavTopRibFac* ZavTopRibEdg::GetOtherFace(const ZavTopRibFac* face) const {
  if (!AreFacesKnown() || !face || (face != _Face1 && face != _Face2)) ThrowBadTopology();
  return face == _Face1 ? _Face2 : _Face1;
}

ZavTopRibVtx* ZavTopRibEdg::GetOtherVertex(const ZavTopRibVtx* vertex) const {
  if (!_Complete || (vertex != _StVertex && vertex != _EnVertex)) ThrowBadTopology();
  return vertex == _StVertex ? _EnVertex : _StVertex;
}

ZavTopRibVtx* ZavTopRibEdg::GetCommonVertex(const ZavTopRibEdg* other) const {
  if (!other || !other->_StVertex || !other->_EnVertex) return ZavHoxnull(), nullptr;
  if (!_Complete || !other->_Complete) ThrowBadTopology();
  const auto isMine = [&](const ZavTopRibVtx* vertex) { return vertex == _StVertex || vertex == _EnVertex; };
  // Two edges that share both ends have no single vertex to name. A closed edge passed as `other`
  // also ends up here if it touches this one, as its two ends are the same vertex.
  if (isMine(other->_StVertex) && isMine(other->_EnVertex)) ThrowBadTopology();
  return isMine(other->_StVertex) ? other->_StVertex : isMine(other->_EnVertex) ? other->_EnVertex : nullptr;
}

// --- How its faces meet -----------------------------------------------------------------------------------------

bool ZavTopRibEdg::IsFreeBorder() const {
  // The body is asked and not _Face1 and _Face2, because AreFacesKnown uses this answer to judge
  // those fields. A count of 0 is not stored, so the next call asks again.
  if (!_IsFreeBorder) {
    ZavListPtrZavFace faces;
    const int count = ZavTopTools::GetBnddFacesOnShell(_Cell, GetShell(), GetInputBody(), 2, faces);
    if (count == 0) return ZavHoxnull(), false;
    _IsFreeBorder = count == 1;
  }
  return *_IsFreeBorder;
}

const ZavTopSharpness& ZavTopRibEdg::GetSharpness() const {
  if (!_Sharpness) {
    // Nothing is stored in this case, so a call made after BuildFaces still gets the real
    // sharpness.
    if (!_Face1 || !_Face2) {
      ZavHoxnull();
      static const ZavTopSharpness unknown;
      return unknown;
    }
    _Sharpness = TopologicalBasic::GetGlobalSharpness(_Cell, GetInputBody());
    if (_Sharpness->GetKind() == ZavTopSharpness::Unknown)  // more than two faces
      _Sharpness = TopologicalBasic::GetGlobalSharpness(_Cell, _Face1->GetCell(), _Face2->GetCell(), GetShell());
  }
  return *_Sharpness;
}

// The free border is tested first because GetSharpness needs two faces. Such a border therefore
// counts together with the smooth edges, and callers that mean only smooth ones have to leave it
// out themselves.
bool ZavTopRibEdg::HasSharpnessKind2() const {
  return IsFreeBorder() || GetSharpness().IsSmooth();
}
bool ZavTopRibEdg::IsConvex() const {
  return !IsFreeBorder() && GetSharpness().GetConvexity() == 1;
}
bool ZavTopRibEdg::IsConcave() const {
  return !IsFreeBorder() && GetSharpness().GetConvexity() == -1;
}
bool ZavTopRibEdg::HasNoConvexity() const {
  return !IsFreeBorder() && !GetSharpness().IsSmooth() && GetSharpness().GetConvexity() == 0;
}

double ZavTopRibEdg::GetFacesAngle() const {
  if (!_FacesAngle) _FacesAngle = GetFacesAngleAt(0.5);
  return *_FacesAngle;
}

// The angle between the face normals in radians, negative on a concave edge and 0 on a free
// border. The share goes from 0 at the low parameter to 1 at the high one: with limits 2 and 6, a
// share of 0.5 measures at 4.
double ZavTopRibEdg::GetFacesAngleAt(double share) const {
  if (!_Face1) return ZavHoxnull(), 0;
  if (!_Face2) return 0;
  const ZavCrvLimits limits = _Cell->GetLimits();
  const double at = limits.GetLow() + share * (limits.GetHigh() - limits.GetLow());
  const auto normalOn = [&](int i) {
    const ZavFace* face = GetFace(i)->GetCell();
    const short side = GetShell()->GetOrientation(face);
    ZavSurParam on;
    ZavMathVector normal;
    if (side == 0 || !GetPCurve(i).Eval(at, on) || !face->EvalNormal(on, normal)) ThrowBadTopology();
    // Both normals have to refer to the same side of the shell; with one of them reversed, an
    // angle a would come out as pi - a.
    return normal * (side < 0 ? -1 : 1);
  };
  const double angle = normalOn(1).GetAngleTo(normalOn(2));
  return IsConcave() ? -angle : angle;
}

// --- Geometry ---------------------------------------------------------------------------------------------------

// Along the edge times `sign`.
ZavMathVector ZavTopRibEdg::TangentAwayFrom(const ZavTopRibVtx* vertex, double sign) const {
  if (!_Complete) ThrowBadTopology();
  ZavMathVector along;
  _Cell->GetTangentAtVertex(vertex->GetCell(), along);
  return (along * sign).Normalized();
}

// Both end tangents point out of the edge: one that runs along +x has -x at its start and +x at
// its end.
ZavMathVector ZavTopRibEdg::GetStTangent() const {
  if (!_StTangent) _StTangent = TangentAwayFrom(_StVertex, -1);
  return *_StTangent;
}
ZavMathVector ZavTopRibEdg::GetEnTangent() const {
  if (!_EnTangent) _EnTangent = TangentAwayFrom(_EnVertex, 1);
  return *_EnTangent;
}
ZavMathVector ZavTopRibEdg::GetTangent(const ZavTopRibVtx* vertex) const {
  if (!_Complete || (vertex != _StVertex && vertex != _EnVertex)) ThrowBadTopology();
  // On a closed edge both ends are one vertex, and the start tangent is given.
  return vertex == _StVertex ? GetStTangent() : GetEnTangent();
}

ZavTopRibEdg::PCurve ZavTopRibEdg::GetPCurve(int face) const {
  if (face != 1 && face != 2) ThrowBadTopology();
  const ZavTopRibFac* on = GetFace(face);
  if (!on) ThrowBadTopology();
  return {_Cell, on->GetCell()};
}

double ZavTopRibEdg::GetLength() const {
  return _Cell->GetLength();
}

// The first line given stays tied to the edge: a different line throws later, and so does any
// further call once the code has gone beyond 3 in size. The results `low` and `high` are the
// smallest and largest parameters sampled on the line; they are not written when the line is null.
// A tolerance from the caller is raised to the resolution if it is smaller.
int ZavTopRibEdg::GetAxialBehaviour(const ZavMathLine* line, double& low, double& high, const double* tolerance) {
  if (!line) return ZavHoxnull(), 0;
  if (_AxisLine && (_AxisLine != line || std::abs(_AxialCode) > 3)) ThrowInvalidInput();
  _AxisLine = line;
  _AxialCode = AnalyseAlong(*line, tolerance ? std::max(GetResolution(), *tolerance) : 10 * GetResolution());
  low = _AxialLow, high = _AxialHigh;
  return _AxialCode;
}

// Samples the edge at 21 points and counts the runs in one direction along the line. The size of
// the result is the number of runs and its sign the direction of the first: up for 12 steps and
// down for 8 gives 2, the reverse order of directions gives -2, and 0 means that no step reached
// the tolerance. A size of 3 can also stand for a single run that turns away from the line.
int ZavTopRibEdg::AnalyseAlong(const ZavMathLine& line, double tolerance) {
  constexpr int NbSteps = 20;
  const ZavCrvLimits limits = _Cell->GetLimits();
  const double length = limits.GetHigh() - limits.GetLow();
  std::vector<double> steps;
  double before = _AxialLow = _AxialHigh = line.GetParam(_Cell->GetPointAt(limits.GetLow()));
  for (int i = 1; i <= NbSteps; ++i) {
    const double at = line.GetParam(_Cell->GetPointAt(limits.GetLow() + length * i / NbSteps));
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
    // A step below the tolerance neither starts nor ends a run, so small jitter around a turning
    // point does not add runs.
    if (const int direction = steps[i] > 0 ? 1 : -1; size >= tolerance && direction != run) {
      if (nbRuns++ == 0) firstRun = direction;
      bothWays = nbRuns > 1;
      run = direction;
    }
    if (i == 0 || run == 0 || bothWays) continue;
    // Each step is compared with the one before it. With a resolution of 0.001, steps of 2, 2 and
    // 1.5 count as one constant change and one shrinking one.
    const int change = std::abs(size - reference) < GetResolution() ? 0 : size >= reference ? 1 : -1;
    nbAccelerated += change == 1, nbConstant += change == 0;
    if (!firstChange) firstChange = change;
    reference = size;
  }
  if (nbRuns == 0) return 0;
  if (nbRuns > 1) return nbRuns * firstRun;

  // An edge that starts along the line and ends square to it turns away from it.
  constexpr double AlongAngle = 5, SquareAngle = 15;
  const auto angleTo = [&](const ZavMathVector& tangent) {
    return line.GetDirection().GetAngleTo(tangent) * ZavRadianToDegree;
  };
  // The steps must begin equal and may later shrink but not grow; of at most 19 comparisons, 1 to
  // 10 may be equal.
  const bool mayTurn =
      GetContext().GetBossMode() != 0 && nbAccelerated == 0 && nbConstant >= 1 && nbConstant <= 10 && firstChange == 0;
  if (mayTurn) {
    const double start = angleTo(GetStTangent());
    // The start tangent may lie with or against the line, hence the supplement: 178 degrees counts
    // as 2 and passes, 170 counts as 10 and fails. The end passes from 75 to 105 degrees.
    if (std::min(start, 180 - start) <= AlongAngle && std::abs(angleTo(GetEnTangent()) - 90) <= SquareAngle)
      return 3 * firstRun;
  }
  return firstRun;
}

// --- Labels -----------------------------------------------------------------------------------------------------

int ZavTopRibEdg::FaceIndex(const ZavTopRibFac* face) const {
  if (!face) ZavHoxnull();
  if (!_Complete || !face || (face != _Face1 && face != _Face2)) ThrowInvalidInput();
  return face == _Face1 ? 0 : 1;
}
int ZavTopRibEdg::GetFaceLabel(const ZavTopRibFac* face) const {
  return _Labels[FaceIndex(face)];
}
void ZavTopRibEdg::SetFaceLabel(const ZavTopRibFac* face, int label) {
  _Labels[FaceIndex(face)] = label;
}
bool ZavTopRibEdg::IsFaceLabelOne(const ZavTopRibFac* face) const {
  const int label = GetFaceLabel(face);
  // A label of 0 is refused, so a label other than 0 has to be set on this side before the
  // question is asked.
  if (label == 0) ThrowInvalidInput();
  return label == 1;
}

// --- Dump -------------------------------------------------------------------------------------------------------

void ZavTopRibEdg::Dump() {
  // PrintShort goes by the level stored here, not by the container's present one.
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n\n---------------------- Dump ZavTop" << GetModel().name << "Edg ----------------------"
      << "\n  tag objet   : " << GetObjectTag() << "\n  tag ZavEdge : " << _Cell->GetTag();
  const auto print = [&](const auto* object, const char* missing) {
    object ? object->PrintShort() : void(out << missing);
  };
  print(_StVertex, "\n  _StVertex = NULL");
  print(_EnVertex, "\n  _EnVertex = NULL");
  print(_Face1, "\n  _Face1 = NULL");
  print(_Face2, "\n  _Face2 = NULL");
  // Prints -1 while the question has not been settled, so that a dump does not set off the query
  // on the body.
  out << "\n  _IsFreeBorder            : " << (_IsFreeBorder ? static_cast<int>(*_IsFreeBorder) : -1);
}

void ZavTopRibEdg::PrintShort() const {
  if (_DumpLevel != 0) ZavHoxOutput::GetOut() << "\n Edge[" << _Cell->GetTag() << "]";
}
