/*
 * Parts the threads from a body and keeps a list of the volumes that have none. Compute first cuts
 * the shape and weighs the pieces, and only then makes a body of the cut and sorts its volumes.
 */
#include "ZavThreadsApart.h"

#include "EachCell.h"
#include "FaceGraph.h"
#include "OperatorKernel.h"
#include "OrNoneKernel.h"
#include "ShapeQueriesKernel.h"
#include "ThreadsKernel.h"

ZavBody* ZavThreadsApart::Compute() {
  constexpr double Most = 0.15;  // of a screw, less is left than it takes to cut beside the thread
  // An early return below must not leave the volumes of an earlier run.
  _Others.RemoveAll();
  const PartedThreads parted = OrNone([&] { return PartThreads(ZavShapeOf(*_Body)); });
  const auto hasThread = [&](const TopoDS_Shape& volume) {
    return std::ranges::any_of(FacesIn(volume), [&](const TopoDS_Face& face) {
      return std::ranges::any_of(parted.faces, [&](const TopoDS_Face& own) { return own.IsSame(face); });
    });
  };
  double all = 0, threads = 0;
  if (!parted.faces.empty())
    for (const TopoDS_Shape& piece : EachSolid(parted.cut.shape)) {
      const double size = MeasureVolume(piece).amount;
      all += size;
      if (hasThread(piece)) threads += size;
    }
  // Threads of 10 beside a rest of 90 are a share of 0.1 and get cut; 20 beside 80 leave the body
  // whole.
  if (threads == 0 || threads > Most * all) return _Body;
  ZavBody* const apart =
      ZavRunAlgorithm(*this, {_Body}, "Threads apart", "TopOpIntBadTopology", [&] { return parted.cut; });
  ZavListPtrZavCell volumes;
  apart->GetAllCells(3, volumes);
  for (ZavCell* volume : volumes)
    if (!hasThread(ZavShapeOf(*volume))) _Others.Append(volume);
  return apart;
}
