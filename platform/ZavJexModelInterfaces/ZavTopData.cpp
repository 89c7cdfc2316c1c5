/*
 * Builds default data whose configuration, journal and behavior live in one shared block, with the
 * raw pointers aimed into it.
 */
#include "ZavTopData.h"

#include "ZavDRepBehavior.h"
#include "ZavSoftwareConfiguration.h"

struct ZavTopData::Own {
  ZavSoftwareConfiguration configuration;
  // Members are made in declaration order, so the configuration exists before the journal takes
  // its address.
  ZavHoxJournalList journal{&configuration};
  ZavDRepBehavior behavior{nullptr, ZavDRepBehavior::DirectEditing};
};

ZavTopData::ZavTopData()
    : _Own(std::make_shared<Own>()),
      _Configuration(&_Own->configuration),
      _Journal(&_Own->journal),
      _Behavior(&_Own->behavior) {}
