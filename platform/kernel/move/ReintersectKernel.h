#pragma once
// Gives faces of a solid other surfaces and lets their neighbours follow. The solid is in normal form and stays so.

#include <TopoDS_Face.hxx>
#include <gp_Trsf.hxx>

#include "FaceGraph.h"
#include "ResultKernel.h"
#include "ResurfaceKernel.h"

inline namespace kernel {

// A bevel of the solid. It follows the faces on its two sides and keeps its width on both of them; or on the first one,
// with its angle to it. Only callers know what is one: any other slanted face just gets longer or shorter.
struct BevelToKeep {
  std::vector<TopoDS_Face> faces, sides[2];
  bool keepsAngle = false;
  double growth[2] = {1, 1};  // of its widths: how many times as wide it gets
  bool isTurned = false;      // a cone around the end on its first side: it goes along its axis with that
};
std::vector<BevelToKeep> ImagesOf(std::vector<BevelToKeep> bevels, const BRepTools_History& steps);
std::set<int> NumbersOf(const FaceGraph& graph, const std::vector<BevelToKeep>& bevels);  // their faces

// Faces, edges and vertices stay as they are arranged wherever that is possible; what the change does not reach stays
// the same object. Round neighbours that run on smoothly from a changed face move along with it. A change that leaves
// no sound solid is refused and names the faces. Open skins may change too, so long as their faces keep their
// neighbours: borders stay where the missing faces would cut them off, or go along when a whole skin moves.
// `onlyOrderly` also refuses changes for which faces that run through each other would have to be sorted out, at the
// cost of the whole body. A change that leaves no place for one of the bevels beside it is refused.
KernelResult MoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion,
                       bool onlyOrderly = false, const std::vector<BevelToKeep>& bevels = {});

// Outwards when positive: material is added. All go at once, so that faces may pass each other's old place. A solid
// that would fall into pieces is refused unless it may. `onlyOrderly` as for moves.
struct FacesToOffset {
  std::vector<TopoDS_Face> faces;
  double distance;
};
KernelResult OffsetFaces(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets,
                         bool mayFallApart = false, bool onlyOrderly = false,
                         const std::vector<BevelToKeep>& bevels = {});
KernelResult OffsetFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, double distance);

// `closesGaps`: faces that lay a little apart are to meet exactly on their new surfaces, or it refuses. `onlyOrderly`
// as for moves.
KernelResult ReplaceSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes,
                             bool closesGaps = false, bool onlyOrderly = false,
                             const std::vector<BevelToKeep>& bevels = {});

}  // namespace kernel
