/*
 * Finds repeated forms on a body and describes each pattern by its kind, the faces of its
 * instances and one transformation per instance.
 */
#include "ZavPrPattern.h"

#include "RepetitionKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

// Faces without a cell in the body are left out, so an instance can have fewer faces than its
// feature.
static ZavListPtrZavFace FacesOf(const ZavBody& body, const FormFeature& feature) {
  ZavListPtrZavFace faces;
  for (const TopoDS_Face& face : feature.faces)
    if (ZavCell* cell = ZavCellOf(*body.GetFactory(), face)) faces.Append(cell->GetAsFace());
  return faces;
}

std::vector<ZavPrPattern> ZavPrPattern::Recognize(const ZavBody& body) {
  const FaceGraph graph(ZavShapeOf(body));
  const std::vector<FormFeature> features = RecogniseForms(graph);
  std::vector<ZavPrPattern> patterns;
  // Members are indices into the feature list, so the patterns must be read against the very list
  // they were found in.
  for (const Pattern& found : RecognisePatterns(graph, features)) {
    if (found.kind == PatternKind::Loose) continue;
    ZavPrPattern& pattern = patterns.emplace_back();
    pattern._Kind = found.kind == PatternKind::Ring ? Circular : found.kind == PatternKind::Grid ? Grid : Linear;
    for (size_t i = 0; i < found.members.size(); ++i) {
      pattern._Instances.push_back(FacesOf(body, features[found.members[i]]));
      // Instances and places go in step by index. Only the translation is taken, which is enough
      // for rows and grids; a ring overwrites it below.
      pattern._Places.emplace_back(FromKernel(gp_Vec(found.places[i].TranslationPart())));
    }
    if (pattern._Kind != Circular) continue;
    pattern._Axis = ZavMathLine(FromKernel(found.axis.Location()), FromKernel(gp_Vec(found.axis.Direction())));
    pattern._Angle = found.angle;
    // Instance i is turned by i times the angle about the axis: with steps of 60 degrees the first
    // stays put and the third, i = 2, is turned by 120.
    for (size_t i = 0; i < found.members.size(); ++i)
      pattern._Places[i] = ZavMathTransformation(pattern._Axis, found.angle * static_cast<double>(i));
  }
  return patterns;
}
