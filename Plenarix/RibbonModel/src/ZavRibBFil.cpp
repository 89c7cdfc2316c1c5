/*
 * Gathers bones and joins into one bundle, with a skin over their faces and links to other
 * bundles. A ribbon goes straight into the member lists or, while a transaction is open, into
 * _Trans, from which Commit moves it and Rollback drops it. Taking a ribbon in marks the skin as
 * out of date; UpdateSkin rebuilds it, and the link checks refuse to run before that. Links are
 * collected kind by kind and then gathered into three global lists.
 */
#include "ZavRibBFil.h"

#include <algorithm>
#include <utility>

#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavMathPlane.h"
#include "ZavRibBone.h"
#include "ZavRibContainer.h"
#include "ZavRibJoin.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"

ZavRibBFil::ZavRibBFil(ZavRibContainer* container) : ZavRibBFilBase(container, container->GetModel().bundle) {}

// --- Members ----------------------------------------------------------------------------------------------------

void ZavRibBFil::AddRibbon(ZavRibRibbon* ribbon) {
  if (!ribbon) return ZavHoxnull();
  // Outside a transaction the ribbon becomes a member at once. Inside one it waits in _Trans and
  // keeps the bundle it had until Commit.
  if (!_TransState) return TakeIn(ribbon);
  ZavRibBone* bone = ribbon->CastToBone();
  // A null bone means that the ribbon is a join. A ribbon already pending throws here, while a
  // clash with the members shows up only in Commit.
  if (!(bone ? _Trans.bones.AppendIfAbsent(bone) : _Trans.joins.AppendIfAbsent(ribbon->CastToJoin())))
    ThrowInvalidInput();
}

void ZavRibBFil::TakeIn(ZavRibRibbon* ribbon) {
  ZavRibBone* bone = ribbon->CastToBone();
  if (!(bone ? _RBones.AppendIfAbsent(bone) : _RJoins.AppendIfAbsent(ribbon->CastToJoin()))) ThrowInvalidInput();
  // A join that was kept aside at a bifurcation stops waiting once it is a full member.
  if (!bone) _RJBifs.Remove(ribbon->CastToJoin());
  // The former bundle has to be left while the ribbon still knows it, so before SetBundle replaces
  // it.
  ribbon->LeaveBundle();
  ribbon->SetBundle(this);
  _SkinUpToDate = false;
}

// Refused while a transaction is open, so that Commit compares the pending ribbons with an
// unchanged set of members.
void ZavRibBFil::RemoveRibbon(ZavRibRibbon* ribbon) {
  if (_TransState) ZavFatalErrorSimple("!_TransState", __FILE__, __LINE__);
  if (!ribbon) return ZavHoxnull();
  ZavRibBone* bone = ribbon->CastToBone();
  if (!(bone ? _RBones.Remove(bone) : _RJoins.Remove(ribbon->CastToJoin()))) ZavHoxnull();
  if (!bone) _RJBifs.Remove(ribbon->CastToJoin());
}

// The ribbons go through AddRibbon, so inside a transaction they stay pending until Commit. An
// invalid or empty bundle is refused.
void ZavRibBFil::Merge(ZavRibBFil* other) {
  if (!other) return ZavHoxnull();
  if (!other->_Valid || other->IsEmpty()) ThrowInvalidInput();
  _RJBifs.AppendIfAbsent(other->_RJBifs);
  for (ZavRibBone* bone : other->_RBones) AddRibbon(bone);
  for (ZavRibJoin* join : other->_RJoins) AddRibbon(join);
}

// Pending ribbons count as well, so a search within a transaction can tell that it has already
// found one.
bool ZavRibBFil::Contains(ZavRibRibbon* ribbon) const {
  if (!ribbon) return ZavHoxnull(), false;
  if (const ZavRibBone* bone = ribbon->CastToBone()) return _RBones.Contains(bone) || _Trans.bones.Contains(bone);
  const ZavRibJoin* join = ribbon->CastToJoin();
  return _RJoins.Contains(join) || _Trans.joins.Contains(join);
}

// Treats four lists as one: bones, joins, pending bones, pending joins. With 2 bones and 1 join,
// place 3 becomes 1 once the bones are subtracted and gives the join; place 4 becomes 2, then 1,
// and gives the first pending bone. Null past the end stops the loops that call this.
ZavRibRibbon* ZavRibBFil::NextRibbon() const {
  // The cursor belongs to the bundle, so two ribbon loops over the same bundle cannot be nested.
  int place = Advance(_RibbonCursor);
  if (place <= _RBones.Size()) return _RBones[place];
  place -= _RBones.Size();
  if (place <= _RJoins.Size()) return _RJoins[place];
  place -= _RJoins.Size();
  if (place <= _Trans.bones.Size()) return _Trans.bones[place];
  place -= _Trans.bones.Size();
  return place <= _Trans.joins.Size() ? _Trans.joins[place] : nullptr;
}

void ZavRibBFil::RequireMembers() const {
  if (IsEmpty()) ThrowInvalidInput();
}

// Counts the faces of full members only and leaves out pending ribbons.
int ZavRibBFil::GetNbFaces() const {
  int count = 0;
  for (const ZavRibBone* bone : _RBones) count += bone->GetNbFaces();
  for (const ZavRibJoin* join : _RJoins) count += join->GetNbFaces();
  return count;
}

// Searches the member bones only: a face that lies just in a join, or in a pending bone, gives
// null.
ZavRibBone* ZavRibBFil::GetBoneOnFace(const ZavTopRibFac* face) const {
  if (!face) return ZavHoxnull(), nullptr;
  const auto found =
      std::find_if(_RBones.begin(), _RBones.end(), [&](const ZavRibBone* bone) { return bone->ContainsFace(face); });
  return found == _RBones.end() ? nullptr : *found;
}

void ZavRibBFil::GetManifolds(ZavListPtrZavDeclarativeManifold& manifolds) const {
  manifolds.RemoveAll();
  for (const ZavRibBone* bone : _RBones) manifolds.Append(bone->GetManifold());
  for (const ZavRibJoin* join : _RJoins) manifolds.Append(join->GetManifold());
}

void ZavRibBFil::GetFaceWrappers(ZavListPtrZavTopRibFac& faces) const {
  faces.RemoveAll();
  // NextRibbon also runs through pending ribbons, so within a transaction this can give more faces
  // than GetNbFaces counts.
  for (ResetRibbonIterator(); const ZavRibRibbon* ribbon = NextRibbon();) faces.Append(ribbon->GetRfoFacs());
}

void ZavRibBFil::SetBifurcationFace(ZavTopRibFac* face) {
  if (!face) ZavHoxnull();
  _BifFace = face;
}

// --- Transactions -----------------------------------------------------------------------------------------------

void ZavRibBFil::BeginTrans() {
  if (_TransState) ZavFatalErrorSimple("!_TransState", __FILE__, __LINE__);
  _TransState = true;
}

// All or nothing: if a single pending ribbon is a member already, none is taken in. The
// transaction stays open either way until EndTrans.
bool ZavRibBFil::Commit() {
  if (!_TransState) ZavFatalErrorSimple("_TransState", __FILE__, __LINE__);
  // Emptying _Trans at once means that EndTrans finds nothing pending, whether the commit succeeds
  // or not.
  const Found found = std::exchange(_Trans, {});
  if (!found.bones.Intersection(_RBones).IsEmpty() || !found.joins.Intersection(_RJoins).IsEmpty()) {
    AddAnomaly();
    return false;
  }
  for (ZavRibBone* bone : found.bones) TakeIn(bone);
  for (ZavRibJoin* join : found.joins) TakeIn(join);
  return true;
}

void ZavRibBFil::Rollback() {
  if (!_TransState) ZavFatalErrorSimple("_TransState", __FILE__, __LINE__);
  _Trans = {};
  // From this level on, a bundle with a recorded anomaly loses its validity as well as its pending
  // ribbons.
  if (GetNbAnomalies() > 0 && Reaches(ZavHoxVersionLevel_RibFilOrder_BFil)) _Valid = false;
}

// Commit or Rollback has to come first, since ribbons still pending at this point are a fatal
// error.
void ZavRibBFil::EndTrans() {
  if (!_TransState) ZavFatalErrorSimple("_TransState", __FILE__, __LINE__);
  if (!_Trans.IsEmpty()) ZavFatalErrorSimple("_Trans.IsEmpty()", __FILE__, __LINE__);
  _TransState = false;
}

// --- Skin -------------------------------------------------------------------------------------------------------

void ZavRibBFil::CreateSkin() {
  if (_Skin || _RBones.IsEmpty()) ThrowInvalidInput();
  // A single bone without joins can use the skin it already has. Anything larger needs one over
  // all its faces.
  if (_RBones.Size() > 1 || !_RJoins.IsEmpty()) return UpdateSkin();
  _Skin = _RBones[1]->GetSkin();
  if (!_Skin) return ZavHoxnull();
  _Skin->SetBundle(this);
  _SkinUpToDate = true;
  // One wire bounds an open strip, two bound a ring. No other count is accepted for a bundle.
  if (_Skin->GetNbWires() < 1 || _Skin->GetNbWires() > 2) ThrowBadTopology();
}

void ZavRibBFil::UpdateSkin() {
  // TakeIn clears this flag, so the skin is built again only after a ribbon has come in.
  if (_SkinUpToDate) return;
  if (_RBones.IsEmpty()) ThrowInvalidInput();
  ZavListPtrZavTopRibFac faces;
  GetFaceWrappers(faces);
  // Nobody else needs the skin, and another bundle may have had the same faces.
  _Skin = GetContainer()->CreateExtraSkin(faces);
  _Skin->SetBundle(this);
  _SkinUpToDate = true;
  bool irregular;
  // The flag is filled in but not read: the number of wires alone decides below.
  _Skin->BuildWires(irregular);
  if (_Skin->GetNbWires() == 1 || _Skin->GetNbWires() == 2) return;
  // Below this level a wrong number of wires throws; from it on, the bundle just becomes invalid.
  if (!Reaches(ZavRfoLevel_SkinUpdate)) ThrowBadTopology();
  _Valid = false;
}

// More than a plain question: it may rebuild the skin, and so throw or make the bundle invalid. A
// bundle without bones counts as open.
bool ZavRibBFil::IsClosed() {
  if (_RBones.IsEmpty()) return false;
  UpdateSkin();
  return Reaches(ZavRfoLevel_ClosedSkins) ? _Skin->HasSeveralOuterWires() : _Skin->GetNbWires() == 2;
}

bool ZavRibBFil::SkinContainsFace(const ZavTopRibFac* face) const {
  if (!_Skin || !face) return ZavHoxnull(), false;
  return _Skin->ContainsFace(face);
}

// --- Links ------------------------------------------------------------------------------------------------------

void ZavRibBFil::Link(ZavListPtrZavRibBFil& links, ZavRibBFil* other) {
  if (!other) return ZavHoxnull();
  // A second link to the same bundle is an error, not a repeat to be passed over.
  if (!links.AppendIfAbsent(other)) ThrowInvalidInput();
}

void ZavRibBFil::AddCascadePrev(ZavRibBFil* upper) {
  // Below ZavRfoLevel_Cascades a bundle can have only one predecessor; from there on it can have
  // several different ones.
  if (!_CascPrev.IsEmpty() && !Reaches(ZavRfoLevel_Cascades)) ThrowInvalidInput();
  Link(_CascPrev, upper);
}

// Applies one of the skin's link checks to each of its wires. An outdated skin is refused because
// its wires would still follow the border from before the last ribbons came in.
void ZavRibBFil::LinkAll(void (ZavTopRibSki::*check)(const ZavTopRibWir*)) {
  if (!_SkinUpToDate) ThrowInvalidInput();
  if (!_Skin) return ZavHoxnull();
  if (_Skin->GetNbWires() == 0) ThrowInvalidInput();
  for (int i = 1; i <= _Skin->GetNbWires(); ++i) (_Skin->*check)(_Skin->GetWire(i));
}
void ZavRibBFil::LinkCascades() {
  LinkAll(&ZavTopRibSki::CheckCascLinks);
}
void ZavRibBFil::LinkNtch() {
  LinkAll(&ZavTopRibSki::CheckNtchLinks);
}
void ZavRibBFil::LinkPpln() {
  LinkAll(&ZavTopRibSki::CheckPplnLinks);
}
void ZavRibBFil::LinkRSCO() {
  LinkAll(&ZavTopRibSki::CheckRSCOLinks);
}
void ZavRibBFil::LinkSRad() {
  LinkAll(&ZavTopRibSki::CheckSRadLinks);
}
void ZavRibBFil::LinkStep() {
  LinkAll(&ZavTopRibSki::CheckStepLinks);
}
void ZavRibBFil::LinkTrtg() {
  // Without a tritangent bone nothing is done, and the state of the skin is not looked at either.
  if (std::any_of(_RBones.begin(), _RBones.end(), [](const ZavRibBone* bone) { return bone->IsTritangent(); }))
    LinkAll(&ZavTopRibSki::CheckTrtgLinks);
}

void ZavRibBFil::BuildGlobalPriorityLinks() {
  if (!_Skin) return ZavHoxnull();
  // The global lists must still be empty, because Append would otherwise put the same links in
  // twice.
  if (!_SkinUpToDate || !_GlobalLo.IsEmpty() || !_GlobalHi.IsEmpty() || !_GlobalSm.IsEmpty()) ThrowInvalidInput();
  for (const ZavListPtrZavRibBFil* links : {&_StepLo, &_TrtgLo, &_SRadLo, &_NtchLo}) _GlobalLo.Append(*links);
  for (const ZavListPtrZavRibBFil* links : {&_StepHi, &_TrtgHi, &_SRadHi, &_NtchHi}) _GlobalHi.Append(*links);
  _GlobalSm = _RSCO;
  // Cascade links have no place in the three global lists, so a bundle with any of them is
  // refused.
  if (HasCascadePrev() || HasCascadeNext()) ThrowInvalidInput();
}

// Reports contradictions on the output and changes nothing. A bundle may stand in only one of the
// three lists, and Hi and Lo must mirror each other: if B is in A's Hi, A has to be in B's Lo. For
// Sm it is enough that the other bundle does not have this one in Hi or Lo.
void ZavRibBFil::CheckGlobalPriorityLinks() const {
  const auto tell = [](bool contradicts, const char* lists) {
    if (contradicts) ZavHoxOutput::GetOut() << "CheckGlobalPriorityLinks for " << lists << "\n";
  };
  for (const ZavRibBFil* same : _GlobalSm) {
    tell(_GlobalLo.Contains(same), "Sm/Lo");
    tell(_GlobalHi.Contains(same), "Sm/Hi");
    tell(same->_GlobalHi.Contains(this), "Sm/Hi");
    tell(same->_GlobalLo.Contains(this), "Sm/Lo");
  }
  for (const ZavRibBFil* higher : _GlobalHi) {
    tell(_GlobalLo.Contains(higher), "Hi/Lo");
    tell(!higher->_GlobalLo.Contains(this), "Hi/Hi");
    tell(higher->_GlobalHi.Contains(this), "Hi/Lo");
    tell(higher->_GlobalSm.Contains(this), "Hi/Sm");
  }
  for (const ZavRibBFil* lower : _GlobalLo) {
    tell(!lower->_GlobalHi.Contains(this), "Lo/Lo");
    tell(lower->_GlobalLo.Contains(this), "Lo/Hi");
    tell(lower->_GlobalSm.Contains(this), "Lo/Sm");
  }
}

// --- Shape ------------------------------------------------------------------------------------------------------

ZavListPtrZavTopRibFac ZavRibBFil::GetCommonSupportFaces() const {
  ZavTopRibFac* common[2] = {nullptr, nullptr};
  bool isFirst = true;
  for (ResetBoneIterator(); const ZavRibBone* bone = NextBone();) {
    // A side counts only if it has a single face with a single wrapper. Otherwise its entry is
    // null.
    ZavTopRibFac* own[2] = {
        bone->GetNbSupportFaces1() == 1 && bone->GetNbSupportRfoFacs1() == 1 ? bone->GetSupportRfoFac1(1) : nullptr,
        bone->GetNbSupportFaces2() == 1 && bone->GetNbSupportRfoFacs2() == 1 ? bone->GetSupportRfoFac2(1) : nullptr};
    if (own[0] && own[0] == own[1]) ThrowBadTopology();
    // The first bone sets both candidates. Later bones may have their sides the other way round,
    // so each candidate is compared with both: after (A, B), a bone with (C, A) keeps A and drops
    // B. A dropped candidate stays null.
    for (int side = 0; side < 2; ++side)
      if (isFirst)
        common[side] = own[side];
      else if (common[side] != own[0] && common[side] != own[1])
        common[side] = nullptr;
    isFirst = false;
  }
  ZavListPtrZavTopRibFac faces;
  for (ZavTopRibFac* face : common)
    if (face) faces.Append(face);
  return faces;
}

// Gives 1 if all bones are convex, -1 if all are concave, 2 for a mixture and 8 as soon as one is
// neither. 0 is left for a bundle that has members but no bones.
int ZavRibBFil::GetConvexity() const {
  constexpr int Both = 2, Undecided = 8;
  RequireMembers();
  bool convex = false, concave = false;
  for (ResetBoneIterator(); ZavRibBone* bone = NextBone();) {
    if (!bone->IsConvexBone() && !bone->IsConcaveBone()) return Undecided;
    (bone->IsConvexBone() ? convex : concave) = true;
  }
  return convex && concave ? Both : convex ? 1 : concave ? -1 : 0;
}

// An invalid bundle answers false without looking at its bones.
bool ZavRibBFil::HasTritangentBone() const {
  for (ResetBoneIterator(); const ZavRibBone* bone = _Valid ? NextBone() : nullptr;)
    if (bone->IsTritangent()) return true;
  return false;
}

bool ZavRibBFil::GetLoneBoneEnds(ZavTopRibFac*& first, ZavTopRibFac*& second, ZavMathPlane& middle) const {
  first = second = nullptr;
  if (!_Valid) ThrowInvalidInput();
  // The size test comes first because the bone at index 1 is used right after it.
  return _RBones.Size() == 1 && _RJoins.IsEmpty() && _RBones[1]->IsTritangent() &&
         _RBones[1]->GetTritangentSymmetry(first, second, middle);
}

// The two lists run in parallel: the cone at place i has the face at place i of the other list on
// its opposite side.
void ZavRibBFil::GetConePairs(ZavListPtrZavTopRibFac& cones, ZavListPtrZavTopRibFac& others, bool planesOnly) const {
  cones.RemoveAll(), others.RemoveAll();
  for (ResetBoneIterator(); const ZavRibBone* bone = NextBone();) {
    ZavTopRibFac *cone[2] = {nullptr, nullptr}, *other[2] = {nullptr, nullptr};
    // With several faces on one side, the last cone and the last other face win.
    const auto sort = [&](int side, ZavTopRibFac* face) {
      if (face->IsCone())
        cone[side] = face;
      else if (!planesOnly || face->IsPlane())
        other[side] = face;
    };
    for (int k = 1; k <= bone->GetNbSupportRfoFacs1(); ++k) sort(0, bone->GetSupportRfoFac1(k));
    for (int k = 1; k <= bone->GetNbSupportRfoFacs2(); ++k) sort(1, bone->GetSupportRfoFac2(k));
    // Only a cone facing a side without cones makes a pair. A cone against a plane gives one entry
    // in each list, a cone against a cone gives none.
    for (int side = 0; side < 2; ++side)
      if (cone[side] && other[1 - side] && !cone[1 - side]) cones.Append(cone[side]), others.Append(other[1 - side]);
  }
}
