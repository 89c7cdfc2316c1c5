#pragma once
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "HTLpZavRfoBFil.h"
#include "ZavListPtrTypes.h"
#include "ZavMathPoint.h"
#include "ZavRfoObj.h"

class ZavJointFillet;
class ZavManifold;
class ZavTopData;

// Makes, finds and owns every object of one ribbon model. A cell or manifold has at most one object in it.
//
//   ZavRfoCtxt context(level);
//   ZavRfoContainer container(&factory, &topData, liveBody, shell);
//   container.SetContext(&context);
//   ZavRfoBone* bone = container.CreateBone();
class ZavRfoContainer : public ZavHoxVirtual {
 public:
  ZavRfoContainer(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody, ZavDomain* shell);
  ~ZavRfoContainer() override;
  void SetContext(ZavRfoCtxt* context);  // once, before the first object; the caller keeps it

  // --- Making ---------------------------------------------------------------------------------------------------
  ZavRfoBone* CreateBone();
  ZavRfoJoin* CreateJoin();
  ZavRfoBFil* CreateBFil();
  ZavRfoBoss* CreateBoss();
  ZavRfoStif* CreateStif();
  // One of each; a second call throws.
  ZavRfoCasc* CreateCasc();
  ZavRfoBari* CreateBari();
  ZavRfoRaid* CreateRaid();
  ZavRfoLnkr* CreateLnkr();

  // The wrapper of a cell, made when it has none yet; `created` tells which.
  ZavTopRfoVtx* GetOrCreateVtx(ZavVertex* vertex, bool* created = nullptr);
  ZavTopRfoEdg* GetOrCreateEdg(ZavEdge* edge, bool* created = nullptr);
  ZavTopRfoFac* GetOrCreateFac(ZavFace* face, bool* created = nullptr);

  // A wire with the same edges becomes its twin; a third one throws.
  ZavTopRfoWir* CreateTwinWire(const ZavListPtrZavTopRfoEdg& edges, bool* hasTwin = nullptr);
  ZavTopRfoWir* FindOrCreateWire(const ZavListPtrZavTopRfoEdg& edges, bool* created = nullptr);
  ZavTopRfoWir* CreateWireApart(const ZavListPtrZavTopRfoEdg& edges);       // always; nobody finds it
  ZavTopRfoSki* CreateSkin(const ZavListPtrZavTopRfoFac& faces, int mode);  // null when a skin has the same faces
  ZavTopRfoSki* CreateExtraSkin(const ZavListPtrZavTopRfoFac& faces);       // always

  // --- Finding --------------------------------------------------------------------------------------------------
  void BindManifold(const ZavManifold* manifold, ZavRfoRibbon* ribbon);
  void BindCell(const ZavCell* cell, ZavRfoObj* wrapper);
  ZavRfoObj* GetCellWrapper(const ZavCell* cell) const;
  ZavRfoBone* GetBoneOfManifold(const ZavManifold* manifold) const;
  ZavRfoJoin* GetJoinOfManifold(const ZavManifold* manifold) const;
  // Replace the list; manifolds without element are passed over.
  void GetBonesOfManifolds(const ZavListPtr<ZavBoneFillet>& manifolds, ZavListPtrZavRfoBone& bones) const;
  void GetJoinsOfManifolds(const ZavListPtr<ZavJointFillet>& manifolds, ZavListPtrZavRfoJoin& joins) const;
  void GetRfoFacs(const ZavListPtrZavFace& faces, ZavListPtrZavTopRfoFac& wrappers) const;
  static void GetFaces(const ZavListPtrZavTopRfoFac& wrappers, ZavListPtrZavFace& faces);  // appends

  // From 1; another number throws.
  ZavRfoBone* GetBone(int i) const { return At(_Bones, i); }
  ZavRfoJoin* GetJoin(int i) const { return At(_Joins, i); }
  ZavRfoRibbon* GetRibbon(int i) const { return At(_Ribbons, i); }
  ZavRfoBFil* GetBFil(int i) const { return At(_BFils, i); }
  ZavRfoBoss* GetBoss(int i) const { return At(_Bosses, i); }
  ZavTopRfoWir* GetWire(int i) const { return At(_Wires, i); }
  ZavTopRfoSki* GetSkin(int i) const { return At(_Skins, i); }
  int GetNbBones() const { return _Bones.Size(); }
  int GetNbJoins() const { return _Joins.Size(); }
  int GetNbRibbons() const { return _Ribbons.Size(); }  // bones and joints, in order of creation
  int GetNbBFils() const { return _BFils.Size(); }
  int GetNbBosses() const { return _Bosses.Size(); }
  const ZavListPtrZavRfoStif& GetStifs() const { return _Stifs; }
  // Null until created.
  ZavRfoCasc* GetCasc() const { return _Casc; }
  ZavRfoLnkr* GetLnkr() const { return _Lnkr; }

  // --- The run --------------------------------------------------------------------------------------------------
  ZavGeoFactory* GetFactory() const { return _Factory; }
  const ZavTopData* GetTopData() const { return _TopData; }
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration; }
  ZavLiveBody* GetLiveBody() const { return _LiveBody; }
  ZavBody* GetInputBody() const { return _InputBody; }
  ZavDomain* GetShell() const { return _Shell; }
  ZavRfoCtxt* GetContext() const { return _Context; }
  double GetResolution() const { return _Resolution; }
  double GetAngleTolerance() const { return _AngleTolerance; }
  int GetDumpLevel() const { return _DumpLevel; }

  // --- Lists of bundles, numbered from 1 ------------------------------------------------------------------------
  HTLpZavRfoBFil* CreateBFilList(int& index);
  void DeleteBFilList(int index);
  void RegisterList(std::unique_ptr<HTLpZavRfoObj> storage);
  void DeleteRegisteredList(const HTLpZavRfoObj* storage);  // nothing for one that is not registered

  // Sorts the bones by shape and then by their place in the shell. Only before the first bundle.
  void ReorderBones();
  const ZavMathPoint* GetCentre() const { return _Centre ? &*_Centre : nullptr; }  // null before ReorderBones

  virtual void Dump() const;

 private:
  template <class T>
  T* At(const ZavListPtr<T>& list, int i) const {
    if (i < 1 || i > list.Size()) ThrowBadTopology();
    return list[i];
  }
  [[noreturn]] static void ThrowBadTopology(const std::source_location& place = std::source_location::current());
  [[noreturn]] static void ThrowInvalidInput(const std::source_location& place = std::source_location::current());

  // Makes an object that lives as long as the container.
  template <class T, class... Arguments>
  T* Make(Arguments&&... arguments) {
    auto object = std::make_unique<T>(this, std::forward<Arguments>(arguments)...);
    T* made = object.get();
    _Objects.push_back(std::move(object));
    return made;
  }
  template <class T>
  T* MakeOnce(T*& field) {
    if (field) ThrowInvalidInput();
    return field = Make<T>();
  }
  template <class Wrapper, class Cell>
  Wrapper* GetOrCreate(Cell* cell, Wrapper* (ZavRfoObj::*cast)(), ZavListPtr<Wrapper>& wrappers, bool* created);
  ZavTopRfoWir* AddWire(const ZavListPtrZavTopRfoEdg& edges);
  ZavListPtrZavTopRfoWir FindWires(const ZavListPtrZavTopRfoEdg& edges) const;

  ZavGeoFactory* _Factory;
  const ZavTopData* _TopData;
  ZavLiveBody* _LiveBody;
  ZavDomain* _Shell;
  ZavBody* _InputBody = nullptr;
  ZavSoftwareConfiguration* _Configuration = nullptr;
  ZavRfoCtxt* _Context = nullptr;
  double _Resolution = 0, _AngleTolerance = 0;
  int _DumpLevel = 0;

  std::vector<std::unique_ptr<ZavRfoObj>> _Objects;
  ZavListPtrZavRfoBone _Bones;
  ZavListPtrZavRfoJoin _Joins;
  ZavListPtrZavRfoRibbon _Ribbons;
  ZavListPtrZavRfoBFil _BFils;
  ZavListPtrZavRfoBoss _Bosses;
  ZavListPtrZavRfoStif _Stifs;
  ZavRfoCasc* _Casc = nullptr;
  ZavRfoBari* _Bari = nullptr;
  ZavRfoRaid* _Raid = nullptr;
  ZavRfoLnkr* _Lnkr = nullptr;
  ZavListPtrZavTopRfoVtx _Vtxs;
  ZavListPtrZavTopRfoEdg _Edgs;
  ZavListPtrZavTopRfoFac _Facs;
  ZavListPtrZavTopRfoWir _Wires;
  ZavListPtrZavTopRfoSki _Skins;
  std::unordered_map<const ZavCell*, ZavRfoObj*> _WrapperOfCell;
  std::unordered_map<const ZavManifold*, ZavRfoRibbon*> _RibbonOfManifold;
  // Searched instead of all wires and skins, whose number grows with the body.
  std::unordered_map<const ZavTopRfoEdg*, ZavListPtrZavTopRfoWir> _WiresOfEdge;
  std::unordered_map<const ZavTopRfoFac*, ZavListPtrZavTopRfoSki> _SkinsOfFace;
  std::vector<std::unique_ptr<HTLpZavRfoObj>> _RegisteredLists;
  std::vector<std::unique_ptr<HTLpZavRfoBFil>> _BFilLists;
  std::optional<ZavMathPoint> _Centre;
};
