#include "RepetitionKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepLib.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Tool.hxx>
#include <Eigen/Dense>
#include <GCPnts_AbscissaPoint.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <gp_Lin.hxx>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>

#include "GroupsKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double Pi = std::numbers::pi;
constexpr double Near = 10 * LengthTolerance;

// What an edge looks like from outside, whatever its split points: arcs of one circle count together, and so do pieces
// of one curve.
struct Mark {
  gp_Pnt point;    // centre of mass of a line or free curve, centre of a circle
  gp_Vec towards;  // from there to the middle of what exists of the circle, times its length; null when it is closed
  double length = 0, radius = 0;
};

using Marks = std::vector<Mark>;

bool Fits(const Mark& a, const Mark& b) {
  return a.point.Distance(b.point) <= Near && std::abs(a.length - b.length) <= Near &&
         std::abs(a.radius - b.radius) <= Near && (a.towards - b.towards).Magnitude() <= Near * (1 + a.length);
}

// A place to look marks up by their point.
class MarkMap {
 public:
  explicit MarkMap(const Marks& marks) : _Marks(marks) {
    for (int i = 0; i < static_cast<int>(marks.size()); ++i) _Cells[CellOf(marks[i].point.XYZ())].push_back(i);
  }
  bool Has(const Mark& mark) const {
    for (double x : {-Near, Near})
      for (double y : {-Near, Near})
        for (double z : {-Near, Near}) {
          const auto cell = _Cells.find(CellOf(mark.point.XYZ() + gp_XYZ(x, y, z)));
          if (cell != _Cells.end() &&
              std::any_of(cell->second.begin(), cell->second.end(), [&](int i) { return Fits(mark, _Marks[i]); }))
            return true;
        }
    return false;
  }

 private:
  static size_t CellOf(const gp_XYZ& at) {
    constexpr double Size = 16 * Near;
    size_t hash = 0;
    for (double value : {at.X(), at.Y(), at.Z()})
      hash = hash * 0x9E3779B97F4A7C15u + static_cast<size_t>(static_cast<long long>(std::floor(value / Size)));
    return hash;
  }
  const Marks& _Marks;
  std::unordered_map<size_t, std::vector<int>> _Cells;
};

// Lines and free curves that run on smoothly are one.
Marks CurvesOf(const std::vector<TopoDS_Edge>& edges) {
  Groups groups(edges.size());
  TopTools_IndexedDataMapOfShapeListOfShape atVertex;
  TopTools_DataMapOfShapeInteger places;
  for (int i = 0; i < static_cast<int>(edges.size()); ++i) {
    TopExp::MapShapesAndUniqueAncestors(edges[i], TopAbs_VERTEX, TopAbs_EDGE, atVertex);
    places.Bind(edges[i], i);
  }
  for (int i = 1; i <= atVertex.Extent(); ++i) {
    const TopoDS_Vertex& vertex = TopoDS::Vertex(atVertex.FindKey(i));
    const auto direction = [&](const TopoDS_Shape& edge) {
      return TangentAt(TopoDS::Edge(edge), BRep_Tool::Parameter(vertex, TopoDS::Edge(edge)));
    };
    for (const TopoDS_Shape& one : atVertex(i))
      for (const TopoDS_Shape& other : atVertex(i))
        if (!one.IsSame(other) && direction(one).IsParallel(direction(other), SmoothAngle))
          groups.Join(places.Find(one), places.Find(other));
  }
  Marks marks;
  for (const std::vector<int>& pieces : groups.Members()) {
    gp_XYZ sum;
    double length = 0;
    for (int piece : pieces) {
      const Measure measure = MeasureLength(edges[piece]);
      sum += measure.amount * measure.centre.XYZ();
      length += measure.amount;
    }
    marks.push_back({gp_Pnt(sum / length), {}, length, 0});
  }
  return marks;
}

Marks MarksOf(const std::vector<TopoDS_Edge>& edges) {
  std::vector<TopoDS_Edge> others;
  for (const TopoDS_Edge& edge : edges)
    if (FormOf(edge).kind != CurveKind::Circle) others.push_back(edge);
  Marks marks = CurvesOf(others);
  std::map<std::array<long long, 4>, std::vector<int>> circles;
  for (const TopoDS_Edge& edge : edges) {
    const BRepAdaptor_Curve curve(edge);
    const gp_Pnt middle = MiddlePoint(edge);
    const double length = GCPnts_AbscissaPoint::Length(curve);
    const CurveForm form = FormOf(edge);
    if (form.kind != CurveKind::Circle) continue;
    // Middle of an arc, weighted so that the arcs of a full circle cancel out.
    const gp_Pnt centre = form.frame.Location();
    const double half = length / (2 * form.radius);
    const gp_Vec towards = gp_Vec(centre, middle) * (2 * std::sin(half));
    const auto round = [](double value) {
      return std::llround(value / Near + 0.3);
    };  // plain numbers stay off the limits
    std::vector<int>& same = circles[{round(centre.X()), round(centre.Y()), round(centre.Z()), round(form.radius)}];
    const gp_Vec axis(form.frame.Direction());
    const auto twin = std::find_if(same.begin(), same.end(), [&](int i) {
      return marks[i].length + length <= 2 * Pi * form.radius + Near &&
             std::abs(marks[i].towards * axis) <= Near * form.radius;
    });
    if (twin == same.end()) {
      same.push_back(static_cast<int>(marks.size()));
      marks.push_back({centre, towards, length, form.radius});
    } else {
      marks[*twin].towards += towards;
      marks[*twin].length += length;
    }
  }
  return marks;
}

// Seams between faces on one surface lie where the surface happens to begin.
std::vector<TopoDS_Edge> OutlineOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  std::vector<int> links;
  for (const TopoDS_Face& face : faces) {
    const std::vector<int>& around = graph.LinksOf(graph.FindFace(face));
    links.insert(links.end(), around.begin(), around.end());
  }
  std::sort(links.begin(), links.end());
  links.erase(std::unique(links.begin(), links.end()), links.end());
  std::vector<TopoDS_Edge> edges;
  for (int link : links) {
    const FaceGraph::Link& at = graph.Links()[link];
    if (at.second < 0 || !OnSameSurface(graph.Face(at.first), graph.Face(at.second))) edges.push_back(at.edge);
  }
  return edges;
}

Mark Moved(const Mark& mark, const gp_Trsf& motion) {
  return {mark.point.Transformed(motion), mark.towards.Transformed(motion), mark.length, mark.radius};
}

bool Covers(const Marks& marks, const gp_Trsf& motion, const MarkMap& onto) {
  return std::all_of(marks.begin(), marks.end(), [&](const Mark& mark) { return onto.Has(Moved(mark, motion)); });
}

// ---- Patterns

struct Instance {
  int feature;
  Marks marks;
  gp_Pnt centre;
  double length = 0, spread = 0;
};

Instance InstanceOf(const FaceGraph& graph, const std::vector<FormFeature>& features, int feature) {
  Instance instance{feature, MarksOf(OutlineOf(graph, features[feature].faces)), {}, 0, 0};
  gp_XYZ sum;
  for (const Mark& mark : instance.marks) {
    sum += mark.length * mark.point.XYZ();
    instance.length += mark.length;
  }
  instance.centre = gp_Pnt(sum / instance.length);
  for (const Mark& mark : instance.marks) instance.spread += mark.length * mark.point.Distance(instance.centre);
  return instance;
}

bool LooksAlike(const Instance& a, const Instance& b, const std::vector<FormFeature>& features) {
  const FormFeature &one = features[a.feature], &other = features[b.feature];
  const auto onOther = [&](const TopoDS_Face& face) {
    const auto same = [&](const TopoDS_Face& mouth) { return mouth.IsSame(face) || OnSameSurface(mouth, face); };
    return std::any_of(other.bases.begin(), other.bases.end(), same) ||
           std::any_of(other.exits.begin(), other.exits.end(), same);
  };
  return one.kind == other.kind && a.marks.size() == b.marks.size() &&
         std::abs(a.length - b.length) <= Near * a.marks.size() &&
         std::abs(a.spread - b.spread) <= Near * (1 + a.length) &&
         std::all_of(one.bases.begin(), one.bases.end(), onOther) &&
         std::all_of(one.exits.begin(), one.exits.end(), onOther);
}

gp_Trsf Shift(const gp_Pnt& from, const gp_Pnt& to) {
  gp_Trsf motion;
  motion.SetTranslation(from, to);
  return motion;
}

using Team = std::vector<const Instance*>;

bool Same(double a, double b) {
  return std::abs(a - b) <= Near;
}

// A row is a grid of one line. Every place between the corners must be taken.
bool MakeGrid(const Team& team, Pattern& pattern) {
  gp_XYZ sum;
  for (const Instance* one : team) sum += one->centre.XYZ();
  const gp_Pnt middle(sum / static_cast<double>(team.size()));
  // The farthest from the middle is a corner; of several the first one in space, so that equal bodies answer alike.
  const auto corner = *std::max_element(team.begin(), team.end(), [&](const Instance* a, const Instance* b) {
    const double one = a->centre.Distance(middle), other = b->centre.Distance(middle);
    if (!Same(one, other)) return one < other;
    return a->centre.X() + 1.01 * a->centre.Y() + 1.02 * a->centre.Z() >
           b->centre.X() + 1.01 * b->centre.Y() + 1.02 * b->centre.Z();
  });
  gp_Vec steps[2];
  for (int i : {0, 1}) {
    double least = 1e100;
    for (const Instance* one : team) {
      const gp_Vec step(corner->centre, one->centre);
      const bool free = one != corner && (i == 0 || step.Crossed(steps[0]).Magnitude() > Near * steps[0].Magnitude());
      if (free && step.Magnitude() < least - Near) least = step.Magnitude(), steps[i] = step;
    }
  }
  struct Place {
    long row, column;
    const Instance* instance;
  };
  std::vector<Place> places;
  const gp_Vec normal = steps[0].Crossed(steps[1]);
  const bool line = steps[1].Magnitude() < Near;
  long rows = 0, columns = 0;
  for (const Instance* one : team) {
    const gp_Vec from(corner->centre, one->centre);
    const double column = line ? from * steps[0] / steps[0].SquareMagnitude()
                               : from.Crossed(steps[1]) * normal / normal.SquareMagnitude();
    const double row = line ? 0 : steps[0].Crossed(from) * normal / normal.SquareMagnitude();
    const Place place{std::lround(row), std::lround(column), one};
    const gp_Vec expected = steps[0] * static_cast<double>(place.column) + steps[1] * static_cast<double>(place.row);
    if ((from - expected).Magnitude() > Near || place.row < 0 || place.column < 0) return false;
    rows = std::max(rows, place.row + 1), columns = std::max(columns, place.column + 1);
    places.push_back(place);
  }
  if (static_cast<size_t>(rows * columns) != team.size()) return false;
  std::sort(places.begin(), places.end(),
            [](const Place& a, const Place& b) { return std::pair(a.row, a.column) < std::pair(b.row, b.column); });
  pattern.kind = line ? PatternKind::Row : PatternKind::Grid;
  pattern.counts[0] = static_cast<int>(columns), pattern.counts[1] = static_cast<int>(rows);
  pattern.steps[0] = steps[0], pattern.steps[1] = steps[1];
  for (const Place& place : places) {
    pattern.members.push_back(place.instance->feature);
    pattern.places.push_back(Shift(corner->centre, place.instance->centre));
  }
  return true;
}

// Equal angles about an axis; the instances are turned with it, or shifted where that looks the same.
bool MakeRing(const Team& team, Pattern& pattern) {
  if (team.size() < 3) return false;
  const gp_Vec a(team[0]->centre, team[1]->centre), b(team[0]->centre, team[2]->centre), normal = a.Crossed(b);
  if (normal.Magnitude() < Near * a.Magnitude()) return false;
  const gp_Vec offset = (a.SquareMagnitude() * b.Crossed(normal) + b.SquareMagnitude() * normal.Crossed(a)) /
                        (2 * normal.SquareMagnitude());
  const gp_Ax2 frame(team[0]->centre.Translated(offset), gp_Dir(normal), gp_Dir(-offset));
  std::vector<std::pair<double, const Instance*>> places;
  for (const Instance* one : team) {
    const gp_Vec from(frame.Location(), one->centre);
    if (!Same(from.Magnitude(), offset.Magnitude()) || !Same(from * gp_Vec(frame.Direction()), 0)) return false;
    const double angle = std::atan2(from * gp_Vec(frame.YDirection()), from * gp_Vec(frame.XDirection()));
    places.emplace_back(angle < -1e-6 ? angle + 2 * Pi : angle, one);
  }
  std::sort(places.begin(), places.end(), [](auto& x, auto& y) { return x.first < y.first; });
  // Begin behind the widest gap.
  size_t begin = 0;
  double widest = 0;
  for (size_t i = 0; i < places.size(); ++i) {
    const double gap = i ? places[i].first - places[i - 1].first : places[0].first + 2 * Pi - places.back().first;
    if (gap > widest + 1e-6) widest = gap, begin = i;
  }
  std::rotate(places.begin(), places.begin() + static_cast<long>(begin), places.end());
  const Instance& first = *places[0].second;
  const auto angleOf = [&](size_t i) { return std::fmod(places[i].first - places[0].first + 2 * Pi, 2 * Pi); };
  pattern.angle = angleOf(1);
  for (size_t i = 0; i < places.size(); ++i) {
    if (std::abs(angleOf(i) - static_cast<double>(i) * pattern.angle) * offset.Magnitude() > Near) return false;
    gp_Trsf turn;
    turn.SetRotation(frame.Axis(), angleOf(i));
    if (!Covers(first.marks, turn, MarkMap(places[i].second->marks))) return false;
    pattern.members.push_back(places[i].second->feature);
    pattern.places.push_back(turn);
  }
  pattern.kind = PatternKind::Ring;
  pattern.counts[0] = static_cast<int>(places.size());
  pattern.axis = frame.Axis();
  return true;
}

// Whether what a feature stands on is round about an axis, as a flange is.
bool StandsAround(const FormFeature& feature, const gp_Ax1& axis) {
  for (const TopoDS_Face& base : feature.bases)
    for (TopExp_Explorer edge(base, TopAbs_EDGE); edge.More(); edge.Next()) {
      const CurveForm form = FormOf(TopoDS::Edge(edge.Current()));
      if (form.kind == CurveKind::Circle && gp_Lin(axis).Distance(form.frame.Location()) <= Near &&
          axis.Direction().IsParallel(form.frame.Direction(), SmoothAngle))
        return true;
    }
  return false;
}

// Four in a square may be either: a ring when they stand on something round.
void MakePatterns(Team team, const std::vector<FormFeature>& features, std::vector<Pattern>& patterns) {
  if (Pattern ring; MakeRing(team, ring) && (team.size() != 4 || StandsAround(features[team[0]->feature], ring.axis))) {
    patterns.push_back(std::move(ring));
    return;
  }
  while (team.size() > 1) {
    Team shifted, others;
    for (const Instance* one : team) {
      const bool fits = Covers(team[0]->marks, Shift(team[0]->centre, one->centre), MarkMap(one->marks));
      (fits ? shifted : others).push_back(one);
    }
    Pattern grid, ring;
    if (shifted.size() > 1 && MakeGrid(shifted, grid)) {
      patterns.push_back(std::move(grid));
    } else if (MakeRing(shifted, ring)) {
      patterns.push_back(std::move(ring));
    } else if (shifted.size() > 1) {
      Pattern& loose = patterns.emplace_back();
      loose.counts[0] = static_cast<int>(shifted.size());
      for (const Instance* one : shifted) {
        loose.members.push_back(one->feature);
        loose.places.push_back(Shift(shifted[0]->centre, one->centre));
      }
    }
    team = std::move(others);
  }
}

// ---- Symmetry

// Faces that go on on one surface, by their area.
Marks PatchesOf(const FaceGraph& graph) {
  Groups groups(graph.NbFaces());
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && OnSameSurface(graph.Face(link.first), graph.Face(link.second)))
      groups.Join(link.first, link.second);
  Marks marks;
  for (const std::vector<int>& patch : groups.Members()) {
    gp_XYZ sum;
    double area = 0;
    for (int face : patch) {
      const Measure measure = MeasureArea(graph.Face(face));
      sum += measure.amount * measure.centre.XYZ();
      area += measure.amount;
    }
    marks.push_back({gp_Pnt(sum / area), {}, area, 0});
  }
  return marks;
}

constexpr double Beside = 5 * Near;  // borders lie less exactly than surfaces

// A skin with places all over it. Faces are looked at when they are asked for: most planes are none after a few.
class Skin {
 public:
  explicit Skin(const FaceGraph& graph) : _Graph(graph), _Parts(graph.NbFaces()) {
    for (int i = 0; i < graph.NbFaces(); ++i) {
      BRepBndLib::Add(graph.Face(i), _Boxes.emplace_back(), false);
      _Boxes.back().Enlarge(Near);
    }
  }
  bool IsKeptBy(const gp_Trsf& motion) {
    for (int i = 0; i < _Graph.NbFaces(); ++i)
      for (const gp_Pnt& place : PartOf(i).places)
        if (!Has(place.Transformed(motion))) return false;
    return true;
  }

 private:
  // Flat faces know their borders in space only; a copy keeps what would be projected for every place anew.
  static TopoDS_Face WithFlatBorders(const TopoDS_Face& face) {
    if (BRepAdaptor_Surface(face, false).GetType() != GeomAbs_Plane) return face;
    const TopoDS_Face copy = TopoDS::Face(BRepBuilderAPI_Copy(face, false).Shape());
    for (TopExp_Explorer edge(copy, TopAbs_EDGE); edge.More(); edge.Next())
      BRepLib::BuildPCurveForEdgeOnPlane(TopoDS::Edge(edge.Current()), copy);
    return copy;
  }
  struct Part {
    explicit Part(const TopoDS_Face& whole) : face(WithFlatBorders(whole)), borders(face, 1e-9) {}
    bool IsInside(const gp_Pnt2d& at) const { return borders.Perform(at) == TopAbs_IN; }
    TopoDS_Face face;
    BRepTopAdaptor_FClass2d borders;  // made once: most places lie well inside
    std::vector<gp_Pnt> places;
  };

  const Part& PartOf(int i) {
    if (_Parts[i]) return *_Parts[i];
    const TopoDS_Face& face = _Graph.Face(i);
    Part& part = *(_Parts[i] = std::make_unique<Part>(face));
    const gp_Pnt2d inner = InnerParameter(face);
    part.places.push_back(PointAt(face, inner));
    for (int link : _Graph.LinksOf(i)) {
      const TopoDS_Edge edge = _Graph.EdgeOn(link, i);
      const gp_Pnt2d border = ParameterOn(face, edge, ParameterAt(edge, 0.4));
      const gp_Pnt2d between((inner.XY() + border.XY()) / 2);
      part.places.push_back(PointAt(face, border));
      if (part.IsInside(between)) part.places.push_back(PointAt(face, between));
    }
    return part;
  }
  bool Has(const gp_Pnt& point) {
    for (int i = 0; i < _Graph.NbFaces(); ++i) {
      if (_Boxes[i].IsOut(point)) continue;
      const Part& part = PartOf(i);
      const SurfaceFoot foot = ProjectOnSurface(part.face, point);
      if (foot.distance <= Near &&
          (part.IsInside(foot.parameter) || LocateInFace(part.face, foot.parameter, Beside) <= 0))
        return true;
    }
    return false;
  }

  const FaceGraph& _Graph;
  std::vector<Bnd_Box> _Boxes;
  std::vector<std::unique_ptr<Part>> _Parts;
};

gp_Trsf MirrorAt(const gp_Pln& plane) {
  gp_Trsf mirror;
  mirror.SetMirror(plane.Position().Ax2());
  return mirror;
}

// The smallest set of marks that a mirror about `axis` (or, without one, through the centre) could only swap among
// themselves.
Marks RarestMarks(const Marks& marks, const gp_Pnt& centre, const std::optional<gp_Dir>& axis,
                  const std::optional<gp_Pnt>& fixed) {
  std::map<std::array<long long, 5>, Marks> classes;
  const auto round = [](double value) { return std::llround(value / (4 * Near) + 0.3); };
  for (const Mark& mark : marks) {
    const gp_Vec from(centre, mark.point);
    const double height = axis ? from * gp_Vec(*axis) : 0;
    const double distance = axis ? from.Crossed(gp_Vec(*axis)).Magnitude() : from.Magnitude();
    if (distance <= Near) continue;
    const double toFixed = fixed ? mark.point.Distance(*fixed) : 0;
    if (fixed && gp_Vec(centre, *fixed).Crossed(from).Magnitude() <= Near * from.Magnitude()) continue;
    classes[{round(height), round(distance), round(mark.length), round(mark.radius), round(toFixed)}].push_back(mark);
  }
  const auto rarest = std::min_element(classes.begin(), classes.end(),
                                       [](auto& a, auto& b) { return a.second.size() < b.second.size(); });
  return rarest == classes.end() ? Marks() : rarest->second;
}

// Main axes are as exact as the integrals behind them; corners that are images of each other tell better.
gp_Pln Adjusted(const gp_Pln& plane, const std::vector<gp_Pnt>& corners) {
  const gp_Trsf mirror = MirrorAt(plane);
  gp_XYZ across, middles;
  int pairs = 0;
  for (const gp_Pnt& corner : corners) {
    const double side = gp_Vec(plane.Location(), corner) * gp_Vec(plane.Axis().Direction());
    if (side <= Beside) continue;
    const gp_Pnt there = corner.Transformed(mirror);
    const auto image = std::min_element(corners.begin(), corners.end(), [&](const gp_Pnt& a, const gp_Pnt& b) {
      return a.SquareDistance(there) < b.SquareDistance(there);
    });
    if (image->Distance(there) > Beside) continue;
    across += corner.XYZ() - image->XYZ();
    middles += (corner.XYZ() + image->XYZ()) / 2;
    ++pairs;
  }
  return pairs ? gp_Pln(gp_Pnt(middles / pairs), gp_Dir(across)) : plane;
}

}  // namespace

std::vector<Pattern> RecognisePatterns(const FaceGraph& graph, const std::vector<FormFeature>& features) {
  std::vector<Instance> instances;
  for (int feature = 0; feature < static_cast<int>(features.size()); ++feature)
    instances.push_back(InstanceOf(graph, features, feature));
  std::vector<Team> teams;
  for (const Instance& instance : instances) {
    const auto team = std::find_if(teams.begin(), teams.end(),
                                   [&](const Team& one) { return LooksAlike(*one[0], instance, features); });
    if (team == teams.end())
      teams.push_back({&instance});
    else
      team->push_back(&instance);
  }
  std::vector<Pattern> patterns;
  for (const Team& team : teams)
    if (team.size() > 1) MakePatterns(team, features, patterns);
  return patterns;
}

std::vector<gp_Pln> SymmetryPlanes(const TopoDS_Shape& body) {
  const FaceGraph graph(body);
  Skin skin(graph);
  const Measure measure = TopExp_Explorer(body, TopAbs_SOLID).More() ? MeasureVolume(body) : MeasureArea(body);
  const gp_Pnt& centre = measure.centre;

  std::vector<gp_Pnt> corners;
  TopTools_IndexedMapOfShape vertices;
  TopExp::MapShapes(body, TopAbs_VERTEX, vertices);
  for (int i = 1; i <= vertices.Extent(); ++i) corners.push_back(BRep_Tool::Pnt(TopoDS::Vertex(vertices(i))));

  std::vector<gp_Pln> planes;
  const auto consider = [&](const gp_Vec& normal) {
    if (normal.Magnitude() < 1e-6) return;
    const gp_Pln plane = Adjusted(gp_Pln(centre, gp_Dir(normal)), corners);
    const bool known = std::any_of(planes.begin(), planes.end(), [&](const gp_Pln& other) {
      return other.Axis().Direction().IsParallel(plane.Axis().Direction(), SmoothAngle);
    });
    if (!known && skin.IsKeptBy(MirrorAt(plane))) planes.push_back(plane);
  };
  // A mirror plane stands across a main axis of inertia. Where two moments are equal, many directions are main axes.
  Eigen::Matrix3d inertia;
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) inertia(i, j) = measure.inertia(i + 1, j + 1);
  const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> solver(inertia);
  const Eigen::Vector3d moments = solver.eigenvalues();
  const auto axisOf = [&](int i) {
    const Eigen::Vector3d axis = solver.eigenvectors().col(i);
    return gp_Dir(axis.x(), axis.y(), axis.z());
  };
  const bool low = moments(1) - moments(0) < 1e-4 * moments(2), high = moments(2) - moments(1) < 1e-4 * moments(2);
  const Marks marks = low || high ? PatchesOf(graph) : Marks();
  const auto swapsOf = [&](const Marks& among) {
    for (const Mark& mark : among) consider(gp_Vec(among[0].point, mark.point));
  };
  if (low && high) {
    const Marks first = RarestMarks(marks, centre, {}, {});
    swapsOf(first);
    if (!first.empty()) {  // planes that keep the first mark where it is
      const Marks second = RarestMarks(marks, centre, {}, first[0].point);
      swapsOf(second);
      if (!second.empty()) consider(gp_Vec(centre, first[0].point).Crossed(gp_Vec(centre, second[0].point)));
    }
  } else if (low || high) {
    const gp_Dir axis = axisOf(low ? 2 : 0);
    const Marks among = RarestMarks(marks, centre, axis, {});
    swapsOf(among);
    if (!among.empty()) consider(gp_Vec(axis).Crossed(gp_Vec(centre, among[0].point)));
  }
  for (int i = 0; i < 3; ++i) consider(gp_Vec(axisOf(i)));
  return planes;
}

}  // namespace kernel
