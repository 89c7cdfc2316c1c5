/*
 * Rebuilds round holes as they were before other features cut into them. Drill gathers the pieces
 * that share an axis, describes each by its two ends, and joins neighbours that touch or whose
 * missing wall would run through free space. For each joined hole it then works out how far the
 * walls would reach at both ends, and draws a circle or a turned outline of that depth. Walls that
 * have to be added are kept as pairs of radius and height along the axis. SpanOnAxis and
 * WithoutHoles use such results, to find the stretch of one feature on the axis and to close a
 * turned shaft.
 */
#include "DrilledHolesKernel.h"

#include <Bnd_Box.hxx>
#include <ElCLib.hxx>
#include <Geom_Line.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <gp_Lin.hxx>
#include <iterator>

#include "BoresKernel.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceRange.h"
#include "HollowsKernel.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "RaysKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

// Where a hole ends: at a floor, or beyond a border on other faces. Heights count along its axis.
struct End {
  int way;  // 1 or -1: out of the hole, along the axis or against it
  std::vector<TopoDS_Edge> rim;
  std::vector<TopoDS_Face> beyond;
  double inside = 0, outside = 0;        // between them lies the border, or what is not straight of the floor
  std::optional<SurfaceForm> wall = {};  // which ends at the border: a cylinder or cone

  bool IsOpen() const { return !beyond.empty(); }
  bool IsFlat() const { return std::abs(outside - inside) <= LengthTolerance; }
  // The wall at a height, as radius and height; `wall` must be set. On a cone with a radius of 5
  // in its frame and a half angle of 45 degrees, a place 2 further along gives 7. Beyond its
  // border the wall is simply continued.
  gp_Pnt2d WallAt(const gp_Ax1& axis, double height) const {
    const gp_Vec way(wall->frame.Location(), axis.Location().Translated(gp_Vec(axis.Direction()) * height));
    return {wall->radius + std::tan(wall->halfAngle) * way.Dot(gp_Vec(wall->frame.Direction())), height};
  }
};

// The ends are in fixed order, with `way` -1 in the first and 1 in the second, so that neighbours
// in a row meet with the second end of one and the first of the next.
struct Hole {
  FormFeature form;
  gp_Ax1 axis;
  End ends[2];   // against the axis, and along it
  bool isWhole;  // none of its walls is open at a side
  std::vector<LostWall> lost = {};
  std::vector<TopoDS_Face> crossed = {};  // it goes on beyond them

  double HeightOf(const gp_Pnt& point) const { return HeightOver(axis, point); }
};

class Drill {
 public:
  explicit Drill(const FaceGraph& graph) : _Graph(graph), _Forms(FormsOf(graph)) {}

  std::vector<DrilledHole> Run(const std::vector<FormFeature>& forms) {
    // Later steps take the face across a link without asking whether there is one, so a graph with
    // open edges is turned down here.
    if (std::ranges::any_of(_Graph.Links(), [](const FaceGraph::Link& link) { return link.second < 0; })) return {};
    std::vector<FormFeature> holes = RoundHoles(_Graph, forms);
    // Before the grouping, which compares these axes.
    for (FormFeature& hole : holes) hole.axis = StraightAxisOf(hole);
    std::vector<DrilledHole> drilled;
    std::vector<bool> isTaken(holes.size());
    for (std::size_t i = 0; i < holes.size(); ++i) {
      if (isTaken[i]) continue;
      std::vector<Hole> row;  // on one axis
      // All heights in a row count on the axis of its first hole. That one is moved from as well,
      // but its axis is a plain value and can still be read.
      for (std::size_t k = i; k < holes.size(); ++k)
        if (!isTaken[k] && AreOneAxis(holes[k].axis, holes[i].axis))
          isTaken[k] = true, row.push_back(HoleOn(holes[i].axis, std::move(holes[k])));
      for (const Hole& hole : Joined(std::move(row))) {
        std::optional<DrilledHole> drawn;
        // Pieces that stayed open at a side and found no whole partner are dropped here.
        if (hole.isWhole) drawn = OrNone([&] { return Drawn(hole); });
        if (drawn) drilled.push_back(std::move(*drawn));
      }
    }
    return drilled;
  }

 private:
  // That of a cylinder: of rounds that were stored as free forms it is less exact.
  gp_Ax1 StraightAxisOf(const FormFeature& hole) const {
    for (const TopoDS_Face& face : hole.faces)
      if (const SurfaceForm& form = _Forms[_Graph.FindFace(face)]; form.kind == SurfaceKind::Cylinder)
        return form.frame.Direction().Dot(hole.axis.Direction()) > 0 ? form.frame.Axis() : form.frame.Axis().Reversed();
    return hole.axis;
  }
  // For each radius, the turns of the cylinders that have it must add up to a full one: two halves
  // do, a half groove does not. A tip without radii counts as going around.
  bool GoesAround(const FormFeature& hole) const {
    return std::ranges::all_of(hole.radii, [&](double radius) {
      double turn = 0;
      for (const TopoDS_Face& face : hole.faces) {
        const SurfaceForm& form = _Forms[_Graph.FindFace(face)];
        if (form.kind != SurfaceKind::Cylinder || std::abs(form.radius - radius) > LengthTolerance) continue;
        turn += FaceRange(face).Turn();
      }
      return turn >= 2 * ZavMathPI - SmoothAngle;
    });
  }

  Hole HoleOn(const gp_Ax1& axis, FormFeature form) const {
    const auto contour = static_cast<long>(form.contour.size());
    std::vector<TopoDS_Edge> exit;  // without the borders between its steps, and those of others that touch it
    const auto bounds = [&](const TopoDS_Edge& rim, const std::vector<TopoDS_Face>& faces) {
      const FaceGraph::Link& link = _Graph.Links()[_Graph.FindLink(rim)];
      return std::ranges::any_of(faces, [&](const TopoDS_Face& face) {
        return face.IsSame(_Graph.Face(link.first)) || face.IsSame(_Graph.Face(link.second));
      });
    };
    std::copy_if(form.rims.begin() + contour, form.rims.end(), std::back_inserter(exit),
                 [&](const TopoDS_Edge& rim) { return bounds(rim, form.exits) && bounds(rim, form.faces); });
    // No border lies between its own faces and the exits, so the exits say nothing about this end.
    // Another one is searched for where the walls are plain cylinders.
    if (exit.empty()) {
      form.exits.clear();
      const auto isWall = [&](const TopoDS_Face& face) {
        return _Forms[_Graph.FindFace(face)].kind == SurfaceKind::Cylinder;
      };
      if (std::ranges::all_of(form.faces, isWall)) FindExit(form, exit);
    }
    const int way = form.axis.Direction().Dot(axis.Direction()) > 0 ? 1 : -1;
    // The axis of the feature points out through its contour. The end there gets that way and the
    // other the opposite one, and the swap brings them into the order that Hole needs.
    End low = EndOf(form, axis, way, form.contour, form.bases), high = EndOf(form, axis, -way, exit, form.exits);
    if (way > 0) std::swap(low, high);
    // Has to be told before the feature is moved into the result.
    const bool isWhole = GoesAround(form);
    return {std::move(form), axis, {std::move(low), std::move(high)}, isWhole};
  }

  // Where it comes out in a border that touches others: these count for one of its neighbours.
  void FindExit(FormFeature& form, std::vector<TopoDS_Edge>& exit) const {
    // Its own faces and the edges of its contour lead nowhere new; whatever else borders on the
    // walls is the exit.
    TopTools_MapOfShape known;
    for (const TopoDS_Face& face : form.faces) known.Add(face);
    for (const TopoDS_Edge& edge : form.contour) known.Add(edge);
    for (const TopoDS_Face& face : form.faces)
      for (int link : _Graph.LinksOf(_Graph.FindFace(face))) {
        const TopoDS_Face& other = _Graph.Face(_Graph.Across(link, _Graph.FindFace(face)));
        if (known.Contains(other) || known.Contains(_Graph.Edge(link))) continue;
        exit.push_back(_Graph.Edge(link));
        AddCell(form.exits, other);
      }
  }

  End EndOf(const FormFeature& form, const gp_Ax1& axis, int way, const std::vector<TopoDS_Edge>& rim,
            const std::vector<TopoDS_Face>& beyond) const {
    End end{way, rim, beyond};
    const double origin = Along(axis.Location(), axis.Direction());
    // A closed end: a cylinder down to 20 with a tip down to 23 gives 20 inside and 23 outside.
    // Without a cylinder both are the same. `wall` stays empty, so ReachOf takes the outside as it
    // is.
    if (!end.IsOpen()) {
      const auto reachOf = [&](const std::vector<TopoDS_Face>& faces) {
        const auto [low, high] = ExtentOf(faces, axis.Location(), axis.Direction());
        return way > 0 ? high : low;
      };
      std::vector<TopoDS_Face> straight;
      std::ranges::copy_if(form.faces, std::back_inserter(straight), [&](const TopoDS_Face& face) {
        return _Forms[_Graph.FindFace(face)].kind == SurfaceKind::Cylinder;
      });
      end.outside = reachOf(form.faces), end.inside = straight.empty() ? end.outside : reachOf(straight);
      return end;
    }
    const auto [low, high] = HeightsAround(rim, axis.Direction());
    const auto [lowest, highest] = HeightsAround(rim, axis.Direction(), 0);
    // The heights around the rim count from the origin, those of an End from the location of the
    // axis, hence the subtraction.
    end.inside = (way > 0 ? lowest : highest) - origin, end.outside = (way > 0 ? high : low) - origin;
    for (const TopoDS_Face& face : form.faces) {  // what is left of a floor tells more
      const SurfaceForm& floor = _Forms[_Graph.FindFace(face)];
      const double height = HeightOver(axis, floor.frame.Location());
      // A piece of floor further out than the wall settles the height, and makes the end a flat
      // one.
      if (IsAcross(floor, axis.Direction()) && (height - end.inside) * way > 0) end.inside = end.outside = height;
    }
    // The end has a wall if every edge of its rim lies on the same cylinder or cone of the hole.
    // With two different ones nobody could tell which to continue, so the search stops without
    // any.
    TopTools_MapOfShape own;
    for (const TopoDS_Face& face : form.faces) own.Add(face);
    for (const TopoDS_Edge& edge : rim) {
      const FaceGraph::Link& link = _Graph.Links()[_Graph.FindLink(edge)];
      const SurfaceForm& wall = _Forms[own.Contains(_Graph.Face(link.first)) ? link.first : link.second];
      const bool isStraight = wall.kind == SurfaceKind::Cylinder || wall.kind == SurfaceKind::Cone;
      if (!isStraight || (end.wall && !SameSurface(*end.wall, wall))) {
        end.wall.reset();
        break;
      }
      end.wall = wall;
    }
    return end;
  }

  // Whether nothing stands in the way where a wall would go on, beside faces that are known to make room.
  bool IsFree(const gp_Ax1& axis, const LostWall& wall, std::initializer_list<const std::vector<TopoDS_Face>*> known) {
    // Too short to matter. Beyond this height the rays below have a direction, and a length that
    // is left after a tolerance is taken off at both ends.
    if (std::abs(wall.to.Y() - wall.from.Y()) <= 4 * LengthTolerance) return true;
    // Made once, at the first question that needs them, and kept for all holes of the graph.
    if (_Boxes.empty())
      for (int face = 0; face < _Graph.NbFaces(); ++face) _Boxes.push_back(WideBoxOf(_Graph.Face(face)));
    const auto placeOn = [&](double height) { return axis.Location().Translated(gp_Vec(axis.Direction()) * height); };
    Bnd_Box room;
    room.Add(placeOn(wall.from.Y())), room.Add(placeOn(wall.to.Y()));
    const double radius = std::max(wall.from.X(), wall.to.X());
    room.Enlarge(radius);
    TopoDS_Compound near = CompoundOf({});
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      // Enlarged by the radius, the box of a face meets the axis line if the face may come that
      // near to it. This drops most faces before the costly rays.
      Bnd_Box box = _Boxes[face];
      box.Enlarge(radius);
      const auto isKnown = [&](const std::vector<TopoDS_Face>* faces) {
        return std::ranges::any_of(*faces, [&](const TopoDS_Face& one) {
          // Other pieces of a known surface make room as well, since a crossing may have divided
          // it.
          return one.IsSame(_Graph.Face(face)) || SameSurface(_Forms[_Graph.FindFace(one)], _Forms[face]);
        });
      };
      if (!_Boxes[face].IsOut(room) && !box.IsOut(gp_Lin(axis)) && std::ranges::none_of(known, isKnown))
        BRep_Builder().Add(near, _Graph.Face(face));
    }
    if (near.NbChildren() == 0) return true;
    Rays rays(near);
    constexpr int Around = 8;
    const gp_Ax3 frame(axis.Location(), axis.Direction());
    // One ray on the axis and eight each at 0.4, 0.75 and 0.99 of the radius, 25 in all. The last
    // ones stay slightly within the wall, so that what merely touches it does not count. On a cone
    // each ray leans in proportion.
    for (const double part : {0.0, 0.4, 0.75, 0.99})
      for (int i = 0; i < (part > 0 ? Around : 1); ++i) {
        const gp_Vec outwards(frame.XDirection().Rotated(axis, 2 * ZavMathPI * i / Around));
        const auto place = [&](const gp_Pnt2d& end) {
          return placeOn(end.Y()).Translated(outwards * (part * end.X()));
        };
        const gp_Vec way(place(wall.from), place(wall.to));
        if (!rays.Cross(gp_Lin(place(wall.from), way), LengthTolerance, way.Magnitude() - LengthTolerance).empty())
          return false;
      }
    return true;
  }

  // What stands apart, as the legs of a clevis, or was drilled through by others; and steps.
  std::vector<Hole> Joined(std::vector<Hole> row) {
    // Sorted by the middle of each piece, so that just the last joined one has to be compared with
    // the next.
    std::ranges::sort(row, {}, [](const Hole& hole) { return hole.ends[0].inside + hole.ends[1].inside; });
    std::vector<Hole> joined;
    for (Hole& next : row) {
      if (!joined.empty() && Touch(joined.back(), next)) {
        Append(joined.back(), std::move(next));
        continue;
      }
      // Worked out before the joining, which replaces the end that is needed here.
      const std::vector<LostWall> between = joined.empty() ? std::vector<LostWall>() : Between(joined.back(), next);
      const auto isFree = [&](const LostWall& wall) { return MeetFreely(joined.back(), next, wall); };
      // An empty list means that the pieces do not belong together, not that nothing lies between
      // them.
      if (!between.empty() && std::ranges::all_of(between, isFree)) {
        joined.back().lost.insert(joined.back().lost.end(), between.begin(), between.end());
        Append(joined.back(), std::move(next));
      } else {
        joined.push_back(std::move(next));
      }
    }
    return joined;
  }
  bool MeetFreely(const Hole& hole, const Hole& next, const LostWall& between) {
    return IsFree(hole.axis, between,
                  {&hole.form.faces, &next.form.faces, &hole.ends[0].beyond, &hole.ends[1].beyond, &next.ends[0].beyond,
                   &next.ends[1].beyond});
  }
  // Steps of one hole: both pieces go all around and end flat at the same height, so no wall is
  // missing.
  static bool Touch(const Hole& hole, const Hole& next) {
    const End &end = hole.ends[1], &start = next.ends[0];
    return hole.isWhole && next.isWhole && end.IsFlat() && start.IsFlat() &&
           std::abs(end.outside - start.outside) <= LengthTolerance;
  }
  void Append(Hole& hole, Hole next) const {
    FormFeature& form = hole.form;
    // A flat ring that both pieces border on, as at the bottom of a counterbore, is beyond each of
    // them but part of the joined hole.
    for (const TopoDS_Face& step : hole.ends[1].beyond)
      if (IsAcross(_Forms[_Graph.FindFace(step)], hole.axis.Direction()) && HasCell(next.ends[0].beyond, step))
        form.faces.push_back(step);
    form.faces.insert(form.faces.end(), next.form.faces.begin(), next.form.faces.end());
    form.radii.insert(form.radii.end(), next.form.radii.begin(), next.form.radii.end());
    // Sorted and without repetition, as Drawn takes a single entry for a plain hole and AddScraps
    // reads the last as the widest.
    std::ranges::sort(form.radii);
    const auto isSame = [](double a, double b) { return b - a <= LengthTolerance; };
    form.radii.erase(std::unique(form.radii.begin(), form.radii.end(), isSame), form.radii.end());
    // The facing ends vanish with the next step, yet ReachOf still has to know what the hole runs
    // through.
    for (const End* end : {&hole.ends[1], &next.ends[0]})
      hole.crossed.insert(hole.crossed.end(), end->beyond.begin(), end->beyond.end());
    hole.ends[1] = std::move(next.ends[1]);
    hole.isWhole = hole.isWhole || next.isWhole;
  }
  // The wall that they have lost in between; of a piece that is open at a side, beside it, too.
  std::vector<LostWall> Between(const Hole& hole, const Hole& next) const {
    if (hole.form.radii.empty() != next.form.radii.empty()) return DownToTip(hole, next);
    const End &end = hole.ends[1], &start = next.ends[0];
    // The wall to continue is taken from a piece that goes all around, as the border of an open
    // one says too little.
    const std::optional<SurfaceForm>& wall = hole.isWhole ? end.wall : start.wall;
    if (!(hole.isWhole || next.isWhole) || !wall || wall->kind != SurfaceKind::Cylinder) return {};
    const auto goesOn = [&](const Hole& piece, const End& at) {
      return piece.isWhole
                 ? at.wall && SameSurface(*wall, *at.wall)
                 : piece.form.radii.size() == 1 && std::ranges::any_of(piece.form.faces, [&](const TopoDS_Face& face) {
                     return SameSurface(*wall, _Forms[_Graph.FindFace(face)]);
                   });
    };
    if (!goesOn(hole, end) || !goesOn(next, start)) return {};
    // The index picks the facing end of a whole piece, but the far end of an open one, whose own
    // stretch lacks wall too. A whole piece from 0 to 10 and an open one from 15 to 20 give a wall
    // from 10 to 20.
    return {{{wall->radius, hole.ends[hole.isWhole].inside}, {wall->radius, next.ends[!next.isWhole].inside}}};
  }
  // Where only the tip of the drill has reached the far wall of what it runs through.
  static std::vector<LostWall> DownToTip(const Hole& hole, const Hole& next) {
    const bool isAhead = next.form.radii.empty();
    const End &end = isAhead ? hole.ends[1] : next.ends[0], &tip = isAhead ? next.ends[0] : hole.ends[1];
    if (!end.wall || end.wall->kind != SurfaceKind::Cylinder || !tip.wall || tip.wall->kind != SurfaceKind::Cone)
      return {};
    const double radius = end.wall->radius;
    const gp_Pnt2d rim = tip.WallAt(hole.axis, tip.inside);
    // Loss of radius for each unit of height on the way to the point.
    const double narrows = rim.X() - tip.WallAt(hole.axis, tip.inside + end.way).X();
    if (narrows <= SmoothAngle || rim.X() > radius) return {};
    // Follows the cone back to the radius of the cylinder. With radius 5, a rim of 3 at height 20
    // and a loss of 0.5 along the axis, the corner lies 2 / 0.5 = 4 before the rim, at 16.
    const double corner = rim.Y() - end.way * (radius - rim.X()) / narrows;
    // The corner would lie within the cylinder that is there, so both do not fit together.
    if ((corner - end.inside) * end.way < 0) return {};
    return {{{radius, end.inside}, {radius, corner}}, {{radius, corner}, rim}};
  }

  bool IsWallAlong(const gp_Ax1& axis, const TopoDS_Face& face) const {
    const SurfaceForm& form = _Forms[_Graph.FindFace(face)];
    const gp_Dir &along = axis.Direction(), &own = form.frame.Direction();
    return form.kind == SurfaceKind::Plane ? own.IsNormal(along, SmoothAngle)
                                           : form.kind == SurfaceKind::Cylinder && own.IsParallel(along, SmoothAngle);
  }
  // How high a face reaches over a hole that ends there; where another hole runs across, the middle of that. Nothing
  // for faces that have no such place.
  std::optional<double> ReachOver(const Hole& hole, const End& end, const TopoDS_Face& face) const {
    const SurfaceForm& form = _Forms[_Graph.FindFace(face)];
    const gp_Vec along(hole.axis.Direction()), own(form.frame.Direction()),
        apart(hole.axis.Location(), form.frame.Location());
    // `slope` is the cosine between both directions: 1 for a plane straight across the hole, 0 for
    // a cylinder that it crosses at a right angle.
    const double radius = end.WallAt(hole.axis, end.outside).X(), slope = along * own;
    if (form.kind == SurfaceKind::Plane) {
      if (std::abs(slope) <= SmoothAngle) return {};
      // The height of the plane on the axis, and from there to its furthest point over the circle
      // of the hole. For a radius of 5 and a plane tilted by 45 degrees that adds 5.
      return apart * own / slope + end.way * radius * std::sqrt(std::max(0., 1 - slope * slope)) / std::abs(slope);
    }
    // The nearest that any part of the hole comes to the centre or the other axis; 0 where it
    // reaches over it.
    const double beside = std::max(0., DistanceBetween(hole.axis, form) - radius);
    if (form.kind == SurfaceKind::Sphere) {
      const double rise = IsHollow(face) ? 0 : std::sqrt(std::max(0., form.radius * form.radius - beside * beside));
      return apart * along + end.way * rise;
    }
    const bool isRound = form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone;
    if (!isRound || std::abs(slope) >= 1 - SmoothAngle) return {};
    // On the axis of the hole, the point nearest to the other axis. The divisor vanishes for
    // parallel ones, which were turned down above.
    const double middle = (apart * along - (apart * own) * slope) / (1 - slope * slope);  // nearest to the other axis
    if (IsHollow(face)) return middle;
    if (std::abs(slope) > SmoothAngle) return {};
    // A cone is taken at its widest place within the width of the hole; for a cylinder the angle
    // adds nothing.
    const double widest =
        form.radius - std::tan(form.halfAngle) * (apart * own) + std::abs(std::tan(form.halfAngle)) * radius;
    // With a round of radius 10 and a hole of radius 2 whose axis passes it at 8, `beside` is 6
    // and the surface rises by 8 above the middle.
    return middle + end.way * std::sqrt(std::max(0., widest * widest - beside * beside));
  }
  // The surface of a leaning face may run on far above it: it counts as high as the face itself or the lowest of them.
  std::optional<double> ReachOver(const Hole& hole, const End& end) const {
    // Lower means nearer to the inside of the hole, so the same comparison serves both ends.
    const auto lower = [&](double one, double other) { return (one - other) * end.way < 0; };
    std::vector<std::pair<double, double>> heights;  // of surfaces, and of their faces
    for (const TopoDS_Face& face : end.beyond) {
      if (IsWallAlong(hole.axis, face)) continue;  // between the two levels of a step
      const std::optional<double> height = ReachOver(hole, end, face);
      // One face that cannot be judged leaves the whole end undecided, and ReachOf falls back on
      // the outside.
      if (!height) return {};
      const bool isLevel = IsHollow(face) || IsAcross(_Forms[_Graph.FindFace(face)], hole.axis.Direction());
      const auto [low, high] = isLevel ? std::pair(*height, *height)  // the face may have thousands of holes
                                       : ExtentOf({face}, hole.axis.Location(), hole.axis.Direction());
      heights.emplace_back(*height, end.way > 0 ? high : low);
    }
    if (heights.empty()) return {};
    const double lowest = std::ranges::min_element(heights, lower, &std::pair<double, double>::first)->first;
    double reach = end.inside;
    for (const auto& [surface, face] : heights)
      reach = std::max(reach, std::min(surface, std::max(face, lowest, lower), lower), lower);
    return reach;
  }
  static double DistanceBetween(const gp_Ax1& axis, const SurfaceForm& form) {
    return form.kind == SurfaceKind::Sphere ? gp_Lin(axis).Distance(form.frame.Location())
                                            : gp_Lin(axis).Distance(gp_Lin(form.frame.Axis()));
  }
  // How far the wall would go if nothing had cut into its end. Where something stands in the way
  // of that, the outside of the border has to do.
  double ReachOf(const Hole& hole, const End& end) {
    if (!end.wall) return end.outside;
    const auto wallAt = [&](double height) { return end.WallAt(hole.axis, height); };
    const double narrows = wallAt(end.inside).X() - wallAt(end.inside + end.way).X();
    double reach = end.inside;
    constexpr double Steep = 0.5;  // the tips of drills; others are tapers
    if (narrows > Steep) {         // the tip comes out there
      // To the point where the radius becomes 0: a wall of radius 3 that loses 1.5 for each unit
      // of height ends 2 further on.
      reach += end.way * wallAt(end.inside).X() / narrows;
    } else if (const std::optional<double> height = ReachOver(hole, end)) {
      reach = *height;
    } else {
      return end.outside;
    }
    const LostWall lost{wallAt(end.inside), wallAt(reach)};
    return IsFree(hole.axis, lost, {&hole.form.faces, &hole.crossed, &hole.ends[0].beyond, &hole.ends[1].beyond})
               ? reach
               : end.outside;
  }
  // The floor that it has within another hole, where that has left pieces of it.
  std::optional<TopoDS_Face> FloorBeyond(const Hole& hole, const End& end, double reach) const {
    if (!end.wall || end.wall->kind != SurfaceKind::Cylinder) return {};
    // A floor has to lie further out than the reach found so far, and within the radius of the
    // wall.
    const auto isFloor = [&](int face) {
      return face >= 0 && IsAcross(_Forms[face], hole.axis.Direction()) &&
             (HeightOver(hole.axis, _Forms[face].frame.Location()) - reach) * end.way > LengthTolerance &&
             gp_Lin(hole.axis).Distance(InnerPoint(_Graph.Face(face))) <= end.wall->radius;
    };
    // The way leads from the end through the hole that crosses, to a piece of the same wall on its
    // far side, and from there to a neighbour that is a floor.
    for (const TopoDS_Face& crossing : end.beyond)
      for (const int wall : _Graph.NeighboursOf(_Graph.FindFace(crossing)))
        if (wall >= 0 && IsHollow(crossing) && SameSurface(_Forms[wall], *end.wall))
          for (const int face : _Graph.NeighboursOf(wall))
            if (isFloor(face)) return _Graph.Face(face);
    return {};
  }
  // Walls and floor that holes which cross it have left in pieces.
  void AddScraps(const Hole& hole, double from, double to, std::vector<TopoDS_Face>& faces) const {
    const auto isCrossed = [&](const End& end) { return std::ranges::any_of(end.beyond, IsHollow); };
    if (hole.form.radii.empty() || std::ranges::none_of(hole.ends, isCrossed)) return;
    // A copy, as the list grows in the loop while surfaces are compared with those it had before.
    const std::vector<TopoDS_Face> own = faces;
    for (int other = 0; other < _Graph.NbFaces(); ++other) {
      const TopoDS_Face& scrap = _Graph.Face(other);
      const auto goesOn = [&](const TopoDS_Face& face) {
        return SameSurface(_Forms[_Graph.FindFace(face)], _Forms[other]);
      };
      const auto isSame = [&](const TopoDS_Face& face) { return face.IsSame(scrap); };
      if (std::ranges::none_of(own, goesOn) || std::ranges::any_of(own, isSame)) continue;
      const gp_Pnt place = InnerPoint(scrap);
      const double height = hole.HeightOf(place);
      // Sharing a surface is not enough, as another hole or a flat face far away may do so too.
      // The scrap must lie between both ends and within the widest radius.
      if (height >= from - LengthTolerance && height <= to + LengthTolerance &&
          gp_Lin(hole.axis).Distance(place) <= hole.form.radii.back() + LengthTolerance)
        faces.push_back(scrap);
    }
  }
  // The end from which it was drilled: one that does not lie in another hole.
  int MouthOf(const Hole& hole) const {
    const auto isOutside = [&](const End& end) { return end.IsOpen() && std::ranges::none_of(end.beyond, IsHollow); };
    // The index of the end through which the axis of the feature points out. The other one is
    // taken if it lies outside and this one does not.
    const int own = hole.form.axis.Direction().Dot(hole.axis.Direction()) > 0;
    return isOutside(hole.ends[own]) || !isOutside(hole.ends[1 - own]) ? own : 1 - own;
  }

  std::optional<DrilledHole> Drawn(const Hole& hole) {
    DrilledHole drawn{hole.form, {}, {}};
    double reach[2];
    std::vector<LostWall> lost = hole.lost;
    for (const int i : {0, 1}) {
      const End& end = hole.ends[i];
      reach[i] = ReachOf(hole, end);
      // Replaces the reach before the missing wall is noted, so that this goes down to the floor.
      if (const std::optional<TopoDS_Face> floor = FloorBeyond(hole, end, reach[i]))
        reach[i] = HeightOver(hole.axis, FormOf(*floor).frame.Location()), drawn.form.faces.push_back(*floor);
      if (end.wall && std::abs(reach[i] - end.inside) > LengthTolerance)
        lost.push_back({end.WallAt(hole.axis, end.inside), end.WallAt(hole.axis, reach[i])});
    }
    const int mouth = MouthOf(hole);
    // After both ends, as it needs the final reach and must not add a floor a second time.
    AddScraps(hole, reach[0], reach[1], drawn.form.faces);
    const End &in = hole.ends[mouth], &out = hole.ends[1 - mouth];
    FormFeature& form = drawn.form;
    // After a joining, the feature still has the borders of its first piece, so these are set anew
    // from the ends. WithoutHoles relies on the rims starting at the mouth and ending at the exit.
    form.contour = in.rim, form.bases = in.beyond, form.exits = out.beyond;
    form.rims = in.rim, form.rims.insert(form.rims.end(), out.rim.begin(), out.rim.end());
    form.axis = in.way > 0 ? hole.axis : hole.axis.Reversed();

    drawn.extrusion = ExtrusionOfHole(form);
    Extrusion& swept = drawn.extrusion;
    const gp_Pnt start = hole.axis.Location().Translated(gp_Vec(hole.axis.Direction()) * reach[mouth]);
    // The extrusion still has the measures of what is left of the hole. Direction and depth are
    // replaced by those from mouth to far end, and the profile follows at the mouth.
    swept.direction = form.axis.Direction().Reversed();
    swept.depth = std::abs(reach[1] - reach[0]);
    drawn.axis = gp_Ax1(start, swept.direction);
    // One radius and nothing but walls and ends make a plain circle. Steps, tips and tapers need
    // the outline of a revolution, closed with the missing walls.
    if (form.radii.size() == 1 && swept.blends.empty()) {
      swept.profile = CircleAt(_Forms[_Graph.FindFace(swept.walls[0])], swept.direction, Along(start, swept.direction));
    } else {
      Revolution turned = RevolutionOf(form);
      turned.axis = hole.axis, turned.lost = lost;
      swept.profile = ProfileOf(turned);
    }
    if (swept.profile.IsNull()) return {};
    return drawn;
  }

  const FaceGraph& _Graph;
  const std::vector<SurfaceForm> _Forms;
  std::vector<Bnd_Box> _Boxes;  // of the faces
};

// Where an axis crosses faces that all lie on one surface, nearest to a place on it.
std::optional<double> CrossingNear(const gp_Ax1& axis, const std::vector<TopoDS_Face>& faces, double place) {
  const auto isOther = [&](const TopoDS_Face& face) { return !OnSameSurface(face, faces[0]); };
  if (faces.empty() || std::ranges::any_of(faces, isOther)) return {};
  std::vector<double> places = CrossingsOf(new Geom_Line(axis), WholeSurfaceOf(faces[0]));
  const auto distance = [&](double each) { return std::abs(each - place); };
  return places.empty() ? std::nullopt : std::optional(*std::ranges::min_element(places, {}, distance));
}

}  // namespace

// The stretch of one feature on the axis of a hole that runs through more. With a hole 30 deep, an
// entry at 12 and an exit at 20 give a span that starts at 12 and is 8 long. A side without a
// clear crossing keeps the end of the whole, and a span that comes out empty or reversed is
// replaced by all of it.
HoleSpan SpanOnAxis(const FormFeature& hole, const HoleSpan& whole) {
  const double slightly = LengthTolerance;  // a hole that ends in the middle of another one comes out at the near side
  const double start = CrossingNear(whole.axis, hole.bases, slightly).value_or(0),
               end = CrossingNear(whole.axis, hole.exits, whole.depth - slightly).value_or(whole.depth);
  if (end - start < LengthTolerance) return whole;
  return {gp_Ax1(ElCLib::Value(start, gp_Lin(whole.axis)), whole.axis.Direction()), end - start};
}

// Where no straight extrusion fits, the result has no profile and lists all faces as blends. Drawn
// sees from these that it has to turn an outline. The contour must not be empty.
Extrusion ExtrusionOfHole(const FormFeature& hole) {
  if (std::optional<Extrusion> straight = ExtrusionOf(hole)) return std::move(*straight);
  Extrusion extrusion;
  extrusion.direction = hole.axis.Direction().Reversed();
  extrusion.contour = hole.contour;
  extrusion.supports = hole.bases, extrusion.exits = hole.exits, extrusion.blends = hole.faces;
  extrusion.depth = ExtentOf(hole.faces, MiddlePoint(hole.contour[0]), extrusion.direction).second;
  return extrusion;
}

std::vector<DrilledHole> DrilledHoles(const FaceGraph& graph, const std::vector<FormFeature>& forms) {
  return Drill(graph).Run(forms);
}

Revolution WithoutHoles(const Revolution& shaft, const std::vector<DrilledHole>& holes) {
  Revolution whole = shaft;
  // Distance from the axis of the shaft and height along it, as the lost walls need them.
  const auto place = [&](const TopoDS_Edge& rim) {
    const gp_Pnt middle = MiddlePoint(rim);
    return gp_Pnt2d(gp_Lin(shaft.axis).Distance(middle), HeightOver(shaft.axis, middle));
  };
  for (const DrilledHole& hole : holes) {
    const auto isDrilled = [&](const TopoDS_Face& face) { return HasCell(hole.form.faces, face); };
    // A hole that has no face in this shaft changes nothing.
    if (std::erase_if(whole.faces, isDrilled) == 0) continue;
    std::erase_if(whole.caps, isDrilled);
    // Its ends are closed up to the axis, and joined there.
    const gp_Pnt2d mouth = place(hole.form.rims.front()), exit = place(hole.form.rims.back());
    // A through hole of radius 2 from 0 to 30 adds the lines from (2, 0) to (0, 0), from (2, 30)
    // to (0, 30) and along the axis between them. A blind one adds just the first, as its floor is
    // not an opening.
    whole.lost.push_back({mouth, {0, mouth.Y()}});
    if (hole.form.exits.empty()) continue;
    whole.lost.push_back({exit, {0, exit.Y()}}), whole.lost.push_back({{0, mouth.Y()}, {0, exit.Y()}});
  }
  return whole;
}

}  // namespace kernel
