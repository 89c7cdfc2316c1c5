#pragma once
// Solids whose feature trees are known.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <gp_Circ.hxx>
#include <numbers>

#include "FeatureTrees.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavMathTransformation.h"
#include "ZavRefeatureRecognition.h"
#include "ZavfynBodyUtil.h"

constexpr double Exact = 1e-5;

class Reconstruction : public testing::Test {
 protected:
  ZavBody* Block() { return scene.Block(100, 60, 40); }
  ZavBody* Without(ZavBody* body, const ZavMathPoint& from, const ZavMathPoint& to) {
    return scene.Cut(body, scene.Block(from, to));
  }
  void ExpectTree(const std::string& name, ZavBody* solid, const std::string& features) {
    SCOPED_TRACE(name);
    const TreeMatch match = MatchTree(scene, solid);
    EXPECT_EQ(match.features, features);
    EXPECT_LT(match.error, Exact);
    EXPECT_EQ(match.uncovered, 0);
    EXPECT_FALSE(match.isOther);
  }
  // A shaft along z, with its steps one after the other.
  ZavBody* Shaft(const std::vector<std::pair<double, double>>& radiiAndLengths) {
    ZavBody* shaft = nullptr;
    double z = 0;
    for (const auto& [radius, length] : radiiAndLengths) {
      ZavBody* step = scene.Cylinder(0, 0, radius, length, z);
      shaft = shaft ? scene.Joined(shaft, step) : step;
      z += length;
    }
    return shaft;
  }

  ZavBody* Lying(double radius, double length, double x = 0) {  // along x
    return Turned(scene.Cylinder(0, 0, radius, length, x), {{0, 0, 0}, {0, 1, 0}}, std::numbers::pi / 2);
  }

  // A round rod from the origin upwards in the plane y = 0: {50} goes on straight, {30, 90} bends with radius 30 by 90
  // degrees, -90 to the other side.
  struct RodLeg {
    double size, degrees = 0;
  };
  ZavBody* Rod(double radius, const std::vector<RodLeg>& legs) {
    const gp_Circ border(gp::XOY(), radius);
    return Rod(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(border)).Wire(), legs);
  }
  ZavBody* Rod(const TopoDS_Wire& border, const std::vector<RodLeg>& legs) {
    gp_Ax1 end(gp::Origin(), gp::DZ());
    TopoDS_Shape section = BRepBuilderAPI_MakeFace(border);
    ZavBody* rod = nullptr;
    for (const auto& [size, degrees] : legs) {
      TopoDS_Shape leg;
      gp_Trsf move;
      if (degrees == 0) {
        move.SetTranslation(gp_Vec(end.Direction()) * size);
        leg = BRepPrimAPI_MakePrism(section, gp_Vec(end.Direction()) * size);
      } else {
        const gp_Dir around = degrees > 0 ? gp::DY() : -gp::DY();
        const gp_Ax1 axis(end.Location().Translated(gp_Vec(around.Crossed(end.Direction())) * size), around);
        const double angle = std::abs(degrees) * std::numbers::pi / 180;
        move.SetRotation(axis, angle);
        leg = BRepPrimAPI_MakeRevol(section, axis, angle);
      }
      end.Transform(move), section = BRepBuilderAPI_Transform(section, move, true).Shape();
      ZavBody* body = ZavBodyOf(scene.factory, leg);
      rod = rod ? scene.Joined(rod, body) : body;
    }
    return rod;
  }
  ZavBody* HexagonKey() {
    BRepBuilderAPI_MakePolygon border;
    for (int i = 0; i < 6; ++i)  // flat on the inside of the bend
      border.Add(gp_Pnt(2 * std::sin(i * std::numbers::pi / 3), 2 * std::cos(i * std::numbers::pi / 3), 0));
    border.Close();
    return Rod(border.Wire(), {{20}, {5, 90}, {40}});
  }

  static std::vector<EdgeAt> AllEdges() {
    std::vector<EdgeAt> edges;
    for (double a : {0, 1})
      for (double b : {0, 1})
        edges.insert(edges.end(), {{50, 60 * a, 40 * b}, {100 * a, 30, 40 * b}, {100 * a, 60 * b, 20}});
    return edges;
  }
  ZavBody* BevelledShaft() {
    return scene.Joined(scene.Joined(scene.Cone(0, 0, 17, 20, 3), scene.Cylinder(0, 0, 20, 44, 3)),
                        scene.Cone(0, 0, 20, 17, 3, 47));
  }

  ZavBody* Turned(const ZavBody* body, const ZavMathLine& axis, double angle) {
    return ZavfynBodyUtil::TransformBody(body, ZavMathTransformation(axis, angle), &scene.factory);
  }

  // Its top leans both ways; the post stands at the corner.
  ZavBody* PostOnSlantedBlock() {
    ZavBody* above = Turned(Turned(scene.Block({-200, -200, 30}, {300, 300, 300}), {{0, 0, 30}, {0, 1, 0}}, 0.2),
                            {{0, 0, 30}, {1, 0, 0}}, 0.15);
    return scene.Joined(scene.Cut(scene.Block(100, 60, 60), above), scene.Block(20, 20, 60));
  }

  // With a rectangle of 40 x 30 around the z axis below; over its height of 10 its sides lean inwards by 2, those along
  // y by another amount.
  ZavBody* Drafted(double aside = 2) {
    const gp_Ax2 corner({-20, -15, 0}, gp::DX(), gp::DY());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(corner, 30, 10, 40, 2, aside, 28, 40 - aside).Solid());
  }
  // A free line that turns about the z axis, between flat ends.
  ZavBody* Vase(const std::vector<gp_Pnt>& line = {{20, 0, 0}, {26, 0, 20}, {14, 0, 40}, {18, 0, 60}}) {
    const TColgp_Array1OfPnt places(line.front(), 1, static_cast<int>(line.size()));
    BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(places).Curve()).Edge());
    border.Add(BRepBuilderAPI_MakePolygon(line.back(), {0, 0, line.back().Z()}, gp::Origin(), line.front()).Wire());
    const TopoDS_Face section = BRepBuilderAPI_MakeFace(border.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeRevol(section, gp::OZ()).Shape());
  }

  // A block whose top is bent both ways.
  ZavBody* Arched() { return scene.Cut(scene.Block(60, 40, 60), BeyondArch()); }
  ZavBody* BeyondArch() {
    TColgp_Array2OfPnt places(1, 4, 1, 4);
    for (int i = 1; i <= 4; ++i)
      for (int k = 1; k <= 4; ++k) places(i, k) = {40. * i - 50, 30. * k - 45, 30 + 2. * i * k * (i % 2 ? 1 : -1)};
    const TopoDS_Face skin = BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(places).Surface(), 1e-6);
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(skin, gp_Vec(0, 0, 99)));
  }

  // What to cut from the top of something for a slanted end.
  ZavBody* Leaning(double angle) {
    return Turned(scene.Block({-100, -100, 40}, {100, 100, 200}), {{0, 0, 40}, {0, 1, 0}}, angle);
  }

  // What to cut from the top of something for a round end.
  ZavBody* BeyondRound() {
    return scene.Cut(scene.Block({-30, -30, 10}, {30, 30, 90}),
                     Turned(scene.Cylinder(0, 0, 25, 80, -40), {{0, 0, 0}, {1, 0, 0}}, std::numbers::pi / 2));
  }

  Scene scene;
};
