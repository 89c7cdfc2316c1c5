/*
 * Turns the faces of a declarative manifold into a skin with border wires, and answers questions
 * about neighbouring faces and shared edges from that skin. SetManifold comes before Init, which
 * reads the faces, and Build follows. The neighbour queries give false while there is no skin.
 * Membership in a bundle is kept apart from this, and a ribbon has one bundle at a time.
 */
#include "ZavRibRibbon.h"

#include "ZavHoxnull.h"
#include "ZavRibBFil.h"
#include "ZavRibContainer.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"
#include "ZavTopRibWir.h"

void ZavRibRibbon::Init() {
  if (_Initialised) ThrowInvalidInput();
  if (!_Manifold) return ZavHoxnull();
  _Manifold->GetFaces(_Faces);
}

void ZavRibRibbon::Build() {
  if (!_Initialised || _Faces.IsEmpty() || _Skin) ThrowInvalidInput();
  for (ZavFace* cell : _Faces) {
    ZavTopRibFac* face = GetContainer()->GetOrCreateFac(cell);
    // A face may have been created already as the neighbour of another one, without edges of its
    // own. The skin collects its border through ZavTopRibFac::GetEdges, which throws until they
    // are built.
    if (!face->AreEdgesBuilt()) face->BuildEdges();
    face->SetRibbon(this);
  }
  GetContainer()->GetRfoFacs(_Faces, _RfoFacs);
  _Skin = GetContainer()->CreateSkin(_RfoFacs, 0);
  if (!_Skin) ThrowBadTopology();
  _Skin->SetRibbon(this);
  bool irregular;
  _Skin->BuildWires(irregular);
  // One border for a strip, two for a ring; more come from holes in the ribbon.
  const int nbWires = _Skin->GetNbWires();
  // One or two wires pass at any level. Three wires throw below the NbWires level and are merely
  // counted as an anomaly from that level on.
  if (nbWires == 0 || (nbWires > 2 && !Reaches(ZavHoxVersionLevel_RibFilOrder_NbWires))) ThrowBadTopology();
  if (nbWires > 2) AddAnomaly();
}

void ZavRibRibbon::SetManifold(ZavDeclarativeManifold* manifold) {
  if (!manifold) return ZavHoxnull();
  if (_Manifold) ThrowInvalidInput();
  _Manifold = manifold;
  _Tag = manifold->GetTag();
  GetContainer()->BindManifold(manifold, this);
}

// --- Faces ------------------------------------------------------------------------------------------------------

void ZavRibRibbon::GetFaces(ZavListPtrZavFace& faces) const {
  RequireInitialised();
  faces = _Faces;
}
void ZavRibRibbon::GetRfoFacs(ZavListPtrZavTopRibFac& faces) const {
  RequireInitialised();
  faces = _RfoFacs;
}
int ZavRibRibbon::GetNbFaces() const {
  // From this level on the count comes from the manifold's faces and does not need Build; below it
  // the skin is asked, and without one the count is 0.
  if (Reaches(ZavHoxVersionLevel_RibFilOrder_BFil)) return RequireInitialised(), _Faces.Size();
  if (!_Skin) return ZavHoxnull(), 0;
  return _Skin->GetNbFaces();
}

bool ZavRibRibbon::ContainsFace(const ZavTopRibFac* face) const {
  if (!_Skin || !face) return ZavHoxnull(), false;
  return _Skin->ContainsFace(face);
}

bool ZavRibRibbon::IsEdgeNeighbourFace(const ZavTopRibFac* face) const {
  if (!_Skin || !face) return ZavHoxnull(), false;
  for (int i = 1; i <= _Skin->GetNbWires(); ++i) {
    ZavListPtrZavTopRibFac neighbours;
    _Skin->GetNeighbourFacesAlong(_Skin->GetWire(i), neighbours);
    if (neighbours.Contains(face)) return true;
  }
  return false;
}

bool ZavRibRibbon::IsNeighbourFace(const ZavTopRibFac* face) const {
  if (!_Skin || !face) return ZavHoxnull(), false;
  if (IsEdgeNeighbourFace(face)) return true;
  for (int i = 1; i <= _Skin->GetNbWires(); ++i)
    if (_Skin->GetWire(i)->HasFaceAtVertex(face)) return true;
  return false;
}

bool ZavRibRibbon::GetCommonEdges(const ZavRibRibbon* other, ZavListPtrZavTopRibEdg& edges) const {
  if (!other || !_Skin || !other->_Skin) return ZavHoxnull(), false;
  return _Skin->GetCommonEdges(other->_Skin, edges);
}

// --- Bundle -----------------------------------------------------------------------------------------------------

void ZavRibRibbon::SetBundle(ZavRibBFil* bundle) {
  if (_BFil) ThrowInvalidInput();
  if (!bundle) return ZavHoxnull();
  _BFil = bundle;
}
void ZavRibRibbon::LeaveBundle() {
  if (_BFil) _BFil->RemoveRibbon(this);
  _BFil = nullptr;
}
// A ribbon without a bundle counts as pending at every step, and as valid in IsBundleValid.
bool ZavRibRibbon::IsPropagationPending(int step) const {
  return !_BFil || _BFil->IsPropagationPending(step);
}
bool ZavRibRibbon::IsBundleValid() const {
  return !_BFil || _BFil->IsValid();
}
