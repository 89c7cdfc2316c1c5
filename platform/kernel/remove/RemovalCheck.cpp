#include "RemovalCheck.h"

#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "CheckLimits.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GapGain.h"
#include "SelfIntersectionKernel.h"
#include "ShapeQueriesKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Whether a neighbour only took the place of the removed face: half of a hole does not go while the other stays.
bool IsCoveredAgain(const TopoDS_Face& removed, const std::vector<TopoDS_Face>& come) {
  const gp_Pnt inside = PointAt(removed, InnerParameter(removed));
  return std::ranges::any_of(come, [&](const TopoDS_Face& face) { return LocateInFace(face, inside) <= 0; });
}

// Whether faces that have nothing to do with the gap are gone too: a pocket may have vanished with the round in its
// corner.
bool TookOthers(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& faces, const BRepTools_History& history) {
  TopTools_MapOfShape concerned;
  for (const TopoDS_Shape& face : faces) TopExp::MapShapes(face, concerned);
  for (TopExp_Explorer face(before, TopAbs_FACE); face.More(); face.Next()) {
    bool touches = concerned.Contains(face.Current());
    for (TopExp_Explorer vertex(face.Current(), TopAbs_VERTEX); !touches && vertex.More(); vertex.Next())
      touches = concerned.Contains(vertex.Current());
    if (!touches && history.IsRemoved(face.Current())) return true;
  }
  return false;
}

// Whether the other side of a face bounds the solid now: the floor of a bore that was filled.
bool TurnsFaces(const TopoDS_Shape& before, const KernelResult& outcome) {
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(outcome.shape, TopAbs_FACE, faces);
  for (TopExp_Explorer face(before, TopAbs_FACE); face.More(); face.Next())
    for (const TopoDS_Shape& image : outcome.history->Modified(face.Current())) {
      if (!faces.Contains(image)) continue;
      const TopoDS_Face& now = TopoDS::Face(faces(faces.FindIndex(image)));
      const gp_Pnt inside = PointAt(now, InnerParameter(now));
      if (OutwardNormal(now, inside) * OutwardNormal(TopoDS::Face(face.Current()), inside) < 0) return true;
    }
  return false;
}

// Whether neighbours meet far out, at a place that no corner had before.
bool MeetsFarOut(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const TopoDS_Shape& after) {
  Bnd_Box near;
  for (const TopoDS_Face& face : removed) near.Add(BoxOf(face));
  near.Enlarge(std::sqrt(near.SquareExtent()));
  TopTools_MapOfShape old;
  std::vector<gp_Pnt> corners;
  for (TopExp_Explorer it(before, TopAbs_VERTEX); it.More(); it.Next())
    if (old.Add(it.Current())) corners.push_back(BRep_Tool::Pnt(TopoDS::Vertex(it.Current())));
  for (TopExp_Explorer it(after, TopAbs_VERTEX); it.More(); it.Next()) {
    const gp_Pnt point = BRep_Tool::Pnt(TopoDS::Vertex(it.Current()));
    const auto isThere = [&](const gp_Pnt& corner) { return corner.Distance(point) < LengthTolerance; };
    if (!old.Contains(it.Current()) && near.IsOut(point) && std::ranges::none_of(corners, isThere)) return true;
  }
  return false;
}

// Whether a neighbour left its place. A round one closes the gap with the far side of its surface then. A flat one may
// give up its middle, but not all of it, unless it is a ledge that looks the other way now.
bool LeavesItsPlace(const TopoDS_Shape& before, const KernelResult& outcome) {
  for (TopExp_Explorer it(before, TopAbs_FACE); it.More(); it.Next()) {
    const TopoDS_Face& face = TopoDS::Face(it.Current());
    const TopTools_ListOfShape& images = outcome.history->Modified(face);
    if (images.IsEmpty()) continue;
    const gp_Pnt inside = PointAt(face, InnerParameter(face));
    const bool isFlat = FormOf(face).kind == SurfaceKind::Plane;
    const auto isHere = [&](const TopoDS_Shape& image) {
      const TopoDS_Face& now = TopoDS::Face(image);
      if (LocateInFace(now, inside) <= 0) return true;
      const gp_Pnt there = PointAt(now, InnerParameter(now));
      return isFlat &&
             (LocateInFace(face, there) <= 0 || OutwardNormal(now, there).Dot(OutwardNormal(face, inside)) < 0);
    };
    if (std::none_of(images.begin(), images.end(), isHere)) return true;
  }
  return false;
}

// The comparison of all new faces with what lies around them takes too long where there are many.
bool CrossesItself(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  return FaceGraph(after).NbFaces() <= CheckLimits::ManyFaces && IntersectsItself(after, before);
}

}  // namespace

bool FillsGap(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const TopoDS_Shape& after) {
  if (after.IsNull()) return false;
  const auto [gone, come] = FacesExchanged(before, after);
  return !IsCoveredAgain(removed.front(), come) && GapGainIsPlausible(removed, gone, come);
}

bool SpoilsOthers(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& removed, const KernelResult& outcome) {
  return MeetsFarOut(before, removed, outcome.shape) || TookOthers(before, removed, *outcome.history) ||
         TurnsFaces(before, outcome) || CrossesItself(before, outcome.shape);
}

bool RemovalIsSound(const TopoDS_Shape& before, const KernelResult& outcome, bool forNow) {
  if (IsInsideOut({before, outcome.shape})) return false;
  return forNow ||
         (!HasVoidOutside(outcome.shape) && !LeavesItsPlace(before, outcome) && !CrossesItself(before, outcome.shape));
}

}  // namespace kernel
