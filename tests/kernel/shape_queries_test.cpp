/*
 * Checks what the queries say about surfaces, curves, places, measures and edges against values
 * worked out by hand. Most tests use one block of 100 x 60 x 40, plain, drilled or filleted, and
 * pick faces and edges by a point on them. Many ask again after conversion to splines, a motion or
 * a reversal, as the answers must not depend on how a shape is stored. The last tests decide
 * whether a changed shape or a new face is sound.
 */
#include <gtest/gtest.h>

#include <BOPTools_AlgoTools3D.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepClass_FaceClassifier.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Builder.hxx>
#include <GeomConvert.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_Hyperbola.hxx>
#include <Geom_Line.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <IntTools_Context.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Shell.hxx>
#include <algorithm>
#include <gp_Hypr.hxx>
#include <numbers>
#include <vector>

#include "AxialPlaces.h"
#include "BlendKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "InsideKernel.h"
#include "KernelSolids.h"
#include "MeasuredOnce.h"
#include "MovedSolids.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "PointSearchKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "VolumeKernel.h"
#include "WorkOnce.h"

namespace {

constexpr double Pi = std::numbers::pi;

using namespace kernel_test;

// Its volume of 240000 and area of 24800 are the basis of the measures below.
TopoDS_Shape Block() {
  return kernel_test::Block(100, 60, 40);
}

// The drill has radius 8 and stands out by 1 at both ends, so that no face of it coincides with
// the top or the bottom.
TopoDS_Shape Drilled() {
  return BRepAlgoAPI_Cut(Block(), BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(50, 30, -1), gp::DZ()), 8, 42).Shape())
      .Shape();
}

TopoDS_Shape FilletedEdge(const TopoDS_Shape& body, const gp_Pnt& edge, double radius) {
  return Fillet(body, {{{EdgeAt(body, edge)}, radius}}).shape;
}

// A radius of 0 means that it is not compared; the other two numbers are compared in each case.
struct FormCase {
  const char* name;
  TopoDS_Shape body;
  gp_Pnt on;
  SurfaceKind kind;
  double radius, minorRadius, halfAngle;
};

TEST(SurfaceForms, AreSeenBehindFreeFormSurfaces) {
  // The points must lie on the faces. The cone has radius 7.5 at half its height. The round has
  // its axis at y = 5, z = 35, so its middle is 5 * sqrt(0.5) = 3.5355 from both: 1.4645 and
  // 38.5355.
  const FormCase cases[] = {
      {"plane", Block(), {50, 30, 40}, SurfaceKind::Plane, 0, 0, 0},
      {"cylinder", BRepPrimAPI_MakeCylinder(7, 20).Shape(), {7, 0, 10}, SurfaceKind::Cylinder, 7, 0, 0},
      {"cone", BRepPrimAPI_MakeCone(10, 5, 20).Shape(), {-7.5, 0, 10}, SurfaceKind::Cone, 0, 0, std::atan(0.25)},
      {"sphere", BRepPrimAPI_MakeSphere(9).Shape(), {9, 0, 0}, SurfaceKind::Sphere, 9, 0, 0},
      {"torus", BRepPrimAPI_MakeTorus(20, 4).Shape(), {24, 0, 0}, SurfaceKind::Torus, 20, 4, 0},
      {"fillet", FilletedEdge(Block(), {50, 0, 40}, 5), {50, 1.4645, 38.5355}, SurfaceKind::Cylinder, 5, 0, 0},
  };
  for (const FormCase& one : cases) {
    SCOPED_TRACE(one.name);
    const TopoDS_Face given = FaceAt(one.body, one.on);
    // The whole body is converted and the face found again by the same point, since conversion
    // makes new faces.
    const TopoDS_Face converted = FaceAt(BRepBuilderAPI_NurbsConvert(one.body).Shape(), one.on);
    for (const TopoDS_Face& face : {given, converted}) {
      const SurfaceForm form = FormOf(face);
      EXPECT_EQ(form.kind, one.kind);
      if (one.radius > 0) {
        EXPECT_NEAR(form.radius, one.radius, 1e-4);
      }
      EXPECT_NEAR(form.minorRadius, one.minorRadius, 1e-4);
      // The sign tells whether the cone widens or narrows along its axis, which may run either
      // way. The size is what counts here.
      EXPECT_NEAR(std::abs(form.halfAngle), one.halfAngle, 1e-5);
    }
    EXPECT_TRUE(OnSameSurface(given, converted));
  }
  // Two planes of the same kind and direction, but 100 apart.
  EXPECT_FALSE(OnSameSurface(FaceAt(Block(), 0, 30, 20), FaceAt(Block(), 100, 30, 20)));

  // A face without borders on a surface that goes on for ever: there is no finite range to go by,
  // and the answer has to be Free.
  TopoDS_Face endless;
  const Handle(Geom_Curve) curve = new Geom_Hyperbola(gp_Hypr(gp::XOY(), 20, 10));
  BRep_Builder().MakeFace(endless, new Geom_SurfaceOfLinearExtrusion(curve, gp::DZ()), 1e-7);
  EXPECT_EQ(FormOf(endless).kind, SurfaceKind::Free);
}

// Its radius counts as negative there, as in some files.
TEST(SurfaceForms, OfAConeBeyondItsTipAreThoseOfOneThatIsTurned) {
  // Both have their tip at z = -5. The first has radius 5 at z = 0 and shrinks downwards; the
  // second has radius 15 at z = -20 and shrinks upwards.
  const gp_Cone beyond(gp_Ax3(), Pi / 4, 5), turned(gp_Ax3({0, 0, -20}, -gp::DZ()), Pi / 4, 15);
  // Measured along the slope, the tip is 5 / sin(45°) before the start. The face lies 10 to 12
  // further on, where the radius of the formula is below zero, from -7.1 to -8.5.
  const double tip = -5 * std::sqrt(2);
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(beyond, 0, Pi, tip - 12, tip - 10);
  const SurfaceForm form = FormOf(face);
  EXPECT_GT(form.radius, 0);
  // The two faces cover different stretches of the cone; only the surfaces are compared.
  EXPECT_TRUE(SameSurface(form, FormOf(BRepBuilderAPI_MakeFace(turned, 0, Pi, 0, 2))));
}

TEST(CurveForms, AreSeenBehindFreeFormCurves) {
  const TopoDS_Shape drilled = BRepBuilderAPI_NurbsConvert(Drilled()).Shape();
  EXPECT_EQ(FormOf(EdgeAt(drilled, 50, 0, 40)).kind, CurveKind::Line);
  const CurveForm rim = FormOf(EdgeAt(drilled, 58, 30, 40));
  EXPECT_EQ(rim.kind, CurveKind::Circle);
  EXPECT_NEAR(rim.radius, 8, 1e-6);
  EXPECT_LT(rim.frame.Location().Distance({50, 30, 40}), 1e-5);
  // An edge without ends, which must be answered as well although it has no finite range.
  const gp_Hypr endless(gp::XOY(), 5, 3);
  EXPECT_EQ(FormOf(BRepBuilderAPI_MakeEdge(endless).Edge()).kind, CurveKind::Free);
}

TEST(Normals, PointOutOfTheMaterial) {
  const TopoDS_Shape drilled = Drilled();
  EXPECT_TRUE(OutwardNormal(FaceAt(drilled, 100, 30, 20), gp_Pnt(100, 30, 20)).IsEqual(gp::DX(), 1e-9));
  EXPECT_TRUE(OutwardNormal(FaceAt(drilled, 0, 30, 20), gp_Pnt(0, 30, 20)).IsEqual(-gp::DX(), 1e-9));
  // The material lies around the hole, so the normal at its +x side looks back at the axis.
  const TopoDS_Face hole = FaceAt(drilled, 58, 30, 20);
  const SurfacePoint point = EvaluateFace(hole, ProjectOnSurface(hole, {58, 30, 20}).parameter);
  EXPECT_TRUE(point.normal.IsEqual(-gp::DX(), 1e-9));
  EXPECT_NEAR(point.CurvatureAlong(gp::DY()), 0.125, 1e-9);  // hollow: bends towards its normal
  // Along the axis the wall is straight; across it, the curvature is 1 / 8.
  EXPECT_NEAR(point.CurvatureAlong(gp::DZ()), 0, 1e-9);
}

TEST(Places, AreInsideOutsideOrOnTheBorder) {
  const TopoDS_Shape drilled = Drilled();
  const TopoDS_Face top = FaceAt(drilled, 10, 10, 40);
  // -1 stands for inside, 0 for the border and 1 for outside. The middle of the hole is outside
  // the face, and so is a point 1 above it, although it would be inside if seen from the top.
  const std::pair<gp_Pnt, int> inFace[] = {{{10, 10, 40}, -1}, {{50, 30, 40}, 1}, {{58, 30, 40}, 0},
                                           {{50, 0, 40}, 0},   {{50, -1, 40}, 1}, {{10, 10, 41}, 1}};
  for (const auto& [point, place] : inFace) EXPECT_EQ(LocateInFace(top, point), place) << point.X() << " " << point.Y();
  EXPECT_EQ(LocateInFace(FaceAt(drilled, 58, 30, 20), gp_Pnt(50, 22, 20)), -1);  // beyond the start of the parameters
  EXPECT_EQ(LocateInSolid(drilled, {10, 10, 20}), -1);
  EXPECT_EQ(LocateInSolid(drilled, {50, 30, 20}), 1);
  EXPECT_EQ(LocateInSolid(drilled, {0, 30, 20}), 0);
  // The inner parameter must lie truly inside; one on the border would give 0.
  EXPECT_EQ(LocateInFace(top, InnerParameter(top)), -1);
}

// Edits ask for such points again and again, and depend on which they get.
TEST(Places, InsidePlainFacesAreThoseThatTheKernelFinds) {
  const TopoDS_Shape drilled = ToNormalForm(Drilled()).shape;
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1({7, 8, 9}, gp_Dir(1, 2, 3)), 0.7);
  for (const TopoDS_Shape& solid : {drilled, drilled.Moved(turn), FilletedEdge(Block(), {50, 0, 40}, 5)}) {
    int flat = 0;
    for (const TopoDS_Face& face : FacesIn(solid)) {
      gp_Pnt point;
      gp_Pnt2d expected;
      ASSERT_EQ(BOPTools_AlgoTools3D::PointInFace(face, point, expected, new IntTools_Context), 0);
      // Without an answer the kernel's point stands in and the comparison passes by itself. The
      // count of flat faces below sees to it that this does not happen on planes.
      const gp_Pnt2d found = InnerParameterBetweenLines(face).value_or(expected);
      EXPECT_LT(found.Distance(expected), 1e-9);
      flat += InnerParameterBetweenLines(face) && FormOf(face).kind == SurfaceKind::Plane;
      for (const gp_Pnt2d& at : FaceRange(face).Spread(7)) {
        const bool isInside = BRepClass_FaceClassifier(face, at, 1e-9).State() == TopAbs_IN;
        // No answer is accepted here as well, but a wrong one is not.
        EXPECT_EQ(IsBetweenLines(face, at).value_or(isInside), isInside);
      }
    }
    // The drilled block and the filleted one both have six flat faces and one round one. Each flat
    // one must be answered from its lines.
    EXPECT_EQ(flat, 6);
  }
  const TopoDS_Shape free = BRepBuilderAPI_NurbsConvert(Drilled()).Shape();
  // After conversion the borders are splines, so there is no answer, and callers need another way.
  EXPECT_FALSE(InnerParameterBetweenLines(FacesIn(free).front()));
}

// Closed both ways, so that it begins and ends amid its points.
TEST(Places, AreFoundOnSplineSurfaces) {
  const Handle(Geom_ToroidalSurface) ring = new Geom_ToroidalSurface(gp::XOY(), 20, 5);
  const Handle(Geom_BSplineSurface) spline = GeomConvert::SurfaceToBSplineSurface(ring);
  const PointSearch search(spline);
  // The steps do not divide a full turn evenly, so that the points fall at irregular places
  // between the knots.
  for (double u = 0; u < 2 * Pi; u += 0.37)
    for (double v = 0; v < 2 * Pi; v += 0.41) {
      // Moves the point away from the tube, up in its upper half and down in the lower. At v = 0
      // this runs along the surface, yet still leaves it by sqrt(25.01) - 5 = 0.001, far more than
      // the 1e-6 asked for. It is at most 0.1 off anywhere, hence 0.11 finds it.
      const gp_Pnt point = ring->Value(u, v), beside = point.Translated(gp_Vec(0, 0, std::sin(v) > 0 ? 0.1 : -0.1));
      const auto found = search.Find(point, 1e-6);
      ASSERT_TRUE(found) << u << " " << v;
      EXPECT_LT(spline->Value(found->X(), found->Y()).Distance(point), 1e-6);
      EXPECT_FALSE(search.Find(beside, 1e-6));
      EXPECT_TRUE(search.Find(beside, 0.11));
    }
}

TEST(Measures, AreTheSameWithFacesThatWereMeasuredBefore) {
  const TopoDS_Shape block = Block(), round = FilletedEdge(block, {50, 0, 40}, 5), drilled = Drilled();
  const MeasuredOnce faces;
  // The second pass repeats the questions while the object above is alive, and must get the same
  // numbers.
  for (int time = 0; time < 2; time++) {
    EXPECT_NEAR(MeasureVolume(block).amount, 240000, 1e-6);
    // A round of radius 5 takes a square of 25 less a quarter disc off the section: 5.365 over a
    // length of 100, so 536.5.
    EXPECT_NEAR(MeasureVolume(round).amount, 240000 - (25 - 25 * Pi / 4) * 100, 1e-6);
    // Two strips of width 5 give way to an arc of 2.5 * Pi = 7.854, which costs 214.6. Each of the
    // two ends loses 5.365.
    EXPECT_NEAR(MeasureArea(round).amount, 24800 - (10 - 2.5 * Pi) * 100 - 2 * (25 - 25 * Pi / 4), 1e-6);
    // A face that was measured one way round must count the other way in the reversed solid.
    EXPECT_NEAR(MeasureVolume(round.Reversed()).amount, -MeasureVolume(round).amount, 1e-6);
    EXPECT_LT(MeasureVolume(drilled.Moved(gp_Trsf())).centre.Distance({50, 30, 20}), 1e-6);
    EXPECT_LT(MeasureVolume(block).centre.Distance({50, 30, 20}), 1e-6);
    // The difference comes from the faces that were exchanged, without measuring both solids. Its
    // sign follows the order of the arguments.
    EXPECT_NEAR(VolumeGained(FacesExchanged(block, round)), -(25 - 25 * Pi / 4) * 100, 1e-6);
    EXPECT_NEAR(VolumeGained(FacesExchanged(round, block)), (25 - 25 * Pi / 4) * 100, 1e-6);
    // Exactly 0 and not nearly: with the same shape on both sides no face is exchanged, and
    // nothing is added up.
    EXPECT_EQ(VolumeGained(FacesExchanged(round, round)), 0);
  }
}

// The images of two borders of a side lie a hundredth inside: they miss each other and those of their neighbours.
TEST(Measures, CloseTheGapsThatTolerancesAllow) {
  const TopoDS_Shape block = Block();
  const TopoDS_Face side = FaceAt(block, 50, 30, 0);
  for (const TopoDS_Edge& border : {EdgeAt(block, 50, 0, 0), EdgeAt(block, 0, 30, 0)}) {
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(border, side, first, last);
    // Works on a copy, as the handle may lead to the very curve that the edge holds.
    const Handle(Geom2d_Curve) inside = Handle(Geom2d_Curve)::DownCast(image->Copy());
    // From the middle of the border towards a point inside the face. On a plane parameters are
    // lengths, so this moves it by 0.01.
    inside->Translate(0.01 * gp_Vec2d(image->Value((first + last) / 2), InnerParameter(side)).Normalized());
    BRep_Builder().UpdateEdge(border, inside, side, 0.02);
    // A vertex must not have a smaller tolerance than an edge that ends in it.
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(border)) BRep_Builder().UpdateVertex(end, 0.02);
  }
  EXPECT_NEAR(MeasureVolume(block).amount, 240000, 0.01);
}

TEST(Measures, AreExact) {
  const TopoDS_Shape drilled = Drilled();
  const Measure volume = MeasureVolume(drilled);
  EXPECT_NEAR(volume.amount, 240000 - 64 * Pi * 40, 1e-3);
  EXPECT_LT(volume.centre.Distance({50, 30, 20}), 1e-6);
  // About the x axis through the centre, with density 1: 240000 / 12 * 5200 = 104000000, so the
  // limit of 1 is a narrow one.
  EXPECT_NEAR(MeasureVolume(Block()).inertia(1, 1), 240000.0 / 12 * (60 * 60 + 40 * 40), 1);
  for (const TopoDS_Shape& round : {BRepPrimAPI_MakeCylinder(7, 20).Shape(), BRepPrimAPI_MakeTorus(10, 3).Shape()}) {
    const TopoDS_Shape free = BRepBuilderAPI_NurbsConvert(round).Shape();
    const double volume = MeasureVolume(round).amount, area = MeasureArea(round).amount;
    // The limit is relative here, since the volumes and areas differ in size.
    EXPECT_NEAR(MeasureVolume(free).amount, volume, 1e-6 * volume);
    EXPECT_NEAR(MeasureArea(free).amount, area, 1e-6 * area);
  }
  EXPECT_NEAR(MeasureVolume(BRepPrimAPI_MakeTorus(10, 3).Shape()).amount, 2 * Pi * Pi * 10 * 9, 1e-5);
  EXPECT_NEAR(MeasureArea(BRepPrimAPI_MakeTorus(10, 3).Shape()).amount, 4 * Pi * Pi * 10 * 3, 1e-5);
  EXPECT_NEAR(MeasureArea(FaceAt(drilled, 10, 10, 40)).amount, 6000 - 64 * Pi, 1e-3);
  EXPECT_NEAR(MeasureLength(EdgeAt(drilled, 58, 30, 40)).amount, 16 * Pi, 1e-6);
  // The poles of a spline circle lie outside it, so a box around them would be too large.
  const Bnd_Box box = BoxOf(BRepBuilderAPI_NurbsConvert(BRepPrimAPI_MakeCylinder(7, 20).Shape()).Shape());
  EXPECT_NEAR(box.CornerMax().X(), 7, 1e-3);
  EXPECT_NEAR(box.CornerMin().Z(), 0, 1e-3);
  // The near side of the hole counts, 50 - 8 = 42, although its wall was picked at the far side.
  EXPECT_NEAR(NearestPoints(FaceAt(drilled, 0, 30, 20), FaceAt(drilled, 58, 30, 20)).distance, 42, 1e-6);
}

// Builders leave such edges now and then: their parameters have no places in between.
TEST(Measures, OfABoxAroundNextToNothing) {
  TColgp_Array1OfPnt poles(1, 3);
  poles(1) = {0, 0, 0}, poles(2) = {5, 9, 3}, poles(3) = {10, 0, 0};
  TopoDS_Edge edge;
  BRep_Builder().MakeEdge(edge, new Geom_BezierCurve(poles), 1e-7);
  // What is left of the curve is the point (5, 4.5, 1.5), while the whole would be 10 long.
  BRep_Builder().Range(edge, 0.5, 0.5 + 1e-15);
  EXPECT_LT(BoxOf(edge).SquareExtent(), 1e-6);
}

// The kernel's own box is too small where the outermost line of a torus runs through the middle of a face.
TEST(Measures, OfAWideBoxAreNeverTooSmall) {
  const Handle(Geom_Surface) torus = new Geom_ToroidalSurface(gp::XOY(), 10, 3);
  // The outermost point, at 13, is in the middle of the face. Its borders reach no further than x
  // = 10 + 3 * cos(0.6) = 12.48, so a box around them would miss it.
  const Bnd_Box box = WideBoxOf(BRepBuilderAPI_MakeFace(torus, -0.3, 0.3, -0.6, 0.6, 1e-7).Face());
  EXPECT_FALSE(box.IsOut(gp_Pnt(13, 0, 0)));
  EXPECT_TRUE(box.IsOut(gp_Pnt(0, 0, 0)));
}

TEST(Measures, OfABoxThatTurnsWithTheShape) {
  const gp_Ax2 oblique(gp_Pnt(1, 2, 3), gp_Dir(1, 2, 3));
  const TopoDS_Shape halfRing = BRepPrimAPI_MakeTorus(oblique, 10, 3, Pi).Shape();
  // The half sizes are in rising order. The half ring is 2 * 3 thick, 13 deep and 26 long, which
  // gives 3, 6.5 and 13.
  const struct {
    TopoDS_Shape shape;
    std::vector<double> halfSizes;
  } cases[] = {{halfRing, {3, 6.5, 13}},
               {BRepBuilderAPI_NurbsConvert(halfRing).Shape(), {3, 6.5, 13}},
               {BRepPrimAPI_MakeSphere(oblique, 5, Pi).Shape(), {2.5, 5, 5}},
               {BRepPrimAPI_MakeCylinder(oblique, 5, 40).Shape(), {5, 5, 20}}};
  for (const auto& [shape, halfSizes] : cases) {
    const Bnd_OBB box = OrientedBoxOf(shape);
    std::vector<double> found{box.XHSize(), box.YHSize(), box.ZHSize()};
    // Which axis of the box is the longest is left open, so the sizes are sorted before they are
    // compared.
    std::sort(found.begin(), found.end());
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(found[i], halfSizes[i], 1e-5);
  }
}

TEST(Edges, AreSmoothConvexOrConcave) {
  const TopoDS_Shape boss =
      BRepAlgoAPI_Fuse(Block(), BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(50, 30, 30), gp::DZ()), 10, 30).Shape()).Shape();
  const TopoDS_Shape body = FilletedEdge(boss, {50, 0, 40}, 5);
  const FaceGraph graph(body);
  // The bend is the angle between the normals: positive where the material forms a ridge, negative
  // in a corner such as the foot of the boss, and 0 where the round runs into the top.
  const std::tuple<gp_Pnt, EdgeKind, double> cases[] = {{{50, 60, 40}, EdgeKind::Convex, Pi / 2},
                                                        {{60, 30, 40}, EdgeKind::Concave, -Pi / 2},
                                                        {{50, 5, 40}, EdgeKind::Smooth, 0}};
  for (const auto& [point, kind, bend] : cases) {
    const int link = graph.FindLink(EdgeAt(body, point));
    const TopoDS_Face &one = graph.Face(graph.Links()[link].first), &other = graph.Face(graph.Links()[link].second);
    EXPECT_EQ(KindOfEdge(graph, link), kind);
    // The kind must not depend on which of the two faces is named first.
    EXPECT_EQ(KindOfEdge(graph.Links()[link].edge, other, one), kind);
    EXPECT_NEAR(BendAt(graph, link), bend, 1e-6);
  }
  // The edge lies between the top and the back, so it borders neither of these sides and has no
  // bend between them.
  EXPECT_THROW(BendAt(EdgeAt(body, 50, 60, 40), FaceAt(body, 0, 30, 20), FaceAt(body, 100, 30, 20), 0), KernelFailure);
}

TEST(Edges, AreGatheredOnceForAnEditUnlessTheirShapeMayGrow) {
  const WorkOnce edit;
  const TopoDS_Shape body = Block();
  // The addresses are compared, not the contents: two graphs of one body must share one list while
  // the object above is alive.
  EXPECT_EQ(&FaceGraph(body).Links(), &FaceGraph(body).Links());
  // A shell that is still being built stays the same shape as faces are added. If its faces were
  // kept from the first question, the second would still count 0.
  TopoDS_Shell shell;
  BRep_Builder().MakeShell(shell);
  EXPECT_EQ(FaceGraph(shell).NbFaces(), 0);
  BRep_Builder().Add(shell, FaceAt(body, 0, 30, 20));
  EXPECT_EQ(FaceGraph(shell).NbFaces(), 1);
}

TEST(Edges, RunOnSmoothly) {
  const TopoDS_Shape body = FilletedEdge(Block(), {100, 0, 20}, 10);
  const std::vector<TopoDS_Edge> chain = SmoothChain(FaceGraph(body), EdgeAt(body, 50, 0, 40));
  ASSERT_EQ(chain.size(), 3u);  // front, arc and side of the top
  // The edges come in order and each is turned to run on from the one before, so a caller can walk
  // along them.
  for (size_t i = 1; i < chain.size(); ++i)
    EXPECT_TRUE(TopExp::LastVertex(chain[i - 1], true).IsSame(TopExp::FirstVertex(chain[i], true)));
  // The back edge ends in sharp corners at both sides and remains alone.
  EXPECT_EQ(SmoothChain(FaceGraph(body), EdgeAt(body, 50, 60, 40)).size(), 1u);
}

TEST(Edges, HaveADirectionWhereTheyComeToRest) {
  TColgp_Array1OfPnt poles(1, 5);
  int i = 0;
  // The first two poles coincide and so do the last two, so the first derivative is zero at both
  // ends. The direction has to come from the next pole that differs: along x at the start and
  // along y at the end.
  for (const gp_Pnt& pole : {gp_Pnt(0, 0, 0), gp_Pnt(0, 0, 0), gp_Pnt(1, 0, 0), gp_Pnt(1, 1, 0), gp_Pnt(1, 1, 0)})
    poles(++i) = pole;
  const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles));
  EXPECT_TRUE(TangentAt(edge, 0).IsEqual(gp::DX(), 1e-9));
  EXPECT_TRUE(TangentAt(edge, 1).IsEqual(gp::DY(), 1e-9));
}

TEST(Borders, AreFreeWhereOneFaceEnds) {
  EXPECT_TRUE(FreeEdges(Drilled()).empty());
  // The four sides of the top and the rim of the hole. In the solid each of them has a second
  // face.
  EXPECT_EQ(FreeEdges(FaceAt(Drilled(), 10, 10, 40)).size(), 5u);
  EXPECT_EQ(Lumps(Drilled()).size(), 1u);
}

TEST(AxialPlaces, ReachPastAllButTheWidestGap) {  // also where their angles begin anew
  // The widest gap is the 5 from -2.5 to 2.5. The rest begins at 2.5, runs past Pi, where the
  // angles jump, and ends at -2.5.
  const Sector sector = SectorOf({-3, 2.5, 3, -2.5});
  EXPECT_NEAR(sector.from, 2.5, 1e-12);
  EXPECT_NEAR(sector.angle, 2 * std::numbers::pi - 5, 1e-12);
  const gp_Ax3 frame({1, 2, 3}, gp::DX(), gp::DY());
  // There and back: a radius, a height along the frame's axis and an angle must come out as they
  // went in.
  const AxialPlace place = PlaceAbout(frame, PointAbout(frame, {5, -2, 2.5}));
  EXPECT_NEAR(place.radius, 5, 1e-12);
  EXPECT_NEAR(place.height, -2, 1e-12);
  EXPECT_NEAR(place.angle, 2.5, 1e-12);
}

// Sides are often drafted by just this.
TEST(Edges, HalfADegreeIsSharpHoweverTheSolidLies) {
  // Pi / 360 is half a degree, so the upper part of the side leans in by 0.087 over its height of
  // 10.
  const double lean = 10 * std::tan(std::numbers::pi / 360);
  const TopoDS_Shape bar = Leaning({{0, 0, 0}, {0, 0, 10}, {lean, 0, 20}, {30, 0, 20}, {30, 0, 0}}, {0, 40, 0});
  // The number serves as an angle in radians, which gives twelve uneven attitudes.
  for (int turn = 0; turn < 12; turn++) {
    gp_Trsf way;
    way.SetRotation({gp_Pnt(), gp_Dir(0.3, 0.5, 0.8)}, turn);
    const TopoDS_Shape turned = BRepBuilderAPI_Transform(bar, way, true).Shape();
    const FaceGraph graph(turned);
    const int edge = graph.FindLink(EdgeAt(turned, gp_Pnt(0, 20, 10).Transformed(way)));
    EXPECT_EQ(KindOfEdge(graph, edge), EdgeKind::Convex) << turn;
    EXPECT_FALSE(OnSameSurface(graph.Face(graph.Links()[edge].first), graph.Face(graph.Links()[edge].second))) << turn;
  }
}

}  // namespace

TEST(Soundness, RefusesGapsBehindWideVertices) {
  const auto blockWithin = [](double tolerance) {
    const TopoDS_Shape block = kernel_test::Block(10, 10, 10);
    BRep_Builder().UpdateVertex(TopoDS::Vertex(CellsOf(block, TopAbs_VERTEX).front()), tolerance);
    return block;
  };
  // A vertex that becomes wide may hide a gap: 0.01 is let through on a block of 10, but 1 is not.
  EXPECT_TRUE(ChangeIsSound(blockWithin(1e-6), blockWithin(0.01)));
  EXPECT_FALSE(ChangeIsSound(blockWithin(1e-6), blockWithin(1)));
  EXPECT_TRUE(ChangeIsSound(blockWithin(1), blockWithin(1))) << "it came like this";
}

// A crumb between two borders may begin far from its vertex, whose reach is nearly as long as the gap is wide.
TEST(Soundness, RefusesCrumbsThatHideAGap) {
  constexpr double Gap = 0.0163;
  const auto squareWith = [&](double start) {
    const auto vertex = [](double x, double y, double reach) {
      TopoDS_Vertex made;
      BRep_Builder().MakeVertex(made, {x, y, 0}, reach);
      return made;
    };
    // The last corner lies on the left side just above the first. The first reaches 0.0162 and so
    // ends 0.0001 short of it.
    const TopoDS_Vertex corners[] = {vertex(0, 0, 0.0162), vertex(10, 0, 1e-7), vertex(10, 10, 1e-7),
                                     vertex(0, 10, 1e-7), vertex(0, Gap, 1e-7)};
    BRepBuilderAPI_MakeWire border;
    for (int i = 0; i < 4; i++) border.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
    // The start says where on the line the crumb begins, whatever the place of its vertex.
    border.Add(BRepBuilderAPI_MakeEdge(new Geom_Line(gp::Origin(), gp::DY()), corners[0], corners[4], start, Gap));
    return BRepBuilderAPI_MakeFace(gp_Pln(gp::XOY()), border.Wire()).Face();
  };
  const TopoDS_Shape block = kernel_test::Block(10, 10, 10);
  EXPECT_TRUE(NewFacesAreSound(block, squareWith(0)));
  // This crumb is 0.0006 long and begins at 0.0157. That is within the reach of its vertex, so the
  // border counts as joined, but nearly all of the gap is open.
  EXPECT_FALSE(NewFacesAreSound(block, squareWith(Gap - 0.0006)));
}

// The kernel's own search for crossings throws where the circle nearly continues the hyperbola.
TEST(Soundness, RefusesBordersThatCannotBeJudged) {
  const Handle(Geom_Hyperbola) hyperbola = new Geom_Hyperbola(gp_Ax2({0, 0, 342}, -gp::DY(), -gp::DZ()), 27.75, 1.5);
  const gp_Pnt low = hyperbola->Value(3.185), high = hyperbola->Value(3.147), side(30, 0, 10);
  constexpr double Radius = 1e4, Lean = -0.054;
  const gp_Dir inwards(std::cos(Lean), 0, std::sin(Lean));
  // The centre lies inwards from the upper end of the hyperbola, so the circle passes through that
  // end at parameter 0.
  const gp_Circ circle(gp_Ax2(high.Translated(gp_Vec(inwards) * Radius), -gp::DY(), -gp_Vec(inwards)), Radius);
  // An arc of length 3 that ends where the hyperbola begins. With a radius of 10000 it is nearly
  // straight.
  const TopoDS_Edge arc = BRepBuilderAPI_MakeEdge(circle, -3 / Radius, 0);
  const gp_Pnt end = BRep_Tool::Pnt(TopExp::FirstVertex(arc));
  BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(hyperbola, 3.147, 3.185), arc,
                                 BRepBuilderAPI_MakeEdge(end, side), BRepBuilderAPI_MakeEdge(side, low));
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(gp_Pln({0, 0, 0}, -gp::DY()), border.Wire());
  // The answer has to be a refusal: an exception that came through would fail this test.
  EXPECT_FALSE(NewFacesAreSound(kernel_test::Block(10, 10, 10), face));
}
