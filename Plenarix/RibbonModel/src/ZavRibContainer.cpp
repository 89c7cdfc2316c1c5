/*
 * Makes the objects of one ribbon computation and finds them again. Cells of the body get one
 * wrapper each, bound in a map, so that asking twice gives the same wrapper; manifolds are bound
 * to ribbons in the same way. Wires and skins are indexed by their edges and faces, which is how
 * equal ones are recognised. The context can be set once, and the bones must be put in order
 * before the first bundle is made. On destruction the container can write its objects out.
 */
#include "ZavRibContainer.h"

#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavRibBFil.h"
#include "ZavRibBone.h"
#include "ZavRibJoin.h"
#include "ZavRibLnkr.h"
#include "ZavTopData.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRibWir.h"
#include "ZavfynProjectPilot.h"

ZavRibContainer::ZavRibContainer(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody,
                                 ZavDomain* shell, ZavRibModel& model)
    : _Model(model), _Factory(factory), _TopData(topData), _LiveBody(liveBody), _Shell(shell) {
  // The initialisers merely copy the pointers; the lines after this one dereference them.
  if (!factory || !topData || !liveBody || !shell) ZavHoxnull(), ThrowInvalidInput();
  _InputBody = liveBody->GetBody();
  _Configuration = topData->GetSoftwareConfiguration();
  _Resolution = factory->GetResolution();
  ZavToleranceError(*factory->GetTolerance());
  _AngleTolerance = factory->GetTolerance()->GetAngle();
  _DumpLevel = ZavMathDebug::integerGetEnv(model.dumpSetting);
}

ZavRibContainer::~ZavRibContainer() {
  // Has to come first, while the wrappers it walks through are still there.
  Dump();
  _BFilLists.clear();  // they take their storage out of the registered lists
}

void ZavRibContainer::SetContext(ZavRibCtxt* context) {
  // A second context is refused as well as a null one, so the context cannot change once it is
  // set.
  if (!context || _Context) ThrowInvalidInput();
  _Context = context;
}

void ZavRibContainer::ThrowBadTopology(const std::source_location& place) {
  throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, place.file_name(), static_cast<int>(place.line()));
}
void ZavRibContainer::ThrowInvalidInput(const std::source_location& place) {
  throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, place.file_name(), static_cast<int>(place.line()));
}

// --- Making -----------------------------------------------------------------------------------------------------

ZavRibBone* ZavRibContainer::CreateBone() {
  _Bones.Append(Make<ZavRibBone>());
  // The same bone stands in both lists. ReorderBones rearranges _Bones, while _Ribbons keeps the
  // order of creation, mixed with the joins.
  _Ribbons.Append(_Bones[_Bones.Size()]);
  return _Bones[_Bones.Size()];
}

ZavRibJoin* ZavRibContainer::CreateJoin() {
  _Joins.Append(Make<ZavRibJoin>());
  _Ribbons.Append(_Joins[_Joins.Size()]);
  return _Joins[_Joins.Size()];
}

ZavRibBFil* ZavRibContainer::CreateBFil() {
  // From the first bundle in this list on, ReorderBones refuses to run.
  _BFils.Append(Keep(MakeBFil()));
  return _BFils[_BFils.Size()];
}
// The caller owns this one: it is not entered in _BFils and so does not block ReorderBones.
std::unique_ptr<ZavRibBFil> ZavRibContainer::MakeBFil() {
  return std::make_unique<ZavRibBFil>(this);
}
ZavRibLnkr* ZavRibContainer::CreateLnkr() {
  // There is one linker per container; asking for a second is an error and does not return the
  // first.
  if (_Lnkr) ThrowInvalidInput();
  return _Lnkr = Make<ZavRibLnkr>();
}

// Shared by the three kinds of cell: the type of the cell picks the Wrap overload, and cast picks
// the matching view of a wrapper already bound. A new wrapper is kept, listed and bound, in that
// order.
template <class Wrapper, class Cell>
Wrapper* ZavRibContainer::GetOrCreate(Cell* cell, Wrapper* (ZavRibObj::*cast)(), ZavListPtr<Wrapper>& wrappers,
                                      bool* created) {
  // Set before the early returns, so the caller's flag is valid on each path.
  if (created) *created = false;
  if (!cell) return ZavHoxnull(), nullptr;
  if (ZavRibObj* bound = GetCellWrapper(cell)) {
    Wrapper* wrapper = (bound->*cast)();
    // The cell is bound, but to a wrapper of another kind; the caller gets null and nothing new is
    // made.
    if (!wrapper) ZavHoxnull();
    return wrapper;
  }
  Wrapper* wrapper = Keep(Wrap(cell));
  wrappers.Append(wrapper);
  BindCell(cell, wrapper);
  if (created) *created = true;
  return wrapper;
}

std::unique_ptr<ZavTopRibVtx> ZavRibContainer::Wrap(ZavVertex* vertex) {
  return std::make_unique<ZavTopRibVtx>(this, vertex);
}
std::unique_ptr<ZavTopRibEdg> ZavRibContainer::Wrap(ZavEdge* edge) {
  return std::make_unique<ZavTopRibEdg>(this, edge);
}
std::unique_ptr<ZavTopRibFac> ZavRibContainer::Wrap(ZavFace* face) {
  return std::make_unique<ZavTopRibFac>(this, face);
}

ZavTopRibVtx* ZavRibContainer::GetOrCreateVtx(ZavVertex* vertex, bool* created) {
  return GetOrCreate(vertex, &ZavRibObj::CastToVtx, _Vtxs, created);
}
ZavTopRibEdg* ZavRibContainer::GetOrCreateEdg(ZavEdge* edge, bool* created) {
  return GetOrCreate(edge, &ZavRibObj::CastToEdg, _Edgs, created);
}
ZavTopRibFac* ZavRibContainer::GetOrCreateFac(ZavFace* face, bool* created) {
  return GetOrCreate(face, &ZavRibObj::CastToFac, _Facs, created);
}

ZavListPtrZavTopRibWir ZavRibContainer::FindWires(const ZavListPtrZavTopRibEdg& edges) const {
  ZavListPtrZavTopRibWir same;
  // Looking under one edge is enough, because AddWire enters a wire under each of its edges. The
  // list must not be empty; both callers test that.
  const auto candidates = _WiresOfEdge.find(edges[1]);
  if (candidates != _WiresOfEdge.end())
    for (ZavTopRibWir* wire : candidates->second)
      if (wire->HasSameEdges(edges)) same.Append(wire);
  return same;
}

// Enters the wire without looking for an equal one; that is left to the callers.
ZavTopRibWir* ZavRibContainer::AddWire(const ZavListPtrZavTopRibEdg& edges) {
  ZavTopRibWir* wire = Make<ZavTopRibWir>(edges);
  _Wires.Append(wire);
  for (const ZavTopRibEdg* edge : edges) _WiresOfEdge[edge].Append(wire);
  return wire;
}

// Makes a new wire even when an equal one exists, and then links the two. The first call for a set
// of edges gives a single wire, the second gives its twin, and a third finds two and throws.
ZavTopRibWir* ZavRibContainer::CreateTwinWire(const ZavListPtrZavTopRibEdg& edges, bool* hasTwin) {
  if (hasTwin) *hasTwin = false;
  if (edges.IsEmpty()) return ZavHoxnull(), nullptr;
  // The search must come before AddWire, or the new wire would find itself.
  const ZavListPtrZavTopRibWir same = FindWires(edges);
  if (same.Size() > 1) ThrowBadTopology();
  ZavTopRibWir* wire = AddWire(edges);
  if (same.Size() == 1) {
    wire->SetTwin(same[1]);
    same[1]->SetTwin(wire);
    if (hasTwin) *hasTwin = true;
  }
  return wire;
}

ZavTopRibWir* ZavRibContainer::FindOrCreateWire(const ZavListPtrZavTopRibEdg& edges, bool* created) {
  if (created) *created = false;
  if (edges.IsEmpty()) return ZavHoxnull(), nullptr;
  const ZavListPtrZavTopRibWir same = FindWires(edges);
  // Twins have the same edges, so there may be two; the first one entered is returned.
  if (!same.IsEmpty()) return same[1];
  if (created) *created = true;
  return AddWire(edges);
}

// Stays out of _Wires and of the index, so later searches do not find it and the dump does not
// show it.
ZavTopRibWir* ZavRibContainer::CreateWireApart(const ZavListPtrZavTopRibEdg& edges) {
  return Make<ZavTopRibWir>(edges);
}

ZavTopRibSki* ZavRibContainer::CreateSkin(const ZavListPtrZavTopRibFac& faces, int mode) {
  if (faces.IsEmpty()) return ZavHoxnull(), nullptr;
  // An equal skin would be listed under this face too, so the other faces need no search. Unlike
  // FindOrCreateWire, a match yields null and not the existing skin.
  for (const ZavTopRibSki* skin : _SkinsOfFace[faces[1]])
    if (skin->HasSameFaces(faces)) return ZavHoxnull(), nullptr;
  ZavTopRibSki* skin = Make<ZavTopRibSki>(faces, mode);
  _Skins.Append(skin);
  for (const ZavTopRibFac* face : faces) _SkinsOfFace[face].Append(skin);
  return skin;
}

// Neither compared with other skins nor indexed, so it may repeat the faces of an existing one.
ZavTopRibSki* ZavRibContainer::CreateExtraSkin(const ZavListPtrZavTopRibFac& faces) {
  if (faces.IsEmpty()) return ZavHoxnull(), nullptr;
  return Make<ZavTopRibSki>(faces, ZavTopRibSki::Apart);
}

// --- Finding ----------------------------------------------------------------------------------------------------

void ZavRibContainer::BindManifold(const ZavManifold* manifold, ZavRibRibbon* ribbon) {
  if (!manifold || !ribbon) return ZavHoxnull();
  // emplace leaves an existing entry alone and reports false, so a manifold cannot move to another
  // ribbon unnoticed.
  if (!_RibbonOfManifold.emplace(manifold, ribbon).second) ThrowBadTopology();
}

void ZavRibContainer::BindCell(const ZavCell* cell, ZavRibObj* wrapper) {
  if (!cell || !wrapper) return ZavHoxnull();
  const int dimension = cell->GetDimension();
  // Dimension 0 needs a vertex wrapper, 1 an edge wrapper and 2 a face wrapper; any other
  // dimension does not fit.
  const bool fits = dimension == 0   ? wrapper->CastToVtx() != nullptr
                    : dimension == 1 ? wrapper->CastToEdg() != nullptr
                                     : dimension == 2 && wrapper->CastToFac();
  // The || keeps a wrapper of the wrong kind from entering the map before the throw.
  if (!fits || !_WrapperOfCell.emplace(cell, wrapper).second) ThrowBadTopology();
}

// A lookup that creates nothing: a cell without a wrapper gives null, and GetOrCreate takes that
// as the sign to make one.
ZavRibObj* ZavRibContainer::GetCellWrapper(const ZavCell* cell) const {
  if (!cell) return ZavHoxnull(), nullptr;
  if (cell->GetDimension() > 2) ThrowBadTopology();
  const auto found = _WrapperOfCell.find(cell);
  return found == _WrapperOfCell.end() ? nullptr : found->second;
}

ZavRibBone* ZavRibContainer::GetBoneOfManifold(const ZavManifold* manifold) const {
  if (!manifold) return ZavHoxnull(), nullptr;
  const auto found = _RibbonOfManifold.find(manifold);
  // An unbound manifold is an ordinary answer here and gives null without ZavHoxnull.
  return found == _RibbonOfManifold.end() ? nullptr : found->second->CastToBone();
}

ZavRibJoin* ZavRibContainer::GetJoinOfManifold(const ZavManifold* manifold) const {
  if (!manifold) return ZavHoxnull(), nullptr;
  const auto found = _RibbonOfManifold.find(manifold);
  return found == _RibbonOfManifold.end() ? nullptr : found->second->CastToJoin();
}

// Replaces the contents of the list. Null manifolds and those without a bone are passed over, and
// a bone shared by several manifolds appears once.
void ZavRibContainer::GetBonesOfManifolds(const ZavListPtr<ZavBoneFillet>& manifolds,
                                          ZavListPtrZavRibBone& bones) const {
  bones.RemoveAll();
  for (const ZavBoneFillet* manifold : manifolds)
    if (ZavRibBone* bone = manifold ? GetBoneOfManifold(manifold) : nullptr) bones.AppendIfAbsent(bone);
}

void ZavRibContainer::GetJoinsOfManifolds(const ZavListPtr<ZavJointFillet>& manifolds,
                                          ZavListPtrZavRibJoin& joins) const {
  joins.RemoveAll();
  for (const ZavJointFillet* manifold : manifolds)
    if (ZavRibJoin* join = manifold ? GetJoinOfManifold(manifold) : nullptr) joins.AppendIfAbsent(join);
}

void ZavRibContainer::GetRfoFacs(const ZavListPtrZavFace& faces, ZavListPtrZavTopRibFac& wrappers) const {
  wrappers.RemoveAll();
  for (const ZavFace* face : faces) {
    // Faces without a wrapper are reported and left out, so the result can be shorter than the
    // input and positions need not match.
    ZavRibObj* wrapper = face ? GetCellWrapper(face) : nullptr;
    if (wrapper)
      wrappers.Append(wrapper->CastToFac());
    else
      ZavHoxnull();
  }
}

// Adds to what the list already holds, whereas GetRfoFacs clears its result first.
void ZavRibContainer::GetFaces(const ZavListPtrZavTopRibFac& wrappers, ZavListPtrZavFace& faces) {
  for (const ZavTopRibFac* wrapper : wrappers) faces.AppendIfAbsent(wrapper->GetCell());
}

// --- Lists of bundles -------------------------------------------------------------------------------------------

HTLpZavRibBFil* ZavRibContainer::CreateBFilList(int& index) {
  constexpr int Threshold = 10;
  _BFilLists.push_back(std::make_unique<HTLpZavRibBFil>(this, HTLpZavRibObj::Automatic, Threshold));
  // Numbers start at 1. After three lists, deleting number 2 leaves an empty slot, and the next
  // list becomes number 4.
  index = static_cast<int>(_BFilLists.size());
  return _BFilLists.back().get();
}

void ZavRibContainer::DeleteBFilList(int index) {
  if (index < 1 || index > static_cast<int>(_BFilLists.size())) ThrowInvalidInput();
  _BFilLists[index - 1].reset();  // the numbers of the others stay
}

// Takes over the storage, which lives until DeleteRegisteredList is called with its address or the
// container goes.
void ZavRibContainer::RegisterList(std::unique_ptr<HTLpZavRibObj> storage) {
  _RegisteredLists.push_back(std::move(storage));
}

void ZavRibContainer::DeleteRegisteredList(const HTLpZavRibObj* storage) {
  // Compares addresses; a pointer that is not registered removes nothing.
  std::erase_if(_RegisteredLists, [&](const auto& list) { return list.get() == storage; });
}

// --- Order of the bones -----------------------------------------------------------------------------------------

void ZavRibContainer::ReorderBones() {
  // Needs at least one bone or join, and has to run before any bundle is in _BFils.
  if ((_Bones.IsEmpty() && _Joins.IsEmpty()) || !_BFils.IsEmpty()) ThrowInvalidInput();
  if (_Bones.Size() <= 1) return;
  // Worked out at the first need and kept for later calls.
  if (!_Centre) _Centre = _Shell->GetBoundingBox().GetBoxCenter();
  std::vector<ZavRibBone*> chain;
  // Sorting by insertion: each bone goes in front of the first one it is before, or to the end.
  // Bones ranked 2, 3, 1 give 2, then 2 3, then 1 2 3. Where neither is before the other, the
  // earlier order stays.
  for (ZavRibBone* bone : _Bones)
    chain.insert(std::find_if(chain.begin(), chain.end(), [&](ZavRibBone* other) { return bone->IsBefore(other); }),
                 bone);
  _Bones.RemoveAll();
  for (std::size_t i = 0; i < chain.size(); ++i) {
    _Bones.Append(chain[i]);
    // Links each bone to its follower; no follower is set for the last one here.
    if (i > 0) chain[i - 1]->SetNext(chain[i]);
  }
}

// --- Dump -------------------------------------------------------------------------------------------------------

void ZavRibContainer::Dump() const {
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  // Levels 1 to 9 write the objects between head and foot. From 10 on only the closing text
  // appears, and at 0 or below nothing does.
  if (_DumpLevel > 0 && _DumpLevel < 10) {
    out << "\n" << _Model.dumpHead;
    DumpObjects();
    out << "\n" << _Model.dumpFoot << "\n";
  }
  if (_DumpLevel > 0) out << _Model.dumpEnd;
}

// Walks the container's own lists, so wires and skins made apart are missing from the output.
void ZavRibContainer::DumpObjects() const {
  for (ZavTopRibVtx* vertex : _Vtxs) vertex->Dump();
  for (ZavTopRibEdg* edge : _Edgs) edge->Dump();
  for (ZavTopRibFac* face : _Facs) face->Dump();
  for (ZavTopRibSki* skin : _Skins) skin->Dump();
  for (ZavTopRibWir* wire : _Wires) wire->Dump();
}
