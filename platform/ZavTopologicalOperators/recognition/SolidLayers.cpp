#include "SolidLayers.h"

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <array>
#include <bit>
#include <gp_Trsf.hxx>
#include <map>
#include <numeric>
#include <set>

#include "EditEffort.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SweepCells.h"
#include "VolumeMerge.h"
#include "VolumeOutline.h"

inline namespace kernel {

namespace {

using Ways = unsigned;  // directions, as bits by number

class LayerSearch {
 public:
  explicit LayerSearch(const TopoDS_Shape& solid) : _Graph(solid) {
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      _Forms.push_back(FormOf(_Graph.Face(face)));
      _IsRim.push_back(IsRim(face));
    }
    FindDirections();
    for (int face = 0; face < _Graph.NbFaces(); ++face) _Fits.push_back(FindFits(face));
    _StandsOut.resize(_Fits.size());
    for (int link = 0; link < static_cast<int>(_Graph.Links().size()); ++link) MarkWhatStandsOut(link);
  }

  // First the way that most of the solid leads; none when it has no flat faces. Layers also have to lead along the
  // rounds of its borders, columns between skins end beside them.
  std::vector<gp_Dir> FindWays(bool alsoAlongRounds) const {
    std::vector<int> misfits = FindMisfits([](int) { return true; });
    for (int face = 0; face < _Graph.NbFaces() && alsoAlongRounds; ++face)
      if (_IsRim[face] && _Forms[face].kind == SurfaceKind::Cylinder) AddMisfits(face, misfits);
    std::vector<size_t> order(misfits.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t way) { return misfits[way]; });
    std::vector<gp_Dir> ways;
    for (const size_t way : order) ways.push_back(_Directions[way]);
    return ways;
  }

  // Beside which less leads another way than most of its side: as between the plates of a bracket. What stands on the
  // wall of a sweep does not count, as it would print there: it needs a box of its own.
  std::optional<CutSurface> FindPartingPlane() const {
    constexpr int Least = 3;  // faces; fewer are cut out in boxes
    std::optional<CutSurface> best;
    int most = LeastMisfit([](int) { return true; }) - Least + 1;
    for (size_t i = 0; i < _Directions.size(); ++i) {
      const gp_Dir& direction = _Directions[i];
      std::vector<Reach> reaches;
      for (int face = 0; face < _Graph.NbFaces(); ++face) reaches.push_back(ReachAlong(face, direction));
      for (int face = 0; face < _Graph.NbFaces(); ++face) {
        if (!IsFlat(face) || !DirectionOf(face).IsParallel(direction, SmoothAngle) || !IsBesideInnerCorner(face))
          continue;
        const double at = Along(_Forms[face].frame.Location(), direction);
        const std::vector<int> below = FindMisfits([&](int other) { return reaches[other].from < at - ShortestEdge; }),
                               above = FindMisfits([&](int other) { return reaches[other].to > at + ShortestEdge; });
        const bool looksUp = OutwardNormal(_Graph.Face(face), InnerParameter(_Graph.Face(face))).Dot(direction) > 0;
        const std::vector<int>&under = looksUp ? below : above, &standing = looksUp ? above : below;
        const int ofUnder = *std::min_element(under.begin(), under.end());
        if (under[i] > ofUnder) continue;
        const int misfit = ofUnder + *std::min_element(standing.begin(), standing.end());
        if (misfit >= most) continue;
        most = misfit;
        best = {{SurfaceKind::Plane, gp_Ax3(_Forms[face].frame.Location(), direction), 0, 0, 0}};
      }
    }
    return best;
  }

  struct Box {
    gp_Dir along, across, up;
    std::array<double, 4> sides;  // least and most across, and upwards

    bool Contains(const gp_Pnt& point) const {
      const double x = point.XYZ() * across.XYZ(), y = point.XYZ() * up.XYZ(), gap = LengthTolerance;
      return sides[0] - gap < x && x < sides[1] + gap && sides[2] - gap < y && y < sides[3] + gap;
    }
    bool ContainsAll(const TopoDS_Shape& piece) const {
      const std::vector<TopoDS_Face> faces = FacesIn(piece);
      return std::all_of(faces.begin(), faces.end(),
                         [&](const TopoDS_Face& face) { return Contains(PointAt(face, InnerParameter(face))); });
    }
    CutSurface AsColumn() const {
      BRepBuilderAPI_MakePolygon outline;
      for (const auto& [x, y] : {std::pair(0, 2), std::pair(1, 2), std::pair(1, 3), std::pair(0, 3)})
        outline.Add(gp_Pnt(sides[x] * across.XYZ() + sides[y] * up.XYZ()));
      outline.Close();
      return {{SurfaceKind::Free, gp_Ax3(gp_Pnt(), along), 0, 0, 0}, outline.Wire()};
    }
  };
  // Around features that lead another way.
  std::vector<Box> FindBoxes(const gp_Dir& up) const {
    const Ways own = BitOf(up);
    Clusters features(_Fits.size());
    for (int i = 0; i < static_cast<int>(_Graph.Links().size()); ++i) {
      const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[i];
      if (second < 0) continue;
      const bool areMisfits = ((_Fits[first] | _Fits[second]) & own) == 0 && (_Fits[first] & _Fits[second]) != 0;
      const bool isOfOne = ((_StandsOut[first] & own) != 0 || (_StandsOut[second] & own) != 0) &&
                           KindOfEdge(_Graph, i) == EdgeKind::Convex;
      if (areMisfits || isOfOne) features.Join(first, second);
    }
    std::map<int, Ways> fits;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if ((_Fits[face] & own) == 0 &&
          (!_IsRim[face] || ((_StandsOut[face] & own) != 0 && !FindFoot(features, features.Of(face), own).empty())))
        fits.emplace(features.Of(face), ~0U).first->second &= _Fits[face];
    std::vector<Box> boxes;
    for (const auto& [feature, ways] : fits) {
      if (ways == 0) continue;
      const gp_Dir along = _Directions[std::countr_zero(ways)];
      if (!along.IsNormal(up, SmoothAngle)) continue;
      Box box{along, up.Crossed(along), up, {1e300, -1e300, 1e300, -1e300}};
      const std::vector<TopoDS_Edge> foot = FindFoot(features, feature, own);
      for (const TopoDS_Edge& edge : foot) Widen(box, ReachOf(edge, box));
      for (int face = 0; face < _Graph.NbFaces() && foot.empty(); ++face)
        if (features.Of(face) == feature) Widen(box, ReachOf(_Graph.Face(face), box));
      boxes.push_back(box);
    }
    JoinOverlapping(boxes);
    for (Box& box : boxes) KeepRoom(box);
    JoinOverlapping(boxes);
    return boxes;
  }

  // From bottom to top: then what lies beside them shares nothing but walls with them.
  static std::vector<Box> AsSlabs(std::vector<Box> boxes, const TopoDS_Shape& solid) {
    for (Box& box : boxes) {
      const Sides reach = ReachOf(solid, box);
      box.sides[2] = reach[2] - 1, box.sides[3] = reach[3] + 1;
    }
    JoinOverlapping(boxes);
    return boxes;
  }

  // Below flat faces that look up or down, as far as walls stand on them. Where a floor ends in points between walls
  // that touch, as around a bore that is as wide as the hexagon above it, or in free forms, as letters do, its whole
  // plane cuts instead.
  std::vector<CutSurface> FindColumns(const gp_Dir& up) const {
    std::vector<CutSurface> columns, planes;
    const std::vector<bool> isDone = AddBelowSlopes(up, columns);
    std::vector<int> floors;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (!isDone[face] && IsFlat(face) && DirectionOf(face).IsParallel(up, SmoothAngle)) floors.push_back(face);
    for (const int floor : floors)
      if (HasPoint(floor) || HasFreeWall(floor)) planes.push_back({_Forms[floor]});
    for (const int floor : floors) {
      if (std::ranges::any_of(planes, [&](const auto& plane) { return SameSurface(plane, _Forms[floor]); })) continue;
      const gp_Vec out = OutwardNormal(_Graph.Face(floor), InnerParameter(_Graph.Face(floor)));
      for (TopExp_Explorer wire(_Graph.Face(floor), TopAbs_WIRE); wire.More(); wire.Next())
        if (HasStandingWall(wire.Current())) {
          const gp_Ax3 down(_Forms[floor].frame.Location(), -out);
          columns.push_back({{SurfaceKind::Free, down, 0, 0, 0},
                             TopoDS::Wire(wire.Current()),
                             DepthBelow(wire.Current(), down.Direction())});
        }
    }
    columns.insert(columns.end(), planes.begin(), planes.end());
    return columns;
  }

 private:
  bool IsFlat(int face) const { return _Forms[face].kind == SurfaceKind::Plane; }
  const gp_Dir& DirectionOf(int face) const { return _Forms[face].frame.Direction(); }
  Ways BitOf(const gp_Dir& direction) const {
    for (size_t i = 0; i < _Directions.size(); ++i)
      if (direction.IsParallel(_Directions[i], SmoothAngle)) return 1U << i;
    return 0;
  }

  // The tip of a drill and the slanted floor of a pocket have no plane: what their walls stand on goes on, edge by
  // edge. Tells which faces these floors have.
  std::vector<bool> AddBelowSlopes(const gp_Dir& up, std::vector<CutSurface>& columns) const {
    const auto& links = _Graph.Links();
    Bnd_Box all;
    std::vector<bool> isUpright, isFloor(_Graph.NbFaces()), isOpen(_Graph.NbFaces());
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      all.Add(BoxOf(_Graph.Face(face)));
      isUpright.push_back(IsUpright(_Graph.Face(face), up));
      const std::vector<int>& around = _Graph.LinksOf(face);
      const auto isWall = [&](int link) {
        const int other = _Graph.Across(link, face);
        return other < 0 || IsUpright(_Graph.Face(other), up);
      };
      const bool isLevel = IsFlat(face) && DirectionOf(face).IsParallel(up, SmoothAngle);
      isFloor[face] = !isUpright[face] && !(isLevel && std::any_of(around.begin(), around.end(), isWall));
    }
    Clusters floors(isFloor.size());
    for (const FaceGraph::Link& link : links)
      if (link.second >= 0 && isFloor[link.first] && isFloor[link.second]) floors.Join(link.first, link.second);
    std::vector<std::pair<int, int>> borders;  // links, each with its floor
    for (int i = 0; i < static_cast<int>(links.size()); ++i) {
      const auto& [edge, first, second, start, end, crowded] = links[i];
      if (second < 0 || isFloor[first] == isFloor[second]) continue;
      const int floor = isFloor[first] ? first : second;
      borders.emplace_back(i, floor);
      if (crowded || !isUpright[first + second - floor] || KindOfEdge(_Graph, i) != EdgeKind::Concave)
        isOpen[floors.Of(floor)] = true;
    }
    for (int face = 0; face < _Graph.NbFaces(); ++face) isFloor[face] = isFloor[face] && !isOpen[floors.Of(face)];
    for (const auto& [link, floor] : borders) {
      if (!isFloor[floor]) continue;
      const TopoDS_Edge& edge = links[link].edge;
      const gp_Dir down = OutwardNormal(_Graph.Face(floor), MiddlePoint(edge)).Dot(up) > 0 ? up.Reversed() : up;
      const double depth = std::min(DepthBelow(edge, down), std::sqrt(all.SquareExtent()));
      const TopoDS_Face side = TopoDS::Face(BRepPrimAPI_MakePrism(edge, depth * gp_Vec(down)).Shape());
      columns.push_back({FormOf(side), {}, 0, side});
    }
    return isFloor;
  }

  // A bevel or round along the border of what leads the right way: what lies beside it falls off on nearly all sides.
  bool IsRim(int face) const {
    constexpr double MostConcave = 0.25;
    double all = 0, concave = 0;
    for (const int link : _Graph.LinksOf(face)) {
      const double length = MeasureLength(_Graph.Links()[link].edge).amount;
      all += length;
      if (_Graph.Links()[link].second >= 0 && KindOfEdge(_Graph, link) == EdgeKind::Concave) concave += length;
    }
    return concave <= MostConcave * all && !IsOfHole(face);
  }
  bool IsOfHole(int face) const {  // turns further than the round of an inner corner
    constexpr double Most = 2;
    if (_Forms[face].kind != SurfaceKind::Cylinder && _Forms[face].kind != SurfaceKind::Cone) return false;
    double from, to, low, high;
    BRepTools::UVBounds(_Graph.Face(face), from, to, low, high);
    const SurfacePoint at = EvaluateFace(_Graph.Face(face), InnerParameter(_Graph.Face(face)));
    return to - from > Most && std::max(at.curvature[0], at.curvature[1]) > Precision::Confusion();
  }

  // How many among some faces do not fit each direction.
  template <class IsIn>
  std::vector<int> FindMisfits(const IsIn& isIn) const {
    std::vector<int> misfits(_Directions.size());
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (!_IsRim[face] && isIn(face)) AddMisfits(face, misfits);
    return misfits;
  }
  void AddMisfits(int face, std::vector<int>& misfits) const {
    for (size_t i = 0; i < misfits.size(); ++i) misfits[i] += (_Fits[face] >> i & 1) == 0;
  }
  template <class IsIn>
  int LeastMisfit(const IsIn& isIn) const {
    const std::vector<int> misfits = FindMisfits(isIn);
    return misfits.empty() ? 0 : *std::min_element(misfits.begin(), misfits.end());
  }
  struct Reach {
    double from = 1e300, to = -1e300;
  };
  Reach ReachAlong(int face, const gp_Dir& direction) const {
    Reach reach;
    for (const int link : _Graph.LinksOf(face))
      for (const double part : {0., 0.25, 0.5, 0.75}) {
        const double at = Along(PointAt(_Graph.Links()[link].edge, part), direction);
        reach = {std::min(reach.from, at), std::max(reach.to, at)};
      }
    return reach;
  }
  bool IsBesideInnerCorner(int face) const {
    const std::vector<int>& links = _Graph.LinksOf(face);
    return std::any_of(links.begin(), links.end(), [&](int link) {
      return _Graph.Links()[link].second >= 0 && KindOfEdge(_Graph, link) == EdgeKind::Concave;
    });
  }

  // Also those of holes, as across walls that lean.
  void FindDirections() {
    constexpr size_t Most = 8;
    std::vector<std::pair<double, gp_Dir>> areas;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (!IsFlat(face) && !IsOfHole(face)) continue;
      const double area = RoughAreaOf(_Graph.Face(face));
      const auto known = std::find_if(areas.begin(), areas.end(), [&](const auto& each) {
        return each.second.IsParallel(DirectionOf(face), SmoothAngle);
      });
      if (known == areas.end())
        areas.emplace_back(area, DirectionOf(face));
      else
        known->first += area;
    }
    std::stable_sort(areas.begin(), areas.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
    for (size_t i = 0; i < areas.size() && i < Most; ++i) _Directions.push_back(areas[i].second);
  }

  // Those in which a face stands upright, lies flat or is round; all where none is: no box would help it.
  Ways FindFits(int face) const {
    if (IsFlat(face)) {
      Ways fits = 0;
      for (size_t i = 0; i < _Directions.size(); ++i)
        if (DirectionOf(face).IsParallel(_Directions[i], SmoothAngle) ||
            DirectionOf(face).IsNormal(_Directions[i], VolumeOutline::Corner))
          fits |= 1U << i;
      return fits;
    }
    const Ways axis = _Forms[face].kind == SurfaceKind::Free ? 0 : BitOf(DirectionOf(face));
    return axis == 0 ? ~0U : axis;
  }

  // What stands out of the middle of a wall would print on it, if both were swept along the wall.
  void MarkWhatStandsOut(int link) {
    const FaceGraph::Link& ends = _Graph.Links()[link];
    if (ends.second < 0 || ends.crowded || KindOfEdge(_Graph, link) != EdgeKind::Concave) return;
    for (const auto& [flat, wall] : {std::pair(ends.first, ends.second), std::pair(ends.second, ends.first)})
      if (IsFlat(flat) && IsUpright(_Graph.Face(wall), DirectionOf(flat)) && GoesOnPast(link, wall))
        _StandsOut[flat] = BitOf(DirectionOf(flat)), _Fits[flat] &= ~_StandsOut[flat];
  }
  // Whether one of its corners is such; `isSuch` takes the directions of both edges there, around the face.
  template <class IsSuch>
  bool HasCorner(int face, int link, const IsSuch& isSuch) const {
    const TopoDS_Edge edge = _Graph.EdgeOn(link, face);
    for (const int other : _Graph.LinksOf(face)) {
      if (other == link) continue;
      const TopoDS_Edge next = _Graph.EdgeOn(other, face);
      for (const auto& [from, to] : {std::pair(edge, next), std::pair(next, edge)}) {
        const TopoDS_Vertex corner = TopExp::LastVertex(from, true);
        if (!corner.IsNull() && corner.IsSame(TopExp::FirstVertex(to, true)) &&
            isSuch(BRep_Tool::Pnt(corner), DirectionAt(from, 0.999), DirectionAt(to, 0.001)))
          return true;
      }
    }
    return false;
  }
  bool GoesOnPast(int link, int face) const {  // on either side of an edge at its border
    return HasCorner(face, link, [&](const gp_Pnt& corner, const gp_Vec& from, const gp_Vec& to) {
      return from.Crossed(to).Dot(OutwardNormal(_Graph.Face(face), corner)) < -std::sin(VolumeOutline::Corner);
    });
  }
  bool HasPoint(int face) const {
    const std::vector<int>& links = _Graph.LinksOf(face);
    return std::any_of(links.begin(), links.end(), [&](int link) {
      return HasCorner(face, link, [](const gp_Pnt&, const gp_Vec& from, const gp_Vec& to) {
        return from.Dot(to) < -std::cos(VolumeOutline::Corner);
      });
    });
  }
  // As letters have: it would take the kernel long to tell how a column goes on from there.
  bool HasFreeWall(int floor) const {
    const std::vector<int>& links = _Graph.LinksOf(floor);
    return std::any_of(links.begin(), links.end(), [&](int link) {
      const int wall = _Graph.Across(link, floor);
      return wall >= 0 && _Forms[wall].kind == SurfaceKind::Free;
    });
  }
  static gp_Vec DirectionAt(const TopoDS_Edge& edge, double fraction) {
    return TangentAt(edge, ParameterAt(edge, edge.Orientation() == TopAbs_REVERSED ? 1 - fraction : fraction));
  }

  bool HasStandingWall(const TopoDS_Shape& border) const {
    for (TopExp_Explorer edge(border, TopAbs_EDGE); edge.More(); edge.Next())
      if (const int link = _Graph.FindLink(edge.Current()); link >= 0 && _Graph.Links()[link].second >= 0)
        if (const EdgeKind kind = KindOfEdge(_Graph, link); kind == EdgeKind::Concave || kind == EdgeKind::Mixed)
          return true;
    return false;
  }

  // How far the material goes on below an outline, and half way to where there is some again. Only flat faces tell.
  double DepthBelow(const TopoDS_Shape& outline, const gp_Dir& down) const {
    constexpr double Endless = std::numeric_limits<double>::infinity();
    constexpr size_t Most = 24;  // edges that are looked at
    const std::vector<TopoDS_Shape> edges = CellListOf(outline, TopAbs_EDGE);
    double depth = 0;
    for (size_t i = 0; i < edges.size(); i += 1 + edges.size() / Most)
      for (const double part : {0.1, 0.5, 0.9}) {
        const gp_Pnt from = PointAt(TopoDS::Edge(edges[i]), part);
        double end = Endless, next = Endless;
        for (int face = 0; face < _Graph.NbFaces(); ++face) {
          if (!IsFlat(face) || !DirectionOf(face).IsParallel(down, SmoothAngle)) continue;
          const double below = gp_Vec(from, _Forms[face].frame.Location()).Dot(down);
          double& nearest = OutwardNormal(_Graph.Face(face), from).Dot(down) > 0 ? end : next;
          if (below > LengthTolerance && below < nearest &&
              LocateInFace(_Graph.Face(face), from.Translated(below * gp_Vec(down))) <= 0)
            nearest = below;
        }
        if (end == Endless) return Endless;
        depth = std::max(depth, next > end && next < Endless ? (end + next) / 2 : end + 1);
      }
    return depth;
  }

  // Where a feature stands in the middle of a wall. Whatever it does further out needs no room there.
  std::vector<TopoDS_Edge> FindFoot(Clusters& features, int feature, Ways own) const {
    std::vector<TopoDS_Edge> foot;
    std::set<int> walls;
    bool standsOut = false;
    for (int i = 0; i < static_cast<int>(_Graph.Links().size()); ++i) {
      const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[i];
      if (second < 0 || (features.Of(first) == feature) == (features.Of(second) == feature)) continue;
      const int face = features.Of(first) == feature ? first : second;
      if (KindOfEdge(_Graph, i) != EdgeKind::Concave) continue;
      foot.push_back(edge), walls.insert(first + second - face);
      standsOut = standsOut || (_StandsOut[face] & own) != 0;
    }
    return standsOut && walls.size() == 1 && IsFlat(*walls.begin()) ? foot : std::vector<TopoDS_Edge>();
  }

  using Sides = std::array<double, 4>;
  static Sides ReachOf(const TopoDS_Shape& shape, const Box& of) {
    gp_Trsf turn;
    turn.SetTransformation(gp_Ax3(gp_Pnt(), of.along, of.across));
    const Bnd_Box box = BoxOf(shape.Moved(turn));
    return {box.CornerMin().X(), box.CornerMax().X(), box.CornerMin().Y(), box.CornerMax().Y()};
  }
  static void Widen(Box& box, const Sides& by) {
    for (const int i : {0, 2})
      box.sides[i] = std::min(box.sides[i], by[i]), box.sides[i + 1] = std::max(box.sides[i + 1], by[i + 1]);
  }
  static void JoinOverlapping(std::vector<Box>& boxes) {
    const auto overlap = [](const Box& a, const Box& b) {
      return a.along.IsParallel(b.along, SmoothAngle) && a.sides[0] < b.sides[1] && b.sides[0] < a.sides[1] &&
             a.sides[2] < b.sides[3] && b.sides[2] < a.sides[3];
    };
    for (size_t i = 0; i < boxes.size(); ++i)
      for (size_t j = i + 1; j < boxes.size(); ++j)
        if (overlap(boxes[i], boxes[j])) {
          Widen(boxes[i], boxes[j].sides);
          boxes.erase(boxes.begin() + static_cast<std::ptrdiff_t>(j));
          i = static_cast<size_t>(-1);
          break;
        }
  }

  // Half way to what lies beside it; all the way, and out, where that is a flat end of the solid. Beside a round one
  // the skin would run on from the ends of the box into its sides, as around holes across a shaft.
  void KeepRoom(Box& box) const {
    constexpr double Least = 10 * ShortestEdge;
    std::vector<double> stops[2];  // across and upwards
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      const Sides reach = ReachOf(_Graph.Face(face), box);
      for (int i = 0; i < 4; ++i) stops[i / 2].push_back(reach[i]);
    }
    for (int i = 0; i < 4; ++i) {
      const double out = i % 2 == 0 ? -1 : 1, side = box.sides[i];
      double room = std::numeric_limits<double>::infinity(), end = 0;
      for (const double stop : stops[i / 2]) {
        const double distance = out * (stop - side);
        if (distance > Least) room = std::min(room, distance);
        end = std::max(end, distance);
      }
      const bool goesOut =
          room >= end - Least && (end < Least || HasFlat(i < 2 ? box.across : box.up, side + out * end));
      box.sides[i] += out * (goesOut ? end + 1 : room / 2);
    }
  }
  bool HasFlat(const gp_Dir& direction, double at) const {
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (IsFlat(face) && DirectionOf(face).IsParallel(direction, SmoothAngle) &&
          std::abs(Along(_Forms[face].frame.Location(), direction) - at) < ShortestEdge)
        return true;
    return false;
  }

  const FaceGraph _Graph;
  std::vector<SurfaceForm> _Forms;  // by face
  std::vector<gp_Dir> _Directions;
  std::vector<bool> _IsRim;      // by face
  std::vector<Ways> _Fits;       // likewise
  std::vector<Ways> _StandsOut;  // likewise: those that it does not fit for that
};

}  // namespace

// Appends the walls between the parts of a piece.
static std::vector<TopoDS_Shape> Cut(const TopoDS_Shape& piece, const std::vector<CutSurface>& surfaces,
                                     std::vector<CutSurface>& walls) {
  const CutSolid cut = CutApart(piece, surfaces);
  for (const TopoDS_Face& wall : cut.walls) walls.push_back(WallAlong(wall));
  return cut.pieces;
}

// A piece that the kernel cannot cut stays as it is: where choices are compared, that shows.
static std::vector<TopoDS_Shape> CutIfPossible(const TopoDS_Shape& piece, const std::vector<CutSurface>& surfaces,
                                               std::vector<CutSurface>& walls) {
  try {
    return Guarded("the piece cannot be cut", {piece}, [&] { return Cut(piece, surfaces, walls); });
  } catch (const KernelFailure&) {
    EditEffort::RefuseWhenSpent();
    return {piece};
  }
}

// Each box along its own way, all else upwards. Stops where the pieces leave more than `most` that cannot be swept.
static bool CutAlong(const TopoDS_Shape& solid, const gp_Dir& up, const std::vector<LayerSearch::Box>& boxes,
                     Floors floors, ColumnWalls which, std::vector<CutSurface>& walls,
                     std::optional<double> most = {}) {
  std::vector<CutSurface> around;
  for (const LayerSearch::Box& box : boxes) around.push_back(box.AsColumn());
  double unswept = 0;
  for (const TopoDS_Shape& piece : boxes.empty() ? std::vector{solid} : Cut(solid, around, walls)) {
    const auto own = std::find_if(boxes.begin(), boxes.end(), [&](const auto& box) { return box.ContainsAll(piece); });
    const gp_Dir& along = own == boxes.end() ? up : own->along;
    const std::vector<CutSurface> columns = floors == Floors::Flat
                                                ? LayerSearch(piece).FindColumns(along)
                                                : FindColumns(piece, along, !piece.IsSame(solid), which);
    if (walls.empty()) {
      walls = columns;  // nothing else cuts: where these end does not matter
      continue;
    }
    if (!most) {
      if (!columns.empty()) Cut(piece, columns, walls);
      continue;
    }
    const std::vector<TopoDS_Shape> cells = columns.empty() ? std::vector{piece} : CutIfPossible(piece, columns, walls);
    unswept += VolumeMerge(SweepCells(cells)).SizeOfUnswept();
    if (unswept >= *most) return false;
  }
  return true;
}

static void CutIntoLayers(const TopoDS_Shape& solid, Floors floors, ColumnWalls which, std::vector<CutSurface>& walls) {
  const LayerSearch whole(solid);
  const std::vector<gp_Dir> ways = whole.FindWays(true);
  if (ways.empty()) return;
  if (const std::optional<CutSurface> plane = whole.FindPartingPlane()) {
    const std::vector<TopoDS_Shape> parts = Cut(solid, {*plane}, walls);
    if (parts.size() > 1) {
      for (const TopoDS_Shape& part : parts) CutIntoLayers(part, floors, which, walls);
      return;
    }
  }
  CutAlong(solid, ways[0], whole.FindBoxes(ways[0]), floors, which, walls);
}

namespace {

// Which directions, boxes and planes do best is told by trying them: by what they leave that cannot be swept.
class BestLayers {
 public:
  explicit BestLayers(const TopoDS_Shape& solid) : _Little(1e-4 * MeasureVolume(solid).amount) {}

  struct Choice {
    std::vector<CutSurface> walls;
    double unswept;  // volume
  };
  // With a share of the effort that is left: the rest is for cutting with what is found.
  Choice FindWithin(double share, const TopoDS_Shape& solid, int mostPlanes = 3) const {
    constexpr double Most = 10;
    constexpr size_t MostWays = 3;
    const EditEffort effort(share * EditEffort::Left(Most));
    const LayerSearch whole(solid);
    Choice best{{}, MeasureVolume(solid).amount};
    if (mostPlanes > 0) TryPlane(solid, whole, mostPlanes, best);
    const std::vector<gp_Dir> ways = whole.FindWays(true);
    for (size_t i = 0; i < std::min(ways.size(), MostWays); ++i) {
      const std::vector<LayerSearch::Box> boxes = whole.FindBoxes(ways[i]);
      TryAlong(solid, ways[i], boxes, best);
      if (boxes.empty()) continue;
      TryAlong(solid, ways[i], LayerSearch::AsSlabs(boxes, solid), best);
      TryAlong(solid, ways[i], {}, best);
    }
    return best;
  }

 private:
  template <class CutIt>
  void Try(const TopoDS_Shape& solid, const CutIt& cut, Choice& best) const {
    if (best.unswept <= _Little) return;
    try {
      Guarded("the solid cannot be cut so often", {solid}, [&] {
        std::vector<CutSurface> walls;
        if (!cut(walls)) return;
        const double unswept = VolumeMerge(SweepCells(solid, walls)).SizeOfUnswept();
        if (unswept < best.unswept - _Little) best = {walls, unswept};
      });
    } catch (const KernelFailure&) {  // others may do
    }
  }
  void TryAlong(const TopoDS_Shape& solid, const gp_Dir& up, const std::vector<LayerSearch::Box>& boxes,
                Choice& best) const {
    const auto cut = [&](auto& walls) {
      return CutAlong(solid, up, boxes, Floors::AllSkins, ColumnWalls::All, walls, best.unswept);
    };
    Try(solid, cut, best);
  }
  void TryPlane(const TopoDS_Shape& solid, const LayerSearch& whole, int mostPlanes, Choice& best) const {
    constexpr double Half = 0.5;
    const std::optional<CutSurface> plane = whole.FindPartingPlane();
    if (!plane) return;
    const auto cut = [&](auto& walls) {
      for (const TopoDS_Shape& part : Cut(solid, {*plane}, walls))
        if (const Choice own = FindWithin(Half, part, mostPlanes - 1); !own.walls.empty()) Cut(part, own.walls, walls);
      return true;
    };
    Try(solid, cut, best);
  }

  const double _Little;
};

}  // namespace

std::vector<CutSurface> FindSkinColumns(const TopoDS_Shape& solid, ColumnWalls which) {
  const std::vector<gp_Dir> ways = LayerSearch(solid).FindWays(false);
  return ways.empty() ? std::vector<CutSurface>() : FindColumns(solid, ways[0], false, which);
}

std::vector<CutSurface> FindLayers(const TopoDS_Shape& solid, Floors floors, ColumnWalls which) {
  std::vector<CutSurface> walls;
  CutIntoLayers(solid, floors, which, walls);
  return walls;
}

std::vector<CutSurface> FindBestLayers(const TopoDS_Shape& solid) {
  constexpr double Share = 0.7;
  return BestLayers(solid).FindWithin(Share, solid).walls;
}

}  // namespace kernel
