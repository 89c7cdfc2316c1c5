#pragma once
// Takes faces off a solid or an open skin and closes the gap with what lies around it.

#include <TopoDS_Face.hxx>
#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

// Refuses faces whose neighbours could close the gap only by running through other faces.
class CrossingFailure : public KernelFailure {
 public:
  using KernelFailure::KernelFailure;
};

// Refuses what holds the solid together, as a spoke between hub and rim. The parts that would be left are two solids or
// more.
class ApartFailure : public KernelFailure {
 public:
  ApartFailure(const std::vector<TopoDS_Face>& faces, const TopoDS_Shape& parts)
      : KernelFailure("the solid would fall apart", {faces.begin(), faces.end()}), parts(parts) {}
  const TopoDS_Shape parts;
};

// The neighbours of the removed faces are extended until they meet; faces that touch nothing but removed ones vanish
// with them. Connected groups are closed one by one. The history generates edges that come back (the edge under a
// fillet) from the faces that stood there. A group that cannot be closed is refused by name; with `left`, it stays in
// place and is listed there instead, and only when nothing at all can go is the removal refused. With `comeBack`, the
// faces around the gap all stay, so that what was removed can be built again.
KernelResult RemoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                         std::vector<TopoDS_Face>* left = nullptr, bool comeBack = false);

// The same with `left`, but only what the neighbours close at once: a small part of the time that it takes to find out
// that the others cannot go.
KernelResult RemoveQuickly(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                           std::vector<TopoDS_Face>& left);

// For faces that RemoveFaces refuses, because their neighbours never meet: they run on up to the next face, so that a
// blind hole that loses its floor goes right through.
KernelResult RemoveUpToOthers(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces);

// For pockets into which others open, and bosses against which something stands: these end at the walls that were
// there. Nothing when there is no such form; `faces` keeps those that are still to be removed.
std::optional<KernelResult> RemoveCrossedForms(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces,
                                               bool neighboursClose);

// Takes free edges off an open skin: the borders beside them run on over the surfaces of the skin until they meet. A
// hole that loses its whole border is closed. Edges that cannot go are refused, or listed in `left`, as faces are.
KernelResult RemoveBorder(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges,
                          std::vector<TopoDS_Edge>* left = nullptr);

// A step on the way to another shape: the neighbours may run through other faces, as under the inner fillets of a thin
// wall. A refusal names all groups that cannot go, or the first one alone, which takes less time.
KernelResult RemoveFacesForNow(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, bool namesAll = true);

}  // namespace kernel
