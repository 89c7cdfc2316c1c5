/*
 * Leans faces of a solid by finding new surfaces for them and having the solid rebuilt around
 * these. Draft first handles the drafts that have no limit on the surface of their own faces:
 * ChangesOf lists the new surfaces, and several ways to rebuild are tried in turn until one gives
 * a sound solid. The other drafts follow face by face in LeanPart, which cuts off and adds wedges.
 * DraftWithBevels uses the same list of changes but has only one way, and WithLeaningSides calls
 * Draft for the walls of a prism.
 */
#include "DraftKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepPrimAPI_MakeHalfSpace.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <IntAna_QuadQuadGeo.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "CrashGuard.h"
#include "DraftFeaturesKernel.h"
#include "DriftKernel.h"
#include "FaceGraph.h"
#include "FormBody.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "RefilletKernel.h"
#include "ReintersectKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SlopeKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

namespace {

// The new plane goes through the line where the old one meets the neutral plane, so that this line
// stays in place. Null where the two planes are parallel, and where the face looks straight along
// the pull and so has no side to lean to.
Handle(Geom_Surface) LeaningPlane(const TopoDS_Face& face, const gp_Pln& plane, const FaceDraft& pull) {
  const gp_Vec outward = OutwardNormal(face, InnerParameter(face)), up = pull.direction;
  const gp_Vec level = outward - up * outward.Dot(up);
  const IntAna_QuadQuadGeo hinge(plane, pull.neutral, 1e-9, 1e-9);
  if (level.Magnitude() < 1e-6 || !hinge.IsDone() || hinge.TypeInter() != IntAna_Line) return {};
  return new Geom_Plane(hinge.Line(1).Location(),
                        SlopeNormal(hinge.Line(1).Direction(), outward, pull.direction, pull.angle));
}

// A cylinder or cone along the pull keeps its circle in the neutral plane.
Handle(Geom_Surface) LeaningCone(const TopoDS_Face& face, const SurfaceForm& form, const FaceDraft& pull) {
  const gp_Dir up = pull.direction;
  // The neutral plane cuts out a circle around the axis only while both are square to each other.
  // Otherwise ChangesOf falls back on LeaningWall.
  if (!form.frame.Direction().IsParallel(up, 1e-6) || !pull.neutral.Axis().Direction().IsParallel(up, 1e-6)) return {};
  const gp_Pnt origin = form.frame.Location();
  const double rise = gp_Vec(origin, pull.neutral.Location()).Dot(up);
  // The radius changes along the axis of the form, which may point against the pull. With a radius
  // of 10, a half angle of 45 degrees and a rise of 5, the circle has a radius of 15, or of 5 when
  // the axis points down.
  const double along = form.frame.Direction().Dot(up) > 0 ? rise : -rise;
  const double radius = form.radius + along * std::tan(form.halfAngle);
  if (radius <= 0) return {};
  const gp_Pnt centre = origin.Translated(gp_Vec(up) * rise);
  const gp_Pnt inside = InnerPoint(face);  // the form may be that of a spline
  const bool bulgesOut = AwayFrom(form.frame.Axis(), inside).Dot(OutwardNormal(face, inside)) > 0;
  // A positive angle takes material away on the side of the pull, so a boss gets narrower there,
  // with a negative half angle, and a hole gets wider.
  const double half = bulgesOut ? -pull.angle : pull.angle;
  const gp_Ax3 frame(centre, up, form.frame.XDirection());
  // Geom_ConicalSurface throws on a half angle of zero, so an upright wall has to be a cylinder.
  if (std::abs(half) < 1e-9) return new Geom_CylindricalSurface(frame, radius);
  return new Geom_ConicalSurface(frame, half, radius);
}

// On edges of its own, where it has some.
SlopeHinge HingeOf(const TopoDS_Face& face, const FaceDraft& pull) {
  // The hinge of a draft may hold edges of several faces. A face that has none of them gets the
  // whole list, and with an empty list only the neutral plane is left.
  const TopTools_IndexedMapOfShape own = CellsIn(face, TopAbs_EDGE);
  SlopeHinge hinge{pull.neutral, {}};
  for (const TopoDS_Edge& edge : pull.hinge)
    if (own.Contains(edge)) hinge.edges.push_back(edge);
  if (hinge.edges.empty()) hinge.edges = pull.hinge;
  return hinge;
}

// A form that is round all around can lean no farther than its tip, which the searches for its neighbours would miss.
void RefuseBeyondTip(const std::vector<TopoDS_Face>& parts, const Handle(Geom_Surface) & leaning) {
  const auto cone = Handle(Geom_ConicalSurface)::DownCast(leaning);
  if (cone.IsNull()) return;
  double around = 0, least = 0, slope = std::tan(cone->SemiAngle());
  for (const TopoDS_Face& part : parts) {
    const BRepAdaptor_Surface range(part);
    around += range.LastUParameter() - range.FirstUParameter();
    // The radius that the cone would have at the height of the corner. A reference radius of 5 and
    // a half angle of -45 degrees give -1 at a height of 6, which is beyond the tip. It matters
    // only if the parts together make a full turn, such as two halves of pi each.
    for (const TopoDS_Vertex& corner : EachVertex(part))
      least = std::min(least, cone->RefRadius() + HeightOver(cone->Axis(), BRep_Tool::Pnt(corner)) * slope);
  }
  if (least < 0 && around > 2 * M_PI - SmoothAngle)
    throw KernelFailure("The sides would meet in a tip before they end.", {parts.begin(), parts.end()});
}

// Collects new surfaces for the drafted faces and the parts that continue them, then adds the
// limits with the surfaces they have. The faces must belong to this very solid, not to an earlier
// state of it, or the call throws.
std::vector<SurfaceChange> ChangesOf(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts) {
  const FaceGraph graph(solid);
  std::vector<SurfaceChange> changes;
  const auto change = [&](const TopoDS_Face& face, const FaceDraft& pull) {
    if (face.IsNull() || graph.FindFace(face) < 0) throw KernelFailure("the face does not belong to the solid", {face});
    std::vector<TopoDS_Face> parts = ContinuedFace(graph, face);
    std::erase_if(parts, [&](const TopoDS_Face& part) { return HasCell(pull.still, part); });
    for (const TopoDS_Face& part : parts) {
      // A face that is reached twice keeps its first surface, so the order of the drafts counts.
      if (std::ranges::any_of(changes, [&](const SurfaceChange& known) { return known.face.IsSame(part); })) continue;
      const SurfaceForm form = FormOf(part);
      const bool flat = form.kind == SurfaceKind::Plane;
      const bool round = form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone;
      Handle(Geom_Surface) surface;
      // With hinge edges, the line in the neutral plane no longer counts, so LeaningWall has to
      // build the surface. It also takes over where the two simple forms give null.
      if (pull.hinge.empty())
        surface = flat ? LeaningPlane(part, gp_Pln(form.frame), pull) : round ? LeaningCone(part, form, pull) : nullptr;
      RefuseBeyondTip(parts, surface);
      changes.push_back(surface.IsNull() ? LeaningWall(part, HingeOf(part, pull), pull.direction, pull.angle)
                                         : SurfaceChange{part, surface});
    }
  };
  for (const FaceDraft& draft : drafts)
    for (const TopoDS_Face& face : draft.faces) change(face, draft);
  for (const FaceDraft& draft : drafts)
    for (const TopoDS_Face& face : draft.limits) changes.push_back({face, BRep_Tool::Surface(face)});
  return changes;
}

// Whether a face has its new surface already: it leans as it should.
bool StaysAsItIs(const SurfaceChange& change) {
  constexpr double Exact = 1e-7;
  // Built without the old borders, so that points are measured against the whole new surface. One
  // inner point and the corners stand for the face.
  const TopoDS_Face now = BRepBuilderAPI_MakeFace(change.surface, VertexSize);
  const auto liesOn = [&](const gp_Pnt& point) { return ProjectOnSurface(now, point).distance < Exact; };
  return liesOn(InnerPoint(change.face)) &&
         std::ranges::all_of(EachVertex(change.face),
                             [&](const TopoDS_Vertex& corner) { return liesOn(BRep_Tool::Pnt(corner)); });
}

// The kernel's own draft closes what cuts into round uprights. Between flat faces it knows no more than the other ways,
// and beside other smooth neighbours it may follow a null pointer.
std::optional<KernelResult> DraftByKernel(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts) {
  constexpr double Least = 1e-4;  // below it, the kernel leaves the face as it is
  const FaceGraph graph(solid);
  // Set as a side effect of isKnownBeside. When that test stops early the value is incomplete, but
  // then the function gives up anyway.
  bool anyRound = false;
  const auto isKnownBeside = [&](const TopoDS_Face& face) {
    const int index = graph.FindFace(face);
    return std::ranges::all_of(graph.Around(index), [&](const auto& across) {
      const auto [link, other] = across;
      const SurfaceKind kind = other < 0 ? SurfaceKind::Free : FormOf(graph.Face(other)).kind;
      anyRound = anyRound || kind != SurfaceKind::Plane;
      return kind == SurfaceKind::Cylinder || (other >= 0 && KindOfEdge(graph, link) != EdgeKind::Smooth);
    });
  };
  for (const FaceDraft& draft : drafts)
    if (std::abs(draft.angle) <= Least || !std::ranges::all_of(draft.faces, isKnownBeside)) return {};
  if (!anyRound) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    BRepOffsetAPI_DraftAngle maker(solid);
    for (const FaceDraft& draft : drafts)
      for (const TopoDS_Face& face : draft.faces) {
        // The maker takes smooth neighbours along by itself, so a face may be in it before its
        // turn comes.
        if (maker.ModifiedFaces().Contains(face)) continue;
        maker.Add(face, draft.direction, draft.angle, draft.neutral);
        if (!maker.AddDone()) return {};
      }
    const auto isDone = [&] { return maker.IsDone(); };
    if (!SurvivesCrash([&] { maker.Build(); }, 10, isDone) || !isDone() || !ChangeIsSound(solid, maker.Shape()))
      return {};
    return OutcomeOf({solid}, maker);
  });
}

// Takes the fillets beside the faces off for the time of the draft.
KernelResult DraftBelowFillets(const TopoDS_Shape& solid, std::vector<FaceDraft> drafts,
                               const std::vector<TopoDS_Face>& faces) {
  LiftedFillets lifted(solid, faces);
  if (lifted.IsEmpty()) throw KernelFailure("no fillet stands in the way");
  const TopoDS_Shape bare = lifted.Bare().shape;
  // ChangesOf refuses faces of another solid, so they have to be found again on the bare one.
  for (FaceDraft& draft : drafts) draft.faces = lifted.Follow(draft.faces);
  return lifted.PutBack(ReplaceSurfaces(bare, ChangesOf(bare, drafts)));
}

// Walls that run on smoothly from the drafted ones, as around a slot with round ends: they can only lean together.
std::vector<FaceDraft> WithSmoothWalls(const TopoDS_Shape& solid, std::vector<FaceDraft> drafts) {
  const FaceGraph graph(solid);
  bool grows = false;
  for (FaceDraft& draft : drafts) {
    if (draft.alone) continue;
    const auto isWall = [&](const TopoDS_Face& face) {
      const SurfaceForm form = FormOf(face);
      if (form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone)
        return form.frame.Direction().IsParallel(draft.direction, 1e-6);
      if (form.kind == SurfaceKind::Free) return std::abs(LeanOf(face, draft.direction).value_or(M_PI)) < M_PI / 4;
      return form.kind == SurfaceKind::Plane && !form.frame.Direction().IsParallel(draft.direction, M_PI / 4);
    };
    const auto isOtherHalf = [&](int face, int next) {  // of a wall that goes all around, however it leans
      const auto meets = [&](const auto& beside) { return beside.second == next; };
      // Two halves of a closed wall share two edges, so the same neighbour turns up more than
      // once.
      return std::ranges::count_if(graph.Around(face), meets) > 1 && IsWall(graph.Face(next), draft.direction);
    };
    // Walked by index, as the list grows on the way and added walls bring in their own neighbours
    // in turn. It ends because a face that is in the list is not added again.
    for (size_t i = 0; i < draft.faces.size(); i++) {
      const int face = graph.FindFace(draft.faces[i]);
      for (const auto [link, next] : graph.Around(face)) {
        if (next < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth || HasCell(draft.faces, graph.Face(next)) ||
            HasCell(draft.still, graph.Face(next)) || !(isWall(graph.Face(next)) || isOtherHalf(face, next)))
          continue;
        draft.faces.push_back(graph.Face(next));
        for (const int foot : graph.LinksOf(next))  // it stands on the same round ground
          if (const int ground = graph.Across(foot, next);
              !draft.hinge.empty() && ground >= 0 && HasCell(draft.still, graph.Face(ground)))
            draft.hinge.push_back(graph.Edge(foot));
        grows = true;
      }
    }
  }
  // Unchanged drafts would only repeat the first way that Draft tries.
  if (!grows) throw KernelFailure("no wall runs on smoothly");
  return drafts;
}

// --- Parts of a side --------------------------------------------------------------------------------------------

// What lies between a flat face and a plane, on one side of the face: a prism over it, cut off there. Empty when the
// plane does not get to that side.
TopoDS_Shape WedgeBehind(const TopoDS_Face& face, const gp_Dir& towards, const gp_Pln& plane) {
  constexpr double Margin = 1;
  const gp_Dir& normal = plane.Axis().Direction();
  const auto [low, high] = CornerReach(face, normal);
  // How far the corner farthest before the plane has to travel along `towards` to reach it.
  // Dividing by the cosine turns a distance square to the plane into one along the way: with
  // corners from 4 to 12, the plane at 10 and a cosine of 0.5, it is 6 / 0.5 = 12. So `towards`
  // must not run along the plane.
  const double along = towards.Dot(normal),
               reach = (Along(plane.Location(), normal) - (along > 0 ? low : high)) / along;
  if (reach < LengthTolerance) return {};
  // Longer than needed, so that the plane cuts off the end and no end face falls onto it.
  const TopoDS_Shape prism = BRepPrimAPI_MakePrism(face, gp_Vec(towards) * (reach + Margin)).Shape();
  const gp_Pnt beforePlane = plane.Location().Translated(gp_Vec(towards) * -Margin);
  const TopoDS_Shape half = BRepPrimAPI_MakeHalfSpace(BRepBuilderAPI_MakeFace(plane).Face(), beforePlane).Solid();
  return Boolean(BooleanKind::Intersection, prism, half, false).shape;
}

// The face, and strips of its plane beyond edges where slanted neighbours fall away: the leaning face ends there later.
std::vector<TopoDS_Face> AreasToLean(const FaceGraph& graph, int own, const FaceDraft& pull, double width) {
  std::vector<TopoDS_Face> areas{graph.Face(own)};
  const gp_Vec outward = OutwardNormal(areas[0], InnerParameter(areas[0]));
  for (const auto [link, beside] : graph.Around(own)) {
    if (beside < 0 || HasCell(pull.limits, graph.Face(beside)) || FormOf(graph.Edge(link)).kind != CurveKind::Line ||
        std::abs(BendAt(graph, link) - M_PI / 2) < SmoothAngle || BendAt(graph, link) < 0)
      continue;
    const gp_Pnt& start = graph.PointOf(graph.Links()[link].start);
    const gp_Pnt& end = graph.PointOf(graph.Links()[link].end);
    // Square to the edge and within the plane of the face. Its sign depends on which way the link
    // runs, so it is turned away from an inner point of the face.
    gp_Vec beyond = gp_Vec(start, end).Crossed(outward).Normalized() * width;
    const gp_Vec fromInside(InnerPoint(areas[0]), start);
    if (beyond.Dot(fromInside) < 0) beyond.Reverse();
    areas.push_back(BRepBuilderAPI_MakeFace(
        BRepBuilderAPI_MakePolygon(start, end, end.Translated(beyond), start.Translated(beyond), true).Wire()));
  }
  return areas;
}

// Cuts a wedge off where the leaning plane runs inside the solid and adds one where it runs
// outside. A limit on the same plane can stay that way, since only what lies over the face itself
// and its strips is touched.
KernelResult LeanPart(const TopoDS_Shape& solid, const TopoDS_Face& face, const FaceDraft& pull) {
  const SurfaceForm form = FormOf(face);
  const Handle(Geom_Surface) surface =
      form.kind == SurfaceKind::Plane ? LeaningPlane(face, gp_Pln(form.frame), pull) : nullptr;
  if (surface.IsNull()) throw KernelFailure("a part of a side can only lean where it is flat", {face});
  const gp_Pln plane = Handle(Geom_Plane)::DownCast(surface)->Pln();
  const gp_Dir outward = OutwardNormal(face, InnerParameter(face));
  const FaceGraph graph(solid);
  const int own = graph.FindFace(face);
  const double width = std::sqrt(BoxOf(face).SquareExtent()) * std::tan(std::abs(pull.angle)) * 4;
  KernelResult result{solid};
  std::vector<TopoDS_Face> leaning;
  for (const BooleanKind kind : {BooleanKind::Difference, BooleanKind::Union})
    for (const TopoDS_Face& area : AreasToLean(graph, own, pull, width)) {
      if (kind == BooleanKind::Union && !area.IsSame(face)) continue;  // beyond its edges there is nothing to add to
      const TopoDS_Shape wedge =
          WedgeBehind(area, kind == BooleanKind::Difference ? outward.Reversed() : outward, plane);
      if (wedge.IsNull()) continue;
      const KernelResult step = Boolean(kind, result.shape, wedge);
      // The leaning faces from the step before belong to a shape that this step replaces. They are
      // followed through its history together with the faces of the new wedge that lie on the
      // leaning plane.
      std::vector<TopoDS_Face> walls = leaning;
      for (const TopoDS_Face& wall : FacesIn(wedge))
        if (SameSurface(FormOf(wall), {SurfaceKind::Plane, plane.Position()})) walls.push_back(wall);
      leaning = ImagesOf(walls, *step.history);
      result.Then(step);
    }
  if (leaning.empty()) throw KernelFailure("the face leans like this already", {face});
  // A limit beside the face accounts for one more face, the step that leads to it. A solid of 7
  // faces with one such limit has to end with 8, and another count means that the neighbours were
  // cut in some other way.
  const auto nbSteps = std::ranges::count_if(
      graph.NeighboursOf(own), [&](int beside) { return beside >= 0 && HasCell(pull.limits, graph.Face(beside)); });
  if (std::ssize(FacesIn(result.shape)) != graph.NbFaces() + nbSteps)
    throw KernelFailure("the faces around do not end where this part of the side would lean", {face});
  ReportPlaces({{face, leaning}}, result);
  return result;
}

}  // namespace

KernelResult Draft(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts) {
  std::vector<TopoDS_Face> faces;
  for (const FaceDraft& draft : drafts) {
    // Written as a negation, so that an angle that is not a number is refused too.
    if (!(std::abs(draft.angle) < M_PI / 2)) throw KernelFailure("the angle must be less than a right one");
    faces.insert(faces.end(), draft.faces.begin(), draft.faces.end());
  }
  if (faces.empty()) throw KernelFailure("no face to draft");
  const auto isWhole = [](const FaceDraft& draft) {
    return std::ranges::none_of(draft.limits,
                                [&](const TopoDS_Face& limit) { return HasSurfaceOf(draft.faces, limit); });
  };
  if (!std::ranges::all_of(drafts, isWhole)) {
    std::vector<FaceDraft> whole;
    std::copy_if(drafts.begin(), drafts.end(), std::back_inserter(whole), isWhole);
    KernelResult result{solid};
    if (!whole.empty()) result = Draft(solid, whole);
    // One face after the other, since each one changes the solid. The history so far tells what
    // has become of a face before it leans. The whole drafts are done by then, in a call that does
    // not get here again.
    for (const FaceDraft& draft : drafts)
      for (const TopoDS_Face& face : draft.faces)
        if (!isWhole(draft))
          for (const TopoDS_Face& now : ImagesOf(std::vector{face}, *result.history))
            result.Then(LeanPart(result.shape, now, draft));
    return result;
  }
  // Outside of OrNone, so that a foreign face or a tip is reported to the caller at once and no
  // other way is tried.
  const std::vector<SurfaceChange> changes = ChangesOf(solid, drafts);
  if (std::ranges::all_of(changes, StaysAsItIs)) return {solid};
  // The order matters, as the first sound result wins: further walls lean along only after the
  // solid could not be rebuilt as it is or without its fillets.
  const std::function<KernelResult()> ways[] = {
      [&] { return ReplaceSurfaces(solid, changes); },
      [&] { return DraftBelowFillets(solid, drafts, faces); },
      [&] { return ReplaceSurfaces(solid, ChangesOf(solid, WithSmoothWalls(solid, drafts))); },
  };
  for (const auto& way : ways)
    if (const auto result = OrNone([&] {
          // Checked in here, so that an unsound solid counts as a failure and the next way gets
          // its turn.
          const KernelResult leaning = way();
          return ChangeIsSound(solid, leaning.shape) ? std::optional(leaning) : std::nullopt;
        }))
      return *result;
  if (const auto result = DraftByKernel(solid, drafts)) return *result;
  throw KernelFailure("the neighbours of the drafted faces do not meet them any more", {faces.begin(), faces.end()});
}

// The piece that closes the corner of three bevels gets another form when one of their sides leans.
static bool LeansAtCornerOfBevels(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts,
                                  const std::vector<BevelToKeep>& bevels) {
  const FaceGraph graph(solid);
  std::set<int> own = NumbersOf(graph, bevels), sides, reached;
  for (const BevelToKeep& bevel : bevels)
    for (const auto& side : bevel.sides)
      for (const TopoDS_Face& face : side) sides.insert(graph.FindFace(face));
  for (const FaceDraft& draft : drafts)
    for (const TopoDS_Face& face : draft.faces)
      if (const int leaning = graph.FindFace(face); leaning >= 0)
        for (const int next : graph.NeighboursOf(leaning))
          if (own.contains(next)) reached.insert(next);
  // The piece in a corner is known by its neighbours: it is neither a bevel nor a side of one, but
  // touches at least three different bevels. It matters only if one of these lies beside a leaning
  // face.
  for (int face = 0; face < graph.NbFaces() && !reached.empty(); ++face) {
    if (own.contains(face) || sides.contains(face)) continue;
    std::set<int> around;
    for (const int next : graph.NeighboursOf(face))
      if (own.contains(next)) around.insert(next);
    if (around.size() > 2 && std::ranges::any_of(around, [&](int bevel) { return reached.contains(bevel); }))
      return true;
  }
  return false;
}

KernelResult DraftWithBevels(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts,
                             const std::vector<BevelToKeep>& bevels) {
  // A narrow band between two leaning walls looks like a bevel, too. What faces are hinged on stays.
  std::vector<BevelToKeep> following = bevels;
  // One face that stays still is enough to take a bevel off the list.
  std::erase_if(following, [&](const BevelToKeep& bevel) {
    return std::ranges::any_of(drafts, [&](const FaceDraft& draft) {
      return std::ranges::any_of(bevel.faces, [&](const TopoDS_Face& face) { return HasCell(draft.still, face); });
    });
  });
  if (LeansAtCornerOfBevels(solid, drafts, following)) throw KernelFailure("the corner of the bevels changes");
  KernelResult result = ReplaceSurfaces(solid, ChangesOf(solid, drafts), false, true, following);
  if (!ChangeIsSound(solid, result.shape)) throw KernelFailure("the draft leaves no sound solid");
  return result;
}

TopoDS_Shape WithLeaningSides(const TopoDS_Shape& prism, const gp_Pln& neutral, const gp_Dir& direction, double draft) {
  const TopoDS_Shape solid = ToNormalForm(prism).shape;
  FaceDraft lean{{}, neutral, direction, draft};
  for (const TopoDS_Face& face : FacesIn(solid))
    if (RunsAlong(face, direction)) lean.faces.push_back(face);
  const TopoDS_Shape drafted = OrNone([&] { return Draft(solid, {lean}).shape; });
  if (drafted.IsNull()) return {};
  // Walls that meet early may leave a sound but shorter solid. A prism from 0 to 10 whose walls
  // meet at 8 differs by 2 at its end and gives null.
  const auto [low, high] = ExtentOf(FacesIn(solid), gp::Origin(), direction);
  const auto [from, to] = ExtentOf(FacesIn(drafted), gp::Origin(), direction);  // a tip is lower
  return std::max(std::abs(from - low), std::abs(to - high)) < LengthTolerance ? drafted : TopoDS_Shape();
}

}  // namespace kernel
