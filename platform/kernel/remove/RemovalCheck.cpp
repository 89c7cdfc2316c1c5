#include "RemovalCheck.h"

#include <Bnd_Box.hxx>
#include <TopTools_MapOfShape.hxx>

#include "Cells.h"
#include "CheckLimits.h"
#include "FaceGraph.h"
#include "FoldsKernel.h"
#include "SelfIntersectionKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double HALF_TURN = 2.8;  // nearly: beyond it neighbours may meet anywhere

using Neighbours = TopTools_IndexedDataMapOfShapeListOfShape;

Neighbours NeighboursIn(const std::vector<TopoDS_Face>& faces) {
  Neighbours neighbours;
  for (const TopoDS_Face& face : faces) TopExp::MapShapesAndAncestors(face, TopAbs_EDGE, TopAbs_FACE, neighbours);
  return neighbours;
}

bool IsSmooth(const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  return faces.Extent() == 2 &&
         KindOfEdge(edge, TopoDS::Face(faces.First()), TopoDS::Face(faces.Last())) == EdgeKind::Smooth;
}

// Whether a face ends at a round: that bends across their common edge, and the face does not, or the other way.
bool EndsAtRound(const TopoDS_Face& face, const TopoDS_Edge& edge, const TopoDS_Face& beside) {
  const double middle = ParameterAt(edge, 0.5);
  const SurfacePoint own = EvaluateFace(face, ParameterOn(face, edge, middle));
  const gp_Dir across = own.normal.Crossed(TangentAt(edge, middle));
  const double round = EvaluateFace(beside, ParameterOn(beside, edge, middle)).CurvatureAlong(across);
  return std::abs(round) > 1e-9 && own.CurvatureAlong(across) / round < 1e-3;
}

// The room between a rounded edge and its two sides, made longer until they meet. Nothing for a face that is no such
// round, as a bevel, which is smooth only where it goes on, or a dimple, whose rim alone is rounded.
std::optional<double> RoomBehindRound(const TopoDS_Face& face, double area, const Neighbours& around,
                                      const TopTools_MapOfShape& removed) {
  std::vector<SurfacePoint> places;
  int smooth = 0, rounds = 0, others = 0;
  bool goesOn = true;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    const TopTools_ListOfShape& beside = around.FindFromKey(edge);
    if (BRep_Tool::Degenerated(edge)) continue;
    const bool isSmooth = IsSmooth(edge, beside);
    if (isSmooth) {
      smooth++;
      goesOn = goesOn && removed.Contains(beside.First()) && removed.Contains(beside.Last());
    }
    // Where the round goes on in a ring, its ends say nothing about its sides.
    if (beside.Extent() == 2 && OnSameSurface(TopoDS::Face(beside.First()), TopoDS::Face(beside.Last()))) continue;
    const TopoDS_Face& next = TopoDS::Face(beside.First().IsSame(face) ? beside.Last() : beside.First());
    if (isSmooth) (EndsAtRound(face, edge, next) ? rounds : others)++;
    places.push_back(EvaluateFace(face, ParameterOn(face, edge, ParameterAt(edge, 0.5))));
  }
  if (smooth < 2 || (goesOn && (smooth == 2 || (rounds > 0 && others == 0)))) return {};
  double radius = 0, turn = 0;
  for (const SurfacePoint& place : places) {
    const double bend = std::max(std::abs(place.curvature[0]), std::abs(place.curvature[1]));
    if (bend < 1e-9) return {};
    radius = std::max(radius, 1 / bend);
    for (const SurfacePoint& other : places) turn = std::max(turn, place.normal.Angle(other.normal));
  }
  if (turn > HALF_TURN || turn < 1e-3) return {};
  return area * radius * (std::tan(turn / 2) - turn / 2) / turn;
}

// The half round end of a pad or a slot, between flat sides that stay: they can run on, but not go back. 1 where it
// bulges, -1 where it is hollow, 0 for any other face.
int EndBetweenSides(const TopoDS_Face& face, const Neighbours& around, const TopTools_MapOfShape& removed) {
  std::vector<std::pair<gp_Pnt, gp_Dir>> sides;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    const TopTools_ListOfShape& beside = around.FindFromKey(edge);
    if (BRep_Tool::Degenerated(edge) || !IsSmooth(edge, beside)) continue;
    const TopoDS_Face& side = TopoDS::Face(beside.First().IsSame(face) ? beside.Last() : beside.First());
    if (removed.Contains(side) || !IsFlat(side)) continue;
    const gp_Pnt point = MiddlePoint(edge);
    const gp_Dir normal = OutwardNormal(side, point);
    for (const auto& [other, opposite] : sides) {
      if (!normal.IsOpposite(opposite, SmoothAngle)) continue;
      const gp_Pnt2d inside = InnerParameter(face);
      const gp_Vec out(gp_Pnt((point.XYZ() + other.XYZ()) / 2), PointAt(face, inside));
      return out.Dot(gp_Vec(OutwardNormal(face, inside))) > 0 ? 1 : -1;
    }
    sides.emplace_back(point, normal);
  }
  return 0;
}

// Whether only removed faces are around it, as around the floor of a pocket without its walls.
bool HangsOn(const TopTools_MapOfShape& removed, const TopoDS_Face& face, const Neighbours& around) {
  for (const TopoDS_Edge& edge : EachEdge(BRepTools::OuterWire(face))) {
    const TopTools_ListOfShape* beside = around.Seek(edge);
    if (!beside || !(removed.Contains(beside->First()) || removed.Contains(beside->Last()))) return false;
  }
  return true;
}

// 1 where the sides around the gap can only meet outside of the solid, as beyond a bevel or over a pocket, -1 where
// they can only meet inside, as in a corner or under a boss. 0 where nobody knows.
int SideOfMeeting(const std::vector<TopoDS_Face>& removed, const Neighbours& around, const TopTools_MapOfShape& all) {
  constexpr double Most = 0.85;  // of the border; a bevel ends at others
  double convex = 0, concave = 0, length = 0;
  for (const TopoDS_Face& face : removed)
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      const TopTools_ListOfShape& beside = around.FindFromKey(edge);
      if (BRep_Tool::Degenerated(edge) || beside.Extent() != 2) continue;
      if (all.Contains(beside.First()) && all.Contains(beside.Last())) continue;
      const double own = MeasureLength(edge).amount;
      const EdgeKind kind = KindOfEdge(edge, TopoDS::Face(beside.First()), TopoDS::Face(beside.Last()));
      const TopoDS_Face& side = TopoDS::Face(all.Contains(beside.First()) ? beside.Last() : beside.First());
      if (kind == EdgeKind::Concave && HangsOn(all, side, around)) continue;  // a pocket is filled, whatever its floor
      length += own;
      if (kind == EdgeKind::Convex) convex += own;
      if (kind == EdgeKind::Concave) concave += own;
    }
  return convex > Most * length ? 1 : concave > Most * length ? -1 : 0;
}

// Whether a flat face is no longer where it was, away from all that goes beside rounds: without rounds, one that is
// larger than each of these only gets wider.
bool LosesMiddle(const TopoDS_Face& face, const std::vector<TopoDS_Face>& now, double gone, const Bnd_Box& others) {
  if (!IsFlat(face) || RoughAreaOf(face) <= gone) return false;
  const gp_Pnt middle = InnerPoint(face);
  return (others.IsVoid() || others.IsOut(middle)) && std::ranges::none_of(now, [&](const TopoDS_Face& image) {
           return OnSameSurface(face, image) && LocateInFace(image, middle) <= 0;
         });
}

// Whether a solid gained or lost no more than can lie behind removed faces. Neighbours that were extended to the wrong
// side, or met far out, can close a gap soundly and still wall in half of the solid.
bool GainIsPlausible(const std::vector<TopoDS_Face>& removed, const FacesOfTwo& exchanged) {
  const Gain gain = GainBetween(exchanged.gone, exchanged.come, PlaneNear(removed.front()));

  const Neighbours neighbours = NeighboursIn(exchanged.gone);
  TopTools_MapOfShape all;
  for (const TopoDS_Face& face : removed) all.Add(face);
  if (std::ranges::any_of(removed, [&](const TopoDS_Face& face) {
        return EndBetweenSides(face, neighbours, all) * gain.amount < -gain.uncertain;
      }))
    return false;
  if (SideOfMeeting(removed, neighbours, all) * gain.amount < -gain.uncertain) return false;
  Bnd_Box others;  // walls of pockets and the like: there is no more room than around them all
  double room = 0, width = 0, gone = 0;
  for (const TopoDS_Face& face : removed) {
    const double area = RoughAreaOf(face);
    gone = std::max(gone, area);
    if (const std::optional<double> behind = RoomBehindRound(face, area, neighbours, all)) {
      room += *behind;
      continue;
    }
    const Bnd_Box box = BoxOf(face);
    others.Add(box);
    width = std::max(width, area / std::sqrt(box.SquareExtent()));
  }
  if (!others.IsVoid()) {
    others.Enlarge(width);
    const gp_XYZ extent = others.CornerMax().XYZ() - others.CornerMin().XYZ();
    room += extent.X() * extent.Y() * extent.Z();
  }
  return gain.Fits(CheckLimits::Generous * room) && std::ranges::none_of(exchanged.gone, [&](const TopoDS_Face& face) {
           return !all.Contains(face) && LosesMiddle(face, exchanged.come, gone, others);
         });
}

// Whether others that go part a face from its ground, and nothing but one surface ends both, as inside of a letter over
// the rim of a hole.
bool IsIsland(const TopoDS_Face& face, const std::vector<TopoDS_Face>& removed, const Neighbours& around) {
  TopoDS_Face end;
  bool isParted = false;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    const TopTools_ListOfShape& beside = around.FindFromKey(edge);
    if (beside.Extent() != 2) return false;
    const TopoDS_Face& other = TopoDS::Face(beside.First().IsSame(face) ? beside.Last() : beside.First());
    if (HasCell(removed, other)) {
      isParted = true;
      continue;
    }
    if (OnSameSurface(face, other) || (!end.IsNull() && !OnSameSurface(end, other))) return false;
    end = other;
  }
  return isParted;
}

// Whether a neighbour on the same surface only took the place of a removed face: half of a hole does not go while the
// other stays. That is right inside of one face alone, and for islands.
bool IsCoveredAgain(const std::vector<TopoDS_Face>& removed, const FacesOfTwo& exchanged) {
  return std::ranges::any_of(removed, [&](const TopoDS_Face& face) {
    const auto covers = [&](const TopoDS_Face& by) {
      return OnSameSurface(face, by) && LocateInFace(by, InnerPoint(face)) <= 0;
    };
    const auto isOther = [&](const TopoDS_Face& old) { return !OnSameSurface(face, old) && !HasCell(removed, old); };
    return std::ranges::any_of(exchanged.come, covers) && std::ranges::any_of(exchanged.gone, isOther) &&
           !IsIsland(face, removed, NeighboursIn(exchanged.gone));
  });
}

// Whether others are gone, too: a pocket may have vanished with the round in its corner. Those that the removed ones
// touch may go, unless all shall return.
bool TookOthers(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const BRepTools_History& history,
                bool comeBack) {
  TopTools_MapOfShape concerned;
  for (const TopoDS_Face& face : removed) comeBack ? (void)concerned.Add(face) : TopExp::MapShapes(face, concerned);
  return std::ranges::any_of(FacesIn(before), [&](const TopoDS_Face& face) {
    const auto isConcerned = [&](const TopoDS_Shape& cell) { return concerned.Contains(cell); };
    return history.IsRemoved(face) && !isConcerned(face) && std::ranges::none_of(EachVertex(face), isConcerned);
  });
}

// Whether the other side of a face bounds the solid now: the floor of a bore that was filled.
bool TurnsFaces(const TopoDS_Shape& before, const KernelResult& outcome) {
  const TopTools_IndexedMapOfShape faces = CellsIn(outcome.shape, TopAbs_FACE);
  for (const TopoDS_Face& face : EachFace(before))
    for (const TopoDS_Shape& image : outcome.history->Modified(face)) {
      if (!faces.Contains(image)) continue;
      const TopoDS_Face& now = TopoDS::Face(faces(faces.FindIndex(image)));
      const gp_Pnt inside = InnerPoint(now);
      if (OutwardNormal(now, inside) * OutwardNormal(face, inside) < 0) return true;
    }
  return false;
}

// Whether neighbours meet far out, at a place that no corner had before.
bool MeetsFarOut(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const TopoDS_Shape& after) {
  Bnd_Box near;
  for (const TopoDS_Face& face : removed) near.Add(BoxOf(face));
  near.Enlarge(std::sqrt(near.SquareExtent()));
  TopTools_MapOfShape old;
  std::vector<gp_Pnt> corners;
  for (const TopoDS_Vertex& it : EachVertex(before))
    if (old.Add(it)) corners.push_back(BRep_Tool::Pnt(it));
  for (const TopoDS_Vertex& it : EachVertex(after)) {
    const gp_Pnt point = BRep_Tool::Pnt(it);
    const auto isThere = [&](const gp_Pnt& corner) { return corner.Distance(point) < LengthTolerance; };
    if (!old.Contains(it) && near.IsOut(point) && std::ranges::none_of(corners, isThere)) return true;
  }
  return false;
}

// Whether neighbours left their places.
bool LeavesItsPlace(const TopoDS_Shape& before, const KernelResult& outcome) {
  for (const TopoDS_Face& it : EachFace(before)) {
    const TopTools_ListOfShape& images = outcome.history->Modified(it);
    const auto isAway = [&](const TopoDS_Shape& now) { return HasLeftItsPlace(it, TopoDS::Face(now)); };
    if (!images.IsEmpty() && std::ranges::all_of(images, isAway)) return true;
  }
  return false;
}

// The comparison of all new faces with what lies around them takes too long where there are many.
bool CrossesItself(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  return FaceGraph(after).NbFaces() <= CheckLimits::ManyFaces && IntersectsItself(after, before);
}

}  // namespace

std::vector<TopoDS_Face> FacesThatBecame(const std::vector<TopoDS_Face>& now, const std::vector<TopoDS_Face>& faces,
                                         const BRepTools_History& steps) {
  std::vector<TopoDS_Face> origins;
  std::ranges::copy_if(faces, std::back_inserter(origins), [&](const TopoDS_Face& face) {
    return std::ranges::any_of(ImagesOf(std::vector{face}, steps),
                               [&](const TopoDS_Face& image) { return HasCell(now, image); });
  });
  return origins;
}

bool FillsGap(const std::vector<TopoDS_Face>& removed, const FacesOfTwo& exchanged) {
  return !IsCoveredAgain(removed, exchanged) && GainIsPlausible(removed, exchanged);
}

bool HasLeftItsPlace(const TopoDS_Face& face, const TopoDS_Face& now) {
  const gp_Pnt inside = InnerPoint(face);
  if (LocateInFace(now, inside) <= 0) return false;
  const gp_Pnt there = InnerPoint(now);
  if (LocateInFace(face, there) <= 0) return false;
  return FormOf(face).kind != SurfaceKind::Plane || OutwardNormal(now, there).Dot(OutwardNormal(face, inside)) >= 0;
}

bool SpoilsOthers(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const KernelResult& outcome,
                  bool comeBack) {
  return MeetsFarOut(before, removed, outcome.shape) || TookOthers(before, removed, *outcome.history, comeBack) ||
         TurnsFaces(before, outcome);
}

bool RemovalStrays(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const KernelResult& outcome) {
  Bnd_Box room;
  for (const TopoDS_Face& face : removed) room.Add(BoxOf(face));
  room.Enlarge(LengthTolerance);
  const FacesOfTwo exchanged = FacesExchanged(before, outcome.shape);
  const auto isLost = [&](const TopoDS_Face& face) {
    return !HasCell(removed, face) && ImagesOf(std::vector{face}, *outcome.history).empty();
  };
  if (std::ranges::any_of(exchanged.gone, isLost)) return true;
  std::vector<gp_Pnt> known;
  for (const TopoDS_Face& face : exchanged.gone)
    for (const TopoDS_Vertex& corner : EachVertex(face)) known.push_back(BRep_Tool::Pnt(corner));
  const auto isNewBeyond = [&](const TopoDS_Vertex& corner) {
    const gp_Pnt place = BRep_Tool::Pnt(corner);
    return room.IsOut(place) &&
           std::ranges::none_of(known, [&](const gp_Pnt& old) { return old.IsEqual(place, LengthTolerance); });
  };
  return std::ranges::any_of(
      exchanged.come, [&](const TopoDS_Face& face) { return std::ranges::any_of(EachVertex(face), isNewBeyond); });
}

bool RemovalIsSound(const TopoDS_Shape& before, const KernelResult& outcome, bool forNow) {
  const SolidChange change(before, outcome.shape);
  if (IsInsideOut(change)) return false;
  return forNow || (!FoldsBack(change) && !HasVoidOutside(outcome.shape) && !LeavesItsPlace(before, outcome) &&
                    !CrossesItself(before, outcome.shape));
}

}  // namespace kernel
