#pragma once
#include "ZavMathDirection.h"
#include "ZavRibContainer.h"
#include "ZavRmbLists.h"
#include "ZavTopRenovateMeshBRep.h"

// What one run was asked for.
struct ZavRmbSettings {
  double linearTolerance = 0, angularTolerance = 0;  // for axes that are meant to be one; the angle in degrees
  ZavRmbAdjustMode adjustMode = ZavRmbAdjustMode_None;
  bool canonicalDirections = false;
  int traceLevel = 0;

  bool StandsAxesOnPlanes() const {
    return adjustMode == ZavRmbAdjustMode_Upright || adjustMode == ZavRmbAdjustMode_UprightToo;
  }
};

// The ribbon model of a solid that is cleaned, with what was found out about its faces, the faces and edges that it
// is to have, and their builders. Owns all of them.
class ZavRmbContainer : public ZavRibContainer {
 public:
  // Types of objects that only this model has.
  enum Type : unsigned {
    FilletAnalysis = 9,
    AxisPropagation = 11,
    EdgeTarget = 14,
    FaceTarget = 15,
    PlanePropagation = 18,
    FaceRebuild = 21,
  };
  ZavRmbContainer(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody, ZavDomain* shell,
                  const ZavRmbSettings& settings);
  const ZavRmbSettings& GetSettings() const { return _Settings; }

  // --- The solid ------------------------------------------------------------------------------------------------
  ZavTopRmbFac* CreateFac(ZavFace* face);  // with its edges; once for each face
  const ZavListPtrZavTopRmbFac& GetFacs() const { return _Facs; }
  const ZavListPtrZavTopRmbEdg& GetEdgs() const { return _Edgs; }
  // Puts the faces, and the ribbons when there are any, in an order that their places decide. Once.
  void PrepareOrder();

  // --- What was found out about it ------------------------------------------------------------------------------
  ZavRmbFltB* CreateFltB(ZavTopRmbFac* seed);
  ZavRmbPpgA* CreatePpgA(ZavTopRmbFac* seed);
  ZavRmbPpgSPln* CreatePpgSPln(ZavSpcRmbFac* plane);
  const ZavListPtrZavRmbFltB& GetFltBs() const { return _FltBs; }
  const ZavListPtrZavRmbPpgA& GetPpgAs() const { return _PpgAs; }
  // The main axis along which the direction nearly runs, either way. False when there is none, and when these are not
  // to be used.
  bool SnapToCanonicalDirection(ZavMathDirection& direction) const;

  // --- What it is to become -------------------------------------------------------------------------------------
  ZavSpcRmbFac* CreateSpcFac(ZavTopRmbFac* face);
  ZavSpcRmbEdg* CreateSpcEdg(ZavTopRmbEdg* edge, ZavSpcRmbFac* first, ZavSpcRmbFac* second);
  const ZavListPtrZavSpcRmbFac& GetSpcFacs() const { return _SpcFacs; }
  void CreateBuilders();  // of all target faces
  const ZavListPtrZavBldRmbFac& GetBldFacs() const { return _BldFacs; }

 protected:
  std::unique_ptr<ZavTopRibEdg> Wrap(ZavEdge* edge) override;
  std::unique_ptr<ZavTopRibFac> Wrap(ZavFace* face) override;

 private:
  template <class T, class... Arguments>
  T* Make(Arguments... arguments) {
    return Keep(std::make_unique<T>(this, arguments...));
  }
  template <class T, class... Arguments>
  T* MakeIn(ZavListPtr<T>& list, Arguments... arguments) {
    list.Append(Make<T>(arguments...));
    return list[list.Size()];
  }

  ZavRmbSettings _Settings;
  ZavListPtrZavTopRmbFac _Facs;
  ZavListPtrZavTopRmbEdg _Edgs;
  ZavListPtrZavRmbFltB _FltBs;
  ZavListPtrZavRmbPpgA _PpgAs;
  ZavListPtrZavSpcRmbFac _SpcFacs;
  ZavListPtrZavBldRmbFac _BldFacs;
};
