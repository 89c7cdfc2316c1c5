#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavMathTransformation.h"

class BRepTools_History;
inline namespace kernel {
struct BorderMove;
struct KernelResult;
struct LedCell;
}  // namespace kernel
class TopoDS_Shape;

// Moves faces of a body, each group its own way; the faces around them are extended or trimmed so that a solid stays
// closed. Faces that cannot go where they are sent are named by the refusal.
class ZavTopMoveFaces : public ZavBodyOperator {
 public:
  ZavTopMoveFaces(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

  // What goes the same way goes at once.
  void Append(const ZavListPtrZavFace& faces, const ZavMathTransformation& move) {
    for (FaceMove& each : _Moves)
      if (each.move.IsSameAs(move)) return each.faces.AppendIfAbsent(faces);
    _Moves.push_back({faces, move});
  }
  void Append(ZavFace* face, ZavSurface* surface) {
    _Surfaces.push_back({face, surface});
  }  // its direction does not matter
  // Edges or vertices: the flat faces beside them lean so that they get there. Those on the border of a skin that stay
  // on its surfaces make it larger or smaller.
  void Append(const ZavListPtrZavCell& cells, const ZavMathTransformation& move) {
    _CellMoves.push_back({cells, move, {}});
  }
  // To the start, the middle and the end of an edge's new curve.
  void Append(ZavEdge* edge, const std::vector<ZavMathPoint>& places) { _CellMoves.push_back({{edge}, {}, places}); }
  // Refuses at once where faces would run through each other. Default: off.
  void SetOnlyOrderly(bool only) { _OnlyOrderly = only; }
  // Chamfers that the body's features know keep their widths beside the faces; refuses where they cannot. Default: off,
  // and they get wider or narrower.
  void SetBevelsFollow(bool follow) { _BevelsFollow = follow; }

  // For operators that come to the same, on a solid that the body has become. `way` leads there from its cells.
  KernelResult Move(const TopoDS_Shape& solid, const BRepTools_History& way) const;

 protected:
  ZavBody* Compute() override;

 private:
  struct FaceMove {
    ZavListPtrZavFace faces;
    ZavMathTransformation move;
  };
  struct CellMove {
    ZavListPtrZavCell cells;
    ZavMathTransformation move;
    std::vector<ZavMathPoint> places;
  };
  struct Surface {
    ZavFace* face;
    ZavSurface* surface;
  };
  std::vector<LedCell> FindLedCells(const BRepTools_History& way) const;
  std::vector<BorderMove> FindBorderMoves() const;

  ZavBody* _Body;
  std::vector<FaceMove> _Moves;
  std::vector<CellMove> _CellMoves;
  std::vector<Surface> _Surfaces;
  bool _OnlyOrderly = false, _BevelsFollow = false;
};

inline std::unique_ptr<ZavTopMoveFaces> ZavCreateTopMoveFaces(ZavGeoFactory* factory, const ZavTopData* data,
                                                              ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopMoveFaces>(factory, data, body);
}
