/*
 * Answers which manifolds are paired with each other, and shows a pairing for debugging. The
 * static lookups go through all pairings that the context holds and ask each for the partner of a
 * given manifold; no partner means that the pairing doesn't concern it. The other methods work on
 * the two manifolds of one pairing, by their faces, tags or colours.
 */
#include "ZavfynDftrPairingManifolds.h"

#include <algorithm>
#include <string>

#include "ZavPersistentUtilities.h"
#include "ZavfynUtilDebug.h"

using Pairing = ZavfynDftrPairingManifolds;

bool Pairing::IsKnown(const ZavfynDefeatureContext& context, const ZavDeclarativeManifold* a,
                      const ZavDeclarativeManifold* b) {
  const std::vector<Pairing*> all = context.GetAll<Pairing>();
  return std::any_of(all.begin(), all.end(), [&](const Pairing* each) { return each->Beside(a) == b; });
}

// The limit is inclusive: the tolerance lets a wall of just maxThickness pass despite rounding. A
// feature in several pairings gets one entry from each that matches.
ZavListPtrZavDeclarativeManifold Pairing::GetPairedManifolds(const ZavfynDefeatureContext& context,
                                                             const ZavDeclarativeManifold& feature,
                                                             double maxThickness) {
  ZavListPtrZavDeclarativeManifold paired;
  for (const Pairing* each : context.GetAll<Pairing>())
    if (each->Beside(&feature) && each->_Thickness <= maxThickness + ZavfynDefeatureContext::LengthTolerance)
      paired.Append(each->Beside(&feature));
  return paired;
}

ZavListPtrZavFace Pairing::GetFaces() const {
  ZavListPtrZavFace faces;
  _First->GetFaces(faces), _Second->GetFaces(faces);
  return faces;
}

// The number at the end of the name tells the bodies of different pairings apart.
void Pairing::CreatePairingDebugBody() const {
  const bool isDraft = _Kind == ZavfynDftrFeatureKind::Draft;
  ZavfynUtilDebug::PutNameOnBody(
      ZavPersistentUtilities(GetDefeatureContext().GetFactory()).CreateBodyFromCellPack(ZavListPtrZavCell(GetFaces())),
      (isDraft ? "DFTR::PairingDrafts_" : "DFTR::PairingRibbons_") + std::to_string(GetNumber()));
}

void Pairing::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  // Indexed by the value of _Pairing, so a new enumerator needs its name here at the same
  // position.
  constexpr const char* Pairings[] = {"NO PAIRING !!!", "OFFSET", "DRAFT", "QUASI OFFSET"};  // as in ZavFacePairing
  ZavfynDftrElement::DumpObj(output, level, mode);
  output << "_Manifold1 = tag" << _First->GetTag() << "\n_Manifold2 = tag" << _Second->GetTag()
         << "\n_FeatureType = " << ZavfynDftrRecognizedFeature::GetNameOf(_Kind)
         << "\n_PairingType = " << Pairings[static_cast<int>(_Pairing)] << "\n_MaxWallThickness = " << _Thickness
         << "\n";
}

void Pairing::ColorPairing() const {
  const bool isDraft = _Kind == ZavfynDftrFeatureKind::Draft;
  // A quasi offset takes precedence over the kind: such a chamfer gets 10, not 15.
  const int blue = _Pairing == ZavFacePairing::QuasiOffset ? 10 : _Kind == ZavfynDftrFeatureKind::Chamfer ? 15 : 1;
  ZavfynUtilDebug::PutColorOnList(GetFaces(), 15, isDraft ? 8 : 15, blue);
}
