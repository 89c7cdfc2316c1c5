#include "ReshapeKernel.h"

#include <BRepCheck_Wire.hxx>
#include <Geom2d_Line.hxx>
#include <GeomLib.hxx>
#include <Geom_Line.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopoDS_Iterator.hxx>
#include <gp_Quaternion.hxx>
#include <numbers>

#include "ContactKernel.h"
#include "CrossingKernel.h"
#include "EditEffort.h"
#include "NormalFormKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

constexpr double TOUCHING = 1e-6;  // borders that touch in a corner seem to cross a little beside it

// Whether a place on a face still is where a point lies, or as near to it as before in a rough file.
bool Reshaping::StaysAt(int face, const gp_Pnt2d& at, const gp_Pnt& before, const gp_Pnt& now) {
  const auto off = [&](const Sheet& sheet, const gp_Pnt& point) {
    return point.Distance(sheet.Surface()->Value(at.X(), at.Y()));
  };
  return off(changes.SheetOf(face), now) <= LengthTolerance + off(changes.OldSheetOf(face), before);
}

// Otherwise the vertex only divides the border between two faces.
bool Reshaping::IsCorner(const TopoDS_Vertex& vertex) const {
  const std::vector<int> links = changes.graph.LinksAt(vertex);
  return links.size() > 2 || Link(links.front()).second < 0;
}

void Reshaping::InsertFaces(int link, std::set<int>& faces) const {
  for (int face : changes.SidesOf(link))
    if (!FaceChanges::IsWall(face)) faces.insert(face);
}

// The curve on which a smooth edge lies afterwards.
const CurvePiece& Reshaping::GuideOf(int link) {
  const auto found = _Guides.find(link);
  if (found == _Guides.end() && !changes.Of(Link(link).first) && !changes.Of(Link(link).second))
    return changes.OldCurve(link);
  return found != _Guides.end() ? found->second : _Guides.emplace(link, TouchingCurve(changes, link)).first->second;
}

// Whether an edge only divides a surface, so that nothing holds it in its place.
bool Reshaping::IsFreeSeam(int link) {
  if (changes.IsLoose(link) || _BentSeams.contains(link)) return true;
  const FaceGraph::Link& edge = Link(link);
  const FaceChange *first = changes.Of(edge.first), *second = changes.Of(edge.second);
  // Shifted, it goes along. Turned, it would leave the corners of the walls beside it.
  return changes.IsSmooth(link) && first && second && first->motion && first->motion == second->motion &&
         first->motion->Form() != gp_Translation && changes.IsFlat(edge.first) && changes.IsFlat(edge.second) &&
         changes.OldCurve(link).curve->IsKind(STANDARD_TYPE(Geom_Line));
}

// Where a plane touches a round face up to a corner, files let the line of contact end in a hook: a speck that runs
// across, as if both crossed there. It goes along with the corner.
bool Reshaping::IsHook(int link) {
  constexpr double Longest = 5 * LengthTolerance;
  const auto lengthOf = [&](int edge) { return changes.OldPoint(edge, 0).Distance(changes.OldPoint(edge, 1)); };
  const FaceGraph::Link& own = Link(link);
  if (own.second < 0 || lengthOf(link) > Longest) return false;
  return std::ranges::any_of(changes.EndsOf(link), [&](const TopoDS_Vertex& end) {
    const std::vector<int> both = changes.graph.LinksAt(end);
    if (both.size() != 2) return false;
    const int line = both[0] == link ? both[1] : both[0];
    return changes.Bounds(line, own.first) && changes.Bounds(line, own.second) && changes.IsSmooth(line) &&
           lengthOf(line) > 10 * Longest;
  });
}

// An edge along which its faces touch, on a curve that no intersection finds.
bool Reshaping::IsLineOfContact(int link) {
  return changes.IsSmooth(link) ? !IsFreeSeam(link) && !IsHook(link) : NearlyTouchesAsBefore(link);
}

// Where a free form runs on into its neighbour no better than its file needed, they cross anywhere along their border.
bool Reshaping::NearlyTouchesAsBefore(int link) {
  const FaceGraph::Link& edge = Link(link);
  return !changes.Of(edge.first) && !changes.Of(edge.second) && changes.IsNearlySmooth(link) &&
         (changes.IsFreeForm(edge.first) || changes.IsFreeForm(edge.second));
}

// A curved seam of a plane holds its ends only as long as the other faces meet on it.
bool Reshaping::FreeBentSeams(const std::vector<int>& links) {
  bool freed = false;
  for (int link : links)
    if (changes.IsSmooth(link) && !IsFreeSeam(link) && changes.IsFlat(Link(link).first) &&
        changes.IsFlat(Link(link).second))
      freed = _BentSeams.insert(link).second || freed;
  return freed;
}

// Whether two borders of one face have a corner in common, as where a hole touches the outline.
bool Reshaping::BordersTouchAt(const TopoDS_Vertex& corner) const {
  std::map<int, int> borders;
  for (int link : changes.graph.LinksAt(corner))
    for (int face : changes.SidesOf(link))
      if (++borders[face] > 2) return true;
  return false;
}

// How far a corner lay beside its faces before, and beside the edges along which these touch.
double Reshaping::OffOf(const TopoDS_Vertex& corner) {
  double off = 0;
  for (int link : changes.graph.LinksAt(corner)) {
    const double end = changes.EndAt(link, corner);
    if (IsLineOfContact(link)) off = std::max(off, changes.OldPoint(link, end).Distance(BRep_Tool::Pnt(corner)));
    for (int face : changes.SidesOf(link)) {
      if (FaceChanges::IsWall(face)) continue;
      const gp_Pnt2d hint = changes.OldParameter(link, face, end);
      off = std::max(off, std::abs(changes.OldSheetOf(face).FootOf(BRep_Tool::Pnt(corner), hint).distance));
    }
  }
  return off;
}

// A straight edge between two walls that hardly bend there, and that stay or move along each other. Their surfaces say
// little about where they cross.
constexpr double SHALLOW = 10 * std::numbers::pi / 180;
bool Reshaping::IsShallow(int link) {
  const FaceGraph::Link& edge = Link(link);
  if (edge.second < 0 || changes.IsSmooth(link) || !changes.OldCurve(link).curve->IsKind(STANDARD_TYPE(Geom_Line)) ||
      std::abs(BendAt(changes.graph, link)) > SHALLOW)
    return false;
  return (!changes.Of(edge.first) && !changes.Of(edge.second)) || changes.CarriedCurve(link);
}

// Of any shape, where both walls take it along. The bevels of rough files may miss each other, too.
bool Reshaping::IsCarriedSurely(int link) {
  const auto [first, second] = changes.SidesOf(link);
  if (changes.IsSmooth(link) || !changes.Of(first) || !changes.Of(second)) return false;
  const bool isRough = BRep_Tool::Tolerance(Link(link).edge) > LengthTolerance && changes.bevels.contains(first) &&
                       changes.bevels.contains(second);
  return (isRough || std::abs(BendAt(changes.graph, link)) < SHALLOW) && changes.CarriedCurve(link);
}

// Whether a side runs on into an arc at an end of its border: beside their corner the two would cross.
bool Reshaping::RunsOnAsArc(int link) {
  const auto directionAt = [&](int other, const TopoDS_Vertex& corner) {
    const CurvePiece& curve = changes.OldCurve(other);
    return curve.curve->DN(changes.EndAt(other, corner) == 0 ? curve.first : curve.last, 1);
  };
  return std::ranges::any_of(changes.EndsOf(link), [&](const TopoDS_Vertex& corner) {
    return std::ranges::any_of(changes.graph.LinksAt(corner), [&](int other) {
      return other != link && !changes.OldCurve(other).curve->IsKind(STANDARD_TYPE(Geom_Line)) &&
             (changes.Bounds(other, Link(link).first) || changes.Bounds(other, Link(link).second)) &&
             directionAt(link, corner).IsParallel(directionAt(other, corner), SmoothAngle);
    });
  });
}

// Where faces touch, a little beside the line of contact they still do: corners of smooth edges of fitted patches may
// lie there, as long as they lie on all faces. Elsewhere that would hide that a round has to come along.
std::optional<gp_Pnt> Reshaping::PointBesideGuides(const TopoDS_Vertex& vertex, const gp_Pnt& start,
                                                   const std::vector<SheetNear>& faces,
                                                   const std::vector<const CurvePiece*>& guides, double within) {
  constexpr double BESIDE = 5 * LengthTolerance;
  const std::optional<gp_Pnt> met = guides.empty() ? std::nullopt : MeetingPoint(start, faces, guides, BESIDE);
  if (!met) return {};
  for (int link : changes.graph.LinksAt(vertex))
    for (int face : changes.SidesOf(link)) {
      if (FaceChanges::IsWall(face)) continue;
      const double fraction = changes.EndAt(link, vertex);
      if (std::abs(changes.SheetOf(face).FootNear(*met, changes.HintFor(link, face, fraction)).distance) > within)
        return {};
    }
  return met;
}

// Beyond their border, free forms that touch go on in their own ways, and seldom touch on a straight line: there the
// corner lies where all its faces meet, and the line of contact leads on to it.
gp_Pnt Reshaping::PlaceBeyondContact(const TopoDS_Vertex& vertex, const std::vector<int>& links,
                                     const gp_Pnt& straight) {
  std::vector<int> longer;
  std::map<int, SheetNear> faces;
  double allowed = LengthTolerance;
  for (const int link : links) {
    const double end = changes.EndAt(link, vertex);
    const auto [first, second] = changes.SidesOf(link);
    if (FaceChanges::IsWall(first) || FaceChanges::IsWall(second)) return straight;
    for (const int face : {first, second}) faces.insert({face, changes.Near(link, face, end)});
    const gp_Pnt old = changes.OldPoint(link, end);
    const gp_Vec out(changes.OldPoint(link, end == 0 ? 0.02 : 0.98), old);
    if (!IsLineOfContact(link) || changes.Of(first) || changes.Of(second) || !changes.IsFreeForm(first) ||
        !changes.IsFreeForm(second) || gp_Vec(old, straight).Dot(out) <= 0)
      continue;
    longer.push_back(link);
    allowed = std::max(allowed, AllowedOff(BRep_Tool::Tolerance(Link(link).edge)));
  }
  if (longer.empty()) return straight;
  const auto offAt = [&](const gp_Pnt& place) {
    double off = 0;
    for (const auto& [index, face] : faces)
      off = std::max(off, std::abs(face.sheet->FootNear(place, face.hint).distance));
    return off;
  };
  if (offAt(straight) <= allowed) return straight;
  std::vector<SheetNear> all;
  for (const auto& [index, face] : faces) all.push_back(face);
  const std::optional<gp_Pnt> met = MeetingPoint(straight, all, {}, allowed);
  if (!met || offAt(*met) > allowed || met->Distance(straight) > straight.Distance(BRep_Tool::Pnt(vertex)))
    return straight;
  const bool leavesOthers = std::ranges::any_of(links, [&](int link) {
    if (!IsLineOfContact(link) || std::ranges::count(longer, link)) return false;
    const CurvePiece& guide = GuideOf(link);
    return guide.curve->Value(NearestParameter(guide, *met)).Distance(*met) >
           AllowedOff(BRep_Tool::Tolerance(Link(link).edge));
  });
  if (leavesOthers) return straight;
  for (const int link : longer) {
    const CurvePiece guide = GuideOf(link);
    Handle(Geom_BoundedCurve) curve = new Geom_TrimmedCurve(guide.curve, guide.first, guide.last);
    GeomLib::ExtendCurveToPoint(curve, *met, 1, changes.EndAt(link, vertex) == 1);
    _Guides[link] = {curve, curve->FirstParameter(), curve->LastParameter()};
  }
  return *met;
}

static bool IsTurn(const gp_Trsf& motion) {
  return !motion.GetRotation().IsEqual(gp_Quaternion());
}

// Whether a motion turns a face about its own axis, or a flat one about its normal.
static bool TurnsInPlace(const TopoDS_Face& face, const gp_Trsf& motion) {
  if (!IsTurn(motion)) return false;
  const SurfaceForm form = FormOf(face);
  SurfaceForm turned = form;
  turned.frame.Transform(motion);
  return SameSurface(form, turned) && turned.frame.Direction().IsEqual(form.frame.Direction(), SmoothAngle);
}

// The motion of all changed faces around a corner, when the others run along it.
std::shared_ptr<const gp_Trsf> Reshaping::MotionAt(const std::vector<int>& links) {
  std::shared_ptr<const gp_Trsf> motion;
  std::set<int> others;
  for (const int link : links)
    for (const int face : changes.SidesOf(link)) {
      const FaceChange* change = changes.Of(face);
      if (change && (!change->motion || (motion && motion != change->motion))) return {};
      if (change)
        motion = change->motion;
      else
        others.insert(face);
    }
  const auto staysOnIt = [&](int face) {
    return !FaceChanges::IsWall(face) &&
           (RunsAlong(changes.OldSheetOf(face), *motion) || TurnsInPlace(changes.graph.Face(face), *motion));
  };
  return motion && std::ranges::all_of(others, staysOnIt) ? motion : nullptr;
}

// Whether a corner moves as one piece with all faces around it, or along a straight edge between others that stay,
// whose surfaces may say little about where they cross. Elsewhere the faces tell.
bool Reshaping::IsCarried(const std::vector<int>& links, const gp_Trsf& motion) {
  const auto changesAt = [&](int link, int side) { return changes.Of(changes.SidesOf(link)[side]) != nullptr; };
  if (std::ranges::all_of(links, [&](int link) { return changesAt(link, 0) && changesAt(link, 1); })) return true;
  return !IsTurn(motion) && std::ranges::none_of(links, [&](int link) { return changes.IsSmooth(link); }) &&
         std::ranges::any_of(links, [&](int link) {
           const gp_Vec along(changes.OldPoint(link, 0), changes.OldPoint(link, 1));
           return !changesAt(link, 0) && !changesAt(link, 1) && along.IsParallel(motion.TranslationPart(), SmoothAngle);
         });
}

// Whether all that stays still passes where a corner gets to with the others. That of rough files may as well lie
// beside it.
bool Reshaping::PassNewPlace(const TopoDS_Vertex& vertex, const std::vector<int>& links, const gp_Trsf& motion) {
  const gp_Pnt old = BRep_Tool::Pnt(vertex), now = old.Transformed(motion);
  return std::ranges::all_of(links, [&](int link) {
    const double end = changes.EndAt(link, vertex);
    const auto passes = [&](int face) {
      const auto offAt = [&](const gp_Pnt& place) {
        return std::abs(changes.OldSheetOf(face).FootOf(place, changes.OldParameter(link, face, end)).distance);
      };
      return changes.Of(face) || std::max(offAt(old), offAt(now)) < Precision::Confusion();
    };
    const auto [first, second] = changes.SidesOf(link);
    const gp_Vec along(changes.OldPoint(link, 0), changes.OldPoint(link, 1));
    return passes(first) && passes(second) &&
           (changes.Of(first) || changes.Of(second) || IsTurn(motion) ||
            along.IsParallel(motion.TranslationPart(), SmoothAngle));
  });
}

// The faces and guides that fix a corner, each surface once. What runs on a guide lies on the guide's faces.
Reshaping::Meeting Reshaping::MeetingAt(const TopoDS_Vertex& vertex, const std::vector<int>& links) {
  Meeting meeting;
  std::vector<int> seen;
  const auto isNew = [&](int face) {
    const auto same = [&](int other) { return other == face || changes.SupportOf(other) == changes.SupportOf(face); };
    if (std::ranges::any_of(seen, same)) return false;
    seen.push_back(face);
    return true;
  };
  const auto addGuide = [&](int link) {
    meeting.guides.push_back(&GuideOf(link));
    isNew(Link(link).first), isNew(Link(link).second);
  };
  for (int link : links)
    if (IsLineOfContact(link)) addGuide(link);
  if (meeting.guides.empty())
    if (const auto shallow =
            std::ranges::find_if(links, [&](int link) { return IsShallow(link) || IsCarriedSurely(link); });
        shallow != links.end())
      addGuide(*shallow);
  for (int link : links)
    for (int face : changes.SidesOf(link))
      if (isNew(face)) meeting.faces.push_back(changes.Near(link, face, changes.EndAt(link, vertex)));
  return meeting;
}

// Where a round touched the edge between two other faces at its end, as at the ridges of a grip, and has got past it,
// they cross on both sides of that place: this leads to the side that is the round's own.
gp_Vec Reshaping::PastTouch(const TopoDS_Vertex& vertex, const std::vector<int>& links) {
  constexpr double INSIDE = 10;  // times as far as the round got past
  if (std::ranges::any_of(links, [&](int link) { return changes.IsSmooth(link); })) return {};
  const auto atEnd = [&](int link) { return double(changes.EndAt(link, vertex)); };
  const auto outFrom = [&](int link) {
    const gp_Vec out(changes.OldPoint(link, atEnd(link)), changes.OldPoint(link, std::abs(atEnd(link) - 0.01)));
    return out.Magnitude() > Precision::Confusion() ? out.Normalized() : gp_Vec();
  };
  for (const int touching : links)
    for (const int link : links)
      for (const int round : changes.SidesOf(link)) {
        if (!changes.Of(round) || changes.SheetOf(round).Type() == GeomAbs_Plane || changes.Bounds(touching, round))
          continue;
        gp_Vec inwards;
        for (const int border : links)
          if (changes.Bounds(border, round)) inwards += outFrom(border);
        const gp_Vec along = outFrom(touching),
                     out = OutwardNormal(changes.graph.Face(round), changes.OldParameter(link, round, atEnd(link)));
        const double past =
            gp_Vec(changes.OldPoint(link, atEnd(link)), changes.Carry(round, changes.OldPoint(link, atEnd(link))))
                .Dot(out);
        if (std::abs(along.Dot(out)) < SmoothAngle && std::abs(past) > Precision::Confusion())
          return along * (std::copysign(INSIDE, along.Dot(inwards)) * std::abs(past));
      }
  return {};
}

// Where a cone ends in its tip there is no other face to meet.
std::optional<gp_Pnt> Reshaping::TipAt(const TopoDS_Vertex& vertex, const std::vector<int>& links) {
  const int cone = Link(links[0]).first;
  const Sheet &before = changes.OldSheetOf(cone), &now = changes.SheetOf(cone);
  const auto isAlone = [&](int link) {
    return std::ranges::all_of(changes.SidesOf(link), [&](int face) {
      return ShareTip(before, changes.OldSheetOf(face)) && ShareTip(now, changes.SheetOf(face));
    });
  };
  if (!std::ranges::all_of(links, isAlone) ||
      before.Adaptor().Cone().Apex().Distance(BRep_Tool::Pnt(vertex)) > LengthTolerance)
    return {};
  return now.Adaptor().Cone().Apex();
}

// Where the faces around a corner meet now; nothing where they don't.
std::optional<gp_Pnt> Reshaping::NewPlaceOf(const TopoDS_Vertex& vertex, const std::vector<int>& links) {
  if (const auto tip = TipAt(vertex, links)) return tip;
  const auto [faces, guides] = MeetingAt(vertex, links);
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  // Round faces take their corners along; from the old place the other side might be nearer.
  gp_Pnt start = old;
  gp_Vec past;
  const bool isHeld = std::ranges::any_of(links, [&](int link) {  // as by a seam of the next wall
    return std::ranges::none_of(changes.SidesOf(link), [&](int face) { return changes.Of(face) != nullptr; });
  });
  for (int link : links) {
    const FaceChange *first = changes.Of(Link(link).first), *second = changes.Of(Link(link).second);
    if (!isHeld && first && second && first->motion && first->motion == second->motion && IsFreeSeam(link))
      start = first->carry(old);
  }
  for (int link : links)
    for (int face : changes.SidesOf(link))
      if (changes.Of(face)) {
        if (changes.SheetOf(face).Type() != GeomAbs_Plane) start = changes.Carry(face, old);
        past += changes.PastContact(link, face, changes.EndAt(link, vertex));
      }
  if (past.Magnitude() < Precision::Confusion()) past = PastTouch(vertex, links);
  start.Translate(past);
  const bool isFitted = std::ranges::any_of(links, [&](int link) {
    return changes.KeepsBorders(Link(link).first) || changes.KeepsBorders(Link(link).second);
  });
  // Rather a rough corner than a speck of an edge.
  const double within = LengthTolerance / (isFitted ? 1.5 : 50) + (changes.rules.closesGaps ? 0 : 2 * OffOf(vertex));
  std::optional<gp_Pnt> met = MeetingPoint(start, faces, guides, within);
  if (!met) met = MeetingPoint(old, faces, guides, within);
  if (!met && isFitted) met = PointBesideGuides(vertex, start, faces, guides, within);
  const auto isFreeSeam = [&](int link) { return IsFreeSeam(link); };  // whose sides may lean a little
  if (!met && (faces.size() + guides.size() > 3 || std::ranges::any_of(links, isFreeSeam)))  // of a rough file
    met = MeetingPoint(start, faces, guides, LengthTolerance / 1.5);
  if (!met && FreeBentSeams(links)) return NewPlaceOf(vertex, links);
  return met && !guides.empty() ? PlaceBeyondContact(vertex, links, *met) : met;
}

void Reshaping::PlaceCorner(const TopoDS_Vertex& vertex) {
  if (_Corners.Contains(vertex)) return;
  const std::vector<int> links = changes.graph.LinksAt(vertex);
  for (int link : links)
    if (Link(link).crowded) throw KernelFailure("More than two faces meet here.", {Link(link).edge});
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  const std::shared_ptr<const gp_Trsf> motion = MotionAt(links);
  std::optional<gp_Pnt> place;
  // Faces that touch there would say little about where they do.
  if (!motion || !(IsCarried(links, *motion) || PassNewPlace(vertex, links, *motion)))
    place = NewPlaceOf(vertex, links);
  if (!place && motion) place = old.Transformed(*motion);  // rough faces may miss each other there
  if (!place) {
    _Corners.Add(vertex, {old, vertex, true});
    return;
  }
  Corner corner = place->Distance(old) > SAME_PLACE ? NewCorner(*place) : Corner{old, vertex};
  // Rough edges that cross just beside their corner do so wherever that is.
  if (!corner.next.IsSame(vertex)) {
    BRep_Builder().UpdateVertex(corner.next, BRep_Tool::Tolerance(vertex));
    if (BordersTouchAt(vertex)) BRep_Builder().UpdateVertex(corner.next, TOUCHING);
  }
  _Corners.Add(vertex, corner);
}

// A vertex that only divides the border between two faces could lie anywhere on it: it keeps its place between the next
// ones.
void Reshaping::PlaceBetween(const TopoDS_Vertex& vertex) {
  const std::vector<int> links = changes.graph.LinksAt(vertex);
  if (_Corners.Contains(vertex) || links.size() != 2) return;
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  if (const auto motion = MotionAt(links); motion && IsCarried(links, *motion)) {
    _Corners.Add(vertex, NewCorner(old.Transformed(*motion)));
    return;
  }
  // A pole is where its ball has it, however far the borders beside it go.
  const auto isPole = [&](const TopoDS_Edge& edge) { return TopExp::FirstVertex(edge).IsSame(vertex); };
  const auto [ball, half] = changes.SidesOf(links[0]);
  if (changes.Of(ball) && changes.Of(half) && changes.SheetOf(ball).Type() == GeomAbs_Sphere &&
      std::ranges::any_of(changes.graph.DegenerateEdges(), isPole)) {
    _Corners.Add(vertex, NewCorner(changes.Of(ball)->carry(old)));
    return;
  }
  double distances[2];
  gp_Vec shifts[2], ways[2];
  for (int side : {0, 1}) {
    const TopoDS_Vertex next = changes.EndsOf(links[side])[1 - changes.EndAt(links[side], vertex)];
    const Corner* corner = _Corners.Seek(next);
    distances[side] = old.Distance(BRep_Tool::Pnt(next));
    if (corner) shifts[side] = gp_Vec(BRep_Tool::Pnt(next), corner->point);
    ways[side] = gp_Vec(old, BRep_Tool::Pnt(next)) + shifts[side];
  }
  // On an edge that only gets longer or shorter it stays, as something may touch that there.
  const auto isMoved = [&](int link) { return changes.Of(Link(link).first) || changes.Of(Link(link).second); };
  if (std::ranges::none_of(links, isMoved) && ways[0].Dot(ways[1]) < -LengthTolerance * LengthTolerance) {
    _Corners.Add(vertex, {old, vertex});
    return;
  }
  for (int side : {0, 1})
    if (IsHook(links[side])) distances[side] = 0;
  const gp_Pnt guess =
      old.Translated((shifts[0] * distances[1] + shifts[1] * distances[0]) / (distances[0] + distances[1]));
  std::vector<SheetNear> faces;
  std::vector<const CurvePiece*> guides;  // a seam of two curves has its corner where they meet
  if (std::ranges::any_of(links, [&](int link) { return changes.IsSmooth(link) && !IsFreeSeam(link); }))
    for (int link : links)
      if (changes.IsSmooth(link) && !IsHook(link)) guides.push_back(&GuideOf(link));
  if (guides.empty())
    for (int face : changes.SidesOf(links[0]))
      faces.push_back(changes.Near(links[0], face, changes.EndAt(links[0], vertex)));
  const double asBefore = changes.rules.closesGaps ? 0 : 2 * OffOf(vertex);  // rough pieces of a border miss each other
  const std::optional<gp_Pnt> met = MeetingPoint(guess, faces, guides, 1e-6 + asBefore);
  if (!met)
    _Corners.Add(vertex, {old, vertex, true});
  else
    _Corners.Add(vertex, met->Distance(old) > SAME_PLACE ? NewCorner(*met) : Corner{old, vertex});
}

const Corner& Reshaping::CornerOf(int link, const TopoDS_Shape& vertex) {
  if (const Opening* opening = OpeningAt(vertex)) return opening->CornerOf(link);
  if (!_Corners.Contains(vertex))
    _Corners.Add(vertex, {BRep_Tool::Pnt(TopoDS::Vertex(vertex)), TopoDS::Vertex(vertex)});
  return _Corners.FindFromKey(vertex);
}

// The surface parameters at which the new edges of a face end in a vertex.
std::vector<gp_Pnt2d> Reshaping::ArrivalsAt(const TopoDS_Vertex& vertex, int face) {
  std::vector<gp_Pnt2d> arrivals;
  const Support& support = changes.SupportOf(face);
  for (int link : changes.graph.LinksAt(vertex)) {
    if (Link(link).first != face && Link(link).second != face) continue;
    const TopoDS_Shape* next = _Next.Seek(Link(link).edge);
    if (next && next->IsNull()) continue;
    const TopoDS_Edge edge = TopoDS::Edge(next ? *next : Link(link).edge);
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, support.surface, support.location, first, last);
    if (!image.IsNull())
      arrivals.push_back(image->Value(TopExp::FirstVertex(Link(link).edge).IsSame(vertex) ? first : last));
  }
  return arrivals;
}

void Reshaping::MakeDegenerateEdge(const TopoDS_Edge& old, int face) {
  const TopoDS_Vertex vertex = TopExp::FirstVertex(old);
  const Corner* corner = _Corners.Seek(vertex);
  const Opening* const opening = OpeningAt(vertex);
  if (_Next.IsBound(old) || (!corner && !opening && !changes.Of(face))) return;
  BRep_Builder builder;
  TopoDS_Edge edge;
  double first = 0, last = 0;
  Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(old, changes.graph.Face(face), first, last);
  if (opening)
    for (int link : changes.graph.LinksAt(vertex))
      if (changes.Bounds(link, face)) corner = &opening->CornerOf(link);
  if (const Sheet& now = changes.SheetOf(face); now.Type() == GeomAbs_Cone) {  // its tip may be at another height
    const gp_Cone cone = now.Adaptor().Cone();
    const double height = -cone.RefRadius() / std::sin(cone.SemiAngle());
    image = Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d(0, height - image->Value(first).Y())));
  }
  if (corner) {  // the face may have lost its pole
    const gp_Pnt2d at = image->Value(first);
    if (!StaysAt(face, at, BRep_Tool::Pnt(vertex), corner->point)) {
      _Next.Bind(old, {});
      return;
    }
  }
  // Spans the directions from which its neighbours reach the pole.
  gp_Pnt2d from = image->Value(first), to = image->Value(last);
  const std::vector<gp_Pnt2d> arrivals = ArrivalsAt(vertex, face);
  for (gp_Pnt2d* end : {&from, &to})
    if (!arrivals.empty())
      *end = *std::ranges::min_element(arrivals, {}, [&](const gp_Pnt2d& at) { return at.Distance(*end); });
  if (from.Distance(to) > 1e-9) {
    image = new Geom2d_Line(from, gp_Dir2d(gp_Vec2d(from, to)));
    first = 0, last = from.Distance(to);
  }
  builder.MakeEdge(edge);
  builder.Degenerated(edge, true);
  builder.UpdateEdge(edge, image, changes.SupportOf(face).surface, changes.SupportOf(face).location,
                     Precision::Confusion());
  const TopoDS_Vertex at = corner ? corner->next : vertex;
  builder.Add(edge, at.Oriented(TopAbs_FORWARD));
  builder.Add(edge, at.Oriented(TopAbs_REVERSED));
  builder.Range(edge, first, last);
  _Next.Bind(old, edge);
}

// As much of an edge as lies within some distance of its corner. Whole free forms take a hundred times as long.
static TopoDS_Edge PartNear(const TopoDS_Vertex& corner, const TopoDS_Edge& edge, double distance) {
  const BRep_Builder builder;
  const gp_Pnt at = BRep_Tool::Pnt(corner);
  const BRepAdaptor_Curve curve(edge);
  const double from = curve.FirstParameter(), to = curve.LastParameter();
  const TopoDS_Vertex first = TopExp::FirstVertex(edge), last = TopExp::LastVertex(edge);
  const bool startsThere = first.IsSame(corner);
  if (first.IsSame(last) || BRep_Tool::Degenerated(edge)) return edge;
  double share = 1e-3;
  const auto parameter = [&] { return startsThere ? from + share * (to - from) : to - share * (to - from); };
  while (share < 1 && curve.Value(parameter()).Distance(at) < distance) share *= 2;
  if (share >= 1) return edge;
  TopoDS_Vertex end;
  builder.MakeVertex(end, curve.Value(parameter()), Precision::Confusion());
  TopoDS_Edge part = edge;
  part.EmptyCopy();
  builder.Range(part, startsThere ? from : parameter(), startsThere ? parameter() : to);
  const TopAbs_Orientation orientation = part.Orientation();
  part.Orientation(TopAbs_FORWARD);
  builder.Add(part, (startsThere ? first : end).Oriented(TopAbs_FORWARD));
  builder.Add(part, (startsThere ? end : last).Oriented(TopAbs_REVERSED));
  part.Orientation(orientation);
  return part;
}

// Whether an edge does not get out of its corner, as a short one at a rough corner.
static bool IsCovered(const TopoDS_Edge& edge, const TopoDS_Vertex& corner) {
  const BRepAdaptor_Curve curve(edge);
  const gp_Pnt at = BRep_Tool::Pnt(corner);
  return std::ranges::all_of(std::array{0., 0.25, 0.5, 0.75, 1.}, [&](double share) {
    const double place = std::lerp(curve.FirstParameter(), curve.LastParameter(), share);
    return curve.Value(place).Distance(at) < BRep_Tool::Tolerance(corner);
  });
}

// Whether an edge runs back over itself, as where faces only meet in a cusp.
static bool RunsBack(const TopoDS_Edge& edge) {
  constexpr double Longest = 1.9;  // times the way between its ends
  const gp_Pnt ends[] = {BRep_Tool::Pnt(TopExp::FirstVertex(edge)), BRep_Tool::Pnt(TopExp::LastVertex(edge))};
  return BRepAdaptor_Curve(edge).GetType() > GeomAbs_Parabola &&
         MeasureLength(edge).amount > Longest * ends[0].Distance(ends[1]);
}

// Whether two edges that follow each other around a face cross beside their corner, no farther off than given.
static bool CrossBesideCorner(const TopoDS_Face& face, const TopoDS_Vertex& corner, const TopoDS_Edge& one,
                              const TopoDS_Edge& other, double distance) {
  if (IsCovered(one, corner) || IsCovered(other, corner)) return false;  // the kernel would take long to say so
  const BRep_Builder builder;
  TopoDS_Wire both;
  builder.MakeWire(both);
  for (const TopoDS_Edge& edge : {one, other}) {
    const TopoDS_Edge part = PartNear(corner, edge, distance);
    if (RunsBack(part)) return false;  // here, too
    builder.Add(both, part);
  }
  TopoDS_Edge first, second;
  return BRepCheck_Wire(both).SelfIntersect(face, first, second) != BRepCheck_NoError && !second.IsNull();
}

// Borders that lie beside their face may cross a little beyond the corner in which they should meet.
static void WidenRoughCorners(const TopoDS_Face& face) {
  constexpr int Most = 4;
  constexpr double Wider = 1.3;
  const auto isRough = [](const TopoDS_Edge& edge) {
    return BRep_Tool::Tolerance(TopExp::FirstVertex(edge)) > RoughEdge;
  };
  for (const TopoDS_Shape& wire : EachPart(face)) {
    bool hasRough = false;
    for (TopoDS_Iterator edge(wire); edge.More() && !hasRough; edge.Next())
      hasRough = isRough(TopoDS::Edge(edge.Value().Oriented(TopAbs_FORWARD))) ||
                 isRough(TopoDS::Edge(edge.Value().Oriented(TopAbs_REVERSED)));
    if (!hasRough) continue;
    TopTools_IndexedDataMapOfShapeListOfShape corners;
    TopExp::MapShapesAndAncestors(wire, TopAbs_VERTEX, TopAbs_EDGE, corners);
    for (int i = 1; i <= corners.Extent(); i++) {
      const TopoDS_Vertex& corner = TopoDS::Vertex(corners.FindKey(i));
      if (BRep_Tool::Tolerance(corner) <= RoughEdge || corners(i).Extent() != 2) continue;
      const TopoDS_Edge &one = TopoDS::Edge(corners(i).First()), &other = TopoDS::Edge(corners(i).Last());
      const double farthest = std::pow(Wider, Most) * BRep_Tool::Tolerance(corner);
      for (int k = 0; k < Most && CrossBesideCorner(face, corner, one, other, farthest); k++)
        BRep_Builder().UpdateVertex(corner, Wider * BRep_Tool::Tolerance(corner));
    }
  }
}

TopoDS_Face Reshaping::MakeFace(int index) {
  const TopoDS_Face& old = changes.graph.Face(index);
  const Support& support = changes.SupportOf(index);
  const BRep_Builder builder;
  TopoDS_Face face;
  builder.MakeFace(face, support.surface, support.location, Precision::Confusion());
  const auto hasChanged = [&](const TopoDS_Shape& border) {
    return std::ranges::any_of(EachPart(border), [&](const TopoDS_Shape& edge) { return _Next.IsBound(edge); });
  };
  for (const TopoDS_Shape& border : EachPart(old.Oriented(TopAbs_FORWARD))) {
    if (border.ShapeType() != TopAbs_WIRE) continue;
    if (!hasChanged(border)) {
      builder.Add(face, border);
      continue;
    }
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(border.Oriented(TopAbs_FORWARD))) {
      const TopoDS_Shape* next = _Next.Seek(edge);
      if (next && next->IsNull()) continue;
      builder.Add(wire, next ? next->Oriented(edge.Orientation()) : TopoDS_Shape(edge));
      // New edges go in where this one used to meet its successor.
      if (const Opening* opening = OpeningAt(TopExp::LastVertex(edge, true)))
        for (const TopoDS_Edge& between : opening->BordersAfter(changes, edge, index)) builder.Add(wire, between);
    }
    wire.Closed(true);
    builder.Add(face, wire.Oriented(border.Orientation()));
  }
  face.Orientation(old.Orientation());
  WidenRoughCorners(face);
  return face;
}

std::vector<int> Reshaping::Reshape() {
  _Corners.Clear();
  _Next.Clear();
  _Rebuilt.clear();
  crossed.clear();
  std::set<int> links;
  std::vector<TopoDS_Vertex> between;
  for (const Opening& opening : openings) {
    for (int link : opening.gone) _Next.Bind(Link(link).edge, {});
    for (const Opening::Spoke& spoke : opening.spokes) links.insert(spoke.link);
    links.insert(opening.gone.begin(), opening.gone.end());
  }
  for (const auto& [face, change] : changes.All())
    for (int link : changes.graph.LinksOf(face)) {
      links.insert(link);
      for (const TopoDS_Vertex& vertex : changes.EndsOf(link))
        if (IsCorner(vertex))
          PlaceCorner(vertex);
        else
          between.push_back(vertex);
    }
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (corner.Value().lost || !corner.Value().next.IsSame(corner.Key()))
      for (int link : changes.graph.LinksAt(TopoDS::Vertex(corner.Key()))) {
        links.insert(link);
        for (const TopoDS_Vertex& vertex : changes.EndsOf(link))
          if (!IsCorner(vertex)) between.push_back(vertex);
      }
  for (const TopoDS_Vertex& vertex : between) {
    PlaceBetween(vertex);
    for (int link : changes.graph.LinksAt(vertex)) links.insert(link);
  }

  std::vector<int> gone;
  for (int link : links) {
    InsertFaces(link, _Rebuilt);
    EditEffort::RefuseWhenSpent();  // edges of rough free forms take a second each
    if (_Next.IsBound(Link(link).edge) || MakeEdge(link)) continue;
    gone.push_back(link);
    InsertFaces(link, crossed);
  }
  for (int face : _Rebuilt)
    for (const TopoDS_Edge& edge : EachEdge(changes.graph.Face(face)))
      if (BRep_Tool::Degenerated(edge)) MakeDegenerateEdge(edge, face);
  for (int face : _Rebuilt) {
    const std::vector<int>& around = changes.graph.LinksOf(face);
    const bool isSwallowed = !around.empty() && std::ranges::all_of(around, [&](int link) {
      return std::ranges::any_of(openings, [&](const Opening& o) { return o.gone.contains(link); });
    });
    _Next.Bind(changes.graph.Face(face), isSwallowed ? TopoDS_Shape() : MakeFace(face));
  }
  return gone;
}

const Opening* Reshaping::OpeningAt(const TopoDS_Shape& vertex) const {
  for (const Opening& opening : openings)
    if (opening.Holds(vertex)) return &opening;
  return nullptr;
}

// The shape with its new faces; whatever holds none of them is shared.
TopoDS_Shape Reshaping::Substitute(const TopoDS_Shape& shape) const {
  if (shape.ShapeType() == TopAbs_FACE) {
    const TopoDS_Shape* next = _Next.Seek(shape);
    return !next ? shape : next->IsNull() ? *next : next->Oriented(shape.Orientation());
  }
  BRep_Builder builder;
  TopoDS_Shape copy = shape.EmptyCopied();
  copy.Orientation(TopAbs_FORWARD);
  copy.Location(TopLoc_Location());
  bool changed = false;
  for (const TopoDS_Shape& child : EachPart(shape.Oriented(TopAbs_FORWARD))) {
    const TopoDS_Shape next = Substitute(child);
    changed = changed || !next.IsSame(child);
    if (next.IsNull()) continue;
    builder.Add(copy, next);
  }
  if (!changed) return shape;
  copy.Closed(shape.Closed());
  return copy.Oriented(shape.Orientation());
}

FacesOfTwo Reshaping::Exchanged() const {
  FacesOfTwo exchanged;
  for (int face : _Rebuilt) {
    exchanged.gone.push_back(changes.graph.Face(face));
    const TopoDS_Shape& next = _Next.Find(exchanged.gone.back());
    if (!next.IsNull()) exchanged.come.push_back(TopoDS::Face(next.Oriented(exchanged.gone.back().Orientation())));
  }
  return exchanged;
}

KernelResult Reshaping::Result() const {
  KernelResult result{Substitute(_Solid)};
  for (TopTools_DataMapOfShapeShape::Iterator next(_Next); next.More(); next.Next())
    if (next.Value().IsNull())
      result.history->Remove(next.Key());
    else
      result.history->AddModified(next.Key(), next.Value());
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (!corner.Value().next.IsSame(corner.Key())) result.history->AddModified(corner.Key(), corner.Value().next);
  for (const Opening& opening : openings) {
    const TopoDS_Shape origin =
        opening.gone.empty() ? TopoDS_Shape(opening.vertices.front()) : TopoDS_Shape(Link(*opening.gone.begin()).edge);
    for (const Opening::Bridge& bridge : opening.bridges) result.history->AddGenerated(origin, bridge.edge);
    for (const Opening::Spoke& spoke : opening.spokes)
      result.history->AddModified(spoke.at, opening.corners[spoke.corner].next);
  }
  return result;
}

std::vector<TopoDS_Vertex> Reshaping::LostCorners() const {
  std::vector<TopoDS_Vertex> lost;
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (corner.Value().lost && !OpeningAt(corner.Key())) lost.push_back(TopoDS::Vertex(corner.Key()));
  return lost;
}

}  // namespace kernel
