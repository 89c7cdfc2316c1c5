#include "SweepFacesKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_MapOfOrientedShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <algorithm>
#include <gp_Lin.hxx>
#include <map>
#include <numbers>
#include <optional>
#include <set>

#include "CombineKernel.h"
#include "DraftKernel.h"
#include "FaceGraph.h"
#include "FormOfFacesKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "JoinVolumesKernel.h"
#include "NormalFormKernel.h"
#include "OpenEndsKernel.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

using Cells = std::vector<TopoDS_Shape>;

// A cell of the solid with the ones of a tool that come from it, followed to the end.
struct Trace {
  TopoDS_Shape origin;
  Cells images;
};

// A body to unite with the solid or to cut from it.
struct Tool {
  TopoDS_Shape shape;
  BooleanKind kind;
  std::vector<Trace> traces;
  std::vector<OpenEnd> ends = {};
};

void Apply(Tool tool, KernelResult& result, std::vector<Trace>& traces, bool mergeSeams = true) {
  const KernelResult step = Boolean(tool.kind, result.shape, tool.shape, mergeSeams);
  traces.insert(traces.end(), tool.traces.begin(), tool.traces.end());
  for (Trace& trace : traces) trace.images = ImagesOf(trace.images, *step.history);
  result.Then(step);
}

// Leaves the images that made it into the shape.
std::vector<Trace> Present(const std::vector<Trace>& traces, const TopoDS_Shape& shape) {
  TopTools_IndexedMapOfShape cells;
  TopExp::MapShapes(shape, cells);
  std::vector<Trace> present;
  for (const Trace& trace : traces) {
    Cells images;
    for (const TopoDS_Shape& image : trace.images)
      if (cells.Contains(image)) images.push_back(image);
    if (!images.empty()) present.push_back({trace.origin, images});
  }
  return present;
}

// The moved faces are their images, whatever the kernel made of the old ones.
void ReportPlaces(const std::vector<Trace>& traces, KernelResult& result) {
  for (const Trace& trace : Present(traces, result.shape)) {
    result.history->ReplaceModified(trace.origin, trace.images.front());
    for (const TopoDS_Shape& image : trace.images)
      if (!image.IsSame(trace.images.front())) result.history->AddModified(trace.origin, image);
  }
}

TopoDS_Shape AsSolid(const TopoDS_Shape& shape) {
  if (shape.ShapeType() != TopAbs_SOLID) throw KernelFailure("a face passes over nothing", {shape});
  TopoDS_Solid solid = TopoDS::Solid(shape);
  BRepLib::OrientClosedSolid(solid);
  return solid;
}

// The faces with the side on which the solid uses them, whatever way the caller holds them.
std::vector<TopoDS_Face> AsUsedIn(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  TopTools_IndexedMapOfShape used;
  TopExp::MapShapes(solid, TopAbs_FACE, used);
  std::vector<TopoDS_Face> oriented;
  for (const TopoDS_Face& face : faces) {
    const int place = used.FindIndex(face);
    if (!place) throw KernelFailure("the body does not have this face", {face});
    oriented.push_back(TopoDS::Face(used(place)));
  }
  return oriented;
}

// 1 where the face leaves the material, -1 where it enters it, 0 where it slides along itself.
int SideOfWay(const TopoDS_Face& face, const FaceSweep& sweep) {
  std::vector<gp_Pnt2d> at{InnerParameter(face)};
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    const TopoDS_Edge& each = TopoDS::Edge(edge.Current());
    at.push_back(ParameterOn(face, each, ParameterAt(each, 0.5)));
  }
  bool leaves = false, enters = false;
  for (const gp_Pnt2d& parameter : at) {
    const gp_Vec normal = OutwardNormal(face, parameter);
    const gp_Vec radius(sweep.axis.Location(), PointAt(face, parameter));
    const gp_Vec way = sweep.angle ? gp_Vec(sweep.axis.Direction()).Crossed(radius) * sweep.angle : sweep.along;
    if (way.Magnitude() < LengthTolerance) continue;
    const double rise = normal.Dot(way) / way.Magnitude();
    leaves |= rise > 1e-6, enters |= rise < -1e-6;
  }
  if (leaves && enters) throw KernelFailure("a face would leave the material and enter it at once", {face});
  return leaves - enters;
}

// What a face passes over, with the face at the end of the way.
Tool SweptFace(const TopoDS_Face& face, const FaceSweep& sweep) {
  if (sweep.angle) {
    const bool full = std::abs(sweep.angle) > 2 * std::numbers::pi - 1e-9;
    const gp_Ax1 axis = sweep.angle > 0 ? sweep.axis : sweep.axis.Reversed();
    if (full) return {AsSolid(BRepPrimAPI_MakeRevol(face, axis).Shape()), {}, {}};
    BRepPrimAPI_MakeRevol revolution(face, axis, std::abs(sweep.angle));
    return {AsSolid(revolution.Shape()), {}, {{face, {revolution.LastShape()}}}};
  }
  BRepPrimAPI_MakePrism prism(face, sweep.along);
  Tool tool{AsSolid(prism.Shape()), {}, {{face, {prism.LastShape()}}}};
  if (!sweep.draft) return tool;

  const BRepAdaptor_Surface surface(face);
  if (surface.GetType() != GeomAbs_Plane) throw KernelFailure("only flat faces can get leaning sides", {face});
  std::vector<TopoDS_Face> sides;
  for (const TopoDS_Shape& each : FacesIn(tool.shape))
    if (!each.IsSame(prism.FirstShape()) && !each.IsSame(prism.LastShape())) sides.push_back(TopoDS::Face(each));
  const gp_Pln neutral = sweep.draftFromEnd ? surface.Plane().Translated(sweep.along) : surface.Plane();
  const KernelResult leaning =
      Draft(tool.shape, {{sides, neutral, sweep.pull.value_or(gp_Dir(sweep.along)), sweep.draft}});
  tool.shape = leaning.shape;
  tool.traces[0].images = ImagesOf(tool.traces[0].images, *leaning.history);
  return tool;
}

// The way up to a body ends on it: the piece of a long way that begins at the face.
Tool SweptUpTo(const TopoDS_Face& face, FaceSweep sweep) {
  Bnd_Box room = BoxOf(sweep.upTo);
  room.Add(BoxOf(face));
  sweep.along = sweep.along.Normalized() * (2 * std::sqrt(room.SquareExtent()) + 1);
  const Tool whole = SweptFace(face, sweep);
  SplitPieces pieces;
  if (sweep.upTo.ShapeType() <= TopAbs_SOLID && TopExp_Explorer(sweep.upTo, TopAbs_SOLID).More()) {
    pieces.result = Boolean(BooleanKind::Difference, whole.shape, sweep.upTo, false);
    pieces.above = Lumps(pieces.result.shape);
  } else {
    pieces = SplitBySkin(whole.shape, sweep.upTo);
    pieces.above.insert(pieces.above.end(), pieces.below.begin(), pieces.below.end());
  }
  const BRepTools_History& cut = *pieces.result.history;
  const auto holds = [](const TopoDS_Shape& piece, const Cells& cells) {
    TopTools_IndexedMapOfShape held;
    TopExp::MapShapes(piece, held);
    return std::any_of(cells.begin(), cells.end(), [&](const TopoDS_Shape& cell) { return held.Contains(cell); });
  };
  const Cells start = ImagesOf({face}, cut), end = ImagesOf(whole.traces[0].images, cut);
  Cells old;
  for (const TopoDS_Shape& each : FacesIn(whole.shape))
    for (const TopoDS_Shape& image : ImagesOf({each}, cut)) old.push_back(image);
  for (const TopoDS_Shape& piece : pieces.above) {
    if (!holds(piece, start)) continue;
    if (holds(piece, end)) break;
    Cells ends;
    for (const TopoDS_Shape& each : FacesIn(piece))
      if (std::none_of(old.begin(), old.end(), [&](const TopoDS_Shape& known) { return known.IsSame(each); }))
        ends.push_back(each);
    return {piece, {}, {{face, ends}}};
  }
  throw KernelFailure("the way of the face does not end on the body", {face});
}

// Where one face adds and another one takes away, everything stays as it was.
std::vector<Tool> Disjoint(const std::vector<Tool>& tools) {
  std::vector<Tool> disjoint;
  for (Tool tool : tools) {
    for (const Tool& other : tools) {
      if (other.kind == tool.kind || BoxOf(other.shape).IsOut(BoxOf(tool.shape))) continue;
      const KernelResult rest = Boolean(BooleanKind::Difference, tool.shape, other.shape, false);
      tool.shape = rest.shape;
      // The other face may now be the border of what is left here.
      tool.traces.insert(tool.traces.end(), other.traces.begin(), other.traces.end());
      for (Trace& trace : tool.traces) trace.images = ImagesOf(trace.images, *rest.history);
      tool.traces = Present(tool.traces, tool.shape);
    }
    if (!FacesIn(tool.shape).empty()) disjoint.push_back(tool);
  }
  return disjoint;
}

Tool MirrorImage(const Tool& tool, const gp_Pln& plane) {
  gp_Trsf mirror;
  mirror.SetMirror(plane.Position().Ax2());
  return {AsSolid(BRepBuilderAPI_Transform(tool.shape, mirror, true).Shape()), tool.kind, {}};
}

// A bent face that shows the way its front here and its back there passes over some places twice: no solid comes of it.
bool TurnsItsBack(const TopoDS_Face& face, const gp_Vec& way) {
  constexpr int Steps = 12;
  constexpr double Grazing = 0.01;  // of the cosine
  if (way.Magnitude() < LengthTolerance || FormOf(face).kind == SurfaceKind::Plane) return false;
  double box[4];
  BRepTools::UVBounds(face, box[0], box[1], box[2], box[3]);
  bool front = false, back = false;
  for (int i = 0; i <= Steps; i++)
    for (int j = 0; j <= Steps; j++) {
      const gp_Pnt2d at(box[0] + (box[1] - box[0]) * i / Steps, box[2] + (box[3] - box[2]) * j / Steps);
      const double cosine = gp_Vec(OutwardNormal(face, at)) * way.Normalized();
      if (std::abs(cosine) > Grazing && LocateInFace(face, at) <= 0) (cosine > 0 ? front : back) = true;
    }
  return front && back;
}

// `walls` and the rest of a skin as one skin, or a solid with the rest beside it.
KernelResult SweepSkin(const TopoDS_Shape& skin, const std::vector<TopoDS_Face>& faces, const FaceSweep& sweep) {
  KernelResult swept;
  std::vector<Trace> traces;
  Cells rest, starts(faces.begin(), faces.end());
  const auto isIn = [](const Cells& cells, const TopoDS_Shape& cell) {
    return std::any_of(cells.begin(), cells.end(), [&](const TopoDS_Shape& known) { return known.IsSame(cell); });
  };
  for (const TopoDS_Shape& face : FacesIn(skin))
    if (!isIn(starts, face)) rest.push_back(face);
  for (const TopoDS_Face& face : faces) {
    if (sweep.solidFromSkin && !sweep.angle && TurnsItsBack(face, sweep.along))
      throw KernelFailure("a bent face moves across itself", {face});
    std::vector<Tool> tools{sweep.upTo.IsNull() ? SweptFace(face, sweep) : SweptUpTo(face, sweep)};
    if (sweep.mirror) tools.push_back(MirrorImage(tools[0], *sweep.mirror));
    for (Tool& tool : tools) {
      tool.kind = BooleanKind::Union;
      if (swept.shape.IsNull()) {
        swept.shape = tool.shape;
        traces = tool.traces;
      } else {
        Apply(tool, swept, traces);
      }
    }
  }
  const Cells start = ImagesOf(starts, *swept.history);
  if (!sweep.solidFromSkin) {
    Cells parts = rest;
    for (const TopoDS_Shape& face : FacesIn(swept.shape))
      if (sweep.keepSeams || !isIn(start, face)) parts.push_back(face);
    const KernelResult sewn = Sew(parts);
    for (Trace& trace : traces) trace.images = ImagesOf(trace.images, *sewn.history);
    swept.Then(sewn);
  } else if (sweep.keepRest && !rest.empty()) {
    BRep_Builder builder;
    TopoDS_Compound both;
    builder.MakeCompound(both);
    builder.Add(both, swept.shape);
    builder.Add(both, Sew(rest).shape);
    swept.shape = both;
  }
  ReportPlaces(traces, swept);
  return swept;
}

}  // namespace

// Those that share an edge with others; -1 stands for a free border.
static std::set<int> FacesAround(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  std::set<int> own, around;
  for (const TopoDS_Face& face : faces) own.insert(graph.FindFace(face));
  for (const int face : own)
    for (const int link : graph.LinksOf(face))
      if (const int other = graph.Across(link, face); !own.contains(other)) around.insert(other);
  return around;
}

// True when the way runs along all faces around the moved ones, so that these follow as they would be filled up.
static bool NeighboursRunAlong(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  const FaceGraph graph(solid);
  return std::ranges::all_of(FacesAround(graph, faces), [&](int other) {
    if (other < 0) return false;
    const SurfaceForm form = FormOf(graph.Face(other));
    const gp_Vec direction = form.frame.Direction();
    return form.kind == SurfaceKind::Plane      ? direction.IsNormal(way, 1e-9)
           : form.kind == SurfaceKind::Cylinder ? direction.IsParallel(way, 1e-9)
                                                : false;
  });
}

// Whether faces show the whole of the way a front or a back, as the end of a rod does: the walls that run along the way
// have none, and so cannot close the gap that the faces would leave.
static bool TurnToWay(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  constexpr double Exact = 1e-3;
  gp_Vec area;
  double all = 0;
  for (const TopoDS_Face& face : AsUsedIn(solid, faces)) area += DirectedAreaOf(face), all += RoughAreaOf(face);
  return std::abs(area.Dot(way)) > Exact * all * way.Magnitude();
}

KernelResult SweepFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const FaceSweep& sweep) {
  if (faces.empty()) throw KernelFailure("there are no faces to move", {solid});
  KernelResult result;
  result.shape = solid;
  std::vector<Trace> traces;
  try {
    OCC_CATCH_SIGNALS
    if (IsSkin(solid)) return SweepSkin(solid, faces, sweep);
    const bool plain = !sweep.angle && !sweep.draft && sweep.upTo.IsNull() && !sweep.mirror && !sweep.keepSeams;
    if (plain && NeighboursRunAlong(solid, faces, sweep.along)) {
      gp_Trsf move;
      move.SetTranslation(sweep.along);
      try {
        return MoveFaces(solid, faces, move);
      } catch (const KernelFailure&) {
        // The way runs into something else.
      }
    }
    std::vector<Tool> tools;
    for (const TopoDS_Face& face : AsUsedIn(solid, faces)) {
      FaceSweep own = sweep;
      if (!sweep.upTo.IsNull() && sweep.along.Magnitude() < LengthTolerance)
        own.along = OutwardNormal(face, InnerParameter(face));
      const int side = SideOfWay(face, own);
      if (side == 0) continue;
      Tool tool = sweep.upTo.IsNull() ? SweptFace(face, own) : SweptUpTo(face, own);
      tool.kind = side > 0 ? BooleanKind::Union : BooleanKind::Difference;
      tools.push_back(tool);
      if (sweep.mirror) tools.push_back(MirrorImage(tool, *sweep.mirror));
    }
    for (const Tool& tool : Disjoint(tools)) Apply(tool, result, traces, !sweep.keepSeams);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw KernelFailure("the way of the faces makes no body", {faces.begin(), faces.end()});
  }
  if (FacesIn(result.shape).empty())
    throw KernelFailure("nothing would be left of the solid", {faces.begin(), faces.end()});
  ReportPlaces(traces, result);
  return result;
}

// The ends of tools that the solid has itself.
static void FindEnds(const TopoDS_Shape& solid, std::vector<Tool>& tools) {
  EndGround ground(solid);
  for (Tool& tool : tools) {
    std::vector<TopoDS_Shape> walls;
    for (const Trace& trace : tool.traces) walls.insert(walls.end(), trace.images.begin(), trace.images.end());
    tool.ends = ground.EndsOf(tool.shape, tool.kind, walls);
  }
}

static std::vector<Tool> ToolsOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  std::vector<Tool> tools;
  for (const FormOfFaces& form : FormsOfPieces(solid, faces)) {
    Tool tool{form.body.shape, form.kind, {}};
    for (const TopoDS_Face& face : faces) tool.traces.push_back({face, ImagesOf({face}, *form.body.history)});
    tool.traces = Present(tool.traces, tool.shape);
    tools.push_back(tool);
  }
  FindEnds(solid, tools);
  return tools;
}

// At another place, where it reaches as far as the solid does.
static Tool CopyOf(const Tool& tool, const gp_Trsf& place, EndGround& ground) {
  BRepBuilderAPI_Transform copier(tool.shape, place, true);
  std::vector<OpenEnd> ends;
  for (const OpenEnd& end : tool.ends)
    ends.push_back({TopoDS::Face(copier.ModifiedShape(end.face)), end.outwards.Transformed(place)});
  const KernelResult reached = ground.Reach(copier.Shape(), tool.kind, ends);
  Tool copy{reached.shape, tool.kind, tool.traces};
  for (Trace& trace : copy.traces) {
    for (TopoDS_Shape& image : trace.images) image = copier.ModifiedShape(image);
    trace.images = ImagesOf(trace.images, *reached.history);
  }
  return copy;
}

enum class Contact { None, WithHoles, WithOutline, WithParts };

// Whether a face ends at some edges with whole borders within it, its outline, or just parts of a border. Which one is
// the outline is asked last: it takes long where there are many.
static Contact ContactOf(const TopoDS_Face& face, const TopTools_IndexedMapOfShape& edges) {
  std::vector<TopoDS_Shape> whole;
  bool hasParts = false;
  for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) {
    int shared = 0, all = 0;
    for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next(), all++) shared += edges.Contains(edge.Value());
    if (shared == all) whole.push_back(wire.Value());
    hasParts = hasParts || (shared > 0 && shared < all);
  }
  const TopoDS_Wire outline = whole.empty() ? TopoDS_Wire() : BRepTools::OuterWire(face);
  if (std::ranges::any_of(whole, [&](const TopoDS_Shape& wire) { return wire.IsSame(outline); }))
    return Contact::WithOutline;
  return hasParts ? Contact::WithParts : whole.empty() ? Contact::None : Contact::WithHoles;
}

std::vector<TopoDS_Face> WholeFormOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                     const gp_Vec& way) {
  if (way.Magnitude() < LengthTolerance || !NeighboursRunAlong(solid, faces, way)) return {};
  const FaceGraph graph(solid);
  std::vector<TopoDS_Face> whole = faces;
  TopTools_IndexedMapOfShape edges;
  for (const TopoDS_Face& face : faces) TopExp::MapShapes(face, TopAbs_EDGE, edges);
  for (const int other : FacesAround(graph, faces))
    if (ContactOf(graph.Face(other), edges) == Contact::WithOutline) whole.push_back(graph.Face(other));
  if (int(whole.size()) == graph.NbFaces()) return {};
  for (size_t i = faces.size(); i < whole.size(); ++i) TopExp::MapShapes(whole[i], TopAbs_EDGE, edges);
  const bool standsApart = std::ranges::all_of(FacesAround(graph, whole), [&](int other) {
    return other < 0 || ContactOf(graph.Face(other), edges) <= Contact::WithHoles;
  });
  return standsApart ? whole : std::vector<TopoDS_Face>();
}

namespace {

// Walls about one axis: from where to where along it, by radius.
struct RoundHole {
  gp_Ax2 frame;
  std::map<double, std::pair<double, double>> walls;

  double PlaceOf(const gp_Pnt& point) const { return gp_Vec(frame.Location(), point).Dot(frame.Direction()); }
  bool Holds(const SurfaceForm& form) const {
    return gp_Lin(frame.Axis()).Contains(form.frame.Location(), LengthTolerance) &&
           form.frame.Direction().IsParallel(frame.Direction(), SmoothAngle);
  }
  void Append(const TopoDS_Face& wall, double radius) {
    auto& [low, high] = walls.try_emplace(radius, RealLast(), RealFirst()).first->second;
    for (TopExp_Explorer vertex(wall, TopAbs_VERTEX); vertex.More(); vertex.Next()) {
      const double at = PlaceOf(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())));
      low = std::min(low, at), high = std::max(high, at);
    }
  }
};

}  // namespace

// The round holes that faces were a part of before they ran out of a side and lost the rest of their walls there.
// Nothing for other faces.
static std::vector<Tool> WholeRoundHoles(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                         const gp_Vec& way) {
  std::vector<RoundHole> holes;
  for (const TopoDS_Face& face : AsUsedIn(solid, faces)) {
    const SurfaceForm form = FormOf(face);
    if (!form.frame.Direction().IsNormal(way, 1e-9)) return {};
    if (form.kind == SurfaceKind::Plane) continue;  // a floor or a step
    const gp_Pnt2d inside = InnerParameter(face);
    const gp_Vec toWall(form.frame.Location(), PointAt(face, inside));
    if (form.kind != SurfaceKind::Cylinder || toWall * gp_Vec(OutwardNormal(face, inside)) > 0) return {};
    auto hole = std::ranges::find_if(holes, [&](const RoundHole& each) { return each.Holds(form); });
    if (hole == holes.end()) hole = holes.insert(hole, RoundHole{form.frame.Ax2(), {}});
    hole->Append(face, form.radius);
  }
  std::vector<Tool> tools;
  for (const RoundHole& hole : holes)
    for (const auto& [radius, reach] : hole.walls) {
      const gp_Pnt foot = hole.frame.Location().Translated(gp_Vec(hole.frame.Direction()) * reach.first);
      const gp_Ax2 place(foot, hole.frame.Direction(), hole.frame.XDirection());
      const TopoDS_Shape body = BRepPrimAPI_MakeCylinder(place, radius, reach.second - reach.first).Solid();
      Tool tool{ToNormalForm(body).shape, BooleanKind::Difference, {}};
      for (const TopoDS_Face& face : faces) {
        if (gp_Lin(hole.frame.Axis()).Distance(PointAt(face, InnerParameter(face))) > radius + LengthTolerance)
          continue;
        for (const TopoDS_Face& own : FacesIn(tool.shape))
          if (OnSameSurface(face, own)) tool.traces.push_back({face, {own}});
      }
      tools.push_back(tool);
    }
  FindEnds(solid, tools);
  return tools;
}

KernelResult MoveForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  const auto refusal = [&] {
    return KernelFailure("The faces are no whole form that could be moved.", {faces.begin(), faces.end()});
  };
  if (way.Magnitude() < LengthTolerance) throw refusal();
  const bool runsAlong = NeighboursRunAlong(solid, faces, way);
  if (runsAlong && TurnToWay(solid, faces, way)) throw refusal();
  const std::vector<Tool> tools = runsAlong ? ToolsOf(solid, faces) : WholeRoundHoles(solid, faces, way);
  if (tools.empty()) throw refusal();
  const KernelResult bare = RemoveFaces(solid, faces);
  gp_Trsf place;
  place.SetTranslation(way);
  KernelResult result = bare, same;
  same.shape = bare.shape;
  std::vector<Trace> traces, unused;
  for (const Tool& tool : tools) Apply(tool, same, unused);  // back where it was, it must give the solid
  const double volume = MeasureVolume(solid).amount;
  if (tools.empty() || std::abs(MeasureVolume(same.shape).amount - volume) > 1e-6 * volume) throw refusal();
  EndGround ground(bare.shape);
  for (const Tool& tool : tools) Apply(CopyOf(tool, place, ground), result, traces);
  if (Present(traces, result.shape).empty()) throw refusal();
  ReportPlaces(traces, result);
  return result;
}

// Copies in as few steps as possible, as each costs the whole body: those that lie apart go together, all others in
// their order.
static std::vector<Tool> InSteps(const std::vector<Tool>& copies) {
  struct Step {
    Tool tool;
    std::vector<Bnd_Box> boxes;
  };
  std::vector<Step> steps;
  for (const Tool& copy : copies) {
    const Bnd_Box box = BoxOf(copy.shape);
    const auto meets = [&](const Step& step) {
      return std::ranges::any_of(step.boxes, [&](const Bnd_Box& other) { return !other.IsOut(box); });
    };
    const auto after = std::find_if(steps.rbegin(), steps.rend(), meets).base();
    auto step = std::find_if(after, steps.end(), [&](const Step& each) { return each.tool.kind == copy.kind; });
    if (step == steps.end()) {
      TopoDS_Compound none;
      BRep_Builder().MakeCompound(none);
      step = steps.insert(step, Step{{none, copy.kind, {}}, {}});
    }
    BRep_Builder().Add(step->tool.shape, copy.shape);
    step->tool.traces.insert(step->tool.traces.end(), copy.traces.begin(), copy.traces.end());
    step->boxes.push_back(box);
  }
  std::vector<Tool> tools;
  for (const Step& step : steps) tools.push_back(step.tool);
  return tools;
}

KernelResult RepeatFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                         const std::vector<gp_Trsf>& places, bool leave) {
  const std::vector<Tool> tools = ToolsOf(solid, faces);
  if (tools.empty()) throw KernelFailure("the faces make no form that could be repeated", {faces.begin(), faces.end()});

  KernelResult result;
  result.shape = solid;
  if (leave) result = RemoveFaces(solid, faces);
  const TopoDS_Shape without = result.shape;
  EndGround ground(without);
  std::vector<Trace> traces;
  std::vector<Tool> copies;
  for (const gp_Trsf& place : places) {
    std::vector<Tool> own;
    for (const Tool& tool : tools) own.push_back(CopyOf(tool, place, ground));
    const auto touches = [&](const Tool& copy) {
      return NearestPoints(copy.shape, without).distance < LengthTolerance;
    };
    if (std::ranges::any_of(own, touches)) copies.insert(copies.end(), own.begin(), own.end());
  }
  for (const Tool& step : InSteps(copies)) Apply(step, result, traces);
  traces = Present(traces, result.shape);
  if (traces.empty()) throw KernelFailure("the copies lie beyond the solid", {faces.begin(), faces.end()});
  for (const Trace& trace : traces)
    for (const TopoDS_Shape& image : trace.images) result.history->AddGenerated(trace.origin, image);
  return result;
}

static bool ShareWalls(const std::vector<TopoDS_Shape>& solids) {
  TopTools_MapOfShape faces;
  const auto isKnown = [&](const TopoDS_Shape& face) { return !faces.Add(face); };
  return std::ranges::any_of(solids, [&](auto& solid) { return std::ranges::any_of(FacesIn(solid), isKnown); });
}

// The one that a body touches most, by how much skin both lose when they become one. -1 for a body that touches none.
static int MostTouched(const std::vector<TopoDS_Shape>& volumes, const TopoDS_Shape& body) {
  constexpr double Least = 1e-6;  // of the body's skin
  const double skin = MeasureArea(body).amount;
  double most = Least * skin;
  int touched = -1;
  for (size_t i = 0; i < volumes.size(); i++) {
    if (BoxOf(volumes[i]).IsOut(BoxOf(body))) continue;
    const TopoDS_Shape united = Boolean(BooleanKind::Union, volumes[i], body).shape;
    const double contact = MeasureArea(volumes[i]).amount + skin - MeasureArea(united).amount;
    if (contact > most) most = contact, touched = int(i);
  }
  return touched;
}

// Of volumes that share walls each body joins the one that it touches most, as far as the others leave room for it. So
// the walls stay.
static KernelResult JoinVolumes(const TopoDS_Shape& onto, const TopoDS_Shape& bodies) {
  std::vector<TopoDS_Shape> volumes = Lumps(onto), changed;
  if (!ShareWalls(volumes)) return Boolean(BooleanKind::Union, onto, bodies);
  KernelResult steps;
  const auto apply = [&](BooleanKind how, const TopoDS_Shape& shape, const TopoDS_Shape& tool) {
    const KernelResult step = Boolean(how, shape, tool);
    steps.history->Merge(step.history);
    return step.shape;
  };
  std::set<int> joined;
  for (TopoDS_Shape body : Lumps(bodies)) {
    const int touched = MostTouched(volumes, body);
    for (int i = 0; i < int(volumes.size()); i++)
      if (i != touched && !BoxOf(volumes[i]).IsOut(BoxOf(body)))
        body = apply(BooleanKind::Difference, body, volumes[i]);
    if (touched < 0)
      changed.push_back(body);
    else
      volumes[touched] = apply(BooleanKind::Union, volumes[touched], body), joined.insert(touched);
  }
  std::vector<TopoDS_Shape> others;
  for (int i = 0; i < int(volumes.size()); i++) (joined.contains(i) ? changed : others).push_back(volumes[i]);
  steps.Then(GlueVolumes(changed, others, {}));
  return steps;
}

KernelResult Paste(const TopoDS_Shape& onto, const TopoDS_Shape& body, PasteKind kind) {
  KernelResult closed;
  closed.shape = body;
  if (IsSkin(body)) {
    closed = CloseShell(body);
    if (kind == PasteKind::Automatic)
      kind = BoundedAPocket(body, closed) ? PasteKind::Depression : PasteKind::Protrusion;
  }
  const auto combined = [&](BooleanKind how) {
    const KernelResult step =
        how == BooleanKind::Union ? JoinVolumes(onto, closed.shape) : Boolean(how, onto, closed.shape);
    KernelResult result;
    result.history->Merge(closed.history);
    result.Then(step);
    return result;
  };
  const double before = MeasureVolume(onto).amount;
  const auto changes = [&](const KernelResult& step) {
    return std::abs(MeasureVolume(step.shape).amount - before) > 1e-9 * before;
  };
  if (kind == PasteKind::Depression) {
    const KernelResult hollow = combined(BooleanKind::Difference);
    if (!changes(hollow)) throw KernelFailure("the pasted body does not reach into the solid", {body});
    return hollow;
  }
  const KernelResult united = combined(BooleanKind::Union);
  const bool sticksOut = changes(united);
  return kind == PasteKind::Protrusion || sticksOut ? united : combined(BooleanKind::Difference);
}

}  // namespace kernel
