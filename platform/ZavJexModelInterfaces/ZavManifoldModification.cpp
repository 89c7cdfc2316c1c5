/*
 * Copies a wanted value into another parameter by trying one value type after another until both
 * sides hold the same one.
 */
#include "ZavManifoldModification.h"

template <class T>
static bool Give(const ZavManifoldParameter& wanted, ZavManifoldParameter& parameter, HRESULT& given) {
  const auto* from = wanted.GetAs<ZavManifoldTypedValue<T>>();
  auto* to = parameter.GetAs<ZavManifoldTypedValue<T>>();
  if (!from || !to) return false;
  // An equal value is not set again. A failure of SetValue is passed on and still ends the search.
  given = to->GetValue() == from->GetValue() ? S_FALSE : to->SetValue(from->GetValue());
  return true;
}

HRESULT ZavManifoldModification::GiveTo(ZavManifoldParameter& parameter) const {
  HRESULT given = E_FAIL;
  Give<double>(*_Wanted, parameter, given) || Give<int>(*_Wanted, parameter, given) ||
      Give<bool>(*_Wanted, parameter, given) || Give<ZavMathVector>(*_Wanted, parameter, given) ||
      Give<ZavMathPoint>(*_Wanted, parameter, given);
  return given;
}
