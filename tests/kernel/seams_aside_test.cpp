/*
 * Edits solids whose round walls begin at different places and holds each result against a solid
 * that is built straight to the new measures. The builders take the measure that changes as a
 * parameter: a test builds the start, picks faces by points on them, moves or offsets these, and
 * calls the builder again for the target. Volumes are compared throughout; the first test also
 * counts faces and asks the history about each old face, the others check validity.
 */
#include <gtest/gtest.h>

#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>

#include "BlendKernel.h"
#include "FaceGraph.h"
#include "KernelSolids.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

// The defaults are the pin before the edit: on the x axis with radius 6. aside runs along y and up
// along z.
struct Pin {
  double aside = 0, up = 0, radius = 6;
};

struct Body {
  const char* name;
  TopoDS_Shape shape;
  double from;  // where the pin begins, measured from the axis, and where its wall stands free
  double atHole;
};

// A pin or a blind hole that looks along the x axis, or against it: there the surfaces begin, and are divided.
TopoDS_Shape With(const Body& body, bool isHole, double way, const Pin& pin) {
  // The length is 65 less the start, so that each pin ends 65 from the axis, beyond the widest
  // body: the ring reaches 40 + 12 = 52. Drills leave the body for the same reason.
  const gp_Ax2 axis({way * body.from, pin.aside, pin.up}, gp_Dir(way, 0, 0));
  const TopoDS_Shape round = BRepPrimAPI_MakeCylinder(axis, pin.radius, 65 - body.from).Solid();
  const TopoDS_Shape solid = isHole ? BRepAlgoAPI_Cut(body.shape, round).Shape() : BRepAlgoAPI_Fuse(body.shape, round);
  return ToNormalForm(CellsOf(solid, TopAbs_SOLID).front()).shape;
}

gp_Trsf Shift(double y, double z) {
  gp_Trsf motion;
  motion.SetTranslation({0, y, z});
  return motion;
}

}  // namespace

// Where round surfaces are divided is the kernel's affair: it must not hold what a user moves.
TEST(SeamsAside, PinsAndHolesOnASeamChangeAsElsewhere) {
  const gp_Ax2 low({0, 0, -30}, gp::DZ());
  const Body bodies[] = {{"cylinder", BRepPrimAPI_MakeCylinder(low, 20, 60).Solid(), 5, 15},
                         {"cone", BRepPrimAPI_MakeCone(low, 26, 14, 60).Solid(), 5, 13},
                         {"ball", BRepPrimAPI_MakeSphere(22).Solid(), 5, 15},
                         {"ring", BRepPrimAPI_MakeTorus(40, 12).Solid(), 40, 46}};
  // An entry either shifts or changes the radius, not both: where the radius differs, the edit
  // below offsets the wall and pays no heed to aside and up.
  const Pin changes[] = {{-3, 0, 6}, {0, 4, 6}, {2, 3, 6}, {0, 0, 7}};
  for (const Body& body : bodies)
    for (const bool isHole : {false, true})
      for (const double way : {1., -1.}) {
        const TopoDS_Shape solid = With(body, isHole, way, {});
        const TopoDS_Face wall = FaceAt(solid, way * (isHole ? body.atHole : 60), 0, 6);
        // The picked face may be just one piece of the wall. The edit gets the whole list, since a
        // piece left behind would hold the others.
        const std::vector<TopoDS_Face> walls = ContinuedFace(FaceGraph(solid), wall);
        for (const Pin& to : changes) {
          SCOPED_TRACE(testing::Message() << body.name << (isHole ? ", hole" : ", pin") << " along " << way << " to "
                                          << to.aside << ", " << to.up << ", radius " << to.radius);
          // An offset counts along the normal that points out of the material. For radius 7 a
          // pin's wall goes out by 1, but a hole's goes by -1, as its normal looks at the axis.
          const double growth = (to.radius - 6) * (isHole ? -1 : 1);
          const KernelResult result =
              growth != 0 ? OffsetFaces(solid, walls, growth) : MoveFaces(solid, walls, Shift(to.aside, to.up));
          const TopoDS_Shape anew = With(body, isHole, way, to);
          EXPECT_TRUE(IsSolid(result.shape, Volume(anew), FaceCount(anew)));
          for (const TopoDS_Shape& face : CellsOf(solid, TopAbs_FACE))  // each is told what became of it
            for (const TopoDS_Face& image : ImagesOf(std::vector{TopoDS::Face(face)}, *result.history))
              EXPECT_EQ(BRepAdaptor_Surface(image).GetType(), BRepAdaptor_Surface(TopoDS::Face(face)).GetType());
          // A face without images passes the loop above unchecked, so removal is asked for
          // separately.
          for (const TopoDS_Shape& face : CellsOf(solid, TopAbs_FACE)) EXPECT_FALSE(result.history->IsRemoved(face));
        }
      }
}

// Files hold the end of a lug and that of its ring apart, though they lie on one plane.
TEST(SeamsAside, ABoreGrowsPastTheBorderBetweenTwoFlatFaces) {
  const auto ring = [](double bore) {
    const TopoDS_Shape lug = BRepPrimAPI_MakeBox(gp_Pnt(0, -11.5, 0), gp_Pnt(42, 11.5, 20)).Solid();
    const TopoDS_Shape whole = BRepAlgoAPI_Fuse(Cylinder({0, 0, 0}, 25, 20), lug).Shape();
    return ToNormalForm(OnlySolidOf(BRepAlgoAPI_Cut(whole, Cylinder({0, 0, -1}, bore, 22)).Shape())).shape;
  };
  const TopoDS_Shape solid = ring(15);
  const std::vector<TopoDS_Face> wall = ContinuedFace(FaceGraph(solid), FaceAt(solid, -15, 0, 10));
  for (const double bore : {17.5, 19., 23.5}) {
    // The wall of the bore faces the axis, so widening is negative: 15 - 17.5 = -2.5. At 23.5 only
    // 1.5 of the ring, whose radius is 25, is left.
    const KernelResult result = OffsetFaces(solid, wall, 15 - bore);
    EXPECT_NEAR(Volume(result.shape), Volume(ring(bore)), 0.01) << bore;
    EXPECT_TRUE(BRepCheck_Analyzer(result.shape).IsValid()) << bore;
  }
}

// A boss or a ball across the end of a plate is divided where the end cuts it, or anywhere else.
TEST(SeamsAside, WhatStandsAcrossAnEndDoesNotHoldIt) {
  const char* const names[] = {"boss", "cone", "ball"};
  const auto plate = [](int kind, double turn, double end) {
    // The round surface begins in this direction. A quarter or three quarters of a turn put that
    // into the plane of the end at x = 80, which runs through the axis of boss and cone.
    const gp_Dir start(std::cos(turn), std::sin(turn), 0);
    const gp_Ax2 foot({80, 30, 0}, gp::DZ(), start), middle({82, 30, 20}, gp::DZ(), start);
    const TopoDS_Shape across = kind == 0   ? BRepPrimAPI_MakeCylinder(foot, 15, 55).Solid()
                                : kind == 1 ? BRepPrimAPI_MakeCone(foot, 18, 10, 55).Solid()
                                            : BRepPrimAPI_MakeSphere(middle, 12).Solid();
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(end, 60, 40).Solid();
    return ToNormalForm(OnlySolidOf(BRepAlgoAPI_Fuse(block, across).Shape())).shape;
  };
  for (const int kind : {0, 1, 2}) {
    // The turn does not alter the volume, so one solid serves as the measure for all four turns.
    const double back = Volume(plate(kind, 0.5, 77));
    // Where the end meets the boss or cone at z = 20, as y. The cone has radius 18 - 8 * 20 / 55 =
    // 15.09 there, which gives 14.91. The ball has no entry, so rounded must not be called for it.
    const double cornerAt[] = {15, 30 - 18 + 8. * 20 / 55};
    const auto rounded = [&](const TopoDS_Shape& solid) {
      return Volume(Fillet(solid, {{{EdgeAt(solid, 80, cornerAt[kind], 20)}, 1.5}}).shape);
    };
    for (const double turn : {0.5, 0., ZavMathPI / 2, 1.5 * ZavMathPI}) {
      SCOPED_TRACE(testing::Message() << names[kind] << " turned by " << turn);
      const TopoDS_Shape solid = plate(kind, turn, 80);
      // Boss and cone part the end into two faces, one on either side. Around the ball it is one
      // face, which both points find.
      const TopoDS_Shape less = OffsetFaces(solid, {FaceAt(solid, 80, 5, 20), FaceAt(solid, 80, 55, 20)}, -3).shape;
      EXPECT_NEAR(Volume(less), back, 0.01);
      EXPECT_TRUE(BRepCheck_Analyzer(less).IsValid());
      if (kind == 2) continue;
      EXPECT_NEAR(rounded(solid), rounded(plate(kind, 0.5, 80)), 0.01);
    }
  }
}
