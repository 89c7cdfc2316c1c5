/*
 * Runs RestoreFaces on the edited body, then follows each face that was taken off through the
 * kernel's history to the cells that stand for it in the result.
 */
#include "ZavTopRestoreFaces.h"

#include "FormBody.h"
#include "OperatorKernel.h"

ZavBody* ZavTopRestoreFaces::Compute() {
  KernelResult restored;
  ZavBody* result = ZavRunAlgorithm(*this, {_Edited}, "RestoreFaces", "TopOpIntBadTopology", [&] {
    std::vector<MovedSupport> supports;
    for (const Support& support : _Supports) supports.push_back({ZavFaceOf(*support.before), ZavFaceOf(*support.now)});
    return restored = RestoreFaces(ZavShapeOf(*_Edited), ZavShapeOf(*_Before), ZavFacesOf(*_Before, _Faces), supports,
                                   _AlongWithSupport);
  });
  _Restored.RemoveAll();
  if (!result) return nullptr;
  for (ZavFace* face : _Faces) {
    ZavListPtrZavGeometry now;
    // Images that the result does not contain are passed over. One that remains is reported as a
    // modification, two as a subdivision, none not at all.
    for (const TopoDS_Face& image : ImagesOf(std::vector{ZavFaceOf(*face)}, *restored.history))
      if (ZavCell* cell = ZavCellOf(*GetFactory(), image); result->Contains(cell)) now.AppendIfAbsent(cell);
    if (!now.IsEmpty())
      _Restored.Report(now.Size() > 1 ? ZavJournal_Subdivision : ZavJournal_Modification, {face}, now);
  }
  return result;
}
