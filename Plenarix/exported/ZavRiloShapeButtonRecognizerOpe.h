#pragma once
#include <memory>
#include <vector>

#include "ZavRecognizerOperator.h"
#include "ZavRiloShapeButtonData.h"
#include "ZavRiloShapeOperator.h"

class ZavPersistentBody;
class ZavRiloInfra;

struct ZavRiloShapeButtons {
  static constexpr short Newest = 2;
  std::vector<ZavRiloShapeButtonData> buttons;
  void Exchange(ZavOperatorRecord& record);
  void Dump(ZavHoxOutput& output) const;
  void DumpRecorded(ZavHoxOutput& output) const;
  bool Matches(const ZavRiloShapeButtons& recorded, ZavHoxOutput&) const;  // in any order

 private:
  void DumpButtons(ZavHoxOutput& output) const;
};

// Finds the buttons that one element of a live body belongs to: a cap has one, the face that caps stand on may have
// several. Fillets around their feet do not matter.
//
//   auto op = ZavCreateRiloShapeButtonRecognizerOpe(&factory, body, &data);
//   op->SetInputCell(face);
//   if (op->Run() == 0)
//     for (const ZavRiloShapeButtonData& button : op->GetResultButtonDataList()) ...
class ZavRiloShapeButtonRecognizerOpe : public ZavRecognizerOperator<ZavRiloShapeButtons> {
 public:
  ZavRiloShapeButtonRecognizerOpe(ZavGeoFactory* factory, ZavBody* body, const ZavTopData* data);
  ~ZavRiloShapeButtonRecognizerOpe() override;
  ZAV_META_CLASS(ZavRiloShapeButtonRecognizerOpe, ZavBodyOperator)
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

  void SetInputCellManifold(ZavCellManifold* manifold) { _Input = manifold; }
  void SetInputCell(ZavCell* cell);
  // Of the last run.
  const std::vector<ZavRiloShapeButtonData>& GetResultButtonDataList() const { return _Buttons; }
  const ZavRiloShapeButtonData* GetResultButtonData() const { return _Buttons.empty() ? nullptr : &_Buttons[0]; }
  // The same as copies, which are the caller's: of the first one, if there is any; appended to the list.
  void GetResultButtonData(ZavRiloShapeButtonData*& button) const {
    if (!_Buttons.empty()) button = new ZavRiloShapeButtonData(_Buttons[0]);
  }
  void GetResultButtonDataList(ZavListPtr<ZavRiloShapeButtonData>& buttons) const {
    for (const ZavRiloShapeButtonData& button : _Buttons) buttons.Append(new ZavRiloShapeButtonData(button));
  }

 protected:
  ZavBody* Compute() override;  // no body
  ZavRiloShapeButtons GetFindings() const override { return {_Buttons}; }

 private:
  void AnalyseTop(ZavPersistentBody* input, ZavPersistentBody* bared, ZavCellManifold* top,
                  const ZavCellManifold* support);

  ZavCellManifold* _Input = nullptr;
  std::unique_ptr<ZavRiloInfra> _Infra;  // of the last run
  std::vector<ZavRiloShapeButtonData> _Buttons;
};

// Throws when something is missing.
std::unique_ptr<ZavRiloShapeButtonRecognizerOpe> ZavCreateRiloShapeButtonRecognizerOpe(ZavGeoFactory* factory,
                                                                                       ZavBody* body,
                                                                                       const ZavTopData* data);
std::unique_ptr<ZavRiloShapeButtonRecognizerOpe> ZavLoadRiloShapeButtonRecognizer(ZavMathStream& stream,
                                                                                  double scale = 1);
