/*
 * Moves flat faces of a solid where a round beside them is cut by a slot or hole. A search over
 * the solid's faces first collects such rounds, with the cylinder's frame, the two flat sides and
 * their normals. If the plain change leaves the rounds where their sides ask for, its result
 * stands. Otherwise they are filled up to sharp corners one after another, the faces move, and
 * wedges shifted with their corners are cut out again at the end. The steps are chained into one
 * history, through which faces of the solid are found again in later shapes.
 */
#include "CutRoundsKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <array>
#include <gp_Circ.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "DriftKernel.h"
#include "FaceGraph.h"
#include "FormBody.h"
#include "GainKernel.h"
#include "GapCellsKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A round between two flat sides, and the corner that it takes away.
struct CornerRound {
  std::vector<TopoDS_Face> faces;
  gp_Ax3 frame;
  double radius;
  TopoDS_Face sides[2];
  gp_Dir normals[2];

  // The normals have length one, so this is the cosine of the angle between them: 0 for a
  // right-angled corner.
  double Cosine() const { return normals[0] * normals[1]; }
  gp_Pnt Contact(int side) const { return frame.Location().Translated(radius * gp_Vec(normals[side])); }
  gp_Pnt Corner() const {
    // The corner lies at k * (n0 + n1) from the axis, where k * (1 + cosine) = radius puts it on
    // both planes. With radius 6 and cosine 0 the factor k is 6; with cosine 0.5 it is 4. Opposite
    // normals would divide by zero, which RoundAt rules out.
    const gp_Vec between = gp_Vec(normals[0]) + gp_Vec(normals[1]);
    return frame.Location().Translated(between * (radius / (1 + Cosine())));
  }
  // Where it gets to as its sides go so far outwards.
  gp_Vec ShiftFor(double one, double other) const {
    // Solves shift * n0 = one and shift * n1 = other for a shift across the axis. With cosine 0.5,
    // one = 3 and other = 0, least is 0.75 and the shift is 4 * n0 - 2 * n1: it rises by 4 - 1 = 3
    // over the first side and by 2 - 2 = 0 over the second. Parallel normals would make least
    // zero.
    const double cosine = Cosine(), least = 1 - cosine * cosine;
    return gp_Vec(normals[0]) * ((one - cosine * other) / least) +
           gp_Vec(normals[1]) * ((other - cosine * one) / least);
  }
  // Faces and sides remain those of the solid before; contacts and corner follow, since they are
  // worked out from the frame.
  CornerRound At(const gp_Vec& shift) const {
    CornerRound moved = *this;
    moved.frame.Translate(shift);
    return moved;
  }
  // How far a place lies from where the round touches a side, towards the corner.
  double PastContact(int side, const gp_Pnt& place) const {
    // Measured across the axis, so the height of the place doesn't matter. It is 0 on the line of
    // contact, positive towards the corner and negative over the side itself.
    return gp_Vec(Contact(side), place) * gp_Vec(gp_Dir(gp_Vec(Contact(side), Corner())));
  }
};

// What the round has taken from its corner, from one height along its axis to another.
TopoDS_Shape WedgeOf(const CornerRound& round, double low, double high) {
  const gp_Dir along = round.frame.Direction();
  // The frame's origin may lie anywhere along the axis; this brings the outline to the height
  // `low`.
  const gp_Vec foot = gp_Vec(along) * (low - Along(round.frame.Location(), along));
  const gp_Pnt corner = round.Corner().Translated(foot);
  const gp_Pnt ends[] = {round.Contact(0).Translated(foot), round.Contact(1).Translated(foot)};
  const gp_Dir across = gp_Vec(round.normals[0]).Crossed(gp_Vec(round.normals[1]));
  // The circle turns from the first normal to the second by less than half a turn, so that the arc
  // between the contacts is the one that faces the corner. With its axis the other way round, the
  // edge would take the rest of the circle.
  const gp_Circ circle(gp_Ax2(round.frame.Location().Translated(foot), across, round.normals[0]), round.radius);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(circle, ends[0], ends[1]));
  outline.Add(BRepBuilderAPI_MakeEdge(ends[1], corner));
  outline.Add(BRepBuilderAPI_MakeEdge(corner, ends[0]));
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire(), true).Face(), gp_Vec(along) * (high - low))
      .Shape();
}

class CutRounds {
 public:
  // Keeps a reference to `moving`, which has to outlive the search. The planes come from the
  // solid's own faces, as Touches needs normals that point outwards; a face that isn't found in
  // the solid gives no plane.
  CutRounds(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& moving, const gp_Vec& shift)
      : _Graph(solid), _Moving(moving), _Shift(shift) {
    for (const TopoDS_Face& face : moving)  // which may be given the other way round
      if (const int own = _Graph.FindFace(face); own >= 0) _Planes.push_back(PlaneNear(_Graph.Face(own)));
  }

  std::vector<CornerRound> Find() const {
    std::vector<CornerRound> found;
    for (const int number : FacesAround(_Moving)) {
      const TopoDS_Face& face = _Graph.Face(number);
      // A round in several pieces is taken once, for RoundAt gathers the other pieces of its
      // cylinder along with the first.
      if (std::ranges::any_of(found, [&](const CornerRound& each) { return HasCell(each.faces, face); })) continue;
      if (!MayFollow(number)) continue;
      const std::optional<CornerRound> round = RoundAt(face);
      if (round && IsCut(*round) && MayShift(*round)) found.push_back(*round);
    }
    return found;
  }

  gp_Vec ShiftOf(const CornerRound& round) const {
    // A side that stays asks for 0, one that moves for the part of the shift along its normal. If
    // the first side rises by 3 and the second stays at right angles to it, the round shifts by 3
    // along the first normal.
    const auto way = [&](int side) { return IsMoved(round.sides[side]) ? _Shift * gp_Vec(round.normals[side]) : 0; };
    return round.ShiftFor(way(0), way(1));
  }

 private:
  bool IsMoved(const TopoDS_Face& face) const { return HasCell(_Moving, face); }

  // Those beside some faces, and those that a slot or hole parts from them.
  std::set<int> FacesAround(const std::vector<TopoDS_Face>& faces) const {
    std::set<int> beside, around;
    for (const TopoDS_Face& face : faces)
      for (const int other : _Graph.NeighboursOf(_Graph.FindFace(face)))
        for (const TopoDS_Face& half :
             other < 0 ? std::vector<TopoDS_Face>() : ContinuedFace(_Graph, _Graph.Face(other)))
          beside.insert(_Graph.FindFace(half));
    // The second ring reaches across a slot: the slot's wall is beside the face, and what borders
    // that wall on its other side comes in here.
    around = beside;
    for (const int each : beside)
      for (const int other : _Graph.NeighboursOf(each)) around.insert(other);
    // -1 stands for no face and can't be looked up in the graph.
    around.erase(-1);
    return around;
  }

  // Whether a plane lies on it from outside.
  static bool Touches(const gp_Pln& plane, const SurfaceForm& round) {
    const gp_Dir normal = plane.Axis().Direction();
    // Height of the axis over the plane, along the outward normal. For a radius of 5 under a plane
    // at height 10 the axis is at 5, which gives -5 + 5 = 0; an axis 5 above the plane gives 10
    // and doesn't count.
    const double height = gp_Vec(plane.Location(), round.frame.Location()) * gp_Vec(normal);
    return normal.IsNormal(round.frame.Direction(), SmoothAngle) && std::abs(height + round.radius) < LengthTolerance;
  }

  // A round face that runs on smoothly into a flat one, and across the way of the others. It touches one that moves.
  bool MayFollow(int number) const {
    const TopoDS_Face& face = _Graph.Face(number);
    const SurfaceForm form = FormOf(face);
    // A shift along the round's own axis leaves its cylinder where it is. Hollow rounds don't
    // qualify either, since the wedge that is cut later takes material from an outer corner.
    return form.kind == SurfaceKind::Cylinder && !form.frame.Direction().IsParallel(_Shift, SmoothAngle) &&
           std::ranges::any_of(_Planes, [&](const gp_Pln& plane) { return Touches(plane, form); }) &&
           std::ranges::any_of(_Graph.Around(number),
                               [&](const auto& each) {
                                 const auto [link, other] = each;
                                 return other >= 0 && IsFlat(_Graph.Face(other)) &&
                                        KindOfEdge(_Graph, link) == EdgeKind::Smooth;
                               }) &&
           BulgesOut(face);
  }

  // Flat faces that touch its cylinder from outside, around the arc of the face.
  std::optional<CornerRound> RoundAt(const TopoDS_Face& face) const {
    const SurfaceForm form = FormOf(face);
    CornerRound round{{}, form.frame, form.radius, {}, {}};
    std::vector<std::pair<TopoDS_Face, gp_Dir>> sides;
    for (const int number : FacesAround({face})) {
      const TopoDS_Face& other = _Graph.Face(number);
      if (!IsFlat(other)) continue;
      const gp_Pln plane = PlaneNear(other);
      if (!Touches(plane, form)) continue;
      const gp_Dir normal = plane.Axis().Direction();
      // Pieces with the same normal that touch the same cylinder lie in one plane and count as one
      // side. A piece that moves takes the place of one that doesn't, as IsMoved is later asked of
      // the kept face alone.
      const auto known =
          std::ranges::find_if(sides, [&](const auto& each) { return each.second.IsEqual(normal, SmoothAngle); });
      if (known == sides.end())
        sides.emplace_back(other, normal);
      else if (IsMoved(other))
        known->first = other;
    }
    // Beyond 0.99 the sides are within about 8 degrees of parallel, and the divisor in ShiftFor,
    // for opposite normals also the one in Corner, comes close to zero.
    if (sides.size() != 2 || std::abs(sides[0].second * sides[1].second) > 0.99) return {};
    for (const int side : {0, 1}) std::tie(round.sides[side], round.normals[side]) = sides[side];
    for (int number = 0; number < _Graph.NbFaces(); number++)  // slots may part it
      if (OnSameSurface(_Graph.Face(number), face)) round.faces.push_back(_Graph.Face(number));
    // A piece of the same cylinder outside the arc between the contacts would not come back with
    // the wedge, so one such piece refuses the round.
    const auto isBetween = [&](const TopoDS_Face& each) {
      const gp_Pnt place = InnerPoint(each);
      return round.PastContact(0, place) > 0 && round.PastContact(1, place) > 0;
    };
    if (!std::ranges::all_of(round.faces, isBetween)) return {};
    return round;
  }

  // Whether something else bounds it, but for its two ends.
  bool IsCut(const CornerRound& round) const {
    const gp_Dir along = round.frame.Direction();
    const auto [low, high] = CornerReach(CompoundOf(round.faces), along);
    // An edge is in order if its middle lies at either end of the round or on a line of contact.
    // One well inside the arc comes from something that cuts the round.
    const auto isBorder = [&](const TopoDS_Edge& edge) {
      const gp_Pnt middle = PointAt(edge, 0.5);
      const double height = Along(middle, along);
      return std::min(height - low, high - height) < LengthTolerance ||
             std::min(round.PastContact(0, middle), round.PastContact(1, middle)) < LengthTolerance;
    };
    return std::ranges::any_of(round.faces,
                               [&](const TopoDS_Face& face) { return !std::ranges::all_of(EachEdge(face), isBorder); });
  }

  // Whether its sides move as a whole, and nothing else that it meets.
  bool MayShift(const CornerRound& round) const {
    if (ShiftOf(round).Magnitude() < LengthTolerance) return false;
    // A neighbour in the plane of a side must do as that side does, or the side would move in part
    // only. Other neighbours, such as the walls of a slot, must stay. An edge with no face beyond
    // it refuses the round too.
    const auto goesAlong = [&](const TopoDS_Face& face) {
      for (const TopoDS_Face& side : round.sides)
        if (OnSameSurface(face, side)) return IsMoved(face) == IsMoved(side);
      return !IsMoved(face);
    };
    return std::ranges::all_of(round.faces, [&](const TopoDS_Face& face) {
      return std::ranges::all_of(_Graph.NeighboursOf(_Graph.FindFace(face)),
                                 [&](int other) { return other >= 0 && goesAlong(_Graph.Face(other)); });
    });
  }

  const FaceGraph _Graph;
  // The caller's list, not a copy.
  const std::vector<TopoDS_Face>& _Moving;
  std::vector<gp_Pln> _Planes;  // of these
  const gp_Vec _Shift;
};

// Behind a slot, some of a side may come to light that it had no piece of before. That goes with the others.
void TakeNewPiecesAlong(const std::vector<TopoDS_Face>& sides, const TopoDS_Shape& before, KernelResult& sharp) {
  TopTools_MapOfShape known;
  // A face of the sharp solid that is not among these images has no origin in the history yet.
  for (const TopoDS_Face& image : ImagesOf(FacesIn(before), *sharp.history)) known.Add(image);
  for (const TopoDS_Face& face : EachFace(sharp.shape))
    for (const TopoDS_Face& side : sides) {
      if (known.Contains(face) || !OnSameSurface(face, side)) continue;
      // An empty list means that the side is unchanged. With a new piece entered alone, the list
      // would read as if that had replaced the side, so the side is first entered as its own
      // image.
      if (sharp.history->Modified(side).IsEmpty()) sharp.history->AddModified(side, side);
      sharp.history->AddModified(side, face);
    }
}

// The wedge that takes just as much from the sharp corner as the round did. The farther it may reach, the better: where
// the round runs into another one, a side that moves makes it longer.
std::optional<std::pair<double, double>> ReachOf(const CornerRound& round, const TopoDS_Shape& solid,
                                                 const TopoDS_Shape& sharp) {
  const auto [low, high] = CornerReach(CompoundOf(round.faces), round.frame.Direction());
  const double volume = MeasureVolume(solid).amount, whole = std::sqrt(BoxOf(solid).SquareExtent());
  for (const double further : {whole, 2 * round.radius, 0.}) {  // beyond slanted ends
    // The sharp solid less the wedge must have the volume of the solid before to a billionth,
    // which is 0.0001 in 100000. A wedge so long that it bites into something else fails, and a
    // shorter one is tried; if the bare length fails too, there is no reach.
    const TopoDS_Shape again =
        Boolean(BooleanKind::Difference, sharp, WedgeOf(round, low - further, high + further)).shape;
    if (std::abs(MeasureVolume(again).amount - volume) < 1e-9 * volume) return std::pair(low - further, high + further);
  }
  return {};
}

// Whether a solid has the round, none of which goes on past its sides, nor they past it.
bool IsRoundAt(const CornerRound& round, const std::pair<double, double>& heights, const TopoDS_Shape& solid) {
  SurfaceForm own;
  own.kind = SurfaceKind::Cylinder, own.frame = round.frame, own.radius = round.radius;
  const auto isBetween = [&](const gp_Pnt& place) {
    const double height = Along(place, round.frame.Direction());
    return height > heights.first + LengthTolerance && height < heights.second - LengthTolerance;
  };
  // Looks at the start, middle and end of the edges. With sign -1 it finds a round face that runs
  // on over its side, at whatever height. With +1 it finds a side that runs on towards the corner,
  // where places at or beyond the ends of the round don't count, since the side may go on there.
  const auto reachesPast = [&](const TopoDS_Face& face, int side, double sign) {
    return std::ranges::any_of(EachEdge(face), [&](const TopoDS_Edge& edge) {
      return std::ranges::any_of(std::array{0., 0.5, 1.}, [&](double share) {
        const gp_Pnt place = PointAt(edge, share);
        return sign * round.PastContact(side, place) > LengthTolerance && (sign < 0 || isBetween(place));
      });
    });
  };
  bool isThere = false;
  for (const TopoDS_Face& face : EachFace(solid)) {
    const SurfaceForm form = FormOf(face);
    const bool isRound = SameSurface(form, own);
    isThere = isThere || isRound;
    for (const int side : {0, 1}) {
      if (isRound && reachesPast(face, side, -1)) return false;
      const bool isSide = IsFlat(face) &&
                          PlaneNear(face).Axis().Direction().IsEqual(round.normals[side], SmoothAngle) &&
                          PlaneNear(face).Distance(round.Contact(side)) < LengthTolerance;
      if (isSide && reachesPast(face, side, 1)) return false;
    }
  }
  return isThere;
}

}  // namespace

std::optional<KernelResult> ChangeWithCornersSharp(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                   const gp_Vec& shift,
                                                   const std::function<std::optional<KernelResult>()>& plainChange,
                                                   const std::function<KernelResult(const KernelResult&)>& change) {
  if (!std::ranges::all_of(faces, IsFlat)) return {};
  const CutRounds search(solid, faces, shift);
  const std::vector<CornerRound> rounds = search.Find();
  if (rounds.empty()) return {};
  const auto isKept = [&](const CornerRound& round, const TopoDS_Shape& now) {
    // The shift is made up of the two normals and so runs across the axis: the heights of the
    // round hold for its new place too.
    return IsRoundAt(round.At(search.ShiftOf(round)), CornerReach(CompoundOf(round.faces), round.frame.Direction()),
                     now);
  };
  const std::optional<KernelResult> plain = OrNone(plainChange);
  if (plain && std::ranges::all_of(rounds, [&](const CornerRound& round) { return isKept(round, plain->shape); }))
    return plain;
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result{solid};
    std::vector<FormBody> wedges;
    for (const CornerRound& round : rounds) {
      const TopoDS_Shape before = result.shape;
      Bnd_Box room = BoxOf(CompoundOf(round.faces));
      // Corner and contacts are given at the height of the frame's origin, which may be far from
      // the round. Brought to the height of a point on it, they widen the box by the corner and
      // not by the way there.
      for (const gp_Pnt& place : {round.Corner(), round.Contact(0), round.Contact(1)}) {
        const gp_Dir along = round.frame.Direction();
        room.Add(place.Translated(gp_Vec(along) * (Along(InnerPoint(round.faces[0]), along) - Along(place, along))));
      }
      const std::vector<TopoDS_Face> sides = ImagesOf(std::vector{round.sides[0], round.sides[1]}, *result.history);
      auto filled = FillUpToSides(before, ImagesOf(round.faces, *result.history), sides, room);
      if (!filled) return {};
      // This completes the history from `before` to the filled solid, so it has to come before
      // that is joined to the rest.
      TakeNewPiecesAlong(sides, before, *filled);
      result.Then(*filled);
      const auto reach = ReachOf(round, before, result.shape);
      if (!reach) return {};
      FormBody wedge{WedgeOf(round, reach->first, reach->second), BooleanKind::Difference, {}};
      // The wedge's curved wall becomes the new round and stands for every piece that the old one
      // had.
      for (const TopoDS_Face& own : round.faces)
        for (const TopoDS_Face& wall : FacesIn(wedge.shape))
          if (!IsFlat(wall)) wedge.traces.push_back({own, {wall}});
      // The round's own shift differs from `shift` where its sides aren't square to the way, so
      // the wedge must not simply go by `shift`.
      wedges.push_back(wedge.At(ShiftBy(search.ShiftOf(round))));
    }
    result.Then(change(result));
    Traces traces;
    for (const FormBody& wedge : wedges) Put(wedge, result, traces);
    TellApart(traces, shift);
    ReportPlaces(traces, result);
    return result;
  });
}

}  // namespace kernel
