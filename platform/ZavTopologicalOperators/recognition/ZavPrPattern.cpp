#include "ZavPrPattern.h"

#include <algorithm>

#include "HollowsKernel.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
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
  if (boss.kind == FormKind::Hole) return hole;  // it may begin at the groove that goes with it
  std::erase_if(hole.faces, [&](const TopoDS_Face& face) { return HasSurfaceOf(boss.bases, face); });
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

// Faces of a member that go on in the next one: what is left of a bore between splines, but not their bottoms.
static long CountCommonFaces(const Pattern& pattern, const std::vector<FormFeature>& forms) {
  const std::vector<TopoDS_Face>&own = forms[pattern.members[0]].faces, &next = forms[pattern.members[1]].faces;
  return std::ranges::count_if(own, [&](const TopoDS_Face& face) { return HasSurfaceOf(next, face); });
}

// Two forms that are open at a side may be alike by chance. Where hollows and the ridges between them both repeat,
// those count of which there are more, or else those that have less in common.
static std::vector<Pattern> PatternsOfOpenForms(const FaceGraph& graph, const std::vector<FormFeature>& open) {
  std::vector<Pattern> repeated = RecognisePatterns(graph, open), chosen;
  std::erase_if(repeated, [](const Pattern& one) { return one.kind == PatternKind::Loose || one.members.size() < 3; });
  std::stable_sort(repeated.begin(), repeated.end(), [&](const Pattern& a, const Pattern& b) {
    return std::pair(b.members.size(), CountCommonFaces(a, open)) <
           std::pair(a.members.size(), CountCommonFaces(b, open));
  });
  std::vector<bool> used(graph.NbFaces());
  for (Pattern& pattern : repeated) {
    std::vector<int> faces;
    for (const int member : pattern.members)
      for (const TopoDS_Face& face : open[member].faces) faces.push_back(graph.FindFace(face));
    if (std::ranges::any_of(faces, [&](int face) { return used[face]; })) continue;
    for (const int face : faces) used[face] = true;
    chosen.push_back(std::move(pattern));
  }
  return chosen;
}

// What repeats within a hole, pocket or pad that stands alone, as the splines of a bore or the grooves across a pad.
constexpr size_t LeastWithin = 6;  // faces: three hollows, and what lies between them
static std::vector<FormFeature> OpenFormsWithin(const FaceGraph& graph, const std::vector<FormFeature>& forms,
                                                const std::vector<Pattern>& repeated) {
  std::vector<bool> isAlone(forms.size(), true);
  for (const Pattern& pattern : repeated)
    for (const int member : pattern.members) isAlone[member] = false;
  std::vector<FormFeature> open;
  for (size_t i = 0; i < forms.size(); ++i) {
    if (!isAlone[i] || forms[i].faces.size() < LeastWithin) continue;
    std::vector<bool> isOwn(graph.NbFaces());
    for (const TopoDS_Face& face : forms[i].faces) isOwn[graph.FindFace(face)] = true;
    FormFeature others;
    for (int face = 0; face < graph.NbFaces(); ++face)
      if (!isOwn[face]) others.faces.push_back(graph.Face(face));
    const std::vector<FormFeature> found = RecogniseHollowsAndRidges(graph, {others});
    open.insert(open.end(), found.begin(), found.end());
  }
  return open;
}

static KernelResult WithWholeFlatFaces(const TopoDS_Shape& solid) {
  KernelResult same{solid};
  const std::vector<TopoDS_Edge> seams = FlatSeamsOf(solid);
  if (seams.empty()) return same;
  try {
    return WithoutSeams(solid, seams);
  } catch (const KernelFailure&) {
    return same;
  }
}

// The faces of the body instead of the whole ones that they are pieces of.
static void TakePieces(std::vector<FormFeature>& forms, const FaceGraph& graph, const TopoDS_Shape& body,
                       const BRepTools_History& way) {
  std::vector<std::vector<TopoDS_Face>> pieces(graph.NbFaces());
  for (const TopoDS_Face& piece : FacesIn(body))
    for (const TopoDS_Face& whole : ImagesOf(std::vector{piece}, way)) pieces[graph.FindFace(whole)].push_back(piece);
  for (FormFeature& form : forms) {
    std::vector<TopoDS_Face> faces;
    for (const TopoDS_Face& whole : form.faces)
      for (const TopoDS_Face& piece : pieces[graph.FindFace(whole)]) faces.push_back(piece);
    form.faces = std::move(faces);
  }
}

// A plane may have cut through the body and its instances, as a parting line does: flat faces are looked at as a whole.
std::vector<ZavPrPattern> ZavPrPattern::Recognize(const ZavBody& body) {
  const TopoDS_Shape& solid = ZavShapeOf(body);
  const KernelResult whole = WithWholeFlatFaces(solid);
  const FaceGraph graph(whole.shape);
  std::vector<FormFeature> forms = RecogniseForms(graph);
  std::vector<Pattern> closed = RecognisePatterns(graph, forms), carriers, hollows;
  std::vector<FormFeature> open = RecogniseHollowsAndRidges(graph, forms);
  const std::vector<FormFeature> within = OpenFormsWithin(graph, forms, closed);
  open.insert(open.end(), within.begin(), within.end());
  std::vector<bool> isOpen(graph.NbFaces());
  for (Pattern& pattern : PatternsOfOpenForms(graph, open)) {
    for (int& member : pattern.members) {
      for (const TopoDS_Face& face : open[member].faces) isOpen[graph.FindFace(face)] = true;
      member += int(forms.size());
    }
    // Bores through ribs go with them; what stands in a hollow can do without, and may take it along.
    const bool isRidge = open[pattern.members[0] - forms.size()].kind == FormKind::Pad;
    (isRidge ? carriers : hollows).push_back(std::move(pattern));
  }
  std::erase_if(closed, [&](const Pattern& one) {
    return one.kind == PatternKind::Loose || isOpen[graph.FindFace(forms[one.members[0]].faces[0])];
  });
  forms.insert(forms.end(), open.begin(), open.end());
  carriers.insert(carriers.end(), closed.begin(), closed.end());
  carriers.insert(carriers.end(), hollows.begin(), hollows.end());
  const std::vector<Pattern> joined = JoinCarried(carriers, forms);
  if (!whole.shape.IsSame(solid)) TakePieces(forms, graph, solid, *whole.history);
  std::vector<ZavPrPattern> patterns;
  for (const Pattern& found : joined) patterns.push_back(ZavPrPattern(body, found, forms));
  return patterns;
}
