#include "ChamferFeaturesKernel.h"

#include <TopoDS_Wire.hxx>
#include <array>

#include "ChamferRecogniser.h"
#include "FreeBevelsKernel.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

constexpr double Degree = ZavDegreeToRadian;

static bool IsEven(const Bevel& strip) {
  return std::abs(strip.lengths[0] - strip.lengths[1]) < 0.003 * strip.lengths[0];
}

double TrackLengthOf(const Bevel& strip) {
  double length = 0;
  for (const auto& track : strip.tracks)
    for (const TopoDS_Edge& edge : track) length += MeasureLength(edge).amount;
  return length;
}

Chamfers ChamferRecogniser::Run() {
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
  DropEdgesOfCorners(strips, [&](const Bevel& strip) { return countBevelled(strip) == 2; });
  std::vector<Bevel> lands;  // what two bevels leave between them is none itself
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    const auto best = std::ranges::min_element(strips[face], [&](auto& a, auto& b) {
      return std::pair(countBevelled(a), -TrackLengthOf(a)) < std::pair(countBevelled(b), -TrackLengthOf(b));
    });
    if (best == strips[face].end()) continue;
    countBevelled(*best) == 2 ? lands.push_back(*best) : Add(face, *best);
  }
  AddTipsOfArrows(lands);
  AddBevelsOfBevels();
  CompleteRims();
  ContinueStrips();
  AddThirdsAtCorners();
  AddFreeStrips();
  ContinueStrips();  // these, too
  DropWallsBetweenRims();
  AddTwins();
  CompleteRims();
  AddTips();
  DropConesBetweenSlopes();
  while (HandSidesOn()) {
  }
  AddBevelsAbove();
  JoinChains();
  AddPiecesBehind();
  FindCorners();
  return std::move(_Found);
}

// Where bevels were broken against each other, short facets lie around a corner. What is left between these is no side,
// so that they don't break its edges.
void ChamferRecogniser::DropEdgesOfCorners(std::vector<std::vector<Bevel>>& strips,
                                           const std::function<bool(const Bevel&)>& liesBetween) const {
  const auto isFacet = [&](int face) { return face >= 0 && std::ranges::any_of(strips[face], liesBetween); };
  std::vector<int> corners;
  for (int face = 0; face < _Graph.NbFaces(); ++face)
    if (std::ranges::all_of(_Graph.NeighboursOf(face), [&](int beside) { return isFacet(beside); }))
      corners.push_back(face);
  for (const int corner : corners)
    for (const int link : _Graph.LinksOf(corner))
      std::erase_if(strips[_Graph.Across(link, corner)], [&](const Bevel& strip) {
        return HasCell(strip.supports[0], _Graph.Face(corner)) || HasCell(strip.supports[1], _Graph.Face(corner));
      });
}

// Without the rims of what somebody cut into the strip.
std::vector<int> ChamferRecogniser::OuterLinksOf(int face) const {
  std::vector<int> links = _Graph.LinksOf(face);
  if (_Graph.Face(face).NbChildren() < 2) return links;
  TopTools_MapOfShape outer;
  TopExp::MapShapes(BRepTools::OuterWire(TopoDS::Face(_Graph.Face(face).Oriented(TopAbs_FORWARD))), outer);
  std::erase_if(links, [&](int link) { return !outer.Contains(_Graph.Edge(link)); });
  return links;
}

StripBorder ChamferRecogniser::BorderAt(int face, int link) const {
  const FaceGraph::Link& at = _Graph.Links()[link];
  const int support = at.crowded ? -1 : _Graph.Across(link, face);  // a wall between volumes ends it
  const gp_Vec along(TangentAt(_Graph.EdgeOn(link, face), ParameterAt(at.edge, 0.5)));
  return {link, support, MiddlePoint(at.edge), along, support < 0 ? 0 : BendAt(_Graph, link)};
}

std::vector<Bevel> ChamferRecogniser::FindStrips(int face, bool allowsSmallRest) const {
  const SurfaceForm form = _Forms[face];
  if (form.kind != SurfaceKind::Plane && form.kind != SurfaceKind::Cone) return {};
  const std::vector<int> links = OuterLinksOf(face);
  if (links.size() < 4) return {};
  std::vector<StripBorder> borders;
  for (int link : links) {
    borders.push_back(BorderAt(face, link));
    if (borders.back().support == face) return {};
    if (borders.back().support < 0) continue;
    std::abs(borders.back().bend) < SmoothAngle ? LookBehindRound(face, borders.back())
                                                : LookBehindBevel(face, borders.back());
    LookOverLedge(face, borders.back());
  }
  std::vector<Bevel> strips = FindStripsBetween(face, borders, allowsSmallRest);
  if (!strips.empty() || !LookBehindPosts(face, borders)) return strips;
  strips = FindStripsBetween(face, borders, allowsSmallRest);
  std::erase_if(strips, [](const Bevel& strip) { return !IsEven(strip); });  // others might be any slope
  return strips;
}

std::vector<Bevel> ChamferRecogniser::FindStripsBetween(int face, const std::vector<StripBorder>& borders,
                                                        bool allowsSmallRest) const {
  const SurfaceForm& form = _Forms[face];
  std::vector<Bevel> strips;
  const auto tryAcross = [&](const gp_Vec& across) {
    if (std::optional<Bevel> strip = MakeStrip(face, borders, {form, across}, allowsSmallRest))
      strips.push_back(std::move(*strip));
  };
  if (form.kind == SurfaceKind::Cone) return tryAcross({}), strips;
  // A plane has no direction of its own: its straight borders tell.
  const gp_Vec normal(OutwardNormal(_Graph.Face(face), gp_Pnt2d(0, 0)));
  std::vector<gp_Vec> tried;
  for (const StripBorder& border : borders) {
    const auto parallel = [&](const gp_Vec& other) { return border.along.Crossed(other).Magnitude() < 1e-4; };
    if (std::ranges::any_of(tried, parallel)) continue;
    if (tried.size() == 6) break;
    tried.push_back(border.along);
    tryAcross(normal.Crossed(border.along));
  }
  return strips;
}

// Somebody may have rounded the border of a bevel. The round is tangent to both; the support begins behind it.
void ChamferRecogniser::LookBehindRound(int face, StripBorder& border) const {
  const int round = border.support;
  const SurfaceForm form = _Forms[round];
  const double radius = form.kind == SurfaceKind::Cylinder ? form.radius
                        : form.kind == SurfaceKind::Torus  ? form.minorRadius
                                                           : 0;
  if (radius <= 0) return;
  const gp_Vec own(OutwardNormal(_Graph.Face(face), border.middle));
  const gp_Vec away = own.Crossed(-border.along);
  for (const auto [link, behind] : _Graph.Around(round)) {
    if (behind < 0 || behind == face || link == border.link || std::abs(BendAt(_Graph, link)) > SmoothAngle) continue;
    if (_Forms[behind].kind == form.kind) continue;
    const TopoDS_Edge &track = _Graph.Edge(border.link), &end = _Graph.Edge(link);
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
void ChamferRecogniser::LookBehindBevel(int face, StripBorder& border) const {
  constexpr double NARROW = 0.25;           // a share of its own width
  constexpr double STEEPEST = 55 * Degree;  // one that leaves its support more steeply is a slope of its own
  const int bevel = border.support;
  const auto isStrip = [](SurfaceKind kind) { return kind == SurfaceKind::Plane || kind == SurfaceKind::Cone; };
  if (_Forms[face].kind != _Forms[bevel].kind || !isStrip(_Forms[face].kind) || !IsBendOfBevel(2 * border.bend) ||
      2 * border.bend > STEEPEST)
    return;
  const gp_Vec own(OutwardNormal(_Graph.Face(face), border.middle)), away = own.Crossed(-border.along);
  double width = 0;
  for (const int link : _Graph.LinksOf(face))
    width = std::max(width, gp_Vec(MiddlePoint(_Graph.Edge(link)), border.middle) * away);
  for (const auto [link, behind] : _Graph.Around(bevel)) {
    const TopoDS_Edge& edge = _Graph.Edge(link);
    if (behind < 0 || behind == face || _Forms[behind].kind > SurfaceKind::Cone ||
        gp_Vec(TangentAt(edge, ParameterAt(edge, 0.5))).Crossed(border.along).Magnitude() > 1e-4 ||
        std::abs(BendAt(_Graph, link) - border.bend) > 0.1 * Degree)
      continue;
    const gp_Vec across(border.middle, ProjectOnEdge(edge, border.middle).point);
    if (across * away < LengthTolerance) continue;                        // another such face in line with this one
    const double cut = across.Magnitude() / (2 * std::cos(border.bend));  // off this face and off the one behind
    if (cut > NARROW * width) return;
    border.support = behind;
    border.bend *= 2;
    border.rounded = cut;
    border.middle.Translate(cut * away);
    return;
  }
}

void ChamferRecogniser::LookOverLedge(int face, StripBorder& border) const {
  const std::optional<SideOverLedge> found = FindSideOverLedge(_Graph, face, border.link);
  if (found) border.support = found->side, border.bend = found->bend, border.rounded = found->height;
}

// Something may stand on the whole border of a bevel, so that it doesn't touch its side: that still meets one of its
// ends. A slope is none where more of it would be hidden than is there, or where they would meet in the open or far
// off. Whether any side was found.
bool ChamferRecogniser::LookBehindPosts(int face, std::vector<StripBorder>& borders) const {
  const auto isTrack = [](const StripBorder& border) { return border.bend > 0 && IsBendOfBevel(border.bend); };
  if (_Forms[face].kind != SurfaceKind::Plane || std::ranges::none_of(borders, isTrack)) return false;
  std::set<int> ends;
  for (const StripBorder& border : borders)
    if (border.bend > SmoothAngle) ends.insert(border.support);
  const gp_Vec own(OutwardNormal(_Graph.Face(face), gp_Pnt2d()));
  bool any = false;
  for (StripBorder& border : borders) {
    if (border.support < 0 || border.bend > -SmoothAngle) continue;
    const gp_Vec away = own.Crossed(-border.along).Normalized();
    const gp_Pnt middle = border.middle;
    double least = 0;  // so far as the strip is wide
    for (const StripBorder& other : borders) least = std::max(least, gp_Vec(other.middle, middle) * away);
    const double width = least;
    for (const int end : ends)
      for (const int side : _Graph.NeighboursOf(end)) {
        if (side < 0 || side == face || _Forms[side].kind != SurfaceKind::Plane) continue;
        const gp_Vec normal(OutwardNormal(_Graph.Face(side), gp_Pnt2d()));
        const double slope = normal * away, bend = own.Angle(normal);
        if (slope < SmoothAngle || !IsBendOfBevel(bend) || std::abs(normal * border.along) > 1e-3) continue;
        const double hidden = gp_Vec(middle, PointAt(_Graph.Face(side), gp_Pnt2d())) * normal / slope;
        const gp_Pnt corner = middle.Translated(hidden * away);
        const auto isNear = [&](int link) {  // of the side, which may be left at an end of the bevel alone
          return std::ranges::any_of(std::array{0., 0.5, 1.}, [&](double share) {
            const gp_Pnt place = PointAt(_Graph.Edge(border.link), share).Translated(hidden * away);
            return ProjectOnEdge(_Graph.Edge(link), place).point.Distance(place) < width;
          });
        };
        if (hidden < 0 || hidden >= least || std::ranges::none_of(_Graph.LinksOf(side), isNear) ||
            LocateInFace(_Graph.Face(side), corner) < 0)
          continue;
        least = hidden;
        border.support = side, border.bend = bend, border.rounded = hidden, border.middle = corner;
      }
    any = any || least < width;
  }
  return any;
}

// The sides of a nut cut the cone that was turned around its end in bows. It breaks none of their edges, and they are
// no bevels between such cones.
static bool RunsInBows(const Bevel& strip, const StripDirection& across, double width) {
  constexpr double UNEVEN = 0.02;  // a share of its width
  return std::ranges::any_of(strip.tracks, [&](const std::vector<TopoDS_Edge>& track) {
    return std::ranges::any_of(track, [&](const TopoDS_Edge& edge) {
      const auto heightAt = [&](double fraction) { return across.HeightOf(PointAt(edge, fraction)); };
      const double middle = heightAt(0.5), most = UNEVEN * width + LengthTolerance;
      return std::abs(heightAt(0) - middle) > most || std::abs(heightAt(1) - middle) > most;
    });
  });
}

// The border of a hole through the strip may run along it in its middle, but not all over.
static bool RunsAlong(const TopoDS_Edge& edge, const StripDirection& strip) {
  constexpr double Slack = 0.2;  // of a track that is bent a little
  const auto turnAt = [&](double fraction) {
    const gp_Pnt point = PointAt(edge, fraction);
    return std::abs(strip.At(point) * gp_Vec(TangentAt(edge, ParameterAt(edge, fraction))));
  };
  return turnAt(0.5) < 1e-3 && turnAt(0.1) < Slack && turnAt(0.9) < Slack;
}

// The borders along a strip on its two sides.
struct StripSides {
  std::vector<const StripBorder*> broken[2];         // the edges that it breaks
  std::vector<const StripBorder*> hidden[2];         // where something stands before it, or is cut into it
  const StripBorder* first[2] = {nullptr, nullptr};  // of its tracks
};

// A strip, measured, and from where on its supports go on beside it.
struct LaidStrip {
  const Bevel& bevel;
  std::array<const StripBorder*, 2> tracks;
  bool isCone;

  std::array<double, 2> Angles() const { return {std::abs(tracks[0]->bend), std::abs(tracks[1]->bend)}; }
  // Beside a round wall the angles of an even one differ, but not its lengths.
  bool IsSquareWithin(double off) const { return IsEven(bevel) && std::abs(Angles()[0] - 45 * Degree) < off; }
};

// Sorts the borders by the side on which they run along the strip; those across it are its ends. False where there is
// none on one of the sides, or where one of them is free.
bool ChamferRecogniser::FindSides(int face, const std::vector<StripBorder>& borders, const StripDirection& direction,
                                  StripSides& sides, Bevel& strip) const {
  for (const StripBorder& border : borders) {
    const TopoDS_Edge& edge = _Graph.Edge(border.link);
    if (!RunsAlong(edge, direction)) {
      strip.ends.push_back(edge);
      continue;
    }
    if (border.support < 0) return false;
    const gp_Vec inwards = gp_Vec(OutwardNormal(_Graph.Face(face), border.middle)).Crossed(border.along);
    const int side = inwards * direction.At(border.middle) > 0 ? 0 : 1;
    const bool isBroken = _AreKnown ? std::abs(border.bend) > SmoothAngle : IsBendOfBevel(border.bend);
    (isBroken ? sides.broken : sides.hidden)[side].push_back(&border);
    if (!isBroken) strip.ends.push_back(edge);
  }
  return !sides.broken[0].empty() && !sides.broken[1].empty();
}

// The border on whose line a side of the strip lies.
const StripBorder& ChamferRecogniser::LeadingBorder(int face, int side, const std::vector<const StripBorder*>& borders,
                                                    const StripBorder& longest, const StripDirection& direction) const {
  const StripBorder* leading = &longest;
  if (longest.bend < 0) {  // of a rib that stands on the strip, and may be wide
    const auto reach = [&](const StripBorder& border) {
      const double height = direction.HeightOf(border.middle);
      return side == 1 ? height : -height;
    };
    std::vector<const StripBorder*> others = borders;
    std::erase_if(others, [&](const StripBorder* border) {
      return border->bend < 0 || reach(*border) < reach(longest) - LengthTolerance;  // that leads to a floor
    });
    if (!others.empty()) leading = &MostOf(others, direction);
  }
  return SideBehind(face, *leading, borders, direction, side);
}

// A border in several pieces runs along one line. Others are those of what was cut into the strip or stands on it.
void ChamferRecogniser::LayTrack(int side, const StripBorder& leading, bool isConvex, const StripDirection& direction,
                                 StripSides& sides, Bevel& strip) const {
  for (const StripBorder* border : sides.broken[side]) {
    const TopoDS_Edge& edge = _Graph.Edge(border->link);
    if (!AreInLine(*border, leading, direction)) {
      strip.ends.push_back(edge);
      continue;
    }
    if (!sides.first[side]) sides.first[side] = border;
    strip.tracks[side].push_back(edge);
    AddOnce(strip.supports[side], _Graph.Face(border->support));
  }
  std::erase_if(sides.hidden[side], [&](const StripBorder* wall) {
    if (!AreLevel(*wall, leading, direction)) return !isConvex && wall->bend > SmoothAngle;  // of a notch in the strip
    if (isConvex && wall->bend > leading.bend) return true;  // of a pocket that ends just where the strip begins
    return std::abs(wall->bend) > SmoothAngle && std::abs(wall->bend) < std::abs(leading.bend);
  });
}

// Whether most of a flat face lies beside the room between its tracks, and one of these is short: it belongs to a notch
// in a slope, which is much wider. A strip that runs on around a corner in its plane has long ones.
bool ChamferRecogniser::IsSlopeWithNotch(int face, const std::vector<StripBorder>& borders, const Bevel& strip,
                                         const StripDirection& direction, double width) const {
  constexpr double Larger = 1.5, Short = 0.5;
  if (_Forms[face].kind != SurfaceKind::Plane) return false;
  const gp_Vec along = gp_Vec(OutwardNormal(_Graph.Face(face), gp_Pnt2d())).Crossed(direction.across);
  double least = std::numeric_limits<double>::max(), greatest = -least;
  for (const StripBorder& border : borders)
    for (const double share : {0., 0.5, 1.}) {
      const double place = gp_Vec(direction.form.frame.Location(), PointAt(_Graph.Edge(border.link), share)) * along;
      least = std::min(least, place), greatest = std::max(greatest, place);
    }
  const auto isShort = [&](const std::vector<TopoDS_Edge>& track) {
    double length = 0;
    for (const TopoDS_Edge& edge : track) length += MeasureLength(edge).amount;
    return length < Short * (greatest - least);
  };
  return AreaOf(face) > Larger * width * (greatest - least) && std::ranges::any_of(strip.tracks, isShort);
}

std::optional<Bevel> ChamferRecogniser::MakeStrip(int face, const std::vector<StripBorder>& borders,
                                                  const StripDirection& direction, bool allowsSmallRest) const {
  Bevel chamfer;
  chamfer.faces.push_back(_Graph.Face(face));
  StripSides sides;
  if (!FindSides(face, borders, direction, sides, chamfer)) return {};
  const StripBorder* longest[2] = {&MostOf(sides.broken[0], direction), &MostOf(sides.broken[1], direction)};
  const bool isConvex = longest[0]->bend * LengthOf(*longest[0]) + longest[1]->bend * LengthOf(*longest[1]) > 0;
  for (int side : {0, 1}) {
    const StripBorder& leading =
        isConvex ? LeadingBorder(face, side, sides.broken[side], *longest[side], direction) : *longest[side];
    LayTrack(side, leading, isConvex, direction, sides, chamfer);
  }
  const StripBorder &low = *sides.first[0], &high = *sides.first[1];
  if (low.bend * high.bend < 0) return {};
  chamfer.convex = low.bend > 0;
  for (int side : {0, 1})
    if (!IsMostlyFree(sides.hidden[side], chamfer.tracks[side])) return {};

  // Strip and lost edge form a triangle across; its sides on the supports are what the designer typed in.
  const double width = direction.HeightOf(high.middle) - direction.HeightOf(low.middle);
  if (width <= 0) return {};  // what lies between them is a notch in the face
  if (IsSlopeWithNotch(face, borders, chamfer, direction, width)) return {};
  if (RunsInBows(chamfer, direction, width)) return {};
  // Between wide rounds lies a side of the outline.
  if (std::min(low.rounded, high.rounded) > 0 && low.rounded + high.rounded > width / 3) return {};
  const double angles[2] = {std::abs(low.bend), std::abs(high.bend)};
  for (int side : {0, 1}) {
    chamfer.angles[side] = angles[side];
    chamfer.lengths[side] = width * std::sin(angles[1 - side]) / std::sin(angles[0] + angles[1]);
  }
  // A short one that stops inside the edge is a step of its own.
  if (TrackLengthOf(chamfer) < 4 * width &&
      std::ranges::any_of(borders, [&](const StripBorder& end) { return StopsInside(end, chamfer); }))
    return {};
  const LaidStrip laid{chamfer, {&low, &high}, direction.form.kind == SurfaceKind::Cone};
  if (IsFloorOrTop(face, chamfer) || IsTipOfPin(face, laid) || IsSideOfWeb(face, chamfer)) return {};
  if (low.rounded + high.rounded == 0) MeasureOnRoundSupports(sides.first, chamfer);
  return allowsSmallRest || LeavesEnough(laid, width) ? std::optional(chamfer) : std::nullopt;
}

bool ChamferRecogniser::Leaves(const LaidStrip& strip, int side, double times) const {
  const StripBorder& track = *strip.tracks[side];
  return ReachesFurther(track.support, track, times * strip.bevel.lengths[side]);
}

// Whether there is enough left of the supports for the strip to be a broken edge. What takes away as much as it leaves
// is a shape of its own: the side of a nut, a wedge.
bool ChamferRecogniser::LeavesEnough(const LaidStrip& strip, double width) const {
  const auto [low, high] = strip.Angles();
  // Where an outline bends twice, it has a side between: nobody breaks so blunt an edge, unless by a little.
  constexpr double Blunt = 55 * Degree, Little = 5;
  const auto isLittleOf = [&](const StripBorder* track) {
    return ReachesFurther(track->support, *track, Little * width);
  };
  if (low + high < Blunt && !std::ranges::all_of(strip.tracks, isLittleOf)) return false;
  // A wide one is a side of a polygon, unless its corner is square or one of its angles is what designers type in. Even
  // ones may be larger, but not around a sharp corner: that of a hexagon has two sides as wide, and one that moved
  // leaves them narrower. What was turned is no hexagon. Those of a square edge may leave little of a shaft's end.
  const auto isAt = [](double angle, double typed) { return std::abs(angle - typed * Degree) < 0.1 * Degree; };
  const bool isOdd = !isAt(low, 45) && !isAt(high, 45) && !isAt(low + high, 90);
  const bool isSquare = strip.IsSquareWithin(0.1 * Degree);
  const bool mayBeLarger = IsEven(strip.bevel) && (strip.isCone || low < 50 * Degree);
  const double enough = isSquare && strip.isCone ? 0.5 : mayBeLarger ? 1.5 : isOdd ? 3 : 2;
  const auto fits = [&](int side) { return Leaves(strip, side, enough) || FitsBeside(strip, side); };
  if (fits(0) && fits(1)) return true;
  return isSquare && (IsSink(strip) || LeavesAsMuchBeside(strip, 0) || LeavesAsMuchBeside(strip, 1));
}

// The less there is on one side, the more on the other. Sides may lean. Those around the mouth of a hole may also be
// wider on one side.
bool ChamferRecogniser::FitsBeside(const LaidStrip& strip, int side) const {
  const bool isMouth = IsAroundMouth(*strip.tracks[1 - side]);
  if (!strip.IsSquareWithin(5 * Degree)) {
    const bool hasWall = _Forms[strip.tracks[side]->support].kind <= SurfaceKind::Cone;  // a round is none
    return isMouth && hasWall && Leaves(strip, side, 1) && Leaves(strip, 1 - side, 3);
  }
  const std::array least = isMouth        ? std::array{0.05, 3.}
                           : strip.isCone ? std::array{0.25, 3.}  // around a low pin
                                          : std::array{0.4, 5.};  // beside a ledge
  const std::array<double, 2> rests[] = {least, {0.5, 4}, {0.7, 3.2}, {1, 2.4}};
  return std::ranges::any_of(
      rests, [&](const auto& rest) { return Leaves(strip, side, rest[0]) && Leaves(strip, 1 - side, rest[1]); });
}

// The sink of a screw's head may leave little of both the bore and the flat side around it.
bool ChamferRecogniser::IsSink(const LaidStrip& strip) const {
  const auto leadsToBore = [&](int side) {
    return _Forms[strip.tracks[side]->support].kind == SurfaceKind::Cylinder && IsAroundMouth(*strip.tracks[1 - side]);
  };
  return strip.isCone && (leadsToBore(0) || leadsToBore(1));
}

// Square ones may leave as little of one side as they leave much of the other, as along a thin wall.
bool ChamferRecogniser::LeavesAsMuchBeside(const LaidStrip& strip, int side) const {
  constexpr double Least = 0.05, Slack = 0.98;
  double low = Least, high = 1;  // times its length
  if (Leaves(strip, side, high)) return Leaves(strip, 1 - side, 1);
  if (!Leaves(strip, side, low) || !Leaves(strip, 1 - side, 1)) return false;
  while (low < Slack * high) (Leaves(strip, side, std::sqrt(low * high)) ? low : high) = std::sqrt(low * high);
  return Leaves(strip, 1 - side, Slack / low);
}

// Whether a support has a hole there, and slants down into it alike all around.
bool ChamferRecogniser::IsAroundMouth(const StripBorder& border) const {
  const TopoDS_Face support = TopoDS::Face(_Graph.Face(border.support).Oriented(TopAbs_FORWARD));
  if (border.bend < 0) return false;  // the foot of a boss
  if (_Forms[border.support].kind != SurfaceKind::Plane || support.NbChildren() < 2) return false;
  const TopoDS_Wire outline = BRepTools::OuterWire(support);
  const TopoDS_Edge& edge = _Graph.Edge(border.link);
  const auto slantsAlike = [&](const TopoDS_Shape& other) {
    const int link = _Graph.FindLink(other);
    return link >= 0 && !_Graph.Links()[link].crowded && _Graph.Across(link, border.support) >= 0 &&
           std::abs(BendAt(_Graph, link) - border.bend) < Degree;
  };
  for (const TopoDS_Shape& mouth : EachPart(support)) {
    TopTools_MapOfShape edges;
    for (const TopoDS_Shape& each : EachPart(mouth)) edges.Add(each);
    if (edges.Contains(edge)) return !mouth.IsSame(outline) && std::all_of(edges.cbegin(), edges.cend(), slantsAlike);
  }
  return false;  // rounded there
}

// Whether they lie on one line beside the strip and lead to sides that lean alike.
bool ChamferRecogniser::AreInLine(const StripBorder& one, const StripBorder& other, const StripDirection& direction) {
  return std::abs(one.bend - other.bend) < Degree && AreLevel(one, other, direction);
}

// The one whose line is the longest: a gusset, a post or a pad on the rest does not count. The more a side bends away
// there, the more it tells: a slope may begin right at the border. But a wall that stands on a slope says nothing of
// it.
const StripBorder& ChamferRecogniser::MostOf(const std::vector<const StripBorder*>& borders,
                                             const StripDirection& direction) const {
  constexpr double AsBevels = 45 * Degree;
  const auto weightInLine = [&](const StripBorder* border) {
    double length = 0;
    for (const StripBorder* other : borders)
      if (AreInLine(*border, *other, direction)) length += LengthOf(*other);
    return length * (border->bend < 0 ? AsBevels : border->bend);
  };
  return borders.size() == 1 ? *borders[0] : **std::ranges::max_element(borders, {}, weightInLine);
}

// Slopes that begin right at the border may take up most of it. They stand on the wall between them, which bends away
// the most there. The floor of a groove across the strip may be longer than the top that it was cut into, too: that
// lies further out.
const StripBorder& ChamferRecogniser::SideBehind(int face, const StripBorder& longest,
                                                 const std::vector<const StripBorder*>& borders,
                                                 const StripDirection& direction, int side) const {
  const auto isLarge = [&](int support) { return AreaOf(support) > AreaOf(face); };
  const StripBorder* behind = &longest;
  for (const StripBorder* border : borders) {
    const double out = direction.HeightOf(border->middle) - direction.HeightOf(behind->middle);
    const bool isFurtherOut = (side == 1 ? out : -out) > LengthTolerance;
    if (isFurtherOut ? std::abs(border->bend - behind->bend) < Degree && isLarge(border->support)
                     : border->bend > behind->bend && AreLevel(*border, *behind, direction))
      behind = border;
  }
  return *behind;
}

// Whether hidden parts of a border are the smaller part: something stands before the strip there, as the pins along a
// board do, or is cut into it.
bool ChamferRecogniser::IsMostlyFree(const std::vector<const StripBorder*>& hidden,
                                     const std::vector<TopoDS_Edge>& tracks) const {
  double rest = 0;
  for (const TopoDS_Edge& track : tracks) rest += MeasureLength(track).amount;
  for (const StripBorder* border : hidden) rest -= LengthOf(*border);
  return rest > 0;
}

// Whether both supports lead steeply to sides that face as the strip does: it is the floor of a groove then, or the top
// of a rib.
bool ChamferRecogniser::IsFloorOrTop(int face, const Bevel& strip) const {
  constexpr double Steep = 50 * Degree;
  if (_Forms[face].kind != SurfaceKind::Plane) return false;
  const gp_Pnt inside = InnerPoint(_Graph.Face(face));
  const gp_Dir normal = OutwardNormal(_Graph.Face(face), inside);
  const auto facesAlike = [&](int other) {
    const TopoDS_Face& at = _Graph.Face(other);
    if (FormOf(at).kind != SurfaceKind::Plane) return false;
    const gp_Pnt place = InnerPoint(at);
    return OutwardNormal(at, place).IsEqual(normal, SmoothAngle) &&
           std::abs(gp_Vec(inside, place) * gp_Vec(normal)) > LengthTolerance;
  };
  const auto leadsThere = [&](const TopoDS_Face& support) {
    const int own = _Graph.FindFace(support);
    return std::ranges::any_of(_Graph.NeighboursOf(own), [&](int beyond) { return beyond >= 0 && facesAlike(beyond); });
  };
  return strip.angles[0] > Steep && strip.angles[1] > Steep && std::ranges::any_of(strip.supports[0], leadsThere) &&
         std::ranges::any_of(strip.supports[1], leadsThere);
}

// Whether steep supports lead to opposite sides that stand square to the strip: these slopes taper the end of a pin. On
// a block with all its edges bevelled, what stands so are other bevels, smaller than the sides between. Long slopes
// meet in the edge of an arrow, of which a narrow strip is the bevel.
bool ChamferRecogniser::IsTipOfPin(int face, const LaidStrip& laid) const {
  constexpr double Least = 20 * Degree, Larger = 1.05;  // in a regular outline, all are alike
  constexpr double Long = 5;                            // times what the strip would have taken of a slope
  const Bevel& strip = laid.bevel;
  if (_Forms[face].kind != SurfaceKind::Plane || strip.angles[0] < Least || strip.angles[1] < Least) return false;
  const auto normalOf = [&](int flat) { return gp_Vec(OutwardNormal(_Graph.Face(flat), gp_Pnt2d(0, 0))); };
  const gp_Vec up = normalOf(face);
  const auto hasSideBehind = [&](int side) {
    const int support = _Graph.FindFace(strip.supports[side].front());
    if (_Forms[support].kind != SurfaceKind::Plane) return false;
    const gp_Vec slope = normalOf(support), outwards = (slope - slope * up * up).Normalized();
    return std::ranges::any_of(_Graph.NeighboursOf(support), [&](int behind) {
      return behind >= 0 && _Forms[behind].kind == SurfaceKind::Plane && normalOf(behind).Angle(outwards) < Degree &&
             AreaOf(behind) > Larger * AreaOf(support);
    });
  };
  return hasSideBehind(0) && hasSideBehind(1) && !(strip.convex && Leaves(laid, 0, Long) && Leaves(laid, 1, Long));
}

// A thin wall that stands across an inner corner, as the ribs within a profile, fills none: behind it there is room
// again, before the sides meet. Where a wall bends, it has a bevel on its other side, and may have a flange or a pocket
// there.
bool ChamferRecogniser::IsSideOfWeb(int face, const Bevel& strip) const {
  if (strip.convex || _Forms[face].kind != SurfaceKind::Plane) return false;
  const gp_Pnt inside = InnerPoint(_Graph.Face(face));
  const gp_Dir normal = OutwardNormal(_Graph.Face(face), inside);
  const double depth = strip.lengths[0] * std::sin(strip.angles[0]);
  const auto normalOf = [&](const TopoDS_Face& side) { return OutwardNormal(side, InnerPoint(side)); };
  const auto isBetweenSides = [&](int back) {
    return std::ranges::any_of(_Graph.LinksOf(back), [&](int link) {
      const int side = _Graph.Across(link, back);
      return side >= 0 && BendAt(_Graph, link) < -SmoothAngle &&
             std::ranges::any_of(strip.supports, [&](const std::vector<TopoDS_Face>& support) {
               return normalOf(_Graph.Face(side)).IsEqual(normalOf(support.front()), SmoothAngle);
             });
    });
  };
  for (int back = 0; back < _Graph.NbFaces(); ++back) {
    if (_Forms[back].kind != SurfaceKind::Plane) continue;
    const double behind = gp_Vec(PointAt(_Graph.Face(back), gp_Pnt2d()), inside) * gp_Vec(normal);
    if (behind > LengthTolerance && behind < depth - LengthTolerance &&
        OutwardNormal(_Graph.Face(back), gp_Pnt2d()).IsOpposite(normal, SmoothAngle) &&
        LocateInFace(_Graph.Face(back), inside.Translated(gp_Vec(normal) * -behind)) <= 0 && isBetweenSides(back))
      return true;
  }
  return false;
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
    const gp_Pnt inside = InnerPoint(at);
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
    side.asStrips += AreaOf(face);
  }
  for (int face = 0; !sides.empty() && face < _Graph.NbFaces(); ++face) {
    if (!strips[face].empty() || _Forms[face].kind != SurfaceKind::Plane) continue;
    const gp_Pln plane = planeOf(face);
    for (Side& side : sides)
      if (isOn(plane, side)) side.others += AreaOf(face);
  }
  for (const Side& side : sides)
    if (side.others > side.asStrips)
      for (const int face : side.strips) strips[face].clear();
}

// Supports that bend run on as arcs, which meet elsewhere than their tangents do.
void ChamferRecogniser::MeasureOnRoundSupports(const StripBorder* const (&borders)[2], Bevel& chamfer) const {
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
  // Both at one place: the border on one side may be in pieces, with middles elsewhere on a strip that bends.
  const int shorter = LengthOf(*borders[1]) < LengthOf(*borders[0]);
  const gp_Pnt place = borders[shorter]->middle;
  for (int side : {0, 1}) {
    const StripBorder& border = *borders[side];
    const TopoDS_Face& support = _Graph.Face(border.support);
    const TopoDS_Edge edge = _Graph.EdgeOn(border.link, border.support);
    const double parameter = side == shorter ? ParameterAt(edge, 0.5) : ProjectOnEdge(edge, place).parameter;
    const gp_Vec along = side == shorter ? border.along : gp_Vec(TangentAt(edge, parameter)).Reversed();
    const gp_Pnt2d at = ParameterOn(support, edge, parameter);
    const gp_Vec normal(OutwardNormal(support, at)), tangent = normal.Crossed(along).Normalized();
    arcs[side] = {gp_Vec(gp_Pnt(), side == shorter ? border.middle : PointAt(support, at)), tangent, normal,
                  EvaluateFace(support, at).CurvatureAlong(gp_Dir(tangent))};
  }
  if (std::abs(arcs[0].curvature) + std::abs(arcs[1].curvature) < 1e-9) return;
  const gp_Vec& across = borders[shorter]->along;
  arcs[1].start -= (arcs[1].start - arcs[0].start) * across * across;  // in one plane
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
bool ChamferRecogniser::StopsInside(const StripBorder& end, const Bevel& strip) const {
  const double sign = strip.convex ? 1 : -1;
  if (end.support < 0 || end.bend * sign > -SmoothAngle) return false;
  int beside = 0;
  for (int side : {0, 1}) {
    bool isBeside = false;
    for (int link : _Graph.LinksOf(end.support)) {
      StripBorder foot = BorderAt(end.support, link);
      if (foot.support >= 0 && std::abs(foot.bend) < SmoothAngle) LookBehindRound(end.support, foot);
      if (foot.support < 0 || !HasCell(strip.supports[side], _Graph.Face(foot.support))) continue;
      const double bend = foot.bend * sign;
      if (std::abs(bend - strip.angles[side]) < Degree) return false;
      isBeside = isBeside || bend > SmoothAngle;
    }
    beside += isBeside;
  }
  return beside == 2;
}

// Whether a support goes on for some distance behind the strip. A groove across does not end it, and neither does a
// bevel on its other side.
bool ChamferRecogniser::ReachesFurther(int support, const StripBorder& from, double distance) const {
  const gp_Vec away = gp_Vec(OutwardNormal(_Graph.Face(support), from.middle)).Crossed(-from.along);
  const double enough = distance * (1 - 1e-6), own = LengthBehind(support, from, away);
  if (own > enough || own + RoundedOff(support, from, away, own) > enough) return true;
  if (_Forms[support].kind != SurfaceKind::Plane) return false;
  const bool isLand = own < enough / 3;  // between two bevels that have grown together
  for (int link : isLand ? std::vector<int>() : _Graph.LinksOf(support)) {
    const int bevel = _Graph.Across(link, support);
    const TopoDS_Edge& edge = _Graph.Edge(link);
    const auto isAlong = [&](const TopoDS_Edge& other) {
      return gp_Vec(TangentAt(other, ParameterAt(other, 0.5))).Crossed(from.along).Magnitude() < 1e-4;
    };
    if (bevel < 0 || gp_Vec(from.middle, MiddlePoint(edge)) * away < own * (1 - 1e-6) || !isAlong(edge)) continue;
    for (int next : _Graph.LinksOf(bevel)) {
      const TopoDS_Edge& far = _Graph.Edge(next);
      if (next == link || _Graph.Across(next, bevel) < 0 || !isAlong(far)) continue;
      const double bends[2] = {BendAt(_Graph, link), BendAt(_Graph, next)};
      const bool isBevel =
          bends[0] > 10 * Degree && bends[1] > 10 * Degree && std::abs(bends[0] + bends[1] - 90 * Degree) < Degree;
      const gp_Vec across(MiddlePoint(edge), MiddlePoint(far));
      const double cut = (across - across * from.along * from.along).Magnitude() * std::sin(bends[1]);
      if (isBevel && cut < own / 3 && own + cut > enough) return true;  // a wider one is the next side of the outline
    }
  }
  for (int other = 0; other < _Graph.NbFaces(); ++other)
    if (other != support && OnSameSurface(support, other) && LengthBehind(other, from, away) > enough) return true;
  return false;
}

double ChamferRecogniser::LengthBehind(int support, const StripBorder& from, const gp_Vec& away) const {
  double length = 0;
  for (int link : _Graph.LinksOf(support)) {
    const TopoDS_Edge& edge = _Graph.Edge(link);
    length = std::max(length, gp_Vec(from.middle, MiddlePoint(edge)) * away);
    for (const TopoDS_Vertex& vertex : EachPart<TopoDS_Vertex>(edge))
      length = std::max(length, gp_Vec(from.middle, BRep_Tool::Pnt(vertex)) * away);
  }
  return length;
}

// What a round at its far end has taken of a support: that of a square corner, as at the floor of a hole.
double ChamferRecogniser::RoundedOff(int support, const StripBorder& from, const gp_Vec& away, double length) const {
  for (const auto [link, round] : _Graph.Around(support)) {
    const gp_Vec across(from.middle, MiddlePoint(_Graph.Edge(link)));
    if (round < 0 || across * away < length * (1 - 1e-6) || std::abs(BendAt(_Graph, link)) > SmoothAngle) continue;
    const SurfaceForm& form = _Forms[round];
    if (form.kind == SurfaceKind::Torus) return form.minorRadius;
    if (form.kind == SurfaceKind::Cylinder) return form.radius;
  }
  return 0;
}

std::vector<Bevel> ChamferRecogniser::FindLikely() {
  std::vector<Bevel> likely = Run().chamfers;
  const auto breaksUsualCorner = [&](int face, const Bevel& strip) {  // a square one, or that of another bevel
    const double corner = strip.angles[0] + strip.angles[1];
    return _Forms[face].kind == SurfaceKind::Cone || std::abs(corner - 90 * Degree) < Degree ||
           std::abs(corner - 45 * Degree) < Degree;
  };
  std::vector<std::optional<Bevel>> strips(_Graph.NbFaces());
  for (int face = 0; face < _Graph.NbFaces(); ++face)
    for (const Bevel& strip : _ChamferOf[face] < 0 ? FindStrips(face, true) : std::vector<Bevel>())
      if (IsEven(strip) && breaksUsualCorner(face, strip) && !strips[face]) strips[face] = strip;
  const auto isStrip = [&](const TopoDS_Face& side) { return strips[_Graph.FindFace(side)].has_value(); };
  for (const std::optional<Bevel>& strip : strips)
    if (strip &&
        !(std::ranges::any_of(strip->supports[0], isStrip) && std::ranges::any_of(strip->supports[1], isStrip)))
      likely.push_back(*strip);
  return likely;
}

Chamfers RecogniseChamfers(const FaceGraph& graph) {
  return ChamferRecogniser(graph).Run();
}

std::vector<Bevel> FindStripsOf(const FaceGraph& graph, const TopoDS_Face& face) {
  return ChamferRecogniser(graph, true).FindStrips(graph.FindFace(face), true);
}

std::vector<Bevel> FindLikelyChamfers(const FaceGraph& graph) {
  return ChamferRecogniser(graph).FindLikely();
}

}  // namespace kernel
