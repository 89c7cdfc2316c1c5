/*
 * Makes faces, wires and open skins follow edges and corners that are moved. Led works out where
 * the points of a cell go; SurfacesLedBy gathers these goals for each face around and finds the
 * plane that passes through them. Wires get new vertices and straight edges instead. MoveBorder
 * gives an open skin a thickness for the time being, so that its border has walls to move or turn,
 * and takes the skin back from the moved solid. Where that fails for a single edge, it extends the
 * skin there.
 */
#include "LeadFacesKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepTools_ReShape.hxx>
#include <Geom_Plane.hxx>
#include <TopTools_MapOfShape.hxx>

#include "Cells.h"
#include "ExtendKernel.h"
#include "FaceGraph.h"
#include "InsideKernel.h"
#include "OffsetSkinKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SkinAsSolidKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A corner gives one point; an edge gives its start, middle and end, in that order. Other methods
// rely on it: starts and goals are matched by index, and the first and last goal of an edge belong
// to its two ends.
std::vector<gp_Pnt> PointsOf(const TopoDS_Shape& cell) {
  if (cell.ShapeType() == TopAbs_VERTEX) return {BRep_Tool::Pnt(TopoDS::Vertex(cell))};
  const TopoDS_Edge edge = TopoDS::Edge(cell);
  return {BRep_Tool::Pnt(TopExp::FirstVertex(edge)), MiddlePoint(edge), BRep_Tool::Pnt(TopExp::LastVertex(edge))};
}

// What one face has to follow. `from` and `to` run in step: the point at from[i] goes to to[i],
// and each place occurs once in `from`.
struct Lead {
  TopoDS_Face face;
  std::vector<TopoDS_Shape> cells;
  std::vector<gp_Pnt> from, to;
};

double DistanceTo(const std::vector<gp_Pnt>& points, const gp_Pnt& from) {
  // Without points the distance is the greatest number there is, so the first point that is
  // compared with an empty list counts as far away.
  double least = RealLast();
  for (const gp_Pnt& point : points) least = std::min(least, point.Distance(from));
  return least;
}

// Corners of the face that no cell leads, the farthest first. Those of holes and bosses that stand on it follow.
std::vector<gp_Pnt> FreeCorners(const Lead& lead) {
  std::vector<gp_Pnt> free;
  const TopoDS_Wire outline = OuterWireOf(lead.face);
  for (const TopoDS_Shape& wire : EachPart(lead.face)) {
    // The outline counts in any case, but another border of the face only if a led edge or corner
    // lies on it.
    const auto isOn = [&](const TopoDS_Shape& cell) { return CellsIn(wire).Contains(cell); };
    if (!wire.IsSame(outline) && std::ranges::none_of(lead.cells, isOn)) continue;
    for (const TopoDS_Shape& corner : CellListOf(wire, TopAbs_VERTEX))
      if (const gp_Pnt point = BRep_Tool::Pnt(TopoDS::Vertex(corner)); DistanceTo(lead.from, point) > LengthTolerance)
        free.push_back(point);
  }
  std::ranges::stable_sort(free, [&](const gp_Pnt& a, const gp_Pnt& b) {
    return DistanceTo(lead.from, a) > DistanceTo(lead.from, b) + LengthTolerance;
  });
  return free;
}

// Three points span the plane: where the cells go, then what stays.
std::optional<gp_Pln> PlaneThrough(const Lead& lead) {
  // The goals come first, so that the plane is spanned by them as far as possible, and corners
  // that stay only fill up what is lacking.
  std::vector<gp_Pnt> points = lead.to;
  const std::vector<gp_Pnt> stay = FreeCorners(lead);
  if (stay.size() > 2 && lead.to.size() == 1) {
    // One corner of many: the face turns about the line through the opposite one, across the way there.
    const gp_Vec across = gp_Vec(OutwardNormal(lead.face, stay[0])).Crossed(gp_Vec(lead.from[0], stay[0]));
    // For a unit square with the corner (1, 1) raised by 0.2, the opposite corner (0, 0) stays and
    // the line through it runs along (1, -1). The plane is then z = 0.1 * (x + y), and both other
    // corners rise by 0.1.
    points.insert(points.end(), {stay[0], stay[0].Translated(across)});
  } else {
    points.insert(points.end(), stay.begin(), stay.end());
  }
  // Takes the first three points that span a plane, beginning with the first goal. If another goal
  // lies off that plane, there is no answer, as other triples are not tried.
  for (size_t i = 1; i < points.size(); i++)
    for (size_t j = i + 1; j < points.size(); j++) {
      const gp_Vec first(points[0], points[i]), second(points[0], points[j]);
      // The cross product divided by the first length is the distance of the third point from the
      // line through the other two. Points too close to each other or to that line would leave the
      // plane's direction to rounding. The goals of a straight edge lie on one line, so the third
      // point is then a corner that stays.
      if (first.Magnitude() < LengthTolerance ||
          first.Crossed(second).Magnitude() < LengthTolerance * first.Magnitude())
        continue;
      const gp_Pln plane(points[0], first.Crossed(second));
      const auto lies = [&](const gp_Pnt& point) { return plane.Distance(point) < LengthTolerance; };
      return std::ranges::all_of(lead.to, lies) ? std::optional(plane) : std::nullopt;
    }
  return {};
}

}  // namespace

// The goals have the same number and order as the points of the cell, as SurfacesLedBy demands.
LedCell Led(const TopoDS_Shape& cell, const gp_Trsf& motion) {
  LedCell led{cell, PointsOf(cell)};
  for (gp_Pnt& point : led.to) point.Transform(motion);
  return led;
}

std::vector<SurfaceChange> SurfacesLedBy(const TopoDS_Shape& solid, const std::vector<LedCell>& cells,
                                         const std::vector<TopoDS_Face>& leaveOut) {
  // Faces around a corner are listed uniquely, since one face usually has two edges there and
  // would otherwise come up for each.
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndAncestors(solid, TopAbs_EDGE, TopAbs_FACE, around);
  TopExp::MapShapesAndUniqueAncestors(solid, TopAbs_VERTEX, TopAbs_FACE, around);
  std::vector<Lead> leads;
  for (const LedCell& each : cells) {
    const TopTools_ListOfShape* faces = around.Seek(each.cell);
    if (!faces) throw KernelFailure("the solid does not have this edge or corner", {each.cell});
    for (const TopoDS_Shape& face : *faces) {
      if (HasCell(leaveOut, face)) continue;
      // Cells on the same face share one lead, so that its plane has to suit all of them together.
      auto lead = std::find_if(leads.begin(), leads.end(), [&](const Lead& known) { return known.face.IsSame(face); });
      if (lead == leads.end()) lead = leads.insert(lead, {TopoDS::Face(face), {}, {}, {}});
      lead->cells.push_back(each.cell);
      const std::vector<gp_Pnt> points = PointsOf(each.cell);
      if (points.size() != each.to.size())
        throw KernelFailure("an edge or a corner has no place to go to", {each.cell});
      // Where two cells share an end, the goal of the first one holds, and that of the second is
      // passed over.
      for (size_t i = 0; i < points.size(); i++) {
        if (DistanceTo(lead->from, points[i]) < LengthTolerance) continue;  // an end that two edges share
        lead->from.push_back(points[i]);
        lead->to.push_back(each.to[i]);
      }
    }
  }

  std::vector<SurfaceChange> changes;
  for (const Lead& lead : leads) {
    const auto isOn = [&](const gp_Pnt& point) {
      return ProjectOnSurface(lead.face, point).distance < LengthTolerance;
    };
    // A face that already contains the goals stays. When an edge of a box slides within the top,
    // the top needs no new plane, but the side at that edge does.
    if (std::ranges::all_of(lead.to, isOn)) continue;
    // Only flat faces can follow: for a curved one there is no plane, and the failure below names
    // the face together with the cells that lead it.
    const bool flat = BRepAdaptor_Surface(lead.face, false).GetType() == GeomAbs_Plane;
    const std::optional<gp_Pln> plane = flat ? PlaneThrough(lead) : std::nullopt;
    std::vector<TopoDS_Shape> culprits = lead.cells;
    culprits.push_back(lead.face);
    if (!plane) throw KernelFailure("a face cannot follow its edge or corner", culprits);
    changes.push_back({lead.face, new Geom_Plane(*plane)});
  }
  return changes;
}

KernelResult MovePointsOfWires(const TopoDS_Shape& wires, const std::vector<LedCell>& cells) {
  BRepTools_ReShape exchanged;
  // Corners are exchanged before edges, because the edges ask below which of their ends have
  // moved.
  for (const LedCell& led : cells)
    for (const TopoDS_Shape& point : CellListOf(led.cell, TopAbs_VERTEX)) {
      const bool isLast = led.to.size() > 1 && point.IsSame(TopExp::LastVertex(TopoDS::Edge(led.cell)));
      exchanged.Replace(point, BRepBuilderAPI_MakeVertex(isLast ? led.to.back() : led.to.front()).Vertex());
    }
  for (const TopoDS_Edge& edge : EachEdge(wires)) {
    const TopoDS_Vertex start = TopExp::FirstVertex(edge), end = TopExp::LastVertex(edge);
    if (!exchanged.IsRecorded(start) && !exchanged.IsRecorded(end)) continue;
    // A straight edge is settled by its two ends; a curve would need a new form that the ends
    // alone do not give.
    if (FormOf(edge).kind != CurveKind::Line)
      throw KernelFailure("Curved edges cannot follow the points of a wire.", {edge});
    // Gives back the vertex itself where it was not exchanged, so an edge with one moved end stays
    // connected at the other.
    const auto now = [&](const TopoDS_Vertex& vertex) { return TopoDS::Vertex(exchanged.Value(vertex)); };
    // The new edge runs from start to end, so it is recorded for the forward edge. Where a wire
    // uses the edge reversed, its replacement is reversed too.
    exchanged.Replace(edge.Oriented(TopAbs_FORWARD), BRepBuilderAPI_MakeEdge(now(start), now(end)).Edge());
  }
  return StepOf(wires, exchanged);
}

// True for a corner with at least one edge that has a face on one side only.
static bool IsBorderCorner(const TopoDS_Shape& skin, const TopoDS_Shape& cell) {
  if (cell.ShapeType() != TopAbs_VERTEX) return false;
  const FaceGraph graph(skin);
  return std::ranges::any_of(graph.LinksAt(TopoDS::Vertex(cell)),
                             [&](int link) { return graph.Links()[link].second < 0; });
}

bool StaysOnSkin(const TopoDS_Shape& skin, const BorderMove& move) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndUniqueAncestors(skin, move.cell.ShapeType(), TopAbs_FACE, around);
  const TopTools_ListOfShape* faces = around.Seek(move.cell);
  // An edge of the border has exactly one face. A corner there may have several, so it is accepted
  // by its edges instead.
  if (!faces || (faces->Extent() != 1 && !IsBorderCorner(skin, move.cell))) return false;
  const LedCell led = Led(move.cell, move.motion);
  // Each goal has to lie on the surface of each face around. Pulling the border of a flat skin
  // outwards within its plane passes, lifting it does not.
  return std::all_of(faces->begin(), faces->end(), [&](const TopoDS_Shape& face) {
    return std::ranges::all_of(led.to, [&](const gp_Pnt& point) {
      return ProjectOnSurface(TopoDS::Face(face), point).distance < LengthTolerance;
    });
  });
}

namespace {

// The walls that a thickened skin has along its border lead the edges and corners there.
KernelResult MoveWalls(const TopoDS_Shape& solid, const TopTools_MapOfShape& own, const BRepTools_History& way,
                       const std::vector<BorderMove>& moves) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndAncestors(solid, TopAbs_EDGE, TopAbs_FACE, around);
  TopExp::MapShapesAndUniqueAncestors(solid, TopAbs_VERTEX, TopAbs_EDGE, around);
  // `own` has the images of the skin's faces; what is not among them came with the thickness.
  const auto isWall = [&](const TopoDS_Shape& face) { return !own.Contains(face); };
  KernelResult result{solid};
  std::vector<LedCell> led;
  for (const BorderMove& move : moves) {
    const TopoDS_Shape cell = ImageOf(move.cell, way);
    const TopTools_ListOfShape* next = around.Seek(cell);
    if (!next) throw KernelFailure("the border cannot be moved", {move.cell});
    for (const TopoDS_Shape& each : *next) {
      // At a corner, the edge between walls only is the one that runs through the thickness. It is
      // led as a whole, so that both of its ends move alike and the walls beside it turn.
      if (cell.ShapeType() == TopAbs_VERTEX) {
        const TopTools_ListOfShape& faces = around.FindFromKey(each);
        if (std::all_of(faces.begin(), faces.end(), isWall)) led.push_back(Led(each, move.motion));
      } else if (isWall(each)) {
        // An earlier move may have exchanged this wall, so its present image is looked up first.
        const std::vector<TopoDS_Face> wall = ImagesOf(std::vector{TopoDS::Face(each)}, *result.history);
        result.Then(MoveFaces(result.shape, wall, move.motion));
      }
    }
  }
  // Corners are led together at the end: the two at the ends of a border edge share a wall, and
  // its plane must pass through the goals of both.
  if (!led.empty()) result.Then(ReplaceSurfaces(result.shape, SurfacesLedBy(result.shape, led)));
  return result;
}

KernelResult MoveThickened(const TopoDS_Shape& skin, const std::vector<BorderMove>& moves) {
  // A tenth of the diagonal of the box keeps the walls in proportion to the skin: about 0.5 for a
  // flat one of 3 by 4.
  const double thickness = std::sqrt(BoxOf(skin).SquareExtent()) / 10;
  return WorkAsSolid(
      skin,
      [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
        TopTools_MapOfShape own;
        for (const TopoDS_Face& face : EachFace(skin)) own.Add(ImageOf(face, way));
        return MoveWalls(solid, own, way, moves);
      },
      [&](const TopoDS_Shape& shape) { return Thicken(shape, 0, thickness); });
}

// By how far the middle of an edge gets away from the faces.
KernelResult GrowAt(const TopoDS_Shape& skin, const BorderMove& move) {
  const FaceGraph graph(skin);
  const int link = graph.FindLink(move.cell), face = graph.Links()[link].first;
  const TopoDS_Edge edge = graph.EdgeOn(link, face);
  const gp_Pnt middle = MiddlePoint(edge);
  // The edge runs as the face has it, so its tangent crossed with the outward normal points away
  // from the face. For an edge along x, with the face at y > 0 and the normal along z, that is -y.
  // A motion by (2, -3, 0) then gives a length of 3, and the part along the edge is lost.
  const gp_Vec out = gp_Vec(TangentAt(edge, ParameterAt(edge, 0.5))).Crossed(OutwardNormal(graph.Face(face), middle));
  const double length = gp_Vec(middle, middle.Transformed(move.motion)) * out;
  return ExtendSkin(skin, {edge}, {.length = length, .propagates = false});
}

}  // namespace

KernelResult MoveBorder(const TopoDS_Shape& skin, const std::vector<BorderMove>& moves) {
  // Edges within the skin that end at a moved corner would hold it in place. The faces beside them
  // are made one for the time being, and the border of that is moved.
  std::vector<TopoDS_Edge> inner;
  for (const BorderMove& move : moves)
    if (move.cell.ShapeType() == TopAbs_VERTEX)
      std::ranges::copy(InnerEdgesAt(skin, TopoDS::Vertex(move.cell)), std::back_inserter(inner));
  if (!inner.empty())
    return ChangeAsOneFace(skin, inner, [&](const KernelResult& whole) {
      std::vector<BorderMove> now = moves;
      for (BorderMove& move : now) move.cell = ImageOf(move.cell, *whole.history);
      // The call below starts over with the same moves, so it is made only if there are fewer
      // faces than before. Otherwise the same inner edges could bring it back here without end.
      const bool haveMerged = FacesIn(whole.shape).size() < FacesIn(skin).size();
      if (!haveMerged || std::ranges::any_of(now, [](const BorderMove& move) { return move.cell.IsNull(); }))
        throw KernelFailure("the faces cannot follow their border", {moves.front().cell});
      return MoveBorder(whole.shape, now);
    });
  // A skin that had faults beforehand is not refused for still having them; only a sound one has
  // to stay sound.
  const bool wasSound = BRepCheck_Analyzer(skin).IsValid();
  const auto attempt = [&](const auto& way) {
    return OrNone([&] {
      const KernelResult moved = way();
      return !wasSound || BRepCheck_Analyzer(moved.shape).IsValid() ? moved : KernelResult();
    });
  };
  KernelResult moved = attempt([&] { return MoveThickened(skin, moves); });
  const BorderMove& first = moves.front();
  // Growing knows only a distance outwards from one edge, so it can stand in for neither a corner
  // nor several moves. A null shape marks an attempt that failed.
  if (moved.shape.IsNull() && moves.size() == 1 && first.cell.ShapeType() == TopAbs_EDGE)
    moved = attempt([&] { return GrowAt(skin, first); });
  if (moved.shape.IsNull()) throw KernelFailure("the faces cannot follow their border", {first.cell});
  return moved;
}

}  // namespace kernel
