/*
 * Moves border edges and corners of a skin by working on a solid instead. The skin is thickened,
 * so that free edges get walls behind them, and the border follows when these walls change. Walls
 * beside edges shift at once, one move after the other, while corners are gathered and lead the
 * surfaces in one last step. A separate test tells whether a moved cell would still lie on the
 * face that it bounds.
 */
#include "SkinBorderKernel.h"

#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "CombineKernel.h"
#include "LeadFacesKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"

bool StaysOnSkin(const TopoDS_Shape& skin, const BorderMove& move) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndUniqueAncestors(skin, move.cell.ShapeType(), TopAbs_FACE, around);
  const TopTools_ListOfShape* faces = around.Seek(move.cell);
  // Only a cell with a single face has one surface to be measured against, so cells inside the
  // skin or foreign to it fail. Ancestors are mapped uniquely: a seam, which its face holds twice,
  // still counts as one.
  if (!faces || faces->Extent() != 1) return false;
  const LedCell led = Led(move.cell, move.motion);
  return std::all_of(led.to.begin(), led.to.end(), [&](const gp_Pnt& point) {
    return ProjectOnSurface(TopoDS::Face(faces->First()), point).distance < LengthTolerance;
  });
}

// On the walls that a thickened skin has along its border, free edges are edges of solid faces.
KernelResult MoveBorder(const TopoDS_Shape& skin, const std::vector<BorderMove>& moves) {
  // A tenth of the diagonal of the box: a skin of about 30 by 40 by 0 gets walls some 5 deep.
  const double thickness = std::sqrt(BoxOf(skin).SquareExtent()) / 10;
  const auto thicken = [&](const TopoDS_Shape& shape) { return Thicken(shape, 0, thickness); };
  return WorkAsSolid(
      skin,
      [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
        TopTools_IndexedDataMapOfShapeListOfShape around;
        TopExp::MapShapesAndAncestors(solid, TopAbs_EDGE, TopAbs_FACE, around);
        // Both mappings share one map, as edges and vertices cannot clash as keys: an edge finds
        // its faces, a vertex its edges, and these in turn their faces.
        TopExp::MapShapesAndUniqueAncestors(solid, TopAbs_VERTEX, TopAbs_EDGE, around);
        TopTools_MapOfShape own;
        for (TopExp_Explorer face(skin, TopAbs_FACE); face.More(); face.Next()) own.Add(ImageOf(face.Current(), way));
        const auto isWall = [&](const TopoDS_Shape& face) { return !own.Contains(face); };
        KernelResult result;
        result.shape = solid;
        std::vector<LedCell> led;
        for (const BorderMove& move : moves) {
          const TopoDS_Shape cell = ImageOf(move.cell, way);
          const TopTools_ListOfShape* next = around.Seek(cell);
          if (!next) throw KernelFailure("the border cannot be moved", {move.cell});
          for (const TopoDS_Shape& each : *next) {
            if (cell.ShapeType() == TopAbs_EDGE) {
              // An earlier move may have replaced this wall, so its images in the shape reached so
              // far are what moves.
              if (isWall(each))
                result.Then(
                    MoveFaces(result.shape, ImagesOf(std::vector{TopoDS::Face(each)}, *result.history), move.motion));
              continue;
            }
            const TopTools_ListOfShape& faces = around.FindFromKey(each);
            // Edges along the border have a skin face at one side and drop out. What is left at a
            // corner lies between walls alone.
            if (std::all_of(faces.begin(), faces.end(), isWall)) led.push_back(Led(each, move.motion));
          }
        }
        if (!led.empty()) result.Then(ReplaceSurfaces(result.shape, SurfacesLedBy(result.shape, led)));
        return result;
      },
      thicken);
}
