#pragma once
#include <memory>

#include "ZavHoxVirtualItf.h"
#include "ZavRiloShapeBodySystem.h"
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

// Runs several operators as one, and brings what they make back into the body systems that their inputs came from. An
// operator whose input an earlier one has changed goes on from there: it need not know of the others. When one of them
// fails, Run answers 1 and the systems are as they were; the reason is GetLastError.
//
//   auto move = ZavCreateRiloShapeTransformFaceOpe(&factory, &data, block, {side}, outwards);
//   auto round = ZavCreateRiloShapeFilletOpe(&factory, &data, block);  // see ZavRiloShapeFilletOpe.h
//   ZavRiloShapeBodySystem part(nullptr, nullptr, nullptr, block);
//   auto runner = ZavCreateRiloShapeRunnerOpe(&factory, &topData, {move.get(), round.get()}, {&part}, true, false);
//   if (runner->Run() == 0) solid = part.GetBody(4);  // topData's journal leads from the block to it
class ZavRiloShapeRunnerOpe : public ZavRiloShapeVectorialOperator {
 public:
  using ZavRiloShapeVectorialOperator::ZavRiloShapeVectorialOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  // Where else inputs may come from, and what the operators may follow to other bodies. Default: nothing.
  void SetAllBodySystemsInSession(const ZavListPtrZavRiloShapeBodySystem& systems);
  void SetCheckIfTouchedPattern(bool check);  // recorded for those who ask. Default: off
  // Afterwards, what the results are constrained to follows them. Default: off.
  void SetVariationalMode();

  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;
};

// The operators and systems stay the caller's and must outlive the runs. With `absorption`, what a result took in
// leaves the systems, in a preview, too: the same runner then makes the final run, after SetPreviewMode(false).
std::unique_ptr<ZavRiloShapeRunnerOpe> ZavCreateRiloShapeRunnerOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   const ZavListPtr<ZavRiloShapeOperator>& operators,
                                                                   const ZavListPtrZavRiloShapeBodySystem& systems,
                                                                   bool absorption, bool preview);

// The same with interface objects, as programs have them that know no classes. The runner holds them until it is gone,
// so the caller may let go at once. A program's own operators may be among them: all that a runner needs is
// ZavIPJexRunnerOperator, and several results, told by ZavIPJexTopMultiResult, become one body. They work on bodies
// that no operator before them has changed, and a runner with one of them is never recorded. A run with an object that
// is null or no runner is refused.
std::unique_ptr<ZavRiloShapeRunnerOpe> ZavCreateRiloShapeRunnerOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   const ZavListPtr<ZavHoxVirtualItf>& operators,
                                                                   const ZavListPtrZavRiloShapeBodySystem& systems,
                                                                   bool absorption, bool preview);
// Always throws: within a larger edit its operators run one by one.
std::unique_ptr<ZavRiloShapeRunnerOpe> ZavCreateRiloShapeRunnerOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   const ZavListPtr<ZavHoxVirtualItf>& operators,
                                                                   const ZavListPtrZavRiloShapeBodySystem& systems,
                                                                   bool absorption, ZavRiloInfra& infra, bool preview);
// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeRunnerOpe> ZavLoadRiloShapeRunner(ZavMathStream& stream, double scale = 1);
