/*
 * Lists the sheets of a skin and finds where one sheet crosses a solid. A finished intersection is
 * kept under its pair of shapes, so a second request for that pair gets the same object through a
 * shared pointer.
 */
#include "SkinCrossings.h"

#include <TopExp_Explorer.hxx>

#include "BordersOnPlanes.h"
#include "Patience.h"
#include "WorkTask.h"

inline namespace kernel {

TopTools_ListOfShape SheetsOf(const TopoDS_Shape& skin) {
  TopTools_ListOfShape sheets;
  for (TopExp_Explorer shell(skin, TopAbs_SHELL); shell.More(); shell.Next()) sheets.Append(shell.Current());
  // The last argument passes over faces within shells, which the loop above has already covered.
  for (TopExp_Explorer loose(skin, TopAbs_FACE, TopAbs_SHELL); loose.More(); loose.Next())
    sheets.Append(loose.Current());
  return sheets;
}

std::shared_ptr<BOPAlgo_PaveFiller> CrossingsOf(const TopoDS_Shape& solid, const TopoDS_Shape& sheet) {
  const WorkTask task = WorkTask("CrossingsOf") << solid << sheet;
  if (const auto known = std::static_pointer_cast<BOPAlgo_PaveFiller>(task.Kept())) return known;
  EditEffort::RefuseWhenSpent();
  TopTools_ListOfShape both;
  both.Append(solid);
  both.Append(sheet);
  const auto crossings = std::make_shared<BOPAlgo_PaveFiller>();
  crossings->SetArguments(both);
  crossings->SetNonDestructive(true);
  crossings->SetRunParallel(false);
  {
    const BordersOnPlanes stored({solid, sheet});
    const Handle(Patience) patience = new Patience(30, both);
    crossings->Perform(patience->Start());
  }
  // A run broken off for want of time ends with errors too, so that cause is asked for before the
  // bodies are blamed.
  if (crossings->HasErrors()) {
    EditEffort::RefuseWhenSpent();
    throw KernelFailure("the bodies cannot be compared", {solid, sheet});
  }
  task.Keep(crossings);
  return crossings;
}

}  // namespace kernel
