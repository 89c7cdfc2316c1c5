/*
 * Finds features by cutting the faces of a solid apart along closed borders that lie inside a
 * surface patch. The recogniser first names the surface form of every face, then joins neighbours
 * on one surface into patches, picks the inner borders of these as rims, and joins the faces again
 * without crossing a rim. Each step reads what the one before stored, so their order is fixed.
 * From the resulting parts it decides which stands on which, describes those that have a rim, and
 * merges stepped bores on one axis into one hole.
 */
#include "FormFeaturesKernel.h"

#include <Bnd_Box.hxx>
#include <gp_Lin.hxx>

#include "AxialPlaces.h"
#include "BoresKernel.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A closed border of a surface patch: faces on one surface, named after the first of them.
struct Loop {
  // The lowest face index of the patch, as in _PatchOf; the links are indices into _Graph.Links().
  int patch;
  std::vector<int> links;
};

// Good for a single Run: the forms and rims are appended, so a second one would find those of the
// first still there.
class FormRecogniser {
 public:
  explicit FormRecogniser(const FaceGraph& graph) : _Graph(graph) {}

  std::vector<FormFeature> Run() {
    for (int face = 0; face < _Graph.NbFaces(); ++face) _Forms.push_back(FormOf(_Graph.Face(face)));
    _PatchOf = Joined([&](const FaceGraph::Link& link) { return Continues(link.first, link.second); });
    FindRims();
    std::vector<bool> cut(_Graph.Links().size(), false);
    for (const Loop& rim : _Rims)
      for (int link : rim.links) cut[link] = true;
    // The index of a link comes from its address, so Joined has to pass on references to the
    // graph's own links; a copy would give a meaningless index.
    _PartOf = Joined([&](const FaceGraph::Link& link) { return !cut[&link - _Graph.Links().data()]; });
    return MakeFeatures();
  }

 private:
  template <class Condition>
  std::vector<int> Joined(const Condition& condition) const;
  bool Continues(int face, int other) const;
  void FindRims();
  std::vector<Loop> LoopsOf(const std::vector<int>& patch) const;
  bool RunsAround(const Loop& loop) const;
  int BaseFace(const Loop& rim, int link) const;
  bool Rises(const Loop& rim) const;
  std::vector<FormFeature> MakeFeatures() const;
  FormFeature MakeFeature(const std::vector<int>& faces, const std::vector<const Loop*>& rims) const;
  static bool SameHole(const FormFeature& wider, const FormFeature& bore);
  static void Absorb(FormFeature& wider, const FormFeature& bore);
  void TellForm(const std::vector<int>& faces, FormFeature& feature) const;

  const FaceGraph& _Graph;
  std::vector<SurfaceForm> _Forms;
  std::vector<int> _PatchOf, _PartOf;  // of each face; parts hang together when all rims are cut
  std::vector<Loop> _Rims;
};

// Each face with the lowest one that it is joined to over links that hold the condition.
template <class Condition>
std::vector<int> FormRecogniser::Joined(const Condition& condition) const {
  Groups groups(_Graph.NbFaces());
  for (const FaceGraph::Link& link : _Graph.Links())
    if (link.second >= 0 && condition(link)) groups.Join(link.first, link.second);
  std::vector<int> names(_Graph.NbFaces());
  for (int face = 0; face < _Graph.NbFaces(); ++face) names[face] = groups.Find(face);
  return names;
}

// Indexed by name and as long as the input, so entries that name no group stay empty and callers
// have to skip them: {0, 0, 2} gives {0, 1}, {} and {2}.
std::vector<std::vector<int>> MembersOf(const std::vector<int>& names) {
  std::vector<std::vector<int>> members(names.size());
  for (int i = 0; i < static_cast<int>(names.size()); ++i) members[names[i]].push_back(i);
  return members;
}

// A free form is compared by the faces themselves, the other kinds by their recognised forms.
bool FormRecogniser::Continues(int face, int other) const {
  if (_Forms[face].kind == SurfaceKind::Free) return OnSameSurface(_Graph.Face(face), _Graph.Face(other));
  return SameSurface(_Forms[face], _Forms[other]);
}

// Both ends are included, so a closed edge gives its starting point twice; a full circle is
// sampled at quarter turns.
std::vector<gp_Pnt> PointsOf(const TopoDS_Edge& edge) {
  const BRepAdaptor_Curve curve(edge);
  std::vector<gp_Pnt> points;
  for (double fraction : {0.0, 0.25, 0.5, 0.75, 1.0}) points.push_back(curve.Value(ParameterAt(edge, fraction)));
  return points;
}

// Rims are the borders inside a patch: all but the one around it, or the two at the ends of a ring.
void FormRecogniser::FindRims() {
  for (const std::vector<int>& patch : MembersOf(_PatchOf)) {
    if (patch.empty()) continue;
    std::vector<Loop> loops = LoopsOf(patch);
    // A single border is the one around the patch, and a closed surface has none; neither leaves a
    // rim.
    if (loops.size() < 2) continue;
    std::vector<bool> outer(loops.size(), false);
    bool ring = false;
    // Every border is tested, without stopping at the first that leads around: on a cylinder both
    // end circles are outer, and the mouth of a cross bore in its side remains as a rim.
    for (size_t i = 0; i < loops.size(); ++i) ring |= outer[i] = RunsAround(loops[i]);
    if (!ring) {
      size_t widest = 0;
      double size = -1;
      // With no axis to lead around, the border with the greatest box diagonal encloses the
      // others. The box holds sampled points; on a tie the first border wins.
      for (size_t i = 0; i < loops.size(); ++i) {
        Bnd_Box box;
        for (int link : loops[i].links)
          for (const gp_Pnt& point : PointsOf(_Graph.Edge(link))) box.Add(point);
        if (box.SquareExtent() > size) size = box.SquareExtent(), widest = i;
      }
      outer[widest] = true;
    }
    for (size_t i = 0; i < loops.size(); ++i)
      if (!outer[i]) _Rims.push_back(std::move(loops[i]));
  }
}

std::vector<Loop> FormRecogniser::LoopsOf(const std::vector<int>& patch) const {
  // Works because a group is named after its lowest face and the members are listed in rising
  // order.
  const int name = patch[0];
  std::vector<int> border;
  for (int face : patch)
    for (const auto [link, other] : _Graph.Around(face)) {
      // A link belongs to the border when nothing lies across it or the face there is of another
      // patch; links between two faces of the patch are left out.
      if (other < 0 || _PatchOf[other] != name) border.push_back(link);
    }
  std::vector<Loop> loops;
  for (const std::vector<int>& links : BorderLoops(_Graph, border)) loops.push_back({name, links});
  return loops;
}

std::vector<double> AnglesAbout(const gp_Ax3& frame, const std::vector<TopoDS_Edge>& edges) {
  std::vector<double> angles;
  for (const TopoDS_Edge& edge : edges)
    for (const gp_Pnt& point : PointsOf(edge)) angles.push_back(AngleAbout(frame, point));
  return angles;
}

// The limit is 198 degrees, so a border over just half a turn does not count. The samples of a
// full circle lie 90 degrees apart and need a sector of at least 270.
bool LeadAround(const std::vector<double>& angles) {
  return SectorOf(angles).angle > 1.1 * ZavMathPI;
}

// Whether a border leads around the axis of its patch, or around the bar that a torus bends. A ball has no axis: what
// goes on beyond it is its neck.
bool FormRecogniser::RunsAround(const Loop& loop) const {
  const SurfaceKind kind = _Forms[loop.patch].kind;
  if (kind == SurfaceKind::Plane || kind == SurfaceKind::Free) return false;
  if (kind == SurfaceKind::Sphere) return Rises(loop);
  const gp_Ax3& frame = _Forms[loop.patch].frame;
  std::vector<TopoDS_Edge> border;
  for (int link : loop.links) border.push_back(_Graph.Edge(link));
  if (LeadAround(AnglesAbout(frame, border))) return true;
  if (kind != SurfaceKind::Torus) return false;
  // The angle within the cross-section of the bar, seen from its centre. With a ring radius of 10
  // and a bar radius of 2, a point 12 from the axis at height 0 is at 0 degrees, one 10 from the
  // axis at height 2 at 90.
  std::vector<double> aroundBar;
  for (const TopoDS_Edge& edge : border)
    for (const gp_Pnt& point : PointsOf(edge))
      aroundBar.push_back(
          std::atan2(HeightOver(frame, point), gp_Lin(frame.Axis()).Distance(point) - _Forms[loop.patch].radius));
  return LeadAround(aroundBar);
}

// A link lists its two faces in no order that tells which one is in the patch, so the names
// decide. Expects a link of this rim.
int FormRecogniser::BaseFace(const Loop& rim, int link) const {
  const FaceGraph::Link& at = _Graph.Links()[link];
  return _PatchOf[at.first] == rim.patch ? at.first : at.second;
}

// Whether the body grows beyond a rim or is hollowed out there.
bool FormRecogniser::Rises(const Loop& rim) const {
  // The middle of the first link speaks for the whole rim.
  const int link = rim.links[0], base = BaseFace(rim, link), inner = _Graph.Across(link, base);
  const TopoDS_Edge edge = _Graph.EdgeOn(link, inner);
  const double middle = ParameterAt(edge, 0.5);
  const SurfacePoint beyond = EvaluateFace(_Graph.Face(inner), ParameterOn(_Graph.Face(inner), edge, middle));
  // Normal cross tangent points from the border into the inner face, provided that the edge runs
  // as that face sees it; hence EdgeOn with the inner face.
  const gp_Dir onwards(gp_Vec(beyond.normal).Crossed(gp_Vec(TangentAt(edge, middle))));
  const double slope = onwards.Dot(OutwardNormal(_Graph.Face(base), beyond.point));
  // A wall square to a flat base gives a slope of 1 on a boss and -1 in a hole. A fillet at the
  // foot leaves the base tangentially with a slope near 0, so there the way it curves decides.
  return std::abs(slope) > SmoothAngle ? slope > 0 : beyond.CurvatureAlong(onwards) > 0;
}

std::vector<FormFeature> FormRecogniser::MakeFeatures() const {
  const std::vector<std::vector<int>> parts = MembersOf(_PartOf);
  std::vector<std::vector<const Loop*>> rimsOf(parts.size());
  const auto outside = [&](const Loop& rim) { return _PartOf[rim.patch]; };
  const auto inside = [&](const Loop& rim) {
    return _PartOf[_Graph.Across(rim.links[0], BaseFace(rim, rim.links[0]))];
  };
  // A rim whose two sides still hang together some other way separates nothing and is passed over.
  for (const Loop& rim : _Rims)
    if (outside(rim) != inside(rim)) rimsOf[inside(rim)].push_back(&rim);
  // Two parts may stand inside each other's rims, as the two ends of a bar do; then the larger one is the body.
  for (int part = 0; part < static_cast<int>(parts.size()); ++part)
    std::erase_if(rimsOf[part], [&](const Loop* rim) {
      // Of two parts with 6 and 4 faces, the one with 6 drops these rims and becomes the body. On
      // equal sizes the part with the lower index drops them first, after which the other no
      // longer finds them mutual and keeps its own.
      const std::vector<const Loop*>& back = rimsOf[outside(*rim)];
      const bool mutual = std::ranges::any_of(back, [&](const Loop* other) { return outside(*other) == part; });
      return mutual && parts[part].size() >= parts[outside(*rim)].size();
    });

  std::vector<FormFeature> features;
  std::vector<int> featureOf(parts.size(), -1);
  for (size_t part = 0; part < parts.size(); ++part) {
    if (rimsOf[part].empty()) continue;
    featureOf[part] = static_cast<int>(features.size());
    features.push_back(MakeFeature(parts[part], rimsOf[part]));
  }
  // Goes through featureOf at the time of the call, so after a merge it gives the feature that
  // took the bore in; -1 stands for a part without rims.
  const auto holder = [&](const TopoDS_Face& face) { return featureOf[_PartOf[_Graph.FindFace(face)]]; };
  for (FormFeature& feature : features) feature.on = holder(feature.bases[0]);

  // A bore that starts on the floor of a wider one is the same hole.
  std::vector<bool> gone(features.size(), false);
  for (size_t i = 0; i < features.size(); ++i) {
    // Either end of a bore may lie on the floor of the wider one, so the exits are tried as well
    // as the bases.
    std::vector<TopoDS_Face> mouths = features[i].bases;
    mouths.insert(mouths.end(), features[i].exits.begin(), features[i].exits.end());
    for (const TopoDS_Face& mouth : mouths) {
      const int wider = holder(mouth);
      if (wider < 0 || wider == static_cast<int>(i) || !SameHole(features[wider], features[i])) continue;
      // Only mouths away from the wider hole remain as exits, which Absorb then hands over. This
      // changes the list that the loop runs over, so the loop has to end with the break below.
      std::erase_if(mouths, [&](const TopoDS_Face& face) { return holder(face) == wider; });
      features[i].exits = mouths;
      Absorb(features[wider], features[i]);
      // Redirecting every part of the bore keeps chains whole: a third step on its floor now finds
      // the wider hole, and holder cannot return a feature that is gone.
      for (int& feature : featureOf)
        if (feature == static_cast<int>(i)) feature = wider;
      gone[i] = true;
      break;
    }
  }
  std::vector<int> place(features.size(), -1);
  std::vector<FormFeature> kept;
  for (size_t i = 0; i < features.size(); ++i)
    if (!gone[i]) place[i] = static_cast<int>(kept.size()), kept.push_back(std::move(features[i]));
  // Looked up anew because of the merges, then translated to the shortened list: with the second
  // of three features gone, place is 0, -1, 1.
  for (FormFeature& feature : kept) feature.on = holder(feature.bases[0]) < 0 ? -1 : place[holder(feature.bases[0])];
  return kept;
}

bool FormRecogniser::SameHole(const FormFeature& wider, const FormFeature& bore) {
  return wider.kind == FormKind::Hole && bore.kind == FormKind::Hole && AreOneAxis(wider.axis, bore.axis);
}

// The bases, contour and axis stay those of the wider hole; the bore started on a face that the
// wider one already has.
void FormRecogniser::Absorb(FormFeature& wider, const FormFeature& bore) {
  const auto append = [](auto& to, const auto& from) { to.insert(to.end(), from.begin(), from.end()); };
  append(wider.faces, bore.faces);
  append(wider.exits, bore.exits);
  append(wider.rims, bore.rims);
  append(wider.radii, bore.radii);
  std::ranges::sort(wider.radii);
}

FormFeature FormRecogniser::MakeFeature(const std::vector<int>& faces, const std::vector<const Loop*>& rims) const {
  FormFeature feature;
  for (int face : faces) feature.faces.push_back(_Graph.Face(face));
  for (const Loop* rim : rims)
    for (int link : rim->links) {
      feature.rims.push_back(_Graph.Edge(link));
      // The first rim decides what counts as the base; whatever the other rims lie on becomes an
      // exit.
      AddOnce(rim == rims[0] ? feature.bases : feature.exits, _Graph.Face(BaseFace(*rim, link)));
    }
  // The edges of the first rim were added first, so they are the leading ones. TellForm needs the
  // contour and the provisional kind, so both are set before it.
  feature.contour.assign(feature.rims.begin(), feature.rims.begin() + static_cast<long>(rims[0]->links.size()));
  const bool rises = Rises(*rims[0]);
  feature.kind = rises ? FormKind::Pad : FormKind::Pocket;
  TellForm(faces, feature);
  const gp_Dir up = OutwardNormal(feature.bases[0], MiddlePoint(feature.rims[0]));
  if (up.Dot(feature.axis.Direction()) < 0) feature.axis.Reverse();
  return feature;
}

// Round when every face turns about the axis of the first cylinder, cone or torus, and the contour leads around it: a
// bent bore does not.
void FormRecogniser::TellForm(const std::vector<int>& faces, FormFeature& feature) const {
  const auto hasAxis = [&](int face) {
    const SurfaceKind kind = _Forms[face].kind;
    return kind == SurfaceKind::Cylinder || kind == SurfaceKind::Cone || kind == SurfaceKind::Torus;
  };
  const auto first = std::ranges::find_if(faces, hasAxis);
  // Without such a face, as in a square pocket, the provisional kind stands.
  if (first == faces.end()) return;
  const gp_Ax1 axis = _Forms[*first].frame.Axis();
  const gp_Lin line(axis);
  for (int face : faces) {
    const gp_Ax3& frame = _Forms[face].frame;
    const bool parallel = frame.Direction().IsParallel(axis.Direction(), SmoothAngle);
    const bool centred = line.Distance(frame.Location()) <= LengthTolerance;
    const SurfaceKind kind = _Forms[face].kind;
    // A plane only has to be square to the axis, a ball only centred on it; the other round kinds
    // need both, and a free form fails. The second end of a slot is off the axis of the first, so
    // the slot stays a pocket.
    const bool turns =
        kind == SurfaceKind::Plane ? parallel : centred && (hasAxis(face) ? parallel : kind == SurfaceKind::Sphere);
    if (!turns) return;
  }
  if (!LeadAround(AnglesAbout(_Forms[*first].frame, feature.contour))) return;
  feature.kind = feature.kind == FormKind::Pad ? FormKind::Boss : FormKind::Hole;
  feature.axis = axis;
  feature.radii = RadiiOf(feature.faces);
}

}  // namespace

std::vector<double> RadiiOf(const std::vector<TopoDS_Face>& faces) {
  std::vector<double> radii;
  for (const TopoDS_Face& face : faces) {
    const SurfaceForm form = FormOf(face);
    // Compared within the tolerance, so a bore split into two faces of radius 5 with a step of
    // radius 8 gives 5 and 8.
    const auto isKnown = [&](double radius) { return std::abs(radius - form.radius) <= LengthTolerance; };
    if (form.kind == SurfaceKind::Cylinder && std::ranges::none_of(radii, isKnown)) radii.push_back(form.radius);
  }
  std::ranges::sort(radii);
  return radii;
}

std::vector<FormFeature> RecogniseForms(const FaceGraph& graph) {
  return FormRecogniser(graph).Run();
}

}  // namespace kernel
