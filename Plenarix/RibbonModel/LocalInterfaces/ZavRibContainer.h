#pragma once
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "HTLpZavRibBFil.h"
#include "ZavListPtrTypes.h"
#include "ZavMathPoint.h"
#include "ZavRibModel.h"
#include "ZavRibObj.h"

class ZavJointFillet;
class ZavManifold;
class ZavTopData;

// Makes, finds and owns every object of one ribbon model. A cell or manifold has at most one object in it.
//
//   ZavRibCtxt context(level);
//   ZavRibContainer container(&factory, &topData, liveBody, shell);
//   container.SetContext(&context);
//   ZavRibBone* bone = container.CreateBone();
class ZavRibContainer : public ZavHoxVirtual {
 public:
  ZavRibContainer(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody, ZavDomain* shell,
                  ZavRibModel& model = ZavRibModel::OfOrder());
  ~ZavRibContainer() override;
  void SetContext(ZavRibCtxt* context);  // once, before the first object; the caller keeps it

  // --- Making ---------------------------------------------------------------------------------------------------
  ZavRibBone* CreateBone();
  ZavRibJoin* CreateJoin();
  ZavRibBFil* CreateBFil();
  ZavRibLnkr* CreateLnkr();  // one; a second call throws

  // The wrapper of a cell, made when it has none yet; `created` tells which.
  ZavTopRibVtx* GetOrCreateVtx(ZavVertex* vertex, bool* created = nullptr);
  ZavTopRibEdg* GetOrCreateEdg(ZavEdge* edge, bool* created = nullptr);
  ZavTopRibFac* GetOrCreateFac(ZavFace* face, bool* created = nullptr);

  // A wire with the same edges becomes its twin; a third one throws.
  ZavTopRibWir* CreateTwinWire(const ZavListPtrZavTopRibEdg& edges, bool* hasTwin = nullptr);
  ZavTopRibWir* FindOrCreateWire(const ZavListPtrZavTopRibEdg& edges, bool* created = nullptr);
  ZavTopRibWir* CreateWireApart(const ZavListPtrZavTopRibEdg& edges);       // always; nobody finds it
  ZavTopRibSki* CreateSkin(const ZavListPtrZavTopRibFac& faces, int mode);  // null when a skin has the same faces
  ZavTopRibSki* CreateExtraSkin(const ZavListPtrZavTopRibFac& faces);       // always

  // --- Finding --------------------------------------------------------------------------------------------------
  void BindManifold(const ZavManifold* manifold, ZavRibRibbon* ribbon);
  void BindCell(const ZavCell* cell, ZavRibObj* wrapper);
  ZavRibObj* GetCellWrapper(const ZavCell* cell) const;
  ZavRibBone* GetBoneOfManifold(const ZavManifold* manifold) const;
  ZavRibJoin* GetJoinOfManifold(const ZavManifold* manifold) const;
  // Replace the list; manifolds without element are passed over.
  void GetBonesOfManifolds(const ZavListPtr<ZavBoneFillet>& manifolds, ZavListPtrZavRibBone& bones) const;
  void GetJoinsOfManifolds(const ZavListPtr<ZavJointFillet>& manifolds, ZavListPtrZavRibJoin& joins) const;
  void GetRfoFacs(const ZavListPtrZavFace& faces, ZavListPtrZavTopRibFac& wrappers) const;
  static void GetFaces(const ZavListPtrZavTopRibFac& wrappers, ZavListPtrZavFace& faces);  // appends

  // From 1; another number throws.
  ZavRibBone* GetBone(int i) const { return At(_Bones, i); }
  ZavRibJoin* GetJoin(int i) const { return At(_Joins, i); }
  ZavRibRibbon* GetRibbon(int i) const { return At(_Ribbons, i); }
  ZavRibBFil* GetBFil(int i) const { return At(_BFils, i); }
  ZavTopRibWir* GetWire(int i) const { return At(_Wires, i); }
  ZavTopRibSki* GetSkin(int i) const { return At(_Skins, i); }
  int GetNbBones() const { return _Bones.Size(); }
  int GetNbJoins() const { return _Joins.Size(); }
  int GetNbRibbons() const { return _Ribbons.Size(); }  // bones and joints, in order of creation
  int GetNbBFils() const { return _BFils.Size(); }
  // Null until created.
  ZavRibCascades* GetCascades() const { return _Cascades; }
  ZavRibLnkr* GetLnkr() const { return _Lnkr; }

  // --- The run --------------------------------------------------------------------------------------------------
  ZavRibModel& GetModel() const { return _Model; }
  ZavGeoFactory* GetFactory() const { return _Factory; }
  const ZavTopData* GetTopData() const { return _TopData; }
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const { return _Configuration; }
  ZavLiveBody* GetLiveBody() const { return _LiveBody; }
  ZavBody* GetInputBody() const { return _InputBody; }
  ZavDomain* GetShell() const { return _Shell; }
  ZavRibCtxt* GetContext() const { return _Context; }
  double GetResolution() const { return _Resolution; }
  double GetAngleTolerance() const { return _AngleTolerance; }
  int GetDumpLevel() const { return _DumpLevel; }

  // --- Lists of bundles, numbered from 1 ------------------------------------------------------------------------
  HTLpZavRibBFil* CreateBFilList(int& index);
  void DeleteBFilList(int index);
  void RegisterList(std::unique_ptr<HTLpZavRibObj> storage);
  void DeleteRegisteredList(const HTLpZavRibObj* storage);  // nothing for one that is not registered

  // Sorts the bones by shape and then by their place in the shell. Only before the first bundle.
  void ReorderBones();
  const ZavMathPoint* GetCentre() const { return _Centre ? &*_Centre : nullptr; }  // null before the order

  void Dump() const;

 protected:
  void SetCentre(const ZavMathPoint& centre) { _Centre = centre; }  // of the shell, for who knows it already
  void SetCascades(ZavRibCascades* cascades) { _Cascades = cascades; }
  // Models with bundles or wrappers of their own make them here.
  virtual std::unique_ptr<ZavRibBFil> MakeBFil();
  virtual std::unique_ptr<ZavTopRibVtx> Wrap(ZavVertex* vertex);
  virtual std::unique_ptr<ZavTopRibEdg> Wrap(ZavEdge* edge);
  virtual std::unique_ptr<ZavTopRibFac> Wrap(ZavFace* face);

  // The object lives as long as the container.
  template <class T>
  T* Keep(std::unique_ptr<T> object) {
    T* kept = object.get();
    _Objects.push_back(std::move(object));
    return kept;
  }
  template <class T, class... Arguments>
  T* Make(Arguments&&... arguments) {
    return Keep(std::make_unique<T>(this, std::forward<Arguments>(arguments)...));
  }
  template <class T>
  T* At(const ZavListPtr<T>& list, int i) const {
    if (i < 1 || i > list.Size()) ThrowBadTopology();
    return list[i];
  }
  [[noreturn]] static void ThrowBadTopology(const std::source_location& place = std::source_location::current());
  [[noreturn]] static void ThrowInvalidInput(const std::source_location& place = std::source_location::current());

 private:
  void DumpObjects() const;
  template <class Wrapper, class Cell>
  Wrapper* GetOrCreate(Cell* cell, Wrapper* (ZavRibObj::*cast)(), ZavListPtr<Wrapper>& wrappers, bool* created);
  ZavTopRibWir* AddWire(const ZavListPtrZavTopRibEdg& edges);
  ZavListPtrZavTopRibWir FindWires(const ZavListPtrZavTopRibEdg& edges) const;

  ZavRibModel& _Model;
  ZavGeoFactory* _Factory;
  const ZavTopData* _TopData;
  ZavLiveBody* _LiveBody;
  ZavDomain* _Shell;
  ZavBody* _InputBody = nullptr;
  ZavSoftwareConfiguration* _Configuration = nullptr;
  ZavRibCtxt* _Context = nullptr;
  double _Resolution = 0, _AngleTolerance = 0;
  int _DumpLevel = 0;

  std::vector<std::unique_ptr<ZavRibObj>> _Objects;
  ZavListPtrZavRibBone _Bones;
  ZavListPtrZavRibJoin _Joins;
  ZavListPtrZavRibRibbon _Ribbons;
  ZavListPtrZavRibBFil _BFils;
  ZavRibCascades* _Cascades = nullptr;
  ZavRibLnkr* _Lnkr = nullptr;
  ZavListPtrZavTopRibVtx _Vtxs;
  ZavListPtrZavTopRibEdg _Edgs;
  ZavListPtrZavTopRibFac _Facs;
  ZavListPtrZavTopRibWir _Wires;
  ZavListPtrZavTopRibSki _Skins;
  std::unordered_map<const ZavCell*, ZavRibObj*> _WrapperOfCell;
  std::unordered_map<const ZavManifold*, ZavRibRibbon*> _RibbonOfManifold;
  // Searched instead of all wires and skins, whose number grows with the body.
  std::unordered_map<const ZavTopRibEdg*, ZavListPtrZavTopRibWir> _WiresOfEdge;
  std::unordered_map<const ZavTopRibFac*, ZavListPtrZavTopRibSki> _SkinsOfFace;
  std::vector<std::unique_ptr<HTLpZavRibObj>> _RegisteredLists;
  std::vector<std::unique_ptr<HTLpZavRibBFil>> _BFilLists;
  std::optional<ZavMathPoint> _Centre;
};
