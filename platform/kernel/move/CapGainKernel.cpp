/*
 * Compares the volume that a solid gained with what a cap sweeps when it slides: the sum of the
 * directed areas of its faces, times the way. The faces are first looked up in the solid, as their
 * orientation decides the sign of their areas. Where both amounts agree within a margin, that
 * settles it. Where they differ, boxes in the axes of the cap tell whether it could slide freely
 * at all; if not, the sweep is no measure and the answer is still true.
 */
#include "CapGainKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cmath>

#include "CollisionKernel.h"
#include "FaceAxes.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"

inline namespace kernel {

namespace {

// Whether boxes share room, not only a side. Flat ones may lie inside of others.
bool Overlap(const Bnd_Box& a, const Bnd_Box& b) {
  constexpr double Touching = 1e-5;
  const gp_XYZ low1 = a.CornerMin().XYZ(), high1 = a.CornerMax().XYZ(), low2 = b.CornerMin().XYZ(),
               high2 = b.CornerMax().XYZ();
  for (int i = 1; i <= 3; i++) {
    const double low = std::max(low1.Coord(i), low2.Coord(i)), high = std::min(high1.Coord(i), high2.Coord(i));
    const auto isInside = [&](const gp_XYZ& from, const gp_XYZ& to) {
      return low > from.Coord(i) + Touching && high < to.Coord(i) - Touching;
    };
    // Boxes from 0 to 10 and from 10 to 20 have low = high = 10, which is inside of neither, so
    // they only touch. A flat box at 5 has no thickness either, but lies inside of the one from 0
    // to 10 and passes this axis.
    if (high < low - Touching || (high < low + Touching && !isInside(low1, high1) && !isInside(low2, high2)))
      return false;
  }
  return true;
}

// The faces as the solid has them.
std::vector<TopoDS_Face> InSolid(const SolidChange& change, const std::vector<TopoDS_Face>& faces) {
  // IsSame ignores orientation, so the candidates are kept and not the given faces. The whole
  // solid is walked only when some were not among those that the change took away.
  std::vector<TopoDS_Face> oriented;
  const auto take = [&](const TopoDS_Face& candidate) {
    if (std::ranges::any_of(faces, [&](const auto& face) { return face.IsSame(candidate); }))
      oriented.push_back(candidate);
  };
  std::ranges::for_each(change.exchanged.gone, take);
  if (oriented.size() == faces.size()) return oriented;
  oriented.clear();
  for (TopExp_Explorer it(change.before, TopAbs_FACE); it.More(); it.Next()) take(TopoDS::Face(it.Current()));
  return oriented;
}

// Whether edges get into the material, as the mouth of a hole does under a higher part of a plate.
bool GetInside(const TopoDS_Shape& solid, const TopTools_MapOfShape& edges, const gp_Vec& way) {
  constexpr int Steps = 8;
  SolidLocator locator(solid);
  for (TopTools_MapOfShape::Iterator it(edges); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Value());
    const BRepAdaptor_Curve curve(edge);
    // Takes points from 0 to 7/8 of the edge and leaves out its far end. A negative answer counts
    // as inside the material.
    for (int i = 0; i < Steps; i++)
      if (locator.Locate(curve.Value(ParameterAt(edge, double(i) / Steps)).Translated(way)) < 0) return true;
  }
  return false;
}

// Whether a hole or a pocket opens into some room beside a wall: it may go on through what comes there.
bool OpensInto(const Bnd_Box& room, const TopoDS_Face& wall, const TopLoc_Location& axes) {
  if (wall.NbChildren() < 2) return false;
  const TopoDS_Wire outline = BRepTools::OuterWire(wall);
  for (TopoDS_Iterator border(wall); border.More(); border.Next()) {
    if (border.Value().IsSame(outline)) continue;
    Bnd_Box mouth = BoxOf(border.Value().Moved(axes));
    // A mouth in a flat wall has no depth and would only touch the room beside it, so it gets
    // some.
    mouth.Enlarge(LengthTolerance);
    if (Overlap(mouth, room)) return true;
  }
  return false;
}

// Whether the cap ends at straight walls and meets nothing else on its way. The faces of a hole are one, too.
bool IsFreeToSlide(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& cap, const gp_Vec& way,
                   bool isWholeForm) {
  // These maps compare with IsSame, so an edge is also found from the face across it, which has it
  // reversed.
  TopTools_MapOfShape own, borders, walls;
  Bnd_Box swept;
  const TopLoc_Location axes(IntoAxesOf(cap.front()));
  gp_Trsf moved;
  moved.SetTranslation(way.Transformed(axes));
  for (const TopoDS_Face& face : cap) {
    own.Add(face);
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
      if (!BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) borders.Add(edge.Current());
    const Bnd_Box box = BoxOf(face.Moved(axes));
    swept.Add(box);
    swept.Add(box.Transformed(moved));
  }
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
    for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More() && !own.Contains(face.Current()); edge.Next())
      if (borders.Contains(edge.Current())) walls.Add(face.Current());
  // Beside a wall that leans the cap would get larger or smaller on its way, and area times way
  // would not hold.
  for (TopTools_MapOfShape::Iterator wall(walls); wall.More(); wall.Next())
    if (!IsUpright(TopoDS::Face(wall.Value()), way) || OpensInto(swept, TopoDS::Face(wall.Value()), axes)) return false;
  for (TopExp_Explorer it(solid, TopAbs_FACE); it.More(); it.Next()) {
    if (own.Contains(it.Current()) || walls.Contains(it.Current())) continue;
    const TopoDS_Shape turned = it.Current().Moved(axes);
    if (!RoughBox(turned).IsOut(swept) && Overlap(BoxOf(turned), swept)) return false;
  }
  return !isWholeForm || !GetInside(solid, borders, way);
}

}  // namespace

bool GainsWhatCapSweeps(const SolidChange& change, const std::vector<TopoDS_Face>& cap, const gp_Vec& way) {
  if (cap.empty() || way.Magnitude() < LengthTolerance) return true;
  const std::vector<TopoDS_Face> faces = InSolid(change, cap);
  gp_Vec area;
  double scale = 0;
  for (const TopoDS_Face& face : faces) {
    const double size = RoughAreaOf(face);
    // A flat top of 100 that goes up by 2 should gain 200, and lose 200 on the way down. Faces
    // along the way add nothing here, but do count for the scale of the margin.
    area += DirectedAreaOf(face);
    scale += size * way.Magnitude();
  }
  constexpr double Exact = 1e-3;
  const double expected = area.Dot(way);
  double room = Exact * scale;  // and sides may be off by what nobody tells apart
  for (const TopoDS_Face& face : change.exchanged.come)
    if (IsUpright(face, way)) room += LengthTolerance * RoughAreaOf(face);
  const Gain& gain = change.GainNear(faces.front());
  // The costly look at the surroundings is left for amounts that differ. An expected gain near 0
  // means areas that cancel out, as in a hole that moves as a whole; then its borders are followed
  // into the material, too.
  return std::abs(gain.amount - expected) <= gain.uncertain + room ||
         !IsFreeToSlide(change.before, faces, way, std::abs(expected) <= Exact * scale);
}

}  // namespace kernel
