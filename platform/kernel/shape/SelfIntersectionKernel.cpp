/*
 * Tells whether faces of a shape cross each other, spending time only on what differs from an
 * earlier shape. IntersectsItself boxes the changes, with ChangeOf narrowing them for flat faces,
 * and gathers the faces that these boxes touch. Checker runs the kernel's check on that compound,
 * while NewPairs removes the pairs in which both sides are old. Errors and exceptions count as a
 * crossing. Without an earlier shape, all faces count as changed.
 */
#include "SelfIntersectionKernel.h"

#include <BOPAlgo_CheckerSI.hxx>
#include <BOPDS_DS.hxx>
#include <BOPDS_IteratorSI.hxx>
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

namespace {

// Leaves out what was there before on both sides: most of the time would go into pairs that are known to be sound.
class NewPairs : public BOPDS_IteratorSI {
 public:
  NewPairs(const BOPDS_PDS& shapes, const TopTools_IndexedMapOfShape& old) {
    SetDS(shapes);
    Prepare();
    const auto isOld = [&](int index) { return old.Contains(shapes->Shape(index)); };
    for (int kind = 0; kind < myLists.Length(); kind++) {
      // A copy, since the list is emptied and then refilled from it.
      const BOPDS_VectorOfPair all = myLists(kind);
      myLists(kind).Clear();
      for (const BOPDS_Pair& pair : all) {
        int first = 0, second = 0;
        pair.Indices(first, second);
        if (!isOld(first) || !isOld(second)) myLists(kind).Append(pair);
      }
    }
  }
};

class Checker : public BOPAlgo_CheckerSI {
 public:
  Checker(const TopoDS_Shape& shape, const TopTools_IndexedMapOfShape& old) : _Old(old) {
    AddArgument(shape);
    SetNonDestructive(Standard_True);
  }
  bool FindsCrossing() {
    Perform();
    // A check that failed proves nothing, so it counts as a crossing.
    if (HasErrors()) return true;
    for (BOPDS_MapOfPair::Iterator it(PDS()->Interferences()); it.More(); it.Next()) {
      int first = 0, second = 0;
      it.Value().Indices(first, second);
      // Only pairs in which both shapes belong to the argument count, not those with shapes that
      // the check itself created.
      if (!PDS()->IsNewShape(first) && !PDS()->IsNewShape(second)) return true;
    }
    return false;
  }

 private:
  void Init(const Message_ProgressRange& range) override {
    // The base has to run first, as it sets up the data that NewPairs reads and an iterator of its
    // own, which is replaced here.
    BOPAlgo_CheckerSI::Init(range);
    delete myIterator;
    // If the constructor of NewPairs throws, no pointer to the deleted iterator stays behind.
    myIterator = nullptr;
    myIterator = new NewPairs(myDS, _Old);
  }
  // Only a reference: the map must outlive the checker.
  const TopTools_IndexedMapOfShape& _Old;
};

}  // namespace

// What is new of a flat face that grew out of old ones lies within the borders that only one side has: a large face in
// which a small hole was closed is not compared with all around it.
static Bnd_Box ChangeOf(const TopoDS_Face& face, const Bnd_Box& whole, const std::vector<TopoDS_Face>& gone) {
  if (BRepAdaptor_Surface(face, Standard_False).GetType() != GeomAbs_Plane) return whole;
  TopTools_IndexedMapOfShape now, then;
  TopExp::MapShapes(face, TopAbs_EDGE, now);
  for (const TopoDS_Face& old : gone)
    if (OnSameSurface(old, face)) TopExp::MapShapes(old, TopAbs_EDGE, then);
  // Without a forerunner on the same surface, the whole face is new.
  if (then.IsEmpty()) return whole;
  Bnd_Box change;
  const auto addThoseOnlyIn = [&](const TopTools_IndexedMapOfShape& edges, const TopTools_IndexedMapOfShape& others) {
    for (int i = 1; i <= edges.Extent(); i++)
      if (!others.Contains(edges(i))) BRepBndLib::Add(edges(i), change, Standard_False);
  };
  // When a hole with one edge is closed in a face with four outer edges, only the edge of the hole
  // is on one side alone, and the box shrinks to it.
  addThoseOnlyIn(now, then), addThoseOnlyIn(then, now);
  // With the same edges on both sides there is nothing to narrow down to, so the whole box stays.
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
  // Faces that only disappeared cannot bring a new crossing.
  if (changed.empty()) return false;

  BRep_Builder builder;
  TopoDS_Compound suspects;
  builder.MakeCompound(suspects);
  for (int i = 1; i <= faces.Extent(); i++)
    if (std::any_of(changed.begin(), changed.end(), [&](const Bnd_Box& box) { return !box.IsOut(boxes[i - 1]); }))
      builder.Add(suspects, faces(i));
  try {
    OCC_CATCH_SIGNALS
    TopTools_IndexedMapOfShape known;
    // Unlike `old`, this also holds edges and vertices, because the pairs to leave out are not
    // only pairs of faces.
    if (!before.IsNull()) TopExp::MapShapes(before, known);
    return Checker(suspects, known).FindsCrossing();
  } catch (const Standard_Failure&) {
    return true;  // what cannot be compared is not known to be sound
  }
}
