#pragma once
#include "ZavCell.h"

class ZavfynAPSweepableBody;

// A face of a partition with the volumes that it bounds: one, or two where they touch.
struct ZavfynAPSweepableBodiesInterface {
  ZavFace* face;
  ZavListPtr<ZavfynAPSweepableBody> bodies;
};
