#include "DraftFeaturesKernel.h"

#include <gp_Lin.hxx>
#include <numbers>

#include "BoxKernel.h"
#include "Cells.h"
#include "FaceRange.h"
#include "FormFeaturesKernel.h"
#include "GainKernel.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WeighedDirections.h"

inline namespace kernel {

namespace {

constexpr double SameAngle = SmoothAngle / 5;
constexpr double Steepest = std::numbers::pi / 9;        // what leans more is a slope
constexpr double LeastDraft = SmoothAngle * (1 - 1e-6);  // half a degree is a usual one, whatever its last digits

// Flat faces across the pull that a wall reaches, directly or over the fillets at its foot.
std::vector<int> FlatFacesBeside(const FaceGraph& graph, const std::vector<int>& walls, const gp_Dir& pull,
                                 const std::vector<SurfaceForm>& forms) {
  std::vector<int> found, seen = walls;
  for (size_t i = 0; i < seen.size(); ++i)
    for (const auto [link, next] : graph.Around(seen[i])) {
      if (next < 0 || std::ranges::find(seen, next) != seen.end()) continue;
      const bool flat = forms[next].kind == SurfaceKind::Plane;
      if (flat && forms[next].frame.Direction().IsParallel(pull, SmoothAngle))
        AddOnce(found, next);
      else if (!flat && i < walls.size() && KindOfEdge(graph, link) == EdgeKind::Smooth)
        seen.push_back(next);
    }
  return found;
}

// How long walls and a face run along each other.
double ContactLength(const FaceGraph& graph, const std::vector<int>& walls, int face) {
  double length = 0;
  for (const int link : graph.LinksOf(face))
    if (std::ranges::find(walls, graph.Across(link, face)) != walls.end())
      length += MeasureLength(graph.Edge(link)).amount;
  return length;
}

// Walls that drafted ones bend away from, with how far along `away` the edge between them lies: upright ones, or where
// a mould parts in the middle of a side, such as lean the other way.
std::vector<std::pair<int, double>> WallsBentFrom(const FaceGraph& graph, const std::vector<int>& walls,
                                                  const gp_Vec& away, const std::vector<SurfaceForm>& forms) {
  std::vector<std::pair<int, double>> found;
  for (const int wall : walls)
    for (const auto [link, next] : graph.Around(wall)) {
      if (next < 0 || std::ranges::find(walls, next) != walls.end()) continue;
      const auto heightAt = [&](int vertex) { return gp_Vec(graph.PointOf(vertex).XYZ()) * away; };
      const FaceGraph::Link& edge = graph.Links()[link];
      if ((forms[next].kind != SurfaceKind::Plane && forms[next].kind != SurfaceKind::Cone) ||
          std::abs(heightAt(edge.start) - heightAt(edge.end)) > LengthTolerance ||
          std::abs(BendAt(graph, link)) > std::numbers::pi / 4)  // folded back, not bent
        continue;
      const double lean = LeanOf(graph.Face(next), gp_Dir(away)).value_or(Steepest);
      if (lean < LeastDraft && lean > -Steepest) found.emplace_back(next, heightAt(edge.start));
    }
  return found;
}

// Where walls were turned: the flat faces across the pull where the body is widest, or the walls beside them there.
std::vector<int> NeutralFaces(const FaceGraph& graph, const std::vector<int>& walls, const gp_Dir& pull, double angle,
                              const std::vector<SurfaceForm>& forms) {
  const gp_Vec away = gp_Vec(pull) * (angle > 0 ? 1 : -1);
  std::vector<std::pair<int, double>> flat, bent = WallsBentFrom(graph, walls, away, forms);
  for (const int face : FlatFacesBeside(graph, walls, pull, forms))
    flat.emplace_back(face, gp_Vec(forms[face].frame.Location().XYZ()) * away);
  const auto keepWidest = [](std::vector<std::pair<int, double>>& faces) {
    double lowest = std::numeric_limits<double>::infinity();
    for (const auto& [face, at] : faces) lowest = std::min(lowest, at);
    std::erase_if(faces, [&](const auto& each) { return each.second > lowest + LengthTolerance; });
    return lowest;
  };
  const double lowestFlat = keepWidest(flat), lowestBent = keepWidest(bent);
  const auto contact = [&](const auto& faces, const std::vector<int>& with) {
    double length = 0;
    for (const auto& [face, at] : faces) length += ContactLength(graph, with, face);
    return length;
  };
  // At one height, slivers between fillets do not count against the wall.
  const bool bends = std::ranges::all_of(walls, [&](int wall) { return contact(bent, {wall}) > 0; }) &&
                     (lowestBent < lowestFlat - LengthTolerance || (lowestBent <= lowestFlat + LengthTolerance &&
                                                                    contact(flat, walls) < 0.1 * contact(bent, walls)));
  std::vector<int> neutral;
  for (const auto& [face, at] : bends ? bent : flat) AddOnce(neutral, face);
  return neutral;
}

// Their area, and where they face across a pull on the whole.
struct Walls {
  double area = 0;
  gp_Vec facing;
  int sides = 0;  // more than two when they can go around something

  void Add(const TopoDS_Face& face, double size, const gp_Dir& pull) {
    area += size;
    const SurfaceKind kind = FormOf(face).kind;
    if (kind != SurfaceKind::Plane && kind != SurfaceKind::Cone) return;
    const int places = kind == SurfaceKind::Plane ? 1 : 16;
    sides += places;
    const FaceRange range(face);
    for (int i = 0; i < places; ++i) {
      const gp_Vec normal(OutwardNormal(face, range.At((i + 0.5) / places, 0.5)));
      facing += (normal - gp_Vec(pull) * normal.Dot(pull)) * (size / places);
    }
  }
  void Add(const Walls& others) { area += others.area, facing += others.facing, sides += others.sides; }
  bool StandAcross() const { return facing.Magnitude() < 0.5 * area; }  // on opposite sides of something
  bool GoAround() const { return sides > 2 && facing.Magnitude() < 0.1 * area; }
};

// Whether the faces are the two sides of a thin wall, flat or round, that gets thinner by no more than an angle.
bool AreSidesOfWall(const TopoDS_Face& one, const TopoDS_Face& other, double taper = 0) {
  constexpr double Thin = 0.25;  // of how wide the sides are
  const SurfaceForm first = FormOf(one), second = FormOf(other);
  const bool areCones = first.kind == SurfaceKind::Cone && second.kind == SurfaceKind::Cone &&
                        gp_Lin(first.frame.Axis()).Distance(second.frame.Location()) < LengthTolerance;
  if (!areCones && (first.kind != SurfaceKind::Plane || second.kind != SurfaceKind::Plane)) return false;
  const auto isBehind = [&](const TopoDS_Face& side, const TopoDS_Face& wall) {
    const gp_Pnt inside = InnerPoint(side);
    const gp_Dir normal = OutwardNormal(side, inside);
    const SurfaceFoot foot = ProjectOnSurface(wall, inside);
    const double depth = -gp_Vec(inside, foot.point).Dot(normal);
    return depth > LengthTolerance && depth < Thin * std::sqrt(std::min(AreaOf(one), AreaOf(other))) &&
           OutwardNormal(wall, foot.parameter).IsOpposite(normal, taper + SameAngle) &&
           LocateInFace(wall, foot.parameter) <= 0;
  };
  return isBehind(other, one) || isBehind(one, other);
}

struct FlatWall {
  TopoDS_Face face;
  gp_Dir normal;
  double low, high;
};

// Whether a wall that leans otherwise stands behind one, before the other one comes: as where a tray's side faces away
// from a boss on its floor.
bool IsOtherBetween(const std::vector<FlatWall>& walls, const FlatWall& one, const FlatWall& other) {
  const gp_Pnt inside = InnerPoint(one.face);
  const auto depthOf = [&](const FlatWall& wall) {  // where the way into the material meets its plane
    return gp_Vec(inside, InnerPoint(wall.face)) * gp_Vec(wall.normal) / -one.normal.Dot(wall.normal);
  };
  const double farthest = depthOf(other);
  return std::ranges::any_of(walls, [&](const FlatWall& wall) {
    if (wall.normal.IsParallel(one.normal, SameAngle) || wall.normal.IsNormal(one.normal, SameAngle)) return false;
    const double depth = depthOf(wall);
    return depth > LengthTolerance && depth < farthest &&
           LocateInFace(wall.face, inside.Translated(gp_Vec(one.normal) * -depth)) <= 0;
  });
}

// Walls that face away from each other and are parallel are upright along another direction: the pull crosses them
// askew, unless they are the two sides of one thin wall. Only where a body parts do such walls lean for a mould, one
// above the other.
std::vector<TopoDS_Face> FacesAskew(const std::vector<DraftedWalls>& drafts, const gp_Dir& pull) {
  std::vector<FlatWall> walls;
  for (const DraftedWalls& draft : drafts)
    for (const TopoDS_Face& face : draft.faces)
      if (FormOf(face).kind == SurfaceKind::Plane) {
        const auto [low, high] = CornerReach(face, pull);
        walls.push_back({face, OutwardNormal(face, gp_Pnt2d(0, 0)), low, high});
      }
  std::vector<gp_Dir> askew;
  for (const FlatWall& wall : walls)
    if (std::ranges::any_of(walls, [&](const FlatWall& other) {
          const double common = std::min(wall.high, other.high) - std::max(wall.low, other.low);
          return other.normal.IsOpposite(wall.normal, SameAngle) &&
                 common > 0.5 * std::min(wall.high - wall.low, other.high - other.low) &&
                 !AreSidesOfWall(wall.face, other.face) && !IsOtherBetween(walls, wall, other) &&
                 !IsOtherBetween(walls, other, wall);
        }))
      askew.push_back(wall.normal);
  std::vector<TopoDS_Face> faces;  // with the others that are parallel to them, as a plate's top below that of a boss
  for (const FlatWall& wall : walls)
    if (std::ranges::any_of(askew, [&](const gp_Dir& each) { return each.IsParallel(wall.normal, SameAngle); }))
      faces.push_back(wall.face);
  return faces;
}

// The area of those that go around something, also where rounds stand between them.
double AreaAround(const FaceGraph& graph, const std::vector<DraftedWalls>& drafts, const std::vector<Walls>& walls) {
  std::vector<int> draftOf(graph.NbFaces(), -1);
  for (size_t i = 0; i < drafts.size(); ++i)
    for (const TopoDS_Face& face : drafts[i].faces) draftOf[graph.FindFace(face)] = int(i);
  Groups rings(drafts.size());
  for (int face = 0; face < graph.NbFaces(); ++face) {
    if (draftOf[face] >= 0 || FormOf(graph.Face(face)).kind == SurfaceKind::Plane) continue;
    int first = -1;
    for (const auto [link, next] : graph.Around(face)) {
      if (next < 0 || draftOf[next] < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      if (first >= 0 && std::abs(drafts[first].angle - drafts[draftOf[next]].angle) < SameAngle)
        rings.Join(first, draftOf[next]);
      first = draftOf[next];
    }
  }
  double area = 0;
  for (const std::vector<int>& ring : rings.Members()) {
    Walls all;
    for (const int i : ring) all.Add(walls[i]);
    if (all.GoAround()) area += all.area;
  }
  return area;
}

// Walls that lean alike on both sides keep their thickness only when both turn about one face, as the rim of a cup.
// Ribs between them turn about their own feet.
void TurnSidesOfWallsAlike(const FaceGraph& graph, const gp_Dir& pull, const std::vector<SurfaceForm>& forms,
                           std::vector<DraftedWalls>& drafts) {
  const auto numbersOf = [&](const std::vector<TopoDS_Face>& faces) {
    std::vector<int> numbers;
    for (const TopoDS_Face& face : faces) numbers.push_back(graph.FindFace(face));
    return numbers;
  };
  const auto commonOf = [&](const DraftedWalls& turned, const std::vector<TopoDS_Face>& walls) {
    std::vector<TopoDS_Face> common;
    for (const int face : FlatFacesBeside(graph, numbersOf(walls), pull, forms))
      if (HasCell(turned.neutral, graph.Face(face))) common.push_back(graph.Face(face));
    return common;
  };
  const auto hasBack = [](const TopoDS_Face& face, const std::vector<TopoDS_Face>& others, double taper = 0) {
    return std::ranges::any_of(others, [&](const TopoDS_Face& back) { return AreSidesOfWall(face, back, taper); });
  };
  std::vector<DraftedWalls> ribs;
  for (DraftedWalls& draft : drafts)
    for (const DraftedWalls& other : drafts) {
      if (std::abs(draft.angle + other.angle) > SameAngle) continue;
      std::vector<TopoDS_Face> sides, between;
      for (const TopoDS_Face& face : draft.faces) (hasBack(face, other.faces) ? sides : between).push_back(face);
      const auto isOfRib = [&](const TopoDS_Face& face) { return hasBack(face, between, 2 * std::abs(draft.angle)); };
      if (sides.empty() || !std::ranges::all_of(between, isOfRib) || !commonOf(draft, other.faces).empty()) continue;
      const std::vector<TopoDS_Face> common = commonOf(other, sides);
      if (common.empty()) continue;
      draft.neutral = common, draft.faces = sides;
      if (between.empty()) continue;
      DraftedWalls& rib = ribs.emplace_back(DraftedWalls{between, draft.angle, {}});
      for (const int face : NeutralFaces(graph, numbersOf(between), pull, rib.angle, forms))
        rib.neutral.push_back(graph.Face(face));
    }
  drafts.insert(drafts.end(), ribs.begin(), ribs.end());
}

}  // namespace

std::optional<double> LeanOf(const TopoDS_Face& face, const gp_Dir& pull) {
  const auto leanAt = [&](const gp_Pnt2d& at) {
    return std::asin(std::clamp(OutwardNormal(face, at).Dot(pull), -1.0, 1.0));
  };
  const FaceRange range(face);
  const double lean = leanAt(range.At(0.5, 0.5));
  if (FormOf(face).kind == SurfaceKind::Plane) return lean;
  for (double u : {0.05, 0.35, 0.7, 0.95})
    for (double v : {0.05, 0.6, 0.95})
      if (std::abs(leanAt(range.At(u, v)) - lean) > SameAngle) return {};
  return lean;
}

std::vector<DraftedWalls> RecogniseDrafts(const FaceGraph& graph, const gp_Dir& pull, double most) {
  std::vector<std::optional<double>> leans(graph.NbFaces());
  std::vector<SurfaceForm> forms(graph.NbFaces());
  for (int face = 0; face < graph.NbFaces(); ++face) {
    forms[face] = FormOf(graph.Face(face));
    const std::optional<double> lean = LeanOf(graph.Face(face), pull);
    if (lean && std::abs(*lean) >= LeastDraft && std::abs(*lean) <= most) leans[face] = lean;
  }
  Groups groups(graph.NbFaces());
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && leans[link.first] && leans[link.second] &&
        std::abs(*leans[link.first] - *leans[link.second]) < SameAngle)
      groups.Join(link.first, link.second);
  std::vector<DraftedWalls> drafts;
  for (const std::vector<int>& walls : groups.Members()) {
    if (!leans[walls[0]]) continue;
    DraftedWalls& draft = drafts.emplace_back();
    draft.angle = *leans[walls[0]];
    for (int wall : walls) draft.faces.push_back(graph.Face(wall));
    // A wall turned about its widest place loses material only; that is how designers do it.
    for (int face : NeutralFaces(graph, walls, pull, draft.angle, forms)) draft.neutral.push_back(graph.Face(face));
  }
  TurnSidesOfWallsAlike(graph, pull, forms, drafts);
  return drafts;
}

std::optional<gp_Dir> LikelyPull(const FaceGraph& graph) {
  std::vector<WeighedDirection> candidates;
  double total = 0;
  std::vector<double> areas(graph.NbFaces());
  for (int face = 0; face < graph.NbFaces(); ++face) {
    total += areas[face] = MeasureArea(graph.Face(face)).amount;
    if (FormOf(graph.Face(face)).kind == SurfaceKind::Plane)
      Weigh(candidates, OutwardNormal(graph.Face(face), gp_Pnt2d(0, 0)), areas[face]);
  }
  // Moulds open across the large flat faces.
  std::ranges::stable_sort(candidates, std::greater(), &WeighedDirection::weight);
  if (candidates.size() > 6) candidates.resize(6);
  // All walls get narrower the same way; against a drafted wall, the faces at its two ends lean towards each other.
  // Only a body that parts in the middle leans as much one way as the other. Few small walls count when they go around
  // something.
  std::optional<gp_Dir> best, parted, around;
  double most = 0.04 * total, mostParted = 0.1 * total, mostAround = 0;
  for (const WeighedDirection& candidate : candidates) {
    Walls inwards, outwards;
    const std::vector<DraftedWalls> drafts = RecogniseDrafts(graph, candidate.direction);
    const std::vector<TopoDS_Face> askew = FacesAskew(drafts, candidate.direction);
    std::vector<Walls> walls(drafts.size());
    double skipped = 0;
    for (size_t i = 0; i < drafts.size(); ++i) {
      for (const TopoDS_Face& face : drafts[i].faces)
        if (const double area = areas[graph.FindFace(face)]; std::ranges::find(askew, face) == askew.end())
          walls[i].Add(face, area, candidate.direction);
        else
          skipped += area;
      (drafts[i].angle > 0 ? inwards : outwards).Add(walls[i]);
    }
    if (skipped > inwards.area + outwards.area) continue;
    const double closed = AreaAround(graph, drafts, walls);
    const gp_Dir pull = inwards.area >= outwards.area ? candidate.direction : candidate.direction.Reversed();
    const double difference = std::abs(inwards.area - outwards.area), sum = inwards.area + outwards.area;
    if (difference > most) most = difference, best = pull;
    if (sum > mostParted && inwards.StandAcross() && outwards.StandAcross()) mostParted = sum, parted = pull;
    if (closed > mostAround) mostAround = closed, around = pull;
  }
  return best ? best : parted ? parted : around;
}

gp_Dir PullMeant(const FaceGraph& graph, const gp_Dir& given, double within) {
  std::vector<WeighedDirection> own;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const SurfaceForm form = FormOf(graph.Face(face));
    if (form.kind == SurfaceKind::Plane || form.kind == SurfaceKind::Cylinder)
      Weigh(own, form.frame.Direction(), MeasureArea(graph.Face(face)).amount);
  }
  const auto fitOf = [&](const gp_Dir& pull) {
    double area = 0;
    for (const auto& [direction, weight] : own)
      if (direction.IsParallel(pull, SameAngle) || direction.IsNormal(pull, SameAngle)) area += weight;
    return area;
  };
  within = std::min(within, std::numbers::pi - within);  // what may be pulled both ways is still pulled along it
  gp_Dir meant = given;
  double most = fitOf(given);
  for (const WeighedDirection& each : own) {
    const gp_Dir pull = each.direction * given < 0 ? each.direction.Reversed() : each.direction;
    if (pull.Angle(given) > within) continue;
    if (const double fit = fitOf(pull); fit > most) most = fit, meant = pull;
  }
  return meant;
}

std::vector<SideDraft> DraftsOfSideCores(const FaceGraph& graph, const gp_Dir& pull) {
  std::vector<SideDraft> found;
  std::vector<std::pair<gp_Dir, std::vector<DraftedWalls>>> known;  // by direction
  for (const FormFeature& form : RecogniseForms(graph)) {
    if (form.kind == FormKind::Hole || form.bases.size() != 1 || !IsFlat(form.bases[0])) continue;
    const gp_Dir out = OutwardNormal(form.bases[0], gp_Pnt2d(0, 0));
    if (out.IsParallel(pull, SmoothAngle)) continue;
    auto drafts = std::ranges::find_if(known, [&](const auto& one) { return one.first.IsEqual(out, SmoothAngle); });
    if (drafts == known.end()) drafts = known.insert(known.end(), {out, RecogniseDrafts(graph, out)});
    const auto isAround = [&](const DraftedWalls& draft) {
      return std::ranges::all_of(draft.faces, [&](const TopoDS_Face& face) { return HasCell(form.faces, face); }) &&
             std::ranges::all_of(form.contour, [&](const TopoDS_Edge& edge) {
               const FaceGraph::Link& link = graph.Links()[graph.FindLink(edge)];
               return HasCell(draft.faces, graph.Face(link.first)) || HasCell(draft.faces, graph.Face(link.second));
             });
    };
    for (const DraftedWalls& draft : drafts->second)
      if (isAround(draft)) found.push_back({out, draft});
  }
  return found;
}

}  // namespace kernel
