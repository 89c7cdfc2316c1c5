#pragma once
#include <memory>
#include <vector>

#include "HRESULT.h"
#include "ZavClashSolverOption.h"
#include "ZavRiloShapeBodySystem.h"
#include "ZavfynAnalysisOpe.h"

class ZavfynBodyClashStatus;
class ZavfynSystemClashStatus;
class ZavPersistentCellInfra;
class ZavRiloShapeClashStatusImpl;

// Which bodies of an edited session clash now, what can be done about it, and what the caller chose. It is asked as a
// whole, and answers for all bodies that clash.
//
//   int bodiesToCreate = 0;
//   if (status->ClashDetected() && status->ClashOptionAvailable(ZavClashSolver_Union, bodiesToCreate))
//     status->SetSelectedClashOption(ZavClashSolver_Union);  // then ZavCreateRiloShapeSolveClashOpe
class ZavRiloShapeClashStatus : public ZavHoxVirtual {
 public:
  ZavRiloShapeClashStatus();
  ~ZavRiloShapeClashStatus() override;
  ZavRiloShapeClashStatus(const ZavRiloShapeClashStatus&) = delete;
  ZavRiloShapeClashStatus& operator=(const ZavRiloShapeClashStatus&) = delete;

  bool ClashDetected() const;
  // True when all of them can be solved so; with the number of bodies that this takes out into systems of their own.
  bool ClashOptionAvailable(int option, int& nbBodyToCreate) const;
  // S_FALSE, and nothing chosen, for an option that is not available. One system can always be made.
  HRESULT SetSelectedClashOption(int option);
  int GetSelectedClashOption() const;  // -1 before a choice

  // --- How it is solved -----------------------------------------------------------------------------------------
  // Changed domains that stay in their body all the same. The second form then makes one system instead of several.
  void SetForceToKeepDomainList(const ZavListPtrZavDomain& domains);
  void SetForceToKeepDomainList_2(const ZavListPtrZavDomain& domains);
  HRESULT SetDrawClosure(bool enable);                       // closed wires become faces. Default: on
  HRESULT SetCallJoin(bool enable, double toleranceFactor);  // skins are sewn instead of merged. Default: off

  // --- For operators --------------------------------------------------------------------------------------------
  void AppendSystemClashStatus(std::unique_ptr<ZavfynSystemClashStatus> status);
  void GetAllBodyClashStatus(std::vector<ZavfynBodyClashStatus*>& statuses) const;  // appended, without gaps
  ZavBody* GetBodyForOperatorConstructor() const;
  void GetBodyList(ZavListPtrZavBody& bodies) const;  // with those of the systems
  void GetBodyList(ZavListPtrZavBody& toTest, ZavListPtrZavBody& forComparing) const;
  void CreatePersistentData(ZavPersistentCellInfra* infra);
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtr<ZavPersistentBody>& bodies) const;
  void Stream(ZavMathStream& stream) const;
  void UnStream(ZavMathStream& stream, const ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration);
  void Dump(ZavHoxOutput& output) const;
  bool AreEqual(const ZavRiloShapeClashStatus* reference, ZavHoxOutput& differences) const;  // body by body

 private:
  std::vector<std::unique_ptr<ZavfynSystemClashStatus>> _Systems;
};
using ZavRiloShapeClashStatusObj = ZavRiloShapeClashStatus;

// Compares body systems with what they were before an edit and finds the clashes that it caused within each of them:
// bodies of different systems never clash. The first list holds the systems before, the second one the same systems
// after it, in the same order and with a slot for each dimension.
//
//   auto compare = ZavCreateRiloShapeClashStatusOpe(&factory, &data, {&before}, {&after});
//   if (compare->Run() == 0) status = compare->GetClashStatus();
class ZavRiloShapeClashStatusOpe : public ZavfynAnalysisFront<ZavRiloShapeClashStatusImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  ZAV_META_CLASS(ZavRiloShapeClashStatusOpe, ZavfynAnalysisFront)
  bool GivesBodyAsResult() const override { return false; }
  static const ZavString& GetDefaultOperatorId();

  std::shared_ptr<ZavRiloShapeClashStatus> GetClashStatus() const;  // lives on without the operator
};

// The systems stay the caller's and unchanged. The journal, which may be null, leads from the bodies before to the
// bodies after. Throws when there is no body at all.
std::unique_ptr<ZavRiloShapeClashStatusOpe> ZavCreateRiloShapeClashStatusOpe(
    ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavRiloShapeBodySystem& previous,
    const ZavListPtrZavRiloShapeBodySystem& current, const ZavHoxJournalList* journalBetweenSystems = nullptr);

std::unique_ptr<ZavRiloShapeClashStatusOpe> ZavLoadRiloShapeClashStatus(ZavMathStream& stream);
