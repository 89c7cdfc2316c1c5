#pragma once
#include <optional>

#include "ZavMathStream.h"
#include "ZavPersistentOperator.h"

// Front of the operators that judge a body and leave it as it is. They make no result body; what they found is asked
// for with their own methods.
class ZavfynAnalysisOpe : public ZavPersistentOperator {
 public:
  using ZavPersistentOperator::ZavPersistentOperator;
  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;

  // Records what a run found, and compares another run with that. Most operators write the differences to the output.
  // The more there is to compare, the higher the level from which on it counts; 3 stands for all.
  void WriteOutput(ZavMathStream& stream);
  bool ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level = 3);
  // Where there is a result body, whether it is like the recorded one.
  bool ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) override;
  // Tells what was recorded; nothing at level 0.
  using ZavPersistentOperator::DumpOutput;
  void DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level);
  // Keeps a record, with which all runs are compared from then on, whatever else is given. False for an empty one.
  bool ReadReferenceOutput(const ZavMathStream& recorded);

 private:
  std::optional<ZavMathStream> _Reference;
};

// The same for one kind of implementation, which is known where the front's methods are defined.
template <class Impl>
class ZavfynAnalysisFront : public ZavfynAnalysisOpe {
 public:
  ZavfynAnalysisFront(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<Impl> implementation)
      : ZavfynAnalysisOpe(factory, data, std::move(implementation)) {}

 protected:
  Impl& Implementation() const { return static_cast<Impl&>(*RequireExtensible()); }
};
