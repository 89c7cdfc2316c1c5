#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavMathTransformation.h"

// Repeats the hole, the pocket or the boss that faces form at further places of the body. The journal names the new
// faces as made from the old ones, which stay.
class ZavTopRepeatFaces : public ZavBodyOperator {
 public:
  ZavTopRepeatFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,
                    const std::vector<ZavMathTransformation>& places)
      : ZavBodyOperator(factory, data), _Body(body), _Faces(faces), _Places(places) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavFace _Faces;
  std::vector<ZavMathTransformation> _Places;
};

inline std::unique_ptr<ZavTopRepeatFaces> ZavCreateTopRepeatFaces(ZavGeoFactory* factory, const ZavTopData* data,
                                                                  ZavBody* body, const ZavListPtrZavFace& faces,
                                                                  const std::vector<ZavMathTransformation>& places) {
  return ZavCreateBodyOperator<ZavTopRepeatFaces>(factory, data, body, faces, places);
}
