// Solids whose partition was hard to find.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <numbers>

#include "SweptVolumes.h"
#include "ZavBodyKernel.h"
#include "ZavfynAutoPartitioningOpe.h"

using std::numbers::pi;

namespace {

struct Solid {
  const char* name;
  ZavBody* (*make)(Scene&);
  size_t mostVolumes;  // 0: some may stay that cannot be swept, but the search ends
};

ZavBody* Made(Scene& scene, const TopoDS_Shape& solid) {
  return ZavBodyOf(scene.factory, solid);
}

TopoDS_Shape DrilledFrom(const gp_Pnt& from, const gp_Dir& along, double radius, double depth) {
  const gp_Ax2 axis(from, along), tip(from.Translated(depth * gp_Vec(along)), along);
  return BRepAlgoAPI_Fuse(BRepPrimAPI_MakeCylinder(axis, radius, depth).Shape(),
                          BRepPrimAPI_MakeCone(tip, radius, 0, radius / std::tan(59 * pi / 180)).Shape())
      .Shape();
}

// A neck on a block, or a pocket in it, with a round all around its foot.
ZavBody* WithSquareForm(Scene& s, double corner, double floor, bool isPocket) {
  ZavBody* form = s.Block({30, 30, isPocket ? floor : floor - 1}, {70, 70, 80});
  if (corner > 0) form = s.Filleted(form, {{30, 30, 50}, {30, 70, 50}, {70, 30, 50}, {70, 70, 50}}, corner);
  ZavBody* body = isPocket ? s.Cut(s.Block(100, 100, 60), form) : s.Joined(s.Block(100, 100, 20), form);
  const std::vector<EdgeAt> feet = {{50, 30, floor}, {50, 70, floor}, {30, 50, floor}, {70, 50, floor}};
  return s.Filleted(body, corner > 0 ? std::vector{feet.front()} : feet, 4);
}

const Solid Solids[] = {
    // The first plan leaves the room around the crossing; it goes with several of its neighbours, or after another
    // first cut.
    {"GroovedBlockWithHolesThatCross",
     [](Scene& s) {
       ZavBody* body = s.Cut(s.Block(50, 30, 21), s.Block({20, -1, 12.6}, {30, 31, 22}));
       body = s.Cut(body, Lying(s, s.Cylinder(0, 0, 3, 32), {12.5, 31, 5.25}));
       return s.Cut(body, s.Cylinder(10, 21.5, 2.5, 23, -1));
     },
     12},
    // Each feature is cut out by itself, so that their number does not matter: all surfaces at once would take minutes.
    {"BlockWithManyFeaturesFromFourSides",
     [](Scene& s) {
       ZavBody* body = s.Block(140, 80, 30);
       for (int i = 0; i < 12; ++i) {
         const double x = 12 + 20 * (i % 6), y = i < 6 ? 14 : 64;
         body = s.Cut(body, i % 3 == 0   ? s.Cylinder(x, y, 4, 9, 21)
                            : i % 3 == 1 ? s.Block({x - 5, y - 3, -1}, {x + 4, y + 4, 7.0 + i})
                                         : s.Cylinder(x, y, 3, 32, -1));
       }
       body = s.Cut(body, Lying(s, s.Cylinder(0, 0, 3, 20), {22, 81, 10}));
       return s.Cut(body, Lying(s, s.Cylinder(0, 0, 3, 20), {82, 19, 18}));
     },
     24},
    // Rounds along square borders leave a ring.
    {"SquareNeckOnARoundedFoot", [](Scene& s) { return WithSquareForm(s, 3, 20, false); }, 12},
    {"SharpSquareNeckOnARoundedFoot", [](Scene& s) { return WithSquareForm(s, 0, 20, false); }, 12},
    {"SquarePocketWithARoundedFloor", [](Scene& s) { return WithSquareForm(s, 8, 30, true); }, 12},
    // At a tip faces have corners, but no normal: a core goes through it.
    {"PlateWithASpike", [](Scene& s) { return s.Joined(s.Block(100, 100, 20), s.Cone(50, 50, 20, 0, 30, 20)); }, 12},
    // Between ribs above and a slanted one below that runs across them: what these leave on the plate goes on through
    // it.
    {"PlateWithRibsOnBothSides",
     [](Scene& s) {
       ZavBody* body = s.Block(60, 40, 5);
       for (const double y : {12., 18., 24.}) body = s.Joined(body, s.Block({15, y, 4}, {45, y + 3, 12}));
       BRepBuilderAPI_MakePolygon side(gp_Pnt(20, 10, 0), gp_Pnt(20, 30, 0), gp_Pnt(20, 30, -8), true);
       return s.Joined(body, Made(s, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(side.Wire()), gp_Vec(15, 0, 0))));
     },
     24},
    // No target has ridges: those of one end go on to the other.
    {"BlockThatIsBevelledAllOver",
     [](Scene& s) {
       std::vector<EdgeAt> edges;
       for (const double a : {0., 1.})
         for (const double b : {0., 1.})
           edges.insert(edges.end(), {{30, 40 * a, 10 * b}, {60 * a, 20, 10 * b}, {60 * a, 40 * b, 5}});
       return s.Chamfered(s.Drilled(s.Block(60, 40, 10), {{15, 20, 4}, {45, 20, 4}}), edges, 1);
     },
     11},
    // A ring around one of its ends takes the balls in its corners. Only a long plan has time for it, which is worth it
    // for the few specks that others leave, too.
    {"DrilledBlockThatIsRoundedAllOver",
     [](Scene& s) {
       std::vector<EdgeAt> edges{{17, 12, 0}, {17, 12, 32}};
       for (const double a : {0., 1.})
         for (const double b : {0., 1.})
           edges.insert(edges.end(), {{12, 24 * a, 32 * b}, {24 * a, 12, 32 * b}, {24 * a, 24 * b, 16}});
       return s.Filleted(s.Drilled(s.Block(24, 24, 32), {{12, 12, 5}}), edges, 0.5);
     },
     6},
    // A strip along two of them takes the ball between them.
    {"BlockWithThreeRoundsThatMeetInABall",
     [](Scene& s) {
       return s.Filleted(s.Block(30, 20, 10), {{15, 0, 10}, {30, 10, 10}, {30, 0, 5}}, 2);
     },
     2},
    // The ring goes around the profile, though other faces are larger.
    {"AngleThatIsRoundedAllOver",
     [](Scene& s) {
       std::vector<EdgeAt> edges;
       for (const double y : {0., 20.})
         edges.insert(edges.end(), {{20, y, 0}, {40, y, 3}, {25, y, 6}, {6, y, 15}, {3, y, 30}, {0, y, 15}});
       edges.insert(edges.end(), {{0, 10, 0}, {40, 10, 0}, {40, 10, 6}, {6, 10, 6}, {6, 10, 30}, {0, 10, 30}});
       return s.Filleted(s.Joined(s.Block(40, 20, 6), s.Block(6, 20, 30)), edges, 1);
     },
     3},
    // Their floors are no planes, but can be starts as they are.
    {"BlockWithADrilledHoleAndAPointedSocket",
     [](Scene& s) {
       ZavBody* body = s.Cut(s.Block(40, 40, 30), s.Block({5, 5, 20}, {15, 15, 31}));
       const gp_Ax2 down(gp_Pnt(5, 5, 20), gp::DY(), gp::DX());
       body = s.Cut(body, Made(s, BRepPrimAPI_MakeWedge(down, 10, 3, 10, 4.8, 4.8, 5.2, 5.2).Solid()));
       return s.Cut(s.Cut(body, s.Cylinder(28, 28, 4, 20, 15)), s.Cone(28, 28, 0, 4, 2.4, 12.6));
     },
     4},
    // A ring along its upright border takes what leads neither up nor sideways.
    {"DomedScrewHeadWithACross",
     [](Scene& s) {
       ZavBody* dome = Made(s, BRepPrimAPI_MakeSphere(gp_Ax2(), 13, 0, pi / 2).Solid());
       return s.Cut(s.Cut(dome, s.Block({-6, -1, 2}, {6, 1, 14})), s.Block({-1, -6, 2}, {1, 6, 14}));
     },
     4},
    // The first plan ends too soon, and those that begin with another cut leave some.
    {"LeaningShaftWithBluntShoulders",
     [](Scene& s) {
       ZavBody* body = s.Joined(s.Cylinder(0, 0, 6.9, 31), s.Cylinder(0, 0, 22.5, 29, 30.1));
       body = s.Joined(s.Joined(body, s.Cylinder(0, 0, 27.8, 17.2, 58.2)), s.Cylinder(0, 0, 19.4, 19.2, 74.4));
       body = s.Filleted(body, {{0, 6.9, 0}, {0, 22.5, 30.1}, {0, 27.8, 58.2}, {0, 27.8, 75.4}, {0, 19.4, 93.6}}, 0.8);
       body = s.Chamfered(body, {{0, 6.9, 30.1}, {0, 22.5, 58.2}, {0, 19.4, 75.4}}, 1);
       gp_Trsf lean;
       lean.SetRotation(gp_Ax1(gp::Origin(), gp_Dir(1, 2, 3)), 2 * pi / 3);
       return Made(s, BRepBuilderAPI_Transform(ZavShapeOf(*body), lean, true).Shape());
     },
     12},
    // The kernel's merger would run around the ball's pole without end.
    {"KnobOnALyingStem",
     [](Scene& s) {
       const TopoDS_Shape stem = BRepPrimAPI_MakeCylinder(gp_Ax2(gp::Origin(), gp::DX()), 4, 40).Solid();
       return Made(s, BRepAlgoAPI_Fuse(BRepPrimAPI_MakeSphere(12).Solid(), stem).Shape());
     },
     0},
    // When its volumes are joined again, pieces of its bores lie all around their axes.
    {"DrilledManifold",
     [](Scene& s) {
       const gp_Ax2 counterbore({76, 27, 44}, -gp::DZ());
       TopoDS_Shape solid = BRepPrimAPI_MakeBox(96, 54, 44).Shape();
       for (const TopoDS_Shape& hole :
            {DrilledFrom({0, 27, 22}, gp::DX(), 7, 80), DrilledFrom({48, 27, 44}, -gp::DZ(), 4.2, 22),
             BRepAlgoAPI_Fuse(BRepPrimAPI_MakeCylinder(counterbore, 4.2, 22).Shape(),
                              BRepPrimAPI_MakeCylinder(counterbore, 8, 6).Shape())
                 .Shape(),
             DrilledFrom({48, 0, 22}, gp::DY(), 3.4, 27)})
         solid = BRepAlgoAPI_Cut(solid, hole).Shape();
       return Made(s, solid);
     },
     0},
    // Cuts leave quarters of the studs' walls that touch and are to be joined in pairs.
    {"PlateWithStudsAboveABore",
     [](Scene& s) {
       ZavBody* body = s.Block(100, 60, 40);
       for (const auto& [x, y, radius, height] : {std::tuple(34, 33, 8, 10), {22, 21, 9, 12}, {75, 13, 7, 9}})
         body = s.Joined(body, s.Cylinder(x, y, radius, height + 1, 39));
       return s.Cut(body, Made(s, BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 30, 20}, gp::DX()), 4, 102).Shape()));
     },
     0},
};

class HardSolid : public testing::TestWithParam<Solid> {};

}  // namespace

TEST_P(HardSolid, IsPartitioned) {
  Scene scene;
  ZavBody* body = GetParam().make(scene);
  const auto op = ZavCreatefynAutoPartitioningOpe(&scene.factory, scene.topData, *body);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_NEAR(Volume(op->GetResult()), Volume(body), 0.01);
  if (GetParam().mostVolumes == 0) return;
  const std::vector<int> directions = SweptVolumes(scene, op->GetResult()).GetDirections();
  EXPECT_LE(directions.size(), GetParam().mostVolumes);
  for (const int each : directions) EXPECT_GT(each, 0);
}

INSTANTIATE_TEST_SUITE_P(Of, HardSolid, testing::ValuesIn(Solids), [](const auto& info) { return info.param.name; });
