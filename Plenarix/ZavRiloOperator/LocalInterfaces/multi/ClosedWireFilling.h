#pragma once
#include "ZavPersistentCell.h"

class ZavfynPersistentContext;

// One face over a closed wire, as a body that follows from the wire's. Null where none can be laid.
ZavPersistentBody* FillClosedWire(ZavPersistentBody* wire, ZavfynPersistentContext& context);
