#pragma once
#include "ZavBodyOperator.h"
#include "ZavHoxHashTableWithAssoc.h"

enum class ZavRelimitMode { Inside = 1, Outside = 2 };

// The part of a body, of whatever dimension, that lies inside or outside a volume. No result when there is none. What a
// skin has on the faces of the volume is not inside.
class ZavRelimitByVolume : public ZavBodyOperator {
 public:
  ZavRelimitByVolume(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* volume)
      : ZavBodyOperator(factory, data), _Body(body), _Volume(volume) {}
  void SetMode(ZavRelimitMode mode) { _Mode = mode; }  // outside unless set

  // After a skin was trimmed to the inside: its border edges, each with the faces of the volume that it ends on. None
  // where it ends within the material.
  using Border = ZavHoxHashTableWithAssoc<ZavEdge, ZavListPtrZavFace>;
  const Border& GetBorder() const { return _Border; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Body, *_Volume;
  ZavRelimitMode _Mode = ZavRelimitMode::Outside;
  Border _Border;
};

inline std::unique_ptr<ZavRelimitByVolume> ZavCreateRelimitByVolume(ZavGeoFactory* factory, const ZavTopData* data,
                                                                    ZavBody* body, ZavBody* volume) {
  return ZavCreateBodyOperator<ZavRelimitByVolume>(factory, data, body, volume);
}
