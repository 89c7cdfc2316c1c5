#include "FormsAsideKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <gp_Lin.hxx>
#include <numbers>

#include "Cells.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FormBody.h"
#include "FormsOnStripsKernel.h"
#include "GainKernel.h"
#include "KernelBasics.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PartedSolidKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SurfaceFormKernel.h"
#include "WaysTaken.h"

inline namespace kernel {

namespace {

using Faces = std::vector<TopoDS_Face>;

// With what has vanished along with them, such as the end of a rib.
std::vector<Faces> WholeForms(const TopoDS_Shape& solid, const TopoDS_Shape& bare, const BRepTools_History& steps) {
  const TopTools_IndexedMapOfShape left = CellsIn(bare, TopAbs_FACE);
  const FaceGraph graph(solid);
  std::vector<bool> isGone(graph.NbFaces());
  for (int face = 0; face < graph.NbFaces(); face++)
    isGone[face] = std::ranges::none_of(ImagesOf(std::vector{graph.Face(face)}, steps),
                                        [&](const TopoDS_Face& image) { return left.Contains(image); });
  std::vector<Faces> forms;
  for (const std::vector<int>& form : PiecesAmong(graph, isGone)) forms.push_back(FacesOf(graph, form));
  return forms;
}

// Its flat ends across a direction. Nothing where other walls do not run along that, or ends lie one behind the other.
std::optional<std::vector<gp_Pln>> EndsAlong(const Faces& walls, const gp_Dir& direction) {
  std::vector<gp_Pln> ends;
  for (const TopoDS_Face& wall : walls) {
    const SurfaceForm form = FormOf(wall);
    if (form.kind == SurfaceKind::Cylinder && form.frame.Direction().IsParallel(direction, SameDirection)) continue;
    if (form.kind != SurfaceKind::Plane) return {};
    const gp_Pln plane = PlaneNear(wall);
    const gp_Dir out = plane.Axis().Direction();
    if (out.IsNormal(direction, SameDirection)) continue;
    if (!out.IsParallel(direction, SameDirection)) return {};
    const auto known =
        std::ranges::find_if(ends, [&](const gp_Pln& end) { return end.Axis().Direction().IsEqual(out, 0.1); });
    if (known == ends.end())
      ends.push_back(plane);
    else if (known->Distance(plane.Location()) > LengthTolerance)
      return {};
  }
  return ends;
}

// Those along which most of the walls run, that of the way first.
struct Run {
  gp_Dir direction;
  std::vector<gp_Pln> ends;
};
std::vector<Run> RunsOf(const Faces& walls, const gp_Vec& way) {
  std::vector<gp_Dir> tried{gp_Dir(way)};
  for (const TopoDS_Face& wall : walls) {
    const gp_Dir direction = FormOf(wall).frame.Direction();
    if (std::ranges::none_of(tried, [&](const gp_Dir& each) { return each.IsParallel(direction, SameDirection); }))
      tried.push_back(direction);
  }
  std::vector<Run> best;
  for (const gp_Dir& direction : tried) {
    const auto ends = EndsAlong(walls, direction);
    if (!ends || (!best.empty() && ends->size() > best.front().ends.size())) continue;
    if (!best.empty() && ends->size() < best.front().ends.size()) best.clear();
    best.push_back({direction, *ends});
  }
  return best;
}

// The way itself, where some flat walls lean to it, as the slope of a fin or the sides of a moulded post do.
std::optional<Run> RunOfLeaning(const Faces& walls, const gp_Vec& way) {
  bool leans = false;
  for (const TopoDS_Face& wall : walls) {
    const SurfaceForm form = FormOf(wall);
    const gp_Dir direction = form.frame.Direction();
    if (form.kind == SurfaceKind::Cylinder && direction.IsParallel(way, SameDirection)) continue;
    if (form.kind != SurfaceKind::Plane) return {};
    leans = leans || !(direction.IsParallel(way, SameDirection) || direction.IsNormal(way, SameDirection));
  }
  return leans ? std::optional(Run{gp_Dir(way), {}}) : std::nullopt;
}

// Whether directions all around a common normal leave no way out between them.
bool Surround(const std::vector<gp_Dir>& sides, const gp_Dir& normal) {
  std::vector<double> turns;
  for (const gp_Dir& side : sides) turns.push_back(sides.front().AngleWithRef(side, normal));
  std::ranges::sort(turns);
  double widest = turns.empty() ? 2 * std::numbers::pi : turns.front() + 2 * std::numbers::pi - turns.back();
  for (size_t i = 1; i < turns.size(); i++) widest = std::max(widest, turns[i] - turns[i - 1]);
  return widest < std::numbers::pi - SmoothAngle;
}

// Lids that touch each other, and the walls around them.
struct Mouth {
  Faces lids, walls;
};
std::vector<Mouth> MouthsOf(const FormBody& form) {
  const FaceGraph graph(form.shape);
  std::vector<bool> isLid(graph.NbFaces());
  for (const TopoDS_Face& lid : form.Lids()) isLid[graph.FindFace(lid)] = true;
  std::vector<Mouth> mouths;
  for (const std::vector<int>& lids : PiecesAmong(graph, isLid)) {
    std::set<int> walls;
    for (const int lid : lids)
      for (const int link : graph.LinksOf(lid))
        if (const int next = graph.Across(link, lid); next >= 0 && !isLid[next]) walls.insert(next);
    mouths.push_back({FacesOf(graph, lids), FacesOf(graph, {walls.begin(), walls.end()})});
  }
  return mouths;
}

// What the walls around a mouth enclose that run along a direction, as those of a post or a bore do. Nothing for those
// with inner corners, and for a rib that leads nobody knows how far into the solid.
std::optional<TopoDS_Shape> Enclosed(const Mouth& mouth, BooleanKind kind, const Run& run, double far) {
  const gp_Pnt middle = PointAt(mouth.lids.front(), InnerParameter(mouth.lids.front()));
  const gp_Vec along(run.direction);
  gp_Ax2 corner(middle, run.direction);
  corner.Translate(-(along + gp_Vec(corner.XDirection()) + gp_Vec(corner.YDirection())) * far);
  TopoDS_Shape whole = BRepPrimAPI_MakeBox(corner, 2 * far, 2 * far, 2 * far).Solid();
  const bool adds = kind == BooleanKind::Union;
  std::vector<gp_Dir> sides;
  bool isRound = false;
  Faces done;
  for (const TopoDS_Face& wall : mouth.walls) {
    if (std::ranges::any_of(done, [&](const TopoDS_Face& each) { return OnSameSurface(each, wall); })) continue;
    done.push_back(wall);
    const SurfaceForm surface = FormOf(wall);
    const gp_Pnt on = PointAt(wall, InnerParameter(wall));
    const gp_Dir out = OutwardNormal(wall, on);
    const auto isWithin = [&](const gp_Pnt& point) {
      return surface.kind == SurfaceKind::Plane
                 ? gp_Vec(on, point).Dot(out) < LengthTolerance
                 : gp_Lin(surface.frame.Axis()).Distance(point) < surface.radius + LengthTolerance;
    };
    for (const TopoDS_Face& lid : mouth.lids)
      for (TopExp_Explorer vertex(lid, TopAbs_VERTEX); vertex.More(); vertex.Next())
        if (!isWithin(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())))) return {};
    if (surface.kind == SurfaceKind::Plane) {
      if (!out.IsParallel(run.direction, SameDirection)) sides.emplace_back(gp_Vec(out) - along * along.Dot(out));
      whole = Boolean(BooleanKind::Difference, whole, SpaceAbove(gp_Pln(on, out), whole)).shape;
      continue;
    }
    const gp_Vec axis(surface.frame.Location(), on);
    if (axis.Dot(out) < 0) return {};
    isRound = true;
    const gp_Pnt foot = surface.frame.Location().Translated(along * (axis.Dot(along) - 2 * far));
    const TopoDS_Shape disc =
        BRepPrimAPI_MakeCylinder(gp_Ax2(foot, run.direction, surface.frame.XDirection()), surface.radius, 4 * far)
            .Solid();
    whole = Boolean(BooleanKind::Intersection, whole, disc).shape;
  }
  // What was cut into the solid goes on where it is open.
  return !adds || isRound || Surround(sides, run.direction) ? std::optional(whole) : std::nullopt;
}

// What the lids pass along the walls, up to the ends.
std::optional<TopoDS_Shape> RunOn(const FormBody& form, const Run& run, double far) {
  std::vector<TopoDS_Shape> parts;
  for (const TopoDS_Face& lid : form.Lids())
    if (std::abs(OutwardNormal(lid, InnerParameter(lid)).Dot(run.direction)) > 1e-3)
      for (const int side : {-1, 1})
        parts.push_back(BRepPrimAPI_MakePrism(lid, gp_Vec(run.direction) * (side * far)).Shape());
  if (parts.empty()) return {};
  TopoDS_Shape whole = Join(parts).shape;
  for (const gp_Pln& end : run.ends) {
    const gp_Dir out = end.Axis().Direction();  // those of what was cut into the solid face the other way
    const gp_Pln beyond(end.Location(), form.kind == BooleanKind::Union ? out : out.Reversed());
    whole = Boolean(BooleanKind::Difference, whole, SpaceAbove(beyond, whole)).shape;
  }
  return whole;
}

// Whether a solid has nothing but faces on surfaces of the others and of some walls, with the material on their side:
// not the back of a post that no longer reaches the solid.
bool HasOnlySidesOf(const TopoDS_Shape& solid, const TopoDS_Shape& other, const std::vector<FormBody>& forms) {
  const TopTools_IndexedMapOfShape old = CellsIn(other, TopAbs_FACE);
  Faces known = FacesIn(other);
  for (const FormBody& form : forms) std::ranges::copy(form.Origins(), std::back_inserter(known));
  return std::ranges::all_of(FacesIn(solid), [&](const TopoDS_Face& face) {
    return old.Contains(face) || std::ranges::any_of(known, [&](const TopoDS_Face& each) {
             return OnSameSurface(each, face) && LookAlike(each, face);
           });
  });
}

bool HasVolume(const TopoDS_Shape& shape) {
  return TopExp_Explorer(shape, TopAbs_SOLID).More();
}

// The same form as all that its walls enclose of the solid, or leave open there.
void Replace(FormBody& form, const TopoDS_Shape& body) {
  const Faces now = FacesIn(body);
  form.shape = body;
  for (Trace& trace : form.traces) {
    const gp_Pnt inside = PointAt(trace.origin, InnerParameter(trace.origin));
    trace.images.clear();
    for (const TopoDS_Face& face : now)
      if (OnSameSurface(face, trace.origin) && LocateInFace(face, inside) <= 0) trace.images.push_back(face);
  }
}

// Whether two mouths of a bore have the same walls.
bool AreAlike(const Mouth& one, const Mouth& other) {
  const auto has = [](const Mouth& mouth, const TopoDS_Face& wall) {
    return std::ranges::any_of(mouth.walls, [&](const TopoDS_Face& each) { return OnSameSurface(each, wall); });
  };
  return std::ranges::all_of(one.walls, [&](const TopoDS_Face& wall) { return has(other, wall); }) &&
         std::ranges::all_of(other.walls, [&](const TopoDS_Face& wall) { return has(one, wall); });
}

// What the walls at all mouths enclose.
std::optional<TopoDS_Shape> WholeRun(const FormBody& form, const Run& run, double far) {
  const std::vector<Mouth> mouths = MouthsOf(form);
  if (form.kind == BooleanKind::Union && mouths.size() > 1) return {};
  std::vector<TopoDS_Shape> parts;
  for (size_t i = 0; i < mouths.size(); i++) {
    const auto isKnown = [&](const Mouth& before) { return AreAlike(before, mouths[i]); };
    if (std::any_of(mouths.begin(), mouths.begin() + i, isKnown)) continue;
    const auto part = Enclosed(mouths[i], form.kind, run, far);
    if (!part) return {};
    parts.push_back(*part);
  }
  return parts.empty() ? std::nullopt : std::optional(Join(parts).shape);
}

// Whether what comes out of a form lies beside the strips. A pin that leads along below a sinking top would become a
// ridge on all of it: nobody knows how far it was driven in.
bool LiesBeside(const TopoDS_Shape& part, const std::vector<Bnd_Box>& strips, const gp_Dir& along) {
  const auto isWithin = [&](const gp_Pnt& point) {
    const double height = gp_Vec(point.XYZ()).Dot(along);
    return std::ranges::any_of(strips, [&](const Bnd_Box& strip) {
      const gp_XYZ half = (strip.CornerMax().XYZ() - strip.CornerMin().XYZ()) / 2;
      const double reach =
          std::abs(half.X() * along.X()) + std::abs(half.Y() * along.Y()) + std::abs(half.Z() * along.Z());
      return std::abs(height - gp_Vec(strip.CornerMin().XYZ() + half).Dot(along)) < reach + LengthTolerance;
    });
  };
  const FaceGraph graph(part);
  return std::ranges::all_of(graph.Points(), isWithin);
}

// What a form lacks where the solid has given way below it, or has grown above it. A rib may run up its side as well as
// out of it: the way that leads farther tells. Nothing when none leads back to the solid.
std::optional<TopoDS_Shape> LackingIn(const TopoDS_Shape& space, const FormBody& form, const std::vector<Run>& runs,
                                      double far, const std::vector<Bnd_Box>& strips) {
  std::optional<TopoDS_Shape> most;
  double volume = 0;
  for (const Run& run : runs) {
    const std::optional<TopoDS_Shape> further = RunOn(form, run, far);
    if (!further) continue;
    const TopoDS_Shape part = Boolean(BooleanKind::Intersection, *further, space).shape;
    if (HasVolume(part) && !LiesBeside(part, strips, run.direction)) continue;
    const double own = HasVolume(part) ? MeasureVolume(part).amount : 0;
    if (!most || own > 1.001 * volume) most = part, volume = own;
  }
  return most;
}

// Adds that to the form.
bool Reach(FormBody& form, const TopoDS_Shape& solid, const TopoDS_Shape& space, const gp_Vec& way,
           const std::vector<Bnd_Box>& strips) {
  const double far = way.Magnitude() + 2 * std::sqrt(BoxOf(form.shape).SquareExtent());
  const std::vector<Run> runs = RunsOf(form.Origins(), way);
  std::optional<TopoDS_Shape> whole;
  gp_Dir along(way);
  if (!runs.empty()) whole = WholeRun(form, runs.front(), far), along = runs.front().direction;
  if (!whole)
    if (const std::optional<Run> leaning = RunOfLeaning(form.Origins(), way)) {
      const double toFoot = form.kind == BooleanKind::Union ? std::sqrt(BoxOf(solid).SquareExtent()) : far;
      whole = WholeRun(form, *leaning, std::max(far, toFoot)), along = leaning->direction;
    }
  if (whole) {
    const bool adds = form.kind == BooleanKind::Union;
    Replace(form, Boolean(adds ? BooleanKind::Intersection : BooleanKind::Difference, *whole, solid).shape);
    // What was cut into the solid has its floor; how far a post leads into it shows nowhere.
    return !adds || LiesBeside(Boolean(BooleanKind::Intersection, form.shape, space).shape, strips, along);
  }
  const std::optional<TopoDS_Shape> lacking = LackingIn(space, form, runs, far, strips);
  if (!lacking || !HasVolume(*lacking)) return lacking.has_value();
  form.Then(Boolean(BooleanKind::Union, form.shape, *lacking));
  return true;
}

// Lets one of the others, whose walls enclose all of a form, stand for it: the upper end of a fin for its foot.
bool TakeIn(const FormBody& form, std::vector<FormBody>& others) {
  for (FormBody& other : others) {
    if (other.kind != form.kind || HasVolume(Boolean(BooleanKind::Difference, form.shape, other.shape).shape)) continue;
    for (const Trace& trace : form.traces) other.traces.push_back({trace.origin, {}});
    Replace(other, other.shape);
    return true;
  }
  return false;
}

// Forms that were put together from parts leave borders in their sides.
void MergeSides(KernelResult& result, const Traces& traces) {
  constexpr double NearlyRound = 1.99 * std::numbers::pi;
  const FaceGraph graph(result.shape);
  std::set<int> ofForms;
  for (const Trace& trace : traces)
    for (const TopoDS_Face& image : trace.images) ofForms.insert(graph.FindFace(image));
  std::vector<TopoDS_Shape> flat;
  std::vector<TopoDS_Edge> round;
  for (const FaceGraph::Link& link : graph.Links()) {
    if (link.second < 0 || link.crowded || !OnSameSurface(graph.Face(link.first), graph.Face(link.second))) continue;
    if (IsFlat(graph.Face(link.first)))
      flat.push_back(link.edge);
    else if (ofForms.contains(link.first) || ofForms.contains(link.second))
      round.push_back(link.edge);
  }
  if (!flat.empty()) result.Then(Simplify(result.shape, SameSurfaceGap, flat));
  if (!round.empty()) result.Then(WithoutSeams(result.shape, ImagesOf(round, *result.history), NearlyRound));
}

// Pieces that became one while the form between them was off, and are apart again: each is its own successor alone.
void PartAgain(const FaceGraph& before, KernelResult& result) {
  for (int face = 0; face < before.NbFaces(); face++) {
    const TopoDS_Face& piece = before.Face(face);
    const Faces all = ImagesOf(std::vector{piece}, *result.history);
    if (all.size() < 2) continue;
    Faces own = all;
    std::erase_if(own, [&](const TopoDS_Face& image) {
      return !OnSameSurface(image, piece) || LocateInFace(piece, PointAt(image, InnerParameter(image))) > 0;
    });
    if (own.empty() || own.size() == all.size()) continue;
    result.history->ReplaceModified(piece, own.front());
    for (size_t i = 1; i < own.size(); i++) result.history->AddModified(piece, own[i]);
  }
}

// Whether a face ends at what is cut off beside it: at a step, as around a hub, not at a notch or pit in it. From a
// notch its outline comes back to the side that it left.
bool EndsAtStep(const FaceGraph& graph, int face, const Faces& form) {
  const std::set<int> walls = NumbersOf(graph, form);
  std::vector<int> around;  // what lies along the outline
  for (BRepTools_WireExplorer edge(BRepTools::OuterWire(graph.Face(face)), graph.Face(face)); edge.More(); edge.Next())
    around.push_back(graph.Across(graph.FindLink(edge.Current()), face));
  const auto first = std::ranges::find_if(around, [&](int next) { return !walls.contains(next); });
  if (first == around.end()) return true;
  std::ranges::rotate(around, first);
  for (size_t i = 1, left = 0; i <= around.size(); i++) {
    const int next = around[i % around.size()];
    if (walls.contains(next)) continue;
    if (i - left > 1 && !OnSameSurface(graph.Face(around[left]), graph.Face(next))) return true;
    left = i;
  }
  return false;
}

// Whether a flat face gets past one of a form that looks the same way: the floor of a sink, or the top of a catch.
bool PassesEnd(const TopoDS_Face& face, const gp_Vec& way, const Faces& form) {
  const gp_Pln plane = PlaneNear(face);
  const gp_Dir out = plane.Axis().Direction();
  const double whole = std::abs(way.Dot(out)), sign = way.Dot(out) < 0 ? -1 : 1;
  return std::ranges::any_of(form, [&](const TopoDS_Face& end) {
    if (!IsFlat(end)) return false;
    const gp_Pln other = PlaneNear(end);
    const double own = sign * gp_Vec(plane.Location(), other.Location()).Dot(out);
    return other.Axis().Direction().IsEqual(out, SameDirection) && own > LengthTolerance &&
           own < whole - LengthTolerance;
  });
}

std::optional<KernelResult> WithFormsAside(const TopoDS_Shape& solid, const FaceGraph& graph,
                                           const std::set<int>& moving, const std::vector<BevelToKeep>& bevels,
                                           const gp_Vec& way,
                                           const std::function<KernelResult(const KernelResult&)>& change,
                                           bool boresAlone, double toPutBack) {
  const auto [found, places, hasStrips] = FindFormsOnStrips(solid, graph, moving, bevels, way, boresAlone);
  if (found.empty()) return {};
  constexpr double SHARE = 1;  // of the edit's work: there are other ways
  const EditEffort share(SHARE + toPutBack);
  return OrNone([&]() -> std::optional<KernelResult> {
    std::optional<EditEffort> ownShare(std::in_place, SHARE);
    Faces all;
    for (const Faces& each : found) all.insert(all.end(), each.begin(), each.end());
    const KernelResult without = RemoveFaces(solid, all);
    if (AreOneWithOthers(graph, moving, *without.history)) return {};
    const TopoDS_Shape bare = without.shape;
    constexpr double LARGE = 0.5;  // a share of the solid: without its inner side, an angle would be a block
    const double volume = MeasureVolume(solid).amount;
    if (std::abs(MeasureVolume(bare).amount - volume) > LARGE * volume) return {};
    KernelResult result;
    result.Then(without);
    result.Then(change(result));
    ownShare.reset();
    const TopoDS_Shape changed = result.shape;
    std::map<BooleanKind, TopoDS_Shape> spaces;  // where the solid has given way below posts, or grown above pockets
    const auto spaceFor = [&](BooleanKind kind) -> const TopoDS_Shape& {
      TopoDS_Shape& space = spaces[kind];
      const bool adds = kind == BooleanKind::Union;
      if (space.IsNull()) space = Boolean(BooleanKind::Difference, adds ? bare : changed, adds ? changed : bare).shape;
      return space;
    };
    std::vector<FormBody> forms, stuck;
    for (const Faces& each : WholeForms(solid, bare, *without.history))
      for (FormBody& form : FormsOfFaces(solid, each)) {
        const TopoDS_Shape& space = spaceFor(form.kind);
        if (HasVolume(space) && !Reach(form, solid, space, way, places)) {
          stuck.push_back(std::move(form));
          continue;
        }
        const auto passesEnd = [&](int face) { return PassesEnd(graph.Face(face), way, each); };
        const auto endsThere = [&](int face) { return EndsAtStep(graph, face, each); };
        const bool isCut = form.kind == BooleanKind::Difference;
        const bool stays = !hasStrips || (isCut && std::ranges::any_of(moving, endsThere));
        if (stays && (std::ranges::any_of(moving, passesEnd) ||
                      (isCut && !HasVolume(Boolean(BooleanKind::Intersection, changed, form.shape).shape))))
          return {};  // the face has got past a step, or a notch or catch between sharp edges: these stay
        forms.push_back(std::move(form));
      }
    for (const FormBody& form : stuck)
      if (!TakeIn(form, forms)) return {};
    Traces traces;
    for (const BooleanKind kind : {BooleanKind::Union, BooleanKind::Difference})
      for (const FormBody& form : forms)
        if (form.kind == kind) Put(form, result, traces);
    KernelResult merged{result.shape};
    MergeSides(merged, traces);
    Follow(traces, *merged.history);
    result.Then(merged);
    PartAgain(graph, result);
    ReportPlaces(traces, result);
    if (!HasOnlySidesOf(result.shape, changed, forms) || !ChangeIsSound(solid, result.shape)) return {};
    return By("forms aside", result);
  });
}

enum class Arrangement { Kept, Other, Turned };  // turned: the material got to the other side of a face, or of an edge

// Whether a change has left each face its neighbours, and the material on its side.
Arrangement ArrangementAfter(const TopoDS_Shape& solid, const KernelResult& change) {
  const FaceGraph before(solid), after(change.shape);  // others ask for both later
  std::vector<int> origins(after.NbFaces(), -1);
  for (int face = 0; face < before.NbFaces(); face++)
    for (const TopoDS_Face& image : ImagesOf(std::vector{before.Face(face)}, *change.history)) {
      const int now = after.FindFace(image);
      if (now < 0) continue;
      if (!image.IsSame(before.Face(face)) && !LookAlike(before.Face(face), after.Face(now)))
        return Arrangement::Turned;
      origins[now] = face;
    }
  for (int now = 0; now < after.NbFaces(); now++) {
    if (origins[now] >= 0) continue;
    Faces onSame = FacesIn(solid);
    std::erase_if(onSame, [&](const TopoDS_Face& face) { return !OnSameSurface(face, after.Face(now)); });
    const auto looksAlike = [&](const TopoDS_Face& face) { return LookAlike(face, after.Face(now)); };
    if (!onSame.empty() && std::ranges::none_of(onSame, looksAlike)) return Arrangement::Turned;
  }
  std::map<std::pair<int, int>, std::vector<int>> edges;  // between two faces
  for (int link = 0; link < static_cast<int>(before.Links().size()); link++)
    edges[std::minmax({before.Links()[link].first, before.Links()[link].second})].push_back(link);
  for (int now = 0; now < static_cast<int>(after.Links().size()); now++) {
    const FaceGraph::Link& at = after.Links()[now];
    if (at.second < 0 || at.crowded || before.FindLink(at.edge) >= 0) continue;
    const auto known = edges.find(std::minmax({origins[at.first], origins[at.second]}));
    const auto isTurned = [&](int link) {
      if (BendAt(before, link) * BendAt(after, now) >= 0) return false;
      const EdgeKind was = KindOfEdge(before, link), is = KindOfEdge(after, now);
      return (was == EdgeKind::Convex && is == EdgeKind::Concave) ||
             (was == EdgeKind::Concave && is == EdgeKind::Convex);
    };
    if (known != edges.end() && known->first.first >= 0 && std::ranges::all_of(known->second, isTurned))
      return Arrangement::Turned;
  }
  const bool isKept = before.NbFaces() == after.NbFaces() && before.Links().size() == after.Links().size();
  return isKept ? Arrangement::Kept : Arrangement::Other;
}

}  // namespace

KernelResult ChangeWithFormsAside(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                  const std::vector<BevelToKeep>& bevels, const gp_Vec& way,
                                  const std::function<KernelResult(const KernelResult&)>& change,
                                  const std::function<KernelResult()>& plainly) {
  const FaceGraph graph(solid);
  const std::set<int> moving = NumbersOf(graph, faces);
  if (moving.contains(-1) || !std::ranges::all_of(faces, IsFlat) || !HasStripsBeside(graph, moving, bevels))
    return plainly();
  const auto aside = [&](double toPutBack) {
    auto result = WithFormsAside(solid, graph, moving, bevels, way, change, false, toPutBack);
    return result ? result : WithFormsAside(solid, graph, moving, bevels, way, change, true, toPutBack);
  };
  try {
    const KernelResult plain = plainly();
    const Arrangement arrangement = ArrangementAfter(solid, plain);
    if (arrangement == Arrangement::Kept) return plain;
    const auto result = aside(0);
    if (result && arrangement == Arrangement::Turned) return *result;
    // What is left of a form that was passed has faces of its own. Else the plain one tells more of what became of the
    // cells.
    const auto isOther = [&] {
      if (FacesIn(result->shape).size() >= FacesIn(plain.shape).size()) return false;
      const FacesOfTwo exchanged = FacesExchanged(plain.shape, result->shape);
      return !GainBetween(exchanged.gone, exchanged.come, PlaneNear(faces.front())).Fits(LengthTolerance);
    };
    return result && isOther() ? *result : plain;
  } catch (const KernelFailure&) {
    constexpr double ToPutBack = 3;  // where the faces have arrived without the forms, that is most of the way
    if (const auto result = aside(ToPutBack)) return *result;
    throw;
  }
}

}  // namespace kernel
