#include "ZavTopRftChecker.h"

#include <algorithm>
#include <cmath>

#include "ZavBodiesMapping.h"
#include "ZavMassProperties.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopRftContainer.h"

void ZavTopRftChecker::Identify(const ZavPstFeatSpec& feature) const {
  ZavPersistentCellInfra& infra = GetContainer().GetPersistentCellInfra();
  ZavListPtrZavCell all, made;
  _Again->GetBody()->GetAllCells(2, all);
  for (ZavCell* face : all) {
    if (_Without->Contains(face)) continue;
    ZavListPtrZavCell origins;
    infra.GetCellImages(face, _Again, _Without, origins);
    if (origins.IsEmpty()) made.Append(face);
  }
  if (made.IsEmpty()) return;
  const auto mapping = ZavCreateBodiesMapping(_Before->GetBody(), _Again->GetBody());
  mapping->SetTargets(made);
  ZavListPtrZavPersistentFace identities;
  feature.GetFeatureFaces(identities);
  for (ZavPersistentFace* identity : identities) {
    ZavListPtrZavFace then;
    ZavListPtrZavCell now;
    infra.GetPersistentFaceRepresentation(identity, _Before, then);
    for (ZavFace* face : then) {
      ZavListPtrZavCell images;
      mapping->GetNearestImages(face, images);
      now.AppendIfAbsent(images);
    }
    infra.SetRepresentationOfPersistentCellInContainerFromList(identity, _Again, now);
  }
}

bool ZavTopRftChecker::Check() const {
  // Fillets that come off together may differ a little in radius.
  constexpr double ShareOfFeature = 0.01, ShareOfBody = 1e-4, Rounding = 1e-9;
  const auto volumeOf = [](const ZavPersistentBody* body) { return ZavMassProperties3D(*body->GetBody()).GetVolume(); };
  const double before = volumeOf(_Before);
  const double feature = std::abs(volumeOf(_Without) - before), difference = std::abs(volumeOf(_Again) - before);
  if (difference > std::min(ShareOfFeature * feature, ShareOfBody * before) + Rounding * before) return false;

  ZavListPtrZavFace wanted, there;
  _Before->GetBody()->GetAllFaces(wanted), _Again->GetBody()->GetAllFaces(there);
  return wanted.Size() == there.Size();
}
