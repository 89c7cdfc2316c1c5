#include "ShortSurfaces.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomLib.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <array>
#include <map>
#include <set>

#include "CrossingKernel.h"

inline namespace kernel {

namespace {

using Surface = Handle(Geom_BoundedSurface);

struct Side {  // where a surface ends
  bool inU, after;
};
constexpr Side Sides[] = {{true, false}, {true, true}, {false, false}, {false, true}};

// Null where the surface is no free form.
Surface FreeSurfaceOf(const TopoDS_Face& face) {
  const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
  const bool isFree =
      surface->IsKind(STANDARD_TYPE(Geom_BSplineSurface)) || surface->IsKind(STANDARD_TYPE(Geom_BezierSurface));
  return isFree ? Surface::DownCast(surface) : Surface();
}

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
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(half.edge, rim.Face(face), first, last);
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
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge edge = TopoDS::Edge(it.Current());
    double first = 0, last = 0;
    builder.UpdateEdge(edge, BRep_Tool::CurveOnSurface(edge, face, first, last), longer, {},
                       BRep_Tool::Tolerance(edge));
    builder.Range(edge, longer, {}, first, last);  // at a pole nothing else tells it
  }
  for (TopoDS_Iterator wire(face.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next()) builder.Add(moved, wire.Value());
  return TopoDS::Face(moved.Oriented(face.Orientation()));
}

// A ring of rounds, or rounds all around a free-form side, as along an arm and at both of its feet. Elsewhere it takes
// seconds to find that longer surfaces still do not meet.
bool AreWorthIt(const GapRim& rim) {
  return rim.Cycles().size() == 2 || std::ranges::any_of(rim.Cycles(), [&](const GapRim::Cycle& cycle) {
           return cycle.size() == 1 && cycle.front().leave == GapRim::NONE &&
                  !FreeSurfaceOf(rim.Face(cycle.front().face)).IsNull();
         });
}

}  // namespace

bool LengthenSurfaces(FaceNet& net, const GapRim& rim, BRepTools_History& history) {
  if (!AreWorthIt(rim)) return false;
  constexpr double Most = 3;  // of its extent: a surface that gets much longer curls up, and is searched for ever
  const double reach = 2 * rim.Width();
  std::map<Surface, std::set<int>> beside;  // pieces of one surface stay on one
  for (const GapRim::Loop& loop : rim.Loops())
    if (const Surface surface = FreeSurfaceOf(rim.Face(loop.face)); !surface.IsNull())
      beside[surface].insert(loop.face);
  bool any = false;
  for (const auto& [surface, faces] : beside) {
    Surface longer = surface;
    for (const Side& side : Sides) {
      if (std::ranges::none_of(faces, [&](int face) { return EndsBeside(rim, face, surface, side, reach); })) continue;
      if (reach > Most * ExtentOf(surface, side.inU)) return false;
      if (longer == surface) longer = Surface::DownCast(surface->Copy());
      GeomLib::ExtendSurfByLength(longer, reach, 2, side.inU, side.after);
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
