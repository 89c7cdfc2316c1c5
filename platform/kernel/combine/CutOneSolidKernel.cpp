/*
 * Cuts one solid inside a compound with a row of skins, while the solids beside it stay joined to
 * it. CutOneSolid keeps the current pieces in `left` and puts them through a splitter with one
 * skin after the other. AreAllOf accepts or rejects a split, and PutBack swaps accepted pieces
 * into the compound and passes the split walls on to the neighbours. `left` and `result.shape`
 * have to move on together, since the next split looks up its piece in that compound.
 */
#include "CutOneSolidKernel.h"

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepTools_ReShape.hxx>
#include <Standard_ErrorHandler.hxx>

#include "CompoundKernel.h"
#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "Patience.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr double SameVolume = 1e-4;  // relative; the measure of free-form walls ends there

// Each once.
std::vector<TopoDS_Shape> PartsOf(const TopoDS_Shape& shape, TopAbs_ShapeEnum type) {
  TopTools_IndexedMapOfShape parts;
  TopExp::MapShapes(shape, type, parts);
  return {parts.cbegin(), parts.cend()};
}

// Whether the pieces are several, sound, and all that there was.
bool AreAllOf(const std::vector<TopoDS_Shape>& pieces, const TopoDS_Shape& solid) {
  // With a volume of 1000, a piece below 0.1 rejects the whole split, and so does a sum that is
  // off by 0.1 or more.
  const double whole = MeasureVolume(solid).amount;
  double sum = 0;
  for (const TopoDS_Shape& piece : pieces) {
    const double volume = MeasureVolume(piece).amount;
    if (volume < SameVolume * whole || !ChangeIsSound(solid, piece)) return false;
    sum += volume;
  }
  return pieces.size() > 1 && std::abs(sum - whole) < SameVolume * whole;
}

// The solids with the pieces in the place of one of them, and what became of its walls on those beside it.
KernelResult PutBack(const TopoDS_Shape& solids, const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& pieces,
                     BRepAlgoAPI_Splitter& cut) {
  BRepTools_ReShape changes;
  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX})
    for (const TopoDS_Shape& cell : PartsOf(solid, type)) {  // turned as the solid uses them, like their images
      // Replace puts one shape in the place of one other, so a wall that was split goes in as a
      // compound.
      const TopTools_ListOfShape images = cut.Modified(cell);
      if (!images.IsEmpty())
        changes.Replace(cell, images.Size() == 1 ? images.First() : TopoDS_Shape(CompoundOf(images)));
    }
  changes.Replace(solid, CompoundOf(pieces));
  const auto modified = [&](const TopoDS_Shape& cell) {
    TopTools_ListOfShape images = cut.Modified(cell);
    // A cell that the splitter left alone is still rebuilt when something below it was replaced;
    // its copy then counts as its image.
    const TopoDS_Shape copy = images.IsEmpty() ? changes.Apply(cell) : cell;
    if (!copy.IsSame(cell)) images.Append(copy);
    return images;
  };
  // The pieces sit in a compound of their own where the solid was; collecting the solids makes the
  // result flat again.
  const std::vector<TopoDS_Shape> all = PartsOf(changes.Apply(solids), TopAbs_SOLID);
  return StepOf({solids}, CompoundOf(all), {modified, [](auto&) { return TopTools_ListOfShape(); }});
}

}  // namespace

KernelResult CutOneSolid(const TopoDS_Shape& solids, const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& skins,
                         double slack) {
  KernelResult result{solids};
  // The inner loop runs over a copy, because its body changes this list. Pieces that a skin has
  // made meet only the skins after it.
  std::vector<TopoDS_Shape> left = {solid};  // pieces so far
  for (const TopoDS_Shape& skin : skins)
    for (const TopoDS_Shape& piece : std::vector(left)) try {
        OCC_CATCH_SIGNALS
        BRepAlgoAPI_Splitter cut;
        TopTools_ListOfShape arguments, tools;
        arguments.Append(piece), tools.Append(skin);
        cut.SetArguments(arguments), cut.SetTools(tools);
        cut.SetNonDestructive(true);
        cut.SetFuzzyValue(slack);
        BuildInTime(cut);
        if (cut.HasErrors()) continue;
        const std::vector<TopoDS_Shape> pieces = PartsOf(cut.Shape(), TopAbs_SOLID);
        if (!AreAllOf(pieces, piece)) continue;
        result.Then(PutBack(result.shape, piece, pieces, cut));
        std::erase_if(left, [&](const TopoDS_Shape& each) { return each.IsSame(piece); });
        left.insert(left.end(), pieces.begin(), pieces.end());
      } catch (const Standard_Failure& failure) {  // the next skin may do
        Heed(failure);
      }
  if (left.size() < 2) throw KernelFailure("no skin cuts the solid", {solid});
  result.Then(ToNormalForm(result.shape));
  return result;
}

}  // namespace kernel
