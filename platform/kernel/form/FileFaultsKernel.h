#pragma once
// What files leave out, or leave behind, and borders that they lead wrongly: mended as a solid enters.

#include "ResultKernel.h"

inline namespace kernel {

// Some files do not tell where edges run on their faces, or run in space: one follows from the other. A shape that
// tells all is returned as it is, and so is one whose edges lack both.
KernelResult WithMissingCurves(const TopoDS_Shape& shape);

// Faces of files that lie between two edges which are one but for the last digits go, and one of the edges takes the
// place of both: such a face would cross itself as soon as it gets longer.
KernelResult WithoutNeedleFaces(const TopoDS_Shape& shape);

// Edges and corners inside faces that border nothing go: the kernel leaves them where a tool touched a face along a
// line, and some files carry them. Faces that have none stay the same objects.
KernelResult WithoutLooseEdges(const TopoDS_Shape& shape);

// Faces that do not pass the kernel's check. Very large shapes are not looked at.
std::vector<TopoDS_Shape> FaultyFaces(const TopoDS_Shape& shape);

// Borders that cross themselves by a little, as files have them where short edges meet: their ends take in what lies
// between. No face or edge comes or goes. A shape that has none, or that cannot be mended so, is returned as it is.
KernelResult WithBordersMended(const TopoDS_Shape& shape, const std::vector<TopoDS_Shape>& faulty);

// Corners that reach far around though all edges end right there, as builders of fillets leave them: every face that
// gets new borders there would pass for damaged. They reach as far as their edges need.
KernelResult WithCornersInReach(const TopoDS_Shape& shape);

// Files that write few digits lead the borders of a closed face a little past its seam, so that they cross it; such a
// face falls to pieces when it is divided. Their images meet exactly at the seam afterwards. A shape without such faces
// is returned as it is.
KernelResult WithSeamsMet(const TopoDS_Shape& shape);

// Some files lead the border of a face that was turned about an axis the long way round its poles. The face then covers
// all of the surface but its own part, and folds back on its neighbours. Such borders go the short way afterwards; a
// shape without them is returned as it is.
KernelResult WithBordersRoundPoles(const TopoDS_Shape& shape);

}  // namespace kernel
