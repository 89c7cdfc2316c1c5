#pragma once
// Closes gaps around which faces do not just grow until they meet: a hole ran through the floor of another one and
// goes, or a round with a hole in it gets sharp.
//
// All surfaces around the gap run on through it. Together with the removed faces they part it into cells. Those in
// front of the removed faces get filled, or those behind them are taken away: only on one side are there cells
// everywhere.

#include <Bnd_Box.hxx>
#include <TopoDS_Face.hxx>
#include <optional>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// Nothing where the surfaces do not close the gap. Whether the result is right is for the caller to judge.
std::optional<KernelResult> CloseByCells(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& removed);

// Of a pocket into which others open, and a boss against which something stands: these end at its walls then, on what
// the removed faces were. Where the neighbours close the gap, too, a round form with a stepped border is left to these:
// it may lie half within a pin.
std::optional<KernelResult> CloseAtOwnWalls(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& removed,
                                            bool neighboursClose);

// The same where the surfaces never meet, as those of a blind hole without its floor: they run on up to the next face.
std::optional<KernelResult> CloseUpToOthers(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& removed);

// Fills what lies in front of a round up to its sides, in a room around it. These run on through it, too, also where
// they don't reach the round, as behind a slot that cuts it off.
std::optional<KernelResult> FillUpToSides(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& round,
                                          const std::vector<TopoDS_Face>& sides, const Bnd_Box& room);

}  // namespace kernel
