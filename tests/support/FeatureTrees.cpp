#include "FeatureTrees.h"

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepGProp.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <GProp_GProps.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <cmath>

#include "ZavBodyKernel.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavHoxDiagnosis.h"
#include "ZavMathLine.h"

namespace {

double VolumeOf(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  if (!shape.IsNull()) BRepGProp::VolumeProperties(shape, properties);
  return properties.Mass();
}
gp_Dir DirectionOf(const ZavMathVector& v) {
  return {v.GetX(), v.GetY(), v.GetZ()};
}
gp_Ax1 AxisOf(const ZavMathPoint& p, const ZavMathVector& v) {
  return {{p.GetX(), p.GetY(), p.GetZ()}, DirectionOf(v)};
}

TopoDS_Face ProfileOf(const ZavIPJexProfileSurface& surface) {
  ZavBody* wire = nullptr;
  surface.GetProfileBody(wire);
  if (!wire) return {};
  TopTools_ListOfShape edges;
  for (TopExp_Explorer edge(ZavShapeOf(*wire), TopAbs_EDGE); edge.More(); edge.Next()) edges.Append(edge.Current());
  BRepBuilderAPI_MakeWire border;
  border.Add(edges);
  if (!border.IsDone()) return {};
  BRepBuilderAPI_MakeFace face(border.Wire(), true);
  return face.IsDone() ? face.Face() : TopoDS_Face();
}

TopoDS_Shape Extruded(const TopoDS_Face& profile, const gp_Dir& direction, double along, double against) {
  gp_Trsf back;
  back.SetTranslation(gp_Vec(direction) * -against);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_Transform(profile, back).Shape(), gp_Vec(direction) * (along + against))
      .Shape();
}

// Null for a feature that says nothing of how it was made.
TopoDS_Shape ToolOf(ZavIPJexFeature& feature, std::string& name, bool& removes) {
  ZavMathVector direction;
  double first = 0, second = 0;
  if (ZavIPJexDigitizationExtrude* extrude = feature.GetAsDigitizationExtrude()) {
    extrude->IsRemoveVolume(removes);
    name = removes ? "extrude-" : "extrude+";
    extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
    const TopoDS_Face profile = ProfileOf(*extrude);
    return profile.IsNull() ? TopoDS_Shape() : Extruded(profile, DirectionOf(direction), first, second);
  }
  if (ZavIPJexDigitizationRevolve* revolve = feature.GetAsDigitizationRevolve()) {
    revolve->IsRemoveVolume(removes);
    name = removes ? "revolve-" : "revolve+";
    ZavMathPoint center;
    revolve->GetAxis(center, direction), revolve->GetAngleLimits(first, second);
    const TopoDS_Face profile = ProfileOf(*revolve);
    const double angle = std::min(360., std::abs(first) + std::abs(second)) * M_PI / 180;
    return profile.IsNull() ? TopoDS_Shape() : BRepPrimAPI_MakeRevol(profile, AxisOf(center, direction), angle).Shape();
  }
  if (ZavIPJexDigitizationHole* hole = feature.GetAsDigitizationHole()) {
    hole->IsRemoveVolume(removes);
    name = "hole";
    const TopoDS_Face profile = ProfileOf(*hole);
    if (profile.IsNull()) return {};
    bool one = false, other = false;
    if (FAILED(hole->IsUpToSurface(one, other))) {  // turned
      ZavMathLine axis;
      hole->GetHoleNavigator()->GetAxis(axis, first);
      return BRepPrimAPI_MakeRevol(profile, AxisOf(axis.GetOrigin(), axis.GetDirection())).Shape();
    }
    hole->GetDirection(direction), hole->GetDepth(first);
    return Extruded(profile, DirectionOf(direction), first, 0);
  }
  return {};
}

int FacesIn(const ZavRefeatureOpe& op, const std::string& warning) {
  int faces = 0;
  for (const ZavHoxDiagnosis* diagnosis : op.RequireExtensible()->GetWarnings())
    if (diagnosis->GetKey() == warning)
      for (const ZavBody* body : diagnosis->GetLocation()) faces += FaceCount(body);
  return faces;
}

}  // namespace

TreeMatch Compare(const ZavBody* solid, const ZavRefeatureOpe& op) {
  TreeMatch match;
  std::vector<ZavIPJexFeature*> features;
  if (op.GetFeatureTree()) op.GetFeatureTree()->GetFeatures(features);
  TopoDS_Shape rebuilt;
  for (ZavIPJexFeature* feature : features) {
    std::string name = "?";
    bool removes = false;
    const TopoDS_Shape tool = ToolOf(*feature, name, removes);
    EXPECT_FALSE(tool.IsNull()) << name << " cannot be rebuilt";
    match.features += (match.count++ ? " " : "") + name;
    if (tool.IsNull()) continue;
    if (!rebuilt.IsNull())
      rebuilt = removes ? BRepAlgoAPI_Cut(rebuilt, tool).Shape() : BRepAlgoAPI_Fuse(rebuilt, tool).Shape();
    else if (!removes)
      rebuilt = tool;
  }
  const TopoDS_Shape& shape = ZavShapeOf(*solid);
  const double volume = VolumeOf(shape);
  match.missing = rebuilt.IsNull() ? volume : VolumeOf(BRepAlgoAPI_Cut(shape, rebuilt).Shape());
  match.excess = rebuilt.IsNull() ? 0 : VolumeOf(BRepAlgoAPI_Cut(rebuilt, shape).Shape());
  match.error = (match.missing + match.excess) / volume;
  match.uncovered = FacesIn(op, "TopOpInRefeatureOpePartialResult_WNG_9165");
  match.twice = FacesIn(op, "TopOpInRefeatureOpePartialResult_WNG_9166");
  return match;
}

TreeMatch MatchTree(Scene& scene, ZavBody* solid) {
  const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
  EXPECT_EQ(op->Run(), 0);
  return Compare(solid, *op);
}
