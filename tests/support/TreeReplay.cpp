#include "TreeReplay.h"

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <cmath>

#include "ZavBodyKernel.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavMathLine.h"

namespace {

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

}  // namespace

ReplayedTree Replay(const ZavIPJexFeatureTree& tree) {
  ReplayedTree replayed;
  std::vector<ZavIPJexFeature*> features;
  tree.GetFeatures(features);
  for (ZavIPJexFeature* feature : features) {
    bool removes = false;
    const TopoDS_Shape tool = ToolOf(*feature, replayed.features.emplace_back("?"), removes);
    TopoDS_Shape& shape = replayed.shape;
    try {
      if (tool.IsNull())
        replayed.isComplete = false;
      else if (!shape.IsNull())
        shape = removes ? BRepAlgoAPI_Cut(shape, tool).Shape() : BRepAlgoAPI_Fuse(shape, tool).Shape();
      else if (!removes)
        shape = tool;
    } catch (const Standard_Failure&) {
      replayed.isComplete = false;
    }
  }
  return replayed;
}
