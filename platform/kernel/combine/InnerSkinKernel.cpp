/*
 * Cuts a skin and the shells of a solid by each other, then sorts the pieces of the skin. Those
 * shared with a face of the solid are dropped, and of the others those located within it are
 * gathered in a compound. The free edges of that compound are looked up among the cut faces of the
 * solid, which tells where each of them ends.
 */
#include "InnerSkinKernel.h"

#include <BRepAlgoAPI_BuilderAlgo.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Compound.hxx>

#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "Patience.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"

inline namespace kernel {

namespace {

constexpr double TRIM_PATIENCE = 3;  // seconds; what works takes less than two

// Keeps the face as the solid has it, so that borders found on its pieces can be reported by that
// face.
struct SolidFace {
  TopoDS_Face face;
  TopTools_IndexedMapOfShape parts;  // what the skin cut it into, with its edges
};

std::vector<TopoDS_Shape> PiecesOfFace(BRepAlgoAPI_BuilderAlgo& fuse, const TopoDS_Shape& face) {
  // An empty list means that the fuse left the face as it was: it is then its own only piece.
  const TopTools_ListOfShape pieces = fuse.Modified(face);
  return pieces.IsEmpty() ? std::vector<TopoDS_Shape>{face} : std::vector<TopoDS_Shape>(pieces.begin(), pieces.end());
}

std::vector<SolidFace> CutFaces(BRepAlgoAPI_BuilderAlgo& fuse, const TopoDS_Shape& solid) {
  std::vector<SolidFace> faces;
  for (TopExp_Explorer it(solid, TopAbs_FACE); it.More(); it.Next()) {
    faces.push_back({TopoDS::Face(it.Current()), {}});
    for (const TopoDS_Shape& piece : PiecesOfFace(fuse, it.Current())) TopExp::MapShapes(piece, faces.back().parts);
  }
  return faces;
}

}  // namespace

InnerSkin SkinInside(const TopoDS_Shape& skin, const TopoDS_Shape& solid) {
  CheckGiven({skin, solid});
  return Guarded("the skin cannot be trimmed", {skin, solid}, [&]() -> InnerSkin {
    BRepAlgoAPI_BuilderAlgo fuse;
    TopTools_ListOfShape both;
    both.Append(skin);
    for (TopExp_Explorer shell(solid, TopAbs_SHELL); shell.More(); shell.Next())
      both.Append(shell.Current());  // without the solid, which would be built anew for nothing
    fuse.SetArguments(both);
    fuse.SetNonDestructive(Standard_True);
    BuildInTime(fuse, TRIM_PATIENCE);
    if (fuse.HasErrors()) throw KernelFailure("the skin cannot be trimmed", {skin, solid});
    const std::vector<SolidFace> walls = CutFaces(fuse, solid);

    TopoDS_Compound inside;
    BRep_Builder().MakeCompound(inside);
    SolidLocator locator(solid);
    for (TopExp_Explorer it(skin, TopAbs_FACE); it.More(); it.Next())
      for (const TopoDS_Shape& piece : PiecesOfFace(fuse, it.Current())) {
        // A shared piece is the same cell in both, whichever way it is turned. It has to go before
        // the locator is asked, which tells only inside from outside.
        if (std::ranges::any_of(walls, [&](auto& wall) { return wall.parts.Contains(piece); })) continue;
        const TopoDS_Face& face = TopoDS::Face(piece);
        if (locator.Locate(PointAt(face, InnerParameter(face)), LengthTolerance / 10) < 0)
          BRep_Builder().Add(inside, piece);
      }
    InnerSkin inner;
    if (inside.NbChildren() == 0) return inner;
    inner.result = OutcomeOf({skin, solid}, inside, ImagesOf(fuse));
    // The walls know the edges as the fuse made them, so these are looked up first and only then
    // followed into the result. A flat sheet right across a box gives four edges with one face
    // each.
    for (const TopoDS_Edge& edge : FreeEdges(inside)) {
      std::vector<TopoDS_Face> on;
      for (const SolidFace& wall : walls)
        if (wall.parts.Contains(edge)) on.push_back(wall.face);
      for (const TopoDS_Edge& now : ImagesOf(std::vector{edge}, *inner.result.history))
        inner.border.push_back({now, on});
    }
    return inner;
  });
}

}  // namespace kernel
