#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathTransformation.h"
#include "ZavfynRevolPrismData.h"

// Moves faces and fills the gap behind them, as a prism or a revolution; their neighbours stay where they are. What a
// face leaves or enters tells whether that adds material or takes some away. With a limit, prisms end on that body.
// Free edges of a skin leave walls behind.
class ZavTopSweepFaces : public ZavBodyOperator {
 public:
  ZavTopSweepFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,
                   const ZavMathTransformation& move, const ZavfynRevolPrismData& filling)
      : ZavBodyOperator(factory, data), _Body(body), _Faces(faces), _Move(move), _Filling(filling) {}
  void SetEdges(const ZavListPtrZavEdge& edges) { _Edges = edges; }  // instead of faces
  void SetLimit(ZavBody* body) { _Limit = body; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavFace _Faces;
  ZavListPtrZavEdge _Edges;
  ZavMathTransformation _Move;
  ZavfynRevolPrismData _Filling;
  ZavBody* _Limit = nullptr;
};

inline std::unique_ptr<ZavTopSweepFaces> ZavCreateTopSweepFaces(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body, const ZavListPtrZavFace& faces,
                                                                const ZavMathTransformation& move,
                                                                const ZavfynRevolPrismData& filling) {
  return ZavCreateBodyOperator<ZavTopSweepFaces>(factory, data, body, faces, move, filling);
}
