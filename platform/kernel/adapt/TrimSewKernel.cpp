#include "TrimSewKernel.h"

#include <BRepAlgo_NormalProjection.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepProj_Projection.hxx>
#include <Geom_Plane.hxx>
#include <Standard_ErrorHandler.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "RaysKernel.h"
#include "ReintersectKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Whether pieces of a cut solid hold something of the faces.
bool Hold(const std::vector<TopoDS_Shape>& pieces, const std::vector<TopoDS_Face>& faces,
          const BRepTools_History& history) {
  TopTools_IndexedMapOfShape held;
  for (const TopoDS_Shape& piece : pieces) TopExp::MapShapes(piece, TopAbs_FACE, held);
  const std::vector<TopoDS_Face> images = ImagesOf(faces, history);
  return std::ranges::any_of(images, [&](const TopoDS_Face& image) { return held.Contains(image); });
}

// Null for a skin that bends at an edge.
Handle(Geom_Surface) OnlySurfaceOf(const TopoDS_Shape& skin) {
  const std::vector<TopoDS_Face> faces = FacesIn(skin);
  const auto isOnFirst = [&](const TopoDS_Face& face) { return OnSameSurface(faces[0], face); };
  return std::ranges::all_of(faces, isOnFirst) ? BRep_Tool::Surface(faces[0]) : Handle(Geom_Surface)();
}

KernelResult GrowUpTo(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const TopoDS_Shape& skin) {
  const Handle(Geom_Surface) surface = OnlySurfaceOf(skin);
  if (surface.IsNull()) throw KernelFailure("the skin does not cut through the solid", {skin});
  std::vector<SurfaceChange> changes;
  for (const TopoDS_Face& each : faces) changes.push_back({each, surface});
  return ReplaceSurfaces(solid, changes);
}

// Whether a skin ends before the faces do, seen from above these: they cannot meet it all around then.
bool EndsBefore(const std::vector<TopoDS_Face>& faces, const TopoDS_Shape& skin) {
  const gp_Pnt2d inside = InnerParameter(faces[0]);
  const gp_Ax2 above(PointAt(faces[0], inside), OutwardNormal(faces[0], inside));
  return std::ranges::any_of(std::array{above.XDirection(), above.YDirection()}, [&](const gp_Dir& aside) {
    const auto [low, high] = CornerReach(skin, aside);
    return std::ranges::any_of(faces, [&](const TopoDS_Face& face) {
      const auto [from, to] = CornerReach(face, aside);
      return from < low - LengthTolerance || to > high + LengthTolerance;
    });
  });
}

// Where the piece that holds the old faces is the solid itself, the skin only cuts off what stands out of it: its new
// faces look into the old material.
bool LookTheSameWay(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& faces, const TopoDS_Shape& after,
                    const TopTools_ListOfShape& inPlace) {
  const auto normalsOn = [](const TopoDS_Shape& solid, const auto& some) {
    const FaceGraph graph(solid);
    std::vector<gp_Dir> normals;
    for (const TopoDS_Shape& each : some) {
      const TopoDS_Face face = graph.Face(graph.FindFace(TopoDS::Face(each)));  // as the solid has it
      normals.push_back(OutwardNormal(face, InnerPoint(face)));
    }
    return normals;
  };
  const std::vector<gp_Dir> old = normalsOn(before, faces), made = normalsOn(after, inPlace);
  return std::ranges::any_of(made, [&](const gp_Dir& each) {
    return std::ranges::any_of(old, [&](const gp_Dir& other) { return each.Dot(other) > 1e-6; });
  });
}

// Whether something stands on a flat face, as a post does. It has to stay.
bool HoldsMore(const TopoDS_Shape& solid, const TopoDS_Face& face, const TopoDS_Shape& piece) {
  if (!IsFlat(face)) return false;
  const FaceGraph graph(solid);
  const gp_Pnt inside = InnerPoint(face);
  const gp_Dir up = OutwardNormal(graph.Face(graph.FindFace(face)), inside);  // as the solid has it
  return CornerReach(piece, up).second > Along(inside, up) + LengthTolerance;
}

// Nothing when the skin does not part the faces from the rest, or cuts off more than what lies below them.
std::optional<KernelResult> CutBy(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                  const TopoDS_Shape& skin, bool trustSide) {
  const auto pieces = OrNone([&] { return std::optional(SplitBySkin(solid, skin)); });
  if (!pieces) return {};
  const bool above = Hold(pieces->above, faces, *pieces->result.history);
  const bool below = Hold(pieces->below, faces, *pieces->result.history);
  std::vector<TopoDS_Shape> gone = above ? pieces->above : pieces->below;
  const std::vector<TopoDS_Shape>& kept = above ? pieces->below : pieces->above;
  if ((above == below && !(above && trustSide)) || kept.empty()) return {};
  if (trustSide && !above) throw KernelFailure("the faces lie on the material's side of the skin", {skin});

  if (!trustSide) {  // what the skin cuts off elsewhere stays
    std::erase_if(gone, [&](const TopoDS_Shape& piece) { return !Hold({piece}, faces, *pieces->result.history); });
    if (faces.size() == 1 && HoldsMore(solid, faces[0], CompoundOf(gone))) return {};
  }
  const KernelResult cut = Boolean(BooleanKind::Difference, solid, CompoundOf(gone));
  TopTools_ListOfShape inPlace;
  for (const TopoDS_Face& face : NewFacesOf(solid, cut)) inPlace.Append(face);
  if (!trustSide && !inPlace.IsEmpty() && !LookTheSameWay(solid, faces, cut.shape, inPlace)) return {};
  const auto modified = [&](const TopoDS_Shape& cell) {
    return HasCell(faces, cell) ? inPlace : cut.history->Modified(cell);
  };
  const auto generated = [&](const TopoDS_Shape& cell) { return cut.history->Generated(cell); };
  return OutcomeOf({solid}, cut.shape, {modified, generated});
}

// How far the box around a skin reaches along a direction, from a point on.
double ReachAlong(const TopoDS_Shape& skin, const gp_Pnt& from, const gp_Vec& along) {
  const Bnd_Box box = BoxOf(skin);
  double reach = 0;
  for (const double x : {box.CornerMin().X(), box.CornerMax().X()})
    for (const double y : {box.CornerMin().Y(), box.CornerMax().Y()})
      for (const double z : {box.CornerMin().Z(), box.CornerMax().Z()})
        reach = std::max(reach, gp_Vec(from, gp_Pnt(x, y, z)).Dot(along));
  return reach;
}

// What lies between a flat face and the skin that it meets first along a way, on one side of the skin or the other.
struct Gaps {
  std::vector<TopoDS_Shape> above, below;
};
Gaps GapsAlong(const TopoDS_Face& face, const gp_Vec& along, const TopoDS_Shape& skin) {
  const double reach = 1.1 * ReachAlong(skin, InnerPoint(face), along);
  if (reach < LengthTolerance) return {};
  BRepPrimAPI_MakePrism way(face, along * reach);
  const auto pieces = OrNone([&] { return std::optional(SplitBySkin(way.Shape(), skin)); });
  if (!pieces) return {};
  const auto isHeld = [&](const TopoDS_Shape& piece, const TopoDS_Shape& end) {
    return Hold({piece}, {TopoDS::Face(end)}, *pieces->result.history);
  };
  Gaps gaps{pieces->above, pieces->below};
  for (std::vector<TopoDS_Shape>* side : {&gaps.above, &gaps.below})
    std::erase_if(*side, [&](const TopoDS_Shape& piece) {
      return isHeld(piece, way.LastShape()) || !isHeld(piece, way.FirstShape());
    });
  return gaps;
}

// What to fill below a skin that takes the place of a flat face, and what to take away above it. A ball is met on its
// far side, too: the smallest gap tells the near one.
std::pair<std::vector<TopoDS_Shape>, std::vector<TopoDS_Shape>> FilledAndDug(const TopoDS_Face& face, const gp_Vec& up,
                                                                             const TopoDS_Shape& skin) {
  const Gaps over = GapsAlong(face, up, skin), under = GapsAlong(face, -up, skin);
  const auto leastOf = [](const std::vector<TopoDS_Shape>& gaps) {
    double least = RealLast();
    for (const TopoDS_Shape& gap : gaps) least = std::min(least, MeasureVolume(gap).amount);
    return least;
  };
  const bool isUpright =
      std::min(leastOf(over.below), leastOf(under.above)) <= std::min(leastOf(over.above), leastOf(under.below));
  return isUpright ? std::pair(over.below, under.above) : std::pair(over.above, under.below);
}

// Between upright walls, as those of a pocket, a flat face sinks or rises to the skin, whatever that meets elsewhere:
// what lies below the skin is filled, and what lies above it goes.
std::optional<KernelResult> SweepUpTo(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                      const TopoDS_Shape& skin) {
  if (faces.size() != 1 || FormOf(faces[0]).kind != SurfaceKind::Plane || OnlySolidOf(solid).IsNull()) return {};
  const FaceGraph graph(solid);
  const int index = graph.FindFace(faces[0]);
  const TopoDS_Face& face = graph.Face(index);  // as the solid has it
  const gp_Vec up = OutwardNormal(face, InnerPoint(face));
  const auto [filled, dug] = FilledAndDug(face, up, skin);
  if (filled.empty() && dug.empty()) return {};
  KernelResult swept{solid};
  if (!filled.empty()) swept = Boolean(BooleanKind::Union, solid, CompoundOf(filled));
  if (!dug.empty()) swept.Then(Boolean(BooleanKind::Difference, swept.shape, CompoundOf(dug)));
  if (OnlySolidOf(swept.shape).IsNull() || !ChangeIsSound(solid, swept.shape)) return {};
  std::vector<TopoDS_Face> walls;
  for (const auto [link, other] : graph.Around(index))
    if (other >= 0) walls.push_back(graph.Face(other));
  const std::vector<TopoDS_Face> ofSkin = FacesIn(skin);
  TopTools_ListOfShape inPlace;
  for (const TopoDS_Face& each : NewFacesOf(solid, swept)) {
    const auto isOn = [&](const TopoDS_Face& other) { return OnSameSurface(each, other); };
    if (std::ranges::any_of(ofSkin, isOn))
      inPlace.Append(each);
    else if (std::ranges::none_of(walls, isOn))  // these go on beyond where they ended
      return {};
  }
  const auto modified = [&](const TopoDS_Shape& cell) {
    return cell.IsSame(face) ? inPlace : swept.history->Modified(cell);
  };
  const auto generated = [&](const TopoDS_Shape& cell) { return swept.history->Generated(cell); };
  return OutcomeOf({solid}, swept.shape, {modified, generated});
}

// Where faces look as a whole: across what their borders enclose.
gp_Vec WayOutOf(const std::vector<TopoDS_Face>& faces) {
  constexpr int Places = 16;  // along an edge
  const gp_Pnt from = InnerPoint(faces[0]);
  gp_Vec out;
  for (const TopoDS_Face& face : faces)
    for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      if (BRep_Tool::Degenerated(edge)) continue;
      gp_Vec around;
      for (int i = 0; i < Places; i++)
        around += gp_Vec(from, PointAt(edge, double(i) / Places)).Crossed({from, PointAt(edge, (i + 1.) / Places)});
      out += edge.Orientation() == TopAbs_REVERSED ? -around : around;
    }
  return out.Magnitude() < LengthTolerance ? gp_Vec() : out.Normalized();
}

// A skin that waves about faces, or above them, cuts once they have gone up beyond all of it. Bent ones get flat there.
std::optional<KernelResult> LiftAndCut(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                       const TopoDS_Shape& skin) {
  if (MeasureVolume(solid).amount <= 0) return {};
  const FaceGraph graph(solid);
  std::vector<TopoDS_Face> own;  // as the solid has them
  for (const TopoDS_Face& face : faces) own.push_back(graph.Face(graph.FindFace(face)));
  const gp_Pnt inside = InnerPoint(faces[0]);
  const bool isFlat = IsFlat(faces[0]);
  const gp_Vec up = isFlat ? gp_Vec(OutwardNormal(own[0], inside)) : WayOutOf(own);
  if (up.Magnitude() < 0.5) return {};  // they close around something
  const double reach = 1.1 * ReachAlong(isFlat ? skin : CompoundOf({skin, CompoundOf(faces)}), inside, up);
  if (Rays(skin).Cross(gp_Lin(inside, up), -LengthTolerance, reach).size() > 1) return {};  // it would end on the last
  const auto lifted = [&] {
    if (isFlat) return MoveFaces(solid, faces, ShiftBy(up * reach));
    const Handle(Geom_Surface) beyond = new Geom_Plane(inside.Translated(up * reach), up);
    std::vector<SurfaceChange> changes;
    for (const TopoDS_Face& face : faces) changes.push_back({face, beyond});
    return ReplaceSurfaces(solid, changes);
  };
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result = lifted();
    const std::optional<KernelResult> cut = CutBy(result.shape, ImagesOf(faces, *result.history), skin, false);
    if (!cut || !ChangeIsSound(solid, cut->shape)) return {};
    result.Then(*cut);
    return result;
  });
}

}  // namespace

KernelResult PutSkinInPlaceOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                              const TopoDS_Shape& skin, bool trustSide) {
  if (faces.empty() || skin.IsNull()) throw KernelFailure("there is nothing to replace", {solid});
  if (trustSide) {
    const auto plain = OrNone([&] { return std::optional(PutSkinInPlaceOf(solid, faces, skin, false)); });
    TopTools_ListOfShape inPlace;
    if (plain)
      for (const TopoDS_Face& face : ImagesOf(faces, *plain->history)) inPlace.Append(face);
    if (!inPlace.IsEmpty() && LookTheSameWay(skin, FacesIn(skin), plain->shape, inPlace)) return *plain;
  }
  // A floor inside goes to its new place without what the skin meets elsewhere.
  if (!trustSide && !OnlySurfaceOf(skin).IsNull()) try {
      const KernelResult grown = GrowUpTo(solid, faces, skin);
      if (ChangeIsSound(solid, grown.shape)) return grown;
    } catch (const KernelFailure&) {
    }
  if (!trustSide)
    if (const auto swept = OrNone([&] { return SweepUpTo(solid, faces, skin); })) return *swept;
  if (const auto cut = CutBy(solid, faces, skin, trustSide)) return *cut;
  if (!trustSide)
    if (const auto cut = LiftAndCut(solid, faces, skin)) return *cut;
  try {
    return GrowUpTo(solid, faces, skin);
  } catch (const KernelFailure&) {
    if (EndsBefore(faces, skin)) throw KernelFailure("the skin is too small: it ends before the faces do", {skin});
    throw;
  }
}

KernelResult ProjectOnSkin(const TopoDS_Shape& wires, const TopoDS_Shape& skin, const gp_Dir* direction) {
  try {
    OCC_CATCH_SIGNALS
    std::vector<TopoDS_Shape> found;
    for (TopExp_Explorer wire(wires, TopAbs_WIRE); wire.More(); wire.Next()) {
      if (direction) {
        for (BRepProj_Projection projection(wire.Current(), skin, *direction); projection.More(); projection.Next())
          found.push_back(projection.Current());
        continue;
      }
      BRepAlgo_NormalProjection projection(skin);
      projection.Add(wire.Current());
      projection.Build();
      TopTools_ListOfShape built;
      projection.BuildWire(built);
      found.insert(found.end(), built.begin(), built.end());
    }
    return found.empty() ? KernelResult{} : OutcomeOf({wires}, CompoundOf(found), KernelImages());
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw KernelFailure("the wires cannot be projected", {wires});
  }
}

}  // namespace kernel
