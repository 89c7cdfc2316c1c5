/*
 * Proposes surfaces along which a solid can be cut into simpler volumes. A search first reads the
 * form of each face and the curve of each edge, then runs a chain of rules that add planes,
 * cylinders, columns or finished faces to one list, where repeated requests for the same surface
 * are counted. Later rules read marks and surfaces that earlier ones left, so their order matters.
 * Two other ways in look for planes in the gaps between edges, to halve a solid once or again and
 * again. At the end, a surface is turned into real faces, sized by the box they have to pass.
 */
#include "CutSurfacesKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <array>
#include <gp_Cylinder.hxx>
#include <gp_Lin.hxx>
#include <gp_Pln.hxx>
#include <limits>
#include <numbers>
#include <tuple>

#include "FaceGraph.h"
#include "GainKernel.h"
#include "RoundedBordersKernel.h"
#include "ShapeQueriesKernel.h"
#include "VolumeOutline.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

using std::numbers::pi;

CutSurface Plane(const gp_Pnt& at, const gp_Dir& normal) {
  return {{SurfaceKind::Plane, gp_Ax3(at, normal), 0, 0, 0}, {}};
}
CutSurface Cylinder(const gp_Ax3& axis, double radius) {
  return {{SurfaceKind::Cylinder, axis, radius, 0, 0}, {}};
}
// The outline is swept along the frame's direction. FacesThrough knows a column by its outline,
// since the kind Free says nothing of the shape.
CutSurface Column(const gp_Ax3& normal, const TopoDS_Wire& outline) {
  return {{SurfaceKind::Free, normal, 0, 0, 0}, outline};
}

// Opposite directions count as parallel, too, so the top and the bottom of a block look the same
// way here.
bool AreParallel(const gp_Dir& a, const gp_Dir& b) {
  return a.IsParallel(b, SmoothAngle);
}
bool AreSquare(const gp_Dir& a, const gp_Dir& b) {
  return a.IsNormal(b, SmoothAngle);
}

class Search {
 public:
  explicit Search(const TopoDS_Shape& solid)
      : _Graph(solid),
        _Size(std::sqrt(KnownBoxOf(solid).SquareExtent())),
        _IsInner(_Graph.NbFaces()),
        _IsInRing(_Graph.NbFaces()) {
    // All forms must be there before the last loop, because TurnBall compares a ball with its
    // neighbours. The forms are in the order of the graph's faces and the curves in that of its
    // links, so one index serves for both lists.
    for (int face = 0; face < _Graph.NbFaces(); ++face) _Forms.push_back(FormOf(_Graph.Face(face)));
    for (const FaceGraph::Link& link : _Graph.Links()) _Curves.push_back(FormOf(link.edge));
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      TurnBall(face);
      MarkInnerWalls(face);
    }
  }

  std::vector<CutSurface> Find(CutSurfaces which) {
    // This has to come first: it marks the rounds that belong to a ring, and the rules for rounded
    // parts, round edges and halving treat marked faces differently.
    GoAlongRoundedBorders(which == CutSurfaces::Rings);
    if (which == CutSurfaces::Rings) return GetFound();
    GoOnFromInnerCorners(which == CutSurfaces::Main || which == CutSurfaces::Openings);
    GoThroughTips();
    GoThroughRoundedParts();
    GoAroundRoundedFloors();
    FollowRoundEdges();
    HalveRoundParts();
    GoBesideCrossings();
    GoOnFromPrints();
    CutBetweenPlaces();
    if (which == CutSurfaces::Pockets) GoOnBelowPockets();
    if (which == CutSurfaces::All || which == CutSurfaces::Openings) GoAcrossFromSlants();
    // This has to follow the rules above, since it asks which walls are already among the surfaces
    // to cut along.
    LeaveFillets();
    // What more places asked for comes first. The sort is stable, so equals keep the order in
    // which the rules found them.
    if (which == CutSurfaces::Main)
      std::stable_sort(_Found.begin(), _Found.end(), [](const auto& a, const auto& b) { return a.places > b.places; });
    return GetFound();
  }

  // Among planes that leave as many places on the smaller side, in the middle of the widest gap.
  std::optional<CutSurface> FindHalvingPlane() const {
    std::optional<CutSurface> best;
    std::pair<int, double> most;
    for (const auto& [along, count] : FindMainDirections()) {
      const std::vector<Reach> places = FindPlaces(along);
      int before = 0, after = 0;
      // All edges start out after the plane, and each step moves those of one place before it.
      // With places of 4, 6 and 5 edges the two gaps give min(4, 11) = 4 and min(10, 5) = 5, so
      // the second one wins. The width of a gap decides between equal counts.
      for (const Reach& place : places) after += place.nbEdges;
      for (size_t i = 1; i < places.size(); ++i) {
        before += places[i - 1].nbEdges, after -= places[i - 1].nbEdges;
        const std::pair gain(std::min(before, after), places[i].from - places[i - 1].to);
        if (gain <= most || !IsWide(places, i)) continue;
        most = gain;
        best = PlaneBetween(places[i - 1], places[i], along);
      }
    }
    return best;
  }

  // Boxes are halved by planes with many edges on both sides and few that cross these.
  std::vector<CutSurface> FindHalves(size_t few) {
    const auto directions = FindMainDirections();
    if (directions.empty()) return {};
    const auto byCount = [](const auto& a, const auto& b) { return a.second < b.second; };
    // The frame follows the solid: up is where the greatest number of flat faces look, and along
    // is the most frequent direction square to it. If no face looks that way, the arbitrary one
    // set beforehand stays.
    const gp_Dir up = std::max_element(directions.begin(), directions.end(), byCount)->first;
    gp_Dir along = gp_Ax2(gp_Pnt(), up).XDirection();
    int most = 0;
    for (const auto& [direction, count] : directions)
      if (count > most && AreSquare(direction, up)) along = direction, most = count;
    // In this order the axes are right-handed. WallAcross depends on that when it takes the sides
    // of a box as parameters of its plane.
    const std::array<gp_Dir, 3> frame{along, up.Crossed(along), up};
    Box all{frame, {}, {}};
    for (size_t i = 0; i < _Curves.size(); ++i) {
      Edge edge;
      for (int axis = 0; axis < 3; ++axis) {
        edge.reaches[axis] = ReachOf(_Graph.Links()[i].edge, frame[axis]);
        // A straight edge along the axis is cut squarely by any plane across that axis, so it
        // counts neither for nor against a place there.
        edge.counts[axis] =
            _Curves[i].kind != CurveKind::Line || !AreParallel(_Curves[i].frame.Direction(), frame[axis]);
        all.sides[axis].from = std::min(all.sides[axis].from, edge.reaches[axis].from);
        all.sides[axis].to = std::max(all.sides[axis].to, edge.reaches[axis].to);
      }
      all.edges.push_back(edge);
    }
    // The room on both sides lets the walls pass the outermost edges instead of ending right at
    // them.
    for (Reach& side : all.sides) side = {side.from - 0.1 * _Size, side.to + 0.1 * _Size};
    std::vector<CutSurface> walls;
    Halve(all, 2 * few, walls);
    return walls;
  }

 private:
  struct Found {
    CutSurface surface;
    int places = 1;  // that asked for it
  };
  std::vector<CutSurface> GetFound() const {
    std::vector<CutSurface> surfaces;
    for (const Found& found : _Found) surfaces.push_back(found.surface);
    return surfaces;
  }
  // Compares with surfaces that have no outline; columns are matched in AddColumn. A surface asked
  // for again is not listed twice, but its count rises, and Find sorts by that for the main
  // surfaces.
  void Add(const SurfaceForm& form) {
    const auto known = std::find_if(_Found.begin(), _Found.end(), [&](const Found& found) {
      return found.surface.outline.IsNull() && SameSurface(found.surface, form);
    });
    if (known == _Found.end())
      _Found.push_back({{form, {}}});
    else
      ++known->places;
  }
  // The rounds above and below a wall lead to the same one.
  void AddColumn(const gp_Ax3& ground, const TopoDS_Wire& outline) {
    const Measure own = MeasureLength(outline);
    // Two outlines are the same if they are equally long and their centres differ along the normal
    // alone, as the cross product drops that part. With a vertical normal, centres at (2, 3, 0)
    // and (2, 3, 8) match.
    const auto isSame = [&](const Found& found) {
      const TopoDS_Wire& other = found.surface.outline;
      if (other.IsNull() || !AreParallel(found.surface.frame.Direction(), ground.Direction())) return false;
      const Measure known = MeasureLength(other);
      return gp_Vec(known.centre, own.centre).Crossed(gp_Vec(ground.Direction())).Magnitude() < LengthTolerance &&
             std::abs(known.amount - own.amount) < LengthTolerance;
    };
    if (std::ranges::none_of(_Found, isSame)) _Found.push_back({Column(ground, outline)});
  }
  bool IsFlat(int face) const { return _Forms[face].kind == SurfaceKind::Plane; }
  const gp_Dir& DirectionOf(int face) const { return _Forms[face].frame.Direction(); }

  // A ball has no axis of its own: it takes that of its round borders.
  void TurnBall(int face) {
    if (_Forms[face].kind != SurfaceKind::Sphere) return;
    std::optional<gp_Dir> axis;
    // Borders with another piece of the same ball say nothing of an axis and are passed over.
    // Where two circles disagree, the ball keeps the frame it came with, since no single axis
    // suits both.
    for (const int link : _Graph.LinksOf(face)) {
      const int other = _Graph.Across(link, face);
      if (_Curves[link].kind != CurveKind::Circle || other < 0 || SameSurface(_Forms[face], _Forms[other])) continue;
      const gp_Dir& own = _Curves[link].frame.Direction();
      if (axis && !AreParallel(*axis, own)) return;
      axis = own;
    }
    if (axis) _Forms[face].frame = gp_Ax3(_Forms[face].frame.Location(), *axis);
  }

  // The walls of openings, and of what stands in the middle of a face, meet it in one of its inner borders. Their
  // planes would cut what is beside them for nothing.
  void MarkInnerWalls(int face) {
    const TopoDS_Wire outer = BRepTools::OuterWire(_Graph.Face(face));
    // One inner border is enough to mark the faces across it, whatever their other edges are like.
    for (TopExp_Explorer wire(_Graph.Face(face), TopAbs_WIRE); wire.More(); wire.Next()) {
      if (wire.Current().IsSame(outer)) continue;
      for (TopExp_Explorer edge(wire.Current(), TopAbs_EDGE); edge.More(); edge.Next())
        if (const int link = _Graph.FindLink(edge.Current()); link >= 0)
          if (const int wall = _Graph.Across(link, face); wall >= 0) _IsInner[wall] = true;
    }
  }

  // At a concave or mixed edge both faces go on into the material. Planes are taken in a first
  // round and cylinders in a second, so planes stand earlier in the list. Inner walls are left out
  // unless openings are wanted, except for half-round ones, which go on in either case.
  void GoOnFromInnerCorners(bool alsoInOpenings) {
    for (const SurfaceKind kind : {SurfaceKind::Plane, SurfaceKind::Cylinder})
      for (int i = 0; i < static_cast<int>(_Graph.Links().size()); ++i) {
        const FaceGraph::Link& link = _Graph.Links()[i];
        if (link.second < 0 || link.crowded) continue;
        const EdgeKind edge = KindOfEdge(_Graph, i);
        if (edge != EdgeKind::Concave && edge != EdgeKind::Mixed) continue;
        if (IsSliver(_Graph.Face(link.first)) || IsSliver(_Graph.Face(link.second)) || IsMitre(link)) continue;
        for (const int face : {link.first, link.second})
          if (_Forms[face].kind == kind && (alsoInOpenings || !_IsInner[face] || IsHalfRound(face))) Add(_Forms[face]);
      }
  }
  // Where two equal bars meet, each only touches the other one beyond the plane between them, which parts them.
  bool IsMitre(const FaceGraph::Link& link) const {
    // Cylinders of equal radius whose axes meet at an angle cross in ellipses, which are flat.
    // FollowRoundEdges can cut in the plane of such an edge, so the cylinders need not go on.
    const SurfaceForm &one = _Forms[link.first], &other = _Forms[link.second];
    return one.kind == SurfaceKind::Cylinder && other.kind == SurfaceKind::Cylinder &&
           std::abs(one.radius - other.radius) < LengthTolerance &&
           !AreParallel(one.frame.Direction(), other.frame.Direction()) &&
           gp_Lin(one.frame.Axis()).Distance(gp_Lin(other.frame.Axis())) < LengthTolerance;
  }
  bool IsHalfRound(int face) const {  // as both faces of a whole hole are
    return _Forms[face].kind == SurfaceKind::Cylinder && ReachesHalfRound(face);
  }
  bool ReachesHalfRound(int face) const {
    double from, to, low, high;
    // The first parameter of a round face is the angle about its axis. Each half of a bore that is
    // split in two spans pi and passes, while a quarter fillet with pi / 2 does not.
    BRepTools::UVBounds(_Graph.Face(face), from, to, low, high);
    return to - from > pi - SmoothAngle;
  }

  void GoAlongRoundedBorders(bool onlyBalls) {
    for (const RoundedBorder& border : FindRoundedBorders(_Graph, onlyBalls)) {
      if (onlyBalls && border.balls.empty()) continue;
      for (const int round : border.rounds) _IsInRing[round] = true;
      for (const TopoDS_Wire& outline : border.outlines) AddColumn(border.ground, outline);
      HalveRing(border.border);
    }
    // The corners are looked for second because the search is given the marks that the borders
    // have just set.
    for (const RoundedBorder& corner : FindRoundedCorners(_Graph, _IsInRing)) {
      for (const int round : corner.rounds) _IsInRing[round] = true;
      for (const TopoDS_Wire& outline : corner.outlines) AddColumn(corner.ground, outline);
    }
  }
  // Square to its longest side.
  void HalveRing(const TopoDS_Shape& border) {
    // A ring that runs all around has no ends, so a plane across it gives it some. Arcs are passed
    // over, and a border without any straight edge is not halved here.
    const FaceGraph::Link* longest = nullptr;
    double most = 0;
    for (TopExp_Explorer it(border, TopAbs_EDGE); it.More(); it.Next()) {
      const int link = _Graph.FindLink(it.Current());
      const double length = MeasureLength(it.Current()).amount;
      if (_Curves[link].kind == CurveKind::Line && length > most) most = length, longest = &_Graph.Links()[link];
    }
    if (longest) Add(Plane(MiddlePoint(longest->edge), FormOf(longest->edge).frame.Direction()));
  }

  // The walls of a pocket go on as a whole: each for itself would cut what lies beside it, too. Round ones do anyhow.
  void GoOnBelowPockets() {
    for (int floor = 0; floor < _Graph.NbFaces(); ++floor) {
      if (!IsFlat(floor)) continue;
      const TopoDS_Wire border = BRepTools::OuterWire(_Graph.Face(floor));
      // A floor belongs to a pocket if each edge of its outer border has a concave neighbour; the
      // first edge without one ends the loop. If all neighbours are half-round cylinders, no
      // column is added, because GoOnFromInnerCorners deals with such walls.
      bool isPocket = true, isRound = true;
      for (TopExp_Explorer edge(border, TopAbs_EDGE); edge.More() && isPocket; edge.Next()) {
        const int link = _Graph.FindLink(edge.Current());
        isPocket = link >= 0 && _Graph.Links()[link].second >= 0 && KindOfEdge(_Graph, link) == EdgeKind::Concave;
        isRound = isRound && isPocket && IsHalfRound(_Graph.Across(link, floor));
      }
      if (isPocket && !isRound) _Found.push_back({Column(_Forms[floor].frame, border)});
    }
  }

  // Round tips have no corners to mesh between: a core goes through them.
  void GoThroughTips() {
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (!IsRound(face) || !IsTip(face)) continue;
      const gp_Lin axis(_Forms[face].frame.Axis());
      // The widest border, measured at the middles of its edges, gives the size of the tip. A cone
      // whose rim lies 10 from the axis gets a core of radius 5. If all borders lie on the axis,
      // there is no size to go by and no core.
      double radius = 0;
      for (const int link : _Graph.LinksOf(face))
        radius = std::max(radius, axis.Distance(MiddlePoint(_Graph.Links()[link].edge)));
      if (radius > LengthTolerance) Add(Cylinder(_Forms[face].frame, radius / 2));
    }
  }

  // Nor have rounded edges, where the solid is not bored.
  void GoThroughRoundedParts() {
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (_Forms[face].kind != SurfaceKind::Torus || _IsInRing[face]) continue;
      const gp_Lin axis(_Forms[face].frame.Axis());
      // Looks for the narrowest circle about the same axis and notes whether the face it belongs
      // to looks inwards. If the narrowest circle has radius 8 and is on an outer face, the core
      // gets radius 4. If a bore with radius 3 runs along the axis, its circle is the narrowest
      // one and there is no core, as the middle is empty.
      double radius = std::numeric_limits<double>::infinity();
      bool isBored = false;
      for (int other = 0; other < _Graph.NbFaces(); ++other) {
        if (!IsRound(other) || !AreSame(gp_Lin(_Forms[other].frame.Axis()), axis)) continue;
        for (const int link : _Graph.LinksOf(other))
          if (_Curves[link].kind == CurveKind::Circle && _Curves[link].radius < radius - LengthTolerance &&
              AreSame(gp_Lin(_Curves[link].frame.Axis()), axis))
            radius = _Curves[link].radius, isBored = LooksInwards(other);
      }
      if (!isBored && radius < std::numeric_limits<double>::infinity()) Add(Cylinder(_Forms[face].frame, radius / 2));
    }
  }
  // The round around the floor of a hole leaves a ring that is swept about the axis, within a jacket that keeps half
  // way to what lies beside.
  void GoAroundRoundedFloors() {
    for (const FaceGraph::Link& link : _Graph.Links()) {
      if (link.second < 0) continue;
      // If neither face is a cylinder, the second one is taken for the wall, and the test of its
      // kind below drops the link.
      const bool isFirst = _Forms[link.first].kind == SurfaceKind::Cylinder;
      const SurfaceForm &wall = _Forms[isFirst ? link.first : link.second],
                        &round = _Forms[isFirst ? link.second : link.first];
      const gp_Lin axis(wall.frame.Axis());
      if (wall.kind != SurfaceKind::Cylinder || round.kind != SurfaceKind::Torus || wall.radius < round.radius ||
          !AreSame(gp_Lin(round.frame.Axis()), axis) || !LooksInwards(isFirst ? link.first : link.second))
        continue;
      // The room is the distance from the axis to the nearest edge outside the hole; circles about
      // the axis itself do not count, as they belong to the hole or run around it. With a hole of
      // radius 4 and the nearest edge at 10, the jacket gets radius 7. Without any such edge no
      // jacket is needed.
      double room = std::numeric_limits<double>::infinity();
      for (size_t i = 0; i < _Curves.size(); ++i)
        if (_Curves[i].kind != CurveKind::Circle || !AreSame(gp_Lin(_Curves[i].frame.Axis()), axis))
          for (const double part : {0., 0.25, 0.5, 0.75, 1.}) {
            const TopoDS_Edge& edge = _Graph.Links()[i].edge;
            const double distance = axis.Distance(BRepAdaptor_Curve(edge).Value(ParameterAt(edge, part)));
            if (distance > wall.radius + LengthTolerance) room = std::min(room, distance);
          }
      if (room < std::numeric_limits<double>::infinity()) Add(Cylinder(wall.frame, (wall.radius + room) / 2));
    }
  }
  // Takes a point inside the face, drops the part of its position that runs along the axis, and
  // compares what is left with the outward normal. In a hole the normal points out of the material
  // and so towards the axis, which makes the product negative.
  bool LooksInwards(int round) const {
    const gp_Pnt2d inside = InnerParameter(_Graph.Face(round));
    const gp_Ax3& frame = _Forms[round].frame;
    const gp_Vec away(frame.Location(), PointAt(_Graph.Face(round), inside));
    const gp_Vec out = away - away.Dot(frame.Direction()) * gp_Vec(frame.Direction());
    return out.Dot(OutwardNormal(_Graph.Face(round), inside)) < 0;
  }

  // Where faces meet in a circle or ellipse: across it, or else along it. A round that runs out into a flat face ends
  // there, too.
  void FollowRoundEdges() {
    for (int i = 0; i < static_cast<int>(_Graph.Links().size()); ++i) {
      const FaceGraph::Link& link = _Graph.Links()[i];
      const CurveForm& curve = _Curves[i];
      if (link.second < 0 || link.crowded) continue;
      if (curve.kind == CurveKind::Free) FollowMitre(i);
      if (curve.kind != CurveKind::Circle && curve.kind != CurveKind::Ellipse) continue;
      const auto isCylinder = [&](int face) { return _Forms[face].kind == SurfaceKind::Cylinder; };
      const bool isBetweenRound = !IsFlat(link.first) && !IsFlat(link.second),
                 isInRing = _IsInRing[link.first] || _IsInRing[link.second];
      // A smooth edge is often just the place where a round begins. It counts here if a flat face
      // is beside it, neither face is in a ring, and it is a half circle.
      if (KindOfEdge(_Graph, i) == EdgeKind::Smooth && (isBetweenRound || isInRing || !IsHalfCircle(i))) continue;
      // Two round faces are parted in the plane of their common curve. Beside a flat face that
      // plane would be the face itself, so the circle goes on as a cylinder instead, unless one of
      // the neighbours is a cylinder already.
      if (isBetweenRound)
        Add(Plane(curve.frame.Location(), curve.frame.Direction()));
      else if (curve.kind == CurveKind::Circle && !isCylinder(link.first) && !isCylinder(link.second) && IsExact(i))
        Add(Cylinder(gp_Ax3(curve.frame), curve.radius));
    }
  }
  // Files often have splines where rounds meet in a corner.
  void FollowMitre(int link) {
    const FaceGraph::Link& ends = _Graph.Links()[link];
    if (!IsRound(ends.first) || !IsRound(ends.second) || KindOfEdge(_Graph, link) == EdgeKind::Smooth) return;
    const BRepAdaptor_Curve curve(ends.edge);
    const auto at = [&](double part) { return curve.Value(ParameterAt(ends.edge, part)); };
    // The start, middle and end of the curve span a plane, and the points at a quarter and three
    // quarters have to lie in it, too. The length of the cross product is the chord times the
    // height of the middle above it, so the next line drops curves that are straight within
    // tolerance and span no plane.
    const gp_Vec normal = gp_Vec(at(0), at(0.5)).Crossed(gp_Vec(at(0), at(1)));
    if (normal.Magnitude() < LengthTolerance * at(0).Distance(at(1))) return;
    const gp_Pln plane(at(0), normal);
    if (plane.Distance(at(0.25)) < LengthTolerance && plane.Distance(at(0.75)) < LengthTolerance)
      Add(Plane(at(0), normal));
  }
  // A cylinder just beside the edge would leave a sliver there.
  bool IsExact(int link) const {
    const gp_Lin axis(_Curves[link].frame.Axis());
    const FaceGraph::Link& ends = _Graph.Links()[link];
    // Both ends have to lie on the cylinder to within a hundredth of the usual tolerance, which is
    // much stricter than the other comparisons here.
    return std::ranges::all_of(std::array{ends.start, ends.end}, [&](int vertex) {
      return std::abs(axis.Distance(_Graph.PointOf(vertex)) - _Curves[link].radius) < 0.01 * LengthTolerance;
    });
  }
  bool IsHalfCircle(int link) const {  // as both edges of a whole one are
    const FaceGraph::Link& ends = _Graph.Links()[link];
    // The ends of a half circle are a diameter apart, those of a quarter only about 1.41 radii. A
    // closed circle starts and ends in one point, so it does not count either.
    return _Graph.PointOf(ends.start).Distance(_Graph.PointOf(ends.end)) > 2 * _Curves[link].radius - LengthTolerance;
  }

  // Not a corner of the solid, which ends in a point of a ball, too.
  bool IsTip(int face) const {
    // A face that closes in a point has an edge without length there, which Open CASCADE marks as
    // degenerated. For a ball that is not enough: the patch that rounds a corner of a block can
    // end in a pole as well, but spans a quarter turn instead of a half.
    for (TopExp_Explorer edge(_Graph.Face(face), TopAbs_EDGE); edge.More(); edge.Next())
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current())))
        return _Forms[face].kind != SurfaceKind::Sphere || ReachesHalfRound(face);
    return false;
  }

  // Round faces that meet at a sharp edge, and about different axes: holes, pins and pipes that cross each other.
  std::vector<std::pair<int, int>> FindCrossings() const {
    // A pair is listed once for each edge that the two faces share. Callers have to cope with
    // repeats, as AddAxis and Add do.
    std::vector<std::pair<int, int>> crossings;
    for (int i = 0; i < static_cast<int>(_Graph.Links().size()); ++i) {
      const FaceGraph::Link& link = _Graph.Links()[i];
      if (link.second < 0 || link.crowded || !IsRound(link.first) || !IsRound(link.second) ||
          KindOfEdge(_Graph, i) == EdgeKind::Smooth)
        continue;
      if (!AreSame(gp_Lin(_Forms[link.first].frame.Axis()), gp_Lin(_Forms[link.second].frame.Axis())))
        crossings.emplace_back(link.first, link.second);
    }
    return crossings;
  }
  bool IsRound(int face) const { return !IsFlat(face) && _Forms[face].kind != SurfaceKind::Free; }
  static bool AreSame(const gp_Lin& a, const gp_Lin& b) {
    return AreParallel(a.Direction(), b.Direction()) && a.Distance(b.Location()) < LengthTolerance;
  }

  // Rounded rims leave no corners in a section; ends that are round all over go on from flat walls at their axis.
  bool IsHalvedAlone(int face) const {
    // Rounds of a ring are left out, since they follow the border and HalveRing has cut across
    // that already where it has a straight edge.
    if (_IsInRing[face]) return false;
    return _Forms[face].kind == SurfaceKind::Torus || (IsRound(face) && IsTip(face)) ||
           (!_IsInner[face] && IsHalfRound(face));
  }

  static void AddAxis(const SurfaceForm& form, std::vector<gp_Lin>& axes) {
    const gp_Lin axis(form.frame.Axis());
    if (std::none_of(axes.begin(), axes.end(), [&](const gp_Lin& known) { return AreSame(known, axis); }))
      axes.push_back(axis);
  }

  // Through the axis, as other axes and flat faces lie; else so that a hole beside it is halved, too; or anyhow.
  void HalveRoundParts() {
    // The first list holds the axes that need a plane through them, the second one those of all
    // round faces. The second serves only to find a neighbour to aim at.
    std::vector<gp_Lin> axes, all;
    for (const auto& [first, second] : FindCrossings()) AddAxis(_Forms[first], axes), AddAxis(_Forms[second], axes);
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (IsHalvedAlone(face)) AddAxis(_Forms[face], axes);
      if (IsRound(face)) AddAxis(_Forms[face], all);
    }
    const auto directions = FindMainDirections();
    for (const gp_Lin& axis : axes) {
      bool isHalved = false;
      const auto halve = [&](const gp_Dir& normal) {
        // A plane through a point of the axis contains the whole axis only if its normal is square
        // to it. The note that the axis is halved is set after both tests, so a refused plane
        // leaves the fallbacks below open.
        if (!AreSquare(normal, axis.Direction()) || JustMissesCorner(gp_Pln(axis.Location(), normal))) return;
        Add(Plane(axis.Location(), normal));
        isHalved = true;
      };
      // These two loops add every plane that fits, so an axis can get several. The fallbacks after
      // them stop at the first one that succeeds.
      for (const gp_Lin& other : axes) {
        if (AreParallel(other.Direction(), axis.Direction())) continue;
        halve(other.Direction());
        halve(axis.Direction().Crossed(other.Direction()));
      }
      for (const auto& [direction, count] : directions) halve(direction);
      for (int face = 0; face < _Graph.NbFaces() && !isHalved; ++face)  // across flats of a socket, not its corners
        if (IsFlat(face) && AreSquare(DirectionOf(face), axis.Direction()))
          halve(axis.Direction().Crossed(DirectionOf(face)));
      // The normal is square to the axis and to the way to the other one, so the plane contains
      // both axes and halves both parts.
      for (size_t i = 0; i < all.size() && !isHalved; ++i)
        if (AreParallel(all[i].Direction(), axis.Direction()) && !AreSame(all[i], axis))
          halve(gp_Vec(axis.Direction()).Crossed(gp_Vec(axis.Location(), all[i].Location())));
      // The last resort skips the test for near corners, so that no axis in the list is left
      // without a plane.
      if (!isHalved) Add(Plane(axis.Location(), gp_Ax3(axis.Location(), axis.Direction()).XDirection()));
    }
  }

  // A plane right through a corner is fine, and so is one well beside it. One in between would
  // leave an edge shorter than the shortest that is allowed.
  bool JustMissesCorner(const gp_Pln& plane) const {
    const auto isMissed = [&](int vertex) {
      const double distance = plane.Distance(_Graph.PointOf(vertex));
      return distance > Precision::Confusion() && distance < ShortestEdge;
    };
    return std::ranges::any_of(_Graph.Links(),
                               [&](const auto& link) { return isMissed(link.start) || isMissed(link.end); });
  }

  // What goes across a round part keeps some room on both sides.
  void GoBesideCrossings() {
    for (const auto& [first, second] : FindCrossings()) {
      // Of the two, the one with the smaller radius passes through the other. Equal radii, within
      // tolerance, are dropped below, as there neither goes through the other with room at its
      // sides.
      const bool isFirst = _Forms[first].radius < _Forms[second].radius;
      const SurfaceForm &narrow = _Forms[isFirst ? first : second], &wide = _Forms[isFirst ? second : first];
      if (narrow.kind != SurfaceKind::Cylinder || wide.kind != SurfaceKind::Cylinder ||
          AreParallel(narrow.frame.Direction(), wide.frame.Direction()) ||
          wide.radius - narrow.radius < LengthTolerance)
        continue;
      // This direction is square to both axes. Along it, the offset between the axes says how far
      // the narrow cylinder lies off the middle of the wide one.
      const gp_Dir beside = narrow.frame.Direction().Crossed(wide.frame.Direction());
      const double apart = gp_Vec(wide.frame.Location(), narrow.frame.Location()).Dot(beside);
      for (const double side : {1., -1.}) {
        // How far the narrow cylinder reaches on this side. With radii 10 and 4 and an offset of 1
        // it reaches 5 on one side and 3 on the other, so the planes lie at (5 + 8) / 2 = 6.5 and
        // (3 + 8) / 2 = 5.5 from the wide axis. If it reached 8, the full radius would count,
        // which gives 9.
        const double border = side * apart + narrow.radius;
        if (border > 0.9 * wide.radius) continue;                   // it leaves at the side
        const double room = border < 0.78 * wide.radius ? 0.8 : 1;  // less would be sharper than need be
        const double distance = (border + room * wide.radius) / 2;
        Add(Plane(wide.frame.Location().Translated(side * distance * gp_Vec(beside)), beside));
      }
    }
  }

  // What neighbours print on a flat face goes on through the volume: else a sweep could not end there.
  void GoOnFromPrints() {
    for (size_t i = 0; i < _Curves.size(); ++i) {
      const FaceGraph::Link& link = _Graph.Links()[i];
      // An edge between two faces of the same plane does not bound the volume; it is only drawn on
      // its surface. Other edges are passed over.
      if (link.second < 0 || link.crowded || !IsFlat(link.first) ||
          !SameSurface(_Forms[link.first], _Forms[link.second]))
        continue;
      const CurveForm& curve = _Curves[i];
      if (curve.kind == CurveKind::Line)
        Add(Plane(curve.frame.Location(), DirectionOf(link.first).Crossed(curve.frame.Direction())));
      else if (curve.kind == CurveKind::Circle)
        Add(Cylinder(gp_Ax3(curve.frame), curve.radius));
      else
        GoThroughFrom(link.edge, DirectionOf(link.first));
    }
  }

  // What goes on from a wall beside an inner fillet grazes that. Square to the walls, where they meet it, nothing does.
  void LeaveFillets() {
    // Looks through all that has been found up to now, including planes that this loop added for
    // earlier fillets.
    const auto isCut = [&](int wall) {
      return std::ranges::any_of(_Found, [&](const Found& found) {
        return found.surface.outline.IsNull() && SameSurface(found.surface, _Forms[wall]);
      });
    };
    for (int fillet = 0; fillet < _Graph.NbFaces(); ++fillet) {
      // A half round is left out here, as it is rather the end of a slot or a part of a bore than
      // a fillet between two walls.
      if (_Forms[fillet].kind != SurfaceKind::Cylinder || IsHalfRound(fillet) || !LooksInwards(fillet)) continue;
      std::vector<std::pair<int, int>> sides;  // links, with the walls behind them
      for (const int link : _Graph.LinksOf(fillet))
        if (const int wall = _Graph.Across(link, fillet); wall >= 0 && !_Graph.Links()[link].crowded &&
                                                          _Curves[link].kind == CurveKind::Line &&
                                                          KindOfEdge(_Graph, link) == EdgeKind::Smooth)
          sides.emplace_back(link, wall);
      // If no wall beside the fillet is cut along, nothing grazes it and no plane is needed.
      if (std::ranges::none_of(sides, [&](const auto& side) { return isCut(side.second); })) continue;
      for (const auto& [link, wall] : sides) {
        if (!IsFlat(wall) && !IsRound(wall)) continue;
        const gp_Pnt at = _Curves[link].frame.Location();
        const gp_Dir out = IsFlat(wall) ? DirectionOf(wall) : gp_Dir(gp_Vec(_Forms[wall].frame.Location(), at));
        // The normal is square to the way out of the wall and to the border line, so the plane
        // contains both: it meets the wall squarely where the fillet begins. On a cylinder, the
        // first location may lie at another height along the axis, but the product with the line
        // drops that part.
        Add(Plane(at, out.Crossed(_Curves[link].frame.Direction())));
      }
    }
  }

  void GoThroughFrom(const TopoDS_Edge& edge, const gp_Dir& along) {
    // The edge starts one diagonal of the box below and is swept over two, so the wall passes the
    // solid on both sides wherever the edge lies.
    gp_Trsf down;
    down.SetTranslation(-_Size * gp_Vec(along));
    const TopoDS_Face wall = TopoDS::Face(BRepPrimAPI_MakePrism(edge.Moved(down), 2 * _Size * gp_Vec(along)).Shape());
    _Found.push_back({{FormOf(wall), {}, 0, wall}});
  }

  // --- Between what lies apart ------------------------------------------------------------------------------------

  struct Reach {
    // An empty reach has its ends the wrong way round, so the first place put into it sets both of
    // them.
    double from = 1e300, to = -1e300;
    int nbEdges = 0;  // within it
  };
  static Reach ReachOf(const TopoDS_Edge& edge, const gp_Dir& along) {
    Reach reach{1e300, -1e300};
    // Measures along the direction from the origin. The result is exact for straight edges; for
    // curves it is the span of five samples.
    for (const double part : {0., 0.25, 0.5, 0.75, 1.}) {
      const double at = BRepAdaptor_Curve(edge).Value(ParameterAt(edge, part)).XYZ() * along.XYZ();
      reach = {std::min(reach.from, at), std::max(reach.to, at)};
    }
    return reach;
  }

  // Where the solid has edges along a direction, but for those that run that way, and for its ends.
  std::vector<Reach> FindPlaces(const gp_Dir& along) const {
    std::vector<Reach> reaches, places;
    for (size_t i = 0; i < _Curves.size(); ++i)
      if (_Curves[i].kind != CurveKind::Line || !AreParallel(_Curves[i].frame.Direction(), along))
        reaches.push_back(ReachOf(_Graph.Links()[i].edge, along));
    std::sort(reaches.begin(), reaches.end(), [](const Reach& a, const Reach& b) { return a.from < b.from; });
    // Overlapping reaches grow into one place. If edges reach from 3 to 4, from 3.5 to 6 and from
    // 9 to 9.5, the places are 3 to 6 with two edges and 9 to 9.5 with one. Sorting by the start
    // is what lets a comparison with the last place suffice.
    for (const Reach& reach : reaches) {
      if (places.empty() || reach.from > places.back().to + LengthTolerance) places.push_back(reach);
      places.back().to = std::max(places.back().to, reach.to);
      ++places.back().nbEdges;
    }
    // A place without extent at either end is an end face of the solid, or a corner there. Nothing
    // lies beyond it, so a plane in the gap next to it would part off nothing but a plain end.
    const auto isFlat = [](const Reach& place) { return place.to - place.from < LengthTolerance; };
    if (!places.empty() && isFlat(places.front())) places.erase(places.begin());
    if (!places.empty() && isFlat(places.back())) places.pop_back();
    return places;
  }

  // --- Boxes --------------------------------------------------------------------------------------------------------

  struct Edge {
    std::array<Reach, 3> reaches;  // by axis
    std::array<bool, 3> counts;    // likewise: those that run square to a plane do not
  };
  struct Box {
    std::array<gp_Dir, 3> frame;
    std::array<Reach, 3> sides;
    std::vector<Edge> edges;
  };

  // Looks for the best plane over all three axes, adds the wall and does the same with both
  // halves. It ends when a box has few edges left or no plane gains anything.
  static void Halve(const Box& box, size_t fewEdges, std::vector<CutSurface>& walls) {
    constexpr double Wide = 0.02;  // gaps between ends of edges, as a part of all that they reach
    constexpr int OfCrossed = 3;   // edges
    if (box.edges.size() <= fewEdges) return;
    std::tuple<int, double, int, double> best;  // gain, gap, axis and place
    for (int axis = 0; axis < 3; ++axis) {
      std::vector<double> starts, ends, stops;
      for (const Edge& edge : box.edges)
        if (edge.counts[axis]) starts.push_back(edge.reaches[axis].from), ends.push_back(edge.reaches[axis].to);
      if (starts.empty()) continue;
      std::sort(starts.begin(), starts.end()), std::sort(ends.begin(), ends.end());
      // The best gap lies between two neighbouring stops, where a stop is a place at which some
      // edge begins or ends. Within a gap, the number of crossed edges stays the same, so its
      // middle stands for all of it.
      std::merge(starts.begin(), starts.end(), ends.begin(), ends.end(), std::back_inserter(stops));
      const double low = stops.front(), high = stops.back();
      const auto countBelow = [](const std::vector<double>& places, double at) {
        return static_cast<int>(std::upper_bound(places.begin(), places.end(), at) - places.begin());
      };
      const int all = static_cast<int>(starts.size()), atLow = countBelow(ends, low + LengthTolerance),
                atHigh = all - countBelow(starts, high - LengthTolerance);  // these stay there anyhow
      for (size_t i = 1; i < stops.size(); ++i) {
        const double gap = stops[i] - stops[i - 1], at = (stops[i] + stops[i - 1]) / 2;
        if (gap < Wide * (high - low)) continue;
        // Edges that end below the plane lie wholly before it; those that have begun but not ended
        // cross it. Of 20 edges let 9 lie below, 10 above and 1 across, with 4 at each end: the
        // gain is min(9 - 4, 10 - 4) - 3 * 1 = 2.
        const int before = countBelow(ends, at), begun = countBelow(starts, at);
        const int gain = std::min(before - atLow, all - begun - atHigh) - OfCrossed * (begun - before);
        best = std::max(best, std::tuple(gain, gap, axis, at));
      }
    }
    // The tuple starts out with zeros, so without a candidate the gain is zero as well. A positive
    // gain means that at least one edge lies wholly on each side; each half thus has fewer edges
    // than the box, which is why the recursion comes to an end.
    const auto [gain, gap, axis, at] = best;
    if (gain <= 0) return;
    walls.push_back(WallAcross(box, axis, at));
    for (const bool isUpper : {false, true}) {
      Box half{box.frame, box.sides, {}};
      (isUpper ? half.sides[axis].from : half.sides[axis].to) = at;
      for (Edge edge : box.edges) {
        Reach& reach = edge.reaches[axis];
        // An edge that crosses the plane goes into both halves, each time shortened to the part
        // within. Its reaches along the other two axes stay as they were.
        if (isUpper ? reach.to < at : reach.from > at) continue;
        (isUpper ? reach.from : reach.to) = isUpper ? std::max(reach.from, at) : std::min(reach.to, at);
        half.edges.push_back(edge);
      }
      Halve(half, fewEdges, walls);
    }
  }
  static CutSurface WallAcross(const Box& box, int axis, double at) {
    // Taken in this cyclic order, the axes make the plane's own parameters run along x and y. Its
    // origin has no part along either of them, so the sides of the box can serve directly as the
    // limits of the face.
    const int x = (axis + 1) % 3, y = (axis + 2) % 3;
    const gp_Pln plane(gp_Ax3(gp_Pnt(at * box.frame[axis].XYZ()), box.frame[axis], box.frame[x]));
    const TopoDS_Face wall =
        BRepBuilderAPI_MakeFace(plane, box.sides[x].from, box.sides[x].to, box.sides[y].from, box.sides[y].to);
    return {FormOf(wall), {}, 0, wall};
  }

  static bool IsWide(const std::vector<Reach>& places, size_t second) {
    // If the places reach from 0 to 100, a gap has to be wider than 2. Narrower ones would give
    // thin slices.
    constexpr double Least = 0.02;  // of what lies between the first and the last one
    return places[second].from - places[second - 1].to > Least * (places.back().to - places.front().from);
  }
  static CutSurface PlaneBetween(const Reach& first, const Reach& second, const gp_Dir& along) {
    return Plane(gp_Pnt((first.to + second.from) / 2 * along.XYZ()), along);
  }
  // Also where round ends leave no flat face that looks that way.
  void CutBetweenPlaces() {
    auto directions = FindMainDirections();
    // Two directions that are nearly square to each other give a third one square to both. The
    // number of flat ones is fixed beforehand, because the list grows within the loop and the
    // added ones are not to be paired again.
    for (size_t i = 0, nbFlat = directions.size(); i < nbFlat; ++i)
      for (size_t j = 0; j < i; ++j)
        if (std::abs(directions[i].first.Dot(directions[j].first)) < std::sin(VolumeOutline::Corner))
          AddDirection(directions[i].first.Crossed(directions[j].first), directions);
    for (const auto& [along, count] : directions) {
      const std::vector<Reach> places = FindPlaces(along);
      for (size_t i = 1; i < places.size(); ++i)
        if (IsWide(places, i)) Add(PlaneBetween(places[i - 1], places[i], along));
    }
  }

  // --- Slanted faces ----------------------------------------------------------------------------------------------

  using Directions = std::vector<std::pair<gp_Dir, int>>;  // and how many faces look there

  // Since opposite directions are parallel, the two ends of a block count as one direction with
  // two faces. FindHalves takes the most frequent ones first, and GoAcrossFromSlants asks for more
  // than one face.
  static void AddDirection(const gp_Dir& direction, Directions& directions) {
    const auto isSame = [&](const auto& known) { return AreParallel(known.first, direction); };
    const auto known = std::find_if(directions.begin(), directions.end(), isSame);
    if (known == directions.end())
      directions.emplace_back(direction, 1);
    else
      ++known->second;
  }
  // In which flat faces look that are no walls of openings.
  Directions FindMainDirections() const {
    Directions directions;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (IsFlat(face) && !_IsInner[face]) AddDirection(DirectionOf(face), directions);
    return directions;
  }

  // They end at edges from which the other faces could go on.
  void GoAcrossFromSlants() {
    const auto directions = FindMainDirections();
    // On a block with one bevelled edge, the borders of the bevel run along that edge. The two
    // directions of the block that are square to it have two faces each, so each border gets a
    // plane along both. The bevel's own direction has one face and is passed over.
    for (size_t i = 0; i < _Curves.size(); ++i) {
      const FaceGraph::Link& link = _Graph.Links()[i];
      if (link.second < 0 || link.crowded || _Curves[i].kind != CurveKind::Line) continue;
      if (!IsFlat(link.first) || !IsFlat(link.second) || _IsInner[link.first] || _IsInner[link.second] ||
          AreSquare(DirectionOf(link.first), DirectionOf(link.second)))
        continue;
      for (const auto& [direction, count] : directions)
        if (count > 1 && AreSquare(direction, _Curves[i].frame.Direction()))
          Add(Plane(_Curves[i].frame.Location(), direction));
    }
  }

  // The graph has to stay ahead of the two lists of marks, since members are set up in this order
  // and the lists take their length from it.
  const FaceGraph _Graph;
  const double _Size;
  std::vector<SurfaceForm> _Forms;  // by face
  std::vector<CurveForm> _Curves;   // by link
  std::vector<bool> _IsInner;       // by face
  std::vector<bool> _IsInRing;      // likewise
  std::vector<Found> _Found;
};

}  // namespace

CutSurface WallAlong(const TopoDS_Face& wall) {
  return {FormOf(wall), {}, 0, wall, true};
}

std::vector<CutSurface> FindCutSurfaces(const TopoDS_Shape& solid, CutSurfaces which) {
  return Search(solid).Find(which);
}

// The area of a free form takes long to find, but is known from one plan to the next.
bool IsSliver(const TopoDS_Face& face) {
  const double area = FormOf(face).kind == SurfaceKind::Free ? MeasureArea(face).amount : RoughAreaOf(face);
  double border = 0;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    border += MeasureLength(edge.Current()).amount;
  // For a long strip the area is about length times width and the border about twice the length,
  // so this asks whether the width is at most that of the shortest edge. Long thin faces are
  // caught even if their area is large.
  return 2 * area <= ShortestEdge * border;
}

std::optional<CutSurface> FindHalvingPlane(const TopoDS_Shape& solid) {
  return Search(solid).FindHalvingPlane();
}

std::vector<CutSurface> FindHalves(const TopoDS_Shape& solid, size_t few) {
  return Search(solid).FindHalves(few);
}

Bnd_Box KnownBoxOf(const TopoDS_Shape& solid) {
  constexpr size_t Most = 100;
  const WorkTask task = WorkTask("BoxOf") << solid;
  // The box is kept under the task's name and the solid, so that each new search need not measure
  // it again. The cast does not check the type: nothing but a box may be kept under this name.
  auto box = std::static_pointer_cast<Bnd_Box>(task.Kept());
  if (!box) task.Keep(box = std::make_shared<Bnd_Box>(BoxOf(solid)), Most);
  return *box;
}

std::vector<TopoDS_Face> FacesThrough(const Bnd_Box& box, const CutSurface& surface) {
  // A surface that brings its own face is used as it is and not extended to the box.
  if (!surface.part.IsNull()) return {surface.part};
  const double reach = 1.2 * std::sqrt(box.SquareExtent());
  const gp_Pnt middle((box.CornerMin().XYZ() + box.CornerMax().XYZ()) / 2), origin = surface.frame.Location();
  const gp_Vec along(surface.frame.Direction());
  // The way from the surface's origin to the level of the box's middle, measured along the axis or
  // normal. It brings faces close to the solid even if the origin lies far away, where a fixed
  // reach might miss it.
  const gp_Vec height = along * gp_Vec(origin, middle).Dot(along);
  if (surface.kind == SurfaceKind::Plane) {
    // Sets the origin to the point of the plane nearest to the middle of the box. With the plane
    // at height 2 and the middle at height 5, the middle goes down by 3.
    const gp_Pln plane(middle.Translated(-height), surface.frame.Direction());
    return {BRepBuilderAPI_MakeFace(plane, -reach, reach, -reach, reach).Face()};
  }
  if (!surface.outline.IsNull()) {
    // A depth of zero means right through: the outline starts one reach below the middle and is
    // swept over two. Otherwise it starts where it lies and goes as far as the depth says, but not
    // further than two reaches.
    const bool goesThrough = surface.depth == 0;
    gp_Trsf down;
    if (goesThrough) down.SetTranslation(height - reach * along);
    const TopoDS_Shape start = surface.outline.Moved(down);
    const gp_Vec length = (goesThrough ? 2 * reach : std::min(surface.depth, 2 * reach)) * along;
    std::vector<TopoDS_Face> walls;
    // Sweeping a wire gives one wall for each of its edges, without a floor or a lid.
    for (TopExp_Explorer wall(BRepPrimAPI_MakePrism(start, length).Shape(), TopAbs_FACE); wall.More(); wall.Next())
      walls.push_back(TopoDS::Face(wall.Current()));
    return walls;
  }
  // What comes this far is taken for a cylinder, so its radius has to be set. It is made as two
  // halves, neither of which closes on itself.
  gp_Ax3 frame = surface.frame;
  frame.SetLocation(origin.Translated(height));
  const gp_Cylinder cylinder(frame, surface.radius);
  return {BRepBuilderAPI_MakeFace(cylinder, 0, pi, -reach, reach).Face(),
          BRepBuilderAPI_MakeFace(cylinder, pi, 2 * pi, -reach, reach).Face()};
}

}  // namespace kernel
