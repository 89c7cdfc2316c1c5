/*
 * Wraps two recognition operators behind bridge interfaces, so that callers deal with the abstract
 * bridge types and not with the operators. Each bridge takes over the operator that its creation
 * function has just made and forwards every call to it unchanged. No state is kept here apart from
 * that operator.
 */
#include "ZavRecognizerAdvBridges.h"

#include "ZavJexLocalAdvancedStampRecognizerOpe.h"
#include "ZavRiloShapeButtonRecognizerOpe.h"

namespace {

class ZavRiloShapeButtonRecognizerAdvBridge : public ZavRiloShapeButtonRecognizerBridge {
 public:
  // Takes ownership of the operator: it is destroyed together with the bridge. The methods below
  // call through the pointer without testing it.
  explicit ZavRiloShapeButtonRecognizerAdvBridge(std::unique_ptr<ZavRiloShapeButtonRecognizerOpe> op)
      : _Operator(std::move(op)) {}
  int Run() override { return _Operator->Run(); }
  void SetInputCellManifold(ZavCellManifold* manifold) override { _Operator->SetInputCellManifold(manifold); }
  const ZavRiloShapeButtonData* GetResultButtonData() const override { return _Operator->GetResultButtonData(); }

 private:
  std::unique_ptr<ZavRiloShapeButtonRecognizerOpe> _Operator;
};

class ZavJexLocalAdvancedStampRecognizerAdvBridge : public ZavJexLocalAdvancedStampRecognizerBridge {
 public:
  explicit ZavJexLocalAdvancedStampRecognizerAdvBridge(std::unique_ptr<ZavJexLocalAdvancedStampRecognizerOpe> op)
      : _Operator(std::move(op)) {}
  int Run() override { return _Operator->Run(); }
  void SetInputCellManifold(ZavCellManifold* manifold) override { _Operator->SetInputCellManifold(manifold); }
  const ZavJexAdvancedStampLiveData* GetResultAdvancedStampLiveData() const override {
    return _Operator->GetResultAdvancedStampLiveData();
  }
  // The caller's list goes straight to the operator; it is neither emptied nor filtered here.
  void GetAnalyzedCellManifoldList(ZavListPtrZavCellManifold& manifolds) const override {
    _Operator->GetAnalyzedCellManifoldList(manifolds);
  }

 private:
  std::unique_ptr<ZavJexLocalAdvancedStampRecognizerOpe> _Operator;
};

}  // namespace

std::unique_ptr<ZavRiloShapeButtonRecognizerBridge> ZavCreateRiloShapeButtonRecognizerAdvBridge(
    ZavGeoFactory* factory, ZavBody* body, ZavSoftwareConfiguration* configuration) {
  // The top data is a local built from the configuration and exists only until this function
  // returns.
  const ZavTopData data(configuration);
  return std::make_unique<ZavRiloShapeButtonRecognizerAdvBridge>(
      ZavCreateRiloShapeButtonRecognizerOpe(factory, body, &data));
}

// Unlike the button bridge, this one hands a cell manifold to its operator at creation as well as
// through SetInputCellManifold.
std::unique_ptr<ZavJexLocalAdvancedStampRecognizerBridge> ZavCreateJexLocalAdvancedStampRecognizerAdvBridge(
    ZavGeoFactory& factory, ZavBody& body, ZavSoftwareConfiguration* configuration, ZavCellManifold* manifold) {
  const ZavTopData data(configuration);
  return std::make_unique<ZavJexLocalAdvancedStampRecognizerAdvBridge>(
      ZavCreateJexLocalAdvancedStampRecognizerOpe(&factory, &data, &body, manifold));
}
