/*
 * Tells which part of a loss belongs to the faces that moved and which lies beyond a gap.
 * LossNearby first tests how the faces move, then follows each one through the history of the
 * result. Only when some face has passed a gap or vanished does it cut the result from the solid
 * and sort the pieces. It gives nothing as soon as a step shows that no piece has to be left out.
 */
#include "FarLossKernel.h"

#include <BRepPrimAPI_MakePrism.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <gp_Quaternion.hxx>

#include "CompoundKernel.h"
#include "SolidLocator.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

bool MovesInwards(FaceChanges& changes, int index) {
  const FaceChange& change = *changes.Of(index);
  // The sign along the outward normal decides: a shift by (0, 0, -2) with normal (0, 0, 1) gives
  // -2, so inwards. A slide within the plane gives 0 and does not count.
  if (!change.motion || !change.motion->GetRotation().IsEqual(gp_Quaternion()) ||
      changes.OldSheetOf(index).Type() != GeomAbs_Plane)
    return false;
  const TopoDS_Face& face = changes.graph.Face(index);
  return gp_Vec(change.motion->TranslationPart()).Dot(OutwardNormal(face, InnerParameter(face))) < 0;
}

// Whether a neighbour leans, so that the face gets wider or narrower on its way. Else it runs into all that it takes.
bool ChangesWidth(FaceChanges& changes, int index) {
  return std::ranges::any_of(changes.graph.LinksOf(index), [&](int link) {
    const int other = changes.graph.Across(link, index);
    return other >= 0 && !changes.Of(other) && !RunsAlong(changes.OldSheetOf(other), *changes.Of(index)->motion);
  });
}

// Whether the straight way from a face to where it is now was filled: what was lost there surely hangs on it.
bool HasStayedNearby(SolidLocator& solid, const TopoDS_Face& old, const TopoDS_Face& next) {
  constexpr int STEPS = 8;
  const gp_Pnt from = PointAt(old, InnerParameter(old)), to = PointAt(next, InnerParameter(next));
  // Looks at 1/8 to 7/8 of the way; the ends are left out, as they lie on the faces themselves.
  for (int i = 1; i < STEPS; i++)
    if (solid.Locate(from.Translated(gp_Vec(from, to) * (double(i) / STEPS))) > 0) return false;
  return true;
}

bool HangsOn(const TopoDS_Shape& piece, const TopoDS_Face& face) {
  for (TopExp_Explorer it(piece, TopAbs_FACE); it.More(); it.Next()) {
    const TopoDS_Face& side = TopoDS::Face(it.Current());
    // The same surface is not enough: another face in the same plane has that too, so the side
    // must also lie within this one.
    if (OnSameSurface(side, face) && LocateInFace(face, PointAt(side, InnerParameter(side))) < 0) return true;
  }
  return false;
}

bool RunsInto(const TopoDS_Face& face, const gp_Vec& way, const TopoDS_Shape& piece) {
  const TopoDS_Shape prism = BRepPrimAPI_MakePrism(face, way).Shape();
  // A prism that only touches the piece shares no solid with it and does not count.
  return TopExp_Explorer(Boolean(BooleanKind::Intersection, prism, piece).shape, TopAbs_SOLID).More();
}

}  // namespace

std::optional<SweptPrism> LossNearby(FaceChanges& changes, const TopoDS_Shape& solid, const KernelResult& after) {
  const auto& all = changes.All();
  // Without any changes the second test holds, so nothing comes back.
  if (!std::ranges::all_of(all, [&](const auto& each) { return MovesInwards(changes, each.first); }) ||
      std::ranges::none_of(all, [&](const auto& each) { return ChangesWidth(changes, each.first); }))
    return {};
  SolidLocator before(solid);
  bool areNearby = true;
  for (const auto& [index, change] : all) {
    const TopoDS_Face& face = changes.graph.Face(index);
    const std::vector<TopoDS_Face> images = ImagesOf(std::vector{face}, *after.history);
    // A face without images has vanished: its way cannot be followed, so the pieces must be looked
    // at.
    areNearby = areNearby && !images.empty() &&
                std::ranges::all_of(images, [&](const auto& next) { return HasStayedNearby(before, face, next); });
  }
  if (areNearby) return {};
  const auto goes = [&](const TopoDS_Shape& piece) {
    return std::ranges::any_of(all, [&](const auto& each) {
      const TopoDS_Face& face = changes.graph.Face(each.first);
      return HangsOn(piece, face) || RunsInto(face, each.second.motion->TranslationPart(), piece);
    });
  };
  std::vector<TopoDS_Shape> pieces;
  for (TopExp_Explorer it(Boolean(BooleanKind::Difference, solid, after.shape).shape, TopAbs_SOLID); it.More();
       it.Next())
    pieces.push_back(it.Current());
  // Erasing comes first, then the test for what is left. Of three pieces, losing one goes on with
  // two; losing none or all three gives nothing.
  if (std::erase_if(pieces, [&](const TopoDS_Shape& piece) { return !goes(piece); }) == 0 || pieces.empty()) return {};

  SweptPrism nearby{{CompoundOf(pieces), BooleanKind::Difference}, {}, {}};
  for (const auto& [index, change] : all)
    for (TopExp_Explorer it(nearby.space.region, TopAbs_FACE); it.More(); it.Next()) {
      const TopoDS_Face& side = TopoDS::Face(it.Current());
      // Binds each moved face to the sides of the region that lie on its new sheet.
      if (std::abs(changes.SheetOf(index).FootOf(PointAt(side, InnerParameter(side)), {}).distance) < LengthTolerance)
        nearby.next.Bind(changes.graph.Face(index), side);
    }
  return nearby;
}

}  // namespace kernel
