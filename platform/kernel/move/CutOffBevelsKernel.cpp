/*
 * Adds to a list of bevels the neighbouring faces that continue them but have lost touch with one
 * of their two sides. The solid becomes a graph of numbered faces, and for each strip the faces
 * around it are tried as pieces: one must bend the right way and, measured against a side of the
 * strip and one of its own neighbours, be as wide as the strip. The set of known faces is shared
 * by all these searches. Pieces found join the end of the list and are searched in turn, so a
 * chain is followed from piece to piece.
 */
#include "CutOffBevelsKernel.h"

#include "BevelSurfaceKernel.h"
#include "FaceGraph.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

using Widths = std::array<double, 2>;

class CutOffPieces {
 public:
  CutOffPieces(const TopoDS_Shape& solid, const std::vector<BevelToKeep>& bevels) : _Graph(solid) {
    for (const BevelToKeep& bevel : bevels)
      for (const TopoDS_Face& face : bevel.faces) _Known.insert(_Graph.FindFace(face));
  }
  std::vector<BevelToKeep> Beside(const BevelToKeep& bevel);

 private:
  std::set<int> NeighboursOf(int face) const;
  bool BendAlike(int strip, int piece, int side) const;
  std::optional<int> OtherSideOf(int piece, int strip, int side, const Widths& widths) const;

  const FaceGraph _Graph;
  // Numbers of the faces that already belong to a bevel, given or found. It only grows, so no
  // piece is added twice and the search comes to an end.
  std::set<int> _Known;
};

std::set<int> CutOffPieces::NeighboursOf(int face) const {
  // A set names a face once even if several edges lead to it, and a seam does not make a face its
  // own neighbour.
  std::set<int> beside;
  for (const int link : _Graph.LinksOf(face))
    if (const int next = _Graph.Across(link, face); next >= 0 && next != face) beside.insert(next);
  return beside;
}

// The floor of a recess meets the broken corner of its walls the other way around.
bool CutOffPieces::BendAlike(int strip, int piece, int side) const {
  double turns[2] = {0, 0};  // none along a chain
  for (const int link : _Graph.LinksOf(strip)) {
    const int next = _Graph.Across(link, strip);
    if (next == piece || next == side) turns[next == side] = BendAt(_Graph, link);
  }
  // Turns of -0.5 to the piece and 0.8 to the side give -0.4, so the piece is refused; a smooth
  // passage to the piece is accepted whatever the side does.
  return std::abs(turns[0]) < SmoothAngle || turns[0] * turns[1] >= 0;
}

// Where a face would be a bevel as wide as the one beside it, if it got as far as the side of that.
std::optional<int> CutOffPieces::OtherSideOf(int piece, int strip, int side, const Widths& widths) const {
  // Relative to the strip: a width of 2 admits those between 1.98 and 2.02.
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
    // The first face of a side stands in until one that borders the strip replaces it.
    int sides[2] = {-1, -1};
    for (const int which : {0, 1})
      for (const TopoDS_Face& side : bevel.sides[which])
        if (const int index = _Graph.FindFace(side); sides[which] < 0 || beside.contains(index)) sides[which] = index;
    if (sides[0] < 0 || sides[1] < 0) continue;
    for (const int which : {0, 1}) {
      const int side = sides[which];
      if (FormOf(_Graph.Face(side)).kind != SurfaceKind::Plane) continue;
      // Measured only once a piece needs it, then kept for the other pieces at this side.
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

}  // namespace

std::vector<BevelToKeep> WithPiecesCutOff(const TopoDS_Shape& solid, std::vector<BevelToKeep> bevels) {
  if (bevels.empty()) return bevels;
  CutOffPieces pieces(solid, bevels);
  // The size is read anew each time, since the list grows within the loop.
  for (size_t i = 0; i < bevels.size(); i++)
    for (BevelToKeep& piece : pieces.Beside(BevelToKeep(bevels[i]))) bevels.push_back(std::move(piece));
  return bevels;
}

}  // namespace kernel
