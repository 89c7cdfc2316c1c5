#include "BevelSurfaceKernel.h"
#include "BevelsKernel.h"
#include "Cells.h"
#include "FaceGraph.h"
#include "FreeBevelsKernel.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

using Widths = std::array<double, 2>;

class CutOffPieces {
 public:
  CutOffPieces(const TopoDS_Shape& solid, const std::vector<BevelToKeep>& bevels)
      : _Graph(solid), _Known(NumbersOf(_Graph, bevels)) {}
  std::vector<BevelToKeep> Beside(const BevelToKeep& bevel);
  std::vector<BevelToKeep> Behind(const BevelToKeep& bevel);

 private:
  std::set<int> NeighboursOf(int face) const;
  bool BendAlike(int strip, int piece, int side) const;
  std::optional<int> OtherSideOf(int piece, int strip, int side, const Widths& widths) const;
  std::vector<TopoDS_Face> SidesBehind(int end, int piece) const;

  const FaceGraph _Graph;
  std::set<int> _Known;
};

std::set<int> CutOffPieces::NeighboursOf(int face) const {
  const auto beside = _Graph.NeighboursOf(face);
  std::set<int> faces(beside.begin(), beside.end());
  faces.erase(-1);
  return faces;
}
// The floor of a recess meets the broken corner of its walls the other way around.
bool CutOffPieces::BendAlike(int strip, int piece, int side) const {
  double turns[2] = {0, 0};  // none along a chain
  for (const auto [link, next] : _Graph.Around(strip))
    if (next == piece || next == side) turns[next == side] = BendAt(_Graph, link);
  return std::abs(turns[0]) < SmoothAngle || turns[0] * turns[1] >= 0;
}

// Where a face would be a bevel as wide as the one beside it, if it got as far as the side of that.
std::optional<int> CutOffPieces::OtherSideOf(int piece, int strip, int side, const Widths& widths) const {
  constexpr double Same = 0.01;
  const auto isAsWide = [&](int other) {
    const auto found = WidthsBetween(_Graph.Face(piece), _Graph.Face(side), _Graph.Face(other));
    return found && std::abs((*found)[0] - widths[0]) < Same * widths[0] &&
           std::abs((*found)[1] - widths[1]) < Same * widths[1];
  };
  for (const int other : NeighboursOf(piece))
    if (other != strip && isAsWide(other)) return other;
  return {};
}

std::vector<BevelToKeep> CutOffPieces::Beside(const BevelToKeep& bevel) {
  std::vector<BevelToKeep> found;
  for (const TopoDS_Face& face : bevel.faces) {
    const int strip = _Graph.FindFace(face);
    if (strip < 0 || bevel.isTurned) continue;
    const std::set<int> beside = NeighboursOf(strip);
    int sides[2] = {-1, -1};
    for (const int which : {0, 1})
      for (const TopoDS_Face& side : bevel.sides[which])
        if (const int index = _Graph.FindFace(side); sides[which] < 0 || beside.contains(index)) sides[which] = index;
    if (sides[0] < 0 || sides[1] < 0) continue;
    for (const int which : {0, 1}) {
      const int side = sides[which];
      if (FormOf(_Graph.Face(side)).kind != SurfaceKind::Plane) continue;
      std::optional<Widths> widths;
      for (const int piece : beside) {
        if (_Known.contains(piece) || piece == sides[0] || piece == sides[1] || !BendAlike(strip, piece, side))
          continue;
        if (!widths) widths = WidthsBetween(face, _Graph.Face(side), _Graph.Face(sides[1 - which]));
        if (!widths) break;
        const std::optional<int> other = OtherSideOf(piece, strip, side, *widths);
        if (!other) continue;
        found.push_back({{_Graph.Face(piece)}, {bevel.sides[which], {_Graph.Face(*other)}}});
        _Known.insert(piece);
      }
    }
  }
  return found;
}

// Between which faces a piece leads on from the end of a strip, where it is a bevel of them, too.
std::vector<TopoDS_Face> CutOffPieces::SidesBehind(int end, int piece) const {
  if (_Graph.LinksOf(piece).size() != 4) return {};
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(_Graph.Face(piece), false).GetType();
  if (type < GeomAbs_BezierSurface && type != GeomAbs_Cone) return {};
  const bool runsOn = std::abs(BendAt(_Graph, end)) < SmoothAngle;  // then it is one, however little its sides bend
  if (type == GeomAbs_Cone && !runsOn) return {};
  const FaceGraph::Link& start = _Graph.Links()[end];
  const auto touchesStart = [&](int corner) { return corner == start.start || corner == start.end; };
  std::vector<TopoDS_Face> sides;
  double turn = 0;
  for (const auto [link, side] : _Graph.Around(piece)) {
    const FaceGraph::Link& border = _Graph.Links()[link];
    if (touchesStart(border.start) == touchesStart(border.end)) continue;  // it runs across
    const double bend = border.second < 0 ? 0 : BendAt(_Graph, link);
    const bool isBorder = runsOn ? std::abs(bend) > SmoothAngle : IsBendOfBevel(bend);
    if (!isBorder || bend * turn < 0 || _Known.contains(side)) return {};  // a corner between bevels is none
    turn = bend;
    sides.push_back(_Graph.Face(side));
  }
  return sides;
}

// Where a side leans more and more, a free form leads from one bevel to the next, which is wider. Others are too
// shallow for anybody to tell them for bevels but by the next piece.
std::vector<BevelToKeep> CutOffPieces::Behind(const BevelToKeep& bevel) {
  std::vector<BevelToKeep> found;
  for (const TopoDS_Face& face : bevel.faces) {
    const int strip = _Graph.FindFace(face);
    if (strip < 0 || bevel.isTurned) continue;
    for (const auto [end, piece] : _Graph.Around(strip)) {
      if (piece < 0 || _Known.contains(piece)) continue;
      const std::vector<TopoDS_Face> sides = SidesBehind(end, piece);
      for (const auto& common : bevel.sides)
        for (size_t i = 0; i < sides.size(); i++)
          if (HasCell(common, sides[i]) && BendAlike(strip, piece, _Graph.FindFace(sides[i])) &&
              _Known.insert(piece).second)
            found.push_back({{_Graph.Face(piece)}, {common, {sides[1 - i]}}});
    }
  }
  return found;
}

}  // namespace

std::vector<BevelToKeep> WithPiecesCutOff(const TopoDS_Shape& solid, std::vector<BevelToKeep> bevels) {
  if (bevels.empty()) return bevels;
  CutOffPieces pieces(solid, bevels);
  for (size_t i = 0; i < bevels.size(); i++)
    for (BevelToKeep& piece : pieces.Beside(BevelToKeep(bevels[i]))) bevels.push_back(std::move(piece));
  for (size_t i = 0; i < bevels.size(); i++)
    for (BevelToKeep& piece : pieces.Behind(BevelToKeep(bevels[i]))) bevels.push_back(std::move(piece));
  return bevels;
}

}  // namespace kernel
