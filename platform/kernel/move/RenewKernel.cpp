#include "RenewKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <map>
#include <numbers>
#include <set>

#include "CrossingKernel.h"
#include "InputGuard.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "ShortEdgesKernel.h"

namespace {

constexpr double SAME_PLACE = 1e-7;

std::vector<TopoDS_Shape> CulpritsOf(const std::vector<TopoDS_Face>& faces) {
  return {faces.begin(), faces.end()};
}

// Edges with a piece on both sides.
std::vector<TopoDS_Edge> SeamsOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& pieces) {
  std::set<int> own;
  for (const TopoDS_Face& piece : pieces) own.insert(graph.FindFace(piece));
  std::vector<TopoDS_Edge> seams;
  for (const FaceGraph::Link& link : graph.Links())
    if (link.first != link.second && own.contains(link.first) && own.contains(link.second)) seams.push_back(link.edge);
  return seams;
}

// How far the face lies off a surface, at most.
double DistanceFrom(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  const Sheet sheet(surface);
  const auto distance = [&](const gp_Pnt2d& at) { return std::abs(sheet.FootOf(PointAt(face, at), at).distance); };
  double farthest = distance(InnerParameter(face));
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    for (const double fraction : {0., 0.3, 0.7})
      farthest = std::max(farthest, distance(ParameterOn(face, edge, ParameterAt(edge, fraction))));
  }
  return farthest;
}

// Merges across some edges; of the corners only those at their ends may go.
KernelResult MergeAcross(const TopoDS_Shape& solid, const TopTools_MapOfShape& open, bool faces,
                         const PieceTolerance& within) {
  InputGuard guard(solid);
  ShapeUpgrade_UnifySameDomain unify(solid, true, faces, false);
  unify.SetLinearTolerance(within.distance);
  unify.SetAngularTolerance(within.angle);
  for (TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
    for (TopExp_Explorer it(solid, type); it.More(); it.Next())
      if (!open.Contains(it.Current())) unify.KeepShape(it.Current());
  unify.Build();
  KernelResult merged;
  merged.shape = unify.Shape();
  merged.history = unify.History();
  return guard.Separated(merged);
}

bool AreMerged(const FaceRenewal& renewal, const KernelResult& result) {
  return ImagesOf(renewal.pieces, *result.history).size() == 1;
}

KernelResult MergeAll(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                      const PieceTolerance& within) {
  const FaceGraph graph(solid);
  TopTools_MapOfShape open;
  for (const FaceRenewal& renewal : renewals)
    for (const TopoDS_Edge& seam : SeamsOf(graph, renewal.pieces)) {
      open.Add(seam);
      for (TopoDS_Iterator end(seam); end.More(); end.Next()) open.Add(end.Value());
    }
  return MergeAcross(solid, open, true, within);
}

// One after the other, as one that the kernel cannot merge spoils all. It may stay in pieces where these are right.
KernelResult MergeEach(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                       const PieceTolerance& within) {
  KernelResult result;
  result.shape = solid;
  for (const FaceRenewal& renewal : renewals) {
    const FaceRenewal next = {ImagesOf(renewal.pieces, *result.history), renewal.surface};
    try {
      const KernelResult merged = MergeAll(result.shape, {next}, within);
      if (AreMerged(next, merged)) {
        result.Then(merged);
        continue;
      }
    } catch (const Standard_Failure&) {
    }
    const auto isRight = [&](const TopoDS_Face& piece) { return DistanceFrom(piece, renewal.surface) <= SAME_PLACE; };
    if (!std::all_of(renewal.pieces.begin(), renewal.pieces.end(), isRight))
      throw KernelFailure("The pieces do not become one face.", CulpritsOf(renewal.pieces));
  }
  return result;
}

KernelResult MergePieces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                         const PieceTolerance& within) {
  std::vector<FaceRenewal> inPieces;
  for (const FaceRenewal& renewal : renewals)
    if (renewal.pieces.size() > 1) inPieces.push_back(renewal);
  if (inPieces.empty()) return MergeEach(solid, {}, within);
  try {
    const KernelResult result = MergeAll(solid, inPieces, within);
    if (std::all_of(inPieces.begin(), inPieces.end(), [&](const auto& each) { return AreMerged(each, result); }))
      return result;
  } catch (const Standard_Failure&) {
  }
  return MergeEach(solid, inPieces, within);
}

// Where pieces of one face meet its neighbours.
std::vector<gp_Pnt> CornersOf(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals) {
  const FaceGraph graph(solid);
  std::vector<gp_Pnt> corners;
  for (const FaceRenewal& renewal : renewals)
    for (const TopoDS_Edge& seam : SeamsOf(graph, renewal.pieces))
      for (TopoDS_Iterator end(seam); end.More(); end.Next())
        corners.push_back(BRep_Tool::Pnt(TopoDS::Vertex(end.Value())));
  return corners;
}

// Corners that only pieces had, in the middle of an edge that was too rough to be seen as one before.
std::vector<TopoDS_Vertex> LoneCorners(const FaceGraph& graph, const TopoDS_Shape& solid,
                                       const std::vector<gp_Pnt>& corners, const PieceTolerance& within) {
  std::vector<TopoDS_Vertex> lone;
  TopTools_IndexedMapOfShape vertices;
  TopExp::MapShapes(solid, TopAbs_VERTEX, vertices);
  for (int i = 1; i <= vertices.Extent(); i++) {
    const TopoDS_Vertex& vertex = TopoDS::Vertex(vertices(i));
    const auto isThere = [&](const gp_Pnt& corner) {
      return corner.Distance(BRep_Tool::Pnt(vertex)) < within.distance;
    };
    if (std::any_of(corners.begin(), corners.end(), isThere) && graph.LinksAt(vertex).size() == 2)
      lone.push_back(vertex);
  }
  return lone;
}

KernelResult WithoutLoneCorners(const TopoDS_Shape& solid, const std::vector<gp_Pnt>& corners,
                                const PieceTolerance& within) {
  const FaceGraph graph(solid);
  TopTools_MapOfShape open;
  for (const TopoDS_Vertex& vertex : LoneCorners(graph, solid, corners, within)) {
    open.Add(vertex);
    for (const int link : graph.LinksAt(vertex)) open.Add(graph.Links()[link].edge);
  }
  KernelResult result;
  result.shape = solid;
  return open.IsEmpty() ? result : MergeAcross(solid, open, false, {LengthTolerance, SmoothAngle});
}

// Free forms that are planes, cylinders and so on have ends, and do not tell the kernel that others continue them.
Handle(Geom_Surface) SimpleSurfaceOf(const TopoDS_Face& face) {
  const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
  if (surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface))) return {};
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) return {};  // a pole belongs to the form that it is on
  const SurfaceForm form = FormOf(face);
  // Round surfaces begin on the far side of their axis.
  gp_Ax3 frame(form.frame.Ax2());  // never left-handed
  const gp_Vec away(PointAt(face, InnerParameter(face)), frame.Location());
  const gp_Vec across = away - away.Dot(frame.Direction()) * gp_Vec(frame.Direction());
  if (across.Magnitude() > LengthTolerance && form.kind != SurfaceKind::Sphere) frame.SetXDirection(across);
  switch (form.kind) {
    case SurfaceKind::Plane:
      return new Geom_Plane(frame);
    case SurfaceKind::Cylinder:
      return new Geom_CylindricalSurface(frame, form.radius);
    case SurfaceKind::Cone:
      return new Geom_ConicalSurface(frame, form.halfAngle, form.radius);
    case SurfaceKind::Sphere:
      return new Geom_SphericalSurface(frame, form.radius);
    case SurfaceKind::Torus:
      return new Geom_ToroidalSurface(frame, form.radius, form.minorRadius);
    default:
      return {};
  }
}

// The changes with the faces around them, which would follow a smooth neighbour otherwise.
std::vector<SurfaceChange> WithNeighbours(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes) {
  const FaceGraph graph(solid);
  std::map<int, Handle(Geom_Surface)> surfaces;
  for (const SurfaceChange& change : changes) surfaces[graph.FindFace(change.face)] = change.surface;
  std::vector<SurfaceChange> all = changes;
  for (const SurfaceChange& change : changes)
    for (const int link : graph.LinksOf(graph.FindFace(change.face))) {
      const int other = graph.Across(link, graph.FindFace(change.face));
      if (other < 0 || surfaces.contains(other) || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      surfaces[other] = BRep_Tool::Surface(graph.Face(other));
      all.push_back({graph.Face(other), surfaces[other]});
    }
  return all;
}

// Short edges, with those between them and a corner that only pieces had; and the faces around, which meet anew then.
KernelResult TakeOut(const TopoDS_Shape& solid, std::vector<TopoDS_Edge> edges, const std::vector<gp_Pnt>& corners,
                     const PieceTolerance& within, std::vector<TopoDS_Face>& around) {
  double longest = 0;
  for (const TopoDS_Edge& edge : edges) longest = std::max(longest, MeasureLength(edge).amount);
  const FaceGraph graph(solid);
  for (const TopoDS_Vertex& vertex : LoneCorners(graph, solid, corners, within))
    for (const int link : graph.LinksAt(vertex))
      if (MeasureLength(graph.Links()[link].edge).amount <= longest) edges.push_back(graph.Links()[link].edge);
  std::set<int> faces;
  for (const TopoDS_Edge& edge : edges)
    for (TopoDS_Iterator end(edge); end.More(); end.Next())
      for (const int link : graph.LinksAt(TopoDS::Vertex(end.Value())))
        faces.insert({graph.Links()[link].first, graph.Links()[link].second});
  faces.erase(-1);
  const KernelResult result = WithoutShortEdges(solid, edges);
  for (const int face : faces)
    for (const TopoDS_Face& image : ImagesOf(std::vector{graph.Face(face)}, *result.history)) around.push_back(image);
  return result;
}

// The surface with its normal on the side of the face's own.
Handle(Geom_Surface) Aligned(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  const gp_Pnt2d inside = InnerParameter(face);
  const Sheet::Foot foot = Sheet(surface).FootOf(PointAt(face, inside), inside);
  const bool turned = (OutwardNormal(face, inside).Dot(foot.normal) < 0) != (face.Orientation() == TopAbs_REVERSED);
  return turned ? surface->UReversed() : surface;
}

// Puts surfaces under faces and leaves the edges where they are, but no farther off than allowed.
KernelResult PutUnder(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double allowed) {
  BRepBuilderAPI_Copy copy(solid, true);
  KernelResult result = StepOf({solid}, copy.Shape(), ImagesOf(copy));
  const BRep_Builder builder;
  for (const SurfaceChange& change : changes) {
    const Handle(Geom_Surface) next = Aligned(change.face, change.surface);
    const Sheet sheet(next);
    const gp_Pnt2d halfRound(std::numbers::pi, 0);  // where the parameters of a round surface do not begin again
    const gp_Pnt2d inside = sheet.FootOf(PointAt(change.face, InnerParameter(change.face)), halfRound).parameter;
    const TopoDS_Face face = TopoDS::Face(copy.ModifiedShape(change.face).Oriented(TopAbs_FORWARD));
    TopLoc_Location place;
    const Handle(Geom_Surface) old = BRep_Tool::Surface(face, place);
    for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      double first = 0, last = 0;
      if (BRep_Tool::Degenerated(edge)) {  // the pole of a ball keeps its parameters
        const Handle(Geom2d_Curve) pole = BRep_Tool::CurveOnSurface(edge, face, first, last);
        builder.UpdateEdge(edge, Handle(Geom2d_Curve)(), old, place, BRep_Tool::Tolerance(edge));
        AddImage(edge, pole, next, {});
        builder.Range(edge, next, {}, first, last);
        continue;
      }
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
      const gp_Pnt middle = curve->Value((first + last) / 2);
      const Handle(Geom2d_Curve) image = ImageOn(sheet, {curve, first, last}, sheet.FootOf(middle, inside).parameter);
      builder.UpdateEdge(edge, Handle(Geom2d_Curve)(), old, place, BRep_Tool::Tolerance(edge));
      AddImage(edge, image, next, {});
      double gap = 0;
      for (int i = 0; i <= 20; i++) {
        const double t = first + i * (last - first) / 20;
        const gp_Pnt2d on = image->Value(t);
        gap = std::max(gap, curve->Value(t).Distance(next->Value(on.X(), on.Y())));
      }
      const double before = BRep_Tool::Tolerance(edge);
      if (gap > std::max(allowed, 1.5 * before))
        throw KernelFailure("The new surface misses its neighbours.", {change.face});
      builder.UpdateEdge(edge, 1.01 * gap);  // never makes it smaller
      for (TopoDS_Iterator end(edge); end.More(); end.Next())
        builder.UpdateVertex(TopoDS::Vertex(end.Value()), std::max(1.02 * gap, BRep_Tool::Tolerance(edge)));
    }
    builder.UpdateFace(face, next, {}, BRep_Tool::Tolerance(face));
  }
  if (!BRepCheck_Analyzer(result.shape).IsValid()) throw KernelFailure("The new surfaces lie too far off.");
  return result;
}

// The new surfaces meet exactly where they can; else by as much as before; else the edges stay, as they do in solids
// whose faces run into each other somewhere: no face may go, or come in two.
KernelResult Replace(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double gap) {
  const std::vector<SurfaceChange> all = WithNeighbours(solid, changes);
  for (const bool closesGaps : {true, false}) try {
      const KernelResult result = ReplaceSurfaces(solid, all, closesGaps, true);
      if (ChangeIsSound(solid, result.shape)) return result;
    } catch (const KernelFailure&) {
    }
  return PutUnder(solid, changes, gap);
}

// Describes free forms as what they are; pieces of one face get the surface that they are to have. False when there are
// none, and when the solid does not bear it.
bool Simplify(KernelResult& result, const std::vector<FaceRenewal>& renewals, const PieceTolerance& within) {
  std::vector<SurfaceChange> changes;
  for (const FaceRenewal& renewal : renewals)
    for (const TopoDS_Face& piece : renewal.pieces)
      if (const auto simple = SimpleSurfaceOf(piece); !simple.IsNull())
        // Each has its own copy: the kernel takes an edge between two pieces of one surface for a seam.
        changes.push_back(
            {piece, renewal.pieces.size() > 1 ? Handle(Geom_Surface)::DownCast(renewal.surface->Copy()) : simple});
  if (changes.empty()) return false;
  try {
    result.Then(PutUnder(result.shape, changes, within.distance));
    return true;
  } catch (const KernelFailure&) {
    return false;
  }
}

// Where faces lie apart at their edges, nobody can tell exactly what they enclose: this is how much it may be off.
double VolumeInGaps(const TopoDS_Shape& solid) {
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(solid, TopAbs_EDGE, edges);
  double volume = 0;
  for (int i = 1; i <= edges.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges(i));
    const double tolerance = BRep_Tool::Tolerance(edge);
    if (tolerance < LengthTolerance / 10 || BRep_Tool::Degenerated(edge)) continue;
    const double length = MeasureLength(edge).amount, away = MiddlePoint(edge).XYZ().Modulus() + length / 2;
    volume += 2 * tolerance * length * away / 3;
  }
  return volume;
}

// A face that moved takes or leaves no more than what lies between its old place and the new one.
void Judge(const TopoDS_Shape& before, const TopoDS_Shape& after, const std::vector<FaceRenewal>& renewals) {
  KernelFailure refusal("The clean solid would not be sound.");
  double allowed = VolumeInGaps(before) + VolumeInGaps(after);
  for (const FaceRenewal& renewal : renewals)
    for (const TopoDS_Face& piece : renewal.pieces) {
      const double way = DistanceFrom(piece, renewal.surface);
      allowed += way * MeasureArea(piece).amount;
      if (renewal.pieces.size() > 1 || way > SAME_PLACE) refusal.culprits.push_back(piece);
    }
  // Rough corners that were there already may stay.
  if (!ChangeIsSound(before, after) && !BRepCheck_Analyzer(after).IsValid()) throw refusal;
  const double volume = MeasureVolume(before).amount, change = std::abs(MeasureVolume(after).amount - volume);
  if (change > allowed + 1e-6 * volume)
    throw KernelFailure("The clean solid would have another volume.", refusal.culprits);
}

}  // namespace

KernelResult RenewFaces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                        const PieceTolerance& within, double gap, const std::vector<TopoDS_Edge>& shortEdges) {
  KernelResult result;
  result.shape = solid;
  const auto isRight = [](const FaceRenewal& renewal) {
    return renewal.pieces.size() == 1 && DistanceFrom(renewal.pieces.front(), renewal.surface) <= SAME_PLACE;
  };
  if (shortEdges.empty() && std::all_of(renewals.begin(), renewals.end(), isRight)) return result;

  const bool hadFreeForms = Simplify(result, renewals, within);
  std::vector<FaceRenewal> next = renewals;
  for (FaceRenewal& renewal : next) renewal.pieces = ImagesOf(renewal.pieces, *result.history);

  const std::vector<gp_Pnt> corners = CornersOf(result.shape, next);
  result.Then(MergePieces(result.shape, next, within));
  std::vector<TopoDS_Face> around;
  if (const auto edges = ImagesOf(shortEdges, *result.history); !edges.empty())
    result.Then(TakeOut(result.shape, edges, corners, within, around));
  std::vector<SurfaceChange> changes;
  for (const FaceRenewal& renewal : renewals)
    for (const TopoDS_Face& face : ImagesOf(renewal.pieces, *result.history)) {
      const bool meetsAnew =
          std::any_of(around.begin(), around.end(), [&](const auto& each) { return each.IsSame(face); });
      if (hadFreeForms || meetsAnew || DistanceFrom(face, renewal.surface) > SAME_PLACE)
        changes.push_back({face, renewal.surface});
    }
  if (!changes.empty()) {
    result.Then(Replace(result.shape, changes, gap));
    result.Then(WithoutLoneCorners(result.shape, corners, within));
  }
  Judge(solid, result.shape, renewals);
  return result;
}
