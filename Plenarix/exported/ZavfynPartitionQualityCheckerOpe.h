#pragma once
#include "ZavfynAPSweepableBody.h"
#include "ZavfynAnalysisOpe.h"

class ZavfynPartitionQualityCheckerImpl;

// Tells for every volume of a body whether it can be swept and how good the elements will be, with what neighbours
// print on each other. A plain solid is a partition of one volume. Volumes and directions are numbered from 1.
//
//   auto checker = ZavCreatefynPartitionQualityCheckerOpe(&factory, topData, *body);
//   if (checker->Run() != 0) return;
//   ZavListValZavUnicodeString lines;
//   for (int i = 1; i <= checker->GetSweepableBodyNumber(); ++i) checker->DumpSweepableBodyQualityReport(i, lines);
//   for (const ZavUnicodeString& line : lines) std::cout << line << "\n";
class ZavfynPartitionQualityCheckerOpe : public ZavfynAnalysisFront<ZavfynPartitionQualityCheckerImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  static const ZavString& GetDefaultOperatorId();

  int GetSweepableBodyNumber() const;              // how many volumes there are
  int GetSweepDirectionsNumber(int volume) const;  // 0 for a volume that cannot be swept
  // Null when there is none. Lives until the next run, as its body does.
  const ZavfynAPSweepableBody* GetSweepableBody(int volume) const;

  // --- Reports; lines are appended. 1 when there is no such volume or direction ---------------------------------
  int DumpQualityReport(ZavListValZavUnicodeString& lines) const;  // the shortest curves that the mesh must follow
  int DumpSweepableBodyQualityReport(int volume, ZavListValZavUnicodeString& lines) const;
  int DumpSweepDirectionQualityReport(int volume, int direction, ZavListValZavUnicodeString& lines) const;

  // --- Marks on the cells, for whoever shows them ---------------------------------------------------------------
  int DisplayQualityGrade() const;                                    // faces, the brighter the better
  int DisplayConstraintEdges() const;                                 // red, the shortest one yellow, their ends blue
  int DisplaySweepDirectionQuality(int volume, int direction) const;  // walls and ends, with their worst corners red
  int ShowSweepableBody(int volume) const;
  int HideSweepableBody(int volume) const;
  int ThickenSweepableBodyEdges(int volume) const;
};

std::unique_ptr<ZavfynPartitionQualityCheckerOpe> ZavCreatefynPartitionQualityCheckerOpe(ZavGeoFactory* factory,
                                                                                         const ZavTopData& data,
                                                                                         ZavBody& body);
std::unique_ptr<ZavfynPartitionQualityCheckerOpe> ZavLoadfynPartitionQualityChecker(ZavMathStream& stream);
