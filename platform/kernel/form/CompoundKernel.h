#pragma once
// Several shapes as one.

#include <BRep_Builder.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <initializer_list>

inline namespace kernel {

template <class Shapes = std::initializer_list<TopoDS_Shape>>
TopoDS_Compound CompoundOf(const Shapes& shapes) {
  TopoDS_Compound all;
  BRep_Builder().MakeCompound(all);
  for (const TopoDS_Shape& shape : shapes) BRep_Builder().Add(all, shape);
  return all;
}

// A compound of one shape is that shape.
inline TopoDS_Shape Unpacked(TopoDS_Shape shape) {
  while (!shape.IsNull() && shape.ShapeType() == TopAbs_COMPOUND && shape.NbChildren() == 1)
    shape = TopoDS_Iterator(shape).Value();
  return shape;
}

}  // namespace kernel
