/*
 * Tries to explain a solid piece as one flat profile turned about an axis. The axes of its
 * cylinders, cones and tori are the candidates: for each, places on the edges tell how far the
 * piece reaches around, and sections through the axis give a profile, which is then turned again
 * as a trial body. The first axis whose trial body covers the piece and agrees with the solid is
 * taken, and only then are the solid's own faces gathered.
 */
#include "TurnedPieceKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <gp_Pln.hxx>

#include "GroupsKernel.h"
#include "OrNoneKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "ShapeQueriesKernel.h"
#include "StepsTowardsKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr int Steps = 16;  // along an edge

// Opposite directions on one line count as the same axis, so a stepped shaft of several cylinders
// is tried once.
std::vector<gp_Ax1> AxesOf(const FaceGraph& piece) {
  std::vector<gp_Ax1> axes;
  for (int face = 0; face < piece.NbFaces(); ++face) {
    const SurfaceForm form = FormOf(piece.Face(face));
    if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Cone && form.kind != SurfaceKind::Torus)
      continue;
    const auto isSame = [&](const gp_Ax1& axis) {
      return axis.Direction().IsParallel(form.frame.Direction(), SmoothAngle) &&
             gp_Lin(axis).Distance(form.frame.Location()) <= LengthTolerance;
    };
    if (std::ranges::none_of(axes, isSame)) axes.push_back(form.frame.Axis());
  }
  return axes;
}

// From where to where a piece reaches around the axis: all but the widest gap.
struct Sector {
  double from = 0, angle = 2 * ZavMathPI;
};
// Places at -170 and 170 degrees first give 340 degrees from -170; the gap of 340 between them
// then gives 20 degrees from 170, which is less and stays. Without places off the axis it is a
// whole turn.
Sector SectorOf(const FaceGraph& piece, const gp_Ax3& frame) {
  std::vector<double> turns;
  for (const FaceGraph::Link& link : piece.Links())
    for (int i = 0; i <= Steps; ++i) {
      const gp_Vec arm(frame.Location(), BRepAdaptor_Curve(link.edge).Value(ParameterAt(link.edge, double(i) / Steps)));
      const double x = arm * gp_Vec(frame.XDirection()), y = arm * gp_Vec(frame.YDirection());
      // On the axis itself an angle means nothing, and a made-up one could split the widest gap.
      if (std::hypot(x, y) > LengthTolerance) turns.push_back(std::atan2(y, x));
    }
  if (turns.empty()) return {};
  std::ranges::sort(turns);
  Sector sector{turns.front(), turns.back() - turns.front()};
  for (std::size_t i = 1; i < turns.size(); ++i)
    if (const double angle = 2 * ZavMathPI - (turns[i] - turns[i - 1]); angle < sector.angle)
      sector = {turns[i], angle};
  constexpr double Closed = 1.01 * ZavMathPI / Steps;  // what half a circle leaves between two places
  // The limit is about 11.4 degrees. What reaches farther than the rest of the circle becomes
  // exactly two pi, which TurnedPieceOf relies on when it sets `isPart`.
  if (sector.angle > 2 * ZavMathPI - Closed) return {sector.from};
  return sector;
}

// The largest of some sections, brought to where the turn begins.
TopoDS_Wire ProfileIn(const FaceGraph& piece, const gp_Ax3& frame, const Sector& sector) {
  TopoDS_Wire profile;
  double most = 0;
  // The middle comes first and a later section must be larger to replace it, so of equal ones the
  // middle stays.
  for (const double part : {0.5, 0.25, 0.75, 0.05, 0.95}) {
    const gp_Dir out = frame.XDirection().Rotated(frame.Axis(), sector.from + part * sector.angle);
    for (const TopoDS_Wire& border : BordersAcross(piece, gp_Pln(frame.Location(), out.Crossed(frame.Direction())))) {
      const TopoDS_Face face = FlatFaceIn(border);
      if (face.IsNull()) continue;
      const Measure area = MeasureArea(face);
      // The plane cuts the piece on both sides of the axis, but only the side of `out` is turned
      // back to the start.
      if (gp_Vec(frame.Location(), area.centre).Dot(gp_Vec(out)) < 0 || area.amount <= most * (1 + 1e-6)) continue;
      gp_Trsf back;
      back.SetRotation(frame.Axis(), -part * sector.angle);
      most = area.amount, profile = TopoDS::Wire(BRepBuilderAPI_Transform(border, back, true).Shape());
    }
  }
  return profile;
}

}  // namespace

std::optional<Revolution> TurnedPieceOf(const TopoDS_Shape& piece, bool adds, const TopoDS_Shape& solid,
                                        const FaceGraph& graph) {
  const FaceGraph faces(piece);
  const double least = 1e-3 * MeasureVolume(piece).amount;
  for (const gp_Ax1& axis : AxesOf(faces)) {
    const gp_Ax3 frame(axis.Location(), axis.Direction());
    const Sector sector = SectorOf(faces, frame);
    Revolution turn;
    turn.axis = axis;
    turn.adds = adds;
    turn.angle = sector.angle;
    turn.isPart = sector.angle < 2 * ZavMathPI;
    turn.start = frame.XDirection().Rotated(axis, sector.from);
    turn.profile = OrNone([&] { return ProfileIn(faces, frame, sector); });
    const TopoDS_Face profile = turn.profile.IsNull() ? TopoDS_Face() : SoundFaceIn(turn.profile);
    if (profile.IsNull()) continue;
    const bool fits = OrNone([&] {
      // With a copy the trial body shares no edges with the profile that is handed out.
      const TopoDS_Shape own = BRepBuilderAPI_Copy(profile).Shape();
      const TopoDS_Shape whole = turn.isPart ? BRepPrimAPI_MakeRevol(own, axis, sector.angle).Shape()
                                             : BRepPrimAPI_MakeRevol(own, axis).Shape();
      const double within = RoughVolumeWithin(whole, solid), all = MeasureVolume(whole).amount;
      constexpr double Rough = 0.02;  // of its volume: more than places are wrong by
      // Up to 2 percent of the trial body may be on the wrong side of the solid's skin, and up to
      // a thousandth of the piece may stick out of the trial body.
      return (adds ? all - within : within) <= Rough * all && MeasureVolume(Minus(piece, whole)).amount <= least;
    });
    if (!fits) continue;
    // Flat faces are passed over, so caps, seats, limits and ends stay empty here. One face of the
    // solid may match several of the piece, hence AddOnce.
    for (int side = 0; side < faces.NbFaces(); ++side)
      for (int face = 0; face < graph.NbFaces(); ++face)
        if (FormOf(faces.Face(side)).kind != SurfaceKind::Plane && OnSameSurface(faces.Face(side), graph.Face(face)))
          AddOnce(turn.faces, graph.Face(face));
    return turn;
  }
  return {};
}

}  // namespace kernel
