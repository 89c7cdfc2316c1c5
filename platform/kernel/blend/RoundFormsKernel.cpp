/*
 * Gives bores and bosses another radius by boolean cuts instead of moving their faces. FormAt and
 * FindEnds read axis, radius and both ends of a cylinder off the face graph, Remake builds a tool
 * from these, Cut takes it off, and the old wall faces are mapped to the new walls in the history.
 * Face indices hold only for the graph they came from, so after a change of the solid faces are
 * carried on through ImagesOf and looked up in a new graph. WidenPastPockets,
 * TakeBoresThatReachOthers and WithoutLostRounds take the offsets that they deal with out of the
 * caller's list, and leave it as it was when there is nothing to do.
 */
#include "RoundFormsKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <numbers>

#include "BoxKernel.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "DriftKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A cylinder with its two ends, as plain geometry. Heights count from the location of `axis` along
// its direction, so axis and ends stay valid when the solid changes, but `faces` are indices into
// one FaceGraph and have to be found again then.
struct RoundForm {
  gp_Ax2 axis;
  double radius;
  bool isBoss, isClosed;  // all around
  std::set<int> faces;
  struct End {
    double height;  // along the axis
    bool isFree;    // the mouth of a bore, the top of a boss; else there is a floor
    bool isSquare;  // it lies on a plane that is square to the axis
  };
  End ends[2];  // below and above
};

bool IsRound(const TopoDS_Face& face) {
  return FormOf(face).kind == SurfaceKind::Cylinder;
}

// Only a flat or cylindrical face that meets the form in a sharp edge can be cut against. A smooth
// edge means that a round leads into it.
bool IsWallOrEnd(const FaceGraph& graph, int link, int face) {
  const SurfaceKind kind = FormOf(graph.Face(face)).kind;
  return (kind == SurfaceKind::Plane || kind == SurfaceKind::Cylinder) && KindOfEdge(graph, link) != EdgeKind::Smooth;
}

// How far it reaches along its axis, and how it ends there. False where a round or a bevel runs around an end, which
// has to go along, and for bosses that end at no plane square to them.
bool FindEnds(const FaceGraph& graph, RoundForm& form) {
  // Both limits start beyond reach, so that the first corner sets them. Corners of edges between
  // two parts of the form count as well, which is why they are measured before such edges are
  // skipped.
  const gp_Dir& up = form.axis.Direction();
  const auto heightOf = [&](const gp_Pnt& point) { return gp_Vec(form.axis.Location(), point).Dot(up); };
  double low = RealLast(), high = RealFirst();
  std::vector<std::pair<double, bool>> square;  // heights of such planes, and whether the form is free there
  for (const int face : form.faces)
    for (const auto [link, beside] : graph.Around(face)) {
      for (const int corner : {graph.Links()[link].start, graph.Links()[link].end}) {
        const double height = heightOf(graph.PointOf(corner));
        low = std::min(low, height), high = std::max(high, height);
      }
      if (form.faces.contains(beside)) continue;
      if (beside < 0 || !IsWallOrEnd(graph, link, beside)) return false;
      // A convex edge to a square plane is the mouth of a bore or the top of a boss, a concave one
      // its floor or foot. This becomes `isFree`.
      const bool isConvex = KindOfEdge(graph, link) == EdgeKind::Convex;
      const BRepAdaptor_Surface surface(graph.Face(beside), false);
      if (surface.GetType() == GeomAbs_Plane && surface.Plane().Axis().Direction().IsParallel(up, SmoothAngle))
        square.emplace_back(heightOf(surface.Plane().Location()), isConvex);
      else if (form.isBoss && !isConvex)
        return false;  // a rib would lose it; flats and grooves may go
    }
  for (const int side : {0, 1}) {
    const double height = side == 0 ? low : high;
    // A square plane makes an end only at the lowest or highest corner; one in between, as a step
    // beside the wall, is passed over. A bore from a flat floor at 0 to a slanted mouth whose
    // highest corner is at 10 gets {0, false, true} and {10, true, false}: without a square plane
    // an end counts as free.
    const auto end =
        std::ranges::find_if(square, [&](const auto& each) { return std::abs(each.first - height) < LengthTolerance; });
    form.ends[side] = {height, end == square.end() || end->second, end != square.end()};
  }
  return !form.isBoss || (form.ends[0].isSquare && form.ends[1].isSquare);
}

// All faces have to lie on the cylinder of the first one and be in the graph, and a face given
// twice is refused as well. An empty list gives nothing, which WidenPastPockets relies on for
// faces that are no bores.
std::optional<RoundForm> FormAt(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  if (faces.empty() || BRepAdaptor_Surface(faces.front(), false).GetType() != GeomAbs_Cylinder) return {};
  const gp_Cylinder cylinder = BRepAdaptor_Surface(faces.front(), false).Cylinder();
  RoundForm form{gp_Ax2(cylinder.Location(), cylinder.Axis().Direction()), cylinder.Radius(), false, false, {}, {}};
  double around = 0;
  for (const TopoDS_Face& face : faces) {
    const int index = graph.FindFace(face);
    if (index < 0 || !OnSameSurface(face, faces.front()) || !form.faces.insert(index).second) return {};
    form.isBoss = BulgesOut(graph.Face(index));
    const FaceRange range(face);
    // Adds up the angles of the parts: two halves of pi each make 2 pi, and the form is closed.
    // One half alone is a groove or a rounded flank.
    around += range.u2 - range.u1;
  }
  form.isClosed = around > 2 * std::numbers::pi - SmoothAngle;
  return FindEnds(graph, form) ? std::optional(form) : std::nullopt;
}

// Where an end is not square, it reaches well beyond.
TopoDS_Shape RodIn(const RoundForm& form, double radius) {
  constexpr double BEYOND = 4;  // radii
  const double reach = BEYOND * std::max(radius, form.radius);
  const double low = form.ends[0].height - (form.ends[0].isSquare ? 0 : reach),
               high = form.ends[1].height + (form.ends[1].isSquare ? 0 : reach);
  const gp_Ax2 from = form.axis.Translated(gp_Vec(form.axis.Direction()) * low);
  return BRepPrimAPI_MakeCylinder(from, radius, high - low).Solid();
}

// What lies between its old and its new wall. Whatever stands within a bore stays.
TopoDS_Shape RingOf(const RoundForm& form, double radius) {
  constexpr double CLEAR = 1e-3;  // of the old wall
  const double old = form.radius * (form.isBoss ? 1 + CLEAR : 1 - CLEAR);
  return Boolean(BooleanKind::Difference, RodIn(form, std::max(old, radius)), RodIn(form, std::min(old, radius))).shape;
}

// What a tool takes off where the form is, and nothing of what it reaches farther on.
std::vector<TopoDS_Shape> ChipsOf(const RoundForm& form, const TopoDS_Shape& solid, const TopoDS_Shape& tool) {
  if (form.ends[0].isSquare && form.ends[1].isSquare) return {tool};
  gp_Trsf upright;
  // Turns the chip into the frame of the axis, where Z is the height that `ends` are measured in.
  upright.SetTransformation(gp_Ax3(form.axis));
  std::vector<TopoDS_Shape> chips;
  const TopoDS_Shape all = Boolean(BooleanKind::Intersection, tool, solid).shape;
  for (const TopoDS_Shape& chip : EachSolid(all)) {
    const Bnd_Box box = BoxOf(chip.Moved(upright));
    if (box.CornerMin().Z() < form.ends[1].height - LengthTolerance &&
        box.CornerMax().Z() > form.ends[0].height + LengthTolerance)
      chips.push_back(chip);
  }
  return chips;
}

// Takes the tool off. Its round sides become the walls of the form.
std::optional<KernelResult> Cut(const TopoDS_Shape& solid, const RoundForm& form, const TopoDS_Shape& tool,
                                double radius, TopTools_ListOfShape& walls) {
  KernelResult cut{solid};
  std::vector<TopoDS_Face> made;
  for (const TopoDS_Shape& chip : ChipsOf(form, solid, tool)) {
    const KernelResult next = Boolean(BooleanKind::Difference, cut.shape, chip);
    // Faces that earlier chips made may be split or trimmed by this one, so they are followed
    // through its history before its own faces join them.
    made = ImagesOf(made, *next.history);
    for (const TopoDS_Face& face : ImagesOf(FacesIn(chip), *next.history)) made.push_back(face);
    cut.Then(next);
  }
  cut.shape = OnlySolidOf(cut.shape);
  if (cut.shape.IsNull()) return {};
  const TopTools_IndexedMapOfShape left = CellsIn(cut.shape, TopAbs_FACE);
  for (const TopoDS_Face& face : made) {
    if (!left.Contains(face)) continue;
    const BRepAdaptor_Surface surface(face, false);
    // Only cylinders with the new radius become walls.
    if (surface.GetType() == GeomAbs_Cylinder && std::abs(surface.Cylinder().Radius() - radius) < LengthTolerance)
      walls.Append(face);
    if (surface.GetType() != GeomAbs_Plane) continue;
    // A flat face that the tool left belongs to the nearer end: with ends at 0 and 10, one at 10
    // is above the middle 5 and is checked against ends[1]. At a floor it is expected, at a free
    // end it means that material stands over the mouth.
    const double height = HeightOver(form.axis.Axis(), surface.Plane().Location());
    const bool isAbove = height > (form.ends[0].height + form.ends[1].height) / 2;
    if (form.ends[isAbove].isFree) return {};  // a roof over the mouth
  }
  return walls.IsEmpty() ? std::nullopt : std::optional(cut);
}

// Of the new walls those that take the place of one piece of the old one; all where none does.
TopTools_ListOfShape WallsBeside(const TopoDS_Shape& piece, const TopTools_ListOfShape& walls, const gp_Dir& along) {
  const auto [low, high] = CornerReach(piece, along);
  TopTools_ListOfShape beside;
  for (const TopoDS_Shape& wall : walls)
    if (const auto [from, to] = CornerReach(wall, along); from < high && to > low) beside.Append(wall);
  return beside.IsEmpty() ? walls : beside;
}

// `form` has to be found in `graph`, and `graph` has to be that of `solid`. There are two ways: a
// closed bore that gets wider and a closed boss that gets narrower lose just a ring, while a bore
// that gets narrower or is open at its side is filled up first and then drilled with a full rod.
std::optional<KernelResult> Remake(const TopoDS_Shape& solid, const FaceGraph& graph, const RoundForm& form,
                                   double radius) {
  KernelResult steps{solid};
  const bool isWider = radius > form.radius;
  if (form.isBoss && (isWider || !form.isClosed)) return {};
  const bool isDrilled = !form.isBoss && !(isWider && form.isClosed);
  if (isDrilled) steps.Then(RemoveFaces(solid, FacesOf(graph, {form.faces.begin(), form.faces.end()})));
  TopTools_ListOfShape walls;
  // Works on the solid after the filling, if there was one, and starts with an empty list of
  // walls, so that a failed first try leaves none behind for the second.
  const auto cutAs = [&](const RoundForm& tool) {
    walls.Clear();
    return Cut(steps.shape, tool, isDrilled ? RodIn(tool, radius) : RingOf(tool, radius), radius, walls);
  };
  auto cut = cutAs(form);
  if (!cut && !form.isBoss) {  // it may reach under the foot of a boss beside its mouth, and takes that away, too
    RoundForm drill = form;
    // Free ends are no longer taken as square, so the rod or ring goes on past the mouth by four
    // radii, and ChipsOf picks what belongs to the bore. Floors keep their place, or the bore
    // would get deeper.
    for (RoundForm::End& end : drill.ends) end.isSquare = end.isSquare && !end.isFree;
    cut = cutAs(drill);
  }
  if (!cut) return {};
  steps.Then(*cut);
  if (!ChangeIsSound(solid, steps.shape)) return {};
  // The walls of the tool are new to the history, which would not link them to the old wall. Faces
  // of the form are therefore answered with the new walls beside them, all other cells with what
  // the steps did to them. Otherwise later edits would lose the face that was offset.
  const auto modified = [&](const TopoDS_Shape& cell) {
    return form.faces.contains(graph.FindFace(cell)) ? WallsBeside(cell, walls, form.axis.Direction())
                                                     : steps.history->Modified(cell);
  };
  return OutcomeOf({solid}, steps.shape, {modified, {}});
}

std::optional<KernelResult> RemakeOne(const TopoDS_Shape& solid, const FacesToOffset& offset) {
  const FaceGraph graph(solid);
  const std::optional<RoundForm> form = FormAt(graph, offset.faces);
  if (!form) return {};
  // An offset moves a face out of the material. With a distance of 1 a boss of 5 gets 6 and a bore
  // of 5 gets 4; with -1 the bore gets 6. A radius that shrinks to nothing gives no result.
  const double radius = form->radius + (form->isBoss ? 1 : -1) * offset.distance;
  return radius > LengthTolerance ? Remake(solid, graph, *form, radius) : std::nullopt;
}

// The faces of an offset by the forms that they belong to: all holes of a pattern are offset at once.
std::vector<FacesToOffset> ByForms(const FaceGraph& graph, const std::vector<FacesToOffset>& offsets) {
  std::vector<FacesToOffset> forms;
  std::set<int> known;
  for (const FacesToOffset& offset : offsets)
    for (const TopoDS_Face& face : offset.faces) {
      if (known.contains(graph.FindFace(face))) continue;
      FacesToOffset& form = forms.emplace_back(FacesToOffset{{}, offset.distance});
      for (const TopoDS_Face& part : ContinuedFace(graph, face))
        if (HasCell(offset.faces, part)) form.faces.push_back(part), known.insert(graph.FindFace(part));
    }
  return forms;
}

// A bore that a round one crosses comes in pieces, which end at the wall of that: they change together.
std::vector<FacesToOffset> WithPiecesJoined(const TopoDS_Shape& solid, std::vector<FacesToOffset> offsets) {
  if (offsets.size() < 2) return offsets;
  const FaceGraph graph(solid);
  const auto wallsAcross = [&](const FacesToOffset& offset) {
    std::set<int> walls;
    for (const TopoDS_Face& face : offset.faces)
      for (const int wall : graph.NeighboursOf(graph.FindFace(face)))
        if (wall >= 0 && IsRound(graph.Face(wall)))
          for (const TopoDS_Face& part : ContinuedFace(graph, graph.Face(wall))) walls.insert(graph.FindFace(part));
    return walls;
  };
  const auto areOfOne = [&](const FacesToOffset& one, const FacesToOffset& other) {
    if (one.distance != other.distance || !OnSameSurface(one.faces.front(), other.faces.front())) return false;
    const std::set<int> walls = wallsAcross(other);
    return std::ranges::any_of(wallsAcross(one), [&](int wall) { return walls.contains(wall); });
  };
  for (size_t i = 0; i < offsets.size(); i++)
    for (size_t j = i + 1; j < offsets.size(); j++) {
      if (!areOfOne(offsets[i], offsets[j])) continue;
      offsets[i].faces.insert(offsets[i].faces.end(), offsets[j].faces.begin(), offsets[j].faces.end());
      offsets.erase(offsets.begin() + std::ptrdiff_t(j));
      // The step of the loop makes this i + 1, so all later offsets are compared again with the
      // larger group. If 0 joins 2, then 1 may now share a wall with it.
      j = i;  // with more walls, others may belong to it
    }
  return offsets;
}

// Lets a bore begin at the mouth of the pocket on whose floor it does now, when it would pass a wall of that. False for
// others, and where the mouth is no flat border square to the bore.
bool BeginAbovePassedPocket(const FaceGraph& graph, RoundForm& bore, double radius) {
  const gp_Dir& along = bore.axis.Direction();
  const auto heightOf = [&](int corner) { return gp_Vec(bore.axis.Location(), graph.PointOf(corner)).Dot(along); };
  for (const int face : bore.faces)
    for (const auto [link, floor] : graph.Around(face)) {
      if (bore.faces.contains(floor) || !IsFlat(graph.Face(floor)) || KindOfEdge(graph, link) != EdgeKind::Convex)
        continue;
      const double level = heightOf(graph.Links()[link].start);
      // The axis at the level of the floor, from which the distance to the foot of the walls is
      // measured.
      const TopoDS_Shape middle =
          BRepBuilderAPI_MakeVertex(bore.axis.Location().Translated(gp_Vec(along) * level)).Shape();
      double nearest = RealLast(), low = RealLast(), high = RealFirst();
      const bool isPocket = std::ranges::all_of(graph.LinksOf(floor), [&](int border) {
        const int wall = graph.Across(border, floor);
        if (bore.faces.contains(wall)) return true;
        if (wall < 0 || !IsUpright(graph.Face(wall), along, SmoothAngle) ||
            KindOfEdge(graph, border) != EdgeKind::Concave)
          return false;
        nearest = std::min(nearest, NearestPoints(graph.Edge(border), middle).distance);
        // Corners of the walls away from the floor level are at the mouth of the pocket. They have
        // to share one height, or there is no single flat mouth to begin at.
        for (const int side : graph.LinksOf(wall))
          for (const int corner : {graph.Links()[side].start, graph.Links()[side].end})
            if (const double height = heightOf(corner); std::abs(height - level) > LengthTolerance)
              low = std::min(low, height), high = std::max(high, height);
        return true;
      });
      // A bore that widens from 3 to 6 passes a wall 5 from its axis, but not one at 7, and then
      // the pocket does not matter.
      if (!isPocket || nearest > radius - LengthTolerance || high - low > LengthTolerance) continue;
      // The comparison picks the end: with a floor at 10 and a mouth at 15 it is ends[1], which
      // moves to 15. It is free and square there, so the tool stops at the mouth.
      bore.ends[high > level] = {high, true, true};
      return true;
    }
  return false;
}

}  // namespace

// Sorts the faces first and cuts afterwards. `offsets` is replaced only at the end, so when one
// bore fails, the caller can go on with the list it had.
std::optional<KernelResult> WidenPastPockets(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets) {
  struct Passing {
    std::vector<TopoDS_Face> faces;
    RoundForm bore;
    double radius;
  };
  const auto mayPass = [](const FacesToOffset& offset) {
    return offset.distance < 0 && std::ranges::any_of(offset.faces, IsRound);
  };
  if (std::ranges::none_of(offsets, mayPass)) return {};  // nobody has to look at the whole solid
  std::vector<Passing> passing;
  std::vector<FacesToOffset> others;
  const FaceGraph graph(solid);
  std::vector<bool> isSeen(graph.NbFaces());
  for (const FacesToOffset& offset : offsets) {
    // There is one rest for each offset, even if all its faces are taken. Empty ones go at the
    // end.
    FacesToOffset& rest = others.emplace_back(FacesToOffset{{}, offset.distance});
    for (const TopoDS_Face& face : offset.faces) {
      const int index = graph.FindFace(face);
      if (index >= 0 && isSeen[index]) continue;  // another part of a bore
      // The whole bore is looked at, even where the offset names only a part of it, as a part
      // alone would not count as closed.
      const auto whole =
          index >= 0 && offset.distance < 0 && IsRound(face) ? ContinuedFace(graph, face) : std::vector<TopoDS_Face>();
      std::optional<RoundForm> bore = FormAt(graph, whole);
      const double radius = bore ? bore->radius - offset.distance : 0;
      if (!bore || bore->isBoss || !bore->isClosed || !BeginAbovePassedPocket(graph, *bore, radius)) {
        rest.faces.push_back(face);
        continue;
      }
      // Marks all parts, so that the second half of a bore is neither cut again nor left among the
      // others.
      for (const int part : bore->faces) isSeen[part] = true;
      passing.push_back({whole, *bore, radius});
    }
  }
  if (passing.empty()) return {};
  KernelResult result{solid};
  // Earlier cuts changed the solid, so the faces are followed and numbered again in a new graph.
  // Axis, ends and radius are geometry and still hold.
  for (auto& [faces, bore, radius] : passing) {
    const FaceGraph now(result.shape);
    bore.faces.clear();
    for (const TopoDS_Face& face : ImagesOf(faces, *result.history)) bore.faces.insert(now.FindFace(face));
    const std::optional<KernelResult> wider = Remake(result.shape, now, bore, radius);
    if (!wider) return {};
    result.Then(*wider);
  }
  for (FacesToOffset& offset : others) offset.faces = ImagesOf(offset.faces, *result.history);
  std::erase_if(others, [](const FacesToOffset& offset) { return offset.faces.empty(); });
  offsets = std::move(others);
  return result;
}

// An offset is taken out as a whole as soon as one of its bores reaches a border. The order of
// both lists stays as it was.
std::vector<FacesToOffset> TakeBoresThatReachOthers(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets) {
  const auto isWidened = [](const FacesToOffset& offset) {
    return offset.distance < 0 && std::ranges::all_of(offset.faces, IsRound);
  };
  if (!std::ranges::any_of(offsets, isWidened)) return {};  // nobody has to look at the whole solid
  const FaceGraph graph(solid);
  std::set<int> onTheMove;  // the outside of a pipe makes room for its bore
  for (const FacesToOffset& offset : offsets)
    if (!isWidened(offset))
      for (const TopoDS_Face& face : offset.faces) onTheMove.insert(graph.FindFace(face));
  // Asks for the sides around the bore whether one of their other borders comes within the new
  // radius. A bore of 3 with a distance of -2 gets 5, so a border 4 from its axis is cut. Borders
  // to faces that move themselves do not count, nor seams where the same surface goes on.
  const auto reachesOthers = [&](const FacesToOffset& offset) {
    const std::optional<RoundForm> bore = FormAt(graph, offset.faces);
    // Without any height there would be no edge to make along the axis.
    if (!bore || bore->isBoss || bore->ends[1].height - bore->ends[0].height < LengthTolerance) return false;
    const auto at = [&](double height) {
      return bore->axis.Location().Translated(gp_Vec(bore->axis.Direction()) * height);
    };
    const TopoDS_Edge middle = BRepBuilderAPI_MakeEdge(at(bore->ends[0].height), at(bore->ends[1].height));
    const auto isCut = [&](int side) {
      return std::ranges::any_of(graph.LinksOf(side), [&](int border) {
        const int beyond = graph.Across(border, side);
        return !bore->faces.contains(beyond) && !onTheMove.contains(beyond) &&
               NearestPoints(graph.Edge(border), middle).distance < bore->radius - offset.distance &&
               !(beyond >= 0 && OnSameSurface(graph.Face(beyond), graph.Face(side)));
      });
    };
    return std::ranges::any_of(bore->faces, [&](int face) {
      return std::ranges::any_of(graph.NeighboursOf(face),
                                 [&](int side) { return !bore->faces.contains(side) && isCut(side); });
    });
  };
  const auto others = std::stable_partition(offsets.begin(), offsets.end(), [&](const FacesToOffset& offset) {
    return isWidened(offset) && std::ranges::any_of(ByForms(graph, {offset}), reachesOthers);
  });
  // Copied before the erase, which would leave the iterators pointing at other offsets.
  const std::vector<FacesToOffset> bores(offsets.begin(), others);
  offsets.erase(offsets.begin(), others);
  return bores;
}

// All or nothing: a single form that cannot be remade gives up the others, too. Each form costs a
// new graph and several booleans, so more than 24 are not tried; they are counted before pieces
// are joined.
std::optional<KernelResult> RemakeRoundForms(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets) {
  constexpr size_t MANY = 24;
  const std::vector<FacesToOffset> forms = ByForms(FaceGraph(solid), offsets);
  if (forms.size() > MANY) return {};
  KernelResult result{solid};
  return OrNone([&]() -> std::optional<KernelResult> {  // the reason why they could not simply be offset counts
    for (FacesToOffset offset : WithPiecesJoined(solid, forms)) {
      // The forms were found on the first solid, while each step works on the result of the one
      // before.
      offset.faces = ImagesOf(offset.faces, *result.history);
      const auto remade = RemakeOne(result.shape, offset);
      if (!remade) return {};
      result.Then(*remade);
    }
    return result;
  });
}

namespace {

// For a torus it is the radius of the tube that counts. A convex round of 2 is lost at a distance
// of -2, a hollow one of 2 at a distance of 2.
bool IsLost(const TopoDS_Face& face, double distance) {
  const SurfaceForm form = FormOf(face);
  if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Sphere && form.kind != SurfaceKind::Torus)
    return false;
  const double radius = form.kind == SurfaceKind::Torus ? form.minorRadius : form.radius;
  return radius + (BulgesOut(face) ? distance : -distance) < LengthTolerance;
}

}  // namespace

std::optional<KernelResult> WithoutLostRounds(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets) {
  const FaceGraph graph(solid);
  std::map<int, double> distances;
  for (const FacesToOffset& offset : offsets)
    for (const TopoDS_Face& face : offset.faces) distances[graph.FindFace(face)] = offset.distance;
  std::vector<TopoDS_Face> lost;
  // A lost round may go only if its smooth neighbours move by the same distance, and at least two
  // of them lie on other surfaces, which can then meet in its place. The other half of the same
  // round does not count as a side. A single lost face that fails this gives nothing for all.
  for (const auto& [face, distance] : distances) {
    if (face < 0 || !IsLost(graph.Face(face), distance)) continue;
    int nbSides = 0;
    for (const auto [link, side] : graph.Around(face)) {
      if (side < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      const auto own = distances.find(side);
      if (own == distances.end() || own->second != distance) return {};
      nbSides += !OnSameSurface(graph.Face(face), graph.Face(side));
    }
    if (nbSides < 2) return {};
    lost.push_back(graph.Face(face));
  }
  if (lost.empty()) return {};
  KernelResult bare;
  try {
    bare = RemoveFaces(solid, lost);
  } catch (const KernelFailure&) {  // as the ends of a slot, between sides that never meet
    EditEffort::RefuseWhenSpent();
    return {};
  }
  for (FacesToOffset& offset : offsets) {
    // The lost faces go first; the rest are then followed to the solid without rounds, which the
    // remaining offsets are meant for from now on.
    std::erase_if(offset.faces, [&](const TopoDS_Face& face) { return HasCell(lost, face); });
    offset.faces = ImagesOf(offset.faces, *bare.history);
  }
  std::erase_if(offsets, [](const FacesToOffset& offset) { return offset.faces.empty(); });
  return bare;
}

}  // namespace kernel
