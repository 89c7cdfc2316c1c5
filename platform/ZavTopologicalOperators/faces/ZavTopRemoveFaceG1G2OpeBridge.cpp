#include "ZavTopRemoveFaceG1G2OpeBridge.h"

#include <TopoDS.hxx>
#include <algorithm>

#include "LevelKernel.h"
#include "OperatorKernel.h"
#include "RemoveFacesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SwallowedWallKernel.h"
#include "WallBetweenRoundsKernel.h"

KernelResult ZavTopRemoveFaceG1G2OpeBridge::Remove(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                                                   std::vector<TopoDS_Face>& left) const {
  if (auto removed = RemoveBevelBeforeWall(body, faces)) return *removed;
  std::vector<TopoDS_Face> others = faces;
  if (auto removed = RemoveRoundsBeforeWall(body, others)) {
    const BRepTools_History first = *removed->history;
    if (!others.empty()) removed->Then(Remove(removed->shape, others, left));
    for (TopoDS_Face& stuck : left)
      stuck = *std::ranges::find_if(faces, [&](const auto& face) { return ImageOf(face, first).IsSame(stuck); });
    return *removed;
  }
  if (_ForNow && !_Partial) return RemoveFacesForNow(body, faces, _NamesAll);
  try {
    KernelResult removed = RemoveFaces(body, faces, _Partial ? &left : nullptr);
    if (left.empty() || !_Deviation) return removed;
    std::vector<TopoDS_Face> now;
    for (const TopoDS_Face& face : left) now.push_back(TopoDS::Face(ImageOf(face, *removed.history)));
    if (const auto level = RemoveStep(removed.shape, now, _Deviation)) removed.Then(*level), left.clear();
    return removed;
  } catch (const KernelFailure& failure) {
    if (_Deviation)
      if (const auto level = RemoveStep(body, faces, _Deviation)) return left.clear(), *level;
    if (dynamic_cast<const CrossingFailure*>(&failure))
      throw ZavErrorOf(failure, GetFactory(), "TopOpInShellTwistInsideExtrapolatedFace_ERR_8451");
    throw;
  }
}

ZavBody* ZavTopRemoveFaceG1G2OpeBridge::Compute() {
  _NotRemoved = _Faces;
  try {
    ZavBody* result =
        ZavRunAlgorithm(*this, {_Body}, "RemoveFaces", "TopOpInShellRemoveFaceCannotBeDone_ERR_6573", [&] {
          std::vector<TopoDS_Face> left;
          KernelResult removed = Remove(ZavShapeOf(*_Body), ZavFacesOf(*_Body, _Faces), left);
          _NotRemoved.RemoveAll();
          for (const TopoDS_Face& face : left)
            if (ZavCell* cell = ZavCellOf(*GetFactory(), face)) _NotRemoved.AppendIfAbsent(cell->GetAsFace());
          return removed;
        });
    return result;
  } catch (const ZavTopOpInError& error) {
    ZavListPtrZavFace named;
    for (ZavCell* cell : error.GetCells())
      if (ZavFace* face = cell->GetAsFace(); _Faces.Contains(face)) named.Append(face);
    if (!named.IsEmpty()) _NotRemoved = named;
    throw;
  }
}
