/*
 * Runs a change on a solid whose moved flat faces would get only part of the way past holes that
 * open in the rounds or bevels beside them. Such holes are first plugged a little below their
 * mouths, and the pockets left above the plugs are removed, so that the change finds no hole
 * there. Afterwards the holes are cut again from the bottom of the plugs up to the faces they
 * opened in, and the walls are joined. The history gathered in one result leads from the old faces
 * to their images at each step.
 */
#include "FilledMouthsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopoDS.hxx>
#include <iostream>
#include <BRepTools.hxx>
#include <algorithm>
#include <functional>
#include <set>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "PinchedFacesKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SurfaceFormKernel.h"
#include "WaysTaken.h"

inline namespace kernel {

namespace {

constexpr double Parallel = 1e-6;  // radians, of walls in files

// Where a hole opens that keeps its section from there to some way down. Heights count along it, out of the material.
struct Mouth {
  // Its origin is a corner of the mouth, so it lies on a wall and not in the middle of the hole.
  gp_Ax3 frame;
  TopoDS_Face section;  // at height 0
  double low = 0, high = 0;
  double room = 0;  // below its lowest point, until the hole changes
  std::set<int> walls;
  std::vector<TopoDS_Edge> border;
  std::vector<TopoDS_Face> around;  // what it opens in

  // Both ends are heights in the frame. The section lies at height 0, so it is lifted to `from`
  // first.
  TopoDS_Shape Column(double from, double to) const {
    gp_Trsf lift;
    lift.SetTranslation(gp_Vec(frame.Direction()) * from);
    return BRepPrimAPI_MakePrism(section.Moved(lift), gp_Vec(frame.Direction()) * (to - from)).Shape();
  }
  // Fills a piece of the hole and leaves a pocket with a flat floor.
  double Start() const { return low - room * 2 / 3; }
  // With the lowest point of the mouth at -1 and a room of 6, the plug reaches from -5 to -3: a
  // third of the room stays open below it and a third above, clear of both ends.
  double Floor() const { return low - room / 3; }
  TopoDS_Shape Plug() const { return Column(Start(), Floor()); }
};

// It starts inside out, so the first value sets both ends.
struct Range {
  double low = RealLast(), high = RealFirst();
  void Add(double value) { low = std::min(low, value), high = std::max(high, value); }
};

}  // namespace

// Measured at 33 places on each edge, so the top of a curve between two of them may be missed by a
// little. `up` has to have length 1 for heights to be lengths.
static Range HeightsOf(const std::vector<TopoDS_Edge>& edges, const gp_Pnt& from, const gp_Vec& up) {
  constexpr int Pieces = 32;
  Range heights;
  for (const TopoDS_Edge& edge : edges) {
    const BRepAdaptor_Curve curve(edge);
    for (int i = 0; i <= Pieces; i++)
      heights.Add(gp_Vec(from, curve.Value(ParameterAt(edge, double(i) / Pieces))).Dot(up));
  }
  return heights;
}

// Along the walls of a hole, from an edge of its mouth.
static std::optional<gp_Dir> AxisAt(const FaceGraph& graph, int mouth, int wall) {
  // A cylinder tells its axis by itself. Other walls need a straight edge that leaves a corner of
  // the mouth; the sign of either direction is arbitrary, and MouthAt turns it if need be.
  if (const SurfaceForm form = FormOf(graph.Face(wall)); form.kind == SurfaceKind::Cylinder)
    return form.frame.Direction();
  const FaceGraph::Link& border = graph.Links()[mouth];
  for (const int link : graph.LinksOf(wall)) {
    const FaceGraph::Link& next = graph.Links()[link];
    const bool meet =
        next.start == border.start || next.start == border.end || next.end == border.start || next.end == border.end;
    if (link == mouth || !meet) continue;
    if (const CurveForm form = FormOf(next.edge); form.kind == CurveKind::Line) return form.frame.Direction();
  }
  return {};
}

// Across a hole, between two heights: what its walls leave of a block there.
static TopoDS_Face SectionOf(const TopoDS_Shape& solid, const Mouth& mouth) {
  const gp_Vec up(mouth.frame.Direction());
  gp_Trsf upright;
  // From space into the frame of the mouth, where heights are Z. The box is built there and moved
  // back by the inverse.
  upright.SetTransformation(mouth.frame);
  Bnd_Box box;
  for (const TopoDS_Edge& edge : mouth.border) box.Add(BoxOf(edge.Moved(upright)));
  constexpr double Beside = 0.1;
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  // Wider than the mouth on all sides, so that the walls of the hole and not the sides of the
  // block bound the section.
  const gp_Pnt corner(low.X() - Beside, low.Y() - Beside, mouth.Start());
  const gp_Pnt opposite(high.X() + Beside, high.Y() + Beside, mouth.Floor());
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(corner, opposite).Solid().Moved(upright.Inverted());
  const gp_Pnt onFloor = mouth.frame.Location().Translated(up * mouth.Floor());
  // The block without the solid may leave pieces beside the hole as well. The right one has the
  // point below the frame's origin on its border, because that origin lies on a wall.
  for (const TopoDS_Face& face : FacesIn(Boolean(BooleanKind::Difference, block, solid).shape))
    if (IsFlat(face) && PlaneNear(face).Distance(onFloor) < LengthTolerance && LocateInFace(face, onFloor) == 0) {
      // Back to height 0, where Column expects it.
      gp_Trsf down;
      down.SetTranslation(up * -mouth.Floor());
      return TopoDS::Face(face.Moved(down));
    }
  throw KernelFailure("The hole has no section.");
}

// Nothing where an edge of a round leads into no hole, or into one that is open at its side.
static std::optional<Mouth> MouthAt(const TopoDS_Shape& solid, const FaceGraph& graph, int link, int wall,
                                    const std::set<int>& moving) {
  const std::optional<gp_Dir> axis = AxisAt(graph, link, wall);
  if (!axis || !IsUpright(graph.Face(wall), *axis, Parallel)) return {};
  std::set<int> walls{wall};
  std::vector<int> border;
  // Spreads from wall to wall over faces that run along the axis. Edges towards other faces are
  // collected as borders, at the mouth and at the inner end alike.
  for (std::vector<int> open{wall}; !open.empty();) {
    const int face = open.back();
    open.pop_back();
    for (const int next : graph.LinksOf(face)) {
      const int beside = graph.Across(next, face);
      // A free border, or a wall that touches a moving face, rules the hole out.
      if (beside < 0 || moving.contains(beside)) return {};
      if (!IsUpright(graph.Face(beside), *axis, Parallel))
        border.push_back(next);
      else if (walls.insert(beside).second)
        open.push_back(beside);
    }
  }
  // Starting from the given edge, edges that share a corner with the mouth move over from `border`
  // until none does. What stays behind is the inner end.
  std::vector<int> mouth{link};
  std::erase(border, link);
  for (size_t i = 0; i < mouth.size(); i++) {
    const FaceGraph::Link own = graph.Links()[mouth[i]];
    const auto goesOn = [&](int other) {
      const FaceGraph::Link& next = graph.Links()[other];
      return next.start == own.start || next.start == own.end || next.end == own.start || next.end == own.end;
    };
    // Those that go on from this edge are gathered at the back, where they can be taken off in one
    // piece.
    const auto rest = std::ranges::stable_partition(border, std::not_fn(goesOn));
    mouth.insert(mouth.end(), rest.begin(), rest.end());
    border.erase(rest.begin(), rest.end());
  }

  // If both ends hang together, as in a hole open at its side, nothing is left to measure the room
  // from.
  if (border.empty()) return {};
  std::vector<TopoDS_Edge> inner;
  for (const int each : border) inner.push_back(graph.Links()[each].edge);
  Mouth found;
  found.frame = gp_Ax3(graph.PointOf(graph.Links()[link].start), *axis);
  for (const int each : mouth) found.border.push_back(graph.Links()[each].edge);
  const auto heightsOf = [&](const std::vector<TopoDS_Edge>& edges) {
    return HeightsOf(edges, found.frame.Location(), found.frame.Direction());
  };
  // With the inner end above the mouth the axis points into the material. Turning it changes the
  // sign of the heights, so they are measured only afterwards.
  if (heightsOf(inner).low > heightsOf(found.border).high) found.frame.ZReverse();
  const Range open = heightsOf(found.border);
  found.low = open.low, found.high = open.high, found.room = open.low - heightsOf(inner).high;
  // A third of this is still more than six tolerances, so the ends of the plug can be told apart
  // from the mouth and the inner end. Ends that overlap in height give a negative room and stop
  // here too.
  constexpr double Least = 20 * LengthTolerance;
  if (found.room < Least) return {};
  for (const int each : mouth) {
    const FaceGraph::Link& edge = graph.Links()[each];
    // Of the two faces at an edge of the mouth, the one that is not a wall.
    found.around.push_back(graph.Face(walls.contains(edge.first) ? edge.second : edge.first));
  }
  // Last of the measures, as it needs the border and the heights found above.
  found.section = SectionOf(solid, found);
  found.walls = walls;
  return found;
}

// In rounds and bevels beside flat faces, where these get past them without covering them.
static std::vector<Mouth> MouthsPassed(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way,
                                       const std::vector<BevelToKeep>& bevels) {
  const FaceGraph graph(solid);
  std::set<int> moving;
  for (const TopoDS_Face& face : faces) moving.insert(graph.FindFace(face));
  const auto isBevel = [&](int face) {
    return std::ranges::any_of(bevels, [&](const BevelToKeep& bevel) {
      return std::ranges::any_of(bevel.faces, [&](const auto& each) { return graph.FindFace(each) == face; });
    });
  };
  std::vector<Mouth> mouths;
  // Holds moving faces, rounds and walls already looked at, so a hole met from several edges is
  // plugged once.
  std::set<int> known = moving;
  for (const int face : moving) {
    // One face that is not in the solid, is not flat or does not move out along its normal is
    // enough to give up on all of them.
    if (face < 0 || !IsFlat(graph.Face(face))) return {};
    const gp_Pln level = PlaneNear(graph.Face(face));
    const gp_Vec up(level.Axis().Direction());
    const double rise = way * up;
    if (rise < LengthTolerance) return {};
    for (const int foot : graph.LinksOf(face)) {
      const int round = graph.Across(foot, face);
      // A neighbour counts if it goes on smoothly from the flat face or is named as a bevel, and
      // each is entered once.
      if (round < 0 || (KindOfEdge(graph, foot) != EdgeKind::Smooth && !isBevel(round)) || !known.insert(round).second)
        continue;
      for (const int link : graph.LinksOf(round)) {
        const int wall = graph.Across(link, round);
        // Where the round runs smoothly into the next face there is no mouth, only more of the
        // same skin.
        if (wall < 0 || known.contains(wall) || BendAt(graph, link) < SmoothAngle) continue;
        const std::optional<Mouth> mouth = OrNone([&] { return MouthAt(solid, graph, link, wall, moving); });
        if (!mouth) continue;
        known.insert(mouth->walls.begin(), mouth->walls.end());
        const Range heights = HeightsOf(mouth->border, level.Location(), up);
        // With a rise of 2, a mouth from 1 to 3 is taken. One from 3 to 5 is not reached and one
        // from 0.5 to 1.5 is passed completely, so both are left alone.
        if (heights.low < rise + LengthTolerance && heights.high > rise + LengthTolerance) mouths.push_back(*mouth);
      }
    }
  }
  return mouths;
}

// The solid has to have its plugs already: the top of a plug is the floor looked for here, and the
// walls that run up from it belong to the pocket.
static std::vector<TopoDS_Face> PocketAbove(const Mouth& mouth, const FaceGraph& graph) {
  const gp_Vec up(mouth.frame.Direction());
  // A place within the section, lifted to the top of the plug, tells this floor from others at the
  // same height.
  const gp_Pnt inside = PointAt(mouth.section, InnerParameter(mouth.section)).Translated(up * mouth.Floor());
  for (int face = 0; face < graph.NbFaces(); face++) {
    const TopoDS_Face& floor = graph.Face(face);
    if (!IsFlat(floor) || up * gp_Vec(PlaneNear(floor).Axis().Direction()) < 0.99 || LocateInFace(floor, inside) > 0)
      continue;
    std::vector<int> pocket{face};
    // The list grows while it is walked, so walls that touch only other walls are found too.
    for (size_t i = 0; i < pocket.size(); i++)
      for (const int link : graph.LinksOf(pocket[i]))
        if (const int wall = graph.Across(link, pocket[i]);
            IsUpright(graph.Face(wall), up, Parallel) && std::ranges::find(pocket, wall) == pocket.end())
          pocket.push_back(wall);
    std::vector<TopoDS_Face> faces;
    for (const int each : pocket) faces.push_back(graph.Face(each));
    return faces;
  }
  throw KernelFailure("There is no pocket.");
}

// How far the hole has to go to open in the same faces again, and no farther: beyond their foot is the ground.
static double WayOut(const Mouth& mouth, const std::vector<TopoDS_Face>& around, double farthest) {
  gp_Trsf upright;
  upright.SetTransformation(mouth.frame);
  // Begins at the top of the plug, so faces below it cannot be taken for the way out.
  const TopoDS_Shape column = mouth.Column(mouth.Floor(), farthest);
  std::vector<std::pair<double, double>> crossings;
  for (const TopoDS_Face& face : around)
    for (const TopoDS_Shape& piece : FacesIn(Boolean(BooleanKind::Intersection, face, column).shape)) {
      const Bnd_Box box = BoxOf(piece.Moved(upright));
      crossings.emplace_back(box.CornerMin().Z(), box.CornerMax().Z());
    }
  if (crossings.empty()) throw KernelFailure("The hole is closed.");
  std::ranges::sort(crossings);
  // Pieces of the faces overlap in height where the mouth crosses several of them. From 1 to 3, 2
  // to 4 and 9 to 10 the end becomes 3, then 4, and stays there, since 9 lies beyond a gap.
  double end = crossings.front().second;
  for (const auto& [from, to] : crossings)
    if (from < end + LengthTolerance) end = std::max(end, to);
  return end;
}

// A wall is whole again where the plug has parted it.
static KernelResult WithWallsJoined(const TopoDS_Shape& solid, const std::vector<Mouth>& mouths) {
  const FaceGraph graph(solid);
  std::vector<TopoDS_Shape> borders;
  for (const FaceGraph::Link& link : graph.Links()) {
    const gp_Pnt middle = MiddlePoint(link.edge);
    const auto isPlugEnd = [&](const Mouth& mouth) {
      const double height = gp_Vec(mouth.frame.Location(), middle) * gp_Vec(mouth.frame.Direction());
      // The middle of the edge is brought down to height 0 and has to lie on the border of the
      // section, so edges elsewhere at the same height are not taken.
      return std::abs(height - mouth.Start()) < LengthTolerance &&
             LocateInFace(mouth.section, middle.Translated(gp_Vec(mouth.frame.Direction()) * -height)) == 0;
    };
    if (link.second >= 0 && std::ranges::any_of(mouths, isPlugEnd)) borders.push_back(link.edge);
  }
  std::cerr << "DBG borders " << borders.size() << "\n";
  if (!borders.empty()) return Simplify(solid, SameSurfaceGap, borders);
  KernelResult same;
  same.shape = solid;
  return same;
}

std::optional<KernelResult> ChangeWithMouthsFilled(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                   const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                                   const std::function<KernelResult(const KernelResult&)>& change) {
  const std::vector<Mouth> mouths = MouthsPassed(solid, faces, way, bevels);
  // An empty answer means that there is nothing to fill, and the change has not been called.
  if (mouths.empty()) return {};
  std::cerr << "DBG mouths " << mouths.size() << "\n";
  const auto dbg = [&](auto f) { try { return f(); } catch (const KernelFailure& e) { std::cerr << "DBG " << e.what() << "\n"; throw; } catch (const Standard_Failure& e) { std::cerr << "DBG occ " << e.GetMessageString() << "\n"; throw; } };
  return OrNone([&]() { return dbg([&]() -> std::optional<KernelResult> {
    KernelResult result;
    result.shape = solid;
    std::vector<TopoDS_Shape> plugs;
    for (const Mouth& mouth : mouths) plugs.push_back(mouth.Plug());
    // All plugs go in at once, and the history begins with this step, which ImagesOf needs below.
    result.Then(Boolean(BooleanKind::Union, solid, CompoundOf(plugs)));
    std::vector<TopoDS_Face> around;  // a mouth may touch the ground
    for (const Mouth& mouth : mouths) std::ranges::copy(mouth.around, std::back_inserter(around));
    result.Then(WithTouchingCornersParted(result.shape, ImagesOf(around, *result.history)));
    // Built only now, since the pockets have to be faces of the solid as the last step left it.
    const FaceGraph plugged(result.shape);
    std::vector<TopoDS_Face> pockets;
    for (const Mouth& mouth : mouths) std::ranges::copy(PocketAbove(mouth, plugged), std::back_inserter(pockets));
    std::cerr<<"DBG step 1\n"; BRepTools::Write(result.shape,"/tmp/dbg.brep"); for(auto&f:pockets){auto p=PointAt(f,InnerParameter(f));std::cerr<<"DBG pocket "<<p.X()<<" "<<p.Y()<<" "<<p.Z()<<" "<<int(FormOf(f).kind)<<"\n";}
    result.Then(RemoveFaces(result.shape, pockets));
    std::cerr<<"DBG step 2\n";
    // The change gets the history as well, so it can find the images of the faces it is meant for.
    result.Then(change(result));
    std::cerr<<"DBG step 3\n";
    std::vector<TopoDS_Shape> holes;
    // The diagonal of the solid's box, as a generous reach above the old mouth for the search in
    // WayOut.
    const double size = std::sqrt(BoxOf(solid).SquareExtent());
    // The faces around may have moved or been rebuilt, so the height comes from their images after
    // the change. Each column starts at the bottom of its plug and takes the plug out with it.
    for (const Mouth& mouth : mouths)
      holes.push_back(mouth.Column(mouth.Start(),
                                   WayOut(mouth, ImagesOf(mouth.around, *result.history), mouth.high + size)));
    std::cerr<<"DBG step 4\n";
    result.Then(Boolean(BooleanKind::Difference, result.shape, CompoundOf(holes)));
    result.Then(WithWallsJoined(result.shape, mouths));
    return By("mouths filled", result);
  });});
}

}  // namespace kernel
