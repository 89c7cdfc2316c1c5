#include "SelfIntersectionKernel.h"

#include <BOPAlgo_ArgumentAnalyzer.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRep_Builder.hxx>
#include <Bnd_Box.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
#include <vector>

#include "ShapeQueriesKernel.h"

// What is new of a flat face that grew out of old ones lies within the borders that only one side has: a large face in
// which a small hole was closed is not compared with all around it.
static Bnd_Box ChangeOf(const TopoDS_Face& face, const Bnd_Box& whole, const std::vector<TopoDS_Face>& gone) {
  if (BRepAdaptor_Surface(face, Standard_False).GetType() != GeomAbs_Plane) return whole;
  TopTools_IndexedMapOfShape now, then;
  TopExp::MapShapes(face, TopAbs_EDGE, now);
  for (const TopoDS_Face& old : gone)
    if (OnSameSurface(old, face)) TopExp::MapShapes(old, TopAbs_EDGE, then);
  if (then.IsEmpty()) return whole;
  Bnd_Box change;
  const auto addThoseOnlyIn = [&](const TopTools_IndexedMapOfShape& edges, const TopTools_IndexedMapOfShape& others) {
    for (int i = 1; i <= edges.Extent(); i++)
      if (!others.Contains(edges(i))) BRepBndLib::Add(edges(i), change, Standard_False);
  };
  addThoseOnlyIn(now, then), addThoseOnlyIn(then, now);
  return change.IsVoid() ? whole : change;
}

bool IntersectsItself(const TopoDS_Shape& shape, const TopoDS_Shape& before) {
  TopTools_IndexedMapOfShape faces, old;
  TopExp::MapShapes(shape, TopAbs_FACE, faces);
  if (!before.IsNull()) TopExp::MapShapes(before, TopAbs_FACE, old);
  std::vector<TopoDS_Face> gone;
  for (int i = 1; i <= old.Extent(); i++)
    if (!faces.Contains(old(i))) gone.push_back(TopoDS::Face(old(i)));
  std::vector<Bnd_Box> boxes(faces.Extent()), changed;
  for (int i = 1; i <= faces.Extent(); i++) {
    BRepBndLib::Add(faces(i), boxes[i - 1], Standard_False);
    if (!old.Contains(faces(i))) changed.push_back(ChangeOf(TopoDS::Face(faces(i)), boxes[i - 1], gone));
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
