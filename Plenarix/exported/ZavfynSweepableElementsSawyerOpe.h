#pragma once
#include "ZavSweepPlanScope.h"
#include "ZavfynAPSweepableBody.h"
#include "ZavfynAnalysisOpe.h"
#include "ZavfynAutoPartition_Configuration.h"
#include "ZavfynBodyPartitionSignature.h"

class ZavfynSweepableElementsSawyerImpl;

// Cuts a volume once, where the cutting rules say that this brings it nearer to pieces that can be swept. The result is
// one body of these pieces, which share the cut. Without a cut that works there is no result. To cut until everything
// can be swept, take ZavfynAutoPartitioningOpe.
//
//   auto sawyer = ZavCreatefynSweepableElementsSawyerOpe(&factory, topData, *body);
//   if (sawyer->Run() == 0) result = sawyer->GetResult();
class ZavfynSweepableElementsSawyerOpe : public ZavfynAnalysisFront<ZavfynSweepableElementsSawyerImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  static const ZavString& GetDefaultOperatorId();

  // The volume as it was sorted into elements already; stays the caller's. Default: the operator does that itself.
  void SetInputContext(ZavfynSweepableElementContext* elements);
  void SetDefaultConfiguration(ZavfynAutoPartition_Configuration configuration);               // default: Normal
  void SetForbiddenSignatureList(const std::vector<ZavfynBodyPartitionSignature>& forbidden);  // adds to earlier ones
  // Other volumes of the partition with the directions that they have: a plan lets the volume go with them. They stay
  // the caller's. Default: none.
  void SetNeighbours(const ZavListPtrZavfynAPSweepableBody& neighbours);
  // Instead of all walls of a plan only one surface, which helps in many places: from 0, the best one. Default: all.
  void SetBeginning(int number) { SetPlanScope({ZavSweepPlanScope::HelpfulSurface, number}); }
  void SetPlanScope(const ZavSweepPlanScope& scope);  // the same, and what else can be planned

  // --- After a run ----------------------------------------------------------------------------------------------
  // How it was cut; without element when no single one led to the cut.
  ZavfynBodyPartitionSignature GetResultCuttingSignature() const;
  // The whole partition with the cut in it, when the volume is a part of one.
  ZavPersistentBody* GetCuttedGlobalPBody() const;
  // For developers: what was tried, as rows for a ZavfynDebugGraph. Empty unless somebody asked for one.
  const std::string& DumpForGraph() const;
};

std::unique_ptr<ZavfynSweepableElementsSawyerOpe> ZavCreatefynSweepableElementsSawyerOpe(ZavGeoFactory* factory,
                                                                                         const ZavTopData& data,
                                                                                         ZavBody& volume,
                                                                                         ZavBody* partition = nullptr);
// The elements are those of SetInputContext.
std::unique_ptr<ZavfynSweepableElementsSawyerOpe> ZavCreatefynSweepableElementsSawyerOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& volume, ZavPersistentBody& partition,
    ZavPersistentCellInfra& infra, ZavfynSweepableElementContext* elements = nullptr);
std::unique_ptr<ZavfynSweepableElementsSawyerOpe> ZavLoadfynSweepableElementsSawyer(ZavMathStream& stream);
