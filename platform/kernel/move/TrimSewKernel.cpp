/*
 * Puts a skin in the place of some faces of a solid, and projects wires onto a skin. A replacement
 * can go two ways: GrowUpTo gives the faces the surface of the skin, while the cut splits the
 * solid, takes away the pieces that hold the faces and records the new faces as their successors.
 * A skin that bends can go the second way alone. The trustSide flag decides which way is tried
 * first and whether the faces must lie above the skin.
 */
#include "TrimSewKernel.h"

#include <BRepAlgo_NormalProjection.hxx>
#include <BRepProj_Projection.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>

#include "CombineKernel.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"

namespace {

TopoDS_Compound CompoundOf(const std::vector<TopoDS_Shape>& shapes) {
  BRep_Builder builder;
  TopoDS_Compound compound;
  builder.MakeCompound(compound);
  for (const TopoDS_Shape& shape : shapes) builder.Add(compound, shape);
  return compound;
}

// Whether pieces of a cut solid hold something of the faces.
bool Hold(const std::vector<TopoDS_Shape>& pieces, const std::vector<TopoDS_Face>& faces,
          const BRepTools_History& history) {
  TopTools_IndexedMapOfShape held;
  for (const TopoDS_Shape& piece : pieces) TopExp::MapShapes(piece, TopAbs_FACE, held);
  // A face that the skin crosses has images on both sides, so it can be held above and below at
  // once.
  const std::vector<TopoDS_Face> images = ImagesOf(faces, history);
  return std::any_of(images.begin(), images.end(), [&](const TopoDS_Face& image) { return held.Contains(image); });
}

// Null for a skin that bends at an edge.
Handle(Geom_Surface) OnlySurfaceOf(const TopoDS_Shape& skin) {
  TopExp_Explorer face(skin, TopAbs_FACE);
  const TopoDS_Face first = TopoDS::Face(face.Current());
  for (; face.More(); face.Next())
    if (!OnSameSurface(first, TopoDS::Face(face.Current()))) return {};
  // This surface already includes the location of the face, so it can be used without it.
  return BRep_Tool::Surface(first);
}

KernelResult GrowUpTo(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const TopoDS_Shape& skin) {
  const Handle(Geom_Surface) surface = OnlySurfaceOf(skin);
  if (surface.IsNull()) throw KernelFailure("the skin does not cut through the solid", {skin});
  std::vector<SurfaceChange> changes;
  // All faces get the same surface, which is why a bent skin cannot serve here.
  for (const TopoDS_Face& each : faces) changes.push_back({each, surface});
  return ReplaceSurfaces(solid, changes);
}

}  // namespace

KernelResult PutSkinInPlaceOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                              const TopoDS_Shape& skin, bool trustSide) {
  if (faces.empty() || skin.IsNull()) throw KernelFailure("there is nothing to replace", {solid});
  // A floor inside goes to its new place without what the skin meets elsewhere.
  if (!trustSide && !OnlySurfaceOf(skin).IsNull()) try {
      // A failure here is not final, as the cut is tried next.
      return GrowUpTo(solid, faces, skin);
    } catch (const KernelFailure&) {
    }
  SplitPieces pieces;
  try {
    pieces = SplitBySkin(solid, skin);
  } catch (const KernelFailure&) {
    return GrowUpTo(solid, faces, skin);
  }
  const bool above = Hold(pieces.above, faces, *pieces.result.history);
  const bool below = Hold(pieces.below, faces, *pieces.result.history);
  // The side that holds the faces goes. If both sides do, the pieces above go.
  const std::vector<TopoDS_Shape>&gone = above ? pieces.above : pieces.below,
        &kept = above ? pieces.below : pieces.above;
  // The cut decides nothing when the faces are found on neither side, or when no piece would be
  // left. Faces on both sides are accepted just with trustSide, which settles that the upper
  // pieces go.
  if ((above == below && !(above && trustSide)) || kept.empty()) return GrowUpTo(solid, faces, skin);
  if (trustSide && !above) throw KernelFailure("the faces lie on the material's side of the skin", {skin});

  const KernelResult cut = Boolean(BooleanKind::Difference, solid, CompoundOf(gone));
  // Whatever the cut solid has that stems from no face of the given one must have come in along
  // the skin. The images are collected first, because the cut may have trimmed or divided the old
  // faces.
  TopTools_IndexedMapOfShape old;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
    for (const TopoDS_Shape& image : ImagesOf({face.Current()}, *cut.history)) old.Add(image);
  TopTools_ListOfShape inPlace;
  for (TopExp_Explorer face(cut.shape, TopAbs_FACE); face.More(); face.Next())
    if (!old.Contains(face.Current())) inPlace.Append(face.Current());
  const auto modified = [&](const TopoDS_Shape& cell) {
    // Each replaced face is followed by all new faces, since no single one belongs to it: two
    // faces replaced by three new ones both lead to all three. Other cells keep the history of the
    // cut.
    const bool replaced =
        std::any_of(faces.begin(), faces.end(), [&](const TopoDS_Face& face) { return face.IsSame(cell); });
    return replaced ? inPlace : cut.history->Modified(cell);
  };
  return OutcomeOf({solid}, cut.shape,
                   {modified, [&](const TopoDS_Shape& cell) { return cut.history->Generated(cell); }});
}

KernelResult ProjectOnSkin(const TopoDS_Shape& wires, const TopoDS_Shape& skin, const gp_Dir* direction) {
  const auto nothing = [](const TopoDS_Shape&) { return TopTools_ListOfShape(); };
  try {
    // Turns system signals raised within the algorithms into exceptions, so that the handler below
    // can catch them.
    OCC_CATCH_SIGNALS
    std::vector<TopoDS_Shape> found;
    // Edges that belong to no wire are not visited. If one wire fails, the whole projection is
    // given up.
    for (TopExp_Explorer wire(wires, TopAbs_WIRE); wire.More(); wire.Next()) {
      if (direction) {
        for (BRepProj_Projection projection(wire.Current(), skin, *direction); projection.More(); projection.Next())
          found.push_back(projection.Current());
        continue;
      }
      // Without a direction, each wire is projected along the normals of the skin, and the
      // resulting edges are joined to wires.
      BRepAlgo_NormalProjection projection(skin);
      projection.Add(wire.Current());
      projection.Build();
      TopTools_ListOfShape built;
      projection.BuildWire(built);
      found.insert(found.end(), built.begin(), built.end());
    }
    // Wires that miss the skin are no failure: when nothing is found, the result is empty.
    // Otherwise the history names no successors for the given wires.
    return found.empty() ? KernelResult{} : OutcomeOf({wires}, CompoundOf(found), {nothing, nothing});
  } catch (const Standard_Failure&) {
    throw KernelFailure("the wires cannot be projected", {wires});
  }
}
