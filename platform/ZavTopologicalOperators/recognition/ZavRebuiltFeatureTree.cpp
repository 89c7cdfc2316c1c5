#include "ZavRebuiltFeatureTree.h"

#include <BOPAlgo_Builder.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <Precision.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_HSequenceOfShape.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cmath>
#include <functional>
#include <gp_Lin.hxx>
#include <gp_Pln.hxx>
#include <utility>

#include "BlendKernel.h"
#include "BordersOnPlanes.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "DraftKernel.h"
#include "EnclosureKernel.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "RaysKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SkinAsSolidKernel.h"
#include "SkinsKernel.h"
#include "StepsTowardsKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptFeaturesKernel.h"
#include "ThreadsKernel.h"
#include "VolumeKernel.h"
#include "WorkTask.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavError.h"
#include "ZavIPJexFeatureTree.h"
#include "ZavMathKernel.h"
#include "ZavMathLine.h"

namespace {

constexpr double MostSeconds = 10;  // for one combination; sound ones take far less

ZavIPJexProfileSurface* SurfaceOf(ZavIPJexFeature& feature) {
  if (auto* extrude = feature.GetAsDigitizationExtrude()) return extrude;
  if (auto* extrude = feature.GetAsDigitizationDraftedExtrude()) return extrude;
  if (auto* revolve = feature.GetAsDigitizationRevolve()) return revolve;
  if (auto* sweep = feature.GetAsDigitizationSweep()) return sweep;
  return feature.GetAsDigitizationHole();
}

void Require(bool holds, const char* otherwise) {
  if (!holds) throw KernelFailure(otherwise);
}
template <class... Numbers>
bool AreFinite(Numbers... numbers) {
  return (std::isfinite(numbers) && ...);
}
gp_Dir DirectionOf(const ZavMathVector& vector) {
  Require(AreFinite(vector.Norm()) && vector.Norm() > ZavResolution, "it has no direction");
  return gp_Dir(KernelVector(vector));
}

std::vector<TopoDS_Edge> EdgesOf(const ZavIPJexProfileSurface& surface) {
  ZavBody* profile = nullptr;
  surface.GetProfileBody(profile);
  Require(profile, "it has no profile");
  std::vector<TopoDS_Edge> edges;
  for (TopExp_Explorer edge(ZavShapeOf(*profile), TopAbs_EDGE); edge.More(); edge.Next())
    edges.push_back(TopoDS::Edge(edge.Current()));
  return edges;
}
// Each closed border by itself.
std::vector<TopoDS_Wire> BordersOf(const ZavIPJexProfileSurface& surface) {
  const std::vector<TopoDS_Edge> edges = EdgesOf(surface);
  if (const TopoDS_Wire border = ClosedWireOf(edges); !border.IsNull() || edges.empty()) return {border};
  ZavBody* profile = nullptr;
  surface.GetProfileBody(profile);
  std::vector<TopoDS_Wire> borders;  // as they are stored: some touch each other
  for (TopExp_Explorer wire(ZavShapeOf(*profile), TopAbs_WIRE); wire.More(); wire.Next()) {
    std::vector<TopoDS_Edge> border;
    for (const TopoDS_Edge& edge : EachEdge(wire.Current())) border.push_back(edge);
    borders.push_back(ClosedWireOf(border));
  }
  if (!borders.empty() && std::ranges::none_of(borders, [](auto& border) { return border.IsNull(); })) return borders;
  Handle(TopTools_HSequenceOfShape) all = new TopTools_HSequenceOfShape, wires;
  for (const TopoDS_Edge& edge : edges) all->Append(edge);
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
// A profile may have windows: then its widest border lies around all others.
TopoDS_Face FaceOf(const ZavIPJexProfileSurface& surface) {
  std::vector<TopoDS_Face> parts;
  for (const TopoDS_Wire& border : BordersOf(surface)) {
    Require(!border.IsNull(), "its profile is not closed");
    parts.push_back(FlatFaceIn(border));
    Require(!parts.back().IsNull(), "its profile is not flat");
    Require(BRepCheck_Analyzer(parts.back()).IsValid(), "its profile crosses itself");
  }
  std::ranges::sort(parts, std::greater(), [](const TopoDS_Face& part) { return MeasureArea(part).amount; });
  const SurfaceForm plane = FormOf(parts[0]);
  BRepBuilderAPI_MakeFace profile(parts[0]);
  for (std::size_t i = 1; i < parts.size(); ++i) {
    Require(SameSurface(plane, FormOf(parts[i]), FlatWithin), "its profile is not flat");
    const TopoDS_Wire window = BRepTools::OuterWire(parts[i]);
    const bool runsAlike = OutwardNormal(parts[0], gp_Pnt2d()).Dot(OutwardNormal(parts[i], gp_Pnt2d())) > 0;
    profile.Add(runsAlike ? TopoDS::Wire(window.Reversed()) : window);
  }
  Require(parts.size() == 1 || BRepCheck_Analyzer(profile).IsValid(), "its borders cross, or lie beside each other");
  return profile;
}

TopoDS_Shape Extruded(const TopoDS_Shape& profile, const gp_Dir& direction, double along, double against) {
  constexpr double Longest = 1e6;  // mm
  Require(AreFinite(along, against) && along + against > ZavResolution, "it has no height");
  Require(std::max(std::abs(along), std::abs(against)) < Longest, "it is too high");
  gp_Trsf back;
  back.SetTranslation(gp_Vec(direction) * -against);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_Transform(profile, back).Shape(), gp_Vec(direction) * (along + against));
}
TopoDS_Shape ExtrudedSolid(const TopoDS_Face& profile, const ZavMathVector& direction, double along, double against) {
  const gp_Dir way = DirectionOf(direction);
  Require(!way.IsNormal(FormOf(profile).frame.Direction(), SmoothAngle), "its direction lies in its profile's plane");
  return Extruded(profile, way, along, against);
}

// With sides that lean about the profile's border.
TopoDS_Shape DraftedSolid(const TopoDS_Face& profile, const ZavMathVector& direction, double along, double against,
                          double angle) {
  constexpr const char* TooMuch = "its sides lean too much";
  Require(AreFinite(angle) && std::abs(angle) < ZavMathPI / 2 - SmoothAngle, TooMuch);
  const TopoDS_Shape drafted = OrNone([&] {
    return WithLeaningSides(ExtrudedSolid(profile, direction, along, against), gp_Pln(FormOf(profile).frame),
                            DirectionOf(direction), angle);
  });
  Require(!drafted.IsNull(), TooMuch);
  return drafted;
}

// The profile lies beside the axis, in one plane with it.
void CheckAxis(const TopoDS_Face& profile, const gp_Ax1& axis) {
  const gp_Ax3 plane = FormOf(profile).frame;
  Require(plane.Direction().IsNormal(axis.Direction(), SmoothAngle) &&
              gp_Pln(plane).Distance(axis.Location()) <= FlatWithin,
          "its axis does not lie in its profile's plane");
  const gp_Vec aside(axis.Direction().Crossed(plane.Direction()));
  double low = 0, high = 0;
  for (TopExp_Explorer it(profile, TopAbs_EDGE); it.More(); it.Next())
    for (const double fraction : {0.0, 0.25, 0.5, 0.75}) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      const gp_Pnt place = BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction));
      low = std::min(low, gp_Vec(axis.Location(), place) * aside);
      high = std::max(high, gp_Vec(axis.Location(), place) * aside);
    }
  Require(low >= -FlatWithin || high <= FlatWithin, "its axis runs through its profile");
}
// With a corner where a round side touches the axis, as that of a rod does which is bent about its own side: the kernel
// combines nothing that closes up between two corners.
TopoDS_Face WithCornersOnAxis(const TopoDS_Face& profile, const gp_Ax1& axis) {
  std::vector<TopoDS_Edge> edges;
  bool isSame = true;
  for (TopExp_Explorer it(profile, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    edges.push_back(edge);
    const CurveForm form = FormOf(edge);
    if (form.kind != CurveKind::Circle) continue;
    const gp_Vec from(axis.Location(), form.frame.Location());
    const gp_Pnt foot = axis.Location().Translated(from * gp_Vec(axis.Direction()) * gp_Vec(axis.Direction()));
    if (std::abs(foot.Distance(form.frame.Location()) - form.radius) > LengthTolerance) continue;
    const EdgeFoot touch = ProjectOnEdge(edge, foot);
    double first = 0, last = 0;
    const Handle(Geom_Curve) line = BRep_Tool::Curve(edge, first, last);
    if (touch.distance > LengthTolerance || std::min(touch.parameter - first, last - touch.parameter) < SmoothAngle)
      continue;
    isSame = false;
    edges.back() = BRepBuilderAPI_MakeEdge(line, first, touch.parameter);
    edges.push_back(BRepBuilderAPI_MakeEdge(line, touch.parameter, last));
  }
  return isSame ? profile : FlatFaceIn(ClosedWireOf(edges));
}
TopoDS_Shape Turned(const TopoDS_Face& profile, const gp_Ax1& axis, double from, double to) {
  constexpr double NearlyAll = 359.9, Least = 1e-3;
  Require(AreFinite(from, to) && std::abs(to - from) > Least, "it has no angle");
  CheckAxis(profile, axis);
  const TopoDS_Face own = WithCornersOnAxis(profile, axis);
  if (std::abs(to - from) > NearlyAll) return BRepPrimAPI_MakeRevol(own, axis);
  gp_Trsf start;
  start.SetRotation(axis, from * ZavDegreeToRadian);
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_Transform(own, start).Shape(), axis, (to - from) * ZavDegreeToRadian);
}

TopoDS_Shape SheetOf(ZavIPJexFeature_3D* limit) {
  ZavMathVector direction;
  double first = 0, second = 0;
  auto* extrude = limit ? limit->GetAsDigitizationExtrude() : nullptr;
  auto* revolve = limit ? limit->GetAsDigitizationRevolve() : nullptr;
  Require(extrude || revolve, "it is to end at a surface that is none");
  BRepBuilderAPI_MakeWire line;
  TopTools_ListOfShape edges;
  for (const TopoDS_Edge& edge : extrude ? EdgesOf(*extrude) : EdgesOf(*revolve)) edges.Append(edge);
  line.Add(edges);
  if (extrude) {
    extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
    return Extruded(line.Wire(), DirectionOf(direction), first, second);
  }
  ZavMathPoint center;
  revolve->GetAxis(center, direction), revolve->GetAngleLimits(first, second);
  const gp_Ax1 axis(KernelPoint(center), DirectionOf(direction));
  gp_Trsf start;
  start.SetRotation(axis, first * ZavDegreeToRadian);
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_Transform(line.Wire(), start).Shape(), axis,
                               (second - first) * ZavDegreeToRadian);
}

// What is left between surfaces, without the pieces beyond them.
template <class IsBeyond>
TopoDS_Shape PieceBetween(const TopTools_ListOfShape& sheets, const TopoDS_Shape& whole, const IsBeyond& isBeyond) {
  // Where a surface runs into an edge of the whole, the kernel finds a border only if they may lie a hair apart.
  for (const double tolerance : {0., 1e-5}) {
    BRepAlgoAPI_Splitter splitter;
    splitter.SetArguments(ListOf({whole})), splitter.SetTools(sheets);
    splitter.SetFuzzyValue(tolerance), splitter.SetNonDestructive(true);
    BuildInTime(splitter, MostSeconds);
    Require(splitter.IsDone(), "the surface at which it is to end does not meet it");
    std::vector<TopoDS_Shape> left;
    for (const TopoDS_Shape& piece : EachSolid(splitter.Shape()))
      if (!isBeyond(piece)) left.push_back(piece);
    if (left.size() == 1) return left[0];
  }
  throw KernelFailure("the surfaces at which it is to end leave no single piece");
}

// A surface that nothing sweeps has no height; null for others.
TopoDS_Shape SkinOf(ZavIPJexFeature_3D* limit) {
  auto* extrude = limit ? limit->GetAsDigitizationExtrude() : nullptr;
  double first = 0, second = 0;
  ZavBody* skin = nullptr;
  if (!extrude || FAILED(extrude->GetHeightLimits(first, second)) || first + second > ZavResolution) return {};
  extrude->GetProfileBody(skin);
  return skin && IsSkin(ZavShapeOf(*skin)) ? ZavShapeOf(*skin) : TopoDS_Shape();
}
// What stands on a profile up to such a surface, whose border lies over that of the profile: so nothing has to be cut
// where it lies.
TopoDS_Shape SolidBelow(const TopoDS_Shape& given, const TopoDS_Face& profile, const gp_Dir& way, double length) {
  const TopoDS_Shape skin = BRepBuilderAPI_Copy(given);  // walls leave traces on its edges
  BRepPrimAPI_MakePrism prism(skin, gp_Vec(way) * (-2 * length));
  std::vector<TopoDS_Shape> faces;
  for (const TopoDS_Shape& end : {prism.FirstShape(), prism.LastShape()})
    for (const TopoDS_Face& face : EachFace(end)) faces.push_back(face);
  for (const TopoDS_Edge& edge : FreeEdges(skin))
    for (const TopoDS_Shape& wall : prism.Generated(edge)) {
      // An arc that begins upright makes no sound surface, where the wall is a plane.
      BRepBuilderAPI_MakeFace flat(BRepTools::OuterWire(TopoDS::Face(wall)), true);
      faces.push_back(flat.IsDone() ? flat.Shape() : wall);
    }
  TopoDS_Solid closed = TopoDS::Solid(WithClosedShells(CompoundOf(faces)));
  BRepLib::OrientClosedSolid(closed);
  const gp_Ax3 plane = FormOf(profile).frame;
  const double foot = Along(plane.Location(), way);
  return PieceBetween(ListOf({PlaneThrough(plane, BoxOf(closed))}), closed,
                      [&](const TopoDS_Shape& piece) { return ReachAlong(piece, way).first < foot - LengthTolerance; });
}

// What an extrusion has between surfaces. Where one ends it, its length is what it takes to get there.
TopoDS_Shape SolidUpTo(bool first, bool second, const ZavIPJexProfileSurface& surface, const TopoDS_Face& profile,
                       const ZavMathVector& direction, double along, double against) {
  const double beyond = 0.1 * (along + against);
  ZavIPJexFeature_3D *ahead = nullptr, *behind = nullptr;
  surface.GetLimitingFeatures(ahead, behind);
  if (const TopoDS_Shape skin = first ? SkinOf(ahead) : TopoDS_Shape(); !skin.IsNull() && !second)
    return SolidBelow(skin, profile, DirectionOf(direction), along);
  along += first * beyond, against += second * beyond;
  TopTools_ListOfShape sheets;
  if (first) sheets.Append(SheetOf(ahead));
  if (second) sheets.Append(SheetOf(behind));
  // The pieces beyond the surfaces have the ends of the whole.
  const gp_Dir way = DirectionOf(direction);
  const double foot = Along(FormOf(profile).frame.Location(), way);
  const auto isBeyond = [&](const TopoDS_Shape& piece) {
    return std::ranges::any_of(FacesIn(piece), [&](const TopoDS_Face& face) {
      const SurfaceForm form = FormOf(face);
      const double height = IsAcross(form, way) ? Along(form.frame.Location(), way) - foot : 0;
      return IsAcross(form, way) &&
             ((first && height > along - beyond / 2) || (second && height < beyond / 2 - against));
    });
  };
  return PieceBetween(sheets, ExtrudedSolid(profile, direction, along, against), isBeyond);
}

// What a profile passes through that keeps its place beside a guide which winds about an axis.
TopoDS_Shape WoundSolid(const ZavIPJexDigitizationSweep& sweep, const TopoDS_Face& profile) {
  ZavBody* guide = nullptr;
  ZavMathPoint center;
  ZavMathVector direction;
  Require(!FAILED(sweep.GetGuideBody(guide)) && guide && !FAILED(sweep.GetAxis(center, direction)), "it has no guide");
  const gp_Ax1 axis(KernelPoint(center), DirectionOf(direction));
  const ScrewWay way = ScrewWayOf(TopoDS::Edge(TopExp_Explorer(ZavShapeOf(*guide), TopAbs_EDGE).Current()), axis);
  Require(way.turns != 0, "its guide does not wind about an axis");
  const TopoDS_Shape whole = SweptAlong(profile, way);
  bool endsAhead = false, endsBehind = false;
  sweep.IsUpToSurface(endsAhead, endsBehind);
  if (!endsAhead && !endsBehind) return whole;
  ZavIPJexFeature_3D *ahead = nullptr, *behind = nullptr;
  sweep.GetLimitingFeatures(ahead, behind);
  TopTools_ListOfShape sheets;
  if (endsAhead) sheets.Append(SheetOf(ahead));
  if (endsBehind) sheets.Append(SheetOf(behind));
  // The pieces beyond the surfaces have the whole's ends: its last two faces.
  const std::vector<TopoDS_Face> faces = FacesIn(whole);
  const auto isBeyond = [&](const TopoDS_Shape& piece) {
    const auto has = [&](const TopoDS_Face& end) { return LocateInSolid(piece, InnerPoint(end)) == 0; };
    return (endsAhead && has(faces.back())) || (endsBehind && has(faces[faces.size() - 2]));
  };
  return PieceBetween(sheets, whole, isBeyond);
}

// The flat profile on which an extrusion stands; null for other features.
struct Foot {
  TopoDS_Face profile;
  gp_Dir way;
};
Foot FootOf(ZavIPJexFeature& feature, const ZavIPJexProfileSurface& surface) {
  auto* extrude = feature.GetAsDigitizationDraftedExtrude() ? nullptr : feature.GetAsDigitizationExtrude();
  ZavMathVector direction;
  double first = 0, second = 0;
  if (!extrude || FAILED(extrude->GetHeightLimits(first, second)) || second != 0) return {};
  extrude->GetDirection(direction);
  return {FaceOf(surface), DirectionOf(direction)};
}
// Whether flat faces in one plane at most touch each other.
bool LieSideBySide(const std::vector<TopoDS_Face>& faces) {
  if (faces.size() < 2) return true;
  BOPAlgo_Builder builder;
  for (const TopoDS_Face& face : faces) builder.AddArgument(face);
  builder.SetNonDestructive(true);
  builder.Perform();
  TopTools_MapOfShape seen;
  return !builder.HasErrors() && std::ranges::all_of(faces, [&](const TopoDS_Face& face) {
    const TopTools_ListOfShape& parts = builder.Modified(face);
    return parts.IsEmpty() || (parts.Extent() == 1 && seen.Add(parts.First()));
  });
}

// What a feature adds or takes away.
TopoDS_Shape ToolOf(ZavIPJexFeature& feature, const ZavIPJexProfileSurface& surface) {
  const TopoDS_Face profile = FaceOf(surface);
  bool endsAtOne = false, endsAtOther = false;
  surface.IsUpToSurface(endsAtOne, endsAtOther);
  ZavMathVector direction;
  double first = 0, second = 0;
  if (auto* extrude = feature.GetAsDigitizationExtrude()) {
    extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
    if (endsAtOne || endsAtOther) return SolidUpTo(endsAtOne, endsAtOther, surface, profile, direction, first, second);
    return ExtrudedSolid(profile, direction, first, second);
  }
  if (const auto* sweep = feature.GetAsDigitizationSweep()) return WoundSolid(*sweep, profile);
  Require(!endsAtOne && !endsAtOther, "it is to end at a surface, not at a length");
  if (auto* extrude = feature.GetAsDigitizationDraftedExtrude()) {
    double angle = 0;
    extrude->GetDirection(direction), extrude->GetHeightLimits(first, second), extrude->GetDraftAngle(angle);
    return DraftedSolid(profile, direction, first, second, angle);
  }
  if (auto* revolve = feature.GetAsDigitizationRevolve()) {
    ZavMathPoint center;
    revolve->GetAxis(center, direction), revolve->GetAngleLimits(first, second);
    return Turned(profile, gp_Ax1(KernelPoint(center), DirectionOf(direction)), first, second);
  }
  ZavIPJexDigitizationHole* hole = feature.GetAsDigitizationHole();
  if (bool one = false, other = false; FAILED(hole->IsUpToSurface(one, other))) {  // turned
    ZavMathLine axis;
    Require(hole->GetHoleNavigator() && !FAILED(hole->GetHoleNavigator()->GetAxis(axis, first)), "it has no axis");
    return Turned(profile, gp_Ax1(KernelPoint(axis.GetOrigin()), DirectionOf(axis.GetDirection())), 0, 360);
  }
  hole->GetDirection(direction), hole->GetHeightLimits(first, second);
  return ExtrudedSolid(profile, direction, first, second);
}

struct CutAlongLines {
  double wrong = 0;    // part of them on which it took too much or too little
  double longest = 0;  // piece of one on which it did, in mm
};
// Of lines through what the body has near a place. What tools hold outside of the body says nothing about a cut.
CutAlongLines LookAlongLines(const TopoDS_Shape& made, const TopoDS_Shape& body, const TopTools_ListOfShape& tools,
                             const TopoDS_Shape& near) {
  constexpr int Steps = 8;                                           // each way
  const gp_Ax3 frame(gp::Origin(), gp_Dir(0.3117, 0.4733, 0.8239));  // hardly any face or edge runs along it
  gp_Trsf into;
  into.SetTransformation(frame);
  const Bnd_Box box = BoxOf(near.Moved(into));
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  std::vector<Rays> shapes;
  shapes.emplace_back(body), shapes.emplace_back(made);
  for (const TopoDS_Shape& tool : tools) shapes.emplace_back(tool);
  CutAlongLines seen;
  double all = 0;
  for (int i = 0; i < Steps * Steps; ++i) {
    const gp_Pnt start(low.X() + (i % Steps + 0.5) / Steps * (high.X() - low.X()),
                       low.Y() + (i / Steps + 0.5) / Steps * (high.Y() - low.Y()), low.Z());
    const gp_Lin line(start.Transformed(into.Inverted()), frame.Direction());
    std::vector<std::pair<double, std::size_t>> borders;  // with the shape that begins or ends there
    for (std::size_t shape = 0; shape < shapes.size(); ++shape)
      for (const double place : shapes[shape].Cross(line, -Precision::Infinite(), Precision::Infinite()))
        borders.emplace_back(place, shape);
    std::ranges::sort(borders);
    std::vector<char> isIn(shapes.size());
    for (std::size_t n = 0; n + 1 < borders.size(); ++n) {
      isIn[borders[n].second] ^= 1;
      if (!isIn[0]) continue;
      const double length = borders[n + 1].first - borders[n].first;
      const bool isCut = std::any_of(isIn.begin() + 2, isIn.end(), [](char in) { return in; });
      all += length;
      if (isIn[1] == isCut) seen.wrong += length, seen.longest = std::max(seen.longest, length);
    }
  }
  if (all > 0) seen.wrong /= all;
  return seen;
}

// A cut that changes nothing is doubtful: the kernel loses tools that lie upon each other.
bool LosesTool(const TopoDS_Shape& made, const TopoDS_Shape& body, const TopTools_ListOfShape& tools) {
  constexpr double Thick = 0.01;  // mm
  return std::any_of(tools.begin(), tools.end(),
                     [&](const TopoDS_Shape& tool) { return LookAlongLines(made, body, tools, tool).longest > Thick; });
}

// The kernel loses whole pieces now and then, and what is left may pass every other check.
bool HasPlausibleVolume(const TopoDS_Shape& made, BOPAlgo_Operation operation, const TopoDS_Shape& body,
                        const TopTools_ListOfShape& tools) {
  const double volume = EnclosedBy(made).Mass(), before = EnclosedBy(body).Mass();
  double most = 0, sum = 0;  // of the tools
  for (const TopoDS_Shape& tool : tools) {
    const double one = std::abs(EnclosedBy(tool).Mass());
    most = std::max(most, one), sum += one;
  }
  const double slack = 1e-5 * (before + sum);
  if (operation == BOPAlgo_CUT) {
    constexpr double Large = 0.1, Doubtful = 0.1, Nothing = 1e-10;  // parts of the body
    if (volume > before + slack || volume < before - sum - slack) return false;
    if (volume > (1 - Nothing) * before) return !LosesTool(made, body, tools);
    return volume > (1 - Large) * before || LookAlongLines(made, body, tools, body).wrong < Doubtful;
  }
  return volume >= std::max(before, most) - slack && volume <= before + sum + slack;
}

// Of many tools at once the kernel may forget one at the corner of another: then a face of what it made has material
// within a tool that was cut away, or, of one that was put on, shows where there is material.
bool ForgetsTool(const TopoDS_Shape& made, BOPAlgo_Operation operation, const TopTools_ListOfShape& tools) {
  constexpr double Aside = 0.01;  // mm
  if (tools.Extent() < 2) return false;
  std::vector<std::pair<TopoDS_Shape, Bnd_Box>> known;
  for (const TopoDS_Shape& tool : tools) known.emplace_back(tool, WideBoxOf(tool));
  return std::ranges::any_of(FacesIn(made), [&](const TopoDS_Face& face) {
    return OrNone([&] {
      const gp_Pnt2d at = InnerParameter(face);
      const gp_Vec out(OutwardNormal(face, at));
      const gp_Pnt beside = PointAt(face, at).Translated(out * (operation == BOPAlgo_CUT ? -Aside : Aside));
      return std::ranges::any_of(
          known, [&](const auto& tool) { return !tool.second.IsOut(beside) && LocateInSolid(tool.first, beside) < 0; });
    });
  });
}

constexpr double Uneven = 2e-5;  // mm: so far apart, files may keep the planes of one side

// Whether flat faces of the tools lie that near to some of the body: a cut would leave a film between them.
bool LeavesFilm(const TopoDS_Shape& body, const TopTools_ListOfShape& tools) {
  constexpr double Same = 1e-7, SameWay = 1e-5;
  const auto planesOf = [](const TopoDS_Shape& shape) {
    std::vector<gp_Pln> planes;
    for (const TopoDS_Face& face : FacesIn(shape))
      if (const SurfaceForm form = FormOf(face); form.kind == SurfaceKind::Plane) planes.emplace_back(form.frame);
    return planes;
  };
  const std::vector<gp_Pln> own = planesOf(body);
  return std::any_of(tools.begin(), tools.end(), [&](const TopoDS_Shape& tool) {
    return std::ranges::any_of(planesOf(tool), [&](const gp_Pln& plane) {
      return std::ranges::any_of(own, [&](const gp_Pln& other) {
        const double apart = other.Distance(plane.Location());
        return apart > Same && apart < Uneven && other.Axis().Direction().IsParallel(plane.Axis().Direction(), SameWay);
      });
    });
  });
}

// Features meet in surfaces that are the same only within a thousandth. Where the kernel stumbles over that, such
// surfaces count as one.
TopoDS_Shape Combined(BOPAlgo_Operation operation, const TopoDS_Shape& body, const TopTools_ListOfShape& tools,
                      bool isCareful) {
  for (const double tolerance : {LeavesFilm(body, tools) ? Uneven : 0., 1e-3}) {
    if (EditEffort::IsSpent()) break;
    const TopoDS_Shape made = OrNone([&] {
      BRepAlgoAPI_BooleanOperation boolean;
      TopTools_ListOfShape bodies;
      bodies.Append(body);
      boolean.SetArguments(bodies);
      boolean.SetTools(tools);
      boolean.SetOperation(operation);
      boolean.SetFuzzyValue(tolerance);
      boolean.SetNonDestructive(true);
      const BordersOnPlanes stored({body});
      BuildInTime(boolean, MostSeconds);
      SpendForCurves(boolean.DSFiller());
      const bool isSound = boolean.IsDone() && BRepCheck_Analyzer(boolean.Shape(), isCareful).IsValid() &&
                           HasPlausibleVolume(boolean.Shape(), operation, body, tools) &&
                           !ForgetsTool(boolean.Shape(), operation, tools);
      return isSound ? boolean.Shape() : TopoDS_Shape();
    });
    if (!made.IsNull()) return made;
  }
  return {};
}

// Cuts along the surface of a split. What lies to the right of its profile goes, seen against its direction, or else
// stays alone.
TopoDS_Shape SplitBy(const TopoDS_Shape& body, const ZavIPJexDigitizationSplit& split) {
  ZavIPJexProfileSurface* surface = nullptr;
  split.GetSplitSurface(surface);
  ZavIPJexDigitizationExtrude* extrude = surface ? surface->GetAsDigitizationExtrude() : nullptr;
  Require(extrude, "it has no extruded surface");
  ZavMathVector direction;
  double first = 0, second = 0;
  extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
  constexpr double Beyond = 0.01;  // so that it reaches through the border of the solid
  BRepBuilderAPI_MakeWire border;
  TopTools_ListOfShape edges;
  for (const TopoDS_Edge& edge : EdgesOf(*extrude)) edges.Append(edge);
  Require(!edges.IsEmpty(), "it has no profile");
  border.Add(edges);
  const TopoDS_Shape skin = Extruded(border.Wire(), DirectionOf(direction), first + Beyond, second + Beyond);
  const SplitPieces pieces = SplitBySkin(body, skin);
  Require(!pieces.below.empty() && !pieces.above.empty(), "its surface does not cut through");
  bool keepsRight = false;
  split.GetSideToKeep(keepsRight);
  TopoDS_Compound left;
  BRep_Builder().MakeCompound(left);
  for (const auto* kept : {keepsRight ? &pieces.below : &pieces.above, &pieces.apart})
    for (const TopoDS_Shape& piece : *kept) BRep_Builder().Add(left, piece);
  return left;
}

// The edges near the places, which may be parts of longer ones.
TopoDS_Shape WithRounds(const TopoDS_Shape& body, const ZavIPJexDigitizationEdgeFillet& fillet) {
  const double radius = fillet.GetRadius();
  Require(AreFinite(radius) && radius > ZavResolution, "it has no radius");
  std::vector<std::vector<ZavMathPoint>> places;
  fillet.GetPlacesNearEdges(places);
  const KernelResult whole = OrNone([&] { return Simplify(body); });
  const TopoDS_Shape& sharp = whole.shape.IsNull() ? body : whole.shape;
  const FaceGraph graph(sharp);
  FilletRibbon ribbon{{}, radius};
  for (const auto& near : places) {
    double least = LengthTolerance;
    TopoDS_Edge nearest;
    for (const ZavMathPoint& each : near)
      for (const FaceGraph::Link& link : graph.Links())
        if (const gp_Pnt place = KernelPoint(each); !WideBoxOf(link.edge).IsOut(place))
          if (const double distance = ProjectOnEdge(link.edge, place).distance; distance < least)
            least = distance, nearest = link.edge;
    Require(!nearest.IsNull(), "there is no edge near its places");
    AddOnce(ribbon.edges, nearest);
  }
  return Fillet(sharp, {ribbon}).shape;
}

// Where many tools run through each other, the kernel looks for all the borders between them: those that lie apart go
// together then, one lot after the other.
std::vector<TopTools_ListOfShape> LotsOf(const TopTools_ListOfShape& tools) {
  constexpr int Many = 30;
  if (tools.Extent() < Many) return {tools};
  std::vector<std::pair<TopTools_ListOfShape, std::vector<Bnd_Box>>> lots;
  for (const TopoDS_Shape& tool : tools) {
    const Bnd_Box box = WideBoxOf(tool);
    const auto isApart = [&](const auto& lot) {
      return std::ranges::all_of(lot.second, [&](const Bnd_Box& other) { return other.IsOut(box); });
    };
    auto lot = std::ranges::find_if(lots, isApart);
    if (lot == lots.end()) lot = lots.emplace(lot);
    lot->first.Append(tool), lot->second.push_back(box);
  }
  std::vector<TopTools_ListOfShape> all;
  for (auto& [lot, boxes] : lots) all.push_back(lot);
  return all;
}

double Difference(const GProp_GProps& one, const GProp_GProps& other) {
  const double volume = one.Mass();
  const gp_Mat inertia = one.MatrixOfInertia(), change = inertia - other.MatrixOfInertia();
  double most = 0, scale = 0;
  for (int row = 1; row <= 3; ++row)
    for (int column = 1; column <= 3; ++column) {
      most = std::max(most, std::abs(change(row, column)));
      scale = std::max(scale, std::abs(inertia(row, column)));
    }
  const double size = std::sqrt(scale / volume);  // about the largest half
  constexpr double Coarser = 0.1;                 // long bodies measure less exactly
  return std::max({std::abs(volume - other.Mass()) / volume,
                   Coarser * one.CentreOfMass().Distance(other.CentreOfMass()) / size, Coarser * most / scale});
}

using Places = std::vector<gp_Pnt>;
Places CornersAndFacesOf(const TopoDS_Shape& shape) {
  const FaceGraph graph(shape);
  Places places = graph.Points();
  for (int face = 0; face < graph.NbFaces(); ++face)
    places.push_back(PointAt(graph.Face(face), InnerParameter(graph.Face(face))));
  return places;
}
Places PlacesAllOver(const TopoDS_Shape& shape) {
  constexpr int Steps = 4;  // each way on a face
  Places places = CornersAndFacesOf(shape);
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    places.push_back(MiddlePoint(TopoDS::Edge(edge.Current())));
  for (const TopoDS_Face& face : FacesIn(shape)) {
    double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
    BRepTools::UVBounds(face, u1, u2, v1, v2);
    for (int i = 0; i < Steps * Steps; ++i) {
      const gp_Pnt2d at(u1 + (i % Steps + 0.5) / Steps * (u2 - u1), v1 + (i / Steps + 0.5) / Steps * (v2 - v1));
      if (LocateInFace(face, at) < 0) places.push_back(PointAt(face, at));
    }
  }
  return places;
}
// Whether one of the places lies away from the faces of a solid. Most are at one of its corners, or far from most
// planes. In the middle of tori the kernel's search for nearest points misses some.
bool IsAnyBeside(const Places& places, const TopoDS_Shape& solid, double beside) {
  struct Face {
    TopoDS_Face face;
    Bnd_Box box;
    std::optional<gp_Pln> plane;
  };
  std::vector<Face> faces;
  for (const TopoDS_Face& face : FacesIn(solid)) {
    faces.push_back({face, WideBoxOf(face), {}});
    faces.back().box.Enlarge(beside);
    if (const BRepAdaptor_Surface surface(face, false); surface.GetType() == GeomAbs_Plane)
      faces.back().plane = surface.Plane();
  }
  const Places corners = FaceGraph(solid).Points();
  return std::ranges::any_of(places, [&](const gp_Pnt& place) {
    if (std::ranges::any_of(corners, [&](const gp_Pnt& corner) { return corner.Distance(place) < beside; }))
      return false;
    const TopoDS_Vertex vertex = BRepBuilderAPI_MakeVertex(place);
    return std::ranges::none_of(faces, [&](const Face& face) {
      return !face.box.IsOut(place) && (!face.plane || face.plane->Distance(place) < beside) &&
             (LocateInFace(face.face, place, beside) <= 0 || NearestPoints(vertex, face.face).distance < beside);
    });
  });
}
// Whether one has a corner or a face away from those of the other: a piece too much or too little, however small.
bool HasBorderBeside(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  constexpr double Beside = 0.01;  // mm
  return IsAnyBeside(CornersAndFacesOf(one), other, Beside);
}
// Measures of round faces with free borders may be wrong by some ten thousandths: whether the skins coincide all over
// tells more.
bool Coincide(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  return !IsAnyBeside(PlacesAllOver(one), other, LengthTolerance) &&
         !IsAnyBeside(PlacesAllOver(other), one, LengthTolerance);
}

int NbSolidsIn(const TopoDS_Shape& shape) {
  int count = 0;
  for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) ++count;
  return count;
}

// Null for nothing, and for shreds that are no sound solids: solids that nearly coincide may leave some. A body has
// other edges than the shape that it was made of, so it is the body that has to be sound.
ZavBody* BodyOf(ZavGeoFactory& factory, const TopoDS_Shape& shape) {
  if (shape.IsNull() || !TopExp_Explorer(shape, TopAbs_SOLID).More()) return nullptr;
  try {
    ZavBody* const body = ZavBodyOf(factory, shape);
    if (BRepCheck_Analyzer(ZavShapeOf(*body)).IsValid()) return body;
    factory.Remove(body);
    return nullptr;
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    return nullptr;
  }
}

}  // namespace

struct ZavRebuiltFeatureTree::Kernel {
  Kernel(std::vector<ZavIPJexFeature*> its, const Kernel* before) : features(std::move(its)) {
    if (before) shape = before->shape;
    Build(before ? before->features.size() - before->unbuilt.size() : 0);
    BuildWithoutWalls();
  }
  Kernel(std::vector<ZavIPJexFeature*> its, const TopoDS_Shape& solid) : features(std::move(its)) {
    if (!OrNone([&] { return AddUpTo(EnclosedBy(solid).Mass()); })) {
      for (int place = 0; place < static_cast<int>(features.size()); ++place) unbuilt.insert(place);
      return;
    }
    Build(0);
    BuildWithoutWalls();
  }

  // Whether borders cross each other takes long to find out. So it is asked when all is done, and only if they do after
  // each step.
  bool MakeSound() {
    if (_IsCareful || shape.IsNull() || BRepCheck_Analyzer(shape).IsValid()) return true;
    _IsCareful = true;
    BuildAnew();
    return unbuilt.empty();
  }

  const std::vector<ZavIPJexFeature*> features;
  TopoDS_Shape shape;
  std::map<int, std::string> failed;
  std::set<int> unbuilt;

 private:
  bool AddUpTo(double volume) {
    constexpr double Measured = 1e-5;  // a part of the volume
    double sum = 0;
    for (ZavIPJexFeature* feature : features) {
      const ZavIPJexProfileSurface* surface = SurfaceOf(*feature);
      bool removes = false;
      surface->IsRemoveVolume(removes);
      _Known.push_back(SolidOf(*feature, *surface));
      sum += (removes ? -1 : 1) * EnclosedBy(_Known.back()).Mass();
    }
    return std::abs(sum - volume) <= Measured * volume;
  }
  // Where faces lie only nearly on each other, gluing leaves a wall.
  void BuildWithoutWalls() {
    if (_Ground.profile.IsNull() || shape.IsNull() || IsInVain() || NbSolidsIn(shape) < 2) return;
    _MayGlue = false, _Ground = {};
    BuildAnew();
  }
  void BuildAnew() {
    shape.Nullify(), failed.clear(), unbuilt.clear();
    Build(0);
  }
  // Neighbours in the order that do the same are built together, which takes far less than one after the other.
  void Build(std::size_t first) {
    for (int place = static_cast<int>(first); place < static_cast<int>(features.size()); ++place) {
      StopRequest::Ask();
      if (IsInVain()) break;
      Try(place, [&] {
        Require(features[place], "it is missing");
        Add(*features[place], place);
      });
    }
    Combine();
  }

  // Those that add up make the solid together, or not at all.
  bool IsInVain() const { return !_Known.empty() && !unbuilt.empty(); }

  template <class Work>
  void Try(int place, const Work& work) {
    try {
      Guarded("the kernel cannot make it", {}, work);
    } catch (const KernelFailure& failure) {
      unbuilt.insert(place);
      if (!EditEffort::IsSpent()) failed.emplace(place, failure.what());
    }
  }
  void Add(ZavIPJexFeature& feature, int place) {
    if (const ZavIPJexDigitizationSplit* split = feature.GetAsDigitizationSplit()) {
      Combine();
      Require(!shape.IsNull(), "there is nothing yet to split");
      shape = SplitBy(shape, *split);
      return;
    }
    if (const ZavIPJexDigitizationEdgeFillet* fillet = feature.GetAsDigitizationEdgeFillet()) {
      Combine();
      Require(!shape.IsNull(), "there is nothing yet to round");
      shape = WithRounds(shape, *fillet);
      return;
    }
    const ZavIPJexProfileSurface* surface = SurfaceOf(feature);
    Require(surface, "it has no profile to sweep");
    bool removes = false;
    surface->IsRemoveVolume(removes);
    const TopoDS_Shape tool = _Known.empty() ? SolidOf(feature, *surface) : _Known[place];
    if (removes != _Removes) Combine();
    _Removes = removes;
    _Tools.push_back({tool, place, FootOf(feature, *surface)});
    if (feature.GetAsDigitizationSweep()) Combine();  // what winds takes long to compare with others
  }
  // Where a direction or an axis is a hair off that of an arc, the kernel makes a free form of it, on which it takes a
  // hundred times as long.
  static TopoDS_Shape SolidOf(ZavIPJexFeature& feature, const ZavIPJexProfileSurface& surface) {
    return WithExactForms(ToolOf(feature, surface)).shape;
  }
  struct Tool {
    TopoDS_Shape solid;
    int place;
    Foot foot;
  };
  using Tools = std::vector<Tool>;
  void Combine() {
    const Tools tools = std::exchange(_Tools, {});
    const bool isFirst = shape.IsNull() && !_Removes && !tools.empty();
    if (isFirst) shape = Glued(tools.begin(), tools.end());
    if (isFirst && !shape.IsNull()) return;
    if (isFirst) shape = tools[0].solid;
    Combine(tools.begin() + isFirst, tools.end());
  }
  // Where the kernel cannot combine all, halves of them, and so on: few are at fault. Also with little work left, which
  // may not do for all.
  void Combine(Tools::const_iterator first, Tools::const_iterator last) {
    if (first == last || IsInVain()) return;
    const auto combine = [&] {
      Require(!shape.IsNull(), "there is nothing yet to take from");
      TopTools_ListOfShape all;
      if (const TopoDS_Shape whole = Glued(first, last); !whole.IsNull())
        for (const TopoDS_Shape& solid : EachSolid(whole)) all.Append(solid);
      else
        for (auto tool = first; tool != last; ++tool) all.Append(tool->solid);
      Require(!IsInVain(), "others failed, without which it is of no use");
      TopoDS_Shape made = StandOn(_Ground, first, last) ? WithinGround(all) : TopoDS_Shape();
      if (made.IsNull()) made = Combined(shape, all);
      Require(!made.IsNull(), "the kernel cannot combine it with the others");
      Require(TopExp_Explorer(made, TopAbs_SOLID).More(), "it takes the whole body away");
      shape = made;
      return true;
    };
    if (last - first == 1) return Try(first->place, combine);
    constexpr int Many = 8;
    constexpr double Little = 0.6;
    if ((last - first <= Many || EditEffort::Left(2 * Little) > Little) && OrNone(combine)) return;
    if (!_Known.empty()) return void(unbuilt.insert(first->place));  // halves of them would be of no use
    const auto middle = first + (last - first) / 2;
    Combine(first, middle), Combine(middle, last);
  }
  // Where all stand side by side on one plane the kernel need not look for places in which they cross: it takes long
  // for free walls that lie on each other, and loses some. Null for others.
  TopoDS_Shape Glued(Tools::const_iterator first, Tools::const_iterator last) {
    if (!_MayGlue || last - first < 2 || !StandOn(first->foot, first, last)) return {};
    std::array<std::vector<TopoDS_Face>, 2> feet;  // on either side of the plane
    TopTools_ListOfShape one, others;
    double sum = 0;
    for (auto tool = first; tool != last; ++tool) {
      feet[tool->foot.way.Dot(first->foot.way) > 0].push_back(tool->foot.profile);
      (tool == first ? one : others).Append(tool->solid);
      sum += EnclosedBy(tool->solid).Mass();
    }
    return OrNone([&] {
      if (!std::ranges::all_of(feet, LieSideBySide)) return TopoDS_Shape();
      const TopoDS_Shape glued = Glued(BOPAlgo_FUSE, one, others, sum);
      if (!glued.IsNull()) _Ground = first->foot;
      if (glued.IsNull() && !_Known.empty()) unbuilt.insert(first->place);  // one by one, they hardly ever make it
      return glued;
    });
  }
  // Nor where what goes away stands on the same plane, within what the body has there.
  TopoDS_Shape WithinGround(const TopTools_ListOfShape& tools) const {
    double volume = EnclosedBy(shape).Mass();
    for (const TopoDS_Shape& tool : tools) volume += (_Removes ? -1 : 1) * EnclosedBy(tool).Mass();
    return OrNone([&] { return Glued(_Removes ? BOPAlgo_CUT : BOPAlgo_FUSE, ListOf({shape}), tools, volume); });
  }
  static bool StandOn(const Foot& ground, Tools::const_iterator first, Tools::const_iterator last) {
    if (ground.profile.IsNull()) return false;
    const SurfaceForm plane = FormOf(ground.profile);
    return std::all_of(first, last, [&](const Tool& tool) {
      const auto& [profile, way] = tool.foot;
      return !profile.IsNull() && SameSurface(plane, FormOf(profile)) && way.IsParallel(ground.way, SmoothAngle);
    });
  }
  TopoDS_Shape Glued(BOPAlgo_Operation operation, const TopTools_ListOfShape& ones, const TopTools_ListOfShape& others,
                     double volume) const {
    constexpr double Share = 0.2;  // of the work that it takes to look for crossings, too
    constexpr double Same = 1e-5;
    BRepAlgoAPI_BooleanOperation glue;
    glue.SetArguments(ones), glue.SetTools(others);
    glue.SetOperation(operation), glue.SetGlue(BOPAlgo_GlueShift);
    glue.SetFuzzyValue(Uneven), glue.SetNonDestructive(true), glue.SetRunParallel(false);
    TopTools_ListOfShape all = ones;
    for (const TopoDS_Shape& other : others) all.Append(other);
    const Handle(Patience) patience = new Patience(MostSeconds, Share * CostOfStep(all));
    glue.Build(patience->Start());
    const bool isSound = glue.IsDone() && BRepCheck_Analyzer(glue.Shape(), false).IsValid() &&
                         std::abs(EnclosedBy(glue.Shape()).Mass() - volume) <= Same * volume;
    return isSound ? glue.Shape() : TopoDS_Shape();
  }
  TopoDS_Shape Combined(const TopoDS_Shape& body, const TopTools_ListOfShape& tools) const {
    TopoDS_Shape made = body;
    for (const TopTools_ListOfShape& lot : _Removes ? LotsOf(tools) : std::vector{tools})
      if (!made.IsNull()) made = ::Combined(_Removes ? BOPAlgo_CUT : BOPAlgo_FUSE, made, lot, _IsCareful);
    return made;
  }

  Foot _Ground;                      // on which what was glued stands
  std::vector<TopoDS_Shape> _Known;  // what the features add or take away, where that was asked first
  Tools _Tools;                      // to combine with the shape, with their places
  bool _Removes = false, _IsCareful = false, _MayGlue = true;
};

static std::vector<ZavIPJexFeature*> FeaturesOf(const ZavIPJexFeatureTree& tree) {
  std::vector<ZavIPJexFeature*> features;
  tree.GetFeatures(features);
  return features;
}

ZavRebuiltFeatureTree::ZavRebuiltFeatureTree(const ZavIPJexFeatureTree& tree, const ZavRebuiltFeatureTree* before)
    : _Kernel(std::make_unique<Kernel>(FeaturesOf(tree), before ? before->_Kernel.get() : nullptr)) {}

ZavRebuiltFeatureTree::ZavRebuiltFeatureTree(const ZavIPJexFeatureTree& tree, const ZavBody& solid)
    : _Kernel(std::make_unique<Kernel>(FeaturesOf(tree), ZavShapeOf(solid))) {}

ZavRebuiltFeatureTree::~ZavRebuiltFeatureTree() = default;

bool ZavRebuiltFeatureTree::IsComplete() const {
  return _Kernel->unbuilt.empty();
}

const std::set<int>& ZavRebuiltFeatureTree::GetUnbuilt() const {
  return _Kernel->unbuilt;
}

const std::map<int, std::string>& ZavRebuiltFeatureTree::GetFailed() const {
  return _Kernel->failed;
}

ZavBody* ZavRebuiltFeatureTree::CreateBody(ZavGeoFactory& factory) const {
  return _Kernel->MakeSound() ? BodyOf(factory, _Kernel->shape) : nullptr;
}

double ZavRebuiltFeatureTree::GetSame(const ZavBody& solid) {
  const TopoDS_Shape& shape = ZavShapeOf(solid);
  bool isFree = false;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More() && !isFree; face.Next())
    isFree = BRepAdaptor_Surface(TopoDS::Face(face.Current()), false).GetType() > GeomAbs_Torus;
  // Where round faces cross, the kernel draws their border anew each time, only nearly the same.
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More() && !isFree; edge.Next())
    isFree = BRepAdaptor_Curve(TopoDS::Edge(edge.Current())).GetType() > GeomAbs_Ellipse;
  return isFree ? 1e-5 : 1e-7;
}

bool ZavRebuiltFeatureTree::IsSameAs(const ZavBody& solid) const {
  const TopoDS_Shape made = _Kernel->shape;
  if (!IsComplete() || GetDifference(solid) > GetSame(solid) || !_Kernel->MakeSound()) return false;
  return _Kernel->shape.IsSame(made) || GetDifference(solid) <= GetSame(solid);
}

bool ZavRebuiltFeatureTree::HasThreadsOf(const ZavBody& solid) const {
  constexpr double Small = 2e-4;  // a part of the volume
  if (!IsComplete() || !_Kernel->MakeSound()) return false;
  const TopoDS_Shape &wanted = ZavShapeOf(solid), &made = _Kernel->shape;
  return NbSolidsIn(made) == NbSolidsIn(wanted) && Difference(EnclosedBy(wanted), EnclosedBy(made)) <= Small &&
         OrNone([&] { return !HasBorderBeside(wanted, made) && !HasBorderBeside(made, wanted); });
}

static double DifferenceBetween(const TopoDS_Shape& solid, const TopoDS_Shape& rebuilt, double same) {
  const GProp_GProps wanted = EnclosedBy(solid), made = EnclosedBy(rebuilt);
  const double difference = Difference(wanted, made);
  constexpr double Surely = 1e-9;
  constexpr double Doubtful = 5;  // times as much: inertia is measured less exactly than volume and area
  // Where the kernel left a wall between two features, they enclose as much as one solid.
  if (NbSolidsIn(rebuilt) > NbSolidsIn(solid)) return std::max(difference, Doubtful * same);
  // Files keep the planes of one side this far apart, in mm: where walls are thin, that is much of the volume.
  constexpr double OnAverage = 4e-6;
  const double area = MeasureArea(solid).amount, uneven = OnAverage * area / wanted.Mass();
  constexpr double Measured = 5e-5;  // by which measures may be wrong
  if (difference <= Surely || difference > Measured) return difference;
  if (difference > Doubtful * std::max(same, uneven))
    return OrNone([&] { return Coincide(solid, rebuilt); }) ? std::min(difference, same) : difference;
  if (OrNone([&] { return HasBorderBeside(solid, rebuilt) || HasBorderBeside(rebuilt, solid); }))
    return Doubtful * same + difference;
  if (difference <= same) return difference;
  const double others =
      std::max(std::abs(made.Mass() / wanted.Mass() - 1), std::abs(MeasureArea(rebuilt).amount / area - 1));
  return others <= std::max(same, uneven) ? std::min(others, same) : difference;
}

double ZavRebuiltFeatureTree::GetDifference(const ZavBody& solid) const {
  if (_Kernel->shape.IsNull()) return 1;
  const WorkTask task = WorkTask("GetDifference") << ZavShapeOf(solid) << _Kernel->shape;
  auto known = std::static_pointer_cast<double>(task.Kept());
  if (!known) {
    known = std::make_shared<double>(DifferenceBetween(ZavShapeOf(solid), _Kernel->shape, GetSame(solid)));
    task.Keep(known);
  }
  return *known;
}

ZavListPtrZavBody ZavRebuiltFeatureTree::CreateDifferences(const ZavBody& solid, ZavGeoFactory& factory) const {
  ZavListPtrZavBody bodies;
  const TopoDS_Shape &wanted = ZavShapeOf(solid), &made = _Kernel->shape;
  if (made.IsNull()) return bodies;
  SpendForLongEdges(wanted);
  const auto [missing, excess] = OrNone([&] { return BothDifferences(wanted, made); });
  for (const TopoDS_Shape& rest : {missing, excess})
    if (ZavBody* body = BodyOf(factory, rest)) bodies.Append(body);
  if (!bodies.IsEmpty()) return bodies;
  if (ZavBody* body = BodyOf(factory, made)) bodies.Append(body);
  return bodies;
}

std::vector<std::size_t> ZavRebuiltFeatureTree::FindHelpful(const ZavIPJexFeatureTree& others,
                                                            const ZavBody& solid) const {
  if (_Kernel->shape.IsNull()) return {};
  std::vector<SolidStep> steps;
  for (ZavIPJexFeature* feature : FeaturesOf(others))
    steps.push_back(OrNone([&] {
      const ZavIPJexProfileSurface* surface = feature ? SurfaceOf(*feature) : nullptr;
      bool removes = false;
      if (surface) surface->IsRemoveVolume(removes);
      return surface ? SolidStep{ToolOf(*feature, *surface), !removes} : SolidStep();
    }));
  return OrNone([&] { return StepsTowards(ZavShapeOf(solid), _Kernel->shape, steps); });
}
