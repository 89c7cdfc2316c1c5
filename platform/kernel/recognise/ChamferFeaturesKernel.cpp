#include "ChamferFeaturesKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>

#include "FreeBevelsKernel.h"
#include "GroupsKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double Degree = ZavDegreeToRadian;

struct Border {
  int link, support;  // -1: free, which an end may be
  gp_Pnt middle;
  gp_Vec along;  // as the edge runs around the strip
  double bend = 0;
  double rounded = 0;  // how much a round took of the strip; the middle is where the edge was before
};

// How a flat or conical face would run across between its supports.
struct Direction {
  const SurfaceForm& form;
  gp_Vec across;  // of a plane

  // A cone is straight along its rulings.
  gp_Vec At(const gp_Pnt& point) const {
    if (form.kind == SurfaceKind::Plane) return across;
    const gp_Vec axis(form.frame.Direction()), from(form.frame.Location(), point);
    const gp_Vec radial = from - (from * axis) * axis;
    if (radial.Magnitude() < 1e-9) return axis;
    return std::cos(form.halfAngle) * axis + std::sin(form.halfAngle) * radial.Normalized();
  }
  double HeightOf(const gp_Pnt& point) const { return gp_Vec(form.frame.Location(), point) * At(point); }
};

double TrackLengthOf(const Bevel& strip) {
  double length = 0;
  for (const auto& track : strip.tracks)
    for (const TopoDS_Edge& edge : track) length += MeasureLength(edge).amount;
  return length;
}

template <class Cell>
bool Holds(const std::vector<Cell>& cells, const Cell& one) {
  return std::ranges::any_of(cells, [&](const Cell& each) { return each.IsSame(one); });
}

class ChamferRecogniser {
 public:
  explicit ChamferRecogniser(const FaceGraph& graph) : _Graph(graph), _ChamferOf(graph.NbFaces(), -1) {
    for (int face = 0; face < graph.NbFaces(); ++face) _Forms.push_back(FormOf(graph.Face(face)));
  }

  Chamfers Run() {
    std::vector<std::vector<Bevel>> strips;  // a short one may look like one in two directions
    for (int face = 0; face < _Graph.NbFaces(); ++face) strips.push_back(FindStrips(face));
    DropPiecesOfSides(strips);
    const auto countBevelled = [&](const Bevel& strip) {
      return std::count_if(std::begin(strip.supports), std::end(strip.supports), [&](const auto& side) {
        return std::ranges::all_of(side, [&](const TopoDS_Face& face) {
          const std::vector<Bevel>& beside = strips[_Graph.FindFace(face)];
          return !beside.empty() && std::ranges::none_of(beside, [&](auto& each) { return IsSideOfBar(each, strips); });
        });
      });
    };
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      const auto best = std::min_element(strips[face].begin(), strips[face].end(), [&](auto& a, auto& b) {
        return std::pair(countBevelled(a), -TrackLengthOf(a)) < std::pair(countBevelled(b), -TrackLengthOf(b));
      });
      // What two bevels leave between them is none itself.
      if (best == strips[face].end() || countBevelled(*best) == 2) continue;
      _ChamferOf[face] = static_cast<int>(_Found.chamfers.size());
      _Found.chamfers.push_back(*best);
    }
    AddBevelsOfBevels();
    CompleteRims();
    ContinueStrips();
    AddFreeStrips();
    ContinueStrips();  // these, too
    DropWallsBetweenRims();
    AddTwins();
    CompleteRims();
    AddTips();
    DropConesBetweenSlopes();
    while (HandSidesOn()) {
    }
    JoinChains();
    AddPiecesBehind();
    FindCorners();
    return std::move(_Found);
  }

 private:
  std::vector<int> OuterLinksOf(int face) const;
  // A small rest is what little a strip leaves of its supports.
  std::vector<Bevel> FindStrips(int face, bool allowsSmallRest = false) const;
  void LookBehindRound(int face, Border& border) const;
  void LookBehindBevel(int face, Border& border) const;
  std::optional<Bevel> MakeStrip(int face, const std::vector<Border>& borders, const Direction& direction,
                                 bool allowsSmallRest) const;
  bool IsAroundMouth(const Border& border) const;
  static bool AreLevel(const Border& one, const Border& other, const Direction& direction) {
    return std::abs(direction.HeightOf(one.middle) - direction.HeightOf(other.middle)) < LengthTolerance;
  }
  static bool AreInLine(const Border& one, const Border& other, const Direction& direction);
  double LengthOf(const Border& border) const { return MeasureLength(_Graph.Links()[border.link].edge).amount; }
  const Border& MostOf(const std::vector<const Border*>& borders, const Direction& direction) const;
  const Border& SideBehind(int face, const Border& longest, const std::vector<const Border*>& borders,
                           const Direction& direction, int side) const;
  bool IsMostlyFree(const std::vector<const Border*>& hidden, const std::vector<TopoDS_Edge>& tracks) const;
  bool IsFloorOrTop(int face, const Bevel& strip) const;
  bool IsTipOfPin(int face, const Bevel& strip) const;
  void DropPiecesOfSides(std::vector<std::vector<Bevel>>& strips) const;
  bool IsSideOfBar(const Bevel& strip, const std::vector<std::vector<Bevel>>& strips) const;
  bool RestsOnBevels(const Bevel& strip) const;
  bool GoesOnAround(const Bevel& strip) const;
  void AddBevelsOfBevels();
  void CompleteRims();
  bool IsStoredAsFreeForm(int face) const;
  bool IsRoundAcross(int face) const;
  void ContinueStrips();
  void AddFreeStrips();
  void Drop(const std::function<bool(const Bevel&)>& isNone);
  void DropWallsBetweenRims();
  void DropConesBetweenSlopes();
  void AddTwins();
  std::optional<Bevel> FindContinuation(int face, int entry, const Bevel& before) const;
  void MeasureOnRoundSupports(const Border* const (&borders)[2], Bevel& chamfer) const;
  bool StopsInside(const Border& end, const Bevel& strip) const;
  bool ReachesFurther(int support, const Border& from, double distance) const;
  double LengthBehind(int support, const Border& from, const gp_Vec& away) const;
  double RoundedOff(int support, const Border& from, const gp_Vec& away, double length) const;
  void AddTips();
  bool HandSidesOn();
  bool TakeSideOf(const Bevel& before, const TopoDS_Edge& end, Bevel& strip) const;
  void JoinChains();
  bool IsOnStrip(int face, int strip, const gp_Vec& along) const;
  std::optional<std::pair<int, int>> FindChamferAhead(int face, int border) const;
  void AddPiecesBehind();
  void FindCorners();

  // Each face is compared with all others: looking at it anew takes hundreds of times as long.
  bool OnSameSurface(int a, int b) const {
    return SameSurface(_Forms[a], _Forms[b]) ||
           (_Forms[a].kind == SurfaceKind::Free && kernel::OnSameSurface(_Graph.Face(a), _Graph.Face(b)));
  }

  const FaceGraph& _Graph;
  std::vector<SurfaceForm> _Forms;  // of the faces
  std::vector<int> _ChamferOf;      // of each face, or -1
  Chamfers _Found;
};

// Without the rims of what somebody cut into the strip.
std::vector<int> ChamferRecogniser::OuterLinksOf(int face) const {
  std::vector<int> links = _Graph.LinksOf(face);
  if (_Graph.Face(face).NbChildren() < 2) return links;
  TopTools_MapOfShape outer;
  TopExp::MapShapes(BRepTools::OuterWire(TopoDS::Face(_Graph.Face(face).Oriented(TopAbs_FORWARD))), outer);
  std::erase_if(links, [&](int link) { return !outer.Contains(_Graph.Links()[link].edge); });
  return links;
}

std::vector<Bevel> ChamferRecogniser::FindStrips(int face, bool allowsSmallRest) const {
  const SurfaceForm form = _Forms[face];
  if (form.kind != SurfaceKind::Plane && form.kind != SurfaceKind::Cone) return {};
  const std::vector<int> links = OuterLinksOf(face);
  if (links.size() < 4) return {};
  std::vector<Border> borders;
  for (int link : links) {
    const FaceGraph::Link& at = _Graph.Links()[link];
    const int support = at.crowded ? -1 : _Graph.Across(link, face);  // a wall between volumes ends it
    if (support == face) return {};
    const gp_Vec along(TangentAt(_Graph.EdgeOn(link, face), ParameterAt(at.edge, 0.5)));
    borders.push_back({link, support, MiddlePoint(at.edge), along, support < 0 ? 0 : BendAt(_Graph, link)});
    if (support < 0) continue;
    std::abs(borders.back().bend) < SmoothAngle ? LookBehindRound(face, borders.back())
                                                : LookBehindBevel(face, borders.back());
  }
  std::vector<Bevel> strips;
  const auto tryAcross = [&](const gp_Vec& across) {
    if (std::optional<Bevel> strip = MakeStrip(face, borders, {form, across}, allowsSmallRest))
      strips.push_back(std::move(*strip));
  };
  if (form.kind == SurfaceKind::Cone) return tryAcross({}), strips;
  // A plane has no direction of its own: its straight borders tell.
  const gp_Vec normal(OutwardNormal(_Graph.Face(face), gp_Pnt2d(0, 0)));
  std::vector<gp_Vec> tried;
  for (const Border& border : borders) {
    const auto parallel = [&](const gp_Vec& other) { return border.along.Crossed(other).Magnitude() < 1e-4; };
    if (std::any_of(tried.begin(), tried.end(), parallel)) continue;
    if (tried.size() == 6) break;
    tried.push_back(border.along);
    tryAcross(normal.Crossed(border.along));
  }
  return strips;
}

// Somebody may have rounded the border of a bevel. The round is tangent to both; the support begins behind it.
void ChamferRecogniser::LookBehindRound(int face, Border& border) const {
  const int round = border.support;
  const SurfaceForm form = _Forms[round];
  const double radius = form.kind == SurfaceKind::Cylinder ? form.radius
                        : form.kind == SurfaceKind::Torus  ? form.minorRadius
                                                           : 0;
  if (radius <= 0) return;
  const gp_Vec own(OutwardNormal(_Graph.Face(face), border.middle));
  const gp_Vec away = own.Crossed(-border.along);
  for (const int link : _Graph.LinksOf(round)) {
    const int behind = _Graph.Across(link, round);
    if (behind < 0 || behind == face || link == border.link || std::abs(BendAt(_Graph, link)) > SmoothAngle) continue;
    if (_Forms[behind].kind == form.kind) continue;
    const TopoDS_Edge &track = _Graph.Links()[border.link].edge, &end = _Graph.Links()[link].edge;
    const auto nearest = ProjectOnEdge(end, border.middle);
    const gp_Vec beside(TangentAt(track, ProjectOnEdge(track, nearest.point).parameter));
    if (std::abs(gp_Vec(TangentAt(end, nearest.parameter)) * beside) < 0.5) continue;  // there the round itself goes on
    const gp_Vec normal(OutwardNormal(_Graph.Face(behind), ParameterOn(_Graph.Face(behind), end, nearest.parameter)));
    if (std::abs(normal * border.along) > 1e-3) continue;
    const double bend = own.Angle(normal) * (normal * away > 0 ? 1 : -1);
    border.support = behind;
    border.bend = bend;
    border.rounded = radius * std::tan(std::abs(bend) / 2);
    border.middle.Translate(border.rounded * away);
    return;
  }
}

// Or bevelled it evenly, by much less.
void ChamferRecogniser::LookBehindBevel(int face, Border& border) const {
  constexpr double NARROW = 0.25;           // a share of its own width
  constexpr double STEEPEST = 55 * Degree;  // one that leaves its support more steeply is a slope of its own
  const int bevel = border.support;
  if (_Forms[face].kind != SurfaceKind::Plane || _Forms[bevel].kind != SurfaceKind::Plane ||
      !IsBendOfBevel(2 * border.bend) || 2 * border.bend > STEEPEST)
    return;
  const gp_Vec own(OutwardNormal(_Graph.Face(face), border.middle)), away = own.Crossed(-border.along);
  double width = 0;
  for (const int link : _Graph.LinksOf(face))
    width = std::max(width, gp_Vec(MiddlePoint(_Graph.Links()[link].edge), border.middle) * away);
  for (const int link : _Graph.LinksOf(bevel)) {
    const int behind = _Graph.Across(link, bevel);
    const TopoDS_Edge& edge = _Graph.Links()[link].edge;
    if (behind < 0 || behind == face || _Forms[behind].kind != SurfaceKind::Plane ||
        gp_Vec(TangentAt(edge, ParameterAt(edge, 0.5))).Crossed(border.along).Magnitude() > 1e-4 ||
        std::abs(BendAt(_Graph, link) - border.bend) > 0.1 * Degree)
      continue;
    const gp_Vec across(border.middle, ProjectOnEdge(edge, border.middle).point);
    const double cut = across.Magnitude() / (2 * std::cos(border.bend));  // off this face and off the one behind
    if (cut > NARROW * width) return;
    border.support = behind;
    border.bend *= 2;
    border.rounded = cut;
    border.middle.Translate(cut * away);
    return;
  }
}

// The sides of a nut cut the cone that was turned around its end in bows. It breaks none of their edges, and they are
// no bevels between such cones.
static bool RunsInBows(const Bevel& strip, const Direction& across, double width) {
  constexpr double UNEVEN = 0.02;  // a share of its width
  return std::ranges::any_of(strip.tracks, [&](const std::vector<TopoDS_Edge>& track) {
    return std::ranges::any_of(track, [&](const TopoDS_Edge& edge) {
      const auto heightAt = [&](double fraction) {
        return across.HeightOf(BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction)));
      };
      const double middle = heightAt(0.5), most = UNEVEN * width + LengthTolerance;
      return std::abs(heightAt(0) - middle) > most || std::abs(heightAt(1) - middle) > most;
    });
  });
}

// The border of a hole through the strip may run along it in its middle, but not all over.
static bool RunsAlong(const TopoDS_Edge& edge, const Direction& strip) {
  constexpr double Slack = 0.2;  // of a track that is bent a little
  const auto turnAt = [&](double fraction) {
    const gp_Pnt point = BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction));
    return std::abs(strip.At(point) * gp_Vec(TangentAt(edge, ParameterAt(edge, fraction))));
  };
  return turnAt(0.5) < 1e-3 && turnAt(0.1) < Slack && turnAt(0.9) < Slack;
}

std::optional<Bevel> ChamferRecogniser::MakeStrip(int face, const std::vector<Border>& borders,
                                                  const Direction& direction, bool allowsSmallRest) const {
  Bevel chamfer;
  chamfer.faces.push_back(_Graph.Face(face));
  const auto height = [&](const Border& border) { return direction.HeightOf(border.middle); };
  std::vector<const Border*> beside[2], hidden[2];
  for (const Border& border : borders) {
    const TopoDS_Edge& edge = _Graph.Links()[border.link].edge;
    const gp_Vec across = direction.At(border.middle);
    if (!RunsAlong(edge, direction)) {
      chamfer.ends.push_back(edge);
      continue;
    }
    const gp_Vec inwards = gp_Vec(OutwardNormal(_Graph.Face(face), border.middle)).Crossed(border.along);
    if (border.support < 0) return {};
    const int side = inwards * across > 0 ? 0 : 1;
    const bool isFree = IsBendOfBevel(border.bend);
    (isFree ? beside : hidden)[side].push_back(&border);
    if (!isFree) chamfer.ends.push_back(edge);
  }
  if (beside[0].empty() || beside[1].empty()) return {};
  const Border* first[2] = {nullptr, nullptr};
  const Border* longest[2] = {&MostOf(beside[0], direction), &MostOf(beside[1], direction)};
  const bool isConvex = longest[0]->bend * LengthOf(*longest[0]) + longest[1]->bend * LengthOf(*longest[1]) > 0;
  for (int side : {0, 1}) {
    if (isConvex && longest[side]->bend < 0) {  // of a rib that stands on the strip, and may be wide
      std::vector<const Border*> others = beside[side];
      std::erase_if(others, [](const Border* border) { return border->bend < 0; });
      if (!others.empty()) longest[side] = &MostOf(others, direction);
    }
    // A border in several pieces runs along one line. Others are those of what was cut into the strip or stands on it.
    const Border& most = isConvex ? SideBehind(face, *longest[side], beside[side], direction, side) : *longest[side];
    for (const Border* border : beside[side]) {
      const TopoDS_Edge& edge = _Graph.Links()[border->link].edge;
      if (!AreInLine(*border, most, direction)) {
        chamfer.ends.push_back(edge);
        continue;
      }
      if (!first[side]) first[side] = border;
      chamfer.tracks[side].push_back(edge);
      AddOnce(chamfer.supports[side], _Graph.Face(border->support));
    }
    std::erase_if(hidden[side], [&](const Border* slope) {
      return std::abs(slope->bend) > SmoothAngle && std::abs(slope->bend) < std::abs(most.bend) &&
             AreLevel(*slope, most, direction);
    });
  }
  const double bends[2] = {first[0]->bend, first[1]->bend};
  if (bends[0] * bends[1] < 0) return {};
  chamfer.convex = bends[0] > 0;
  for (int side : {0, 1})
    if (!IsMostlyFree(hidden[side], chamfer.tracks[side])) return {};

  // Strip and lost edge form a triangle across; its sides on the supports are what the designer typed in.
  const double width = height(*first[1]) - height(*first[0]);
  if (width <= 0) return {};  // what lies between them is a notch in the face
  if (RunsInBows(chamfer, direction, width)) return {};
  // Between wide rounds lies a side of the outline.
  if (first[0]->rounded + first[1]->rounded > width / 3) return {};
  const double angles[2] = {std::abs(bends[0]), std::abs(bends[1])};
  for (int side : {0, 1}) {
    chamfer.angles[side] = angles[side];
    chamfer.lengths[side] = width * std::sin(angles[1 - side]) / std::sin(angles[0] + angles[1]);
  }
  // A short one that stops inside the edge is a step of its own.
  if (TrackLengthOf(chamfer) < 4 * width &&
      std::any_of(borders.begin(), borders.end(), [&](const Border& end) { return StopsInside(end, chamfer); }))
    return {};
  if (IsFloorOrTop(face, chamfer) || IsTipOfPin(face, chamfer)) return {};
  if (first[0]->rounded + first[1]->rounded == 0) MeasureOnRoundSupports(first, chamfer);
  if (allowsSmallRest) return chamfer;
  // Where an outline bends twice, it has a side between: nobody breaks so blunt an edge, unless by a little.
  constexpr double Blunt = 55 * Degree, Little = 5;
  if (angles[0] + angles[1] < Blunt && !(ReachesFurther(first[0]->support, *first[0], Little * width) &&
                                         ReachesFurther(first[1]->support, *first[1], Little * width)))
    return {};
  // What takes away as much as it leaves is a shape of its own: the side of a nut, a wedge. Even chamfers may be
  // larger, and those of a square edge may run along a thin wall or leave little of a shaft's end.
  const auto leaves = [&](int side, double times) {
    return ReachesFurther(first[side]->support, *first[side], times * chamfer.lengths[side]);
  };
  const bool even = std::abs(angles[0] - angles[1]) < 0.1 * Degree;
  const auto isSquareWithin = [&](double off) { return even && std::abs(angles[0] - 45 * Degree) < off; };
  const bool isSquare = isSquareWithin(0.1 * Degree);
  const double enough = isSquare && direction.form.kind == SurfaceKind::Cone ? 0.5 : even ? 1.5 : 2;
  const bool fits[2] = {leaves(0, enough), leaves(1, enough)};
  // The less there is on one side, the more on the other. Sides may lean. Those around the mouth of a hole may also be
  // wider on one side.
  const auto fitsBeside = [&](int side) {
    const bool isMouth = IsAroundMouth(*first[1 - side]), isSquarish = isSquareWithin(5 * Degree);
    const bool hasWall = _Forms[first[side]->support].kind <= SurfaceKind::Cone;  // a round is none
    if (!isSquarish) return isMouth && hasWall && leaves(side, 1) && leaves(1 - side, 3);
    const bool isCone = direction.form.kind == SurfaceKind::Cone;  // around a low pin; else beside a ledge
    const std::array least = isMouth ? std::array{0.05, 3.} : isCone ? std::array{0.25, 3.} : std::array{0.4, 5.};
    const std::array<double, 2> rests[] = {least, {0.5, 4}, {0.7, 3.2}, {1, 2.4}};
    return std::ranges::any_of(rests,
                               [&](const auto& rest) { return leaves(side, rest[0]) && leaves(1 - side, rest[1]); });
  };
  // Square ones may leave as little of one side as they leave much of the other.
  const bool leavesAsMuch =
      isSquare && std::ranges::any_of(std::array{0.4, 0.45, 0.5, 0.55, 0.6, 0.7, 0.85, 1.}, [&](double rest) {
        return (leaves(0, rest) && leaves(1, 1 / rest)) || (leaves(1, rest) && leaves(0, 1 / rest));
      });
  if (!leavesAsMuch && ((!fits[0] && !fitsBeside(0)) || (!fits[1] && !fitsBeside(1)))) return {};
  return chamfer;
}

// Whether a support has a hole there, and slants down into it alike all around.
bool ChamferRecogniser::IsAroundMouth(const Border& border) const {
  const TopoDS_Face support = TopoDS::Face(_Graph.Face(border.support).Oriented(TopAbs_FORWARD));
  if (border.bend < 0) return false;  // the foot of a boss
  if (_Forms[border.support].kind != SurfaceKind::Plane || support.NbChildren() < 2) return false;
  const TopoDS_Wire outline = BRepTools::OuterWire(support);
  const TopoDS_Edge& edge = _Graph.Links()[border.link].edge;
  const auto slantsAlike = [&](const TopoDS_Shape& other) {
    const int link = _Graph.FindLink(other);
    return link >= 0 && !_Graph.Links()[link].crowded && _Graph.Across(link, border.support) >= 0 &&
           std::abs(BendAt(_Graph, link) - border.bend) < Degree;
  };
  for (TopoDS_Iterator mouth(support); mouth.More(); mouth.Next()) {
    TopTools_MapOfShape edges;
    for (TopoDS_Iterator each(mouth.Value()); each.More(); each.Next()) edges.Add(each.Value());
    if (edges.Contains(edge))
      return !mouth.Value().IsSame(outline) && std::all_of(edges.cbegin(), edges.cend(), slantsAlike);
  }
  return false;  // rounded there
}

// Whether they lie on one line beside the strip and lead to sides that lean alike.
bool ChamferRecogniser::AreInLine(const Border& one, const Border& other, const Direction& direction) {
  return std::abs(one.bend - other.bend) < Degree && AreLevel(one, other, direction);
}

// The one whose line is the longest: a gusset, a post or a pad on the rest does not count. The more a side bends away
// there, the more it tells: a slope may begin right at the border.
const Border& ChamferRecogniser::MostOf(const std::vector<const Border*>& borders, const Direction& direction) const {
  const auto weightInLine = [&](const Border* border) {
    double length = 0;
    for (const Border* other : borders)
      if (AreInLine(*border, *other, direction)) length += LengthOf(*other);
    return length * std::abs(border->bend);
  };
  return borders.size() == 1 ? *borders[0] : **std::ranges::max_element(borders, {}, weightInLine);
}

// Slopes that begin right at the border may take up most of it. They stand on the wall between them, which bends away
// the most there. The floor of a groove across the strip may be longer than the top that it was cut into, too: that
// lies further out.
const Border& ChamferRecogniser::SideBehind(int face, const Border& longest, const std::vector<const Border*>& borders,
                                            const Direction& direction, int side) const {
  const auto isLargest = [&](int support, int other) {
    const auto areaOf = [&](int of) { return MeasureArea(_Graph.Face(of)).amount; };
    return areaOf(support) > std::max(areaOf(other), areaOf(face));
  };
  const Border* behind = &longest;
  for (const Border* border : borders) {
    const double out = direction.HeightOf(border->middle) - direction.HeightOf(behind->middle);
    const bool isFurtherOut = (side == 1 ? out : -out) > LengthTolerance;
    if (isFurtherOut ? std::abs(border->bend - behind->bend) < Degree && isLargest(border->support, behind->support)
                     : border->bend > behind->bend && AreLevel(*border, *behind, direction))
      behind = border;
  }
  return *behind;
}

// Whether hidden parts of a border are the smaller part: something stands before the strip there, as the pins along a
// board do, or is cut into it.
bool ChamferRecogniser::IsMostlyFree(const std::vector<const Border*>& hidden,
                                     const std::vector<TopoDS_Edge>& tracks) const {
  double rest = 0;
  for (const TopoDS_Edge& track : tracks) rest += MeasureLength(track).amount;
  for (const Border* border : hidden) rest -= LengthOf(*border);
  return rest > 0;
}

// Whether both supports lead steeply to sides that face as the strip does: it is the floor of a groove then, or the top
// of a rib.
bool ChamferRecogniser::IsFloorOrTop(int face, const Bevel& strip) const {
  constexpr double Steep = 50 * Degree;
  if (_Forms[face].kind != SurfaceKind::Plane) return false;
  const gp_Pnt inside = PointAt(_Graph.Face(face), InnerParameter(_Graph.Face(face)));
  const gp_Dir normal = OutwardNormal(_Graph.Face(face), inside);
  const auto facesAlike = [&](int other) {
    const TopoDS_Face& at = _Graph.Face(other);
    if (FormOf(at).kind != SurfaceKind::Plane) return false;
    const gp_Pnt place = PointAt(at, InnerParameter(at));
    return OutwardNormal(at, place).IsEqual(normal, SmoothAngle) &&
           std::abs(gp_Vec(inside, place) * gp_Vec(normal)) > LengthTolerance;
  };
  const auto leadsThere = [&](const TopoDS_Face& support) {
    const int own = _Graph.FindFace(support);
    return std::ranges::any_of(_Graph.LinksOf(own), [&](int link) {
      const int beyond = _Graph.Across(link, own);
      return beyond >= 0 && facesAlike(beyond);
    });
  };
  return strip.angles[0] > Steep && strip.angles[1] > Steep && std::ranges::any_of(strip.supports[0], leadsThere) &&
         std::ranges::any_of(strip.supports[1], leadsThere);
}

// Whether steep supports lead to opposite sides that stand square to the strip: these slopes taper the end of a pin. On
// a block with all its edges bevelled, what stands so are other bevels, smaller than the sides between.
bool ChamferRecogniser::IsTipOfPin(int face, const Bevel& strip) const {
  constexpr double Steep = 45.5 * Degree;
  if (_Forms[face].kind != SurfaceKind::Plane || strip.angles[0] < Steep || strip.angles[1] < Steep) return false;
  const auto normalOf = [&](int flat) { return gp_Vec(OutwardNormal(_Graph.Face(flat), gp_Pnt2d(0, 0))); };
  const gp_Vec up = normalOf(face);
  const auto hasSideBehind = [&](int side) {
    const int support = _Graph.FindFace(strip.supports[side].front());
    if (_Forms[support].kind != SurfaceKind::Plane) return false;
    const gp_Vec slope = normalOf(support), outwards = (slope - slope * up * up).Normalized();
    return std::ranges::any_of(_Graph.LinksOf(support), [&](int link) {
      const int behind = _Graph.Across(link, support);
      return behind >= 0 && _Forms[behind].kind == SurfaceKind::Plane && normalOf(behind).Angle(outwards) < Degree &&
             MeasureArea(_Graph.Face(behind)).amount > MeasureArea(_Graph.Face(support)).amount;
    });
  };
  return hasSideBehind(0) && hasSideBehind(1);
}

// What slanted grooves leave of a flat side between them looks like a bevel. Most of that side does not.
void ChamferRecogniser::DropPiecesOfSides(std::vector<std::vector<Bevel>>& strips) const {
  struct Side {
    gp_Pln plane;
    std::vector<int> strips;
    double asStrips = 0, others = 0;
  };
  std::vector<Side> sides;
  const auto planeOf = [&](int face) {
    const TopoDS_Face& at = _Graph.Face(face);
    const gp_Pnt inside = PointAt(at, InnerParameter(at));
    return gp_Pln(inside, OutwardNormal(at, inside));
  };
  const auto isOn = [](const gp_Pln& plane, const Side& side) {
    return plane.Axis().Direction().IsEqual(side.plane.Axis().Direction(), 1e-6) &&
           side.plane.Distance(plane.Location()) < LengthTolerance;
  };
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    if (strips[face].empty() || !strips[face][0].convex || _Forms[face].kind != SurfaceKind::Plane) continue;
    const gp_Pln plane = planeOf(face);
    const auto known = std::ranges::find_if(sides, [&](const Side& side) { return isOn(plane, side); });
    Side& side = known == sides.end() ? sides.emplace_back(Side{plane, {}}) : *known;
    side.strips.push_back(face);
    side.asStrips += MeasureArea(_Graph.Face(face)).amount;
  }
  for (int face = 0; !sides.empty() && face < _Graph.NbFaces(); ++face) {
    if (!strips[face].empty() || _Forms[face].kind != SurfaceKind::Plane) continue;
    const gp_Pln plane = planeOf(face);
    for (Side& side : sides)
      if (isOn(plane, side)) side.others += MeasureArea(_Graph.Face(face)).amount;
  }
  for (const Side& side : sides)
    if (side.others > side.asStrips)
      for (const int face : side.strips) strips[face].clear();
}

static bool Touches(const std::vector<TopoDS_Edge>& edges, const TopoDS_Shape& corner) {
  return std::any_of(edges.begin(), edges.end(), [&](const TopoDS_Edge& edge) {
    for (TopoDS_Iterator vertex(edge); vertex.More(); vertex.Next())
      if (vertex.Value().IsSame(corner)) return true;
    return false;
  });
}

static double WidthOf(const Bevel& strip) {
  return strip.lengths[0] + strip.lengths[1];
}

// The sides of a bar with wide bevels look like bevels between these, too, but are wider.
bool ChamferRecogniser::IsSideOfBar(const Bevel& strip, const std::vector<std::vector<Bevel>>& strips) const {
  constexpr double Wider = 1.5;
  return std::ranges::all_of(strip.supports, [&](const auto& side) {
    return std::ranges::all_of(side, [&](const TopoDS_Face& face) {
      return std::ranges::any_of(strips[_Graph.FindFace(face)],
                                 [&](const Bevel& other) { return Wider * WidthOf(other) < WidthOf(strip); });
    });
  });
}

static bool IsOnTrack(const Bevel& strip, const TopoDS_Shape& corner) {
  return Touches(strip.tracks[0], corner) || Touches(strip.tracks[1], corner);
}

bool ChamferRecogniser::RestsOnBevels(const Bevel& strip) const {
  const auto isBevel = [&](const TopoDS_Face& support) { return _ChamferOf[_Graph.FindFace(support)] >= 0; };
  return std::ranges::any_of(strip.supports, [&](const auto& side) { return std::ranges::any_of(side, isBevel); });
}

// Whether a bevel beside its end runs along the same support, and is as wide there.
bool ChamferRecogniser::GoesOnAround(const Bevel& strip) const {
  const int face = _Graph.FindFace(strip.faces[0]);
  if (RestsOnBevels(strip)) return false;
  return std::any_of(strip.ends.begin(), strip.ends.end(), [&](const TopoDS_Edge& end) {
    const int next = _Graph.Across(_Graph.FindLink(end), face);
    if (next < 0 || _ChamferOf[next] < 0) return false;
    const Bevel& other = _Found.chamfers[_ChamferOf[next]];
    for (int one : {0, 1})
      for (int two : {0, 1})
        if (strip.convex == other.convex && strip.supports[one].front().IsSame(other.supports[two].front()))
          return std::abs(strip.lengths[one] - other.lengths[two]) < LengthTolerance &&
                 std::abs(strip.lengths[1 - one] - other.lengths[1 - two]) < LengthTolerance;
    return false;
  });
}

// Those that lie between a strip and its support, and may leave little of the strip.
void ChamferRecogniser::AddBevelsOfBevels() {
  for (size_t i = 0; i < _Found.chamfers.size(); ++i) {  // it grows meanwhile
    const Bevel strip = _Found.chamfers[i];
    const int face = _Graph.FindFace(strip.faces[0]);
    for (const int side : {0, 1})
      for (const TopoDS_Edge& track : strip.tracks[side]) {
        const int between = _Graph.Across(_Graph.FindLink(track), face);
        if (between < 0 || _ChamferOf[between] >= 0 || Holds(strip.supports[side], _Graph.Face(between))) continue;
        for (Bevel& bevel : FindStrips(between, true)) {
          if (!Holds(bevel.supports[0], strip.faces[0]) && !Holds(bevel.supports[1], strip.faces[0])) continue;
          _ChamferOf[between] = static_cast<int>(_Found.chamfers.size());
          _Found.chamfers.push_back(std::move(bevel));
          break;
        }
      }
  }
}

// Close to a border a bevel may leave less than it takes. The others around the same rim tell that it is one.
void ChamferRecogniser::CompleteRims() {
  for (size_t i = 0; i < _Found.chamfers.size(); ++i)  // it grows meanwhile
    for (const TopoDS_Edge& end : std::vector(_Found.chamfers[i].ends)) {
      const int next = _Graph.Across(_Graph.FindLink(end), _Graph.FindFace(_Found.chamfers[i].faces[0]));
      if (next < 0 || _ChamferOf[next] >= 0) continue;
      for (Bevel& strip : FindStrips(next, true)) {
        if (!GoesOnAround(strip)) continue;
        _ChamferOf[next] = static_cast<int>(_Found.chamfers.size());
        _Found.chamfers.push_back(std::move(strip));
        break;
      }
    }
}

// On the other side of a slot a bevel may leave less than it takes, too, and so inside a ring.
void ChamferRecogniser::AddTwins() {
  const auto isTwin = [this](const Bevel& strip, const Bevel& other) {
    for (int one : {0, 1})
      for (int two : {0, 1})
        if (strip.convex == other.convex && std::abs(strip.lengths[one] - other.lengths[two]) < LengthTolerance &&
            std::abs(strip.lengths[1 - one] - other.lengths[1 - two]) < LengthTolerance &&
            OnSameSurface(_Graph.FindFace(strip.supports[one].front()), _Graph.FindFace(other.supports[two].front())))
          return true;
    return false;
  };
  const size_t count = _Found.chamfers.size();
  for (int face = 0; count > 0 && face < _Graph.NbFaces(); ++face) {
    if (_ChamferOf[face] >= 0 || (_Forms[face].kind != SurfaceKind::Plane && _Forms[face].kind != SurfaceKind::Cone))
      continue;
    for (Bevel& strip : FindStrips(face, true)) {
      const auto known = _Found.chamfers.begin();
      if (RestsOnBevels(strip) ||
          std::none_of(known, known + count, [&](const Bevel& other) { return isTwin(strip, other); }))
        continue;
      _ChamferOf[face] = static_cast<int>(_Found.chamfers.size());
      _Found.chamfers.push_back(std::move(strip));
      break;
    }
  }
}

// A piece of one may be as good as flat.
bool ChamferRecogniser::IsStoredAsFreeForm(int face) const {
  return GeomAdaptor_Surface(BRep_Tool::Surface(_Graph.Face(face))).GetType() >= GeomAbs_BezierSurface;
}

// Where a rounded rim runs across a bevel, the round there is as wide all along as that, and continues it. What lies
// beyond its end runs on smoothly into the rounds beside it, too.
bool ChamferRecogniser::IsRoundAcross(int face) const {
  const auto isSmooth = [&](int link) { return KindOfEdge(_Graph, link) == EdgeKind::Smooth; };
  const std::vector<int>& borders = _Graph.LinksOf(face);
  const auto isBeside = [&](int other) {
    return std::ranges::any_of(borders, [&](int at) { return _Graph.Across(at, face) == other && !isSmooth(at); });
  };
  return std::ranges::any_of(borders, [&](int end) {
    const int beyond = _Graph.Across(end, face);
    return beyond >= 0 && isSmooth(end) && std::ranges::any_of(_Graph.LinksOf(beyond), [&](int link) {
             const int next = _Graph.Across(link, beyond);
             return next >= 0 && next != face && isSmooth(link) && isBeside(next);
           });
  });
}

// Whether a strip goes on as wide as it begins.
static bool KeepsWidth(const Bevel& strip, const TopoDS_Edge& entry) {
  constexpr double Alike = 0.02;
  const double width = MeasureLength(entry).amount;
  return std::ranges::all_of(
      strip.ends, [&](const TopoDS_Edge& end) { return std::abs(MeasureLength(end).amount - width) < Alike * width; });
}

// Over the end of a fillet a chamfer runs on as a free form, and beside a rough wall it may have passed for none.
void ChamferRecogniser::ContinueStrips() {
  for (size_t i = 0; i < _Found.chamfers.size(); ++i) {
    const Bevel before = _Found.chamfers[i];
    const int face = _Graph.FindFace(before.faces[0]);
    for (const TopoDS_Edge& end : before.ends) {
      const int link = _Graph.FindLink(end), next = _Graph.Across(link, face);
      if (next < 0 || _ChamferOf[next] >= 0 || KindOfEdge(_Graph, link) != EdgeKind::Smooth) continue;
      std::optional<Bevel> strip = FindContinuation(next, link, before);
      const bool isStraight = _Forms[next].kind == SurfaceKind::Plane || _Forms[next].kind == SurfaceKind::Cone;
      if (!strip || !(IsStoredAsFreeForm(next) || (isStraight && KeepsWidth(*strip, end)))) continue;
      if (IsRoundAcross(next)) continue;
      _ChamferOf[next] = static_cast<int>(_Found.chamfers.size());
      _Found.chamfers.push_back(std::move(*strip));
    }
  }
}

void ChamferRecogniser::AddFreeStrips() {
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    if (_ChamferOf[face] >= 0) continue;
    std::optional<Bevel> strip = FindFreeBevel(_Graph, face);
    if (!strip || IsRoundAcross(face) || !FindStrips(face, true).empty()) continue;  // those were judged before
    _ChamferOf[face] = static_cast<int>(_Found.chamfers.size());
    _Found.chamfers.push_back(std::move(*strip));
  }
}

// A wall between the bevels of its two rims looks like one as well, but is wider: a free form, or what continues it.
void ChamferRecogniser::DropWallsBetweenRims() {
  const auto isWall = [&](const Bevel& strip) {
    return std::ranges::all_of(strip.supports, [&](const auto& side) {
      return std::ranges::all_of(side, [&](const TopoDS_Face& support) {
        const int beside = _ChamferOf[_Graph.FindFace(support)];
        return beside >= 0 && WidthOf(_Found.chamfers[beside]) < WidthOf(strip);
      });
    });
  };
  // With a slope on its other side it has one rim, behind which the solid turns too far for a bevel.
  const auto isRimmed = [&](const Bevel& strip) {
    return std::ranges::any_of(strip.supports, [&](const auto& side) {
      const int beside = _ChamferOf[_Graph.FindFace(side.front())];
      if (beside < 0) return false;
      const Bevel& rim = _Found.chamfers[beside];
      return WidthOf(rim) < WidthOf(strip) && !IsBendOfBevel(rim.angles[0] + rim.angles[1]) &&
             std::ranges::any_of(rim.supports, [&](const auto& support) { return Holds(support, strip.faces[0]); });
    });
  };
  Drop([&](const Bevel& strip) { return isWall(strip) || isRimmed(strip); });
}

void ChamferRecogniser::Drop(const std::function<bool(const Bevel&)>& isNone) {
  std::vector<Bevel> kept;
  std::vector<int> next;
  for (const Bevel& strip : _Found.chamfers) {
    next.push_back(isNone(strip) ? -1 : static_cast<int>(kept.size()));
    if (next.back() >= 0) kept.push_back(strip);
  }
  for (int& chamfer : _ChamferOf)
    if (chamfer >= 0) chamfer = next[chamfer];
  _Found.chamfers = std::move(kept);
}

// Where slopes lead down to a floor, a cone between them is one, too, also where it meets the mouth of a bore there.
void ChamferRecogniser::DropConesBetweenSlopes() {
  constexpr double Rough = 5 * Degree;  // in files they run on into each other no better
  const auto isSlope = [&](int face, int side) {
    const auto bendsTo = [&](int link, int beside, bool up) {
      const double bend = BendAt(_Graph, link);
      return IsBendOfBevel(bend) && (up ? bend > 0 && beside == side : bend < 0);
    };
    const auto has = [&](bool up) {
      return std::ranges::any_of(_Graph.LinksOf(face), [&](int link) {
        const int beside = _Graph.Across(link, face);
        return beside >= 0 && bendsTo(link, beside, up);
      });
    };
    return _ChamferOf[face] < 0 && _Forms[face].kind == SurfaceKind::Plane && has(true) && has(false);
  };
  Drop([&](const Bevel& strip) {
    const int face = _Graph.FindFace(strip.faces[0]);
    if (_Forms[face].kind != SurfaceKind::Cone || !strip.convex || strip.ends.size() < 2) return false;
    return std::ranges::all_of(strip.ends, [&](const TopoDS_Edge& end) {
      const int link = _Graph.FindLink(end), next = _Graph.Across(link, face);
      return next >= 0 && std::abs(BendAt(_Graph, link)) < Rough &&
             std::ranges::any_of(strip.supports, [&](const std::vector<TopoDS_Face>& side) {
               return isSlope(next, _Graph.FindFace(side.front()));
             });
    });
  });
}

std::optional<Bevel> ChamferRecogniser::FindContinuation(int face, int entry, const Bevel& before) const {
  constexpr double Steepest = 85 * Degree;  // over a round wall, as where a bore leaves through a rounded edge
  const auto breaks = [&](double bend) {
    return bend > 0 && (IsBendOfBevel(bend) || (IsStoredAsFreeForm(face) && bend > SmoothAngle && bend < Steepest));
  };
  Bevel chamfer;
  chamfer.faces.push_back(_Graph.Face(face));
  chamfer.convex = before.convex;
  for (int side : {0, 1}) chamfer.lengths[side] = before.lengths[side], chamfer.angles[side] = before.angles[side];
  // At a mitre the strip before may have lost one of its sides already: the other one tells.
  const TopoDS_Edge& across = _Graph.Links()[entry].edge;
  const TopoDS_Vertex corners[2] = {TopExp::FirstVertex(across), TopExp::LastVertex(across)};
  const bool isTurned = Touches(before.tracks[0], corners[1]) || Touches(before.tracks[1], corners[0]);
  for (int link : _Graph.LinksOf(face)) {
    const TopoDS_Edge& edge = _Graph.Links()[link].edge;
    const int support = _Graph.Across(link, face);
    int side = -1;
    if (link != entry && support >= 0)
      for (int corner : {0, 1})
        if (Touches({edge}, corners[corner])) side = isTurned ? 1 - corner : corner;
    const double bend = side < 0 ? 0 : BendAt(_Graph, link) * (before.convex ? 1 : -1);
    if (!breaks(bend)) {
      chamfer.ends.push_back(edge);
    } else {
      chamfer.tracks[side].push_back(edge);
      AddOnce(chamfer.supports[side], _Graph.Face(support));
    }
  }
  if (chamfer.tracks[0].empty() || chamfer.tracks[1].empty()) return {};
  return chamfer;
}

// Supports that bend run on as arcs, which meet elsewhere than their tangents do.
void ChamferRecogniser::MeasureOnRoundSupports(const Border* const (&borders)[2], Bevel& chamfer) const {
  struct Arc {
    gp_Vec start, tangent, normal;
    double curvature;
    gp_Vec At(double s) const {
      return std::abs(curvature * s) < 1e-9 ? start + s * tangent
                                            : start + std::sin(curvature * s) / curvature * tangent +
                                                  (1 - std::cos(curvature * s)) / curvature * normal;
    }
    gp_Vec Along(double s) const { return std::cos(curvature * s) * tangent + std::sin(curvature * s) * normal; }
  } arcs[2];
  for (int side : {0, 1}) {
    const Border& border = *borders[side];
    const TopoDS_Face& support = _Graph.Face(border.support);
    const TopoDS_Edge edge = _Graph.EdgeOn(border.link, border.support);
    const gp_Pnt2d at = ParameterOn(support, edge, ParameterAt(edge, 0.5));
    const gp_Vec normal(OutwardNormal(support, at)), tangent = normal.Crossed(border.along).Normalized();
    arcs[side] = {gp_Vec(gp_Pnt(), border.middle), tangent, normal,
                  EvaluateFace(support, at).CurvatureAlong(gp_Dir(tangent))};
  }
  if (std::abs(arcs[0].curvature) + std::abs(arcs[1].curvature) < 1e-9) return;
  arcs[1].start -= (arcs[1].start - arcs[0].start) * borders[0]->along * borders[0]->along;  // in one plane
  double s[2] = {chamfer.lengths[0], chamfer.lengths[1]};
  for (int step = 0; step < 10; ++step) {
    const gp_Vec one = arcs[0].Along(s[0]), other = arcs[1].Along(s[1]), gap = arcs[1].At(s[1]) - arcs[0].At(s[0]);
    const gp_Vec turn = one.Crossed(other);
    if (turn.SquareMagnitude() < 1e-6) return;
    s[0] += gap.Crossed(other) * turn / turn.SquareMagnitude();
    s[1] += gap.Crossed(one) * turn / turn.SquareMagnitude();
  }
  for (int side : {0, 1})
    if (!(s[side] > chamfer.lengths[side] / 2 && s[side] < chamfer.lengths[side] * 2)) return;
  for (int side : {0, 1}) chamfer.lengths[side] = (arcs[side].At(s[side]) - arcs[side].start).Magnitude();
}

// Whether a wall stands across the strip that both supports go on behind. What leans on one of them as the strip does
// is the next bevel around an inner corner.
bool ChamferRecogniser::StopsInside(const Border& end, const Bevel& strip) const {
  const double sign = strip.convex ? 1 : -1;
  if (end.support < 0 || end.bend * sign > -SmoothAngle) return false;
  int beside = 0;
  for (int side : {0, 1}) {
    bool isBeside = false;
    for (int link : _Graph.LinksOf(end.support)) {
      const int support = _Graph.Across(link, end.support);
      if (support < 0 || !Holds(strip.supports[side], _Graph.Face(support))) continue;
      const double bend = BendAt(_Graph, link) * sign;
      if (std::abs(bend - strip.angles[side]) < Degree) return false;
      isBeside = isBeside || bend > SmoothAngle;
    }
    beside += isBeside;
  }
  return beside == 2;
}

// Whether a support goes on for some distance behind the strip. A groove across does not end it, and neither does a
// bevel on its other side.
bool ChamferRecogniser::ReachesFurther(int support, const Border& from, double distance) const {
  const gp_Vec away = gp_Vec(OutwardNormal(_Graph.Face(support), from.middle)).Crossed(-from.along);
  const double enough = distance * (1 - 1e-6), own = LengthBehind(support, from, away);
  if (own > enough || own + RoundedOff(support, from, away, own) > enough) return true;
  if (_Forms[support].kind != SurfaceKind::Plane) return false;
  const bool isLand = own < enough / 3;  // between two bevels that have grown together
  for (int link : isLand ? std::vector<int>() : _Graph.LinksOf(support)) {
    const int bevel = _Graph.Across(link, support);
    const TopoDS_Edge& edge = _Graph.Links()[link].edge;
    const auto isAlong = [&](const TopoDS_Edge& other) {
      return gp_Vec(TangentAt(other, ParameterAt(other, 0.5))).Crossed(from.along).Magnitude() < 1e-4;
    };
    if (bevel < 0 || gp_Vec(from.middle, MiddlePoint(edge)) * away < own * (1 - 1e-6) || !isAlong(edge)) continue;
    for (int next : _Graph.LinksOf(bevel)) {
      const TopoDS_Edge& far = _Graph.Links()[next].edge;
      if (next == link || _Graph.Across(next, bevel) < 0 || !isAlong(far)) continue;
      const double bends[2] = {BendAt(_Graph, link), BendAt(_Graph, next)};
      const bool isBevel =
          bends[0] > 10 * Degree && bends[1] > 10 * Degree && std::abs(bends[0] + bends[1] - 90 * Degree) < Degree;
      const gp_Vec across(MiddlePoint(edge), MiddlePoint(far));
      if (isBevel && own + (across - across * from.along * from.along).Magnitude() * std::sin(bends[1]) > enough)
        return true;
    }
  }
  for (int other = 0; other < _Graph.NbFaces(); ++other)
    if (other != support && OnSameSurface(support, other) && LengthBehind(other, from, away) > enough) return true;
  return false;
}

double ChamferRecogniser::LengthBehind(int support, const Border& from, const gp_Vec& away) const {
  double length = 0;
  for (int link : _Graph.LinksOf(support)) {
    const TopoDS_Edge& edge = _Graph.Links()[link].edge;
    length = std::max(length, gp_Vec(from.middle, MiddlePoint(edge)) * away);
    for (TopoDS_Iterator vertex(edge); vertex.More(); vertex.Next())
      length = std::max(length, gp_Vec(from.middle, BRep_Tool::Pnt(TopoDS::Vertex(vertex.Value()))) * away);
  }
  return length;
}

// What a round at its far end has taken of a support: that of a square corner, as at the floor of a hole.
double ChamferRecogniser::RoundedOff(int support, const Border& from, const gp_Vec& away, double length) const {
  for (int link : _Graph.LinksOf(support)) {
    const int round = _Graph.Across(link, support);
    const gp_Vec across(from.middle, MiddlePoint(_Graph.Links()[link].edge));
    if (round < 0 || across * away < length * (1 - 1e-6) || std::abs(BendAt(_Graph, link)) > SmoothAngle) continue;
    const SurfaceForm& form = _Forms[round];
    if (form.kind == SurfaceKind::Torus) return form.minorRadius;
    if (form.kind == SurfaceKind::Cylinder) return form.radius;
  }
  return 0;
}

// Above a round as wide as they are, two bevels run on into a cone up to its tip, which has just one track.
void ChamferRecogniser::AddTips() {
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    const std::vector<int>& links = _Graph.LinksOf(face);
    if (_ChamferOf[face] >= 0 || links.size() != 3 || _Forms[face].kind != SurfaceKind::Cone) continue;
    Bevel tip;
    tip.faces = {_Graph.Face(face)};
    const Bevel* before = nullptr;
    int track = -1;
    for (const int link : links) {
      const int beside = _Graph.Across(link, face);
      if (beside >= 0 && _ChamferOf[beside] >= 0 && KindOfEdge(_Graph, link) == EdgeKind::Smooth)
        before = &_Found.chamfers[_ChamferOf[beside]], tip.ends.push_back(_Graph.Links()[link].edge);
      else
        track = link;
    }
    if (tip.ends.size() != 2 || _Graph.Across(track, face) < 0) continue;
    const TopoDS_Edge& edge = _Graph.Links()[track].edge;
    const auto isBeside = [&](const std::vector<TopoDS_Edge>& tracks) {
      return Touches(tracks, TopExp::FirstVertex(edge)) || Touches(tracks, TopExp::LastVertex(edge));
    };
    const int side = isBeside(before->tracks[0]) ? 0 : 1;
    tip.tracks[side] = {edge};
    tip.supports[side] = {_Graph.Face(_Graph.Across(track, face))};
    tip.supports[1 - side] = before->supports[1 - side];
    std::copy_n(before->lengths, 2, tip.lengths);
    std::copy_n(before->angles, 2, tip.angles);
    tip.convex = before->convex;
    _ChamferOf[face] = static_cast<int>(_Found.chamfers.size());
    _Found.chamfers.push_back(std::move(tip));
  }
}

// A slope or a wider bevel may have cut off one border of a strip, which rests on that instead. Where the strip before
// it still reaches its own side, that tells between which sides both run.
bool ChamferRecogniser::TakeSideOf(const Bevel& before, const TopoDS_Edge& end, Bevel& strip) const {
  constexpr double Whole = 0.99;
  const double across =
      std::sqrt(before.lengths[0] * before.lengths[0] + before.lengths[1] * before.lengths[1] +
                2 * before.lengths[0] * before.lengths[1] * std::cos(before.angles[0] + before.angles[1]));
  if (MeasureLength(end).amount > Whole * across) return false;  // nothing is cut off there
  const TopoDS_Vertex corners[2] = {TopExp::FirstVertex(end), TopExp::LastVertex(end)};
  for (const int corner : {0, 1}) {
    const TopoDS_Vertex &held = corners[corner], &lost = corners[1 - corner];
    if (!IsOnTrack(strip, held) || !IsOnTrack(before, held) || !IsOnTrack(strip, lost) || IsOnTrack(before, lost))
      continue;
    const int side = Touches(strip.tracks[0], lost) ? 0 : 1, known = Touches(before.tracks[0], held) ? 1 : 0;
    if (Touches(strip.tracks[side], held)) continue;
    strip.supports[side] = before.supports[known];
    strip.ends.insert(strip.ends.end(), strip.tracks[side].begin(), strip.tracks[side].end());
    strip.tracks[side].clear();
    for (const int each : {0, 1}) {
      const int own = each == known ? side : 1 - side;
      strip.lengths[own] = before.lengths[each], strip.angles[own] = before.angles[each];
    }
    return true;
  }
  return false;
}

// Whether a strip got another side.
bool ChamferRecogniser::HandSidesOn() {
  for (Bevel& strip : _Found.chamfers)
    for (const TopoDS_Edge& end : strip.ends) {
      const int link = _Graph.FindLink(end), next = _Graph.Across(link, _Graph.FindFace(strip.faces[0]));
      if (next < 0 || _ChamferOf[next] < 0 || KindOfEdge(_Graph, link) != EdgeKind::Smooth) continue;
      const Bevel& before = _Found.chamfers[_ChamferOf[next]];
      if (before.convex == strip.convex && TakeSideOf(before, end, strip)) return true;
    }
  return false;
}

// Along a smooth chain of edges one chamfer leaves several faces.
void ChamferRecogniser::JoinChains() {
  std::vector<Bevel>& strips = _Found.chamfers;
  std::vector<std::vector<int>> next(strips.size());
  for (int link = 0; link < static_cast<int>(_Graph.Links().size()); ++link) {
    const FaceGraph::Link& at = _Graph.Links()[link];
    if (at.second < 0 || _ChamferOf[at.first] < 0 || _ChamferOf[at.second] < 0) continue;
    if (KindOfEdge(_Graph, link) != EdgeKind::Smooth) continue;
    next[_ChamferOf[at.first]].push_back(link);
    next[_ChamferOf[at.second]].push_back(link);
  }
  std::vector<Bevel> chains;
  std::vector<int> chainOf(strips.size(), -1);
  for (int start = 0; start < static_cast<int>(strips.size()); ++start) {
    if (chainOf[start] >= 0) continue;
    chainOf[start] = static_cast<int>(chains.size());
    std::vector<int> members{start};
    for (size_t i = 0; i < members.size(); ++i)
      for (int link : next[members[i]]) {
        const FaceGraph::Link& at = _Graph.Links()[link];
        const int one = _ChamferOf[at.first], other = one == members[i] ? _ChamferOf[at.second] : one;
        if (chainOf[other] >= 0) continue;
        // The sides of the next strip are named after those that they continue.
        Bevel& strip = strips[other];
        const TopoDS_Vertex first = TopExp::FirstVertex(at.edge);
        const bool hasTipThere = !IsOnTrack(strip, first) || !IsOnTrack(strips[members[i]], first);
        const TopoDS_Vertex corner = hasTipThere ? TopExp::LastVertex(at.edge) : first;
        if (Touches(strips[members[i]].tracks[0], corner) != Touches(strip.tracks[0], corner)) {
          std::swap(strip.tracks[0], strip.tracks[1]);
          std::swap(strip.supports[0], strip.supports[1]);
          std::swap(strip.lengths[0], strip.lengths[1]);
          std::swap(strip.angles[0], strip.angles[1]);
        }
        if (std::abs(strip.lengths[0] - strips[members[i]].lengths[0]) > 0.01 * strip.lengths[0]) continue;
        chainOf[other] = chainOf[start];
        members.push_back(other);
      }
    Bevel chain = strips[start];
    for (size_t i = 1; i < members.size(); ++i) {
      const Bevel& strip = strips[members[i]];
      chain.faces.push_back(strip.faces[0]);
      for (int side : {0, 1}) {
        chain.tracks[side].insert(chain.tracks[side].end(), strip.tracks[side].begin(), strip.tracks[side].end());
        for (const TopoDS_Face& support : strip.supports[side]) AddOnce(chain.supports[side], support);
      }
      for (const TopoDS_Edge& end : strip.ends) {  // what two strips have in common is no end
        const auto twin =
            std::find_if(chain.ends.begin(), chain.ends.end(), [&](auto& edge) { return edge.IsSame(end); });
        if (twin == chain.ends.end())
          chain.ends.push_back(end);
        else
          chain.ends.erase(twin);
      }
    }
    chains.push_back(std::move(chain));
  }
  for (int& chamfer : _ChamferOf)
    if (chamfer >= 0) chamfer = chainOf[chamfer];
  strips = std::move(chains);
}

// Whether a face lies on the plane of a strip and reaches no farther to both sides than that does.
bool ChamferRecogniser::IsOnStrip(int face, int strip, const gp_Vec& along) const {
  if (!OnSameSurface(face, strip)) return false;
  const TopoDS_Face &own = _Graph.Face(face), &whole = _Graph.Face(strip);
  const gp_Vec normal(OutwardNormal(whole, gp_Pnt2d(0, 0)));
  if (normal * gp_Vec(OutwardNormal(own, gp_Pnt2d(0, 0))) < 0) return false;
  const auto rangeOf = [across = normal.Crossed(along)](const TopoDS_Face& of) {
    std::pair<double, double> range(1e100, -1e100);
    for (TopExp_Explorer corner(of, TopAbs_VERTEX); corner.More(); corner.Next()) {
      const double place = gp_Vec(BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())).XYZ()) * across;
      range = {std::min(range.first, place), std::max(range.second, place)};
    }
    return range;
  };
  const auto [first, last] = rangeOf(own);
  const auto [from, to] = rangeOf(whole);
  return first > from - LengthTolerance && last < to + LengthTolerance;
}

// The side of a chamfer along which the border of a face continues its track.
std::optional<std::pair<int, int>> ChamferRecogniser::FindChamferAhead(int face, int border) const {
  const int support = _Graph.Across(border, face);
  const double bend = support < 0 ? 0 : std::abs(BendAt(_Graph, border));
  if (!IsBendOfBevel(bend)) return {};
  const TopoDS_Edge& edge = _Graph.Links()[border].edge;
  const gp_Vec along(TangentAt(edge, ParameterAt(edge, 0.5)));
  for (const int track : _Graph.LinksOf(support)) {
    const int strip = _Graph.Across(track, support), chamfer = strip < 0 ? -1 : _ChamferOf[strip];
    if (chamfer < 0 || !IsOnStrip(face, strip, along)) continue;
    for (const int side : {0, 1})
      if (Holds(_Found.chamfers[chamfer].tracks[side], _Graph.Links()[track].edge)) return std::pair(chamfer, side);
  }
  return {};
}

// Behind something wider that stands on its edge, a bevel may go on into a corner where one of its supports is lost.
void ChamferRecogniser::AddPiecesBehind() {
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    if (_ChamferOf[face] >= 0 || _Forms[face].kind != SurfaceKind::Plane) continue;
    for (const int border : _Graph.LinksOf(face)) {
      const auto ahead = FindChamferAhead(face, border);
      if (!ahead) continue;
      const auto [chamfer, side] = *ahead;
      _ChamferOf[face] = chamfer;
      _Found.chamfers[chamfer].faces.push_back(_Graph.Face(face));
      _Found.chamfers[chamfer].tracks[side].push_back(_Graph.Links()[border].edge);
      break;
    }
  }
}

// The patch that is left where chamfers meet touches nothing but their ends.
void ChamferRecogniser::FindCorners() {
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    const std::vector<int>& links = _Graph.LinksOf(face);
    if (_ChamferOf[face] >= 0 || links.size() < 3 || links.size() > 6) continue;
    Chamfers::Corner corner{_Graph.Face(face), {}};
    const bool enclosed = std::all_of(links.begin(), links.end(), [&](int link) {
      const int other = _Graph.Across(link, face);
      if (other < 0 || _ChamferOf[other] < 0) return false;
      AddOnce(corner.chamfers, _ChamferOf[other]);
      const std::vector<TopoDS_Edge>& ends = _Found.chamfers[_ChamferOf[other]].ends;
      return Holds(ends, _Graph.Links()[link].edge);
    });
    if (enclosed && corner.chamfers.size() >= 3) _Found.corners.push_back(std::move(corner));
  }
}

}  // namespace

Chamfers RecogniseChamfers(const FaceGraph& graph) {
  return ChamferRecogniser(graph).Run();
}

}  // namespace kernel
