#pragma once
#include "ZavBodyOperator.h"

enum class ZavTopPasteType { Automatic = 0, Depression = 1, Protrusion = 2 };

// Puts a solid or a skin onto a solid: into it as a pocket, or onto it as a boss. Skins are closed first, and know
// which of the two they were.
class ZavTopPaste : public ZavBodyOperator {
 public:
  ZavTopPaste(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* onto, ZavBody* body, ZavTopPasteType type)
      : ZavBodyOperator(factory, data), _Onto(onto), _Pasted(body), _Type(type) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Onto, *_Pasted;
  ZavTopPasteType _Type;
};

inline std::unique_ptr<ZavTopPaste> ZavCreateTopPaste(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* onto,
                                                      ZavBody* body, ZavTopPasteType type) {
  return ZavCreateBodyOperator<ZavTopPaste>(factory, data, onto, body, type);
}
