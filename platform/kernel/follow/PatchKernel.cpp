#include "PatchKernel.h"

#include <GeomLProp_SLProps.hxx>

#include "DriftKernel.h"
#include "FaceRange.h"
#include "KernelBasics.h"
#include "PatchNet.h"
#include "PatchShaping.h"
#include "RolledRoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The radius of the ball that made a surface, when it has the same one everywhere on a face within a share.
std::optional<double> RadiusOf(const Handle(Geom_Surface) & surface, const TopoDS_Face& face, double off) {
  double least = RealLast(), most = 0;
  for (const gp_Pnt2d& at : FaceRange(face).Spread(5)) {
    GeomLProp_SLProps bend(surface, at.X(), at.Y(), 2, Precision::Confusion());
    if (!bend.IsCurvatureDefined()) return {};
    const double sharpest = std::max(std::abs(bend.MaxCurvature()), std::abs(bend.MinCurvature()));
    least = std::min(least, sharpest), most = std::max(most, sharpest);
    if (most > (1 + off) * least) return {};
  }
  return 2 / (least + most);
}

// The radius of the ball that touched both sides of a face all along it. That tells rough rounds, whose bend wavers
// more than they stray from the ball.
std::optional<double> RadiusBetweenSides(const Handle(Geom_Surface) & surface, const FaceRange& range) {
  constexpr double SAME = 0.01, LEAST_TURN = 0.1;
  for (const bool isAcrossU : {true, false}) {
    std::vector<double> radii;
    for (const double along : {0.1, 0.3, 0.5, 0.7, 0.9}) {
      std::array<gp_Pnt, 2> touched;
      std::array<gp_Vec, 2> normals;
      for (const int side : {0, 1}) {
        const double u = isAcrossU ? side : along, v = isAcrossU ? along : side;
        gp_Vec alongU, alongV;
        const gp_Pnt2d at = range.At(u, v);
        surface->D1(at.X(), at.Y(), touched[side], alongU, alongV);
        normals[side] = alongU.Crossed(alongV);
      }
      const bool isFolded = std::min(normals[0].Magnitude(), normals[1].Magnitude()) < 1e-12;
      const double turn = isFolded ? 0 : normals[0].Angle(normals[1]);
      radii.push_back(turn < LEAST_TURN ? 0 : touched[0].Distance(touched[1]) / (2 * std::sin(turn / 2)));
    }
    std::ranges::sort(radii);
    if (radii.back() < (1 + SAME) * radii.front()) return radii[radii.size() / 2];
  }
  return {};
}

std::optional<double> RadiusBetweenSides(const TopoDS_Face& face) {
  return RadiusBetweenSides(BRep_Tool::Surface(face), FaceRange(face));
}

// The round along an edge that is neither straight nor a circle looks like a patch, but has a radius to keep: where it
// is rough, that of the exact round that it goes on from.
std::optional<double> RadiusToKeep(FaceChanges& changes, int face) {
  constexpr double ROUGH = 0.015, CONSTANT = 0.01, EXACT = 1e-3;
  if (changes.OldSheetOf(face).Type() == GeomAbs_Cylinder) return {};  // a bend of the wall that becomes a transition
  const auto radiusOf = [&](int round, double off) {
    return RadiusOf(changes.OldSheetOf(round).Surface(), changes.graph.Face(round), off);
  };
  const std::optional<double> own = radiusOf(face, ROUGH);
  if (!own || radiusOf(face, EXACT)) return own;
  for (const auto [link, other] : changes.Around(face))
    if (other >= 0 && changes.IsNearlySmooth(link))
      if (const std::optional<double> next = radiusOf(other, EXACT); next && std::abs(*next - *own) < ROUGH * *own)
        return next;
  return radiusOf(face, CONSTANT);
}

bool HasRadius(const FaceChanges& changes, int face, const Handle(Geom_Surface) & next, double radius) {
  constexpr double SAME = 0.2;  // what merely bulges evenly bends a little more or less
  const std::optional<double> now = RadiusOf(next, changes.graph.Face(face), SAME);
  return now && std::abs(*now - radius) < SAME * radius;
}

void Set(FaceChanges& changes, int face, const Handle(Geom_Surface) & next, bool isRolled) {
  FaceChange change = WithParametersKept(changes, face, next);
  change.isRolled = isRolled;
  changes.Set(face, change);
}

// The same for the halves of a bore's mouth. Other rough rounds fit themselves to their sides better than a ball that
// rolls along these.
std::map<int, double> RoughRadiiOf(FaceChanges& changes, const std::vector<int>& faces) {
  std::map<int, double> radii;
  for (const int face : faces) {
    const auto half = std::ranges::find_if(faces, [&](int other) {
      return other != face && OnSameSurface(changes.graph.Face(other), changes.graph.Face(face));
    });
    if (half == faces.end()) continue;
    const std::optional<double> own = RadiusBetweenSides(changes.graph.Face(face));
    if (own) radii.emplace(face, radii.contains(*half) ? radii.at(*half) : *own);
  }
  return radii;
}

// Rounds that bend unevenly go as far as even ones would between the same sides, where the shapes of some got wider or
// narrower.
void ShiftRoughRounds(FaceChanges& changes, const Shapes& shapes, const std::vector<int>& faces,
                      const std::map<int, double>& halves) {
  constexpr double LONG = 4;  // times the radius; what is shorter fills a corner
  constexpr double SAME = 4e-3;
  std::vector<std::pair<double, int>> rounds;
  bool haveOthers = false;  // other radii
  for (const int face : faces) {
    const auto radius = halves.contains(face) ? std::nullopt : RadiusBetweenSides(changes.graph.Face(face));
    if (!radius || PatchNet(changes, face, 1).Length() < LONG * *radius) continue;
    const auto now = RadiusBetweenSides(shapes.at(face), FaceRange(changes.graph.Face(face)));
    rounds.emplace_back(*radius, face);
    haveOthers = haveOthers || !now || std::abs(*now - *radius) > SAME * *radius;
  }
  if (!haveOthers) return;
  std::ranges::sort(rounds, std::greater());  // small ones run along large ones
  for (const auto& [radius, face] : rounds) {
    const auto shifted = ShiftedAsRolled(changes, face, PatchNet(changes, face, 1).Old(), shapes.at(face), radius);
    if (shifted.IsNull()) continue;
    Set(changes, face, shifted, true);
    changes.hasShiftedRounds = true;
  }
}

// How far a shape lies from the neighbours that have their place, where it borders on them.
double MisfitOf(FaceChanges& changes, int face, const Handle(Geom_BSplineSurface) & shape, const Shapes& shapes) {
  double most = 0;
  for (const auto [link, other] : changes.Around(face)) {
    if (other < 0 || shapes.contains(other) || !changes.IsNearlySmooth(link)) continue;
    for (const double fraction : {0., 0.25, 0.5, 0.75, 1.}) {
      const gp_Pnt2d at = changes.OldParameter(link, face, fraction);
      const gp_Pnt point = shape->Value(at.X(), at.Y());
      const gp_Pnt2d hint = changes.HintFor(link, other, fraction);
      most = std::max(most, std::abs(changes.SheetOf(other).FootNear(point, hint).distance));
    }
  }
  return most;
}

// The balls that made some of the patches roll along their new sides. False: one could not, and has another size.
bool KeepRadii(FaceChanges& changes, const Shapes& shapes) {
  std::vector<std::pair<double, int>> rounds;
  std::vector<int> others;
  for (const auto& [face, shape] : shapes)
    if (const std::optional<double> radius = RadiusToKeep(changes, face))
      rounds.emplace_back(*radius, face);
    else
      others.push_back(face);
  const std::map<int, double> rough = RoughRadiiOf(changes, others);
  for (const auto& [face, radius] : rough) rounds.emplace_back(radius, face);
  std::ranges::sort(rounds, std::greater());  // small ones run along large ones
  if (changes.rules.rollsRounds) ShiftRoughRounds(changes, shapes, others, rough);
  return std::ranges::all_of(rounds, [&](const auto& each) {
    const auto [radius, face] = each;
    const Handle(Geom_BSplineSurface)& shape = shapes.at(face);
    Handle(Geom_BSplineSurface) rolled;
    if (changes.rules.rollsRounds) rolled = RolledAgain(changes, face, shape, radius);
    // What fills the width between two sides takes the new one.
    if (!rolled.IsNull() &&
        MisfitOf(changes, face, rolled, shapes) > MisfitOf(changes, face, shape, shapes) + LengthTolerance)
      return true;
    if (!rolled.IsNull()) Set(changes, face, rolled, true);
    return !rolled.IsNull() || rough.contains(face) || HasRadius(changes, face, shape, radius);
  });
}

// Rounds of some systems bend unevenly, but run into exact ones of their radius.
std::optional<double> RadiusBeside(FaceChanges& changes, int face) {
  for (const auto [link, other] : changes.Around(face)) {
    if (other < 0 || !changes.IsNearlySmooth(link)) continue;
    const double radius = TubeAt(changes.OldSheetOf(other), changes.OldPoint(link, 0.5)).radius;
    if (radius && HasRadius(changes, face, changes.OldSheetOf(face).Surface(), radius)) return radius;
  }
  return {};
}

// Whether nothing but a ball at its end has gone, which slides along a round.
bool Stays(FaceChanges& changes, int round, const std::set<int>& patches) {
  return std::ranges::all_of(changes.graph.NeighboursOf(round), [&](int beside) {
    return changes.OldSheetOf(beside).Type() == GeomAbs_Sphere || (!changes.Of(beside) && !patches.contains(beside));
  });
}

// Rounds along sides that are known already: their balls roll there at once, and only the other patches need a shape.
bool RollBeforeShaping(FaceChanges& changes, const std::set<int>& patches) {
  if (!changes.rules.rollsRounds) return false;
  std::set<int> others = patches;
  const std::map<int, double> rough = RoughRadiiOf(changes, {patches.begin(), patches.end()});
  for (const int face : patches) {
    std::optional<double> radius = RadiusToKeep(changes, face);
    if (!radius) radius = RadiusBeside(changes, face);
    if (!radius && rough.contains(face)) radius = rough.at(face);
    if (radius && (Stays(changes, face, patches) || RollAlongSides(changes, face, *radius))) others.erase(face);
  }
  const std::optional<Shapes> shapes = others.size() == patches.size() ? std::nullopt : FittingShapes(changes, others);
  if (shapes)
    for (const auto& [face, shape] : *shapes) Set(changes, face, shape, false);
  if (shapes && KeepRadii(changes, *shapes)) return true;
  for (int face : patches) changes.Drop(face);
  return false;
}

// Rounds that were rolled lie beside the shapes that they had with the other patches: these fit themselves to them.
void FitToRolled(FaceChanges& changes, const std::set<int>& patches, const Shapes& shapes) {
  constexpr double SAME = LengthTolerance / 10;
  const auto isRolled = [&](int face) { return changes.Of(face)->isRolled; };
  const auto hasLeft = [&](int link) {
    const int first = changes.Link(link).first, second = changes.Link(link).second;
    if (!patches.contains(first) || !patches.contains(second) || isRolled(first) == isRolled(second)) return false;
    const auto [rolled, other] = isRolled(first) ? std::pair{first, second} : std::pair{second, first};
    return std::ranges::any_of(std::array{0., 0.5, 1.}, [&](double fraction) {
      const gp_Pnt2d at = changes.OldParameter(link, other, fraction);
      const gp_Pnt point = shapes.at(other)->Value(at.X(), at.Y());
      return std::abs(changes.SheetOf(rolled).FootNear(point, changes.HintFor(link, rolled, fraction)).distance) > SAME;
    });
  };
  std::set<int> others;
  bool haveLeft = false;
  for (int face : patches) {
    if (isRolled(face)) continue;
    others.insert(face);
    haveLeft = haveLeft || std::ranges::any_of(changes.graph.LinksOf(face), hasLeft);
  }
  if (!haveLeft) return;
  if (const std::optional<Shapes> fitting = FittingShapes(changes, others))
    for (const auto& [face, shape] : *fitting) Set(changes, face, shape, false);
}

// Whether a face at an angle ends a round anywhere but across it, and goes its own way.
bool CutsOff(FaceChanges& changes, int link, int face) {
  const double straight = StrayAllowed(changes, link, face);
  const FaceRange range(changes.graph.Face(face));
  const gp_Pnt2d first = changes.OldParameter(link, face, 0), middle = changes.OldParameter(link, face, 0.5),
                 last = changes.OldParameter(link, face, 1);
  const auto isSame = [straight](double one, double other, double third, double length) {
    return std::max({one, other, third}) - std::min({one, other, third}) < straight * length;
  };
  return !changes.IsNearlySmooth(link) && !isSame(first.X(), middle.X(), last.X(), range.u2 - range.u1) &&
         !isSame(first.Y(), middle.Y(), last.Y(), range.v2 - range.v1);
}

}  // namespace

std::optional<double> RadiusOfRound(FaceChanges& changes, int face) {
  const std::optional<double> own = RadiusToKeep(changes, face);
  const std::optional<double> beside = own ? own : RadiusBeside(changes, face);
  return beside ? beside : RadiusBetweenSides(changes.graph.Face(face));
}

bool RollAlongSides(FaceChanges& changes, int face, double radius) {
  const Handle(Geom_BSplineSurface) rolled =
      changes.rules.rollsRounds ? RolledAgain(changes, face, PatchNet(changes, face, 1).Old(), radius) : nullptr;
  if (rolled.IsNull()) return false;
  Set(changes, face, rolled, true);
  return true;
}

bool ShapePatches(FaceChanges& changes, const std::set<int>& patches) {
  if (const std::optional<Shapes> shapes = FittingShapes(changes, patches)) {
    for (const auto& [face, shape] : *shapes) Set(changes, face, shape, false);
    if (!KeepRadii(changes, *shapes)) {
      for (int face : patches) changes.Drop(face);
      return false;
    }
    FitToRolled(changes, patches, *shapes);
  } else if (!RollBeforeShaping(changes, patches)) {
    return false;
  }
  // Also where two meet at an angle.
  for (int face : patches)
    for (int link : changes.Of(face) ? changes.graph.LinksOf(face) : std::vector<int>())
      if (!changes.Of(face)->isRolled || !CutsOff(changes, link, face)) changes.TakeAsSmooth(link);
  return true;
}

}  // namespace kernel
