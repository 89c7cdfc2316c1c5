/*
 * Collects faces per source body, groups them into shells by ConnectedSets and lets JoinNeighbours
 * make a skin or a solid of them. AppendOthers turns the exclusion into a plain face list at once,
 * so the faces are chosen when it is called, not when the operator runs.
 */
#include "ZavExtractCellsOpe.h"

#include "OperatorKernel.h"
#include "SewKernel.h"

void ZavExtractCellsOpe::AppendOthers(ZavBody* body, const ZavListPtrZavFace& faces) {
  if (!body) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavFace all;
  body->GetAllFaces(all);
  Append(body, all.Difference(faces));
}

ZavBody* ZavExtractCellsOpe::Compute() {
  ZavListPtrZavBody bodies;
  // Filled in step with faces below: the numbers in a connected set come from this list but pick
  // from that one.
  ZavListPtrZavCell cells;
  std::vector<TopoDS_Shape> faces;
  for (const Part& part : _Parts) {
    bodies.AppendIfAbsent(part.body);
    for (const ZavFace* face : part.faces) {
      short side = 0;
      part.body->GetShell(face, &side);
      faces.push_back(side == 1 ? ZavFaceOf(*face).Reversed() : ZavFaceOf(*face));
    }
    cells.Append(part.faces);
  }
  return ZavRunAlgorithm(*this, bodies, "ExtractCells", "TopOpIntBadTopology", [&] {
    for (const Part& part : _Parts) ZavCheckCells(*part.body, part.faces);
    std::vector<std::vector<TopoDS_Shape>> shells;
    for (const std::vector<int>& set : ZavBody::ConnectedSets(cells))
      for (shells.emplace_back(); const int i : set) shells.back().push_back(faces[i]);
    return JoinNeighbours(shells, _Volumic);
  });
}
