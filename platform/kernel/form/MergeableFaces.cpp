#include "MergeableFaces.h"

#include <BRepTools_ReShape.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <numbers>

#include "AxialPlaces.h"
#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "OutcomeKernel.h"
#include "ResurfaceKernel.h"
#include "SelfIntersectionKernel.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double Turn = 2 * std::numbers::pi;

Handle(Geom_ElementarySurface) TurnedSurfaceOf(const TopoDS_Face& face) {
  const auto surface = Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(face));
  const bool isOne = !surface.IsNull() && (surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)) ||
                                           surface->IsKind(STANDARD_TYPE(Geom_ConicalSurface)) ||
                                           surface->IsKind(STANDARD_TYPE(Geom_ToroidalSurface)));
  return isOne ? surface : nullptr;
}

// How the parameters of one surface lie in those of another one about the same axis.
struct ParameterMap {
  double uSign, uShift, vSign, vShift;

  ParameterMap(const Handle(Geom_ElementarySurface) & from, const Handle(Geom_ElementarySurface) & to) {
    const gp_Ax3 &old = from->Position(), &now = to->Position();
    const auto cone = Handle(Geom_ConicalSurface)::DownCast(to);
    const gp_Vec x = old.XDirection(), moved(now.Location(), old.Location());
    vSign = old.Direction().Dot(now.Direction()) > 0 ? 1 : -1;
    vShift = moved.Dot(now.Direction()) / (cone.IsNull() ? 1 : std::cos(cone->SemiAngle()));
    uSign = old.Direct() == now.Direct() ? vSign : -vSign;
    uShift = AngleAbout(now, x);
  }
  double U(double u) const { return uSign * u + uShift; }
  bool TurnsOver() const { return uSign != vSign; }
  gp_Trsf2d Moving(double turns) const {
    gp_Trsf2d signs, shift;
    if (uSign < 0 && vSign < 0) signs.SetMirror(gp::Origin2d());
    if (TurnsOver()) signs.SetMirror(uSign < 0 ? gp::OY2d() : gp::OX2d());
    shift.SetTranslation(gp_Vec2d(uShift + turns * Turn, vShift));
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
    const auto [low, high] = std::minmax({map.U(own.FirstUParameter()), map.U(own.LastUParameter())});
    const double turns = std::floor(low / Turn) * Turn;
    reaches.push_back({low - turns, high - turns});
  }
  std::ranges::sort(reaches, {}, &Reach::from);
  const double narrow = mayClose ? -1e-6 : 1e-3;
  double widest = narrow, middle = 0, end = reaches.front().to;
  for (size_t i = 1; i <= reaches.size(); i++) {
    const double next = i < reaches.size() ? reaches[i].from : reaches.front().from + Turn;
    if (next - end > widest) widest = next - end, middle = (end + next) / 2;
    if (i < reaches.size()) end = std::max(end, reaches[i].to);
  }
  return widest > narrow ? std::optional(middle) : std::nullopt;
}

TopoDS_Face DrawnOn(const Handle(Geom_ElementarySurface) & surface, const TopoDS_Face& face) {
  const BRepAdaptor_Surface own(face);
  const ParameterMap map(TurnedSurfaceOf(face), surface);
  const double middle = map.U((own.FirstUParameter() + own.LastUParameter()) / 2);
  const gp_Trsf2d moving = map.Moving(-std::floor(middle / Turn));

  const BRep_Builder builder;
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  TopoDS_Face drawn;
  builder.MakeFace(drawn, surface, BRep_Tool::Tolerance(face));
  for (const TopoDS_Edge& edge : EachEdge(forward)) {
    const auto [image, first, last] = ImageOn(forward, edge);
    const auto moved = Handle(Geom2d_Curve)::DownCast(image->Transformed(moving));
    builder.UpdateEdge(edge, moved, surface, {}, BRep_Tool::Tolerance(edge));
    builder.Range(edge, surface, {}, first, last);
  }
  for (const TopoDS_Shape& wire : EachPart(forward)) builder.Add(drawn, map.TurnsOver() ? wire.Reversed() : wire);
  return TopoDS::Face(drawn.Oriented(map.TurnsOver() ? TopAbs::Reverse(face.Orientation()) : face.Orientation()));
}

bool ShareOneSurface(const FaceGraph& solid, const std::vector<int>& pieces) {
  return std::ranges::all_of(pieces, [&](int piece) {
    return BRep_Tool::Surface(solid.Face(piece)) == BRep_Tool::Surface(solid.Face(pieces.front()));
  });
}

// Halves of a ring that was divided begin where it did.
bool BeginTogether(const FaceGraph& solid, const std::vector<int>& pieces) {
  const gp_Ax3 first = TurnedSurfaceOf(solid.Face(pieces.front()))->Position();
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
  return last - first < Turn + Slack;
}

}  // namespace

// Whether some faces of one surface lie over each other, or more than two faces of their solid meet at one of their
// edges.
static bool MakeNoFace(const FaceGraph& solid, const std::vector<int>& faces) {
  const auto isCrowded = [&](int link) { return solid.Links()[link].crowded; };
  return std::ranges::any_of(faces, [&](int face) { return std::ranges::any_of(solid.LinksOf(face), isCrowded); }) ||
         IntersectsItself(CompoundOf(FacesOf(solid, faces)));
}

// How far borders may miss each other in the parameters of a round surface: the kernel goes by the shortest one around
// the faces that it joins. Where they miss each other by more, it looks for the next border without end.
static double GapAllowed(const FaceGraph& solid, const std::vector<int>& faces) {
  double shortest = RealLast();
  for (int face : faces)
    for (int link : solid.LinksOf(face)) {
      if (std::ranges::count(faces, solid.Across(link, face)) > 0) continue;  // it goes
      gp_Pnt2d start, end;
      BRep_Tool::UVPoints(solid.Edge(link), solid.Face(face), start, end);
      shortest = std::min(shortest, start.Distance(end));
    }
  constexpr double Share = 0.1, OfEach = 0.5;  // both faces at a corner may have a gap there
  return OfEach * std::max(Share * shortest, Precision::Confusion());
}

// Whether two borders that follow each other do not meet in the parameters of the surface, only within the tolerance of
// their corner.
static bool HasGaps(const TopoDS_Face& face, double allowed) {
  const BRepAdaptor_Surface surface(face, false);
  const double turn = surface.IsUPeriodic() ? surface.UPeriod() : 0;
  for (TopExp_Explorer wire(face, TopAbs_WIRE); wire.More(); wire.Next()) {
    std::vector<std::array<gp_Pnt2d, 2>> ends;
    for (BRepTools_WireExplorer it(TopoDS::Wire(wire.Current()), face); it.More(); it.Next()) {
      auto& [start, end] = ends.emplace_back();
      BRep_Tool::UVPoints(it.Current(), face, start, end);
      if (it.Current().Orientation() == TopAbs_REVERSED) std::swap(start, end);
    }
    for (size_t i = 0; i < ends.size(); i++) {
      const double gap = std::abs(ends[i][1].X() - ends[(i + 1) % ends.size()][0].X());
      if (std::min(gap, std::abs(gap - turn)) > allowed) return true;
    }
  }
  return false;
}

namespace {

// A piece of a round surface: how that lies, and from where to where the piece goes around it.
struct RoundPiece {
  gp_Ax3 frame;
  double first, last, turn;

  const gp_Dir& Beginning() const { return frame.XDirection(); }
  bool BeginsWith(const RoundPiece& other) const { return Beginning().IsEqual(other.Beginning(), SmoothAngle); }
  double PlaceOf(const gp_Dir& beginning) const { return AngleAbout(frame, gp_Vec(beginning)); }
  bool GetsTo(double place, double beside) const {
    return place + std::ceil((first - beside - place) / turn) * turn < last + beside;
  }
};
using RoundPieces = std::vector<RoundPiece>;

constexpr double BESIDE = 1e-6;

}  // namespace

// None for free forms.
static RoundPieces PiecesAround(const FaceGraph& solid, const std::vector<int>& faces) {
  RoundPieces pieces;
  for (int face : faces) {
    const auto surface = Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(solid.Face(face)));
    const BRepAdaptor_Surface range(solid.Face(face));
    if (surface.IsNull() || !range.IsUPeriodic()) return {};
    pieces.push_back({surface->Position(), range.FirstUParameter(), range.LastUParameter(), range.UPeriod()});
  }
  return pieces;
}

// Whether round faces are to be joined where the surface of one of them begins, while that of another one begins
// elsewhere: the kernel then looks for the next border without end.
static bool MeetAtBeginning(const RoundPieces& pieces) {
  const auto beginsElsewhere = [&](const RoundPiece& piece) { return !piece.BeginsWith(pieces.front()); };
  const auto holdsBeginning = [](const RoundPiece& piece) { return piece.GetsTo(0, -BESIDE); };
  return std::ranges::any_of(pieces, beginsElsewhere) && std::ranges::any_of(pieces, holdsBeginning);
}

// So it does where their axes are not quite parallel, however little. Flat faces may lean by that much.
static bool LeanToEachOther(const RoundPieces& pieces) {
  return std::ranges::any_of(pieces, [&](const RoundPiece& piece) {
    return !piece.frame.Direction().IsParallel(pieces.front().frame.Direction(), Precision::Angular());
  });
}

// So it does with some whose beginnings lie at odd angles to each other, wherever they meet; of one body, only where a
// piece gets as far as the place where the surface of another one begins.
static bool BeginAtOddAngles(const RoundPieces& pieces, bool isCombined) {
  const auto isOdd = [&](const RoundPiece& piece) {
    const gp_Dir& first = pieces.front().Beginning();
    return !piece.Beginning().IsParallel(first, SmoothAngle) && !piece.Beginning().IsNormal(first, SmoothAngle);
  };
  const auto getsToOthers = [&](const RoundPiece& piece) {
    return std::ranges::any_of(pieces, [&](const RoundPiece& other) {
      return !other.BeginsWith(piece) && piece.GetsTo(piece.PlaceOf(other.Beginning()), BESIDE);
    });
  };
  return std::ranges::any_of(pieces, isOdd) && (isCombined || std::ranges::any_of(pieces, getsToOthers));
}

// So it does where their surfaces run around the axis, or along it, against each other, as those of mirrored bodies,
// unless both begin on one line through the axis.
static bool RunAgainstEachOther(const RoundPieces& pieces) {
  return std::ranges::any_of(pieces, [&](const RoundPiece& piece) {
    const gp_Ax3 &one = pieces.front().frame, &other = piece.frame;
    return (one.Direct() != other.Direct() || one.Direction().Dot(other.Direction()) < 0) &&
           !one.XDirection().IsParallel(other.XDirection(), SmoothAngle);
  });
}

// So it does where they go all the way around the axis, and their surfaces do not all begin at one place.
static bool GoAroundFromElsewhere(const RoundPieces& pieces) {
  std::vector<std::pair<double, double>> ranges;  // of angles in the frame of the first one
  bool beginElsewhere = false;
  for (const RoundPiece& piece : pieces) {
    const RoundPiece& first = pieces.front();
    beginElsewhere = beginElsewhere || !piece.BeginsWith(first);
    const bool runsAlike = piece.frame.Direction().Dot(first.frame.Direction()) > 0;
    const double from = first.PlaceOf(piece.Beginning()) + (runsAlike ? piece.first : -piece.last);
    const double start = from - piece.turn * std::floor(from / piece.turn);
    ranges.emplace_back(start, start + piece.last - piece.first);
  }
  if (!beginElsewhere) return false;
  std::ranges::sort(ranges);
  double reached = ranges.front().second;
  for (const auto& [from, to] : ranges)
    if (from < reached + BESIDE) reached = std::max(reached, to);
  return reached > ranges.front().first + pieces.front().turn - BESIDE;
}

// Whether they go on around the axis for more than a turn without closing to a ring, as the wall of a thread or a
// spring does: no single face holds that, and the kernel would follow it without end.
static bool WindOn(const FaceGraph& solid, const std::vector<int>& faces) {
  const auto angleOn = [&](int link, int face) {
    double from = 0, to = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(solid.Edge(link), solid.Face(face), from, to);
    return image.IsNull() ? 0 : image->Value((from + to) / 2).X();
  };
  std::map<int, double> turned{{faces.front(), 0}};  // by how much each face is moved to lie beside the first one
  std::vector<int> reached{faces.front()};
  double first = RealLast(), last = -RealLast();
  for (size_t i = 0; i < reached.size(); ++i) {
    const int face = reached[i];
    const BRepAdaptor_Surface range(solid.Face(face));
    first = std::min(first, turned[face] + range.FirstUParameter());
    last = std::max(last, turned[face] + range.LastUParameter());
    for (const auto [link, next] : solid.Around(face)) {
      if (next == face || std::ranges::count(faces, next) == 0) continue;
      const double there = turned[face] + angleOn(link, face) - angleOn(link, next);
      const auto [known, isNew] = turned.try_emplace(next, there);
      if (isNew) reached.push_back(next);
      if (std::abs(known->second - there) > 1) return false;  // a ring
    }
  }
  return last - first > Turn + 1e-3;
}

// Whether pieces of a torus get to the point where it touches itself: the kernel expects poles of spheres and cones
// only.
static bool HavePoleOfTorus(const FaceGraph& solid, const std::vector<int>& faces) {
  return std::ranges::any_of(faces, [&](int face) {
    return BRepAdaptor_Surface(solid.Face(face), false).GetType() == GeomAbs_Torus && HasPole(solid.Face(face));
  });
}

static Geom_Surface* SurfaceOf(const TopoDS_Face& face) {
  TopLoc_Location place;
  return BRep_Tool::Surface(face, place).get();
}

// Whether a piece of a ball has a pole that is to stay, but the first piece has none, on whose surface the kernel draws
// them all: the pole has no image there, and the kernel looks for the border behind it without end.
static bool HavePoleWithoutImage(const FaceGraph& solid, const std::vector<int>& faces,
                                 const TopTools_MapOfShape& kept) {
  const TopoDS_Face& first = solid.Face(faces.front());
  const auto isHeldPole = [&](const TopoDS_Edge& edge) { return BRep_Tool::Degenerated(edge) && kept.Contains(edge); };
  return BRepAdaptor_Surface(first, false).GetType() == GeomAbs_Sphere && !HasPole(first) &&
         std::ranges::any_of(faces, [&](int face) {
           return SurfaceOf(solid.Face(face)) != SurfaceOf(first) &&
                  std::ranges::any_of(EachEdge(solid.Face(face)), isHeldPole);
         });
}

// Whether they lie beside one that gets merged into others, on whose surface they lie, too: the kernel takes away how
// the border between them runs there, and falls over what needs it.
static bool LieBesideMerged(const FaceGraph& solid, const std::vector<int>& faces,
                            const std::map<int, Geom_Surface*>& merged) {
  return std::ranges::any_of(faces, [&](int face) {
    return std::ranges::any_of(solid.NeighboursOf(face), [&](int beside) {
      const auto other = merged.find(beside);
      return other != merged.end() && other->second == SurfaceOf(solid.Face(face));
    });
  });
}

// Neighbours on one round surface without an edge to keep between them, by their numbers.
static std::vector<std::vector<int>> RoundPiecesToMerge(const FaceGraph& solid, const TopTools_MapOfShape& kept) {
  const auto isRound = [&](int face) {
    const BRepAdaptor_Surface surface(solid.Face(face), false);
    return surface.IsUPeriodic() || surface.IsVPeriodic();
  };
  TopTools_MapOfShape borders;
  for (const FaceGraph::Link& link : solid.Links())
    if (link.second < 0 || kept.Contains(link.edge) || !isRound(link.first) || !isRound(link.second) ||
        !OnSameSurface(solid.Face(link.first), solid.Face(link.second)))
      borders.Add(link.edge);
  std::vector<std::vector<int>> groups = PiecesOf(solid, borders);
  std::erase_if(groups, [](const std::vector<int>& group) { return group.size() < 2; });
  return groups;
}

bool KeepWhatMakesNoFace(const TopoDS_Shape& shape, TopTools_MapOfShape& kept, bool isCombined) {
  bool found = false;
  std::vector<TopoDS_Shape> lumps = Lumps(shape);
  const bool areLoose = !lumps.empty() && lumps.front().ShapeType() == TopAbs_FACE;
  if (areLoose) lumps = {shape};  // they merge, too, also where others stand on them
  for (const TopoDS_Shape& solid : lumps) {
    const FaceGraph graph(solid);
    std::map<int, Geom_Surface*> merged;  // into faces on another surface
    for (const std::vector<int>& group : RoundPiecesToMerge(graph, kept)) {
      const bool makesNoFace = !areLoose && MakeNoFace(graph, group);
      const double allowed = GapAllowed(graph, group);
      const RoundPieces pieces = PiecesAround(graph, group);
      if (!makesNoFace && !MeetAtBeginning(pieces) && !LeanToEachOther(pieces) && !RunAgainstEachOther(pieces) &&
          !HavePoleOfTorus(graph, group) && !HavePoleWithoutImage(graph, group, kept) &&
          !LieBesideMerged(graph, group, merged) && !GoAroundFromElsewhere(pieces) &&
          !BeginAtOddAngles(pieces, isCombined) && !WindOn(graph, group) &&
          std::ranges::none_of(group, [&](int face) { return HasGaps(graph.Face(face), allowed); })) {
        Geom_Surface* const first = SurfaceOf(graph.Face(group.front()));
        for (int face : group)
          if (SurfaceOf(graph.Face(face)) != first) merged[face] = first;
        continue;
      }
      found |= makesNoFace;
      for (int face : group)
        for (int link : graph.LinksOf(face)) kept.Add(graph.Edge(link));
    }
  }
  return found;
}

KernelResult OnCommonSurfaces(const TopoDS_Shape& shape, const TopTools_MapOfShape& kept, bool mayClose) {
  BRepTools_ReShape exchanged;
  for (const TopoDS_Shape& solid : Lumps(shape)) {
    const FaceGraph graph(solid);
    for (const std::vector<int>& pieces : RoundPiecesToMerge(graph, kept)) {
      // Files may store a piece of a round as a free form.
      const auto isStored = [&](int piece) { return !TurnedSurfaceOf(graph.Face(piece)).IsNull(); };
      if (!std::ranges::all_of(pieces, isStored)) continue;
      const bool areTogether = ShareOneSurface(graph, pieces) || (mayClose && BeginTogether(graph, pieces));
      if (areTogether && LieWithinATurn(graph, pieces)) continue;
      const auto first = TurnedSurfaceOf(graph.Face(pieces.front()));
      // Around the pipe of a ring, the other direction would lead to the end of the surface.
      const auto isTurnedOver = [&](int piece) {
        return TurnedSurfaceOf(graph.Face(piece))->Axis().Direction().Dot(first->Axis().Direction()) < 0;
      };
      if (first->IsVPeriodic() && std::ranges::any_of(pieces, isTurnedOver)) continue;
      const std::optional<double> beginning = AngleBeside(graph, pieces, first, mayClose);
      if (!beginning) continue;
      const auto common = Handle(Geom_ElementarySurface)::DownCast(first->Copy());
      common->Rotate(first->Axis(), first->Position().Direct() ? *beginning : -*beginning);
      const auto ownOne = [&] { return Handle(Geom_ElementarySurface)::DownCast(common->Copy()); };
      for (int piece : pieces)  // an edge where a ring closes has an image on either end of the surface
        exchanged.Replace(graph.Face(piece), DrawnOn(mayClose ? ownOne() : common, graph.Face(piece)));
    }
  }
  return StepOf(shape, exchanged);
}

}  // namespace kernel
