/*
 * Moves groups of faces on a solid or skin by their motions, together with the bevels that follow
 * them. Mirroring motions are first replaced by proper ones where the faces allow it. Then the
 * groups go one after another, those that head for another's place after it has left; a group is
 * tried against a table of ways, with special cases first and the general move last. Groups that
 * wait for each other in a ring are exchanged in one go. The joined history carries faces and
 * bevels from step to step, and grooves and ramps are finished at the end.
 */
#include "MoveOverFormsKernel.h"

#include <gp_Quaternion.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "CrossedHolesKernel.h"
#include "CrossedPocketsKernel.h"
#include "CutRoundsKernel.h"
#include "DeeperBoresKernel.h"
#include "DriftKernel.h"
#include "EditSearch.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "FormBody.h"
#include "FormsAsideKernel.h"
#include "FormsInRoundsKernel.h"
#include "GainKernel.h"
#include "GroovesKernel.h"
#include "OrNoneKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"
#include "SweepCheckKernel.h"
#include "WallsBehindHolesKernel.h"
#include "ZavRefusals.h"

inline namespace kernel {

namespace {

using Bevels = std::vector<BevelToKeep>;
using Result = std::optional<KernelResult>;

// What the ways get to know of one group. Solid, faces, motion and bevels are references, so they
// have to outlive it; `usedUp` is held by value and is empty unless given.
struct MovingGroup {
  const TopoDS_Shape& solid;
  const std::vector<TopoDS_Face>& faces;
  const gp_Trsf& motion;
  const Bevels& bevels;
  const bool onlyOrderly;
  const std::vector<UsedUpSide> usedUp = {};

  gp_Vec Shift() const { return motion.TranslationPart(); }
  bool IsShifted() const { return motion.Form() == gp_Translation; }
  // Moves the faces and then checks the outcome, as a move that runs through may still have lost a
  // hole or turned a floor around. The failures thrown here are what makes MoveAsForm and
  // AsTheyAre try another way. The leftovers in a deeper bore are cleared only after the checks
  // have passed.
  KernelResult Move(bool orderly) const {
    KernelResult moved = MoveFaces(solid, faces, motion, orderly, bevels);
    if (IsOpenAtASide() && !ChangeIsSound(solid, moved.shape))  // it closes there in part only: as a form it can
      throw KernelFailure(ZavRefusal::NotSound, {faces.begin(), faces.end()});
    if (HasLostAHole(moved) || TurnsOthers(moved))
      throw KernelFailure(ZavRefusal::DoesNotArrive, {faces.begin(), faces.end()});
    if (IsShifted() && !IsSkin(solid)) ClearDeeperBore(solid, faces, Shift(), moved);
    return moved;
  }
  // Carries faces and bevels over to the bare shape by its history. None of the checks in Move are
  // made here, nor is a deeper bore cleared.
  KernelResult MoveBare(const KernelResult& bare, bool orderly = true) const {  // after something came off
    return MoveFaces(bare.shape, ImagesOf(faces, *bare.history), motion, orderly, ImagesOf(bevels, *bare.history));
  }

 private:
  // Whether a hole runs out of a side in straight edges.
  bool IsOpenAtASide() const {
    if (IsSkin(solid) || std::ranges::all_of(faces, IsFlat)) return false;
    const FaceGraph graph(solid);
    const auto endsAlong = [&](const TopoDS_Face& face) {
      const int own = graph.FindFace(face);
      return own >= 0 && !IsFlat(face) && std::ranges::any_of(graph.LinksOf(own), [&](int link) {
               // Any edge to a face outside the group counts unless it is a circle, so a hole that
               // ends in a slanted face in an ellipse does too.
               const int beside = graph.Across(link, own);
               return beside >= 0 && !HasCell(faces, graph.Face(beside)) &&
                      FormOf(graph.Edge(link)).kind != CurveKind::Circle;
             });
    };
    return std::ranges::any_of(faces, endsAlong);
  }
  // Whether a round wall is gone, though there is material where it gets to: as of one that was open at a side.
  bool HasLostAHole(const KernelResult& moved) const {
    // A wall is gone if the history has no image of it. That alone is no failure: the sweeps of
    // the faces are then compared with what changed in the solid.
    const auto isGone = [&](const TopoDS_Face& face) {
      return !IsFlat(face) && ImagesOf(std::vector{face}, *moved.history).empty();
    };
    if (IsSkin(solid) || std::ranges::none_of(faces, isGone)) return false;
    std::vector<Sweep> sweeps;
    for (const TopoDS_Face& face : faces) sweeps.push_back({face, motion});
    return !HaveArrived(SolidChange(solid, moved.shape), sweeps);
  }
  // Whether a round hole that got past the wall or floor of another one left material behind that, which then looks the
  // other way. A face alone may do so.
  bool TurnsOthers(const KernelResult& moved) const {
    const auto isWallOfHole = [&](const TopoDS_Face& face) {
      return HasCell(faces, face) && FormOf(face).kind == SurfaceKind::Cylinder && !BulgesOut(face);
    };
    // Goes on only for a shift of a solid's faces that include the wall of a hollow cylinder.
    if (!IsShifted() || std::ranges::all_of(faces, IsFlat) || IsSkin(solid) ||
        std::ranges::none_of(EachFace(solid), isWallOfHole))
      return false;
    const auto normalOf = [](const TopoDS_Face& face) { return OutwardNormal(face, InnerParameter(face)); };
    const FacesOfTwo exchanged = FacesExchanged(solid, moved.shape);
    return std::ranges::any_of(exchanged.come, [&](const TopoDS_Face& face) {
      if (!IsFlat(face)) return false;
      const gp_Dir now = normalOf(face);
      // An old floor in the same plane that looked the other way and has vanished: material that
      // was on one side of the plane is now on the other.
      const auto isBehind = [&](const TopoDS_Face& old) {
        return IsFlat(old) && !HasCell(faces, old) && OnSameSurface(old, face) && now * normalOf(old) < 0;
      };
      // The new face is accepted if the solid had a flat face looking the same way in its plane,
      // or if a moving face gets to that plane.
      const auto wasThere = [&](const TopoDS_Face& old) {
        return IsFlat(old) && now * normalOf(old) > 0 &&
               (OnSameSurface(old, face) || (HasCell(faces, old) && PlaneNear(old).Transformed(motion).Distance(
                                                                        InnerPoint(face)) < LengthTolerance));
      };
      return std::ranges::any_of(exchanged.gone, isBehind) && std::ranges::none_of(EachFace(solid), wasThere);
    });
  }
};

// Reflections that leave a surface where it is, as far as its axes tell.
std::vector<gp_Trsf> MirrorsThrough(const TopoDS_Face& face, const gp_Dir& across) {
  // The planes go through the origin of the surface's frame. They are candidates only:
  // WithoutMirror tests with points whether the faces really stay on their surfaces.
  const gp_Ax3 frame = FormOf(face).frame;
  const gp_Dir axis = frame.Direction();
  // Parallel directions have no cross product to make a direction from, so the frame's own X
  // direction stands in.
  const gp_Dir beside = axis.IsParallel(across, 1e-9) ? frame.XDirection() : axis.Crossed(across);
  std::vector<gp_Trsf> mirrors;
  for (const gp_Dir& normal : {across, axis, beside, axis.Crossed(beside)}) {
    mirrors.emplace_back();
    mirrors.back().SetMirror(gp_Ax2(frame.Location(), normal));
  }
  return mirrors;
}

Result WithWallsBack(MovingGroup& group) {
  const FaceGraph graph(group.solid);  // the faces may be given the other way round
  // The shift must go against the outward normal, which means into the material. The normal is
  // read from the solid's own face.
  const auto goesDeeper = [&](const TopoDS_Face& face) {
    const int own = graph.FindFace(face);
    return own >= 0 && IsFlat(face) && gp_Vec(PlaneNear(graph.Face(own)).Axis().Direction()) * group.Shift() < 0;
  };
  if (!group.IsShifted() || !std::ranges::all_of(group.faces, goesDeeper)) return {};
  return ChangeWithWalls(group.solid, group.faces, [&](const KernelResult& bare) { return group.MoveBare(bare); });
}

// Of the ways in the table this one takes `usedUp` into account.
Result WithWallsBetweenRounds(MovingGroup& group) {
  if (!group.IsShifted() || IsSkin(group.solid)) return {};
  return MoveWithWallsBetweenRounds(group.solid, group.faces, group.Shift(), group.bevels, group.usedUp);
}

Result PastFormsInRounds(MovingGroup& group) {
  if (!group.IsShifted() || IsSkin(group.solid)) return {};
  return ChangePastForms(group.solid, group.faces, group.Shift(), group.bevels,
                         [&](const KernelResult& bare) { return group.MoveBare(bare); });
}

// What bulges out of a flat face and has no flat end of its own, as a cap or a dimple, and ends within its way: nothing
// is left of that once the face has passed it.
std::vector<TopoDS_Face> BulgesPassed(const MovingGroup& group) {
  const FaceGraph graph(group.solid);
  std::vector<bool> isOther;
  for (int face = 0; face < graph.NbFaces(); face++) isOther.push_back(!HasCell(group.faces, graph.Face(face)));
  std::vector<TopoDS_Face> passed;
  // A piece is made up of faces outside the group. One flat face among them rules it out, as it
  // would have an end of its own.
  for (const std::vector<int>& piece : PiecesAmong(graph, isOther)) {
    if (std::ranges::any_of(piece, [&](int face) { return IsFlat(graph.Face(face)); })) continue;
    const std::vector<TopoDS_Face> bulge = FacesOf(graph, piece);
    const gp_Dir way(group.Shift());
    const gp_Pnt ground = InnerPoint(group.faces.front());
    gp_Trsf upright;
    // In these coordinates the ground is at height 0 and the way points up, so the box gives
    // heights directly. With a way of 10, a cap from 0 to 4 is passed, while one that reaches 12
    // stays. The shift must have a length, or it has no direction.
    upright.SetTransformation(gp_Ax3(ground, way));
    const Bnd_Box box = BoxOf(CompoundOf(bulge).Moved(upright));
    if (box.CornerMin().Z() > -LengthTolerance && box.CornerMax().Z() < group.Shift().Magnitude())
      passed.insert(passed.end(), bulge.begin(), bulge.end());
  }
  return passed;
}

// Whether a place lies between where a flat face is and where it gets to.
bool IsPassed(const gp_Pln& plane, const gp_Vec& way, const gp_Pnt& place) {
  const gp_Vec normal(plane.Axis().Direction());
  // The share is 0 on the plane and 1 where the plane gets to, also when the way is slanted. With
  // a way of 10 and a place 3 above the plane it is 0.3, with 3 behind and 7 ahead, both of which
  // have to exceed the tolerance. The way must not run along the plane, or this divides by zero.
  const double share = gp_Vec(plane.Location(), place) * normal / (way * normal);
  return share * way.Magnitude() > LengthTolerance && (1 - share) * way.Magnitude() > LengthTolerance;
}

// One place is enough, so a shape that the face passes only in part counts as well. The start and
// middle of its edges are looked at.
bool IsPassed(const gp_Pln& plane, const gp_Vec& way, const TopoDS_Shape& shape) {
  for (const TopoDS_Edge& own : EachEdge(shape))
    for (const double share : {0., 0.5}) {
      if (IsPassed(plane, way, PointAt(own, share))) return true;
    }
  return false;
}

// How far a place lies outside of a flat or round face.
double HeightAbove(const TopoDS_Face& ground, const gp_Pnt& place) {
  // Taken from the nearest place on the surface: positive outside the material, negative within
  // it.
  const SurfaceFoot foot = ProjectOnSurface(ground, place);
  return gp_Vec(foot.point, place) * gp_Vec(OutwardNormal(ground, foot.parameter));
}

// What stands on ground that the faces take away, as pins and pads when a step goes back, or collars on a shaft when
// its shoulder does.
std::vector<TopoDS_Face> FormsLosingGround(const MovingGroup& group) {
  if (!std::ranges::all_of(group.faces, IsFlat)) return {};
  const FaceGraph graph(group.solid);
  const gp_Vec way = group.Shift();
  const std::set<int> moving = NumbersOf(graph, group.faces);
  // With -1 known from the start, an edge with no face beyond it is skipped below.
  std::set<int> known{-1}, forms;
  known.insert(moving.begin(), moving.end());
  for (const int face : moving) {
    if (face < 0) return {};
    const gp_Pln plane = PlaneNear(graph.Face(face));
    // Negative where the face goes back into the material. Only then does it take ground away, and
    // only then is the division in IsPassed certain to be sound.
    const double rise = way * gp_Vec(plane.Axis().Direction());
    for (const auto [link, beside] : graph.Around(face)) {
      if (!known.insert(beside).second || rise > -LengthTolerance) continue;
      const TopoDS_Face& ground = graph.Face(beside);
      const SurfaceForm surface = FormOf(ground);
      const bool isShaft = surface.kind == SurfaceKind::Cylinder && surface.frame.Direction().IsParallel(way, 1e-9);
      // A flat face with more than one border has something standing on it or sunk into it; a
      // shaft along the way may carry collars.
      const bool mayHoldForms = isShaft || (IsFlat(ground) && ground.NbChildren() > 1);
      if (!mayHoldForms || KindOfEdge(graph, link) != EdgeKind::Convex || !IsPassed(plane, way, ground)) continue;
      std::vector<bool> isOther(graph.NbFaces());
      // Without the faces on the ground's surface, the forms on it fall apart into separate
      // pieces.
      for (int each = 0; each < graph.NbFaces(); each++) isOther[each] = !OnSameSurface(graph.Face(each), ground);
      for (const std::vector<int>& piece : PiecesAmong(graph, isOther)) {
        const std::vector<TopoDS_Face> own = FacesOf(graph, piece);
        // At least one face has to stand above the ground, which leaves out holes and pockets.
        const auto standsOut = [&](const TopoDS_Face& each) {
          return HeightAbove(ground, InnerPoint(each)) > LengthTolerance;
        };
        if (std::ranges::any_of(piece, [&](int each) { return moving.contains(each); }) ||
            !IsPassed(plane, way, CompoundOf(own)) || std::ranges::none_of(own, standsOut) ||
            TurnToWay(group.solid, own, way))
          continue;
        forms.insert(piece.begin(), piece.end());
      }
    }
  }
  return FacesOf(graph, {forms.begin(), forms.end()});
}

// They reach down to what is left.
KernelResult MoveBelowForms(const MovingGroup& group, const std::vector<TopoDS_Face>& forms) {
  return ChangeWithout(group.solid, forms,
                       [&](const KernelResult& bare) { return group.MoveBare(bare, group.onlyOrderly); });
}

// A hole that opens at a side, say, is taken off and put there again: sorting out all faces costs more and fails
// sooner.
KernelResult MoveAsForm(const MovingGroup& group, bool leavesGround) {
  // Tries the ways from the one that suits best to the last resort. Faces that leave their ground
  // go as a whole form or get stretched. Otherwise an orderly move comes first if there is a whole
  // form, then that form, then a move that need not be orderly, then the faces themselves as a
  // form, and at last a move without the bulges that are passed.
  const auto moveForm = [&](const std::vector<TopoDS_Face>& faces) {
    return OrNone([&] { return std::optional(MoveForms(group.solid, {{faces, group.motion}})); });
  };
  const std::vector<TopoDS_Face> whole = WholeFormOf(group.solid, group.faces, group.Shift());
  if (leavesGround) {  // faces alone would take the height along that they had
    const auto moveWalls = [&](const auto& form, const auto& walls, bool, const Bevels& bevels) {
      return MoveFaces(form, walls, group.motion, true, bevels);
    };
    const auto stretch = [&] { return std::optional(StretchForm(group.solid, group.faces, group.bevels, moveWalls)); };
    if (const Result moved = whole.empty() ? OrNone(stretch) : moveForm(whole)) {
      // Where only the border is in the way, both come to the same, but the faces stay whole.
      const Result plain = whole.empty() ? std::nullopt : OrNone([&] { return std::optional(group.Move(true)); });
      const double volume = MeasureVolume(moved->shape).amount;
      // Equal to one part in ten million: with a volume of 50000 a difference below 0.005 counts
      // as the same.
      const bool isSame = plain && std::abs(MeasureVolume(plain->shape).amount - volume) < 1e-7 * volume;
      return isSame ? *plain : *moved;
    }
  }
  if (!whole.empty()) try {
      return group.Move(true);
    } catch (const KernelFailure&) {
      // With `leavesGround` the whole form has been tried above already and yielded nothing, so it
      // isn't tried again.
      if (const Result moved = leavesGround ? std::nullopt : moveForm(whole)) return *moved;
    }
  try {
    return group.Move(false);
  } catch (const KernelFailure&) {
    if (whole.empty())
      if (const Result moved = moveForm(group.faces)) return *moved;
    const std::vector<TopoDS_Face> bulges =
        IsFlat(group.faces.front()) ? BulgesPassed(group) : std::vector<TopoDS_Face>();
    const Result moved = bulges.empty() ? std::nullopt : OrNone([&] {
      // The bulges come off first and don't come back: the face has passed them, and the move then
      // meets bare ground.
      KernelResult bare = RemoveFacesForNow(group.solid, bulges);
      bare.Then(group.MoveBare(bare));
      return std::optional(bare);
    });
    if (moved) return *moved;
    // Still within the handler, so this passes on the failure of the move just above and not one
    // from the attempts since.
    throw;  // this reason tells most
  }
}

Result DrilledAnew(MovingGroup& group) {
  if (IsSkin(group.solid) || group.motion.IsNegative()) return {};
  return OrNone([&] {
    const auto isRound = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Cylinder; };
    // The shift is handed on only if a cylinder is among the shifted faces; a floor alone, or
    // another motion, gives a null vector.
    const bool goesAsAWhole = group.IsShifted() && std::ranges::any_of(group.faces, isRound);
    const auto move = [&](const TopoDS_Shape& drill, const std::vector<TopoDS_Face>& own) {
      return MoveFaces(drill, own, group.motion, true);
    };
    return ChangeCrossedHoles(group.solid, group.faces, move, goesAsAWhole ? group.Shift() : gp_Vec());
  });
}

// Where the box can't be cut anew, nothing comes back and the next way in the table has its turn.
Result CutAnew(MovingGroup& group) {
  if (!group.IsShifted() || IsSkin(group.solid)) return {};
  return OrNone([&] { return MoveCrossedPocket(group.solid, group.faces, group.Shift()); });
}

// Where the ground is higher or lower, it reaches as far as that does.
KernelResult TurnAsForm(const MovingGroup& group) {
  KernelResult result = RepeatFaces(group.solid, group.faces, {group.motion}, true);
  Traces traces;
  // The copies are found as generated from the faces. Told as traces, they are reported as the
  // places where the faces have got to.
  for (const TopoDS_Face& face : group.faces) {
    traces.push_back({face, {}});
    for (const TopoDS_Shape& image : result.history->Generated(face))
      traces.back().images.push_back(TopoDS::Face(image));
  }
  ReportPlaces(traces, result);
  return result;
}

// Whether faces get as far as their ground or farther, with bevels that go along. These may have no room to come off:
// there the corner would stand out beyond the ground's own bevel.
bool LeavesGroundWithBevels(const MovingGroup& group) {
  // A way slightly too long also catches faces that stop right at the end of the ground: a shift
  // of 20 is tested as 20.02. Without bevels the question doesn't arise.
  constexpr double UpToItsEnd = 1.001;
  return !group.bevels.empty() && LeaveTheirGround(group.solid, group.faces, group.Shift() * UpToItsEnd);
}

// Sorts by motion: mirrors go as forms, skins just move, and turns and scalings are moved with a
// form as the way out. Shifts of a solid's faces take the longer path at the end, with forms set
// aside where they are in the way.
Result AsTheyAre(MovingGroup& group) {
  if (group.motion.IsNegative()) return TurnAsForm(group);
  if (IsSkin(group.solid)) return group.Move(group.onlyOrderly);
  if (!group.IsShifted()) {
    const auto turnForm = [&] { return OrNone([&] { return std::optional(TurnAsForm(group)); }); };
    // A motion that also scales is not tried as a form.
    const bool isRigid = std::abs(group.motion.ScaleFactor() - 1) < 1e-9;
    // A turn that takes the faces off their ground is tried as a form before the faces are moved
    // alone.
    if (isRigid && TurnOffTheirGround(group.solid, group.faces, group.motion))
      if (const Result turned = turnForm()) return *turned;
    try {
      return group.Move(group.onlyOrderly);
    } catch (const KernelFailure&) {
      // If only orderly results will do, the failure goes on to the caller, as it does when the
      // form doesn't work out either.
      if (const Result turned = isRigid && !group.onlyOrderly ? turnForm() : std::nullopt) return *turned;
      throw;
    }
  }
  const auto move = [&] {
    // The order matters: strips go first, then forms that would lose their ground are taken off
    // for the move, and only what is left gets to the general move.
    if (const Result moved = MoveOffStrips(group.solid, group.faces, group.Shift())) return *moved;
    const bool leavesGround = LeaveTheirGround(group.solid, group.faces, group.Shift());
    const std::vector<TopoDS_Face> passed = leavesGround ? std::vector<TopoDS_Face>() : FormsLosingGround(group);
    if (!passed.empty())
      if (const Result moved = OrNone([&] { return std::optional(MoveBelowForms(group, passed)); })) return *moved;
    // Bevels that go along as far as the end of the ground are let through even if only orderly
    // moves are wanted, since they may have to move as a form.
    if (!group.onlyOrderly || LeavesGroundWithBevels(group)) return MoveAsForm(group, leavesGround);
    // Here only orderly moves are wanted, and the faces would leave their ground without bevels to
    // account for it.
    if (leavesGround) throw KernelFailure("The faces would run into others.", {group.faces.begin(), group.faces.end()});
    return group.Move(true);
  };
  return ChangeWithFormsAside(
      group.solid, group.faces, group.bevels, group.Shift(),
      [&](const KernelResult& bare) { return group.MoveBare(bare); }, move);
}

Result WallsBehindHoles(MovingGroup& group) {
  if (!group.IsShifted() || IsSkin(group.solid)) return {};
  return ChangeWithWallsBehindHoles(group.solid, group.faces, group.Shift(), [&](const KernelResult& bare) {
    const std::vector<TopoDS_Face> faces = ImagesOf(group.faces, *bare.history);
    const Bevels bevels = ImagesOf(group.bevels, *bare.history);
    // The inner group refers to the lists just above, which last until the call is done. It goes
    // straight to AsTheyAre, so that this way isn't entered again.
    MovingGroup other{bare.shape, faces, group.motion, bevels, group.onlyOrderly};
    return AsTheyAre(other).value();
  });
}

Result WithCornersSharp(MovingGroup& group) {
  if (!group.IsShifted() || IsSkin(group.solid)) return {};
  // This stands before "walls behind holes" in the table, and a plain result that keeps the rounds
  // is final. So the plain change has to try that way itself before the general one.
  const auto changePlainly = [&] {
    const Result moved = OrNone([&] { return WallsBehindHoles(group); });
    return moved ? moved : AsTheyAre(group);
  };
  // The same choice on the solid with sharp corners: walls behind holes first, else the bare move.
  // Faces and bevels are looked up in the sharp solid, since the old ones may have been replaced
  // there.
  const auto changeSharp = [&](const KernelResult& sharp) {
    const std::vector<TopoDS_Face> faces = ImagesOf(group.faces, *sharp.history);
    const Bevels bevels = ImagesOf(group.bevels, *sharp.history);
    const MovingGroup other{sharp.shape, faces, group.motion, bevels, group.onlyOrderly};
    const Result moved = ChangeWithWallsBehindHoles(sharp.shape, faces, group.Shift(), [&](const KernelResult& bare) {
      return other.MoveBare(bare, group.onlyOrderly);
    });
    return moved ? *moved : group.MoveBare(sharp, group.onlyOrderly);
  };
  return ChangeWithCornersSharp(group.solid, group.faces, group.Shift(), changePlainly, changeSharp);
}

// Tried from top to bottom. The special ways return nothing for a group that isn't theirs, so the
// last one has to deal with mirrors, turns, skins and plain shifts alike. The last entry of a row
// tells whether a refusal ends the search or leaves it to the rows below.
constexpr Way<MovingGroup> WAYS[] = {
    {"walls back", "walls that bevels have swallowed stand again while the floor beside them goes deeper",
     WithWallsBack, AfterRefusal::Stop},
    {"walls between rounds",
     "rounds that fill a thickness keep their size, and the wall beside them runs on in between",
     WithWallsBetweenRounds, AfterRefusal::Stop},
    {"past forms in rounds", "holes and pins that end in the round beside the face lose that end meanwhile",
     PastFormsInRounds, AfterRefusal::Stop},
    {"drilled anew", "a round hole that others cross changes as the body that drilled it", DrilledAnew,
     AfterRefusal::GoOn},
    {"cut anew", "a square pocket that others open into moves as the box that cut it", CutAnew, AfterRefusal::GoOn},
    {"corners sharp", "rounds that slots and holes run across leave their corner sharp meanwhile", WithCornersSharp,
     AfterRefusal::GoOn},
    {"walls behind holes", "a hole comes off where the walls that end in it begin again beyond", WallsBehindHoles,
     AfterRefusal::GoOn},
    {"with forms as they are", "what stands on the strips beside the face comes off only where it is in the way",
     AsTheyAre, AfterRefusal::Stop},
};

// The boxes along the axes meet around many a turned form that is nowhere near.
bool StaysClearOf(const FacesToMove& group, const FacesToMove& other) {
  // Mirrors have a scale factor of -1, which is 2 away from 1. For these and for scaled motions
  // the answer is no, so the plain boxes decide.
  if (std::abs(group.motion.ScaleFactor() - 1) > 1e-9) return false;  // also of mirrors
  Bnd_OBB there = OrientedBoxOf(CompoundOf(group.faces).Moved(group.motion));
  // With the tolerance added, forms that just touch count as meeting.
  there.Enlarge(LengthTolerance);
  return there.IsOut(OrientedBoxOf(CompoundOf(other.faces)));
}

// Whoever goes to where another one is waits until that has left. Those that wait for each other stay in `waiting`.
std::vector<FacesToMove> InOrder(std::vector<FacesToMove>& waiting) {
  const auto boxOf = [](const FacesToMove& group) {
    Bnd_Box box;
    for (const TopoDS_Face& face : group.faces) box.Add(BoxOf(face));
    return box;
  };
  const auto isFree = [&](const FacesToMove& group) {
    // Another group is in the way if it lies apart from this one now but meets the place it goes
    // to. Those that overlap from the start don't hold each other up.
    const Bnd_Box from = boxOf(group), to = from.Transformed(group.motion);
    return std::ranges::none_of(waiting, [&](const FacesToMove& other) {
      const Bnd_Box there = boxOf(other);
      return &other != &group && there.IsOut(from) && !there.IsOut(to) && !StaysClearOf(group, other);
    });
  };
  std::vector<FacesToMove> order;
  // The search starts from the beginning again after each find, as a group that has left may free
  // an earlier one. If A goes to where B is and B to an empty place, B comes first and then A. If
  // they swap places, neither is free and both stay in the list.
  for (auto next = waiting.begin(); (next = std::ranges::find_if(waiting, isFree)) != waiting.end();) {
    order.push_back(*next);
    waiting.erase(next);
  }
  return order;
}

// They come off and back as whole forms.
KernelResult Exchange(const TopoDS_Shape& solid, std::vector<FacesToMove> groups) {
  for (FacesToMove& group : groups)
    if (group.motion.Form() == gp_Translation)
      if (const auto whole = WholeFormOf(solid, group.faces, group.motion.TranslationPart()); !whole.empty())
        group.faces = whole;
  // All groups go in a single call, since none of them could go first.
  return MoveForms(solid, groups);
}

}  // namespace

gp_Trsf WithoutMirror(const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  // A motion that doesn't mirror stays as it is. For others a reflection is sought that leaves the
  // surfaces of all faces in place: done before the motion, it makes a proper motion with the same
  // outcome for these surfaces.
  if (!motion.IsNegative()) return motion;
  const auto stays = [&](const TopoDS_Face& face, const gp_Trsf& mirror) {
    // Sample points of the face must come back onto its surface. Its borders aren't looked at.
    return std::ranges::all_of(FaceRange(face).Spread(4), [&](const gp_Pnt2d& at) {
      const gp_Pnt image = PointAt(face, at).Transformed(mirror);
      return ProjectOnSurface(face, image).point.Distance(image) < LengthTolerance;
    });
  };
  gp_Vec across;
  double angle = 0;
  // A reflection in a plane is kept as a factor of -1 with a half turn about the plane's normal,
  // so the axis found here is that normal.
  motion.GetRotation().GetVectorAndAngle(across, angle);
  std::optional<gp_Trsf> best;
  double most = 1e-9;
  for (const TopoDS_Face& own : faces)
    for (const gp_Trsf& mirror : MirrorsThrough(own, across)) {
      if (!std::ranges::all_of(faces, [&](const TopoDS_Face& face) { return stays(face, mirror); })) continue;
      // The right-hand one acts first. For a flat face at x = 2 that is mirrored in the plane x =
      // 5, its own plane takes x to 4 - x and the motion takes that to 6 + x: a shift by 6.
      const gp_Trsf way = motion * mirror;
      double least = 1;
      for (const TopoDS_Face& face : faces) {
        const gp_Dir normal = OutwardNormal(face, InnerParameter(face));
        // The cosine of the widest turn that a normal makes. Ways that turn one by a right angle
        // or more drop out below, and the way with the least turning wins; equal ones leave the
        // first found in place.
        least = std::min(least, normal * normal.Transformed(way));
      }
      if (least > most + 1e-9) most = least, best = way;
    }
  constexpr double Same = 1e-9;
  // The product of two reflections doesn't carry the form of a translation, though it may be one.
  // Made anew it does, which matters because IsShifted and others go by Form(). If no reflection
  // fits, the mirroring motion is kept.
  if (best && best->GetRotation().IsEqual(gp_Quaternion()) && std::abs(best->ScaleFactor() - 1) < Same)
    return ShiftBy(best->TranslationPart());
  return best.value_or(motion);
}

// A way across flat faces is told with some twelve digits where it was kept in a file. It gets exactly upright on them:
// the kernel makes free forms of round borders whose axis leans against it however little.
static gp_Trsf ExactWay(const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  if (motion.Form() != gp_Translation) return motion;
  const gp_Vec way = motion.TranslationPart();
  // A way without length has no direction to compare.
  if (way.Magnitude() < LengthTolerance) return motion;
  for (const TopoDS_Face& face : faces) {
    if (!IsFlat(face)) continue;
    const gp_Vec normal(PlaneNear(face).Axis().Direction());
    // Keeps the part of the way along the normal and drops the rest, also for a way against the
    // normal. The first flat face that the way is upright on decides.
    if (normal.IsParallel(way, SameDirection)) return ShiftBy(normal * (normal * way));
  }
  return motion;
}

KernelResult MoveOverForms(const TopoDS_Shape& solid, const std::vector<FacesToMove>& given, const Bevels& following,
                           const std::function<Bevels()>& all, bool onlyOrderly,
                           const std::vector<UsedUpSide>& usedUp) {
  std::vector<FacesToMove> groups;
  for (const FacesToMove& each : given) {
    const FacesToMove group{each.faces, ExactWay(each.faces, WithoutMirror(each.faces, each.motion))};
    // Faces that are mirrored onto themselves end up with a shift of no length. They drop out
    // here; a shift of no length that was given as such does not.
    const bool isOwnImage = each.motion.IsNegative() && group.motion.Form() == gp_Translation &&
                            group.motion.TranslationPart().Modulus() < LengthTolerance;
    if (!isOwnImage) groups.push_back(group);
  }
  const bool isSkin = IsSkin(solid);
  const auto shiftOf = [&](const FacesToMove& group) -> std::optional<gp_Vec> {
    if (isSkin || group.motion.Form() != gp_Translation) return {};
    return gp_Vec(group.motion.TranslationPart());
  };
  KernelResult result{solid};
  std::vector<FacesToMove> crossing = groups;
  // InOrder takes out of `crossing` what can go in turn, so those left over wait for each other. A
  // single group has nobody to wait for and leaves `crossing` empty.
  for (const FacesToMove& group : groups.size() > 1 ? InOrder(crossing) : std::exchange(crossing, {})) {
    // Groups before this one have changed the solid, so bevels, faces and used-up sides are looked
    // up anew in the current shape.
    const Bevels bevels = ImagesOf(following, *result.history);
    std::vector<TopoDS_Face> faces = ImagesOf(group.faces, *result.history);
    std::ranges::copy(AroundGrooves(result.shape, bevels, faces), std::back_inserter(faces));
    // The moving group refers to this shape and to the lists beside it, which have to last for the
    // whole pass.
    const TopoDS_Shape before = result.shape;
    MovingGroup moving{before, faces, group.motion, bevels, onlyOrderly, ImagesOf(usedUp, *result.history)};
    result.Then(FirstOf(WAYS, moving).value());
  }
  // The groups in order are done by now, and the faces of the others may have changed with them.
  for (FacesToMove& group : crossing) group.faces = ImagesOf(group.faces, *result.history);
  if (!crossing.empty()) result.Then(Exchange(result.shape, crossing));
  // Without a group that really moves, the solid comes back as it was.
  if (groups.empty()) return result;
  const Bevels bevels = all();
  result = WithGroovesFilled(solid, result, bevels);
  // `groups` still holds the faces of the solid before, as only `crossing` was brought up to date.
  // Skins, turns and scalings have no shift and are passed over.
  for (const FacesToMove& group : groups)
    if (const auto shift = shiftOf(group)) result = WithRampsCut(solid, result, bevels, group.faces, *shift);
  return result;
}

}  // namespace kernel
