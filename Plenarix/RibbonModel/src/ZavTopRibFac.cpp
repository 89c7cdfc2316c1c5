/*
 * Wraps one face of the body and answers two sorts of question: what lies around it, and what its
 * surface is. For the first, BuildEdges has to run once; it lists the edges loop by loop, and the
 * neighbour, loop and step queries read that list. For the second, GetKind creates the analyser
 * and settles the kind, and the axis, normal and radius queries then read from it once and keep
 * the values. The links to a ribbon, a feature and a support side are set from outside and guarded
 * against being overwritten or misused.
 */
#include "ZavTopRibFac.h"

#include <algorithm>

#include "ZavCell.h"
#include "ZavDomain.h"
#include "ZavFaceAnalyzer.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPairingManifoldUtilities.h"
#include "ZavRibContainer.h"
#include "ZavRibCtxt.h"
#include "ZavRibRibbon.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibVtx.h"

ZavTopRibFac::ZavTopRibFac(ZavRibContainer* container, ZavFace* face)
    : ZavRibObj(container, Face), _Cell(face), _Surface(face->GetSurface()) {
  if (_Surface) {
    // A free-form surface at a distance from another one is a kind of its own.
    ZavSurface* basic = _Surface->GetBasicSurface();
    _BasicSurface = basic->IsPlane() || basic->IsATypeOf(ZavTypeId_ElementarySurface) ? basic : _Surface;
  }
}
ZavTopRibFac::~ZavTopRibFac() = default;

ZavSurface* ZavTopRibFac::GetSurface() const {
  if (!_Surface) ZavHoxnull();
  return _Surface;
}

// --- What it is a part of ---------------------------------------------------------------------------------------

void ZavTopRibFac::SetRibbon(ZavRibRibbon* ribbon) {
  if (!ribbon) return ZavHoxnull();
  // A face belongs to one ribbon at most, so a second manifold that claims it ends here.
  if (_Ribbon) ThrowInvalidInput();
  _Ribbon = ribbon;
}

void ZavTopRibFac::SetFeature(ZavRibFeature*& field, ZavRibFeature* feature) {
  if (!feature) return ZavHoxnull();
  // A feature that has not been recognised may give way to another one; a recognised one keeps its
  // place.
  if (field && field->IsRecognised()) ThrowInvalidInput();
  field = feature;
}

bool ZavTopRibFac::IsPaired() const {
  return GetContext().GetPairingMode() && ZavPairingManifoldUtilities::GetPairingManifoldGroup(GetLiveBody(), _Cell);
}

int ZavTopRibFac::GetSupportSide() const {
  if (!_Ribbon) return ZavHoxnull(), 0;
  if (!_Ribbon->CastToBone()) ThrowInvalidInput();
  return _SupportSide;
}
void ZavTopRibFac::SetSupportSide(int sides) {
  if (!_Ribbon) return ZavHoxnull();
  // A support side has meaning only on a face of a bone, so the face must have its ribbon before
  // this call.
  if (!_Ribbon->CastToBone() || sides < 0 || sides > 2) ThrowInvalidInput();
  _SupportSide = sides;
}

ZavBoneFillet* ZavTopRibFac::GetBoneFillet() const {
  if (_Ribbon) ThrowInvalidInput();
  ZavDeclarativeManifold* feature = GetLiveBody()->GetDeclarativeManifold(_Cell);
  return feature ? feature->GetAsBoneFillet() : nullptr;
}

// --- Edges ------------------------------------------------------------------------------------------------------

void ZavTopRibFac::BuildEdges() {
  if (_EdgesBuilt) ThrowInvalidInput();
  ZavHashTable<ZavTopRibEdg> edges;
  for (int loop = 1; loop <= _Cell->GetNbLoops(); ++loop) {
    // Holds the place of the first edge of each loop, counted from 1, and after the last loop one
    // place beyond the end: loops of 4 and 2 edges give 1, 5, 7.
    _LoopStarts.push_back(edges.Size() + 1);
    ZavListPtrZavEdge cells;
    _Cell->GetLoopEdges(loop, cells);
    for (ZavEdge* cell : cells) {
      bool created = false;
      // Only an edge created by this call is filled in below; one shared with a face built earlier
      // is taken as it is.
      ZavTopRibEdg* edge = GetContainer()->GetOrCreateEdg(cell, &created);
      if (created) edge->BuildVertices();
      // An edge that turns up a second time in the same face throws, since places and loops need
      // each edge to appear once.
      if (!edges.Insert(edge)) ThrowBadTopology();
      if (created) edge->BuildFaces();
    }
  }
  _Edges = edges.GetList();
  _LoopStarts.push_back(_Edges.Size() + 1);
  _EdgesBuilt = true;
}

int ZavTopRibFac::GetNbLoops() const {
  if (!_EdgesBuilt || _Edges.IsEmpty()) return ZavHoxnull(), 0;
  // The last entry is the end mark and no loop, so 1, 5, 7 means two loops.
  return static_cast<int>(_LoopStarts.size()) - 1;
}

void ZavTopRibFac::GetEdges(ZavListPtrZavTopRibEdg& edges, int loop) const {
  const int nbLoops = _EdgesBuilt ? GetNbLoops() : 0;
  if (nbLoops == 0 || loop < 0 || loop > nbLoops) ThrowInvalidInput();
  edges.RemoveAll();
  // Loop 0 stands for the whole face. With starts 1, 5, 7, loop 2 takes the places 5 and 6.
  const int first = loop == 0 ? 1 : _LoopStarts[loop - 1];
  const int end = loop == 0 ? _Edges.Size() + 1 : _LoopStarts[loop];
  for (int i = first; i < end; ++i) edges.Append(_Edges[i]);
}

void ZavTopRibFac::GetNeighbourFaces(ZavListPtrZavTopRibFac& faces, int loop, ZavListPtrZavTopRibEdg* over) const {
  ZavListPtrZavTopRibEdg edges;
  GetEdges(edges, loop);
  ZavHashTable<ZavTopRibFac> found;
  if (over) over->RemoveAll();
  for (ZavTopRibEdg* edge : edges) {
    ZavTopRibFac* face = edge->GetOtherFace(this);
    // A face met over several edges is listed once, and `over` gets the edge at which it was first
    // met, so the two lists run in parallel. A free border has no face across and adds nothing.
    if (face && found.Insert(face) && over) over->Append(edge);
  }
  faces = found.GetList();
}

void ZavTopRibFac::GetNeighbourRibbons(ZavListPtrZavRibRibbon& ribbons, int loop) const {
  ZavListPtrZavTopRibFac faces;
  GetNeighbourFaces(faces, loop);
  ribbons.RemoveAll();
  // Faces without a ribbon and those of this face's own ribbon drop out.
  for (const ZavTopRibFac* face : faces)
    if (face->_Ribbon && face->_Ribbon != _Ribbon) ribbons.AppendIfAbsent(face->_Ribbon);
}

int ZavTopRibFac::GetCommonVertices(const ZavTopRibFac* other, ZavListPtrZavTopRibVtx& vertices) const {
  if (!other) return ZavHoxnull(), 0;
  if (!_EdgesBuilt || !other->_EdgesBuilt) ThrowInvalidInput();
  const auto collect = [](const ZavTopRibFac* face) {
    ZavListPtrZavTopRibVtx ends;
    for (const ZavTopRibEdg* edge : face->_Edges) ends.Append(edge->GetStVertex()), ends.Append(edge->GetEnVertex());
    return ends;
  };
  vertices = collect(other).Intersection(collect(this));
  return vertices.Size();
}

// Places count from 1; 0 means that the edge is null or not one of this face.
int ZavTopRibFac::GetPlaceOfEdge(const ZavTopRibEdg* edge) const {
  return edge ? _Edges.Locate(edge) : 0;
}

int ZavTopRibFac::GetLoopOfEdge(const ZavTopRibEdg* edge) const {
  const int place = GetPlaceOfEdge(edge);
  if (place == 0) return ZavHoxnull(), 0;
  // Finds the first start beyond the place, whose index is the loop number: with starts 1, 5, 7,
  // place 4 gives loop 1 and place 5 gives loop 2.
  return static_cast<int>(std::upper_bound(_LoopStarts.begin(), _LoopStarts.end(), place) - _LoopStarts.begin());
}

ZavTopRibEdg* ZavTopRibFac::GetEdgeBeside(const ZavTopRibEdg* edge, int step) const {
  if (!edge) return ZavHoxnull(), nullptr;
  const int place = GetPlaceOfEdge(edge);
  if (!_EdgesBuilt || place == 0) ThrowInvalidInput();
  const int loop = GetLoopOfEdge(edge), first = _LoopStarts[loop - 1], size = _LoopStarts[loop] - first;
  // The size is added so that a step back from the first edge stays positive: in a loop that
  // starts at 5 with 2 edges, step -1 from place 5 gives 5 + (0 - 1 + 2) % 2 = 6. A step may go
  // back by one full round at most.
  return _Edges[first + (place - first + step + size) % size];
}

// Adds to the list without emptying it first, unlike GetEdges.
void ZavTopRibFac::GetEdgesWithLabel(ZavListPtrZavTopRibEdg& edges, int label) const {
  for (ZavTopRibEdg* edge : _Edges)
    if (edge->GetFaceLabel(this) == label) edges.Append(edge);
}

// --- Its surface ------------------------------------------------------------------------------------------------

ZavTopRibFac::Kind ZavTopRibFac::GetKind() {
  if (_Kind != Kind::Unknown) return _Kind;
  _Analyzer = ZavCreateFaceAnalyzer(GetSoftwareConfiguration(), _Cell);
  // The first test that holds decides, so a face that the analyser finds both cylindrical and
  // axial is a Cylinder. Other is stored as well, which keeps the analyser from being created
  // again.
  return _Kind = _Analyzer->IsPlane()      ? Kind::Plane
                 : _Analyzer->IsCylinder() ? Kind::Cylinder
                 : _Analyzer->IsAxial()    ? Kind::Axial
                 : _Analyzer->IsCone()     ? Kind::Cone
                 : _Analyzer->IsSphere()   ? Kind::Sphere
                 : _Analyzer->IsTorus()    ? Kind::Torus
                                           : Kind::Other;
}

void ZavTopRibFac::ReadAxis() {
  // The slot `value` depends on the kind: GetRadius reads it for a cylinder or a sphere,
  // GetConeAngle for a cone. Slots that a kind does not fill keep their initial values, and the
  // getters name the kinds that they accept for this reason.
  double value = 0, minorRadius = 0;
  ZavMathDirection direction;
  ZavMathPoint point;
  bool known = false;
  switch (_Kind) {
    case Kind::Plane:
      known = _Analyzer->GetPlane(point, direction);
      break;
    case Kind::Cylinder:
      known = _Analyzer->GetCylinder(point, direction, value);
      break;
    case Kind::Axial:
      known = _Analyzer->GetAxis(direction);
      break;
    case Kind::Cone:
      known = _Analyzer->GetCone(point, direction, value);
      break;
    case Kind::Sphere:
      known = _Analyzer->GetSphere(point, value);
      break;
    case Kind::Torus:
      known = _Analyzer->GetTorus(point, direction, value, minorRadius);
      break;
    case Kind::Unknown:
    case Kind::Other:
      ThrowInvalidInput();
  }
  if (!known) ThrowBadTopology();
  _Axis = Axis{point, direction, value, minorRadius};
}

// GetKind must have run before: while the kind is Unknown, it matches none of the lists passed by
// the getters and the call throws.
const ZavTopRibFac::Axis& ZavTopRibFac::GetAxis(std::initializer_list<Kind> kinds) {
  if (!_Analyzer) ZavHoxnull();
  if (std::find(kinds.begin(), kinds.end(), _Kind) == kinds.end()) ThrowInvalidInput();
  if (!_Axis) ReadAxis();
  return *_Axis;
}

ZavMathDirection ZavTopRibFac::GetAxisDirection() {
  return GetAxis({Kind::Cylinder, Kind::Cone, Kind::Axial, Kind::Torus}).direction;
}
ZavMathDirection ZavTopRibFac::GetPlaneNormal() {
  return GetAxis({Kind::Plane}).direction;
}
bool ZavTopRibFac::IsParallelPlane(ZavTopRibFac* other, double angle) {
  // Testing both kinds first matters, as GetPlaneNormal throws on a face that is not a plane.
  return IsPlane() && other->IsPlane() && GetPlaneNormal().IsParallel(other->GetPlaneNormal(), angle);
}
ZavMathPoint ZavTopRibFac::GetAxisPoint() {
  return GetAxis({Kind::Plane, Kind::Cylinder, Kind::Cone}).point;
}
double ZavTopRibFac::GetRadius() {
  return GetAxis({Kind::Cylinder, Kind::Sphere}).value;
}
double ZavTopRibFac::GetConeAngle() {
  return GetAxis({Kind::Cone}).value;
}

ZavMathDirection ZavTopRibFac::GetOrientedPlaneNormal() {
  const ZavMathDirection normal = GetPlaneNormal();
  const short side = GetShell()->GetOrientation(_Cell);
  ZavMathVector own;
  if (side == 0 || !_Cell->EvalNormal(_Cell->GetInnerParam(), own)) ThrowBadTopology();
  // Against the shell the face's normal points into the material.
  const bool inwards = normal.Dot(own) * (side < 0 ? -1 : 1) > 0;
  return inwards ? -normal : normal;
}

double ZavTopRibFac::GetArea() {
  if (!_Area) _Area = _Cell->GetArea();
  return *_Area;
}
ZavMathPoint ZavTopRibFac::GetInnerPoint() const {
  return _Cell->GetInnerPoint();
}

int ZavTopRibFac::GetBasicType() {
  if (_BasicType != Unclassified) return _BasicType;
  // Without a basic surface the type stays Unclassified and is looked at again on the next call.
  if (!_BasicSurface) return ZavHoxnull(), _BasicType;
  static constexpr int types[] = {ZavTypeId_Plane,
                                  ZavTypeId_Cylinder,
                                  ZavTypeId_Cone,
                                  ZavTypeId_Sphere,
                                  ZavTypeId_Torus,
                                  ZavTypeId_ExtrusionSurface,
                                  ZavTypeId_RevolutionSurface,
                                  ZavTypeId_WrappingSurface,
                                  ZavTypeId_ReferenceSurface};
  const auto found =
      std::find_if(std::begin(types), std::end(types), [&](int type) { return _BasicSurface->IsATypeOf(type); });
  // The first type in the list that fits wins, and a surface that fits none is kept as the general
  // one.
  return _BasicType = found == std::end(types) ? static_cast<int>(ZavTypeId_Surface) : *found;
}

ZavSurface* ZavTopRibFac::GetBasicReference() {
  if (!IsBasicType6080004Or60e0004()) ThrowInvalidInput();
  return _BasicSurface->GetBasicSurface();
}

bool ZavTopRibFac::HasSameBasicReference(ZavTopRibFac* other) {
  if (!other) return ZavHoxnull(), false;
  const ZavSurface* reference = GetBasicReference();
  // References are compared by address, and two null ones do not count as the same. Either face
  // throws if its basic type has no reference to offer.
  return other->GetBasicReference() == reference && reference;
}

// --- Dump -------------------------------------------------------------------------------------------------------

void ZavTopRibFac::Dump() {
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n\n---------------------- Dump ZavTop" << GetModel().name << "Fac ----------------------"
      << "\n  tag objet   : " << GetObjectTag() << "\n  tag ZavFace : " << _Cell->GetTag();
  if (_DumpLevel >= 2 && _Surface) out << "\n  _Surf       : " << _Surface->GetTag();
}

void ZavTopRibFac::PrintShort() const {
  if (_DumpLevel != 0) ZavHoxOutput::GetOut() << "\n Face[" << _Cell->GetTag() << "]";
}
