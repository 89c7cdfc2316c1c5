/*
 * Turns faces of a solid or skin into bodies and adds these to it or cuts them away: to sweep
 * faces along a way, to move, stretch or repeat whole forms, and to paste other bodies. The bodies
 * are FormBody values, which hold a shape, whether it adds or takes away, and traces from the
 * given faces to their images. These have to be taken from the solid before its faces are removed;
 * then they are put in one after the other while the traces follow. Other functions ask beforehand
 * whether moved faces would get beyond the ground that they stand on.
 */
#include "SweepFacesKernel.h"

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopoDS_Solid.hxx>
#include <gp_Lin.hxx>
#include <numbers>

#include "BoxKernel.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "DraftKernel.h"
#include "DriftKernel.h"
#include "ExtendKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "FarSpaceKernel.h"
#include "FormBody.h"
#include "FormFeaturesKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "JoinVolumesKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SolidLocator.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

using Cells = std::vector<TopoDS_Shape>;

// Refuses whatever came out as less than a solid, as when a flat face slides within its own plane.
// A face swept against its normal may give a solid that is inside out, and a Boolean would take
// that for all the space around it, so the shell is oriented here.
TopoDS_Shape AsSolid(const TopoDS_Shape& shape) {
  if (shape.ShapeType() != TopAbs_SOLID) throw KernelFailure("a face passes over nothing", {shape});
  TopoDS_Solid solid = TopoDS::Solid(shape);
  BRepLib::OrientClosedSolid(solid);
  return solid;
}

// The faces with the side on which the solid uses them, whatever way the caller holds them.
std::vector<TopoDS_Face> AsUsedIn(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  // The map compares shapes without their orientation. So a face held the wrong way round is
  // found, too, and what the map holds has the orientation that it has in the solid.
  const TopTools_IndexedMapOfShape used = CellsIn(solid, TopAbs_FACE);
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
  // Only an inner point and the middle of each edge are probed. A bent face that turns between
  // these places is not noticed here.
  std::vector<gp_Pnt2d> at{InnerParameter(face)};
  for (const TopoDS_Edge& each : EachEdge(face)) {
    at.push_back(ParameterOn(face, each, ParameterAt(each, 0.5)));
  }
  bool leaves = false, enters = false;
  for (const gp_Pnt2d& parameter : at) {
    const gp_Vec normal = OutwardNormal(face, parameter);
    const gp_Vec radius(sweep.axis.Location(), PointAt(face, parameter));
    // In a turn each point moves across its radius. With the axis along Z and an angle of 0.5, the
    // point (2, 0, 0) gets the way (0, 1, 0); a face that looks to +Y leaves the material there,
    // and with an angle of -0.5 it enters it.
    const gp_Vec way = sweep.angle ? gp_Vec(sweep.axis.Direction()).Crossed(radius) * sweep.angle : sweep.along;
    // A point on the axis stays where it is and tells nothing about the side.
    if (way.Magnitude() < LengthTolerance) continue;
    // Divided by the length of the way this is a cosine, so the limit below does not depend on how
    // far the face moves.
    const double rise = normal.Dot(way) / way.Magnitude();
    leaves |= rise > 1e-6, enters |= rise < -1e-6;
  }
  if (leaves && enters) throw KernelFailure("a face would leave the material and enter it at once", {face});
  return leaves - enters;
}

// What a face passes over, with the face at the end of the way.
FormBody SweptFace(const TopoDS_Face& face, const FaceSweep& sweep) {
  // An angle goes before everything else: the straight way and the draft are not looked at then.
  if (sweep.angle) {
    const bool full = std::abs(sweep.angle) > 2 * std::numbers::pi - 1e-9;
    // A turn backwards becomes one forwards around the reversed axis, so -90 degrees around Z are
    // 90 degrees around -Z.
    const gp_Ax1 axis = sweep.angle > 0 ? sweep.axis : sweep.axis.Reversed();
    // After a full turn the face is back at its start and lies inside the body. There is no end
    // face, so the body has no trace.
    if (full) return {AsSolid(BRepPrimAPI_MakeRevol(face, axis).Shape()), {}, {}};
    BRepPrimAPI_MakeRevol revolution(face, axis, std::abs(sweep.angle));
    return {AsSolid(revolution.Shape()), {}, {{face, {TopoDS::Face(revolution.LastShape())}}}};
  }
  BRepPrimAPI_MakePrism prism(face, sweep.along);
  FormBody tool{AsSolid(prism.Shape()), {}, {{face, {TopoDS::Face(prism.LastShape())}}}};
  if (!sweep.draft) return tool;

  const BRepAdaptor_Surface surface(face);
  if (surface.GetType() != GeomAbs_Plane) throw KernelFailure("only flat faces can get leaning sides", {face});
  // Neither the face itself nor its copy at the end may lean, only what lies between them.
  std::vector<TopoDS_Face> sides;
  for (const TopoDS_Shape& each : FacesIn(tool.shape))
    if (!each.IsSame(prism.FirstShape()) && !each.IsSame(prism.LastShape())) sides.push_back(TopoDS::Face(each));
  // The sides turn about their lines on this plane, so the outline keeps its size there: at the
  // end of the way, or at the face where it begins.
  const gp_Pln neutral = sweep.draftFromEnd ? surface.Plane().Translated(sweep.along) : surface.Plane();
  const KernelResult leaning =
      Draft(tool.shape, {{sides, neutral, sweep.pull.value_or(gp_Dir(sweep.along)), sweep.draft}});
  tool.shape = leaning.shape;
  // Leaning replaces the faces of the prism. Without this step the trace would still name the end
  // face from before.
  tool.traces[0].images = ImagesOf(tool.traces[0].images, *leaning.history);
  return tool;
}

// The way up to a body ends on it: the piece of a long way that begins at the face.
FormBody SweptUpTo(const TopoDS_Face& face, FaceSweep sweep) {
  Bnd_Box room = BoxOf(sweep.upTo);
  room.Add(BoxOf(face));
  // Only the direction of the way counts here. Twice the diagonal of the box around face and
  // target, plus 1, gets past the target from anywhere on the face: a box of 3 by 4 by 12 has a
  // diagonal of 13 and gives a way of 27.
  sweep.along = sweep.along.Normalized() * (2 * std::sqrt(room.SquareExtent()) + 1);
  const FormBody whole = SweptFace(face, sweep);
  SplitPieces pieces;
  // Shape types are numbered from compounds downwards, so this lets in compounds, compsolids and
  // solids. The explorer then makes sure that there is a solid in it; a compound of mere faces is
  // taken for a skin.
  if (sweep.upTo.ShapeType() <= TopAbs_SOLID && TopExp_Explorer(sweep.upTo, TopAbs_SOLID).More()) {
    pieces.result = Boolean(BooleanKind::Difference, whole.shape, sweep.upTo, false);
    pieces.above = Lumps(pieces.result.shape);
  } else {
    pieces = SplitBySkin(whole.shape, sweep.upTo);
    // Which side of the skin is above depends on how that is oriented, not on the way. So the
    // pieces of both sides are searched.
    pieces.above.insert(pieces.above.end(), pieces.below.begin(), pieces.below.end());
  }
  const BRepTools_History& cut = *pieces.result.history;
  const auto holds = [](const TopoDS_Shape& piece, const std::vector<TopoDS_Face>& faces) {
    const TopTools_IndexedMapOfShape held = CellsIn(piece, TopAbs_FACE);
    return std::ranges::any_of(faces, [&](const TopoDS_Face& face) { return held.Contains(face); });
  };
  // Cutting may have split or replaced both faces, so the pieces are compared with their images,
  // not with the faces themselves.
  const std::vector<TopoDS_Face> start = ImagesOf(std::vector{face}, cut), end = ImagesOf(whole.traces[0].images, cut);
  const std::vector<TopoDS_Face> old = ImagesOf(FacesIn(whole.shape), cut);
  for (const TopoDS_Shape& piece : pieces.above) {
    if (!holds(piece, start)) continue;
    // The piece runs from the face to the far end of the long way, so the target did not close it
    // off, and the search ends in the failure below.
    if (holds(piece, end)) break;
    // What is not from the skin of the long body was made by the cut. These faces lie on the
    // target and are where the moved face ends up.
    std::vector<TopoDS_Face> ends = FacesIn(piece);
    std::erase_if(ends, [&](const TopoDS_Face& each) { return HasCell(old, each); });
    return {piece, {}, {{face, ends}}};
  }
  throw KernelFailure("the way of the face does not end on the body", {face});
}

// Where one face adds and another one takes away, everything stays as it was.
std::vector<FormBody> Disjoint(const std::vector<FormBody>& tools) {
  // Each tool is cut by the tools of the other kind as they were given, not as they are after
  // cutting, so both lose the same overlap. If one adds from 0 to 4 and another takes away from 3
  // to 6, then 0 to 3 and 4 to 6 are left, and nothing happens between 3 and 4.
  std::vector<FormBody> disjoint;
  for (FormBody tool : tools) {
    for (const FormBody& other : tools) {
      // This also skips the tool itself, as it is of its own kind. Tools of one kind may overlap
      // without harm.
      if (other.kind == tool.kind || BoxOf(other.shape).IsOut(BoxOf(tool.shape))) continue;
      const KernelResult rest = Boolean(BooleanKind::Difference, tool.shape, other.shape, false);
      tool.shape = rest.shape;
      // The other face may now be the border of what is left here.
      tool.traces.insert(tool.traces.end(), other.traces.begin(), other.traces.end());
      // The traces have to follow the cut before they are sifted: Present then keeps what is still
      // on the tool.
      Follow(tool.traces, *rest.history);
      tool.traces = Present(tool.traces, tool.shape);
    }
    if (!FacesIn(tool.shape).empty()) disjoint.push_back(tool);
  }
  return disjoint;
}

// The mirror image keeps the kind of the tool but gets no traces, so its faces are not reported as
// images of the moved ones.
FormBody MirrorImage(const FormBody& tool, const gp_Pln& plane) {
  gp_Trsf mirror;
  mirror.SetMirror(plane.Position().Ax2());
  return {AsSolid(BRepBuilderAPI_Transform(tool.shape, mirror, true).Shape()), tool.kind, {}};
}

// A bent face that shows the way its front here and its back there passes over some places twice: no solid comes of it.
bool TurnsItsBack(const TopoDS_Face& face, const gp_Vec& way) {
  // The face is probed on a grid of 13 by 13 places of its parameter range, and those outside its
  // borders do not count. Where the way nearly grazes the face, neither side is noted, or a half
  // cylinder moved straight out would be refused for rounding at its rims.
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
  Traces traces;
  Cells rest, starts(faces.begin(), faces.end());
  // A skin has no material that could tell adding from taking away. So all swept bodies are
  // united, and the faces that stay are set apart for later.
  for (const TopoDS_Shape& face : FacesIn(skin))
    if (!HasCell(starts, face)) rest.push_back(face);
  for (const TopoDS_Face& face : faces) {
    // Without a solid to be made, or with a turn, this test is left out.
    if (sweep.solidFromSkin && !sweep.angle && TurnsItsBack(face, sweep.along))
      throw KernelFailure("a bent face moves across itself", {face});
    std::vector<FormBody> tools{sweep.upTo.IsNull() ? SweptFace(face, sweep) : SweptUpTo(face, sweep)};
    if (sweep.mirror) tools.push_back(MirrorImage(tools[0], *sweep.mirror));
    for (FormBody& tool : tools) {
      tool.kind = BooleanKind::Union;
      if (swept.shape.IsNull()) {
        // There is nothing to unite the first body with, so it becomes the start, together with
        // its traces.
        swept.shape = tool.shape;
        traces = tool.traces;
      } else {
        Put(tool, swept, traces);
      }
    }
  }
  // The union may have changed the start faces, so they are looked up in its history before they
  // are left out of the skin.
  const Cells start = ImagesOf(starts, *swept.history);
  if (!sweep.solidFromSkin) {
    // The swept body is opened where it began and sewn to the faces that stay. With keepSeams the
    // start faces remain as a wall between them. The traces have to follow the sewing, as it may
    // replace faces.
    Cells parts = rest;
    for (const TopoDS_Shape& face : FacesIn(swept.shape))
      if (sweep.keepSeams || !HasCell(start, face)) parts.push_back(face);
    const KernelResult sewn = Sew(parts);
    Follow(traces, *sewn.history);
    swept.Then(sewn);
  } else if (sweep.keepRest && !rest.empty()) {
    // The faces that stay are only put beside the solid in a compound, not joined with it.
    swept.shape = CompoundOf({swept.shape, Sew(rest).shape});
  }
  ReportPlaces(traces, swept);
  return swept;
}

}  // namespace

// Those that share an edge with others; -1 stands for a free border.
static std::set<int> FacesAround(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  const std::set<int> own = NumbersOf(graph, faces);
  std::set<int> around;
  for (const int face : own)
    for (const int other : graph.NeighboursOf(face))
      if (!own.contains(other)) around.insert(other);
  return around;
}

// True when the way runs along all faces around the moved ones, so that these follow as they would be filled up.
static bool NeighboursRunAlong(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  // A free border spoils it, as nothing could follow there. Faces without any neighbours pass.
  return std::ranges::all_of(FacesAround(graph, faces),
                             [&](int other) { return other >= 0 && IsUpright(graph.Face(other), way, 1e-9); });
}

bool TurnToWay(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  constexpr double Exact = 1e-3;
  // The directed areas of faces add up as vectors, so opposite walls cancel out. A pad with a top
  // of 10 and four walls of 5 each has 10 left along its height: moved upwards it turns to the
  // way, as 10 is more than a thousandth of 30, but moved sideways 0 is left, and it does not.
  gp_Vec area;
  double all = 0;
  for (const TopoDS_Face& face : AsUsedIn(solid, faces)) area += DirectedAreaOf(face), all += RoughAreaOf(face);
  return std::abs(area.Dot(way)) > Exact * all * way.Magnitude();
}

// What the faces add and take away.
static std::vector<FormBody> FormsSwept(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                        const FaceSweep& sweep) {
  std::vector<FormBody> tools;
  for (const TopoDS_Face& face : AsUsedIn(solid, faces)) {
    FaceSweep own = sweep;
    // Towards a target without a given way, each face goes along its own normal, so the way is
    // worked out per face.
    if (!sweep.upTo.IsNull() && sweep.along.Magnitude() < LengthTolerance)
      own.along = OutwardNormal(face, InnerParameter(face));
    const int side = SideOfWay(face, own);
    // A face that slides along itself passes over no volume and would make no solid.
    if (side == 0) continue;
    FormBody tool = sweep.upTo.IsNull() ? SweptFace(face, own) : SweptUpTo(face, own);
    // The kind has to be set before the mirror image is made, as that takes it over.
    tool.kind = side > 0 ? BooleanKind::Union : BooleanKind::Difference;
    tools.push_back(tool);
    if (sweep.mirror) tools.push_back(MirrorImage(tool, *sweep.mirror));
  }
  return Disjoint(tools);
}

// What is added is all of material then, and nothing is left of what is taken away. A moved face may take the walls of
// a hole along that it covers, and the kernel misses where a slanted wall crosses the round one that it begins at.
static bool IsSweptEvenly(const std::vector<FormBody>& tools, const TopoDS_Shape& result) {
  // Within a tool there must be either only material or only empty space, so no face of the result
  // may run through it. Any such face betrays a Boolean or a move that went wrong, whichever kind
  // the tool is.
  constexpr int Dense = 5;  // such a wall may be left in it by a small part
  return std::ranges::none_of(tools, [&](const FormBody& tool) {
    const Bnd_Box room = BoxOf(tool.shape);
    SolidLocator inside(tool.shape);
    return std::ranges::any_of(EachFace(result), [&](const TopoDS_Face& face) {
      if (room.IsOut(BoxOf(face))) return false;
      std::vector<gp_Pnt2d> places = FaceRange(face).Spread(Dense);
      // A slim face may fall between the places that are spread over it, so its inner point is
      // tried as well.
      places.push_back(InnerParameter(face));
      return std::ranges::any_of(places, [&](const gp_Pnt2d& at) {
        const gp_Pnt place = PointAt(face, at);
        // Faces on the skin of the tool are to be expected. The tolerance keeps them out, and so
        // does the demand that the place lies inside its face and not on the border. The box comes
        // first because it is cheap.
        return !room.IsOut(place) && inside.Locate(place, 10 * LengthTolerance) < 0 && LocateInFace(face, at) < 0;
      });
    });
  });
}

// Where the faces around them run along the way, these just follow. Nothing where that comes to more or less.
static std::optional<KernelResult> MovedStraight(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                 const FaceSweep& sweep) {
  // Whatever needs more than a plain shift has to go through the tools.
  const bool isPlain = !sweep.angle && !sweep.draft && sweep.upTo.IsNull() && !sweep.mirror && !sweep.keepSeams;
  if (!isPlain || !NeighboursRunAlong(FaceGraph(solid), faces, sweep.along)) return {};
  // A failure of the move is not passed on: the caller then goes the longer way with Booleans.
  const auto moved = OrNone([&] { return std::optional(MoveFaces(solid, faces, ShiftBy(sweep.along))); });
  if (!moved) return {};
  const auto tools = OrNone([&] { return std::optional(FormsSwept(solid, faces, sweep)); });  // bent ones may have none
  // Without tools there is nothing to compare with, and the move is taken as it is. Otherwise a
  // move that leaves faces within the tools is dropped.
  return !tools || IsSweptEvenly(*tools, moved->shape) ? moved : std::nullopt;
}

KernelResult SweepFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const FaceSweep& sweep) {
  if (faces.empty()) throw KernelFailure("there are no faces to move", {solid});
  KernelResult result{solid};
  Traces traces;
  // Made ahead because it is thrown from two places: when the kernel fails, and when it gives a
  // result that does not fit the tools.
  const KernelFailure noBody("the way of the faces makes no body", {faces.begin(), faces.end()});
  try {
    // Turns signals such as access violations in the modelling library into exceptions, where the
    // platform supports that, so that they reach the handler below.
    OCC_CATCH_SIGNALS
    if (IsSkin(solid)) return SweepSkin(solid, faces, sweep);
    // Moving the faces goes before the Booleans, as then the faces around them stay and just
    // follow.
    if (const auto moved = MovedStraight(solid, faces, sweep)) return *moved;
    const std::vector<FormBody> tools = FormsSwept(solid, faces, sweep);
    for (const FormBody& tool : tools) Put(tool, result, traces, !sweep.keepSeams);
    if (!IsSweptEvenly(tools, result.shape)) throw noBody;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw noBody;
  }
  // Faces that pass over the whole solid take all of it away. The Boolean itself does not fail
  // then, so the empty result is caught here.
  if (FacesIn(result.shape).empty())
    throw KernelFailure("nothing would be left of the solid", {faces.begin(), faces.end()});
  ReportPlaces(traces, result);
  return result;
}

static void FindEnds(const TopoDS_Shape& solid, std::vector<FormBody>& forms) {
  EndGround ground(solid);
  for (FormBody& form : forms) ground.FindEnds(form);
}

// The ends are looked up in the solid while the form is still part of it, so call this before the
// faces are removed.
static std::vector<FormBody> FormsWithEnds(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  std::vector<FormBody> forms = FormsOfPieces(solid, faces);
  FindEnds(solid, forms);
  return forms;
}

// At another place, where it reaches as far as the solid does.
static FormBody CopyOf(const FormBody& form, const gp_Trsf& place, EndGround& ground) {
  FormBody copy = form.At(place);
  ground.Reach(copy);
  return copy;
}

// The order of the values counts: WholeFormOf accepts everything up to WithHoles with a single
// comparison.
enum class Contact { None, WithHoles, WithOutline, WithParts };

// Whether a face ends at some edges with whole borders within it, its outline, or just parts of a border. Which one is
// the outline is asked last: it takes long where there are many.
static Contact ContactOf(const TopoDS_Face& face, const TopTools_IndexedMapOfShape& edges) {
  std::vector<TopoDS_Shape> whole;
  bool hasParts = false;
  for (const TopoDS_Shape& wire : EachPart(face)) {
    // Counted per border: if 4 of 4 edges are shared, the border is whole; if 2 of 4 are, the face
    // only has parts.
    int shared = 0, all = 0;
    for (TopoDS_Iterator edge(wire); edge.More(); edge.Next(), all++) shared += edges.Contains(edge.Value());
    if (shared == all) whole.push_back(wire);
    hasParts = hasParts || (shared > 0 && shared < all);
  }
  const TopoDS_Wire outline = whole.empty() ? TopoDS_Wire() : BRepTools::OuterWire(face);
  // The outline goes before parts, and parts before holes. So WithHoles means that no border is
  // shared in part.
  if (HasCell(whole, outline)) return Contact::WithOutline;
  return hasParts ? Contact::WithParts : whole.empty() ? Contact::None : Contact::WithHoles;
}

// Completes faces to a form that can be shifted across its ground. If only the walls around a pad
// are given and it moves sideways, its top has its whole outline on them and is added, while the
// ground only has a hole there and stays. An empty result means that there is no such form.
std::vector<TopoDS_Face> WholeFormOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                     const gp_Vec& way) {
  if (way.Magnitude() < LengthTolerance) return {};
  const FaceGraph graph(solid);
  if (!NeighboursRunAlong(graph, faces, way)) return {};
  std::vector<TopoDS_Face> whole = faces;
  TopTools_IndexedMapOfShape edges;
  for (const TopoDS_Face& face : faces) TopExp::MapShapes(face, TopAbs_EDGE, edges);
  for (const int other : FacesAround(graph, faces))
    if (ContactOf(graph.Face(other), edges) == Contact::WithOutline) whole.push_back(graph.Face(other));
  // If the form is the whole solid, there is no ground left on which it could move.
  if (int(whole.size()) == graph.NbFaces()) return {};
  // The added faces bring edges of their own, and these have to be known before the contact with
  // the remaining faces is judged.
  for (size_t i = faces.size(); i < whole.size(); ++i) TopExp::MapShapes(whole[i], TopAbs_EDGE, edges);
  const bool standsApart = std::ranges::all_of(FacesAround(graph, whole), [&](int other) {
    return other < 0 || ContactOf(graph.Face(other), edges) <= Contact::WithHoles;
  });
  // Where the form cuts into outlines around it, as at the side of a plate, it still passes if its
  // areas cancel out along the way.
  return standsApart || !TurnToWay(solid, whole, way) ? whole : std::vector<TopoDS_Face>();
}

// The borders of a flat face but for some of them, looked at only where a place lies close: there may be very many.
class GroundBorders {
 public:
  // One edge in `without` is enough to leave out its whole border. Otherwise the hole that the
  // moved faces have in the ground would count as beyond the ground, and even a tiny move would
  // seem to leave it.
  GroundBorders(const TopoDS_Face& ground, const TopTools_IndexedMapOfShape& without) : _Frame(FormOf(ground).frame) {
    for (const TopoDS_Shape& wire : EachPart(ground)) {
      Bnd_Box box;
      bool isOne = true;
      for (TopoDS_Iterator it(wire); it.More() && isOne; it.Next()) {
        const TopoDS_Edge& edge = TopoDS::Edge(it.Value());
        isOne = !without.Contains(edge);
        for (const double fraction : {0., 0.5}) box.Add(PointAt(edge, fraction));
      }
      if (!isOne) continue;
      box.Enlarge(std::sqrt(box.SquareExtent()) / 4 + LengthTolerance);  // what bends between these places
      _Borders.emplace_back(box, wire);
    }
  }
  bool Hold(const gp_Pnt& place) const {
    // Each border around the place turns the answer over: within the outline alone it is true,
    // within the outline and a hole in it, it is false again.
    bool isInside = false;
    for (const auto& [box, border] : _Borders)
      if (!box.IsOut(place)) isInside ^= RunsAround(border, place);
    return isInside;
  }

 private:
  bool RunsAround(const TopoDS_Shape& border, const gp_Pnt& place) const {
    constexpr double BESIDE = 1.7e-6;  // corners often lie exactly beside each other, but for the last digits
    const auto flat = [&](const gp_Pnt& point) {
      // The place becomes the origin of the plane, so that only crossings with the positive X axis
      // have to be counted.
      const gp_Vec from(place, point);
      return gp_XY(from.Dot(_Frame.XDirection()), from.Dot(_Frame.YDirection()) + BESIDE);
    };
    bool isAround = false;
    for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(border)) {
      // One chord is exact for a line; other curves are followed with 32.
      const int steps = FormOf(edge).kind == CurveKind::Line ? 1 : 32;
      for (int i = 0; i < steps; i++) {
        const gp_XY from = flat(PointAt(edge, double(i) / steps)), to = flat(PointAt(edge, double(i + 1) / steps));
        // An odd number of crossings means inside. A chord from (2, -1) to (4, 1) meets the axis
        // at (2 * 1 - 4 * -1) / 2 = 3, which is more than 0 and counts. The first test makes sure
        // that the ends differ in Y, so the division is never by zero.
        isAround ^=
            (from.Y() <= 0) != (to.Y() <= 0) && 0 < (from.X() * to.Y() - to.X() * from.Y()) / (to.Y() - from.Y());
      }
    }
    return isAround;
  }

  const gp_Ax3 _Frame;
  std::vector<std::pair<Bnd_Box, TopoDS_Shape>> _Borders;
};

// Where a place on an edge gets to.
using Carry = std::function<gp_Pnt(const TopoDS_Edge& rim, const gp_Pnt& place)>;

// Whether edges on a face, once they have moved, lie beyond that somewhere, or where something else stands on it.
static bool GetBeyond(const TopoDS_Face& ground, const std::vector<TopoDS_Edge>& rims, const Carry& carry) {
  TopTools_IndexedMapOfShape own;
  for (const TopoDS_Edge& rim : rims) own.Add(rim);
  std::optional<GroundBorders> borders;
  // Flat ground is tested against its borders without the moved ones. On any other, the place is
  // projected onto the surface first, as the move may have lifted it off.
  if (IsFlat(ground)) borders.emplace(ground, own);
  return std::ranges::any_of(rims, [&](const TopoDS_Edge& rim) {
    return std::ranges::any_of(std::array{0., 0.25, 0.5, 0.75}, [&](double fraction) {
      const gp_Pnt place = carry(rim, PointAt(rim, fraction));
      return borders ? !borders->Hold(place) : LocateInFace(ground, ProjectOnSurface(ground, place).parameter) > 0;
    });
  });
}

// The edges that some faces have on each of the others.
static std::map<int, std::vector<TopoDS_Edge>> RimsOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  // Free borders are left out, as there is no ground behind them. Several edges on the same face
  // come together in one entry.
  const std::set<int> own = NumbersOf(graph, faces);
  std::map<int, std::vector<TopoDS_Edge>> rims;
  for (const int face : own)
    for (const auto [link, other] : graph.Around(face))
      if (other >= 0 && !own.contains(other)) rims[other].push_back(graph.Edge(link));
  return rims;
}

// Whether an edge belongs to a border within a flat face, which runs the other way round than the one around it.
static bool IsOnInnerBorder(const TopoDS_Face& flat, const TopoDS_Edge& rim) {
  if (!IsFlat(flat)) return false;
  const gp_Vec normal = OutwardNormal(flat, gp_Pnt2d(0, 0));  // the same everywhere: it may have thousands of holes
  TopoDS_Iterator wire(flat);
  const auto holdsRim = [&] {
    TopoDS_Iterator edge(wire.Value());
    while (edge.More() && !edge.Value().IsSame(rim)) edge.Next();
    // The iterator stays at the border that was found, and the area below is taken of that one.
    return edge.More();
  };
  while (wire.More() && !holdsRim()) wire.Next();
  if (!wire.More()) return false;
  // Any place in the plane will do to measure from; one on the border keeps the numbers small.
  const gp_Pnt from = PointAt(rim, 0);
  double area = 0;
  for (const TopoDS_Edge& edge : EachEdge(wire.Value())) {
    for (const double fraction : {0., 0.5}) {
      const gp_Vec first(from, PointAt(edge, fraction)), last(from, PointAt(edge, fraction + 0.5));
      // The sum is twice the area, with its sign. A unit square that runs counterclockwise around
      // the normal gives 2, and one that runs the other way, as around a hole, gives -2. Points
      // follow the curve and not the edge, so reversed edges have to change the sign.
      area += first.Crossed(last).Dot(normal) * (edge.Orientation() == TopAbs_REVERSED ? -1 : 1);
    }
  }
  return area < 0;
}

// Whether faces that run across a face, from side to side or all around it, get beyond the end of that.
static bool GetBeyondEnd(const FaceGraph& graph, const std::map<int, std::vector<TopoDS_Edge>>& rims, int ground,
                         const gp_Vec& way) {
  // The ground may consist of several faces on one surface, so the farthest rim and the farthest
  // end are taken over all of them. With the rim at 30, a way of 5 and the end at 34, the form
  // gets beyond, as 35 is more than 34.
  const auto farthest = [&](const auto& shapes) { return CornerReach(CompoundOf(shapes), way).second; };
  double rim = RealFirst(), end = RealFirst();
  for (const auto& [other, own] : rims)
    if (OnSameSurface(graph.Face(other), graph.Face(ground))) {
      rim = std::max(rim, farthest(own));
      end = std::max(end, farthest(ContinuedFace(graph, graph.Face(other))));
    }
  return rim + way.Magnitude() > end + LengthTolerance;
}

// Whether the outer border of a face goes along with these, over a round or bevel between them, as where the wall of a
// tray moves with both of its sides.
static bool GoesAlong(const FaceGraph& graph, int ground, const std::vector<TopoDS_Face>& faces) {
  // Looks two steps away: from the outer border of the ground to a face beside it that does not
  // move itself, and from there to one that does.
  const std::set<int> own = NumbersOf(graph, faces);
  return std::ranges::any_of(graph.Around(ground), [&](const auto& across) {
    const auto [link, ribbon] = across;
    return ribbon >= 0 && !own.contains(ribbon) && !IsOnInnerBorder(graph.Face(ground), graph.Edge(link)) &&
           std::ranges::any_of(graph.Around(ribbon), [&](const auto& next) { return own.contains(next.second); });
  });
}

bool LeaveTheirGround(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  const FaceGraph graph(solid);
  const std::map<int, std::vector<TopoDS_Edge>> all = RimsOf(graph, faces);
  // Only several faces that keep their balance across the way count as a form that slides along
  // its ground. A single wall that moves outwards does not.
  const bool isForm = faces.size() > 1 && NeighboursRunAlong(graph, faces, way) && !TurnToWay(solid, faces, way);
  return std::ranges::any_of(all, [&](const auto& each) {
    const auto& [ground, rims] = each;
    // The first edge stands for all that the faces have on this ground. On an inner border the
    // moved edges must stay on the ground; on others only the end of the surface is asked for.
    if (IsOnInnerBorder(graph.Face(ground), rims.front()))
      return !GoesAlong(graph, ground, faces) &&
             GetBeyond(graph.Face(ground), rims, [&](auto&, const gp_Pnt& place) { return place.Translated(way); });
    return isForm && GetBeyondEnd(graph, all, ground, way);
  });
}

bool TurnOffTheirGround(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& turn) {
  const FaceGraph graph(solid);
  const auto carry = [&](auto&, const gp_Pnt& place) { return place.Transformed(turn); };
  return std::ranges::any_of(RimsOf(graph, faces), [&](const auto& each) {
    const TopoDS_Face& ground = graph.Face(each.first);
    if (!IsOnInnerBorder(ground, each.second.front())) return false;
    const gp_Pln plane = PlaneNear(ground), turned = plane.Transformed(turn);
    // The question only makes sense if the ground comes to lie on itself. A turn that tilts its
    // plane, lifts it or turns it over gives false here.
    const bool staysOnIt = plane.Distance(turned.Location()) < LengthTolerance &&
                           turned.Axis().Direction().IsEqual(plane.Axis().Direction(), SmoothAngle);
    return staysOnIt && GetBeyond(ground, each.second, carry);
  });
}

// Whether a pad that grows covers all that it stands on, as a step of a shaft does that gets wider than the one beside
// it: reaching down to other ground, it would swallow that.
static bool CoversGround(const TopoDS_Face& ground, const std::vector<TopoDS_Edge>& rims, double distance) {
  // Every probed place on the outline must be closer to the rims than the growth. If the ground is
  // a ring 2 wide around a step, growing by 3 covers it and growing by 1 does not.
  if (distance <= 0) return false;
  const TopoDS_Compound rim = CompoundOf(rims);
  return std::ranges::all_of(EachPart<TopoDS_Edge>(BRepTools::OuterWire(ground)), [&](const TopoDS_Edge& edge) {
    return std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75}, [&](double fraction) {
      return NearestPoints(BRepBuilderAPI_MakeVertex(PointAt(edge, fraction)), rim).distance < distance;
    });
  });
}

bool OutgrowTheirGround(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, double distance) {
  const FaceGraph graph(solid);
  const auto carry = [&](const TopoDS_Edge& rim, const gp_Pnt& place) {
    // The rim lies between the ground and a growing face, in either order. The one of the two that
    // grows gives the direction in which the edge moves.
    const FaceGraph::Link& link = graph.Links()[graph.FindLink(rim)];
    const TopoDS_Face& own = graph.Face(HasCell(faces, graph.Face(link.first)) ? link.first : link.second);
    return place.Translated(gp_Vec(OutwardNormal(own, place)) * distance);
  };
  return std::ranges::any_of(RimsOf(graph, faces), [&](const auto& each) {
    const auto& [ground, rims] = each;
    return IsOnInnerBorder(graph.Face(ground), rims.front()) && GetBeyond(graph.Face(ground), rims, carry) &&
           !CoversGround(graph.Face(ground), rims, distance);
  });
}

// Those that lie on a form with both their sides.
static std::vector<BevelToKeep> BevelsOn(const FormBody& form, const std::vector<BevelToKeep>& bevels) {
  // Tells for each face of the solid which one it is on the form, so that the bevels can be
  // carried over like through any other step.
  BRepTools_History toForm;
  for (const Trace& trace : form.traces)
    for (const TopoDS_Face& image : trace.images) toForm.AddModified(trace.origin, image);
  std::vector<BevelToKeep> own = ImagesOf(bevels, toForm);
  const TopTools_IndexedMapOfShape there = CellsIn(form.shape, TopAbs_FACE);
  // An empty list is elsewhere, too, so a bevel that lost a side altogether is dropped along with
  // those that lie on another form.
  const auto isElsewhere = [&](const std::vector<TopoDS_Face>& part) {
    return std::ranges::none_of(part, [&](const TopoDS_Face& face) { return there.Contains(face); });
  };
  std::erase_if(own, [&](const BevelToKeep& bevel) {
    return isElsewhere(bevel.faces) || isElsewhere(bevel.sides[0]) || isElsewhere(bevel.sides[1]);
  });
  return own;
}

KernelResult StretchForm(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                         const std::vector<BevelToKeep>& bevels, const FacesChange& change) {
  const auto refusal = [&] { return KernelFailure("They are no walls of one form.", {faces.begin(), faces.end()}); };
  const FaceGraph graph(solid);
  const std::vector<FormFeature> all = RecogniseForms(graph);
  const auto holds = [&](const FormFeature& form) {
    return std::ranges::all_of(faces, [&](const TopoDS_Face& face) { return HasCell(form.faces, face); });
  };
  const auto form = std::ranges::find_if(all, holds);
  // A form on which others stand is refused: removing it would take away the ground of these.
  if (form == all.end() || std::ranges::count(all, int(form - all.begin()), &FormFeature::on) > 0) throw refusal();
  // The bodies are taken while the form is still there. After that the solid is closed without it,
  // each body is changed on its own, and then put back.
  std::vector<FormBody> tools = FormsWithEnds(solid, form->faces);
  KernelResult result = RemoveFaces(solid, form->faces);
  EndGround ground(result.shape);
  Traces traces;
  for (FormBody& tool : tools) {
    // Of the given faces this body may have only some, or none. In the latter case it goes back
    // unchanged.
    std::vector<TopoDS_Face> moved;
    for (const Trace& trace : tool.traces)
      if (HasCell(faces, trace.origin)) moved.insert(moved.end(), trace.images.begin(), trace.images.end());
    if (!moved.empty())
      tool.Then(change(tool.shape, moved, tool.kind == BooleanKind::Difference, BevelsOn(tool, bevels)));
    if (tool.kind == BooleanKind::Union) tool.Then(WithMouthsOpen(tool.shape, result.shape));
    // The body reaches for its ground only after the change, as its ends may be elsewhere then.
    ground.Reach(tool);
    Put(tool, result, traces);
  }
  ReportPlaces(traces, result);
  return result;
}

// From where to where walls reach. On a bulging ground their mouths get beyond the corners.
static std::pair<double, double> ReachOfRims(const std::vector<TopoDS_Shape>& walls, const gp_Dir& along) {
  constexpr int Steps = 32;
  constexpr double Further = 0.01;  // between the steps
  const auto [low, high] = CornerReach(CompoundOf(walls), along);
  double from = low, to = high;
  // Between the corners of an edge, 31 more places are looked at, since a bent rim may reach
  // farther there.
  for (const TopoDS_Edge& rim : EachEdge(CompoundOf(walls)))
    for (int i = 1; i < Steps; i++) {
      const double at = Along(PointAt(rim, double(i) / Steps), along);
      from = std::min(from, at), to = std::max(to, at);
    }
  // The farthest place may lie between two steps, so a hundredth of what was gained beyond the
  // corners is added. With corners up to 10 and a rim up to 12, the reach is 12.02; with straight
  // rims nothing is added.
  return {from - Further * (low - from), to + Further * (to - high)};
}

// The round holes that faces were a part of before they ran out of a side and lost the rest of their walls there.
// Nothing for other faces.
static std::vector<FormBody> WholeRoundHoles(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                             const gp_Vec& way) {
  struct RoundHole {
    gp_Ax2 frame;
    std::map<double, Cells> walls;  // by radius
  };
  std::vector<RoundHole> holes;
  // The side on which the material lies decides between hole and pin, so the faces are needed as
  // the solid uses them.
  for (const TopoDS_Face& face : AsUsedIn(solid, faces)) {
    const SurfaceForm form = FormOf(face);
    // The axis of a hole must lie across the way, and so must the normal of a floor or step. One
    // face that does not fit means that these are no holes of that sort.
    if (!form.frame.Direction().IsNormal(way, 1e-9)) return {};
    if (form.kind == SurfaceKind::Plane) continue;  // a floor or a step
    if (form.kind != SurfaceKind::Cylinder || BulgesOut(face)) return {};
    // Walls on the same axis belong to one hole, whichever order they come in. A hole with steps
    // of radius 3 and 5 gives one entry with two radii, and so two cylinders.
    auto hole = std::ranges::find_if(
        holes, [&](const RoundHole& each) { return AreOneAxis(each.frame.Axis(), form.frame.Axis()); });
    if (hole == holes.end()) hole = holes.insert(hole, RoundHole{form.frame.Ax2(), {}});
    hole->walls[form.radius].push_back(face);
  }
  std::vector<FormBody> tools;
  for (const RoundHole& hole : holes)
    for (const auto& [radius, walls] : hole.walls) {
      const gp_Dir& along = hole.frame.Direction();
      const auto [low, high] = ReachOfRims(walls, along);
      // The frame may lie anywhere on the axis, so it is shifted to where the walls begin: with
      // its origin at 2 and the walls from -1 on, by -3.
      const gp_Ax2 place = hole.frame.Translated(gp_Vec(along) * (low - Along(hole.frame.Location(), along)));
      const TopoDS_Shape body = BRepPrimAPI_MakeCylinder(place, radius, high - low).Solid();
      FormBody tool{ToNormalForm(body).shape, BooleanKind::Difference, {}};
      for (const TopoDS_Face& face : faces) {
        // A floor farther out than this radius belongs to a wider step of the hole. The tolerance
        // lets in the walls themselves, which lie right at the radius.
        if (gp_Lin(hole.frame.Axis()).Distance(InnerPoint(face)) > radius + LengthTolerance) continue;
        for (const TopoDS_Face& own : FacesIn(tool.shape))
          if (OnSameSurface(face, own)) tool.traces.push_back({face, {own}});
      }
      tools.push_back(tool);
    }
  FindEnds(solid, tools);
  return tools;
}

// Whether nothing of the solid is in a hole, between its walls where others cross it either.
static bool IsFree(const TopoDS_Shape& solid, const FormBody& hole) {
  constexpr int Steps = 9;
  SolidLocator inSolid(solid);
  const std::vector<TopoDS_Face> own = FacesIn(hole.shape);
  // The hole must have a face that is not flat, as the axis is taken from it. The cylinders of
  // WholeRoundHoles do.
  const gp_Ax1 axis = FormOf(*std::ranges::find_if_not(own, IsFlat)).frame.Axis();
  const auto [low, high] = CornerReach(hole.shape, axis.Direction());
  const double start = low - Along(axis.Location(), axis.Direction());
  for (int step = 0; step < Steps; ++step) {
    // Probes the axis in the middle of nine equal parts: for a hole from 0 to 18 at 1, 3, 5 and so
    // on up to 17. The ends themselves are left out, as they lie at the border of the material.
    const double at = start + (step + 0.5) / Steps * (high - low);
    if (inSolid.Locate(axis.Location().Translated(gp_Vec(axis.Direction()) * at)) < 0) return false;
  }
  return true;
}

static std::vector<FormBody> FormsToMove(const TopoDS_Shape& solid, const FacesToMove& group) {
  const gp_Vec way = group.motion.TranslationPart();
  if (group.motion.Form() != gp_Translation) return FormsWithEnds(solid, group.faces);
  if (way.Magnitude() < LengthTolerance) return {};
  // Where the ground does not run along the way, only round holes can be completed to whole
  // bodies.
  if (!NeighboursRunAlong(FaceGraph(solid), group.faces, way)) return WholeRoundHoles(solid, group.faces, way);
  // Faces with area left over along the way are no closed form: shifting them would change the
  // amount of material.
  if (TurnToWay(solid, group.faces, way)) return {};
  const std::vector<FormBody> forms = FormsWithEnds(solid, group.faces);
  if (forms.size() < 2) return forms;
  // Others may cross a hole: between its walls it goes along, too.
  const std::vector<FormBody> holes = WholeRoundHoles(solid, group.faces, way);
  const auto isFree = [&](const FormBody& hole) { return IsFree(solid, hole); };
  // The whole holes are used only if they are fewer than the forms, as when a crossing slot has
  // cut one hole into two pieces. If there is material on the axis of one of them, the pieces are
  // moved as they are.
  return !holes.empty() && holes.size() < forms.size() && std::ranges::all_of(holes, isFree) ? holes : forms;
}

KernelResult MoveForms(const TopoDS_Shape& solid, const std::vector<FacesToMove>& groups) {
  std::vector<TopoDS_Face> faces;
  // The faces of all groups are removed in one go, so the bodies of each group must be known
  // before that.
  for (const FacesToMove& group : groups) faces.insert(faces.end(), group.faces.begin(), group.faces.end());
  const auto refusal = [&] {
    return KernelFailure("The faces are no whole form that could be moved.", {faces.begin(), faces.end()});
  };
  std::vector<std::vector<FormBody>> tools;
  // An empty list stops everything before the costly steps begin.
  for (const FacesToMove& group : groups)
    if (tools.push_back(FormsToMove(solid, group)); tools.back().empty()) throw refusal();
  const KernelResult bare = RemoveFaces(solid, faces);
  KernelResult result = bare, same{bare.shape};
  Traces traces, unused;
  for (const std::vector<FormBody>& own : tools)  // back where they were, they must give the solid
    for (const FormBody& tool : own) Put(tool, same, unused);
  const double volume = MeasureVolume(solid).amount;
  // The bodies put back in place must give the volume from before to a millionth, so for 1000
  // within 0.001. If they do not, they fail to describe what was removed, and moving them would
  // change the solid elsewhere.
  if (std::abs(MeasureVolume(same.shape).amount - volume) > 1e-6 * volume) throw refusal();
  // The copies reach for the solid without the forms, as the old ones are no ground for them any
  // more.
  EndGround ground(bare.shape);
  for (size_t i = 0; i < groups.size(); ++i)
    for (const FormBody& tool : tools[i]) Put(CopyOf(tool, groups[i].motion, ground), result, traces);
  // Without any image left, the forms have moved off the solid altogether.
  if (Present(traces, result.shape).empty()) throw refusal();
  ReportPlaces(traces, result);
  return result;
}

// Copies in as few steps as possible, as each costs the whole body: those that lie apart go together, all others in
// their order.
static std::vector<FormBody> InSteps(const std::vector<FormBody>& copies) {
  struct Step {
    FormBody tool;
    // Kept one by one: a single box around all would also claim the space between them, and copies
    // there could not join the step.
    std::vector<Bnd_Box> boxes;
  };
  std::vector<Step> steps;
  for (const FormBody& copy : copies) {
    const Bnd_Box box = BoxOf(copy.shape);
    const auto meets = [&](const Step& step) {
      return std::ranges::any_of(step.boxes, [&](const Bnd_Box& other) { return !other.IsOut(box); });
    };
    // The base of the reverse iterator is the place right after the last step that the copy meets,
    // or the first step if it meets none. From there on the copy may go into any step of its kind,
    // since its order only matters towards what it meets. If a pad is in step 0 and a hole in step
    // 1, another pad that meets the hole opens step 2, while one that meets nothing joins step 0.
    const auto after = std::find_if(steps.rbegin(), steps.rend(), meets).base();
    auto step = std::find_if(after, steps.end(), [&](const Step& each) { return each.tool.kind == copy.kind; });
    if (step == steps.end()) step = steps.insert(step, Step{{{}, copy.kind, {}}, {}});
    step->tool.Take(copy);
    step->boxes.push_back(box);
  }
  std::vector<FormBody> tools;
  for (const Step& step : steps) tools.push_back(step.tool);
  return tools;
}

KernelResult RepeatFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                         const std::vector<gp_Trsf>& places, bool leave) {
  // Taken before the faces may be removed, as their ends are found in the full solid.
  const std::vector<FormBody> tools = FormsWithEnds(solid, faces);
  if (tools.empty()) throw KernelFailure("the faces make no form that could be repeated", {faces.begin(), faces.end()});

  KernelResult result{solid};
  if (leave) result = RemoveFaces(solid, faces);
  // Copies are compared with this state and reach for it, not for copies put in before them.
  const TopoDS_Shape without = result.shape;
  EndGround ground(without);
  Traces traces;
  std::vector<FormBody> copies;
  for (const gp_Trsf& place : places) {
    std::vector<FormBody> own;
    for (const FormBody& tool : tools) own.push_back(CopyOf(tool, place, ground));
    const auto touches = [&](const FormBody& copy) {
      return NearestPoints(copy.shape, without).distance < LengthTolerance;
    };
    // The bodies of one place go together: if one of them touches the solid, all are taken, as a
    // hole may touch nothing but the pad that comes with it.
    if (std::ranges::any_of(own, touches)) copies.insert(copies.end(), own.begin(), own.end());
  }
  for (const FormBody& step : InSteps(copies)) Put(step, result, traces);
  traces = Present(traces, result.shape);
  if (traces.empty()) throw KernelFailure("the copies lie beyond the solid", {faces.begin(), faces.end()});
  // The copies are noted as generated by the faces, not as what became of these, so one face can
  // have an image at each place.
  for (const Trace& trace : traces)
    for (const TopoDS_Shape& image : trace.images) result.history->AddGenerated(trace.origin, image);
  return result;
}

static bool ShareWalls(const std::vector<TopoDS_Shape>& solids) {
  TopTools_MapOfShape faces;
  // Add gives false for a face that is in the map already. The map ignores orientation, so a wall
  // that two solids use from opposite sides counts as the same.
  const auto isKnown = [&](const TopoDS_Shape& face) { return !faces.Add(face); };
  return std::ranges::any_of(solids, [&](auto& solid) { return std::ranges::any_of(FacesIn(solid), isKnown); });
}

// The one that a body touches most, by how much skin both lose when they become one. -1 for a body that touches none.
static int MostTouched(const std::vector<TopoDS_Shape>& volumes, const TopoDS_Shape& body) {
  // Two unit cubes with a common side have 6 + 6 of skin, and 10 when they are one, so the contact
  // is 2. The limit keeps rounding from passing for contact.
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
  // At first this only collects the history of each step; its shape comes from the gluing at the
  // end.
  KernelResult steps;
  const auto apply = [&](BooleanKind how, const TopoDS_Shape& shape, const TopoDS_Shape& tool) {
    const KernelResult step = Boolean(how, shape, tool);
    steps.history->Merge(step.history);
    return step.shape;
  };
  std::set<int> joined;
  // Volumes change as bodies join them, so a later body is compared with what the earlier ones
  // have left.
  for (TopoDS_Shape body : Lumps(bodies)) {
    const int touched = MostTouched(volumes, body);
    // The body gives way to all volumes but the one that it joins. With -1 no index is left out,
    // so a body that touches none is cut by all whose boxes it meets.
    for (int i = 0; i < int(volumes.size()); i++)
      if (i != touched && !BoxOf(volumes[i]).IsOut(BoxOf(body)))
        body = apply(BooleanKind::Difference, body, volumes[i]);
    if (touched < 0)
      changed.push_back(body);
    else
      volumes[touched] = apply(BooleanKind::Union, volumes[touched], body), joined.insert(touched);
  }
  std::vector<TopoDS_Shape> others;
  // Volumes that took in a body go to the changed ones, beside bodies that stand alone; the rest
  // is passed on as untouched.
  for (int i = 0; i < int(volumes.size()); i++) (joined.contains(i) ? changed : others).push_back(volumes[i]);
  steps.Then(GlueVolumes(changed, others, {}));
  return steps;
}

KernelResult Paste(const TopoDS_Shape& onto, const TopoDS_Shape& body, PasteKind kind) {
  KernelResult closed{body};
  if (IsSkin(body)) {
    closed = CloseShell(body);
    // An open skin can tell by itself whether it came from a pocket. With a solid the choice is
    // left to the volumes further below.
    if (kind == PasteKind::Automatic)
      kind = BoundedAPocket(body, closed) ? PasteKind::Depression : PasteKind::Protrusion;
  }
  const auto combined = [&](BooleanKind how) {
    const KernelResult step =
        how == BooleanKind::Union ? JoinVolumes(onto, closed.shape) : Boolean(how, onto, closed.shape);
    // The history begins with the closing of the skin, so that faces of the body as it was given
    // can be followed into the result.
    KernelResult result;
    result.history->Merge(closed.history);
    result.Then(step);
    return result;
  };
  const double before = MeasureVolume(onto).amount;
  const auto changes = [&](const KernelResult& step) {
    // Relative to the solid, so rounding in large volumes does not pass for a change.
    return std::abs(MeasureVolume(step.shape).amount - before) > 1e-9 * before;
  };
  if (kind == PasteKind::Depression) {
    const KernelResult hollow = combined(BooleanKind::Difference);
    if (!changes(hollow)) throw KernelFailure("the pasted body does not reach into the solid", {body});
    return hollow;
  }
  const KernelResult united = combined(BooleanKind::Union);
  const bool sticksOut = changes(united);
  // A body that lies wholly within the solid adds nothing to it, so unless a protrusion was asked
  // for, it is cut out instead.
  return kind == PasteKind::Protrusion || sticksOut ? united : combined(BooleanKind::Difference);
}

namespace {

// Remembers which edge a wall came from, and its far edge, until the history is written.
struct Wall {
  TopoDS_Edge from;
  TopoDS_Shape face, end;
};

template <class Sweep>
Wall WallOf(const TopoDS_Edge& edge, Sweep&& sweep) {
  return {edge, sweep.Shape(), sweep.LastShape(edge)};
}

Wall MirrorImage(const Wall& wall, const gp_Pln& plane) {
  gp_Trsf mirror;
  mirror.SetMirror(plane.Position().Ax2());
  // The wall is transformed once, and its far edge is asked of the same transform. Mirrored on its
  // own, the edge would not be part of the mirrored wall, and sewing could not follow it.
  BRepBuilderAPI_Transform transform(wall.face, mirror, true);
  return {wall.from, transform.Shape(), transform.ModifiedShape(wall.end)};
}

bool IsFree(const FaceGraph& graph, const TopoDS_Edge& edge) {
  const int link = graph.FindLink(edge);
  return link >= 0 && graph.Links()[link].second < 0;
}

KernelResult Sweep(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges, const FaceSweep& sweep) {
  const bool hasTarget = !sweep.upTo.IsNull();
  gp_Vec along = sweep.along;
  // Needs no walls at all, so it goes before the loop, where the direction of the way has to have
  // a length.
  if (hasTarget && along.Magnitude() < LengthTolerance) return ExtendSkinUpTo(skin, edges, sweep.upTo);
  std::vector<Wall> walls;
  for (const TopoDS_Edge& edge : edges) {
    if (sweep.angle) {
      walls.push_back(WallOf(edge, BRepPrimAPI_MakeRevol(edge, sweep.axis, sweep.angle)));
    } else {
      // A short wall shows the way to the target.
      if (hasTarget)
        along = along.Normalized() * std::max(NearestPoints(edge, sweep.upTo).distance / 2, LengthTolerance);
      // A target 10 away gives a wall of 5, which cannot reach it yet. An edge that touches the
      // target already still gets a wall as long as the tolerance, since a prism without height is
      // none.
      walls.push_back(WallOf(edge, BRepPrimAPI_MakePrism(edge, along)));
    }
    // Copies the wall that was just added, so it has to follow right after that.
    if (sweep.mirror) walls.push_back(MirrorImage(walls.back(), *sweep.mirror));
  }
  std::vector<TopoDS_Shape> parts{skin};
  for (const Wall& wall : walls) parts.push_back(wall.face);
  KernelResult result = Sew(parts);
  if (hasTarget) {
    std::vector<TopoDS_Edge> ends;
    // The extension needs edges of the sewn skin, and sewing may have replaced those that the
    // walls were made with.
    for (const Wall& wall : walls) ends.push_back(TopoDS::Edge(ImageOf(wall.end, *result.history)));
    result.Then(ExtendSkinUpTo(result.shape, ends, sweep.upTo, {.propagates = false}));
  }
  // An edge is linked with both its wall and its far end, and with those of the mirror image. What
  // has no image in the final skin is passed over.
  for (const Wall& wall : walls)
    for (const TopoDS_Shape& made : {wall.face, wall.end})
      if (const TopoDS_Shape image = ImageOf(made, *result.history); !image.IsNull())
        result.history->AddGenerated(wall.from, image);
  return result;
}

}  // namespace

KernelResult SweepBorder(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges, const FaceSweep& sweep) {
  const std::vector<TopoDS_Shape> given(edges.begin(), edges.end());
  if (!IsSkin(skin)) throw KernelFailure("only edges of skins can leave walls behind", given);
  const FaceGraph graph(skin);
  // On an edge between two faces a wall would be the third one, and the result would no longer be
  // a skin with two sides.
  if (!std::ranges::all_of(edges, [&](const TopoDS_Edge& edge) { return IsFree(graph, edge); }))
    throw KernelFailure("an edge has faces on both sides", given);
  if (sweep.draft) throw KernelFailure("walls behind edges cannot lean", given);
  return Guarded("the way of the edges makes no wall", given, [&] { return Sweep(skin, edges, sweep); });
}

}  // namespace kernel
