#include "FeatureTrees.h"

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepGProp.hxx>
#include <GProp_GProps.hxx>
#include <algorithm>
#include <cmath>

#include "TreeReplay.h"
#include "ZavBodyKernel.h"
#include "ZavHoxDiagnosis.h"

namespace {

double VolumeOf(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  if (!shape.IsNull()) BRepGProp::VolumeProperties(shape, properties);
  return properties.Mass();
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
  const ReplayedTree replayed = op.GetFeatureTree() ? Replay(*op.GetFeatureTree()) : ReplayedTree();
  EXPECT_TRUE(replayed.isComplete) << "a feature cannot be rebuilt";
  const TopoDS_Shape& rebuilt = replayed.shape;
  match.count = static_cast<int>(replayed.features.size());
  for (const std::string& name : replayed.features) match.features += (match.features.empty() ? "" : " ") + name;
  const TopoDS_Shape& shape = ZavShapeOf(*solid);
  const double volume = VolumeOf(shape);
  match.missing = rebuilt.IsNull() ? volume : VolumeOf(BRepAlgoAPI_Cut(shape, rebuilt).Shape());
  match.excess = rebuilt.IsNull() ? 0 : VolumeOf(BRepAlgoAPI_Cut(rebuilt, shape).Shape());
  // A boolean that fails may leave nothing; the volumes themselves tell.
  match.error = std::max(match.missing + match.excess, std::abs(VolumeOf(rebuilt) - volume)) / volume;
  match.uncovered = FacesIn(op, "TopOpInRefeatureOpePartialResult_WNG_9165");
  match.twice = FacesIn(op, "TopOpInRefeatureOpePartialResult_WNG_9166");
  return match;
}

TreeMatch MatchTree(Scene& scene, ZavBody* solid) {
  const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
  EXPECT_EQ(op->Run(), 0);
  return Compare(solid, *op);
}
