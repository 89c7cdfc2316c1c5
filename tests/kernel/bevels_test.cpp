// Bevels beside a changed face: the result is the solid bevelled anew.

#include <gtest/gtest.h>

#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepAlgoAPI_Section.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRep_Builder.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom_BezierCurve.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <functional>

#include "BevelledSolids.h"
#include "BevelsToKeep.h"
#include "BlendKernel.h"
#include "ChamferFeaturesKernel.h"
#include "CompanionsKernel.h"
#include "DraftKernel.h"
#include "GainKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

TopoDS_Shape Drilled(const TopoDS_Shape& block, double x, double radius) {
  return ToNormalForm(BRepAlgoAPI_Cut(block, Cylinder({x, 30, -1}, radius, 200))).shape;
}

// --- Solids with a length of their choice: x is the place of the side at the end, z the height
using Recipe = std::function<TopoDS_Shape(double x, double z)>;

TopoDS_Shape AllOver(double x, double z) {
  std::vector<Width> widths;
  for (double end : {0., 1.}) {
    for (double other : {0., 1.}) {
      widths.push_back({{x / 2, 60 * end, z * other}, 2});
      widths.push_back({{x * end, 30, z * other}, 2});
      widths.push_back({{x * end, 60 * other, z / 2}, 2});
    }
  }
  return Bevelled(Block(x, 60, z), widths);
}

// A wider block stands on the bevelled edge, flush with its end: behind its own bevel a corner of the first one is
// left.
TopoDS_Shape BehindAWiderBlock(double x, double z) {
  const TopoDS_Shape wider = BRepPrimAPI_MakeBox(gp_Pnt(0, -10, 0), gp_Pnt(30, 30, z)).Shape();
  return ToNormalForm(BRepAlgoAPI_Fuse(Bevelled(Block(x, 60, z), {{{x / 2, 0, z}, 4}}),
                                       Bevelled(wider, {{{0, 10, z}, 4}, {{15, -10, z}, 4}, {{30, 10, z}, 4}})))
      .shape;
}

// A notch cuts the bevel all around in two. One half is the mirror image of the other: its surfaces look the other way.
TopoDS_Shape OfMirroredHalves(double x, double z) {
  const TopoDS_Shape notch = BRepPrimAPI_MakeBox(gp_Pnt(80, 25, 30), gp_Pnt(200, 31, 200)).Solid();
  const TopoDS_Shape half = BRepAlgoAPI_Cut(
      Bevelled(Rounded(Block(x, 30, z), {{x, 0, z / 2}, {0, 0, z / 2}}, 10), {{{x / 2, 0, z}, 2}}), notch);
  gp_Trsf mirror;
  mirror.SetMirror(gp_Ax2({0, 30, 0}, gp::DY()));
  return ToNormalForm(BRepAlgoAPI_Fuse(half, BRepBuilderAPI_Transform(half, mirror))).shape;
}

// The bevel above a narrow side at the corner does not reach the top: the next ones meet above it.
TopoDS_Shape AboveANarrowSide(double x, double z) {
  constexpr double Width = 3, Narrow = 2;
  TopoDS_Shape solid = Block(x, 60, z);
  const auto cutBeyond = [&](const gp_Pnt& border, const gp_Dir& out) {
    const gp_Ax2 middle(border, out);
    const gp_Vec aside = (gp_Vec(middle.XDirection()) + gp_Vec(middle.YDirection())) * -200;
    solid = BRepAlgoAPI_Cut(solid, BRepPrimAPI_MakeBox(middle.Translated(aside), 400, 400, 200).Solid());
  };
  const gp_Dir narrow(std::sqrt(3), -1, 0);
  const gp_Pnt corner(x - Narrow / 2, 0, z - Width);
  cutBeyond(corner, narrow);
  for (const auto& [border, out] :
       {std::pair(gp_Pnt(x, 0, z - Width), gp::DX()), {corner, -gp::DY()}, {corner, narrow}})
    cutBeyond(border, gp_Vec(out) + gp_Vec(gp::DZ()));
  return ToNormalForm(solid).shape;
}

TEST(BevelsBesideMovedFaces, KeepTheirWidths) {
  const struct {
    const char* what;
    Recipe make;
  } cases[] = {
      {"one edge",
       [](double x, double z) {
         return Bevelled(Block(x, 60, z), {{{x, 30, z}, 4}});
       }},
      {"two widths",
       [](double x, double z) {
         return Bevelled(Block(x, 60, z), {{{x, 30, z}, 3, 7, {x, 30, z / 2}}});
       }},
      {"three bevels in a corner",
       [](double x, double z) {
         return Bevelled(Block(x, 60, z), {{{x, 30, z}, 4}, {{x / 2, 0, z}, 4}, {{x, 0, z / 2}, 4}});
       }},
      {"a corner of three widths",
       [](double x, double z) {
         return Bevelled(Block(x, 60, z), {{{x, 30, z}, 2}, {{x / 2, 0, z}, 3}, {{x, 0, z / 2}, 4}});
       }},
      {"all edges", AllOver},
      {"around a hole",
       [](double x, double z) {
         return Bevelled(Drilled(Block(x, 60, z), 50, 8), {{{58, 30, z}, 2}, {{42, 30, z}, 2}});
       }},
      {"over rounded corners",
       [](double x, double z) {
         return Bevelled(Rounded(Block(x, 60, z), {{x, 0, z / 2}, {x, 60, z / 2}}, 10), {{{x / 2, 0, z}, 3}});
       }},
      {"over rounds as wide as they are",
       [](double x, double z) {
         return Bevelled(Rounded(Block(x, 60, z), {{x, 0, z / 2}, {x, 60, z / 2}}, 3), {{{x / 2, 0, z}, 3}});
       }},
      {"behind a wider block", BehindAWiderBlock},
      {"two halves", OfMirroredHalves},
      {"with a notch beside it",  // whose wall runs along the bevel
       [](double x, double z) {
         const TopoDS_Shape notch = BRepPrimAPI_MakeBox(gp_Pnt(40, -1, -1), gp_Pnt(50, 2, 200)).Solid();
         return ToNormalForm(BRepAlgoAPI_Cut(Bevelled(Block(x, 60, z), {{{x / 2, 0, z}, 4}}), notch)).shape;
       }},
      {"a rounded border",
       [](double x, double z) {
         return Rounded(Bevelled(Block(x, 60, z), {{{x, 30, z}, 8}}), {{x - 8, 30, z}}, 3);
       }},
      {"a border so widely rounded that less than half of the bevel is left",
       [](double x, double z) {
         return Rounded(Bevelled(Block(x, 60, z), {{{x, 30, z}, 4}}), {{x - 4, 30, z}}, 8);
       }},
  };
  for (const auto& each : cases) {
    const TopoDS_Shape before = each.make(100, 40);
    const std::vector<BevelToKeep> bevels = BevelsOf(before);
    EXPECT_FALSE(bevels.empty()) << each.what;
    for (const double by : {7., -3.}) {
      gp_Trsf up, out;
      up.SetTranslation({0, 0, by}), out.SetTranslation({by, 0, 0});
      SCOPED_TRACE(by);
      try {
        ExpectSame(MoveFaces(before, {FaceAt(before, 30, 30, 40)}, up, true, bevels).shape, each.make(100, 40 + by),
                   each.what);
        ExpectSame(MoveFaces(before, {FaceAt(before, 100, 30, 15)}, out, true, bevels).shape, each.make(100 + by, 40),
                   each.what);
        ExpectSame(OffsetFaces(before, {{{FaceAt(before, 100, 30, 15)}, by}, {{FaceAt(before, 30, 30, 40)}, by}}, false,
                               true, bevels)
                       .shape,
                   each.make(100 + by, 40 + by), each.what);
      } catch (const KernelFailure& failure) {
        ADD_FAILURE() << each.what << ": " << failure.what();
      }
    }
  }
}

// Nobody tells what is left of the bevel above a narrow side, when that is no bevel itself.
TEST(BevelsBesideMovedFaces, TakeAlongWhatTheyHaveCutOff) {
  const TopoDS_Shape before = AboveANarrowSide(100, 40);
  std::vector<BevelToKeep> bevels = BevelsOf(before);
  std::erase_if(bevels, [](const BevelToKeep& bevel) {
    return std::abs(PlaneNear(bevel.faces[0]).Axis().Direction().Z()) < 0.1;
  });
  EXPECT_EQ(bevels.size(), 2);
  for (const double by : {7., -3.}) {
    gp_Trsf up;
    up.SetTranslation({0, 0, by});
    const TopoDS_Face top = FaceAt(before, 30, 30, 40);
    ExpectSame(MoveFaces(before, {top}, up, true, bevels).shape, AboveANarrowSide(100, 40 + by), "");
  }
}

// A slope at a round corner has cut off the bevel there from the top, but not those beside it.
TEST(BevelsBesideMovedFaces, TakeTheChainAlongBelowASlope) {
  const auto make = [](double z) {
    const TopoDS_Shape plate = Rounded(Block(100, 60, z), {{100, 0, z / 2}}, 10);
    const gp_Ax2 slope({92, 8, 40}, gp_Dir(1, -1, 4.7), gp_Dir(1, 1, 0));
    const gp_Vec aside = (gp_Vec(slope.XDirection()) + gp_Vec(slope.YDirection())) * -20;
    const TopoDS_Shape above = BRepPrimAPI_MakeBox(slope.Translated(aside), 40, 40, 20).Solid();
    return ToNormalForm(BRepAlgoAPI_Cut(Bevelled(plate, {{{50, 0, z}, 3}}), above)).shape;
  };
  const TopoDS_Shape before = make(40);
  const TopoDS_Face top = FaceAt(before, 30, 30, 40);
  const std::vector<BevelToKeep> bevels = {{{FaceAt(before, 50, 1.5, 38.5)}, {{top}, {FaceAt(before, 50, 0, 20)}}},
                                           {{FaceAt(before, 98.5, 40, 38.5)}, {{top}, {FaceAt(before, 100, 40, 20)}}}};
  for (const double by : {0.3, -0.3}) {
    gp_Trsf up;
    up.SetTranslation({0, 0, by});
    ExpectSame(MoveFaces(before, {top}, up, true, bevels).shape, make(40 + by), "");
  }
}

// It hides the upper border of one piece of their chain, and a little of the next one.
TEST(BevelsBesideMovedFaces, LeaveWhatStandsOnTwoOfThem) {
  const auto make = [](double y) {
    const TopoDS_Shape plate = BRepPrimAPI_MakeBox(gp_Pnt(0, y, 0), gp_Pnt(100, 60, 40)).Solid();
    const TopoDS_Shape post = BRepPrimAPI_MakeBox(gp_Pnt(0, 1.5, 35), gp_Pnt(92, 30, 60)).Solid();
    const TopoDS_Shape bevelled = Bevelled(Rounded(plate, {{100, y, 20}}, 10), {{{45, y, 40}, 3}});
    return ToNormalForm(BRepAlgoAPI_Fuse(bevelled, post)).shape;
  };
  const TopoDS_Shape before = make(0);
  for (const double by : {0.3, -0.3}) {
    gp_Trsf way;
    way.SetTranslation({0, by, 0});
    ExpectSame(MoveFaces(before, {FaceAt(before, 30, 0, 20)}, way, true, BevelsOf(before)).shape, make(by), "");
  }
}

// Something has cut into the third bevel of a corner, so that nobody tells it for one.
TEST(BevelsBesideMovedFaces, TakeTheCornerBesideAnUnknownOneAlong) {
  const auto make = [](double x) {
    return Bevelled(Block(x, 60, 40), {{{x, 30, 40}, 4}, {{x / 2, 0, 40}, 4}, {{x, 0, 20}, 4}});
  };
  const TopoDS_Shape before = make(100);
  std::vector<BevelToKeep> bevels = BevelsOf(before);
  const TopoDS_Face unknown = FaceAt(before, 50, 2, 38);
  std::erase_if(bevels, [&](const BevelToKeep& bevel) { return bevel.faces[0].IsSame(unknown); });
  EXPECT_EQ(bevels.size(), 2);
  for (const double by : {3., -3.}) {
    gp_Trsf out;
    out.SetTranslation({by, 0, 0});
    ExpectSame(MoveFaces(before, {FaceAt(before, 100, 30, 15)}, out, true, bevels).shape, make(100 + by), "");
  }
}

// The side at the end of a block turns about its lower edge.
TEST(BevelsBesideMovedFaces, LeanAlong) {
  const double lean = 5 * std::numbers::pi / 180;
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1({100, 0, 0}, gp::DY()), -lean);
  const auto block = [&](bool leans) {
    const TopoDS_Shape straight = Block(100, 60, 40);
    return leans ? MoveFaces(straight, {FaceAt(straight, 100, 30, 20)}, turn).shape : straight;
  };
  const double shift = 40 * std::tan(lean);
  const struct {
    const char* what;
    std::function<std::vector<Width>(double shift)> widths;
  } cases[] = {
      {"top",
       [](double s) {
         return std::vector<Width>{{{100 - s, 30, 40}, 4}};
       }},
      {"two widths",
       [](double s) {
         return std::vector<Width>{{{100 - s, 30, 40}, 3, 7, {50, 30, 40}}};
       }},
      {"upright",
       [](double s) {
         return std::vector<Width>{{{100 - s / 2, 0, 20}, 4}};
       }},
      {"a corner",
       [](double s) {
         return std::vector<Width>{{{100 - s, 30, 40}, 4}, {{100 - s / 2, 0, 20}, 4}, {{50, 0, 40}, 4}};
       }},
  };
  for (const auto& each : cases) {
    const TopoDS_Shape before = Bevelled(block(false), each.widths(0));
    try {
      ExpectSame(MoveFaces(before, {FaceAt(before, 100, 30, 20)}, turn, true, BevelsOf(before)).shape,
                 Bevelled(block(true), each.widths(shift)), each.what);
    } catch (const KernelFailure& failure) {
      ADD_FAILURE() << each.what << ": " << failure.what();
    }
  }
}

// A width on top and an angle to it.
TEST(BevelsBesideMovedFaces, KeepTheirAngleWhereThatWasGiven) {
  const double lean = 5 * std::numbers::pi / 180, angle = std::numbers::pi / 6;
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1({100, 0, 0}, gp::DY()), -lean);
  const auto bevelled = [&](const TopoDS_Shape& block) {
    const TopoDS_Edge edge = EdgeAt(block, 100, 30, 40);
    return Chamfer(block, {{{edge}, 4, 0, angle, {FaceAt(block, 50, 30, 40)}}}).shape;
  };
  const TopoDS_Shape block = Block(100, 60, 40), before = bevelled(block);
  const TopoDS_Face side = FaceAt(before, 100, 30, 20);
  const std::vector<BevelToKeep> bevels{{{FaceAt(before, 98, 30, 39)}, {{FaceAt(before, 50, 30, 40)}, {side}}, true}};
  ExpectSame(MoveFaces(before, {side}, turn, true, bevels).shape,
             bevelled(MoveFaces(block, {FaceAt(block, 100, 30, 20)}, turn).shape), "30 degrees");
}

// Above a round of their width, two slopes run on into a cone, which has its tip in the corner of the top. That rises,
// so that the slopes meet above the tip, and comes back.
TEST(BevelsBesideMovedFaces, MeetInTheTipOfTheirConeAgain) {
  const TopoDS_Shape before = Bevelled(Rounded(Block(20, 20, 10), {{20, 20, 5}}, 3), {{{20, 8, 10}, 3}});
  const TopoDS_Shape higher = OffsetFaces(before, {FaceAt(before, 5, 5, 10)}, 1).shape;
  const TopoDS_Shape after = OffsetFaces(higher, {FaceAt(higher, 5, 5, 11)}, -1).shape;
  EXPECT_TRUE(IsSolid(after, Volume(before), FaceCount(before)));
}

// What leads such bevels around a corner is no cone: each of its sections goes where the sides lead it.
// The slope has taken the upper border of a bevel away, but not that of the cone around the corner.
TEST(BevelsBesideMovedFaces, GoOnBelowASlope) {
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(-1, 26, 51), gp_Pnt(-1, -14, 29), gp_Pnt(-1, -14, 51), true);
  const TopoDS_Shape slope = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(200, 0, 0));
  const auto make = [&](double z) {
    const TopoDS_Shape rim = Bevelled(Rounded(Block(100, 60, z), {{100, 0, z / 2}}, 10), {{{50, 0, z}, 4}});
    return ToNormalForm(BRepAlgoAPI_Cut(rim, slope)).shape;
  };
  const TopoDS_Shape before = make(40);
  EXPECT_EQ(BevelsOf(before).size(), 1);
  for (const double by : {0.3, -0.3}) {
    gp_Trsf up;
    up.SetTranslation({0, 0, by});
    ExpectSame(MoveFaces(before, {FaceAt(before, 30, 30, 40)}, up, true, BevelsOf(before)).shape, make(40 + by), "");
  }
}

// Some systems close the cone above a round corner with its whole tip, which then stands on the top.
TEST(BevelsBesideMovedFaces, TakeTheTipOfTheirConeAlong) {
  const auto make = [](double z) {
    const TopoDS_Shape plate = Bevelled(Rounded(Block(100, 60, z), {{100, 0, z / 2}}, 5), {{{50, 0, z}, 4}});
    const TopoDS_Shape cone = BRepPrimAPI_MakeCone(gp_Ax2({95, 5, z - 4}, gp::DZ()), 5, 0, 5).Solid();
    const TopoDS_Shape joined = ToNormalForm(BRepAlgoAPI_Fuse(plate, cone)).shape;
    return WithoutSeams(joined, {EdgeAt(joined, 95 + std::sqrt(0.5), 5 - std::sqrt(0.5), z)}).shape;
  };
  const TopoDS_Shape before = make(40);
  for (const double by : {2., -2.}) {
    gp_Trsf up;
    up.SetTranslation({0, 0, by});
    ExpectSame(MoveFaces(before, {FaceAt(before, 30, 30, 40)}, up, true, BevelsOf(before)).shape, make(40 + by), "");
  }
}

TEST(BevelsBesideMovedFaces, KeepTheirWidthsAroundCornersOfLeaningSides) {
  const auto make = [](double height) {
    const TopoDS_Shape block = Rounded(Block(40, 30, height), {{0, 0, height / 2}}, 5);
    BRepOffsetAPI_DraftAngle leaning(block);
    for (const gp_Pnt& side : {gp_Pnt(20, 0, 3), gp_Pnt(40, 15, 3), gp_Pnt(20, 30, 3)})
      leaning.Add(FaceAt(block, side.X(), side.Y(), side.Z()), gp::DZ(), 0.05, gp_Pln(gp::XOY()));
    leaning.Build();
    const TopoDS_Shape solid = ToNormalForm(leaning.Shape()).shape;
    return Bevelled(solid, {{{20, height * std::tan(0.05), height}, 1}});
  };
  const TopoDS_Shape before = make(10);
  for (const double by : {-1., 0.1, 1.}) {
    gp_Trsf up;
    up.SetTranslation(gp_Vec(0, 0, by));
    const TopoDS_Shape after = MoveFaces(before, {FaceAt(before, 20, 15, 10)}, up, true, BevelsOf(before)).shape,
                       wanted = make(10 + by);
    EXPECT_TRUE(IsSolid(after, Volume(wanted), FaceCount(wanted), 1e-2)) << by;
  }
}

// Around round corners that lean, a wide bevel is a rough free form. Its straight borders go along with it.
TEST(BevelsBesideMovedFaces, KeepTheirBordersAroundLeaningCorners) {
  constexpr double Length = 67.5, Width = 31.3, Lean = 2.5 * std::numbers::pi / 180;
  const auto make = [](double height) {
    const TopoDS_Shape block = Block(Length, Width, height);
    BRepOffsetAPI_DraftAngle leaning(block);
    for (const gp_Pnt& side : {gp_Pnt(9, 0, 5), gp_Pnt(0, 9, 5), gp_Pnt(Length, 9, 5), gp_Pnt(9, Width, 5)})
      leaning.Add(FaceAt(block, side.X(), side.Y(), side.Z()), gp::DZ(), Lean, gp_Pln(gp::XOY()));
    leaning.Build();
    const double in = std::tan(Lean) * height, x = in / 2, y = in / 2, z = height / 2;
    const TopoDS_Shape solid =
        Rounded(ToNormalForm(leaning.Shape()).shape,
                {{x, y, z}, {Length - x, y, z}, {x, Width - y, z}, {Length - x, Width - y, z}}, 1.6);
    BRepFilletAPI_MakeChamfer rim(solid);
    rim.Add(1.3, EdgeAt(solid, Length / 2, in, height));
    return ToNormalForm(rim.Shape()).shape;
  };
  const TopoDS_Shape before = make(18.7);
  gp_Trsf down;
  down.SetTranslation({0, 0, -0.075});
  const TopoDS_Shape after = MoveFaces(before, {FaceAt(before, 30, 15, 18.7)}, down, true, BevelsOf(before)).shape;
  constexpr double Measured = 0.3;  // the kernel tells the volume below rough free forms no better
  EXPECT_TRUE(IsSolid(after, Volume(make(18.625)), FaceCount(before), Measured));
  EXPECT_EQ(FaceCount(after), 18);
}

TEST(Bevels, LeaveOneFaceAtEachRoundCornerThatLeans) {
  constexpr double Lean = 3 * std::numbers::pi / 180, Height = 20;
  const TopoDS_Shape block = Block(60, 30, Height);
  BRepOffsetAPI_DraftAngle leaning(block);
  for (const gp_Pnt& side : {gp_Pnt(9, 0, 5), gp_Pnt(0, 9, 5), gp_Pnt(60, 9, 5), gp_Pnt(9, 30, 5)})
    leaning.Add(FaceAt(block, side.X(), side.Y(), side.Z()), gp::DZ(), Lean, gp_Pln(gp::XOY()));
  leaning.Build();
  const double in = std::tan(Lean) * Height, x = in / 2, z = Height / 2;
  const TopoDS_Shape solid =
      Rounded(ToNormalForm(leaning.Shape()).shape, {{x, x, z}, {60 - x, x, z}, {x, 30 - x, z}, {60 - x, 30 - x, z}}, 3);
  const TopoDS_Shape bevelled = Chamfer(solid, {{{EdgeAt(solid, 30, in, Height)}, 1.3}}).shape;
  EXPECT_EQ(FaceCount(bevelled), FaceCount(solid) + 8);
}

// Below a leaning top the bevel around a round corner is a free form, which goes along the walls as it is.
TEST(BevelsBesideMovedFaces, SlideAlongTheWallsBelowALeaningTop) {
  const auto make = [](double height, double side) {
    const gp_Pnt low(20, side, height - 20), high(0, side, height);
    BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, side, 0), gp_Pnt(20, side, 0), low, high, true);
    const TopoDS_Shape wedge =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 30 - side, 0));
    return Bevelled(Rounded(ToNormalForm(wedge).shape, {{20, side, 2}}, 1.5), {{{10, side, height - 10}, 1}});
  };
  const TopoDS_Shape before = make(30, 0);
  const double lean = std::atan(1);
  for (const double by : {-1., 0.1, 1.}) {
    gp_Trsf up, out;
    up.SetTranslation(gp_Vec(std::sin(lean), 0, std::cos(lean)) * by), out.SetTranslation(gp_Vec(0, -by, 0));
    const TopoDS_Shape higher = MoveFaces(before, {FaceAt(before, 10, 15, 20)}, up, true, BevelsOf(before)).shape,
                       wider = MoveFaces(before, {FaceAt(before, 10, 0, 5)}, out, true, BevelsOf(before)).shape;
    EXPECT_TRUE(IsSolid(higher, Volume(make(30 + by / std::cos(lean), 0)), FaceCount(before), 1e-3)) << by;
    EXPECT_TRUE(IsSolid(wider, Volume(make(30, -by)), FaceCount(before), 1e-3)) << by;
  }
}

// Around uprights and bores they are no cones any more then.
TEST(BevelsBesideMovedFaces, KeepTheirWidthsBelowALeaningTop) {
  constexpr double Lean = std::numbers::pi / 180, Bore = 5, Wide = 0.5;
  gp_Trsf lean;
  lean.SetRotation(gp_Ax1({30, 15, 20}, {1, 2, 0}), Lean);
  const auto bevelled = [](const gp_Trsf& lean, const std::vector<gp_Pnt>& edges) {
    const TopoDS_Shape above = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, 20), gp_Pnt(110, 80, 100)).Solid();
    const TopoDS_Shape block = BRepAlgoAPI_Cut(Block(60, 30, 30), BRepBuilderAPI_Transform(above, lean, true).Shape());
    const TopoDS_Shape round = Rounded(ToNormalForm(block).shape, {{60, 0, 10}, {60, 30, 10}}, 5);
    std::vector<Width> widths;
    for (const gp_Pnt& edge : edges) widths.push_back({edge, Wide});
    return Bevelled(ToNormalForm(BRepAlgoAPI_Cut(round, Cylinder({20, 15, -1}, Bore, 40))).shape, widths);
  };
  const TopoDS_Shape block = bevelled({}, {{30, 0, 20}, {20, 15 + Bore, 20}}), wanted = bevelled(lean, {{30, 0, 20}});
  const double mouth = Wide * Wide / 2 * 2 * std::numbers::pi * (Bore + Wide / 3);
  const KernelResult leaning = MoveFaces(block, {FaceAt(block, 40, 15, 20)}, lean, true, BevelsOf(block));
  EXPECT_TRUE(IsSolid(leaning.shape, Volume(wanted) - mouth, FaceCount(wanted) + 2));
}

TEST(BevelsBesideMovedFaces, GetPastTheNextSide) {
  const auto half = [](double side, double z) {
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(0, side, z), gp_Pnt(40, 30, z + 20)).Solid();
    return Bevelled(block, {{{0, side, z + 10}, 0.4}, {{40, side, z + 10}, 0.4}});
  };
  const auto make = [&](double side) {
    const TopoDS_Shape upper = Rounded(half(side, 20), {{20, side, 40}}, 1);
    ShapeUpgrade_UnifySameDomain whole(BRepAlgoAPI_Fuse(half(0, 0), upper));
    whole.Build();
    return ToNormalForm(whole.Shape()).shape;
  };
  for (const auto& [from, to] : {std::pair(-0.02, 0.1), std::pair(0.02, -0.1)}) {
    const TopoDS_Shape before = make(from);
    gp_Trsf way;
    way.SetTranslation(gp_Vec(0, to - from, 0));
    ExpectSame(MoveFaces(before, {FaceAt(before, 20, from, 30)}, way, true, BevelsOf(before)).shape, make(to),
               to < 0 ? "outwards" : "inwards");
  }
}

// The side winds to and fro: its round rolls along the next one, and the cones above them touch elsewhere then.
TEST(BevelsBesideMovedFaces, TouchAboveAWindingSide) {
  const auto make = [](double side, double near, double far) {
    constexpr double STEP = 5;
    const double rise = near + far - (STEP - side), end = 40 - std::sqrt(std::pow(near + far, 2) - rise * rise);
    const gp_Pnt first(end, side + near, 0), second(40, STEP - far, 0);
    const gp_Pnt touch = first.Translated(gp_Vec(first, second) * (near / (near + far)));
    const auto arc = [](const gp_Pnt& from, const gp_Pnt& centre, const gp_Pnt& to) {
      const gp_Vec middle = gp_Vec(centre, from) + gp_Vec(centre, to);
      const gp_Pnt between = centre.Translated(middle.Normalized() * centre.Distance(from));
      return BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, between, to).Value());
    };
    const std::vector<gp_Pnt> rest{{40, STEP, 0}, {60, STEP, 0}, {60, 40, 0}, {0, 40, 0}, {0, side, 0}, {end, side, 0}};
    BRepBuilderAPI_MakeWire outline;
    for (size_t i = 1; i < rest.size(); i++) outline.Add(BRepBuilderAPI_MakeEdge(rest[i - 1], rest[i]));
    outline.Add(arc(rest.back(), first, touch)), outline.Add(arc(touch, second, rest.front()));
    const TopoDS_Shape plate = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 0, 10));
    return Bevelled(ToNormalForm(plate).shape, {{{10, side, 10}, 1}});
  };
  for (const auto& [near, far] : {std::pair(6., 6.), std::pair(8., 4.), std::pair(4., 8.)})
    for (const double by : {-0.5, 0.1}) {
      const TopoDS_Shape before = make(0, near, far);
      gp_Trsf out;
      out.SetTranslation(gp_Vec(0, -by, 0));
      ExpectSame(MoveFaces(before, {FaceAt(before, 10, 0, 5)}, out, true, BevelsOf(before)).shape, make(-by, near, far),
                 std::to_string(near).c_str());
    }
}

// Files divide such a bevel anywhere, and lead its borders a little beside it: its pieces stay together.
TEST(BevelsBesideMovedFaces, SlideInSeveralPieces) {
  const auto make = [](double height) {
    const double end = (height / 2 - 10) / 1.1;  // the side there leans, too
    const gp_Pnt low(40, 0, height - 8), high(end, 0, height - 0.2 * end);
    BRepBuilderAPI_MakePolygon outline(gp_Pnt(-10, 0, 0), gp_Pnt(40, 0, 0), low, high, true);
    const TopoDS_Shape wedge = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 30, 0));
    return Bevelled(Rounded(ToNormalForm(wedge).shape, {{40, 0, 2}}, 5),
                    {{{20, 0, height - 4}, 1}, {{end, 15, height - 0.2 * end}, 1}});
  };
  const TopoDS_Shape whole = make(20);
  BRepAlgoAPI_Section seam(FaceAt(whole, 38.5, 1.5, 12), gp_Pln({37, 0, 0}, gp::DX()));
  BRepAlgoAPI_Splitter divided;
  TopTools_ListOfShape solids, seams;
  solids.Append(whole), seams.Append(TopExp_Explorer(seam.Shape(), TopAbs_EDGE).Current());
  divided.SetArguments(solids), divided.SetTools(seams), divided.Build();
  const TopoDS_Shape before = TopExp_Explorer(divided.Shape(), TopAbs_SOLID).Current();
  ASSERT_EQ(FaceCount(before), FaceCount(whole) + 1);
  for (TopExp_Explorer face(before, TopAbs_FACE); face.More(); face.Next())
    if (BRepAdaptor_Surface(TopoDS::Face(face.Current())).GetType() == GeomAbs_BSplineSurface)
      for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More(); edge.Next())
        BRep_Builder().UpdateEdge(TopoDS::Edge(edge.Current()), LengthTolerance / 4);
  const double lean = std::atan(0.2);
  for (const double by : {0.1, 1.}) {
    gp_Trsf up;
    up.SetTranslation(gp_Vec(std::sin(lean), 0, std::cos(lean)) * by);
    const TopoDS_Shape after = MoveFaces(before, {FaceAt(before, 20, 15, 16)}, up, true, BevelsOf(before)).shape;
    EXPECT_TRUE(IsSolid(after, Volume(make(20 + by / std::cos(lean))), FaceCount(before), 1e-3)) << by;
  }
}

// Where a bore leaves through a rounded edge, its bevel gets ever steeper towards the next side.
TEST(BevelsBesideMovedFaces, RunOverARoundedEdge) {
  const auto make = [](double side) {
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(0, side, 0), gp_Pnt(20, 20, 20)).Solid();
    const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({10, 3.4, 10}, gp::DX()), 3, 20).Solid();
    const TopoDS_Shape solid = ToNormalForm(BRepAlgoAPI_Cut(Rounded(block, {{20, side, 10}}, 1), bore)).shape;
    return Bevelled(solid, {{{20, 6.4, 10}, 0.4}});
  };
  const TopoDS_Shape before = make(0);
  const TopoDS_Face steep = FaceAt(before, 19.7, 0.6, 10);
  EXPECT_TRUE(std::ranges::any_of(BevelsOf(before), [&](const BevelToKeep& bevel) {
    return std::ranges::any_of(bevel.faces, [&](const TopoDS_Face& face) { return face.IsSame(steep); });
  }));
  for (const double by : {-0.05, 0.05}) {
    gp_Trsf out;
    out.SetTranslation(gp_Vec(0, -by, 0));
    const TopoDS_Shape after = MoveFaces(before, {FaceAt(before, 10, 0, 10)}, out, true, BevelsOf(before)).shape;
    EXPECT_TRUE(IsSolid(after, Volume(make(-by)), FaceCount(before), 0.03)) << by;  // builders shape it a little else
  }
}

// A groove may leave so little of a bevel's border that nobody takes what is left for one. Another bevel of the chain
// runs along a side that leans, so that it slides.
TEST(BevelsBesideMovedFaces, TakeAPieceOfTheirChainAlong) {
  const auto make = [](double height) {
    const TopoDS_Shape block = Rounded(Block(40, 30, height), {{40, 0, height / 2}}, 5);
    BRepOffsetAPI_DraftAngle leaning(block);
    leaning.Add(FaceAt(block, 0, 15, 3), gp::DZ(), 0.3, gp_Pln(gp::XOY()));
    leaning.Build();
    return Bevelled(ToNormalForm(leaning.Shape()).shape,
                    {{{20, 0, height}, 1}, {{height * std::tan(0.3), 15, height}, 1}});
  };
  const TopoDS_Shape before = make(10);
  const TopoDS_Face piece = FaceAt(before, 39.5, 15, 9.5);
  std::vector<BevelToKeep> bevels = BevelsOf(before);
  for (BevelToKeep& bevel : bevels)
    std::erase_if(bevel.faces, [&](const TopoDS_Face& face) { return face.IsSame(piece); });
  std::erase_if(bevels, [](const BevelToKeep& bevel) { return bevel.faces.empty(); });
  for (const double by : {-0.2, 0.2}) {
    gp_Trsf up;
    up.SetTranslation(gp_Vec(0, 0, by));
    ExpectSame(MoveFaces(before, {FaceAt(before, 20, 15, 10)}, up, true, bevels).shape, make(10 + by), "");
  }
}

// Only callers know the wide one: by its form it could be a slope.
TEST(BevelsBesideMovedFaces, OneRestsOnTheOther) {
  const auto make = [](double x, double z) {
    return Bevelled(Bevelled(Block(x, 60, z), {{{x, 30, z}, 8}}), {{{x - 8, 30, z}, 2}});
  };
  const TopoDS_Shape before = make(100, 40);
  const TopoDS_Face top = FaceAt(before, 50, 30, 40), side = FaceAt(before, 100, 30, 20),
                    wide = FaceAt(before, 97, 30, 35), narrow = FaceAt(before, 92, 30, 39.4);
  const std::vector<FacesToOffset> offsets{{{top}, 5}, {{side}, -3}};
  // The sides of the wide bevel may be told as they are now, or as they were when it was made.
  for (const TopoDS_Face& upper : {top, narrow}) {
    const std::vector<BevelToKeep> bevels{{{narrow}, {{top}, {wide}}}, {{wide}, {{upper}, {side}}}};
    ExpectSame(OffsetFaces(before, offsets, false, true, bevels).shape, make(97, 45), "both known");
  }
  const TopoDS_Shape stretched = OffsetFaces(before, offsets, false, true).shape;
  EXPECT_GT(std::abs(Volume(stretched) - Volume(make(97, 45))), 1) << "plain slopes get longer";
}

// Two of one width leave corners in which four faces meet. Seams may divide the bevels along the walls of the notch,
// that along its floor, or all of them.
TEST(BevelsBesideMovedFaces, EndAtTheWallsOfTheirNotch) {
  const auto make = [](double width) {
    const TopoDS_Shape notch = BRepPrimAPI_MakeBox(gp_Pnt(10, 10, -1), gp_Pnt(20, 19, 11)).Solid();
    return Bevelled(BRepAlgoAPI_Cut(Block(30, 18, 10), notch),
                    {{{15, 10, 10}, width}, {{10, 14, 10}, 1.2}, {{20, 14, 10}, 1.4}});
  };
  const auto divided = [](const TopoDS_Shape& solid, const gp_Pnt& corner) {
    const TopoDS_Shape beyond = BRepPrimAPI_MakeBox(corner, gp_Pnt(40, 40, 40)).Solid();
    return BRepAlgoAPI_Fuse(BRepAlgoAPI_Cut(solid, beyond), BRepAlgoAPI_Common(solid, beyond)).Shape();
  };
  const auto expectMoved = [&](const TopoDS_Shape& before, double from, double to) {
    std::vector<TopoDS_Face> bevel = {FaceAt(before, 15, 10 - from / 2, 10 - from / 2)};
    const TopoDS_Face rest = FaceAt(before, 20.2, 10.2 - from, 9.8);
    if (!rest.IsSame(bevel.front())) bevel.push_back(rest);
    gp_Trsf sink;
    sink.SetTranslation(gp_Vec(0, from - to, from - to) / 2);
    const TopoDS_Shape after = MoveFaces(before, bevel, sink).shape, wanted = make(to);
    EXPECT_TRUE(IsValid(after)) << from << " to " << to;
    EXPECT_NEAR(Volume(after), Volume(wanted), 1e-5) << from << " to " << to;
    EXPECT_NEAR(Volume(BRepAlgoAPI_Cut(after, wanted)), 0, 1e-5) << from << " to " << to;
  };
  const TopoDS_Shape whole = make(1), across = divided(whole, {-1, 10, -1}), along = divided(whole, {20, -1, -1});
  for (const TopoDS_Shape& before : {whole, across, along, divided(along, {-1, 10, -1})})
    for (const double width : {1.3, 2., 3.}) expectMoved(before, 1, width);
  for (const double from : {1.2, 1.4})
    for (const double to : {from - 0.6, from + 0.6}) expectMoved(make(from), from, to);
}

TEST(BevelsBesideMovedFaces, MeetAtTheCornersOfABoss) {
  const auto make = [](double width) {
    const TopoDS_Shape boss = BRepPrimAPI_MakeBox(gp_Pnt(20, 20, 5), gp_Pnt(40, 40, 20)).Solid();
    return Bevelled(BRepAlgoAPI_Fuse(Block(60, 60, 10), boss),
                    {{{30, 20, 10}, width}, {{40, 30, 10}, 2}, {{30, 40, 10}, 2}, {{20, 30, 10}, 2}});
  };
  const TopoDS_Shape before = make(2);
  for (const double width : {1., 3.}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(0, 2 - width, width - 2) / 2);
    ExpectSame(MoveFaces(before, {FaceAt(before, 30, 19, 11)}, way).shape, make(width),
               width > 2 ? "wider" : "narrower");
  }
}

// Nobody can shape the patch that leads them round the corner anew: it goes along as it is, and the walls get longer.
TEST(BevelsBesideMovedFaces, TakeFreeFormCornersAlong) {
  const auto outline = [](double inset, double z) {
    const auto at = [&](double x, double y) { return gp_Pnt(x, y, z); };
    const double low = inset, high = 20 - inset, bent = 19.4 - inset;
    TColgp_Array1OfPnt poles(1, 3);
    poles(1) = at(high, 16), poles(2) = at(bent, bent), poles(3) = at(16, high);
    BRepBuilderAPI_MakeWire wire;
    const std::vector<gp_Pnt> corners = {poles(3), at(low, high), at(low, low), at(high, low), poles(1)};
    for (size_t i = 1; i < corners.size(); i++) wire.Add(BRepBuilderAPI_MakeEdge(corners[i - 1], corners[i]));
    wire.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    return wire.Wire();
  };
  const auto make = [&](double height) {
    BRepOffsetAPI_ThruSections rim(true, true);
    rim.AddWire(outline(0, height - 1)), rim.AddWire(outline(1, height));
    const TopoDS_Shape plate = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline(0, 0)), gp_Vec(0, 0, height - 1));
    return ToNormalForm(BRepAlgoAPI_Fuse(plate, rim.Shape())).shape;
  };
  const TopoDS_Shape before = make(5);
  for (const double by : {-2., 0.1, 3.}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(0, 0, by));
    ExpectSame(MoveFaces(before, {FaceAt(before, 10, 10, 5)}, way, true, BevelsOf(before)).shape, make(5 + by),
               std::to_string(by).c_str());
  }
}

// Files with rough walls say so in their tolerances. There a free-form bevel keeps its sections, and these stay on the
// walls.
TEST(BevelsBesideMovedFaces, SlideAlongRoughWalls) {
  const auto outline = [](double inset, double z) {
    const double low = inset, high = 20 - inset, bent = 19 - inset;
    TColgp_Array1OfPnt poles(1, 3);
    poles(1) = {high, 14, z}, poles(2) = {bent, bent, z}, poles(3) = {14, high, z};
    BRepBuilderAPI_MakeWire wire;
    const std::vector<gp_Pnt> corners = {poles(3), {low, high, z}, {low, low, z}, {high, low, z}, poles(1)};
    for (size_t i = 1; i < corners.size(); i++) wire.Add(BRepBuilderAPI_MakeEdge(corners[i - 1], corners[i]));
    wire.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    return wire.Wire();
  };
  const auto make = [&](double height) {
    BRepOffsetAPI_ThruSections walls(true, true);
    walls.AddWire(outline(0, 0)), walls.AddWire(outline(0.1 * height, height));
    const double low = 0.1 * height, high = 20 - low;
    const gp_Pnt curve((high + 19 - low) / 2, (high + 19 - low) / 2, height);
    return Bevelled(ToNormalForm(walls.Shape()).shape, {{curve, 1}, {{high, 7, height}, 1}, {{7, high, height}, 1}});
  };
  const TopoDS_Shape before = make(5);
  const TopoDS_Face bevel = FaceAt(before, 17.6, 17.6, 4.5);
  for (const TopoDS_Shape& edge : CellsOf(bevel, TopAbs_EDGE)) BRep_Builder().UpdateEdge(TopoDS::Edge(edge), 2e-4);
  for (const TopoDS_Shape& corner : CellsOf(bevel, TopAbs_VERTEX))
    BRep_Builder().UpdateVertex(TopoDS::Vertex(corner), 4e-4);
  for (const double by : {-0.2, 0.2}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(0, 0, by));
    const TopoDS_Shape moved = MoveFaces(before, {FaceAt(before, 10, 10, 5)}, way, true, BevelsOf(before)).shape;
    const TopoDS_Shape wanted = make(5 + by);
    EXPECT_TRUE(IsSolid(moved, Volume(wanted), FaceCount(wanted), 0.01)) << by;
  }
}

// Below an arched underside, around the mouth of a slot whose border is rounded. Files say of the patches in such a
// bend that they lie a little beside their borders, so that these slide; the straight pieces between them go the same
// way.
TEST(BevelsBesideMovedFaces, SlideTogetherAroundABend) {
  const auto make = [](double side) {
    const TopoDS_Shape arch = BRepAlgoAPI_Common(
        Cylinder({0, 0, 0}, 24, 40), BRepPrimAPI_MakeBox(gp_Pnt(-6.5, -50, 0), gp_Pnt(side, -10, 40)).Solid());
    const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, 15), gp_Pnt(50, -20, 25)).Solid();
    const TopoDS_Shape solid =
        Rounded(ToNormalForm(BRepAlgoAPI_Cut(arch, slot)).shape, {{0, -24, 15}, {0, -24, 25}}, 1);
    return Bevelled(solid, {{{side, -std::sqrt(24. * 24 - side * side), 5}, 0.6}});
  };
  const TopoDS_Shape solid = make(6.5);
  const BRep_Builder builder;
  const FaceGraph graph(solid);
  for (const FaceGraph::Link& link : graph.Links())
    if (FormOf(graph.Face(link.first)).kind == SurfaceKind::Torus ||
        FormOf(graph.Face(link.second)).kind == SurfaceKind::Torus)
      builder.UpdateEdge(link.edge, 3e-4);
  for (const double way : {0.25, -0.25}) {
    gp_Trsf shift;
    shift.SetTranslation(gp_Vec(way, 0, 0));
    const TopoDS_Shape moved = MoveFaces(solid, {FaceAt(solid, 6.5, -15, 20)}, shift, true, BevelsOf(solid)).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(make(6.5 + way)), FaceCount(solid), 0.05)) << way;
  }
}

// A longer slope may begin right at the border of a bevel: it still belongs to the wall. As the top sinks, it cuts the
// slope; as that rises, the wall comes back between them, above several slopes at once, and so below a round. The
// slopes may leave little of the wall.
TEST(BevelsBesideMovedFaces, StayWithTheirWallAboveASlope) {
  const auto bar = [](const std::vector<gp_Pnt>& outline, double length) -> TopoDS_Shape {
    BRepBuilderAPI_MakePolygon wire;
    for (const gp_Pnt& corner : outline) wire.Add(corner);
    wire.Close();
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire.Wire()), gp_Vec(length, 0, 0));
  };
  const TopoDS_Shape pad = bar({{0, 0, 0}, {0, 0, 18}, {0, -3, 13.38}, {0, -3, 0}}, 35),
                     steeper = bar({{0, 0, 0}, {0, 0, 18}, {0, -3, 11}, {0, -3, 0}}, 45),
                     flatter = bar({{0, 0, 0}, {0, 0, 18}, {0, -6, 15}, {0, -6, 0}}, 55);
  const auto make = [&](double z, const std::vector<TopoDS_Shape>& pads, bool isRound = false, double y = 0) {
    TopoDS_Shape solid = isRound ? Rounded(Block(60, 20, z), {{30, 0, z}}, 2)
                                 : bar({{0, y, 0}, {0, 20, 0}, {0, 20, z}, {0, y + 2, z}, {0, y, z - 2}}, 60);
    for (const TopoDS_Shape& each : pads) solid = BRepAlgoAPI_Fuse(solid, each);
    ShapeUpgrade_UnifySameDomain whole(solid);
    whole.Build();
    return ToNormalForm(whole.Shape()).shape;
  };
  const auto moved = [](const TopoDS_Shape& before, double by) {
    gp_Trsf way;
    way.SetTranslation({0, 0, by});
    return MoveFaces(before, {FaceAt(before, 30, 10, 20)}, way, true, BevelsOf(before)).shape;
  };
  const TopoDS_Shape above = bar({{0, 20, 19.5}, {0, 2, 19.5}, {0, -8, 9.5}, {0, -8, 30}, {0, 20, 30}}, 60);
  ExpectSame(moved(make(20, {pad}), -0.5), BRepAlgoAPI_Cut(make(20, {pad}), above), "down");
  for (const auto& pads : {std::vector{pad}, {pad, steeper}, {flatter}})
    for (const double by : {0.1, 3.})
      for (const bool isRound : {false, true})
        ExpectSame(moved(make(20, pads, isRound), by), make(20 + by, pads, isRound), std::to_string(by).c_str());
  gp_Trsf out;  // the wall itself goes, with the bevel
  out.SetTranslation({0, -1, 0});
  const TopoDS_Shape before = make(20, {flatter});
  ExpectSame(MoveFaces(before, {FaceAt(before, 58, 0, 9)}, out, true, BevelsOf(before)).shape,
             make(20, {flatter}, false, -1), "out");
}

// Where a slope takes up the whole side, nothing is left that would tell of a wall: the slope is the side.
TEST(BevelsBesideMovedFaces, FollowASlopeThatIsTheWholeSide) {
  const auto make = [](double z) {  // the slope rises by 3 over 2
    BRepBuilderAPI_MakePolygon wire;
    const double top = (z - 18) * 2 / 3;
    for (const gp_Pnt& corner : {gp_Pnt(0, -4, 0), gp_Pnt(0, -4, 12), gp_Pnt(0, top, z), gp_Pnt(0, top + 2, z + 2),
                                 gp_Pnt(0, 20, z + 2), gp_Pnt(0, 20, 0)})
      wire.Add(corner);
    wire.Close();
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire.Wire()), gp_Vec(60, 0, 0)).Shape();
  };
  const TopoDS_Shape before = make(18);
  gp_Trsf up;
  up.SetTranslation({0, 0, 1.5});
  ExpectSame(MoveFaces(before, {FaceAt(before, 30, 10, 20)}, up, true, BevelsOf(before)).shape, make(19.5), "up");
}

// The round along the rim is as wide all along a bevel as that, but no piece of it.
TEST(BevelsBesideMovedFaces, StayBelowARoundedRim) {
  const auto make = [](double z) {  // the side at x = 0 bows out, all lean in
    const std::vector<gp_Pnt> corners = {{0, 0, 0}, {60, 0, 0}, {60, 38, 0}, {0, 38, 0}};
    BRepBuilderAPI_MakeWire border;
    for (int i : {0, 1, 2}) border.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
    border.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(corners[3], gp_Pnt(-4.3, 19, 0), corners[0]).Value()));
    const TopoDS_Shape block = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()), gp_Vec(0, 0, z));
    BRepOffsetAPI_DraftAngle leaning(block);
    for (const gp_Pnt& side : {gp_Pnt(-4.3, 19, 5), gp_Pnt(30, 0, 5), gp_Pnt(60, 19, 5), gp_Pnt(30, 38, 5)})
      leaning.Add(FaceAt(block, side), gp::DZ(), 2 * ZavDegreeToRadian, gp_Pln(gp::XOY()));
    const TopoDS_Shape bevelled = Bevelled(leaning.Shape(), {{{0.2, 0.2, z / 2}, 4.6}});
    BRepFilletAPI_MakeFillet rounded(bevelled);  // it leaves a free form above the bevel
    for (const gp_Pnt& edge : {gp_Pnt(30, 0.3, z), gp_Pnt(2, 2.5, z), gp_Pnt(-4, 19, z)})
      rounded.Add(1.3, EdgeAt(bevelled, edge));
    return rounded.Shape();
  };
  const TopoDS_Shape before = make(10);
  for (const double by : {-0.2, -0.1, 0.1, 0.2, 0.5}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(0, 0, by));
    const TopoDS_Shape moved = MoveFaces(before, {FaceAt(before, 30, 19, 10)}, way, true, BevelsOf(before)).shape;
    ExpectSame(moved, make(10 + by), std::to_string(by).c_str());
  }
}

// The end of a block moves, and with it the bevel at its corner: what lies above that would go along it, too.
TEST(BevelsBesideMovedFaces, AreNoWallsToSlideAlong) {
  const auto make = [](double x) {
    const TopoDS_Shape corner = Bevelled(Block(x, 60, 40), {{{x, 0, 20}, 4}});
    const TopoDS_Shape rounded = Rounded(corner, {{x / 2, 0, 40}, {x - 2, 2, 40}}, 1.5);
    return Bevelled(rounded, {{{x, 30, 40}, 0.5}});
  };
  const TopoDS_Shape before = make(100);
  for (const double by : {-0.5, 0.5}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(by, 0, 0));
    const TopoDS_Shape moved = MoveFaces(before, {FaceAt(before, 100, 30, 20)}, way, true, BevelsOf(before)).shape;
    const TopoDS_Shape wanted = make(100 + by);
    EXPECT_TRUE(IsSolid(moved, Volume(wanted), FaceCount(wanted), 0.01)) << by;
  }
}

// The bevel along a leaning side begins where that of a moved one ends.
TEST(BevelsBesideMovedFaces, StayBetweenSidesThatStay) {
  BRepBuilderAPI_MakePolygon outline({0, 0, 0}, {20, 3, 0}, {20, 20, 0}, {0, 20, 0}, true);
  const TopoDS_Shape sharp =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10)).Shape();
  const TopoDS_Shape solid = Bevelled(sharp, {{{20, 10, 10}, 1}, {{10, 1.5, 10}, 1}});
  FaceChanges changes(solid);
  const auto find = [&](double x, double y, double z) { return changes.graph.FindFace(FaceAt(solid, x, y, z)); };
  const int side = find(20, 10, 5), leaning = find(10, 1.5, 5), top = find(10, 10, 10);
  const int bevel = find(19.5, 10, 9.5), other = find(10, 2, 9.5);
  gp_Trsf out;
  out.SetTranslation(gp_Vec(0.1, 0, 0));
  TakeAlong(changes, {{side}, std::make_shared<const gp_Trsf>(out)});
  EXPECT_EQ(CompanionsOf(changes, {{bevel, {side, top}}, {other, {leaning, top}}}, false).faces, std::vector{bevel});
}

// The flank of a thread leads from the bevel at one end of a screw to that at the other.
TEST(BevelsBesideMovedFaces, LeaveTheFlankThatLeadsToTheOtherEnd) {
  const gp_Pnt corners[] = {{10, 0, 99}, {9, 0, 100}, {0, 0, 100}, {0, 0, 0}, {9, 0, 0}, {10, 0, 1}};
  TColgp_Array1OfPnt poles(1, 3);
  poles(1) = corners[5], poles(2) = gp_Pnt(14, 0, 50), poles(3) = corners[0];
  BRepBuilderAPI_MakeWire section(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  for (int i = 0; i < 5; i++) section.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  const TopoDS_Shape bar =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(section.Wire()).Face(), gp_Vec(0, 10, 0)).Shape();
  FaceChanges changes(bar);
  const auto find = [&](double x, double z) { return changes.graph.FindFace(FaceAt(bar, x, 5, z)); };
  const int top = find(5, 100), bevel = find(9.5, 99.5);
  gp_Trsf up;
  up.SetTranslation(gp_Vec(0, 0, 0.1));
  TakeAlong(changes, {{top}, std::make_shared<const gp_Trsf>(up)});
  EXPECT_EQ(CompanionsOf(changes, {{bevel, {top}}, {find(9.5, 0.5), {find(5, 0)}}}, false).faces, std::vector{bevel});
}

// A wide round has left little of the bevel. Some systems close its corner in two pieces: one of them touches no wall.
TEST(BevelsBesideMovedFaces, TakeAllPiecesOfTheCornerAlong) {
  constexpr double LONG = 60, HIGH = 20, RADIUS = 5.5;
  const TopoDS_Shape bevelled = Bevelled(Block(LONG, 40, HIGH), {{{LONG, 20, HIGH}, 2}});
  const TopoDS_Shape round =
      Rounded(bevelled, {{LONG, 20, HIGH - 2}, {LONG, 0, HIGH / 2}, {LONG - 1, 0, HIGH - 1}}, RADIUS);
  const TopoDS_Face corner = FaceAt(round, LONG - 1.907, 1.611, HIGH - 2.79);
  BRepAlgoAPI_Section across(corner, gp_Pln({0, 0, HIGH - 1.5}, gp::DZ()));
  BRepAlgoAPI_Splitter split;
  TopTools_ListOfShape solid, edges;
  solid.Append(round), edges.Append(CellsOf(across.Shape(), TopAbs_EDGE).front());
  split.SetArguments(solid), split.SetTools(edges), split.Build();
  const TopoDS_Shape parted = split.Shape();
  EXPECT_EQ(FaceCount(parted), FaceCount(round) + 1);

  FaceChanges changes(parted);
  const auto find = [&](double x, double y, double z) { return changes.graph.FindFace(FaceAt(parted, x, y, z)); };
  const int top = find(30, 20, HIGH), side = find(LONG, 20, 5), bevel = find(LONG - 1.8, 20, HIGH - 0.2);
  gp_Trsf up;
  up.SetTranslation(gp_Vec(0, 0, 0.1));
  TakeAlong(changes, {{top}, std::make_shared<const gp_Trsf>(up)});
  constexpr size_t ALONG = 5;  // the bevel, the round at its side and that at its end, and both pieces between these
  EXPECT_EQ(CompanionsOf(changes, {{bevel, {top, side}}}, false).faces.size(), ALONG);
}

// The wall of a rough file leans by less than its borders lie beside it: a bevel above that goes straight up.
TEST(BevelsBesideMovedFaces, GoAlongRoughWallsThatHardlyLean) {
  constexpr double Lean = 1e-3, Rough = 2e-3;
  for (const double tolerance : {Rough, 1e-7}) {
    const gp_Pnt corners[] = {{0, 0, 0}, {10, 0, 0}, {10 + 9 * Lean, 0, 9}, {9, 0, 10}, {0, 0, 10}};
    BRepBuilderAPI_MakePolygon section;
    for (const gp_Pnt& corner : corners) section.Add(corner);
    section.Close();
    const TopoDS_Shape disc =
        ToNormalForm(BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(section.Wire()).Face(), gp::OZ()).Shape()).shape;
    for (const double y : {-10., 10.}) BRep_Builder().UpdateEdge(EdgeAt(disc, 0, y, 9), tolerance);
    FaceChanges changes(disc);
    const auto find = [&](double y, double z) { return changes.graph.FindFace(FaceAt(disc, 0, y, z)); };
    const int top = find(0, 10);
    gp_Trsf up;
    up.SetTranslation(gp_Vec(0, 0, 0.1));
    TakeAlong(changes, {{top}, std::make_shared<const gp_Trsf>(up)});
    const std::set<int> bevel{find(9.5, 9.5), find(-9.5, 9.5)};
    BevelSides sides;
    for (const int half : bevel) sides[half] = {top, find(10, 5), find(-10, 5)};
    const std::vector<int> along = CompanionsOf(changes, sides, false).faces;
    EXPECT_EQ(std::set(along.begin(), along.end()), tolerance == Rough ? bevel : std::set<int>());
  }
}

// A catch parts the side, right up to the round at its end.
TEST(RoundsBesideMovedFaces, MoveOffWhatStandsBesideThem) {
  const gp_Dir out(std::sqrt(3), -1, 0);
  const auto make = [&](double by) {
    constexpr double Tangent = 8, High = 1.2;
    const double x = 40 + by / out.X();
    BRepBuilderAPI_MakePolygon outline({0, 0, 0}, {x, 0, 0}, {x + 20 / std::sqrt(3), 20, 0}, {0, 20, 0}, true);
    const TopoDS_Shape block = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 20));
    const TopoDS_Shape round = Rounded(block, {{x, 0, 10}}, Tangent * std::sqrt(3));
    const gp_Pnt end(40 - Tangent, 0, 3);
    const TopoDS_Shape part = BRepPrimAPI_MakeBox(gp_Pnt(0, -0.4, 3), gp_Pnt(end.X(), 3, 3 + High)).Solid();
    const TopoDS_Shape made = Bevelled(Rounded(part, {end}, High / 4), {{end.Translated(gp_Vec(0, 0, High)), 0.4}});
    return ToNormalForm(BRepAlgoAPI_Fuse(Bevelled(round, {{{x / 2, 0, 0}, 0.3}}), made)).shape;
  };
  const TopoDS_Shape before = make(0);
  for (const double by : {0.03, 0.3}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(out) * by);
    const TopoDS_Face side = FaceAt(before, 40 + 15 / std::sqrt(3), 15, 10);
    ExpectSame(MoveFaces(before, {side}, way, true, BevelsOf(before)).shape, make(by), "");
  }
}

}  // namespace
