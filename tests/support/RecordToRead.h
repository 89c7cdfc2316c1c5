#pragma once
#include "Solids.h"
#include "ZavDeclOpFactory.h"
#include "ZavMathStream.h"

// Loads operators from what another one has written. The bodies of the record live as long as this.
//
//   RecordToRead stream(record);
//   const auto loaded = ZavLoadRiloShapeEraseFace(stream);
class RecordToRead : public ZavMathStream {
 public:
  explicit RecordToRead(const ZavMathStream& record) : ZavMathStream(record.GetBytes()) { SetReplay(_Replay.get()); }

 private:
  SharedPtr<ZavDeclOpFactory> _Replay = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
};

// What the operator makes that a record loads; 0 if the record or the run is refused.
//
//   VolumeOfReplay(record, ZavLoadRiloShapeEraseFace, 2)
template <class Load>
double VolumeOfReplay(const ZavMathStream& record, const Load& load, double scale = 1) {
  RecordToRead stream(record);
  const auto op = load(stream, scale);
  return op && op->Run() == 0 ? Volume(op->GetResult()) : 0;
}
