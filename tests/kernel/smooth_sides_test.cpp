// Flat sides that run on smoothly into something round. A moved one takes that along, so that the solid is what it
// would be if it were drawn with the new measure.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepTools_Modifier.hxx>
#include <BRepTools_NurbsConvertModification.hxx>
#include <BRepTools_TrsfModification.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomConvert.hxx>
#include <GeomFill.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <numbers>

#include "BlendKernel.h"
#include "ChamferFeaturesKernel.h"
#include "CompanionsKernel.h"
#include "DriftKernel.h"
#include "FaceRange.h"
#include "FeaturesKernel.h"
#include "KernelSolids.h"
#include "MappedFormsKernel.h"
#include "PatchKernel.h"
#include "PatchNet.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"

using namespace kernel_test;

namespace {

constexpr double Shallow = 2.75 * std::numbers::pi / 180;

// The outline has to be closed and flat, as it is filled with a single face before it is drawn up
// along Z.
TopoDS_Shape Prism(BRepBuilderAPI_MakeWire& outline, double height) {
  return ToNormalForm(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, height)))
      .shape;
}

// A plate whose long side bends at x = 60, with a round of 300 there. `out` is how far the first part stands out.
TopoDS_Shape BentPlate(double out, double height = 10, double start = 0) {
  // The round touches both sides at 300 * tan(1.375 degrees), about 7.2, from the corner. The
  // slope stays where it is, so a side that stands out by 0.3 meets it 0.3 / tan(2.75 degrees),
  // about 6.25, further on: the corner goes from x = 60 to 66.25.
  const double reach = 300 * std::tan(Shallow / 2), bend = 60 + out / std::tan(Shallow);
  // This doesn't depend on `out`: the second part of the side and the far end keep their places,
  // whatever the first part does.
  const gp_Pnt end(60 + 60 * std::cos(Shallow), -60 * std::sin(Shallow), 0);
  const gp_Pnt corners[] = {{start, -out, 0},
                            {bend - reach, -out, 0},
                            {bend + reach * std::cos(Shallow), -out - reach * std::sin(Shallow), 0},
                            end,
                            {end.X(), 20, 0},
                            {start, 20, 0}};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(corners[0], corners[1]));
  // Only the arc joins corners 1 and 2, which is why the loop below starts at 2. It leaves the
  // first side along +X and so runs on from it without a kink.
  outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(corners[1], gp_Vec(1, 0, 0), corners[2]).Value()));
  for (int i = 2; i < 6; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[(i + 1) % 6]));
  return Prism(outline, height);
}

// A plate around a bore whose bevel runs into it with a round. A rib with rounds beside it runs through all of that.
TopoDS_Shape BoreWithRib(double top) {
  constexpr double Bore = 12, Round = 2, Slope = std::numbers::pi / 4;
  const double start = top - Round;
  // A point of the round in the XZ plane. Its centre is at radius 14, level with `start`. Turn 0
  // lies on the wall of the bore at radius 12, where the round is upright, and a turn of 45
  // degrees is where the bevel takes over.
  const auto onRound = [&](double turn) {
    return gp_Pnt(Bore + Round * (1 - std::cos(turn)), 0, start + Round * std::sin(turn));
  };
  // The bevel leads on at 45 degrees to 1.41 above the top, and the outline begins 1 below the
  // bottom. So the tool passes through both faces of the plate and doesn't end level with either.
  const gp_Pnt end = onRound(Slope), beyond = end.Translated({Round, 0, Round});
  const gp_Pnt corners[] = {end, beyond, {0, 0, beyond.Z()}, {0, 0, -1}, {Bore, 0, -1}, onRound(0)};
  BRepBuilderAPI_MakeWire outline(
      BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(onRound(0), onRound(Slope / 2), end).Value()));
  for (int i = 0; i < 5; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  // Turned around Z, the outline becomes the body that is taken away: the bore, its round and its
  // bevel in one.
  const TopoDS_Shape hollow =
      BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Ax1(gp::Origin(), gp::DZ())).Shape();
  const TopoDS_Shape plate = BRepPrimAPI_MakeBox(gp_Pnt(-30, -30, 0), gp_Pnt(30, 30, top)).Shape();
  const TopoDS_Shape rib = BRepPrimAPI_MakeBox(gp_Pnt(4, -6, 0), gp_Pnt(14, 6, top)).Shape();
  // The rib is added after the hollow is cut, or the cut would take it away as well.
  const TopoDS_Shape both = BRepAlgoAPI_Fuse(BRepAlgoAPI_Cut(plate, hollow), rib);
  BRepFilletAPI_MakeFillet rounds(both);
  // The sides of the rib at y = 6 and -6 meet the bore of radius 12 at x = sqrt(144 - 36), about
  // 10.39. The edges are picked at half the height of the straight wall, well below the round.
  for (const double side : {6., -6.}) rounds.Add(1, EdgeAt(both, {std::sqrt(Bore * Bore - 6 * 6), side, start / 2}));
  return ToNormalForm(rounds.Shape()).shape;
}

// The stroke of a letter: a half round at its end, drawn as two curves. Its upper side leans.
TopoDS_Shape Stroke(double radius, double lean) {
  // Takes places on a unit circle around the origin to the real one, whose centre is at height
  // `radius`. The lower side therefore lies at y = 0 for every radius, and a larger stroke grows
  // upwards.
  const auto at = [&](double x, double y) { return gp_Pnt(radius * x, radius * (1 + y), 0); };
  BRepBuilderAPI_MakeWire outline;
  // Each curve leads from the end of one side to the leftmost point, where the two meet upright.
  // The lower side is level, so only the upper one uses the lean.
  for (const int side : {-1, 1}) {
    const double angle = side > 0 ? lean : 0, x = std::sin(angle), y = std::cos(angle);
    // The usual length for a cubic that stands in for an arc: 4/3 of the tangent of a quarter of
    // its angle. For a quarter circle that is about 0.552. The result is very near to an arc but
    // not exactly one.
    const double reach = 4. / 3 * std::tan((std::numbers::pi / 2 + angle) / 4);  // of the poles along the tangents
    TColgp_Array1OfPnt poles(1, 4);
    poles(1) = at(x, side * y), poles(2) = at(x - reach * y, side * (y + reach * x));
    poles(3) = at(-1, side * reach), poles(4) = at(-1, 0);
    outline.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  }
  const gp_Pnt top = at(std::sin(lean), std::cos(lean));
  // A positive lean lets the upper side fall towards x = 9 and a negative one lets it rise, so
  // that the stroke spreads out. The last corner is the origin, where the first curve began, and
  // that closes the outline.
  const gp_Pnt corners[] = {top, {9, top.Y() - (9 - top.X()) * std::tan(lean), 0}, {9, 0, 0}, {0, 0, 0}};
  for (int i = 0; i < 3; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  return Prism(outline, 1);
}

// Moves the face at `side` along its outward normal, so a positive `by` adds material. On the wall
// of a hole that normal points into the hole: there a positive value narrows it and a negative one
// widens it.
KernelResult MovedOut(const TopoDS_Shape& solid, const gp_Pnt& side, double by, bool onlyOrderly = false) {
  const TopoDS_Face face = FaceAt(solid, side);
  gp_Trsf motion;
  motion.SetTranslation(gp_Vec(OutwardNormal(face, side)) * by);
  return MoveFaces(solid, {face}, motion, onlyOrderly);
}

// Puts another surface with the same parameters below the borders of a face.
class OtherSurface : public BRepTools_TrsfModification {
 public:
  // The base class gets a transformation that does nothing, so what it hands on stays in place.
  OtherSurface(const TopoDS_Face& face, const Handle(Geom_Surface) & surface)
      : BRepTools_TrsfModification(gp_Trsf()), _Face(face), _Surface(surface) {}
  Standard_Boolean NewSurface(const TopoDS_Face& face, Handle(Geom_Surface) & surface, TopLoc_Location& location,
                              Standard_Real& tolerance, Standard_Boolean& turnsWires,
                              Standard_Boolean& turnsFace) override {
    // The base class fills in the location, the tolerance and the two flags first. Only the
    // surface is then exchanged, so the new one has to be given in the same local coordinates as
    // the old.
    BRepTools_TrsfModification::NewSurface(face, surface, location, tolerance, turnsWires, turnsFace);
    // IsSame leaves the orientation out, so the face is also found where the shape holds it
    // reversed.
    if (face.IsSame(_Face)) surface = _Surface;
    return true;
  }

 private:
  const TopoDS_Face _Face;
  const Handle(Geom_Surface) _Surface;
};

// Stores rounds of that radius and cones as splines, as other systems do, and leaves all else alone.
class RoundsAsSplines : public BRepTools_NurbsConvertModification {
 public:
  explicit RoundsAsSplines(double radius) : _Radius(radius) {}
  // Returning false tells the modifier to keep the surface as it is. Only the surfaces are chosen
  // here; what becomes of the curves of the edges is left to the base class.
  Standard_Boolean NewSurface(const TopoDS_Face& face, Handle(Geom_Surface) & surface, TopLoc_Location& location,
                              Standard_Real& tolerance, Standard_Boolean& turnsWires,
                              Standard_Boolean& turnsFace) override {
    const BRepAdaptor_Surface form(face);
    // A cylinder of another radius, such as a bore, stays a cylinder. The radius given therefore
    // has to be that of the rounds in the solid at hand.
    const bool isRound = form.GetType() == GeomAbs_Cylinder && std::abs(form.Cylinder().Radius() - _Radius) < 1e-6;
    return (isRound || form.GetType() == GeomAbs_Cone) &&
           BRepTools_NurbsConvertModification::NewSurface(face, surface, location, tolerance, turnsWires, turnsFace);
  }

 private:
  double _Radius;
};

// The round at the edge of a side runs into a bore below it, which it meets at less than a degree.
TEST(SmoothSides, ARoundRollsAlongTheBoreBelowIt) {
  // The axes are 1 + 5.5 - 0.0001 = 6.4999 apart. At 6.5 the circles would just touch; now they
  // cross at about 0.9 degrees.
  constexpr double Radius = 1, Bore = 5.5, Misfit = 1e-4, Low = -15;
  const gp_Pnt axis(6, 0, -3);
  const auto make = [&](double by) {
    const double apart = Radius + Bore - Misfit, up = by - Radius - axis.Z();
    // The ball touches the top, so its centre is 1 below it, and the distance to the bore's axis
    // gives the rest. For `by` = 0 it is 2 above the axis and sqrt(6.4999^2 - 2^2), about 6.18, to
    // its left, at x = -0.18.
    const gp_Pnt centre(axis.X() - std::sqrt(apart * apart - up * up), 0, by - Radius);
    const gp_Dir across(gp_Vec(centre, axis)), aside = across.Crossed(gp::DY());
    // Where two circles cross: go this far from the centre towards the axis, then off to one side
    // at a right angle. With `by` = 0 that is about 0.99992 along and 0.013 aside.
    const double along = (apart * apart + Radius * Radius - Bore * Bore) / (2 * apart);
    const gp_Vec off = gp_Vec(aside) * std::sqrt(Radius * Radius - along * along);
    // There are two crossings, one above the other. The upper one is taken, as the section comes
    // down from the top and goes over into the bore there.
    const gp_Pnt meets = centre.Translated(gp_Vec(across) * along + off * (off.Z() > 0 ? 1 : -1));
    const auto onRound = [&](double x, double z) { return centre.Translated(gp_Vec(gp_Dir(x, 0, z)) * Radius); };
    const gp_Pnt top = onRound(0, 1), end(axis.X() - Bore, 0, axis.Z());
    // The sum of two unit directions points halfway between them, which gives a point in the
    // middle of the arc. The round gets its middle in the same way below. That works as long as
    // the two aren't opposite.
    const gp_Vec between = gp_Vec(gp_Dir(gp_Vec(axis, meets))) + gp_Vec(gp_Dir(gp_Vec(axis, end)));
    const gp_Pnt middle = axis.Translated(gp_Vec(gp_Dir(between)) * Bore);
    const gp_Vec half = gp_Vec(gp_Dir(gp_Vec(centre, top))) + gp_Vec(gp_Dir(gp_Vec(centre, meets)));
    BRepBuilderAPI_MakeWire section;
    section.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(-20, 0, by), top));
    section.Add(BRepBuilderAPI_MakeEdge(
        GC_MakeArcOfCircle(top, centre.Translated(gp_Vec(gp_Dir(half)) * Radius), meets).Value()));
    section.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(meets, middle, end).Value()));
    // The bore ends at the height of its axis, where it is upright, so the straight wall below
    // runs on from it smoothly.
    const gp_Pnt corners[] = {end, {end.X(), 0, Low}, {-20, 0, Low}, {-20, 0, by}};
    for (int i = 1; i < 4; i++) section.Add(BRepBuilderAPI_MakeEdge(corners[i - 1], corners[i]));
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(section.Wire()).Face(), gp_Vec(0, 20, 0)).Shape();
  };
  const TopoDS_Shape before = make(0);
  for (const double by : {0.2, -0.2}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(0, 0, by));
    const TopoDS_Shape moved = MoveFaces(before, {FaceAt(before, -10, 10, 0)}, way, true).shape;
    // The yardstick is the section drawn anew at the other height. The number of faces has to
    // stay, too: neither the round nor the bore may vanish or fall apart.
    EXPECT_TRUE(IsSolid(moved, Volume(make(by)), FaceCount(before), 0.05)) << by;
  }
}

}  // namespace

// Around a corner tighter than the ball that rounds its rim, the tube reaches over its axis.
TEST(Tubes, HaveOneMiddleSeenFromInsideAndFromTheirWall) {
  // The radius of the tube, 1.1, is larger than that of the ring, 0.8, so the tube crosses the
  // axis of the ring.
  const Sheet sheet(new Geom_ToroidalSurface(gp_Ax3(), 0.8, 1.1));
  const gp_Pnt middle(0.8, 0, 0);
  // The middle itself, then the outermost point, the top, and one beyond the axis: at x = -0.2 it
  // is 1 away from the middle, and 1 + 0.21 = 1.1^2 puts it on the wall.
  for (const gp_Pnt& from : {middle, gp_Pnt(1.9, 0, 0), gp_Pnt(0.8, 0, 1.1), gp_Pnt(-0.2, 0, std::sqrt(0.21))})
    EXPECT_LT(TubeAt(sheet, from).centre.Distance(middle), 1e-9) << from.X();
}

TEST(Patches, LieOnTheirRingInWhateverTurnTheirFaceBegins) {
  const Handle(Geom_Surface) ring = new Geom_ToroidalSurface(gp_Ax3(), 5, 1);
  for (const int turn : {0, 1, -1}) {
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(ring, 1, 3, 0.5, 1.5, 1e-7).Face();
    for (const TopoDS_Shape& edge : CellsOf(face, TopAbs_EDGE)) {
      double first = 0, last = 0;
      // This shifts the curves that the face itself holds, not copies. A full turn leads to the
      // same points of the ring, but the parameters of the face now begin at about 7.28 or -5.28
      // instead of 1. Each round of the loop makes a new face, so shifts don't add up.
      BRep_Tool::CurveOnSurface(TopoDS::Edge(edge), face, first, last)->Translate({2 * std::numbers::pi * turn, 0});
    }
    FaceChanges changes(face);
    const gp_Pnt2d at = FaceRange(face).At(0.3, 0.6);
    // The old surface of the net is asked at the parameters of the face as they are after the
    // shift, and has to give the point of the ring there.
    EXPECT_LT(PatchNet(changes, 0, 1).Old()->Value(at.X(), at.Y()).Distance(ring->Value(at.X(), at.Y())), 1e-5) << turn;
  }
}

TEST(SmoothSides, AShallowRoundSlidesFarAlongThem) {
  // The round travels about 21 times as far as the side, as 1 / tan(2.75 degrees) is 20.8: for 0.3
  // that is 6.25. The faces are six around the outline, a top and a bottom.
  for (const double by : {0.3, -0.3})
    EXPECT_TRUE(IsSolid(MovedOut(BentPlate(0), {20, 0, 5}, by).shape, Volume(BentPlate(by)), 8, 1e-3));
}

TEST(SmoothSides, RoundEndsDrawnAsCurvesGrowWithTheStroke) {
  const TopoDS_Shape plate = BRepPrimAPI_MakeBox(gp_Pnt(-9, -9, 0), gp_Pnt(20, 9, 1)).Solid();
  for (const double lean : {0., 0.05, -0.2}) {
    // The plate is as thick as the stroke, so this is a slot right through it. Its five walls and
    // the six sides of the plate make the 11 faces below.
    const TopoDS_Shape stroke = Stroke(1, lean), slotted = ToNormalForm(BRepAlgoAPI_Cut(plate, stroke)).shape;
    const gp_Pnt side(5, 2 - 4 * std::tan(lean), 0.5);
    for (const double by : {0.1, -0.1, 1.}) {
      // The round touches both sides, and its centre stays above the origin. The upper side is
      // radius * (1 + cos(lean)) from there, measured along its normal, so the radius grows by the
      // way divided by that factor. Without a lean, 0.1 makes it 1.05 and 1 makes it 1.5.
      const double volume = Volume(Stroke(1 + by / (1 + std::cos(lean)), lean));
      EXPECT_TRUE(IsSolid(MovedOut(stroke, side, by).shape, volume, 7)) << lean << " " << by;
      // The same wall seen from the other side: its normal points into the slot, so the sign is
      // turned to make the slot wider.
      EXPECT_TRUE(IsSolid(MovedOut(slotted, side, -by).shape, Volume(plate) - volume, 11)) << lean << " " << by;
    }
  }
}

// The end of a strap that was drawn by eye: its sides run into it at an angle, and would lose it.
TEST(SmoothSides, ARoundEndThatTheyMissALittleGetsWider) {
  constexpr double KINK = 4 * std::numbers::pi / 180;
  const auto strap = [](double to) {
    // The centre is at x = 40, halfway between the sides, and the arc goes a little beyond a half
    // circle. For a strap 10 wide the radius is 5 / cos(4 degrees), about 5.012, and the arc
    // starts at x = 39.65, where it is 4 degrees off the side.
    const double radius = (to + 5) / 2 / std::cos(KINK), middle = (to - 5) / 2;
    const double end = 40 - radius * std::sin(KINK);
    const auto at = [](double x, double y) { return gp_Pnt(x, y, 0); };
    BRepBuilderAPI_MakeWire outline(
        BRepBuilderAPI_MakeEdge(at(0, to), at(0, -5)), BRepBuilderAPI_MakeEdge(at(0, -5), at(end, -5)),
        BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(at(end, -5), at(40 + radius, middle), at(end, to)).Value()),
        BRepBuilderAPI_MakeEdge(at(end, to), at(0, to)));
    return ToNormalForm(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 0, 3))).shape;
  };
  const TopoDS_Shape solid = strap(5);
  // The wanted strap has the same kink and the same x for its centre. Only its width grows, for 3
  // from 10 to 13, and the radius in the same proportion.
  for (const double by : {0.5, 3.}) {
    gp_Trsf out;
    out.SetTranslation(gp_Vec(0, by, 0));
    const TopoDS_Shape wider = MoveFaces(solid, {FaceAt(solid, 20, 5, 1.5)}, out, true).shape;
    EXPECT_TRUE(IsSolid(wider, Volume(strap(5 + by)), FaceCount(solid), 1e-3)) << by;
  }
}

// Between sides that spread out, they are fillets: those keep their radius.
TEST(SmoothSides, RoundCornersDrawnAsCurvesSlideAlongTheOtherSide) {
  for (const double lean : {-0.6, -1.2})
    for (const double by : {0.1, -0.1}) {
      // How far the crossing of the two sides moves along the lower one, and the round with it.
      // For a lean of -0.6 and a way of 0.1 that is 0.1 / sin(0.6), about 0.177 to the left.
      const double shift = by / std::sin(-lean), slope = std::tan(-lean);
      const double height = 1 + std::cos(lean) + (9 - std::sin(lean)) * slope;  // where the stroke is cut off
      // The round and both sides slide on by `shift`, but the cut at x = 9 stays. So the gain is a
      // strip at that end, `shift` wide, whose height rises from `height` by `shift` * `slope`.
      // The stroke is 1 thick, so area and volume are the same number.
      const double volume = Volume(Stroke(1, lean)) + shift * (height + shift * slope / 2);
      const gp_Pnt side(5, height - 4 * slope, 0.5);
      EXPECT_TRUE(IsSolid(MovedOut(Stroke(1, lean), side, by).shape, volume, 7)) << lean << " " << by;
    }
}

// From the collar to the shoulder opposite: the only radius that fits between them.
TEST(SmoothSides, HalfRoundUndercutsGetWiderWithTheirCollar) {
  const auto shaft = [](double collar) {
    constexpr double Shoulder = 4.5;
    // The undercut is a half circle over the gap. With the collar at 3 its radius is 0.75, and it
    // reaches in to x = 4.25. At 3.2 the radius is 0.65.
    const gp_Pnt start(5, 0, collar), end(5, 0, Shoulder),
        deepest(5 - (Shoulder - collar) / 2, 0, (Shoulder + collar) / 2);
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(start, deepest, end).Value()));
    const gp_Pnt corners[] = {end,          {6, 0, Shoulder}, {6, 0, 10},     {0, 0, 10},
                              gp::Origin(), {9, 0, 0},        {9, 0, collar}, start};
    // The outline runs from the shoulder up the shaft, back along the axis, around the collar and
    // to the start of the arc. Its edge on the axis sweeps no face.
    for (int i = 0; i < 7; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
    const gp_Ax1 axis(gp::Origin(), gp::DZ());
    return ToSolid(BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), axis).Shape()).shape;
  };
  for (const double way : {0.2, -0.2})
    EXPECT_NEAR(Volume(MovedOut(shaft(3), {7, 0, 3}, way).shape), Volume(shaft(3 + way)), 1e-4) << way;
}

// As files draw them: at a degree from the slope, or in two pieces that meet at a degree.
TEST(SmoothSides, RoundsDrawnAsCurvesSlideAlongASlopeThatTheyHardlyMiss) {
  constexpr double Turn = std::numbers::pi / 3, Short = std::numbers::pi / 180, Reach = 4, Length = 40;
  const auto along = [](double turn) { return gp_Vec(std::cos(turn), std::sin(turn), 0); };
  // For two sides that turn by 60 degrees and are touched 4 from their corner, the radius is 4 /
  // tan(30 degrees), about 6.93. The arc then passes the corner at 8 - 6.93 = 1.07, along the line
  // that halves the angle between the sides.
  const double radius = Reach / std::tan(Turn / 2), depth = radius / std::cos(Turn / 2) - radius;
  const gp_Pnt corner(Length, 0, 0), start(Length - Reach, 0, 0);
  const gp_Pnt middle = corner.Translated(along((Turn + std::numbers::pi) / 2) * depth);
  const gp_Pnt end = corner.Translated(along(Turn) * Reach), top = corner.Translated(along(Turn) * 20);
  // The inner poles lie on the tangents at both ends, so the two angles decide how the curve
  // leaves and arrives, and `reach` only how full it is.
  const auto curve = [&](const gp_Pnt& from, double turn, const gp_Pnt& to, double endTurn, double reach) {
    TColgp_Array1OfPnt poles(1, 4);
    poles(1) = from, poles(2) = from.Translated(along(turn) * reach);
    poles(3) = to.Translated(along(endTurn) * -reach), poles(4) = to;
    return BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge();
  };
  // It arrives at 59 degrees, while the slope stands at 60.
  const std::vector<TopoDS_Edge> whole = {curve(start, 0, end, Turn - Short, 2)};
  // The first piece arrives at 29.5 degrees and the second leaves at 30.5. At the side and at the
  // slope they fit exactly.
  const std::vector<TopoDS_Edge> pieces = {curve(start, 0, middle, (Turn - Short) / 2, 1.2),
                                           curve(middle, (Turn + Short) / 2, end, Turn, 1.2)};
  for (const auto& [round, way] : {std::pair(whole, 1.), {pieces, 1.}, {pieces, 0.1}, {pieces, -0.1}}) {
    BRepBuilderAPI_MakeWire outline;
    for (const TopoDS_Edge& piece : round) outline.Add(piece);
    const gp_Pnt corners[] = {end, top, {0, top.Y(), 0}, {0, 0, 0}, start};
    for (int i = 0; i < 4; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
    const TopoDS_Shape plate = Prism(outline, 10);
    const TopoDS_Shape moved = MovedOut(plate, {20, 0, 5}, way).shape;
    // The round only slides, so the gain is the strip below the old side. Its length shrinks along
    // the slope from 40 to 40 - way / tan(60 degrees); the mean of both counts. For a way of 1
    // that is 10 * 39.71, about 397.
    EXPECT_NEAR(Volume(moved) - Volume(plate), 10 * way * (Length - way / std::tan(Turn) / 2), 1e-3)
        << round.size() << " " << way;
  }
}

// Past corners on its way, with arcs as borders that end up wholly beyond their old places.
TEST(SmoothSides, AShallowRoundSlidesPastCorners) {
  // The outline of what is cut away from above. It leaves a plate 9 high as far as x = 53, 8 high
  // between 55 and 58, and 5 high from 64 on. All four of these corners lie within the round,
  // which at first reaches from 52.8 to 67.2.
  const gp_Pnt corners[] = {{-1, -30, 9}, {53, -30, 9},  {55, -30, 8},   {58, -30, 8},
                            {64, -30, 5}, {200, -30, 5}, {200, -30, 30}, {-1, -30, 30}};
  BRepBuilderAPI_MakePolygon profile;
  for (const gp_Pnt& corner : corners) profile.Add(corner);
  profile.Close();
  const TopoDS_Shape space = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(profile.Wire()).Face(), gp_Vec(0, 80, 0));
  const auto stepped = [&](double out) {
    const TopoDS_Shape sharp = ToNormalForm(BRepAlgoAPI_Cut(BentPlate(out), space).Shape()).shape;
    return Fillet(sharp, {{{EdgeAt(sharp, 64, 10, 5)}, 8}}).shape;  // where the side may leave its whole arc behind
  };
  // For 0.3 the round starts at about x = 59, beyond the corners at 53, 55 and 58. For -0.45 it
  // ends at about 57.8, before those at 58 and 64.
  for (const double by : {0.15, 0.3, -0.15, -0.3, -0.45}) {
    SCOPED_TRACE(by);
    EXPECT_TRUE(IsSolid(MovedOut(stepped(0), {20, 0, 3}, by).shape, Volume(stepped(by)), 13, 1e-3));
  }
}

// Where it would slide off its side, it leads from the one to the other as a free form.
TEST(SmoothSides, AShallowRoundWithoutRoomBecomesATransition) {
  // The plate starts at x = 48 and its round at 52.8, so there is less than 5 of flat side. Moving
  // in by 0.3 would take the round back by 6.25, beyond the end of the plate.
  const TopoDS_Shape plate = BentPlate(0, 10, 48);
  constexpr double Flat = 60 - 48, By = -0.3;
  // The volume is only an estimate, as if the side moved evenly as far as the bend: 10 * -0.3 * 12
  // = -36. The free form differs from that, hence the wide margin of 3.
  EXPECT_TRUE(IsSolid(MovedOut(plate, {50, 0, 5}, By, true).shape, Volume(plate) + 10 * By * Flat, 8, 3));
}

TEST(SmoothSides, AFreeFormBetweenThemIsShapedAnew) {
  // The last two begin a little off the flat side: the second pole rises 0.25 over a length of 10.
  // The first two touch it exactly.
  for (const auto& [rise, start] : {std::pair{6., 0.}, {-6., 0.}, {2., 0.25}, {-2., -0.25}}) {  // at 1.4 degrees
    TColgp_Array1OfPnt poles(1, 4);
    poles(1) = {30, 0, 0}, poles(2) = {40, start, 0}, poles(3) = {50, rise, 0}, poles(4) = {60, rise, 0};
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(30, 0, 0)));
    outline.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    const gp_Pnt corners[] = {{60, rise, 0}, {90, rise, 0}, {90, 20, 0}, {0, 20, 0}, {0, 0, 0}};
    for (int i = 0; i < 4; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
    const TopoDS_Shape plate = Prism(outline, 10);
    // The flat side is 30 long and moves by the full way. The free form, 30 long as well, moves
    // fully at one end and not at all at the other, which counts as 15. For 0.5 that makes 10 *
    // 0.5 * 45 = 225, give or take 3.
    for (const double by : {0.5, -0.5})
      EXPECT_TRUE(IsSolid(MovedOut(plate, {15, 0, 5}, by).shape, Volume(plate) + 10 * by * (30 + 15), 8, 3));
  }
}

// A lever ends round, in a wheel with a rounded rim. All that turns there gets wider together.
TEST(SmoothSides, ARoundEndGetsWiderWithItsProfile) {
  const auto lever = [](double out) {
    // One side of the arm moves and the other stays at 7.5, so the middle shifts by half the way
    // and the radius grows by half. For 0.4 the wheel has a radius of 7.7 around y = -0.2 and
    // still touches both sides.
    const gp_Pnt foot(40, -out / 2, -2);
    const TopoDS_Shape wheel = Cylinder(foot, 7.5 + out / 2, 22);
    const double rim = foot.X() + 7.5 + out / 2;
    // The rim is rounded before the arm is joined, at z = 20, far above the arm, which is only 8
    // high.
    const TopoDS_Shape rounded = Fillet(wheel, {{{EdgeAt(wheel, rim, foot.Y(), 20)}, 2}}).shape;
    const TopoDS_Shape arm = BRepPrimAPI_MakeBox(gp_Pnt(0, -7.5 - out, 0), gp_Pnt(40, 7.5, 8)).Solid();
    return ToNormalForm(BRepAlgoAPI_Fuse(arm, rounded).Shape()).shape;
  };
  const TopoDS_Shape before = lever(0);
  for (const double by : {0.4, -0.4})
    EXPECT_TRUE(IsSolid(MovedOut(before, {20, -7.5, 4}, by).shape, Volume(lever(by)), FaceCount(before), 1e-3));
}

// Its edge would bend so little that nothing could round it.
TEST(SmoothSides, AShallowRoundIsNoFillet) {
  EXPECT_TRUE(RecogniseFillets(BentPlate(0)).ribbons.empty());
}

// However far: the rounds below are as straight, though they are splines.
TEST(SmoothSides, PatchesSlideFarAlongStraightSplines) {
  const TopoDS_Shape arm = ArmOnBoss(10, 1);
  // The 1 has to match the radius the arm was made with, or its rounds would stay cylinders and
  // the test would prove nothing about splines.
  const TopoDS_Shape stored = BRepTools_Modifier(arm, new RoundsAsSplines(1)).ModifiedShape(arm);
  const TopoDS_Shape before = ToNormalForm(stored).shape;
  // The top goes from 10 down to 4 and up to 15.
  for (const double by : {-6., 5.})
    EXPECT_TRUE(
        IsSolid(MovedOut(before, {30, 0, 10}, by, true).shape, Volume(ArmOnBoss(10 + by, 1)), FaceCount(before), 1e-3));
}

TEST(SmoothSides, PatchesBetweenRoundsGoAlongAsTheyAre) {
  for (const double by : {0.5, -0.5, 3.}) {
    const TopoDS_Shape arm = ToNormalForm(ArmOnBoss(10, 1)).shape;
    const KernelResult moved = MovedOut(arm, {30, 0, 10}, by, true);
    EXPECT_TRUE(IsSolid(moved.shape, Volume(ArmOnBoss(10 + by, 1)), FaceCount(arm), 1e-3));
  }
}

TEST(SmoothSides, PatchesTakeTheBevelAndTheRoundBetweenThemAlong) {
  const TopoDS_Shape plate = BoreWithRib(10);
  // The round and the bevel are measured from the top, so they move as a whole and only the
  // straight bore below gets longer or shorter. The rib is level with the plate and has to rise
  // with it.
  for (const double by : {0.2, -0.2})
    EXPECT_TRUE(IsSolid(MovedOut(plate, {-25, -25, 10}, by).shape, Volume(BoreWithRib(10 + by)), FaceCount(plate)));
}

// The corner below a wall is rounded, and a bore runs through that with a round mouth, which is a free form.
TEST(SmoothSides, ABoreStaysWhereItsMouthIsShapedAnew) {
  const auto make = [](double wall) {
    // Seen along X, a floor 4 thick and 30 deep with an upright part 40 high, whose face at y =
    // `wall` is the one that moves.
    BRepBuilderAPI_MakePolygon outline({0, 0, 0}, {0, 30, 0}, {0, 30, 4}, {0, wall, 4});
    outline.Add({0, wall, 40}), outline.Add({0, 0, 40}), outline.Close();
    const TopoDS_Shape corner =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(60, 0, 0)).Shape();
    const TopoDS_Shape rounded = Fillet(corner, {{{EdgeAt(corner, 30, wall, 4)}, 11}}).shape;
    // The bore takes y from 10 to 16. The round, of radius 11, reaches from the wall at 8 to 19,
    // so the whole mouth lies on it and changes shape when the round moves.
    const TopoDS_Shape drilled = BRepAlgoAPI_Cut(rounded, Cylinder({30, 13, 2}, 3, 50));
    // At y = 16 the round is at a height of 15 - sqrt(121 - 9), about 4.42, which is where the rim
    // of the bore is picked.
    return Fillet(drilled, {{{EdgeAt(drilled, 30, 16, 4.4)}, 1}}).shape;
  };
  const TopoDS_Shape before = make(8);
  for (const double by : {0.2, -0.2})
    EXPECT_TRUE(IsSolid(MovedOut(before, {5, 8, 30}, by, true).shape, Volume(make(8 + by)), FaceCount(before), 0.1));
}

// Some systems draw rounds along bent sides that are a little uneven between their borders. They keep their radius,
// too, and stay as they are otherwise.
TEST(SmoothSides, UnevenRoundsSlideAlongABentSide) {
  constexpr double Radius = 2, Uneven = 0.01;
  const auto outline = [](double z, double bow) {
    TColgp_Array1OfPnt poles(1, 4);
    poles(1) = {0, 0, z}, poles(2) = {15, 8 * bow, z}, poles(3) = {30, -4 * bow, z}, poles(4) = {45, 2, z};
    BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    const gp_Pnt corners[] = {{45, 2, z}, {45, 30, z}, {0, 30, z}, {0, 0, z}};
    for (int i = 0; i < 3; i++) border.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
    return border.Wire();
  };
  const auto make = [&](double height) {
    // A solid with straight lines between its sections. The side is wavy at the bottom and plainer
    // at z = 40, so it changes with the height.
    BRepOffsetAPI_ThruSections loft(true, true);
    loft.AddWire(outline(0, 1)), loft.AddWire(outline(40, 0));
    // The same loft is cut off at each height. So the side stays the same surface, and only its
    // edge with the top, and the round there, differ.
    const TopoDS_Shape below = BRepPrimAPI_MakeBox(gp_Pnt(-9, -9, 0), gp_Pnt(60, 60, height));
    const TopoDS_Shape solid = ToNormalForm(BRepAlgoAPI_Common(loft.Shape(), below).Shape()).shape;
    return Fillet(solid, {{{EdgeAt(solid, 22.5, 2, height)}, Radius}}).shape;
  };
  const TopoDS_Shape exact = make(20);
  // The point lies 0.6 below the top, on the round. `higher` keeps it there when the top has
  // moved.
  const auto onSide = [](const TopoDS_Shape& solid, double higher) { return FaceAt(solid, 22.5, 2, 19.4 + higher); };
  const TopoDS_Face round = onSide(exact, 0);
  const FaceRange range(round);
  const Handle(Geom_Surface) even = BRep_Tool::Surface(round);
  // A bump along Z that is 0.01 high in the middle of the face. As the sines are squared, both its
  // height and its slope are 0 at the borders, so the edges still lie on the surface and the
  // neighbours still meet it as before.
  const auto uneven = [&](double u, double v) {
    const double along = (u - range.u1) / (range.u2 - range.u1), across = (v - range.v1) / (range.v2 - range.v1);
    const double inside = std::sin(std::numbers::pi * along) * std::sin(std::numbers::pi * across);
    return gp_Vec(0, 0, Uneven * inside * inside);
  };
  const Handle(Geom_Surface) surface =
      ShiftedSurface(even, uneven, 1e-5, {range.u1, range.u2, range.v1, range.v2}, 100);
  const TopoDS_Shape before = BRepTools_Modifier(exact, new OtherSurface(round, surface)).ModifiedShape(exact);
  for (const double by : {0.3, -0.3}) {
    FaceChanges changes(before);
    const int top = changes.graph.FindFace(FaceAt(before, 20, 20, 20)), own = changes.graph.FindFace(onSide(before, 0));
    gp_Trsf up;
    up.SetTranslation(gp_Vec(0, 0, by));
    // The motion of the top has to be known before the round is shaped, since that is what the
    // round has to follow.
    TakeAlong(changes, {{top}, std::make_shared<const gp_Trsf>(up)});
    ASSERT_TRUE(ShapePatches(changes, {own}));
    const Handle(Geom_Surface) wanted = BRep_Tool::Surface(onSide(make(20 + by), by));
    for (const double along : {0.1, 0.3, 0.5, 0.7, 0.9}) {
      const double u = std::lerp(range.u1, range.u2, along), v = std::lerp(range.v1, range.v2, 0.5);
      // The bump is added to the round drawn at the new height, at the same parameters. In the
      // middle it is several times the 1e-3 allowed, so a result that had smoothed it away would
      // fail.
      EXPECT_LT(std::abs(changes.SheetOf(own).FootOf(wanted->Value(u, v).Translated(uneven(u, v)), {u, v}).distance),
                1e-3);
    }
  }
}

// Some of the patches come to a tip, where all their borders have to stay together.
TEST(SmoothSides, PatchesBetweenRoundsFitThemselvesToAWiderArm) {
  // Here the side of the arm at y = 8 moves and its top stays, once outwards with rounds of 1 and
  // once inwards with rounds of 1.5.
  for (const auto& [radius, by] : {std::pair{1., 0.2}, {1.5, -0.2}}) {
    const TopoDS_Shape arm = ToNormalForm(ArmOnBoss(10, radius)).shape;
    const KernelResult moved = MovedOut(arm, {30, 8, 5}, by, true);
    EXPECT_TRUE(IsSolid(moved.shape, Volume(ArmOnBoss(10, radius, 8 + by)), FaceCount(arm), 0.03));
  }
}

// Some systems let a round end a hair's breadth below its side. Left behind, it would make a visible ledge of that.
TEST(SmoothSides, ARoundOverAMinuteLedgeGoesAlong) {
  constexpr double Ledge = 0.005;
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(18, 0, 0)));
  // The arc begins 0.005 above the side and runs parallel to it there, with a radius of 2 around
  // (18, 2.005). Between them stands a face just 0.005 wide.
  const gp_Pnt start(18, Ledge, 0), end(20, 2 + Ledge, 0);
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(18, 0, 0), start));
  outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(start, gp_Vec(1, 0, 0), end).Value()));
  const gp_Pnt corners[] = {end, {20, 20, 0}, {0, 20, 0}, {0, 0, 0}};
  for (int i = 0; i < 3; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  const TopoDS_Shape exact = Prism(outline, 10);
  const TopoDS_Shape asSpline =
      ToNormalForm(BRepTools_Modifier(exact, new RoundsAsSplines(2)).ModifiedShape(exact)).shape;
  // The ledge and the round go along unchanged, so the gain is the whole length of 20 by the
  // height of 10: 60 for a way of 0.3. A round left behind would give less.
  for (const TopoDS_Shape& plate : {exact, asSpline})
    for (const double by : {0.3, -0.3})
      EXPECT_TRUE(IsSolid(MovedOut(plate, {9, 0, 5}, by).shape, Volume(plate) + 20 * 10 * by, 8, 1e-3));
}

// Where a round between a top and a leaning wall is a free form, so is the bevel around its end: in a rough file this
// goes as far along the wall as the ball of the round.
TEST(SmoothSides, BevelsGoAroundTheEndOfARoundThatIsRolledAgain) {
  constexpr double Lean = 0.3, Radius = 2;
  const auto make = [](double height) {
    // From the level top to the wall the surface turns by 90 degrees less the lean of 0.3. The
    // round touches both at 2 * tan(half of that), about 1.47, from the ridge. For a height of 10
    // the ridge is at x = 16.91.
    const double reach = Radius * std::tan((std::numbers::pi / 2 - Lean) / 2);
    const gp_Pnt ridge(20 - height * std::tan(Lean), 0, height),
        top = ridge.Translated(gp_Vec(-reach, 0, 0)),
        side = ridge.Translated(gp_Vec(std::sin(Lean), 0, -std::cos(Lean)) * reach);
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(top, gp_Vec(1, 0, 0), side).Value()));
    const std::vector<gp_Pnt> corners = {side, {20, 0, 0}, {0, 0, 0}, {0, 0, height}, top};
    for (size_t i = 1; i < corners.size(); i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i - 1], corners[i]));
    const TopoDS_Shape bar =
        ToNormalForm(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 15, 0))).shape;
    // The bevel is taken from the front edge at y = 0 once the round is there, so it has to go
    // around the end of the round as well. There it is a cone.
    return Chamfer(bar, {{{EdgeAt(bar, {5, 0, height})}, 0.4}}).shape;
  };
  const TopoDS_Shape exact = make(10);
  const TopoDS_Shape before = BRepTools_Modifier(exact, new RoundsAsSplines(Radius)).ModifiedShape(exact);
  // The bevels are found on the very shape that is moved, as their faces and supports are handed
  // over with it.
  std::vector<BevelToKeep> bevels;
  for (const Bevel& bevel : RecogniseChamfers(FaceGraph(before)).chamfers)
    bevels.push_back({bevel.faces, {bevel.supports[0], bevel.supports[1]}});
  // Halfway across the bevel of 0.4, where it bends around the end of the round.
  const TopoDS_Face around = FaceAt(before, 16.4, 0.2, 9.5);
  // This widens the tolerances in place, and `before` shares these edges and corners, so it
  // becomes as rough as the files meant above. A corner may not be more exact than its edges,
  // hence twice the value for it.
  for (const TopoDS_Shape& edge : CellsOf(around, TopAbs_EDGE)) BRep_Builder().UpdateEdge(TopoDS::Edge(edge), 2e-4);
  for (const TopoDS_Shape& corner : CellsOf(around, TopAbs_VERTEX))
    BRep_Builder().UpdateVertex(TopoDS::Vertex(corner), 4e-4);
  for (const double by : {-0.1, 0.1}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(0, 0, by));
    const TopoDS_Shape moved = MoveFaces(before, {FaceAt(before, 5, 8, 10)}, way, true, bevels).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(make(10 + by)), FaceCount(before), 1e-3)) << by;
  }
}

// Two free forms meet in a bent valley, as the pieces of a round do. Its curve ends at the side that moves.
TEST(SmoothSides, BentLinesOfContactLeadOnToTheMovedSide) {
  constexpr double Lean = 0.004;  // less than an angle that counts
  // A level curve that runs along Y from -10 to 30. Halfway, at y = 10, it is at x = (ends +
  // middle) / 2: for 30 and -10 that is 10, where the valley is picked below.
  const auto bent = [](double ends, double middle, double height) {
    TColgp_Array1OfPnt poles(1, 3);
    poles(1) = gp_Pnt(ends, -10, height), poles(2) = gp_Pnt(middle, 10, height), poles(3) = gp_Pnt(ends, 30, height);
    return Handle(Geom_Curve)(new Geom_BezierCurve(poles));
  };
  const auto leaning = [&](double far) {
    // Both halves start from the same bent curve at a height of 10 and rise to 10.24 on their far
    // sides, one to the left and one to the right. That shared curve is the valley.
    const Handle(Geom_Surface) side = GeomFill::Surface(bent(30, -10, 10), bent(far, far, 10 + Lean * 60));
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(side, Precision::Confusion()), gp_Vec(0, 0, -20)).Shape();
  };
  const TopoDS_Shape both = BRepAlgoAPI_Fuse(leaning(-60), leaning(60));
  const auto make = [&](double side) {
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(0, 5, 0), gp_Pnt(40, side, 20));
    return ToNormalForm(BRepAlgoAPI_Common(both, block)).shape;
  };
  const TopoDS_Shape before = make(18);
  const TopoDS_Edge valley = EdgeAt(before, 10, 10, 10);
  double first = 0, last = 0;
  const Handle(Geom_Curve) whole = BRep_Tool::Curve(valley, first, last);
  // The edge now holds only the piece of the curve between its ends. Nothing of it is left beyond
  // the side at y = 18, so for an outward move it has to be led on from there.
  BRep_Builder().UpdateEdge(valley, GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(whole, first, last)),
                            BRep_Tool::Tolerance(valley));
  // The side gets to y = 28, 22 and 17. The halves reach to 30, so the solids to compare with can
  // still be cut from them.
  for (const double way : {10., 4., -1.}) {
    gp_Trsf out;
    out.SetTranslation(gp_Vec(0, way, 0));
    const KernelResult moved = MoveFaces(before, {FaceAt(before, 10, 18, 5)}, out, true);
    EXPECT_TRUE(IsSolid(moved.shape, Volume(make(18 + way)), FaceCount(before), 0.01)) << way;
  }
}

// The round along a side that bows and leans stays around its axis, however far the top goes.
TEST(SmoothSides, ARoundAlongABowedSideThatLeansFollowsFar) {
  const auto plate = [](double height) {
    // The side leans in by one degree from a radius of 100 at the bottom, whatever the height. The
    // plates are thus all cut from the same cone: at 16 its radius is 99.72, at 24 it is 99.58.
    const double top = 100 - height * std::tan(std::numbers::pi / 180);
    const TopoDS_Shape cone = BRepPrimAPI_MakeCone(100, top, height).Solid(),
                       block = BRepPrimAPI_MakeBox(gp_Pnt(60, -14, 0), gp_Pnt(120, 14, height)).Solid();
    const TopoDS_Shape sharp = ToNormalForm(CellsOf(BRepAlgoAPI_Common(block, cone), TopAbs_SOLID)[0]).shape;
    // The round follows an edge that is an arc and lies between a level top and a cone, so its
    // axis is an arc, too, and moves inwards as the top rises.
    return Fillet(sharp, {{{EdgeAt(sharp, top, 0, height)}, 1.4}}).shape;
  };
  const TopoDS_Shape before = plate(16);
  for (const double way : {0.5, 3., 8., -5.}) {
    gp_Trsf up;
    up.SetTranslation(gp_Vec(0, 0, way));
    const TopoDS_Shape moved = MoveFaces(before, {FaceAt(before, 70, 0, 16)}, up, true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(plate(16 + way)), FaceCount(before), 2e-3)) << way;
  }
}

// The bevels around its ends go with a long one that was picked, and touch the other one as before.
TEST(SmoothSides, TakeTheBevelsOfRoundEndsAlong) {
  BRepBuilderAPI_MakeWire outline;
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, -5, 0), gp_Pnt(30, -5, 0)));
  outline.Add(
      BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(gp_Pnt(30, -5, 0), gp_Pnt(35, 0, 0), gp_Pnt(30, 5, 0)).Value()));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(30, 5, 0), gp_Pnt(0, 5, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(gp_Pnt(0, 5, 0), gp_Pnt(-5, 0, 0), gp_Pnt(0, -5, 0)).Value()));
  const TopoDS_Shape bar = Prism(outline, 10);
  // The slopes fall at 45 degrees from a half width of 2 at z = 12 to 14 at the bottom. The bar is
  // 5 wide on each side and 10 high, so they cut its upper edges from (5, 9) to (4, 10).
  BRepBuilderAPI_MakePolygon section({0, -14, 0}, {0, 14, 0}, {0, 2, 12}, {0, -2, 12}, true);
  TopoDS_Shape slopes = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(section.Wire()).Face(), gp_Vec(30, 0, 0));
  // Cones with the same slope carry the flat ones on around both ends, so that the bevel runs
  // without a break around the whole top.
  for (const double end : {0, 30})
    slopes = BRepAlgoAPI_Fuse(slopes, BRepPrimAPI_MakeCone(gp_Ax2({end, 0, 0}, gp::DZ()), 14, 2, 12).Shape());
  const auto bevelled = [&](double out) {
    gp_Trsf way;
    // Moving the slopes by the same amount along Y and Z shifts the one at y > 0 outwards, while
    // the one at y < 0 slides within its own plane. So only one long bevel changes, and those
    // around the ends lead from it to the other.
    way.SetTranslation({0, out, out});
    return ToNormalForm(BRepAlgoAPI_Common(bar, slopes.Moved(way))).shape;
  };
  gp_Trsf inwards;
  inwards.SetTranslation({0, -0.5, -0.5});
  const TopoDS_Shape even = bevelled(0);
  // The picked bevel moves from y + z = 14 to y + z = 13, so it takes 2 from each side of its edge
  // instead of 1.
  const KernelResult wider = MoveFaces(even, {FaceAt(even, {15, 4.5, 9.5})}, inwards);
  EXPECT_TRUE(IsSolid(wider.shape, Volume(bevelled(-0.5)), FaceCount(even)));
}
