/*
 * Removes faces from a body and keeps account of those that are still there, whether the run
 * succeeds or throws.
 */
#include "ZavTopRemoveFaceG1G2OpeBridge.h"

#include "OperatorKernel.h"
#include "RemoveFacesKernel.h"

ZavBody* ZavTopRemoveFaceG1G2OpeBridge::Compute() {
  // Until the kernel returns, every face counts as not removed; an error that names none of them
  // leaves it so.
  _NotRemoved = _Faces;
  try {
    ZavBody* result =
        ZavRunAlgorithm(*this, {_Body}, "RemoveFaces", "TopOpInShellRemoveFaceCannotBeDone_ERR_6573", [&] {
          std::vector<TopoDS_Face> left;
          const std::vector<TopoDS_Face> faces = ZavFacesOf(*_Body, _Faces);
          // _Partial goes before _ForNow, and only with it does the kernel get a list for what is
          // left.
          KernelResult removed = _ForNow && !_Partial
                                     ? RemoveFacesForNow(ZavShapeOf(*_Body), faces)
                                     : RemoveFaces(ZavShapeOf(*_Body), faces, _Partial ? &left : nullptr);
          _NotRemoved.RemoveAll();
          for (const TopoDS_Face& face : left)
            if (ZavCell* cell = ZavCellOf(*GetFactory(), face)) _NotRemoved.AppendIfAbsent(cell->GetAsFace());
          return removed;
        });
    return result;
  } catch (const ZavTopOpInError& error) {
    // Cells of the error that were not asked for are passed over.
    ZavListPtrZavFace named;
    for (ZavCell* cell : error.GetCells())
      if (ZavFace* face = cell->GetAsFace(); _Faces.Contains(face)) named.Append(face);
    if (!named.IsEmpty()) _NotRemoved = named;
    throw;
  }
}
