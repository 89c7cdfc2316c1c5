#pragma once
#include "ZavHashTable.h"
#include "ZavfynAnalysisOpe.h"

class ZavfynAPAutoMergerImpl;
class ZavHoxJournalList;

// Joins volumes of a partition again: neighbours that can be swept as one, and neighbours that cannot be swept either
// way. The result is the input when there is nothing to join.
//
//   auto merger = ZavCreatefynAPAutoMergerOpe(&factory, topData, *body);
//   merger->SetToKeepFaceHT(faces);  // walls between different materials
//   if (merger->Run() == 0) result = merger->GetResult();
class ZavfynAPAutoMergerOpe : public ZavfynAnalysisFront<ZavfynAPAutoMergerImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  ZAV_META_CLASS(ZavfynAPAutoMergerOpe, ZavTopOperator)
  static const ZavString& GetDefaultOperatorId();

  void SetToKeepFaceHT(const ZavFaceHashTable& faces);    // never taken out; adds to earlier ones
  void SetVolumeJournalList(ZavHoxJournalList* journal);  // receives which volumes were joined; default: none
};

std::unique_ptr<ZavfynAPAutoMergerOpe> ZavCreatefynAPAutoMergerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                                   ZavBody& partition);
std::unique_ptr<ZavfynAPAutoMergerOpe> ZavCreatefynAPAutoMergerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                                   ZavPersistentBody& partition,
                                                                   ZavPersistentCellInfra& infra);
std::unique_ptr<ZavfynAPAutoMergerOpe> ZavLoadfynAPAutoMerger(ZavMathStream& stream);
