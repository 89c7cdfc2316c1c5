/*
 * Removes faces that openings lead through, by closing these openings for the time of the removal.
 * Openings finds the walls that join the inner outlines of two or more removed faces,
 * ChangeWithout takes them away around the call of `remove`, and the faces that stay are traced
 * back to those of the given solid. If this fails and the caller accepts faces that stay, the
 * pierced ones are kept and just the others are removed.
 */
#include "OpeningsKernel.h"

#include <TopTools_MapOfShape.hxx>

#include "Cells.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FormBody.h"
#include "OutcomeKernel.h"
#include "RemovalCheck.h"
#include "ShapeBasics.h"
#include "SkinAsSolidKernel.h"

inline namespace kernel {

namespace {

class Openings {
 public:
  std::vector<TopoDS_Face> walls, rounds;  // theirs, and those that they lead through

  Openings(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& removed) : _Graph(solid) {
    _Stays.resize(_Graph.NbFaces(), true);
    for (const int face : NumbersOf(_Graph, removed))
      if (face >= 0) _Stays[face] = false;
    // Only outer wires count here, so an edge of a hole within a removed face is not among them.
    for (const TopoDS_Face& face : removed)
      for (const TopoDS_Edge& edge : EachEdge(BRepTools::OuterWire(face))) _Outlines.Add(edge);
    // Each piece is a connected group of staying faces. A hole through two removed faces touches
    // both and qualifies; one that ends blindly behind a single removed face does not.
    for (const std::vector<int>& piece : PiecesAmong(_Graph, _Stays)) {
      const std::set<int> around = RoundsAround(piece);
      if (around.size() < 2 || !std::ranges::all_of(around, [&](int round) { return HasOtherSides(round, piece); }))
        continue;
      std::ranges::copy(FacesOf(_Graph, piece), std::back_inserter(walls));
      for (const int round : around) AddCell(rounds, _Graph.Face(round));
    }
  }

 private:
  // None when the walls reach beyond the rounds.
  std::set<int> RoundsAround(const std::vector<int>& piece) const {
    std::set<int> around;
    for (const int wall : piece)
      for (const auto [link, round] : _Graph.Around(wall)) {
        if (round < 0 || _Stays[round]) continue;
        // An edge on an outer outline means that the piece borders the removed face from outside,
        // as the body around it does. The empty set then fails the test for two rounds.
        if (_Outlines.Contains(_Graph.Links()[link].edge)) return {};
        around.insert(round);
      }
    return around;
  }

  bool HasOtherSides(int round, const std::vector<int>& piece) const {
    std::set<int> sides;
    for (const int side : _Graph.NeighboursOf(round))
      if (side >= 0 && _Stays[side] && std::ranges::find(piece, side) == piece.end()) sides.insert(side);
    // Without the opening, a round must still have two staying neighbours that can close its gap.
    return sides.size() > 1;
  }

  const FaceGraph _Graph;
  std::vector<bool> _Stays;
  TopTools_MapOfShape _Outlines;  // of what is removed
};

}  // namespace

KernelResult RemoveBesideOpenings(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                  std::vector<TopoDS_Face>* left, const RemoveFromSolid& remove) {
  const auto hasHoles = [](const TopoDS_Face& face) { return face.NbChildren() > 1; };
  // An opening has to pierce two of the faces, so fewer than two with an inner wire need no
  // search.
  if (IsSkin(solid) || std::ranges::count_if(faces, hasHoles) < 2) return remove(solid, faces, left);
  const Openings openings(solid, faces);
  if (openings.walls.empty()) return remove(solid, faces, left);
  std::vector<TopoDS_Face> staying;
  try {
    const KernelResult result = ChangeWithout(solid, openings.walls, [&](const KernelResult& closed) {
      std::vector<TopoDS_Face> stuck;
      const KernelResult removed = remove(closed.shape, ImagesOf(faces, *closed.history), left ? &stuck : nullptr);
      // `stuck` holds faces of the closed solid, while the caller knows only those of the given
      // one.
      staying = FacesThatBecame(stuck, faces, *closed.history);
      return removed;
    });
    // Filled only after success, so that a failed attempt leaves no entries for the second one
    // below.
    if (left) left->insert(left->end(), staying.begin(), staying.end());
    return result;
  } catch (const KernelFailure&) {
    std::vector<TopoDS_Face> others = faces;
    std::erase_if(others, [&](const TopoDS_Face& face) { return HasCell(openings.rounds, face); });
    // The failure goes on to the caller if it takes no partial result, if nothing else is to be
    // removed, or if the work was stopped.
    if (!left || others.empty() || EditEffort::IsStopped()) throw;
    // Starts again from the given solid: of five faces with two pierced, three are tried here and
    // the two are reported as left.
    KernelResult result = remove(solid, others, left);
    left->insert(left->end(), openings.rounds.begin(), openings.rounds.end());
    return result;
  }
}

}  // namespace kernel
