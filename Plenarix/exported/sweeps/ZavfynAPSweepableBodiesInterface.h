#pragma once
#include "ZavCell.h"
#include "ZavHashTable.h"

class ZavfynAPSweepableBody;

// A face of a partition with the volumes that it bounds: one, or two where they touch.
struct ZavfynAPSweepableBodiesInterface {
  ZavFace* face;
  ZavListPtr<ZavfynAPSweepableBody> bodies;

  ZavFace* GetFace() const { return face; }
  void AddSweepableBody(ZavfynAPSweepableBody* body) { bodies.Append(body); }
  void GetSweepableBodies(ZavListPtr<ZavfynAPSweepableBody>& list) const { list.Append(bodies); }  // appends them
  void InsertSweepableBodiesIn(ZavHashTable<ZavfynAPSweepableBody>& table) const { table.Insert(bodies); }
};
