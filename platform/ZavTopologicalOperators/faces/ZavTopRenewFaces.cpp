/*
 * Hands the gathered renewals to the kernel as faces with their new surfaces, runs RenewFaces on
 * the body and keeps the faces that it left in pieces for the caller.
 */
#include "ZavTopRenewFaces.h"

#include "OperatorKernel.h"
#include "RenewKernel.h"
#include "ZavSurfaceKernel.h"

ZavBody* ZavTopRenewFaces::Compute() {
  std::vector<TopoDS_Face> left;
  ZavBody* result = ZavRunAlgorithm(*this, {_Body}, "RenewFaces", "TopOpIntBadTopology", [&] {
    std::vector<FaceRenewal> renewals;
    for (const Renewal& renewal : _Renewals) {
      if (renewal.pieces.IsEmpty() || !renewal.surface) ZAV_THROW(InvalidInternalData);
      renewals.push_back({ZavFacesOf(*_Body, renewal.pieces), renewal.surface->GetKernel().surface});
    }
    std::vector<TopoDS_Edge> shortEdges;
    for (const ZavEdge* edge : _ShortEdges) shortEdges.push_back(ZavEdgeOf(*edge));
    return RenewFaces(ZavShapeOf(*_Body), renewals, {_Distance, _Angle}, _Gap, shortEdges, left);
  });
  // Emptied first, so that a second run does not add to the faces of an earlier one.
  _Left.RemoveAll();
  for (const TopoDS_Face& face : left) _Left.Append(ZavCellOf(*GetFactory(), face)->GetAsFace());
  return result;
}
