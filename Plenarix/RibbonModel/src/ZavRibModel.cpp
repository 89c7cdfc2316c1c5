/*
 * Supplies the settings of the ordering model as one shared object, built on the first call; the
 * reference is not const, so a change reaches all callers.
 */
#include "ZavRibModel.h"

#include "ZavRibObj.h"

ZavRibModel& ZavRibModel::OfOrder() {
  // Two types stay free for objects of earlier orders.
  constexpr unsigned All = (2u << ZavRibObj::Linker) - 1, Free = 1u << 5 | 1u << 8;
  static const std::string line = "\n" + std::string(63, '-');
  // The values are positional, so their order must match the members. The mask sets the bits up to
  // Linker except 5 and 8.
  static ZavRibModel model{"Rfo",
                           "RFO_Dump",
                           "ZavRFO_DbgPhoto",
                           All & ~Free,
                           ZavRibObj::Bundle,
                           ZavRibObj::Linker,
                           line + "\n-------------  Dump ZavRfoContainer    : Debut ----------------" + line,
                           line + "\n------------- Dump ZavRfoContainer     : Fin   ----------------" + line,
                           ""};
  return model;
}
