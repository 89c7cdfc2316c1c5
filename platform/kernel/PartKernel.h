#pragma once
// Lets an algorithm work on the faces around a few edges instead of the whole solid, so that it costs what it touches.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <functional>
#include <optional>

#include "ResultKernel.h"
#include "ShapeQueriesKernel.h"

// An open skin that shares its edges and vertices with the solid. Large faces lack the holes that lie far off, so faces
// have to be asked for.
struct SolidPart {
  TopoDS_Shape skin;
  std::function<TopoDS_Face(const TopoDS_Face&)> faceOf;
};

// `work` changes a part that reaches at least `reach` beyond the edges and holds every face that touches them, and must
// leave the border of the part alone. Its outcome is put back into the solid. Nothing when the solid is too small to
// gain from it, or when the change does not fit in; the whole solid has to be worked on then.
std::optional<KernelResult> ChangeNear(const TopoDS_Shape& solid, const FaceGraph& graph,
                                       const std::vector<TopoDS_Edge>& edges, double reach,
                                       const std::function<std::optional<KernelResult>(const SolidPart&)>& work);
