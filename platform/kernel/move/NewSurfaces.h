#pragma once
#include <list>
#include <map>

#include "ChangeKernel.h"

inline namespace kernel {

// What takes the place of old surfaces: made once for all faces on the same one, such as the halves of a hole. The two
// ends of a swept solid also share theirs, but at different locations.
class NewSurfaces {
 public:
  // Null the first time: then the caller makes it. Faces that change by other amounts get others.
  Handle(Geom_Surface) & For(const Support& old, double amount = 0) {
    std::list<Known>& known = _Known[old.surface.get()];
    for (Known& each : known)
      if (each.location == old.location && each.amount == amount) return each.next;
    return known.emplace_back(Known{old.location, amount, {}}).next;
  }

 private:
  struct Known {
    TopLoc_Location location;
    double amount;
    Handle(Geom_Surface) next;
  };
  std::map<const Geom_Surface*, std::list<Known>> _Known;
};

}  // namespace kernel
