#pragma once
// A solid that comes in again, alone or among others, gets the form that it got before: what nobody has changed keeps
// its cells. Whoever owns the cells owns this memory, too.

#include <NCollection_DataMap.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <functional>

#include "ResultKernel.h"

inline namespace kernel {

// Takes out what is there for nothing, as `isIdle` says of the map's iterator.
template <class Map, class IsIdle>
void ForgetIdle(Map& known, const IsIdle& isIdle) {
  std::vector<TopoDS_Shape> idle;
  for (typename Map::Iterator each(known); each.More(); each.Next())
    if (isIdle(each)) idle.push_back(each.Key());
  for (const TopoDS_Shape& key : idle) known.UnBind(key);
}

class KnownForms {
 public:
  // The shape with the forms of its solids that are known. Others stay as they are: those that a caller has changed in
  // place since, and all where solids share cells, since one without the other would come apart.
  KernelResult Recall(const TopoDS_Shape& given) const;
  void Remember(const TopoDS_Shape& given, const KernelResult& ordered);
  // Those of which no face is in use any more.
  void Forget(const std::function<bool(const TopoDS_Shape&)>& isInUse);

 private:
  struct Form {
    KernelResult ordered;
    size_t print;  // of the solid that was given
  };
  NCollection_DataMap<TopoDS_Shape, Form, TopTools_ShapeMapHasher> _Forms;
};

}  // namespace kernel
