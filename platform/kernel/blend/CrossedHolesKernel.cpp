/*
 * Changes or takes out round holes that cross other round holes by turning them back into the
 * bodies that drilled them. ChangeCrossedHoles sorts the given faces by hole and serves one hole
 * per pass, working on the result of the pass before; RemoveCrossedHole takes out a single one.
 * Both go through TakeOut, which gives the drills and the solid without the hole, and which first
 * drills them again unchanged to compare volumes. Face graphs and recognised holes belong to one
 * shape, so each pass builds them anew, and the history carries the faces still to do from one
 * shape to the next.
 */
#include "CrossedHolesKernel.h"

#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>

#include "Cells.h"
#include "DriftKernel.h"
#include "DrilledHolesKernel.h"
#include "FormBody.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ProfilesKernel.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "SolidLocator.h"

inline namespace kernel {

namespace {

// The axis of a round wall that has the material around it.
std::optional<gp_Dir> AxisOfHollow(const TopoDS_Face& face) {
  const SurfaceForm form = FormOf(face);
  if ((form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Cone) || BulgesOut(face)) return {};
  return form.frame.Direction();
}

// Whether a hole along another axis opens in a wall, or in one beside it.
bool IsCrossed(const FaceGraph& graph, int face) {
  // The neighbours are looked at too, so a face beside the crossed wall counts as well. An index
  // below 0 stands for no face; it may get into the set and is passed over below.
  std::set<int> walls = {face};
  for (const int link : graph.LinksOf(face)) walls.insert(graph.Across(link, face));
  return std::ranges::any_of(walls, [&](int wall) {
    const std::optional<gp_Dir> axis = wall < 0 ? std::nullopt : AxisOfHollow(graph.Face(wall));
    return axis && std::ranges::any_of(graph.LinksOf(wall), [&](int link) {
             const int beyond = graph.Across(link, wall);
             const std::optional<gp_Dir> other = beyond < 0 ? std::nullopt : AxisOfHollow(graph.Face(beyond));
             // Parallel axes don't count: the cone and the bore of one countersunk hole share an
             // edge and are both hollow, but they have the same axis.
             return other && !other->IsParallel(*axis, SmoothAngle) && KindOfEdge(graph, link) == EdgeKind::Convex;
           });
  });
}

bool IsStraight(const DrilledHole& hole) {
  return hole.form.radii.size() == 1 && hole.extrusion.blends.empty();
}

// The body that drilled a hole.
FormBody DrillOf(const DrilledHole& hole) {
  const TopoDS_Face profile = FlatFaceIn(hole.extrusion.profile);
  // With a single radius and no blends the profile is pushed along the direction by the depth;
  // otherwise it is turned around the axis, as the radius changes along it.
  const TopoDS_Shape body =
      IsStraight(hole) ? BRepPrimAPI_MakePrism(profile, gp_Vec(hole.extrusion.direction) * hole.extrusion.depth).Shape()
                       : BRepPrimAPI_MakeRevol(profile, hole.axis).Shape();
  FormBody drill{ToNormalForm(body).shape, BooleanKind::Difference, {}};
  const std::vector<TopoDS_Face> own = FacesIn(drill.shape);
  // Each face of the hole is tied to the drill's faces on the same surface. Where a crossing hole
  // has cut a wall into two pieces, both lead to the same face of the drill.
  for (const TopoDS_Face& face : hole.form.faces) {
    Trace& trace = drill.traces.emplace_back(face);
    std::ranges::copy_if(own, std::back_inserter(trace.images),
                         [&](const TopoDS_Face& image) { return OnSameSurface(face, image); });
  }
  return drill;
}

std::vector<TopoDS_Face> Openings(const DrilledHole& hole) {
  std::vector<TopoDS_Face> openings = hole.form.bases;
  openings.insert(openings.end(), hole.form.exits.begin(), hole.form.exits.end());
  return openings;
}

// The order of the two matters: this holds where a base or exit of `hole` is a face of `other`. A
// cross hole that stops in a main bore ends in that bore, but the bore need not end in it.
bool EndsIn(const DrilledHole& hole, const DrilledHole& other) {
  const auto isOfOther = [&](const TopoDS_Face& face) { return HasCell(other.form.faces, face); };
  return &hole != &other && std::ranges::any_of(Openings(hole), isOfOther);
}

// Faces beside one another are enough here, so this also holds where one hole runs right through
// the other and neither ends.
bool Meet(const FaceGraph& graph, const DrilledHole& hole, const DrilledHole& other) {
  return &hole != &other && std::ranges::any_of(hole.form.faces, [&](const TopoDS_Face& face) {
    return std::ranges::any_of(graph.NeighboursOf(graph.FindFace(face)), [&](int beyond) {
      return beyond >= 0 && HasCell(other.form.faces, graph.Face(beyond));
    });
  });
}

using Faces = std::vector<TopoDS_Face>;

// What doesn't hang together with some faces of a hole, through it and what crosses it: beyond a gap, as in the other
// ear of a fork, lies another hole on the same axis.
Faces BeyondGaps(const FaceGraph& graph, const DrilledHole& hole, const Faces& faces) {
  std::vector<int> reached;
  for (const TopoDS_Face& face : faces) reached.push_back(graph.FindFace(face));
  // `reached` grows while it is walked, so the loop goes by index and asks for the size each time.
  // It spreads over hollow round faces of all holes, not just this one: a bore that another one
  // cuts in two still hangs together through the walls of that other one.
  for (size_t i = 0; i < reached.size(); i++)
    for (const int next : graph.NeighboursOf(reached[i]))
      if (next >= 0 && std::ranges::count(reached, next) == 0 && AxisOfHollow(graph.Face(next)))
        reached.push_back(next);
  Faces beyond = hole.form.faces;
  // Only hollow walls can lie beyond a gap; flat faces of the hole are dropped from the list even
  // if they weren't reached.
  std::erase_if(beyond, [&](const TopoDS_Face& face) {
    return !AxisOfHollow(face) || std::ranges::count(reached, graph.FindFace(face)) > 0;
  });
  return beyond;
}

// Lets the drill end in the gaps. False where they tell no place for that.
bool EndBefore(const Faces& beyond, DrilledHole& hole) {
  if (beyond.empty()) return true;
  if (!IsStraight(hole)) return false;
  std::erase_if(hole.form.faces, [&](const TopoDS_Face& face) { return HasCell(beyond, face); });
  Extrusion& drill = hole.extrusion;
  // Extents are measured along the drill from the plane of its profile: it starts at 0 and ends at
  // `depth`.
  const gp_Pnt start = PointAt(FlatFaceIn(drill.profile), gp_Pnt2d());
  const auto [first, last] = ExtentOf(hole.form.faces, start, drill.direction);
  double from = 0, to = drill.depth;
  for (const TopoDS_Face& face : beyond) {
    const auto [low, high] = ExtentOf({face}, start, drill.direction);
    // A piece beside the kept faces, at the same height along the drill, leaves no gap between
    // them to end in.
    if (high > first && low < last) return false;
    // The new end lies half-way across the gap. In a drill 30 deep, with kept faces from 20 to 30
    // and another piece from 0 to 10, `from` becomes (10 + 20) / 2 = 15. Where several pieces lie
    // on one side, the larger `from` or the smaller `to` wins, which is the nearest gap.
    if (high <= first)
      from = std::max(from, (high + first) / 2);
    else
      to = std::min(to, (last + low) / 2);
  }
  // Profile and depth change together: the start moves on by `from`, so the depth has to lose as
  // much for the far end to stay at `to`.
  drill.profile = TopoDS::Wire(drill.profile.Moved(ShiftBy(gp_Vec(drill.direction) * from)));
  drill.depth = to - from;
  return true;
}

// Its ends in the gaps stay there, however wide it gets.
void LeaveAlone(const Faces& beyond, FormBody& drill) {
  // A nearest extent above 0 means that the whole face lies ahead of the end, looking outwards, so
  // this end is in the gap before it.
  std::erase_if(drill.ends, [&](const OpenEnd& end) {
    return std::ranges::any_of(beyond, [&](const TopoDS_Face& face) {
      return ExtentOf({face}, InnerPoint(end.face), end.outwards).first > 0;
    });
  });
}

// An opening in the hollow wall of another hole passes at any angle. Others must lie square to the
// axis, so a hole that comes out on a slope fails.
bool OpensSquare(const DrilledHole& hole) {
  return std::ranges::all_of(Openings(hole), [&](const TopoDS_Face& face) {
    return AxisOfHollow(face) || IsAcross(FormOf(face), hole.axis.Direction());
  });
}

// The flat ends of one that lie in another.
std::vector<TopoDS_Face> EndsWithin(const FormBody& drill, const TopoDS_Shape& other) {
  SolidLocator inOther(other);
  std::vector<TopoDS_Face> ends = drill.Lids();
  // One inner point stands for the whole end. Being on the border still counts as within, since
  // only points outside give more than 0.
  std::erase_if(ends, [&](const TopoDS_Face& end) { return inOther.Locate(InnerPoint(end)) > 0; });
  return ends;
}

// A hole that ends in the middle of another one goes on doing so.
void FollowWithEnd(FormBody& drill, const gp_Dir& axis, const TopoDS_Shape& other, const gp_Vec& shift) {
  // Only the share of the shift along the drill's own axis counts: with a drill along x and a
  // shift of (3, 4, 0) the end moves by 3 along x. A shift square to the axis leaves nothing to
  // do.
  const gp_Trsf motion = ShiftBy(gp_Vec(axis) * (gp_Vec(axis) * shift));
  if (motion.TranslationPart().Modulus() < LengthTolerance) return;
  if (const std::vector<TopoDS_Face> ends = EndsWithin(drill, other); !ends.empty())
    drill.Then(MoveFaces(drill.shape, ends, motion, true));
}

// Whether a hole runs through something else than the material and other holes, as a pocket: that would be filled with
// it.
bool RunsThroughRooms(const FaceGraph& graph, const std::vector<DrilledHole>& holes, const DrilledHole& hole) {
  if (!IsStraight(hole)) return false;
  const gp_Ax1 from(PointAt(FlatFaceIn(hole.extrusion.profile), gp_Pnt2d()), hole.extrusion.direction);
  const auto isRoom = [&](const TopoDS_Face& beside) {
    if (std::ranges::any_of(holes, [&](const DrilledHole& each) { return HasCell(each.form.faces, beside); }))
      return false;
    if (!IsFlat(beside)) return true;
    // A flat neighbour is harmless where the drill starts or stops, at height 0 or at its depth.
    // With a depth of 30, one at 12 is a step or wall on the way and makes a room, and so does one
    // that isn't square to the axis.
    const gp_Pln plane = PlaneNear(beside);
    const double height = HeightOver(from, plane.Location());
    return !plane.Axis().Direction().IsParallel(from.Direction(), SmoothAngle) ||
           (height > LengthTolerance && height < hole.extrusion.depth - LengthTolerance);
  };
  return std::ranges::any_of(hole.form.faces, [&](const TopoDS_Face& face) {
    return std::ranges::any_of(graph.NeighboursOf(graph.FindFace(face)),
                               [&](int next) { return next < 0 || isRoom(graph.Face(next)); });
  });
}

// A hole and those that meet it as the bodies that drilled them, and the solid without it.
struct TakenOut {
  // The hole itself comes first. Axes have the index of their drill, but there can be more of
  // them, as only the drills are cut down to one.
  std::vector<FormBody> drills;
  std::vector<gp_Dir> axes;
  bool hasEnd = false;  // of another hole: then all are filled
  KernelResult bare;
};

// Nothing where they would not give the solid again.
std::optional<TakenOut> TakeOut(const FaceGraph& graph, const TopoDS_Shape& solid,
                                const std::vector<DrilledHole>& holes, const DrilledHole& hole, const Faces& beyond) {
  TakenOut out{{DrillOf(hole)}, {hole.axis.Direction()}, false, {}};
  std::vector<FormBody>& drills = out.drills;
  // The ends have to be found before they can be thinned out: here by those in gaps, and in the
  // loop by those that stop within another hole.
  EndGround(solid).FindEnds(drills[0]);
  LeaveAlone(beyond, drills[0]);
  for (const DrilledHole& other : holes) {
    if (!Meet(graph, hole, other)) continue;
    drills.push_back(DrillOf(other)), out.axes.push_back(other.axis.Direction());
    out.hasEnd |= EndsIn(other, hole);
    if (!EndsIn(hole, other)) continue;
    const std::vector<TopoDS_Face> ends = EndsWithin(drills[0], drills.back().shape);  // it need not reach farther
    std::erase_if(drills[0].ends, [&](const OpenEnd& end) { return HasCell(ends, end.face); });
  }
  // What ends in it has no bottom that could close without it.
  if (out.hasEnd && (!OpensSquare(hole) || RunsThroughRooms(graph, holes, hole))) return {};
  // If no other hole ends in this one, the others stay in the solid as they are, and only its own
  // drill is needed.
  if (!out.hasEnd) drills.resize(1);
  // Uniting the solid with the drill also fills the stretches of other holes that the drill passes
  // through. That is why their drills are kept in this case and cut again afterwards.
  out.bare = out.hasEnd ? Boolean(BooleanKind::Union, solid, drills[0].shape) : RemoveFaces(solid, hole.form.faces);
  const double volume = MeasureVolume(solid).amount;
  // Drilling the bare solid with the unchanged bodies has to bring back the old volume to a
  // millionth: at 50000 it may be off by 0.05.
  if (std::abs(MeasureVolume(Drilled(out.bare, drills).shape).amount - volume) > 1e-6 * volume) return {};
  return out;
}

std::optional<KernelResult> ChangeOne(const FaceGraph& graph, const TopoDS_Shape& solid,
                                      const std::vector<TopoDS_Face>& faces, const std::vector<DrilledHole>& holes,
                                      const DrilledHole& hole, const Faces& beyond, const DrillChange& change,
                                      const gp_Vec& shift) {
  std::optional<TakenOut> out = TakeOut(graph, solid, holes, hole, beyond);
  if (!out) return {};
  std::vector<FormBody>& drills = out->drills;
  std::vector<TopoDS_Face> own;
  // `change` gets only the drill faces that stand for the given ones, which may be a part of the
  // hole, such as one step of it.
  for (const Trace& trace : drills[0].traces)
    if (HasCell(faces, trace.origin)) own.insert(own.end(), trace.images.begin(), trace.images.end());
  // This has to come before the first drill is changed: the ends are looked for in the body as it
  // was, and once that has moved they might lie outside it.
  for (size_t i = 1; i < drills.size(); i++) FollowWithEnd(drills[i], out->axes[i], drills[0].shape, shift);
  drills[0].Then(change(drills[0].shape, own));
  EndGround(out->bare.shape).Reach(drills[0]);
  return Drilled(out->bare, drills, shift);
}

// The mouths are new edges; bevels and rounds return to those that stand for the old ones.
KernelResult WithOwnMouths(const TopoDS_Shape& solid, const KernelResult& result) {
  const auto modified = [&](const TopoDS_Shape& cell) { return result.history->Modified(cell); };
  return StepOf({solid}, result.shape, {modified, {}});
}

}  // namespace

std::optional<KernelResult> ChangeCrossedHoles(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                               const DrillChange& change, const gp_Vec& shift) {
  constexpr size_t Many = 24;
  const FaceGraph crossed(solid);
  const auto isCrossed = [&](const TopoDS_Face& face) { return IsCrossed(crossed, crossed.FindFace(face)); };
  // One crossed face is enough to go on, but each given face still has to belong to a recognised
  // hole, or the loop gives nothing. An empty list ends here too.
  if (faces.size() > Many || std::ranges::none_of(faces, isCrossed)) return {};
  KernelResult result{solid};
  for (std::vector<TopoDS_Face> rest = faces; !rest.empty();) {
    const FaceGraph graph(result.shape);
    std::vector<DrilledHole> holes = DrilledHoles(graph, RecogniseForms(graph));
    const auto hole =
        std::ranges::find_if(holes, [&](const DrilledHole& each) { return HasCell(each.form.faces, rest.front()); });
    if (hole == holes.end()) return {};
    // The given faces of this hole come to the front, and `others` begins after them. The first
    // face is always among them, so `own` is never empty.
    const auto others =
        std::ranges::partition(rest, [&](const TopoDS_Face& face) { return HasCell(hole->form.faces, face); });
    const std::vector<TopoDS_Face> own(rest.begin(), others.begin()), left(others.begin(), others.end());
    const Faces beyond = BeyondGaps(graph, *hole, own);
    // This changes the hole within `holes`, taking off the faces beyond and shortening its
    // extrusion, so it must run before ChangeOne builds the drill from it.
    if (!EndBefore(beyond, *hole)) return {};
    const std::optional<KernelResult> next = ChangeOne(graph, result.shape, own, holes, *hole, beyond, change, shift);
    if (!next) return {};
    result.Then(*next);
    // The faces left over belong to the shape before this pass, and the next graph knows only
    // those of the new one.
    rest = ImagesOf(left, *next->history);
  }
  return WithOwnMouths(solid, result);
}

std::optional<KernelResult> RemoveCrossedHole(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces) {
  constexpr size_t Many = 24;
  const auto isRound = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Cylinder; };
  if (solid.ShapeType() != TopAbs_SOLID || faces.size() > Many || std::ranges::none_of(faces, isRound)) return {};
  const FaceGraph graph(solid);
  const auto isCrossed = [&](const TopoDS_Face& face) {
    const int own = graph.FindFace(face);
    return own >= 0 && IsCrossed(graph, own);
  };
  if (std::ranges::none_of(faces, isCrossed)) return {};
  const auto isAsked = [&](const TopoDS_Face& face) { return HasCell(faces, face); };
  // False where a neighbour is to go as well but isn't part of this hole. The hole then belongs to
  // something larger that is being removed, and isn't taken out by itself.
  const auto standsApart = [&](const TopoDS_Face& face, const std::vector<TopoDS_Face>& own) {
    return std::ranges::none_of(graph.NeighboursOf(graph.FindFace(face)), [&](int other) {
      return other >= 0 && isAsked(graph.Face(other)) && !HasCell(own, graph.Face(other));
    });
  };
  return OrNone([&]() -> std::optional<KernelResult> {
    const std::vector<DrilledHole> holes = DrilledHoles(graph, RecogniseForms(graph));
    const auto hole = std::ranges::find_if(holes, [&](const DrilledHole& each) {
      const std::vector<TopoDS_Face>& own = each.form.faces;
      return std::ranges::all_of(own, isAsked) &&
             std::ranges::all_of(own, [&](const TopoDS_Face& face) { return standsApart(face, own); });
    });
    if (hole == holes.end() || !IsStraight(*hole)) return {};
    std::optional<TakenOut> out = TakeOut(graph, solid, holes, *hole, {});
    if (!out || !out->hasEnd) return {};
    // The first drill is the hole that goes. Without it, only those that met it are cut into the
    // filled solid again, each as deep as its own body.
    out->drills.erase(out->drills.begin());
    const KernelResult removed = WithOwnMouths(solid, Drilled(out->bare, out->drills));
    std::vector<TopoDS_Face> others;
    std::ranges::copy_if(faces, std::back_inserter(others),
                         [&](const TopoDS_Face& face) { return !HasCell(hole->form.faces, face); });
    // `faces` is written only once the removal has worked, so until then the caller's list is
    // untouched.
    faces = ImagesOf(others, *removed.history);
    return removed;
  });
}

}  // namespace kernel
