/*
 * Builds a prism over a regular polygon of radius 30 and, in the same loop, notes a point on each
 * top edge and each upright by which the edge can be found.
 */
#pragma once
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <cmath>
#include <numbers>

#include "Solids.h"
#include "ZavBodyKernel.h"

// A solid with blunt corners, 60 wide and 20 high, and places on its edges.
struct BluntPrism {
  BluntPrism(Scene& scene, int sides) {
    BRepBuilderAPI_MakePolygon outline;
    const auto corner = [&](int i) {
      return gp_Pnt(30 * std::cos(i * 2 * std::numbers::pi / sides), 30 * std::sin(i * 2 * std::numbers::pi / sides),
                    0);
    };
    for (int i = 0; i < sides; ++i) {
      const gp_Pnt a = corner(i), b = corner(i + 1);
      outline.Add(a);
      // Middle of the top edge: with six sides the corners (30, 0) and (15, 25.98) give (22.5,
      // 12.99, 20).
      rim.push_back({(a.X() + b.X()) / 2, (a.Y() + b.Y()) / 2, 20});
      uprights.push_back({a.X(), a.Y(), 10});
    }
    outline.Close();
    const TopoDS_Face foot = BRepBuilderAPI_MakeFace(outline.Wire());
    body = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(foot, gp_Vec(0, 0, 20)).Shape());
  }
  std::vector<EdgeAt> rim, uprights;
  ZavBody* body;
};
