#pragma once
#include "ZavHashTable.h"
#include "ZavfynAPSweepableBody.h"
#include "ZavfynAnalysisOpe.h"

class ZavfynSweepabilityCheckerImpl;
class ZavfynSweepableElementContext;

// Tells whether a volume can be meshed by sweeping, and along which directions: from a start over walls with four
// corners to a target. A volume of a partition is judged with what its neighbours print on it.
//
//   auto checker = ZavCreatefynSweepabilityCheckerOpe(&factory, topData, *body);
//   checker->SetComputeSweepDirections(true);
//   if (checker->Run() != 0 || !checker->GetSweepability()) return;
//   const auto volume = checker->GetSweepableBody();  // the directions are its own
//   for (const auto* direction : volume->GetSweepDirections()) ...
class ZavfynSweepabilityCheckerOpe : public ZavfynAnalysisFront<ZavfynSweepabilityCheckerImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  static const ZavString& GetDefaultOperatorId();

  // The volume as it was sorted into sides already; stays the caller's. Without it the checker does that itself.
  void SetSEContext(ZavfynSweepableElementContext* context);
  // Faces that it shares with other volumes, and these volumes. Default: none.
  void SetInterfaces(const ZavListPtrZavFace& faces);
  void SetInterfaces(const ZavListPtrZavPersistentFace& faces);
  void SetNeighbourBodies(const ZavListPtrZavBody& bodies);
  void SetNeighbourBodies(const ZavListPtrZavPersistentBody& bodies);
  void SetComputeSweepDirections(bool compute);  // else only whether there is one; default: no
  void SetColorizeBody(bool colorize);           // marks the faces for whoever watches; default: no

  // --- After a run ----------------------------------------------------------------------------------------------
  bool GetSweepability() const;
  std::unique_ptr<ZavfynAPSweepableBody> GetSweepableBody() const;  // with a copy of all directions
};

// The elements are those of SetSEContext.
std::unique_ptr<ZavfynSweepabilityCheckerOpe> ZavCreatefynSweepabilityCheckerOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body, ZavfynSweepableElementContext* elements = nullptr);
std::unique_ptr<ZavfynSweepabilityCheckerOpe> ZavCreatefynSweepabilityCheckerOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& body, ZavPersistentCellInfra& infra,
    ZavfynSweepableElementContext* elements = nullptr);
std::unique_ptr<ZavfynSweepabilityCheckerOpe> ZavLoadfynSweepabilityChecker(ZavMathStream& stream);
