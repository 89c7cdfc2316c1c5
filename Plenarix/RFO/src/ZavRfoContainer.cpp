#include "ZavRfoContainer.h"

#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBari.h"
#include "ZavRfoBone.h"
#include "ZavRfoBoss.h"
#include "ZavRfoCasc.h"
#include "ZavRfoJoin.h"
#include "ZavRfoLnkr.h"
#include "ZavRfoRaid.h"
#include "ZavRfoStif.h"
#include "ZavTopData.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoSki.h"
#include "ZavTopRfoVtx.h"
#include "ZavTopRfoWir.h"
#include "ZavfynProjectPilot.h"

ZavRfoContainer::ZavRfoContainer(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody,
                                 ZavDomain* shell)
    : _Factory(factory), _TopData(topData), _LiveBody(liveBody), _Shell(shell) {
  if (!factory || !topData || !liveBody || !shell) ZavHoxnull(), ThrowInvalidInput();
  _InputBody = liveBody->GetBody();
  _Configuration = topData->GetSoftwareConfiguration();
  _Resolution = factory->GetResolution();
  ZavToleranceError(*factory->GetTolerance());
  _AngleTolerance = factory->GetTolerance()->GetAngle();
  _DumpLevel = ZavMathDebug::integerGetEnv("RFO_Dump");
}

ZavRfoContainer::~ZavRfoContainer() {
  Dump();
  _BFilLists.clear();  // they take their storage out of the registered lists
}

void ZavRfoContainer::SetContext(ZavRfoCtxt* context) {
  if (!context || _Context) ThrowInvalidInput();
  _Context = context;
}

void ZavRfoContainer::ThrowBadTopology(const std::source_location& place) {
  throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, place.file_name(), static_cast<int>(place.line()));
}
void ZavRfoContainer::ThrowInvalidInput(const std::source_location& place) {
  throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, place.file_name(), static_cast<int>(place.line()));
}

// --- Making -----------------------------------------------------------------------------------------------------

ZavRfoBone* ZavRfoContainer::CreateBone() {
  _Bones.Append(Make<ZavRfoBone>());
  _Ribbons.Append(_Bones[_Bones.Size()]);
  return _Bones[_Bones.Size()];
}

ZavRfoJoin* ZavRfoContainer::CreateJoin() {
  _Joins.Append(Make<ZavRfoJoin>());
  _Ribbons.Append(_Joins[_Joins.Size()]);
  return _Joins[_Joins.Size()];
}

ZavRfoBFil* ZavRfoContainer::CreateBFil() {
  _BFils.Append(Make<ZavRfoBFil>());
  return _BFils[_BFils.Size()];
}
ZavRfoBoss* ZavRfoContainer::CreateBoss() {
  _Bosses.Append(Make<ZavRfoBoss>());
  return _Bosses[_Bosses.Size()];
}
ZavRfoStif* ZavRfoContainer::CreateStif() {
  _Stifs.Append(Make<ZavRfoStif>());
  return _Stifs[_Stifs.Size()];
}
ZavRfoBari* ZavRfoContainer::CreateBari() {
  return MakeOnce(_Bari);
}
ZavRfoRaid* ZavRfoContainer::CreateRaid() {
  return MakeOnce(_Raid);
}
ZavRfoCasc* ZavRfoContainer::CreateCasc() {
  return MakeOnce(_Casc);
}
ZavRfoLnkr* ZavRfoContainer::CreateLnkr() {
  return MakeOnce(_Lnkr);
}

template <class Wrapper, class Cell>
Wrapper* ZavRfoContainer::GetOrCreate(Cell* cell, Wrapper* (ZavRfoObj::*cast)(), ZavListPtr<Wrapper>& wrappers,
                                      bool* created) {
  if (created) *created = false;
  if (!cell) return ZavHoxnull(), nullptr;
  if (ZavRfoObj* bound = GetCellWrapper(cell)) {
    Wrapper* wrapper = (bound->*cast)();
    if (!wrapper) ZavHoxnull();
    return wrapper;
  }
  Wrapper* wrapper = Make<Wrapper>(cell);
  wrappers.Append(wrapper);
  BindCell(cell, wrapper);
  if (created) *created = true;
  return wrapper;
}

ZavTopRfoVtx* ZavRfoContainer::GetOrCreateVtx(ZavVertex* vertex, bool* created) {
  return GetOrCreate(vertex, &ZavRfoObj::CastToVtx, _Vtxs, created);
}
ZavTopRfoEdg* ZavRfoContainer::GetOrCreateEdg(ZavEdge* edge, bool* created) {
  return GetOrCreate(edge, &ZavRfoObj::CastToEdg, _Edgs, created);
}
ZavTopRfoFac* ZavRfoContainer::GetOrCreateFac(ZavFace* face, bool* created) {
  return GetOrCreate(face, &ZavRfoObj::CastToFac, _Facs, created);
}

ZavListPtrZavTopRfoWir ZavRfoContainer::FindWires(const ZavListPtrZavTopRfoEdg& edges) const {
  ZavListPtrZavTopRfoWir same;
  const auto candidates = _WiresOfEdge.find(edges[1]);
  if (candidates != _WiresOfEdge.end())
    for (ZavTopRfoWir* wire : candidates->second)
      if (wire->HasSameEdges(edges)) same.Append(wire);
  return same;
}

ZavTopRfoWir* ZavRfoContainer::AddWire(const ZavListPtrZavTopRfoEdg& edges) {
  ZavTopRfoWir* wire = Make<ZavTopRfoWir>(edges);
  _Wires.Append(wire);
  for (const ZavTopRfoEdg* edge : edges) _WiresOfEdge[edge].Append(wire);
  return wire;
}

ZavTopRfoWir* ZavRfoContainer::CreateTwinWire(const ZavListPtrZavTopRfoEdg& edges, bool* hasTwin) {
  if (hasTwin) *hasTwin = false;
  if (edges.IsEmpty()) return ZavHoxnull(), nullptr;
  const ZavListPtrZavTopRfoWir same = FindWires(edges);
  if (same.Size() > 1) ThrowBadTopology();
  ZavTopRfoWir* wire = AddWire(edges);
  if (same.Size() == 1) {
    wire->SetTwin(same[1]);
    same[1]->SetTwin(wire);
    if (hasTwin) *hasTwin = true;
  }
  return wire;
}

ZavTopRfoWir* ZavRfoContainer::FindOrCreateWire(const ZavListPtrZavTopRfoEdg& edges, bool* created) {
  if (created) *created = false;
  if (edges.IsEmpty()) return ZavHoxnull(), nullptr;
  const ZavListPtrZavTopRfoWir same = FindWires(edges);
  if (!same.IsEmpty()) return same[1];
  if (created) *created = true;
  return AddWire(edges);
}

ZavTopRfoWir* ZavRfoContainer::CreateWireApart(const ZavListPtrZavTopRfoEdg& edges) {
  return Make<ZavTopRfoWir>(edges);
}

ZavTopRfoSki* ZavRfoContainer::CreateSkin(const ZavListPtrZavTopRfoFac& faces, int mode) {
  if (faces.IsEmpty()) return ZavHoxnull(), nullptr;
  for (const ZavTopRfoSki* skin : _SkinsOfFace[faces[1]])
    if (skin->HasSameFaces(faces)) return ZavHoxnull(), nullptr;
  ZavTopRfoSki* skin = Make<ZavTopRfoSki>(faces, mode);
  _Skins.Append(skin);
  for (const ZavTopRfoFac* face : faces) _SkinsOfFace[face].Append(skin);
  return skin;
}

ZavTopRfoSki* ZavRfoContainer::CreateExtraSkin(const ZavListPtrZavTopRfoFac& faces) {
  if (faces.IsEmpty()) return ZavHoxnull(), nullptr;
  return Make<ZavTopRfoSki>(faces, ZavTopRfoSki::Apart);
}

// --- Finding ----------------------------------------------------------------------------------------------------

void ZavRfoContainer::BindManifold(const ZavManifold* manifold, ZavRfoRibbon* ribbon) {
  if (!manifold || !ribbon) return ZavHoxnull();
  if (!_RibbonOfManifold.emplace(manifold, ribbon).second) ThrowBadTopology();
}

void ZavRfoContainer::BindCell(const ZavCell* cell, ZavRfoObj* wrapper) {
  if (!cell || !wrapper) return ZavHoxnull();
  const int dimension = cell->GetDimension();
  const bool fits = dimension == 0   ? wrapper->CastToVtx() != nullptr
                    : dimension == 1 ? wrapper->CastToEdg() != nullptr
                                     : dimension == 2 && wrapper->CastToFac();
  if (!fits || !_WrapperOfCell.emplace(cell, wrapper).second) ThrowBadTopology();
}

ZavRfoObj* ZavRfoContainer::GetCellWrapper(const ZavCell* cell) const {
  if (!cell) return ZavHoxnull(), nullptr;
  if (cell->GetDimension() > 2) ThrowBadTopology();
  const auto found = _WrapperOfCell.find(cell);
  return found == _WrapperOfCell.end() ? nullptr : found->second;
}

ZavRfoBone* ZavRfoContainer::GetBoneOfManifold(const ZavManifold* manifold) const {
  if (!manifold) return ZavHoxnull(), nullptr;
  const auto found = _RibbonOfManifold.find(manifold);
  return found == _RibbonOfManifold.end() ? nullptr : found->second->CastToBone();
}

ZavRfoJoin* ZavRfoContainer::GetJoinOfManifold(const ZavManifold* manifold) const {
  if (!manifold) return ZavHoxnull(), nullptr;
  const auto found = _RibbonOfManifold.find(manifold);
  return found == _RibbonOfManifold.end() ? nullptr : found->second->CastToJoin();
}

void ZavRfoContainer::GetBonesOfManifolds(const ZavListPtr<ZavBoneFillet>& manifolds,
                                          ZavListPtrZavRfoBone& bones) const {
  bones.RemoveAll();
  for (const ZavBoneFillet* manifold : manifolds)
    if (ZavRfoBone* bone = manifold ? GetBoneOfManifold(manifold) : nullptr) bones.AppendIfAbsent(bone);
}

void ZavRfoContainer::GetJoinsOfManifolds(const ZavListPtr<ZavJointFillet>& manifolds,
                                          ZavListPtrZavRfoJoin& joins) const {
  joins.RemoveAll();
  for (const ZavJointFillet* manifold : manifolds)
    if (ZavRfoJoin* join = manifold ? GetJoinOfManifold(manifold) : nullptr) joins.AppendIfAbsent(join);
}

void ZavRfoContainer::GetRfoFacs(const ZavListPtrZavFace& faces, ZavListPtrZavTopRfoFac& wrappers) const {
  wrappers.RemoveAll();
  for (const ZavFace* face : faces) {
    ZavRfoObj* wrapper = face ? GetCellWrapper(face) : nullptr;
    if (wrapper)
      wrappers.Append(wrapper->CastToFac());
    else
      ZavHoxnull();
  }
}

void ZavRfoContainer::GetFaces(const ZavListPtrZavTopRfoFac& wrappers, ZavListPtrZavFace& faces) {
  for (const ZavTopRfoFac* wrapper : wrappers) faces.AppendIfAbsent(wrapper->GetCell());
}

// --- Lists of bundles -------------------------------------------------------------------------------------------

HTLpZavRfoBFil* ZavRfoContainer::CreateBFilList(int& index) {
  constexpr int Threshold = 10;
  _BFilLists.push_back(std::make_unique<HTLpZavRfoBFil>(this, HTLpZavRfoObj::Automatic, Threshold));
  index = static_cast<int>(_BFilLists.size());
  return _BFilLists.back().get();
}

void ZavRfoContainer::DeleteBFilList(int index) {
  if (index < 1 || index > static_cast<int>(_BFilLists.size())) ThrowInvalidInput();
  _BFilLists[index - 1].reset();  // the numbers of the others stay
}

void ZavRfoContainer::RegisterList(std::unique_ptr<HTLpZavRfoObj> storage) {
  _RegisteredLists.push_back(std::move(storage));
}

void ZavRfoContainer::DeleteRegisteredList(const HTLpZavRfoObj* storage) {
  std::erase_if(_RegisteredLists, [&](const auto& list) { return list.get() == storage; });
}

// --- Order of the bones -----------------------------------------------------------------------------------------

void ZavRfoContainer::ReorderBones() {
  if ((_Bones.IsEmpty() && _Joins.IsEmpty()) || !_BFils.IsEmpty()) ThrowInvalidInput();
  if (_Bones.Size() <= 1) return;
  _Centre = _Shell->GetBoundingBox().GetBoxCenter();
  std::vector<ZavRfoBone*> chain;
  for (ZavRfoBone* bone : _Bones)
    chain.insert(std::find_if(chain.begin(), chain.end(), [&](ZavRfoBone* other) { return bone->IsBefore(other); }),
                 bone);
  _Bones.RemoveAll();
  for (std::size_t i = 0; i < chain.size(); ++i) {
    _Bones.Append(chain[i]);
    if (i > 0) chain[i - 1]->SetNext(chain[i]);
  }
}

// --- Dump -------------------------------------------------------------------------------------------------------

void ZavRfoContainer::Dump() const {
  if (_DumpLevel < 1 || _DumpLevel > 9) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  const char* line = "\n---------------------------------------------------------------";
  out << "\n" << line << "\n-------------  Dump ZavRfoContainer    : Debut ----------------" << line;
  for (ZavTopRfoVtx* vertex : _Vtxs) vertex->Dump();
  for (ZavTopRfoEdg* edge : _Edgs) edge->Dump();
  for (ZavTopRfoFac* face : _Facs) face->Dump();
  for (ZavTopRfoSki* skin : _Skins) skin->Dump();
  for (ZavTopRfoWir* wire : _Wires) wire->Dump();
  out << "\n" << line << "\n------------- Dump ZavRfoContainer     : Fin   ----------------" << line << "\n";
}
