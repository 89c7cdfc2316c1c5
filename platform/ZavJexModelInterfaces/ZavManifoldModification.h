#pragma once
#include "ZavDRepLabelRequest.h"
#include "ZavManifoldParameter.h"

// Asks for a new value of a feature of a body. With a label it also asks for a name of that value.
//
//   const auto radius = SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldValue(Key::FilletRadius, fillet, 8));
//   const auto change = SharedPtr<ZavManifoldModification>::Take(new ZavManifoldModification(body, radius.get()));
class ZavManifoldModification : public ZavDRepLabelRequest {
 public:
  // Shares the parameter, which belongs to a feature.
  ZavManifoldModification(ZavBody* body, ZavManifoldParameter* wanted, const std::string& label = {})
      : ZavDRepLabelRequest(body, wanted->GetDeclaration(), label, wanted->GetKey()), _Wanted(wanted) {}
  ZavManifoldModification* GetAsManifoldModification() override { return this; }
  ZavManifoldParameter* GetWanted() const { return _Wanted.get(); }
  // Gives the value to the same parameter of an editor. S_FALSE when it has it, E_FAIL when it cannot get it.
  HRESULT GiveTo(ZavManifoldParameter& parameter) const;

 private:
  SharedPtr<ZavManifoldParameter> _Wanted;
};
