/*
 * Gives the pieces of one round, whose cylinders, cones or rings may begin at different angles,
 * surfaces that fit together before they are merged. OnCommonSurfaces takes groups from
 * RoundPiecesToMerge for each lump, passes over those that fit already, and finds through
 * AngleBeside an angle that the pieces leave free. A copy of the first piece's surface is turned
 * to begin there, and DrawnOn puts the pieces on it. ParameterMap carries parameters from one
 * surface to another and is right just where both share an axis. Nothing moves in space, as what
 * is new lies in the parameters.
 */
#include "CommonSurfaceKernel.h"

#include <BRepTools_ReShape.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopoDS_Iterator.hxx>
#include <numbers>

#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "KernelBasics.h"
#include "MergeableFaces.h"
#include "OutcomeKernel.h"

inline namespace kernel {

namespace {

constexpr double Turn = 2 * std::numbers::pi;

// Null for planes, spheres and free forms. A cylinder, cone or ring comes back as its elementary
// surface, whose position ParameterMap can read.
Handle(Geom_ElementarySurface) TurnedSurfaceOf(const TopoDS_Face& face) {
  const auto surface = Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(face));
  const bool isOne = !surface.IsNull() && (surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)) ||
                                           surface->IsKind(STANDARD_TYPE(Geom_ConicalSurface)) ||
                                           surface->IsKind(STANDARD_TYPE(Geom_ToroidalSurface)));
  return isOne ? surface : nullptr;
}

// How the parameters of one surface lie in those of another one about the same axis.
struct ParameterMap {
  // A sign is 1 or -1, depending on whether the parameter runs the same way on both surfaces. The
  // shifts are added after the signs.
  double uSign, uShift, vSign, vShift;

  ParameterMap(const Handle(Geom_ElementarySurface) & from, const Handle(Geom_ElementarySurface) & to) {
    const gp_Ax3 &old = from->Position(), &now = to->Position();
    const auto cone = Handle(Geom_ConicalSurface)::DownCast(to);
    const gp_Vec x = old.XDirection(), moved(now.Location(), old.Location());
    vSign = old.Direction().Dot(now.Direction()) > 0 ? 1 : -1;
    // On a cone v is measured along the slant, so a step along the axis is divided by the cosine:
    // at a half angle of 60 degrees, 1 along the axis makes 2 in v.
    vShift = moved.Dot(now.Direction()) / (cone.IsNull() ? 1 : std::cos(cone->SemiAngle()));
    // Two right-handed frames with opposed axes count angles against each other, so both signs are
    // -1. Where the handedness differs, u flips once more.
    uSign = old.Direct() == now.Direct() ? vSign : -vSign;
    uShift = std::atan2(x.Dot(now.YDirection()), x.Dot(now.XDirection()));
  }
  double U(double u) const { return uSign * u + uShift; }
  bool TurnsOver() const { return uSign != vSign; }
  gp_Trsf2d Moving(double turns) const {
    gp_Trsf2d signs, shift;
    // Two flips are half a turn about the origin, one flip is a mirror at an axis. The conditions
    // exclude each other, so the second SetMirror does not overwrite the first.
    if (uSign < 0 && vSign < 0) signs.SetMirror(gp::Origin2d());
    if (TurnsOver()) signs.SetMirror(uSign < 0 ? gp::OY2d() : gp::OX2d());
    shift.SetTranslation(gp_Vec2d(uShift + turns * Turn, vShift));
    // The right factor acts first: signs, then shift, in agreement with U().
    return shift * signs;
  }
};

// The middle of the widest angle that no piece reaches into; nothing where they lie all around, unless it may have no
// width: halves of a ring end there.
std::optional<double> AngleBeside(const FaceGraph& solid, const std::vector<int>& pieces,
                                  const Handle(Geom_ElementarySurface) & surface, bool mayClose) {
  struct Reach {
    double from, to;
  };
  std::vector<Reach> reaches;
  for (int piece : pieces) {
    const BRepAdaptor_Surface own(solid.Face(piece));
    const ParameterMap map(TurnedSurfaceOf(solid.Face(piece)), surface);
    // With a negative uSign the ends change places, hence minmax. Whole turns are then taken off,
    // so that a piece from 7 to 8 becomes one from 0.72 to 1.72.
    const auto [low, high] = std::minmax({map.U(own.FirstUParameter()), map.U(own.LastUParameter())});
    const double turns = std::floor(low / Turn) * Turn;
    reaches.push_back({low - turns, high - turns});
  }
  std::ranges::sort(reaches, {}, &Reach::from);
  // Below zero where a ring may close, so that a gap without width still counts. Otherwise a
  // thousandth of a radian or less is no gap.
  const double narrow = mayClose ? -1e-6 : 1e-3;
  double widest = narrow, middle = 0, end = reaches.front().to;
  // The last pass measures from the furthest end to the first piece, a turn later. Pieces from 0
  // to 1 and from 2 to 3 leave gaps of 1 and 3.28, so the middle is 4.64.
  for (size_t i = 1; i <= reaches.size(); i++) {
    const double next = i < reaches.size() ? reaches[i].from : reaches.front().from + Turn;
    if (next - end > widest) widest = next - end, middle = (end + next) / 2;
    if (i < reaches.size()) end = std::max(end, reaches[i].to);
  }
  return widest > narrow ? std::optional(middle) : std::nullopt;
}

// Builds a new face from the old wires. Their edges are shared with the neighbours and get a
// further image, while their curves in space stay.
TopoDS_Face DrawnOn(const Handle(Geom_ElementarySurface) & surface, const TopoDS_Face& face) {
  const BRepAdaptor_Surface own(face);
  const ParameterMap map(TurnedSurfaceOf(face), surface);
  const double middle = map.U((own.FirstUParameter() + own.LastUParameter()) / 2);
  // Brings the middle of the piece into the first turn. As the surface begins beside the pieces,
  // the ends then lie within that turn too.
  const gp_Trsf2d moving = map.Moving(-std::floor(middle / Turn));

  const BRep_Builder builder;
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  TopoDS_Face drawn;
  builder.MakeFace(drawn, surface, BRep_Tool::Tolerance(face));
  for (TopExp_Explorer it(forward, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, forward, first, last);
    const auto moved = Handle(Geom2d_Curve)::DownCast(image->Transformed(moving));
    builder.UpdateEdge(edge, moved, surface, {}, BRep_Tool::Tolerance(edge));
    builder.Range(edge, surface, {}, first, last);
  }
  // A mirrored map turns around the sense of the borders and the normal of the surface. Reversed
  // wires keep the material on their left, and the reversed face keeps its outer side.
  for (TopoDS_Iterator wire(forward); wire.More(); wire.Next())
    builder.Add(drawn, map.TurnsOver() ? wire.Value().Reversed() : wire.Value());
  return TopoDS::Face(drawn.Oriented(map.TurnsOver() ? TopAbs::Reverse(face.Orientation()) : face.Orientation()));
}

// Compares the surface objects themselves: equal cylinders that were stored twice do not count as
// one.
bool ShareOneSurface(const FaceGraph& solid, const std::vector<int>& pieces) {
  return std::ranges::all_of(pieces, [&](int piece) {
    return BRep_Tool::Surface(solid.Face(piece)) == BRep_Tool::Surface(solid.Face(pieces.front()));
  });
}

// Halves of a ring that was divided begin where it did.
bool BeginTogether(const FaceGraph& solid, const std::vector<int>& pieces) {
  const gp_Ax3 first = TurnedSurfaceOf(solid.Face(pieces.front()))->Position();
  // With the same origin, X and Y directions, u counts from one angle in one sense, so the pieces'
  // own parameters can be compared without a ParameterMap.
  return std::ranges::all_of(pieces, [&](int piece) {
    const gp_Ax3 own = TurnedSurfaceOf(solid.Face(piece))->Position();
    return own.Location().Distance(first.Location()) < Precision::Confusion() &&
           own.XDirection().IsEqual(first.XDirection(), Precision::Angular()) &&
           own.YDirection().IsEqual(first.YDirection(), Precision::Angular());
  });
}

// Where halves of a ring lie a turn further apart than they need, the kernel would look for their common border without
// end, also on one surface.
bool LieWithinATurn(const FaceGraph& solid, const std::vector<int>& pieces) {
  constexpr double Slack = 1e-6;
  double first = RealLast(), last = -RealLast();
  for (const int piece : pieces) {
    const BRepAdaptor_Surface own(solid.Face(piece));
    first = std::min(first, own.FirstUParameter()), last = std::max(last, own.LastUParameter());
  }
  // Halves from 0 to π and from π to 2π span one turn and pass. With the second one from 3π to 4π
  // they span two, and are drawn anew.
  return last - first < Turn + Slack;
}

}  // namespace

KernelResult OnCommonSurfaces(const TopoDS_Shape& shape, const TopTools_MapOfShape& kept, bool mayClose) {
  BRepTools_ReShape exchanged;
  bool any = false;
  for (const TopoDS_Shape& solid : Lumps(shape)) {
    const FaceGraph graph(solid);
    for (const std::vector<int>& pieces : RoundPiecesToMerge(graph, kept)) {
      // Files may store a piece of a round as a free form.
      const auto isStored = [&](int piece) { return !TurnedSurfaceOf(graph.Face(piece)).IsNull(); };
      // The steps below use the turned surface of each piece without asking, so a single null
      // drops the whole group.
      if (!std::ranges::all_of(pieces, isStored)) continue;
      const bool areTogether = ShareOneSurface(graph, pieces) || (mayClose && BeginTogether(graph, pieces));
      if (areTogether && LieWithinATurn(graph, pieces)) continue;
      const auto first = TurnedSurfaceOf(graph.Face(pieces.front()));
      // Around the pipe of a ring, the other direction would lead to the end of the surface.
      const auto isTurnedOver = [&](int piece) {
        return TurnedSurfaceOf(graph.Face(piece))->Axis().Direction().Dot(first->Axis().Direction()) < 0;
      };
      // With opposed axes ParameterMap turns v around: 1 on the pipe would become -1, below the
      // range from 0 to 2π.
      if (first->IsVPeriodic() && std::ranges::any_of(pieces, isTurnedOver)) continue;
      const std::optional<double> beginning = AngleBeside(graph, pieces, first, mayClose);
      if (!beginning) continue;
      const auto common = Handle(Geom_ElementarySurface)::DownCast(first->Copy());
      // A positive turn about the axis follows u just in a right-handed frame, so a left-handed
      // one is turned the other way.
      common->Rotate(first->Axis(), first->Position().Direct() ? *beginning : -*beginning);
      // Halves of a ring get copies of their own: on a single surface, UpdateEdge would let the
      // second image of the edge between them replace the first.
      const auto ownOne = [&] { return Handle(Geom_ElementarySurface)::DownCast(common->Copy()); };
      for (int piece : pieces)  // an edge where a ring closes has an image on either end of the surface
        exchanged.Replace(graph.Face(piece), DrawnOn(mayClose ? ownOne() : common, graph.Face(piece)));
      any = true;
    }
  }
  if (any) return StepOf(shape, exchanged);
  return {shape};
}

}  // namespace kernel
