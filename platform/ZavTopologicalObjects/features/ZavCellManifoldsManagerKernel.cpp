/*
 * Supplies the face graphs that recognisers work on, and decides whether a feature of an input
 * still is what it was declared to be once its faces are those of the output. GetKernel builds one
 * graph on first use, either of the unknown faces with their surroundings or of the whole body,
 * and keeps it. StillFits splits the images of a feature into its own faces and its supports and
 * hands them to the test for fillets, chamfers or drafts, which measures the output geometry;
 * other kinds pass untested.
 */
#include "ZavCellManifoldsManagerKernel.h"

#include <BRep_Builder.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
#include <gp_Lin.hxx>
#include <unordered_set>

#include "Cells.h"
#include "ChamferFeaturesKernel.h"
#include "DraftFeaturesKernel.h"
#include "EachCell.h"
#include "Same.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "TopologicalBasic.h"
#include "ZavBody.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldsManager.h"
#include "ZavMathKernel.h"

// Faces with side 1 go in reversed. The side starts at -1, so a face for which GetShell sets
// nothing keeps its own orientation.
FaceGraph ZavGraphOf(const ZavBody& body, const ZavListPtrZavFace& faces) {
  BRep_Builder builder;
  TopoDS_Compound compound;
  builder.MakeCompound(compound);
  for (const ZavFace* face : faces) {
    short side = -1;
    body.GetShell(face, &side);
    builder.Add(compound, side == 1 ? ZavFaceOf(*face).Reversed() : ZavFaceOf(*face));
  }
  return FaceGraph(compound);
}

// A single face without a lean, or off by more than SmoothAngle, fails them all.
bool ZavLeanBy(const ZavBody& body, const ZavListPtrZavFace& faces, const ZavMathDirection& pulling, double angle) {
  const FaceGraph graph = ZavGraphOf(body, faces);
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const std::optional<double> lean = LeanOf(graph.Face(face), KernelVector(pulling));
    if (!lean || std::abs(*lean - angle) > SmoothAngle) return false;
  }
  return true;
}

// Round faces are joined by the ribbons around them, because these tell which of them was there first; flat ones end
// the search.
static ZavListPtrZavFace WithSurroundings(const ZavBody& body, const ZavListPtrZavCellManifold& manifolds) {
  constexpr int FurthestRing = 3;
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  std::unordered_set<const ZavFace*> seen(faces.begin(), faces.end());
  int begin = 1;
  for (int ring = 1; ring <= FurthestRing; ++ring) {
    // The end is fixed before the list grows, so a ring expands just the faces that the previous
    // one appended, and begin carries on from there.
    const int end = faces.Size();
    for (; begin <= end; ++begin) {
      ZavFace* face = faces[begin];
      // Ring 1 expands flat faces too, since they may be the unknown ones. Later a plane stays in
      // the list but leads no further: for a round between two planes, ring 1 adds both and ring 2
      // passes over them.
      if (ring > 1 && face->GetSurface()->IsPlane()) continue;
      ZavListPtrZavCell edges;
      face->GetCells(1, edges);
      for (ZavCell* edge : edges)
        if (ZavFace* next = body.GetAdjacentFace(face, edge->GetAsEdge()); next && seen.insert(next).second)
          faces.Append(next);
    }
  }
  return faces;
}

// The graph reflects the unknown manifolds of the first call; later changes to that list do not
// reach it.
ZavCellManifoldsManager::Kernel& ZavCellManifoldsManager::GetKernel() {
  if (_Kernel) return *_Kernel;
  ZavListPtrZavFace all;
  _Output->GetAllFaces(all);
  constexpr double Most = 0.3;  // beyond it the whole body costs no more
  // Manifolds are counted against faces: of 100 faces, 20 unknown manifolds give a local graph, 40
  // the whole body.
  const bool isLocal = _Unknown.Size() < Most * all.Size();
  _Kernel.reset(isLocal ? new Kernel{ZavGraphOf(*_Output, WithSurroundings(*_Output, _Unknown))}
                        : new Kernel{FaceGraph(ZavShapeOf(*_Output))});
  return *_Kernel;
}

namespace {

// Whether the faces still meet a side smoothly somewhere.
bool TouchesSmoothly(const ZavBody& body, const ZavListPtrZavFace& strip, const ZavListPtrZavFace& side) {
  for (ZavFace* face : strip) {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      const ZavFace* next = body.GetAdjacentFace(face, edge->GetAsEdge());
      // One smooth edge is enough. An empty side never matches, so supports that left no image
      // count as lost contact.
      if (next && side.Contains(next) && TopologicalBasic::IsSmoothEdge(nullptr, edge->GetAsEdge(), face, &body))
        return true;
    }
  }
  return false;
}

// Exact rounds are as wide as they say; free forms only bend nearly so.
bool BendsLike(const ZavFace& face, double radius) {
  double major = 0, exact = 0;
  if (face.GetSurface()->GetTorus(major, exact) || face.GetSurface()->GetRadius(exact))
    return IsSameSize(exact, radius);
  const TopoDS_Face shape = ZavFaceOf(face);
  const SurfacePoint middle = EvaluateFace(shape, InnerParameter(shape));
  // Either curvature at this one point may match. The sign is dropped and the deviation is
  // relative: for radius 5, a curvature of -0.2 gives 0 and one of 0.25 gives 0.25.
  return std::any_of(std::begin(middle.curvature), std::end(middle.curvature),
                     [&](double curvature) { return std::abs(std::abs(curvature) * radius - 1) < SameMeasuredSize; });
}

bool IsFilletStill(const ZavBody& body, const ZavBoneFillet& fillet, const ZavListPtrZavFace& faces,
                   const ZavListPtrZavFace& first, const ZavListPtrZavFace& second) {
  const ZavBoneFillet::Definition& definition = fillet.GetDefinition();
  if (!definition.firstSupports.IsEmpty() && !TouchesSmoothly(body, faces, first)) return false;
  if (!definition.secondSupports.IsEmpty() && !TouchesSmoothly(body, faces, second)) return false;
  // Contact alone decides for variable fillets and for other section or radius types; the radius
  // is compared only when both types are 0.
  return !fillet.IsConstant() || definition.sectionType != 0 || definition.radiusType != 0 ||  // a chord is no radius
         std::all_of(faces.begin(), faces.end(),
                     [&](const ZavFace* face) { return BendsLike(*face, fillet.GetRadius()); });
}

// Recognised again on its own, a chamfer must have the widths that it had.
bool IsChamferStill(const ZavBody& body, const ZavBoneChamfer& chamfer, const ZavListPtrZavFace& faces,
                    ZavListPtrZavFace supports) {
  // This copy grows by the strip and its direct neighbours, so that the graph holds what lies
  // beside the strip even where a declared support has no image.
  supports.AppendIfAbsent(faces);
  for (ZavFace* face : faces) {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges)
      if (ZavFace* next = body.GetAdjacentFace(face, edge->GetAsEdge())) supports.AppendIfAbsent(next);
  }
  const ZavBoneChamfer::Definition& was = chamfer.GetDefinition();
  constexpr int LengthAndAngle = 2;
  const auto fits = [&](const Bevel& bevel) {
    // Either side of the bevel may be the one declared first, so both are tried. Declared as 2 and
    // 3, a bevel with lengths 3 and 2 misses on side 0 by 1 but matches on side 1.
    const auto has = [&](int side) {
      if (std::abs(bevel.lengths[side] - was.firstValue) >= LengthTolerance) return false;
      return was.type == LengthAndAngle
                 ? std::abs(bevel.angles[side] - was.secondValue * ZavDegreeToRadian) < SmoothAngle
                 : std::abs(bevel.lengths[1 - side] - was.secondValue) < LengthTolerance;
    };
    // Without this, a neighbouring chamfer of the same size would pass for the feature. IsSame
    // ignores orientation, which matters because the graph may hold the face reversed.
    const bool own = std::any_of(bevel.faces.begin(), bevel.faces.end(), [&](const TopoDS_Face& face) {
      return std::any_of(faces.begin(), faces.end(),
                         [&](const ZavFace* each) { return ZavFaceOf(*each).IsSame(face); });
    });
    return own && (has(0) || has(1));
  };
  const FaceGraph graph = ZavGraphOf(body, supports);
  if (std::ranges::any_of(RecogniseChamfers(graph).chamfers, fits)) return true;
  // A later edit may have left too little beside it for anybody to see one there.
  return std::any_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
    return std::ranges::any_of(FindStripsOf(graph, ZavFaceOf(*face)), fits);
  });
}

// Counts from 0 into the images, one entry for each manifold of the input; from + count must not
// exceed their number.
ZavListPtrZavFace FacesOf(const std::vector<ZavListPtrZavCellManifold>& images, int from, int count) {
  ZavListPtrZavFace faces;
  for (int i = from; i < from + count; ++i)
    for (const ZavCellManifold* manifold : images[i]) manifold->GetFaces(faces);
  return faces;
}

// Across the longest edge: straight strips may get longer.
double WidthOf(const ZavListPtrZavFace& strip) {
  double width = 0;
  for (const ZavFace* face : strip) {
    const TopoDS_Face shape = ZavFaceOf(*face);
    const TopTools_IndexedMapOfShape edges = CellsIn(shape, TopAbs_EDGE);
    const auto lengthOf = [](const TopoDS_Shape& edge) { return MeasureLength(edge).amount; };
    const TopoDS_Edge longest = TopoDS::Edge(*std::ranges::max_element(edges.cbegin(), edges.cend(), {}, lengthOf));
    // Corners are measured at right angles to a straight edge: a rectangle of 10 by 2 gives 2, and
    // still 2 when stretched to 15. Along a curved edge the area is divided by the length, so 20
    // over 10 gives 2.
    if (const CurveForm track = FormOf(longest); track.kind == CurveKind::Line)
      for (const TopoDS_Vertex& corner : EachVertex(shape))
        width = std::max(width, gp_Lin(track.frame.Axis()).Distance(BRep_Tool::Pnt(corner)));
    else
      width = std::max(width, face->GetArea() / lengthOf(longest));
  }
  return width;
}

}  // namespace

// Rounds are compared with their declared radius, bevels with the width measured on their former
// faces. Any other feature, or a round of variable radius, is never the same.
bool ZavCellManifoldsManager::IsSameRibbon(const ZavDeclarativeManifold& before, const ZavListPtrZavFace& now) {
  const auto* fillet = ZavCast<ZavBoneFillet>(&before);
  // Reads the fillet only when called, which happens after the test for null.
  const auto isAsRound = [&](const ZavFace* face) { return BendsLike(*face, fillet->GetRadius()); };
  if (fillet) return fillet->IsConstant() && std::ranges::all_of(now, isAsRound);
  ZavListPtrZavFace faces;
  before.GetFaces(faces);
  return ZavCast<ZavBoneChamfer>(&before) && IsSameSize(WidthOf(now), WidthOf(faces));
}

// Only what a feature is declared to be is tested, on its faces in the output.
bool ZavCellManifoldsManager::StillFits(const ZavDeclarativeManifold& feature,
                                        const std::vector<ZavListPtrZavCellManifold>& images) {
  // The images come in a fixed order: own manifolds, first supports, second supports. With 2 own
  // and 1 support on each side, entries 0 and 1 are the strip, 2 the first side and 3 the second.
  const int own = feature.GetCellManifolds().Size();
  const ZavListPtrZavFace faces = FacesOf(images, 0, own);
  if (faces.IsEmpty() || _Transformation)
    return true;  // gone with its faces, which the journal tells; or moved with the body
  if (const auto* fillet = ZavCast<ZavBoneFillet>(&feature)) {
    const int first = fillet->GetDefinition().firstSupports.Size(),
              second = fillet->GetDefinition().secondSupports.Size();
    return IsFilletStill(*_Output, *fillet, faces, FacesOf(images, own, first), FacesOf(images, own + first, second));
  }
  // A chamfer does not tell its sides apart here; whatever follows its own manifolds is a support.
  if (const auto* chamfer = ZavCast<ZavBoneChamfer>(&feature))
    return IsChamferStill(*_Output, *chamfer, faces, FacesOf(images, own, static_cast<int>(images.size()) - own));
  if (const auto* draft = ZavCast<ZavDraftManifold>(&feature))
    return ZavLeanBy(*_Output, faces, draft->GetPullingDirection(), draft->GetDraftAngle());
  return true;
}
