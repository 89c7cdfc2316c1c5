/*
 * Finds two separate cylindrical faces that make up one rounding. OtherPieceOfRound takes from
 * each face the single border along the axis that runs on smoothly into its neighbour, and
 * AreOneRound checks that both faces share a cylinder, lie in the turn between these borders and
 * overlap along the axis.
 */
#include "PartedRounds.h"

#include <numbers>
#include <optional>

#include "BoxKernel.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

bool AreOneRound(const FaceGraph& graph, const RoundPiece& one, const RoundPiece& other) {
  const TopoDS_Face &face = graph.Face(one.face), &next = graph.Face(other.face);
  const SurfaceForm form = FormOf(face);
  if (form.kind != SurfaceKind::Cylinder || !SameSurface(form, FormOf(next)) || !LookAlike(face, next)) return false;
  const gp_Dir from = OutwardNormal(face, MiddlePoint(graph.Edge(one.border))),
               to = OutwardNormal(next, MiddlePoint(graph.Edge(other.border)));
  const double turn = from.Angle(to);
  if (turn < SmoothAngle || turn > std::numbers::pi - SmoothAngle) return false;
  const auto liesBetween = [&](const TopoDS_Face& piece) {
    const gp_Dir out = OutwardNormal(piece, InnerParameter(piece));
    // The two angles add up to the turn only between the borders: in a turn of 90°, a normal at
    // 30° gives 30 + 60, but one 20° outside gives 20 + 110 and fails.
    return from.Angle(out) + out.Angle(to) < turn + SmoothAngle;
  };
  const auto [low, high] = CornerReach(face, form.frame.Direction());
  const auto [nextLow, nextHigh] = CornerReach(next, form.frame.Direction());
  // Pieces that reach from 0 to 10 and from 10 to 20 merely touch and are refused.
  return std::min(high, nextHigh) - std::max(low, nextLow) > LengthTolerance && liesBetween(face) && liesBetween(next);
}

int OtherPieceOfRound(const FaceGraph& graph, int face) {
  const auto pieceOf = [&](int piece) -> std::optional<RoundPiece> {
    std::optional<RoundPiece> found;
    const gp_Dir axis = FormOf(graph.Face(piece)).frame.Direction();
    for (const auto [link, side] : graph.Around(piece)) {
      const TopoDS_Edge& edge = graph.Edge(link);
      if (side < 0 || !gp_Dir(TangentAt(edge, ParameterAt(edge, 0.5))).IsParallel(axis, SmoothAngle) ||
          KindOfEdge(graph, link) != EdgeKind::Smooth)
        continue;
      // A second smooth border means that the face is no half of a parted rounding.
      if (found) return {};
      found = {piece, link};
    }
    return found;
  };
  const SurfaceForm form = FormOf(graph.Face(face));
  const auto own = form.kind == SurfaceKind::Cylinder ? pieceOf(face) : std::nullopt;
  for (int piece = 0; own && piece < graph.NbFaces(); piece++)
    if (piece != face && SameSurface(form, FormOf(graph.Face(piece))))
      if (const auto other = pieceOf(piece); other && AreOneRound(graph, *own, *other)) return piece;
  return -1;
}

}  // namespace kernel
