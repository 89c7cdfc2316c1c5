/*
 * Turns faces of a solid into closed bodies that add or take material, puts these into another
 * solid and tracks what became of each face. `FormsOfFaces` and `FormsOfPieces` make the bodies,
 * with traces from the original faces to their images. `EndGround` sends lines through a solid to
 * find which lids are open ends and how far these must grow. `RestoreFaces` joins it all: ends are
 * found in the old solid, moved with their supports, stretched in the new one and put in, bosses
 * before holes. Each step has to be followed by the traces, or they point at outdated faces.
 */
#include "FormBody.h"

#include <BRepBuilderAPI_Transform.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <TopTools_MapOfOrientedShape.hxx>
#include <gp_Lin.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "DriftKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "SelfIntersectionKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// Just the images move on. The origin stays the face that the caller knows, however many steps
// follow.
void Follow(Traces& traces, const BRepTools_History& step) {
  for (Trace& trace : traces) trace.images = ImagesOf(trace.images, step);
}

// Images that are not in the shape go first, then traces left without any, so each trace returned
// has at least one image in `shape`.
Traces Present(Traces traces, const TopoDS_Shape& shape) {
  const TopTools_IndexedMapOfShape faces = CellsIn(shape, TopAbs_FACE);
  for (Trace& trace : traces)
    std::erase_if(trace.images, [&](const TopoDS_Face& image) { return !faces.Contains(image); });
  std::erase_if(traces, [](const Trace& trace) { return trace.images.empty(); });
  return traces;
}

void ReportPlaces(const Traces& traces, KernelResult& result) {
  // The first image of an origin replaces what the history said of it, later ones are added: three
  // images make one replacement and two additions. `known` runs across the traces, so two traces
  // of one origin do not wipe each other out.
  TopTools_MapOfShape known;
  for (const Trace& trace : Present(traces, result.shape))
    for (const TopoDS_Face& image : trace.images)
      known.Add(trace.origin) ? result.history->ReplaceModified(trace.origin, image)
                              : result.history->AddModified(trace.origin, image);
}

// Where several origins claim the same images, each image goes to the nearest claimant. Origins at
// 0 and 4 with a shift of 10 may both claim images at 10 and 14: the first keeps 10 and loses 14,
// to which the other has distance 0. Claimants at equal distance both keep an image.
void TellApart(Traces& traces, const gp_Vec& shift) {
  const auto distance = [&](const TopoDS_Face& origin, const TopoDS_Face& image) {
    return InnerPoint(origin).Translated(shift).Distance(InnerPoint(image));
  };
  // The changes go into a copy, as `isNearest` has to see the claims of all traces as they were,
  // whichever is handled first.
  Traces apart = traces;
  for (Trace& trace : apart) {
    const auto isNearest = [&](const TopoDS_Face& image) {
      return std::ranges::none_of(traces, [&](const Trace& other) {
        return HasCell(other.images, image) && distance(other.origin, image) < distance(trace.origin, image);
      });
    };
    const auto closest = std::ranges::min_element(
        trace.images, {}, [&](const TopoDS_Face& image) { return distance(trace.origin, image); });
    if (closest == trace.images.end()) continue;
    // Copied, since erasing moves the elements among which `closest` points. This image stays even
    // when another origin is nearer to it, so no trace that had images loses them all.
    const TopoDS_Face least = *closest;
    std::erase_if(trace.images, [&](const auto& image) { return !image.IsSame(least) && !isNearest(image); });
  }
  traces = apart;
}

std::vector<TopoDS_Face> FormBody::Origins() const {
  std::vector<TopoDS_Face> origins;
  for (const Trace& trace : traces) origins.push_back(trace.origin);
  return origins;
}

// What is no image of an original face was added to close the body. This counts on the traces
// being up to date with `shape`.
std::vector<TopoDS_Face> FormBody::Lids() const {
  std::vector<TopoDS_Face> lids = FacesIn(shape);
  for (const Trace& trace : traces)
    std::erase_if(lids, [&](const TopoDS_Face& face) { return HasCell(trace.images, face); });
  return lids;
}

void FormBody::Then(const KernelResult& step) {
  shape = step.shape;
  Follow(traces, *step.history);
  // An end has to remain a single face: split or gone, it is dropped. The test also puts the new
  // face in place, so one pass does both.
  std::erase_if(ends, [&](OpenEnd& end) {
    const std::vector<TopoDS_Face> now = ImagesOf(std::vector{end.face}, *step.history);
    if (now.size() == 1) end.face = now[0];
    return now.size() != 1;
  });
}

FormBody FormBody::At(const gp_Trsf& place) const {
  // The geometry is copied, so the moved body has faces of its own, to which images and ends have
  // to be led over. Origins stay what they were.
  BRepBuilderAPI_Transform mover(shape, place, true);
  const auto imageOf = [&](const TopoDS_Face& face) { return TopoDS::Face(mover.ModifiedShape(face)); };
  FormBody moved{mover.Shape(), kind, traces, ends};
  for (Trace& trace : moved.traces) std::ranges::transform(trace.images, trace.images.begin(), imageOf);
  for (OpenEnd& end : moved.ends) end = {imageOf(end.face), end.outwards.Transformed(place), end.side};
  return moved;
}

// Lays the other body beside those already here, without fusing them. `kind` is not compared, so
// bodies that add and bodies that take must be gathered apart. Ends are not taken over; `Reach`
// has to come before.
void FormBody::Take(const FormBody& other) {
  if (shape.IsNull()) shape = CompoundOf({});
  BRep_Builder().Add(shape, other.shape);
  traces.insert(traces.end(), other.traces.begin(), other.traces.end());
}

void Put(const FormBody& form, KernelResult& result, Traces& traces, bool mergeSeams) {
  const KernelResult step = Boolean(form.kind, result.shape, form.shape, mergeSeams);
  // Added before the step is followed, because its history leads on from the faces of the form as
  // well as from those of the solid.
  traces.insert(traces.end(), form.traces.begin(), form.traces.end());
  Follow(traces, *step.history);
  result.Then(step);
}

KernelResult Drilled(KernelResult solid, const std::vector<FormBody>& drills, const gp_Vec& shift) {
  Traces traces;
  for (const FormBody& drill : drills) Put(drill, solid, traces);
  // Done after the last drill, as a later one can still change the images that earlier ones have
  // left.
  TellApart(traces, shift);
  ReportPlaces(traces, solid);
  return solid;
}

// ---- What faces take and add

std::vector<TopoDS_Face> AsInSolid(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  // Starts from the solid's own faces to get them with the orientation and in the order they have
  // there. Faces that are not in the solid drop out.
  std::vector<TopoDS_Face> own = FacesIn(solid);
  std::erase_if(own, [&](const TopoDS_Face& face) { return !HasCell(faces, face); });
  return own;
}

// True when the closed body lies on the side of the skin that had no material.
bool BoundedAPocket(const TopoDS_Shape& skin, const KernelResult& closed) {
  // This map tells orientations apart. The wall of a hole faces the void, but on a plug that fills
  // the hole it has to face the other way, so one image found reversed settles that the body lies
  // where no material was.
  TopTools_MapOfOrientedShape used;
  for (const TopoDS_Face& face : EachFace(closed.shape)) used.Add(face);
  for (const TopoDS_Face& face : EachFace(skin))
    for (const TopoDS_Shape& image : ImagesOf({face}, *closed.history))
      if (used.Contains(image.Oriented(face.Orientation()).Reversed())) return true;
  return false;
}

// The faces as a skin when flat faces surround them, one around each of its borders: flat lids close it exactly then.
static TopoDS_Shape SkinWithFlatLids(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  struct Border {
    int start, end;
    SurfaceForm beside;
  };
  const FaceGraph graph(solid);
  std::vector<TopoDS_Face> skin;  // as the solid has them
  std::vector<Border> borders;
  for (const TopoDS_Face& face : faces) {
    const int own = graph.FindFace(face);
    skin.push_back(graph.Face(own));
    for (const auto [link, other] : graph.Around(own)) {
      if (other < 0) return {};
      if (HasCell(faces, graph.Face(other))) continue;
      const Border border{graph.Links()[link].start, graph.Links()[link].end, FormOf(graph.Face(other))};
      if (border.beside.kind != SurfaceKind::Plane) return {};
      // Borders that share a corner must lie on the same plane to be closed by one lid. The two
      // rims of a through hole share none, so their planes may differ; where a border runs over
      // the edge between two planes, this gives up with a null shape.
      for (const Border& known : borders) {
        const bool meet = known.start == border.start || known.start == border.end || known.end == border.start ||
                          known.end == border.end;
        if (meet && !SameSurface(known.beside, border.beside)) return {};
      }
      borders.push_back(border);
    }
  }
  return ShellOf(skin);
}

// A boss with a hole that goes on below it adds here and takes there.
static bool LidsCrossWalls(const TopoDS_Shape& form, const std::vector<TopoDS_Face>& walls) {
  std::vector<TopoDS_Face> lids = FacesIn(form);
  std::erase_if(lids, [&](const TopoDS_Face& lid) {
    if (HasCell(walls, lid)) return true;
    const gp_Ax3 frame = FormOf(lid).frame;  // most have the whole form on one side
    const auto [low, high] = CornerReach(form, frame.Direction());
    const double own = Along(frame.Location(), frame.Direction());
    // A lid with the whole form on one side cannot cut through it. With the lid at 5 and the form
    // from 0 to 5 it is left out here; at 0 with the form from -3 to 4 it stays and is tested for
    // crossings.
    return low > own - LengthTolerance || high < own + LengthTolerance;
  });
  return !lids.empty() && CrossOthers(lids, form);
}

namespace {

std::vector<std::vector<TopoDS_Face>> ConnectedPieces(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  std::vector<bool> isOne(graph.NbFaces());
  // The index is used unchecked: each face has to belong to the solid of the graph.
  for (const TopoDS_Face& face : faces) isOne[graph.FindFace(face)] = true;
  std::vector<std::vector<TopoDS_Face>> pieces;
  for (const std::vector<int>& piece : PiecesAmong(graph, isOne)) pieces.push_back(FacesOf(graph, piece));
  return pieces;
}

// A body with the history that leads to it from the faces.
struct ClosedForm {
  KernelResult body;
  BooleanKind kind;

  FormBody WithTraces(const std::vector<TopoDS_Face>& faces) const {
    const TopTools_IndexedMapOfShape own = CellsIn(body.shape, TopAbs_FACE);
    FormBody form{body.shape, kind, {}};
    // Each face gets a trace, even if none of its images is in the body, as with faces of another
    // piece. `Present` drops the empty ones later.
    for (const TopoDS_Face& face : faces) {
      std::vector<TopoDS_Face> images = ImagesOf(std::vector{face}, *body.history);
      std::erase_if(images, [&](const TopoDS_Face& image) { return !own.Contains(image); });
      form.traces.push_back({face, images});
    }
    return form;
  }
};

// From the faces alone. Nothing when that takes a look at the whole.
std::optional<ClosedForm> FormFromFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  const TopoDS_Shape skin = SkinWithFlatLids(solid, faces);
  if (skin.IsNull()) return {};
  const KernelResult form = OrNone([&] { return CloseShell(skin); });  // none of several forms at once
  // A form whose lids cut through its own walls would both add and take; it is left to the slower
  // way in `ClosedForms`.
  if (form.shape.IsNull() || LidsCrossWalls(form.shape, ImagesOf(faces, *form.history))) return {};
  return ClosedForm{form, BoundedAPocket(skin, form) ? BooleanKind::Difference : BooleanKind::Union};
}

// Where the solid falls apart without the faces, the failure carries the parts, and these serve as
// the result.
TopoDS_Shape Without(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  try {
    return RemoveFaces(solid, faces).shape;
  } catch (const ApartFailure& failure) {
    return failure.parts;
  }
}

std::vector<ClosedForm> ClosedForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  // With all faces taken, nothing would remain to compare with: the solid itself is the form.
  if (faces.size() == FacesIn(solid).size()) return {{{solid}, BooleanKind::Union}};
  if (const auto form = FormFromFaces(solid, faces)) return {*form};
  const TopoDS_Shape without = Without(solid, faces);
  // What the solid gains without the faces had been taken by them, what it loses had been added. A
  // plate without its hole is full, and the full plate minus the drilled one is the plug, which
  // takes. Both can come out at once; empty ones are dropped.
  std::vector<ClosedForm> forms{{Boolean(BooleanKind::Difference, without, solid, false), BooleanKind::Difference},
                                {Boolean(BooleanKind::Difference, solid, without, false), BooleanKind::Union}};
  std::erase_if(forms, [](const ClosedForm& each) { return FacesIn(each.body.shape).empty(); });
  return forms;
}

// Of a piece that others stand in the way of, as a hole does when its lug goes: as it is without them.
std::vector<ClosedForm> FormsBehindOthers(const TopoDS_Shape& solid,
                                          const std::vector<std::vector<TopoDS_Face>>& pieces, size_t own) {
  std::vector<TopoDS_Face> others;
  for (size_t i = 0; i < pieces.size(); ++i)
    if (i != own) others.insert(others.end(), pieces[i].begin(), pieces[i].end());
  const KernelResult without = RemoveFaces(solid, others);
  std::vector<ClosedForm> forms = ClosedForms(without.shape, ImagesOf(pieces[own], *without.history));
  for (ClosedForm& form : forms) {
    KernelResult whole;
    // Chained so that the history starts at `solid`; that of the body alone starts at the solid
    // without the others.
    whole.Then(without), whole.Then(form.body);
    form.body = whole;
  }
  return forms;
}

}  // namespace

std::vector<FormBody> FormsOfFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  std::vector<FormBody> forms;
  for (const ClosedForm& form : ClosedForms(solid, faces)) forms.push_back(form.WithTraces(faces));
  return forms;
}

std::vector<FormBody> FormsOfPieces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  const std::vector<std::vector<TopoDS_Face>> pieces = ConnectedPieces(FaceGraph(solid), faces);
  std::vector<FormBody> forms;
  const auto append = [&](const std::vector<ClosedForm>& own) {
    for (const ClosedForm& form : own) forms.push_back(form.WithTraces(faces));
  };
  for (size_t i = 0; i < pieces.size(); ++i) try {
      append(ClosedForms(solid, pieces[i]));
    } catch (const KernelFailure&) {
      // A lone piece has no others to blame, so its failure goes on to the caller.
      if (pieces.size() < 2) throw;
      append(FormsBehindOthers(solid, pieces, i));
    }
  // Bodies that add come first, so that holes are cut through bosses already put in. Within each
  // kind the order of the pieces is kept.
  std::ranges::stable_partition(forms, [](const FormBody& form) { return form.kind == BooleanKind::Union; });
  return forms;
}

// ---- Where they end

EndGround::EndGround(const TopoDS_Shape& solid) {
  // The boxes are made once; the costlier intersectors stay empty until `NextBorder` first needs
  // them, and are kept from then on.
  for (const TopoDS_Face& face : EachFace(solid)) _Faces.push_back({face, WideBoxOf(face), {}});
}

gp_Dir OpenEnd::OutwardsAt(const gp_Pnt& place) const {
  if (side == 0) return outwards;
  const gp_Ax3 frame = FormOf(face).frame;
  const gp_Vec from(frame.Location(), place), along(frame.Direction());
  // What remains without the part along the axis points straight away from it; `side` turns it
  // inwards for a hollow end. At (3, 0, 5) beside the z axis, 1 gives (1, 0, 0) and -1 gives (-1,
  // 0, 0). A place on the axis has no such direction and must not be asked for.
  return gp_Dir(side * (from - from.Dot(along) * along));
}

EndGround::Faces EndGround::FacesAlong(const OpenEnd& end) {
  const Bnd_Box room = BoxOf(end.face);
  const gp_Pnt low = room.CornerMin(), high = room.CornerMax(), middle((low.XYZ() + high.XYZ()) / 2);
  Faces along;
  for (Face& each : _Faces) {
    Bnd_Box around = each.box;
    // One line through the middle stands for all parallel ones from the end: these lie at most
    // half the diagonal of its box away, so the boxes grow by that much. From a curved end the
    // ways fan out, and every face is taken.
    around.Enlarge(low.Distance(high) / 2);
    if (end.side != 0 || !around.IsOut(gp_Lin(middle, end.outwards))) along.push_back(&each);
  }
  return along;
}

std::optional<EndGround::Border> EndGround::NextBorder(const Faces& faces, const gp_Pnt& from, const gp_Dir& way) {
  constexpr double Beyond = 1e-5;  // the place itself may lie on a face
  const gp_Lin line(from, way);
  std::optional<Border> next;
  for (Face* each : faces) {
    if (each->box.IsOut(line)) continue;
    if (!each->crossings) each->crossings = std::make_unique<IntCurvesFace_Intersector>(each->face, LengthTolerance);
    IntCurvesFace_Intersector& crossings = *each->crossings;
    // Nothing farther than the nearest border so far is asked for, so the search narrows from face
    // to face.
    crossings.Perform(line, Beyond, next ? next->distance : RealLast());
    for (int i = 1; crossings.IsDone() && i <= crossings.NbPnt(); ++i) {
      const double distance = crossings.WParameter(i);
      if (next && distance >= next->distance) continue;
      const gp_Pnt2d at(crossings.UParameter(i), crossings.VParameter(i));
      // The line leaves the material where the outward normal points along with it, and enters
      // where it points against it.
      next = {distance, OutwardNormal(each->face, at) * way > 0};
    }
  }
  return next;
}

// Goes from border to border until none is left and returns how far the last one is. With borders
// at 3 and 8 the steps are 3 and 5, which makes 8; with none at all it is 0.
double EndGround::WayOut(const Faces& faces, const gp_Pnt& from, const gp_Dir& way) {
  double distance = 0;
  while (const auto next = NextBorder(faces, from.Translated(distance * gp_Vec(way)), way)) distance += next->distance;
  return distance;
}

// The walls that lead to an end show the way out of it; none when they bend. Where the end has steps, some of them lead
// on to the next one.
static std::optional<gp_Dir> OutwardsAlongWalls(const TopoDS_Shape& form, const TopoDS_Face& end) {
  const TopTools_IndexedMapOfShape own = CellsIn(end);
  const gp_Vec normal(OutwardNormal(end, InnerParameter(end)));
  gp_Vec outwards;
  for (const TopoDS_Shape& each : CellListOf(form, TopAbs_EDGE)) {
    const TopoDS_Edge& edge = TopoDS::Edge(each);
    const TopoDS_Vertex first = TopExp::FirstVertex(edge), last = TopExp::LastVertex(edge);
    // Keeps straight edges with one corner on the end and the other off it, which are those that
    // lead up to it.
    if (own.Contains(edge) || own.Contains(first) == own.Contains(last) || FormOf(edge).kind != CurveKind::Line)
      continue;
    const gp_Vec along(BRep_Tool::Pnt(first), BRep_Tool::Pnt(last));
    // Turned to point out of the end whichever way the edge runs, then summed: the leanings of
    // opposite tapered walls cancel, as (0.1, 0, 1) and (-0.1, 0, 1) leave (0, 0, 1).
    outwards += along.Normalized() * (along * normal < 0 ? -1 : 1);
  }
  if (outwards.Magnitude() < LengthTolerance) return {};
  return gp_Dir(outwards);
}

// Whether a face of a form can be an end of it: no wall runs on along it.
static std::optional<OpenEnd> EndAt(const FaceGraph& form, const TopoDS_Shape& shape, const TopoDS_Face& face) {
  constexpr double Least = 0.1;  // of the cosine: else the end runs along the walls
  const SurfaceForm surface = FormOf(face);
  const gp_Dir normal = OutwardNormal(face, InnerParameter(face));
  if (surface.kind == SurfaceKind::Plane) {
    const std::optional<gp_Dir> outwards = OutwardsAlongWalls(shape, face);
    // A cosine of 0.1 lets the way out lean up to about 84 degrees from the normal.
    return outwards && std::abs(*outwards * normal) > Least ? std::optional(OpenEnd{face, *outwards}) : std::nullopt;
  }
  const int number = form.FindFace(face);
  const auto isCrossed = [&](int link) {
    return OnSameSurface(form.Face(form.Across(link, number)), face) || KindOfEdge(form, link) != EdgeKind::Smooth;
  };
  // A smooth border to another surface means that the cylinder is part of a wall that runs on.
  // Borders between pieces of the same cylinder do not count against it.
  if (surface.kind != SurfaceKind::Cylinder || !std::ranges::all_of(form.LinksOf(number), isCrossed)) return {};
  return OpenEnd{face, normal, BulgesOut(face) ? 1 : -1};
}

// Places all around a face, a little inside of its border.
static std::vector<gp_Pnt> PlacesWithin(const TopoDS_Face& face) {
  constexpr int Steps = 8;
  constexpr double Inwards = 0.001;
  const gp_Pnt inside = InnerPoint(face);
  std::vector<gp_Pnt> places{inside};
  for (const TopoDS_Edge& edge : EachEdge(face))
    for (int i = 0; i < Steps; ++i) {
      const gp_Pnt at = PointAt(edge, double(i) / Steps);
      // From the border itself a line would run along the neighbouring walls. Each place moves a
      // thousandth of its way to the inner point: 0.01 if that is 10 away. This leaves a curved
      // surface, so such places are projected back.
      places.push_back(at.Translated(gp_Vec(at, inside) * Inwards));
      if (!IsFlat(face)) places.back() = ProjectOnSurface(face, places.back()).point;
    }
  return places;
}

void EndGround::FindEnds(FormBody& form) {
  const FaceGraph graph(form.shape);
  for (const TopoDS_Face& face : form.Lids()) {
    std::optional<OpenEnd> end = EndAt(graph, form.shape, face);
    if (!end) continue;
    // The sides of a body may run on along a form, too. Below a ledge, as of a counterbore, there is material only
    // beside the narrower hole.
    const Faces along = FacesAlong(*end);
    // Free means that no place meets any border on its way out; a single one that does settles it.
    end->isFree = true;
    bool isInMaterial = false;
    for (const gp_Pnt& place : PlacesWithin(face)) {
      const std::optional<Border> next = NextBorder(along, place, end->OutwardsAt(place));
      end->isFree = end->isFree && !next, isInMaterial = isInMaterial || (next && next->leaves);
    }
    // A boss ends at its foot, with material beyond it; a hole ends where it opens, with none
    // beyond. Lids of the other sort are no ends.
    if (isInMaterial == (form.kind == BooleanKind::Union)) form.ends.push_back(*end);
  }
}

double EndGround::WayToGround(const OpenEnd& end, BooleanKind kind) {
  const Faces along = FacesAlong(end);
  double farthest = 0, nearest = RealLast(), room = RealLast();
  for (const gp_Pnt& place : PlacesWithin(end.face)) {
    const std::optional<Border> next = NextBorder(along, place, end.OutwardsAt(place));
    if (!next && kind == BooleanKind::Union) return 0;            // it hangs over the border
    if (next && end.isFree && kind == BooleanKind::Difference) {  // which has come closer
      farthest = std::max(farthest, WayOut(along, place, end.OutwardsAt(place))), nearest = 0;
      continue;
    }
    // For a hole this place is still inside material that has to be cut, for a boss there is a gap
    // down to the ground. Otherwise the end is far enough here, and the next border just limits
    // the room.
    const bool isCovered = next && next->leaves == (kind == BooleanKind::Difference);
    const double way = isCovered ? next->distance : 0;
    farthest = std::max(farthest, way), nearest = std::min(nearest, way);
    if (next && !isCovered) room = std::min(room, next->distance);
  }
  // A hole that has grown below the floor of a box would go on through the wall on the other side.
  if (kind == BooleanKind::Difference && farthest > room) return 0;
  // Between the places it may be a little farther, unless the ground runs as the end does. A hole may also get farther
  // into the open.
  constexpr double Further = 0.1, Open = 0.02;  // of the end's size
  if (farthest - nearest < LengthTolerance) return farthest;
  const double open = kind == BooleanKind::Difference ? Open * std::sqrt(BoxOf(end.face).SquareExtent()) : 0;
  // For a hole with ways from 2 to 5, an end of size 10 and endless room, this is 5 + max(0.3,
  // 0.2) = 5.3. The part for the open takes at most half the room that is left, and bosses do not
  // get it.
  return farthest + std::max(Further * (farthest - nearest), std::min(open, (room - farthest) / 2));
}

void EndGround::Reach(FormBody& form) {
  std::vector<SurfaceChange> changes;
  for (const OpenEnd& end : form.ends) {
    double way = 0;
    for (const OpenEnd& other : form.ends)  // the halves of a ring stay together
      if (&other == &end || (end.side != 0 && end.side == other.side && OnSameSurface(end.face, other.face)))
        way = std::max(way, WayToGround(other, form.kind));
    const SurfaceForm now = FormOf(end.face);
    // A hollow end shrinks as it goes on: radius 5 and a way of 2 leave 3. At a way of 5 no
    // cylinder would be left, and the end stays where it is.
    const double radius = now.radius + end.side * way;
    if (way < LengthTolerance || (end.side != 0 && radius < LengthTolerance)) continue;
    if (end.side == 0)
      changes.push_back({end.face, new Geom_Plane(gp_Pln(now.frame).Translated(way * end.outwards.XYZ()))});
    else
      changes.push_back({end.face, new Geom_CylindricalSurface(now.frame, radius)});
  }
  // All at once and after the loop, because `Then` replaces and drops entries of `ends`.
  if (!changes.empty()) form.Then(ReplaceSurfaces(form.shape, changes));
}

// ---- Putting them back

namespace {

// Those beside the faces, one for each surface.
std::vector<MovedSupport> SupportsOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces,
                                     const std::vector<MovedSupport>& supports) {
  std::vector<MovedSupport> own;
  for (const TopoDS_Face& face : faces)
    for (const int beside : graph.NeighboursOf(graph.FindFace(face))) {
      const auto found = std::find_if(supports.begin(), supports.end(), [&](const MovedSupport& each) {
        return beside >= 0 && each.before.IsSame(graph.Face(beside));
      });
      // Counting a surface once matters to `Following`, which moves a form as a whole only when it
      // has a single support: two coplanar faces around a boss make one.
      if (found != supports.end() && std::none_of(own.begin(), own.end(), [&](const MovedSupport& known) {
            return OnSameSurface(known.before, found->before);
          }))
        own.push_back(*found);
    }
  return own;
}

bool HasMoved(const MovedSupport& support) {
  return !OnSameSurface(support.before, support.now, 1e-6);
}

// How far a flat support went along its normal; nothing when it turned.
bool FindShift(const MovedSupport& support, gp_Trsf& shift) {
  const SurfaceForm before = FormOf(support.before), now = FormOf(support.now);
  const gp_Vec normal = before.frame.Direction();
  if (before.kind != SurfaceKind::Plane || now.kind != SurfaceKind::Plane ||
      !now.frame.Direction().IsParallel(before.frame.Direction(), 1e-9))
    return false;
  // Only the way along the old normal counts, since a plane that slides within itself stays the
  // same. From height 0 to a frame at (7, 2, 3) the shift is (0, 0, 3). Normals that point
  // opposite ways pass as parallel, so the old one sets the sign.
  shift.SetTranslation(normal * HeightOver(before.frame, now.frame.Location()));
  return true;
}

// As it ends where its supports are now.
FormBody Following(FormBody form, const std::vector<MovedSupport>& supports, bool alongWithSupport) {
  gp_Trsf shift;
  // With a single support that was just shifted, the whole form can go along at its full size.
  // Otherwise the walls stay, and just the lids on moved supports get the new surfaces, which
  // makes the form longer or shorter.
  if (alongWithSupport && supports.size() == 1 && HasMoved(supports[0]) && FindShift(supports[0], shift))
    return form.At(shift);
  std::vector<SurfaceChange> changes;
  for (const TopoDS_Face& lid : form.Lids())
    for (const MovedSupport& support : supports)
      if (HasMoved(support) && OnSameSurface(lid, support.before))
        changes.push_back({lid, BRep_Tool::Surface(support.now)});
  if (!changes.empty()) form.Then(ReplaceSurfaces(form.shape, changes));
  return form;
}

}  // namespace

KernelResult RestoreFaces(const TopoDS_Shape& edited, const TopoDS_Shape& before, const std::vector<TopoDS_Face>& faces,
                          const std::vector<MovedSupport>& supports, bool alongWithSupport) {
  const FaceGraph graph(before);
  // Two grounds: which lids are ends shows in the solid as it was, how far they have to grow in
  // the edited one.
  EndGround groundBefore(before), ground(edited);
  FormBody bosses{{}, BooleanKind::Union, {}}, holes{{}, BooleanKind::Difference, {}};
  for (const std::vector<TopoDS_Face>& piece : ConnectedPieces(graph, faces))
    for (FormBody& form : FormsOfFaces(before, piece)) {
      groundBefore.FindEnds(form);
      form = Following(form, SupportsOf(graph, piece, supports), alongWithSupport);
      // Measured against `edited`, before any form is put in, so the forms do not stop at each
      // other.
      ground.Reach(form);
      (form.kind == BooleanKind::Union ? bosses : holes).Take(form);
    }
  KernelResult result{edited};
  Traces traces;
  // Bosses first, so that the holes also go through them.
  for (const FormBody* all : {&bosses, &holes})
    if (!all->shape.IsNull()) Put(*all, result, traces);
  ReportPlaces(traces, result);
  return result;
}

KernelResult ChangeWithout(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                           const std::function<KernelResult(const KernelResult&)>& change) {
  KernelResult result = RemoveFaces(solid, faces);
  // The change has to return a history that starts from the result it is given, or the chain
  // breaks.
  result.Then(change(result));
  const KernelResult restored = RestoreFaces(result.shape, solid, faces, {}, false);
  Traces traces;
  // Read from the restoring step by itself: in the history of `result` these faces went with the
  // removal. Reporting them again after the steps are joined makes each face lead to its restored
  // images.
  for (const TopoDS_Face& face : faces) traces.push_back({face, ImagesOf(std::vector{face}, *restored.history)});
  result.Then(restored);
  ReportPlaces(traces, result);
  return result;
}

}  // namespace kernel
