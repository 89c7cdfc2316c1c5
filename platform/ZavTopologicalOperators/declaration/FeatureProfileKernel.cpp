/*
 * Reads the profile of a feature from its tree and makes kernel shapes of it. ProfileFaceOf has
 * BordersOf sort the edges into closed wires, makes a flat face of each and cuts the smaller ones
 * as windows out of the largest. Extruded pushes a face, or a bare wire, along a direction. What
 * cannot be built is refused through Require, with the reason as its text.
 */
#include "FeatureProfileKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_HSequenceOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

#include "NormalFormKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "ZavBodyKernel.h"
#include "ZavIPJexFeatureTree.h"
#include "ZavMathKernel.h"

inline namespace kernel {

ZavIPJexProfileSurface* ProfileSurfaceOf(ZavIPJexFeature& feature) {
  if (auto* extrude = feature.GetAsDigitizationExtrude()) return extrude;
  if (auto* extrude = feature.GetAsDigitizationDraftedExtrude()) return extrude;
  if (auto* revolve = feature.GetAsDigitizationRevolve()) return revolve;
  if (auto* sweep = feature.GetAsDigitizationSweep()) return sweep;
  return feature.GetAsDigitizationHole();
}

// Refuses a vector without length first, since no gp_Dir can be made from it; an infinite one
// passes the second test and is held back by the first.
gp_Dir KernelDirection(const ZavMathVector& vector) {
  Require(AreFinite(vector.Norm()) && vector.Norm() > ZavResolution, "it has no direction");
  return gp_Dir(KernelVector(vector));
}

std::vector<TopoDS_Edge> ProfileEdgesOf(const ZavIPJexProfileSurface& surface) {
  ZavBody* profile = nullptr;
  surface.GetProfileBody(profile);
  Require(profile, "it has no profile");
  std::vector<TopoDS_Edge> edges;
  for (TopExp_Explorer edge(ZavShapeOf(*profile), TopAbs_EDGE); edge.More(); edge.Next())
    edges.push_back(TopoDS::Edge(edge.Current()));
  return edges;
}

namespace {

// Each closed border by itself.
std::vector<TopoDS_Wire> BordersOf(const ZavIPJexProfileSurface& surface) {
  const std::vector<TopoDS_Edge> edges = ProfileEdgesOf(surface);
  // One wire through all edges is the plain case. Without any edge there is still one entry to
  // return, so that ProfileFaceOf always has a border to judge before it reads its first part.
  if (const TopoDS_Wire border = ClosedWireOf(edges); !border.IsNull() || edges.empty()) return {border};
  ZavBody* profile = nullptr;
  surface.GetProfileBody(profile);
  std::vector<TopoDS_Wire> borders;  // as they are stored: some touch each other
  for (TopExp_Explorer wire(ZavShapeOf(*profile), TopAbs_WIRE); wire.More(); wire.Next()) {
    std::vector<TopoDS_Edge> border;
    for (const TopoDS_Edge& edge : EachEdge(wire.Current())) border.push_back(edge);
    borders.push_back(ClosedWireOf(border));
  }
  // The stored wires count only when every one of them closes. A single one that does not discards
  // them all, and the edges are chained anew below.
  if (!borders.empty() && std::ranges::none_of(borders, [](auto& border) { return border.IsNull(); })) return borders;
  Handle(TopTools_HSequenceOfShape) all = new TopTools_HSequenceOfShape, wires;
  for (const TopoDS_Edge& edge : edges) all->Append(edge);
  // Joins edges whose ends lie within LengthTolerance of each other; with false they need not
  // share a vertex.
  ShapeAnalysis_FreeBounds::ConnectEdgesToWires(all, LengthTolerance, false, wires);
  borders.clear();
  for (const TopoDS_Shape& wire : *wires) {
    std::vector<TopoDS_Edge> border;
    for (TopExp_Explorer edge(wire, TopAbs_EDGE); edge.More(); edge.Next())
      border.push_back(TopoDS::Edge(edge.Current()));
    borders.push_back(ClosedWireOf(border));
  }
  return borders;
}

}  // namespace

TopoDS_Face ProfileFaceOf(const ZavIPJexProfileSurface& surface) {
  std::vector<TopoDS_Face> parts;
  for (const TopoDS_Wire& border : BordersOf(surface)) {
    Require(!border.IsNull(), "its profile is not closed");
    parts.push_back(FlatFaceIn(border));
    Require(!parts.back().IsNull(), "its profile is not flat");
    Require(BRepCheck_Analyzer(parts.back()).IsValid(), "its profile crosses itself");
  }
  // The widest part comes first: it becomes the face, and the rest become its windows.
  std::ranges::sort(parts, std::greater(), [](const TopoDS_Face& part) { return MeasureArea(part).amount; });
  const SurfaceForm plane = FormOf(parts[0]);
  BRepBuilderAPI_MakeFace profile(parts[0]);
  for (std::size_t i = 1; i < parts.size(); ++i) {
    Require(SameSurface(plane, FormOf(parts[i]), FlatWithin), "its profile is not flat");
    const TopoDS_Wire window = BRepTools::OuterWire(parts[i]);
    // A window has to run the other way round than the border about it. Where both faces look to
    // the same side their borders run alike, so the window is reversed. On a plane the normal is
    // the same everywhere, and any parameter will do.
    const bool runsAlike = OutwardNormal(parts[0], gp_Pnt2d()).Dot(OutwardNormal(parts[i], gp_Pnt2d())) > 0;
    profile.Add(runsAlike ? TopoDS::Wire(window.Reversed()) : window);
  }
  // A single part was checked in the loop already; only windows can bring new crossings.
  Require(parts.size() == 1 || BRepCheck_Analyzer(profile).IsValid(), "its borders cross, or lie beside each other");
  return profile;
}

TopoDS_Shape Extruded(const TopoDS_Shape& profile, const gp_Dir& direction, double along, double against) {
  constexpr double Longest = 1e6;  // mm
  Require(AreFinite(along, against) && along + against > ZavResolution, "it has no height");
  Require(std::max(std::abs(along), std::abs(against)) < Longest, "it is too high");
  // The profile is moved back first and then swept in one go. With 5 along and 2 against, it
  // starts at -2 and is pushed by 7, up to 5. A negative length against starts it ahead of its
  // plane: 5 and -2 give a solid from 2 to 5.
  gp_Trsf back;
  back.SetTranslation(gp_Vec(direction) * -against);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_Transform(profile, back).Shape(), gp_Vec(direction) * (along + against));
}

}  // namespace kernel
