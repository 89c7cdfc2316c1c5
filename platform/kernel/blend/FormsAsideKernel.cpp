#include "FormsAsideKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <gp_Lin.hxx>
#include <numbers>

#include "BoxKernel.h"
#include "Cells.h"
#include "DriftKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "FormBody.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PartedSolidKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SurfaceFormKernel.h"
#include "WaysTaken.h"

inline namespace kernel {

namespace {

using Faces = std::vector<TopoDS_Face>;
using Points = std::vector<gp_Pnt>;

// ---- Which forms stand in the way

// The bevels and rounds beside the faces, and what lies beyond them; and where something hides a part of an edge
// between a face and the next side.
struct Strips {
  std::set<int> strips, sides;
  std::vector<Points> hidden;
  bool AreNone() const { return strips.empty() && hidden.empty(); }
};

// The ends of the part of a line between two edges on it; none for others.
Points GapBetween(const TopoDS_Edge& one, const TopoDS_Edge& other) {
  const BRepAdaptor_Curve curves[] = {BRepAdaptor_Curve(one), BRepAdaptor_Curve(other)};
  if (curves[0].GetType() != GeomAbs_Line || curves[1].GetType() != GeomAbs_Line) return {};
  const gp_Lin line = curves[0].Line();
  const gp_Dir& along = line.Direction();
  if (!along.IsParallel(curves[1].Line().Direction(), SameDirection) ||
      line.Distance(curves[1].Value(curves[1].FirstParameter())) > LengthTolerance)
    return {};
  const auto [low, high] = CornerReach(one, along);
  const auto [otherLow, otherHigh] = CornerReach(other, along);
  const double from = std::min(high, otherHigh), to = std::max(low, otherLow), start = Along(line.Location(), along);
  if (to - from < LengthTolerance) return {};
  const auto at = [&](double height) { return line.Location().Translated(gp_Vec(along) * (height - start)); };
  return {at(from), at(to)};
}

// As a rib does that stands across a corner of the outline: the corner comes out beside it when a side moves.
void AddHiddenCorners(const FaceGraph& graph, const std::set<int>& moving, Strips& found) {
  for (const int face : moving) {
    const std::vector<int>& links = graph.LinksOf(face);
    for (size_t i = 0; i < links.size(); i++)
      for (size_t j = 0; j < i; j++) {
        const int next = graph.Across(links[i], face);
        if (next < 0 || moving.contains(next) || next != graph.Across(links[j], face) || !IsFlat(graph.Face(next)))
          continue;
        const Points gap = GapBetween(graph.Edge(links[i]), graph.Edge(links[j]));
        if (gap.empty()) continue;
        found.hidden.push_back(gap);
        found.sides.insert(next);
      }
  }
}

// Flat faces into which a round would run smoothly if nothing had cut off its other border.
void AddLostSides(const FaceGraph& graph, int round, std::set<int>& sides) {
  const SurfaceForm form = FormOf(graph.Face(round));
  if (form.kind != SurfaceKind::Cylinder) return;
  const gp_Dir axis = form.frame.Direction();
  std::vector<gp_Dir> known;
  for (const auto [link, side] : graph.Around(round))
    if (side >= 0 && IsFlat(graph.Face(side)) && KindOfEdge(graph, link) == EdgeKind::Smooth)
      known.push_back(PlaneNear(graph.Face(side)).Axis().Direction());
  if (known.size() != 1) return;
  const double radius = BulgesOut(graph.Face(round)) ? form.radius : -form.radius;
  for (int face = 0; face < graph.NbFaces(); face++) {
    if (!IsFlat(graph.Face(face))) continue;
    const gp_Ax1 out = PlaneNear(graph.Face(face)).Axis();
    if (out.Direction().IsNormal(axis, SameDirection) && !out.Direction().IsParallel(known.front(), SmoothAngle) &&
        std::abs(HeightOver(out, form.frame.Location()) + radius) < LengthTolerance)
      sides.insert(face);
  }
}

Strips StripsBeside(const FaceGraph& graph, const std::set<int>& moving, const std::vector<BevelToKeep>& bevels) {
  Strips found{{}, moving, {}};
  const auto areBeside = [&](const std::set<int>& faces, const std::set<int>& others) {
    const auto isOther = [&](int next) { return others.contains(next); };
    return std::ranges::any_of(
        faces, [&](int face) { return face >= 0 && std::ranges::any_of(graph.NeighboursOf(face), isOther); });
  };
  const auto addSidesOf = [&](const BevelToKeep& bevel) {
    for (const Faces& side : bevel.sides) found.sides.merge(NumbersOf(graph, side));
  };
  for (const BevelToKeep& bevel : bevels) {
    if (bevel.isTurned) continue;
    std::set<int> own = NumbersOf(graph, bevel.faces);
    found.sides.insert(own.begin(), own.end());
    if (!areBeside(own, moving)) continue;
    found.strips.merge(own);
    addSidesOf(bevel);
  }
  for (const int face : moving)
    for (const auto [link, round] : graph.Around(face)) {
      if (round < 0 || moving.contains(round) || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      const SurfaceKind kind = FormOf(graph.Face(round)).kind;
      if (kind != SurfaceKind::Cylinder && kind != SurfaceKind::Torus) continue;
      found.strips.insert(round);
      for (const auto [other, side] : graph.Around(round))
        if (side >= 0 && KindOfEdge(graph, other) == EdgeKind::Smooth) found.sides.insert(side);
      AddLostSides(graph, round, found.sides);
    }
  for (const BevelToKeep& bevel : bevels)  // that lead on around the corners
    if (!bevel.isTurned && areBeside(NumbersOf(graph, bevel.faces), found.strips)) addSidesOf(bevel);
  AddHiddenCorners(graph, moving, found);
  found.strips.erase(-1), found.sides.erase(-1);
  return found;
}

// Whether the whole solid lies behind a flat face: it is one of its outer sides.
bool IsOuterSide(const FaceGraph& graph, int face) {
  if (!IsFlat(graph.Face(face))) return false;
  const gp_Pln plane = PlaneNear(graph.Face(face));
  return std::ranges::all_of(graph.Points(),
                             [&](const gp_Pnt& point) { return HeightOver(plane.Axis(), point) < LengthTolerance; });
}

// Where strips and hidden corners are, and where they get to: boxes along the moving face, which are as tight however
// the solid lies.
class Places {
 public:
  Places(const FaceGraph& graph, const Strips& strips, const gp_Vec& way, const TopoDS_Face& moving) {
    _Upright.SetTransformation(AxesOf(moving));
    for (const Points& hidden : strips.hidden) _Boxes.push_back(BoxAround(hidden));
    for (const int strip : strips.strips) _Boxes.push_back(BoxOf(graph.Face(strip).Moved(_Upright)));
    const gp_Trsf there = ShiftBy(way.Transformed(_Upright));
    for (Bnd_Box& box : _Boxes) {
      box.Add(box.Transformed(there));
      box.Enlarge(LengthTolerance);
    }
  }
  bool Reach(const TopoDS_Face& face) const { return Reach(BoxOf(face.Moved(_Upright))); }
  bool Reach(const Points& points) const { return Reach(BoxAround(points)); }

  // Whether one of them gets as high along a direction as the point.
  bool LieBeside(const gp_Pnt& point, const gp_Dir& direction) const {
    const gp_XYZ along = direction.Transformed(_Upright).XYZ();
    const double height = point.Transformed(_Upright).XYZ() * along;
    return std::ranges::any_of(_Boxes, [&](const Bnd_Box& box) {
      const gp_XYZ half = (box.CornerMax().XYZ() - box.CornerMin().XYZ()) / 2;
      const double reach =
          std::abs(half.X() * along.X()) + std::abs(half.Y() * along.Y()) + std::abs(half.Z() * along.Z());
      return std::abs(height - (box.CornerMin().XYZ() + half) * along) < reach + LengthTolerance;
    });
  }

 private:
  bool Reach(const Bnd_Box& other) const {
    return std::ranges::any_of(_Boxes, [&](const Bnd_Box& box) { return !box.IsOut(other); });
  }
  Bnd_Box BoxAround(const Points& points) const {
    Bnd_Box box;
    for (const gp_Pnt& point : points) box.Add(point.Transformed(_Upright));
    return box;
  }

  gp_Trsf _Upright;
  std::vector<Bnd_Box> _Boxes;
};

// Where the solid hides what joins two pieces: a fin that leans on a wall comes out of the top again, with its sides
// and its slope on the same surfaces. Nothing where it hides none.
Points HiddenBetween(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<int>& one,
                     const std::vector<int>& other) {
  constexpr int LEAST = 3;  // surfaces in common; two ribs in a row share their front and top
  Points hidden;
  int shared = 0;
  for (const int face : one) {
    const auto isSame = [&](int next) {
      return OnSameSurface(graph.Face(next), graph.Face(face)) && LookAlike(graph.Face(next), graph.Face(face));
    };
    const auto next = std::ranges::find_if(other, isSame);
    if (next == other.end()) continue;
    shared++;
    std::array<gp_Pnt, 2> nearest;
    double gap = RealLast();
    for (const TopoDS_Vertex& from : EachVertex(graph.Face(face)))
      for (const TopoDS_Vertex& to : EachVertex(graph.Face(*next))) {
        const std::array ends{BRep_Tool::Pnt(from), BRep_Tool::Pnt(to)};
        if (const double way = ends[0].Distance(ends[1]); way < gap) gap = way, nearest = ends;
      }
    hidden.insert(hidden.end(), nearest.begin(), nearest.end());
    if (LocateInSolid(solid, nearest[0].Translated(gp_Vec(nearest[0], nearest[1]) / 2)) > 0) return {};
  }
  return shared < LEAST ? Points() : hidden;
}

// A round that runs on into two other faces lies between these, as at the foot of a wall, and so does the patch where
// such rounds meet: what stands on them ends there. So does a piece of it that a slot has cut off.
void LeaveRoundsBetweenOthers(const FaceGraph& graph, std::vector<bool>& isOpen) {
  std::vector<int> between;
  const auto liesBetween = [&](int face) {
    std::set<int> others;
    for (const auto [link, next] : graph.Around(face))
      if (next >= 0 && !isOpen[next] && KindOfEdge(graph, link) == EdgeKind::Smooth) others.insert(next);
    return others.size() > 1 || (others.size() == 1 && std::ranges::any_of(between, [&](int round) {
                                   return OnSameSurface(graph.Face(round), graph.Face(face));
                                 }));
  };
  for (bool goesOn = true; goesOn;) {
    goesOn = false;
    for (int face = 0; face < graph.NbFaces(); face++)
      if (isOpen[face] && !IsFlat(graph.Face(face)) && liesBetween(face)) {
        isOpen[face] = false, goesOn = true;
        between.push_back(face);
      }
  }
}

bool IsBore(const TopoDS_Face& face) {
  return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Cylinder && !BulgesOut(face);
}

// What the strips touch on their way, and what hangs together without them, their sides and the outer sides of the
// solid. Rounds that lead there smoothly are none of it, but a form whose middle the solid hides is, such as a fin that
// leans on the wall and comes out of the top again. `boresAlone`: without what they lead to, as the hollow of a
// housing.
std::vector<Faces> FormsOn(const TopoDS_Shape& solid, const FaceGraph& graph, const Strips& strips,
                           const Places& places, bool boresAlone) {
  constexpr size_t MOST = 40;  // of faces: such is no longer a form on a strip
  const auto isSide = [&](int face) {
    return std::ranges::any_of(
        strips.sides, [&](int side) { return side == face || OnSameSurface(graph.Face(side), graph.Face(face)); });
  };
  std::vector<bool> isOpen(graph.NbFaces());
  for (int face = 0; face < graph.NbFaces(); face++)
    isOpen[face] = !strips.strips.contains(face) && !isSide(face) && !IsOuterSide(graph, face) &&
                   (!boresAlone || IsBore(graph.Face(face)));
  const std::vector<bool> wasOpen = isOpen;
  LeaveRoundsBetweenOthers(graph, isOpen);
  const auto isReached = [&](int face) { return places.Reach(graph.Face(face)); };
  // Free forms beside such rounds may run on into them roughly, as the neck of a case does.
  const auto endsSharply = [&](int face) {
    const bool isFree = FormOf(graph.Face(face)).kind == SurfaceKind::Free;
    return std::ranges::all_of(graph.LinksOf(face), [&](int link) {
      const int next = graph.Across(link, face);
      return next < 0 || isOpen[next] || (!(isFree && wasOpen[next]) && KindOfEdge(graph, link) != EdgeKind::Smooth);
    });
  };
  std::vector<std::vector<int>> pieces = PiecesAmong(graph, isOpen);
  std::erase_if(pieces, [&](const std::vector<int>& piece) {
    return piece.size() > MOST || !std::ranges::all_of(piece, endsSharply);
  });
  std::vector<Faces> forms;
  for (const std::vector<int>& form : pieces) {
    const auto isReachedBelow = [&](const std::vector<int>& other) {
      if (&form == &other) return false;
      const Points hidden = HiddenBetween(solid, graph, form, other);
      return !hidden.empty() && places.Reach(hidden);
    };
    if (std::ranges::any_of(form, isReached) || std::ranges::any_of(pieces, isReachedBelow))
      forms.push_back(FacesOf(graph, form));
  }
  return forms;
}

// ---- What they are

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

// The direction along which most of the walls run, the way itself before others.
std::optional<gp_Dir> RunOf(const Faces& walls, const gp_Vec& way) {
  std::vector<gp_Dir> tried{gp_Dir(way)};
  for (const TopoDS_Face& wall : walls) {
    const gp_Dir direction = FormOf(wall).frame.Direction();
    if (std::ranges::none_of(tried, [&](const gp_Dir& each) { return each.IsParallel(direction, SameDirection); }))
      tried.push_back(direction);
  }
  std::optional<gp_Dir> best;
  size_t fewest = walls.size() + 1;
  for (const gp_Dir& direction : tried)
    if (const auto ends = EndsAlong(walls, direction); ends && ends->size() < fewest)
      best = direction, fewest = ends->size();
  return best;
}

// Whether some flat walls lean to the way, as the slope of a fin or the sides of a moulded post do, and all others run
// along or across it.
bool LeanTo(const Faces& walls, const gp_Vec& way) {
  bool leans = false;
  for (const TopoDS_Face& wall : walls) {
    const SurfaceForm form = FormOf(wall);
    const gp_Dir direction = form.frame.Direction();
    if (form.kind == SurfaceKind::Cylinder && direction.IsParallel(way, SameDirection)) continue;
    if (form.kind != SurfaceKind::Plane) return false;
    leans = leans || !(direction.IsParallel(way, SameDirection) || direction.IsNormal(way, SameDirection));
  }
  return leans;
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
      for (const int next : graph.NeighboursOf(lid))
        if (next >= 0 && !isLid[next]) walls.insert(next);
    mouths.push_back({FacesOf(graph, lids), FacesOf(graph, {walls.begin(), walls.end()})});
  }
  return mouths;
}

// What the walls around a mouth enclose that run along a direction, as those of a post or a bore do. Nothing for those
// with inner corners, and for a rib that leads nobody knows how far into the solid.
std::optional<TopoDS_Shape> Enclosed(const Mouth& mouth, BooleanKind kind, const gp_Dir& direction, double far) {
  const gp_Pnt middle = InnerPoint(mouth.lids.front());
  const gp_Vec along(direction);
  gp_Ax2 corner(middle, direction);
  corner.Translate(-(along + gp_Vec(corner.XDirection()) + gp_Vec(corner.YDirection())) * far);
  TopoDS_Shape whole = BRepPrimAPI_MakeBox(corner, 2 * far, 2 * far, 2 * far).Solid();
  const bool adds = kind == BooleanKind::Union;
  std::vector<gp_Dir> sides;
  bool isRound = false;
  Faces done;
  for (const TopoDS_Face& wall : mouth.walls) {
    if (HasSurfaceOf(done, wall)) continue;
    done.push_back(wall);
    const SurfaceForm surface = FormOf(wall);
    const gp_Pnt on = InnerPoint(wall);
    const gp_Dir out = OutwardNormal(wall, on);
    const auto isWithin = [&](const gp_Pnt& point) {
      return surface.kind == SurfaceKind::Plane
                 ? gp_Vec(on, point).Dot(out) < LengthTolerance
                 : gp_Lin(surface.frame.Axis()).Distance(point) < surface.radius + LengthTolerance;
    };
    for (const TopoDS_Face& lid : mouth.lids)
      for (const TopoDS_Vertex& vertex : EachVertex(lid))
        if (!isWithin(BRep_Tool::Pnt(vertex))) return {};
    if (surface.kind == SurfaceKind::Plane) {
      if (!out.IsParallel(direction, SameDirection)) sides.emplace_back(gp_Vec(out) - along * along.Dot(out));
      whole = Boolean(BooleanKind::Difference, whole, SpaceAbove(gp_Pln(on, out), whole)).shape;
      continue;
    }
    const gp_Vec axis(surface.frame.Location(), on);
    if (axis.Dot(out) < 0) return {};
    isRound = true;
    const gp_Pnt foot = surface.frame.Location().Translated(along * (axis.Dot(along) - 2 * far));
    const TopoDS_Shape disc =
        BRepPrimAPI_MakeCylinder(gp_Ax2(foot, direction, surface.frame.XDirection()), surface.radius, 4 * far).Solid();
    whole = Boolean(BooleanKind::Intersection, whole, disc).shape;
  }
  // What was cut into the solid goes on where it is open.
  return !adds || isRound || Surround(sides, direction) ? std::optional(whole) : std::nullopt;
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
    const gp_Pnt inside = InnerPoint(trace.origin);
    trace.images.clear();
    for (const TopoDS_Face& face : now)
      if (OnSameSurface(face, trace.origin) && LocateInFace(face, inside) <= 0) trace.images.push_back(face);
  }
}

// Whether two mouths of a bore have the same walls.
bool AreAlike(const Mouth& one, const Mouth& other) {
  return std::ranges::all_of(one.walls, [&](const TopoDS_Face& wall) { return HasSurfaceOf(other.walls, wall); }) &&
         std::ranges::all_of(other.walls, [&](const TopoDS_Face& wall) { return HasSurfaceOf(one.walls, wall); });
}

// What the walls at all mouths enclose.
std::optional<TopoDS_Shape> WholeRun(const FormBody& form, const gp_Dir& direction, double far) {
  const std::vector<Mouth> mouths = MouthsOf(form);
  if (form.kind == BooleanKind::Union && mouths.size() > 1) return {};
  std::vector<TopoDS_Shape> parts;
  for (size_t i = 0; i < mouths.size(); i++) {
    const auto isKnown = [&](const Mouth& before) { return AreAlike(before, mouths[i]); };
    if (std::any_of(mouths.begin(), mouths.begin() + i, isKnown)) continue;
    const auto part = Enclosed(mouths[i], form.kind, direction, far);
    if (!part) return {};
    parts.push_back(*part);
  }
  return parts.empty() ? std::nullopt : std::optional(Join(parts).shape);
}

// Whether what comes out of a form lies beside the strips. A pin that leads along below a sinking top would become a
// ridge on all of it: nobody knows how far it was driven in.
bool LiesBeside(const TopoDS_Shape& part, const Places& strips, const gp_Dir& along) {
  const FaceGraph graph(part);
  return std::ranges::all_of(graph.Points(), [&](const gp_Pnt& point) { return strips.LieBeside(point, along); });
}

// Adds what a form lacks where the solid has given way below it, or has grown above it. False when its walls do not
// lead back to the solid.
bool Reach(FormBody& form, const TopoDS_Shape& solid, const TopoDS_Shape& space, const gp_Vec& way,
           const Places& strips) {
  const bool adds = form.kind == BooleanKind::Union;
  const double far = way.Magnitude() + 2 * std::sqrt(BoxOf(form.shape).SquareExtent());
  std::optional<TopoDS_Shape> whole;
  gp_Dir along(way);
  if (const auto run = RunOf(form.Origins(), way)) whole = WholeRun(form, *run, far), along = *run;
  if (!whole && LeanTo(form.Origins(), way)) {
    const double toFoot = adds ? std::sqrt(BoxOf(solid).SquareExtent()) : far;
    along = way, whole = WholeRun(form, along, std::max(far, toFoot));
  }
  if (!whole) return false;
  Replace(form, Boolean(adds ? BooleanKind::Intersection : BooleanKind::Difference, *whole, solid).shape);
  // What was cut into the solid has its floor; how far a post leads into it shows nowhere.
  return !adds || LiesBeside(Boolean(BooleanKind::Intersection, form.shape, space).shape, strips, along);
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
    if (link.crowded || !PartsOneSurface(graph, link)) continue;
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
      return !OnSameSurface(image, piece) || LocateInFace(piece, InnerPoint(image)) > 0;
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

// Where the solid has given way below posts, or grown above pockets.
class ChangedSpaces {
 public:
  ChangedSpaces(const TopoDS_Shape& before, const TopoDS_Shape& after) : _Before(before), _After(after) {}
  const TopoDS_Shape& For(BooleanKind kind) {
    TopoDS_Shape& space = _Spaces[kind];
    const bool adds = kind == BooleanKind::Union;
    if (space.IsNull())
      space = Boolean(BooleanKind::Difference, adds ? _Before : _After, adds ? _After : _Before).shape;
    return space;
  }

 private:
  const TopoDS_Shape _Before, _After;
  std::map<BooleanKind, TopoDS_Shape> _Spaces;
};

// The forms as they are to stand on the changed solid. Nothing where the face has got past one of them that stays.
std::optional<std::vector<FormBody>> FormsToPutBack(const TopoDS_Shape& solid, const FaceGraph& graph,
                                                    const std::set<int>& moving, const Strips& strips,
                                                    const gp_Vec& way, const Places& places, const KernelResult& bare,
                                                    const TopoDS_Shape& changed) {
  ChangedSpaces spaces(bare.shape, changed);
  std::vector<FormBody> forms, stuck;
  for (const Faces& each : WholeForms(solid, bare.shape, *bare.history))
    for (FormBody& form : FormsOfFaces(solid, each)) {
      const TopoDS_Shape& space = spaces.For(form.kind);
      if (HasVolume(space) && !Reach(form, solid, space, way, places)) {
        stuck.push_back(std::move(form));
        continue;
      }
      const auto passesEnd = [&](int face) { return PassesEnd(graph.Face(face), way, each); };
      const auto endsThere = [&](int face) { return EndsAtStep(graph, face, each); };
      const bool isCut = form.kind == BooleanKind::Difference;
      const bool stays = strips.strips.empty() || (isCut && std::ranges::any_of(moving, endsThere));
      if (stays && (std::ranges::any_of(moving, passesEnd) ||
                    (isCut && !HasVolume(Boolean(BooleanKind::Intersection, changed, form.shape).shape))))
        return {};  // the face has got past a step, or a notch or catch between sharp edges: these stay
      forms.push_back(std::move(form));
    }
  for (const FormBody& form : stuck)
    if (!TakeIn(form, forms)) return {};
  return forms;
}

// Posts first: pockets may be cut into them.
void PutBack(const std::vector<FormBody>& forms, const FaceGraph& graph, KernelResult& result) {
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
}

std::optional<KernelResult> WithFormsAside(const TopoDS_Shape& solid, const FaceGraph& graph,
                                           const std::set<int>& moving, const Strips& strips, const gp_Vec& way,
                                           const std::function<KernelResult(const KernelResult&)>& change,
                                           bool boresAlone, double toPutBack) {
  const Places places(graph, strips, way, graph.Face(*moving.begin()));
  const std::vector<Faces> found = FormsOn(solid, graph, strips, places, boresAlone);
  if (found.empty()) return {};
  constexpr double SHARE = 1;  // of the edit's work: there are other ways
  const EditEffort share(SHARE + toPutBack);
  return OrNone([&]() -> std::optional<KernelResult> {
    std::optional<EditEffort> ownShare(std::in_place, SHARE);
    Faces all;
    for (const Faces& each : found) all.insert(all.end(), each.begin(), each.end());
    const KernelResult bare = RemoveFaces(solid, all);
    if (AreOneWithOthers(graph, moving, *bare.history)) return {};
    constexpr double LARGE = 0.5;  // a share of the solid: without its inner side, an angle would be a block
    const double volume = MeasureVolume(solid).amount;
    if (std::abs(MeasureVolume(bare.shape).amount - volume) > LARGE * volume) return {};
    KernelResult result;
    result.Then(bare);
    result.Then(change(result));
    ownShare.reset();
    const TopoDS_Shape changed = result.shape;
    const auto forms = FormsToPutBack(solid, graph, moving, strips, way, places, bare, changed);
    if (!forms) return {};
    PutBack(*forms, graph, result);
    if (!HasOnlySidesOf(result.shape, changed, *forms) || !ChangeIsSound(solid, result.shape)) return {};
    return By("forms aside", result);
  });
}

enum class Arrangement { Kept, Other, Turned };  // turned: the material got to the other side of a face, or of an edge

// Whether a round that ended where it runs on into a side, or before, bulges beyond that now: the side is missing
// there.
bool GetsPastItsSide(const TopoDS_Face& before, const TopoDS_Face& now) {
  const SurfaceKind kind = FormOf(now).kind;
  if (kind != SurfaceKind::Cylinder && kind != SurfaceKind::Torus) return false;
  const auto passesSide = [&](const TopoDS_Face& face) {
    const FaceRange range(face);
    const double turn = kind == SurfaceKind::Cylinder ? range.u2 - range.u1 : range.v2 - range.v1;
    return turn > std::numbers::pi / 2 + SmoothAngle;
  };
  return FormOf(before).kind == kind && !passesSide(before) && passesSide(now);
}

// Whether a change has left each face its neighbours, and the material on its side.
Arrangement ArrangementAfter(const TopoDS_Shape& solid, const KernelResult& change) {
  const FaceGraph before(solid), after(change.shape);  // others ask for both later
  std::vector<int> origins(after.NbFaces(), -1);
  for (int face = 0; face < before.NbFaces(); face++)
    for (const TopoDS_Face& image : ImagesOf(std::vector{before.Face(face)}, *change.history)) {
      const int now = after.FindFace(image);
      if (now < 0) continue;
      if (!image.IsSame(before.Face(face)) &&
          (!LookAlike(before.Face(face), after.Face(now)) || GetsPastItsSide(before.Face(face), after.Face(now))))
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
  if (moving.contains(-1) || !std::ranges::all_of(faces, IsFlat)) return plainly();
  const Strips strips = StripsBeside(graph, moving, bevels);
  if (strips.AreNone()) return plainly();
  const auto aside = [&](double toPutBack) {
    auto result = WithFormsAside(solid, graph, moving, strips, way, change, false, toPutBack);
    return result ? result : WithFormsAside(solid, graph, moving, strips, way, change, true, toPutBack);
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

static bool LeaveStrips(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls, const gp_Vec& way) {
  const FaceGraph graph(solid);
  const std::set<int> own = NumbersOf(graph, walls);
  if (own.contains(-1)) return false;
  std::set<int> grounds;
  for (const int wall : own)
    for (const int beside : graph.NeighboursOf(wall))
      if (beside >= 0 && !own.contains(beside) && IsFlat(graph.Face(beside))) grounds.insert(beside);
  const auto endsAtGround = [&](int strip, int link) {
    if (!IsFlat(graph.Face(strip))) {
      std::set<int> lost;
      AddLostSides(graph, strip, lost);
      return std::ranges::any_of(lost, [&](int side) { return grounds.contains(side); });
    }
    return std::ranges::any_of(grounds, [&](int ground) {
      const gp_Pln plane = PlaneNear(graph.Face(ground));
      return !OnSameSurface(graph.Face(ground), graph.Face(strip)) &&
             std::ranges::all_of(EachVertex(graph.Edge(link)), [&](const TopoDS_Vertex& end) {
               return plane.Distance(BRep_Tool::Pnt(end)) < LengthTolerance;
             });
    });
  };
  return std::ranges::any_of(own, [&](int wall) {
    if (!IsFlat(graph.Face(wall)) || way.Dot(PlaneNear(graph.Face(wall)).Axis().Direction()) < LengthTolerance)
      return false;
    return std::ranges::any_of(graph.Around(wall), [&](const auto& next) {
      const auto [link, strip] = next;
      return strip >= 0 && !own.contains(strip) && KindOfEdge(graph, link) != EdgeKind::Smooth &&
             endsAtGround(strip, link);
    });
  });
}

std::optional<KernelResult> MoveOffStrips(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
                                          const gp_Vec& way) {
  if (!LeaveStrips(solid, walls, way)) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result = RemoveFaces(solid, walls), same{result.shape};
    Traces traces, unused;
    for (FormBody& form : FormsOfFaces(solid, walls)) {
      const std::optional<gp_Dir> run = RunOf(form.Origins(), way);
      const double far = way.Magnitude() + 2 * std::sqrt(BoxOf(form.shape).SquareExtent());
      const auto whole = run && form.kind == BooleanKind::Difference ? WholeRun(form, *run, far) : std::nullopt;
      if (!whole) return {};
      Replace(form, *whole);
      Put(form, same, unused);
      Put(form.At(ShiftBy(way)), result, traces);
    }
    constexpr double Share = 1e-6;  // back where they were, they must give the solid
    const double volume = MeasureVolume(solid).amount;
    if (std::abs(MeasureVolume(same.shape).amount - volume) > Share * volume) return {};
    ReportPlaces(traces, result);
    return ChangeIsSound(solid, result.shape) ? std::optional(result) : std::nullopt;
  });
}

}  // namespace kernel
