#pragma once
#include <BOPAlgo_PaveFiller.hxx>
#include <TopoDS_Shape.hxx>
#include <memory>

inline namespace kernel {

// What a skin is made of: its shells, and faces that belong to none.
TopTools_ListOfShape SheetsOf(const TopoDS_Shape& skin);

// Where a solid and a skin in one piece cross each other, for builders that take that from outside. Among free forms it
// takes nearly all their time, and whoever splits a solid asks for it twice: for the faces that are cut, and for the
// pieces. An edit finds it once.
std::shared_ptr<BOPAlgo_PaveFiller> CrossingsOf(const TopoDS_Shape& solid, const TopoDS_Shape& sheet);

}  // namespace kernel
