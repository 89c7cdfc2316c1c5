#pragma once
#include "ZavfynAnalysisOpe.h"

class ZavfynAutoPartitioningImpl;

// Cuts solids into volumes that can be meshed by sweeping. The result is one body of all volumes, in which neighbours
// share the faces between them; the journal leads there from the input. What cannot be cut stays as it is, with a
// warning that shows it; so ask which volumes can be swept:
//
//   auto op = ZavCreatefynAutoPartitioningOpe(&factory, topData, *body);
//   if (op->Run() != 0) return op->GetLastErrorText();
//   auto checker = ZavCreatefynPartitionQualityCheckerOpe(&factory, topData, *op->GetResult());
//   checker->Run();  // see ZavfynPartitionQualityCheckerOpe.h
//   for (int i = 1; i <= checker->GetSweepableBodyNumber(); ++i) canSweep = checker->GetSweepDirectionsNumber(i) > 0;
//
// Solids with many free-form faces take seconds. ZavRiloShapeOperator.h shows how to watch a run and to stop it.
//
// Rounded and chamfered rims cannot be swept, and stay. Take them off first:
//
//   auto defeature = ZavCreateDefeatureOpe(&factory, &topData, body, options);  // see ZavDefeatureOpe.h
//   if (defeature->Run() == 0) next = ZavCreatefynAutoPartitioningOpe(&factory, topData, *defeature->GetResult());
class ZavfynAutoPartitioningOpe : public ZavfynAnalysisFront<ZavfynAutoPartitioningImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  ZAV_META_CLASS(ZavfynAutoPartitioningOpe, ZavfynAnalysisFront)
  static const ZavString& GetDefaultOperatorId();
  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;
  bool ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) override;

  void SetOnePartitionMode();  // a single cut, to look at; default: as many as it takes

  // Frames of a short film that shows how the solid was cut: moved copies of its pieces, with colours. Default: none.
  void SetDemoMode(bool demo);
  // Appends the frames of the last run and hands them over: the lists are the caller's to delete, the bodies the
  // factory's. Empty when called again.
  void GetDemoBodies(ZavListPtrListPOfZavBody& frames);
};

// Of several volumes only the given ones are cut; all without any.
std::unique_ptr<ZavfynAutoPartitioningOpe> ZavCreatefynAutoPartitioningOpe(ZavGeoFactory* factory,
                                                                           const ZavTopData& data, ZavBody& body,
                                                                           const ZavListPtrZavCell& toPartition = {});
std::unique_ptr<ZavfynAutoPartitioningOpe> ZavLoadfynAutoPartitioning(ZavMathStream& stream);
