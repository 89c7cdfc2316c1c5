#include "FeaturesKernel.h"

#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Law_Interpol.hxx>
#include <TColgp_Array1OfPnt2d.hxx>
#include <TopTools_MapOfShape.hxx>
#include <gp_Circ.hxx>
#include <list>

#include "Cells.h"
#include "GroupsKernel.h"
#include "PartedRounds.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double BlendAngle = 2 * SmoothAngle;    // free-form blends meet their supports less exactly than simple ones
constexpr double LeastSweep = 0.1;                // radians
constexpr double Oblique = 0.1;                   // sine, against the way along a strip
constexpr double LeastEnd = ZavMathPI * 2 / 3;    // of a lever, around its axis: less is a rounded corner
constexpr double SteepestDraft = ZavMathPI / 18;  // of the sides of a rib

// The parameter along which a face is bent in arcs of the rolling ball.
enum class Section : char { None, U, V };

// How a smooth edge lies on a round face: on its low or high side along the strip, or across its end.
enum class Role : char { Sharp, Low, High, End };

bool IsTrack(Role role) {
  return role == Role::Low || role == Role::High;
}
int SideOf(Role role) {
  return role == Role::Low ? 0 : 1;
}

struct Arc {
  double radius = 0, sweep = 0;
  double tilt = ZavMathPI;  // between the normals of arc and surface; grows where the radius changes
};

// A face seen as a strip: across runs around the ball, along runs where it rolled; both from 0 to 1.
struct Strip {
  const TopoDS_Face& face;
  Section section;
  double u1, u2, v1, v2;

  Strip(const TopoDS_Face& of, Section in) : face(of), section(in) { BRepTools::UVBounds(face, u1, u2, v1, v2); }

  gp_Pnt2d Parameter(double across, double along) const {
    const double u = section == Section::U ? across : along, v = section == Section::U ? along : across;
    return {u1 + u * (u2 - u1), v1 + v * (v2 - v1)};
  }
  double Along(const gp_Pnt2d& at) const {
    return section == Section::U ? (at.Y() - v1) / (v2 - v1) : (at.X() - u1) / (u2 - u1);
  }
  double Across(const gp_Pnt2d& at) const {
    return section == Section::U ? (at.X() - u1) / (u2 - u1) : (at.Y() - v1) / (v2 - v1);
  }
  gp_Pnt Point(double across, double along) const { return PointAt(face, Parameter(across, along)); }
  // The section whose plane holds a place near it, also a little beyond the ends; the given one where none is near.
  double SectionThrough(const gp_Pnt& place, const double from) const {
    constexpr int Steps = 8;
    constexpr double Far = 1;  // strip lengths
    double along = from;
    const gp_Vec ahead(Point(0.5, 0), Point(0.5, 1));
    for (int i = 0; i < Steps; ++i) {
      const gp_Pnt middle = Point(0.5, along);
      const gp_Vec normal = gp_Vec(Point(0, along), middle).Crossed(gp_Vec(middle, Point(1, along)));
      const double side = (normal * ahead < 0 ? -1 : 1) * normal.Magnitude() * Length();
      if (std::abs(side) < 1e-12) break;  // it runs out in a point there
      along += gp_Vec(middle, place) * normal / side;
      if (!(std::abs(along - from) < Far)) return from;
    }
    return along;
  }
  double Length() const { return Point(0.5, 0).Distance(Point(0.5, 0.5)) + Point(0.5, 0.5).Distance(Point(0.5, 1)); }

  // Nothing where the cut through the strip is no arc.
  std::optional<Arc> ArcAt(double along) const {
    const gp_Pnt start = Point(0, along), middle = Point(0.5, along), end = Point(1, along);
    const gp_Vec a(start, middle), b(start, end), normal = a.Crossed(b);
    const double bulge = normal.Magnitude();
    if (bulge < 1e-6 * a.SquareMagnitude() || bulge < 1e-12) return {};
    const gp_Vec toCentre =
        (a.SquareMagnitude() * b.Crossed(normal) + b.SquareMagnitude() * normal.Crossed(a)) / (2 * bulge * bulge);
    const gp_Pnt centre = start.Translated(toCentre);
    const double radius = toCentre.Magnitude(), tolerance = std::max(LengthTolerance, 0.002 * radius);
    for (double across : {0.25, 0.75}) {
      const gp_Vec from(centre, Point(across, along));
      if (std::abs(from.Magnitude() - radius) > tolerance || std::abs(from * normal) / bulge > tolerance) return {};
    }
    const gp_Vec outwards(centre, middle);
    const double tilt = gp_Vec(OutwardNormal(face, Parameter(0.5, along))).Angle(outwards);
    return Arc{radius, 2 * gp_Vec(centre, start).Angle(outwards), std::min(tilt, ZavMathPI - tilt)};
  }
};

// A bone on the way along its ribbon, with the links where it is entered and left; -1 at the ends.
struct Passage {
  int bone, entry, exit;
};

class FilletRecogniser {
 public:
  explicit FilletRecogniser(const FaceGraph& graph)
      : _Graph(graph),
        _Sections(graph.NbFaces(), Section::None),
        _BoneOf(graph.NbFaces(), -1),
        _JointOf(graph.NbFaces(), -1),
        _Roles(graph.Links().size(), {Role::Sharp, Role::Sharp}) {}

  Fillets Run() {
    for (int face = 0; face < _Graph.NbFaces(); ++face) _Sections[face] = FindSection(_Graph.Face(face));
    FindRoles();
    FindBones();
    DropCorners();
    FindJoints();
    FindRibbons();
    FindOrder();
    return std::move(_Found);
  }

 private:
  int NbLinks() const { return static_cast<int>(_Roles.size()); }
  Role RoleOn(int link, int face) const { return _Roles[link][_Graph.Links()[link].first == face ? 0 : 1]; }
  gp_Pnt2d MiddleOf(int link, int face) const;
  gp_Vec Across(int face, const gp_Pnt2d& at) const;

  static Section FindSection(const TopoDS_Face& face);
  void FindRoles();
  bool IsWithin(int link, int face) const;
  Role FindRole(int link, int face) const;
  bool SpansStrip(const TopoDS_Edge& edge, int face) const;
  bool RestsOn(int face, int link, int support) const;
  bool TurnTogether(int face, int other) const;
  bool IsBevelOver(int cone, int round) const;
  EdgeKind BendAcross(int face, int border) const;
  bool IsLeaningWall(int face, int border) const;
  bool IsChamferOver(int face, int border, Role role) const;
  void FindBones();
  bool IsNeck(const Bone& bone) const;
  bool IsEndOfLever(const Bone& bone) const;
  void DropCorners();
  // `sweep` tells how far the strip reaches around the ball.
  std::optional<Bone> MakeBone(const std::vector<int>& faces, double& sweep) const;
  void FindJoints();
  std::optional<Joint> FindSmoothCorner(int face) const;
  std::optional<Joint> FindRunOverCorner(int face) const;
  std::optional<Joint> FindPieceAlongBorder(int face) const;
  void FindRibbons();
  void MakeRibbon(const std::vector<int>& bones, const std::vector<std::vector<int>>& endLinks);
  void AlignSides(int before, int bone, int link);
  bool SharesCorner(const Bone& bone, int other) const;
  std::optional<gp_Pnt> CornerAt(const Bone& bone, const gp_Pnt& end, const gp_Pnt& otherEnd) const;
  gp_Pnt EdgeAt(const Bone& bone, const Strip& strip, double along) const;
  std::pair<double, double> WayThrough(const Passage& passage, const Strip& strip) const;
  void MeasureRadii(const std::vector<Passage>& passages, Ribbon& ribbon) const;
  void FindOrder();

  const FaceGraph& _Graph;
  std::vector<Section> _Sections;
  mutable std::map<int, TopTools_IndexedMapOfShape> _Outlines;  // of faces with openings
  std::vector<int> _BoneOf, _JointOf;                           // of each face, or -1
  std::vector<std::array<Role, 2>> _Roles;
  Fillets _Found;
};

Section FilletRecogniser::FindSection(const TopoDS_Face& face) {
  TopLoc_Location location;
  const Handle(Standard_Type)& type = BRep_Tool::Surface(face, location)->DynamicType();
  if (type == STANDARD_TYPE(Geom_Plane) || type == STANDARD_TYPE(Geom_SphericalSurface)) return Section::None;
  if (type == STANDARD_TYPE(Geom_CylindricalSurface) || type == STANDARD_TYPE(Geom_ConicalSurface)) return Section::U;
  if (type == STANDARD_TYPE(Geom_ToroidalSurface)) return Section::V;
  const SurfaceKind kind = FormOf(face).kind;
  if (kind == SurfaceKind::Plane || kind == SurfaceKind::Sphere) return Section::None;
  Section best = Section::None;
  double least = ZavMathPI / 6;
  for (Section section : {Section::U, Section::V}) {
    const Strip strip(face, section);
    double tilt = 0;
    for (double along : {0.1, 0.5, 0.9}) {
      const std::optional<Arc> arc = strip.ArcAt(along);
      tilt = std::max(tilt, arc ? arc->tilt : ZavMathPI);
    }
    if (tilt < least) least = tilt, best = section;
  }
  return best;
}

gp_Pnt2d FilletRecogniser::MiddleOf(int link, int face) const {
  const TopoDS_Edge edge = _Graph.EdgeOn(link, face);
  return ParameterOn(_Graph.Face(face), edge, ParameterAt(edge, 0.5));
}

// The direction around the ball, from the low to the high side; null at a pole.
gp_Vec FilletRecogniser::Across(int face, const gp_Pnt2d& at) const {
  TopLoc_Location location;
  gp_Pnt point;
  gp_Vec u, v;
  BRep_Tool::Surface(_Graph.Face(face), location)->D1(at.X(), at.Y(), point, u, v);
  gp_Vec across = _Sections[face] == Section::U ? u : v;
  if (across.Magnitude() < 1e-9) return {};
  if (!location.IsIdentity()) across.Transform(location.Transformation());
  return across.Normalized();
}

void FilletRecogniser::FindRoles() {
  std::vector<int> seams;
  std::vector<bool> runsOn(_Graph.NbFaces(), false);
  for (int link = 0; link < NbLinks(); ++link) {
    const FaceGraph::Link& at = _Graph.Links()[link];
    if (at.second < 0 || at.first == at.second || at.crowded) continue;
    if (_Sections[at.first] == Section::None && _Sections[at.second] == Section::None) continue;
    TopLoc_Location one, other;
    if (BRep_Tool::Surface(_Graph.Face(at.first), one) == BRep_Tool::Surface(_Graph.Face(at.second), other) &&
        one == other) {
      seams.push_back(link);
    } else if (std::abs(BendAt(_Graph, link)) <= BlendAngle &&
               KindOfEdge(_Graph, link, BlendAngle) == EdgeKind::Smooth) {
      _Roles[link] = {FindRole(link, at.first), FindRole(link, at.second)};
      runsOn[at.first] = runsOn[at.second] = true;
    }
  }
  // The two halves of a hole run on into each other only; most solids hold many of them.
  for (int link : seams) {
    const FaceGraph::Link& at = _Graph.Links()[link];
    if (runsOn[at.first] || runsOn[at.second]) _Roles[link] = {FindRole(link, at.first), FindRole(link, at.second)};
  }
}

// Whether an edge leads from one side of the strip to the other, as where a larger fillet ran over its end.
bool FilletRecogniser::SpansStrip(const TopoDS_Edge& edge, int face) const {
  const Strip strip(_Graph.Face(face), _Sections[face]);
  const auto acrossAt = [&](double share) {
    return strip.Across(ParameterOn(_Graph.Face(face), edge, ParameterAt(edge, share)));
  };
  return std::abs(acrossAt(1) - acrossAt(0)) > 0.5;
}

// Whether an edge bounds an opening within a face, as the round at the foot of a boss does that stands there. No ball
// has rolled along it.
bool FilletRecogniser::IsWithin(int link, int face) const {
  const TopoDS_Face& own = _Graph.Face(face);
  if (own.NbChildren() < 2) return false;
  const auto [known, isNew] = _Outlines.try_emplace(face);  // a tube may have many holes
  if (isNew) TopExp::MapShapes(BRepTools::OuterWire(TopoDS::Face(own.Oriented(TopAbs_FORWARD))), known->second);
  return !known->second.Contains(_Graph.Edge(link));
}

Role FilletRecogniser::FindRole(int link, int face) const {
  if (_Sections[face] == Section::None) return Role::End;
  if (IsWithin(link, face)) return Role::Sharp;
  const gp_Pnt2d at = MiddleOf(link, face);
  const gp_Vec across = Across(face, at);
  const TopoDS_Edge edge = _Graph.EdgeOn(link, face);
  const gp_Vec along(TangentAt(edge, ParameterAt(edge, 0.5)));
  const double lean = std::abs(along * across);
  if (across.Magnitude() < 0.5 || lean > std::numbers::sqrt2 / 2 || (lean > Oblique && SpansStrip(edge, face)))
    return Role::End;
  const gp_Vec inwards = gp_Vec(OutwardNormal(_Graph.Face(face), at)).Crossed(along);
  return inwards * across > 0 ? Role::Low : Role::High;
}

// A ball rolls on what is flatter than itself. Beside something tighter, the other face is the fillet.
bool FilletRecogniser::RestsOn(int face, int link, int support) const {
  const gp_Pnt2d at = MiddleOf(link, face);
  const gp_Dir across(Across(face, at));
  const double own = EvaluateFace(_Graph.Face(face), at).CurvatureAlong(across);
  const double other = EvaluateFace(_Graph.Face(support), MiddleOf(link, support)).CurvatureAlong(across);
  return own * other <= 0 || std::abs(other) < std::abs(own) * (1 + SameMeasuredSize);
}

static bool IsFlat(const std::vector<TopoDS_Face>& faces) {
  return std::ranges::all_of(faces, [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Plane; });
}

// The circle that a face follows where a strip runs into it, in the plane across the strip. None where it is straight,
// or bends to the other side than wanted.
static std::optional<gp_Circ> CircleBeside(const TopoDS_Face& side, const gp_Pnt& at, const gp_Dir& along,
                                           bool convex) {
  const SurfacePoint point = EvaluateFace(side, ProjectOnSurface(side, at).parameter);
  if (point.normal.IsParallel(along, M_PI / 4)) return {};
  const double curvature = point.CurvatureAlong(point.normal.Crossed(along));
  if (std::abs(curvature) < 1e-6 || (curvature < 0) != convex) return {};
  const gp_Pnt centre = point.point.Translated(gp_Vec(point.normal) / curvature);
  return gp_Circ(gp_Ax2(centre, along), 1 / std::abs(curvature));
}

// Whether a strip joins two round faces that lie apart: the neck between rounded rims, a piece of an outline of arcs.
// There never was an edge. The rims are the fillets, and the neck is what they rest on.
bool FilletRecogniser::IsNeck(const Bone& bone) const {
  const TopoDS_Face& face = bone.faces[0];
  const Strip strip(face, _Sections[_Graph.FindFace(face)]);
  const gp_Vec ahead(strip.Point(0.5, 0.45), strip.Point(0.5, 0.55));
  if (ahead.Magnitude() < LengthTolerance) return false;
  const auto isFlat = [](const TopoDS_Face& side) { return FormOf(side).kind == SurfaceKind::Plane; };
  std::vector<gp_Circ> circles[2];
  for (int side : {0, 1})
    for (const TopoDS_Face& support : bone.supports[side]) {
      if (isFlat(support)) return false;
      const gp_Pnt ends[] = {strip.Point(0, 0.5), strip.Point(1, 0.5)};
      // It touches one of them. To look for the other one's place on a free form takes long.
      const double away = ProjectOnSurface(support, ends[side]).distance;
      const bool isOwn = away < LengthTolerance || away < ProjectOnSurface(support, ends[1 - side]).distance;
      const auto circle = CircleBeside(support, ends[isOwn ? side : 1 - side], ahead, !bone.convex);
      if (!circle) return false;
      circles[side].push_back(*circle);
    }
  for (const gp_Circ& one : circles[0])
    for (const gp_Circ& other : circles[1])
      if (one.Location().Distance(other.Location()) < one.Radius() + other.Radius() + LengthTolerance) return false;
  return true;
}

// Whether both sides run on into the same other round: they are tangents to two ends, as those of a lever, and the
// smaller end has a place of its own.
bool FilletRecogniser::IsEndOfLever(const Bone& bone) const {
  const SurfaceForm own = FormOf(bone.faces[0]);
  if (own.kind != SurfaceKind::Cylinder || !IsFlat(bone.supports[0]) || !IsFlat(bone.supports[1])) return false;
  std::optional<SurfaceForm> other;
  for (const std::vector<TopoDS_Face>& side : bone.supports) {
    bool runsOn = false;
    for (const TopoDS_Face& support : side)
      for (const auto [link, next] : _Graph.Around(_Graph.FindFace(support))) {
        if (next < 0 || RoleOn(link, next) == Role::Sharp) continue;
        const SurfaceForm round = FormOf(_Graph.Face(next));
        if (round.kind != SurfaceKind::Cylinder || SameSurface(round, own) ||
            !round.frame.Direction().IsParallel(own.frame.Direction(), SmoothAngle))
          continue;
        if (!other) other = round;
        if (!SameSurface(*other, round)) return false;
        runsOn = true;
      }
    if (!runsOn) return false;
  }
  return true;
}

// Strips between two supports. One may be split lengthwise, or parted by a notch; a hole is one that closes on itself.
void FilletRecogniser::FindBones() {
  Groups groups(_Graph.NbFaces());
  std::vector<std::array<bool, 2>> smooth(_Graph.NbFaces(), {false, false});
  for (int link = 0; link < NbLinks(); ++link) {
    const FaceGraph::Link& at = _Graph.Links()[link];
    const auto [one, other] = _Roles[link];
    if (IsTrack(one)) smooth[at.first][SideOf(one)] = true;
    if (IsTrack(other)) smooth[at.second][SideOf(other)] = true;
    if (IsTrack(one) && IsTrack(other) && OnSameSurface(_Graph.Face(at.first), _Graph.Face(at.second)))
      groups.Join(at.first, at.second);
  }
  std::vector<RoundPiece> pieces;
  for (int link = 0; link < NbLinks(); ++link)
    for (int side : {0, 1})
      if (const int face = side ? _Graph.Links()[link].second : _Graph.Links()[link].first;
          IsTrack(_Roles[link][side]) && smooth[face][0] != smooth[face][1])
        pieces.push_back({face, link});
  for (size_t i = 0; i < pieces.size(); ++i)
    for (size_t j = 0; j < i; ++j)
      if (smooth[pieces[i].face][0] != smooth[pieces[j].face][0] && AreOneRound(_Graph, pieces[i], pieces[j]))
        groups.Join(pieces[i].face, pieces[j].face);
  for (const std::vector<int>& faces : groups.Members()) {
    const auto onSide = [&](int side) {
      return std::ranges::any_of(faces, [&](int face) { return smooth[face][side]; });
    };
    if (!onSide(0) || !onSide(1)) continue;
    double sweep = 0;
    std::optional<Bone> bone = MakeBone(faces, sweep);
    if (!bone) continue;
    bone->backOfRib =
        bone->convex && sweep > ZavMathPI - 2 * SteepestDraft && IsFlat(bone->supports[0]) && IsFlat(bone->supports[1]);
    // The sides of a shallow one would meet in an edge that counts as smooth where rounds are built: it is how the wall
    // bends, and could not return.
    if (sweep > 0 && sweep < LeastSweep) continue;
    // Parallel supports never met in an edge that could have been rounded.
    if (sweep > ZavMathPI - BlendAngle) {
      if (sweep < ZavMathPI + BlendAngle) _Found.fullRounds.push_back(std::move(*bone));
      continue;
    }
    if (IsNeck(*bone) || (sweep > LeastEnd && IsEndOfLever(*bone))) continue;
    for (int face : faces) _BoneOf[face] = static_cast<int>(_Found.bones.size());
    _Found.bones.push_back(std::move(*bone));
  }
}

// Between two constant fillets of different radii a corner may look like a piece of fillet whose radius changes on the
// way.
void FilletRecogniser::DropCorners() {
  std::vector<std::vector<const Bone*>> beside(_Found.bones.size());
  std::vector<bool> crosses(_Found.bones.size(), false);
  for (int link = 0; link < NbLinks(); ++link)
    for (int side : {0, 1}) {
      const FaceGraph::Link& at = _Graph.Links()[link];
      if (_Roles[link][side] == Role::Sharp || _Roles[link][1 - side] != Role::End) continue;
      const int bone = _BoneOf[side ? at.second : at.first], other = _BoneOf[side ? at.first : at.second];
      if (bone < 0 || other < 0) continue;
      if (_Roles[link][side] == Role::End)
        beside[bone].push_back(&_Found.bones[other]);
      else
        crosses[bone] = true;
    }
  const auto isConstant = [](const Bone& bone) { return IsSameSize(bone.radius, bone.leastRadius); };
  const auto isCorner = [&](size_t bone) {
    const std::vector<const Bone*>& next = beside[bone];
    return crosses[bone] && next.size() == 2 && !isConstant(_Found.bones[bone]) && isConstant(*next[0]) &&
           isConstant(*next[1]) &&
           std::abs(next[0]->radius - next[1]->radius) > SameMeasuredSize * _Found.bones[bone].radius;
  };
  std::vector<bool> corners;
  for (size_t i = 0; i < _Found.bones.size(); ++i) corners.push_back(isCorner(i));
  std::vector<Bone> kept;
  for (size_t i = 0; i < _Found.bones.size(); ++i) {
    for (const TopoDS_Face& face : _Found.bones[i].faces)
      _BoneOf[_Graph.FindFace(face)] = corners[i] ? -1 : static_cast<int>(kept.size());
    if (!corners[i]) kept.push_back(std::move(_Found.bones[i]));
  }
  _Found.bones = std::move(kept);
}

// A chamfer that runs over a fillet turns about the same axis, and so does one below the rounded corner of a rim.
bool FilletRecogniser::TurnTogether(int face, int other) const {
  const SurfaceForm one = FormOf(_Graph.Face(face)), two = FormOf(_Graph.Face(other));
  const auto turns = [](SurfaceKind kind) { return kind == SurfaceKind::Cylinder || kind == SurfaceKind::Cone; };
  const bool isAtCorner = one.kind == SurfaceKind::Cone && two.kind == SurfaceKind::Torus;
  if (!isAtCorner &&
      (!turns(one.kind) || !turns(two.kind) || (one.kind != SurfaceKind::Cone && two.kind != SurfaceKind::Cone)))
    return false;
  return AreOneAxis(one.frame.Axis(), two.frame.Axis());
}

// Above a rounded edge that leans, the cone between two bevels turns about an axis of its own. The bevels lie along the
// walls that the round joins.
bool FilletRecogniser::IsBevelOver(int cone, int round) const {
  if (FormOf(_Graph.Face(cone)).kind != SurfaceKind::Cone || FormOf(_Graph.Face(round)).kind != SurfaceKind::Cylinder)
    return false;
  const auto beside = [&](int face, bool smoothly) {
    std::set<int> faces;
    for (const int link : _Graph.LinksOf(face))
      if (_Graph.Across(link, face) >= 0 && (RoleOn(link, face) != Role::Sharp) == smoothly)
        faces.insert(_Graph.Across(link, face));
    return faces;
  };
  const std::set<int> walls = beside(round, true), bevels = beside(cone, true);
  return bevels.size() > 1 && std::ranges::all_of(bevels, [&](int bevel) {
           return std::ranges::any_of(beside(bevel, false), [&](int wall) { return walls.contains(wall); });
         });
}

static double HeightAlong(const gp_Ax1& axis, const TopoDS_Face& face) {
  double low = 1e100, high = -1e100;
  for (const TopoDS_Vertex& corner : EachVertex(face)) {
    const double at = gp_Vec(axis.Location(), BRep_Tool::Pnt(corner)) * gp_Vec(axis.Direction());
    low = std::min(low, at), high = std::max(high, at);
  }
  return high - low;
}

// Which way the solid bends at a border: in the edge, or in the round beside it.
EdgeKind FilletRecogniser::BendAcross(int face, int border) const {
  if (RoleOn(border, face) == Role::Sharp) return KindOfEdge(_Graph, border);
  const int beside = _Graph.Across(border, face);
  const TopoDS_Edge edge = _Graph.EdgeOn(border, beside);
  const SurfacePoint point = EvaluateFace(_Graph.Face(beside), MiddleOf(border, beside));
  const gp_Dir along(TangentAt(edge, ParameterAt(edge, 0.5)));
  const double curvature = point.CurvatureAlong(point.normal.Crossed(along));
  if (std::abs(curvature) < 1e-6) return EdgeKind::Smooth;
  return curvature < 0 ? EdgeKind::Convex : EdgeKind::Concave;
}

// A bevel took the place of one edge, so that the solid bends the same way at both its borders. A wall that leans out
// over an upright one bends in there, and out at its top.
bool FilletRecogniser::IsLeaningWall(int face, int border) const {
  const EdgeKind bend = BendAcross(face, border);
  if (bend != EdgeKind::Convex && bend != EdgeKind::Concave) return false;
  const EdgeKind opposite = bend == EdgeKind::Convex ? EdgeKind::Concave : EdgeKind::Convex;
  return std::ranges::any_of(_Graph.LinksOf(face), [&](int link) {
    return _Graph.Across(link, face) >= 0 && !IsTrack(RoleOn(link, face)) &&
           SpansStrip(_Graph.EdgeOn(link, face), face) && BendAcross(face, link) == opposite;
  });
}

// Also where the border between the cone and the round was rounded in turn. Where it is higher than the round is wide,
// as between the leaning walls of a moulded part, it is a fillet itself.
bool FilletRecogniser::IsChamferOver(int face, int border, Role role) const {
  const int beside = _Graph.Across(border, face);
  if (beside < 0 || FormOf(_Graph.Face(face)).kind != SurfaceKind::Cone) return false;
  if (role == Role::Sharp) return TurnTogether(face, beside) || IsBevelOver(face, beside);
  return std::ranges::any_of(_Graph.LinksOf(beside), [&](int link) {
    const int behind = _Graph.Across(link, beside);
    if (behind < 0 || behind == face || RoleOn(link, beside) == Role::Sharp) return false;
    const SurfaceForm round = FormOf(_Graph.Face(behind));
    return round.kind == SurfaceKind::Cylinder && TurnTogether(face, behind) &&
           HeightAlong(round.frame.Axis(), _Graph.Face(face)) < round.radius && !IsLeaningWall(face, border);
  });
}

std::optional<Bone> FilletRecogniser::MakeBone(const std::vector<int>& faces, double& sweep) const {
  Bone bone;
  bool rests[2] = {false, false};
  std::vector<int> supports[2];
  for (int face : faces)
    for (const auto [link, other] : _Graph.Around(face)) {
      const Role role = RoleOn(link, face);
      if (!IsTrack(role)) {
        bone.ends.push_back(_Graph.Edge(link));
        if (IsChamferOver(face, link, role)) return {};
        if (role == Role::Sharp && other >= 0 && (TurnTogether(face, other) || IsBevelOver(face, other)))
          bone.chamfers.push_back(_Graph.Face(other));
      } else if (std::ranges::find(faces, other) == faces.end()) {
        const int side = SideOf(role);
        bone.tracks[side].push_back(_Graph.Edge(link));
        AddOnce(supports[side], other);
        rests[side] = rests[side] || RestsOn(face, link, other);
      }
    }
  if (!rests[0] || !rests[1]) return {};
  sweep = 0;
  bone.leastRadius = 1e100;
  for (int index : faces) {
    const Strip strip(_Graph.Face(index), _Sections[index]);
    double widest = 0;
    for (double along : {0.0, 0.5, 1.0}) {
      const std::optional<Arc> arc = strip.ArcAt(along);
      if (arc) widest = std::max(widest, arc->sweep);
      bone.radius = std::max(bone.radius, arc ? arc->radius : 0);
      bone.leastRadius = std::min(bone.leastRadius, arc ? arc->radius : 0);
    }
    if (bone.faces.empty()) {
      const gp_Pnt2d middle = strip.Parameter(0.5, 0.5);
      bone.convex = EvaluateFace(strip.face, middle).CurvatureAlong(gp_Dir(Across(index, middle))) < 0;
    }
    sweep += widest;
    bone.faces.push_back(strip.face);
  }
  for (int side : {0, 1})
    for (int support : supports[side]) bone.supports[side].push_back(_Graph.Face(support));
  return bone;
}

// Where two large fillets ran on over a smaller one, no ball fits: the patch between the three ends is only roughly
// tangent to them.
std::optional<Joint> FilletRecogniser::FindRunOverCorner(int face) const {
  constexpr double RoughAngle = 25 * ZavMathPI / 180;
  const std::vector<int>& links = _Graph.LinksOf(face);
  if (links.size() != 3 || FormOf(_Graph.Face(face)).kind != SurfaceKind::Free) return {};
  Joint joint{_Graph.Face(face), {}, {}};
  double greatest = 0;
  for (int link : links) {
    const int other = _Graph.Across(link, face);
    if (other < 0 || _BoneOf[other] < 0 || IsTrack(RoleOn(link, other))) return {};
    AddOnce(joint.bones, _BoneOf[other]);
    greatest = std::max(greatest, _Found.bones[_BoneOf[other]].radius);
  }
  for (int bone : joint.bones)
    joint.steps.push_back(_Found.bones[bone].radius < greatest * (1 - SameMeasuredSize) ? 1 : 2);
  const bool ranOver = joint.bones.size() == 3 && std::ranges::count(joint.steps, 2) == 2;
  const auto isRoughlySmooth = [&](int link) { return KindOfEdge(_Graph, link, RoughAngle) == EdgeKind::Smooth; };
  if (!ranOver || !std::ranges::all_of(links, isRoughlySmooth)) return {};
  return joint;
}

// A patch without a rolling direction that bones run into. A flat one that blends into a flat side is a piece of that.
std::optional<Joint> FilletRecogniser::FindSmoothCorner(int face) const {
  Joint joint{_Graph.Face(face), {}, {}};
  const std::vector<int>& links = _Graph.LinksOf(face);
  bool besideFlat = false;
  for (int link : links) {
    const int other = _Graph.Across(link, face);
    if (other < 0) continue;
    if (_BoneOf[other] >= 0 && RoleOn(link, other) == Role::End) AddOnce(joint.bones, _BoneOf[other]);
    besideFlat |= _BoneOf[other] < 0 && FormOf(_Graph.Face(other)).kind == SurfaceKind::Plane;
  }
  const bool smooth =
      joint.bones.size() > 1 && std::ranges::all_of(links, [&](int link) {
        return _Graph.Links()[link].second >= 0 && KindOfEdge(_Graph, link, BlendAngle) == EdgeKind::Smooth;
      });
  if (!smooth || (besideFlat && FormOf(_Graph.Face(face)).kind == SurfaceKind::Plane)) return {};
  joint.steps.assign(joint.bones.size(), 1);
  return joint;
}

// Where one side is too narrow for a round, as a pad below the foot of a boss, the ball rolls along its border there: a
// free form goes on between two pieces of the round, and is smooth to the other side only.
std::optional<Joint> FilletRecogniser::FindPieceAlongBorder(int face) const {
  if (FormOf(_Graph.Face(face)).kind != SurfaceKind::Free) return {};
  Joint joint{_Graph.Face(face), {}, {}};
  std::vector<int> beside;
  bool hasBorder = false;
  for (const auto [link, other] : _Graph.Around(face)) {
    if (other < 0) return {};
    if (_BoneOf[other] >= 0 && RoleOn(link, other) == Role::End)
      AddOnce(joint.bones, _BoneOf[other]);
    else if (KindOfEdge(_Graph, link, BlendAngle) == EdgeKind::Smooth)
      beside.push_back(other);
    else
      hasBorder = true;
  }
  if (!hasBorder || joint.bones.size() != 2 || beside.empty()) return {};
  const Bone &one = _Found.bones[joint.bones[0]], &next = _Found.bones[joint.bones[1]];
  if (one.convex != next.convex || !IsSameSize(one.radius, next.radius)) return {};
  const auto isSupport = [&](int other) {
    const auto isIt = [&](const TopoDS_Face& each) { return OnSameSurface(each, _Graph.Face(other)); };
    return std::ranges::any_of(one.supports[0], isIt) || std::ranges::any_of(one.supports[1], isIt);
  };
  if (!std::ranges::all_of(beside, isSupport)) return {};
  joint.steps.assign(joint.bones.size(), 1);
  return joint;
}

void FilletRecogniser::FindJoints() {
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    if (_BoneOf[face] >= 0) continue;
    std::optional<Joint> joint = FindSmoothCorner(face);
    if (!joint) joint = FindRunOverCorner(face);
    if (!joint) joint = FindPieceAlongBorder(face);
    if (!joint) continue;
    _JointOf[face] = static_cast<int>(_Found.joints.size());
    _Found.joints.push_back(std::move(*joint));
  }
}

void FilletRecogniser::FindRibbons() {
  Groups groups(_Found.bones.size());
  std::vector<std::vector<int>> endLinks(_Found.bones.size());  // where a bone goes over into the next one
  for (int link = 0; link < NbLinks(); ++link) {
    if (_Roles[link][0] != Role::End || _Roles[link][1] != Role::End) continue;
    const int one = _BoneOf[_Graph.Links()[link].first], other = _BoneOf[_Graph.Links()[link].second];
    if (one < 0 || other < 0 || _Found.bones[one].convex != _Found.bones[other].convex) continue;
    endLinks[one].push_back(link);
    endLinks[other].push_back(link);
    groups.Join(one, other);
  }
  for (const std::vector<int>& bones : groups.Members()) MakeRibbon(bones, endLinks);
}

void FilletRecogniser::MakeRibbon(const std::vector<int>& bones, const std::vector<std::vector<int>>& endLinks) {
  Ribbon ribbon;
  ribbon.convex = _Found.bones[bones[0]].convex;
  const auto begin = std::ranges::find_if(bones, [&](int bone) { return endLinks[bone].size() < 2; });
  ribbon.closed = begin == bones.end();

  // Walk from end to end; a bone is entered by the link that the one before was left by.
  const int name = static_cast<int>(_Found.ribbons.size());
  std::vector<Passage> passages;
  for (int bone = ribbon.closed ? bones[0] : *begin, entry = -1; bone >= 0;) {
    _Found.bones[bone].ribbon = name;
    const std::vector<int>& links = endLinks[bone];
    const auto exit = std::ranges::find_if(links, [&](int link) { return link != entry; });
    passages.push_back({bone, entry, exit == links.end() ? -1 : *exit});
    entry = passages.back().exit;
    bone = -1;
    if (entry >= 0)
      for (int next : {_BoneOf[_Graph.Links()[entry].first], _BoneOf[_Graph.Links()[entry].second]})
        if (_Found.bones[next].ribbon < 0) bone = next;
    if (bone >= 0) AlignSides(passages.back().bone, bone, entry);
  }
  for (int bone : bones)  // side branches
    if (_Found.bones[bone].ribbon < 0) _Found.bones[bone].ribbon = name, passages.push_back({bone, -1, -1});

  double least = 1e100, constant = 0;
  for (const Passage& passage : passages) {
    const Bone& bone = _Found.bones[passage.bone];
    ribbon.bones.push_back(passage.bone);
    ribbon.radius = std::max(ribbon.radius, bone.radius);
    least = std::min(least, bone.leastRadius);
    if (IsSameSize(bone.radius, bone.leastRadius)) constant = std::max(constant, bone.radius);
  }
  if (least < ribbon.radius * (1 - SameMeasuredSize))
    MeasureRadii(passages, ribbon);
  else if (constant > 0)  // a corner in between only bends nearly as its rounds do
    ribbon.radius = constant;
  _Found.ribbons.push_back(std::move(ribbon));
}

// Names the sides of a bone after those of the one before that they continue.
void FilletRecogniser::AlignSides(int before, int bone, int link) {
  const int corner = _Graph.Links()[link].start;
  const auto reaches = [&](const std::vector<TopoDS_Edge>& tracks) {
    return std::ranges::any_of(tracks, [&](const TopoDS_Edge& edge) {
      const FaceGraph::Link& at = _Graph.Links()[_Graph.FindLink(edge)];
      return at.start == corner || at.end == corner;
    });
  };
  Bone& next = _Found.bones[bone];
  if (reaches(_Found.bones[before].tracks[0]) == reaches(next.tracks[0])) return;
  std::swap(next.tracks[0], next.tracks[1]);
  std::swap(next.supports[0], next.supports[1]);
}

// Whether two fillets end in one corner, and neither was there before the other: on each other, or at one patch.
bool FilletRecogniser::SharesCorner(const Bone& bone, int other) const {
  const int own = _BoneOf[_Graph.FindFace(bone.faces[0])];
  const auto stepOf = [](const Joint& joint, int its) {
    const auto found = std::ranges::find(joint.bones, its);
    return found == joint.bones.end() ? 0 : joint.steps[found - joint.bones.begin()];
  };
  const auto endsOnIt = [&](const TopoDS_Edge& edge) {
    const FaceGraph::Link& at = _Graph.Links()[_Graph.FindLink(edge)];
    return at.second >= 0 && (_BoneOf[at.first] == other || _BoneOf[at.second] == other);
  };
  return std::ranges::any_of(bone.ends, endsOnIt) || std::ranges::any_of(_Found.joints, [&](const Joint& joint) {
           return stepOf(joint, own) > 0 && stepOf(joint, other) >= stepOf(joint, own);
         });
}

// Where the edge ended that a fillet rounds: its sides meet the first face beyond its end there. The fillet may run on
// over a flat bend, down to the next one.
std::optional<gp_Pnt> FilletRecogniser::CornerAt(const Bone& bone, const gp_Pnt& end, const gp_Pnt& otherEnd) const {
  std::set<int> around;
  for (const TopoDS_Edge& edge : bone.ends) {
    const gp_Pnt middle = MiddlePoint(edge);
    if (middle.Distance(end) > middle.Distance(otherEnd)) continue;
    around.merge(_Graph.FacesAt(TopExp::FirstVertex(edge)));
    around.merge(_Graph.FacesAt(TopExp::LastVertex(edge)));
  }
  for (const TopoDS_Face& face : bone.faces) around.erase(_Graph.FindFace(face));
  const auto isSide = [&](const TopoDS_Face& face) {
    return HasCell(bone.supports[0], face) || HasCell(bone.supports[1], face);
  };
  // What was rounded together with it took that corner's place, too: its own sides meet there.
  const auto sidesThere = [&](int face) {
    std::vector<TopoDS_Face> sides;
    if (_JointOf[face] >= 0) return sides;
    if (_BoneOf[face] < 0 || !SharesCorner(bone, _BoneOf[face])) return std::vector{_Graph.Face(face)};
    for (const std::vector<TopoDS_Face>& side : _Found.bones[_BoneOf[face]].supports)
      std::ranges::copy_if(side, std::back_inserter(sides), [&](const TopoDS_Face& its) { return !isSide(its); });
    return sides;
  };
  std::vector<TopoDS_Face> ending, beside;
  for (const int index : around)
    if (isSide(_Graph.Face(index)))
      beside.push_back(_Graph.Face(index));
    else
      for (const TopoDS_Face& face : sidesThere(index)) AddOnce(ending, face);
  if (beside.size() != 2) return {};
  std::list<Sheet> sheets;
  const auto near = [&](const TopoDS_Face& face) {
    sheets.emplace_back(BRep_Tool::Surface(face));
    return SheetNear{&sheets.back(), ProjectOnSurface(face, end).parameter};
  };
  const SheetNear sides[] = {near(beside[0]), near(beside[1])};
  std::optional<gp_Pnt> first;
  for (const TopoDS_Face& face : ending) {
    const std::optional<gp_Pnt> corner = MeetingPoint(end, {sides[0], sides[1], near(face)}, {});
    if (corner && (!first || corner->Distance(otherEnd) < first->Distance(otherEnd))) first = corner;
  }
  return first;
}

// Where the edge was that a fillet rounds: there its sides meet in the plane of the ball's arc.
gp_Pnt FilletRecogniser::EdgeAt(const Bone& bone, const Strip& strip, double along) const {
  const gp_Pnt middle = strip.Point(0.5, along);
  const gp_Vec across = gp_Vec(strip.Point(0, along), middle).Crossed(gp_Vec(middle, strip.Point(1, along)));
  if (across.Magnitude() < 1e-12 || bone.supports[0].empty() || bone.supports[1].empty()) return middle;
  std::list<Sheet> sheets{Sheet(new Geom_Plane(middle, across))};
  std::vector<SheetNear> meeting{{&sheets.back(), gp_Pnt2d()}};
  for (const std::vector<TopoDS_Face>& side : bone.supports) {
    const auto wayTo = [&](const TopoDS_Face& face) { return ProjectOnSurface(face, middle).distance; };
    const TopoDS_Face& face = *std::ranges::min_element(side, {}, wayTo);
    sheets.emplace_back(BRep_Tool::Surface(face));
    meeting.push_back({&sheets.back(), ProjectOnSurface(face, middle).parameter});
  }
  return MeetingPoint(middle, meeting, {}).value_or(middle);
}

// Of the arc through three points.
double LengthOfArc(const gp_Pnt& start, const gp_Pnt& middle, const gp_Pnt& end) {
  const double one = start.Distance(middle), other = middle.Distance(end);
  const double bend = gp_Vec(start, middle).Crossed(gp_Vec(start, end)).Magnitude();
  const double curvature = bend < 1e-12 ? 0 : 2 * bend / (one * other * start.Distance(end));
  const auto lengthOf = [&](double chord) {
    return curvature * chord < 1e-6 ? chord : 2 / curvature * std::asin(std::min(1.0, curvature * chord / 2));
  };
  return lengthOf(one) + lengthOf(other);
}

// From where to where a ribbon runs along one of its bones.
std::pair<double, double> FilletRecogniser::WayThrough(const Passage& passage, const Strip& strip) const {
  const Bone& bone = _Found.bones[passage.bone];
  const int face = _Graph.FindFace(bone.faces[0]);
  bool backwards = false;
  if (passage.entry >= 0)
    backwards = strip.Along(MiddleOf(passage.entry, face)) > 0.5;
  else if (passage.exit >= 0)
    backwards = strip.Along(MiddleOf(passage.exit, face)) < 0.5;
  double from = backwards ? 1 : 0, to = 1 - from;
  for (auto [end, link] : {std::pair(&from, passage.entry), {&to, passage.exit}})
    if (const auto corner =
            link < 0 ? CornerAt(bone, strip.Point(0.5, *end), strip.Point(0.5, 1 - *end)) : std::nullopt)
      *end = strip.SectionThrough(*corner, *end);
  return {from, to};
}

// By their share of that way, the more the less evenly they change.
std::vector<std::pair<double, double>> RadiiAlong(const Strip& strip, double from, double to) {
  constexpr size_t MostRadii = 16;  // before a last refinement
  const auto measure = [&](double share) {
    const std::optional<Arc> arc = strip.ArcAt(std::lerp(from, to, share));
    return std::pair(share, arc ? arc->radius : 0);
  };
  std::vector<std::pair<double, double>> radii{measure(0), measure(0.5), measure(1)};
  for (bool isRough = true; isRough && radii.size() <= MostRadii;) {
    std::vector<std::pair<double, double>> finer{radii[0]};
    isRough = radii.size() == 3;
    for (size_t i = 1; i < radii.size(); ++i) {
      finer.push_back(measure(std::midpoint(radii[i - 1].first, radii[i].first)));
      isRough = isRough || !IsSameSize(RadiusBetween(radii, finer.back().first), finer.back().second);
      finer.push_back(radii[i]);
    }
    if (isRough) radii = std::move(finer);
  }
  return radii;
}

// The radii belong to shares of the edge that was there: beside a slanted face the fillet ends elsewhere, and around a
// bend it is shorter or longer.
void FilletRecogniser::MeasureRadii(const std::vector<Passage>& passages, Ribbon& ribbon) const {
  double length = 0;
  for (const Passage& passage : passages) {
    const Bone& bone = _Found.bones[passage.bone];
    const int face = _Graph.FindFace(bone.faces[0]);
    const Strip strip(_Graph.Face(face), _Sections[face]);
    const auto [from, to] = WayThrough(passage, strip);
    if (ribbon.radii.empty()) ribbon.start = strip.Point(0.5, from);
    const auto edgeAt = [&, from = from, to = to](double share) {
      return EdgeAt(bone, strip, std::lerp(from, to, share));
    };
    const std::vector<std::pair<double, double>> own = RadiiAlong(strip, from, to);
    gp_Pnt last = edgeAt(0);
    for (size_t i = 0; i < own.size(); ++i) {
      if (i > 0) {
        const gp_Pnt next = edgeAt(own[i].first);
        length += LengthOfArc(last, edgeAt(std::midpoint(own[i - 1].first, own[i].first)), next);
        last = next;
      }
      if (i > 0 || ribbon.radii.empty()) ribbon.radii.emplace_back(length, own[i].second);
    }
  }
  for (auto& [share, radius] : ribbon.radii) share /= length;
  // Where its sides run into each other without a bend, a constant fillet fades out.
  const bool fades = std::ranges::all_of(ribbon.radii, [&](const auto& at) {
    return at.second == 0 || at.second > ribbon.radius * (1 - SameMeasuredSize);
  });
  if (fades) ribbon.radii.clear();
}

// A fillet that was there before is crossed by the newer one: its end is the newer one's support.
void FilletRecogniser::FindOrder() {
  const auto add = [&](int later, int earlier) {
    if (later != earlier) AddOnce(_Found.over, {later, earlier});
  };
  for (int link = 0; link < NbLinks(); ++link) {
    const FaceGraph::Link& at = _Graph.Links()[link];
    const int one = _BoneOf[at.first], other = at.second < 0 ? -1 : _BoneOf[at.second];
    if (_Roles[link][0] != Role::Sharp || one < 0 || other < 0) continue;
    const auto [low, high] = std::minmax(_Found.bones[one].ribbon, _Found.bones[other].ribbon);
    if (low != high) AddOnce(_Found.mitred, {low, high});
  }
  for (int link = 0; link < NbLinks(); ++link)
    for (int side : {0, 1}) {
      if (!IsTrack(_Roles[link][side]) || _Roles[link][1 - side] != Role::End) continue;
      const FaceGraph::Link& at = _Graph.Links()[link];
      const int later = _BoneOf[side ? at.second : at.first], support = side ? at.first : at.second;
      if (later < 0) continue;
      if (_BoneOf[support] >= 0) add(_Found.bones[later].ribbon, _Found.bones[_BoneOf[support]].ribbon);
      if (_JointOf[support] >= 0)
        for (int bone : _Found.joints[_JointOf[support]].bones)
          add(_Found.bones[later].ribbon, _Found.bones[bone].ribbon);
    }
}

}  // namespace

double RadiusBetween(const std::vector<std::pair<double, double>>& radii, double share) {
  constexpr double Beyond =
      0.5;  // builders go on that far with the last radius, so that it changes little near the ends
  TColgp_Array1OfPnt2d points(1, static_cast<int>(radii.size()) + 2);
  points.ChangeFirst() = gp_Pnt2d(radii.front().first - Beyond, radii.front().second);
  points.ChangeLast() = gp_Pnt2d(radii.back().first + Beyond, radii.back().second);
  for (int i = 2; const auto& [at, radius] : radii) points(i++) = gp_Pnt2d(at, radius);
  Law_Interpol law;
  law.Set(points, 0, 0);
  return law.Value(share);
}

Fillets RecogniseFillets(const FaceGraph& graph) {
  return FilletRecogniser(graph).Run();
}
Fillets RecogniseFillets(const TopoDS_Shape& solid) {
  return RecogniseFillets(FaceGraph(solid));
}

std::vector<FilletStep> FilletsOn(const Fillets& fillets, const std::vector<TopoDS_Face>& supports) {
  const int count = static_cast<int>(fillets.ribbons.size());
  Groups groups(count);
  for (const Joint& joint : fillets.joints)
    for (int bone : joint.bones) groups.Join(fillets.bones[joint.bones[0]].ribbon, fillets.bones[bone].ribbon);
  for (const auto& [one, other] : fillets.mitred) groups.Join(one, other);

  std::vector<bool> taken(count, false);
  TopTools_MapOfShape given;
  for (const TopoDS_Face& face : supports) given.Add(face);
  for (const Bone& bone : fillets.bones)
    for (const std::vector<TopoDS_Face>& side : bone.supports)
      for (const TopoDS_Face& face : side)
        if (given.Contains(face)) taken[groups.Find(bone.ribbon)] = true;
  std::vector<int> waitsFor(count, 0);  // how many groups run over this one
  std::vector<std::pair<int, int>> over;
  for (const auto& [later, earlier] : fillets.over)
    if (groups.Find(later) != groups.Find(earlier)) AddOnce(over, {groups.Find(later), groups.Find(earlier)});
  for (bool grown = true; grown;) {
    grown = false;
    for (const auto& [later, earlier] : over)
      if (taken[earlier] && !taken[later]) taken[later] = grown = true;
  }
  for (const auto& [later, earlier] : over)
    if (taken[earlier]) ++waitsFor[earlier];

  std::vector<FilletStep> steps;
  for (int left = static_cast<int>(std::ranges::count(taken, true)); left > 0; --left) {
    // Ribbons that cross each other in a ring have no order; then the first one has to do.
    int next = -1;
    for (int group = 0; group < count; ++group)
      if (taken[group] && (next < 0 || waitsFor[group] < waitsFor[next])) next = group;
    taken[next] = false;
    for (const auto& [later, earlier] : over)
      if (later == next) --waitsFor[earlier];
    FilletStep& step = steps.emplace_back();
    for (int ribbon = 0; ribbon < count; ++ribbon) {
      if (groups.Find(ribbon) != next) continue;
      step.ribbons.push_back(ribbon);
      for (int bone : fillets.ribbons[ribbon].bones)
        step.faces.insert(step.faces.end(), fillets.bones[bone].faces.begin(), fillets.bones[bone].faces.end());
    }
    for (const Joint& joint : fillets.joints)
      if (groups.Find(fillets.bones[joint.bones[0]].ribbon) == next) step.faces.push_back(joint.face);
  }
  return steps;
}

}  // namespace kernel
