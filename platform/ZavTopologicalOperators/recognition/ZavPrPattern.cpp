#include "ZavPrPattern.h"

#include <algorithm>

#include "HollowsKernel.h"
#include "RepetitionKernel.h"
#include "SurfaceFormKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

static ZavListPtrZavFace FacesOf(const ZavBody& body, const FormFeature& feature) {
  ZavListPtrZavFace faces;
  for (const TopoDS_Face& face : feature.faces)
    if (ZavCell* cell = ZavCellOf(*body.GetFactory(), face)) faces.Append(cell->GetAsFace());
  return faces;
}

// A tube ends on the ground, which is no part of it inside either.
static FormFeature WithoutGround(FormFeature hole, const FormFeature& boss) {
  std::erase_if(hole.faces, [&](const TopoDS_Face& face) {
    return std::any_of(boss.bases.begin(), boss.bases.end(), [&](auto& base) { return OnSameSurface(face, base); });
  });
  return hole;
}

static ZavPrPattern::Kind KindOf(PatternKind kind) {
  if (kind == PatternKind::Ring) return ZavPrPattern::Circular;
  return kind == PatternKind::Grid ? ZavPrPattern::Grid : ZavPrPattern::Linear;
}

ZavPrPattern::ZavPrPattern(const ZavBody& body, const Pattern& found, const std::vector<FormFeature>& features)
    : _Kind(KindOf(found.kind)) {
  for (size_t i = 0; i < found.members.size(); ++i) {
    _Instances.push_back(FacesOf(body, features[found.members[i]]));
    if (!found.carried.empty())
      for (const int feature : found.carried[i])
        _Instances.back().AppendIfAbsent(FacesOf(body, WithoutGround(features[feature], features[found.members[i]])));
    _Places.emplace_back(FromKernel(gp_Vec(found.places[i].TranslationPart())));
  }
  if (_Kind != Circular) return;
  _Axis = ZavMathLine(FromKernel(found.axis.Location()), FromKernel(gp_Vec(found.axis.Direction())));
  _Angle = found.angle;
  for (size_t i = 0; i < found.members.size(); ++i)
    _Places[i] = ZavMathTransformation(_Axis, found.angle * static_cast<double>(i));
}

std::vector<ZavPrPattern> ZavPrPattern::Recognize(const ZavBody& body) {
  const FaceGraph graph(ZavShapeOf(body));
  const std::vector<FormFeature> closed = RecogniseForms(graph);
  std::vector<ZavPrPattern> patterns;
  std::vector<Pattern> inOrder = RecognisePatterns(graph, closed);
  std::erase_if(inOrder, [](const Pattern& one) { return one.kind == PatternKind::Loose; });
  for (const Pattern& found : JoinCarried(inOrder, closed))
    patterns.push_back(ZavPrPattern(body, found, closed));

  // Two forms that are open at a side may be alike by chance. Where hollows and the ridges between them both repeat,
  // those count of which there are more.
  const std::vector<FormFeature> open = RecogniseHollowsAndRidges(graph, closed);
  std::vector<Pattern> repeated = RecognisePatterns(graph, open);
  std::erase_if(repeated, [](const Pattern& one) { return one.kind == PatternKind::Loose || one.members.size() < 3; });
  std::stable_sort(repeated.begin(), repeated.end(),
                   [](const Pattern& a, const Pattern& b) { return a.members.size() > b.members.size(); });
  ZavListPtrZavFace used;
  for (const Pattern& found : repeated) {
    ZavPrPattern pattern(body, found, open);
    ZavListPtrZavFace faces;
    for (const ZavListPtrZavFace& instance : pattern._Instances) faces.Append(instance);
    if (!faces.Intersection(used).IsEmpty()) continue;
    used.Append(faces);
    patterns.push_back(std::move(pattern));
  }
  return patterns;
}
