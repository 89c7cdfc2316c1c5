#pragma once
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
