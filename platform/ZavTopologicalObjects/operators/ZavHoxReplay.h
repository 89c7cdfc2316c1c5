#pragma once
#include <memory>

#include "SharedPtr.h"
#include "ZavExtHoxReplay.h"
#include "ZavTopOperator.h"

// An operator that was made again from a record, with the bodies that it works on.
class ZavHoxReplay {
 public:
  ZavHoxReplay(SharedPtr<ZavExtHoxReplay> keeper, std::unique_ptr<ZavTopOperator> op)
      : _Keeper(std::move(keeper)), _Operator(std::move(op)) {}
  ZavTopOperator* GetReplayDefinition() const { return _Operator.get(); }

 private:
  SharedPtr<ZavExtHoxReplay> _Keeper;
  std::unique_ptr<ZavTopOperator> _Operator;
};

// Records that say which operator they are of, so that whoever runs them again needs not know it. False, and nothing
// written, for a run that is not to be recorded.
//
//   ZavMathStream record;
//   if (ZavSaveHoxReplay(*op, record)) file << record.GetBytes();
//   ZavMathStream again(bytes);  // of the file
//   const auto replay = ZavRebindOnLoadHoxReplay(again);
//   replay->GetReplayDefinition()->Run();
bool ZavSaveHoxReplay(ZavTopOperator& op, ZavMathStream& stream);
// Null when the operator's loader refuses the record; an operator that no loaded library knows throws.
std::unique_ptr<ZavHoxReplay> ZavRebindOnLoadHoxReplay(ZavMathStream& stream);

// What operators answer when they are recorded. Null where no loaded library can run records again.
ZavExtHoxReplay* ZavCreateExtHoxReplay();

// Libraries enter their loaders when they are loaded: ZAV_REPLAY_LOADER(RiloShapeSplit) beside ZavLoadRiloShapeSplit.
struct ZavHoxReplayLoader {
  using Load = std::unique_ptr<ZavTopOperator>(ZavMathStream&);
  ZavHoxReplayLoader(const char* identifier, Load* load);
};
#define ZAV_REPLAY_LOADER(Identifier)                 \
  static const ZavHoxReplayLoader Identifier##Loader( \
      #Identifier, [](ZavMathStream& in) { return std::unique_ptr<ZavTopOperator>(ZavLoad##Identifier(in)); });
