/*
 * Works out the surfaces that rounds get with another size, and puts them into the solid. A round
 * is treated as a ball that rolls along: where its smooth borders touch other faces, the resized
 * ball has to touch them too, and a search finds the one sideways shift that does this for all
 * these places. Everything is measured on the old solid, so the rounds do not see each other's new
 * surfaces; faces between two concentric rounds are settled through a list that the rounds share.
 * The replacement then happens in one go, and its result is checked for bevels that stand out and
 * for soundness.
 */
#include "ResizeKernel.h"

#include <Eigen/Dense>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <list>

#include "AxialPlaces.h"
#include "Cells.h"
#include "ChangeKernel.h"
#include "DriftKernel.h"
#include "ShapeBasics.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Gaps up to this length count as contact, and radii below it as none.
constexpr double TOUCHES = 1e-6;

// A round as a ball that rolls along, as large as it is to be: where it is beside a place, and the two directions
// across its way.
struct Ball {
  double radius;
  gp_Pnt centre;
  gp_Dir across[2], along;
  gp_Pnt Shifted(const Eigen::Vector2d& by) const {
    return centre.Translated(gp_Vec(across[0]) * by(0) + gp_Vec(across[1]) * by(1));
  }
};

// `radius` counts for cylinders and tori only. The ball in a cone changes its size along the way,
// so a cone is resized by `growth`, which its reference radius gains. Gives nothing where growth
// and kind do not match, for other kinds of surfaces, and for places on the axis.
std::optional<Ball> BallAt(const Sheet& round, const gp_Pnt& place, double radius, double growth) {
  if ((round.Type() == GeomAbs_Cone) != (growth != 0)) return {};
  if (round.Type() == GeomAbs_Cylinder) {
    const gp_Ax3 frame = round.Adaptor().Cylinder().Position();
    const gp_Vec way = gp_Vec(frame.Direction()) * HeightOver(frame, place);
    return Ball{radius, frame.Location().Translated(way), {frame.XDirection(), frame.YDirection()}, frame.Direction()};
  }
  if (round.Type() == GeomAbs_Cone) {
    const gp_Cone cone = round.Adaptor().Cone();
    const gp_Ax3 frame = cone.Position();
    // The ball touches the cone square to its slope, so its centre on the axis is at another
    // height than the place. With a half angle of 45 degrees, a reference radius of 1 and a place
    // at height 0, the width is 1 and the middle is at height 1. Without growth the radius is then
    // (1 + 1) * 0.707 = 1.41, just the distance from that centre to the place.
    const double slope = std::tan(cone.SemiAngle()), height = HeightOver(frame, place),
                 width = cone.RefRadius() + height * slope, middle = height + width * slope;
    if (width < TOUCHES) return {};
    return Ball{(cone.RefRadius() + middle * slope + growth) * std::cos(cone.SemiAngle()),
                frame.Location().Translated(gp_Vec(frame.Direction()) * middle),
                {frame.XDirection(), frame.YDirection()},
                gp_Vec(cone.Apex(), place)};
  }
  if (round.Type() != GeomAbs_Torus) return {};
  const gp_Torus torus = round.Adaptor().Torus();
  const gp_Vec axis(torus.Axis().Direction()), out = FromAxis(torus.Axis(), place);
  if (out.Magnitude() < TOUCHES) return {};
  const gp_Dir away(out);
  // Here the two directions lead outwards and along the axis: the first part of a shift changes
  // the major radius, the second moves the ring along its axis.
  return Ball{
      radius, torus.Location().Translated(gp_Vec(away) * torus.MajorRadius()), {away, axis}, axis.Crossed(away)};
}

// Null where the ball would roll over its own way.
Handle(Geom_Surface) Resized(const Sheet& old, const Eigen::Vector2d& shift, double radius, double growth) {
  // Changed as a copy, since the old solid still uses the old surface and is measured further.
  const Handle(Geom_Surface) next = Handle(Geom_Surface)::DownCast(old.Surface()->Copy());
  if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(next)) {
    const gp_Ax3 frame = cylinder->Position();
    cylinder->Translate(gp_Vec(frame.XDirection()) * shift(0) + gp_Vec(frame.YDirection()) * shift(1));
    cylinder->SetRadius(radius);
    return next;
  }
  if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(next)) {
    const gp_Ax3 frame = cone->Position();
    if (cone->RefRadius() + growth < 0) return {};
    cone->Translate(gp_Vec(frame.XDirection()) * shift(0) + gp_Vec(frame.YDirection()) * shift(1));
    // The half angle stays, so the new cone runs parallel to the old one.
    cone->SetRadius(cone->RefRadius() + growth);
    return next;
  }
  const auto torus = Handle(Geom_ToroidalSurface)::DownCast(next);
  // With a major radius of 5, a shift of -3 and a radius of 2, the tube would reach the axis: 5 -
  // 3 <= 2 gives null.
  if (torus.IsNull() || torus->MajorRadius() + shift(0) <= radius) return {};
  torus->Translate(gp_Vec(torus->Axis().Direction()) * shift(1));
  torus->SetMajorRadius(torus->MajorRadius() + shift(0));
  torus->SetMinorRadius(radius);
  return next;
}

// Finds the new surfaces for the faces of one round. It knows which other faces change, but not
// how; what two rounds have to agree on goes through `ends`, which must outlive this object.
class Resizing {
 public:
  Resizing(const TopoDS_Shape& solid, const RoundToResize& round, const std::vector<RoundToResize>& all,
           std::vector<SurfaceChange>& ends)
      : _Changes(solid), _Radius(round.radius), _Growth(round.growth), _Ends(ends) {
    for (const TopoDS_Face& face : round.faces) _Own.push_back(_Changes.graph.FindFace(face));
    for (const RoundToResize& each : all)
      for (const TopoDS_Face& face : each.faces) _All.insert(_Changes.graph.FindFace(face));
  }

  void AppendTo(std::vector<SurfaceChange>& changes) {
    NewSurfaces resized;
    for (const int face : _Own) {
      if (face < 0) throw KernelFailure("The round is no face of the solid.");
      // Faces with the same support share this entry: the first one has its surface worked out,
      // and the others get the same, so that a round in pieces stays on one surface.
      Handle(Geom_Surface)& next = resized.For(_Changes.SupportOf(face));
      if (next.IsNull()) next = SurfaceFor(face);
      changes.push_back({_Changes.graph.Face(face), next, true});
      // Only a cone gets here with a growth, as BallAt gives no ball for other kinds then, and
      // SurfaceFor refuses.
      if (_Growth != 0) AppendRings(face, Sheet(next), changes);
    }
  }

 private:
  // Where the round touches one of its two sides, and on which side of that surface its ball lies: 1 or -1.
  struct Contact {
    const Sheet* side;
    gp_Pnt2d hint;
    // At its old centre but with its new size; the shift is added when gaps are measured.
    Ball ball;
    double facing;
  };

  KernelFailure Refusal(int face) const {
    return KernelFailure("The round depends on others beside it and cannot get another radius alone.",
                         {_Changes.graph.Face(face)});
  }
  std::vector<Contact> ContactsOf(int face);
  bool IsWallEnd(int end, int face);
  std::vector<int> AppendLostSide(int face, std::vector<Contact>& contacts);
  void FollowWith(int end, int face, const Eigen::Vector2d& shift);
  Handle(Geom_Surface) SurfaceFor(int face);
  void AppendRings(int face, const Sheet& next, std::vector<SurfaceChange>& changes);

  FaceChanges _Changes;
  double _Radius, _Growth;
  std::vector<int> _Own;
  std::set<int> _All;                 // rounds that change
  std::vector<SurfaceChange>& _Ends;  // of walls
  // A list, as contacts keep pointers to its members, which must stay where they are when more are
  // added.
  std::list<Sheet> _LostSides;
};

// Takes three places on each smooth border along the round. Borders with other pieces of the same
// round and sharp edges hold nothing. Also makes sure that the face has no free border, on which
// AppendLostSide relies.
std::vector<Resizing::Contact> Resizing::ContactsOf(int face) {
  std::vector<Contact> contacts;
  for (const auto [link, other] : _Changes.graph.Around(face)) {
    if (other < 0) throw Refusal(face);
    if (std::find(_Own.begin(), _Own.end(), other) != _Own.end() || !_Changes.IsNearlySmooth(link)) continue;
    const CurvePiece& edge = _Changes.OldCurve(link);
    for (const double fraction : {0.01, 0.5, 0.99}) {
      gp_Pnt place;
      gp_Vec tangent;
      edge.curve->D1(edge.first + fraction * (edge.last - edge.first), place, tangent);
      const std::optional<Ball> ball = BallAt(_Changes.OldSheetOf(face), place, _Radius, _Growth);
      if (!ball || tangent.Magnitude() < gp::Resolution()) throw Refusal(face);
      // Both angles are in radians, about 6 degrees. An edge across the way is an end of the round
      // and gives no contact; one along it does; one at a slant is refused.
      if (ball->along.IsNormal(gp_Dir(tangent), 0.1)) break;  // a round runs around its end, and follows
      // Another one runs into it.
      if (!ball->along.IsParallel(gp_Dir(tangent), 0.1)) throw Refusal(face);
      const Sheet& side = _Changes.OldSheetOf(other);
      const gp_Pnt2d hint = _Changes.OldParameter(link, other, fraction);
      // The side is chosen at the old centre and kept during the search, so that the ball cannot
      // come to rest on the other side of the face.
      contacts.push_back({&side, hint, *ball, side.FootNear(ball->centre, hint).distance < 0 ? -1. : 1.});
    }
  }
  return contacts;
}

// Whether it leads from the middle of a round through another one around that middle, which changes along.
bool Resizing::IsWallEnd(int end, int face) {
  const Sheet& round = _Changes.OldSheetOf(face);
  return std::ranges::any_of(_Changes.graph.NeighboursOf(end), [&](int other) {
    return other != face && _All.contains(other) && _Changes.OldSheetOf(other).Type() == round.Type() &&
           IsSameAxis(*AxisOf(round), *AxisOf(_Changes.OldSheetOf(other))) &&
           BulgesOut(_Changes.graph.Face(other)) != BulgesOut(_Changes.graph.Face(face));
  });
}

// Beside the opening of a hollow solid a round has no other side any more: it ends where it touched that.
std::vector<int> Resizing::AppendLostSide(int face, std::vector<Contact>& contacts) {
  std::vector<int> ends;
  for (const auto [link, end] : _Changes.graph.Around(face)) {
    if (_Changes.IsNearlySmooth(link) || !IsWallEnd(end, face)) continue;
    const gp_Pnt place = _Changes.OldPoint(link, 0.5);
    const std::optional<Ball> ball = BallAt(_Changes.OldSheetOf(face), place, _Radius, _Growth);
    const gp_Pnt2d hint = _Changes.OldParameter(link, end, 0.5);
    // Only an end that runs through the centre of the ball cuts the round off where it touched its
    // side.
    if (!ball || std::abs(_Changes.OldSheetOf(end).FootNear(ball->centre, hint).distance) > TOUCHES) continue;
    // The plane that touches the old round at its last place stands in for the side. Its normal
    // leads away from the ball, so the centre has a negative distance, and `facing` is -1.
    const gp_Pln side(place, gp_Dir(gp_Vec(ball->centre, place)));
    contacts.push_back({&_LostSides.emplace_back(new Geom_Plane(side)), {0, 0}, *ball, -1});
    ends.push_back(end);
  }
  return ends;
}

// The end of the wall stays where both of its rounds end.
void Resizing::FollowWith(int end, int face, const Eigen::Vector2d& shift) {
  const Handle(Geom_Surface) next = Handle(Geom_Surface)::DownCast(_Changes.OldSheetOf(end).Surface()->Copy());
  const Sheet& round = _Changes.OldSheetOf(face);
  if (round.Type() == GeomAbs_Cylinder && _Changes.IsFlat(end)) {
    const gp_Ax3 frame = round.Adaptor().Cylinder().Position();
    next->Translate(gp_Vec(frame.XDirection()) * shift(0) + gp_Vec(frame.YDirection()) * shift(1));
  } else if (const auto ring = Handle(Geom_CylindricalSurface)::DownCast(next); !ring.IsNull()) {
    ring->SetRadius(ring->Radius() + shift(0));
  } else if (round.Type() == GeomAbs_Torus) {
    next->Translate(gp_Vec(round.Adaptor().Torus().Axis().Direction()) * shift(1));
  }
  const TopoDS_Face& own = _Changes.graph.Face(end);
  const auto known = std::ranges::find_if(_Ends, [&](const SurfaceChange& each) { return each.face.IsSame(own); });
  if (known == _Ends.end())
    _Ends.push_back({own, next, true});
  else if (std::abs(Sheet(known->surface).FootNear(next->Value(0, 0), {0, 0}).distance) > TOUCHES)
    throw Refusal(face);  // the wall would get thicker
}

// Shifted across its way until it touches both sides all along.
Handle(Geom_Surface) Resizing::SurfaceFor(int face) {
  std::vector<Contact> contacts = ContactsOf(face);
  const std::vector<int> ends = AppendLostSide(face, contacts);
  const auto haveOneSide = [&] {
    return std::ranges::all_of(contacts, [&](const Contact& at) { return at.side == contacts.front().side; });
  };
  // A ball that touches a single side could slide along it freely, so the other pieces on the same
  // surface are asked for their contacts, too.
  if (haveOneSide())  // a notch may have parted it
    for (const int piece : _Own)
      if (piece != face && OnSameSurface(_Changes.graph.Face(piece), _Changes.graph.Face(face)))
        std::ranges::copy(ContactsOf(piece), std::back_inserter(contacts));
  if (haveOneSide()) throw Refusal(face);  // nothing would hold it on its other side
  const Eigen::Index count = static_cast<Eigen::Index>(contacts.size());
  Eigen::Vector2d shift(0, 0);
  Eigen::MatrixX2d slopes(count, 2);
  Eigen::VectorXd gaps(count);
  // Fills `gaps` and `slopes` for the present shift, and gives the largest gap. A gap is negative
  // where the ball reaches into the side; its slopes tell how it changes with each part of the
  // shift.
  const auto measure = [&] {
    for (Eigen::Index i = 0; i < count; i++) {
      const Contact& at = contacts[static_cast<size_t>(i)];
      const Sheet::Foot foot = at.side->FootNear(at.ball.Shifted(shift), at.hint);
      gaps(i) = at.facing * foot.distance - at.ball.radius;
      for (const int way : {0, 1}) slopes(i, way) = at.facing * foot.normal.Dot(at.ball.across[way]);
    }
    return count > 0 ? gaps.cwiseAbs().maxCoeff() : 1;
  };
  // Newton's method, with least squares as there may be more contacts than the two unknowns. A
  // cylinder that grows from 2 to 3 between planes square to its two directions has gaps of 2 - 3
  // = -1, and a shift of (1, 1) closes both in one step. Curved sides take several. The measuring
  // in the condition has to come before solving, which uses its numbers.
  for (int step = 0; step < 10 && measure() > TOUCHES / 100 && count > 0; step++)
    shift -= slopes.colPivHouseholderQr().solve(gaps);
  // The search aims for a hundredth of this. What is still off here has no shift that suits all
  // contacts, or did not settle in ten steps.
  if (measure() > TOUCHES) throw Refusal(face);
  const Handle(Geom_Surface) next = Resized(_Changes.OldSheetOf(face), shift, _Radius, _Growth);
  if (next.IsNull()) throw Refusal(face);
  for (const int end : ends) FollowWith(end, face, shift);
  return next;
}

// The rounds that run around the ends of a cone get as much wider as that.
void Resizing::AppendRings(int face, const Sheet& next, std::vector<SurfaceChange>& changes) {
  const gp_Ax1 axis = _Changes.OldSheetOf(face).Adaptor().Cone().Axis();
  for (const auto [link, other] : _Changes.graph.Around(face)) {
    if (other < 0 || _Changes.OldSheetOf(other).Type() != GeomAbs_Torus) continue;
    const gp_Torus ring = _Changes.OldSheetOf(other).Adaptor().Torus();
    if (!IsSameAxis(axis, ring.Axis())) continue;
    const double wider = ring.MajorRadius() + _Growth;
    if (wider < TOUCHES) throw Refusal(other);
    // The ring goes sideways with the cone, by the way between the old and the new location, and
    // keeps its minor radius.
    const gp_Ax3 frame = ring.Position().Translated(axis.Location(), next.Adaptor().Cone().Location());
    const Handle(Geom_Surface) surface = new Geom_ToroidalSurface(frame, wider, ring.MinorRadius());
    changes.push_back({_Changes.graph.Face(other), surface, true});
  }
}

// A smaller bevel leaves more of its two sides. Where an opening has cut one of them off along it, none of the faces
// there holds it any more, and it would run on beyond that side, as a lip over the opening.
void RefuseLips(const TopoDS_Shape& solid, const std::vector<BevelToKeep>& bevels, const BRepTools_History& steps) {
  const FaceGraph graph(solid);
  const auto passes = [&](const TopoDS_Face& strip, const TopoDS_Face& side) {
    const Sheet surface(BRep_Tool::Surface(side));
    const auto heightOf = [&](const gp_Pnt& point) { return surface.FootOf(point, InnerParameter(side)).distance; };
    const double inside = heightOf(InnerPoint(strip));
    for (const TopoDS_Face& now : ImagesOf(std::vector{strip}, steps))
      for (const TopoDS_Vertex& corner : EachVertex(now))
        if (heightOf(BRep_Tool::Pnt(corner)) * inside < -TOUCHES * std::abs(inside)) return true;
    return false;
  };
  for (const BevelToKeep& bevel : bevels) {
    // Growths are factors: from 1 on, neither side of the bevel gets narrower, and it uncovers
    // nothing.
    if (bevel.growth[0] >= 1 && bevel.growth[1] >= 1) continue;
    for (const TopoDS_Face& strip : bevel.faces)
      for (const int other : graph.NeighboursOf(graph.FindFace(strip))) {
        const TopoDS_Face& side = graph.Face(other);
        const bool isSide = HasCell(bevel.sides[0], side) || HasCell(bevel.sides[1], side);
        if (isSide && FootOnSimple(Sheet(BRep_Tool::Surface(side)).Adaptor(), InnerPoint(strip)) && passes(strip, side))
          throw KernelFailure("The bevel would stand out over an opening.", {strip});
      }
  }
}

}  // namespace

std::vector<SurfaceChange> ResizedSurfaces(const TopoDS_Shape& solid, const std::vector<RoundToResize>& rounds) {
  std::vector<SurfaceChange> changes;
  // Shared by all rounds and added once at the end, so that a face between two of them is not
  // changed twice.
  std::vector<SurfaceChange> ends;
  for (const RoundToResize& round : rounds) Resizing(solid, round, rounds, ends).AppendTo(changes);
  changes.insert(changes.end(), ends.begin(), ends.end());
  return changes;
}

KernelResult ResizeRibbons(const TopoDS_Shape& solid, const std::vector<RoundToResize>& rounds,
                           const std::vector<BevelToKeep>& bevels) {
  const std::vector<SurfaceChange> changes = ResizedSurfaces(solid, rounds);
  const KernelResult result = ReplaceSurfaces(solid, changes, false, true, bevels);
  // Comes before the check for soundness, as its failure names the strip that is to blame.
  RefuseLips(solid, bevels, *result.history);
  if (!ChangeIsSound(solid, result.shape)) throw KernelFailure("The rounds leave no sound solid with this size.");
  return result;
}

}  // namespace kernel
