#include "ReintersectKernel.h"

#include <BRepBndLib.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRep_Builder.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <ElCLib.hxx>
#include <Eigen/Dense>
#include <Geom2d_Line.hxx>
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
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <map>
#include <set>

#include "BordersKernel.h"
#include "NormalFormKernel.h"
#include "TangencyKernel.h"
#include "UntangleKernel.h"

namespace {

constexpr double SAME_PLACE = 1e-9;  // what moves less has not moved

class Reintersection {
 public:
  explicit Reintersection(const TopoDS_Shape& solid) : changes(solid), _Solid(solid) {}

  FaceChanges changes;

  int FaceOf(const TopoDS_Face& face) const {
    const int found = changes.graph.FindFace(face);
    if (found < 0) throw KernelFailure("The face does not belong to the solid.", {face});
    return found;
  }
  KernelResult Build();

 private:
  struct Corner {
    TopoDS_Vertex old;
    gp_Pnt point;
    TopoDS_Vertex next;
  };

  const CurvePiece& GuideOf(int link);
  gp_Pnt Meet(const gp_Pnt& from, const std::vector<std::pair<int, gp_Pnt2d>>& faces, const std::vector<int>& guides);
  void PlaceCorner(const TopoDS_Vertex& vertex);
  CurvePiece NewCurve(int link, const gp_Pnt& from, const gp_Pnt& to);
  void MakeEdge(int link);
  std::vector<gp_Pnt2d> ArrivalsAt(const TopoDS_Vertex& vertex, int face);
  void MakeDegenerateEdge(const TopoDS_Edge& edge, int face);
  TopoDS_Face MakeFace(int face);
  TopoDS_Shape Substitute(const TopoDS_Shape& shape) const;
  Bnd_Box ChangedRegion(int face);
  bool FacesCollide(const std::vector<int>& rebuilt);
  void Rearrange(KernelResult& result);

  const FaceGraph::Link& Link(int link) const { return changes.graph.Links()[link]; }

  TopoDS_Shape _Solid;
  std::map<int, CurvePiece> _Guides;
  NCollection_DataMap<TopoDS_Shape, Corner, TopTools_ShapeMapHasher> _Corners;
  TopTools_DataMapOfShapeShape _Next;  // faces and edges
  TopTools_MapOfShape _Vanished;       // edges
  std::set<int> _Crossed;              // faces whose borders run wrong
};

// The curve on which a smooth edge lies afterwards.
const CurvePiece& Reintersection::GuideOf(int link) {
  if (!changes.Of(Link(link).first) && !changes.Of(Link(link).second)) return changes.OldCurve(link);
  const auto found = _Guides.find(link);
  return found != _Guides.end() ? found->second : _Guides.emplace(link, TouchingCurve(changes, link)).first->second;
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
      const Sheet::Foot foot = changes.SheetOf(faces[i].first).FootOf(at, hints[i]);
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

void Reintersection::PlaceCorner(const TopoDS_Vertex& vertex) {
  if (_Corners.IsBound(vertex)) return;
  Corner corner{vertex, BRep_Tool::Pnt(vertex), vertex};
  std::vector<std::pair<int, gp_Pnt2d>> faces;
  std::vector<int> guides;
  int motion = -1;
  const FaceChange* moved = nullptr;
  for (int link : changes.graph.LinksAt(vertex)) {
    const FaceGraph::Link& edge = Link(link);
    if (edge.second < 0 || edge.crowded) throw KernelFailure("The solid is not closed here.", {edge.edge});
    if (changes.IsSmooth(link)) guides.push_back(link);
    const bool atStart = TopExp::FirstVertex(edge.edge).IsSame(vertex);
    for (int face : {edge.first, edge.second}) {
      const FaceChange* change = changes.Of(face);
      const int own = change ? change->motion : 0;
      motion = motion < 0 || motion == own ? own : 0;
      if (change) moved = change;
      const auto known = [&](const auto& other) { return other.first == face || changes.SupportOf(other.first) == changes.SupportOf(face); };
      if (std::none_of(faces.begin(), faces.end(), known)) faces.emplace_back(face, changes.HintFor(link, face, atStart ? 0 : 1));
    }
  }
  // What runs on a guide lies on the guide's faces.
  std::erase_if(faces, [&](const auto& face) {
    return std::any_of(guides.begin(), guides.end(), [&](int guide) {
      return changes.SupportOf(Link(guide).first) == changes.SupportOf(face.first) ||
             changes.SupportOf(Link(guide).second) == changes.SupportOf(face.first);
    });
  });
  corner.point = motion > 0 ? moved->carry(corner.point) : Meet(corner.point, faces, guides);
  if (corner.point.Distance(BRep_Tool::Pnt(vertex)) > SAME_PLACE)
    BRep_Builder().MakeVertex(corner.next, corner.point, Precision::Confusion());
  _Corners.Bind(vertex, corner);
}

CurvePiece Reintersection::NewCurve(int link, const gp_Pnt& from, const gp_Pnt& to) {
  const FaceGraph::Link& edge = Link(link);
  const CurvePiece& old = changes.OldCurve(link);
  const gp_Vec atStart(old.curve->Value(old.first), from), atEnd(old.curve->Value(old.last), to);
  const std::vector<int> guides = changes.IsSmooth(link) ? std::vector<int>{link} : std::vector<int>();
  const auto at = [&](double fraction) {
    const gp_Pnt guess = old.curve->Value(old.first + fraction * (old.last - old.first))
                             .Translated(atStart * (1 - fraction) + atEnd * fraction);
    return Meet(guess, {{edge.first, changes.HintFor(link, edge.first, fraction)}, {edge.second, changes.HintFor(link, edge.second, fraction)}},
                guides);
  };
  const gp_Pnt over = at(0.5);
  const bool changed = changes.Of(edge.first) || changes.Of(edge.second);
  if (!changed)
    if (auto piece = PieceOf(old.curve, from, over, to)) return *piece;
  if (changed && changes.IsSmooth(link))
    if (auto piece = PieceOf(GuideOf(link).curve, from, over, to)) return *piece;
  const Sheet *plane = &changes.SheetOf(edge.first), *round = &changes.SheetOf(edge.second);
  if (plane->Type() != GeomAbs_Plane) std::swap(plane, round);
  if (plane->Type() == GeomAbs_Plane && round->Type() == GeomAbs_Cylinder) {
    IntAna_QuadQuadGeo both(plane->Adaptor().Plane(), round->Adaptor().Cylinder(), 1e-9, 1e-9);
    if (both.IsDone() && both.TypeInter() == IntAna_Ellipse)
      if (auto piece = PieceOf(new Geom_Ellipse(both.Ellipse(1)), from, over, to)) return *piece;
  }
  return CurveThrough(at);
}

void Reintersection::MakeEdge(int link) {
  const FaceGraph::Link& old = Link(link);
  const TopoDS_Edge forward = TopoDS::Edge(old.edge.Oriented(TopAbs_FORWARD));
  const Corner &start = _Corners.Find(TopExp::FirstVertex(forward)), &end = _Corners.Find(TopExp::LastVertex(forward));
  if (start.point.Distance(end.point) < Precision::Confusion()) {
    _Crossed.insert({old.first, old.second});
    _Vanished.Add(old.edge);
    return;
  }
  const CurvePiece piece = NewCurve(link, start.point, end.point);

  gp_Pnt point;
  gp_Vec before, after;
  changes.OldCurve(link).curve->D1((changes.OldCurve(link).first + changes.OldCurve(link).last) / 2, point, before);
  piece.curve->D1((piece.first + piece.last) / 2, point, after);
  if (before.Dot(after) < 0) _Crossed.insert({old.first, old.second});

  BRep_Builder builder;
  TopoDS_Edge edge;
  builder.MakeEdge(edge, piece.curve, Precision::Confusion());
  builder.Add(edge, start.next.Oriented(TopAbs_FORWARD));
  builder.Add(edge, end.next.Oriented(TopAbs_REVERSED));
  builder.Range(edge, piece.first, piece.last);

  std::vector<std::pair<int, Handle(Geom2d_Curve)>> images;
  for (int face : {old.first, old.second})
    if (changes.SheetOf(face).Type() != GeomAbs_Plane)
      images.emplace_back(face, ImageOn(changes.SheetOf(face), piece, changes.HintFor(link, face, 0.5)));
  if (images.size() == 2 && changes.SupportOf(old.first) == changes.SupportOf(old.second)) {
    // Both halves of a closed surface: the image depends on the direction in which the edge runs around its face.
    const bool firstForward = old.edge.Orientation() == changes.graph.Face(old.first).Orientation();
    if (!firstForward) std::swap(images[0], images[1]);
    const Support& support = changes.SupportOf(old.first);
    const double middle = (piece.first + piece.last) / 2;
    if (images[0].second->Value(middle).Distance(images[1].second->Value(middle)) < 1e-6)
      builder.UpdateEdge(edge, images[0].second, support.surface, support.location, Precision::Confusion());
    else
      builder.UpdateEdge(edge, images[0].second, images[1].second, support.surface, support.location, Precision::Confusion());
  } else {
    for (const auto& [face, image] : images)
      builder.UpdateEdge(edge, image, changes.SupportOf(face).surface, changes.SupportOf(face).location, Precision::Confusion());
  }
  if (std::any_of(images.begin(), images.end(), [](const auto& i) { return !i.second->IsKind(STANDARD_TYPE(Geom2d_Line)); }))
    AdmitDeviation(edge);
  _Next.Bind(old.edge, edge);
}

// The surface parameters at which the new edges of a face end in a vertex.
std::vector<gp_Pnt2d> Reintersection::ArrivalsAt(const TopoDS_Vertex& vertex, int face) {
  std::vector<gp_Pnt2d> arrivals;
  const Support& support = changes.SupportOf(face);
  for (int link : changes.graph.LinksAt(vertex)) {
    if (Link(link).first != face && Link(link).second != face) continue;
    const TopoDS_Shape* next = _Next.Seek(Link(link).edge);
    const TopoDS_Edge edge = TopoDS::Edge(next ? *next : Link(link).edge);
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, support.surface, support.location, first, last);
    if (!image.IsNull()) arrivals.push_back(image->Value(TopExp::FirstVertex(Link(link).edge).IsSame(vertex) ? first : last));
  }
  return arrivals;
}

void Reintersection::MakeDegenerateEdge(const TopoDS_Edge& old, int face) {
  const TopoDS_Vertex vertex = TopExp::FirstVertex(old);
  const Corner* corner = _Corners.Seek(vertex);
  if (_Next.IsBound(old) || (!corner && !changes.Of(face))) return;
  BRep_Builder builder;
  TopoDS_Edge edge;
  double first = 0, last = 0;
  Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(old, changes.graph.Face(face), first, last);
  // Spans the directions from which its neighbours reach the pole.
  gp_Pnt2d from = image->Value(first), to = image->Value(last);
  for (gp_Pnt2d* end : {&from, &to}) {
    gp_Pnt2d nearest = *end;
    double least = RealLast();
    for (const gp_Pnt2d& arrival : ArrivalsAt(vertex, face))
      if (arrival.Distance(*end) < least) least = arrival.Distance(*end), nearest = arrival;
    *end = nearest;
  }
  if (from.Distance(to) > 1e-9) {
    image = new Geom2d_Line(from, gp_Dir2d(gp_Vec2d(from, to)));
    first = 0, last = from.Distance(to);
  }
  builder.MakeEdge(edge);
  builder.Degenerated(edge, true);
  builder.UpdateEdge(edge, image, changes.SupportOf(face).surface, changes.SupportOf(face).location, Precision::Confusion());
  const TopoDS_Vertex at = corner ? corner->next : vertex;
  builder.Add(edge, at.Oriented(TopAbs_FORWARD));
  builder.Add(edge, at.Oriented(TopAbs_REVERSED));
  builder.Range(edge, first, last);
  _Next.Bind(old, edge);
}

TopoDS_Face Reintersection::MakeFace(int index) {
  const TopoDS_Face& old = changes.graph.Face(index);
  const Support& support = changes.SupportOf(index);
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
      const bool vanished = _Vanished.Contains(edge.Value());
      changed = changed || next || vanished;
      if (!vanished) builder.Add(wire, next ? next->Oriented(edge.Value().Orientation()) : edge.Value());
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

// The region in which a face has changed.
Bnd_Box Reintersection::ChangedRegion(int face) {
  Bnd_Box region;
  for (int link : changes.graph.LinksOf(face))
    if (const TopoDS_Shape* next = _Next.Seek(Link(link).edge)) {
      region.Add(BoxOf(Link(link).edge));
      region.Add(BoxOf(*next));
    }
  region.Enlarge(Precision::Confusion());
  return region;
}

// Whether a new face runs into one that it does not border on.
bool Reintersection::FacesCollide(const std::vector<int>& rebuilt) {
  struct Candidate {
    TopoDS_Face face;
    Bnd_Box box;
  };
  Bnd_Box all;
  std::vector<Bnd_Box> regions;
  for (int face : rebuilt) {
    regions.push_back(ChangedRegion(face));
    all.Add(regions.back());
  }
  std::vector<Candidate> near;
  for (int i = 0; i < changes.graph.NbFaces(); i++) {
    const TopoDS_Shape* next = _Next.Seek(changes.graph.Face(i));
    const TopoDS_Face face = next ? TopoDS::Face(*next) : changes.graph.Face(i);
    Bnd_Box box;
    BRepBndLib::Add(face, box, false);
    if (!box.IsOut(all)) near.push_back({face, box});
  }
  for (size_t i = 0; i < rebuilt.size(); i++) {
    const TopoDS_Shape& own = _Next.Find(changes.graph.Face(rebuilt[i]));
    TopTools_MapOfShape corners;
    TopExp_Explorer corner(own, TopAbs_VERTEX);
    for (; corner.More(); corner.Next()) corners.Add(corner.Current());
    for (const Candidate& other : near) {
      if (other.box.IsOut(regions[i])) continue;
      bool meet = false;
      for (corner.Init(other.face, TopAbs_VERTEX); corner.More() && !meet; corner.Next()) meet = corners.Contains(corner.Current());
      if (!meet && BRepExtrema_DistShapeShape(own, other.face).Value() < Precision::Confusion()) return true;
    }
  }
  return false;
}

KernelResult Reintersection::Build() {
  LetSmoothNeighboursFollow(changes);
  for (const auto& [face, change] : changes.All())
    for (TopExp_Explorer vertex(changes.graph.Face(face), TopAbs_VERTEX); vertex.More(); vertex.Next())
      PlaceCorner(TopoDS::Vertex(vertex.Current()));

  std::set<int> links, faces;
  const auto touch = [&](int link) {
    links.insert(link);
    faces.insert({Link(link).first, Link(link).second});
  };
  for (const auto& [face, change] : changes.All())
    for (int link : changes.graph.LinksOf(face)) touch(link);
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (!corner.Value().next.IsSame(corner.Key()))
      for (int link : changes.graph.LinksAt(corner.Value().old)) touch(link);

  for (int link : links)
    for (TopoDS_Iterator vertex(Link(link).edge); vertex.More(); vertex.Next())
      if (!_Corners.IsBound(vertex.Value())) {
        const TopoDS_Vertex& still = TopoDS::Vertex(vertex.Value());
        _Corners.Bind(still, {still, BRep_Tool::Pnt(still), still});
      }
  for (int link : links) MakeEdge(link);
  for (int face : faces)
    for (TopExp_Explorer edge(changes.graph.Face(face), TopAbs_EDGE); edge.More(); edge.Next())
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) MakeDegenerateEdge(TopoDS::Edge(edge.Current()), face);
  for (int face : faces) _Next.Bind(changes.graph.Face(face), MakeFace(face));

  KernelResult result;
  result.shape = Substitute(_Solid);
  for (TopTools_DataMapOfShapeShape::Iterator next(_Next); next.More(); next.Next())
    result.history->AddModified(next.Key(), next.Value());
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (!corner.Value().next.IsSame(corner.Key())) result.history->AddModified(corner.Key(), corner.Value().next);

  for (int face : faces) {
    std::vector<TopoDS_Edge> changed;
    for (int link : changes.graph.LinksOf(face))
      if (const TopoDS_Shape* next = _Next.Seek(Link(link).edge)) changed.push_back(TopoDS::Edge(*next));
    if (!_Crossed.contains(face) && BordersCross(TopoDS::Face(_Next.Find(changes.graph.Face(face))), changed)) _Crossed.insert(face);
  }
  if (!_Crossed.empty() || FacesCollide({faces.begin(), faces.end()})) Rearrange(result);
  return result;
}

// Sorts out faces that run through each other: edges and faces vanish, new neighbours meet.
void Reintersection::Rearrange(KernelResult& result) {
  std::vector<TopoDS_Face> all, crossed;
  for (TopExp_Explorer face(result.shape, TopAbs_FACE); face.More(); face.Next()) all.push_back(TopoDS::Face(face.Current()));
  for (int face : _Crossed) crossed.push_back(TopoDS::Face(_Next.Find(changes.graph.Face(face))));
  result.Then(Untangle(all, crossed));
  result.Then(ToNormalForm(result.shape));
  std::vector<TopoDS_Shape> gone;
  for (const auto& [face, change] : changes.All()) {
    if (!result.history->IsRemoved(changes.graph.Face(face))) return;
    gone.push_back(changes.graph.Face(face));
  }
  throw KernelFailure("The change leaves nothing of the face.", gone);
}

}  // namespace

namespace {

// Whether a motion leaves the surface where it was: a plane moved along itself.
bool StaysInPlace(const TopoDS_Face& face, const Sheet& sheet, const gp_Trsf& motion) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  for (int i = 0; i < 16; i++) {
    const gp_Pnt2d at(u1 + (u2 - u1) * (i % 4) / 3, v1 + (v2 - v1) * (i / 4) / 3);
    const gp_Pnt moved = sheet.Surface()->Value(at.X(), at.Y()).Transformed(motion);
    if (std::abs(sheet.FootOf(moved, at).distance) > SAME_PLACE) return false;
  }
  return true;
}

}  // namespace

KernelResult MoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  Reintersection work(solid);
  std::map<const Geom_Surface*, Handle(Geom_Surface)> moved;  // halves of one surface stay on one
  for (const TopoDS_Face& face : faces) {
    const int index = work.FaceOf(face);
    if (StaysInPlace(face, work.changes.OldSheetOf(index), motion)) continue;
    TopLoc_Location location;
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, location);
    Handle(Geom_Surface)& next = moved[surface.get()];
    if (next.IsNull()) next = Handle(Geom_Surface)::DownCast(surface->Transformed(motion * location.Transformation()));
    work.changes.Set(index, {{next, {}}, [motion](const gp_Pnt& p) { return p.Transformed(motion); }, true, 1});
  }
  return work.Build();
}

KernelResult OffsetFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, double distance) {
  Reintersection work(solid);
  std::map<const Geom_Surface*, Handle(Geom_Surface)> grown;
  for (const TopoDS_Face& face : faces) {
    const int index = work.FaceOf(face);
    const Sheet& old = work.changes.OldSheetOf(index);
    const double growth = face.Orientation() == TopAbs_REVERSED ? -distance : distance;
    Handle(Geom_Surface)& next = grown[work.changes.SupportOf(index).surface.get()];
    if (next.IsNull()) next = Grown(old.Surface(), growth);
    const auto carry = [&old, growth](const gp_Pnt& p) { return p.Translated(gp_Vec(old.FootOf(p, {}).normal) * growth); };
    work.changes.Set(index, {{next, {}}, carry, true, 0});
  }
  return work.Build();
}

KernelResult ReplaceSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes) {
  Reintersection work(solid);
  for (const SurfaceChange& change : changes) {
    const int index = work.FaceOf(change.face);
    if (change.surface.IsNull()) throw KernelFailure("There is no surface for the face.", {change.face});
    const gp_Pnt2d inside = InnerParameter(change.face);
    const Sheet sheet(change.surface);
    const Sheet::Foot foot = sheet.FootOf(PointAt(change.face, inside), {});
    const bool turned = (OutwardNormal(change.face, inside).Dot(foot.normal) < 0) != (change.face.Orientation() == TopAbs_REVERSED);
    const Sheet next(turned ? sheet.Surface()->UReversed() : sheet.Surface());
    const auto carry = [next](const gp_Pnt& p) { return next.FootOf(p, {}).point; };
    work.changes.Set(index, {{next.Surface(), {}}, carry, false, 0});
  }
  return work.Build();
}
