#include "OffsetSkinKernel.h"

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepOffset_MakeOffset.hxx>
#include <TopTools_MapOfOrientedShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Solid.hxx>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrashGuard.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ParallelRoomKernel.h"
#include "ParallelSkinKernel.h"
#include "Patience.h"
#include "RimsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SkinAsSolidKernel.h"
#include "SolidLocator.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// There the kernel's builder follows a null pointer every third time, and hardly ever comes to an end. A bore and its
// countersink, turned about one axis, meet in a circle and are no trouble.
bool HasCrossingBores(const TopoDS_Shape& skin) {
  const FaceGraph graph(skin);
  return std::ranges::any_of(graph.Links(), [&](const FaceGraph::Link& link) {
    if (link.second < 0) return false;
    const SurfaceForm one = FormOf(graph.Face(link.first)), other = FormOf(graph.Face(link.second));
    const auto isTurned = [](SurfaceKind kind) {
      return kind == SurfaceKind::Cylinder || kind == SurfaceKind::Cone || kind == SurfaceKind::Torus;
    };
    if (one.kind == SurfaceKind::Plane || other.kind == SurfaceKind::Plane) return false;
    if (isTurned(one.kind) && isTurned(other.kind) && AreOneAxis(one.frame.Axis(), other.frame.Axis())) return false;
    return KindOfEdge(link.edge, graph.Face(link.first), graph.Face(link.second)) != EdgeKind::Smooth;
  });
}

// A skin at a distance along the normals, or the solid between the two. Faces that meet at an edge do so there too.
KernelResult Offset(const TopoDS_Shape& skin, double distance, bool thick) {
  if (!AreCopiesOfProcessAllowed() && HasCrossingBores(skin))
    throw KernelFailure("the skin cannot be offset that far", {skin});
  constexpr double FINE = 0.01;  // of the distance: with less, skins close to each other count as one
  BRepOffset_MakeOffset offset;
  offset.Initialize(skin, distance, std::min(OffsetTolerance, FINE * std::abs(distance)), BRepOffset_Skin,
                    Standard_False, Standard_False, GeomAbs_Intersection, thick);
  const Handle(Patience) patience = new Patience(OffsetPatience, skin);
  if (!SurvivesCrash([&] { offset.MakeOffsetShape(patience->Start()); }) || !offset.IsDone() ||
      offset.Shape().IsNull() || (thick && OnlySolidOf(offset.Shape()).IsNull()))
    throw KernelFailure("the skin cannot be offset that far", {skin});
  return StepOf({skin}, offset.Shape(),
                {[&](const TopoDS_Shape& cell) { return offset.Modified(cell); },
                 [&](const TopoDS_Shape& cell) { return offset.Generated(cell); }});
}

bool EndsBeside(const TopoDS_Shape& faces, const TopoDS_Shape& others, double gap) {
  return std::ranges::any_of(EachEdge(faces), [&](const TopoDS_Edge& edge) {
    return NearestPoints(BRepBuilderAPI_MakeVertex(PointAt(edge, 0.5)), others).distance < gap;
  });
}

// Whether faces that meet at an edge have parted.
bool HasGaps(const KernelResult& offset, const TopoDS_Shape& skin, double distance) {
  const FaceGraph graph(skin);
  if (PiecesOf(FaceGraph(offset.shape)).size() == PiecesOf(graph).size()) return false;
  const auto placeOf = [&](int face) { return CompoundOf(ImagesOf(std::vector{graph.Face(face)}, *offset.history)); };
  const double gap = 0.01 * distance;  // where it draws free forms, the kernel is off by less
  return std::ranges::any_of(graph.Links(), [&](const FaceGraph::Link& link) {
    if (link.second < 0) return false;
    const TopoDS_Shape one = placeOf(link.first), other = placeOf(link.second);
    return !EndsBeside(one, other, gap) && !EndsBeside(other, one, gap);
  });
}

bool HasLostAHole(const KernelResult& offset, const TopoDS_Shape& skin) {
  return std::ranges::any_of(EachFace(skin), [&](const TopoDS_Face& face) {
    const std::vector<TopoDS_Face> now = ImagesOf(std::vector{face}, *offset.history);
    return now.size() == 1 && now[0].NbChildren() < face.NbChildren();
  });
}

// How much farther than the distance a skin can lie off another, in its sharpest corner.
double MostReach(const TopoDS_Shape& skin) {
  const FaceGraph graph(skin);
  double bend = 0;
  for (int link = 0; link < int(graph.Links().size()); link++)
    if (graph.Links()[link].second >= 0) bend = std::max(bend, std::abs(BendAt(graph, link)));
  return 1 / std::max(0.05, std::cos(bend / 2));
}

// Faces that it cannot bring together the kernel leaves apart, endless, without their holes, nearer or farther off, or
// turns them inside out.
bool LiesBeside(const KernelResult& offset, const TopoDS_Shape& skin, double distance) {
  constexpr double SAME = 1e-3;  // of the distance
  Bnd_Box region = BoxOf(skin);
  region.Enlarge(10 * distance);
  const Bnd_Box box = BoxOf(offset.shape);
  if (region.IsOut(box.CornerMin()) || region.IsOut(box.CornerMax()) || !NewFacesAreSound(skin, offset.shape))
    return false;
  const DepthGauge gauge(FacesIn(skin));
  const double most = distance * MostReach(skin);
  const auto isWhole = [&](const TopoDS_Face& face) {
    if (MeasureArea(face).amount <= 0 || !IsSound(face, [](auto&) { return false; })) return false;
    const double found = gauge.At(InnerPoint(face), 2 * most);
    return found > (1 - SAME) * distance - LengthTolerance && found < (1 + SAME) * most + LengthTolerance;
  };
  return std::ranges::all_of(EachFace(offset.shape), isWhole) && !HasLostAHole(offset, skin) &&
         !HasGaps(offset, skin, distance);
}

// The kernel offsets one piece that hangs together.
KernelResult OffsetPieces(const TopoDS_Shape& skin, double distance) {
  const auto checked = [&](const TopoDS_Shape& piece, const auto& make) {
    return Guarded("the skin cannot be offset that far", {skin}, [&] {
      KernelResult one = make();
      one.Then(ToNormalForm(one.shape));
      if (!LiesBeside(one, piece, std::abs(distance)))
        throw KernelFailure("the skin cannot be offset that far", {skin});
      return one;
    });
  };
  const auto offset = [&](const TopoDS_Shape& piece) {
    try {
      return checked(piece, [&] { return Offset(piece, distance, false); });
    } catch (const KernelFailure&) {
      return checked(piece, [&] { return SkinBetweenParallels(piece, distance); });
    }
  };
  const FaceGraph graph(skin);
  const std::vector<std::vector<int>> pieces = PiecesOf(graph);
  if (pieces.size() < 2) return offset(skin);
  KernelResult all;
  std::vector<TopoDS_Shape> shapes;
  for (const std::vector<int>& piece : pieces) {
    const KernelResult one = offset(ShellOf(FacesOf(graph, piece)));
    all.history->Merge(one.history);
    shapes.push_back(one.shape);
  }
  all.shape = CompoundOf(shapes);
  return all;
}

// A face that is moved past what it bends around, as a round past its axis, would come out on the other side, turned
// inside out.
bool FoldsOver(const TopoDS_Face& face, double distance) {
  const auto isNarrow = [&](const gp_Pnt2d& at) {
    const SurfacePoint place = EvaluateFace(face, at);
    return std::ranges::any_of(place.curvature, [&](double bend) {
      return bend * distance > 0 && std::abs(distance) > 1 / std::abs(bend) - LengthTolerance;
    });
  };
  const SurfaceKind kind = FormOf(face).kind;
  if (kind == SurfaceKind::Plane) return false;
  if (isNarrow(InnerParameter(face))) return true;
  if (kind == SurfaceKind::Cylinder || kind == SurfaceKind::Sphere) return false;  // the same all over
  constexpr int Places = 6;                                                        // along each side
  return std::ranges::any_of(FaceRange(face).Spread(Places),
                             [&](const gp_Pnt2d& at) { return isNarrow(at) && LocateInFace(face, at) < 0; });
}

// Edges between faces that did not come of a face of the skin, where these continue each other.
std::vector<TopoDS_Shape> SeamsOfRims(const TopoDS_Shape& skin, const KernelResult& thick) {
  TopTools_MapOfShape skins;
  for (const TopoDS_Face& face : EachFace(skin)) {
    skins.Add(face);
    for (const TopoDS_Shape& image : thick.history->Modified(face)) skins.Add(image);
    for (const TopoDS_Shape& image : thick.history->Generated(face)) skins.Add(image);
  }
  std::vector<TopoDS_Shape> seams;
  const FaceGraph graph(thick.shape);
  for (const FaceGraph::Link& link : graph.Links()) {
    const TopoDS_Face &one = graph.Face(link.first), &other = graph.Face(link.second);
    if (!skins.Contains(one) && !skins.Contains(other) && OnSameSurface(one, other)) seams.push_back(link.edge);
  }
  return seams;
}

// A round face that cannot be offset that far.
TopoDS_Face NarrowFace(const TopoDS_Shape& skin, double distance) {
  for (const TopoDS_Face& face : EachFace(skin))
    if (FoldsOver(face, distance)) return face;
  return {};
}
constexpr char TooNarrow[] = "a round face is narrower than that";

// Where three faces meet at an edge a skin has no two sides, and the kernel looks for them for ever.
void RefuseForks(const TopoDS_Shape& skin) {
  const FaceGraph graph(skin);
  for (const FaceGraph::Link& link : graph.Links())
    if (link.crowded) throw KernelFailure("more than two faces of the skin meet at an edge", {link.edge});
}

// For a skin with a flat border: the walls of the solid that it encloses, which is open there. Beside rounds
// that have no room on the inside they meet sharply.
KernelResult ThickenAsWalls(const TopoDS_Shape& skin, double from, double to) {
  KernelResult steps = CloseFlatBorders(skin);
  const TopoDS_Shape solid = steps.shape;
  TopTools_MapOfShape walls;
  TopTools_MapOfOrientedShape asGiven;
  for (const TopoDS_Face& face : EachFace(skin)) asGiven.Add(face), walls.Add(ImageOf(face, *steps.history));
  std::vector<TopoDS_Face> openings;
  bool pointsInwards = false;
  for (const TopoDS_Face& face : EachFace(solid)) {
    pointsInwards |= asGiven.Contains(face.Reversed());
    if (!walls.Contains(face)) openings.push_back(face);
  }
  const auto upTo = [&](double distance) {  // outwards
    if (distance > 0) return GrownBetweenParallels(solid, openings, distance);
    if (distance < 0) return RoomBetweenParallels(solid, openings, -distance);
    return KernelResult{solid};
  };
  const KernelResult outer = upTo(pointsInwards ? -from : to), inner = upTo(pointsInwards ? -to : from);
  if (from != 0 && to != 0) steps.Then(outer);
  steps.Then(Boolean(BooleanKind::Difference, outer.shape, inner.shape));
  return steps;
}

}  // namespace

KernelResult OffsetSkin(const TopoDS_Shape& skin, double distance) {
  CheckGiven({skin});
  if (std::abs(distance) < LengthTolerance) throw KernelFailure("the distance is zero", {skin});
  RefuseForks(skin);
  if (const TopoDS_Face narrow = NarrowFace(skin, distance); !narrow.IsNull()) throw KernelFailure(TooNarrow, {narrow});
  return Guarded("the skin cannot be offset that far", {skin}, [&] { return OffsetPieces(skin, distance); });
}

KernelResult Thicken(const TopoDS_Shape& skin, double from, double to) {
  CheckGiven({skin});
  if (std::abs(to - from) < LengthTolerance) throw KernelFailure("the thickness is zero", {skin});
  RefuseForks(skin);
  return Guarded("the skin cannot be thickened", {skin}, [&] {
    KernelResult steps{skin};
    if (from != 0) steps.Then(Offset(skin, from, false));
    steps.Then(Offset(steps.shape, to - from, true));
    TopoDS_Solid solid = TopoDS::Solid(OnlySolidOf(steps.shape));
    BRepLib::OrientClosedSolid(solid);
    steps.shape = solid;
    steps.Then(ToNormalForm(solid));
    // The skin's halves have given the rims between the two skins halves, too.
    if (const std::vector<TopoDS_Shape> seams = SeamsOfRims(skin, steps); !seams.empty())
      steps.Then(Simplify(steps.shape, SameSurfaceGap, seams));
    return steps;
  });
}

// Its sides are parallels of the skin, and its rims stand on the borders, however these run.
static KernelResult ThickenWithRims(const TopoDS_Shape& skin, double from, double to) {
  const auto upTo = [&](double distance) { return SolidUpTo(skin, OffsetSkin(skin, distance), std::abs(distance)); };
  if (from == 0 || to == 0) {
    KernelResult wall = upTo(from + to);
    if (const std::vector<TopoDS_Shape> seams = SeamsOfRims(skin, wall); !seams.empty())
      wall.Then(Simplify(wall.shape, SameSurfaceGap, seams));
    return wall;
  }
  constexpr double SAME = 1e-4;        // of the volume
  const bool isAside = from * to > 0;  // then the nearer part comes off
  if (isAside && std::abs(from) < std::abs(to)) std::swap(from, to);
  const KernelResult one = upTo(from), other = upTo(to);
  KernelResult steps;
  steps.history->Merge(one.history);
  steps.history->Merge(other.history);
  steps.Then(Boolean(isAside ? BooleanKind::Difference : BooleanKind::Union, one.shape, other.shape));
  const double wanted = MeasureVolume(one.shape).amount + MeasureVolume(other.shape).amount * (isAside ? -1 : 1);
  if (std::abs(MeasureVolume(steps.shape).amount - wanted) > SAME * wanted)
    throw KernelFailure("the skin cannot be thickened", {skin});
  return steps;
}

static bool HasSharpEdges(const TopoDS_Shape& skin) {
  const FaceGraph graph(skin);
  for (int link = 0; link < int(graph.Links().size()); link++)
    if (graph.Links()[link].second >= 0 && KindOfEdge(graph, link) != EdgeKind::Smooth) return true;
  return false;
}

// Whether a wall has material beside the middle of each face of its skin. Of a closed skin the kernel may lose the
// parallel and fill the rest.
static bool IsBesideAll(const TopoDS_Shape& skin, const TopoDS_Shape& wall, double from, double to) {
  SolidLocator locator(wall);
  return std::ranges::all_of(EachFace(skin), [&](const TopoDS_Face& face) {
    const gp_Pnt2d middle = InnerParameter(face);
    const gp_Vec outwards(OutwardNormal(face, middle));
    return locator.Locate(PointAt(face, middle).Translated(outwards * (from + to) / 2), std::abs(to - from) / 10) <= 0;
  });
}

// The kernel's own way is the quickest for smooth skins. Where sharp edges reach the border askew it fails.
KernelResult ThickenPastRounds(const TopoDS_Shape& skin, double from, double to) {
  CheckGiven({skin});
  if (std::abs(to - from) < LengthTolerance) throw KernelFailure("the thickness is zero", {skin});
  RefuseForks(skin);
  TopoDS_Face narrow = NarrowFace(skin, from);
  if (narrow.IsNull()) narrow = NarrowFace(skin, to);
  KernelFailure reason(TooNarrow, {narrow});
  std::vector<KernelResult (*)(const TopoDS_Shape&, double, double)> ways{Thicken, ThickenWithRims};
  if (!narrow.IsNull())
    ways.clear();
  else if (HasSharpEdges(skin))
    std::swap(ways[0], ways[1]);
  ways.push_back(ThickenAsWalls);
  for (const auto way : ways) try {
      return Guarded("the skin cannot be thickened", {skin}, [&] {
        const KernelResult wall = way(skin, from, to);
        if (!ChangeIsSound(skin, wall.shape) || !BRepCheck_Analyzer(wall.shape).IsValid() ||
            !IsBesideAll(skin, wall.shape, from, to))
          throw KernelFailure("the skin cannot be thickened", {skin});
        return wall;
      });
    } catch (const KernelFailure& failure) {
      if (way != ThickenAsWalls) reason = failure;
    }
  throw reason;
}

}  // namespace kernel
