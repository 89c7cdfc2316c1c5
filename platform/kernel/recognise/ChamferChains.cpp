#include <GeomAdaptor_Surface.hxx>

#include "BevelSurfaceKernel.h"
#include "ChamferRecogniser.h"
#include "FreeBevelsKernel.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

constexpr double Degree = ZavDegreeToRadian;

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

bool ChamferRecogniser::RestsOnBevels(const Bevel& strip) const {
  const auto isBevel = [&](const TopoDS_Face& support) { return _ChamferOf[_Graph.FindFace(support)] >= 0; };
  return std::ranges::any_of(strip.supports, [&](const auto& side) { return std::ranges::any_of(side, isBevel); });
}

// Whether a bevel beside its end runs along the same support, and is as wide there.
bool ChamferRecogniser::GoesOnAround(const Bevel& strip) const {
  const int face = _Graph.FindFace(strip.faces[0]);
  if (RestsOnBevels(strip)) return false;
  return std::ranges::any_of(strip.ends, [&](const TopoDS_Edge& end) {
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

// The long sides of an arrow look like wide bevels, and the bevel of its tip like what they leave between them. Others
// that break the edges of these sides are as wide as that.
void ChamferRecogniser::AddTipsOfArrows(const std::vector<Bevel>& lands) {
  constexpr double Wider = 3;
  for (const Bevel& tip : lands) {
    const auto isSideOfArrow = [&](const std::vector<TopoDS_Face>& side) {
      const int wide = _ChamferOf[_Graph.FindFace(side.front())];
      return wide >= 0 && WidthOf(_Found.chamfers[wide]) > Wider * WidthOf(tip) &&
             std::ranges::any_of(_Found.chamfers, [&](const Bevel& other) {
               return (HasCell(other.supports[0], side.front()) || HasCell(other.supports[1], side.front())) &&
                      std::abs(WidthOf(other) - WidthOf(tip)) < LengthTolerance;
             });
    };
    if (!std::ranges::all_of(tip.supports, isSideOfArrow)) continue;
    Drop([&](const Bevel& strip) {
      return HasCell(tip.supports[0], strip.faces[0]) || HasCell(tip.supports[1], strip.faces[0]);
    });
    Add(_Graph.FindFace(tip.faces[0]), tip);
  }
}

// Those that lie between a strip and its support, and may leave little of the strip.
void ChamferRecogniser::AddBevelsOfBevels() {
  for (size_t i = 0; i < _Found.chamfers.size(); ++i) {  // it grows meanwhile
    const Bevel strip = _Found.chamfers[i];
    const int face = _Graph.FindFace(strip.faces[0]);
    for (const int side : {0, 1})
      for (const TopoDS_Edge& track : strip.tracks[side]) {
        const int between = _Graph.Across(_Graph.FindLink(track), face);
        if (between < 0 || _ChamferOf[between] >= 0 || HasCell(strip.supports[side], _Graph.Face(between))) continue;
        for (Bevel& bevel : FindStrips(between, true)) {
          if (!HasCell(bevel.supports[0], strip.faces[0]) && !HasCell(bevel.supports[1], strip.faces[0])) continue;
          Add(between, std::move(bevel));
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
        Add(next, std::move(strip));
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
      Add(face, std::move(strip));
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

static bool Touches(const std::vector<TopoDS_Edge>& edges, const TopoDS_Shape& corner) {
  return std::ranges::any_of(edges, [&](const TopoDS_Edge& edge) {
    for (const TopoDS_Shape& vertex : EachPart(edge))
      if (vertex.IsSame(corner)) return true;
    return false;
  });
}

// Across a strip, where a border ends it, however that is cut.
static double WidthAt(const TopoDS_Edge& end, const Bevel& strip) {
  const TopoDS_Vertex corners[] = {TopExp::FirstVertex(end), TopExp::LastVertex(end)};
  const gp_Vec across(BRep_Tool::Pnt(corners[0]), BRep_Tool::Pnt(corners[1]));
  double width = across.Magnitude();
  for (const auto& track : strip.tracks)
    for (const TopoDS_Edge& edge : track)
      for (const TopoDS_Vertex& corner : corners)
        if (Touches({edge}, corner)) {
          const gp_Vec along(TangentAt(edge, ParameterAt(edge, TopExp::FirstVertex(edge).IsSame(corner) ? 0 : 1)));
          width = std::min(width, across.CrossMagnitude(along));
        }
  return width;
}

// Whether a strip goes on as wide as it begins.
static bool KeepsWidth(const Bevel& strip, const TopoDS_Edge& entry) {
  constexpr double Alike = 0.02;
  const double width = WidthAt(entry, strip);
  return std::ranges::all_of(
      strip.ends, [&](const TopoDS_Edge& end) { return std::abs(WidthAt(end, strip) - width) < Alike * width; });
}

// Over the end of a fillet a chamfer runs on as a free form, and beside a rough wall it may have passed for none.
void ChamferRecogniser::ContinueStrips() {
  constexpr double Rough = 3 * Degree;  // between the pieces around a free outline
  for (size_t i = 0; i < _Found.chamfers.size(); ++i) {
    const Bevel before = _Found.chamfers[i];
    const int face = _Graph.FindFace(before.faces[0]);
    for (const TopoDS_Edge& end : before.ends) {
      const int link = _Graph.FindLink(end), next = _Graph.Across(link, face);
      if (next < 0 || _ChamferOf[next] >= 0 || std::abs(BendAt(_Graph, link)) > Rough) continue;
      std::optional<Bevel> strip = FindContinuation(next, link, before);
      const bool isSmooth = KindOfEdge(_Graph, link) == EdgeKind::Smooth;
      if (!strip || !((isSmooth && IsStoredAsFreeForm(next)) || KeepsWidth(*strip, end))) continue;
      if (IsRoundAcross(next)) continue;
      Add(next, std::move(*strip));
    }
  }
}

// Where three of different widths meet, a free form lies between them. What ends there beside two of them is the third,
// however blunt the edge is that it breaks.
void ChamferRecogniser::AddThirdsAtCorners() {
  const auto share = [](const std::vector<TopoDS_Face>& side, const Bevel& other) {
    return std::ranges::any_of(side, [&](const TopoDS_Face& face) {
      return HasCell(other.supports[0], face) || HasCell(other.supports[1], face);
    });
  };
  for (int corner = 0; corner < _Graph.NbFaces(); ++corner) {
    const std::vector<int>& links = _Graph.LinksOf(corner);
    if (_ChamferOf[corner] >= 0 || links.size() < 3 || links.size() > 4 || !IsStoredAsFreeForm(corner)) continue;
    std::vector<int> known, others;
    for (const int link : links)
      if (const int beside = _Graph.Across(link, corner); beside >= 0)
        _ChamferOf[beside] >= 0 ? known.push_back(_ChamferOf[beside]) : others.push_back(link);
    if (known.size() != 2 || known[0] == known[1]) continue;
    const Bevel one = _Found.chamfers[known[0]], two = _Found.chamfers[known[1]];
    for (const int link : others) {
      const int next = _Graph.Across(link, corner);
      std::vector<Bevel> strips = FindStrips(next, true);
      const auto third = std::ranges::find_if(strips, [&](const Bevel& strip) {
        const auto& [low, high] = strip.supports;
        return HasCell(strip.ends, _Graph.Edge(link)) && !RestsOnBevels(strip) &&
               ((share(low, one) && share(high, two)) || (share(low, two) && share(high, one)));
      });
      if (third != strips.end()) Add(next, std::move(*third));
    }
  }
}

void ChamferRecogniser::AddFreeStrips() {
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    if (_ChamferOf[face] >= 0) continue;
    std::optional<Bevel> strip = FindFreeBevel(_Graph, face);
    if (!strip || IsRoundAcross(face) || !FindStrips(face, true).empty()) continue;  // those were judged before
    Add(face, std::move(*strip));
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
             std::ranges::any_of(rim.supports, [&](const auto& support) { return HasCell(support, strip.faces[0]); });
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
  const double least = IsStoredAsFreeForm(face) ? SmoothAngle : 10 * Degree;
  const auto breaks = [&](double bend) { return IsBendOfBevel(bend) ? bend > 0 : bend > least && bend < Steepest; };
  Bevel chamfer;
  chamfer.faces.push_back(_Graph.Face(face));
  chamfer.convex = before.convex;
  for (int side : {0, 1}) chamfer.lengths[side] = before.lengths[side], chamfer.angles[side] = before.angles[side];
  // At a mitre the strip before may have lost one of its sides already: the other one tells.
  const TopoDS_Edge& across = _Graph.Edge(entry);
  const TopoDS_Vertex corners[2] = {TopExp::FirstVertex(across), TopExp::LastVertex(across)};
  const bool isTurned = Touches(before.tracks[0], corners[1]) || Touches(before.tracks[1], corners[0]);
  for (const auto [link, support] : _Graph.Around(face)) {
    const TopoDS_Edge& edge = _Graph.Edge(link);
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
  RunOnTo(face, chamfer, [&](int link) {
    return _Graph.Across(link, face) >= 0 && breaks(BendAt(_Graph, link) * (before.convex ? 1 : -1));
  });
  return chamfer;
}

// Beside a side in pieces, a track is in pieces, too. Where nothing but such borders lies between the two tracks,
// nobody knows where one of them ends.
void ChamferRecogniser::RunOnTo(int face, Bevel& strip, const std::function<bool(int)>& isTrack) const {
  const auto isPiece = [&](const TopoDS_Edge& end) { return isTrack(_Graph.FindLink(end)); };
  if (std::ranges::count_if(strip.ends, std::not_fn(isPiece)) < 2) return;  // where it comes from, and where it ends
  const auto next = [&](int side) {
    return std::ranges::find_if(strip.ends, [&](const TopoDS_Edge& end) {
      return isPiece(end) && (Touches(strip.tracks[side], TopExp::FirstVertex(end)) ||
                              Touches(strip.tracks[side], TopExp::LastVertex(end)));
    });
  };
  for (const int side : {0, 1})
    for (auto end = next(side); end != strip.ends.end(); end = next(side)) {
      AddOnce(strip.supports[side], _Graph.Face(_Graph.Across(_Graph.FindLink(*end), face)));
      strip.tracks[side].push_back(*end);
      strip.ends.erase(end);
    }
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
        before = &_Found.chamfers[_ChamferOf[beside]], tip.ends.push_back(_Graph.Edge(link));
      else
        track = link;
    }
    if (tip.ends.size() != 2 || _Graph.Across(track, face) < 0) continue;
    const TopoDS_Edge& edge = _Graph.Edge(track);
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
    Add(face, std::move(tip));
  }
}

static bool IsOnTrack(const Bevel& strip, const TopoDS_Shape& corner) {
  return Touches(strip.tracks[0], corner) || Touches(strip.tracks[1], corner);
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

// Between one side of a chamfer and what borders on that from below, a face beside it may be as wide.
std::optional<Bevel> ChamferRecogniser::FindBevelAbove(int face, const Bevel& below) const {
  constexpr double Same = 0.01;
  const int strip = _Graph.FindFace(below.faces[0]);
  const auto linkTo = [&](int from, int to) {
    const std::vector<int>& links = _Graph.LinksOf(from);
    const auto found = std::ranges::find_if(links, [&](int link) { return _Graph.Across(link, from) == to; });
    return found == links.end() ? -1 : *found;
  };
  for (const int side : {0, 1})
    for (const TopoDS_Face& top : below.supports[side]) {
      const int track = linkTo(face, _Graph.FindFace(top));
      if (track < 0 || !IsBendOfBevel(BendAt(_Graph, track))) continue;
      for (const auto [link, slope] : _Graph.Around(strip)) {
        if (slope < 0 || slope == face || _ChamferOf[slope] >= 0 || linkTo(face, slope) >= 0 ||
            BendAt(_Graph, link) < SmoothAngle)
          continue;
        const auto widths = WidthsBetween(_Graph.Face(face), top, _Graph.Face(slope));
        const auto isSame = [&](int i) {
          const double wanted = below.lengths[i == 0 ? side : 1 - side];
          return std::abs((*widths)[i] - wanted) < Same * wanted;
        };
        if (!widths || !isSame(0) || !isSame(1)) continue;
        // It is no wider than that, as a slope would be that touches a piece of the top at one of its ends.
        const double length = MeasureLength(_Graph.Edge(track)).amount;
        if (AreaOf(face) > length * ((*widths)[0] + (*widths)[1])) continue;
        Bevel bevel;
        bevel.faces = {_Graph.Face(face)};
        bevel.supports[0] = {top}, bevel.supports[1] = {_Graph.Face(slope)};
        bevel.lengths[0] = (*widths)[0], bevel.lengths[1] = (*widths)[1];
        bevel.angles[0] = BendAt(_Graph, track);
        bevel.angles[1] = BendAt(_Graph, linkTo(face, strip)) + BendAt(_Graph, link);
        bevel.convex = true;
        for (const int own : _Graph.LinksOf(face))
          (own == track ? bevel.tracks[0] : bevel.ends).push_back(_Graph.Edge(own));
        return bevel;
      }
    }
  return {};
}

// Where a slope begins right at a chamfer, the one between that slope and the same top has taken the upper part of it:
// each hides a side of the other.
void ChamferRecogniser::AddBevelsAbove() {
  for (size_t i = 0; i < _Found.chamfers.size(); ++i) {  // it grows meanwhile
    const Bevel below = _Found.chamfers[i];
    if (!below.convex) continue;
    const int strip = _Graph.FindFace(below.faces[0]);
    for (const int face : _Graph.NeighboursOf(strip)) {
      if (face < 0 || _ChamferOf[face] >= 0) continue;
      std::optional<Bevel> bevel = FindBevelAbove(face, below);
      if (!bevel) continue;
      Add(face, std::move(*bevel));
    }
  }
}

// Names the sides of a strip after those of the one before that they continue.
static void AlignSides(const Bevel& before, Bevel& strip, const TopoDS_Edge& between) {
  const TopoDS_Vertex first = TopExp::FirstVertex(between);
  const bool hasTipThere = !IsOnTrack(strip, first) || !IsOnTrack(before, first);
  const TopoDS_Vertex corner = hasTipThere ? TopExp::LastVertex(between) : first;
  if (Touches(before.tracks[0], corner) == Touches(strip.tracks[0], corner)) return;
  std::swap(strip.tracks[0], strip.tracks[1]);
  std::swap(strip.supports[0], strip.supports[1]);
  std::swap(strip.lengths[0], strip.lengths[1]);
  std::swap(strip.angles[0], strip.angles[1]);
}

// One chamfer of a strip and the next one along it.
static void GoOn(Bevel& chain, const Bevel& strip) {
  chain.faces.push_back(strip.faces[0]);
  for (int side : {0, 1}) {
    chain.tracks[side].insert(chain.tracks[side].end(), strip.tracks[side].begin(), strip.tracks[side].end());
    for (const TopoDS_Face& support : strip.supports[side]) AddOnce(chain.supports[side], support);
  }
  for (const TopoDS_Edge& end : strip.ends) {  // what two strips have in common is no end
    const auto twin = std::ranges::find_if(chain.ends, [&](auto& edge) { return edge.IsSame(end); });
    if (twin == chain.ends.end())
      chain.ends.push_back(end);
    else
      chain.ends.erase(twin);
  }
}

// Along a smooth chain of edges one chamfer leaves several faces. Around the round corners of leaning sides the
// kernel's builder makes it a little narrower; the longest of the others tells how wide it is.
void ChamferRecogniser::JoinChains() {
  const auto isFree = [&](const Bevel& strip) { return IsStoredAsFreeForm(_Graph.FindFace(strip.faces[0])); };
  const auto isAsWide = [&](const Bevel& one, const Bevel& other) {
    const auto isWithin = [&](double share, int side) {
      return std::abs(one.lengths[side] - other.lengths[side]) <= share * other.lengths[side];
    };
    return isWithin(0.01, 0) || isWithin(0.01, 1) ||
           ((isFree(one) || isFree(other)) && isWithin(0.06, 0) && isWithin(0.06, 1));
  };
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
        AlignSides(strips[members[i]], strips[other], at.edge);
        if (!isAsWide(strips[members[i]], strips[other])) continue;
        chainOf[other] = chainOf[start];
        members.push_back(other);
      }
    Bevel chain = strips[start];
    for (size_t i = 1; i < members.size(); ++i) GoOn(chain, strips[members[i]]);
    const Bevel& surest = strips[*std::ranges::max_element(members, {}, [&](int member) {
      const Bevel& piece = strips[member];
      const bool isFlat = FormOf(piece.faces.front()).kind == SurfaceKind::Plane;
      return std::tuple(!isFree(piece), isFlat, TrackLengthOf(piece));
    })];
    std::ranges::copy(surest.lengths, std::begin(chain.lengths));
    std::ranges::copy(surest.angles, std::begin(chain.angles));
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
    for (const TopoDS_Vertex& corner : EachVertex(of)) {
      const double place = gp_Vec(BRep_Tool::Pnt(corner).XYZ()) * across;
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
  const TopoDS_Edge& edge = _Graph.Edge(border);
  const gp_Vec along(TangentAt(edge, ParameterAt(edge, 0.5)));
  // A slot may have cut the support, too.
  const auto isSupport = [&](const TopoDS_Face& other) { return OnSameSurface(_Graph.FindFace(other), support); };
  for (int chamfer = 0; chamfer < static_cast<int>(_Found.chamfers.size()); ++chamfer) {
    const Bevel& found = _Found.chamfers[chamfer];
    const auto isPiece = [&](const TopoDS_Face& strip) { return IsOnStrip(face, _Graph.FindFace(strip), along); };
    if (std::ranges::none_of(found.faces, isPiece)) continue;
    for (const int side : {0, 1})
      if (std::ranges::any_of(found.supports[side], isSupport)) return std::pair(chamfer, side);
  }
  return {};
}

// Behind something wider that stands on its edge, or a slot through it, a bevel may go on into a corner where one of
// its supports is lost.
void ChamferRecogniser::AddPiecesBehind() {
  for (int face = 0; face < _Graph.NbFaces(); ++face) {
    if (_ChamferOf[face] >= 0 || _Forms[face].kind != SurfaceKind::Plane) continue;
    for (const int border : _Graph.LinksOf(face)) {
      const auto ahead = FindChamferAhead(face, border);
      if (!ahead) continue;
      const auto [chamfer, side] = *ahead;
      _ChamferOf[face] = chamfer;
      _Found.chamfers[chamfer].faces.push_back(_Graph.Face(face));
      _Found.chamfers[chamfer].tracks[side].push_back(_Graph.Edge(border));
      AddOnce(_Found.chamfers[chamfer].supports[side], _Graph.Face(_Graph.Across(border, face)));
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
    const bool enclosed = std::ranges::all_of(links, [&](int link) {
      const int other = _Graph.Across(link, face);
      if (other < 0 || _ChamferOf[other] < 0) return false;
      AddOnce(corner.chamfers, _ChamferOf[other]);
      const std::vector<TopoDS_Edge>& ends = _Found.chamfers[_ChamferOf[other]].ends;
      return HasCell(ends, _Graph.Edge(link));
    });
    if (enclosed && corner.chamfers.size() >= 3) _Found.corners.push_back(std::move(corner));
  }
}

}  // namespace kernel
