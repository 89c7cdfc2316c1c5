#include "ZavSpcRmbFac.h"

#include <algorithm>

#include "ZavBldRmbFac.h"
#include "ZavCell.h"
#include "ZavHashTable.h"
#include "ZavHoxJournalList.h"
#include "ZavRmbContainer.h"
#include "ZavSpcRmbEdg.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"

ZavSpcRmbFac::ZavSpcRmbFac(ZavRmbContainer* container, ZavTopRmbFac* first)
    : ZavRmbObj(container, ZavRmbContainer::FaceTarget), _Seed(first) {
  AddFace(first);
}

// --- Its pieces -------------------------------------------------------------------------------------------------

void ZavSpcRmbFac::AddFace(ZavTopRmbFac* face) {
  if (!_Faces.AppendIfAbsent(face)) ThrowInvalidInput();
  if (!face->IsMicro()) _SolidFaces.Append(face);
  face->SetTarget(this);
}

void ZavSpcRmbFac::ChooseSeed() {
  if (_SolidFaces.IsEmpty()) ThrowInvalidInput();
  _Seed = *std::max_element(_SolidFaces.begin(), _SolidFaces.end(),
                            [](ZavTopRmbFac* a, ZavTopRmbFac* b) { return a->GetArea() < b->GetArea(); });
}

bool ZavSpcRmbFac::IsExcluded() const {
  return std::any_of(_Faces.begin(), _Faces.end(), [](const ZavTopRmbFac* face) { return face->IsIgnored(); });
}
bool ZavSpcRmbFac::IsPlane() const {
  return _Seed->IsPlane();
}
bool ZavSpcRmbFac::IsCylinder() const {
  return _Seed->IsCylinder();
}
bool ZavSpcRmbFac::IsCone() const {
  return _Seed->IsCone();
}
bool ZavSpcRmbFac::IsSphere() const {
  return _Seed->IsSphere();
}
bool ZavSpcRmbFac::IsTorus() const {
  return _Seed->IsTorus();
}

double ZavSpcRmbFac::GetArea() const {
  double area = 0;
  for (ZavTopRmbFac* face : _Faces) area += face->GetArea();
  return area;
}

// --- Its borders ------------------------------------------------------------------------------------------------

// The edges around all pieces, one after the other.
ZavListPtrZavTopRmbEdg ZavSpcRmbFac::ChainOuterBorder() const {
  ZavHashTable<ZavTopRmbEdg> met, shared;
  for (const ZavTopRmbFac* face : _Faces)
    for (ZavTopRmbEdg* edge : face->GetEdges(1))
      if (!met.Insert(edge)) shared.Insert(edge);
  ZavListPtrZavTopRmbEdg open = met.GetList().Difference(shared.GetList()), chain;
  if (open.Size() < 2) ThrowInvalidInput();
  const ZavTopRibVtx *start = open[1]->GetStVertex(), *vertex = open[1]->GetEnVertex();
  chain.Append(open[1]), open.RemoveAt(1);
  while (vertex != start) {
    const auto touches = [&](const ZavTopRmbEdg* edge) {
      return edge->GetStVertex() == vertex || edge->GetEnVertex() == vertex;
    };
    const auto next = std::find_if(open.begin(), open.end(), touches);
    if (next == open.end() || std::count_if(open.begin(), open.end(), touches) > 1) ThrowBadTopology();
    ZavTopRmbEdg* edge = *next;
    vertex = edge->GetOtherVertex(vertex);
    chain.Append(edge), open.Remove(edge);
  }
  if (!open.IsEmpty()) ThrowBadTopology();  // the pieces lie around a hole
  return chain;
}

void ZavSpcRmbFac::BuildBoundaryLoops() {
  if (!_Loops.empty()) ThrowInvalidInput();
  _Loops.push_back(IsMultiFace() ? ChainOuterBorder() : _Seed->GetEdges(1));
  for (const ZavTopRmbFac* face : _Faces)
    for (int loop = 2; loop <= face->GetNbLoops(); ++loop) _Loops.push_back(face->GetEdges(loop));
}

void ZavSpcRmbFac::BuildEdgeSpecs() {
  if (_Loops.empty() || !_EdgeSpecs.IsEmpty()) ThrowInvalidInput();
  auto* container = static_cast<ZavRmbContainer*>(GetContainer());
  const auto across = [&](const ZavTopRmbEdg* edge) {
    const ZavTopRmbFac* face =
        edge->GetFace(1)->GetTarget() == this || edge->IsFreeBorder() ? edge->GetFace(1) : edge->GetFace(2);
    const ZavTopRmbFac* other = edge->GetOtherFace(face);
    return other ? other->GetTarget() : nullptr;
  };
  for (const ZavListPtrZavTopRmbEdg& loop : _Loops) {
    // Each run of edges along one neighbour becomes one edge; the loop may begin within such a run.
    const int size = loop.Size();
    int first = 1;
    while (first < size && across(loop[first]) == across(loop[first == 1 ? size : first - 1])) ++first;
    ZavSpcRmbEdg* run = nullptr;
    for (int i = 0; i < size; ++i) {
      ZavTopRmbEdg* edge = loop[(first - 1 + i) % size + 1];
      const bool goesOn = run && across(edge) == run->GetOtherFaceSpec(this);
      if (edge->GetTargetEdge())
        run = edge->GetTargetEdge();  // made by the neighbour
      else if (goesOn)
        run->AddEdge(edge);
      else
        run = container->CreateSpcEdg(edge, this, across(edge));
      _EdgeSpecs.AppendIfAbsent(run);
    }
  }
}

// --- What it rests on -------------------------------------------------------------------------------------------

void ZavSpcRmbFac::AddSupport(ZavSpcRmbFac* support) {
  const auto continues = [&](const ZavSpcRmbFac* known) { return known->_Seed->IsSameGeometry(support->_Seed); };
  if (std::none_of(_Supports.begin(), _Supports.end(), continues)) _Supports.Append(support);
}

bool ZavSpcRmbFac::ComputeLevel() {
  if (_Level >= 0) return false;
  int highest = -1;
  for (const ZavSpcRmbFac* support : _Supports) {
    if (support->_Level < 0) return false;
    highest = std::max(highest, support->_Level);
  }
  _Level = highest + 1;
  return true;
}

// --- Result -----------------------------------------------------------------------------------------------------

void ZavSpcRmbFac::ReportToJournal(ZavHoxJournalList& journal) const {
  if (!_Rebuild || !_Rebuild->GetFace()) ThrowBadTopology();
  journal.Report(ZavJournal_Modification, {_Seed->GetCell()}, {_Rebuild->GetFace()});
  ZavListPtrZavGeometry absorbed;
  for (const ZavTopRmbFac* face : _Faces)
    if (face != _Seed) absorbed.Append(face->GetCell());
  if (!absorbed.IsEmpty()) journal.Report(ZavJournal_Absorption, absorbed, {});
}
