#pragma once
#include <memory>

#include "HRESULT.h"
#include "ZavBody.h"
#include "ZavDynSplitType.h"
#include "ZavRiloShapeModifyFaceOperator.h"

// Cuts a body with blades, which are skins, and keeps one side or both. The positive side is the one that a blade's
// normals point to. Pieces on different sides are domains of their own; fillets, chamfers and whole instances of
// patterns keep their meaning on them. Of several blades, all cut first, and each piece is judged by those that it
// touches: it stays when one of them keeps it and none drops it. What one keeps and another drops stays only when
// nothing else would.
//
// A blade has to go right through, or to close around a core: one that ends inside a solid is refused, unless it may
// grow. Run answers non-zero then or throws, there is no result, and the input is as it was. A blade that misses the
// body leaves a warning.
//
//   const ZavTopData data;
//   auto op = ZavCreateRiloShapeSplitOpe(&factory, &data, body, blade, ZavDynSplit_BothSides);
//   if (op->Run() == 0) op->GetPositiveDomainList(above);
class ZavRiloShapeSplitOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeSplitOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSplitOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // One more blade; for one that was given before, the modes are replaced.
  HRESULT AppendSplitInputData(ZavBody* blade, ZavDynSplitType type,
                               ZavDynSelectionMode selection = ZavDynSelection_KeptSide,
                               ZavDynExtrapolationMode extrapolation = ZavDynExtrapolation_None);
  HRESULT AppendSplitInputData(ZavPersistentBody* blade, ZavDynSplitType type,
                               ZavDynSelectionMode selection = ZavDynSelection_KeptSide,
                               ZavDynExtrapolationMode extrapolation = ZavDynExtrapolation_None);
  // For some faces only: a domain without any of them stays whole, or goes with the side that is dropped.
  HRESULT AppendSplitInputData(const ZavListPtrZavFace& faces, ZavBody* blade, ZavDynSplitType type,
                               ZavDynSelectionMode selection, ZavDynExtrapolationMode extrapolation);
  HRESULT AppendSplitInputData(const ZavListPtrZavFace& faces, ZavPersistentBody* blade, ZavDynSplitType type,
                               ZavDynSelectionMode selection, ZavDynExtrapolationMode extrapolation);
  // Of all blades.
  void SetSplitInputData(ZavDynSplitType type, ZavDynSelectionMode selection, ZavDynExtrapolationMode extrapolation);

  // --- After a run that kept both sides; appended to the list ---------------------------------------------------
  void GetPositiveDomainList(ZavListPtrZavDomain& domains) const;
  void GetNegativeDomainList(ZavListPtrZavDomain& domains) const;

  // --- Comparing with a recorded run ----------------------------------------------------------------------------
  void WriteOutput(ZavMathStream& stream) const;  // which domains lie on which side
  using ZavRiloShapeModifyFaceFront::DumpOutput;
  void DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output) const;
  // Keeps the recorded result, which the comparison of sides needs: as many domains on either side, at the same places.
  bool ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) override;
  bool ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output);
  // Keeps the recorded sides; a comparison with a stream that is at its end takes them. Answers true.
  bool ReadReferenceOutput(ZavMathStream& recorded);

 private:
  std::shared_ptr<const ZavMathStream> _RecordedSides;
  ZavBody* _Recorded = nullptr;
};

std::unique_ptr<ZavRiloShapeSplitOpe> ZavCreateRiloShapeSplitOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                 ZavBody* body);
inline auto ZavCreateRiloShapeSplitOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body) {
  return ZavCreateRiloShapeSplitOpe(&factory, &data, &body);
}
std::unique_ptr<ZavRiloShapeSplitOpe> ZavCreateRiloShapeSplitOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* blade, ZavDynSplitType type,
    ZavDynSelectionMode selection = ZavDynSelection_KeptSide,
    ZavDynExtrapolationMode extrapolation = ZavDynExtrapolation_None);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeSplitOpe> ZavLoadRiloShapeSplit(ZavMathStream& stream, double scale = 1);
