#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavMathTransformation.h"

// Repeats the hole, the pocket or the boss that faces form at further places of the body. The journal names the new
// faces as made from the old ones, which stay unless they are to leave. Copies reach as far as the body does there.
class ZavTopRepeatFaces : public ZavBodyOperator {
 public:
  ZavTopRepeatFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,
                    const std::vector<ZavMathTransformation>& places, bool leave = false)
      : ZavBodyOperator(factory, data), _Body(body), _Faces(faces), _Places(places), _Leave(leave) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavFace _Faces;
  std::vector<ZavMathTransformation> _Places;
  bool _Leave;
};

inline std::unique_ptr<ZavTopRepeatFaces> ZavCreateTopRepeatFaces(ZavGeoFactory* factory, const ZavTopData* data,
                                                                  ZavBody* body, const ZavListPtrZavFace& faces,
                                                                  const std::vector<ZavMathTransformation>& places,
                                                                  bool leave = false) {
  return ZavCreateBodyOperator<ZavTopRepeatFaces>(factory, data, body, faces, places, leave);
}
