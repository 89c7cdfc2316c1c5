#include "ZavfynDftrPairingManifolds.h"

#include "ZavfynUtilDebug.h"

using Pairing = ZavfynDftrPairingManifolds;

bool Pairing::IsKnown(const ZavfynDefeatureContext& context, const ZavDeclarativeManifold* a,
                      const ZavDeclarativeManifold* b) {
  const std::vector<Pairing*> all = context.GetAll<Pairing>();
  return std::any_of(all.begin(), all.end(), [&](const Pairing* each) { return each->Beside(a) == b; });
}

ZavListPtrZavDeclarativeManifold Pairing::GetPairedManifolds(const ZavfynDefeatureContext& context,
                                                             const ZavDeclarativeManifold& feature,
                                                             double maxThickness) {
  ZavListPtrZavDeclarativeManifold paired;
  for (const Pairing* each : context.GetAll<Pairing>())
    if (each->Beside(&feature) && each->_Thickness <= maxThickness + ZavfynDefeatureContext::LengthTolerance)
      paired.Append(each->Beside(&feature));
  return paired;
}

void Pairing::ColorPairing() const {
  ZavListPtrZavFace faces;
  _First->GetFaces(faces), _Second->GetFaces(faces);
  const bool isDraft = _Kind == ZavfynDftrFeatureKind::Draft;
  const int blue = _Pairing == ZavFacePairing::QuasiOffset ? 10 : _Kind == ZavfynDftrFeatureKind::Chamfer ? 15 : 1;
  ZavfynUtilDebug::PutColorOnList(faces, 15, isDraft ? 8 : 15, blue);
}
