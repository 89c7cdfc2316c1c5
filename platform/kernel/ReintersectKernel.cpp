#include "ReintersectKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <ElCLib.hxx>
#include <Eigen/Dense>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <IntAna_QuadQuadGeo.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <map>

#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

namespace {

constexpr double SAME_PLACE = 1e-9;  // what moves less has not moved

// A shape with its place, as the kernel stores the surface of a face.
struct Support {
  Handle(Geom_Surface) surface;
  TopLoc_Location location;
  bool operator==(const Support& other) const { return surface == other.surface && location == other.location; }
};

// What happens to one face.
struct Change {
  Support support;                  // the new one
  std::function<gp_Pnt(const gp_Pnt&)> carry;  // where a point of the old face goes, roughly
  bool sameParameters = true;       // a point keeps its surface parameters
  int motion = 0;                   // faces with the same number move as one rigid piece; 0: on its own
};

// How a round face runs after its neighbours: it shifts, and where that is not enough a torus gets wider and a strip
// thicker, along its outward normal.
struct Drift {
  gp_Vec shift;
  double widening = 0, growth = 0;
};

struct Followable {
  bool grow, planes;
};

class Reintersection {
 public:
  explicit Reintersection(const TopoDS_Shape& solid) : _Solid(solid), _Graph(solid) {}

  int FaceOf(const TopoDS_Face& face) const {
    const int found = _Graph.FindFace(face);
    if (found < 0) throw KernelFailure("The face does not belong to the solid.", {face});
    return found;
  }
  const FaceGraph& Graph() const { return _Graph; }
  void Set(int face, Change change) { _Changes[face] = std::move(change); }
  KernelResult Build();

 private:
  struct Corner {
    TopoDS_Vertex old;
    gp_Pnt point;
    TopoDS_Vertex next;
  };

  const Change* ChangeOf(int face) const {
    const auto found = _Changes.find(face);
    return found == _Changes.end() ? nullptr : &found->second;
  }
  const Support& SupportOf(int face);
  const Sheet& SheetOf(int face);
  gp_Pnt2d OldParameter(int link, int face, double fraction) const;
  void LetSmoothNeighboursFollow();
  bool FindDrifts(const Followable& may, std::map<int, Drift>& drifts);
  bool IsSmooth(int link);
  gp_Pnt2d HintFor(int link, int face, double fraction);
  const CurvePiece& OldCurve(int link);
  const CurvePiece& GuideOf(int link);
  gp_Pnt Meet(const gp_Pnt& from, const std::vector<std::pair<int, gp_Pnt2d>>& faces, const std::vector<int>& guides);
  void PlaceCorner(const TopoDS_Vertex& vertex);
  CurvePiece NewCurve(int link, const gp_Pnt& from, const gp_Pnt& to);
  void MakeEdge(int link);
  void MakeDegenerateEdge(const TopoDS_Edge& edge, int face);
  TopoDS_Face MakeFace(int face);
  TopoDS_Shape Substitute(const TopoDS_Shape& shape) const;

  TopoDS_Shape _Solid;
  FaceGraph _Graph;
  std::map<int, Change> _Changes;
  std::map<int, Support> _Supports;
  std::map<int, Sheet> _Sheets;
  std::map<int, bool> _Smooth;
  std::map<int, CurvePiece> _OldCurves, _Guides;
  NCollection_DataMap<TopoDS_Shape, Corner, TopTools_ShapeMapHasher> _Corners;
  TopTools_DataMapOfShapeShape _Next;  // faces and edges
};

const Support& Reintersection::SupportOf(int face) {
  if (const Change* change = ChangeOf(face)) return change->support;
  const auto [found, isNew] = _Supports.try_emplace(face);
  if (isNew) found->second.surface = BRep_Tool::Surface(_Graph.Face(face), found->second.location);
  return found->second;
}

Handle(Geom_Surface) InPlace(const Support& support) {
  if (support.location.IsIdentity()) return support.surface;
  return Handle(Geom_Surface)::DownCast(support.surface->Transformed(support.location.Transformation()));
}

const Sheet& Reintersection::SheetOf(int face) {
  const auto found = _Sheets.find(face);
  return found != _Sheets.end() ? found->second : _Sheets.emplace(face, Sheet(InPlace(SupportOf(face)))).first->second;
}

bool Reintersection::IsSmooth(int link) {
  const auto [found, isNew] = _Smooth.try_emplace(link);
  if (isNew) found->second = KindOfEdge(_Graph, link) == EdgeKind::Smooth;
  return found->second;
}

const CurvePiece& Reintersection::OldCurve(int link) {
  const auto [found, isNew] = _OldCurves.try_emplace(link);
  CurvePiece& piece = found->second;
  if (isNew) piece.curve = BRep_Tool::Curve(_Graph.Links()[link].edge, piece.first, piece.last);
  if (piece.curve.IsNull()) throw KernelFailure("An edge has no curve.", {_Graph.Links()[link].edge});
  return piece;
}

gp_Pnt2d Reintersection::OldParameter(int link, int face, double fraction) const {
  const FaceGraph::Link& at = _Graph.Links()[link];
  double first = 0, last = 0;
  const TopAbs_Orientation along = at.edge.Orientation();
  const TopoDS_Edge edge = TopoDS::Edge(at.edge.Oriented(face == at.first ? along : TopAbs::Reverse(along)));
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, _Graph.Face(face), first, last);
  if (image.IsNull()) throw KernelFailure("An edge has no image on its face.", {edge});
  return image->Value(first + fraction * (last - first));
}

// Surface parameters near a point of an edge on one of its faces.
gp_Pnt2d Reintersection::HintFor(int link, int face, double fraction) {
  const Sheet& sheet = SheetOf(face);
  if (sheet.Type() == GeomAbs_Plane) return {};
  const Change* change = ChangeOf(face);
  if (change && !change->sameParameters) {
    const TopoDS_Face& old = _Graph.Face(face);
    return sheet.FootOf(change->carry(PointAt(old, InnerParameter(old))), {}).parameter;
  }
  return OldParameter(link, face, fraction);
}

// The point nearest to `from` on all the faces' new surfaces and on the guides.
gp_Pnt Reintersection::Meet(const gp_Pnt& from, const std::vector<std::pair<int, gp_Pnt2d>>& faces,
                            const std::vector<int>& guides) {
  gp_Pnt at = from;
  std::vector<gp_Pnt2d> hints;
  for (const auto& face : faces) hints.push_back(face.second);
  for (int step = 0; step < 50; step++) {
    const int rows = int(faces.size() + 2 * guides.size());
    Eigen::MatrixX3d directions(rows, 3);
    Eigen::VectorXd distances(rows);
    int row = 0;
    const auto demand = [&](const gp_Dir& direction, double distance) {
      directions.row(row) << direction.X(), direction.Y(), direction.Z();
      distances(row++) = distance;
    };
    for (size_t i = 0; i < faces.size(); i++) {
      const Sheet::Foot foot = SheetOf(faces[i].first).FootOf(at, hints[i]);
      hints[i] = foot.parameter;
      demand(foot.normal, -foot.distance);
    }
    for (int link : guides) {
      const CurvePiece& guide = GuideOf(link);
      double parameter = guide.first;
      if (auto line = Handle(Geom_Line)::DownCast(guide.curve)) {
        parameter = ElCLib::Parameter(line->Lin(), at);
      } else {
        GeomAPI_ProjectPointOnCurve foot(at, guide.curve);
        if (foot.NbPoints()) parameter = foot.LowerDistanceParameter();
        else if (at.Distance(guide.curve->Value(guide.last)) < at.Distance(guide.curve->Value(guide.first)))
          parameter = guide.last;
      }
      gp_Pnt on;
      gp_Vec tangent;
      guide.curve->D1(parameter, on, tangent);
      const gp_Ax2 across(on, tangent);
      demand(across.XDirection(), gp_Vec(at, on).Dot(across.XDirection()));
      demand(across.YDirection(), gp_Vec(at, on).Dot(across.YDirection()));
    }
    Eigen::JacobiSVD<Eigen::MatrixXd> solver(directions, Eigen::ComputeThinU | Eigen::ComputeThinV);
    solver.setThreshold(1e-4);
    const Eigen::Vector3d move = solver.solve(distances);
    at.Translate(gp_Vec(move.x(), move.y(), move.z()));
    if (move.norm() > 1e-10) continue;
    if (distances.cwiseAbs().maxCoeff() > 1e-6) break;
    return at;
  }
  throw KernelFailure("The faces no longer meet in one point.");
}

gp_Vec AwayFrom(const gp_Ax1& axis, const gp_Pnt& point) {
  const gp_Vec to(axis.Location(), point), along(axis.Direction());
  const gp_Vec away = to - along * to.Dot(along);
  return away.Magnitude() > 1e-12 ? away.Normalized() : gp_Vec();
}

// A copy of the surface, each point moved along its normal; points keep their parameters.
Handle(Geom_Surface) Grown(const Handle(Geom_Surface) & old, double growth) {
  const Handle(Geom_Surface) surface = Handle(Geom_Surface)::DownCast(old->Copy());
  if (growth == 0) return surface;
  const auto positive = [](double radius) {
    if (radius < 1e-6) throw KernelFailure("A round face would shrink to nothing.");
    return radius;
  };
  const auto elementary = Handle(Geom_ElementarySurface)::DownCast(surface);
  if (elementary.IsNull()) return new Geom_OffsetSurface(surface, growth);
  const double outwards = elementary->Position().Direct() ? growth : -growth;
  if (auto plane = Handle(Geom_Plane)::DownCast(surface)) {
    plane->Translate(gp_Vec(plane->Axis().Direction()) * outwards);
  } else if (auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface)) {
    cylinder->SetRadius(positive(cylinder->Radius() + outwards));
  } else if (auto cone = Handle(Geom_ConicalSurface)::DownCast(surface)) {
    cone->Translate(gp_Vec(cone->Axis().Direction()) * (-outwards * std::sin(cone->SemiAngle())));
    const double radius = cone->RefRadius() + outwards * std::cos(cone->SemiAngle());
    if (radius < 0) throw KernelFailure("A round face would shrink to nothing.");
    cone->SetRadius(radius);
  } else if (auto sphere = Handle(Geom_SphericalSurface)::DownCast(surface)) {
    sphere->SetRadius(positive(sphere->Radius() + outwards));
  } else if (auto torus = Handle(Geom_ToroidalSurface)::DownCast(surface)) {
    torus->SetMinorRadius(positive(torus->MinorRadius() + outwards));
  }
  return surface;
}

// The curve on which a smooth edge lies afterwards; it cannot be found by intersection.
const CurvePiece& Reintersection::GuideOf(int link) {
  const FaceGraph::Link& edge = _Graph.Links()[link];
  const Change *first = ChangeOf(edge.first), *second = ChangeOf(edge.second);
  if (!first && !second) return OldCurve(link);
  const auto [found, isNew] = _Guides.try_emplace(link);
  if (!isNew) return found->second;
  const CurvePiece old = OldCurve(link);
  for (const Change* change : {first, second}) {
    const auto at = [&](double fraction) {
      const gp_Pnt point = old.curve->Value(old.first + fraction * (old.last - old.first));
      return change ? change->carry(point) : point;
    };
    bool onBoth = true;
    for (double fraction : {0., 0.25, 0.5, 0.75, 1.})
      for (int face : {edge.first, edge.second})
        onBoth = onBoth && std::abs(SheetOf(face).FootOf(at(fraction), HintFor(link, face, fraction)).distance) < 1e-6;
    if (onBoth) return found->second = CurveThrough(at);
  }
  throw KernelFailure("A smooth neighbour cannot follow the face.", {_Graph.Face(edge.first), _Graph.Face(edge.second)});
}

// Solves for the drifts that keep all smooth edges around the followers smooth. `drifts` holds them at the end; false when
// there are none.
bool Reintersection::FindDrifts(const Followable& may, std::map<int, Drift>& drifts) {
  constexpr int MOST = 150;
  constexpr double FITS = 1e-7;
  struct Sample {
    int link, face, other;
    gp_Pnt point;
    gp_Dir normal;
  };
  const auto canFollow = [&](int face) {
    return !ChangeOf(face) && (may.planes || BRepAdaptor_Surface(_Graph.Face(face), false).GetType() != GeomAbs_Plane);
  };
  const auto pull = [&](int face, const Sample& at) {
    const Change* change = ChangeOf(face);
    return change ? gp_Vec(at.point, change->carry(at.point)).Dot(at.normal) : 0.;
  };
  std::vector<int> followers;
  std::vector<Sample> samples;
  const auto add = [&](int face) {
    if (std::find(followers.begin(), followers.end(), face) != followers.end()) return;
    followers.push_back(face);
    for (int link : _Graph.LinksOf(face)) {
      if (!IsSmooth(link)) continue;
      const CurvePiece& curve = OldCurve(link);
      for (double fraction : {0., 0.3, 0.5, 0.8, 1.})
        samples.push_back({link, face, _Graph.Across(link, face), curve.curve->Value(curve.first + fraction * (curve.last - curve.first)),
                           OutwardNormal(_Graph.Face(face), OldParameter(link, face, fraction))});
    }
  };

  for (const auto& [face, change] : _Changes)
    for (int link : _Graph.LinksOf(face)) {
      const int other = _Graph.Across(link, face);
      if (ChangeOf(other) || !IsSmooth(link)) continue;
      for (double fraction : {0., 0.5, 1.}) {
        const CurvePiece& curve = OldCurve(link);
        const gp_Pnt point = curve.curve->Value(curve.first + fraction * (curve.last - curve.first));
        const gp_Dir normal = OutwardNormal(_Graph.Face(face), OldParameter(link, face, fraction));
        if (std::abs(gp_Vec(point, change.carry(point)).Dot(normal)) < FITS) continue;
        if (!canFollow(other)) return false;
        add(other);
        break;
      }
    }

  while (!followers.empty() && followers.size() < MOST) {
    std::map<int, int> column;
    for (int face : followers) column.emplace(face, int(5 * column.size()));
    Eigen::MatrixXd matrix = Eigen::MatrixXd::Zero(samples.size(), 5 * followers.size());
    Eigen::VectorXd pulls(samples.size());
    for (size_t row = 0; row < samples.size(); row++) {
      const Sample& at = samples[row];
      pulls(row) = pull(at.other, at);
      for (int face : {at.face, at.other}) {
        const auto own = column.find(face);
        if (own == column.end()) continue;
        const double sign = face == at.face ? 1 : -1;
        for (int k = 0; k < 3; k++) matrix(row, own->second + k) += sign * at.normal.Coord(k + 1);
        const BRepAdaptor_Surface surface(_Graph.Face(face), false);
        if (surface.GetType() == GeomAbs_Torus)
          matrix(row, own->second + 3) += sign * AwayFrom(surface.Torus().Axis(), at.point).Dot(at.normal);
        if (may.grow && surface.GetType() != GeomAbs_Plane) matrix(row, own->second + 4) += sign;
      }
    }
    const Eigen::VectorXd solution = matrix.completeOrthogonalDecomposition().solve(pulls);
    const Eigen::VectorXd misfit = matrix * solution - pulls;
    bool fits = true;
    const size_t known = followers.size(), rows = samples.size();
    for (size_t row = 0; row < rows; row++) {
      if (std::abs(misfit(row)) < FITS) continue;
      fits = false;
      if (!column.contains(samples[row].other) && canFollow(samples[row].other)) add(samples[row].other);
    }
    if (fits) {
      for (const auto& [face, at] : column)
        drifts[face] = {gp_Vec(solution(at), solution(at + 1), solution(at + 2)), solution(at + 3), solution(at + 4)};
      return true;
    }
    if (followers.size() == known) return false;
  }
  return followers.empty();
}

void Reintersection::LetSmoothNeighboursFollow() {
  std::map<int, Drift> drifts;
  if (!FindDrifts({false, false}, drifts) && !FindDrifts({true, false}, drifts) && !FindDrifts({true, true}, drifts)) return;
  for (const auto& [face, drift] : drifts) {
    const Sheet sheet = SheetOf(face);
    const double growth = _Graph.Face(face).Orientation() == TopAbs_REVERSED ? -drift.growth : drift.growth;
    Handle(Geom_Surface) surface = Grown(sheet.Surface(), std::abs(growth) < 1e-9 ? 0 : growth);
    const auto torus = Handle(Geom_ToroidalSurface)::DownCast(surface);
    const double widening = std::abs(drift.widening) < 1e-9 ? 0 : drift.widening;
    if (widening) torus->SetMajorRadius(torus->MajorRadius() + widening);
    surface->Translate(drift.shift);
    const auto carry = [=](const gp_Pnt& point) {
      gp_Vec move = drift.shift;
      if (widening) move += AwayFrom(torus->Axis(), point.Translated(drift.shift)) * widening;
      if (growth) move += gp_Vec(sheet.FootOf(point, {}).normal) * growth;
      return point.Translated(move);
    };
    _Sheets.erase(face);
    Set(face, {{surface, {}}, carry, true, 0});
  }
}

void Reintersection::PlaceCorner(const TopoDS_Vertex& vertex) {
  if (_Corners.IsBound(vertex)) return;
  Corner corner{vertex, BRep_Tool::Pnt(vertex), vertex};
  std::vector<std::pair<int, gp_Pnt2d>> faces;
  std::vector<int> guides;
  int motion = -1;
  const Change* moved = nullptr;
  for (int link : _Graph.LinksAt(vertex)) {
    const FaceGraph::Link& edge = _Graph.Links()[link];
    if (edge.second < 0 || edge.crowded) throw KernelFailure("The solid is not closed here.", {edge.edge});
    if (IsSmooth(link)) guides.push_back(link);
    const bool atStart = TopExp::FirstVertex(edge.edge).IsSame(vertex);
    for (int face : {edge.first, edge.second}) {
      const Change* change = ChangeOf(face);
      const int own = change ? change->motion : 0;
      motion = motion < 0 || motion == own ? own : 0;
      if (change) moved = change;
      const auto known = [&](const auto& other) { return other.first == face || SupportOf(other.first) == SupportOf(face); };
      if (std::none_of(faces.begin(), faces.end(), known)) faces.emplace_back(face, HintFor(link, face, atStart ? 0 : 1));
    }
  }
  corner.point = motion > 0 ? moved->carry(corner.point) : Meet(corner.point, faces, guides);
  if (corner.point.Distance(BRep_Tool::Pnt(vertex)) > SAME_PLACE)
    BRep_Builder().MakeVertex(corner.next, corner.point, Precision::Confusion());
  _Corners.Bind(vertex, corner);
}

CurvePiece Reintersection::NewCurve(int link, const gp_Pnt& from, const gp_Pnt& to) {
  const FaceGraph::Link& edge = _Graph.Links()[link];
  const CurvePiece& old = OldCurve(link);
  const gp_Vec atStart(old.curve->Value(old.first), from), atEnd(old.curve->Value(old.last), to);
  const std::vector<int> guides = IsSmooth(link) ? std::vector<int>{link} : std::vector<int>();
  const auto at = [&](double fraction) {
    const gp_Pnt guess = old.curve->Value(old.first + fraction * (old.last - old.first))
                             .Translated(atStart * (1 - fraction) + atEnd * fraction);
    return Meet(guess, {{edge.first, HintFor(link, edge.first, fraction)}, {edge.second, HintFor(link, edge.second, fraction)}},
                guides);
  };
  const gp_Pnt over = at(0.5);
  const bool changed = ChangeOf(edge.first) || ChangeOf(edge.second);
  if (!changed)
    if (auto piece = PieceOf(old.curve, from, over, to)) return *piece;
  if (changed && IsSmooth(link))
    if (auto piece = PieceOf(GuideOf(link).curve, from, over, to)) return *piece;
  const Sheet *plane = &SheetOf(edge.first), *round = &SheetOf(edge.second);
  if (plane->Type() != GeomAbs_Plane) std::swap(plane, round);
  if (plane->Type() == GeomAbs_Plane && round->Type() == GeomAbs_Cylinder) {
    IntAna_QuadQuadGeo both(plane->Adaptor().Plane(), round->Adaptor().Cylinder(), 1e-9, 1e-9);
    if (both.IsDone() && both.TypeInter() == IntAna_Ellipse)
      if (auto piece = PieceOf(new Geom_Ellipse(both.Ellipse(1)), from, over, to)) return *piece;
  }
  return CurveThrough(at);
}

void Reintersection::MakeEdge(int link) {
  const FaceGraph::Link& old = _Graph.Links()[link];
  const TopoDS_Edge forward = TopoDS::Edge(old.edge.Oriented(TopAbs_FORWARD));
  const Corner &start = _Corners.Find(TopExp::FirstVertex(forward)), &end = _Corners.Find(TopExp::LastVertex(forward));
  if (start.point.Distance(end.point) < Precision::Confusion()) throw KernelFailure("An edge vanishes.", {old.edge});
  const CurvePiece piece = NewCurve(link, start.point, end.point);

  gp_Pnt point;
  gp_Vec before, after;
  OldCurve(link).curve->D1((OldCurve(link).first + OldCurve(link).last) / 2, point, before);
  piece.curve->D1((piece.first + piece.last) / 2, point, after);
  if (before.Dot(after) < 0) throw KernelFailure("An edge turns round.", {old.edge});

  BRep_Builder builder;
  TopoDS_Edge edge;
  builder.MakeEdge(edge, piece.curve, Precision::Confusion());
  builder.Add(edge, start.next.Oriented(TopAbs_FORWARD));
  builder.Add(edge, end.next.Oriented(TopAbs_REVERSED));
  builder.Range(edge, piece.first, piece.last);

  std::vector<std::pair<int, Handle(Geom2d_Curve)>> images;
  for (int face : {old.first, old.second})
    if (SheetOf(face).Type() != GeomAbs_Plane)
      images.emplace_back(face, ImageOn(SheetOf(face), piece, HintFor(link, face, 0.5)));
  if (images.size() == 2 && SupportOf(old.first) == SupportOf(old.second)) {
    // Both halves of a closed surface: the image depends on the direction in which the edge runs around its face.
    const bool firstForward = old.edge.Orientation() == _Graph.Face(old.first).Orientation();
    if (!firstForward) std::swap(images[0], images[1]);
    const Support& support = SupportOf(old.first);
    const double middle = (piece.first + piece.last) / 2;
    if (images[0].second->Value(middle).Distance(images[1].second->Value(middle)) < 1e-6)
      builder.UpdateEdge(edge, images[0].second, support.surface, support.location, Precision::Confusion());
    else
      builder.UpdateEdge(edge, images[0].second, images[1].second, support.surface, support.location, Precision::Confusion());
  } else {
    for (const auto& [face, image] : images)
      builder.UpdateEdge(edge, image, SupportOf(face).surface, SupportOf(face).location, Precision::Confusion());
  }
  _Next.Bind(old.edge, edge);
}

void Reintersection::MakeDegenerateEdge(const TopoDS_Edge& old, int face) {
  const TopoDS_Vertex vertex = TopExp::FirstVertex(old);
  const Corner* corner = _Corners.Seek(vertex);
  if (_Next.IsBound(old) || (!corner && !ChangeOf(face))) return;
  BRep_Builder builder;
  TopoDS_Edge edge;
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(old, _Graph.Face(face), first, last);
  builder.MakeEdge(edge);
  builder.Degenerated(edge, true);
  builder.UpdateEdge(edge, image, SupportOf(face).surface, SupportOf(face).location, Precision::Confusion());
  const TopoDS_Vertex at = corner ? corner->next : vertex;
  builder.Add(edge, at.Oriented(TopAbs_FORWARD));
  builder.Add(edge, at.Oriented(TopAbs_REVERSED));
  builder.Range(edge, first, last);
  _Next.Bind(old, edge);
}

TopoDS_Face Reintersection::MakeFace(int index) {
  const TopoDS_Face& old = _Graph.Face(index);
  const Support& support = SupportOf(index);
  BRep_Builder builder;
  TopoDS_Face face;
  builder.MakeFace(face, support.surface, support.location, Precision::Confusion());
  for (TopoDS_Iterator wires(old.Oriented(TopAbs_FORWARD)); wires.More(); wires.Next()) {
    if (wires.Value().ShapeType() != TopAbs_WIRE) continue;
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    bool changed = false;
    for (TopoDS_Iterator edge(wires.Value().Oriented(TopAbs_FORWARD)); edge.More(); edge.Next()) {
      const TopoDS_Shape* next = _Next.Seek(edge.Value());
      changed = changed || next;
      builder.Add(wire, next ? next->Oriented(edge.Value().Orientation()) : edge.Value());
    }
    wire.Closed(true);
    builder.Add(face, changed ? wire.Oriented(wires.Value().Orientation()) : wires.Value());
  }
  face.Orientation(old.Orientation());
  return face;
}

// The shape with its new faces; whatever holds none of them is shared.
TopoDS_Shape Reintersection::Substitute(const TopoDS_Shape& shape) const {
  if (shape.ShapeType() == TopAbs_FACE) {
    const TopoDS_Shape* next = _Next.Seek(shape);
    return next ? next->Oriented(shape.Orientation()) : shape;
  }
  BRep_Builder builder;
  TopoDS_Shape copy = shape.EmptyCopied();
  copy.Orientation(TopAbs_FORWARD);
  copy.Location(TopLoc_Location());
  bool changed = false;
  for (TopoDS_Iterator child(shape.Oriented(TopAbs_FORWARD)); child.More(); child.Next()) {
    const TopoDS_Shape next = Substitute(child.Value());
    changed = changed || !next.IsSame(child.Value());
    builder.Add(copy, next);
  }
  if (!changed) return shape;
  copy.Closed(shape.Closed());
  return copy.Oriented(shape.Orientation());
}

KernelResult Reintersection::Build() {
  LetSmoothNeighboursFollow();
  std::vector<TopoDS_Vertex> corners;
  for (const auto& [face, change] : _Changes)
    for (TopExp_Explorer vertex(_Graph.Face(face), TopAbs_VERTEX); vertex.More(); vertex.Next())
      PlaceCorner(TopoDS::Vertex(vertex.Current()));

  std::vector<bool> seenLink(_Graph.Links().size(), false), seenFace(_Graph.NbFaces(), false);
  std::vector<int> links, faces;
  const auto touch = [&](int link) {
    if (seenLink[link]) return;
    seenLink[link] = true;
    links.push_back(link);
    for (int face : {_Graph.Links()[link].first, _Graph.Links()[link].second}) {
      if (seenFace[face]) continue;
      seenFace[face] = true;
      faces.push_back(face);
    }
  };
  for (const auto& [face, change] : _Changes)
    for (int link : _Graph.LinksOf(face)) touch(link);
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (!corner.Value().next.IsSame(corner.Key()))
      for (int link : _Graph.LinksAt(corner.Value().old)) touch(link);

  for (int link : links)
    for (TopoDS_Iterator vertex(_Graph.Links()[link].edge); vertex.More(); vertex.Next())
      if (!_Corners.IsBound(vertex.Value())) {
        const TopoDS_Vertex& still = TopoDS::Vertex(vertex.Value());
        _Corners.Bind(still, {still, BRep_Tool::Pnt(still), still});
      }
  for (int link : links) MakeEdge(link);
  for (int face : faces)
    for (TopExp_Explorer edge(_Graph.Face(face), TopAbs_EDGE); edge.More(); edge.Next())
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) MakeDegenerateEdge(TopoDS::Edge(edge.Current()), face);
  for (int face : faces) _Next.Bind(_Graph.Face(face), MakeFace(face));

  KernelResult result;
  result.shape = Substitute(_Solid);
  for (TopTools_DataMapOfShapeShape::Iterator next(_Next); next.More(); next.Next())
    result.history->AddModified(next.Key(), next.Value());
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (!corner.Value().next.IsSame(corner.Key())) result.history->AddModified(corner.Key(), corner.Value().next);
  return result;
}

}  // namespace

KernelResult MoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  Reintersection work(solid);
  std::map<const Geom_Surface*, Handle(Geom_Surface)> moved;  // halves of one surface stay on one
  for (const TopoDS_Face& face : faces) {
    TopLoc_Location location;
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, location);
    Handle(Geom_Surface)& next = moved[surface.get()];
    if (next.IsNull()) next = Handle(Geom_Surface)::DownCast(surface->Transformed(motion * location.Transformation()));
    work.Set(work.FaceOf(face), {{next, {}}, [motion](const gp_Pnt& p) { return p.Transformed(motion); }, true, 1});
  }
  return work.Build();
}
