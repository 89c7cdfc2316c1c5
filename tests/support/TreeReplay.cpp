/*
 * Rebuilds a solid from the features of a tree, one after another, with the kernel's own modelling
 * operations. An extrusion, revolution or hole becomes a tool that is fused with the body so far
 * or cut from it, and a split becomes a sheet that divides it. The helpers return a null shape
 * when they cannot do their part; Replay then keeps the body as it was, marks the result
 * incomplete and goes on.
 */
#include "TreeReplay.h"

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRep_Builder.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <cmath>

#include "ZavBodyKernel.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavMathLine.h"

namespace {

// The result has length one, so distances come only from heights and depths, not from the length
// of the vector.
gp_Dir DirectionOf(const ZavMathVector& v) {
  return {v.GetX(), v.GetY(), v.GetZ()};
}
gp_Ax1 AxisOf(const ZavMathPoint& p, const ZavMathVector& v) {
  return {{p.GetX(), p.GetY(), p.GetZ()}, DirectionOf(v)};
}

// The edges need not come in order, but they must connect into a single wire. Without a wire body,
// or where the edges do not join, the face is null.
TopoDS_Face ProfileOf(const ZavIPJexProfileSurface& surface) {
  ZavBody* wire = nullptr;
  surface.GetProfileBody(wire);
  if (!wire) return {};
  TopTools_ListOfShape edges;
  for (TopExp_Explorer edge(ZavShapeOf(*wire), TopAbs_EDGE); edge.More(); edge.Next()) edges.Append(edge.Current());
  BRepBuilderAPI_MakeWire border;
  border.Add(edges);
  if (!border.IsDone()) return {};
  // Accepts only a flat border; any other leaves the face null.
  BRepBuilderAPI_MakeFace face(border.Wire(), true);
  return face.IsDone() ? face.Face() : TopoDS_Face();
}

// Moves the profile back first and then sweeps the whole length: 10 along and 4 against give a
// prism of 14 that starts 4 behind the profile.
TopoDS_Shape Extruded(const TopoDS_Shape& profile, const gp_Dir& direction, double along, double against) {
  gp_Trsf back;
  back.SetTranslation(gp_Vec(direction) * -against);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_Transform(profile, back).Shape(), gp_Vec(direction) * (along + against))
      .Shape();
}

// Features meet in surfaces that are the same only within a thousandth. Where the kernel stumbles over that, such
// surfaces count as one.
TopoDS_Shape Combined(BOPAlgo_Operation operation, const TopoDS_Shape& body, const TopoDS_Shape& tool) {
  for (const double tolerance : {0., 1e-3}) {
    BRepAlgoAPI_BooleanOperation boolean;
    TopTools_ListOfShape bodies, tools;
    bodies.Append(body), tools.Append(tool);
    boolean.SetArguments(bodies);
    boolean.SetTools(tools);
    boolean.SetOperation(operation);
    boolean.SetFuzzyValue(tolerance);
    // Keeps the kernel from changing the arguments, which the second attempt needs again and
    // Replay keeps if both fail.
    boolean.SetNonDestructive(true);
    boolean.Build();
    if (boolean.IsDone() && BRepCheck_Analyzer(boolean.Shape()).IsValid()) return boolean.Shape();
  }
  return {};
}

// The open profile of a split as a skin. Its normals point to the left of the profile, seen against the direction.
TopoDS_Shape SheetOf(ZavIPJexDigitizationSplit& split) {
  ZavIPJexProfileSurface* surface = nullptr;
  ZavBody* wire = nullptr;
  if (FAILED(split.GetSplitSurface(surface)) || !surface->GetAsDigitizationExtrude() ||
      FAILED(surface->GetProfileBody(wire)) || !wire)
    return {};
  ZavMathVector direction;
  double first = 0, second = 0;
  surface->GetAsDigitizationExtrude()->GetDirection(direction);
  surface->GetAsDigitizationExtrude()->GetHeightLimits(first, second);
  constexpr double Beyond = 0.01;  // so that it reaches through the border of the solid
  return Extruded(TopExp_Explorer(ZavShapeOf(*wire), TopAbs_WIRE).Current(), DirectionOf(direction), first + Beyond,
                  second + Beyond);
}

// Leaves what lies on the side that the normals of the sheet point to. Null when the sheet does not cut through.
TopoDS_Shape Split(const TopoDS_Shape& solid, const TopoDS_Shape& sheet) {
  BRepAlgoAPI_Splitter splitter;
  TopTools_ListOfShape solids, sheets;
  solids.Append(solid), sheets.Append(sheet);
  splitter.SetArguments(solids);
  splitter.SetTools(sheets);
  splitter.Build();
  std::vector<TopoDS_Shape> cuts;
  // Where the solid cuts a face of the sheet, its pieces take its place in the result; a face
  // without images stands there itself. Both kinds are collected to recognise the cut.
  for (TopExp_Explorer face(sheet, TopAbs_FACE); face.More(); face.Next()) {
    const TopTools_ListOfShape& images = splitter.Modified(face.Current());
    cuts.insert(cuts.end(), images.begin(), images.end());
    if (images.IsEmpty()) cuts.push_back(face.Current());
  }
  // IsEqual compares the orientation too. A piece that has a cut face in the sheet's own sense has
  // the sheet's normal pointing out of it, so it lies behind the sheet and goes. The piece on the
  // other side has the same face reversed and stays.
  const auto isBeyond = [&](const TopoDS_Shape& piece) {
    for (TopExp_Explorer face(piece, TopAbs_FACE); face.More(); face.Next())
      for (const TopoDS_Shape& cut : cuts)
        if (cut.IsEqual(face.Current())) return true;
    return false;
  };
  bool cutsThrough = false;
  TopoDS_Compound kept;
  BRep_Builder().MakeCompound(kept);
  for (TopExp_Explorer piece(splitter.Shape(), TopAbs_SOLID); piece.More(); piece.Next()) {
    if (isBeyond(piece.Current()))
      cutsThrough = true;
    else
      BRep_Builder().Add(kept, piece.Current());
  }
  return cutsThrough ? TopoDS_Shape(kept) : TopoDS_Shape();
}

// Null for a feature that says nothing of how it was made.
TopoDS_Shape ToolOf(ZavIPJexFeature& feature, std::string& name, bool& removes) {
  // Sets the name and whether material goes before it builds anything, so both are known even if
  // the tool turns out null.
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
    // Adds the sizes of both limits and stops at a full turn: -90 and 180 give 270 degrees, 200
    // and 200 give 360.
    const double angle = std::min(360., std::abs(first) + std::abs(second)) * M_PI / 180;
    return profile.IsNull() ? TopoDS_Shape() : BRepPrimAPI_MakeRevol(profile, AxisOf(center, direction), angle).Shape();
  }
  if (ZavIPJexDigitizationHole* hole = feature.GetAsDigitizationHole()) {
    hole->IsRemoveVolume(removes);
    name = "hole";
    const TopoDS_Face profile = ProfileOf(*hole);
    if (profile.IsNull()) return {};
    bool one = false, other = false;
    // The failing call tells the two kinds of hole apart: a turned one is a full revolution about
    // its axis, any other is pushed along its direction to its depth.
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
  TopoDS_Shape& shape = replayed.shape;
  std::vector<ZavIPJexFeature*> features;
  tree.GetFeatures(features);
  for (ZavIPJexFeature* feature : features) {
    TopoDS_Shape next;
    try {
      ZavIPJexDigitizationSplit* split = feature->GetAsDigitizationSplit();
      // The reference stays valid because nothing else is appended during this round. The question
      // mark remains for a feature that ToolOf does not recognise.
      std::string& name = replayed.features.emplace_back(split ? "split" : "?");
      bool removes = false;
      const TopoDS_Shape tool = split ? SheetOf(*split) : ToolOf(*feature, name, removes);
      // The first tool that adds material becomes the body. A split or a removal before that has
      // nothing to work on, so next stays null and the replay counts as incomplete.
      if (shape.IsNull())
        next = split || removes ? shape : tool;
      else if (!tool.IsNull())
        next = split ? Split(shape, tool) : Combined(removes ? BOPAlgo_CUT : BOPAlgo_FUSE, shape, tool);
    } catch (const Standard_Failure&) {
    }
    // A kernel exception ends here as well, since next is then still null; later features are
    // applied to the last good body.
    if (next.IsNull())
      replayed.isComplete = false;
    else
      shape = next;
  }
  return replayed;
}
