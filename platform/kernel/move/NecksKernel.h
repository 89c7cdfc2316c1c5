#pragma once
// Necks of faces that close: where a border comes to cross another one, as that of a side beside engraved letters.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// From one border of a face to another. The places are on the curves of these.
struct NeckEnd {
  TopoDS_Face face;
  TopoDS_Edge borders[2];
  double at[2];
};

// Each neck as a face of its own, between two of its ends: what is there afterwards can do without.
struct NecksApart {
  KernelResult result;
  std::vector<TopoDS_Face> necks;  // none where the ends don't belong together in pairs
};
NecksApart WithNecksApart(const TopoDS_Shape& solid, const std::vector<NeckEnd>& ends);

}  // namespace kernel
