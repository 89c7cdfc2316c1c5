#pragma once
#include <optional>

#include "ZavBodyOperator.h"
#include "ZavMathDirection.h"

// Projects the wires of a body on a skin, along a direction or else along the normals of the skin. No result for wires
// that miss it.
class ZavTopSmartProject : public ZavBodyOperator {
 public:
  ZavTopSmartProject(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* wires, ZavBody* support,
                     std::optional<ZavMathDirection> direction)
      : ZavBodyOperator(factory, data), _Wires(wires), _Support(support), _Direction(direction) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Wires, *_Support;
  std::optional<ZavMathDirection> _Direction;
};

inline std::unique_ptr<ZavTopSmartProject> ZavCreateTopSmartProject(ZavGeoFactory* factory, const ZavTopData* data,
                                                                    ZavBody* wires, ZavBody* support,
                                                                    std::optional<ZavMathDirection> direction = {}) {
  return ZavCreateBodyOperator<ZavTopSmartProject>(factory, data, wires, support, direction);
}
