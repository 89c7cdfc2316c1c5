#include "ContactKernel.h"

#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

double ToleranceAt(const FaceChanges& changes, int link) {
  return std::max(NEARLY, BRep_Tool::Tolerance(changes.Link(link).edge));
}

Sheet::Foot FootOfBall(const Sheet& face, const Tube& ball, const gp_Pnt& place, const gp_Pnt2d& hint) {
  constexpr double ROUGH = 0.01;  // as round as some systems make them
  const bool isBall = ball.radius && ball.along.Magnitude() < 0.5;
  if (!ball.radius || face.Type() < GeomAbs_BezierSurface) return face.FootNear(ball.centre, hint);
  Sheet::Foot beside = face.FootNear(place, hint);
  const gp_Vec out(beside.point, ball.centre);
  beside.distance = out.Dot(beside.normal);
  if (isBall && out.Crossed(beside.normal).Magnitude() < ROUGH * ball.radius) return beside;
  const Sheet::Foot foot = face.FootNear(ball.centre, hint);
  return foot.point.Distance(beside.point) < ball.radius / 2 ? foot : beside;
}

Contact ContactOf(FaceChanges& changes, int link, double fraction) {
  const FaceGraph::Link& edge = changes.graph.Links()[link];
  const gp_Pnt point = changes.OldPoint(link, fraction);
  const Tube first = TubeAt(changes.OldSheetOf(edge.first), point);
  const Tube second = TubeAt(changes.OldSheetOf(edge.second), point);
  Contact contact{edge.first, edge.second};
  contact.joint = first.radius && second.radius && std::abs(first.radius - second.radius) < 1e-5 &&
                  first.centre.Distance(second.centre) < 1e-5 + 0.01 * first.radius;
  // A ball that has come along lies nearest to its old place on a straight spine, but not on a bent one.
  const auto reach = [&](int face, const Tube& tube) {
    return tube.along.Magnitude() < 0.5 ? 0 : changes.OldSheetOf(face).Type() == GeomAbs_Torus ? 1 : 2;
  };
  // Without any ball a place goes with the face that bends more: it may lie anywhere on a flat one.
  const auto bendOf = [&](int face) {
    const SurfacePoint at = EvaluateFace(changes.graph.Face(face), changes.OldParameter(link, face, fraction));
    return std::max(std::abs(at.curvature[0]), std::abs(at.curvature[1]));
  };
  bool swap = contact.joint                     ? reach(edge.second, second) < reach(edge.first, first)
              : !first.radius && !second.radius ? bendOf(edge.second) >= bendOf(edge.first)
                                                : !first.radius || (second.radius && second.radius < first.radius);
  // On which side of the other face the ball touches it in the place; 0: it does not.
  const auto sideOf = [&](bool isSecond) {
    const int other = isSecond ? edge.first : edge.second;
    const Tube& ball = isSecond ? second : first;
    const Sheet::Foot foot =
        FootOfBall(changes.OldSheetOf(other), ball, point, changes.OldParameter(link, other, fraction));
    const double within = std::max(1e-4 + 1e-3 * ball.radius, ToleranceAt(changes, link));
    const bool touches = ball.radius && foot.point.Distance(point) < within;
    return !touches ? 0 : foot.distance < 0 ? -1 : 1;
  };
  // A straight tube has a ball at any place: one that has come along with a bent face says where they touch now.
  const auto isBent = [&](int face) {
    const GeomAbs_SurfaceType type = changes.OldSheetOf(face).Type();
    return type == GeomAbs_Torus || type == GeomAbs_Sphere;
  };
  if (!contact.joint && !isBent(swap ? edge.second : edge.first) && isBent(swap ? edge.first : edge.second) &&
      sideOf(!swap))
    swap = !swap;
  if (swap) std::swap(contact.tube, contact.other);
  contact.side = sideOf(swap);
  return contact;
}

// Where two rings that lie level run on into each other: between their axes, which may have got to another side of
// them.
static std::optional<gp_Pnt> PlaceBetweenRings(const Sheet& tube, const Sheet& other, const gp_Pnt& near) {
  if (tube.Type() != GeomAbs_Torus || other.Type() != GeomAbs_Torus) return {};
  const gp_Torus ring = tube.Adaptor().Torus(), next = other.Adaptor().Torus();
  if (!ring.Axis().Direction().IsParallel(next.Axis().Direction(), SameDirection)) return {};
  const gp_Vec axis = ring.Axis().Direction(), way(ring.Location(), next.Location());
  const gp_Vec across = way - axis * way.Dot(axis);
  if (across.Magnitude() < LengthTolerance) return {};
  const double side = across.Dot(gp_Vec(ring.Location(), near)) < 0 ? -1 : 1;
  return ring.Location().Translated(across.Normalized() * side * ring.MajorRadius());
}

// A straight tube has a ball at any place: free forms that went along it say where they touch now.
gp_Pnt PlaceOf(FaceChanges& changes, const Contact& contact, int link, double fraction) {
  const bool isStraight = changes.OldSheetOf(contact.tube).Type() == GeomAbs_Cylinder;
  const bool isLed = !contact.joint && isStraight && changes.IsFreeForm(contact.other);
  return changes.Carry(isLed ? contact.other : contact.tube, changes.OldPoint(link, fraction));
}

Tube BallAt(FaceChanges& changes, const Contact& contact, int link, double fraction) {
  const gp_Pnt carried = PlaceOf(changes, contact, link, fraction);
  if (contact.joint)
    if (const auto place = PlaceBetweenRings(changes.SheetOf(contact.tube), changes.SheetOf(contact.other), carried))
      return TubeAt(changes.SheetOf(contact.tube), *place);
  return contact.joint || contact.side ? TubeAt(changes.SheetOf(contact.tube), carried) : Tube{carried, {}, 0};
}

namespace {

bool Touch(FaceChanges& changes, int link, const std::function<gp_Pnt(double)>& at, double within = TOUCHES) {
  const FaceGraph::Link& edge = changes.graph.Links()[link];
  for (double fraction : {0., 0.25, 0.5, 0.75, 1.})
    for (int face : {edge.first, edge.second}) {
      const gp_Pnt before = changes.OldPoint(link, fraction);
      const double gap = changes.OldSheetOf(face).FootNear(before, changes.OldParameter(link, face, fraction)).distance,
                   now = changes.SheetOf(face).FootNear(at(fraction), changes.HintFor(link, face, fraction)).distance;
      if (std::abs(now) > within + (changes.rules.closesGaps ? 0 : 2 * std::abs(gap))) return false;
    }
  return true;
}

// How much farther a curve is off the new surfaces than the edge was off the old ones.
double MissOf(FaceChanges& changes, int link, const std::function<gp_Pnt(double)>& at) {
  double most = 0;
  for (double fraction : {0., 0.5, 1.})
    for (int face : {changes.Link(link).first, changes.Link(link).second}) {
      const gp_Pnt2d before = changes.OldParameter(link, face, fraction), now = changes.HintFor(link, face, fraction);
      most = std::max(most,
                      std::abs(changes.SheetOf(face).FootNear(at(fraction), now).distance -
                               changes.OldSheetOf(face).FootNear(changes.OldPoint(link, fraction), before).distance));
    }
  return most;
}

// A round that is a free form has slid along a side that is one, too: they touch where the round took its border. The
// old place is hardly farther off than rough borders are.
std::optional<CurvePiece> SlidBorder(FaceChanges& changes, int link) {
  const FaceGraph::Link& edge = changes.Link(link);
  if (!changes.Of(edge.first) == !changes.Of(edge.second) || !changes.IsFreeForm(edge.first) ||
      !changes.IsFreeForm(edge.second))
    return {};
  const int moved = changes.Of(edge.first) ? edge.first : edge.second;
  const auto carried = [&](double fraction) { return changes.Carry(moved, changes.OldPoint(link, fraction)); };
  const double stays = MissOf(changes, link, [&](double fraction) { return changes.OldPoint(link, fraction); });
  if (stays < LengthTolerance / 10 || MissOf(changes, link, carried) > stays / 2) return {};
  return CurveThrough(carried);
}

// The circle along which a ball or torus continues a fillet of its radius, on the new surfaces. Points beside it touch
// nearly as well, so that nothing else finds it exactly.
std::optional<CurvePiece> JointCurve(FaceChanges& changes, int link) {
  constexpr double SAME = 1e-5;
  const FaceGraph::Link& edge = changes.graph.Links()[link];
  const Sheet *joint = &changes.SheetOf(edge.first), *fillet = &changes.SheetOf(edge.second);
  if (fillet->Type() == GeomAbs_Sphere || joint->Type() == GeomAbs_Cylinder) std::swap(joint, fillet);
  const bool isBall = joint->Type() == GeomAbs_Sphere;
  if (!isBall && (joint->Type() != GeomAbs_Torus || fillet->Type() != GeomAbs_Cylinder)) return {};
  const Tube tube =
      TubeAt(*fillet, isBall ? joint->Adaptor().Sphere().Location() : joint->Adaptor().Torus().Location());
  const Tube ball = TubeAt(*joint, tube.centre);
  if (!tube.radius || tube.along.Magnitude() < 0.5 || std::abs(tube.radius - ball.radius) > SAME ||
      tube.centre.Distance(ball.centre) > SAME)
    return {};
  return CurveThrough([&](double fraction) {
    const gp_Vec out(tube.centre, changes.OldPoint(link, fraction));
    return tube.centre.Translated((out - tube.along * out.Dot(tube.along)).Normalized() * tube.radius);
  });
}

// Bevels above a wall that winds to and fro are cones, which touch along a ruling between their axes. Where one wall
// has rolled along the next, it lies elsewhere now.
std::optional<CurvePiece> RulingOfCones(FaceChanges& changes, int link) {
  const FaceGraph::Link& edge = changes.Link(link);
  const auto coneOf = [](const Sheet& sheet) {
    return sheet.Type() == GeomAbs_Cone ? std::optional(sheet.Adaptor().Cone()) : std::nullopt;
  };
  const auto between = [&](const Sheet& first, const Sheet& second) -> gp_Vec {
    const auto one = coneOf(first), other = coneOf(second);
    if (!one || !other || !one->Axis().IsParallel(other->Axis(), SameDirection)) return {};
    const gp_Vec axis(one->Axis().Direction()), way(one->Location(), other->Location());
    const gp_Vec across = way - axis * way.Dot(axis);
    return across.Magnitude() < LengthTolerance ? gp_Vec() : across.Normalized();
  };
  const Sheet &old = changes.OldSheetOf(edge.first), &now = changes.SheetOf(edge.first);
  const gp_Vec was = between(old, changes.OldSheetOf(edge.second)), is = between(now, changes.SheetOf(edge.second));
  if (was.Magnitude() < 0.5 || is.Magnitude() < 0.5) return {};
  const gp_Ax1 axis = coneOf(now)->Axis();
  const double side = was.Dot(AwayFrom(coneOf(old)->Axis(), changes.OldPoint(link, 0.5))) < 0 ? -1 : 1;
  const auto touched = [&](double fraction) {
    const gp_Pnt point = changes.CarriedPoint(link, edge.first, fraction);
    const gp_Vec up(axis.Direction()), from(axis.Location(), point);
    const gp_Pnt centre = axis.Location().Translated(up * from.Dot(up));
    return centre.Translated(is * side * centre.Distance(point));
  };
  return Touch(changes, link, touched, LengthTolerance / 10) ? std::optional(CurveThrough(touched)) : std::nullopt;
}

// Where the halves of a cone meet, as far as its tip: nothing else leads on there.
std::optional<CurvePiece> RulingToTip(FaceChanges& changes, int link) {
  const FaceGraph::Link& edge = changes.Link(link);
  const Sheet &old = changes.OldSheetOf(edge.first), &now = changes.SheetOf(edge.first);
  if (!ShareTip(old, changes.OldSheetOf(edge.second)) || !ShareTip(now, changes.SheetOf(edge.second))) return {};
  const gp_Pnt was = old.Adaptor().Cone().Apex(), tip = now.Adaptor().Cone().Apex();
  if (std::min(was.Distance(changes.OldPoint(link, 0)), was.Distance(changes.OldPoint(link, 1))) > LengthTolerance)
    return {};
  const gp_Vec along = gp_Vec(tip, changes.Carry(edge.first, changes.OldPoint(link, 0.5))).Normalized();
  return CurveThrough(
      [&](double fraction) { return tip.Translated(along * was.Distance(changes.OldPoint(link, fraction))); });
}

// The face that has the border in its parameters. A round that was rolled knows best where it runs, but for its ends:
// there a patch may narrow to a tip, and the round, which it fits, go on beside that.
std::optional<int> FaceWithBorder(FaceChanges& changes, int link) {
  constexpr double STRAYS = LengthTolerance / 3;
  const auto isRolled = [&](int face) { return changes.KeepsBorders(face) && changes.Of(face)->isRolled; };
  const auto isBeside = [&](int face, int other) {
    return std::ranges::any_of(std::array{0.5, 0.75, 0.9, 0.95}, [&](double half) {
      return std::ranges::any_of(std::array{half, 1 - half}, [&](double fraction) {
        const gp_Pnt point = changes.CarriedPoint(link, face, fraction);
        const gp_Pnt2d hint = changes.HintFor(link, other, fraction);
        return std::abs(changes.SheetOf(other).FootNear(point, hint).distance) > STRAYS;
      });
    });
  };
  const FaceGraph::Link& edge = changes.Link(link);
  for (const auto& [face, other] : {std::pair(edge.first, edge.second), std::pair(edge.second, edge.first)})
    if (isRolled(face)) {
      const bool isEnd = changes.KeepsBorders(other) && !isRolled(other) && isBeside(face, other);
      return isEnd && !isBeside(other, face) ? other : face;
    }
  for (const int face : {edge.first, edge.second})
    if (changes.KeepsBorders(face)) return face;
  return {};
}

// Where a ball touches a round of its size that is a free form: all around it, so that the nearest place on the round
// is anywhere there. A place that went along with the ball leads there along the round alone.
gp_Pnt AroundBall(const Sheet& round, const gp_Pnt& centre, const gp_Dir& along, gp_Pnt place, const gp_Pnt2d& hint) {
  constexpr int MOST_STEPS = 5;  // what is left shrinks as the ball is smaller than the bends of the round
  for (int step = 0; step < MOST_STEPS; step++) {
    place = round.FootNear(place, hint).point;
    place.Translate(gp_Vec(along) * gp_Vec(place, centre).Dot(along));
  }
  return round.FootNear(place, hint).point;
}

}  // namespace

bool ShareTip(const Sheet& one, const Sheet& other) {
  return one.Type() == GeomAbs_Cone && other.Type() == GeomAbs_Cone &&
         one.Adaptor().Cone().Apex().Distance(other.Adaptor().Cone().Apex()) < LengthTolerance;
}

namespace {

// Nothing where the points that went along with the face don't touch the other one.
std::optional<CurvePiece> CurveCarriedBy(FaceChanges& changes, int link, int face, double within) {
  const auto carried = [&](double fraction) { return changes.Carry(face, changes.OldPoint(link, fraction)); };
  return Touch(changes, link, carried, within) ? std::optional(CurveThrough(carried)) : std::nullopt;
}

// Where a face may have moved along itself at the edge, or knows its border better than a ball that is rolled anew.
std::optional<CurvePiece> CurveAlongItself(FaceChanges& changes, int link) {
  if (auto slid = SlidBorder(changes, link)) return slid;
  // Points beside the line of contact touch nearly as well, though.
  if (Touch(changes, link, [&](double fraction) { return changes.OldPoint(link, fraction); }))
    return changes.OldCurve(link);
  // Points may go anywhere on a flat face, and anywhere along a cylinder; in a rough solid they still touch the other
  // face there.
  const auto slides = [&](int face) {
    const GeomAbs_SurfaceType type = changes.SheetOf(face).Type();
    return type == GeomAbs_Plane ? 2 : type == GeomAbs_Cylinder ? 1 : 0;
  };
  const FaceGraph::Link& edge = changes.graph.Links()[link];
  const bool isTurned = slides(edge.second) < slides(edge.first);
  for (int face : {isTurned ? edge.second : edge.first, isTurned ? edge.first : edge.second})
    if (auto carried = CurveCarriedBy(changes, link, face, TOUCHES)) return carried;
  // A free form that has gone along knows its border best, as far as the file did.
  for (int face : {edge.first, edge.second})
    if (changes.Of(face) && changes.IsFreeForm(face))
      if (auto carried = CurveCarriedBy(changes, link, face, ToleranceAt(changes, link))) return carried;
  return {};
}

// Where the ball that a round is rolled with touches the other face.
gp_Pnt TouchedByBall(FaceChanges& changes, const Contact& contact, int link, double fraction) {
  const Tube ball = BallAt(changes, contact, link, fraction);
  const Sheet& other = changes.SheetOf(contact.other);
  const gp_Pnt2d hint = changes.HintFor(link, contact.other, fraction);
  const auto outAt = [&](double place) {
    return gp_Vec(ball.centre, changes.Carry(contact.tube, changes.OldPoint(link, place)));
  };
  if (ball.radius && ball.along.Magnitude() < 0.5 && other.Type() >= GeomAbs_BezierSurface)
    return AroundBall(other, ball.centre, outAt(0).Crossed(outAt(0.5)), ball.centre.Translated(outAt(fraction)), hint);
  if (!contact.joint) return other.FootNear(ball.centre, hint).point;
  const gp_Vec along = TubeAt(other, ball.centre).along, out = outAt(fraction);
  const gp_Pnt beside = ball.centre.Translated((out - along * out.Dot(along)).Normalized() * ball.radius);
  const Sheet& rolled = changes.SheetOf(contact.tube);
  return rolled.Type() == GeomAbs_Cone ? rolled.FootNear(beside, {}).point : beside;
}

}  // namespace

CurvePiece TouchingCurve(FaceChanges& changes, int link) {
  if (auto carried = changes.CarriedCurve(link)) return *carried;
  const FaceGraph::Link& edge = changes.graph.Links()[link];
  if (const std::optional<int> leader = FaceWithBorder(changes, link))
    return CurveThrough([&](double fraction) { return changes.CarriedPoint(link, *leader, fraction); });
  if (const auto ruling = RulingToTip(changes, link)) return *ruling;
  if (const auto ruling = RulingOfCones(changes, link)) return *ruling;
  const auto isRolled = [&](int face) { return changes.Of(face) && changes.Of(face)->isRolled; };
  if (changes.rules.closesGaps || isRolled(edge.first) || isRolled(edge.second))
    if (const auto joint = JointCurve(changes, link)) return *joint;
  if (!changes.rules.closesGaps)
    if (const auto along = CurveAlongItself(changes, link)) return *along;

  const Contact contact = ContactOf(changes, link, 0.5);
  const auto touched = [&](double fraction) { return TouchedByBall(changes, contact, link, fraction); };
  // Beyond its end a free form does not go on exactly as the next one does, and patches fit no better than that.
  const int free = changes.IsFreeForm(edge.first) + changes.IsFreeForm(edge.second);
  const double within = LengthTolerance / (free == 2 ? 2 : free == 1 ? 3 : 10) + 3 * ToleranceAt(changes, link);
  if (Touch(changes, link, touched, within)) return CurveThrough(touched);
  const bool areBevels = changes.bevels.contains(edge.first) && changes.bevels.contains(edge.second);
  const double carriedWithin = areBevels ? LengthTolerance / 2 : within;  // these go by their widths
  for (int face : {edge.first, edge.second})
    if (const auto carried = CurveCarriedBy(changes, link, face, carriedWithin)) return *carried;
  throw KernelFailure("A smooth neighbour cannot follow the face.",
                      {changes.graph.Face(edge.first), changes.graph.Face(edge.second)});
}

}  // namespace kernel
