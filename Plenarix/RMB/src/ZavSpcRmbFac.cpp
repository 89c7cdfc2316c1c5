/*
 * Collects faces that stand for a single surface, finds the borders they share with neighbouring
 * targets and ranks the target by what it rests on. The seed answers for the kind of surface,
 * while the area is summed over the pieces. Pieces have to be added to all targets before
 * BuildEdgeSpecs looks across their edges, and supports before ComputeLevel.
 */
#include "ZavSpcRmbFac.h"

#include <algorithm>

#include "ZavCell.h"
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
  face->SetTarget(this);
}

ZavListPtrZavTopRmbFac ZavSpcRmbFac::GetMeasuredFaces() const {
  // Falls back to all pieces when none is solid, so the result is empty only if _Faces is, and
  // ChooseSeed can dereference its maximum.
  const ZavListPtrZavTopRmbFac solid = ZavTopRmbFac::SolidOnes(_Faces);
  return solid.IsEmpty() ? _Faces : solid;
}

void ZavSpcRmbFac::ChooseSeed() {
  const ZavListPtrZavTopRmbFac faces = GetMeasuredFaces();
  _Seed = *std::max_element(faces.begin(), faces.end(),
                            [](ZavTopRmbFac* a, ZavTopRmbFac* b) { return a->GetArea() < b->GetArea(); });
}

bool ZavSpcRmbFac::IsExcluded() const {
  // One ignored piece excludes the whole target.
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

void ZavSpcRmbFac::BuildEdgeSpecs() {
  // Borders are built once; a call after some were found throws.
  if (!_EdgeSpecs.IsEmpty()) ThrowInvalidInput();
  auto* container = static_cast<ZavRmbContainer*>(GetContainer());
  for (const ZavTopRmbFac* face : _Faces)
    for (ZavTopRmbEdg* edge : face->GetEdges(0)) {
      const ZavTopRmbFac* beyond = edge->GetOtherFace(face);
      ZavSpcRmbFac* other = beyond ? beyond->GetTarget() : nullptr;
      // An edge between two pieces of this target is an inner one, no border. Where nothing lies
      // beyond, other is null, and such edges gather in one group because null matches null below.
      if (other == this) continue;
      const auto known = std::find_if(_EdgeSpecs.begin(), _EdgeSpecs.end(),
                                      [&](const auto* spec) { return spec->GetOtherFaceSpec(this) == other; });
      if (edge->GetTargetEdge())
        _EdgeSpecs.AppendIfAbsent(edge->GetTargetEdge());  // made by the neighbour
      else if (known != _EdgeSpecs.end())
        (*known)->AddEdge(edge);
      else
        _EdgeSpecs.Append(container->CreateSpcEdg(edge, this, other));
    }
}

// --- What it rests on -------------------------------------------------------------------------------------------

void ZavSpcRmbFac::AddSupport(ZavSpcRmbFac* support) {
  // Supports whose seeds share a geometry count as one, so the second of them is dropped.
  const auto continues = [&](const ZavSpcRmbFac* known) { return known->_Seed->IsSameGeometry(support->_Seed); };
  if (std::none_of(_Supports.begin(), _Supports.end(), continues)) _Supports.Append(support);
}

bool ZavSpcRmbFac::ComputeLevel() {
  // A level of 0 or more is final; false tells the caller that this call changed nothing.
  if (_Level >= 0) return false;
  int highest = -1;
  for (const ZavSpcRmbFac* support : _Supports) {
    if (support->_Level < 0) return false;
    highest = std::max(highest, support->_Level);
  }
  // Without supports this gives -1 + 1 = 0; on supports of levels 0 and 2 it gives 3.
  _Level = highest + 1;
  return true;
}
