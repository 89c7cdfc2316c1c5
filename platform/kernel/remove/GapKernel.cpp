#include "GapKernel.h"

#include <GeomLib.hxx>
#include <Geom_BoundedCurve.hxx>
#include <Geom_BoundedSurface.hxx>
#include <Geom_SweptSurface.hxx>
#include <Standard_ErrorHandler.hxx>

#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "GapSearch.h"
#include "GuardedKernel.h"
#include "RemovalCheck.h"
#include "ShapeBasics.h"
#include "SurfaceReachKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

bool IsPlausible(const GapRim& rim, const ClosedGap& closed) {
  std::vector<TopoDS_Face> removed;
  for (int face : rim.Removed()) removed.push_back(rim.Face(face));
  FacesOfTwo exchanged{removed, {}};
  for (const auto& [index, face] : closed.faces) {
    exchanged.gone.push_back(rim.Face(index));
    if (!face.IsNull()) exchanged.come.push_back(face);
  }
  return FillsGap(removed, exchanged);
}

// The two faces that each removed round ran smoothly into, and that met in a sharp edge before there was one.
std::vector<std::pair<int, int>> SidesOfRounds(const GapRim& rim) {
  std::vector<std::pair<int, int>> sides;
  for (const int round : rim.Removed()) {
    std::set<int> smooth;
    for (const TopoDS_Edge& edge : EachEdge(rim.Face(round))) {
      const int other = rim.Across(edge, round);
      if (other >= 0 && !rim.Removed().contains(other) && !BRep_Tool::Degenerated(edge) &&
          KindOfEdge(edge, rim.Face(round), rim.Face(other)) == EdgeKind::Smooth)
        smooth.insert(other);
    }
    if (smooth.size() == 2 && !rim.SameSurfaces(*smooth.begin(), *smooth.rbegin()))
      sides.emplace_back(*smooth.begin(), *smooth.rbegin());
  }
  return sides;
}

// Whether they meet again. Else another face would take the place of their edge, as the side of a post that leans
// against the round.
bool SidesMeet(const std::vector<std::pair<int, int>>& sides, const GapPlan& plan) {
  const auto now = [&](int face) {
    for (const auto& [kept, other] : plan.merged)
      if (other == face) face = kept;
    return face;
  };
  return std::ranges::all_of(sides, [&](const auto& pair) {
    const auto both = std::minmax({now(pair.first), now(pair.second)});
    return both.first == both.second || std::ranges::any_of(plan.bows, [&](const GapPlan::Bow& bow) {
             return std::minmax({now(bow.faces[0]), now(bow.faces[1])}) == both;
           });
  });
}

// Whether a face would vanish that only a corner of the gap touches, as the floor of a bore that ends there: nothing
// else that bounds the bore would stay, and the neighbours would fill it.
bool TakesWhatItTouches(const GapRim& rim, const ClosedGap& closed) {
  return closed.losesFace && std::ranges::any_of(closed.faces, [&](const auto& each) {
           const auto& [face, by] = each;
           return by.IsNull() && std::ranges::none_of(EachEdge(rim.Face(face)), [&](const TopoDS_Edge& edge) {
                    return rim.Removed().contains(rim.Across(edge, face));
                  });
         });
}

// Rather a plan that brings sharp edges back, leaves all faces looking where they did, and at least leaves them.
// What shall return needs the neighbours that it had.
std::optional<ClosedGap> Close(const GapRim& rim, bool forNow, bool* twists, bool cornersAlone = false) {
  const std::vector<std::pair<int, int>> sides = SidesOfRounds(rim);
  std::optional<ClosedGap> closed, turning, losing, parting;
  bool any = false;
  const auto accept = [&](const GapPlan& plan) {
    closed = MakeGapFaces(rim, plan, any);
    if (closed &&
        ((forNow && !closed->beside.empty()) || TakesWhatItTouches(rim, *closed) || !IsPlausible(rim, *closed)))
      closed.reset();
    const bool isSharp = closed && SidesMeet(sides, plan);
    if (!closed || (isSharp && !closed->turnsFace && !closed->losesFace)) return closed.has_value();
    std::optional<ClosedGap>& second = !isSharp ? parting : closed->losesFace ? losing : turning;
    if (!second) second = closed;
    closed.reset();
    return false;
  };
  GapSearch(rim).Run(accept, cornersAlone);
  if (!closed) closed = turning ? turning : losing ? losing : parting;
  if (twists) *twists = any && !closed;
  return closed;
}

using Surface = Handle(Geom_Surface);

// Null where the surface is no free form, and none that a free outline leaves on its way or around an axis.
Surface FreeSurfaceOf(const TopoDS_Face& face) {
  const Surface surface = WholeSurfaceOf(face);
  const auto swept = Handle(Geom_SweptSurface)::DownCast(surface);
  const bool isFree = swept.IsNull() ? surface->IsKind(STANDARD_TYPE(Geom_BoundedSurface))
                                     : Untrimmed(swept->BasisCurve())->IsKind(STANDARD_TYPE(Geom_BoundedCurve));
  return isFree ? surface : Surface();
}

// A ring of rounds, or rounds all around a free-form side, as along an arm and at both of its feet. Elsewhere rounds do
// not return beside free forms that have become longer.
bool WouldReturn(const GapRim& rim) {
  constexpr size_t Few = 10;
  return rim.Loops().size() <= Few &&
         (rim.Cycles().size() == 2 || std::ranges::any_of(rim.Cycles(), [&](const GapRim::Cycle& cycle) {
            return cycle.size() == 1 && cycle.front().leave == GapRim::NONE &&
                   !FreeSurfaceOf(rim.Face(cycle.front().face)).IsNull();
          }));
}

}  // namespace

std::optional<ClosedGap> CloseGap(const FaceNet& net, const std::vector<int>& removed, bool forNow, bool* twists) {
  try {
    OCC_CATCH_SIGNALS
    const GapRim rim(net, removed);
    if (const auto closed = Close(rim, forNow, twists)) return closed;
    if (forNow && !WouldReturn(rim)) return {};
    FaceNet longer = net;
    const Handle(BRepTools_History) history = new BRepTools_History;
    if (!LengthenSurfaces(longer, rim, *history)) return {};
    // Among many free forms the search takes seconds: it stops at the first corner that stays open.
    std::optional<ClosedGap> closed = Close(GapRim(longer, removed), forNow, twists, true);
    if (!closed) return {};
    history->Merge(closed->history);
    closed->history = history;
    return closed;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return {};
  }
}

namespace {

struct Side {  // where a surface ends
  bool inU, after;
};
constexpr Side Sides[] = {{true, false}, {true, true}, {false, false}, {false, true}};

gp_Pnt EndOf(const Surface& surface, const Side& side, const gp_Pnt2d& from) {
  double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
  surface->Bounds(u1, u2, v1, v2);
  return side.inU ? surface->Value(side.after ? u2 : u1, from.Y()) : surface->Value(from.X(), side.after ? v2 : v1);
}

// From one end to the other, through the middle.
double ExtentOf(const Surface& surface, bool inU) {
  double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
  surface->Bounds(u1, u2, v1, v2);
  const gp_Pnt2d middle((u1 + u2) / 2, (v1 + v2) / 2);
  const gp_Pnt there = surface->Value(middle.X(), middle.Y());
  return there.Distance(EndOf(surface, {inU, false}, middle)) + there.Distance(EndOf(surface, {inU, true}, middle));
}

// Whether the surface ends within reach of where its face runs along the gap.
bool EndsBeside(const GapRim& rim, int face, const Surface& surface, const Side& side, double reach) {
  if (side.inU ? surface->IsUClosed() : surface->IsVClosed()) return false;
  return std::ranges::any_of(rim.Halves(), [&](const GapRim::Half& half) {
    if (!half.gone || rim.Loops()[half.loop].face != face) return false;
    const auto [image, first, last] = ImageOn(rim.Face(face), half.edge);
    return !image.IsNull() && std::ranges::any_of(std::array{0., 0.5, 1.}, [&](double share) {
      const gp_Pnt2d at = image->Value(first + share * (last - first));
      return surface->Value(at.X(), at.Y()).Distance(EndOf(surface, side, at)) < reach;
    });
  });
}

// The same face on a longer surface, which has the old parameters where the old one was.
TopoDS_Face OnSurface(const TopoDS_Face& face, const Surface& longer) {
  const BRep_Builder builder;
  TopoDS_Face moved;
  builder.MakeFace(moved, longer, BRep_Tool::Tolerance(face));
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    double first = 0, last = 0;
    builder.UpdateEdge(edge, BRep_Tool::CurveOnSurface(edge, face, first, last), longer, {},
                       BRep_Tool::Tolerance(edge));
    builder.Range(edge, longer, {}, first, last);  // at a pole nothing else tells it
  }
  for (const TopoDS_Shape& wire : EachPart(face.Oriented(TopAbs_FORWARD))) builder.Add(moved, wire);
  return TopoDS::Face(moved.Oriented(face.Orientation()));
}

}  // namespace

// Goes on as it ends.
static Surface Longer(const Surface& surface, double by, const Side& side) {
  if (auto longer = Handle(Geom_BoundedSurface)::DownCast(surface->Copy()); !longer.IsNull()) {
    GeomLib::ExtendSurfByLength(longer, by, 2, side.inU, side.after);
    return longer;
  }
  SurfacePiece piece{surface, 0, 0, 0, 0};
  surface->Bounds(piece.left, piece.right, piece.below, piece.above);
  double& end = side.inU ? (side.after ? piece.right : piece.left) : (side.after ? piece.above : piece.below);
  gp_Pnt point;
  gp_Vec alongU, alongV;
  surface->D1(side.inU ? end : piece.left, side.inU ? 0 : end, point, alongU, alongV);  // a straight way is endless
  end += (side.after ? by : -by) / (side.inU ? alongU : alongV).Magnitude();
  return SurfaceThatReaches(piece);
}

// An edit comes back to the same gap. Crossings of these surfaces are known then.
static Surface LongerOnce(const Surface& surface, double by, const Side& side) {
  constexpr size_t Most = 500;
  const WorkTask task = WorkTask("Longer") << Handle(Standard_Transient)(surface) << by << side.inU << side.after;
  if (const auto known = std::static_pointer_cast<Surface>(task.Kept())) return *known;
  const auto longer = std::make_shared<Surface>(Longer(surface, by, side));
  task.Keep(longer, Most);
  return *longer;
}

bool LengthenSurfaces(FaceNet& net, const GapRim& rim, BRepTools_History& history) {
  constexpr double Most = 3;  // of its extent: a surface that gets much longer curls up, and is searched for ever
  const double reach = std::max(2 * rim.Width(), rim.Breadth());
  std::map<Surface, std::set<int>> beside;  // pieces of one surface stay on one
  for (const GapRim::Loop& loop : rim.Loops())
    if (const Surface surface = FreeSurfaceOf(rim.Face(loop.face)); !surface.IsNull())
      beside[surface].insert(loop.face);
  bool any = false;
  for (const auto& [surface, faces] : beside) {
    Surface longer = surface;
    for (const Side& side : Sides) {
      if (std::ranges::none_of(faces, [&](int face) { return EndsBeside(rim, face, surface, side, reach); })) continue;
      const double by = std::min(reach, Most * ExtentOf(surface, side.inU));
      longer = LongerOnce(longer, by, side);
    }
    if (longer == surface) continue;
    any = true;
    for (const int face : faces) {
      const TopoDS_Face moved = OnSurface(rim.Face(face), longer);
      history.AddModified(rim.Face(face), moved);
      net.Exchange(face, moved);
    }
  }
  return any;
}

}  // namespace kernel
