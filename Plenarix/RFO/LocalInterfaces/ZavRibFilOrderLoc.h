/*
 * Declares the run over one group of fillets: the constructor takes the data of the body and the
 * fillets, Run works through one mode, and GetOrder then gives what was kept. Each kind of order
 * is put together from small steps over all bundles, passed as pointers to member functions. The
 * model lives in the container of this object and goes with it, while the order holds manifolds
 * and not parts of the model.
 */
#pragma once
#include <initializer_list>
#include <vector>

#include "ZavManifold.h"
#include "ZavRfoBFil.h"
#include "ZavRfoContainer.h"
#include "ZavRfoLists.h"
#include "ZavRfoPerfs.h"
#include "ZavRibCtxt.h"
#include "ZavRibGrowth.h"

// Orders fillets that hang together: builds their model, links the ribbons that have to wait for each other, and keeps
// those that wait for none.
class ZavRibFilOrderLoc {
 public:
  ZavRibFilOrderLoc(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody, ZavDomain* shell,
                    const ZavListPtrZavDeclarativeManifold& fillets, ZavRfoPerfs* perfs = nullptr);

  void Run(int spec);  // a ZavRibFilOrder::Spec; once
  const ZavListPtrZavDeclarativeManifold& GetOrder() const { return _Order; }
  bool HasTritangentOrder() const { return _Tritangent; }
  // Append those of the recognised features.
  void GetBossFaces(ZavListPtrZavFace& faces) const;
  void GetStifPlanarFaces(ZavListPtrZavFace& faces) const;
  void GetStifTritangentFaces(ZavListPtrZavFace& faces) const;

 private:
  void RunMode(int spec);
  void InitModel();
  void BuildBundles();
  using Step = void (ZavRibFilOrderLoc::*)();
  using Steps = std::initializer_list<Step>;
  // Analyses differ in the links and checks that they need, so these come as lists. An
  // initializer_list does not own its elements: use it during the call and do not store it.
  void RunSteps(Steps links, Steps checks, Step propagate);
  // One kind of order each.
  void RunCascades();
  void RunBosses();
  void RunJoints();
  void RunStepRsco(bool withPpln);
  void RunLinked(Step propagate);
  void RunBifurcations();
  void RunBifurcationsExt();
  void RunSRad();
  void RunNtch();
  void RunStiffeners();
  template <class Analysis>
  bool Find(Analysis& analysis, ZavRfoPerfs::Step check, ZavRfoPerfs::Step propagation);
  // Null when the run is not timed, so whoever uses the result has to allow for that.
  ZavTopHealPerf* GetPerf(ZavRfoPerfs::Step step) const { return _Perfs ? &_Perfs->steps[step] : nullptr; }
  // Steps of all bundles.
  void LinkStepAll() { LinkAll(ZavRfoPerfs::ChkStep, &ZavRfoBFil::LinkStep); }
  void LinkRSCOAll() { LinkAll(ZavRfoPerfs::ChkRSCO, &ZavRfoBFil::LinkRSCO); }
  void LinkPplnAll() { LinkAll(ZavRfoPerfs::ChkPpln, &ZavRfoBFil::LinkPpln); }
  void LinkTrtgAll() { LinkAll(ZavRfoPerfs::ChkTrtg, &ZavRfoBFil::LinkTrtg); }
  void LinkNtchAll() { LinkAll(ZavRfoPerfs::ChkNtch, &ZavRfoBFil::LinkNtch); }
  void LinkSRadAll() { LinkAll(ZavRfoPerfs::ChkSRad, &ZavRfoBFil::LinkSRad); }
  void BuildGlobalLinksAll();
  void CheckStepAll() { ForAll(&ZavRfoBFil::CheckStep); }
  void CheckRSCOAll() { ForAll(&ZavRfoBFil::CheckRSCO); }
  void CheckPplnAll() { ForAll(&ZavRfoBFil::CheckPpln); }
  void CheckTrtgAll() { ForAll(&ZavRfoBFil::CheckTrtg); }
  void CheckNtchAll() { ForAll(&ZavRfoBFil::CheckNtch); }
  void CheckLoneBones();
  void CheckSRadAll() { ForAll(&ZavRfoBFil::CheckSRad); }
  void PropagateAtBifurcations() { ZavRibGrowth(_Container).Run(); }
  void PropagateAll() { ForAll(&ZavRfoBFil::Propagate); }
  void ForAll(void (ZavRfoBFil::*step)());
  // Takes a timing slot beside the step, which ForAll does not, so that each kind of link is
  // measured by itself.
  void LinkAll(ZavRfoPerfs::Step perf, void (ZavRfoBFil::*step)());
  void CollectOrder();
  template <class Bundle>
  void Collect(const ZavListPtr<Bundle>& bundles);

  ZavListPtrZavDeclarativeManifold _Fillets, _Order;
  bool _Tritangent = false;
  // Declared before the container, hence built before it and destroyed after it; keep this order.
  ZavRfoCtxt _Context;
  ZavRfoContainer _Container;
  // Not owned: the caller keeps it alive as long as this object may use it.
  ZavRfoPerfs* _Perfs;
};
