#include "BoresKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <optional>

#include "BorderLoopsKernel.h"
#include "GroupsKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

class BoreFinder {
 public:
  BoreFinder(const FaceGraph& graph, const std::vector<FormFeature>& forms)
      : _Graph(graph), _Walls(graph.NbFaces()), _Groups(graph.NbFaces()) {
    std::vector<bool> isKnown(graph.NbFaces(), false);
    for (const FormFeature& form : forms)
      for (const TopoDS_Face& face : form.kind == FormKind::Hole ? form.faces : std::vector<TopoDS_Face>())
        isKnown[graph.FindFace(face)] = true;
    for (int face = 0; face < graph.NbFaces(); ++face) {
      _Forms.push_back(FormOf(graph.Face(face)));
      _Walls[face] = !isKnown[face] && IsHollow(face);
    }
  }

  std::vector<FormFeature> Run() {
    for (const FaceGraph::Link& link : _Graph.Links())
      if (link.second >= 0 && _Walls[link.first] && _Walls[link.second] && OnOneAxis(link.first, link.second))
        _Groups.Join(link.first, link.second);
    for (int face = 0; face < _Graph.NbFaces(); ++face) JoinStepOrBottom(face);
    std::vector<FormFeature> bores;
    for (const std::vector<int>& faces : _Groups.Members())
      if (std::optional<FormFeature> bore = _Walls[faces[0]] || faces.size() > 1 ? BoreOf(faces) : std::nullopt)
        bores.push_back(std::move(*bore));
    return bores;
  }

 private:
  struct Border {
    std::vector<int> links;
    double turn = 0;  // about the axis, in radians
  };

  bool IsHollow(int face) const;
  bool OnOneAxis(int face, int other) const;
  bool IsAround(const SurfaceForm& form, const gp_Ax1& axis) const;
  void JoinStepOrBottom(int face);
  std::optional<FormFeature> BoreOf(const std::vector<int>& faces);
  std::optional<std::vector<Border>> BordersOf(const std::vector<int>& faces, const gp_Ax1& axis);

  const FaceGraph& _Graph;
  std::vector<SurfaceForm> _Forms;
  std::vector<bool> _Walls;  // round ones that are hollow
  Groups _Groups;
  int _Name = -1;  // of the group that is looked at
};

bool BoreFinder::IsHollow(int face) const {
  const SurfaceForm& form = _Forms[face];
  if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Cone && form.kind != SurfaceKind::Torus)
    return false;
  const gp_Pnt2d inside = InnerParameter(_Graph.Face(face));
  const gp_Vec from(form.frame.Location(), PointAt(_Graph.Face(face), inside)), axis(form.frame.Direction());
  return (from - axis * from.Dot(axis)).Dot(gp_Vec(OutwardNormal(_Graph.Face(face), inside))) < 0;
}

bool BoreFinder::IsAround(const SurfaceForm& form, const gp_Ax1& axis) const {
  return form.frame.Direction().IsParallel(axis.Direction(), SmoothAngle) &&
         gp_Lin(axis).Distance(form.frame.Location()) <= LengthTolerance;
}

bool BoreFinder::OnOneAxis(int face, int other) const {
  return IsAround(_Forms[face], _Forms[other].frame.Axis());
}

// A flat or spherical face that touches nothing but walls around one axis.
void BoreFinder::JoinStepOrBottom(int face) {
  const SurfaceForm& form = _Forms[face];
  if (form.kind != SurfaceKind::Plane && form.kind != SurfaceKind::Sphere) return;
  std::vector<int> walls;
  for (int link : _Graph.LinksOf(face)) {
    const int other = _Graph.Across(link, face);
    if (other == face) continue;
    if (other < 0 || !_Walls[other] || (!walls.empty() && !OnOneAxis(walls[0], other))) return;
    walls.push_back(other);
  }
  if (walls.empty()) return;
  const gp_Ax1 axis = _Forms[walls[0]].frame.Axis();
  const bool fits = form.kind == SurfaceKind::Plane ? form.frame.Direction().IsParallel(axis.Direction(), SmoothAngle)
                                                    : gp_Lin(axis).Distance(form.frame.Location()) <= LengthTolerance;
  for (int wall : fits ? walls : std::vector<int>()) _Groups.Join(face, wall);
}

// How far an edge leads around an axis.
double TurnOf(const TopoDS_Edge& edge, const gp_Ax3& frame) {
  constexpr int Steps = 8;
  const BRepAdaptor_Curve curve(edge);
  double turn = 0, last = 0;
  for (int i = 0; i <= Steps; ++i) {
    const gp_Vec from(frame.Location(), curve.Value(ParameterAt(edge, static_cast<double>(i) / Steps)));
    const double angle = std::atan2(from * gp_Vec(frame.YDirection()), from * gp_Vec(frame.XDirection()));
    if (i > 0) turn += std::remainder(angle - last, 2 * ZavMathPI);
    last = angle;
  }
  return edge.Orientation() == TopAbs_REVERSED ? -turn : turn;
}

// The closed borders of the faces. Nothing where a border runs along the axis, as beside a groove, or smoothly into
// what is beyond, as where a pipe bends.
std::optional<std::vector<BoreFinder::Border>> BoreFinder::BordersOf(const std::vector<int>& faces,
                                                                     const gp_Ax1& axis) {
  std::vector<int> links;
  for (int face : faces)
    for (int link : _Graph.LinksOf(face)) {
      const int other = _Graph.Across(link, face);
      if (other >= 0 && _Groups.Find(other) == _Name) continue;
      const CurveForm curve = FormOf(_Graph.Links()[link].edge);
      if (other < 0 || KindOfEdge(_Graph, link) == EdgeKind::Smooth ||
          (curve.kind == CurveKind::Line && curve.frame.Direction().IsParallel(axis.Direction(), SmoothAngle)))
        return {};
      links.push_back(link);
    }
  std::vector<Border> borders;
  for (const std::vector<int>& loop : BorderLoops(_Graph, links)) {
    Border& border = borders.emplace_back();
    border.links = loop;
    for (int link : loop) {
      const FaceGraph::Link& at = _Graph.Links()[link];
      const int own = _Groups.Find(at.first) == _Name ? at.first : at.second;
      border.turn += TurnOf(_Graph.EdgeOn(link, own), gp_Ax3(axis.Location(), axis.Direction()));
    }
  }
  return borders;
}

std::optional<FormFeature> BoreFinder::BoreOf(const std::vector<int>& faces) {
  const auto wall =
      std::find_if(faces.begin(), faces.end(), [&](int face) { return _Forms[face].kind == SurfaceKind::Cylinder; });
  if (wall == faces.end() || !_Walls[*wall]) return {};
  _Name = _Groups.Find(*wall);
  FormFeature bore;
  bore.axis = _Forms[*wall].frame.Axis();
  std::optional<std::vector<Border>> borders = BordersOf(faces, bore.axis);
  if (!borders) return {};
  std::erase_if(*borders, [](const Border& border) { return std::abs(border.turn) < ZavMathPI; });  // windows
  if (borders->empty() || borders->size() > 2) return {};

  // It begins where it comes to the surface, not where it meets another one.
  const auto beyond = [&](int link) {
    const FaceGraph::Link& at = _Graph.Links()[link];
    return _Groups.Find(at.first) == _Name ? at.second : at.first;
  };
  const auto isAtSurface = [&](const Border& border) {
    return std::none_of(border.links.begin(), border.links.end(), [&](int link) { return _Walls[beyond(link)]; });
  };
  std::stable_partition(borders->begin(), borders->end(), isAtSurface);
  for (const Border& border : *borders)
    for (int link : border.links) {
      const bool isMouth = &border == &borders->front();
      bore.rims.push_back(_Graph.Links()[link].edge);
      if (isMouth) bore.contour.push_back(_Graph.Links()[link].edge);
      AddOnce(isMouth ? bore.bases : bore.exits, _Graph.Face(beyond(link)));
    }
  double deepest = 0;
  const gp_Pnt mouth = MiddlePoint(bore.contour[0]);
  for (int face : faces) {
    bore.faces.push_back(_Graph.Face(face));
    const double depth =
        gp_Vec(mouth, PointAt(_Graph.Face(face), InnerParameter(_Graph.Face(face)))).Dot(gp_Vec(bore.axis.Direction()));
    if (std::abs(depth) > std::abs(deepest)) deepest = depth;
    if (_Forms[face].kind == SurfaceKind::Cylinder &&
        std::none_of(bore.radii.begin(), bore.radii.end(),
                     [&](double radius) { return std::abs(radius - _Forms[face].radius) <= LengthTolerance; }))
      bore.radii.push_back(_Forms[face].radius);
  }
  std::sort(bore.radii.begin(), bore.radii.end());
  if (deepest > 0) bore.axis.Reverse();
  return bore;
}

}  // namespace

std::vector<FormFeature> RecogniseBores(const FaceGraph& graph, const std::vector<FormFeature>& forms) {
  return BoreFinder(graph, forms).Run();
}

}  // namespace kernel
