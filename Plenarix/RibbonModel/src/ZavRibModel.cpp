#include "ZavRibModel.h"

#include "ZavRibObj.h"

ZavRibModel& ZavRibModel::OfOrder() {
  // Two types stay free for objects of earlier orders.
  constexpr unsigned All = (2u << ZavRibObj::Linker) - 1, Free = 1u << 5 | 1u << 8;
  static ZavRibModel model{"Rfo", "RFO_Dump", "ZavRFO_DbgPhoto", All & ~Free, ZavRibObj::Bundle, ZavRibObj::Linker};
  return model;
}
