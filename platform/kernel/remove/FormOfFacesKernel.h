#pragma once
// The bodies that stand behind holes, pockets and bosses, and how they return to a solid that lost them.

#include <TopoDS_Face.hxx>

#include "CombineKernel.h"

inline namespace kernel {

// A body that faces take from a solid (a difference) or add to it (a union). Its history leads from these faces.
struct FormOfFaces {
  KernelResult body;
  BooleanKind kind;
};
std::vector<FormOfFaces> FormsOfFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces);
// The same for each connected piece of them. What is added comes first: a tube is there before its hole.
std::vector<FormOfFaces> FormsOfPieces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces);

// True when the closed body lies on the side of the skin that had no material.
bool BoundedAPocket(const TopoDS_Shape& skin, const KernelResult& closed);

// A face beside the forms, and what stands in its place now.
struct MovedSupport {
  TopoDS_Face before, now;
};

// Puts faces back that were taken off `before`, on what an edit made of the rest. Where a support has moved, a form
// gets longer or shorter; one that stands on a single support moves along with it when `alongWithSupport`. What went
// right through the solid does so again. The history leads from `edited` and from the faces.
KernelResult RestoreFaces(const TopoDS_Shape& edited, const TopoDS_Shape& before, const std::vector<TopoDS_Face>& faces,
                          const std::vector<MovedSupport>& supports, bool alongWithSupport);

}  // namespace kernel
