#pragma once
#include <memory>
#include <vector>

#include "HRESULT.h"
#include "ZavBody.h"
#include "ZavListPtrTypes.h"
#include "ZavRecognizerOperator.h"

// One answer for each service: moving, drafting, rounding, chamfering. 1 it can work, 0 it cannot, -1 nobody knows yet.
struct ZavWorkableServices {
  static constexpr short Newest = 2;
  std::vector<short> answers;
  void Exchange(ZavOperatorRecord& record);
  void Dump(ZavHoxOutput& output) const;
  bool Matches(const ZavWorkableServices& recorded, ZavHoxOutput& output) const;
};

// Tells which edits a selection allows, so that a program can offer them: moving, drafting, rounding or chamfering. The
// bodies must know their features. Run throws for a selection that none of them could ever work on.
//
//   auto analyzer = ZavCreateRiloSelectionAnalyzer(&factory, &topData);
//   analyzer->Append(body, {edge});
//   if (analyzer->Run() == 0 && analyzer->IsFilletWorkable() == S_OK) ...
class ZavRiloSelectionAnalyzerOpe : public ZavRecognizerOperator<ZavWorkableServices, ZavTopOperator> {
 public:
  using ZavRecognizerOperator::ZavRecognizerOperator;
  ZAV_META_CLASS(ZavRiloSelectionAnalyzerOpe, ZavTopOperator)

  // Neutral faces of a draft may be named with what is to lean. E_FAIL without body or cells.
  HRESULT Append(ZavBody* body, const ZavListPtrZavCell& cells, const ZavListPtrZavCell* neutralCells = nullptr);
  // A single face stands for those around it, which are to lean on it. Default: off.
  void SetAllowExtendingForDraftService(bool allow);

  // After a run: S_OK when it can work, S_FALSE when it cannot; E_FAIL before.
  HRESULT IsMoveWorkable() const;
  HRESULT IsDraftWorkable() const;
  HRESULT IsFilletWorkable() const;
  HRESULT IsChamferWorkable() const;
  void GetWorkableServices(HRESULT* move, HRESULT* draft, HRESULT* fillet, HRESULT* chamfer) const;

  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;

 protected:
  ZavWorkableServices GetFindings() const override;
};

std::unique_ptr<ZavRiloSelectionAnalyzerOpe> ZavCreateRiloSelectionAnalyzer(ZavGeoFactory* factory,
                                                                            const ZavTopData* data);

// With a selection on each body. Without one for every body, the run answers E_FAIL for all services.
std::unique_ptr<ZavRiloSelectionAnalyzerOpe> ZavCreateRiloSelectionAnalyzer(ZavGeoFactory* factory,
                                                                            const ZavTopData* data,
                                                                            const ZavListPtrZavBody& bodies,
                                                                            const ZavListPtrListPOfZavCell& cells);
// Makes the operator again from its record, `scale` times as large; null for a record of an unknown version.
std::unique_ptr<ZavRiloSelectionAnalyzerOpe> ZavLoadZavRiloSelectionAnalyzer(ZavMathStream& stream, double scale = 1);
