#pragma once
#include <vector>

#include "ZavBodyKernel.h"

// A solid to write or hand on, as `ZavWholeShapeOf` gives it, that knows which of its faces others became. So names and
// colours stay on a solid that was edited:
//
//   const ZavWholeShape whole(*op->GetResult());
//   for (const TopoDS_Face& now : whole.Modified(red, data.GetJournal())) ...
//
// None for what is gone, several for what was cut in pieces or copied, as into new instances of a pattern; a round face is
// whole, whichever half was asked about.
class ZavWholeShape {
 public:
  explicit ZavWholeShape(const ZavBody& body);  // which must outlive it
  const TopoDS_Shape& GetShape() const { return _Whole.shape; }
  // What became of a face of the shape that a body of this factory was made from. The journal has all edits since then;
  // null for none.
  std::vector<TopoDS_Face> Modified(const TopoDS_Face& given, const ZavHoxJournalList* edits) const;
  std::vector<TopoDS_Face> Modified(const ZavListPtrZavGeometry& faces) const;  // of the body itself

 private:
  const ZavBody& _Body;
  const KernelResult _Whole;
};
