#include "MergeableFaces.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_ElementarySurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "CrossingKernel.h"
#include "FaceGraph.h"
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
    if (std::any_of(links.begin(), links.end(), [&](int link) { return solid.Links()[link].crowded; })) return true;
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

// Whether round faces are to be joined where the surface of one of them begins, while that of another one begins
// elsewhere: the kernel then looks for the next border without end.
static bool MeetAtBeginning(const FaceGraph& solid, const std::vector<int>& faces) {
  const auto beginningOf = [&](int face) {
    const auto surface = Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(solid.Face(face)));
    return surface.IsNull() ? gp::DX() : surface->Position().XDirection();
  };
  const auto holdsBeginning = [&](int face) {
    const BRepAdaptor_Surface surface(solid.Face(face));
    if (!surface.IsUPeriodic()) return false;
    constexpr double Inside = 1e-6;
    const double turns = std::floor((surface.LastUParameter() - Inside) / surface.UPeriod());
    return turns * surface.UPeriod() > surface.FirstUParameter() + Inside;
  };
  const gp_Dir first = beginningOf(faces.front());
  const auto beginsElsewhere = [&](int face) { return !beginningOf(face).IsEqual(first, SmoothAngle); };
  return std::ranges::any_of(faces, beginsElsewhere) && std::ranges::any_of(faces, holdsBeginning);
}

// So it does where their axes are not quite parallel, however little. Flat faces may lean by that much.
static bool LeanToEachOther(const FaceGraph& solid, const std::vector<int>& faces) {
  const auto surfaceOf = [&](int face) {
    return Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(solid.Face(face)));
  };
  const Handle(Geom_ElementarySurface) first = surfaceOf(faces.front());
  return !first.IsNull() && std::ranges::any_of(faces, [&](int face) {
    const Handle(Geom_ElementarySurface) own = surfaceOf(face);
    return !own.IsNull() && !own->Axis().Direction().IsParallel(first->Axis().Direction(), Precision::Angular());
  });
}

// Whether one of them gets as far as the place where the surface of another one begins.
static bool GetToOtherBeginnings(const FaceGraph& solid, const std::vector<int>& faces) {
  struct Piece {
    gp_Ax3 frame;
    double first, last, turn;
  };
  std::vector<Piece> pieces;
  for (int face : faces) {
    const auto surface = Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(solid.Face(face)));
    const BRepAdaptor_Surface range(solid.Face(face));
    if (surface.IsNull() || !range.IsUPeriodic()) return false;
    pieces.push_back({surface->Position(), range.FirstUParameter(), range.LastUParameter(), range.UPeriod()});
  }
  const auto getsTo = [](const Piece& piece, const gp_Dir& beginning) {
    constexpr double Beside = 1e-6;
    const double place = std::atan2(beginning.Dot(piece.frame.YDirection()), beginning.Dot(piece.frame.XDirection()));
    const double turns = std::ceil((piece.first - Beside - place) / piece.turn);
    return place + turns * piece.turn < piece.last + Beside;
  };
  return std::ranges::any_of(pieces, [&](const Piece& piece) {
    return std::ranges::any_of(pieces, [&](const Piece& other) {
      const gp_Dir beginning = other.frame.XDirection();
      return !beginning.IsEqual(piece.frame.XDirection(), SmoothAngle) && getsTo(piece, beginning);
    });
  });
}

// So it does with some whose beginnings lie at odd angles to each other, wherever they meet.
static bool BeginAtOddAngles(const FaceGraph& solid, const std::vector<int>& faces) {
  const auto frameOf = [&](int face) {
    const auto surface = Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(solid.Face(face)));
    return surface.IsNull() ? gp::DX() : surface->Position().XDirection();
  };
  const gp_Dir first = frameOf(faces.front());
  return std::ranges::any_of(faces, [&](int face) {
    const gp_Dir own = frameOf(face);
    return !own.IsParallel(first, SmoothAngle) && !own.IsNormal(first, SmoothAngle);
  });
}

// So it does where their surfaces run around the axis, or along it, against each other, as those of mirrored bodies,
// unless both begin on one line through the axis.
static bool RunAgainstEachOther(const FaceGraph& solid, const std::vector<int>& faces) {
  const auto surfaceOf = [&](int face) {
    return Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(solid.Face(face)));
  };
  const Handle(Geom_ElementarySurface) first = surfaceOf(faces.front());
  return !first.IsNull() && std::ranges::any_of(faces, [&](int face) {
    const Handle(Geom_ElementarySurface) surface = surfaceOf(face);
    if (surface.IsNull()) return false;
    const gp_Ax3 &one = first->Position(), &other = surface->Position();
    return (one.Direct() != other.Direct() || one.Direction().Dot(other.Direction()) < 0) &&
           !one.XDirection().IsParallel(other.XDirection(), SmoothAngle);
  });
}

// So it does where they go all the way around the axis, and their surfaces do not all begin at one place.
static bool GoAroundFromElsewhere(const FaceGraph& solid, const std::vector<int>& faces) {
  constexpr double Beside = 1e-6;
  std::vector<std::pair<double, double>> ranges;  // of angles in the frame of the first one
  std::optional<gp_Ax3> first;
  bool beginElsewhere = false;
  double turn = 0;
  for (int face : faces) {
    const auto surface = Handle(Geom_ElementarySurface)::DownCast(WholeSurfaceOf(solid.Face(face)));
    const BRepAdaptor_Surface range(solid.Face(face));
    if (surface.IsNull() || !range.IsUPeriodic()) return false;
    if (!first) first = surface->Position();
    turn = range.UPeriod();
    const gp_Dir beginning = surface->Position().XDirection();
    beginElsewhere = beginElsewhere || !beginning.IsEqual(first->XDirection(), SmoothAngle);
    const double place = std::atan2(beginning.Dot(first->YDirection()), beginning.Dot(first->XDirection()));
    const bool runsAlike = surface->Position().Direction().Dot(first->Direction()) > 0;
    const double from = place + (runsAlike ? range.FirstUParameter() : -range.LastUParameter());
    const double start = from - turn * std::floor(from / turn);
    ranges.emplace_back(start, start + range.LastUParameter() - range.FirstUParameter());
  }
  if (!beginElsewhere) return false;
  std::ranges::sort(ranges);
  double reached = ranges.front().second;
  for (const auto& [from, to] : ranges)
    if (from < reached + Beside) reached = std::max(reached, to);
  return reached > ranges.front().first + turn - Beside;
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
      if (!makesNoFace && !MeetAtBeginning(graph, group) && !LeanToEachOther(graph, group) &&
          !RunAgainstEachOther(graph, group) && !HavePoleOfTorus(graph, group) &&
          !LieBesideMerged(graph, group, merged) && !GoAroundFromElsewhere(graph, group) &&
          !((isCombined || GetToOtherBeginnings(graph, group)) && BeginAtOddAngles(graph, group)) &&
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
