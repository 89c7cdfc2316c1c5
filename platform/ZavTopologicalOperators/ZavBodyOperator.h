#pragma once
#include <memory>
#include <type_traits>

#include "ZavTopOperator.h"

// The frame of operators that make one body out of others in one step. Derived classes keep the options and do the work
// in Compute, which gives null when nothing is left and throws when it must refuse. The inputs stay as they are.
class ZavBodyOperator : public ZavTopOperator {
 public:
  ZavBodyOperator(ZavGeoFactory* factory, const ZavTopData* data);  // null data: no configuration, no journal

 protected:
  virtual ZavBody* Compute() = 0;

 private:
  struct Implementation;
};

// What every creator does: null without a factory or when one of the given objects is null.
template <class Operator, class... Inputs>
std::unique_ptr<Operator> ZavCreateBodyOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                const Inputs&... inputs) {
  const auto isGiven = [](const auto& input) {
    if constexpr (std::is_pointer_v<std::decay_t<decltype(input)>>) return input != nullptr;
    return true;
  };
  if (!factory || !(isGiven(inputs) && ...)) return nullptr;
  return std::make_unique<Operator>(factory, data, inputs...);
}
