#include "MergeableFaces.h"

#include <BRepTools_WireExplorer.hxx>
#include <Geom_ElementarySurface.hxx>
#include <TopoDS_Compound.hxx>

#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "KernelBasics.h"
#include "SelfIntersectionKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// Whether some faces of one surface lie over each other, or more than two faces of their solid meet at one of their
// edges.
static bool MakeNoFace(const FaceGraph& solid, const std::vector<int>& faces) {
  BRep_Builder builder;
  TopoDS_Compound all;
  builder.MakeCompound(all);
  for (int face : faces) {
    builder.Add(all, solid.Face(face));
    const std::vector<int>& links = solid.LinksOf(face);
    if (std::ranges::any_of(links, [&](int link) { return solid.Links()[link].crowded; })) return true;
  }
  return IntersectsItself(all);
}

// How far borders may miss each other in the parameters of a round surface: the kernel goes by the shortest one around
// the faces that it joins. Where they miss each other by more, it looks for the next border without end.
static double GapAllowed(const FaceGraph& solid, const std::vector<int>& faces) {
  double shortest = RealLast();
  for (int face : faces)
    for (int link : solid.LinksOf(face)) {
      if (std::ranges::count(faces, solid.Across(link, face)) > 0) continue;  // it goes
      gp_Pnt2d start, end;
      BRep_Tool::UVPoints(solid.Links()[link].edge, solid.Face(face), start, end);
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
  double PlaceOf(const gp_Dir& beginning) const {
    return std::atan2(beginning.Dot(frame.YDirection()), beginning.Dot(frame.XDirection()));
  }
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

// Whether pieces of a torus get to the point where it touches itself: the kernel expects poles of spheres and cones
// only.
static bool HavePoleOfTorus(const FaceGraph& solid, const std::vector<int>& faces) {
  return std::ranges::any_of(faces, [&](int face) {
    if (BRepAdaptor_Surface(solid.Face(face), false).GetType() != GeomAbs_Torus) return false;
    TopExp_Explorer edge(solid.Face(face), TopAbs_EDGE);
    while (edge.More() && !BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) edge.Next();
    return edge.More();
  });
}

static Geom_Surface* SurfaceOf(const TopoDS_Face& face) {
  TopLoc_Location place;
  return BRep_Tool::Surface(face, place).get();
}

// Whether they lie beside one that gets merged into others, on whose surface they lie, too: the kernel takes away how
// the border between them runs there, and falls over what needs it.
static bool LieBesideMerged(const FaceGraph& solid, const std::vector<int>& faces,
                            const std::map<int, Geom_Surface*>& merged) {
  return std::ranges::any_of(faces, [&](int face) {
    return std::ranges::any_of(solid.LinksOf(face), [&](int link) {
      const auto other = merged.find(solid.Across(link, face));
      return other != merged.end() && other->second == SurfaceOf(solid.Face(face));
    });
  });
}

std::vector<std::vector<int>> RoundPiecesToMerge(const FaceGraph& solid, const TopTools_MapOfShape& kept) {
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
  for (const TopoDS_Shape& solid : Lumps(shape)) {
    const FaceGraph graph(solid);
    std::map<int, Geom_Surface*> merged;  // into faces on another surface
    for (const std::vector<int>& group : RoundPiecesToMerge(graph, kept)) {
      const bool makesNoFace = MakeNoFace(graph, group);
      const double allowed = GapAllowed(graph, group);
      const RoundPieces pieces = PiecesAround(graph, group);
      if (!makesNoFace && !MeetAtBeginning(pieces) && !LeanToEachOther(pieces) && !RunAgainstEachOther(pieces) &&
          !HavePoleOfTorus(graph, group) && !LieBesideMerged(graph, group, merged) && !GoAroundFromElsewhere(pieces) &&
          !BeginAtOddAngles(pieces, isCombined) &&
          std::ranges::none_of(group, [&](int face) { return HasGaps(graph.Face(face), allowed); })) {
        Geom_Surface* const first = SurfaceOf(graph.Face(group.front()));
        for (int face : group)
          if (SurfaceOf(graph.Face(face)) != first) merged[face] = first;
        continue;
      }
      found |= makesNoFace;
      for (int face : group)
        for (int link : graph.LinksOf(face)) kept.Add(graph.Links()[link].edge);
    }
  }
  return found;
}

}  // namespace kernel
