/*
 * Turns faces of a solid into closed bodies, each paired with the boolean that brings it back: a
 * difference for what the faces take, a union for what they add. The faces are first closed by
 * themselves with flat lids; where that does not work, the solid is compared with a copy that
 * lacks them. For putting them back on an edited solid, connected pieces become forms, which
 * follow their supports, are extended to the ground there and join the result, unions first.
 * Histories are chained after each change of shape, since they are the only link from an original
 * face to its final images.
 */
#include "FormOfFacesKernel.h"

#include <BRepBuilderAPI_Transform.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfOrientedShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Shell.hxx>
#include <algorithm>

#include "FaceGraph.h"
#include "OpenEndsKernel.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "SelfIntersectionKernel.h"
#include "SewKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// True when the closed body lies on the side of the skin that had no material.
bool BoundedAPocket(const TopoDS_Shape& skin, const KernelResult& closed) {
  // This map tells the two orientations of a face apart, which is the whole test. Faces of the
  // skin look away from the material. If the closed body uses one reversed, its inside is where
  // the solid had none, as with the plug of a hole; a boss keeps the orientation.
  TopTools_MapOfOrientedShape used;
  for (TopExp_Explorer face(closed.shape, TopAbs_FACE); face.More(); face.Next()) used.Add(face.Current());
  for (TopExp_Explorer face(skin, TopAbs_FACE); face.More(); face.Next())
    for (const TopoDS_Shape& image : ImagesOf({face.Current()}, *closed.history))
      if (used.Contains(image.Oriented(face.Current().Orientation()).Reversed())) return true;
  return false;
}

// The faces as a skin when flat faces surround them, one around each of its borders: flat lids close it exactly then.
static TopoDS_Shape SkinWithFlatLids(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  // One link between a face of the skin and a face outside it. Its end vertices show which borders
  // touch, and the surface beside it is where a lid would lie.
  struct Border {
    int start, end;
    SurfaceForm beside;
  };
  const FaceGraph graph(solid);
  TopoDS_Shell skin;
  BRep_Builder().MakeShell(skin);
  std::vector<int> own;
  for (const TopoDS_Face& face : faces) own.push_back(graph.FindFace(face));
  std::vector<Border> borders;
  for (const int face : own) {
    BRep_Builder().Add(skin, graph.Face(face));
    for (const int link : graph.LinksOf(face)) {
      const int other = graph.Across(link, face);
      // With no face across the link there is no plane for a lid. The null shape returned here and
      // below tells FormFromFaces to give up the short way.
      if (other < 0) return {};
      if (std::find(own.begin(), own.end(), other) != own.end()) continue;
      const Border border{graph.Links()[link].start, graph.Links()[link].end, FormOf(graph.Face(other))};
      if (border.beside.kind != SurfaceKind::Plane) return {};
      for (const Border& known : borders) {
        // Borders that share a vertex belong to one outline, so a single plane has to hold them. A
        // hole through a plate passes, as its two rims share no vertex and may have different
        // planes; a notch over the edge of a box has two planes meeting at a corner and fails.
        const bool meet = known.start == border.start || known.start == border.end || known.end == border.start ||
                          known.end == border.end;
        if (meet && !SameSurface(known.beside, border.beside)) return {};
      }
      borders.push_back(border);
    }
  }
  return skin;
}

// A boss with a hole that goes on below it adds here and takes there.
static bool LidsCrossWalls(const TopoDS_Shape& form, const std::vector<TopoDS_Face>& walls) {
  std::vector<TopoDS_Face> lids = FacesIn(form);
  std::erase_if(lids, [&](const TopoDS_Face& face) {
    return std::any_of(walls.begin(), walls.end(), [&](const TopoDS_Face& wall) { return wall.IsSame(face); });
  });
  // A lid can only cut through the form if vertices lie on both sides of its plane. Signed
  // distances from 0 to 20 give a low of 0, so the lid is dropped; from -5 to 20 it stays for the
  // costlier CrossOthers.
  std::erase_if(lids, [&](const TopoDS_Face& lid) {  // most have the whole form on one side
    const gp_Ax3 frame = FormOf(lid).frame;
    double low = 0, high = 0;
    for (TopExp_Explorer vertex(form, TopAbs_VERTEX); vertex.More(); vertex.Next()) {
      const gp_Vec to(frame.Location(), BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())));
      low = std::min(low, to.Dot(frame.Direction())), high = std::max(high, to.Dot(frame.Direction()));
    }
    return low > -LengthTolerance || high < LengthTolerance;
  });
  return !lids.empty() && CrossOthers(lids, form);
}

// What the faces take from the solid, or add to it, from the faces alone. False when that takes a look at the whole.
static bool FormFromFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, KernelResult& form,
                          BooleanKind& kind) {
  const TopoDS_Shape skin = SkinWithFlatLids(solid, faces);
  if (skin.IsNull()) return false;
  try {
    form = CloseShell(skin);
  } catch (const KernelFailure&) {
    return false;  // several forms at once
  }
  if (LidsCrossWalls(form.shape, ImagesOf(faces, *form.history))) return false;
  kind = BoundedAPocket(skin, form) ? BooleanKind::Difference : BooleanKind::Union;
  return true;
}

std::vector<FormOfFaces> FormsOfFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  KernelResult form;
  BooleanKind kind = BooleanKind::Union;
  // With all faces given, nothing would be left to compare with, so the solid itself is the form.
  // Only the counts are compared: the faces must be distinct and belong to the solid.
  if (faces.size() == FacesIn(solid).size()) {
    form.shape = solid;
    return {{form, BooleanKind::Union}};
  }
  if (FormFromFaces(solid, faces, form, kind)) return {{form, kind}};
  const TopoDS_Shape without = RemoveFaces(solid, faces).shape;
  // What the solid lacks against the copy without the faces was taken by them, and what it has
  // beyond that copy was added. For a plain hole the first is the plug and the second is empty, so
  // the next step drops it; a boss with a deeper hole keeps both.
  std::vector<FormOfFaces> forms{{Boolean(BooleanKind::Difference, without, solid, false), BooleanKind::Difference},
                                 {Boolean(BooleanKind::Difference, solid, without, false), BooleanKind::Union}};
  std::erase_if(forms, [](const FormOfFaces& each) { return FacesIn(each.body.shape).empty(); });
  return forms;
}

// --- Putting them back ------------------------------------------------------------------------------------------

namespace {

// Flood fill over the links between the given faces. A flag is cleared once its face is in a
// piece, so a face given twice counts once. The faces must be in the graph, as their indices are
// used unchecked, and the graph's own faces are returned.
std::vector<std::vector<TopoDS_Face>> ConnectedPieces(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  std::vector<bool> open(graph.NbFaces());
  for (const TopoDS_Face& face : faces) open[graph.FindFace(face)] = true;
  std::vector<std::vector<TopoDS_Face>> pieces;
  for (const TopoDS_Face& seed : faces) {
    std::vector<int> piece{graph.FindFace(seed)};
    if (!open[piece[0]]) continue;
    open[piece[0]] = false;
    // The piece grows while it is walked, so this goes by index: an iterator would not survive the
    // push_back.
    for (size_t i = 0; i < piece.size(); ++i)
      for (const int link : graph.LinksOf(piece[i]))
        if (const int next = graph.Across(link, piece[i]); next >= 0 && open[next])
          open[next] = false, piece.push_back(next);
    pieces.emplace_back();
    for (const int face : piece) pieces.back().push_back(graph.Face(face));
  }
  return pieces;
}

// Those beside the faces, one for each surface.
std::vector<MovedSupport> SupportsOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces,
                                     const std::vector<MovedSupport>& supports) {
  // A support split into several faces is entered once, because Follow takes a count of one to
  // mean that the form stands on a single surface. Neighbours that are not among the given
  // supports are passed over.
  std::vector<MovedSupport> own;
  for (const TopoDS_Face& face : faces)
    for (const int link : graph.LinksOf(graph.FindFace(face))) {
      const int beside = graph.Across(link, graph.FindFace(face));
      const auto found = std::find_if(supports.begin(), supports.end(), [&](const MovedSupport& each) {
        return beside >= 0 && each.before.IsSame(graph.Face(beside));
      });
      if (found != supports.end() && std::none_of(own.begin(), own.end(), [&](const MovedSupport& known) {
            return OnSameSurface(known.before, found->before);
          }))
        own.push_back(*found);
    }
  return own;
}

// Surfaces are compared, not outlines: a support that was only trimmed or grew within its plane
// has not moved.
bool HasMoved(const MovedSupport& support) {
  return !OnSameSurface(support.before, support.now, 1e-6);
}

// How far a flat support went along its normal; nothing when it turned.
bool FindShift(const MovedSupport& support, gp_Trsf& shift) {
  const SurfaceForm before = FormOf(support.before), now = FormOf(support.now);
  const gp_Vec normal = before.frame.Direction();
  if (before.kind != SurfaceKind::Plane || now.kind != SurfaceKind::Plane ||
      !now.frame.Direction().IsParallel(before.frame.Direction(), 1e-9))
    return false;
  // Only the part along the normal counts, since the origin of a plane may lie anywhere in it.
  // With normal (0, 0, 1) and origins (0, 0, 10) and (5, 3, 12), the shift is (0, 0, 2).
  shift.SetTranslation(normal * gp_Vec(before.frame.Location(), now.frame.Location()).Dot(normal));
  return true;
}

// The form as it ends where its supports are now.
KernelResult Follow(const FormOfFaces& form, const std::vector<TopoDS_Face>& faces,
                    const std::vector<MovedSupport>& supports, bool alongWithSupport) {
  gp_Trsf shift;
  // The order matters: `shift` is only set once FindShift has returned true. A support that
  // turned, or is not flat, falls through to the change of lids below.
  if (alongWithSupport && supports.size() == 1 && HasMoved(supports[0]) && FindShift(supports[0], shift)) {
    BRepBuilderAPI_Transform mover(form.body.shape, shift, true);
    KernelResult moved;
    moved.shape = mover.Shape();
    // The transform keeps no history of the kind used here, so each face is entered by hand;
    // otherwise the walls could not be traced past the move.
    for (const TopoDS_Face& face : FacesIn(form.body.shape))
      moved.history->AddModified(face, mover.ModifiedShape(face));
    return moved;
  }
  // Walls are kept apart so that only lids get a new surface. When the top of a plate goes from 10
  // to 15 and its bottom stays at 0, the plug's upper lid moves to 15 and the hole becomes 15
  // deep.
  TopTools_MapOfShape walls;
  for (const TopoDS_Face& wall : ImagesOf(faces, *form.body.history)) walls.Add(wall);
  std::vector<SurfaceChange> changes;
  for (const TopoDS_Face& lid : FacesIn(form.body.shape))
    for (const MovedSupport& support : supports)
      if (!walls.Contains(lid) && HasMoved(support) && OnSameSurface(lid, support.before))
        changes.push_back({lid, BRep_Tool::Surface(support.now)});
  if (!changes.empty()) return ReplaceSurfaces(form.body.shape, changes);
  KernelResult same;
  same.shape = form.body.shape;
  return same;
}

// The same where another part of the solid is in its place.
void ReachGround(FormOfFaces& form, std::vector<OpenEnd> ends, const KernelResult& followed, EndGround& ground) {
  // The ends still name faces from before the follow step. They are led through its history first,
  // and one that vanished or was split is dropped, so that Reach gets only faces of the present
  // body.
  form.body.Then(followed);
  std::erase_if(ends, [&](OpenEnd& end) {
    const std::vector<TopoDS_Face> now = ImagesOf(std::vector{end.face}, *followed.history);
    if (now.size() == 1) end.face = now[0];
    return now.size() != 1;
  });
  form.body.Then(ground.Reach(form.body.shape, form.kind, ends));
}

}  // namespace

// Of a piece that others stand in the way of, as a hole does when its lug goes: as it is without them.
static std::vector<FormOfFaces> FormsBehindOthers(const TopoDS_Shape& solid,
                                                  const std::vector<std::vector<TopoDS_Face>>& pieces, size_t own) {
  std::vector<TopoDS_Face> others;
  for (size_t i = 0; i < pieces.size(); ++i)
    if (i != own) others.insert(others.end(), pieces[i].begin(), pieces[i].end());
  // The form is taken from a solid that has lost the other pieces, so this piece's faces must
  // first be traced into that solid.
  const KernelResult without = RemoveFaces(solid, others);
  std::vector<FormOfFaces> forms = FormsOfFaces(without.shape, ImagesOf(pieces[own], *without.history));
  for (FormOfFaces& form : forms) {
    KernelResult whole;
    // Chained in this order, the history starts at the original solid. With that of the form
    // alone, callers could not find the walls from the faces they hold.
    whole.Then(without), whole.Then(form.body);
    form.body = whole;
  }
  return forms;
}

std::vector<FormOfFaces> FormsOfPieces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  const std::vector<std::vector<TopoDS_Face>> pieces = ConnectedPieces(FaceGraph(solid), faces);
  std::vector<FormOfFaces> forms;
  const auto append = [&](const std::vector<FormOfFaces>& own) { forms.insert(forms.end(), own.begin(), own.end()); };
  for (size_t i = 0; i < pieces.size(); ++i) try {
      append(FormsOfFaces(solid, pieces[i]));
    } catch (const KernelFailure&) {
      // A lone piece has no others to take away, so its failure goes to the caller. Nothing has
      // been appended for a failed piece, as the append comes after the forms are complete.
      if (pieces.size() < 2) throw;
      append(FormsBehindOthers(solid, pieces, i));
    }
  // Stable, so within each kind the forms keep the order of their pieces.
  std::stable_partition(forms.begin(), forms.end(),
                        [](const FormOfFaces& form) { return form.kind == BooleanKind::Union; });
  return forms;
}

KernelResult RestoreFaces(const TopoDS_Shape& edited, const TopoDS_Shape& before, const std::vector<TopoDS_Face>& faces,
                          const std::vector<MovedSupport>& supports, bool alongWithSupport) {
  const FaceGraph graph(before);
  KernelResult result;
  result.shape = edited;
  std::vector<std::pair<TopoDS_Face, std::vector<TopoDS_Face>>> traces;
  // All holes go in one step, and so do all bosses: each step costs the whole body.
  std::vector<FormOfFaces> forms;
  // Two grounds are needed: the solid before tells which ends were open, and the edited one tells
  // how far these have to reach now.
  EndGround groundBefore(before), ground(edited);
  for (const std::vector<TopoDS_Face>& piece : ConnectedPieces(graph, faces))
    for (FormOfFaces form : FormsOfFaces(before, piece)) {
      const std::vector<OpenEnd> ends =
          groundBefore.EndsOf(form.body.shape, form.kind,
                              ImagesOf(std::vector<TopoDS_Shape>(piece.begin(), piece.end()), *form.body.history));
      ReachGround(form, ends, Follow(form, piece, SupportsOf(graph, piece, supports), alongWithSupport), ground);
      // Taken after ReachGround, so the images are faces of the body that goes into the boolean. A
      // face that has part in two forms gets two entries.
      for (const TopoDS_Face& face : piece) traces.emplace_back(face, ImagesOf(std::vector{face}, *form.body.history));
      forms.push_back(form);
    }
  // Bosses come first so that holes are cut through them too; the other way round, a boss would
  // fill its own hole again.
  for (const BooleanKind kind : {BooleanKind::Union, BooleanKind::Difference}) {
    TopoDS_Compound tools;
    BRep_Builder().MakeCompound(tools);
    for (const FormOfFaces& form : forms)
      if (form.kind == kind) BRep_Builder().Add(tools, form.body.shape);
    if (tools.NbChildren() == 0) continue;
    const KernelResult step = Boolean(kind, result.shape, tools);
    // The images lie on the tools, which the history of `result` knows nothing about, so they are
    // carried through each step separately.
    for (auto& [face, images] : traces) images = ImagesOf(images, *step.history);
    result.Then(step);
  }
  // The booleans may leave some images out of the final body. Only those found in it are entered,
  // so that the history does not lead to faces the result lacks.
  TopTools_IndexedMapOfShape present;
  TopExp::MapShapes(result.shape, TopAbs_FACE, present);
  for (const auto& [face, images] : traces)
    for (const TopoDS_Face& image : images)
      if (present.Contains(image)) result.history->AddModified(face, image);
  return result;
}

}  // namespace kernel
