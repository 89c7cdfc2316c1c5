#include "ZavRebuiltFeatureTree.h"

#include <BOPAlgo_Builder.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <utility>

#include "BordersOnPlanes.h"
#include "CombineToolsKernel.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "EditEffort.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "FeatureProfileKernel.h"
#include "FeatureSolidKernel.h"
#include "FeatureStepsKernel.h"
#include "GuardedKernel.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SolidDifferenceKernel.h"
#include "StepsTowardsKernel.h"
#include "StopRequest.h"
#include "SurfaceFormKernel.h"
#include "VolumeKernel.h"
#include "WorkTask.h"
#include "ZavBodyKernel.h"
#include "ZavError.h"
#include "ZavIPJexFeatureTree.h"

namespace {

// Whether flat faces in one plane at most touch each other, apart from a hair by which their borders may be off.
bool LieSideBySide(const std::vector<TopoDS_Face>& faces) {
  constexpr double Hair = 1e-6;  // a part of their area
  if (faces.size() < 2) return true;
  BOPAlgo_Builder builder;
  for (const TopoDS_Face& face : faces) builder.AddArgument(face);
  builder.SetNonDestructive(true);
  const BordersOnPlanes stored({faces.begin(), faces.end()});
  builder.Perform();
  if (builder.HasErrors()) return false;
  TopTools_MapOfShape seen;
  double all = 0, twice = 0;
  for (const TopoDS_Face& face : faces) {
    all += MeasureArea(face).amount;
    for (const TopoDS_Shape& part : builder.Modified(face))
      if (!seen.Add(part)) twice += MeasureArea(part).amount;
  }
  return twice <= Hair * all;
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
    if (_IsCareful || _IsSound || shape.IsNull()) return true;
    const BordersOnPlanes stored({shape});
    if (BRepCheck_Analyzer(shape).IsValid()) return _IsSound = true;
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
    constexpr double Measured = 1e-4;  // a part of the volume
    double sum = 0;
    for (ZavIPJexFeature* feature : features) {
      const ZavIPJexProfileSurface* surface = ProfileSurfaceOf(*feature);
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
    const ZavIPJexProfileSurface* surface = ProfileSurfaceOf(feature);
    Require(surface, "it has no profile to sweep");
    bool removes = false;
    surface->IsRemoveVolume(removes);
    const TopoDS_Shape tool = _Known.empty() ? SolidOf(feature, *surface) : _Known[place];
    if (removes != _Removes) Combine();
    _Removes = removes;
    _Tools.push_back({tool, place, FootOfFeature(feature, *surface)});
    if (feature.GetAsDigitizationSweep()) Combine();  // what winds takes long to compare with others
  }
  // Where a direction or an axis is a hair off that of an arc, the kernel makes a free form of it, on which it takes a
  // hundred times as long.
  static TopoDS_Shape SolidOf(ZavIPJexFeature& feature, const ZavIPJexProfileSurface& surface) {
    return WithExactForms(SolidOfFeature(feature, surface)).shape;
  }
  struct Tool {
    TopoDS_Shape solid;
    int place;
    FeatureFoot foot;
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
      constexpr int Large = 100;  // faces: to look for crossings takes seconds then, and hardly ever helps
      Require(!made.IsNull() || _Known.empty() || static_cast<int>(FacesIn(shape).size()) <= Large,
              "the kernel cannot combine it with the others");
      if (made.IsNull()) made = CombinedWithTools(_Removes ? BOPAlgo_CUT : BOPAlgo_FUSE, shape, all, _IsCareful);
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
  static bool StandOn(const FeatureFoot& ground, Tools::const_iterator first, Tools::const_iterator last) {
    if (ground.profile.IsNull()) return false;
    const SurfaceForm plane = FormOf(ground.profile);
    return std::all_of(first, last, [&](const Tool& tool) {
      const auto& [profile, way] = tool.foot;
      return !profile.IsNull() && SameSurface(plane, FormOf(profile)) && way.IsParallel(ground.way, SmoothAngle);
    });
  }
  // Free forms may have two measures wrong by some each. And neighbours may overlap by what files keep their borders
  // beside each other: that is little of each.
  static bool HoldsAll(const TopoDS_Shape& glued, double volume, const TopTools_ListOfShape& others) {
    constexpr double Measured = 2e-5, Overlap = 1e-4, Little = 0.01;
    const double off = std::abs(EnclosedBy(glued).Mass() - volume);
    double added = 0;
    for (const TopoDS_Shape& other : others) added += EnclosedBy(other).Mass();
    return off <= Measured * volume || off <= std::min(Overlap * volume, Little * added);
  }
  TopoDS_Shape Glued(BOPAlgo_Operation operation, const TopTools_ListOfShape& ones, const TopTools_ListOfShape& others,
                     double volume) const {
    constexpr double Share = 0.2;  // of the work that it takes to look for crossings, too
    NearBoolean glue;
    glue.SetArguments(ones), glue.SetTools(others);
    glue.SetOperation(operation), glue.SetGlue(BOPAlgo_GlueShift);
    glue.SetFuzzyValue(UnevenPlanes), glue.SetNonDestructive(true), glue.SetRunParallel(false);
    TopTools_ListOfShape all = ones;
    for (const TopoDS_Shape& other : others) all.Append(other);
    EditEffort::RefuseWhenSpent();
    RefuseManyLinesAtFreeWalls(all);
    const BordersOnPlanes stored({all.begin(), all.end()});
    const Handle(Patience) patience = new Patience(MostSecondsToCombine, Share * CostOfStep(all));
    glue.Build(patience->Start());
    if (!glue.IsDone()) return {};
    const BordersOnPlanes ofMade({glue.Shape()});
    const bool isSound = BRepCheck_Analyzer(glue.Shape(), false).IsValid() && !HasTornCorner(glue.Shape()) &&
                         HoldsAll(glue.Shape(), volume, others);
    return isSound ? glue.Shape() : TopoDS_Shape();
  }

  FeatureFoot _Ground;               // on which what was glued stands
  std::vector<TopoDS_Shape> _Known;  // what the features add or take away, where that was asked first
  Tools _Tools;                      // to combine with the shape, with their places
  bool _Removes = false, _IsCareful = false, _IsSound = false, _MayGlue = true;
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

bool ZavRebuiltFeatureTree::IsVisiblyOff(const ZavBody& solid) const {
  return _Kernel->shape.IsNull() || kernel::IsVisiblyOff(ZavShapeOf(solid), _Kernel->shape);
}

bool ZavRebuiltFeatureTree::HasThreadsOf(const ZavBody& solid) const {
  if (!IsComplete() || !_Kernel->MakeSound()) return false;
  const TopoDS_Shape &wanted = ZavShapeOf(solid), &made = _Kernel->shape;
  return NbSolidsIn(made) == NbSolidsIn(wanted) && !IsVisiblyOff(solid) &&
         OrNone([&] { return !HasBorderBeside(wanted, made) && !HasBorderBeside(made, wanted); });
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
      const ZavIPJexProfileSurface* surface = feature ? ProfileSurfaceOf(*feature) : nullptr;
      bool removes = false;
      if (surface) surface->IsRemoveVolume(removes);
      return surface ? SolidStep{SolidOfFeature(*feature, *surface), !removes} : SolidStep();
    }));
  return OrNone([&] { return StepsTowards(ZavShapeOf(solid), _Kernel->shape, steps); });
}
