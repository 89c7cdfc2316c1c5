#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepLib.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <cmath>
#include <gp_Circ.hxx>
#include <utility>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "KernelSolids.h"
#include "MergeableFaces.h"
#include "NormalFormKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "WholeFacesKernel.h"

using namespace kernel_test;

// Merging them, the kernel may crash or search without end.
TEST(MergeableFaces, PiecesOfACylinderThatMakeNoFaceStayApart) {
  const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(gp::XOY(), 10);
  const auto piece = [&](double from, double to) {
    return BRepBuilderAPI_MakeFace(cylinder, from, to, 0, 5, 1e-7).Face();
  };
  const struct {
    double from, to;  // the other piece reaches from 0 to 2
    bool lieOverEachOther;
  } cases[] = {{-1, 0, false}, {0, 1, true}};
  for (const auto& each : cases) {
    const TopoDS_Shape skin = Sew({piece(0, 2), piece(each.from, each.to)}).shape;
    TopTools_MapOfShape kept;
    EXPECT_EQ(KeepWhatMakesNoFace(skin, kept), each.lieOverEachOther);
    EXPECT_EQ(kept.Contains(EdgeAt(skin, {10 * std::cos(each.from), 10 * std::sin(each.from), 2.5})),
              each.lieOverEachOther)
        << each.from;
  }
}

// The kernel's merger bridges one turn, and would search without end where there are more.
TEST(MergeableFaces, PiecesOfACylinderMayLieTurnsApart) {
  const auto piece = [](double from, double to) {  // on a surface of its own
    return BRepBuilderAPI_MakeFace(new Geom_CylindricalSurface(gp::XOY(), 10), from, to, 0, 5, 1e-7).Face();
  };
  for (const int turns : {-3, -1, 0, 1, 2}) {
    const double beyond = 2 * M_PI * turns;
    const TopoDS_Shape skin = Sew({piece(0, 1), piece(beyond + 1, beyond + 2), piece(beyond + 2, beyond + 2.5)}).shape;
    ASSERT_EQ(FaceCount(skin), 3);
    const TopoDS_Shape whole = Simplify(skin, 1e-4).shape;
    EXPECT_EQ(FaceCount(whole), 1) << turns;
    EXPECT_NEAR(MeasureArea(whole).amount, 2.5 * 10 * 5, 1e-6) << turns;
  }
}

// So may a border of one piece, where another one on the same surface was cut.
TEST(MergeableFaces, BordersOfAPieceMayLieATurnApart) {
  const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(gp::XOY(), 10);
  const TopoDS_Shape skin = Sew({BRepBuilderAPI_MakeFace(cylinder, 0, 1, 0, 5, 1e-7).Face(),
                                 BRepBuilderAPI_MakeFace(cylinder, 1, 2, 0, 5, 1e-7).Face()})
                                .shape;
  const TopoDS_Edge edge = EdgeAt(skin, {10 * std::cos(1.5), 10 * std::sin(1.5), 5});
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, cylinder, TopLoc_Location(), first, last);
  ASSERT_FALSE(image.IsNull());
  const auto moved = Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d(2 * M_PI, 0)));
  BRep_Builder().UpdateEdge(edge, moved, cylinder, TopLoc_Location(), 1e-7);
  const TopoDS_Shape whole = Simplify(skin, 1e-4).shape;
  EXPECT_EQ(FaceCount(whole), 1);
  EXPECT_NEAR(MeasureArea(whole).amount, 2 * 10 * 5, 1e-6);
}

// So may what an earlier merger left of a border: its image on the surface of another piece.
TEST(MergeableFaces, OldImagesOfBordersMayLieTurnsApart) {
  const auto piece = [](double from, double to) {
    return BRepBuilderAPI_MakeFace(new Geom_CylindricalSurface(gp::XOY(), 10), from, to, 0, 5, 1e-7).Face();
  };
  const TopoDS_Face first = piece(2, 3), second = piece(1, 2);
  const TopoDS_Shape skin = Sew({first, second}).shape;
  const Handle(Geom_Surface) other = BRep_Tool::Surface(FaceAt(skin, {10 * std::cos(2.5), 10 * std::sin(2.5), 2}));
  for (const double height : {0., 5.}) {
    const TopoDS_Edge edge = EdgeAt(skin, {10 * std::cos(1.5), 10 * std::sin(1.5), height});
    const Handle(Geom2d_Curve) image = new Geom2d_Line({4 * M_PI, height}, {1, 0});
    BRep_Builder().UpdateEdge(edge, image, other, TopLoc_Location(), 1e-7);
  }
  const TopoDS_Shape whole = Simplify(skin, 1e-4).shape;
  EXPECT_EQ(FaceCount(whole), 1);
  EXPECT_NEAR(MeasureArea(whole).amount, 2 * 10 * 5, 1e-6);
}

// So may the halves of a ring: at one of their borders they lie two turns apart then.
TEST(MergeableFaces, HalvesOfARingMayLieTurnsApart) {
  std::vector<TopoDS_Shape> faces;
  for (const double from : {0., M_PI}) {
    const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(gp::XOY(), 10);
    faces.push_back(BRepBuilderAPI_MakeFace(cylinder, from, from + M_PI, 0, 5, 1e-7).Face());
  }
  const TopoDS_Face& second = TopoDS::Face(faces.back());
  for (TopExp_Explorer edge(second, TopAbs_EDGE); edge.More(); edge.Next()) {
    double first = 0, last = 0;
    const TopoDS_Edge& border = TopoDS::Edge(edge.Current());
    const auto image = Handle(Geom2d_Curve)::DownCast(BRep_Tool::CurveOnSurface(border, second, first, last)->Copy());
    image->Translate({-4 * M_PI, 0});
    BRep_Builder().UpdateEdge(border, image, second, 1e-7);
  }
  for (const double height : {0., 5.}) {
    const gp_Circ border(gp_Ax2({0, 0, height}, gp::DZ()), 10);
    BRepBuilderAPI_MakeWire rim;
    for (const double from : {0., M_PI}) rim.Add(BRepBuilderAPI_MakeEdge(border, from, from + M_PI));
    faces.push_back(BRepBuilderAPI_MakeFace(rim.Wire()).Face());
  }
  const TopoDS_Shape skin = Sew(faces).shape;
  const TopoDS_Shape solid = BRepBuilderAPI_MakeSolid(TopoDS::Shell(CellsOf(skin, TopAbs_SHELL).front()));
  ASSERT_EQ(FaceCount(solid), 4);
  EXPECT_EQ(FaceCount(WholeFaces(solid).shape), 3);
}

// As slivers beside a fillet that was cut: the shortest border says how well the others have to meet.
TEST(MergeableFaces, OnlySliversStayApartWhenTheirCornersAreRough) {
  const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(gp::XOY(), 1);
  constexpr double Rough = 5e-4;
  for (const double height : {5., 3e-3}) {
    const TopoDS_Shape skin = Sew({BRepBuilderAPI_MakeFace(cylinder, 0, 2, 0, 5, 1e-7).Face(),
                                   BRepBuilderAPI_MakeFace(cylinder, 0, 2 - Rough, 5, 5 + height, 1e-7).Face()})
                                  .shape;
    for (const TopoDS_Shape& shape : {skin, TopoDS_Shape(CompoundOf(CellsOf(skin, TopAbs_FACE)))}) {  // or loose faces
      TopTools_MapOfShape kept;
      EXPECT_FALSE(KeepWhatMakesNoFace(shape, kept));
      EXPECT_EQ(kept.IsEmpty(), height > 1) << height;
    }
  }
}

// As the wall of a thread or a spring, in halves.
TEST(MergeableFaces, PiecesStayApartThatWindOnForMoreThanATurn) {
  const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(gp::XOY(), 10);
  const auto half = [&](double i) {
    const gp_Pnt2d corners[] = {{0, i}, {M_PI, i + 1}, {M_PI, i + 1.5}, {0, i + .5}};
    BRepBuilderAPI_MakeWire border;
    for (int k = 0; k < 4; ++k) {
      const gp_Vec2d side(corners[k], corners[(k + 1) % 4]);
      const gp_Pnt2d start = corners[k].Translated(gp_Vec2d(M_PI * i, 0));
      border.Add(BRepBuilderAPI_MakeEdge(new Geom2d_Line(start, gp_Dir2d(side)), cylinder, 0, side.Magnitude()));
    }
    const TopoDS_Face face = BRepBuilderAPI_MakeFace(cylinder, border.Wire());
    BRepLib::BuildCurves3d(face);
    return face;
  };
  for (const int halves : {2, 5}) {
    std::vector<TopoDS_Shape> faces;
    for (int i = 0; i < halves; ++i) faces.push_back(half(i));
    const TopoDS_Shape skin = Sew(faces).shape;
    EXPECT_EQ(FaceCount(Simplify(skin, 1e-4).shape), halves == 2 ? 1 : 5);
  }
}

// As when a pocket is made deeper and the new part of its round end was drawn the other way round, or when that begins
// at an odd angle.
TEST(MergeableFaces, PiecesStayApartWhoseCylindersBeginElsewhere) {
  const struct {
    double middle, turn;  // of the lower piece; between the beginnings
    bool isCombined, isKept;
  } cases[] = {{2 * M_PI, 0, true, false},
               {2 * M_PI, 3 * M_PI / 2, false, true},
               {M_PI - 1, 0.6, false, false},
               {1.6, 0.6, false, true},  // one begins at the end of the other
               {M_PI - 1, 0.6, true, true}};
  for (const auto& each : cases) {
    const auto piece = [](double beginning, double middle, double foot) {
      const gp_Ax3 frame({}, gp::DZ(), {std::cos(beginning), std::sin(beginning), 0});
      const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(frame, 10);
      return BRepBuilderAPI_MakeFace(cylinder, middle - 1, middle + 1, foot, foot + 5, 1e-7).Face();
    };
    const TopoDS_Shape skin = Sew({piece(0, each.middle, 0), piece(each.turn, each.middle - each.turn, 5)}).shape;
    TopTools_MapOfShape kept;
    KeepWhatMakesNoFace(skin, kept, each.isCombined);
    EXPECT_EQ(kept.Contains(EdgeAt(skin, {10 * std::cos(each.middle), 10 * std::sin(each.middle), 5})), each.isKept)
        << each.middle << ", " << each.turn;
  }
}

// As the countersink of a hexagonal hole that becomes round: where a piece on a whole ring began on its far side, the
// kernel's merger would search without end.
TEST(MergeableFaces, PiecesOfAWholeRingStayApartThatBeginElsewhere) {
  const auto piece = [](double beginning, double from, double to, double foot) {
    const gp_Ax3 frame({}, gp::DZ(), {std::cos(beginning), std::sin(beginning), 0});
    const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(frame, 10);
    return BRepBuilderAPI_MakeFace(cylinder, from, to, foot, foot + 5, 1e-7).Face();
  };
  for (const double ringEnd : {2 * M_PI, 5.})
    for (const double beginning : {0., M_PI}) {
      const double start = 4 - beginning;
      const TopoDS_Shape skin =
          Sew({piece(0, 0, M_PI, 0), piece(0, M_PI, ringEnd, 0), piece(beginning, start, start + 0.5, 5)}).shape;
      TopTools_MapOfShape kept;
      KeepWhatMakesNoFace(skin, kept);
      EXPECT_EQ(kept.Contains(EdgeAt(skin, {-10, 0, 2.5})), ringEnd > 6 && beginning > 0) << ringEnd << beginning;
    }
}

// As those of a body and of its mirror image: the kernel's merger would search without end.
TEST(MergeableFaces, PiecesStayApartWhoseCylindersRunAgainstEachOther) {
  const auto piece = [](bool isUpsideDown, double beginning, double from, double to) {
    const gp_Ax3 frame({}, isUpsideDown ? -gp::DZ() : gp::DZ(), {std::cos(beginning), std::sin(beginning), 0});
    const double start = isUpsideDown ? beginning - to : from - beginning, foot = isUpsideDown ? -5 : 0;
    return BRepBuilderAPI_MakeFace(new Geom_CylindricalSurface(frame, 10), start, start + to - from, foot, foot + 5,
                                   1e-7)
        .Face();
  };
  for (const bool isUpsideDown : {false, true})
    for (const double beginning : {0., 3 * M_PI / 2}) {
      const TopoDS_Shape skin = Sew({piece(false, 0, 0.9, 2.3), piece(isUpsideDown, beginning, 2.3, 2.8)}).shape;
      ASSERT_EQ(FaceCount(skin), 2);
      TopTools_MapOfShape kept;
      KeepWhatMakesNoFace(skin, kept);
      EXPECT_EQ(kept.Contains(EdgeAt(skin, {10 * std::cos(2.3), 10 * std::sin(2.3), 2.5})),
                isUpsideDown && beginning > 0)
          << isUpsideDown << ", " << beginning;
    }
}

// Two slices of a quarter disc, whose round sides begin at different corners: the kernel alone leaves them apart, or
// searches without end.
TEST(MergeableFaces, PiecesOfACylinderMergeWhereverTheirSurfacesBegin) {
  const auto slice = [](double beginning, bool isUpsideDown, double foot) {
    const gp_Ax2 frame({0, 0, foot}, isUpsideDown ? -gp::DZ() : gp::DZ(),
                       {std::cos(beginning), std::sin(beginning), 0});
    gp_Pnt start(10, 0, foot), end(0, 10, foot);
    if (isUpsideDown) std::swap(start, end);
    BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(gp_Circ(frame, 10), start, end),
                                   BRepBuilderAPI_MakeEdge(end, frame.Location()),
                                   BRepBuilderAPI_MakeEdge(frame.Location(), start));
    return ToNormalForm(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()).Face(), gp_Vec(0, 0, 5)).Shape())
        .shape;
  };
  for (const double lower : {0., M_PI / 4, M_PI / 2})
    for (const double upper : {0., 3 * M_PI / 2})
      for (const bool isUpsideDown : {false, true}) {
        const TopoDS_Shape both =
            Boolean(BooleanKind::Union, slice(lower, false, 0), slice(upper, isUpsideDown, 5), true).shape;
        EXPECT_TRUE(IsSolid(both, 250 * M_PI, 5)) << lower << ", " << upper << ", " << isUpsideDown;
      }
}

// As where a round of a rim is as wide as the rim is bent.
TEST(MergeableFaces, PiecesOfATorusStayApartThatGetToItsPole) {
  const Handle(Geom_Surface) torus = new Geom_ToroidalSurface(gp::XOY(), 1, 1);
  for (const double end : {M_PI - 0.1, M_PI}) {
    const TopoDS_Shape skin = Sew({BRepBuilderAPI_MakeFace(torus, 0, 1, 0, end, 1e-7).Face(),
                                   BRepBuilderAPI_MakeFace(torus, 1, 2, 0, end, 1e-7).Face()})
                                  .shape;
    TopTools_MapOfShape kept;
    EXPECT_FALSE(KeepWhatMakesNoFace(skin, kept));
    EXPECT_EQ(kept.Contains(EdgeAt(skin, {std::cos(1), std::sin(1), 1})), end == M_PI);
  }
}
