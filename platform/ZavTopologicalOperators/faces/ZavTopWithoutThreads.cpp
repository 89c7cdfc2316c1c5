/*
 * Takes the threads off a solid and describes them in the modeller's own lines, bodies and faces.
 * Compute empties the list of threads first and fills it only once a bare body exists, so after a
 * failed run GetThreads is empty rather than stale.
 */
#include "ZavTopWithoutThreads.h"

#include <BRepBuilderAPI_MakeWire.hxx>

#include "OperatorKernel.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ThreadsKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopWithoutThreads::Compute() {
  _Threads.clear();
  WithoutThreads without;
  ZavBody* const bare = ZavRunAlgorithm(*this, {_Body}, "WithoutThreads", "TopOpIntBadTopology", [&] {
    without = OrNone([&] { return TakeThreadsOff(ZavShapeOf(*_Body)); });
    return without.bare;
  });
  if (!bare) return nullptr;
  ZavGeoFactory& factory = *_Body->GetFactory();
  for (const ::Thread& thread : without.threads) {
    const gp_Pnt corner = BRep_Tool::Pnt(TopoDS::Vertex(TopExp_Explorer(thread.profile, TopAbs_VERTEX).Current()));
    const gp_Ax1& axis = thread.way.axis;
    Thread& own = _Threads.emplace_back();
    own.axis = ZavMathLine(FromKernel(axis.Location()), FromKernel(gp_Vec(axis.Direction())));
    own.profile = ZavBodyOf(factory, thread.profile);
    // The screw line starts at the same corner that was read from the profile above, so that guide
    // and profile touch there.
    own.guide = ZavBodyOf(factory, BRepBuilderAPI_MakeWire(ScrewLine(corner, thread.way)).Wire());
    for (int end = 0; end < 2; ++end)
      own.ends[end] = thread.ends[end].IsNull() ? nullptr : ZavBodyOf(factory, thread.ends[end]);
    for (const TopoDS_Face& face : thread.faces) own.faces.AppendIfAbsent(ZavCellOf(factory, face)->GetAsFace());
  }
  return bare;
}
