#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavMathLine.h"

// A solid before threads were cut into it; null where there are none, or none that can come off.
class ZavTopWithoutThreads : public ZavBodyOperator {
 public:
  ZavTopWithoutThreads(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

  // A groove that winds about an axis. Its bodies are the caller's.
  struct Thread {
    ZavMathLine axis;
    ZavBody* profile;  // closed, in one plane with the axis
    ZavBody* guide;    // from a corner of the profile
    ZavBody* ends[2];  // turned about the axis, they make surfaces at which it begins and stops; null where it runs out
    ZavListPtrZavFace faces;
  };
  const std::vector<Thread>& GetThreads() const { return _Threads; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  std::vector<Thread> _Threads;
};

inline std::unique_ptr<ZavTopWithoutThreads> ZavCreateTopWithoutThreads(ZavGeoFactory* factory, const ZavTopData* data,
                                                                        ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopWithoutThreads>(factory, data, body);
}
