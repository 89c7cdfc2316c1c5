#pragma once
#include "ZavManifold.h"
#include "ZavRecognizerOperator.h"

struct ZavMinimalRibbons {
  static constexpr short Newest = 1;
  ZavListPtrZavDeclarativeManifold ribbons;
  void Exchange(ZavOperatorRecord& record) { record.Objects(ribbons); }
  void Dump(ZavHoxOutput& output) const;
  void DumpRecorded(ZavHoxOutput& output) const;
  bool Matches(const ZavMinimalRibbons& recorded, ZavHoxOutput& output) const;

 private:
  void Dump(ZavHoxOutput& output, const std::string& title) const;
};

// Finds among fillets those that can come off by themselves: plain ribbons that end freely or in a corner whose ribbons
// were all built in one go, and that nothing runs on from. The corners are listed with them.
//
//   auto op = ZavCreateMinimalRibbonFinderOpe(&factory, &data, body, fillets);
//   if (op->Run() == 0) op->GetListOfMinimalRibbonDM(fillets);
class ZavMinimalRibbonFinderOpe : public ZavRecognizerOperator<ZavMinimalRibbons> {
 public:
  ZavMinimalRibbonFinderOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                            const ZavListPtrZavDeclarativeManifold& fillets)
      : ZavRecognizerOperator(factory, data, body), _Fillets(fillets) {}
  ZAV_META_CLASS(ZavMinimalRibbonFinderOpe, ZavTopOperator)
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  int RunOperator() override;  // 1 for a body that nobody has described

  void SetHoxMode(short mode) { _Mode = mode; }  // 1: runs colour the faces of what they find; default: 0
  // Replaces the list.
  void GetListOfMinimalRibbonDM(ZavListPtrZavDeclarativeManifold& ribbons) const { ribbons = _Found; }

 protected:
  ZavBody* Compute() override;  // no body
  ZavMinimalRibbons GetFindings() const override { return {_Found}; }

 private:
  ZavListPtrZavDeclarativeManifold _Fillets, _Found;
  short _Mode = 0;
};

// Null, and noted, when something is missing.
std::unique_ptr<ZavMinimalRibbonFinderOpe> ZavCreateMinimalRibbonFinderOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavDeclarativeManifold& fillets);
std::unique_ptr<ZavMinimalRibbonFinderOpe> ZavLoadZavMinimalRibbonFinderOpe(ZavMathStream& stream, double scale = 1);
