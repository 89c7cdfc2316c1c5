#include "SelfIntersectionKernel.h"

#include <BOPAlgo_ArgumentAnalyzer.hxx>
#include <BRepBndLib.hxx>
#include <BRep_Builder.hxx>
#include <Bnd_Box.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
#include <vector>

bool IntersectsItself(const TopoDS_Shape& shape, const TopoDS_Shape& before) {
  TopTools_IndexedMapOfShape faces, old;
  TopExp::MapShapes(shape, TopAbs_FACE, faces);
  if (!before.IsNull()) TopExp::MapShapes(before, TopAbs_FACE, old);
  std::vector<Bnd_Box> boxes(faces.Extent()), changed;
  for (int i = 1; i <= faces.Extent(); i++) {
    BRepBndLib::Add(faces(i), boxes[i - 1], Standard_False);
    if (!old.Contains(faces(i))) changed.push_back(boxes[i - 1]);
  }
  if (changed.empty()) return false;

  BRep_Builder builder;
  TopoDS_Compound suspects;
  builder.MakeCompound(suspects);
  for (int i = 1; i <= faces.Extent(); i++)
    if (std::any_of(changed.begin(), changed.end(), [&](const Bnd_Box& box) { return !box.IsOut(boxes[i - 1]); }))
      builder.Add(suspects, faces(i));
  try {
    OCC_CATCH_SIGNALS
    BOPAlgo_ArgumentAnalyzer analyzer;
    analyzer.SetShape1(suspects);
    analyzer.ArgumentTypeMode() = Standard_False;
    analyzer.SelfInterMode() = Standard_True;
    analyzer.SmallEdgeMode() = Standard_False;
    analyzer.Perform();
    return analyzer.HasFaulty();
  } catch (const Standard_Failure&) {
    return true;  // what cannot be compared is not known to be sound
  }
}
