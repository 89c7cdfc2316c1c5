#include "ZavfynDftrFeatureRecognizer.h"

#include "ZavDefeatureImpl.h"
#include "ZavPersistentCellInfra.h"

ZavfynDftrFeatureRecognizer::ZavfynDftrFeatureRecognizer(ZavfynDftrWorkBody& body, ZavfynDftrFeatureKind kind)
    : ZavfynDftrElement(body.GetDefeatureContext(), InChain), _Body(body), _Kind(kind) {
  const ZavDefeatureImpl& owner = GetDefeatureContext().GetOwner();
  _Filters = owner.GetFilters(static_cast<int>(kind) + 1);
  _Frozen = owner.GetStoppingFacesIn(body.GetPersistentBody());
  _Picked = ZavfynDftrFaceToRemove::GetFaces(GetDefeatureContext(), body.GetPersistentBody(),
                                             [](const auto& face) { return !face.IsPropagated(); });
}

ZavfynDftrRecognizedFeature* ZavfynDftrFeatureRecognizer::Record(const Faces& faces) {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  ZavListPtrZavPersistentFace identities;
  context.GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(faces, _Body.GetPersistentBody(), identities);
  ZavListPtrZavfynDftrFaceToRemove toRemove;
  for (ZavPersistentFace* face : identities)
    toRemove.Append(ZavfynDftrFaceToRemove::FindOrCreate(context, face, false));
  toRemove.RemoveDuplicates();
  return toRemove.IsEmpty() ? nullptr : new ZavfynDftrRecognizedFeature(context, _Kind, toRemove);  // the chain owns it
}

ZavListPtrZavDeclarativeManifold ZavfynDftrFeatureRecognizer::GetFeaturesAcrossWall(
    const ZavDeclarativeManifold& feature, const double* maxThickness) const {
  constexpr double Unevenness = 1.2;  // of the thickness that a part has in most places
  ZavWallAnalyzer& walls = _Body.GetWalls();
  const double most = maxThickness ? *maxThickness : Unevenness * walls.GetGlobalThickness();
  Faces faces;
  feature.GetFaces(faces);
  ZavListPtrZavDeclarativeManifold across;
  for (const ZavFace* face : faces)
    for (const ZavWallAnalyzer::Opposite& wall : walls.GetOppositeFaces(face)) {
      ZavDeclarativeManifold* other = _Body.GetLiveBody()->GetDeclarativeManifold(wall.face);
      if (other && other != &feature && wall.pairing != ZavFacePairing::None &&
          wall.thickness <= most + ZavfynDefeatureContext::LengthTolerance)
        across.AppendIfAbsent(other);
    }
  return across;
}
