#include "ZavRebuiltFeatureTree.h"

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cmath>
#include <utility>

#include "CombineKernel.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "VolumeKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavIPJexFeatureTree.h"
#include "ZavMathKernel.h"
#include "ZavMathLine.h"

namespace {

constexpr double MostSeconds = 10;  // for one combination; sound ones take far less

gp_Ax1 AxisOf(const ZavMathPoint& place, const ZavMathVector& direction) {
  return {gp_Pnt(place.GetX(), place.GetY(), place.GetZ()),
          gp_Dir(direction.GetX(), direction.GetY(), direction.GetZ())};
}

ZavIPJexProfileSurface* SurfaceOf(ZavIPJexFeature& feature) {
  if (auto* extrude = feature.GetAsDigitizationExtrude()) return extrude;
  if (auto* revolve = feature.GetAsDigitizationRevolve()) return revolve;
  return feature.GetAsDigitizationHole();
}

TopoDS_Wire WireOf(const ZavIPJexProfileSurface& surface) {
  ZavBody* profile = nullptr;
  surface.GetProfileBody(profile);
  TopTools_ListOfShape edges;
  if (profile)
    for (TopExp_Explorer edge(ZavShapeOf(*profile), TopAbs_EDGE); edge.More(); edge.Next())
      edges.Append(edge.Current());
  BRepBuilderAPI_MakeWire wire;
  if (!edges.IsEmpty()) wire.Add(edges);
  return wire.Wire();  // throws when there is none
}

TopoDS_Shape Extruded(const TopoDS_Shape& profile, const gp_Dir& direction, double along, double against) {
  gp_Trsf back;
  back.SetTranslation(gp_Vec(direction) * -against);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_Transform(profile, back).Shape(), gp_Vec(direction) * (along + against));
}

TopoDS_Shape Turned(const TopoDS_Shape& profile, const gp_Ax1& axis, double from, double to) {
  constexpr double NearlyAll = 359.9;
  if (std::abs(to - from) > NearlyAll) return BRepPrimAPI_MakeRevol(profile, axis);
  gp_Trsf start;
  start.SetRotation(axis, from * ZavDegreeToRadian);
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_Transform(profile, start).Shape(), axis, (to - from) * ZavDegreeToRadian);
}

// What a feature adds or takes away.
TopoDS_Shape ToolOf(ZavIPJexFeature& feature) {
  BRepBuilderAPI_MakeFace profile(WireOf(*SurfaceOf(feature)), true);
  ZavMathVector direction;
  double first = 0, second = 0;
  if (auto* extrude = feature.GetAsDigitizationExtrude()) {
    extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
    return Extruded(profile.Face(), gp_Dir(KernelVector(direction)), first, second);
  }
  if (auto* revolve = feature.GetAsDigitizationRevolve()) {
    ZavMathPoint center;
    revolve->GetAxis(center, direction), revolve->GetAngleLimits(first, second);
    return Turned(profile.Face(), AxisOf(center, direction), first, second);
  }
  ZavIPJexDigitizationHole* hole = feature.GetAsDigitizationHole();
  if (bool one = false, other = false; FAILED(hole->IsUpToSurface(one, other))) {  // turned
    ZavMathLine axis;
    hole->GetHoleNavigator()->GetAxis(axis, first);
    return Turned(profile.Face(), AxisOf(axis.GetOrigin(), axis.GetDirection()), 0, 360);
  }
  hole->GetDirection(direction), hole->GetDepth(first);
  return Extruded(profile.Face(), gp_Dir(KernelVector(direction)), first, 0);
}

// Features meet in surfaces that are the same only within a thousandth. Where the kernel stumbles over that, such
// surfaces count as one.
TopoDS_Shape Combined(BOPAlgo_Operation operation, const TopoDS_Shape& body, const TopTools_ListOfShape& tools) {
  for (const double tolerance : {0., 1e-3}) {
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
      BuildInTime(boolean, MostSeconds);
      return boolean.IsDone() && BRepCheck_Analyzer(boolean.Shape()).IsValid() ? boolean.Shape() : TopoDS_Shape();
    });
    if (!made.IsNull()) return made;
  }
  return {};
}

// Cuts along the surface of a split. What lies to the right of its profile goes, seen against its direction. Null when
// the surface does not cut through.
TopoDS_Shape SplitBy(const TopoDS_Shape& body, const ZavIPJexDigitizationSplit& split) {
  ZavIPJexProfileSurface* surface = nullptr;
  split.GetSplitSurface(surface);
  ZavIPJexDigitizationExtrude* extrude = surface ? surface->GetAsDigitizationExtrude() : nullptr;
  if (!extrude) return {};
  ZavMathVector direction;
  double first = 0, second = 0;
  extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
  constexpr double Beyond = 0.01;  // so that it reaches through the border of the solid
  const TopoDS_Shape skin =
      Extruded(WireOf(*extrude), gp_Dir(KernelVector(direction)), first + Beyond, second + Beyond);
  const SplitPieces pieces = SplitBySkin(body, skin);
  if (pieces.below.empty()) return {};
  TopoDS_Compound left;
  BRep_Builder().MakeCompound(left);
  for (const auto* kept : {&pieces.above, &pieces.apart})
    for (const TopoDS_Shape& piece : *kept) BRep_Builder().Add(left, piece);
  return left;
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

// Null for nothing, and for shreds that are no sound solids: solids that nearly coincide may leave some.
ZavBody* BodyOf(ZavGeoFactory& factory, const TopoDS_Shape& shape) {
  const bool isSolid = !shape.IsNull() && TopExp_Explorer(shape, TopAbs_SOLID).More();
  if (!isSolid || !BRepCheck_Analyzer(shape).IsValid()) return nullptr;
  return OrNone([&] { return ZavBodyOf(factory, shape); });
}

}  // namespace

struct ZavRebuiltFeatureTree::Kernel {
  // Neighbours in the order that do the same are built together, which takes far less than one after the other.
  void Build(const std::vector<ZavIPJexFeature*>& features) {
    for (int place = 0; place < static_cast<int>(features.size()); ++place) {
      ZavIPJexFeature& feature = *features[place];
      if (const ZavIPJexDigitizationSplit* split = feature.GetAsDigitizationSplit()) {
        Combine();
        Take(shape.IsNull() ? shape : OrNone([&] { return SplitBy(shape, *split); }), place);
        continue;
      }
      bool removes = false;
      const TopoDS_Shape tool = OrNone([&] {
        if (!SurfaceOf(feature)) return TopoDS_Shape();
        SurfaceOf(feature)->IsRemoveVolume(removes);
        return ToolOf(feature);
      });
      if (tool.IsNull()) {
        Take(tool, place);
        continue;
      }
      if (removes != _Removes) Combine();
      _Removes = removes;
      _Tools.emplace_back(tool, place);
    }
    Combine();
  }

  TopoDS_Shape shape;
  std::vector<int> failed;
  bool isComplete = true;

 private:
  void Take(const TopoDS_Shape& next, int place) {
    if (!next.IsNull()) {
      shape = next;
      return;
    }
    isComplete = false;
    if (!EditEffort::IsSpent()) failed.push_back(place);
  }
  void Combine() {
    const std::vector<std::pair<TopoDS_Shape, int>> tools = std::exchange(_Tools, {});
    const BOPAlgo_Operation operation = _Removes ? BOPAlgo_CUT : BOPAlgo_FUSE;
    const bool isFirst = shape.IsNull() && !_Removes;  // there is nothing yet to take from
    TopTools_ListOfShape all;
    for (std::size_t i = isFirst; i < tools.size(); ++i) all.Append(tools[i].first);
    if (isFirst && !tools.empty()) shape = tools[0].first;
    if (all.IsEmpty()) return;
    if (const TopoDS_Shape made = shape.IsNull() ? shape : Combined(operation, shape, all); !made.IsNull()) {
      shape = made;
      return;
    }
    for (std::size_t i = isFirst; i < tools.size(); ++i) {
      TopTools_ListOfShape one;
      one.Append(tools[i].first);
      Take(shape.IsNull() || all.Extent() == 1 ? TopoDS_Shape() : Combined(operation, shape, one), tools[i].second);
    }
  }

  std::vector<std::pair<TopoDS_Shape, int>> _Tools;  // to combine with the shape, with their places
  bool _Removes = false;
};

ZavRebuiltFeatureTree::ZavRebuiltFeatureTree(const ZavIPJexFeatureTree& tree) : _Kernel(std::make_unique<Kernel>()) {
  std::vector<ZavIPJexFeature*> features;
  tree.GetFeatures(features);
  _Kernel->Build(features);
}

ZavRebuiltFeatureTree::~ZavRebuiltFeatureTree() = default;

bool ZavRebuiltFeatureTree::IsComplete() const {
  return _Kernel->isComplete;
}

const std::vector<int>& ZavRebuiltFeatureTree::GetFailed() const {
  return _Kernel->failed;
}

ZavBody* ZavRebuiltFeatureTree::CreateBody(ZavGeoFactory& factory) const {
  return BodyOf(factory, _Kernel->shape);
}

double ZavRebuiltFeatureTree::GetDifference(const ZavBody& solid) const {
  return _Kernel->shape.IsNull() ? 1 : Difference(EnclosedBy(ZavShapeOf(solid)), EnclosedBy(_Kernel->shape));
}

ZavListPtrZavBody ZavRebuiltFeatureTree::CreateDifferences(const ZavBody& solid, ZavGeoFactory& factory) const {
  ZavListPtrZavBody bodies;
  const TopoDS_Shape &wanted = ZavShapeOf(solid), &made = _Kernel->shape;
  if (made.IsNull()) return bodies;
  for (const auto& [more, less] : {std::pair(wanted, made), std::pair(made, wanted)}) {
    const TopoDS_Shape rest = OrNone([&] { return Boolean(BooleanKind::Difference, more, less, false).shape; });
    if (ZavBody* body = BodyOf(factory, rest)) bodies.Append(body);
  }
  if (!bodies.IsEmpty()) return bodies;
  if (ZavBody* body = BodyOf(factory, made)) bodies.Append(body);
  return bodies;
}
