/*
 * Moves a hollow with square sides that others open into by treating it as the whole box that cut
 * it. The faces give a frame and six sides; those with a face on them are walls, and what lies
 * around must show the rest to be mouths, or nothing is done. The list of sides is filled in
 * order: SidesOf sets the walls, OpensIntoOthers the mouths, and BoxOfSides reads the positions.
 * The box is cut into the solid without the pocket twice, first in its old place to compare
 * volumes and then where it is to go.
 */
#include "CrossedPocketsKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "DriftKernel.h"
#include "FormBody.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// One of the six sides of a box.
struct Side {
  gp_Dir out;
  // Opposite sides measure in opposite directions: a box from 2 to 10 along x has 10 on one side
  // and -2 on the other, and its length is their sum, 8.
  double at = 0;  // along it
  enum class Kind { Unknown, Wall, Mouth } kind = Kind::Unknown;

  // The plane may look either way; callers that care about that compare the directions themselves.
  bool Holds(const gp_Pln& plane) const {
    return plane.Axis().Direction().IsParallel(out, SameDirection) &&
           std::abs(gp_Vec(out) * gp_Vec(plane.Location().XYZ()) - at) < LengthTolerance;
  }
};

// The directions of square faces, as a frame; nothing for others.
std::optional<gp_Ax2> FrameOf(const std::vector<TopoDS_Face>& faces) {
  // The list must not be empty, as its first face is read next.
  if (!std::ranges::all_of(faces, IsFlat)) return {};
  const auto normalOf = [](const TopoDS_Face& face) { return PlaneNear(face).Axis().Direction(); };
  const gp_Dir first = normalOf(faces.front());
  const auto other = std::ranges::find_if(
      faces, [&](const TopoDS_Face& face) { return !normalOf(face).IsParallel(first, SameDirection); });
  // Parallel faces alone would leave the frame free to turn, so two directions square to each
  // other are needed; the third follows from them.
  if (other == faces.end() || !normalOf(*other).IsNormal(first, SameDirection)) return {};
  const gp_Ax2 frame(gp_Pnt(), first, normalOf(*other));
  const auto isSquare = [&](const TopoDS_Face& face) {
    const gp_Dir normal = normalOf(face);
    return normal.IsParallel(frame.Direction(), SameDirection) ||
           normal.IsParallel(frame.XDirection(), SameDirection) || normal.IsParallel(frame.YDirection(), SameDirection);
  };
  return std::ranges::all_of(faces, isSquare) ? std::optional(frame) : std::nullopt;
}

// The sides of the box that they bound from outside; nothing where one of them looks outwards or has a second one
// beside it.
std::optional<std::vector<Side>> SidesOf(const gp_Ax2& frame, const std::vector<TopoDS_Face>& faces) {
  std::vector<Side> sides;
  // The order is x, y, z, each followed by its reverse, and BoxOfSides relies on it. A side starts
  // at the farthest reach of the faces, which for a mouth is only a first guess.
  for (const gp_Dir& way : {frame.XDirection(), frame.YDirection(), frame.Direction()})
    for (const gp_Dir& out : {way, way.Reversed()}) sides.push_back({out, CornerReach(CompoundOf(faces), out).second});
  for (const TopoDS_Face& face : faces) {
    const gp_Pln plane = PlaneNear(face);
    // A wall of a hollow looks into it, against `out`. A face that lies between the outermost
    // ones, as a step in the floor, fits no side, and then there is no box.
    const auto side = std::ranges::find_if(sides, [&](const Side& each) {
      return each.Holds(plane) && each.out.IsOpposite(plane.Axis().Direction(), SameDirection);
    });
    if (side == sides.end()) return {};
    side->kind = Side::Kind::Wall;
  }
  return sides;
}

// Whether a face breaks the edge between two flat sides, as a bevel or round.
bool IsRim(const FaceGraph& graph, int face, const std::vector<Side>& sides) {
  const TopoDS_Face& own = graph.Face(face);
  const auto isAcross = [&](const Side& side) {
    return PlaneNear(own).Axis().Direction().IsParallel(side.out, SameDirection);
  };
  // A flat face is a rim if it slants against all six sides. A round has to bulge out and run
  // smoothly into a flat face, which tells it from the wall of another hole.
  if (IsFlat(own)) return std::ranges::none_of(sides, isAcross);
  return FormOf(own).kind == SurfaceKind::Cylinder && BulgesOut(own) &&
         std::ranges::any_of(graph.LinksOf(face), [&](int link) {
           const int beside = graph.Across(link, face);
           return beside >= 0 && IsFlat(graph.Face(beside)) && std::abs(BendAt(graph, link)) < SmoothAngle;
         });
}

// A side that only rims are beside has its mouth where these lead.
void FindMouthsBeyond(const FaceGraph& graph, const std::set<int>& rims, std::vector<Side>& sides) {
  for (Side& side : sides)
    for (const int rim : rims)
      for (const int beyond : graph.NeighboursOf(rim)) {
        // Only sides that are still open to question are set, so walls and mouths already found
        // keep their place, and the first fitting face decides.
        if (side.kind != Side::Kind::Unknown || beyond < 0 || !IsFlat(graph.Face(beyond))) continue;
        const gp_Pln plane = PlaneNear(graph.Face(beyond));
        const double at = gp_Vec(side.out) * gp_Vec(plane.Location().XYZ());
        // The broken edge has shortened the walls, so the mouth lies farther out than they reach:
        // with walls up to 18 and a bevel of 2 below a top at 20, `at` goes from 18 to 20.
        if (side.out.IsEqual(plane.Axis().Direction(), SameDirection) && at > side.at - LengthTolerance)
          side.at = at, side.kind = Side::Kind::Mouth;
      }
}

// Finds the mouths by what is around the faces. Whether only other hollows and broken edges are there beside, and one
// at least. Where these have left nothing of a side, nobody knows where it was.
bool OpensIntoOthers(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces, std::vector<Side>& sides) {
  bool opens = false;
  std::set<int> rims;
  for (const TopoDS_Face& face : faces)
    for (const auto [link, next] : graph.Around(graph.FindFace(face))) {
      if (next < 0) return false;
      const TopoDS_Face& beside = graph.Face(next);
      if (HasCell(faces, beside)) continue;
      // Across a smooth edge or an inner corner the hollow itself goes on, so the given faces
      // aren't all of it.
      if (BendAt(graph, link) < SmoothAngle) return false;
      if (IsRim(graph, next, sides)) {
        rims.insert(next), opens = true;
        continue;
      }
      if (!IsFlat(beside)) {
        if (FormOf(beside).kind != SurfaceKind::Cylinder || BulgesOut(beside)) return false;
        opens = true;
        continue;
      }
      const gp_Pln plane = PlaneNear(beside);
      // A flat neighbour in the plane of a side without a wall, looking outwards, is the face that
      // the box comes out of. Other flat ones are taken as sides of another hollow.
      const auto mouth = std::ranges::find_if(sides, [&](const Side& side) {
        return side.kind != Side::Kind::Wall && side.Holds(plane) &&
               side.out.IsEqual(plane.Axis().Direction(), SameDirection);
      });
      if (mouth != sides.end())
        mouth->kind = Side::Kind::Mouth;
      else
        opens = true;
    }
  FindMouthsBeyond(graph, rims, sides);
  return opens && std::ranges::none_of(sides, [](const Side& side) { return side.kind == Side::Kind::Unknown; });
}

FormBody BoxOfSides(const std::vector<Side>& sides, const std::vector<TopoDS_Face>& faces) {
  const gp_Dir &x = sides[0].out, &y = sides[2].out, &z = sides[4].out;
  // The reversed sides hold the lower ends with their sign turned, so -2 there puts the corner at
  // 2.
  const gp_Pnt corner((gp_Vec(x) * -sides[1].at + gp_Vec(y) * -sides[3].at + gp_Vec(z) * -sides[5].at).XYZ());
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(gp_Ax2(corner, z, x), sides[0].at + sides[1].at,
                                               sides[2].at + sides[3].at, sides[4].at + sides[5].at)
                               .Solid();
  FormBody body{ToNormalForm(box).shape, BooleanKind::Difference, {}};
  for (const TopoDS_Face& face : faces) {
    Trace& trace = body.traces.emplace_back(face);
    for (const TopoDS_Face& own : FacesIn(body.shape))
      if (OnSameSurface(face, own)) trace.images.push_back(own);
  }
  return body;
}

}  // namespace

std::optional<KernelResult> MoveCrossedPocket(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                              const gp_Vec& shift) {
  constexpr size_t Least = 3, Most = 12;  // pieces of its sides
  if (faces.size() < Least || faces.size() > Most) return {};
  const std::vector<TopoDS_Face> own = AsInSolid(solid, faces);
  const std::optional<gp_Ax2> frame = own.empty() ? std::nullopt : FrameOf(own);
  if (!frame) return {};
  std::optional<std::vector<Side>> sides = SidesOf(*frame, own);
  if (!sides || !OpensIntoOthers(FaceGraph(solid), own, *sides)) return {};

  FormBody box = BoxOfSides(*sides, own);
  EndGround(solid).FindEnds(box);
  // Ends that look towards a wall are dropped, so that only mouths are fitted to the solid after
  // the move.
  std::erase_if(box.ends, [&](const OpenEnd& end) {
    return std::ranges::none_of(*sides, [&](const Side& side) {
      return side.kind == Side::Kind::Mouth && side.out.IsEqual(end.outwards, SmoothAngle);
    });
  });
  const KernelResult bare = RemoveFaces(solid, own);
  const double volume = MeasureVolume(solid).amount;
  // If the form was no full box, cutting one in its place gives another volume, and nothing is
  // moved.
  if (std::abs(MeasureVolume(Drilled(bare, {box}).shape).amount - volume) > 1e-6 * volume) return {};
  FormBody moved = box.At(ShiftBy(shift));
  EndGround(bare.shape).Reach(moved);
  const KernelResult result = Drilled(bare, {moved}, shift);
  // Where none of the pocket's faces has an image after the move, as when the box ends up clear of
  // the material, that counts as no result.
  return ImagesOf(own, *result.history).empty() ? std::nullopt : std::optional(result);
}

}  // namespace kernel
