#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathTransformation.h"

#include <vector>

// Moves faces of a solid, each group its own way; the faces around them are extended or trimmed so that the solid stays closed. Faces
// that cannot go where they are sent are named by the refusal.
class ZavTopMoveFaces : public ZavBodyOperator {
 public:
  ZavTopMoveFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) : ZavBodyOperator(factory, data), _Body(body) {}

  void Append(const ZavListPtrZavFace& faces, const ZavMathTransformation& move) { _Moves.push_back({faces, move}); }
  void Append(ZavFace* face, ZavSurface* surface) { _Surfaces.push_back({face, surface}); }  // its direction does not matter

 protected:
  ZavBody* Compute() override;

 private:
  struct Move {
    ZavListPtrZavFace faces;
    ZavMathTransformation move;
  };
  struct Surface {
    ZavFace* face;
    ZavSurface* surface;
  };
  ZavBody* _Body;
  std::vector<Move> _Moves;
  std::vector<Surface> _Surfaces;
};

inline std::unique_ptr<ZavTopMoveFaces> ZavCreateTopMoveFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopMoveFaces>(factory, data, body);
}
